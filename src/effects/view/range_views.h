#pragma once
#include <optional>
#include <string>

#include "core/ui_page.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/mesh_renderer.h"

/// Marks on the ground that show where a skill will strike.
namespace ZQ::Entites {
class DisplayEntity;
}

/// Warning areas for the scripts: a template of the kind, coloured and as large as told.
/// Example: local area = SkillUtility.GetAreaObject({ type = 5, arg1 = 2, arg2 = 8, parent = boss.transform,
///                                                    color = { r = 1, g = 0.2, b = 0.1, a = 0.8 } })
class SkillUtility {
public:
    enum AreaType { AREA_CYLINDER = 1, AREA_CUBE = 2, AREA_SECTOR = 3, AREA_COUNT = 4, AREA_RECTANGLE = 5 };
    static constexpr const char* PATH_AREA_CUBE = "effect/prefabs/npc/ef_yujing_01.prefab";
    static constexpr const char* PATH_AREA_CYLINDER = "effect/prefabs/npc/ef_yujing_02.prefab";
    static constexpr const char* PATH_AREA_SECTOR = "effect/prefabs/npc/ef_yujing_03.prefab";

    /// "type", "arg1", "arg2", "parent", "position", "color".
    static engine::SceneObject* GetAreaObject(const engine::LuaTable& table);
    /// Cylinder: radius. Cube: length, width. Rectangle: width, length. Sector: radius, angle.
    static engine::SceneObject* GetAreaObject(int type, engine::Transform* parent, float arg1, float arg2,
                                              engine::vec3 position, engine::Color color);
    static engine::SceneObject* LoadAreaObject(int type);
    static void SetAreaPositionRotateScale(int type, engine::SceneObject& area, float arg1, float arg2);
    /// "type", "area", "arg1", "arg2", whole numbers.
    static void SetAreaPositionRotateScale(const engine::LuaTable& table);
    static void SetParent(engine::SceneObject& area, engine::Transform* parent);
    static void ConstructSector(engine::MeshRenderer& area, float angle);
    /// Of its `AnimationData`; `engine.Curve.Evaluate(curve, 0.5)` gives its values.
    static std::optional<engine::Curve> GetCurve(engine::SceneObject* object);
};

namespace ZQ::FwGame {

/// A filled circle below an entity.
class LRPaintRangeView final : public Core::UIPage {
public:
    engine::Ref<Entites::DisplayEntity> entity;
    engine::Ref<engine::LineRenderer> lr;
    engine::Ref<engine::SceneObject> go;
    engine::Color color{1, 0, 0, 1};

    void Initialize(Entites::DisplayEntity& owner);
    engine::SceneObject* DrawCircleSolid(engine::Transform& t, engine::vec3 center, float radius, engine::Color color);
    void WhenEnded() override;

private:
    engine::Ref<engine::Mesh> mesh_;
    engine::Ref<engine::Material> material_;
};

/// Takes the message that asks for warning areas, which the scripts draw themselves.
class WarnAreaView final : public Core::UIPage {
public:
    const Core::MessageTable& Handlers() const override;
    void ShowWarnArea(const engine::LuaTable& table) {}

private:
    void OnShowSkillArea(Core::IMessage& message);
};
}  // namespace ZQ::FwGame
