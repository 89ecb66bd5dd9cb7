#pragma once
#include "engine/scene/component.h"
#include "render/pipeline/camera_post_process.h"

/// What comes between the camera and the player fades away; see `RenderView`. Threads: main thread.
/// Example: collider->HideRender(&tree->GetTransform(), true);
namespace ZQ::Game {

class CameraCollider final : public engine::Component {
public:
    bool blendMode = true;
    float duration = 0.3f;  // seconds
    int Layer = 0;          // kept for templates
    engine::Ref<engine::Transform> curTransform;

    /// The one before comes back, and this one counts from now on; none is fine.
    void RestoreRender(engine::Transform* t);
    void HideRender(engine::Transform* t, bool hide);
};
}  // namespace ZQ::Game

// Scenes may carry these; they do nothing of their own.
class ShadowMappingCamera final : public engine::Component {};
class VertexStreamChildrenRebuilder final : public engine::Component {};
class CameraSetting final : public CameraPostProcess {};
