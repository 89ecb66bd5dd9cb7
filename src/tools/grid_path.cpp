#include "tools/grid_path.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <deque>
#include <memory>
#include <stdexcept>
#include <unordered_map>

namespace Framework {
using glm::ivec2;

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
    float angle = std::atan2(y, x) * 57.29578f + 22.5f;
    return DirectionOfSector(angle < 0 ? angle + 360 : angle >= 360 ? angle - 360 : angle);
}
Direction8 Direction8Utility::GetDirectionByAngle(float angle) {
    angle = std::fmod(angle, 360.0f);
    if (angle < 0) angle += 360;
    return DirectionOfSector(angle == 360 ? 0 : angle);
}
float Direction8Utility::GetAngleByDirection(Direction8 dir) {
    return IsDirection(dir) ? float(dir) * 45 : 0;
}
glm::vec2 Direction8Utility::GetPointByDirection(Direction8 dir) {
    return IsDirection(dir) ? glm::vec2(GetDirectionOffset(dir)) * 0.5f + 0.5f : glm::vec2(0);
}

// --- the open list ---------------------------------------------------------------------------------------------------
// Index 0 has one child, index 1; from there on k has the children 2k and 2k + 1.

void AStarOpen::Push(AStarNode* node) {
    if (Count == int(m_Heap.size())) m_Heap.resize(m_Heap.size() * 2);
    SiftUp(Count++, node);
}
void AStarOpen::SiftUp(int n, AStarNode* node) {
    for (; n > 0 && node->F() < m_Heap[size_t(n / 2)]->F(); n /= 2) Put(n, m_Heap[size_t(n / 2)]);
    Put(n, node);
}
AStarNode* AStarOpen::Top() const {
    if (Count == 0) throw std::logic_error("PriorityQueue is empty!");
    return m_Heap[0];
}
AStarNode* AStarOpen::Pop() {
    AStarNode* top = Top();
    AStarNode* node = m_Heap[size_t(--Count)];
    int n = 0;
    for (int child = 1; child < Count; child = n * 2) {
        if (n > 0 && child + 1 < Count && m_Heap[size_t(child + 1)]->F() < m_Heap[size_t(child)]->F()) ++child;
        if (node->F() <= m_Heap[size_t(child)]->F()) break;
        Put(n, m_Heap[size_t(child)]);
        n = child;
    }
    if (Count > 0) Put(n, node);
    return top;
}

// --- the search ------------------------------------------------------------------------------------------------------

namespace {
/// The nodes by cell, in blocks of 16 by 16 cells: neighbours are found without another look into the map.
class NodePool {
public:
    std::deque<AStarNode> nodes;  // in order of discovery

    AStarNode& GetNode(ivec2 tile) {
        AStarNode*& node = BlockOf(tile)[(tile.y & 15) * 16 + (tile.x & 15)];
        if (!node) node = &nodes.emplace_back(AStarNode{.tile = tile});
        return *node;
    }

private:
    using Block = std::unique_ptr<AStarNode*[]>;
    AStarNode** BlockOf(ivec2 tile) {
        uint64_t key = uint64_t(uint32_t(tile.x >> 4)) << 32 | uint32_t(tile.y >> 4);
        Seen& seen = lately_[size_t((tile.x >> 4 & 1) * 2 + (tile.y >> 4 & 1))];
        if (seen.block && seen.key == key) return seen.block;
        Block& block = blocks_[key];
        if (!block) block = std::make_unique<AStarNode*[]>(256);
        seen = {key, block.get()};
        return seen.block;
    }
    struct Seen {
        uint64_t key = 0;
        AStarNode** block = nullptr;
    } lately_[4];
    std::unordered_map<uint64_t, Block> blocks_;
};

struct SearchRun {
    AStarMethod& method;
    NodePool pool;
    AStarOpen open;
    AStarNode* end = nullptr;

    void Start(ivec2 start) {
        AStarNode& node = pool.GetNode(start);
        node.H = method.GetH(start), node.m_State = AStarNodeState::Open;
        open.Push(&node);
    }
    /// False when the search is over.
    bool FindNode(int maxStep) {
        if (open.Count == 0 || (maxStep > 0 && int64_t(pool.nodes.size()) > maxStep)) return false;
        AStarNode& parent = *open.Pop();
        parent.m_State = AStarNodeState::Close;
        for (int i = 0; i < 8; ++i) TestNode(parent, Direction8(i));
        return !end;
    }
    void TestNode(AStarNode& parent, Direction8 direction) {
        int g = method.GetG(parent.tile, direction);
        ivec2 tile = parent.tile + directionOffsets[int(direction)];
        if (!method.CanMove(parent.tile, tile)) return;
        AStarNode& node = pool.GetNode(tile);
        if (node.m_State == AStarNodeState::Close) return;
        if (parent.m_Parent && parent.direction != direction) g += method.GetGOnTurn();
        g += parent.G;
        bool fresh = node.m_State == AStarNodeState::Init;
        if (!fresh && g >= node.G) return;
        node.G = g, node.m_Parent = &parent, node.direction = direction;
        if (!fresh) return open.SiftUpNode(&node);
        node.H = method.GetH(tile), node.m_State = AStarNodeState::Open;
        open.Push(&node);
        if (method.IsArrive(tile)) end = &node;
    }
};
}  // namespace

bool AStar::Search(ivec2 start, std::vector<ivec2>& path, AStarMethod* method, int maxStep) {
    if (!method) throw std::invalid_argument("[Atar.Search]method can't be null!");
    path.clear();
    if (method->IsArrive(start)) return true;
    SearchRun run{*method};
    run.Start(start);
    while (run.FindNode(maxStep)) {
    }
    const AStarNode* last = run.end;
    if (!last) {
        last = &*std::min_element(run.pool.nodes.begin(), run.pool.nodes.end(),
                                  [](const AStarNode& a, const AStarNode& b) { return a.H < b.H; });
        if (last->tile == start) return false;
    }
    for (; last; last = last->m_Parent) path.push_back(last->tile);
    std::reverse(path.begin(), path.end());
    return run.end != nullptr;
}
}  // namespace Framework
