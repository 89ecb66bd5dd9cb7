#pragma once
#include <atomic>
#include <cstdint>
#include <string>

/// Named pieces of time, on all threads, for finding out where a frame went. While nobody records, one costs a test of
/// a flag. The file is JSON in the trace-event format, which common viewers open; the command `framesamples` reads it.
/// Threads: any; `Start` and `Stop` from the main one.
/// Example:
///     Sample sample("make the map");          // to the end of the scope; the name must live on, as a literal does
namespace engine {

class Samples {
public:
    static bool On() { return on_.load(std::memory_order_relaxed); }
    static void Start();
    /// Writes what was recorded since `Start`. False when the file can't be written.
    static bool Stop(const std::string& file);
    static int64_t Now();  // nanoseconds
    static void Add(const char* name, int64_t from, int64_t to);

private:
    static inline std::atomic<bool> on_ = false;
};

class Sample {
public:
    explicit Sample(const char* name) : name_(Samples::On() ? name : nullptr), from_(name_ ? Samples::Now() : 0) {}
    ~Sample() {
        if (name_) Samples::Add(name_, from_, Samples::Now());
    }
    Sample(const Sample&) = delete;
    Sample& operator=(const Sample&) = delete;

private:
    const char* name_;
    int64_t from_;
};
}  // namespace engine
