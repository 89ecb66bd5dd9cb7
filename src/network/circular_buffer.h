#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

/// A byte stream in one array, as up to two regions: A, the oldest bytes, and B, which starts at the beginning of the
/// array once writing has wrapped around and ends before A. Not safe for several threads.
/// Example: while (ring.GetSize() >= n) ring.Read(message, n);
class CircularBuffer {
public:
    void Allocate(size_t size);

    size_t GetAFreeSpace() const { return m_bufferEnd - m_regionAPointer - m_regionASize; }
    size_t GetSpaceBeforeA() const { return m_regionAPointer; }
    size_t GetBFreeSpace() const { return usesB_ ? m_regionAPointer - m_regionBSize : 0; }
    void AllocateB() { usesB_ = true; }
    /// The room for the next write; asking may switch writing over to region B.
    size_t GetSpace();
    size_t GetSize() const { return m_regionASize + m_regionBSize; }

    /// All or nothing.
    bool Write(const uint8_t* data, size_t bytes);
    bool Read(uint8_t* dest, size_t bytes);
    /// Copies the oldest bytes, at most as many as there are, without removing them; returns their number.
    size_t GetBuffFromAndLen(uint8_t* buff, size_t len) const;

    /// The same without copies: write into the room and commit, look at the front and skip.
    std::span<uint8_t> Room();
    void Commit(size_t bytes);
    /// The oldest `bytes` bytes where they lie, or none when they aren't in one piece.
    const uint8_t* Front(size_t bytes) const;
    bool Skip(size_t bytes);
    /// Moves everything to the beginning of the array, so that all free room is in one piece.
    void Compact();

private:
    std::unique_ptr<uint8_t[]> m_buffer;
    size_t m_bufferEnd = 0, m_regionAPointer = 0, m_regionASize = 0, m_regionBSize = 0;
    bool usesB_ = false;  // region B is in use, perhaps empty; it always starts at 0
};
