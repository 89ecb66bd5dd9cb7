#include "entities/script_fields.h"

#include "engine/base/log.h"

namespace ZQ::detail {

void ComplainOfField(std::string_view key, const char* wanted, lua_State* L, const engine::Object* owner) {
    engine::Error("{}the field \"{}\" wants a {}, not {}; its default is taken",
                  owner ? owner->Describe() + ": " : std::string(), key, wanted,
                  engine::Read<engine::Value>(L, -1).Show());
}

}  // namespace ZQ::detail
