/*
 * Keeps one table from message names to a command class and an ordered list of listeners, and
 * dispatches messages by it. Two structures change together under one lock: names, which dispatch
 * reads, and viewCmdMap, which remembers each listener's names and its place in the order.
 * ExecuteCommand copies the receivers under the lock and calls them after releasing it, so that
 * they may change the tables themselves. MessageTable is the listener's side: Names tells what to
 * subscribe, and Serve finds the member for a message that arrives.
 */
#include "core/controller.h"

#include <algorithm>
#include <memory>
#include <new>

#include "engine/base/frame_samples.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/type.h"

namespace ZQ::Core {
using engine::Counted;
using engine::Ptr;

// Own rows win over the base's: own A and B with a base of B and C give A, B, C, where B is the
// derived class's.
MessageTable::MessageTable(const MessageTable& base, std::initializer_list<Row> rows) : rows_(rows) {
    for (auto& row : base.rows_)
        if (std::none_of(rows_.begin(), rows_.end(), [&](auto& own) { return own.name == row.name; }))
            rows_.push_back(row);
}
std::vector<std::string> MessageTable::Names() const {
    std::vector<std::string> names;
    for (auto& row : rows_) names.push_back(row.name);
    return names;
}
bool MessageTable::Serve(IView& view, IMessage& message) const {
    for (auto& row : rows_) {
        if (row.name != message.name()) continue;
        // The row casts the view to its member's class without a check, so a table may serve only
        // views of that class.
        row.call(view, message);
        return true;
    }
    return false;
}

Controller& Controller::instance() {
    static auto* only = new Controller;  // listeners leave it while the program's other statics go
    return *only;
}

void Controller::RegisterCommand(std::string_view commandName, const engine::Type* commandType) {
    std::lock_guard guard(syncRoot);
    // A second registration replaces the class. Listeners already under the name stay in the list
    // and receive again once the command is removed.
    Name& name = names[commandName];
    name.isCommand = true, name.command = commandType;
}

void Controller::RemoveCommand(std::string_view commandName) {
    std::lock_guard guard(syncRoot);
    Name* found = names.Find(commandName);
    if (!found) return;
    found->isCommand = false;
    DropUnused(commandName);
}

bool Controller::HasCommand(std::string_view commandName) {
    std::lock_guard guard(syncRoot);
    Name* found = names.Find(commandName);
    return found && found->isCommand;
}

// Call it with syncRoot held. It may erase the entry, so a pointer or reference to it must not be
// used afterwards.
void Controller::DropUnused(std::string_view name) {
    Name* found = names.Find(name);
    if (found && !found->isCommand && found->receivers.empty()) names.Erase(name);
}

void Controller::RegisterViewCommand(IView& view, const std::vector<std::string>& commandNames) {
    std::lock_guard guard(syncRoot);
    auto [entry, isNew] = viewCmdMap.try_emplace(&view);
    Listener& listener = entry->second;
    auto* counted = dynamic_cast<Counted*>(&view);
    // Numbers rise from 1. A listener whose last name was removed has left the map, and gets a
    // new, later place when it returns.
    if (isNew) listener.order = ++lastOrder_;
    if (isNew && counted) counted->MarkListed();
    for (const std::string& name : commandNames) {
        // A name that it already has is skipped, so registering twice doesn't make it receive a
        // message twice.
        if (!listener.names.insert(name).second) continue;
        auto& list = names[name].receivers;
        // Keeps the list sorted by the listeners' order, not by the time of subscribing: listener
        // 2, adding a name that 1 and 4 already have, goes between them.
        auto later = [](uint64_t order, const Entry& other) { return order < other.order; };
        list.insert(std::upper_bound(list.begin(), list.end(), listener.order, later),
                    {&view, listener.order, counted});
    }
}

void Controller::RemoveViewCommand(IView& view, const std::vector<std::string>& commandNames) {
    std::lock_guard guard(syncRoot);
    auto entry = viewCmdMap.find(&view);
    if (entry == viewCmdMap.end()) return;
    for (const std::string& name : commandNames) {
        if (!entry->second.names.erase(name)) continue;
        // Find can't miss here: a name in the listener's set has this view among its receivers,
        // and DropUnused erases only names without receivers.
        std::erase_if(names.Find(name)->receivers, [&](const Entry& other) { return other.view == &view; });
        DropUnused(name);
    }
    if (entry->second.names.empty()) viewCmdMap.erase(entry);
}

void Controller::RemoveView(IView& view) {
    std::vector<std::string> names;
    {
        // The lock ends with this block because RemoveViewCommand takes the same mutex, which
        // isn't recursive. The names are copied because that call erases from the very set.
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
    engine::CallScope scope;  // a component destroyed meanwhile keeps its memory
    engine::FrameSamples::Scope sample("Message", note.name());
    // Who receives it now: mostly few, for whom no memory is asked.
    constexpr size_t room = 30;
    // Raw memory for up to 30 receivers, of which only the first count are constructed and
    // destroyed here. With 31 or more, all of them go into the vector, which destroys them itself.
    struct Receivers {
        alignas(Receiver) std::byte memory[room * sizeof(Receiver)];
        std::vector<Receiver> many;
        Receiver* first = reinterpret_cast<Receiver*>(memory);
        size_t count = 0;
        ~Receivers() {
            if (many.empty()) std::destroy_n(first, count);
        }
    } mine;
    {
        std::lock_guard guard(syncRoot);
        if (Name* found = names.Find(note.name())) {
            isCommand = found->isCommand, command = found->command;
            const auto& list = found->receivers;
            const bool few = list.size() <= room;
            for (const Entry& entry : list) {
                // One whose last holder has let go, on another thread, waits for this lock to leave the list.
                if (isCommand || (entry.counted && !entry.counted->HoldIfHeld())) continue;
                // Adopt takes over the hold that HoldIfHeld has just taken; for a component the
                // pointer stays empty.
                Receiver receiver{entry.view, Ptr<Counted>::Adopt(entry.counted)};
                if (few)
                    new (mine.first + mine.count++) Receiver(std::move(receiver));
                else
                    mine.many.push_back(std::move(receiver));
            }
            // Set only after the last push_back, since a growing vector moves its elements.
            if (!mine.many.empty()) mine.first = mine.many.data(), mine.count = mine.many.size();
        }
    }
    if (isCommand) {
        // Only what is counted can be a command; a component is never made here.
        if (!command || !command->make || !command->IsA(engine::TypeFor<Counted>())) return false;
        // Holds the fresh command while it executes. An object that turns out to be no ICommand is
        // dropped, and the send returns false.
        Ptr<Counted> made(static_cast<Counted*>(command->make()));
        auto* runnable = dynamic_cast<ICommand*>(made.Get());
        if (runnable) runnable->Execute(note);
        return runnable != nullptr;
    }
    for (size_t i = 0; i < mine.count; ++i) {
        // The receivers were fixed before the first call: a listener removed by an earlier one
        // still gets this message, and one added meanwhile doesn't.
        mine.first[i].view->OnMessage(note);
        if (note.handled()) break;
    }
    return mine.count > 0;
}
}  // namespace ZQ::Core

GROWS(ZQ::Core::Controller::viewCmdMap);
