#include "camera/movement/move_util.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "core/game_const.h"
#include "engine/physics/collider.h"
#include "entities/entity_test.h"

namespace ZQ::Entites {

using engine::vec3;
using Utility::MoveUtil;

/// A wolf at the origin that looks at a wall, 2 m high and with its face at z = 5.
class MoveUtils : public testing::Test {
protected:
    MoveUtils() {
        wolf = test.Make<CombatEntity>("{ id = 1 }");
        wall = Box({0, 1, 5.5f}, {20, 2, 1}, Const::LayerDefine::LAYER_DYNAMIC_WALL);
    }
    engine::SceneObject* Box(vec3 at, vec3 size, int layer, float tilt = 0) {
        engine::SceneObject* object = test.game.world.NewObject("Box");
        object->SetLayer(layer);
        object->GetTransform().SetPosition(at);
        object->GetTransform().SetRotation(engine::AngleAxis(tilt, {1, 0, 0}));
        object->AddComponent<engine::BoxCollider>()->SetSize(size);
        return object;
    }
    void Stand(vec3 at) { wolf->positionAgent->GetTransform().SetPosition(at); }
    EntityTest test;
    CombatEntity* wolf;
    engine::SceneObject* wall;
    static constexpr uint32_t walls = 1u << Const::LayerDefine::LAYER_DYNAMIC_WALL;
};

TEST_F(MoveUtils, StepsEndShortOfAWallThenLeadAlongIt) {
    vec3 direction(0, 0, 1);
    float distance = 3;
    EXPECT_TRUE(MoveUtil::CheckCanMoveTo(wolf, 3, direction, distance, walls));
    EXPECT_EQ(distance, 3) << "free";

    Stand({0, 0, 2});  // 2.4 m from the ball of 0.6 m to the wall
    EXPECT_TRUE(MoveUtil::CheckCanMoveTo(wolf, 3, direction, distance, walls));
    EXPECT_NEAR(distance, 2.38f, 0.01f);
    EXPECT_EQ(direction, vec3(0, 0, 1));

    Stand({0, 0, 4.38f});  // 2 cm: aslant it slides, straight on it stays
    direction = vec3(0.6f, 0, 0.8f), distance = 1;
    EXPECT_TRUE(MoveUtil::CheckCanMoveTo(wolf, 1, direction, distance, walls));
    EXPECT_NEAR(distance, 0.6f, 0.01f);
    EXPECT_NEAR(direction.x, 1, 1e-3f);
    direction = vec3(0, 0, 1), distance = 1;
    EXPECT_FALSE(MoveUtil::CheckCanMoveTo(wolf, 1, direction, distance, walls));

    EXPECT_FALSE(MoveUtil::CheckCanMoveTo(nullptr, 1, direction, distance));
}

TEST_F(MoveUtils, DashesStopAtWallsAndClimbWhatIsFlatter) {
    vec3 direction(0, 0, 1);
    float distance = 9;
    EXPECT_FALSE(MoveUtil::CheckCanSkillMoveTo(wolf, {0, 0, 0}, distance, direction));
    EXPECT_NEAR(distance, 4.38f, 0.01f);
    distance = 9;
    EXPECT_FALSE(MoveUtil::CheckCanSkillMoveTo(wolf, {0, 0, 4.39f}, distance, direction));
    EXPECT_EQ(distance, 0);
    wall->SetActive(false);
    Box({0, 0, 6}, {8, 0.2f, 8}, Const::LayerDefine::LAYER_DYNAMIC_WALL, -30);
    distance = 9;
    EXPECT_TRUE(MoveUtil::CheckCanSkillMoveTo(wolf, {0, 0, 0}, distance, direction));
    EXPECT_NEAR(direction.y, 0.5f, 0.01f);
    EXPECT_LT(distance, 6);
    EXPECT_FALSE(MoveUtil::CheckCanSkillMoveTo(nullptr, {0, 0, 0}, distance, direction));
}

TEST_F(MoveUtils, DirectionsAreSteepFromSixtyDegreesOn) {
    struct Case {
        vec3 direction;
        bool walkable;
    } cases[] = {{{0, 0, 1}, true},   {{0, 1, 1}, true},  {{0, 2, 1}, false},
                 {{0, -2, 1}, false}, {{0, 1, 0}, false}, {{0, -1, 0}, false}};
    for (auto& one : cases)
        EXPECT_EQ(MoveUtil::CheckDirSlope(one.direction), one.walkable) << one.direction.y << " " << one.direction.z;
}

TEST_F(MoveUtils, GroundIsFoundBelow) {
    engine::RaycastHit hit;
    EXPECT_FALSE(MoveUtil::CheckDownRayCast(wolf, {0, 3, 0}, hit, 5));
    Box({0, -0.5f, 0}, {4, 1, 4}, Const::LayerDefine::LAYER_GROUND);
    EXPECT_TRUE(MoveUtil::CheckDownRayCast(wolf, {0, 3, 0}, hit, 5));
    EXPECT_NEAR(hit.point.y, 0, 0.01f);
    EXPECT_TRUE(MoveUtil::DoubleDownRayCast(wolf, {0, 1, 0}, hit, 5, false));
    EXPECT_FALSE(MoveUtil::CheckDownRayCast(nullptr, {0, 3, 0}, hit, 5));
}
}  // namespace ZQ::Entites
