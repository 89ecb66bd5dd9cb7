#pragma once
#include <string>

#include "engine/scene/scene_object.h"

/// The counter in the corner of the screen: frames per second, memory, and the device's data.
/// Shown while it is enabled. Its colour tells whether the game runs well, below the warning level or below the
/// critical one.
namespace ZQ::Core {

class FrameCounter final : public engine::Component {
public:
    int warningLevel = 50, criticalLevel = 20;  // frames per second
    bool showDevice = false;

    enum class Level { Good, Warning, Critical };
    Level State() const;
    int FramesPerSecond() const { return int(rate_ + 0.5f); }
    /// The lines on the screen, renewed twice a second.
    const std::string& Text() const { return text_; }

    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    void Renew();
    engine::Ref<engine::SceneObject> label_;
    float rate_ = 0, since_ = 0;
    int frames_ = 0;
    std::string text_;
};
}  // namespace ZQ::Core
