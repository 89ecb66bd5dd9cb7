#pragma once
#include "engine/graphics/material.h"
#include "engine/graphics/renderer.h"
#include "engine/ui/image.h"

/// Small parts of the panels: a sprite that is handed on, a background that runs, what tells particles where a panel
/// cuts them off, and objects that grow with a rectangle.

/// One sprite for all of them; names don't count.
class UIImageAtlas : public engine::Component {
public:
    static inline engine::Ref<engine::Sprite> s;
    void AddSprite(const std::string& name, engine::Sprite* sprite) { s = sprite; }
    /// False, and nothing changes, while there is no sprite.
    bool SetSprite(const std::string& name, engine::RawImage* image);
    void WhenDestroyed() override { s = nullptr; }
};

/// Its children run to the left and come in again on the right.
class LoopMoveBg : public engine::Component {
public:
    float moveSpeed = 5;     // metres a second
    float xDistance = 1000;  // the first child's width
    void WhenCreated() override;
    void EachFixedStep(float seconds) override;
};

/// Tells materials its rectangle in the world as _MinX, _MinY, _MaxX and _MaxY, whenever it has moved.
class MaskParticle : public engine::Component {
public:
    std::vector<engine::Ref<engine::Material>> materialList;
    float minX = 0, minY = 0, maxX = 0, maxY = 0;
    engine::vec3 lastPos{0};
    void EachFixedStep(float seconds) override;
};

/// Its x and z scale follow the width and height of a rectangle.
class AdjustScaleBySizeDelta : public engine::Component {
public:
    engine::Ref<engine::RectTransform> target;
    engine::vec2 proportion{1}, lastSizeDelta{0};  // scale for each unit
    void SetScale();
    void WhenStarted() override;
    void EachFrame(float seconds) override;
};

/// What tools order renderers by; in the running game the renderer's own order counts.
class UIMeshOrder : public engine::Component {
public:
    int32_t _Order = 201;
    engine::Ref<engine::Renderer> uiRenderer;
};
