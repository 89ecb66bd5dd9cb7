/*
 * Runs animations of single values of a control. Each kind's BegainPlay builds a tween towards its
 * goal, hands it to Start, which replaces the running one, and then calls BaseTween::BegainPlay to
 * set callbacks, easing, delay and loops; that order is needed because the base works on the
 * stored tween. The counter plays_ lets late callbacks tell whether their tween is still the
 * current one. TweenGroup passes calls on to its members and gives a group callback to just one of
 * them.
 */
#include "ui/controls/tweens.h"

#include <limits>

#include "engine/scene/walked_collections.h"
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
    // The old tween loses its OnKill first, so replacing it isn't reported as a kill and can't
    // disturb the new one.
    if (tweener) tweener.OnKill({}).Kill();
    tweener = tween;
    // From here on, callbacks that carry an earlier number know that they are out of date.
    ++plays_;
}

void BaseTween::BegainPlay() {
    if (!tweener) return;
    Ref<BaseTween> self = this;
    // The component may be gone when the tween is killed, so the callback holds a reference and
    // tests it. It empties tweener only if no later play has begun: play 3 must not drop the tween
    // of play 4. onKill is told in both cases.
    tweener.OnStart(onStart).OnComplete(onComplete).OnKill([self, play = plays_] {
        if (!self) return;
        if (self->plays_ == play) self->tweener = {};
        self->onKill();
    });
    tweener.SetUpdate(_updateType).SetEase(_curve).SetDelay(_delay);
    // The time scale is read once, when the play begins.
    tweener.SetSpeed(ignoreTimeScale ? 1 : GetWorld().clock.timeScale);
    // Normal and Reset both repeat from the beginning.
    loopType = _style == TweenPlayType::Yoyo          ? engine::LoopType::Yoyo
               : _style == TweenPlayType::Incremental ? engine::LoopType::Incremental
                                                      : engine::LoopType::Restart;
    // A looping tween has no end (-1). A single Yoyo needs two rounds, there and back, and so
    // lasts twice its duration.
    if (_loop)
        tweener.SetLoops(-1, loopType);
    else if (_style == TweenPlayType::Yoyo)
        tweener.SetLoops(2, loopType);
    else
        tweener.SetLoops(1, loopType);
    // Reset acts on its own only if nobody listens for the end; a given onComplete is left in
    // place and the tween isn't paused here.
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
    // Without this the finished tween would be killed, and PlayBackwards would find nothing to
    // turn round.
    tweener.SetAutoKill(false);
}
// Needs a tween that is still held, as PlayForwards leaves it; otherwise nothing happens and
// onComplete isn't told.
void BaseTween::PlayBackwards() {
    if (!tweener) return;
    PauseTween();
    Ref<BaseTween> self = this;
    // The way back ends with its first step: onComplete is told, then the tween is killed. If
    // onComplete began a new play, the number differs and the new tween is spared.
    tweener.OnStepComplete([self, play = plays_] {
        if (self) self->onComplete();
        if (self && self->plays_ == play) self->Kill();
    });
    tweener.PlayBackwards();
}
void BaseTween::Kill() {
    // Emptied before the kill, so an onKill that starts a new play doesn't have its tween thrown
    // away here.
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
    // Looked up on the own object at first use and then kept; a target set beforehand wins.
    if (!target) target = Owner().GetComponent<engine::Graphic>();
    return target.Get();
}
void AlphaTween::BegainPlay() {
    if (!Target()) return;
    // The functions hold the graphic and not this component. SetAlive lets the tween notice that
    // the graphic is gone, since the functions use it untested.
    Ref<engine::Graphic> graphic = target;
    // The tween reads the present alpha as it goes towards `to`; here `from` is applied by
    // ResetTween alone.
    Start(TweensFor(*this)
              .To<float>([graphic] { return graphic->Alpha(); }, [graphic](float alpha) { graphic->SetAlpha(alpha); },
                         to, _duration)
              .SetAlive([graphic] { return bool(graphic); }));
    BaseTween::BegainPlay();
}
void AlphaTween::ResetTween() {
    if (engine::Graphic* graphic = Target()) graphic->SetAlpha(from);
}

// Asked again for each play and reset, so a changed target is followed. The group is added where
// it is missing, which is why the callers don't test it.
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
    Start(TweensFor(*this).MoveLocal(GetTransform(), to, _duration));
    BaseTween::BegainPlay();
}
void RotationTween::BegainPlay() {
    Start(TweensFor(*this).TurnLocal(GetTransform(), to, _duration, rotateMode));
    BaseTween::BegainPlay();
}
void ScaleTween::BegainPlay() {
    Start(TweensFor(*this).Scale(GetTransform(), vec3(to), _duration));
    BaseTween::BegainPlay();
}

// Without a target it scales its own object, and keeps that as the target from then on.
void ScaleTweenEx::BegainPlay() {
    if (!target) target = &Owner();
    Start(TweensFor(*this).Scale(target->GetTransform(), to, _duration));
    BaseTween::BegainPlay();
}
void ScaleTweenEx::ResetTween() {
    if (!target) target = &Owner();
    target->GetTransform().SetLocalScale(from);
}

void SizeDeltaTween::BegainPlay() {
    if (!target) target = Owner().Rectangle();
    // Returns before Start, so a tween that is already running isn't replaced.
    if (!target) return;
    Start(TweensFor(*this).Resize(*target, to, _duration));
    BaseTween::BegainPlay();
}
void SizeDeltaTween::ResetTween() {
    if (!target) target = Owner().Rectangle();
    if (target) target->SetSizeDelta(from);
}

void ShakeTween::BegainPlay() {
    Start(TweensFor(*this).ShakeLocal(GetTransform(), _duration, vec3(strengh), vibrota, 90, false, true));
    BaseTween::BegainPlay();
}

// --- moves ----------------------------------------------------------------------------------------------------------

void MoveTween::BegainPlay() {
    // `moved` keeps the origin fixed from the first play until BackTween. With an origin at x 100
    // and _add 50, a second play aims at 150 again and not at 200.
    if (!moved) ResetPosition(), moved = true;
    movedPos = origin + _add;
    Start(TweensFor(*this).MoveLocal(GetTransform(), movedPos, _duration));
    BaseTween::BegainPlay();
}
void MoveTween::ResetTween() {
    if (!moved) ResetPosition();
    GetTransform().SetLocalPosition(origin);
}
// Goes back to the origin, and only after a move. Clearing `moved` makes the next play call
// ResetPosition again.
void MoveTween::BackTween() {
    if (!moved) return;
    Start(TweensFor(*this).MoveLocal(GetTransform(), origin, _duration));
    BaseTween::BegainPlay();
    moved = false;
}

void MovePosition::TakePlaces() {
    // Both ends are needed; otherwise the places stored before remain in use.
    if (from && to) fromPos = from->GetTransform().Position(), toPos = to->GetTransform().Position();
}
void MovePosition::BegainPlay() {
    if (!target) return;
    TakePlaces();
    target->GetTransform().SetPosition(fromPos);
    // The target waits at the start for 0.1 before BeginMove builds the tween; _delay comes on top
    // of that. BeginMove reads the places again, as both ends may have moved in the meantime.
    CallLater(0.1f, [this] { BeginMove(); });
}
void MovePosition::BeginMove() {
    if (!target) return;
    TakePlaces();
    Start(TweensFor(*this).Move(target->GetTransform(), toPos, _duration));
    target->GetTransform().SetPosition(fromPos);
    BaseTween::BegainPlay();
}

// --- groups ---------------------------------------------------------------------------------------------------------

std::vector<Ref<BaseTween>> TweenGroup::Members() {
    // Searched for only while the list is empty, then kept, so a tween added below later isn't
    // found once there are members. The caller gets a copy, which stays whole if a callback
    // changes the list.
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
        // Taken from each member, so the callback runs for one of them and not once for each.
        member.Get()->*field = nullptr;
        double now = measure(*member);
        // A strict comparison keeps the first of equal members: delays of 0.5, 0.2 and 0.2 choose
        // the second.
        if (!chosen || now < least) chosen = member.Get(), least = now;
    }
    // With no members nothing is stored, and the caller's own callback becomes empty too.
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
        // The end time is negated, so the least measure belongs to the member that ends last, and
        // a looping one comes before all that end. A delay of 0.5 with duration 1 gives -1.5; a
        // Yoyo without delay and with duration 1 gives -2 and is chosen.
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
    type.Fields<&BaseTween::_curve, &BaseTween::_loop, &BaseTween::_style, &BaseTween::_duration, &BaseTween::_delay,
                &BaseTween::ignoreTimeScale, &BaseTween::_updateType, &BaseTween::tweenGroupId,
                &BaseTween::isEnablePlay, &BaseTween::isDisableKill, &BaseTween::ignoreAutoTween>();
    type.States<&BaseTween::onStart, &BaseTween::onComplete, &BaseTween::onKill>();
    type.Methods<&BaseTween::Play, &BaseTween::PauseTween, &BaseTween::PlayForwards, &BaseTween::PlayBackwards,
                 &BaseTween::Kill, &BaseTween::ResetTween>();
}
DESCRIBE(AlphaTween) {
    type.Base<BaseTween>();
    type.Fields<&AlphaTween::from, &AlphaTween::to, &AlphaTween::target>();
}
DESCRIBE(CanvasGroupTween) {
    type.Base<BaseTween>();
    type.Fields<&CanvasGroupTween::from, &CanvasGroupTween::to, &CanvasGroupTween::target>();
    type.States<&CanvasGroupTween::group>();
}
DESCRIBE(PositionTween) {
    type.Base<BaseTween>();
    type.Fields<&PositionTween::from, &PositionTween::to>();
    type.Methods<&PositionTween::SetFromPos, &PositionTween::SetToPos>();
}
DESCRIBE(RotationTween) {
    type.Base<BaseTween>();
    type.Fields<&RotationTween::from, &RotationTween::to, &RotationTween::rotateMode>();
    type.Methods<&RotationTween::SetFromPos, &RotationTween::SetToPos>();
}
DESCRIBE(ScaleTween) {
    type.Base<BaseTween>();
    type.Fields<&ScaleTween::from, &ScaleTween::to>();
}
DESCRIBE(ScaleTweenEx) {
    type.Base<BaseTween>();
    type.Fields<&ScaleTweenEx::from, &ScaleTweenEx::to, &ScaleTweenEx::target>();
    type.Methods<&ScaleTweenEx::SetFromPos, &ScaleTweenEx::SetToPos>();
}
DESCRIBE(SizeDeltaTween) {
    type.Base<BaseTween>();
    type.Fields<&SizeDeltaTween::from, &SizeDeltaTween::to, &SizeDeltaTween::target>();
    type.Methods<&SizeDeltaTween::SetFromPos, &SizeDeltaTween::SetToPos>();
}
DESCRIBE(ShakeTween) {
    type.Base<BaseTween>();
    type.Fields<&ShakeTween::strengh, &ShakeTween::vibrota>();
}
DESCRIBE(MoveTween) {
    type.Base<BaseTween>();
    type.Fields<&MoveTween::_add>();
    type.Methods<&MoveTween::BackTween, &MoveTween::ResetPosition>();
}
DESCRIBE(MovePosition) {
    type.Base<BaseTween>();
    type.Fields<&MovePosition::target, &MovePosition::from, &MovePosition::to>();
}
DESCRIBE(TweenGroup) {
    type.Base<engine::Component>();
    type.Summary("Plays the tweens below it that carry its id.");
    type.Fields<&TweenGroup::tweenGroupId, &TweenGroup::tweens>();
    // Setting either property goes through GiveToOne and so replaces the callbacks that the
    // members had themselves.
    type.Property<&TweenGroup::OnStart, &TweenGroup::SetOnStart>("onStart");
    type.Property<&TweenGroup::OnComplete, &TweenGroup::SetOnComplete>("onComplete");
    type.Methods<&TweenGroup::Play, &TweenGroup::PlayForwards, &TweenGroup::PlayBackwards, &TweenGroup::Kill,
                 &TweenGroup::ResetTween>();
}

GROWS(TweenGroup::tweens);
