#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/graphics/mesh.h"
#include "engine/graphics/texture.h"
#include "engine/scene/component.h"

/// Animations without bones: the vertices' places in every frame, baked by `contentbuild` from a model and its clips.
/// A .herd file names them:
///     {"model": "models/creatures/slime.glb", "mesh": "slime", "rate": 30, "exposed": ["HP_head1"],
///      "clips": {"run": "run", "skill1": "attack1"}}
/// and gives the mesh "slime" and the clips "run" and "skill1", each "character/1/1.herd:run". The mesh knows each
/// vertex's number in its second texture coordinates: shaders find the vertex by it.

class MAnimationData final : public engine::Asset {
public:
    uint16_t length = 0;           // vertices a frame
    std::vector<engine::vec3> vs;  // frame after frame
    int32_t frameCount = 0;
    std::vector<engine::vec3> temp;
    std::vector<engine::mat4> motion;  // one a frame and exposed node
    std::vector<std::string> exposed;  // paths from the animator down
    std::vector<engine::mat4> tempm4;

    MAnimationData() = default;
    MAnimationData(const std::vector<std::vector<engine::vec3>>& frames,
                   const std::vector<std::vector<engine::mat4>>& motions, const std::vector<std::string>& paths);

    /// Each gives the clip's one scratch list, which the next call fills anew.
    const std::vector<engine::vec3>& GetP(int32_t frame);
    const std::vector<engine::mat4>& GetM(int32_t frame);
    /// The pose that is shown at a frame; 0 outside of the clip.
    const std::vector<engine::vec3>& GetNearestFrame(int32_t frame);
    /// The same without a copy.
    const engine::vec3* Places(int32_t frame) const { return vs.data() + size_t(frame) * length; }
    const engine::mat4* Motions(int32_t frame) const { return motion.data() + size_t(frame) * exposed.size(); }
};

/// On a crowd model's template: what its animators share.
class MAnimatorData final : public engine::Component {
public:
    engine::Ref<MAnimationData> default_animation;
    std::vector<engine::Ref<MAnimationData>> animations;
    engine::Ref<engine::Mesh> baseMesh;
};

/// All frames of a model as one picture, two texels a vertex, so that the GPU does the moving.
/// Example: const VertexFrames::Sheet& sheet = world.Get<VertexFrames>().For(mesh, clips);
class VertexFrames {
public:
    explicit VertexFrames(engine::World&) {}
    ~VertexFrames();
    struct Sheet {
        engine::Ref<engine::Mesh> mesh;
        engine::Ref<engine::Texture> texture;
        std::vector<int32_t> first;  // frame of each clip
        engine::Bounds bounds;       // of every frame
    };
    const Sheet& For(engine::Mesh& mesh, const std::vector<engine::Ref<MAnimationData>>& clips);

private:
    std::vector<std::unique_ptr<Sheet>> sheets_;
};
