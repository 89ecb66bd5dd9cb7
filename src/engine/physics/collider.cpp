/*
 * Turns collider components into Bullet shapes and into plain triangles. A setter stores its value
 * and calls ShapeChanged, which only marks the body and reports it to Physics::Inner; the shape
 * itself comes from MakeShape, which returns null when there is nothing to touch. GetBounds and
 * ClosestPoint run Sync before they read the shape. AddTriangles goes another way: it works from
 * the component's own values and the transform, without body_.
 */
#include "engine/physics/collider.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/detail/inner.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// Takes three new points for each triangle and shares none: in a soup of 6 points the triangle is
// 6, 7, 8.
void TriangleSoup::Add(vec3 a, vec3 b, vec3 c) {
    int first = int(points.size());
    points.insert(points.end(), {a, b, c});
    triangles.insert(triangles.end(), {first, first + 1, first + 2});
}

// Defined here because the header only declares ColliderBody, and the unique_ptr needs the whole
// type to destroy it.
Collider::Collider() = default;
Collider::~Collider() = default;

// Added first, watched second: PlaceMoved reads body_ without a test, so no move may be reported
// before there is a body.
void Collider::WhenEnabled() {
    GetWorld().Get<Physics>().inner().Add(*this);
    GetTransform().Watch(*this);
}
// The reverse of WhenEnabled, for the same reason: no move may arrive once the body is taken out.
void Collider::WhenDisabled() {
    GetTransform().Unwatch(*this);
    GetWorld().Get<Physics>().inner().Remove(*this);
}
void Collider::PlaceMoved() {
    if (!body_->moved) GetWorld().Get<Physics>().inner().Moved(*this);
}
// Without a body the stored value is enough. `reshaped` is set apart from the report, so it also
// counts for a collider that already waits as moved and isn't reported again.
void Collider::ShapeChanged() {
    if (!body_) return;
    body_->reshaped = true;
    PlaceMoved();
}
void Collider::SetTrigger(bool trigger) {
    // std::exchange returns the old value, so setting the same one again marks nothing.
    if (std::exchange(trigger_, trigger) != trigger) ShapeChanged();
}

Bounds Collider::GetBounds() {
    if (body_) GetWorld().Get<Physics>().inner().Sync();
    // Without a body or a leaf the bounds shrink to one point, the object's position.
    if (!body_ || !body_->leaf) return {GetTransform().Position(), GetTransform().Position()};
    btVector3 min, max;
    body_->shape->getAabb(body_->object.getWorldTransform(), min, max);
    return {Vec(min), Vec(max)};
}
vec3 Collider::ClosestPoint(vec3 point) {
    Bounds bounds = GetBounds();
    // GetBounds has synced by now. What isn't convex gets the nearest point of its bounds, and a
    // point inside them comes back unchanged; without a body the answer is the object's position.
    if (!body_ || !body_->leaf || !body_->shape->isConvex()) return glm::clamp(point, bounds.min, bounds.max);
    return NearestOn(*body_, point);
}

// --- boxes, balls, capsules -----------------------------------------------------------------------------------------

void BoxCollider::SetCenter(vec3 center) {
    center_ = center, ShapeChanged();
}
void BoxCollider::SetSize(vec3 size) {
    size_ = size, ShapeChanged();
}
// Null when more than one side is gone or the size is too large; the negated comparison refuses
// NaN as well. At scale 1 a size of (2, 0, 2) has one thin side and stays, (2, 0, 0) has two and
// doesn't.
std::unique_ptr<btCollisionShape> BoxCollider::MakeShape(vec3 scale) {
    vec3 half = Abs(size_ * scale) * 0.5f;
    // A box may be flat, but not gone.
    if (!(half.x + half.y + half.z < 1e6f) || int(half.x < 1e-5f) + int(half.y < 1e-5f) + int(half.z < 1e-5f) > 1)
        return nullptr;
    // Bullet takes the margin out of the half extents, so it must be less than the thinnest of
    // them: 0.002 less 0.001 leaves 0.001.
    auto box = std::make_unique<btBoxShape>(Bt(glm::max(half, 0.002f)));
    box->setMargin(0.001f);
    return box;
}
void BoxCollider::AddTriangles(TriangleSoup& soup) const {
    const mat4& place = GetTransform().ToWorld();
    vec3 corner[8];
    for (int i = 0; i < 8; ++i) {
        // Bits 0, 1, 2 choose the side on x, y, z: corner 5 is binary 101, so +x, -y, +z.
        vec3 side(i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f);
        corner[i] = vec3(place * vec4(center_ + size_ * side, 1));
    }
    // Faces -x, +x, -y, +y, -z, +z. The order of the four corners gives the front and the
    // diagonal, f[0] to f[2], that both triangles share.
    constexpr int faces[6][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}};
    for (auto& f : faces) {
        soup.Add(corner[f[0]], corner[f[1]], corner[f[2]]);
        soup.Add(corner[f[0]], corner[f[2]], corner[f[3]]);
    }
}

void SphereCollider::SetCenter(vec3 center) {
    center_ = center, ShapeChanged();
}
void SphereCollider::SetRadius(float radius) {
    radius_ = radius, ShapeChanged();
}
std::unique_ptr<btCollisionShape> SphereCollider::MakeShape(vec3 scale) {
    // The largest scale counts for all axes, so that it stays a ball: radius 0.5 at scale (1, 2,
    // 1) gives 1. AddTriangles reckons the same way, to match.
    float radius = radius_ * std::max({scale.x, scale.y, scale.z});
    return radius > 1e-5f && radius < 1e6f ? std::make_unique<btSphereShape>(radius) : nullptr;
}

/// Twelve sides from ring to ring, bottom first; a ring of radius 0 is a point.
struct Ring {
    float height, radius;
};
static void AddRound(TriangleSoup& soup, vec3 middle, const quat& turn, std::initializer_list<Ring> rings) {
    auto at = [&](const Ring& ring, int side) {
        // Steps of 30 degrees; side 12 points where side 0 does, which closes the ring.
        float angle = float(side) * pi / 6;
        return middle + turn * vec3(std::sin(angle) * ring.radius, ring.height, std::cos(angle) * ring.radius);
    };
    for (auto low = rings.begin(), high = low + 1; high != rings.end(); low = high++) {
        for (int i = 0; i < 12; ++i) {
            // Each side of a band is two triangles, one with an edge on each ring. On a ring of
            // radius 0 that edge has no length, so its triangle is left out.
            if (low->radius > 0) soup.Add(at(*low, i), at(*high, i), at(*low, i + 1));
            if (high->radius > 0) soup.Add(at(*low, i + 1), at(*high, i), at(*high, i + 1));
        }
    }
}
static void AddCapsule(TriangleSoup& soup, vec3 middle, const quat& turn, float half, float r) {
    // Sine and cosine of 45 degrees, so the ring between rim and tip lies on the round end.
    float cap = r * 0.7071f;
    AddRound(soup, middle, turn,
             {{-half - r, 0}, {-half - cap, cap}, {-half, r}, {half, r}, {half + cap, cap}, {half + r, 0}});
}
void SphereCollider::AddTriangles(TriangleSoup& soup) const {
    vec3 scale = Abs(GetTransform().WorldScale());
    AddCapsule(soup, GetTransform().PointToWorld(center_), identity, 0,
               radius_ * std::max({scale.x, scale.y, scale.z}));
}

void CapsuleCollider::SetCenter(vec3 center) {
    center_ = center, ShapeChanged();
}
void CapsuleCollider::SetRadius(float radius) {
    radius_ = radius, ShapeChanged();
}
void CapsuleCollider::SetHeight(float height) {
    height_ = height, ShapeChanged();
}
void CapsuleCollider::SetDirection(int direction) {
    // Kept within 0 to 2, since CapsuleSize uses it as an index into the scale: 7 becomes 2.
    direction_ = std::clamp(direction, 0, 2), ShapeChanged();
}
quat CapsuleCollider::ShapeTurn() const {
    // Bullet's capsule stands along y, so only x and z need a turn.
    return direction_ == 1 ? identity : FromTo({0, 1, 0}, direction_ == 0 ? vec3(1, 0, 0) : vec3(0, 0, 1));
}
/// Radius, and from the middle to where the round ends begin.
static vec2 CapsuleSize(float radius, float height, int direction, vec3 scale) {
    // The two axes across the capsule: for direction 2 they are 0 and 1.
    float across = std::max(scale[(direction + 1) % 3], scale[(direction + 2) % 3]);
    radius *= across;
    // At scale 1, height 2 and radius 0.5 give 1 - 0.5 = 0.5. When the round ends fill the height
    // it is 0, and MakeCapsule makes a ball.
    return {radius, std::max(0.0f, height * scale[direction] * 0.5f - radius)};
}
static std::unique_ptr<btCollisionShape> MakeCapsule(vec2 size) {
    bool sound = size.x > 1e-5f && size.x + size.y < 1e6f;
    if (!sound) return nullptr;
    if (size.y <= 0) return std::make_unique<btSphereShape>(size.x);  // touches at a fraction of the cost
    return std::make_unique<btCapsuleShape>(size.x, size.y * 2);
}
std::unique_ptr<btCollisionShape> CapsuleCollider::MakeShape(vec3 scale) {
    return MakeCapsule(CapsuleSize(radius_, height_, direction_, scale));
}
void CapsuleCollider::AddTriangles(TriangleSoup& soup) const {
    const Transform& place = GetTransform();
    vec2 size = CapsuleSize(radius_, height_, direction_, Abs(place.WorldScale()));
    // Read from the right: ShapeTurn lays the upright capsule along its axis, then the object's
    // rotation turns it.
    AddCapsule(soup, place.PointToWorld(center_), place.Rotation() * ShapeTurn(), size.y, size.x);
}

// --- meshes and ground ----------------------------------------------------------------------------------------------

Mesh* MeshCollider::GetMesh() const {
    if (mesh_ || !OwnerOrNone()) return mesh_.Get();
    auto* shown = Owner().GetComponent<MeshRenderer>();
    return shown ? shown->GetMesh() : nullptr;
}
void MeshCollider::SetMesh(Mesh* mesh) {
    mesh_ = mesh, ShapeChanged();
}
void MeshCollider::SetConvex(bool convex) {
    convex_ = convex, ShapeChanged();
}
std::unique_ptr<btCollisionShape> MeshCollider::MakeShape(vec3 scale) {
    Mesh* mesh = GetMesh();
    if (!mesh || mesh->data.positions.empty()) return nullptr;
    if (convex_) {
        // A copy, as the scale is worked into the points and the mesh must keep its own.
        std::vector<vec3> points = mesh->data.positions;
        for (vec3& point : points) point *= scale;
        auto hull = std::make_unique<HullShape>(points);
        // Fewer than four planes can't enclose a space.
        return hull->planes.size() >= 4 ? std::move(hull) : nullptr;
    }
    auto shared = GetWorld().Get<Physics>().inner().ShapeOf(*mesh);
    return shared->shape ? std::make_unique<PlacedMeshShape>(shared, scale) : nullptr;
}
void MeshCollider::AddTriangles(TriangleSoup& soup) const {
    const Mesh* mesh = GetMesh();
    if (!mesh) return;
    const mat4& place = GetTransform().ToWorld();
    // Mesh indices count from 0, the soup's from its first point: after 100 earlier points, index
    // 2 becomes 102.
    int first = int(soup.points.size());
    for (vec3 point : mesh->data.positions) soup.points.push_back(vec3(place * vec4(point, 1)));
    for (size_t i = 0; i + 2 < mesh->data.indices.size(); i += 3)
        for (size_t corner = 0; corner < 3; ++corner)
            soup.triangles.push_back(first + int(mesh->data.indices[i + corner]));
}

void GroundCollider::SetGrid(HeightGrid* grid) {
    grid_ = grid, ShapeChanged();
}
std::unique_ptr<btCollisionShape> GroundCollider::MakeShape(vec3) {
    return grid_ && !grid_->Empty() ? std::make_unique<GridShape>(*grid_) : nullptr;
}
vec3 GroundCollider::ShapeCenter() const {
    if (!grid_) return vec3(0);
    vec2 range = grid_->Range();
    float half = grid_->cell * 0.5f;
    // Half the span from first to last point: 5 columns with a cell of 2 reach from 0 to 8, so x
    // is 4.
    return {float(grid_->columns - 1) * half, (range.x + range.y) * 0.5f, float(grid_->rows - 1) * half};
}
void GroundCollider::AddTriangles(TriangleSoup& soup) const {
    const HeightGrid* g = grid_.Get();
    if (!g || g->Empty()) return;
    vec3 corner = GetTransform().Position();
    int first = int(soup.points.size());
    // Row by row, x fastest; the indices below rely on this order.
    for (int z = 0; z < g->rows; ++z)
        for (int x = 0; x < g->columns; ++x)
            soup.points.push_back(corner + vec3(float(x) * g->cell, g->Point(x, z), float(z) * g->cell));
    // A cell needs a next row and column, so a single row gives points but no triangles.
    for (int z = 0; z + 1 < g->rows; ++z) {
        for (int x = 0; x + 1 < g->columns; ++x) {
            // With 3 columns and `first` 0, the cell x = 1, z = 0 has near 1 and far 4: triangles
            // 1, 4, 5 and 1, 5, 2, facing up.
            int near = first + x + z * g->columns, far = near + g->columns;
            soup.triangles.insert(soup.triangles.end(), {near, far, far + 1, near, far + 1, near + 1});
        }
    }
}

DESCRIBE(Collider) {
    type.Base<Component>();
    type.Summary("A solid shape, or a trigger that tells who is in it.");
    type.SavedProperty<&Collider::IsTrigger, &Collider::SetTrigger>("isTrigger");
    type.Property<&Collider::GetBounds>("bounds");
    type.Methods<&Collider::ClosestPoint>();
}
DESCRIBE(BoxCollider) {
    type.Base<Collider>();
    type.SavedProperty<&BoxCollider::Center, &BoxCollider::SetCenter>("center");
    type.SavedProperty<&BoxCollider::Size, &BoxCollider::SetSize>("size");
}
DESCRIBE(SphereCollider) {
    type.Base<Collider>();
    type.SavedProperty<&SphereCollider::Center, &SphereCollider::SetCenter>("center");
    type.SavedProperty<&SphereCollider::Radius, &SphereCollider::SetRadius>("radius");
}
DESCRIBE(CapsuleCollider) {
    type.Base<Collider>();
    type.SavedProperty<&CapsuleCollider::Center, &CapsuleCollider::SetCenter>("center");
    type.SavedProperty<&CapsuleCollider::Radius, &CapsuleCollider::SetRadius>("radius");
    type.SavedProperty<&CapsuleCollider::Height, &CapsuleCollider::SetHeight>("height");
    // Set through SetDirection, so a value out of range is clamped here too.
    type.SavedProperty<&CapsuleCollider::Direction, &CapsuleCollider::SetDirection>("direction");
}
DESCRIBE(MeshCollider) {
    type.Base<Collider>();
    type.Summary("A mesh's triangles, from their front only. Without a mesh it takes that of the object's renderer.");
    type.SavedProperty<&MeshCollider::GetMesh, &MeshCollider::SetMesh>("mesh");
    type.SavedProperty<&MeshCollider::IsConvex, &MeshCollider::SetConvex>("convex");
}
DESCRIBE(GroundCollider) {
    type.Base<Collider>();
    type.Summary("The ground of a map, from its height grid; the grid's corner lies at the object.");
    type.SavedProperty<&GroundCollider::Grid, &GroundCollider::SetGrid>("grid");
}
}  // namespace engine
