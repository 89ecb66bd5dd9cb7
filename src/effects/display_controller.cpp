/*
 * Turns a shown figure, zooms the camera, and moves three background layers with the phone's tilt.
 * DisplayController hooks two handlers into the input manager's events: drags go to the avatar
 * under avatarTransformIndex, zooms to the main camera's field of view. Avatars must be added
 * before they are chosen, as SetAvatarIndex accepts only an index with a live transform.
 * GravityCone works by itself and reads the acceleration each frame.
 */
#include "effects/display_controller.h"

#include "core/app_facade.h"
#include "engine/input/input.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/input_manager.h"
#include "entities/script_fields.h"

using engine::vec2;
using engine::vec3;

void DisplayController::Listen(bool on) {
    auto* input = ZQ::FrameworkFacade::inputManager();
    // onDrag_ stands for both callbacks, as they are made and dropped together; a second
    // Listen(true) therefore adds nothing.
    if (!input || on == bool(onDrag_)) return;
    if (on) {
        onDrag_ = engine::While(this, [this](vec2 delta) { DragAvatar(delta); });
        onZoom_ = engine::While(this, [this](float delta) { ScaleCamera(delta); });
        input->eventInGameAvaterDrag.Add(onDrag_);
        input->eventInGameCameraZoom.Add(onZoom_);
    } else {
        input->eventInGameAvaterDrag.Remove(onDrag_);
        input->eventInGameCameraZoom.Remove(onZoom_);
        onDrag_ = nullptr, onZoom_ = nullptr;
    }
}
void DisplayController::WhenEnabled() {
    Listen(true);
}
void DisplayController::WhenDestroyed() {
    Listen(false);
}

void DisplayController::AddAvatarTransform(const engine::LuaTable& table) {
    auto index = ZQ::ReadField<int32_t>(table, "index");
    auto* avatar = ZQ::ReadField<engine::Transform*>(table, "transform");
    // emplace keeps what is there: a second transform for a taken index is ignored.
    if (avatar) avatarTransformList.emplace(index, avatar);
}
void DisplayController::SetAvatarIndex(int32_t index) {
    auto found = avatarTransformList.find(index);
    if (found != avatarTransformList.end() && found->second) avatarTransformIndex = index;
}
void DisplayController::DragAvatar(vec2 delta) {
    // With the default sensitivity a drag of 10 sideways turns the figure by 10 * 0.3 * -2 = -6
    // around y; delta.y has no effect.
    auto found = avatarTransformList.find(avatarTransformIndex);
    if (found != avatarTransformList.end() && found->second)
        found->second->Rotate({0, delta.x * rotateSensitivityH * -2, 0});
}
void DisplayController::ScaleCamera(float delta) {
    auto* camera = engine::Camera::Main();
    if (!camera) return;
    float view = camera->fieldOfView + fovPer * delta;
    // A step past a limit is dropped, not cut to it: from 99.5, a delta of 10 would give 100.5, so
    // the view stays at 99.5.
    if (view >= minFov && view <= maxFov) camera->fieldOfView = view;
}

// --- the background that tilts --------------------------------------------------------------------------------------

void GravityCone::WhenCreated() {
    tran1 = GetTransform().Child(0), tran2 = GetTransform().Child(1), tran3 = GetTransform().Child(2);
}
void GravityCone::WhenStarted() {
    GetWorld().Get<engine::Input>().gyroscopeEnabled = true;
}
void GravityCone::WhenDestroyed() {
    GetWorld().Get<engine::Input>().gyroscopeEnabled = false;
}
void GravityCone::EachFrame(float) {
    vec3 gravity = GetWorld().Get<engine::Input>().Acceleration();
    if (!isOn || gravity.y >= 0) return;  // the phone lies on a table
    // For gravity.y from -1 to 0, y / 2 centres the travel: with y = 100, -1 gives -50 and -0.5
    // gives 0. The factors differ per layer, so the layers shift against each other.
    auto lean = [&](engine::Ref<engine::Transform>& layer, float x, float y) {
        if (layer) layer->SetLocalPosition({gravity.x * x, gravity.y * y + y / 2, layer->LocalPosition().z});
    };
    lean(tran1, 150, 100), lean(tran2, 130, 80), lean(tran3, 110, 60);
}

DESCRIBE(DisplayController) {
    using D = DisplayController;
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Turns the shown figure by drags and zooms the camera.");
    type.Fields<&D::sensitivityScale, &D::maxRotateAngle, &D::delaySpeed, &D::rotateSensitivityH, &D::minFov,
                &D::maxFov, &D::fovPer, &D::needAddUpDelta>();
    type.Methods<&D::AddAvatarTransform, &D::SetAvatarIndex, &D::DragAvatar, &D::ScaleCamera>();
}
DESCRIBE(GravityCone) {
    type.Base<engine::Component>();
    type.Fields<&GravityCone::isOn>();
}

GROWS(DisplayController::avatarTransformList);
