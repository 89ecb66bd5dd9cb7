/*
 * Carries a reference-counted load from its start to its end and tells those who wait for it. Load
 * runs the task's LoadAsync inside a wrapping routine, on the loader's host or to its end within
 * the call; the subclass reports through SetDone or SetError, which run the queued actions.
 * Requests hold the task by its count, and the last Release destroys it and stops a load still
 * running. A task starts with a count of 1 that belongs to its creator, so whoever makes one must
 * give that reference back.
 */
#include "assets/load_task.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace Framework {

void BaseTask::SetDone(engine::Object* result) {
    res = result;
    m_IsDone = true;
    DoCallback();
}

/// What a task for the same path passes on was told when that failed: a picture in a bundle, a template's instance.
static bool IsTold(const std::string& error, const std::string& path) {
    // The 7 is the length of ", path:". Example: the error "no file, path:ui/a" and the path
    // "UI/A.png" give "ui/a", with which "ui/a.png" starts, so the failure counts as told and
    // isn't logged again.
    const size_t last = error.rfind(", path:");
    return last != error.npos && engine::ToLower(path).starts_with(engine::ToLower(error.substr(last + 7)));
}

// The result and the error are set before the actions run, since these read them through their
// requests.
void BaseTask::SetError(const std::string& error) {
    res = nullptr;
    m_Error = error + ", path:" + path;
    m_IsDone = true;
    if (!IsTold(error, path)) engine::Error("{}", m_Error);
    DoCallback();
}

void BaseTask::DoCallback() {
    Ptr<BaseTask> alive(this);  // an action may dispose the last request
    engine::CallScope scope;
    // The list is emptied before the first call, so no action runs twice, even if one of them
    // leads back here. An exception ends only its own action; the rest still run.
    for (auto& action : std::exchange(callback, {})) {
        try {
            action.call();
        } catch (const std::exception& error) {
            engine::Error("a completion of {} failed: {}", path, error.what());
        }
    }
}

void BaseTask::Release() {
    if (refCount <= 0) return engine::Error("task {} is already destroyed!!!", path);
    if (--refCount == 0) Destroy();
}

void BaseTask::Destroy() {
    res = nullptr;
    callback.clear();
    StopLoad();
}

void BaseTask::StopLoad() {
    if (!m_coLoad) return;
    // Both members are cleared before the stop, so a nested call returns at once, and the local
    // handle keeps the routine while it is being stopped. A task that is already done, say when an
    // action of SetDone disposes it, keeps its result state and isn't marked as canceled.
    auto run = std::exchange(m_coLoad, nullptr);
    auto routine = std::exchange(m_Enumerator, {});
    ResourceManager::StopRoutine(run.Get());
    if (!m_IsDone) Cancel();
}

/// A routine that still waits for it goes on, and finds out.
void BaseTask::Cancel() {
    m_IsDone = canceled_ = true;
    m_Error = "request canceled, path:" + path;
}

void BaseTask::ForceClear() {
    StopLoad();
    Destroy();
}

// The routine owns a reference to its task through `self`, so the task's memory outlasts each
// wait. Clearing the two members at the end is what makes isLoading false.
engine::Routine BaseTask::DoLoadAsync(Ptr<BaseTask> self) {
    engine::Routine load = self->LoadAsync();
    co_await load;
    self->m_Enumerator = {};
    self->m_coLoad = nullptr;
}

void BaseTask::Load(bool async) {
    Ptr<BaseTask> alive(this);
    StopLoad();
    // Only a canceled task goes back to not done; one that failed by itself keeps its error here.
    if (std::exchange(canceled_, false)) {
        m_IsDone = false;
        m_Error.clear();
    }
    if (!async) return LoadSync();
    m_Enumerator = DoLoadAsync(alive);
    engine::Routine started = m_Enumerator;  // the first step may already be the last
    auto run = ResourceManager::StartRoutine(started);
    // A load that ended in its first step has already cleared the members, so a finished run must
    // not be stored: isLoading would stay true.
    m_coLoad = run && !run->Done() ? run : nullptr;
    if (!m_coLoad) m_Enumerator = {};
    if (!run) SetError("nothing can be loaded while the loader's object is inactive");
}

void BaseTask::LoadSync() {
    engine::Routine load = DoLoadAsync(this);
    FinishNow(load.Shared());
}

void BaseTask::WaitForLoad() {
    if (!m_Enumerator) return;
    // The copy is needed because DoLoadAsync clears m_Enumerator as it ends, in the middle of
    // FinishNow.
    engine::Routine running = m_Enumerator;
    FinishNow(running.Shared());
}

// --- the handle -----------------------------------------------------------------------------------------------------

BaseRequest::BaseRequest(Ptr<BaseTask> task) : task_(std::move(task)) {
    task_->Retain();
}

engine::SceneObject* BaseRequest::sceneObject() const {
    engine::Object* result = res();
    if (auto* loaded = dynamic_cast<engine::Template*>(result)) return loaded->Root();
    return dynamic_cast<engine::SceneObject*>(result);
}

void BaseRequest::AddAction(engine::Callback<void()> action) {
    if (!task_) return;
    if (task_->isDone()) return action();
    static int64_t lastOwner = 0;
    // Numbers are given out once and not reused, so Dispose can take out this request's actions
    // and leave those of other requests on the same task.
    if (!actionOwner_) actionOwner_ = ++lastOwner;
    task_->callback.push_back({actionOwner_, std::move(action)});
}

void BaseRequest::WaitForLoad() {
    if (Ptr<BaseTask> task = task_) task->WaitForLoad();
}
bool BaseRequest::StepByHand() {
    WaitForLoad();
    return false;
}

void BaseRequest::Dispose() {
    if (!task_) return;
    Ptr<BaseRequest> alive(this);  // the task may hold the last reference
    // Emptying task_ first makes a second Dispose harmless and lets the request report "request
    // canceled" from here on.
    Ptr<BaseTask> task = std::exchange(task_, nullptr);
    if (actionOwner_) std::erase_if(task->callback, [&](auto& action) { return action.owner == actionOwner_; });
    task->Release();
}

// --- companions -----------------------------------------------------------------------------------------------------

bool WaitAll::Step() {
    // Only the first unfinished request is stepped; when its Step returns false, the next one gets
    // its turn within the same call. Null entries count as done.
    for (auto& request : m_Requests)
        if (request && !request->Done() && request->Step()) return true;
    return false;
}
bool WaitAll::Over() {
    for (auto& request : m_Requests)
        if (request && !request->Done()) return request->Over();
    return true;
}
bool WaitAll::Done() const {
    return std::ranges::all_of(m_Requests, [](auto& request) { return !request || request->Done(); });
}
bool WaitAll::StepByHand() {
    for (auto& request : m_Requests)
        if (request && !request->Done()) FinishNow(request);
    return false;
}

void DisposeOnDestroy::Add(engine::SceneObject* object, Ptr<engine::Counted> disposable) {
    // What is turned away here isn't disposed; that stays with the caller. WhenEnded relies on
    // this test when it casts without checking.
    if (!object || !object->Alive() || !dynamic_cast<engine::Disposable*>(disposable.Get())) return;
    object->GetOrAddComponent<DisposeOnDestroy>()->disposables.push_back(std::move(disposable));
}
void DisposeOnDestroy::WhenEnded() {
    for (auto& disposable : std::exchange(disposables, {}))
        dynamic_cast<engine::Disposable*>(disposable.Get())->Dispose();
}

DESCRIBE(BaseTask) {
    type.Base<engine::Counted>();
    type.State<&BaseTask::path>("path").readOnly = true;
    type.State<&BaseTask::refCount>("refCount").readOnly = true;
    type.Properties<&BaseTask::progress, &BaseTask::isDone, &BaseTask::isError, &BaseTask::isLoading,
                    &BaseTask::error>();
    type.State<&BaseTask::res>("res").readOnly = true;
    type.Methods<&BaseTask::Retain, &BaseTask::Release, &BaseTask::WaitForLoad, &BaseTask::StopLoad,
                 &BaseTask::ForceClear>();
}
DESCRIBE(BaseRequest) {
    type.Base<engine::Steppable>();
    type.Summary("A hold on something that is loaded or on its way.");
    type.Properties<&BaseRequest::path, &BaseRequest::progress, &BaseRequest::isLoading, &BaseRequest::isDone,
                    &BaseRequest::isError, &BaseRequest::error, &BaseRequest::disposed, &BaseRequest::res,
                    &BaseRequest::asset, &BaseRequest::sceneObject>();
    type.Methods<&BaseRequest::AddAction, &BaseRequest::Start, &BaseRequest::WaitForLoad, &BaseRequest::Dispose>();
}
DESCRIBE(WaitAll) {
    type.Base<engine::Steppable>();
    type.Constructor<std::vector<Ptr<engine::Steppable>>>();
}
DESCRIBE(DisposeOnDestroy) {
    type.Base<engine::Component>();
    type.Statics<&DisposeOnDestroy::Add>();
}
}  // namespace Framework

GROWS(Framework::DisposeOnDestroy::disposables);
