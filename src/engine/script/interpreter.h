#pragma once
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/script/convert.h"
#include "engine/script/read_lists.h"

/// One Lua interpreter with all described classes bound to it. Several can live at a time.
/// Threads: the main thread.
/// Lifetime: closing makes every LuaTable, LuaFunction and Callback of it inert; afterwards nothing is found in it.
/// Errors: DoString, DoFile and calls raise ScriptError with the scripts' stack, and when it has closed.
/// Scripts also have: print, engine.warn, engine.error (lines in the client's log), engine.gone(object) (destroyed?),
/// engine.scripts(folder) (names for `require`).
/// Example:
///     Interpreter lua;
///     lua.AddSearchPath(folder + "/");
///     lua.DoFile("main");
///     int hurt = lua.Function("battle.damage").Call<int>(attacker, 12);
namespace engine {

class Interpreter {
public:
    Interpreter();
    ~Interpreter();
    Interpreter(const Interpreter&) = delete;
    Interpreter& operator=(const Interpreter&) = delete;

    /// None after it has closed.
    lua_State* State() const { return call_ ? call_->main : nullptr; }
    /// None after it has closed, which its scripts may outlive to their end.
    static Interpreter* Of(lua_State* L);

    /// Ends it early; the destructor does the same. Inside one of its own calls the scripts run on to their end, but
    /// every handle is inert at once.
    void Close();
    bool Closed() const { return !call_; }

    std::vector<Value> DoString(std::string_view text, std::string_view chunkName = "LuaState");
    /// Through the search paths; ".lua" is added when it is missing.
    std::vector<Value> DoFile(std::string_view name);

    /// A folder with its closing "/"; the first one that has a file wins. `require` uses the same.
    void AddSearchPath(std::string path) { paths_.push_back(std::move(path)); }
    const std::vector<std::string>& SearchPaths() const { return paths_; }
    /// The scripts right in a folder of all search paths, in order of name, without ".lua".
    std::vector<std::string> Scripts(const std::string& folder) const;
    /// Where to look for a script before the folders: gives its text, or false. For packages and tests.
    std::function<bool(const std::string& name, std::string& text)> findScript;
    /// Files, or folders with their "/", that others call for short: complaints name the line which called them.
    std::vector<std::string> helpers;
    /// Compiled byte code is not verified by the interpreter, so it is refused unless this is set.
    bool allowByteCode = false;

    /// An error's text, with the cause where the interpreter's own words hide it: a script that was required and
    /// returned nothing is "a boolean value".
    std::string Explained(std::string error);

    LuaTable NewTable();
    LuaTable Globals();
    /// By dotted name; none when it is no function, no table.
    LuaFunction Function(std::string_view dottedName);
    LuaTable Table(std::string_view dottedName);
    Value Find(std::string_view dottedName);

    /// Objects that scripts hold, with slots for the panels that list them; entry 0 stays empty.
    struct Held {
        Instance* instance = nullptr;  // none: free, or destroyed and still held, when there is a slot
        uint32_t slot = 0, generation = 0;
        const Type* type = nullptr;
    };
    const std::vector<Held>& HeldObjects() const { return held_; }
    /// Lets go of the destroyed ones among the next `count`, and remembers them until the scripts forget them.
    int SweepHeldObjects(int count);
    /// Once a frame: warns of lists that scripts changed in vain.
    void CheckReadLists();

private:
    friend class ScriptRef;
    friend class LoopWatch;
    friend class detail::ScriptCall;
    friend void PushInstance(lua_State* L, const Instance* instance);
    friend struct Binder;
    detail::Anchor* AnchorTop(lua_State* L);  // takes the value on top
    void Drop(detail::Anchor* anchor);
    bool Load(std::string_view name, std::string& chunk, std::string& text);
    static int SearchScript(lua_State* L);

    detail::CallState* call_;  // outlives it while a call is under way
    std::vector<std::string> paths_;
    std::unordered_map<const void*, detail::Anchor*> anchors_;
    std::unordered_map<const Type*, int> classes_;  // registry references: metatables of instances
    std::vector<Held> held_{Held()};
    std::vector<int> freeHeld_;
    ReadLists readLists_;
    size_t sweep_ = 1;
};
}  // namespace engine
