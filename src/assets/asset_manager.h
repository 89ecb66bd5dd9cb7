#pragma once
#include <string>
#include <unordered_map>

#include "assets/bundle_manager.h"

/// One load task for each asset in use, by path and type. It holds the asset's bundle; when only the manager
/// holds it, it stays for the longest cache time that a request named. Paths: "ui/icons/bag.png" by the bundle that
/// is found for it, "ui/icons:bag" for an asset of a given bundle. Threads: main thread.
namespace Framework {

class AssetTask final : public BaseTask {
public:
    const engine::Type* type = nullptr;  // none: any
    float cacheTime = 0;
    double lastUseTime = 0;  // since when only the manager holds it

    static Ptr<AssetTask> Create(const std::string& path, const engine::Type* type);
    void Init(const std::string& path, const engine::Type* type);
    void SetCache(float seconds) { cacheTime = std::max(cacheTime, seconds); }
    engine::Object* asset() const { return res.Get(); }

    float progress() const override;
    void LoadSync() override;
    engine::Routine LoadAsync() override;
    void Release() override;
    void Destroy() override;
    void WaitForLoad() override;

private:
    const engine::Type& Wanted() const;
    std::string NameIn(const engine::Bundle& bundle, const std::string& shortName) const;
    void SetAsset(engine::Object* loaded);
    Ptr<BaseRequest> bundleRequest;
    Ptr<engine::AssetLoad> assetRequest;
};

class AssetMananger {
public:
    static inline float shortCacheTime = 60, longCacheTime = 600;  // for the scripts' choice
    static inline float updateCacheInterval = 1;

    struct TaskKey {
        std::string path;
        const engine::Type* type;
        bool operator==(const TaskKey&) const = default;
        struct Hash {
            size_t operator()(const TaskKey& key) const { return std::hash<std::string>()(key.path); }
        };
    };
    using Table = std::unordered_map<TaskKey, Ptr<AssetTask>, TaskKey::Hash>;

    static Ptr<BaseRequest> Load(const std::string& path, bool async, const engine::Type* type, float cacheTime);
    static AssetTask* FindTask(const std::string& path, const engine::Type* type);
    static void Update() { UpdateTaskes(false); }
    static void ClearMemory() { UpdateTaskes(true); }
    static void ForceClearAllAssetTask();
    static void ForceClearAllWhiteOutsideAssetTask(const engine::LuaTable& whiteListInfo);
    static const Table& Taskes() { return taskes; }

private:
    friend struct LoaderLife;
    static void UpdateTaskes(bool force);
    static inline double m_LastUpdateCache = 0;
    static inline Table taskes;
};

/// Holds the one asset that its object shows now, and swaps it on request.
/// Example: loader->loadCallback = [this](engine::Object* asset) { Show(asset); };
///          loader->LoadAsync("ui/icons/bag.png", &TypeFor<Sprite>(), -1);
class AssetLoader final : public engine::Component {
public:
    engine::Callback<void(engine::Object*)> loadCallback;  // gets none when the load failed
    Ptr<BaseRequest> request, loadingRequest;

    void Load(const std::string& path, const engine::Type* type, float cacheTime);
    Ptr<BaseRequest> LoadAsync(const std::string& path, const engine::Type* type, float cacheTime);
    void StopLoad();
    void Unload();
    void WhenEnded() override;

private:
    static engine::Routine Loading(Ref<AssetLoader> self, Ptr<BaseRequest> mine);
};
}  // namespace Framework
