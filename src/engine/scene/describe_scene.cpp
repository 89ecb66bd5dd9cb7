/*
 * Tells the script layer which members of scene objects, components, transforms, assets, scenes,
 * loads and clocks scripts may use, and under which names. Where a C++ method fits as it is, a
 * DESCRIBE block binds it directly. Where arguments may be left out or need a check, a small
 * static function above the block stands in: it fills in the default or throws ScriptError, then
 * calls the method. Finding by path or tag and making new objects go to World::Current(), the
 * clock values to Clock::Current(), both asked anew at each call, so nothing here holds on to a
 * world or a clock.
 */
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "engine/scene/layers.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

/// What scripts see of scenes: table `engine`.
namespace engine {

/// A misspelt class without a namespace is nil, and no object has a component of it.
static const Type& NeedClass(const Type* type) {
    // Thrown before the pointer is used. The result is a reference, so the functions below that
    // take a class need no null check of their own.
    if (!type) throw ScriptError("wants a class, not nil: is its name spelt right?");
    return *type;
}
static Component* AddByType(SceneObject& object, const Type* type) {
    return object.AddComponent(NeedClass(type));
}
static Component* GetByType(SceneObject& object, const Type* type) {
    return object.GetComponent(NeedClass(type));
}
// Without the last argument inactive is false; a script has to pass true to have the inactive ones
// included.
static std::vector<Component*> GetAllBelowByType(SceneObject& object, const Type* type, std::optional<bool> inactive) {
    return object.GetComponentsBelow(NeedClass(type), inactive.value_or(false));
}
static Component* GetBelowByType(SceneObject& object, const Type* type, std::optional<bool> inactive) {
    // Gathers the whole list and takes its first entry, so it costs as much as GetComponentsBelow
    // and agrees with it on order and on the meaning of inactive. An empty list gives null, not an
    // error.
    auto all = GetAllBelowByType(object, type, inactive);
    return all.empty() ? nullptr : all.front();
}
static void SetObjectParent(SceneObject& object, SceneObject* parent, std::optional<bool> keepWorld) {
    // A left out keepWorld counts as true, the same default as in SetPlaceParent, so reparenting
    // through the object or through its transform behaves alike.
    object.SetParent(parent, keepWorld.value_or(true));
}
static void SetObjectLayer(SceneObject& object, int layer, std::optional<bool> wholeTree) {
    object.SetLayer(layer, wholeTree.value_or(false));
}
static int ObjectLayer(SceneObject& object) {
    return object.Layer();
}
// A property's setter gets the new value and nothing else, so there is no wholeTree here. A script
// that wants the whole tree changed calls SetLayer with true as its second argument.
static void SetPlainLayer(SceneObject& object, int layer) {
    object.SetLayer(layer);
}
/// Below an object of the interface it has a rectangle, too, unless the third argument says otherwise.
static SceneObject* MakeObject(const std::string& name, std::optional<SceneObject*> parent,
                               std::optional<bool> rectangle) {
    // A parent that was left out and one given as null both end up as null here.
    SceneObject* above = parent.value_or(nullptr);
    // For a parent with a rectangle and no third argument the new object gets one; without a
    // parent it gets none, because the null check comes before the call of Rectangle(). A third
    // argument of false or true wins over both.
    return World::Current().NewObject(name, above, rectangle.value_or(above && above->Rectangle()));
}
static SceneObject* FindActiveObject(const std::string& path) {
    return World::Current().Find(path);
}
static SceneObject* FindTaggedObject(const std::string& tag) {
    return World::Current().FindTagged(tag);
}
static SceneObject* InstantiateFor(const SceneObject* original, std::optional<SceneObject*> parent) {
    // Has to come before the call below, which dereferences the original to pass it as a
    // reference.
    if (!original) throw ScriptError("there is nothing to instantiate: the original is missing");
    return Instantiate(*original, parent.value_or(nullptr));
}
/// A script that destroys what copies are made of would find no panel the next time, without a word why.
static Object* MayDestroy(Object* object) {
    // The cast gives null for a null pointer and for whatever is not a scene object, such as an
    // asset or a component; those are handed back unchanged.
    auto* scene = dynamic_cast<SceneObject*>(object);
    if (!scene || !scene->IsPrototype()) return object;
    throw ScriptError(Print(
        "\"{}\" is the original that copies are made of: destroy the copy, or dispose of the request that loaded it",
        scene->name));
}
// The check runs before Destroy is called, so when it throws, the original is left untouched and
// the script gets the error at its own call.
static void DestroyFor(Object* object) {
    Destroy(MayDestroy(object));
}
static void DestroyNowFor(Object* object) {
    DestroyNow(MayDestroy(object));
}

DESCRIBE(SceneObject) {
    type.Base<Object>();
    type.Summary("A named node of a scene's tree with its components.");
    // Bound as a plain field and not marked readOnly, so scripts write the tag directly, with no
    // setter in between.
    type.States<&SceneObject::tag>();
    type.Property<&SceneObject::GetTransform>("transform");
    type.Property<&SceneObject::Rectangle>("rectangle");
    type.Property<&SceneObject::Parent>("parent");
    type.Property<&SceneObject::Children>("children");
    // Writing activeSelf and calling SetActive reach the same function. The property active has no
    // setter, since it depends on the parents, too.
    type.Property<&SceneObject::ActiveSelf, &SceneObject::SetActive>("activeSelf");
    type.Property<&SceneObject::Active>("active");
    type.Property<&ObjectLayer, &SetPlainLayer>("layer");
    // Scripts read as path whatever Describe() returns, so a change to that text for logs changes
    // what scripts see.
    type.Property<&SceneObject::Describe>("path");
    type.Methods<&SceneObject::SetActive>();
    type.Method<&SetObjectLayer>("SetLayer");
    type.Method<&SetObjectParent>("SetParent");
    // Methods takes no names: scripts see these under their C++ names, and renaming one in C++
    // renames it for scripts. Method with a string is for adapters and for names that differ.
    type.Methods<&SceneObject::Find, &SceneObject::FindBelow, &SceneObject::KeepAcrossScenes>();
    type.Method<&AddByType>("AddComponent");
    type.Method<&GetByType>("GetComponent");
    type.Method<&GetBelowByType>("GetComponentBelow");
    type.Method<&GetAllBelowByType>("GetComponentsBelow");
    type.Static<&MakeObject>("New");
    type.Static<&FindActiveObject>("FindActive");
    type.Static<&FindTaggedObject>("FindTagged");
    type.Static<&InstantiateFor>("Instantiate");
    type.Static<&DestroyFor>("Destroy");
    type.Static<&DestroyNowFor>("DestroyNow");
}

static SceneObject* OwnerFor(Component& component) {
    // Owner() would dereference a null pointer for a component that was not added yet; this passes
    // the null on instead.
    return component.OwnerOrNone();
}
static Component* SiblingByType(Component& component, const Type* type) {
    return component.Owner().GetComponent(NeedClass(type));
}
DESCRIBE(Component) {
    type.Base<Object>();
    type.Summary("Gives a scene object its behaviour.");
    type.Property<&OwnerFor>("object");
    type.Property<&Component::GetTransform>("transform");
    type.Property<&Component::Enabled, &Component::SetEnabled>("enabled");
    // Not the same as enabled, which is only the component's own switch: below an inactive parent
    // enabled can be true while this is false.
    type.Property<&Component::ActiveAndEnabled>("activeAndEnabled");
    type.Methods<&Component::CancelCalls>();
    type.Method<&SiblingByType>("GetComponent");
}

static void LookAtPoint(Transform& place, vec3 point) {
    place.LookAt(point);
}
// Without the last argument inWorld is false, and the same holds for TranslateBy: both work in the
// transform's own directions unless a script asks for the world's.
static void RotateBy(Transform& place, vec3 degrees, std::optional<bool> inWorld) {
    place.Rotate(degrees, inWorld.value_or(false));
}
static void TranslateBy(Transform& place, vec3 way, std::optional<bool> inWorld) {
    place.Translate(way, inWorld.value_or(false));
}
static void SetPlaceParent(Transform& place, Transform* parent, std::optional<bool> keepWorld) {
    place.SetParent(parent, keepWorld.value_or(true));
}
DESCRIBE(Transform) {
    type.Base<Component>();
    type.Summary("Where an object is: y up, z forward, angles in degrees.");
    type.Property<&Transform::Position, &Transform::SetPosition>("position");
    type.Property<&Transform::LocalPosition, &Transform::SetLocalPosition>("localPosition");
    type.Property<&Transform::Rotation, &Transform::SetRotation>("rotation");
    type.Property<&Transform::LocalRotation, &Transform::SetLocalRotation>("localRotation");
    type.Property<&Transform::Euler, &Transform::SetEuler>("eulerAngles");
    type.Property<&Transform::LocalEuler, &Transform::SetLocalEuler>("localEulerAngles");
    type.Property<&Transform::LocalScale, &Transform::SetLocalScale>("localScale");
    // No setter, unlike localScale: scripts change the size through localScale and read the
    // outcome here.
    type.Property<&Transform::WorldScale>("worldScale");
    type.Property<&Transform::Forward, &Transform::SetForward>("forward");
    type.Property<&Transform::Right>("right");
    type.Property<&Transform::Up>("up");
    type.Property<&Transform::Parent>("parent");
    type.Property<&Transform::ChildCount>("childCount");
    type.Method<&SetPlaceParent>("SetParent");
    type.Method<&Transform::Child>("GetChild");
    type.Methods<&Transform::Find>();
    type.Method<&Transform::SiblingIndex>("GetSiblingIndex");
    type.Methods<&Transform::SetSiblingIndex, &Transform::IsChildOf>();
    type.Method<&LookAtPoint>("LookAt");
    type.Method<&RotateBy>("Rotate");
    type.Method<&TranslateBy>("Translate");
    type.Methods<&Transform::RotateAround, &Transform::PointToWorld, &Transform::PointToLocal,
                 &Transform::DirectionToWorld, &Transform::DirectionToLocal>();
}
DESCRIBE(RectTransform) {
    // Transform names Component as its base in turn, so position, SetParent, enabled and the rest
    // need not be listed again.
    type.Base<Transform>();
    type.Summary("A rectangle on the interface, held to its parent's by anchors.");
    type.Property<&RectTransform::AnchorMin, &RectTransform::SetAnchorMin>("anchorMin");
    type.Property<&RectTransform::AnchorMax, &RectTransform::SetAnchorMax>("anchorMax");
    type.Property<&RectTransform::Pivot, &RectTransform::SetPivot>("pivot");
    type.Property<&RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition>("anchoredPosition");
    type.Property<&RectTransform::SizeDelta, &RectTransform::SetSizeDelta>("sizeDelta");
    type.Property<&RectTransform::OffsetMin, &RectTransform::SetOffsetMin>("offsetMin");
    type.Property<&RectTransform::OffsetMax, &RectTransform::SetOffsetMax>("offsetMax");
    type.Property<&RectTransform::Size, &RectTransform::SetSize>("size");
    type.Property<&RectTransform::Rectangle>("rectangle");
    type.Methods<&RectTransform::SetInsetAndSize, &RectTransform::Stretch>();
}

DESCRIBE(Asset) {
    type.Base<Object>();
    type.Summary("What comes from files, or is made at run time, and is shared by many.");
    // State hands back the field's description, and setting readOnly on it keeps scripts from
    // assigning to the path. Without it the field would be writable, as tag is.
    type.State<&Asset::path>("path").readOnly = true;
}
DESCRIBE(Template) {
    type.Base<Asset>();
    type.Summary("A tree of scene objects kept aside for copies.");
    type.Property<&Template::Root>("root");
}

DESCRIBE(Scene) {
    type.Base<Object>();
    type.Summary("A loaded scene.");
    type.Property<&Scene::Roots>("roots");
    type.Property<&Scene::Loaded>("loaded");
}
DESCRIBE(Steppable) {
    type.Base<Counted>();
    type.Summary("Something under way that a script can wait for.");
    // Scripts only learn whether it has ended. Stepping is left to the host, which keeps the order
    // of waits and steps.
    type.Property<&Steppable::Done>("done");
}
DESCRIBE(SceneLoad) {
    type.Base<Steppable>();
    type.State<&SceneLoad::progress>("progress").readOnly = true;
    // The one field of the three that scripts may set; progress and error only report.
    type.States<&SceneLoad::allowed>();
    type.State<&SceneLoad::error>("error").readOnly = true;
}

/// Scripts read the clocks as engine.Time.delta and so on.
struct ScriptTime {
    // A double, as a float would get too coarse: at 100,000 seconds neighbouring floats are 1/128
    // second apart, about half a frame at 60 frames per second. The deltas are small enough for a
    // float.
    static double Time() { return Clock::Current().time; }
    static float Delta() { return Clock::Current().delta; }
    static double RealTime() { return Clock::Current().realTime; }
    static float RealDelta() { return Clock::Current().realDelta; }
    static float FixedDelta() { return Clock::Current().fixedDelta; }
    static int64_t Frame() { return Clock::Current().frame; }
    // Gives back what was stored, not what was written: after 250 it reads 100, after -1 it reads
    // 0. Not-a-number becomes 0 as well, because its comparison with 0 is false.
    static float Scale() { return Clock::Current().timeScale; }
    // A hundred times: beyond it a frame would have thousands of fixed steps.
    static void SetScale(float scale) { Clock::Current().timeScale = scale > 0 ? std::min(scale, 100.0f) : 0; }
};
DESCRIBE(ScriptTime) {
    // Replaces the name of the C++ struct, which has static members only and just groups them for
    // scripts.
    type.Name("engine.Time");
    type.Summary("The clocks of the game, in seconds.");
    type.StaticProperty<&ScriptTime::Time>("time");
    type.StaticProperty<&ScriptTime::Delta>("delta");
    type.StaticProperty<&ScriptTime::RealTime>("realTime");
    type.StaticProperty<&ScriptTime::RealDelta>("realDelta");
    type.StaticProperty<&ScriptTime::FixedDelta>("fixedDelta");
    type.StaticProperty<&ScriptTime::Frame>("frame");
    type.StaticProperty<&ScriptTime::Scale, &ScriptTime::SetScale>("scale");
}

/// What must not get lost is saved at once: engine.Preferences.Save() is false when the device is full.
struct ScriptPreferences {
    static bool Save() { return ThePreferences().Save(); }
};
DESCRIBE(ScriptPreferences) {
    type.Name("engine.Preferences");
    type.Summary("The file of the small settings, which is written at the end of each frame.");
    type.Static<&ScriptPreferences::Save>("Save");
}
}  // namespace engine

GROWS(engine::Scene::roots_);
