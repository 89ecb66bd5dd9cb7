#pragma once
#include "engine/graphics/camera.h"
#include "engine/graphics/projector.h"

/// A soft shadow where no sun throws one, as in caves: a second camera draws what should throw it as one dark picture,
/// and a projector beside it throws that onto the ground. Threads: main thread.
/// Example: content/adapter/actors/GroundShadow.prefab
class ProjectShadow : public engine::Component {
public:
    float shadowStrength = 0.5f;
    engine::Ref<engine::Shader> projectShader;        // darkens the ground by "_ShadowTex" and "_Strength"
    engine::Ref<engine::Shader> cameraReplaceShader;  // draws what has its "RenderType"
    engine::Ref<engine::Camera> mainCamera;           // the shadow is there while it is enabled; none: the main one
    engine::Ref<engine::Camera> projectCamera;
    engine::Ref<engine::Projector> projector;
    engine::Ref<engine::Material> material;  // none: made of `projectShader`
    engine::Ref<engine::Texture> rtt;        // none: made

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    engine::Ref<engine::Material> replacement_;
};
