#pragma once
#include "engine/scene/component.h"
#include "scene/map_cfg_data.h"

/// A map's ground, for pictures of scenes without a player: what stands below its object is lifted to the map's
/// heights. The scene tool puts it where a scene would begin the game.
class MapGround final : public engine::Component {
public:
    static constexpr const char* meshTemplate = "Art/NewSceneRes/common/mapTerrain.prefab";
    engine::Ref<ZQ::MapCfgData> mapData;

    void WhenCreated() override;
    /// The ground is finest there. Nothing happens in scenes without one.
    static void LookAt(engine::vec3 place);

private:
    static inline engine::Ref<MapGround> shown_;
};
