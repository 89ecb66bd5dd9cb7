#pragma once
#include <functional>
#include <string>

#include "assets/async_request.h"
#include "engine/http/http.h"

/// File downloads with one limit of time for all: connecting and answering, and each pause between two pieces, may take
/// `Timeout` milliseconds; a slow but moving download has no limit. Without a proxy.
/// Threads: the two functions are called on the transfer's own thread, where they must be quick; `Counted` tokens may
/// be held there. Example:
///     WebClientRe client(10000);
///     client.DownloadFileCompleted = [](const WebClientRe::Result& result) { ... };
///     client.DownloadFileAsync(address, path, job);          // goes on when `client` is gone
namespace ZQ::Mgr {

class WebClientRe final : public engine::Counted {
public:
    struct Result {
        std::string error;  // of a 404 "The remote server returned an error: (404) Not Found"
        bool cancelled = false;
        engine::Ptr<engine::Counted> userState;
        const engine::HttpTransfer& transfer;
    };

    explicit WebClientRe(int32_t timeout) : Timeout(timeout) {}
    int32_t Timeout;
    /// Gets the token and the bytes so far; the answer is a pause in seconds for this transfer alone.
    std::function<double(const engine::Ptr<engine::Counted>& userState, int64_t received)> DownloadProgressChanged;
    std::function<void(const Result&)> DownloadFileCompleted;
    /// What arrives must have so many bytes; -1: any number. The file appears when it is whole.
    int64_t wantedSize = -1;
    std::string wantedMd5;
    int32_t retries = 0;  // with growing pauses, before a failure is told

    void DownloadFileAsync(const std::string& address, const std::string& path,
                           engine::Ptr<engine::Counted> userState = nullptr);
    void CancelAsync();

private:
    std::shared_ptr<engine::HttpTransfer> transfer_;
};

/// One file as a request.
class WebClientReRequest final : public AsyncRequest {
public:
    enum class RequestState { None, NotStart, Loading, Success, Error };

    WebClientReRequest(std::string path, std::string localPath);
    ~WebClientReRequest() override { Dispose(); }

    RequestState state() const { return _state; }
    engine::HttpFault fault() const { return _www ? _www->Fault() : engine::HttpFault::None; }
    bool isDone() override { return _state != RequestState::NotStart && _state != RequestState::Loading; }
    std::string error() override { return _error; }
    void OnStart() override;
    void OnUpdate() override;
    void Dispose();

private:
    std::string _path, _localPath, _error;
    std::shared_ptr<engine::HttpTransfer> _www;
    RequestState _state = RequestState::NotStart;
};
}  // namespace ZQ::Mgr
