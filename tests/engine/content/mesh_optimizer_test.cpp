#include "engine/content/mesh_optimizer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <glm/geometric.hpp>

namespace engine {
namespace {
/// A flat square of many triangles, white on the left of `edge` and black on its right.
MeshData Painted(int side, float edge) {
    MeshData mesh;
    for (int y = 0; y <= side; ++y)
        for (int x = 0; x <= side; ++x) {
            float at = float(x) / float(side);
            mesh.positions.push_back({at, 0, float(y) / float(side)});
            mesh.normals.push_back({0, 1, 0});
            mesh.colours.push_back(at < edge ? glm::vec4(1) : glm::vec4(0, 0, 0, 1));
        }
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            uint32_t a = uint32_t(y * (side + 1) + x), b = a + 1, c = a + uint32_t(side) + 1;
            for (uint32_t corner : {a, c, b, b, c, c + 1}) mesh.indices.push_back(corner);
        }
    mesh.subMeshes = {{0, uint32_t(mesh.indices.size()), ""}};
    mesh.boundsMax = {1, 0, 1};
    return mesh;
}

TEST(OptimizeMesh, CoarserLevelsOfSolidThingsLeaveOutWhatIsWithin) {
    MeshData balls = SphereMesh(1, 24), inner = SphereMesh(0.4f, 24);
    uint32_t outside = uint32_t(balls.positions.size());
    for (const glm::vec3& p : inner.positions) balls.positions.push_back(p + glm::vec3(0.1f, 0, 0.2f));
    for (uint32_t index : inner.indices) balls.indices.push_back(outside + index);
    balls.normals.clear(), balls.tangents.clear(), balls.uv0.clear(), balls.colours.clear();
    balls.subMeshes = {{0, uint32_t(balls.indices.size()), ""}};
    for (bool solid : {false, true}) {
        MeshData mesh = balls;
        OptimizeMesh(mesh, solid);
        ASSERT_FALSE(mesh.levels.empty());
        size_t within = std::ranges::count_if(
            mesh.levelIndices, [&](uint32_t index) { return glm::length(mesh.positions.at(index)) < 0.8f; });
        EXPECT_EQ(within == 0, solid) << within;
    }
}

TEST(OptimizeMesh, CoarserLevelsKeepShapeAndColour) {
    MeshData ball = SphereMesh(1, 24);
    size_t all = ball.indices.size();
    OptimizeMesh(ball);
    EXPECT_EQ(ball.indices.size(), all);
    ASSERT_GE(ball.levels.size(), 2u);
    std::vector<uint32_t> indices = ball.indices;
    indices.insert(indices.end(), ball.levelIndices.begin(), ball.levelIndices.end());
    for (auto& level : ball.levels) {
        auto& part = level.parts.at(0);
        EXPECT_LT(part.indexCount, all);
        all = part.indexCount;
        for (uint32_t i = 0; i < part.indexCount; i += 3) {
            glm::vec3 middle(0);
            for (uint32_t k = 0; k < 3; ++k) middle += ball.positions.at(indices.at(part.firstIndex + i + k)) / 3.0f;
            EXPECT_GT(glm::length(middle), 1 - 3 * level.error - 0.01f) << "a triangle cuts the ball";
        }
    }
    MeshData read;
    std::string bytes = WriteMesh(ball);
    ASSERT_TRUE(ReadMesh({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, read));
    EXPECT_EQ(read.levels.size(), ball.levels.size());

    MeshData painted = Painted(32, 0.5f);
    OptimizeMesh(painted);
    ASSERT_FALSE(painted.levels.empty());
    indices = painted.indices;
    indices.insert(indices.end(), painted.levelIndices.begin(), painted.levelIndices.end());
    auto& part = painted.levels[0].parts[0];
    for (uint32_t i = 0; i < part.indexCount; i += 3) {
        glm::vec3 middle(0);
        float bright = 0;
        for (uint32_t k = 0; k < 3; ++k) {
            uint32_t corner = indices[part.firstIndex + i + k];
            middle += painted.positions[corner] / 3.0f, bright += painted.colours[corner].x / 3;
        }
        if (middle.x < 0.4f) {
            EXPECT_GT(bright, 0.6f) << middle.x;
        } else if (middle.x > 0.6f) {
            EXPECT_LT(bright, 0.4f) << middle.x;
        }
    }
}
}  // namespace
}  // namespace engine
