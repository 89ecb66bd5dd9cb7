#pragma once
#include <cmath>
#include <type_traits>

#include "engine/base/text.h"
#include "engine/script/convert.h"

/// Reads the tables that the scripts describe entities, models and effects with, as freely as scripts write them:
/// 1 for true, "30" for 30, 7 for "7", {x = 1, y = 2, z = 3} or {1, 2, 3} for a vector.
/// A missing field gives the fallback in silence; one that can't be meant gives it with an error that names the field
/// and the table's "id".
/// Example:
///     int model = ReadField(proxy, "modelId", 0);
namespace ZQ {

namespace detail {
/// `why` may be empty: then the value is told, which lies on top of the stack.
void ComplainOfField(const engine::LuaTable& table, std::string_view key, std::string_view wanted, lua_State* L,
                     const engine::Object* owner, const std::string& why);

/// The value on top of the stack, not nil. False when it can't be meant; `why` is empty when the value itself says it.
template <class T>
bool ReadFreely(lua_State* L, T& value, std::string& why) {
    int type = lua_type(L, -1);
    if constexpr (std::is_same_v<T, bool>) {
        if (type != LUA_TBOOLEAN && !lua_isnumber(L, -1)) return false;
        value = type == LUA_TBOOLEAN ? lua_toboolean(L, -1) : lua_tonumber(L, -1) != 0;
        return true;
    } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
        if (type == LUA_TBOOLEAN) return value = T(lua_toboolean(L, -1)), true;
        if constexpr (std::is_floating_point_v<T>) {
            if (!lua_isnumber(L, -1) || std::isnan(lua_tonumber(L, -1))) return false;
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
            T read = engine::Read<T>(L, -1);
            if constexpr (std::is_same_v<T, engine::vec3> || std::is_same_v<T, engine::vec4>)
                for (int i = 0; i < T::length(); ++i)
                    if (!std::isfinite(read[i])) return why = engine::Print("its part {} is {}", i + 1, read[i]), false;
            value = std::move(read);
            return true;
        } catch (const engine::ScriptError& error) {  // a table without x
            why = error.what();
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
    std::string why;
    if (detail::ReadFreely(call.L, value, why)) return value;
    detail::ComplainOfField(table, key, engine::Convert<T>::Name(), call.L, owner, why);
    return fallback;
}
inline std::string ReadField(const engine::LuaTable& table, std::string_view key, const char* fallback,
                             const engine::Object* owner = nullptr) {
    return ReadField<std::string>(table, key, fallback, owner);
}
}  // namespace ZQ
