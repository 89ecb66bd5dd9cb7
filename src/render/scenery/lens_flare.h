#pragma once
#include <vector>

#include "engine/graphics/light.h"
#include "engine/graphics/mesh_renderer.h"

/// The flare of a light: one quad for each element, along the line from the light through the middle of the screen.
/// What stands before a lamp hides its flare; that of the sun is hidden by whatever stands before the sky. It keeps
/// itself ahead of the main camera, where the light comes from. Elements that are added later show once the component
/// is enabled again. Threads: main thread. Example, in a level:
///     {"type": "LensFlare", "m_Mat": "level/town/flare.mat", "SliceCount": 2,
///      "Flares": [{"RayPosition": 0, "Size": [0.6, 0.6]}, {"RayPosition": 1.4, "uvIndex": 2}]}
class LensFlare final : public engine::Component {
public:
    struct FlareSettings {
        float RayPosition = 0;  // 0 the light, 1 the middle of the screen
        engine::Color Color;
        bool MultiplyByLightColor = true;
        engine::vec2 Size{0.3f};
        float Rotation = 0;  // degrees
        bool AutoRotate = false;
        int uvIndex = 0;  // cell of the picture
    };
    engine::Ref<engine::MeshRenderer> m_MeshRenderer;  // made when there is none; it has the mesh, too
    engine::Ref<engine::Light> m_Light;
    engine::Ref<engine::Material> m_Mat;
    float OcclusionRadius = 1;
    float NearFadeStartDistance = 1, NearFadeEndDistance = 3, FarFadeStartDistance = 10, FarFadeEndDistance = 50;
    int SliceCount = 2;  // cells of the picture along each side
    std::vector<FlareSettings> Flares;

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenStarted() override;
    void EachLateFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    void Paint();
    engine::Ref<engine::Mesh> mesh_;
    size_t shown_ = 0;  // elements that the mesh has quads for
};
