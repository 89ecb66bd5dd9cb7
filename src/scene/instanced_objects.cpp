#include "scene/instanced_objects.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/graphics/culling.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::mat4;
using engine::vec3;
using engine::vec4;

void InstanceObjInfo::Complete() {
    for (auto& source : std::exchange(groups, {})) {
        if (!source.mesh || !source.material) {
            engine::Warn("{} has a group without a mesh or a material", Describe());
            continue;
        }
        InstanceObjData data;
        data.objMesh = source.mesh, data.objMaterial = source.material;
        engine::Bounds box = source.mesh->GetBounds();
        float radius = glm::length(box.Size()) / 2;
        for (size_t i = 0; i + 5 <= source.places.size(); i += 5) {
            const float* at = &source.places[i];
            engine::quat turn = engine::FromEuler({0, at[3], 0});
            mat4 place = engine::Placement({at[0], at[1], at[2]}, turn, vec3(at[4]));
            data.objMatrix.push_back(place);
            const float side = source.lightmapSide;
            data.objLightmapUV.push_back(side > 0 ? vec4(0, 0, at[0] / side, at[2] / side) : vec4(1, 1, 0, 0));
            data.objWind.push_back(std::sin(at[0] * 0.1f));
            data.objWorldBounds.push_back(vec4(vec3(place * vec4(box.Center(), 1)), radius * std::abs(at[4])));
        }
        data.objCount = int(data.objMatrix.size());
        objDatas.push_back(std::move(data));
    }
}

void InstanceObjSystem::WhenStarted() {
    initOpaque = opaque, initCutout = cutout;
    if (!info) return;
    info->Complete();
    groups_ = std::vector<Group>(info->objDatas.size());
    for (size_t a = 0; a < groups_.size(); ++a) {
        const InstanceObjData& data = groups_[a].data = info->objDatas[a];
        size_t count = std::min(data.objMatrix.size(), data.objWorldBounds.size());
        for (size_t i = 0; i < count; ++i) {
            vec4 place = data.objWorldBounds[i];
            place.w *= 1.1f;
            spheres_.push_back({place, int(a), int(i)});
        }
        groups_[a].copies.reserve(count), groups_[a].matrixs.reserve(count);
    }
    cullingResults.assign(spheres_.size(), 0);
    if (!deleteOnPlayList.empty() && Owner().Active()) StartRoutine(DeleteItem());
}
engine::Routine InstanceObjSystem::DeleteItem() {
    co_await engine::NextFrame();
    co_await engine::NextFrame();
    while (!deleteOnPlayList.empty()) {
        if (deleteOnPlayList.back()) engine::Destroy(deleteOnPlayList.back().Get());
        deleteOnPlayList.pop_back();
        co_await engine::NextFrame();
    }
}

void InstanceObjSystem::SetCulling() {
    engine::Camera* main = engine::Camera::Main();
    engine::SceneObject* child = main ? main->Owner().Find("CullingCamera") : nullptr;
    culling = child ? child->GetComponent<engine::Camera>() : nullptr;
    if (!culling) return void(culling = main);  // all that it sees, then
    culling->GetTransform().Translate({0, 0, shadowCameraZOffset});
    culling->orthographic = mainCullingOrthographic;
    culling->orthographicSize = 6;
    culling->fieldOfView = 25;
}

void InstanceObjSystem::Cull() {
    // Seen is what either camera sees: the culling camera's narrow view alone would cut off things at the rim.
    engine::Camera* main = engine::Camera::Main();
    engine::Frustum views[2]{engine::Frustum(main->Projection() * main->View())};
    int count = 1;
    if (culling && culling.Get() != main) views[count++] = engine::Frustum(culling->Projection() * culling->View());
    vec3 eye = main->GetTransform().Position();
    float reach = smallest > 0 ? 1 / (smallest * smallest) : 3e38f;
    for (size_t i = 0; i < spheres_.size(); ++i) {
        const Sphere& sphere = spheres_[i];
        vec3 middle(sphere.place), way = middle - eye;
        bool seen =
            glm::dot(way, way) < sphere.place.w * sphere.place.w * reach &&
            (views[0].Intersects(middle, sphere.place.w) || (count > 1 && views[1].Intersects(middle, sphere.place.w)));
        if (seen == bool(cullingResults[i])) continue;
        cullingResults[i] = seen;
        Group& group = groups_[size_t(sphere.group)];
        group.changed = true;
        if (seen)
            group.copies.push_back(sphere.copy);
        else
            std::erase(group.copies, sphere.copy);
    }
}

void InstanceObjSystem::Look() {
    Cull();
    for (size_t i = 0; i < groups_.size(); ++i) {
        Group& group = groups_[i];
        if (!std::exchange(group.changed, false)) continue;
        group.sent = false;
        group.matrixs.clear();
        for (int copy : group.copies) group.matrixs.push_back(group.data.objMatrix[size_t(copy)]);
    }
}
void InstanceObjSystem::EachFrame(float) {
    if (!engine::Camera::Main() || spheres_.empty()) return;
    if (!culling) SetCulling();
    Look();
    auto& lightmaps = engine::RenderSettings::Current().lightmaps;
    auto& baked = lightmapColor || lightmaps.empty() ? lightmapColor : lightmaps[0].color;  // another one by night
    if (baked_ != baked)
        for (Group& group : groups_) group.sent = false;
    baked_ = baked;
    initOpaque = opaque, initCutout = cutout;
    for (size_t i = 0; i < groups_.size(); ++i)
        if (!groups_[i].copies.empty()) Draw(int(i), groups_[i]);
}
void InstanceObjSystem::Draw(int index, Group& group) {
    const InstanceObjData& data = group.data;
    engine::Material* material = ChangeMaterial(index);
    if (!data.objMesh || !material) return;
    if (!std::exchange(group.sent, true)) {
        group.block.Clear();
        if (baked_) group.block.SetTexture("_Lightmap", baked_.Get());
        auto send = [&](const char* name, auto& list, const auto& all, auto missing) {
            if (!material->HasProperty(name)) return;
            list.clear();
            for (int copy : group.copies) list.push_back(size_t(copy) < all.size() ? all[size_t(copy)] : missing);
            if constexpr (std::is_same_v<decltype(missing), float>)
                group.block.values.SetFloats(name, list);
            else
                group.block.values.SetVectors(name, list);
        };
        send("_LightmapUV", group.lightmapUVs, data.objLightmapUV, vec4(1, 1, 0, 0));
        send("_WindOffset", group.winds, data.objWind, 0.0f);
    }
    GetWorld().Get<engine::Rendering>().DrawInstanced(*data.objMesh, 0, material, group.matrixs, &group.block);
}

bool InstanceObjSystem::IsNoShadow(int group) const {
    return std::ranges::find(noShadowGroupIndex, group) != noShadowGroupIndex.end();
}
engine::Material* InstanceObjSystem::ChangeMaterial(int index) {
    Group& group = groups_[size_t(index)];
    engine::Ref<engine::Material>& made = group.material;
    if (made || !group.data.objMaterial) return made.Get();
    made = group.data.objMaterial->Copy();
    made->name += "_INSTANCE";
    made->instancing = true;
    made->EnableKeyword("COARSE_LIGHT");  // they are small
    if (!engine::RenderSettings::Current().lightmaps.empty()) made->EnableKeyword("LIGHTMAP_ON");
    bool holes = made->keywords.Has("ALPHA_TEST_ON");
    made->SetRenderQueue(holes ? initCutout++ : index == FirstRenderIndex ? 1999 : initOpaque++);
    if (IsNoShadow(index)) made->SetTag("RenderType", "NoShadow");
    return made.Get();
}
int InstanceObjSystem::VisibleCount() const {
    return int(std::ranges::count(cullingResults, 1));
}
void InstanceObjSystem::WhenEnded() {
    for (auto& group : groups_)
        if (group.material) engine::DestroyNow(group.material.Get());
}

void LightmapInfoBuilder::ReBuildLightmapData() {
    for (auto& one : lightDataInfo) {
        if (!one.render) continue;
        one.render->lightmapIndex = one.lightmapIndex;
        one.render->lightmapScaleOffset = one.lightmapScaleOffset;
    }
}

/// Files write sixteen numbers for each copy, column by column.
static std::vector<float> GetCopyPlaces(const InstanceObjData& data) {
    std::vector<float> numbers;
    for (const mat4& place : data.objMatrix) numbers.insert(numbers.end(), &place[0][0], &place[0][0] + 16);
    return numbers;
}
static void SetCopyPlaces(InstanceObjData& data, const std::vector<float>& numbers) {
    data.objMatrix.resize(numbers.size() / 16);
    for (size_t i = 0; i < data.objMatrix.size(); ++i) std::copy_n(&numbers[i * 16], 16, &data.objMatrix[i][0][0]);
}
DESCRIBE(InstanceObjData) {
    type.Fields<&InstanceObjData::objCount, &InstanceObjData::objMesh, &InstanceObjData::objMaterial,
                &InstanceObjData::objLightmapUV, &InstanceObjData::objWind, &InstanceObjData::objWorldBounds>();
    type.SavedProperty<&GetCopyPlaces, &SetCopyPlaces>("objMatrix");
}
DESCRIBE(InstanceObjInfo::Places) {
    type.Name("InstanceObjInfo.Places");
    type.Fields<&InstanceObjInfo::Places::mesh, &InstanceObjInfo::Places::material, &InstanceObjInfo::Places::places,
                &InstanceObjInfo::Places::lightmapSide>();
}
DESCRIBE(InstanceObjInfo) {
    type.Base<engine::Asset>();
    type.Summary("Copies of things that are drawn as instances.");
    type.Fields<&InstanceObjInfo::objDatas, &InstanceObjInfo::groups>();
}
DESCRIBE(InstanceObjSystem) {
    type.Base<engine::Component>();
    type.Summary("Draws the copies of an InstanceObjInfo, one draw a group.");
    type.Fields<&InstanceObjSystem::info, &InstanceObjSystem::mainCullingOrthographic,
                &InstanceObjSystem::shadowCameraZOffset, &InstanceObjSystem::smallest,
                &InstanceObjSystem::noShadowGroupIndex, &InstanceObjSystem::FirstRenderIndex,
                &InstanceObjSystem::opaque, &InstanceObjSystem::cutout, &InstanceObjSystem::deleteOnPlayList,
                &InstanceObjSystem::lightmapColor, &InstanceObjSystem::lightmapDir, &InstanceObjSystem::shader,
                &InstanceObjSystem::root, &InstanceObjSystem::addition, &InstanceObjSystem::exChange>();
    type.Methods<&InstanceObjSystem::SaveAllInstancObjs, &InstanceObjSystem::ExChangeItem>();
    type.Properties<&InstanceObjSystem::VisibleCount>();
}
DESCRIBE(LightmapInfoBuilder) {
    type.Base<engine::Component>();
    type.Fields<&LightmapInfoBuilder::lightDataInfo>();
    type.Methods<&LightmapInfoBuilder::ReBuildLightmapData>();
}

GROWS(InstanceObjSystem::noShadowGroupIndex);
GROWS(InstanceObjSystem::groups_);
GROWS(InstanceObjSystem::spheres_);
GROWS(InstanceObjSystem::cullingResults);
GROWS(LightmapInfoBuilder::lightDataInfo);
