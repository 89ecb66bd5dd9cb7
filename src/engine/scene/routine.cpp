#include "engine/scene/routine.h"

#include "engine/base/log.h"
#include "engine/scene/clock.h"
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
        if (running_) return true;
        Ptr<Body> keep(this);   // it may drop the last handle on itself
        running_ = true;
        inner_ = nullptr;
        ask_ = nullptr;
        kind_ = Kind::None;
        handle_.resume();
        running_ = false;
        // The frame goes with the end, not with the last handle: its arguments often hold the owner.
        if (handle_.done()) std::exchange(handle_, nullptr).destroy();
        return bool(handle_);
    }
    bool StepByHand() override { return !running_ && Step(); }
    Ptr<Steppable> Inner() override { return inner_; }
    bool Done() const override { return !handle_; }
    Moment When() const override {
        return kind_ == Kind::Step ? Moment::FixedStep : kind_ == Kind::End ? Moment::FrameEnd : Moment::Frame;
    }
    bool Over() override {
        const Clock& clock = Clock::Current();
        switch (kind_) {
            case Kind::None: return true;
            case Kind::Frame: return clock.frame > frame_;
            case Kind::Step: return clock.fixedSteps > frame_;
            case Kind::End: return clock.frameEnds > frame_;
            case Kind::GameTime: return clock.frame > frame_ && clock.time >= until_;
            case Kind::RealTime: return clock.frame > frame_ && clock.realTime >= until_;
            case Kind::Condition: return ask_(me_);
        }
        return true;
    }

    enum class Kind { None, Frame, Step, End, GameTime, RealTime, Condition };
    void Note(Kind kind, int64_t frame, double until = 0) { kind_ = kind, frame_ = frame, until_ = until; }
    void Note(bool (*ask)(void*), void* me) { kind_ = Kind::Condition, ask_ = ask, me_ = me; }
    void Note(Ptr<Steppable> inner) { inner_ = std::move(inner); }

private:
    Handle handle_;
    Kind kind_ = Kind::None;
    bool running_ = false;
    int64_t frame_ = 0;
    double until_ = 0;
    bool (*ask_)(void*) = nullptr;
    void* me_ = nullptr;
    Ptr<Steppable> inner_;
};

Routine Routine::promise_type::get_return_object() {
    return Routine(Ptr<Steppable>(new Body(Handle::from_promise(*this))));
}

void Routine::promise_type::unhandled_exception() {
    // A Lua error passes through here without an exception object; the routine has ended all the same.
    try {
        if (auto exception = std::current_exception()) std::rethrow_exception(exception);
        LogWrite(LogLevel::Exception, "a script error ended a routine");
    } catch (const ScriptError& error) {
        LogWrite(LogLevel::Exception, Print("a routine ended: {}", error.what()), error.trace);
    } catch (const std::exception& error) {
        LogWrite(LogLevel::Exception, Print("a routine ended: {}", error.what()));
    }
}

using RoutineWait = Routine::promise_type::Wait;
RoutineWait Routine::promise_type::await_transform(NextFrame) {
    return body->Note(Body::Kind::Frame, Clock::Current().frame), Wait();
}
RoutineWait Routine::promise_type::await_transform(FixedStep) {
    return body->Note(Body::Kind::Step, Clock::Current().fixedSteps), Wait();
}
RoutineWait Routine::promise_type::await_transform(FrameEnd) {
    return body->Note(Body::Kind::End, Clock::Current().frameEnds), Wait();
}
RoutineWait Routine::promise_type::await_transform(Seconds wait) {
    const Clock& clock = Clock::Current();
    return body->Note(Body::Kind::GameTime, clock.frame, clock.time + double(wait.seconds)), Wait();
}
RoutineWait Routine::promise_type::await_transform(RealSeconds wait) {
    const Clock& clock = Clock::Current();
    return body->Note(Body::Kind::RealTime, clock.frame, clock.realTime + wait.seconds), Wait();
}
Routine::promise_type::Nested Routine::promise_type::await_transform(const Routine& inner) { return Note(inner.body_); }
Routine::promise_type::Nested Routine::promise_type::Note(Ptr<Steppable> inner) {
    if (!inner || inner->Done()) return {true};
    body->Note(std::move(inner));
    return {false};
}
void Routine::NoteCondition(Body* body, bool (*ask)(void*), void* me) { body->Note(ask, me); }

void FinishNow(Ptr<Steppable> steppable) {
    std::vector<Ptr<Steppable>> stack{std::move(steppable)};
    // What it waits for already comes first.
    while (stack.back() && !stack.back()->Done()) {
        auto inner = stack.back()->Inner();
        if (!inner) break;
        stack.push_back(inner);
    }
    while (!stack.empty()) {
        auto top = stack.back();
        if (top && top->StepByHand()) {
            if (auto inner = top->Inner()) stack.push_back(inner);
        } else if (!top || top->Done()) {
            stack.pop_back();
        } else {
            return;
        }
    }
}

RoutineRun::RoutineRun(Ptr<Steppable> routine, std::string who) : who_(std::move(who)) {
    if (routine) stack_.push_back(std::move(routine));
    // One that was stopped inside another wait goes on with what it waited for.
    while (!stack_.empty() && !stack_.back()->Done()) {
        auto inner = stack_.back()->Inner();
        if (!inner) break;
        stack_.push_back(inner);
    }
}

bool RoutineRun::WaitOver() { return !stack_.empty() && (stack_.back()->Done() || stack_.back()->Over()); }

bool RoutineRun::WaitedRunEnded() const {
    return !stack_.empty() && stack_.back()->Done() && dynamic_cast<const RoutineRun*>(stack_.back().Get());
}

void RoutineRun::Advance() {
    if (running_) return;
    Ptr<RoutineRun> keep(this);
    running_ = true;
    while (!stopped_ && !stack_.empty()) {
        auto top = stack_.back();   // counted: it may stop or drop itself inside
        bool more = false;
        try {
            more = top->Step();
        } catch (const std::exception& error) {
            LogWrite(LogLevel::Exception, Print("{}: {}", who_, error.what()));
        }
        if (stopped_) break;
        if (!more) {
            stack_.pop_back();   // the outer one goes on in the same call
            continue;
        }
        auto inner = top->Inner();
        if (!inner) break;
        stack_.push_back(inner);
    }
    running_ = false;
}

bool RoutineRun::StepByHand() {
    if (!running_ && !stopped_ && !stack_.empty()) FinishNow(stack_.front());
    Advance();
    return false;
}
}  // namespace engine
