#include "ui/hud/skill_slot.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "engine/input/screen.h"
#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"
#include "entities/entity_main_player.h"
#include "platform/game_manager.h"

namespace Orvane::Panel {
using engine::vec2;
using ZQ::AppFacade;

template <class... A>
static void TellPlayer(const char* function, const A&... arguments) {
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    if (player && player->proxy) player->CallLua(function, arguments...);  // buttons go after who left
}
/// Seconds until a game time; none without the manager that knows it.
static double SecondsUntil(double time) {
    if (auto* manager = AppFacade::gameManager()) return time - manager->GameTime();
    ZQ::Utility::GameLog::LogError("gameManager became null!!!!!!");
    return 0;
}
template <class T>
static void ShowObjectOf(const engine::Ref<T>& part, bool show) {
    if (part) part->Owner().SetActive(show);
}
static void SetFill(const engine::Ref<engine::Image>& image, double amount) {
    if (image) image->SetFillAmount(float(amount));
}

// --- life ------------------------------------------------------------------------------------------------------------

void SkillSlot::WhenCreated() {
    btn = Owner().GetComponent<UIButton>();
    tPan = Owner().GetComponent<Glimora::Panel::TouchPan>();
    auto find = [this](const char* name, auto& part) {
        using Part = std::decay_t<decltype(*part)>;
        if (engine::SceneObject* child = Owner().Find(name)) part = child->GetComponent<Part>();
    };
    find("CDTime", cdTimeLabel), find("Mask", maskSprite), find("SpecialCDTime", specialCDSprite);
    find("MaskImage", maskBkg), find("QteImage", qteImage);
    if (cdTimeLabel) cdTimeLabel->SetText("");
    ShowObjectOf(maskBkg, false);
    if (auto* rect = Owner().Rectangle()) outRange = rect->Size().x * 0.5f;
    skillNt = 0;
    ListenToButton();
}

/// A slot that the scripts haven't set yet is deaf, unless a pan serves it.
void SkillSlot::ListenToButton() {
    Ref<SkillSlot> me = this;  // scripts may keep these functions for longer
    if (tPan) {
        tPan->actionClick = [me, before = tPan->actionClick] {
            before();
            if (me && (!me->btn || !me->btn->Enabled())) me->TryUseSkill();  // else the button has used it for this tap
        };
        // A press that became a drag ends without a word from the button.
        tPan->actionRelease = [me, before = tPan->actionRelease] {
            before();
            if (me && me->byButton_) me->EndPress();
        };
    }
    if (!btn) return;
    btn->SetEnabled(false);
    btn->actionPress = [me, before = btn->actionPress] {
        before();
        if (!me) return;
        me->byButton_ = true;
        me->OnSkillBtnPressed();
    };
    btn->actionRelease = [me, before = btn->actionRelease] {
        before();
        if (me) me->EndPress();
    };
    btn->actionLongPress = [me, before = btn->actionLongPress] {
        before();
        if (me) me->OnSkillBtnLongPress();
    };
}
void SkillSlot::EndPress() {
    if (!isPressing) return;  // another slot is held
    CheckPress();             // the finger may have left since the last step
    OnSkillBtnRelease();
}

void SkillSlot::EachFixedStep(float) {
    // Disabled under the finger, or the finger was lost.
    if (isPressing && byButton_ && btn && (!btn->isPointDown || !btn->IsInteractable())) OnSkillBtnExit();
    CheckPress();
    ShowQte();
    ShowCoolDown();
}

// --- what it shows ---------------------------------------------------------------------------------------------------

void SkillSlot::SetSlotInfo(int32_t id, bool showCd, bool inRelease) {
    slotId = id, enableCD = showCd, useSkillInRelease = inRelease;
    if (btn) btn->SetEnabled(true);
}
void SkillSlot::SetSkillInfo(int32_t id, float cd) {
    skillId = id, skillCd = cd;
    ClearCd();
}
void SkillSlot::SetSkillCdInfo(float totalCD, bool showCd) {
    isDurationTime = false, skillCd = totalCD, enableCD = showCd;
    ShowCd(showCd);
}
void SkillSlot::SetSkillNt(double nt) {
    if (nt < EPS) {
        if (skillNt > EPS) actionCDReset();
        ClearCd();
    }
    skillNt = nt;
}
void SkillSlot::SetEvolutionSkillCdInfo(float duration, bool) {
    skillCd = duration, isDurationTime = true;
}
void SkillSlot::SetQteInfo(bool open, double lastTime, double nextTime) {
    qteLastTime = lastTime, qteNextTime = nextTime;
    SetInQte(open);
}
void SkillSlot::SetInQte(bool open) {
    inQte = open;
    ShowObjectOf(qteImage, open);
}
void SkillSlot::ClearCd() {
    if (cdTimeLabel) cdTimeLabel->SetText("");
    if (maskSprite) {
        SetFill(maskSprite, 0);
        ShowObjectOf(maskBkg, false);
        SetFill(specialCDSprite, isDurationTime ? 0 : 1);
    }
    inCd = false;
    skillNt = 0;
}
void SkillSlot::ShowCd(bool show) {
    ShowObjectOf(cdTimeLabel, show);
    ShowObjectOf(maskSprite, show);
}
void SkillSlot::SetButtonEnable(bool enable) {
    if (btn) {
        if (enable) btn->SetEnabled(true);
        btn->SetInteractable(enable);
        if (!enable) btn->PauseTween();
    }
    ShowCd(enable);
}

void SkillSlot::ShowQte() {
    if (!inQte || !qteImage) return;
    double left = qteLastTime >= EPS && qteNextTime >= EPS ? SecondsUntil(qteNextTime) : 0;
    if (left > 0)
        SetFill(qteImage, left / qteLastTime);
    else
        SetInQte(false);
}

void SkillSlot::ShowCoolDown() {
    if (!enableCD) return;
    double left = SecondsUntil(skillNt);
    if (left > 0 && !inQte) {
        ShowTimeLeft(left);
        SetFill(maskSprite, left / skillCd);
        SetFill(specialCDSprite, isDurationTime ? left / skillCd : 1 - left / skillCd);
        ShowObjectOf(maskBkg, true);
        inCd = true;
    } else if (inCd) {
        ClearCd();
        if (!isDurationTime) actionCDEnd();
        isDurationTime = false;
    }
}
void SkillSlot::ShowTimeLeft(double seconds) {
    if (!cdTimeLabel) return;
    ss.Clear();
    if (seconds < 1)
        ss.Append("0."), ss.Append(int32_t(seconds * 10));
    else if (seconds <= 999)
        ss.Append(seconds < 10 ? " " : ""), ss.Append(int32_t(seconds));
    if (cdTimeLabel->GetText() != ss.Text()) cdTimeLabel->SetText(std::string(ss.Text()));
}

// --- presses ---------------------------------------------------------------------------------------------------------

void SkillSlot::CheckPress() {
    if (!useSkillInRelease || !isPressing) return;
    auto* data = btn ? btn->eventData.Get() : nullptr;
    auto* rect = Owner().Rectangle();
    engine::Camera* camera = data ? data->PressCamera() : nullptr;
    if (!camera || !rect) return;
    auto& screen = engine::Screen::Current();
    vec2 at = {std::min(data->position.x, float(screen.Width())), std::min(data->position.y, float(screen.Height()))};
    vec2 local;
    engine::ScreenToLocal(*rect, at, camera, local);
    SetPressInside(std::abs(local.x) <= outRange && std::abs(local.y) <= outRange);
}
void SkillSlot::SetPressInside(bool inside) {
    if (inside_ == inside) return;
    inside_ = inside;
    TellPlayer("changeSkillCircle", inside);
}

void SkillSlot::OnSkillBtnPressed() {
    if (ban) return;
    if (useSkillInRelease) {
        if (prevPressSlotId != 0) return;
        prevPressSlotId = slotId;
        SetPressInside(true);
    } else {
        TryUseSkill();
    }
    OnSkillBtnPressed(nullptr, true);
    if (!inCd) actionPressFx();
}
void SkillSlot::OnSkillBtnPressed(engine::SceneObject*, bool pressed) {
    isPressing = pressed;
    if (!pressed) byButton_ = false;
    TellPlayer(pressed ? "skillBtnDown" : "skillBtnUp", slotId);
}
void SkillSlot::OnSkillBtnRelease() {
    if (useSkillInRelease && slotId != 0 && prevPressSlotId == slotId) {
        if (inside_ && !ban) TryUseSkill();
        prevPressSlotId = 0;
    }
    TellPlayer("hideSkillCircle", true);
    OnSkillBtnPressed(nullptr, false);
}
void SkillSlot::OnSkillBtnExit() {
    if (useSkillInRelease && prevPressSlotId == slotId) prevPressSlotId = 0;
    OnSkillBtnPressed(nullptr, false);
    TellPlayer("hideSkillCircle", true);
}
void SkillSlot::OnSkillBtnLongPress() {
    TellPlayer("showSkillCircle", skillId);
}

const ZQ::Core::MessageTable& SkillSlot::Handlers() const {
    static const ZQ::Core::MessageTable table{{"ENTER_CUTSCENE", &SkillSlot::OnSkillBtnExit}};
    return table;
}

DESCRIBE(SkillSlot) {
    using Self = SkillSlot;
    type.Base<ZQ::Core::UIPage>();
    type.Summary("A skill's button in a fight.");
    type.Fields<&Self::slotId, &Self::enableCD, &Self::useSkillInRelease>();
    type.States<&Self::skillId, &Self::skillCd, &Self::skillNt, &Self::inCd, &Self::ban, &Self::isPressing,
                &Self::outRange, &Self::inQte, &Self::actionUseSkill, &Self::actionPressFx, &Self::actionCDEnd,
                &Self::actionCDReset>();
    type.Statics<&Self::prevPressSlotId>();
    type.Property<&Self::isPressInside, &Self::SetPressInside>();
    type.Methods<&Self::SetSlotInfo, &Self::SetSkillInfo, &Self::SetSkillCdInfo, &Self::SetSkillNt,
                 &Self::SetEvolutionSkillCdInfo, &Self::SetEvolutionSkillNt, &Self::SetQteInfo, &Self::ClearCd,
                 &Self::ShowCd, &Self::SetButtonEnable, &Self::OnSkillBtnRelease, &Self::OnSkillBtnExit,
                 &Self::OnSkillBtnLongPress>();
    type.Method<static_cast<void (Self::*)()>(&Self::OnSkillBtnPressed)>("OnSkillBtnPressed");
    type.Method<static_cast<void (Self::*)(engine::SceneObject*, bool)>(&Self::OnSkillBtnPressed)>("OnSkillBtnPressed");
}
}  // namespace Orvane::Panel
