/*
 * Keeps end times in game seconds and rewrites a text from the time that is left. Script messages
 * store the end of a buff or of the global cool-down, or the start of a spell; the frame step
 * compares that with the game clock. The basic attack is different: its message only makes the
 * label ask the player object again. Nothing is counted down in a variable, so a skipped frame
 * can't make a text drift. Stored times must come from the same clock as GameTime().
 */
#include "ui/hud/timer_labels.h"

#include <cmath>

#include "core/app_facade.h"
#include "core/utility/format.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "platform/game_manager.h"

namespace Orvane::Panel {
using ZQ::ReadField;
using ZQ::Core::IMessage;
using ZQ::Core::MessageTable;
using ZQ::Entites::EntityMainPlayer;
using ZQ::Utility::Format;

// Without a game manager the clock reads 0, so positive end times count as still ahead.
static double TimeOfGame() {
    auto* manager = ZQ::AppFacade::gameManager();
    return manager ? manager->GameTime() : 0;
}
// Null if the child or its text component is missing. ShowText skips a null label, so such an
// object runs without output.
static engine::Text* LabelBelow(const engine::SceneObject& object) {
    engine::SceneObject* child = object.Find("Label");
    return child ? child->GetComponent<engine::Text>() : nullptr;
}
static void ShowText(const engine::Ref<engine::Text>& label, const std::string& text) {
    if (label) label->SetText(text);
}

// --- buffs -----------------------------------------------------------------------------------------------------------

void BuffLabel::WhenCreated() {
    infoLabel = Owner().GetComponent<engine::Text>();
    ShowText(infoLabel, "");
    // With no player yet nothing is asked for, and the text stays empty until an update message
    // arrives.
    if (EntityMainPlayer::p) EntityMainPlayer::p->CallLua("refreshBuffsInfo");
}
void BuffLabel::Take(IMessage& message, BuffType whose) {
    // Both messages end here, and each label keeps just the kind in its buffType. An inactive
    // label drops the message and keeps its older list.
    if (whose != buffType || !Owner().Active() || !message.body().IsTable()) return;
    received_ = true;
    // A message replaces the whole list, so an empty table clears the text in the next frame.
    buffList.clear();
    // The end is start plus duration: time 100 and lastTime 12 give expTime 112. At 103.4 there
    // are 8.6 seconds left, shown as <8>.
    for (const auto& buff : message.body().Table().List<engine::LuaTable>())
        buffList.push_back({ReadField(buff, "name", "", this),
                            ReadField(buff, "time", 0.0, this) + ReadField(buff, "lastTime", 0.0, this)});
}
void BuffLabel::EachFrame(float) {
    if (!received_) return;
    const double now = TimeOfGame();
    std::string text;
    for (const BuffInfo& buff : buffList) {
        const double left = std::trunc(buff.expTime - now);
        // Truncation goes toward zero, so 0.4 seconds past the end still shows <0>, and the entry
        // vanishes once a full second has passed. The negated test also skips NaN. Skipped entries
        // stay in the list until the next message.
        if (!(left >= 0)) continue;
        text += buff.buffName;
        // The cap keeps the cast within int64_t even for an infinite end time.
        text += Format("<{0}> ", int64_t(std::min(left, 1e15)));
    }
    ShowText(infoLabel, text);
}
const MessageTable& BuffLabel::Handlers() const {
    static const MessageTable table{{"UPDATE_PLAYER_BUFFS", &BuffLabel::OnPlayerBuffs},
                                    {"UPDATE_TARGET_BUFFS", &BuffLabel::OnTargetBuffs}};
    return table;
}

// --- the basic attack ------------------------------------------------------------------------------------------------

void PuGongLabel::WhenCreated() {
    label = LabelBelow(Owner());
    // Refresh must come first, as Show draws from the fields it fills. Without a player they keep
    // their defaults and the forced Show writes the empty name.
    Refresh();
    Show(true);
}
void PuGongLabel::Refresh() {
    auto* player = EntityMainPlayer::p.Get();
    if (!player) return;
    // Id 0 is a locked slot: it gets a fixed text and an end time of 0, so no count starts.
    skillId = player->SkillId(slotId);
    skillName = skillId ? player->GetSkillData(skillId, "name", std::string("技能1")) : "未解锁";
    skillNt = skillId ? player->SkillNt(skillId) : 0;
    // Arms the frame step. The bare name is written below, and the next Show adds the seconds if
    // the skill isn't ready.
    showCD = TimeOfGame() < skillNt;
    ShowText(label, skillName);
}
void PuGongLabel::Show(bool force) {
    // Idle frames stop here. When the time runs out, one last pass writes the bare name and clears
    // showCD, and the text then rests until the next Refresh.
    if (!force && !showCD) return;
    const double left = skillNt - TimeOfGame();
    if (left < 0 || !skillId) {
        ShowText(label, skillName);
        showCD = false;
    } else {
        // Whole seconds above 1, tenths from 1 down: 3.4 gives <3>, 0.84 gives <0.8>.
        ShowText(label, Format(left > 1 ? fmt1 : fmt2, skillName, left));
    }
}
const MessageTable& PuGongLabel::Handlers() const {
    static const MessageTable table{{"PLAYER_UPDATE_SKILL_QTE", &PuGongLabel::Refresh}};
    return table;
}

// --- bars ------------------------------------------------------------------------------------------------------------

void SkillGCDBar::WhenCreated() {
    gcdLabel = LabelBelow(Owner());
    Owner().SetActive(false);
}
void SkillGCDBar::OnGlobalCoolDown(IMessage& message) {
    // The number is the moment of the end, not a duration. A later message simply replaces it.
    gcdNt = message.body().Number();
    ShowText(gcdLabel, "");
    Owner().SetActive(true);
}
void SkillGCDBar::EachFrame(float) {
    const double left = gcdNt - TimeOfGame();
    // At exactly 0 the bar still shows 0.00; it hides only below that.
    if (left < 0) return Owner().SetActive(false);
    ShowText(gcdLabel, Format("GCD : {0:F2}", left));
}
const MessageTable& SkillGCDBar::Handlers() const {
    static const MessageTable table{{"PLAYER_UPDATE_SKILL_GCD", &SkillGCDBar::OnGlobalCoolDown}};
    return table;
}

void SkillSpellBar::WhenCreated() {
    chargeLabel = LabelBelow(Owner());
    Owner().SetActive(false);
}
void SkillSpellBar::OnStart(IMessage& message) {
    if (!message.body().IsTable()) return;
    const engine::LuaTable spell = message.body().Table();
    ShowText(chargeLabel, "");
    // The message gives milliseconds and the clock seconds: 12500 becomes 12.5. Dividing as double
    // keeps the fraction.
    startTime = double(ReadField<int64_t>(spell, "startTime", 0, this)) / 1000;
    spellTime = ReadField(spell, "spellTime", 5.0f, this);
    Owner().SetActive(true);
}
void SkillSpellBar::EachFrame(float) {
    // With start 12.5, spellTime 5 and the clock at 13.75 this reads 1.25/5.00. The minimum holds
    // it at 5.00/5.00 if the stop message comes late.
    ShowText(chargeLabel, Format("{0:F2}/{1:F2}", std::min(TimeOfGame() - startTime, double(spellTime)), spellTime));
}
const MessageTable& SkillSpellBar::Handlers() const {
    static const MessageTable table{{"PLAYER_START_SPELL", &SkillSpellBar::OnStart},
                                    {"PLAYER_STOP_SPELL", &SkillSpellBar::OnStop}};
    return table;
}

DESCRIBE(BuffType) {
    type.Value("PLAYER_BUFF", BuffType::PLAYER_BUFF);
    type.Value("TARGET_BUFF", BuffType::TARGET_BUFF);
}
DESCRIBE(BuffLabel) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Lists buffs with their seconds.");
    type.Fields<&BuffLabel::buffType>();
}
DESCRIBE(PuGongLabel) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("The basic attack, and when it is ready.");
}
DESCRIBE(SkillGCDBar) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("The time in which no skill can be used.");
}
DESCRIBE(SkillSpellBar) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("How far a spell is.");
}
}  // namespace Orvane::Panel

GROWS(Orvane::Panel::BuffLabel::buffList);
