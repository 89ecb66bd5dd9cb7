#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "core/game_log.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "scene/global_scene_data.h"
#include "scene/instanced_objects.h"

using engine::Material;
using engine::MeshRenderer;
using engine::vec3;
using engine::vec4;
using ZQ::Utility::GameLog;

static std::vector<MeshRenderer*> RenderersBelow(const engine::Transform* root) {
    if (root) return root->Owner().GetComponentsBelow<MeshRenderer>();
    std::vector<MeshRenderer*> all;
    for (engine::Renderer* renderer : engine::Rendering::Current().Renderers())
        if (auto* mesh = dynamic_cast<MeshRenderer*>(renderer)) all.push_back(mesh);
    return all;
}

void InstanceObjSystem::SaveAllInstancObjs() {
    std::vector<MeshRenderer*> found = RenderersBelow(root.Get());
    if (!shader && root) {
        GameLog::LogError("Shader is Auto Find!");
        Material* first = found.empty() ? nullptr : found[0]->SharedMaterial();
        shader = first ? engine::Shader::Find(first->ShaderName()) : nullptr;
    }
    if (!shader || !info) return GameLog::LogError("参数都是空的搞锤子啊");
    if (auto& lightmaps = engine::RenderSettings::Current().lightmaps; !lightmaps.empty()) {
        if (GlobalSceneData::Instance) lightmapColor = GlobalSceneData::Instance->lightmap_RGBM;
        lightmapDir = lightmaps[0].direction;
    }
    std::vector<std::pair<std::string, std::vector<MeshRenderer*>>> groups;  // in the order of their first copies
    for (MeshRenderer* copy : found) {
        Material* material = copy->SharedMaterial();
        if (!material || !copy->GetMesh() || material->ShaderName() != shader->name) continue;
        const std::string key = material->name + copy->GetMesh()->name;
        auto group = std::ranges::find(groups, key, [](auto& entry) { return entry.first; });
        if (group == groups.end()) group = groups.insert(group, {key, {}});
        group->second.push_back(copy);
    }
    if (!addition) info->objDatas.clear();
    for (auto& [key, copies] : groups) CreateObjData(copies, copies[0]->SharedMaterial());
}

void InstanceObjSystem::CreateObjData(const std::vector<MeshRenderer*>& copies, Material* material) {
    InstanceObjData* data = FindExist(*copies[0], material);
    if (!data) {
        data = &info->objDatas.emplace_back();
        data->objMesh = copies[0]->GetMesh(), data->objMaterial = material;
    }
    for (MeshRenderer* copy : copies) {
        const engine::Transform& place = copy->GetTransform();
        data->objMatrix.push_back(place.ToWorld());
        data->objWorldBounds.push_back(GetBoundingSphere(*copy));
        data->objLightmapUV.push_back(copy->lightmapScaleOffset);
        data->objWind.push_back(std::sin(place.Position().x * 0.1f));
    }
    data->objCount = int(data->objMatrix.size());
}
InstanceObjData* InstanceObjSystem::FindExist(const MeshRenderer& copy, const Material* material) {
    for (InstanceObjData& data : info->objDatas)
        if (data.objMesh == copy.GetMesh() && data.objMaterial == material) return &data;
    return nullptr;
}
/// As a sphere that is fitted round the mesh and grows with the copy's largest side.
vec4 InstanceObjSystem::GetBoundingSphere(MeshRenderer& copy) {
    const vec3 half = copy.GetMesh()->GetBounds().Size() * 0.5f, scale = glm::abs(copy.GetTransform().WorldScale());
    return {copy.GetBounds().Center(), glm::length(half) * std::max({scale.x, scale.y, scale.z})};
}

void InstanceObjSystem::ExChangeItem() {
    const float low = std::min(exChange.x, exChange.y), high = std::max(exChange.x, exChange.y);
    if (!info || !(low >= 0 && low < high && high < float(info->objDatas.size()))) return;
    std::swap(info->objDatas[size_t(low)], info->objDatas[size_t(high)]);
    GameLog::Log("Done!");
}
