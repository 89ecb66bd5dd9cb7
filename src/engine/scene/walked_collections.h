#pragma once
#include <string_view>
#include <type_traits>

#include "engine/scene/component.h"
#include "engine/scene/world.h"
#include "engine/script/only_instance.h"

/// The containers that the debug window's "Profiler/Collection" watches: a line for each, private ones too, which are
/// named for this walk alone. A class tells its own at the end of its source file, below the namespace:
///
///     GROWS(ZQ::Mgr::UIManager::normalPanelList);
///
/// Found are those of components, of the active scene, of the world's subsystems, of managers and of single instances,
/// and static ones. A class whose instance is found in another way says how, see physics.cpp.
namespace engine {

struct WalkedCollection {
    std::string_view member;              // as it was written
    bool ofComponents;                    // each component of its class has one
    const void* (*owner)(Component* of);  // none when there is none now, or `of` is of another class
    size_t (*count)(const void* owner);
    const WalkedCollection* next;
    static inline const WalkedCollection* first = nullptr;

    /// "UIManager" and "normalPanelList".
    std::string_view ClassName() const {
        auto of = member.substr(0, member.rfind("::"));
        if (of.ends_with("::Inner")) of.remove_suffix(7);  // a subsystem's hidden side
        return LastOf(of);
    }
    std::string_view Name() const { return LastOf(member); }

private:
    static std::string_view LastOf(std::string_view name) {
        auto colon = name.rfind("::");
        return colon == name.npos ? name : name.substr(colon + 2);
    }
};

namespace walked {
/// Classes that some component derives from besides.
template <class C>
constexpr bool isComponents = std::is_base_of_v<Component, C>;

template <class C>
const void* OwnerOf([[maybe_unused]] Component* component) {
    if constexpr (isComponents<C>) {
        return dynamic_cast<C*>(component);
    } else if constexpr (std::is_same_v<C, World>) {
        return World::Exists() ? &World::Current() : nullptr;
    } else if constexpr (std::is_same_v<C, Scene>) {
        return World::Exists() ? &World::Current().ActiveScene() : nullptr;
    } else if constexpr (std::is_constructible_v<C, World&>) {
        return World::Exists() ? World::Current().Made<C>() : nullptr;
    } else if constexpr (requires { C::instance(); }) {
        if constexpr (std::is_pointer_v<decltype(C::instance())>)
            return C::instance();
        else
            return &C::instance();
    } else {
        static_assert(std::is_base_of_v<Counted, C>, "nobody knows where its instances are");
        return findOnlyInstance ? dynamic_cast<C*>(findOnlyInstance(TypeFor<C>())) : nullptr;
    }
}
template <class T>
const void* Owner(Component* component) {
    if constexpr (std::is_member_pointer_v<T>)
        return []<class C, class M>(M C::*, Component* of) { return OwnerOf<C>(of); }(T(), component);
    else
        return &WalkedCollection::first;  // static: anything but none
}
template <class T>
constexpr bool ofComponents = false;
template <class C, class M>
constexpr bool ofComponents<M C::*> = isComponents<C>;

template <class C, class M>
size_t CountOf(const void* owner, M C::*member) {
    return (static_cast<const C*>(owner)->*member).size();
}
template <class M>
size_t CountOf(const void*, M* collection) {
    return collection->size();
}

/// Named in an explicit instantiation, a private member may be used.
template <FixedName name, auto member>
struct Listed {
    static size_t Count(const void* owner) { return CountOf(owner, member); }
    static inline WalkedCollection entry{name.name, ofComponents<decltype(member)>, &Owner<decltype(member)>, &Count,
                                         WalkedCollection::first};
    static inline const bool listed = (WalkedCollection::first = &entry, true);
};
}  // namespace walked
}  // namespace engine

#define GROWS(member) template struct engine::walked::Listed<#member, &member>
