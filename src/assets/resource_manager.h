#pragma once
#include <string>
#include <vector>

#include "assets/asset_manager.h"
#include "assets/scene_object_pool.h"

/// The one entry to the loader: its settings, assets, instances, scenes, pools, and the upkeep of each frame.
/// The resources manager sets it up and calls `Update`; its state ends with the world.
/// Threads: main thread.
/// Example: Ptr<BaseRequest> scene = ResourceManager::LoadSceneAsync("Level/town/town.lvl", LoadSceneMode::Single);
namespace Framework {

enum class LoadSceneMode { Single = 0, Additive = 1 };

class SceneTask : public BaseTask {
public:
    LoadSceneMode mode = LoadSceneMode::Single;

    static Ptr<SceneTask> Create(const std::string& path, LoadSceneMode mode);
    float progress() const override;
    void LoadSync() override;
    engine::Routine LoadAsync() override;
    void Destroy() override;
    void WaitForLoad() override;
    virtual void OnLoadSceneSync();
    /// What follows the engine's load; the scene's first frame passes.
    virtual engine::Routine OnLoadSceneAsync();

private:
    /// Lets go of the bundle, too: a later try must not find its old error because a script keeps this handle.
    void Fail(const std::string& error);
    Ptr<BaseRequest> bundleRequest;
    Ptr<engine::SceneLoad> asyncOperation;
};

class ResourceManager {
public:
    static inline std::string bundleExt;
    /// Where load routines run; without one an object of the loader's own.
    static inline Ref<engine::Component> hostComponent;
    static inline float m_DefaultAssetCacheTime = 0;
    static inline int32_t maxInstantiatePerFrame = 10;
    /// From a bundle's name to its file.
    static inline engine::Callback<std::string(std::string)> getBundlePathFunc;
    static inline bool quitting = false;
    static inline float updatePoolInterval = 1;
    static bool editorMode() { return false; }
    static bool loadBundleInEditor() { return false; }
    static float defaultAssetCacheTime() { return m_DefaultAssetCacheTime; }
    static void SetDefaultAssetCacheTime(float seconds) { m_DefaultAssetCacheTime = seconds; }
    static bool isAssetLoading();

    /// Lets go of the old manifest and of what isn't held, and reads the new one.
    static void Init(const std::string& bundleManifest);
    static void Update();
    static void UpdatePools();
    static void ClearMemory();
    static void ForceClearAll();
    static void ForceClearAllWhiteOutsideAssetTask(const engine::LuaTable& whiteListInfo) {
        AssetMananger::ForceClearAllWhiteOutsideAssetTask(whiteListInfo);
    }
    static void ForceClearAllWhiteOutsideBundleTask(const engine::LuaTable& whiteListInfo) {
        BundleManager::ForceClearAllWhiteOutsideBundleTask(whiteListInfo);
    }
    static Ptr<engine::RoutineRun> StartRoutine(const engine::Routine& routine);
    static void StopRoutine(engine::RoutineRun* handle);

    static Ptr<BaseRequest> LoadBundle(const std::string& path);
    static Ptr<BaseRequest> LoadBundleAsync(const std::string& path);
    static Ptr<BaseRequest> BundleNotExist(const std::string& path);
    /// A cache time of -1 takes the default one.
    static Ptr<BaseRequest> LoadAsset(const std::string& path, const engine::Type* type = nullptr,
                                      float cacheTime = -1);
    static Ptr<BaseRequest> LoadAssetAsync(const std::string& path, const engine::Type* type = nullptr,
                                           float cacheTime = -1);

    // --- instances, from the default pool ---
    static engine::SceneObject* Instantiate(const std::string& path, engine::Transform* parent = nullptr,
                                            bool worldPositionStays = false, float cacheTime = -1) {
        return defaultPool()->Instantiate(path, parent, worldPositionStays, cacheTime);
    }
    static engine::SceneObject* Instantiate(const std::string& path, engine::vec3 position,
                                            const engine::quat& rotation, engine::Transform* parent = nullptr,
                                            float cacheTime = -1) {
        return defaultPool()->Instantiate(path, position, rotation, parent, cacheTime);
    }
    static Ptr<BaseRequest> InstantiateAsync(const std::string& path, engine::Transform* parent = nullptr,
                                             bool worldPositionStays = false, float cacheTime = -1) {
        return defaultPool()->InstantiateAsync(path, parent, worldPositionStays, cacheTime);
    }
    static Ptr<BaseRequest> InstantiateAsync(const std::string& path, engine::vec3 position,
                                             const engine::quat& rotation, engine::Transform* parent = nullptr,
                                             float cacheTime = -1) {
        return defaultPool()->InstantiateAsync(path, position, rotation, parent, cacheTime);
    }
    static void Recycle(engine::SceneObject* object) { defaultPool()->Recycle(object); }
    static void DestroyInstance(Ptr<BaseRequest> request);

    // --- pools by name ---
    struct NamedPool {
        std::string name;
        Ptr<SceneObjectPool> pool;
    };
    static const Ptr<SceneObjectPool>& defaultPool();
    static const std::vector<NamedPool>& pools();  // in order of creation
    /// Throws for a name in use, whose pool stays.
    static Ptr<SceneObjectPool> CreatePool(const std::string& name, bool root, SceneObjectPool::DisableMode disableMode,
                                           float cacheTime = -1);
    static Ptr<SceneObjectPool> GetPool(const std::string& name);
    /// Empties it; its name stays.
    static void DestroyPool(const std::string& name);
    static void ClearPools();

    static Ptr<BaseRequest> LoadScene(const std::string& path, LoadSceneMode mode);
    static Ptr<BaseRequest> LoadSceneAsync(const std::string& path, LoadSceneMode mode);
    /// Begins a scene's load and leaves the request as the task's only holder.
    static Ptr<BaseRequest> BeginScene(const Ptr<SceneTask>& task, bool async);

    /// Ties the loader's state to the current world.
    static void CheckLife();

private:
    friend struct LoaderLife;
    static inline Ptr<SceneObjectPool> m_DefaultPool;
    static inline std::vector<NamedPool> m_Pools;
    static inline double m_UpdatePoolTime = 0;
};
}  // namespace Framework
