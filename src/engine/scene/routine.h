#pragma once
#include <coroutine>
#include <cstdint>
#include <exception>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/object.h"

/// Routines: operations that take many frames and read like plain code.
///
///     Routine Door::Open(float angle) {                 // arguments by value: references dangle after the first wait
///         co_await Seconds(0.5f);
///         co_await Turn(angle);                         // another routine, or a load handle: begins at once
///         auto isFree = [this] { return !blocked; };    // name a closure first, never write it beside co_await
///         co_await Until(isFree);
///     }
///     door->StartRoutine(door->Open(90));               // runs to its first wait inside this call
///
/// What holds for all of them:
///   - An inner one that has ended already lets the outer one go on in the same call; else the outer one goes on in the
///     same step in which the inner one ends.
///   - Each frame all waits are judged first, then those that are over go on.
///   - A stopped routine that is started again goes on where it stopped. It may stop itself while it runs.
///   - It ends with its component, and when its object becomes inactive; not when only the component is disabled.
///   - While it runs it keeps the counted object whose method it is; one of an `Object` ends with that, whoever hosts it.
///   - An error ends the routine, is logged, and the routine that waited for it goes on.
/// g++ 12 destroys some temporaries beside `co_await` twice: closures that capture an owner, aggregates with members
/// that own something. Name them in a line of their own.
/// Threads: main thread.
namespace engine {

enum class Moment { Frame, FixedStep, FrameEnd };

/// Whatever a routine can wait for and a host can drive: routines themselves, load handles, engine operations.
class Steppable : public Counted {
public:
    /// Runs to the next wait; false when it has ended. On one that is running right now it does nothing.
    virtual bool Step() = 0;
    /// What the last step waits for, if that is something steppable.
    virtual Ptr<Steppable> Inner() { return nullptr; }
    /// Whether the wait of the last step is over.
    virtual bool Over() { return true; }
    virtual bool Done() const = 0;
    virtual Moment When() const { return Moment::Frame; }
    /// What has to be there as long as somebody drives it.
    virtual Ptr<const Counted> Needs() const { return nullptr; }
    /// For `FinishNow`: gets on without waiting for frames. False when that was all: it has ended, or can't be hurried.
    virtual bool StepByHand() { return Step(), false; }
};

/// Drives something to its end inside this call, whatever it waits for. What can't be hurried (it runs right now, or
/// waits for the player) is left as it is, and goes on with the frames.
void FinishNow(Ptr<Steppable> steppable);

struct NextFrame {};
struct FixedStep {};
struct FrameEnd {};  // after drawing
struct Seconds {     // of game time; at least one frame
    explicit Seconds(float seconds) : seconds(seconds) {}
    float seconds;
};
struct RealSeconds {
    explicit RealSeconds(double seconds) : seconds(seconds) {}
    double seconds;
};
/// Waits until `condition()` is true, asked once a frame. A closure that owns something must be a named variable.
template <class F>
struct Until {
    static_assert(std::is_trivially_copyable_v<F> || std::is_lvalue_reference_v<F>);
    explicit Until(F condition) : condition(condition) {}
    F condition;
};
template <class F>
Until(F&) -> Until<F&>;
template <class F>
requires std::is_trivially_copyable_v<F> Until(F&&)
->Until<std::remove_reference_t<F>>;

class Routine {
    class Body;

public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    struct promise_type {
        promise_type() = default;
        /// Of a method: its object comes first. g++ 12 has a reference to a reference there.
        template <class T>
        using Bare = std::remove_reference_t<std::remove_reference_t<T>>;
        template <class Owner, class... Arguments>
        requires requires(const Bare<Owner>& it) { dynamic_cast<const void*>(&it); }  // has a class to ask for
        explicit promise_type(Owner&& owner, Arguments&&...) {
            const Bare<Owner>& it = owner;
            SetOwner(dynamic_cast<const Counted*>(&it), dynamic_cast<const Object*>(&it));
        }

        Body* body = nullptr;
        const Counted* counted = nullptr;  // one of them is the owner, if it has one
        Ref<const Object> object;
        Routine get_return_object();
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception();

        struct Wait : std::suspend_always {};
        Wait await_transform(NextFrame);
        Wait await_transform(FixedStep);
        Wait await_transform(FrameEnd);
        Wait await_transform(Seconds wait);
        Wait await_transform(RealSeconds wait);
        /// The condition lies in the coroutine's frame, which outlives the wait.
        template <class F>
        struct Asked {
            Until<F> until;
            Body* body;
            bool await_ready() { return until.condition(); }
            void await_suspend(Handle) {
                NoteCondition(
                    body, [](void* me) { return bool(static_cast<Asked*>(me)->until.condition()); }, this);
            }
            void await_resume() { RaiseFault(body); }
        };
        template <class F>
        Asked<F> await_transform(Until<F> until) {
            return {until, body};
        }

        struct Nested {
            bool done;
            bool await_ready() { return done; }
            void await_suspend(Handle) {}
            void await_resume() {}
        };
        Nested await_transform(const Routine& inner);
        template <class T>
        requires std::is_base_of_v<Steppable, T> Nested await_transform(const Ptr<T>& inner) {
            return Note(Ptr<Steppable>(inner));
        }
        Nested Note(Ptr<Steppable> inner);

    private:
        void SetOwner(const Counted* itsCounted, const Object* itsObject);
    };

    Routine() = default;
    const Ptr<Steppable>& Shared() const { return body_; }
    explicit operator bool() const { return bool(body_); }
    bool Done() const { return !body_ || body_->Done(); }
    /// For who takes it out of sight of its object: keeps that from now on until the end.
    const Routine& KeepOwner() const;
    /// For who steps it without a host.
    bool Step() { return body_ && body_->Step(); }

private:
    explicit Routine(Ptr<Steppable> body) : body_(std::move(body)) {}
    static void NoteCondition(Body* body, bool (*ask)(void*), void* me);
    static void RaiseFault(Body* body);  // what the condition threw while a host asked it
    Ptr<Steppable> body_;
};

/// Routines that wait for one another, the innermost last.
class RoutineStack {
public:
    bool Empty() const { return levels_.empty(); }
    const Ptr<Steppable>& Outermost() const { return levels_.front().work; }
    const Ptr<Steppable>& Innermost() const { return levels_.back().work; }
    void Add(Ptr<Steppable> work);  // none is fine
    /// What the innermost waits for already, and what that waits for, and so on.
    void AddWaited();
    void Pop() { levels_.pop_back(); }

private:
    struct Level {
        Ptr<const Counted> needed;  // goes last
        Ptr<Steppable> work;
    };
    std::vector<Level> levels_;
};

/// A routine under way, as its host drives it. Keep it to stop the routine; dropping it does not stop it.
class RoutineRun : public Steppable {
public:
    RoutineRun(Ptr<Steppable> routine, std::string who);

    /// Ends the run; the routine itself can be started again and goes on there.
    void Stop() { stopped_ = true; }
    /// Its host has no more use for it. What still holds the run no longer holds the routine, which may hold that.
    void LetGo() {
        stopped_ = true;
        if (!running_) stack_ = {};
    }
    /// Judges the wait, then goes on: the two halves of a frame.
    bool WaitOver();
    void Advance();
    /// Whether it waits for another run that is through.
    bool WaitedRunEnded() const;

    bool Step() override { return !Done(); }
    bool Over() override { return Done(); }
    bool Done() const override { return stopped_ || stack_.Empty(); }
    bool StepByHand() override;
    Moment WaitsFor() const { return stack_.Empty() ? Moment::Frame : stack_.Innermost()->When(); }

private:
    RoutineStack stack_;
    std::string who_;
    bool stopped_ = false, running_ = false;
};
}  // namespace engine
