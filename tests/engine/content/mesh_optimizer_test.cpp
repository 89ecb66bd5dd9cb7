/*
 * Checks what OptimizeMesh puts into the coarser levels of a mesh: fewer triangles, but still the
 * shape, colours, sides and bones of the original. The tests build meshes by hand, optimize them
 * and walk the triangles of each level. A level's part counts its firstIndex through mesh.indices
 * and then mesh.levelIndices as if they were one list, so a test either joins the two or subtracts
 * the size of the first, as EachLevel does.
 */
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
            // A vertex exactly on the edge is black: with 32 squares and an edge of 0.5, that is
            // column 16.
            mesh.colours.push_back(at < edge ? glm::vec4(1) : glm::vec4(0, 0, 0, 1));
        }
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // A row has side + 1 vertices, so c lies one row further in z than a. The order a, c,
            // b makes the triangle face +y, as its normals do.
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
    // The inner ball added places only. The other lists would now be shorter than the positions,
    // so they are emptied.
    balls.normals.clear(), balls.tangents.clear(), balls.uv0.clear(), balls.colours.clear();
    balls.subMeshes = {{0, uint32_t(balls.indices.size()), ""}};
    for (bool solid : {false, true}) {
        MeshData mesh = balls;
        OptimizeMesh(mesh, {.solid = solid});
        ASSERT_FALSE(mesh.levels.empty());
        // The inner ball reaches at most 0.4 + 0.224 = 0.624 from the middle and the outer one
        // lies at 1, so 0.8 tells them apart. Without `solid` some inner vertices must remain, or
        // the test would prove nothing.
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
        // Each level is compared with the one before it, not just with the full mesh.
        all = part.indexCount;
        for (uint32_t i = 0; i < part.indexCount; i += 3) {
            glm::vec3 middle(0);
            for (uint32_t k = 0; k < 3; ++k) middle += ball.positions.at(indices.at(part.firstIndex + i + k)) / 3.0f;
            // A flat triangle with its corners on the ball always dips inside. The depth allowed
            // grows with the error the level states: at 0.02 the middle must lie beyond 1 - 0.06 -
            // 0.01 = 0.93.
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
        // Triangles within 0.1 of the edge may mix both colours. Elsewhere two corners of the
        // right colour are enough: two white ones and a black one give 0.667, one white one 0.333.
        if (middle.x < 0.4f) {
            EXPECT_GT(bright, 0.6f) << middle.x;
        } else if (middle.x > 0.6f) {
            EXPECT_LT(bright, 0.4f) << middle.x;
        }
    }
}
/// A closed box; `bone` moves it, if there is one.
void AddBox(MeshData& mesh, glm::vec3 low, glm::vec3 high, int bone = -1) {
    // Indices count from here, so boxes can be added one after another to the same mesh; they
    // share no vertices.
    const auto first = uint32_t(mesh.positions.size());
    for (int i = 0; i < 8; ++i) {
        // The bits of i choose the corner: 1 for x, 2 for y, 4 for z. Corner 5 is thus high in x
        // and z and low in y.
        mesh.positions.push_back({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z});
        // Weights are added for each vertex or not at all, so all boxes of one mesh must have a
        // bone or none.
        if (bone >= 0) mesh.boneWeights.push_back({{uint16_t(bone)}, {1}});
    }
    for (uint32_t i :
         {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4, 2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5})
        mesh.indices.push_back(first + i);
}
/// Optimizes it and calls `use(level, indices)` for each coarser level.
template <class F>
void EachLevel(MeshData& mesh, F&& use) {
    // Everything goes into a single part and the bounds are taken from the positions, so the mesh
    // must be complete, and not empty, before the call.
    mesh.subMeshes = {{0, uint32_t(mesh.indices.size()), ""}};
    mesh.boundsMin = mesh.boundsMax = mesh.positions[0];
    for (auto& p : mesh.positions)
        mesh.boundsMin = glm::min(mesh.boundsMin, p), mesh.boundsMax = glm::max(mesh.boundsMax, p);
    OptimizeMesh(mesh);
    // A failure leaves only this helper, not the test that called it; `use` is then never called.
    ASSERT_GE(mesh.levels.size(), 2u);
    for (auto& level : mesh.levels) {
        auto& part = level.parts.at(0);
        // firstIndex also counts the full level, which levelIndices doesn't hold: with 600 full
        // indices, a part that starts at 720 begins at 120 here.
        auto from = mesh.levelIndices.begin() + long(part.firstIndex - mesh.indices.size());
        use(level, std::vector<uint32_t>(from, from + part.indexCount));
    }
}
float SurfaceOf(const MeshData& mesh, const std::vector<uint32_t>& indices) {
    float sum = 0;
    for (size_t i = 0; i < indices.size(); i += 3) {
        glm::vec3 a = mesh.positions[indices[i]];
        // The cross product of two edges is twice the area of the triangle.
        sum += glm::length(glm::cross(mesh.positions[indices[i + 1]] - a, mesh.positions[indices[i + 2]] - a)) / 2;
    }
    return sum;
}

TEST(OptimizeMesh, CoarserLevelsKeepThinPolesAndMeadows) {
    MeshData lamp;  // three metres high, its pole is narrower than any error that is asked for
    for (int i = 0; i < 60; ++i) AddBox(lamp, {-0.02f, i * 0.05f, -0.02f}, {0.02f, i * 0.05f + 0.05f, 0.02f});
    EachLevel(lamp, [&](const MeshLevel& level, const std::vector<uint32_t>& indices) {
        if (level.error > 0.3f) return;
        // The start values are the wrong way round on purpose: a level without triangles leaves 0
        // - 3 and fails.
        float top = 0, foot = 3;
        for (uint32_t i : indices) top = std::max(top, lamp.positions[i].y), foot = std::min(foot, lamp.positions[i].y);
        EXPECT_GT(top - foot, 2.8f - 2 * level.error) << level.error;
    });
    MeshData meadow;
    for (int i = 0; i < 100; ++i) {
        glm::vec3 at(i % 10, 0, i / 10);
        AddBox(meadow, at, at + glm::vec3(0.1f));
    }
    EachLevel(meadow, [&](const MeshLevel& level, const std::vector<uint32_t>& indices) {
        // A hundred boxes with six sides of 0.01 each make 6. Dropping the tiny boxes one by one
        // would soon leave nothing, though each is a small error by itself.
        EXPECT_GT(SurfaceOf(meadow, indices), 1) << "of six square metres, at " << level.error;
    });
}

/// The edges of its two sides cross, so that not each vertex has a neighbour on its own side.
TEST(OptimizeMesh, BothSidesOfALeafKeepTheirOwnLight) {
    // `back` is both the number of vertices on one side, 25 * 25 = 625, and the offset from a
    // front vertex to its twin behind.
    constexpr uint32_t side = 24, row = side + 1, back = row * row;
    MeshData leaf;
    for (float face : {1.0f, -1.0f})
        for (uint32_t i = 0; i < back; ++i) {
            // The small bumps don't depend on the face, so twins share a place exactly and differ
            // only in their normals.
            leaf.positions.push_back(
                {float(i % row) / side, float(i / row) / side, float((i % row * 7 + i / row * 3) % 5) * 0.005f});
            leaf.normals.push_back({0, 0, face});
        }
    for (uint32_t i = 0; i < side * side; ++i) {
        // The front is cut along b and c, the back along a and d and wound the other way round.
        // The two sides therefore have different edges over the same places.
        const uint32_t a = i / side * row + i % side, b = a + 1, c = a + row, d = c + 1;
        leaf.indices.insert(leaf.indices.end(), {a, b, c, b, d, c});
        leaf.indices.insert(leaf.indices.end(), {back + a, back + d, back + b, back + a, back + c, back + d});
    }
    EachLevel(leaf, [&](const MeshLevel& level, const std::vector<uint32_t>& indices) {
        size_t turned = 0;
        for (size_t i = 0; i < indices.size(); i += 3) {
            const glm::vec3 a = leaf.positions[indices[i]], b = leaf.positions[indices[i + 1]],
                            c = leaf.positions[indices[i + 2]];
            // A triangle that faces away from the normal of its first corner has taken a vertex of
            // the other side. One in fifty is let through: of 600 triangles, 12.
            turned += glm::dot(glm::cross(b - a, c - a), leaf.normals[indices[i]]) < 0;
        }
        EXPECT_LT(turned, 1 + indices.size() / 3 / 50) << "lit from behind, at " << level.error;
    });
}

TEST(OptimizeMesh, CoarserLevelsDoNotJoinWhatMovesApart) {
    MeshData feet;
    // The two columns touch at x = 0, where vertices of both bones share the same places. Joining
    // by place alone would tie the feet together there.
    for (int i = 0; i < 40; ++i)
        for (int side : {0, 1}) AddBox(feet, {side - 1.0f, i * 0.1f, 0}, {side, i * 0.1f + 0.1f, 1}, side);
    feet.bindPoses.resize(2), feet.boneNames = {"left", "right"};
    EachLevel(feet, [&](const MeshLevel&, const std::vector<uint32_t>& indices) {
        for (size_t i = 0; i < indices.size(); i += 3)
            for (size_t k : {1, 2})
                EXPECT_EQ(feet.boneWeights[indices[i]].bone[0], feet.boneWeights[indices[i + k]].bone[0]);
    });
}
}  // namespace
}  // namespace engine
