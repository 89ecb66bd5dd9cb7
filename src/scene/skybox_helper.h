#pragma once
#include "assets/task_queue.h"
#include "engine/graphics/mesh_renderer.h"

/// The sky as three mesh layers round the camera, and blends from one look to the next.
/// Example: SkyboxHelper::instance->BlendToSkybox(evening, farClouds, nearClouds, 2);
/// Threads: main thread.
class SkyboxHelper : public engine::Component {
public:
    /// One layer's look.
    struct SkyInfo {
        engine::Ref<engine::Texture> skyTex;
        engine::vec4 skyParams{1};
    };
    static inline engine::Ref<SkyboxHelper> instance;  // the last one made

    engine::Ref<engine::MeshRenderer> staticSkybox, farCloud, nearCloud;
    engine::Ref<ZQ::FwGame::TaskQueuedScheduler> queue;

    /// At once; blends that run or wait are dropped.
    void SetSkybox(const SkyInfo& staticInfo, const SkyInfo& farInfo, const SkyInfo& nearInfo);
    /// After the blends that were asked for before.
    void BlendToSkybox(SkyInfo staticInfo, SkyInfo farInfo, SkyInfo nearInfo, float duration);
    /// False without a renderer or its material.
    static bool SetSkybox(engine::MeshRenderer* renderer, const SkyInfo& info, bool blend);
    static bool SetBlendAmount(engine::MeshRenderer* renderer, float amount);

    void WhenCreated() override;
    void WhenStarted() override;
    void EachLateFrame(float seconds) override;

private:
    void SetAll(const SkyInfo infos[3], bool blend);
    static engine::Routine Blend(engine::Ref<SkyboxHelper> self, SkyInfo a, SkyInfo b, SkyInfo c, float duration);
    engine::Ref<ZQ::FwGame::TaskQueuedScheduler> Queue();
};

/// Turns a sky layer slowly.
class SkyboxRotate : public engine::Component {
public:
    float rotateSpeed = 0.1f;  // degrees a second
    void EachFrame(float seconds) override;
};
