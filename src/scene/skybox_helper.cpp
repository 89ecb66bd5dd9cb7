/*
 * Keeps three sky meshes round the main camera and changes their look, at once or by a blend over
 * time. Each material has two sets of texture and parameters: the first holds the current look,
 * the second the one that is blended in. Blends are routines in one task queue, so they follow
 * each other, and an immediate change empties that queue first. SkyboxRotate works apart from this
 * and only turns the object it is on.
 */
#include "scene/skybox_helper.h"

#include "engine/graphics/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using ZQ::FwGame::TaskQueuedScheduler;

void SkyboxHelper::WhenCreated() {
    instance = this;
}
// Fetched on first need, so a look can be set or a blend queued before WhenStarted has run.
engine::Ref<TaskQueuedScheduler> SkyboxHelper::Queue() {
    if (!queue) queue = Owner().GetOrAddComponent<TaskQueuedScheduler>();
    return queue;
}
void SkyboxHelper::WhenStarted() {
    Queue();
    // Only the first renderer found below has its bounds widened; without a mesh there is nothing
    // to do.
    auto* first = Owner().GetComponentBelow<engine::MeshRenderer>();
    engine::Mesh* mesh = first ? first->GetMesh() : nullptr;
    if (!mesh) return;
    engine::Bounds bounds = mesh->GetBounds();  // never culled: it is wherever one looks
    bounds.Add({0, 500, 0}), bounds.Add({0, -500, 0});
    mesh->SetBounds(bounds);
}
void SkyboxHelper::EachLateFrame(float) {
    // Without a main camera the sky stays where it was last put.
    if (engine::Camera* camera = engine::Camera::Main()) GetTransform().SetPosition(camera->GetTransform().Position());
}

bool SkyboxHelper::SetSkybox(engine::MeshRenderer* renderer, const SkyInfo& info, bool blend) {
    engine::Material* material = renderer ? renderer->OwnMaterial() : nullptr;
    if (!material) return false;
    material->EnableKeyword("_SKYBLEND_ON", blend);
    // A blend fills the second set and leaves the first alone, as that is the look it starts from.
    // Setting without a blend fills the first and lets go of the second texture.
    material->SetTexture(blend ? "_SkyTex2" : "_SkyTex", info.skyTex.Get());
    material->SetVector(blend ? "_SkyParams2" : "_SkyParams", info.skyParams);
    if (blend)
        material->SetFloat("_Blend", 0);
    else
        material->SetTexture("_SkyTex2", nullptr);
    return true;
}
bool SkyboxHelper::SetBlendAmount(engine::MeshRenderer* renderer, float amount) {
    engine::Material* material = renderer ? renderer->OwnMaterial() : nullptr;
    if (material) material->SetFloat("_Blend", amount);
    return material != nullptr;
}
void SkyboxHelper::SetAll(const SkyInfo infos[3], bool blend) {
    SetSkybox(staticSkybox.Get(), infos[0], blend);
    SetSkybox(farCloud.Get(), infos[1], blend);
    SetSkybox(nearCloud.Get(), infos[2], blend);
}
void SkyboxHelper::SetSkybox(const SkyInfo& staticInfo, const SkyInfo& farInfo, const SkyInfo& nearInfo) {
    // Comes first, or a blend still under way would write its own look over this one.
    Queue()->StopAllTask();
    const SkyInfo infos[]{staticInfo, farInfo, nearInfo};
    SetAll(infos, false);
}
void SkyboxHelper::BlendToSkybox(SkyInfo staticInfo, SkyInfo farInfo, SkyInfo nearInfo, float duration) {
    Queue()->PushAsyncAction(Blend(this, staticInfo, farInfo, nearInfo, duration));
}
// Takes the looks by value because the routine runs on long after BlendToSkybox has returned;
// references to its arguments would dangle.
engine::Routine SkyboxHelper::Blend(engine::Ref<SkyboxHelper> self, SkyInfo a, SkyInfo b, SkyInfo c, float duration) {
    if (!self) co_return;
    const SkyInfo infos[]{a, b, c};
    self->SetAll(infos, true);
    for (float amount = 0; amount < 1;) {
        // With a duration of 2 and frames of 0.5 seconds the amount goes 0.25, 0.5, 0.75, 1. A
        // duration of 0 or less goes straight to 1, which also avoids the division.
        amount = duration > 0 ? amount + engine::Clock::Current().delta / duration : 1;
        for (auto& layer : {self->staticSkybox, self->farCloud, self->nearCloud}) SetBlendAmount(layer.Get(), amount);
        co_await engine::NextFrame();
        // The helper may be destroyed during the wait, and the loop reads its layers again.
        if (!self) co_return;
    }
    // Moves the new look into the first set and turns the keyword off, so that the next blend
    // starts from it.
    self->SetAll(infos, false);
}

void SkyboxRotate::EachFrame(float seconds) {
    engine::vec3 angles = GetTransform().LocalEuler();
    angles.y += rotateSpeed * seconds;
    GetTransform().SetLocalEuler(angles);
}

DESCRIBE(SkyboxHelper::SkyInfo) {
    type.Name("SkyboxHelper.SkyInfo");
    type.Fields<&SkyboxHelper::SkyInfo::skyTex, &SkyboxHelper::SkyInfo::skyParams>();
}
DESCRIBE(SkyboxHelper) {
    type.Base<engine::Component>();
    type.Summary("The sky as three mesh layers round the camera.");
    type.Statics<&SkyboxHelper::instance>();
    type.Fields<&SkyboxHelper::staticSkybox, &SkyboxHelper::farCloud, &SkyboxHelper::nearCloud>();
    // The cast picks the member that takes three looks; the static function of the same name is
    // not described.
    type.Method<(void(SkyboxHelper::*)(const SkyboxHelper::SkyInfo&, const SkyboxHelper::SkyInfo&,
                                       const SkyboxHelper::SkyInfo&)) &
                SkyboxHelper::SetSkybox>("SetSkybox");
    type.Methods<&SkyboxHelper::BlendToSkybox>();
}
DESCRIBE(SkyboxRotate) {
    type.Base<engine::Component>();
    type.Summary("Turns a sky layer slowly.");
    type.Fields<&SkyboxRotate::rotateSpeed>();
}
