#include "diagnostics/small_trials.h"

#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

/// Rises from 0 to `length` and falls back, again and again; also for a length below 0.
static float PingPong(double way, float length) {
    if (length == 0) return 0;
    double whole = std::fmod(way, 2.0 * std::abs(double(length)));
    if (whole < 0) whole += 2.0 * std::abs(double(length));
    return std::copysign(float(std::abs(double(length)) - std::abs(whole - std::abs(double(length)))), length);
}

void StickObjectTest::WhenStarted() {
    cached = &GetTransform();
    originP = cached->LocalPosition();
    originR = cached->LocalRotation();
    rotationQ = engine::FromEuler(rotation);
}
void StickObjectTest::EachFixedStep(float) {
    count = (count + 1) % 100;
    if (count % 2 == 0 || !cached) return;
    const double time = GetWorld().clock.time;
    engine::vec3 moved = originP;
    for (int axis = 0; axis < 3; ++axis) moved[axis] += PingPong(double(OffsetSt) * time, offset[axis]);
    cached->SetLocalPosition(moved);
    const float turn = float(std::sin(time * double(RotateSt)));
    const engine::quat target = originR * (turn >= 0 ? rotationQ : glm::conjugate(rotationQ));
    cached->SetLocalRotation(engine::Slerp(originR, target, std::abs(turn)));
}

void Test::WhenStarted() {
    if (auto* skin = Owner().GetComponentBelow<engine::SkinnedMeshRenderer>()) Count = int(skin->bones.size());
}

DESCRIBE(StickObjectTest) {
    type.Base<engine::Component>();
    type.Fields<&StickObjectTest::offset, &StickObjectTest::rotation, &StickObjectTest::OffsetSt,
                &StickObjectTest::RotateSt>();
}
DESCRIBE(Test) {
    type.Base<engine::Component>();
    type.States<&Test::Count>();
}
