#pragma once
#include "engine/base/maths.h"

/// What the mirroring cameras share. A plane is (a, b, c, d) with a unit normal: its points have a x + b y + c z + d =
/// 0.
namespace reflection {

engine::mat4 ReflectionMatrix(const engine::vec4& plane);
/// The projection with its near plane on a clip plane of the camera's space, so that nothing behind the mirror shows.
engine::mat4 ObliqueMatrix(engine::mat4 projection, const engine::vec4& clipPlane);
/// A plane of the world, moved along its normal, in the space of a camera.
engine::vec4 CameraSpacePlane(const engine::mat4& view, engine::vec3 point, engine::vec3 normal, float offset);
}  // namespace reflection
