/*
 * Runs queued load tasks a few at a time, driven by one component that ticks every enabled queue
 * after the frame. A task waits in the queue, passes its before-callback, runs while it is asked
 * each tick whether it has finished, and then gets its after-callback. Callbacks may push, stop or
 * destroy queues, so the loops work on copies and look entries up again. Two load tasks, for an
 * asset and for a pooled instance, plug into this cycle.
 */
#include "assets/task_queue.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "core/game_log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

// The number is unique within the queue and identifies the task once it has been copied or moved.
void TaskQueuedScheduler::PushTask(Ptr<ITaskBody> body, Before before, After after) {
    taskQueue.push_back({std::move(body), std::move(before), std::move(after), ++lastNumber_});
}
// The action runs as the before-callback and answers false, so it never takes a running slot and
// the queue goes straight on to the next entry. It still waits its turn, and for a free slot.
void TaskQueuedScheduler::PushAction(std::function<void()> action) {
    PushTask(nullptr, [action = std::move(action)](ITaskBody*) {
        if (action) action();
        return false;
    });
}
void TaskQueuedScheduler::PushAsyncAction(engine::Routine routine) {
    PushTask(engine::Make<EnumrableTaskBody>(std::move(routine)));
}

// The list is emptied before the tasks are destroyed, so calls made from Destroy see a queue with
// nothing running. Waiting tasks are simply dropped, and no after-callback is called.
void TaskQueuedScheduler::StopAllTask() {
    taskQueue.clear();
    for (auto& task : std::exchange(runningTaskes, {}))
        if (task.task) task.task->Destroy();
}

void TaskQueuedScheduler::UpdateTaskes() {
    // Actions may push, stop everything, or end this queue: entries are found again by their numbers.
    Ref<TaskQueuedScheduler> alive = this;
    // The copy also keeps the task bodies alive while callbacks change the real list.
    std::vector<Task> running = runningTaskes;
    auto place = [&](const Task& task) { return std::ranges::find(runningTaskes, task.number, &Task::number); };
    for (auto& task : running) {
        if (place(task) == runningTaskes.end()) continue;
        if (task.task && !task.task->Update()) continue;
        if (!alive || place(task) == runningTaskes.end()) continue;
        // Removed before its callback, so that the callback sees the slot as free and a
        // StopAllTask in it doesn't destroy the finished task.
        runningTaskes.erase(place(task));
        if (task.afterTaskAction && task.task) task.afterTaskAction(*task.task);
        if (!alive) return;
    }
    // At most one task is started per call, while refused ones are passed over. With three free
    // slots and a queue of a refused task, A and B, this call starts A and the next one B.
    while (alive && !taskQueue.empty() && int32_t(runningTaskes.size()) < maxTaskCount) {
        Task task = std::move(taskQueue.front());
        taskQueue.pop_front();
        if (task.beforeTaskAction && !task.beforeTaskAction(task.task.Get())) continue;
        if (!alive) return;
        // Listed before Run, so that a stop from inside Run finds the task and destroys it.
        runningTaskes.push_back(task);
        if (task.task) task.task->Run();
        return;
    }
}

void TaskQueuedScheduler::WhenEnabled() {
    TaskQueuedSchedulerManager::instance()->Add(*this);
}
void TaskQueuedScheduler::WhenDisabled() {
    // Disabling only ends the ticking; waiting and running tasks stay in place and go on once the
    // queue is enabled again.
    if (TaskQueuedSchedulerManager::hasInstance()) TaskQueuedSchedulerManager::instance()->Remove(*this);
}

// --- the one that ticks ---------------------------------------------------------------------------------------------

void TaskQueuedSchedulerManager::WhenCreated() {
    ComponentSingleton::WhenCreated();
    // Only the component that became the instance registers; a second one would update every queue
    // twice per frame.
    if (instance() == this) stage_ = GetWorld().At(engine::Stage::AfterFrame, [this] { Tick(); });
}
// An index of -1 turns a later Remove of these queues into a no-op.
void TaskQueuedSchedulerManager::WhenDestroyed() {
    if (stage_) GetWorld().RemoveAt(stage_);
    for (TaskQueuedScheduler* scheduler : m_TaskQueuedSchedulers) scheduler->index = -1;
}
// The index must always match the place in the list, since Remove relies on it. Expects a queue
// that isn't listed yet.
void TaskQueuedSchedulerManager::Add(TaskQueuedScheduler& scheduler) {
    scheduler.index = int32_t(m_TaskQueuedSchedulers.size());
    m_TaskQueuedSchedulers.push_back(&scheduler);
}
// Fills the gap with the last entry instead of shifting: removing A from A, B, C leaves C, B, with
// C's index now 0. The order of ticking may therefore change.
void TaskQueuedSchedulerManager::Remove(TaskQueuedScheduler& scheduler) {
    int32_t index = std::exchange(scheduler.index, -1);
    if (index < 0) return;
    TaskQueuedScheduler* last = m_TaskQueuedSchedulers.back();
    m_TaskQueuedSchedulers.pop_back();
    if (last == &scheduler) return;
    m_TaskQueuedSchedulers[size_t(index)] = last;
    last->index = index;
}
// Works on weak references, because an update may destroy or disable other queues; those are
// skipped. Queues added meanwhile wait for the next tick. An exception is logged and ends only
// that queue's turn.
void TaskQueuedSchedulerManager::Tick() {
    std::vector<Ref<TaskQueuedScheduler>> now(m_TaskQueuedSchedulers.begin(), m_TaskQueuedSchedulers.end());
    for (auto& entry : now) {
        TaskQueuedScheduler* scheduler = entry.Get();
        if (!scheduler || scheduler->index < 0) continue;
        try {
            scheduler->UpdateTaskes();
        } catch (const std::exception& error) {
            Utility::GameLog::LogException(error);
        }
    }
}

// --- the tasks ------------------------------------------------------------------------------------------------------

void AssetLoadTask::Run() {
    // With a loader component the load goes through it; otherwise the request is tied to the owner
    // and disposed of when that is destroyed.
    if (auto* component = loader.Get()) {
        request = component->LoadAsync(bundlePath_, nullptr, -1);
    } else {
        request = Framework::ResourceManager::LoadAssetAsync(bundlePath_);
        Framework::DisposeOnDestroy::Add(owner.Get(), request);
    }
}
// A missing request counts as finished, with no asset, so it can't block the queue.
bool AssetLoadTask::Update() {
    if (request && !request->isDone()) return false;
    _asset = request ? request->asset() : nullptr;
    return true;
}

TemplateLoadTask::TemplateLoadTask(std::string bundlePath, std::string assetName, Ptr<Framework::SceneObjectPool> from)
    : _assetName(std::move(assetName)),
      bundlePath_(std::move(bundlePath)),
      pool(from ? std::move(from) : Framework::ResourceManager::defaultPool()) {}
// Starts far outside any normal view, so that the instance isn't seen at its destination before
// Update notices it and moves it to 0.
void TemplateLoadTask::Run() {
    request =
        pool->InstantiateAsync(bundlePath(), Framework::SceneObjectPool::INVALID_POSITION, engine::identity, nullptr);
}
// A failed load is logged and still reported as finished, which frees the slot; modelObj then
// stays empty.
bool TemplateLoadTask::Update() {
    if (request && !request->isDone()) return false;
    if (!request || request->isError()) {
        if (request) Utility::GameLog::LogError(request->error());
        return true;
    }
    modelObj_ = request->sceneObject();
    if (auto* made = modelObj_.Get()) made->GetTransform().SetLocalPosition(engine::vec3(0));
    return true;
}
// Recycle handles either state: a finished instance is parked, an unfinished load is disposed of.
// The request is taken out first, so a second call does nothing.
void TemplateLoadTask::Destroy() {
    if (auto made = std::exchange(request, nullptr)) pool->Recycle(made);
    modelObj_ = nullptr;
}

// Callbacks that are left out or empty become empty functions, which UpdateTaskes skips; a task
// without a before-callback always starts.
static void PushTaskFor(TaskQueuedScheduler& queue, Ptr<ITaskBody> body,
                        std::optional<engine::Callback<bool(Ptr<ITaskBody>)>> before,
                        std::optional<engine::Callback<void(Ptr<ITaskBody>)>> after) {
    TaskQueuedScheduler::Before first;
    TaskQueuedScheduler::After last;
    if (before && *before) first = [call = *before](ITaskBody* task) { return call(task); };
    if (after && *after) last = [call = *after](ITaskBody& task) { call(&task); };
    queue.PushTask(std::move(body), std::move(first), std::move(last));
}
static void PushActionFor(TaskQueuedScheduler& queue, engine::Callback<void()> action) {
    queue.PushAction([action] { action(); });
}
DESCRIBE(ITaskBody) {
    type.Base<engine::Counted>();
}
DESCRIBE(TaskBody) {
    type.Base<ITaskBody>();
}
DESCRIBE(TaskQueuedScheduler) {
    type.Base<Core::UIPage>();
    type.Summary("A queue of load tasks on a scene object.");
    type.Fields<&TaskQueuedScheduler::maxTaskCount>();
    type.Method<&PushTaskFor>("PushTask");
    type.Method<&PushActionFor>("PushAction");
    type.Methods<&TaskQueuedScheduler::StopAllTask, &TaskQueuedScheduler::IsAllTaskFinished,
                 &TaskQueuedScheduler::GetTaskCount>();
}
DESCRIBE(TaskQueuedSchedulerManager) {
    type.Base<engine::Component>();
}
DESCRIBE(AssetLoadTask) {
    type.Base<ITaskBody>();
    // The second argument decides how Run loads: through a loader component, or directly with the
    // scene object as owner.
    type.Constructor<std::string, Framework::AssetLoader*>();
    type.Constructor<std::string, engine::SceneObject*>();
    type.Property<&AssetLoadTask::bundlePath, &AssetLoadTask::SetBundlePath>();
    type.Properties<&AssetLoadTask::asset>();
}
DESCRIBE(TemplateLoadTask) {
    type.Base<TaskBody>();
    type.Constructor<std::string, std::string, Ptr<Framework::SceneObjectPool>>();
    type.Property<&TemplateLoadTask::assetName, &TemplateLoadTask::SetAssetName>();
    type.Property<&TemplateLoadTask::bundlePath, &TemplateLoadTask::SetBundlePath>();
    type.Properties<&TemplateLoadTask::modelObj>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::TaskQueuedScheduler::taskQueue);
GROWS(ZQ::FwGame::TaskQueuedScheduler::runningTaskes);
GROWS(ZQ::FwGame::TaskQueuedSchedulerManager::m_TaskQueuedSchedulers);
