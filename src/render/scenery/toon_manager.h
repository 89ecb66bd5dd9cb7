#pragma once
#include <array>

#include "engine/graphics/camera.h"

/// What the shaders of figures and scenery know of a scene with drawn light: colours of the lit and the dark side, fog
/// by height, and where the player went. Changed fields are seen after `InitGloabalVariables`. Threads: main thread.
/// Example: ToonManager.Instance._SceneHeightFogIntensity = 0.5  ToonManager.Instance:InitGloabalVariables()
class ToonManager final : public engine::Component {
public:
    static inline engine::Ref<ToonManager> Instance;  // enabled last

    engine::Color _AmbientColor;
    float _AmbientIntensity = 0.3f;
    engine::Color _CharacterLightSideAmbientColor, _CharacterDarkSideAmbientColor, _SceneLightSideAmbientColor,
        _SceneDarkSideAmbientColor;
    engine::vec3 _CharacterLightDir{0};  // degrees
    engine::Color _CharacterHeightFogColor;
    float _CharacterHeightFogThreshold = 0, _CharacterHeightFogFearther = 0.1f, _CharacterHeightFogIntensity = 0;
    engine::Color _SceneHightFogColor;
    float _SceneHeightFogThreshold = 0, _SceneHeightFogFearther = 0.1f, _SceneHeightFogIntensity = 0;
    engine::Ref<engine::Transform> playerPos;
    float updateInterval = 0.05f;  // seconds between steps of the trail

    void InitGloabalVariables();

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    void PublishTrail();
    engine::vec3 lastPosition_{0};
    engine::vec4 playerEffect_{0};               // where, and when by the level's clock
    std::array<engine::vec4, 5> playerTrail_{};  // the newest first
    float trailTimer_ = 1;
    double levelBegan_ = 0;
};
