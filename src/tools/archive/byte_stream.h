#pragma once
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <string_view>

/// What both archives stand on: bytes in memory that grow, and the file that they come from or go to. One thread.
enum class SerializeType : int32_t { read, write, append };

/// Bytes with a position. Nothing is read past the capacity; a failed read moves nothing.
class CSerialzieStream {
public:
    /// Nothing in it; a buffer of its own and its capacity stay.
    void Reset(SerializeType type);
    /// Reads the caller's bytes themselves, which stay there meanwhile; writes over a copy.
    void Reset(SerializeType type, std::span<const uint8_t> bytes, bool copy);

    /// Answers how many there were.
    int64_t Read(void* buffer, int64_t count);
    void Write(const void* buffer, int64_t count);
    enum class Origin { Begin, Current, End };
    /// From the end it counts backwards. Answers the new position, which stays within the capacity.
    int64_t Seek(int64_t offset, Origin origin);
    int64_t Position() const { return m_nPos; }
    int64_t Length() const { return m_nSize; }
    int64_t Capacity() const { return m_nSizeMax; }
    void SetLength(int64_t value);
    void Flush() { m_nSize = m_nPos = 0; }
    const uint8_t* GetBuffer() const { return m_pData; }

    void reserve(int64_t capacity);
    /// Room for that many bytes from the position on.
    void auto_grow(int64_t bytes) {
        if (m_nPos + bytes > m_nSizeMax) Grow(bytes);
    }

protected:
    void Grow(int64_t bytes);
    void Wrote(int64_t bytes) {
        m_nPos += bytes;
        if (m_nPos > m_nSize) m_nSize = m_nPos;
    }
    /// The next bytes, passed over; none when there are fewer.
    const uint8_t* Take(int64_t bytes) {
        if (bytes < 0 || bytes > m_nSizeMax - m_nPos) return nullptr;
        return m_nPos += bytes, m_pData + m_nPos - bytes;
    }

    uint8_t* m_pData = nullptr;  // its own memory, or the caller's
    int64_t m_nSize = 0, m_nSizeMax = 0, m_nPos = 0;
    SerializeType m_arType = SerializeType::read;

private:
    struct Free {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };
    std::unique_ptr<uint8_t, Free> own_;
};

/// The direction of an archive, its records' version, and its file. The first flush of `write` replaces the file as a
/// whole, later ones and `append` add to it. What can't be written is complained of in the log and kept for the next
/// flush.
class ArchiveFile {
public:
    static constexpr int32_t mostItems = 1 << 20;  // a larger count in a file is damage, and read as none
    void SetVersion(int32_t version) { m_nVersion = version; }
    int32_t GetVersion() const { return m_nVersion; }
    bool IsLoading() const { return m_arType == SerializeType::read; }

protected:
    explicit ArchiveFile(SerializeType type, std::string file = {}) : m_arType(type), m_szFileName(std::move(file)) {}
    ArchiveFile(const ArchiveFile&) = delete;
    std::string ReadWhole() const;
    /// True when the stream may be emptied.
    bool FlushFile(std::string_view bytes);
    void Forget() { m_bCreate = false, m_arType = SerializeType::read, m_szFileName.clear(); }

    SerializeType m_arType;
    std::string m_szFileName;
    int32_t m_nVersion = 0;
    bool m_bCreate = false;  // the first flush has made the file
};
