#pragma once
#include <deque>
#include <functional>
#include <vector>

#include "assets/asset_manager.h"
#include "assets/scene_object_pool.h"
#include "core/ui_page.h"
#include "core/utility/component_singleton.h"

/// A queue of load tasks on a scene object, begun one a frame and as many at a time as the owner allows, so that plain
/// actions can be ordered behind the loads before them.
/// Example:
///     auto* queue = object->GetOrAddComponent<TaskQueuedScheduler>();
///     auto body = engine::Make<TemplateLoadTask>("menda/hero.glb", "hero", nullptr);
///     queue->PushTask(body, nullptr, [=](ITaskBody&) { Dress(body->modelObj()); });
///     queue->PushAction([=] { Show(); });                     // when the hero is there
namespace ZQ::FwGame {

using engine::Ptr;
using engine::Ref;

class ITaskBody : public engine::Counted {
public:
    virtual void Run() = 0;
    /// True when the task has finished.
    virtual bool Update() = 0;
    /// Gives up and lets go of what it holds.
    virtual void Destroy() = 0;
};

class TaskBody : public ITaskBody {
public:
    void Run() override {}
    bool Update() override { return true; }
    void Destroy() override {}
};

/// Steps a routine once a tick, whatever it waits for.
class EnumrableTaskBody final : public TaskBody {
public:
    explicit EnumrableTaskBody(engine::Routine routine) : enumerator(std::move(routine)) {}
    bool Update() override { return !enumerator.Step(); }

private:
    engine::Routine enumerator;
};

class TaskQueuedScheduler final : public Core::UIPage {
public:
    static constexpr const char* TAG = "TaskQueuedScheduler";
    using Before = std::function<bool(ITaskBody*)>;
    using After = std::function<void(ITaskBody&)>;

    int32_t maxTaskCount = 1;

    /// `before` is asked when the task's turn comes; false drops it.
    void PushTask(Ptr<ITaskBody> body, Before before = nullptr, After after = nullptr);
    void PushAction(std::function<void()> action);
    /// The same for functions that use `maker`, which may end before the queue does.
    template <class T, class B, class A>
    void PushTask(T* maker, Ptr<ITaskBody> body, B before, A after) {
        PushTask(std::move(body), engine::While(maker, std::move(before)), engine::While(maker, std::move(after)));
    }
    template <class T, class F>
    void PushAction(T* maker, F action) {
        PushAction(engine::While(maker, std::move(action)));
    }
    void PushAsyncAction(engine::Routine routine);
    /// Destroys what runs and drops the rest.
    void StopAllTask();
    bool IsAllTaskFinished() const { return taskQueue.empty() && runningTaskes.empty(); }
    int32_t GetTaskCount() const { return int32_t(taskQueue.size()); }

    void UpdateTaskes();
    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend class TaskQueuedSchedulerManager;
    struct Task {
        Ptr<ITaskBody> task;
        Before beforeTaskAction;
        After afterTaskAction;
        int64_t number;
    };
    int32_t index = -1;
    int64_t lastNumber_ = 0;
    std::deque<Task> taskQueue;
    std::vector<Task> runningTaskes;
};

/// Ticks every enabled queue after all per-frame updates.
class TaskQueuedSchedulerManager final : public Framework::ComponentSingleton<TaskQueuedSchedulerManager> {
public:
    void Add(TaskQueuedScheduler& scheduler);
    void Remove(TaskQueuedScheduler& scheduler);
    void WhenCreated() override;
    void WhenDestroyed() override;

private:
    void Tick();
    std::vector<TaskQueuedScheduler*> m_TaskQueuedSchedulers;
    int stage_ = 0;
};

/// Loads one asset, held by a scene object or by its asset loader.
class AssetLoadTask : public ITaskBody {
public:
    AssetLoadTask() = default;
    AssetLoadTask(std::string bundlePath, Framework::AssetLoader* loader)
        : loader(loader), bundlePath_(std::move(bundlePath)) {}
    AssetLoadTask(std::string bundlePath, engine::SceneObject* owner)
        : owner(owner), bundlePath_(std::move(bundlePath)) {}

    virtual const std::string& bundlePath() const { return bundlePath_; }
    virtual void SetBundlePath(const std::string& path) { bundlePath_ = path; }
    engine::Object* asset() const { return _asset.Get(); }
    void Run() override;
    bool Update() override;
    void Destroy() override { _asset = nullptr; }

protected:
    Ref<engine::SceneObject> owner;
    Ref<Framework::AssetLoader> loader;
    Ref<engine::Object> _asset;
    std::string bundlePath_;
    Ptr<Framework::BaseRequest> request;
};

/// Makes one instance of a template out of a pool (the loader's default one when none is given).
class TemplateLoadTask : public TaskBody {
public:
    TemplateLoadTask() : TemplateLoadTask("", "", nullptr) {}
    TemplateLoadTask(std::string bundlePath, std::string assetName, Ptr<Framework::SceneObjectPool> pool);

    virtual const std::string& assetName() const { return _assetName; }
    virtual void SetAssetName(const std::string& name) { _assetName = name; }
    virtual const std::string& bundlePath() const { return bundlePath_; }
    virtual void SetBundlePath(const std::string& path) { bundlePath_ = path; }
    engine::SceneObject* modelObj() const { return modelObj_.Get(); }
    void Run() override;
    bool Update() override;
    void Destroy() override;

protected:
    Ref<engine::SceneObject> modelObj_;
    std::string _assetName, bundlePath_;
    Ptr<Framework::SceneObjectPool> pool;
    Ptr<Framework::BaseRequest> request;
};
}  // namespace ZQ::FwGame
