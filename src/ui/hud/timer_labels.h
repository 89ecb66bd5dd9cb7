#pragma once
#include "core/ui_page.h"
#include "engine/ui/text.h"

/// Texts of a fight that count down by game time; the scripts' messages start them, also while they are hidden.
/// All but the first have a child "Label" with the text. Threads: main thread.
namespace Orvane::Panel {

enum class BuffType : int32_t { PLAYER_BUFF = 0, TARGET_BUFF = 1 };
struct BuffInfo {
    std::string buffName;
    double expTime = 0;
};

/// "Shield<12> Haste<3> "
///     zq.send("UPDATE_PLAYER_BUFFS", { { name = "Shield", time = now, lastTime = 12 } })
class BuffLabel : public ZQ::Core::UIPage {
public:
    BuffType buffType = BuffType::PLAYER_BUFF;
    std::vector<BuffInfo> buffList;
    engine::Ref<engine::Text> infoLabel;

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void OnPlayerBuffs(ZQ::Core::IMessage& message) { Take(message, BuffType::PLAYER_BUFF); }
    void OnTargetBuffs(ZQ::Core::IMessage& message) { Take(message, BuffType::TARGET_BUFF); }
    void Take(ZQ::Core::IMessage& message, BuffType whose);
    bool received_ = false;
};

/// The basic attack, and when it is ready.
class PuGongLabel : public ZQ::Core::UIPage {
public:
    static constexpr int32_t slotId = 5;
    static constexpr const char *fmt1 = "{0}<{1:F0}>", *fmt2 = "{0}<{1:F1}>";
    int32_t skillId = 0;
    double skillNt = 0;
    std::string skillName;
    bool showCD = false;
    engine::Ref<engine::Text> label;

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float) override { Show(false); }

private:
    void Refresh();
    void Show(bool force);
};

/// The time in which no skill can be used. Hides itself.
class SkillGCDBar : public ZQ::Core::UIPage {
public:
    engine::Ref<engine::Text> gcdLabel;
    double gcdNt = 0;

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void OnGlobalCoolDown(ZQ::Core::IMessage& message);
};

/// How far a spell is: "1.25/5.00", until PLAYER_STOP_SPELL.
class SkillSpellBar : public ZQ::Core::UIPage {
public:
    engine::Ref<engine::Text> chargeLabel;
    double startTime = 0;
    float spellTime = 0;

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void OnStart(ZQ::Core::IMessage& message);
    void OnStop() { Owner().SetActive(false); }
};
}  // namespace Orvane::Panel
