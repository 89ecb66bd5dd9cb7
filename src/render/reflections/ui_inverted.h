#pragma once
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"

/// The mirror under figures on panels: its camera draws what the panel's camera sees, mirrored by a plane, into a
/// texture that all share and shaders read as "_UIReflectTexture". Threads: main thread. Example, in a script:
/// UIInverted.SetBackGround(0.5, 1, picture, nil, nil)   -- on the middle half of the screen
class UIInverted final : public engine::Component {
public:
    static inline engine::Ref<engine::Texture> bg, reflectTexture, lastTexture, lastSec, lastThr;
    static inline bool isSecondPanel = false;  // the last background covers only a part of the screen
    static inline std::vector<engine::Ref<engine::Camera>> reflectCameraStack;
    static inline engine::Ref<engine::Material> skyMaterial, skyMaterial2;

    int reflectionMask = -1;  // kept for templates, as `effect`
    float clipPlaneOffset = 0.05f;
    engine::Ref<engine::Transform> waterPoint;
    engine::Ref<engine::Camera> mainCamera, reflectCamera;
    engine::Ref<engine::Component> effect;
    bool inited = false;
    engine::vec3 waterPos{0}, newPos{0}, oldPos{0};
    engine::vec4 reflectPlane{0}, cplane{0};

    static engine::mat4 CalculateReflectionMatrix(const engine::mat4& matrix, const engine::vec4& plane);
    static engine::mat4 CalculateObliqueMatrix(const engine::mat4& projection, const engine::vec4& clipPlane);
    /// Width and height are parts of the screen that the panel's camera covers, in its middle.
    static void SetBackGround(float witdth, float height, engine::Texture* tex, engine::Texture* sec,
                              engine::Texture* thr);

    void EachLateFrame(float seconds) override;
    void WhenEnabled() override;
    void WhenDisabled() override { std::erase(shown_, this); }
    void WhenDestroyed() override;

private:
    void Init();
    void Place();
    static void MakeSkies(engine::Camera* main, engine::Camera* reflecting);
    static void ShowOnSkies(engine::Texture* tex, engine::Texture* sec, engine::Texture* thr);
    uint32_t moves_ = ~0u;
    static inline std::vector<engine::Ref<UIInverted>> shown_;  // the last one's panel lies on top
};
