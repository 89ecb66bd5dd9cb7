#pragma once
#include <vector>

#include "engine/ui/dropdown.h"

/// A dropdown that scripts fill.
/// Example: quality->AddOptionByString("高"); quality->actionCancel = [] { ... };
class UIDropdown : public engine::Dropdown {
public:
    using Callback = engine::Callback<void()>;
    engine::Ref<engine::Sprite> defaultImage;  // of options added with AddOption
    Callback actionClick;                      // opened by a click
    Callback actionCancel;                     // cancelled, or clicked beside the list

    void AddOptionByString(const std::string& str) { engine::Dropdown::AddOption({str, nullptr}); }
    void AddOption(const std::string& str) { engine::Dropdown::AddOption({str, defaultImage}); }
    /// The value shown stays until the next change.
    void ClearOption() { options.clear(); }
    int GetOptionCount() const { return int(options.size()); }

    void OnPointerClick(engine::PointerEventData& data) override;
    void OnCancel(engine::EventData& data) override;
    void WhenDestroyed() override { actionClick = actionCancel = nullptr; }

protected:
    engine::SceneObject* CreateBlocker(engine::Canvas& rootCanvas) override;
};

/// Missions in a column: plain entries, and groups that open to show entries of their own. One entry is selected at a
/// time, one group is open at a time; a group without entries is not shown.
/// The templates carry a toggle, a text on the child "Text", and groups an arrow on the child "DropdownArrow".
/// Example:
///     engine::Toggle* main = list->AddMissionDropdownItem("主线");
///     list->AddSubmissionItem("击败史莱姆", main);
class UIMissionList : public engine::ToggleGroup {
public:
    engine::Ref<engine::SceneObject> missionPrefab, missionDropdownPrefab, subMissionPrefab;
    engine::Ref<engine::Toggle> selectedToggle;

    engine::Toggle* AddMissionItem(const std::string& name);
    engine::Toggle* AddMissionDropdownItem(const std::string& name);
    /// `parent` is a group of this list.
    engine::Toggle* AddSubmissionItem(const std::string& name, engine::Toggle* parent);
    void Clear();

private:
    using Toggles = std::vector<engine::Ref<engine::Toggle>>;
    struct Group {
        engine::Ref<engine::Toggle> toggle;
        Toggles children;
    };
    Group* GroupOf(const engine::Toggle* toggle);
    engine::Toggle* MakeEntry(const engine::Ref<engine::SceneObject>& prefab, const std::string& name, bool joins);
    void GroupChanged(engine::Toggle& group, engine::SceneObject* arrow, bool on);
    void Deselect(const engine::Toggle* entry);
    void TurnOthersOff(const engine::Toggle* chosen);

    std::vector<Group> childMap;  // in order of adding
    Toggles missionItemList;
};
