#pragma once
#include <vector>

#include "engine/base/maths.h"
#include "tools/archive/byte_stream.h"
#include "tools/archive/items.h"
#include "tools/number_text.h"

/// Records as lines "name:value", which people can read and change:
///     pos:1,2.5,-3
///     names:crate\, old,barrel     // the rest of a line may be a comment, when another value follows
/// Names are for people only: values are read in the order in which they were written. What can't be read is 0, false,
/// or empty. Blanks at the end of a text, and empty texts inside of lists, are lost.
/// Example:
///     SerializeText file(SerializeType::write, "lamps.txt");
///     file.ReadWriteValue("range", lamp.range);
/// One thread. See `ArchiveFile` for files.

class CSerialzieTextStream : public CSerialzieStream {
public:
    // --- lines ---
    void WriteHeader(std::string_view name);
    /// The text as it has to stand in a file.
    void push_string(std::string_view text);
    template <class T>
    void push_number(T value) {
        auto_grow(32);
        char* at = reinterpret_cast<char*>(m_pData + m_nPos);
        Wrote(tools::WriteNumber(at, value) - at);
    }
    void Plain(char separator) { Write(&separator, 1); }
    void EndLine() { Write("\r\n", 2); }

    void readHeadstring();
    /// One value; `Ended` tells whether its line is over.
    const std::string& readString();
    bool Ended() const { return m_bEndLine || m_nPos >= m_nSize; }

private:
    std::string temp;
    bool m_bEndLine = false;
};

class SerializeText : public ArchiveFile {
public:
    explicit SerializeText(SerializeType type) : ArchiveFile(type) { m_arFile.Reset(type); }
    /// A copy of the bytes, in every direction.
    SerializeText(SerializeType type, std::span<const uint8_t> text);
    SerializeText(SerializeType type, std::string file);
    ~SerializeText() { Close(); }

    std::string_view GetBuffer() const {
        return {reinterpret_cast<const char*>(m_arFile.GetBuffer()), size_t(m_arFile.Length())};
    }
    int64_t GetBufferSize() const { return m_arFile.Length(); }
    void Flush();
    void Close();

    /// Numbers, texts, geometry, and lists of whole numbers or texts.
    template <class T>
    void Read(std::string_view name, T& value);
    template <class T>
    void Write(std::string_view name, const T& value);
    template <class T>
    void ReadWriteValue(std::string_view name, T& value) {
        IsLoading() ? Read(name, value) : Write(name, value);
    }
    /// A line with the count, then the callback for each; see CSerialize.
    template <class T, class Callback>
    requires std::is_invocable_v<Callback, SerializeText&, T&>
    void SerializeArray(std::string_view name, std::vector<T>& list, Callback callback) {
        tools::SerializeList(*this, Count(name, list.size()), list, callback);
    }
    template <class T>
    void SerializeArray(std::string_view name, std::vector<T>& array) {
        int32_t count = Count(name, array.size());
        if (IsLoading()) array.clear(), array.resize(size_t(count));
    }
    /// Each text in a line of its own, named `key`.
    void SerializeArray(std::string_view name, std::vector<std::string>& texts, std::string_view key) {
        SerializeArray(name, texts, [&](SerializeText& ar, std::string& text) { ar.ReadWriteValue(key, text); });
    }
    template <class Map, class Callback>
    void SerializeDictionary(std::string_view name, Map& map, Callback callback) {
        tools::SerializeMap(*this, Count(name, map.size()), map, callback);
    }

private:
    int32_t Count(std::string_view name, size_t size);
    template <class T>
    void Part(T& value);  // the next value of the line
    template <class T>
    void Put(const T& value);
    template <class... T>
    void PutAll(char separator, const T&... values) {
        const char* between = "";
        ((*between ? m_arFile.Plain(separator) : void(), between = ",", Put(values)), ...);
    }
    CSerialzieTextStream m_arFile;
};

// --- how the templates work -----------------------------------------------------------------------------------------

namespace tools {
bool BoolFrom(const std::string& text);
int32_t WholeFrom(const std::string& text);
double NumberFrom(const std::string& text);
float SingleFrom(const std::string& text);
}  // namespace tools

template <class T>
void SerializeText::Part(T& value) {
    if constexpr (std::is_same_v<T, engine::vec3>) {
        Part(value.x), Part(value.y), Part(value.z);
    } else {
        const std::string& text = m_arFile.readString();
        if constexpr (std::is_same_v<T, std::string>)
            value = text;
        else if constexpr (std::is_same_v<T, bool>)
            value = tools::BoolFrom(text);
        else if constexpr (std::is_integral_v<T> && sizeof(T) <= 4)
            value = T(tools::WholeFrom(text));
        else if constexpr (std::is_same_v<T, float>)
            value = tools::SingleFrom(text);
        else if constexpr (std::is_same_v<T, double>)
            value = tools::NumberFrom(text);
        else
            static_assert(!sizeof(T), "this can't be read; give a callback");
    }
}
template <class T>
void SerializeText::Read(std::string_view, T& value) {
    m_arFile.readHeadstring();
    if constexpr (std::is_same_v<T, engine::quat>) {
        Part(value.x), Part(value.y), Part(value.z), Part(value.w);
    } else if constexpr (std::is_same_v<T, engine::Rect>) {
        float edge[4];
        for (float& one : edge) Part(one);
        value = {edge[0], edge[1], edge[2] - edge[0], edge[3] - edge[1]};
    } else if constexpr (std::is_same_v<T, engine::Bounds>) {
        Part(value.min), Part(value.max);
    } else if constexpr (tools::isArray<T>) {
        value.clear();
        do {
            typename T::value_type element{};
            std::string text = m_arFile.readString();
            if (text.empty() && m_arFile.Ended()) break;
            if constexpr (std::is_same_v<decltype(element), std::string>)
                element = std::move(text);
            else
                element = tools::WholeFrom(text);
            value.push_back(std::move(element));
        } while (!m_arFile.Ended());
    } else {
        Part(value);
    }
}
template <class T>
void SerializeText::Put(const T& value) {
    if constexpr (std::is_same_v<T, bool>)
        m_arFile.Write(value ? "True" : "False", value ? 4 : 5);
    else if constexpr (std::is_same_v<T, std::string>)
        m_arFile.push_string(value);
    else
        m_arFile.push_number(value);
}
template <class T>
void SerializeText::Write(std::string_view name, const T& value) {
    m_arFile.WriteHeader(name);
    if constexpr (std::is_same_v<T, engine::vec3>) {
        PutAll(',', value.x, value.y, value.z);
    } else if constexpr (std::is_same_v<T, engine::quat>) {
        PutAll(',', value.x, value.y, value.z, value.w), m_arFile.Plain(';');
    } else if constexpr (std::is_same_v<T, engine::Rect>) {
        PutAll(',', value.x, value.y, value.x + value.width, value.y + value.height);
    } else if constexpr (std::is_same_v<T, engine::Bounds>) {
        PutAll(',', value.min.x, value.min.y, value.min.z), m_arFile.Plain(';');
        PutAll(',', value.max.x, value.max.y, value.max.z);
    } else if constexpr (tools::isArray<T>) {
        for (size_t i = 0; i < value.size(); ++i) {
            if (i > 0) m_arFile.Plain(',');
            Put(value[i]);
        }
    } else {
        Put(value);
    }
    m_arFile.EndLine();
}
