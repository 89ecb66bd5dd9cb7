#pragma once
#include <cstdint>
#include <tuple>

#include "engine/base/maths.h"

/// From the world into the space of the interface's camera, lines, and sizes of pictures.
/// Threads: main thread.
/// Example: vec4 p = PUtil::WorldToUI(world, ui, hero->GetTransform().Position()); place.Set(p.x / p.w, p.y / p.w);
namespace engine {
class Camera;
class LineRenderer;
class Texture;
}  // namespace engine

namespace ZQ::Utility {

class PUtilProjection {
public:
    /// The fourth part is not divided out.
    static engine::vec4 WorldToUI(const engine::mat4& matrix, engine::vec3 point) {
        return matrix * engine::vec4(point, 1);
    }
    /// Zero when one of the cameras is missing.
    static engine::vec4 WorldToUI(const engine::Camera* lookAtCamera, const engine::Camera* uiCamera,
                                  engine::vec3 point);
    static engine::vec4 WorldToUI(const engine::Camera* lookAtCamera, const engine::Camera* uiCamera, float x, float y,
                                  float z) {
        return WorldToUI(lookAtCamera, uiCamera, engine::vec3(x, y, z));
    }
    /// Degrees between the two points as seen from the middle of the interface, 0 to 180. Missing cameras are the UI
    /// manager's; 0 when it has none.
    static float WorldToUICalculateAngel(engine::vec3 posA, engine::vec3 posB,
                                         const engine::Camera* lookAtCamera = nullptr,
                                         const engine::Camera* uiCamera = nullptr);
    static float WorldToUICalculateAngelNGC(float aX, float aY, float aZ, float bX, float bY, float bZ,
                                            const engine::Camera* lookAtCamera = nullptr,
                                            const engine::Camera* uiCamera = nullptr) {
        return WorldToUICalculateAngel({aX, aY, aZ}, {bX, bY, bZ}, lookAtCamera, uiCamera);
    }
    /// Ahead of the camera and inside its picture; the border is outside.
    static bool InVisualField(engine::vec3 point, const engine::Camera* camera);
    static bool InVisualFieldNOGC(float pointx, float pointy, float pointz, const engine::Camera* camera) {
        return InVisualField({pointx, pointy, pointz}, camera);
    }

    /// Sets points 0 and 1; a line with fewer gets them, one with more keeps the rest.
    static void DrawLine(engine::LineRenderer& line, float startX, float startY, float endX, float endY);
    /// 31 points from start to end around the centre, the shorter way.
    static void DrawFanShapedLine(engine::LineRenderer& line, float startX, float startY, float endX, float endY,
                                  float centerX, float centerY);

    /// In megabytes, at four bytes a pixel.
    static double CalTextureMemory(const engine::Texture& texture);
};

}  // namespace ZQ::Utility
