#pragma once
#include <cstdint>
#include <memory>
#include <vector>

namespace ZQ::Network {

/// A pool of small byte arrays in fixed sizes, for payloads that wait to be decoded. Safe for all threads.
class BufferHelper {
public:
    using Buffer = std::shared_ptr<std::vector<uint8_t>>;

    static constexpr uint32_t BUFF_SIZE[] = {32, 64, 128, 256, 512, 1024, 2048};
    static constexpr uint32_t BUFF_COUNT[] = {256, 128, 64, 32, 16, 8, 4};

    /// Fills the pool; the first `GetBuffer` does it too.
    static void Init();
    /// The first size that is at least `size`, or `size` itself when none is.
    static uint32_t FormatSize(uint32_t size);
    /// At least `size` bytes, zeroed. None when all arrays of that size and above are handed out; beyond the largest
    /// size an array of its own, which `ReleaseBuffer` leaves alone, and an error line.
    static Buffer GetBuffer(uint32_t size);
    static void ReleaseBuffer(const Buffer& buffer);
};

}  // namespace ZQ::Network
