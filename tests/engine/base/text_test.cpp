/*
 * Checks number printing and parsing, UTF-8 and UTF-16 conversion, and the search for a similar
 * name, by comparing results with fixed values.
 */
#include "engine/base/text.h"

#include <gtest/gtest.h>

namespace engine {

TEST(Text, PrintsShortestNumbersAndKeepsMissingValues) {
    EXPECT_EQ(Print("{} {} {} {}", 0.1f, 1.5, true, "a"), "0.1 1.5 true a");
    // A surplus argument is appended without a space, so 1 and 2 give "12".
    EXPECT_EQ(Print("{}", 1, 2),
              "1"
              "2");
    EXPECT_EQ(Print("{} {}", 1), "1 {}");
}

TEST(Text, ParsesWholeTextsOnly) {
    int32_t value = 7;
    EXPECT_TRUE(Parse(" +12 ", value));
    EXPECT_EQ(value, 12);
    for (auto bad : {"", "12x", "99999999999", "+-1", "1.5"}) EXPECT_FALSE(Parse(bad, value)) << bad;
    EXPECT_EQ(value, 12);
}

TEST(Text, BrokenUtf8BecomesReplacementMarks) {
    EXPECT_EQ(Decode("\xE4\xB8\xAD\xF0\x9F\x98\x80"), U"中😀");
    // A mark stands for a single bad byte: two cut-off bytes give two.
    EXPECT_EQ(Decode("a\xE4\xB8"), std::u32string(U"a\xFFFD\xFFFD"));
    EXPECT_EQ(Decode("\xC0\x80\xED\xA0\x80"), std::u32string(5, U'\xFFFD'));
    EXPECT_EQ(FromUtf16(ToUtf16("中😀")), "中😀");
}

TEST(Text, SuggestsOnlyNearWords) {
    std::vector<std::string> names{"MapLamp", "Camera", "Light"};
    EXPECT_EQ(Nearest("MapLampe", names), "MapLamp");
    EXPECT_EQ(Nearest("Waterfall", names), "");
}
}  // namespace engine
