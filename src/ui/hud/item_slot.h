#pragma once
#include "core/ui_page.h"
#include "engine/ui/event_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "ui/controls/button.h"

/// Two more buttons of a fight: one for an item that is used again and again, and one that changes the target.
namespace Orvane::Panel {

/// Shows the item's cool-down, which it hears of by the message ITEM_CD_UPDATED. Times are game time in milliseconds.
///     slot:InitItemInfo(3, 1017, true)      -- group of cool-downs, item, switch the button off meanwhile
///     zq.send("ITEM_CD_UPDATED", { groupId = 3, itemId = 1017, itemNt = now + 5000, itemCD = 5000 })
/// Children: "Mask" (a filled image), "CDTime" (a text).
class ItemSlot : public ZQ::Core::UIPage {
public:
    bool enableCD = false;
    int64_t itemNt = 0, itemCD = 0;  // when it can be used again; the full length
    int32_t groupId = 0, itemId = 0;
    bool autoState = true;
    engine::Ref<engine::Image> mask;
    engine::Ref<engine::Text> cdTime;
    engine::Ref<UIButton> btn;

    void InitItemInfo(int32_t group, int32_t item, bool switchButton);
    void UpdateNtAndCD(const engine::LuaTable& table);
    bool showCD() const { return showCD_; }
    void SetShowCD(bool show) { showCD_ = show; }

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void OnCoolDowns(ZQ::Core::IMessage& message);
    void SwitchButton(bool on);
    bool showCD_ = false;
};

/// A tap asks the main player's scripts for the nextEnemy, holding it asks the server to lockTarget.
class TargetSwitchButton : public ZQ::Core::UIPage, public engine::IPointerDown, public engine::IPointerUp {
public:
    double startTime = 0;
    bool isPress = false;
    float clickTime = 0.5f;  // seconds of game time

    void OnPointerDown(engine::PointerEventData& data) override;
    void OnPointerUp(engine::PointerEventData& data) override;
    void WhenDestroyed() override;

private:
    engine::Routine Hold();
    void StopHold();
    engine::Ptr<engine::RoutineRun> hold_;
};
}  // namespace Orvane::Panel
