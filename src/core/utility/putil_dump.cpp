/*
 * Writes Lua tables as text, and copies like-named described members from one object to another.
 * DumpLuaTable starts with fresh bounds and hands over to DumpTable, which first reads all entries
 * of a table, then sorts them, since Lua promises no order, and calls itself for nested tables
 * with the same bounds. CopyMembers is the untyped half of Mapper: it gets descriptions and
 * addresses, and moves each value through a temporary one.
 */
#include "core/utility/putil_dump.h"

#include <algorithm>
#include <memory>

#include "core/utility/putil.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

/// As people sort: marks, digits, letters without regard to case; of equal words the small letters first.
static bool PeopleSortBefore(const std::string& a, const std::string& b) {
    // The offsets keep the groups apart: marks stay below 0x80, digits start at 0x130, letters at
    // 0x261, bytes of longer UTF-8 characters at 0x380. Digits count one by one, so "a10" comes
    // before "a2".
    auto rank = [](unsigned char c) {
        bool letter = (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
        return c >= 0x80 ? 0x300 + c : letter ? 0x200 + (c | 0x20) : c >= '0' && c <= '9' ? 0x100 + c : int(c);
    };
    for (size_t i = 0; i < a.size() && i < b.size(); ++i)
        if (int x = rank(uint8_t(a[i])), y = rank(uint8_t(b[i])); x != y) return x < y;
    if (a.size() != b.size()) return a.size() < b.size();
    return a > b;  // small letters have the higher codes
}

/// What keeps a dump finite: tables that contain themselves, and such as refer to each other in ever new ways.
struct DumpBounds {
    // The tables being written right now, from the outermost to the current one. A table that
    // merely occurs twice side by side is therefore written twice.
    std::vector<const void*> open;
    size_t entries = 0;
    bool Stops(const engine::LuaTable& table) const {
        return open.size() >= 100 || entries >= PUtilDump::mostDumpedEntries ||
               std::find(open.begin(), open.end(), table.Identity()) != open.end();
    }
};

static std::string DumpTable(const engine::LuaTable& table, int32_t indent, int32_t maxIndent, bool isH5Map,
                             const std::string& tableKey, DumpBounds& bounds) {
    if (!table || bounds.Stops(table)) return "{}";
    bounds.open.push_back(table.Identity());
    struct Entry {
        engine::Value key, value;
        std::string text;
    };
    std::vector<Entry> entries;
    table.ForEach([&](lua_State* L, int key, int value) {
        entries.push_back({engine::Read<engine::Value>(L, key), engine::Read<engine::Value>(L, value), {}});
        entries.back().text = FormatArgument(entries.back().key).Text();
    });
    // Counted before anything nested is written, so that the tables below see the sum. The limit
    // is checked only on entering a table: one that has been entered is written with all its
    // entries, however many.
    bounds.entries += entries.size();
    // As many entries as the length says leaves no room for other keys; an empty table counts as a
    // list, too.
    const bool list = entries.size() == table.Length();
    std::sort(entries.begin(), entries.end(), [&](const Entry& a, const Entry& b) {
        return list ? a.key.Int() < b.key.Int() : PeopleSortBefore(a.text, b.text);
    });

    std::string out = list && isH5Map ? "[" : "{";
    auto newLine = [&](int32_t depth) {
        // The level of this table decides, not the depth of the spaces. From 0 with a maximum of
        // 1, {a = true, b = {"x"}} gets lines for a and b, while the inner table stays on one line
        // as {"x" }.
        if (indent < maxIndent) out += "\n" + std::string(size_t(std::max(depth, 0)) * 4, ' ');
    };
    for (size_t i = 0; i < entries.size(); ++i) {
        const Entry& entry = entries[i];
        const engine::Value& value = entry.value;
        newLine(indent + 1);
        // Kinds that no branch below writes, such as functions, must not leave a key without a
        // value.
        const bool plain =
            value.IsTable() || value.IsText() || value.IsNumber() || std::holds_alternative<bool>(value.any);
        if (plain && !list)
            out += Format(isH5Map ? "\"{0}\" : " : entry.key.IsText() ? "[\"{0}\"] = " : "[{0}] = ", entry.text);
        if (value.IsTable()) {
            out += DumpTable(value.Table(), indent + 1, maxIndent, isH5Map, list ? "" : entry.text, bounds);
        } else if (value.IsText()) {
            out += "\"" + value.Text() + "\"";
        } else if (auto* yes = std::get_if<bool>(&value.any)) {
            out += *yes ? "true" : "false";
        } else if (auto* number = std::get_if<double>(&value.any)) {
            // The maps of the browser game look the other way along x.
            const bool mirrored =
                isH5Map && i == 0 && (tableKey == "position" || tableKey == "center" || tableKey == "points");
            // Under the key "position", x = 3.5 and y = 1.5 give -3.5 and 1.5: i counts after
            // sorting, so the first name or the first list entry is the one that changes its sign.
            out += FormatArgument(engine::Value(mirrored ? -*number : *number)).Text();
        } else if (value.IsNumber()) {
            out += value.Text();
        }
        out += i + 1 < entries.size() ? ", " : " ";
    }
    newLine(indent);
    bounds.open.pop_back();
    return out + (list && isH5Map ? "]" : "}");
}

std::string PUtilDump::DumpLuaTable(const engine::LuaTable& luaTable, int32_t indent, int32_t maxIndent, bool isH5Map,
                                    const std::string& tableKey) {
    DumpBounds bounds;
    return DumpTable(luaTable, indent, maxIndent, isH5Map, tableKey, bounds);
}

void PUtilDump::CopyMembers(const engine::Type& from, const void* source, const engine::Type& to, void* target) {
    for (const engine::Field* written : to.AllFields()) {
        // Members that only one side has are skipped, even read-only ones of the target.
        const engine::Field* read = from.FindField(written->name);
        if (!read) continue;
        const engine::ValueKind& kind = *written->kind;
        if (written->readOnly) throw engine::ScriptError(Format("{0}.{1} can only be read", to.name, written->name));
        // Must hold before the copy below, which treats both places as the same kind.
        if (std::string_view(read->kind->name()) != kind.name() || read->kind->size != kind.size)
            throw engine::ScriptError(Format("{0}.{1} holds a {2}, {3}.{1} a {4}", from.name, read->name,
                                             read->kind->name(), to.name, kind.name()));
        // Either side may be a plain place in memory or a getter and setter pair; going through a
        // temporary value covers all four combinations. A null Address means the pair.
        engine::AnyValue value(kind);
        if (const void* at = read->Address(const_cast<void*>(source)))
            kind.copy(value.Get(), at, engine::CopyMap());
        else
            read->get(source, value.Get());
        if (void* at = written->Address(target))
            kind.copy(at, value.Get(), engine::CopyMap());
        else
            written->set(target, value.Get());
    }
}

DESCRIBE(PUtil) {
    type.Statics<&PUtil::DumpLuaTable>();
}

}  // namespace ZQ::Utility
