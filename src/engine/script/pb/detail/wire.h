#pragma once
#include <cstdint>

/// The wire format's smallest pieces. Every read is bounded by `end`.
namespace engine::pb {

enum Wire : uint32_t {
    WireVarint = 0,
    WireFixed64 = 1,
    WireBytes = 2,
    WireGroup = 3,
    WireGroupEnd = 4,
    WireFixed32 = 5
};

/// A field's tag as it stands in a message, in the last `size` of eight bytes.
struct WrittenTag {
    uint64_t ending = 0;
    uint32_t size = 0;

    WrittenTag() = default;
    explicit WrittenTag(uint32_t tag) {
        for (; tag >= 0x80; tag >>= 7) Add(uint8_t(tag) | 0x80);
        Add(uint8_t(tag));
    }

private:
    void Add(uint8_t byte) {
        ending = ending >> 8 | uint64_t(byte) << 56;
        ++size;
    }
};

bool ReadLongVarint(const uint8_t*& p, const uint8_t* end, uint64_t& value);

/// False when the number is cut off or longer than ten bytes.
inline bool ReadVarint(const uint8_t*& p, const uint8_t* end, uint64_t& value) {
    if (p < end && *p < 0x80) [[likely]] {
        value = *p++;
        return true;
    }
    return ReadLongVarint(p, end, value);
}

}  // namespace engine::pb
