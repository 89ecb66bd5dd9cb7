#include "engine/script/interpreter.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"
#include "engine/script/load_chunk.h"

namespace engine {

namespace {
// The first references of each state's registry, taken in this order when it opens.
enum RegistrySlot { interpreterSlot = 1, objectsSlot = 2, tracebackSlot = 3, indexMakerSlot = 4 };

const char classKey = 0;   // its address marks the tables of classes

/// What scripts hold of an instance.
struct Box {
    static constexpr uint32_t magicNumber = 0x0b0ec7ed;
    uint32_t magic;
    uint32_t slot, generation;   // 0 for counted instances, which the box keeps alive
    int held;                    // place in the list of held objects
    Instance* instance;
    const Type* type;
};

Box* BoxAt(lua_State* L, int index) {
    Box* box = static_cast<Box*>(lua_touserdata(L, index));
    if (!box || lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) != sizeof(Box)) return nullptr;
    return box->magic == Box::magicNumber ? box : nullptr;
}
bool BoxLives(const Box& box) { return !box.slot || IsLive(box.slot, box.generation); }

int Traceback(lua_State* L) {
    if (!lua_isstring(L, 1) && !luaL_callmeta(L, 1, "__tostring")) lua_pushfstring(L, "(error object is a %s value)", luaL_typename(L, 1));
    luaL_traceback(L, L, lua_tostring(L, -1), 1);
    return 1;
}

std::string KeyText(lua_State* L, int index) { return lua_isstring(L, index) ? lua_tostring(L, index) : luaL_typename(L, index); }

std::string DidYouMean(std::string_view key, const std::vector<std::string>& names) {
    std::string near = Nearest(key, names);
    return near.empty() ? "" : Print(" (did you mean \"{}\"?)", near);
}
std::string NotThere(const Type& type, std::string_view key) {
    std::vector<std::string> names;
    for (const Field* field : type.AllFields()) names.push_back(field->name);
    for (const Method* method : type.AllMethods()) names.push_back(method->name);
    return Print("{} has no member \"{}\"{}", type.name, key, DidYouMean(key, names));
}

const char* Article(std::string_view name) { return std::string_view("aeio").find(name[0]) != name.npos ? "an" : "a"; }

/// What lies there, in words that a script's author knows.
std::string KindAt(lua_State* L, int index) {
    if (Box* box = BoxAt(L, index)) return Print("{} {}", Article(box->type->name), box->type->name);
    if (const Type* type = ReadType(L, index)) return Print("the class {}", type->name);
    return luaL_typename(L, index);
}

/// The __index of the tables that hold the classes of a namespace: a misspelt class would be a silent nil.
int UnknownName(lua_State* L) {   // table, key; upvalue: the namespace
    return detail::Guarded(L, [L]() -> int {
        std::vector<std::string> names;
        for (lua_pushnil(L); lua_next(L, 1); lua_pop(L, 1))
            if (lua_type(L, -2) == LUA_TSTRING) names.push_back(lua_tostring(L, -2));
        std::string key = KeyText(L, 2);
        throw ScriptError(Print("{} has no \"{}\"{}", lua_tostring(L, lua_upvalueindex(1)), key, DidYouMean(key, names)));
    });
}
}  // namespace

void WrongKind(lua_State* L, int index, const char* wanted) {
    if (Box* box = BoxAt(L, index); box && !BoxLives(*box))
        throw ScriptError(Print("wants {} {}; the {} {}", Article(wanted), wanted, box->type->name, DescribeEnded(box->slot, box->generation)));
    throw ScriptError(Print("wants {} {}, not {}", Article(wanted), wanted, KindAt(L, index)));
}

// --- calls from scripts ---------------------------------------------------------------------------------------------

namespace detail {
/// The error that a script raised last and that came back through C++: its stack is gone when the next call into scripts
/// reports it.
static thread_local std::string passedText, passedTrace;

void PushError(lua_State* L, const std::exception& error) {
    // The place is put before it once: a script's own error that comes back through C++ has one already.
    auto* script = dynamic_cast<const ScriptError*>(&error);
    if (!script || script->trace.empty()) {
        // "return thing:Call()" leaves no trace of its own line: then the nearest one of a script is named.
        lua_Debug frame;
        int level = 1;
        while (level < 20 && lua_getstack(L, level, &frame) && lua_getinfo(L, "l", &frame) && frame.currentline <= 0) ++level;
        luaL_where(L, level);
    } else {
        passedText = error.what(), passedTrace = script->trace;
        lua_pushliteral(L, "");
    }
    lua_pushstring(L, error.what());
    lua_concat(L, 2);
}
int RaiseFromText(lua_State* L) { return lua_error(L); }

static const Bound& BoundOf(lua_State* L) { return *static_cast<const Bound*>(lua_touserdata(L, lua_upvalueindex(1))); }

/// For "Class:Function(x)" where "Class.Function(x)" is meant.
static const char* ColonHint(lua_State* L) {
    const Method& method = *BoundOf(L).overloads[0];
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

void WrongCount(lua_State* L) { throw UnfitArguments(L); }
void WrongArgument(lua_State* L, int number, const std::exception& error) {
    auto* script = dynamic_cast<const ScriptError*>(&error);
    throw ScriptError(Print("argument {} of {} {}{}", number, BoundOf(L).name, error.what(), ColonHint(L)), script ? script->trace : "");
}

static int CallOverload(lua_State* L) {
    const Bound& bound = BoundOf(L);
    int top = lua_gettop(L);
    const Method* only = nullptr;
    int fitting = 0;
    for (const Method* method : bound.overloads) {
        int first = method->isStatic && method->name != method->owner->name ? 1 : 2;
        int given = top - first + 1;
        if (!method->matches || method->matches(L, first, given)) return method->call(L);
        if (given >= method->required && (method->parameters < 0 || given <= method->parameters)) only = method, ++fitting;
    }
    if (fitting == 1) return only->call(L);   // its own message says which argument is wrong
    return Guarded(L, [&]() -> int { throw UnfitArguments(L); });
}

void LogScriptError(const ScriptError& error) { LogWrite(LogLevel::Exception, error.what(), error.trace); }

void CloseState(CallState* state) {
    CallScope scope;
    lua_close(state->main);
    delete state;
}

void ScriptCall::Refuse(const ScriptRef& home) {
    throw ScriptError(home.Closed() ? "the scripts have been closed" : "there is no script function or table");
}
void ScriptCall::BeginNested() {
    if (runningState && runningState != L && lua_topointer(runningState, LUA_REGISTRYINDEX) == state_->registry) L = runningState;
    // Each level takes a good piece of the C stack: endless recursion through both languages would end the process.
    if (state_->depth > 200 || !lua_checkstack(L, 64)) {
        --state_->depth;
        throw ScriptError("stack overflow: calls between scripts and the client nest too deep");
    }
    top_ = lua_gettop(L);
    lua_rawgeti(L, LUA_REGISTRYINDEX, tracebackSlot);
    handler_ = top_ + 1;
}
void ScriptCall::Fail() {
    size_t size;
    const char* text = lua_tolstring(L, -1, &size);
    std::string_view all = text ? std::string_view(text, size) : "error in error handling";
    auto trace = all.find("\nstack traceback:");
    ScriptError error(std::string(all.substr(0, trace)),
                      trace == std::string_view::npos ? "stack traceback:" : std::string(all.substr(trace + 1)));
    if (!passedText.empty() && passedText == error.what()) error.trace = passedTrace;
    passedText.clear();
    throw error;
}

void GetMember(ScriptCall& call, const LuaTable& table, std::string_view key) {
    lua_State* L = call.L;
    table.Push(L);
    lua_pushlstring(L, key.data(), key.size());
    lua_rawget(L, -2);
    if (lua_isnil(L, -1) && luaL_getmetafield(L, -2, "__index")) {   // as scripts would see it, errors caught
        if (lua_tocfunction(L, -1) == &UnknownName) return lua_pop(L, 1);
        lua_pop(L, 2);
        lua_pushcfunction(L, [](lua_State* L) {
            lua_gettable(L, 1);
            return 1;
        });
        lua_insert(L, -2);
        lua_pushlstring(L, key.data(), key.size());
        call.Run(2, 1);
    }
}
void GetMember(ScriptCall& call, const LuaTable& table, int64_t key) {
    table.Push(call.L);
    if (key == int(key)) return lua_rawgeti(call.L, -1, int(key));
    PushInt64(call.L, key);
    lua_rawget(call.L, -2);
}
void SetMember(ScriptCall& call, const LuaTable& table) {
    lua_State* L = call.L;
    lua_pushcfunction(L, [](lua_State* L) {
        lua_settable(L, 1);
        return 0;
    });
    lua_insert(L, -3);
    table.Push(L);
    lua_insert(L, -3);
    call.Run(3, 0);
}
}  // namespace detail

// --- references -----------------------------------------------------------------------------------------------------

ScriptRef::ScriptRef(lua_State* L, int index) {
    if (lua_isnoneornil(L, index)) return;
    Interpreter* interpreter = Interpreter::Of(L);
    if (!interpreter) return;   // closing
    lua_pushvalue(L, index);
    anchor_ = interpreter->AnchorTop(L);
}
void ScriptRef::Release() {
    if (anchor_ && --anchor_->holders == 0) {
        if (anchor_->interpreter) anchor_->interpreter->Drop(anchor_);
        else delete anchor_;
    }
    anchor_ = nullptr;
}
void ScriptRef::Push(lua_State* L) const {
    if (!*this || anchor_->interpreter != Interpreter::Of(L)) lua_pushnil(L);
    else lua_rawgeti(L, LUA_REGISTRYINDEX, anchor_->reference);
}
bool LuaTable::Has(std::string_view key) const {
    if (!*this) return false;
    detail::ScriptCall call(*this);
    detail::GetMember(call, *this, key);
    return !lua_isnil(call.L, -1);
}
size_t LuaTable::Length() const {
    if (!*this) return 0;
    detail::ScriptCall call(*this);
    Push(call.L);
    return lua_objlen(call.L, -1);
}

detail::Anchor* Interpreter::AnchorTop(lua_State* L) {
    const void* identity = lua_topointer(L, -1);
    auto& anchor = anchors_[identity];
    if (anchor) {
        lua_pop(L, 1);
        ++anchor->holders;
    } else {
        anchor = new detail::Anchor{this, call_, luaL_ref(L, LUA_REGISTRYINDEX), identity, 1};
    }
    return anchor;
}
void Interpreter::Drop(detail::Anchor* anchor) {
    luaL_unref(call_->main, LUA_REGISTRYINDEX, anchor->reference);
    anchors_.erase(anchor->identity);
    delete anchor;
}

// --- instances ------------------------------------------------------------------------------------------------------

/// Makes the tables through which scripts see the described classes.
struct Binder {
    /// Functions of one name and class; made once, for all interpreters.
    static const detail::Bound* BoundFor(const Type& type, const std::string& name, std::vector<const Method*> overloads) {
        static auto* all = new std::map<std::pair<const Type*, std::string>, detail::Bound>;
        auto& bound = (*all)[{&type, name}];
        if (bound.overloads.empty()) {
            bound.name = name == type.name ? name : overloads[0]->owner->name + "." + name;
            bound.overloads = std::move(overloads);
        }
        return &bound;
    }
    static void PushFunction(lua_State* L, const Type& type, const std::string& name, std::vector<const Method*> overloads) {
        auto* bound = BoundFor(type, name, std::move(overloads));
        lua_pushlightuserdata(L, const_cast<detail::Bound*>(bound));
        lua_pushcclosure(L, bound->overloads.size() == 1 ? bound->overloads[0]->call : &detail::CallOverload, 1);
    }

    static int GetMember(lua_State* L) {   // object, field, key
        return detail::Guarded(L, [L] {
            auto* field = static_cast<const Field*>(lua_touserdata(L, 2));
            Box* box = BoxAt(L, 1);
            if (!field) {
                if (!box) throw ScriptError(Print("wants an object, not {}", luaL_typename(L, 1)));
                throw ScriptError(NotThere(*box->type, KeyText(L, 3)));
            }
            field->Push(L, field->isStatic ? nullptr : ReadSelf(L, *field->owner));
            return 1;
        });
    }
    static int SetMember(lua_State* L) {   // object, key, value; upvalue: fields
        return detail::Guarded(L, [L] {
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
    static int GetStatic(lua_State* L) {   // class, key; upvalue: the type
        return detail::Guarded(L, [L] {
            auto& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
            std::string key = KeyText(L, 2);
            const Field* field = type.FindField(key);
            if (!field) throw ScriptError(type.isEnum ? Print("{} has no value \"{}\"", type.name, key) : NotThere(type, key));
            if (!field->isStatic) throw ScriptError(OfObjects(*field));
            field->Push(L, nullptr);
            return 1;
        });
    }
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
            if (type.make && type.IsA(TypeFor<Counted>()) && lua_gettop(L) == 1) {
                Ptr<Counted> made(static_cast<Counted*>(type.make()));
                PushInstance(L, made.Get());
                return 1;
            }
            throw ScriptError(Print("{} can't be made by calling it{}", type.name,
                                    type.IsA(TypeFor<Object>()) ? ": engine objects are made by their owners (AddComponent, Instantiate)" : ""));
        });
    }
    static int Collect(lua_State* L) {
        Box* box = BoxAt(L, 1);
        if (!box || !box->instance) return 0;
        if (Interpreter* interpreter = Interpreter::Of(L)) {   // none while it closes
            auto& held = interpreter->held_[size_t(box->held)];
            if (held.instance == box->instance && held.slot == box->slot && held.generation == box->generation) {
                held = {};
                interpreter->freeHeld_.push_back(box->held);
            }
        }
        Instance* instance = box->instance;
        box->instance = nullptr;
        if (!box->slot) static_cast<Counted*>(instance)->LetGo();
        return 0;
    }
    static int ToText(lua_State* L) {
        return detail::Guarded(L, [L] {
            Box* box = BoxAt(L, 1);
            if (!box) throw ScriptError("wants an object");
            if (!BoxLives(*box)) Push(L, Print("{}: {}", box->type->name, DescribeEnded(box->slot, box->generation)));
            else if (box->slot) Push(L, Print("{}: {}", box->type->name, static_cast<Object*>(box->instance)->Describe()));
            else Push(L, Print("{}: {}", box->type->name, static_cast<const void*>(box->instance)));
            return 1;
        });
    }

    /// The metatable of a class's objects.
    static void PushMetatable(Interpreter& interpreter, lua_State* L, const Type& type) {
        auto found = interpreter.classes_.find(&type);
        if (found != interpreter.classes_.end()) return lua_rawgeti(L, LUA_REGISTRYINDEX, found->second);
        lua_newtable(L);
        lua_newtable(L);   // methods
        lua_newtable(L);   // fields
        std::map<std::string, std::vector<const Method*>> byName;
        for (const Method* method : type.AllMethods()) {
            auto& overloads = byName[method->name];
            if (!overloads.empty() && overloads[0]->owner != method->owner) overloads.clear();   // the nearer class hides
            overloads.push_back(method);
        }
        for (auto& [name, overloads] : byName) {
            PushFunction(L, type, name, overloads);
            lua_setfield(L, -3, name.c_str());
        }
        for (const Field* field : type.AllFields()) {
            if (!field->scripts) continue;
            lua_pushlightuserdata(L, const_cast<Field*>(field));
            lua_setfield(L, -2, field->name.c_str());
        }
        lua_pushvalue(L, -1);
        lua_pushcclosure(L, &SetMember, 1);
        lua_setfield(L, -4, "__newindex");
        lua_rawgeti(L, LUA_REGISTRYINDEX, indexMakerSlot);
        lua_insert(L, -3);
        lua_pushcfunction(L, &GetMember);
        lua_call(L, 3, 1);
        lua_setfield(L, -2, "__index");
        lua_pushcfunction(L, &Collect);
        lua_setfield(L, -2, "__gc");
        lua_pushcfunction(L, &ToText);
        lua_setfield(L, -2, "__tostring");
        lua_pushstring(L, type.name.c_str());
        lua_setfield(L, -2, "__metatable");   // scripts see the class's name, not the table
        lua_pushvalue(L, -1);
        interpreter.classes_[&type] = luaL_ref(L, LUA_REGISTRYINDEX);
    }

    /// Pushes the table under a dotted name, making what is missing on the way.
    static void PushPath(lua_State* L, std::string_view path) {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        std::string space;
        for (const std::string& part : Split(path, '.')) {
            space += (space.empty() ? "" : ".") + part;
            lua_pushlstring(L, part.data(), part.size());
            lua_rawget(L, -2);
            if (!lua_istable(L, -1)) {
                lua_pop(L, 1);
                lua_newtable(L);
                lua_createtable(L, 0, 1);   // a class gets its own in place of this one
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

    /// The class as scripts see it: statics, a call that makes one, and its identity as a type.
    static void BindClass(lua_State* L, const Type& type) {
        PushPath(L, type.name);
        lua_pushlightuserdata(L, const_cast<char*>(&classKey));
        lua_pushlightuserdata(L, const_cast<Type*>(&type));
        lua_rawset(L, -3);
        for (auto& [name, value] : type.values) {
            lua_pushnumber(L, lua_Number(value));
            lua_setfield(L, -2, name.c_str());
        }
        std::map<std::string, std::vector<const Method*>> byName;
        for (const Method* method : type.AllMethods()) {
            auto& overloads = byName[method->name];
            if (!overloads.empty() && overloads[0]->owner != method->owner) overloads.clear();
            overloads.push_back(method);
        }
        for (auto& [name, overloads] : byName) {   // methods, too: Class.Method(object)
            PushFunction(L, type, name, overloads);
            lua_setfield(L, -2, name.c_str());
        }
        lua_newtable(L);
        for (auto [name, function] : {std::pair<const char*, lua_CFunction>{"__index", &GetStatic}, {"__newindex", &SetStatic}, {"__call", &Construct}}) {
            if (function == &Construct && !type.constructors.empty()) {
                std::vector<const Method*> constructors;
                for (auto& method : type.constructors) constructors.push_back(method.get());
                PushFunction(L, type, type.name, constructors);
            } else {
                lua_pushlightuserdata(L, const_cast<Type*>(&type));
                lua_pushcclosure(L, function, 1);
            }
            lua_setfield(L, -2, name);
        }
        lua_pushstring(L, type.name.c_str());
        lua_pushcclosure(L, [](lua_State* L) {
            lua_pushvalue(L, lua_upvalueindex(1));
            return 1;
        }, 1);
        lua_setfield(L, -2, "__tostring");
        lua_setmetatable(L, -2);
        lua_pop(L, 1);
    }
};

void PushInstance(lua_State* L, const Instance* constant) {
    auto* instance = const_cast<Instance*>(constant);
    if (!instance) return lua_pushnil(L);
    const Type& type = TypeOf(*instance);
    Object* object = type.IsA(TypeFor<Object>()) ? static_cast<Object*>(instance) : nullptr;
    Interpreter* interpreter = Interpreter::Of(L);
    if (!interpreter || (object && !object->Alive())) return lua_pushnil(L);
    lua_rawgeti(L, LUA_REGISTRYINDEX, objectsSlot);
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
    if (object) NameWhenEnded(*object);
    else static_cast<Counted*>(instance)->Hold();
    box->instance = instance;
    auto& held = interpreter->held_;
    if (interpreter->freeHeld_.empty()) {
        box->held = int(held.size());
        held.emplace_back();
    } else {
        box->held = interpreter->freeHeld_.back();
        interpreter->freeHeld_.pop_back();
    }
    held[size_t(box->held)] = {instance, box->slot, box->generation};
    lua_pushlightuserdata(L, instance);
    lua_pushvalue(L, -2);
    lua_rawset(L, -4);
    lua_remove(L, -2);
}

Instance* ReadInstance(lua_State* L, int index, const Type& wanted) {
    if (lua_isnoneornil(L, index)) return nullptr;
    Box* box = BoxAt(L, index);
    if (!box || !box->type->IsA(wanted)) WrongKind(L, index, wanted.name.c_str());
    return BoxLives(*box) ? box->instance : nullptr;
}

Instance* ReadSelf(lua_State* L, const Type& wanted) {
    Box* box = BoxAt(L, 1);
    if (!box || !box->type->IsA(wanted)) {
        auto* method = static_cast<const detail::Bound*>(lua_touserdata(L, lua_upvalueindex(1)));   // none for fields
        throw ScriptError(Print("{}wants {} {} before the \":\", not {}", method ? method->name + " " : "", Article(wanted.name), wanted.name,
                                KindAt(L, 1)));
    }
    if (!BoxLives(*box)) throw ScriptError(Print("the {} {}", box->type->name, DescribeEnded(box->slot, box->generation)));
    return box->instance;
}

bool HoldsInstance(lua_State* L, int index, const Type& wanted) {
    if (lua_isnil(L, index)) return true;
    Box* box = BoxAt(L, index);
    return box && box->type->IsA(wanted);
}

void PushType(lua_State* L, const Type* type) {
    if (!type) return lua_pushnil(L);
    Binder::PushPath(L, type->name);
}
const Type* ReadType(lua_State* L, int index) {
    if (!lua_istable(L, index)) return nullptr;
    index = Absolute(L, index);
    lua_pushlightuserdata(L, const_cast<char*>(&classKey));
    lua_rawget(L, index);
    auto* type = static_cast<const Type*>(lua_touserdata(L, -1));
    lua_pop(L, 1);
    return type;
}

// --- the interpreter ------------------------------------------------------------------------------------------------

static int IsGone(lua_State* L) {   // engine.gone(object): user data never equal nil, so scripts ask
    Box* box = BoxAt(L, 1);
    lua_pushboolean(L, lua_isnil(L, 1) || (box && !BoxLives(*box)));
    return 1;
}

/// print, engine.warn, engine.error: a line in the client's log, as `print` would put it together.
template <LogLevel level> static int WriteLine(lua_State* L) {
    int count = lua_gettop(L);
    lua_getglobal(L, "tostring");
    lua_pushliteral(L, "");
    for (int i = 1; i <= count; ++i) {
        lua_pushvalue(L, count + 1);
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        if (!lua_isstring(L, -1)) return luaL_error(L, "'tostring' must return a string");
        lua_pushstring(L, i < count ? "\t" : "");
        lua_concat(L, 3);
    }
    return detail::Guarded(L, [L] {
        LogWrite(level, lua_tostring(L, -1));
        return 0;
    });
}

static int ListScripts(lua_State* L) {   // engine.scripts(folder): names for `require`, in order
    return detail::Guarded(L, [L] {
        std::string folder = Read<std::string>(L, 1);
        Push(L, Interpreter::Of(L)->Scripts(folder));
        return 1;
    });
}

static int Search(lua_State* L) {   // the loader that `require` asks first
    return detail::Guarded(L, [L] {
        std::string name = Replace(luaL_checkstring(L, 1), ".", "/");
        Interpreter* interpreter = Interpreter::Of(L);
        interpreter->Running();
        lua_getfield(L, lua_upvalueindex(1), "load");
        lua_pushstring(L, name.c_str());
        lua_call(L, 1, 1);
        return 1;
    });
}

#ifdef SANITIZED
static void* Allocate(void*, void* block, size_t, size_t size) {   // the leak checker sees what only scripts hold
    if (size) return std::realloc(block, size);
    std::free(block);
    return nullptr;
}
#endif

Interpreter::Interpreter() : call_(new detail::CallState) {
#ifdef SANITIZED
    call_->main = lua_newstate(&Allocate, nullptr);
#else
    call_->main = luaL_newstate();
#endif
    ENSURE(call_->main, "no memory for an interpreter");
    call_->registry = lua_topointer(call_->main, LUA_REGISTRYINDEX);
    lua_pushcfunction(call_->main, &Traceback);   // stays at the bottom of the stack
    lua_pushlightuserdata(call_->main, this);
    int first = luaL_ref(call_->main, LUA_REGISTRYINDEX);
    lua_newtable(call_->main);
    lua_newtable(call_->main);
    lua_pushliteral(call_->main, "v");
    lua_setfield(call_->main, -2, "__mode");
    lua_setmetatable(call_->main, -2);
    int second = luaL_ref(call_->main, LUA_REGISTRYINDEX);
    lua_pushcfunction(call_->main, &Traceback);
    int third = luaL_ref(call_->main, LUA_REGISTRYINDEX);
    luaL_openlibs(call_->main);
    // A Lua function costs nothing here; a C function as __index would double every call of a method.
    luaL_loadstring(call_->main, R"(local methods, fields, get = ...
        return function(object, key)
            local method = methods[key]
            if method ~= nil then return method end
            return get(object, fields[key], key)
        end)");
    int fourth = luaL_ref(call_->main, LUA_REGISTRYINDEX);
    ENSURE(first == interpreterSlot && second == objectsSlot && third == tracebackSlot && fourth == indexMakerSlot);

    // Records travel as plain tables; only those with members of the class itself are something to name.
    auto isStatic = [](auto& member) { return member->isStatic; };
    for (const Type* type : AllTypes())
        if (!type->isRecord || std::ranges::any_of(type->methods, isStatic) || std::ranges::any_of(type->fields, isStatic))
            Binder::BindClass(call_->main, *type);
    Binder::PushPath(call_->main, "engine");
    lua_pushcfunction(call_->main, &IsGone);
    lua_setfield(call_->main, -2, "gone");
    lua_pushcfunction(call_->main, &ListScripts);
    lua_setfield(call_->main, -2, "scripts");
    lua_pushcfunction(call_->main, &WriteLine<LogLevel::Warning>);
    lua_setfield(call_->main, -2, "warn");
    lua_pushcfunction(call_->main, &WriteLine<LogLevel::Error>);
    lua_setfield(call_->main, -2, "error");
    lua_pop(call_->main, 1);
    lua_pushcfunction(call_->main, &WriteLine<LogLevel::Info>);
    lua_setglobal(call_->main, "print");

    // What scripts compile themselves is held to the same rules as their files.
    luaL_loadstring(call_->main, R"(local allowed, load, loadfile, guard = ...
        local function mode() return not allowed() and "t" or nil end
        local function guarded(code, cause)
            if code then return guard(code) end
            return code, cause
        end
        function _G.load(chunk, name, _, env)
            if env == nil then return guarded(load(chunk, name, mode())) end
            return guarded(load(chunk, name, mode(), env))
        end
        _G.loadstring = _G.load
        function _G.loadfile(name, _, env)
            if env == nil then return guarded(loadfile(name, mode())) end
            return guarded(loadfile(name, mode(), env))
        end
        function _G.dofile(name) return assert(_G.loadfile(name))() end)");
    lua_pushcfunction(call_->main, [](lua_State* L) {
        Interpreter* interpreter = Interpreter::Of(L);
        lua_pushboolean(L, interpreter && interpreter->allowByteCode);
        return 1;
    });
    lua_getglobal(call_->main, "load");
    lua_getglobal(call_->main, "loadfile");
    PushLoopGuard(call_->main);
    lua_call(call_->main, 4, 0);

    // Scripts reach memory through what is bound here only, not through libraries and C types of their own.
    lua_getglobal(call_->main, "package");
    lua_pushnil(call_->main);
    lua_setfield(call_->main, -2, "loadlib");
    lua_getfield(call_->main, -1, "preload");
    lua_pushnil(call_->main);
    lua_setfield(call_->main, -2, "ffi");
    lua_pop(call_->main, 1);
    // `require` asks our own searcher only: no search path of the machine is looked at.
    lua_newtable(call_->main);
    lua_getfield(call_->main, -2, "loaders");
    lua_rawgeti(call_->main, -1, 1);   // package.preload stays
    lua_rawseti(call_->main, -3, 1);
    lua_pop(call_->main, 1);
    lua_newtable(call_->main);
    lua_pushcfunction(call_->main, [](lua_State* L) {
        return detail::Guarded(L, [L] {
            std::string chunk, text;
            Interpreter* interpreter = Interpreter::Of(L);
            if (interpreter->Load(luaL_checkstring(L, 1), chunk, text) == 0) {
                Push(L, Print("\n\tno script \"{}\" in {}", lua_tostring(L, 1), Join(interpreter->paths_, ", ")));
                return 1;
            }
            if (LoadChunk(L, text, chunk.c_str())) throw ScriptError(lua_tostring(L, -1), " ");
            return 1;
        });
    });
    lua_setfield(call_->main, -2, "load");
    lua_pushcclosure(call_->main, &Search, 1);
    lua_rawseti(call_->main, -2, 2);
    lua_setfield(call_->main, -2, "loaders");
    lua_pushliteral(call_->main, "");
    lua_setfield(call_->main, -2, "path");
    lua_pushliteral(call_->main, "");
    lua_setfield(call_->main, -2, "cpath");
    lua_pop(call_->main, 1);
    ENSURE(lua_gettop(call_->main) == 1, "{}", lua_gettop(call_->main));
}

Interpreter::~Interpreter() { Close(); }

void Interpreter::Close() {
    if (!call_) return;
    for (auto& [identity, anchor] : anchors_) anchor->interpreter = nullptr;   // their last holder frees them
    anchors_.clear();
    held_.assign(1, Held());
    freeHeld_.clear();
    classes_.clear();
    lua_pushlightuserdata(call_->main, nullptr);
    lua_rawseti(call_->main, LUA_REGISTRYINDEX, interpreterSlot);
    auto* call = std::exchange(call_, nullptr);
    if (call->depth) call->closing = true;   // one of its scripts asked for it: the state goes when that has returned
    else detail::CloseState(call);
}

Interpreter* Interpreter::Of(lua_State* L) {
    lua_rawgeti(L, LUA_REGISTRYINDEX, interpreterSlot);
    auto* interpreter = static_cast<Interpreter*>(lua_touserdata(L, -1));
    lua_pop(L, 1);
    return interpreter;
}

lua_State* Interpreter::Running() const {
    lua_State* running = detail::runningState;
    return running && running != call_->main && lua_topointer(running, LUA_REGISTRYINDEX) == call_->registry ? running : call_->main;
}

/// Finds a script's text; 0 when there is none. Refuses byte code.
int Interpreter::Load(std::string_view name, std::string& chunk, std::string& text) {
    std::string file(name);
    if (!file.ends_with(".lua")) file += ".lua";
    bool found = findScript && findScript(file, text);
    chunk = "@" + file;
    for (size_t i = 0; !found && i < paths_.size(); ++i) {
        if (auto content = ReadFile(paths_[i] + file)) text = std::move(*content), found = true;
    }
    if (!found) return 0;
    if (!allowByteCode && text.starts_with("\x1b"))
        throw ScriptError(Print("{} is compiled byte code, which is not accepted: ship the script's text", file));
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
    return 1;
}

std::vector<std::string> Interpreter::Scripts(const std::string& folder) const {
    std::set<std::string> names;
    for (const std::string& path : paths_) {
        for (const std::string& file : ListFiles(path + folder, false))
            if (file.ends_with(".lua")) names.insert(folder + "/" + file.substr(0, file.size() - 4));
    }
    return {names.begin(), names.end()};
}

static std::vector<Value> RunChunk(Interpreter& interpreter, std::string_view text, const std::string& chunk) {
    LuaTable globals = interpreter.Globals();
    detail::ScriptCall call(globals);
    int base = lua_gettop(call.L);
    if (LoadChunk(call.L, text, chunk.c_str())) throw ScriptError(lua_tostring(call.L, -1));
    call.Run(0, LUA_MULTRET);
    return Read<Rest>(call.L, base + 1).values;
}
std::vector<Value> Interpreter::DoString(std::string_view text, std::string_view chunkName) {
    if (!allowByteCode && text.starts_with("\x1b")) throw ScriptError("compiled byte code is not accepted");
    return RunChunk(*this, text, "=" + std::string(chunkName));
}
std::vector<Value> Interpreter::DoFile(std::string_view name) {
    std::string chunk, text;
    if (!Load(name, chunk, text)) throw ScriptError(Print("no script \"{}\" in {}", name, Join(paths_, ", ")));
    return RunChunk(*this, text, chunk);
}

LuaTable Interpreter::NewTable() {
    lua_newtable(call_->main);
    LuaTable table(call_->main, -1);
    lua_pop(call_->main, 1);
    return table;
}
LuaTable Interpreter::Globals() {
    if (!call_->main) return {};
    return LuaTable(call_->main, LUA_GLOBALSINDEX);
}
Value Interpreter::Find(std::string_view dottedName) {
    LuaTable table = Globals();
    Value value = table;
    try {
        for (const std::string& part : Split(dottedName, '.')) {
            if (!table) return {};
            value = table.Get<Value>(part);
            table = value.IsTable() ? value.Table() : table.Get<LuaTable>(part);   // a class is a table, too
        }
    } catch (const ScriptError&) {
        return {};   // classes raise an error for names that they don't have
    }
    return value;
}
LuaFunction Interpreter::Function(std::string_view dottedName) { return Find(dottedName).Function(); }
LuaTable Interpreter::Table(std::string_view dottedName) { return Find(dottedName).Table(); }

int Interpreter::SweepHeldObjects(int count) {
    int freed = 0;
    for (int i = 0; i < count && held_.size() > 1; ++i, ++sweep_) {
        if (sweep_ >= held_.size()) sweep_ = 1;
        Held& held = held_[sweep_];
        if (!held.instance || !held.slot || IsLive(held.slot, held.generation)) continue;
        held = {};
        freeHeld_.push_back(int(sweep_));
        ++freed;
    }
    return freed;
}

DESCRIBE(Instance) { type.Summary("Whatever scripts can hold."); }
DESCRIBE(Object) {
    type.Base<Instance>();
    type.Summary("What can be destroyed while others still hold it.");
    type.Field<&Object::name>("name").saved = false;   // files write it with the object itself
    type.Property<&Object::Id>("id");
}
DESCRIBE(Counted) {
    type.Base<Instance>();
    type.Summary("What lives as long as somebody holds it.");
}
DESCRIBE(EventList) {
    type.Name("engine.Event");
    type.Base<Counted>();
    type.Summary("Functions that are called when something happens.");
    type.Method<&EventList::Add>("Add");
    type.Method<&EventList::Remove>("Remove");
    type.Method<&EventList::RemoveAll>("RemoveAll");
    type.Method<&EventList::Count>("Count");
    type.Raw("Call", [](lua_State* L) {
        return detail::Guarded(L, [L] {
            static_cast<EventList*>(ReadSelf(L, TypeFor<EventList>()))->CallFrom(L, 2);
            return 0;
        });
    });
}
}  // namespace engine
