#pragma once
#include <memory>
#include <optional>
#include <string>

#include "assets/async_request.h"
#include "engine/http/http.h"

/// Downloads and packaged files as requests. Neither tries again by itself; `Dispose` lets go of what came.
/// Threads: main thread.
/// Example:
///     auto list = engine::Make<WebRequest>(address, 5);
///     auto wait = manager->StartRequest(list.Get());
///     co_await wait;
///     if (list->error().empty()) Read(*list->text());
///     list->Dispose();
namespace ZQ::Mgr {

/// Gives up when nothing arrives for a whole window of `waitContinuedTime` seconds.
class WebRequest final : public AsyncRequest {
public:
    enum class RequestState { None, NotStart, Loading, Success, Error };

    WebRequest(std::string url, float waitContinuedTime);
    /// One that was prepared: with tries, a file to save to, or a body to send. Its own limits of time hold.
    explicit WebRequest(engine::HttpRequest prepared) : prepared_(std::move(prepared)), _url(prepared_.address) {}
    ~WebRequest() override;
    RequestState state() const { return _state; }
    /// None before the start and after `Dispose`.
    const engine::HttpTransfer* transfer() const { return _request.get(); }
    engine::HttpFault fault() const { return _request ? _request->Fault() : engine::HttpFault::None; }
    /// None after `Dispose`.
    std::optional<std::string> text() const;
    std::optional<std::string> data() const { return text(); }
    void Dispose();

    bool isDone() override { return _state != RequestState::NotStart && _state != RequestState::Loading; }
    float progress() override;
    std::string error() override;
    void OnStart() override;
    void OnUpdate() override;

private:
    engine::HttpRequest prepared_;
    std::shared_ptr<engine::HttpTransfer> _request;
    std::string _url, _error;
    double _timer = 0;
    float _waitContinuedTime = 0;  // 0: no window
    int64_t preDownload_ = 0;      // bytes at the start of the window: a body of unknown length has no progress
    RequestState _state = RequestState::NotStart;
};

/// A request under way for a routine, let go of when the routine ends, in whatever way. True once it has succeeded.
/// Example: Fetched<WebRequest> list(address, 5); co_await list.arrival; if (list) Read(*list->text());
template <class R>
class Fetched {
public:
    template <class... A>
    explicit Fetched(A&&... arguments)
        : request_(engine::Make<R>(std::forward<A>(arguments)...)), arrival(BeginFetch(request_.Get())) {}
    ~Fetched() { request_->Dispose(); }
    Fetched(const Fetched&) = delete;
    R* operator->() const { return request_.Get(); }
    explicit operator bool() const { return request_->state() == R::RequestState::Success; }

private:
    const Ptr<R> request_;

public:
    const Ptr<AsyncRequestEnumerator> arrival;
};
Ptr<AsyncRequestEnumerator> BeginFetch(AsyncRequest* request);

/// Reads a packaged file by its "file://" address, or a remote one past all caches.
class BuildInFileLoader final : public AsyncRequest {
public:
    enum class RequestState { None, NotStart, Loading, Success, Error };

    explicit BuildInFileLoader(const std::string& path);
    ~BuildInFileLoader() override;
    const std::string& path() const { return _path; }
    engine::HttpFault fault() const { return _www ? _www->Fault() : engine::HttpFault::None; }
    RequestState state() const { return _state; }
    /// None before the start and after `Dispose`.
    std::optional<std::string> text() const;
    std::optional<std::string> data() const { return text(); }
    void Dispose();

    bool isDone() override { return _state != RequestState::NotStart && _state != RequestState::Loading; }
    std::string error() override { return _error; }
    void OnStart() override;
    void OnUpdate() override;

private:
    std::string _path, _error;
    std::shared_ptr<engine::HttpTransfer> _www;
    RequestState _state = RequestState::NotStart;
};
}  // namespace ZQ::Mgr
