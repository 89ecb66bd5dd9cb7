#include "core/controller.h"

#include <algorithm>
#include <memory_resource>

#include "engine/script/type.h"

namespace ZQ::Core {
using engine::Counted;
using engine::Ptr;

Controller& Controller::instance() {
    static auto* only = new Controller;   // listeners leave it while the program's other statics go
    return *only;
}

void Controller::RegisterCommand(std::string_view commandName, const engine::Type* commandType) {
    std::lock_guard guard(syncRoot);
    commandMap.insert_or_assign(std::string(commandName), commandType);
}

void Controller::RemoveCommand(std::string_view commandName) {
    std::lock_guard guard(syncRoot);
    if (auto found = commandMap.find(commandName); found != commandMap.end()) commandMap.erase(found);
}

bool Controller::HasCommand(std::string_view commandName) {
    std::lock_guard guard(syncRoot);
    return commandMap.contains(commandName);
}

void Controller::RegisterViewCommand(IView& view, const std::vector<std::string>& commandNames) {
    std::lock_guard guard(syncRoot);
    auto [entry, isNew] = viewCmdMap.try_emplace(&view);
    Listener& listener = entry->second;
    if (isNew) listener.order = ++lastOrder;
    for (const std::string& name : commandNames) {
        if (!listener.names.insert(name).second) continue;
        auto& list = receivers[name];
        auto later = [](uint64_t order, const Entry& other) { return order < other.order; };
        list.insert(std::upper_bound(list.begin(), list.end(), listener.order, later),
                    {&view, listener.order, dynamic_cast<Counted*>(&view)});
    }
}

void Controller::RemoveViewCommand(IView& view, const std::vector<std::string>& commandNames) {
    std::lock_guard guard(syncRoot);
    auto entry = viewCmdMap.find(&view);
    if (entry == viewCmdMap.end()) return;
    for (const std::string& name : commandNames) {
        if (!entry->second.names.erase(name)) continue;
        auto list = receivers.find(name);
        std::erase_if(list->second, [&](const Entry& other) { return other.view == &view; });
        if (list->second.empty()) receivers.erase(list);
    }
    if (entry->second.names.empty()) viewCmdMap.erase(entry);
}

void Controller::RemoveView(IView& view) {
    std::vector<std::string> names;
    {
        std::lock_guard guard(syncRoot);
        auto entry = viewCmdMap.find(&view);
        if (entry == viewCmdMap.end()) return;
        names.assign(entry->second.names.begin(), entry->second.names.end());
    }
    RemoveViewCommand(view, names);
}

size_t Controller::ListenerCount() {
    std::lock_guard guard(syncRoot);
    return viewCmdMap.size();
}

bool Controller::ExecuteCommand(IMessage& note) {
    const engine::Type* command = nullptr;
    bool isCommand = false;
    engine::CallScope scope;   // a component destroyed meanwhile keeps its memory
    std::byte room[30 * sizeof(Receiver)];
    std::pmr::monotonic_buffer_resource memory(room, sizeof room);
    std::pmr::vector<Receiver> mine(&memory);
    {
        std::lock_guard guard(syncRoot);
        if (auto found = commandMap.find(note.name()); found != commandMap.end()) {
            command = found->second;
            isCommand = true;
        } else if (auto list = receivers.find(note.name()); list != receivers.end()) {
            mine.reserve(std::max<size_t>(30, list->second.size()));
            for (const Entry& entry : list->second) mine.push_back({entry.view, entry.counted});
        }
    }
    if (isCommand) {
        // Only what is counted can be a command; a component is never made here.
        if (!command || !command->make || !command->IsA(engine::TypeFor<Counted>())) return false;
        Ptr<Counted> made(static_cast<Counted*>(command->make()));
        auto* runnable = dynamic_cast<ICommand*>(made.Get());
        if (runnable) runnable->Execute(note);
        return runnable != nullptr;
    }
    for (Receiver& receiver : mine) {
        receiver.view->OnMessage(note);
        if (note.handled()) break;
    }
    return !mine.empty();
}
}  // namespace ZQ::Core
