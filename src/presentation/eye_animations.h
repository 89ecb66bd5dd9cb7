#pragma once
#include "engine/animation/clip_player.h"

/// Eyes that live: blinks and looks aside after random waits. They come with the models, which list the clips.
namespace ZQ::FwGame {

/// Plays one of the clips of its object's player; the last one of the list never twice running.
class EyeBlink final : public engine::Component {
public:
    engine::Ref<engine::ClipPlayer> anim;
    std::vector<std::string> clips;
    float minDuration = 3, maxDuration = 5;
    int32_t lastClip = -1;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    engine::Routine Blink();
    engine::Ptr<engine::RoutineRun> run_;
};

/// Plays one of its clips on every eyeball below it at once.
class EyeballMove final : public engine::Component {
public:
    std::vector<engine::Ref<engine::ClipPlayer>> anims;
    std::vector<engine::Ref<engine::ClipAsset>> clips;
    float minDuration = 3, maxDuration = 4;
    bool initialized = false;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    engine::Routine Move();
    engine::Ptr<engine::RoutineRun> run_;
};
}  // namespace ZQ::FwGame
