/*
 * Tells listeners when their objects enter and leave areas on the ground, seen from above as x and
 * z. Scripts create layers of areas and register listeners for a layer's id, in either order.
 * `EachFrame` compares where each listener's object is now with its `inside` list and calls back
 * about the difference. In an additive layer a listener can be in several areas at once, otherwise
 * in one at most. Callbacks may change layers and listeners, so the loops work on copies and check
 * again after telling.
 */
#include "entities/area_manager.h"

#include <algorithm>

#include "core/game_log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"

namespace ZQ::Mgr {

using engine::LuaTable;
using engine::vec2;
using engine::vec3;
using Utility::GameLog;

// Made on first use, and again if the object is gone. It outlives scene changes, and with it the
// layers below it.
engine::SceneObject* AreaManager::areaRoot() {
    if (!_areaRoot) {
        _areaRoot = GetWorld().NewObject("AreaRoot");
        _areaRoot->KeepAcrossScenes();
    }
    return _areaRoot.Get();
}

std::shared_ptr<AreaManager::AreaLayer> AreaManager::Layer(int layerId) const {
    auto layer = layers.find(layerId);
    return layer == layers.end() ? nullptr : layer->second;
}

// --- layers ---------------------------------------------------------------------------------------------------------

void AreaManager::CreateAreaLayer(int layerId, const LuaTable& table) {
    if (Layer(layerId))
        return GameLog::LogError("AreaManager", "AreaLayer already exist! layerId = " + std::to_string(layerId));
    std::string name = ReadField(table, "name", "");
    if (name.empty()) name = "AreaLayer" + std::to_string(layerId);
    auto layer = std::make_shared<AreaLayer>(
        AreaLayer{layerId, ReadField(table, "additive", false), GetWorld().NewObject(name, areaRoot()), {}});
    int areaId = 0;
    for (const LuaTable& each : ReadField<LuaTable>(table, "areas").List<LuaTable>()) {
        // Counted before the shape is known, so an entry with an unknown shape uses up its number:
        // the third entry is area 3 even if the second was left out.
        ++areaId;
        int shape = ReadField(each, "shape", 0);
        AreaPtr area = engine::Make<Area>();
        if (shape == POLYGEN_AREA_SHAPE) {
            auto* polygon = layer->root->AddComponent<engine::PolygonArea>();
            polygon->points = ReadField<std::vector<vec2>>(each, "points");
            area->collider = polygon;
        } else if (shape == CIRCLE_AREA_SHAPE) {
            // All colliders of a layer sit on its one root object, so destroying that object
            // removes them together.
            auto* circle = layer->root->AddComponent<engine::CircleArea>();
            vec3 center = ReadField(each, "center", vec3(0));
            circle->offset = {center.x, center.z};
            circle->radius = ReadField(each, "radius", 1.0f);
            area->collider = circle;
        } else {
            continue;
        }
        area->layerId = layerId, area->areaId = areaId;
        area->content = ReadField(each, "content", "");
        layer->areas.push_back(area);
    }
    layers[layerId] = layer;
    // Listeners registered before their layer existed get it here.
    for (const Listener& listener : listeners)
        if (listener->layerId == layerId) listener->areaLayer = layer;
}

void AreaManager::RemoveAreaLayer(int layerId) {
    // `listener->areaLayer` still holds the layer after it is erased from the map, which is how
    // the loop below recognises who was using it.
    if (auto layer = Layer(layerId)) {
        engine::Destroy(layer->root.Get());
        layers.erase(layerId);
    }
    for (const Listener& listener : std::vector(listeners)) {  // what is told may change the list
        auto layer = listener->areaLayer;
        if (listener->layerId != layerId || !layer) continue;
        // Cleared before anything is told, so that an `EachFrame` in the middle of this listener
        // sees that the layer is gone and stops.
        listener->areaLayer = nullptr;
        // A copy, because `Leave` takes the area out of `inside`.
        for (const AreaPtr& area : std::vector(listener->inside)) {
            Leave(*listener, area, listener->exit);
            if (!layer->additive) listener->changed(nullptr, area);
        }
    }
}

// An area without a collider holds no point. That is logged only while the layer's root exists;
// once the root is destroyed it is expected.
bool AreaManager::Holds(const AreaLayer& layer, const Area& area, vec2 point) {
    if (area.collider) return area.collider->Contains(point);
    if (layer.root)
        GameLog::LogError(engine::Print("layer {}: area {} not destroyed!!!!!!!", area.layerId, area.areaId));
    return false;
}
// Where areas overlap the first in the list wins, which is the one with the lowest `areaId`.
AreaManager::AreaPtr AreaManager::CastAreaLayer(const AreaLayer& layer, vec2 point) {
    for (const AreaPtr& area : layer.areas)
        if (Holds(layer, *area, point)) return area;
    return nullptr;
}
/// {x = 3, z = 7}, {3, 0, 7}, and the ground's own pairs: {x = 3, y = 7}, {3, 7}.
static vec2 GroundPoint(const LuaTable& point) {
    // Lists count from 1. {3, 0, 7} reads items 1 and 3, {3, 7} items 1 and 2; both give (3, 7).
    if (int64_t count = int64_t(point.Length()))
        return {point.Get(1, 0.0f), point.Get(std::min<int64_t>(count, 3), 0.0f)};
    return {point.Get("x", 0.0f), point.Get(point.Has("z") ? "z" : "y", 0.0f)};
}
// Only answers for a point: no listener is told and `casted` stays as it is. An unknown layer
// gives none.
AreaManager::AreaPtr AreaManager::CastAreaLayerById(int layerId, const LuaTable& point) const {
    auto layer = Layer(layerId);
    return layer ? CastAreaLayer(*layer, GroundPoint(point)) : nullptr;
}

// --- listeners ------------------------------------------------------------------------------------------------------

void AreaManager::RegisterListener(int layerId, SceneObject* transform, Told enter, Told exit, Changed changed,
                                   Told unregister) {
    // Nothing is told yet, even if the object already stands in an area; the next `EachFrame`
    // finds that out. Registering the same pair twice makes two listeners, and
    // `UnregisterListener` removes both.
    auto listener = std::make_shared<AreaListener>();
    listener->transform = transform, listener->layerId = layerId, listener->areaLayer = Layer(layerId);
    listener->enter = enter, listener->exit = exit, listener->changed = changed, listener->unregister = unregister;
    listeners.push_back(listener);
}

void AreaManager::UnregisterListener(int layerId, SceneObject* transform) {
    // All matches leave the list before the first callback, which may itself register or
    // unregister.
    std::vector<Listener> removed;
    std::erase_if(listeners, [&](const Listener& listener) {
        if (listener->layerId != layerId || !(listener->transform == transform)) return false;
        removed.push_back(listener);
        return true;
    });
    for (const Listener& listener : removed) {
        // `EachFrame` may be holding this listener right now; the flag makes it stop. The areas
        // are told through `unregister` instead of `exit`, and `changed` isn't called.
        listener->registered = false;
        for (const AreaPtr& area : std::vector(listener->inside)) Leave(*listener, area, listener->unregister);
    }
}

bool AreaManager::AnybodyInside(const AreaPtr& area) const {
    return std::any_of(listeners.begin(), listeners.end(), [&](const Listener& listener) {
        return std::find(listener->inside.begin(), listener->inside.end(), area) != listener->inside.end();
    });
}
void AreaManager::Enter(AreaListener& listener, const AreaPtr& area) {
    // Keeps `inside` sorted by `areaId`, whatever the order of entering.
    listener.inside.insert(std::ranges::upper_bound(listener.inside, area->areaId, {}, &Area::areaId), area);
    area->casted = true;
    listener.enter(area);
}
void AreaManager::Leave(AreaListener& listener, const AreaPtr& area, const Told& told) {
    std::erase(listener.inside, area);
    told(area);
    // Worked out after the callback, so it takes in what the callback changed. It stays true while
    // another listener is still inside.
    area->casted = AnybodyInside(area);
}

void AreaManager::EachFrame(float) {
    // By index and with the size read anew, since callbacks may add to the list or erase from it
    // and iterators would not survive that.
    for (size_t i = 0; i < listeners.size(); ++i) {
        Listener listener = listeners[i];  // callbacks may change the list
        auto layer = listener->areaLayer;
        if (!layer || !listener->transform || !listener->registered) continue;
        vec3 at = listener->transform->GetTransform().Position();
        vec2 point(at.x, at.z);
        if (layer->additive) {
            // Each area is judged by itself. Example: walking from area 1 into its overlap with
            // area 2 tells only enter(2); walking on out of area 1 tells only exit(1).
            for (const AreaPtr& area : layer->areas) {
                bool was = std::find(listener->inside.begin(), listener->inside.end(), area) != listener->inside.end();
                bool is = Holds(*layer, *area, point);
                if (is && !was) Enter(*listener, area);
                if (!is && was) Leave(*listener, area, listener->exit);
                if (listener->areaLayer != layer || !listener->registered) break;  // by what was told
            }
            continue;
        }
        // At most one area is inside here. Example: from area 1 to area 2 tells exit(1), enter(2),
        // changed(2, 1); from area 1 to open ground tells exit(1), changed(none, 1).
        AreaPtr now = CastAreaLayer(*layer, point), last = listener->inside.empty() ? nullptr : listener->inside[0];
        if (now == last) continue;
        if (last) Leave(*listener, last, listener->exit);
        // The exit callback may have removed the layer or the listener; going on would enter an
        // area that no later frame would leave.
        if (listener->areaLayer != layer || !listener->registered) continue;
        if (now) Enter(*listener, now);
        listener->changed(now, last);
    }
}

DESCRIBE(Area) {
    type.Base<engine::Counted>();
    type.States<&Area::layerId, &Area::areaId, &Area::content, &Area::casted, &Area::collider>();
}
DESCRIBE(AreaManager) {
    type.Base<Core::UIPage>();
    type.Summary("Tells the scripts when objects enter and leave areas of the map.");
    type.Methods<&AreaManager::CreateAreaLayer, &AreaManager::RemoveAreaLayer, &AreaManager::CastAreaLayerById,
                 &AreaManager::RegisterListener, &AreaManager::UnregisterListener>();
    // Reading this creates the root object if there is none.
    type.Properties<&AreaManager::areaRoot>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::AreaManager::layers);
GROWS(ZQ::Mgr::AreaManager::listeners);
