/*
 * Wraps the engine's HTTP transfers in two forms: a client that reports through callbacks, and a
 * request that is polled by OnUpdate. Both build their transfer with TimedRequest and word
 * failures with ErrorText. The request moves from NotStart through Loading to Success or Error,
 * and Dispose puts it to None from wherever it is.
 */
#include "update/web_client.h"

#include "core/game_log.h"
#include "engine/base/text.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

static engine::HttpRequest TimedRequest(const std::string& address, const std::string& path, int32_t timeout) {
    engine::HttpRequest request(address);
    request.saveTo = path;
    // Dividing by 1000.0 keeps fractions: 1500 milliseconds become 1.5 seconds, not 1.
    request.answerSeconds = request.stallSeconds = timeout / 1000.0;
    request.useProxy = false;
    return request;
}
static std::string ErrorText(const engine::HttpTransfer& transfer) {
    // Only these two faults are told by status number and text; others pass on the transfer's own
    // words.
    if (transfer.Fault() != engine::HttpFault::Status && transfer.Fault() != engine::HttpFault::Server)
        return transfer.Error();
    return engine::Print("The remote server returned an error: ({}) {}", transfer.Status(), transfer.StatusText());
}

// Settings and callbacks are copied into the request, so changing them on the client afterwards
// doesn't touch a running download.
void WebClientRe::DownloadFileAsync(const std::string& address, const std::string& path,
                                    engine::Ptr<engine::Counted> userState) {
    engine::HttpRequest request = TimedRequest(address, path, Timeout);
    request.wantedSize = wantedSize;
    request.wantedMd5 = wantedMd5;
    request.retries = retries;
    request.doneOnTransferThread = true;
    if (DownloadProgressChanged)
        request.progress = [told = DownloadProgressChanged, userState](engine::HttpTransfer& transfer) {
            return told(userState, transfer.Received());
        };
    if (DownloadFileCompleted)
        request.done = [told = DownloadFileCompleted, userState](engine::HttpTransfer& transfer) {
            // A cancelled download is told with an empty error, so the callback must look at
            // `cancelled` before it takes an empty error for success.
            const bool cancelled = transfer.Fault() == engine::HttpFault::Aborted;
            told({cancelled ? "" : ErrorText(transfer), cancelled, userState, transfer});
        };
    // A second download replaces the handle, and CancelAsync then reaches just the newer one.
    transfer_ = engine::Http::Send(std::move(request));
}
void WebClientRe::CancelAsync() {
    if (transfer_) transfer_->Abort();
}

WebClientReRequest::WebClientReRequest(std::string path, std::string localPath)
    : _path(std::move(path)), _localPath(std::move(localPath)) {}
void WebClientReRequest::OnStart() {
    if (_state != RequestState::NotStart) return;  // disposed before it began
    engine::HttpRequest request = TimedRequest(_path, _localPath, 10000);
    // 256 << 20 is 268435456 bytes, or 256 MB.
    request.mostBytes = 256 << 20;  // it is a list
    _www = engine::Http::Send(std::move(request));
    _state = RequestState::Loading;
}
void WebClientReRequest::OnUpdate() {
    // In Loading _www is set: OnStart fills it before the state changes, and Dispose leaves
    // Loading when it empties it.
    if (_state != RequestState::Loading || !_www->IsDone()) return;
    if (_www->Fault() == engine::HttpFault::None) {
        _state = RequestState::Success;
        return;
    }
    _error = ErrorText(*_www);
    _state = RequestState::Error;
    Utility::GameLog::Log("UpdateResource res_files_diff_info  下载失败" + _path + " error " + _error);
}
void WebClientReRequest::Dispose() {
    // The handle is emptied first, so a second Dispose, such as the destructor's, finds nothing to
    // abort.
    if (auto transfer = std::exchange(_www, nullptr)) transfer->Abort();
    _state = RequestState::None;
}

DESCRIBE(WebClientReRequest::RequestState) {
    type.Name("ZQ.Mgr.WebClientReRequest.RequestState");
    type.Value("None", WebClientReRequest::RequestState::None);
    type.Value("NotStart", WebClientReRequest::RequestState::NotStart);
    type.Value("Loading", WebClientReRequest::RequestState::Loading);
    type.Value("Success", WebClientReRequest::RequestState::Success);
    type.Value("Error", WebClientReRequest::RequestState::Error);
}
DESCRIBE(WebClientReRequest) {
    type.Base<AsyncRequest>();
    type.Summary("Downloads one address into one file.");
    type.Constructor<std::string, std::string>();
    type.Properties<&WebClientReRequest::state>();
    type.Methods<&WebClientReRequest::Dispose>();
}
}  // namespace ZQ::Mgr
