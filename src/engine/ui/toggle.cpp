/*
 * Keeps a switch's state and lets a group hold one of its switches on at a time. A click or a
 * submit goes through Set, which stores the new state before it asks the group, so the group's
 * look for a switch that is on already counts the change. The group answers by calling Set on the
 * others, which find the new one on and may therefore go off. Switches belong to their group's
 * list only while they are enabled.
 */
#include "engine/ui/toggle.h"

#include <algorithm>

#include "engine/scene/walked_collections.h"

namespace engine {

void ToggleGroup::Join(Toggle& toggle) {
    if (std::find(members_.begin(), members_.end(), &toggle) == members_.end()) members_.push_back(&toggle);
}
void ToggleGroup::Leave(Toggle& toggle) {
    std::erase_if(members_, [&](auto& member) { return !member || member == &toggle; });
}
void ToggleGroup::TurnedOn(Toggle& toggle) {
    auto members = members_;  // listeners may change them
    for (auto& member : members)
        if (member && member != &toggle) member->Set(false, true);
}
bool ToggleGroup::AnyOn() const {
    return std::any_of(members_.begin(), members_.end(), [](auto& member) { return member && member->IsOn(); });
}
std::vector<Toggle*> ToggleGroup::ActiveToggles() const {
    std::vector<Toggle*> on;
    for (auto& member : members_)
        if (member && member->IsOn()) on.push_back(member.Get());
    return on;
}
void ToggleGroup::SetAllOff() {
    // Otherwise the last switch that is on would put itself back on in Set.
    bool before = std::exchange(allowSwitchOff, true);
    auto members = members_;
    for (auto& member : members)
        if (member) member->SetOn(false);
    allowSwitchOff = before;
}

void Toggle::SetGroup(ToggleGroup* group) {
    if (group_ == group) return;
    if (group_) group_->Leave(*this);
    group_ = group;
    // A switch that isn't enabled yet only remembers its group; WhenEnabled joins it later.
    if (!group || !OwnerOrNone() || !ActiveAndEnabled()) return;
    group->Join(*this);
    if (isOn_) group->TurnedOn(*this);
}
void Toggle::Set(bool on, bool tell) {
    if (isOn_ == on) return;
    isOn_ = on;
    ToggleGroup* group = group_.Get();
    if (OwnerOrNone() && ActiveAndEnabled() && group && group->ActiveAndEnabled()) {
        // The last one stays on; another one that was switched on has already said so.
        if (!on && !group->allowSwitchOff && !group->AnyOn()) return void(isOn_ = true);
        // The others tell their listeners even when this one is set silently, and before this one
        // tells its own.
        if (on) group->TurnedOn(*this);
    }
    ShowMark(false);
    if (tell) onValueChanged(isOn_);
}
void Toggle::ShowMark(bool instant) {
    if (graphic) graphic->SetTint({1, 1, 1, isOn_ ? 1.0f : 0.0f}, instant ? 0 : 0.1f);
}
void Toggle::Flip() {
    if (ActiveAndEnabled() && IsInteractable()) SetOn(!isOn_);
}
void Toggle::OnPointerClick(PointerEventData& data) {
    if (data.button == 0) Flip();
}
void Toggle::OnSubmit(EventData&) {
    Flip();
}
void Toggle::WhenEnabled() {
    Selectable::WhenEnabled();
    if (group_) {
        group_->Join(*this);
        if (isOn_) group_->TurnedOn(*this);
    }
    ShowMark(true);
}
void Toggle::WhenDisabled() {
    if (group_) group_->Leave(*this);
    Selectable::WhenDisabled();
}
}  // namespace engine

GROWS(engine::ToggleGroup::members_);
