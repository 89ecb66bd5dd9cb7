#pragma once
#include <map>
#include <memory>
#include <unordered_map>

#include "core/ui_page.h"
#include "engine/graphics/renderer.h"
#include "presentation/common_shader_view.h"
#include "presentation/material_loads.h"

/// Every change of a character's materials: those of its equipment by level and quality, private copies for effects,
/// dissolves, flashes and tints that it advances each frame and ends, X-ray and transparent looks, main colours.
/// Copies are pooled by the material that they were made of, and come out as fresh copies.
/// Example: Material* own = AppFacade::renderManager()->GetMaterial(*shared);
namespace ZQ::Mgr {

class RenderManager final : public Core::UIPage {
public:
    using Materials = std::vector<engine::Ref<engine::Material>>;
    static constexpr const char *SPECIAL_STATE_MAT = "Shader/Materials/SpecialStateMat.mat",
                                *DISSOVLE_MAT = "Shader/Materials/DissolveMat.mat";

    void Init();
    /// When the empty scene is loaded: what was built is destroyed.
    void Clear();

    // --- private copies ---
    engine::Material* GetMaterial(engine::Material& source);
    void ReleaseMaterial(engine::Material* copy);
    /// What a copy or a dissolving look was made of; the material itself when it is none.
    engine::Material* SourceOf(engine::Material* material) const;

    /// A copy for a figure: behind the scenery in the queue, and without a flash. The idle one is shared.
    engine::Material* GetFigureMaterial(engine::Material& source);
    engine::Material* GetIdleMaterial(engine::Material& source);
    /// For figures without copies: their shared material moves in the queue while any of them is there.
    void UseFigureQueue(engine::Material* material, bool use);

    // --- timed effects ---
    void AddToDissolveList(const FwGame::dissolveData& data);
    void AddToHighLightList(const std::shared_ptr<FwGame::highlightData>& data);
    bool CheckHighLightPlaying(const std::shared_ptr<FwGame::highlightData>& data) const;
    void AddToUnusualStateList(const FwGame::specialStateData& data);
    bool CheckUnusualPlaying(const FwGame::specialStateData& data) const;
    /// What a renderer showed before it was tinted, or shows when it isn't.
    engine::Material* UntintedMaterial(engine::Renderer& renderer) const;
    /// Of one renderer, whatever its material says.
    void Tint(engine::Renderer& renderer, engine::Color color);
    /// For one that leaves its figure in the middle.
    void EndEffects(engine::Renderer& renderer);
    engine::Routine DoLooping();

    // --- materials of equipment ---
    void ChangeIntensifyMaterial(engine::Renderer* renderer, int32_t physiqueId, int32_t modelId,
                                 const std::string& key, int32_t intensifyLv, int32_t quality, bool isEquip,
                                 int32_t scrollLayer, int32_t addCount, bool isSpecial, const Materials& otherMaterials,
                                 bool isUI);
    void SetShaderComparisonAlways(engine::Renderer* renderer, int32_t scrollLayer);
    static void ChangeEquipShader(const Materials& materials, int32_t scrollLayer);
    int32_t GetMatrialCount(int32_t physiqueId, int32_t modelId, const std::string& key, bool isUI);
    std::vector<std::string> GetMatrialName(int32_t physiqueId, int32_t modelId, const std::string& key, bool isUI);

    // --- looks ---
    void ChangeToXRayShader(engine::Material* material, engine::Material* newmaterial, engine::Renderer* renderer);
    void ChangeToTransparentShader(engine::Material* material, engine::Material* newmaterial,
                                   engine::Renderer* renderer, bool enable);
    void ChangeToDissolveMaterial(engine::Material* material, engine::Renderer* renderer);
    /// One for each key: the number of the material that the renderer's is made of.
    void ChangeToSpecialStateMaterial(const std::string& key, engine::Renderer* renderer);

    // --- main colours ---
    void CacheShaderMainColor(engine::Renderer* renderer, const std::string& basePath);
    void ResetShaderMainColor(engine::Renderer* renderer, const std::string& basePath);
    void ChangeMaterialColor(engine::Renderer* renderer, const std::vector<float>& color);

    void WhenCreated() override;
    void WhenDestroyed() override;

private:
    using Material = engine::Material;
    using Ref = engine::Ref<Material>;
    void StepDissolves(float seconds);
    void StepHighLights(float seconds);
    void StepSpecialStates(float seconds);
    static void EndTint(engine::Renderer& renderer, Material* original);
    void ChangeShader(Material* source, engine::Renderer* renderer, const char* ending,
                      std::map<std::string, std::string>& known, const std::function<void(Material&)>& then);
    struct Wish {                 // what a renderer's equipment materials depend on
        std::string folder, own;  // of the model, and the name of its further materials
        int32_t level, quality, addCount;
        bool isSpecial;
    };
    Materials LoadBodyMaterials(FwGame::MaterialLoads& loads, const Wish& wish, const std::vector<std::string>& names,
                                const Materials& others) const;
    Materials LoadWeaponMaterials(FwGame::MaterialLoads& loads, const Wish& wish,
                                  const std::vector<std::string>& names) const;
    static Material* LoadLevel(FwGame::MaterialLoads& loads, const std::string& base, int32_t level);
    static std::string ModelKey(int32_t physiqueId, int32_t modelId, const std::string& key, bool isUI);

    std::unordered_map<std::string, std::vector<Ref>> materialsDic;  // free copies, by the number of their source
    std::unordered_map<int64_t, Ref> sources_;                       // of each copy
    std::unordered_map<int64_t, Ref> idle_;                          // by the number of their source
    struct Queued {
        int users;
        int32_t queue;
    };
    std::unordered_map<int64_t, Queued> queued_;
    std::map<std::string, std::string> xRayShaderDic, transparentShaderDic;
    std::map<int64_t, Ref> dissolveMaterialDic;
    std::map<std::string, Ref> specialStateMaterialDic;
    Ref dissolveTempMat, specialStateTempMat;
    engine::Ptr<FwGame::MaterialLoads> templates_;
    std::vector<FwGame::dissolveData> dissolveList;
    std::vector<std::shared_ptr<FwGame::highlightData>> highLightList;
    std::vector<FwGame::specialStateData> specialStateList;
    bool isInit = false;
    Materials materials;  // that the present change began with
    std::map<std::string, std::vector<std::string>> modelId2MatNames;
    std::map<std::string, engine::Color> shaderColorDic;
};
}  // namespace ZQ::Mgr
