#pragma once
#include <map>

#include "core/ui_page.h"
#include "engine/graphics/renderer.h"

/// Material states of a model whose template carries this view: rim light, glow, X-ray, burning and turning to stone.
/// A registered renderer shows its own copies while an effect is on, and the shared materials otherwise. The class-wide
/// part is the dark world and the distances of the quality settings. Figures of the game use CommonShaderView instead.
/// Example: view->RegisterRenderer(renderer);  view->PlayDissolve(ShaderView::DissolveMode::BurnEffect, 2, false);
namespace ZQ::FwGame {

class ShaderView : public Core::UIPage {
public:
    static constexpr const char *_RIMEFFECT_ON = "_RIMEFFECT_ON", *RIM_VALUE_KEY = "_RimPower",
                                *RIM_COLOR_KEY = "_RimColor", *TAG = "ShaderView",
                                *MATERIAL_LOD1_DISTANCE_KEY = "MATERIAL_LOD1_DISTANCE",
                                *MATERIAL_LOD2_DISTANCE_KEY = "MATERIAL_LOD2_DISTANCE",
                                *QUALITY_SHADOW_RECIVE_DISTANCE_KEY = "QUALITY_SHADOW_RECIVE_DISTANCE",
                                *_BURNEFFECT_ON = "_BURNEFFECT_ON", *_STONEEFFECT_ON = "_STONEEFFECT_ON",
                                *_XRAY_ON = "_XRAY_ON", *DISSOLVE_PARAM_KEY = "_DissolveParam",
                                *_DEBUG_DARKWORLD_KEYWORD = "_DARKWORLD_ON",
                                *_DEBUG_DARKWORLD_SCALE = "_DarkWorldScale", *_PLAYERPOS_KEY = "_PlayerPos";
    static constexpr float DEFAULT_MATERIAL_LOD1_DISTANCE = 15, DEFAULT_MATERIAL_LOD2_DISTANCE = 40,
                           DEFAULT_MATERIAL_SHADOW_RECIVE_DISTANCE = 10, DISSOLVE_EDGE = 0.03f,
                           lodUpdateInterval = 0.25f;
    enum class DissolveMode : int32_t { BurnEffect, StoneEffect };

    static inline engine::Ref<engine::Transform> worldCameraTrans;
    static inline bool isLODSettingInitialized = false;

    bool isInHighLight = false, isInGlow = false, isInXRay = false;
    float highLightDuration = 0;
    std::vector<engine::Ref<engine::Material>> materials;
    int64_t entityId = 0;
    bool isInDissolve = false, isDissolvePlaying = false;
    float dissolveAmount = 0, dissolveDuration = 1, dissolveSpeed = 0.3f;
    using MaterialList = std::vector<engine::Ref<engine::Material>>;
    struct Shown {
        engine::Ref<engine::Renderer> renderer;
        MaterialList shared, own;
    };
    std::vector<Shown> rendererMaterialsTable;
    engine::PropertyBlock propertyBlock;
    float lastLODUpdateTime = 0;
    int32_t shadowCastMode = 1;
    engine::Ref<engine::Transform> playerTrans;
    float playerRadiusFactor = 1;
    bool isModified() const { return isInDissolve || isInHighLight || isInGlow || isInXRay; }

    virtual void InitShaderView(int64_t entityId);
    virtual void ClearShaderView();
    void RegisterRenderer(engine::Renderer& renderer);
    void UnregisterRenderer(engine::Renderer& renderer);
    void MarkRendererMaterialsHandled(engine::Renderer& renderer);
    void SetShadwCastingMode(int32_t mode) { shadowCastMode = mode; }

    bool HighLightModel(const engine::LuaTable& body);
    void PlayHighLight(float strength, float duration, engine::Color color);
    void ResetHightLight();
    void PlayGlow(const engine::LuaTable& body);
    void PlayGlow(float strength, engine::Color color);
    void StopGlow();
    void EnableXRay(bool enable);
    void PlayDissolve(DissolveMode mode, float duration, bool revertPlay);
    void SetDissolveMode(DissolveMode mode, bool isOn);
    void ResetDissolve();
    engine::vec4 GetDissolveParam() const { return DissolveParam(dissolveAmount); }

    void EnableKeyWord(const std::string& key, bool enable);
    void SetFloat(const std::string& key, float value);
    void SetInt(const std::string& key, int32_t value) { SetFloat(key, float(value)); }
    void SetVector(const std::string& key, engine::vec2 value) { SetVector(key, engine::vec4(value, 0, 0)); }
    void SetVector(const std::string& key, engine::vec3 value) { SetVector(key, engine::vec4(value, 0)); }
    void SetVector(const std::string& key, engine::vec4 value);
    void SetColor(const std::string& key, engine::Color value);
    void SetRendererTypeMask(float typeMaskBloom, float typeMaskNoBloom);
    std::tuple<float, float> GetRendererTypeMask() const;
    void SetPlayerTransform(engine::Transform* trans, float radius);

    static void EnableGlobalDarkWorld(bool active);
    static void ChangeGlobalDardWorldValue(float value);
    /// Reads the distances of the quality settings; with `resave` their defaults are stored.
    static void InitLODQuality(bool resave);
    void UpdateLOD();

    const Core::MessageTable& Handlers() const override;
    void EachFrame(float seconds) override;

protected:
    static engine::vec4 DissolveParam(float amount);

private:
    static void EnableDissolve(engine::Material* material, DissolveMode mode, bool on);
    void UpdateMaterialState(bool forceUpdate);
    template <class F>
    void EachOwn(F&& change);
    bool ForMe(Core::IMessage& message, engine::LuaTable& body) const;
    void OnHighLight(Core::IMessage& message);
    void OnPlayGlow(Core::IMessage& message);
    void OnStopGlow(Core::IMessage& message);
};

/// With a dissolve of its own, over `materials`.
class MonsterShaderView final : public ShaderView {
public:
    static constexpr const char *_DISSOLVE_ON = "_DISSOLVEEFFECT_ON", *DISSOLVE_POWER_KEY = "_DissolvePower";
    static constexpr float DISSOLVE_POWER_BASE = -0.2f, DISSOLVE_POWER_FACTOR = 0.7f, DISSOLVE_POWER_END = 0.5f;
    bool isMonsterDissolvePlaying = false;
    float monsterDissolveAmount = 0, monsterDissolveSpeed = 0.3f;

    void InitShaderView(int64_t entityId) override;
    using ShaderView::PlayDissolve;
    void PlayDissolve(float duration);
    void ResetDissolve();  // either kind
    static void EnableDissolve(engine::Material* material, bool on);
    void EachFrame(float seconds) override;
};
}  // namespace ZQ::FwGame
