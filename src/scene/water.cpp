#include "scene/water.h"

#include <cmath>
#include <vector>

#include "engine/graphics/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/pipeline/command_buffer_event.h"

using engine::vec3;

void WaveBoat::WhenStarted() {
    if (!boat) boat = &GetTransform();
    position = boat->Position();
}
void WaveBoat::EachFrame(float) {
    if (!boat) return;
    vec3 angles = boat->Euler(), at = position;
    angles.x = angles.z = 0;
    if (CanWave) {
        double time = GetWorld().clock.time;
        auto wave = [time](float speed) { return float(std::sin(time * double(speed))); };
        angles.x = wave(speed.x) * amplitude.x, angles.z = wave(speed.y) * amplitude.y;
        at.y += float(std::cos(time * double(speed.z))) * amplitude.z;
    }
    boat->SetEuler(angles);
    boat->SetPosition(at);
}

void WaterReflect::WhenStarted() {
    if (auto* renderer = Owner().GetComponent<engine::Renderer>()) waterMaterial = renderer->SharedMaterial();
}
void WaterReflect::EachFrame(float) {
    if (waterMaterial && waterLight) waterMaterial->SetVector("_WaterLightDir", engine::vec4(waterLight->Forward(), 0));
}

// --- one point light ------------------------------------------------------------------------------------------------

void PointLightEx::Init(float range, float intensity, engine::Color color, float height) {
    point = Owner().GetComponent<engine::Light>();
    if (!point) return;
    point->range = range, point->intensity = intensity, point->color = color;
    vec3 at = GetTransform().LocalPosition();
    GetTransform().SetLocalPosition({at.x, height, at.z});
    EachFrame(0);
}
static void SwitchPointLight(bool on) {
    engine::Graphics::Current().keywords.Set("POINT_LIGHT_ON", on);
}
void PointLightEx::WhenEnabled() {
    if (!point) point = Owner().GetComponent<engine::Light>();
    SwitchPointLight(true);
}
void PointLightEx::WhenDisabled() {
    SwitchPointLight(false);
}
void PointLightEx::EachFrame(float) {
    if (!point) return;
    auto& globals = engine::Graphics::Current().globals;
    globals.SetVector("_PointLightPos", engine::vec4(GetTransform().Position(), 1));
    globals.SetVector("_PointLightColor", point->FinalColor());
    globals.SetFloat("_PointLightAtten", point->range > 0 ? 1 / point->range : 0);
}
void PointLightEx::WhenDestroyed() {
    if (pointLight.Get() == this) pointLight = nullptr;
}

// --- a copy of the picture ------------------------------------------------------------------------------------------

static std::vector<engine::CommandBuffer*>& AfterOpaque() {
    return CameraCommandBufferEvent::Buffers(CommandBufferEventType::AfterOpaque);
}
void CmdBufScreenShot::WhenEnabled() {
    WhenDisabled();
    camera_ = Owner().GetComponentAbove<engine::Camera>();
    EachLateFrame(0);
    if (camera_) AfterOpaque().push_back(&_CmdBuffer);
}
void CmdBufScreenShot::WhenDisabled() {
    std::erase(AfterOpaque(), &_CmdBuffer);
}
void CmdBufScreenShot::EachLateFrame(float) {
    if (!camera_) return;
    engine::Rect size = camera_->PixelRect();
    if (width_ == int(size.width) && height_ == int(size.height)) return;
    width_ = int(size.width), height_ = int(size.height);
    using engine::TargetId;
    const engine::gpu::Name copy{"_OpaqueScreenShotTex"};
    _CmdBuffer.Clear();
    if (width_ <= 0 || height_ <= 0) return;
    _CmdBuffer.GetTemporary(copy, {.width = width_, .height = height_, .name = "_OpaqueScreenShotTex"});
    _CmdBuffer.Copy(TargetId::Camera(), copy);
    if (!_Mat) return;
    _CmdBuffer.SetGlobalTexture("_BlitTex", copy);
    _CmdBuffer.Blit(copy, TargetId::Camera(), _Mat.Get());
}

DESCRIBE(WaveBoat) {
    type.Base<engine::Component>();
    type.Summary("A boat that bobs and rolls.");
    type.Fields<&WaveBoat::boat, &WaveBoat::speed, &WaveBoat::amplitude>();
    type.Statics<&WaveBoat::CanWave>();
}
DESCRIBE(WaterReflect) {
    type.Base<engine::Component>();
    type.Summary("Tells water from where light falls.");
    type.Fields<&WaterReflect::waterLight>();
    type.States<&WaterReflect::waterMaterial>();
    type.Methods<&WaterReflect::Init>();
}
DESCRIBE(PointLightEx) {
    type.Base<engine::Component>();
    type.Summary("One point light that shaders read as global values.");
    type.States<&PointLightEx::point>();
    type.Methods<&PointLightEx::Init>();
    type.Statics<&PointLightEx::pointLight>();
}
DESCRIBE(CmdBufScreenShot) {
    type.Base<engine::Component>();
    type.Summary("A copy of what is opaque, for shaders that come later.");
    type.Fields<&CmdBufScreenShot::_Mat>();
}
