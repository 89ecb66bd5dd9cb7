/*
 * Carries world points into the interface camera's space, measures angles between them there,
 * tests whether a camera sees a point, sets the points of lines and reckons texture sizes. The
 * camera form of WorldToUI makes one matrix from both cameras and hands it to the matrix form,
 * which scripts can also reach with sixteen numbers of their own. Small wrappers turn left-out
 * script arguments into null cameras.
 */
#include "core/utility/putil_projection.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "core/app_facade.h"
#include "core/utility/putil.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/line_renderer.h"
#include "engine/script/describe.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Utility {

engine::vec4 PUtilProjection::WorldToUI(const engine::Camera* lookAtCamera, const engine::Camera* uiCamera,
                                        engine::vec3 point) {
    if (!lookAtCamera || !uiCamera) return engine::vec4(0);
    const engine::mat4 fromWorld = lookAtCamera->Projection() * lookAtCamera->View();
    const engine::mat4 fromInterface = uiCamera->Projection() * uiCamera->View();
    // Read from right to left: the world camera takes the point to clip space, and the inverse
    // takes it from there to where the interface camera would show it at the same spot.
    return WorldToUI(glm::inverse(fromInterface) * fromWorld, point);
}

float PUtilProjection::WorldToUICalculateAngel(engine::vec3 posA, engine::vec3 posB, const engine::Camera* lookAtCamera,
                                               const engine::Camera* uiCamera) {
    if (Mgr::UIManager* ui = AppFacade::uiManager()) {
        if (!lookAtCamera) lookAtCamera = ui->worldCamera();
        if (!uiCamera) uiCamera = ui->uiCamera();
    }
    if (!lookAtCamera || !uiCamera) return 0;
    auto direction = [&](engine::vec3 point) {
        const engine::vec4 seen = WorldToUI(lookAtCamera, uiCamera, point);
        // A positive w only scales x and y, and normalising removes that scale, so w needn't be
        // divided out.
        return engine::Normalized({seen.x, seen.y, 0});
    };
    // For directions (1, 0) and (0, 1) the cosine is 0, its arc 1.5708, and the result 90 degrees.
    const float cosine = glm::dot(direction(posA), direction(posB));
    return std::acos(std::min(std::max(cosine, -1.0f), 1.0f)) * 57.29578f;  // rounding leaves the range of acos
}

bool PUtilProjection::InVisualField(engine::vec3 point, const engine::Camera* camera) {
    if (!camera) return false;
    const engine::vec3 seen = camera->WorldToViewport(point);
    // The test of z is needed because a point behind the camera can also fall between 0 and 1 in x
    // and y.
    return seen.x > 0 && seen.x < 1 && seen.y > 0 && seen.y < 1 && seen.z > 0;
}

void PUtilProjection::DrawLine(engine::LineRenderer& line, float startX, float startY, float endX, float endY) {
    if (line.PointCount() < 2) line.SetPointCount(2);
    line.SetPoint(0, {startX, startY, 0});
    line.SetPoint(1, {endX, endY, 0});
}

void PUtilProjection::DrawFanShapedLine(engine::LineRenderer& line, float startX, float startY, float endX, float endY,
                                        float centerX, float centerY) {
    const engine::vec3 center{centerX, centerY, 0};
    std::vector<engine::vec3> points;
    // Offsets from the centre are turned, and the centre is added again; counting from 0 to 30
    // puts both ends on the line.
    for (int k = 0; k <= 30; ++k)
        points.push_back(engine::Slerp(engine::vec3(startX, startY, 0) - center, engine::vec3(endX, endY, 0) - center,
                                       float(k) / 30) +
                         center);
    line.SetPoints(points);
}

double PUtilProjection::CalTextureMemory(const engine::Texture& texture) {
    // Multiplied unsigned, as overflow of signed numbers is undefined. A 1024 by 1024 picture has
    // 1048576 pixels, which gives 4.
    const auto pixels = int32_t(uint32_t(texture.Width()) * uint32_t(texture.Height()));
    return float(pixels) * 4 / 1024 / 1024;
}

/// Scripts give a matrix as its sixteen numbers, row by row.
static engine::vec4 ProjectWithMatrix(const std::vector<float>& matrix, engine::vec3 point) {
    if (matrix.size() != 16) throw engine::ScriptError("WorldToUI: the matrix has 16 numbers, row by row");
    engine::mat4 rows;
    // The first index is the column: number 7 is row 1, column 3, and goes to rows[3][1].
    for (int i = 0; i < 16; ++i) rows[i % 4][i / 4] = matrix[size_t(i)];
    return PUtil::WorldToUI(rows, point);
}
static float AngleBetween(engine::vec3 a, engine::vec3 b, std::optional<engine::Camera*> world,
                          std::optional<engine::Camera*> ui) {
    return PUtil::WorldToUICalculateAngel(a, b, world.value_or(nullptr), ui.value_or(nullptr));
}
static float AngleBetweenNumbers(float aX, float aY, float aZ, float bX, float bY, float bZ,
                                 std::optional<engine::Camera*> world, std::optional<engine::Camera*> ui) {
    return PUtil::WorldToUICalculateAngelNGC(aX, aY, aZ, bX, bY, bZ, world.value_or(nullptr), ui.value_or(nullptr));
}

DESCRIBE(PUtil) {
    using Look = const engine::Camera*;
    type.Static<&ProjectWithMatrix>("WorldToUI");
    type.Static<(engine::vec4(*)(Look, Look, engine::vec3)) & PUtil::WorldToUI>("WorldToUI");
    type.Static<(engine::vec4(*)(Look, Look, float, float, float)) & PUtil::WorldToUI>("WorldToUI");
    type.Static<&AngleBetween>("WorldToUICalculateAngel");
    type.Static<&AngleBetweenNumbers>("WorldToUICalculateAngelNGC");
    type.Statics<&PUtil::InVisualField, &PUtil::InVisualFieldNOGC, &PUtil::DrawLine, &PUtil::DrawFanShapedLine,
                 &PUtil::CalTextureMemory>();
}

}  // namespace ZQ::Utility
