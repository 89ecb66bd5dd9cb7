#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/object.h"

struct lua_State;

/// What the program knows about its own classes at run time. One description (engine/script/describe.h) serves the
/// scripts' bindings, scene and template files, copies of live objects, JSON and XML records, calls by name, clips that
/// write fields, and the debug panels.
/// Lifetime: made at first use, for the whole program. Threads: first use and `TypeOf` on the main one; then any.
/// Example: const Type* type = FindType("engine.Camera");  if (type && type->IsA(TypeFor<Component>())) ...
namespace engine {

class Json;
class Type;

/// Turns references between objects into text and back. Files override it; without one, references are left out.
class References {
public:
    virtual ~References() = default;
    /// None when there is no such thing; the reader complains.
    virtual Object* Find(const Json& written, const Type& wanted) { return nullptr; }
    virtual Json Write(const Object& object);
    /// One line about what a reader could not use; `line` is that of the source, 0 when unknown.
    virtual void Complain(int line, const std::string& text);
    /// Enumerations as names (files that people read) or as numbers (records).
    bool enumNames = true;
};

/// For copies: what stands for an object of the original inside the copy.
class CopyMap {
public:
    virtual ~CopyMap() = default;
    virtual Object* Moved(Object* original) const { return original; }
};

/// What can be done with a value of one C++ type. Made by `KindOf<T>()` in convert.h.
struct ValueKind {
    const char* (*name)();  // for messages and the manual: "number", "text", "engine.Camera"
    size_t size;
    int floats;  // number of floats it consists of (clips write them one by one), or 0
    void (*construct)(void*);
    void (*destroy)(void*);
    void (*copy)(void* to, const void* from, const CopyMap&);
    void (*clear)(void*);  // back to an empty value; functions that were given are let go
    void (*push)(lua_State*, const void*);
    void (*read)(lua_State*, int index, void* to);  // throws ScriptError
    Json (*toJson)(const void*, References&);
    void (*fromJson)(const Json&, void* to, References&);  // what doesn't fit is complained of and left as it was
};

/// Room for one value of any kind, empty at first: for who carries one from place to place.
class AnyValue {
public:
    explicit AnyValue(const ValueKind& kind);
    ~AnyValue();
    AnyValue(const AnyValue&) = delete;
    void* Get() { return at_; }

private:
    const ValueKind& kind_;
    alignas(16) char small_[96];
    void* at_;
};

struct Field {
    std::string name;
    const ValueKind* kind = nullptr;
    ptrdiff_t offset = -1;                                 // from the owner; -1 for properties
    void* address = nullptr;                               // of a static field
    void (*get)(const void* owner, void* to) = nullptr;    // properties; `to` is a constructed value
    void (*set)(void* owner, const void* from) = nullptr;  // none: read only
    bool saved = false;  // written to files and copied; otherwise it only lives at run time
    bool scripts = true;
    bool isStatic = false;
    bool readOnly = false;
    const Type* owner = nullptr;

    /// `owner` is the Instance, or the record itself. Null for properties.
    void* Address(void* owner) const {
        return address ? address : offset >= 0 ? static_cast<char*>(owner) + offset : nullptr;
    }
    void Push(lua_State* L, const void* owner) const;
    void Read(lua_State* L, int index, void* owner) const;
    Json ToJson(const void* owner, References&) const;
    void FromJson(const Json&, void* owner, References&) const;
    void Copy(void* to, const void* from, const CopyMap&) const;
    /// Empties it: callbacks and events let go of their functions. Nothing happens to properties.
    void Clear(void* owner) const {
        if (void* value = Address(owner)) kind->clear(value);
    }
};

struct Method {
    std::string name;
    int (*call)(lua_State*) = nullptr;
    bool (*matches)(lua_State*, int first, int count) = nullptr;  // chooses among overloads
    std::string (*signature)() = nullptr;                         // "(text, number) -> boolean"
    int parameters = 0, required = 0;                             // without self; parameters -1: any number
    bool isStatic = false;
    const Type* owner = nullptr;
};

class Type {
public:
    std::string name;  // full dotted name: "ZQ.AppFacade", "engine.Camera", "UIButton"
    const Type* base = nullptr;
    std::vector<std::unique_ptr<Field>> fields;    // its own; inherited ones are found by `FindField`
    std::vector<std::unique_ptr<Method>> methods;  // several of one name are overloads
    std::vector<std::unique_ptr<Method>> constructors;
    std::vector<std::pair<std::string, int64_t>> values;  // of an enumeration
    Instance* (*make)() = nullptr;                        // none: can't be made by name
    bool (*holds)(const Instance*) = nullptr;             // whether an instance is one of these
    bool isEnum = false, isRecord = false;
    const ValueKind* record = nullptr;  // of a record with fields: how a whole one is handled
    std::string summary;                // a sentence for the manual
    std::vector<const Type*> after;     // classes whose frame calls come before its own

    bool IsA(const Type& other) const { return other.depth_ < ancestors_.size() && ancestors_[other.depth_] == &other; }
    size_t Depth() const { return depth_; }
    /// 0 unless its description says `After`: then one more than the highest of those it comes after, 7 at most.
    int Rank() const;
    const Field* FindField(std::string_view name) const;                  // own first, then inherited
    std::vector<const Field*> AllFields() const;                          // base first
    std::vector<const Method*> AllMethods() const;                        // base first
    std::vector<const Method*> FindMethods(std::string_view name) const;  // overloads of the nearest class that has it
    std::string ValueName(int64_t value) const;  // of an enumeration; its number when none has it

private:
    friend struct TypeRegistry;
    std::vector<const Type*> ancestors_;  // from the root to itself
    size_t depth_ = 0;
    mutable int rank_ = -1;  // found at first use
};

const Type& TypeOf(const Instance& instance);
/// By full name; without regard to case when `exactly` is false. None without a description.
const Type* FindType(std::string_view name, bool exactly = true);
/// In order of name.
const std::vector<const Type*>& AllTypes();
/// Faults of the descriptions: members described twice, bases without description. A test keeps it empty.
std::vector<std::string> CheckTypes();

template <class T>
struct TypeSlot {
    static inline Type* type = nullptr;  // filled when the descriptions run
};
void RunDescriptions();
[[noreturn]] void NotDescribed(const char* mangled);

template <class T>
const Type& TypeFor() {
    if (!TypeSlot<T>::type) [[unlikely]] {
        RunDescriptions();
        if (!TypeSlot<T>::type) NotDescribed(typeid(T).name());
    }
    return *TypeSlot<T>::type;
}

/// All saved fields of an instance or a record as an object, and back. Unknown members are complained of with the
/// nearest name.
Json FieldsToJson(const Type& type, const void* owner, References& references);
void FieldsFromJson(const Type& type, const Json& json, void* owner, References& references);
/// Copies the saved fields.
void CopyFields(const Type& type, void* to, const void* from, const CopyMap& map);
}  // namespace engine
