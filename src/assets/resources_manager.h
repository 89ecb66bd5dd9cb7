#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "assets/resource_manager.h"
#include "core/ui_page.h"

namespace engine {
class TemplatePool;
}

/// The managers', views' and scripts' door to assets, sprites, scenes and spawned instances; and the policy that says
/// from which folder each bundle file is read.
/// Example:
///     auto* resources = AppFacade::resManager();
///     Ptr<BaseRequest> level = resources->LoadLevel("town", false);
///     Sprite* bag = resources->LoadSprite("ui/icons", "bag");
namespace ZQ::Mgr {

using engine::Ptr;
using engine::Ref;
using Framework::BaseRequest;

class IResourcesManagerHandler : public engine::Counted {
public:
    virtual std::string resourcesRoot() = 0;
    virtual std::string tempResourcesRoot() = 0;
    virtual std::string bundleFileExt() = 0;
    virtual std::string bundleManifast() = 0;
    virtual std::string patchedBundleRoot() = 0;
    virtual std::string exBundleRoot() = 0;
    /// The file of a bundle, and whether it may come from a download.
    virtual std::pair<std::string, bool> GetBundlePath(const std::string& bundleName) = 0;
    virtual std::string GetLevelBundleName(const std::string& levelName) = 0;
    virtual std::string GetPanelBundleName(const std::string& panelName) = 0;
    virtual std::string GetUIAtlasBundleName(const std::string& atlasName) = 0;
    virtual std::string GetResourcesAssetPath(const std::string& bundleName) = 0;
    virtual std::string GetTempResourcesAssetPath(const std::string& bundleName) = 0;
};

/// First the folders whose download record lists the bundle (TMP, then the version's, then Common), then the package.
/// A file that merely lies in one of them isn't read.
class ResourcesManagerHandler : public IResourcesManagerHandler {
public:
    std::string resourcesRoot() override { return "Assets/Res/"; }
    std::string tempResourcesRoot() override { return "Assets/Res/"; }
    std::string bundleFileExt() override { return ".bundle"; }
    std::string bundleManifast() override { return "bundles"; }
    std::string patchedBundleRoot() override;
    std::string exBundleRoot() override;
    std::pair<std::string, bool> GetBundlePath(const std::string& bundleName) override;
    std::string GetLevelBundleName(const std::string& levelName) override;
    std::string GetPanelBundleName(const std::string& panelName) override;
    std::string GetUIAtlasBundleName(const std::string& atlasName) override;
    std::string GetResourcesAssetPath(const std::string& bundleName) override;
    std::string GetTempResourcesAssetPath(const std::string& bundleName) override {
        return GetResourcesAssetPath(bundleName);
    }

private:
    std::string _patchedBundleRoot;
};

class ResourcesManager final : public Core::UIPage {
public:
    static constexpr const char* TAG = "ResourcesManager";
    Ptr<IResourcesManagerHandler> handler;  // without one, what needs it throws

    /// Sets the loader up and reads the manifest; again after every update.
    bool InitResourcesManager();
    bool isAssetLoading() const { return Framework::ResourceManager::isAssetLoading(); }
    std::string GetBundlePath(const std::string& bundleName);

    Ptr<BaseRequest> LoadAsset(const std::string& path, const engine::Type* type = nullptr, float cacheTime = -1);
    Ptr<BaseRequest> LoadAssetAsync(const std::string& path, const engine::Type* type = nullptr, float cacheTime = -1);
    Ptr<BaseRequest> LoadBundleAsync(const std::string& bundleName) {
        return Framework::ResourceManager::LoadBundleAsync(bundleName);
    }
    static std::string GetSpritePath(const std::string& bundlePath, const std::string& spriteName);
    engine::Object* LoadSprite(const std::string& bundlePath, const std::string& spriteName);
    Ptr<BaseRequest> LoadSpriteReq(const std::string& bundlePath, const std::string& spriteName, float cacheTime);
    /// The bundle stays open.
    std::vector<engine::ShaderVariants*> LoadSVC(const std::string& bundleName);

    /// None without a name. The scene that was loaded last holds its bundle until the next single one has loaded.
    Ptr<BaseRequest> LoadLevel(const std::string& levelName, bool isAdditive);
    /// For scene tasks of other kinds: begins the load and keeps the handle like `LoadLevel`.
    Ptr<BaseRequest> BeginLevel(const Ptr<Framework::SceneTask>& task, bool isAdditive);
    void UnloadLevel(const std::string& sceneName);
    Ptr<BaseRequest> PreLoadLevelAssets(const std::string& levelName);
    void SetSceneEnabled(const std::string& sceneName, bool enabled);
    /// Keeps it until the next single scene has loaded, and gives its asset.
    engine::Object* DisposeOnChangeScene(Ptr<BaseRequest> request);
    template <class T>
    T* DisposeOnChangeSceneAs(Ptr<BaseRequest> request) {
        return dynamic_cast<T*>(DisposeOnChangeScene(std::move(request)));
    }

    /// The spawn pool's copies of a template, which is loaded where it isn't. None for what can't be loaded as one: then
    /// `failed` is told first.
    static engine::TemplatePool* CopiesOf(const std::string& path, const engine::Type* type,
                                          const std::function<void(BaseRequest&)>& failed);
    static engine::SceneObject* SpawnObject(const std::string& assetName, const std::string& assetPath);
    static void DespawnObject(engine::SceneObject* instance);
    bool CheckDownloadEx(const std::string& name, const engine::Type* assetType) { return false; }
    void DebugFree();
    std::string DebugPrintCache(const std::string& key) { return {}; }  // there is no cache of its own to print

    const std::vector<Ptr<BaseRequest>>& ActiveLevels() const { return activeLevels; }
    void WhenCreated() override;
    void EachFrame(float seconds) override { Framework::ResourceManager::Update(); }
    void WhenQuitting() override { Framework::ResourceManager::quitting = true; }

private:
    IResourcesManagerHandler& Handler() const;
    void OnLoadLevelDone(const Ptr<BaseRequest>& request, bool isAdditive);
    void UnloadLevelRes(const std::string& sceneName);
    std::vector<Ptr<BaseRequest>> activeLevels, m_DisposeOnChangeSceneReqeusts;
};
}  // namespace ZQ::Mgr
