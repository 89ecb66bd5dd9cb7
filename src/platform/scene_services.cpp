#include "platform/scene_services.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "engine/script/type.h"
#include "scene/scene_records.h"

namespace ZQ::Mgr {
using engine::RenderSettings;
using engine::SceneObject;
using engine::World;
using Utility::Format;
using Utility::GameLog;

/// None when it isn't there; it stays until the next scene.
template <class T>
static T* LoadForScene(const std::string& path) {
    auto* resources = AppFacade::resManager();
    auto request = resources ? resources->LoadAsset(path, &engine::TypeFor<T>()) : nullptr;
    return request ? resources->DisposeOnChangeSceneAs<T>(std::move(request)) : nullptr;
}

// --- light ----------------------------------------------------------------------------------------------------------

void SceneServices::SetLightMap(const std::string& sceneName) {
    const std::string assetPath = Format("scene/level/{0}/{1}", sceneName, sceneName + "_lightmap.asset");
    auto* data = LoadForScene<TemplateLightmapData>(assetPath);
    if (!data) return GameLog::Log("******注意,UpdateLightmaps中Load lightmap有误,assetPath:" + assetPath);
    SceneObject* root = World::Current().Find("root");
    if (!root) return GameLog::Log("SetLightMap 查找不到 root");
    for (auto& name : data->lightMapPathes) LoadLightMap(sceneName, name);
    if (auto& maps = RenderSettings::Current().lightmaps; !maps.empty()) maps[0] = lightmapData;
    UpdateLightmaps(root, sceneName, data);
}

void SceneServices::LoadLightMap(const std::string& type, const std::string& resName) {
    auto* texture = LoadForScene<engine::Texture>(Format("level/{0}/{1}/{2}", type, type, resName));
    if (!texture) return;
    const std::string name = engine::ToLower(resName);
    auto has = [&name](const char* part) { return name.find(part) != std::string::npos; };
    if (has("lightmap-0_comp_dir"))
        lightmapData.direction = texture;
    else if (has("lightmap-0_comp_light"))
        lightmapData.color = texture;
    else if (has("lightmap-0_comp_shadowmask"))
        lightmapData.shadowMask = texture;
}

void SceneServices::UpdateLightmaps(SceneObject*, const std::string&, TemplateLightmapData* data) {
    if (!data) return;
    SceneObject* lights = World::Current().Find("root/light/mainlight");
    for (auto& record : data->directLightDatas) {
        auto* place = lights && !record.name.empty() ? lights->GetTransform().Find(record.name) : nullptr;
        auto* light = place ? place->Owner().GetComponent<engine::Light>() : nullptr;
        if (!light) continue;
        light->type = record.type, light->color = record.color, light->intensity = record.intensity;
        light->baking = record.lightmapBakeType;
    }
    const LightSettingData& from = data->lightSettingData;
    auto& to = RenderSettings::Current();
    to.ambientSky = from.ambientSkyColor, to.ambientEquator = from.ambientEquatorColor;
    to.ambientGround = from.ambientGroundColor, to.ambientIntensity = from.ambientIntensity;
    to.fog = from.fog, to.fogMode = from.fogMode, to.fogColor = from.fogColor, to.fogDensity = from.fogDensity;
    to.fogStart = from.fogStartDistance, to.fogEnd = from.fogEndDistance;
}

bool SceneServices::SetActiveScene(const std::string& sceneName) {
    if (sceneName.empty()) return GameLog::LogError("传入的场景为空！"), false;
    engine::Scene* scene = World::Current().FindScene(sceneName);
    if (!scene || !scene->Loaded()) return GameLog::LogError(Format("场景{0}未加载完成", sceneName)), false;
    World::Current().SetActiveScene(*scene);
    return true;
}

// --- collision geometry ---------------------------------------------------------------------------------------------

/// Gives the renderer what the object's colliders feel, as a mesh of its own.
static void ShowColliders(engine::MeshRenderer& renderer) {
    SceneObject& object = renderer.Owner();
    engine::TriangleSoup soup;
    for (auto* component : object.Components())
        if (auto* collider = dynamic_cast<engine::Collider*>(component)) collider->AddTriangles(soup);
    if (soup.triangles.empty()) return;
    engine::MeshData data;
    for (auto& point : soup.points) data.positions.push_back(object.GetTransform().PointToLocal(point));
    data.indices.assign(soup.triangles.begin(), soup.triangles.end());
    auto* mesh = engine::Mesh::Make("Collider", std::move(data));
    mesh->RecalculateNormals();
    mesh->Changed();
    renderer.SetMesh(mesh);
    renderer.OwnMesh();  // a copy, which ends with it
    Destroy(mesh);
}

void SceneServices::ShowColliderInScene(bool show) {
    for (SceneObject* object : World::Current().AllTagged("Collider"))
        ShowMeshRender(&object->GetTransform(), show, colliderMaterial());
}

void SceneServices::ShowMeshRender(engine::Transform* node, bool show, engine::Material* mat) {
    if (!node) return;
    auto* renderer = node->Owner().GetOrAddComponent<engine::MeshRenderer>();
    renderer->SetEnabled(show);
    if (show) renderer->SetSharedMaterial(mat);
    if (show && !renderer->GetMesh()) ShowColliders(*renderer);
    for (int i = 0; i < node->ChildCount(); ++i) ShowMeshRender(node->Child(i), show, mat);
}

engine::Material* SceneServices::colliderMaterial() {
    if (!material_) material_ = LoadForScene<engine::Material>("Shader/Materials/SimpleGreen.mat");
    return material_.Get();
}
}  // namespace ZQ::Mgr
