#pragma once
#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"
#include "engine/graphics/light.h"
#include "engine/graphics/mesh_renderer.h"

/// Small parts of scenes: boats, water's light, one shining point, a copy of the picture. Threads: main thread.

/// A boat that bobs and rolls.
class WaveBoat : public engine::Component {
public:
    engine::Ref<engine::Transform> boat;                           // none: its own object
    engine::vec3 speed{0.7f, 0.9f, 1.1f}, amplitude{3, 2, 0.06f};  // rolling x, rolling z, going up and down
    /// Off: every boat lies still where it began.
    static inline bool CanWave = true;
    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    engine::vec3 position{0};
};

/// Tells the water beside it from where light falls: "_WaterLightDir".
class WaterReflect : public engine::Component {
public:
    engine::Ref<engine::Transform> waterLight;
    engine::Ref<engine::Material> waterMaterial;
    bool inited = false;
    void Init() { inited = true; }
    void WhenStarted() override;
    void EachFrame(float seconds) override;
};

/// One point light that shaders read as global values, with the keyword "POINT_LIGHT_ON".
class PointLightEx : public engine::Component {
public:
    static inline engine::Ref<PointLightEx> pointLight;
    engine::Ref<engine::Light> point;
    void Init(float range, float intensity, engine::Color color, float height);
    void WhenCreated() override { pointLight = this; }
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;
};

/// Copies what its parent camera has drawn of opaque things to "_OpaqueScreenShotTex", for what is transparent, and draws
/// it back through a material.
class CmdBufScreenShot : public engine::Component {
public:
    engine::Ref<engine::Material> _Mat;
    void WhenEnabled() override;
    void EachLateFrame(float seconds) override;
    void WhenDisabled() override;

private:
    engine::CommandBuffer _CmdBuffer{"Screen Shot"};
    engine::Ref<engine::Camera> camera_;
    engine::Ref<engine::Texture> copy_;  // as large as the camera's picture
};
