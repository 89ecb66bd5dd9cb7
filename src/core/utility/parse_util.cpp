/*
 * Writes values as JSON and XML texts, reads XML back, and gives scripts these conversions
 * together with the stored preferences. XML goes through Json: an object, or a record held as a
 * Lua table, becomes Json, and WriteXml walks that by the name of its kind. Reading runs
 * ReadElement first and then fills a new object or record from its Json. Both directions share
 * ElementName, ShortName and PartsOf, so a change to these names decides which stored texts can
 * still be read. Objects in the preferences are kept as such XML texts.
 */
#include "core/utility/parse_util.h"

#include <cmath>
#include <map>
#include <pugixml.hpp>
#include <sstream>

#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "engine/base/text.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

namespace {
// Writes from where `out` ends, so the caller has already put the indent and key there; members
// stand one level deeper than `depth`. Empty lists and objects stay on one line.
void WritePretty(std::string& out, const engine::Json& json, int depth) {
    if (json.empty() || !(json.IsArray() || json.IsObject())) {
        out += json.Compact();
        return;
    }
    const bool list = json.IsArray();
    const std::string inside(size_t(depth + 1) * 4, ' ');
    out += list ? "[" : "{";
    for (size_t i = 0; i < json.size(); ++i) {
        out += i ? ",\n" : "\n";
        out += inside;
        if (!list) out += engine::Json(json.Members()[i].first).Compact() + ": ";
        WritePretty(out, list ? json.Items()[i] : json.Members()[i].second, depth + 1);
    }
    out += "\n" + std::string(size_t(depth) * 4, ' ') + (list ? "]" : "}");
}

/// What the kinds of values are called inside a list; classes go by their short names.
const char* ElementName(std::string_view kind) {
    static const std::map<std::string_view, const char*> names{
        {"boolean", "boolean"}, {"integer", "int"}, {"id", "long"}, {"number", "double"}, {"text", "string"}};
    auto found = names.find(kind);
    return found == names.end() ? nullptr : found->second;
}
// Names an XML element: list of list of integer gives ArrayOfArrayOfint. For a name without a dot,
// rfind gives npos, and adding 1 wraps to 0, so the name is kept whole.
std::string ShortName(std::string_view kind) {
    if (auto plain = ElementName(kind)) return plain;
    if (kind.starts_with("list of ")) return "ArrayOf" + ShortName(kind.substr(8));
    return std::string(kind.substr(kind.rfind('.') + 1));
}
// Null for other kinds, which callers use as the test. The order of the parts is also that of the
// numbers in the Json list, for WriteXml and ReadElement alike.
const std::vector<const char*>* PartsOf(std::string_view kind) {
    static const std::map<std::string_view, std::vector<const char*>> parts{
        {"vector2", {"x", "y"}},           {"vector3", {"x", "y", "z"}},
        {"vector4", {"x", "y", "z", "w"}}, {"rotation", {"x", "y", "z", "w"}},
        {"colour", {"r", "g", "b", "a"}},  {"rectangle", {"x", "y", "width", "height"}}};
    auto found = parts.find(kind);
    return found == parts.end() ? nullptr : &found->second;
}
/// The class or record of this name. Engine objects are shared, so they are never written into a text.
const engine::Type* Writable(std::string_view kind) {
    const engine::Type* type = engine::FindType(kind);
    if (!type || type->IsA(engine::TypeFor<engine::Object>()))
        throw XmlError(Format("There was an error reflecting type '{0}'.", kind));
    return type;
}

// Fills `at`, which the caller has made and named, and calls itself for the parts. The kind steers
// the walk, so the Json must have the shape that goes with it.
void WriteXml(pugi::xml_node at, const engine::Json& json, std::string_view kind) {
    if (ElementName(kind)) {
        const std::string text = json.IsText()   ? json.Text()
                                 : json.IsBool() ? (json.Bool() ? "true" : "false")
                                                 : json.Compact();
        if (json.IsNumber() && !std::isfinite(json.Number()))
            at.text().set(std::isnan(json.Number()) ? "NaN" : json.Number() < 0 ? "-INF" : "INF");
        else
            at.append_child(pugi::node_pcdata).set_value(text.c_str());
    } else if (kind.starts_with("list of ")) {
        const std::string_view item = kind.substr(8);
        for (const engine::Json& entry : json) WriteXml(at.append_child(ShortName(item).c_str()), entry, item);
    } else if (auto* parts = PartsOf(kind)) {
        for (size_t i = 0; i < parts->size(); ++i) WriteXml(at.append_child((*parts)[i]), json[i], "number");
    } else if (const engine::Type* type = Writable(kind); type->isEnum) {
        // Enums go out as numbers, which is why RecordToXml and ObjectToXml turn enumNames off for
        // the Json they pass on.
        at.text().set((long long)json.Int());
    } else {
        for (const engine::Field* field : type->AllFields()) {
            if (!field->saved) continue;
            std::string_view inside = field->kind->name();
            while (inside.starts_with("list of ")) inside.remove_prefix(8);
            if (!ElementName(inside) && !PartsOf(inside)) Writable(inside);  // the type decides, not what it holds now
            // A null field gets no element, and ReadElement then leaves it out of its Json.
            if (!json[field->name].IsNull())
                WriteXml(at.append_child(field->name.c_str()), json[field->name], field->kind->name());
        }
    }
}

engine::Json ReadElement(pugi::xml_node at, std::string_view kind) {
    auto wrong = [&]() {
        return XmlError(Format("There is an error in XML document: <{0}> holds no {1}.", at.name(), kind));
    };
    if (ElementName(kind)) {
        // Comments and sections may split a text.
        std::string text;
        for (pugi::xml_node piece : at.children()) {
            if (piece.type() == pugi::node_pcdata || piece.type() == pugi::node_cdata)
                text += piece.value();
            else if (piece.type() == pugi::node_element)
                throw wrong();
        }
        // White space in a text is part of the value; the other scalars are trimmed first.
        if (kind == "text") return text;
        text = engine::Trim(text);
        if (kind == "boolean") {
            if (text != "true" && text != "false" && text != "1" && text != "0") throw wrong();
            return text == "true" || text == "1";
        }
        if (text == "INF" || text == "-INF") return text == "INF" ? INFINITY : -INFINITY;
        if (text == "NaN") return NAN;
        // Whole numbers are tried first for all kinds left, so 3 in a number becomes an int64_t. A
        // fraction is accepted only for the kind number, at the end.
        if (int64_t whole; engine::Parse(text, whole)) return whole;
        // An id above the int64_t range, such as 18446744073709551615, comes here. The digits are
        // checked because stoull would also take a minus or stop quietly at a letter; out_of_range
        // means that the id needs more than 64 bits.
        if (kind == "id" && !text.empty() && text.find_first_not_of("0123456789") == std::string::npos) {
            try {
                return uint64_t(std::stoull(text));
            } catch (const std::out_of_range&) {
                throw wrong();
            }
        }
        double number;
        if (kind != "number" || !engine::Parse(text, number)) throw wrong();
        return number;
    }
    if (kind.starts_with("list of ")) {
        engine::Json::Array items;
        // The names of the entries aren't checked. The test for elements skips white space between
        // them, which ReadXml tells pugixml to keep.
        for (pugi::xml_node item : at.children())
            if (item.type() == pugi::node_element) items.push_back(ReadElement(item, kind.substr(8)));
        return items;
    }
    if (auto* parts = PartsOf(kind)) {
        engine::Json::Array numbers;
        for (const char* part : *parts) {
            if (!at.child(part)) throw wrong();
            numbers.push_back(ReadElement(at.child(part), "number"));
        }
        return numbers;
    }
    const engine::Type* type = Writable(kind);
    if (type->isEnum) return ReadElement(at, "integer");
    engine::Json json = engine::Json::Object();
    // Goes by the fields of the type, not by the elements: unknown elements are passed over,
    // missing ones stay out of the Json, and fields that aren't saved are not read.
    for (const engine::Field* field : type->AllFields())
        if (pugi::xml_node member = at.child(field->name.c_str()); member && field->saved)
            json.Set(field->name, ReadElement(member, field->kind->name()));
    return json;
}
}  // namespace

std::string ParseUtil::JsonText(const engine::Json& json, bool isPrettyPrint) {
    if (!isPrettyPrint) return json.Compact();
    std::string out;
    WritePretty(out, json, 0);
    return out;
}

std::string ParseUtil::XmlText(const engine::Json& json, std::string_view kind) {
    pugi::xml_document document;
    pugi::xml_node head = document.append_child(pugi::node_declaration);
    head.append_attribute("version") = "1.0";
    head.append_attribute("encoding") = "utf-8";
    WriteXml(document.append_child(ShortName(kind).c_str()), json, kind);
    std::ostringstream out;
    // The raw format adds no indents or line breaks, which reading would otherwise meet as extra
    // white space.
    document.save(out, "", pugi::format_raw, pugi::encoding_utf8);
    return out.str();
}

engine::Json ParseUtil::ReadXml(std::string_view data, std::string_view kind) {
    pugi::xml_document document;
    // Without parse_eol a carriage return in a text survives, and with parse_ws_pcdata a text of
    // nothing but spaces isn't dropped. The size is passed along, so `data` needs no zero at its
    // end.
    auto result =
        document.load_buffer(data.data(), data.size(), (pugi::parse_default & ~pugi::parse_eol) | pugi::parse_ws_pcdata,
                             pugi::encoding_utf8);
    if (!result)
        throw XmlError(Format("There is an error in XML document at byte {0}: {1}.", int64_t(result.offset),
                              result.description()));
    pugi::xml_node root = document.document_element();
    if (root.name() != ShortName(kind))
        throw XmlError(Format("There is an error in XML document: <{0}> was not expected.", root.name()));
    return ReadElement(root, kind);
}

// --- scripts -----------------------------------------------------------------------------------------------------

static engine::Json TableToJson(const engine::LuaTable& table, std::vector<const void*>& open) {
    // `open` holds the tables from the outermost down to the parent of this one. A table inside
    // itself, or one nested too deep, gives a default Json instead of endless recursion.
    if (std::find(open.begin(), open.end(), table.Identity()) != open.end() || open.size() > 100) return {};
    open.push_back(table.Identity());
    engine::References references;
    references.enumNames = false;
    std::vector<std::pair<engine::Value, engine::Json>> entries;
    table.ForEach([&](lua_State* L, int key, int value) {
        engine::Value held = engine::Read<engine::Value>(L, value);
        entries.emplace_back(engine::Read<engine::Value>(L, key),
                             held.IsTable() ? TableToJson(held.Table(), open)
                                            : engine::Convert<engine::Value>::ToJson(held, references));
    });
    // Taken off again, so a table that is met twice side by side is converted both times.
    open.pop_back();
    // A table with 10 and 20 at keys 1 and 2 has two entries and length 2, so it is a list. With a
    // further key x it has three entries and becomes an object, as does an empty table.
    const bool list = !entries.empty() && entries.size() == table.Length();
    // Lua walks a table in no fixed order, so the entries of a list are sorted by their keys.
    if (list)
        std::sort(entries.begin(), entries.end(), [](auto& a, auto& b) { return a.first.Number() < b.first.Number(); });
    engine::Json json = list ? engine::Json(engine::Json::Array()) : engine::Json::Object();
    for (auto& [key, value] : entries) {
        if (list)
            json.Add(std::move(value));
        else
            json.Set(key.Text(), std::move(value));
    }
    return json;
}
engine::Json ParseUtil::TableToJson(const engine::LuaTable& table) {
    std::vector<const void*> open;
    return Utility::TableToJson(table, open);
}
static std::string ValueToJson(const engine::Value& value, std::optional<bool> pretty) {
    if (value.IsTable()) return ParseUtil::JsonText(ParseUtil::TableToJson(value.Table()), pretty.value_or(false));
    return ParseUtil::ToJson(value, pretty.value_or(false));
}

static XmlError NoXmlFor(const engine::Type* type) {
    return XmlError(Format("There was an error reflecting type '{0}'.", type ? type->name : "nil"));
}
/// Scripts hold records as plain tables, which don't know their class.
static std::string RecordToXml(const engine::LuaTable& table, const engine::Type* type) {
    if (!type || !type->record) throw NoXmlFor(type);
    engine::AnyValue record(*type->record);
    lua_State* L = engine::detail::runningState;
    // The record is read from the stack: the table is pushed, read at the top and popped, which
    // leaves the stack as it was.
    table.Push(L);
    type->record->read(L, -1, record.Get());
    lua_pop(L, 1);
    engine::References references;
    references.enumNames = false;
    return ParseUtil::XmlText(type->record->toJson(record.Get(), references), type->name);
}
// Without a type the object's own is used. A base class may be named instead; it then decides
// which fields are asked for, and the root element carries its name.
static std::string ObjectToXml(const engine::Value& object, const engine::Type* type) {
    if (object.IsTable()) return RecordToXml(object.Table(), type);
    auto* instance = object.As<engine::Counted>();
    if (!instance) throw engine::ScriptError("wants an object or a table, not " + object.Show());
    if (!type) type = &engine::TypeOf(*instance);
    if (!engine::TypeOf(*instance).IsA(*type))
        throw XmlError(Format("{0} is no {1}", engine::TypeOf(*instance).name, type->name));
    engine::References references;
    references.enumNames = false;
    return ParseUtil::XmlText(engine::FieldsToJson(*type, static_cast<engine::Instance*>(instance), references),
                              type->name);
}
// Takes a class that is Counted and can be made, or a record; other types are turned down before
// the text is parsed.
static engine::Value ObjectFromXml(std::string_view data, const engine::Type* type) {
    const bool counted = type && type->make && type->IsA(engine::TypeFor<engine::Counted>());
    if (!counted && (!type || !type->record)) throw NoXmlFor(type);
    const engine::Json json = ParseUtil::ReadXml(data, type->name);
    engine::References references;
    if (counted) {
        // Held by a Ptr from the start, so the object is released if filling it throws.
        engine::Ptr<engine::Counted> made = static_cast<engine::Counted*>(type->make());
        engine::FieldsFromJson(*type, json, static_cast<engine::Instance*>(made.Get()), references);
        return made;
    }
    engine::AnyValue record(*type->record);
    type->record->fromJson(json, record.Get(), references);
    lua_State* L = engine::detail::runningState;
    type->record->push(L, record.Get());
    // The LuaTable is made while the value is still on top of the stack; only then may it be
    // popped.
    engine::LuaTable table(L, -1);
    lua_pop(L, 1);
    return table;
}
DESCRIBE(ParseUtil) {
    type.Summary("Objects and records as JSON and XML texts.");
    type.Static<&ValueToJson>("ToJson");
    type.Static<&ObjectToXml>("ToXML");
    type.Static<&ObjectFromXml>("LoadFromXML");
}

static int32_t IntPreference(std::string_view key, std::optional<int32_t> fallback) {
    return PrefsUtil::GetInt(key, fallback.value_or(0));
}
static bool BoolPreference(std::string_view key, std::optional<bool> fallback) {
    return PrefsUtil::GetBool(key, fallback.value_or(false));
}
static float FloatPreference(std::string_view key, std::optional<float> fallback) {
    return PrefsUtil::GetFloat(key, fallback.value_or(0));
}
// Asks Has first, so a stored empty text can be told from a missing key, which gives the fallback,
// or no value when there is none.
static std::optional<std::string> TextPreference(std::string_view key, std::optional<std::string> fallback) {
    return engine::ThePreferences().Has(key) ? PrefsUtil::GetString(key, fallback.value_or("")) : fallback;
}
// The XML is made before SetString runs, so an object that can't be written leaves the old setting
// in place.
static void SetObjectPreference(std::string_view key, const engine::Value& object, const engine::Type* type) {
    PrefsUtil::SetString(key, ObjectToXml(object, type));
}
// Only an empty text gives the fallback; a text that can't be read as this type throws.
static engine::Value ObjectPreference(std::string_view key, const engine::Type* type, engine::Value fallback) {
    const std::string text = PrefsUtil::GetString(key);
    return text.empty() ? fallback : ObjectFromXml(text, type);
}
DESCRIBE(PrefsUtil) {
    type.Summary("Small settings that outlive the program.");
    type.Statics<&PrefsUtil::SetInt, &PrefsUtil::SetBool, &PrefsUtil::SetFloat, &PrefsUtil::SetString>();
    type.Static<&SetObjectPreference>("SetObject");
    type.Static<&IntPreference>("GetInt");
    type.Static<&BoolPreference>("GetBool");
    type.Static<&FloatPreference>("GetFloat");
    type.Static<&TextPreference>("GetString");
    type.Static<&ObjectPreference>("GetObject");
}

}  // namespace ZQ::Utility
