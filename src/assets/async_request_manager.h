#pragma once
#include <deque>
#include <vector>

#include "assets/async_request.h"
#include "core/ui_page.h"
#include "core/utility/custom_wait_until.h"

/// Steps all started requests once a frame, asks the waits, and lets 32 bundle requests be stepped at a time.
/// A request that fails in its own step is logged and goes on with the next frame; the others don't notice.
/// Threads: main thread.
namespace ZQ::Mgr {

class AsyncRequestManager final : public Core::UIPage {
public:
    static constexpr int BUNDLE_LOADING_LIMIT = 32;

    /// Throws for none.
    void HoldRequest(AsyncRequest* request);
    void HoldWait(Ptr<Utility::CustomWaitUntil> wait);
    /// Starts it and gives what a routine waits for.
    Ptr<AsyncRequestEnumerator> StartRequest(AsyncRequest* request);
    /// Starts it and a routine of the manager that waits for it.
    Ptr<engine::RoutineRun> StartRequestCompatibility(AsyncRequest* request);

    void EachFrame(float seconds) override;
    size_t BundlePlaces() const { return brListLoading.size(); }
    size_t PendingBundles() const { return brQueuePending.size(); }

private:
    using List = std::vector<Ptr<AsyncRequest>>;
    static void AddOnce(List& list, const Ptr<AsyncRequest>& request);
    List requests, newRequests;
    List brListLoading;  // one request may hold several places
    std::deque<Ptr<AsyncRequest>> brQueuePending;
    std::vector<Ptr<Utility::CustomWaitUntil>> waitUntilList;
};
}  // namespace ZQ::Mgr
