#pragma once
#include <fstream>
#include <string>
#include <vector>

#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"

/// Drives the real client from a Lua file, for tests and for looking at things; docs/play.md lists the calls.
/// The file runs as a coroutine in an interpreter of its own. Between its steps the client's frames run as always, with
/// a stepped clock; while something reads, requests or keeps a connection open, a frame takes its length in real time.
class Play {
public:
    Play(engine::World& world, std::string file);
    ~Play();
    /// Runs the file to its end or its first failure; the program's exit code.
    int Run();

private:
    void Prepare();
    void Frame();

    engine::World& world_;
    std::string file_;
    engine::Interpreter lua_;
    double step_ = 1.0 / 30, played_ = 0;
    std::ofstream clock_;  // tells the game server what time it is
    int listener_ = 0;
    std::vector<engine::LogLine> lines_;
};
