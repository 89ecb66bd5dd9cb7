#include "engine/navigation/navigation.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/navigation/detail/inner.h"
#include "engine/physics/physics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace engine {

float NavPath::Length() const {
    float length = 0;
    for (size_t i = 1; i < corners.size(); ++i) length += glm::distance(corners[i - 1], corners[i]);
    return length;
}

// --- the mesh -------------------------------------------------------------------------------------------------------

Navigation::Inner::Inner(World& world) : world(world) {
    avoidance_.init(8, 1);
    avoidanceParams_ = {0.4f, 2, 0.75f, 0.75f, 2.5f, 2.5f, 33, 7, 2, 1};
    world.At(Stage::NavigationPropose, [this] { Propose(); });
    world.At(Stage::NavigationWrite, [this] { Write(); });
}

bool Navigation::Inner::Start(const NavMeshSettings& wanted) {
    if (mesh) return wanted.cell == settings.cell && wanted.tile == settings.tile;
    settings = wanted;
    dtNavMeshParams params{};
    params.tileWidth = params.tileHeight = TileWidth();
    params.maxTiles = 1 << 13;  // with the polygons' 9 bits, all that a reference has
    params.maxPolys = 1 << 9;
    mesh.reset(dtAllocNavMesh());
    if (!dtStatusSucceed(mesh->init(&params))) mesh.reset();
    return bool(mesh);
}

void Navigation::Inner::Put(const Source& source, int tile, const std::string& bytes) {
    const NavTile& it = (*source.tiles)[size_t(tile)];
    if (dtTileRef old = mesh->getTileRefAt(it.x, it.z, source.id)) mesh->removeTile(old, nullptr, nullptr);
    changed = true;
    if (bytes.empty()) return;
    auto* data = static_cast<unsigned char*>(dtAlloc(bytes.size(), DT_ALLOC_PERM));
    std::memcpy(data, bytes.data(), bytes.size());
    reinterpret_cast<dtMeshHeader*>(data)->layer = source.id;  // two scenes may share a square
    if (!dtStatusSucceed(mesh->addTile(data, int(bytes.size()), DT_TILE_FREE_DATA, 0, nullptr))) {
        dtFree(data);
        Warn("the navigation mesh takes no further tile at ({}, {})", it.x, it.z);
    }
}

/// After tiles came or went: the searches need room for as many nodes as there are polygons.
void Navigation::Inner::Changed() {
    if (!std::exchange(changed, false)) return;
    const dtNavMesh& all = *mesh;
    polygons = 0;
    bounds = Bounds::Empty();
    for (int i = 0; i < all.getMaxTiles(); ++i) {
        const dtMeshHeader* head = all.getTile(i)->header;
        if (!head) continue;
        polygons += head->polyCount;
        bounds.Add(
            Bounds{{head->bmin[0], head->bmin[1], head->bmin[2]}, {head->bmax[0], head->bmax[1], head->bmax[2]}});
    }
    int nodes = std::clamp(int(std::bit_ceil(unsigned(polygons + 1))), 512, 32768);
    query.init(mesh.get(), nodes);
    search.init(mesh.get(), nodes);
    searching_ = false;
    // Paths over what is no more are asked for anew.
    for (auto& walker : walkers) {
        walker->straight = false;
        if (!walker->bound) {
            Bind(*walker, walker->agent->GetTransform().Position());
        } else if (!walker->corridor.isValid(4096, &query, &filter)) {
            bool walks = walker->agent->hasPath_ || walker->waits;
            vec3 goal = walker->agent->destination_;
            Bind(*walker, walker->position + walker->aside);
            if (walks) Ask(*walker, goal);
        }
    }
}

dtPolyRef Navigation::Inner::Find(vec3 point, vec3 reach, vec3& nearest) {
    dtPolyRef ref = 0;
    nearest = point;
    if (mesh && polygons) query.findNearestPoly(&point.x, &reach.x, &filter, &ref, &nearest.x);
    return ref;
}

bool Navigation::Inner::Nearest(vec3 asked, float maxDistance, dtPolyRef& ref, vec3& nearest) {
    if (mesh) Changed();
    if (!polygons || !std::isfinite(asked.x + asked.y + asked.z) || !(maxDistance >= 0)) return false;
    // From far away all places of the mesh lie in one direction: it is enough to look from two mesh sizes away. Each
    // search goes through all tiles that could lie between, which would take for ever.
    vec3 middle = bounds.Center(), way = asked - middle, point = asked;
    float away = std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)});
    float farthest = 2 * glm::distance(bounds.min, bounds.max);
    if (away > farthest) point = middle + way * (farthest / away);
    vec3 far = glm::max(Abs(bounds.min - point), Abs(bounds.max - point));
    float widest = std::min(maxDistance, glm::length(far) + 1);
    for (float reach = std::min(2.0f, widest);; reach = std::min(reach * 4, widest)) {
        ref = Find(point, vec3(reach), nearest);
        float distance = ref ? glm::distance(point, nearest) : 0;
        // A point in the box's corner may lie farther away than one just outside of it.
        if (ref && distance > reach) ref = Find(point, vec3(std::min(distance, widest)), nearest);
        if (ref) return glm::distance(asked, nearest) <= maxDistance + 1e-4f;
        if (reach >= widest) return false;
    }
}

Navigation::Navigation(World& world) : inner_(std::make_unique<Inner>(world)) {}
Navigation::~Navigation() = default;
Navigation& Navigation::Current() {
    return World::Current().Get<Navigation>();
}

int Navigation::Add(const NavMesh& added) {
    Inner& in = *inner_;
    if (!in.Start(added.settings)) {
        Warn("{} has tiles of {} cells of {} m, the world's have {} of {}: bake it with the same", added.Describe(),
             added.settings.tile, added.settings.cell, in.settings.tile, in.settings.cell);
        return 0;
    }
    in.sources.push_back({++in.lastId, added.settings, added.tiles, {}});
    Inner::Source& source = in.sources.back();
    for (size_t i = 0; i < source.tiles->size(); ++i) {
        const NavTile& tile = (*source.tiles)[i];
        source.at[{tile.x, tile.z}] = int(i);
        in.Put(source, int(i), tile.mesh);
    }
    in.Changed();
    return source.id;
}
void Navigation::Remove(int id) {
    Inner& in = *inner_;
    auto source = std::find_if(in.sources.begin(), in.sources.end(), [id](auto& other) { return other.id == id; });
    if (source == in.sources.end()) return;
    for (size_t i = 0; i < source->tiles->size(); ++i) in.Put(*source, int(i), {});
    in.sources.erase(source);
    in.Changed();
    if (in.sources.empty()) in.mesh.reset();  // the next one may have tiles of another size
}
bool Navigation::HasMesh() const {
    return inner_->polygons > 0;
}

// --- questions ------------------------------------------------------------------------------------------------------

bool Navigation::NearestPoint(vec3 point, float maxDistance, NavMeshHit& hit, int areas) {
    hit = {};
    dtPolyRef ref;
    if (!areas || !inner_->Nearest(point, maxDistance, ref, hit.position)) return false;
    hit.hit = true;
    hit.distance = glm::distance(point, hit.position);
    hit.mask = 1;
    return true;
}

bool Navigation::FindPath(vec3 from, vec3 to, NavPath& path, int areas) {
    path = {};
    Inner& in = *inner_;
    dtPolyRef start, end;
    vec3 begin, goal;
    if (!areas || !in.Nearest(from, 5, start, begin) || !in.Nearest(to, 3e38f, end, goal)) return false;
    std::vector<dtPolyRef> polygons(2048);
    int count = 0;
    dtStatus status =
        in.query.findPath(start, end, &begin.x, &goal.x, &in.filter, polygons.data(), &count, int(polygons.size()));
    if (dtStatusFailed(status) || count == 0) return false;
    bool partial = polygons[size_t(count) - 1] != end;
    if (partial) in.query.closestPointOnPoly(polygons[size_t(count) - 1], &goal.x, &goal.x, nullptr);
    path.state = partial ? NavPathState::Partial : NavPathState::Complete;
    std::vector<vec3> corners(size_t(count) * 2 + 2);
    int corner = 0;
    in.query.findStraightPath(&begin.x, &goal.x, polygons.data(), count, &corners[0].x, nullptr, nullptr, &corner,
                              int(corners.size()));
    corners.resize(size_t(corner));
    path.corners = std::move(corners);
    return true;
}

bool Navigation::Raycast(vec3 from, vec3 to, NavMeshHit& hit, int areas) {
    hit = {};
    Inner& in = *inner_;
    dtPolyRef start;
    vec3 begin;
    if (!areas || !in.Nearest(from, 5, start, begin)) return false;
    dtRaycastHit ray{};
    if (dtStatusFailed(in.query.raycast(start, &begin.x, &to.x, &in.filter, 0, &ray))) return false;
    bool barred = ray.t < 1;
    hit.hit = barred;
    hit.position = begin + (to - begin) * std::min(ray.t, 1.0f);
    if (barred) hit.normal = {ray.hitNormal[0], ray.hitNormal[1], ray.hitNormal[2]};
    hit.distance = glm::distance(begin, hit.position);
    hit.mask = 1;
    return barred;
}

std::vector<vec3> Navigation::Triangles() const {
    std::vector<vec3> points;
    const dtNavMesh* mesh = inner_->mesh.get();
    for (int t = 0; mesh && t < mesh->getMaxTiles(); ++t) {
        const dtMeshTile* tile = mesh->getTile(t);
        for (int p = 0; tile->header && p < tile->header->polyCount; ++p) {
            const dtPoly& poly = tile->polys[p];
            const dtPolyDetail& detail = tile->detailMeshes[p];
            for (unsigned i = 0; i < detail.triCount; ++i) {
                const unsigned char* corner = &tile->detailTris[(detail.triBase + i) * 4];
                for (int c = 0; c < 3; ++c) {
                    const float* at = corner[c] < poly.vertCount
                                          ? &tile->verts[poly.verts[corner[c]] * 3]
                                          : &tile->detailVerts[(detail.vertBase + corner[c] - poly.vertCount) * 3];
                    points.emplace_back(at[0], at[1], at[2]);
                }
            }
        }
    }
    return points;
}

// --- a scene's mesh -------------------------------------------------------------------------------------------------

void NavMeshSurface::WhenEnabled() {
    if (mesh_) id_ = GetWorld().Get<Navigation>().Add(*mesh_);
}
void NavMeshSurface::WhenDisabled() {
    GetWorld().Get<Navigation>().Remove(std::exchange(id_, 0));
}
void NavMeshSurface::WhenEnded() {
    if (own_) Destroy(own_.Get());
}
void NavMeshSurface::SetMesh(NavMesh* mesh) {
    if (mesh_ == mesh) return;
    bool running = ActiveAndEnabled();
    if (running) WhenDisabled();
    mesh_ = mesh;
    if (running) WhenEnabled();
}
void NavMeshSurface::Build() {
    TriangleSoup soup;
    if (wholeScene)
        GetWorld().EachRoot([&](SceneObject& root) { return AddColliders(root, settings.layers, soup), false; });
    else
        AddColliders(Owner(), settings.layers, soup);
    Ref<NavMesh> old = own_;
    own_ = NavMesh::Bake(soup, settings);
    SetMesh(own_.Get());
    if (old) Destroy(old.Get());
}

static NavMeshHit ScriptNearestPoint(vec3 point, std::optional<float> maxDistance) {
    NavMeshHit hit;
    Navigation::Current().NearestPoint(point, maxDistance.value_or(3e38f), hit);
    return hit;
}
static NavPath ScriptFindPath(vec3 from, vec3 to) {
    NavPath path;
    Navigation::Current().FindPath(from, to, path);
    return path;
}

DESCRIBE(NavPathState) {
    type.Value("Complete", NavPathState::Complete);
    type.Value("Partial", NavPathState::Partial);
    type.Value("Invalid", NavPathState::Invalid);
}
DESCRIBE(NavMeshHit) {
    type.Fields<&NavMeshHit::hit, &NavMeshHit::position, &NavMeshHit::normal, &NavMeshHit::distance,
                &NavMeshHit::mask>();
}
DESCRIBE(NavPath) {
    type.Fields<&NavPath::state, &NavPath::corners>();
}
DESCRIBE(Navigation) {
    type.Summary("Questions to the mesh on which one can walk.");
    type.Static<&ScriptNearestPoint>("NearestPoint");
    type.Static<&ScriptFindPath>("FindPath");
}
DESCRIBE(NavMeshSurface) {
    type.Base<Component>();
    type.Summary("Brings a navigation mesh into the world: a baked one, or one made of the colliders here.");
    type.SavedProperty<&NavMeshSurface::GetMesh, &NavMeshSurface::SetMesh>("mesh");
    type.Fields<&NavMeshSurface::wholeScene, &NavMeshSurface::settings>();
    type.Methods<&NavMeshSurface::Build>();
}
}  // namespace engine

template <>
const void* engine::walked::OwnerOf<engine::Navigation::Inner>(Component*) {
    auto* made = World::Exists() ? World::Current().Made<Navigation>() : nullptr;
    return made ? &made->inner() : nullptr;
}
GROWS(engine::Navigation::Inner::sources);
GROWS(engine::Navigation::Inner::walkers);
GROWS(engine::Navigation::Inner::holes_);
GROWS(engine::Navigation::Inner::cutTiles_);
GROWS(engine::Navigation::Inner::asking_);
GROWS(engine::Navigation::Inner::row_);
GROWS(engine::Navigation::Inner::path_);
GROWS(engine::Navigation::Inner::standing_);
