#pragma once
#include <array>
#include <cstring>
#include <vector>

#include "engine/base/maths.h"
#include "tools/archive/byte_stream.h"
#include "tools/archive/items.h"

/// Records as bytes, little-endian, without names: one routine of a record serves both directions, in the order of its
/// calls. What can't be read leaves its target alone; texts and arrays become empty. Empty arrays and missing ones are
/// the same.
/// Example:
///     struct Lamp : ISerializable {
///         float range = 5;
///         void Serialize(CSerialize& ar) override { ar.ReadWriteValue(range); }
///     };
///     CSerialize file(SerializeType::write, "lamps.bin");
///     file.ReadWriteValue(lamp);                          // written when `file` closes or ends
/// One thread. See `ArchiveFile` for files.

struct Color32 {
    uint8_t r = 0, g = 0, b = 0, a = 0;
    friend bool operator==(const Color32&, const Color32&) = default;
};

class CSerialize;
class ISerializable {
public:
    virtual ~ISerializable() = default;
    virtual void Serialize(CSerialize& ar) = 0;
};

class CSerialize : public ArchiveFile {
public:
    explicit CSerialize(SerializeType type) : ArchiveFile(type) { m_arFile.Reset(type); }
    /// Reads the bytes where they are; in the other directions it writes over a copy.
    CSerialize(SerializeType type, std::span<const uint8_t> bytes);
    CSerialize(SerializeType type, std::string file);
    ~CSerialize() { Close(); }
    /// Empty again, with version 0.
    void ResetStream(SerializeType type);
    void ResetStream(SerializeType type, std::span<const uint8_t> bytes);
    /// One shared archive for each direction; its user is through before the next call.
    static CSerialize& ReadStream(std::span<const uint8_t> bytes);
    static CSerialize& WriteStream();

    const uint8_t* GetBuffer() const { return m_arFile.GetBuffer(); }
    int64_t GetBufferSize() const { return m_arFile.Position(); }
    std::span<const uint8_t> Written() const { return {GetBuffer(), size_t(GetBufferSize())}; }
    CSerialzieStream& Stream() { return m_arFile; }
    void Flush();
    /// Flushes, lets go of the file, and reads from then on.
    void Close();

    // --- numbers, texts, geometry, and arrays of these ---
    template <class T>
    void Read(T& value);
    template <class T>
    void Write(const T& value);
    /// Records, values, or none yet: an empty pointer to a record gets one.
    template <class T>
    void ReadWriteValue(T& value);
    template <class T, class Callback>
    void ReadWriteValue(T& value, Callback callback) {
        tools::FillEmpty(value);
        callback(*this, value);
    }
    uint8_t ReadByte(uint8_t instead = 0) { return ReadOr(instead); }
    bool ReadBool(bool instead = false) { return ReadOr(instead); }
    int16_t ReadInt16(int16_t instead = 0) { return ReadOr(instead); }
    int32_t ReadInt32(int32_t instead = 0) { return ReadOr(instead); }
    float ReadFloat(float instead = 0) { return ReadOr(instead); }
    /// `instead` when there is no whole text.
    std::string ReadString(const std::string& instead = {});

    // --- fields of a fixed width, without a count; too long a text is cut ---
    void ReadStringUTF8(std::string& text, int32_t width);
    void WriteStringUTF8(const std::string& text, int32_t width);
    void ReadWriteStringUTF8(std::string& text, int32_t width) {
        IsLoading() ? ReadStringUTF8(text, width) : WriteStringUTF8(text, width);
    }
    void ReadStringUTF32(std::string& text, int32_t width);  // in characters
    void WriteStringUTF32(const std::string& text, int32_t width);
    void ReadWriteStringUTF32(std::string& text, int32_t width) {
        IsLoading() ? ReadStringUTF32(text, width) : WriteStringUTF32(text, width);
    }
    /// Into the bytes that are there; an empty array gets `width` of them first.
    void ReadArray(std::vector<uint8_t>& bytes, int32_t width);
    void WriteArray(const std::vector<uint8_t>& bytes, int32_t width);
    void ReadWriteArray(std::vector<uint8_t>& bytes, int32_t width) {
        IsLoading() ? ReadArray(bytes, width) : WriteArray(bytes, width);
    }
    void PushTextString(std::string_view bytes) { m_arFile.Write(bytes.data(), int64_t(bytes.size())); }

    // --- lists and maps of anything: a count, then the callback for each ---
    /// Elements that are pointers are made; one that the callback empties is left out.
    template <class T, class Callback>
    void SerializeArray(std::vector<T>& list, Callback callback) {
        tools::SerializeList(*this, Count(list.size()), list, callback);
    }
    /// The count alone.
    template <class T>
    void SerializeArray(std::vector<T>& array) {
        int32_t count = Count(array.size());
        if (IsLoading()) array.clear(), array.resize(size_t(count));
    }
    template <class T>
    void SerializeObjectArray(std::vector<T>& records) {
        SerializeArray(records, [](CSerialize& ar, T& record) { ar.ReadWriteValue(record); });
    }
    template <class T>
    void SerializeStructArray(std::vector<T>& records) {
        SerializeObjectArray(records);
    }
    template <class T>
    void SerializeBaseArray(std::vector<T>& values) {
        SerializeObjectArray(values);
    }
    /// Any map with `insert_or_assign`, in its own order; the callback gets key and value.
    template <class Map, class Callback>
    void SerializeDictionary(Map& map, Callback callback) {
        tools::SerializeMap(*this, Count(map.size()), map, callback);
    }

private:
    int32_t Count(size_t size);
    template <class T>
    T ReadOr(T value) {
        return Read(value), value;
    }
    template <class T>
    void ReadList(std::vector<T>& list);

    class Bytes : public CSerialzieStream {
    public:
        using CSerialzieStream::Take;
        void Pass(int64_t bytes) { m_nPos += bytes; }  // even past the end
    } m_arFile;
};

// --- how the templates work -----------------------------------------------------------------------------------------

template <class T>
void CSerialize::Read(T& value) {
    if constexpr (std::is_same_v<T, bool>) {
        if (auto* at = m_arFile.Take(1)) value = *at != 0;
    } else if constexpr (std::is_arithmetic_v<T>) {
        if (auto* at = m_arFile.Take(sizeof(T))) std::memcpy(&value, at, sizeof(T));
    } else if constexpr (std::is_same_v<T, std::string>) {
        value = ReadString();
    } else if constexpr (std::is_same_v<T, engine::vec3>) {
        Read(value.x), Read(value.y), Read(value.z);
    } else if constexpr (std::is_same_v<T, engine::quat>) {
        Read(value.x), Read(value.y), Read(value.z), Read(value.w);
    } else if constexpr (std::is_same_v<T, engine::Rect>) {
        std::array<float, 4> edge{};
        for (float& one : edge) Read(one);
        value = {edge[0], edge[1], edge[2] - edge[0], edge[3] - edge[1]};
    } else if constexpr (std::is_same_v<T, engine::Bounds>) {
        value = {};
        Read(value.min), Read(value.max);
    } else if constexpr (std::is_same_v<T, Color32>) {
        if (auto* at = m_arFile.Take(4)) value = {at[1], at[2], at[3], at[0]};
    } else {
        static_assert(tools::isArray<T>, "this can't be read; give a callback");
        ReadList(value);
    }
}
template <class T>
void CSerialize::Write(const T& value) {
    if constexpr (std::is_same_v<T, bool>) {
        Write(uint8_t(value));
    } else if constexpr (std::is_arithmetic_v<T>) {
        m_arFile.Write(&value, sizeof(T));
    } else if constexpr (std::is_same_v<T, std::string>) {
        Write(int32_t(value.size()));
        PushTextString(value);
    } else if constexpr (std::is_same_v<T, engine::vec3>) {
        Write(value.x), Write(value.y), Write(value.z);
    } else if constexpr (std::is_same_v<T, engine::quat>) {
        Write(value.x), Write(value.y), Write(value.z), Write(value.w);
    } else if constexpr (std::is_same_v<T, engine::Rect>) {
        Write(value.x), Write(value.y), Write(value.x + value.width), Write(value.y + value.height);
    } else if constexpr (std::is_same_v<T, engine::Bounds>) {
        Write(value.min), Write(value.max);
    } else if constexpr (std::is_same_v<T, Color32>) {
        Write(value.a), Write(value.r), Write(value.g), Write(value.b);
    } else {
        static_assert(tools::isArray<T>, "this can't be written; give a callback");
        using Element = typename T::value_type;
        Write(int32_t(value.size()));
        if constexpr (std::is_arithmetic_v<Element>)
            m_arFile.Write(value.data(), int64_t(value.size() * sizeof(Element)));
        else
            for (const Element& element : value) Write(element);
    }
}
template <class T>
void CSerialize::ReadList(std::vector<T>& list) {
    list.clear();
    int32_t count = ReadInt32();
    constexpr int64_t smallest = std::is_same_v<T, std::string> ? 4 : std::is_same_v<T, Color32> ? 4 : sizeof(T);
    if (count <= 0 || count * smallest > m_arFile.Capacity()) return;
    if constexpr (std::is_arithmetic_v<T>) {
        if (auto* at = m_arFile.Take(count * smallest)) tools::CopyNumbers(at, size_t(count), list);
    } else {
        if (std::is_same_v<T, Color32> && count * smallest > m_arFile.Capacity() - m_arFile.Position()) return;
        list.resize(size_t(count));
        for (T& element : list) Read(element);
    }
}
template <class T>
void CSerialize::ReadWriteValue(T& value) {
    tools::FillEmpty(value);
    if constexpr (std::is_base_of_v<ISerializable, T>)
        value.Serialize(*this);
    else if constexpr (requires { value->Serialize(*this); })
        value->Serialize(*this);
    else if (IsLoading())
        Read(value);
    else
        Write(value);
}
