#include "ui/controls/tweens.h"

#include <limits>

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"

using engine::Ref;
using engine::Tween;
using engine::vec2;
using engine::vec3;

static engine::WorldTweens& TweensFor(const engine::Component& component) {
    return component.GetWorld().Get<engine::WorldTweens>();
}

void BaseTween::Start(Tween tween) {
    if (tweener) tweener.OnKill({}).Kill();
    tweener = tween;
    ++plays;
}

void BaseTween::BegainPlay() {
    if (!tweener) return;
    Ref<BaseTween> self = this;
    tweener.OnStart(onStart).OnComplete(onComplete).OnKill([self, play = plays] {
        if (!self) return;
        if (self->plays == play) self->tweener = {};
        self->onKill();
    });
    tweener.SetUpdate(_updateType).SetEase(_curve).SetDelay(_delay);
    tweener.SetSpeed(ignoreTimeScale ? 1 : GetWorld().clock.timeScale);
    loopType = _style == TweenPlayType::Yoyo          ? engine::LoopType::Yoyo
               : _style == TweenPlayType::Incremental ? engine::LoopType::Incremental
                                                      : engine::LoopType::Restart;
    if (_loop)
        tweener.SetLoops(-1, loopType);
    else if (_style == TweenPlayType::Yoyo)
        tweener.SetLoops(2, loopType);
    else
        tweener.SetLoops(1, loopType);
    if (!_loop && _style == TweenPlayType::Reset && !onComplete)
        tweener.OnComplete([self] {
            if (self) self->PauseTween();
        });
}

void BaseTween::PauseTween() {
    tweener.Pause();
    if (NeedReset()) ResetTween();
}
void BaseTween::PlayForwards() {
    Kill();
    BegainPlay();
    tweener.SetAutoKill(false);
}
void BaseTween::PlayBackwards() {
    if (!tweener) return;
    PauseTween();
    Ref<BaseTween> self = this;
    tweener.OnStepComplete([self, play = plays] {
        if (self) self->onComplete();
        if (self && self->plays == play) self->Kill();
    });
    tweener.PlayBackwards();
}
void BaseTween::Kill() {
    Tween old = std::exchange(tweener, {});
    old.Kill();
}
void BaseTween::WhenEnabled() {
    if (isEnablePlay) Play();
}
void BaseTween::WhenDisabled() {
    if (isDisableKill) Kill();
}

// --- one value each -------------------------------------------------------------------------------------------------

engine::Graphic* AlphaTween::Target() {
    if (!target) target = Owner().GetComponent<engine::Graphic>();
    return target.Get();
}
void AlphaTween::BegainPlay() {
    if (!Target()) return;
    Ref<engine::Graphic> graphic = target;
    Start(TweensFor(*this)
              .To<float>([graphic] { return graphic->Alpha(); }, [graphic](float alpha) { graphic->SetAlpha(alpha); },
                         to, _duration)
              .SetAlive([graphic] { return bool(graphic); }));
    BaseTween::BegainPlay();
}
void AlphaTween::ResetTween() {
    if (engine::Graphic* graphic = Target()) graphic->SetAlpha(from);
}

void CanvasGroupTween::FindGroup() {
    engine::SceneObject& object = target ? *target : Owner();
    group = object.GetOrAddComponent<engine::CanvasGroup>();
}
void CanvasGroupTween::BegainPlay() {
    FindGroup();
    Ref<engine::CanvasGroup> faded = group;
    Start(TweensFor(*this)
              .To<float>([faded] { return faded->Alpha(); }, [faded](float alpha) { faded->SetAlpha(alpha); }, to,
                         _duration)
              .SetAlive([faded] { return bool(faded); }));
    BaseTween::BegainPlay();
}
void CanvasGroupTween::ResetTween() {
    FindGroup();
    group->SetAlpha(from);
}

void PositionTween::BegainPlay() {
    Start(TweensFor(*this).MoveLocal(Place(), to, _duration));
    BaseTween::BegainPlay();
}
void RotationTween::BegainPlay() {
    Start(TweensFor(*this).TurnLocal(Place(), to, _duration, rotateMode));
    BaseTween::BegainPlay();
}
void ScaleTween::BegainPlay() {
    Start(TweensFor(*this).Scale(Place(), vec3(to), _duration));
    BaseTween::BegainPlay();
}

void ScaleTweenEx::BegainPlay() {
    if (!target) target = &Owner();
    Start(TweensFor(*this).Scale(target->Place(), to, _duration));
    BaseTween::BegainPlay();
}
void ScaleTweenEx::ResetTween() {
    if (!target) target = &Owner();
    target->Place().SetLocalScale(from);
}

void SizeDeltaTween::BegainPlay() {
    if (!target) target = Owner().Rectangle();
    if (!target) return;
    Start(TweensFor(*this).Resize(*target, to, _duration));
    BaseTween::BegainPlay();
}
void SizeDeltaTween::ResetTween() {
    if (!target) target = Owner().Rectangle();
    if (target) target->SetSizeDelta(from);
}

void ShakeTween::BegainPlay() {
    Start(TweensFor(*this).ShakeLocal(Place(), _duration, vec3(strengh), vibrota, 90, false, true));
    BaseTween::BegainPlay();
}

// --- moves ----------------------------------------------------------------------------------------------------------

void MoveTween::BegainPlay() {
    if (!moved) ResetPosition(), moved = true;
    movedPos = origin + _add;
    Start(TweensFor(*this).MoveLocal(Place(), movedPos, _duration));
    BaseTween::BegainPlay();
}
void MoveTween::ResetTween() {
    if (!moved) ResetPosition();
    Place().SetLocalPosition(origin);
}
void MoveTween::BackTween() {
    if (!moved) return;
    Start(TweensFor(*this).MoveLocal(Place(), origin, _duration));
    BaseTween::BegainPlay();
    moved = false;
}

void MovePosition::TakePlaces() {
    if (from && to) fromPos = from->Place().Position(), toPos = to->Place().Position();
}
void MovePosition::BegainPlay() {
    if (!target) return;
    TakePlaces();
    target->Place().SetPosition(fromPos);
    CallLater(0.1f, [this] { BeginMove(); });
}
void MovePosition::BeginMove() {
    if (!target) return;
    TakePlaces();
    Start(TweensFor(*this).Move(target->Place(), toPos, _duration));
    target->Place().SetPosition(fromPos);
    BaseTween::BegainPlay();
}

// --- groups ---------------------------------------------------------------------------------------------------------

std::vector<Ref<BaseTween>> TweenGroup::Members() {
    if (tweens.empty())
        for (BaseTween* tween : Owner().GetComponentsBelow<BaseTween>())
            if (tween->tweenGroupId == tweenGroupId) tweens.push_back(tween);
    return tweens;
}
void TweenGroup::Each(void (BaseTween::*call)()) {
    for (auto& member : Members())
        if (member) (member.Get()->*call)();
}

/// Gives the callback to the member with the least measure, the first of equal ones, and takes it from the others.
template <class F>
static TweenGroup::Callback GiveToOne(const std::vector<Ref<BaseTween>>& members,
                                      TweenGroup::Callback BaseTween::*field, const TweenGroup::Callback& callback,
                                      F&& measure) {
    BaseTween* chosen = nullptr;
    double least = 0;
    for (auto& member : members) {
        if (!member) continue;
        member.Get()->*field = nullptr;
        double now = measure(*member);
        if (!chosen || now < least) chosen = member.Get(), least = now;
    }
    if (!chosen) return nullptr;
    chosen->*field = callback;
    return callback;
}
void TweenGroup::SetOnStart(const Callback& callback) {
    onStart = GiveToOne(Members(), &BaseTween::onStart, callback,
                        [](const BaseTween& tween) { return double(tween._delay); });
}
void TweenGroup::SetOnComplete(const Callback& callback) {
    onComplete = GiveToOne(Members(), &BaseTween::onComplete, callback, [](const BaseTween& tween) {
        if (tween._loop) return -std::numeric_limits<double>::infinity();
        return -(double(tween._delay) + double(tween._duration) * (tween._style == TweenPlayType::Yoyo ? 2 : 1));
    });
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(TweenPlayType) {
    type.Value("Normal", TweenPlayType::Normal);
    type.Value("Yoyo", TweenPlayType::Yoyo);
    type.Value("Incremental", TweenPlayType::Incremental);
    type.Value("Reset", TweenPlayType::Reset);
}
DESCRIBE(BaseTween) {
    type.Base<engine::Component>();
    type.Summary("An animation of one value of a control.");
    type.Field<&BaseTween::_curve>("_curve");
    type.Field<&BaseTween::_loop>("_loop");
    type.Field<&BaseTween::_style>("_style");
    type.Field<&BaseTween::_duration>("_duration");
    type.Field<&BaseTween::_delay>("_delay");
    type.Field<&BaseTween::ignoreTimeScale>("ignoreTimeScale");
    type.Field<&BaseTween::_updateType>("_updateType");
    type.Field<&BaseTween::tweenGroupId>("tweenGroupId");
    type.Field<&BaseTween::isEnablePlay>("isEnablePlay");
    type.Field<&BaseTween::isDisableKill>("isDisableKill");
    type.Field<&BaseTween::ignoreAutoTween>("ignoreAutoTween");
    type.State<&BaseTween::onStart>("onStart");
    type.State<&BaseTween::onComplete>("onComplete");
    type.State<&BaseTween::onKill>("onKill");
    type.Method<&BaseTween::Play>("Play");
    type.Method<&BaseTween::PauseTween>("PauseTween");
    type.Method<&BaseTween::PlayForwards>("PlayForwards");
    type.Method<&BaseTween::PlayBackwards>("PlayBackwards");
    type.Method<&BaseTween::Kill>("Kill");
    type.Method<&BaseTween::ResetTween>("ResetTween");
}
DESCRIBE(AlphaTween) {
    type.Base<BaseTween>();
    type.Field<&AlphaTween::from>("from");
    type.Field<&AlphaTween::to>("to");
    type.Field<&AlphaTween::target>("target");
}
DESCRIBE(CanvasGroupTween) {
    type.Base<BaseTween>();
    type.Field<&CanvasGroupTween::from>("from");
    type.Field<&CanvasGroupTween::to>("to");
    type.Field<&CanvasGroupTween::target>("target");
    type.State<&CanvasGroupTween::group>("group");
}
DESCRIBE(PositionTween) {
    type.Base<BaseTween>();
    type.Field<&PositionTween::from>("from");
    type.Field<&PositionTween::to>("to");
    type.Method<&PositionTween::SetFromPos>("SetFromPos");
    type.Method<&PositionTween::SetToPos>("SetToPos");
}
DESCRIBE(RotationTween) {
    type.Base<BaseTween>();
    type.Field<&RotationTween::from>("from");
    type.Field<&RotationTween::to>("to");
    type.Field<&RotationTween::rotateMode>("rotateMode");
    type.Method<&RotationTween::SetFromPos>("SetFromPos");
    type.Method<&RotationTween::SetToPos>("SetToPos");
}
DESCRIBE(ScaleTween) {
    type.Base<BaseTween>();
    type.Field<&ScaleTween::from>("from");
    type.Field<&ScaleTween::to>("to");
}
DESCRIBE(ScaleTweenEx) {
    type.Base<BaseTween>();
    type.Field<&ScaleTweenEx::from>("from");
    type.Field<&ScaleTweenEx::to>("to");
    type.Field<&ScaleTweenEx::target>("target");
    type.Method<&ScaleTweenEx::SetFromPos>("SetFromPos");
    type.Method<&ScaleTweenEx::SetToPos>("SetToPos");
}
DESCRIBE(SizeDeltaTween) {
    type.Base<BaseTween>();
    type.Field<&SizeDeltaTween::from>("from");
    type.Field<&SizeDeltaTween::to>("to");
    type.Field<&SizeDeltaTween::target>("target");
    type.Method<&SizeDeltaTween::SetFromPos>("SetFromPos");
    type.Method<&SizeDeltaTween::SetToPos>("SetToPos");
}
DESCRIBE(ShakeTween) {
    type.Base<BaseTween>();
    type.Field<&ShakeTween::strengh>("strengh");
    type.Field<&ShakeTween::vibrota>("vibrota");
}
DESCRIBE(MoveTween) {
    type.Base<BaseTween>();
    type.Field<&MoveTween::_add>("_add");
    type.Method<&MoveTween::BackTween>("BackTween");
    type.Method<&MoveTween::ResetPosition>("ResetPosition");
}
DESCRIBE(MovePosition) {
    type.Base<BaseTween>();
    type.Field<&MovePosition::target>("target");
    type.Field<&MovePosition::from>("from");
    type.Field<&MovePosition::to>("to");
}
DESCRIBE(TweenGroup) {
    type.Base<engine::Component>();
    type.Summary("Plays the tweens below it that carry its id.");
    type.Field<&TweenGroup::tweenGroupId>("tweenGroupId");
    type.Field<&TweenGroup::tweens>("tweens");
    type.Property<&TweenGroup::OnStart, &TweenGroup::SetOnStart>("onStart");
    type.Property<&TweenGroup::OnComplete, &TweenGroup::SetOnComplete>("onComplete");
    type.Method<&TweenGroup::Play>("Play");
    type.Method<&TweenGroup::PlayForwards>("PlayForwards");
    type.Method<&TweenGroup::PlayBackwards>("PlayBackwards");
    type.Method<&TweenGroup::Kill>("Kill");
    type.Method<&TweenGroup::ResetTween>("ResetTween");
}
