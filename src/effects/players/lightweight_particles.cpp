/*
 * Plays the look of one mesh and the place of an object along curves, and turns a stretched
 * billboard to the camera. Both players count seconds in timeDuration and turn them into
 * timePercent, the part of the life at which curves are read; at 1 they stop or, when looping,
 * begin again. Their inited flag lets the delay pass only once per enabling. The particle system
 * gathers each frame's values in one property block and then hands it to the renderer.
 */
#include "effects/players/lightweight_particles.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/graphics/camera.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::Color;
using engine::TheRandom;
using engine::vec3;
using engine::vec4;

// --- looks -----------------------------------------------------------------------------------------------------------

void LightweightParticleSystem::Start() {
    TheRandom().Seed(uint64_t(GetWorld().clock.frame));  // equal ones that begin together look alike
    // EachFrame calls Start again for each loop, so the offsets are redrawn every time; the index
    // runs over main, noise and mask texture, as in Show.
    for (int i = 0; i < 3; ++i) offsetsU[i] = TheRandom().Float(0, uvRandomOffsetsU[i]);
    for (int i = 0; i < 3; ++i) offsetsV[i] = TheRandom().Float(0, uvRandomOffsetsV[i]);
    timeDuration = timePercent = timeInterval = 0;
    // Only the first start after enabling waits. playing is still false here, so EachFrame does
    // nothing until PlayDelay.
    if (delay > 0 && !inited) {
        if (meshRenderer) meshRenderer->SetEnabled(false);
        CallLater(delay, [this] { PlayDelay(); });
    } else {
        playing = true;
    }
    inited = true;
}

/// The keys around a moment, and how far it is between them.
template <class Node>
static std::pair<size_t, float> Find(const std::vector<Node>& nodes, float t) {
    // Needs at least one key, in rising order of percent. With keys at 0, 0.5 and 1, t = 0.75
    // stops at k = 2 and gives key 1 and part 0.5, or part 0 if key 1 doesn't lerp. Before the
    // first key the clamp gives that key; from the last one on, the loop runs out.
    for (size_t k = 1; k < nodes.size(); ++k) {
        if (t >= nodes[k].percent) continue;
        float from = nodes[k - 1].percent, length = nodes[k].percent - from;
        float part = length > 0 ? std::clamp((t - from) / length, 0.0f, 1.0f) : 0;
        return {k - 1, nodes[k - 1].lerp ? part : 0};
    }
    return {nodes.size() - 1, 0.0f};
}
static vec4 Vector(Color c) {
    return {c.r, c.g, c.b, c.a};
}
static vec4 ColorAt(const std::vector<ColorNode>& colors, const std::vector<AlphaNode>& alphas, float t) {
    // White if there are no color keys. Alpha keys replace the color's own alpha only from two on;
    // a single one is ignored.
    vec4 color(1);
    if (!colors.empty()) {
        auto [k, part] = Find(colors, t);
        color = Vector(colors[k].color);
        // A part above 0 comes only from inside the loop of Find, so key k + 1 exists.
        if (part > 0) color += (Vector(colors[k + 1].color) - color) * part;
    }
    if (alphas.size() >= 2) {
        auto [k, part] = Find(alphas, t);
        color.a = alphas[k].alpha;
        if (part > 0) color.a += (alphas[k + 1].alpha - color.a) * part;
    }
    return color;
}

void LightweightParticleSystem::Show() {
    float t = timePercent;
    lwPropertyBlock.Clear();
    if (useFresnel_Exp) lwPropertyBlock.SetFloat("_Exp", Fresnel_Exp.Evaluate(t) + initExp);
    if (useDissolve) lwPropertyBlock.SetFloat("_DissolveInt", Dissolve.Evaluate(t) + initDissolve);
    auto scroll = [&](bool use, const char* name, vec4 init, const Curve& x, const Curve& y, int which) {
        if (!use) return;
        // init is a copy, so the setting stays as it is. Tiling in x and y is kept, the offset in
        // z and w is shifted: 0 with a curve value of 0.5 and a drawn 0.2 gives 0.7.
        init.z += x.Evaluate(t) + offsetsU[which], init.w += y.Evaluate(t) + offsetsV[which];
        lwPropertyBlock.SetVector(name, init);
    };
    scroll(useMainTex_Offset, "_MainTex_ST", initMainTex_Offset, MainTex_Offset_X, MainTex_Offset_Y, 0);
    scroll(useNoiseTex_Offset, "_NoiseTex_ST", initNoiseTex_Offset, NoiseTex_Offset_X, NoiseTex_Offset_Y, 1);
    scroll(useMaskTex_Offset, "_MaskTex_ST", initMaskTex_Offset, MaskTex_Offset_X, MaskTex_Offset_Y, 2);
    if (!useTintColorNode) return;
    // Tint and fresnel take the whole animated color, the added color only its alpha: 0.5 halves
    // all four of its channels.
    vec4 color = ColorAt(TintColorNodes, TintAlphaNodes, t);
    auto set = [&](const char* name, vec4 value) {
        lwPropertyBlock.SetColor(name, {value.x, value.y, value.z, value.w});
    };
    set("_TintColor", color * Vector(initTintColor));
    set("_AddTexColor", Vector(initAddColor) * color.a);
    set("_FresnelColor", color * Vector(initFresnelColor));
}
void LightweightParticleSystem::EachFrame(float seconds) {
    engine::MeshRenderer* renderer = meshRenderer.Get();
    if (!playing || !renderer) return;
    if (timePercent >= 1) {
        // During the interval the renderer stays on with its last values.
        if (looping && interval > 0 && timeInterval < interval) {
            timeInterval += seconds;
            return;
        }
        playing = false;
        if (looping)
            Start();
        else
            renderer->SetEnabled(false);
        return;
    }
    renderer->SetEnabled(true);
    Show();
    // Must follow Show, which clears the block. The scale goes into x, y and z, the roll in
    // radians into w: 90 degrees become about 1.57.
    lwPropertyBlock.SetVector("_BillboardData",
                              vec4(GetTransform().WorldScale(), GetTransform().LocalEuler().z * engine::pi / 180));
    renderer->SetValues(&lwPropertyBlock);
    renderer->sortingOrder = sortingOrder;
    // Time moves on after drawing, so the first frame shows t = 0. With a life of 2 and steps of
    // 0.5, frames show 0, 0.25, 0.5 and 0.75, and the next one ends it. A life of 0 shows a single
    // frame.
    timeDuration += seconds;
    timePercent = lifeTime > 0 ? timeDuration / lifeTime : 1;
}
void LightweightParticleSystem::WhenDisabled() {
    if (meshRenderer) meshRenderer->SetEnabled(false);
    // With inited cleared, the next enabling waits for the delay again; a PlayDelay still pending
    // is cancelled, so it can't start a disabled player.
    playing = inited = false;
    CancelCalls();
}

// --- places ----------------------------------------------------------------------------------------------------------

void LightweightTRS::WhenEnabled() {
    GetTransform().SetLocalPosition(initPos);
    GetTransform().SetLocalEuler(initEuler);
    timeDuration = timePercent = 0;
    // EachFixedStep also calls this method to loop; inited is true by then, so the delay is
    // skipped.
    playing = !(delay > 0 && !inited);
    if (!playing) CallLater(delay, [this] { PlayLater(); });
    inited = true;
}
void LightweightTRS::EachFixedStep(float seconds) {
    if (!playing) return;
    if (timePercent >= 1) {
        playing = false;
        if (looping) WhenEnabled();
        return;
    }
    float t = timePercent;
    auto at = [t](const Curve& x, const Curve& y, const Curve& z) {
        return vec3(x.Evaluate(t), y.Evaluate(t), z.Evaluate(t));
    };
    if (useTranslate) GetTransform().SetLocalPosition(initPos + at(Translate_X, Translate_Y, Translate_Z));
    // Multiplied, not added: a curve value of 1 keeps initScale, and as that is 0 by default, it
    // must be set when useScale is on.
    if (useScale) GetTransform().SetLocalScale(initScale * at(Scale_X, Scale_Y, Scale_Z));
    // Curves count full turns: 0.25 adds 90 degrees.
    if (useRotate) GetTransform().SetLocalEuler(initEuler + 360.0f * at(Rotate_X, Rotate_Y, Rotate_Z));
    timeDuration += seconds;
    timePercent = lifeTime > 0 ? timeDuration / lifeTime : 1;
}
void LightweightTRS::WhenDisabled() {
    inited = false;
    CancelCalls();
}

void LightweightStrechedBillboard::EachFrame(float) {
    engine::Camera* camera = engine::Camera::Main();
    if (!camera || !parent) return;
    vec3 axis = parent->Forward();
    vec3 view = engine::Normalized(camera->GetTransform().Position() - GetTransform().Position());
    float along = glm::dot(axis, view);
    // Seen almost along the axis, way shrinks to nearly nothing and gives no direction, so the
    // last rotation stays.
    if (std::abs(along) >= 0.9999f) return;
    vec3 part = axis * along, way = view - part;
    // way is the view without its part along the axis, so the object turns around the axis only.
    // Swapping the factors undoes the sign of part: for along = 0.5 and -0.5 alike, up is 0.5 *
    // cross(axis, way), and the picture doesn't flip as the camera passes from one side to the
    // other.
    GetTransform().SetRotation(engine::LookRotation(way, along > 0 ? glm::cross(part, way) : glm::cross(way, part)));
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(ColorNode) {
    type.Fields<&ColorNode::color, &ColorNode::percent, &ColorNode::lerp>();
}
DESCRIBE(AlphaNode) {
    type.Fields<&AlphaNode::alpha, &AlphaNode::percent, &AlphaNode::lerp>();
}
DESCRIBE(LightweightParticleSystem) {
    using T = LightweightParticleSystem;
    type.Base<engine::Component>();
    type.Summary("One mesh whose look runs along curves.");
    // Settings only; the running times are not listed, as Start sets them to 0.
    type.Fields<&T::lifeTime, &T::interval, &T::delay, &T::meshRenderer, &T::sortingOrder, &T::looping,
                &T::useFresnel_Exp, &T::initExp, &T::Fresnel_Exp, &T::useDissolve, &T::initDissolve, &T::Dissolve,
                &T::useMainTex_Offset, &T::initMainTex_Offset, &T::MainTex_Offset_X, &T::MainTex_Offset_Y,
                &T::useNoiseTex_Offset, &T::initNoiseTex_Offset, &T::NoiseTex_Offset_X, &T::NoiseTex_Offset_Y,
                &T::useMaskTex_Offset, &T::initMaskTex_Offset, &T::MaskTex_Offset_X, &T::MaskTex_Offset_Y,
                &T::uvRandomOffsetsU, &T::uvRandomOffsetsV, &T::useTintColorNode, &T::initTintColor, &T::initAddColor,
                &T::initFresnelColor, &T::TintColorNodes, &T::TintAlphaNodes>();
    type.Methods<&T::PlayDelay>();
}
DESCRIBE(LightweightTRS) {
    using T = LightweightTRS;
    type.Base<engine::Component>();
    type.Fields<&T::lifeTime, &T::delay, &T::looping, &T::useTranslate, &T::initPos, &T::Translate_X, &T::Translate_Y,
                &T::Translate_Z, &T::useScale, &T::initScale, &T::Scale_X, &T::Scale_Y, &T::Scale_Z, &T::useRotate,
                &T::initEuler, &T::Rotate_X, &T::Rotate_Y, &T::Rotate_Z>();
    type.Methods<&T::PlayLater>();
}
DESCRIBE(LightweightStrechedBillboard) {
    type.Base<engine::Component>();
    type.Fields<&LightweightStrechedBillboard::parent>();
}

GROWS(LightweightParticleSystem::TintColorNodes);
GROWS(LightweightParticleSystem::TintAlphaNodes);
