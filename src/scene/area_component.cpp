/*
 * Watches the main player's place and turns a crossing of a region's edge into one change of fog,
 * main light, bloom, grading or sky. AreaComponent compares this frame's answer with `inRange` and
 * calls the virtual OnEnterArea or OnLeaveArea; the kinds that come back pass these on to EnterOne
 * and LeaveOne, which call ApplyValue and ApplyDefault. Their lists of entered areas are static,
 * one for each kind, and so are the fog and light values to go back to, which InitDefault takes.
 * CameraLayerCull stands apart: messages set how far its camera shows the ground layer.
 */
#include "scene/area_component.h"

#include <algorithm>
#include <cmath>

#include "camera/camera_view.h"
#include "camera/movement/motor_view.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"

using ZQ::Entites::EntityMainPlayer;

// --- where the player is --------------------------------------------------------------------------------------------

void AreaComponent::WhenEnabled() {
    // A polygon wins when the object has both shapes. With neither, `shape_` stays empty and
    // EachFrame does nothing.
    shape_ = Owner().GetComponent<engine::PolygonArea>();
    trigger = shape_ ? Trigger::polygon : Trigger::None;
    if (shape_) return;
    shape_ = Owner().GetComponent<engine::CircleArea>();
    if (shape_) trigger = Trigger::circle;
}
bool AreaComponent::Contains(engine::vec3 point) const {
    engine::vec3 place = GetTransform().Position();
    // The band reaches `height` both ways, ends included: with the object at y = 1 and a height of
    // 2, it takes in -1 to 3. Contains uses `shape_` unchecked, so callers must test it first.
    if (height != 0 && std::abs(point.y - place.y) > height) return false;
    // The shape stands upright; laid on the ground, its second axis is the world's z, from the object on.
    return shape_->Contains({point.x, point.z - place.z + place.y});
}
void AreaComponent::EachFrame(float) {
    EntityMainPlayer* player = EntityMainPlayer::p.Get();
    // `target` is shared by all areas: whichever runs first once the player has a motor finds it
    // for the others.
    if (!target && player && player->motorView) target = &player->motorView->GetTransform();
    if (!target || !shape_) return;
    bool inside = Contains(target->Position());
    // Stores the new answer and returns the old one in one step, so standing still inside or
    // outside calls nothing.
    if (std::exchange(inRange, inside) == inside) return;
    if (inside)
        OnEnterArea();
    else
        OnLeaveArea();
}
// Does nothing when the player is outside. Clearing `inRange` also lets the area notice the player
// again once it is enabled anew, and leaving takes its raw pointer out of the kind's static list.
void AreaComponent::LeaveNow() {
    if (std::exchange(inRange, false)) OnLeaveArea();
}
void AreaComponent::EnterOne(std::vector<AreaComponent*>& inside) {
    if (std::find(inside.begin(), inside.end(), this) == inside.end()) inside.push_back(this);
    ApplyValue();
    // The call names its class to go round the virtual one: the override is what called EnterOne,
    // and would do so again without end. It comes after ApplyValue, so the callback runs when the
    // area's values have been set or their fade begun.
    AreaComponent::OnEnterArea();
}
void AreaComponent::LeaveOne(std::vector<AreaComponent*>& inside) {
    // Only leaving the last area brings the default back. Enter A, then B, then leave B: A is
    // still listed, so nothing is applied and B's values stay until A is left, too.
    if (std::erase(inside, this) && inside.empty()) ApplyDefault();
    AreaComponent::OnLeaveArea();
}

// --- fog ------------------------------------------------------------------------------------------------------------

void FogUnit::WhenEnabled() {
    AreaComponent::WhenEnabled();
    InitDefault();
}
void FogUnit::InitDefault() {
    // Only the first unit enabled takes the render's fog; later ones find the flag set and leave
    // `sceneFogSetting` alone.
    if (!std::exchange(sceneFogInited, true)) sceneFogSetting = FogSetting::FromRender();
}
void FogUnit::WhenDisabled() {
    LeaveNow();
    sceneFogInited = false;
}
void FogUnit::OnEnterArea() {
    EnterOne(allTriggered);
}
void FogUnit::OnLeaveArea() {
    LeaveOne(allTriggered);
}
void FogUnit::ApplyValue() {
    FadeTo(setting);
}
void FogUnit::ApplyDefault() {
    // Disabling gets here as well, through LeaveNow, and no new fade may start while the world is
    // closing.
    if (!GetWorld().ShuttingDown()) FadeTo({});
}
void FogUnit::CopyValue() {
    setting = FogSetting::FromRender();
}
void FogUnit::FadeTo(const std::optional<FogSetting>& area) {
    // The run is shared by all fog units. An older fade must stop first, or two of them would
    // write the render's fog in the same frames.
    if (fadeRoutine) fadeRoutine->Stop();
    fadeRoutine = nullptr;
    if (ActiveAndEnabled())
        fadeRoutine = StartRoutine(Fade(area, fadeTime));
    else
        area.value_or(sceneFogSetting).Apply();  // one that is switched off leaves nothing behind
}
// The area comes by value because the routine outlives the call that started it; a reference to
// FadeTo's argument would dangle after the first wait.
engine::Routine FogUnit::Fade(std::optional<FogSetting> area, float seconds) {
    // Starting from what is shown now lets a fade that was cut short go on without a jump.
    FogSetting from = FogSetting::FromRender();
    for (float time = 0; seconds > 0 && time < seconds;) {
        // With 2 seconds and frames of 0.5, this mixes at 0, 0.25, 0.5 and 0.75; then time reaches
        // 2 and the loop ends. The scene's own fog is looked up anew each time, so a change to it
        // counts at once.
        FogSetting::Lerp(from, area.value_or(sceneFogSetting), time / seconds).Apply();
        co_await engine::NextFrame();
        time = std::min(time + engine::Clock::Current().delta, seconds);
    }
    // Sets the exact end values, and is the only step when `seconds` is 0 or less.
    area.value_or(sceneFogSetting).Apply();
}

// --- the main light -------------------------------------------------------------------------------------------------

void MainLightArea::WhenEnabled() {
    AreaComponent::WhenEnabled();
    InitDefault();
}
void MainLightArea::InitDefault() {
    // The defaults are taken together with the light, and no area can change the light before it
    // is found, so they hold the scene's own values.
    if (mainLight) return;
    for (engine::SceneObject* object : GetWorld().AllTagged("MainLight"))
        if (!mainLight) mainLight = object->GetComponentBelow<engine::Light>();
    if (!mainLight) return;
    defaultIntensity_ = mainLight->intensity, defaultColor_ = mainLight->color;
    defaultRotation = mainLight->GetTransform().Euler();
}
void MainLightArea::OnEnterArea() {
    EnterOne(triggerList);
}
void MainLightArea::OnLeaveArea() {
    LeaveOne(triggerList);
}
static void SetMainLight(float intensity, engine::Color color, engine::vec3 rotation) {
    engine::Light* light = MainLightArea::mainLight.Get();
    // Without a light, entering and leaving still keep the list and run the callbacks; only the
    // look stays as it is.
    if (!light) return;
    light->intensity = intensity, light->color = color;
    light->GetTransform().SetEuler(rotation);
}
void MainLightArea::ApplyValue() {
    SetMainLight(intensity, color, rotation);
}
void MainLightArea::ApplyDefault() {
    SetMainLight(defaultIntensity_, defaultColor_, defaultRotation);
}
void MainLightArea::CopyValue() {
    if (!mainLight) return;
    intensity = mainLight->intensity, color = mainLight->color, rotation = mainLight->GetTransform().Euler();
}

// --- bloom, grading, sky --------------------------------------------------------------------------------------------

void BloomArea::WhenEnabled() {
    AreaComponent::WhenEnabled();
    InitDefault();
}
void BloomArea::InitDefault() {
    EntityMainPlayer* player = EntityMainPlayer::p.Get();
    if (bloom || !player) return;
    // Its rig has left the place that it had in the player's template.
    if (player->cameraView) bloom = player->cameraView->Owner().GetComponentBelow<MobileBloom>(true);
}
void BloomArea::OnEnterArea() {
    // Tried again here, since the player or its camera may not have been there when the area was
    // enabled.
    InitDefault();
    EnterOne(triggerList);
}
void BloomArea::OnLeaveArea() {
    LeaveOne(triggerList);
}
/// Each value of the area with the effect's of the same name.
template <class F>
static void EachValue(BloomArea& area, MobileBloom& bloom, F&& each) {
    // The one list of pairs for both directions: ApplyValue writes to the effect, CopyValue reads
    // from it. A value missing here is neither applied nor copied.
    each(area.threshold, bloom.threshold), each(area.intensity, bloom.intensity);
    each(area.thresholdEF, bloom.thresholdEF), each(area.intensityEF, bloom.intensityEF);
    each(area.thresholdBg, bloom.thresholdBg), each(area.intensityBg, bloom.intensityBg);
    each(area.thresholdChar, bloom.thresholdChar), each(area.intensityChar, bloom.intensityChar);
    each(area.alphaThreshold, bloom.alphaThreshold), each(area.blurSize, bloom.blurSize);
    each(area.blurIterations, bloom.blurIterations), each(area.blurType, bloom.blurType);
}
void BloomArea::ApplyValue() {
    if (!bloom) return;
    bloom->SetEnabled(true);
    EachValue(*this, *bloom, [](auto& mine, auto& its) { its = mine; });
}
void BloomArea::ApplyDefault() {
    // Outside of all areas there is no bloom. The effect keeps its last numbers, which ApplyValue
    // overwrites before they show again.
    if (bloom) bloom->SetEnabled(false);
}
void BloomArea::CopyValue() {
    if (bloom) EachValue(*this, *bloom, [](auto& mine, auto& its) { mine = its; });
}

void ColorGradingArea::OnEnterArea() {
    EnterOne(triggerList);
}
void ColorGradingArea::OnLeaveArea() {
    LeaveOne(triggerList);
}
void ColorGradingArea::ApplyValue() {
    if (EntityMainPlayer* player = EntityMainPlayer::p.Get()) player->ColorBlendTo(lutTexure.Get(), fadeTime);
}
void ColorGradingArea::ApplyDefault() {
    // No default is kept here, as the player knows its own grading; hence this kind has no
    // InitDefault.
    if (EntityMainPlayer* player = EntityMainPlayer::p.Get()) player->ResetColorGrading();
}

SkyboxHelper::SkyInfo SkyboxArea::SkyInfo::GetSkyInfo() const {
    // Row numbers travel as eighths: texH 1 and texId 3 become 0.125 and 0.375. FromSkyInfo
    // multiplies by 8 to undo it, so both must keep the same order of x, y, z and w.
    return {skyTex, {texH / 8, texId / 8, skyOffset, skyScale}};
}
void SkyboxArea::SkyInfo::FromSkyInfo(const SkyboxHelper::SkyInfo& info) {
    skyTex = info.skyTex;
    texH = info.skyParams.x * 8, texId = info.skyParams.y * 8;
    skyOffset = info.skyParams.z, skyScale = info.skyParams.w;
}
void SkyboxArea::SkyInfo::FromMaterial(const engine::Material& material) {
    FromSkyInfo({material.GetTexture("_SkyTex"), material.GetVector("_SkyParams")});
}
void SkyboxArea::OnEnterArea() {
    // Goes without EnterOne and a list, because a sky has no default to return to; leaving only
    // runs the callback.
    ApplyValue();
    AreaComponent::OnEnterArea();
}
void SkyboxArea::ApplyValue() {
    if (SkyboxHelper* sky = SkyboxHelper::instance.Get())
        sky->BlendToSkybox(staticSky.GetSkyInfo(), farCloud.GetSkyInfo(), nearCloud.GetSkyInfo(), fadeTime);
}

// --- what a camera leaves out ---------------------------------------------------------------------------------------

const ZQ::Core::MessageTable& CameraLayerCull::Handlers() const {
    static const ZQ::Core::MessageTable table{{"FLY_ENTER_HIGH_LAYER", &CameraLayerCull::OnHigh},
                                              {"FLY_LEAVE_HIGH_LAYER", &CameraLayerCull::OnLow}};
    return table;
}
void CameraLayerCull::WhenStarted() {
    target = Owner().GetComponent<engine::Camera>();
    if (!target) return;
    for (int layer = 0; layer < LAYER_COUNT; ++layer)
        distance[size_t(layer)] = target->cullingMask >> layer & 1 ? DEFAULT_DISTANCE : 0;
    // Must follow the loop, which has just overwritten the ground layer. A message that came
    // before the start has left its distance in `groundDynamic`, and this puts it to use.
    SetGround(groundDynamic);
}
void CameraLayerCull::SetGround(float far) {
    groundDynamic = distance[groundLayer] = far;
    // The camera gets the whole array, so a change to `distance` shows only after this assignment.
    if (target) target->layerDistances = distance;
}

DESCRIBE(AreaComponent) {
    type.Base<engine::Component>();
    type.Fields<&AreaComponent::height>();
    type.States<&AreaComponent::inRange, &AreaComponent::actionEnterArea, &AreaComponent::actionLeaveArea>();
    type.Statics<&AreaComponent::target>();
    type.Methods<&AreaComponent::CopyValue>();
}
DESCRIBE(FogUnit) {
    type.Base<AreaComponent>();
    type.Summary("A region with its own fog.");
    type.Fields<&FogUnit::fadeTime, &FogUnit::setting>();
}
DESCRIBE(MainLightArea) {
    type.Base<AreaComponent>();
    type.Summary("A region with its own main light.");
    type.Fields<&MainLightArea::rotation, &MainLightArea::color, &MainLightArea::intensity>();
}
DESCRIBE(BloomArea) {
    type.Base<AreaComponent>();
    type.Summary("A region with its own bloom.");
    // The same values as in EachValue; one that is added needs its place in both.
    type.Fields<&BloomArea::threshold, &BloomArea::intensity, &BloomArea::thresholdEF, &BloomArea::intensityEF,
                &BloomArea::alphaThreshold, &BloomArea::thresholdBg, &BloomArea::intensityBg, &BloomArea::thresholdChar,
                &BloomArea::intensityChar, &BloomArea::blurSize, &BloomArea::blurIterations, &BloomArea::blurType>();
}
DESCRIBE(ColorGradingArea) {
    type.Base<AreaComponent>();
    type.Summary("A region with its own colours.");
    type.Fields<&ColorGradingArea::fadeTime, &ColorGradingArea::lutTexure>();
}
DESCRIBE(SkyboxArea::SkyInfo) {
    type.Name("SkyboxArea.SkyInfo");
    type.Fields<&SkyboxArea::SkyInfo::skyTex, &SkyboxArea::SkyInfo::texH, &SkyboxArea::SkyInfo::texId,
                &SkyboxArea::SkyInfo::skyOffset, &SkyboxArea::SkyInfo::skyScale>();
}
DESCRIBE(SkyboxArea) {
    type.Base<AreaComponent>();
    type.Summary("A region with its own sky.");
    type.Fields<&SkyboxArea::fadeTime, &SkyboxArea::staticSky, &SkyboxArea::farCloud, &SkyboxArea::nearCloud>();
}
DESCRIBE(CameraLayerCull) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Lets a camera leave out far things by layer.");
    type.States<&CameraLayerCull::groundDynamic>();
}

GROWS(FogUnit::allTriggered);
GROWS(MainLightArea::triggerList);
GROWS(BloomArea::triggerList);
GROWS(ColorGradingArea::triggerList);
