#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "core/ui_page.h"
#include "engine/script/callback.h"
#include "engine/ui/polygon_area.h"

/// Tells the scripts when objects enter and leave areas of the map, which are circles and polygons seen from above.
/// An additive layer reports each of its areas; in an exclusive one an object is in the first that holds it.
/// Callbacks may change layers and listeners. Threads: main thread.
/// Example (Lua):
///     local areas = ZQ.FrameworkFacade.areaManager
///     areas:CreateAreaLayer(1, { areas = { { shape = 1, center = { 4, 0, 2 }, radius = 5, content = "well" } } })
///     areas:RegisterListener(1, zq.me.eModel.positionAgent, function(area) print(area.content) end, nil, nil, nil)
namespace ZQ::Mgr {

/// What callbacks get.
class Area final : public engine::Counted {
public:
    int layerId = 0, areaId = 0;  // its place in the table, from 1
    std::string content;
    bool casted = false;  // the player is inside
    engine::Ref<engine::FlatArea> collider;
};

class AreaManager final : public Core::UIPage {
public:
    using SceneObject = engine::SceneObject;
    using AreaPtr = engine::Ptr<Area>;
    using Told = engine::Callback<void(AreaPtr)>;
    using Changed = engine::Callback<void(AreaPtr, AreaPtr)>;  // new, old
    static constexpr int CIRCLE_AREA_SHAPE = 1, POLYGEN_AREA_SHAPE = 2;

    void CreateAreaLayer(int layerId, const engine::LuaTable& layer);
    /// Who is inside leaves; the listeners wait for the next layer of this number.
    void RemoveAreaLayer(int layerId);
    /// The first that holds the point: {x, z}, or a place with x and z.
    AreaPtr CastAreaLayerById(int layerId, const engine::LuaTable& point) const;
    void RegisterListener(int layerId, SceneObject* transform, Told enter, Told exit, Changed changed, Told unregister);
    void UnregisterListener(int layerId, SceneObject* transform);
    SceneObject* areaRoot();

    void EachFrame(float seconds) override;

private:
    struct AreaLayer {
        int layerId;
        bool additive;
        engine::Ref<SceneObject> root;
        std::vector<AreaPtr> areas;
    };
    struct AreaListener {
        engine::Ref<SceneObject> transform;
        int layerId;
        std::shared_ptr<AreaLayer> areaLayer;  // none while there is no such layer
        std::vector<AreaPtr> inside;           // in the layer's order; one at most in an exclusive layer
        Told enter, exit, unregister;
        Changed changed;
        bool registered = true;
    };
    using Listener = std::shared_ptr<AreaListener>;
    static bool Holds(const AreaLayer& layer, const Area& area, engine::vec2 point);
    static AreaPtr CastAreaLayer(const AreaLayer& layer, engine::vec2 point);
    void Enter(AreaListener& listener, const AreaPtr& area);
    void Leave(AreaListener& listener, const AreaPtr& area, const Told& told);
    bool AnybodyInside(const AreaPtr& area) const;
    std::shared_ptr<AreaLayer> Layer(int layerId) const;

    engine::Ref<SceneObject> _areaRoot;
    std::unordered_map<int, std::shared_ptr<AreaLayer>> layers;
    std::vector<Listener> listeners;
};
}  // namespace ZQ::Mgr
