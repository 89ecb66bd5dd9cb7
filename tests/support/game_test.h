#pragma once
#include <string>
#include <vector>

#include "core/app_facade.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "support/temporary_folder.h"

/// A small running game for tests: a world, a fresh facade, and the object "GameManager" with the managers that a test
/// adds. With scripts, main.lua runs as in the client.
/// Example:
///     GameTest game;
///     game.Add("ZQ.Mgr.AreaManager");
///     game.StartScripts("function OnHit(d) return d * 2 end");
///     EXPECT_EQ(game.Lua().CallFunction<int>("OnHit", 21), 42);
class GameTest {
public:
    GameTest();
    ~GameTest();

    engine::Component* Add(const std::string& managerType);
    /// The script host with this text as main.lua. Functions there are global; `main` is added when it is missing.
    void StartScripts(const std::string& text = {});
    ZQ::Mgr::LuaManager& Lua();
    ZQ::AppFacade& Facade() { return *ZQ::AppFacade::instance(); }
    void Frames(int count, double seconds = 0.05);

    /// Text of the log lines from a level on, and a new beginning.
    std::vector<std::string> Logged(engine::LogLevel from = engine::LogLevel::Warning);

    TemporaryFolder folder;  // the client's data folder
    engine::World world;

private:
    engine::Folders folders_;
    std::vector<engine::LogLine> lines_;
    int listener_;
};
