#pragma once
#include "engine/scene/transform.h"
#include "engine/tween/tween.h"

/// The tweens that the frame steps, with the ones for transforms ready-made. They move by game time: normal ones before
/// the per-frame calls, late ones after the late calls, fixed ones with each fixed step.
/// The ready-made ones end when their transform does.
/// Example: world.Get<WorldTweens>().MoveLocal(door->GetTransform(), {0, 2, 0}, 0.5f).SetEase(Ease::OutBack);
namespace engine {

class World;

class WorldTweens : public TweenManager {
public:
    explicit WorldTweens(World& world);

    Tween MoveLocal(Transform& place, vec3 to, float seconds);
    Tween Move(Transform& place, vec3 to, float seconds);  // in the world
    Tween TurnLocal(Transform& place, vec3 degrees, float seconds, RotateMode mode = RotateMode::Fast);
    Tween Scale(Transform& place, vec3 to, float seconds);
    Tween Resize(RectTransform& rect, vec2 sizeDelta, float seconds);
    /// Of the local position; see TweenManager::Shake.
    Tween ShakeLocal(Transform& place, float seconds, vec3 strength, int vibrato = 10, float randomness = 90,
                     bool snapping = false, bool fadeOut = true);
};
}  // namespace engine
