#pragma once
#include <set>
#include <string>
#include <vector>

#include "engine/base/log.h"

/// For who develops a game: what went wrong in a run, each mistake once, told again at the end, where dozens of other lines
/// don't hide it. Example: Mistakes mistakes; ...; mistakes.Tell();
class Mistakes {
public:
    Mistakes();
    ~Mistakes() { engine::RemoveLogListener(listener_); }
    Mistakes(const Mistakes&) = delete;
    /// Those that the build of the game has told, a line each; without the file none.
    void Read(const std::string& file);
    void Tell() const;

private:
    void Hear(const engine::LogLine& line);
    static constexpr size_t most = 50;
    std::vector<std::string> list_;
    std::set<std::string> known_;
    bool more_ = false;
    int listener_ = 0;
};
