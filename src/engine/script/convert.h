/*
 * Chooses at compile time how a C++ type is pushed to Lua, read back, and written to or read from
 * JSON, and builds the typed calls into scripts on top of that. Containers and handles such as
 * std::vector, std::optional and Ref<T> pass the work on to the `Convert` of what they hold.
 * `KindOf` packs the conversions of one type into a table of plain functions for code that has
 * just an untyped address. `LuaFunction` and `LuaTable` open a `ScriptCall`, push what is needed,
 * run, and convert the answer before the call's destructor clears the stack.
 */
#pragma once
#include <array>
#include <functional>
#include <lua.hpp>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "engine/base/curve.h"
#include "engine/base/json.h"
#include "engine/base/maths.h"
#include "engine/base/text.h"
#include "engine/script/int64.h"
#include "engine/script/script_ref.h"
#include "engine/script/type.h"
#include "engine/script/value.h"

/// How C++ values travel to and from scripts and files: one `Convert<T>` for each type.
///   nil ↔ none, absent or destroyed      number ↔ int, float, double, enumerations
///   string ↔ std::string (any bytes)     number or boxed id ↔ int64_t, uint64_t
///   table with x, y, z, w / r, g, b, a ↔ vectors, quaternions, colours (lists {1, 2, 3} are read, too)
///   table from index 1 ↔ std::vector     the same table or function ↔ LuaTable, LuaFunction, Callback
///   object ↔ T*, Ref<T>, Ptr<T>          class ↔ const Type*
///   several results ↔ std::tuple         record table ↔ described structs
/// `Read` throws ScriptError for a value of the wrong kind; the caller adds which argument it was.
/// Nothing here may raise a Lua error: the gate (guard.h) does that after all destructors have run.
namespace engine {

void PushRecord(lua_State* L, const Type& type, const void* record);
void ReadRecord(lua_State* L, int index, const Type& type, void* record);

/// What no specialisation below serves is a described struct without identity: a table, or a JSON object, of its
/// fields.
template <class T, class = void>
struct Convert {
    static const char* Name() { return TypeFor<T>().name.c_str(); }
    static void Push(lua_State* L, const T& value) { PushRecord(L, TypeFor<T>(), &value); }
    static T Read(lua_State* L, int index) {
        // Value-initialised, because `ReadRecord` leaves fields alone that the table does not
        // give.
        T record{};
        ReadRecord(L, index, TypeFor<T>(), &record);
        return record;
    }
    // Any table matches, whatever its fields; `Read` may still throw for one of them.
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
    static Json ToJson(const T& value, References& references) {
        return FieldsToJson(TypeFor<T>(), &value, references);
    }
    static void FromJson(const Json& json, T& value, References& references) {
        FieldsFromJson(TypeFor<T>(), json, &value, references);
    }
    // The assignment covers members that no field describes; `CopyFields` then goes over the
    // described ones with `map`.
    static void Copy(T& to, const T& from, const CopyMap& map) { to = from, CopyFields(TypeFor<T>(), &to, &from, map); }
};

/// The instance as the one object that scripts know it by; nil for none or destroyed.
void PushInstance(lua_State* L, const Instance* instance);
/// None for nil and for what was destroyed; throws for anything that is not a `wanted`.
Instance* ReadInstance(lua_State* L, int index, const Type& wanted);
/// The object a member is used on; throws when it is gone, with its name.
Instance* ReadSelf(lua_State* L, const Type& wanted);
bool HoldsInstance(lua_State* L, int index, const Type& wanted);  // nil counts
void PushType(lua_State* L, const Type* type);
const Type* ReadType(lua_State* L, int index);  // none when it is no class
// Does not return, so a reader may end with it without giving a value.
[[noreturn]] void WrongKind(lua_State* L, int index, const char* wanted);
/// Reads component `name` or list element `position` of a vector's table; throws when neither is a number.
float ReadPart(lua_State* L, int index, const char* name, int position, const float* fallback);

template <class T>
void Push(lua_State* L, const T& value) {
    Convert<std::decay_t<T>>::Push(L, value);
}
template <class T>
T Read(lua_State* L, int index) {
    return Convert<T>::Read(L, index);
}

// Turns an index counted from the top into one counted from the bottom, so that it holds while
// more is pushed: with 5 values on the stack, -1 becomes 5. The registry and the pseudo-indices
// below it stay as they are.
inline int Absolute(lua_State* L, int index) {
    return index < 0 && index > LUA_REGISTRYINDEX ? lua_gettop(L) + index + 1 : index;
}

template <>
struct Convert<bool> {
    static const char* Name() { return "boolean"; }
    static void Push(lua_State* L, bool value) { lua_pushboolean(L, value); }
    static bool Read(lua_State* L, int index) {  // nil is false; "false", 0 and the like would all be true
        if (!lua_isboolean(L, index) && !lua_isnoneornil(L, index)) WrongKind(L, index, Name());
        return lua_toboolean(L, index);
    }
    static bool Matches(lua_State* L, int index) { return lua_isboolean(L, index); }
    static Json ToJson(bool value, References&) { return value; }
    static void FromJson(const Json& json, bool& value, References& references) {
        // Files may also give a number, where 0 is false and the rest is true; `Read` refuses
        // numbers from scripts.
        if (json.IsBool() || json.IsNumber())
            value = json.IsBool() ? json.Bool() : json.Number() != 0;
        else
            references.Complain(json.line, Print("wants true or false, not {}", json.KindName()));
    }
};

template <class T>
struct Convert<T, std::enable_if_t<std::is_arithmetic_v<T> && !std::is_same_v<T, bool>>> {
    // A double holds whole numbers exactly only up to 2^53, so 64-bit integers go through the
    // functions for ids. double has 8 bytes as well, hence the second test.
    static constexpr bool wide = sizeof(T) == 8 && std::is_integral_v<T>;
    static const char* Name() { return wide ? "id" : std::is_integral_v<T> ? "integer" : "number"; }
    static void Push(lua_State* L, T value) {
        if constexpr (wide && std::is_signed_v<T>)
            PushInt64(L, value);
        else if constexpr (wide)
            PushUInt64(L, value);
        else
            lua_pushnumber(L, lua_Number(value));
    }
    static T Read(lua_State* L, int index) {
        if constexpr (wide && std::is_signed_v<T>) {
            int64_t value;
            if (!ReadInt64(L, index, value)) WrongKind(L, index, Name());
            return T(value);
        } else if constexpr (wide) {
            uint64_t value;
            if (!ReadUInt64(L, index, value)) WrongKind(L, index, Name());
            return T(value);
        } else {
            lua_Number number = lua_tonumber(L, index);
            // lua_tonumber gives 0 for what is no number, so the kind needs a look only then. A
            // text such as "12" counts as a number.
            if (number == 0 && !lua_isnumber(L, index)) WrongKind(L, index, Name());
            if constexpr (std::is_floating_point_v<T>) return T(number);
            // Cut toward zero; what doesn't fit is an error, never an undefined conversion.
            if (!(number > lua_Number(std::numeric_limits<T>::min()) - 1 &&
                  number < lua_Number(std::numeric_limits<T>::max()) + 1))
                throw ScriptError(Print("{} does not fit an integer", number));
            // The limits above lie one further out because the fraction is cut: for uint8_t, -0.5
            // gives 0 and 255.9 gives 255, while 256 is refused. NaN fails the comparisons and is
            // refused, too.
            return T(number);
        }
    }
    static bool Matches(lua_State* L, int index) {
        int type = lua_type(L, index);
        // Stricter than `Read`: a text of digits does not match, so `LuaTable::Get` answers with
        // its fallback for one.
        if (type == LUA_TNUMBER) return true;
        int64_t value;
        return wide && type == boxedInt64Type && ReadInt64(L, index, value);
    }
    static Json ToJson(T value, References&) { return value; }
    static void FromJson(const Json& json, T& value, References& references) {
        if (!json.IsNumber()) return references.Complain(json.line, Print("wants a number, not {}", json.KindName()));
        // uint64_t has a branch of its own, as int64_t cannot hold its upper half. The other
        // integers pass through int64_t and are checked against their own range.
        if constexpr (std::is_floating_point_v<T>)
            value = T(json.Number());
        else if constexpr (std::is_same_v<T, uint64_t>)
            value = json.UInt(value);
        else {
            int64_t whole = json.Int(int64_t(value));
            // The lower limit is compared signed, the upper one unsigned. For uint8_t, 300 fails
            // the upper and -5 the lower test, and the value stays. A negative number counts as 0
            // in the upper test, where its unsigned form would be huge.
            if (whole >= int64_t(std::numeric_limits<T>::min()) &&
                uint64_t(whole < 0 ? 0 : whole) <= uint64_t(std::numeric_limits<T>::max()))
                value = T(whole);
            else
                references.Complain(json.line, Print("{} is out of range", whole));
        }
    }
};

// The value crosses as int64_t whatever the enumeration is, so these three need no template.
int64_t ReadEnum(lua_State* L, int index, const Type* type);
Json EnumToJson(int64_t value, const Type* type, References&);
bool EnumFromJson(const Json&, int64_t& value, const Type* type, References&);

template <class T>
struct Convert<T, std::enable_if_t<std::is_enum_v<T>>> {
    static_assert(
        requires { T{0}; }, "give the enumeration an underlying type: scripts may hand over any number");
    // An enumeration without a description travels as a plain number.
    static const Type* Described() { return TypeSlot<T>::type; }
    static const char* Name() { return Described() ? Described()->name.c_str() : "integer"; }
    // Goes out as a number, described or not, while `Read` takes names as well.
    static void Push(lua_State* L, T value) { lua_pushnumber(L, lua_Number(int64_t(value))); }
    static T Read(lua_State* L, int index) { return T(ReadEnum(L, index, Described())); }
    // A name does not match, although `Read` knows it.
    static bool Matches(lua_State* L, int index) { return lua_type(L, index) == LUA_TNUMBER; }
    static Json ToJson(T value, References& r) { return EnumToJson(int64_t(value), Described(), r); }
    static void FromJson(const Json& json, T& value, References& r) {
        int64_t number;
        // `number` has no value unless the call returns true.
        if (EnumFromJson(json, number, Described(), r)) value = T(number);
    }
};

template <>
struct Convert<std::string> {
    static const char* Name() { return "text"; }
    static void Push(lua_State* L, std::string_view value) { lua_pushlstring(L, value.data(), value.size()); }
    static std::string Read(lua_State* L, int index);  // numbers and boxed ids as their text; nil as an empty one
    static bool Matches(lua_State* L, int index) { return lua_type(L, index) == LUA_TSTRING; }
    static Json ToJson(const std::string& value, References&) { return value; }
    static void FromJson(const Json& json, std::string& value, References& references) {
        if (json.IsText() || json.IsNull())
            value = json.Text();
        else
            references.Complain(json.line, Print("wants a text, not {}", json.KindName()));
    }
};
template <>
struct Convert<std::string_view> {  // only as an argument: lives as long as the call
    static const char* Name() { return "text"; }
    static void Push(lua_State* L, std::string_view value) { lua_pushlstring(L, value.data(), value.size()); }
    static std::string_view Read(lua_State* L, int index);  // numbers and boxed ids become their text on the stack
    static bool Matches(lua_State* L, int index) { return lua_type(L, index) == LUA_TSTRING; }
};
template <>
struct Convert<const char*> {
    static const char* Name() { return "text"; }
    // Null goes out as nil. A pushed text ends at its first zero byte, as no length is known here.
    static void Push(lua_State* L, const char* value) { value ? lua_pushstring(L, value) : lua_pushnil(L); }
    // nil gives null. Lua ends its strings with a zero byte, so the pointer serves as a C string
    // while the value stays on the stack.
    static const char* Read(lua_State* L, int index) { return Convert<std::string_view>::Read(L, index).data(); }
    static bool Matches(lua_State* L, int index) { return lua_type(L, index) == LUA_TSTRING; }
};

/// Vectors, quaternions, colours and rectangles: tables with named parts.
template <class T, int count>
struct ConvertParts {
    // The names of the parts, in the order in which their floats lie in T.
    static const char* const* Parts();
    static void Push(lua_State* L, const T& value);
    static T Read(lua_State* L, int index) {
        // `Convert<T>` derives from this struct; its name can be used here because the body is
        // compiled only when `Read` is used, with the derived type complete.
        if (!lua_istable(L, index)) WrongKind(L, index, Convert<T>::Name());
        T value;
        float* parts = reinterpret_cast<float*>(&value);
        // Part i is asked for by its name or as list element i + 1. A missing part without a
        // fallback throws, so `value` leaves here complete.
        for (int i = 0; i < count; ++i) parts[i] = ReadPart(L, index, Parts()[i], i + 1, Fallback(i));
        return value;
    }
    static const float* Fallback(int part) {
        // Static, since the caller gets their addresses.
        static constexpr float one = 1, zero = 0;
        // The fourth part may be missing: opaque colours, positions without yaw. A missing z reads as 0, too.
        if (std::is_same_v<T, Color>) return part == 3 ? &one : nullptr;
        // Applies from the third part on: {1, 2} read as vec4 gives 1, 2, 0, 0. Rotations and
        // rectangles need all four parts, and vec2 has no third.
        return part >= 2 && !std::is_same_v<T, quat> && !std::is_same_v<T, Rect> ? &zero : nullptr;
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
    static Json ToJson(const T& value, References&) {
        const float* parts = reinterpret_cast<const float*>(&value);
        return Json(Json::Array(parts, parts + count));
    }
    static void FromJson(const Json& json, T& value, References& references) {
        float* parts = reinterpret_cast<float*>(&value);
        // Three numbers do for types with four parts; the fourth then keeps the value it had. vec2
        // wants exactly 2 numbers and vec3 exactly 3.
        if (!json.IsArray() || int(json.size()) < std::min(count, 3) || int(json.size()) > count) {
            if constexpr (count == 1) return;
            return references.Complain(json.line, Print("wants {} numbers in a list, not {}", count, json.KindName()));
        }
        for (int i = 0; i < int(json.size()); ++i) parts[i] = json[size_t(i)].Float(parts[i]);
    }
};
template <>
struct Convert<vec2> : ConvertParts<vec2, 2> {
    static const char* Name() { return "vector2"; }
};
template <>
struct Convert<vec3> : ConvertParts<vec3, 3> {
    static const char* Name() { return "vector3"; }
};
template <>
struct Convert<vec4> : ConvertParts<vec4, 4> {
    static const char* Name() { return "vector4"; }
};
template <>
struct Convert<quat> : ConvertParts<quat, 4> {
    static const char* Name() { return "rotation"; }
};
template <>
struct Convert<Color> : ConvertParts<Color, 4> {
    static const char* Name() { return "colour"; }
    static void FromJson(const Json& json, Color& value, References& references);  // also "#rrggbb" and "#rrggbbaa"
};
template <>
struct Convert<Rect> : ConvertParts<Rect, 4> {
    static const char* Name() { return "rectangle"; }
};

/// Tables {keys = {{time = 0, value = 1, inTangent = 0, outTangent = 0}, ...}, before = 0, after = 0}; files hold the
/// short forms of engine/base/curve.h.
template <>
struct Convert<Curve> {
    static const char* Name() { return "engine.Curve"; }
    static void Push(lua_State* L, const Curve& value) { PushRecord(L, TypeFor<Curve>(), &value); }
    static Curve Read(lua_State* L, int index) {
        Curve curve;
        ReadRecord(L, index, TypeFor<Curve>(), &curve);
        return curve;
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
    // For scripts a curve is an ordinary record. In files it has its own notation, so JSON goes
    // through `Curve` itself and not through the fields.
    static Json ToJson(const Curve& value, References&) { return value.Write(); }
    static void FromJson(const Json& json, Curve& value, References&) { value = Curve::Read(json); }
};

template <>
struct Convert<Value> {
    static const char* Name() { return "any value"; }
    static void Push(lua_State* L, const Value& value);
    static Value Read(lua_State* L, int index);
    // Everything fits, so `LuaTable::Get<Value>` falls back just for nil and for an empty handle.
    static bool Matches(lua_State*, int) { return true; }
    static Json ToJson(const Value& value, References&);
    static void FromJson(const Json& json, Value& value, References&);
};

template <>
struct Convert<LuaTable> {
    static const char* Name() { return "table"; }
    static void Push(lua_State* L, const LuaTable& value) { value.Push(L); }
    static LuaTable Read(lua_State* L, int index) {
        if (lua_istable(L, index)) return LuaTable(L, index);
        if (!lua_isnoneornil(L, index)) WrongKind(L, index, Name());
        // nil and a missing argument give an empty handle, on which `Get` answers with its
        // fallback and `ForEach` does nothing.
        return {};
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index) || lua_isnil(L, index); }
};
template <>
struct Convert<LuaFunction> {
    static const char* Name() { return "function"; }
    static void Push(lua_State* L, const LuaFunction& value) { value.Push(L); }
    static LuaFunction Read(lua_State* L, int index) {
        if (lua_isfunction(L, index)) return LuaFunction(L, index);
        if (!lua_isnoneornil(L, index)) WrongKind(L, index, Name());
        return {};
    }
    static bool Matches(lua_State* L, int index) { return lua_isfunction(L, index) || lua_isnil(L, index); }
};

template <>
struct Convert<const Type*> {
    static const char* Name() { return "class"; }
    static void Push(lua_State* L, const Type* value) { PushType(L, value); }
    static const Type* Read(lua_State* L, int index) {
        const Type* type = ReadType(L, index);
        // `ReadType` answers null for nil and for a wrong kind alike; the second test tells them
        // apart.
        if (!type && !lua_isnoneornil(L, index)) WrongKind(L, index, Name());
        return type;
    }
    static bool Matches(lua_State* L, int index) { return ReadType(L, index) != nullptr; }
};

template <>
struct Convert<void*> {
    static const char* Name() { return "address"; }
    static void Push(lua_State* L, void* value) { value ? lua_pushlightuserdata(L, value) : lua_pushnil(L); }
    static void* Read(lua_State* L, int index) {
        // Full userdata is refused, as lua_touserdata would give the address of its block. nil
        // gives null.
        if (!lua_islightuserdata(L, index) && !lua_isnoneornil(L, index)) WrongKind(L, index, Name());
        return lua_touserdata(L, index);
    }
    static bool Matches(lua_State* L, int index) { return lua_islightuserdata(L, index); }
};

/// Engine objects and counted instances.
template <class T>
struct Convert<T*, std::enable_if_t<std::is_base_of_v<Instance, T>>> {
    using Plain = std::remove_const_t<T>;
    static const char* Name() { return TypeFor<Plain>().name.c_str(); }
    static void Push(lua_State* L, T* value) { PushInstance(L, value); }
    // The cast down needs no test of its own, because `ReadInstance` throws for what is not of the
    // wanted type.
    static T* Read(lua_State* L, int index) { return static_cast<Plain*>(ReadInstance(L, index, TypeFor<Plain>())); }
    static bool Matches(lua_State* L, int index) { return HoldsInstance(L, index, TypeFor<Plain>()); }
    static Json ToJson(T* value, References& references) {
        // An object is written as a reference through `References::Write`. A counted instance is
        // written out with the fields of its actual type.
        if constexpr (std::is_base_of_v<Object, T>)
            return value ? references.Write(*value) : Json();
        else
            return value ? FieldsToJson(TypeOf(*value), value, references) : Json();
    }
    template <class Handle>
    static void FromJson(const Json& json, Handle& value, References& references) {
        // `Handle` is a T* or a Ref<T>. null and an empty text clear it; a reference that is not
        // found clears it, too, but with a complaint. Counted types are left alone here:
        // `Convert<Ptr<T>>` fills them from their fields.
        if constexpr (std::is_base_of_v<Object, T>) {
            bool none = json.IsNull() || (json.IsText() && json.Text().empty());
            value = none ? nullptr : static_cast<T*>(references.Find(json, TypeFor<Plain>()));
            if (!value && !none)
                references.Complain(json.line, Print("finds no {} at \"{}\"; left empty", Name(), json.Text()));
        }
    }
    static void Copy(T*& to, T* const& from, const CopyMap& map) {
        // `map.Moved` decides which object the copy points at; a counted instance stays the same
        // one on both sides.
        if constexpr (std::is_base_of_v<Object, T>)
            to = from ? static_cast<T*>(map.Moved(const_cast<Plain*>(from))) : nullptr;
        else
            to = from;
    }
};
template <class T>
struct Convert<Ref<T>> {
    static const char* Name() { return TypeFor<T>().name.c_str(); }
    static void Push(lua_State* L, const Ref<T>& value) { PushInstance(L, value.Get()); }
    static Ref<T> Read(lua_State* L, int index) { return Convert<T*>::Read(L, index); }
    static bool Matches(lua_State* L, int index) { return Convert<T*>::Matches(L, index); }
    static Json ToJson(const Ref<T>& value, References& r) { return Convert<T*>::ToJson(value.Get(), r); }
    static void FromJson(const Json& json, Ref<T>& value, References& references) {
        Convert<T*>::FromJson(json, value, references);
    }
    static void Copy(Ref<T>& to, const Ref<T>& from, const CopyMap& map) {
        // Null when the object is gone, so the copy of a dead reference is empty.
        T* object = from.Get();
        to = object ? static_cast<T*>(map.Moved(object)) : nullptr;
    }
};
template <class T>
struct Convert<Ptr<T>> {
    static const char* Name() { return TypeFor<T>().name.c_str(); }
    static void Push(lua_State* L, const Ptr<T>& value) { PushInstance(L, value.Get()); }
    // This struct has no `Copy`, so `KindOf` copies by assignment and both sides hold the same
    // instance.
    static Ptr<T> Read(lua_State* L, int index) { return Convert<T*>::Read(L, index); }
    static bool Matches(lua_State* L, int index) { return Convert<T*>::Matches(L, index); }
    static Json ToJson(const Ptr<T>& value, References& r) { return Convert<T*>::ToJson(value.Get(), r); }
    static void FromJson(const Json& json, Ptr<T>& value, References& references) {
        if (json.IsNull()) return void(value = nullptr);
        if constexpr (std::is_default_constructible_v<T>) {
            // An instance that is already there is filled in place, and whoever shares it sees the
            // change. A type without a default constructor skips this and keeps its value.
            if (!value) value = Make<T>();
            FieldsFromJson(TypeFor<T>(), json, static_cast<Instance*>(value.Get()), references);
        }
    }
};

template <class T>
struct Convert<std::vector<T>> {
    static const char* Name() {
        // Built once and kept, because callers get a bare pointer into it.
        static const std::string name = std::string("list of ") + Convert<T>::Name();
        return name.c_str();
    }
    static void Push(lua_State* L, const std::vector<T>& value) {
        lua_createtable(L, int(value.size()), 0);
        for (size_t i = 0; i < value.size(); ++i) {
            Convert<T>::Push(L, value[i]);
            // Lua lists start at 1, so item 0 goes to index 1. The call also takes the item off
            // the stack.
            lua_rawseti(L, -2, int(i) + 1);
        }
    }
    static std::vector<T> Read(lua_State* L, int index) {
        std::vector<T> list;
        if (lua_isnoneornil(L, index)) return list;
        if (!lua_istable(L, index)) WrongKind(L, index, Name());
        index = Absolute(L, index);
        // A list with holes has no fixed length in Lua, so items after a nil may be missed. Items
        // are fetched raw, without metamethods.
        size_t count = lua_objlen(L, index);
        list.reserve(count);
        for (size_t i = 1; i <= count; ++i) {
            lua_rawgeti(L, index, int(i));
            // Takes the item off the stack at the end of the round, also when `Read` throws for
            // it.
            struct Pop {
                lua_State* L;
                ~Pop() { lua_pop(L, 1); }
            } pop{L};
            list.push_back(Convert<T>::Read(L, -1));
        }
        return list;
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index) || lua_isnil(L, index); }
    static Json ToJson(const std::vector<T>& value, References& references) {
        Json::Array items;
        for (const T& item : value) items.push_back(Convert<T>::ToJson(item, references));
        return items;
    }
    static void FromJson(const Json& json, std::vector<T>& value, References& references) {
        if (!json.IsArray() && !json.IsNull())
            return references.Complain(json.line, Print("wants a list, not {}", json.KindName()));
        value.clear();
        for (const Json& item : json) {
            // Items are made afresh, with nothing left from the old list. One that does not fit
            // keeps its default and its place, so the items after it do not move up.
            T made{};
            Convert<T>::FromJson(item, made, references);
            value.push_back(std::move(made));
        }
    }
    static void Copy(std::vector<T>& to, const std::vector<T>& from, const CopyMap& map) {
        // Goes item by item only where T has a `Copy`, as Ref<T> does; a list of float is simply
        // assigned.
        if constexpr (requires(T a) { Convert<T>::Copy(a, a, map); }) {
            to.resize(from.size());
            for (size_t i = 0; i < from.size(); ++i) Convert<T>::Copy(to[i], from[i], map);
        } else {
            to = from;
        }
    }
};

/// Tables by key; for texts also JSON objects.
template <class K, class T, class Less>
struct Convert<std::map<K, T, Less>> {
    using Map = std::map<K, T, Less>;
    static const char* Name() { return "table"; }
    static void Push(lua_State* L, const Map& map) {
        lua_createtable(L, 0, int(map.size()));
        for (auto& [key, value] : map) {
            engine::Push(L, key);
            Convert<T>::Push(L, value);
            // Takes key and value off the stack, so the table is on top again for the next pair.
            lua_rawset(L, -3);
        }
    }
    static Map Read(lua_State* L, int index) {
        Map map;
        if (lua_isnoneornil(L, index)) return map;
        if (!lua_istable(L, index)) WrongKind(L, index, Name());
        index = Absolute(L, index);
        int top = lua_gettop(L);
        // Puts the stack back at the end and also when a conversion throws halfway.
        struct Restore {
            lua_State* L;
            int top;
            ~Restore() { lua_settop(L, top); }
        } restore{L, top};
        // The key is at top + 1, the value at top + 2 and a copy of the key at top + 3. Each round
        // drops all but the key, which lua_next needs unchanged to find the following pair.
        for (lua_pushnil(L); lua_next(L, index); lua_settop(L, top + 1)) {
            lua_pushvalue(L, top + 1);  // reading a key as text may change it in place
            // Keys that differ in Lua may read alike: 1 and "1" are one key as text, and the pair
            // visited last stays. Lua leaves the order open.
            map.insert_or_assign(Convert<K>::Read(L, -1), Convert<T>::Read(L, top + 2));
        }
        return map;
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index) || lua_isnil(L, index); }
    // Only maps with text keys have a JSON form. For other keys `KindOf` finds neither function,
    // writes an empty Json and reads nothing.
    static Json ToJson(const Map& map, References& references) requires std::is_same_v<K, std::string> {
        Json json = Json::Object();
        for (auto& [key, value] : map) json.Set(key, Convert<T>::ToJson(value, references));
        return json;
    }
    static void FromJson(const Json& json, Map& map, References& references) requires std::is_same_v<K, std::string> {
        if (!json.IsObject() && !json.IsNull())
            return references.Complain(json.line, Print("wants members by name, not {}", json.KindName()));
        map.clear();
        for (auto& [key, value] : json.Members()) Convert<T>::FromJson(value, map[key], references);
    }
};

template <class T>
struct Convert<std::optional<T>> {  // an argument that may be left out
    static const char* Name() { return Convert<T>::Name(); }
    static void Push(lua_State* L, const std::optional<T>& value) {
        value ? Convert<T>::Push(L, *value) : lua_pushnil(L);
    }
    static std::optional<T> Read(lua_State* L, int index) {
        if (lua_isnoneornil(L, index)) return std::nullopt;
        return Convert<T>::Read(L, index);
    }
    static bool Matches(lua_State* L, int index) { return lua_isnoneornil(L, index) || Convert<T>::Matches(L, index); }
    static Json ToJson(const std::optional<T>& value, References& r) {
        return value ? Convert<T>::ToJson(*value, r) : Json();
    }
    // A value that is already there is updated in place. Otherwise a default one is made first,
    // and it stays even if `json` does not fit.
    static void FromJson(const Json& json, std::optional<T>& value, References& r) {
        if (json.IsNull())
            value.reset();
        else
            Convert<T>::FromJson(json, value ? *value : value.emplace(), r);
    }
};

/// All remaining arguments of a call, or any number of results.
struct Rest {
    std::vector<Value> values;
};
template <>
struct Convert<Rest> {
    static const char* Name() { return "..."; }
    static void Push(lua_State* L, const Rest& rest) {
        // Tested before the first push, because pushing beyond the room that lua_checkstack grants
        // would write past the stack. The 20 leave some slots free above the values.
        if (rest.values.size() > 7000 || !lua_checkstack(L, int(rest.values.size()) + 20))
            throw ScriptError(Print("{} values are too many for one call", rest.values.size()));
        for (const Value& value : rest.values) engine::Push(L, value);
    }
    static Rest Read(lua_State* L, int index) {
        Rest rest;
        // The top is taken once, before the loop. An index above it gives an empty list.
        for (int top = lua_gettop(L), i = Absolute(L, index); i <= top; ++i)
            rest.values.push_back(engine::Read<Value>(L, i));
        return rest;
    }
    static bool Matches(lua_State*, int) { return true; }
};

namespace detail {
// Counts the floats that make up T; it is 0 for all types not named here, int and double included.
template <class T>
constexpr int floatCount =
    std::is_same_v<T, float>                                                                                    ? 1
    : std::is_same_v<T, vec2>                                                                                   ? 2
    : std::is_same_v<T, vec3>                                                                                   ? 3
    : std::is_same_v<T, vec4> || std::is_same_v<T, quat> || std::is_same_v<T, Color> || std::is_same_v<T, Rect> ? 4
                                                                                                                : 0;
}

template <class T>
const ValueKind& KindOf() {
    using C = Convert<T>;
    // There is one static table for each T, so its address may be kept. The functions take the
    // address of a living T, except for `construct`, which makes one in memory of the right size
    // and alignment. `destroy` ends it without freeing that memory.
    static constexpr ValueKind kind{
        .name = &C::Name,
        .size = sizeof(T),
        .floats = detail::floatCount<T>,
        .construct = [](void* at) { new (at) T(); },
        .destroy = [](void* at) { static_cast<T*>(at)->~T(); },
        .copy =
            [](void* to, const void* from, const CopyMap& map) {
                // The test is on the `Convert`, so giving it a `Copy` is enough for that to be
                // used here.
                if constexpr (requires(T & t) { C::Copy(t, t, map); })
                    C::Copy(*static_cast<T*>(to), *static_cast<const T*>(from), map);
                else
                    *static_cast<T*>(to) = *static_cast<const T*>(from);
            },
        .clear =
            [](void* value) {
                // A `Clear` of the `Convert` goes first; without one a fresh T is assigned.
                if constexpr (requires(T & t) { C::Clear(t); })
                    C::Clear(*static_cast<T*>(value));
                else
                    *static_cast<T*>(value) = T();
            },
        .push = [](lua_State* L, const void* from) { C::Push(L, *static_cast<const T*>(from)); },
        .read = [](lua_State* L, int index, void* to) { *static_cast<T*>(to) = C::Read(L, index); },
        .toJson = [](const void* from, References& references) -> Json {
            if constexpr (requires(const T& t) { C::ToJson(t, references); })
                return C::ToJson(*static_cast<const T*>(from), references);
            else
                return Json();
        },
        .fromJson =
            [](const Json& json, void* to, References& references) {
                // Without a FromJson the value stays as it is, with no complaint.
                if constexpr (requires(T & t) { C::FromJson(json, t, references); })
                    C::FromJson(json, *static_cast<T*>(to), references);
            }};
    return kind;
}

// --- calls into scripts -------------------------------------------------------------------------------------------

namespace detail {
inline ScriptCall::ScriptCall(const ScriptRef& home) {
    // An empty handle, or one whose interpreter is gone, is turned away before its state is
    // touched.
    if (!home.anchor_ || !home.anchor_->interpreter) Refuse(home);
    state_ = home.anchor_->state;
    L = state_->main;
    // Counts outermost calls only. Load and store are two separate steps, so just one thread may
    // write the counter, while others can read it.
    if (!state_->depth)
        state_->calls.store(state_->calls.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    // A call made inside another one, or while `runningState` is set, starts through
    // `BeginNested`. Otherwise the present top is kept as the level to return to.
    if (state_->depth++ || runningState)
        BeginNested();
    else
        top_ = lua_gettop(L);
}
inline ScriptCall::~ScriptCall() {
    // Drops whatever the call has left on the stack, so results must be C++ values by now. It
    // comes before `CloseState`, which waits for the outermost call to end.
    lua_settop(L, top_);
    if (--state_->depth == 0 && state_->closing) CloseState(state_);
}
inline void ScriptCall::Run(int arguments, int results) {
    CallScope scope;
    ++state_->running;
    // Replaces the function and its arguments by the results, or by one error value. `handler_` is
    // the stack index of the message handler.
    int fault = lua_pcall(L, arguments, results, handler_);
    --state_->running;
    // Comes after `running` is counted down, so the count is right however `Fail` leaves.
    if (fault) Fail();
}
inline void ScriptCall::PushHome(const ScriptRef& value) {
    // A handle keeps a number under which the registry holds its table or function; this fetches
    // the value back.
    lua_rawgeti(L, LUA_REGISTRYINDEX, value.anchor_->reference);
}

template <class R>
struct Results {
    // The number of results asked of lua_pcall, which drops extra ones and fills missing ones with
    // nil. The answer is therefore on top, even if the script returned nothing.
    static constexpr int count = 1;
    static R Take(lua_State* L) { return Read<R>(L, -1); }
};
template <>
struct Results<bool> {  // by the scripts' own rule: everything but nil and false is true
    static constexpr int count = 1;
    static bool Take(lua_State* L) { return lua_toboolean(L, -1); }
};
template <>
struct Results<void> {
    static constexpr int count = 0;
    static void Take(lua_State*) {}
};
template <class... T>
struct Results<std::tuple<T...>> {
    static constexpr int count = sizeof...(T);
    static std::tuple<T...> Take(lua_State* L) { return Take(L, std::index_sequence_for<T...>()); }
    template <size_t... I>
    static std::tuple<T...> Take(lua_State* L, std::index_sequence<I...>) {
        // With 5 values on the stack and a tuple of 2, the results are at 4 and 5.
        int first = lua_gettop(L) - count + 1;
        return std::tuple<T...>{Read<T>(L, first + int(I))...};
    }
};
template <>
struct Results<Rest> {
    // Has no `Take`: the number of results is unknown beforehand, so `LuaFunction::Call` reads
    // from the level where they begin.
    static constexpr int count = LUA_MULTRET;
};
template <class R>
R TakeAnswer(ScriptCall& call, const ScriptRef& function) {
    // These two answers need no conversion that could throw. For the others a ScriptError goes to
    // `RefuseAnswer`, together with the function that gave the answer.
    if constexpr (std::is_void_v<R> || std::is_same_v<R, bool>) {
        return Results<R>::Take(call.L);
    } else {
        try {
            return Results<R>::Take(call.L);
        } catch (const ScriptError& error) {
            call.RefuseAnswer(function, error);
        }
    }
}
}  // namespace detail

template <class R, class... A>
R LuaFunction::Call(const A&... arguments) const {
    detail::ScriptCall call(*this);
    call.PushHome(*this);
    lua_pushvalue(call.L, -1);  // stays below, for errors that would name no function
    if constexpr ((std::is_same_v<A, Rest> || ...)) {
        // The length of a Rest is known only at run time, so the arguments are counted on the
        // stack. `base` is the upper copy of the function, and the results begin in its place.
        int base = lua_gettop(call.L);
        (engine::Push(call.L, arguments), ...);
        call.Run(lua_gettop(call.L) - base, detail::Results<R>::count);
        if constexpr (std::is_same_v<R, Rest>)
            return Convert<Rest>::Read(call.L, base);
        else
            return detail::TakeAnswer<R>(call, *this);
    }
    // Here `base` is the lower copy of the function, so results begin at base + 1: with the copies
    // at 1 and 2, the first result is at 2.
    int base = std::is_same_v<R, Rest> ? lua_gettop(call.L) - 1 : 0;
    (engine::Push(call.L, arguments), ...);
    call.Run(sizeof...(A), detail::Results<R>::count);
    if constexpr (std::is_same_v<R, Rest>)
        return Convert<Rest>::Read(call.L, base + 1);
    else
        return detail::TakeAnswer<R>(call, *this);
}
template <class R, class... A>
R LuaFunction::CallLogged(const A&... arguments) const {
    // An empty function answers R() just like a failing one, but without a log entry. Exceptions
    // other than ScriptError pass through.
    if (!*this) return R();
    try {
        return Call<R>(arguments...);
    } catch (const ScriptError& error) {
        LogException(error);
        return R();
    }
}

namespace detail {
/// Pushes table[key] onto the call's stack, metamethods included. What is there lies alone.
void GetMember(ScriptCall& call, const LuaTable& table, std::string_view key);
void GetMember(ScriptCall& call, const LuaTable& table, int64_t key);
void SetMember(ScriptCall& call, const LuaTable& table);  // key and value are on the stack
}  // namespace detail

template <class T>
T LuaTable::Get(std::string_view key, const T& fallback) const {
    if (!*this) return fallback;
    detail::ScriptCall call(*this);
    detail::GetMember(call, *this, key);
    // nil is tested apart because tables, std::optional and Value match it. A wrong kind gives the
    // fallback, yet a table that matches may still throw while its parts are read. T must own its
    // contents, as the stack is cleared when `call` ends.
    return !lua_isnil(call.L, -1) && Convert<T>::Matches(call.L, -1) ? Read<T>(call.L, -1) : fallback;
}
template <class T>
T LuaTable::Get(int64_t index, const T& fallback) const {
    if (!*this) return fallback;
    detail::ScriptCall call(*this);
    detail::GetMember(call, *this, index);
    return !lua_isnil(call.L, -1) && Convert<T>::Matches(call.L, -1) ? Read<T>(call.L, -1) : fallback;
}
inline std::string LuaTable::Get(std::string_view key, const char* fallback) const {
    // Turns the literal into a std::string, so the result owns its bytes after the call.
    return Get(key, std::string(fallback));
}
template <class T>
void LuaTable::Set(std::string_view key, const T& value) const {
    // There is no test for an empty handle as in `Get`: the constructor passes it to `Refuse`. The
    // key has to be pushed before the value.
    detail::ScriptCall call(*this);
    engine::Push(call.L, key);
    engine::Push(call.L, value);
    detail::SetMember(call, *this);
}
template <class T>
void LuaTable::Set(int64_t index, const T& value) const {
    detail::ScriptCall call(*this);
    engine::Push(call.L, index);
    engine::Push(call.L, value);
    detail::SetMember(call, *this);
}
template <class T>
std::vector<T> LuaTable::List() const {
    if (!*this) return {};
    detail::ScriptCall call(*this);
    Push(call.L);
    // Throws for an item of the wrong kind, where `Get` would use its fallback.
    return Read<std::vector<T>>(call.L, -1);
}
template <class F>
void LuaTable::ForEach(F&& visit) const {
    if (!*this) return;
    detail::ScriptCall call(*this);
    Push(call.L);
    int table = lua_gettop(call.L);
    lua_pushnil(call.L);
    while (lua_next(call.L, table)) {
        // `visit` gets the stack indices of key and value. It must leave the key unchanged and add
        // no new keys to the table, or lua_next cannot go on: reading a number key as
        // std::string_view turns it into text, reading it as std::string does not.
        visit(call.L, table + 1, table + 2);
        // Drops the value and anything `visit` left above it; the key stays for lua_next.
        lua_settop(call.L, table + 1);
    }
}
template <class R, class... A>
R LuaTable::CallMethod(std::string_view name, const A&... arguments) const {
    detail::ScriptCall call(*this);
    int base = lua_gettop(call.L);
    detail::GetMember(call, *this, name);
    // Wants a real function: a table with `__call` is refused.
    if (!lua_isfunction(call.L, -1)) throw ScriptError(Print("the table has no function \"{}\"", name));
    lua_pushvalue(call.L, -1);
    Push(call.L);
    (engine::Push(call.L, arguments), ...);
    // The function and its copy are taken off the count. With two arguments, five values lie above
    // `base` and 3 are passed, the table itself being the first.
    call.Run(lua_gettop(call.L) - base - 2, detail::Results<R>::count);
    return detail::Results<R>::Take(call.L);
}
template <class R, class... A>
R LuaTable::CallIfThere(std::string_view name, const A&... arguments) const {
    if (!*this) return R();
    detail::ScriptCall call(*this);
    int base = lua_gettop(call.L);
    detail::GetMember(call, *this, name);
    // A missing table or method gives R(). An error inside a method that exists still goes to
    // `Fail` through `Run`.
    if (!lua_isfunction(call.L, -1)) return R();
    lua_pushvalue(call.L, -1);
    Push(call.L);
    (engine::Push(call.L, arguments), ...);
    call.Run(lua_gettop(call.L) - base - 2, detail::Results<R>::count);
    return detail::Results<R>::Take(call.L);
}
}  // namespace engine
