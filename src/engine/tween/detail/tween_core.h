#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "engine/tween/tween.h"

/// What the handles in tween.h point to. `pass` counts from 0; `local` is the time within the pass.
namespace engine::detail {

constexpr double kShortestPass = 1e-6;  // seconds; a shorter one counts as this long

struct TweenCore : std::enable_shared_from_this<TweenCore> {
    using Callback = std::shared_ptr<const std::function<void()>>;  // shared: one may replace itself while it runs

    virtual ~TweenCore() = default;
    virtual void Begin() {}                             // reads the start value
    virtual void Show(float part, int64_t passes) = 0;  // writes the value for a part of the way
    virtual void StartPass(bool fromItsEnd) {}          // before a pass that doesn't go on where the last one ended
    virtual void Release() = 0;                         // lets go of what the caller handed in

    /// Asks `alive` before anything is read or written; one whose value is gone is killed.
    bool StillWanted();
    void Step(double dt);
    void Move(double dt);  // signed, without delay and speed
    void Forward(double dt);
    void Backward(double dt);
    void JumpTo(int64_t newPass, double newLocal);
    /// To the start or the end of everything, with the value but without a callback.
    virtual void Place(bool atEnd);
    void Complete();
    void Kill(bool complete);
    void Drop();
    double Elapsed() const { return double(pass) * duration + local; }
    double Total() const { return duration * double(loops < 0 ? 1 : loops); }

    double duration = 0, delay = 0, speed = 1;
    int loops = 1;
    LoopType loopType = LoopType::Restart;
    UpdateTiming timing = UpdateTiming::Normal;
    bool unscaled = false, autoKill = true;
    uint64_t target = 0;
    Ease ease = Ease::Default, defaultEase = Ease::OutQuad;
    std::shared_ptr<const std::function<float(float)>> curve;
    std::shared_ptr<const std::function<bool()>> alive;
    Callback onStart, onUpdate, onStepComplete, onComplete, onKill;

    int64_t pass = 0;
    double local = 0, waited = 0;
    bool begun = false, playing = true, backwards = false, dead = false;
    bool ended = false;   // nothing is left in the present direction
    bool owned = false;   // part of a sequence, which moves it
    int busy = 0;         // calls into the caller's functions under way: they are not destroyed meanwhile
    uint32_t orders = 0;  // counts what was asked of it, so that a step notices that a callback changed its course

protected:
    void Call(const Callback& callback, const char* name);

    /// The next value belongs to a new pass. Until then the end of the last one stays in sight.
    enum class Seam : uint8_t { None, Forwards, Backwards } seam_ = Seam::None;

private:
    /// False when it failed, which killed the tween.
    template <class F>
    bool Guarded(const F& work);
    void ShowNow();
    bool EnsureBegun();
    bool Write();
    void SkipPasses(double& dt, int64_t left);
};

struct SequenceCore : TweenCore {
    struct Item {
        double at;
        std::shared_ptr<TweenCore> tween;  // or
        Callback call;
        bool called = false;
    };
    std::vector<Item> items;
    double length = 0;  // as filled so far; `duration` is never 0
    double lastAt = 0, shown = 0;

    void Lengthen(double to) {
        length = to > length ? to : length;
        duration = length > kShortestPass ? length : kShortestPass;
    }

    void Begin() override;
    void Show(float part, int64_t passes) override;
    void StartPass(bool fromItsEnd) override;
    void Place(bool atEnd) override;
    void Release() override;
    void Seek(Item& item, double time);
};
}  // namespace engine::detail
