/*
 * Replaces a scene's main light, ambient colours, reflections and fog with those of a preset, and
 * puts them back. Backup notes the scene's own values, Write sets the groups that the preset in
 * force wants, and Revert sends the noted values through that same filter. PlayEffect and
 * StopEffect act at once, while the flags apply and revert wait for EachFrame, which also writes
 * the preset again in each frame while a clip may move it.
 */
#include "effects/view/scene_effect_view.h"

#include "engine/animation/clip_player.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

void SceneEffectView::WhenCreated() {
    if (engine::SceneObject* object = GetWorld().Find(MAIN_LIGHT_NAME))
        mainLight = object->GetComponent<engine::Light>();
    anim = Owner().GetComponent<engine::ClipPlayer>();
    Backup();
}
void SceneEffectView::Backup() {
    // Once a preset is written, another backup would note its light as the scene's own, so the
    // flag lets only the first through.
    if (std::exchange(backuped, true)) return;
    SceneEffectData& own = _sceneEffectData;
    if (mainLight) own.mainLightColor = mainLight->color, own.mainLightIntensity = mainLight->intensity;
    auto& settings = GetWorld().Get<engine::RenderSettings>();
    own.skyColor = settings.ambientSky, own.equatorColor = settings.ambientEquator;
    own.groundColor = settings.ambientGround;
    own.reflectionIntensity = settings.reflectionIntensity;
    own.fog = settings.fog, own.fogColor = settings.fogColor;
    own.fogStart = settings.fogStart, own.fogEnd = settings.fogEnd;
}
void SceneEffectView::Write(const SceneEffectData& values) const {
    // The choice of groups comes from the preset, not from the values passed in: the scene's noted
    // values never have their own "need" flags set.
    const SceneEffectData& wanted = sceneEffectData;
    auto& settings = GetWorld().Get<engine::RenderSettings>();
    if (wanted.needMainLight && mainLight)
        mainLight->color = values.mainLightColor, mainLight->intensity = values.mainLightIntensity;
    if (wanted.needSkyColor)
        settings.ambientSky = values.skyColor, settings.ambientEquator = values.equatorColor,
        settings.ambientGround = values.groundColor;
    if (wanted.needReflections) settings.reflectionIntensity = values.reflectionIntensity;
    if (wanted.needFog)
        settings.fog = values.fog, settings.fogColor = values.fogColor, settings.fogStart = values.fogStart,
        settings.fogEnd = values.fogEnd;
}
void SceneEffectView::Revert() {
    playing_ = false;
    // The flag is cleared here, so a second Revert writes nothing over what has changed since.
    if (std::exchange(backuped, false)) Write(_sceneEffectData);
}
void SceneEffectView::PlayEffect(const std::string& clip, int preset) {
    if (!std::exchange(playing_, true)) backuped = false;  // the scene's light may have changed since it was noted
    Backup();
    // A copy, so what a clip does to the preset in force doesn't reach the list.
    if (preset >= 0 && size_t(preset) < sceneEffectDatas.size()) sceneEffectData = sceneEffectDatas[size_t(preset)];
    if (!clip.empty() && anim && anim->GetClip(clip)) {
        needUpdate = true;
        anim->Play(clip);
    }
    Write(sceneEffectData);
}
void SceneEffectView::StopEffect() {
    Revert();
    // Otherwise the next frame would write the preset over the light just put back.
    needUpdate = false;
}
void SceneEffectView::EachFrame(float) {
    // Reverting first lets PlayEffect note the scene's light and not that of the preset before.
    if (std::exchange(apply, false)) {
        Revert();
        PlayEffect(animName, index);
    }
    if (std::exchange(revert, false)) Revert();
    if (needUpdate) Write(sceneEffectData);
}

DESCRIBE(SceneEffectData) {
    using T = SceneEffectData;
    type.Fields<&T::needMainLight, &T::mainLightColor, &T::mainLightIntensity, &T::needSkyColor, &T::skyColor,
                &T::equatorColor, &T::groundColor, &T::needReflections, &T::reflectionIntensity, &T::needFog, &T::fog,
                &T::fogColor, &T::fogStart, &T::fogEnd>();
}
DESCRIBE(SceneEffectView) {
    using T = SceneEffectView;
    type.Base<Core::UIPage>();
    type.Summary("Another light for a scene while something plays.");
    type.Fields<&T::sceneEffectData, &T::sceneEffectDatas, &T::animName, &T::index>();
    type.States<&T::apply, &T::revert>();
    type.Methods<&T::PlayEffect, &T::StopEffect>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::SceneEffectView::sceneEffectDatas);
