/*
 * Keeps the state of tabs and toggles, and shows or hides their objects by it. A click reaches
 * UITab::Set, which stores the new state, has the group turn the other members off, runs the
 * callbacks and finally updates the objects. Tabs enter the group's list when enabled and leave it
 * when disabled, and the group remembers the chosen one even while it is out of the list.
 * Callbacks may switch tabs, change lists or destroy objects, so loops run over copies and
 * references are tested again after calls.
 */
#include "ui/controls/tabs.h"

#include <algorithm>

#include "core/game_log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::Ref;
using engine::SceneObject;
using engine::vec3;

// Works on copies of the lists, since activating an object can run code that changes them. It
// touches only what differs from the wanted state, so it can be called repeatedly.
void UISelectable::NotifyObject(bool isOn) {
    auto show = [](const Objects& objects, bool active) {
        for (auto& object : Objects(objects))
            if (object && object->ActiveSelf() != active) object->SetActive(active);
    };
    show(brightObject, isOn);
    show(darkObject, !isOn);
    for (auto& page : Objects(content)) {
        if (!page) continue;
        bool hidden = page->GetTransform().LocalScale().x == 0;
        if (isOn && !page->ActiveSelf()) page->SetActive(true);
        // The scale changes only from hidden to shown or back, so a visible page with a scale of
        // its own, say 0.8, keeps it when turned on again. The page is tested again because
        // activating it may have destroyed it.
        if (page && hidden == isOn) page->GetTransform().SetLocalScale(vec3(isOn ? 1 : 0));
    }
}

// --- tabs -----------------------------------------------------------------------------------------------------------

void UITab::Set(bool value) {
    // Noted before the comparison, so the group also learns of a choice that doesn't change the
    // state, and of one made while this tab is disabled.
    if (value && group) group->Choose(this);
    if (value == _isOn) {
        if (_isOn) actionSelectedClick();
        return;
    }
    _isOn = value;
    // The state is already set here, and turning the others off doesn't call back into the group,
    // so this ends after one round. A disabled tab isn't in the list and skips it.
    if (_isOn && group && ActiveAndEnabled()) group->NotifyUITabOn(this);
    if (_isOn) {
        actionPublic();
        actionClick();
    }
    // A callback may have destroyed this tab or turned it off again, so the present state is shown
    // and not `value`.
    if (Alive()) NotifyObject(_isOn);
}
void UITab::SetGroup(UITabGroup* newGroup) {
    UnRegisterTabGroup();
    group = newGroup;
    RegisterTabGroup();
}
void UITab::RegisterTabGroup() {
    if (group) group->RegisterTab(this);
}
void UITab::UnRegisterTabGroup() {
    if (group) group->UnRegisterTab(this);
}
void UITab::AddContent(SceneObject* obj) {
    if (!obj || std::find(content.begin(), content.end(), obj) != content.end()) return;
    content.push_back(obj);
    // Brings the new page to the tab's present state at once.
    NotifyObject(_isOn);
}
void UITab::OnPointerClick(engine::PointerEventData&) {
    if (!IsInteractable()) return;
    if (isEnable)
        Set(true);
    else
        actionDisableClick();
}
void UITab::WhenEnabled() {
    Selectable::WhenEnabled();
    RegisterTabGroup();
}
void UITab::WhenDisabled() {
    UnRegisterTabGroup();
    Selectable::WhenDisabled();
}
void UITab::WhenDestroyed() {
    actionPublic = actionClick = actionSelectedClick = actionDisableClick = nullptr;
}

// --- groups ---------------------------------------------------------------------------------------------------------

void UITabGroup::RegisterTab(UITab* tab) {
    if (!tab || std::find(tabList.begin(), tabList.end(), tab) != tabList.end()) return;
    tabList.push_back(tab);
    // Two tabs can both be on when one was disabled while the other was chosen, because
    // NotifyUITabOn reaches only listed members. Suppose A is on and hidden, and B gets chosen:
    // when A joins again it is turned off here, and B stays.
    if (!tab->IsOn() || !chosen_ || !chosen_->IsOn()) return;
    if (std::find(tabList.begin(), tabList.end(), chosen_) == tabList.end()) return;  // hidden itself
    for (auto& member : std::vector(tabList)) {
        if (!member || member == chosen_ || !member->IsOn()) continue;
        member->_isOn = false;
        member->NotifyObject(false);
    }
    if (chosen_) chosen_->NotifyObject(true);  // they may share a page
}
void UITabGroup::UnRegisterTab(UITab* tab) {
    // chosen_ is left alone, since RegisterTab needs it when tabs come back.
    std::erase_if(tabList, [tab](auto& member) { return !member || member == tab; });
}
void UITabGroup::NotifyUITabOn(UITab* tab) {
    if (!tab || std::find(tabList.begin(), tabList.end(), tab) == tabList.end()) {
        ZQ::Utility::GameLog::LogError("Tab is not part of ToggleGroup!");
        return;
    }
    for (auto& member : std::vector(tabList)) {  // callbacks may change the list
        if (!member || member == tab) continue;
        member->Set(false);
        // Set returns early for a tab that was already off, so its objects are hidden here in that
        // case. The tab that is on shows its own afterwards, which brings back a page they share.
        if (member) member->NotifyObject(false);
    }
}
void UITabGroup::WhenStarted() {
    // Set first, so that the choice of the first tab below is recorded by Choose.
    begun_ = true;
    std::erase_if(tabList, [](auto& member) { return !member; });
    if (tabList.empty()) return;
    auto on = std::find_if(tabList.begin(), tabList.end(), [](auto& member) { return member->IsOn(); });
    if (on == tabList.end()) return tabList.front()->Set(true);
    // This tab is already on, and Set(true) would only report a click on a selected tab. Its
    // callbacks are therefore called directly, before the others are turned off. Of several that
    // are on, the first to join wins.
    Ref<UITab> first = chosen_ = *on;
    first->actionPublic();
    if (first) first->actionClick();
    if (!first) return;
    NotifyUITabOn(first.Get());
    if (first) first->NotifyObject(true);
}

// --- toggles --------------------------------------------------------------------------------------------------------

void UIToggle::Set(bool value) {
    if (value == _isOn) return;
    _isOn = value;
    // The objects are switched before the callback, which thus finds them in the new state.
    NotifyObject(value);
    actionChange(value);
}
void UIToggle::WhenCreated() {
    Selectable::WhenCreated();
    // Shows the authored state without telling actionChange.
    NotifyObject(_isOn);
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(UISelectable) {
    type.Base<engine::Selectable>();
    type.Summary("Shows and hides objects by a state.");
    type.Fields<&UISelectable::brightObject, &UISelectable::darkObject, &UISelectable::content>();
    type.Methods<&UISelectable::NotifyObject>();
}
DESCRIBE(UITab) {
    type.Base<UISelectable>();
    type.Summary("Switches to its page, and the other tabs of its group off.");
    type.Fields<&UITab::group, &UITab::isEnable, &UITab::_isOn>();
    // Writing isOn goes through Set, with group and callbacks, while the field `_isOn` is the bare
    // state.
    type.Property<&UITab::IsOn, &UITab::Set>("isOn");
    type.States<&UITab::actionClick, &UITab::actionPublic, &UITab::actionSelectedClick, &UITab::actionDisableClick>();
    type.Methods<&UITab::Set, &UITab::SetGroup, &UITab::RegisterTabGroup, &UITab::UnRegisterTabGroup,
                 &UITab::AddContent, &UITab::ClearContent>();
}
DESCRIBE(UITabGroup) {
    type.Base<engine::Component>();
    type.Summary("Lets one of its tabs be on at a time.");
    type.States<&UITabGroup::tabList>();
    type.Methods<&UITabGroup::RegisterTab, &UITabGroup::UnRegisterTab, &UITabGroup::NotifyUITabOn>();
}
DESCRIBE(UIToggle) {
    type.Base<UISelectable>();
    type.Summary("An on/off switch.");
    type.Fields<&UIToggle::_isOn>();
    type.Property<&UIToggle::IsOn, &UIToggle::Set>("isOn");
    type.States<&UIToggle::actionChange>();
    type.Methods<&UIToggle::Set>();
}

GROWS(UITabGroup::tabList);
