/*
 * Holds the program's current facade, sends messages through the shared Controller, keeps the
 * registry of managers, and describes all this to scripts. Each send wraps its arguments in a new
 * Message, and its receivers run before the call returns. Managers are kept under the last part of
 * their class's name, which AddManager, GetManager, RemoveManager and the scripts' lookup by class
 * have in common. The static functions near the end adapt the methods for scripts: they fill in
 * arguments left out and refuse a message name that is nil.
 */
#include "core/facade.h"

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/only_instance.h"

namespace ZQ::Core {
using engine::Counted;
using engine::Instance;
using engine::Object;
using engine::Ptr;
using engine::Type;
using engine::Value;

static Ptr<Facade>& TheFacade() {
    static auto* facade = new Ptr<Facade>;  // components ask for it until the very end
    return *facade;
}
Facade* Facade::instance() {
    return TheFacade().Get();
}
void Facade::SetInstance(Facade* facade) {
    // The slot holds the new facade and lets go of the former one, which may end here if nobody
    // else holds it.
    TheFacade() = facade;
}

Facade::Facade() : controller(Controller::instance()) {}

engine::SceneObject* Facade::gameManager() {
    // Searched only while nothing is remembered, and a miss isn't remembered, so it can be asked
    // before the object exists. Without a world the result is null.
    if (!gameMgrObject && engine::World::Exists()) gameMgrObject = engine::World::Current().Find("GameManager");
    return gameMgrObject.Get();
}

void Facade::RegisterCommand(std::string_view commandName, const Type* commandType) {
    controller.RegisterCommand(commandName, commandType);
}
void Facade::RemoveCommand(std::string_view commandName) {
    controller.RemoveCommand(commandName);
}
bool Facade::HasCommand(std::string_view commandName) {
    return controller.HasCommand(commandName);
}

bool Facade::SendMessageCommand(std::string_view message, Value body) {
    auto note = engine::Make<Message>(message, std::move(body));
    return controller.ExecuteCommand(*note);
}
bool Facade::SendMessageCommand(std::string_view message, void* pbody, int bodysize, int cmdid) {
    auto note = engine::Make<Message>(std::string(message), bodysize, cmdid, pbody);
    // Lending is what lets receivers read the packet's bytes. The memory at pbody has to stay
    // valid at least until the send returns.
    note->Lend();
    return controller.ExecuteCommand(*note);
}
bool Facade::LuaSendMessageCommand(std::string_view message, Value body) {
    auto note = engine::Make<Message>(message, std::move(body));
    // Set before the dispatch, so that receivers can already tell that a script sent it.
    note->SetCallFromLua(true);
    return controller.ExecuteCommand(*note);
}

// The plain facade has no scripts to call; AppFacade overrides this.
std::vector<Value> Facade::CallLua(std::string_view, const std::vector<Value>&) {
    return {};
}

// --- managers -------------------------------------------------------------------------------------------------------

std::string_view Facade::SimpleName(const Type& type) {
    // "ZQ.Mgr.UIManager" gives "UIManager", and a name without a dot comes back whole. The result
    // points into the type's own name, so it is no copy.
    std::string_view name = type.name;
    auto dot = name.rfind('.');
    return dot == std::string_view::npos ? name : name.substr(dot + 1);
}

const Type* Facade::ManagerType(std::string_view simpleName) {
    // A class in ZQ.Mgr goes before one of the same simple name elsewhere. Otherwise the first
    // match among all types counts, leaving out enums and records.
    const Type* found = engine::FindType("ZQ.Mgr." + std::string(simpleName));
    for (const Type* type : engine::AllTypes())
        if (!found && !type->isEnum && !type->isRecord && SimpleName(*type) == simpleName) found = type;
    return found;
}
const Type& Facade::OwnManagerType(std::string_view simpleName) {
    const Type* type = ManagerType(simpleName);
    // For callers that rely on the class being there; ManagerType is the one to ask when it may be
    // missing.
    ENSURE(type, "there is no class {}", simpleName);
    return *type;
}

Instance* Facade::Kept::Get() const {
    // AddManager sets only one of the two. When the object is gone, counted is empty as well, and
    // the manager reads as missing.
    if (Object* live = object.Get()) return live;
    return counted.Get();
}

Instance* Facade::GetManager(std::string_view typeName) {
    auto found = managerDict.find(typeName);
    // A name whose object was destroyed keeps its entry but gives null, just like a name that was
    // never added.
    return found == managerDict.end() ? nullptr : found->second.Get();
}

void Facade::AddManager(const Type* type, Instance* obj) {
    if (!type) throw engine::ScriptError("AddManager wants a class");
    std::string key(SimpleName(*type));
    // A living manager keeps its place and the call does nothing, so adding it twice makes no
    // second component. Classes that share a simple name also share this place.
    if (GetManager(key)) return;
    Kept kept;
    // For a component class obj is ignored: a new component is made on the "GameManager" object,
    // which must exist by then.
    if (type->IsA(engine::TypeFor<engine::Component>())) {
        engine::SceneObject* home = gameManager();
        if (!home)
            throw engine::ScriptError(
                engine::Print("{} can't be added: there is no object \"GameManager\" yet", type->name));
        // Its created call may ask for the manager: the name is known only after it, as for all others.
        kept.object = home->AddComponent(*type);
        if (!kept.object) throw engine::ScriptError(engine::Print("{} can't be made as a component", type->name));
    } else if (auto* object = dynamic_cast<Object*>(obj)) {
        kept.object = object;
    } else if (auto* counted = dynamic_cast<Counted*>(obj)) {
        kept.counted = counted;
    } else {
        // Reached when obj is null or of a kind that can't be held; nothing is registered and no
        // error is raised.
        return;
    }
    // Assigns as well as inserts, because the entry of a destroyed manager may still be under the
    // key, and a plain insert would leave that one in place.
    managerDict.insert_or_assign(std::move(key), std::move(kept));
}

void Facade::RemoveManager(const Type* type) {
    if (!type) return;
    auto found = managerDict.find(SimpleName(*type));
    if (found == managerDict.end()) return;
    // Copied because the erase ends the entry. The name goes before the component is destroyed, so
    // that whatever runs on its destruction no longer finds it here. A manager that is no
    // component is merely let go.
    Kept kept = found->second;
    managerDict.erase(found);
    if (auto* component = dynamic_cast<engine::Component*>(kept.object.Get())) Destroy(component);
}

/// "GameManager.GetVersion()" reaches the manager.
static const bool knownToScripts = [] {
    // Installed while the program's statics are initialised; the constant exists only to run this.
    engine::findOnlyInstance = [](const Type& type) -> Instance* {
        Facade* facade = Facade::instance();
        Instance* manager = facade ? facade->GetManager(Facade::SimpleName(type)) : nullptr;
        // The lookup goes by simple name and may find a manager of an unrelated class whose name
        // ends alike; IsA turns that one away.
        return manager && engine::TypeOf(*manager).IsA(type) ? manager : nullptr;
    };
    return true;
}();

// --- what scripts see -----------------------------------------------------------------------------------------------

static void AddManagerFor(Facade& facade, const Type* type, std::optional<Instance*> obj) {
    // Scripts may leave obj out, as suits component classes, for which AddManager makes the object
    // itself.
    facade.AddManager(type, obj.value_or(nullptr));
}
/// A misspelt constant would send a message that reaches no listener, without a word.
static void NeedName(std::string_view message) {
    // Tests the pointer and not the length: nil arrives as a view without data, while an empty
    // string passes.
    if (!message.data()) throw engine::ScriptError("the message's name is nil");
}
static bool SendFor(Facade& facade, std::string_view message, std::optional<Value> body) {
    NeedName(message);
    return facade.SendMessageCommand(message, body.value_or(Value()));
}
static bool SendRawFor(Facade&, std::string_view message, void* pbody, int bodysize, int cmdid) {
    NeedName(message);
    // Handing a packet on: what the client lent is still readable, nothing else becomes so.
    auto note = engine::Make<Message>(std::string(message), bodysize, cmdid, pbody);
    // Goes straight to the Controller, since the facade's own overload for packets would lend the
    // address.
    return Controller::instance().ExecuteCommand(*note);
}
static bool LuaSendFor(Facade& facade, std::string_view message, std::optional<Value> body) {
    NeedName(message);
    return facade.LuaSendMessageCommand(message, body.value_or(Value()));
}
static Instance* GetManagerFor(Facade& facade, const std::string& typeName) {
    return facade.GetManager(typeName);
}

/// The whole client asks its facade for what only the application's kind has.
static void ReplaceFacade(Facade* facade) {
    // Looked up by name because this base doesn't include the derived class. If no such type is
    // registered, any facade is accepted; null is accepted in either case.
    const Type* needed = engine::FindType("ZQ.AppFacade");
    if (facade && needed && !engine::TypeOf(*facade).IsA(*needed))
        throw engine::ScriptError(
            engine::Print("a {} can't take the place of the {}", engine::TypeOf(*facade).name, needed->name));
    Facade::SetInstance(facade);
}
DESCRIBE(Facade) {
    type.Base<Counted>();
    type.Summary("Sends messages and keeps the managers.");
    type.StaticProperty<&Facade::instance, &ReplaceFacade>();
    type.Properties<&Facade::gameManager>();
    type.Methods<&Facade::RegisterCommand, &Facade::RemoveCommand, &Facade::HasCommand>();
    // Both signatures share one name, as in C++: a body that may be left out, or a packet's
    // address, size and id.
    type.Method<&SendFor>("SendMessageCommand");
    type.Method<&SendRawFor>("SendMessageCommand");
    type.Method<&LuaSendFor>("LuaSendMessageCommand");
    type.Method<&AddManagerFor>("AddManager");
    type.Methods<&Facade::RemoveManager>();
    type.Method<&GetManagerFor>("GetManager");
}

DESCRIBE(IMessage) {
    type.Base<Counted>();
    type.Properties<&IMessage::name>();
    type.Property<&IMessage::body, &IMessage::SetBody>();
    type.Property<&IMessage::handled, &IMessage::SetHandled>();
    type.Property<&IMessage::callFromLua, &IMessage::SetCallFromLua>();
}
DESCRIBE(Message) {
    type.Base<IMessage>();
    type.Summary("A name and a body, or the address of a packet's bytes.");
    type.Constructor<std::string>();
    type.Constructor<std::string, Value>();
    // Here the address comes last, after size and id, whereas SendMessageCommand takes it before
    // them.
    type.Constructor<std::string, int, int, void*>();
    type.Constructor<std::string, Value, bool, void*, int, int>();
    type.Property<&Message::pbody, &Message::SetPbody>();
    type.Property<&Message::bodySize, &Message::SetBodySize>();
    type.Property<&Message::cmdId, &Message::SetCmdId>();
}
DESCRIBE(ICommand) {
    type.Base<Counted>();
}
}  // namespace ZQ::Core

GROWS(ZQ::Core::Facade::managerDict);
