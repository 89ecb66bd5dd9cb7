#include "assets/bundle_manager.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "core/notice.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"

namespace Framework {

int32_t SubPathString::GetHashCode() const {
    uint32_t hash = 0;
    for (char c : Text()) hash = hash * 97 + uint32_t(uint8_t(c)) - 32;
    return int32_t(hash);
}

// --- one bundle -----------------------------------------------------------------------------------------------------

Ptr<BundleTask> BundleTask::Create(const std::string& path) {
    auto task = engine::Make<BundleTask>();
    task->path = path;
    return task;
}

void BundleTask::LoadDependices(bool async) {
    auto* manifest = BundleManager::manifest.Get();
    if (!manifest || !manifest->manifest) return;
    auto names = manifest->manifest->Dependencies(path);
    if (names.empty()) return;
    m_LoadStack.push_back(path);
    std::vector<Ptr<BaseRequest>> requests;
    for (std::string_view name : names) {
        // Bundles may need each other in a circle: one whose list is being gathered is on its way already.
        if (std::ranges::find(m_LoadStack, name) != m_LoadStack.end()) continue;
        requests.push_back(BundleManager::Load(std::string(name), async));
    }
    m_LoadStack.pop_back();
    dependiences = std::move(requests);
}

std::string BundleTask::GetDependenciesError() const {
    for (auto& request : dependiences)
        if (request->isError()) return request->error();
    return {};
}

/// Neither on the device nor in the manifest: that was told when it was looked for.
static bool IsUnknown(const std::string& name) {
    auto* list = BundleManager::manifest.Get();
    return list && list->manifest && !list->manifest->Find(name) &&
           !engine::FileExists(BundleManager::GetBundlePathForLoadFromFile(name));
}

void BundleTask::SetBundle(engine::Bundle* loaded) {
    if (loaded)
        SetDone(loaded);
    else
        SetError("file not exist");
}

void BundleTask::LoadSync() {
    LoadDependices(false);
    if (std::string error = GetDependenciesError(); !error.empty()) return SetError(error);
    SetBundle(IsUnknown(path) ? nullptr : BundleManager::LoadFromFile(path, false));
}

engine::Routine BundleTask::LoadAsync() {
    if (IsUnknown(path)) {
        SetBundle(nullptr);
        co_return;
    }
    LoadDependices(true);
    if (loadFromFileAsync) bundleRequest = BundleManager::LoadFromFileAsync(path);
    std::vector<Ptr<engine::Steppable>> requests(dependiences.begin(), dependiences.end());
    auto all = engine::Make<WaitAll>(requests);
    co_await all;
    if (std::string error = GetDependenciesError(); !error.empty()) {
        bundleRequest = nullptr;
        SetError(error);
        co_return;
    }
    if (!bundleRequest) {
        SetBundle(BundleManager::LoadFromFile(path, false));
        co_return;
    }
    co_await bundleRequest;
    if (auto opened = std::exchange(bundleRequest, nullptr)) SetBundle(opened->GetBundle());
}

float BundleTask::progress() const {
    if (isDone()) return 1;
    float sum = bundleRequest ? 1.0f : 0.0f, count = float(dependiences.size()) + sum;
    for (auto& request : dependiences) sum += request->progress();
    return count > 0 ? sum / count : 0;
}

void BundleTask::WaitForLoad() {
    auto requests = dependiences;
    for (auto& request : requests) request->WaitForLoad();
    BaseTask::WaitForLoad();
}

void BundleTask::Destroy() {
    if (auto* loaded = bundle()) loaded->Unload(true);
    BaseTask::Destroy();
    bundleRequest = nullptr;
    for (auto& request : std::exchange(dependiences, {})) request->Dispose();
}

// --- all bundles ----------------------------------------------------------------------------------------------------

void BundleManager::LoadManifest(const std::string& bundleManifast) {
    engine::Log("初始化---assetbundlemanifest");
    m_Bundles.clear();
    names.clear();
    indexed_ = false;
    missing_ = 0;
    engine::Bundle* bundle = LoadFromFile(bundleManifast, false);
    if (!bundle) {
        // No panel could say it.
        return ZQ::Core::Notice::Show(
            engine::Print("Without the bundle \"{}\" no asset can be found: start the game again, which mends damaged "
                          "files, or build its content",
                          bundleManifast));
    }
    manifest = bundle->Load<engine::ManifestAsset>("assetbundlemanifest");
    bundle->Unload(false);
    auto* list = manifest.Get();
    if (!list || !list->manifest)
        return engine::Error("the bundle \"{}\" holds no manifest: build the content again", bundleManifast);

    size_t extLength = ResourceManager::bundleExt.size(), length = 0;
    for (std::string_view name : list->manifest->Bundles()) length += name.size();
    names.reserve(length);  // the keys point into it: it must not move
    m_Bundles.reserve(list->manifest->Bundles().size());
    for (std::string_view name : list->manifest->Bundles()) {
        if (name.size() < extLength) {
            engine::Warn("the manifest lists \"{}\", which is shorter than \"{}\"; left out", name,
                         ResourceManager::bundleExt);
            continue;
        }
        size_t begin = names.size();
        names += name;
        std::string_view kept = std::string_view(names).substr(begin);
        m_Bundles.emplace(SubPathString(kept, int32_t(name.size() - extLength)), kept);
    }
    indexed_ = true;
}

void BundleManager::UnloadManifests() {
    Destroy(manifest.Get());
    manifest = nullptr;
}

std::string_view BundleManager::FindBundleInternal(std::string_view path) {
    if (path.empty() || !indexed_) return {};
    asked_.assign(path);  // keeps its memory: looking up allocates nothing
    for (char& c : asked_)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    auto& ext = ResourceManager::bundleExt;
    size_t length = asked_.size();
    if (!ext.empty() && asked_.ends_with(ext)) length -= ext.size();
    while (length > 0) {
        auto found = m_Bundles.find(SubPathString(asked_, int32_t(length)));
        if (found != m_Bundles.end()) return found->second;
        size_t slash = std::string_view(asked_).substr(0, length).rfind('/');
        if (slash == std::string_view::npos) break;
        length = slash;
    }
    std::vector<std::string> known;
    if (++missing_ <= 20)  // comparing takes milliseconds among thousands, and a game may ask for many in a frame
        for (auto& entry : m_Bundles) known.emplace_back(entry.first.Text());
    const std::string caller = engine::CallingLine();
    engine::Warn("没找到Bundle：{}: the game has no such file{}{}", asked_, engine::DidYouMean(asked_, known),
                 caller.empty() ? "" : ", wanted by " + caller);
    return asked_;
}
std::string_view BundleManager::FindBundle(std::string_view path) {
    return FindBundleInternal(path.substr(0, path.find(':')));
}
std::string_view BundleManager::FindBundle(std::string_view path, std::string& assetName) {
    assetName = engine::SplitAssetPath(path).name;
    return FindBundle(path);
}

std::string BundleManager::GetBundlePathForLoadFromFile(const std::string& path) {
    return ResourceManager::getBundlePathFunc ? ResourceManager::getBundlePathFunc(path) : path;
}
engine::Bundle* BundleManager::LoadFromFile(const std::string& path, bool) {
    return engine::Bundle::Open(GetBundlePathForLoadFromFile(path));
}
Ptr<engine::BundleOpening> BundleManager::LoadFromFileAsync(const std::string& path) {
    return engine::Bundle::OpenAsync(GetBundlePathForLoadFromFile(path));
}

Ptr<BaseRequest> BundleManager::Load(const std::string& path, bool async) {
    ResourceManager::CheckLife();
    Ptr<BundleTask> task;
    if (auto found = taskes.find(path); found != taskes.end()) {
        task = found->second;
        if (!async && !task->isDone()) task->WaitForLoad();
    } else {
        task = taskes[path] = BundleTask::Create(path);
        task->Load(async);
    }
    return engine::Make<BaseRequest>(task);
}

BundleTask* BundleManager::FindTask(const std::string& path) {
    auto found = taskes.find(path);
    return found == taskes.end() ? nullptr : found->second.Get();
}

void BundleManager::UpdateTaskes(bool force) {
    double now = engine::Clock::Current().time;
    if (!force && now < m_LastUpdateCache + double(updateCacheInterval)) return;
    m_LastUpdateCache = now;
    auto walked = taskes;  // one that goes lets go of others, and what ends with it may ask for new ones
    for (auto& [name, task] : walked) {
        if (task->refCount > 1) continue;
        taskes.erase(name);
        if (task->refCount == 1) task->Release();
    }
}

void BundleManager::ForceClearAllBundleTask() {
    for (auto& [name, task] : std::exchange(taskes, {})) task->ForceClear();
}

void BundleManager::ForceClearAllWhiteOutsideBundleTask(const engine::LuaTable& whiteListInfo) {
    if (!whiteListInfo) return;
    WhiteList keep(whiteListInfo);
    auto walked = taskes;
    for (auto& [name, task] : walked) {
        if (keep.Holds(task->path)) {
            engine::Log("清理BundleTask白名单={}", task->path);
            continue;
        }
        taskes.erase(name);
        task->ForceClear();
    }
}

WhiteList::WhiteList(const engine::LuaTable& table) {
    for (size_t i = 1, count = table.Length(); i <= count; ++i) {
        auto entry = table.Get<engine::LuaTable>(int64_t(i));
        std::string text = entry ? entry.Get("resPathName", "") : "";
        if (!text.empty() && std::ranges::find(texts_, text) == texts_.end()) texts_.push_back(text);
    }
}
bool WhiteList::Holds(const std::string& path) const {
    return std::ranges::any_of(texts_, [&](auto& text) { return path.find(text) != path.npos; });
}

/// The bundle and the asset's name in it.
static std::tuple<std::string, std::string> FindBundleName(const std::string& path) {
    std::string asset, bundle(BundleManager::FindBundle(path, asset));
    return {bundle, asset};
}
DESCRIBE(BundleTask) {
    type.Base<BaseTask>();
    type.Statics<&BundleTask::loadFromFileAsync>();
    type.Properties<&BundleTask::bundle>();
}
DESCRIBE(BundleManager) {
    type.Statics<&BundleManager::updateCacheInterval>();
    type.StaticProperty<&BundleManager::Taskes>("taskes");
    type.Statics<&BundleManager::LoadManifest, &BundleManager::UnloadManifests, &BundleManager::LoadFromFile,
                 &BundleManager::LoadFromFileAsync, &BundleManager::GetBundlePathForLoadFromFile,
                 &BundleManager::Update>();
    type.Static<&FindBundleName>("FindBundle");
    type.Statics<&BundleManager::Load, &BundleManager::FindTask, &BundleManager::ClearMemory,
                 &BundleManager::ForceClearAllBundleTask, &BundleManager::ForceClearAllWhiteOutsideBundleTask>();
}
}  // namespace Framework

GROWS(Framework::BundleTask::m_LoadStack);
GROWS(Framework::BundleManager::m_Bundles);
GROWS(Framework::BundleManager::taskes);
