/*
 * Checks two text fields: one that refuses emoji and certain signs, and one that holds a quantity.
 * Field builds an image with the wanted field and its text, and Write feeds a piece of text in a
 * single frame, as typing or pasting would. A field must be tapped before Write, since only the
 * selected one takes the input. The tests then compare the whole text, the caret and, for long
 * pastes, the time.
 */
#include "ui/controls/input_fields.h"

#include <ctime>

#include "engine/base/text.h"
#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct InputFieldsTest : InterfaceTest {
    template <class T>
    T* Field(Rect place) {
        T* field = Picture("field", place)->Owner().AddComponent<T>();
        SceneObject* text = Box("text", {0, 0, place.width, place.height}, &field->Owner());
        field->textComponent = text->AddComponent<Text>();
        // The text component has to be set before this first frame of the field.
        Frame();
        return field;
    }
    void Write(const std::string& text) {
        input.FeedText(text);
        Frame();
    }
};

TEST_F(InputFieldsTest, RefusesEmojiAndDingbats) {
    auto* field = Field<UIInputField>({0, 0, 200, 40});
    std::vector<std::string> told;
    field->actionSelect = [&] { told.push_back("select"); };
    field->actionDeselect = [&] { told.push_back("deselect"); };
    Tap({100, 20});
    Write("你a😀\u2701\u2702\u27B0\u27B1b");
    // The refused signs reach from 2702 to 27B0, both included: their neighbours 2701 and 27B1
    // stay, and the emoji goes.
    EXPECT_EQ(field->GetText(), "你a\u2701\u27B1b");
    // Text set by a program is not filtered, so the emoji stays; the letter typed afterwards is
    // not taken.
    field->SetText("😀");
    Write("a");
    EXPECT_EQ(field->GetText(), "😀");
    Tap({700, 500});
    EXPECT_THAT(told, ElementsAre("select", "deselect"));
}

TEST_F(InputFieldsTest, ABookMayBePasted) {
    auto* field = Field<UIInputField>({0, 0, 200, 40});
    field->textComponent->SetFont(ChineseFont());
    Tap({100, 20});
    auto paste = [&](int times) {
        std::string book;
        for (int i = 0; i < times; ++i) book += "你好 books😀\n.,";  // 10 characters that it takes
        field->SetText("");
        const std::clock_t start = std::clock();
        Write("<>");
        // Between the two brackets, so the paste has text on both sides and the caret must end
        // before the last one. It counts characters, not bytes.
        field->SetCaretPosition(1);
        Write(book);
        EXPECT_EQ(Decode(field->GetText()).size(), size_t(times) * 10 + 2);
        EXPECT_EQ(field->CaretPosition(), times * 10 + 1);
        // These 12 bytes are 1 for the bracket, 3 for each Chinese character and 5 for " book".
        EXPECT_EQ(field->GetText().substr(0, 12), "<你好 book");
        Write("x");
        EXPECT_TRUE(field->GetText().ends_with("x>"));
        return double(std::clock() - start);  // of the processor: other programs don't count
    };
    // The time of this first paste is not used, so what is done only once does not count as part
    // of the page.
    paste(100);
    const double page = paste(1000), book = paste(10000);
    // Ten times the text should take about ten times as long. If each letter went through the
    // whole text, it would be about a hundred times; 40 lies between the two.
    EXPECT_LT(book, page * 40) << "each letter costs the whole text";
}

TEST_F(InputFieldsTest, QuantitiesStayInTheirBounds) {
    auto* field = Field<UIItemSplitField>({0, 0, 200, 40});
    Tap({100, 20});
    struct Case {
        std::string before, typed, after;
    };
    // The bounds are 1 and 20: a leading 0 is refused, and 25 becomes 20. The twenty nines are
    // more than 64 bits hold and must end at 20 too, not wrap round. A text that is no number
    // stays as it is.
    for (auto& [before, typed, after] : std::vector<Case>{{"", "0", ""},
                                                          {"", "10", "10"},
                                                          {"2", "5", "20"},
                                                          {"2", "0", "20"},
                                                          {"1", "x9", "19"},
                                                          {"", "99999999999999999999", "20"},
                                                          {"none", "1", "none"}}) {
        field->SetText(before);
        // Past the end of all these texts, which puts the caret behind the last character.
        field->SetCaretPosition(100);
        Write(typed);
        EXPECT_EQ(field->GetText(), after) << before << " + " << typed;
    }
    auto steps = [&](std::string from, void (UIItemSplitField::*step)()) {
        field->SetText(from);
        (field->*step)();
        return field->GetText();
    };
    EXPECT_EQ(steps("19", &UIItemSplitField::Add), "20");
    EXPECT_EQ(steps("20", &UIItemSplitField::Add), "20");
    EXPECT_EQ(steps("2", &UIItemSplitField::Minus), "1");
    EXPECT_EQ(steps("1", &UIItemSplitField::Minus), "1");
    EXPECT_EQ(steps("", &UIItemSplitField::Add), "");
}
