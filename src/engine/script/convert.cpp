/*
 * Moves vectors, records, colours, enumerations, texts and `Value` between the Lua stack, JSON and
 * C++. Parts and fields of a table are looked up raw first and through the table's `__index` after
 * that. A wrong value from a script ends in a thrown ScriptError, while a wrong value from a file
 * goes to `References::Complain` with its line and leaves the target as it was. The getters of
 * `Value` at the end convert leniently and answer with the caller's fallback where nothing fits.
 */
#include "engine/script/convert.h"

#include <cmath>

#include "engine/base/log.h"
#include "engine/script/calling_line.h"

namespace engine {

/// Tables of the scripts' own may keep their parts behind a metatable. An error there is thrown: who reads may stand
/// outside of all calls from Lua, where Lua's own way to raise it would end the program.
static void ReplaceNilByIndexed(lua_State* L, int table, const char* name) {
    // Expects the result of a raw lookup on top of the stack and leaves one value in its place; a
    // value that is not nil, or a table without `__index`, ends here. `table` must be an absolute
    // index, since the pushes below would shift a relative one.
    if (!lua_isnil(L, -1) || !luaL_getmetafield(L, table, "__index")) return;
    lua_pop(L, 2);
    // The lookup runs under lua_pcall because `__index` may be a function of the script, and its
    // error must come back as a return code.
    lua_pushcfunction(L, [](lua_State* L) {
        lua_gettable(L, 1);
        return 1;
    });
    lua_pushvalue(L, table);
    lua_pushstring(L, name);
    if (lua_pcall(L, 2, 1, 0) == 0) return;
    // The message is copied before the pop, as Lua may free its string afterwards. An error value
    // that is no string is named by its kind, such as "table".
    std::string text = Convert<std::string>::Matches(L, -1) ? lua_tostring(L, -1) : luaL_typename(L, -1);
    lua_pop(L, 1);
    throw ScriptError(text);
}

float ReadPart(lua_State* L, int index, const char* name, int position, const float* fallback) {
    index = Absolute(L, index);
    lua_pushstring(L, name);
    lua_rawget(L, index);
    // The name wins over the position: {x = 5, 1, 2} gives 5 for "x", and {1, 2} gives 1.
    // `__index` is then asked for the name alone.
    if (lua_isnil(L, -1)) lua_pop(L, 1), lua_rawgeti(L, index, position);
    ReplaceNilByIndexed(L, index, name);
    bool number = lua_isnumber(L, -1);
    float value = float(lua_tonumber(L, -1));
    lua_pop(L, 1);
    if (number) return value;
    if (!fallback) throw ScriptError(Print("the table has no number \"{}\"", name));
    // Among the types of `ConvertParts`, only vec3 and vec4 have a fallback at position 3.
    if (position == 3) WarnScript("a place or a size in space has no \"z\" here: it counts as 0");
    return *fallback;
}

template <class T, int count>
const char* const* ConvertParts<T, count>::Parts() {
    // The order must be the order of the floats in T, because `Push` and `Read` pair name i with
    // float i. vec2 and vec3 use the first two and three names of this list.
    static constexpr const char* vector[] = {"x", "y", "z", "w"};
    static constexpr const char* colour[] = {"r", "g", "b", "a"};
    static constexpr const char* rectangle[] = {"x", "y", "width", "height"};
    return std::is_same_v<T, Color> ? colour : std::is_same_v<T, Rect> ? rectangle : vector;
}
template <class T, int count>
void ConvertParts<T, count>::Push(lua_State* L, const T& value) {
    const float* parts = reinterpret_cast<const float*>(&value);
    lua_createtable(L, 0, count);
    for (int i = 0; i < count; ++i) {
        lua_pushnumber(L, parts[i]);
        lua_setfield(L, -2, Parts()[i]);
    }
}
// `Parts` and `Push` have their bodies here, so another type with named parts needs its own line
// or it will not link.
template struct ConvertParts<vec2, 2>;
template struct ConvertParts<vec3, 3>;
template struct ConvertParts<vec4, 4>;
template struct ConvertParts<quat, 4>;
template struct ConvertParts<Color, 4>;
template struct ConvertParts<Rect, 4>;

void Convert<Color>::FromJson(const Json& json, Color& value, References& references) {
    if (!json.IsText()) return ConvertParts<Color, 4>::FromJson(json, value, references);
    std::string text = json.Text();
    uint32_t digits = 0;
    bool good = (text.size() == 7 || text.size() == 9) && text[0] == '#';
    for (size_t i = 1; good && i < text.size(); ++i) {
        good = HexDigit(text[i]) >= 0;
        digits = digits << 4 | uint32_t(HexDigit(text[i]));
    }
    if (!good) return references.Complain(json.line, Print("wants a colour like \"#ff8800\", not \"{}\"", text));
    // Six digits get an opaque alpha appended: "#ff8800" gives 0xff8800, then 0xff8800ff, and so
    // the parts 1, 136 / 255, 0 and 1.
    if (text.size() == 7) digits = digits << 8 | 255;
    value = {float(digits >> 24) / 255, float(digits >> 16 & 255) / 255, float(digits >> 8 & 255) / 255,
             float(digits & 255) / 255};
}

std::string_view Convert<std::string_view>::Read(lua_State* L, int index) {
    // The empty view has no data, which is how `Convert<const char*>` gets its null pointer for
    // nil.
    if (lua_isnil(L, index)) return {};
    if (int type = lua_type(L, index); type != LUA_TSTRING) {
        if (type != LUA_TNUMBER && type != boxedInt64Type) WrongKind(L, index, "text");
        // The text takes the number's place on the stack, and lives as long.
        std::string text = Convert<std::string>::Read(L, index);
        // Made absolute before the push, which would shift a relative index by one. Lua copies the
        // bytes, so the local text may end with this block.
        index = Absolute(L, index);
        lua_pushlstring(L, text.data(), text.size());
        lua_replace(L, index);
    }
    size_t size;
    const char* text = lua_tolstring(L, index, &size);
    return {text, size};
}
std::string Convert<std::string>::Read(lua_State* L, int index) {
    switch (lua_type(L, index)) {
        case LUA_TNIL:
        case LUA_TNONE:
            return {};
        case LUA_TNUMBER:
            return Print("{}", lua_tonumber(L, index));  // lua_tolstring would turn the caller's number into a text
        case LUA_TSTRING: {
            size_t size;
            const char* text = lua_tolstring(L, index, &size);
            return {text, size};
        }
        case boxedInt64Type: {
            int64_t id;
            uint64_t wide;
            if (ReadInt64(L, index, id)) return Print("{}", id);
            if (ReadUInt64(L, index, wide)) return Print("{}", wide);
            break;
        }
    }
    WrongKind(L, index, "text");
}

int64_t ReadEnum(lua_State* L, int index, const Type* type) {
    // Names are tried before digits: a text that is no known name may still be a number, as "3"
    // for 3. Numbers go through the int32_t conversion, which cuts fractions and refuses what does
    // not fit 32 bits.
    if (lua_type(L, index) == LUA_TSTRING && type) {
        std::string_view name = lua_tostring(L, index);
        std::vector<std::string> names;
        for (auto& [known, value] : type->values) {
            if (known == name) return value;
            names.push_back(known);
        }
        int64_t number;
        if (Parse(name, number)) return number;
        throw ScriptError(Print("{} has no \"{}\"{}", type->name, name, DidYouMean(name, names)));
    }
    return Convert<int32_t>::Read(L, index);
}

Json EnumToJson(int64_t value, const Type* type, References& references) {
    if (!type || !references.enumNames) return value;
    std::string name = type->ValueName(value);
    // When `ValueName` answers with the bare digits, the value is written as a number and not as a
    // text of digits.
    return name == Print("{}", value) ? Json(value) : Json(name);
}
bool EnumFromJson(const Json& json, int64_t& value, const Type* type, References& references) {
    // Numbers are taken without a look at the known values. When the function returns false,
    // `value` is untouched.
    if (json.IsNumber()) return value = json.Int(), true;
    if (type && json.IsText()) {
        std::vector<std::string> names;
        for (auto& [known, number] : type->values) {
            if (known == json.Text()) return value = number, true;
            names.push_back(known);
        }
        references.Complain(json.line, Print("wants one of {}, not \"{}\"", Join(names, ", "), json.Text()));
        return false;
    }
    references.Complain(json.line, Print("wants a name or a number, not {}", json.KindName()));
    return false;
}

void PushRecord(lua_State* L, const Type& type, const void* record) {
    auto fields = type.AllFields();
    lua_createtable(L, 0, int(fields.size()));
    for (const Field* field : fields) {
        if (!field->scripts || field->isStatic) continue;
        field->Push(L, record);
        lua_setfield(L, -2, field->name.c_str());
    }
}
void ReadRecord(lua_State* L, int index, const Type& type, void* record) {
    if (!lua_istable(L, index)) WrongKind(L, index, type.name.c_str());
    index = Absolute(L, index);
    // Goes by the fields of the type, so keys that the type lacks pass unnoticed, and a nil leaves
    // the field as the caller initialised it.
    for (const Field* field : type.AllFields()) {
        if (!field->scripts || field->isStatic || field->readOnly) continue;
        lua_pushlstring(L, field->name.data(), field->name.size());
        lua_rawget(L, index);
        ReplaceNilByIndexed(L, index, field->name.c_str());
        if (!lua_isnil(L, -1)) field->Read(L, -1, record);
        lua_pop(L, 1);
    }
}

void Convert<Value>::Push(lua_State* L, const Value& value) {
    std::visit(
        [L](const auto& held) {
            using T = std::decay_t<decltype(held)>;
            if constexpr (std::is_same_v<T, std::monostate>)
                lua_pushnil(L);
            else
                engine::Push(L, held);
        },
        value.any);
}
// Lua numbers become double; boxed ids keep their 64 bits. A table is first tested for being a
// class. nil, and kinds without a case such as coroutines, give an empty value.
Value Convert<Value>::Read(lua_State* L, int index) {
    switch (lua_type(L, index)) {
        case LUA_TBOOLEAN:
            return bool(lua_toboolean(L, index));
        case LUA_TNUMBER:
            return lua_tonumber(L, index);
        case LUA_TSTRING:
            return Convert<std::string>::Read(L, index);
        case LUA_TLIGHTUSERDATA:
            return Value::Address(lua_touserdata(L, index));
        case LUA_TFUNCTION:
            return LuaFunction(L, index);
        case LUA_TTABLE:
            if (const Type* type = ReadType(L, index)) return type;
            return LuaTable(L, index);
        case LUA_TUSERDATA: {
            if (HoldsInstance(L, index, TypeFor<Object>()))
                return static_cast<Object*>(ReadInstance(L, index, TypeFor<Object>()));
            if (HoldsInstance(L, index, TypeFor<Counted>()))
                return static_cast<Counted*>(ReadInstance(L, index, TypeFor<Counted>()));
            break;
        }
        case boxedInt64Type: {
            int64_t id;
            uint64_t wide;
            if (ReadInt64(L, index, id)) return id;
            if (ReadUInt64(L, index, wide)) return wide;
            break;
        }
    }
    return {};
}
Json Convert<Value>::ToJson(const Value& value, References& references) {
    return std::visit(
        [&](const auto& held) -> Json {
            using T = std::decay_t<decltype(held)>;
            // Kinds whose `Convert` has no ToJson, tables and functions among them, are written as
            // an empty Json.
            if constexpr (std::is_same_v<T, std::monostate>)
                return {};
            else if constexpr (requires { Convert<T>::ToJson(held, references); })
                return Convert<T>::ToJson(held, references);
            else
                return {};
        },
        value.any);
}
void Convert<Value>::FromJson(const Json& json, Value& value, References& references) {
    if (json.IsNull())
        value = {};
    else if (json.IsBool())
        value = json.Bool();
    else if (json.IsInteger())
        value = json.Int();
    else if (json.IsNumber())
        value = json.Number();
    else if (json.IsText())
        value = json.Text();
    else
        references.Complain(json.line, "wants a plain value");
}

double Value::Number(double fallback) const {
    if (auto* number = std::get_if<double>(&any)) return *number;
    if (auto* number = std::get_if<int64_t>(&any)) return double(*number);
    if (auto* number = std::get_if<uint64_t>(&any)) return double(*number);
    if (auto* text = std::get_if<std::string>(&any)) Parse(*text, fallback);
    return fallback;
}
int64_t Value::Int(int64_t fallback) const {
    if (auto* number = std::get_if<int64_t>(&any)) return *number;
    if (auto* number = std::get_if<uint64_t>(&any)) return int64_t(*number);
    if (auto* text = std::get_if<std::string>(&any))
        if (int64_t whole; Parse(*text, whole)) return whole;
    // Reached by a double, by a text with a fraction such as "2.7", which gives 2, and by kinds
    // without a number. These leave NAN, which fails both comparisons and so gives the fallback.
    double number = Number(NAN);
    return number > -9.3e18 && number < 9.2e18 ? int64_t(number) : fallback;
}
bool Value::Bool(bool fallback) const {
    // No conversion here: a number or a text gives the fallback, even 0 or "true".
    auto* value = std::get_if<bool>(&any);
    return value ? *value : fallback;
}
std::string Value::Text(std::string_view fallback) const {
    if (auto* text = std::get_if<std::string>(&any)) return *text;
    if (auto* number = std::get_if<double>(&any)) return Print("{}", *number);
    if (auto* number = std::get_if<int64_t>(&any)) return Print("{}", *number);
    if (auto* number = std::get_if<uint64_t>(&any)) return Print("{}", *number);
    return std::string(fallback);
}
Instance* Value::AnyInstance() const {
    if (auto* object = std::get_if<Ref<Object>>(&any)) return object->Get();
    if (auto* counted = std::get_if<Ptr<Counted>>(&any)) return counted->Get();
    return nullptr;
}
std::string Value::Show() const {
    if (IsNone()) return "nil";
    if (auto* value = std::get_if<bool>(&any)) return *value ? "true" : "false";
    if (IsTable()) return "table";
    if (IsFunction()) return "function";
    if (auto* type = std::get_if<const Type*>(&any)) return *type ? (*type)->name : "nil";
    // Objects come before `AnyInstance` so that a destroyed one is still named; counted instances
    // remain for that line. Numbers and texts end in `Text`, and "value" stands for the rest.
    if (auto* object = std::get_if<Ref<Object>>(&any))
        return object->Get() ? object->Get()->Describe() : "destroyed object";
    if (Instance* instance = AnyInstance()) return TypeOf(*instance).name;
    return Text("value");
}
}  // namespace engine
