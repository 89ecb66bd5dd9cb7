#pragma once
#include <string>
#include <vector>

#include "engine/scene/component.h"

/// Calls a method of an object's component after a while, in place of the scripts that a trial scene doesn't have.
///     {"type": "TrialCall", "target": "/Number", "method": "StartPlay", "arguments": ["0", "128", "0", "1.6", "0", "1", "0"],
///      "after": 0.5, "every": 1.5}
class TrialCall final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> target;
    std::string method;
    /// Numbers, "true", "false", "object" for the object below, or texts.
    std::vector<std::string> arguments;
    engine::Ref<engine::SceneObject> object;
    float after = 0, every = 0;  // seconds; every 0: once

    void WhenCreated() override { left_ = after; }
    void EachFrame(float seconds) override;

private:
    float left_ = 0;
};
