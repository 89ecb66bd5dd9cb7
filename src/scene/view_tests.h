#pragma once
#include "engine/base/maths.h"
#include "engine/graphics/camera.h"

/// Whether boxes lie in a camera's view, also in one that is wider on some sides. The sides' numbers say by how much,
/// as parts of half the picture.
/// Example: if (DynamicScenes::BoundsEx::IsBoundsInCamera(box, camera)) ...
namespace DynamicScenes {

struct MatrixEx {
    /// Bits of the planes that a point lies outside of: left, right, below, above, before and behind, from 1 on.
    static int ComputeOutCode(engine::vec4 point, const engine::mat4& matrix);
    static int ComputeOutCodeEx(engine::vec4 point, const engine::mat4& matrix, float left, float right, float down,
                                float up);
};

struct BoundsEx {
    static bool IsBoundsInCamera(const engine::Bounds& box, const engine::Camera& camera);
    static bool IsBoundsInCameraEx(const engine::Bounds& box, const engine::Camera& camera, float left, float right,
                                   float down, float up);
    static bool IsBoundsContainsAnotherBounds(const engine::Bounds& box, const engine::Bounds& other);
};
}  // namespace DynamicScenes
