/*
 * Plans a dungeon on a grid: places rooms at random, picks which are neighbours, and digs
 * corridors between their exits. AddFixedRoom runs the steps in a fixed order, each building on
 * the one before. They share cellColor, where a cell holds a room's index, cellCount for corridor,
 * -1 for free, or -2 for the rim round a room while rooms are being placed. A room has the same
 * index in the caller's list, in cellList and in cellColor, so none of these may be reordered.
 * Init only stores the size; the grids take it in Clear.
 */
#include "scene/dungeon_layout.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <deque>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

constexpr int stepX[]{0, 0, -1, 1}, stepY[]{1, -1, 0, 0};  // north, south, west, east
constexpr const char* sides[]{"N3", "S3", "W3", "E3"};

// With 3 maps of other rooms before it, the room's own map 1 becomes 4. The sum starts from the
// stored index, not the renderer's, so a second call doesn't add up.
void RoomInfo::ApplyLightMap(int offset) {
    for (auto& info : rendererInfos) {
        if (!info.renderer) continue;
        info.renderer->lightmapIndex = info.lightmapIndex + offset;
        info.renderer->lightmapScaleOffset = info.lightmapOffsetScale;
    }
}

GenDungeon& GenDungeon::Instance() {
    static GenDungeon instance;
    return instance;
}
// With `inner`, the outermost ring counts as outside too, so the four neighbours of a cell that
// passes can be read unchecked.
bool GenDungeon::InMap(int x, int y, bool inner) const {
    int rim = inner ? 1 : 0;
    return x >= rim && y >= rim && x < width - rim && y < height - rim;
}
void GenDungeon::Clear() {
    roomCount = cellCount = 0;
    cellColor.assign(size_t(std::max(height, 0)), std::vector<int>(size_t(std::max(width, 0)), -1));
    tileNames.assign(cellColor.size(), std::vector<std::string>(size_t(std::max(width, 0))));
    cellList.clear();
    indices.clear();
}

void GenDungeon::AddFixedRoom(const std::vector<engine::Ref<RoomInfo>>& rooms) {
    Clear();
    if (rooms.empty()) return engine::Error("room count is 0");
    bool placed = false;
    // PlaceRooms wipes the grid first, so each try begins anew. After a last failure the rooms
    // placed so far stay; they are the first ones of the list, so indices still match.
    for (int i = 0; i < tries && !placed; ++i) placed = PlaceRooms(rooms);
    if (!placed)
        engine::Error("{} of {} rooms fit into a dungeon of {} x {} cells", cellList.size(), rooms.size(), width,
                      height);
    // From here cellCount doubles as the colour of corridors: with 4 rooms, 0 to 3 are rooms and 4
    // is corridor.
    roomCount = cellCount = int(cellList.size());
    if (cellList.empty()) return;
    // Only `indices` is sorted, for the triangulation; cellList keeps the caller's order.
    std::stable_sort(indices.begin(), indices.end(),
                     [&](int a, int b) { return cellList[size_t(a)].x < cellList[size_t(b)].x; });
    DelaunayTrianglation();
    MST();
    JoinLeftOver();
    GenFixedSplitCellPath(rooms);
    engine::Log("{}", LogMap());
    GetSplitCellTileName();
}

// --- rooms ----------------------------------------------------------------------------------------------------------

bool GenDungeon::PlaceRooms(const std::vector<engine::Ref<RoomInfo>>& rooms) {
    Clear();
    const RoomInfo& first = *rooms[0];
    // The first room stands in the middle of the southern edge: 3 wide in a grid of 15, it gets x
    // = 7 - 1 = 6. Nothing here is random, so if it doesn't fit, further tries fail as well.
    int x = width / 2 - first.width / 2;
    if (first.width < 1 || first.height < 1 || x < 0 || x + first.width > width || first.height > height) return false;
    PaintSplitCell(0, x, first.height, first.width);
    indices.push_back(0);
    for (size_t i = 1; i < rooms.size(); ++i) {
        bool fits = false;
        for (int k = 0; k < 10 && !fits; ++k) fits = AddSplitCell(rooms[i]->height, rooms[i]->width);
        if (!fits) return false;
        indices.push_back(int(cellList.size()) - 1);
    }
    return true;
}
void GenDungeon::PaintSplitCell(int y, int x, int h, int w) {
    int color = int(cellList.size());
    for (int r = y; r < y + h; ++r)
        for (int c = x; c < x + w; ++c) cellColor[size_t(r)][size_t(c)] = color;
    // The rim keeps later rooms off. It overwrites no room, since AddSplitCell asks for two free
    // cells on each side.
    for (int r = std::max(y - 1, 1); r <= std::min(y + h, height - 1); ++r) {
        if (x >= 1) cellColor[size_t(r)][size_t(x - 1)] = -2;
        if (x + w < width) cellColor[size_t(r)][size_t(x + w)] = -2;
    }
    for (int c = std::max(x, 1); c < std::min(x + w, width); ++c) {
        if (y >= 1) cellColor[size_t(y - 1)][size_t(c)] = -2;
        if (y + h < height) cellColor[size_t(y + h)][size_t(c)] = -2;
    }
    cellList.push_back({x, y, w, h});
}
// Wants a margin of two cells of -1 inside the grid. Together with the -2 rim of a room already
// there, this leaves at least three cells between rooms, enough for PathCheck to let a corridor
// through the middle.
bool GenDungeon::AddSplitCell(int h, int w) {
    if (width < 5 || height < 5 || h < 1 || w < 1) return false;
    for (int i = 0; i < 20; ++i) {
        int x = engine::TheRandom().Int(2, width - 2), y = engine::TheRandom().Int(2, height - 2);
        bool fits = true;
        for (int r = y - 2; r < y + h + 2 && fits; ++r)
            for (int c = x - 2; c < x + w + 2 && fits; ++c)
                fits = InMap(c, r, false) && cellColor[size_t(r)][size_t(c)] == -1;
        // The rows are measured by the width, and the columns by the height: layouts stay as they always were.
        if (!fits || y + h > width || x + w > height) continue;
        PaintSplitCell(y, x, h, w);
        return true;
    }
    return false;
}

// --- which rooms are neighbours --------------------------------------------------------------------------------------

void GenDungeon::DelaunayTrianglation() {
    edgeSet.clear(), vertex2Index.clear();
    Point a(width / 2, 2 * height), b(1.5f * float(width) + 1, -2), c(-width / 2, -2);
    triangles = {a, b, c};
    for (int i : indices) {
        const Cell& cell = cellList[size_t(i)];
        Point center(cell.x + cell.w / 2, cell.y + cell.h / 2);
        vertex2Index.push_back({center, i});
        CheckIndices(center);
    }
    for (Point p : {a, b, c}) CheckIndices(p);

    auto indexOf = [&](Point p) {
        // The corners of the outer triangle are no rooms and give -1, which drops their triangles
        // below. Exact comparison works because points are copied, not computed again.
        auto found = std::ranges::find(vertex2Index, p, &std::pair<Point, int>::first);
        return found == vertex2Index.end() ? -1 : found->second;
    };
    // A neighbour may be listed twice, which MST doesn't mind. With fewer than three rooms no
    // triangle of rooms exists, the lists stay empty, and JoinLeftOver does the joining.
    cellMap.assign(size_t(cellCount), {});
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        int corners[]{indexOf(triangles[i]), indexOf(triangles[i + 1]), indexOf(triangles[i + 2])};
        if (std::ranges::min(corners) < 0) continue;
        for (int one : corners)
            for (int other : corners)
                if (other != one) cellMap[size_t(one)].push_back(other);
    }
}
// Adds a point: removes the triangles whose circumscribed circle holds p, then builds new ones
// from p to their edges.
void GenDungeon::CheckIndices(Point p) {
    std::vector<std::pair<Point, Point>> edges;
    for (size_t i = triangles.size(); i >= 3; i -= 3) {
        Point v1 = triangles[i - 3], v2 = triangles[i - 2], v3 = triangles[i - 1];
        auto [a, b] = std::pair(v3.x, v3.y);
        auto [c, d] = std::pair(v2.x, v2.y);
        auto [e, f] = std::pair(v1.x, v1.y);
        // Solves for the centre, equally far from all three corners. With v3 (0, 0), v2 (4, 0) and
        // v1 (0, 4), g = h = 8 and l = 16, which gives (2, 2): a p at (1, 1) lies inside the
        // circle, one at (5, 5) outside.
        float g = (c * c - a * a + d * d - b * b) * 0.5f, h = (e * e - a * a + f * f - b * b) * 0.5f;
        float l = (c - a) * (f - b) - (d - b) * (e - a);
        Point center((g * (f - b) - (d - b) * h) / l, ((c - a) * h - g * (e - a)) / l);
        // For three points in a line l is 0 and the centre isn't finite; the comparison is then
        // false, and the negation keeps the triangle.
        if (!(glm::distance(center, v3) > glm::distance(p, center))) continue;
        edges.insert(edges.end(), {{v3, v2}, {v3, v1}, {v2, v1}});
        triangles.erase(triangles.begin() + long(i) - 3, triangles.begin() + long(i));
    }
    for (auto& [q, r] : edges)
        if (Unique(q, r)) triangles.insert(triangles.end(), {p, q, r});
}
// Remembers edges in either direction until the next DelaunayTrianglation, so an edge yields a new
// triangle only the first time it is met.
bool GenDungeon::Unique(Point a, Point b) {
    for (auto& [from, to] : edgeSet)
        if ((from == a && to == b) || (from == b && to == a)) return false;
    edgeSet.push_back({a, b});
    return true;
}

// Measures between the north-east corners, not the exits: rooms {x 6, y 0, w 3, h 3} and {x 2, y
// 8, w 4, h 2} give |9 - 6| + |3 - 10| = 10.
int GenDungeon::ManhattanDis(int a, int b) const {
    const Cell &one = cellList[size_t(a)], &other = cellList[size_t(b)];
    return std::abs(one.x + one.w - other.x - other.w) + std::abs(one.y + one.h - other.y - other.h);
}
/// The shortest tree that joins them.
void GenDungeon::MST() {
    // Prim's method, from room 0: dis holds the shortest known way from the tree to a room, parent
    // the tree's room at its other end. There must be at least one room, which AddFixedRoom sees
    // to.
    auto count = size_t(cellCount);
    std::vector<float> dis(count, 3.4e38f);
    std::vector<int> parent(count, -1);
    visited_.assign(count, false);
    visited_[0] = true;
    map.assign(count + 1, std::vector<bool>(count + 1, false));
    for (size_t k = 0; k < count; ++k) map[count][k] = map[k][count] = true;
    auto look = [&](size_t from) {
        for (int k : cellMap[from]) {
            auto way = float(ManhattanDis(int(from), k));
            if (visited_[size_t(k)] || dis[size_t(k)] <= way) continue;
            dis[size_t(k)] = way, parent[size_t(k)] = int(from);
        }
    };
    look(0);
    for (size_t pass = 1; pass < count; ++pass) {
        size_t next = count;
        for (size_t k = 0; k < count; ++k)
            if (!visited_[k] && dis[k] < 3.4e38f && (next == count || dis[k] < dis[next])) next = k;
        if (next == count) break;
        visited_[next] = true;
        auto from = size_t(parent[next]);
        map[next][from] = map[from][next] = true;
        look(next);
    }
    // The rims served for placing only. Exits lie in them, and PathCheck takes just -1 and
    // corridor as open, so the search would get stuck at the exits without this.
    for (auto& row : cellColor) std::ranges::replace(row, -2, -1);
}
/// The triangles forget edges, and with them rooms: those are joined to their nearest neighbour.
void GenDungeon::JoinLeftOver() {
    for (size_t i = 0; i < visited_.size(); ++i) {
        if (visited_[i]) continue;
        // The size stands for "none yet". Room 0 is visited since MST, so one is found; a room
        // joined here may serve a later one.
        size_t nearest = visited_.size();
        for (size_t k = 0; k < visited_.size(); ++k)
            if (visited_[k] &&
                (nearest == visited_.size() || ManhattanDis(int(i), int(k)) < ManhattanDis(int(i), int(nearest))))
                nearest = k;
        map[i][nearest] = map[nearest][i] = true;
        visited_[i] = true;
    }
}

// --- corridors ------------------------------------------------------------------------------------------------------

void GenDungeon::GenFixedSplitCellPath(const std::vector<engine::Ref<RoomInfo>>& rooms) {
    for (int i = 0; i < cellCount; ++i)
        for (int j = i + 1; j < cellCount; ++j)
            if (map[size_t(i)][size_t(j)]) Join(rooms, i, j);
    // A corridor may have been shut in by the ones before it: then another room's may get there.
    for (int i = 0; i < cellCount && !AllJoined(); ++i)
        for (int j = i + 1; j < cellCount; ++j)
            if (!map[size_t(i)][size_t(j)]) Join(rooms, i, j);
    if (!AllJoined()) engine::Warn("a dungeon has rooms that nobody can reach");
}
bool GenDungeon::Join(const std::vector<engine::Ref<RoomInfo>>& rooms, int a, int b) {
    using Exits = std::array<std::pair<int, int>, 4>;  // row, column
    // Gives the cells just outside the exits, and which exits exist. With cell.x 6, cell.y 0,
    // cell.h 3 and northX 2, the corridor starts at row 3, column 7. SetDoors in the loader works
    // out the same cells, so change both together.
    auto exits = [&](int i) -> std::pair<Exits, std::array<bool, 4>> {
        const Cell& cell = cellList[size_t(i)];
        const RoomInfo& room = *rooms[size_t(i)];
        return {{{{cell.y - 1, cell.x + room.southX - 1},
                  {cell.y + cell.h, cell.x + room.northX - 1},
                  {cell.y + room.westZ - 1, cell.x - 1},
                  {cell.y + room.eastZ - 1, cell.x + cell.w}}},
                {room.southX != -1, room.northX != -1, room.westZ != -1, room.eastZ != -1}};
    };
    auto [from, fromThere] = exits(a);
    auto [to, toThere] = exits(b);
    size_t bestFrom = 0, bestTo = 0;
    int best = INT_MAX;
    for (size_t k = 0; k < 4; ++k) {
        for (size_t l = 0; l < 4; ++l) {
            int way = std::abs(from[k].first - to[l].first) + std::abs(from[k].second - to[l].second);
            if (fromThere[k] && toThere[l] && way < best) best = way, bestFrom = k, bestTo = l;
        }
    }
    if (FillPathBFS(from[bestFrom].first, from[bestFrom].second, to[bestTo].first, to[bestTo].second)) return true;
    // The nearest pair may be shut in; any other serves as well.
    for (size_t k = 0; k < 4; ++k)
        for (size_t l = 0; l < 4; ++l)
            if (fromThere[k] && toThere[l] && FillPathBFS(from[k].first, from[k].second, to[l].first, to[l].second))
                return true;
    return false;
}
// A corridor cell and its four neighbours must be free or corridor, so that corridors touch rooms
// only at exits. The end is let through first, because it lies right beside its room and would
// fail the test.
bool GenDungeon::PathCheck(int y, int x, int endY, int endX) const {
    if (y == endY && x == endX) return true;
    if (!InMap(x, y, true)) return false;
    auto open = [&](int r, int c) {
        int color = cellColor[size_t(r)][size_t(c)];
        return color == -1 || color == cellCount;
    };
    bool free = open(y, x);
    for (int i = 0; i < 4; ++i) free = free && open(y + stepY[i], x + stepX[i]);
    return free;
}
bool GenDungeon::FillPathBFS(int y1, int x1, int y2, int x2) {
    // A room's exit at the grid's edge leads nowhere.
    if (!InMap(x1, y1, true) || !InMap(x2, y2, true)) return false;
    auto at = [&](int y, int x) { return size_t(y * width + x); };
    // Holds the number of the cell from which each was reached, -1 if none. In a grid 15 wide, row
    // 3, column 7 is 3 * 15 + 7 = 52; dividing by 15 leads back to both. The start points to
    // itself, which marks it as reached.
    std::vector<int> before(size_t(width * height), -1);
    std::deque<std::pair<int, int>> queue{{y1, x1}};
    before[at(y1, x1)] = int(at(y1, x1));
    while (!queue.empty() && before[at(y2, x2)] < 0) {
        auto [y, x] = queue.front();
        queue.pop_front();
        for (int i = 0; i < 4; ++i) {
            int ny = y + stepY[i], nx = x + stepX[i];
            if (!InMap(nx, ny, false) || before[at(ny, nx)] >= 0 || !PathCheck(ny, nx, y2, x2)) continue;
            before[at(ny, nx)] = int(at(y, x));
            queue.push_back({ny, nx});
        }
    }
    // Nothing is painted yet, so a failed search leaves the grid as it was.
    if (before[at(y2, x2)] < 0) return false;
    // Paints from the end back to the start, both included. Where it crosses an older corridor,
    // the two merge.
    for (auto place = int(at(y2, x2));; place = before[size_t(place)]) {
        cellColor[size_t(place / width)][size_t(place % width)] = cellCount;
        if (place == int(at(y1, x1))) return true;
    }
}

bool GenDungeon::AllJoined() const {
    if (cellList.size() < 2) return true;
    // Through corridors and rooms; rooms are entered by their exits, the only cells beside them that are corridor.
    std::vector<std::vector<bool>> seen(cellColor.size(), std::vector<bool>(size_t(width), false));
    std::vector<bool> met(cellList.size(), false);
    std::deque<std::pair<int, int>> queue{{cellList[0].y, cellList[0].x}};
    seen[size_t(cellList[0].y)][size_t(cellList[0].x)] = true;
    while (!queue.empty()) {
        auto [y, x] = queue.front();
        queue.pop_front();
        int color = cellColor[size_t(y)][size_t(x)];
        if (color < cellCount) met[size_t(color)] = true;
        for (int i = 0; i < 4; ++i) {
            int ny = y + stepY[i], nx = x + stepX[i];
            if (!InMap(nx, ny, false) || seen[size_t(ny)][size_t(nx)] || cellColor[size_t(ny)][size_t(nx)] < 0)
                continue;
            seen[size_t(ny)][size_t(nx)] = true;
            queue.push_back({ny, nx});
        }
    }
    return std::ranges::all_of(met, [](bool one) { return one; });
}

// Adds a side for each neighbour that is room or corridor, in the order N, S, W, E: openings to
// the south and east give "S3E3". Names are appended to, so they must start empty, as Clear leaves
// them.
void GenDungeon::GetSplitCellTileName() {
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (cellColor[size_t(y)][size_t(x)] != cellCount) continue;
            std::string& name = tileNames[size_t(y)][size_t(x)];
            for (int i = 0; i < 4; ++i) {
                int ny = y + stepY[i], nx = x + stepX[i];
                if (InMap(nx, ny, false) && cellColor[size_t(ny)][size_t(nx)] >= 0) name += sides[i];
            }
        }
    }
}
static std::string Column(int number) {
    std::string text = std::to_string(number);
    return std::string(4 - std::min<size_t>(text.size(), 4), ' ') + text;
}
std::string GenDungeon::LogMap() const {
    std::string text = "    ";
    for (int x = 0; x < width; ++x) text += Column(x);
    for (int y = 0; y < height; ++y) {
        std::string row = Column(y);
        for (int color : cellColor[size_t(y)]) row += Column(color);
        // Each row goes in front of the text, so north ends up on top and the column numbers at
        // the bottom.
        text = row + "\n" + text;
    }
    return text;
}

DESCRIBE(RoomInfo::RendererInfo) {
    type.Name("ZQ.Mgr.RoomInfo.RendererInfo");
    type.Fields<&RoomInfo::RendererInfo::renderer, &RoomInfo::RendererInfo::lightmapIndex,
                &RoomInfo::RendererInfo::lightmapOffsetScale>();
}
DESCRIBE(RoomInfo) {
    type.Base<engine::Component>();
    type.Summary("A room of a dungeon: its size in cells and its exits.");
    type.Fields<&RoomInfo::height, &RoomInfo::width, &RoomInfo::southX, &RoomInfo::northX, &RoomInfo::westZ,
                &RoomInfo::eastZ, &RoomInfo::lightMapFars, &RoomInfo::lightMapNears, &RoomInfo::rendererInfos,
                &RoomInfo::isBaked>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::RoomInfo::lightMapFars);
GROWS(ZQ::Mgr::RoomInfo::lightMapNears);
GROWS(ZQ::Mgr::RoomInfo::rendererInfos);
GROWS(ZQ::Mgr::RoomInfo::isBaked);
