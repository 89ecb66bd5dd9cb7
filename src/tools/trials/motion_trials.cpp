#include "tools/trials/motion_trials.h"

#include "engine/base/log.h"
#include "engine/script/describe.h"

void AnimationSpeedTest::WhenCreated() {
    for (auto* animation : Owner().GetComponentsBelow<engine::ClipPlayer>(true)) {
        animations.emplace_back(animation);
        if (animation->clip)
            animation->SetSpeed(speed, animation->clip->name);
        else
            engine::Error("Object {} has an anmation but no clip", animation->Owner().name);
    }
    for (auto& config : animationConfigs)
        if (config.anim && config.anim->clip) config.anim->SetSpeed(config.speed, config.anim->clip->name);
}

void RotationTest::WhenCreated() {
    rt = Owner().GetOrAddComponent<RotationTween>();
    rt->_curve = engine::Ease::Linear;
    rt->_loop = true, rt->_style = TweenPlayType::Normal, rt->_duration = 5;
    rt->ignoreAutoTween = true;
    rt->_updateType = engine::UpdateTiming::Fixed;
    rt->from = GetTransform().LocalEuler();
    rt->to = isEquip ? engine::vec3(0, 0, 360) : engine::vec3(0, 360, 0);
    rt->rotateMode = engine::RotateMode::LocalAxisAdd;
}
void RotationTest::WhenStarted() {
    if (rt) rt->Play();
}

DESCRIBE(AnimationSpeedTest::AnimationConfig) {
    using T = AnimationSpeedTest::AnimationConfig;
    type.Fields<&T::anim, &T::speed>();
}
DESCRIBE(AnimationSpeedTest) {
    type.Base<engine::Component>();
    type.Fields<&AnimationSpeedTest::speed, &AnimationSpeedTest::animationConfigs>();
}
DESCRIBE(RotationTest) {
    type.Base<engine::Component>();
    type.Fields<&RotationTest::isEquip>();
}
