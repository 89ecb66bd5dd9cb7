#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>

namespace ZQ::Network {

/// A byte array that keeps its storage and never clears it: what a reused buffer needs.
class ByteBuffer {
public:
    ByteBuffer() = default;
    explicit ByteBuffer(size_t size) { Resize(size); }
    ByteBuffer(ByteBuffer&& other) noexcept { *this = std::move(other); }
    ByteBuffer& operator=(ByteBuffer&& other) noexcept {
        std::swap(storage_, other.storage_);
        std::swap(size, other.size);
        std::swap(capacity, other.capacity);
        return *this;
    }

    uint8_t* Data() { return storage_.get(); }
    const uint8_t* Data() const { return storage_.get(); }
    size_t Size() const { return size; }
    size_t Capacity() const { return capacity; }

    /// The first `keep` bytes stay; all others are undefined.
    void Resize(size_t newSize, size_t keep = 0) {
        if (newSize > capacity) {
            const size_t room = (newSize + 63) & ~size_t(63);
            auto bigger = std::make_unique_for_overwrite<uint8_t[]>(room);
            if (keep && size) std::memcpy(bigger.get(), storage_.get(), std::min(keep, size));
            storage_ = std::move(bigger);
            capacity = room;
        }
        size = newSize;
    }

private:
    std::unique_ptr<uint8_t[]> storage_;
    size_t size = 0, capacity = 0;
};

}  // namespace ZQ::Network
