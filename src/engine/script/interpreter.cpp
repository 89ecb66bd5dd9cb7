#include "engine/script/interpreter.h"

#include <set>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/log_caller.h"
#include "engine/base/log_terminal.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"
#include "engine/script/detail/binding.h"
#include "engine/script/limits.h"
#include "engine/script/load_chunk.h"

namespace engine {

static int Traceback(lua_State* L) {
    if (!lua_isstring(L, 1)) {
        lua_pushcfunction(L, [](lua_State* L) { return luaL_callmeta(L, 1, "__tostring"); });
        lua_pushvalue(L, 1);
        if (lua_pcall(L, 1, 1, 0) || !lua_isstring(L, -1))
            lua_pushfstring(L, "(error object is a %s value)", luaL_typename(L, 1));
    }
    luaL_traceback(L, L, lua_tostring(L, -1), 1);
    return 1;
}

/// print, engine.warn, engine.error: a line in the client's log, as `print` would put it together.
template <LogLevel level>
static int WriteLine(lua_State* L) {
    int count = lua_gettop(L);
    lua_getglobal(L, "tostring");
    lua_pushliteral(L, "");
    for (int i = 1; i <= count; ++i) {
        lua_pushvalue(L, count + 1);
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        if (!lua_isstring(L, -1)) return luaL_error(L, "'tostring' must return a string");
        lua_pushstring(L, i < count ? "\t" : "");
        lua_concat(L, 3);
    }
    return detail::Guarded(L, [L] {
        TellTerminal(level, lua_tostring(L, -1));
        return 0;
    });
}

/// A script may close its interpreter and run on.
static Interpreter& OpenOne(lua_State* L) {
    Interpreter* interpreter = Interpreter::Of(L);
    if (!interpreter) throw ScriptError("the scripts have been closed");
    return *interpreter;
}

static int ListScripts(lua_State* L) {  // engine.scripts(folder): names for `require`, in order
    return detail::Guarded(L, [L] {
        Push(L, OpenOne(L).Scripts(Read<std::string>(L, 1)));
        return 1;
    });
}

int Interpreter::SearchScript(lua_State* L) {  // name; pushes its function, or a line for the error of `require`
    return detail::Guarded(L, [L] {
        std::string name = Replace(luaL_checkstring(L, 1), ".", "/"), chunk, text;
        Interpreter& interpreter = OpenOne(L);
        if (!interpreter.Load(name, chunk, text)) {
            const size_t slash = name.rfind('/');
            std::vector<std::string> beside = interpreter.Scripts(slash == name.npos ? "" : name.substr(0, slash));
            if (slash == name.npos)
                for (std::string& other : beside) other.erase(0, 1);
            Push(L,
                 Print("\n\tno script \"{}\"{} in {}", name, DidYouMean(name, beside), Join(interpreter.paths_, ", ")));
        } else if (LoadChunk(L, text, chunk.c_str()))
            throw ScriptError(lua_tostring(L, -1), " ");  // it names its own place
        return 1;
    });
}

#ifdef SANITIZED
static void* Allocate(void*, void* block, size_t, size_t size) {  // the leak checker sees what only scripts hold
    if (size) return std::realloc(block, size);
    std::free(block);
    return nullptr;
}
static lua_State* NewLuaState() {
    return lua_newstate(&Allocate, nullptr);
}
#else
static lua_State* NewLuaState() {
    return luaL_newstate();
}
#endif

static void FillRegistry(lua_State* L, Interpreter* interpreter) {
    lua_pushlightuserdata(L, interpreter);
    int first = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_newtable(L);
    lua_newtable(L);
    lua_pushliteral(L, "v");
    lua_setfield(L, -2, "__mode");
    lua_setmetatable(L, -2);
    int second = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_pushcfunction(L, &Traceback);
    int third = luaL_ref(L, LUA_REGISTRYINDEX);
    luaL_openlibs(L);
    // A Lua function costs nothing here; a C function as __index would double every call of a method.
    luaL_loadstring(L, R"(local methods, fields, get = ...
        return function(object, key)
            local method = methods[key]
            if method ~= nil then return method end
            return get(object, fields[key], key)
        end)");
    int fourth = luaL_ref(L, LUA_REGISTRYINDEX);
    using namespace detail;
    ENSURE(first == interpreterSlot && second == objectsSlot && third == tracebackSlot && fourth == indexMakerSlot);
}

static void BindClasses(lua_State* L) {
    // Records travel as plain tables; their classes are named where a text is read or written.
    for (const Type* type : AllTypes()) detail::BindClass(L, *type);
    detail::PushPath(L, "engine");
    const luaL_Reg functions[] = {{"gone", &detail::IsGone},
                                  {"scripts", &ListScripts},
                                  {"warn", &WriteLine<LogLevel::Warning>},
                                  {"error", &WriteLine<LogLevel::Error>}};
    for (const auto& [name, function] : functions) {
        lua_pushcfunction(L, function);
        lua_setfield(L, -2, name);
    }
    lua_pop(L, 1);
    lua_pushcfunction(L, &WriteLine<LogLevel::Info>);
    lua_setglobal(L, "print");
}

/// What scripts compile themselves is held to the same rules as their files.
static void GuardCompiling(lua_State* L) {
    luaL_loadstring(L, R"(local allowed, load, loadfile, guard = ...
        local function mode() return not allowed() and "t" or nil end
        local function guarded(code, cause)
            if code then return guard(code) end
            return code, cause
        end
        function _G.load(chunk, name, _, env)
            if env == nil then return guarded(load(chunk, name, mode())) end
            return guarded(load(chunk, name, mode(), env))
        end
        _G.loadstring = _G.load
        function _G.loadfile(name, _, env)
            if env == nil then return guarded(loadfile(name, mode())) end
            return guarded(loadfile(name, mode(), env))
        end
        function _G.dofile(name) return assert(_G.loadfile(name))() end)");
    lua_pushcfunction(L, [](lua_State* L) {
        Interpreter* interpreter = Interpreter::Of(L);
        lua_pushboolean(L, interpreter && interpreter->allowByteCode);
        return 1;
    });
    lua_getglobal(L, "load");
    lua_getglobal(L, "loadfile");
    PushLoopGuard(L);
    lua_call(L, 4, 0);
}

/// Scripts reach memory through what is bound here only, not through libraries and C types of their own, and `require`
/// asks our own searcher only: no search path of the machine is looked at.
static void LimitPackages(lua_State* L, lua_CFunction search) {
    lua_getglobal(L, "package");
    lua_pushnil(L);
    lua_setfield(L, -2, "loadlib");
    lua_getfield(L, -1, "preload");
    lua_pushnil(L);
    lua_setfield(L, -2, "ffi");
    lua_pop(L, 1);
    lua_createtable(L, 2, 0);
    lua_getfield(L, -2, "loaders");
    lua_rawgeti(L, -1, 1);  // package.preload stays
    lua_rawseti(L, -3, 1);
    lua_pop(L, 1);
    lua_pushcfunction(L, search);
    lua_rawseti(L, -2, 2);
    lua_setfield(L, -2, "loaders");
    for (const char* path : {"path", "cpath"}) {
        lua_pushliteral(L, "");
        lua_setfield(L, -2, path);
    }
    lua_pop(L, 1);
}

Interpreter::Interpreter() : call_(new detail::CallState) {
    lua_State* L = call_->main = NewLuaState();
    ENSURE(L, "no memory for an interpreter");
    scriptUnderWay = &CallingLine;
    LimitMemory(L, call_->running);
    call_->registry = lua_topointer(L, LUA_REGISTRYINDEX);
    lua_pushcfunction(L, &Traceback);  // stays at the bottom of the stack
    FillRegistry(L, this);
    BindClasses(L);
    LimitNesting(L);
    GuardCompiling(L);
    LimitPackages(L, &SearchScript);
    ENSURE(lua_gettop(L) == 1, "{}", lua_gettop(L));
}

Interpreter::~Interpreter() {
    Close();
}

void Interpreter::Close() {
    if (!call_) return;
    for (auto& [identity, anchor] : anchors_) anchor->interpreter = nullptr;  // their last holder frees them
    anchors_.clear();
    held_.assign(1, Held());
    freeHeld_.clear();
    classes_.clear();
    lua_pushlightuserdata(call_->main, nullptr);
    lua_rawseti(call_->main, LUA_REGISTRYINDEX, detail::interpreterSlot);
    auto* call = std::exchange(call_, nullptr);
    if (call->depth)
        call->closing = true;  // one of its scripts asked for it: the state goes when that has returned
    else
        detail::CloseState(call);
}

Interpreter* Interpreter::Of(lua_State* L) {
    lua_rawgeti(L, LUA_REGISTRYINDEX, detail::interpreterSlot);
    auto* interpreter = static_cast<Interpreter*>(lua_touserdata(L, -1));
    lua_pop(L, 1);
    return interpreter;
}

/// Finds a script's text; false when there is none. Refuses byte code.
bool Interpreter::Load(std::string_view name, std::string& chunk, std::string& text) {
    std::string file(name);
    if (!file.ends_with(".lua")) file += ".lua";
    bool found = findScript && findScript(file, text);
    chunk = "@" + file;
    for (size_t i = 0; !found && i < paths_.size(); ++i) {
        if (auto content = ReadFile(paths_[i] + file)) text = std::move(*content), found = true;
    }
    if (!found) return false;
    if (!allowByteCode && text.starts_with("\x1b"))
        throw ScriptError(Print("{} is compiled byte code, which is not accepted: ship the script's text", file));
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
    return true;
}

std::vector<std::string> Interpreter::Scripts(const std::string& folder) const {
    std::set<std::string> names;
    for (const std::string& path : paths_) {
        for (const std::string& file : ListFiles(path + folder, false))
            if (file.ends_with(".lua")) names.insert(folder + "/" + file.substr(0, file.size() - 4));
    }
    return {names.begin(), names.end()};
}

static std::vector<Value> RunChunk(Interpreter& interpreter, std::string_view text, const std::string& chunk) {
    if (interpreter.Closed()) throw ScriptError("the scripts have been closed");
    LuaTable globals = interpreter.Globals();
    detail::ScriptCall call(globals);
    int base = lua_gettop(call.L);
    if (LoadChunk(call.L, text, chunk.c_str())) throw ScriptError(lua_tostring(call.L, -1));
    lua_pushvalue(call.L, -1);  // stays below, as in LuaFunction::Call
    call.Run(0, LUA_MULTRET);
    return Read<Rest>(call.L, base + 2).values;
}
std::vector<Value> Interpreter::DoString(std::string_view text, std::string_view chunkName) {
    if (!allowByteCode && text.starts_with("\x1b")) throw ScriptError("compiled byte code is not accepted");
    return RunChunk(*this, text, "=" + std::string(chunkName));
}
std::vector<Value> Interpreter::DoFile(std::string_view name) {
    std::string chunk, text;
    if (!Load(name, chunk, text)) throw ScriptError(Print("no script \"{}\" in {}", name, Join(paths_, ", ")));
    return RunChunk(*this, text, chunk);
}

LuaTable Interpreter::NewTable() {
    if (!call_) return {};
    lua_newtable(call_->main);
    LuaTable table(call_->main, -1);
    lua_pop(call_->main, 1);
    return table;
}
LuaTable Interpreter::Globals() {
    return call_ ? LuaTable(call_->main, LUA_GLOBALSINDEX) : LuaTable();
}
Value Interpreter::Find(std::string_view dottedName) {
    LuaTable table = Globals();
    Value value = table;
    try {
        for (const std::string& part : Split(dottedName, '.')) {
            if (!table) return {};
            value = table.Get<Value>(part);
            table = value.IsTable() ? value.Table() : table.Get<LuaTable>(part);  // a class is a table, too
        }
    } catch (const ScriptError&) {
        return {};  // classes raise an error for names that they don't have
    }
    return value;
}
LuaFunction Interpreter::Function(std::string_view dottedName) {
    return Find(dottedName).Function();
}
LuaTable Interpreter::Table(std::string_view dottedName) {
    return Find(dottedName).Table();
}

int Interpreter::SweepHeldObjects(int count) {
    int freed = 0;
    count = std::min(count, int(held_.size()));
    for (int i = 0; i < count && held_.size() > 1; ++i, ++sweep_) {
        if (sweep_ >= held_.size()) sweep_ = 1;
        Held& held = held_[sweep_];
        if (!held.instance || !held.slot || IsLive(held.slot, held.generation)) continue;
        held.instance = nullptr;
        ++freed;
    }
    return freed;
}

void Interpreter::CheckReadLists() {
    if (lua_State* L = State()) readLists_.Check(L);
}

DESCRIBE(Instance) {
    type.Summary("Whatever scripts can hold.");
}
DESCRIBE(Object) {
    type.Base<Instance>();
    type.Summary("What can be destroyed while others still hold it.");
    type.Property<&Object::GetName, &Object::SetName>("name");
    type.Property<&Object::Id>("id");
}
DESCRIBE(Counted) {
    type.Base<Instance>();
    type.Summary("What lives as long as it is held.");
}
static void AddToEvent(EventList& list, const LuaFunction& function) {
    if (!function) return Warn("an event got nil in place of a function: is its name right, and without \"()\"?");
    list.Add(function);
}
DESCRIBE(EventList) {
    type.Name("engine.Event");
    type.Base<Counted>();
    type.Summary("Functions that are called when something happens.");
    type.Method<&AddToEvent>("Add");
    type.Methods<&EventList::Remove, &EventList::RemoveAll, &EventList::Count>();
    type.Raw("Call", [](lua_State* L) {
        return detail::Guarded(L, [L] {
            static_cast<EventList*>(ReadSelf(L, TypeFor<EventList>()))->CallFrom(L, 2);
            return 0;
        });
    });
}
}  // namespace engine
