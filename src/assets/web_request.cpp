/*
 * Runs an HTTP transfer or the reading of a packaged file as a request with a small state machine.
 * `OnStart` sends the transfer and enters Loading, `OnUpdate` polls it, and Success or Error
 * follows once it has ended. The body stays in the transfer, so text must be read before
 * `Dispose`, which aborts the transfer and leaves the state None. A request starts at most once,
 * since nothing leads back to NotStart.
 */
#include "assets/web_request.h"

#include <chrono>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "engine/base/text.h"
#include "engine/scene/clock.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

// `prepared_` is declared before `_url`, so it copies `url` before the move empties it.
WebRequest::WebRequest(std::string url, float waitContinuedTime)
    : prepared_(url), _url(std::move(url)), _waitContinuedTime(waitContinuedTime) {}
WebRequest::~WebRequest() {
    Dispose();
}

float WebRequest::progress() {
    if (isDone()) return 1;
    return _request ? _request->Progress() : 0;
}
// Its own message, for a missing transfer or a timeout, goes before the transfer's. After
// `Dispose` a request that had succeeded reports "other error", so the error must be read first.
std::string WebRequest::error() {
    if (!_error.empty()) return _error;
    if (_request) return _request->Error();
    return _state == RequestState::NotStart ? "" : "other error";
}
std::optional<std::string> WebRequest::text() const {
    return _request ? std::optional(_request->Body()) : std::nullopt;
}

void WebRequest::OnStart() {
    if (_state != RequestState::NotStart) return;  // disposed before it began
    _state = RequestState::Loading;
    _timer = engine::Clock::Current().realTime;
    _request = engine::Http::Send(std::exchange(prepared_, {}));
    preDownload_ = 0;
}

void WebRequest::OnUpdate() {
    if (_state != RequestState::Loading) return;
    if (!_request) {
        _error = engine::Print("Request is null! {}", _url);
        _state = RequestState::Error;
        return;
    }
    double now = engine::Clock::Current().realTime;
    // With a window of 5 seconds, a request that has 300 bytes at 5.1 starts a new window there
    // and is aborted after 10.1 if it still has 300. Silence that begins early in a window can so
    // last nearly two windows. A transfer found done only at the window's end gets a new window
    // too, and the next update settles its state.
    if (_waitContinuedTime == 0 || now - _timer <= double(_waitContinuedTime)) {
        if (_request->IsDone()) _state = _request->Error().empty() ? RequestState::Success : RequestState::Error;
        return;
    }
    // Looked at only now, at the window's end: whatever came since its start keeps the request alive.
    if (int64_t received = _request->Received(); received != preDownload_ || _request->IsDone()) {
        _timer = now;
        preDownload_ = received;
        return;
    }
    _request->Abort();
    _error = engine::Print("Request is timeout! {}", _url);
    _state = RequestState::Error;
}

// The pointer is emptied before the abort, so a second call, such as the destructor's, aborts
// nothing.
void WebRequest::Dispose() {
    if (auto request = std::exchange(_request, nullptr)) request->Abort();
    _state = RequestState::None;
}

Ptr<AsyncRequestEnumerator> BeginFetch(AsyncRequest* request) {
    return FrameworkFacade::asyncManager()->StartRequest(request);
}

// --- packaged files -------------------------------------------------------------------------------------------------

static int32_t TickCount() {
    // Milliseconds cut to 32 bits: the count turns negative after 2147483647, so it serves as a
    // changing stamp, not as a time.
    return int32_t(
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
            .count());
}

/// A plain path is a packaged file.
static std::string AddressOf(const std::string& path) {
    return path.find("://") == path.npos ? "file://" + path : path;
}

BuildInFileLoader::BuildInFileLoader(const std::string& path) : _path(path) {
    // The stamp becomes part of `_path`, so `path()` and the error text show it too.
    if (path.find("http://") != path.npos) _path = engine::Print("{}?timestamp={}", path, TickCount());
}
BuildInFileLoader::~BuildInFileLoader() {
    Dispose();
}

std::optional<std::string> BuildInFileLoader::text() const {
    return _www ? std::optional(_www->Body()) : std::nullopt;
}

void BuildInFileLoader::OnStart() {
    if (_state != RequestState::NotStart) return;
    engine::HttpRequest request(AddressOf(_path));
    request.answerSeconds = request.stallSeconds = 10;  // a silent server is one that is gone
    _www = engine::Http::Send(std::move(request));
    _state = RequestState::Loading;
}
void BuildInFileLoader::OnUpdate() {
    if (_state != RequestState::Loading) return;
    if (!_www) {
        _error = engine::Print("WWW is null! {}", _path);
        _state = RequestState::Error;
    } else if (_www->IsDone()) {
        // Copied out of the transfer, so the error outlives `Dispose`, unlike the text.
        _error = _www->Error();
        _state = _error.empty() ? RequestState::Success : RequestState::Error;
    }
}
void BuildInFileLoader::Dispose() {
    if (auto transfer = std::exchange(_www, nullptr)) transfer->Abort();
    _state = RequestState::None;
}

DESCRIBE(WebRequest::RequestState) {
    type.Name("ZQ.Mgr.WebRequest.RequestState");
    int64_t i = 0;
    // Values are numbered by position, None 0 to Error 4, so the names must keep the order of the
    // enum.
    for (const char* name : {"None", "NotStart", "Loading", "Success", "Error"})
        type.Value(name, WebRequest::RequestState(i++));
}
DESCRIBE(BuildInFileLoader::RequestState) {
    type.Name("ZQ.Mgr.BuildInFileLoader.RequestState");
    int64_t i = 0;
    for (const char* name : {"None", "NotStart", "Loading", "Success", "Error"})
        type.Value(name, BuildInFileLoader::RequestState(i++));
}
DESCRIBE(WebRequest) {
    type.Base<AsyncRequest>();
    type.Constructor<std::string, float>();
    type.Properties<&WebRequest::state, &WebRequest::text, &WebRequest::data>();
    type.Methods<&WebRequest::Dispose>();
}
DESCRIBE(BuildInFileLoader) {
    type.Base<AsyncRequest>();
    type.Constructor<std::string>();
    type.Properties<&BuildInFileLoader::path, &BuildInFileLoader::state, &BuildInFileLoader::text,
                    &BuildInFileLoader::data>();
    type.Methods<&BuildInFileLoader::Dispose>();
}
}  // namespace ZQ::Mgr
