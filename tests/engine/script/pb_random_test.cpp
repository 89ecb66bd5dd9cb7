/*
 * Draws schemas and messages at random and lets the pb module and the protobuf library judge the
 * same bytes. PbRandomSchema builds a file description, FillAtRandom fills a dynamic message of
 * one of its types, and PushExpected turns that message into the Lua table that decoding should
 * give. PbContest owns the Lua state and calls the functions of randomScript in it; setup has to
 * load a schema before check or again can use its types. Whatever is random within a round comes
 * from one PbChance, which is why a seed is enough to repeat it.
 */
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/stubs/logging.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <lua.hpp>
#include <random>
#include <set>

#include "engine/script/int64.h"
#include "engine/script/pb/pb.h"

/// Random schemas and messages, ours against protoc's own library in both directions.
/// PB_FUZZ_SECONDS=600 goes on for so long, PB_FUZZ_SEED=N repeats the schema that failed.
namespace engine {
namespace {
using google::protobuf::Descriptor;
using google::protobuf::DescriptorProto;
using google::protobuf::FieldDescriptor;
using google::protobuf::FieldDescriptorProto;
using google::protobuf::FileDescriptorProto;
using google::protobuf::Message;
using google::protobuf::Reflection;

// What comes out depends on the seed and on the order of the calls. A draw added or taken away
// anywhere shifts those after it, and a seed noted earlier then gives another schema.
class PbChance {
public:
    explicit PbChance(unsigned seed) : engine(seed) {}
    // The result lies between 0 and limit - 1. The limit must not be 0, since that would divide by
    // zero; callers with a text check that it isn't empty.
    unsigned Below(unsigned limit) { return unsigned(engine() % limit); }
    bool OneIn(unsigned n) { return Below(n) == 0; }

    // The edges lie where encodings change: 127 fits one varint byte and 128 needs two, 1 << 14 is
    // the first to need three, and above 1 << 53 a double no longer holds every whole number.
    int64_t Whole() {
        static constexpr int64_t edges[] = {0,         1,         -1,        127,       128,       1 << 14,
                                            INT32_MAX, INT32_MIN, 1ll << 28, 1ll << 53, INT64_MAX, INT64_MIN};
        // Added without a sign because INT64_MAX + 1 would overflow as a signed number; here it
        // wraps round to INT64_MIN.
        if (OneIn(2)) return int64_t(uint64_t(edges[Below(std::size(edges))]) + Below(2));
        // The shift of 0 to 63 bits gives numbers of many lengths: a shift by 60 leaves at most
        // 15. A shift by 64 would be undefined.
        return int64_t(engine() >> Below(64));
    }
    // 5e-324 is the smallest double above zero. 1e-46 is a double other than zero but becomes zero
    // as a float, which matters where FillAtRandom narrows it.
    double Number() {
        // LuaJIT has one NaN, with this sign.
        static const double edges[] = {0,    -0.0, 1.5, -1e300, 5e-324, INFINITY, -INFINITY, std::copysign(NAN, -1.0),
                                       1e-46};
        return OneIn(2) ? edges[Below(std::size(edges))] : double(Whole()) / 7;
    }
    // Plain texts use the codes 48 to 122, which are ASCII and so valid UTF-8. The others may hold
    // any byte, zero included. One text in twenty may be long, so that its length needs more than
    // one byte.
    std::string Text(bool plain) {
        std::string text(OneIn(20) ? Below(3000) : Below(20), 'a');
        for (char& c : text) c = plain ? char('0' + Below(75)) : char(engine());
        return text;
    }

    // Makes one to three changes. A change may do nothing, such as erasing 0 bytes, so damaged
    // bytes may still be good ones, and callers can't count on a refusal.
    void Damage(std::string& bytes) {
        for (unsigned change = 1 + Below(3); change-- > 0 && !bytes.empty();) {
            size_t at = Below(unsigned(bytes.size()));
            // The second draw happens only if the first fails, so erasing, copying a piece and
            // overwriting a byte have a third of the chances each.
            if (OneIn(3))
                bytes.erase(at, Below(6));
            else if (OneIn(2))
                bytes.insert(at, bytes, Below(unsigned(bytes.size())), Below(30));
            else
                bytes[at] = char(Below(256));
        }
    }

    // The caller sets this before FillAtRandom, which takes one off for each inner message it
    // comes to, even one it then leaves out. The types may contain themselves, and depth alone
    // would still let lists of lists grow very large.
    int messagesLeft = 0;  // to be made inside one message

private:
    std::mt19937_64 engine;
};

/// Up to six messages that hold one another, with every kind of field that schemas know.
class PbRandomSchema {
public:
    // Draws the whole schema at once; afterwards file is ready for a descriptor pool.
    explicit PbRandomSchema(PbChance& chance) : chance(chance), old(chance.OneIn(2)) {
        file.set_name("random.proto");
        file.set_package("r");
        file.set_syntax(old ? "proto2" : "proto3");
        // ZERO stands first because proto3 wants the first value of an enum to be 0. LOW is
        // negative and so takes ten bytes as a varint, while HIGH takes two.
        auto* mood = file.add_enum_type();
        mood->set_name("Mood");
        for (auto [name, number] : {std::pair("ZERO", 0), {"LOW", -5}, {"HIGH", 300}}) {
            mood->add_value()->set_name(name);
            mood->mutable_value()->rbegin()->set_number(number);
        }
        // A message may name one that is added later, for instance M0 a field of type M5, as the
        // pool looks up names once it has the whole file.
        for (int i = 0; i < messages; ++i) Fill(*file.add_message_type(), "M" + std::to_string(i), 0);
    }

    // SetType draws type names below this number and Round picks types by it, so both must agree
    // with what the constructor adds.
    static constexpr int messages = 6;
    FileDescriptorProto file;

private:
    // Picks a limit first and then a number up to it, so that short tags are common: numbers up to
    // 15 have a tag of one byte. 536870911 is the greatest that protobuf allows, and 19000 to
    // 19999 are reserved. A number already taken fails to insert and is drawn again; the larger
    // limits leave room even for 100 fields.
    int Number(std::set<int>& taken) {
        for (;;) {
            static constexpr int limits[] = {15, 40, 600, 18000, 536870911};
            int number = 1 + int(chance.Below(unsigned(limits[chance.Below(5)])));
            if ((number < 19000 || number > 19999) && taken.insert(number).second) return number;
        }
    }

    // The keys are the types that protobuf accepts as the key of a map: whole numbers, bool and
    // string, but no floating point, bytes, enum or message.
    void SetType(FieldDescriptorProto& field, bool key = false) {
        static constexpr int keys[] = {3, 4, 5, 6, 7, 8, 9, 13, 15, 16, 17, 18};
        int type = key ? keys[chance.Below(12)] : 1 + int(chance.Below(18));
        // A group needs a nested type of its own, which Fill makes; a group drawn here becomes a
        // plain message.
        if (type == FieldDescriptorProto::TYPE_GROUP) type = FieldDescriptorProto::TYPE_MESSAGE;
        // A oneof's member may come here several times. Without this an int32 drawn after an enum
        // would keep the type name ".r.Mood", and the pool would refuse the field.
        field.clear_type_name();
        field.set_type(FieldDescriptorProto::Type(type));
        if (type == FieldDescriptorProto::TYPE_ENUM) field.set_type_name(".r.Mood");
        if (type == FieldDescriptorProto::TYPE_MESSAGE)
            field.set_type_name(".r.M" + std::to_string(chance.Below(messages)));
    }

    // Fills one message type and calls itself for groups, whose types are nested in it. The order
    // matters: ordinary fields first, then the real oneof, and last the optional fields of proto3.
    void Fill(DescriptorProto& type, const std::string& name, int depth) {
        type.set_name(name);
        std::set<int> taken;
        // Words that Lua reserves, so that such keys are tried as well. Each belongs to one
        // position among the first three fields, which keeps the names in a message different.
        static constexpr const char* words[] = {"end", "function", "nil"};
        int fields = chance.OneIn(8) ? 100 : int(chance.Below(14));
        for (int i = 0; i < fields; ++i) {
            FieldDescriptorProto& field = *type.add_field();
            field.set_name(i < 3 && chance.OneIn(4) ? words[i] : "f" + std::to_string(i));
            field.set_number(Number(taken));
            // The forms below may replace this label. A field that leaves by continue stays a
            // single one.
            field.set_label(FieldDescriptorProto::LABEL_OPTIONAL);
            SetType(field);
            // Of eight values, 0 to 2 make a list, 3 a map and 4 a group, if the schema is old and
            // the nesting allows it. The rest leave a single field.
            unsigned form = chance.Below(8);
            bool message = field.type() == FieldDescriptorProto::TYPE_MESSAGE;
            if (form < 3) {
                field.set_label(FieldDescriptorProto::LABEL_REPEATED);
                // Only numbers, bools and enums can be packed; the pool refuses the option on
                // texts, bytes and messages.
                bool packs = !message && field.type() != FieldDescriptorProto::TYPE_STRING &&
                             field.type() != FieldDescriptorProto::TYPE_BYTES;
                // Left unset half the time, so that the syntax decides: proto3 packs such lists,
                // proto2 doesn't.
                if (packs && chance.OneIn(2)) field.mutable_options()->set_packed(chance.OneIn(2));
            } else if (form == 3) {
                // The pool expects an entry type to be named after its field: f12 belongs to
                // F12Entry.
                std::string entryName = "F" + field.name().substr(1) + "Entry";
                if (field.name()[0] != 'f' || field.name() == "function") continue;
                // A map is, in a descriptor, a repeated message with the key as field 1 and the
                // value as field 2. protoc builds this from map<...>; here it is done by hand.
                DescriptorProto& entry = *type.add_nested_type();
                entry.set_name(entryName);
                entry.mutable_options()->set_map_entry(true);
                for (int part = 1; part <= 2; ++part) {
                    FieldDescriptorProto& half = *entry.add_field();
                    half.set_name(part == 1 ? "key" : "value");
                    half.set_number(part);
                    half.set_label(FieldDescriptorProto::LABEL_OPTIONAL);
                    SetType(half, part == 1);
                }
                field.set_label(FieldDescriptorProto::LABEL_REPEATED);
                field.set_type(FieldDescriptorProto::TYPE_MESSAGE);
                // The full path is needed, as the entry is nested: a map f3 in the group G2 of M0
                // has the type ".r.M0.G2.F3Entry".
                field.set_type_name(".r." + scope + name + "." + entryName);
            } else if (form == 4 && old && depth < 2) {
                // A group's field bears the name of its type in small letters, so G4 goes with g4.
                // This replaces the name and the type drawn above.
                std::string group = "G" + std::to_string(i);
                field.set_name("g" + std::to_string(i));
                field.set_type(FieldDescriptorProto::TYPE_GROUP);
                field.set_type_name(".r." + scope + name + "." + group);
                if (chance.OneIn(2)) field.set_label(FieldDescriptorProto::LABEL_REPEATED);
                std::string outer = scope;
                // While the inner type is filled, scope includes this one, so that the names made
                // there are complete. It has to be put back before the next field of this message.
                scope += name + ".";
                // With depth below 2 as the condition, a message can hold a group and that a
                // further one, but no third.
                Fill(*type.add_nested_type(), group, depth + 1);
                scope = outer;
            }
        }
        // Members of a oneof stand together. A closed enum there keeps the member before it when its number is unknown.
        int members = fields > 3 ? int(chance.Below(4)) : 0;
        for (int i = 0; i < members; ++i) {
            FieldDescriptorProto& field = *type.add_field();
            field.set_name("m" + std::to_string(i));
            field.set_number(Number(taken));
            field.set_label(FieldDescriptorProto::LABEL_OPTIONAL);
            do SetType(field);
            while (old && field.type() == FieldDescriptorProto::TYPE_ENUM);
            field.set_oneof_index(0);
            // Declared along with its first member, because protobuf refuses a oneof without
            // fields.
            if (i == 0) type.add_oneof_decl()->set_name("pick");
        }
        if (old) return;
        // An optional field of proto3 sits in a oneof of its own, named with an underscore.
        // Protobuf wants these after the real ones, so this loop runs after "pick" was added. The
        // index is read before the declaration is added: with "pick" at 0, the first one here gets
        // 1.
        for (FieldDescriptorProto& field : *type.mutable_field()) {
            if (field.label() == FieldDescriptorProto::LABEL_REPEATED || field.has_oneof_index() || !chance.OneIn(3))
                continue;
            field.set_proto3_optional(true);
            field.set_oneof_index(type.oneof_decl_size());
            type.add_oneof_decl()->set_name("_" + field.name());
        }
    }

    PbChance& chance;
    const bool old;
    // The path of the types around the one being filled, with a dot after each, such as "M0.G4.";
    // empty for messages at the top.
    std::string scope;
};

// About a third of the fields are left out, to test absent ones too. The halves of a map's entry
// aren't skipped this way, since a Lua table needs a key and a value for it.
void FillAtRandom(PbChance& chance, Message& message, int depth) {
    const Descriptor& type = *message.GetDescriptor();
    const Reflection& access = *message.GetReflection();
    for (int i = 0; i < type.field_count(); ++i) {
        const FieldDescriptor* field = type.field(i);
        if (chance.OneIn(3) && !type.options().map_entry()) continue;
        bool list = field->is_repeated();
        bool plain = field->type() == FieldDescriptor::TYPE_STRING;
        // A map's entries get different keys: dynamic messages keep double ones apart.
        std::set<std::string> keys;
        // A single field goes round once. A list gets 0 to 3 elements, or one time in ten up to
        // 59, and may thus stay empty.
        for (unsigned count = list ? chance.Below(chance.OneIn(10) ? 60 : 4) : 1; count-- > 0;) {
// The value stands twice in the macro, but only the chosen branch runs, so a single draw is made.
#define PUT(Type, value) list ? access.Add##Type(&message, field, value) : access.Set##Type(&message, field, value)
            switch (field->cpp_type()) {
                case FieldDescriptor::CPPTYPE_INT32:
                    PUT(Int32, int32_t(chance.Whole()));
                    break;
                case FieldDescriptor::CPPTYPE_INT64:
                    PUT(Int64, chance.Whole());
                    break;
                case FieldDescriptor::CPPTYPE_UINT32:
                    PUT(UInt32, uint32_t(chance.Whole()));
                    break;
                case FieldDescriptor::CPPTYPE_UINT64:
                    PUT(UInt64, uint64_t(chance.Whole()));
                    break;
                case FieldDescriptor::CPPTYPE_DOUBLE:
                    PUT(Double, chance.Number());
                    break;
                case FieldDescriptor::CPPTYPE_FLOAT:
                    PUT(Float, float(chance.Number()));
                    break;
                case FieldDescriptor::CPPTYPE_BOOL:
                    PUT(Bool, chance.OneIn(2));
                    break;
                case FieldDescriptor::CPPTYPE_ENUM:
                    // value() takes a position in the enum and not its number, so 0 to 2 cover
                    // ZERO, LOW and HIGH, and no unknown number arises here.
                    PUT(Enum, field->enum_type()->value(int(chance.Below(3))));
                    break;
                case FieldDescriptor::CPPTYPE_STRING:
                    PUT(String, chance.Text(plain));
                    break;
                case FieldDescriptor::CPPTYPE_MESSAGE: {
                    // The count goes down first, whatever the depth. Deep down, maps still get
                    // entries, but an entry's own message value then stays unset.
                    if (--chance.messagesLeft < 0 || (depth > 3 && !field->is_map())) break;
                    Message* inner = list ? access.AddMessage(&message, field) : access.MutableMessage(&message, field);
                    FillAtRandom(chance, *inner, depth + 1);
                    if (!field->is_map()) break;
                    // The entry is already in the message when its key can be compared. A copy
                    // without the value, field(1), serves as the key; if it was seen before, the
                    // entry is removed again. A Lua table would hold one entry for the two, and
                    // the bytes would differ.
                    auto key = std::unique_ptr<Message>(inner->New());
                    key->CopyFrom(*inner);
                    key->GetReflection()->ClearField(key.get(), key->GetDescriptor()->field(1));
                    if (!keys.insert(key->SerializePartialAsString()).second) access.RemoveLast(&message, field);
                }
            }
#undef PUT
        }
    }
}

/// The table that a message should become: what is set, enums by name, the member of a oneof under its name.
void PushExpected(lua_State* L, const Message& message);

// Pushes exactly one value. An index below 0 means a single field, otherwise it is the position in
// a list.
void PushExpectedValue(lua_State* L, const Message& message, const FieldDescriptor* field, int index) {
    const Reflection& access = *message.GetReflection();
// The macro has no parentheses of its own, so a use that goes on with -> must add them, as the
// enum case does.
#define GET(Type) index < 0 ? access.Get##Type(message, field) : access.GetRepeated##Type(message, field, index)
    switch (field->cpp_type()) {
        case FieldDescriptor::CPPTYPE_INT32:
            return lua_pushnumber(L, GET(Int32));
        case FieldDescriptor::CPPTYPE_INT64:
            // A Lua number is a double and holds 32 bits exactly, but not every number of 64 bits,
            // so those go through PushInt64 and PushUInt64.
            return PushInt64(L, GET(Int64));
        case FieldDescriptor::CPPTYPE_UINT32:
            return lua_pushnumber(L, GET(UInt32));
        case FieldDescriptor::CPPTYPE_UINT64:
            return PushUInt64(L, GET(UInt64));
        case FieldDescriptor::CPPTYPE_DOUBLE:
            return lua_pushnumber(L, GET(Double));
        case FieldDescriptor::CPPTYPE_FLOAT:
            return lua_pushnumber(L, GET(Float));
        case FieldDescriptor::CPPTYPE_BOOL:
            return lua_pushboolean(L, GET(Bool));
        case FieldDescriptor::CPPTYPE_ENUM:
            return lua_pushstring(L, (GET(Enum))->name().c_str());
        case FieldDescriptor::CPPTYPE_STRING: {
            // Pushed with its size, since bytes may contain zeros.
            std::string text = GET(String);
            return lua_pushlstring(L, text.data(), text.size());
        }
        case FieldDescriptor::CPPTYPE_MESSAGE:
            return PushExpected(L, GET(Message));
    }
#undef GET
}

// Leaves one new table on the stack. It and PushExpectedValue call each other for inner messages.
void PushExpected(lua_State* L, const Message& message) {
    // Every level of nesting keeps several slots in use, more than Lua provides unasked when
    // messages are deep.
    luaL_checkstack(L, 10, "expected");
    lua_newtable(L);
    const Reflection& access = *message.GetReflection();
    std::vector<const FieldDescriptor*> fields;
    // Lists just the fields that are set. A proto3 number of 0 without "optional" doesn't count as
    // set, which agrees with the option 'no_default_values' that setup chooses.
    access.ListFields(message, &fields);
    for (const FieldDescriptor* field : fields) {
        // An optional field of proto3 sits in a made-up oneof, which real_containing_oneof passes
        // over; otherwise the table would get a key such as "_f3".
        if (auto* oneof = field->real_containing_oneof()) {
            lua_pushstring(L, field->name().c_str());
            lua_setfield(L, -2, oneof->name().c_str());
        }
        if (!field->is_repeated()) {
            PushExpectedValue(L, message, field, -1);
        } else {
            lua_newtable(L);
            for (int i = 0; i < access.FieldSize(message, field); ++i) {
                if (field->is_map()) {
                    const Message& entry = access.GetRepeatedMessage(message, field, i);
                    // Field 0 of the entry is the key and field 1 the value. They are pushed in
                    // that order because lua_rawset expects the value on top.
                    for (int part : {0, 1}) PushExpectedValue(L, entry, entry.GetDescriptor()->field(part), -1);
                    lua_rawset(L, -3);
                } else {
                    PushExpectedValue(L, message, field, i);
                    lua_rawseti(L, -2, i + 1);
                }
            }
        }
        std::string name = field->name();
        lua_setfield(L, -2, name.c_str());
    }
}

/// With the entries of maps in order.
std::string Settled(const Message& message) {
    std::string bytes;
    google::protobuf::io::StringOutputStream stream(&bytes);
    google::protobuf::io::CodedOutputStream out(&stream);
    // Without this the library may write a map's entries in any order, and equal messages could
    // give different bytes.
    out.SetSerializationDeterministic(true);
    message.SerializePartialToCodedStream(&out);
    // The stream makes the string longer than what is written so far. Trim cuts off the rest, and
    // must do so before bytes is returned.
    out.Trim();
    return bytes;
}

// In same, a ~= a holds for NaN alone, so two NaNs count as equal; the second loop finds keys that
// only b has. check encodes the expected table and not the decoded one, so writing is tested apart
// from reading. again sets the options back after use, or the next check would run in a foreign
// mode. The hooks of setup collect garbage to bring out values that are held by nothing.
constexpr const char* randomScript = R"(
    function same(a, b)
        if type(a) ~= 'table' or type(b) ~= 'table' then return rawequal(a, b) or (a ~= a and b ~= b) end
        for k, v in pairs(a) do if not same(v, b[k]) then return false, k end end
        for k in pairs(b) do if a[k] == nil then return false, k end end
        return true
    end
    jit.off(same)   -- its loops over pairs, see load_chunk.h
    function options(text) for o in text:gmatch '%S+' do pb.option(o) end end
    function setup(schema)
        pb.state(nil)
        assert(pb.load(schema))
        pb.hook('r.M1', function() collectgarbage() end)
        pb.encode_hook('r.M2', function() collectgarbage() end)
        pb.option 'no_default_values'
    end
    function check(name, bytes, expected)   -- the same table; then its bytes
        local got = pb.decode(name, bytes)
        local good, key = same(got, expected)
        if not good then error('differs at ' .. tostring(key)) end
        return pb.encode(name, expected)
    end
    function again(name, bytes, mode)   -- there and back in another mode
        options(mode)
        local good, result = pcall(function() return pb.encode(name, pb.decode(name, bytes)) end)
        options 'no_default_values int64_as_number enum_as_name no_encode_default_values no_decode_default_array'
        options 'disable_hooks disable_enchooks'
        return good, result
    end
    function everything(schema, bytes)   -- what a damaged schema lets through
        pb.state(nil)
        if not pb.load(schema) then return 0 end
        local names, good = {}, 0
        for name, _, kind in pb.types() do names[#names + 1] = name end
        for _, mode in ipairs {'auto_default_values', 'use_default_values enum_as_value', 'use_default_metatable'} do
            options(mode)
            for _, name in ipairs(names) do
                pcall(function() for field in pb.fields(name) do pb.field(name, field) end end)
                pcall(pb.defaults, name)
                local read, message = pcall(pb.decode, name, bytes)
                if read and pcall(pb.encode, name, message) then good = good + 1 end
            end
        end
        return good
    end)";

// One Lua state serves all rounds of a test. setup and everything begin with a fresh pb state, so
// that no types stay from the schema before.
class PbContest {
public:
    PbContest() {
        // The address sanitizer watches each block.
        auto allocate = [](void*, void* block, size_t, size_t size) -> void* {
            // Lua frees a block by asking for size 0 and expects null in return; a null block with
            // a size is a new one, which realloc handles.
            return size ? std::realloc(block, size) : (std::free(block), nullptr);
        };
        L = lua_newstate(allocate, nullptr);
        luaL_openlibs(L);
        OpenPb(L);
        lua_setglobal(L, "pb");
        EXPECT_EQ(luaL_dostring(L, randomScript), 0) << lua_tostring(L, -1);
    }
    ~PbContest() { lua_close(L); }

    void PushText(std::string_view text) { lua_pushlstring(L, text.data(), text.size()); }
    /// Calls the function below the arguments; the last result as a text.
    bool Call(int arguments, int results, std::string& result) {
        // With two results the first is the script's own verdict, as again returns it, and
        // replaces that of lua_pcall. If the call itself fails, the text is Lua's error message.
        bool good = lua_pcall(L, arguments, results, 0) == 0;
        size_t size = 0;
        const char* text = results || !good ? lua_tolstring(L, -1, &size) : nullptr;
        result.assign(text ? text : "", size);
        if (good && results == 2) good = lua_toboolean(L, -2);
        // The text belongs to Lua and is copied before this. The whole stack is emptied, so
        // nothing may be kept there across a call.
        lua_settop(L, 0);
        return good;
    }

    // Compares the library and the module on one schema. The seed is in the trace, so a failure
    // shows how to repeat it.
    void Round(unsigned seed) {
        SCOPED_TRACE("PB_FUZZ_SEED=" + std::to_string(seed));
        PbChance chance(seed);
        PbRandomSchema schema(chance);
        // The descriptors live in the pool and the prototypes in the factory, so both must outlast
        // the messages made below.
        google::protobuf::DescriptorPool pool;
        auto* file = pool.BuildFile(schema.file);
        ASSERT_TRUE(file) << schema.file.DebugString();
        google::protobuf::FileDescriptorSet set;
        *set.add_file() = schema.file;
        std::string result;
        lua_getglobal(L, "setup");
        PushText(set.SerializeAsString());
        ASSERT_TRUE(Call(1, 0, result)) << result;

        google::protobuf::DynamicMessageFactory factory(&pool);
        for (int i = 0; i < 12; ++i) {
            // Twelve turns take each of the six types twice.
            const Descriptor* type = file->message_type(i % PbRandomSchema::messages);
            std::unique_ptr<Message> message(factory.GetPrototype(type)->New()), ours(message->New());
            chance.messagesLeft = 300;
            FillAtRandom(chance, *message, 0);
            std::string bytes = Settled(*message);
            lua_getglobal(L, "check");
            PushText(type->full_name());
            PushText(bytes);
            PushExpected(L, *message);
            ASSERT_TRUE(Call(3, 1, result)) << result << "\n" << message->DebugString().substr(0, 5000);
            // The module may write a map's entries in another order than the library. So its bytes
            // are read by the library and written again before they are compared.
            ASSERT_TRUE(ours->ParsePartialFromString(result));
            ASSERT_EQ(Settled(*ours), bytes) << message->DebugString().substr(0, 5000);

            // Modes change how a table looks in Lua, such as numbers or names for enums, but the
            // message that comes back must be the same.
            ASSERT_TRUE(Again(chance, *type, bytes, result)) << result;
            ASSERT_TRUE(ours->ParsePartialFromString(result));
            ASSERT_EQ(Settled(*ours), bytes) << message->DebugString().substr(0, 5000);
            // The bytes are passed by value, so each of the four attempts starts from good ones.
            // The two messages are overwritten, and bytes was taken from message before.
            for (int damaged = 0; damaged < 4 && !bytes.empty(); ++damaged)
                Damage(chance, *type, bytes, *message, *ours);
        }
    }

    // Returns how often a type could be read and written again, counted over the types and modes
    // that the script tries. 0 may just mean that the schema was refused.
    int Everything(const std::string& schema, const std::string& bytes) {
        lua_getglobal(L, "everything");
        PushText(schema);
        PushText(bytes);
        std::string result;
        EXPECT_TRUE(Call(2, 1, result)) << result;
        return std::atoi(result.c_str());
    }

private:
    bool Again(PbChance& chance, const Descriptor& type, const std::string& bytes, std::string& result) {
        static constexpr const char* modes[] = {
            "int64_as_string",       "int64_as_hexstring",    "enum_as_value",
            "use_default_metatable", "encode_default_values", "decode_default_array",
            "auto_default_values",   "enable_hooks",          "enable_enchooks"};
        lua_getglobal(L, "again");
        PushText(type.full_name());
        PushText(bytes);
        std::string mode;
        // The same mode may come up more than once. The spaces matter, as the script splits the
        // text at them.
        for (int i = 0; i < 3; ++i) mode += std::string(modes[chance.Below(std::size(modes))]) + " ";
        PushText(mode);
        return Call(3, 2, result);
    }

    /// Refused or read, and then as the library reads it.
    void Damage(PbChance& chance, const Descriptor& type, std::string bytes, Message& message, Message& ours) {
        chance.Damage(bytes);
        std::string result;
        lua_getglobal(L, "again");
        PushText(type.full_name());
        PushText(bytes);
        // No further mode: the options stay as the last call of again left them.
        PushText("");
        bool good = Call(3, 2, result), reference = message.ParsePartialFromString(bytes);
        // The library refuses new schemas' texts that are no UTF-8.
        if (type.file()->syntax() == google::protobuf::FileDescriptor::SYNTAX_PROTO3 && good && !reference) return;
        ASSERT_EQ(good, reference) << result;
        if (!good) return;
        ASSERT_TRUE(ours.ParsePartialFromString(result));
        // Unknown numbers of an old schema's enum: the library puts them aside, scripts get them.
        size_t size = ours.ByteSizeLong();
        // If the message shrinks, it held numbers the enum doesn't know, and the two texts would
        // differ for that reason alone.
        ours.DiscardUnknownFields();
        if (ours.ByteSizeLong() != size) return;
        // The way through a Lua table drops fields that the schema doesn't have, so the library's
        // message must lose them too.
        message.DiscardUnknownFields();
        // As text, since LuaJIT has one NaN only. Of double keys in a map, dynamic messages keep both.
        std::string text = message.DebugString();
        if (text.find("key:") != std::string::npos) return;
        ASSERT_EQ(ours.DebugString(), text);
    }

    lua_State* L;
};
}  // namespace

TEST(PbRandom, AgreesWithProtocOnAnySchema) {
    google::protobuf::LogSilencer silence;
    const char *seconds = std::getenv("PB_FUZZ_SECONDS"), *only = std::getenv("PB_FUZZ_SEED");
    // Without PB_FUZZ_SECONDS the time is already up, and the loops end after their least number
    // of rounds.
    auto stop = std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    PbContest contest;
    if (only) return contest.Round(unsigned(std::strtoul(only, nullptr, 10)));
    // Normally the seeds are 1 to 30, the same in each run. A timed run starts at a random seed,
    // and the trace then tells which one failed.
    unsigned seed = seconds ? std::random_device()() : 1, rounds = 0;
    for (; rounds < 30 || std::chrono::steady_clock::now() < stop; ++rounds) {
        contest.Round(seed + rounds);
        // An ASSERT inside Round leaves only Round, so the loop has to ask whether it failed.
        if (HasFatalFailure()) return;
    }
    if (seconds) std::printf("%u schemas\n", rounds);
}

// There is nothing to compare with here. The script catches errors, and the test is that the
// process survives and the sanitizer stays quiet.
TEST(PbRandom, DamagedSchemasDoNoHarm) {
    google::protobuf::LogSilencer silence;
    const char* seconds = std::getenv("PB_FUZZ_SECONDS");
    auto stop = std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    PbContest contest;
    PbChance chance(seconds ? std::random_device()() : 1);
    int loaded = 0;
    for (int round = 0; round < 80 || std::chrono::steady_clock::now() < stop; ++round) {
        PbRandomSchema schema(chance);
        google::protobuf::DescriptorPool pool;
        google::protobuf::DynamicMessageFactory factory(&pool);
        auto* file = pool.BuildFile(schema.file);
        ASSERT_TRUE(file);
        // The message fits the schema as it was before the damage. The script reads its bytes as
        // each type that the damaged schema still declares.
        std::unique_ptr<Message> message(factory.GetPrototype(file->message_type(0))->New());
        chance.messagesLeft = 30;
        FillAtRandom(chance, *message, 0);

        std::string damaged = schema.file.SerializeAsString(), set;
        chance.Damage(damaged);
        google::protobuf::io::StringOutputStream stream(&set);
        google::protobuf::io::CodedOutputStream out(&stream);
        // Writes a FileDescriptorSet by hand, since damaged bytes can't be put into a
        // FileDescriptorProto. 10 is the tag of field 1 with a length (1 * 8 + 2); the length and
        // the bytes follow.
        out.WriteVarint32(10);
        out.WriteVarint32(uint32_t(damaged.size()));
        out.WriteString(damaged);
        out.Trim();
        loaded += contest.Everything(set, Settled(*message)) > 0;
    }
    // If every schema were refused, the rounds would have tested little beyond pb.load.
    EXPECT_GT(loaded, 0);
}
}  // namespace engine
