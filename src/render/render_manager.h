#pragma once
#include <map>
#include <memory>
#include <unordered_map>

#include "core/ui_page.h"
#include "engine/graphics/renderer.h"
#include "presentation/common_shader_view.h"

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
    /// What a copy was made of; the material itself when it is none.
    engine::Material* SourceOf(engine::Material* material) const;

    // --- timed effects ---
    void AddToDissolveList(const FwGame::dissolveData& data);
    void AddToHighLightList(const std::shared_ptr<FwGame::highlightData>& data);
    bool CheckHighLightPlaying(const std::shared_ptr<FwGame::highlightData>& data) const;
    void AddToUnusualStateList(const FwGame::specialStateData& data);
    bool CheckUnusualPlaying(const FwGame::specialStateData& data) const;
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
    void ChangeToSpecialStateMaterial(const std::string& key, engine::Renderer* renderer);

    // --- main colours ---
    void CacheShaderMainColor(engine::Renderer* renderer, const std::string& basePath);
    void ResetShaderMainColor(engine::Renderer* renderer, const std::string& basePath);
    void ChangeMaterialColor(engine::Renderer* renderer, const std::vector<float>& color);

    void WhenDestroyed() override;
};
}  // namespace ZQ::Mgr
