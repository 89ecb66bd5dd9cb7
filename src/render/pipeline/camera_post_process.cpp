/*
 * Glides a camera's bloom towards the settings of a place and back, and keeps the map from camera
 * ids to these components. Enabling finds the camera before registering, because the map is keyed
 * by its id; disabling takes the entry out again.
 */
#include "render/pipeline/camera_post_process.h"

#include <cmath>

#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

void CameraPostProcess::WhenEnabled() {
    camera = Owner().GetComponent<engine::Camera>();
    PostProcessManager::instance().Register(this);
}
void CameraPostProcess::WhenDisabled() {
    PostProcessManager::instance().Unregister(this);
}
void CameraPostProcess::EachFrame(float seconds) {
    // Exponential, so the frame rate doesn't matter: two steps of one second leave exp(-3), about
    // 5% of the distance, just as one step of two seconds does.
    const float part = 1 - std::exp(-1.5f * seconds);  // nearly there after two seconds
    // At share 0 the old value isn't visible, so a new place's value is taken at once; only a
    // change during a blend glides. This needs the share from before the update below.
    if (placeBloom) bloom_ = bloomShare_ > 0 ? glm::mix(bloom_, *placeBloom, part) : *placeBloom;
    bloomShare_ += ((placeBloom ? 1.0f : 0.0f) - bloomShare_) * part;
    // The decay only creeps towards 0; cutting it off lets the next place start with its own
    // value.
    if (!placeBloom && bloomShare_ < 1e-3f) bloomShare_ = 0;
}

PostProcessManager& PostProcessManager::instance() {
    static PostProcessManager manager;
    return manager;
}
void PostProcessManager::Register(CameraPostProcess* component) {
    if (component->camera) m_CameraMap[component->camera->Id()] = component;
}
// Searches by component, not by id, so an entry that another component has since taken over for
// the same camera stays.
void PostProcessManager::Unregister(CameraPostProcess* component) {
    // Also when its camera has gone first.
    std::erase_if(m_CameraMap, [&](auto& entry) { return !entry.second || entry.second == component; });
}
bool PostProcessManager::GetCameraPostProcess(engine::Camera* camera, CameraPostProcess*& component) const {
    auto found = camera ? m_CameraMap.find(camera->Id()) : m_CameraMap.end();
    component = found == m_CameraMap.end() ? nullptr : found->second.Get();
    return component != nullptr;
}

DESCRIBE(CameraPostProcess) {
    type.Base<engine::Component>();
    type.Summary("Gives its camera an effect profile and switches of its own.");
    type.Fields<&CameraPostProcess::profile, &CameraPostProcess::needDepth, &CameraPostProcess::needColorCopy,
                &CameraPostProcess::disableShadowMap>();
    type.States<&CameraPostProcess::camera>();
}

GROWS(PostProcessManager::m_CameraMap);
