/*
 * Binds a class's event members as script properties: reading gives the shared list of listeners,
 * writing replaces its contents. EventProperties makes one property for each event from the two
 * functions in detail, then gives it a kind that carries the event type's name.
 */
#pragma once
#include "engine/script/describe.h"

/// Events that scripts may also replace as a whole: by one function, or by nil for none.
/// Example: DESCRIBE(InputManager) { Core::EventProperties<&InputManager::eventInGameShake>(type); }
namespace ZQ::Core {

namespace detail {
template <class T, auto event>
engine::Value ListenersOf(T& owner) {
    return (owner.*event).Shared();
}
template <class T, auto event>
void ReplaceListeners(T& owner, const engine::Value& by) {
    engine::Ptr<engine::EventList> list = (owner.*event).Shared();
    // Assigning an event's own list back to it must keep the listeners; further down, a list would
    // be refused as no function.
    if (by.AnyInstance() == list.Get()) return;
    if (!by.IsNone() && !by.IsFunction())
        throw engine::ScriptError("takes a function or nil in place of all listeners");
    // Comes after the check, so a refused value leaves the listeners as they were.
    list->RemoveAll();
    if (by.IsFunction()) list->Add(by.Function());
}
template <class Event>
const engine::ValueKind& EventKind() {
    // Static because the property keeps its address. Only the name differs from the kind of a
    // plain Value.
    static const engine::ValueKind kind = [] {
        engine::ValueKind made = engine::KindOf<engine::Value>();
        made.name = &engine::Convert<Event>::Name;
        return made;
    }();
    return kind;
}
}  // namespace detail

template <auto... events, class T>
void EventProperties(engine::Describer<T>& type) {
    ((type.template Property<&detail::ListenersOf<T, events>, &detail::ReplaceListeners<T, events>>(
              std::string(engine::MemberName<events>()))
          .kind = &detail::EventKind<std::remove_cvref_t<decltype(std::declval<T&>().*events)>>()),
     ...);
}
}  // namespace ZQ::Core
