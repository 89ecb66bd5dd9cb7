/*
 * Keeps Lua bodies under method names and compiles each when it is first asked for; later calls to
 * Find get the stored function. Exists checks a name against the engine's type descriptions.
 */
#include "core/utility/spare_methods.h"

#include "core/app_facade.h"
#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace ZQ::Utility {

SpareMethods& SpareMethods::Current() {
    return engine::World::Current().Get<SpareMethods>();
}

bool SpareMethods::Exists(const std::string& method) {
    // Splits at the last dot, as type names may hold dots: "A.B.SpareFuncX" gives "A.B" and
    // "SpareFuncX".
    const size_t dot = method.rfind('.');
    if (dot == std::string::npos || !method.substr(dot + 1).starts_with("SpareFunc")) return false;
    const engine::Type* owner = engine::FindType(method.substr(0, dot));
    return owner && !owner->FindMethods(method.substr(dot + 1)).empty();
}

engine::LuaFunction SpareMethods::Find(std::string_view method) {
    auto found = bodies_.find(method);
    Mgr::LuaManager* scripts = found == bodies_.end() ? nullptr : AppFacade::luaManager();
    if (!scripts || !scripts->lua()) return {};
    Body& body = found->second;
    if (!body.function) {
        try {
            // Without the line break, a body ending in a line comment would swallow the closing
            // "end".
            const auto made = scripts->lua()->DoString("return function(...) " + body.text + "\nend", method);
            if (!made.empty()) body.function = made[0].Function();
        } catch (const engine::ScriptError& error) {
            engine::LogException(error, method);
            // Dropped, so a broken body isn't compiled and logged again at the next call.
            bodies_.erase(found);
            return {};
        }
    }
    return body.function;
}
}  // namespace ZQ::Utility

GROWS(ZQ::Utility::SpareMethods::bodies_);
