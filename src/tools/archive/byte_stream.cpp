/*
 * Keeps a growing buffer with a position, a used size and a capacity, and writes finished bytes to
 * a file. The buffer is either its own or borrowed from a caller; growing always ends in an own
 * one. Growth moves the bytes, so pointers into the buffer don't outlast a write.
 */
#include "tools/archive/byte_stream.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>

#include "engine/base/files.h"
#include "engine/base/log.h"

void CSerialzieStream::Reset(SerializeType type) {
    m_arType = type, m_nSize = m_nPos = 0;
    if (!own_) m_pData = nullptr, m_nSizeMax = 0;
}
void CSerialzieStream::Reset(SerializeType type, std::span<const uint8_t> bytes, bool copy) {
    // Drops a borrowed buffer and its capacity first; otherwise reserve could find it large
    // enough, and the copy would land in the caller's bytes.
    Reset(type);
    if (copy) {
        reserve(int64_t(bytes.size()));
        std::copy(bytes.begin(), bytes.end(), m_pData);
    } else {
        own_.reset();
        m_pData = const_cast<uint8_t*>(bytes.data());  // only read from
    }
    m_nSize = m_nSizeMax = int64_t(bytes.size());
}
int64_t CSerialzieStream::Read(void* buffer, int64_t count) {
    // A position past the end makes this negative, and nothing is read.
    count = std::min(count, m_nSize - m_nPos);
    if (count <= 0) return 0;
    std::memcpy(buffer, m_pData + m_nPos, size_t(count));
    m_nPos += count;
    return count;
}
void CSerialzieStream::Write(const void* buffer, int64_t count) {
    if (count <= 0) return;
    auto_grow(count);
    std::memcpy(m_pData + m_nPos, buffer, size_t(count));
    Wrote(count);
}
int64_t CSerialzieStream::Seek(int64_t offset, Origin origin) {
    int64_t place = origin == Origin::Begin ? offset : origin == Origin::Current ? m_nPos + offset : m_nSize - offset;
    // The limit is the capacity, not the size: with size 20 and capacity 4096, seeking to 50 while
    // writing makes the size 50. From the end, offsets count backwards.
    m_nPos = std::clamp<int64_t>(place, 0, m_nSizeMax);
    if (m_arType != SerializeType::read) m_nSize = std::max(m_nSize, m_nPos);
    return m_nPos;
}
void CSerialzieStream::SetLength(int64_t value) {
    m_nSize = std::clamp<int64_t>(value, 0, m_nSizeMax);
    m_nPos = std::min(m_nPos, m_nSize);
}
void CSerialzieStream::Grow(int64_t bytes) {
    // At least triples the capacity, so copies stay rare: 100 bytes into nothing reserve 4096, one
    // more byte into a full 4096 reserves 12288.
    reserve(std::max<int64_t>((bytes + 4095) / 4096 * 4096 + 2 * m_nSizeMax, 4096));
}
void CSerialzieStream::reserve(int64_t capacity) {
    if (capacity <= m_nSizeMax) return;
    std::unique_ptr<uint8_t, Free> grown(static_cast<uint8_t*>(std::calloc(size_t(capacity), 1)));
    if (!grown) throw std::bad_alloc();
    if (m_nSize > 0) std::memcpy(grown.get(), m_pData, size_t(m_nSize));
    // Frees the old buffer, so the copy has to come first.
    own_ = std::move(grown);
    m_pData = own_.get(), m_nSizeMax = capacity;
}

std::string ArchiveFile::ReadWhole() const {
    return engine::ReadFile(m_szFileName).value_or("");
}
bool ArchiveFile::FlushFile(std::string_view bytes) {
    if (IsLoading() || m_szFileName.empty()) return false;
    // The first write replaces the file, even with no bytes; later ones append. A failed first
    // write leaves m_bCreate unset, so the next try replaces again.
    bool first = m_arType == SerializeType::write && !m_bCreate;
    if (!first && bytes.empty()) return false;
    if (!(first ? engine::WriteFile(m_szFileName, bytes) : engine::AppendFile(m_szFileName, bytes))) {
        engine::Error("{} can't be written ({}); its {} bytes are kept for the next try", m_szFileName,
                      std::strerror(errno), bytes.size());
        return false;
    }
    return m_bCreate = true;
}
