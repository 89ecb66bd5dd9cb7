/*
 * Reads places, sizes and angles of scene nodes as tuples of plain numbers, finds nodes by name or
 * path, and measures where a target lies relative to a transform. The getters take a vector from
 * the engine and unpack it through Numbers, and the DESCRIBE blocks hand the functions to the
 * scripts. The searches keep no state between calls. The angle functions go through MeasureAlong
 * and leave their last angle in static fields of ExtendTransform, which the next call for the same
 * axis overwrites, whichever transforms it gets.
 */
#include "core/utility/transform_ex.h"

#include "engine/script/describe.h"

namespace ZQ::Utility {

static FloatPair Numbers(engine::vec2 v) {
    return {v.x, v.y};
}
static FloatTriple Numbers(engine::vec3 v) {
    return {v.x, v.y, v.z};
}

FloatPair RectTransformEx::GetPivot(engine::RectTransform& rect) {
    return Numbers(rect.Pivot());
}
FloatPair RectTransformEx::GetSizeDelta(engine::RectTransform& rect) {
    return Numbers(rect.SizeDelta());
}
FloatPair RectTransformEx::GetRectSize(engine::RectTransform& rect) {
    return Numbers(rect.Size());
}
FloatPair RectTransformEx::GetAnchoredPosition(engine::RectTransform& rect) {
    return Numbers(rect.AnchoredPosition());
}
FloatPair RectTransformEx::GetAnchorMin(engine::RectTransform& rect) {
    return Numbers(rect.AnchorMin());
}
FloatPair RectTransformEx::GetAnchorMax(engine::RectTransform& rect) {
    return Numbers(rect.AnchorMax());
}

FloatTriple PlaceNumbers::GetLocalPosition(engine::Transform& place) {
    return Numbers(place.LocalPosition());
}
FloatTriple PlaceNumbers::GetPosition(engine::Transform& place) {
    return Numbers(place.Position());
}
FloatTriple PlaceNumbers::GetLocalEulerAngles(engine::Transform& place) {
    return Numbers(place.LocalEuler());
}
FloatTriple PlaceNumbers::GetEulerAngles(engine::Transform& place) {
    return Numbers(place.Euler());
}
FloatTriple PlaceNumbers::GetLocalScale(engine::Transform& place) {
    return Numbers(place.LocalScale());
}
FloatTriple PlaceNumbers::GetLossyScale(engine::Transform& place) {
    return Numbers(place.WorldScale());
}

// The root's own name is not compared. A child is checked by name before the nodes below it are
// searched, and the recursion applies the same rule at each level.
engine::Transform* TransformEx::FindRecursive(engine::Transform* root, std::string_view name) {
    if (!root) return nullptr;
    engine::Transform* found = nullptr;
    for (engine::SceneObject* child : root->Owner().Children()) {
        if (child->name == name) return &child->GetTransform();
        // A match from below the previous child is kept for one more round, in which only this
        // child's own name can replace it. With children A, B, X and another X inside A, the loop
        // stops at B and gives the X inside A; with children A, X it gives the direct child.
        if (found) break;
        found = FindRecursive(&child->GetTransform(), name);
    }
    return found;
}

engine::SceneObject* TransformEx::GetChildObject(engine::SceneObject& object, std::string_view name) {
    engine::SceneObject* found = nullptr;
    // The assignment runs only at a match, and the pointer it yields makes the callback true.
    object.Walk([&](engine::SceneObject& one) { return one.name == name && (found = &one); }, false);
    return found;
}

DESCRIBE(RectTransformEx) {
    type.Statics<&RectTransformEx::GetPivot, &RectTransformEx::SetPivot, &RectTransformEx::GetSizeDelta,
                 &RectTransformEx::SetSizeDelta, &RectTransformEx::GetRectSize, &RectTransformEx::GetAnchoredPosition,
                 &RectTransformEx::SetAnchoredPosition, &RectTransformEx::GetAnchorMin, &RectTransformEx::SetAnchorMin,
                 &RectTransformEx::GetAnchorMax, &RectTransformEx::SetAnchorMax>();
}
DESCRIBE(TransformEx) {
    type.Statics<&TransformEx::GetSizeDelta, &TransformEx::SetSizeDelta, &TransformEx::GetLocalPosition,
                 &TransformEx::SetLocalPosition, &TransformEx::SetLocalRotation, &TransformEx::GetPosition,
                 &TransformEx::SetPosition, &TransformEx::GetLocalEulerAngles, &TransformEx::SetLocalEulerAngles,
                 &TransformEx::GetEulerAngles, &TransformEx::SetEulerAngles, &TransformEx::GetLocalScale>();
    // SetLocalScale is overloaded, so its bare address would be ambiguous in the list above. Each
    // cast picks one overload, and both go under the same script name.
    type.Static<(void (*)(engine::Transform&, float, float, float)) & TransformEx::SetLocalScale>("SetLocalScale");
    type.Static<(void (*)(engine::Transform&, float)) & TransformEx::SetLocalScale>("SetLocalScale");
    type.Statics<&TransformEx::GetLossyScale, &TransformEx::LookAtPos, &TransformEx::FindRecursive,
                 &TransformEx::GetChildObject, &TransformEx::ChangeLayersRecursively, &TransformEx::ResetValue>();
}

}  // namespace ZQ::Utility

namespace Framework {

// For nodes R/a/b, the path of b is "a/b" with R as the parent and "R/a/b" with none. R itself has
// nothing above it and gives an empty text, as does a transform that is its own `parent`.
std::string TransformEx::GetPath(const engine::Transform* transform, const engine::Transform* parent) {
    if (!transform || transform == parent || !transform->Parent()) return {};
    std::string path = transform->Owner().name;
    for (auto* above = transform->Parent(); above && above != parent; above = above->Parent())
        path = above->Owner().name + "/" + path;
    return path;
}

engine::Object* TransformEx::Find(engine::Transform* parent, const std::string& path, const engine::Type& type) {
    // An empty path leads to `parent` itself, and a null parent stays null without being searched.
    engine::Transform* node = parent && !path.empty() ? parent->Find(path) : parent;
    if (!node) return nullptr;
    // A scene object owns components and is not one of them, so it is answered here. The
    // comparison is by address and relies on TypeFor giving the same object for a type each time.
    if (&type == &engine::TypeFor<engine::SceneObject>()) return &node->Owner();
    return node->Owner().GetComponent(type);  // the transform is one of them
}

engine::Transform* TransformEx::FindByName(engine::Transform& parent, std::string_view name) {
    engine::Transform* found = nullptr;
    // Unlike in FindRecursive, the starting node itself can match, and a later sibling does not
    // displace a deeper match.
    parent.Owner().Walk([&](engine::SceneObject& one) { return one.name == name && (found = &one.GetTransform()); });
    return found;
}

}  // namespace Framework

// Normalizing leaves only the direction, so distance has no influence on the measure. The angle
// goes out to the caller's static field in degrees, unchanged by the rounding in Measure. An angle
// of 45 gives 1 - 45 / 90 = 0.5, and one of 135 gives -0.5.
static float MeasureAlong(engine::vec3 axis, const engine::Transform& self, const engine::Transform& target,
                          float& angle) {
    angle = engine::Angle(axis, engine::Normalized(target.Position() - self.Position()));
    return ExtendTransform::Measure(angle);
}
float ExtendTransform::RightAngle(const engine::Transform& self, const engine::Transform& target) {
    return MeasureAlong(self.Right(), self, target, relativePositionx);
}
float ExtendTransform::ForwardAngle(const engine::Transform& self, const engine::Transform& target) {
    return MeasureAlong(self.Up(), self, target, relativePositiony);
}
float ExtendTransform::UpAngle(const engine::Transform& self, const engine::Transform& target) {
    return MeasureAlong(self.Forward(), self, target, relativePositionz);
}
// Refreshes all three static angles on the way. UpAngle measures along the forward axis and
// ForwardAngle along the up axis, so this order puts "ahead" in y and "above" in z.
engine::vec3 ExtendTransform::RelativePosition(const engine::Transform& self, const engine::Transform& target) {
    float right = RightAngle(self, target), up = UpAngle(self, target);
    return {right, up, ForwardAngle(self, target)};
}
