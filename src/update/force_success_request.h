#pragma once
#include <string>

#include "assets/async_request.h"

/// A request that is only done when an inner one has succeeded. After each failure the player is asked: reconnect, or
/// quit the game. So a routine that waits for it never sees a failure. Threads: main thread.
/// Example:
///     auto make = [url] { return engine::Make<ZQ::Mgr::WebRequest>(url, 5); };
///     auto list = ForceSuccessRequest::Fetch<ZQ::Mgr::WebRequest>(make, [](ZQ::Mgr::WebRequest& request) { ... });
///     co_await list;
class ForceSuccessRequest final : public ZQ::Mgr::AsyncRequest {
public:
    using Request = ZQ::Mgr::AsyncRequest;
    using CreateFunc = engine::Callback<engine::Ptr<Request>()>;
    using SuccessFunc = engine::Callback<bool(engine::Ptr<Request>)>;
    using RequestFunc = engine::Callback<void(engine::Ptr<Request>)>;

    void Init(CreateFunc create, SuccessFunc success, RequestFunc callback, RequestFunc clear);

    /// Starts one for requests with a state `Success`, and gives what a routine waits for. `use` gets the successful
    /// request; what it throws is logged.
    template <class R, class Make, class Use>
    static engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> Fetch(Make make, Use use) {
        auto fetch = engine::Make<ForceSuccessRequest>();
        fetch->Init(
            CreateFunc([make] { return engine::Ptr<Request>(make()); }),
            SuccessFunc([](engine::Ptr<Request> r) { return static_cast<R&>(*r).state() == R::RequestState::Success; }),
            RequestFunc([use](engine::Ptr<Request> r) { use(static_cast<R&>(*r)); }),
            RequestFunc([](engine::Ptr<Request> r) { static_cast<R&>(*r).Dispose(); }));
        return Begin(fetch);
    }

    bool isDone() override { return _isDone; }
    void OnStart() override;
    void OnUpdate() override {}
    engine::Routine StartRequest();
    void WaitMessageBox(const std::string& title, const std::string& text);
    /// The dialog by itself, for who has other work to take up again: reconnect, or quit the game.
    static void AskToReconnect(const std::string& title, const std::string& text, engine::Callback<void()> reconnect);

private:
    static engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> Begin(engine::Ptr<ForceSuccessRequest> request);
    engine::Routine Attempt(engine::Ptr<ForceSuccessRequest> alive);

    bool _isDone = false;
    CreateFunc createFunc;
    RequestFunc calbackFunc;
    SuccessFunc successFunc;
    RequestFunc clearFunc;
    engine::Ptr<Request> request;
};
