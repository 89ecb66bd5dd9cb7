#pragma once
#include <string>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/transform.h"

/// What the scripts do with a loaded scene: another baked light, the active one among several, its collision geometry
/// to be seen. A part of the game manager. Threads: main thread. Example:
///     game->SetLightMap("town_night");
///     game->ShowColliderInScene(true);     // all that is tagged "Collider", in green
class TemplateLightmapData;

namespace ZQ::Mgr {

class SceneServices {
public:
    /// Shared by all scenes: textures that the next one lacks stay from the last.
    engine::Lightmap lightmapData;
    std::vector<std::string> ligthList{"Lightmap-0_comp_dir.png", "Lightmap-0_comp_light.exr",
                                       "Lightmap-0_comp_shadowmask.png"};

    /// By "scene/level/NAME/NAME_lightmap.asset". Scenes without a lightmap stay as they are.
    void SetLightMap(const std::string& sceneName);
    void LoadLightMap(const std::string& type, const std::string& resName);
    void UpdateLightmaps(engine::SceneObject* root, const std::string& sceneName, TemplateLightmapData* data);
    bool SetActiveScene(const std::string& sceneName);

    void ShowColliderInScene(bool show);
    /// The object and all below it.
    void ShowMeshRender(engine::Transform* node, bool show, engine::Material* mat);
    engine::Material* colliderMaterial();

private:
    engine::Ref<engine::Material> material_;
};
}  // namespace ZQ::Mgr
