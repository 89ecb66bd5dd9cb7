#include "assets/resources_manager.h"

#include <algorithm>

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "diagnostics/content_profiling.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/texture.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "render/render_manager.h"
#include "ui/manager/ui_manager.h"
#include "ui/world_text/sprite_damage_label.h"
#include "update/download_record.h"

namespace ZQ::Mgr {
using Framework::LoadSceneMode;
using Framework::ResourceManager;

// --- where bundles lie ----------------------------------------------------------------------------------------------

std::string ResourcesManagerHandler::patchedBundleRoot() {
    if (_patchedBundleRoot.empty()) _patchedBundleRoot = engine::TheFolders().data + "/bundles/";
    return _patchedBundleRoot;
}
std::string ResourcesManagerHandler::exBundleRoot() {
    return engine::TheFolders().data + "/ex/bundles";
}

std::pair<std::string, bool> ResourcesManagerHandler::GetBundlePath(const std::string& bundleName) {
    if (Profiler::CustomProfilerManager::IsProfiler()) return {patchedBundleRoot() + "/" + bundleName, false};
    auto& records = DownloadRecords::Instance();
    auto& folders = engine::TheFolders();
    if (records.tmpResourcesSaveInfo.ContainsFile(bundleName))
        return {folders.data + "/TMP/bundles/" + bundleName, true};
    if (records.otherResourcesSaveInfo.ContainsFile(bundleName))
        return {folders.data + "/" + Utility::PUtil::getResourceVersionType() + "/bundles/" + bundleName, true};
    if (records.commonResourcesSaveInfo.ContainsFile(bundleName))
        return {folders.data + "/Common/bundles/" + bundleName, true};
    return {folders.package + "/bundles/" + bundleName, false};
}

std::string ResourcesManagerHandler::GetLevelBundleName(const std::string& levelName) {
    return "Level/" + levelName.substr(0, levelName.find('#')) + "/" + levelName + ".lvl";
}
std::string ResourcesManagerHandler::GetPanelBundleName(const std::string& panelName) {
    return "GUI/prefabs/" + panelName + ".prefab";
}
std::string ResourcesManagerHandler::GetUIAtlasBundleName(const std::string& atlasName) {
    return "GUI/atlas_ngui/" + atlasName;
}
std::string ResourcesManagerHandler::GetResourcesAssetPath(const std::string& bundleName) {
    return "Assets/Res/" + engine::Replace(bundleName, ".bundle", "");
}

// --- assets ---------------------------------------------------------------------------------------------------------

void ResourcesManager::WhenCreated() {
    ResourceManager::CheckLife();  // so that "quitting" ends with this world
}
bool ResourcesManager::InitResourcesManager() {
    if (!handler) handler = engine::Make<ResourcesManagerHandler>();
    ResourceManager::hostComponent = this;
    ResourceManager::bundleExt = handler->bundleFileExt();
    ResourceManager::SetDefaultAssetCacheTime(0);
    ResourceManager::getBundlePathFunc = [me = Ref<ResourcesManager>(this)](const std::string& name) {
        return me ? me->GetBundlePath(name) : name;
    };
    ResourceManager::Init(handler->bundleManifast());
    CSSpriteDamageLabel::Recycle = [](engine::SceneObject* label) { ResourceManager::Recycle(label); };
    return true;
}
IResourcesManagerHandler& ResourcesManager::Handler() const {
    if (!handler) throw engine::ScriptError("the resources manager has no handler yet");
    return *handler;
}
std::string ResourcesManager::GetBundlePath(const std::string& bundleName) {
    return Handler().GetBundlePath(bundleName).first;
}

Ptr<BaseRequest> ResourcesManager::LoadAsset(const std::string& path, const engine::Type* type, float cacheTime) {
    return ResourceManager::LoadAsset(path, type, cacheTime);
}
Ptr<BaseRequest> ResourcesManager::LoadAssetAsync(const std::string& path, const engine::Type* type, float cacheTime) {
    return ResourceManager::LoadAssetAsync(path, type, cacheTime);
}
std::string ResourcesManager::GetSpritePath(const std::string& bundlePath, const std::string& spriteName) {
    return spriteName.empty() ? bundlePath : bundlePath + ":" + spriteName;
}
engine::Object* ResourcesManager::LoadSprite(const std::string& bundlePath, const std::string& spriteName) {
    return dynamic_cast<engine::Sprite*>(LoadSpriteReq(bundlePath, spriteName, -1)->asset());
}
Ptr<BaseRequest> ResourcesManager::LoadSpriteReq(const std::string& bundlePath, const std::string& spriteName,
                                                 float cacheTime) {
    return LoadAsset(GetSpritePath(bundlePath, spriteName), &engine::TypeFor<engine::Sprite>(), cacheTime);
}
std::vector<engine::ShaderVariants*> ResourcesManager::LoadSVC(const std::string& bundleName) {
    std::vector<engine::ShaderVariants*> all;
    if (auto* bundle = dynamic_cast<engine::Bundle*>(ResourceManager::LoadBundle(bundleName)->res()))
        for (engine::Asset* asset : bundle->LoadAll(engine::TypeFor<engine::ShaderVariants>()))
            all.push_back(static_cast<engine::ShaderVariants*>(asset));
    return all;
}

// --- scenes ---------------------------------------------------------------------------------------------------------

static bool HasLevelName(const std::string& levelName) {
    if (levelName.empty()) Utility::GameLog::LogError(ResourcesManager::TAG, "LoadLevel: levelName is null!");
    return !levelName.empty();
}

Ptr<BaseRequest> ResourcesManager::LoadLevel(const std::string& levelName, bool isAdditive) {
    if (!HasLevelName(levelName)) return nullptr;
    if (levelName.find("emptyScene") != levelName.npos) {
        if (auto* ui = AppFacade::uiManager()) ui->HideChildCanvasInLoading();
        if (auto* renderer = AppFacade::renderManager()) renderer->Clear();
    }
    auto mode = isAdditive ? LoadSceneMode::Additive : LoadSceneMode::Single;
    return BeginLevel(Framework::SceneTask::Create(Handler().GetLevelBundleName(levelName), mode), isAdditive);
}
Ptr<BaseRequest> ResourcesManager::BeginLevel(const Ptr<Framework::SceneTask>& task, bool isAdditive) {
    Ptr<BaseRequest> request = ResourceManager::BeginScene(task, true);
    // The circle through the task ends with the load, or when the request is disposed.
    request->AddAction([me = Ref<ResourcesManager>(this), request, isAdditive] {
        if (me) me->OnLoadLevelDone(request, isAdditive);
    });
    return request;
}

void ResourcesManager::OnLoadLevelDone(const Ptr<BaseRequest>& request, bool isAdditive) {
    // What is on screen keeps its bundles when the new scene didn't come.
    if (request->isError()) return;
    if (!isAdditive) {
        for (auto& level : std::exchange(activeLevels, {})) level->Dispose();
        for (auto& held : std::exchange(m_DisposeOnChangeSceneReqeusts, {})) held->Dispose();
    }
    activeLevels.push_back(request);
}

void ResourcesManager::UnloadLevel(const std::string& sceneName) {
    if (!GetWorld().UnloadScene(sceneName)) return UnloadLevelRes(sceneName);
    GetWorld().Queue([me = Ref<ResourcesManager>(this), sceneName] {
        if (me) me->UnloadLevelRes(sceneName);
    });
}
void ResourcesManager::UnloadLevelRes(const std::string& sceneName) {
    auto found = std::ranges::find(activeLevels, Handler().GetLevelBundleName(sceneName),
                                   [](auto& level) { return level->path(); });
    if (found == activeLevels.end()) return;
    auto level = *found;
    activeLevels.erase(found);
    level->Dispose();
}

Ptr<BaseRequest> ResourcesManager::PreLoadLevelAssets(const std::string& levelName) {
    return HasLevelName(levelName) ? LoadBundleAsync(Handler().GetLevelBundleName(levelName)) : nullptr;
}
void ResourcesManager::SetSceneEnabled(const std::string& sceneName, bool enabled) {
    engine::Scene* scene = GetWorld().FindScene(sceneName);
    if (!scene) return;
    std::vector<Ref<engine::SceneObject>> roots(scene->Roots().begin(), scene->Roots().end());
    for (auto& root : roots)
        if (root) root->SetActive(enabled);
}
engine::Object* ResourcesManager::DisposeOnChangeScene(Ptr<BaseRequest> request) {
    if (!request) return nullptr;
    m_DisposeOnChangeSceneReqeusts.push_back(request);
    return request->asset();
}

// --- spawned objects ------------------------------------------------------------------------------------------------

engine::TemplatePool* ResourcesManager::CopiesOf(const std::string& path, const engine::Type* type,
                                                 const std::function<void(BaseRequest&)>& failed) {
    engine::SpawnPool& pool = *AppFacade::spawnPool();
    engine::TemplatePool* copies = pool.Find(path);
    if (copies && copies->Original()) return copies;  // a clear of the loader takes the originals along
    Ptr<BaseRequest> request = ResourceManager::LoadAsset(path, type, -1);
    engine::SceneObject* original = request->sceneObject();
    if (!original) {
        failed(*request);
        request->Dispose();
        return nullptr;
    }
    if (!copies) return pool.Add(engine::Make<engine::TemplatePool>(path, original, request));
    copies->Renew(original, request);
    return copies;
}
engine::SceneObject* ResourcesManager::SpawnObject(const std::string& assetName, const std::string& assetPath) {
    if (!AppFacade::spawnPool()) {
        engine::Error("{} can't be spawned before START_UP made the spawn pool", assetName);
        return nullptr;
    }
    auto* copies = CopiesOf(assetPath, &engine::TypeFor<engine::SceneObject>(), [&](BaseRequest&) {
        Utility::GameLog::LogError(TAG, engine::Print("SpawnObject: {} can't be loaded from {}", assetName, assetPath));
    });
    engine::SceneObject* instance = copies ? copies->Spawn() : nullptr;
    if (instance) instance->GetTransform().SetLocalScale(engine::vec3(1));
    return instance;
}
void ResourcesManager::DespawnObject(engine::SceneObject* instance) {
    if (engine::SpawnPool* pool = AppFacade::spawnPool(); pool && instance) pool->Despawn(instance);
}

// --- for scripts ----------------------------------------------------------------------------------------------------

/// (path), (path, unload), (path, unload, type), (path, type, cache time): the unload flag means nothing.
struct AssetArguments {
    const engine::Type* type = nullptr;
    float cacheTime = -1;
    explicit AssetArguments(const engine::Rest& rest) {
        auto* first = rest.values.size() > 0 ? std::get_if<const engine::Type*>(&rest.values[0].any) : nullptr;
        if (first) type = *first;
        if (rest.values.size() < 2) return;
        if (auto* second = std::get_if<const engine::Type*>(&rest.values[1].any))
            type = *second;
        else if (rest.values[1].IsNumber() && !std::holds_alternative<bool>(rest.values[0].any))
            cacheTime = float(rest.values[1].Number());
    }
};
static Ptr<BaseRequest> LoadAssetOf(ResourcesManager& manager, const std::string& path, const engine::Rest& rest) {
    AssetArguments wanted(rest);
    return manager.LoadAsset(path, wanted.type, wanted.cacheTime);
}
static Ptr<BaseRequest> LoadAssetAsyncOf(ResourcesManager& manager, const std::string& path, const engine::Rest& rest) {
    AssetArguments wanted(rest);
    return manager.LoadAssetAsync(path, wanted.type, wanted.cacheTime);
}
DESCRIBE(IResourcesManagerHandler) {
    type.Base<engine::Counted>();
    type.Properties<&IResourcesManagerHandler::resourcesRoot, &IResourcesManagerHandler::tempResourcesRoot,
                    &IResourcesManagerHandler::bundleFileExt, &IResourcesManagerHandler::bundleManifast,
                    &IResourcesManagerHandler::patchedBundleRoot, &IResourcesManagerHandler::exBundleRoot>();
    type.Methods<&IResourcesManagerHandler::GetLevelBundleName, &IResourcesManagerHandler::GetPanelBundleName,
                 &IResourcesManagerHandler::GetUIAtlasBundleName, &IResourcesManagerHandler::GetResourcesAssetPath,
                 &IResourcesManagerHandler::GetTempResourcesAssetPath>();
}
static std::tuple<std::string, bool> GetBundlePathOf(ResourcesManagerHandler& handler, const std::string& name) {
    auto [path, downloaded] = handler.GetBundlePath(name);
    return {path, downloaded};
}
DESCRIBE(ResourcesManagerHandler) {
    type.Base<IResourcesManagerHandler>();
    type.Constructor<>();
    type.Method<&GetBundlePathOf>("GetBundlePath");
}

void ResourcesManager::DebugFree() {
    Utility::PUtil::ForceUnloadUnusedAssetsAndGC();
}

DESCRIBE(ResourcesManager) {
    type.Base<Core::UIPage>();
    type.Summary("Assets, sprites, scenes and spawned instances for managers, views and scripts.");
    type.States<&ResourcesManager::handler>();
    type.Properties<&ResourcesManager::isAssetLoading>();
    type.Methods<&ResourcesManager::InitResourcesManager, &ResourcesManager::GetBundlePath>();
    type.Method<&LoadAssetOf>("LoadAsset");
    type.Method<&LoadAssetAsyncOf>("LoadAssetAsync");
    type.Methods<&ResourcesManager::LoadBundleAsync>();
    type.Statics<&ResourcesManager::GetSpritePath>();
    type.Methods<&ResourcesManager::LoadSprite, &ResourcesManager::LoadSpriteReq, &ResourcesManager::LoadSVC,
                 &ResourcesManager::LoadLevel, &ResourcesManager::UnloadLevel, &ResourcesManager::PreLoadLevelAssets,
                 &ResourcesManager::SetSceneEnabled, &ResourcesManager::DisposeOnChangeScene>();
    type.Statics<&ResourcesManager::SpawnObject, &ResourcesManager::DespawnObject>();
    type.Methods<&ResourcesManager::CheckDownloadEx, &ResourcesManager::DebugFree,
                 &ResourcesManager::DebugPrintCache>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::ResourcesManager::activeLevels);
GROWS(ZQ::Mgr::ResourcesManager::m_DisposeOnChangeSceneReqeusts);
