/*
 * Holds what is known at run time about the described classes and moves their field values between
 * C++, Lua and JSON. Description objects link themselves into a list before main; the first
 * look-up calls RunDescriptions, which makes their Types, then fills them, and last has Finish
 * work out ancestors and name tables. Field works on a value in place where Address gives one, and
 * otherwise goes through a temporary AnyValue with get and set.
 */
#include "engine/script/type.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <typeindex>
#include <unordered_map>

#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace engine {

namespace {
Description* firstDescription = nullptr;  // constant-initialised: descriptions link in before main, in any order
bool descriptionsRun = false;

std::string ScriptNameOf(const char* mangled) {
    int status = 0;
    char* plain = abi::__cxa_demangle(mangled, nullptr, nullptr, &status);
    std::string name = status == 0 ? plain : mangled;
    std::free(plain);
    // The unnamed namespace goes first, as its mark contains "::" too: "game::(anonymous
    // namespace)::Door" becomes "game::Door" and then "game.Door".
    return Replace(Replace(name, "(anonymous namespace)::", ""), "::", ".");
}
}  // namespace

// `types` owns the Types and the other members point to them. The pointers stay valid while the
// vector grows, because the Types are allocated one by one.
struct TypeRegistry {
    std::vector<std::unique_ptr<Type>> types;
    std::vector<const Type*> sorted;
    std::map<std::string, const Type*, std::less<>> byName, byLowerName;
    std::unordered_map<std::type_index, const Type*> byCpp;

    // Fills the list from the root down to the type itself: a type two steps below its root gets
    // three entries and depth 2. As the type is in its own list, a list that isn't empty is
    // finished.
    static void FindAncestors(Type& type) {
        if (!type.ancestors_.empty()) return;
        if (type.base) {
            FindAncestors(const_cast<Type&>(*type.base));
            type.ancestors_ = type.base->ancestors_;
        }
        type.depth_ = type.ancestors_.size();
        type.ancestors_.push_back(&type);
    }
    // Has to run after the descriptions, which may still set names and bases. emplace keeps the
    // first Type of a name; a second one still gets into `sorted`, next to the first, where
    // CheckTypes finds it.
    void Finish() {
        for (auto& type : types) FindAncestors(*type);
        sorted.clear(), byName.clear(), byLowerName.clear();
        for (auto& type : types) {
            byName.emplace(type->name, type.get());
            byLowerName.emplace(ToLower(type->name), type.get());
            sorted.push_back(type.get());
        }
        std::sort(sorted.begin(), sorted.end(), [](auto a, auto b) { return a->name < b->name; });
    }
};
static TypeRegistry& Registry() {
    static TypeRegistry* registry = new TypeRegistry;  // outlives statics that hold instances
    return *registry;
}

Description::Description(Type*& slot, const std::type_info& cpp, void (*make)(Type&), void (*run)(Type&))
    : slot(slot), cpp(cpp), make(make), run(run), next(firstDescription) {
    firstDescription = this;
}

Type& detail::SlotType(Type*& slot, const std::type_info& cpp) {
    if (!slot) {
        auto& registry = Registry();
        registry.types.push_back(std::make_unique<Type>());
        slot = registry.types.back().get();
        slot->name = ScriptNameOf(cpp.name());
        registry.byCpp[cpp] = slot;
    }
    return *slot;
}

void RunDescriptions() {
    if (descriptionsRun) return;
    // Set before the work, so that a look-up made by a description returns here instead of
    // starting over.
    descriptionsRun = true;
    std::vector<Description*> all;
    for (Description* d = firstDescription; d; d = d->next) all.push_back(d);
    // The linker's order must not show: members of a class come in the order of its files' descriptions otherwise.
    for (Description* d : all) d->make(detail::SlotType(d->slot, d->cpp));
    // The list begins with the description linked last; turned round, they run in the order they
    // were linked. By now their slots have Types, so one may refer to a class whose own
    // description runs later.
    std::reverse(all.begin(), all.end());
    for (Description* d : all) d->run(*d->slot);
    Registry().Finish();
}

void NotDescribed(const char* mangled) {
    EnsureFailed(__FILE__, __LINE__, "DESCRIBE", ScriptNameOf(mangled) + " has no description");
}

// The answer is kept in the instance. A call from a base's constructor would keep that base, since
// typeid names the class under construction.
const Type& TypeOf(const Instance& instance) {
    if (instance.type_) return *instance.type_;
    RunDescriptions();
    auto& registry = Registry();
    // A class not met before gets a null entry, which starts the search below. The result is
    // stored in it, so the next instance of that class is found at once. If types at depth 0, 1
    // and 2 hold the instance, the one at 2 wins.
    auto [entry, isNew] = registry.byCpp.try_emplace(typeid(instance), nullptr);
    if (!entry->second) {  // an undescribed class counts as the nearest described one above it
        const Type* nearest = nullptr;
        for (auto& type : registry.types)
            if (type->holds && type->holds(&instance) && (!nearest || type->Depth() > nearest->Depth()))
                nearest = type.get();
        ENSURE(nearest, "{} has no described base", typeid(instance).name());
        registry.byCpp[typeid(instance)] = nearest;
        return *(instance.type_ = nearest);
    }
    return *(instance.type_ = entry->second);
}

// Null when there is no such name. Without `exactly`, case is ignored, and of two names that
// differ in case alone the one whose Type was made first is found.
const Type* FindType(std::string_view name, bool exactly) {
    RunDescriptions();
    auto& map = exactly ? Registry().byName : Registry().byLowerName;
    auto found = exactly ? map.find(name) : map.find(ToLower(name));
    return found == map.end() ? nullptr : found->second;
}

const std::vector<const Type*>& AllTypes() {
    RunDescriptions();
    return Registry().sorted;
}

std::vector<std::string> CheckTypes() {
    std::vector<std::string> faults;
    const Type* before = nullptr;
    for (const Type* type : AllTypes()) {
        if (before && before->name == type->name) faults.push_back(type->name + ": two classes of this name");
        before = type;
        if (!type->isEnum && !type->isRecord && !type->holds)
            faults.push_back(type->name + ": a base without a description");
        std::map<std::string, int> members;
        for (auto& field : type->fields) ++members[field->name];
        for (auto& [name, count] : members)
            if (count > 1) faults.push_back(type->name + "." + name + " is described twice");
        std::map<std::string, std::string> signatures;
        for (auto& method : type->methods) {
            if (members.count(method->name))
                faults.push_back(type->name + "." + method->name + " is a field and a method");
            // Overloads may share a name, so name and signature are compared together.
            auto signature = method->name + method->signature();
            if (signatures.count(signature)) faults.push_back(type->name + "." + signature + " is described twice");
            signatures[signature] = "";
        }
    }
    return faults;
}

// At least the base's rank, and one more than the highest among the types in `after` and those
// derived from them: if these reach 2 the result is 3, and it ends at 7. Types derived from this
// one are left out, as their rank builds on this one. A negative rank_ means not worked out yet.
int Type::Rank() const {
    if (rank_ >= 0) return rank_;
    rank_ = 0;  // ends circles
    int rank = base ? base->Rank() : 0;
    for (const Type* earlier : after)
        for (const Type* type : AllTypes())
            if (type != this && type->IsA(*earlier) && !type->IsA(*this)) rank = std::max(rank, type->Rank() + 1);
    return rank_ = std::min(rank, 7);
}

// Searches from the type upwards, so a field hides one of the same name in a base.
const Field* Type::FindField(std::string_view wanted) const {
    for (const Type* type = this; type; type = type->base)
        for (auto& field : type->fields)
            if (field->name == wanted) return field.get();
    return nullptr;
}

// Fields of the bases come first. ancestors_ is empty until Finish has run, and so is the result.
std::vector<const Field*> Type::AllFields() const {
    std::vector<const Field*> all;
    for (const Type* type : ancestors_)
        for (auto& field : type->fields) all.push_back(field.get());
    return all;
}

std::vector<const Method*> Type::AllMethods() const {
    std::vector<const Method*> all;
    for (const Type* type : ancestors_)
        for (auto& method : type->methods) all.push_back(method.get());
    return all;
}

// Stops at the first class that has the name: its overloads hide those of its bases.
std::vector<const Method*> Type::FindMethods(std::string_view wanted) const {
    std::vector<const Method*> found;
    for (const Type* type = this; type && found.empty(); type = type->base)
        for (auto& method : type->methods)
            if (method->name == wanted) found.push_back(method.get());
    return found;
}

std::string Type::ValueName(int64_t value) const {
    for (auto& [valueName, number] : values)
        if (number == value) return valueName;
    return Print("{}", value);
}

Json References::Write(const Object& object) {
    return object.GetName();
}
void References::Complain(int line, const std::string& text) {
    if (line)
        Warn("line {}: {}", line, text);
    else
        Warn("{}", text);
}

AnyValue::AnyValue(const ValueKind& kind) : kind_(kind) {
    // A value that fits lies in the object itself; the destructor tells by the address whether
    // there is memory to free.
    at_ = kind.size <= sizeof small_ ? small_ : std::malloc(kind.size);
    kind.construct(at_);
}
AnyValue::~AnyValue() {
    kind_.destroy(at_);
    if (at_ != small_) std::free(at_);
}

void Field::Push(lua_State* L, const void* owner) const {
    if (void* at = Address(const_cast<void*>(owner))) return kind->push(L, at);
    AnyValue value(*kind);
    get(owner, value.Get());
    kind->push(L, value.Get());
}
void Field::Read(lua_State* L, int index, void* owner) const {
    if (readOnly) throw ScriptError(Print("{}.{} can only be read", this->owner->name, name));
    try {
        if (void* at = Address(owner)) return kind->read(L, index, at);
        AnyValue value(*kind);
        // Read into the temporary first, so an error in the conversion leaves before set is
        // called.
        kind->read(L, index, value.Get());
        set(owner, value.Get());
    } catch (const ScriptError& error) {
        // The trace goes along unchanged: PushError takes an empty one as a sign that the place is
        // still to be added.
        throw ScriptError(Print("{}.{}: {}", this->owner->name, name, error.what()), error.trace);
    }
}
Json Field::ToJson(const void* owner, References& references) const {
    if (void* at = Address(const_cast<void*>(owner))) return kind->toJson(at, references);
    AnyValue value(*kind);
    get(owner, value.Get());
    return kind->toJson(value.Get(), references);
}
void Field::FromJson(const Json& json, void* owner, References& references) const {
    if (void* at = Address(owner)) return kind->fromJson(json, at, references);
    // A field without a setter is passed over silently. Otherwise the temporary starts as the
    // present value, so what fromJson doesn't touch goes back as it was.
    if (!set) return;
    AnyValue value(*kind);
    get(owner, value.Get());
    kind->fromJson(json, value.Get(), references);
    set(owner, value.Get());
}
void Field::Copy(void* to, const void* from, const CopyMap& map) const {
    if (offset >= 0) return kind->copy(Address(to), Address(const_cast<void*>(from)), map);
    if (!set || address) return;
    // The first holds what the source gives, the second what copy makes of it with `map`; the
    // target gets the second.
    AnyValue value(*kind), moved(*kind);
    get(from, value.Get());
    kind->copy(moved.Get(), value.Get(), map);
    set(to, moved.Get());
}

Json FieldsToJson(const Type& type, const void* owner, References& references) {
    Json json = Json::Object();
    for (const Field* field : type.AllFields())
        if (field->saved) json.Set(field->name, field->ToJson(owner, references));
    return json;
}

void FieldsFromJson(const Type& type, const Json& json, void* owner, References& references) {
    if (!json.IsObject())
        return references.Complain(json.line, Print("{}: wants an object, not {}", type.name, json.KindName()));
    // Where a value hands `named` on to another FieldsFromJson, the prefixes add up from the
    // outside in, as in "Door.lock Lock.key " before the text.
    struct Named : References {  // puts class and member before what a value complains of
        References& outer;
        std::string prefix;
        explicit Named(References& outer) : outer(outer) { enumNames = outer.enumNames; }
        Object* Find(const Json& written, const Type& wanted) override { return outer.Find(written, wanted); }
        void Complain(int line, const std::string& text) override { outer.Complain(line, prefix + text); }
    } named(references);
    // Goes by the members of the JSON, not by the type's fields: a field that is absent there
    // keeps its value, and an unknown name costs a warning but not the rest.
    for (const auto& [key, value] : json.Members()) {
        const Field* field = type.FindField(key);
        if (!field || !field->saved) {
            std::vector<std::string> names;
            for (const Field* known : type.AllFields())
                if (known->saved) names.push_back(known->name);
            references.Complain(value.line,
                                Print("{} has no field \"{}\"{}; left out", type.name, key, DidYouMean(key, names)));
            continue;
        }
        named.prefix = Print("{}.{} ", type.name, key);
        field->FromJson(value, owner, named);
    }
}

// Both objects must be of `type` or derived from it. Bases are copied first, in the order that
// AllFields gives.
void CopyFields(const Type& type, void* to, const void* from, const CopyMap& map) {
    if (type.base) CopyFields(*type.base, to, from, map);
    for (const auto& field : type.fields)
        if (field->saved) field->Copy(to, from, map);
}
}  // namespace engine
