/*
 * Places a mount on the ground, waits for its skeleton and matches its run and jump animations to
 * what its rider does.
 */
#include "entities/entity_mount.h"

#include "engine/script/describe.h"
#include "presentation/animator_view.h"
#include "presentation/model_view.h"

namespace ZQ::Entites {

void EntityMount::OnCreateEntity(const LuaTable& table) {
    MovableEntity::OnCreateEntity(table);
    vec4 place = GetField("position", vec4(0));
    // Replaces the given height before the agent is placed, so the mount never appears at the old
    // one.
    place.y = GetPositionHeight(place.x, place.y, place.z);  // whatever "ignoreMapHeight" says
    PlaceAgent(place);
    CreateViews();
}

void EntityMount::CreateModelView() {
    Entity::CreateModelView();
    ListenToModel([this] { OnMountSkeletonLoaded(); });
}
void EntityMount::OnMountSkeletonLoaded() {
    if (TakeSkeletonAnimator(modelView->isAvatarModel)) OnSkeletonLoaded();
}

void EntityMount::StartMoveAnim(float speed) {
    // With a normal speed of 3 and a scale of 2 the pace is 6, so moving at 9 plays at 1.5. A pace
    // of 0 plays at 1 instead of dividing by zero.
    float pace = normalRunAnimSpeed * modelScale;
    if (animatorView) animatorView->StartMove(pace == 0 ? 1 : speed / pace);
}
void EntityMount::StopMoveAnim() {
    if (animatorView) animatorView->StopMove();
}

void EntityMount::PlayJumpAnim() {
    // Clears a leftover end trigger, which could otherwise cut the new jump short.
    SetAnimatorTrigger("jump_end", false);
    SetAnimatorTrigger("jump", true);
    SetJumpState(true);
}

DESCRIBE(EntityMount) {
    using E = EntityMount;
    type.Base<MovableEntity>();
    type.Summary("What players ride.");
    type.Method<static_cast<void (MovableEntity::*)()>(&MovableEntity::StartMoveAnim)>("StartMoveAnim");
    type.Method<static_cast<void (E::*)(float)>(&E::StartMoveAnim)>("StartMoveAnim");
    type.Methods<&E::PlayJumpAnim, &E::SetJumpState>();
}
}  // namespace ZQ::Entites
