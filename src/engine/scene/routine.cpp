/*
 * Runs coroutines across frames. A Body owns the coroutine's frame; each co_await goes through
 * await_transform, which notes in the Body what is waited for, a clock, a condition or another
 * Steppable. RoutineRun keeps a RoutineStack of routines waiting for one another: its host first
 * calls WaitOver to judge the innermost wait, then Advance to resume it. FinishNow drives the same
 * stack without judging waits.
 */
#include "engine/scene/routine.h"

#include "engine/base/log.h"
#include "engine/scene/clock_wait.h"
#include "engine/script/script_ref.h"

namespace engine {

class Routine::Body final : public Steppable {
public:
    explicit Body(Handle handle) : handle_(handle) { handle.promise().body = this; }
    ~Body() override {
        if (handle_) handle_.destroy();
    }

    bool Step() override {
        if (!handle_) return false;
        // A call from inside its own run must not resume the coroutine again; true says that it is
        // still alive.
        if (running_) return true;
        Ptr<Body> keep(this);  // it may drop the last handle on itself
        if (OwnerEnded()) return End(), false;
        running_ = true;
        // Cleared before the resume, because the coroutine notes its next wait during it; clearing
        // afterwards would wipe that out.
        inner_ = nullptr;
        ask_ = nullptr;
        wait_ = {};
        handle_.resume();
        running_ = false;
        // The frame goes with the end, not with the last handle: its arguments often hold the owner.
        if (handle_.done()) End();
        return bool(handle_);
    }
    bool StepByHand() override { return !running_ && Step(); }
    Ptr<Steppable> Inner() override { return inner_; }
    bool Done() const override { return !handle_; }
    Moment When() const override { return wait_.When(); }
    bool Over() override {
        // Counts as over so that the host calls Step, which then ends the routine without resuming
        // it.
        if (OwnerEnded()) return true;
        if (!ask_) return wait_.Over();
        try {
            return ask_(me_);
        } catch (const std::exception&) {  // it is the routine's own error, not its host's
            // Kept until the coroutine is resumed: await_resume rethrows it there, so the routine
            // can catch it around its own co_await.
            fault_ = std::current_exception();
            return true;
        }
    }
    // The promise has only a plain pointer. A RoutineStack level or KeepOwner makes a counted one
    // of it.
    Ptr<const Counted> Needs() const override { return handle_ ? handle_.promise().counted : nullptr; }
    void KeepOwner() { owner_ = Needs(); }
    void RaiseFault() {
        if (fault_) std::rethrow_exception(std::exchange(fault_, nullptr));
    }

    void Note(ClockWait::Kind kind, double seconds = 0) { wait_ = ClockWait::For(kind, seconds); }
    void Note(bool (*ask)(void*), void* me) { ask_ = ask, me_ = me; }
    void Note(Ptr<Steppable> inner) { inner_ = std::move(inner); }

private:
    bool OwnerEnded() const { return handle_ && handle_.promise().object.Ended(); }
    void End() {
        // The handle is null before the frame goes, so destructors of its variables that call back
        // find the routine done. The owner is let go only afterwards, as they may still use it.
        std::exchange(handle_, nullptr).destroy();
        owner_ = nullptr;
    }

    Ptr<const Counted> owner_;  // for `KeepOwner`
    Handle handle_;
    bool running_ = false;
    ClockWait wait_;
    bool (*ask_)(void*) = nullptr;
    void* me_ = nullptr;
    std::exception_ptr fault_;
    Ptr<Steppable> inner_;
};

void Routine::promise_type::SetOwner(const Counted* itsCounted, const Object* itsObject) {
    object = itsObject;
    // What nobody holds is a member or a variable of its maker, who keeps it.
    if (itsCounted && itsCounted->Holders()) counted = itsCounted;
}

const Routine& Routine::KeepOwner() const {
    if (body_) static_cast<Body&>(*body_).KeepOwner();
    return *this;
}

Routine Routine::promise_type::get_return_object() {
    // Nothing of the routine's code has run yet: it is suspended at its start until the first
    // Step.
    return Routine(Ptr<Steppable>(new Body(Handle::from_promise(*this))));
}

void Routine::promise_type::unhandled_exception() {
    // A Lua error passes through here without an exception object; the routine has ended all the same.
    try {
        // Returning normally from here takes the coroutine to its final suspend, where Step sees
        // done() and frees the frame.
        if (auto exception = std::current_exception()) std::rethrow_exception(exception);
        LogWrite(LogLevel::Exception, "a script error ended a routine");
    } catch (const std::exception& error) {
        LogException(error, "a routine ended");
    }
}

using RoutineWait = Routine::promise_type::Wait;
RoutineWait Routine::promise_type::await_transform(NextFrame) {
    return body->Note(ClockWait::Frame), Wait();
}
RoutineWait Routine::promise_type::await_transform(FixedStep) {
    return body->Note(ClockWait::FixedStep), Wait();
}
RoutineWait Routine::promise_type::await_transform(FrameEnd) {
    return body->Note(ClockWait::FrameEnd), Wait();
}
RoutineWait Routine::promise_type::await_transform(Seconds wait) {
    return body->Note(ClockWait::GameTime, double(wait.seconds)), Wait();
}
RoutineWait Routine::promise_type::await_transform(RealSeconds wait) {
    return body->Note(ClockWait::RealTime, wait.seconds), Wait();
}
Routine::promise_type::Nested Routine::promise_type::await_transform(const Routine& inner) {
    return Note(inner.body_);
}
Routine::promise_type::Nested Routine::promise_type::Note(Ptr<Steppable> inner) {
    // True means no suspension at all: the outer routine runs on within the same resume, also for
    // an empty routine.
    if (!inner || inner->Done()) return {true};
    body->Note(std::move(inner));
    return {false};
}
void Routine::NoteCondition(Body* body, bool (*ask)(void*), void* me) {
    body->Note(ask, me);
}
void Routine::RaiseFault(Body* body) {
    body->RaiseFault();
}

void RoutineStack::Add(Ptr<Steppable> work) {
    // Braces evaluate from left to right, so Needs() is asked before work is moved away.
    if (work) levels_.push_back({work->Needs(), std::move(work)});
}
void RoutineStack::AddWaited() {
    while (!Empty() && !Innermost()->Done()) {
        auto inner = Innermost()->Inner();
        if (!inner) return;
        Add(std::move(inner));
    }
}

void FinishNow(Ptr<Steppable> steppable) {
    RoutineStack stack;
    stack.Add(std::move(steppable));
    stack.AddWaited();
    while (!stack.Empty()) {
        auto top = stack.Innermost();
        // Over() is never asked, so a wait of five seconds or for a condition is simply passed.
        // True means there may be more to do, with a new inner one to finish first; a null one is
        // ignored by Add.
        if (top->StepByHand()) {
            stack.Add(top->Inner());
        } else if (top->Done()) {
            stack.Pop();
        } else {
            return;
        }
    }
}

RoutineRun::RoutineRun(Ptr<Steppable> routine, std::string who) : who_(std::move(who)) {
    stack_.Add(std::move(routine));
    stack_.AddWaited();  // one that was stopped inside another wait goes on with what it waited for
}

bool RoutineRun::WaitOver() {
    if (stack_.Empty()) return false;
    try {
        return stack_.Innermost()->Done() || stack_.Innermost()->Over();
    } catch (const std::exception& error) {
        LogException(error, who_);
        stack_.Pop();  // the routine that waited for it goes on
        // True although the wait failed, so that Advance goes on with the next routine outwards.
        return true;
    }
}

bool RoutineRun::WaitedRunEnded() const {
    return !stack_.Empty() && dynamic_cast<const RoutineRun*>(stack_.Innermost().Get()) && stack_.Innermost()->Done();
}

void RoutineRun::Advance() {
    if (running_) return;
    Ptr<RoutineRun> keep(this);
    running_ = true;
    while (!stopped_ && !stack_.Empty()) {
        auto top = stack_.Innermost();  // counted: it may stop or drop itself inside
        bool more = false;
        try {
            // If this throws, more stays false and the routine is popped like one that ended.
            more = top->Step();
        } catch (const std::exception& error) {
            LogException(error, who_);
        }
        if (stopped_) break;
        if (!more) {
            stack_.Pop();  // the outer one goes on in the same call
            continue;
        }
        auto inner = top->Inner();
        // It waits for a clock or a condition, so this frame is through with it. An inner one is
        // pushed instead and stepped at once by the next round.
        if (!inner) break;
        stack_.Add(std::move(inner));
    }
    running_ = false;
}

bool RoutineRun::StepByHand() {
    // FinishNow works on a stack of its own. Advance then steps the ended routines in this one,
    // gets false and pops them, which makes Done() true.
    if (!running_ && !stopped_ && !stack_.Empty()) FinishNow(stack_.Outermost());
    Advance();
    return false;
}
}  // namespace engine
