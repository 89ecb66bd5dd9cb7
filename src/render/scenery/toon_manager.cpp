/*
 * Hands the settings of drawn light, and a short trail of the player's places, to all shaders as
 * global values. Enabling publishes everything and makes this manager the Instance; disabling lets
 * the one enabled before it publish again. EachFrame then sends only the player's values, so
 * changed colours and fog need a call of InitGloabalVariables.
 */
#include "render/scenery/toon_manager.h"

#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/scenery/last_enabled.h"

using engine::vec3;
using engine::vec4;

void ToonManager::InitGloabalVariables() {
    auto& globals = engine::Graphics::Current().globals;
    auto color = [&](const char* name, const engine::Color& c) { globals.SetColor(name, {c.r, c.g, c.b, c.a}); };
    color("_AmbientColor", _AmbientColor);
    globals.SetFloat("_AmbientIntensity", _AmbientIntensity);
    color("_CharacterLightSideAmbientColor", _CharacterLightSideAmbientColor);
    color("_CharacterDarkSideAmbientColor", _CharacterDarkSideAmbientColor);
    color("_SceneLightSideAmbientColor", _SceneLightSideAmbientColor);
    color("_SceneDarkSideAmbientColor", _SceneDarkSideAmbientColor);
    // The angles turn the vector (0, 0, -1), so zero angles give that vector itself. The last
    // component is 0, as for a direction, which has no place.
    globals.SetVector("_CharacterLightDir", vec4(engine::FromEuler(_CharacterLightDir) * vec3(0, 0, -1), 0));
    color("_CharacterHeightFogColor", _CharacterHeightFogColor);
    globals.SetFloat("_CharacterHeightFogThreshold", _CharacterHeightFogThreshold);
    globals.SetFloat("_CharacterHeightFogFearther", _CharacterHeightFogFearther);
    globals.SetFloat("_CharacterHeightFogIntensity", _CharacterHeightFogIntensity);
    color("_SceneHightFogColor", _SceneHightFogColor);
    globals.SetFloat("_SceneHeightFogThreshold", _SceneHeightFogThreshold);
    globals.SetFloat("_SceneHeightFogFearther", _SceneHeightFogFearther);
    globals.SetFloat("_SceneHeightFogIntensity", _SceneHeightFogIntensity);
    // The trail is part of it, so that a manager taking over also replaces the trail of the one
    // before.
    PublishTrail();
}
void ToonManager::PublishTrail() {
    auto& globals = engine::Graphics::Current().globals;
    globals.SetVector("_PlayerEffect", playerEffect_);
    globals.SetVectors("_PlayerTrail", playerTrail_);
}

void ToonManager::WhenCreated() {
    levelBegan_ = GetWorld().clock.time;  // it comes with its level
}
void ToonManager::WhenEnabled() {
    Instance = this;
    LastEnabled<ToonManager>::Add(*this);
    InitGloabalVariables();
    engine::Graphics::Current().keywords.Set("TOON_LIGHT", true);
    // Adds its bit to the camera's modes and leaves the others set.
    if (engine::Camera* camera = engine::Camera::Main()) camera->depthTextureMode |= 1;
}
void ToonManager::WhenDisabled() {
    // Remove answers the manager that holds from now on. The keyword is switched off only when
    // none is left.
    if (ToonManager* other = LastEnabled<ToonManager>::Remove(*this)) {
        Instance = other;
        other->InitGloabalVariables();
    } else {
        engine::Graphics::Current().keywords.Set("TOON_LIGHT", false);
    }
}

void ToonManager::EachFrame(float seconds) {
    engine::Transform* player = playerPos.Get();
    if (!player) return;
    // Compared with the last place that was recorded, not with the last frame's, so slow steps add
    // up until they pass 0.01.
    if (vec3 place = player->Position(); glm::distance(place, lastPosition_) > 0.01f) {
        lastPosition_ = place;
        // The fourth component is the time since this manager was created. It is subtracted in
        // double and narrowed afterwards, which keeps small steps exact even when the world's
        // clock has run for long.
        playerEffect_ = playerTrail_[0] = vec4(place, float(GetWorld().clock.time - levelBegan_));
        PublishTrail();
    }
    // The first step comes after a full second, the later ones after updateInterval. The timer is
    // set anew rather than added to, so there is at most one step in a frame: with 0.05 and frames
    // of 0.02 seconds, it steps in every third.
    if ((trailTimer_ -= seconds) > 0) return;
    trailTimer_ = updateInterval;
    // Runs from the oldest to the newest, or the first place would be copied over all. A B C D E
    // becomes A A B C D, so behind a player who stands still the trail closes up in four steps.
    for (size_t k = playerTrail_.size() - 1; k > 0; --k) playerTrail_[k] = playerTrail_[k - 1];
    PublishTrail();
}

DESCRIBE(ToonManager) {
    using Self = ToonManager;
    type.Base<engine::Component>();
    type.Summary("Drawn light: colours of lit and dark sides, fog by height, the player's trail.");
    type.Fields<&Self::_AmbientColor, &Self::_AmbientIntensity, &Self::_CharacterLightSideAmbientColor,
                &Self::_CharacterDarkSideAmbientColor, &Self::_SceneLightSideAmbientColor,
                &Self::_SceneDarkSideAmbientColor, &Self::_CharacterLightDir, &Self::_CharacterHeightFogColor,
                &Self::_CharacterHeightFogThreshold, &Self::_CharacterHeightFogFearther,
                &Self::_CharacterHeightFogIntensity, &Self::_SceneHightFogColor, &Self::_SceneHeightFogThreshold,
                &Self::_SceneHeightFogFearther, &Self::_SceneHeightFogIntensity, &Self::playerPos,
                &Self::updateInterval>();
    type.Statics<&Self::Instance>();
    type.Methods<&Self::InitGloabalVariables>();
}
