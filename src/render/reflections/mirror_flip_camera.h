#pragma once
#include "engine/graphics/camera.h"

/// On a camera: it looks from the other side of a plane, and its picture is turned round. Threads: main thread.
class MirrorFlipCamera final : public engine::Component, public engine::CameraPart {
public:
    engine::Ref<engine::Camera> camera, mainCamera;  // its own; whom it follows
    engine::Ref<engine::Transform> plane;            // its y is the normal
    bool flipHorizontal = false, flipVertical = false;

    void WhenCreated() override;
    void EachLateFrame(float seconds) override;
    void BeforeCull(engine::Camera& drawn) override;
    void BeforeRender(engine::Camera& drawn) override;
    void AfterRender(engine::Camera& drawn) override;
};
