#include <algorithm>
#include <array>
#include <glm/geometric.hpp>

#include "camera/camera_view.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/renderer.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/world.h"
#include "scene/need_hide_obj_list.h"

/// Roofs between the camera and the player fade out within a second, and come back. Colliders on layer 12 with the tag
/// "HideObj" or "NewHideObj" name in their `NeedHideObjList` what fades. Trees and what else dissolves near the eye do so
/// before the player, too: the camera's focus.
namespace ZQ::FwGame {

static constexpr int roofs = 12;  // a layer of their own, which nothing else asks for

void CameraView::UseRayToDealMask(float seconds) {
    if (targetCamera) targetCamera->focus = lookAtTransform;
    if (!lookAtTransform) return;
    collideredObjects.clear();
    vec3 lookAt = lookAtTransform->Position(), way = GetTransform().Position() - lookAt;
    std::array<engine::RaycastHit, 30> hits;
    int count = GetWorld().Get<engine::Physics>().RaycastAll(lookAt, way, glm::length(way), hits, 1u << roofs);
    for (int i = 0; i < count; ++i) {
        if (!hits[size_t(i)].collider) continue;
        Object& object = hits[size_t(i)].collider->Owner();
        if (object.tag == "HideObj" || object.tag == "NewHideObj") collideredObjects.push_back(&object);
    }
    if (collideredObjects.empty()) {
        roofIsHide = false;
        for (Roof& roof : roofs_) roof.hidden = false;
    } else if (!roofIsHide) {
        roofIsHide = true;  // other roofs wait until the player has come out from under this one
        if (auto* list = collideredObjects.back()->GetComponent<NeedHideObjList>())
            for (auto& object : list->hideList) HideRoof(object.Get());
    }
    if (lastRoofIsHide != roofIsHide) {
        lastRoofIsHide = roofIsHide;
        facade()->SendMessageCommand("MAINPLAYER_ISIN_OCCLUDER", roofIsHide);
    }
    FadeRoofs(seconds);
}

void CameraView::HideRoof(Object* object) {
    if (!object) return;
    auto known = std::find_if(roofs_.begin(), roofs_.end(), [&](Roof& roof) { return roof.object == object; });
    if (known == roofs_.end()) known = roofs_.insert(known, {object});
    known->hidden = true;
}

/// True once it is whole, or gone.
bool CameraView::Roof::Show(float part) {
    auto* renderer = object ? object->GetComponentBelow<engine::Renderer>(true) : nullptr;
    if (!renderer) return true;
    if (part != std::exchange(alpha, part))
        if (auto* material = renderer->OwnMaterial()) material->SetColor("_Color", {1, 1, 1, part});
    return part == 1;
}
void CameraView::FadeRoofs(float seconds) {
    std::erase_if(roofs_, [seconds](Roof& roof) {
        return roof.Show(engine::MoveTowards(roof.alpha, roof.hidden ? 0.0f : 1.0f, seconds));
    });
}

/// All roofs are whole at once; what still stands before the player fades anew.
void CameraView::ResetRoofIsHideValue() {
    roofIsHide = false;
    for (Roof& roof : std::exchange(roofs_, {})) roof.Show(1);
}
}  // namespace ZQ::FwGame
