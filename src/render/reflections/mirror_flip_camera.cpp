/*
 * Keeps a camera at the mirrored place of the one it follows, and can flip its picture along
 * either axis. The late update moves it; the hooks around culling and drawing then set projection
 * and winding, and put the winding back.
 */
#include "render/reflections/mirror_flip_camera.h"

#include <glm/ext/matrix_transform.hpp>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::vec3;

void MirrorFlipCamera::WhenCreated() {
    camera = Owner().GetComponent<engine::Camera>();
}
void MirrorFlipCamera::EachLateFrame(float) {
    if (!mainCamera || !plane) return;
    engine::Transform& eye = mainCamera->GetTransform();
    // In the plane's own space only y changes sign: (2, 3, 1) goes to (2, -3, 1).
    vec3 place = plane->PointToLocal(eye.Position()), turn = eye.LocalEuler();
    GetTransform().SetPosition(plane->PointToWorld({place.x, -place.y, place.z}));
    GetTransform().SetLocalEuler({-turn.x, turn.y, -turn.z});
}
void MirrorFlipCamera::BeforeCull(engine::Camera& drawn) {
    // The flip is multiplied onto the current projection. Without the reset, the next frame's flip
    // would cancel this one.
    drawn.ResetView(), drawn.ResetProjection();
    vec3 flip(flipHorizontal ? -1 : 1, flipVertical ? -1 : 1, 1);
    drawn.SetProjection(drawn.Projection() * glm::scale(engine::mat4(1), flip));
}
void MirrorFlipCamera::BeforeRender(engine::Camera& drawn) {
    // Turned both ways fronts stay fronts.
    drawn.invertCulling = flipHorizontal != flipVertical;
}
void MirrorFlipCamera::AfterRender(engine::Camera& drawn) {
    drawn.invertCulling = false;
}

DESCRIBE(MirrorFlipCamera) {
    using Self = MirrorFlipCamera;
    type.Base<engine::Component>();
    type.Summary("Looks from the other side of a plane, with its picture turned round.");
    type.Fields<&Self::camera, &Self::mainCamera, &Self::plane, &Self::flipHorizontal, &Self::flipVertical>();
}
