/*
 * Turns the path of two points on a weapon into a textured band, and restarts trails cleanly when
 * their effect is enabled again. An XWeaponTrail only queues itself when it is enabled or
 * disabled; the manager works off both queues in EachFrame, where slots come and go. A slot is one
 * position shared by m_Renderers and m_Datas, so the two must grow and shrink together. The
 * parallel job then runs Prepare, which reads the transforms, one piece per slot, which shifts the
 * history and writes the mesh, and Finish, which draws and fades.
 */
#include "effects/controllers/weapon_trail.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "effects/parts.h"
#include "engine/base/log.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::Now;
using engine::vec3;

// --- the trail -------------------------------------------------------------------------------------------------------

void XWeaponTrail::WhenEnabled() {
    XWeaponTrailManager::instance()->Add(*this);
}
void XWeaponTrail::WhenDisabled() {
    // Asks hasInstance first, because instance() would build a new manager just to take the trail
    // out of it.
    if (XWeaponTrailManager::hasInstance()) XWeaponTrailManager::instance()->Remove(*this);
    index = -1;
}
void XWeaponTrail::StopSmoothly(float fadeTime, const std::string& colorName, float startAlpha) {
    // A trail that still waits for its slot has index -1, and the manager ignores the call.
    if (XWeaponTrailManager::hasInstance())
        XWeaponTrailManager::instance()->StopSmoothly(index, fadeTime, colorName, startAlpha);
}
void XWeaponTrail::SetOperatorMaterialAlpha(engine::Color color) {
    if (XWeaponTrailManager::hasInstance() && index >= 0) XWeaponTrailManager::instance()->SetColor(index, color);
}

// --- slots -----------------------------------------------------------------------------------------------------------

XWeaponTrailManager* XWeaponTrailManager::instance() {
    if (!m_Instance) {
        engine::SceneObject* object = engine::World::Current().NewObject("XWeaponTrailManager");
        object->KeepAcrossScenes();
        m_Instance = object->AddComponent<XWeaponTrailManager>();
    }
    return m_Instance.Get();
}
void XWeaponTrailManager::Add(XWeaponTrail& trail) {
    // Enabling twice before the next EachFrame must not yield two slots, since a trail can
    // remember only one index.
    if (std::find(m_XWeaponTrailToAdd.begin(), m_XWeaponTrailToAdd.end(), &trail) == m_XWeaponTrailToAdd.end())
        m_XWeaponTrailToAdd.push_back(&trail);
}
void XWeaponTrailManager::Remove(XWeaponTrail& trail) {
    // With a slot, the number is queued and the index cleared at once, so a slot cannot be queued
    // twice. Without one, the trail may still be waiting to be added and is simply dropped from
    // that queue.
    if (trail.index >= 0)
        m_XWeaponTrailToRemove.push_back(std::exchange(trail.index, -1));
    else
        std::erase(m_XWeaponTrailToAdd, &trail);
}
void XWeaponTrailManager::ApplyQueues() {
    for (auto& waiting : m_XWeaponTrailToAdd) {
        XWeaponTrail* trail = waiting.Get();
        // A trail that is gone or lacks a point gets no slot. The queue is cleared below, so it
        // has to be enabled again to get another chance.
        if (!trail || !trail->PointStart || !trail->PointEnd) continue;
        // New slots go to the back, so the numbers waiting in the removal queue still fit.
        trail->index = int(m_Renderers.size());
        // Fading and SetColor write to the material, so each slot owns a copy and the shared one
        // keeps its colours.
        engine::Material* material = trail->MyMaterial ? trail->MyMaterial->Copy() : nullptr;
        m_Renderers.push_back({.weaponTrail = trail, .material = material});
        XWeaponTrailData& data = m_Datas.emplace_back();
        // At needs two frames to interpolate between, and the array holds kMostFrames: a MaxFrame
        // of 50 becomes 30, and 1 becomes 2.
        data.maxFrame = std::clamp(trail->MaxFrame, 2, kMostFrames);
        data.granularity = std::clamp(trail->Granularity, 2, kMostSamples);
        data.base = trail->PointStart->Position(), data.tip = trail->PointEnd->Position();
        // Measured once: the band keeps this width even if the two points move apart later.
        data.halfTrailWidth = glm::distance(data.base, data.tip) * 0.5f;
        // The whole history starts at the blade's present place, so the band begins with no length
        // instead of reaching back to the origin.
        std::fill(std::begin(data.frames), std::end(data.frames),
                  FrameData{(data.base + data.tip) * 0.5f, data.tip - data.base, 0});
    }
    m_XWeaponTrailToAdd.clear();
    // Highest slot first, so that the last slot, which fills the gap, is never one that is still
    // to be removed. With slots 0 to 4 and 1 and 4 leaving, 4 goes first and 3 then moves to 1;
    // the other way round, the dead 4 would move to 1 and stay.
    std::sort(m_XWeaponTrailToRemove.begin(), m_XWeaponTrailToRemove.end(), std::greater());
    for (int slot : m_XWeaponTrailToRemove) RemoveSlot(size_t(slot));
    m_XWeaponTrailToRemove.clear();
}
/// The last one takes its place, and its history.
void XWeaponTrailManager::RemoveSlot(size_t slot) {
    if (slot >= m_Renderers.size()) return;
    engine::Destroy(m_Renderers[slot].material.Get());
    // The mesh is kept for the next trail, while the material copy belongs to this one alone.
    if (m_Renderers[slot].mesh) m_MeshPool.push_back(m_Renderers[slot].mesh);
    if (slot + 1 < m_Renderers.size()) {
        m_Renderers[slot] = std::move(m_Renderers.back());
        m_Datas[slot] = m_Datas.back();
        // The trail that moved must learn its new slot, or its later calls would reach another
        // trail.
        if (XWeaponTrail* moved = m_Renderers[slot].weaponTrail.Get(); moved && moved->index >= 0)
            moved->index = int(slot);
    }
    m_Renderers.pop_back();
    m_Datas.pop_back();
}
void XWeaponTrailManager::StopSmoothly(int slot, float fadeTime, const std::string& colorName, float startAlpha) {
    if (slot < 0 || size_t(slot) >= m_Renderers.size()) return;
    XWeaponTrainlRenderer& renderer = m_Renderers[size_t(slot)];
    // Without a fade time the trail is hidden at once; this also keeps Fade from dividing by 0.
    if (fadeTime <= 0) {
        if (renderer.weaponTrail) renderer.weaponTrail->Deactivate();
        return;
    }
    renderer.isFading = true, renderer.fadeElapsedime = 0;
    renderer.fadeTime = fadeTime, renderer.colorName = colorName, renderer.startFadingAlpha = startAlpha;
}
void XWeaponTrailManager::SetColor(int slot, engine::Color color) {
    if (slot < 0 || size_t(slot) >= m_Renderers.size()) return;
    XWeaponTrainlRenderer& renderer = m_Renderers[size_t(slot)];
    // The property name comes from StopSmoothly, so a colour set before that has no effect.
    if (renderer.material && !renderer.colorName.empty()) renderer.material->SetColor(renderer.colorName, color);
}
// Null for a slot out of range, and for a new one until Prepare has given it a mesh.
const engine::Mesh* XWeaponTrailManager::Ribbon(int slot) const {
    return slot >= 0 && size_t(slot) < m_Renderers.size() ? m_Renderers[size_t(slot)].mesh.Get() : nullptr;
}

// --- the ribbon ------------------------------------------------------------------------------------------------------

void XWeaponTrailManager::XWeaponTrailData::Advance() {
    // The newest stands there twice: it is also the point that the curve leaves towards.
    frames[0] = {(base + tip) * 0.5f, tip - base, 0};
    // From the back to the front, so that each frame is copied before it is overwritten; the
    // oldest drops out.
    for (int k = maxFrame - 1; k > 0; --k) frames[k] = frames[k - 1];
    // Distances count from the newest frame, so all of them change whenever one is added. Frames 0
    // and 1 are equal here, which leaves both at 0.
    for (int k = 1; k < maxFrame; ++k)
        frames[k].distance = frames[k - 1].distance + glm::distance(frames[k].position, frames[k - 1].position);
}
// Finds the stretch of history that holds the distance and runs a Catmull-Rom curve through its
// two ends and their neighbours. With frames at 0, 0, 2 and 5, a distance of 3 lies between the
// last two, at f = 1/3.
XWeaponTrailManager::FrameData XWeaponTrailManager::XWeaponTrailData::At(float distance) const {
    int next = 1;
    while (next < maxFrame - 1 && frames[next].distance < distance) ++next;
    const FrameData &a = frames[next - 1], &b = frames[next];
    // At either end of the history the outermost frame stands in for the missing neighbour.
    const FrameData &before = frames[std::max(next - 2, 0)], &after = frames[std::min(next + 1, maxFrame - 1)];
    // A blade at rest leaves frames at the same place; f is then 0 instead of a division by 0.
    float length = b.distance - a.distance, f = length > 1e-6f ? (distance - a.distance) / length : 0;
    f = std::clamp(f, 0.0f, 1.0f);
    float f2 = f * f, f3 = f2 * f;
    // The four weights add up to 1. At f = 0 only a counts, at f = 1 only b; half-way they are
    // 0.5625 for a and b and -0.0625 for each neighbour.
    float wa = 1.5f * f3 - 2.5f * f2 + 1, wb = -1.5f * f3 + 2 * f2 + 0.5f * f;
    float wBefore = -0.5f * f3 + f2 - 0.5f * f, wAfter = 0.5f * f3 - 0.5f * f2;
    return {a.position * wa + b.position * wb + before.position * wBefore + after.position * wAfter,
            a.normal * wa + b.normal * wb + before.normal * wBefore + after.normal * wAfter, distance};
}
void XWeaponTrailManager::XWeaponTrailData::Draw(engine::MeshData& mesh) const {
    float length = frames[maxFrame - 1].distance;
    for (int j = 0; j < granularity; ++j) {
        float u = float(j) / float(granularity);
        // fadeT shortens the stretch that is sampled, not the number of samples: at 0.5 all of
        // them crowd into the newer half of the history. The clamp catches a fadeT that has fallen
        // below 0.
        FrameData at = At(length * std::clamp(fadeT * u, 0.0f, 1.0f));
        // Blending changes the length of the normal, so it is normalized to keep the band equally
        // wide.
        vec3 half = engine::Normalized(at.normal) * halfTrailWidth;
        auto i = size_t(j) * 3;
        mesh.positions[i] = at.position + half, mesh.positions[i + 1] = at.position;
        mesh.positions[i + 2] = at.position - half;
        mesh.uv0[i] = {0, u}, mesh.uv0[i + 1] = {0.5f, u}, mesh.uv0[i + 2] = {1, u};
    }
}

/// Room for the samples, and two bands of triangles through them.
static void Shape(engine::MeshData& mesh, int samples, engine::Color color) {
    size_t vertices = size_t(samples) * 3;
    // Filled anew each time, so a change of MyColor shows in the next drawing.
    mesh.colours.assign(vertices, {color.r, color.g, color.b, color.a});
    // Triangles depend only on the number of samples, so a mesh of the right size, even a pooled
    // one, keeps them. 60 samples make 180 points and 59 * 12 = 708 indices.
    if (mesh.positions.size() == vertices) return;
    mesh.positions.assign(vertices, vec3(0));
    mesh.uv0.assign(vertices, engine::vec2(0));
    mesh.indices.clear();
    for (uint32_t i = 0; i + 1 < uint32_t(samples); ++i) {
        uint32_t a = i * 3, b = a + 3;
        for (uint32_t corner : {a, a + 1, b, b, a + 1, b + 1, a + 1, a + 2, b + 1, b + 1, a + 2, b + 2})
            mesh.indices.push_back(corner);
    }
    mesh.subMeshes = {{0, uint32_t(mesh.indices.size()), ""}};
}

void XWeaponTrailManager::WhenCreated() {
    // A piece touches only the data and mesh of its own slot, which lets the pieces run side by
    // side without locks.
    work_ = GetWorld().parallel.Add({.order = engine::ParallelStage::Trails,
                                     .prepare = [this] { return Prepare(); },
                                     .piece =
                                         [this](size_t i) {
                                             m_Datas[i].Advance();
                                             if (m_Renderers[i].mesh) m_Datas[i].Draw(m_Renderers[i].mesh->data);
                                         },
                                     .finish = [this] { Finish(); },
                                     .microseconds = 5});
}
void XWeaponTrailManager::EachFrame(float) {
    ApplyQueues();
}
/// The transforms are read here: while the workers are busy nothing else may move.
size_t XWeaponTrailManager::Prepare() {
    for (size_t i = 0; i < m_Renderers.size(); ++i) {
        XWeaponTrainlRenderer& renderer = m_Renderers[i];
        XWeaponTrail* trail = renderer.weaponTrail.Get();
        // Copied over because the workers read m_Datas; the value is the one that Fade left after
        // the previous drawing.
        m_Datas[i].fadeT = renderer.fadeT;
        // Without its points the trail keeps its last base and tip, and its history gathers there
        // as it moves on.
        if (!trail || !trail->PointStart || !trail->PointEnd) continue;
        m_Datas[i].base = trail->PointStart->Position(), m_Datas[i].tip = trail->PointEnd->Position();
        if (!renderer.mesh) {
            if (!m_MeshPool.empty()) {
                renderer.mesh = m_MeshPool.back();
                m_MeshPool.pop_back();
            } else {
                renderer.mesh = engine::Mesh::Make("weapon trail");
            }
        }
        // Must come before the pieces run, since Draw writes by index into arrays that have to be
        // large enough.
        Shape(renderer.mesh->data, m_Datas[i].granularity, trail->MyColor);
    }
    return m_Renderers.size();
}
void XWeaponTrailManager::Finish() {
    auto& rendering = GetWorld().Get<engine::Rendering>();
    for (XWeaponTrainlRenderer& renderer : m_Renderers) {
        if (!renderer.mesh || !renderer.weaponTrail) continue;
        renderer.mesh->Changed();
        // This may deactivate the trail, which only queues its slot for removal, so the loop's
        // vector stays as it is.
        Fade(renderer, GetWorld().clock.delta);
        // The points are already in world space, hence the identity matrix.
        rendering.DrawNow(*renderer.mesh, renderer.material.Get(), engine::mat4(1),
                          renderer.weaponTrail->Owner().Layer());
    }
}
void XWeaponTrailManager::Fade(XWeaponTrainlRenderer& renderer, float seconds) {
    if (!renderer.isFading) return;
    renderer.fadeElapsedime += seconds;
    // With a fadeTime of 0.5, 0.2 seconds in gives 1 - 0.4 = 0.6 of the length and of the starting
    // alpha.
    renderer.fadeT = 1 - renderer.fadeElapsedime / renderer.fadeTime;
    // Without a material or a property name the band only shrinks.
    if (renderer.material && !renderer.colorName.empty()) {
        engine::Color color = renderer.material->GetColor(renderer.colorName);
        color.a = renderer.startFadingAlpha * (renderer.fadeT < 0 ? 1 : renderer.fadeT);
        renderer.material->SetColor(renderer.colorName, color);
    }
    if (renderer.fadeT < 0) renderer.weaponTrail->Deactivate();
}
void XWeaponTrailManager::WhenEnded() {
    // The job comes off first, as its callbacks use this object and the meshes destroyed below.
    GetWorld().parallel.Remove(work_);
    for (auto& renderer : m_Renderers) engine::Destroy(renderer.material.Get()), engine::Destroy(renderer.mesh.Get());
    for (auto& mesh : m_MeshPool) engine::Destroy(mesh.Get());
}

// --- clean trails ----------------------------------------------------------------------------------------------------

void TrailRendererHelper::WhenCreated() {
    mTrail = Owner().GetComponent<engine::TrailRenderer>();
    if (mTrail)
        mTime = mTrail->time;
    else
        engine::Error("{}: its trail renderer is invalid: there is none on this object", Describe());
}
void TrailRendererHelper::WhenEnabled() {
    if (mTrail) StartRoutine(Restart());
}
engine::Routine TrailRendererHelper::Restart() {
    // A lifetime of 0 leaves no streak while the effect jumps to its new place; the old one
    // returns after 0.1 seconds.
    mTrail->time = 0;
    co_await engine::Seconds(0.1f);
    // The trail may have been destroyed during the wait.
    if (mTrail) mTrail->time = mTime;
}

void ResetTrailRendererPos::WhenCreated() {
    // Gathered once: trails added below it later are not handled.
    for (auto* trail : Owner().GetComponentsBelow<engine::TrailRenderer>(true)) trailRenderers.push_back(trail);
}
void ResetTrailRendererPos::ClearAll(bool mayDraw) {
    for (auto& trail : trailRenderers)
        if (trail) trail->Clear(), trail->emitting = mayDraw;
}
void ResetTrailRendererPos::WhenEnabled() {
    isEnable = false;
    curTime = Now(*this) + double(delay);
    // Without a delay the trails draw at once and EachFrame has nothing to do. With a delay of
    // 0.5, enabled at time 10, they stay silent until the first frame at 10.5 or later.
    ClearAll(delay <= 0);
}
void ResetTrailRendererPos::EachFrame(float) {
    if (isEnable || delay <= 0 || Now(*this) < curTime) return;
    // Once per enabling, or the trails would be cleared in every frame and never grow.
    isEnable = true;
    ClearAll(true);
}
void ResetTrailRendererPos::WhenDisabled() {
    for (auto& trail : trailRenderers)
        if (trail) trail->Clear();
}

void DiliezhanSkillCtrl::WhenCreated() {
    for (auto* trail : Owner().GetComponentsBelow<XWeaponTrail>()) xWeaponTrails.push_back(trail);
}
void DiliezhanSkillCtrl::WhenEnabled() {
    // Also brings back trails that hid themselves at the end of a fade.
    for (auto& trail : xWeaponTrails)
        if (trail) trail->Activate();
}
void DiliezhanSkillCtrl::WhenDisabled() {
    // Deactivating gives up the slot with its history, so the next activation starts a fresh band.
    for (auto& trail : xWeaponTrails)
        if (trail) trail->Deactivate(), trail->ResetInit();
}

// --- descriptions ----------------------------------------------------------------------------------------------------

static void StopSmoothlyFromScript(XWeaponTrail& trail, float fadeTime, std::optional<std::string> colorName,
                                   std::optional<float> startAlpha) {
    // Scripts may leave out the last two arguments; the band then shrinks without touching a
    // colour.
    trail.StopSmoothly(fadeTime, colorName.value_or(""), startAlpha.value_or(0));
}
DESCRIBE(XWeaponTrail) {
    using T = XWeaponTrail;
    type.Base<engine::Component>();
    type.Summary("The ribbon that a blade sweeps.");
    // MaxFrame, Granularity and MyMaterial are read when the trail gets its slot, so later changes
    // wait for the next enabling; the two points and MyColor are read for each drawing.
    type.Fields<&T::CheckDistance, &T::UseWith2D, &T::SortingLayerName, &T::SortingOrder, &T::PointStart, &T::PointEnd,
                &T::MaxFrame, &T::Granularity, &T::MyColor, &T::MyMaterial>();
    type.Methods<&T::Activate, &T::Deactivate, &T::SetOperatorMaterialAlpha>();
    type.Method<&StopSmoothlyFromScript>("StopSmoothly");
}
DESCRIBE(XWeaponTrailManager) {
    type.Base<engine::Component>();
}
DESCRIBE(TrailRendererHelper) {
    type.Base<engine::Component>();
}
DESCRIBE(ResetTrailRendererPos) {
    type.Base<engine::Component>();
    type.Fields<&ResetTrailRendererPos::delay>();
}
DESCRIBE(DiliezhanSkillCtrl) {
    type.Base<engine::Component>();
}

GROWS(XWeaponTrailManager::m_XWeaponTrailToAdd);
GROWS(XWeaponTrailManager::m_XWeaponTrailToRemove);
GROWS(XWeaponTrailManager::m_Renderers);
GROWS(XWeaponTrailManager::m_Datas);
GROWS(XWeaponTrailManager::m_MeshPool);
GROWS(ResetTrailRendererPos::trailRenderers);
GROWS(DiliezhanSkillCtrl::xWeaponTrails);
