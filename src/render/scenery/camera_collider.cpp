#include "render/scenery/camera_collider.h"

#include "effects/components/render_view.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Game {

void CameraCollider::HideRender(engine::Transform* t, bool hide) {
    if (!t) return;
    auto* view = t->Owner().GetOrAddComponent<RenderView>();
    view->blendMode = blendMode, view->duration = duration;
    view->StartHide(hide);
}
void CameraCollider::RestoreRender(engine::Transform* t) {
    HideRender(curTransform.Get(), false);
    curTransform = t;
}

DESCRIBE(CameraCollider) {
    using Self = CameraCollider;
    type.Base<engine::Component>();
    type.Summary("What comes between the camera and the player fades away.");
    type.Fields<&Self::blendMode, &Self::duration, &Self::Layer>();
    type.States<&Self::curTransform>();
    type.Methods<&Self::RestoreRender, &Self::HideRender>();
}
}  // namespace ZQ::Game
DESCRIBE(ShadowMappingCamera) {
    type.Base<engine::Component>();
}
DESCRIBE(VertexStreamChildrenRebuilder) {
    type.Base<engine::Component>();
}
DESCRIBE(CameraSetting) {
    type.Base<CameraPostProcess>();
}
