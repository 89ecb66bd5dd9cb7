#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/animation/controller.h"
#include "engine/animation/pose_rows.h"
#include "engine/scene/scene_object.h"

/// What all figures of one build that follow one controller share: which nodes it moves, and its clips as rows of
/// poses. Threads: main thread, but for reading what is there.
namespace engine {

/// A clip at a fixed rate, made when it is first played.
struct BakedClip {
    float length = 0, rate = 30;  // seconds; rows a second
    bool loop = false;
    int rows = 0;
    std::vector<Four> data;   // a row after the other
    std::vector<f4> touched;  // 1 for bones that the clip moves
    const ClipData* source = nullptr;
    const ClipCurve* way = nullptr;  // of the figure itself, "RootMotion"
    const ClipCurve* wayTurn = nullptr;
    const Four* Row(int row) const { return data.data() + size_t(row) * touched.size(); }
};

class Rig {
public:
    /// Looks for the nodes that the controller's clips move below `root`, and takes their present places as those at
    /// rest. The same rig for the next figure that is built alike.
    static std::shared_ptr<Rig> For(SceneObject& root, AnimatorController& controller,
                                    std::vector<Ref<Transform>>& nodes);

    size_t Bones() const { return bones_.size(); }
    size_t Fours() const { return (bones_.size() + 3) / 4; }
    int Parent(size_t bone) const { return bones_[bone].parent; }  // parents come first; -1: the figure itself
    const std::vector<Four>& Rest() const { return rest_; }
    /// None for a clip that is missing. Makes its rows at first use.
    const BakedClip* Clip(int clip);
    /// The same for other threads, of what was made before.
    const BakedClip* Baked(int clip) const { return clip < 0 ? nullptr : clips_[size_t(clip)].get(); }
    /// Of a layer, in fours; empty when all bones count.
    const std::vector<f4>& Mask(int layer) const { return masks_[size_t(layer)]; }
    /// No bone of any of its clips is further from the figure's middle at rest.
    float Reach() const { return reach_; }
    vec3 Middle() const { return middle_; }

private:
    struct Bone {
        std::string path;
        int parent;
        vec3 position;
        quat rotation;
        vec3 scale;
        friend bool operator==(const Bone&, const Bone&) = default;
    };
    void Bake(const ClipData& source, BakedClip& clip) const;
    void MakeMasks();
    void Measure();
    Ref<AnimatorController> controller_;
    std::vector<Bone> bones_;
    std::vector<Four> rest_;
    std::vector<std::unique_ptr<BakedClip>> clips_;
    std::vector<std::vector<f4>> masks_;
    float reach_ = 1;
    vec3 middle_{0};
};
}  // namespace engine
