#pragma once
#include <map>
#include <string>

#include "engine/base/disposable.h"
#include "engine/graphics/material.h"

/// Materials that scripts lay over a model besides its own, each with the load that keeps it there.
/// Example: extra.AddOtherMat(glow->name, glow, request);
namespace ZQ::FwGame {

class ModelOtherDisposable final : public engine::Counted, public engine::Disposable {
public:
    explicit ModelOtherDisposable(engine::Ptr<engine::Counted> disposable) : disposable(std::move(disposable)) {}
    engine::Ptr<engine::Counted> disposable;  // normally the load's request
    void Dispose() override;
};

class ModelOtherMaterial final : public engine::Counted, public engine::Disposable {
public:
    std::map<std::string, engine::Ref<engine::Material>> otherMats;
    std::map<std::string, engine::Ptr<ModelOtherDisposable>> otherMatDisposables;

    void AddOtherMat(const std::string& matKey, engine::Material* mat, engine::Ptr<engine::Counted> handle);
    void RemoveOtherMat(const std::string& matKey);
    engine::Material* GetMaterialByMatKey(const std::string& matKey) const;
    const std::map<std::string, engine::Ref<engine::Material>>& GetMaterialDic() const { return otherMats; }
    void Dispose() override;
};
}  // namespace ZQ::FwGame
