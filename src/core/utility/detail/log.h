/*
 * Passes finished texts to the engine's log at three levels, and keeps a shared list of texts
 * whose indexes serve as ids.
 */
#pragma once
#include "engine/base/log.h"
namespace ZQ::Utility {
struct GameLog {
    // The text is an argument, so braces in it aren't read as a format.
    static void Log(const std::string& text) { engine::Log("{}", text); }
    static void LogWarning(const std::string& text) { engine::Warn("{}", text); }
    static void LogError(const std::string& text) { engine::Error("{}", text); }
};
}  // namespace ZQ::Utility

#include <vector>
namespace Framework {
struct StringPool {
    static const std::string& Get(int id) { return All().at(size_t(id)); }
    static int ToID(const std::string& text) { All().push_back(text); return int(All().size()) - 1; }
    static std::vector<std::string>& All() { static std::vector<std::string> all; return all; }
};
}
