/*
 * Gives a renderer the materials for its piece's level and quality, then the stencil values for
 * its scroll layer. ChangeIntensifyMaterial leads: it puts the present materials into the member
 * `materials`, gets their names, loads replacements for a body piece or, with physiqueId 0, a
 * weapon, and finishes in SetShaderComparisonAlways. The names are cached per model, because after
 * the first dressing the renderer no longer holds the materials it was loaded with.
 */
#include <algorithm>

#include "core/utility/format.h"
#include "presentation/avatar_model_loader.h"
#include "render/render_manager.h"

/// The part of the render manager that dresses equipment by its level and quality. A material file's name tells its
/// level: "1_101_trunk_0.mat" at first, "1_101_trunk_3.mat" at level 3, "…_zy.mat" for excellent pieces.
namespace ZQ::Mgr {

using engine::Material;
using engine::Renderer;
using Utility::Format;

void RenderManager::ChangeEquipShader(const Materials& materials, int32_t scrollLayer) {
    struct State {
        float stencil, comparison, mask;
    };
    // Any layer but 1 to 3 gives 0, 8, 255. SetShaderComparisonAlways tests for the same numbers,
    // so the two must change together.
    State state = scrollLayer == 1   ? State{8, 3, 8}
                  : scrollLayer == 2 ? State{6, 3, 6}
                  : scrollLayer == 3 ? State{4, 3, 6}
                                     : State{0, 8, 255};
    for (auto& material : materials)
        if (material) {
            material->SetFloat("_Stencil", state.stencil);
            material->SetFloat("_StencilComp", state.comparison);
            material->SetFloat("_StencilReadMask", state.mask);
        }
}
void RenderManager::SetShaderComparisonAlways(Renderer* renderer, int32_t scrollLayer) {
    if (!renderer) return;
    // Copies only where something changes: figures that look alike are drawn together.
    bool plain = scrollLayer < 1 || scrollLayer > 3;
    if (plain && std::ranges::all_of(renderer->SharedMaterials(), [](auto& material) {
            return !material || (material->GetFloat("_Stencil") == 0 && material->GetFloat("_StencilComp") == 8 &&
                                 material->GetFloat("_StencilReadMask") == 255);
        }))
        return;
    // Writes to this renderer's own copies, so that others sharing the materials keep their
    // values.
    ChangeEquipShader(renderer->OwnMaterials(), scrollLayer);
}

// --- names and counts, as the model was loaded ----------------------------------------------------------------------

std::string RenderManager::ModelKey(int32_t physiqueId, int32_t modelId, const std::string& key, bool isUI) {
    return engine::Print("{}/{}/{}/{}", physiqueId, modelId, int(isUI), FwGame::AvatarModelLoader::getResModelKey(key));
}
std::vector<std::string> RenderManager::GetMatrialName(int32_t physiqueId, int32_t modelId, const std::string& key,
                                                       bool isUI) {
    auto [entry, fresh] = modelId2MatNames.try_emplace(ModelKey(physiqueId, modelId, key, isUI));
    // Only the first call for a key reads `materials`, which must hold that model's by then. An
    // empty name stands for a missing material and keeps names and slots in step.
    if (fresh)
        for (auto& material : materials) entry->second.push_back(material ? SourceOf(material.Get())->name : "");
    return entry->second;
}
int32_t RenderManager::GetMatrialCount(int32_t physiqueId, int32_t modelId, const std::string& key, bool isUI) {
    // Fills the cache too when the key is new.
    return int32_t(GetMatrialName(physiqueId, modelId, key, isUI).size());
}

/// "1_101_trunk" of "1_101_trunk_0"
static std::string BaseName(std::string name) {
    size_t line = name.rfind('_');
    // Also cuts a suffix behind the number: "1_101_trunk_0 (Instance)" gives "1_101_trunk". Only a
    // name without an underscore gets to the loop below.
    if (line != name.npos) return name.substr(0, line);
    for (size_t at; (at = name.find(" (Instance)")) != name.npos;) name.erase(at, 11);
    return name;
}

// --- materials ------------------------------------------------------------------------------------------------------

Material* RenderManager::LoadLevel(FwGame::MaterialLoads& loads, const std::string& base, int32_t level) {
    Material* found = loads.Load(engine::Print("{}_{}.mat", base, level));
    // Level 3 without a file of its own falls back to "_0.mat"; level 0 has nothing further to
    // try, so null comes back.
    return found || level == 0 ? found : loads.Load(base + "_0.mat");
}

void RenderManager::ChangeIntensifyMaterial(Renderer* renderer, int32_t physiqueId, int32_t modelId,
                                            const std::string& key, int32_t intensifyLv, int32_t quality, bool isEquip,
                                            int32_t scrollLayer, int32_t addCount, bool isSpecial,
                                            const Materials& otherMaterials, bool isUI) {
    if (!renderer || !renderer->SharedMaterial()) return;
    if (intensifyLv < 0 || !isEquip) return SetShaderComparisonAlways(renderer, scrollLayer);
    materials = renderer->SharedMaterials();
    auto names = GetMatrialName(physiqueId, modelId, key, isUI);
    auto loads = engine::Make<FwGame::MaterialLoads>();
    // A negative addCount would turn into a huge number of slots once cast to size_t.
    Wish wish{"", engine::Print("{}_{}", physiqueId, modelId), intensifyLv, quality, std::max(addCount, 0), isSpecial};
    if (physiqueId != 0) {
        wish.folder = Format("Character/{0}/{1}/materials", physiqueId, modelId);
        renderer->SetSharedMaterials(LoadBodyMaterials(*loads, wish, names, otherMaterials));
    } else {
        wish.folder = Format("Item/{0}", modelId);
        renderer->SetSharedMaterials(LoadWeaponMaterials(*loads, wish, names));
    }
    FwGame::MaterialLoads::Keep(*renderer, loads);
    // Comes last, since the new materials bring their own stencil values.
    SetShaderComparisonAlways(renderer, scrollLayer);
}

RenderManager::Materials RenderManager::LoadBodyMaterials(FwGame::MaterialLoads& loads, const Wish& wish,
                                                          const std::vector<std::string>& names,
                                                          const Materials& others) const {
    bool excellent = wish.quality == 2 && !wish.isSpecial;
    // Two names, addCount 1 and an excellent piece make 4 slots; the others follow from index 4.
    size_t base = names.size(), slots = wish.isSpecial ? base : base + size_t(wish.addCount) + excellent;
    Materials made(slots + others.size());
    auto path = [&](const std::string& name) { return wish.folder + "/" + name; };
    bool plain = wish.level == 0 || wish.isSpecial;
    for (size_t i = 0; i < base; ++i) {
        std::string name = BaseName(names[i]);
        if (plain && wish.isSpecial && wish.quality == 2) name += "_zy";
        // A raised ordinary piece keeps its base at level 0 and shows the level by the added
        // materials. A special one changes the base itself: quality 2 at level 3 asks for
        // "1_101_trunk_zy_3.mat".
        made[i] = LoadLevel(loads, path(name), plain ? wish.level : 0);
    }
    size_t next = base;
    // For model 1_101 at level 3 these are "1_101_3.mat" and then "1_101_1_3.mat".
    for (int32_t j = 0; !plain && j < wish.addCount; ++j)
        made[next++] = LoadLevel(loads, path(j == 0 ? wish.own : engine::Print("{}_{}", wish.own, j)), wish.level);
    if (excellent) made[next] = loads.Load(path(wish.own + "_zy.mat"));
    for (size_t k = 0; k < others.size(); ++k) made[slots + k] = others[k];
    return made;
}

RenderManager::Materials RenderManager::LoadWeaponMaterials(FwGame::MaterialLoads& loads, const Wish& wish,
                                                            const std::vector<std::string>& names) const {
    // Two names then give four entries: 0 and 1 at the level, 2 and 3 the "_zy" ones. addCount has
    // no part here.
    bool doubled = wish.quality == 2 && !wish.isSpecial;
    Materials made(names.size() * (doubled ? 2 : 1));
    for (size_t i = 0; i < names.size(); ++i) {
        // A special piece has "_zy" before the level, so level 3 ends in "_zy_3".
        std::string base = wish.folder + ":" + BaseName(names[i]) + (wish.isSpecial ? "_zy" : "");
        auto load = [&](const std::string& ending) { return loads.Load(base + ending); };
        made[i] = load(engine::Print("_{}", wish.level));
        if (!made[i] && wish.level != 0) made[i] = load("_0");
        if (doubled) made[names.size() + i] = load("_zy");
    }
    return made;
}
}  // namespace ZQ::Mgr
