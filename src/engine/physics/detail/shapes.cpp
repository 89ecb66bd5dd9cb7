#include <BulletCollision/CollisionDispatch/btConvexConcaveCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <LinearMath/btAabbUtil2.h>
#include <LinearMath/btConvexHullComputer.h>

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/physics/detail/inner.h"

namespace engine {

// --- meshes ---------------------------------------------------------------------------------------------------------

MeshShape::MeshShape(const MeshData& data) : points(data.positions) {
    indices.reserve(data.indices.size());
    for (size_t i = 0; i + 2 < data.indices.size(); i += 3) {
        auto a = data.indices[i], b = data.indices[i + 1], c = data.indices[i + 2];
        if (std::max({a, b, c}) >= points.size()) continue;
        indices.insert(indices.end(), {int(a), int(b), int(c)});
    }
    if (indices.empty()) return;
    array = std::make_unique<btTriangleIndexVertexArray>(int(indices.size() / 3), indices.data(), int(3 * sizeof(int)),
                                                         int(points.size()), &points[0].x, int(sizeof(vec3)));
    shape = std::make_unique<btBvhTriangleMeshShape>(array.get(), true);
    shape->setMargin(0);
}

HullShape::HullShape(const std::vector<vec3>& points) {
    btConvexHullComputer hull;
    hull.compute(&points[0].x, int(sizeof(vec3)), int(points.size()), 0, 0);
    for (int i = 0; i < hull.vertices.size(); ++i) addPoint(hull.vertices[i], false);
    recalcLocalAabb();
    setMargin(0);
    for (int i = 0; i < hull.vertices.size(); ++i) middle += Vec(hull.vertices[i]) / float(hull.vertices.size());
    for (int f = 0; f < hull.faces.size(); ++f) {
        const auto* edge = &hull.edges[hull.faces[f]];
        vec3 a = Vec(hull.vertices[edge->getSourceVertex()]), b = Vec(hull.vertices[edge->getTargetVertex()]);
        vec3 c = Vec(hull.vertices[edge->getNextEdgeOfFace()->getTargetVertex()]);
        vec3 normal = glm::cross(b - a, c - a);
        float length = glm::length(normal);
        if (length < 1e-12f) continue;
        normal /= length;
        if (glm::dot(normal, a - middle) < 0) normal = -normal;
        planes.emplace_back(normal, glm::dot(normal, a));
        const float away = glm::dot(normal, a - middle);
        inside = planes.size() == 1 ? away : std::min(inside, away);
    }
}

// --- height grids ---------------------------------------------------------------------------------------------------

GridShape::GridShape(HeightGrid& grid) : grid(&grid) {
    m_shapeType = gridShapeType;
    m_collisionMargin = 0;
    vec2 range = grid.Range();
    vec3 size(float(grid.columns - 1) * grid.cell, range.y - range.x, float(grid.rows - 1) * grid.cell);
    half = size * 0.5f;
    middle = vec3(half.x, (range.x + range.y) * 0.5f, half.z);
}
void GridShape::getAabb(const btTransform& t, btVector3& min, btVector3& max) const {
    btTransformAabb(Bt(half), 0.02f, t, min, max);
}
void GridShape::processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const {
    const HeightGrid* g = grid.Get();
    if (!g || g->Empty()) return;
    auto cellOf = [&](float at, float middle, int cells) {
        return int(std::clamp(std::floor((at + middle) / g->cell), 0.0f, float(cells - 1)));
    };
    int x0 = cellOf(min.x(), middle.x, g->columns - 1), x1 = cellOf(max.x(), middle.x, g->columns - 1);
    int z0 = cellOf(min.z(), middle.z, g->rows - 1), z1 = cellOf(max.z(), middle.z, g->rows - 1);
    // Each triangle under a rigid body costs a search of its own: a large one meets a coarser ground.
    int step = 1;
    if (dynamic_cast<btConvexTriangleCallback*>(callback))
        while (std::max(x1 - x0, z1 - z0) / step > 8) step *= 2;
    float low = min.y() + middle.y, high = max.y() + middle.y;
    auto corner = [&](int x, int z) {
        return btVector3(float(x) * g->cell - middle.x, g->Point(x, z) - middle.y, float(z) * g->cell - middle.z);
    };
    for (int z = z0 / step * step; z <= z1; z += step) {
        for (int x = x0 / step * step; x <= x1; x += step) {
            const int right = std::min(x + step, g->columns - 1), back = std::min(z + step, g->rows - 1);
            const float* near = &g->heights[size_t(x) + size_t(z) * size_t(g->columns)];
            const float* far = near + (back - z) * g->columns;
            if (std::min({near[0], near[right - x], far[0], far[right - x]}) > high) continue;
            if (std::max({near[0], near[right - x], far[0], far[right - x]}) < low) continue;
            int number = (x + z * (g->columns - 1)) * 2;
            btVector3 upper[3]{corner(x, z), corner(x, back), corner(right, back)};
            btVector3 lower[3]{corner(x, z), corner(right, back), corner(right, z)};
            callback->processTriangle(upper, 0, number);
            callback->processTriangle(lower, 0, number + 1);
        }
    }
}

/// Fronts as in MeshData. `fraction` comes with the longest way that counts.
static bool RayTriangle(vec3 from, vec3 way, vec3 a, vec3 b, vec3 c, float& fraction, vec3& normal) {
    vec3 ab = b - a, ac = c - a, n = glm::cross(ab, ac);
    float against = -glm::dot(way, n);
    if (against <= 0) return false;
    float t = glm::dot(from - a, n);
    if (t < 0 || t > fraction * against) return false;
    vec3 e = glm::cross(from - a, way);
    float v = glm::dot(ac, e), w = -glm::dot(ab, e), slack = -1e-5f * against;
    if (v < slack || w < slack || v + w > against - slack) return false;
    fraction = t / against;
    normal = n / glm::length(n);
    return true;
}

bool GridShape::Ray(vec3 from, vec3 way, float& fraction, vec3& normal) const {
    const HeightGrid* g = grid.Get();
    if (!g || g->Empty()) return false;
    from += middle;
    // The part of the way that lies over the grid.
    float begin = 0, end = fraction, sizes[2]{half.x * 2, half.z * 2};
    for (int axis : {0, 2}) {
        float size = sizes[axis / 2];
        if (std::abs(way[axis]) < 1e-9f) {
            if (from[axis] < 0 || from[axis] > size) return false;
            continue;
        }
        float enter = -from[axis] / way[axis], leave = (size - from[axis]) / way[axis];
        if (enter > leave) std::swap(enter, leave);
        begin = std::max(begin, enter), end = std::min(end, leave);
    }
    if (begin > end) return false;
    // From cell to cell.
    vec3 at = from + way * begin;
    int cell[2]{std::clamp(int(at.x / g->cell), 0, g->columns - 2), std::clamp(int(at.z / g->cell), 0, g->rows - 2)};
    int step[2];
    float next[2], width[2];
    for (int i = 0; i < 2; ++i) {
        float go = way[i * 2];
        step[i] = go > 0 ? 1 : -1;
        if (std::abs(go) < 1e-9f) {
            next[i] = width[i] = 3e38f;
            continue;
        }
        width[i] = g->cell / std::abs(go);
        next[i] = (float(cell[i] + (go > 0)) * g->cell - from[i * 2]) / go;
    }
    for (;;) {
        float leave = std::min({next[0], next[1], end});
        const float* near = &g->heights[size_t(cell[0]) + size_t(cell[1]) * size_t(g->columns)];
        const float* far = near + g->columns;
        float y0 = from.y + way.y * begin, y1 = from.y + way.y * leave;
        if (std::min(y0, y1) <= std::max({near[0], near[1], far[0], far[1]}) + 1e-3f &&
            std::max(y0, y1) >= std::min({near[0], near[1], far[0], far[1]}) - 1e-3f) {
            float x = float(cell[0]) * g->cell, z = float(cell[1]) * g->cell, c = g->cell;
            vec3 p00(x, near[0], z), p10(x + c, near[1], z), p01(x, far[0], z + c), p11(x + c, far[1], z + c);
            bool hit = RayTriangle(from, way, p00, p01, p11, fraction, normal);
            if (RayTriangle(from, way, p00, p11, p10, fraction, normal) || hit) return true;
        }
        if (leave >= end) return false;
        int axis = next[0] < next[1] ? 0 : 1;
        cell[axis] += step[axis];
        if (cell[axis] < 0 || cell[axis] > (axis ? g->rows : g->columns) - 2) return false;
        begin = next[axis];
        next[axis] += width[axis];
    }
}

// --- rays against one shape -----------------------------------------------------------------------------------------

static bool RayBox(vec3 half, vec3 from, vec3 way, float& fraction, vec3& normal) {
    float enter = -1, leave = fraction;
    int side = -1;
    for (int i = 0; i < 3; ++i) {
        if (way[i] == 0) {
            if (std::abs(from[i]) > half[i]) return false;
            continue;
        }
        float a = (-half[i] - from[i]) / way[i], b = (half[i] - from[i]) / way[i];
        if (a > b) std::swap(a, b);
        if (a > enter) enter = a, side = i;
        leave = std::min(leave, b);
    }
    if (side < 0 || enter < 0 || enter > leave) return false;
    fraction = enter;
    normal = vec3(0);
    normal[side] = way[side] > 0 ? -1.0f : 1.0f;
    return true;
}
static bool RaySphere(vec3 middle, float radius, vec3 from, vec3 way, float& fraction, vec3& normal) {
    vec3 m = from - middle;
    float a = glm::dot(way, way), b = glm::dot(m, way), c = glm::dot(m, m) - radius * radius;
    float root = b * b - a * c;
    if (c < 0 || b >= 0 || root < 0) return false;
    float t = (-b - std::sqrt(root)) / a;
    if (t > fraction) return false;
    fraction = std::max(t, 0.0f);
    normal = (m + way * fraction) / radius;
    return true;
}
/// Along y.
static bool RayCapsule(float half, float radius, vec3 from, vec3 way, float& fraction, vec3& normal) {
    vec3 nearest(0, std::clamp(from.y, -half, half), 0);
    if (glm::dot(from - nearest, from - nearest) < radius * radius) return false;  // begun inside
    float a = way.x * way.x + way.z * way.z, b = from.x * way.x + from.z * way.z;
    float c = from.x * from.x + from.z * from.z - radius * radius, root = b * b - a * c;
    bool hit = false;
    if (a > 0 && root >= 0) {
        float t = (-b - std::sqrt(root)) / a, y = from.y + way.y * t;
        if (t >= 0 && t <= fraction && std::abs(y) <= half) {
            fraction = t, hit = true;
            normal = vec3(from.x + way.x * t, 0, from.z + way.z * t) / radius;
        }
    }
    hit |= RaySphere({0, half, 0}, radius, from, way, fraction, normal);
    hit |= RaySphere({0, -half, 0}, radius, from, way, fraction, normal);
    return hit;
}
static bool RayHull(const HullShape& hull, vec3 from, vec3 way, float& fraction, vec3& normal) {
    float enter = -1, leave = fraction;
    const vec4* side = nullptr;
    for (const vec4& plane : hull.planes) {
        float above = glm::dot(vec3(plane), from) - plane.w, along = glm::dot(vec3(plane), way);
        if (along == 0) {
            if (above > 0) return false;
        } else if (along < 0) {
            if (-above / along > enter) enter = -above / along, side = &plane;
        } else {
            leave = std::min(leave, -above / along);
        }
    }
    if (!side || enter < 0 || enter > leave) return false;
    fraction = enter;
    normal = vec3(*side);
    return true;
}

namespace {
struct MeshRay final : btTriangleCallback {
    vec3 from, way, normal{0};
    float fraction;
    int triangle = -1;
    void processTriangle(btVector3* t, int, int index) override {
        if (RayTriangle(from, way, Vec(t[0]), Vec(t[1]), Vec(t[2]), fraction, normal)) triangle = index;
    }
};
}  // namespace

bool RayAt(const ColliderBody& body, vec3 from, vec3 way, float& fraction, vec3& normal, int& triangle) {
    const btCollisionShape* shape = body.shape.get();
    triangle = -1;
    if (shape->getShapeType() == gridShapeType)
        return static_cast<const GridShape*>(shape)->Ray(from - body.position, way, fraction, normal);
    quat back = glm::inverse(body.turn);
    from = back * (from - body.position), way = back * way;
    bool hit = false;
    switch (shape->getShapeType()) {
        case BOX_SHAPE_PROXYTYPE:
            hit = RayBox(Vec(static_cast<const btBoxShape*>(shape)->getHalfExtentsWithMargin()), from, way, fraction,
                         normal);
            break;
        case SPHERE_SHAPE_PROXYTYPE:
            hit =
                RaySphere(vec3(0), static_cast<const btSphereShape*>(shape)->getRadius(), from, way, fraction, normal);
            break;
        case CAPSULE_SHAPE_PROXYTYPE: {
            auto* capsule = static_cast<const btCapsuleShape*>(shape);
            hit = RayCapsule(capsule->getHalfHeight(), capsule->getRadius(), from, way, fraction, normal);
            break;
        }
        case CONVEX_HULL_SHAPE_PROXYTYPE:
            hit = RayHull(*static_cast<const HullShape*>(shape), from, way, fraction, normal);
            break;
        case SCALED_TRIANGLE_MESH_SHAPE_PROXYTYPE: {
            auto* mesh = static_cast<const PlacedMeshShape*>(shape);
            MeshRay ray;
            ray.from = from / mesh->scale, ray.way = way / mesh->scale, ray.fraction = fraction;
            mesh->mesh->shape->performRaycast(&ray, Bt(ray.from), Bt(ray.from + ray.way * fraction));
            hit = ray.triangle >= 0;
            if (hit) {
                fraction = ray.fraction, triangle = ray.triangle;
                normal = glm::normalize(ray.normal / mesh->scale);
            }
            break;
        }
        default:
            break;
    }
    if (hit) normal = body.turn * normal;
    return hit;
}

// --- overlaps -------------------------------------------------------------------------------------------------------

/// What Bullet's distance leaves out: the roundness of balls and capsules.
static float Roundness(const btConvexShape& shape) {
    switch (shape.getShapeType()) {
        case SPHERE_SHAPE_PROXYTYPE:
            return static_cast<const btSphereShape&>(shape).getRadius();
        case CAPSULE_SHAPE_PROXYTYPE:
            return static_cast<const btCapsuleShape&>(shape).getRadius();
        default:
            return shape.getMargin();
    }
}
/// `depth` grows, with the `way` that leads out of it.
static bool TouchesConvex(const btConvexShape& shape, const btTransform& at, const btConvexShape& other,
                          const btTransform& there, float& depth, vec3& way) {
    btGjkEpaSolver2::sResults results;
    btVector3 guess = there.getOrigin() - at.getOrigin();
    if (guess.fuzzyZero()) guess.setValue(0, 1, 0);
    float deep;
    if (btGjkEpaSolver2::Distance(&shape, at, &other, there, guess, results)) {
        deep = Roundness(shape) + Roundness(other) - results.distance;
        if (deep <= 0) return false;
    } else {
        if (results.status == btGjkEpaSolver2::sResults::Separated) return false;
        if (!btGjkEpaSolver2::Penetration(&shape, at, &other, there, guess, results)) return false;
        deep = -results.distance;
    }
    if (deep > depth) depth = deep, way = Vec(results.normal) * deep;
    return true;
}

vec3 NearestOn(const ColliderBody& body, vec3 point) {
    auto& shape = static_cast<const btConvexShape&>(*body.shape);
    btSphereShape ball(0);
    btTransform at(btQuaternion::getIdentity(), Bt(point));
    btGjkEpaSolver2::sResults results;
    const btTransform& there = body.object.getWorldTransform();
    if (!btGjkEpaSolver2::Distance(&ball, at, &shape, there, there.getOrigin() - at.getOrigin(), results)) return point;
    return point - Vec(results.normal) * std::max(0.0f, results.distance - Roundness(shape));
}

namespace {
struct TouchedTriangles final : btTriangleCallback {
    const btConvexShape* shape;
    btTransform at;  // in the triangles' space
    float depth = 0;
    vec3 way{0};
    bool touched = false;
    void processTriangle(btVector3* t, int, int) override {
        btTriangleShape triangle(t[0], t[1], t[2]);
        triangle.setMargin(0);
        touched |= TouchesConvex(*shape, at, triangle, btTransform::getIdentity(), depth, way);
    }
};
}  // namespace

bool Touches(const btConvexShape& shape, const btTransform& at, const ColliderBody& body, float& depth, vec3& way) {
    const btTransform& there = body.object.getWorldTransform();
    if (body.shape->isConvex())
        return TouchesConvex(shape, at, static_cast<const btConvexShape&>(*body.shape), there, depth, way);
    TouchedTriangles triangles;
    triangles.shape = &shape, triangles.at = there.inverseTimes(at), triangles.depth = depth;
    btVector3 min, max;
    shape.getAabb(triangles.at, min, max);
    static_cast<const btConcaveShape&>(*body.asked).processAllTriangles(&triangles, min, max);
    if (triangles.depth > depth) depth = triangles.depth, way = Vec(there.getBasis() * Bt(triangles.way));
    return triangles.touched;
}
}  // namespace engine
