/*
 * Lets Lua scripts use the described C++ types, through one table per class and one userdata box
 * per instance. BindClass fills the class tables under their dotted global names; PushInstance
 * wraps an instance, reuses its box while one is on record, and builds the metatable of its type
 * on first use. Calls arrive in closures whose first upvalue is a Bound, and go to the method
 * directly or through the choice of an overload. Boxes, the interpreter's list of held objects and
 * the table of objects by address have to agree, since Collect undoes what PushInstance entered.
 * Errors are thrown as ScriptError, inside Guarded where Lua calls in directly.
 */
#include "engine/script/detail/binding.h"

#include <map>

#include "engine/base/log.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/script/only_instance.h"

namespace engine {

namespace {
const char classKey = 0;  // its address marks the tables of classes

/// What scripts hold of an instance.
struct Box {
    static constexpr uint32_t magicNumber = 0x0b0ec7ed;
    uint32_t magic;
    uint32_t slot, generation;  // 0 for counted instances, which the box keeps alive
    // Lets Collect free the entry without a search. 0 is a real place, so it can't stand for
    // "none".
    int held;                   // place in the list of held objects
    // Null until PushInstance has finished the box, and again after Collect; Collect then has
    // nothing to give back.
    Instance* instance;
    const Type* type;
};

// Gives null for whatever is not a box. lua_touserdata also accepts light userdata, which has no
// block behind it that could be checked, so the type is tested as well. The size is compared
// before the magic number is read, so that a smaller block of another kind isn't read past its
// end.
Box* BoxAt(lua_State* L, int index) {
    Box* box = static_cast<Box*>(lua_touserdata(L, index));
    if (!box || lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) != sizeof(Box)) return nullptr;
    return box->magic == Box::magicNumber ? box : nullptr;
}
// Slot 0 marks a counted instance, which can't end while the box holds its reference. For others
// the instance pointer may dangle, so ask this before using it.
bool BoxLives(const Box& box) {
    return !box.slot || IsLive(box.slot, box.generation);
}

// lua_isstring is true for numbers too, and lua_tostring then turns the stack value itself into a
// string: key 1 becomes "1" in place. Don't use it on a key that lua_next still needs.
std::string KeyText(lua_State* L, int index) {
    return lua_isstring(L, index) ? lua_tostring(L, index) : luaL_typename(L, index);
}

std::string NotThere(const Type& type, std::string_view key) {
    std::vector<std::string> names;
    for (const Field* field : type.AllFields()) names.push_back(field->name);
    for (const Method* method : type.AllMethods()) names.push_back(method->name);
    // The hint about the transform comes before the similar names, and only for types that have
    // such a field themselves. Without a described engine.Transform it is skipped.
    const Type* place = type.FindField("transform") ? FindType("engine.Transform") : nullptr;
    if (place && (place->FindField(key) || !place->FindMethods(key).empty()))
        return Print("{} has no member \"{}\"; its transform has", type.name, key);
    return Print("{} has no member \"{}\"{}", type.name, key, DidYouMean(key, names));
}

// Looks at the first letter only, so the name must not be empty: "engine.Event" gets "an", "table"
// gets "a".
const char* Article(std::string_view name) {
    return std::string_view("aeio").find(name[0]) != name.npos ? "an" : "a";
}

/// What lies there, in words that a script's author knows.
std::string KindAt(lua_State* L, int index) {
    if (Box* box = BoxAt(L, index)) return Print("{} {}", Article(box->type->name), box->type->name);
    if (const Type* type = ReadType(L, index)) return Print("the class {}", type->name);
    return luaL_typename(L, index);
}
}  // namespace

// Does not return. An ended object is reported as ended even if its type is wrong as well, because
// that tells the script's author more than the kind would.
void WrongKind(lua_State* L, int index, const char* wanted) {
    if (Box* box = BoxAt(L, index); box && !BoxLives(*box))
        throw ScriptError(Print("wants {} {}; the {} {}", Article(wanted), wanted, box->type->name,
                                DescribeEnded(box->slot, box->generation)));
    throw ScriptError(Print("wants {} {}, not {}", Article(wanted), wanted, KindAt(L, index)));
}

// --- calls from scripts ---------------------------------------------------------------------------------------------

namespace detail {
// Valid only while a closure made by PushFunction runs. The Bound is not freed, so the pointer
// outlasts the interpreter.
static const Bound& BoundOf(lua_State* L) {
    return *static_cast<const Bound*>(lua_touserdata(L, lua_upvalueindex(1)));
}

/// For "Class:Function(x)" where "Class.Function(x)" is meant.
static const char* ColonHint(lua_State* L) {
    const Method& method = *BoundOf(L).overloads[0];
    // A constructor bears the name of its class and rightly gets the class table as first
    // argument, so it is left out here.
    const Type* given = method.isStatic && method.name != method.owner->name ? ReadType(L, 1) : nullptr;
    return given && given->IsA(*method.owner) ? "; functions of a class are called with \".\", not \":\"" : "";
}
static ScriptError UnfitArguments(lua_State* L) {
    const Bound& bound = BoundOf(L);
    std::string text = "invalid arguments to method: " + bound.name;
    for (const Method* method : bound.overloads)
        if (method->signature) text += Print("\n\tit takes {}", method->signature());
    return ScriptError(text + ColonHint(L));
}

void WrongCount(lua_State* L) {
    throw UnfitArguments(L);
}
void WrongArgument(lua_State* L, int number, const std::exception& error) {
    // The cast gives null for other exceptions. A ScriptError passes its trace on, so that the
    // traceback of a deeper script error isn't lost in the new message.
    auto* script = dynamic_cast<const ScriptError*>(&error);
    throw ScriptError(Print("argument {} of {} {}{}", number, BoundOf(L).name, error.what(), ColonHint(L)),
                      script ? script->trace : "");
}

// The first overload that matches is called, so their order counts. Those that fit by number alone
// are counted on the way, for a better message if none matches.
static int CallOverload(lua_State* L) {
    const Bound& bound = BoundOf(L);
    int top = lua_gettop(L);
    const Method* only = nullptr;
    int fitting = 0;
    for (const Method* method : bound.overloads) {
        // Methods have the object at index 1 and constructors the class table, so their arguments
        // begin at 2; those of static functions begin at 1. With three values on the stack a
        // method is given two arguments.
        int first = method->isStatic && method->name != method->owner->name ? 1 : 2;
        int given = top - first + 1;
        if (!method->matches || method->matches(L, first, given)) return method->call(L);
        // A negative number of parameters means no upper limit.
        if (given >= method->required && (method->parameters < 0 || given <= method->parameters))
            only = method, ++fitting;
    }
    if (fitting == 1) return only->call(L);  // its own message says which argument is wrong
    return Guarded(L, [&]() -> int { throw UnfitArguments(L); });
}

/// For a function that stands in a class: "object:Static(x)" and "Class:Static(x)" are "Class.Static(x)", and
/// "Manager.Operation(x)" and "Manager:Operation(x)" are meant for the manager that is there.
static int CallFromClass(lua_State* L) {
    const Bound& bound = BoundOf(L);
    const Method& method = *bound.overloads[0];
    // Whether some overload takes the arguments from this index on; one without a test takes
    // anything.
    auto fits = [&](int first) {
        int given = lua_gettop(L) - first + 1;
        return std::ranges::any_of(bound.overloads,
                                   [&](auto* each) { return !each->matches || each->matches(L, first, given); });
    };
    Box* box = BoxAt(L, 1);
    const Type* given = box ? box->type : ReadType(L, 1);
    // True for an object of the class and for the class table itself, derived classes included.
    // The box tells the two apart below.
    const bool mine = given && given->IsA(*method.owner);
    if (method.isStatic) {
        // The first value is dropped only if the call fails with it and works without it, so a
        // static function that wants such an object keeps it. For "Class:Static(5)" the stack is
        // Class, 5: a function of one number doesn't fit from 1 but fits from 2.
        if (mine && !fits(1) && fits(2)) lua_remove(L, 1);
    } else if (!(mine && box) && findOnlyInstance) {
        // The class through which the function was looked up, which may be derived from the
        // method's owner.
        auto& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(2)));
        if (Instance* only = findOnlyInstance(type)) {
            PushInstance(L, only);
            // "Manager:Operation(5)" brings the class table, which the instance replaces;
            // "Manager.Operation(5)" brings only 5, and the instance goes in front. Both end as
            // instance, 5.
            if (mine)
                lua_replace(L, 1);
            else
                lua_insert(L, 1);
        }
    }
    // These are plain C++ calls, not calls through Lua, so the upvalues of the running closure
    // stay in reach of BoundOf.
    return bound.overloads.size() == 1 ? method.call(L) : CallOverload(L);
}
}  // namespace detail

// --- instances ------------------------------------------------------------------------------------------------------

/// A class's methods, inherited ones included; several of one name are overloads.
static std::map<std::string, std::vector<const Method*>> MethodsByName(const Type& type) {
    std::map<std::string, std::vector<const Method*>> byName;
    for (const Method* method : type.AllMethods()) {
        auto& overloads = byName[method->name];
        // This relies on AllMethods listing base classes first. If a base has two overloads of
        // Play and the derived class has one, only the derived one remains.
        if (!overloads.empty() && overloads[0]->owner != method->owner) overloads.clear();  // the nearer class hides
        overloads.push_back(method);
    }
    return byName;
}

/// What the tables of the described classes are made of.
struct Binder {
    /// Functions of one name and class; made once, for all interpreters.
    static const detail::Bound* BoundFor(const Type& type, const std::string& name,
                                         std::vector<const Method*> overloads) {
        // Closures keep bare pointers to the entries. A map doesn't move its entries when it
        // grows, and this one isn't destroyed, so the pointers stay good.
        static auto* all = new std::map<std::pair<const Type*, std::string>, detail::Bound>;
        auto& bound = (*all)[{&type, name}];
        // Only the first request fills an entry; a later list for the same type and name is
        // ignored.
        if (bound.overloads.empty()) {
            // An inherited function is named after the class that declares it, a constructor by
            // the class name alone.
            bound.name = name == type.name ? name : overloads[0]->owner->name + "." + name;
            bound.overloads = std::move(overloads);
        }
        return &bound;
    }
    static void PushFunction(lua_State* L, const Type& type, const std::string& name,
                             std::vector<const Method*> overloads, bool inClass = false) {
        auto* bound = BoundFor(type, name, std::move(overloads));
        const Method& first = *bound->overloads[0];
        lua_pushlightuserdata(L, const_cast<detail::Bound*>(bound));
        // CallFromClass needs a test of arguments to tell where they begin, so a function without
        // one is bound directly. Each form keeps the Bound in upvalue 1, where BoundOf and
        // ReadSelf look for it.
        if ((inClass || first.isStatic) && first.matches && name != type.name) {
            lua_pushlightuserdata(L, const_cast<Type*>(&type));
            lua_pushcclosure(L, &detail::CallFromClass, 2);
        } else {
            lua_pushcclosure(L, bound->overloads.size() == 1 ? first.call : &detail::CallOverload, 1);
        }
    }

    static int GetMember(lua_State* L) {  // object, field, key
        return detail::Guarded(L, [L] {
            auto* field = static_cast<const Field*>(lua_touserdata(L, 2));
            Box* box = BoxAt(L, 1);
            if (!field) {
                if (!box) throw ScriptError(Print("wants an object, not {}", luaL_typename(L, 1)));
                throw ScriptError(NotThere(*box->type, KeyText(L, 3)));
            }
            // Static fields can be read through an object too, and then need no live one. For the
            // others ReadSelf throws if the object has ended.
            field->Push(L, field->isStatic ? nullptr : ReadSelf(L, *field->owner));
            // A function that C++ gave may use this object, so it has to fail once the object is
            // gone.
            if (lua_isfunction(L, -1)) detail::TieToOwner(L, 1);
            if (lua_istable(L, -1))
                if (Interpreter* interpreter = Interpreter::Of(L)) interpreter->readLists_.Note(L, *field, 1);
            return 1;
        });
    }
    static int SetMember(lua_State* L) {  // object, key, value; upvalue: fields
        return detail::Guarded(L, [L] {
            // A copy is looked up, because the key itself is still needed at index 2 for the
            // messages.
            lua_pushvalue(L, 2);
            lua_rawget(L, lua_upvalueindex(1));
            auto* field = static_cast<const Field*>(lua_touserdata(L, -1));
            if (!field) {
                Box* box = BoxAt(L, 1);
                std::string key = KeyText(L, 2);
                if (box && !box->type->FindMethods(key).empty())
                    throw ScriptError(Print("{}.{} is a function and can't be replaced", box->type->name, key));
                throw ScriptError(box ? NotThere(*box->type, key) : "wants an object");
            }
            field->Read(L, 3, field->isStatic ? nullptr : ReadSelf(L, *field->owner));
            return 0;
        });
    }
    static std::string OfObjects(const Field& field) {
        return Print("{}.{} belongs to the objects, not to the class", field.owner->name, field.name);
    }
    // Lua asks here only for keys that the class table lacks. Functions and enum values lie in the
    // table itself, so what remains is a static field or a mistake.
    static int GetStatic(lua_State* L) {  // class, key; upvalue: the type
        return detail::Guarded(L, [L] {
            auto& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
            std::string key = KeyText(L, 2);
            const Field* field = type.FindField(key);
            if (!field)
                throw ScriptError(type.isEnum ? Print("{} has no value \"{}\"", type.name, key) : NotThere(type, key));
            if (!field->isStatic) throw ScriptError(OfObjects(*field));
            field->Push(L, nullptr);
            if (lua_istable(L, -1))
                if (Interpreter* interpreter = Interpreter::Of(L)) interpreter->readLists_.Note(L, *field, 1);
            return 1;
        });
    }
    // The value goes to the C++ field and not into the table, so later reads and writes of the
    // field still arrive here.
    static int SetStatic(lua_State* L) {
        return detail::Guarded(L, [L] {
            auto& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
            std::string key = KeyText(L, 2);
            const Field* field = type.FindField(key);
            if (!field) throw ScriptError(NotThere(type, key));
            if (!field->isStatic) throw ScriptError(OfObjects(*field));
            field->Read(L, 3, nullptr);
            return 0;
        });
    }
    static int Construct(lua_State* L) {
        return detail::Guarded(L, [L]() -> int {
            auto& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
            // One value on the stack is the class table that __call passes, so this means a call
            // without arguments.
            if (type.make && type.IsA(TypeFor<Counted>()) && lua_gettop(L) == 1) {
                // Keeps the new instance alive until its box has taken its own hold; afterwards
                // the box's is the one that remains.
                Ptr<Counted> made(static_cast<Counted*>(type.make()));
                PushInstance(L, made.Get());
                return 1;
            }
            throw ScriptError(Print("{} can't be made by calling it{}", type.name,
                                    type.IsA(TypeFor<Object>())
                                        ? ": engine objects are made by their owners (AddComponent, Instantiate)"
                                    : type.record ? ": write a plain table"
                                                  : ""));
        });
    }
    static int Collect(lua_State* L) {
        Box* box = BoxAt(L, 1);
        if (!box || !box->instance) return 0;
        if (Interpreter* interpreter = Interpreter::Of(L)) {  // none while it closes
            auto& held = interpreter->held_[size_t(box->held)];
            // An entry may have lost its instance while slot and generation still match: the
            // object ended before its box was collected.
            bool swept = box->slot && !held.instance;
            // The entry must still be this box's own. Freeing a place that belongs to another box
            // would let two boxes share it.
            if ((held.instance == box->instance || swept) && held.slot == box->slot &&
                held.generation == box->generation) {
                held = {};
                interpreter->freeHeld_.push_back(box->held);
            }
        }
        Instance* instance = box->instance;
        // Cleared before Release, which may destroy the instance, so that a second Collect of this
        // box does nothing.
        box->instance = nullptr;
        if (!box->slot) static_cast<Counted*>(instance)->Release();
        return 0;
    }
    static int RefuseCall(lua_State* L) {
        return detail::Guarded(L, [L]() -> int {
            throw ScriptError(Print("{} is no function{}", KindAt(L, 1),
                                    HoldsInstance(L, 1, TypeFor<EventList>()) ? ": use its Add" : ""));
        });
    }
    static int ToText(lua_State* L) {
        return detail::Guarded(L, [L] {
            Box* box = BoxAt(L, 1);
            if (!box) throw ScriptError("wants an object");
            // Tested first, because the instance of an ended object must not be touched for its
            // description.
            if (!BoxLives(*box))
                Push(L, Print("{}: {}", box->type->name, DescribeEnded(box->slot, box->generation)));
            else if (box->slot)
                Push(L, Print("{}: {}", box->type->name, static_cast<Object*>(box->instance)->Describe()));
            else
                Push(L, Print("{}: {}", box->type->name, static_cast<const void*>(box->instance)));
            return 1;
        });
    }

    /// The metatable of a class's objects.
    static void PushMetatable(Interpreter& interpreter, lua_State* L, const Type& type) {
        // Built once for each type and interpreter, then fetched by its registry reference. Either
        // way one value is left on the stack.
        auto found = interpreter.classes_.find(&type);
        if (found != interpreter.classes_.end()) return lua_rawgeti(L, LUA_REGISTRYINDEX, found->second);
        lua_newtable(L);
        lua_newtable(L);  // methods
        lua_newtable(L);  // fields
        for (auto& [name, overloads] : MethodsByName(type)) {
            PushFunction(L, type, name, overloads);
            lua_setfield(L, -3, name.c_str());
        }
        for (const Field* field : type.AllFields()) {
            // A field left out here counts as unknown when a script reads or writes it through an
            // object.
            if (!field->scripts) continue;
            lua_pushlightuserdata(L, const_cast<Field*>(field));
            lua_setfield(L, -2, field->name.c_str());
        }
        lua_pushvalue(L, -1);
        lua_pushcclosure(L, &SetMember, 1);
        lua_setfield(L, -4, "__newindex");
        // The function in this slot takes the methods, the fields and GetMember, and returns what
        // becomes __index. The insert puts it below the two tables, in the order that lua_call
        // wants.
        lua_rawgeti(L, LUA_REGISTRYINDEX, detail::indexMakerSlot);
        lua_insert(L, -3);
        lua_pushcfunction(L, &GetMember);
        lua_call(L, 3, 1);
        lua_setfield(L, -2, "__index");
        lua_pushcfunction(L, &Collect);
        lua_setfield(L, -2, "__gc");
        lua_pushcfunction(L, &ToText);
        lua_setfield(L, -2, "__tostring");
        lua_pushcfunction(L, &RefuseCall);
        lua_setfield(L, -2, "__call");
        lua_pushstring(L, type.name.c_str());
        lua_setfield(L, -2, "__metatable");  // scripts see the class's name, not the table
        lua_pushvalue(L, -1);
        interpreter.classes_[&type] = luaL_ref(L, LUA_REGISTRYINDEX);
    }
};

int detail::UnknownName(lua_State* L) {
    return Guarded(L, [L]() -> int {
        std::vector<std::string> names;
        for (lua_pushnil(L); lua_next(L, 1); lua_pop(L, 1))
            if (lua_type(L, -2) == LUA_TSTRING) names.push_back(lua_tostring(L, -2));
        std::string key = KeyText(L, 2);
        throw ScriptError(
            Print("{} has no \"{}\"{}", lua_tostring(L, lua_upvalueindex(1)), key, DidYouMean(key, names)));
    });
}
// Leaves the table at the end of the path on the stack and makes those that are missing. For
// "engine.Transform" the space is first "engine", then "engine.Transform".
void detail::PushPath(lua_State* L, std::string_view path) {
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    std::string space;
    for (const std::string& part : Split(path, '.')) {
        space += (space.empty() ? "" : ".") + part;
        lua_pushlstring(L, part.data(), part.size());
        // Raw access, here and when storing, because a parent may have metamethods that throw for
        // unknown names.
        lua_rawget(L, -2);
        // A value that isn't a table is replaced.
        if (!lua_istable(L, -1)) {
            lua_pop(L, 1);
            lua_newtable(L);
            lua_createtable(L, 0, 1);  // a class gets its own in place of this one
            lua_pushlstring(L, space.data(), space.size());
            lua_pushcclosure(L, &UnknownName, 1);
            lua_setfield(L, -2, "__index");
            lua_setmetatable(L, -2);
            lua_pushlstring(L, part.data(), part.size());
            lua_pushvalue(L, -2);
            lua_rawset(L, -4);
        }
        lua_remove(L, -2);
    }
}

/// Records travel as plain tables, and scripts may have some of their own under such a name: "SceneData = SceneData or {}"
/// has to give one that takes any field.
static bool MayBeOfScripts(const Type& type) {
    return type.isRecord && type.name.find('.') == type.name.npos &&
           std::ranges::none_of(type.methods, [](auto& method) { return method->isStatic; }) &&
           std::ranges::none_of(type.fields, [](auto& field) { return field->isStatic; });
}

void detail::BindClass(lua_State* L, const Type& type) {
    PushPath(L, type.name);
    const bool open = MayBeOfScripts(type);
    if (open) lua_createtable(L, 0, 1);  // its metatable is marked, so that the table itself is empty
    lua_pushlightuserdata(L, const_cast<char*>(&classKey));
    lua_pushlightuserdata(L, const_cast<Type*>(&type));
    // The mark goes into the new metatable for an open record, otherwise into the class table
    // itself; both lie at -3.
    lua_rawset(L, -3);
    if (open) {
        // Takes the place of the metatable from PushPath, whose __index would throw for a field
        // not yet set.
        lua_setmetatable(L, -2);
        return lua_pop(L, 1);
    }
    for (auto& [name, value] : type.values) {
        lua_pushnumber(L, lua_Number(value));
        lua_setfield(L, -2, name.c_str());
    }
    for (auto& [name, overloads] : MethodsByName(type)) {  // methods, too: Class.Method(object)
        Binder::PushFunction(L, type, name, overloads, true);
        lua_setfield(L, -2, name.c_str());
    }
    lua_newtable(L);
    for (auto [name, function] : {std::pair<const char*, lua_CFunction>{"__index", &Binder::GetStatic},
                                  {"__newindex", &Binder::SetStatic},
                                  {"__call", &Binder::Construct}}) {
        // Described constructors are bound under the class's name, by which the calling code knows
        // that arguments begin at index 2. Construct serves the types that have none.
        if (function == &Binder::Construct && !type.constructors.empty()) {
            std::vector<const Method*> constructors;
            for (auto& method : type.constructors) constructors.push_back(method.get());
            Binder::PushFunction(L, type, type.name, constructors);
        } else {
            lua_pushlightuserdata(L, const_cast<Type*>(&type));
            lua_pushcclosure(L, function, 1);
        }
        lua_setfield(L, -2, name);
    }
    lua_pushstring(L, type.name.c_str());
    lua_pushcclosure(
        L,
        [](lua_State* L) {
            lua_pushvalue(L, lua_upvalueindex(1));
            return 1;
        },
        1);
    lua_setfield(L, -2, "__tostring");
    lua_setmetatable(L, -2);
    lua_pop(L, 1);
}

// Pushes exactly one value: the box, or nil for null, for an object no longer alive and where
// there is no interpreter. The same instance gives the same box while the table of objects still
// has it, so scripts can compare boxes.
void PushInstance(lua_State* L, const Instance* constant) {
    auto* instance = const_cast<Instance*>(constant);
    if (!instance) return lua_pushnil(L);
    const Type& type = TypeOf(*instance);
    Object* object = type.IsA(TypeFor<Object>()) ? static_cast<Object*>(instance) : nullptr;
    Interpreter* interpreter = Interpreter::Of(L);
    if (!interpreter || (object && !object->Alive())) return lua_pushnil(L);
    lua_rawgeti(L, LUA_REGISTRYINDEX, detail::objectsSlot);
    lua_pushlightuserdata(L, instance);
    lua_rawget(L, -2);
    // An address may be used again after an object died: slot and generation tell. Counted instances have none.
    if (Box* box = BoxAt(L, -1); box && box->instance == instance && box->slot == (object ? object->Slot() : 0) &&
                                 box->generation == (object ? object->Generation() : 0))
        return lua_remove(L, -2);
    lua_pop(L, 1);
    Box* box = static_cast<Box*>(lua_newuserdata(L, sizeof(Box)));
    *box = {Box::magicNumber, object ? object->Slot() : 0, object ? object->Generation() : 0, 0, nullptr, &type};
    Binder::PushMetatable(*interpreter, L, type);
    lua_setmetatable(L, -2);
    if (object)
        NameWhenEnded(*object);
    else
        static_cast<Counted*>(instance)->Hold();
    box->instance = instance;
    auto& held = interpreter->held_;
    if (interpreter->freeHeld_.empty()) {
        box->held = int(held.size());
        held.emplace_back();
    } else {
        box->held = interpreter->freeHeld_.back();
        interpreter->freeHeld_.pop_back();
    }
    // Collect compares these values with the box, so both must be set alike.
    held[size_t(box->held)] = {instance, box->slot, box->generation, &type};
    lua_pushlightuserdata(L, instance);
    lua_pushvalue(L, -2);
    lua_rawset(L, -4);
    lua_remove(L, -2);
}

// Nil, a missing argument and an ended object of the right type all give null, so callers must
// expect it. Any other value throws.
Instance* ReadInstance(lua_State* L, int index, const Type& wanted) {
    if (lua_isnoneornil(L, index)) return nullptr;
    Box* box = BoxAt(L, index);
    if (!box || !box->type->IsA(wanted)) WrongKind(L, index, wanted.name.c_str());
    return BoxLives(*box) ? box->instance : nullptr;
}

Instance* ReadSelf(lua_State* L, const Type& wanted) {
    Box* box = BoxAt(L, 1);
    if (!box || !box->type->IsA(wanted)) {
        // GetMember has no upvalue and that of SetMember is a table, so lua_touserdata gives null
        // for both.
        auto* method = static_cast<const detail::Bound*>(lua_touserdata(L, lua_upvalueindex(1)));  // none for fields
        throw ScriptError(Print("{}wants {} {} before the \":\", not {}{}", method ? method->name + " " : "",
                                Article(wanted.name), wanted.name, KindAt(L, 1),
                                method ? ": is it called with a \".\"?" : ""));
    }
    // Unlike ReadInstance, this throws for an ended object, so a caller gets no null for one.
    if (!BoxLives(*box))
        throw ScriptError(Print("the {} {}", box->type->name, DescribeEnded(box->slot, box->generation)));
    return box->instance;
}

void detail::TieToOwner(lua_State* L, int owner) {
    if (!lua_getupvalue(L, -1, 2)) return;
    // Only functions from Given carry this mark. One that is already tied keeps its first owner.
    const bool untied = lua_touserdata(L, -1) == &noOwner;
    lua_pop(L, 1);
    if (!untied) return;
    lua_pushvalue(L, owner);
    lua_setupvalue(L, -2, 2);
}
bool detail::GoesToOwner(lua_State* L, int index) {
    if (!lua_getupvalue(L, index, 2)) return true;
    // Index 1 is the object whose method or field is being called. A function tied to another
    // object doesn't go back as the bare C++ one, which would lose the check of its owner.
    const bool same = lua_touserdata(L, -1) == &noOwner || lua_rawequal(L, -1, 1);
    lua_pop(L, 1);
    return same;
}
void detail::CheckOwner(lua_State* L) {
    // An untied function has the mark here instead of a box, and there is nothing to check.
    Box* box = BoxAt(L, lua_upvalueindex(2));
    if (box && !BoxLives(*box))
        throw ScriptError(Print("the {} {}", box->type->name, DescribeEnded(box->slot, box->generation)));
}

// Tests the type only: nil and ended objects pass, a missing argument does not.
bool HoldsInstance(lua_State* L, int index, const Type& wanted) {
    if (lua_isnil(L, index)) return true;
    Box* box = BoxAt(L, index);
    return box && box->type->IsA(wanted);
}

// The table is found by name, so the type has to be bound before; otherwise PushPath makes a plain
// table without a mark.
void PushType(lua_State* L, const Type* type) {
    if (!type) return lua_pushnil(L);
    detail::PushPath(L, type->name);
}
const Type* ReadType(lua_State* L, int index) {
    if (!lua_istable(L, index)) return nullptr;
    // The pushes below would shift a relative index.
    index = Absolute(L, index);
    auto mark = [L](int table) {
        lua_pushlightuserdata(L, const_cast<char*>(&classKey));
        lua_rawget(L, table);
        auto* type = static_cast<const Type*>(lua_touserdata(L, -1));
        lua_pop(L, 1);
        return type;
    };
    // A mark in the table itself settles it. Without one and without a metatable, type is null
    // here and nothing has been pushed.
    if (const Type* type = mark(index); type || !lua_getmetatable(L, index)) return type;
    const Type* type = mark(lua_gettop(L));
    lua_pop(L, 1);
    if (!type) return nullptr;
    // An open record stands for its class only while it is empty. After "SceneData.level = 1" the
    // same table is read as ordinary data.
    lua_pushnil(L);
    if (!lua_next(L, index)) return type;
    lua_pop(L, 2);  // a script keeps something there: the table is its own
    return nullptr;
}

int detail::IsGone(lua_State* L) {
    Box* box = BoxAt(L, 1);
    // True for nil and for an ended object, false for counted instances and for values of other
    // kinds.
    lua_pushboolean(L, lua_isnil(L, 1) || (box && !BoxLives(*box)));
    return 1;
}
}  // namespace engine
