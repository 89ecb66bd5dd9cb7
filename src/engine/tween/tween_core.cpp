/*
 * Moves a tween through its delay, passes and end, and lets a sequence drive its parts the same
 * way. Step, for a tween that plays by itself, and Move, for a part of a sequence, both lead to
 * Forward or Backward, which change `pass` and `local` and write the value through ShowNow.
 * Callbacks may kill or restart the tween they run in, so `orders` rises with each jump, placing
 * or kill, and a loop that finds it changed stops. `busy` puts off Drop until none of the tween's
 * functions is running.
 */
#include "engine/tween/detail/tween_core.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/log.h"
#include "engine/script/script_ref.h"

namespace engine::detail {
namespace {
constexpr double kReached = 1e-9;  // seconds
constexpr int kMostPasses = 100;   // of one step; further ones are skipped without a call
constexpr int kDeepest = 16;       // callbacks of one tween inside one another

/// Keeps a tween and its functions while one of them runs.
struct TweenBusy {
    std::shared_ptr<TweenCore> core;
    explicit TweenBusy(TweenCore& c) : core(c.shared_from_this()) { ++core->busy; }
    ~TweenBusy() {
        // Runs before `core` is let go, so Drop still has a live tween; only the outermost guard
        // brings the count to 0.
        if (--core->busy == 0 && core->dead) core->Drop();
    }
};
}  // namespace

void TweenCore::Call(const Callback& callback, const char* name) {
    if (!callback || !*callback) return;
    Callback kept = callback;
    TweenBusy guard(*this);
    if (busy > kDeepest) {
        Error("a tween's {} callback starts itself again without end; the tween is killed", name);
        dead = true;
        return;
    }
    try {
        (*kept)();
    } catch (const std::exception& e) {
        LogException(e, Print("a tween's {} callback failed", name));
    }
}

template <class F>
bool TweenCore::Guarded(const F& work) {
    TweenBusy guard(*this);
    try {
        work();
        return true;
    } catch (const std::exception& e) {
        LogException(e, "a tween can't read or write its value and is killed");
        Kill(false);
        return false;
    }
}

void TweenCore::Drop() {
    // Moved out first: what dies with them may look at this tween.
    Callback calls[] = {std::move(onStart), std::move(onUpdate), std::move(onStepComplete), std::move(onComplete),
                        std::move(onKill)};
    auto oldCurve = std::move(curve);
    auto oldAlive = std::move(alive);
    Release();
}

bool TweenCore::EnsureBegun() {
    if (begun) return true;
    // Set before Begin and the start callback, so that a jump made from inside them doesn't begin
    // it twice.
    begun = true;
    uint32_t now = orders;
    if (!Guarded([this] { Begin(); })) return false;
    Call(onStart, "start");
    return !dead && now == orders;
}

void TweenCore::ShowNow() {
    if (seam_ != Seam::None) StartPass(std::exchange(seam_, Seam::None) == Seam::Backwards);
    float part = float(std::clamp(local / duration, 0.0, 1.0));
    // Mirrored before easing, so the way back retraces the same curve: 0.5 s into pass 1 of 2 s
    // gives 0.25, then 0.75.
    if (loopType == LoopType::Yoyo && pass % 2) part = 1 - part;
    auto kept = curve;
    float eased = kept ? (*kept)(part) : Evaluate(ease == Ease::Default ? defaultEase : ease, part);
    Show(eased, loopType == LoopType::Incremental ? pass : 0);
}

bool TweenCore::Write() {
    uint32_t now = orders;
    if (!Guarded([this] { ShowNow(); }) || dead || now != orders) return false;
    Call(onUpdate, "update");
    return !dead && now == orders;
}

bool TweenCore::StillWanted() {
    if (!alive || dead) return !dead;
    bool there = false;
    auto ask = alive;
    if (Guarded([&] { there = (*ask)(); }) && !there) Kill(false);
    return !dead;
}

void TweenCore::Step(double dt) {
    if (!playing || !StillWanted()) return;
    dt *= speed;
    // Turns away NaN too, which fails the comparison.
    if (!(dt >= 0)) return;
    dt = std::min(dt, 1e9);
    if (backwards) return Backward(dt);
    if (waited < delay) {
        waited += dt;
        if (waited < delay) return;
        // What is left after the delay goes into the movement: delay 0.5, waited 0.4 and a step of
        // 0.3 leave 0.2.
        dt = waited - delay;
    }
    Forward(dt);
}

void TweenCore::Move(double dt) {
    if (!StillWanted()) return;
    if (dt >= 0)
        Forward(dt);
    else
        Backward(-dt);
}

// With passes of 0.5 s and a step of 100 s, 200 passes fit: 100 are skipped and 50 s remain to be
// played. `left` keeps the final pass from being skipped.
void TweenCore::SkipPasses(double& dt, int64_t left) {
    double passes = std::floor(dt / duration) - kMostPasses;
    if (passes <= 0) return;
    int64_t skipped = std::min(int64_t(std::min(passes, 1e15)), left) / 2 * 2;  // an even number keeps the direction
    if (skipped <= 0) return;
    pass += backwards ? -skipped : skipped;
    dt -= double(skipped) * duration;
}

// Spends `dt` over as many passes as it covers. With passes of 1 s, `local` 0.75 and `dt` 0.5, it
// writes the end, calls step-complete, then writes 0.25 s of the next pass.
void TweenCore::Forward(double dt) {
    if (!EnsureBegun()) return;
    SkipPasses(dt, loops < 0 ? INT64_MAX : loops - 1 - pass);
    for (uint32_t now = orders;;) {
        double left = duration - local;
        if (dt + kReached < left) {
            local += dt;
            Write();
            return;
        }
        dt -= left;
        local = duration;
        if (!Write()) return;
        bool last = loops >= 0 && pass + 1 >= loops;
        if (last) {
            // Set before the callbacks, so that a restart from one of them isn't undone
            // afterwards.
            ended = true;
            playing = false;
        }
        Call(onStepComplete, "step-complete");
        if (dead || now != orders) return;
        if (last) {
            Call(onComplete, "complete");
            // A sequence may still play its parts backwards or again, so an owned tween stays.
            if (!dead && now == orders && autoKill && !owned) Kill(false);
            return;
        }
        ++pass;
        local = 0;
        // The jump to the next pass waits for the next write; until then the end of this pass
        // stays in place.
        if (loopType != LoopType::Yoyo) seam_ = Seam::Forwards;
        if (dt <= kReached || (!playing && !owned)) return;
    }
}

void TweenCore::Backward(double dt) {
    for (uint32_t now = orders;;) {
        if (dt + kReached < local) {
            local -= dt;
            Write();
            return;
        }
        dt -= local;
        local = 0;
        if (begun && !Write()) return;
        if (pass == 0) {
            ended = true;
            playing = false;
        }
        Call(onStepComplete, "step-complete");
        if (dead || now != orders || pass == 0) return;
        --pass;
        local = duration;
        if (loopType != LoopType::Yoyo) seam_ = Seam::Backwards;
        SkipPasses(dt, pass);
        if (dt <= kReached || (!playing && !owned)) return;
    }
}

void TweenCore::JumpTo(int64_t newPass, double newLocal) {
    ++orders;
    if (!StillWanted() || !EnsureBegun()) return;
    pass = newPass;
    local = newLocal;
    ended = false;
    Write();
}

// Moves it without update or completion callbacks. One that plays for ever has its end after pass
// 0.
void TweenCore::Place(bool atEnd) {
    ++orders;
    pass = atEnd ? std::max(loops, 1) - 1 : 0;
    local = atEnd ? duration : 0;
    ended = backwards = false;
    seam_ = Seam::None;
    if (begun && StillWanted())
        Guarded([&] {
            StartPass(atEnd);
            ShowNow();
        });
}

void TweenCore::Complete() {
    if (dead || loops < 0 || (ended && !backwards)) return;
    auto keep = shared_from_this();
    backwards = false;
    waited = delay;
    JumpTo(loops - 1, duration);
    uint32_t now = orders;
    if (dead) return;
    ended = true;
    playing = false;
    Call(onComplete, "complete");
    if (!dead && now == orders && autoKill && !owned) Kill(false);
}

void TweenCore::Kill(bool complete) {
    if (dead) return;
    auto keep = shared_from_this();
    if (complete) Complete();
    if (dead) return;
    ++orders;
    dead = true;
    playing = false;
    // Needed even without a kill callback: the end of this guard drops the functions, or leaves
    // that to the outermost one.
    TweenBusy guard(*this);
    Call(onKill, "kill");
}

void SequenceCore::Begin() {
    std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.at < b.at; });
}

/// Brings one part to where it belongs at `time` of the sequence.
void SequenceCore::Seek(Item& item, double time) {
    bool forward = time >= shown;
    if (item.call) {
        // `called` lets it run once in each direction. The test for 0 is for a call placed at 0,
        // since `time` never falls below that.
        bool passed = forward ? !item.called && time >= item.at : item.called && (time < item.at || time <= 0);
        if (!passed) return;
        item.called = forward;
        Call(item.call, "sequence");
        return;
    }
    TweenCore& tween = *item.tween;
    // With `at` 2, delay 0.5 and speed 2, a time of 3.5 is 2 s into the part.
    double begin = item.at + tween.delay, place = std::clamp((time - begin) * tween.speed, 0.0, tween.Total());
    double by = place - tween.Elapsed();
    // A part that hasn't begun waits for its own time, so it reads its start after earlier parts
    // have written.
    if (tween.dead || (tween.begun ? std::abs(by) < kReached : !forward || time < begin)) return;
    tween.backwards = by < 0;
    tween.ended = false;
    tween.Move(by);
}

void SequenceCore::Show(float part, int64_t) {
    double time = std::clamp(double(part), 0.0, 1.0) * duration;
    if (time >= shown) {
        for (size_t i = 0; i < items.size() && !dead; ++i) Seek(items[i], time);
    } else {
        // In reverse order, so where parts share a value the earliest one writes last and its
        // start remains.
        for (size_t i = items.size(); i-- > 0 && !dead;) Seek(items[i], time);
    }
    shown = time;
}

/// Puts all parts at their start, or their end, without their callbacks.
void SequenceCore::StartPass(bool fromItsEnd) {
    auto place = [&](Item& item) {
        item.called = fromItsEnd;
        if (item.tween && !item.tween->dead && item.tween->begun) item.tween->Place(fromItsEnd);
    };
    if (fromItsEnd)
        for (size_t i = 0; i < items.size(); ++i) place(items[i]);
    else
        for (size_t i = items.size(); i-- > 0;) place(items[i]);
    shown = fromItsEnd ? duration : 0;
}

void SequenceCore::Place(bool atEnd) {
    ++orders;
    pass = atEnd ? std::max(loops, 1) - 1 : 0;
    local = atEnd ? duration : 0;
    ended = backwards = false;
    seam_ = Seam::None;
    // An even number of Yoyo passes ends where it began: with 2, the parts go to their start.
    StartPass(atEnd && !(loopType == LoopType::Yoyo && loops % 2 == 0));
}

void SequenceCore::Release() {
    for (size_t i = 0; i < items.size(); ++i)
        if (items[i].tween) items[i].tween->Kill(false);
    items.clear();
}
}  // namespace engine::detail
