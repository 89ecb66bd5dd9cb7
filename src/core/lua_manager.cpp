/*
 * Owns the Lua interpreter from WhenCreated until Close and gives C++ code its way to the scripts.
 * LuaResManager starts them through InitStart and sets the shared flag `initialized` only after
 * that has succeeded; function lookups give nothing without it, while DoFile, DoString and
 * GetLuaTable need just an open interpreter. Scripts and message receivers can close the
 * interpreter themselves, so methods test lua_ afresh, which the flag doesn't replace.
 */
#include "core/lua_manager.h"

#include <algorithm>

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/base/random.h"
#include "engine/scene/script_waits.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "engine/script/pb/pb.h"

namespace ZQ::Mgr {
using engine::LuaFunction;
using engine::LuaTable;
using engine::ScriptError;
using engine::Value;

/// Makes the modules answer to `require`.
static void OpenProtocolModules(lua_State* L) {
    // `require` looks in package.loaded first, so no file is sought for these names. Each setfield
    // takes the module that was just opened off the stack, and the last line removes the rest,
    // leaving the stack as it was.
    int top = lua_gettop(L);
    lua_getglobal(L, "package");
    lua_getfield(L, -1, "loaded");
    int loaded = lua_gettop(L);
    engine::OpenPb(L);
    lua_setfield(L, loaded, "pb");
    engine::OpenPbUnsafe(L);
    lua_setfield(L, loaded, "pb.unsafe");
    lua_settop(L, top);
}

void LuaManager::WhenCreated() {
    lua_ = std::make_unique<engine::Interpreter>();
    if (stopsEndlessLoops) watch = std::make_unique<engine::LoopWatch>(*lua_);
    lua_->allowByteCode = Utility::ClientSettings::Get().all["scripts"]["allowByteCode"].Bool();
    lua_->helpers = {"zq/", "ui/kit.lua"};
    OpenProtocolModules(lua_->State());
    lua_->DoString(engine::Print("math.randomseed({})", uint32_t(engine::TheRandom().State().place)));
    engine::ConfineScripts(lua_->State(), {engine::TheFolders().data, engine::TheFolders().cache});
    lua_->Globals().Set("PLATFORM_ANDROID", true);
    // The files that scenetool writes of drawn curves are made of these.
    lua_->DoString("function Vector3(x, y, z) return { x = x, y = y, z = z } end");
    engine::OpenWaits(*lua_, *this);
    events = engine::OpenFrameEvents(*lua_);
}

engine::Interpreter& LuaManager::Opened() {
    if (!lua_) throw ScriptError("the scripts have been closed");
    return *lua_;
}

void LuaManager::InitStart() {
    engine::Interpreter& lua = Opened();
    for (const std::string& suffix : Const::LuaConst::searchPaths()) {
        std::string path = Const::LuaConst::scriptFolder() + suffix;
        auto& known = lua.SearchPaths();
        // InitStart may run again after an error, and a path added twice would be searched twice.
        if (std::find(known.begin(), known.end(), path) == known.end()) lua.AddSearchPath(path);
    }
    DoFile("main.lua");
    LuaFunction main = Opened().Function("main");  // main.lua may have closed it
    if (!main) throw ScriptError("main.lua has no function \"main\"");
    main.Call();
    // Reached only if `main` returned without an error; if it closed the interpreter, StartLooper
    // does nothing.
    StartLooper();
}

void LuaManager::StartLooper() {
    if (loop || !lua_) return;
    loop = Owner().AddComponent<engine::ScriptLooper>();
    loop->events = events;
}

void LuaManager::AddSearchPath(const std::string& path) {
    if (lua_) lua_->AddSearchPath(Const::LuaConst::scriptFolder() + path + "/");
}

std::vector<Value> LuaManager::DoFile(const std::string& filename) {
    return Opened().DoFile(filename);
}
std::vector<Value> LuaManager::DoString(const std::string& chunk) {
    return Opened().DoString(chunk);
}

LuaFunction LuaManager::FindFunction(std::string_view funcName) {
    // Once closed there is nothing to call, so other threads then get an empty function instead of
    // a failed check.
    ENSURE(thread == std::this_thread::get_id() || !lua_, "scripts are called on the main thread only");
    if (!LuaResManager::initialized || !lua_) return {};
    return lua_->Function(funcName);
}
LuaFunction LuaManager::GetFunction(std::string_view funcName) {
    LuaFunction found = FindFunction(funcName);
    // Tests the state again, so that the warning is for a name the running scripts lack, not for
    // calls before the start or after Close.
    if (!found && LuaResManager::initialized && lua_)
        Utility::GameLog::LogWarning(engine::Print("the scripts have no function \"{}\"", funcName));
    return found;
}
std::vector<Value> LuaManager::CallFunction(std::string_view funcName, const std::vector<Value>& args) {
    // Rest passes the entries as separate arguments, so {1, 2} calls f(1, 2). A missing function
    // or an error gives an empty Rest and so an empty list.
    return CallFunction<engine::Rest>(funcName, engine::Rest{args}).values;
}
LuaTable LuaManager::GetLuaTable(std::string_view fullPath) {
    return lua_ ? lua_->Table(fullPath) : LuaTable();
}

int LuaManager::LuaGC(int what, int data) {
    return lua_ ? lua_gc(lua_->State(), what, data) : 0;
}

void LuaManager::LogFailure(const ScriptError& error) {
    Utility::GameLog::LogException(error);
}

void LuaManager::Close() {
    if (!lua_) return;
    if (Core::Facade* all = facade()) all->SendMessageCommand("ON_LUASTATE_DESTROY");
    if (!lua_) return;  // a receiver closed it
    // What works on the interpreter goes before it: the looper and its events, this object's
    // routines, then the watch, which was made on *lua_.
    Destroy(loop.Get());
    loop = nullptr;
    events = nullptr;
    StopRoutines();
    watch = nullptr;
    lua_ = nullptr;
}

int LuaManager::GetObjectPoolCount() const {
    return lua_ ? int(lua_->HeldObjects().size()) : 0;
}

void LuaManager::EachFrame(float seconds) {
    if (lua_) lua_->CheckReadLists();
    curTime += seconds;
    // With frames of 0.04 s the sum is 0.04, 0.08, 0.12, so every third frame sweeps. The rest
    // above 0.1 is dropped, not carried over.
    if (curTime <= collectDestroyObjectInterval) return;
    curTime = 0;
    if (lua_) lua_->SweepHeldObjects(std::max(0, collectDetroyedObjectsPerFrame));
}

void LuaManager::WhenEnded() {
    // The end of such a host must not clear the flag under the one that runs.
    if (LuaManager* lua = AppFacade::luaManager(); lua && lua != this) return;  // a further one, made by a script
    // `main` closes the scripts first, while all managers can still answer them; this is for other ends.
    Close();
    // Close leaves this flag as it is, so it is cleared here.
    LuaResManager::initialized = false;
}

// --- whether the scripts run ----------------------------------------------------------------------------------------

void LuaResManager::SignLuaScriptAsInited(const Value&) {
    if (initialized) return;
    LuaManager* lua = AppFacade::luaManager();
    if (!lua) throw ScriptError("there is no script host");
    lua->InitStart();
    // Set last: while main.lua and `main` run it is still false, so CallFunction gives empty
    // values and LuaCommand passes no messages on.
    initialized = true;
}
void LuaResManager::LuaScriptDestroyed(const Value&) {
    initialized = false;
}

// --- what scripts see -----------------------------------------------------------------------------------------------

/// One table alone is the list of all arguments.
static std::vector<Value> CallFunctionFor(LuaManager& lua, const std::string& name, const engine::Rest& args) {
    // f with {1, 2} is called as f(1, 2), with {1, 2} and 3 as f({1, 2}, 3); to hand over one
    // table, a script wraps it: {{1, 2}}.
    const bool list = args.values.size() == 1 && args.values[0].IsTable();
    return lua.CallFunction(name, list ? args.values[0].Table().List<Value>() : args.values);
}
static LuaFunction GetFunctionFor(LuaManager& lua, const std::string& name) {
    return lua.GetFunction(name);
}
static LuaTable GetTableFor(LuaManager& lua, const std::string& path) {
    return lua.GetLuaTable(path);
}
/// Opens the module in the calling interpreter, whatever address a script names.
static int OpenPbUnsafeForScripts(lua_State* L) {
    return engine::OpenPbUnsafe(L);
}

DESCRIBE(LuaManager) {
    type.Base<Core::UIPage>();
    type.Summary("The host of the scripts.");
    type.Methods<&LuaManager::InitStart, &LuaManager::AddSearchPath, &LuaManager::DoFile, &LuaManager::DoString>();
    type.Method<&GetFunctionFor>("GetFunction");
    type.Method<&CallFunctionFor>("CallFunction");
    type.Method<&GetTableFor>("GetLuaTable");
    type.Methods<&LuaManager::LuaGC, &LuaManager::Close>();
    type.Raw("luaopen_pb_unsafe", &OpenPbUnsafeForScripts, true);
    type.States<&LuaManager::collectDetroyedObjectsPerFrame>();
}
DESCRIBE(LuaResManager) {
    type.Base<Core::UIPage>();
    type.Statics<&LuaResManager::initialized>();
    type.Methods<&LuaResManager::SignLuaScriptAsInited, &LuaResManager::LuaScriptDestroyed>();
}
}  // namespace ZQ::Mgr

namespace ZQ::Const {
const std::vector<std::string>& LuaConst::searchPaths() {
    // The empty entry is the script folder itself, so a file there is found before one of the same
    // name in share/ or engine/.
    static const std::vector<std::string> paths{"", "share/", "engine/"};
    return paths;
}
std::string LuaConst::scriptFolder() {
    return engine::TheFolders().data + "/STAB/lua/";
}
DESCRIBE(LuaConst) {
    type.StaticProperty<&LuaConst::searchPaths>("searchPaths");
    type.StaticProperty<&LuaConst::scriptFolder>("luaScriptDir");
    type.StaticProperty<&LuaConst::scriptFolder>("scriptFolder");  // its older name
}
}  // namespace ZQ::Const
