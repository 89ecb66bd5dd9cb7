#include "engine/navigation/detail/tile_check.h"

#include <DetourNavMesh.h>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace engine {
namespace {
constexpr float farthest = 1e6f;  // of all places, in metres

/// Detour's lists lie one behind the other, each on a multiple of four bytes.
class Lists {
public:
    explicit Lists(const std::string& bytes) : bytes_(bytes) {}
    template <class T>
    bool Read(std::vector<T>& list, int count) {
        const size_t size = (size_t(count) * sizeof(T) + 3) & ~size_t(3);
        if (count < 0 || count > 1 << 24 || size > bytes_.size() - at_) return false;
        list.resize(size_t(count));
        if (count > 0) std::memcpy(list.data(), bytes_.data() + at_, size_t(count) * sizeof(T));
        at_ += size;
        return true;
    }
    bool AtEnd() const { return at_ == bytes_.size(); }

private:
    const std::string& bytes_;
    size_t at_ = 0;
};

bool Near(const std::vector<vec3>& points) {
    return std::ranges::all_of(points, [](vec3 p) { return std::abs(p.x) + std::abs(p.y) + std::abs(p.z) < farthest; });
}
bool Within(float value, float low, float high) {
    return value >= low && value <= high;
}
}  // namespace

bool SoundSettings(const NavMeshSettings& s) {
    return Within(s.cell, 0.05f, 5) && Within(s.cellHeight, 0.02f, 5) && s.tile >= 8 && s.tile <= 256 &&
           Within(s.radius, 0, 20) && Within(s.height, 0, 100) && Within(s.climb, 0, 100);
}

bool InSquare(const NavTile& tile, const NavMeshSettings& s, const float* low, const float* high, float around) {
    const float width = s.cell * float(s.tile);
    around += s.cell;
    for (int axis : {0, 2}) {
        const float from = float(axis ? tile.z : tile.x) * width;
        if (!(low[axis] >= from - around && high[axis] <= from + width + around && low[axis] <= high[axis]))
            return false;
    }
    return std::abs(low[1]) < farthest && std::abs(high[1]) < farthest;
}

bool SoundMesh(const NavTile& tile, const NavMeshSettings& settings) {
    Lists lists(tile.mesh);
    std::vector<dtMeshHeader> heads;
    if (!lists.Read(heads, 1)) return false;
    const dtMeshHeader& head = heads[0];
    if (head.magic != DT_NAVMESH_MAGIC || head.version != DT_NAVMESH_VERSION || head.x != tile.x || head.y != tile.z ||
        head.polyCount < 1 || head.maxLinkCount < 1 || head.detailMeshCount != head.polyCount ||
        head.offMeshConCount != 0 || head.offMeshBase != head.polyCount || !std::isfinite(head.bvQuantFactor) ||
        !InSquare(tile, settings, head.bmin, head.bmax, 0))
        return false;
    std::vector<vec3> points, detailPoints;
    std::vector<dtPoly> polygons;
    std::vector<dtLink> links;
    std::vector<dtPolyDetail> details;
    std::vector<uint32_t> triangles;  // three corners and the edges' marks, a byte each
    std::vector<dtBVNode> nodes;
    if (!lists.Read(points, head.vertCount) || !lists.Read(polygons, head.polyCount) ||
        !lists.Read(links, head.maxLinkCount) || !lists.Read(details, head.detailMeshCount) ||
        !lists.Read(detailPoints, head.detailVertCount) || !lists.Read(triangles, head.detailTriCount) ||
        !lists.Read(nodes, head.bvNodeCount) || !lists.AtEnd() || !Near(points) || !Near(detailPoints))
        return false;
    for (size_t i = 0; i < polygons.size(); ++i) {
        const dtPoly& polygon = polygons[i];
        const dtPolyDetail& detail = details[i];
        if (polygon.vertCount < 3 || polygon.vertCount > DT_VERTS_PER_POLYGON ||
            polygon.getType() != DT_POLYTYPE_GROUND ||
            uint64_t(detail.vertBase) + detail.vertCount > detailPoints.size() ||
            uint64_t(detail.triBase) + detail.triCount > triangles.size())
            return false;
        for (int k = 0; k < polygon.vertCount; ++k)
            if (polygon.verts[k] >= points.size() ||
                (!(polygon.neis[k] & DT_EXT_LINK) && polygon.neis[k] > polygons.size()))
                return false;
        bool hasEdge = false;  // without one Detour finds no nearest point
        for (unsigned k = detail.triBase; k < detail.triBase + detail.triCount; ++k) {
            hasEdge |= (triangles[k] >> 24 & 0x15) != 0;
            for (int corner = 0; corner < 3; ++corner)
                if ((triangles[k] >> (8 * corner) & 255) >= unsigned(polygon.vertCount + detail.vertCount))
                    return false;
        }
        if (!hasEdge) return false;
    }
    for (size_t i = 0; i < nodes.size(); ++i)  // a polygon, or how many nodes to leave out
        if (nodes[i].i >= 0 ? size_t(nodes[i].i) >= polygons.size() : uint64_t(-int64_t(nodes[i].i)) > nodes.size() - i)
            return false;
    return true;
}
}  // namespace engine
