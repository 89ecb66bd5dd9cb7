/*
 * Keeps interface prefabs ready in pools, hands instances out and takes them back, and answers a
 * few lookups for scripts. InitUIPool comes first: it puts the spawn pool on a child of the root
 * canvas and starts the routine that builds pools from a Lua table. Those pools are kept in
 * dicPath2TemplatePool by lower-case path, while CacheItem adds pools to the spawn pool by name,
 * which is where SpawnItem looks. The describe block at the end binds all this for scripts, with
 * small adapters where their arguments differ.
 */
#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using engine::SceneObject;
using engine::TemplatePool;
using Framework::BaseRequest;
using Utility::GameLog;

// The spawn pool is set up once, but the preload routine starts on each call that gets past the
// setup. On a repeat, a path that already has a pool logs an error and is passed over.
void UIManager::InitUIPool() {
    if (!uiSpawnPool) {
        engine::Canvas* root = uiRootCanvas();
        SceneObject* home = root ? root->Owner().Find("UIPool") : nullptr;
        // Returning here also skips the preload, and uiSpawnPool stays empty, so a later call can
        // try the setup again.
        if (!home) return engine::Error("UICanvas has no child \"UIPool\": closed panels stay");
        uiPool = &home->GetTransform();
        uiSpawnPool = home->GetOrAddComponent<engine::SpawnPool>();
        uiSpawnPool->poolName = "UIPool";
        uiSpawnPool->matchPoolScale = true;
    }
    StartRoutine(StartPreloadUI());
}

// Builds one pool at a time and waits frame by frame until it has finished preloading before it
// takes the next entry, which spreads the work out.
engine::Routine UIManager::StartPreloadUI() {
    LuaManager* lua = AppFacade::luaManager();
    if (!lua) co_return;
    auto results = lua->DoFile("cfg/cfg_ui_pool");
    // The tables are gathered first because the routine has to pause between pools, and it cannot
    // co_await from inside the ForEach callback.
    std::vector<engine::LuaTable> entries;
    if (!results.empty() && results[0].IsTable()) {
        // Its own order, whatever its keys are.
        results[0].Table().ForEach([&](lua_State* L, int, int value) {
            if (lua_istable(L, value)) entries.emplace_back(L, value);
        });
    }
    for (auto& entry : entries) {
        // An entry that leaves its numbers out gets 1 preloaded, 5 culled per pass and a limit of
        // 100. A null pool, from a repeated path or a failed load, ends the wait below at once and
        // the next entry follows.
        Ptr<TemplatePool> pool = NewUITemplatePool(entry.Get<std::string>("fullPath"), entry.Get("preloadAmount", 1),
                                                   entry.Get("cullMaxPerPass", 5), entry.Get("limitAmount", 100));
        while (pool && !pool->PreloadingDone()) co_await engine::NextFrame();
    }
}

/// Loads a template and keeps the handle; none, with nothing held, when there is none.
static SceneObject* LoadOriginal(const std::string& path, engine::Ptr<BaseRequest>& request) {
    request = Framework::ResourceManager::LoadAsset(path, &engine::TypeFor<SceneObject>());
    SceneObject* original = request ? request->sceneObject() : nullptr;
    // The exchange empties the caller's handle before Dispose runs, so a failed load leaves the
    // caller with null and not with a disposed request.
    if (!original && request) std::exchange(request, nullptr)->Dispose();
    return original;
}

// Returns null both for a path that already has a pool and for one that cannot be loaded. Loading
// uses the path as given, but the key is lower case, so "UI/Bag" and "ui/bag" share one pool.
TemplatePool* UIManager::NewUITemplatePool(const std::string& path, int preloadAmount, int cullMaxPerPass,
                                           int limitAmount) {
    std::string key = engine::ToLower(path);
    if (dicPath2TemplatePool.contains(key)) {
        GameLog::LogError(Utility::Format("已经有这个池子了，小傻瓜！  预制体路径：{0}", path), path);
        return nullptr;
    }
    Ptr<BaseRequest> request;
    SceneObject* original = LoadOriginal(path, request);
    if (!original) {
        GameLog::LogError(Utility::Format("加载不到这个Obj啊！！   预制体路径：{0}", path), path);
        return nullptr;
    }
    auto pool = engine::Make<TemplatePool>(key, original, request);
    // Amounts, limit and owner are all set before StartPreload, so that preloading begins with
    // them.
    pool->preloadAmount = pool->preloadFrames = preloadAmount;
    pool->cullMaxPerPass = cullMaxPerPass;
    pool->limitAmount = limitAmount;
    pool->SetOwner(uiSpawnPool.Get());
    pool->StartPreload();
    // The map's own reference keeps the pool alive after the local one goes, which is what makes
    // the raw pointer returned below usable until ClearUIPool.
    dicPath2TemplatePool[key] = pool;
    return pool.Get();
}

void UIManager::ClearUIPool() {
    if (uiSpawnPool) uiSpawnPool->ClearUnused();
    // The member is emptied before the first Dispose, so a call back into the manager finds no
    // half-disposed pools, and the same paths can be pooled again. Pools from CacheItem are not in
    // this map.
    for (auto& [path, pool] : std::exchange(dicPath2TemplatePool, {})) pool->Dispose();
}

// Pools an original the caller already has. The handle may be null, as it is when a script passes
// the original alone.
void UIManager::CacheItem(const std::string& name, SceneObject* original, Ptr<BaseRequest> handle, int count,
                          int cullMaxPerPass) {
    if (!original) return GameLog::LogWarning(TAG, "Cache item " + name + " failed!");
    if (!uiSpawnPool) return GameLog::LogWarning(TAG, "Cache item " + name + " failed: InitUIPool comes first");
    original->name = name;
    auto pool = engine::Make<TemplatePool>(name, original, handle);
    // At least one instance is asked for: a count of 0 or -3 becomes 1.
    pool->preloadAmount = std::max(count, 1);
    pool->limitInstances = pool->cullDespawned = false;
    pool->cullMaxPerPass = cullMaxPerPass;
    uiSpawnPool->Add(pool);
}
// Gives null when there is no spawn pool or it yields nothing for the name. The local placement is
// reset so that a reused instance starts at its parent's origin, unturned and at scale 1, whatever
// its last user did to it.
SceneObject* UIManager::SpawnItem(const std::string& name, engine::Transform* parent) {
    Ref<SceneObject> item = uiSpawnPool ? uiSpawnPool->Spawn(name, parent ? &parent->Owner() : nullptr) : nullptr;
    if (!item) return nullptr;
    item->GetTransform().SetLocalPosition(engine::vec3(0));
    item->GetTransform().SetLocalEuler(engine::vec3(0));
    item->GetTransform().SetLocalScale(engine::vec3(1));
    return item.Get();
}
void UIManager::DespawnItem(SceneObject* object) {
    // The second argument is the object that carries the spawn pool, the "UIPool" child found in
    // InitUIPool.
    if (object && uiSpawnPool) uiSpawnPool->Despawn(object, &uiSpawnPool->Owner());
}

void UIManager::LoadNewUIPanelConfig() {
    // Cleared before loading, so a missing file leaves an empty list and not the old one. If an
    // error is thrown halfway, the names read before it stay.
    newUIPanelJson.clear();
    auto* file = engine::Resources::Load<engine::TextAsset>("Data/NewUIPanelConfig");
    if (!file) return engine::Warn("the package has no Data/NewUIPanelConfig");
    try {
        engine::Json json = engine::Json::Parse(file->text, "Data/NewUIPanelConfig", engine::JsonRules::Written);
        for (const engine::Json& panel : json["UIPanels"]) {
            std::string name = panel["newPanelName"].Text();
            // Empty and repeated names are dropped: "A", "", "A" leaves a single "A".
            if (!name.empty() && !std::ranges::count(newUIPanelJson, name)) newUIPanelJson.push_back(name);
        }
    } catch (const engine::JsonError& error) {
        engine::Error("{}", error.what());
    }
}
// The whole name has to match, upper and lower case included.
bool UIManager::isUseNewAtlasPath(const std::string& atlasName) const {
    return std::ranges::count(newUIPanelJson, atlasName) > 0;
}

// Tries the name as written, then as a manager type. A null object ends in the same error line and
// null result as an unknown type.
engine::Component* UIManager::AddComponent(const std::string& typeName, SceneObject* object) {
    const engine::Type* type = engine::FindType(typeName);
    if (!type) type = Core::Facade::ManagerType(typeName);  // without its namespace
    engine::Component* added = object && type ? object->AddComponent(*type) : nullptr;
    if (!added) GameLog::LogError(TAG, engine::Print("AddComponent: there is no component \"{}\" to add", typeName));
    return added;
}

// Compares names and children recursively, in order: children A, B against B, A count as
// different, and so does a missing child. Components are not compared. Two nulls are the same, one
// null is not.
bool UIManager::CheckObjectTreeSame(SceneObject* first, SceneObject* second) const {
    if (!first || !second) return first == second;
    auto &mine = first->Children(), &theirs = second->Children();
    return first->name == second->name &&
           std::ranges::equal(mine, theirs, [this](auto* a, auto* b) { return CheckObjectTreeSame(a, b); });
}

void UIManager::DebugUIPool() {
    for (const char* line :
         {"assetPool: 0", "------------------------------", "deactivedPool: 0", "------------------------------"})
        GameLog::Log(line);
}

// --- for scripts ----------------------------------------------------------------------------------------------------

// A cache keyed by path that nothing fills any more.
static std::map<std::string, int> EmptyPool(UIManager&) {
    return {};
}
// Bound to several script names below, so that scripts can still call them; the pools stay as they
// are.
static void FreeNothing(UIManager&) {}
static void FreeNothingOf(UIManager& ui, const engine::Value& assets) {}
static bool NoNewPath(UIManager& ui, const std::string& path) {
    return false;
}
static bool NeverSame(UIManager&, SceneObject*, const std::string&) {
    return false;
}

// The pool gets no handle here, so whoever loaded the original keeps charge of it. A cull left out
// becomes 20.
static void CacheTemplate(UIManager& ui, const std::string& name, SceneObject* original, int count,
                          std::optional<int> cull) {
    ui.CacheItem(name, original, nullptr, count, cull.value_or(20));
}
static void CacheTemplateAndHandle(UIManager& ui, const std::string& name, SceneObject* original, BaseRequest* handle,
                                   int count, int cull) {
    ui.CacheItem(name, original, handle, count, cull);
}
// Takes the original from the handle. A null handle gives a null original, which CacheItem turns
// down with a warning.
static void CacheLoaded(UIManager& ui, const std::string& name, BaseRequest* handle, int count,
                        std::optional<int> cull) {
    ui.CacheItem(name, handle ? handle->sceneObject() : nullptr, handle, count, cull.value_or(20));
}
static engine::Ptr<engine::RoutineRun> StartPreload(UIManager& ui) {
    return ui.StartRoutine(ui.StartPreloadUI());
}

DESCRIBE(UIManager) {
    type.States<&UIManager::uiSpawnPool, &UIManager::dicPath2TemplatePool, &UIManager::newUIPanelJson,
                &UIManager::maxTemplateCount>();
    for (const char* name : {"activedPool", "deactivedPath", "deactivedPool", "assetPool", "weakAssetPool"})
        type.Property<&EmptyPool>(name);
    type.Methods<&UIManager::InitUIPool>();
    type.Method<&StartPreload>("StartPreloadUI");
    type.Methods<&UIManager::NewUITemplatePool, &UIManager::ClearUIPool>();
    // Three forms share this script name: an original alone, a handle alone, or both. The last one
    // requires the cull number.
    type.Method<&CacheTemplate>("CacheItem");
    type.Method<&CacheLoaded>("CacheItem");
    type.Method<&CacheTemplateAndHandle>("CacheItem");
    type.Methods<&UIManager::SpawnItem, &UIManager::DespawnItem, &UIManager::LoadNewUIPanelConfig,
                 &UIManager::isUseNewAtlasPath>();
    type.Method<&NoNewPath>("isExistNewAtlasPath");
    type.Method<&NoNewPath>("isExistNewImagePath");
    type.Methods<&UIManager::AddComponent, &UIManager::CheckObjectTreeSame>();
    type.Method<&NeverSame>("CheckObjectTreeSame");
    for (const char* name : {"TryFreeDeactivedPool", "TryFreeActivedPool", "TryFreeAssetPool", "DebugFreeUIPool"})
        type.Method<&FreeNothing>(name);
    type.Method<&FreeNothingOf>("DestroyAsset");
    type.Method<&FreeNothingOf>("DestroyList");
    type.Methods<&UIManager::DebugUIPool>();
}
}  // namespace ZQ::Mgr
