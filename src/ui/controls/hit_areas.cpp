/*
 * Tests screen points and rays against areas, and steps a list of sprites through time. The
 * polygon area narrows what its base class catches, while the ray component reads the input itself
 * in each frame and calls `actionClick` without any pointer event. The sprite player waits until
 * `isOpen` is set; enabling or disabling it rewinds it and clears that flag, so the flag has to be
 * set after enabling.
 */
#include "ui/controls/hit_areas.h"

#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"

bool PolygonHotArea::IsHitAt(engine::vec2 screenPoint, engine::Camera* camera) const {
    // Looked up at the first test and kept; without a polygon nothing is hit.
    if (!_polygon) _polygon = Owner().GetComponent<engine::PolygonArea>();
    engine::vec3 place;
    return _polygon && engine::ScreenToWorld(Rectangle(), screenPoint, camera, place) &&
           _polygon->Contains(engine::vec2(place));
}

/// As far as the world goes.
constexpr float everywhere = 1e6f;
bool UIRayDetection::IsHit(const engine::Ray& ray) const {
    engine::RaycastHit hit;
    // The range comes first because a shift by a negative number or by 32 and more is undefined.
    // The mask leaves other layers out, so a thing on one of them doesn't cover the target.
    return layerName >= 0 && layerName < 32 &&
           GetWorld().Get<engine::Physics>().Raycast(ray.origin, ray.direction, everywhere, hit, 1u << layerName) &&
           hit.collider->Owner().tag == tagName;
}
void UIRayDetection::EachFrame(float) {
    if (!rayCame) return;
    auto& input = GetWorld().Get<engine::Input>();
    const auto& touches = input.Touches();
    if (touches.size() == 1 && touches[0].phase == engine::TouchPhase::Began &&
        IsHit(rayCame->ScreenRay(touches[0].position)))
        actionClick();
    // Asked again, as the call above may have run a script that took the camera away.
    if (!rayCame || !input.Button(0)) return;
    engine::Ray ray = rayCame->ScreenRay(input.MousePosition());
    if (GetWorld().Get<engine::Physics>().Raycast(ray.origin, ray.direction, everywhere) && IsHit(ray)) actionClick();
}

void PlayImageGif::WhenEnabled() {
    Rewind();
    img = Owner().GetComponent<engine::Image>();
}
void PlayImageGif::EachFrame(float seconds) {
    if (!isOpen || spriteList.empty()) return;
    curTime += seconds;
    // With 0.1 s for a sprite and frames of 0.04 s, the change comes in the third frame, at 0.12;
    // the 0.02 left over is dropped. The first sprite, too, is set only after one such wait.
    if (curTime <= duration) return;
    curTime = 0;
    if (curNum < 0 || size_t(curNum) >= spriteList.size()) curNum = 0;  // the scripts may have shortened the list
    if (img) img->SetSprite(spriteList[size_t(curNum)].Get());
    curNum = (curNum + 1) % int(spriteList.size());
}

DESCRIBE(HotArea) {
    type.Base<engine::Graphic>();
    type.Summary("Catches the pointer without being seen.");
}
DESCRIBE(PolygonHotArea) {
    type.Base<HotArea>();
}
DESCRIBE(UIRayDetection) {
    type.Base<engine::Component>();
    type.Summary("Tells of taps on tagged objects of the world.");
    type.Fields<&UIRayDetection::tagName, &UIRayDetection::layerName, &UIRayDetection::rayCame>();
    type.States<&UIRayDetection::actionClick>();
}
DESCRIBE(PlayImageGif) {
    type.Base<engine::Component>();
    type.Summary("Runs through a list of sprites.");
    type.Fields<&PlayImageGif::duration, &PlayImageGif::spriteList>();
    type.States<&PlayImageGif::isOpen>();
    type.Methods<&PlayImageGif::addSprite>();
}
DESCRIBE(UIFmodEmitter::TriggerType) {
    const char* names[] = {"none", "enable", "disable", "beginDrag", "drag", "endDrag", "down", "up", "click"};
    // The names go by position, so they must stand in the order of the enum: "none" is 0, "click"
    // is 8.
    for (int i = 0; i < int(std::size(names)); ++i) type.Value(names[i], UIFmodEmitter::TriggerType(i));
}
DESCRIBE(UIFmodEmitter) {
    type.Base<engine::Component>();
    type.Summary("Which sound event belongs to which trigger of a control.");
    type.Fields<&UIFmodEmitter::trigger, &UIFmodEmitter::Event>();
}

GROWS(PlayImageGif::spriteList);
