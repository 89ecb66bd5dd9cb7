#include "engine/content/mesh_simplifier.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <glm/geometric.hpp>
#include <limits>
#include <numeric>
#include <queue>
#include <unordered_map>
#include <utility>

namespace engine {
namespace {
using glm::dvec3;

/// The squares of distances from planes, summed up by weight.
struct Planes {
    double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, x = 0, y = 0, z = 0, all = 0, weight = 0;
    void Add(const dvec3& n, const dvec3& on, double w) {
        double d = -glm::dot(n, on);
        xx += w * n.x * n.x, xy += w * n.x * n.y, xz += w * n.x * n.z, yy += w * n.y * n.y, yz += w * n.y * n.z;
        zz += w * n.z * n.z, x += w * n.x * d, y += w * n.y * d, z += w * n.z * d, all += w * d * d, weight += w;
    }
    void Add(const Planes& o) {
        xx += o.xx, xy += o.xy, xz += o.xz, yy += o.yy, yz += o.yz, zz += o.zz, x += o.x, y += o.y, z += o.z;
        all += o.all, weight += o.weight;
    }
    /// The mean distance of a point.
    double From(const dvec3& p) const {
        if (weight <= 0) return 0;
        double sum = p.x * (xx * p.x + 2 * (xy * p.y + xz * p.z + x)) + p.y * (yy * p.y + 2 * (yz * p.z + y)) +
                     p.z * (zz * p.z + 2 * z) + all;
        return std::sqrt(std::max(sum, 0.0) / weight);
    }
};

/// What a vertex shows: its colour as the eye sees it, and the way it faces.
using Look = std::array<float, 7>;
/// The looks of a surface, summed up by its size in square metres.
struct Surface {
    double size = 0, squares = 0;
    std::array<double, 7> sum{};
    void Add(const Surface& o) {
        size += o.size, squares += o.squares;
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += o.sum[i];
    }
    void Add(const Look& look, double part) {
        size += part;
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += look[i] * part, squares += double(look[i]) * look[i] * part;
    }
    /// How much is to be seen when all of it looks like this.
    double Unlike(const Look& look) const {
        double unlike = squares;
        for (size_t i = 0; i < sum.size(); ++i) unlike += look[i] * (look[i] * size - 2 * sum[i]);
        return std::max(unlike, 0.0);
    }
};
}  // namespace

struct MeshSimplifier::Work {
    struct Triangle {
        std::array<uint32_t, 3> vertices;
        uint32_t part = 0;
        bool gone = false;
    };
    struct Step {
        double cost;
        uint32_t from, to, fromAge, toAge;
        bool operator<(const Step& other) const { return cost > other.cost; }  // the cheapest comes first
    };
    const MeshData& mesh;
    bool pictured;
    std::vector<uint32_t> placeOf;  // of each vertex
    std::vector<dvec3> places;
    std::vector<std::vector<uint32_t>> vertices;  // at each place
    std::vector<std::vector<uint32_t>> around;    // triangles at each place
    std::vector<Triangle> triangles;
    std::vector<Planes> planes, edges;  // of each place: surfaces; what they end at
    std::vector<Look> looks;            // of each vertex
    std::vector<Surface> shown;         // what each vertex stands for
    std::vector<uint32_t> partOf;       // sub-mesh of each vertex
    std::vector<uint32_t> ages;         // of each place: grows with each change around it
    std::priority_queue<Step> steps;
    struct Part {
        double whole = 0, now = 0;  // square metres
    };
    std::vector<Part> parts;           // that stand apart
    std::vector<uint32_t> standsWith;  // the part of each place
    size_t left = 0;                   // triangles
    double reached = 0;                // the dearest step so far
    // Of the step that is looked at:
    std::vector<std::pair<uint32_t, uint32_t>> moves, heirs;
    std::vector<uint32_t> shownThere;
    double surface = 0;  // of the whole mesh

    Work(const MeshData& from, bool picturedOut) : mesh(from), pictured(picturedOut) {
        FindPlaces();
        FindLooks();
        for (size_t part = 0; part < mesh.subMeshes.size(); ++part) {
            const SubMesh& sub = mesh.subMeshes[part];
            for (uint32_t i = sub.firstIndex; i + 2 < sub.firstIndex + sub.indexCount; i += 3)
                AddTriangle({mesh.indices[i], mesh.indices[i + 1], mesh.indices[i + 2]}, uint32_t(part));
        }
        FindEdges();
        FindParts();
        for (uint32_t place = 0; place < places.size(); ++place) AddSteps(place, true);
    }

    void FindPlaces() {
        const float size = std::max(glm::distance(mesh.boundsMin, mesh.boundsMax), 1e-6f);
        std::unordered_multimap<uint64_t, uint32_t> known;
        for (uint32_t i = 0; i < mesh.positions.size(); ++i) {
            const glm::vec3 at = (mesh.positions[i] - mesh.boundsMin) / size;
            uint64_t key = 0;
            for (int axis = 0; axis < 3; ++axis)
                key = key << 21 | uint64_t(std::clamp(std::lround(at[axis] * 1e5f), 0l, 2097151l));
            // Legs that touch each other at rest are two.
            auto [from, end] = known.equal_range(key);
            auto same =
                std::find_if(from, end, [&](auto& one) { return MovedAlike(i, vertices[one.second][0]) > 0.3f; });
            uint32_t place = same != end ? same->second : uint32_t(places.size());
            if (same == end) known.emplace(key, place), places.emplace_back(mesh.positions[i]), vertices.emplace_back();
            placeOf.push_back(place);
            vertices[place].push_back(i);
        }
        around.resize(places.size()), planes.resize(places.size()), edges.resize(places.size());
        ages.resize(places.size());
    }
    /// The share of two vertices' ways that the same bones decide.
    float MovedAlike(uint32_t vertex, uint32_t other) const {
        if (mesh.boneWeights.empty()) return 1;
        const BoneWeights &a = mesh.boneWeights[vertex], &b = mesh.boneWeights[other];
        float shared = 0;
        for (int i = 0; i < 4; ++i)
            for (int k = 0; k < 4; ++k)
                if (a.bone[i] == b.bone[k]) shared += std::min(a.weight[i], b.weight[k]);
        return std::min(shared, 1.0f);
    }
    void FindLooks() {
        constexpr float kLight = 0.15f;  // what facing another way changes, beside white and black
        looks.resize(mesh.positions.size());
        for (size_t i = 0; i < looks.size(); ++i) {
            for (int c = 0; c < 4 && !mesh.colours.empty(); ++c)
                looks[i][size_t(c)] = std::sqrt(std::clamp(mesh.colours[i][c], 0.0f, 1.0f)) * (c < 3 ? 0.577f : 1.0f);
            for (int c = 0; c < 3 && !mesh.normals.empty(); ++c) looks[i][size_t(c) + 4] = mesh.normals[i][c] * kLight;
        }
        shown.resize(looks.size());
        partOf.resize(looks.size(), ~0u);
    }
    dvec3 Across(const Triangle& t) const {
        const dvec3 &a = places[placeOf[t.vertices[0]]], &b = places[placeOf[t.vertices[1]]];
        return glm::cross(b - a, places[placeOf[t.vertices[2]]] - a);
    }
    void AddTriangle(std::array<uint32_t, 3> corners, uint32_t part) {
        Triangle t{corners, part};
        uint32_t a = placeOf[corners[0]], b = placeOf[corners[1]], c = placeOf[corners[2]];
        if (a == b || b == c || c == a) return;
        dvec3 across = Across(t);
        double area = glm::length(across) / 2;
        surface += area;
        for (uint32_t corner : corners) {
            uint32_t place = placeOf[corner];
            around[place].push_back(uint32_t(triangles.size()));
            if (area > 0) planes[place].Add(across / (area * 2), places[place], area);
            shown[corner].Add(looks[corner], area / 3);
            partOf[corner] = part;
        }
        triangles.push_back(t), ++left;
    }
    /// Where a surface ends, or turns back as a leaf's does, it has to end still. The same, by how much they differ, for
    /// two colours that meet.
    void FindEdges() {
        struct Side {
            dvec3 out{0};  // what its triangles have in common
            Look look{};   // of the first one
            float differs = -1;
        };
        std::unordered_map<uint64_t, Side> sides;
        auto each = [&](auto&& use) {
            for (const Triangle& t : triangles)
                for (size_t k = 0; k < 3; ++k) {
                    const uint32_t corners[2]{t.vertices[k], t.vertices[(k + 1) % 3]};
                    uint64_t a = placeOf[corners[0]], b = placeOf[corners[1]];
                    dvec3 along = places[b] - places[a], out = glm::cross(along, Across(t));
                    if (double length = glm::length(out); length > 0)
                        use(sides[std::min(a, b) << 32 | std::max(a, b)], corners, along, out / length);
                }
        };
        each([&](Side& side, const uint32_t* corners, const dvec3&, const dvec3& out) {
            side.out += out;
            float differs = 0;
            for (size_t i = 0; i < 4; ++i) {
                float look = (looks[corners[0]][i] + looks[corners[1]][i]) / 2;
                if (side.differs < 0) side.look[i] = look;
                differs += (look - side.look[i]) * (look - side.look[i]);
            }
            side.differs = std::max(side.differs, std::sqrt(differs));
        });
        each([&](Side& side, const uint32_t* corners, const dvec3& along, const dvec3& out) {
            double held = glm::dot(side.out, out) > 0.9 ? 1 : std::min(side.differs * 2, 1.0f);
            if (held < 0.1) return;
            for (int i : {0, 1})
                edges[placeOf[corners[i]]].Add(out * held, places[placeOf[corners[i]]], glm::dot(along, along));
        });
    }

    void FindParts() {
        standsWith.assign(places.size(), ~0u);
        std::vector<uint32_t> open, others;
        for (uint32_t first = 0; first < places.size(); ++first) {
            if (standsWith[first] != ~0u) continue;
            standsWith[first] = uint32_t(parts.size());
            for (open.push_back(first); !open.empty();) {
                Neighbours(open.back(), others);
                open.pop_back();
                for (uint32_t other : others)
                    if (std::exchange(standsWith[other], uint32_t(parts.size())) == ~0u) open.push_back(other);
            }
            parts.emplace_back();
        }
        for (const Triangle& t : triangles)
            parts[standsWith[placeOf[t.vertices[0]]]].whole += glm::length(Across(t)) / 2;
        for (Part& part : parts) part.now = part.whole;
    }
    /// How much surface a step takes away.
    double Shrinks(uint32_t from, uint32_t to) const {
        double by = 0;
        for (uint32_t i : around[from]) {
            const Triangle& t = triangles[i];
            std::array<dvec3, 3> corners;
            for (size_t k = 0; k < 3; ++k)
                corners[k] = places[placeOf[t.vertices[k]] == from ? to : placeOf[t.vertices[k]]];
            by += glm::length(Across(t)) - glm::length(glm::cross(corners[1] - corners[0], corners[2] - corners[0]));
        }
        return by / 2;
    }

    bool Has(const Triangle& t, uint32_t place) const {
        return std::ranges::any_of(t.vertices, [&](uint32_t vertex) { return placeOf[vertex] == place; });
    }
    /// Places beside one, each once.
    void Neighbours(uint32_t place, std::vector<uint32_t>& out) const {
        out.clear();
        for (uint32_t i : around[place])
            for (uint32_t vertex : triangles[i].vertices)
                if (placeOf[vertex] != place) out.push_back(placeOf[vertex]);
        std::ranges::sort(out);
        out.erase(std::unique(out.begin(), out.end()), out.end());
    }

    void AddSteps(uint32_t place, bool first) {
        std::vector<uint32_t> others;
        Neighbours(place, others);
        for (uint32_t other : others) {
            AddStep(place, other);
            if (!first) AddStep(other, place);
        }
    }
    void AddStep(uint32_t from, uint32_t to) {
        double cost = Cost(from, to);
        if (std::isfinite(cost)) steps.push({cost, from, to, ages[from], ages[to]});
    }

    /// What one sees when all at a place moves to another one beside it, in metres; leaves in `moves` which vertices
    /// the triangles get, and in `heirs` who stands for whom from then on.
    double Cost(uint32_t from, uint32_t to) {
        constexpr double kNever = std::numeric_limits<double>::infinity();
        // A plane goes on where a curved surface bends away from it: the step looks farther than what one sees.
        double cost = std::max(planes[from].From(places[to]) * 0.5, edges[from].From(places[to]) * 2);
        moves.clear(), heirs.clear(), shownThere.clear();
        for (uint32_t i : around[to])
            if (!Has(triangles[i], from)) shownThere.push_back(CornerAt(triangles[i], to));
        for (uint32_t i : around[from]) {
            if (Has(triangles[i], to)) continue;
            uint32_t vertex = CornerAt(triangles[i], from);
            if (std::ranges::find(moves, vertex, &std::pair<uint32_t, uint32_t>::first) != moves.end()) continue;
            uint32_t best = FindMatch(vertex, to);
            if (best == ~0u) return kNever;
            moves.emplace_back(vertex, best), shownThere.push_back(best);
            cost = std::max(cost, Bending(vertex, best));
        }
        if (shownThere.empty()) return kNever;
        // A blossom, or the arm of a lamp, doesn't vanish little by little either.
        if (const Part& part = parts[standsWith[from]]; part.now - Shrinks(from, to) < part.whole * 0.65)
            cost = std::max(cost, std::sqrt(part.whole));
        double unlike = 0;
        for (uint32_t place : {from, to})
            for (uint32_t vertex : vertices[place]) {
                if (shown[vertex].size <= 0) continue;
                uint32_t heir = shownThere[0];
                double least = std::numeric_limits<double>::infinity();
                for (uint32_t other : shownThere)
                    if (double by = shown[vertex].Unlike(looks[other]); by < least) least = by, heir = other;
                unlike += least;
                heirs.emplace_back(vertex, heir);
            }
        return std::max(cost, 1.7 * std::sqrt(unlike));
    }
    uint32_t CornerAt(const Triangle& t, uint32_t place) const {
        return *std::ranges::find(t.vertices, place, [&](uint32_t vertex) { return placeOf[vertex]; });
    }
    /// The vertex at a place that goes on with what this one shows.
    uint32_t FindMatch(uint32_t vertex, uint32_t to) const {
        uint32_t best = ~0u;
        float least = std::numeric_limits<float>::infinity();
        for (uint32_t other : vertices[to]) {
            if (partOf[other] != partOf[vertex]) continue;
            bool joined = std::ranges::any_of(around[to], [&](uint32_t i) {
                auto& corners = triangles[i].vertices;
                return std::ranges::find(corners, other) != corners.end() &&
                       std::ranges::find(corners, vertex) != corners.end();
            });
            if (pictured && !joined) continue;
            float unlike = joined ? 0.0f : 0.005f;
            for (size_t i = 0; i < looks[vertex].size(); ++i) {
                float by = looks[vertex][i] - looks[other][i];
                unlike += by * by;
            }
            if (unlike < least) least = unlike, best = other;
        }
        return best;
    }
    /// How far the two may part when the mesh bends: by bones and by shapes.
    double Bending(uint32_t vertex, uint32_t other) const {
        double most = (1 - MovedAlike(vertex, other)) * glm::distance(mesh.positions[vertex], mesh.positions[other]);
        for (const BlendShape& shape : mesh.blendShapes)
            most = std::max(most, 0.5 * glm::distance(shape.positions[vertex], shape.positions[other]));
        return most;
    }
    /// Whether the surface stays one: nothing turns over, and no two sides of it fall together.
    bool Keeps(uint32_t from, uint32_t to) const {
        static thread_local std::vector<uint32_t> here, there, both;
        Neighbours(from, here), Neighbours(to, there);
        both.clear();
        std::ranges::set_intersection(here, there, std::back_inserter(both));
        size_t shared = 0;
        for (uint32_t i : around[from]) {
            const Triangle& t = triangles[i];
            if (Has(t, to)) {
                ++shared;
                continue;
            }
            std::array<dvec3, 3> corners;
            for (size_t k = 0; k < 3; ++k)
                corners[k] = places[placeOf[t.vertices[k]] == from ? to : placeOf[t.vertices[k]]];
            dvec3 before = Across(t), after = glm::cross(corners[1] - corners[0], corners[2] - corners[0]);
            if (glm::dot(before, after) <= 0.1 * glm::length(before) * glm::length(after)) return false;
        }
        return both.size() <= shared && (around[from].size() > shared || around[to].size() > shared);
    }

    void Take(const Step& step) {
        parts[standsWith[step.from]].now -= Shrinks(step.from, step.to);
        std::vector<Surface> before;
        for (auto [vertex, heir] : heirs) before.push_back(std::exchange(shown[vertex], {}));
        for (size_t i = 0; i < heirs.size(); ++i) shown[heirs[i].second].Add(before[i]);
        for (uint32_t i : around[step.from]) {
            Triangle& t = triangles[i];
            if (Has(t, step.to)) {
                t.gone = true, --left;
                continue;
            }
            for (uint32_t& corner : t.vertices)
                if (placeOf[corner] == step.from)
                    for (auto [vertex, other] : moves)
                        if (vertex == corner) {
                            corner = other;
                            break;
                        }
            around[step.to].push_back(i);
        }
        std::vector<uint32_t> others;
        Neighbours(step.from, others);
        for (uint32_t other : others) std::erase_if(around[other], [&](uint32_t i) { return triangles[i].gone; });
        around[step.from].clear();
        planes[step.to].Add(planes[step.from]), edges[step.to].Add(edges[step.from]);
        ++ages[step.from], ++ages[step.to];
        AddSteps(step.to, false);
    }

    /// Without parts that stand apart and are smaller than a pixel, as long as they are few: flowers make a meadow.
    std::vector<std::vector<uint32_t>> Seen(double metres) const {
        std::vector<uint32_t> solids(places.size());
        std::iota(solids.begin(), solids.end(), 0u);
        auto solidOf = [&](const Triangle& t, size_t corner = 0) {
            uint32_t place = placeOf[t.vertices[corner]];
            while (solids[place] != place) place = solids[place] = solids[solids[place]];
            return place;
        };
        for (const Triangle& t : triangles)
            for (size_t k = 1; k < 3 && !t.gone; ++k) solids[solidOf(t, k)] = solidOf(t);
        std::vector<double> sizes(places.size());
        double all = 0;
        for (const Triangle& t : triangles) {
            if (t.gone) continue;
            double size = glm::length(Across(t)) / 2;
            sizes[solidOf(t)] += size, all += size;
        }
        std::vector<uint32_t> small;
        for (uint32_t i = 0; i < sizes.size(); ++i)
            if (sizes[i] > 0 && sizes[i] < metres * metres * 0.5) small.push_back(i);
        std::ranges::sort(small, {}, [&](uint32_t i) { return sizes[i]; });
        double room = all / 20;
        for (uint32_t i : small)
            if ((room -= sizes[i]) > 0) sizes[i] = 0;
        std::vector<std::vector<uint32_t>> indices(mesh.subMeshes.size());
        for (const Triangle& t : triangles)
            if (!t.gone && sizes[solidOf(t)] > 0)
                indices[t.part].insert(indices[t.part].end(), t.vertices.begin(), t.vertices.end());
        return indices;
    }
};

MeshSimplifier::MeshSimplifier(const MeshData& mesh, bool pictured) : work_(std::make_unique<Work>(mesh, pictured)) {}
MeshSimplifier::~MeshSimplifier() = default;

size_t MeshSimplifier::GoTo(size_t triangles, float metres) {
    Work& work = *work_;
    while (!work.steps.empty() && (work.left > triangles || work.steps.top().cost <= metres)) {
        Work::Step step = work.steps.top();
        work.steps.pop();
        if (step.fromAge != work.ages[step.from] || step.toAge != work.ages[step.to]) continue;
        if (!work.Keeps(step.from, step.to)) continue;
        if (double cost = work.Cost(step.from, step.to); cost > step.cost * 1.001) {  // its part has shrunk since
            step.cost = cost;
            if (std::isfinite(cost)) work.steps.push(step);
            continue;
        }
        work.reached = std::max(work.reached, step.cost);
        work.Take(step);
    }
    return work.left;
}
float MeshSimplifier::Error() const {
    // Small parts that shrink by less than a pixel each are seen to shrink all together.
    double surface = 0;
    for (auto& t : work_->triangles)
        if (!t.gone) surface += glm::length(work_->Across(t)) / 2;
    constexpr double kLargest = 1.5;  // beside the mean, which is what the steps go by
    return float(kLargest * work_->reached /
                 std::sqrt(std::clamp(surface / std::max(work_->surface, 1e-12), 0.1, 1.0)));
}
std::vector<std::vector<uint32_t>> MeshSimplifier::Indices() const {
    return work_->Seen(work_->reached);
}
}  // namespace engine
