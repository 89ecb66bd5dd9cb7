/*
 * Moves texts, byte fields and counts between memory and a byte stream, and ties that stream to a
 * file. Reading takes the whole file at the start; writing gathers bytes in memory until Flush
 * hands them to the file. Fields of a fixed width take up the same room whatever they hold, so
 * both directions must use the same widths in the same order.
 */
#include "tools/archive/binary_archive.h"

#include <algorithm>

#include "engine/base/text.h"

/// Bytes from a file as text: what is no UTF-8 shows as replacement characters.
static std::string TextFrom(const uint8_t* bytes, size_t size) {
    std::string text(reinterpret_cast<const char*>(bytes), size);
    return engine::IsUtf8(text) ? text : engine::Encode(engine::Decode(text));
}

CSerialize::CSerialize(SerializeType type, std::span<const uint8_t> bytes) : ArchiveFile(type) {
    ResetStream(type, bytes);
}
CSerialize::CSerialize(SerializeType type, std::string file) : ArchiveFile(type, std::move(file)) {
    m_arFile.Reset(type);
    if (!IsLoading()) return;
    std::string bytes = ReadWhole();
    // Copies, because the local string is gone when the constructor returns.
    m_arFile.Reset(type, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, true);
}
void CSerialize::ResetStream(SerializeType type) {
    m_arType = type, m_nVersion = 0;
    m_arFile.Reset(type);
}
void CSerialize::ResetStream(SerializeType type, std::span<const uint8_t> bytes) {
    m_arType = type, m_nVersion = 0;
    // IsLoading depends on the type set just above. A reader borrows the bytes, so the caller must
    // keep them alive; a writer gets its own copy.
    m_arFile.Reset(type, bytes, !IsLoading());
}
CSerialize& CSerialize::ReadStream(std::span<const uint8_t> bytes) {
    static CSerialize s_readAr(SerializeType::read);
    return s_readAr.ResetStream(SerializeType::read, bytes), s_readAr;
}
CSerialize& CSerialize::WriteStream() {
    static CSerialize s_writeAr(SerializeType::write);
    return s_writeAr.ResetStream(SerializeType::write), s_writeAr;
}
void CSerialize::Flush() {
    // The stream is flushed only after the file took the bytes, so a failed write loses nothing.
    if (FlushFile({reinterpret_cast<const char*>(GetBuffer()), size_t(GetBufferSize())})) m_arFile.Flush();
}
void CSerialize::Close() {
    Flush();
    Forget();
}
int32_t CSerialize::Count(size_t size) {
    // Starting from 0 makes a list empty when its count can't be read.
    int32_t count = IsLoading() ? 0 : int32_t(size);
    ReadWriteValue(count);
    return count < 0 || count > mostItems ? 0 : count;
}

std::string CSerialize::ReadString(const std::string& instead) {
    int32_t size = -1;
    Read(size);
    const uint8_t* bytes = m_arFile.Take(size);
    return bytes ? TextFrom(bytes, size_t(size)) : instead;
}
void CSerialize::ReadStringUTF8(std::string& text, int32_t width) {
    text.clear();
    if (width <= 0) return;
    if (auto* field = m_arFile.Take(width))
        text = TextFrom(field, size_t(std::find(field, field + width, 0) - field));
    else
        m_arFile.Pass(width);
}
void CSerialize::WriteStringUTF8(const std::string& text, int32_t width) {
    if (width <= 0) return;
    // Cuts or pads with zeros to exactly the width: at width 4, "ab" gets two zeros, and "abcdef"
    // becomes "abcd" with no zero at its end, which ReadStringUTF8 accepts.
    std::string field = text.substr(0, size_t(width));
    field.resize(size_t(width));
    PushTextString(field);
}
void CSerialize::ReadStringUTF32(std::string& text, int32_t width) {
    text.clear();
    if (width <= 0) return;
    const uint8_t* field = m_arFile.Take(int64_t(width) * 4);
    if (!field) return m_arFile.Pass(int64_t(width) * 4);
    for (int32_t i = 0; i < width; ++i) {
        char32_t letter;
        // Copied bytewise, as the field may start at an address that isn't aligned for char32_t.
        std::memcpy(&letter, field + i * size_t(4), 4);
        if (letter == 0) break;
        engine::AppendCodePoint(text, letter > 0x10FFFF || (letter >= 0xD800 && letter < 0xE000) ? 0xFFFD : letter);
    }
}
void CSerialize::WriteStringUTF32(const std::string& text, int32_t width) {
    if (width <= 0) return;
    std::u32string field = engine::Decode(text);
    field.resize(size_t(width));
    m_arFile.Write(field.data(), int64_t(width) * 4);
}
void CSerialize::ReadArray(std::vector<uint8_t>& bytes, int32_t width) {
    if (width <= 0) return;
    if (bytes.empty()) bytes.resize(size_t(width));
    m_arFile.Read(bytes.data(), std::min<int64_t>(width, int64_t(bytes.size())));
}
void CSerialize::WriteArray(const std::vector<uint8_t>& bytes, int32_t width) {
    if (width <= 0) return;
    // The smaller size keeps the end iterator within the array; resize then fills up with zeros.
    std::vector<uint8_t> field(bytes.begin(), bytes.begin() + std::min<int64_t>(width, int64_t(bytes.size())));
    field.resize(size_t(width));
    m_arFile.Write(field.data(), width);
}
