#include "presentation/model_other_material.h"

namespace ZQ::FwGame {

void ModelOtherDisposable::Dispose() {
    if (auto* held = dynamic_cast<engine::Disposable*>(std::exchange(disposable, nullptr).Get())) held->Dispose();
}

void ModelOtherMaterial::AddOtherMat(const std::string& matKey, engine::Material* mat,
                                     engine::Ptr<engine::Counted> handle) {
    otherMats[matKey] = mat;
    auto& holder = otherMatDisposables[matKey];
    if (holder) holder->Dispose();
    holder = engine::Make<ModelOtherDisposable>(std::move(handle));
}
void ModelOtherMaterial::RemoveOtherMat(const std::string& matKey) {
    otherMats.erase(matKey);
    auto found = otherMatDisposables.find(matKey);
    if (found == otherMatDisposables.end()) return;
    found->second->Dispose();
    otherMatDisposables.erase(found);
}
engine::Material* ModelOtherMaterial::GetMaterialByMatKey(const std::string& matKey) const {
    auto found = otherMats.find(matKey);
    return found == otherMats.end() ? nullptr : found->second.Get();
}
void ModelOtherMaterial::Dispose() {
    for (auto& [key, holder] : otherMatDisposables) holder->Dispose();
    otherMatDisposables.clear();
    otherMats.clear();
}
}  // namespace ZQ::FwGame
