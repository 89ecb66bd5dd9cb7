/*
 * Tests the pb module with schemas that protoc compiles while the test runs. Reference builds
 * messages from text with the protobuf library, PbScript runs Lua with the module loaded, and most
 * tests compare what the two make of the same bytes. Both take their types from Schemas, so they
 * can't drift apart. Options, hooks and loaded types stay in a PbScript from one call to the next,
 * so the order of the lines within a test matters.
 */
#include "engine/script/pb/pb.h"

#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/stubs/logging.h>
#include <google/protobuf/text_format.h>
#include <google/protobuf/util/message_differencer.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <lua.hpp>
#include <random>

#include "engine/script/int64.h"

/// protoc compiles the schemas below, and its own library writes and reads the bytes that ours are compared with.
namespace engine {
namespace {

// Covers what proto2 alone has, such as groups, required fields, extensions and defaults. MAGE and
// WIZARD share the number 5, so reading must settle on one name. The fields end and function are
// reserved words in Lua, and end has the greatest field number there is. Loose and Tight differ
// only in packing.
constexpr const char* oldSchema = R"(syntax = "proto2"; package old;
enum Job { option allow_alias = true; NONE = 0; MAGE = 5; WIZARD = 5; ROGUE = -3; }
message Point { required float x = 1; optional float y = 2 [default = -1.5]; optional Point next = 3; }
message All {
  optional double d = 1; optional float f = 2; optional int64 i64 = 3; optional uint64 u64 = 4; optional int32 i32 = 5;
  optional fixed64 x64 = 6; optional fixed32 x32 = 7; optional bool b = 8; optional string s = 9; optional bytes raw = 10;
  optional uint32 u32 = 11; optional Job job = 12; optional sfixed32 y32 = 13; optional sfixed64 y64 = 14;
  optional sint32 z32 = 15; optional sint64 z64 = 16; optional Point point = 17;
  repeated int32 loose = 18; repeated sint64 tight = 19 [packed = true]; repeated string names = 20;
  repeated Point points = 21; repeated Job jobs = 22; repeated double doubles = 23 [packed = true];
  optional group Bag = 24 { optional int32 size = 1; repeated group Item = 2 { optional string name = 1; } }
  oneof pick { int32 number = 30; string text = 31; Point place = 32; }
  map<string, int32> counts = 33; map<int64, Point> spots = 34; map<bool, Job> flags = 35;
  optional int32 end = 536870911; optional int32 function = 1000;
  extensions 2000 to 3000;
}
extend All { optional string extra = 2001; }
message Defaults {
  optional int32 n = 1 [default = 7]; optional string s = 2 [default = "a\"b"]; optional bytes r = 3 [default = "\001\377"];
  optional Job job = 4 [default = MAGE]; optional int32 bare = 5; repeated int32 list = 6;
  optional int64 id = 7 [default = 9007199254740993]; optional double big = 8 [default = inf]; optional bool yes = 9 [default = true];
}
message Loose { repeated int32 values = 1; repeated fixed32 fixed = 2; repeated Job jobs = 3; }
message Tight { repeated int32 values = 1 [packed = true]; repeated fixed32 fixed = 2 [packed = true]; repeated Job jobs = 3 [packed = true]; }
)";

// Stops inside the message Wide on purpose; WideSchema adds its fields and the closing brace.
constexpr const char* newSchema = R"(syntax = "proto3"; package game;
enum Mood { CALM = 0; ANGRY = 1; }
message Item { int32 id = 1; string name = 2; }
message Actor {
  int64 id = 1; string name = 2; float hp = 3; bool alive = 4; Mood mood = 5; Item weapon = 6; repeated Item bag = 7;
  repeated int32 buffs = 8; map<int32, string> titles = 9; optional int32 team = 10; bytes raw = 11;
  oneof target { int64 actor = 12; Item item = 13; }
}
message Wide {
)";

// The 130 fields have the numbers 7, 14 and so on up to 910, so there are many fields and gaps
// between their numbers.
std::string WideSchema() {
    std::string text = newSchema;
    for (int i = 1; i <= 130; ++i) text += "int32 f" + std::to_string(i) + " = " + std::to_string(i * 7) + ";\n";
    return text + "}\n";
}

// Needs protoc on the path and a /tmp that can be written. Returns the descriptor set, or an empty
// text if there is no folder or protoc wrote nothing.
std::string Compiled(const std::string& name, const std::string& schema) {
    // An array and not a pointer, because mkdtemp writes the final name over the X's.
    char folder[] = "/tmp/pb_test_XXXXXX";
    if (!mkdtemp(folder)) return {};
    std::string base = std::string(folder) + "/";
    // The stream is a temporary, closed at the end of this statement, so protoc finds the whole
    // text on the disk.
    std::ofstream(base + name) << schema;
    std::string command = "protoc -I" + base + " --descriptor_set_out=" + base + "out " + base + name;
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::ifstream file(base + "out", std::ios::binary);
    // Without the extra parentheses this line would declare a function.
    std::string bytes((std::istreambuf_iterator<char>(file)), {});
    std::filesystem::remove_all(folder);
    return bytes;
}

// protoc runs at the first call, once for both files, and later callers share the result. Two sets
// in a row read as one because protobuf appends repeated fields when it merges.
const std::string& Schemas() {
    // Descriptor sets may be put one behind the other.
    static const std::string bytes = Compiled("old.proto", oldSchema) + Compiled("new.proto", WideSchema());
    return bytes;
}

/// protoc's own library, without generated classes.
class Reference {
public:
    Reference() {
        google::protobuf::FileDescriptorSet set;
        set.ParseFromString(Schemas());
        for (const auto& file : set.file()) pool.BuildFile(file);
    }
    // The name is given without a leading dot and must be one of those in Schemas, as the
    // descriptor is used unchecked. The message must not outlive this object, whose factory made
    // it.
    std::unique_ptr<google::protobuf::Message> New(const std::string& type) {
        auto* descriptor = pool.FindMessageTypeByName(type);
        return std::unique_ptr<google::protobuf::Message>(factory.GetPrototype(descriptor)->New());
    }
    // The text is in protobuf's text format. Written as partial, so a required field may be
    // missing.
    std::string Bytes(const std::string& type, const std::string& text) {
        auto message = New(type);
        EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, message.get())) << text;
        return message->SerializePartialAsString();
    }

private:
    // Must stand before the factory, which gets its address and has to be destroyed first.
    google::protobuf::DescriptorPool pool;
    google::protobuf::DynamicMessageFactory factory{&pool};
};

/// A Lua state whose memory the address sanitizer watches.
class PbScript {
public:
    // Loads the module as pb and the functions for raw memory as unsafe, then the helpers and both
    // schemas.
    PbScript() {
        auto allocate = [](void*, void* block, size_t, size_t size) -> void* {
            // Size 0 asks for the block to be freed and null returned. Going to malloc's own
            // functions lets the sanitizer see every block.
            return size ? std::realloc(block, size) : (std::free(block), nullptr);
        };
        L = lua_newstate(allocate, nullptr);
        luaL_openlibs(L);
        OpenPb(L);
        lua_setglobal(L, "pb");
        OpenPbUnsafe(L);
        lua_setglobal(L, "unsafe");
        // show writes a table with its keys sorted by their text, so equal tables give equal
        // texts. The order is that of texts, 10 before 2. fails returns the error, or "no error"
        // if there was none.
        Run(R"(
            function show(v)
                if type(v) == "string" then return string.format("%q", v) end
                if type(v) ~= "table" then return tostring(v) end
                local keys, out = {}, {}
                for k in pairs(v) do keys[#keys + 1] = k end
                table.sort(keys, function(a, b) return tostring(a) < tostring(b) end)
                for i, k in ipairs(keys) do out[i] = tostring(k) .. "=" .. show(v[k]) end
                return "{" .. table.concat(out, " ") .. "}"
            end
            jit.off(show)   -- its loop over pairs, see load_chunk.h
            function fails(f, ...)
                local good, why = pcall(f, ...)
                return good and "no error" or why
            end)");
        Set("schemas", Schemas());
        // pb.load also returns the position behind what it read. With everything used up that is
        // #schemas + 1, hence "true1".
        EXPECT_EQ(Run("local good, at = pb.load(schemas) return tostring(good) .. (at - #schemas)"), "true1");
    }
    ~PbScript() { lua_close(L); }

    void Set(const char* name, std::string_view value) {
        lua_pushlstring(L, value.data(), value.size());
        lua_setglobal(L, name);
    }
    // Returns the result as a text, or the error message if the script fails; a failure thus shows
    // up in the comparison. Results that are neither texts nor numbers give an empty text.
    std::string Run(const std::string& script) {
        std::string result;
        if (luaL_dostring(L, script.c_str()) || lua_isstring(L, -1)) {
            size_t size;
            const char* text = lua_tolstring(L, -1, &size);
            result.assign(text, size);
        }
        // The text was copied above, as Lua may free it once it is off the stack.
        lua_settop(L, 0);
        return result;
    }
    // Shows the first value alone if the expression has several; tests put braces round a call to
    // see the others.
    std::string Show(const std::string& expression) { return Run("return show(" + expression + ")"); }

    lua_State* L;
};
}  // namespace

// Each case gives one message twice, in protobuf's text format and as a Lua table. The library's
// bytes must decode to the table, and the table must encode to the library's message.
TEST(Pb, AgreesWithProtocInBothDirections) {
    struct {
        const char *type, *text, *table;
        bool oneOrder = true;  // a map's entries may be written in any order
    } cases[] = {
        {"old.All", "", "{}"},
        {"old.All",
         "d: 0.1 f: 0.5 i64: -1 u64: 0 i32: -2147483648 x64: 1 x32: 4294967295 b: true s: 'h\\303\\251' raw: 'a\\000b'",
         "{d=0.1, f=0.5, i64=-1, u64=0, i32=-2147483648, x64=1, x32=4294967295, b=true, s='h\\195\\169', raw='a\\0b'}"},
        {"old.All", "u32: 4294967295 job: MAGE y32: -1 y64: -2 z32: -2147483648 z64: -3 b: false",
         "{u32=4294967295, job='MAGE', y32=-1, y64=-2, z32=-2147483648, z64=-3, b=false}"},
        {"old.All", "d: inf f: -inf", "{d=1/0, f=-1/0}"},
        {"old.All", "point { x: 1 next { x: 2 next { x: 3 } } }", "{point={x=1, next={x=2, next={x=3}}}}"},
        {"old.All",
         "loose: 1 loose: -1 tight: 5 tight: -300 names: 'a' names: '' jobs: MAGE jobs: ROGUE doubles: 1 doubles: 2.5",
         "{loose={1, -1}, tight={5, -300}, names={'a', ''}, jobs={'MAGE', 'ROGUE'}, doubles={1, 2.5}}"},
        {"old.All", "points { x: 1 } points { x: 2 y: 3 }", "{points={{x=1}, {x=2, y=3}}}"},
        {"old.All", "Bag { size: 3 Item { name: 'a' } Item { } }", "{bag={size=3, item={{name='a'}, {}}}}"},
        {"old.All", "number: 0", "{pick='number', number=0}"},
        {"old.All", "place { x: 1 }", "{pick='place', place={x=1}}"},
        {"old.All", "counts { key: 'a' value: 1 } counts { key: '' value: 0 }", "{counts={a=1, ['']=0}}", false},
        {"old.All", "spots { key: 5 value { x: 1 } } flags { key: true value: ROGUE }",
         "{spots={[5]={x=1}}, flags={[true]='ROGUE'}}"},
        {"old.All", "end: 1 function: 2 [old.extra]: 'more'", "{['end']=1, ['function']=2, extra='more'}"},
        {"game.Wide", "f1: 1 f48: 48 f49: 49 f96: 96 f97: 97 f130: 130",
         "{f1=1, f48=48, f49=49, f96=96, f97=97, f130=130}"},
        {"game.Actor",
         "id: 1 name: 'Ann' hp: 2.5 alive: true mood: ANGRY weapon { } bag { id: 1 } bag { } buffs: 0 buffs: 300 team: "
         "0",
         "{id=1, name='Ann', hp=2.5, alive=true, mood='ANGRY', weapon={}, bag={{id=1}, {}}, buffs={0, 300}, team=0}"},
        {"game.Actor", "titles { key: 3 value: 'x' } actor: 0", "{titles={[3]='x'}, target='actor', actor=0}"},
    };
    Reference reference;
    PbScript script;
    // Otherwise the proto3 cases would show fields that the bytes don't contain, with zeros and
    // empty texts.
    script.Run("pb.option 'no_default_values'");
    for (const auto& [type, text, table, oneOrder] : cases) {
        std::string bytes = reference.Bytes(type, text);
        script.Set("bytes", bytes);
        EXPECT_EQ(script.Show("pb.decode('" + std::string(type) + "', bytes)"), script.Show(table)) << text;
        // The leading dot is there to try both ways of naming a type; decoding above goes without
        // it.
        std::string ours = script.Run("return pb.encode('." + std::string(type) + "', " + table + ")");
        // The module is held to the library's very bytes, unless a map with two entries leaves the
        // order open. For such a map the comparison of messages below decides.
        EXPECT_TRUE(!oneOrder || ours == bytes) << text;
        auto message = reference.New(type), expected = reference.New(type);
        EXPECT_TRUE(message->ParsePartialFromString(ours)) << ours;
        expected->ParsePartialFromString(bytes);
        EXPECT_TRUE(google::protobuf::util::MessageDifferencer::Equals(*message, *expected)) << message->DebugString();
    }
}

// A reader must accept both forms whatever the schema says. So each text is read with the other
// type.
TEST(Pb, ReadsPackedAndLooseListsAlike) {
    Reference reference;
    PbScript script;
    const char* text = "values: 1 values: -1 values: 300 fixed: 7 fixed: 8 jobs: MAGE jobs: ROGUE";
    script.Set("loose", reference.Bytes("old.Loose", text));
    script.Set("tight", reference.Bytes("old.Tight", text));
    auto expected = script.Show("{values={1, -1, 300}, fixed={7, 8}, jobs={'MAGE', 'ROGUE'}}");
    EXPECT_EQ(script.Show("pb.decode('old.Loose', tight)"), expected);
    EXPECT_EQ(script.Show("pb.decode('old.Tight', loose)"), expected);
    // Three pieces with three values each are joined into one list of 9, though their forms
    // alternate.
    EXPECT_EQ(script.Run("return #pb.decode('old.Tight', tight .. loose .. tight).values"), "9");
}

// 9007199254740993 is 2^53 + 1, the first whole number that a double can't hold. If it went
// through a plain Lua number anywhere, it would come back as ...992.
TEST(Pb, LongIdsSurviveAndServeAsKeys) {
    Reference reference;
    PbScript script;
    const char* text =
        "i64: 9007199254740993 u64: 18446744073709551615 y64: -9223372036854775808 "
        "spots { key: 9007199254740993 value { x: 4 } }";
    std::string bytes = reference.Bytes("old.All", text);
    script.Set("bytes", bytes);
    // m.i64 and the map's key were read separately, yet the one must find the entry of the other.
    EXPECT_EQ(script.Run("m = pb.decode('old.All', bytes) return m.spots[m.i64].x .. ' ' .. tostring(m.u64)"),
              "4 18446744073709551615");
    EXPECT_EQ(script.Run("return pb.encode('old.All', m)"), bytes);
    // A text with # in front stands for a number, so '#5' is the enum's MAGE. The long number
    // becomes all its digits in a text field, but is rounded in a double.
    EXPECT_EQ(script.Show("pb.decode('old.All', pb.encode('old.All', {job='#5', s=m.u64, d=m.u64}))"),
              "{d=1.844674407371e+19 job=\"MAGE\" s=\"18446744073709551615\"}");
    // The option stays on for the lines that follow. Now the ids are texts, and encoding must
    // still turn them into the same bytes.
    EXPECT_EQ(script.Show("(function() pb.option 'int64_as_string' m = pb.decode('old.All', bytes) return m end)()"),
              "{i64=\"#9007199254740993\" spots={#9007199254740993={x=4}} u64=\"#18446744073709551615\" "
              "y64=\"#-9223372036854775808\"}");
    EXPECT_EQ(script.Run("return pb.encode('old.All', m)"), bytes);
    // A negative number is written as a sign and its amount, not as the bits of its complement.
    EXPECT_EQ(script.Run("pb.option 'int64_as_hexstring' m = pb.decode('old.All', bytes) return m.u64 .. m.y64"),
              "#0xFFFFFFFFFFFFFFFF#-0x8000000000000000");
    EXPECT_EQ(script.Run("return pb.encode('old.All', m)"), bytes);
    // Number fields take texts with or without #, and a text field takes a number. For the
    // fixed32, -1 wraps to 4294967295.
    EXPECT_EQ(script.Show("pb.decode('old.All', pb.encode('old.All', {i32='#12', u32='13', x32=-1, s=5}))"),
              "{i32=12 s=\"5\" u32=13 x32=4294967295}");
}

// Two messages one behind the other mean their merger. Decoding into a table that is already
// filled must give the same.
TEST(Pb, MergesAsProtocDoes) {
    Reference reference;
    PbScript script;
    script.Set("one", reference.Bytes("old.All",
                                      "i32: 1 point { x: 1 y: 2 } loose: 1 number: 4 counts { key: 'a' value: 1 }"));
    script.Set("two",
               reference.Bytes("old.All", "i32: 2 point { x: 5 } loose: 2 text: 'b' counts { key: 'b' value: 2 }"));
    // The later i32 wins, point keeps y=2 from the first and takes x=5 from the second, and lists
    // and maps grow. In the oneof, text drives out number, so that number is gone from the table.
    auto expected = "{counts={a=1 b=2} i32=2 loose={1=1 2=2} pick=\"text\" point={x=5 y=2} text=\"b\"}";
    EXPECT_EQ(script.Show("pb.decode('old.All', one .. two)"), expected);
    EXPECT_EQ(script.Show("pb.decode('old.All', two, pb.decode('old.All', one))"), expected);
    // A table passed in is filled and handed back itself, not a copy.
    EXPECT_EQ(script.Run("local t = {} return tostring(rawequal(pb.decode('old.All', one, t), t))"), "true");
}

// The cases build on one another, and moving one changes what the later ones see. Empty options
// mean that the settings so far remain.
TEST(Pb, FillsInDefaultsAsTheOptionsSay) {
    PbScript script;
    // pb.defaults leaves a table for game.Item: {id=5, tags={}, more={1}} shows up in the case
    // after it, where the bytes give just a name. With nil it returns that table and drops it, so
    // id is first 5 and then 0 again.
    struct {
        const char *options, *expression, *shown;
    } cases[] = {
        {"", "pb.decode('old.Defaults', '')", "{}"},
        {"", "pb.decode('game.Item', '')", "{id=0 name=\"\"}"},
        {"", "pb.decode('game.Actor', '')",
         "{alive=false bag={} buffs={} hp=0 id=0 mood=\"CALM\" name=\"\" raw=\"\" titles={}}"},
        {"enum_as_value", "pb.decode('game.Actor', '').mood", "0"},
        {"no_default_values", "pb.decode('game.Actor', '')", "{}"},
        {"decode_default_array", "pb.decode('game.Actor', '')", "{bag={} buffs={} titles={}}"},
        {"use_default_values enum_as_name", "pb.decode('old.Defaults', '')",
         "{big=inf id=9007199254740993 job=\"MAGE\" list={} n=7 r=\"\\1\xFF\" s=\"a\\\"b\" yes=true}"},
        {"no_decode_default_array use_default_metatable enum_as_value", "pb.decode('old.Defaults', '')", "{}"},
        {"", "{pb.decode('old.Defaults', '').n, pb.decode('game.Actor', '').mood}", "{1=7 2=0}"},
        {"", "pb.encode('old.Defaults', pb.decode('old.Defaults', ''))", "\"\""},
        {"auto_default_values enum_as_name", "pb.encode('game.Actor', pb.decode('game.Actor', ''))", "\"\""},
        {"encode_default_values", "pb.tohex(pb.encode('game.Item', {id=0, name=''}))", "\"08 00 12 00\""},
        {"no_encode_default_values", "pb.defaults('game.Item', {id=5, tags={}, more={1}})", "{id=0 name=\"\"}"},
        {"", "pb.decode('game.Item', pb.fromhex '12 01 61')", "{id=5 more={1=1} name=\"a\" tags={}}"},
        {"", "{pb.defaults('game.Item', nil).id, pb.decode('game.Item', '').id}", "{1=5 2=0}"},
    };
    for (const auto& [options, expression, shown] : cases) {
        // Run gives an empty text if every option was accepted, and otherwise the error.
        EXPECT_EQ(script.Run("for o in ('" + std::string(options) + "'):gmatch '%S+' do pb.option(o) end"), "");
        EXPECT_EQ(script.Show(expression), shown) << options << " " << expression;
    }
    // Each message needs lists of its own. If both held one default table, adding to one bag would
    // fill the other.
    EXPECT_EQ(
        script.Run(
            "local a, b = pb.decode('game.Actor', ''), pb.decode('game.Actor', '') return tostring(a.bag == b.bag)"),
        "false");
}

// The braces catch all results of a call. A result that is nil leaves a gap: buffs has no 4, since
// it has no default.
TEST(Pb, TellsWhatIsLoaded) {
    PbScript script;
    // For the number 5, which two names share, the expected name is MAGE, the one declared first.
    // The unknown number 6 gives nil and so nothing in the table.
    struct {
        const char *expression, *shown;
    } cases[] = {
        {"{pb.type 'game.Item'}", "{1=\".game.Item\" 2=\"Item\" 3=\"message\"}"},
        {"{pb.type '.old.Job'}", "{1=\".old.Job\" 2=\"Job\" 3=\"enum\"}"},
        {"{pb.type 'game.Nothing'}", "{}"},
        {"{pb.field('old.Defaults', 'n')}", "{1=\"n\" 2=1 3=\"int32\" 4=7 5=\"optional\"}"},
        {"{pb.field('game.Actor', 8)}", "{1=\"buffs\" 2=8 3=\"int32\" 5=\"packed\"}"},
        {"{pb.field('game.Actor', 'item')}", "{1=\"item\" 2=13 3=\".game.Item\" 5=\"optional\" 6=\"target\"}"},
        {"{pb.field('old.Job', 'MAGE')}", "{1=\"MAGE\" 2=5}"},
        {"{pb.field('game.Actor', 'nothing')}", "{}"},
        {"{pb.enum('old.Job', 'WIZARD'), pb.enum('old.Job', 5), pb.enum('old.Job', 6)}", "{1=5 2=\"MAGE\"}"},
        {"pb.fromhex(' 08 96\\n01')", "\"\\8\x96\\1\""},
    };
    for (const auto& [expression, shown] : cases) EXPECT_EQ(script.Show(expression), shown) << expression;
    // The names of old.proto are left out by the search for 'game'. The entry type that protoc
    // makes for the map titles is listed too, with the kind map.
    EXPECT_EQ(script.Run("local n = '' for name, base, kind in pb.types() do if name:find 'game' then n = n .. base .. "
                         "kind .. ' ' end end return n"),
              "Actormessage TitlesEntrymap Itemmessage Moodenum Widemessage ");
    EXPECT_EQ(
        script.Run("local n = '' for name, number in pb.fields 'game.Item' do n = n .. name .. number end return n"),
        "id1name2");
}

// Each call is a function with its arguments, as fails expects them. The messages must name the
// way to the fault, as in bag[2].id, so that a script's author finds it in a nested table.
TEST(Pb, ErrorsNameTypeFieldAndCause) {
    PbScript script;
    // The bytes can be worked out by tag, field number * 8 + wire type. 3A is 58, field 7 with a
    // length of 3; in it 12 05 announces five bytes of name where one is left. C3 01 is 195 and
    // opens group 24 without closing it, and C4 01 closes a group that was never opened. After A2
    // 01, a length of 1 is spread over seven bytes, which is refused.
    struct {
        const char *call, *part;
    } cases[] = {
        {"pb.encode, 'game.Aktor', {}", "pb.encode: no type \"game.Aktor\" is loaded (did you mean \"game.Actor\"?)"},
        {"pb.encode, 'Item', {}", "(did you mean \"game.Item\"?)"},
        {"pb.decode, 'old.Job', ''", "\"old.Job\" is an enum"},
        {"pb.encode, 'game.Actor', {bag={{}, {id='x'}}}",
         "\"game.Actor\" bag[2].id: a number is expected, not the text \"x\""},
        {"pb.encode, 'game.Actor', {buffs={1, 2^32}}",
         "buffs[2]: a whole number of 32 bits is expected, not 4294967296"},
        {"pb.encode, 'game.Actor', {id=0/0}", "id: a whole number of 64 bits is expected"},
        {"pb.encode, 'game.Actor', {id={}}", "id: a whole number of 64 bits is expected, not table"},
        {"pb.encode, 'game.Actor', {mood='ANGRI'}",
         "mood: the enum \"game.Mood\" has no \"ANGRI\" (did you mean \"ANGRY\"?)"},
        {"pb.encode, 'game.Actor', {weapon=5}", "weapon: a table is expected, not 5"},
        {"pb.encode, 'game.Actor', {buffs=5}", "buffs: a table is expected"},
        {"pb.encode, 'game.Actor', {alive='yes'}", "alive: true or false is expected"},
        {"pb.encode, 'game.Actor', {name=true}", "name: a text is expected, not boolean"},
        {"pb.encode, 'old.All', {u64=-1}", "u64: a whole number of 64 bits without a sign is expected, not -1"},
        {"pb.encode, 'old.All', (function() local t = {x=1} t.next = t return {point=t} end)()", "contains itself"},
        {"pb.decode, 'game.Actor', pb.fromhex '3A 03 12 05 61'",
         "\"game.Actor\" bag[1].name: a length of 5 where 1 bytes are left (at byte 4)"},
        {"pb.decode, 'game.Actor', '\\8'", "id: the bytes end inside a number"},
        {"pb.decode, 'game.Actor', ('\\255'):rep(11)", "a number is too long"},
        {"pb.decode, 'game.Actor', '\\0'", "there is no such field number"},
        {"pb.decode, 'game.Actor', '\\15'", "no wire type 7"},
        {"pb.decode, 'old.All', pb.fromhex 'C3 01 08 01'", "bag: the bytes end inside a group"},
        {"pb.decode, 'old.All', pb.fromhex 'C4 01'", "no wire type 4"},
        {"pb.decode, 'old.All', pb.fromhex 'A2 01 81 80 80 80 80 80 00 61'", "a length of 1"},
        {"pb.option, 'enum_as_valu'", "did you mean \"enum_as_value\"?"},
        {"pb.fromhex, '0g'", "no hexadecimal digit at 2"},
        {"pb.loadfile, '/nowhere/x.pb'", "\"/nowhere/x.pb\" can't be read"},
        {"pb.loadfile, '/'", "\"/\" can't be read"},
        {"pb.enum, 'old.Job'", "got nil"},
        {"pb.fields, 'game.Itm'", "did you mean \"game.Item\"?"},
    };
    // If a call succeeds, fails returns "no error", which contains none of the parts. The second
    // run takes place only for a failure, to show the whole message.
    for (const auto& [call, part] : cases)
        EXPECT_NE(script.Run("return fails(" + std::string(call) + ")").find(part), std::string::npos)
            << part << "\n"
            << script.Run("return fails(" + std::string(call) + ")");
}

// The limit is 100 levels in both directions: 100 must work and 101 must fail.
TEST(Pb, BoundsNestingAndMemory) {
    PbScript script;
    // deeper wraps the 100 levels in one more. \26 is the tag of next (3 * 8 + 2), followed by the
    // length as a varint of two bytes: the low seven bits with 128 added, then the rest.
    script.Run(R"(
        function nested(n) local t = {x=1} for i = 2, n do t = {x=1, next=t} end return t end
        bytes = pb.encode('old.Point', nested(100))
        deeper = '\26' .. string.char(#bytes % 128 + 128, math.floor(#bytes / 128)) .. bytes)");
    EXPECT_EQ(script.Run("return pb.decode('old.Point', bytes).next.next.x"), "1");
    EXPECT_NE(script.Run("return fails(pb.decode, 'old.Point', deeper)").find("too deep"), std::string::npos);
    EXPECT_NE(script.Run("return fails(pb.encode, 'old.Point', nested(101))").find("too deep"), std::string::npos);
    // \27 opens a group with the number 3, which game.Item doesn't have. Skipping unknown groups
    // has to count levels too.
    EXPECT_NE(script.Run("return fails(pb.decode, 'game.Item', ('\\27'):rep(1e5))").find("too deep"),
              std::string::npos);
    // Two bytes ask for a table with all defaults, which may be many lists.
    script.Set("lists",
               Compiled("lists.proto",
                        "syntax = 'proto3'; package lists; message Many { repeated int32 a = 1; repeated int32 b = 2; "
                        "repeated int32 c = 3; repeated int32 d = 4; } message All { repeated Many all = 1; }"));
    // \10\0 is an empty element of the list all, and each would become a table with four default
    // lists. Two million of them, 4 MB of bytes, must be refused before 140 MB are used. The
    // collector is stopped so that the count shows all that was allocated; it counts in kilobytes,
    // hence the division.
    EXPECT_EQ(script.Run(R"(
        pb.load(lists)
        collectgarbage() collectgarbage 'stop'
        local before, why = collectgarbage 'count', fails(pb.decode, 'lists.All', ('\10\0'):rep(2e6))
        local megabytes = (collectgarbage 'count' - before) / 1024
        collectgarbage 'restart'
        return why:match 'too much memory' .. (megabytes < 140 and '' or megabytes))"),
              "too much memory");
    // After the refusals the state must still work.
    EXPECT_EQ(script.Run("return pb.decode('game.Item', pb.encode('game.Item', {id=3})).id"), "3");
}

// Hooks run in the middle of a decode or encode, and may use the module themselves.
TEST(Pb, HooksReplaceTablesAndMayCallAgain) {
    PbScript script;
    // The hook returns id + 2, as {id=1} encodes to two bytes: 1, 2 and 3 become 3, 4 and 5. The
    // leading 2 was read before hooks were enabled. The mood is still CALM although the hook chose
    // numbers for enums, so a decode keeps the options it began with. It must likewise survive
    // that its types are replaced under it.
    EXPECT_EQ(script.Run(R"(
        pb.hook('game.Item', function(item)
            pb.load(schemas)      -- replaces the types that are being read
            pb.clear 'game.Wide'
            pb.option 'enum_as_value'
            collectgarbage()
            return {item.id + #pb.encode('game.Item', {id=1})}
        end)
        bytes = pb.encode('game.Actor', {bag={{id=1}, {id=2}}, weapon={id=3}, name='n'})
        before = pb.decode('game.Actor', bytes).bag[2].id
        pb.option 'enable_hooks'
        local m = pb.decode('game.Actor', bytes)
        return before .. m.bag[1][1] .. m.bag[2][1] .. m.weapon[1] .. m.name .. m.mood)"),
              "2345nCALM");
    // The hooks for decoding are off here, so 8 is the doubling by the encode hook alone.
    EXPECT_EQ(script.Run(R"(
        pb.option 'disable_hooks' pb.option 'enable_enchooks'
        pb.encode_hook('game.Item', function(item) return {id = item.id * 2} end)
        return pb.decode('game.Actor', pb.encode('game.Actor', {weapon={id=4}})).weapon.id)"),
              "8");
    // Setting a hook returns the one before it, and nil removes it. With the type alone, the
    // function only asks.
    EXPECT_EQ(script.Run("old = pb.encode_hook('game.Item', nil) return type(old) .. type(pb.encode_hook 'game.Item')"),
              "functionnil");
    // The hook decodes its own type and so calls itself again. This must end in an error that
    // pcall catches, and not in a full stack.
    EXPECT_NE(script
                  .Run(R"(
        pb.option 'enable_hooks'
        pb.hook('game.Item', function() pb.decode('game.Item', '') end)
        return fails(pb.decode, 'game.Item', ''))")
                  .find("without end"),
              std::string::npos);
    // An error raised in a hook reaches the caller of pb.decode with its own text.
    EXPECT_NE(script.Run("pb.hook('game.Item', function() error 'mine' end) return fails(pb.decode, 'game.Item', '')")
                  .find("mine"),
              std::string::npos);
}

// A load counts as a whole or not at all, and a file loaded again by the same name takes the place
// of the earlier one.
TEST(Pb, LoadReplacesTypesAndRefusesDamage) {
    PbScript script;
    script.Set("newer", Compiled("new.proto", "syntax = 'proto3'; package game; message Item { int32 count = 1; }"));
    EXPECT_EQ(script.Show("{pb.load(newer:sub(1, -2))}"),
              "{1=false 2=1 3=\"this is no compiled schema, or only a part of one; make it with protoc "
              "--descriptor_set_out\"}");
    // The first set is good and the rest is not, so the position told is the byte after it, #newer
    // + 1.
    EXPECT_EQ(script.Show("(select(2, pb.load(newer .. 'syntax')) - #newer)"), "1");
    // Nothing of the refused loads was kept, not even the good first part: field 1 is still called
    // id and not count.
    EXPECT_EQ(script.Show("pb.decode('game.Item', '\\8\\1').id"), "1");
    // The new file has the same name, new.proto, but declares Item alone. So Actor must vanish
    // with the old version.
    EXPECT_EQ(script.Run(
                  "assert(pb.load(newer)) return show(pb.decode('game.Item', '\\8\\1')) .. show(pb.type 'game.Actor')"),
              "{count=1}nil");
    // old.proto is another file, and its types are still there. Otherwise this would raise an
    // error instead of giving nil.
    EXPECT_EQ(script.Show("pb.decode('old.Point', '').x"), "nil");
    EXPECT_EQ(script.Run("pb.clear 'game.Item' return show(pb.type 'game.Item') .. show((pb.type 'old.All'))"),
              "nil\".old.All\"");
    // It\0m is as long as Item, so the lengths in the descriptor remain right and only the name
    // has a zero in it. The loop breaks after a second name, since pb.types might otherwise go
    // round for ever.
    EXPECT_EQ(script.Run("pb.clear() pb.load((newer:gsub('Item', 'It\\0m'))) local n = 0 "
                         "for _ in pb.types() do n = n + 1 if n > 1 then break end end return n"),
              "1");
    EXPECT_NE(script.Run("pb.clear() return fails(pb.decode, 'old.All', '')").find("no schema is loaded"),
              std::string::npos);
}

// Types and options belong to a Lua state, and within it to the pb state in use. Clearing one must
// not touch the other.
TEST(Pb, StatesAreApart) {
    PbScript script, other;
    other.Run("pb.clear() pb.option 'enum_as_value'");
    EXPECT_EQ(script.Show("pb.decode('game.Actor', '').mood"), "\"CALM\"");
    // pb.state(nil) starts an empty state and returns the one before, which can be put back later
    // with its types. Called without arguments, it tells the current one.
    EXPECT_EQ(script.Run(R"(
        local old = pb.state(nil)
        local empty = pb.type 'game.Item'
        local fresh = pb.state(old)
        return tostring(empty) .. pb.type 'game.Item' .. tostring(pb.state() == old and fresh ~= old))"),
              "nil.game.Itemtrue");
    // A file is userdata as well, but no pb state, and must not be taken for one.
    EXPECT_NE(script.Run("return fails(pb.state, io.stdout)").find("expected"), std::string::npos);
}

// unsafe.decode reads from a bare address. It may do so only inside memory that a living LentRange
// names.
TEST(Pb, ReadsLentMemoryOnlyWhileItIsLent) {
    Reference reference;
    PbScript script;
    lua_State* L = script.L;
    std::string bytes = reference.Bytes("game.Item", "id: 5"), inner = reference.Bytes("game.Item", "id: 6");
    // Gives the id as a text, or the error message. The address travels as a global, since it
    // can't be written into the script.
    auto decode = [&](const void* address, double size) {
        lua_pushlightuserdata(L, const_cast<void*>(address));
        lua_setglobal(L, "address");
        return script.Run("return select(2, pcall(function() return unsafe.decode('game.Item', address, " +
                          std::to_string(size) + ").id end))");
    };
    auto refused = [&](const void* address, double size) {
        return decode(address, size).find("isn't lent") != std::string::npos;
    };
    EXPECT_TRUE(refused(bytes.data(), 2));
    {
        LentRange range(L, bytes.data(), bytes.size());
        EXPECT_EQ(decode(bytes.data(), 2), "5");
        // The message is two bytes long. One byte more, a negative size and one far too large must
        // all be refused.
        for (double size : {3.0, -1.0, 1e18}) EXPECT_TRUE(refused(bytes.data(), size)) << size;
        // The size would fit, but the address lies before the range.
        EXPECT_TRUE(refused(bytes.data() - 1, 1));
        EXPECT_TRUE(refused(nullptr, 0));
        {
            // While the inner range lives, it alone counts and the outer memory is refused. When
            // it ends, the outer one is valid again.
            LentRange nested(L, inner.data(), inner.size());
            EXPECT_EQ(decode(inner.data(), 2), "6");
            EXPECT_TRUE(refused(bytes.data(), 2));
        }
        EXPECT_EQ(decode(bytes.data(), 2), "5");
    }
    EXPECT_TRUE(refused(bytes.data(), 2));
}

/// Damaged messages are refused or read exactly as protoc's library does it.
TEST(Pb, DamagedBytesDoNoHarm) {
    Reference reference;
    PbScript script;
    // The maps are kept apart from the rest, because messages with maps can't be compared as text
    // in the end. Rounds without them are.
    std::string maps = reference.Bytes(
        "old.All", "counts { key: 'a' value: 1 } spots { key: 5 value { x: 1 } } flags { key: true value: MAGE }");
    std::string plain = reference.Bytes(
        "old.All",
        "d: 1 i64: 9007199254740993 s: 'abc' point { x: 1 next { x: 2 } } loose: 1 loose: 2 tight: 3 tight: 4 names: "
        "'a' "
        "points { x: 1 } points { x: 2 y: 2 } jobs: MAGE Bag { size: 1 Item { name: 'q' } } place { x: 1 }");
    const char* seconds = std::getenv("PB_FUZZ_SECONDS");
    auto stop = std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    google::protobuf::LogSilencer silence;  // it reports each text that is no UTF-8
    google::protobuf::TextFormat::Printer printer;
    // Decoding into a Lua table drops unknown fields, so they mustn't show in the library's text
    // either.
    printer.SetHideUnknownFields(true);
    // The fixed seed gives the same damage in each run; more time only adds rounds at the end.
    std::mt19937 random(1);
    // Puts 'good' before the bytes encoded again, so that one text carries both the verdict and
    // the result.
    script.Run(R"(function try(bytes)
        local good, m = pcall(pb.decode, 'old.All', bytes)
        return good and 'good' .. pb.encode('old.All', m) or m
    end)");
    for (int round = 0; round < 3000 || std::chrono::steady_clock::now() < stop; ++round) {
        std::string whole = round % 2 ? plain + maps : plain, bytes = whole;
        for (int change = 1 + random() % 4; change-- > 0;) {
            size_t at = random() % bytes.size();
            switch (random() % 4) {
                case 0:
                    bytes[at] = char(random());
                    break;
                case 1:
                    // Flips a single bit, for the remainder is taken before the shift.
                    bytes[at] ^= char(1 << random() % 8);
                    break;
                case 2:
                    bytes.erase(at, random() % 5);
                    break;
                default:
                    bytes.insert(at, whole, random() % whole.size(), random() % 20);
            }
            // A change may erase everything. The next one would then divide by zero, so it starts
            // afresh.
            if (bytes.empty()) bytes = whole;
        }
        // Every sixteenth message is cut off somewhere, perhaps down to nothing.
        if (round % 16 == 0) bytes.resize(random() % bytes.size());
        script.Set("bytes", bytes);
        std::string result = script.Run("return try(bytes)");
        auto message = reference.New("old.All"), ours = reference.New("old.All");
        // Both must agree on whether the bytes can be read at all; the bytes are printed if they
        // don't.
        ASSERT_EQ(result.starts_with("good"), message->ParsePartialFromString(bytes))
            << result << "\n"
            << script.Run("return pb.tohex(bytes)");
        if (!result.starts_with("good")) continue;
        // Skips the four letters of 'good'.
        ASSERT_TRUE(ours->ParsePartialFromString(result.substr(4)));
        std::string ourText, text;
        printer.PrintToString(*ours, &ourText);
        printer.PrintToString(*message, &text);
        // Double keys of a map stay apart in the library's dynamic messages.
        if (text.find("key:") != std::string::npos) continue;
        ASSERT_EQ(ourText, text) << script.Run("return pb.tohex(bytes)");
    }
}
}  // namespace engine
