#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/light.h"
#include "engine/ui/polygon_area.h"
#include "scene/fog_setting.h"
#include "scene/image_effects.h"
#include "scene/skybox_helper.h"

/// Regions of the ground that change the scene while the main player stands in them. The region is the object's
/// PolygonArea or CircleArea, laid on the ground, with a height band when `height` isn't 0:
///     {"name": "Hollow", "position": [60, 1, 80], "components": [
///        {"type": "CircleArea", "radius": 18}, {"type": "FogUnit", "setting": {"active": true, "fogMode": 1, ...}}]}
/// Of fog, main light, bloom and grading the last one entered counts; outside of all the scene's own comes back. A sky
/// stays until the next one is entered. Threads: main thread.
class AreaComponent : public engine::Component {
public:
    enum class Trigger { None = 0, polygon = 1, circle = 2 };
    Trigger trigger = Trigger::circle;
    float height = 0;  // up and down from the object; 0: any
    bool inRange = false;
    engine::Callback<void()> actionEnterArea, actionLeaveArea;
    static inline engine::Ref<engine::Transform> target;  // the main player's motor

    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    virtual void OnEnterArea() { actionEnterArea(); }
    virtual void OnLeaveArea() { actionLeaveArea(); }
    virtual void ApplyDefault() {}
    virtual void ApplyValue() {}
    virtual void InitDefault() {}
    /// Takes the scene's values of now, for authors.
    virtual void CopyValue() {}

protected:
    /// Disabling counts as leaving; for the kinds below.
    void LeaveNow();
    /// The common way of the kinds that come back: `inside` has the areas that the player is in.
    void EnterOne(std::vector<AreaComponent*>& inside);
    void LeaveOne(std::vector<AreaComponent*>& inside);

private:
    bool Contains(engine::vec3 point) const;
    engine::Ref<engine::FlatArea> shape_;
};

class FogUnit : public AreaComponent {
public:
    float fadeTime = 2;
    FogSetting setting;
    static inline FogSetting sceneFogSetting;  // comes back outside of all areas
    static inline bool sceneFogInited = false;
    static bool Inside() { return !allTriggered.empty(); }  // the player, of any

    void WhenEnabled() override;
    void WhenDisabled() override;
    void OnEnterArea() override;
    void OnLeaveArea() override;
    void ApplyDefault() override;
    void ApplyValue() override;
    void InitDefault() override;
    void CopyValue() override;

private:
    /// None: the scene's own, which may change on the way.
    void FadeTo(const std::optional<FogSetting>& area);
    static engine::Routine Fade(std::optional<FogSetting> area, float seconds);
    static inline engine::Ptr<engine::RoutineRun> fadeRoutine;
    static inline std::vector<AreaComponent*> allTriggered;
};

class MainLightArea : public AreaComponent {
public:
    engine::vec3 rotation{0};
    engine::Color color;
    float intensity = 0;
    static inline engine::Ref<engine::Light> mainLight;  // below the object tagged "MainLight"

    void WhenEnabled() override;
    void WhenDisabled() override { LeaveNow(); }
    void OnEnterArea() override;
    void OnLeaveArea() override;
    void ApplyDefault() override;
    void ApplyValue() override;
    void InitDefault() override;
    void CopyValue() override;

private:
    static inline std::vector<AreaComponent*> triggerList;
    static inline engine::vec3 defaultRotation{0};
    static inline engine::Color defaultColor_;
    static inline float defaultIntensity_ = 0;
};

class BloomArea : public AreaComponent {
public:
    float threshold = 0.25f, intensity = 0.75f, thresholdEF = 0.25f, intensityEF = 0.75f, alphaThreshold = 0.2f;
    float thresholdBg = 0.25f, intensityBg = 0.75f, thresholdChar = 0.25f, intensityChar = 0.75f, blurSize = 1;
    int blurIterations = 1, blurType = 0;
    static inline engine::Ref<MobileBloom> bloom;  // on the main player's camera

    void WhenEnabled() override;
    void WhenDisabled() override { LeaveNow(); }
    void OnEnterArea() override;
    void OnLeaveArea() override;
    void ApplyDefault() override;
    void ApplyValue() override;
    void InitDefault() override;
    void CopyValue() override;

private:
    static inline std::vector<AreaComponent*> triggerList;
};

class ColorGradingArea : public AreaComponent {
public:
    float fadeTime = 2;
    engine::Ref<engine::Texture> lutTexure;

    void WhenDisabled() override { LeaveNow(); }
    void OnEnterArea() override;
    void OnLeaveArea() override;
    void ApplyDefault() override;
    void ApplyValue() override;

private:
    static inline std::vector<AreaComponent*> triggerList;
};

class SkyboxArea : public AreaComponent {
public:
    /// A layer's look: which row of a picture of eight, how high up, how large.
    struct SkyInfo {
        engine::Ref<engine::Texture> skyTex;
        float texH = 1, texId = 0, skyOffset = 0.5f, skyScale = 0.5f;
        SkyboxHelper::SkyInfo GetSkyInfo() const;
        void FromSkyInfo(const SkyboxHelper::SkyInfo& info);
        void FromMaterial(const engine::Material& material);
    };
    float fadeTime = 2;
    SkyInfo staticSky, farCloud, nearCloud;
    void OnEnterArea() override;
    void ApplyValue() override;
};

/// Lets a camera leave out far things by layer, farther ones while the player flies high.
class CameraLayerCull : public ZQ::Core::UIPage {
public:
    static constexpr float DYNAMIC_HIGH_LAYER = 150, DYNAMIC_LOW_LAYER = 75, DEFAULT_DISTANCE = 150;
    static constexpr int LAYER_COUNT = 32, groundLayer = 13;
    engine::Ref<engine::Camera> target;
    std::array<float, LAYER_COUNT> distance{};
    float groundDynamic = DYNAMIC_LOW_LAYER;

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenStarted() override;

private:
    void OnHigh() { SetGround(DYNAMIC_HIGH_LAYER); }
    void OnLow() { SetGround(DYNAMIC_LOW_LAYER); }
    void SetGround(float distance);
};
