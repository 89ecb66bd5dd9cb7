#include "presentation/facial_view.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"
#include "presentation/common_shader_view.h"

namespace ZQ::FwGame {

using engine::Color;
using engine::LuaTable;

void FacialView::Initialize(int64_t id) {
    entityId = id;
    shaderView = Owner().GetOrAddComponent<CommonShaderView>();
}

engine::Texture* FacialView::ColorMask(const std::string& path) {
    if (path.empty()) return nullptr;
    auto& known = colorMaskDict[path];
    if (!known && AppFacade::resManager())
        known = dynamic_cast<engine::Texture*>(AppFacade::resManager()->LoadAsset(path)->res());
    return known.Get();
}

void FacialView::SetFacialInfo(const LuaTable& table) {
    facialInfo.isActive = bool(table);
    if (!table) return ClearFace();
    facialInfo.morphs.clear();
    if (LuaTable morphs = ReadField<LuaTable>(table, "morphs"))
        morphs.ForEach([&](lua_State* L, int key, int value) {
            if (lua_type(L, key) == LUA_TSTRING && lua_isnumber(L, value))
                facialInfo.morphs[lua_tostring(L, key)] = float(lua_tonumber(L, value));
        });
    auto color = [&](const char* key) { return ReadField(table, key, Color{0, 0, 0, 0}); };
    facialInfo.mask0 = ColorMask(ReadField(table, "mask0", ""));
    if (facialInfo.mask0)
        facialInfo.mask0R = color("mask0RColor"), facialInfo.mask0G = color("mask0GColor"),
        facialInfo.mask0B = color("mask0BColor");
    facialInfo.mask1 = ColorMask(ReadField(table, "mask1", ""));
    if (facialInfo.mask1)
        facialInfo.mask1R = color("mask1RColor"), facialInfo.mask1G = color("mask1GColor"),
        facialInfo.mask1B = color("mask1BColor");
    facialInfo.eyeColor = color("eyeColor");
    UpdateFace();
    UpdateEyes();
}

void FacialView::SetFace(engine::SceneObject* faceObject) {
    faceRenderer = nullptr;
    if (faceObject)
        for (auto* skin : faceObject->GetComponentsBelow<engine::SkinnedMeshRenderer>(true))
            if (skin->BlendShapeCount() > 0) {
                faceRenderer = skin;
                break;
            }
    UpdateFace();
}
void FacialView::SetEyeballs(engine::SceneObject* eyeballObject) {
    eyeballRenderers.clear();
    if (eyeballObject)
        for (auto* renderer : eyeballObject->GetComponentsBelow<engine::MeshRenderer>(true))
            eyeballRenderers.push_back(renderer);
    if (facialInfo.isActive) UpdateEyes();
}

void FacialView::UpdateFace() {
    if (!faceRenderer || !facialInfo.isActive) return;
    for (int i = 0; i < faceRenderer->BlendShapeCount(); ++i) {
        auto found = facialInfo.morphs.find(faceRenderer->GetMesh()->data.blendShapes[size_t(i)].name);
        faceRenderer->SetBlendShape(i, found == facialInfo.morphs.end() ? 0 : found->second);
    }
    for (auto& material : faceRenderer->OwnMaterials()) {
        if (!material) continue;
        material->EnableKeyword("_FACIAL_ON", true);
        material->SetTexture("_FacialMask0", facialInfo.mask0.Get());
        material->SetColor("_FacialMask0RColor", facialInfo.mask0R);
        material->SetColor("_FacialMask0GColor", facialInfo.mask0G);
        material->SetColor("_FacialMask0BColor", facialInfo.mask0B);
        material->SetTexture("_FacialMask1", facialInfo.mask1.Get());
        material->SetColor("_FacialMask1RColor", facialInfo.mask1R);
        material->SetColor("_FacialMask1GColor", facialInfo.mask1G);
        material->SetColor("_FacialMask1BColor", facialInfo.mask1B);
    }
}
void FacialView::ClearFace() {
    if (!faceRenderer) return;
    for (int i = 0; i < faceRenderer->BlendShapeCount(); ++i) faceRenderer->SetBlendShape(i, 0);
    for (auto& material : faceRenderer->OwnMaterials()) {
        if (!material) continue;
        material->EnableKeyword("_FACIAL_ON", false);
        material->SetTexture("_FacialMask0", nullptr);
        material->SetTexture("_FacialMask1", nullptr);
    }
}
void FacialView::UpdateEyes() {
    if (!facialInfo.isActive) return;
    for (auto& renderer : eyeballRenderers)
        if (renderer)
            if (auto* material = renderer->OwnMaterial()) material->SetColor("_Color", facialInfo.eyeColor);
}

/// Name and weight of each morph, as a list of pairs would lose the names' order.
static LuaTable MorphsTable(const engine::SkinnedMeshRenderer& face) {
    Mgr::LuaManager* lua = AppFacade::luaManager();
    if (!lua) return {};
    auto made = lua->DoString("return {}");
    LuaTable table = made.empty() ? LuaTable() : made[0].Table();
    for (int i = 0; table && i < face.BlendShapeCount(); ++i)
        table.Set(face.GetMesh()->data.blendShapes[size_t(i)].name, face.BlendShape(i));
    return table;
}
LuaTable FacialView::GetFacialMorphs() const {
    return faceRenderer ? MorphsTable(*faceRenderer) : LuaTable();
}
void FacialView::OnDestroyView() {
    ClearFace();
    facialInfo.isActive = false;
}

const Core::MessageTable& FacialView::Handlers() const {
    static const Core::MessageTable table{{"CHANGE_FACIAL_INFO", &FacialView::OnChangeFacialInfo}};
    return table;
}
void FacialView::OnChangeFacialInfo(Core::IMessage& message) {
    LuaTable body = message.body().Table();
    if (!body || ReadField<int64_t>(body, "id") != entityId) return;
    message.SetHandled(true);
    SetFacialInfo(body);
}

DESCRIBE(FacialView) {
    type.Base<Core::UIPage>();
    type.Summary("A face as the player has made it.");
    type.Methods<&FacialView::Initialize, &FacialView::SetFacialInfo, &FacialView::SetFace, &FacialView::SetEyeballs,
                 &FacialView::GetFacialMorphs, &FacialView::OnDestroyView>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::FacialView::eyeballRenderers);
GROWS(ZQ::FwGame::FacialView::colorMaskDict);
