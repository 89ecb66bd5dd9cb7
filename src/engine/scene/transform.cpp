/*
 * Keeps the local placement of scene objects and works out the world's values on demand. A setter
 * stores its value and calls Moved, which marks the transform and all below it stale; ToWorld
 * builds the matrix anew at the next question, parents first. Rectangles take their local position
 * from anchors and the parent's size, so a parent's new size reaches the children by the same
 * marking. Watchers hear of a move at once or through MoveNotes, and the counters serve those who
 * compare numbers later.
 */
#include "engine/scene/transform.h"

#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/matrix.hpp>

#include "engine/scene/scene_object.h"

namespace engine {

static_assert(sizeof(Transform) <= 3 * 64, "a scene has tens of thousands of them");

static Transform* ParentOf(const Transform& place) {
    SceneObject* owner = place.OwnerOrNone();
    return owner && owner->Parent() ? &owner->Parent()->GetTransform() : nullptr;
}
Transform* Transform::Parent() const {
    return ParentOf(*this);
}

// Goes through the whole tree below even where it is stale already, since the counters and the
// watchers need each single move. No child may stay fresh under a stale parent: ToWorld returns
// its own matrix without a look upwards.
void Transform::SpreadMove() {
    ++moves_;
    stale_ = changed_ = true;
    if (watchers_) TellWatchers();
    if (SceneObject* owner = OwnerOrNone())
        for (SceneObject* child : owner->Children()) child->GetTransform().SpreadMove();
}
// An open MoveNotes::Hold on this thread collects the watchers instead of calling them; one that
// is moved twice is listed and told twice.
void Transform::TellWatchers() {
    for (MoveWatcher* watcher = watchers_; watcher; watcher = watcher->nextWatcher_)
        if (MoveNotes* notes = MoveNotes::held_)
            notes->watchers_.push_back(watcher);
        else
            watcher->PlaceMoved();
}
void Transform::Watch(MoveWatcher& watcher) {
    // The link lies in the watcher itself, so a second Watch elsewhere would overwrite it and cut
    // the first list.
    watcher.nextWatcher_ = watchers_;
    watchers_ = &watcher;
}
void Transform::Unwatch(MoveWatcher& watcher) {
    for (MoveWatcher** place = &watchers_; *place; place = &(*place)->nextWatcher_)
        if (*place == &watcher) return void(*place = watcher.nextWatcher_);
}
static bool OnInterface(const SceneObject* object) {
    return object && (object->Rectangle() || (object->Parent() && object->Parent()->Rectangle()));
}
void Transform::Moved() {
    SpreadMove();
    SceneObject* owner = OwnerOrNone();
    // Objects off the interface are spared the climb to the root, so their moves raise no
    // MovesBelow.
    if (!OnInterface(owner)) return;
    for (; owner; owner = owner->Parent()) ++owner->GetTransform().movesBelow_;
}
void Transform::TreeChanged() {
    SceneObject* owner = OwnerOrNone();
    if (OnInterface(owner)) ShapeChanged();
    // A canvas lists all that is below it, also what lies deep among objects without a rectangle.
    for (; owner; owner = owner->Parent()) ++owner->GetTransform().treeChanges_;
}
void Transform::ShapeChanged() {
    ++shapeChanges_;
    // The parent counts too, one step up and no further, as its layout depends on its direct
    // children.
    if (Transform* parent = ParentOf(*this)) ++parent->shapeChanges_;
}

void Transform::SetLocal(vec3 position, const quat& rotation, vec3 scale) {
    rotation_ = rotation;
    scale_ = scale;
    position_ = position;
    Moved();
}

// The matrix is taken as given, so nothing is stale here. Posed children are skipped with their
// whole branches, but SpreadMove doesn't look at posed_: a posed node below an unposed one turns
// stale and needs its own SetPose after this one.
void Transform::SetPose(vec3 position, const quat& rotation, vec3 scale, const mat4& toWorld) {
    position_ = position, rotation_ = rotation, scale_ = scale;
    toWorld_ = toWorld;
    stale_ = false;
    changed_ = true;
    ++moves_;
    if (watchers_) TellWatchers();
    for (SceneObject* child : Owner().Children())
        if (Transform& place = child->GetTransform(); !place.posed_) place.SpreadMove();
}

const mat4& Transform::ToWorld() const {
    // Climbs only as far as the first ancestor with a fresh matrix. LocalPosition is virtual, so
    // rectangles bring in their anchors here.
    if (stale_) {
        mat4 local = Placement(LocalPosition(), rotation_, scale_);
        Transform* parent = ParentOf(*this);
        toWorld_ = parent ? parent->ToWorld() * local : local;
        stale_ = false;
    }
    return toWorld_;
}

mat4 Transform::ToLocal() const {
    // A scale of zero has no inverse: such an object shows its points in its own origin.
    const mat4& m = ToWorld();
    return glm::determinant(glm::mat3(m)) == 0 ? mat4(0) : glm::inverse(m);
}

void Transform::SetLocalPosition(vec3 position) {
    if (position == position_) return;
    position_ = position;
    Moved();
}
void Transform::SetLocalRotation(const quat& rotation) {
    if (rotation == rotation_) return;
    // Brought to length 1, or to identity where there is hardly a length. The comparison above
    // sees the raw value: a rotation of length 2 is stored at length 1, so writing it again counts
    // as another move.
    float length = glm::length(rotation);
    rotation_ = length > 1e-6f ? rotation / length : identity;
    Moved();
}
void Transform::SetLocalScale(vec3 scale) {
    if (scale == scale_) return;
    scale_ = scale;
    ShapeChanged();
    Moved();
}

vec3 Transform::Position() const {
    return vec3(ToWorld()[3]);
}
void Transform::SetPosition(vec3 position) {
    Transform* parent = ParentOf(*this);
    SetLocalPosition(parent ? parent->PointToLocal(position) : position);
}
// Multiplied up the chain and not read from the matrix, which holds the scales as well.
quat Transform::Rotation() const {
    Transform* parent = ParentOf(*this);
    return parent ? parent->Rotation() * rotation_ : rotation_;
}
void Transform::SetRotation(const quat& rotation) {
    Transform* parent = ParentOf(*this);
    SetLocalRotation(parent ? glm::inverse(parent->Rotation()) * rotation : rotation);
}
vec3 Transform::WorldScale() const {
    Transform* parent = ParentOf(*this);
    return parent ? parent->WorldScale() * scale_ : scale_;
}

void Transform::LookAt(vec3 point, vec3 up) {
    vec3 way = point - Position();
    if (glm::dot(way, way) > 1e-10f) SetRotation(LookRotation(way, up));
}
void Transform::Rotate(vec3 degrees, bool inWorld) {
    // A turn on the left goes about the world's axes, one on the right about the object's own.
    if (inWorld)
        SetRotation(FromEuler(degrees) * Rotation());
    else
        SetLocalRotation(rotation_ * FromEuler(degrees));
}
void Transform::RotateAround(vec3 point, vec3 axis, float degrees) {
    quat turn = AngleAxis(degrees, axis);
    SetPosition(point + turn * (Position() - point));
    SetRotation(turn * Rotation());
}
void Transform::Translate(vec3 way, bool inWorld) {
    SetPosition(Position() + (inWorld ? way : Rotation() * way));
}

vec3 Transform::PointToLocal(vec3 point) const {
    return vec3(ToLocal() * vec4(point, 1));
}
vec3 Transform::DirectionToLocal(vec3 direction) const {
    return glm::inverse(Rotation()) * direction;
}
vec3 Transform::VectorToLocal(vec3 vector) const {
    return vec3(ToLocal() * vec4(vector, 0));
}

void Transform::SetParent(Transform* parent, bool keepWorld) {
    Owner().SetParent(parent ? &parent->Owner() : nullptr, keepWorld);
}
int Transform::ChildCount() const {
    return int(Owner().Children().size());
}
Transform* Transform::Child(int index) const {
    return index >= 0 && index < ChildCount() ? &Owner().Children()[size_t(index)]->GetTransform() : nullptr;
}
Transform* Transform::Find(const std::string& path) const {
    SceneObject* found = Owner().Find(path);
    return found ? &found->GetTransform() : nullptr;
}
int Transform::SiblingIndex() const {
    return Owner().SiblingIndex();
}
void Transform::SetSiblingIndex(int index) {
    Owner().SetSiblingIndex(index);
}
bool Transform::IsChildOf(const Transform* other) const {
    for (const Transform* place = this; place; place = ParentOf(*place))
        if (place == other) return true;
    return false;
}

// --- rectangles -----------------------------------------------------------------------------------------------------

static const RectTransform* ParentRect(const RectTransform& rect) {
    SceneObject* owner = rect.OwnerOrNone();
    return owner && owner->Parent() ? owner->Parent()->Rectangle() : nullptr;
}
vec2 RectTransform::ParentSize() const {
    auto* parent = ParentRect(*this);
    return parent ? parent->Size() : vec2(0);
}
vec2 RectTransform::AnchorPoint() const {
    auto* parent = ParentRect(*this);
    if (!parent) return vec2(0);
    // A parent of 200 x 100 with its pivot in the middle and both anchors at (1, 1) gives (100,
    // 50), its upper right corner.
    return parent->Size() * (anchorMin_ + (anchorMax_ - anchorMin_) * pivot_ - parent->Pivot());
}

vec3 RectTransform::LocalPosition() const {
    return vec3(AnchorPoint() + anchoredPosition_, depth_);
}
void RectTransform::SetLocalPosition(vec3 position) {
    // Solved for the anchored position, as the anchors stay: with their point at (100, 50) a local
    // (90, 40) becomes (-10, -10).
    vec2 anchored = vec2(position) - AnchorPoint();
    if (anchored == anchoredPosition_ && position.z == depth_) return;
    depth_ = position.z;
    anchoredPosition_ = anchored;
    Moved();
}

vec2 RectTransform::Size() const {
    return ParentSize() * (anchorMax_ - anchorMin_) + sizeDelta_;
}
Rect RectTransform::Rectangle() const {
    vec2 size = Size();
    return {-pivot_.x * size.x, -pivot_.y * size.y, size.x, size.y};
}

void RectTransform::SetAnchorMin(vec2 anchor) {
    if (anchor != anchorMin_) anchorMin_ = anchor, ShapeChanged(), Moved();
}
void RectTransform::SetAnchorMax(vec2 anchor) {
    if (anchor != anchorMax_) anchorMax_ = anchor, ShapeChanged(), Moved();
}
void RectTransform::SetPivot(vec2 pivot) {
    if (pivot != pivot_) pivot_ = pivot, Moved();
}
void RectTransform::SetAnchoredPosition(vec2 position) {
    if (position != anchoredPosition_) anchoredPosition_ = position, Moved();
}
void RectTransform::SetSizeDelta(vec2 delta) {
    if (delta != sizeDelta_) sizeDelta_ = delta, ShapeChanged(), Moved();
}
void RectTransform::SetDepth(float z) {
    if (z != depth_) depth_ = z, Moved();
}
void RectTransform::SetOffsetMin(vec2 offset) {
    vec2 change = offset - OffsetMin();
    if (change == vec2(0)) return;
    ShapeChanged();
    // The upper right corner stays: at size 100, pivot 0.5 and place 0, moving the lower offset
    // from -50 to -30 gives size 80 and place 10, and the upper offset is still 10 + 40 = 50.
    sizeDelta_ -= change;
    anchoredPosition_ += change * (vec2(1) - pivot_);
    Moved();
}
void RectTransform::SetOffsetMax(vec2 offset) {
    vec2 change = offset - OffsetMax();
    if (change == vec2(0)) return;
    ShapeChanged();
    sizeDelta_ += change;
    anchoredPosition_ += change * pivot_;
    Moved();
}
void RectTransform::SetSize(vec2 size) {
    // Size solved for the delta: 150 wide in a parent of 200 with anchors 0 and 1 gives -50, and
    // later changes of the parent still come through.
    SetSizeDelta(size - ParentSize() * (anchorMax_ - anchorMin_));
}
void RectTransform::SetInsetAndSize(int edge, float inset, float size) {
    int axis = edge >= 2;
    bool far = edge == 1 || edge == 2;
    // Both anchors go to the edge, so the size is the delta alone. Right edge, inset 10, size 50,
    // pivot 0.5: the pivot lies at -10 - 25 = -35 and the right side at -10. The other axis is
    // left as it is.
    anchorMin_[axis] = anchorMax_[axis] = far ? 1.0f : 0.0f;
    sizeDelta_[axis] = size;
    anchoredPosition_[axis] = far ? -inset - size * (1 - pivot_[axis]) : inset + size * pivot_[axis];
    ShapeChanged();
    Moved();
}
void RectTransform::WorldCorners(vec3 corners[4]) const {
    Rect r = Rectangle();
    corners[0] = PointToWorld({r.x, r.y, 0});
    corners[1] = PointToWorld({r.x, r.y + r.height, 0});
    corners[2] = PointToWorld({r.x + r.width, r.y + r.height, 0});
    corners[3] = PointToWorld({r.x + r.width, r.y, 0});
}
void RectTransform::Stretch() {
    // Written past the setters, so it is one move instead of four; pivot and depth stay.
    anchorMin_ = vec2(0), anchorMax_ = vec2(1), anchoredPosition_ = vec2(0), sizeDelta_ = vec2(0);
    ShapeChanged();
    Moved();
}
}  // namespace engine
