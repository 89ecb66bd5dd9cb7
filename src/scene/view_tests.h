#pragma once
#include <array>

#include "engine/base/maths.h"
#include "engine/graphics/camera.h"

/// Whether boxes lie in a camera's view, also in one that is wider on some sides, and both as lines that authors can
/// see. The sides' numbers say by how much it is wider, as parts of half the picture. Lines stay for one frame.
/// Example: if (DynamicScenes::BoundsEx::IsBoundsInCamera(box, camera)) ...
/// In a script:
///     engine.onFrame:Add(function()
///         DynamicScene.DebugLinesEx.DrawViewFrustum(eye, DynamicScene.ColorConst.hitcolor)
///     end)
namespace DynamicScenes {

struct ColorConst {
    static inline engine::Color mindcolor{0, 66 / 255.0f, 1, 1}, maxdcolor{133 / 255.0f, 165 / 255.0f, 1, 1};
    static inline engine::Color objcolor{0, 210 / 255.0f, 1, 1}, hitcolor{1, 216 / 255.0f, 0, 1};
};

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
    static void DrawBounds(const engine::Bounds& box, engine::Color color);
};

struct DebugLinesEx {
    static void DrawViewFrustum(const engine::Camera& camera, engine::Color color);
    static void DrawViewFrustumEx(const engine::Camera& camera, float left, float right, float down, float up,
                                  engine::Color color);
    /// Corners in clip space: the near rectangle's, in turn, then the far one's.
    static void DrawProjection(const engine::Camera& camera, const std::array<engine::vec3, 8>& corners,
                               engine::Color color);
};
}  // namespace DynamicScenes
