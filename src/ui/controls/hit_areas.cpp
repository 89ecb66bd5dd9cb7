#include "ui/controls/hit_areas.h"

#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"

bool PolygonHotArea::IsHitAt(engine::vec2 screenPoint, engine::Camera* camera) const {
    if (!_polygon) _polygon = Owner().GetComponent<engine::PolygonArea>();
    engine::vec3 place;
    return _polygon && engine::ScreenToWorld(Rectangle(), screenPoint, camera, place) &&
           _polygon->Contains(engine::vec2(place));
}

void PlayImageGif::WhenEnabled() {
    Rewind();
    img = Owner().GetComponent<engine::Image>();
}
void PlayImageGif::EachFrame(float seconds) {
    if (!isOpen || spriteList.empty()) return;
    curTime += seconds;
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
DESCRIBE(PlayImageGif) {
    type.Base<engine::Component>();
    type.Summary("Runs through a list of sprites.");
    type.Fields<&PlayImageGif::duration, &PlayImageGif::spriteList>();
    type.States<&PlayImageGif::isOpen>();
    type.Methods<&PlayImageGif::addSprite>();
}
DESCRIBE(UIFmodEmitter::TriggerType) {
    const char* names[] = {"none", "enable", "disable", "beginDrag", "drag", "endDrag", "down", "up", "click"};
    for (int i = 0; i < int(std::size(names)); ++i) type.Value(names[i], UIFmodEmitter::TriggerType(i));
}
DESCRIBE(UIFmodEmitter) {
    type.Base<engine::Component>();
    type.Summary("Which sound event belongs to which trigger of a control.");
    type.Fields<&UIFmodEmitter::trigger, &UIFmodEmitter::Event>();
}
