#pragma once
#include <cstdint>
#include <string>
#include <variant>

#include "engine/base/maths.h"
#include "engine/base/object.h"
#include "engine/script/script_ref.h"

/// A value of any kind that scripts and the client exchange: message bodies, arguments of calls by name.
/// Numbers that scripts send arrive as double, or as int64 when they are boxed ids; ids from 2^63 on as uint64.
/// Example:
///     Value body = 7;
///     if (body.IsNumber()) use(body.To<int>(0));
///     if (auto* camera = body.To<Camera*>()) ...      // needs engine/script/convert.h
namespace engine {

class Value {
public:
    using Any = std::variant<std::monostate, bool, double, int64_t, std::string, vec2, vec3, vec4, Ref<Object>,
                             Ptr<Counted>, LuaTable, LuaFunction, const Type*, void*, uint64_t>;

    Value() = default;
    Value(std::nullptr_t) {}
    template <class T>
    requires std::is_same_v<T, bool> Value(T value) : any(value) {}
    template <class T>
    requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) Value(T value) : any(int64_t(value)) {
        if constexpr (std::is_unsigned_v<T> && sizeof(T) == 8)
            if (value > uint64_t(INT64_MAX)) any = uint64_t(value);
    }
    template <class T>
    requires std::is_enum_v<T> Value(T value) : any(int64_t(value)) {}
    Value(double value) : any(value) {}
    Value(float value) : any(double(value)) {}
    Value(std::string value) : any(std::move(value)) {}
    Value(std::string_view value) : any(std::string(value)) {}
    Value(const char* value) : any(std::string(value)) {}
    Value(vec2 value) : any(value) {}
    Value(vec3 value) : any(value) {}
    Value(vec4 value) : any(value) {}
    Value(LuaTable value) : any(std::move(value)) {}
    Value(LuaFunction value) : any(std::move(value)) {}
    Value(const Type* value) : any(value) {}
    template <class T>
    requires std::is_base_of_v<Object, T> Value(T* value) : any(Ref<Object>(value)) {}
    template <class T>
    requires std::is_base_of_v<Object, T> Value(const Ref<T>& value) : any(Ref<Object>(value.Get())) {}
    template <class T>
    requires std::is_base_of_v<Counted, T> Value(T* value) : any(Ptr<Counted>(value)) {}
    template <class T>
    requires std::is_base_of_v<Counted, T> Value(const Ptr<T>& value) : any(Ptr<Counted>(value)) {}
    static Value Address(void* address) {
        Value value;
        value.any = address;
        return value;
    }

    bool IsNone() const { return any.index() == 0; }  // a destroyed object is not none, it reads as missing
    bool IsNumber() const { return any.index() == 2 || any.index() == 3 || std::holds_alternative<uint64_t>(any); }
    bool IsText() const { return std::holds_alternative<std::string>(any); }
    bool IsTable() const { return std::holds_alternative<LuaTable>(any); }
    bool IsFunction() const { return std::holds_alternative<LuaFunction>(any); }

    double Number(double fallback = 0) const;  // also from numeric text
    int64_t Int(int64_t fallback = 0) const;   // cut toward zero; the same bits for ids from 2^63 on
    bool Bool(bool fallback = false) const;
    std::string Text(std::string_view fallback = {}) const;  // numbers as `Print` writes them
    LuaTable Table() const { return IsTable() ? std::get<LuaTable>(any) : LuaTable(); }
    LuaFunction Function() const { return IsFunction() ? std::get<LuaFunction>(any) : LuaFunction(); }
    /// The object or counted instance it holds, when it lives and is a T; else none.
    template <class T>
    T* As() const {
        return dynamic_cast<T*>(AnyInstance());
    }
    Instance* AnyInstance() const;
    /// For logs: what the scripts' tostring would show, roughly.
    std::string Show() const;

    friend bool operator==(const Value& a, const Value& b) { return a.any == b.any; }

    Any any;
};
}  // namespace engine
