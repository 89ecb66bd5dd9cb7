#pragma once
#include "engine/graphics/mesh.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/skin_pose.h"

/// Shows a mesh that bends with the scene objects that are its bones, in the order of the mesh's bind poses.
/// Empty and missing bones stand where the root bone is, or the renderer itself.
/// With no bones at all it looks for them by the names in the mesh, among the objects around it.
/// Example: skin->SetMesh(body); skin->BindBones(*hero);   // finds the bones by the names in the mesh
namespace engine {

class SkinnedMeshRenderer : public Renderer {
public:
    Mesh* GetMesh() const { return mesh_.Get(); }
    void SetMesh(Mesh* mesh);
    std::vector<Ref<Transform>> bones;
    Ref<Transform> rootBone;
    /// Looks for the mesh's bone names at and below this object; what isn't found stays empty.
    void BindBones(SceneObject& root);

    /// From 0 to 100.
    float BlendShape(int index) const;
    void SetBlendShape(int index, float weight);
    int BlendShapeCount() const;
    int FindBlendShape(const std::string& name) const;  // -1 when there is none

    /// The mesh in its present pose, in the renderer's own space.
    void Bake(Mesh& into);

    /// None before it was first seen. Shared with other parts of the figure, see skin_pose.h.
    SkinPose* GetPose() const { return pose_.Get(); }
    /// Brings it up to date with the bones.
    void UpdatePose();

    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenEnded() override;

protected:
    Bounds LocalBounds() override;
    bool BoundsInWorld() const override { return true; }

private:
    Mesh* Shaped();  // with its blend shapes
    void FindBones();
    Ref<Mesh> mesh_, shaped_;
    std::vector<float> weights_;
    bool weightsChanged_ = false, warned_ = false;
    int64_t unboundSince_ = -1;  // the frame in which it first lacked bones
    Ptr<SkinPose> pose_;
    uint64_t poseKey_ = 0;
    uint64_t bindPose_ = 0;    // stands for the mesh's bind poses
    uint32_t bindPoseOf_ = 0;  // version of the mesh
    uint64_t boundsOf_ = 0;    // the state of bones and mesh that they were made from
    Bounds poseBounds_;
    std::vector<Bounds> boneBoxes_;        // of the part of the mesh that a bone moves, at rest
    uint32_t boxesOf_ = 0, shapedOf_ = 0;  // versions of the mesh
};
}  // namespace engine
