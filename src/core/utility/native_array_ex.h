#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <vector>

/// Arrays of plain values whose owner counts the live elements himself.
/// Threads: one at a time.
/// Example: if (NativeArrayEx::RemoveAtSwapBack(trails, i, count--)) MoveFramesOfLastTrailTo(i);
namespace Framework {

class NativeArrayEx {
public:
    /// Keeps the old elements, new ones are zero. It never shrinks.
    template <class T>
    static void Resize(std::vector<T>& array, int32_t newSize) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (newSize > 0 && size_t(newSize) > array.size()) array.resize(size_t(newSize), T{});
    }
    /// Puts the last of `length` live elements in place of the one at `index`. False when there was nothing to move.
    template <class T>
    static bool RemoveAtSwapBack(std::vector<T>& array, int32_t index, int32_t length) {
        if (index < 0 || index >= length - 1 || size_t(length) > array.size()) return false;
        array[size_t(index)] = array[size_t(length) - 1];
        return true;
    }
};

}  // namespace Framework
