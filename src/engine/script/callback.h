#pragma once
#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "engine/script/convert.h"
#include "engine/script/guard.h"

/// Functions that are called later, given by C++ or by a script. Threads: main thread.
/// Callback: one function. Event: several, called in order of adding; adding and removing during a call is fine.
/// A script's error is logged with its traceback and gives the empty result; equal when made from the same Lua
/// function. Example:
///     Callback<void(bool)> onChanged;      // described as a field: toggle.onChanged = function(on) ... end
///     Event<vec2> onScrolled;              // list.onScrolled:Add(f)  :Remove(f)  :Call({ x = 0, y = 1 })
namespace engine {

template <class Signature>
class Callback;
template <class R, class... A>
class Callback<R(A...)> {
public:
    Callback() = default;
    Callback(std::nullptr_t) {}
    explicit Callback(LuaFunction script) : script_(std::move(script)) {}
    template <class F>
    requires(std::is_invocable_r_v<R, F, A...> && !std::is_same_v<std::decay_t<F>, Callback> &&
             !std::is_same_v<std::decay_t<F>, LuaFunction>) Callback(F&& function)
        : function_(std::make_shared<std::function<R(A...)>>(std::forward<F>(function))) {}

    /// None, and one whose interpreter has closed, do nothing.
    R operator()(A... arguments) const {
        if (function_) {
            auto keep = function_;  // it may be replaced while it runs
            return (*keep)(std::forward<A>(arguments)...);
        }
        if (!script_) return R();
        LuaFunction keep = script_;
        return keep.template CallLogged<R>(arguments...);
    }
    explicit operator bool() const { return function_ || script_; }
    const LuaFunction& Script() const { return script_; }
    friend bool operator==(const Callback& a, const Callback& b) {
        return a.function_ == b.function_ && a.script_ == b.script_;
    }

private:
    std::shared_ptr<std::function<R(A...)>> function_;
    LuaFunction script_;
};

namespace detail {
/// Marks the place of the object that a function was read from.
inline const char noOwner = 0;
/// Gives the function on top of the stack, if it is one that C++ gave, the object at an index: it may use that object,
/// and fails once the object is gone.
void TieToOwner(lua_State* L, int owner);
/// Whether such a function goes back to that object, whose method or field is being called. Elsewhere it stays a function
/// of the scripts, which knows when its object is gone.
bool GoesToOwner(lua_State* L, int index);
void CheckOwner(lua_State* L);

/// "function(text, vector2) -> boolean": for the manual.
template <class R, class... A>
std::string FunctionText() {
    std::string text;
    ((text += text.empty() ? "" : ", ", text += Convert<std::remove_cvref_t<A>>::Name()), ...);
    text = "function(" + text + ")";
    if constexpr (!std::is_void_v<R>) text += std::string(" -> ") + Convert<std::remove_cvref_t<R>>::Name();
    return text;
}

/// A function that C++ gave, as scripts see it: a function that they can call, keep, and write back.
template <class R, class... A>
struct Given {
    using Function = Callback<R(A...)>;
    static void Push(lua_State* L, const Function& function) {
        new (lua_newuserdata(L, sizeof(Function))) Function(function);
        lua_createtable(L, 0, 1);
        lua_pushcfunction(L, [](lua_State* L) {
            static_cast<Function*>(lua_touserdata(L, 1))->~Function();
            return 0;
        });
        lua_setfield(L, -2, "__gc");
        lua_setmetatable(L, -2);
        lua_pushlightuserdata(L, const_cast<char*>(&noOwner));
        lua_pushcclosure(L, &Call, 2);
    }
    static const Function* At(lua_State* L, int index) {
        if (lua_tocfunction(L, index) != &Call) return nullptr;
        lua_getupvalue(L, index, 1);
        auto* function = static_cast<const Function*>(lua_touserdata(L, -1));
        lua_pop(L, 1);
        return function;
    }

private:
    static int Call(lua_State* L) {
        return Guarded(L, [L] {
            CheckOwner(L);
            Function function = *static_cast<const Function*>(lua_touserdata(L, lua_upvalueindex(1)));
            return [&]<size_t... I>(std::index_sequence<I...>) {
                std::tuple<std::remove_cvref_t<A>...> taken{Convert<std::remove_cvref_t<A>>::Read(L, int(I) + 1)...};
                if constexpr (std::is_void_v<R>)
                    return function(std::get<I>(taken)...), 0;
                else
                    return engine::Push(L, function(std::get<I>(taken)...)), 1;
            }
            (std::index_sequence_for<A...>());
        });
    }
};
}  // namespace detail

template <class R, class... A>
struct Convert<Callback<R(A...)>> {
    static const char* Name() {
        static const std::string name = detail::FunctionText<R, A...>();
        return name.c_str();
    }
    static void Push(lua_State* L, const Callback<R(A...)>& value) {
        if (value.Script() || !value)
            value.Script().Push(L);
        else
            detail::Given<R, A...>::Push(L, value);
    }
    static Callback<R(A...)> Read(lua_State* L, int index) {
        if (auto* given = detail::Given<R, A...>::At(L, index); given && detail::GoesToOwner(L, index)) return *given;
        LuaFunction function = Convert<LuaFunction>::Read(L, index);
        return function ? Callback<R(A...)>(std::move(function)) : Callback<R(A...)>();
    }
    static bool Matches(lua_State* L, int index) { return Convert<LuaFunction>::Matches(L, index); }
};

/// What scripts hold of an event; described as engine.Event.
class EventList : public Counted {
public:
    virtual void Add(LuaFunction function) = 0;
    virtual void Remove(LuaFunction function) = 0;  // the one added last among equal ones
    virtual void RemoveAll() = 0;
    virtual int Count() const = 0;
    /// Calls them with the values from a stack index on, as scripts do it.
    virtual void CallFrom(lua_State* L, int first) = 0;
};

template <class... A>
class Event {
public:
    using Function = Callback<void(A...)>;

    Event() = default;
    Event(const Event&) {}  // a copied component begins without listeners
    Event& operator=(const Event&) { return *this; }

    void Add(Function function) const { List().entries.push_back(std::move(function)); }
    void Remove(const Function& function) const { List().Take(function); }
    void RemoveAll() const { List().RemoveAll(); }
    bool Empty() const { return !list_ || list_->Count() == 0; }
    int Count() const { return list_ ? list_->Count() : 0; }

    void operator()(A... arguments) const {
        if (list_) list_->Call(arguments...);
    }

    Ptr<EventList> Shared() const { return &List(); }

private:
    struct Listeners final : EventList {
        // While a call is under way, places stay: who is removed leaves an empty one, who is added waits for the next
        // call.
        std::vector<Function> entries;
        int calls = 0;
        bool holes = false;
        void Add(LuaFunction function) override { entries.push_back(Function(std::move(function))); }
        void Remove(LuaFunction function) override { Take(Function(std::move(function))); }
        void RemoveAll() override {
            if (calls == 0) return entries.clear();
            for (Function& entry : entries) entry = nullptr;
            holes = true;
        }
        int Count() const override {
            return int(
                std::count_if(entries.begin(), entries.end(), [](const Function& entry) { return bool(entry); }));
        }
        void CallFrom(lua_State* L, int first) override {
            [&]<size_t... I>(std::index_sequence<I...>) {
                std::tuple<std::remove_cvref_t<A>...> taken{
                    Convert<std::remove_cvref_t<A>>::Read(L, first + int(I))...};
                Call(std::get<I>(taken)...);
            }
            (std::index_sequence_for<A...>());
        }
        void Call(A... arguments) {
            struct Under {
                Ptr<Listeners> list;
                ~Under() {
                    if (--list->calls > 0 || !std::exchange(list->holes, false)) return;
                    std::erase_if(list->entries, [](const Function& entry) { return !entry; });
                }
            } under{Ptr<Listeners>(this)};
            ++calls;
            for (size_t i = 0, count = entries.size(); i < count; ++i) {
                Function function = entries[i];  // the list may grow meanwhile
                function(arguments...);
            }
        }
        void Take(const Function& function) {
            for (size_t i = entries.size(); i-- > 0;) {
                if (!entries[i] || !(entries[i] == function)) continue;
                if (calls == 0) return void(entries.erase(entries.begin() + long(i)));
                entries[i] = nullptr;
                return void(holes = true);
            }
        }
    };
    Listeners& List() const {
        if (!list_) list_ = Make<Listeners>();
        return *list_;
    }
    mutable Ptr<Listeners> list_;
};

template <class... A>
struct Convert<Event<A...>> {
    static const char* Name() {
        static const std::string name = "engine.Event of " + detail::FunctionText<void, A...>();
        return name.c_str();
    }
    static void Push(lua_State* L, const Event<A...>& value) { PushInstance(L, value.Shared().Get()); }
    static Event<A...> Read(lua_State*, int) {
        throw ScriptError("an event can't be replaced: use its Add and Remove");
    }
    static bool Matches(lua_State*, int) { return false; }
    static void Copy(Event<A...>&, const Event<A...>&, const CopyMap&) {}
    static void Clear(Event<A...>& event) { event.RemoveAll(); }
};
}  // namespace engine
