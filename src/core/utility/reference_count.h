#pragma once
#include <cstdint>
#include <utility>

/// Holds an object with a count of its uses. Nothing happens at zero, and the count may go below: what becomes of the
/// object is its owner's affair.
/// Threads: one at a time.
namespace ZQ::Utility {

template <class T>
class ReferenceCount {
public:
    explicit ReferenceCount(T obj) : refObj(std::move(obj)) {}
    T refObj;
    int32_t refCount = 1;

    void IncRef() { ++refCount; }
    void DecRef() { --refCount; }
    bool HasRef() const { return refCount > 0; }
    /// Takes over the count, not the object.
    template <class U>
    void Copy(const ReferenceCount<U>& rc) {
        refCount = rc.refCount;
    }
};

}  // namespace ZQ::Utility
