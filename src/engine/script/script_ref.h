#pragma once
#include <atomic>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/object.h"

struct lua_State;

/// Handles on a script's tables and functions.
/// They are counted and keep their identity: the same table goes back to the scripts as the same table, and two handles
/// on one function are equal. After their interpreter has closed they are inert: reads give the fallback, calls fail.
/// Threads: main thread.
/// Example:
///     LuaTable hero = ...;
///     float speed = hero.Get("speed", 5.0f);
///     hero.CallMethod("onDamage", 12);          // function on the table, table first; raises the script's error
namespace engine {

class Interpreter;

/// An error of a script or of what a script asked for; `what()` is the text, `trace` the scripts' stack.
struct ScriptError : std::runtime_error {
    explicit ScriptError(const std::string& text, std::string trace = {})
        : std::runtime_error(text), trace(std::move(trace)) {}
    std::string trace;
};
/// Of a coroutine, which may hold all that has grown: who lets go of it calls CollectAfterGrowth (limits.h).
struct MemoryError : ScriptError {
    using ScriptError::ScriptError;
};

/// Logs what a call threw, with the scripts' stack when it was a script's error. `who` stands before the text.
void LogException(const std::exception& error, std::string_view who = {});

namespace detail {
class ScriptCall;

/// What calls need of an interpreter, in reach of inline code.
struct CallState {
    lua_State* main = nullptr;
    const void* registry = nullptr;   // tells whose a thread is
    int depth = 0;                    // calls into scripts that are under way
    std::atomic<uint32_t> calls = 0;  // the outermost ones so far; read by other threads, too
    int running = 0;                  // those of them in which an error is caught, whoever raises it
    bool closing = false;             // the last of them closes the state
};
void CloseState(CallState* state);
/// The interpreter's thread that called into C++ last: calls back into scripts go on there.
inline constinit thread_local lua_State* runningState = nullptr;

/// Keeps one Lua value alive in one interpreter.
struct Anchor {
    Interpreter* interpreter;  // none after it has closed
    CallState* state;
    int reference;
    const void* identity;  // address of the table or function: stays its own while anchored
    int holders;
};
}  // namespace detail

class ScriptRef {
public:
    ScriptRef() = default;
    /// The value at a stack index; it stays on the stack.
    ScriptRef(lua_State* L, int index);
    ScriptRef(const ScriptRef& other) : anchor_(other.anchor_) {
        if (anchor_) ++anchor_->holders;
    }
    ScriptRef(ScriptRef&& other) noexcept : anchor_(std::exchange(other.anchor_, nullptr)) {}
    ScriptRef& operator=(ScriptRef other) noexcept {
        std::swap(anchor_, other.anchor_);
        return *this;
    }
    ~ScriptRef() { Release(); }

    /// False for none and after the interpreter has closed.
    explicit operator bool() const { return anchor_ && anchor_->interpreter; }
    bool Closed() const { return anchor_ && !anchor_->interpreter; }
    void Release();
    Interpreter* Home() const { return anchor_ ? anchor_->interpreter : nullptr; }
    /// Pushes the value, or nil when there is none or it belongs to another interpreter.
    void Push(lua_State* L) const;
    const void* Identity() const { return anchor_ ? anchor_->identity : nullptr; }
    friend bool operator==(const ScriptRef& a, const ScriptRef& b) { return a.anchor_ == b.anchor_; }

protected:
    friend class detail::ScriptCall;
    detail::Anchor* anchor_ = nullptr;
};

class LuaFunction : public ScriptRef {
public:
    using ScriptRef::ScriptRef;
    /// Calls it and reads R from its first result (a std::tuple reads several). Raises ScriptError with a traceback.
    template <class R = void, class... A>
    R Call(const A&... arguments) const;
    /// The same, but an error is logged and gives R().
    template <class R = void, class... A>
    R CallLogged(const A&... arguments) const;
};

class LuaTable : public ScriptRef {
public:
    using ScriptRef::ScriptRef;
    /// A value of another kind, like an absent one, gives the fallback. Reads run metamethods, protected.
    template <class T>
    T Get(std::string_view key, const T& fallback = T()) const;
    template <class T>
    T Get(int64_t index, const T& fallback = T()) const;
    std::string Get(std::string_view key, const char* fallback) const;
    template <class T>
    void Set(std::string_view key, const T& value) const;
    template <class T>
    void Set(int64_t index, const T& value) const;
    bool Has(std::string_view key) const;
    /// Elements 1 to n.
    size_t Length() const;
    template <class T>
    std::vector<T> List() const;
    /// `visit(lua_State*, int key, int value)` for every pair, in the interpreter's own order.
    template <class F>
    void ForEach(F&& visit) const;
    /// Calls the function under `name` with the table as its first argument. Raises when there is none.
    template <class R = void, class... A>
    R CallMethod(std::string_view name, const A&... arguments) const;
    /// The same where the function may be missing: then nothing happens and R() is given.
    template <class R = void, class... A>
    R CallIfThere(std::string_view name, const A&... arguments) const;
};

namespace detail {
/// One protected call from C++ into a script; restores the stack whatever happens.
class ScriptCall {
public:
    explicit ScriptCall(const ScriptRef& home);  // raises when the interpreter has closed or calls nest too deep
    ~ScriptCall();
    ScriptCall(const ScriptCall&) = delete;
    /// Pushes a value of the same interpreter, without asking whose it is.
    void PushHome(const ScriptRef& value);
    /// Function and arguments lie on top of the stack. Raises ScriptError with a traceback.
    void Run(int arguments, int results);
    /// Starts or goes on with a coroutine, whose arguments lie on its own stack: false when it has ended. Raises its
    /// error as Run does.
    bool Resume(lua_State* coroutine, int arguments);
    /// For an answer of the wrong kind: names the function.
    [[noreturn]] void RefuseAnswer(const ScriptRef& function, const ScriptError& error);
    lua_State* L;

private:
    void BeginNested();
    [[noreturn]] static void Refuse(const ScriptRef& home);
    [[noreturn]] void Fail();
    CallState* state_;
    int top_;
    int handler_ = 1;  // the one at the bottom of the main thread's stack
};
}  // namespace detail
}  // namespace engine
