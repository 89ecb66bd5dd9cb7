#pragma once
#include "core/ui_page.h"
#include "core/utility/speed_string.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "ui/controls/button.h"
#include "ui/hud/touch_pan.h"

/// A skill's button in a fight: it shows how long until the skill is ready, or how long it goes on, and the time left
/// for a follow-up. It casts on press; in release mode when the finger is lifted over it, and the scripts hear
/// meanwhile whether the finger is still there.
///
///     slot:SetSlotInfo(1, true, false)                                 -- its number, shows cool-downs, release mode
///     slot:SetSkillInfo(2, 6)                                          -- skill and seconds of its cool-down
///     slot.actionUseSkill = function() cast(2) slot:SetSkillNt(gameTime() + 6) end
///
/// Children, all optional: "Mask", "MaskImage", "SpecialCDTime", "QteImage" (pictures) and "CDTime" (a text).
/// What the main player's script table hears: skillBtnDown(slot), skillBtnUp(slot), showSkillCircle(skill),
/// changeSkillCircle(inside), hideSkillCircle(true). Threads: main thread.
namespace Orvane::Panel {

class SkillSlot : public ZQ::Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using Action = engine::Callback<void()>;
    static constexpr float EPS = 0.001f;

    int32_t slotId = 0;  // 0 can't be used in release mode
    bool enableCD = false;
    int32_t skillId = 0;
    float skillCd = 0;   // seconds, of the full cool-down
    double skillNt = 0;  // game time at which it ends
    Action actionCDEnd, actionCDReset, actionPressFx, actionUseSkill;
    bool inCd = false, ban = false;
    Ref<UIButton> btn;
    Ref<Glimora::Panel::TouchPan> tPan;
    Ref<engine::Image> maskBkg, maskSprite, specialCDSprite, qteImage;
    Ref<engine::Text> cdTimeLabel;
    bool isDurationTime = false;  // the times are those of something that goes on
    bool useSkillInRelease = false;
    static inline int32_t prevPressSlotId = 0;  // the one that is held in release mode
    bool isPressing = false;
    float outRange = 100;  // how far from its middle a release still casts, to each side
    bool inQte = false;
    double qteLastTime = 0, qteNextTime = 0;  // length of the window; game time at which it closes

    void SetSlotInfo(int32_t id, bool showCd, bool inRelease);
    void SetSkillInfo(int32_t id, float cd);
    void SetSkillCdInfo(float totalCD, bool showCd);
    void SetSkillNt(double nt);
    void SetEvolutionSkillCdInfo(float duration, bool showCd);
    void SetEvolutionSkillNt(double time) { skillNt = time; }
    void SetQteInfo(bool open, double lastTime, double nextTime);
    void ClearCd();
    void ShowCd(bool show);
    void SetButtonEnable(bool enable);

    void OnSkillBtnPressed();
    void OnSkillBtnPressed(engine::SceneObject* object, bool pressed);
    void OnSkillBtnRelease();
    /// The same without using the skill.
    void OnSkillBtnExit();
    void OnSkillBtnLongPress();
    bool isPressInside() const { return inside_; }
    void SetPressInside(bool inside);

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFixedStep(float seconds) override;
    void WhenDisabled() override { OnSkillBtnRelease(); }

private:
    void TryUseSkill() { actionUseSkill(); }
    void ListenToButton();
    void CheckPress();
    void EndPress();
    void SetInQte(bool open);
    void ShowQte();
    void ShowCoolDown();
    void ShowTimeLeft(double seconds);
    bool inside_ = false, byButton_ = false;
    SpeedString ss{5};
};
}  // namespace Orvane::Panel
