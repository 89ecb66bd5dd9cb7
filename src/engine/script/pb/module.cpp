/*
 * Gives Lua the functions that load, inspect and drop schemas, set options, defaults and hooks,
 * and turn bytes into hexadecimal text and back; it also tracks the memory that the host lends to
 * scripts. Functions about a type read its name at stack place 1 and push the state above the
 * arguments, and the helpers count on that layout. A change of the schema must be followed by
 * DropPlans, one of the defaults by DropConstructors. Lent ranges form a chain that hangs on one
 * cell in Lua's registry, which the unsafe module makes and CheckLent reads.
 */
#include <stdexcept>

#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/script/limits.h"
#include "engine/script/pb/detail/state.h"
#include "engine/script/pb/pb.h"

namespace engine::pb {
namespace {
// Its address is the key in the registry, unique within the process; the value plays no part.
const char lentRangeKey = 0;

/// Pushes the state and answers what its schema says about the type named at 1.
const Definition* FindNamed(lua_State* L, State*& state) {
    std::string_view name = CheckTypeName(L, 1);
    // The state stays on the stack, so lua_gettop right after this call is its place. Callers rely
    // on that.
    state = &PushState(L);
    return state->schema.Find(name);
}

const Definition& CheckNamed(lua_State* L, State*& state, const char* function) {
    const Definition* definition = FindNamed(L, state);
    // Here an unknown name is a fault, while FindNamed answers null.
    if (!definition) throw std::runtime_error(Print("pb.{}: {}", function, state->schema.Missing(CheckTypeName(L, 1))));
    return *definition;
}

const MessageType& CheckMessage(lua_State* L, State*& state, const char* function) {
    state = &PushState(L);
    const MessageType* type = state->plans->Message(CheckTypeName(L, 1));
    if (!type) throw std::runtime_error(Print("pb.{}: {}", function, state->schema.Missing(CheckTypeName(L, 1))));
    // The functions that push defaults need the enums of the fields. They are looked up once and
    // then stay in the field.
    for (const Field& field : type->fields)
        if (field.kind == Kind::Enum && !field.enumeration) field.enumeration = state->plans->Enum(field.typeName);
    return *type;
}

int LoadBytes(lua_State* L, std::string_view bytes) {
    State& state = PushState(L);
    size_t offset = 0;
    std::string cause;
    bool good = state.schema.Load(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), offset, cause);
    // Only a good load drops the plans. The state was the last thing pushed, so the top is its
    // place.
    if (good) DropPlans(L, lua_gettop(L));
    lua_pushboolean(L, good);
    // Lua counts positions from 1.
    lua_pushnumber(L, double(offset) + 1);
    lua_pushlstring(L, cause.data(), cause.size());
    // Success gives true and the position; failure gives false, the position and the cause.
    return good ? (lua_pop(L, 1), 2) : 3;
}

int Load(lua_State* L) {
    size_t size;
    // Taken with its size, since the bytes of a schema may hold zeros.
    const char* data = luaL_checklstring(L, 1, &size);
    return LoadBytes(L, {data, size});
}

int LoadFile(lua_State* L) {
    const char* path = luaL_checkstring(L, 1);
    auto bytes = ReadForScripts(path);
    // A file that can't be read is thrown as an error, while bad content answers false as it does
    // for `load`.
    if (!bytes) throw std::runtime_error(Print("pb.loadfile: \"{}\" can't be read", path));
    return LoadBytes(L, *bytes);
}

int PushTypeInfo(lua_State* L, const std::string& name, const Definition& type) {
    lua_pushfstring(L, ".%s", name.c_str());
    // Without a dot rfind gives npos, and npos + 1 is 0, so the whole name is pushed. For
    // game.Item the first two results are .game.Item and Item.
    lua_pushstring(L, name.c_str() + name.rfind('.') + 1);
    lua_pushstring(L, type.enumeration ? "enum" : type.IsMap() ? "map" : "message");
    return 3;
}

/// The name of the last type is the first upvalue, so that loading more types during the walk does no harm.
int NextType(lua_State* L) {
    const auto& types = PushState(L).schema.Types();
    size_t size;
    const char* last = lua_tolstring(L, lua_upvalueindex(1), &size);
    // Takes the first name behind the last one given. The walk therefore goes on even if that type
    // was removed meanwhile, and types loaded further on are still met.
    auto next = types.upper_bound(std::string_view(last, size));
    if (next == types.end()) return 0;
    lua_pushlstring(L, next->first.data(), next->first.size());
    // The name is kept as a Lua string, so no iterator or pointer into the map lives on between
    // two steps.
    lua_replace(L, lua_upvalueindex(1));
    return PushTypeInfo(L, next->first, next->second);
}

int Types(lua_State* L) {
    lua_pushliteral(L, "");
    // A generic `for` calls this closure until it returns nothing.
    lua_pushcclosure(L, Guarded<NextType>, 1);
    return 1;
}

int Type(lua_State* L) {
    State* state;
    const Definition* type = FindNamed(L, state);
    // An unknown type gives no values and no error, so a script can ask whether a type is there.
    return type ? PushTypeInfo(L, std::string(CheckTypeName(L, 1)), *type) : 0;
}

int PushFieldInfo(lua_State* L, const Field& field, const Options& options) {
    // Indexed by the number of the kind, so the order must follow that enum: 1 is double, 9
    // string, 18 sint64. Fields with a type name don't use it.
    static constexpr const char* kinds[] = {"",        "double",   "float",    "int64",  "uint64", "int32", "fixed64",
                                            "fixed32", "bool",     "string",   "",       "",       "bytes", "uint32",
                                            "",        "sfixed32", "sfixed64", "sint32", "sint64"};
    lua_pushstring(L, field.text.c_str());
    lua_pushnumber(L, field.number);
    if (field.typeName.empty())
        lua_pushstring(L, kinds[int(field.kind)]);
    else
        lua_pushfstring(L, ".%s", field.typeName.c_str());
    // The fourth result is the default or nil. PushDefault pushes nothing when it answers false,
    // and without the nil the label would slip into its place.
    if (!field.hasDefault || !PushDefault(L, field, field.enumeration, options)) lua_pushnil(L);
    lua_pushstring(L, field.packed ? "packed" : field.repeated ? "repeated" : "optional");
    // Fields outside a oneof give five values, those inside a sixth with its name.
    if (!field.oneof) return 5;
    lua_pushstring(L, field.oneofText.c_str());
    return 6;
}

/// What stands at a place among a type's fields or an enum's values; nothing behind the last one.
int PushMember(lua_State* L, size_t place, const char* function) {
    State* state;
    // The type is looked up anew at each step of a walk. A walk thus holds no reference into the
    // plans, and if its type is cleared halfway, the next step ends in an error.
    if (CheckNamed(L, state, function).enumeration) {
        const auto& values = state->plans->Enum(CheckTypeName(L, 1))->values;
        if (place >= values.size()) return 0;
        lua_pushstring(L, values[place].first.c_str());
        lua_pushnumber(L, values[place].second);
        return 2;
    }
    const auto& fields = CheckMessage(L, state, function).fields;
    // Returning nothing behind the last field is what ends the script's loop.
    return place < fields.size() ? PushFieldInfo(L, fields[place], state->options) : 0;
}

int NextField(lua_State* L) {
    size_t place = size_t(lua_tonumber(L, lua_upvalueindex(2)));
    // A generic `for` passes values of its own. They make way for the name, which the checks look
    // for at 1.
    lua_settop(L, 0);
    lua_pushvalue(L, lua_upvalueindex(1));
    // The counter moves on before the member is pushed. lua_replace takes the number off again, so
    // only the name is left on the stack.
    lua_pushnumber(L, double(place + 1));
    lua_replace(L, lua_upvalueindex(2));
    return PushMember(L, place, "fields");
}

int Fields(lua_State* L) {
    State* state;
    // Checked already here, so that a wrong name fails at this call and not at the first step of
    // the loop.
    CheckNamed(L, state, "fields");
    lua_pushvalue(L, 1);
    lua_pushnumber(L, 0);
    lua_pushcclosure(L, Guarded<NextField>, 2);
    return 1;
}

/// The number of a name, the name of a number, or nil.
int PushOtherHalf(lua_State* L, const EnumType& type) {
    // Only a real number is looked up as one; the text "1" is taken for a name.
    if (lua_type(L, 2) == LUA_TNUMBER) {
        // When several names share a number, the first in the enum's order is given. A fraction
        // such as 1.5 equals none and ends in nil.
        for (const auto& [name, number] : type.values)
            if (number == lua_tonumber(L, 2)) return lua_pushstring(L, name.c_str()), 1;
    } else if (auto found = type.numbers.find(luaL_checkstring(L, 2)); found != type.numbers.end()) {
        return lua_pushnumber(L, found->second), 1;
    }
    return lua_pushnil(L), 1;
}

int Enum(lua_State* L) {
    // Fixes the stack at two values, so the state lands at 3. With a single argument it would land
    // at 2 and be taken for the value asked for.
    lua_settop(L, 2);
    State* state;
    const Definition& definition = CheckNamed(L, state, "enum");
    // The type is known at this point but is a message.
    if (!definition.enumeration)
        throw std::runtime_error(Print("pb.enum: {}", state->schema.Missing(CheckTypeName(L, 1))));
    return PushOtherHalf(L, *state->plans->Enum(CheckTypeName(L, 1)));
}

int OneField(lua_State* L) {
    lua_settop(L, 2);
    State* state;
    bool byNumber = lua_type(L, 2) == LUA_TNUMBER;
    if (CheckNamed(L, state, "field").enumeration) {
        PushOtherHalf(L, *state->plans->Enum(CheckTypeName(L, 1)));
        if (lua_isnil(L, -1)) return 0;
        lua_pushvalue(L, 2);
        // The answer is the name and then the number, either way. For a given 1 the stack already
        // holds the name below the 1; for a given name the number lies below it, and the two
        // change places.
        if (!byNumber) lua_insert(L, -2);
        return 2;
    }
    const MessageType& type = CheckMessage(L, state, "field");
    double number = lua_tonumber(L, 2);
    // The range is tested before the cast, because converting a double that doesn't fit into
    // uint32_t is undefined. NaN fails the test as well, and 3.7 asks for field 3.
    const Field* field = !byNumber                            ? type.Find(std::string_view(luaL_checkstring(L, 2)))
                         : number >= 1 && number < UINT32_MAX ? type.Find(uint32_t(number))
                                                              : nullptr;
    return field ? PushFieldInfo(L, *field, state->options) : 0;
}

/// Pushes what is kept for the type named at 1; with a second argument, that takes its place.
void Exchange(lua_State* L, const MessageType& type, Kept kept, int kind) {
    // The state must be on top, directly above the arguments. Its place then tells how many there
    // were: above 2 a second one was given. An explicit nil counts as given and removes what is
    // kept.
    const int state = lua_gettop(L);
    bool set = state > 2;
    // The kind is checked before anything changes, so a wrong argument leaves the old entry in
    // place.
    if (set && !lua_isnil(L, 2)) luaL_checktype(L, 2, kind);
    lua_getfenv(L, state);
    lua_rawgeti(L, -1, kept);
    lua_pushlstring(L, type.name.data(), type.name.size());
    lua_rawget(L, -2);
    if (!set) return;
    lua_pushlstring(L, type.name.data(), type.name.size());
    lua_pushvalue(L, 2);
    // Below the new value and the name lie the old entry and then the table, hence -4. The old
    // entry is left on top as the result.
    lua_rawset(L, -4);
}

int DefaultsOf(lua_State* L) {
    State* state;
    const MessageType& type = CheckMessage(L, state, "defaults");
    const int stateIndex = lua_gettop(L);
    // Pushed before the exchange, so the script gets the values that held until now.
    PushDefaults(L, stateIndex, type, state->options);
    const int result = lua_gettop(L);
    // Decided by the state's first place. In Exchange the stack is higher by then, and even a call
    // with one argument would look like a change there.
    if (stateIndex > 2) {
        // Exchange expects the state on top, where the defaults now stand.
        lua_pushvalue(L, stateIndex);
        Exchange(L, type, KeptDefaults, LUA_TTABLE);
        DropConstructors(L, stateIndex);
    }
    lua_pushvalue(L, result);
    return 1;
}

int Hook(lua_State* L) {
    State* state;
    // The hook that was set before, or nil, is returned, so a script can put it back later.
    Exchange(L, CheckMessage(L, state, "hook"), KeptHooks, LUA_TFUNCTION);
    return 1;
}

int EncodeHook(lua_State* L) {
    State* state;
    Exchange(L, CheckMessage(L, state, "encode_hook"), KeptEncodeHooks, LUA_TFUNCTION);
    return 1;
}

struct OptionName {
    const char* name;
    // The functions in the table capture nothing, so a plain pointer can hold them.
    void (*apply)(Options&);
};
// Names that write the same member replace one another, and the last one set holds:
// int64_as_hexstring after int64_as_string leaves HexText.
constexpr OptionName optionNames[] = {
    {"enum_as_name", [](Options& o) { o.enumAsValue = false; }},
    {"enum_as_value", [](Options& o) { o.enumAsValue = true; }},
    {"int64_as_number", [](Options& o) { o.longs = LongForm::Number; }},
    {"int64_as_string", [](Options& o) { o.longs = LongForm::Text; }},
    {"int64_as_hexstring", [](Options& o) { o.longs = LongForm::HexText; }},
    {"auto_default_values", [](Options& o) { o.defaults = Defaults::Auto; }},
    {"no_default_values", [](Options& o) { o.defaults = Defaults::None; }},
    {"use_default_values", [](Options& o) { o.defaults = Defaults::Values; }},
    {"use_default_metatable", [](Options& o) { o.defaults = Defaults::Metatable; }},
    {"encode_default_values", [](Options& o) { o.encodeDefaults = true; }},
    {"no_encode_default_values", [](Options& o) { o.encodeDefaults = false; }},
    {"decode_default_array", [](Options& o) { o.defaultArrays = true; }},
    {"no_decode_default_array", [](Options& o) { o.defaultArrays = false; }},
    {"enable_hooks", [](Options& o) { o.hooks = true; }},
    {"disable_hooks", [](Options& o) { o.hooks = false; }},
    {"enable_enchooks", [](Options& o) { o.encodeHooks = true; }},
    {"disable_enchooks", [](Options& o) { o.encodeHooks = false; }},
};

int SetOption(lua_State* L) {
    std::string_view wanted = luaL_checkstring(L, 1);
    std::vector<std::string> names;
    for (const OptionName& option : optionNames) {
        // Nothing is dropped here: an encode or decode under way has its own copy of the options,
        // and constructors are kept by options.
        if (wanted == option.name) return option.apply(PushState(L).options), 0;
        names.emplace_back(option.name);
    }
    throw std::runtime_error(Print("pb.option: there is no \"{}\"{}", wanted, DidYouMean(wanted, names)));
}

int Clear(lua_State* L) {
    // Without a name, or with nil, the whole schema goes. With one only that type goes, and an
    // unknown name is a fault.
    if (lua_isnoneornil(L, 1)) {
        PushState(L).schema.Clear();
    } else {
        State* state;
        CheckNamed(L, state, "clear");
        state->schema.Remove(CheckTypeName(L, 1));
    }
    // Both branches leave the state on top, which makes this place right for either.
    DropPlans(L, lua_gettop(L));
    return 0;
}

int ToHex(lua_State* L) {
    size_t size;
    const char* bytes = luaL_checklstring(L, 1, &size);
    std::string text;
    for (size_t i = 0; i < size; ++i) {
        if (i) text += ' ';
        // The cast matters where char is signed: 0xFF would be -1 there and reach before the
        // digits. The bytes 0A and FF become "0A FF".
        text += "0123456789ABCDEF"[uint8_t(bytes[i]) >> 4];
        text += "0123456789ABCDEF"[bytes[i] & 15];
    }
    lua_pushlstring(L, text.data(), text.size());
    return 1;
}

int FromHex(lua_State* L) {
    size_t size;
    const char* text = luaL_checklstring(L, 1, &size);
    std::string bytes;
    // The first digit of a byte while it waits for the second; -1 when none waits.
    int high = -1;
    for (size_t i = 0; i < size; ++i) {
        char c = text[i];
        // White space is passed over even between the digits of one byte, so "4 1" is the single
        // byte 0x41.
        if (c == ' ' || (c >= '\t' && c <= '\r')) continue;
        int digit = HexDigit(c);
        if (digit < 0) throw std::runtime_error(Print("pb.fromhex: no hexadecimal digit at {}", i + 1));
        if (high < 0)
            high = digit;
        else
            bytes += char(high << 4 | digit), high = -1;
    }
    if (high >= 0) throw std::runtime_error("pb.fromhex: the last byte has one digit only");
    lua_pushlstring(L, bytes.data(), bytes.size());
    return 1;
}

/// Pushes the place where the innermost lent range is noted, or nil.
const LentRange** PushLentPlace(lua_State* L) {
    lua_pushlightuserdata(L, const_cast<char*>(&lentRangeKey));
    lua_rawget(L, LUA_REGISTRYINDEX);
    // Null when the unsafe module was never opened in this Lua state. The registry holds the cell,
    // so the pointer stays good after the pushed value is popped.
    return static_cast<const LentRange**>(lua_touserdata(L, -1));
}
}  // namespace

const uint8_t* CheckLent(lua_State* L, int address, size_t& size) {
    luaL_checktype(L, address, LUA_TLIGHTUSERDATA);
    double length = luaL_checknumber(L, address + 1);
    const void* data = lua_touserdata(L, address);
    const LentRange** place = PushLentPlace(L);
    lua_pop(L, 1);
    // The length is tested first, which keeps the cast to size_t defined, and the negated form
    // refuses NaN too. Only the innermost range counts: while it is there, memory of an outer one
    // is refused.
    if (!(length >= 0 && length < 9e15) || !place || !*place || !(*place)->Covers(data, size_t(length)))
        throw std::runtime_error(
            "pb.unsafe.decode: this memory isn't lent to the script now; decode a message's body "
            "inside the call that hands it over");
    size = size_t(length);
    return static_cast<const uint8_t*>(data);
}
}  // namespace engine::pb

namespace engine {
LentRange::LentRange(lua_State* L, const void* data, size_t size) : data_(data), size_(size) {
    // Makes sure of the room that PushLentPlace needs, whatever the host has on the stack.
    luaL_checkstack(L, 2, "lent range");
    innermost_ = pb::PushLentPlace(L);
    lua_pop(L, 1);
    // Each range remembers the one before it and puts itself in front. Without the cell it is
    // noted nowhere, and opening the unsafe module later doesn't change that for this range.
    outer_ = innermost_ ? *innermost_ : nullptr;
    if (innermost_) *innermost_ = this;
}

LentRange::~LentRange() {
    // Ranges must end in the reverse order of their making, as nested scopes do; otherwise the
    // cell would name one that is gone. The cell belongs to the Lua state, which therefore has to
    // outlive them.
    if (innermost_) *innermost_ = outer_;
}

bool LentRange::Covers(const void* from, size_t length) const {
    auto first = reinterpret_cast<uintptr_t>(data_), wanted = reinterpret_cast<uintptr_t>(from);
    // Subtracting instead of adding avoids an overflow of address plus length. In a range of 100
    // bytes at 1000, an address of 1040 leaves 60: a length of 60 is covered, 61 isn't. A length
    // of 0 at the very end, 1100, is covered.
    return wanted >= first && wanted - first <= size_ && length <= size_ - (wanted - first);
}

int OpenPb(lua_State* L) {
    const luaL_Reg functions[] = {{"load", pb::Guarded<pb::Load>},        {"loadfile", pb::Guarded<pb::LoadFile>},
                                  {"encode", pb::Guarded<pb::Encode>},    {"decode", pb::Guarded<pb::Decode>},
                                  {"types", pb::Guarded<pb::Types>},      {"type", pb::Guarded<pb::Type>},
                                  {"fields", pb::Guarded<pb::Fields>},    {"field", pb::Guarded<pb::OneField>},
                                  {"enum", pb::Guarded<pb::Enum>},        {"defaults", pb::Guarded<pb::DefaultsOf>},
                                  {"hook", pb::Guarded<pb::Hook>},        {"encode_hook", pb::Guarded<pb::EncodeHook>},
                                  {"option", pb::Guarded<pb::SetOption>}, {"state", pb::Guarded<pb::SwitchState>},
                                  {"clear", pb::Guarded<pb::Clear>},      {"tohex", pb::Guarded<pb::ToHex>},
                                  {"fromhex", pb::Guarded<pb::FromHex>}};
    // The functions go into a fresh table, which is returned; no global is set.
    lua_newtable(L);
    for (const auto& [name, function] : functions) {
        lua_pushcfunction(L, function);
        lua_setfield(L, -2, name);
    }
    return 1;
}

int OpenPbUnsafe(lua_State* L) {
    // The cell is made once for a Lua state. A second opening must keep it, because ranges under
    // way hold its address.
    if (!pb::PushLentPlace(L)) {
        lua_pushlightuserdata(L, const_cast<char*>(&pb::lentRangeKey));
        *static_cast<const LentRange**>(lua_newuserdata(L, sizeof(LentRange*))) = nullptr;
        lua_rawset(L, LUA_REGISTRYINDEX);
    }
    // Takes off what PushLentPlace pushed, be it the cell or nil.
    lua_pop(L, 1);
    lua_newtable(L);
    lua_pushcfunction(L, pb::Guarded<pb::DecodeLent>);
    lua_setfield(L, -2, "decode");
    return 1;
}
}  // namespace engine
