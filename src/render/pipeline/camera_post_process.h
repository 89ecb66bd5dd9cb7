#pragma once
#include <optional>
#include <unordered_map>

#include "engine/graphics/camera.h"
#include "render/pipeline/effect_profile.h"

/// Beside a camera: gives it an effect profile and switches of its own.
/// Example: camera->Owner().AddComponent<CameraPostProcess>()->profile = plain;   // no second bloom on the interface
class CameraPostProcess : public engine::Component {
public:
    engine::Ref<KalvoPipelineEffectProfile> profile;  // none: the pipeline asset's
    bool needDepth = true;
    bool needColorCopy = false;
    bool disableShadowMap = false;
    engine::Ref<engine::Camera> camera;  // on the same object, taken when this is enabled

    /// Threshold and intensity that a place lays over the profile's bloom; none ends it. The picture glides there.
    std::optional<engine::vec2> placeBloom;
    /// What the bloom takes now, of a profile's threshold and intensity.
    engine::vec2 Bloom(engine::vec2 own) const { return glm::mix(own, bloom_, bloomShare_); }

    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    engine::vec2 bloom_{0};
    float bloomShare_ = 0;  // of the place against the profile
};

/// Which camera has one. The last that was enabled counts.
class PostProcessManager {
public:
    static PostProcessManager& instance();
    void Register(CameraPostProcess* component);
    void Unregister(CameraPostProcess* component);
    bool GetCameraPostProcess(engine::Camera* camera, CameraPostProcess*& component) const;
    size_t Count() const { return m_CameraMap.size(); }

private:
    std::unordered_map<int64_t, engine::Ref<CameraPostProcess>> m_CameraMap;  // by the camera's id
};
