/*
 * Changes the materials and renderers of whole objects and gives them a settled look again
 * afterwards. Three components collect their targets once in WhenCreated and then work from that
 * list, so renderers added later are passed over. RenderView fades _MainColor frame by frame and
 * switches the renderers at the end. MaterialRenderParams acts only when called.
 * CharacterAlphaCtrl prepares its materials in UpdateParams, starts the fade from SetUse and
 * carries it on in EachFrame while it is open. The descriptions at the end also cover
 * MeshRenderInfo.
 */
#include <algorithm>

#include "core/game_const.h"
#include "effects/components/character_alpha_ctrl.h"
#include "effects/components/material_render_params.h"
#include "effects/components/mesh_render_info.h"
#include "effects/components/render_view.h"
#include "engine/base/log.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

/// Components that change how whole models look, and put it back.
using engine::Color;
using engine::Material;
using engine::Renderer;
using engine::gpu::Name;

static const Name kSource{"_SrcBlend"}, kTarget{"_DstBlend"}, kDepthWrite{"_ZWrite"}, kMainColor{"_MainColor"};
constexpr int kTransparentQueue = 3000;

// Depth writing goes off and the material moves to the transparent queue, so that a half-faded
// surface doesn't keep what lies behind it from showing.
static void MakeTransparent(Material& material) {
    material.SetFloat(kSource, 5), material.SetFloat(kTarget, 10), material.SetFloat(kDepthWrite, 0);
    material.SetRenderQueue(kTransparentQueue);
}
// Undoes MakeTransparent setting by setting, so one added there needs its counterpart here. The
// values are fixed ones, not those that the material had before the fade.
static void MakeOpaque(Material& material) {
    material.SetFloat(kSource, 1), material.SetFloat(kTarget, 0), material.SetFloat(kDepthWrite, 1);
    material.SetRenderQueue(-1);
}

// --- RenderView ------------------------------------------------------------------------------------------------------

template <class F>
static void EachMaterial(const std::vector<engine::Ref<Renderer>>& renderers, F&& call) {
    // Asks the renderers for their materials at each call instead of keeping them, so a material
    // exchanged in the meantime is still reached.
    for (auto& renderer : renderers)
        if (renderer)
            for (auto& material : renderer->OwnMaterials())
                if (material) call(*material);
}

void RenderView::WhenCreated() {
    for (auto* renderer : Owner().GetComponentsBelow<Renderer>()) renders.push_back(renderer);
}
void RenderView::Switch(bool on) {
    for (auto& renderer : renders)
        if (renderer) renderer->SetEnabled(on);
}
void RenderView::StartHide(bool hide) {
    if (renders.empty()) return;
    // Both directions need blending, because alpha passes through the values between 0 and 1.
    // Without blendMode the renderers are switched at once and EachFrame has nothing to do.
    if (blendMode)
        EachMaterial(renders, MakeTransparent);
    else
        Switch(!hide);
    // A finished fade starts from the opposite end, while one still running goes on from its
    // present alpha, so turning round makes no jump. With a duration of 0.3 alpha changes by 3.33
    // a second: a hide reversed after 0.15 s stands at 0.5 and needs another 0.15 s to return to
    // 1.
    if (finish) alpha = hide ? 1 : 0;
    finish = false;
    // The lower bound keeps a duration of 0 from dividing by zero. Speed is then 10000 a second,
    // so a frame of 0.1 ms is enough for the whole fade.
    speed = (hide ? -1 : 1) / std::max(duration, 1e-4f);
}
void RenderView::EachFrame(float seconds) {
    if (!blendMode || finish) return;
    alpha = std::clamp(alpha + speed * seconds, 0.0f, 1.0f);
    EachMaterial(renders, [&](Material& material) {
        Color color = material.GetColor(kMainColor);
        material.SetColor(kMainColor, {color.r, color.g, color.b, alpha});
    });
    // The clamp above makes alpha land on exactly 0 or 1, so the end is reached in either
    // direction.
    finish = speed > 0 ? alpha >= 1 : alpha <= 0;
    if (!finish) return;
    if (alpha >= 1)
        EachMaterial(renders, [](Material& material) {
            MakeOpaque(material);
            material.SetColor(kMainColor, {1, 1, 1, 1});
        });
    // A completed hide turns the renderers off, as alpha 0 alone would still leave them to be
    // drawn. Their materials stay transparent until a fade in completes.
    Switch(alpha >= 1);
}

// --- MaterialRenderParams --------------------------------------------------------------------------------------------

static const std::array<const char*, 3> kStencilNames{
    MaterialRenderParams::_Stencil, MaterialRenderParams::_StencilComp, MaterialRenderParams::_StencilReadMask};

void MaterialRenderParams::WhenCreated() {
    auto* renderer = Owner().GetComponent<Renderer>();
    if (!renderer) return;
    sortingOrder = renderer->sortingOrder;
    for (auto& material : renderer->OwnMaterials()) {
        if (!material) continue;
        Saved saved{material};
        // Takes the values from the shader's defaults and not from the material, so what was
        // already written to the material isn't mistaken for the beginning. A property that is
        // missing keeps its -1, which the two methods below read as a sign to leave it alone.
        for (size_t i = 0; i < kStencilNames.size(); ++i)
            if (material->HasProperty(kStencilNames[i]))
                saved.values[i] = material->GpuShader().defaults().GetFloat(kStencilNames[i]);
        materialParams.push_back(saved);
    }
}
// The sign test applies to the stencil values only; the sorting order is set even when negative.
// For example (5, 2, -1, -1) sets the order to 5 and _Stencil to 2 and leaves the comparison and
// the read mask.
void MaterialRenderParams::setShaderParam(int order, float stencil, float stencilComp, float stencilReadMask) {
    auto* renderer = Owner().GetComponent<Renderer>();
    if (!renderer) return;
    renderer->sortingOrder = order;
    std::array<float, 3> values{stencil, stencilComp, stencilReadMask};
    for (auto& saved : materialParams)
        for (size_t i = 0; i < values.size(); ++i)
            if (saved.material && saved.values[i] >= 0 && values[i] >= 0)
                saved.material->SetFloat(kStencilNames[i], values[i]);
}
void MaterialRenderParams::ResetParams() {
    auto* renderer = Owner().GetComponent<Renderer>();
    if (!renderer) return;
    renderer->sortingOrder = sortingOrder;
    for (auto& saved : materialParams)
        for (size_t i = 0; i < saved.values.size(); ++i)
            if (saved.material && saved.values[i] >= 0) saved.material->SetFloat(kStencilNames[i], saved.values[i]);
}

// --- CharacterAlphaCtrl ----------------------------------------------------------------------------------------------

void CharacterAlphaCtrl::WhenCreated() {
    for (auto* renderer : Owner().GetComponentsBelow<Renderer>(true)) {
        // Particles and other kinds of renderers below this object are left out of the fade.
        if (!dynamic_cast<engine::MeshRenderer*>(renderer) && !dynamic_cast<engine::SkinnedMeshRenderer*>(renderer))
            continue;
        for (auto& material : renderer->OwnMaterials())
            if (material) matDatas.push_back({.mat = material, .mainColorName = mainColorName});
    }
    UpdateParams(true);
}

// Can be called again after fields have changed, since the materials take up a new colour name,
// shader or light intensity only here. With false the new settings are applied but the current
// colour and the elapsed time stay as they were.
void CharacterAlphaCtrl::UpdateParams(bool isNeedRefreshSetUse) {
    for (MatData& data : matDatas) {
        Material* material = data.mat.Get();
        if (!material) continue;
        data.mainColorName = mainColorName;
        // The shader comes before the rest because the property checks below ask the material
        // about the shader it has by then.
        if (!shaderName.empty()) {
            if (!engine::Shader::Find(shaderName)) engine::Error("shader没找到:{}", shaderName);
            material->SetShader(shaderName);
        }
        auto set = [&](const char* name, float value) {
            if (material->HasProperty(name)) material->SetFloat(name, value);
        };
        if (isNeedAlterAlpha && material->ShaderName().find("SRP/Charactor") != std::string::npos) {
            set("_Cull", isOff ? 0 : 2);
            set("_SrcBlend", 5);
            set("_DstBlend", 10);
        }
        set("_StencilComp", 8);
        set("_Stencil", 0);
        set("_StencilWriteMask", 255);
        set("_StencilReadMask", 255);
        if (lightIntensity > 0) set("_LightIntensity", lightIntensity);
        if (isNeedAlterAlpha) material->SetRenderQueue(kTransparentQueue);
        // A material without the colour property stays in the list but is skipped by the other
        // methods. Otherwise the colour it has at this moment becomes the original one that SetUse
        // and WhenDisabled go back to.
        data.isValid = material->HasProperty(mainColorName);
        if (data.isValid) data.originalColor = data.startColor = material->GetColor(mainColorName);
    }
    if (isNeedRefreshSetUse) SetUse();
}
// Winds the fade back to its beginning and shows the starting colour at once, without waiting for
// EachFrame.
void CharacterAlphaCtrl::SetUse() {
    for (MatData& data : matDatas) {
        if (!data.isValid || !data.mat) continue;
        data.curTime = 0;
        data.curColor = data.startColor = isRealSkill ? realSkillColor : data.originalColor;
        data.mat->SetColor(data.mainColorName, data.curColor);
    }
}
void CharacterAlphaCtrl::EachFrame(float seconds) {
    if (!isOpen) return;
    for (MatData& data : matDatas) {
        // Once alpha has come down to 0 the material is no longer written to, until SetUse or
        // WhenDisabled gives it a visible colour again.
        if (!data.isValid || !data.mat || data.curColor.a <= 0) continue;
        data.curTime += seconds;
        // Reckons from the starting alpha and the total time, so frame lengths don't add up
        // errors. From 0.8 with a fadeOutTime of 2, alpha is 0.6 after 0.5 s. A fadeOutTime of 0
        // or less ends the fade in its first frame and avoids the division.
        data.curColor.a = fadeOutTime > 0 ? engine::Lerp(data.startColor.a, 0, data.curTime / fadeOutTime) : 0;
        data.mat->SetColor(data.mainColorName, data.curColor);
    }
}
// Takes 0..255, so 51 becomes 0.2. It leaves curColor alone, which means that a fade in progress
// overwrites it in the next frame.
void CharacterAlphaCtrl::SetAlpha(float alpha) {
    for (MatData& data : matDatas)
        if (data.isValid && data.mat)
            data.mat->SetColor(data.mainColorName, {data.curColor.r, data.curColor.g, data.curColor.b, alpha / 255});
}
// Returns to the material's own colour even when realSkillColor was in use, so the object doesn't
// keep a half-faded look while disabled.
void CharacterAlphaCtrl::WhenDisabled() {
    for (MatData& data : matDatas) {
        if (!data.isValid || !data.mat) continue;
        data.curColor = data.originalColor, data.curTime = 0;
        data.mat->SetColor(data.mainColorName, data.curColor);
    }
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(MeshRenderInfo::MeshRType) {
    using Type = MeshRenderInfo::MeshRType;
    // These names are written out apart from the enumerators, so a new part of a model needs a
    // line here too.
    type.Value("None", Type::None);
    type.Value("MainModel", Type::MainModel);
    type.Value("Body", Type::Body);
    type.Value("Head", Type::Head);
    type.Value("Arm", Type::Arm);
    type.Value("Leg", Type::Leg);
    type.Value("Foot", Type::Foot);
    type.Value("Wing", Type::Wing);
    type.Value("Weapons", Type::Weapons);
    type.Value("EquipEffect", Type::EquipEffect);
}
DESCRIBE(MeshRenderInfo) {
    type.Base<engine::Component>();
    type.Fields<&MeshRenderInfo::meshType>();
}
DESCRIBE(RenderView) {
    type.Base<engine::Component>();
    // Only the settings are described; speed, alpha and finish are the running state that
    // StartHide and EachFrame keep in step.
    type.Fields<&RenderView::blendMode, &RenderView::duration>();
    type.Methods<&RenderView::StartHide>();
}
DESCRIBE(MaterialRenderParams) {
    type.Base<engine::Component>();
    type.Methods<&MaterialRenderParams::setShaderParam, &MaterialRenderParams::ResetParams>();
}
DESCRIBE(CharacterAlphaCtrl) {
    type.Base<engine::Component>();
    type.Fields<&CharacterAlphaCtrl::fadeOutTime, &CharacterAlphaCtrl::mainColorName,
                &CharacterAlphaCtrl::realSkillColor, &CharacterAlphaCtrl::isRealSkill, &CharacterAlphaCtrl::shaderName,
                &CharacterAlphaCtrl::isOpen, &CharacterAlphaCtrl::isNeedAlterAlpha, &CharacterAlphaCtrl::lightIntensity,
                &CharacterAlphaCtrl::isOff>();
    type.Methods<&CharacterAlphaCtrl::Open, &CharacterAlphaCtrl::Close, &CharacterAlphaCtrl::UpdateParams,
                 &CharacterAlphaCtrl::SetAlpha>();
}

GROWS(CharacterAlphaCtrl::matDatas);
GROWS(MaterialRenderParams::materialParams);
GROWS(RenderView::renders);
