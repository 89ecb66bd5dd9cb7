/*
 * Connects the curves of a clip with what they write in a tree of objects, and hands a clip's
 * events to components. Binding does the searching once: it looks up each curve's object by path,
 * finds the property by name and keeps a function that writes it. Writing then samples the bound
 * curves whose object still lives and calls those functions. Collecting events and sending them
 * are separate steps, so that a player can finish its own state in between. The kept targets point
 * into the clip's data, so a binding may be written only while that data stands.
 */
#include "engine/animation/clip_binding.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/convert.h"

namespace engine {

namespace {
// Keyed by the text alone, without the object: a second figure with the same mistake stays silent,
// while a text that differs in one name is told anew.
struct ToldMistakes {
    explicit ToldMistakes(World&) {}
    std::set<std::string> texts;
};
}  // namespace
void WarnOnce(const Object& where, const std::string& text) {
    if (World::Current().Get<ToldMistakes>().texts.insert(text).second) Warn("{}: {}", where.Describe(), text);
}

// --- events ---------------------------------------------------------------------------------------------------------

void SendClipEvent(SceneObject& object, const ClipEvent& event) {
    Ref<SceneObject> alive = &object;
    bool offered = false;
    // The size is read anew each round, as a called operation may add or remove components. The
    // first receiver that answers true ends the search, so the order of the components decides who
    // gets the event.
    for (size_t i = 0; alive && i < object.Components().size(); ++i) {
        auto* receiver = dynamic_cast<ClipEventReceiver*>(object.Components()[i]);
        if (!receiver) continue;
        offered = true;
        if (receiver->OnClipEvent(event)) return;
    }
    if (!offered) return;  // a model that only shows
    WarnOnce(object,
             Print("a clip calls \"{}\", which no component here offers to clips; see OnClipEvent", event.function));
}

// Adds pointers into the clip, in the clip's own order. As `to` is left open, a frame from 0 to
// 0.5 and one from 0.5 to 1 report an event at 0.5 once, in the second.
void EventsBetween(const ClipData& clip, double from, double to, bool ending, std::vector<const ClipEvent*>& events) {
    for (const ClipEvent& event : clip.events) {
        // A time outside the clip moves to the nearer end: in a clip of 2 seconds an event at 2.5
        // counts as one at 2.
        auto time = std::clamp(double(event.time), 0.0, double(clip.length));
        if (time >= from && (time < to || (ending && time <= to))) events.push_back(&event);
    }
}

// --- curves ---------------------------------------------------------------------------------------------------------

namespace {
using FieldWriter = std::function<void(Object&, const float*)>;
/// `owner`: the component's Instance, or a record within it.
using MemberWriter = std::function<void(void* owner, const float*)>;

/// A described field, or one number of it ("color.r").
MemberWriter WriterOf(const Field& field, int part, int width) {
    // `part` is -1 for the whole field. The functions made here keep a reference to the field, so
    // its description has to outlive them.
    const ValueKind* kind = field.kind;
    if (field.readOnly || field.isStatic) return nullptr;
    // These have no parts. A bool is on from 0.5 upwards, an int is rounded: 2.6 gives 3.
    if (kind == &KindOf<bool>() || kind == &KindOf<int32_t>()) {
        if (part >= 0 || width != 1) return nullptr;
        return [&field, kind](void* owner, const float* value) {
            AnyValue any(*kind);
            if (kind == &KindOf<bool>())
                *static_cast<bool*>(any.Get()) = *value >= 0.5f;
            else
                *static_cast<int32_t*>(any.Get()) = int32_t(std::lround(*value));
            if (void* at = field.Address(owner))
                kind->copy(at, any.Get(), CopyMap());
            else
                field.set(owner, any.Get());
        };
    }
    // The curve must bring just as many numbers as are written: a kind of 4 floats takes width 4,
    // its "b" is part 2 and takes width 1. An "a" on a kind of 3 floats is part 3 and is refused.
    if (kind->floats == 0 || (part < 0 ? width != kind->floats : width != 1 || part >= kind->floats)) return nullptr;
    int first = std::max(part, 0);
    return [&field, kind, first, width](void* owner, const float* value) {
        if (void* at = field.Address(owner)) return void(std::copy_n(value, width, static_cast<float*>(at) + first));
        AnyValue any(*kind);
        // For one number of several the others are fetched first, or the setter would overwrite
        // them with those of a fresh value.
        if (width != kind->floats) field.get(owner, any.Get());
        std::copy_n(value, width, static_cast<float*>(any.Get()) + first);
        field.set(owner, any.Get());
    };
}

/// "intensity", "color.r" or, within a record, "preset.color.r".
MemberWriter FindMember(const Type& type, std::string_view member, int width) {
    auto dot = member.find('.');
    const Field* field = type.FindField(member.substr(0, dot));
    if (!field) return nullptr;
    if (dot == member.npos) return WriterOf(*field, -1, width);
    std::string_view part = member.substr(dot + 1);
    // One of these letters alone means a number of the field and settles the search; anything else
    // goes on into a record.
    for (std::string_view names : {"xyzw", "rgba"})
        if (part.size() == 1 && names.find(part) != names.npos) return WriterOf(*field, int(names.find(part)), width);
    // The inner writer needs the record's address, so a record without an offset has no members
    // that a clip can write.
    const Type* record = field->offset >= 0 ? FindType(field->kind->name()) : nullptr;
    if (!record || !record->isRecord) return nullptr;
    MemberWriter inner = FindMember(*record, part, width);
    if (!inner) return nullptr;
    return [field, inner](void* owner, const float* value) { inner(field->Address(owner), value); };
}
FieldWriter FindField(const Type& type, std::string_view member, int width) {
    MemberWriter write = FindMember(type, member, width);
    if (!write) return nullptr;
    // The cast comes before the pointer loses its type: a MemberWriter expects the address of the
    // Instance, which needn't be that of the Object.
    return [write](Object& object, const float* value) { write(static_cast<Instance*>(&object), value); };
}

struct Place {
    static void Position(Object& object, const float* v) {
        static_cast<Transform&>(object).SetLocalPosition({v[0], v[1], v[2]});
    }
    static void Rotation(Object& object, const float* v) {
        // The curve holds w as its last number, the constructor takes it first.
        static_cast<Transform&>(object).SetLocalRotation(quat(v[3], v[0], v[1], v[2]));
    }
    static void Scale(Object& object, const float* v) {
        static_cast<Transform&>(object).SetLocalScale({v[0], v[1], v[2]});
    }
};

FieldWriter FindWriter(SceneObject& target, const ClipCurve& curve, Ref<Object>& object) {
    const std::string& property = curve.property;
    // `object` changes along the search and means something only when a writer is returned. A
    // transform property of another width isn't refused here but goes on to the described fields.
    object = &target.GetTransform();
    if (property == "localPosition" && curve.width == 3) return &Place::Position;
    if (property == "localRotation" && curve.width == 4) return &Place::Rotation;
    if (property == "localScale" && curve.width == 3) return &Place::Scale;
    if (property == "active" && curve.width == 1) {
        object = &target;
        return [](Object& object, const float* v) { static_cast<SceneObject&>(object).SetActive(*v >= 0.5f); };
    }
    if (property.starts_with("blendShape.")) {
        auto* skin = target.GetComponent<SkinnedMeshRenderer>();
        int shape = skin ? skin->FindBlendShape(property.substr(11)) : -1;
        object = skin;
        if (shape < 0) return nullptr;
        return [shape](Object& object, const float* v) {
            // Curves count a full shape as 1, the renderer as 100: 0.5 becomes 50.
            static_cast<SkinnedMeshRenderer&>(object).SetBlendShape(shape, *v * 100);
        };
    }
    if (auto write = FindField(TypeFor<Transform>(), property, int(curve.width))) return write;
    for (Component* component : target.Components()) {
        object = component;
        // Both the full type name and its last part fit, and base types are tried too:
        // "engine.Light.intensity" and "Light.intensity" lead to the same field. The first
        // component with a writable one wins.
        for (const Type* type = &TypeOf(*component); type; type = type->base)
            for (std::string_view name :
                 {std::string_view(type->name), std::string_view(type->name).substr(type->name.rfind('.') + 1)})
                if (property.starts_with(name) && property.size() > name.size() && property[name.size()] == '.')
                    if (auto write =
                            FindField(*type, std::string_view(property).substr(name.size() + 1), int(curve.width)))
                        return write;
    }
    return nullptr;
}
}  // namespace

void ClipBinding::Bind(SceneObject& root, const ClipData& clip) {
    clip_ = &clip;
    targets_.clear();
    const ClipCurve* missing = nullptr;
    for (const ClipCurve& curve : clip.curves) {
        SceneObject* target = curve.path.empty() ? &root : root.Find(curve.path);
        Ref<Object> object;
        FieldWriter write = target ? FindWriter(*target, curve, object) : nullptr;
        if (write)
            targets_.push_back({&curve, object, std::move(write)});
        else if (!missing)
            missing = &curve;
    }
    if (!missing) return;
    std::vector<std::string> names;
    root.Walk([&](SceneObject& object) { return names.push_back(object.name), false; });
    auto name = std::string_view(missing->path).substr(missing->path.rfind('/') + 1);
    // Tells a missing object from a missing property: similar names are only offered for the
    // object.
    bool there = missing->path.empty() || root.Find(missing->path);
    Warn("{}: a clip writes \"{}\" of \"{}\", which isn't there{}; that curve is left out", root.Describe(),
         missing->property, missing->path, there ? std::string() : DidYouMean(name, names));
}

void ClipBinding::Write(float seconds) {
    float value[4];
    for (Target& target : targets_)
        if (Object* object = target.object.Get()) {
            target.curve->Sample(seconds, value);
            target.write(*object, value);
        }
}
}  // namespace engine
