/*
 * Sends described types through XML, JSON and the stored preferences and compares what comes back.
 * The types are declared first and their DESCRIBE blocks name the fields that the converters walk
 * through. The XML tests cover the round trip and then the texts that must be refused, the JSON
 * test covers writing. The preference tests build on the same XML, which shows in the XmlError
 * they expect. The last test repeats much of this from Lua, where objects and plain tables are
 * told apart by the class passed along. The preferences are shared by the tests, so those that use
 * them clear them first or last.
 */
#include "core/utility/parse_util.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/utility/prefs_util.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace ZQ::Utility {

enum class Loudness { Quiet, Loud = 5 };
struct Channel {
    std::string name;
    float volume = 1;
    bool operator==(const Channel&) const = default;
};
// Holds one field for each kind of value the converters must handle. The initial values matter: a
// field that is absent from the input keeps them, as the script test shows with on and volume.
struct SoundOptions {
    bool on = true;
    int32_t count = 3;
    int64_t player = 0;
    uint64_t mark = 0;
    double exact = 0;
    std::string title;
    Loudness loudness = Loudness::Quiet;
    engine::vec3 place{0};
    std::vector<Channel> channels;
    std::vector<std::string> names;
    std::optional<std::string> note;
    bool operator==(const SoundOptions&) const = default;
};
// A counted object that can point to another of its kind. A null friendly ends the chain when it
// is written.
class Hero : public engine::Counted {
public:
    std::string title = "?";
    int32_t level = 1;
    engine::Ptr<Hero> friendly;
};
// A reference to a live engine object has no XML form, so this type is there to make writing fail.
struct WithObject {
    engine::Ref<engine::Object> object;
};
// Quiet is left without a name here, and a default SoundOptions, which holds it, must still
// survive the round trip.
DESCRIBE(Loudness) {
    type.Value("Loud", Loudness::Loud);
}
DESCRIBE(Channel) {
    type.Fields<&Channel::name, &Channel::volume>();
}
DESCRIBE(SoundOptions) {
    type.Fields<&SoundOptions::on, &SoundOptions::count, &SoundOptions::player, &SoundOptions::mark,
                &SoundOptions::exact, &SoundOptions::title, &SoundOptions::loudness, &SoundOptions::place,
                &SoundOptions::channels, &SoundOptions::names, &SoundOptions::note>();
}
DESCRIBE(Hero) {
    type.Base<engine::Counted>();
    type.Constructor<>();
    type.Fields<&Hero::title, &Hero::level, &Hero::friendly>();
}
DESCRIBE(WithObject) {
    type.Fields<&WithObject::object>();
}

// Every field differs from its default, so a field that is skipped cannot go unnoticed. The player
// number is 2^53 + 1, which a double would round to 2^53. The title has markup characters, a CR LF
// and spaces at both ends, which an XML reader might otherwise normalise or trim. The note is an
// empty string, which must not turn into an absent one.
static SoundOptions Filled() {
    return {.on = false,
            .count = -7,
            .player = 9007199254740993,
            .mark = UINT64_MAX,
            .exact = 0.1,
            .title = " <a> & \"b\"\r\n\t中 ",
            .loudness = Loudness::Loud,
            .place = {1, -2.5f, 0.1f},
            .channels = {{"music", 0.25f}, {"", 0}},
            .names = {"", " ", "x"},
            .note = ""};
}

TEST(ParseUtil, XmlBringsEveryFieldBack) {
    const std::string text = ParseUtil::ToXML(Filled());
    // The root is named after the type, and the fields follow in the order of the description.
    EXPECT_TRUE(
        text.starts_with("<?xml version=\"1.0\" encoding=\"utf-8\"?><SoundOptions><on>false</on><count>-7</count>"))
        << text;
    EXPECT_EQ(ParseUtil::LoadFromXML<SoundOptions>(text), Filled()) << text;
    EXPECT_EQ(ParseUtil::LoadFromXML<SoundOptions>(ParseUtil::ToXML(SoundOptions())), SoundOptions());
    SoundOptions wide;
    // Infinity has no digits to parse, so it needs a spelling that both writer and reader know.
    wide.exact = -INFINITY;
    EXPECT_EQ(ParseUtil::LoadFromXML<SoundOptions>(ParseUtil::ToXML(wide)), wide);
    std::vector<int32_t> numbers{1, 2};
    // A list has no described name of its own: the root is ArrayOf plus the element name, and each
    // entry is an element of that name.
    EXPECT_EQ(ParseUtil::ToXML(numbers),
              "<?xml version=\"1.0\" encoding=\"utf-8\"?><ArrayOfint><int>1</int><int>2</int></ArrayOfint>");
    EXPECT_EQ(ParseUtil::LoadFromXML<std::vector<int32_t>>(ParseUtil::ToXML(numbers)), numbers);

    auto hero = engine::Make<Hero>();
    // Only the title of the outer hero and the level of the inner one are changed. Read back, the
    // titles join to "a?", so the two objects were not mixed up.
    hero->title = "a", hero->friendly = engine::Make<Hero>(), hero->friendly->level = 9;
    auto read = ParseUtil::LoadFromXML<engine::Ptr<Hero>>(ParseUtil::ToXML(hero));
    EXPECT_EQ(read->title + read->friendly->title, "a?");
    EXPECT_EQ(read->friendly->level, 9);
}

TEST(ParseUtil, WrongXmlIsRefused) {
    // Each text breaks one rule. For example 99999999999 is a number but exceeds the int32_t
    // maximum of 2147483647, and a place with x alone lacks its other parts.
    for (auto text :
         {"", "text", "<SoundOptions>", "<Channel/>", "<SoundOptions><count>x</count></SoundOptions>",
          "<SoundOptions><count>99999999999</count></SoundOptions>", "<SoundOptions><on>maybe</on></SoundOptions>",
          "<SoundOptions><place><x>1</x></place></SoundOptions>", "<SoundOptions><title><b/></title></SoundOptions>"})
        EXPECT_THROW(ParseUtil::LoadFromXML<SoundOptions>(text), XmlError) << text;
    // A byte order mark, a namespace attribute, blanks between elements and an unknown element are
    // all tolerated. Plain text and CDATA are joined, so "a" and "<" give "a<".
    EXPECT_EQ(ParseUtil::LoadFromXML<SoundOptions>(
                  "\xEF\xBB\xBF<SoundOptions xmlns:a='b'> <title>a<![CDATA[<]]></title> <other/></SoundOptions>")
                  .title,
              "a<");
    EXPECT_THROW(ParseUtil::ToXML(WithObject()), XmlError);
}

TEST(ParseUtil, JsonCompactAndPretty) {
    // The enum is written as its number 5, the vector as an array and the absent note as null. The
    // float 0.1f must appear as 0.1, without the extra digits that widening it to double would
    // bring.
    SoundOptions options{.count = 1, .loudness = Loudness::Loud, .channels = {{"a", 0.1f}}};
    EXPECT_EQ(
        ParseUtil::ToJson(options, false),
        R"({"on":true,"count":1,"player":0,"mark":0,"exact":0,"title":"","loudness":5,"place":[0,0,0],"channels":[{"name":"a","volume":0.1}],"names":[],"note":null})");
    EXPECT_EQ(ParseUtil::ToJson(options.channels, true),
              "[\n    {\n        \"name\": \"a\",\n        \"volume\": 0.1\n    }\n]");
}

TEST(PrefsUtil, BooleansObjectsAndDefaults) {
    // The preferences outlive a single test, and the defaults below only show when no value is
    // stored.
    engine::ThePreferences().DeleteAll();
    // A boolean is stored as the integer 1 or 0 and can be read as one. A stored 0 wins over the
    // default 5.
    PrefsUtil::SetBool("k", true);
    EXPECT_EQ(PrefsUtil::GetInt("k", 0), 1);
    PrefsUtil::SetBool("k", false);
    EXPECT_EQ(PrefsUtil::GetInt("k", 5), 0);
    // Only 1 counts as true. With 2 or -1 the answer is false although the default is true,
    // because a value is present.
    for (int other : {2, -1}) {
        PrefsUtil::SetInt("k", other);
        EXPECT_FALSE(PrefsUtil::GetBool("k", true));
    }
    EXPECT_TRUE(PrefsUtil::GetBool("none", true));
    EXPECT_FALSE(PrefsUtil::GetBool("none", false));
    EXPECT_EQ(PrefsUtil::GetObject("none", Filled()), Filled());
    // An empty stored string counts as no object and gives the default, without an XmlError.
    PrefsUtil::SetString("object", "");
    EXPECT_EQ(PrefsUtil::GetObject("object", Filled()), Filled());
    PrefsUtil::SetObject("object", Filled());
    EXPECT_EQ(PrefsUtil::GetObject<SoundOptions>("object"), Filled());
    // The refused write must not touch the entry, so the object stored before is still there on
    // the next line.
    EXPECT_THROW(PrefsUtil::SetObject("object", WithObject()), XmlError);
    EXPECT_EQ(PrefsUtil::GetObject<SoundOptions>("object"), Filled());
    // Text of another type is an error here and does not fall back to a default.
    EXPECT_THROW(PrefsUtil::GetObject<Channel>("object"), XmlError);
}

TEST(PrefsUtil, ScriptsKeepObjects) {
    engine::Interpreter lua;
    // The list loop contains itself, and its second entry must come out as null or the writer
    // would never finish. The default 5 for "nobody" comes back as it is, though it is no Hero.
    auto results = lua.DoString(R"(
        local Hero, prefs, parse = ZQ.Utility.Hero, ZQ.Utility.PrefsUtil, ZQ.Utility.ParseUtil
        local hero = Hero(); hero.level = 12
        prefs.SetObject("hero", hero, Hero)
        local loop = {1}; loop[2] = loop
        return prefs.GetObject("hero", Hero, nil).level, prefs.GetObject("nobody", Hero, 5), prefs.GetString("nobody"),
               prefs.GetFloat("nobody", 0.5), parse.ToJson({a = {1, "x", true}}), parse.ToJson(loop), parse.ToJson(hero, false),
               parse.LoadFromXML(parse.ToXML(hero, Hero), Hero).title)");
    // The empty braces stand for nil: GetString was given no default for a key that is not stored.
    EXPECT_EQ(results, (std::vector<engine::Value>{12.0,
                                                   5.0,
                                                   {},
                                                   0.5,
                                                   R"({"a":[1,"x",true]})",
                                                   "[1,null]",
                                                   R"({"title":"?","level":12,"friendly":null})",
                                                   "?"}));
    // Records, which are plain tables, go with their class.
    results = lua.DoString(R"(
        local Options, prefs, parse = ZQ.Utility.SoundOptions, ZQ.Utility.PrefsUtil, ZQ.Utility.ParseUtil
        prefs.SetObject("options", { count = 12, channels = { { name = "sea" } } }, Options)
        local read = prefs.GetObject("options", Options, nil)
        return read.count, read.on, read.channels[1].name, read.channels[1].volume,
               parse.LoadFromXML(parse.ToXML({ title = "a" }, Options), Options).title,
               pcall(parse.ToXML, { title = "a" }), pcall(parse.ToXML, nil, Options), pcall(parse.ToXML, {}, Hero))");
    // Lua cuts every call but the last in a list down to one value, so the first two pcalls give
    // just false. The last one gives false and its message. That message is compared with itself,
    // which leaves its wording open.
    EXPECT_EQ(results, (std::vector<engine::Value>{12.0, true, "sea", 1.0, "a", false, false, false, results.back()}));
    engine::ThePreferences().DeleteAll();
}

}  // namespace ZQ::Utility
