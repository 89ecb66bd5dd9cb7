/*
 * Lays a map's materials and heights on the renderer found below the object when it is created,
 * and keeps that object as the one ground which LookAt moves about.
 */
#include "tools/map_ground.h"

#include <cmath>

#include "engine/graphics/graphics.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "scene/map_cfg_mgr.h"

void MapGround::WhenCreated() {
    auto* renderer = Owner().GetComponentBelow<engine::Renderer>(true);
    if (!mapData || !renderer) return;
    mapData->Complete();
    renderer->SetSharedMaterials(mapData->materials);
    auto* heights = renderer->Owner().GetOrAddComponent<ZQ::TerrainAutoBuild>();
    heights->heightMap = mapData->heightMap;
    heights->heightParams = mapData->heightParams;
    heights->ApplyHeight();
    GetWorld().Get<engine::Graphics>().globals.SetFloat("_useHeightMap", 1);
    shown_ = this;
}
void MapGround::LookAt(engine::vec3 place) {
    // Snaps to whole units, halves to the even one by default: x 12.4 gives 12, z 2.5 gives 2.
    if (shown_) shown_->GetTransform().SetPosition({std::nearbyint(place.x), 0, std::nearbyint(place.z)});
}

DESCRIBE(MapGround) {
    type.Base<engine::Component>();
    type.Fields<&MapGround::mapData>();
}
