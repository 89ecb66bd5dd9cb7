#include "engine/scene/script_waits.h"

#include <unordered_map>

#include "engine/scene/clock_wait.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/script/limits.h"

namespace engine {
namespace {

class ScriptRoutine;

/// Shared by the functions of one interpreter.
struct Waits {
    Ref<Component> host;
    std::unordered_map<lua_State*, ScriptRoutine*> routines;  // those whose coroutine is under way
};
using SharedWaits = std::shared_ptr<Waits>;

/// A Lua coroutine as something that the engine's routines can run and wait for.
class ScriptRoutine final : public Steppable {
public:
    /// With `arguments` on its stack it is started by the first step; -1: it is under way already.
    ScriptRoutine(SharedWaits waits, ScriptRef coroutine, lua_State* thread, int arguments, bool ours)
        : waits_(std::move(waits)),
          coroutine_(std::move(coroutine)),
          thread_(thread),
          arguments_(arguments),
          ours_(ours) {
        this->waits_->routines[thread] = this;
    }
    ~ScriptRoutine() override { Leave(); }

    void Wait(ClockWait what, Ptr<Steppable> other = nullptr) {
        wait_ = what, inner_ = std::move(other), asked_ = true;
    }

    bool Step() override {
        if (done_ || running_) return !done_;
        if (adopted) return adopted = false, true;  // it is only just about to wait
        if (!coroutine_) return End();              // the interpreter has closed
        bool first = arguments_ >= 0;
        if (!first && lua_status(thread_) != LUA_YIELD) {
            // A script resumed it to its end, or it runs right now, as one that is just about to wait does.
            lua_Debug frame;
            if (!lua_getstack(thread_, 0, &frame)) return End();
            return Wait(ClockWait::For(ClockWait::Frame)), true;
        }
        Ptr<ScriptRoutine> keep(this);
        inner_ = nullptr, wait_ = {}, asked_ = false;
        int given = std::exchange(arguments_, -1);
        try {
            detail::ScriptCall call(coroutine_);  // counts against endless recursion, and keeps the state until it ends
            running_ = true;
            const bool yielded = call.Resume(thread_, first ? given : 0);
            running_ = false;
            if (!coroutine_) return End();  // it closed its own interpreter
            if (yielded) {
                if (asked_) return true;
                if (!ours_) return End();  // the script keeps it and goes on with it by itself
                lua_settop(thread_, 0);
                return Wait(ClockWait::For(ClockWait::Frame)), true;
            }
        } catch (const ScriptError& error) {
            running_ = false;
            LogException(error);
            Interpreter* home = coroutine_.Home();
            End();
            if (!home || !dynamic_cast<const MemoryError*>(&error)) return false;
            CollectAfterGrowth(home->State());
            // Who has started it just now holds it, and all that has grown, until he returns.
            if (detail::runningState)
                World::Current().Queue([globals = home->Globals()] {
                    if (Interpreter* there = globals.Home()) CollectAfterGrowth(there->State());
                });
            return false;
        }
        return End();
    }
    bool StepByHand() override { return !running_ && Step(); }
    Ptr<Steppable> Inner() override { return inner_; }
    bool Over() override { return wait_.Over(); }
    bool Done() const override { return done_; }
    Moment When() const override { return wait_.When(); }

    bool adopted = false;

private:
    bool End() {
        done_ = true;
        Leave();
        coroutine_.Release();
        return false;
    }
    void Leave() {
        auto mine = waits_->routines.find(thread_);
        if (mine != waits_->routines.end() && mine->second == this) waits_->routines.erase(mine);
    }

    SharedWaits waits_;
    ScriptRef coroutine_;
    lua_State* thread_;
    int arguments_;  // for the first step; -1 afterwards
    bool ours_;      // only this routine resumes it
    bool running_ = false, done_ = false;
    bool asked_ = false;  // the last step ended with engine.wait
    ClockWait wait_;
    Ptr<Steppable> inner_;
};

Waits& WaitsOf(lua_State* L) {
    return **static_cast<SharedWaits*>(lua_touserdata(L, lua_upvalueindex(1)));
}

/// What the script wants to wait for. Requests are no routines themselves, but have one to wait for.
Ptr<Steppable> ReadWaited(lua_State* L, int index) {
    Instance* given =
        HoldsInstance(L, index, TypeFor<Instance>()) ? ReadInstance(L, index, TypeFor<Instance>()) : nullptr;
    const Field* wait = given && !dynamic_cast<Steppable*>(given) ? TypeOf(*given).FindField("enumerator") : nullptr;
    if (!wait) return Read<Steppable*>(L, index);
    wait->Push(L, given);
    Ptr<Steppable> waited = Read<Steppable*>(L, -1);
    lua_pop(L, 1);
    return waited;
}

Component& HostOf(lua_State* L) {
    Component* host = WaitsOf(L).host.Get();
    if (!host || !host->Owner().Active()) throw ScriptError("coroutines can't wait any more: their host has ended");
    return *host;
}

int StartCoroutine(lua_State* L) {  // function, arguments
    return detail::Guarded(L, [L] {
        if (!lua_isfunction(L, 1))
            throw ScriptError(Print("engine.start wants a function, not {}", luaL_typename(L, 1)));
        Component& host = HostOf(L);
        int arguments = lua_gettop(L) - 1;
        lua_State* thread = lua_newthread(L);
        ScriptRef coroutine(L, -1);
        lua_insert(L, 1);
        lua_xmove(L, thread, arguments + 1);
        auto& waits = *static_cast<SharedWaits*>(lua_touserdata(L, lua_upvalueindex(1)));
        auto run =
            host.StartRoutine(Ptr<Steppable>(new ScriptRoutine(waits, std::move(coroutine), thread, arguments, true)));
        PushInstance(L, run.Get());
        return 1;
    });
}

int WaitInCoroutine(lua_State* L) {  // what
    if (!lua_isyieldable(L)) {
        return detail::Guarded(L, [L]() -> int {
            bool main = lua_pushthread(L);
            throw ScriptError(
                main ? "engine.wait can't suspend this function: run it with engine.start(function() ... end)"
                     : "engine.wait can't suspend a function that the client called; start a coroutine in it with "
                       "engine.start");
        });
    }
    detail::Guarded(L, [L] {
        Component& host = HostOf(L);
        Waits& waits = WaitsOf(L);
        ClockWait wait;
        Ptr<Steppable> other;
        if (lua_type(L, 1) == LUA_TNUMBER) {
            double seconds = lua_tonumber(L, 1);
            if (seconds != seconds)
                throw ScriptError("engine.wait got a number that is none (0/0): it would never end");
            wait = ClockWait::For(ClockWait::GameTime, seconds);
        } else if (lua_type(L, 1) == LUA_TSTRING) {
            std::string_view moment = lua_tostring(L, 1);
            if (moment == "fixedStep")
                wait = ClockWait::For(ClockWait::FixedStep);
            else if (moment == "frameEnd")
                wait = ClockWait::For(ClockWait::FrameEnd);
            else
                throw ScriptError(Print("engine.wait knows \"fixedStep\" and \"frameEnd\", not \"{}\"", moment));
        } else if (lua_isnil(L, 1)) {
            throw ScriptError("engine.wait got nil; for the next frame leave the argument out");
        } else if (lua_isnone(L, 1)) {
            wait = ClockWait::For(ClockWait::Frame);
        } else {
            try {
                other = ReadWaited(L, 1);
            } catch (const ScriptError& error) {
                throw ScriptError(
                    Print("engine.wait takes seconds, a moment, or what is under way: it {}", error.what()));
            }
        }
        auto known = waits.routines.find(L);
        if (known != waits.routines.end()) {
            known->second->Wait(wait, other);
        } else {
            // A coroutine that the script made itself: from this wait on the host goes on with it.
            lua_pushthread(L);
            ScriptRef coroutine(L, -1);
            auto& shared = *static_cast<SharedWaits*>(lua_touserdata(L, lua_upvalueindex(1)));
            Ptr<ScriptRoutine> routine(new ScriptRoutine(shared, std::move(coroutine), L, -1, false));
            routine->adopted = true;
            routine->Wait(wait, other);
            host.StartRoutine(Ptr<Steppable>(routine));
        }
        lua_settop(L, 0);
        return 0;
    });
    return lua_yield(L, 0);
}
}  // namespace

void OpenWaits(Interpreter& lua, Component& host) {
    lua_State* L = lua.State();
    lua_getglobal(L, "engine");
    new (lua_newuserdata(L, sizeof(SharedWaits))) SharedWaits(new Waits{&host, {}});
    lua_newtable(L);
    lua_pushcfunction(L, [](lua_State* L) {
        static_cast<SharedWaits*>(lua_touserdata(L, 1))->~SharedWaits();
        return 0;
    });
    lua_setfield(L, -2, "__gc");
    lua_setmetatable(L, -2);
    lua_pushvalue(L, -1);
    lua_pushcclosure(L, &StartCoroutine, 1);
    lua_setfield(L, -3, "start");
    lua_pushcclosure(L, &WaitInCoroutine, 1);
    lua_setfield(L, -2, "wait");
    lua_pop(L, 1);
}

Ptr<FrameEvents> OpenFrameEvents(Interpreter& lua) {
    auto events = Make<FrameEvents>();
    LuaTable names = lua.Table("engine");
    names.Set("onFrame", Value(events->onFrame.Shared()));
    names.Set("onLateFrame", Value(events->onLateFrame.Shared()));
    names.Set("onFixedStep", Value(events->onFixedStep.Shared()));
    return events;
}

DESCRIBE(RoutineRun) {
    type.Base<Steppable>();
    type.Summary("A coroutine or routine under way, as engine.start gives it.");
    type.Methods<&RoutineRun::Stop>();
}
DESCRIBE(ScriptLooper) {
    type.Base<Component>();
    type.Summary("Calls the functions that scripts added to engine.onFrame and its kin.");
}
}  // namespace engine
