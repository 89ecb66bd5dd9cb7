#include "ui/hud/joy_stick.h"

#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"

namespace Glimora::Panel {
using engine::vec2;
using engine::vec3;

void JoyStick::WhenStarted() {
    if (auto* nearest = Owner().GetComponentAbove<engine::Canvas>()) {
        canvas_ = nearest->Root();
        scaler_ = canvas_->Owner().GetComponent<engine::CanvasScaler>();
    }
    auto area = [this](const char* name) {
        engine::SceneObject* child = Owner().Find(name);
        return child ? child->Rectangle() : nullptr;
    };
    moveArea_ = area("MoveArea");
    hotArea_ = area("HotArea");
    hotArea2_ = area("HotArea2");
    if (!moveArea_ || !joyStickHandler || !background)
        engine::Warn("{}: a stick needs a child MoveArea, and pictures as joyStickHandler and background",
                     Owner().Describe());
    UpdateAnchors();
    OnActionRelease();
}
void JoyStick::UpdateAnchors() {
    adjuestStickRange = backgroundRadius - stickRadius;
    sqrAdjuestStickRange = adjuestStickRange * adjuestStickRange;
}

// --- units -----------------------------------------------------------------------------------------------------------

/// Both axes have the same: a canvas with a scaler is as wide as its reference.
float JoyStick::PixelsPerUnit() const {
    if (!scaler_) return canvas_ ? canvas_->ScaleFactor() : 1;
    return float(engine::Screen::Current().Width()) / std::max(scaler_->referenceResolution.x, 1.0f);
}
engine::Camera* JoyStick::UiCamera() const {
    return canvas_ && canvas_->Mode() != engine::RenderMode::Overlay ? canvas_->WorldCamera() : nullptr;
}
vec3 JoyStick::CanvasToWorld(vec2 point) const {
    point *= PixelsPerUnit();
    auto* camera = UiCamera();
    return camera ? vec3(vec2(camera->ScreenToWorld(vec3(point, 0))), 0) : vec3(point, 0);
}
vec2 JoyStick::WorldToCanvas(vec3 point) const {
    auto* camera = UiCamera();
    return vec2(camera ? camera->WorldToScreen(point) : point) / PixelsPerUnit();
}
/// Inside the move area; below its middle the full height is allowed.
vec2 JoyStick::ClampPosition(vec2 point, float radius) const {
    auto held = [](float value, float low, float high) { return std::max(low, std::min(value, high)); };
    vec2 half = moveAreaSize_ * 0.5f;
    return {held(point.x, moveAreaCenter_.x - half.x + radius, moveAreaCenter_.x + half.x - radius),
            held(point.y, moveAreaCenter_.y - moveAreaSize_.y + radius, moveAreaCenter_.y + half.y - radius)};
}
void JoyStick::SizeHotAreas() {
    auto& screen = engine::Screen::Current();
    vec2 size(screen.Width(), screen.Height());
    if (size == sizedFor_) return;
    sizedFor_ = size;
    float high = size.y / size.x * 1334;
    if (hotArea_) hotArea_->SetSize(high * heightPercentage * vec2(hotAreaRate, 1));
    if (hotArea2_) hotArea2_->SetSize(high * heightPercentage2 * vec2(hotAreaRate2, 1));
    if (!moveArea_) return;
    moveAreaCenter_ = WorldToCanvas(moveArea_->Position());
    moveAreaSize_ = moveArea_->Size();
}

// --- looks -----------------------------------------------------------------------------------------------------------

static void Place(engine::Component* part, vec3 position) {
    if (part) part->GetTransform().SetPosition(position);
}
void JoyStick::Look(engine::Color color, engine::Sprite* knob, bool shown) {
    for (engine::Image* image : {joyStickHandler.Get(), background.Get()}) {
        if (!image) continue;
        image->SetColor(color);
        image->Owner().SetActive(shown);
    }
    if (knob && joyStickHandler) joyStickHandler->SetSprite(knob);
}
void JoyStick::OnActionRelease() {
    isTouch = isInitStickPosition = false;
    naviValue = vec2(0);
    for (engine::Image* image : {joyStickHandler.Get(), background.Get()})
        if (image) image->GetTransform().SetLocalPosition(vec3(0));
    Look(bkgReleaseColor, untouchedSprite.Get(), defaultShowJoyStick);
    if (stickLight) stickLight->Owner().SetActive(false);
}

// --- the finger ------------------------------------------------------------------------------------------------------

bool JoyStick::FindFinger(vec2& place) const {
    const engine::Input& input = engine::Input::Current();
    place = input.MousePosition();
    if (fingerId < 0) return input.Button(0);
    for (const engine::Touch& touch : input.Touches())
        if (touch.fingerId == fingerId) return place = touch.position, true;
    return false;
}
void JoyStick::OnActionPress(engine::PointerEventData& data) {
    if (isTouch) return;
    isTouch = true;
    fingerId = data.pointerId;
    SizeHotAreas();
    pos = data.position / PixelsPerUnit();
    centerPoint = ClampPosition(pos, backgroundRadius);
    Look(bkgPressColor, touchSprite.Get(), true);
}
void JoyStick::OnPointerUp(engine::PointerEventData& data) {
    if (isTouch && data.pointerId == fingerId) OnActionRelease();
}
void JoyStick::OnPointerClick(engine::PointerEventData& data) {
    onClickHandler(data.position);
}

// --- the frame -------------------------------------------------------------------------------------------------------

void JoyStick::EachFrame(float) {
    SizeHotAreas();
    ProcessKeys();
    if (!isKeyNavigateActive) ProcessStick();
    if (isInputShakeActive_) WatchShakes();
}
void JoyStick::Report(vec2 direction) {
    naviValue = told_ = direction;
    actionNavigateChange(direction.x, direction.y);
}
void JoyStick::ProcessKeys() {
    const engine::Input& input = engine::Input::Current();
    vec2 keys(0);
    if (!ignoreProcessKey) keys = vec2(engine::Normalized({input.Axis("Horizontal"), input.Axis("Vertical"), 0}));
    bool before = std::exchange(isKeyNavigateActive, keys != vec2(0));
    if (isKeyNavigateActive || before) Report(keys);
}
void JoyStick::ProcessStick() {
    if (!isTouch) return Report(vec2(0));
    vec2 finger;
    if (!FindFinger(finger)) return OnActionRelease();
    finger /= PixelsPerUnit();
    vec2 way = finger - centerPoint;
    float squared = glm::dot(way, way);
    if (!isInitStickPosition) {
        if (squared < resetStickPosRedius) return;
        Place(joyStickHandler.Get(), CanvasToWorld(ClampPosition(pos, stickRadius)));
        Place(background.Get(), CanvasToWorld(ClampPosition(pos, backgroundRadius)));
        isInitStickPosition = true;
        return;
    }
    vec2 direction(engine::Normalized(vec3(way, 0))), knob = finger;
    if (squared >= sqrAdjuestStickRange)
        knob = centerPoint + direction * adjuestStickRange;
    else if (!returnNormalized)
        direction = way / adjuestStickRange;
    knob = ClampPosition(knob, stickRadius);
    Report(direction);
    Place(joyStickHandler.Get(), CanvasToWorld(knob));
    if (!stickLight || !background) return;
    stickLight->SetPosition(background->GetTransform().Position());
    if (way != vec2(0)) stickLight->Owner().SetActive(true);
    stickLight->SetLocalEuler({0, 0, engine::SignedAngle({0, 1, 0}, vec3(knob - centerPoint, 0), {0, 0, 1})});
}

/// The player would go on walking: a stick that goes away says so, even when the finger was taken from it before.
void JoyStick::WhenDisabled() {
    if (isTouch) OnActionRelease();
    isKeyNavigateActive = false;
    if (told_ != vec2(0)) Report(vec2(0));
}
void JoyStick::WhenDestroyed() {
    actionNavigateChange = nullptr;
    onClickHandler = nullptr;
    actionInputShake = nullptr;
}

// --- wiggling --------------------------------------------------------------------------------------------------------

void JoyStick::SetInputShakeActive(bool active) {
    isInputShakeActive_ = active;
    if (active) ResetShake();
}
void JoyStick::ResetShake() {
    shakeAccumulate = 0;
    shakeStartTime = GetWorld().clock.realTime;
    shakeTimer = 1;
    lastDirection_ = vec2(0);
}
void JoyStick::WatchShakes() {
    if (GetWorld().clock.realTime - shakeStartTime > double(shakeTimer)) ResetShake();
    vec2 before = std::exchange(lastDirection_, naviValue);
    vec2 change = before == vec2(0) ? vec2(0) : before - naviValue;  // to set out is no wiggle
    shakeAccumulate += glm::dot(change, change) * keyFactor;
    if (shakeAccumulate <= shekeThreshold) return;
    ResetShake();
    actionInputShake();
}

DESCRIBE(JoyStick) {
    using Self = JoyStick;
    type.Base<ZQ::Core::UIPage>();
    type.Summary("The stick under the left thumb.");
    type.Fields<&Self::defaultShowJoyStick, &Self::stickLight, &Self::joyStickHandler, &Self::background,
                &Self::ignoreProcessKey, &Self::returnNormalized, &Self::widthPercent, &Self::heightPrecent,
                &Self::bkgPressColor, &Self::bkgReleaseColor, &Self::touchSprite, &Self::untouchedSprite,
                &Self::stickRadius, &Self::backgroundRadius, &Self::resetStickPosRedius, &Self::shekeThreshold,
                &Self::shakeTimer, &Self::keyFactor>();
    type.States<&Self::actionNavigateChange, &Self::onClickHandler, &Self::actionInputShake>();
    type.Property<&Self::isInputShakeActive, &Self::SetInputShakeActive>("isInputShakeActive");
    type.Methods<&Self::UpdateAnchors, &Self::ResetHotArea, &Self::OnPointerDown, &Self::OnPointerUp,
                 &Self::OnPointerClick, &Self::OnActionPress, &Self::OnActionRelease>();
}
}  // namespace Glimora::Panel
