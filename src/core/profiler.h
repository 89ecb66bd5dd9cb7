#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Timing samples round costly calls, the table of interned texts, and plain counters.
/// Threads: main thread.
/// Example:
///     ProfilerEx::Scope sample("LoadAsset", path);     // until the end of the block
///     int id = StringPool::ToID("PlayerBody/Head");
namespace Framework {

/// Values by name, in the order in which they were made. They never move.
template <class T>
class NamedInOrder {
public:
    using Entry = std::pair<const std::string, T>;
    NamedInOrder() = default;
    NamedInOrder(NamedInOrder&&) = default;
    NamedInOrder& operator=(NamedInOrder&&) = default;
    /// None when there is none yet.
    T* Find(std::string_view name) const {
        auto found = places_.find(name);
        return found == places_.end() ? nullptr : &found->second->second;
    }
    T& operator[](std::string_view name) {
        if (T* known = Find(name)) return *known;
        Entry& made = entries_.emplace_back(std::string(name), T());
        places_.emplace(made.first, &made);
        return made.second;
    }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }
    size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }
    void clear() { places_.clear(), entries_.clear(); }

private:
    std::deque<Entry> entries_;
    std::map<std::string_view, Entry*> places_;
};

class FunctionProfiler {
public:
    struct Record {
        std::string name, info;
        int32_t count = 0;
        float maxTime = 0, totalTime = 0;  // seconds
    };
    using Records = NamedInOrder<Record>;  // by detail text
    static const NamedInOrder<Records>& name2Records() { return records_; }

    /// The id of the open sample.
    static int32_t BeginSample(std::string_view name, std::string_view info);
    /// Without an id the one opened last; one that is not open is ignored.
    static void EndSample(int32_t id = -1);
    /// What is open then isn't counted any more.
    static void ClearAll();
    /// Places for open samples, in use or not.
    static size_t SampleCount();

    class Scope {
    public:
        Scope(std::string_view name, std::string_view info) : m_ID(BeginSample(name, info)) {}
        ~Scope() { EndSample(m_ID); }
        Scope(const Scope&) = delete;

    private:
        int32_t m_ID;
    };

private:
    struct Sample {
        int32_t nextFreeIndex;
        bool open = false;
        Record* record = nullptr;
        int64_t start = 0;  // engine::Ticks
    };
    static Record* Find(std::string_view name, std::string_view info);
    static void Grow(size_t count);
    static inline std::vector<Sample> m_Samples;
    static inline int32_t m_FreeIndex = -1;
    static inline std::vector<int32_t> m_IDs;  // of the open ones, in order of opening
    static inline NamedInOrder<Records> records_;
};

/// Samples for the function profiler and for whatever engine profiler listens.
class ProfilerEx {
public:
    static constexpr bool enableFunctionProfiler = true, enableEngineProfiler = true;
    /// Throws std::invalid_argument for an empty name; nothing is open then.
    static void BeginSample(std::string_view name, std::string_view info = {});
    static void EndSample();

    class Scope {
    public:
        Scope(std::string_view name, std::string_view info = {}) { BeginSample(name, info); }
        ~Scope() { EndSample(); }
        Scope(const Scope&) = delete;
    };
};

/// Texts as small numbers, so that scripts needn't make a text for each call.
class StringPool {
public:
    static int32_t ToID(std::string_view str);
    /// Throws for a number that was never given out. The text stays where it is.
    static const std::string& Get(int32_t id);
};

/// How often things happened, by group and entry; the debug panels show them.
struct Counter {
    using Counts = std::map<std::string, int32_t>;
    static inline NamedInOrder<Counts> counts;
};
}  // namespace Framework
