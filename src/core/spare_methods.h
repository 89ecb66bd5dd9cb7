#pragma once
#include "engine/script/describe.h"

/// Empty methods that classes offer under fixed names, so that a patch can fill them while the game runs.
/// Example: DESCRIBE(UIManager) { ...; Core::SpareMethods(type); }
namespace ZQ::Core {

namespace detail {
template <class T>
void Spare(T&) {}
template <class T>
void SpareWithNumber(T&, const std::string&, int) {}
template <class T>
void SpareWithTable(T&, const engine::LuaTable&) {}
}  // namespace detail

template <class T>
void SpareMethods(engine::Describer<T>& type) {
    for (const char* number : {"", "1", "2", "3", "4", "5"}) {
        type.template Method<&detail::Spare<T>>(std::string("SpareFuncA") + number);
        type.template Method<&detail::SpareWithNumber<T>>(std::string("SpareFuncB") + number);
        type.template Method<&detail::SpareWithTable<T>>(std::string("SpareFuncC") + number);
    }
}
}  // namespace ZQ::Core
