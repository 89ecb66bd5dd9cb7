#include "presentation/common_shader_view.h"

#include <algorithm>

#include "assets/task_queue.h"
#include "core/app_facade.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"
#include "render/render_manager.h"

namespace ZQ::FwGame {

using engine::Color;
using engine::Material;
using engine::Renderer;

static Mgr::RenderManager* Manager() {
    return AppFacade::renderManager();
}
static void SetMaterialAt(Renderer& renderer, int place, Material* material) {
    auto materials = renderer.SharedMaterials();
    if (size_t(place) >= materials.size()) return;
    materials[size_t(place)] = material;
    renderer.SetSharedMaterials(materials);
}
static Material* MaterialAt(const Renderer& renderer, int place) {
    auto& materials = renderer.SharedMaterials();
    return size_t(place) < materials.size() ? materials[size_t(place)].Get() : nullptr;
}

void CommonShaderView::InitShaderView(int64_t entityId, bool needRegister) {
    ClearShaderView();  // as they were registered
    entityID = entityId;
    needRegisterRenderer = needRegister;
}

Material* CommonShaderView::CheckMoreMaterials(Renderer& renderer) const {
    auto& materials = renderer.SharedMaterials();
    if (materials.size() < 2) return renderer.SharedMaterial();
    for (auto& material : materials)
        if (material && material->HasProperty("_PBRTex")) return material.Get();
    return nullptr;
}

CommonShaderView::Registered* CommonShaderView::Find(const Renderer* renderer) {
    auto found = std::ranges::find_if(selfRendererDic, [&](auto& entry) { return entry.renderer == renderer; });
    return found == selfRendererDic.end() ? nullptr : &*found;
}

void CommonShaderView::RegisterRenderer(Renderer* renderer) {
    Mgr::RenderManager* manager = Manager();
    if (!renderer || !manager) return;
    if (!needRegisterRenderer) return manager->UseFigureQueue(renderer->SharedMaterial(), true);
    sharedMaterial = CheckMoreMaterials(*renderer);
    if (!sharedMaterial || Find(renderer)) return;
    if (!sharedMaterial->HasProperty("_MainTex")) return;  // a shadow's body: any look would make it visible
    Registered registered{renderer, {}, 0, false};
    auto& materials = renderer->SharedMaterials();
    registered.place = int(std::ranges::find(materials, sharedMaterial) - materials.begin());
    registered.data.SetData(sharedMaterial.Get(), manager->GetIdleMaterial(*sharedMaterial));
    SetMaterialAt(*renderer, registered.place, registered.data.newMaterial.Get());
    selfRendererDic.push_back(registered);
    renderers->push_back(renderer);
}

/// The renderer shows again what it came with.
void CommonShaderView::PutBack(Registered& registered) {
    if (registered.renderer) SetMaterialAt(*registered.renderer, registered.place, registered.data.oldMaterial.Get());
}
void CommonShaderView::DropCopy(Registered& registered, bool toPool) {
    if (!std::exchange(registered.own, false)) return;
    if (!toPool)
        engine::Destroy(registered.data.newMaterial.Get());
    else if (auto* manager = Manager())
        manager->ReleaseMaterial(registered.data.newMaterial.Get());
}

void CommonShaderView::UnregisterRenderer(Renderer* renderer) {
    if (!renderer) return;
    if (!needRegisterRenderer) {
        if (auto* manager = Manager()) manager->UseFigureQueue(renderer->SharedMaterial(), false);
        return;
    }
    Registered* registered = Find(renderer);
    if (!registered) return;
    if (auto* manager = Manager()) manager->EndEffects(*renderer);
    PutBack(*registered);
    DropCopy(*registered, !isMainPlayer);
    selfRendererDic.erase(selfRendererDic.begin() + (registered - selfRendererDic.data()));
    std::erase_if(*renderers, [&](auto& entry) { return entry == renderer; });
}

void CommonShaderView::ClearShaderView() {
    for (Registered& registered : selfRendererDic) {
        if (auto* manager = registered.renderer ? Manager() : nullptr) manager->EndEffects(*registered.renderer);
        PutBack(registered);
        DropCopy(registered, true);
    }
    selfRendererDic.clear();
    renderers->clear();
    changedLook_ = false;
}

// --- effects --------------------------------------------------------------------------------------------------------

bool CommonShaderView::Shown() const {
    engine::SceneObject* parent = Owner().Parent();
    return Enabled() && parent && Owner().Active() && parent->Active();
}

Material* CommonShaderView::Own(Registered& registered) {
    Renderer* renderer = registered.renderer.Get();
    Mgr::RenderManager* manager = Manager();
    Material* now = renderer ? MaterialAt(*renderer, registered.place) : nullptr;
    if (now && now->GetTag("RenderType") == "BloomDissolve") {
        engine::PropertyBlock block;
        renderer->GetValues(block);
        if (!dsdata.revert || block.GetFloat("_DissolveCutout") > 0) return nullptr;  // not wholly back yet
        now = registered.data.newMaterial.Get();
        SetMaterialAt(*renderer, registered.place, now);
    }
    if (!now || !manager) return nullptr;
    if (registered.own && now == registered.data.newMaterial) return now;
    if (registered.own) manager->ReleaseMaterial(registered.data.newMaterial.Get());  // it was dressed anew since
    Material* source = manager->SourceOf(now);
    if (now != registered.data.newMaterial) registered.data.oldMaterial = source;
    registered.data.newMaterial = manager->GetFigureMaterial(*source);
    registered.own = true;
    SetMaterialAt(*renderer, registered.place, registered.data.newMaterial.Get());
    return registered.data.newMaterial.Get();
}

void CommonShaderView::PlayDissolve(float duration, bool revert) {
    Mgr::RenderManager* manager = Manager();
    if (!Shown() || !manager) return;
    engine::vec4 color = cRed ? engine::vec4(1, 0.125f, 0, 1) : engine::vec4(0.125f, 0.25f, 1, 1);
    cRed = !cRed;
    dsdata = {duration, revert, 0, color, renderers};
    manager->AddToDissolveList(dsdata);
    for (Registered& registered : selfRendererDic)
        if (registered.renderer && registered.data.oldMaterial)
            manager->ChangeToDissolveMaterial(registered.data.oldMaterial.Get(), registered.renderer.Get());
}

void CommonShaderView::PlayHighLight(float duration) {
    Mgr::RenderManager* manager = Manager();
    if (!Shown() || !manager) return;
    if (!hldata) {
        hldata = std::make_shared<highlightData>(highlightData{duration, 0, false, renderers, {}});
        hldata->ended = [self = engine::Ref<CommonShaderView>(this)] {
            if (self) self->EndHighLight();
        };
    }
    if (hldata->playing) return;
    for (Registered& registered : selfRendererDic)
        if (Material* own = Own(registered)) own->EnableKeyword("HIGH_LIGHT_ON", true);
    manager->AddToHighLightList(hldata);
}
/// Back among the figures that are drawn together.
void CommonShaderView::EndHighLight() {
    Mgr::RenderManager* manager = Manager();
    if (changedLook_ || !manager) return;
    for (Registered& registered : selfRendererDic) {
        Renderer* renderer = registered.renderer.Get();
        if (!registered.own || !registered.data.oldMaterial || !renderer) continue;
        bool shown = MaterialAt(*renderer, registered.place) == registered.data.newMaterial;
        DropCopy(registered, true);
        registered.data.newMaterial = manager->GetIdleMaterial(*registered.data.oldMaterial);
        if (shown) SetMaterialAt(*renderer, registered.place, registered.data.newMaterial.Get());
    }
}

void CommonShaderView::PlayXRay(bool enable) {
    Mgr::RenderManager* manager = Manager();
    isMainPlayer = enable;
    if (!enable || !manager) return;
    changedLook_ = true;
    for (Registered& registered : selfRendererDic)
        if (Material* own = Own(registered))
            manager->ChangeToXRayShader(registered.data.oldMaterial.Get(), own, registered.renderer.Get());
}
void CommonShaderView::PlayTransparent(bool enable) {
    Mgr::RenderManager* manager = Manager();
    if (!manager) return;
    changedLook_ = true;
    for (Registered& registered : selfRendererDic)
        if (Material* own = Own(registered))
            manager->ChangeToTransparentShader(registered.data.oldMaterial.Get(), own, registered.renderer.Get(),
                                               enable);
}

void CommonShaderView::PlayUnusualState(Color color, float time) {
    Mgr::RenderManager* manager = Manager();
    if (!Shown() || !manager || manager->CheckUnusualPlaying(spdata)) return;
    if (renderers->empty()) return;
    spdata = {};
    spdata.duration = time, spdata.newColor = color, spdata.renderers = renderers;
    for (auto& renderer : *renderers)
        if (renderer) spdata.originMaterials.emplace_back(renderer, manager->UntintedMaterial(*renderer));
    if (!spdata.originMaterials.empty() && spdata.originMaterials[0].second)
        spdata.originColor = spdata.originMaterials[0].second->GetColor("_Color");
    manager->AddToUnusualStateList(spdata);
    for (auto& [renderer, material] : spdata.originMaterials)
        if (material) {
            manager->ChangeToSpecialStateMaterial(std::to_string(manager->SourceOf(material.Get())->Id()),
                                                  renderer.Get());
            manager->Tint(*renderer, color);
        }
}

// --- messages -------------------------------------------------------------------------------------------------------

const Core::MessageTable& CommonShaderView::Handlers() const {
    static const Core::MessageTable table{{"HIGHLIGHT_MODEL", &CommonShaderView::OnHighLight},
                                          {"PLAY_GLOW_EFFECT", &CommonShaderView::OnGlow},
                                          {"STOP_GLOW_EFFECT", &CommonShaderView::OnGlow},
                                          {"SLOWDOWN_MODEL", &CommonShaderView::OnSlowDown}};
    return table;
}
bool CommonShaderView::ForMe(Core::IMessage& message, engine::LuaTable& body) const {
    body = message.body().Table();
    if (!body || ReadField<int64_t>(body, "id") != entityID) return false;
    message.SetHandled(true);
    return true;
}
void CommonShaderView::OnHighLight(Core::IMessage& message) {
    engine::LuaTable body;
    if (ForMe(message, body)) PlayHighLight(ReadField(body, "duration", 0.1f));
}
void CommonShaderView::OnSlowDown(Core::IMessage& message) {
    engine::LuaTable body;
    if (ForMe(message, body))
        PlayUnusualState(ReadField(body, "color", Color{0.45f, 0.75f, 1, 1}), ReadField(body, "duration", 0.1f));
}

void CommonShaderView::WhenDestroyed() {
    ClearShaderView();
    engine::DestroyNow(Owner().GetComponent<TaskQueuedScheduler>());  // what the model still loads would need this view
}

DESCRIBE(CommonShaderView) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::CommonShaderView::selfRendererDic);
