#pragma once
#include <functional>
#include <string>

#include "assets/async_request.h"
#include "engine/http/http.h"
#include "update/updater_model.h"

/// A request that is only done when an inner one has succeeded. After each failure the player is asked: reconnect, or
/// quit the game. So a routine that waits for it never sees a failure. Threads: main thread.
/// Example:
///     auto make = [url] { return engine::Make<ZQ::Mgr::WebRequest>(url, 5); };
///     auto read = [this](ZQ::Mgr::WebRequest& request) { list = FileList::FromServer(*request.text(), "the list"); };
///     auto list = ForceSuccessRequest::Fetch<ZQ::Mgr::WebRequest>(launcher, url, make, read);
///     co_await list;
class ForceSuccessRequest final : public ZQ::Mgr::AsyncRequest {
public:
    using Request = ZQ::Mgr::AsyncRequest;
    using CreateFunc = engine::Callback<engine::Ptr<Request>()>;
    using SuccessFunc = engine::Callback<bool(engine::Ptr<Request>)>;
    using RequestFunc = engine::Callback<void(engine::Ptr<Request>)>;

    void Init(CreateFunc create, SuccessFunc success, RequestFunc callback, RequestFunc clear);

    /// Starts one for requests with a state `Success`, and gives what a routine waits for. `read` gets what came; a
    /// JsonError from it is a failure as well: networks that want a login first answer everything with a page of
    /// theirs. Each failure is a line on the launcher.
    template <class R, class Make, class Read>
    static engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> Fetch(engine::Ptr<UpdaterUIModel> launcher, std::string address,
                                                              Make make, Read read) {
        auto fetch = engine::Make<ForceSuccessRequest>();
        fetch->launcher_ = launcher;
        fetch->Init(CreateFunc([make] { return engine::Ptr<Request>(make()); }),
                    SuccessFunc([self = fetch.Get(), address, read](engine::Ptr<Request> r) {
                        auto& request = static_cast<R&>(*r);
                        if (request.state() == R::RequestState::Success)
                            return self->IsRead(address, [&] { read(request); });
                        return self->Fail(UpdaterErrorType::WebRequestError, address, request.error(), request.fault());
                    }),
                    RequestFunc([](engine::Ptr<Request>) {}),
                    RequestFunc([](engine::Ptr<Request> r) { static_cast<R&>(*r).Dispose(); }));
        return Begin(fetch);
    }

    bool isDone() override { return _isDone; }
    void OnStart() override;
    void OnUpdate() override {}
    engine::Routine StartRequest();
    void WaitMessageBox(const std::string& title, const std::string& text);
    /// The dialog by itself, for who has other work to take up again: reconnect, or quit the game. It says in plain words
    /// what is wrong. The launcher's status line, which has the error as the log tells it, is hidden meanwhile.
    static void AskToReconnect(const engine::Ptr<UpdaterUIModel>& launcher, engine::HttpFault fault,
                               engine::Callback<void()> reconnect);

private:
    static void Ask(const engine::Ptr<UpdaterUIModel>& launcher, engine::Callback<void()> again,
                    const std::string& title, const std::string& text, const char* label = "重新链接");
    static engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> Begin(engine::Ptr<ForceSuccessRequest> request);
    bool IsRead(const std::string& address, const std::function<void()>& read);
    bool Fail(UpdaterErrorType type, const std::string& address, const std::string& problem, engine::HttpFault fault);
    engine::Callback<void()> Again();
    engine::Routine Attempt(engine::Ptr<ForceSuccessRequest> alive);

    engine::Ptr<UpdaterUIModel> launcher_;               // hears of failures, if there is one
    engine::HttpFault fault_ = engine::HttpFault::None;  // of the last attempt
    bool _isDone = false;
    CreateFunc createFunc;
    RequestFunc calbackFunc;
    SuccessFunc successFunc;
    RequestFunc clearFunc;
    engine::Ptr<Request> request;
};
