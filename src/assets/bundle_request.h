#pragma once
#include <string>
#include <vector>

#include "assets/async_request.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/scene/world.h"

/// Requests of the scripts for bundles by file path, assets in them, shader variants and scenes. They stand beside the
/// reference-counted loader and share nothing with it: what they load stays until a script unloads it.
/// Threads: main thread.
/// Example:
///     auto bundle = engine::Make<BundleRequest>(path);
///     auto icon = engine::Make<AssetRequest>(bundle, &TypeFor<Sprite>(), "bag");
///     icon->Start();                                      // starts the bundle, too
namespace ZQ::Mgr {

class BundleRequest final : public AsyncRequest {
public:
    enum class RequestState {
        None,
        NotStart,
        Downloading,
        WaitingDependencies,
        Success,
        RequestError,
        DependenciesError
    };

    BundleRequest() = default;
    /// Without `block` a file that doesn't exist counts as loaded, with no bundle.
    explicit BundleRequest(std::string path, bool block = true) : _path(std::move(path)), _block(block) {}
    static Ptr<BundleRequest> CreateEmptyRequest(engine::Bundle* loaded);

    const std::string& path() const { return _path; }
    RequestState state() const { return _state; }
    engine::Bundle* assetBundle();
    void AddDependence(BundleRequest* request);
    void AddDependencies(const std::vector<Ptr<BundleRequest>>& requests);
    void RemoveDependence(BundleRequest* request);
    const std::vector<Ptr<BundleRequest>>& Dependencies() const { return dependencies; }

    bool isDone() override;
    float progress() override;
    std::string error() override { return _error; }
    void OnStart() override;
    void OnUpdate() override;

private:
    /// What a dependency waits for. Bundles may need each other in a circle: then nothing more will come.
    struct Waiting {
        std::vector<const BundleRequest*> seen;
        bool forMe = false, loading = false;
        const BundleRequest* failed = nullptr;
    };
    void Follow(const BundleRequest& me, Waiting& waiting) const;

    std::string _path, _error;
    Ref<engine::Bundle> _assetBundle;
    Ptr<engine::BundleOpening> _loadRequest;
    RequestState _state = RequestState::NotStart;
    bool _block = true;
    bool asking_ = false;  // inside `progress`: requests may depend on each other
    std::vector<Ptr<BundleRequest>> dependencies;
};

class AssetRequest : public AsyncRequest {
public:
    enum class RequestState { None, NotStart, LoadingAsset, ProcessingAsset, Success, Error };

    AssetRequest() = default;
    /// An empty name takes the bundle's first asset; no type takes any.
    AssetRequest(Ptr<BundleRequest> bundle, std::string assetName)
        : AssetRequest(std::move(bundle), nullptr, std::move(assetName)) {}
    AssetRequest(Ptr<BundleRequest> bundle, const engine::Type* type, std::string assetName);
    static Ptr<AssetRequest> GetEmptyAssetRequest(engine::Object* loaded);

    const Ptr<BundleRequest>& bundleRequest() const { return _bundleRequest; }
    const Ptr<engine::AssetLoad>& assetBundleRequest() const { return _assetBundleRequest; }
    engine::Object* asset() const { return _asset.Get(); }
    RequestState state() const { return _state; }
    const engine::Type* type() const { return _type; }

    bool isDone() override;
    float progress() override;
    std::string error() override { return _error; }
    void OnStart() override;
    void OnUpdate() override;

    virtual void LoadAssetFromWWWRequest();
    virtual void LoadAssetFromAssetBundle();
    virtual void UpdateProcessAsset();
    virtual void UpdateLoadAsset();

protected:
    void Fail(std::string error);
    /// Of the bundle, in its share of the whole.
    float LoadingProgress(float share);
    Ptr<BundleRequest> _bundleRequest;
    Ptr<engine::AssetLoad> _assetBundleRequest;
    std::string _assetName, _error;
    Ref<engine::Object> _asset;
    RequestState _state = RequestState::NotStart;
    const engine::Type* _type = nullptr;
};

/// Compiles the shader variants of a bundle, one collection a frame.
class VariantsCollectionsRequest final : public AssetRequest {
public:
    explicit VariantsCollectionsRequest(Ptr<BundleRequest> bundle) : AssetRequest(std::move(bundle), "") {}
    float progress() override;
    void LoadAssetFromAssetBundle() override;
    void UpdateProcessAsset() override;

private:
    float processProgress = 0;
    std::vector<Ref<engine::ShaderVariants>> allSVC;
    size_t curWarmUpIndex = 0;
};

/// Loads a scene out of a bundle request.
class LevelRequest : public AssetRequest {
public:
    LevelRequest() = default;
    LevelRequest(Ptr<BundleRequest> bundle, std::string levelName, bool additive)
        : AssetRequest(std::move(bundle), std::move(levelName)), additive_(additive) {}
    /// Over a load that was started elsewhere.
    static Ptr<LevelRequest> CreateEmptyRequest(Ptr<engine::SceneLoad> operation);

    const Ptr<engine::SceneLoad>& asyncOperation() const { return _asyncOperation; }
    float progress() override;
    void LoadAssetFromWWWRequest() override;
    void LoadAssetFromAssetBundle() override;
    void UpdateProcessAsset() override;

protected:
    Ptr<engine::SceneLoad> _asyncOperation;
    bool additive_ = false;
};
}  // namespace ZQ::Mgr
