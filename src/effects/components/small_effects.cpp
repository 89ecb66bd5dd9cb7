/*
 * Sets playback speeds, watches an animator for the end of a skill, and scatters copies of a
 * template around an object. The speed components keep lists of what they found below their object
 * and write one speed to all of it. The watcher and the copier are small state machines: flags
 * step forward in EachFrame and are reset by disabling or enabling, so each does its work once per
 * activation.
 */
#include "effects/components/small_effects.h"

#include <algorithm>
#include <cmath>

#include "camera/shake_helper.h"
#include "core/game_log.h"
#include "engine/base/random.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::TheRandom;
using engine::vec3;

template <class T>
static std::vector<engine::Ref<T>> AllBelow(const engine::SceneObject& object) {
    // Keeps references instead of plain pointers because the lists outlive this call, and their
    // users test each entry before touching it.
    auto found = object.GetComponentsBelow<T>();
    return {found.begin(), found.end()};
}

// --- speeds ----------------------------------------------------------------------------------------------------------

void EffectSpeedCtrl::WhenCreated() {
    animations = AllBelow<engine::ClipPlayer>(Owner());
    animators = AllBelow<engine::Animator>(Owner());
    particleSystems = AllBelow<engine::ParticleSystem>(Owner());
}
// A speed changed while the component is enabled takes effect only at the next enabling. Parts
// added after creation aren't in the lists.
void EffectSpeedCtrl::WhenEnabled() {
    for (auto& player : animations)
        if (player) player->SetSpeed(speed);
    for (auto& animator : animators)
        if (animator) animator->speed = speed;
    for (auto& system : particleSystems)
        if (system) system->playbackSpeed = speed;
}
void EffectVariableSpeed::SetSpeed(float speed) {
    // Setting the same speed again costs nothing, not even the first search. The search therefore
    // waits for the first call that really changes the speed.
    if (std::abs(speed - _speed) < 1e-6f) return;
    _speed = speed;
    // exchange returns the old flag and sets it in one go, so the tree is searched once and later
    // calls reuse the lists.
    if (!std::exchange(found_, true)) {
        particles = AllBelow<engine::ParticleSystem>(Owner());
        animators = AllBelow<engine::Animator>(Owner());
    }
    for (auto& system : particles)
        if (system) system->playbackSpeed = speed;
    for (auto& animator : animators)
        if (animator) animator->speed = speed;
}

// --- watchers --------------------------------------------------------------------------------------------------------

vec3 EffectHitDamage::GetPos() const {
    return GetTransform().Position();
}

void AnimatorObserver::WhenCreated() {
    animator = Owner().GetComponent<engine::Animator>();
}
void AnimatorObserver::EachFrame(float) {
    if (!animator || isStartedCameraAnimation) return;
    bool idle = animator->State(0).name == "idle";
    // The animator may well be idle before the skill begins, so idle counts as its end only after
    // another state has been seen. For the states idle, attack, idle the camera animation starts
    // at the third.
    if (!isTestAnimationDoneReady) {
        isTestAnimationDoneReady = !idle;
        return;
    }
    if (!idle) return;
    ZQ::Utility::GameLog::Log("skill animation over");
    // Set even when there is no ShakeHelper, so the end is handled once and not tried again in
    // each frame.
    isStartedCameraAnimation = true;
    if (ShakeHelper::instance) ShakeHelper::instance->PlayTargetAnim();
}
void AnimatorObserver::WhenDisabled() {
    // Clearing both flags lets the next enabling watch a whole skill again.
    isTestAnimationDoneReady = isStartedCameraAnimation = false;
    if (ShakeHelper::instance) ShakeHelper::instance->StopTargetAnim();
}

// --- copies ----------------------------------------------------------------------------------------------------------

void CircleCreate::WhenEnabled() {
    haveCreated = false;
    time = 0;
}
// Removes all children of this object, not just those made by Create, so a template kept below it
// would go too. Walking backwards keeps the index valid if destroying shortens the list.
void CircleCreate::DestroyCopies() {
    auto& children = Owner().Children();
    for (size_t i = children.size(); i-- > 0;) engine::Destroy(children[i]);
}
void CircleCreate::EachFrame(float seconds) {
    time += seconds;
    // Tested before the delay, so copies appear only if some frame falls after delayTime and not
    // after lifeTime. With 1 and 3 they come in the first frame past 1 s and go in the first past
    // 3 s.
    if (time > lifeTime) return DestroyCopies();
    if (haveCreated || time <= delayTime) return;
    // Marked before the loop, so a missing template or a num of 0 also counts as done. The cap of
    // 1000 limits what a single frame has to create.
    haveCreated = true;
    for (int i = 0; template_ && i < std::min(num, 1000); ++i) Create();
}
void CircleCreate::Create() {
    // r and a are the sine and cosine of one angle, as their squares add up to 1, and the random
    // signs spread the quarter circle over all four quarters. With r = 0.6, a = 0.8 and a distance
    // of 5 a copy may land at (3, 0, -4), exactly 5 away. The angles aren't even: r below 0.5
    // covers only the 30 degrees next to the z axis.
    float r = TheRandom().Float(), a = std::sqrt(1 - r * r);
    float distance = minRadius + TheRandom().Float(0, maxRadius - minRadius);
    auto side = [] { return TheRandom().Int(0, 2) ? 1.0f : -1.0f; };
    engine::SceneObject* copy = engine::Instantiate(*template_);
    // The parent comes first because the position below is measured from it.
    copy->SetParent(&Owner());
    auto& place = copy->GetTransform();
    float x = side() * r * distance, z = side() * a * distance;
    place.SetLocalPosition({x, 0, z});
    copy->SetActive(true);
    if (randomScale) place.SetLocalScale(vec3(TheRandom().Float(minScale, maxScale)));
    vec3 turn = place.LocalEuler();
    auto any = [] { return float(TheRandom().Int(0, 360)); };
    if (randomRatoteX) place.SetLocalEuler({any(), turn.y, turn.z});
    if (randomRatoteY) place.SetLocalEuler({turn.x, any(), turn.z});
    if (randomRatoteZ) place.SetLocalEuler({turn.x, turn.y, any()});
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(EffectSpeedCtrl) {
    type.Base<engine::Component>();
    // A plain field: writing it doesn't reach the players by itself, unlike the property of
    // EffectVariableSpeed.
    type.Fields<&EffectSpeedCtrl::speed>();
}
DESCRIBE(EffectVariableSpeed) {
    type.Base<engine::Component>();
    // Goes through SetSpeed so that a write is passed on to the particle systems and animators at
    // once.
    type.Property<&EffectVariableSpeed::Speed, &EffectVariableSpeed::SetSpeed>("speed");
    type.Methods<&EffectVariableSpeed::SetSpeed>();
}
DESCRIBE(EffectHitDamage) {
    type.Base<engine::Component>();
    type.Methods<&EffectHitDamage::GetPos>();
}
DESCRIBE(EffectLuaBase) {
    using T = EffectLuaBase;
    type.Base<engine::Component>();
    type.States<&T::onEnableCallBack, &T::onDisableCallBack, &T::onUpdateCallBack, &T::onDestoryCallBack>();
}
DESCRIBE(AnimatorObserver) {
    type.Base<engine::Component>();
}
DESCRIBE(CircleCreate) {
    using T = CircleCreate;
    type.Base<engine::Component>();
    // Named by hand because template is a C++ keyword and the member needs its underscore.
    type.Field<&T::template_>("template");
    type.Fields<&T::delayTime, &T::lifeTime, &T::num, &T::minRadius, &T::maxRadius, &T::randomRatoteX,
                &T::randomRatoteY, &T::randomRatoteZ, &T::randomScale, &T::minScale, &T::maxScale>();
}
DESCRIBE(EffCfgInfo) {
    type.Base<engine::Component>();
    type.Fields<&EffCfgInfo::effs, &EffCfgInfo::isUiEff>();
}
DESCRIBE(AnimationPath) {
    type.Base<engine::Component>();
}
DESCRIBE(SpriteView) {
    type.Base<engine::Component>();
    type.Fields<&SpriteView::sprite, &SpriteView::_sprite, &SpriteView::param>();
}

GROWS(EffectSpeedCtrl::animations);
GROWS(EffectSpeedCtrl::animators);
GROWS(EffectSpeedCtrl::particleSystems);
GROWS(EffectVariableSpeed::particles);
GROWS(EffectVariableSpeed::animators);
GROWS(EffCfgInfo::effs);
