/*
 * Plays keys, letters and touches into the controls and compares their values, their callbacks and
 * what they show. Input is fed first and handled by the frames that follow, in the order in which
 * it was fed, which decides the control that gets it. ControlsTest wraps that feeding for single
 * keys and for text. Some tests feed several events before one frame, and others pull controls
 * apart while their parts go on living.
 */
#include "engine/ui/dropdown.h"
#include "engine/ui/input_field.h"
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/slider.h"

namespace engine {
using testing::ElementsAre;

struct ControlsTest : InterfaceTest {
    // The second key goes down first and is let go after the frames that handle the main key, so
    // that it still counts as held there.
    void Key(const std::string& key, const std::string& with = "") {
        if (!with.empty()) input.FeedKey(with, true);
        input.FeedKey(key, true), input.FeedKey(key, false);
        Frame(), Frame();
        if (!with.empty()) input.FeedKey(with, false), Frame();
    }
    void Write(const std::string& text) {
        input.FeedText(text);
        Frame();
    }
    // The size of 20 makes a Chinese character 20 pixels wide, which the tests with long lines
    // count on.
    Text* Label(const std::string& name, Rect place, Font* font, SceneObject* parent) {
        auto* text = Box(name, place, parent)->AddComponent<Text>();
        text->SetFont(font);
        text->SetFontSize(20);
        text->SetColor({0, 0, 0, 1});
        return text;
    }
};

TEST_F(ControlsTest, InputFieldEdits) {
    Font* font = ChineseFont();
    Image* box = Picture("field", {100, 100, 300, 40});
    auto* field = box->Owner().AddComponent<InputField>();
    field->textComponent = Label("text", {10, 5, 280, 30}, font, &box->Owner());
    std::vector<std::string> values, ends;
    field->onValueChanged.Add([&](std::string text) { values.push_back(text); });
    field->onEndEdit.Add([&](std::string text) { ends.push_back(text); });
    std::vector<Rect> edited;  // where input methods open their lists; no size: they are off
    input.editText = [&](const Rect* place) { edited.push_back(place ? *place : Rect()); };
    Write("not yet");
    // Letters typed while no field is focused are dropped and don't turn up later.
    EXPECT_EQ(field->GetText(), "");

    Tap({200, 120});
    EXPECT_TRUE(field->IsFocused());
    Write("你好ab");
    Key("left");
    Write("😀");
    EXPECT_EQ(field->GetText(), "你好a😀b");
    // The caret counts characters, not bytes: the emoji is four bytes long and moves it from 3 to
    // 4.
    EXPECT_EQ(field->CaretPosition(), 4);
    Save("input_field");
    Key("backspace");
    Key("home");
    Key("delete");
    EXPECT_EQ(field->GetText(), "好ab");
    Key("a", "left ctrl");
    Key("c", "left ctrl");
    EXPECT_EQ(input.Clipboard(), "好ab");
    Key("end");
    Key("v", "left ctrl");
    EXPECT_EQ(field->GetText(), "好ab好ab");
    Key("left", "left shift"), Key("left", "left shift");
    EXPECT_EQ(field->SelectedText(), "ab");
    // Typing replaces the selected "ab", and what looks like markup stays plain text.
    Write("<b>");
    EXPECT_EQ(field->GetText(), "好ab好<b>");

    // The hook may refuse, replace, or set the whole text.
    field->SetText("");
    field->onValidateInput = [&](const std::string& text, int, char32_t typed) -> char32_t {
        // Must come before std::stoi, which throws on text without a number. Returning 0 refuses
        // the character.
        if (typed < '0' || typed > '9') return 0;
        if (std::stoi(text + char(typed)) <= 20) return typed;
        field->SetText("20");
        return 0;
    };
    // "2" passes, "x" is refused, and "5" would make 25, so the hook sets "20" itself and refuses
    // the key. The caret then stands behind the new text.
    Write("2x5");
    EXPECT_EQ(field->GetText(), "20");
    EXPECT_EQ(field->CaretPosition(), 2);

    Key("return");
    EXPECT_FALSE(field->IsFocused());
    EXPECT_THAT(ends, ElementsAre("20"));
    // One call with the rectangle of the field when the writing begins and one without when it
    // ends; the frames between add none.
    EXPECT_THAT(edited, ElementsAre(Rect{100, 100, 300, 40}, Rect()));
    EXPECT_EQ(values.back(), "20");

    // Escape ends the writing, too, and takes nothing back.
    Tap({200, 120});
    Key("backspace");
    Key("escape");
    EXPECT_FALSE(field->IsFocused());
    EXPECT_EQ(field->GetText(), "2");
    EXPECT_THAT(ends, ElementsAre("20", "2"));

    // Who clears the field at the end of the writing sends what was written all the same.
    std::string sent;
    field->onEndEdit.Add([&](std::string) { field->SetText(""); });
    field->onSubmit.Add([&](std::string text) { sent = text; });
    Tap({200, 120});
    // The field still holds "2" from before, so this makes 20, which the hook lets through.
    Write("0"), Key("return");
    EXPECT_EQ(sent, "20");
}

TEST_F(ControlsTest, LettersFindTheFieldThatATapLeadsTo) {
    auto field = [&](float x) {
        auto* field = Picture("field", {x, 100, 100, 40})->Owner().AddComponent<InputField>();
        field->textComponent = Label("text", {0, 5, 100, 30}, ChineseFont(), &field->Owner());
        return field;
    };
    InputField *first = field(100), *second = field(300);
    std::vector<std::string> sent;
    first->onSubmit.Add([&](std::string text) {
        sent.push_back(text);
        first->SetText("");
        // The field is activated again from inside its own submit, so the letters already waiting
        // in the same frame go on into it.
        first->ActivateInputField();  // goes on
    });
    auto key = [&](const char* name) { input.FeedKey(name, true), input.FeedKey(name, false); };
    // All in one frame.
    input.FeedText("walks"), input.FeedTouch(0, TouchPhase::Began, {150, 120}), input.FeedText("one"), key("backspace");
    Frame(), Frame();
    input.FeedTouch(0, TouchPhase::Ended, {150, 120});
    input.FeedText("ly"), key("return"), input.FeedText("two"), key("return"), input.FeedText("three");
    Frame();
    EXPECT_THAT(sent, ElementsAre("only", "two"));
    // The "!" was typed before the touch and still goes to the first field, "four" to the second,
    // though they arrive together.
    input.FeedText("!"), input.FeedTouch(0, TouchPhase::Began, {350, 120}), input.FeedText("four");
    Frame(), Frame();
    EXPECT_EQ(first->GetText() + " " + second->GetText(), "three! four");
    Touch(TouchPhase::Ended, {350, 120});

    // One whose panel comes some frames after the tap on its button, and one that opens on its own: what was typed
    // before has steered the hero.
    Input::Lead panel;
    Picture("open", {500, 100, 100, 40})->Owner().AddComponent<Button>()->onClick.Add([&] {
        // While this is held, letters typed since the tap wait for the field that the tap leads
        // to.
        panel = input.CurrentLead();
    });
    // The first tap hits the button, so "ab" waits and is added to "four". The second hits
    // nothing: its letters are lost and the text stays the same, which is why both rounds expect
    // "fourab".
    for (float x : {550.0f, 10.0f}) {
        Tap({x, 120});
        Write("a"), Write("b");
        second->ActivateInputField();
        panel = nullptr;
        Frame();
        EXPECT_EQ(second->GetText(), "fourab") << x;
    }
}

TEST_F(ControlsTest, LongLinesShowThePieceAroundTheCaret) {
    Font* font = ChineseFont();
    Image* box = Picture("field", {100, 100, 100, 40});
    auto* field = box->Owner().AddComponent<InputField>();
    field->textComponent = Label("text", {0, 5, 100, 30}, font, &box->Owner());
    Tap({150, 120});
    // Ten characters need 200 pixels and the line has 100, so the text component gets just a piece
    // while the field keeps the whole.
    Write("一二三四五六七八九十");
    EXPECT_THAT(field->textComponent->GetText(), testing::EndsWith("九十"));
    EXPECT_LE(field->textComponent->PreferredWidth(), 100);
    Key("home");
    EXPECT_THAT(field->textComponent->GetText(), testing::StartsWith("一二"));
    // A click beside the second character sets the caret there.
    Tap({100 + 41, 120});
    EXPECT_EQ(field->CaretPosition(), 2);
}

TEST_F(ControlsTest, TogglesInAGroup) {
    SceneObject* holder = Box("group", {0, 0, 800, 600});
    auto* group = holder->AddComponent<ToggleGroup>();
    std::vector<std::string> told;
    Toggle* toggles[3];
    for (int i = 0; i < 3; ++i) {
        toggles[i] = Picture(std::string(1, char('a' + i)), {float(100 * i), 0, 90, 90}, {}, holder)
                         ->Owner()
                         .AddComponent<Toggle>();
        toggles[i]->SetGroup(group);
        // The index is captured by value because the loop variable is gone when the callback runs.
        toggles[i]->onValueChanged.Add(
            [&told, i](bool on) { told.push_back(std::string(1, char('a' + i)) + (on ? " on" : " off")); });
    }
    Tap({50, 50});
    Tap({150, 50});
    Tap({150, 50});  // the last one stays on
    // The toggle that loses its place reports before the new one does, and the third tap reports
    // nothing.
    EXPECT_THAT(told, ElementsAre("a on", "a off", "b on"));
    group->allowSwitchOff = true;
    Tap({150, 50});
    EXPECT_FALSE(group->AnyOn());
    // Changes the state without a callback, so the list below doesn't grow.
    toggles[2]->SetOnSilently(true);
    EXPECT_THAT(told, ElementsAre("a on", "a off", "b on", "b off"));
}

TEST_F(ControlsTest, SliderFollowsTheFinger) {
    Image* track = Picture("slider", {100, 100, 200, 20});
    auto* slider = track->Owner().AddComponent<Slider>();
    Image* handle = Picture("handle", {0, 0, 20, 0}, {}, &track->Owner());
    handle->Owner().Rectangle()->SetAnchoredPosition(vec2(0));
    slider->handleRect = handle->Owner().Rectangle();
    slider->SetMaxValue(10);
    slider->SetWholeNumbers(true);
    slider->SetValue(4);
    Frame();
    // The handle's centre runs along the 200 pixels of the track: 100 + 200 * 4 / 10 = 180.
    EXPECT_NEAR(handle->GetTransform().Position().x, 180, 0.01f);
    // Beside the handle, which ends at 190, so the value jumps to the finger: 102 / 200 * 10 =
    // 5.1, rounded to 5.
    Touch(TouchPhase::Began, {202, 110});
    EXPECT_EQ(slider->Value(), 5);
    // A drag that began on the track goes on far above it, and just x counts. Past the end the
    // value stops at the maximum.
    Touch(TouchPhase::Moved, {262, 500});
    EXPECT_EQ(slider->Value(), 8);
    Touch(TouchPhase::Ended, {999, 110});
    EXPECT_EQ(slider->Value(), 10);
}

/// Scripts may part what belongs together: the rest of a control outlives it, and does nothing any more.
TEST_F(ControlsTest, PartsOutliveTheirControl) {
    auto* bar = Picture("bar", {0, 0, 20, 100})->Owner().AddComponent<ScrollBar>();
    auto* view = Box("view", {100, 100, 100, 100})->AddComponent<ScrollView>();
    view->content = Box("content", {0, -200, 100, 300}, &view->Owner())->Rectangle();
    view->verticalScrollbar = bar;
    // The view was enabled before it had a bar; going off and on runs its enabling again with the
    // bar in place. Clearing the field afterwards leaves the view without a way to find that bar
    // by it.
    view->SetEnabled(false), view->SetEnabled(true);
    view->verticalScrollbar = nullptr;

    auto* dropdown = Picture("dropdown", {300, 300, 100, 40})->Owner().AddComponent<Dropdown>();
    Image* list = Picture("Template", {0, 0, 100, 40}, {}, &dropdown->Owner());
    dropdown->itemTemplate = list->Owner().Rectangle();
    Picture("Item", {0, 0, 100, 40}, {}, &list->Owner())->Owner().AddComponent<Toggle>();
    dropdown->AddOptions({"a", "b"});
    dropdown->Show();
    auto rows = dropdown->Owner().Find("Dropdown List")->GetComponentsBelow<Toggle>();
    ASSERT_EQ(rows.size(), 2u);
    // Moved out of the list, the rows survive the dropdown that made them.
    for (Toggle* row : rows) row->Owner().SetParent(root);

    DestroyNow(&view->Owner()), DestroyNow(&dropdown->Owner());
    Frame();
    // The bar and the rows still change their values, but the controls that listened to them are
    // gone. There is nothing to compare: coming through without a crash is the result.
    bar->SetValue(0.7f);
    for (Toggle* row : rows) row->SetOn(!row->IsOn());
    Frame();
}

TEST_F(ControlsTest, DropdownOpensChoosesAndCloses) {
    Font* font = ChineseFont();
    Image* box = Picture("dropdown", {100, 400, 200, 40});
    auto* dropdown = box->Owner().AddComponent<Dropdown>();
    dropdown->captionText = Label("caption", {0, 0, 200, 40}, font, &box->Owner());
    Image* list = Picture("Template", {0, -40, 200, 40}, {0.9f, 0.9f, 0.9f, 1}, &box->Owner());
    // The pivot at the middle of the upper edge makes the list hang from y 400, the lower edge of
    // the box, and grow downward.
    list->Owner().Rectangle()->SetPivot({0.5f, 1});
    list->Owner().Rectangle()->SetAnchoredPosition({100, 0});
    dropdown->itemTemplate = list->Owner().Rectangle();
    Image* item = Picture("Item", {0, 0, 200, 40}, {1, 1, 1, 1}, &list->Owner());
    item->Owner().AddComponent<Toggle>();
    dropdown->itemText = Label("label", {0, 0, 200, 40}, font, &item->Owner());
    dropdown->AddOptions({"低", "中", "高"});
    std::vector<int> chosen;
    dropdown->onValueChanged.Add([&](int value) { chosen.push_back(value); });
    Frame();
    EXPECT_EQ(dropdown->captionText->GetText(), "低");

    Tap({200, 420});
    EXPECT_TRUE(dropdown->IsOpen());
    Frame();
    Save("dropdown");
    // Rows are 40 high, so the first has its centre at 380 and the third 80 lower. Its index,
    // counted from 0, is 2.
    Tap({200, 380 - 80});  // the third row
    EXPECT_THAT(chosen, ElementsAre(2));
    EXPECT_EQ(dropdown->captionText->GetText(), "高");
    Frame();
    EXPECT_FALSE(dropdown->IsOpen());
    EXPECT_FALSE(box->Owner().Find("Dropdown List"));

    Tap({200, 420});
    // Closes the list without choosing, so the callback isn't called again.
    Tap({700, 50});  // beside it
    EXPECT_FALSE(dropdown->IsOpen());
    EXPECT_THAT(chosen, ElementsAre(2));
}
}  // namespace engine
