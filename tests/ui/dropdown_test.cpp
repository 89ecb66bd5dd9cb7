/*
 * Drives a dropdown by simulated taps and a mission list by switching its toggles, then checks
 * captions, callbacks, active states and selection. The fixture builds the small templates that
 * the mission list copies. Parts of a copy are reached again through the names of its children, so
 * those names tie the helpers and the checks together.
 */
#include "ui/controls/dropdown.h"

#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct DropdownTest : InterfaceTest {
    SceneObject* EntryTemplate(const std::string& name) {
        SceneObject* entry = &Picture(name, {0, 0, 100, 20})->Owner();
        entry->AddComponent<Toggle>();
        Box("Text", {0, 0, 100, 20}, entry)->AddComponent<Text>();
        Box("DropdownArrow", {0, 0, 10, 10}, entry);
        entry->SetActive(true);
        return entry;
    }
    // Rounding lets the tests compare the angle exactly; a turn of -90 degrees reads back as 270.
    static float Arrow(Toggle* group) {
        return std::round(group->Owner().Find("DropdownArrow")->GetTransform().LocalEuler().z);
    }
};

TEST_F(DropdownTest, ScriptsFillAndHearIt) {
    auto* dropdown = Picture("dropdown", {100, 400, 200, 40})->Owner().AddComponent<UIDropdown>();
    dropdown->captionText = Box("caption", {0, 0, 200, 40}, &dropdown->Owner())->AddComponent<Text>();
    Image* list = Picture("Template", {0, -100, 200, 40}, {}, &dropdown->Owner());
    dropdown->itemTemplate = list->Owner().Rectangle();
    Picture("Item", {0, 0, 200, 40}, {}, &list->Owner())->Owner().AddComponent<Toggle>();
    std::vector<std::string> told;
    dropdown->actionClick = [&] { told.push_back("open"); };
    dropdown->actionCancel = [&] { told.push_back("cancel"); };
    dropdown->AddOptionByString("低");
    dropdown->AddOption("高");
    Frame();
    EXPECT_EQ(dropdown->captionText->GetText(), "低");
    EXPECT_EQ(dropdown->GetOptionCount(), 2);
    // The button spans 100 to 300 by 400 to 440, so this point is its middle.
    Tap({200, 420});
    EXPECT_TRUE(dropdown->IsOpen());
    Tap({700, 50});  // beside the list
    EXPECT_FALSE(dropdown->IsOpen());
    EXPECT_THAT(told, ElementsAre("open", "cancel"));
    // The chosen index 1 outlives ClearOption: with one option the caption falls back to that one,
    // and once a second arrives index 1 exists again and is shown.
    dropdown->SetValue(1);
    dropdown->ClearOption();
    EXPECT_EQ(dropdown->GetOptionCount(), 0);
    EXPECT_EQ(dropdown->captionText->GetText(), "高");
    dropdown->AddOption("中");
    EXPECT_EQ(dropdown->captionText->GetText(), "中") << "the list is too short for what was chosen";
    dropdown->AddOption("低");
    EXPECT_EQ(dropdown->captionText->GetText(), "低");
}

TEST_F(DropdownTest, MissionsOpenOneGroupAndSelectOneEntry) {
    auto* list = Box("missions", {0, 0, 200, 400})->AddComponent<UIMissionList>();
    list->missionPrefab = EntryTemplate("plain");
    list->missionDropdownPrefab = EntryTemplate("group");
    list->subMissionPrefab = EntryTemplate("sub");
    Toggle* plain = list->AddMissionItem("日常");
    Toggle *main = list->AddMissionDropdownItem("主线"), *side = list->AddMissionDropdownItem("支线");
    EXPECT_EQ(plain->Owner().Find("Text")->GetComponent<Text>()->GetText(), "日常");
    EXPECT_FALSE(main->Owner().ActiveSelf()) << "a group without entries";
    // A group becomes active with its first entry, while the entries stay hidden until the group
    // is switched on.
    Toggle *first = list->AddSubmissionItem("一", main), *second = list->AddSubmissionItem("二", main),
           *other = list->AddSubmissionItem("三", side);
    EXPECT_TRUE(main->Owner().ActiveSelf());
    EXPECT_FALSE(first->Owner().ActiveSelf());

    main->SetOn(true);
    EXPECT_TRUE(first->Owner().ActiveSelf() && second->Owner().ActiveSelf() && !other->Owner().ActiveSelf());
    EXPECT_EQ(Arrow(main), 90);
    first->SetOn(true);
    // Entries of one group exclude each other, yet choosing one leaves the group's own toggle on.
    second->SetOn(true);
    EXPECT_FALSE(first->IsOn());
    EXPECT_EQ(list->selectedToggle, second);
    EXPECT_TRUE(main->IsOn());

    side->SetOn(true);
    EXPECT_FALSE(main->IsOn() || second->Owner().ActiveSelf());
    EXPECT_TRUE(other->Owner().ActiveSelf());
    EXPECT_EQ(Arrow(main), 270);  // -90
    plain->SetOn(true);
    EXPECT_EQ(list->selectedToggle, plain);
    EXPECT_FALSE(side->IsOn() || second->IsOn());

    EXPECT_EQ(list->AddSubmissionItem("?", plain), nullptr);
    // A Ref turns false once its object is gone, so these can be tested after Clear without
    // touching dead objects.
    Ref<Toggle> refs[] = {plain, main, first, other};
    list->Clear();
    Frame();
    for (auto& ref : refs) EXPECT_FALSE(ref);
}
