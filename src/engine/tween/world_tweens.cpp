/*
 * Steps tweens from the world's stages and makes ready ones for transforms and rects. Each maker
 * pairs a reader and a writer with an alive test, all holding a Ref to the component, and the
 * tween then runs in the stage that its timing selects. The descriptions at the end give enum
 * values their names.
 */
#include "engine/tween/world_tweens.h"

#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// The stage functions keep `this` and `world`, so both must be there whenever a stage runs. The
// first Update uses the default timing, Normal.
WorldTweens::WorldTweens(World& world) {
    world.At(
        Stage::Clips, [this, &world] { Update(world.clock.delta, world.clock.realDelta); }, 10);
    world.At(
        Stage::AfterFrame, [this, &world] { Update(world.clock.delta, world.clock.realDelta, UpdateTiming::Late); },
        -10);
    // Both deltas are the same here, so `unscaled` makes no difference to Fixed tweens.
    world.At(
        Stage::Physics, [this, &world] { Update(world.clock.fixedDelta, world.clock.fixedDelta, UpdateTiming::Fixed); },
        -10);
}

/// Reads and writes one value of a component; the tween ends with it.
template <class V, class T, class Get, class Set>
static Tween TweenOf(WorldTweens& tweens, T& component, V to, float seconds, Get get, Set set) {
    // A Ref rather than a plain reference, because the tween can outlast the component; the alive
    // test comes before each `*ref`.
    Ref<T> ref = &component;
    return tweens.To<V>([ref, get] { return get(*ref); }, [ref, set](const V& value) { set(*ref, value); }, to, seconds)
        .SetAlive([ref] { return bool(ref); });
}

Tween WorldTweens::MoveLocal(Transform& place, vec3 to, float seconds) {
    return TweenOf(
        *this, place, to, seconds, [](Transform& t) { return t.LocalPosition(); },
        [](Transform& t, vec3 v) { t.SetLocalPosition(v); });
}
Tween WorldTweens::Move(Transform& place, vec3 to, float seconds) {
    return TweenOf(
        *this, place, to, seconds, [](Transform& t) { return t.Position(); },
        [](Transform& t, vec3 v) { t.SetPosition(v); });
}
Tween WorldTweens::Scale(Transform& place, vec3 to, float seconds) {
    return TweenOf(
        *this, place, to, seconds, [](Transform& t) { return t.LocalScale(); },
        [](Transform& t, vec3 v) { t.SetLocalScale(v); });
}
Tween WorldTweens::Resize(RectTransform& rect, vec2 sizeDelta, float seconds) {
    return TweenOf(
        *this, rect, sizeDelta, seconds, [](RectTransform& r) { return r.SizeDelta(); },
        [](RectTransform& r, vec2 v) { r.SetSizeDelta(v); });
}
// The end is given as degrees and a mode, not as a value To could take, so this goes through
// Rotate and sets its own alive test.
Tween WorldTweens::TurnLocal(Transform& place, vec3 degrees, float seconds, RotateMode mode) {
    Ref<Transform> ref = &place;
    return Rotate([ref] { return ref->LocalRotation(); }, [ref](const quat& turn) { ref->SetLocalRotation(turn); },
                  degrees, seconds, mode)
        .SetAlive([ref] { return bool(ref); });
}
// Each shake ends at the position it read when it began, so let one end before another begins on
// the same transform.
Tween WorldTweens::ShakeLocal(Transform& place, float seconds, vec3 strength, int vibrato, float randomness,
                              bool snapping, bool fadeOut) {
    Ref<Transform> ref = &place;
    return Shake([ref] { return ref->LocalPosition(); }, [ref](const vec3& v) { ref->SetLocalPosition(v); }, seconds,
                 strength, vibrato, randomness, snapping, fadeOut)
        .SetAlive([ref] { return bool(ref); });
}

// A name's place in the list is its value, so the order must match the enum: index 5 gives InQuad.
// A name put in the middle shifts all after it.
DESCRIBE(Ease) {
    const char* names[] = {
        "Default",    "Linear",       "InSine",     "OutSine",   "InOutSine", "InQuad",     "OutQuad",   "InOutQuad",
        "InCubic",    "OutCubic",     "InOutCubic", "InQuart",   "OutQuart",  "InOutQuart", "InQuint",   "OutQuint",
        "InOutQuint", "InExpo",       "OutExpo",    "InOutExpo", "InCirc",    "OutCirc",    "InOutCirc", "InElastic",
        "OutElastic", "InOutElastic", "InBack",     "OutBack",   "InOutBack", "InBounce",   "OutBounce", "InOutBounce"};
    for (int i = 0; i < int(std::size(names)); ++i) type.Value(names[i], Ease(i));
}
// Paired one by one, so the order is free here, unlike for Ease; a new timing needs its own line.
DESCRIBE(UpdateTiming) {
    type.Value("Normal", UpdateTiming::Normal);
    type.Value("Late", UpdateTiming::Late);
    type.Value("Fixed", UpdateTiming::Fixed);
}
DESCRIBE(RotateMode) {
    type.Value("Fast", RotateMode::Fast);
    type.Value("FastBeyond360", RotateMode::FastBeyond360);
    type.Value("WorldAxisAdd", RotateMode::WorldAxisAdd);
    type.Value("LocalAxisAdd", RotateMode::LocalAxisAdd);
}
}  // namespace engine
