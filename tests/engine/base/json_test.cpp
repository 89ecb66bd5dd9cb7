/*
 * Parses, edits and writes Json values and compares the exact text, error places and lookups.
 * Strict rules are the default, and JsonRules::Written also takes comments and trailing commas.
 * The last test works on a list of 100000 members, which is read by several threads and then
 * changed, copied and moved, so that lookups by name must keep up with each change.
 */
#include "engine/base/json.h"

#include <gtest/gtest.h>

#include <limits>
#include <thread>

#include "engine/base/text.h"

namespace engine {

TEST(Json, KeepsOrderLinesAndExactNumbers) {
    Json json = Json::Parse(
        "\xEF\xBB\xBF{\"z\": 1,\n \"a\": [18446744073709551615, -9223372036854775808,\n 0.1, 1e3, -0],"
        "\"t\": \"\\u4e2d\\ud83d\\ude00\\n/\"}",
        "x");
    EXPECT_EQ(json.Compact(),
              "{\"z\":1,\"a\":[18446744073709551615,-9223372036854775808,0.1,1000,-0],\"t\":\"中😀\\n/\"}");
    EXPECT_EQ(json["a"].line, 2);
    EXPECT_EQ(json["a"][2].line, 3);
    EXPECT_EQ(Json::Parse(json.Pretty(), "y"), json);
    // A number outside the asked type gives the fallback: -9223372036854775808 isn't unsigned, and
    // 18446744073709551615 is too large for Int. 1e3 is whole, so Int takes it.
    EXPECT_EQ(json["a"][1].UInt(5), 5u);
    EXPECT_EQ(json["a"][0].Int(5), 5);
    EXPECT_EQ(json["a"][3].Int(), 1000);
    // A missing member can be indexed further, so a long path needs no check at each step.
    EXPECT_EQ(json["none"]["deeper"][4].Text("fallback"), "fallback");
    EXPECT_EQ(json["z"].Text("no text"), "no text");
}

TEST(Json, SaysWhereAFileIsWrong) {
    struct Case {
        const char* text;
        const char* error;
    };
    for (auto [text, error] :
         {Case{"{\"a\": 1,\n \"b\" 2}", "f:2:6: a ':'"}, Case{"[1, 2", "f:1:6: a ','"},
          Case{"", "f:1:1: the text ends"}, Case{"[1]\n]", "f:2:1: nothing may follow"},
          Case{"[\"ab\n\"]", "f:1:2: this text has no closing quote"}, Case{"[01]", "f:1:2: a number can't"},
          Case{"[1.]", "f:1:2: digits"}, Case{"[nul]", "f:1:2: a value"}, Case{"[1,]", "f:1:4: a value"},
          Case{"// a\n1", "f:1:1: a value"}, Case{"\"\\u12g4\"", "f:1:6: four"}, Case{"\"\\x\"", "f:1:3: no such"},
          Case{"[-]", "f:1:2: a value"}, Case{"\"\\", "f:1:1: this text"}}) {
        try {
            Json::Parse(text, "f");
            ADD_FAILURE() << text;
        } catch (const JsonError& e) {
            EXPECT_EQ(std::string(e.what()).substr(0, strlen(error)), error) << text;
        }
    }
    // Nesting has to be refused by depth, because a parser that calls itself a million times deep
    // would run out of stack.
    EXPECT_THROW(Json::Parse(std::string(1000000, '['), "f"), JsonError);
    EXPECT_EQ(Json::Parse("// who\n{\"a\": [1, 2, ], // \"b\"\n}//", "f", JsonRules::Written).Compact(),
              "{\"a\":[1,2]}");
}

TEST(Json, WritesWhatEveryReaderTakes) {
    Json json;
    json.Set("f", 0.1f).line = 3;
    json.Set("broken", "a\xFF\x01\"");
    json.Set("nan", std::numeric_limits<double>::quiet_NaN());
    // Setting a name again replaces the value but keeps its first place, and the float is written
    // as 0.2, not with the digits a double would show.
    json.Set("f", 0.2f);
    json.Set("list", Json::Array{1, 2.5}).Add(Json::Object());
    // The byte FF isn't valid UTF-8 and becomes the replacement character; NaN has no form in JSON
    // and becomes null.
    EXPECT_EQ(json.Compact(), "{\"f\":0.2,\"broken\":\"a\xEF\xBF\xBD\\u0001\\\"\",\"nan\":null,\"list\":[1,2.5,{}]}");
    json.Remove("broken");
    EXPECT_EQ(json.Pretty(), "{\n  \"f\": 0.2,\n  \"nan\": null,\n  \"list\": [\n    1,\n    2.5,\n    {}\n  ]\n}\n");
    // A list of plain values stays on one line, unlike the one above that holds an object.
    EXPECT_EQ(Json(Json::Array{1, 2}).Pretty(), "[1, 2]\n");
}

TEST(Json, FindsMembersOfLongListsAfterEveryChange) {
    std::string text = "{\"same\":1";
    for (int i = 0; i < 100000; ++i) text += Print(",\"bundles/{}.bundle\":{\"md5\":\"{}\",\"size\":{}}", i, i * 7, i);
    Json json = Json::Parse(text + ",\"same\":2}", "list");
    std::vector<std::thread> readers;
    for (int t = 0; t < 3; ++t)
        readers.emplace_back([&json, t] {
            // Thread t takes t, t + 3, t + 6 and so on, so all three search the same value at once
            // and together cover each member.
            for (int i = t; i < 100000; i += 3) ASSERT_EQ(json[Print("bundles/{}.bundle", i)]["size"].Int(-1), i);
        });
    for (auto& reader : readers) reader.join();
    // The name stands both first and last in the text, and the later value wins.
    EXPECT_EQ(json["same"].Int(), 2);
    for (int i = 0; i < 100000; ++i) json.Set(Print("more/{}", i), i);
    EXPECT_EQ(json["more/99999"].Int(), 99999);
    EXPECT_TRUE(json.Remove("bundles/0.bundle"));
    Json copy = json, moved = std::move(json);
    // The fallback of -1 tells a stored 0 from a missing member.
    EXPECT_EQ(copy["more/0"].Int(-1), 0);
    EXPECT_FALSE(moved.Has("bundles/0.bundle"));
    EXPECT_EQ(moved["bundles/1.bundle"]["md5"].Text(), "7");
}
}  // namespace engine
