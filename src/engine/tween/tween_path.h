#pragma once
#include <string>

#include "engine/base/maths.h"
#include "engine/scene/component.h"
#include "engine/tween/tween.h"

/// Carries its object along points that designers place: birds over a square, a boat on its round.
///     {"type": "TweenPath", "duration": 12, "loops": -1, "closePath": true, "orientation": 1,
///      "wayPoints": [[0, 4, 0], [8, 5, 3], [2, 6, 9]]}
/// Main thread.
namespace engine {

struct TweenPathSettings {
    bool autoPlay = true;     // when it starts
    bool autoKill = true;     // at its end; else it can be played again backwards
    bool speedBased = false;  // `duration` is metres a second
    float duration = 1, delay = 0;
    Ease ease = Ease::Linear;
    int loops = 1;  // -1: for ever
    LoopType loopType = LoopType::Restart;
    std::string id;
    UpdateTiming updateType = UpdateTiming::Normal;
    PathType pathType = PathType::CatmullRom;
    int pathResolution = 10;
    bool closePath = false, localMove = false;
    int pathMode = 1;      // 1: it turns freely; 2: only round its vertical axis
    int lockRotation = 0;  // angles that stay: 1 x, 2 y, 4 z, or a sum of these
    PathLook orientation = PathLook::None;
    float lookAhead = 0.01f;  // part of the path
    vec3 lookAtPos{0};
    std::vector<vec3> wayPoints;
};

class TweenPath : public Component, public TweenPathSettings {
public:
    /// From where it is, through all points; a path that plays already ends there.
    void Play();
    void Stop() { tween_.Kill(); }
    const Tween& Running() const { return tween_; }

    void WhenStarted() override;
    void WhenEnded() override { Stop(); }

private:
    void Face(vec3 direction);
    Tween tween_;
};
}  // namespace engine
