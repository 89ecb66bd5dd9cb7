#pragma once
#include <cstdint>
#include <functional>
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <type_traits>
#include <vector>

#include "engine/tween/ease.h"

/// Tweens carry a value to an end over time, through a function that reads it and one that writes it. The start is read
/// when the movement begins, after the delay.
///
/// A `Tween` is a handle: copies mean the same tween, and using one whose tween is over does nothing. A tween plays at
/// once, is stepped by its manager, and is killed when it is complete unless SetAutoKill(false); one that was played
/// backwards to its start stays, paused. Killing lets go of all its functions.
/// Callbacks may kill, restart or change any tween, theirs too. One that throws is logged and the frame goes on; a
/// tween whose reader or writer throws is killed. A new tween begins with the next step. Main thread only.
///
/// Example:
///   Tween bounce = tweens.To([&] { return scale; }, [&](float s) { scale = s; }, 1.1f, 0.2f)
///                      .SetEase(Ease::OutBack).SetLoops(2, LoopType::Yoyo).OnComplete([&] { Ready(); });
///   tweens.Update(dt, realDt);
namespace engine {

enum class LoopType { Restart, Yoyo, Incremental };  // Incremental: each pass starts where the last one ended
enum class UpdateTiming { Normal, Late, Fixed };
/// The shortest way; by Euler angles with whole turns; by adding angles about the world's or the object's own axes.
enum class RotateMode { Fast, FastBeyond360, WorldAxisAdd, LocalAxisAdd };
enum class PathType { Linear, CatmullRom };
enum class PathLook { None, Ahead, Point };

struct PathOptions {
    PathType type = PathType::Linear;
    int resolution = 10;  // measured pieces between two points of a curve: more give a steadier speed
    bool closed = false;  // goes back to where it began
    PathLook look = PathLook::None;
    float lookAhead = 0.01f;  // part of the path
    glm::vec3 lookAt{0};
    std::function<void(const glm::vec3& direction)> turn = nullptr;  // asked to face `look`
    std::function<void(int waypoint)> onWaypoint = nullptr;          // the point reached last, whenever it changes
};

namespace detail {
struct TweenCore;
struct SequenceCore;
}  // namespace detail

class Tween {
public:
    Tween() = default;
    /// Whether it is still there: playing, paused or kept after its end.
    explicit operator bool() const;
    bool operator==(const Tween& other) const { return core_ == other.core_; }

    Tween& SetEase(Ease ease);
    Tween& SetEase(std::function<float(float)> curve);  // from 0..1 to a part of the way
    Tween& SetDelay(float seconds);                     // before the first pass only
    Tween& SetSpeed(float factor);
    Tween& SetLoops(int passes, LoopType type = LoopType::Restart);  // -1: for ever
    Tween& SetUpdate(UpdateTiming timing, bool unscaled = false);
    Tween& SetAutoKill(bool on);
    Tween& SetTarget(uint64_t id);                 // for TweenManager::Kill; 0 is none
    Tween& SetAlive(std::function<bool()> alive);  // asked before each read and write; false kills it

    /// Each replaces the one before; an empty function takes it away.
    Tween& OnStart(std::function<void()> call);         // once, when the movement begins
    Tween& OnUpdate(std::function<void()> call);        // after each step
    Tween& OnStepComplete(std::function<void()> call);  // after each pass, in either direction
    Tween& OnComplete(std::function<void()> call);
    Tween& OnKill(std::function<void()> call);

    void Pause();
    void Play();  // on, in the present direction
    void PlayForwards();
    void PlayBackwards();
    void Restart(bool withDelay = true);
    void Rewind();                                // to the start, paused
    void Goto(float seconds, bool play = false);  // counts all passes, not the delay; calls no step-complete
    /// To the end at once, with OnComplete. Nothing happens to one that plays for ever.
    void Complete();
    void Kill(bool complete = false);  // `complete`: Complete() first

    bool IsPlaying() const;
    bool IsComplete() const;
    float Elapsed() const;   // seconds of all passes so far, without the delay
    float Duration() const;  // of one pass

protected:
    friend class TweenManager;
    friend class Sequence;
    explicit Tween(std::shared_ptr<detail::TweenCore> core) : core_(std::move(core)) {}
    std::shared_ptr<detail::TweenCore> core_;
};

/// Plays tweens one after another and side by side. They belong to it from then on: their delay, speed and loops count,
/// their timing, target and auto-kill don't. It is filled before it starts. Its passes all play alike: Incremental
/// means Restart.
/// Example: auto show = tweens.MakeSequence(); show.Append(grow).Join(fade).AppendInterval(1).AppendCallback(Done);
class Sequence : public Tween {
public:
    Sequence() = default;
    Sequence& Append(const Tween& tween);
    Sequence& Join(const Tween& tween);  // together with the one appended last
    Sequence& Insert(float at, const Tween& tween);
    Sequence& AppendInterval(float seconds);
    Sequence& AppendCallback(std::function<void()> call);

private:
    friend class TweenManager;
    using Tween::Tween;
    Sequence& Put(double at, const Tween& tween);
    Sequence& Put(double at, std::function<void()> call);
    detail::SequenceCore& Core() const;
    detail::SequenceCore* Open(const char* what) const;
};

class TweenManager {
public:
    TweenManager() = default;
    ~TweenManager();  // its tweens end without a callback
    TweenManager(const TweenManager&) = delete;
    TweenManager& operator=(const TweenManager&) = delete;

    /// For float, glm::vec2, vec3, vec4 and quat; the end value tells which.
    template <class T>
    Tween To(std::type_identity_t<std::function<T()>> get, std::type_identity_t<std::function<void(const T&)>> set,
             T end, float duration);
    Tween Rotate(std::function<glm::quat()> get, std::function<void(const glm::quat&)> set, glm::vec3 degrees,
                 float duration, RotateMode mode = RotateMode::Fast);
    /// From where the value is through all points.
    Tween Path(std::function<glm::vec3()> get, std::function<void(const glm::vec3&)> set, std::vector<glm::vec3> points,
               float duration, PathOptions options = {});
    /// `vibrato` swings a second; `randomness` in degrees, 0 swings along one line. Ends where it began.
    Tween Shake(std::function<glm::vec3()> get, std::function<void(const glm::vec3&)> set, float duration,
                glm::vec3 strength, int vibrato = 10, float randomness = 90, bool snapping = false,
                bool fadeOut = true);
    Sequence MakeSequence();

    void Update(float dt, float unscaledDt, UpdateTiming timing = UpdateTiming::Normal);
    /// All tweens with this target; answers how many.
    int Kill(uint64_t target, bool complete = false);
    int KillAll(bool complete = false);
    int Count() const;  // tweens that are still there

private:
    Tween Add(std::shared_ptr<detail::TweenCore> core);

    std::vector<std::shared_ptr<detail::TweenCore>> tweens_;
    bool updating_ = false;
};

extern template Tween TweenManager::To<float>(std::function<float()>, std::function<void(const float&)>, float, float);
extern template Tween TweenManager::To<glm::vec2>(std::function<glm::vec2()>, std::function<void(const glm::vec2&)>,
                                                  glm::vec2, float);
extern template Tween TweenManager::To<glm::vec3>(std::function<glm::vec3()>, std::function<void(const glm::vec3&)>,
                                                  glm::vec3, float);
extern template Tween TweenManager::To<glm::vec4>(std::function<glm::vec4()>, std::function<void(const glm::vec4&)>,
                                                  glm::vec4, float);
extern template Tween TweenManager::To<glm::quat>(std::function<glm::quat()>, std::function<void(const glm::quat&)>,
                                                  glm::quat, float);
}  // namespace engine
