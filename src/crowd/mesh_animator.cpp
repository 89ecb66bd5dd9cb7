/*
 * Plays baked clips by telling the renderer which two frames of a sheet to blend. Play and
 * Crossfade only set the clip, the start time and the fade; UpdateTick turns the time into a
 * frame, shows it and moves the child objects that a clip exposes. On request insMesh builds the
 * pose in a real mesh. The questions about neighbours are answered from colliders, which
 * CrowdBodies::Meet refills in every second step. WhenCreated has to run first, since it collects
 * the clips' names and the sheet.
 */
#include "crowd/mesh_animator.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "core/game_log.h"
#include "crowd/messager.h"
#include "engine/base/random.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using namespace engine;

// --- clips ----------------------------------------------------------------------------------------------------------

bool MAnimator::loop(const std::string& name) {
    // Decided by parts of the name: "idle1" goes round, while "skill1" and "spawn" stop at their
    // last frame.
    for (const char* part : {"idle", "walk", "run", "right", "left"})
        if (name.find(part) != name.npos) return true;
    return false;
}
MAnimationData* MAnimator::currentAnimation() {
    if (animations.empty()) return nullptr;
    // The index is corrected in place, so one out of range, such as -1, becomes that of an
    // existing entry.
    currentAnimIndex = std::clamp(currentAnimIndex, 0, int32_t(animations.size()) - 1);
    return animations[size_t(currentAnimIndex)].Get();
}
float MAnimator::Progress() {
    MAnimationData* clip = currentAnimation();
    // Either 0 or 1, and 1 on a single frame: of 30 frames, number 28. Rests takes over at 29.
    return clip && currentFrame == clip->frameCount - 2 ? 1 : 0;
}
bool MAnimator::Rests() {
    MAnimationData* clip = currentAnimation();
    return clip && !fade_.on && !loop(clip->name) && currentFrame >= clip->frameCount - 1;
}

void MAnimator::Play(const std::string& name) {
    toPlayAnimationName = name;
    // With an unknown name the present clip goes on.
    if (int32_t* index = animIndexes.Find(name)) Play(*index);
}
void MAnimator::Play(int32_t index) {
    currentFrame = 0, currentAnimIndex = index;
    lastFrameTime = GetWorld().clock.time;
}
void MAnimator::Crossfade(const std::string& name, float seconds) {
    if (int32_t* index = animIndexes.Find(name)) Crossfade(*index, seconds);
}
void MAnimator::Crossfade(int32_t index, float seconds) {
    MAnimationData* before = currentAnimation();
    // Has to be noted before Play overwrites the clip and the frame. The fade is counted in ticks:
    // at 30 fps, 0.3 seconds make nine, however long each takes.
    fade_ = {.from = SheetFrame(currentAnimIndex, before ? currentFrame : 0),
             .needed = int32_t(float(fps) * seconds),
             .clip = before,
             .clipFrame = currentFrame,
             .on = true};
    Play(index);
}

void MAnimator::UpdateTick(double time) {
    MAnimationData* clip = initialized && speed != 0 ? currentAnimation() : nullptr;
    if (!clip) return;
    // The speed is in frames a second: half a second at 24 gives frame 12. Past the end the last
    // frame is held.
    currentFrame = std::clamp(int32_t((time - lastFrameTime) * double(speed)), 0, clip->frameCount - 1);
    if (fade_.on) {
        // Tested first, so a fade of no ticks never divides by zero.
        if (fade_.frame >= fade_.needed) {
            fade_.on = false;
            currentFrame = 0, lastFrameTime = time;  // it faded to the clip's beginning, which goes on from there
            return;
        }
        float between = float(fade_.frame) / float(fade_.needed);
        Show(fade_.from, SheetFrame(currentAnimIndex, 0), between);
        // Both lists must be of one length, as MoveExposed reads a matrix from each for every
        // path.
        if (!clip->exposed.empty() && fade_.clip && fade_.clip->exposed.size() == clip->exposed.size())
            MoveExposed(fade_.clip->Motions(fade_.clipFrame), clip->Motions(0), between);
        // Matches no frame, so the first tick after the fade moves the children again.
        exptsFrame_ = -1;
        ++fade_.frame;
        return;
    }
    int32_t frame = SheetFrame(currentAnimIndex, currentFrame);
    Show(frame, frame, 0);
    if (!clip->exposed.empty() && (clip != exptsOf_ || currentFrame != exptsFrame_))
        MoveExposed(clip->Motions(currentFrame), clip->Motions(currentFrame), 0);
    exptsFrame_ = currentFrame;
    if (currentFrame <= clip->frameCount - 2) return;
    // A loop starts over; another clip stays on its last frame and reports its end again in each
    // further tick.
    if (loop(clip->name)) currentFrame = 0, lastFrameTime = time;
    OnAnimationFinished(clip->name);
}

// --- what is seen ---------------------------------------------------------------------------------------------------

int32_t MAnimator::SheetFrame(int32_t clip, int32_t frame) const {
    // If a clip begins at 30 in the sheet, its frame 5 is 35. Without a sheet or such a clip it is
    // 0.
    return sheet_ && clip >= 0 && size_t(clip) < sheet_->first.size() ? sheet_->first[size_t(clip)] + frame : 0;
}
void MAnimator::Show(int32_t from, int32_t to, float between) {
    if (!meshFilter || !baseMesh) return;
    vec4 frame(float(from), float(to), between, float(baseMesh->data.positions.size()));
    if (frame == shown_) return;
    shown_ = frame;
    static const gpu::Name name{"_Frame"};
    meshFilter->Values().SetVector(name, frame);
}
void MAnimator::MoveExposed(const mat4* from, const mat4* to, float between) {
    MAnimationData* clip = currentAnimation();
    // Paths are looked up once per change of clip. A missing child keeps an empty place, so that
    // the others still match their matrices.
    if (std::exchange(exptsOf_, clip) != clip) {
        expts_.clear();
        for (const std::string& path : clip->exposed) {
            expts_.push_back(GetTransform().Find(path));
            if (!expts_.back())
                ZQ::Utility::GameLog::LogError(
                    Print("animation {} does not have child which relativepath is {}\n", Owner().name, path));
        }
    }
    for (size_t i = 0; i < expts_.size(); ++i) {
        if (!expts_[i]) continue;
        vec3 position, scale;
        quat rotation;
        Decompose(from[i] + (to[i] - from[i]) * between, position, rotation, scale);
        expts_[i]->SetLocal(position, rotation, scale);
    }
}
Mesh* MAnimator::insMesh() {
    MAnimationData* clip = currentAnimation();
    if (!baseMesh || !clip) return nullptr;
    if (!insMesh_) insMesh_ = Mesh::Make(baseMesh->name, baseMesh->data);
    if (clip->length != insMesh_->data.positions.size()) return insMesh_.Get();
    // During a fade the new clip waits at frame 0 and the old one at the frame where it was left;
    // after 3 of 9 ticks the vertices are a third of the way.
    const vec3* places = clip->Places(fade_.on ? 0 : currentFrame);
    const vec3* before = fade_.on && fade_.clip ? fade_.clip->Places(fade_.clipFrame) : places;
    float between = fade_.on && fade_.needed > 0 ? float(fade_.frame) / float(fade_.needed) : 1;
    for (size_t i = 0; i < clip->length; ++i)
        insMesh_->data.positions[i] = before[i] + (places[i] - before[i]) * between;
    insMesh_->Changed();
    return insMesh_.Get();
}

// --- life -----------------------------------------------------------------------------------------------------------

void MAnimator::WhenCreated() {
    if (auto* data = Owner().GetComponent<MAnimatorData>())
        default_animation = data->default_animation, animations = data->animations, baseMesh = data->baseMesh;
    shadow = Owner().Find("shadow");
    if (!meshFilter) meshFilter = Owner().GetComponent<MeshRenderer>();
    // Of clips with the same name the first wins. Empty entries are skipped but still counted,
    // since the same index is used for animations and the sheet.
    for (size_t i = 0; i < animations.size(); ++i)
        if (animations[i] && !animIndexes.Find(animations[i]->name)) animIndexes[animations[i]->name] = int32_t(i);
    if (baseMesh) sheet_ = &GetWorld().Get<VertexFrames>().For(*baseMesh, animations);
    // Comes after the names are in animIndexes, or Play wouldn't find the clip.
    if (default_animation) Play(default_animation->name);
}
void MAnimator::WhenEnabled() {
    if (meshFilter && baseMesh && sheet_) {
        meshFilter->SetMesh(baseMesh.Get());
        // The sheet goes into the shared material, while Show sets the frame through the
        // renderer's values.
        if (Material* material = meshFilter->SharedMaterial(); material && sheet_->texture) {
            material->SetTexture("_Frames", sheet_->texture.Get());
            material->SetVector("_FramesMin", vec4(sheet_->bounds.min, 0));
            material->SetVector("_FramesSize", vec4(sheet_->bounds.Size(), 0));
        }
        Show(SheetFrame(currentAnimIndex, currentFrame), SheetFrame(currentAnimIndex, currentFrame), 0);
    }
    // Time spent disabled doesn't count: the next tick takes the clip from its start.
    lastFrameTime = GetWorld().clock.time;
    initialized = true;
}
void MAnimator::WhenStarted() {
    if (animations.empty()) {
        ZQ::Utility::GameLog::LogError("No animations for MeshAnimator on object: " + Owner().name + ". Disabling.",
                                       Describe());
        return SetEnabled(false);
    }
    GetTransform().SetLocalScale(vec3(1));
}
void MAnimator::WhenDestroyed() {
    fade_.on = false;
    currentAnimIndex = -1;
    // This mesh was made by insMesh for this animator; baseMesh was handed in and is left alone.
    if (insMesh_) DestroyNow(insMesh_.Get());
    Messager::BroadcastMeshAnimator(40, gbid);
}

// --- neighbours -----------------------------------------------------------------------------------------------------

/// `cosine` of the widest angle between them.
static bool Within(vec3 forward, vec3 way, float cosine) {
    // Compares without dividing, so neither vector needs unit length: (0, 0, 1) and (1, 0, 1) give
    // 1 against 1.41 times the cosine, which passes from 45 degrees up. A target on the very same
    // spot counts as within.
    return glm::dot(forward, way) >= cosine * std::sqrt(glm::dot(forward, forward) * glm::dot(way, way));
}
static float Cosine(float degrees) {
    // Beyond 180 degrees a cosine rises again, and 200 would act like 160.
    return std::cos(glm::radians(std::clamp(degrees, 0.0f, 180.0f)));
}
bool MAnimator::inangle(vec3 self, vec3 forward, vec3 target, float angle) {
    return Within(forward, target - self, Cosine(angle));
}
/// A neighbour before it whose squared distance is `near`.
template <class Near>
bool MAnimator::Meets(float cosine, Near&& near) const {
    if (colliders.empty()) return false;
    const mat4& place = GetTransform().ToWorld();
    const vec3 self(place[3]), forward(place[2]);
    return std::ranges::any_of(colliders, [&](vec3 at) {
        const vec3 way = at - self;
        return near(glm::dot(way, way)) && Within(forward, way, cosine);
    });
}
bool MAnimator::isBlocked() const {
    return Meets(Cosine(blockAngle), [](float squared) { return squared <= 2 * 2; });
}
bool MAnimator::blockAway() const {
    return Meets(0.5f, [](float squared) { return squared < 1; });  // 60 degrees
}
vec3 MAnimator::stay_dir() {
    if (TheRandom().Int(0, 20) > 18) return vec3(0);
    bool onLeft = false, onRight = false;
    for (vec3 at : colliders) {
        vec3 seen = GetTransform().PointToLocal(at);
        // Only those ahead count; one exactly in the middle is on neither side.
        if (seen.z >= 0) (seen.x > 0 ? onRight : onLeft) |= seen.x != 0;
    }
    // With neighbours on one side only it goes to the other; otherwise chance decides. NOD_Stay
    // picks its clip by this field.
    right = onLeft != onRight ? onLeft : TheRandom().Int(0, 3) > 1;
    return GetTransform().Right() * (right ? 1.0f : -1.0f);
}

DESCRIBE(MAnimator) {
    type.Base<Component>();
    type.Summary("Plays a crowd monster's baked clips.");
    type.Fields<&MAnimator::speed, &MAnimator::tempSpeed, &MAnimator::blockAngle, &MAnimator::prey>();
}

GROWS(MAnimator::animations);
GROWS(MAnimator::colliders);
GROWS(MAnimator::expts_);
