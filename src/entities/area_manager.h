#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "core/ui_page.h"
#include "engine/script/callback.h"

/// Tells the scripts when objects enter and leave areas of the map, which are circles and polygons seen from above.
/// An additive layer reports each of its areas; in an exclusive one an object is in the first that holds it.
/// Callbacks may change layers and listeners. Threads: main thread.
/// Example (Lua):
///     local areas = ZQ.FrameworkFacade.areaManager
///     areas:CreateAreaLayer(1, { areas = { { shape = 1, center = { x = 4, z = 2 }, radius = 5, content = "well" } } })
///     areas:RegisterListener(1, player.positionAgent, function(area) print("at the " .. area.content) end)
namespace ZQ::Mgr {

/// What callbacks get.
class Area final : public engine::Counted {
public:
    int layerId = 0, areaId = 0;  // its place in the table, from 1
    std::string content;
    bool casted = false;  // somebody is inside

    bool Contains(engine::vec2 point) const;

private:
    friend class AreaManager;
    std::vector<engine::vec2> outline;  // empty: a circle
    engine::vec2 center{0};
    float radius = 0;
};

class AreaManager final : public Core::UIPage {
public:
    using SceneObject = engine::SceneObject;
    using Told = engine::Callback<void(engine::Ptr<Area>)>;
    using Changed = engine::Callback<void(engine::Ptr<Area>, engine::Ptr<Area>)>;  // new, old
    static constexpr int CIRCLE_AREA_SHAPE = 1, POLYGEN_AREA_SHAPE = 2;

    void CreateAreaLayer(int layerId, const engine::LuaTable& layer);
    void RemoveAreaLayer(int layerId);
    engine::Ptr<Area> CastAreaLayerById(int layerId, const engine::LuaTable& point);
    void RegisterListener(int layerId, SceneObject* transform, Told enter, Told exit, Changed changed, Told unregister);
    void UnregisterListener(int layerId, SceneObject* transform);
    SceneObject* areaRoot();

    void EachFrame(float seconds) override;

private:
    struct AreaLayer;
    struct AreaListener;
    void InclusiveCase(AreaListener& listener, engine::vec2 point);
    void ExclusiveCast(AreaListener& listener, engine::vec2 point);
    engine::Ref<SceneObject> _areaRoot;
    std::unordered_map<int, std::shared_ptr<AreaLayer>> layers;
    std::vector<std::shared_ptr<AreaListener>> listeners;
};
}  // namespace ZQ::Mgr
