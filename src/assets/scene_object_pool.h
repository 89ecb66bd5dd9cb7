#pragma once
#include <string>
#include <vector>

#include "assets/load_task.h"
#include "engine/base/maths.h"

/// Instances of templates, parked and handed out again instead of being destroyed and made anew.
/// An instance carries its load handle: destroying it lets go of the template.
/// Threads: main thread.
/// Example:
///     SceneObjectPool& pool = *ResourceManager::defaultPool();
///     SceneObject* spark = pool.Instantiate("effects/spark.prefab", parent, false);
///     pool.Recycle(spark);                                    // hidden; the next call gives it out again
namespace Framework {

/// Marks components whose objects are destroyed when they are given back.
class ISceneObjectPoolDontRecycle {
public:
    virtual ~ISceneObjectPoolDontRecycle() = default;
};

class InstantiateTask : public BaseTask {
public:
    std::string subModel;                          // a part of the template, by name or child path
    std::string requested;                         // the path with its part, as callers ask for it
    float cacheTime = -1;                          // of the template
    double recycleTime = 0;                        // when it was parked
    bool parked = false;                           // in some pool, or on its way there
    static inline int32_t currentInstantiate = 0;  // asynchronous ones made in this frame

    static Ptr<InstantiateTask> Create(const std::string& path, engine::Transform* parent, bool worldPositionStays,
                                       float cacheTime);
    static Ptr<InstantiateTask> Create(const std::string& path, engine::vec3 position, const engine::quat& rotation,
                                       engine::Transform* parent, float cacheTime);
    void Init(const std::string& path, float cacheTime);
    /// Cuts the part behind the first ':' off the path and answers it.
    static std::string GetSubModel(std::string& path);
    /// Leaves the request as the task's only holder.
    void SetRequest(Ptr<BaseRequest> instantiateRequest);
    engine::SceneObject* GetTemplate() const;

    void LoadSync() override;
    engine::Routine LoadAsync() override;
    void Destroy() override;
    void WaitForLoad() override;
    virtual engine::SceneObject* InstantiateTemplate(const engine::SceneObject& original) = 0;

private:
    bool CheckInstantiateCount();
    void Instantiate();
    Ptr<BaseRequest> assetRequest;
    Ptr<BaseRequest> m_InstantiateRequest;
    bool hurry_ = false;  // its caller waits inside a call: the cap doesn't count
};

class InstantiateTask1 final : public InstantiateTask {
public:
    Ref<engine::Transform> parent;
    bool worldPositionStays = false;
    engine::SceneObject* InstantiateTemplate(const engine::SceneObject& original) override;
};
class InstantiateTask2 final : public InstantiateTask {
public:
    engine::vec3 position{0};
    engine::quat rotation = engine::identity;
    Ref<engine::Transform> parent;
    engine::SceneObject* InstantiateTemplate(const engine::SceneObject& original) override;
};

class SceneObjectPool final : public engine::Counted, public engine::Disposable {
public:
    static constexpr engine::vec3 INVALID_POSITION{-100000, -100000, -100000};
    enum class DisableMode { Disable = 0, Position = 1, Scale = 2 };
    struct Parked {
        std::string path;
        std::vector<Ptr<BaseRequest>> requests;  // the latest last
    };

    explicit SceneObjectPool(std::string rootName, DisableMode disableMode = DisableMode::Disable, float cacheTime = -1)
        : cacheTime(cacheTime), m_RootName(std::move(rootName)), m_DisableMode(disableMode) {}

    float cacheTime;  // how long an instance stays parked; below 0: until it is cleared

    /// Where parked instances lie; none for a pool without a root.
    engine::Transform* root();
    engine::SceneObject* Instantiate(const std::string& path, engine::Transform* parent, bool worldPositionStays,
                                     float cacheTime = -1);
    engine::SceneObject* Instantiate(const std::string& path, engine::vec3 position, const engine::quat& rotation,
                                     engine::Transform* parent, float cacheTime = -1);
    Ptr<BaseRequest> InstantiateAsync(const std::string& path, engine::Transform* parent, bool worldPositionStays,
                                      float cacheTime = -1);
    Ptr<BaseRequest> InstantiateAsync(const std::string& path, engine::vec3 position, const engine::quat& rotation,
                                      engine::Transform* parent, float cacheTime = -1);

    /// Parks the instance; destroys an object that comes from elsewhere.
    void Recycle(engine::SceneObject* object);
    void Recycle(Ptr<BaseRequest> request);
    /// Destroys what has been parked for that long; without a time everything.
    void Clear(float time);
    void Clear();
    void Dispose() override { Clear(); }
    void Update();

    static Ptr<BaseRequest> FindRequest(engine::SceneObject* object);
    /// By path as requested, in order of first parking.
    const std::vector<Parked>& name2Requests() const { return m_Name2Requests; }
    size_t ParkedCount() const;

private:
    /// The latest that was parked for the path, shown again; its request is the one that it was made with.
    Ptr<BaseRequest> Peek(const std::string& path);
    Ptr<BaseRequest> Peek(const std::string& path, engine::Transform* parent, bool worldPositionStays);
    Ptr<BaseRequest> Peek(const std::string& path, engine::vec3 position, const engine::quat& rotation,
                          engine::Transform* parent);
    static Ptr<BaseRequest> Begin(const Ptr<InstantiateTask>& task, bool async);
    static engine::SceneObject* Finish(const Ptr<InstantiateTask>& task);
    void Enable(engine::SceneObject& object);
    void Disable(engine::SceneObject& object);
    static void ChangeModelMaterialRenderParams(engine::SceneObject& object);

    std::string m_RootName;
    DisableMode m_DisableMode;
    Ref<engine::Transform> m_Root;
    std::vector<Parked> m_Name2Requests;
};

class ObjectEx {
public:
    static void Destroy(engine::Object* obj) { engine::Destroy(obj); }
};
}  // namespace Framework
