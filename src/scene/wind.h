#pragma once
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/self_updating_texture.h"
#include "engine/scene/scene_object.h"

/// Wind and flow, as values that shaders of plants and surfaces read. Threads: main thread.

/// The scene's wind: "_WindDirection", published when it changes.
class GlobalWind : public engine::Component {
public:
    float windDirection = 0;  // degrees on the level, from x towards z
    float windPower = 0;
    engine::vec3 wind{0};
    void WhenStarted() override { Publish(); }
    void EachFrame(float) override { Publish(); }

private:
    void Publish();
    float lastWindDirection = -1, lastWindPower = -1;
};

/// Where the main player walks, grass lies down and rises again: "_WindTexture" repeats every 30 m, "_LocalWindCenter"
/// is the corner of the block that the player is in. One in a scene.
class LocalWind : public engine::Component {
public:
    static constexpr float BLOCK_SIZE = 30;
    static inline engine::Ref<LocalWind> Instance;
    /// Its passes: rising, pressing down. None: the sample's own.
    engine::Ref<engine::Material> windUpdateMaterial;
    engine::Ref<engine::SelfUpdatingTexture> windTexture;
    engine::vec3 center{0};

    void WhenCreated() override { Instance = this; }
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;
    void WhenEnded() override;

private:
    engine::vec3 lastPlayerPos{0};
    engine::vec4 lastWindDirection{0};  // w: strength
    engine::Ref<engine::Material> own_;
};

/// Waves over a field of flowers, and gusts that sweep across it: "_WindParams", "_WaveParams", "_SpecalWindParams".
class FlowerSeaHelper : public engine::Component {
public:
    float windDirection = 0;  // in turns
    float windForce = 0.12f, windSpeed = 3, waveXScale = 0.08f;
    float specalWindForce = 1.2f, specalWindLength = 20, specalWindSpeed = 1;
    float specalWindDurationMin = 3, specalWindDurationMax = 5;  // seconds between gusts
    engine::vec4 windParams{0}, waveParams{0};
    engine::Bounds bound = engine::Bounds::Empty();  // of all meshes below
    bool isSpecalWindWaiting = false, isSpecalWindPlaying = false;
    float specalWindPosition = 0, specalWindStart = 0, specalWindEnd = 0;

    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    engine::Routine WaitForGust(float seconds);
    void StepGust(float seconds);
};

/// Lets the picture of the renderer beside it flow, with rests in between: "_FlowParams" of its shared material.
class FlowTime : public engine::Component {
public:
    float xSpeed = 0, ySpeed = 0, xScale = 1, yScale = 1;
    float SpaceTime = 0;  // how long it rests, as a part of how long it flows
    engine::Ref<engine::Renderer> targetRenderer;
    void WhenStarted() override { targetRenderer = Owner().GetComponent<engine::Renderer>(); }
    void EachFrame(float seconds) override;
    /// At a time since the start: x phase, y phase, x scale, y scale.
    engine::vec4 FlowAt(double time) const;
};
