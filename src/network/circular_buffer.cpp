/*
 * Keeps a byte stream in one fixed array without moving bytes on each read. Writes go behind
 * region A until the room before A is the larger one, then into region B at the start of the
 * array. Reads drain A first, and once it is empty B takes its place. The functions that copy are
 * built on those that don't: `Write` on `Room` and `Commit`, `Read` on `Skip`.
 */
#include "network/circular_buffer.h"

#include <algorithm>
#include <cstring>

void CircularBuffer::Allocate(size_t size) {
    m_buffer = std::make_unique_for_overwrite<uint8_t[]>(size);
    m_bufferEnd = size;
    m_regionAPointer = m_regionASize = m_regionBSize = 0;
    usesB_ = false;
}

size_t CircularBuffer::GetSpace() {
    // With 100 bytes, A at 60 and 20 long, 20 are free behind A and 60 before it, so writing moves
    // to B. It stays there until A is used up or `Compact` runs, since bytes put behind A now
    // would be read before B's older ones.
    if (!usesB_ && GetAFreeSpace() < m_regionAPointer) AllocateB();
    return usesB_ ? GetBFreeSpace() : GetAFreeSpace();
}

std::span<uint8_t> CircularBuffer::Room() {
    // Asked first, because the answer may change the region from which the address below is worked
    // out.
    const size_t space = GetSpace();
    return {m_buffer.get() + (usesB_ ? m_regionBSize : m_regionAPointer + m_regionASize), space};
}

// `bytes` may not exceed the last `Room`, and no `Skip` or `Compact` may come in between: they can
// end region B, and the count would go to the wrong region.
void CircularBuffer::Commit(size_t bytes) {
    (usesB_ ? m_regionBSize : m_regionASize) += bytes;
}

bool CircularBuffer::Write(const uint8_t* data, size_t bytes) {
    const auto room = Room();
    if (!m_buffer || bytes > room.size()) return false;
    if (bytes) std::memcpy(room.data(), data, bytes);
    Commit(bytes);
    return true;
}

size_t CircularBuffer::GetBuffFromAndLen(uint8_t* buff, size_t len) const {
    len = std::min(len, GetSize());
    const size_t fromA = std::min(len, m_regionASize);
    if (fromA) std::memcpy(buff, m_buffer.get() + m_regionAPointer, fromA);
    if (len > fromA) std::memcpy(buff + fromA, m_buffer.get(), len - fromA);
    return len;
}

const uint8_t* CircularBuffer::Front(size_t bytes) const {
    return m_buffer && bytes <= m_regionASize ? m_buffer.get() + m_regionAPointer : nullptr;
}

bool CircularBuffer::Skip(size_t bytes) {
    if (!m_buffer || bytes > GetSize()) return false;
    const size_t fromA = std::min(bytes, m_regionASize), fromB = bytes - fromA;
    m_regionAPointer += fromA;
    m_regionASize -= fromA;
    // B becomes the new A and must start at 0. With A 20 and B 30 long, skipping 25 takes 5 from
    // B, and its other 25 bytes move down. With B empty, the whole array is free again.
    if (m_regionASize == 0) {
        m_regionASize = m_regionBSize - fromB;
        if (fromB && m_regionASize) std::memmove(m_buffer.get(), m_buffer.get() + fromB, m_regionASize);
        m_regionAPointer = m_regionBSize = 0;
        usesB_ = false;
    }
    return true;
}

bool CircularBuffer::Read(uint8_t* dest, size_t bytes) {
    // Checked before copying, as the copy below would quietly shorten a request that is too long.
    if (!m_buffer || bytes > GetSize()) return false;
    GetBuffFromAndLen(dest, bytes);
    return Skip(bytes);
}

void CircularBuffer::Compact() {
    if (m_regionAPointer == 0 && !usesB_) return;
    uint8_t* start = m_buffer.get();
    // Rotating swaps the two regions in place: with A at 60, 20 long, and B 30 long, A lands at 0
    // to 19, B at 20 to 49, and the gap follows them.
    if (m_regionBSize)
        std::rotate(start, start + m_regionAPointer, start + m_regionAPointer + m_regionASize);
    else
        std::memmove(start, start + m_regionAPointer, m_regionASize);
    m_regionASize += m_regionBSize;
    m_regionAPointer = m_regionBSize = 0;
    usesB_ = false;
}
