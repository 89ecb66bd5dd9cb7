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

/// Lets go of a request when the routine that waits for it ends, in whatever way.
/// Example: auto list = engine::Make<WebRequest>(address, 5); DisposeAtEnd end{list};
template <class T>
struct DisposeAtEnd {
    Ptr<T> request;
    ~DisposeAtEnd() { request->Dispose(); }
};

/// Reads a packaged file by its "file://" address, or a remote one past all caches.
class BuildInFileLoader final : public AsyncRequest {
public:
    enum class RequestState { None, NotStart, Loading, Success, Error };

    explicit BuildInFileLoader(const std::string& path);
    ~BuildInFileLoader() override;
    const std::string& path() const { return _path; }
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
