#include "engine/navigation/nav_mesh.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <Recast.h>
#include <RecastAlloc.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "engine/base/bytes.h"
#include "engine/base/codec.h"
#include "engine/content/asset_reader.h"
#include "engine/navigation/detail/tile_check.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {

namespace {
template <class T, void (*free)(T*)>
struct Freed {
    void operator()(T* it) const { free(it); }
};
using Voxels = std::unique_ptr<rcHeightfield, Freed<rcHeightfield, rcFreeHeightField>>;
using Contours = std::unique_ptr<rcContourSet, Freed<rcContourSet, rcFreeContourSet>>;
using Polygons = std::unique_ptr<rcPolyMesh, Freed<rcPolyMesh, rcFreePolyMesh>>;
using Detail = std::unique_ptr<rcPolyMeshDetail, Freed<rcPolyMeshDetail, rcFreePolyMeshDetail>>;
using Spans = std::unique_ptr<rcCompactHeightfield, Freed<rcCompactHeightfield, rcFreeCompactHeightfield>>;

/// The settings in cells.
struct Cells {
    explicit Cells(const NavMeshSettings& s)
        : height(std::max(3, int(std::ceil(s.height / s.cellHeight)))),
          climb(std::max(0, int(std::floor(s.climb / s.cellHeight + 0.01f)))),
          radius(std::max(0, int(std::ceil(s.radius / s.cell - 0.01f)))),
          border(radius + 3) {}
    int height, climb, radius, border;
};

/// Cells, spans and areas in a form that packs well: like beside like, heights as differences.
std::string PackVoxels(const rcCompactHeightfield& field) {
    std::string raw;
    auto add = [&](auto value) { raw.append(reinterpret_cast<const char*>(&value), sizeof value); };
    add(field.width), add(field.height), add(field.spanCount);
    for (float value : field.bmin) add(value);
    for (float value : field.bmax) add(value);
    for (int i = 0; i < field.width * field.height; ++i) add(uint8_t(field.cells[i].count));
    unsigned short before = 0;
    for (int i = 0; i < field.spanCount; ++i) add(uint16_t(field.spans[i].y - std::exchange(before, field.spans[i].y)));
    for (int i = 0; i < field.spanCount; ++i) add(uint8_t(field.spans[i].h));
    for (int i = 0; i < field.spanCount; ++i) add(uint32_t(field.spans[i].con));
    raw.append(reinterpret_cast<const char*>(field.areas), size_t(field.spanCount));
    return ZlibPack(raw, 1);
}
/// None when they are damaged.
Spans UnpackVoxels(const NavTile& tile, const NavMeshSettings& settings) {
    auto raw = ZlibUnpack(tile.voxels, 1u << 27);
    if (!raw) return nullptr;
    ByteReader in(BytesOf(*raw));
    Spans field(rcAllocCompactHeightfield());
    Cells cells(settings);
    field->width = in.Number<int>(), field->height = in.Number<int>(), field->spanCount = in.Number<int>();
    for (float& value : field->bmin) value = in.Number<float>();
    for (float& value : field->bmax) value = in.Number<float>();
    int64_t area = int64_t(field->width) * field->height;
    if (in.Failed() || field->width < 1 || field->height < 1 || area > 1 << 22 || field->spanCount < 0 ||
        raw->size() != 36 + size_t(area) + size_t(field->spanCount) * 8 ||
        !InSquare(tile, settings, field->bmin, field->bmax, float(cells.border) * settings.cell))
        return nullptr;
    size_t count = size_t(field->spanCount);
    field->cs = settings.cell, field->ch = settings.cellHeight;
    field->walkableHeight = cells.height, field->walkableClimb = cells.climb;
    field->cells = static_cast<rcCompactCell*>(rcAlloc(sizeof(rcCompactCell) * size_t(area), RC_ALLOC_PERM));
    field->spans = static_cast<rcCompactSpan*>(rcAlloc(sizeof(rcCompactSpan) * (count + 1), RC_ALLOC_PERM));
    field->areas = static_cast<unsigned char*>(rcAlloc(count + 1, RC_ALLOC_PERM));
    unsigned first = 0;
    for (int64_t i = 0; i < area; ++i) {
        unsigned here = in.Number<uint8_t>();
        field->cells[i].index = first, field->cells[i].count = here;
        first += here;
    }
    if (first != count) return nullptr;
    uint16_t y = 0;
    for (size_t i = 0; i < count; ++i) field->spans[i].y = y = uint16_t(y + in.Number<uint16_t>());
    for (size_t i = 0; i < count; ++i) field->spans[i].h = in.Number<uint8_t>(), field->spans[i].reg = 0;
    for (size_t i = 0; i < count; ++i) field->spans[i].con = in.Number<uint32_t>() & 0xffffff;
    for (int i = 0; i < int(area); ++i)
        for (unsigned k = field->cells[i].index; k < unsigned(field->cells[i].index + field->cells[i].count); ++k)
            for (int side = 0; side < 4; ++side) {
                const int step = rcGetCon(field->spans[k], side);
                if (step == RC_NOT_CONNECTED) continue;
                const int x = i % field->width + rcGetDirOffsetX(side), y = i / field->width + rcGetDirOffsetY(side);
                if (x < 0 || y < 0 || x >= field->width || y >= field->height ||
                    unsigned(step) >= field->cells[x + y * field->width].count)
                    return nullptr;
            }
    auto areas = in.Raw(count);
    std::copy(areas.begin(), areas.end(), field->areas);
    return field;
}

/// What the ground of one tile looks like before anything is taken from its edges.
Spans Voxelize(const TriangleSoup& soup, const std::vector<int>& triangles, const NavMeshSettings& s, vec3 low,
               vec3 high) {
    rcContext context(false);
    Cells cells(s);
    int side = s.tile + 2 * cells.border;
    Voxels solid(rcAllocHeightfield());
    if (!rcCreateHeightfield(&context, *solid, side, side, &low.x, &high.x, s.cell, s.cellHeight)) return nullptr;
    std::vector<unsigned char> areas(triangles.size() / 3);
    // A degree more than is allowed: else slopes at the limit have holes.
    rcMarkWalkableTriangles(&context, s.slope + 1, &soup.points[0].x, int(soup.points.size()), triangles.data(),
                            int(areas.size()), areas.data());
    rcRasterizeTriangles(&context, &soup.points[0].x, int(soup.points.size()), triangles.data(), areas.data(),
                         int(areas.size()), *solid, cells.climb);
    rcFilterLowHangingWalkableObstacles(&context, cells.climb, *solid);
    rcFilterWalkableLowHeightSpans(&context, cells.height, *solid);
    Spans field(rcAllocCompactHeightfield());
    if (!rcBuildCompactHeightfield(&context, cells.height, cells.climb, *solid, *field)) return nullptr;
    return field;
}

/// A tile's ground, while all tiles are made.
struct Ground {
    NavTile tile;
    Spans field;
    std::vector<int> part;  // of each span: in which connected part of this tile it lies; -1 where nobody can stand
};

/// Takes away where one could stand, but no way leads: the tops of beds and fountains, roofs, closed rooms. Nobody is put
/// there, and no way ends there. What is large may be meant.
class Islands {
public:
    Islands(std::vector<Ground>& grounds, const NavMeshSettings& settings)
        : grounds_(grounds), settings_(settings), cells_(settings) {}
    void LeaveOut() {
        for (Ground& ground : grounds_) FindParts(ground), at_[{ground.tile.x, ground.tile.z}] = &ground;
        if (parts_.empty()) return;
        for (const Ground& ground : grounds_) JoinAndMeasure(ground);
        const int largest = std::ranges::max(parts_, {}, &Part::size).size;
        const int least = std::min(largest, int(100 / (settings_.cell * settings_.cell)));  // 100 square metres
        for (Ground& ground : grounds_)
            for (size_t i = 0; i < ground.part.size(); ++i)
                if (ground.part[i] >= 0)
                    if (const Part& island = Island(ground.part[i]); island.size < least)
                        ground.field->areas[i] = RC_NULL_AREA;
    }

private:
    struct Part {
        int other;     // of the same island; itself for the one that stands for all
        int size = 0;  // in cells, of the whole island
    };
    Part& Island(int part) {
        while (parts_[size_t(part)].other != part)
            part = parts_[size_t(part)].other = parts_[size_t(parts_[size_t(part)].other)].other;
        return parts_[size_t(part)];
    }

    /// Within one tile, without what is too near to an edge to stand on.
    void FindParts(Ground& ground) {
        rcCompactHeightfield& field = *ground.field;
        const std::vector<unsigned char> areas(field.areas, field.areas + field.spanCount);
        rcContext context(false);
        if (cells_.radius > 0) rcErodeWalkableArea(&context, cells_.radius, field);
        ground.part.assign(areas.size(), -1);
        std::vector<std::pair<int, int>> open;  // cell and span
        for (int cell = 0; cell < field.width * field.height; ++cell)
            for (unsigned i = field.cells[cell].index; i < unsigned(field.cells[cell].index + field.cells[cell].count);
                 ++i) {
                if (field.areas[i] == RC_NULL_AREA || ground.part[i] >= 0) continue;
                const int part = int(parts_.size());
                parts_.push_back({part});
                ground.part[i] = part;
                open.emplace_back(cell, int(i));
                while (!open.empty()) {
                    const auto [from, span] = open.back();
                    open.pop_back();
                    for (int side = 0; side < 4; ++side) {
                        const int step = rcGetCon(field.spans[span], side);
                        if (step == RC_NOT_CONNECTED) continue;
                        const int to = from + rcGetDirOffsetX(side) + rcGetDirOffsetY(side) * field.width;
                        const int next = int(field.cells[to].index) + step;
                        if (field.areas[next] == RC_NULL_AREA || ground.part[size_t(next)] >= 0) continue;
                        ground.part[size_t(next)] = part;
                        open.emplace_back(to, next);
                    }
                }
            }
        std::copy(areas.begin(), areas.end(), field.areas);
    }

    /// The spans of one cell, counted from the tile's own corner, that lie on some part.
    template <class F>
    void EachSpan(const Ground& ground, int x, int y, F call) const {
        const rcCompactHeightfield& field = *ground.field;
        const rcCompactCell& cell = field.cells[x + cells_.border + (y + cells_.border) * field.width];
        for (unsigned i = cell.index; i < unsigned(cell.index + cell.count); ++i)
            if (ground.part[i] >= 0) call(ground.part[i], field.spans[i].y);
    }
    void JoinAndMeasure(const Ground& ground) {
        const int side = settings_.tile;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) EachSpan(ground, x, y, [&](int part, int) { ++Island(part).size; });
        for (const int dx : {1, 0}) {
            const int dy = 1 - dx;
            const auto neighbour = at_.find({ground.tile.x + dx, ground.tile.z + dy});
            if (neighbour == at_.end()) continue;
            // What both have: all of the borders that isn't too near to an edge.
            for (int along = -3; along < side + 3; ++along)
                for (int across = side - 3; across < side + 3; ++across) {
                    const int x = dx ? across : along, y = dy ? across : along;
                    EachSpan(ground, x, y, [&](int mine, int height) {
                        EachSpan(*neighbour->second, x - dx * side, y - dy * side, [&](int theirs, int there) {
                            if (height == there) Join(mine, theirs);
                        });
                    });
                }
        }
    }
    void Join(int a, int b) {
        Part &from = Island(a), &to = Island(b);
        if (&from == &to) return;
        to.size += from.size;
        from.other = to.other;
    }

    std::vector<Ground>& grounds_;
    const NavMeshSettings& settings_;
    const Cells cells_;
    std::vector<Part> parts_;
    std::map<std::pair<int, int>, const Ground*> at_;
};
}  // namespace

std::string FinishTile(const NavTile& tile, const NavMeshSettings& s, const std::vector<NavHole>& holes) {
    Spans field = UnpackVoxels(tile, s);
    if (!field) return {};
    rcContext context(false);
    Cells cells(s);
    for (const NavHole& hole : holes) {
        if (hole.corners.empty())
            rcMarkCylinderArea(&context, &hole.foot.x, hole.radius, hole.height, RC_NULL_AREA, *field);
        else
            rcMarkConvexPolyArea(&context, &hole.corners[0].x, int(hole.corners.size()), hole.foot.y,
                                 hole.foot.y + hole.height, RC_NULL_AREA, *field);
    }
    Contours contours(rcAllocContourSet());
    Polygons polygons(rcAllocPolyMesh());
    Detail detail(rcAllocPolyMeshDetail());
    // Few, even pieces: their heights follow the ground within the detail's error.
    if ((cells.radius > 0 && !rcErodeWalkableArea(&context, cells.radius, *field)) ||
        !rcBuildLayerRegions(&context, *field, cells.border, 16) ||
        !rcBuildContours(&context, *field, 1.1f, int(8 / s.cell), *contours) || contours->nconts == 0 ||
        !rcBuildPolyMesh(&context, *contours, 6, *polygons) || polygons->npolys == 0 ||
        !rcBuildPolyMeshDetail(&context, *polygons, *field, s.cell * 4, 0.07f, *detail))
        return {};
    for (int i = 0; i < polygons->npolys; ++i) polygons->flags[i] = 1;

    dtNavMeshCreateParams params{};
    params.verts = polygons->verts, params.vertCount = polygons->nverts;
    params.polys = polygons->polys, params.polyCount = polygons->npolys;
    params.polyAreas = polygons->areas, params.polyFlags = polygons->flags, params.nvp = polygons->nvp;
    params.detailMeshes = detail->meshes, params.detailVerts = detail->verts;
    params.detailVertsCount = detail->nverts, params.detailTris = detail->tris;
    params.detailTriCount = detail->ntris;
    params.walkableHeight = s.height, params.walkableRadius = s.radius, params.walkableClimb = s.climb;
    params.tileX = tile.x, params.tileY = tile.z;
    std::copy(polygons->bmin, polygons->bmin + 3, params.bmin);
    std::copy(polygons->bmax, polygons->bmax + 3, params.bmax);
    params.cs = s.cell, params.ch = s.cellHeight;
    params.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&params, &data, &size)) return {};
    std::string mesh(reinterpret_cast<char*>(data), size_t(size));
    dtFree(data);
    return mesh;
}

NavMesh* NavMesh::Bake(const TriangleSoup& soup, const NavMeshSettings& settings) {
    auto* mesh = new NavMesh;
    NavMeshSettings& s = mesh->settings = settings;
    s.cell = std::clamp(s.cell, 0.05f, 5.0f), s.cellHeight = std::clamp(s.cellHeight, 0.02f, 5.0f);
    s.tile = std::clamp(s.tile, 8, 256), s.slope = std::clamp(s.slope, 0.0f, 88.0f);
    auto tiles = std::make_shared<std::vector<NavTile>>();
    mesh->tiles = tiles;
    float width = s.cell * float(s.tile), reach = s.cell * float(Cells(s).border);

    // Each tile's triangles, those of its border included.
    std::map<std::pair<int, int>, std::vector<int>> of;
    float low = 3e38f, high = -3e38f;
    for (size_t i = 0; i + 2 < soup.triangles.size(); i += 3) {
        const int* corner = &soup.triangles[i];
        vec3 a = soup.points[size_t(corner[0])], b = soup.points[size_t(corner[1])], c = soup.points[size_t(corner[2])];
        vec3 from = glm::min(a, glm::min(b, c)), to = glm::max(a, glm::max(b, c));
        if (!(std::abs(from.x) + std::abs(from.y) + std::abs(from.z) + std::abs(to.x) + std::abs(to.y) +
                  std::abs(to.z) <
              1e5f))
            continue;
        low = std::min(low, from.y), high = std::max(high, to.y);
        for (int z = int(std::floor((from.z - reach) / width)); z <= int(std::floor((to.z + reach) / width)); ++z)
            for (int x = int(std::floor((from.x - reach) / width)); x <= int(std::floor((to.x + reach) / width)); ++x)
                of[{x, z}].insert(of[{x, z}].end(), corner, corner + 3);
    }
    low = std::floor(low / s.cellHeight) * s.cellHeight - s.cellHeight;
    std::vector<Ground> grounds;
    for (auto& [place, triangles] : of) {
        NavTile tile{place.first, place.second, {}, {}};
        vec3 from(float(tile.x) * width - reach, low, float(tile.z) * width - reach);
        vec3 to(float(tile.x + 1) * width + reach, high + s.cellHeight, float(tile.z + 1) * width + reach);
        Spans field = Voxelize(soup, triangles, s, from, to);
        if (field && field->spanCount > 0) grounds.push_back({tile, std::move(field), {}});
    }
    Islands(grounds, s).LeaveOut();
    for (Ground& ground : grounds) {
        NavTile& tile = ground.tile;
        tile.voxels = PackVoxels(*ground.field);
        tile.mesh = FinishTile(tile, s, {});
        if (!tile.mesh.empty()) tiles->push_back(std::move(tile));
    }
    return mesh;
}

void AddColliders(const SceneObject& root, uint32_t layers, TriangleSoup& soup) {
    // By the objects' own switches, so that a template's tree, which never is active, counts, too.
    if (!root.ActiveSelf()) return;
    for (Component* component : root.Components()) {
        auto* collider = dynamic_cast<Collider*>(component);
        if (collider && collider->Enabled() && !collider->IsTrigger() && layers >> root.Layer() & 1)
            collider->AddTriangles(soup);
    }
    for (SceneObject* child : root.Children()) AddColliders(*child, layers, soup);
}

// --- bytes ----------------------------------------------------------------------------------------------------------

constexpr uint32_t format = 1;
std::string NavMesh::Write() const {
    std::string out;
    auto add = [&](auto value) { out.append(reinterpret_cast<const char*>(&value), sizeof value); };
    add(format), add(settings);
    add(uint32_t(tiles->size()));
    for (const NavTile& tile : *tiles) {
        add(tile.x), add(tile.z);
        for (const std::string* text : {&tile.mesh, &tile.voxels}) add(uint32_t(text->size())), out += *text;
    }
    return out;
}
ASSET_READER("navmesh", NavMesh) {
    ByteReader in(read.bytes.Span());
    if (in.Number<uint32_t>() != format) throw AssetFault("the navigation mesh has another format");
    auto settings = in.Number<NavMeshSettings>();
    if (in.Failed() || !SoundSettings(settings)) throw AssetFault("the navigation mesh is damaged");
    auto tiles = std::make_shared<std::vector<NavTile>>();
    for (uint32_t left = in.Count(16); left > 0 && !in.Failed(); --left) {
        NavTile tile;
        tile.x = in.Number<int>(), tile.z = in.Number<int>();
        tile.mesh = in.Text();
        tile.voxels = in.Text();
        if (!in.Failed() && !SoundMesh(tile, settings)) throw AssetFault("the navigation mesh is damaged");
        tiles->push_back(std::move(tile));
    }
    if (in.Failed()) throw AssetFault("the navigation mesh is damaged");
    auto* mesh = new NavMesh;
    mesh->settings = settings;
    mesh->tiles = tiles;
    return mesh;
}

DESCRIBE(NavMeshSettings) {
    type.Fields<&NavMeshSettings::radius, &NavMeshSettings::height, &NavMeshSettings::climb, &NavMeshSettings::slope,
                &NavMeshSettings::cell, &NavMeshSettings::cellHeight, &NavMeshSettings::tile,
                &NavMeshSettings::layers>();
}
DESCRIBE(NavMesh) {
    type.Base<Asset>();
    type.Summary("Where one can walk.");
}
}  // namespace engine
