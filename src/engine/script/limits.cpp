/*
 * Bounds what Lua scripts can use by putting replacements before library functions and the
 * allocator, and by checking paths against a list of folders. LimitMemory hangs a Memory record on
 * the state's allocator, where MemoryBeyondLimit and CollectAfterGrowth find it, so these work
 * only between LimitMemory and LiftMemoryLimit. ConfineScripts gives the folders to the Lua
 * wrappers through IsInside and stores them in the registry for RefusalToScripts; both ways end in
 * LiesIn.
 */
#include "engine/script/limits.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/convert.h"
#include "engine/script/guard.h"

namespace engine {
namespace {

lua_CFunction substitute = nullptr;  // string.gsub as the library brings it

int SubstituteNested(lua_State* L) {
    static thread_local int level = 0;
    if (level >= 200) return luaL_error(L, "stack overflow: calls of string.gsub nest too deep");
    // The destructor takes the level back also when an error from a replacement function unwinds
    // this frame; otherwise failed calls would add up to the 200.
    struct Level {
        Level() { ++level; }
        ~Level() { --level; }
    } inside;
    return substitute(L);
}

struct Memory {
    lua_Alloc allocate;
    void* data;
    // Belongs to the caller of LimitMemory and is read at each allocation, so it must live until
    // LiftMemoryLimit.
    const int& caught;
    size_t held;
    size_t left = 0;     // by the last collection after an error
    bool early = false;  // it came in the middle of a call, which may have held what had grown
    int lifted = 0;
};
Memory& MemoryOf(lua_State* L) {
    void* data;
    lua_getallocf(L, &data);
    return *static_cast<Memory*>(data);
}
void* AllocateWithin(void* data, void* block, size_t before, size_t size) {
    auto& memory = *static_cast<Memory*>(data);
    const bool limited = memory.caught && !memory.lifted;
    // Only growth is refused, so freeing and shrinking go through even at the bound. With 100
    // bytes left below it, a block may grow from 64 to 128 bytes, but not from 64 to 256.
    if (size > before && limited && memory.held + size - before > mostScriptMemory) return nullptr;
    void* given = memory.allocate(memory.data, block, before, size);
    // The difference is unsigned and wraps: shrinking from 256 to 64 takes 192 off. Freeing
    // answers null with size 0 and still counts, while a failed growth leaves the sum as it was.
    if (given || !size) memory.held += size - before;
    return given;
}

// resume answers false instead of raising, so leave runs after a failed coroutine too and the
// level falls again. wrap is built anew from create and enter, since the library's own would pass
// by the count.
constexpr const char* nestedCoroutines = R"(
    local resume, create, level = coroutine.resume, coroutine.create, 0
    local function leave(...)
        level = level - 1
        return ...
    end
    local function enter(co, ...)
        if level >= 200 then error("stack overflow: coroutines nest too deep", 3) end
        level = level + 1
        return leave(resume(co, ...))
    end
    local function results(good, ...)
        if not good then error(..., 0) end
        return ...
    end
    coroutine.resume = enter
    function coroutine.wrap(body)
        local co = create(body)
        return function(...) return results(enter(co, ...)) end
    end)";

bool LiesIn(const std::vector<std::string>& folders, const std::string& path) {
    namespace fs = std::filesystem;
    // C functions end a path at a zero byte, so they would open another file than the one compared
    // here.
    if (path.empty() || path.find('\0') != path.npos) return false;
    std::error_code error;
    const std::string whole = fs::weakly_canonical(path, error).string();
    return !error && std::ranges::any_of(folders, [&](const std::string& folder) {
        // The "/" keeps "/data/game2/a" out of "/data/game", and also the folder itself. A path or
        // folder that can't be resolved matches nothing.
        return !folder.empty() && whole.starts_with(fs::weakly_canonical(folder, error).string() + "/") && !error;
    });
}
int IsInside(lua_State* L) {  // path; upvalue: the folders
    return detail::Guarded(L, [L] {
        auto path = lua_type(L, 1) == LUA_TSTRING ? Read<std::string>(L, 1) : std::string();
        lua_pushboolean(L, LiesIn(Read<std::vector<std::string>>(L, lua_upvalueindex(1)), path));
        return 1;
    });
}
const char foldersKey = 0;  // its address marks the folders in the registry

// The chunk gets IsInside as its argument and keeps the library's functions as upvalues. `debug`
// is emptied because debug.getupvalue would hand those out, and getinfo drops `func` as it would
// hand out functions too. A level given to getinfo goes up by one for the wrapper's own frame: a
// script's level 1 is level 2 from inside it.
constexpr const char* confine = R"(
    local inside = ...
    local open, lines, remove, rename, loadfile = io.open, io.lines, os.remove, os.rename, loadfile
    local function refusal(path) return "scripts use files in the game's data folder only, not " .. tostring(path) end
    function io.open(path, mode)
        if not inside(path) then return nil, refusal(path), 13 end
        return open(path, mode)
    end
    function io.lines(path)
        if not inside(path) then error(refusal(path), 2) end
        return lines(path)
    end
    function os.remove(path)
        if not inside(path) then return nil, refusal(path), 13 end
        return remove(path)
    end
    function os.rename(from, to)
        if not inside(from) or not inside(to) then return nil, refusal(inside(from) and to or from), 13 end
        return rename(from, to)
    end
    function _G.loadfile(path, mode, env)
        if not inside(path) then return nil, refusal(path) end
        return loadfile(path, mode, env)
    end
    for _, name in ipairs{"popen", "tmpfile", "input", "output", "read", "stdin"} do io[name] = nil end
    for _, name in ipairs{"execute", "exit", "tmpname", "setlocale"} do os[name] = nil end
    newproxy = nil
    for _, name in ipairs{"jit.util", "jit.profile"} do package.loaded[name], package.preload[name] = nil, nil end

    -- Functions of the libraries would lead around all this.
    local traceback, getinfo = debug.traceback, debug.getinfo
    for name in pairs(debug) do debug[name] = nil end
    debug.traceback = traceback
    function debug.getinfo(about, ...)
        local found = getinfo(type(about) == "number" and about + 1 or about, ...)
        if found then found.func = nil end
        return found
    end)";

void Run(lua_State* L, const char* text, int arguments) {
    if (luaL_loadstring(L, text)) lua_error(L);
    lua_insert(L, -1 - arguments);
    lua_call(L, arguments, 0);
}
}  // namespace

void LimitMemory(lua_State* L, const int& caught) {
    void* data;
    lua_Alloc allocate = lua_getallocf(L, &data);
    // Lua tells whole KiB, rounded down, so one more is added: 57 and a bit become 58 * 1024 =
    // 59392 bytes. Later frees of older blocks then don't take the count below zero.
    lua_setallocf(L, &AllocateWithin, new Memory{allocate, data, caught, size_t(lua_gc(L, LUA_GCCOUNT, 0) + 1) << 10});
}
void LiftMemoryLimit(lua_State* L) {
    const std::unique_ptr<Memory> memory(&MemoryOf(L));
    // From here on the state frees its blocks through the allocator it had before, and the record
    // goes when this returns. No MemoryBeyondLimit may outlive this call.
    lua_setallocf(L, memory->allocate, memory->data);
}
MemoryBeyondLimit::MemoryBeyondLimit(lua_State* L) : L_(L) {
    ++MemoryOf(L).lifted;
}
MemoryBeyondLimit::~MemoryBeyondLimit() {
    --MemoryOf(L_).lifted;
}
void CollectAfterGrowth(lua_State* L) {
    Memory& memory = MemoryOf(L);
    const bool early = memory.caught > 0;
    // Collects once a tenth of the bound has come on top of what the last time left: with 2 GiB
    // and 500 MiB left, from about 705 MiB. Below that it does so only when the last time was
    // inside a call and this one isn't, since what that call held may be free by now.
    if (memory.held < memory.left + mostScriptMemory / 10 && (early || !memory.early)) return;
    MemoryBeyondLimit room(L);
    lua_gc(L, LUA_GCCOLLECT, 0);
    memory.left = memory.held, memory.early = early;
}

void LimitNesting(lua_State* L) {
    lua_getglobal(L, "string");
    lua_getfield(L, -1, "gsub");
    // Call this once for a state: a second time it would take SubstituteNested itself for the
    // library's function, which would then call itself.
    substitute = lua_tocfunction(L, -1);
    lua_pop(L, 1);
    lua_pushcfunction(L, &SubstituteNested);
    lua_setfield(L, -2, "gsub");
    lua_pop(L, 1);
    Run(L, nestedCoroutines, 0);
}

void ConfineScripts(lua_State* L, const std::vector<std::string>& folders) {
    lua_pushlightuserdata(L, const_cast<char*>(&foldersKey));
    Push(L, folders);
    lua_rawset(L, LUA_REGISTRYINDEX);
    Push(L, folders);
    lua_pushcclosure(L, &IsInside, 1);
    Run(L, confine, 1);
}

static std::string Refusal(std::vector<std::string> folders, const std::string& path, bool writes) {
    if (!writes) folders.push_back(TheFolders().package);
    const std::string plain = path.starts_with("file://") ? path.substr(7) : path;
    if (LiesIn(folders, plain + "/x")) return {};  // it may be one of the folders itself
    return "scripts use files in the game's data folder only, not " + (path.empty() ? "a file without a name" : path);
}
std::string RefusalInGame(const std::string& path, bool writes) {
    const Folders& game = TheFolders();
    return game.data.empty() ? "" : Refusal({game.data, game.cache}, path, writes);
}
std::string RefusalToScripts(const std::string& path, bool writes) {
    lua_State* L = detail::runningState;
    if (!L || !lua_checkstack(L, 8)) return {};
    lua_pushlightuserdata(L, const_cast<char*>(&foldersKey));
    lua_rawget(L, LUA_REGISTRYINDEX);
    std::vector<std::string> folders;
    // An interpreter that was never confined has no list and may use any path; an empty list is
    // something else and still confines.
    const bool confined = lua_istable(L, -1);
    if (confined) folders = Read<std::vector<std::string>>(L, -1);
    lua_pop(L, 1);
    return confined ? Refusal(folders, path, writes) : "";
}
bool ScriptsMayUse(const std::string& path, bool writes) {
    const std::string refusal = RefusalToScripts(path, writes);
    if (!refusal.empty()) Warn("{}", refusal);
    return refusal.empty();
}
void CheckScriptsPath(const std::string& path, bool writes) {
    if (const std::string refusal = RefusalToScripts(path, writes); !refusal.empty()) throw ScriptError(refusal);
}
std::optional<std::string> ReadForScripts(const std::string& path) {
    return ScriptsMayUse(path, false) ? ReadFile(path) : std::nullopt;
}
}  // namespace engine
