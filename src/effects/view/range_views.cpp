/*
 * Puts warning areas on the ground at the size of a skill, and builds two flat meshes by hand: a
 * sector and a filled circle. A request enters through GetAreaObject, which loads a template,
 * hangs it below a parent or sets it at a position, tints it and hands it to
 * SetAreaPositionRotateScale; for a sector, that step also rebuilds the mesh. The circle view
 * keeps its object, mesh and material between calls and refills the mesh at each draw.
 */
#include "effects/view/range_views.h"

#include <cmath>

#include "assets/resource_manager.h"
#include "core/utility/scene_helpers.h"
#include "effects/parts.h"
#include "engine/script/describe.h"
#include "entities/display_entity.h"
#include "entities/script_fields.h"

using engine::Color;
using engine::SceneObject;
using engine::vec3;
using ZQ::ReadField;

/// So far above the ground, or the two flicker.
constexpr float kOverGround = 0.2f;

// --- warning areas ---------------------------------------------------------------------------------------------------

SceneObject* SkillUtility::LoadAreaObject(int type) {
    // The box and the rectangle share a template, as they differ only in the order of their sizes.
    // A type that is none of these, such as the 0 of a table without "type", gets the cylinder.
    const char* path = type == AREA_CUBE || type == AREA_RECTANGLE ? PATH_AREA_CUBE
                       : type == AREA_SECTOR                       ? PATH_AREA_SECTOR
                                                                   : PATH_AREA_CYLINDER;
    return Framework::ResourceManager::Instantiate(path, nullptr);
}
SceneObject* SkillUtility::GetAreaObject(const engine::LuaTable& table) {
    return GetAreaObject(ReadField(table, "type", 0), ReadField<engine::Transform*>(table, "parent"),
                         ReadField(table, "arg1", 0.0f), ReadField(table, "arg2", 0.0f),
                         ReadField(table, "position", vec3(0)), ReadField(table, "color", Color{0, 0, 0, 0}));
}
SceneObject* SkillUtility::GetAreaObject(int type, engine::Transform* parent, float arg1, float arg2, vec3 position,
                                         Color color) {
    SceneObject* area = LoadAreaObject(type);
    if (!area) return nullptr;
    // With a parent the position isn't used, as the arranging below puts the area at the parent's
    // own place.
    if (parent) {
        area->SetParent(&parent->Owner());
        area->SetLayer(parent->Owner().Layer(), true);
    } else {
        area->GetTransform().SetPosition(position + vec3(0, kOverGround, 0));
    }
    auto* renderer = area->GetComponentBelow<engine::MeshRenderer>();
    // Alpha 0 means that no colour was given, as in a table without "color"; the template then
    // keeps its own tint.
    engine::Material* material = renderer && color.a != 0 ? renderer->OwnMaterial() : nullptr;
    if (material) material->SetColor("_TintColor", color);
    SetAreaPositionRotateScale(type, *area, arg1, arg2);
    return area;
}
// Cuts the sizes to whole numbers, so 2.7 counts as 2; the overload with plain arguments keeps the
// fraction.
void SkillUtility::SetAreaPositionRotateScale(const engine::LuaTable& table) {
    if (auto* area = ReadField<SceneObject*>(table, "area"))
        SetAreaPositionRotateScale(ReadField(table, "type", 0), *area, float(int(ReadField(table, "arg1", 0.0f))),
                                   float(int(ReadField(table, "arg2", 0.0f))));
}
void SkillUtility::SetAreaPositionRotateScale(int type, SceneObject& area, float arg1, float arg2) {
    SceneObject* parent = area.Parent();
    auto& place = area.GetTransform();
    // Without a parent the local scale is the one in the world, so the sizes hold there whatever
    // the parent's scale. Hung back below a parent of scale 2, a box of length 8 has a local z of
    // 4 and moves ahead by 2 local units, which are 4 in the world: half its length.
    area.SetParent(nullptr);
    auto arrange = [&](vec3 scale, bool ahead, float yaw) {
        place.SetLocalScale(scale);
        if (parent) {
            area.SetParent(parent);
            // A box reaches from here forwards; below a scaled parent its own scale is another one by now.
            place.SetLocalPosition({0, kOverGround, ahead ? place.LocalScale().z / 2 : 0});
        }
        place.SetLocalEuler({0, yaw, 0});
    };
    switch (type) {
        case AREA_CYLINDER:
            return arrange({2 * arg1, 1, 2 * arg1}, false, 0);
        case AREA_RECTANGLE:
            // A rectangle names its width first: 2 and 8 become 8 and 2, so the case below makes
            // it 2 wide in x and 8 long in z.
            std::swap(arg1, arg2);
            [[fallthrough]];
        case AREA_CUBE:
            return arrange({arg2, 1, arg1}, true, 0);
        case AREA_SECTOR:
            // The mesh opens from straight ahead to one side, so half the angle is turned back: 60
            // degrees then reach from -30 to 30. Its rim has radius 1, so the scale is the radius,
            // where the cylinder needs the diameter.
            for (auto* part : area.GetComponentsBelow<engine::MeshRenderer>()) ConstructSector(*part, arg2);
            return arrange({arg1, 1, arg1}, false, -arg2 / 2);
        default:
            return;  // it stays where it is, without a parent
    }
}
void SkillUtility::SetParent(SceneObject& area, engine::Transform* parent) {
    area.GetTransform().SetParent(parent);
}
void SkillUtility::ConstructSector(engine::MeshRenderer& area, float angle) {
    engine::Mesh* mesh = area.OwnMesh();
    if (!mesh) {
        area.SetMesh(engine::Mesh::Make("sector"));
        mesh = area.OwnMesh();
    }
    // One triangle for every ten degrees begun: 60 gives 6, 65 gives 7. An angle of 0 or less
    // gives none, and the loop's second test then skips the division, which leaves a lone point
    // and no triangles.
    int segments = std::clamp(int(std::ceil(angle / 10)), 0, 360);
    engine::MeshData data;
    data.positions.push_back(vec3(0));
    data.uv0.push_back({0, 0});
    for (int i = 0; i <= segments && segments > 0; ++i) {
        float a = angle / float(segments) * float(i) * engine::pi / 180, s = std::sin(a), c = std::cos(a);
        data.positions.push_back({s, 0.1f, c});
        data.uv0.push_back({std::abs(s), std::abs(c)});
    }
    data.normals.assign(data.positions.size(), {0, 1, 0});
    // Point 0 is the middle and the rim begins at 1, so 6 triangles need 7 rim points; the last
    // triangle is 0, 6, 7.
    for (uint32_t i = 0; i < uint32_t(segments); ++i) data.indices.insert(data.indices.end(), {0u, i + 1, i + 2});
    mesh->data = std::move(data);
    mesh->Changed();
}
std::optional<engine::Curve> SkillUtility::GetCurve(SceneObject* object) {
    auto* data = object ? object->GetComponent<ZQ::Utility::AnimationData>() : nullptr;
    return data ? std::optional(data->curve) : std::nullopt;
}

namespace ZQ::FwGame {

// --- circles ---------------------------------------------------------------------------------------------------------

void LRPaintRangeView::Initialize(Entites::DisplayEntity& owner) {
    lr = Owner().GetOrAddComponent<engine::LineRenderer>();
    color = {1, 0, 0, 1};
    entity = &owner;
}
SceneObject* LRPaintRangeView::DrawCircleSolid(engine::Transform& t, vec3 center, float radius, Color with) {
    constexpr int kPoints = 101;  // the last one closes the circle
    color = with;
    // Only the first call reads the entity, so an Initialize after it doesn't hang the circle
    // elsewhere.
    if (!go) {
        go = GetWorld().NewObject("mesh");
        if (entity) go->SetParent(&entity->Owner());
        go->GetTransform().SetPosition({0, 0.1f, 0});
        auto* renderer = go->AddComponent<engine::MeshRenderer>();
        mesh_ = engine::Mesh::Make("circle");
        renderer->SetMesh(mesh_.Get());
        material_ = engine::Material::Make("UI/Default");
        renderer->SetSharedMaterial(material_.Get());
        renderer->castShadows = false;
    }
    // The points are t's forward turned around the upright axis in steps of 3.6 degrees. They keep
    // the full radius only while that forward is level; one that leans gives a smaller circle at
    // another height.
    engine::MeshData data;
    for (int i = 0; i < kPoints; ++i)
        data.positions.push_back(engine::AngleAxis(3.6f * float(i), {0, 1, 0}) * t.Forward() * radius + center);
    // The fan starts from a point of the rim, which will do because a circle has no dents. 101
    // points give 99 triangles.
    for (uint32_t j = 0; j + 2 < kPoints; ++j) data.indices.insert(data.indices.end(), {0u, j + 1, j + 2});
    mesh_->data = std::move(data);
    mesh_->Changed();
    material_->SetColor("_Color", color);
    return go.Get();
}
// This view made both with Make, so it has to destroy them itself.
void LRPaintRangeView::WhenEnded() {
    engine::Destroy(mesh_.Get());
    engine::Destroy(material_.Get());
}

const Core::MessageTable& WarnAreaView::Handlers() const {
    static const Core::MessageTable table{{"SHOW_SKILL_AREA", &WarnAreaView::OnShowSkillArea}};
    return table;
}
void WarnAreaView::OnShowSkillArea(Core::IMessage& message) {
    message.SetHandled(true);
}

DESCRIBE(LRPaintRangeView) {
    type.Base<Core::UIPage>();
}
DESCRIBE(WarnAreaView) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame

// Scripts hand over an object instead of a renderer. One on the object itself counts, not those
// below it; without one nothing happens.
static void ConstructSectorOf(SceneObject& area, float angle) {
    if (auto* renderer = area.GetComponent<engine::MeshRenderer>()) SkillUtility::ConstructSector(*renderer, angle);
}
DESCRIBE(SkillUtility) {
    using T = SkillUtility;
    type.Summary("Warning areas of skills.");
    // The name alone would be ambiguous between the overloads, so the cast picks one; it has to
    // change along with the signature.
    type.Static<static_cast<SceneObject* (*)(const engine::LuaTable&)>(&T::GetAreaObject)>("GetAreaObject");
    type.Static<static_cast<SceneObject* (*)(int, engine::Transform*, float, float, vec3, Color)>(&T::GetAreaObject)>(
        "GetAreaObject");
    type.Static<static_cast<void (*)(const engine::LuaTable&)>(&T::SetAreaPositionRotateScale)>(
        "SetAreaPositionRotateScale");
    type.Static<static_cast<void (*)(int, SceneObject&, float, float)>(&T::SetAreaPositionRotateScale)>(
        "SetAreaPositionRotateScale");
    type.Statics<&T::LoadAreaObject, &T::SetParent, &T::GetCurve>();
    type.Static<&ConstructSectorOf>("ConstructSector");
    type.Constant("PATH_AREA_CYLINDER", T::PATH_AREA_CYLINDER);
    type.Constant("PATH_AREA_CUBE", T::PATH_AREA_CUBE);
    type.Constant("PATH_AREA_SECTOR", T::PATH_AREA_SECTOR);
}
