#pragma once
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"
#include "engine/tween/tween.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"

/// Animations of controls as panels carry them: each component moves one value of its target from `from` to `to`.
/// Playing one again starts it anew. Pausing puts the target back to `from`, unless the style is Incremental.
/// Example:
///     auto* bounce = button->AddComponent<ScaleTween>();
///     bounce->_style = TweenPlayType::Yoyo, bounce->_duration = 0.2f;
///     bounce->Play();

enum class TweenPlayType {
    Normal,
    Yoyo,         // there and back
    Incremental,  // each pass goes on where the last one ended
    Reset         // jumps back to the start when it ends, unless `onComplete` is set
};

class BaseTween : public engine::Component {
public:
    using Callback = engine::Callback<void()>;

    engine::Ease _curve = engine::Ease::Default;
    bool _loop = false;  // for ever
    TweenPlayType _style = TweenPlayType::Normal;
    float _duration = 0.02f, _delay = 0;  // seconds; of one pass, before the first one
    bool ignoreTimeScale = true;          // false: plays at the time scale that holds when it begins
    engine::UpdateTiming _updateType = engine::UpdateTiming::Normal;
    int tweenGroupId = 0;
    bool isEnablePlay = false, isDisableKill = false;
    bool ignoreAutoTween = false;  // buttons leave it alone
    Callback onStart, onComplete, onKill;

    /// Makes and starts the tween.
    virtual void BegainPlay();
    /// Puts the target back to its start.
    virtual void ResetTween() {}
    virtual bool NeedReset() const { return _style != TweenPlayType::Incremental; }

    void Play() { PauseTween(), BegainPlay(); }
    void PauseTween();
    /// Keeps the tween after its end, so that it can be played backwards.
    void PlayForwards();
    void PlayBackwards();
    /// Without completing it.
    void Kill();
    const engine::Tween& Running() const { return tweener; }

    void WhenEnabled() override;
    void WhenDisabled() override;

protected:
    /// Takes the place of the one before, which ends without a word.
    void Start(engine::Tween tween);

    engine::Tween tweener;
    engine::LoopType loopType = engine::LoopType::Restart;

private:
    int plays_ = 0;  // tells which tween a notice is about
};

class AlphaTween : public BaseTween {
public:
    float from = 0, to = 1;
    engine::Ref<engine::Graphic> target;  // none: its own
    void BegainPlay() override;
    void ResetTween() override;

private:
    engine::Graphic* Target();
};

class CanvasGroupTween : public BaseTween {
public:
    float from = 0, to = 1;
    engine::Ref<engine::SceneObject> target;  // none: its own
    engine::Ref<engine::CanvasGroup> group;   // of the target, added when there is none
    void BegainPlay() override;
    void ResetTween() override;
    void WhenCreated() override { FindGroup(); }

private:
    void FindGroup();
};

class PositionTween : public BaseTween {
public:
    engine::vec3 from{0}, to{0};  // local
    void SetFromPos(float x, float y, float z) { from = {x, y, z}; }
    void SetToPos(float x, float y, float z) { to = {x, y, z}; }
    void BegainPlay() override;
    void ResetTween() override { GetTransform().SetLocalPosition(from); }
};

class RotationTween : public BaseTween {
public:
    engine::vec3 from{0}, to{0};  // local Euler angles
    engine::RotateMode rotateMode = engine::RotateMode::Fast;
    void SetFromPos(float x, float y, float z) { from = {x, y, z}; }
    void SetToPos(float x, float y, float z) { to = {x, y, z}; }
    void BegainPlay() override;
    void ResetTween() override { GetTransform().SetLocalEuler(from); }
};

class ScaleTween : public BaseTween {
public:
    float from = 1, to = 1.1f;
    void BegainPlay() override;
    void ResetTween() override { GetTransform().SetLocalScale(engine::vec3(from)); }
};

class ScaleTweenEx : public BaseTween {
public:
    engine::vec3 from{0}, to{1};
    engine::Ref<engine::SceneObject> target;  // none: its own
    void SetFromPos(float x, float y, float z) { from = {x, y, z}; }
    void SetToPos(float x, float y, float z) { to = {x, y, z}; }
    void BegainPlay() override;
    void ResetTween() override;
};

class SizeDeltaTween : public BaseTween {
public:
    engine::vec2 from{0}, to{0};
    engine::Ref<engine::RectTransform> target;  // none: its own
    void SetFromPos(float x, float y) { from = {x, y}; }
    void SetToPos(float x, float y) { to = {x, y}; }
    void BegainPlay() override;
    void ResetTween() override;
};

class ShakeTween : public BaseTween {
public:
    float strengh = 10;
    int vibrota = 10;  // swings a second
    void BegainPlay() override;
};

/// Moves by `_add` from where it is, and back.
class MoveTween : public BaseTween {
public:
    engine::vec3 _add{0};
    void BegainPlay() override;
    void ResetTween() override;
    void BackTween();
    /// The place it stands at is where moves begin.
    void ResetPosition() { origin = GetTransform().LocalPosition(); }

private:
    engine::vec3 origin{0}, movedPos{0};
    bool moved = false;
};

/// Moves `target` from one object to another, in the world. The move begins a tenth of a second after the call, when
/// layouts have placed both; `Kill` before that does not stop it.
class MovePosition : public BaseTween {
public:
    engine::Ref<engine::SceneObject> target, from, to;
    void BegainPlay() override;

private:
    void TakePlaces();
    void BeginMove();
    engine::vec3 fromPos{0}, toPos{0};
};

/// Plays the tweens below it that carry its id together.
class TweenGroup : public engine::Component {
public:
    using Callback = BaseTween::Callback;
    int tweenGroupId = 0;
    std::vector<engine::Ref<BaseTween>> tweens;  // found when it is empty

    const Callback& OnStart() const { return onStart; }
    /// Told by the member that begins first.
    void SetOnStart(const Callback& callback);
    const Callback& OnComplete() const { return onComplete; }
    /// Told by the member that finishes last; one that loops for ever counts as the last.
    void SetOnComplete(const Callback& callback);

    void Play() { Each(&BaseTween::Play); }
    void PlayForwards() { Each(&BaseTween::PlayForwards); }
    void PlayBackwards() { Each(&BaseTween::PlayBackwards); }
    void Kill() { Each(&BaseTween::Kill); }
    void ResetTween() { Each(&BaseTween::ResetTween); }

private:
    std::vector<engine::Ref<BaseTween>> Members();
    void Each(void (BaseTween::*call)());
    Callback onStart, onComplete;
};
