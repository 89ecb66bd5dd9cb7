#pragma once
#include <string_view>

#include "engine/base/log.h"

namespace engine {

/// Cuts a number that scripts and content set freely to a bound far above what any game needs. One warning names the
/// bound; the number has it from then on.
/// Example: Limit(greaterCount, 1000, "YunShiYu.greaterCount");
template <class T>
void Limit(T& value, T most, std::string_view what) {
    if (!(value > most)) return;
    Warn("{} = {} is too much: {} it is", what, value, most);
    value = most;
}
}  // namespace engine
