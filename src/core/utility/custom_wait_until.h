#pragma once
#include <optional>

#include "engine/scene/routine.h"
#include "engine/script/callback.h"

/// A condition to wait for, with an action that runs once when it holds. `Start` hands it to the request manager, which
/// asks it once a frame; routines wait for its `enumerator`.
/// Threads: main thread.
/// Example:
///     auto loaded = engine::Make<CustomWaitUntil>([=] { return model->IsLoaded(); }, model);
///     loaded->AddAction([=] { model->Show(); });
///     loaded->Start();                       // or, in a routine: co_await loaded->enumerator();
namespace ZQ::Utility {

class CustomWaitUntilEnumerator;

class CustomWaitUntil : public engine::Counted {
public:
    explicit CustomWaitUntil(engine::Callback<bool()> predicate, std::optional<engine::Value> target = {})
        : _predicate(std::move(predicate)), _target(target.value_or(engine::Value())) {}

    /// Asks the condition each time.
    bool isDone() const { return _predicate(); }
    const engine::Value& target() const { return _target; }
    /// The same one at every call.
    engine::Ptr<CustomWaitUntilEnumerator> enumerator();
    /// In place of the one before.
    void AddAction(engine::Callback<void()> action) { _action = std::move(action); }
    void Start();
    void Update();

private:
    engine::Callback<bool()> _predicate;
    engine::Callback<void()> _action;
    engine::Value _target;
    CustomWaitUntilEnumerator* _enumerator = nullptr;  // holds this wait while it is held itself

    friend class CustomWaitUntilEnumerator;
};

class CustomWaitUntilEnumerator : public engine::Steppable {
public:
    explicit CustomWaitUntilEnumerator(engine::Ptr<CustomWaitUntil> wait) : _wait(std::move(wait)) {}
    ~CustomWaitUntilEnumerator() override {
        if (_wait) _wait->_enumerator = nullptr;
    }
    bool keepWaiting() const { return _wait && !_wait->isDone(); }

    bool Step() override { return keepWaiting(); }
    bool Over() override { return Done(); }
    bool Done() const override { return !keepWaiting(); }

private:
    engine::Ptr<CustomWaitUntil> _wait;
};

}  // namespace ZQ::Utility
