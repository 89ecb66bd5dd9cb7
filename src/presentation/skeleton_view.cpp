/*
 * Walks a model's nodes into a table by name, picks out those with a role, and answers lookups by
 * name or nearness. Init fills the table; Clear forgets the roles but not the names, so the table
 * can span several models. The view's lookups by name therefore check where a node hangs now.
 */
#include "presentation/skeleton_view.h"

#include <glm/geometric.hpp>

#include "assets/task_queue.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/movable_entity.h"

namespace ZQ::FwGame {

using engine::Transform;

Transform* BoneTree::Find(std::string_view name) const {
    size_t* place = places_.Find(name);
    return place ? bones_[*place].node.Get() : nullptr;
}
// The map holds places in the list, not pointers, since the list may move its elements when it
// grows. A known name keeps its place, so none is listed twice.
void BoneTree::Enter(const std::string& name, Transform& node) {
    if (size_t* place = places_.Find(name)) return void(bones_[*place].node = &node);
    places_[name] = bones_.size();
    bones_.push_back({name, &node});
}
BoneTree& SkeletonBoneInfoHelper::GetBoneTree(Transform& transform, BoneTree& boneTree) {
    transform.Owner().Walk(
        [&](engine::SceneObject& object) { return boneTree.Enter(object.name, object.GetTransform()), false; });
    return boneTree;
}

// A null root is stored, but the table and the roles stay as they were. Hit bones are appended:
// without a Clear between two calls they are listed again.
void SkeletonView::Init(Transform* root, bool isAvatar) {
    skeletonRoot = root;
    if (!root) return;
    SkeletonBoneInfoHelper::GetBoneTree(*root, *boneTree);
    // Shares the table instead of copying it, so what a later Init enters is found through both
    // pointers.
    if (isAvatar) avatarBoneTree = boneTree;
    for (const BoneTree::Bone& bone : boneTree->Bones()) {
        if (!bone.name.starts_with("HP") || !bone.node) continue;
        if (bone.name == HEAD_NODE_NAME) {
            headNode = bone.node;
        } else if (bone.name == CAMERA_TARGET_NAME) {
            cameraTarget = bone.node;
        } else if (bone.name == REBORN_BONE) {
            rebornNode = bone.node;
        } else if (bone.name.ends_with("hit")) {
            hitBones.push_back(bone.node);
        } else if (bone.name == WING_BONE) {
            // The entity is looked for two levels above this object; if there is none, the wing
            // bone is passed over.
            engine::SceneObject* above = Owner().Parent() ? Owner().Parent()->Parent() : nullptr;
            if (auto* entity = above ? above->GetComponent<Entites::MovableEntity>() : nullptr)
                entity->InitWingBone(bone.node.Get());
        }
    }
}
Transform* SkeletonView::Find(const BoneTree& tree, const std::string& boneName) const {
    Transform* bone = tree.Find(boneName);
    const bool known =
        bone && (bone->IsChildOf(&GetTransform()) || (skeletonRoot && bone->IsChildOf(skeletonRoot.Get())));
    return known ? bone : nullptr;
}
Transform* SkeletonView::GetAvatarBone(const std::string& boneName) const {
    Transform* bone = Find(*avatarBoneTree, boneName);
    return bone ? bone : GetBone(boneName);
}
Transform* SkeletonView::GetPresentBone(const std::string& boneName) const {
    Transform* bone = GetAvatarBone(boneName);
    return bone && skeletonRoot && bone->IsChildOf(skeletonRoot.Get()) ? bone : nullptr;
}
Transform* SkeletonView::GetNearestHitPosition(engine::vec3 pos) const {
    Transform* nearest = nullptr;
    float best = 0;
    for (auto& held : hitBones) {
        Transform* bone = held.Get();
        if (!bone) continue;
        // Squared distances sort like real ones: bones 3 and 2 away compare as 9 and 4, so the
        // second wins. On a tie the first listed stays; with no bones the answer is null.
        engine::vec3 way = bone->Position() - pos;
        float distance = glm::dot(way, way);
        if (!nearest || distance < best) nearest = bone, best = distance;
    }
    return nearest;
}
void SkeletonView::Clear() {
    skeletonRoot = cameraTarget = rebornNode = headNode = nullptr;
    hitBones.clear();
}
void SkeletonView::WhenEnded() {
    engine::DestroyNow(Owner().GetComponent<TaskQueuedScheduler>());
}

DESCRIBE(SkeletonView) {
    type.Base<Core::UIPage>();
    type.Summary("The bones of the model that an entity shows.");
    type.Methods<&SkeletonView::Init, &SkeletonView::GetBone, &SkeletonView::GetAvatarBone,
                 &SkeletonView::GetNearestHitPosition, &SkeletonView::Clear>();
    type.State<&SkeletonView::headNode>().readOnly = true;
    type.State<&SkeletonView::cameraTarget>().readOnly = true;
    type.State<&SkeletonView::rebornNode>().readOnly = true;
    type.State<&SkeletonView::skeletonRoot>().readOnly = true;
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::SkeletonView::hitBones);
