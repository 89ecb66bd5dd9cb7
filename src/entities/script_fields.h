#pragma once
#include <type_traits>

#include "engine/base/text.h"
#include "engine/script/convert.h"

/// Reads the tables that the scripts describe entities, models and effects with, as freely as scripts write them:
/// 1 for true, "30" for 30, 7 for "7", {x = 1, y = 2, z = 3} or {1, 2, 3} for a vector.
/// A missing field gives the fallback in silence; one that can't be meant gives it with an error that names the field.
/// Example:
///     int model = ReadField(proxy, "modelId", 0);
namespace ZQ {

namespace detail {
void ComplainOfField(std::string_view key, const char* wanted, lua_State* L, const engine::Object* owner);

/// The value on top of the stack, not nil. False when it can't be meant.
template <class T>
bool ReadFreely(lua_State* L, T& value) {
    int type = lua_type(L, -1);
    if constexpr (std::is_same_v<T, bool>) {
        if (type != LUA_TBOOLEAN && !lua_isnumber(L, -1)) return false;
        value = type == LUA_TBOOLEAN ? lua_toboolean(L, -1) : lua_tonumber(L, -1) != 0;
        return true;
    } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
        if (type == LUA_TBOOLEAN) return value = T(lua_toboolean(L, -1)), true;
        if constexpr (std::is_floating_point_v<T>) {
            if (!lua_isnumber(L, -1)) return false;
            value = T(lua_tonumber(L, -1));
        } else {
            int64_t whole;
            if (!engine::ReadInt64(L, -1, whole)) return false;
            if (sizeof(T) < 8 && whole != int64_t(int32_t(whole))) return false;
            value = T(whole);
        }
        return true;
    } else if constexpr (std::is_same_v<T, std::string>) {
        if (type != LUA_TSTRING && type != LUA_TNUMBER && type != engine::boxedInt64Type) return false;
        value = engine::Read<std::string>(L, -1);
        return true;
    } else {
        if (!engine::Convert<T>::Matches(L, -1)) return false;
        try {
            value = engine::Read<T>(L, -1);
            return true;
        } catch (const engine::ScriptError&) {  // a table without x
            return false;
        }
    }
}
}  // namespace detail

/// `owner` is named when the field can't be meant.
template <class T>
T ReadField(const engine::LuaTable& table, std::string_view key, const T& fallback = T(),
            const engine::Object* owner = nullptr) {
    if (!table) return fallback;
    engine::detail::ScriptCall call(table);
    engine::detail::GetMember(call, table, key);
    if (lua_isnil(call.L, -1)) return fallback;
    T value = fallback;
    if (detail::ReadFreely(call.L, value)) return value;
    detail::ComplainOfField(key, engine::Convert<T>::Name(), call.L, owner);
    return fallback;
}
inline std::string ReadField(const engine::LuaTable& table, std::string_view key, const char* fallback,
                             const engine::Object* owner = nullptr) {
    return ReadField<std::string>(table, key, fallback, owner);
}
}  // namespace ZQ
