#include "presentation/shader_view.h"

#include <algorithm>
#include <cmath>

#include "core/utility/prefs_util.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"

namespace ZQ::FwGame {

using engine::Color;
using engine::Material;
using engine::Renderer;
using engine::vec4;

// --- registration ---------------------------------------------------------------------------------------------------

void ShaderView::InitShaderView(int64_t id) {
    entityId = id;
    ClearShaderView();
    propertyBlock.Clear();
    if (!isLODSettingInitialized) InitLODQuality(true);
}

void ShaderView::RegisterRenderer(Renderer& renderer) {
    if (std::ranges::any_of(rendererMaterialsTable, [&](auto& shown) { return shown.renderer == &renderer; }))
        throw engine::ScriptError(engine::Print("{} is registered already", renderer.Describe()));
    MaterialList shared = renderer.SharedMaterials();
    rendererMaterialsTable.push_back({&renderer, shared, renderer.OwnMaterials()});
    renderer.SetSharedMaterials(shared);
    renderer.SetValues(&propertyBlock);
    renderer.castShadows = shadowCastMode != 0;
}
void ShaderView::UnregisterRenderer(Renderer& renderer) {
    std::erase_if(rendererMaterialsTable, [&](auto& shown) { return shown.renderer == &renderer; });
}
void ShaderView::MarkRendererMaterialsHandled(Renderer& renderer) {
    for (Shown& shown : rendererMaterialsTable)
        if (shown.renderer == &renderer) shown.shared = shown.own, renderer.SetSharedMaterials(shown.own);
}
void ShaderView::ClearShaderView() {
    EachOwn([](Material& material) {
        for (const char* keyword : {_RIMEFFECT_ON, _BURNEFFECT_ON, _STONEEFFECT_ON})
            material.EnableKeyword(keyword, false);
    });
    isInDissolve = isInHighLight = isInGlow = false;
    UpdateMaterialState(false);
    rendererMaterialsTable.clear();
}

template <class F>
void ShaderView::EachOwn(F&& change) {
    for (Shown& shown : rendererMaterialsTable)
        for (auto& material : shown.own)
            if (material) change(*material);
}
void ShaderView::UpdateMaterialState(bool forceUpdate) {
    bool own = isModified() || forceUpdate;
    for (Shown& shown : rendererMaterialsTable)
        if (shown.renderer) shown.renderer->SetSharedMaterials(own ? shown.own : shown.shared);
}

// --- rim effects ----------------------------------------------------------------------------------------------------

void ShaderView::PlayHighLight(float strength, float duration, Color color) {
    PlayGlow(strength, color);
    isInGlow = false;
    highLightDuration = duration;
    isInHighLight = true;
    UpdateMaterialState(false);
}
void ShaderView::ResetHightLight() {
    EachOwn([](Material& material) { material.EnableKeyword(_RIMEFFECT_ON, false); });
    isInHighLight = false;
    UpdateMaterialState(false);
}
void ShaderView::PlayGlow(float strength, Color color) {
    EachOwn([&](Material& material) {
        material.EnableKeyword(_RIMEFFECT_ON, true);
        material.SetFloat(RIM_VALUE_KEY, strength);
        material.SetColor(RIM_COLOR_KEY, color);
    });
    isInGlow = true;
    UpdateMaterialState(false);
}
void ShaderView::StopGlow() {
    EachOwn([](Material& material) { material.EnableKeyword(_RIMEFFECT_ON, false); });
    isInGlow = false;
    UpdateMaterialState(false);
}
void ShaderView::EnableXRay(bool enable) {
    EnableKeyWord(_XRAY_ON, enable);
    isInXRay = enable;
    UpdateMaterialState(false);
}

// --- values ---------------------------------------------------------------------------------------------------------

void ShaderView::EnableKeyWord(const std::string& key, bool enable) {
    EachOwn([&](Material& material) { material.EnableKeyword(key, enable); });
    UpdateMaterialState(true);
}
void ShaderView::SetFloat(const std::string& key, float value) {
    EachOwn([&](Material& material) {
        if (material.HasProperty(key)) material.SetFloat(key, value);
    });
    UpdateMaterialState(true);
}
void ShaderView::SetVector(const std::string& key, vec4 value) {
    EachOwn([&](Material& material) {
        if (material.HasProperty(key)) material.SetVector(key, value);
    });
    UpdateMaterialState(true);
}
void ShaderView::SetColor(const std::string& key, Color value) {
    EachOwn([&](Material& material) {
        if (material.HasProperty(key)) material.SetColor(key, value);
    });
    UpdateMaterialState(true);
}
void ShaderView::SetRendererTypeMask(float typeMaskBloom, float typeMaskNoBloom) {
    propertyBlock.SetFloat("_RendererTypeMaskBloom", typeMaskBloom);
    propertyBlock.SetFloat("_RendererTypeMaskNoBloom", typeMaskNoBloom);
    for (Shown& shown : rendererMaterialsTable)
        if (shown.renderer) shown.renderer->SetValues(&propertyBlock);
}
std::tuple<float, float> ShaderView::GetRendererTypeMask() const {
    return {propertyBlock.GetFloat("_RendererTypeMaskBloom"), propertyBlock.GetFloat("_RendererTypeMaskNoBloom")};
}
void ShaderView::SetPlayerTransform(engine::Transform* trans, float radius) {
    playerTrans = trans;
    playerRadiusFactor = 1 / (std::abs(radius) + 0.001f);
}

// --- dissolve -------------------------------------------------------------------------------------------------------

vec4 ShaderView::DissolveParam(float amount) {
    float edge = amount + DISSOLVE_EDGE, slope = -1 / (edge - amount);
    return {amount, edge, slope, -amount * slope};
}
void ShaderView::EnableDissolve(Material* material, DissolveMode mode, bool on) {
    if (!material) return;
    bool burns = mode == DissolveMode::BurnEffect;
    if (on || burns) material->EnableKeyword(_BURNEFFECT_ON, on && burns);
    if (on || !burns) material->EnableKeyword(_STONEEFFECT_ON, on && !burns);
}
void ShaderView::PlayDissolve(DissolveMode mode, float duration, bool revertPlay) {
    isDissolvePlaying = std::abs(duration) > 1e-6f;
    if (isDissolvePlaying) {
        dissolveSpeed = (revertPlay ? -1 : 1) / std::abs(duration);
        dissolveAmount = revertPlay ? 1 : 0;
    } else {
        dissolveAmount = revertPlay ? 0 : 1;
    }
    EachOwn([&](Material& material) {
        EnableDissolve(&material, mode, true);
        material.SetVector(DISSOLVE_PARAM_KEY, GetDissolveParam());
    });
    isInDissolve = true;
    UpdateMaterialState(false);
}
void ShaderView::SetDissolveMode(DissolveMode mode, bool isOn) {
    isDissolvePlaying = false;
    if (isOn) dissolveAmount = 1;
    EachOwn([&](Material& material) {
        EnableDissolve(&material, mode, isOn);
        if (isOn) material.SetVector(DISSOLVE_PARAM_KEY, GetDissolveParam());
    });
    isInDissolve = isOn;
    UpdateMaterialState(false);
}
void ShaderView::ResetDissolve() {
    EachOwn([](Material& material) {
        EnableDissolve(&material, DissolveMode::BurnEffect, false);
        EnableDissolve(&material, DissolveMode::StoneEffect, false);
    });
    isInDissolve = isDissolvePlaying = false;
    UpdateMaterialState(false);
}

// --- the whole class ------------------------------------------------------------------------------------------------

void ShaderView::EnableGlobalDarkWorld(bool active) {
    engine::Graphics::Current().keywords.Set(_DEBUG_DARKWORLD_KEYWORD, active);
    if (!active) engine::Graphics::Current().globals.SetFloat("_DarkWorldShade", 0);
}
void ShaderView::ChangeGlobalDardWorldValue(float value) {
    auto& globals = engine::Graphics::Current().globals;
    globals.SetFloat(_DEBUG_DARKWORLD_SCALE, value);
    globals.SetFloat("_DarkWorldShade", std::clamp(1 - value, 0.0f, 1.0f));  // the surroundings sink into it, too
}
void ShaderView::InitLODQuality(bool resave) {
    using Utility::PrefsUtil;
    for (auto [key, otherwise] : {std::pair(MATERIAL_LOD1_DISTANCE_KEY, DEFAULT_MATERIAL_LOD1_DISTANCE),
                                  {MATERIAL_LOD2_DISTANCE_KEY, DEFAULT_MATERIAL_LOD2_DISTANCE},
                                  {QUALITY_SHADOW_RECIVE_DISTANCE_KEY, DEFAULT_MATERIAL_SHADOW_RECIVE_DISTANCE}}) {
        float distance = PrefsUtil::GetFloat(key, otherwise);
        if (resave) PrefsUtil::SetFloat(key, distance);
    }
}
void ShaderView::UpdateLOD() {
    auto now = float(GetWorld().clock.realTime);
    if (now - lastLODUpdateTime < lodUpdateInterval) return;
    lastLODUpdateTime = now;
    if (auto* camera = engine::Camera::Main()) worldCameraTrans = &camera->GetTransform();
}

void ShaderView::EachFrame(float seconds) {
    if (isInHighLight && (highLightDuration -= seconds) <= 0) ResetHightLight();
    if (playerTrans)
        engine::Graphics::Current().globals.SetVector(_PLAYERPOS_KEY,
                                                      vec4(playerTrans->Position(), playerRadiusFactor));
    if (!isDissolvePlaying) return;
    dissolveAmount += seconds * dissolveSpeed;
    EachOwn([&](Material& material) { material.SetVector(DISSOLVE_PARAM_KEY, GetDissolveParam()); });
    if (dissolveSpeed < 0 && dissolveAmount <= 0) return ResetDissolve();
    if (dissolveSpeed >= 0 && dissolveAmount >= 1) isDissolvePlaying = false;
}

// --- messages -------------------------------------------------------------------------------------------------------

const Core::MessageTable& ShaderView::Handlers() const {
    static const Core::MessageTable table{{"HIGHLIGHT_MODEL", &ShaderView::OnHighLight},
                                          {"PLAY_GLOW_EFFECT", &ShaderView::OnPlayGlow},
                                          {"STOP_GLOW_EFFECT", &ShaderView::OnStopGlow}};
    return table;
}
bool ShaderView::ForMe(Core::IMessage& message, engine::LuaTable& body) const {
    body = message.body().Table();
    if (!body || ReadField<int64_t>(body, "id") != entityId) return false;
    message.SetHandled(true);
    return true;
}
bool ShaderView::HighLightModel(const engine::LuaTable& body) {
    PlayHighLight(ReadField(body, "strength", 0.5f), ReadField(body, "duration", 0.1f),
                  ReadField(body, "color", Color()));
    return true;
}
void ShaderView::PlayGlow(const engine::LuaTable& body) {
    PlayGlow(ReadField(body, "strength", 10.0f), ReadField(body, "color", Color()));
}
void ShaderView::OnHighLight(Core::IMessage& message) {
    engine::LuaTable body;
    if (ForMe(message, body)) HighLightModel(body);
}
void ShaderView::OnPlayGlow(Core::IMessage& message) {
    engine::LuaTable body;
    if (ForMe(message, body)) PlayGlow(body);
}
void ShaderView::OnStopGlow(Core::IMessage& message) {
    engine::LuaTable body;
    if (ForMe(message, body)) StopGlow();
}

// --- monsters -------------------------------------------------------------------------------------------------------

void MonsterShaderView::InitShaderView(int64_t id) {
    ShaderView::InitShaderView(id);
    for (auto& material : materials) EnableDissolve(material.Get(), false);
}
void MonsterShaderView::EnableDissolve(Material* material, bool on) {
    if (material) material->EnableKeyword(_DISSOLVE_ON, on);
}
void MonsterShaderView::PlayDissolve(float duration) {
    for (auto& material : materials) {
        EnableDissolve(material.Get(), true);
        if (material) material->SetFloat(DISSOLVE_POWER_KEY, DISSOLVE_POWER_BASE);
    }
    monsterDissolveAmount = 0;
    monsterDissolveSpeed = 1 / std::max(duration, 1e-4f);
    isMonsterDissolvePlaying = true;
}
void MonsterShaderView::ResetDissolve() {
    ShaderView::ResetDissolve();
    for (auto& material : materials) EnableDissolve(material.Get(), false);
    isMonsterDissolvePlaying = false;
}
void MonsterShaderView::EachFrame(float seconds) {
    ShaderView::EachFrame(seconds);
    if (!isMonsterDissolvePlaying) return;
    monsterDissolveAmount = std::min(monsterDissolveAmount + seconds * monsterDissolveSpeed, 1.0f);
    for (auto& material : materials)
        if (material)
            material->SetFloat(DISSOLVE_POWER_KEY, monsterDissolveAmount * DISSOLVE_POWER_FACTOR + DISSOLVE_POWER_BASE);
    if (monsterDissolveAmount >= 1) isMonsterDissolvePlaying = false;
}

DESCRIBE(ShaderView::DissolveMode) {
    type.Value("BurnEffect", ShaderView::DissolveMode::BurnEffect);
    type.Value("StoneEffect", ShaderView::DissolveMode::StoneEffect);
}
DESCRIBE(ShaderView) {
    type.Base<Core::UIPage>();
    type.Summary("Rim light, glow and dissolves of a model whose template carries this view.");
    using V = ShaderView;
    type.Methods<&V::InitShaderView, &V::RegisterRenderer, &V::UnregisterRenderer, &V::MarkRendererMaterialsHandled,
                 &V::SetShadwCastingMode>();
    type.Methods<&V::HighLightModel, &V::PlayHighLight, &V::ResetHightLight, &V::StopGlow, &V::EnableXRay,
                 &V::PlayDissolve, &V::SetDissolveMode, &V::ResetDissolve, &V::GetDissolveParam>();
    type.Method<static_cast<void (V::*)(float, engine::Color)>(&V::PlayGlow)>("PlayGlow");
    type.Method<static_cast<void (V::*)(const engine::LuaTable&)>(&V::PlayGlow)>("PlayGlow");
    type.Methods<&V::EnableKeyWord, &V::SetFloat, &V::SetInt, &V::SetColor, &V::SetRendererTypeMask,
                 &V::SetPlayerTransform, &V::UpdateLOD>();
    type.Method<static_cast<void (V::*)(const std::string&, engine::vec4)>(&V::SetVector)>("SetVector");
    type.Statics<&V::EnableGlobalDarkWorld, &V::ChangeGlobalDardWorldValue, &V::InitLODQuality>();
}
DESCRIBE(MonsterShaderView) {
    type.Base<ShaderView>();
    type.Fields<&MonsterShaderView::materials>();
    using V = MonsterShaderView;
    type.Method<static_cast<void (V::*)(float)>(&V::PlayDissolve)>("PlayDissolve");
    type.Method<static_cast<void (ShaderView::*)(ShaderView::DissolveMode, float, bool)>(&V::PlayDissolve)>(
        "PlayDissolve");
    type.Methods<&V::ResetDissolve>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::ShaderView::materials);
GROWS(ZQ::FwGame::ShaderView::rendererMaterialsTable);
