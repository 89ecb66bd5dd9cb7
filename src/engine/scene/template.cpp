/*
 * Turns JSON files into trees of scene objects, copies such trees, checks the spelling of the
 * files and writes trees back as JSON. Building takes two passes: Make creates objects and
 * components and queues the component fields, then FillFields reads these, so that a reference may
 * name an object that comes later in the file. Copying does likewise: CopyObjects makes the twins,
 * then the fields are copied with references turned towards them. Activate comes last, once the
 * tree is filled and has its place. The paths that the writer puts down follow the rules by which
 * FileReferences reads them.
 */
#include "engine/scene/template.h"

#include <algorithm>
#include <filesystem>
#include <unordered_map>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/layers.h"
#include "engine/scene/object_limit.h"
#include "engine/scene/template_check.h"

namespace engine {
/// A picture that can't be overlooked, for one that isn't there; none for other kinds. Defined beside the kinds of
/// asset.
Object* FallbackFor(World& world, const Type& wanted);

/// Makes trees from files and copies; friend of the objects, which run no calls until the whole tree stands.
class TreeBuilder {
public:
    // One builder serves one file: the count of objects and the queue of fields run on through the
    // calls of Make, and the path is the one that complaints name.
    TreeBuilder(World& world, std::string path, bool prototype)
        : world_(world), path_(std::move(path)), prototype_(prototype) {}

    // First pass, recursive through Describe. Returns null where the object is left out, after a
    // complaint; its children are then not made either. The JSON has to outlive FillFields, since
    // the queue points into it.
    SceneObject* Make(const Json& json, SceneObject* parent);
    /// More would fill the memory: templates that name the next one twice double with each file.
    static constexpr int mostObjects = 100000;
    /// Second pass: by now every object that a field may name is there.
    void FillFields(const std::vector<SceneObject*>& tops);

    /// A whole tree; references inside it point into the copy. It stands nowhere yet.
    static SceneObject* Copy(const SceneObject& original, bool prototype);
    // Enters the object in the list of its new parent, or else among the roots of the scene. With
    // neither it lands in no list, which is how Make leaves the tops of a file; BuildScene can
    // therefore place them a second time. An object that already stands in a list would be listed
    // twice.
    static void Place(SceneObject* object, SceneObject* parent, Scene* scene) {
        object->parent_ = parent;
        object->scene_ = scene;
        if (parent)
            parent->children_.push_back(object);
        else if (scene)
            scene->roots_.push_back(object);
        // After the links are set, as what the transform works out from its parent has changed
        // with them.
        object->place_->Moved();
        object->place_->TreeChanged();
    }
    // For copies at run time; it throws before anything is made. Files go through HasRoom instead,
    // which turns the error into a complaint.
    static void EnsureRoom(SceneObject* parent, const SceneObject& original) {
        EnsureFewObjects();
        SceneObject::EnsureRoom(parent, &original);
    }
    // Hands down the state of the parent; a root counts as if it had an active one. Call it when
    // the tree is complete and placed, for scripts may run from here.
    static void Activate(SceneObject* object) {
        object->UpdateActive(object->parent_ ? object->parent_->active_ : true);
    }

private:
    /// Originals and their copies.
    using Pairs = std::vector<std::pair<const Object*, Object*>>;
    // Makes the objects and components without the components' fields, and notes every original
    // with its twin in pairs.
    static SceneObject* CopyObjects(const SceneObject& original, bool prototype, Pairs& pairs);

    // Work for the second pass. The pointer leads into the caller's JSON, which is neither copied
    // nor owned here.
    struct Waiting {
        Component* component;
        const Json* json;
    };
    void Complain(int line, const std::string& text) { Warn("{}:{}: {}", path_, line, text); }
    void ReadRectangle(const Json& json, RectTransform& rect);
    void AddComponent(SceneObject& object, const Json& written, bool fromTemplate);
    /// Counts what is to be made; false, with a complaint, where it is too much or too deep.
    bool HasRoom(int line, SceneObject* parent, const SceneObject* pattern);
    /// Everything that a file may say of an object. `patterned`: a template brought it with components and children.
    void Describe(SceneObject& object, const Json& json, bool patterned);

    World& world_;
    std::string path_;
    bool prototype_;
    std::vector<Waiting> waiting_;
    // Running total over the whole file, copies of templates included. Once above mostObjects it
    // stays there, and that is how HasRoom knows that the complaint has been made.
    int made_ = 0;
};

namespace {
// The keys that CheckObject accepts and from which both it and Describe draw their suggestions. A
// new key needs an entry here and a branch in Describe.
const std::vector<std::string> objectKeys{"name", "active",     "tag",      "layer",    "position", "rotation", "scale",
                                          "rect", "components", "children", "template", "parts",    "comment"};
const std::vector<std::string> rectangleKeys{"anchorMin", "anchorMax", "anchor",    "pivot", "position",
                                             "size",      "offsetMin", "offsetMax", "depth", "stretch"};
// Shared by ReadRectangle and CheckObject, so that the game and the checker use the same words.
constexpr const char* stretchedSize =
    "a rectangle's \"size\" beside \"stretch\" is added to that of its parent: leave out one of them, or write margins "
    "as \"offsetMin\" and \"offsetMax\"";
bool Has(const std::vector<std::string>& keys, const std::string& key) {
    return std::find(keys.begin(), keys.end(), key) != keys.end();
}

// Numbers that are missing take the fallback's. The index is written size_t(0) because a bare 0 is
// also a null pointer constant and could be mistaken for a lookup by name.
vec3 ReadVector(const Json& json, vec3 fallback) {
    return {json[size_t(0)].Float(fallback.x), json[1].Float(fallback.y), json[2].Float(fallback.z)};
}
vec2 ReadVector2(const Json& json, vec2 fallback) {
    return {json[size_t(0)].Float(fallback.x), json[1].Float(fallback.y)};
}

// The count must match exactly: [1, 2] is no position, and neither is [1, 2, "3"].
bool AreNumbers(const Json& json, size_t count) {
    return json.size() == count &&
           std::all_of(json.begin(), json.end(), [](const Json& each) { return each.IsNumber(); });
}

/// How a member of an object is written, where this one is written otherwise; else null.
const char* FormOf(const std::string& key, const Json& value) {
    // Gives the form back where the value does not fit, so the caller has its text for the
    // complaint at hand. Keys that have no test here, such as layer, rect and parts, are looked at
    // by Describe itself.
    auto unless = [](bool fits, const char* form) { return fits ? nullptr : form; };
    if (key == "name" || key == "tag") return unless(value.IsText(), "a text");
    if (key == "active") return unless(value.IsBool(), "true or false");
    if (key == "position") return unless(AreNumbers(value, 3), "[x, y, z]");
    if (key == "rotation") return unless(AreNumbers(value, 3) || AreNumbers(value, 4), "[x, y, z] in degrees");
    if (key == "scale") return unless(value.IsNumber() || AreNumbers(value, 3), "[x, y, z] or one number");
    if (key == "components" || key == "children") return unless(value.IsArray(), "a list");
    return nullptr;
}
// Expects a key that is known to be in rectangleKeys. Stretch and depth are single values and pass
// unexamined; the others are pairs.
bool FitsRectangle(const std::string& key, const Json& value) {
    return key == "stretch" || key == "depth" || AreNumbers(value, 2);
}

/// Four numbers are a quaternion x, y, z, w, as converters write it.
quat ReadTurn(const Json& json) {
    // The file has w last, the constructor takes it first: [0, 0, 0, 1] becomes quat(1, 0, 0, 0),
    // which is no turn.
    quat turn(json[3].Float(1), json[size_t(0)].Float(), json[1].Float(), json[2].Float());
    // Four zeros have no length to divide by; they count as no turn instead of giving NaN.
    return glm::dot(turn, turn) > 0 ? glm::normalize(turn) : identity;
}

/// "name" or, where brothers share a name, "name#2".
SceneObject* ChildByStep(const std::vector<SceneObject*>& children, std::string_view step) {
    // For "Lamp#2" the step becomes "Lamp" and number 2: the first Lamp brings it down to 1, the
    // second to 0 and is returned. Without a number behind the mark, as in "A#b", the whole step
    // is the name. "Lamp#0" finds nothing, because the count is below zero from the first match
    // on.
    int number = 1;
    auto mark = step.rfind('#');
    if (mark != std::string_view::npos && Parse(step.substr(mark + 1), number))
        step = step.substr(0, mark);
    else
        number = 1;
    // The count goes down for children of that name alone, since the second test runs only if the
    // first holds.
    for (SceneObject* child : children)
        if (child->name == step && --number == 0) return child;
    return nullptr;
}

// Resolves what component fields name while FillFields runs. It keeps references to the builder's
// path and to the list of tops, so it must not outlive that call.
class FileReferences : public References {
public:
    FileReferences(World& world, const std::string& path, const std::vector<SceneObject*>& tops)
        : world_(world), path_(path), tops_(tops) {}
    // Paths without a leading slash start here. FillFields sets it anew before it reads the fields
    // of a component.
    SceneObject* from = nullptr;  // the object whose component is being read

    // Objects and components are looked for in the tree first and then among the templates; other
    // kinds go straight to the assets. An empty text means no reference and gives null without a
    // complaint.
    Object* Find(const Json& written, const Type& wanted) override {
        std::string text = written.Text();
        if (text.empty()) return nullptr;
        bool inTree = wanted.IsA(TypeFor<Component>()) || wanted.IsA(TypeFor<SceneObject>());
        if (inTree) {
            if (SceneObject* object = FindInTree(text)) {
                if (wanted.IsA(TypeFor<SceneObject>())) return object;
                // An object that is found but lacks the component ends the search with null; a
                // template of the same name is not tried.
                return object->GetComponent(wanted);
            }
        }
        // A template may stand where an object is wanted: copies are made of it.
        const Type& kind = inTree ? TypeFor<Template>() : wanted;
        if (Object* asset = world_.findAsset ? world_.findAsset(text, kind) : nullptr) {
            if (!inTree) return asset;
            // For objects and components the asset is a template, and its root or a component of
            // that root is what the field gets.
            SceneObject* root = static_cast<Template*>(asset)->Root();
            if (wanted.IsA(TypeFor<SceneObject>())) return root;
            return root ? root->GetComponent(wanted) : nullptr;
        }
        Object* fallback = !inTree && world_.findAsset ? FallbackFor(world_, wanted) : nullptr;
        if (fallback)
            Complain(written.line, Print("there is no {} \"{}\"; a stand-in takes its place", wanted.name, text));
        return fallback;
    }
    void Complain(int line, const std::string& text) override { Warn("{}:{}: {}", path_, line, text); }

private:
    // Null for the current object means the level above the tops. So "/Door/Handle" starts among
    // the tops, and "../Lamp" read from a top steps up to that level and finds the top called
    // Lamp. "." stays where it is, and ".." from above the tops fails.
    SceneObject* FindInTree(std::string_view text) const {
        SceneObject* at = from;
        if (text.starts_with('/')) at = nullptr, text.remove_prefix(1);
        for (const std::string& step : Split(text, '/')) {
            if (step == "." || step.empty()) continue;
            if (step == "..") {
                if (!at) return nullptr;
                at = at->Parent();
                continue;
            }
            // The tops have no common parent whose children could be asked, hence the separate
            // list.
            at = ChildByStep(at ? at->Children() : tops_, step);
            if (!at) return nullptr;
        }
        return at;
    }
    World& world_;
    const std::string& path_;
    const std::vector<SceneObject*>& tops_;
};
}  // namespace

// Works in three steps: stretch first, then the members one after the other, then the offsets.
// Members that don't fit are reported and left out, the rest still count.
void TreeBuilder::ReadRectangle(const Json& json, RectTransform& rect) {
    if (!json.IsObject())
        Complain(json.line, Print("a rectangle is written in braces, not as {}; left out", json.KindName()));
    // Ahead of the loop, so that the other members act on a rectangle that is already stretched,
    // wherever the key stands in the file.
    if (json["stretch"].Bool()) rect.Stretch();
    for (auto& [key, value] : json.Members()) {
        if (!Has(rectangleKeys, key)) {
            Complain(value.line, Print("a rectangle has no \"{}\"; it has {}", key, Join(rectangleKeys, ", ")));
        } else if (key == "depth") {
            rect.SetDepth(value.Float());
        } else if (!FitsRectangle(key, value)) {
            Complain(value.line, Print("a rectangle's {} is written as [x, y]; left out", key));
        } else {
            // Stretch, offsetMin and offsetMax get here as well but match no branch: the first is
            // done, the other two wait until the anchors are final.
            vec2 pair = ReadVector2(value, vec2(0));
            if (key == "anchorMin")
                rect.SetAnchorMin(pair);
            else if (key == "anchorMax")
                rect.SetAnchorMax(pair);
            else if (key == "anchor")
                rect.SetAnchorMin(pair), rect.SetAnchorMax(pair);
            else if (key == "pivot")
                rect.SetPivot(pair);
            else if (key == "position")
                rect.SetAnchoredPosition(pair);
            else if (key == "size")
                rect.SetSizeDelta(pair);
            // Just a warning: the size has been set by now and is kept.
            if (key == "size" && json["stretch"].Bool()) Complain(value.line, stretchedSize);
        }
    }
    // These lean on the anchors.
    if (AreNumbers(json["offsetMin"], 2)) rect.SetOffsetMin(ReadVector2(json["offsetMin"], vec2(0)));
    if (AreNumbers(json["offsetMax"], 2)) rect.SetOffsetMax(ReadVector2(json["offsetMax"], vec2(0)));
}

/// By its full name, or by the last part of it where no other component is called so.
static const Type* FindComponentType(const std::string& name) {
    // A type without make can't be created from a file, so it counts as unknown here.
    auto fits = [](const Type* type) { return type && type->IsA(TypeFor<Component>()) && type->make; };
    for (const Type* type : {FindType(name), FindType("engine." + name)})
        if (fits(type)) return type;
    // Remembers the search by last part, failures too: a short name that was missing or ambiguous
    // once gives null from then on. The two direct lookups above come first and are not
    // remembered.
    static std::unordered_map<std::string, const Type*> known;
    auto [found, isNew] = known.try_emplace(name);
    if (!isNew || name.empty()) return found->second;
    for (const Type* other : AllTypes()) {
        // The dot keeps whole parts together: "Door" fits "game.Door" but not "game.TrapDoor".
        if (!other->name.ends_with("." + name) || !fits(other)) continue;
        // A second match makes the name ambiguous. With "a.Door" and "b.Door" the short "Door"
        // finds neither, and the file has to write one of them in full.
        if (found->second) return found->second = nullptr;
        found->second = other;
    }
    return found->second;
}

static std::string NoSuchComponent(const std::string& name) {
    std::vector<std::string> known;
    // Suggests nothing but types that a file could really create, by the same test as
    // FindComponentType.
    for (const Type* other : AllTypes())
        if (other->IsA(TypeFor<Component>()) && other->make) known.push_back(other->name);
    return Print("no component type \"{}\"{}; left out", name, DidYouMean(name, known));
}

// Creates the component, or picks the one that the template brought, and queues its fields. They
// can't be read yet, as they may refer to objects that are still to be made.
void TreeBuilder::AddComponent(SceneObject& object, const Json& written, bool fromTemplate) {
    std::string name = written["type"].Text();
    const Type* type = FindComponentType(name);
    if (!type) return Complain(written.line, NoSuchComponent(name));
    // One that a template brought gets the new values.
    Component* component = fromTemplate ? object.GetComponent(*type) : nullptr;
    if (!component) {
        component = static_cast<Component*>(type->make());
        component->owner_ = &object;
        object.components_.push_back(component);
    }
    // Where the file is silent the present value stays, so a component that its template switched
    // off remains off.
    component->enabled_ = written["enabled"].Bool(component->enabled_);
    waiting_.push_back({component, &written});
}

// Called before anything is created, since an object that is left out must leave no half-made tree
// behind.
bool TreeBuilder::HasRoom(int line, SceneObject* parent, const SceneObject* pattern) {
    if (made_ > mostObjects) return false;  // has been said
    int count = pattern ? 0 : 1;
    // The visitor returns true to stop, so a huge template is not walked to its end; the count is
    // past the limit by then.
    if (pattern) pattern->Walk([&](SceneObject&) { return ++count > mostObjects; });
    // The count is added before the test and stays added. With 99990 made, a template of 20 brings
    // it to 100010: this complains, and later calls return false at the top without another word.
    if ((made_ += count) > mostObjects) {
        Complain(line,
                 Print("a file may bring {} objects, with those of its templates; the rest is left out", mostObjects));
        return false;
    }
    // In a script this error would reach the caller. A file merely loses the one object, and
    // loading goes on.
    try {
        SceneObject::EnsureRoom(parent, pattern);
        return true;
    } catch (const ScriptError& error) {
        Complain(line, Print("{}; left out", error.what()));
        return false;
    }
}

// Starts from a copy of the template or from an empty object, sets its parent and lets Describe
// lay the file's members over it.
SceneObject* TreeBuilder::Make(const Json& json, SceneObject* parent) {
    if (!json.IsObject()) {
        Complain(json.line, Print("an object is written in braces, not as {}; left out", json.KindName()));
        return nullptr;
    }
    const SceneObject* pattern = nullptr;
    if (json.Has("template")) {
        std::string source = json["template"].Text();
        auto* asset =
            world_.findAsset ? static_cast<Template*>(world_.findAsset(source, TypeFor<Template>())) : nullptr;
        if (!asset || !asset->Root()) {
            Complain(json["template"].line, Print("there is no template \"{}\"; a stand-in takes its place", source));
            bool visible = world_.findAsset && !json.Has("rect");
            asset = visible ? static_cast<Template*>(FallbackFor(world_, TypeFor<Template>())) : nullptr;
        }
        if (asset) pattern = asset->Root();
    }
    if (!HasRoom(json.line, parent, pattern)) return nullptr;
    // A copy is flat or not as its template is, whatever the file says. For a new object the mere
    // presence of "rect" decides, even if it is empty.
    SceneObject* object =
        pattern ? Copy(*pattern, prototype_) : new SceneObject(world_, "", json.Has("rect"), prototype_);
    // Before Describe, so that the members are set with the parent known. No scene yet: BuildScene
    // gives the tops theirs after the second pass.
    Place(object, parent, nullptr);
    Describe(*object, json, pattern != nullptr);
    return object;
}

// Members that are wrong are reported and skipped one by one. What the file doesn't mention keeps
// the value that the object came with, which is what lets a template be changed in a few places.
void TreeBuilder::Describe(SceneObject& described, const Json& json, bool patterned) {
    SceneObject* object = &described;
    Transform& place = *object->place_;
    for (auto& [key, value] : json.Members()) {
        if (const char* form = FormOf(key, value)) {
            Complain(value.line, Print("an object's {} is written as {}; left out", key, form));
        } else if (key == "name") {
            object->name = value.Text();
        } else if (key == "active") {
            object->activeSelf_ = value.Bool();
        } else if (key == "tag") {
            object->tag = value.Text();
        } else if (key == "layer") {
            // A layer is given by name or number. A value that is no number becomes -1 and fails
            // the test for 0 to 31 like any other that is out of range.
            int64_t layer = value.IsText() ? LayerNumber(value.Text()) : value.Int(-1);
            if (layer < 0 || layer > 31)
                Complain(value.line, Print("there is no layer {}; left out", value.Compact()));
            else
                object->layer_ = int(layer);
        } else if (key == "position") {
            place.SetLocalPosition(ReadVector(value, vec3(0)));
        } else if (key == "rotation") {
            if (value.size() == 4)
                place.SetLocalRotation(ReadTurn(value));
            else
                place.SetLocalEuler(ReadVector(value, vec3(0)));
        } else if (key == "scale") {
            // One number scales all axes alike: 2 means [2, 2, 2].
            place.SetLocalScale(value.IsNumber() ? vec3(value.Float()) : ReadVector(value, vec3(1)));
        } else if (key == "rect") {
            if (object->flat_)
                ReadRectangle(value, *object->Rectangle());
            else
                Complain(value.line, "only objects of the interface have a rectangle");
        } else if (key == "components") {
            for (const Json& written : value) AddComponent(*object, written, patterned);
        } else if (key == "children") {
            // Added behind those that a template has brought; to change one of the latter, a file
            // uses parts.
            for (const Json& child : value) Make(child, object);
        } else if (key == "parts") {
            // Parts need something to point at, so they are refused on an object that no template
            // has filled.
            if (!value.IsObject() || !patterned) {
                Complain(value.line,
                         "an object's parts is written as {\"Body/Head\": {...}}, for what a template brings; "
                         "left out");
                continue;
            }
            for (auto& [path, part] : value.Members()) {
                // Goes down one name at a time, and null is carried along to the end once a step
                // fails. Names are compared as they are at that moment: after a part "Body" has
                // been renamed, "Body/Head" no longer leads anywhere.
                SceneObject* inner = object;
                for (const std::string& step : Split(path, '/'))
                    if (inner) inner = ChildByStep(inner->Children(), step);
                if (inner && part.IsObject())
                    Describe(*inner, part, true);
                else
                    Complain(part.line, inner ? Print("the part \"{}\" is written in braces; left out", path)
                                              : Print("the template has no part \"{}\"; left out", path));
            }
        } else if (key != "template" && key != "comment") {
            Complain(value.line, Print("an object has no \"{}\"{}; left out", key, DidYouMean(key, objectKeys)));
        }
    }
}

// Second pass, once for the file after all calls of Make. The queue is worked through in the order
// in which components were met.
void TreeBuilder::FillFields(const std::vector<SceneObject*>& tops) {
    FileReferences references(world_, path_, tops);
    for (auto& [component, json] : waiting_) {
        references.from = component->owner_;
        // A copy, because type and enabled have to go: AddComponent has dealt with them, and they
        // are no fields of the component.
        Json fields = *json;
        fields.Remove("type");
        fields.Remove("enabled");
        FieldsFromJson(TypeOf(*component), fields, static_cast<Instance*>(component), references);
    }
}

namespace {
/// What stands for an object inside the copy, by slot: copies of big trees must not search.
class Twins : public CopyMap {
public:
    // Needs the finished list of pairs. The table is at least one longer than the number of slots
    // and doubles when it grows: with 100 slots it gets 200 entries, so the next copies seldom
    // resize it.
    explicit Twins(std::vector<std::pair<const Object*, Object*>>& pairs) : pairs_(pairs) {
        if (bySlot_.size() <= ObjectSlotCount()) bySlot_.resize(ObjectSlotCount() * 2);
        for (auto& [original, copy] : pairs) bySlot_[original->Slot()] = copy;
    }
    ~Twins() override {
        // The table outlives this object, so its entries are cleared one by one. An entry left
        // behind would turn a later copy's references to an old twin.
        for (auto& pair : pairs_) bySlot_[pair.first->Slot()] = nullptr;
    }
    Object* Moved(Object* original) const override {
        // What lies outside the copied tree has no entry and is returned as it is, so the copy
        // shares it with the original.
        Object* twin = original->Slot() < bySlot_.size() ? bySlot_[original->Slot()] : nullptr;
        return twin ? twin : original;
    }

private:
    std::vector<std::pair<const Object*, Object*>>& pairs_;
    // Shared by all copies to spare them the allocation. Hence two of these must not be alive at
    // once over the same originals: the one that ends first would clear the entries of the other.
    static inline std::vector<Object*> bySlot_;
};
}  // namespace

SceneObject* TreeBuilder::Copy(const SceneObject& original, bool prototype) {
    Pairs pairs;
    pairs.reserve(64);
    SceneObject* copy = CopyObjects(original, prototype, pairs);
    // After CopyObjects and before the first field: a component may refer to one that lies further
    // down the tree.
    Twins twins(pairs);
    for (auto& [from, to] : pairs) {
        const Type& type = TypeOf(*from);
        // Transforms are left out, as CopyObjects has carried them over through their setters;
        // scene objects are no components and need nothing more.
        if (type.IsA(TypeFor<Component>()) && !type.IsA(TypeFor<Transform>()))
            CopyFields(type, static_cast<Instance*>(to), static_cast<const Instance*>(from), twins);
    }
    return copy;
}

SceneObject* TreeBuilder::CopyObjects(const SceneObject& original, bool prototype, Pairs& pairs) {
    auto* copy = new SceneObject(*original.world_, original.name, original.flat_, prototype);
    copy->tag = original.tag;
    copy->layer_ = original.layer_;
    copy->activeSelf_ = original.activeSelf_;
    copy->mostBelow_ = original.mostBelow_;
    copy->place_->enabled_ = original.place_->enabled_;
    if (original.flat_) {
        RectTransform &to = *copy->Rectangle(), &from = *original.Rectangle();
        // Anchors come before size and position, which are measured against them.
        to.SetPivot(from.Pivot()), to.SetAnchorMin(from.AnchorMin()), to.SetAnchorMax(from.AnchorMax());
        to.SetSizeDelta(from.SizeDelta()), to.SetAnchoredPosition(from.AnchoredPosition()), to.SetDepth(from.Depth());
        to.SetLocalRotation(from.LocalRotation()), to.SetLocalScale(from.LocalScale());
    } else {
        copy->place_->SetLocal(original.place_->LocalPosition(), original.place_->LocalRotation(),
                               original.place_->LocalScale());
    }
    pairs.emplace_back(&original, copy);
    pairs.emplace_back(original.place_, copy->place_);
    copy->components_.reserve(original.components_.size());
    // From 1, because the first component is the transform: the new object already has its own,
    // and it was filled above.
    for (size_t i = 1; i < original.components_.size(); ++i) {
        const Component* component = original.components_[i];
        const Type& type = TypeOf(*component);
        // What is skipped here gets no pair, so a reference to it in the copy goes on pointing at
        // the original.
        if (!type.make || component->dying_) continue;
        auto* made = static_cast<Component*>(type.make());
        made->owner_ = copy;
        made->enabled_ = component->enabled_;
        copy->components_.push_back(made);
        pairs.emplace_back(component, made);
    }
    copy->children_.reserve(original.children_.size());
    for (const SceneObject* child : original.children_) {
        // A child that is about to be destroyed is left out with everything below it.
        if (child->dying_) continue;
        SceneObject* made = CopyObjects(*child, prototype, pairs);
        // Linked directly, without the notices to the transform that Place gives; whoever places
        // the finished tree gives them for the root.
        made->parent_ = copy;
        copy->children_.push_back(made);
    }
    return copy;
}

/// A copy of a tree inside itself. An effect may name itself as what it strews about, and a list's rows may hold the
/// list: their copies make copies in turn, each larger than the last.
class CopyIntoItself {
public:
    // Climbs from the new parent. If the original isn't met on the way up, this is an ordinary
    // copy and nothing is counted.
    CopyIntoItself(const SceneObject& original, const SceneObject* parent) {
        while (parent && parent != &original) parent = parent->Parent();
        if (!parent) return;
        int size = 0;
        // Three such copies may be under way inside one another: the count is 0, 1 and 2 when they
        // start, and the fourth finds 3 and throws. Trees of more than 1000 objects are refused at
        // once. A throw here leaves the count alone, because the destructor doesn't run for an
        // object whose constructor failed.
        if (underWay_ > 2 || original.Walk([&](SceneObject&) { return ++size > 1000; }))
            throw ScriptError(Print("\"{}\" is copied into itself over and over", original.name));
        counted_ = true, ++underWay_;
    }
    // Takes back just what this object added; ordinary copies subtract 0.
    ~CopyIntoItself() { underWay_ -= counted_; }

private:
    static inline int underWay_ = 0;
    bool counted_ = false;
};

static SceneObject* CopyInto(const SceneObject& original, SceneObject* parent, const vec3* position,
                             const quat* rotation) {
    // Lives to the end of the function, so copies that scripts make while this one is activated
    // are counted as nested in it.
    const CopyIntoItself check(original, parent);
    // Both checks throw before the copy exists, so there is nothing to clean up.
    TreeBuilder::EnsureRoom(parent, original);
    SceneObject* copy = TreeBuilder::Copy(original, false);
    TreeBuilder::Place(copy, parent, parent ? nullptr : &original.GetWorld().ActiveScene());
    // Position and rotation are given together or not at all. They are meant in the world, not
    // relative to the parent, and so have to follow Place.
    if (position) {
        copy->GetTransform().SetRotation(*rotation);
        copy->GetTransform().SetPosition(*position);
    }
    // Declared after the check and thus destroyed before it: what the scope does at its end still
    // falls under the count.
    CallScope scope;
    TreeBuilder::Activate(copy);
    return copy;
}
SceneObject* Instantiate(const SceneObject& original, SceneObject* parent) {
    return CopyInto(original, parent, nullptr, nullptr);
}
SceneObject* Instantiate(const SceneObject& original, vec3 position, const quat& rotation, SceneObject* parent) {
    return CopyInto(original, parent, &position, &rotation);
}
// The result has no parent and no scene and is not activated.
SceneObject* CopyAsPrototype(const SceneObject& original) {
    return TreeBuilder::Copy(original, true);
}

// Builds with the prototype mark and without Activate. The list of tops holds the root alone, so a
// path from the top starts with the root's name: "/Lamp/Bulb".
Template* Template::FromJson(World& world, const Json& json, const std::string& path) {
    TreeBuilder builder(world, path, true);
    SceneObject* root = builder.Make(json, nullptr);
    if (!root) root = builder.Make(Json::Object(), nullptr);
    builder.FillFields({root});
    auto* made = new Template;
    made->path = path;
    made->name = root->name;
    made->root_ = root;
    return made;
}
Template::~Template() = default;
// The tree was made for this template and hangs in no scene, so it goes together with it, ahead of
// the template itself.
void Template::BeDestroyed(bool) {
    DestroyNow(Root());
    End();
}

// The scene's own keys are checked here, but of them just the objects are used; name and settings
// are accepted without being read.
void BuildScene(World& world, Scene& scene, const Json& json, const std::string& path) {
    TreeBuilder builder(world, path, false);
    if (!json.IsObject() || (json.Has("objects") && !json["objects"].IsArray()))
        Warn("{}:{}: a scene is written as {\"name\": ..., \"objects\": [...]}; this one is empty", path,
             std::max(json.line, 1));
    for (auto& [key, value] : json.Members())
        if (key != "name" && key != "settings" && key != "objects" && key != "comment")
            Warn("{}:{}: a scene has no \"{}\"; it has name, settings, objects, comment", path, value.line, key);
    std::vector<SceneObject*> tops;
    // Objects that were left out don't get into the list, so the passes below meet no null.
    for (const Json& object : json["objects"])
        if (SceneObject* top = builder.Make(object, nullptr)) tops.push_back(top);
    builder.FillFields(tops);
    for (SceneObject* top : tops) TreeBuilder::Place(top, nullptr, &scene);  // from here on all of them count as active
    CallScope scope;
    // Activating one object may run scripts that destroy another. These references turn null then,
    // where plain pointers would dangle. All tops are placed before the first is activated, so
    // scripts can find those that follow.
    std::vector<Ref<SceneObject>> waiting(tops.begin(), tops.end());
    for (auto& top : waiting)
        if (top) TreeBuilder::Activate(top.Get());
}

// --- checking -------------------------------------------------------------------------------------------------------

/// Tells values that their fields can't take. What they refer to isn't looked for: only the running game has all of it.
struct FieldTrial final : References {
    explicit FieldTrial(const Complaints& complain) : complain(complain) {}
    // Marks that a reference was asked for. The null would draw a complaint that says nothing
    // about the file, and Complain drops the next one for that reason.
    Object* Find(const Json&, const Type&) override { return refers = true, nullptr; }
    void Complain(int line, const std::string& text) override {
        // Reads the mark and clears it in one go, so one complaint is dropped for a mark and the
        // next gets through.
        if (!std::exchange(refers, false)) complain(line, name + text);
    }
    // Converts the value into a scratch variable of the field's kind, just for the complaints that
    // this brings; no component is created. They are headed by type and field, as in
    // "engine.Light.range ".
    void Try(const Field& field, const Type& type, const Json& value) {
        name = Print("{}.{} ", type.name, field.name);
        AnyValue taken(*field.kind);
        field.kind->fromJson(value, taken.Get(), *this);
    }
    const Complaints& complain;
    std::string name;
    bool refers = false;
};

static const std::string mainCamera = "MainCamera";

// Goes through the same keys as Describe without a world: no objects are made and no templates
// opened. So it can't tell whether the path of a part exists, but it does check what is written
// under it.
static void CheckObject(const Json& json, const Complaints& complain) {
    for (auto& [key, value] : json.Members())
        if (!Has(objectKeys, key))
            complain(value.line, Print("an object has no \"{}\"{}; left out", key, DidYouMean(key, objectKeys)));
        else if (const char* form = FormOf(key, value))
            complain(value.line, Print("an object's {} is written as {}; left out", key, form));
        else if (key == "tag" && value.Text() != mainCamera && !Nearest(value.Text(), {mainCamera}).empty())
            complain(value.line,
                     Print("the tag \"{}\" makes no main camera (did you mean \"{}\"?)", value.Text(), mainCamera));
    // Without a rectangle there are no members, and the loop doesn't run.
    for (auto& [key, value] : json["rect"].Members())
        if (!Has(rectangleKeys, key))
            complain(value.line, Print("a rectangle has no \"{}\"; it has {}", key, Join(rectangleKeys, ", ")));
        else if (!FitsRectangle(key, value))
            complain(value.line, Print("a rectangle's {} is written as [x, y]; left out", key));
    if (json["rect"]["stretch"].Bool() && json["rect"].Has("size")) complain(json["rect"]["size"].line, stretchedSize);
    for (const Json& written : json["components"]) {
        const std::string name = written["type"].Text();
        const Type* type = FindComponentType(name);
        if (!type) {
            complain(written.line, NoSuchComponent(name));
            continue;
        }
        // These two belong to the file's format and are not among the type's fields, so they are
        // added by hand; fields that aren't saved count as unknown.
        std::vector<std::string> known{"type", "enabled"};
        for (const Field* field : type->AllFields())
            if (field->saved) known.push_back(field->name);
        FieldTrial trial(complain);
        for (auto& [key, value] : written.Members())
            if (!Has(known, key))
                complain(value.line,
                         Print("{} has no field \"{}\"{}; left out", type->name, key, DidYouMean(key, known)));
            else if (const Field* field = type->FindField(key); field && field->saved && key != "type")
                trial.Try(*field, *type, value);
    }
    for (const Json& child : json["children"]) CheckObject(child, complain);
    for (auto& [path, part] : json["parts"].Members()) CheckObject(part, complain);
}
// The key "objects" tells a scene from a single object, which has no such key. Of a scene, the
// objects alone are looked at here.
void CheckSpelling(const Json& json, const Complaints& complain) {
    if (!json.Has("objects")) return CheckObject(json, complain);
    for (const Json& object : json["objects"]) CheckObject(object, complain);
}

// --- writing --------------------------------------------------------------------------------------------------------

namespace {
struct WritingReferences : References {
    const SceneObject* top = nullptr;
    // Counts the brothers of the same name that stand before the object: the first Lamp is "Lamp",
    // the third "Lamp#3", just as ChildByStep counts. An object without a parent gets its bare
    // name.
    static std::string Step(const SceneObject& object) {
        int number = 1;
        if (object.Parent())
            for (const SceneObject* brother : object.Parent()->Children()) {
                if (brother == &object) break;
                number += brother->name == object.name;
            }
        return number > 1 ? Print("{}#{}", object.name, number) : object.name;
    }
    Json Write(const Object& object) override {
        if (auto* asset = dynamic_cast<const Asset*>(&object)) return asset->path;
        auto* component = dynamic_cast<const Component*>(&object);
        // For a component the path of its owner is written. Which component is meant follows from
        // the type of the field when it is read back, so two of one type on an object can't be
        // told apart.
        auto* target = component ? &component->Owner() : dynamic_cast<const SceneObject*>(&object);
        std::string path;
        // Builds the path from the end: Bulb gives "/Bulb", then its parent, the top Lamp, gives
        // "/Lamp/Bulb". If the climb ends without meeting the top, the object lies outside.
        for (; target; target = target->Parent()) {
            path = "/" + Step(*target) + path;
            if (target == top) return path;
        }
        return {};  // outside the tree
    }
};
Json::Array Numbers(vec3 v) {
    return {v.x, v.y, v.z};
}
Json::Array Numbers(vec2 v) {
    return {v.x, v.y};
}

// Leaves out what a new object has anyway, such as layer 0 or scale 1. A copy of a template is
// written in full, without a mention of the template.
Json WriteObject(const SceneObject& object, References& references) {
    Json json = Json::Object();
    json.Set("name", object.name);
    if (!object.ActiveSelf()) json.Set("active", false);
    if (!object.tag.empty()) json.Set("tag", object.tag);
    if (object.Layer()) json.Set("layer", object.Layer());
    const Transform& place = object.GetTransform();
    // Written even if its values are plain ones, because the presence of "rect" is what makes the
    // object flat when it is read.
    if (const RectTransform* rect = object.Rectangle()) {
        Json& written = json.Set("rect", Json::Object());
        written.Set("anchorMin", Numbers(rect->AnchorMin()));
        written.Set("anchorMax", Numbers(rect->AnchorMax()));
        written.Set("pivot", Numbers(rect->Pivot()));
        written.Set("position", Numbers(rect->AnchoredPosition()));
        written.Set("size", Numbers(rect->SizeDelta()));
        if (rect->Depth() != 0) written.Set("depth", rect->Depth());
    } else if (place.LocalPosition() != vec3(0)) {
        json.Set("position", Numbers(place.LocalPosition()));
    }
    if (place.LocalEuler() != vec3(0)) json.Set("rotation", Numbers(place.LocalEuler()));
    if (place.LocalScale() != vec3(1)) json.Set("scale", Numbers(place.LocalScale()));
    Json::Array components, children;
    for (const Component* component : object.Components()) {
        // The transform is no entry of the list: its values stand as members of the object itself.
        if (component == &place) continue;
        Json fields = FieldsToJson(TypeOf(*component), static_cast<const Instance*>(component), references);
        Json written = Json::Object();
        written.Set("type", TypeOf(*component).name);
        if (!component->Enabled()) written.Set("enabled", false);
        // Copied in behind type and enabled, so that an entry opens with what it is.
        for (auto& [key, value] : fields.Members()) written.Set(key, value);
        components.push_back(std::move(written));
    }
    for (const SceneObject* child : object.Children()) children.push_back(WriteObject(*child, references));
    if (!components.empty()) json.Set("components", std::move(components));
    if (!children.empty()) json.Set("children", std::move(children));
    return json;
}
}  // namespace

Json TreeToJson(const SceneObject& root) {
    WritingReferences references;
    // The path of a reference includes the root's name, which fits the reading in FromJson, where
    // the root is the one top.
    references.top = &root;
    return WriteObject(root, references);
}

// --- scenes from folders --------------------------------------------------------------------------------------------

namespace {
// A read that is over when it begins: the constructor parses everything, so Step has nothing left
// to do and Progress is 1, also after a failure. Only Result tells the two apart.
class ReadyScene : public SceneRead {
public:
    ReadyScene(const std::string& text, const std::string& path) {
        try {
            json_ = Json::Parse(text, path, JsonRules::Written);
            // Without a name it is called as its file is spelled, whatever case it was asked for in.
            if (json_.IsObject() && !json_.Has("name")) json_.Set("name", path.substr(0, path.rfind(".scene")));
            // Last in the block, so an error in parsing leaves it false.
            good_ = true;
        } catch (const JsonError& error) {
            error_ = Print("{}: the scene is left out; mend the file, or install the client again", error.what());
        }
    }
    bool Step() override { return false; }
    bool Done() const override { return true; }
    float Progress() const override { return 1; }
    // The pointer leads into this object and is good for as long as it lives. The error is written
    // just when null is returned.
    const Json* Result(std::string& error) override {
        if (good_) return &json_;
        error = error_;
        return nullptr;
    }

private:
    Json json_;
    bool good_ = false;
    std::string error_;
};
}  // namespace

Ptr<SceneRead> SceneFromText(const std::string& text, const std::string& path) {
    return Ptr<SceneRead>(new ReadyScene(text, path));
}

// Capitals don't matter in the name, but the ending has to be exactly ".scene". The folder is read
// anew for each call, so files that are added later are found. An empty result means that there is
// none.
std::string SceneFolder::FindFile(const std::string& name) const {
    std::error_code error;
    // With the error code, a folder that can't be opened gives an empty range instead of an
    // exception.
    for (auto& entry : std::filesystem::directory_iterator(folder_, error))
        if (entry.path().extension() == ".scene" && EqualNoCase(entry.path().stem().string(), name))
            return entry.path().string();
    return {};
}
bool SceneFolder::Has(const std::string& name) {
    return !FindFile(name).empty();
}
// Null means that the file is missing or can't be read. One that is there but has broken JSON
// gives a read whose Result reports the error.
Ptr<SceneRead> SceneFolder::Read(const std::string& name) {
    std::string file = FindFile(name);
    auto text = file.empty() ? std::nullopt : ReadFile(file);
    if (!text) return nullptr;
    // The name as the file spells it, without the folder: it heads the complaints and names a
    // scene that has no name of its own.
    return SceneFromText(*text, std::filesystem::path(file).filename().string());
}
}  // namespace engine
