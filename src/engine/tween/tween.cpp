/*
 * Implements the handles, the kinds of tween and the manager that steps them. A factory method of
 * the manager moves the caller's getter and setter into a core, puts it on the list and returns a
 * handle that shares it. `Update` then steps the cores of the given timing; these read their start
 * in `Begin` and write through `Show`. Dead tweens leave the list after a step, but a handle can
 * still keep their memory. A tween put into a sequence becomes `owned`: the manager passes it over
 * and drops it, and the sequence holds it from then on.
 */
#include "engine/tween/tween.h"

#include <algorithm>
#include <cmath>
#include <glm/ext/quaternion_trigonometric.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/log.h"
#include "engine/base/maths.h"
#include "engine/base/random.h"
#include "engine/script/script_ref.h"
#include "engine/tween/detail/tween_core.h"

namespace engine {
namespace {
using detail::kShortestPass;
using detail::SequenceCore;
using detail::TweenCore;

// Caps the swings of one shake, so that a long duration or a high vibrato can't ask for unbounded
// memory.
constexpr int kMostPoints = 100000;

// An empty function gives a null pointer, so setting one takes away the earlier callback.
TweenCore::Callback SharedCall(std::function<void()> call) {
    return call ? std::make_shared<const std::function<void()>>(std::move(call)) : nullptr;
}

/// A turn that can be taken in part and several times over.
struct PartialTurn {
    glm::vec3 axis{0, 0, 1};
    float angle = 0;
    PartialTurn() = default;
    explicit PartialTurn(glm::quat turn) {
        float sine = glm::length(glm::vec3(turn.x, turn.y, turn.z));
        // Without a turn there is no axis, and the division below would be by zero. The default
        // axis with angle 0 then yields no rotation.
        if (sine < 1e-7f) return;
        axis = glm::vec3(turn.x, turn.y, turn.z) / sine;
        // The vector part's length is the sine of half the angle and w its cosine. For a quarter
        // turn both are 0.707: atan2 gives 45 degrees, doubled 90.
        angle = 2 * std::atan2(sine, turn.w);
    }
    glm::quat At(float part) const { return glm::angleAxis(angle * part, axis); }
};

/// Nearly 360 counts as 0, so that a full turn from there is one.
glm::vec3 DegreesOfTurn(const glm::quat& turn) {
    // From 359.995 a turn to 360 would cover only 0.005 degrees; taken as -0.005 it goes all the
    // way round.
    glm::vec3 degrees = ToEuler(turn);
    for (int i = 0; i < 3; ++i)
        if (degrees[i] > 359.99f) degrees[i] -= 360;
    return degrees;
}

// Goes in a straight line from `start` to `end`. The other kinds inherit its functions and their
// release, and replace the reading of the start, the writing, or both.
template <class T>
struct ValueTween : TweenCore {
    std::function<T()> get;
    std::function<void(const T&)> set;
    T start{}, end{};

    void Begin() override { start = get(); }
    void Show(float part, int64_t passes) override {
        // Whole passes are added to the part, so each one goes on from where the last ended: from
        // 0 to 10, part 0.25 after 2 passes gives 22.5. At exactly 1 the end itself is written,
        // free of rounding.
        part += float(passes);
        set(part == 1 ? end : start + (end - start) * part);
    }
    // The functions move into locals and are destroyed at the closing brace, when the members no
    // longer hold them. Destroying what they captured may run the caller's code, which could come
    // back to this tween.
    void Release() override {
        auto oldGet = std::move(get);
        auto oldSet = std::move(set);
    }
};

// Turns around one fixed axis at an even rate, where blending the quaternion's parts would not.
struct TurnTween : ValueTween<glm::quat> {
    PartialTurn turn;

    void Begin() override {
        start = glm::normalize(get());
        // The turn that leads from `start` to `end` when multiplied from the left. A quaternion
        // and its negative are the same orientation, and a negative w means more than half a turn:
        // 270 degrees has w = -0.707, and negated it is 90 degrees the other way. So the shorter
        // way is taken.
        glm::quat by = end * glm::inverse(start);
        // Half a turn keeps the sense that was asked for.
        turn = PartialTurn(by.w < -1e-6f ? -by : by);
    }
    void Show(float part, int64_t passes) override {
        part += float(passes);
        set(part == 1 ? end : glm::normalize(turn.At(part) * start));
    }
};

// Works on angles in degrees instead of a finished orientation, so that turns beyond 360 survive:
// 720 goes round twice. `degrees` is the goal for `FastBeyond360` and an amount to add for the
// other modes.
struct RotateTween : ValueTween<glm::quat> {
    RotateMode mode = RotateMode::FastBeyond360;
    glm::vec3 degrees{0}, from{0};

    void Begin() override {
        start = glm::normalize(get());
        from = DegreesOfTurn(start);
    }
    void Show(float part, int64_t passes) override {
        part += float(passes);
        // The order of the factors decides the axes: an addition on the left turns around the
        // outer axes, one on the right around the object's own, as already turned by `start`.
        if (mode == RotateMode::FastBeyond360)
            set(FromEuler(from + (degrees - from) * part));
        else if (mode == RotateMode::WorldAxisAdd)
            set(glm::normalize(FromEuler(degrees * part) * start));
        else
            set(glm::normalize(start * FromEuler(degrees * part)));
    }
};

// Swings through a prepared list of offsets around the start. The list needs at least two entries,
// or `size() - 2` wraps around; `Shake` puts in three or more. Passes are ignored, so each one
// shakes around the same place.
struct ShakeTween : ValueTween<glm::vec3> {
    std::vector<glm::vec3> swings;  // places away from the start, the first and the last one at it
    bool snapping = false;

    void Show(float part, int64_t) override {
        // With 5 swings, part 0.6 gives 2.4: between swings 2 and 3, at 0.4 of the way. At part 1
        // the index is held at 3 and t becomes 1, which is the last swing.
        float at = std::clamp(part, 0.0f, 1.0f) * float(swings.size() - 1);
        size_t i = std::min(size_t(at), swings.size() - 2);
        float t = at - float(i);
        // The smoothing polynomial has no slope at 0 and 1, so the movement comes to rest at each
        // swing before it turns back.
        glm::vec3 away = swings[i] + (swings[i + 1] - swings[i]) * (t * t * (3 - 2 * t));
        // Rounds the offset, not the position: a start at 0.3 moves to 1.3 or -0.7.
        if (snapping) away = glm::round(away);
        set(start + away);
    }
};

// Moves along a path at a pace measured in distance, not in points. `Begin` measures the path in
// short pieces, `At` finds the piece for a distance, and `On` computes the place within it.
struct PathTween : ValueTween<glm::vec3> {
    std::vector<glm::vec3> points;
    PathOptions options;
    std::vector<float> lengths;  // from the path's start to the end of each measured piece; the first is 0
    int pieces = 1;              // between two points
    int first = 0;               // 1 when the way to the first of the caller's points was added
    int waypoints = 0;
    int reached = -1;

    void Begin() override {
        start = get();
        // Counted before the start and the closing point are added, so that the callback gets
        // indices of the caller's own points.
        waypoints = int(points.size());
        first = points.empty() || glm::distance(start, points[0]) > 1e-4f;
        if (first) points.insert(points.begin(), start);
        // A lone point is doubled, because `On` reads the point after the given one. Even an empty
        // list thus becomes a path of length 0 at the start.
        if (options.closed || points.size() == 1) points.push_back(points[0]);
        pieces = options.type == PathType::CatmullRom ? std::clamp(options.resolution, 1, 1000) : 1;
        lengths.assign(1, 0);
        glm::vec3 last = points[0];
        // Leaves (points - 1) * pieces + 1 lengths, with point n at index n * pieces; `Show`
        // relies on this to find the waypoints.
        for (size_t i = 0; i + 1 < points.size(); ++i)
            for (int k = 1; k <= pieces; ++k) {
                glm::vec3 next = On(i, float(k) / float(pieces));
                lengths.push_back(lengths.back() + glm::distance(last, next));
                last = next;
            }
    }
    // A place between point i and the next one. The Catmull-Rom curve passes through both, at t 0
    // and 1, and takes its direction there from the neighbours a and d.
    glm::vec3 On(size_t i, float t) const {
        glm::vec3 b = points[i], c = points[i + 1];
        if (options.type == PathType::Linear) return b + (c - b) * t;
        size_t count = points.size();
        // At the ends a neighbour is missing. A closed path repeats its first point at the end, so
        // the neighbours are the last but one and the second; an open path mirrors the point
        // across its end.
        glm::vec3 a = i > 0 ? points[i - 1] : options.closed ? points[count - 2] : 2.0f * b - c;
        glm::vec3 d = i + 2 < count ? points[i + 2] : options.closed ? points[1] : 2.0f * c - b;
        return 0.5f * (2.0f * b + (c - a) * t + (2.0f * a - 5.0f * b + 4.0f * c - d) * t * t +
                       (3.0f * b - a - 3.0f * c + d) * t * t * t);
    }
    glm::vec3 At(float distance) const {
        if (distance >= lengths.back()) return points.back();
        // Finds the first length beyond the distance; the piece ends there. With lengths 0, 2, 5
        // and distance 3 that is index 2, so piece 1, a third of the way along. The clamp catches
        // distances below 0.
        size_t piece = size_t(std::upper_bound(lengths.begin(), lengths.end(), distance) - lengths.begin());
        piece = std::clamp<size_t>(piece, 1, lengths.size() - 1) - 1;
        float length = lengths[piece + 1] - lengths[piece];
        float t = length > 0 ? (distance - lengths[piece]) / length : 0;
        // Back from pieces to points: with 10 pieces between two points, piece 13 at t 0.5 is 0.35
        // of the way from point 1 to point 2.
        return On(piece / size_t(pieces), (float(piece % size_t(pieces)) + t) / float(pieces));
    }
    void Show(float part, int64_t passes) override {
        // A curve that overshoots stops at the path's ends here. `shift` moves the whole path on
        // by its first-to-last distance for each pass counted in.
        float distance = std::clamp(part, 0.0f, 1.0f) * lengths.back();
        glm::vec3 position = At(distance), shift = float(passes) * (points.back() - points[0]);
        set(position + shift);
        Turn(distance, position, shift);
        // The last waypoint at or before this distance, -1 for none. The small tolerance, relative
        // to the whole length, keeps rounding from missing the final one.
        int now = -1;
        while (now + 1 < waypoints &&
               lengths[size_t(now + 1 + first) * size_t(pieces)] <= distance + 1e-5f * lengths.back())
            ++now;
        // Goes one waypoint at a time, so a long step still reports those it jumped over, in
        // order. Backwards from 3 to 1 reports 2, then 1. It stops when a callback kills the
        // tween.
        while (reached != now && !dead) {
            reached += now > reached ? 1 : -1;
            if (!options.onWaypoint || reached < 0) continue;
            try {
                options.onWaypoint(reached);
            } catch (const std::exception& e) {
                LogException(e, "a tween's waypoint callback failed");
            }
        }
    }
    void Turn(float distance, glm::vec3 position, glm::vec3 shift) const {
        if (!options.turn || options.look == PathLook::None) return;
        glm::vec3 direction = options.lookAt - position - shift;
        if (options.look == PathLook::Ahead) {
            float ahead = std::max(options.lookAhead, 1e-4f) * lengths.back();
            // On a path of length 10 looking 1 ahead, distance 9.5 looks from 9 to 10. Without
            // this the two places would meet at the end and leave no direction.
            float from = std::min(distance, lengths.back() - ahead);  // at the end: as on the last stretch
            direction = At(from + ahead) - At(from);
        }
        // Too short a direction can't be normalized; the object then keeps the orientation it has.
        if (glm::length(direction) > 1e-6f) options.turn(glm::normalize(direction));
    }
    // Entering from the end counts all waypoints as passed, so that the way back reports them
    // downwards; otherwise the pass reports them afresh.
    void StartPass(bool fromItsEnd) override { reached = fromItsEnd ? waypoints - 1 : -1; }
    void Release() override {
        ValueTween::Release();
        PathOptions old = std::move(options);
    }
};

// Empties the caller's two functions by moving them out. The duration is never 0, since `Goto`
// divides by it; negative values and NaN also become the shortest pass.
template <class Core, class T>
std::shared_ptr<Core> MakeCore(std::function<T()>& get, std::function<void(const T&)>& set, float duration) {
    auto core = std::make_shared<Core>();
    core->get = std::move(get);
    core->set = std::move(set);
    core->duration = duration > kShortestPass ? duration : kShortestPass;
    return core;
}
}  // namespace

// False for an empty handle and for a dead tween. The setters ask this first, so calling them on
// either does nothing.
Tween::operator bool() const {
    return core_ && !core_->dead;
}

// Drops a curve given as a function. The overload below keeps the number, so an empty function
// there goes back to it.
Tween& Tween::SetEase(Ease ease) {
    if (*this) core_->ease = ease, core_->curve = nullptr;
    return *this;
}
Tween& Tween::SetEase(std::function<float(float)> curve) {
    if (*this) core_->curve = curve ? std::make_shared<const std::function<float(float)>>(std::move(curve)) : nullptr;
    return *this;
}
// Delay, speed and loops are fixed once the tween is part of a sequence, whose length was worked
// out from them in `Put`.
Tween& Tween::SetDelay(float seconds) {
    if (*this && !core_->owned) core_->delay = seconds > 0 ? seconds : 0;
    return *this;
}
Tween& Tween::SetSpeed(float factor) {
    if (*this && !core_->owned) core_->speed = factor > 0 ? factor : 0;
    return *this;
}
Tween& Tween::SetLoops(int passes, LoopType type) {
    // Below 0 means for ever and is stored as -1; 0 counts as one pass.
    if (*this && !core_->owned) core_->loops = passes < 0 ? -1 : std::max(passes, 1), core_->loopType = type;
    return *this;
}
Tween& Tween::SetUpdate(UpdateTiming timing, bool unscaled) {
    if (*this) core_->timing = timing, core_->unscaled = unscaled;
    return *this;
}
Tween& Tween::SetAutoKill(bool on) {
    if (*this) core_->autoKill = on;
    return *this;
}
Tween& Tween::SetTarget(uint64_t id) {
    if (*this) core_->target = id;
    return *this;
}
Tween& Tween::SetAlive(std::function<bool()> alive) {
    if (*this) core_->alive = alive ? std::make_shared<const std::function<bool()>>(std::move(alive)) : nullptr;
    return *this;
}
Tween& Tween::OnStart(std::function<void()> call) {
    if (*this) core_->onStart = SharedCall(std::move(call));
    return *this;
}
Tween& Tween::OnUpdate(std::function<void()> call) {
    if (*this) core_->onUpdate = SharedCall(std::move(call));
    return *this;
}
Tween& Tween::OnStepComplete(std::function<void()> call) {
    if (*this) core_->onStepComplete = SharedCall(std::move(call));
    return *this;
}
Tween& Tween::OnComplete(std::function<void()> call) {
    if (*this) core_->onComplete = SharedCall(std::move(call));
    return *this;
}
Tween& Tween::OnKill(std::function<void()> call) {
    if (*this) core_->onKill = SharedCall(std::move(call));
    return *this;
}

void Tween::Pause() {
    if (*this) core_->playing = false;
}
void Tween::Play() {
    // A tween that has reached its end stays stopped; it takes a change of direction, `Restart` or
    // `Goto` to move it.
    if (*this) core_->playing = !core_->ended;
}
void Tween::PlayForwards() {
    if (!*this) return;
    // Turning round opens up the way already covered, so it is no longer ended. The raised count
    // tells a step under way that its course has changed.
    if (core_->backwards) core_->ended = false, ++core_->orders;
    core_->backwards = false;
    core_->playing = !core_->ended;
}
void Tween::PlayBackwards() {
    if (!*this) return;
    if (!core_->backwards) core_->ended = false, ++core_->orders;
    core_->backwards = true;
    core_->playing = !core_->ended;
}
void Tween::Rewind() {
    if (!*this || core_->owned) return;
    // `Place` writes the value through the caller's function, which may reassign or destroy this
    // very handle; the local copy keeps the core alive.
    auto keep = core_;
    keep->playing = false;
    keep->waited = 0;
    keep->Place(false);
}
void Tween::Restart(bool withDelay) {
    if (!*this || core_->owned) return;
    auto keep = core_;
    Rewind();
    // A wait as long as the delay counts as already served. This must follow `Rewind`, which sets
    // both the wait and `playing` back.
    keep->waited = withDelay ? 0 : keep->delay;
    keep->playing = true;
}
void Tween::Goto(float seconds, bool play) {
    if (!*this || core_->owned) return;
    auto keep = core_;
    double time = seconds > 0 ? seconds : 0;
    keep->waited = keep->delay;
    if (time >= keep->Total() && keep->loops >= 0) return keep->Complete();
    // With a duration of 2, going to 5 gives pass 2 at 1 second. The limit of 1e15 keeps the
    // conversion to an integer in range when an endless tween has a tiny duration.
    double pass = std::floor(time / keep->duration);
    keep->playing = play;
    keep->JumpTo(int64_t(std::min(pass, 1e15)), time - pass * keep->duration);
}
void Tween::Complete() {
    if (auto keep = core_; *this && !keep->owned) keep->Complete();
}
void Tween::Kill(bool complete) {
    // A part of a sequence can be killed but not completed by itself, because the sequence sets
    // its time.
    if (auto keep = core_; keep) keep->Kill(complete && !keep->owned);
}

bool Tween::IsPlaying() const {
    return *this && core_->playing;
}
bool Tween::IsComplete() const {
    // Asks the core, not whether the tween lives, so a handle still gives the answer after the
    // tween is dead.
    return core_ && core_->ended && !core_->backwards;
}
float Tween::Elapsed() const {
    return core_ ? float(core_->Elapsed()) : 0;
}
float Tween::Duration() const {
    return core_ ? float(core_->duration) : 0;
}

// Needs a core that is there and is a `SequenceCore`, as `MakeSequence` creates it; callers test
// `core_` first.
SequenceCore& Sequence::Core() const {
    return static_cast<SequenceCore&>(*core_);
}
// The gate for everything that fills a sequence: null once it has begun, is owned by another or is
// dead. The first two also log a warning.
SequenceCore* Sequence::Open(const char* what) const {
    if (!*this) return nullptr;
    if (!core_->begun && !core_->owned) return &Core();
    Warn("{} came after the sequence started or was put into another one; left out", what);
    return nullptr;
}
Sequence& Sequence::Put(double at, const Tween& tween) {
    SequenceCore* sequence = Open("a tween");
    // A tween belongs to one sequence at most, and a sequence can't contain itself.
    if (!sequence || !tween || tween == *this || tween.core_->owned) return *this;
    TweenCore& part = *tween.core_;
    if (part.loops < 0) {
        Warn("a tween that plays for ever can't be part of a sequence; it plays once");
        part.loops = 1;
    }
    // A speed of 0 would make the division below give an endless length.
    if (part.speed <= 0) part.speed = 1;
    part.owned = true;
    sequence->lastAt = at;
    sequence->items.push_back({at, tween.core_, nullptr});
    // Put at 1 with a delay of 0.5 and two passes of 2 seconds at speed 2, it ends at 1 + 0.5 + 4
    // / 2 = 3.5. An earlier end than the present one leaves the length alone.
    sequence->Lengthen(at + part.delay + part.Total() / part.speed);
    return *this;
}
Sequence& Sequence::Put(double at, std::function<void()> call) {
    SequenceCore* sequence = Open("a callback");
    if (!sequence || !call) return *this;
    // `lastAt` stays as it was, so a `Join` after a callback still starts together with the last
    // tween.
    sequence->items.push_back({at, nullptr, SharedCall(std::move(call))});
    sequence->Lengthen(at);
    return *this;
}
Sequence& Sequence::Append(const Tween& tween) {
    return Put(core_ ? Core().length : 0, tween);
}
Sequence& Sequence::Join(const Tween& tween) {
    return Put(core_ ? Core().lastAt : 0, tween);
}
Sequence& Sequence::Insert(float at, const Tween& tween) {
    return Put(at > 0 ? at : 0, tween);
}
Sequence& Sequence::AppendInterval(float seconds) {
    // Nothing is stored for a pause; the greater length alone moves the next `Append` back.
    if (SequenceCore* sequence = Open("an interval"); sequence && seconds > 0)
        sequence->Lengthen(sequence->length + seconds);
    return *this;
}
Sequence& Sequence::AppendCallback(std::function<void()> call) {
    return Put(core_ ? Core().length : 0, std::move(call));
}

// The kill callbacks are taken away first, so none runs during teardown. Index and copy are needed
// because releasing the caller's functions may add tweens and move the list.
TweenManager::~TweenManager() {
    for (size_t i = 0; i < tweens_.size(); ++i) {
        auto tween = tweens_[i];
        tween->onKill = nullptr;
        tween->Kill(false);
    }
}

Tween TweenManager::Add(std::shared_ptr<TweenCore> core) {
    tweens_.push_back(core);
    return Tween(std::move(core));
}

// `T` is deduced from `end` alone, so plain lambdas fit the other two parameters. Quaternions get
// the turning core instead of the straight line.
template <class T>
Tween TweenManager::To(std::type_identity_t<std::function<T()>> get,
                       std::type_identity_t<std::function<void(const T&)>> set, T end, float duration) {
    using Core = std::conditional_t<std::is_same_v<T, glm::quat>, TurnTween, ValueTween<T>>;
    auto core = MakeCore<Core, T>(get, set, duration);
    core->end = end;
    return Add(core);
}
// The template's body is in this file, so other files can link only against the types instantiated
// here.
template Tween TweenManager::To<float>(std::function<float()>, std::function<void(const float&)>, float, float);
template Tween TweenManager::To<glm::vec2>(std::function<glm::vec2()>, std::function<void(const glm::vec2&)>, glm::vec2,
                                           float);
template Tween TweenManager::To<glm::vec3>(std::function<glm::vec3()>, std::function<void(const glm::vec3&)>, glm::vec3,
                                           float);
template Tween TweenManager::To<glm::vec4>(std::function<glm::vec4()>, std::function<void(const glm::vec4&)>, glm::vec4,
                                           float);
template Tween TweenManager::To<glm::quat>(std::function<glm::quat()>, std::function<void(const glm::quat&)>, glm::quat,
                                           float);

Tween TweenManager::Rotate(std::function<glm::quat()> get, std::function<void(const glm::quat&)> set, glm::vec3 degrees,
                           float duration, RotateMode mode) {
    // `Fast` needs just the final orientation, so it becomes an ordinary quaternion tween that
    // takes the shorter way.
    if (mode == RotateMode::Fast) return To(std::move(get), std::move(set), FromEuler(degrees), duration);
    auto core = MakeCore<RotateTween, glm::quat>(get, set, duration);
    core->degrees = degrees;
    core->mode = mode;
    return Add(core);
}

Tween TweenManager::Path(std::function<glm::vec3()> get, std::function<void(const glm::vec3&)> set,
                         std::vector<glm::vec3> points, float duration, PathOptions options) {
    auto core = MakeCore<PathTween, glm::vec3>(get, set, duration);
    core->points = std::move(points);
    core->options = std::move(options);
    return Add(core);
}

Tween TweenManager::Shake(std::function<glm::vec3()> get, std::function<void(const glm::vec3&)> set, float duration,
                          glm::vec3 strength, int vibrato, float randomness, bool snapping, bool fadeOut) {
    auto core = MakeCore<ShakeTween, glm::vec3>(get, set, duration);
    core->defaultEase = Ease::Linear;
    core->snapping = snapping;
    // `vibrato` is swings per second: 10 over 0.5 seconds gives a count of 5, hence 4 swings
    // between the two resting places. At least one swing remains.
    int count = int(std::clamp(double(vibrato) * core->duration, 2.0, double(kMostPoints)));
    Random& random = TheRandom();
    float angle = random.Float() * 360;
    core->swings.push_back(glm::vec3(0));
    for (int i = 0; i < count - 1; ++i) {
        // Each swing points roughly opposite to the last, off by a random share of `randomness`
        // degrees. With 0 it goes back and forth along one line.
        angle += 180 + (random.Float() * 2 - 1) * randomness;
        float tilt = glm::radians((random.Float() * 2 - 1) * std::min(randomness, 90.0f)), turn = glm::radians(angle);
        // With a count of 5 the swings fade as 1, 0.75, 0.5, 0.25, and the closing zero brings the
        // value back to its start.
        float left = fadeOut ? 1 - float(i) / float(count - 1) : 1;
        core->swings.push_back(
            strength * left *
            glm::vec3(std::cos(turn) * std::cos(tilt), std::sin(turn) * std::cos(tilt), std::sin(tilt)));
    }
    core->swings.push_back(glm::vec3(0));
    return Add(core);
}

Sequence TweenManager::MakeSequence() {
    auto core = std::make_shared<SequenceCore>();
    // Gives the empty sequence the shortest duration instead of 0. The linear default lets the
    // parts run at their own pace.
    core->Lengthen(0);
    core->defaultEase = Ease::Linear;
    Add(core);
    return Sequence(core);
}

void TweenManager::Update(float dt, float unscaledDt, UpdateTiming timing) {
    if (updating_) {
        Warn("a tween's callback steps all tweens; ignored");
        return;
    }
    // Tidies up on every way out, exceptions included. The cores are held in `gone` while the list
    // is being erased, so that destructors that run the caller's code find the list whole.
    struct Guard {
        TweenManager& manager;
        ~Guard() {
            manager.updating_ = false;
            std::vector<std::shared_ptr<TweenCore>> gone;  // freed last: that may run anything
            auto over = [](const auto& tween) { return tween->dead || tween->owned; };
            for (auto& tween : manager.tweens_)
                if (over(tween)) gone.push_back(tween);
            if (!gone.empty()) std::erase_if(manager.tweens_, over);
        }
    } guard{*this};
    updating_ = true;
    // The count is taken beforehand, so tweens added by callbacks wait for the next update. An
    // index survives the list being moved by such an addition; iterators would not.
    for (size_t i = 0, count = tweens_.size(); i < count; ++i) {
        TweenCore& tween = *tweens_[i];
        if (tween.timing == timing && !tween.owned) tween.Step(tween.unscaled ? unscaledDt : dt);
    }
}

int TweenManager::Kill(uint64_t target, bool complete) {
    int killed = 0;
    // Target 0 means none was set, so it matches nothing. The size is asked again each time
    // because a callback may step the manager, which shortens the list.
    for (size_t i = 0, count = target ? tweens_.size() : 0; i < count && i < tweens_.size(); ++i) {
        auto tween = tweens_[i];
        if (tween->dead || tween->owned || tween->target != target) continue;
        tween->Kill(complete);
        ++killed;
    }
    return killed;
}
int TweenManager::KillAll(bool complete) {
    int killed = 0;
    for (size_t i = 0, count = tweens_.size(); i < count && i < tweens_.size(); ++i) {
        auto tween = tweens_[i];
        if (tween->dead || tween->owned) continue;
        tween->Kill(complete);
        ++killed;
    }
    return killed;
}
// Dead and owned tweens stay listed until the next update, so the size of the list would be too
// high.
int TweenManager::Count() const {
    return int(
        std::count_if(tweens_.begin(), tweens_.end(), [](const auto& tween) { return !tween->dead && !tween->owned; }));
}
}  // namespace engine
