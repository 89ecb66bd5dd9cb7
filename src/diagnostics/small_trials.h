#pragma once
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// Two components to try things out with, placed on objects by hand. Threads: main thread.

/// Lets its object bob and rock round the place where it started.
class StickObjectTest final : public engine::Component {
public:
    engine::Ref<engine::Transform> cached;  // what is moved: its own
    engine::vec3 originP{0};
    engine::quat originR{0, 0, 0, 0};
    engine::vec3 offset{1};           // how far, in metres; 0: not along this axis
    engine::vec3 rotation{0, 0, 10};  // degrees to either side
    engine::quat rotationQ{0, 0, 0, 0};
    float OffsetSt = 0.1f;  // metres a second
    float RotateSt = 1;     // radians a second
    int count = 0;          // of the steps, 0 to 99: every second one moves it

    void WhenStarted() override;
    void EachFixedStep(float seconds) override;
};

/// Tells how many bones the first skinned mesh on it or below it has.
class Test final : public engine::Component {
public:
    int Count = 0;
    void WhenStarted() override;
};
