#include "ui/controls/dropdown.h"

#include <algorithm>

#include "core/game_log.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"

using engine::Ref;
using engine::SceneObject;
using engine::Toggle;

void UIDropdown::OnPointerClick(engine::PointerEventData& data) {
    Dropdown::OnPointerClick(data);
    actionClick();
}
void UIDropdown::OnCancel(engine::EventData& data) {
    Dropdown::OnCancel(data);
    actionCancel();
}
SceneObject* UIDropdown::CreateBlocker(engine::Canvas& rootCanvas) {
    SceneObject* blocker = Dropdown::CreateBlocker(rootCanvas);
    Ref<UIDropdown> self = this;
    if (auto* button = blocker ? blocker->GetComponent<engine::Button>() : nullptr)
        button->onClick.Add([self] {
            if (self) self->actionCancel();
        });
    return blocker;
}

// --- missions -------------------------------------------------------------------------------------------------------

Toggle* UIMissionList::MakeEntry(const Ref<SceneObject>& prefab, const std::string& name, bool joins) {
    SceneObject* object = prefab ? engine::Instantiate(*prefab, &Owner()) : nullptr;
    Toggle* toggle = object ? object->GetComponent<Toggle>() : nullptr;
    if (!toggle) {
        ZQ::Utility::GameLog::LogError(Owner().Describe() + ": its template for \"" + name + "\" needs a toggle");
        engine::Destroy(object);
        return nullptr;
    }
    if (joins) toggle->SetGroup(this);
    SceneObject* label = object->Find("Text");
    if (auto* text = label ? label->GetComponent<engine::Text>() : nullptr) text->SetText(name);
    return toggle;
}
UIMissionList::Group* UIMissionList::GroupOf(const Toggle* toggle) {
    auto found = std::find_if(childMap.begin(), childMap.end(),
                              [toggle](const Group& group) { return group.toggle && group.toggle == toggle; });
    return found == childMap.end() ? nullptr : &*found;
}
void UIMissionList::Deselect(const Toggle* entry) {
    if (allowSwitchOff && selectedToggle == entry) selectedToggle = nullptr;
}
void UIMissionList::TurnOthersOff(const Toggle* chosen) {
    Toggles all;
    for (auto& group : childMap) all.insert(all.end(), group.children.begin(), group.children.end());
    for (auto& entry : all)
        if (entry && entry != chosen) entry->SetOn(false);
}

Toggle* UIMissionList::AddMissionItem(const std::string& name) {
    Toggle* entry = MakeEntry(missionPrefab, name, true);
    if (!entry) return nullptr;
    Ref<UIMissionList> self = this;
    Ref<Toggle> me = entry;
    entry->onValueChanged.Add([self, me](bool on) {
        if (!self || !me) return;
        if (!on) return self->Deselect(me.Get());
        self->selectedToggle = me;
        self->TurnOthersOff(me.Get());
    });
    missionItemList.push_back(entry);
    return entry;
}

Toggle* UIMissionList::AddMissionDropdownItem(const std::string& name) {
    Toggle* entry = MakeEntry(missionDropdownPrefab, name, true);
    if (!entry) return nullptr;
    childMap.push_back({entry, {}});
    Ref<UIMissionList> self = this;
    Ref<Toggle> me = entry;
    Ref<SceneObject> arrow = entry->Owner().Find("DropdownArrow");
    entry->onValueChanged.Add([self, me, arrow](bool on) {
        if (self && me) self->GroupChanged(*me, arrow.Get(), on);
    });
    entry->Owner().SetActive(false);
    return entry;
}
void UIMissionList::GroupChanged(Toggle& toggle, SceneObject* arrow, bool on) {
    Group* group = GroupOf(&toggle);
    if (!group) return;
    for (auto& child : Toggles(group->children)) {
        if (!child) continue;
        child->SetOn(child == selectedToggle);
        if (child) child->Owner().SetActive(on);
    }
    if (arrow && arrow->Alive()) arrow->GetTransform().SetLocalEuler({0, 0, on ? 90.0f : -90.0f});
    if (!on) return;
    Toggles groups;
    for (auto& other : childMap) groups.push_back(other.toggle);
    for (auto& other : groups)
        if (other) other->SetOn(other == &toggle);
}

Toggle* UIMissionList::AddSubmissionItem(const std::string& name, Toggle* parent) {
    if (!GroupOf(parent)) {
        ZQ::Utility::GameLog::LogError(Owner().Describe() + ": \"" + name +
                                       "\" needs a group of this list as its parent");
        return nullptr;
    }
    Toggle* entry = MakeEntry(subMissionPrefab, name, false);
    if (!entry) return nullptr;
    Ref<UIMissionList> self = this;
    Ref<Toggle> me = entry, group = parent;
    entry->onValueChanged.Add([self, me, group](bool on) {
        if (!self || !me) return;
        if (!on) return self->Deselect(me.Get());
        self->TurnOthersOff(me.Get());
        self->selectedToggle = me;
        if (group) group->SetOn(true);
    });
    GroupOf(parent)->children.push_back(entry);
    parent->Owner().SetActive(true);
    entry->Owner().SetActive(parent->IsOn());
    return entry;
}

void UIMissionList::Clear() {
    auto groups = std::exchange(childMap, {});
    auto entries = std::exchange(missionItemList, {});
    for (auto& group : groups) {
        for (auto& child : group.children)
            if (child) engine::Destroy(&child->Owner());
        if (group.toggle) engine::Destroy(&group.toggle->Owner());
    }
    for (auto& entry : entries)
        if (entry) engine::Destroy(&entry->Owner());
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(UIDropdown) {
    type.Base<engine::Dropdown>();
    type.Summary("A dropdown that scripts fill.");
    type.Fields<&UIDropdown::defaultImage>();
    type.States<&UIDropdown::actionClick, &UIDropdown::actionCancel>();
    type.Methods<&UIDropdown::AddOptionByString, &UIDropdown::AddOption, &UIDropdown::ClearOption,
                 &UIDropdown::GetOptionCount>();
}
DESCRIBE(UIMissionList) {
    type.Base<engine::ToggleGroup>();
    type.Summary("Missions in a column, some in groups that open and close.");
    type.Fields<&UIMissionList::missionPrefab, &UIMissionList::missionDropdownPrefab,
                &UIMissionList::subMissionPrefab>();
    type.States<&UIMissionList::selectedToggle>();
    type.Methods<&UIMissionList::AddMissionItem, &UIMissionList::AddMissionDropdownItem,
                 &UIMissionList::AddSubmissionItem, &UIMissionList::Clear>();
}

GROWS(UIMissionList::childMap);
