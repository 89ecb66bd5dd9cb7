/*
 * Components round water: one rocks a boat, and the others hand shaders a light's direction, a
 * point light and a copy of the picture. The boat is set anew from the clock each frame, and the
 * light values are written each frame. The picture's copy works through a command buffer hung on a
 * camera, whose commands are recorded again only when the copy has to be made anew.
 */
#include "scene/water.h"

#include <cmath>

#include "engine/graphics/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/pipeline/command_buffer_event.h"
#include "render/scenery/last_enabled.h"

using engine::vec3;

void WaveBoat::WhenStarted() {
    if (!boat) boat = &GetTransform();
    // The place of rest. Each frame starts from it rather than from where the boat is, so the
    // bobbing can't add up to a drift.
    position = boat->Position();
}
void WaveBoat::EachFrame(float) {
    if (!boat) return;
    vec3 angles = boat->Euler(), at = position;
    // Only the turn about y is kept from the boat; without waves it lies level at its place of
    // rest.
    angles.x = angles.z = 0;
    if (CanWave) {
        // The time stays a double up to the sine, so that motion remains smooth after long play.
        double time = GetWorld().clock.time;
        auto wave = [time](float speed) { return float(std::sin(time * double(speed))); };
        angles.x = wave(speed.x) * amplitude.x, angles.z = wave(speed.y) * amplitude.y;
        // A cosine, so at time 0 the boat is at its highest, for a positive amplitude, while both
        // tilts are 0.
        at.y += float(std::cos(time * double(speed.z))) * amplitude.z;
    }
    boat->SetEuler(angles);
    boat->SetPosition(at);
}

void WaterReflect::WhenStarted() {
    // The shared material, so the direction set each frame reaches whatever else is drawn with it.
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
    // Writes the shader values at once instead of waiting for the next frame.
    EachFrame(0);
}
void PointLightEx::WhenEnabled() {
    if (!point) point = Owner().GetComponent<engine::Light>();
    LastEnabled<PointLightEx>::Add(*this);
    engine::Graphics::Current().keywords.Set("POINT_LIGHT_ON", true);
}
void PointLightEx::WhenDisabled() {
    // The keyword is common to all such lights, so it goes off only when Remove gives back
    // nothing.
    if (!LastEnabled<PointLightEx>::Remove(*this)) engine::Graphics::Current().keywords.Set("POINT_LIGHT_ON", false);
}
void PointLightEx::EachFrame(float) {
    if (!point) return;
    auto& globals = engine::Graphics::Current().globals;
    globals.SetVector("_PointLightPos", engine::vec4(GetTransform().Position(), 1));
    globals.SetVector("_PointLightColor", point->FinalColor());
    // The reciprocal of the range: 10 gives 0.1. A range of 0 or less gives 0 instead of a
    // division by zero.
    globals.SetFloat("_PointLightAtten", point->range > 0 ? 1 / point->range : 0);
}
void PointLightEx::WhenDestroyed() {
    // Leaves the static alone if it names another light.
    if (pointLight.Get() == this) pointLight = nullptr;
}

// --- a copy of the picture ------------------------------------------------------------------------------------------

void CmdBufScreenShot::WhenEnabled() {
    camera_ = Owner().GetComponentAbove<engine::Camera>();
    CameraCommandBufferEvent::AddBeforeTransparent(camera_.Get(), &_CmdBuffer);
}
void CmdBufScreenShot::WhenDisabled() {
    // The buffer comes off the camera before the texture that its commands use is destroyed.
    CameraCommandBufferEvent::RemoveBeforeTransparent(&_CmdBuffer);
    engine::Destroy(copy_.Get());
    // An empty copy_ makes the next late frame create the texture and record the commands again
    // after enabling.
    copy_ = nullptr;
}
void CmdBufScreenShot::EachLateFrame(float) {
    if (!camera_) return;
    const engine::Rect size = camera_->PixelRect();
    // At least one pixel each way, also for an empty view.
    const int width = std::max(int(size.width), 1), height = std::max(int(size.height), 1);
    // The recorded commands go on serving while the size stays the same, so another _Mat shows
    // only after the next recording.
    if (copy_ && copy_->Width() == width && copy_->Height() == height) return;
    engine::Destroy(copy_.Get());
    copy_ = engine::Texture::MakeTarget(
        {.width = width, .height = height, .format = engine::gpu::Format::R11G11B10F, .name = "_OpaqueScreenShotTex"});
    const engine::TargetId picture = CameraCommandBufferEvent::Picture();
    // The old commands name the texture just destroyed.
    _CmdBuffer.Clear();
    _CmdBuffer.Copy(picture, *copy_);
    _CmdBuffer.SetGlobalTexture("_OpaqueScreenShotTex", *copy_);
    if (!_Mat) return;
    _CmdBuffer.SetGlobalTexture("_BlitTex", *copy_);
    // Draws back into the picture through the material, reading from the copy, since a target
    // can't be read while it is drawn to.
    _CmdBuffer.Blit(*copy_, picture, _Mat.Get());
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
