#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "core/ui_page.h"
#include "engine/script/interpreter.h"
#include "engine/script/loop_watch.h"

/// The host of the game's scripts.
/// Created: the interpreter exists with all described classes, `pb`, waits and frame events, and runs nothing.
/// Running: from `InitStart`, which runs main.lua and its `main`, until `Close`.
/// Threads: main thread.
/// Errors: CallFunction logs a script's error and gives the empty value; DoFile, DoString and InitStart throw it.
/// Example:
///     int level = AppFacade::luaManager()->CallFunction<int>("zq.hero.getLevel", id);
namespace engine {
class ScriptLooper;
struct FrameEvents;
}  // namespace engine

namespace ZQ::Mgr {

class LuaManager : public Core::UIPage {
public:
    /// For who develops a game: a loop that never ends is stopped with an error (engine::LoopWatch). All loops take up to
    /// twice as long for it, so players' clients do without. Set before the host is made.
    static inline bool stopsEndlessLoops = false;

    /// None after `Close`.
    engine::Interpreter* lua() const { return lua_.get(); }

    /// Sets the search paths and runs "main.lua" and its `main`. After an error it may be called again.
    void InitStart();
    /// A folder below the scripts' one.
    void AddSearchPath(const std::string& path);
    std::vector<engine::Value> DoFile(const std::string& filename);
    std::vector<engine::Value> DoString(const std::string& chunk);

    /// None before the scripts run. A missing one is logged, too.
    engine::LuaFunction GetFunction(std::string_view funcName);
    /// The same without a word, for functions that the scripts may leave out.
    engine::LuaFunction FindFunction(std::string_view funcName);
    std::vector<engine::Value> CallFunction(std::string_view funcName, const std::vector<engine::Value>& args);
    template <class R = void, class... A>
    R CallFunction(std::string_view funcName, const A&... args) {
        return CallLogged<R>(GetFunction(funcName), args...);
    }
    template <class R = void, class... A>
    R CallIfThere(std::string_view funcName, const A&... args) {
        return CallLogged<R>(FindFunction(funcName), args...);
    }
    /// Without a test whether the scripts run.
    engine::LuaTable GetLuaTable(std::string_view fullPath);

    /// The collector's commands by their numbers in Lua 5.1: 2 collect, 3 kilobytes in use, 6 pause, 7 step multiplier.
    int LuaGC(int what, int data);
    /// Tells "ON_LUASTATE_DESTROY" while the scripts can still answer, then ends the interpreter. Called by a script,
    /// it ends when that script is through.
    void Close();

    void StartLooper();
    int GetObjectPoolCount() const;
    /// Slots of the scripts' object table that are checked every 0.1 s for destroyed objects.
    int collectDetroyedObjectsPerFrame = 100;

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenEnded() override;

    static void LogFailure(const engine::ScriptError& error);

private:
    engine::Interpreter& Opened();  // throws once it is closed
    template <class R, class... A>
    static R CallLogged(const engine::LuaFunction& function, const A&... args) {
        if (!function) return R();
        try {
            return function.Call<R>(args...);
        } catch (const engine::ScriptError& error) {
            LogFailure(error);
            return R();
        }
    }

    std::thread::id thread = std::this_thread::get_id();
    std::unique_ptr<engine::Interpreter> lua_;
    std::unique_ptr<engine::LoopWatch> watch;
    engine::Ptr<engine::FrameEvents> events;
    engine::Ref<engine::ScriptLooper> loop;
    static constexpr float collectDestroyObjectInterval = 0.1f;
    float curTime = 0;
};

/// Says whether the scripts run, for all that would call them.
class LuaResManager : public Core::UIPage {
public:
    static inline bool initialized = false;
    /// Starts the scripts, once. Throws their error; then they don't count as running and it may be tried again.
    void SignLuaScriptAsInited(const engine::Value& src);
    void LuaScriptDestroyed(const engine::Value& src);
};
}  // namespace ZQ::Mgr

namespace ZQ::Const {
/// Where the scripts lie.
struct LuaConst {
    /// Behind the script folder, in order of search.
    static const std::vector<std::string>& searchPaths();
    static std::string scriptFolder();  // with a "/" at its end
};
}  // namespace ZQ::Const
