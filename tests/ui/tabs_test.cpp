/*
 * Drives a tab group and a toggle with simulated taps and direct calls, and checks which callbacks
 * ran and which objects are shown. Build makes a panel of three tabs whose callbacks write into
 * told, Click taps one of them, and Pages turns the scale of the three pages into a string such as
 * "+--". Since told gathers until Told empties it, a test reads it before the step it wants to
 * judge alone.
 */
#include "ui/controls/tabs.h"

#include "engine/base/log.h"
#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

struct TabsTest : InterfaceTest {
    std::vector<std::string> told;
    UITabGroup* group = nullptr;
    SceneObject* page[3] = {};
    UITab* tab[3] = {};

    /// Three tabs in a row, made from a switched-off panel as templates are.
    void Build(int on = -1) {
        SceneObject* panel = world.NewObject("panel", root, true);
        panel->Rectangle()->Stretch();
        // The tabs get their group, content and first state while the panel is off, so the group
        // meets them complete when SetActive(true) wakes them together.
        panel->SetActive(false);
        group = panel->AddComponent<UITabGroup>();
        for (int i = 0; i < 3; ++i) {
            std::string name(1, char('a' + i));
            page[i] = Box("page " + name, {0, 100, 10, 10});
            tab[i] = Picture(name, {float(100 * i), 0, 90, 50}, {}, panel)->Owner().AddComponent<UITab>();
            tab[i]->group = group;
            tab[i]->content = {page[i]};
            // With the default of -1 no tab starts on and the group turns on the first by itself,
            // which is why OneTabIsOn hears "a!" and "a" before a click.
            tab[i]->_isOn = i == on;
            tab[i]->actionPublic = [this, name] { told.push_back(name + "!"); };
            tab[i]->actionClick = [this, name] { told.push_back(name); };
            tab[i]->actionSelectedClick = [this, name] { told.push_back(name + " again"); };
            tab[i]->actionDisableClick = [this, name] { told.push_back(name + " disabled"); };
        }
        panel->SetActive(true);
        Frame();
    }
    std::vector<std::string> Told() { return std::exchange(told, {}); }
    std::string Pages() {
        std::string shown;
        // A page is hidden by a scale of zero and stays active, so ActiveSelf would not tell the
        // two states apart.
        for (SceneObject* object : page) shown += object->GetTransform().LocalScale().x == 0 ? '-' : '+';
        return shown;
    }
    void Click(int i) { Tap({100.0f * float(i) + 45, 25}); }
};

TEST_F(TabsTest, OneTabIsOn) {
    Build();
    EXPECT_THAT(Told(), ElementsAre("a!", "a"));
    EXPECT_EQ(Pages(), "+--");
    Click(1);
    EXPECT_THAT(Told(), ElementsAre("b!", "b"));
    EXPECT_EQ(Pages(), "-+-");
    EXPECT_FALSE(tab[0]->IsOn());
    Click(1);
    EXPECT_THAT(Told(), ElementsAre("b again"));
    tab[2]->isEnable = false;
    Click(2);
    EXPECT_THAT(Told(), ElementsAre("c disabled"));
    EXPECT_EQ(Pages(), "-+-");
    // With isEnable false a click still reaches actionDisableClick; SetInteractable(false) makes
    // the same tab silent.
    tab[2]->SetInteractable(false);
    Click(2);
    EXPECT_THAT(Told(), IsEmpty());

    SceneObject* extra = Box("extra", {0, 0, 10, 10});
    // content already holds page a, so a size of 2 means the repeated object went in once and
    // nullptr not at all. Tab 0 is off here, hence the zero scale of extra.
    tab[0]->AddContent(extra), tab[0]->AddContent(extra), tab[0]->AddContent(nullptr);
    EXPECT_EQ(tab[0]->content.size(), 2u);
    EXPECT_EQ(extra->GetTransform().LocalScale(), vec3(0));
    EXPECT_TRUE(extra->ActiveSelf());

    // On an inactive object a tab turns on by itself.
    tab[0]->Owner().SetActive(false);
    tab[0]->Set(true);
    EXPECT_TRUE(tab[0]->IsOn() && tab[1]->IsOn());
    EXPECT_THAT(Told(), ElementsAre("a!", "a"));
}

TEST_F(TabsTest, TheChosenOneStaysWhateverWasHidden) {
    // Tab 0 was on when it was hidden. It must come back off, both when it returns alone and when
    // it wakes along with the whole group.
    for (bool wholePage : {false, true}) {
        Build();
        tab[0]->Owner().SetActive(false);
        Click(1);
        Told();
        if (wholePage) group->Owner().SetActive(false);
        tab[0]->Owner().SetActive(true);
        if (wholePage) group->Owner().SetActive(true);
        Frame();
        EXPECT_TRUE(!tab[0]->IsOn() && tab[1]->IsOn()) << wholePage;
        EXPECT_EQ(Pages(), "-+-");

        group->Owner().SetActive(false);
        tab[2]->Set(true);  // by a script, before the page comes
        group->Owner().SetActive(true);
        Frame();
        EXPECT_TRUE(!tab[1]->IsOn() && tab[2]->IsOn());
        EXPECT_EQ(Pages(), "--+");
        EXPECT_THAT(Told(), ElementsAre("c!", "c")) << "the others go off without a word";
        DestroyNow(&group->Owner());
    }
}

TEST_F(TabsTest, AnAuthoredTabWinsAndStrangersAreRefused) {
    Build(2);
    EXPECT_THAT(Told(), ElementsAre("c!", "c"));
    EXPECT_EQ(Pages(), "--+");
    std::vector<std::string> errors;
    // The listener writes into a local vector, so it has to be removed before the test returns.
    int listener = AddLogListener([&](const LogLine& line) { errors.push_back(line.text); });
    group->UnRegisterTab(tab[0]);
    tab[0]->Set(true);
    RemoveLogListener(listener);
    EXPECT_THAT(errors, ElementsAre("Tab is not part of ToggleGroup!"));
    EXPECT_TRUE(tab[2]->IsOn());
}

TEST_F(TabsTest, TogglesFlipAndShowTheirObjects) {
    SceneObject *bright = Box("bright", {0, 0, 1, 1}), *dark = Box("dark", {0, 0, 1, 1});
    auto* toggle = Picture("toggle", {0, 0, 50, 50})->Owner().AddComponent<UIToggle>();
    toggle->brightObject = {bright, nullptr}, toggle->darkObject = {dark};
    std::vector<bool> changes;
    toggle->actionChange = [&](bool on) { changes.push_back(on); };
    Tap({25, 25});
    EXPECT_TRUE(toggle->IsOn() && bright->ActiveSelf() && !dark->ActiveSelf());
    // Set(true) on a toggle that is on already reports no change, so changes holds just the two
    // real flips.
    toggle->Set(true);
    toggle->SetInteractable(false);
    Tap({25, 25});
    EXPECT_TRUE(!bright->ActiveSelf() && dark->ActiveSelf());
    EXPECT_THAT(changes, ElementsAre(true, false));
}
