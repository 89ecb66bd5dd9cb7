#include "assets/async_request_manager.h"

#include <algorithm>

#include "assets/bundle_request.h"
#include "core/app_facade.h"
#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

// --- one request ----------------------------------------------------------------------------------------------------

void AsyncRequest::Start() {
    Ptr<AsyncRequest> alive(this);
    AsyncRequestManager* manager = FrameworkFacade::asyncManager();
    if (!manager) return engine::Error("a request was started before START_UP made the request manager");
    manager->HoldRequest(this);
    if (std::exchange(isStared, true)) return;
    OnStart();
}

void AsyncRequest::Update() {
    Ptr<AsyncRequest> alive(this);
    OnUpdate();
    if (!isDone()) return;
    for (auto& action : std::exchange(actions, {})) {
        try {
            action();
        } catch (const std::exception& error) {
            engine::LogException(error, "a request's completion");
        }
    }
}

void AsyncRequest::SetAction(AsyncRequestAction action) {
    actions.clear();
    if (action) actions.push_back(std::move(action));
}

Ptr<AsyncRequestEnumerator> AsyncRequest::enumerator() {
    if (!_enumerator) _enumerator = new AsyncRequestEnumerator(this);
    return _enumerator;
}

// --- all of them ----------------------------------------------------------------------------------------------------

void AsyncRequestManager::AddOnce(List& list, const Ptr<AsyncRequest>& request) {
    if (std::ranges::find(list, request) == list.end()) list.push_back(request);
}

void AsyncRequestManager::HoldRequest(AsyncRequest* request) {
    if (!request) throw engine::ScriptError("AsyncRequest is null!");
    if (dynamic_cast<BundleRequest*>(request)) {
        if (brListLoading.size() >= BUNDLE_LOADING_LIMIT) return brQueuePending.push_back(request);
        brListLoading.push_back(request);
    }
    AddOnce(newRequests, request);
}

void AsyncRequestManager::HoldWait(Ptr<Utility::CustomWaitUntil> wait) {
    if (wait && std::ranges::find(waitUntilList, wait) == waitUntilList.end()) waitUntilList.push_back(wait);
}

Ptr<AsyncRequestEnumerator> AsyncRequestManager::StartRequest(AsyncRequest* request) {
    if (!request) throw engine::ScriptError("AsyncRequest is null!");
    request->Start();
    return request->enumerator();
}

static engine::Routine WaitForRequest(Ptr<AsyncRequestEnumerator> wait) {
    co_await wait;
}
Ptr<engine::RoutineRun> AsyncRequestManager::StartRequestCompatibility(AsyncRequest* request) {
    return StartRoutine(WaitForRequest(StartRequest(request)));
}

void AsyncRequestManager::EachFrame(float) {
    auto guarded = [](auto&& call) {
        try {
            call();
        } catch (const std::exception& error) {
            engine::LogException(error, "a request's step");
        }
    };
    auto waits = waitUntilList;  // an action may start others
    for (auto& wait : waits) {
        bool done = false;
        guarded([&] {
            wait->Update();
            done = wait->isDone();
        });
        if (done) std::erase(waitUntilList, wait);
    }
    while (brListLoading.size() < BUNDLE_LOADING_LIMIT && !brQueuePending.empty()) {
        brListLoading.push_back(brQueuePending.front());
        AddOnce(newRequests, brQueuePending.front());
        brQueuePending.pop_front();
    }
    for (auto& request : std::exchange(newRequests, {})) AddOnce(requests, request);
    if (requests.empty()) return;
    for (size_t i = 0; i < requests.size(); ++i) {  // what is registered meanwhile waits in newRequests
        Ptr<AsyncRequest> request = requests[i];
        guarded([&] { request->Update(); });
    }
    auto done = [&](auto& request) {
        bool over = false;
        guarded([&] { over = request->isDone(); });
        return over;
    };
    std::erase_if(requests, done);
    std::erase_if(brListLoading, done);
}

DESCRIBE(AsyncRequest) {
    type.Base<engine::Counted>();
    type.Summary("Work that finishes later.");
    type.Properties<&AsyncRequest::isDone, &AsyncRequest::progress, &AsyncRequest::error, &AsyncRequest::enumerator>();
    type.Methods<&AsyncRequest::Start, &AsyncRequest::Update, &AsyncRequest::AddAction, &AsyncRequest::SetAction>();
}
DESCRIBE(AsyncRequestEnumerator) {
    type.Base<engine::Steppable>();
    type.Properties<&AsyncRequestEnumerator::keepWaiting>();
}
DESCRIBE(AsyncRequestManager) {
    type.Base<Core::UIPage>();
    type.Summary("Steps all started requests once a frame.");
    type.Methods<&AsyncRequestManager::HoldRequest, &AsyncRequestManager::HoldWait, &AsyncRequestManager::StartRequest,
                 &AsyncRequestManager::StartRequestCompatibility>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::AsyncRequestManager::brQueuePending);
GROWS(ZQ::Mgr::AsyncRequestManager::waitUntilList);
