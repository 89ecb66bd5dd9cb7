// The designers' tools beside plain code: a way over a large grid, numbers into both archives.
#include <charconv>
#include <cstring>
#include <memory>
#include <queue>

#include "measure.h"
#include "tools/archive/binary_archive.h"
#include "tools/archive/text_archive.h"
#include "tools/grid_path.h"

using Framework::Direction8;
using glm::ivec2;

constexpr int kSide = 1000;
constexpr ivec2 kGoal{999, 400};
/// Exact for steps of 10 and 14.
static int Estimate(ivec2 point) {
    ivec2 way = glm::abs(kGoal - point);
    return 10 * std::max(way.x, way.y) + 4 * std::min(way.x, way.y);
}

struct FreeGrid final : Framework::AStarMethod {
    // Odd directions cost 14 and even ones 10, the costs that Estimate counts on.
    int GetG(ivec2, Direction8 direction) override { return int(direction) % 2 ? 14 : 10; }
    int GetH(ivec2 point) override { return Estimate(point); }
    // Left open so that main can set it to 0 for the second grid.
    int turn = 5;
    int GetGOnTurn() override { return turn; }
    // Only the edges stop the way; no cell within is blocked.
    bool CanMove(ivec2, ivec2 next) override { return next.x >= 0 && next.y >= 0 && next.x < kSide && next.y < kSide; }
    bool IsArrive(ivec2 point) override { return point == kGoal; }
};

/// The textbook's search over an array of cells, without turns and without callbacks.
struct PlainSearch {
    struct Cell {
        // `place` is the cell's index in the heap, -1 until it is first reached; a `parent` of -1
        // ends the way at the start.
        int g = 0, f = 0, parent = -1, place = -1;
        bool closed = false;
    };
    std::vector<Cell> cells = std::vector<Cell>(kSide * kSide);
    std::vector<int> heap;

    // Writes the heap and the cell's `place` together, as Run finds a cell to raise by its
    // `place`.
    void Put(size_t at, int cell) { heap[at] = cell, cells[size_t(cell)].place = int(at); }
    void Up(size_t at, int cell) {
        for (; at > 0 && cells[size_t(cell)].f < cells[size_t(heap[(at - 1) / 2])].f; at = (at - 1) / 2)
            Put(at, heap[(at - 1) / 2]);
        Put(at, cell);
    }
    // Moves the last entry into the gap at the top and lets it sink. The heap must not be empty.
    // The popped cell keeps an old `place`, so Run has to mark it closed.
    int Pop() {
        int top = heap[0], last = heap.back();
        heap.pop_back();
        size_t at = 0;
        for (size_t child; (child = at * 2 + 1) < heap.size(); at = child) {
            if (child + 1 < heap.size() && cells[size_t(heap[child + 1])].f < cells[size_t(heap[child])].f) ++child;
            if (cells[size_t(last)].f <= cells[size_t(heap[child])].f) break;
            Put(at, heap[child]);
        }
        if (!heap.empty()) Put(at, last);
        return top;
    }
    // Good for one run, as the cells are not reset; main makes a new search each time, and the
    // making is timed too.
    size_t Run() {
        heap.push_back(0);
        Put(0, 0);
        while (!heap.empty()) {
            int from = Pop();
            cells[size_t(from)].closed = true;
            int x = from % kSide, y = from / kSide;
            if (ivec2(x, y) == kGoal) break;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    ivec2 next(x + dx, y + dy);
                    if ((!dx && !dy) || next.x < 0 || next.y < 0 || next.x >= kSide || next.y >= kSide) continue;
                    int to = next.y * kSide + next.x, g = cells[size_t(from)].g + (dx && dy ? 14 : 10);
                    Cell& cell = cells[size_t(to)];
                    // Closed cells are final, and a cell already reached is taken again only if
                    // this way is cheaper. Its `f` can then only fall, so moving it up is enough.
                    if (cell.closed || (cell.place >= 0 && g >= cell.g)) continue;
                    cell.g = g, cell.f = g + Estimate(next), cell.parent = from;
                    if (cell.place < 0) heap.push_back(to), cell.place = int(heap.size()) - 1;
                    Up(size_t(cell.place), to);
                }
        }
        size_t length = 0;
        // Counts the cells from the goal back to the start, both included: 999 steps make 1,000.
        for (int at = kGoal.y * kSide + kGoal.x; at >= 0; at = cells[size_t(at)].parent) ++length;
        return length;
    }
};

int main() {
    FreeGrid grid, straight;
    straight.turn = 0;
    std::vector<ivec2> path;
    [[maybe_unused]] size_t plainLength = 0;
    auto [turns, none] = bench::Best(
        40,
        [&] {
            Framework::AStar::Search({0, 0}, path, &grid);
        },
        [&] {
            Framework::AStar::Search({0, 0}, path, &straight);
        });
    bench::Verdict("a way over 1,000 x 1,000 cells with turn costs, and without", turns / none, 4);
    double plain = bench::Best(40, [&] { plainLength = PlainSearch().Run(); });
    std::printf("  %.2f and %.2f ms; %.2f ms for one that knows the whole grid and its costs beforehand\n",
                turns * 1000, none * 1000, plain * 1000);

    std::vector<float> numbers(1 << 20), back;
    for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = float(i) * 0.37f;
    size_t size = numbers.size() * sizeof(float);
    std::unique_ptr<char[]> copy;
    auto [written, copied] = bench::Best(
        100,
        [&] {
            // A new archive each round, so it pays for its memory as the copy beside it does.
            CSerialize archive(SerializeType::write);
            archive.Write(numbers);
        },
        [&] { copy.reset(new char[size]), std::memcpy(copy.get(), numbers.data(), size); });
    bench::Verdict("writing an array of 4 MB against a plain copy", written / copied, 2);
    CSerialize archive(SerializeType::write);
    archive.Write(numbers);
    auto [read, copiedAgain] = bench::Best(
        100,
        [&] {
            back = {};
            CSerialize(SerializeType::read, archive.Written()).Read(back);
        },
        [&] { copy.reset(), copy.reset(new char[size]), std::memcpy(copy.get(), numbers.data(), size); });
    bench::Verdict("reading it", read / copiedAgain, 2);

    // 20 MB, made beforehand; 200,000 numbers of at most 32 characters need 6.4 MB.
    std::string text(size_t(20) << 20, '\0');
    auto [lines, digits] = bench::Best(
        20,
        [&] {
            SerializeText to(SerializeType::write);
            for (size_t i = 0; i < 200000; ++i) to.Write("number", numbers[i]);
        },
        [&] {
            char* at = text.data();
            for (size_t i = 0; i < 200000; ++i)
                at = std::to_chars(at, at + 32, numbers[i], std::chars_format::general, 7).ptr;
        });
    bench::Verdict("writing lines of text against to_chars alone", lines / digits, 1.5);
}
