#pragma once
#include <algorithm>
#include <cmath>

#include "core/game_const.h"
#include "entities/entity_main_player.h"
#include "entities/script_fields.h"

/// What the camera's source files share.
namespace ZQ::FwGame {

/// The slowest that the camera may make the game, so that it always ends again.
constexpr float slowestTime = 0.001f;

inline Entites::EntityMainPlayer* Player() {
    return Entites::EntityMainPlayer::p.Get();
}

/// Between both; settings of the scripts may have them the wrong way round, then the lower one counts.
inline float Limit(float value, float low, float high) {
    return std::max(low, std::min(value, high));
}
inline bool IsFinite(float value) {
    return std::isfinite(value);
}
inline bool IsFinite(engine::vec3 value) {
    return std::isfinite(value.x + value.y + value.z);
}

/// As `ReadField`; what is no number (0/0) counts as missing, too: one of them would stay in the camera for good.
inline float ReadNumber(const engine::LuaTable& table, std::string_view key, float fallback,
                        const engine::Object* owner) {
    float value = ReadField(table, key, fallback, owner);
    return IsFinite(value) ? value : fallback;
}
inline engine::vec3 ReadVector(const engine::LuaTable& table, std::string_view key, engine::vec3 fallback,
                               const engine::Object* owner) {
    engine::vec3 value = ReadField(table, key, fallback, owner);
    return IsFinite(value) ? value : fallback;
}
}  // namespace ZQ::FwGame
