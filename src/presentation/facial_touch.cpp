#include "presentation/facial_touch.h"

#include <cmath>

#include "engine/graphics/mesh.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

static constexpr float bands = 32;  // of the touch mask

void FacialTouch::WhenStarted() {
    engine::Transform& place = GetTransform();
    for (auto* collider : Owner().GetComponentsBelow<engine::MeshCollider>(true))
        if (engine::Mesh* mesh = collider->GetMesh())
            centerDict[collider->Owner().name] =
                place.PointToLocal(collider->GetTransform().PointToWorld(mesh->GetBounds().Center()));
}

void FacialTouch::ShowMask(bool on) {
    if (!material) return;
    material->EnableKeyword("_FACIALTOUCHMASK_ON", on);
    material->SetTexture("_FacialTouchMask", on ? touchMask.Get() : nullptr);
}
void FacialTouch::SetFaceMaterial(engine::Material* face) {
    material = face;
    if (Enabled()) ShowMask(true);
}
void FacialTouch::WhenEnabled() {
    ShowMask(true);
}
void FacialTouch::WhenDisabled() {
    ShowMask(false);
}

std::optional<std::string> FacialTouch::RayCast(float x, float y) {
    if (!castCamera) castCamera = engine::Camera::Main();
    if (!castCamera) return {};
    engine::Ray ray = castCamera->ScreenRay({x, y});
    engine::RaycastHit hit;
    constexpr float far = 1e5f;
    if (!GetWorld().Get<engine::Physics>().Raycast(ray.origin, ray.direction, far, hit, uint32_t(castLayer)) ||
        !hit.collider)
        return {};
    return hit.collider->Owner().name;
}

void FacialTouch::SelectPart(const std::string& key) {
    if (key.empty() || !material) return;
    int band = 0;
    if (!engine::Parse(std::string_view(key).substr(0, key.find('#')), band)) band = 0;
    engine::vec4 params = material->GetVector("_FacialTouchParams");
    params.x = band == -1 ? 0 : float(band) / bands;
    params.y = band == -1 ? 1 : params.x + 1 / bands;
    material->SetVector("_FacialTouchParams", params);
    if (auto found = centerDict.find(key); found != centerDict.end()) touchCenter = found->second;
    playingAmount = flowPlayAmount = 0;
    isPlayingStart = false, isPlayingLoop = true;
    Sample(0);
}
void FacialTouch::ShowAllParts() {
    if (material) {
        engine::vec4 params = material->GetVector("_FacialTouchParams");
        material->SetVector("_FacialTouchParams", {0, 1, params.z, params.w});
    }
    playingAmount = 0;
    isPlayingStart = true, isPlayingLoop = false;
    Sample(0);
}

void FacialTouch::Sample(float seconds) {
    if (!material) return;
    auto strength = [&](float value) {
        engine::vec4 params = material->GetVector("_FacialTouchParams");
        params.z = value;
        material->SetVector("_FacialTouchParams", params);
    };
    if (isPlayingStart) {
        playingAmount += seconds * playingSpeed;
        if (playingAmount > 1) playingAmount = 1, isPlayingStart = false;
        strength(startCurve.Evaluate(playingAmount));
    }
    if (!isPlayingLoop) return;
    auto wrapped = [](float amount) { return amount - std::floor(amount); };
    playingAmount = wrapped(playingAmount + seconds * playingSpeed);
    strength(loopCurve.Evaluate(playingAmount));
    flowPlayAmount = wrapped(flowPlayAmount + seconds * flowPlayingSpeed);
    engine::vec4 flow = material->GetVector("_FacialTouchFlowParams");
    flow.x = flowCurve.Evaluate(flowPlayAmount);
    material->SetVector("_FacialTouchFlowParams", flow);
    material->SetVector("_FacialTouchPos", engine::vec4(GetTransform().PointToWorld(touchCenter), 0));
}

DESCRIBE(FacialTouch) {
    type.Base<Core::UIPage>();
    type.Summary("The regions of a face that the player can pick.");
    type.Fields<&FacialTouch::castCamera, &FacialTouch::castLayer, &FacialTouch::startCurve, &FacialTouch::loopCurve,
                &FacialTouch::flowCurve, &FacialTouch::playingSpeed, &FacialTouch::flowPlayingSpeed,
                &FacialTouch::touchMask>();
    type.States<&FacialTouch::actionClick>();
    type.Methods<&FacialTouch::SetFaceMaterial, &FacialTouch::RayCast, &FacialTouch::SelectPart,
                 &FacialTouch::ShowAllParts>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::FacialTouch::centerDict);
