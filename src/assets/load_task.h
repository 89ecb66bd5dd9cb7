#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/base/disposable.h"
#include "engine/scene/component.h"
#include "engine/scene/routine.h"
#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"

/// Reference-counted loads. One task loads one thing; every caller holds a request on it.
///
///     Ptr<BaseRequest> request = ResourceManager::LoadAssetAsync("ui/icons/bag.png", &TypeFor<Sprite>(), -1);
///     co_await request;                                   // or request->AddAction([=] { ... });
///     if (!request->isError()) Show(request->asset());
///     request->Dispose();                                 // without it the thing stays loaded
///
/// A task is destroyed, and lets go of what it loaded, when its last reference goes; the memory of tasks and requests
/// lives as long as a `Ptr` holds them. A failed task is done and carries its error.
/// Threads: main thread.
namespace Framework {

using engine::Ptr;
using engine::Ref;
class BaseRequest;

class BaseTask : public engine::Counted {
public:
    std::string path;
    Ref<engine::Object> res;
    int32_t refCount = 1;

    virtual float progress() const { return m_IsDone ? 1.0f : 0.0f; }
    virtual bool isDone() const { return m_IsDone; }
    virtual void SetDone(engine::Object* result);
    virtual void LoadSync();
    virtual engine::Routine LoadAsync() = 0;
    virtual void Retain() { ++refCount; }
    virtual void Release();
    virtual void Destroy();
    virtual void StopLoad();
    /// Finishes a running load inside this call.
    virtual void WaitForLoad();

    const std::string& error() const { return m_Error; }
    bool isError() const { return !m_Error.empty(); }
    bool isLoading() const { return bool(m_coLoad); }
    void SetError(const std::string& error);
    void DoCallback();
    void Load(bool async);
    void ForceClear();

protected:
    friend class BaseRequest;
    struct Action {
        int64_t owner;  // the request's number
        engine::Callback<void()> call;
    };
    engine::Routine DoLoadAsync(Ptr<BaseTask> self);
    void Cancel();

    std::vector<Action> callback;
    bool m_IsDone = false, canceled_ = false;
    std::string m_Error;
    engine::Routine m_Enumerator;
    Ptr<engine::RoutineRun> m_coLoad;
};

/// The handle on a task. Waiting for it in a routine waits for the task.
class BaseRequest final : public engine::Steppable, public engine::Disposable {
public:
    explicit BaseRequest(Ptr<BaseTask> task);

    const Ptr<BaseTask>& task() const { return task_; }
    std::string path() const { return task_ ? task_->path : std::string(); }
    float progress() const { return task_ ? task_->progress() : 0; }
    bool isLoading() const { return task_ && task_->isLoading(); }
    bool isDone() const { return !task_ || task_->isDone(); }
    bool isError() const { return !task_ || task_->isError(); }
    std::string error() const { return task_ ? task_->error() : "request canceled"; }
    bool disposed() const { return !task_; }
    engine::Object* res() const { return task_ ? task_->res.Get() : nullptr; }
    engine::Object* asset() const { return res(); }
    /// An instance, or the tree that a loaded template makes copies of.
    engine::SceneObject* sceneObject() const;

    /// Runs once when the task is done; at once when it is already.
    void AddAction(engine::Callback<void()> action);
    void Start() {}
    void WaitForLoad();
    void Dispose() override;

    bool Step() override { return !isDone(); }
    bool Over() override { return isDone(); }
    bool Done() const override { return isDone(); }
    bool StepByHand() override;

private:
    Ptr<BaseTask> task_;
    int64_t actionOwner_ = 0;  // its number once it has added actions
};

/// Waits for all of them, in order. Example: auto all = Make<WaitAll>(requests); co_await all;
class WaitAll final : public engine::Steppable {
public:
    WaitAll() = default;
    explicit WaitAll(std::vector<Ptr<engine::Steppable>> requests) : m_Requests(std::move(requests)) {}
    bool Step() override;
    bool Over() override;
    bool Done() const override;
    bool StepByHand() override;

private:
    std::vector<Ptr<engine::Steppable>> m_Requests;
};

/// Disposes what was attached to an object when the object is destroyed, in the order of attaching. Copies of the
/// object begin without.
class DisposeOnDestroy final : public engine::Component {
public:
    std::vector<Ptr<engine::Counted>> disposables;

    /// Ignores what is no disposable, and an object that is gone.
    static void Add(engine::SceneObject* object, Ptr<engine::Counted> disposable);
    template <class T>
    T* GetDisposable() const {
        for (auto& disposable : disposables)
            if (T* found = dynamic_cast<T*>(disposable.Get())) return found;
        return nullptr;
    }
    void WhenEnded() override;
};

/// One shared scratch list for each type, for the length of a call. Example: auto& list = Temp<Renderer*>::list();
template <class T>
struct Temp {
    static std::vector<T>& list() {
        m_List.clear();
        return m_List;
    }

private:
    static inline std::vector<T> m_List;
};
}  // namespace Framework
