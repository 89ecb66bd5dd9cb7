/*
 * Writes the scripting manual as Markdown: a fixed opening, then the described types grouped by
 * namespace, each with its values, constructors, fields and methods. ScriptManual sorts the types
 * into groups and ClassText writes one of them. Descriptions know only the types of parameters;
 * ParameterNames adds their names when a folder of sources is given, and without one the
 * signatures stay as they are.
 */
#include "engine/script/manual.h"

#include <algorithm>
#include <map>

#include "engine/base/text.h"
#include "engine/script/parameter_names.h"
#include "engine/script/type.h"

namespace engine {
namespace {
// Goes into the manual as it stands and not through Print as a format, where its many braces would
// count as placeholders.
constexpr const char* manualOpening = R"(# Scripting

What scripts can reach, made from the descriptions of the classes. `content/scripts/main.lua` shows the rest by example.

```lua
local facade = ZQ.AppFacade.instance                   -- classes by full name; members of the class with a dot
facade:SendMessageCommand("ON_BAG_OPEN", { tab = 2 })  -- operations with a colon, overloads by their arguments
button.longPressTime = 0.8                             -- fields and properties as fields
button.actionClick = function() bag:Close() end        -- callbacks are functions; nil lets go
item.onLanded:Add(f)  item.onLanded:Remove(f)          -- events
local message = ZQ.Core.Message("HELLO", 7)            -- a class is called to make one
object:GetComponent(engine.Camera)                     -- a class stands for its type
transform.position = { x = 1, y = 0, z = 2 }           -- vectors have x, y, z, w; colours r, g, b, a; lists begin at 1
local p = transform.position  p.y = 0  transform.position = p   -- what is read is a copy, lists too: write it back
if engine.gone(object) then end                        -- destroyed? Using its members is an error that names it
print("to the log")  engine.warn("a warning")  engine.error("an error")
```

Scripts wait in coroutines, and are called each frame:

```lua
local run = engine.start(function(door)                -- begins at once; run:Stop() ends it, run.done tells
    engine.wait(0.5)                                   -- seconds of game time
    engine.wait()                                      -- the next frame; "fixedStep", "frameEnd": those moments
    engine.wait(request)                               -- anything under way: loads, requests, other coroutines
end, door)
engine.onFrame:Add(function(seconds) end)              -- also engine.onLateFrame and engine.onFixedStep
```

`function(text, number) -> boolean` is one of yours: what it is given, and what it answers. An event gives each of its functions
the same. `?` marks what may be left out, `...` any number of values. An id is a number, or beyond 2^53 a value of its own that
compares, sorts and serves as a key like one.
)";

std::string FieldLine(const Field& field, const ParameterNames& names) {
    std::string text =
        Print("- `{}` {}", field.name, names.NamedCallback(field.owner->name, field.name, field.kind->name()));
    if (field.readOnly) text += ", read only";
    if (field.isStatic) text += ", of the class";
    return text + "\n";
}

std::string ClassText(const Type& type, const ParameterNames& names) {
    std::string text = Print("\n### {}\n", type.name);
    if (!type.summary.empty()) text += type.summary + "\n";
    // A base that has no base itself is a root and isn't mentioned.
    if (type.base && type.base->base) text += Print("Has all that {} has.\n", type.base->name);
    // Static fields belong to the class, so a record with no others isn't called a table.
    if (type.isRecord && std::ranges::any_of(type.fields, [](auto& field) { return !field->isStatic; }))
        text += "A plain table.\n";
    // Gathered apart from the heading, so that the blank line before the list comes only when
    // there is a list.
    std::string members;
    for (auto& [name, value] : type.values) members += Print("- `{}` {}\n", name, value);
    // C++ constructors bear the class's short name, so "ZQ.Core.Message" is looked up as
    // "Message". Without a dot, rfind gives npos, which wraps to 0 with the 1 added, and the whole
    // name is used.
    for (auto& method : type.constructors)
        members += Print("- `{}{}`\n", type.name,
                         names.Named(type.name, type.name.substr(type.name.rfind('.') + 1),
                                     method->signature ? method->signature() : "()"));
    // Fields that scripts don't reach are left out.
    for (auto& field : type.fields)
        if (field->scripts) members += FieldLine(*field, names);
    for (auto& method : type.methods)
        members += Print("- `{}{}{}`\n", method->isStatic ? "." : ":", method->name,
                         names.Named(type.name, method->name, method->signature ? method->signature() : "()"));
    return members.empty() ? text : text + "\n" + members;
}
}  // namespace

std::string ScriptManual(const std::string& sources) {
    const ParameterNames names = sources.empty() ? ParameterNames() : ParameterNames(sources);
    // The map sorts the namespaces by name, so the empty one comes first. Within a namespace the
    // types keep the order of AllTypes.
    std::map<std::string, std::vector<const Type*>> spaces;
    for (const Type* type : AllTypes()) {
        auto dot = type->name.rfind('.');
        // "ZQ.Core.Message" goes to "ZQ.Core", and a name without a dot to the empty namespace.
        spaces[dot == std::string::npos ? "" : type->name.substr(0, dot)].push_back(type);
    }
    std::string text = manualOpening;
    for (auto& [space, types] : spaces) {
        text += Print("\n## {}\n", space.empty() ? "Without a namespace" : space);
        for (const Type* type : types) text += ClassText(*type, names);
    }
    return text;
}
}  // namespace engine
