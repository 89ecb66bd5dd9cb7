/*
 * Blends a scene's lights, ambient colours and fog as the main player enters and leaves volumes.
 * The volumes of a world work through one Shared record: the first to start stores the scene's own
 * values there, and each adds itself to its list. In a frame, the first volume to be called finds
 * the one that holds the player, picks the target values and moves the live settings a step
 * towards them. The player's place comes from a global shader vector, so that must be set for the
 * right volume to be found.
 */
#include "scene/volume_scene_data.h"

#include <algorithm>
#include <glm/common.hpp>

#include "engine/graphics/graphics.h"
#include "engine/graphics/render_settings.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::Color;

// Got from the world by type, so all its volumes see the same one. It keeps plain pointers to
// volumes, which is why each must take itself out when destroyed.
struct VolumeSceneData::Shared {
    explicit Shared(engine::World&) {}
    VariableSceneData globalData, toData;            // of the scene; of where the player is
    std::vector<VolumeSceneData*> volumeSceneDatas;  // in order of starting
    engine::Ref<VolumeSceneData> lastVolume;
    float total = 0, now = 0;  // seconds of the change under way
    int64_t refreshed = -1;    // frame
    bool inited = false;
    engine::Ref<GlobalSceneData> globalSceneData;

    void Init(VolumeSceneData& first);
    void Refresh(float seconds);
    void Blend(float seconds);
};

// Takes a snapshot of the live values as the target for outside of all volumes. The lights are
// those that the first volume names.
void VolumeSceneData::Shared::Init(VolumeSceneData& first) {
    globalSceneData = GlobalSceneData::Instance;
    auto& render = engine::RenderSettings::Current();
    // Starts from the defaults, so what has no source below keeps them: without a GlobalSceneData
    // the fog runs from 15 to 30.
    VariableSceneData& data = globalData = {};
    if (first.sceneLight)
        data.sceneLightColor = first.sceneLight->color, data.sceneLightIntensity = first.sceneLight->intensity;
    if (first.charactorLight)
        data.charactorLightColor = first.charactorLight->color,
        data.charactorLightIntensity = first.charactorLight->intensity;
    data.sceneAmbientSky = render.ambientSky, data.sceneAmbientEquater = render.ambientEquator;
    data.sceneAmbientGround = render.ambientGround;
    if (const GlobalSceneData* scene = globalSceneData.Get()) {
        data.charactorAmbientSky = scene->sky, data.charactorAmbientEquater = scene->middle;
        data.charactorAmbientGround = scene->ground;
        data.fogStart = scene->fogStart, data.fogEnd = scene->fogEnd, data.fogPow = scene->fogPow;
        data.fogColor = scene->fogColor;
        data.heightFogStart = scene->heightStart, data.heightFogEnd = scene->heightEnd;
        data.heightFogRoot = scene->rootHeight, data.heightFogColor = scene->heightFogColor;
    }
    // With total at 0 no blend runs until the player's volume changes.
    total = now = 0;
    lastVolume = nullptr;
    inited = true;
}

void VolumeSceneData::WhenStarted() {
    Shared& shared = GetWorld().Get<Shared>();
    if (!shared.inited) shared.Init(*this);
    auto* box = Owner().GetComponent<engine::BoxCollider>();
    // The scale is read here, before it is set to 1 below, as it is the only source of the box's
    // size.
    size_ = GetTransform().LocalScale();
    if (box) {
        // The collider only supplies the centre and takes on the size; Contains does the test
        // itself. Without one the centre stays at the object's origin.
        box->SetEnabled(false);
        box->SetSize(size_);
        center_ = box->Center();
    }
    // From here on the object's own scale no longer stretches center_ when Contains brings it into
    // the world.
    GetTransform().SetLocalScale(engine::vec3(1));
    shared.volumeSceneDatas.push_back(this);
}
void VolumeSceneData::WhenDestroyed() {
    Shared& shared = GetWorld().Get<Shared>();
    // Refresh goes through this list without checking the pointers, so a destroyed volume must not
    // stay in it.
    std::erase(shared.volumeSceneDatas, this);
    shared.inited = false;  // the next one to start takes the values of its own scene
}
bool VolumeSceneData::Contains(engine::vec3 point) const {
    // Only the middle goes through the transform. The box stays along the world's axes however the
    // object is turned; a size of 4 reaches 2 to each side.
    engine::vec3 middle = GetTransform().PointToWorld(center_), half = size_ * 0.5f;
    return engine::Bounds{middle - half, middle + half}.Contains(point);
}
void VolumeSceneData::EachFrame(float seconds) {
    // The first one of a frame does it for all.
    Shared& shared = GetWorld().Get<Shared>();
    // The exchange stores this frame's number and gives back the former one, so the second volume
    // called in a frame finds them equal and does nothing.
    if (std::exchange(shared.refreshed, GetWorld().clock.frame) != GetWorld().clock.frame) shared.Refresh(seconds);
}

void VolumeSceneData::Shared::Refresh(float seconds) {
    engine::vec4 player = engine::Graphics::Current().globals.GetVector("_MainPlayerPosition");
    VolumeSceneData* inside = nullptr;
    // The list is in order of starting, so where volumes overlap the earliest wins.
    for (VolumeSceneData* volume : volumeSceneDatas)
        if (!inside && volume->Contains(engine::vec3(player))) inside = volume;
    toData = inside ? inside->curVariableSceneData : globalData;
    if (lastVolume != inside) {
        // Going in takes the time of the volume entered, also straight from another one; going out
        // takes that of the volume left. From a volume of 5 seconds into one of 2, and then
        // outside, both changes last 2.
        total = inside ? inside->transitionTime : lastVolume ? lastVolume->transitionTime : 0;
        now = 0;
        lastVolume = inside;
    }
    // A total above 0 also keeps Blend from dividing by zero.
    if (total > 0 && now < total) Blend(seconds);
}

/// Each frame goes on from where the last one came to: quick at first, exactly there at the end.
void VolumeSceneData::Shared::Blend(float seconds) {
    // The share is of what is still left, not of the whole way. From 0 to 100 in one second, with
    // frames of 0.25, t is 0.25, 0.5, 0.75 and 1, and the value 25, 62.5, 90.6 and 100. As it
    // begins from the live value, a change of volume halfway causes no jump.
    float t = std::clamp((now + seconds) / total, 0.0f, 1.0f);
    auto move = [t](float& value, float to) { value += (to - value) * t; };
    auto blend = [&](Color& color, const Color& to) {
        move(color.r, to.r), move(color.g, to.g), move(color.b, to.b), move(color.a, to.a);
    };
    // The first volume's lights stand for those of all volumes; a light that isn't there is passed
    // over.
    if (engine::Light* light = volumeSceneDatas[0]->sceneLight.Get())
        blend(light->color, toData.sceneLightColor), move(light->intensity, toData.sceneLightIntensity);
    if (engine::Light* light = volumeSceneDatas[0]->charactorLight.Get())
        blend(light->color, toData.charactorLightColor), move(light->intensity, toData.charactorLightIntensity);
    auto& render = engine::RenderSettings::Current();
    blend(render.ambientSky, toData.sceneAmbientSky), blend(render.ambientEquator, toData.sceneAmbientEquater);
    blend(render.ambientGround, toData.sceneAmbientGround);
    if (GlobalSceneData* scene = globalSceneData.Get()) {
        blend(scene->sky, toData.charactorAmbientSky), blend(scene->middle, toData.charactorAmbientEquater);
        blend(scene->ground, toData.charactorAmbientGround);
        move(scene->fogStart, toData.fogStart), move(scene->fogEnd, toData.fogEnd);
        move(scene->fogPow, toData.fogPow), blend(scene->fogColor, toData.fogColor);
        move(scene->heightStart, toData.heightFogStart), move(scene->heightEnd, toData.heightFogEnd);
        move(scene->rootHeight, toData.heightFogRoot), blend(scene->heightFogColor, toData.heightFogColor);
    }
    now += seconds;
}

using Data = VariableSceneData;
/// Files write the values on the component itself, under the record's names.
template <auto member>
static auto GetValue(const VolumeSceneData& volume) {
    return volume.curVariableSceneData.*member;
}
template <auto member, class T>
static void SetValue(VolumeSceneData& volume, const T& value) {
    volume.curVariableSceneData.*member = value;
}
// Makes one saved property for each member, named like it. The type of the member, without
// reference or const, becomes the T of its setter.
template <auto... members>
static void DescribeValues(engine::Describer<VolumeSceneData>& type) {
    (type.SavedProperty<&GetValue<members>,
                        &SetValue<members, std::remove_cvref_t<decltype(std::declval<Data>().*members)>>>(
         std::string(engine::MemberName<members>())),
     ...);
}
DESCRIBE(VolumeSceneData) {
    type.Base<engine::Component>();
    type.Summary("A box with its own light and fog.");
    type.Fields<&VolumeSceneData::sceneLight, &VolumeSceneData::charactorLight, &VolumeSceneData::transitionTime>();
    // A new value in VariableSceneData has to be added here to be saved, in Init to have a scene
    // value, and in Blend to take effect.
    DescribeValues<&Data::sceneLightColor, &Data::sceneLightIntensity, &Data::charactorLightColor,
                   &Data::charactorLightIntensity, &Data::sceneAmbientSky, &Data::sceneAmbientEquater,
                   &Data::sceneAmbientGround, &Data::charactorAmbientSky, &Data::charactorAmbientEquater,
                   &Data::charactorAmbientGround, &Data::fogStart, &Data::fogEnd, &Data::fogPow, &Data::fogColor,
                   &Data::heightFogStart, &Data::heightFogEnd, &Data::heightFogRoot, &Data::heightFogColor>(type);
}
