/*
 * Decides which spring bones swing. Each frame a container finds out whether its model is seen,
 * and at intervals UpdateState adds distance and budget and switches the bones through
 * EnableSpringBones. The containers share one set and one total of active bones, which is summed
 * up anew after each switch, so that every container decides on the present load.
 */
#include "effects/spring_bone_container.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/graphics/camera.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::Transform;

// --- one chain ------------------------------------------------------------------------------------------------------

void SpringBoneEx::WhenCreated() {
    if (count_ == 0) SetRoot(root ? root.Get() : &GetTransform());
    SetEnabled(false);
}
// Follows the first child of each bone and counts the bones that have a child, so the tip is left
// out: a chain of three counts 2. Without a root the count is 0.
void SpringBoneEx::SetRoot(Transform* top) {
    root = top;
    count_ = 0;
    for (Transform* bone = top; bone && bone->ChildCount() > 0; bone = bone->Child(0)) ++count_;
}
void SpringBoneEx::Copy(const engine::SpringBone& source) {
    auto& type = engine::TypeFor<engine::SpringBone>();
    for (auto& field : type.fields)
        if (field->saved)
            field->Copy(static_cast<engine::Instance*>(this), static_cast<const engine::Instance*>(&source),
                        engine::CopyMap());
    // The copied references still point into the source's skeleton, so they are replaced by
    // children of the same name here. Exclusions without a match are dropped, and the reference
    // object becomes null.
    Transform& place = GetTransform();
    auto mine = [&](const engine::Ref<Transform>& other) { return other ? place.Find(other->Owner().name) : nullptr; };
    std::vector<engine::Ref<Transform>> own;
    for (auto& other : source.exclusions)
        if (Transform* found = mine(other)) own.push_back(found);
    exclusions = own;
    referenceObject = mine(source.referenceObject);
    SetRoot(&place);
}

// --- the budget -----------------------------------------------------------------------------------------------------

void SpringBoneContainer::WhenCreated() {
    sSpringBonesContainerSet.insert(this);
    // There may be no main camera yet; UpdateState tries again.
    if (auto* camera = engine::Camera::Main()) distantTarget = &camera->GetTransform();
}
void SpringBoneContainer::WhenDestroyed() {
    // Has to leave the set first, or its bones would still be in the new total.
    sSpringBonesContainerSet.erase(this);
    CalculateAllActiveSpringBonesCount();
}

void SpringBoneContainer::AddBoneArray(const std::string& key, Bones bones) {
    // Switched off before the list is replaced, since EnableSpringBones reaches only the bones in
    // dbDic.
    for (auto& bone : dbDic[key])
        if (bone) bone->SetEnabled(false);
    dbDic[key] = std::move(bones);
    CalculateSpringBonesCount();
    // Brings the new bones to the container's present state and renews the total.
    EnableSpringBones(mIsEnable);
}
void SpringBoneContainer::EnableSpringBones(bool enable) {
    mIsEnable = enable;
    for (auto& [key, bones] : dbDic)
        for (auto& bone : bones)
            if (bone) bone->SetEnabled(enable);
    CalculateAllActiveSpringBonesCount();
}
void SpringBoneContainer::CalculateSpringBonesCount() {
    activeSpringBonesCount = 0;
    for (auto& [key, bones] : dbDic)
        for (auto& bone : bones)
            if (bone) activeSpringBonesCount += bone->SpringBonesCount();
}
void SpringBoneContainer::CalculateAllActiveSpringBonesCount() {
    sAllActiveSpringBonesCount = 0;
    for (auto* container : sSpringBonesContainerSet)
        sAllActiveSpringBonesCount += container->GetActiveSpringBonesCount();
}

/// The model is seen when any of its renderers is: the skeleton and the model root show nothing themselves.
void SpringBoneContainer::EachFrame(float) {
    if (activeSpringBonesCount == 0) return;
    engine::SceneObject* model = &Owner();
    // If the parent has a container too, visibility is judged from there, with the renderers
    // beside this object included.
    if (model->Parent() && model->Parent()->GetComponent<SpringBoneContainer>()) model = model->Parent();
    mIsVisible = model->Walk(
        [](engine::SceneObject& object) {
            auto* renderer = object.GetComponent<engine::Renderer>();
            return renderer && renderer->Visible();
        },
        false);
    UpdateState();
}
void SpringBoneContainer::UpdateState() {
    constexpr double every = 0.2;
    double now = GetWorld().clock.realTime;
    if (!distantTarget)
        if (auto* camera = engine::Camera::Main()) distantTarget = &camera->GetTransform();
    if (now - mTime < every || !distantTarget) return;
    mTime = now;
    mDistanceToTarget = glm::distance(GetTransform().Position(), distantTarget->Position());
    mIsActive = mDistanceToTarget < disableDistance;
    if (!mIsVisible) {
        if (mIsEnable) EnableSpringBones(false);
    } else if (mIsActive != mIsEnable) {
        // Only switching on needs room in the budget. This container is off then and missing from
        // the total, so its own bones are added: with a limit of 5 and 3 active, 2 more may swing,
        // but 3 more stay off until a later check finds room.
        if (!mIsActive || activeSpringBonesCount + sAllActiveSpringBonesCount <= maxBoneCount)
            EnableSpringBones(mIsActive);
    }
}

DESCRIBE(SpringBoneEx) {
    type.Base<engine::SpringBone>();
}
DESCRIBE(SpringBoneContainer) {
    type.Base<engine::Component>();
    type.Summary("Keeps swinging hair and cloth within a budget.");
    type.Statics<&SpringBoneContainer::maxBoneCount, &SpringBoneContainer::disableDistance>();
}

GROWS(SpringBoneContainer::sSpringBonesContainerSet);
GROWS(SpringBoneContainer::dbDic);
