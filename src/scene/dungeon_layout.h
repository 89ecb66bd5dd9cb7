#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/renderer.h"

/// The plan of a dungeon on a grid: rooms at random places, joined by corridors that leave out none of them.
/// North is rising y, east rising x. Threads: main thread.
/// Example:
///     GenDungeon& plan = GenDungeon::Instance();
///     plan.Init(15, 15);
///     plan.AddFixedRoom(rooms);
///     plan.tileNames[y][x];           // "N3S3": a corridor with openings to the north and the south
namespace ZQ::Mgr {

/// On the template of a room: its size in cells, and where its exits are, counted from 1 along each side; -1: none.
class RoomInfo : public engine::Component {
public:
    int height = 1, width = 1;
    int southX = -1, northX = -1, westZ = -1, eastZ = -1;
    struct RendererInfo {
        engine::Ref<engine::Renderer> renderer;
        int lightmapIndex = 0;  // among the room's own
        engine::vec4 lightmapOffsetScale{1, 1, 0, 0};
    };
    std::vector<std::string> lightMapFars, lightMapNears;  // colours, directions
    std::vector<RendererInfo> rendererInfos;
    std::vector<bool> isBaked;
    void ApplyLightMap(int offset);
};

class GenDungeon {
public:
    static GenDungeon& Instance();
    struct Cell {
        int x = 0, y = 0, w = 0, h = 0;
    };
    int width = 7, height = 7;
    int roomCount = 0, cellCount = 0;
    std::vector<std::vector<int>> cellColor;  // [y][x]; -1 free, a room's number, or `cellCount` for corridors
    std::vector<std::vector<std::string>> tileNames;
    std::vector<Cell> cellList;  // the rooms, in the order of the list

    void Init(int height, int width) { this->height = height, this->width = width; }
    /// Lays everything out anew. Rooms that don't fit are tried at most `tries` times over; those that are left then
    /// don't appear, with an error.
    void AddFixedRoom(const std::vector<engine::Ref<RoomInfo>>& rooms);
    static constexpr int tries = 200;

    bool InMap(int x, int y, bool inner) const;
    bool IsFixedRoom(int color) const { return color < roomCount; }
    int ManhattanDis(int a, int b) const;
    /// Whether corridors lead from the first room to every other one.
    bool AllJoined() const;
    std::string LogMap() const;

private:
    using Point = engine::vec2;
    void Clear();
    void PaintSplitCell(int y, int x, int h, int w);
    bool AddSplitCell(int h, int w);
    bool PlaceRooms(const std::vector<engine::Ref<RoomInfo>>& rooms);
    void DelaunayTrianglation();
    void CheckIndices(Point p);
    bool Unique(Point a, Point b);
    void MST();
    void JoinLeftOver();
    void GenFixedSplitCellPath(const std::vector<engine::Ref<RoomInfo>>& rooms);
    bool Join(const std::vector<engine::Ref<RoomInfo>>& rooms, int a, int b);
    bool FillPathBFS(int y1, int x1, int y2, int x2);
    bool PathCheck(int y, int x, int endY, int endX) const;
    void GetSplitCellTileName();

    std::vector<int> indices;  // the rooms from west to east
    std::vector<Point> triangles;
    std::vector<std::pair<Point, Point>> edgeSet;
    std::vector<std::pair<Point, int>> vertex2Index;
    std::vector<std::vector<int>> cellMap;
    std::vector<std::vector<bool>> map;
    std::vector<bool> visited_;
};
}  // namespace ZQ::Mgr
