#pragma once
#include <memory>

#include "core/ui_page.h"
#include "engine/base/text_map.h"

/// The bones of the model that an entity shows, by name, and the hang points that the game asks for by role.
/// The present skeleton may stand anywhere. Names of an earlier one that it lacks go on answering while their nodes are
/// below this object: one that went back to its pool may carry somebody else.
/// Example: if (Transform* hand = skeleton->GetBone("HP_hand_right_item1")) ...
namespace ZQ::FwGame {

/// Nodes by name, in the order in which the names came first; a later node of a known name takes the earlier one's
/// place.
class BoneTree {
public:
    struct Bone {
        std::string name;
        engine::Ref<engine::Transform> node;
    };
    engine::Transform* Find(std::string_view name) const;
    void Enter(const std::string& name, engine::Transform& node);
    const std::vector<Bone>& Bones() const { return bones_; }

private:
    std::vector<Bone> bones_;
    engine::TextMap<size_t> places_;
};

class SkeletonBoneInfoHelper {
public:
    /// The node and all below it, each before its children.
    static BoneTree& GetBoneTree(engine::Transform& transform, BoneTree& boneTree);
};

class SkeletonView final : public Core::UIPage {
public:
    static constexpr const char *HEAD_NODE_NAME = "HP_head1", *CAMERA_TARGET_NAME = "HP_camera_target",
                                *REBORN_BONE = "HP_reborn", *WING_BONE = "HP_back";

    std::shared_ptr<BoneTree> boneTree = std::make_shared<BoneTree>(), avatarBoneTree = std::make_shared<BoneTree>();
    engine::Ref<engine::Transform> headNode, cameraTarget, rebornNode;
    std::vector<engine::Ref<engine::Transform>> hitBones;  // named "HP…hit"
    engine::Ref<engine::Transform> skeletonRoot;

    void Init(engine::Transform* skeletonRoot, bool isAvatar);
    engine::Transform* GetBone(const std::string& boneName) const { return Find(*boneTree, boneName); }
    engine::Transform* GetAvatarBone(const std::string& boneName) const;
    /// For binding meshes: only what belongs to the present skeleton.
    engine::Transform* GetPresentBone(const std::string& boneName) const;
    engine::Transform* GetNearestHitPosition(engine::vec3 pos) const;
    void Clear();
    /// What the model still loads would need its bones: ended alone, it takes the queue along.
    void WhenEnded() override;

private:
    engine::Transform* Find(const BoneTree& tree, const std::string& boneName) const;
};
}  // namespace ZQ::FwGame
