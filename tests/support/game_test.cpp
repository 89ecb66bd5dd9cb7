/*
 * Sets up a small game on process-wide state and puts that state back afterwards. The constructor
 * keeps the old folders, points the data folder at a temporary one and starts a fresh facade; log
 * lines then gather under a lock until Logged takes them.
 */
#include "support/game_test.h"

#include <mutex>

#include "engine/http/http.h"
#include "engine/script/describe.h"

using ZQ::Mgr::LuaManager;

static std::mutex linesLock;  // the connection's thread writes into the log, too

GameTest::GameTest() : folders_(engine::TheFolders()) {
    engine::MarkMainThread();
    engine::TheFolders().data = folder.path;
    ZQ::Core::Facade::SetInstance(nullptr);
    ZQ::AppFacade::instance();
    world.NewObject("GameManager")->KeepAcrossScenes();
    listener_ = engine::AddLogListener([this](const engine::LogLine& line) {
        std::lock_guard lock(linesLock);
        lines_.push_back(line);
    });
    world.At(engine::Stage::Arrivals, [] { engine::Http::Collect(); });
}

GameTest::~GameTest() {
    world.Shutdown();
    // The listener holds `this`, so it must go before the members do; removed after the shutdown,
    // it still catches lines logged there.
    engine::RemoveLogListener(listener_);
    ZQ::Core::Facade::SetInstance(nullptr);
    ZQ::Mgr::LuaResManager::initialized = false;
    engine::TheFolders() = folders_;
}

engine::Component* GameTest::Add(const std::string& managerType) {
    const engine::Type* type = engine::FindType(managerType);
    if (!type) throw std::runtime_error("there is no class " + managerType);
    Facade().AddManager(type);
    return dynamic_cast<engine::Component*>(Facade().GetManager(ZQ::Core::Facade::SimpleName(*type)));
}

void GameTest::StartScripts(const std::string& text) {
    // Written before the managers are added, so that the file is there when they start.
    engine::WriteFile(ZQ::Const::LuaConst::scriptFolder() + "main.lua", text + "\nmain = main or function() end\n",
                      false);
    Add("ZQ.Mgr.LuaResManager");
    Add("ZQ.Mgr.LuaManager");
    Facade().GetManager<ZQ::Mgr::LuaResManager>()->SignLuaScriptAsInited({});
}

LuaManager& GameTest::Lua() {
    return *ZQ::AppFacade::luaManager();
}

void GameTest::Frames(int count, double seconds) {
    for (int i = 0; i < count; ++i) world.Frame(seconds);
}

std::vector<std::string> GameTest::Logged(engine::LogLevel from) {
    std::lock_guard lock(linesLock);
    std::vector<std::string> texts;
    // The exchange empties the whole list, so lines below `from` are dropped as well: asking for
    // errors also discards the warnings so far.
    for (auto& line : std::exchange(lines_, {}))
        if (line.level >= from) texts.push_back(line.text);
    return texts;
}
