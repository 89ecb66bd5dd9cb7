#pragma once
#include "engine/base/curve.h"
#include "engine/scene/component.h"

/// Small components that authors place on objects.
/// Threads: main thread.
namespace ZQ::Utility {

/// Switches its object off when the game runs: for what only helps while a scene is made.
class DisableInPlayMode : public engine::Component {
public:
    void WhenCreated() override;
};

/// Keeps a curve for who asks for it.
class AnimationData : public engine::Component {
public:
    engine::Curve curve;
};

}  // namespace ZQ::Utility
