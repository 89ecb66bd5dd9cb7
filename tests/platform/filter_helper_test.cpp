/*
 * Checks FilterHelper, which hides dictionary words and runs of digits in a text. InitDictionary
 * has to come before the filters. FilterWithChar writes one mask for each UTF-16 unit it hides,
 * symbols inside a match included, while FilterWithStr puts one replacement in place of the whole
 * match.
 */
#include "platform/filter_helper.h"

#include <gtest/gtest.h>

#include "support/game_test.h"

namespace ZQ::Utility {

TEST(FilterHelperTest, Masks) {
    FilterHelper filter;
    EXPECT_ANY_THROW(filter.FilterWithChar("ab", "*", 0, {}));
    filter.InitDictionary({"ab", "abc", "ＱＲ", "", "x y", "坏人", "9z"});
    // A second dictionary is ignored, which is why "Good" stays readable below.
    filter.InitDictionary({"good"});
    struct Case {
        const char *text, *masked;
        int digits = 0;
    };
    // The third value is the shortest run of digits to hide: 129 goes at 3, but at 4 it stays and
    // the word 9z matches instead. At 1 a lone digit still stays, and 0 leaves digits alone.
    for (auto [text, masked, digits] : std::vector<Case>{
             {"", ""},
             {"abcd", "**cd"},  // the shortest word
             {"xabc", "x**c"},
             {"a.b", "***"},
             {".ab", "***"},  // symbols in front belong to the word
             {"Good ＡB!", "Good***!"},
             {"Qr ｑＲ", "*****"},
             {"x y", "x y"},  // words with symbols never match
             {"坏 人们", "***们"},
             {"a😀b", "****"},  // a smiley is two units
             {"😀", "😀"},
             {"a", "a"},
             {"call 1234567 or 12345", "call ******* or 12345", 6},
             {"1 22 a9", "1 ** a9", 1},
             {"１２", "**", 2},
             {"129z", "***z", 3},  // digits go first
             {"129z", "12**", 4},
         })
        EXPECT_EQ(filter.FilterWithChar(text, "*", digits, {}), masked) << text;
    EXPECT_EQ(filter.FilterWithChar("ab 123", "*", 2, "#"), "** #");
    // A number as mask is taken as a character code; 42 is the asterisk.
    EXPECT_EQ(filter.FilterWithChar("ab", 42, 0, {}), "**");
}

TEST(FilterHelperTest, Replaces) {
    FilterHelper filter;
    filter.InitDictionary({"abc"});
    using Text = FilterHelper::Text;
    // If one replacement is missing, the other serves for both. With neither, a text without
    // matches still passes, but a match throws.
    for (auto [text, word, number, result] : std::vector<std::tuple<const char*, Text, Text, const char*>>{
             {"xABCx12345x", "-", "(number)", "x-x(number)x"},
             {"abcabc", "long text", {}, "long textlong text"},
             {"abc12345", {}, "#", "##"},
             {"abc12345", "#", {}, "##"},
             {"quiet", {}, {}, "quiet"}})
        EXPECT_EQ(filter.FilterWithStr(text, word, 5, number), result) << text;
    EXPECT_ANY_THROW(filter.FilterWithStr("abc", {}, 0, {}));
    EXPECT_ANY_THROW(filter.FilterWithStr({}, "x", 0, {}));
}

TEST(FilterHelperTest, ListsOfEverySize) {
    FilterHelper none, many;
    // Even an empty list counts as the first dictionary, so "ab" is not added afterwards.
    none.InitDictionary({});
    none.InitDictionary({"ab"});
    EXPECT_EQ(none.FilterWithChar("ab 123", "*", 3, {}), "ab ***");

    // Overlapping words, of which the shortest from the left wins.
    std::vector<std::string> words{"bcde", "abcx", "cd"};
    for (int i = 0; i < 100000; ++i) words.push_back("w" + std::to_string(i) + "w");
    many.InitDictionary(words);
    std::string text;
    for (int i = 0; i < 20000; ++i) text += "w12x ....";
    EXPECT_EQ(many.FilterWithChar(text, "*", 0, {}), text);
    // "w9999 W" matches w9999w across the space and uses up the W, so the 99999w behind it no
    // longer has its first letter.
    EXPECT_EQ(many.FilterWithChar("abcde cde w9999w w9999 W99999w!", "*", 0, {}), "a*******e***************99999w!");
}

TEST(FilterHelperTest, ScriptsShareOne) {
    GameTest game;
    game.StartScripts();
    // Instance is fetched twice, and the second one still knows the dictionary set through the
    // first.
    auto results = game.Lua().DoString(R"(
        ZQ.Utility.FilterHelper.Instance:InitDictionary({"ab"})
        local filter = ZQ.Utility.FilterHelper.Instance
        return filter:FilterWithChar("xab", "*", 0, nil) .. filter:FilterWithStr("ab1234", "-", 4, nil))");
    EXPECT_EQ(results[0].Text(), "x**--");
}
}  // namespace ZQ::Utility
