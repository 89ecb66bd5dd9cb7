/*
 * Words the one error ReadField gives when a field is there but can't be meant: whose it is, the
 * table's id, the type wanted and the reason.
 */
#include "entities/script_fields.h"

#include "engine/base/log.h"
#include "engine/scene/world.h"

namespace ZQ::detail {

void ComplainOfField(const engine::LuaTable& table, std::string_view key, std::string_view wanted, lua_State* L,
                     const engine::Object* owner, const std::string& why) {
    std::string whose = owner ? owner->Describe() + ": " : std::string();
    auto id = table.Get<engine::Value>("id");
    // While an entity is made, several steps may read the same field: one word is enough.
    static std::pair<int64_t, std::string> told;
    std::pair now(engine::World::Current().clock.frame, engine::Print("{}.{}", id.Show(), key));
    // Only the last pair is kept, so the same field complains again in a later frame. A table
    // without an id is told each time, as nothing tells it from another.
    if (!id.IsNone() && std::exchange(told, now) == now) return;
    if (key != "id" && !id.IsNone()) whose += "id " + id.Show() + ": ";
    const char* article = std::string_view("aeiou").find(wanted.front()) == std::string_view::npos ? "a" : "an";
    std::string problem = why.empty() ? "not " + engine::Read<engine::Value>(L, -1).Show() : "but " + why;
    engine::Error("{}the field \"{}\" wants {} {}, {}; its default is taken", whose, key, article, wanted, problem);
}

}  // namespace ZQ::detail
