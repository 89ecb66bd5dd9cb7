/*
 * Finds ways over a grid with A* and converts between eight directions, offsets and angles.
 * AStar::Search makes a GridSearch, whose heap hands out the open cell with the smallest sum of
 * cost and estimate; a popped cell is closed and its eight neighbours are tested. Cells remember
 * the direction that reached them, and WayBack follows these from the end to the start. Blocks of
 * cells are made when first asked for, so walls and limits come from the caller's CanMove and
 * maxStep alone.
 */
#include "tools/grid_path.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <memory>
#include <stdexcept>
#include <unordered_map>
#include <utility>

namespace Framework {
using glm::ivec2;

// In the order of Direction8, clockwise from up. Other code relies on it: odd places are
// diagonals, four places on lies the opposite, and Cell::step is an index into it.
static constexpr ivec2 directionOffsets[] = {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};

// --- directions ------------------------------------------------------------------------------------------------------

static bool IsDirection(Direction8 direction) {
    return direction >= Direction8::Up && direction < Direction8::Max;
}
ivec2 Direction8Utility::GetDirectionOffset(Direction8 direction) {
    return IsDirection(direction) ? directionOffsets[int(direction)] : ivec2(0);
}
bool Direction8Utility::IsDiagonal(Direction8 direction) {
    return !IsDirection(direction) || int(direction) % 2 == 1;
}
Direction8 Direction8Utility::GetOppositeDirection(Direction8 direction) {
    return IsDirection(direction) ? Direction8((int(direction) + 4) % 8) : Direction8::Max;
}
/// From 0 to 360, against the clock.
static Direction8 DirectionOfSector(float angle) {
    constexpr Direction8 sectors[] = {Direction8::Right, Direction8::RightUp,  Direction8::Up,   Direction8::LeftUp,
                                      Direction8::Left,  Direction8::LeftDown, Direction8::Down, Direction8::RightDown};
    return angle >= 0 && angle < 360 ? sectors[int(angle / 45)] : Direction8::RightDown;
}
Direction8 Direction8Utility::GetDirectionByOffset(float x, float y) {
    // Half a sector is added so that each direction lies in the middle of its 45 degrees: (1, 1)
    // gives 45 + 22.5 = 67.5, sector 1, RightUp. (0, 0) gives Right.
    float angle = std::atan2(y, x) * 57.29578f + 22.5f;
    return DirectionOfSector(angle < 0 ? angle + 360 : angle >= 360 ? angle - 360 : angle);
}
Direction8 Direction8Utility::GetDirectionByAngle(float angle) {
    angle = std::fmod(angle, 360.0f);
    // A tiny negative angle plus 360 can round to 360 itself, which the next line takes as 0.
    if (angle < 0) angle += 360;
    return DirectionOfSector(angle == 360 ? 0 : angle);
}
float Direction8Utility::GetAngleByDirection(Direction8 dir) {
    // Not the inverse of GetDirectionByAngle: Right gives 90 here, while 90 there gives Up.
    return IsDirection(dir) ? float(dir) * 45 : 0;
}
glm::vec2 Direction8Utility::GetPointByDirection(Direction8 dir) {
    return IsDirection(dir) ? glm::vec2(GetDirectionOffset(dir)) * 0.5f + 0.5f : glm::vec2(0);
}

// --- the search ------------------------------------------------------------------------------------------------------

namespace {
/// Most of the time goes into waiting for memory, as the search jumps along a wide front: cells are small, and lie in
/// blocks of 16 by 16, so that neighbours are near.
class GridSearch {
public:
    GridSearch(AStarMethod& method, ivec2 start) : method_(method), start_(start) {
        heap_.reserve(1024);
        uint32_t id = Find(start);
        CellOf(id).cost = 0;
        Open(id, start);
    }
    /// True when a goal was found.
    bool Run(int maxStep) {
        // found_ counts opened cells, the start among them, and is looked at only between rounds,
        // so the last round can go past maxStep.
        while (!arrived_ && !heap_.empty() && (maxStep <= 0 || found_ <= maxStep)) {
            uint32_t id = Pop();
            Cell& cell = CellOf(id);
            ivec2 tile = TileOf(id);
            // Closing overwrites the cost, so it is taken out in the same step. Closed cells
            // aren't opened again, so with an estimate that is too high the way found may not be
            // the cheapest. The start has no earlier step, hence no turn cost.
            int step = tile == start_ ? -1 : int(cell.step), cost = std::exchange(cell.cost, closed);
            for (int i = 0; i < 8; ++i) Test(tile, cost, step, i);
        }
        return arrived_;
    }
    /// To the goal, or else to the cell that looked nearest to it, the first found of equal ones.
    void WayBack(std::vector<ivec2>& path) {
        ivec2 tile = last_;
        if (tile == start_) return;
        for (; tile != start_; tile -= directionOffsets[CellOf(Find(tile)).step]) path.push_back(tile);
        path.push_back(start_);
        std::reverse(path.begin(), path.end());
    }

private:
    // The two ends of int serve as marks, so real costs, and cost plus estimate, have to stay
    // between them.
    static constexpr int unknown = std::numeric_limits<int>::max(), closed = std::numeric_limits<int>::min();
    struct Cell {
        int cost = unknown;      // from the start, while it is open
        uint32_t place : 29 {};  // in the heap
        uint32_t step : 3 {};    // the direction that reached it
    };
    struct Block {
        ivec2 corner;
        Cell cells[256];
    };
    struct Item {
        int F;
        uint32_t id;  // the block's number and the cell's in it
    };

    uint32_t Find(ivec2 tile) {
        // Remembers one block for each mix of odd and even block coordinates, so the four blocks
        // that meet at a corner don't push one another out.
        Seen& seen = lately_[size_t((tile.x >> 4 & 1) * 2 + (tile.y >> 4 & 1))];
        // Works below 0 too: tile (-1, 18) has the corner (-16, 16) and the cell 2 * 16 + 15 = 47.
        ivec2 corner(tile.x & ~15, tile.y & ~15);
        if (seen.corner != corner || blocks_.empty()) {
            // The casts keep the sign bits of a negative y out of the half that holds x.
            uint64_t key = uint64_t(uint32_t(corner.x)) << 32 | uint32_t(corner.y);
            auto [found, fresh] = numbers_.try_emplace(key, uint32_t(blocks_.size()));
            if (fresh) blocks_.push_back(std::make_unique<Block>(Block{corner, {}}));
            seen = {corner, found->second};
        }
        return seen.number << 8 | uint32_t((tile.y & 15) * 16 + (tile.x & 15));
    }
    Cell& CellOf(uint32_t id) { return blocks_[id >> 8]->cells[id & 255]; }
    ivec2 TileOf(uint32_t id) const { return blocks_[id >> 8]->corner + ivec2(id & 15, id >> 4 & 15); }

    void Test(ivec2 from, int cost, int lastStep, int step) {
        ivec2 tile = from + directionOffsets[step];
        uint32_t id = Find(tile);
        Cell& cell = CellOf(id);
        if (cell.cost == closed || !method_.CanMove(from, tile)) return;
        cost += method_.GetG(from, Direction8(step));
        if (lastStep >= 0 && lastStep != step) cost += turnCost_;
        if (cost >= cell.cost) return;
        cell.step = uint32_t(step);
        int before = std::exchange(cell.cost, cost);
        // The estimate stays, so F changes only by the cost: 50 - 30 + 24 = 44. It has become
        // smaller, so the item can only rise.
        if (before != unknown) return SiftUp(cell.place, {heap_[cell.place].F - before + cost, id});
        Open(id, tile);
        if (method_.IsArrive(tile)) arrived_ = true, last_ = tile;
    }
    void Open(uint32_t id, ivec2 tile) {
        int estimate = method_.GetH(tile);
        heap_.emplace_back();
        SiftUp(heap_.size() - 1, {CellOf(id).cost + estimate, id});
        // The test of arrived_ keeps the goal in last_ while the rest of its round is still
        // opened.
        if (found_++ == 0 || (estimate < nearest_ && !arrived_)) nearest_ = estimate, last_ = tile;
    }

    // The open cells, the one with the smallest F on top; of equal ones the earlier stays above. Place 0 has one child,
    // 1; from there on k has the children 2k and 2k + 1.
    void Put(size_t n, Item item) { heap_[n] = item, CellOf(item.id).place = uint32_t(n) & 0x1fffffff; }
    void SiftUp(size_t n, Item item) {
        for (; n > 0 && item.F < heap_[n / 2].F; n /= 2) Put(n, heap_[n / 2]);
        Put(n, item);
    }
    uint32_t Pop() {
        uint32_t top = heap_[0].id;
        Item item = heap_.back();
        heap_.pop_back();
        size_t n = 0, count = heap_.size();
        for (size_t child = 1; child < count; child = n * 2) {
            if (n > 0 && child + 1 < count && heap_[child + 1].F < heap_[child].F) ++child;
            if (item.F <= heap_[child].F) break;
            Put(n, heap_[child]);
            n = child;
        }
        // When the heap is empty now, the item was the top itself and needs no place.
        if (count > 0) Put(n, item);
        return top;
    }

    AStarMethod& method_;
    // Reads method_, so it has to be declared after it.
    const int turnCost_ = method_.GetGOnTurn();
    const ivec2 start_;
    struct Seen {
        ivec2 corner{1};  // of no block
        uint32_t number = 0;
    } lately_[4];
    std::unordered_map<uint64_t, uint32_t> numbers_;
    std::vector<std::unique_ptr<Block>> blocks_;
    std::vector<Item> heap_;
    int found_ = 0, nearest_ = 0;
    ivec2 last_{0};
    bool arrived_ = false;
};
}  // namespace

bool AStar::Search(ivec2 start, std::vector<ivec2>& path, AStarMethod* method, int maxStep) {
    if (!method) throw std::invalid_argument("[Atar.Search]method can't be null!");
    path.clear();
    // True with an empty path means already there; false with an empty path means that no found
    // cell looked nearer than the start.
    if (method->IsArrive(start)) return true;
    GridSearch search(*method, start);
    bool arrived = search.Run(maxStep);
    search.WayBack(path);
    return arrived;
}
}  // namespace Framework
