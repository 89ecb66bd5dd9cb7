#include <cstring>
#include <glm/geometric.hpp>

#include "camera/movement/move_util.h"
#include "engine/base/files.h"
#include "engine/physics/character_controller.h"
#include "engine/physics/collider.h"
#include "entities/entity_test.h"

namespace ZQ::Entites {

using engine::vec3;

/// The valley of the sample game, whose cliffs have a ramp of 55 degrees and one of 65.
TEST(Ramps, OneCanBeWalkedAndOneIsAWall) {
    EntityTest test;
    constexpr int side = 257;
    std::string bytes = engine::ReadFile("content/level/valley/valley.heights").value_or("");
    ASSERT_EQ(bytes.size(), 16 + size_t(side * side) * 4);
    auto* grid = new engine::HeightGrid;
    grid->columns = grid->rows = side, grid->cell = 1;
    grid->heights.resize(size_t(side * side));
    std::memcpy(grid->heights.data(), bytes.data() + 16, bytes.size() - 16);
    auto* ground = test.game.world.NewObject("Ground");
    ground->SetLayer(10);
    ground->AddComponent<engine::GroundCollider>()->SetGrid(grid);
    auto* wolf = test.Make<CombatEntity>("{ id = 1 }");
    auto* body = wolf->positionAgent->AddComponent<engine::CharacterController>();
    body->SetRadius(0.35f), body->SetHeight(1.8f), body->SetCenter({0, 0.9f, 0});
    body->layers = uint32_t(wolf->GetMoveColliderLayer());
    engine::Transform& place = wolf->positionAgent->GetTransform();
    for (auto [x, top] : {std::pair(148.0f, true), {160.0f, false}}) {
        place.SetPosition({x, grid->At(x, 179), 179});
        for (int i = 0; i < 60; ++i) {
            vec3 direction(0, 0, 1), from = place.Position();
            float distance = 0.2f;
            if (!Utility::MoveUtil::CheckCanMoveTo(wolf, 0.2f, direction, distance)) continue;
            if (!Utility::MoveUtil::CheckSlope(wolf, direction)) continue;
            vec3 target = from + engine::Normalized(direction) * distance;
            target.y = grid->At(target.x, target.z);
            body->Move(target - from);
        }
        EXPECT_EQ(place.Position().y > 8, top) << x << ": " << place.Position().y << " at z " << place.Position().z;
    }
}
}  // namespace ZQ::Entites
