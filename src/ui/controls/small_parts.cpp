/*
 * Small components that work independently of each other, run by the engine's callbacks. One hands
 * a shared static sprite to raw images, one moves its children in a loop, one passes a rectangle's
 * world bounds to materials, and one scales its object by a rectangle's size. The last two
 * remember what they saw last and act only on a change.
 */
#include "ui/controls/small_parts.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

bool UIImageAtlas::SetSprite(const std::string&, engine::RawImage* image) {
    if (!s || !image) return false;
    image->SetTexture(s->texture.Get());
    return true;
}

// Without a first child that has a rectangle, xDistance keeps the value it had.
void LoopMoveBg::WhenCreated() {
    if (!Owner().Children().empty())
        if (auto* first = Owner().Children()[0]->Rectangle()) xDistance = first->SizeDelta().x;
}
void LoopMoveBg::EachFixedStep(float seconds) {
    for (engine::SceneObject* child : Owner().Children()) {
        engine::RectTransform* rect = child->Rectangle();
        if (!rect) continue;
        // The way follows the child's own right axis in world space, while the turning point below
        // is tested on the anchored position. With a first child 800 wide, a child that reaches
        // -800 is put at 800.
        rect->SetPosition(rect->Position() - rect->Right() * (moveSpeed * seconds));
        if (rect->AnchoredPosition().x <= -xDistance) rect->SetAnchoredPosition({xDistance, 0});
    }
}

void MaskParticle::EachFixedStep(float) {
    const engine::vec3 way = GetTransform().Position() - lastPos;
    auto* rect = Owner().Rectangle();
    // The squared distance spares a root: 1e-10 stands for a move of 0.00001.
    if (!rect || glm::dot(way, way) < 1e-10f) return;
    engine::vec3 corners[4];
    rect->WorldCorners(corners);
    // Opposite corners give the bounds, which fits a rectangle that isn't turned.
    minX = corners[0].x, minY = corners[0].y, maxX = corners[2].x, maxY = corners[2].y;
    for (auto& material : materialList) {
        // The first empty entry ends the list, so filled ones have to stand before it.
        if (!material) break;
        material->SetFloat("_MinX", minX), material->SetFloat("_MinY", minY);
        material->SetFloat("_MaxX", maxX), material->SetFloat("_MaxY", maxY);
    }
    lastPos = GetTransform().Position();
}

void AdjustScaleBySizeDelta::SetScale() {
    if (!target) return;
    lastSizeDelta = target->Size();
    const float y = GetTransform().LocalScale().y;
    // Height goes to z, and y is kept. A size of 200 by 100 with a proportion of 0.01 gives x 2
    // and z 1.
    GetTransform().SetLocalScale({lastSizeDelta.x * proportion.x, y, lastSizeDelta.y * proportion.y});
}
void AdjustScaleBySizeDelta::WhenStarted() {
    SetScale();
}
void AdjustScaleBySizeDelta::EachFrame(float) {
    if (!target) return engine::Log("Target 为空！！！");
    const engine::vec2 grown = target->Size() - lastSizeDelta;
    // lastSizeDelta changes only in SetScale, so slow growth adds up until it passes 0.1 and isn't
    // lost.
    if (std::abs(grown.x) > 0.1f || std::abs(grown.y) > 0.1f) SetScale();
}

DESCRIBE(UIImageAtlas) {
    type.Base<engine::Component>();
    type.Summary("Hands one sprite on to raw images.");
    type.Methods<&UIImageAtlas::AddSprite, &UIImageAtlas::SetSprite>();
}
DESCRIBE(LoopMoveBg) {
    type.Base<engine::Component>();
    type.Summary("A background that runs to the left without end.");
    type.Fields<&LoopMoveBg::moveSpeed>();
}
DESCRIBE(MaskParticle) {
    type.Base<engine::Component>();
    type.Summary("Tells particles' materials where the rectangle cuts them off.");
    type.Fields<&MaskParticle::materialList>();
}
DESCRIBE(AdjustScaleBySizeDelta) {
    type.Base<engine::Component>();
    type.Summary("Grows with a rectangle.");
    type.Fields<&AdjustScaleBySizeDelta::target, &AdjustScaleBySizeDelta::proportion>();
}
DESCRIBE(UIMeshOrder) {
    type.Base<engine::Component>();
    type.Summary("The order of a renderer among the panels, for tools.");
    type.Fields<&UIMeshOrder::_Order, &UIMeshOrder::uiRenderer>();
}

GROWS(MaskParticle::materialList);
