#include "engine/navigation/nav_mesh.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <Recast.h>
#include <RecastAlloc.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/base/bytes.h"
#include "engine/base/codec.h"
#include "engine/content/asset_reader.h"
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
Spans UnpackVoxels(const std::string& packed, const NavMeshSettings& settings) {
    auto raw = ZlibUnpack(packed, 1u << 27);
    if (!raw) return nullptr;
    ByteReader in(BytesOf(*raw));
    Spans field(rcAllocCompactHeightfield());
    Cells cells(settings);
    field->width = in.Number<int>(), field->height = in.Number<int>(), field->spanCount = in.Number<int>();
    for (float& value : field->bmin) value = in.Number<float>();
    for (float& value : field->bmax) value = in.Number<float>();
    int64_t area = int64_t(field->width) * field->height;
    if (in.Failed() || field->width < 1 || field->height < 1 || area > 1 << 22 || field->spanCount < 0 ||
        raw->size() != 36 + size_t(area) + size_t(field->spanCount) * 8)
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
}  // namespace

std::string FinishTile(const NavTile& tile, const NavMeshSettings& s, const std::vector<NavHole>& holes) {
    Spans field = UnpackVoxels(tile.voxels, s);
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
    for (auto& [place, triangles] : of) {
        NavTile tile{place.first, place.second, {}, {}};
        vec3 from(float(tile.x) * width - reach, low, float(tile.z) * width - reach);
        vec3 to(float(tile.x + 1) * width + reach, high + s.cellHeight, float(tile.z + 1) * width + reach);
        Spans field = Voxelize(soup, triangles, s, from, to);
        if (!field || field->spanCount == 0) continue;
        tile.voxels = PackVoxels(*field);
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
/// Detour trusts what it is given: the numbers in the head must fit the length.
static bool SoundTile(const std::string& bytes) {
    if (bytes.size() < sizeof(dtMeshHeader)) return false;
    dtMeshHeader head;
    std::copy(bytes.begin(), bytes.begin() + sizeof head, reinterpret_cast<char*>(&head));
    if (head.magic != DT_NAVMESH_MAGIC || head.version != DT_NAVMESH_VERSION) return false;
    int64_t size = 0;
    for (auto [count, each] : {std::pair<int64_t, size_t>(1, sizeof(dtMeshHeader)),
                               {head.vertCount, 12},
                               {head.polyCount, sizeof(dtPoly)},
                               {head.maxLinkCount, sizeof(dtLink)},
                               {head.detailMeshCount, sizeof(dtPolyDetail)},
                               {head.detailVertCount, 12},
                               {head.detailTriCount, 4},
                               {head.bvNodeCount, sizeof(dtBVNode)},
                               {head.offMeshConCount, sizeof(dtOffMeshConnection)}}) {
        if (count < 0 || count > 1 << 24) return false;
        size += (count * int64_t(each) + 3) & ~int64_t(3);
    }
    return size == int64_t(bytes.size());
}
ASSET_READER("navmesh", NavMesh) {
    ByteReader in(read.bytes.Span());
    if (in.Number<uint32_t>() != format) throw AssetFault("the navigation mesh has another format");
    auto settings = in.Number<NavMeshSettings>();
    auto tiles = std::make_shared<std::vector<NavTile>>();
    for (uint32_t left = in.Count(16); left > 0 && !in.Failed(); --left) {
        NavTile tile;
        tile.x = in.Number<int>(), tile.z = in.Number<int>();
        tile.mesh = in.Text();
        tile.voxels = in.Text();
        if (!in.Failed() && !SoundTile(tile.mesh)) throw AssetFault("the navigation mesh is damaged");
        tiles->push_back(std::move(tile));
    }
    if (in.Failed() || !(settings.cell > 0.01f) || !(settings.cellHeight > 0.01f) || settings.tile < 1)
        throw AssetFault("the navigation mesh is damaged");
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
