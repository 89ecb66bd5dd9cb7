/*
 * Collects timed pieces in one list per thread and writes them all as one JSON trace. Add touches
 * only the list of its own thread, which Mine creates and enters in a shared register on first
 * use; Start empties the lists, and Stop turns them into text and frees them. Whoever needs both
 * locks takes the register's before a thread's.
 */
#include "engine/base/samples.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/text.h"

namespace engine {
namespace {
struct Piece {
    const char* name;
    int64_t from, to;
};
/// What one thread recorded. Outlives it, for the file.
struct ThreadPieces {
    std::mutex lock;  // hardly ever waited for: only `Start` and `Stop` look in
    std::vector<Piece> pieces;
    int number = 0;
};
int64_t started = 0;
constexpr size_t mostPieces = 2'000'000;  // of a thread: some minutes

struct AllPieces {
    std::mutex lock;
    std::vector<std::shared_ptr<ThreadPieces>> threads;
};
AllPieces& All() {
    static auto* all = new AllPieces;  // threads may end after the statics
    return *all;
}
ThreadPieces& Mine() {
    // The register holds a second reference, so the pieces are still there for Stop when the
    // thread has ended. Entries are never removed, which keeps the numbers distinct.
    thread_local std::shared_ptr<ThreadPieces> mine = [] {
        auto made = std::make_shared<ThreadPieces>();
        std::lock_guard guard(All().lock);
        made->number = int(All().threads.size()) + 1;
        All().threads.push_back(made);
        return made;
    }();
    return *mine;
}
}  // namespace

int64_t Samples::Now() {
    return std::chrono::steady_clock::now().time_since_epoch().count();
}
void Samples::Add(const char* name, int64_t from, int64_t to) {
    // Mine may take the register's lock, so it comes before the thread's own is held; the other
    // way round could deadlock with Start or Stop.
    ThreadPieces& mine = Mine();
    std::lock_guard guard(mine.lock);
    if (mine.pieces.size() < mostPieces) mine.pieces.push_back({name, from, to});
}
void Samples::Start() {
    std::lock_guard guard(All().lock);
    for (auto& thread : All().threads) {
        std::lock_guard inner(thread->lock);
        // A Sample still open when Stop ran adds its piece afterwards; such leftovers go here.
        thread->pieces.clear();
    }
    started = Now();
    on_ = true;
}
bool Samples::Stop(const std::string& file) {
    on_ = false;
    std::string text = "{\"traceEvents\":[";
    bool first = true;
    std::lock_guard guard(All().lock);
    for (auto& thread : All().threads) {
        std::lock_guard inner(thread->lock);
        for (const Piece& piece : thread->pieces) {
            // The format counts in microseconds: a piece of 1500 ns gets a "dur" of 1.5.
            text += Print("{}\n{\"ph\":\"X\",\"pid\":1,\"tid\":{},\"name\":{},\"ts\":{},\"dur\":{}}", first ? "" : ",",
                          thread->number, Json(piece.name).Compact(), double(piece.from - started) / 1000,
                          double(piece.to - piece.from) / 1000);
            first = false;
        }
        // Unlike clear, the swap also gives the memory back.
        std::vector<Piece>().swap(thread->pieces);
    }
    return WriteFile(file, text + "\n]}\n");
}
}  // namespace engine
