/*
 * Searches, moves, copies and shows scene objects in calls short enough for scripts. Getters
 * answer a missing transform with fixed values, while code that needs a class or an interface
 * rectangle throws a ScriptError through small helpers. Copies are first reset below their parent
 * and then, where asked, given the rectangle of their source. The descriptions at the end give
 * scripts these functions, with overloads picked by their type.
 */
#include "core/utility/putil_objects.h"

#include "core/profiler.h"
#include "core/utility/putil.h"
#include "core/utility/transform_ex.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

engine::Transform* PUtilObjects::FindByName(engine::Transform& parent, std::string_view name) {
    return Framework::TransformEx::FindByName(parent, name);
}

// Asks Find at this node before going down, then repeats the same for each child in order. With
// A/B/X and C/X below the parent, X is found at A/B/X: the whole tree of A is searched before C,
// though C/X lies higher.
engine::Transform* PUtilObjects::FindChildByName(engine::Transform* parent, const std::string& name) {
    if (!parent || name.empty()) return nullptr;
    if (engine::Transform* found = parent->Find(name)) return found;
    for (engine::SceneObject* child : parent->Owner().Children())
        if (engine::Transform* found = FindChildByName(&child->GetTransform(), name)) return found;
    return nullptr;
}

void PUtilObjects::GetChildrenDict(engine::Transform& parent, Children& dict) {
    parent.Owner().Walk([&](engine::SceneObject& object) {
        // Entries that the caller's map already holds stay unless an object has the same name; the
        // map isn't emptied first.
        dict[object.name] = &object.GetTransform();
        return false;
    });
}

engine::Transform* PUtilObjects::FindChildNoGC(engine::Transform& trans, int32_t pathid) {
    return trans.Find(Framework::StringPool::Get(pathid));
}

// Turns a missing class into an error that names the script's call, so that callers can go on with
// a reference.
static const engine::Type& ClassFor(const char* operation, const engine::Type* type) {
    if (!type) throw engine::ScriptError(Format("{0} wants a class, not nil: is its name spelt right?", operation));
    return *type;
}
engine::Component* PUtilObjects::FindComponent(engine::Transform& trans, const std::string& path,
                                               const engine::Type* type) {
    engine::Transform* found = path.empty() ? &trans : trans.Find(path);
    if (!found) throw engine::ScriptError(Format("there is nothing at \"{0}\" below \"{1}\"", path, trans.Describe()));
    return found->Owner().GetComponent(ClassFor("FindComponent", type));
}
engine::Component* PUtilObjects::FindComponentNoGC(engine::Transform& trans, int32_t pathid, const engine::Type* type) {
    return FindComponent(trans, Framework::StringPool::Get(pathid), type);
}
engine::Component* PUtilObjects::GetComponentByType(engine::Component& com, const engine::Type* type) {
    return com.Owner().GetComponent(ClassFor("GetComponentByType", type));
}

static PUtil::Floats3 ThreeOf(engine::vec3 v) {
    return {v.x, v.y, v.z};
}
// Differs from the zeros of the other getters, so that a missing transform can be told from one at
// its parent's origin.
constexpr PUtil::Floats3 nowhere{-10000, 0, 0};

PUtilObjects::Floats3 PUtilObjects::GetLocalPositionXYZ(const engine::Transform* place) {
    return place ? ThreeOf(place->LocalPosition()) : nowhere;
}
void PUtilObjects::SetLocalPositionXYZ(engine::Transform* place, float x, float y, float z) {
    if (place) place->SetLocalPosition({x, y, z});
}
PUtilObjects::Floats2 PUtilObjects::GetSizeDeltaXY(const engine::RectTransform* rect) {
    return rect ? Floats2(rect->SizeDelta().x, rect->SizeDelta().y) : Floats2();
}
PUtilObjects::Floats3 PUtilObjects::GetTransformUpXYZ(const engine::Transform* place) {
    return place ? ThreeOf(place->Up()) : Floats3();
}
PUtilObjects::Floats3 PUtilObjects::GetTransformRightXYZ(const engine::Transform* place) {
    return place ? ThreeOf(place->Right()) : Floats3();
}
PUtilObjects::Floats4 PUtilObjects::GetRotationXYZW(const engine::Transform* place) {
    // Four zeros, which differ from the unturned rotation, whose w is 1.
    if (!place) return {};
    engine::quat turn = place->Rotation();
    return {turn.x, turn.y, turn.z, turn.w};
}
void PUtilObjects::SetRotationXYZW(engine::Transform* place, float x, float y, float z, float w) {
    // The quaternion is built with w first, while the caller gives it last.
    if (place) place->SetRotation(engine::quat(w, x, y, z));
}
PUtilObjects::Floats3 PUtilObjects::GetLocalScaleXYZ(const engine::Transform* place) {
    return place ? ThreeOf(place->LocalScale()) : Floats3();
}
PUtilObjects::Floats3 PUtilObjects::GetInverseTransformDirectionXY(const engine::Transform* place, float dirX,
                                                                   float dirY) {
    // With local position (10, 0, 0), right (0, 1, 0), up (-1, 0, 0), dirX 5 and dirY 2 the result
    // is (10 - 2, 5, 0) = (8, 5, 0).
    return place ? ThreeOf(place->LocalPosition() + (place->Right() * dirX + place->Up() * dirY)) : nowhere;
}

static engine::RectTransform& NeedRectangle(engine::SceneObject& object) {
    if (!object.Rectangle()) throw engine::ScriptError(Format("\"{0}\" has no interface rectangle", object.Describe()));
    return *object.Rectangle();
}

void PUtilObjects::UpdateRectTransform(engine::SceneObject& source, engine::SceneObject& target) {
    // Both rectangles are looked up before the first change, so a missing one throws and leaves
    // the target as it was.
    engine::RectTransform &from = NeedRectangle(source), &to = NeedRectangle(target);
    to.SetAnchorMax(from.AnchorMax());
    to.SetAnchorMin(from.AnchorMin());
    to.SetAnchoredPosition(from.AnchoredPosition());
    to.SetSizeDelta(from.SizeDelta());
    to.SetPivot(from.Pivot());
}

engine::SceneObject* PUtilObjects::AddChild(engine::SceneObject* parent, const engine::SceneObject& prefab) {
    if (!parent) return nullptr;
    engine::SceneObject* made = engine::Instantiate(prefab, parent);
    TransformEx::ResetValue(made->GetTransform());
    return made;
}
engine::SceneObject* PUtilObjects::AddChildKeepRectTransformData(engine::SceneObject* parent,
                                                                 engine::SceneObject& prefab) {
    engine::SceneObject* made = AddChild(parent, prefab);
    // AddChild has just reset the copy's transform, so the rectangle is copied after it; the other
    // way round the reset could undo it.
    if (made) UpdateRectTransform(prefab, *made);
    return made;
}
engine::SceneObject* PUtilObjects::SetParent(engine::SceneObject& parent, engine::SceneObject& object) {
    object.SetParent(&parent, false);
    TransformEx::ResetValue(object.GetTransform());
    return &object;
}

void PUtilObjects::DestroyChildren(engine::Transform& t) {
    // The list is read live: taking a child out shifts the next one to the same place, so the
    // index grows only past a child that stays. With A, B, C and B already ending, A goes, B is
    // passed at 0, C goes from 1, and B is left.
    const auto& children = t.Owner().Children();
    for (size_t left = 0; left < children.size();) {
        engine::SceneObject* child = children[left];
        // Taken out first, since Destroy leaves the object until the frame ends and the parent
        // would still list it till then.
        child->SetParent(nullptr);
        if (left < children.size() && children[left] == child)
            ++left;  // it is being destroyed already, and stays to its end
        else
            engine::Destroy(child);
    }
}

void PUtilObjects::SetRecursively(engine::Transform* xform, int32_t layer) {
    if (xform) SetLayerRecursively(*xform, layer);
}

void PUtilObjects::SetAnchorPosition(engine::SceneObject& target, FwGame::AnchorType anchorType,
                                     engine::vec2 anchorOffset) {
    using enum FwGame::AnchorType;
    constexpr int left = 0, right = 1, top = 2, bottom = 3, none = -1;
    // Rows follow the order of AnchorType, so a new or moved value needs its row here: RightTop is
    // 6, and row 6 holds right and top.
    static constexpr int edges[][2] = {{none, none}, {left, none}, {top, none},     {right, none}, {bottom, none},
                                       {left, top},  {right, top}, {right, bottom}, {left, bottom}};
    engine::RectTransform& rect = NeedRectangle(target);
    // Kept because SetInsetAndSize below is given a size of 0; the last line puts it back.
    const engine::vec2 size = rect.SizeDelta();
    // A value outside the enum would index past the table; for such a one only the size is
    // written, unchanged.
    if (anchorType >= Center && anchorType <= LeftBottom) {
        // Center has no edge, so it keeps its anchors and only takes the offset; Left fixes one
        // direction and a corner both.
        for (int edge : edges[int(anchorType)])
            if (edge != none) rect.SetInsetAndSize(edge, 0, 0);
        rect.SetAnchoredPosition(anchorOffset);
    }
    rect.SetSizeDelta(size);
}

void PUtilObjects::SetVisible(engine::SceneObject* target, bool isVisible) {
    // Showing sets the scale to 1 whatever it was: an object at scale 2 comes back at 1.
    if (target) target->GetTransform().SetLocalScale(engine::vec3(isVisible ? 1 : 0));
}
void PUtilObjects::SetVisible(engine::Component* target, bool isVisible) {
    if (target) SetVisible(&target->Owner(), isVisible);
}
void PUtilObjects::SetActive(engine::SceneObject* target, bool active) {
    if (target) target->SetActive(active);
}
void PUtilObjects::SetActive(engine::Component* target, bool active) {
    if (target) SetActive(&target->Owner(), active);
}
void PUtilObjects::QuitGame() {
    engine::World::Current().Quit();
}

/// Scripts pass the table that is filled.
static void FillChildren(engine::Transform& parent, engine::LuaTable dict) {
    if (!dict) throw engine::ScriptError("GetChildrenDict: the table is missing");
    PUtil::Children children;
    PUtil::GetChildrenDict(parent, children);
    for (auto& [name, place] : children) dict.Set(name, place);
}

DESCRIBE(FwGame::AnchorType) {
    using enum FwGame::AnchorType;
    type.Value("Center", Center);
    type.Value("Left", Left);
    type.Value("Top", Top);
    type.Value("Right", Right);
    type.Value("Bottom", Bottom);
    type.Value("LeftTop", LeftTop);
    type.Value("RightTop", RightTop);
    type.Value("RightBottom", RightBottom);
    type.Value("LeftBottom", LeftBottom);
}
DESCRIBE(PUtil) {
    type.Statics<&PUtil::FindByName, &PUtil::FindChildByName>();
    type.Static<&FillChildren>("GetChildrenDict");
    type.Statics<&PUtil::FindChildNoGC, &PUtil::FindComponent, &PUtil::FindComponentNoGC, &PUtil::GetComponentByType,
                 &PUtil::GetLocalPositionXYZ, &PUtil::SetLocalPositionXYZ, &PUtil::GetSizeDeltaXY,
                 &PUtil::GetTransformUpXYZ, &PUtil::GetTransformRightXYZ, &PUtil::GetRotationXYZW,
                 &PUtil::SetRotationXYZW, &PUtil::GetLocalScaleXYZ, &PUtil::SetLocalScaleXYZ,
                 &PUtil::GetInverseTransformDirectionXY, &PUtil::UpdateRectTransform, &PUtil::AddChild,
                 &PUtil::AddChildKeepRectTransformData, &PUtil::SetParent, &PUtil::DestroyChildren,
                 &PUtil::SetObjActive, &PUtil::SetRecursively, &PUtil::SetLayerRecursively>();
    // The name stands for two overloads, so a cast picks each one; both are given to scripts under
    // the same name.
    type.Static<(void (*)(engine::SceneObject&, FwGame::AnchorType, engine::vec2)) & PUtil::SetAnchorPosition>(
        "SetAnchorPosition");
    type.Static<(void (*)(engine::SceneObject&, FwGame::AnchorType, float, float)) & PUtil::SetAnchorPosition>(
        "SetAnchorPosition");
    type.Static<(void (*)(engine::SceneObject*, bool)) & PUtil::SetVisible>("SetVisible");
    type.Static<(void (*)(engine::Component*, bool)) & PUtil::SetVisible>("SetVisible");
    type.Static<(void (*)(engine::SceneObject*, bool)) & PUtil::SetActive>("SetActive");
    type.Static<(void (*)(engine::Component*, bool)) & PUtil::SetActive>("SetActive");
    type.Statics<&PUtil::QuitGame>();
}

}  // namespace ZQ::Utility
