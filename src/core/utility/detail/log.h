#pragma once
#include "engine/base/log.h"
namespace ZQ::Utility {
struct GameLog {
    static void Log(const std::string& text) { engine::Log("{}", text); }
    static void LogWarning(const std::string& text) { engine::Warn("{}", text); }
    static void LogError(const std::string& text) { engine::Error("{}", text); }
};
}  // namespace ZQ::Utility
