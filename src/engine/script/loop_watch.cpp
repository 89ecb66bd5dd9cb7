#include "engine/script/loop_watch.h"

#include <pthread.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <ctime>
#include <lua.hpp>

#include "engine/script/interpreter.h"

namespace engine {
namespace {

detail::CallState* watched = nullptr;  // main thread
std::atomic<uint32_t> endless = 0;     // the number of the call that takes too long
int errors = 0;                        // that it got so far
struct sigaction compiledCode;         // LuaJIT's own part of the signal

bool IsOver() {
    return !watched || watched->depth == 0 || watched->calls != endless;
}

/// Counts in LuaJIT's interpreter: compiled loops have no counter.
void Count(lua_State* L, lua_Debug*) {
    constexpr int steps = 10'000'000;
    if (IsOver()) {
        lua_sethook(L, nullptr, 0, 0);
        luaJIT_setmode(L, 0, LUAJIT_MODE_ENGINE | LUAJIT_MODE_ON);
        return;
    }
    if (errors++ == 0) {
        luaJIT_setmode(L, 0, LUAJIT_MODE_ENGINE | LUAJIT_MODE_FLUSH);
        luaJIT_setmode(L, 0, LUAJIT_MODE_ENGINE | LUAJIT_MODE_OFF);
        lua_sethook(L, &Count, LUA_MASKCOUNT, steps);
        return;
    }
    lua_sethook(L, &Count, LUA_MASKCOUNT, errors < 5 ? steps : 1);
    luaL_where(L, 0);
    lua_pushfstring(L, "stopped after %d seconds without a frame: does a loop here never end?",
                    int(LoopWatch::mostSeconds));
    lua_concat(L, 2);
    lua_error(L);
}

void OnSignal(int number) {
    if (!IsOver()) errors = 0, lua_sethook(watched->main, &Count, LUA_MASKCOUNT, 1);
    compiledCode.sa_handler(number);
}

double Seconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}
}  // namespace

LoopWatch::LoopWatch(Interpreter& interpreter) : main_(pthread_self()) {
    clockid_t clock;
    if (watched || pthread_getcpuclockid(main_, &clock)) return;
    // Compiled loops look at no hook, but at each line at a mark of LuaJIT's profiler, once that has begun. Its own signals
    // come after weeks.
    luaJIT_profile_start(
        interpreter.State(), "li2000000000", [](void*, lua_State*, int, int) {}, nullptr);
    sigaction(SIGPROF, nullptr, &compiledCode);
    if (compiledCode.sa_handler == SIG_DFL || compiledCode.sa_handler == SIG_IGN) return;
    struct sigaction ours = compiledCode;
    ours.sa_handler = &OnSignal;
    sigaction(SIGPROF, &ours, nullptr);
    watched = interpreter.call_;
    thread_ = std::thread([this, clock] { Watch(clock); });
}
LoopWatch::~LoopWatch() {
    if (!thread_.joinable()) return;
    {
        std::lock_guard guard(lock_);
        ended_ = true;
    }
    ending_.notify_all();
    thread_.join();
    luaJIT_profile_stop(watched->main);
    watched = nullptr;
}

void LoopWatch::Watch(clockid_t clock) {
    uint32_t call = 0;
    double begun = 0;
    std::unique_lock guard(lock_);
    while (!ending_.wait_for(guard, std::chrono::milliseconds(200), [this] { return ended_; })) {
        const uint32_t now = watched->calls;
        if (now != call) {
            call = now, begun = Seconds(clock);
        } else if (Seconds(clock) - begun > mostSeconds && endless != call) {
            endless = call;
            pthread_kill(main_, SIGPROF);
        }
    }
}
}  // namespace engine
