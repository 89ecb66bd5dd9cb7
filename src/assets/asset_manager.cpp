/*
 * Loads assets out of bundles and shares the results among all who ask. AssetMananger::Load finds
 * or makes one AssetTask for a path and type, and gives each caller a BaseRequest of its own on
 * it. The task first gets its bundle, then reads the asset from that, and ends with SetAsset or
 * SetError. A task that nobody uses any more stays in taskes for its cache time, until
 * UpdateTaskes drops it. AssetLoader does this for one component: it holds the request in use and
 * a pending one, and hands what was loaded to loadCallback.
 */
#include "assets/asset_manager.h"

#include "assets/resource_manager.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"

namespace Framework {

static double GameTime() {
    return engine::Clock::Current().time;
}
static void DisposeAndClear(Ptr<BaseRequest>& request) {
    // The pointer is emptied before Dispose, so whatever that sets off already finds no request
    // here.
    if (auto old = std::exchange(request, nullptr)) old->Dispose();
}

// --- one asset ------------------------------------------------------------------------------------------------------

Ptr<AssetTask> AssetTask::Create(const std::string& path, const engine::Type* type) {
    auto task = engine::Make<AssetTask>();
    task->Init(path, type);
    return task;
}
void AssetTask::Init(const std::string& wanted, const engine::Type* wantedType) {
    // Path and type have to stay equal to the key in taskes, as the tasks are erased by them.
    path = wanted;
    type = wantedType;
}
const engine::Type& AssetTask::Wanted() const {
    return type ? *type : engine::TypeFor<engine::Asset>();
}

void AssetTask::SetAsset(engine::Object* loaded) {
    // Load looks for the start of this error text before it warns of a missing asset; change both
    // together.
    if (loaded)
        SetDone(loaded);
    else
        SetError("asset not exist");
}

/// Where several assets of a bundle share the short name, the one that was made from this path.
std::string AssetTask::NameIn(const engine::Bundle& bundle, const std::string& shortName) const {
    return bundle.Has(path, Wanted()) ? path : shortName;
}

void AssetTask::LoadSync() {
    std::string name, bundleName(BundleManager::FindBundle(path, name));
    if (bundleName.empty()) return SetError("file not exist");
    // The task holds this request beyond the load, until Destroy disposes of it.
    bundleRequest = BundleManager::Load(bundleName, false);
    if (bundleRequest->isError()) return SetError(bundleRequest->error());
    auto* bundle = static_cast<engine::Bundle*>(bundleRequest->res());
    SetAsset(bundle ? bundle->Load(NameIn(*bundle, name), Wanted()) : nullptr);
}

engine::Routine AssetTask::LoadAsync() {
    std::string name, bundleName(BundleManager::FindBundle(path, name));
    if (bundleName.empty()) {
        SetError("file not exist");
        co_return;
    }
    // A reference of its own, since Destroy may empty the member during the wait.
    Ptr<BaseRequest> waited = bundleRequest = BundleManager::Load(bundleName, true);
    co_await waited;
    if (waited->isError()) {
        SetError(waited->error());
        co_return;
    }
    // Counts the read itself as a user, so the task isn't ended by the last caller's leaving
    // before the read is over.
    Retain();
    auto* bundle = static_cast<engine::Bundle*>(waited->res());
    if (bundle) assetRequest = bundle->LoadAsync(NameIn(*bundle, name), Wanted());
    Ptr<engine::AssetLoad> read = assetRequest;
    co_await read;
    Release();
    // Destroy empties assetRequest. A read that was begun and is no longer there means that the
    // task ended meanwhile, and no result may be set.
    if (read && !assetRequest) co_return;  // that was its end
    assetRequest = nullptr;
    SetAsset(read ? read->GetAsset() : nullptr);
}

float AssetTask::progress() const {
    if (isDone()) return 1;
    // The bundle counts for the first fifth, the asset for the rest: a bundle half loaded gives
    // 0.1, an asset half read 0.2 + 0.8 * 0.5 = 0.6.
    if (assetRequest) return 0.2f + 0.8f * assetRequest->Progress();
    return bundleRequest ? 0.2f * bundleRequest->progress() : 0;
}

void AssetTask::Release() {
    BaseTask::Release();
    // The count that is left is the one UpdateTaskes gives back; the cache time runs from here.
    if (refCount == 1) lastUseTime = GameTime();
}
void AssetTask::Destroy() {
    BaseTask::Destroy();
    assetRequest = nullptr;
    DisposeAndClear(bundleRequest);
}
void AssetTask::WaitForLoad() {
    // The bundle comes first, because the read of the asset can't begin without it.
    if (Ptr<BaseRequest> bundle = bundleRequest) bundle->WaitForLoad();
    BaseTask::WaitForLoad();
}

// --- all assets -----------------------------------------------------------------------------------------------------

/// Any engine object and any asset are the same wish.
static const engine::Type* Wish(const engine::Type* type) {
    // Null stands for both in the key, so these wishes share one task; Wanted turns it back into
    // Asset.
    return type == &engine::TypeFor<engine::Object>() || type == &engine::TypeFor<engine::Asset>() ? nullptr : type;
}

/// Its bundle is there, but has no such asset. Of a bundle that isn't there BundleManager::FindBundle has told.
static void TellMissing(const std::string& path, const engine::Type* type, const std::string& caller) {
    auto* task = BundleManager::FindTask(std::string(BundleManager::FindBundle(path)));
    engine::Bundle* bundle = task ? task->bundle() : nullptr;
    if (!bundle) return;
    // The asset is there, only not as this type, so similar paths would be no help.
    if (type && bundle->Has(path, engine::TypeFor<engine::Asset>()))
        return engine::Warn("asset not exist: {} as {}, wanted by {}", path, type->name, caller);
    const bool part = path.find(':') != path.npos;  // of a model file, as a clip
    std::vector<std::string> known;
    for (auto& asset : bundle->File().Assets()) {
        std::string other = part ? engine::Print("{}:{}", asset.source, asset.name) : std::string(asset.source);
        // With a type, only assets that can be had as that type are suggested.
        if (!type || bundle->Has(part ? asset.name : asset.source, *type)) known.push_back(std::move(other));
    }
    engine::Warn("asset not exist: {}{}, wanted by {}", path, engine::DidYouMean(path, known), caller);
}

Ptr<BaseRequest> AssetMananger::Load(const std::string& path, bool async, const engine::Type* type, float cacheTime) {
    ResourceManager::CheckLife();
    type = Wish(type);
    TaskKey key{path, type};
    Ptr<AssetTask> task;
    std::string caller;
    if (auto found = taskes.find(key); found != taskes.end()) {
        task = found->second;
        // Somebody else's asynchronous load is brought to its end here, as this caller needs the
        // asset at once.
        if (!async && !task->isDone()) task->WaitForLoad();
    } else {
        // It is in taskes before it loads, so another wish for the same asset meanwhile finds it.
        task = taskes[key] = AssetTask::Create(path, type);
        task->Load(async);
        // Taken now, as the action below may run long after the calling line. Only the request
        // that made the task gets a caller, so later ones don't repeat the warning.
        caller = engine::CallingLine();
    }
    task->SetCache(cacheTime);
    auto request = engine::Make<BaseRequest>(task);
    if (!caller.empty())
        request->AddAction([=, wanted = task.Get()] {
            if (wanted->error().starts_with("asset not exist")) TellMissing(path, type, caller);
        });
    return request;
}

AssetTask* AssetMananger::FindTask(const std::string& path, const engine::Type* type) {
    auto found = taskes.find({path, Wish(type)});
    return found == taskes.end() ? nullptr : found->second.Get();
}

void AssetMananger::UpdateTaskes(bool force) {
    double now = GameTime();
    // With force neither this interval nor the cache time counts, but a task with a count above 1
    // still stays.
    if (!force && now < m_LastUpdateCache + double(updateCacheInterval)) return;
    m_LastUpdateCache = now;
    std::vector<Ptr<AssetTask>> over;
    // Last used at 100 with a cache time of 10, a task goes at the first pass after 110. They are
    // gathered first, because erasing would upset the walk through the map.
    for (auto& [key, task] : taskes)
        if (task->refCount < 1 || (task->refCount == 1 && (force || now > task->lastUseTime + double(task->cacheTime))))
            over.push_back(task);
    for (auto& task : over) {
        taskes.erase({task->path, task->type});
        // A count below 1 has nothing left to give back.
        if (task->refCount == 1) task->Release();
    }
}

void AssetMananger::ForceClearAllAssetTask() {
    // The map is emptied before the first task is cleared, so nothing that this sets off can
    // disturb the loop.
    for (auto& [key, task] : std::exchange(taskes, {})) task->ForceClear();
}

void AssetMananger::ForceClearAllWhiteOutsideAssetTask(const engine::LuaTable& whiteListInfo) {
    // Without a list nothing is cleared, rather than everything.
    if (!whiteListInfo) return;
    WhiteList keep(whiteListInfo);
    std::vector<Ptr<AssetTask>> over;
    for (auto& [key, task] : taskes) {
        if (keep.Holds(task->path))
            engine::Log("清理AssetTask,白名单={}", task->path);
        else
            over.push_back(task);
    }
    for (auto& task : over) {
        taskes.erase({task->path, task->type});
        task->ForceClear();
    }
}

// --- the asset of an object -----------------------------------------------------------------------------------------

void AssetLoader::Load(const std::string& path, const engine::Type* type, float cacheTime) {
    if (request && request->path() == path) return StopLoad();  // a pending other one would replace it
    // The pending load goes on, and loadCallback is called when it ends, not within this call.
    if (loadingRequest && loadingRequest->path() == path) return;
    StopLoad();
    // Here the old asset goes before the new one is loaded; LoadAsync keeps it until the new one
    // has arrived.
    Unload();
    request = ResourceManager::LoadAsset(path, type, cacheTime);
    loadCallback(request->asset());
}

Ptr<BaseRequest> AssetLoader::LoadAsync(const std::string& path, const engine::Type* type, float cacheTime) {
    // What is already in use is given back as it is, without another loadCallback.
    if (request && request->path() == path) {
        StopLoad();
        return request;
    }
    if (loadingRequest && loadingRequest->path() == path) return loadingRequest;
    StopLoad();
    Ptr<BaseRequest> mine = loadingRequest = ResourceManager::LoadAssetAsync(path, type, cacheTime);
    engine::Routine routine = Loading(this, mine);
    ResourceManager::StartRoutine(routine);
    return mine;
}

engine::Routine AssetLoader::Loading(Ref<AssetLoader> self, Ptr<BaseRequest> mine) {
    co_await mine;
    AssetLoader* loader = self.Get();
    // Ended, replaced by a later load, or stopped: the result is no longer wanted.
    if (!loader || loader->loadingRequest != mine || mine->disposed()) co_return;
    loader->loadCallback(mine->asset());
    loader = self.Get();  // the callback may have ended it, or asked for another
    if (!loader || loader->loadingRequest != mine) co_return;
    // The old request is held until the callback has put the new asset in its place. The new one
    // then moves over without being disposed of.
    loader->Unload();
    loader->request = std::exchange(loader->loadingRequest, nullptr);
}

void AssetLoader::StopLoad() {
    // A Loading that still waits finds its request gone from here and leaves without calling back.
    DisposeAndClear(loadingRequest);
}
void AssetLoader::Unload() {
    DisposeAndClear(request);
}
void AssetLoader::WhenEnded() {
    StopLoad();
    Unload();
}

DESCRIBE(AssetTask) {
    type.Base<BaseTask>();
    type.States<&AssetTask::cacheTime>();
    type.Properties<&AssetTask::asset>();
}
static std::vector<Ptr<AssetTask>> ListAssetTasks() {
    std::vector<Ptr<AssetTask>> list;
    for (auto& [key, task] : AssetMananger::Taskes()) list.push_back(task);
    return list;
}
DESCRIBE(AssetMananger) {
    type.StaticProperty<&ListAssetTasks>("taskes");
    type.Statics<&AssetMananger::shortCacheTime, &AssetMananger::longCacheTime, &AssetMananger::updateCacheInterval,
                 &AssetMananger::Load, &AssetMananger::FindTask, &AssetMananger::Update, &AssetMananger::ClearMemory,
                 &AssetMananger::ForceClearAllAssetTask, &AssetMananger::ForceClearAllWhiteOutsideAssetTask>();
}
DESCRIBE(AssetLoader) {
    type.Base<engine::Component>();
    type.States<&AssetLoader::loadCallback>();
    // Scripts may look at both requests but not replace them, since the loader has to dispose of
    // what it holds.
    type.State<&AssetLoader::request>("request").readOnly = true;
    type.State<&AssetLoader::loadingRequest>("loadingRequest").readOnly = true;
    type.Methods<&AssetLoader::Load, &AssetLoader::LoadAsync, &AssetLoader::StopLoad, &AssetLoader::Unload>();
}
}  // namespace Framework

GROWS(Framework::AssetMananger::taskes);
