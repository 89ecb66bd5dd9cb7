#include "render/render_manager.h"

#include <algorithm>

#include "core/utility/renderer_ex.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/pipeline/shader_contract.h"

namespace ZQ::Mgr {

using engine::Color;
using engine::Material;
using engine::Renderer;

void RenderManager::WhenCreated() {
    Init();
}
void RenderManager::Init() {
    if (std::exchange(isInit, true)) return;
    templates_ = engine::Make<FwGame::MaterialLoads>();
    if (ActiveAndEnabled() || Owner().Active()) StartRoutine(DoLooping());
    GetWorld().sceneLoaded.Add([self = engine::Ref<RenderManager>(this)](engine::Scene* scene) {
        if (self && scene && scene->name.find("emptyScene") != std::string::npos) self->Clear();
    });
}
void RenderManager::WhenDestroyed() {
    Clear();
}

void RenderManager::Clear() {
    for (auto& [source, material] : dissolveMaterialDic) engine::Destroy(material.Get());
    for (auto& [key, material] : specialStateMaterialDic) engine::Destroy(material.Get());
    for (auto& [key, copies] : materialsDic)
        for (auto& copy : copies) engine::Destroy(copy.Get());
    dissolveMaterialDic.clear(), specialStateMaterialDic.clear(), materialsDic.clear();
    std::erase_if(idle_, [this](auto& entry) {  // those whose model is gone
        auto source = sources_.find(entry.second ? entry.second->Id() : 0);
        if (source != sources_.end() && source->second) return false;
        engine::Destroy(entry.second.Get());
        return true;
    });
    std::erase_if(sources_, [](auto& entry) { return !entry.second; });
}

// --- private copies -------------------------------------------------------------------------------------------------

Material* RenderManager::GetMaterial(Material& source) {
    auto& free = materialsDic[std::to_string(source.Id())];
    while (!free.empty()) {
        Material* copy = free.back().Get();
        free.pop_back();
        if (!copy) continue;
        copy->CopyAllFrom(source);  // it may come back from an X-ray or a fade
        return copy;
    }
    Material* copy = source.Copy();
    copy->name = std::to_string(source.Id());
    sources_[copy->Id()] = &source;
    return copy;
}
void RenderManager::ReleaseMaterial(Material* copy) {
    if (copy) materialsDic[copy->name].push_back(copy);
}
Material* RenderManager::SourceOf(Material* material) const {
    auto found = material ? sources_.find(material->Id()) : sources_.end();
    return found != sources_.end() && found->second ? found->second.Get() : material;
}
Material* RenderManager::GetFigureMaterial(Material& source) {
    Material* copy = GetMaterial(source);
    copy->EnableKeyword("HIGH_LIGHT_ON", false);
    if (source.RenderQueue() <= 2900) copy->SetRenderQueue(kFigureQueue);
    return copy;
}
Material* RenderManager::GetIdleMaterial(Material& source) {
    auto& idle = idle_[source.Id()];
    if (!idle) idle = GetFigureMaterial(source);
    return idle.Get();
}
void RenderManager::UseFigureQueue(Material* material, bool use) {
    if (!material || (use && material->RenderQueue() > 2900)) return;
    auto found = queued_.find(material->Id());
    if (use) {
        if (found == queued_.end()) found = queued_.emplace(material->Id(), Queued{0, material->RenderQueue()}).first;
        if (found->second.users++ == 0) material->SetRenderQueue(kFigureQueue);
    } else if (found != queued_.end() && --found->second.users == 0) {
        material->SetRenderQueue(2000);
        queued_.erase(found);
    }
}

// --- timed effects --------------------------------------------------------------------------------------------------

engine::Routine RenderManager::DoLooping() {
    for (;;) {
        float seconds = GetWorld().clock.delta;
        StepDissolves(seconds);
        StepHighLights(seconds);
        StepSpecialStates(seconds);
        co_await engine::NextFrame();
    }
}

void RenderManager::AddToDissolveList(const FwGame::dissolveData& data) {
    dissolveList.push_back(data);
}
void RenderManager::StepDissolves(float seconds) {
    for (size_t i = dissolveList.size(); i-- > 0;) {
        auto& data = dissolveList[i];
        if (data.percent >= data.duration) {
            dissolveList.erase(dissolveList.begin() + ptrdiff_t(i));
            continue;
        }
        float t = (data.percent + seconds) / data.duration;
        data.percent += seconds;
        if (!data.renderers) continue;
        for (auto& renderer : *data.renderers) {
            if (!renderer) continue;
            engine::PropertyBlock block;
            renderer->GetValues(block);
            block.SetFloat("_DissolveCutout", data.revert ? 1 - t : t);
            block.SetVector("_DissolveColor", data.dissolveColor);
            renderer->SetValues(&block);
        }
    }
}

void RenderManager::AddToHighLightList(const std::shared_ptr<FwGame::highlightData>& data) {
    data->playing = true;
    data->percent = 0;
    highLightList.push_back(data);
}
bool RenderManager::CheckHighLightPlaying(const std::shared_ptr<FwGame::highlightData>& data) const {
    return std::ranges::find(highLightList, data) != highLightList.end();
}
void RenderManager::StepHighLights(float seconds) {
    for (size_t i = highLightList.size(); i-- > 0;) {
        auto data = highLightList[i];
        if (data->percent < data->duration) {
            data->percent += seconds;
            continue;
        }
        highLightList.erase(highLightList.begin() + ptrdiff_t(i));
        data->playing = false;
        for (auto& renderer : *data->renderers)
            if (renderer && renderer->SharedMaterial())
                renderer->SharedMaterial()->EnableKeyword("HIGH_LIGHT_ON", false);
        if (data->ended) data->ended();
    }
}

void RenderManager::AddToUnusualStateList(const FwGame::specialStateData& data) {
    if (CheckUnusualPlaying(data)) return;
    // A later request takes over what an earlier one would have restored.
    for (auto& earlier : specialStateList)
        std::erase_if(earlier.originMaterials, [&](auto& entry) {
            return std::ranges::any_of(data.originMaterials, [&](auto& now) { return now.first == entry.first; });
        });
    specialStateList.push_back(data);
}
bool RenderManager::CheckUnusualPlaying(const FwGame::specialStateData& data) const {
    return std::ranges::find(specialStateList, data) != specialStateList.end();
}
Material* RenderManager::UntintedMaterial(Renderer& renderer) const {
    for (auto& data : specialStateList)
        for (auto& [held, material] : data.originMaterials)
            if (held == &renderer) return material.Get();
    return renderer.SharedMaterial();
}
void RenderManager::Tint(Renderer& renderer, Color color) {
    engine::PropertyBlock block;
    renderer.GetValues(block);
    block.SetColor("_Color", color);
    renderer.SetValues(&block);
}
void RenderManager::EndTint(Renderer& renderer, Material* original) {
    renderer.SetSharedMaterial(original);
    engine::PropertyBlock block;
    renderer.GetValues(block);
    block.values.Remove("_Color");
    renderer.SetValues(&block);
}
void RenderManager::StepSpecialStates(float seconds) {
    for (size_t i = specialStateList.size(); i-- > 0;) {
        auto& data = specialStateList[i];
        if (data.percent < data.duration) {
            data.percent += seconds;
            continue;
        }
        for (auto& [renderer, material] : data.originMaterials)
            if (renderer) EndTint(*renderer, material.Get());
        specialStateList.erase(specialStateList.begin() + ptrdiff_t(i));
    }
}

void RenderManager::EndEffects(Renderer& renderer) {
    for (auto& data : specialStateList)
        std::erase_if(data.originMaterials, [&](auto& entry) {
            if (!(entry.first == &renderer)) return false;
            EndTint(renderer, entry.second.Get());
            return true;
        });
    if (!renderer.HasValues()) return;
    engine::PropertyBlock block;
    renderer.GetValues(block);
    block.values.Remove("_DissolveCutout"), block.values.Remove("_DissolveColor");
    renderer.SetValues(&block);
}

// --- looks ----------------------------------------------------------------------------------------------------------

void RenderManager::ChangeShader(Material* source, Renderer* renderer, const char* ending,
                                 std::map<std::string, std::string>& known,
                                 const std::function<void(Material&)>& then) {
    Material* shown = renderer ? renderer->SharedMaterial() : nullptr;
    if (!source || !shown) return;
    auto found = known.find(source->ShaderName());
    if (found == known.end()) {
        std::string name = source->ShaderName() + ending;
        if (!Framework::ShaderEx::Find(name)) return;
        found = known.emplace(source->ShaderName(), name).first;
    }
    shown->SetShader(found->second);
    then(*shown);
}
void RenderManager::ChangeToXRayShader(Material* material, Material*, Renderer* renderer) {
    ChangeShader(material, renderer, "_XRay", xRayShaderDic, [](Material& shown) { shown.SetRenderQueue(kXRayQueue); });
}
void RenderManager::ChangeToTransparentShader(Material* material, Material* newmaterial, Renderer* renderer,
                                              bool enable) {
    if (!enable) return ChangeToXRayShader(material, newmaterial, renderer);
    ChangeShader(material, renderer, "_Transparent", transparentShaderDic,
                 [](Material& shown) { shown.SetTag("RenderType", "Transparent"); });
}

void RenderManager::ChangeToDissolveMaterial(Material* material, Renderer* renderer) {
    if (!material || !renderer) return;
    if (!dissolveTempMat) dissolveTempMat = templates_->Load(DISSOVLE_MAT);
    if (!dissolveTempMat) return;
    auto& made = dissolveMaterialDic[material->Id()];
    if (!made) {
        const Material& look = *dissolveTempMat;
        made = look.Copy();
        made->CopyValuesFrom(*material);
        made->SetTag("RenderType", "BloomDissolve");
        made->SetTexture("_MainTex", material->GetTexture("_MainTex"));
        if (material->ShaderName().find("PBR") != std::string::npos) {
            made->SetTexture("_NormalTex", material->GetTexture("_NormalTex"));
            made->SetTexture("_PBRTex", material->GetTexture("_PBRTex"));
        }
        made->SetTexture("_DissolveTexture", look.GetTexture("_DissolveTexture"));
        made->SetFloat("_DissolveLength", look.GetFloat("_DissolveLength"));
        made->instancing = true;
        sources_[made->Id()] = material;
    }
    renderer->SetSharedMaterial(made.Get());
}
void RenderManager::ChangeToSpecialStateMaterial(const std::string& key, Renderer* renderer) {
    if (!renderer) return;
    if (!specialStateTempMat) specialStateTempMat = templates_->Load(SPECIAL_STATE_MAT);
    if (!specialStateTempMat) return;
    auto& made = specialStateMaterialDic[key];
    if (!made) {
        made = specialStateTempMat->Copy();
        if (Material* shown = SourceOf(renderer->SharedMaterial())) {
            made->SetTexture("_MainTex", shown->GetTexture("_MainTex"));
            // The tint takes the colour's place: half of it stays, which tells an iris from the white round it.
            if (shown->HasProperty("_Color")) {
                Color own = shown->GetColor("_Color");
                made->SetColor("_MainColor", {(1 + own.r) / 2, (1 + own.g) / 2, (1 + own.b) / 2, 1});
            }
            if (shown->HasProperty("_OutlineWidth")) made->SetFloat("_OutlineWidth", shown->GetFloat("_OutlineWidth"));
        }
    }
    renderer->SetSharedMaterial(made.Get());
}

// --- main colours ---------------------------------------------------------------------------------------------------

static const char* ColorProperty(const Material& material) {
    return material.HasProperty("_FlowColor") ? "_FlowColor" : material.HasProperty("_Color") ? "_Color" : nullptr;
}
static std::string ColorKey(const std::string& basePath, const std::string& name) {
    std::string_view ending = " (Instance)", plain = name;
    for (size_t at; (at = plain.find(ending)) != plain.npos;) plain = plain.substr(0, at);
    return basePath + "/" + std::string(plain);
}
void RenderManager::CacheShaderMainColor(Renderer* renderer, const std::string& basePath) {
    if (!renderer) return;
    for (auto& material : renderer->SharedMaterials())
        if (material)
            if (const char* property = ColorProperty(*material))
                shaderColorDic.emplace(ColorKey(basePath, SourceOf(material.Get())->name),
                                       material->GetColor(property));
}
void RenderManager::ResetShaderMainColor(Renderer* renderer, const std::string& basePath) {
    if (!renderer) return;
    std::vector<std::string> names;  // as they were before the renderer got copies of its own
    for (auto& material : renderer->SharedMaterials()) names.push_back(material ? SourceOf(material.Get())->name : "");
    auto own = renderer->OwnMaterials();
    for (size_t i = 0; i < own.size(); ++i) {
        const char* property = own[i] ? ColorProperty(*own[i]) : nullptr;
        if (!property) continue;
        auto found = shaderColorDic.find(ColorKey(basePath, names[i]));
        own[i]->SetColor(property, found == shaderColorDic.end() ? Color{1, 1, 1, 1} : found->second);
    }
}
void RenderManager::ChangeMaterialColor(Renderer* renderer, const std::vector<float>& color) {
    if (!renderer || color.size() < 4) return;
    for (auto& material : renderer->OwnMaterials())
        if (material)
            if (const char* property = ColorProperty(*material))
                material->SetColor(property, {color[0], color[1], color[2], color[3]});
}

DESCRIBE(RenderManager) {
    type.Base<Core::UIPage>();
    type.Summary("Every change of a character's materials.");
    type.Methods<&RenderManager::Init, &RenderManager::Clear>();
    // For the scripts' own colours of a model, see changeModelColor.
    type.Methods<&RenderManager::CacheShaderMainColor, &RenderManager::ResetShaderMainColor,
                 &RenderManager::ChangeMaterialColor>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::RenderManager::materialsDic);
GROWS(ZQ::Mgr::RenderManager::sources_);
GROWS(ZQ::Mgr::RenderManager::idle_);
GROWS(ZQ::Mgr::RenderManager::queued_);
GROWS(ZQ::Mgr::RenderManager::xRayShaderDic);
GROWS(ZQ::Mgr::RenderManager::transparentShaderDic);
GROWS(ZQ::Mgr::RenderManager::dissolveMaterialDic);
GROWS(ZQ::Mgr::RenderManager::specialStateMaterialDic);
GROWS(ZQ::Mgr::RenderManager::dissolveList);
GROWS(ZQ::Mgr::RenderManager::highLightList);
GROWS(ZQ::Mgr::RenderManager::specialStateList);
GROWS(ZQ::Mgr::RenderManager::modelId2MatNames);
GROWS(ZQ::Mgr::RenderManager::shaderColorDic);
