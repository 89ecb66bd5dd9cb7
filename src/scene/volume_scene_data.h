#pragma once
#include <vector>

#include "engine/graphics/light.h"
#include "engine/scene/component.h"
#include "scene/global_scene_data.h"

/// Light and fog of a place, as one value.
struct VariableSceneData {
    using Color = engine::Color;
    Color sceneLightColor{0, 0, 0, 0};
    float sceneLightIntensity = 0;
    Color charactorLightColor{0, 0, 0, 0};
    float charactorLightIntensity = 0;
    Color sceneAmbientSky{0, 0, 0, 0}, sceneAmbientEquater{0, 0, 0, 0}, sceneAmbientGround{0, 0, 0, 0};
    Color charactorAmbientSky{0, 0, 0, 0}, charactorAmbientEquater{0, 0, 0, 0}, charactorAmbientGround{0, 0, 0, 0};
    float fogStart = 15, fogEnd = 30, fogPow = 1;
    Color fogColor{0.5f, 0.5f, 0.5f, 1};
    float heightFogStart = 0, heightFogEnd = 0, heightFogRoot = 0;
    Color heightFogColor{0, 0, 0, 1};
};

/// A box in the scene with its own light and fog: the scene's blend towards them while the main player is inside, and
/// back to what the scene began with outside of all. The box is the object's BoxCollider, as large as the object's
/// scale. Of several the one that started first counts. All volumes of a scene name the same two lights.
/// Threads: main thread.
class VolumeSceneData : public engine::Component {
public:
    engine::Ref<engine::Light> sceneLight, charactorLight;
    float transitionTime = 5;
    VariableSceneData curVariableSceneData;

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    /// What the volumes of a world share.
    struct Shared;
    engine::vec3 size_{0}, center_{0};
    bool Contains(engine::vec3 point) const;
};
