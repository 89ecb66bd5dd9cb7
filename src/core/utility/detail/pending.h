#pragma once
/// Stands in for the client log, the message facade and the pool of paths until they are part of the client.
#include <string>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/object.h"

namespace ZQ::Utility {
struct GameLog {
    static void Log(const std::string& text) { engine::Log("{}", text); }
    static void LogWarning(const std::string& text) { engine::Warn("{}", text); }
    static void LogError(const std::string& text) { engine::Error("{}", text); }
};
}  // namespace ZQ::Utility
namespace ZQ::Core {
struct Facade {
    static Facade* instance() { return nullptr; }
    engine::Instance* GetManager(const char*) { return nullptr; }
};
}  // namespace ZQ::Core
namespace Framework {
struct StringPool {
    static const std::string& Get(int id) { return All().at(size_t(id)); }
    static int ToID(const std::string& text) { All().push_back(text); return int(All().size()) - 1; }
    static std::vector<std::string>& All() { static std::vector<std::string> all; return all; }
};
}  // namespace Framework
