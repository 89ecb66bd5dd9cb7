#pragma once
#include <string>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/ui/image.h"
#include "engine/ui/polygon_area.h"

/// Small parts of the panels: areas that are hit but not seen, taps on things of the world, pictures that run through a
/// list of sprites, and which sound a control makes.

/// Draws nothing and catches the pointer over its rectangle.
class HotArea : public engine::Graphic {
protected:
    void FillMesh(engine::UiMesh&) override {}
};

/// Catches it only inside the polygon on its own object; beside it, what lies below is hit.
class PolygonHotArea : public HotArea {
public:
    bool IsHitAt(engine::vec2 screenPoint, engine::Camera* camera) const override;

private:
    mutable engine::Ref<engine::PolygonArea> _polygon;
};

/// Calls when an object of the world with a certain tag, on a certain layer, is touched, and in every frame in which
/// the pointer is held over it.
class UIRayDetection : public engine::Component {
public:
    std::string tagName;
    int layerName = 0;  // a number, whatever it is called
    engine::Callback<void()> actionClick;
    engine::Ref<engine::Camera> rayCame;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override { actionClick = nullptr; }

private:
    bool IsHit(const engine::Ray& ray) const;
};

/// Shows the sprites of a list one after another, for ever, from when `isOpen` is set.
class PlayImageGif : public engine::Component {
public:
    float duration = 0.1f;  // seconds for each sprite
    int curNum = 0;         // the next one
    float curTime = 0;      // since the last change
    std::vector<engine::Ref<engine::Sprite>> spriteList;
    bool isOpen = false;
    engine::Ref<engine::Image> img;

    void addSprite(engine::Sprite* sprite) { spriteList.push_back(sprite); }
    void WhenEnabled() override;
    void WhenDisabled() override { Rewind(); }
    void EachFrame(float seconds) override;

private:
    void Rewind() { isOpen = false, curNum = 0, curTime = 0; }
};

/// Which sound event belongs to which trigger of the control. The scripts play it.
class UIFmodEmitter : public engine::Component {
public:
    enum TriggerType : int { none, enable, disable, beginDrag, drag, endDrag, down, up, click };
    TriggerType trigger = click;
    std::string Event = "event:/UI/ui_button_confirm";
};
