/*
 * Runs two buttons of a fight. `ItemSlot` takes the end of a cool-down from messages and compares
 * it with the game time each frame. From that it draws the mask and the seconds, and switches the
 * button when the cool-down begins or ends. `TargetSwitchButton` starts a routine when pressed.
 * Letting go early stops the routine and counts as a tap, otherwise the routine asks for the lock.
 */
#include "ui/hud/item_slot.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "platform/game_manager.h"

namespace Orvane::Panel {
using ZQ::ReadField;

// --- items -----------------------------------------------------------------------------------------------------------

void ItemSlot::WhenCreated() {
    itemNt = 0;
    // `enableCD` has to be set by now: turned on later, the slot counts but has no mask, text or
    // button to show it with.
    if (!enableCD) return;
    if (auto* child = Owner().Find("Mask")) mask = child->GetComponent<engine::Image>();
    if (auto* child = Owner().Find("CDTime")) cdTime = child->GetComponent<engine::Text>();
    btn = Owner().GetComponentBelow<UIButton>(true);
    if (mask) mask->SetFillAmount(0);
    if (cdTime) cdTime->SetText("");
}
void ItemSlot::InitItemInfo(int32_t group, int32_t item, bool switchButton) {
    groupId = group, itemId = item, autoState = switchButton;
    // Ends the former item's cool-down, and the next frame clears its display.
    itemNt = 0;
}

void ItemSlot::OnCoolDowns(ZQ::Core::IMessage& message) {
    if (message.body().IsTable()) UpdateNtAndCD(message.body().Table());
}
// The group's cool-down holds for all its items, the item's own only for a matching id. With
// `groupNt` 8000 and `itemNt` 12000, the item named waits until 12000 and others of the group
// until 8000.
void ItemSlot::UpdateNtAndCD(const engine::LuaTable& table) {
    auto read = [&](const char* key) { return ReadField<int64_t>(table, key, 0, this); };
    if (read("groupId") != groupId) return;
    int64_t nt = read("groupNt"), cd = read("groupCD");
    if (read("itemId") == itemId) nt = std::max(nt, read("itemNt")), cd = std::max(cd, read("itemCD"));
    // Only a later end is taken, so a message can't shorten a running cool-down.
    if (itemNt < nt) itemNt = nt, itemCD = cd;
}

void ItemSlot::EachFrame(float) {
    if (!enableCD) return;
    auto* manager = ZQ::AppFacade::gameManager();
    if (!manager) ZQ::Utility::GameLog::LogError("gameManager became null!");
    // Game time comes in seconds and `itemNt` in milliseconds. Without a manager the cool-down
    // counts as over.
    const int64_t left = manager ? itemNt - int64_t(manager->GameTime() * 1000) : 0;
    const bool filled = mask && mask->Type() == engine::ImageType::Filled;
    if (left >= 1) {
        // The share still to wait: 2500 left of 5000 fills half.
        if (filled) mask->SetFillAmount(float(double(left) / double(itemCD)));
        if (cdTime) cdTime->SetText(ZQ::Utility::Format("{0:F0}", double(left) / 1000));
        // Switched only at the change, not every frame.
        if (!showCD_) SwitchButton(false);
        showCD_ = true;
    } else if (showCD_) {
        if (filled) mask->SetFillAmount(0);
        if (cdTime) cdTime->SetText("");
        SwitchButton(true);
        showCD_ = false;
    }
}
void ItemSlot::SwitchButton(bool on) {
    // With `autoState` off, the button is left alone.
    if (autoState && btn) btn->SetInteractable(on);
}

const ZQ::Core::MessageTable& ItemSlot::Handlers() const {
    static const ZQ::Core::MessageTable table{{"ITEM_CD_UPDATED", &ItemSlot::OnCoolDowns}};
    return table;
}

// --- targets ---------------------------------------------------------------------------------------------------------

void TargetSwitchButton::StopHold() {
    if (auto running = std::exchange(hold_, nullptr)) running->Stop();
}
void TargetSwitchButton::OnPointerDown(engine::PointerEventData&) {
    startTime = GetWorld().clock.time;
    isPress = true;
    // A second press without a release between must not leave two routines waiting.
    StopHold();
    if (Owner().Active()) hold_ = StartRoutine(Hold());
}
// Needn't look at `isPress`, because a release stops the routine before it gets further.
engine::Routine TargetSwitchButton::Hold() {
    co_await engine::Seconds(clickTime);
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    if (player) player->CallServerFunc("lockTarget", std::vector<engine::Value>(1, engine::Value(0)));
}
void TargetSwitchButton::OnPointerUp(engine::PointerEventData&) {
    isPress = false;
    StopHold();
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    // At the default 0.5, letting go after 0.3 s is a tap, after 0.5 s no longer.
    if (player && GetWorld().clock.time - startTime < clickTime) player->CallLua("nextEnemy");
}
void TargetSwitchButton::WhenDestroyed() {
    StopHold();
}

DESCRIBE(ItemSlot) {
    using Self = ItemSlot;
    type.Base<ZQ::Core::UIPage>();
    type.Summary("The button of an item in a fight, with its cool-down.");
    type.Fields<&Self::enableCD>();
    type.Property<&Self::showCD, &Self::SetShowCD>();
    type.Methods<&Self::InitItemInfo, &Self::UpdateNtAndCD>();
}
DESCRIBE(TargetSwitchButton) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("A tap takes the next enemy as target, holding it locks the present one.");
    type.Fields<&TargetSwitchButton::clickTime>();
}
}  // namespace Orvane::Panel
