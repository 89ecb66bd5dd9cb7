/*
 * Keeps the module's current State and sets up the stack frame in which one encode or decode
 * works. The State is a userdata in the registry, and its environment holds the Lua tables that go
 * with it. A Call puts these into fixed stack slots, resolves types on demand and hands newly met
 * names to Lua. Plans, names and functions depend on one another, so DropPlans replaces them
 * together; hooks and defaults are kept by type name and outlast it.
 */
#include "engine/script/pb/detail/state.h"

#include <google/protobuf/stubs/strutil.h>

#include <charconv>
#include <cmath>
#include <stdexcept>

#include "engine/base/text.h"
#include "engine/script/int64.h"

namespace engine::pb {
namespace {
const char currentStateKey = 0;
constexpr const char* stateMetatable = "engine.pb.state";
constexpr int maxNestedCalls = 30;

int CollectState(lua_State* L) {
    static_cast<State*>(lua_touserdata(L, 1))->~State();
    return 0;
}

void ReplaceTable(lua_State* L, int environment, Kept kept) {
    lua_newtable(L);
    lua_rawseti(L, environment, kept);
}

/// "game.World" actors[3].hp
std::string PathOf(const Trail* trail) {
    // The outermost trail alone gives its type name, so recursion goes there first. After the
    // closing quote comes a space, after a field a dot. Element 0 means no position in a list.
    if (!trail) return {};
    std::string path = trail->outer ? PathOf(trail->outer) : Print("\"{}\"", trail->type->name);
    if (!trail->field) return path;
    path += path.back() == '"' ? " " : ".";
    path += trail->field->text;
    if (trail->element) path += Print("[{}]", trail->element);
    return path;
}

/// "#-123" or "#-0x7B"
void PushLongText(lua_State* L, bool negative, uint64_t size, LongForm form) {
    // Writing starts after "#" or "#-", so a positive number overwrites the minus sign. The 20
    // digits of the largest 64-bit value fit.
    char text[32] = "#-0x", *end = text + 1 + negative;
    if (form == LongForm::HexText) {
        *end++ = '0';
        *end++ = 'x';
    }
    char* first = end;
    end = std::to_chars(end, text + sizeof text, size, form == LongForm::HexText ? 16 : 10).ptr;
    for (char* c = first; c < end; ++c)
        if (*c >= 'a') *c -= 32;
    lua_pushlstring(L, text, end - text);
}
}  // namespace

State& NewState(lua_State* L) {
    if (luaL_newmetatable(L, stateMetatable)) {
        lua_pushcfunction(L, CollectState);
        lua_setfield(L, -2, "__gc");
        lua_pushboolean(L, false);
        lua_setfield(L, -2, "__metatable");
    }
    // The metatable is ready by now, so nothing that can raise an error comes between the
    // construction and setting the __gc that ends it.
    auto* state = new (lua_newuserdata(L, sizeof(State))) State;
    lua_insert(L, -2);
    lua_setmetatable(L, -2);
    lua_createtable(L, KeptEncodeHooks, 0);
    for (int kept = KeptNames; kept <= KeptEncodeHooks; ++kept) ReplaceTable(L, lua_gettop(L), Kept(kept));
    lua_setfenv(L, -2);
    return *state;
}

// Leaves the userdata on the stack. The reference is good only while the stack, the registry or
// another place keeps it from being collected.
State& PushState(lua_State* L) {
    lua_pushlightuserdata(L, const_cast<char*>(&currentStateKey));
    lua_rawget(L, LUA_REGISTRYINDEX);
    if (auto* state = static_cast<State*>(lua_touserdata(L, -1))) return *state;
    lua_pop(L, 1);
    State& state = NewState(L);
    lua_pushlightuserdata(L, const_cast<char*>(&currentStateKey));
    lua_pushvalue(L, -2);
    lua_rawset(L, LUA_REGISTRYINDEX);
    return state;
}

int SwitchState(lua_State* L) {
    // Asked before settop, which would make pb.state() and pb.state(nil) look alike.
    bool change = lua_gettop(L) > 0;
    lua_settop(L, 1);
    PushState(L);
    if (!change) return 1;
    lua_pushlightuserdata(L, const_cast<char*>(&currentStateKey));
    if (lua_isnil(L, 1)) {
        NewState(L);
    } else {
        luaL_checkudata(L, 1, stateMetatable);
        lua_pushvalue(L, 1);
    }
    // Takes the key and the new state, which leaves the old one on top as the answer.
    lua_rawset(L, LUA_REGISTRYINDEX);
    return 1;
}

void DropConstructors(lua_State* L, int stateIndex) {
    lua_getfenv(L, stateIndex);
    ReplaceTable(L, lua_gettop(L), KeptConstructors);
    lua_pop(L, 1);
}

void DropPlans(lua_State* L, int stateIndex) {
    auto& state = *static_cast<State*>(lua_touserdata(L, stateIndex));
    auto plans = std::make_shared<Plans>(state.schema);
    lua_getfenv(L, stateIndex);
    // The three tables put the environment at -4, then at -3 and -2 as they are taken. The index
    // -1 - kept meets it only while KeptConstructors, KeptGetters and KeptNames are 3, 2 and 1.
    for (int i = 0; i < 3; ++i) lua_newtable(L);
    // Memory can't run out from here on, which would leave functions of the old plans with the new ones.
    for (Kept kept : {KeptConstructors, KeptGetters, KeptNames}) lua_rawseti(L, -1 - kept, kept);
    state.plans = std::move(plans);
    lua_pop(L, 1);
}

std::string_view CheckTypeName(lua_State* L, int index) {
    size_t size;
    const char* text = luaL_checklstring(L, index, &size);
    std::string_view name(text, size);
    if (!name.empty() && name[0] == '.') name.remove_prefix(1);
    return name;
}

void PushLong(lua_State* L, int64_t value, LongForm form) {
    if (form == LongForm::Number) return PushInt64(L, value);
    if (value >= INT32_MIN && value <= int64_t(UINT32_MAX)) return lua_pushnumber(L, double(value));
    // Subtracting from an unsigned 0 gives the size even of the smallest int64, 2^63, where -value
    // would overflow.
    PushLongText(L, value < 0, value < 0 ? 0 - uint64_t(value) : uint64_t(value), form);
}

void PushUnsignedLong(lua_State* L, uint64_t value, LongForm form) {
    if (form == LongForm::Number) return PushUInt64(L, value);
    if (value <= UINT32_MAX) return lua_pushnumber(L, double(value));
    PushLongText(L, false, value, form);
}

bool PushDefault(lua_State* L, const Field& field, const EnumType* enumeration, const Options& options) {
    const std::string& text = field.defaultText;
    switch (field.kind) {
        case Kind::Group:
        case Kind::Message:
            return false;
        case Kind::String:
            lua_pushlstring(L, text.data(), text.size());
            break;
        case Kind::Bytes: {
            // Descriptors hold bytes in C escapes: the four characters \001 stand for one byte.
            std::string bytes = google::protobuf::UnescapeCEscapeString(text);
            lua_pushlstring(L, bytes.data(), bytes.size());
            break;
        }
        case Kind::Bool:
            lua_pushboolean(L, text == "true");
            break;
        case Kind::Enum: {
            // Without a resolved enum (see FindEnum) there is no name to give, so it is the number
            // 0 in either mode.
            if (!enumeration || enumeration->values.empty()) return lua_pushnumber(L, 0), true;
            auto found = enumeration->numbers.find(text);
            // A text that names no value, as when no default is declared, gives the enum's first
            // value.
            int number = found != enumeration->numbers.end() ? found->second : enumeration->values[0].second;
            const std::string& name = found != enumeration->numbers.end() ? text : enumeration->values[0].first;
            if (options.enumAsValue)
                lua_pushnumber(L, number);
            else
                lua_pushlstring(L, name.data(), name.size());
            break;
        }
        case Kind::Double:
        case Kind::Float: {
            double value = 0;
            if (text == "nan")
                value = NAN;
            else if (text == "inf" || text == "-inf")
                value = text[0] == '-' ? -INFINITY : INFINITY;
            else
                Parse(text, value);
            // Rounded to float, as a decoded one is: 0.1 becomes 0.10000000149011612.
            lua_pushnumber(L, field.kind == Kind::Float ? double(float(value)) : value);
            break;
        }
        case Kind::UInt64:
        case Kind::Fixed64: {
            uint64_t value = 0;
            std::from_chars(text.data(), text.data() + text.size(), value);
            PushUnsignedLong(L, value, options.longs);
            break;
        }
        default: {
            int64_t value = 0;
            Parse(text, value);
            PushLong(L, value, options.longs);
        }
    }
    return true;
}

// Leaves one value on the stack: what is kept under the type's name, itself and not a copy, or
// else a new table.
void PushDefaults(lua_State* L, int stateIndex, const MessageType& type, const Options& options) {
    lua_getfenv(L, stateIndex);
    lua_rawgeti(L, -1, KeptDefaults);
    lua_replace(L, -2);
    lua_pushlstring(L, type.name.data(), type.name.size());
    lua_rawget(L, -2);
    lua_replace(L, -2);
    if (!lua_isnil(L, -1)) return;
    lua_pop(L, 1);
    lua_newtable(L);
    // Lists appear for proto3 or with defaultArrays. Left out are members of a oneof, proto3
    // fields with presence, proto2 fields without a declared default, and messages.
    for (const Field& field : type.fields) {
        if (field.repeated) {
            if (!type.proto3 && !options.defaultArrays) continue;
            lua_newtable(L);
        } else if (field.oneof || (type.proto3 ? field.presence : !field.hasDefault) ||
                   !PushDefault(L, field, field.enumeration, options)) {
            continue;
        }
        lua_setfield(L, -2, field.text.c_str());
    }
}

std::string QuotedForLua(std::string_view text) {
    std::string out = "\"";
    for (unsigned char c : text) {
        bool plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == ' ';
        if (plain) {
            out += char(c);
        } else {
            // Three digits each time, so that a digit behind the escape can't join it: "a.1"
            // becomes "a\046\049".
            const char digits[] = {'\\', char('0' + c / 100), char('0' + c / 10 % 10), char('0' + c % 10), 0};
            out += digits;
        }
    }
    return out + '"';
}

// The caller's stack must end just below StateSlot, because state, environment, functions and
// hooks are pushed to their slots in turn. The environment lies in NamesSlot only until the last
// table has been fetched from it.
Call::Call(lua_State* L, const char* name, bool encode)
    : L_(L),
      state_(PushState(L)),
      plans_(state_.plans),
      options_(state_.options),
      hooksOn_(encode ? options_.encodeHooks : options_.hooks),
      name_(name) {
    luaL_checkstack(L, 20, name);
    if (state_.calls >= maxNestedCalls) luaL_error(L, "%s: hooks call one another without end", name);
    lua_getfenv(L, StateSlot);
    lua_rawgeti(L, NamesSlot, encode ? KeptGetters : KeptConstructors);
    if (!encode) {
        // Each mix of options has its own table of functions. The factors leave room for 2, 3, 4
        // and 2 choices: enumAsValue with longs 2, defaults 1 and no defaultArrays gives 1 + 1 + 4
        // + 6 = 12.
        int mode = 1 + options_.enumAsValue + 2 * int(options_.longs) + 6 * int(options_.defaults) +
                   24 * options_.defaultArrays;
        lua_rawgeti(L, FunctionsSlot, mode);
        if (lua_isnil(L, -1)) {
            lua_pop(L, 1);
            lua_newtable(L);
            lua_pushvalue(L, -1);
            lua_rawseti(L, FunctionsSlot, mode);
        }
        lua_replace(L, FunctionsSlot);
    }
    lua_rawgeti(L, NamesSlot, encode ? KeptEncodeHooks : KeptHooks);
    lua_rawgeti(L, NamesSlot, KeptNames);
    lua_replace(L, NamesSlot);
    ShareNames();
    // Last, so that an error raised above leaves the count as it was.
    ++state_.calls;
}

// The counter moves on only after a name is stored, so after an out-of-memory error the next run
// resumes at that name.
void Call::ShareNames() {
    for (size_t& shared = plans_->namesInLua; shared < plans_->names.size(); ++shared) {
        lua_pushlstring(L_, plans_->names[shared].data(), plans_->names[shared].size());
        lua_rawseti(L_, NamesSlot, int(shared));
    }
}

const MessageType& Call::NamedType() {
    std::string_view wanted = CheckTypeName(L_, TypeSlot);
    auto* type = plans_->Message(wanted);
    if (!type) throw std::runtime_error(Print("{}: {}", name_, state_.schema.Missing(wanted)));
    ShareNames();
    return *type;
}

// Remembers the type in the field. Its plan may have brought new names, so ShareNames must run
// before their indices are used in Lua.
const MessageType& Call::FindMessage(const Field& field) {
    field.message = plans_->Message(field.typeName);
    if (!field.message) Fail(state_.schema.Missing(field.typeName));
    ShareNames();
    return *field.message;
}

const EnumType& Call::FindEnum(const Field& field) {
    field.enumeration = plans_->Enum(field.typeName);
    if (!field.enumeration) Fail(state_.schema.Missing(field.typeName));
    ShareNames();
    return *field.enumeration;
}

// Expects the message table on top of the stack and leaves it there, or the hook's result unless
// that is nil. Whether hooks are on is for the caller to check.
void Call::RunHook(const MessageType& type) {
    lua_rawgeti(L_, NamesSlot, type.nameIndex);
    lua_rawget(L_, HooksSlot);
    if (lua_isnil(L_, -1)) return lua_pop(L_, 1);
    lua_pushvalue(L_, -2);
    lua_call(L_, 1, 1);
    if (lua_isnil(L_, -1))
        lua_pop(L_, 1);
    else
        lua_replace(L_, -2);
}

void Call::Fail(std::string_view cause) const {
    throw std::runtime_error(Print("{} {}: {}", name_, PathOf(trail_), cause));
}
}  // namespace engine::pb
