/*
 * Passes what clips and states call on to `entity`. A clip event comes in by OnClipEvent, which
 * finds its function name in a table and runs the method of that name; C++ code can also call the
 * methods directly. Some need only that `entity` is set, others cast it to the kind that has the
 * operation and do nothing for another kind. GlobalCameraShake needs no entity and sends a message
 * through the facade. Hiding and showing share `meshes`, so a show brings back only what the last
 * hide noted.
 */
#include "presentation/animator_event_view.h"

#include "core/app_facade.h"
#include "engine/base/text_map.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_player.h"

namespace ZQ::FwGame {

using engine::LuaTable;
using Entites::CombatEntity;
using Entites::Entity;
using Entites::EntityPlayer;
using Entites::MovableEntity;

template <class T>
static T* As(const engine::Ref<Entites::DisplayEntity>& entity) {
    // Null comes out both for an unset entity and for one of another kind, so callers need a
    // single test.
    return dynamic_cast<T*>(entity.Get());
}

void AnimatorEventView::CallLua(const std::string& funcName) {
    if (auto* server = As<Entity>(entity)) server->CallLua(funcName);
}
void AnimatorEventView::PlayAudio(const std::string& path) {
    if (entity) entity->PlayAudio(path, LuaTable(), false);
}
void AnimatorEventView::PlayAudioBind(const std::string& path) {
    if (entity) entity->PlayAudioBind(path, LuaTable(), false);
}
void AnimatorEventView::PlayFootsteps(const std::string& foot) {
    if (entity) entity->PlayFootsteps(foot);
}
void AnimatorEventView::PlaySpecifiedAudio(const std::string& path) {
    if (entity) entity->PlaySpecifiedAudio(path);
}
void AnimatorEventView::WithdrawWeapon(int32_t weaponId) {
    if (entity) entity->ChangeEquipState(weaponId, false);
}
void AnimatorEventView::EquipWeapon(int32_t weaponId) {
    if (entity) entity->ChangeEquipState(weaponId, true);
}
void AnimatorEventView::CameraShake(const std::string& shake) {
    if (entity && entity->isMainPlayer()) GlobalCameraShake(shake);
}
void AnimatorEventView::GlobalCameraShake(const std::string& shake) {
    // Without a facade the shake is dropped.
    if (auto* facade = Core::Facade::instance()) facade->SendMessageCommand("CAMERA_SHAKE", shake);
}
void AnimatorEventView::OnEnterIdle() {
    if (auto* fighter = As<CombatEntity>(entity)) fighter->OnEnterIdleAnim();
}
void AnimatorEventView::OnExitIdle() {
    if (auto* fighter = As<CombatEntity>(entity)) fighter->OnExitIdleAnim();
}
void AnimatorEventView::OnEnterShowPoseState() {
    if (entity) entity->OnEnterShowPoseState();
}
void AnimatorEventView::OnEnterShowSpecialState() {
    if (entity) entity->OnEnterShowSpecialState();
}
void AnimatorEventView::OnStartMountAnimEnd() {
    if (auto* mover = As<MovableEntity>(entity)) mover->OnStartMountAnimEnd();
}
void AnimatorEventView::OnStopMountAnimEnd() {
    if (auto* mover = As<MovableEntity>(entity)) mover->OnStopMountAnimEnd();
}
// Only an EntityPlayer gets this call, under a fixed function name; CallLua takes a name from the
// clip and reaches any Entity.
void AnimatorEventView::OnLifeSkillAnimEnd() {
    if (auto* player = As<EntityPlayer>(entity)) player->CallLua("OnLifeSkillAnimEnd");
}
void AnimatorEventView::OnLifeSkillGatherSoulAnim() {
    if (auto* player = As<EntityPlayer>(entity)) player->CallLua("OnLifeSkillGatherSoulAnim");
}
void AnimatorEventView::OnHideSkinMeshes() {
    if (!entity || !entity->skeletonView) return;
    // The list is made anew, so it holds the meshes of this hide alone and not those of an earlier
    // one.
    meshes.clear();
    for (auto* mesh : entity->Owner().GetComponentsBelow<engine::SkinnedMeshRenderer>()) meshes.push_back(mesh);
    // The mesh's whole object is switched off, and with it whatever else lies on or below that
    // object.
    for (auto& mesh : meshes) mesh->Owner().SetActive(false);
}
void AnimatorEventView::OnShowSkinMeshes() {
    if (!entity || !entity->skeletonView) return;
    // The exchange empties the member before the loop, so a second show without a hide between
    // them does nothing. A reference that is empty by now is passed over.
    for (auto& mesh : std::exchange(meshes, {}))
        if (mesh) mesh->Owner().SetActive(true);
}

// True means that the name is in the table, not that anything happened: "EquipWeapon" without an
// entity still gives true.
bool AnimatorEventView::OnClipEvent(const engine::ClipEvent& event) {
    using Call = void (*)(AnimatorEventView&, const engine::ClipEvent&);
    // Built once, at the first event, and shared by all views. The lambdas capture nothing, which
    // lets them be plain function pointers; the view comes in as an argument.
    static const engine::TextMap<Call> table = [] {
        engine::TextMap<Call> calls;
// The method's name is also the key, so renaming a method changes the name that clips and
// controller files must use. A new operation needs its line below to be reachable by name.
#define WITH_TEXT(name) calls[#name] = [](AnimatorEventView& view, const engine::ClipEvent& e) { view.name(e.text); }
#define WITH_NUMBER(name) \
    calls[#name] = [](AnimatorEventView& view, const engine::ClipEvent& e) { view.name(int32_t(e.number)); }
#define PLAIN(name) calls[#name] = [](AnimatorEventView& view, const engine::ClipEvent&) { view.name(); }
        WITH_TEXT(CallLua), WITH_TEXT(PlayAudio), WITH_TEXT(PlayAudioBind), WITH_TEXT(PlayFootsteps);
        WITH_TEXT(PlaySpecifiedAudio), WITH_TEXT(CameraShake), WITH_TEXT(GlobalCameraShake);
        WITH_NUMBER(WithdrawWeapon), WITH_NUMBER(EquipWeapon);
        PLAIN(OnJumpBegin), PLAIN(OnJumpEnd), PLAIN(OnEnterIdle), PLAIN(OnExitIdle), PLAIN(OnEnterShowPoseState);
        PLAIN(OnEnterShowSpecialState), PLAIN(OnStartMountAnimEnd), PLAIN(OnStopMountAnimEnd);
        PLAIN(OnLifeSkillAnimEnd), PLAIN(OnLifeSkillGatherSoulAnim), PLAIN(OnHideSkinMeshes), PLAIN(OnShowSkinMeshes);
#undef WITH_TEXT
#undef WITH_NUMBER
#undef PLAIN
        return calls;
    }();
    Call* call = table.Find(event.function);
    if (call) (*call)(*this, event);
    return call != nullptr;
}

DESCRIBE(AnimatorEventView) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::AnimatorEventView::meshes);
