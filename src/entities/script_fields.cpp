#include "entities/script_fields.h"

#include "engine/base/log.h"

namespace ZQ::detail {

void ComplainOfField(const engine::LuaTable& table, std::string_view key, std::string_view wanted, lua_State* L,
                     const engine::Object* owner, const std::string& why) {
    std::string whose = owner ? owner->Describe() + ": " : std::string();
    auto id = table.Get<engine::Value>("id");
    if (key != "id" && !id.IsNone()) whose += "id " + id.Show() + ": ";
    const char* article = std::string_view("aeiou").find(wanted.front()) == std::string_view::npos ? "a" : "an";
    std::string problem = why.empty() ? "not " + engine::Read<engine::Value>(L, -1).Show() : "but " + why;
    engine::Error("{}the field \"{}\" wants {} {}, {}; its default is taken", whose, key, article, wanted, problem);
}

}  // namespace ZQ::detail
