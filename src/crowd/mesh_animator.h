#pragma once
#include "crowd/vertex_clip.h"
#include "engine/base/text_map.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/collider.h"
#include "engine/script/callback.h"

/// Plays a crowd monster's baked clips and knows its neighbours. The crowd's manager ticks it; the GPU finds the
/// vertices of the frame, and of two frames while one clip fades into the next.
/// Threads: main thread. Example: animator->Crossfade("run", 0.3f);
class MAnimator final : public engine::Component {
public:
    engine::Ref<MAnimationData> default_animation;
    std::vector<engine::Ref<MAnimationData>> animations;
    engine::Ref<engine::Mesh> baseMesh;
    int64_t gbid = 0;      // told when it goes
    float speed = 20;      // frames a second; 0 stands still
    float tempSpeed = 12;  // after its birth
    engine::Ref<engine::SceneObject> shadow;
    engine::Ref<engine::Transform> prey;             // whom it goes for; none: the own player
    engine::Event<std::string> OnAnimationFinished;  // each time around, and on every tick at the end of one that stays
    engine::Ref<engine::MeshRenderer> meshFilter;
    int32_t fps = 30;  // ticks a second that a fade counts with
    int32_t currentFrame = 0, currentAnimIndex = 0;
    double lastFrameTime = 0;
    bool initialized = false;
    std::string toPlayAnimationName;
    engine::TextMap<int32_t> animIndexes;

    MAnimationData* currentAnimation();
    /// 1 at the last frame but one of a clip, else 0.
    float Progress();
    /// At the end of a clip that stays there.
    bool Rests();
    void Play(const std::string& name);
    void Play(int32_t index);
    void Crossfade(const std::string& name, float seconds);
    void Crossfade(int32_t index, float seconds);
    void UpdateTick(double time);
    static bool loop(const std::string& name);
    /// Its vertices as they are now, for who wants to read them.
    engine::Mesh* insMesh();

    // --- neighbours in its trigger ---
    bool right = false;  // where it stepped aside last
    float blockAngle = 120;
    std::vector<engine::vec3> colliders;  // where neighbours were in the last step, also one that is gone since
    float reach = 0;                      // of its trigger
    static bool inangle(engine::vec3 self, engine::vec3 forward, engine::vec3 target, float angle);
    bool isBlocked() const;
    bool blockAway() const;
    /// Where to step aside: left, right, or nowhere.
    engine::vec3 stay_dir();

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenStarted() override;
    void WhenDestroyed() override;

private:
    void Show(int32_t from, int32_t to, float between);  // frames of the sheet
    void MoveExposed(const engine::mat4* from, const engine::mat4* to, float between);
    int32_t SheetFrame(int32_t clip, int32_t frame) const;
    template <class Near>
    bool Meets(float cosine, Near&& near) const;

    struct Fade {
        int32_t from = 0, needed = 0, frame = 0;  // `from` in the sheet
        MAnimationData* clip = nullptr;           // that it comes from, for what is exposed
        int32_t clipFrame = 0;
        bool on = false;
    } fade_;
    const VertexFrames::Sheet* sheet_ = nullptr;
    engine::vec4 shown_{-1};
    std::vector<engine::Ref<engine::Transform>> expts_;  // of the present clip's exposed paths
    MAnimationData* exptsOf_ = nullptr;
    int32_t exptsFrame_ = -1;  // that they show
    engine::Ref<engine::Mesh> insMesh_;
};
