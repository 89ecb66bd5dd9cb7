/*
 * Times named pieces of code and adds the times up by name and detail text; it also numbers texts
 * and offers counters to scripts. BeginSample takes a place from the chain of free ones in
 * m_Samples; EndSample books the time to the place's Record and puts the place back. m_IDs keeps
 * the open ids, so that an end without an id closes the newest.
 */
#include "core/profiler.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

#include "engine/base/frame_samples.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace Framework {

/// The records found last, by where their texts lie: most samples are opened from the same few places again and again.
static FunctionProfiler::Record* lately[256];

FunctionProfiler::Record* FunctionProfiler::Find(std::string_view name, std::string_view info) {
    // Only addresses pick the place, so the texts are compared below: others may share the place
    // or later lie at the same address.
    size_t place = (size_t(info.data()) ^ size_t(info.data()) >> 8 ^ size_t(name.data()) >> 4) % std::size(lately);
    Record*& found = lately[place];
    if (found && found->info == info && found->name == name) return found;
    Record& record = records_[name][info];
    if (record.name.empty()) record.name = name, record.info = info;
    return found = &record;
}

void FunctionProfiler::ClearAll() {
    // Open samples and the quick table point into records_, so both let go before it is emptied.
    for (Sample& sample : m_Samples) sample.record = nullptr;
    std::fill(std::begin(lately), std::end(lately), nullptr);
    records_.clear();
}

// To be called only when no free place is left, since m_FreeIndex is overwritten. Grow(100) after
// the first 1000 links 1000 to 1001 and so on up to 1099, which holds -1.
void FunctionProfiler::Grow(size_t count) {
    // The new places form a chain; the last one ends it.
    size_t first = m_Samples.size();
    m_Samples.resize(first + count);
    for (size_t i = first; i < m_Samples.size(); ++i)
        m_Samples[i].nextFreeIndex = i + 1 < m_Samples.size() ? int32_t(i + 1) : -1;
    m_FreeIndex = int32_t(first);
}

size_t FunctionProfiler::SampleCount() {
    return m_Samples.size();
}

int32_t FunctionProfiler::BeginSample(std::string_view name, std::string_view info) {
    // Growing may move the samples, so it comes before the reference is taken.
    if (m_FreeIndex < 0) Grow(m_Samples.empty() ? 1000 : 100);
    int32_t id = m_FreeIndex;
    Sample& sample = m_Samples[size_t(id)];
    m_FreeIndex = sample.nextFreeIndex;
    sample.open = true;
    sample.record = Find(name, info);
    // Read late, so that the search for the record isn't timed.
    sample.start = engine::Ticks();
    m_IDs.push_back(id);
    return id;
}

void FunctionProfiler::EndSample(int32_t id) {
    if (id == -1 && !m_IDs.empty()) id = m_IDs.back();
    if (id < 0 || size_t(id) >= m_Samples.size() || !m_Samples[size_t(id)].open) return;
    Sample& sample = m_Samples[size_t(id)];
    // ClearAll leaves open samples without a record; they count nothing, but their place still
    // returns to the chain.
    if (Record* record = sample.record) {
        static const double tick = engine::SecondsOf(int64_t(1) << 32) / double(int64_t(1) << 32);
        int64_t now = engine::Ticks();
        auto elapsed = float(double(now - sample.start) * tick);
        if (engine::FrameSamples::Recording()) [[unlikely]]
            engine::FrameSamples::Add(record->name, record->info, sample.start, now);
        ++record->count;
        record->totalTime += elapsed;
        record->maxTime = std::max(record->maxTime, elapsed);
    }
    sample.open = false;
    sample.nextFreeIndex = m_FreeIndex;
    m_FreeIndex = id;
    // Nested samples end from the back. Otherwise the id is cut out: with 3, 5 and 8 open, ending
    // 5 leaves 3 and 8. An open id is always in the list, so the search finds it.
    if (m_IDs.back() == id)
        m_IDs.pop_back();
    else
        m_IDs.erase(std::find(m_IDs.rbegin(), m_IDs.rend(), id).base() - 1);
}

void ProfilerEx::BeginSample(std::string_view name, std::string_view info) {
    // Thrown before anything is opened; a Scope whose constructor throws runs no destructor, so no
    // outer sample is closed by mistake.
    if (name.empty()) throw std::invalid_argument("Argument should be a valid string. (name)");
    FunctionProfiler::BeginSample(name, info);
}
void ProfilerEx::EndSample() {
    FunctionProfiler::EndSample();
}

// --- texts as numbers -----------------------------------------------------------------------------------------------

namespace {
struct TextPool {
    std::deque<std::string> m_Pool;  // texts never move
    std::unordered_map<std::string_view, int32_t> m_String2ID;
};
TextPool& TheTextPool() {
    // Never deleted, so it can still be used while static objects are destroyed at exit.
    static auto* pool = new TextPool;
    return *pool;
}
}  // namespace

int32_t StringPool::ToID(std::string_view str) {
    TextPool& pool = TheTextPool();
    if (auto known = pool.m_String2ID.find(str); known != pool.m_String2ID.end()) return known->second;
    auto id = int32_t(pool.m_Pool.size());
    // The key must view the pooled copy, as the caller's text may be gone later. The id is taken
    // beforehand because adding changes the size.
    pool.m_String2ID.emplace(pool.m_Pool.emplace_back(str), id);
    return id;
}
const std::string& StringPool::Get(int32_t id) {
    TextPool& pool = TheTextPool();
    if (id < 0 || size_t(id) >= pool.m_Pool.size())
        throw std::out_of_range(engine::Print("StringPool has no text {}", id));
    return pool.m_Pool[size_t(id)];
}

DESCRIBE(StringPool) {
    type.Summary("Texts as small numbers, for operations that scripts call in every frame.");
    type.Statics<&StringPool::ToID, &StringPool::Get>();
}
static std::map<std::string, Counter::Counts> GetCounts() {
    return {Counter::counts.begin(), Counter::counts.end()};
}
/// Groups that were there keep their place.
static void SetCounts(const std::map<std::string, Counter::Counts>& wanted) {
    NamedInOrder<Counter::Counts> counts;
    // Groups in the order B, A that are set from A, B, C come out as B, A, C; one that `wanted`
    // lacks is dropped.
    for (auto& [name, old] : Counter::counts)
        if (auto kept = wanted.find(name); kept != wanted.end()) counts[name] = kept->second;
    for (auto& [name, group] : wanted) counts[name] = group;
    Counter::counts = std::move(counts);
}
DESCRIBE(Counter) {
    type.StaticProperty<&GetCounts, &SetCounts>("counts");
}
}  // namespace Framework

GROWS(Framework::FunctionProfiler::m_Samples);
GROWS(Framework::FunctionProfiler::m_IDs);
GROWS(Framework::FunctionProfiler::records_);
GROWS(Framework::Counter::counts);
