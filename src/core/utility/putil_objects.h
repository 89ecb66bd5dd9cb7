#pragma once
#include <map>
#include <string>
#include <tuple>

#include "engine/scene/scene_object.h"
#include "engine/script/script_ref.h"

/// Short ways to scene objects: searches, parents, activity, layers, and places as single numbers.
/// The forms named NoGC take the number of a path (see StringPool), so that scripts make no text for a call.
/// Threads: main thread.
/// Errors: a missing object where one is needed is an error to scripts. Getters answer a missing transform with zeros,
/// positions with -10000 in x.
namespace ZQ::FwGame {
enum class AnchorType : int32_t { Center, Left, Top, Right, Bottom, LeftTop, RightTop, RightBottom, LeftBottom };
}

namespace ZQ::Utility {

class PUtilObjects {
public:
    using Children = std::map<std::string, engine::Ref<engine::Transform>, std::less<>>;

    // --- searches ---
    /// The parent itself first, then depth first.
    static engine::Transform* FindByName(engine::Transform& parent, std::string_view name);
    /// A direct child, or a path below the node, wins over deeper matches; an earlier child's tree over a later one's.
    static engine::Transform* FindChildByName(engine::Transform* parent, const std::string& name);
    /// Itself and all below; of equal names the last one stays.
    static void GetChildrenDict(engine::Transform& parent, Children& dict);
    static engine::Transform* FindChildNoGC(engine::Transform& trans, int32_t pathid);
    static engine::Component* FindComponent(engine::Transform& trans, const std::string& path,
                                            const engine::Type* type);
    static engine::Component* FindComponentNoGC(engine::Transform& trans, int32_t pathid, const engine::Type* type);
    static engine::Component* GetComponentByType(engine::Component& com, const engine::Type* type);

    // --- places as numbers ---
    using Floats2 = std::tuple<float, float>;
    using Floats3 = std::tuple<float, float, float>;
    using Floats4 = std::tuple<float, float, float, float>;
    static Floats3 GetLocalPositionXYZ(const engine::Transform* place);
    static void SetLocalPositionXYZ(engine::Transform* place, float x, float y, float z);
    static Floats2 GetSizeDeltaXY(const engine::RectTransform* rect);
    static Floats3 GetTransformUpXYZ(const engine::Transform* place);
    static Floats3 GetTransformRightXYZ(const engine::Transform* place);
    static Floats4 GetRotationXYZW(const engine::Transform* place);
    static void SetRotationXYZW(engine::Transform* place, float x, float y, float z, float w);
    static Floats3 GetLocalScaleXYZ(const engine::Transform* place);
    static void SetLocalScaleXYZ(engine::Transform& place, float x, float y, float z) {
        place.SetLocalScale({x, y, z});
    }
    /// The local position moved along the world's right and up directions of the transform.
    static Floats3 GetInverseTransformDirectionXY(const engine::Transform* place, float dirX, float dirY);

    // --- objects and interface rectangles ---
    static void UpdateRectTransform(engine::SceneObject& source, engine::SceneObject& target);
    /// A copy at the parent's place, unturned and unscaled; none without a parent.
    static engine::SceneObject* AddChild(engine::SceneObject* parent, const engine::SceneObject& prefab);
    static engine::SceneObject* AddChildKeepRectTransformData(engine::SceneObject* parent, engine::SceneObject& prefab);
    static engine::SceneObject* SetParent(engine::SceneObject& parent, engine::SceneObject& object);
    /// They leave the parent at once and end with the frame.
    static void DestroyChildren(engine::Transform& t);
    static void SetObjActive(engine::SceneObject& target, bool active) { target.SetActive(active); }
    static void SetRecursively(engine::Transform* xform, int32_t layer);
    static void SetLayerRecursively(engine::Transform& transform, int32_t layer) {
        transform.Owner().SetLayer(layer, true);
    }
    /// Holds the rectangle to a side or corner of its parent, at this distance, and keeps its size.
    static void SetAnchorPosition(engine::SceneObject& target, FwGame::AnchorType anchorType,
                                  engine::vec2 anchorOffset);
    static void SetAnchorPosition(engine::SceneObject& target, FwGame::AnchorType anchorType, float x, float y) {
        SetAnchorPosition(target, anchorType, engine::vec2(x, y));
    }
    /// By its scale: an invisible object goes on living.
    static void SetVisible(engine::SceneObject* target, bool isVisible);
    static void SetVisible(engine::Component* target, bool isVisible);
    static void SetActive(engine::SceneObject* target, bool active);
    static void SetActive(engine::Component* target, bool active);
    static void QuitGame();
};

}  // namespace ZQ::Utility
