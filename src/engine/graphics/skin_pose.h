#pragma once
#include <unordered_map>
#include <vector>

#include "engine/base/maths.h"
#include "engine/base/object.h"
#include "engine/graphics/device/device.h"

/// A skeleton as shaders get it: for each bone of a mesh the matrix from the mesh at rest to the world.
/// Parts of a figure with the same bones and the same bind poses share one, and it goes to the device once a frame,
/// however many parts, cameras and shadows are drawn with it.
/// Example, of a component that bends a mesh by itself:
///     pose_ = new SkinPose;
///     pose_->bones = {...}, pose_->Changed();
///     AddMesh(*mesh, pose_.Get(), items);
namespace engine {

class SkinnedMeshRenderer;
class World;

class SkinPose : public Counted {
public:
    std::vector<mat4> bones;
    /// Call it after a change of `bones`.
    void Changed() { ++version_; }
    uint32_t Version() const { return version_; }
    /// The state of the scene that `bones` were made from: who shares them needn't make them again.
    uint64_t madeFrom = 0;

private:
    friend class SkinPoses;
    uint64_t key_ = 0;  // of the shared ones
    uint32_t version_ = 1;
    uint32_t placed_ = 0, page_ = 0, row_ = 0;  // the version that lies there
    uint64_t frame_ = 0;                        // when it was placed
};

/// The poses of a world's figures, side by side in buffers that shaders read. Those that the last frame showed go up
/// together before the first draw, newcomers before the draw that needs them.
class SkinPoses {
public:
    explicit SkinPoses(World& world) : world_(world) {}

    /// The one of all who name the same key.
    Ptr<SkinPose> Share(uint64_t key);

    struct Place {
        uint32_t page = 0, row = 0;
    };
    /// Where it lies in this frame. One draw reads one page.
    Place Find(SkinPose& pose);
    /// Makes it the page that shaders read, with all that it holds by now.
    void Bind(uint32_t page);
    void BeginFrame();

    // Figures whose poses are worked out at the beginning of the frame when the last one showed them.
    void Add(SkinnedMeshRenderer& renderer) { renderers_.push_back(&renderer); }
    void Remove(SkinnedMeshRenderer& renderer) { std::erase(renderers_, &renderer); }

private:
    struct Page {
        std::vector<vec4> rows;  // three a bone
        size_t sent = 0;
        gpu::Owned<gpu::BufferId> buffer;
        size_t room = 0;
    };
    World& world_;
    std::unordered_map<uint64_t, Ptr<SkinPose>> shared_;
    std::vector<SkinnedMeshRenderer*> renderers_;
    std::vector<Page> pages_;
    size_t page_ = 0;  // that is being filled
    uint64_t frame_ = 1;
};
}  // namespace engine
