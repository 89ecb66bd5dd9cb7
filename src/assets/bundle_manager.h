#pragma once
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "assets/load_task.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"

/// Which bundles exist, which one holds an asset, and one load task for each that is in use.
/// A bundle stays open while anything that needs it is held; a second at most after that a sweep closes it, together
/// with every object that came from it. Threads: main thread. Example:
///     std::string name(BundleManager::FindBundle("UI/Icons/Sword.png"));       // "ui/icons.bundle"
///     Ptr<BaseRequest> request = BundleManager::Load(name, true);
namespace Framework {

/// The first characters of a text, without a copy of them. The text must outlive it.
struct SubPathString {
    std::string_view path;
    int32_t length = 0;

    SubPathString(std::string_view path) : SubPathString(path, int32_t(path.size())) {}
    SubPathString(std::string_view path, int32_t length) : path(path), length(length) {}
    std::string_view Text() const { return path.substr(0, size_t(length)); }
    bool operator==(const SubPathString& other) const { return Text() == other.Text(); }
    int32_t GetHashCode() const;
    struct Hash {
        size_t operator()(const SubPathString& key) const { return uint32_t(key.GetHashCode()); }
    };
};

class BundleTask final : public BaseTask {
public:
    /// Read the file on a thread; else it is opened at once when its dependencies are there.
    static inline bool loadFromFileAsync = false;

    static Ptr<BundleTask> Create(const std::string& path);
    engine::Bundle* bundle() const { return dynamic_cast<engine::Bundle*>(res.Get()); }
    const std::vector<Ptr<BaseRequest>>& Dependencies() const { return dependiences; }

    float progress() const override;
    void LoadSync() override;
    engine::Routine LoadAsync() override;
    void Destroy() override;
    void WaitForLoad() override;

private:
    void LoadDependices(bool async);
    std::string GetDependenciesError() const;
    void SetBundle(engine::Bundle* loaded);

    static inline std::vector<std::string> m_LoadStack;
    Ptr<engine::BundleOpening> bundleRequest;
    std::vector<Ptr<BaseRequest>> dependiences;
};

class BundleManager {
public:
    static void LoadManifest(const std::string& bundleManifast);
    static void UnloadManifests();
    /// The longest bundle name that is the path or a folder above it. An empty text without a manifest; the lower-cased
    /// path, with a warning, when nothing fits. The answer holds until the next question.
    static std::string_view FindBundle(std::string_view path);
    static std::string_view FindBundle(std::string_view path, std::string& assetName);

    static engine::Bundle* LoadFromFile(const std::string& path, bool isdef);
    static Ptr<engine::BundleOpening> LoadFromFileAsync(const std::string& path);
    static std::string GetBundlePathForLoadFromFile(const std::string& path);

    static Ptr<BaseRequest> Load(const std::string& path, bool async);
    static BundleTask* FindTask(const std::string& path);
    static void Update() { UpdateTaskes(false); }
    static void ClearMemory() { UpdateTaskes(true); }
    static void ForceClearAllBundleTask();
    /// Keeps those whose path contains a "resPathName" of the table's entries.
    static void ForceClearAllWhiteOutsideBundleTask(const engine::LuaTable& whiteListInfo);

    static inline Ref<engine::ManifestAsset> manifest;
    static inline float updateCacheInterval = 1;
    static const std::map<std::string, Ptr<BundleTask>>& Taskes() { return taskes; }

private:
    friend struct LoaderLife;
    static std::string_view FindBundleInternal(std::string_view path);
    static void UpdateTaskes(bool force);

    static inline std::string names;  // of all bundles: what the keys point into
    static inline std::unordered_map<SubPathString, std::string_view, SubPathString::Hash> m_Bundles;
    static inline std::string asked_;  // the last path, in lower case
    static inline bool indexed_ = false;
    static inline int missing_ = 0;  // paths without a bundle so far
    static inline double m_LastUpdateCache = 0;
    static inline std::map<std::string, Ptr<BundleTask>> taskes;
};

/// The distinct "resPathName" texts of a white list, and whether a path contains one of them.
class WhiteList {
public:
    explicit WhiteList(const engine::LuaTable& table);
    bool Holds(const std::string& path) const;

private:
    std::vector<std::string> texts_;
};
}  // namespace Framework
