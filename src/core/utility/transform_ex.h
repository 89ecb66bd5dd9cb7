#pragma once
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/script/type.h"

/// Short ways to scene nodes and interface rectangles, with vectors as single numbers, so that scripts make no tables.
/// Names compare exactly; a destroyed object counts as missing. A missing node where one is needed is an error to
/// scripts. Threads: main thread. Example: local x, y, z = ZQ.Utility.TransformEx.GetPosition(hero)
namespace ZQ::Utility {

using FloatPair = std::tuple<float, float>;
using FloatTriple = std::tuple<float, float, float>;

class RectTransformEx {
public:
    static FloatPair GetPivot(engine::RectTransform& rect);
    static void SetPivot(engine::RectTransform& rect, float x, float y) { rect.SetPivot({x, y}); }
    static FloatPair GetSizeDelta(engine::RectTransform& rect);
    static void SetSizeDelta(engine::RectTransform& rect, float x, float y) { rect.SetSizeDelta({x, y}); }
    static FloatPair GetRectSize(engine::RectTransform& rect);
    static FloatPair GetAnchoredPosition(engine::RectTransform& rect);
    static void SetAnchoredPosition(engine::RectTransform& rect, float x, float y) { rect.SetAnchoredPosition({x, y}); }
    static FloatPair GetAnchorMin(engine::RectTransform& rect);
    static void SetAnchorMin(engine::RectTransform& rect, float x, float y) { rect.SetAnchorMin({x, y}); }
    static FloatPair GetAnchorMax(engine::RectTransform& rect);
    static void SetAnchorMax(engine::RectTransform& rect, float x, float y) { rect.SetAnchorMax({x, y}); }
};

/// What both classes named TransformEx have.
class PlaceNumbers {
public:
    static FloatTriple GetLocalPosition(engine::Transform& place);
    static void SetLocalPosition(engine::Transform& place, float x, float y, float z) {
        place.SetLocalPosition({x, y, z});
    }
    static void SetLocalRotation(engine::Transform& place, float x, float y, float z, float w) {
        place.SetLocalRotation(engine::quat(w, x, y, z));
    }
    static FloatTriple GetPosition(engine::Transform& place);
    static void SetPosition(engine::Transform& place, float x, float y, float z) { place.SetPosition({x, y, z}); }
    static FloatTriple GetLocalEulerAngles(engine::Transform& place);
    static void SetLocalEulerAngles(engine::Transform& place, float x, float y, float z) {
        place.SetLocalEuler({x, y, z});
    }
    static FloatTriple GetEulerAngles(engine::Transform& place);
    static void SetEulerAngles(engine::Transform& place, float x, float y, float z) { place.SetEuler({x, y, z}); }
    static FloatTriple GetLocalScale(engine::Transform& place);
    static void SetLocalScale(engine::Transform& place, float x, float y, float z) { place.SetLocalScale({x, y, z}); }
    static void SetLocalScale(engine::Transform& place, float scale) { place.SetLocalScale(engine::vec3(scale)); }
    static FloatTriple GetLossyScale(engine::Transform& place);
};

class TransformEx : public PlaceNumbers {
public:
    static FloatPair GetSizeDelta(engine::RectTransform& rect) { return RectTransformEx::GetSizeDelta(rect); }
    static void SetSizeDelta(engine::RectTransform& rect, float x, float y) { rect.SetSizeDelta({x, y}); }
    static void LookAtPos(engine::Transform& place, float x, float y, float z) { place.LookAt({x, y, z}); }

    /// Depth first below the root. The child after the one that holds a deeper match wins over that match.
    static engine::Transform* FindRecursive(engine::Transform* root, std::string_view name);
    /// The object itself or the first active one below it.
    static engine::SceneObject* GetChildObject(engine::SceneObject& object, std::string_view name);
    static void ChangeLayersRecursively(engine::Transform& trans, int32_t layer) {
        trans.Owner().SetLayer(layer, true);
    }
    /// At the parent's place, unturned and unscaled.
    static void ResetValue(engine::Transform& trans) {
        trans.SetLocalPosition(engine::vec3(0));
        trans.SetLocalRotation(engine::identity);
        trans.SetLocalScale(engine::vec3(1));
    }
    template <class T>
    static T* GetOrAddComponent(engine::SceneObject& object) {
        return object.GetOrAddComponent<T>();
    }
    template <class T>
    static T* GetOrAddComponent(engine::Component& component) {
        return component.Owner().GetOrAddComponent<T>();
    }
};

}  // namespace ZQ::Utility

namespace Framework {

class TransformEx : public ZQ::Utility::PlaceNumbers {
public:
    static void LookAt(engine::Transform& place, float x, float y, float z) { place.LookAt({x, y, z}); }
    static bool IsOrIsChildOf(const engine::Transform& transform, const engine::Transform& parent) {
        return transform.IsChildOf(&parent);
    }
    /// "a/b" below `parent`; from the root's name on when `parent` is none or not above it. Empty for a root.
    static std::string GetPath(const engine::Transform* transform, const engine::Transform* parent);
    /// The node at the path, itself for an empty one: as a transform, a scene object, or its component of the type.
    static engine::Object* Find(engine::Transform* parent, const std::string& path, const engine::Type& type);
    template <class T>
    static T* Find(engine::Transform* parent, const std::string& path) {
        return dynamic_cast<T*>(Find(parent, path, engine::TypeFor<T>()));
    }
    /// The node itself first, then depth first.
    static engine::Transform* FindByName(engine::Transform& parent, std::string_view name);
};

}  // namespace Framework

/// Where a target lies, seen from a transform: each measure is 1 straight along an axis, 0 beside it, -1 behind, even
/// in the angle between.
class ExtendTransform {
public:
    /// x: to the right, y: ahead, z: above.
    static engine::vec3 RelativePosition(const engine::Transform& self, const engine::Transform& target);
    static float RightAngle(const engine::Transform& self, const engine::Transform& target);
    static float ForwardAngle(const engine::Transform& self, const engine::Transform& target);  // along the up axis
    static float UpAngle(const engine::Transform& self, const engine::Transform& target);  // along the forward axis
    /// 0 for an angle that is tiny, but not zero.
    static float Measure(float degrees) { return degrees > 0 && degrees < 0.0001f ? 0 : 1 - degrees / 90; }

    /// The angles measured last, in degrees, against the right, up and forward axis.
    static inline float relativePositionx = 0, relativePositiony = 0, relativePositionz = 0;
};
