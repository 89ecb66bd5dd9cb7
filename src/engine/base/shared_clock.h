#pragma once
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <csignal>
#include <stdexcept>
#include <string>
#include <thread>

/// The time of programs that step their own clocks and belong together: two played clients, and the server between
/// them. It stands where the slowest of them is, however fast or slowly the machine runs them. They share it by a file.
///
///     SharedClock clock(file);  clock.Join();        // each client
///     ... clock.Step(0.1);                           // after each frame; waits until the others are there, too
///     SharedClock clock(file);  ... clock.Now();     // the server, in seconds
///
/// Whoever ends, or is killed, keeps nobody waiting. Threads: one.
namespace engine {

class SharedClock {
public:
    explicit SharedClock(const std::string& path) : file_(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644)) {
        void* room = MAP_FAILED;
        if (file_ >= 0 && ftruncate(file_, sizeof(Member) * most) == 0)
            room = mmap(nullptr, sizeof(Member) * most, PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
        if (room == MAP_FAILED) throw std::runtime_error("can't share a clock by the file " + path);
        members_ = static_cast<Member*>(room);
    }
    ~SharedClock() {
        if (own_) own_->process = 0;
        munmap(members_, sizeof(Member) * most);
        close(file_);
    }
    SharedClock(const SharedClock&) = delete;

    double Now() const {
        double slowest = 1e300, latest = 0;
        for (int i = 0; i < most; ++i) {
            latest = std::max(latest, members_[i].time.load());
            if (members_[i].Lives()) slowest = std::min(slowest, members_[i].time.load());
        }
        return std::min(slowest, latest);
    }

    void Join() {
        flock(file_, LOCK_EX);
        const double now = Now();
        own_ = std::find_if_not(members_, members_ + most, [](const Member& member) { return member.Lives(); });
        if (own_ == members_ + most) throw std::runtime_error("too many share one clock");
        own_->time = now;
        own_->process = getpid();
        flock(file_, LOCK_UN);
    }
    void Step(double seconds) {
        own_->time = own_->time + seconds;
        while (own_->time > Now() + seconds) std::this_thread::sleep_for(std::chrono::microseconds(500));
    }

private:
    struct Member {  // zeros: nobody
        std::atomic<int32_t> process;
        std::atomic<double> time;
        bool Lives() const { return process != 0 && kill(process, 0) == 0; }
    };
    static constexpr int most = 4;
    const int file_;
    Member* members_;
    Member* own_ = nullptr;
};
}  // namespace engine
