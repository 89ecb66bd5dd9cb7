#pragma once
#include <condition_variable>
#include <mutex>
#include <thread>

/// Ends loops of scripts that never end by themselves: they would freeze the program without a word. When one call from
/// C++ has kept the main thread at work for `mostSeconds`, a thread of this class's own has the scripts' steps counted
/// from then on. After some millions more they get an error at the place where they are, as if they had raised it: a long
/// call that loads or builds in C++ meanwhile makes few steps. A script that catches the error and loops on gets it again.
///
/// Threads: made and ended on the main one. One interpreter at a time; for a second one it does nothing. Loops within
/// the functions of Lua's own libraries are not seen.
/// Example: LoopWatch watch(*lua);   // ends before its interpreter
namespace engine {

class Interpreter;

class LoopWatch {
public:
    explicit LoopWatch(Interpreter& interpreter);
    ~LoopWatch();
    LoopWatch(const LoopWatch&) = delete;
    static inline double mostSeconds = 10;  // of the main thread's processor time

private:
    void Watch(clockid_t clock);
    pthread_t main_;
    std::mutex lock_;
    std::condition_variable ending_;
    bool ended_ = false;
    std::thread thread_;
};
}  // namespace engine
