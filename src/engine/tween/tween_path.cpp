/*
 * Builds a path tween from the component's settings. Play kills the tween before, works out the
 * time and passes on functions that hold a Ref to this component; the tween's steps then move the
 * object and, through Face, turn it. `localMove` chooses local or world space for both.
 */
#include "engine/tween/tween_path.h"

#include <glm/geometric.hpp>
#include <utility>

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"

namespace engine {

void TweenPath::WhenStarted() {
    if (autoPlay) Play();
}
void TweenPath::Play() {
    Stop();
    if (wayPoints.empty()) return;
    Ref<TweenPath> me = this;
    Transform& place = GetTransform();
    float seconds = duration;
    // Here `duration` is a speed: from (0, 0, 0) through (3, 0, 0) and (3, 4, 0) is 7 m, which
    // takes 3.5 s at 2 m/s. A speed of 0 or less gives 0 s instead of a division by zero.
    if (speedBased) {
        vec3 last = localMove ? place.LocalPosition() : place.Position();
        float length = 0;
        for (vec3 point : wayPoints) length += glm::distance(std::exchange(last, point), point);
        seconds = duration > 0 ? length / duration : 0;
    }
    PathOptions options{.type = pathType, .resolution = pathResolution, .closed = closePath, .look = orientation};
    options.lookAhead = lookAhead, options.lookAt = lookAtPos;
    options.turn = [me](const vec3& direction) { me->Face(direction); };
    auto where = [me] { return me->localMove ? me->GetTransform().LocalPosition() : me->GetTransform().Position(); };
    auto move = [me](const vec3& at) {
        me->localMove ? me->GetTransform().SetLocalPosition(at) : me->GetTransform().SetPosition(at);
    };
    tween_ = GetWorld().Get<WorldTweens>().Path(where, move, wayPoints, seconds, options);
    // The functions above use `me` unchecked and rely on this test.
    tween_.SetAlive([me] { return bool(me); }).SetEase(ease).SetDelay(delay).SetLoops(loops, loopType);
    tween_.SetUpdate(updateType).SetAutoKill(autoKill);
}
void TweenPath::Face(vec3 direction) {
    if (pathMode == 2) direction.y = 0;
    // Flattening a straight climb leaves no direction to face, so the last rotation stays.
    if (glm::dot(direction, direction) == 0) return;
    Transform& place = GetTransform();
    quat turn = LookRotation(direction);
    if (lockRotation) {
        vec3 before = localMove ? place.LocalEuler() : place.Euler(), angles = ToEuler(turn);
        // With 5, which is 1 + 4, x and z stay and only y follows the path.
        for (int axis = 0; axis < 3; ++axis)
            if (lockRotation >> axis & 1) angles[axis] = before[axis];
        turn = FromEuler(angles);
    }
    localMove ? place.SetLocalRotation(turn) : place.SetRotation(turn);
}

DESCRIBE(TweenPath) {
    using T = TweenPath;
    type.Base<Component>();
    type.Summary("Carries its object along points that designers place.");
    type.Fields<&T::autoPlay, &T::autoKill, &T::speedBased, &T::duration, &T::delay, &T::ease, &T::loops, &T::loopType,
                &T::id, &T::updateType, &T::pathType, &T::pathResolution, &T::closePath, &T::localMove, &T::pathMode,
                &T::lockRotation, &T::orientation, &T::lookAhead, &T::lookAtPos, &T::wayPoints>();
    type.Methods<&T::Play, &T::Stop>();
}
}  // namespace engine
