#pragma once
#include <string>
#include <vector>

#include "engine/scene/routine.h"
#include "engine/script/callback.h"

/// Work that finishes later: downloads, file reads, bundles, scenes, dialogs. The request manager steps it once a frame
/// until it is done; then its actions run once. A failed request is done, too: ask for `error`.
/// Threads: main thread.
/// Example:
///     auto request = engine::Make<WebRequest>(address, 5);
///     request->AddAction([=] { Use(request->text()); });
///     request->Start();                                             // or, in a routine:
///     auto wait = manager->StartRequest(request); co_await wait;
namespace ZQ::Mgr {

using engine::Ptr;
using engine::Ref;
using AsyncRequestAction = engine::Callback<void()>;
class AsyncRequestEnumerator;

class AsyncRequest : public engine::Counted {
public:
    // Asking may do work, as streamed levels do.
    virtual bool isDone() { return true; }
    virtual float progress() { return 1; }
    virtual std::string error() { return {}; }
    virtual void OnStart() = 0;
    virtual void OnUpdate() = 0;

    /// Registers it at every call and begins the work at the first.
    void Start();
    void Update();
    void AddAction(AsyncRequestAction action) { actions.push_back(std::move(action)); }
    void SetAction(AsyncRequestAction action);
    /// What routines wait for: one object as long as it is held.
    Ptr<AsyncRequestEnumerator> enumerator();

protected:
    bool isStared = false;

private:
    friend class AsyncRequestEnumerator;
    std::vector<AsyncRequestAction> actions;
    AsyncRequestEnumerator* _enumerator = nullptr;
};

class AsyncRequestEnumerator final : public engine::Steppable {
public:
    explicit AsyncRequestEnumerator(Ptr<AsyncRequest> request) : _current(std::move(request)) {}
    ~AsyncRequestEnumerator() override { _current->_enumerator = nullptr; }
    bool keepWaiting() const { return !_current->isDone(); }
    bool Step() override { return keepWaiting(); }
    bool Over() override { return !keepWaiting(); }
    bool Done() const override { return !keepWaiting(); }

private:
    Ptr<AsyncRequest> _current;
};
}  // namespace ZQ::Mgr
