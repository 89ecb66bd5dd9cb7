/*
 * Turns values into lines of text and back. When loading, SerializeText fills its stream from
 * memory or a whole file; otherwise it collects text there until Flush. To read, readHeadstring
 * passes over a name, readString cuts out one value after another, and the functions in `tools`
 * make numbers of them. Names aren't compared, so reads must follow the order of the writes.
 */
#include "tools/archive/text_archive.h"

#include "engine/base/text.h"

// --- lines -----------------------------------------------------------------------------------------------------------

void CSerialzieTextStream::WriteHeader(std::string_view name) {
    Write(name.data(), int64_t(name.size()));
    Plain(':');
}
/// The reader takes a letter behind a backslash as it is. Separators and line ends need one, the second of two slashes,
/// which would begin a comment, and a blank that begins a text.
void CSerialzieTextStream::push_string(std::string_view text) {
    size_t done = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        bool special = c == ',' || c == ';' || c == '\\' || c == '\t' || c == '\r' || c == '\n' ||
                       (c == ' ' && i == 0) || (c == '/' && i > 0 && text[i - 1] == '/');
        if (!special) continue;
        Write(text.data() + done, int64_t(i - done));
        Plain('\\');
        // The character itself opens the next run: `a,b` goes out as `a`, a backslash, then `,b`.
        done = i;
    }
    Write(text.data() + done, int64_t(text.size() - done));
}

void CSerialzieTextStream::readHeadstring() {
    m_bEndLine = false;
    while (m_nPos < m_nSize && m_pData[m_nPos++] != ':') {
    }
}
// Answers a buffer that the next call overwrites, so callers copy or convert it first. Separators
// before a value are passed over: in `1,,2` the second call answers 2.
const std::string& CSerialzieTextStream::readString() {
    temp.clear();
    m_bEndLine = false;
    auto next = [&] { return m_nPos < m_nSize ? int(m_pData[m_nPos]) : -1; };
    while (m_nPos < m_nSize) {
        char c = char(m_pData[m_nPos++]);
        if (c == '\t' || (c == ' ' && temp.empty())) continue;
        if (c == '\\') {
            if (m_nPos < m_nSize) temp += char(m_pData[m_nPos++]);
            continue;
        }
        if (c == '/' && next() == '/') {  // what follows in the next line belongs to this value
            while (m_nPos < m_nSize && next() != '\r' && next() != '\n') ++m_nPos;
            if (next() == '\r')
                ++m_nPos, m_nPos += next() == '\n';
            else if (next() == '\n')
                ++m_nPos;
            if (m_nPos >= m_nSize) break;
            c = char(m_pData[m_nPos++]);
        }
        if (c == '\r' || c == '\n') {
            if (c == '\r' && next() == '\n') ++m_nPos;
            m_bEndLine = true;
            break;
        }
        if (c != ',' && c != ';')
            temp += c;
        else if (!temp.empty())
            break;
    }
    // With nothing but blanks, find_last_not_of answers npos, and npos + 1 is 0, so the text
    // becomes empty.
    temp.resize(temp.find_last_not_of(' ') + 1);
    if (!engine::IsUtf8(temp)) temp = engine::Encode(engine::Decode(temp));
    return temp;
}

// --- values ----------------------------------------------------------------------------------------------------------

namespace tools {
int32_t WholeFrom(const std::string& text) {
    int32_t value = 0;
    return engine::Parse(text, value), value;
}
double NumberFrom(const std::string& text) {
    double value = 0;
    return engine::Parse(text, value), value;
}
float SingleFrom(const std::string& text) {
    float value = 0;
    return engine::Parse(text, value), value;
}
bool BoolFrom(const std::string& text) {
    // Takes `True`, as Put writes it, and numbers as well: 2 is true, 0 is false.
    return engine::EqualNoCase(text, "true") || WholeFrom(text) != 0;
}
}  // namespace tools

SerializeText::SerializeText(SerializeType type, std::span<const uint8_t> text) : ArchiveFile(type) {
    m_arFile.Reset(type, text, true);
}
SerializeText::SerializeText(SerializeType type, std::string file) : ArchiveFile(type, std::move(file)) {
    m_arFile.Reset(type);
    if (!IsLoading()) return;
    std::string text = ReadWhole();
    // Has to be a copy, as `text` is gone when the constructor ends.
    m_arFile.Reset(type, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}, true);
}
void SerializeText::Flush() {
    if (FlushFile(GetBuffer())) m_arFile.Flush();
}
void SerializeText::Close() {
    // Comes after Flush, since it clears the file name and turns the direction to read.
    Flush();
    Forget();
}
// When loading, the file's count replaces `size`; below 0 or above 1048576 it becomes 0, and the
// list comes out empty.
int32_t SerializeText::Count(std::string_view name, size_t size) {
    int32_t count = int32_t(size);
    ReadWriteValue(name, count);
    return count < 0 || count > mostItems ? 0 : count;
}
