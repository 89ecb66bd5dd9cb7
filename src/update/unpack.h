#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/scene/routine.h"

/// Unpacks a big archive while the launcher goes on drawing.
/// Example:
///     auto unpack = engine::Make<Unpack>(bytes, "lua64.zip", password);
///     unpack->last = {"lua64_files.json"};
///     engine::Routine work = unpack->Run(folder); co_await work;
///     if (!unpack->error.empty()) ...
namespace ZQ::Mgr {

class Unpack final : public engine::Counted {
public:
    Unpack(std::string bytes, std::string name, std::string password = {})
        : bytes(std::move(bytes)), name(std::move(name)), password_(std::move(password)) {}

    /// Names of entries that say "all is there": the last of them in the archive is written after all others.
    std::vector<std::string> last;
    /// Hears of every fiftieth entry and of the last one.
    std::function<void(size_t done, size_t total)> told;
    std::string error;

    engine::Routine Run(std::string folder);

private:
    std::string bytes, name, password_;
};
}  // namespace ZQ::Mgr
