/*
 * Lends out zeroed byte arrays from a shared pool that is filled once. Each size class moves its
 * arrays between a list of free ones and a list of lent ones, under one lock for the whole pool.
 * Both the lookup by size and the search for a free array rely on `BUFF_SIZE` being in ascending
 * order.
 */
#include "network/buffer_helper.h"

#include <algorithm>
#include <iterator>
#include <mutex>

#include "network/detail/log.h"

namespace ZQ::Network {

struct BufferClass {
    std::vector<BufferHelper::Buffer> validList, inUseList;
};

struct BufferPool {
    std::mutex lock;
    BufferClass classes[std::size(BufferHelper::BUFF_SIZE)];

    BufferPool() {
        // Each class takes 8192 bytes, from 256 arrays of 32 to 4 of 2048. The lent list never
        // outgrows its reserve, since lent arrays come from the free list alone.
        for (size_t i = 0; i < std::size(classes); ++i) {
            classes[i].inUseList.reserve(BufferHelper::BUFF_COUNT[i]);
            for (uint32_t n = 0; n < BufferHelper::BUFF_COUNT[i]; ++n)
                classes[i].validList.push_back(std::make_shared<std::vector<uint8_t>>(BufferHelper::BUFF_SIZE[i]));
        }
    }
};

static BufferPool& SharedBufferPool() {
    static auto* pool = new BufferPool;  // never destroyed: the network thread may outlive the statics
    return *pool;
}

void BufferHelper::Init() {
    SharedBufferPool();
}

uint32_t BufferHelper::FormatSize(uint32_t size) {
    // 33 gives 64, 64 stays 64, and 3000 stays 3000.
    const auto found = std::lower_bound(std::begin(BUFF_SIZE), std::end(BUFF_SIZE), size);
    return found == std::end(BUFF_SIZE) ? size : *found;
}

BufferHelper::Buffer BufferHelper::GetBuffer(uint32_t size) {
    constexpr uint32_t largest = BUFF_SIZE[std::size(BUFF_SIZE) - 1];
    if (size > largest) {
        LogFault("There's a server pack larger than {} : {}", largest, size);
        return std::make_shared<std::vector<uint8_t>>(size);
    }
    BufferPool& pool = SharedBufferPool();
    std::lock_guard hold(pool.lock);
    for (size_t i = 0; i < std::size(BUFF_SIZE); ++i) {
        BufferClass& kind = pool.classes[i];
        // An exhausted class passes the request upwards: 100 bytes normally get an array of 128,
        // or one of 256 when all 64 of those are out.
        if (BUFF_SIZE[i] < size || kind.validList.empty()) continue;
        Buffer buffer = std::move(kind.validList.back());
        kind.validList.pop_back();
        kind.inUseList.push_back(buffer);
        std::fill(buffer->begin(), buffer->end(), uint8_t(0));
        return buffer;
    }
    return nullptr;
}

void BufferHelper::ReleaseBuffer(const Buffer& buffer) {
    if (!buffer) return;
    // The class follows from the array's present size, not from the size once asked for, so a
    // holder must not resize it.
    const auto size = std::find(std::begin(BUFF_SIZE), std::end(BUFF_SIZE), buffer->size());
    if (size == std::end(BUFF_SIZE)) return;
    BufferPool& pool = SharedBufferPool();
    std::lock_guard hold(pool.lock);
    BufferClass& kind = pool.classes[size - std::begin(BUFF_SIZE)];
    const auto found = std::find(kind.inUseList.begin(), kind.inUseList.end(), buffer);
    // A second release ends here; otherwise the same array could be lent to two holders at once.
    if (found == kind.inUseList.end()) return;
    std::iter_swap(found, kind.inUseList.end() - 1);
    kind.validList.push_back(std::move(kind.inUseList.back()));
    kind.inUseList.pop_back();
}

}  // namespace ZQ::Network
