/*
 * Runs scene loads itself and passes bundle and asset loads on to BundleManager and AssetMananger,
 * with the pools and the host of the load routines kept here. A scene task first holds a request
 * on its bundle, then has the world load the scene, and keeps the bundle until it is destroyed.
 * Update belongs in the frame loop and drives the pools and both managers. The state is static but
 * tied to a world through LoaderLife. The functions near the end adapt optional script arguments
 * to the C++ calls.
 */
#include "assets/resource_manager.h"

#include <algorithm>

#include "core/profiler.h"
#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/script/script_ref.h"

namespace Framework {

/// Where load routines run that were given no host.
class LoaderHost : public engine::Component {};
DESCRIBE(LoaderHost) {
    type.Base<engine::Component>();
}

/// The loader's class-wide state lives as long as a world: the next one begins anew.
struct LoaderLife {
    explicit LoaderLife(engine::World& world) { world.Get<engine::Bundles>(); }  // made first, it outlives the tasks
    // The statics outlast the world, so each one needs its line here. Example: a pool time of 500
    // left behind would hold back UpdatePools until the next clock had passed 500.
    ~LoaderLife() {
        BundleManager::taskes.clear();
        AssetMananger::taskes.clear();
        BundleManager::m_Bundles.clear();
        BundleManager::indexed_ = false;
        BundleManager::m_LastUpdateCache = AssetMananger::m_LastUpdateCache = ResourceManager::m_UpdatePoolTime = 0;
        ResourceManager::m_Pools.clear();
        ResourceManager::m_DefaultPool = nullptr;
        ResourceManager::quitting = false;
        ResourceManager::bundleExt.clear();
        ResourceManager::getBundlePathFunc = nullptr;
        ResourceManager::m_DefaultAssetCacheTime = 0;
        ResourceManager::maxInstantiatePerFrame = 10;
        InstantiateTask::currentInstantiate = 0;
        BundleTask::loadFromFileAsync = false;
    }
};
// Asking the world for LoaderLife ties the statics to it. Code that fills them has to come through
// here first, or nothing would empty them when the world ends.
void ResourceManager::CheckLife() {
    engine::World::Current().Get<LoaderLife>();
}

// --- scenes ---------------------------------------------------------------------------------------------------------

Ptr<SceneTask> SceneTask::Create(const std::string& path, LoadSceneMode mode) {
    auto task = engine::Make<SceneTask>();
    task->path = path;
    task->mode = mode;
    return task;
}

void SceneTask::Fail(const std::string& error) {
    // The bundle is let go before the actions run, and the exchange keeps Destroy from disposing
    // it a second time.
    if (auto bundle = std::exchange(bundleRequest, nullptr)) bundle->Dispose();
    SetError(error);
}

// Takes the place of the base version, so no routine is registered and isLoading stays false. The
// steps are those of LoadAsync, each finished before the next begins.
void SceneTask::LoadSync() {
    bundleRequest = ResourceManager::LoadBundle(path);
    if (bundleRequest->isError()) return Fail(std::string(bundleRequest->error()));
    auto load =
        engine::World::Current().LoadScene(std::string(engine::ShortName(path)), mode == LoadSceneMode::Additive);
    FinishNow(load);
    if (!load->error.empty()) return Fail(load->error);
    OnLoadSceneSync();
    SetDone(nullptr);
}

engine::Routine SceneTask::LoadAsync() {
    // The local handle keeps the request alive across the wait, whatever happens to the member.
    Ptr<BaseRequest> waited = bundleRequest = ResourceManager::LoadBundleAsync(path);
    co_await waited;
    if (waited->isError()) {
        // The text is read before Fail disposes the request; afterwards error() would only say
        // "request canceled".
        Fail(waited->error());
        co_return;
    }
    // Release below may run Destroy, which clears asyncOperation; the local still lets the error
    // be read.
    Ptr<engine::SceneLoad> load = asyncOperation =
        engine::World::Current().LoadScene(std::string(engine::ShortName(path)), mode == LoadSceneMode::Additive);
    // Holds the task while the world loads the scene. Example: with one request the count goes
    // from 1 to 2, a Dispose in the meantime leaves 1, and Destroy comes only with the Release
    // below.
    Retain();
    co_await load;
    Release();
    if (!load->error.empty()) {
        asyncOperation = nullptr;
        Fail(load->error);
        co_return;
    }
    engine::Routine rest = OnLoadSceneAsync();
    co_await rest;
    // A scene has no result object, so res stays null on success, too; isError tells the outcome.
    SetDone(nullptr);
    asyncOperation = nullptr;
}

void SceneTask::OnLoadSceneSync() {
    engine::Routine rest = OnLoadSceneAsync();
    FinishNow(rest.Shared());
}
// Puts one frame between the loaded scene and the task's completion. The synchronous path drives
// the same routine to its end by hand.
engine::Routine SceneTask::OnLoadSceneAsync() {
    co_await engine::NextFrame();
}

// The bundle makes up the first half and the scene the second: a bundle at 0.6 gives 0.3, a scene
// at 0.5 gives 0.75.
float SceneTask::progress() const {
    if (isDone()) return 1;
    if (asyncOperation) return 0.5f + 0.5f * asyncOperation->progress;
    return bundleRequest ? 0.5f * bundleRequest->progress() : 0;
}
void SceneTask::WaitForLoad() {
    // The task's routine waits for the bundle first, so the bundle is finished before the routine
    // is driven on.
    if (Ptr<BaseRequest> bundle = bundleRequest) bundle->WaitForLoad();
    BaseTask::WaitForLoad();
}
void SceneTask::Destroy() {
    // The base stops the routine first. If the bundle went before that, the routine could wake to
    // a disposed request and take it for a failure.
    BaseTask::Destroy();
    if (auto bundle = std::exchange(bundleRequest, nullptr)) bundle->Dispose();
    asyncOperation = nullptr;
}

// The request must exist before the Release: the count goes 1, 2, 1, while the other order would
// reach 0 and destroy the task. Each call makes its own task, so two calls for one path load the
// scene twice.
Ptr<BaseRequest> ResourceManager::BeginScene(const Ptr<SceneTask>& task, bool async) {
    CheckLife();
    task->Load(async);
    auto request = engine::Make<BaseRequest>(task);
    task->Release();
    return request;
}
Ptr<BaseRequest> ResourceManager::LoadScene(const std::string& path, LoadSceneMode mode) {
    return BeginScene(SceneTask::Create(path, mode), false);
}
Ptr<BaseRequest> ResourceManager::LoadSceneAsync(const std::string& path, LoadSceneMode mode) {
    return BeginScene(SceneTask::Create(path, mode), true);
}

// --- upkeep ---------------------------------------------------------------------------------------------------------

void ResourceManager::Init(const std::string& bundleManifest) {
    CheckLife();
    // The old manifests and what was loaded go before the new manifest is read, so the order
    // matters.
    BundleManager::UnloadManifests();
    ClearMemory();
    BundleManager::LoadManifest(bundleManifest);
}
void ResourceManager::Update() {
    UpdatePools();
    BundleManager::Update();
    AssetMananger::Update();
}
void ResourceManager::UpdatePools() {
    // Set back on each call, before the interval is tested, so this count follows Update and not
    // the slower beat of the pools.
    InstantiateTask::currentInstantiate = 0;
    double now = engine::Clock::Current().time;
    // With an interval of 5 and a last pass at 20, time 25 still returns and 25.1 runs. The next
    // interval counts from the actual pass, so a long pause brings one pass, not several.
    if (now <= m_UpdatePoolTime + double(updatePoolInterval)) return;
    m_UpdatePoolTime = now;
    // Works on a copy, which holds the pools and lets m_Pools change while they update.
    auto all = m_Pools;
    for (auto& named : all) named.pool->Update();
}
// Goes from the users to what they use: parked instances, then assets, then bundles, so that what
// one step lets go can be cleared by the next.
void ResourceManager::ClearMemory() {
    ClearPools();
    AssetMananger::ClearMemory();
    BundleManager::ClearMemory();
}
void ResourceManager::ForceClearAll() {
    ClearPools();
    AssetMananger::ForceClearAllAssetTask();
    BundleManager::ForceClearAllBundleTask();
}
// Looks at asset tasks only; a bundle or a scene on its way doesn't count.
bool ResourceManager::isAssetLoading() {
    return std::ranges::any_of(AssetMananger::Taskes(), [](auto& entry) { return !entry.second->isDone(); });
}

Ptr<engine::RoutineRun> ResourceManager::StartRoutine(const engine::Routine& routine) {
    // The host is made at first use and kept across scenes, because a scene load runs on it and
    // would otherwise lose its own routine when the old scene goes. A null run returned from here
    // becomes an error in BaseTask::Load.
    if (!hostComponent) {
        auto* object = engine::World::Current().NewObject("ResourceManager");
        object->KeepAcrossScenes();
        hostComponent = object->AddComponent<LoaderHost>();
    }
    return hostComponent->StartRoutine(routine);
}
void ResourceManager::StopRoutine(engine::RoutineRun* handle) {
    if (handle) handle->Stop();
}

// --- bundles and assets ---------------------------------------------------------------------------------------------

/// For a path that no bundle is known for.
class MissingBundleTask final : public BaseTask {
public:
    // Has nothing to load: BundleNotExist sets the error at once, so the task is done before
    // anyone waits for it. Callers get a failed request instead of null.
    engine::Routine LoadAsync() override { co_return; }
};
Ptr<BaseRequest> ResourceManager::BundleNotExist(const std::string& path) {
    auto task = engine::Make<MissingBundleTask>();
    task->path = path;
    task->SetError("file not exist");
    return engine::Make<BaseRequest>(task);
}

Ptr<BaseRequest> ResourceManager::LoadBundle(const std::string& path) {
    std::string name(BundleManager::FindBundle(path));
    return name.empty() ? BundleNotExist(path) : BundleManager::Load(name, false);
}
Ptr<BaseRequest> ResourceManager::LoadBundleAsync(const std::string& path) {
    std::string name(BundleManager::FindBundle(path));
    return name.empty() ? BundleNotExist(path) : BundleManager::Load(name, true);
}
Ptr<BaseRequest> ResourceManager::LoadAsset(const std::string& path, const engine::Type* type, float cacheTime) {
    ProfilerEx::Scope sample("LoadAsset", path);
    // Exactly -1 stands for the default time; other values, 0 among them, are passed on as they
    // are.
    return AssetMananger::Load(path, false, type, cacheTime == -1 ? defaultAssetCacheTime() : cacheTime);
}
Ptr<BaseRequest> ResourceManager::LoadAssetAsync(const std::string& path, const engine::Type* type, float cacheTime) {
    ProfilerEx::Scope sample("LoadAssetAsync", path);
    return AssetMananger::Load(path, true, type, cacheTime == -1 ? defaultAssetCacheTime() : cacheTime);
}

void ResourceManager::DestroyInstance(Ptr<BaseRequest> request) {
    if (!request || quitting) return;
    // A request that failed or is still loading has no object, so it is disposed, which may cancel
    // the load. While quitting, nothing is done.
    auto* object = dynamic_cast<engine::SceneObject*>(request->res());
    if (object)
        ObjectEx::Destroy(object);
    else
        request->Dispose();
}

// --- pools ----------------------------------------------------------------------------------------------------------

const Ptr<SceneObjectPool>& ResourceManager::defaultPool() {
    CheckLife();
    if (!m_DefaultPool) {
        m_DefaultPool = engine::Make<SceneObjectPool>("DefaultPool", SceneObjectPool::DisableMode::Disable, -1.0f);
        // Goes to the front of the list, and CreatePool calls this first, so the name
        // "DefaultPool" is always taken there.
        m_Pools.insert(m_Pools.begin(), {"DefaultPool", m_DefaultPool});
    }
    return m_DefaultPool;
}
const std::vector<ResourceManager::NamedPool>& ResourceManager::pools() {
    // Returns the live list: creating a pool while looping over it can invalidate the loop.
    defaultPool();
    return m_Pools;
}

Ptr<SceneObjectPool> ResourceManager::CreatePool(const std::string& name, bool root,
                                                 SceneObjectPool::DisableMode disableMode, float cacheTime) {
    defaultPool();
    if (GetPool(name)) throw engine::ScriptError("there is a pool \"" + name + "\" already; GetPool gives it");
    // The pool is listed under its name in either case; `root` only decides whether the pool
    // itself is given that name.
    auto pool = engine::Make<SceneObjectPool>(root ? name : std::string(), disableMode, cacheTime);
    m_Pools.push_back({name, pool});
    return pool;
}
Ptr<SceneObjectPool> ResourceManager::GetPool(const std::string& name) {
    for (auto& named : pools())
        if (named.name == name) return named.pool;
    return nullptr;
}
void ResourceManager::DestroyPool(const std::string& name) {
    if (auto pool = GetPool(name)) pool->Clear();
}
void ResourceManager::ClearPools() {
    // Reads m_Pools directly, so clearing doesn't create a default pool just to empty it.
    auto all = m_Pools;
    for (auto& named : all) named.pool->Clear();
}

// --- for scripts ----------------------------------------------------------------------------------------------------

using MaybeType = std::optional<const engine::Type*>;
// An argument left out by a script becomes a null type or a cache time of -1, which LoadAsset
// turns into the default.
static Ptr<BaseRequest> LoadAssetFor(const std::string& path, MaybeType type, std::optional<float> cache) {
    return ResourceManager::LoadAsset(path, type.value_or(nullptr), cache.value_or(-1));
}
static Ptr<BaseRequest> LoadAssetAsyncFor(const std::string& path, MaybeType type, std::optional<float> cache) {
    return ResourceManager::LoadAssetAsync(path, type.value_or(nullptr), cache.value_or(-1));
}
static engine::SceneObject* InstantiateBelow(const std::string& path, std::optional<engine::Transform*> parent,
                                             std::optional<bool> stays, std::optional<float> cache) {
    return ResourceManager::Instantiate(path, parent.value_or(nullptr), stays.value_or(false), cache.value_or(-1));
}
static Ptr<BaseRequest> InstantiateAsyncBelow(const std::string& path, std::optional<engine::Transform*> parent,
                                              std::optional<bool> stays, std::optional<float> cache) {
    return ResourceManager::InstantiateAsync(path, parent.value_or(nullptr), stays.value_or(false), cache.value_or(-1));
}
static engine::SceneObject* InstantiatePlaced(const std::string& path, engine::vec3 position, engine::quat rotation,
                                              engine::Transform* parent, std::optional<float> cache) {
    return ResourceManager::Instantiate(path, position, rotation, parent, cache.value_or(-1));
}
static Ptr<BaseRequest> InstantiateAsyncPlaced(const std::string& path, engine::vec3 position, engine::quat rotation,
                                               engine::Transform* parent, std::optional<float> cache) {
    return ResourceManager::InstantiateAsync(path, position, rotation, parent, cache.value_or(-1));
}
static Ptr<SceneObjectPool> CreatePoolFor(const std::string& name, bool root, SceneObjectPool::DisableMode mode,
                                          std::optional<float> cache) {
    return ResourceManager::CreatePool(name, root, mode, cache.value_or(-1));
}
// Builds a new map on each read, so scripts get a snapshot: changing it adds or removes no pool.
static std::map<std::string, Ptr<SceneObjectPool>> PoolsByName() {
    std::map<std::string, Ptr<SceneObjectPool>> all;
    for (auto& named : ResourceManager::pools()) all.emplace(named.name, named.pool);
    return all;
}
DESCRIBE(LoadSceneMode) {
    type.Value("Single", LoadSceneMode::Single);
    type.Value("Additive", LoadSceneMode::Additive);
}
DESCRIBE(ResourceManager) {
    type.Summary("The entry to the loader of assets, instances and scenes.");
    type.Statics<&ResourceManager::bundleExt, &ResourceManager::maxInstantiatePerFrame, &ResourceManager::quitting,
                 &ResourceManager::updatePoolInterval>();
    type.StaticProperty<&ResourceManager::defaultAssetCacheTime, &ResourceManager::SetDefaultAssetCacheTime>();
    type.StaticProperty<&ResourceManager::isAssetLoading>("isAssetLoading");
    type.StaticProperty<&ResourceManager::defaultPool>("defaultPool");
    type.StaticProperty<&PoolsByName>("pools");
    type.StaticProperty<&ResourceManager::editorMode>("editorMode");
    type.StaticProperty<&ResourceManager::loadBundleInEditor>("loadBundleInEditor");
    type.Statics<&ResourceManager::hostComponent, &ResourceManager::getBundlePathFunc, &ResourceManager::Init,
                 &ResourceManager::Update, &ResourceManager::UpdatePools, &ResourceManager::BundleNotExist,
                 &ResourceManager::ClearMemory, &ResourceManager::ForceClearAll,
                 &ResourceManager::ForceClearAllWhiteOutsideAssetTask,
                 &ResourceManager::ForceClearAllWhiteOutsideBundleTask, &ResourceManager::LoadBundle,
                 &ResourceManager::LoadBundleAsync>();
    type.Static<&LoadAssetFor>("LoadAsset");
    type.Static<&LoadAssetAsyncFor>("LoadAssetAsync");
    // Both forms share one script name and differ from the second argument on: a position here, a
    // parent in the next.
    type.Static<&InstantiatePlaced>("Instantiate");
    type.Static<&InstantiateBelow>("Instantiate");
    type.Static<&InstantiateAsyncPlaced>("InstantiateAsync");
    type.Static<&InstantiateAsyncBelow>("InstantiateAsync");
    type.Statics<&ResourceManager::Recycle, &ResourceManager::DestroyInstance>();
    type.Static<&CreatePoolFor>("CreatePool");
    type.Statics<&ResourceManager::GetPool, &ResourceManager::DestroyPool, &ResourceManager::ClearPools,
                 &ResourceManager::LoadScene, &ResourceManager::LoadSceneAsync>();
}
}  // namespace Framework

GROWS(Framework::ResourceManager::m_Pools);
