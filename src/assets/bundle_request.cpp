#include "assets/bundle_request.h"

#include <algorithm>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

static void RegisterUnstarted(AsyncRequest* request) {
    if (auto* manager = FrameworkFacade::asyncManager()) manager->HoldRequest(request);
}

// --- bundles --------------------------------------------------------------------------------------------------------

using BundleState = BundleRequest::RequestState;

Ptr<BundleRequest> BundleRequest::CreateEmptyRequest(engine::Bundle* loaded) {
    auto request = engine::Make<BundleRequest>();
    request->_assetBundle = loaded;
    request->_state = BundleState::WaitingDependencies;
    RegisterUnstarted(request.Get());
    return request;
}

engine::Bundle* BundleRequest::assetBundle() {
    if (!_assetBundle && _loadRequest) _assetBundle = _loadRequest->GetBundle();
    return _assetBundle.Get();
}

bool BundleRequest::isDone() {
    return _state != BundleState::NotStart && _state != BundleState::Downloading &&
           _state != BundleState::WaitingDependencies;
}

float BundleRequest::progress() {
    if (isDone()) return 1;
    if (asking_) return 0;
    asking_ = true;
    float share = 1 / float(dependencies.size() + 1), sum = _loadRequest ? _loadRequest->Progress() : 1;
    for (auto& dependency : dependencies) sum += dependency->progress();
    asking_ = false;
    return share * sum;
}

void BundleRequest::AddDependence(BundleRequest* request) {
    if (!request) return;
    dependencies.push_back(request);
    if (!isStared) return;
    request->Start();
    if (_state == BundleState::Downloading || _state == BundleState::RequestError) return;
    _state = BundleState::WaitingDependencies;
    RegisterUnstarted(this);  // it may have left the manager as done
}
void BundleRequest::AddDependencies(const std::vector<Ptr<BundleRequest>>& requests) {
    for (auto& request : requests) AddDependence(request.Get());
}
void BundleRequest::RemoveDependence(BundleRequest* request) {
    auto found = std::ranges::find(dependencies, Ptr<BundleRequest>(request));
    if (found != dependencies.end()) dependencies.erase(found);
}

void BundleRequest::OnStart() {
    if (_state != BundleState::NotStart) return;
    if (!_block && !engine::FileExists(_path)) {
        engine::Error("{} 资源不在游戏内!", _path);
        _state = BundleState::Success;
        return RegisterUnstarted(this);
    }
    _loadRequest = engine::Bundle::OpenAsync(_path);
    _state = BundleState::Downloading;
    Start();
    auto needed = dependencies;
    for (auto& dependency : needed) dependency->Start();
}

void BundleRequest::OnUpdate() {
    if (_state == BundleState::Downloading) {
        if (!_loadRequest) {
            _error = engine::Print("assetBundleCreateRequest is null! {}", _path);
            _state = BundleState::RequestError;
            return;
        }
        if (!_loadRequest->Done()) return;
        if (!assetBundle()) {
            _error = engine::Print("AssetBundle {} load null!", _path);
            _state = BundleState::RequestError;
            return;
        }
        _state = BundleState::WaitingDependencies;
    }
    if (_state != BundleState::WaitingDependencies) return;
    _state = BundleState::Success;
    for (auto& dependency : dependencies) {
        if (dependency->_state == BundleState::RequestError || dependency->_state == BundleState::DependenciesError) {
            _error = dependency->_error;
            _state = BundleState::DependenciesError;
        } else if (dependency->_state == BundleState::Downloading ||
                   dependency->_state == BundleState::WaitingDependencies) {
            Waiting waiting;
            dependency->Follow(*this, waiting);
            if (!waiting.forMe || waiting.loading) {
                _state = BundleState::WaitingDependencies;
                return;
            }
            if (!waiting.failed) continue;
            _error = waiting.failed->_error;
            _state = BundleState::DependenciesError;
        }
    }
}

void BundleRequest::Follow(const BundleRequest& me, Waiting& waiting) const {
    if (std::ranges::find(waiting.seen, this) != waiting.seen.end()) return;
    waiting.seen.push_back(this);
    if (this == &me)
        waiting.forMe = true;
    else if (_state == BundleState::Downloading)
        waiting.loading = true;
    else if (_state == BundleState::RequestError || _state == BundleState::DependenciesError)
        waiting.failed = this;
    if (this == &me || _state == BundleState::WaitingDependencies)
        for (auto& dependency : dependencies) dependency->Follow(me, waiting);
}

// --- assets ---------------------------------------------------------------------------------------------------------

using AssetState = AssetRequest::RequestState;

AssetRequest::AssetRequest(Ptr<BundleRequest> bundle, const engine::Type* type, std::string assetName)
    : _bundleRequest(std::move(bundle)), _assetName(std::move(assetName)), _type(type) {
    bool started = _bundleRequest && _bundleRequest->state() != BundleState::NotStart;
    _state = started ? AssetState::LoadingAsset : AssetState::NotStart;
}

Ptr<AssetRequest> AssetRequest::GetEmptyAssetRequest(engine::Object* loaded) {
    auto request = engine::Make<AssetRequest>();
    request->_asset = loaded;
    request->_state = AssetState::Success;
    RegisterUnstarted(request.Get());
    return request;
}

bool AssetRequest::isDone() {
    return _state != AssetState::NotStart && _state != AssetState::LoadingAsset &&
           _state != AssetState::ProcessingAsset;
}
void AssetRequest::Fail(std::string error) {
    _error = std::move(error);
    _state = AssetState::Error;
}
float AssetRequest::LoadingProgress(float share) {
    return _state == AssetState::LoadingAsset && _bundleRequest ? share * _bundleRequest->progress() : 0;
}
float AssetRequest::progress() {
    if (isDone()) return 1;
    if (_state == AssetState::ProcessingAsset)
        return 0.6f + (_assetBundleRequest ? 0.3f * _assetBundleRequest->Progress() : 0);
    return LoadingProgress(0.6f);
}

void AssetRequest::OnStart() {
    if (_state != AssetState::NotStart) return;
    if (!_bundleRequest) return Fail("there is no bundle request to read from");
    _bundleRequest->Start();
    _state = AssetState::LoadingAsset;
}
void AssetRequest::OnUpdate() {
    if (_state == AssetState::LoadingAsset)
        UpdateLoadAsset();
    else if (_state == AssetState::ProcessingAsset)
        UpdateProcessAsset();
}

void AssetRequest::UpdateLoadAsset() {
    auto bundle = _bundleRequest ? _bundleRequest->state() : BundleState::RequestError;
    if (bundle == BundleState::RequestError || bundle == BundleState::DependenciesError)
        Fail(_bundleRequest ? _bundleRequest->error() : "");
    else if (bundle == BundleState::Success)
        LoadAssetFromAssetBundle();
}
void AssetRequest::LoadAssetFromAssetBundle() {
    engine::Bundle* bundle = _bundleRequest->assetBundle();
    if (!bundle) return Fail("");
    if (_assetName.empty()) {
        auto names = bundle->AssetNames();
        if (names.empty()) return Fail("assetBundle.GetAllAssetNames is empty!");
        _assetName = names.front();
    }
    _assetBundleRequest = bundle->LoadAsync(_assetName, _type ? *_type : engine::TypeFor<engine::Asset>());
    _state = AssetState::ProcessingAsset;
}
void AssetRequest::UpdateProcessAsset() {
    if (!_assetBundleRequest) return Fail("asset load null!");
    if (!_assetBundleRequest->Done()) return;
    _asset = _assetBundleRequest->GetAsset();
    _state = AssetState::Success;
}
void AssetRequest::LoadAssetFromWWWRequest() {
    if (_asset)
        _state = AssetState::Success;
    else
        Fail("WWWRequest.assetBundle and WWWRequest.mainAsset is null!");
}

// --- shader variants ------------------------------------------------------------------------------------------------

float VariantsCollectionsRequest::progress() {
    if (isDone()) return 1;
    return _state == AssetState::ProcessingAsset ? 0.3f + 0.7f * processProgress : LoadingProgress(0.3f);
}
void VariantsCollectionsRequest::LoadAssetFromAssetBundle() {
    engine::Bundle* bundle = _bundleRequest->assetBundle();
    if (!bundle) return Fail("");
    for (engine::Asset* asset : bundle->LoadAll(engine::TypeFor<engine::ShaderVariants>()))
        allSVC.push_back(static_cast<engine::ShaderVariants*>(asset));
    curWarmUpIndex = 0;
    _state = AssetState::ProcessingAsset;
}
void VariantsCollectionsRequest::UpdateProcessAsset() {
    if (curWarmUpIndex >= allSVC.size()) {
        _state = AssetState::Success;
        return;
    }
    auto* collection = allSVC[curWarmUpIndex].Get();
    bool left =
        collection && Utility::PUtil::chickIsInSimulator() && collection->name.find("_Instancing") != std::string::npos;
    if (collection && !left && !collection->IsWarmedUp()) collection->WarmUp();
    ++curWarmUpIndex;
    processProgress = float(curWarmUpIndex) / float(allSVC.size());
}

// --- scenes ---------------------------------------------------------------------------------------------------------

Ptr<LevelRequest> LevelRequest::CreateEmptyRequest(Ptr<engine::SceneLoad> operation) {
    auto request = engine::Make<LevelRequest>();
    request->_asyncOperation = std::move(operation);
    request->_state = AssetState::ProcessingAsset;
    RegisterUnstarted(request.Get());
    return request;
}
float LevelRequest::progress() {
    if (isDone()) return 1;
    if (_state == AssetState::ProcessingAsset) return 0.6f + (_asyncOperation ? 0.3f * _asyncOperation->progress : 0);
    return LoadingProgress(0.6f);
}
void LevelRequest::LoadAssetFromAssetBundle() {
    if (_assetName.empty()) return Fail("Level name is empty");
    _asyncOperation = engine::World::Current().LoadScene(_assetName, additive_);
    _state = AssetState::ProcessingAsset;
}
void LevelRequest::UpdateProcessAsset() {
    if (!_asyncOperation) return Fail("AsyncOperation is null!");
    if (!_asyncOperation->Done()) return;
    if (_asyncOperation->error.empty())
        _state = AssetState::Success;
    else
        Fail(_asyncOperation->error);
}
void LevelRequest::LoadAssetFromWWWRequest() {
    Fail("WWWRequest.assetBundle is null!");
}

// --- for scripts ----------------------------------------------------------------------------------------------------

DESCRIBE(BundleRequest::RequestState) {
    type.Name("ZQ.Mgr.BundleRequest.RequestState");
    int64_t i = 0;
    for (const char* name :
         {"None", "NotStart", "Downloading", "WaitingDependencies", "Success", "RequestError", "DependenciesError"})
        type.Value(name, BundleRequest::RequestState(i++));
}
DESCRIBE(BundleRequest) {
    type.Base<AsyncRequest>();
    type.Constructor<std::string>();
    type.Constructor<std::string, bool>();
    type.Properties<&BundleRequest::path, &BundleRequest::state, &BundleRequest::assetBundle>();
    type.Methods<&BundleRequest::AddDependence, &BundleRequest::AddDependencies, &BundleRequest::RemoveDependence>();
    type.Statics<&BundleRequest::CreateEmptyRequest>();
}
DESCRIBE(AssetRequest::RequestState) {
    type.Name("ZQ.Mgr.AssetRequest.RequestState");
    int64_t i = 0;
    for (const char* name : {"None", "NotStart", "LoadingAsset", "ProcessingAsset", "Success", "Error"})
        type.Value(name, AssetRequest::RequestState(i++));
}
DESCRIBE(AssetRequest) {
    type.Base<AsyncRequest>();
    type.Constructor<Ptr<BundleRequest>, std::string>();
    type.Constructor<Ptr<BundleRequest>, const engine::Type*, std::string>();
    type.Properties<&AssetRequest::bundleRequest, &AssetRequest::assetBundleRequest, &AssetRequest::asset,
                    &AssetRequest::state, &AssetRequest::type>();
    type.Statics<&AssetRequest::GetEmptyAssetRequest>();
}
DESCRIBE(VariantsCollectionsRequest) {
    type.Base<AssetRequest>();
    type.Constructor<Ptr<BundleRequest>>();
}
DESCRIBE(LevelRequest) {
    type.Base<AssetRequest>();
    type.Constructor<Ptr<BundleRequest>, std::string, bool>();
    type.Properties<&LevelRequest::asyncOperation>();
    type.Statics<&LevelRequest::CreateEmptyRequest>();
}
}  // namespace ZQ::Mgr
