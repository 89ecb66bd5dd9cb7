/*
 * Holds C++ handles on Lua tables and functions and carries errors between the two languages.
 * Handles on the same value share one counted Anchor, which Interpreter finds by the value's
 * address and which keeps the value in the registry until the last handle lets go. Calls go
 * through ScriptCall: BeginNested picks the thread and puts the handler in place, and Fail turns
 * Lua's message into a ScriptError. In the other direction PushError makes a Lua message of an
 * exception and leaves its trace in passedTrace, where Fail finds it again.
 */
#include "engine/script/script_ref.h"

#include <algorithm>
#include <unordered_set>

#include "engine/base/log.h"
#include "engine/script/calling_line.h"
#include "engine/script/detail/binding.h"
#include "engine/script/guard.h"
#include "engine/script/interpreter.h"
#include "engine/script/limits.h"

namespace engine {

void LogException(const std::exception& error, std::string_view who) {
    auto* script = dynamic_cast<const ScriptError*>(&error);
    LogWrite(LogLevel::Exception, who.empty() ? error.what() : Print("{}: {}", who, error.what()),
             script ? script->trace : "");
}

/// Pushes "main.lua:41: ". "return thing:Call()" leaves no trace of its own line: then the nearest one of a script is
/// named. Helpers are passed by; where nobody called them, they are named `alone` only.
static void PushPlace(lua_State* L, bool alone) {
    const Interpreter* interpreter = Interpreter::Of(L);
    auto isHelper = [&](std::string_view source) {
        return interpreter && source.starts_with('@') && std::ranges::any_of(interpreter->helpers, [&](auto& helper) {
                   return source.substr(1).starts_with(helper);
               });
    };
    lua_Debug frame;
    int place = 0;
    // Level 0 is the running C function, so the search starts at 1. With a helper at level 2 and
    // main.lua at level 3, place becomes 3. With the helper alone it is 2 if `alone` is set;
    // otherwise it stays 0, for which luaL_where pushes an empty text.
    for (int level = 1; level < 20 && lua_getstack(L, level, &frame) && lua_getinfo(L, "Sl", &frame); ++level) {
        if (frame.currentline <= 0) continue;
        const bool helper = isHelper(frame.source);
        if (!helper || (alone && !place)) place = level;
        if (!helper) break;
    }
    luaL_where(L, place);
}

// CallingLine's answer while no script runs. Guards nest: each keeps the line of the one outside
// it and puts it back, so they must end in reverse order.
static thread_local std::string askedEarlier;
AskedEarlier::AskedEarlier(std::string line) : outer_(std::exchange(askedEarlier, std::move(line))) {}
AskedEarlier::~AskedEarlier() {
    askedEarlier = std::move(outer_);
}

std::string CallingLine() {
    lua_State* L = detail::runningState;
    if (!L) return askedEarlier;
    if (!lua_checkstack(L, 8)) return {};
    PushPlace(L, false);
    std::string place = lua_tostring(L, -1);
    lua_pop(L, 1);
    // Cuts "main.lua:41: " at its last colon, which gives "main.lua:41"; an empty place stays
    // empty.
    return place.substr(0, place.rfind(':'));
}
void WarnScript(std::string_view text) {
    static std::unordered_set<std::string> told;
    const std::string line = CallingLine(), all = line + (line.empty() ? "" : ": ") + std::string(text);
    if (told.insert(all).second) Warn("{}", all);
}

// --- calls into scripts ---------------------------------------------------------------------------------------------

namespace detail {
/// The error that a script raised last and that came back through C++: its stack is gone when the next call into
/// scripts reports it.
static thread_local std::string passedText, passedTrace;

void PushError(lua_State* L, const std::exception& error) {
    // The place is put before it once: a script's own error that comes back through C++ has one already.
    auto* script = dynamic_cast<const ScriptError*>(&error);
    if (!script || script->trace.empty()) {
        PushPlace(L, true);
    } else {
        passedText = error.what(), passedTrace = script->trace;
        lua_pushliteral(L, "");
    }
    lua_pushstring(L, error.what());
    lua_concat(L, 2);
}
int RaisePushed(lua_State* L) {
    return lua_error(L);
}

// Closing runs the scripts' finalizers, which may need memory, so the limit goes first.
void CloseState(CallState* state) {
    CallScope scope;
    LiftMemoryLimit(state->main);
    lua_close(state->main);
    delete state;
}

void ScriptCall::Refuse(const ScriptRef& home) {
    throw ScriptError(home.Closed() ? "the scripts have been closed" : "there is no script function or table");
}
void ScriptCall::BeginNested() {
    // Threads of one interpreter share a registry, so equal addresses mean that the running thread
    // can take this call.
    if (runningState && runningState != L && lua_topointer(runningState, LUA_REGISTRYINDEX) == state_->registry)
        L = runningState;
    // Each level takes a good piece of the C stack: endless recursion through both languages would end the process.
    if (state_->depth > 200 || !lua_checkstack(L, 64)) {
        // The throw leaves the constructor and no destructor will run, so this level is taken off
        // here. A depth of 200 still passes, 201 doesn't.
        --state_->depth;
        const std::string place = CallingLine();
        luaL_traceback(L, L, nullptr, 0);
        const std::string trace = lua_tostring(L, -1);
        lua_pop(L, 1);
        throw ScriptError(Print("{}{}stack overflow: calls between scripts and the client nest too deep", place,
                                place.empty() ? "" : ": "),
                          trace);
    }
    // Taken before the handler is pushed, so that going back to top_ removes the handler too: with
    // 5 values on the stack, top_ is 5 and handler_ is 6.
    top_ = lua_gettop(L);
    lua_rawgeti(L, LUA_REGISTRYINDEX, tracebackSlot);
    handler_ = top_ + 1;
}
/// Lua raises this one without a word about the place, and without a traceback.
static constexpr std::string_view noMemory = "not enough memory";
static std::string Growth(const lua_Debug& function) {
    std::string place = function.short_src;
    if (function.linedefined > 0) place += Print(":{}", function.linedefined);
    return Print("{}{}{}: a table or a text of the scripts grows without end", place, place.empty() ? "" : ": ",
                 noMemory);
}

bool ScriptCall::Resume(lua_State* coroutine, int arguments) {
    CallScope scope;
    ++state_->running;
    const int result = lua_resume(coroutine, arguments);
    --state_->running;
    if (result == 0 || result == LUA_YIELD) return result == LUA_YIELD;
    const MemoryBeyondLimit room(L);
    const char* raised = lua_tostring(coroutine, -1);
    const std::string text = raised ? raised : "an error that is no text";
    // A coroutine that failed keeps its stack, so the traceback can be taken afterwards, without a
    // handler.
    luaL_traceback(coroutine, coroutine, nullptr, 0);
    const std::string trace = lua_tostring(coroutine, -1);
    if (text != noMemory) throw ScriptError(text, trace);
    lua_Debug frame{};  // of the innermost function that is a script's
    // Passes by C functions and main chunks, whose linedefined is -1 and 0.
    for (int level = 0; frame.linedefined <= 0 && lua_getstack(coroutine, level, &frame); ++level)
        lua_getinfo(coroutine, "S", &frame);
    throw MemoryError(Growth(frame), trace);
}
// The function has returned and has no frame any more, so it is named by the place where it was
// defined.
void ScriptCall::RefuseAnswer(const ScriptRef& function, const ScriptError& error) {
    lua_Debug about;
    PushHome(function);
    lua_getinfo(L, ">S", &about);
    luaL_traceback(L, L, nullptr, 0);
    throw ScriptError(Print("{}:{}: what this function returns doesn't fit: the client {}", about.short_src,
                            about.linedefined, error.what()),
                      lua_tostring(L, -1));
}
void ScriptCall::Fail() {
    size_t size;
    const char* text = lua_tolstring(L, -1, &size);
    std::string_view all = text ? std::string_view(text, size) : "error in error handling";
    if (all == noMemory) {
        const MemoryBeyondLimit room(L);
        lua_Debug about{};
        if (lua_isfunction(L, -2)) lua_pushvalue(L, -2), lua_getinfo(L, ">S", &about);
        const ScriptError error(Growth(about), "stack traceback:");
        CollectAfterGrowth(L);
        throw error;
    }
    // Text and traceback come as one string, split at the line break before the traceback. Where
    // there is none, the heading alone is stored: with an empty trace, PushError would put a
    // second place before the text.
    auto trace = all.find("\nstack traceback:");
    ScriptError error(std::string(all.substr(0, trace)),
                      trace == std::string_view::npos ? "stack traceback:" : std::string(all.substr(trace + 1)));
    // An error that passed through C++ gets back the trace of where it began. It is recognised by
    // its text, and passedText is cleared so that a later error with the same words isn't given
    // this trace.
    if (!passedText.empty() && passedText == error.what()) error.trace = passedTrace;
    passedText.clear();
    throw error;
}

// Leaves the value or nil on top. Tables under `__index` are walked raw, which runs no script code
// and needs no protected call; a function there, or a chain of more than 100 classes, goes through
// Run.
void GetMember(ScriptCall& call, const LuaTable& table, std::string_view key) {
    lua_State* L = call.L;
    call.PushHome(table);
    for (int classes = 0;; ++classes) {
        lua_pushlstring(L, key.data(), key.size());
        lua_rawget(L, -2);
        if (!lua_isnil(L, -1)) return lua_replace(L, -2);
        lua_pop(L, 1);
        if (!luaL_getmetafield(L, -1, "__index")) return lua_pushnil(L);
        if (!lua_istable(L, -1) || classes == 100) break;
        lua_replace(L, -2);  // a class of the scripts, which may have a base again
    }
    if (lua_tocfunction(L, -1) == &UnknownName) return lua_pushnil(L);
    lua_pop(L, 1);  // a function, or a circle: as scripts would see it, errors caught
    // lua_gettable may run a metamethod that raises, so it is wrapped in a function that Run can
    // protect.
    lua_pushcfunction(L, [](lua_State* L) {
        lua_gettable(L, 1);
        return 1;
    });
    lua_insert(L, -2);
    lua_pushlstring(L, key.data(), key.size());
    call.Run(2, 1);
}
void GetMember(ScriptCall& call, const LuaTable& table, int64_t key) {
    table.Push(call.L);
    // lua_rawgeti takes an int, so larger keys are pushed as numbers. Both ways are raw: `__index`
    // isn't asked.
    if (key == int(key)) return lua_rawgeti(call.L, -1, int(key));
    PushInt64(call.L, key);
    lua_rawget(call.L, -2);
}
// Key and value lie on top. The inserts make function, table, key, value of them, the order that
// Run needs.
void SetMember(ScriptCall& call, const LuaTable& table) {
    lua_State* L = call.L;
    lua_pushcfunction(L, [](lua_State* L) {
        lua_settable(L, 1);
        return 0;
    });
    lua_insert(L, -3);
    table.Push(L);
    lua_insert(L, -3);
    call.Run(3, 0);
}
}  // namespace detail

// --- references -----------------------------------------------------------------------------------------------------

ScriptRef::ScriptRef(lua_State* L, int index) {
    if (lua_isnoneornil(L, index)) return;
    Interpreter* interpreter = Interpreter::Of(L);
    if (!interpreter) return;  // closing
    lua_pushvalue(L, index);
    anchor_ = interpreter->AnchorTop(L);
}
void ScriptRef::Release() {
    // Once the interpreter has closed there is no registry entry to give back, so the last holder
    // deletes the anchor itself.
    if (anchor_ && --anchor_->holders == 0) {
        if (anchor_->interpreter)
            anchor_->interpreter->Drop(anchor_);
        else
            delete anchor_;
    }
    anchor_ = nullptr;
}
void ScriptRef::Push(lua_State* L) const {
    if (!*this || (L != anchor_->state->main && anchor_->interpreter != Interpreter::Of(L)))
        lua_pushnil(L);
    else
        lua_rawgeti(L, LUA_REGISTRYINDEX, anchor_->reference);
}
bool LuaTable::Has(std::string_view key) const {
    if (!*this) return false;
    detail::ScriptCall call(*this);
    detail::GetMember(call, *this, key);
    return !lua_isnil(call.L, -1);
}
size_t LuaTable::Length() const {
    if (!*this) return 0;
    detail::ScriptCall call(*this);
    Push(call.L);
    return lua_objlen(call.L, -1);
}

// Takes the value off the stack on both paths. One anchor for one address is what lets handles be
// compared by pointer.
detail::Anchor* Interpreter::AnchorTop(lua_State* L) {
    const void* identity = lua_topointer(L, -1);
    auto& anchor = anchors_[identity];
    if (anchor) {
        lua_pop(L, 1);
        ++anchor->holders;
    } else {
        anchor = new detail::Anchor{this, call_, luaL_ref(L, LUA_REGISTRYINDEX), identity, 1};
    }
    return anchor;
}
void Interpreter::Drop(detail::Anchor* anchor) {
    luaL_unref(call_->main, LUA_REGISTRYINDEX, anchor->reference);
    // The key is read from the anchor, so this comes before the delete.
    anchors_.erase(anchor->identity);
    delete anchor;
}
}  // namespace engine
