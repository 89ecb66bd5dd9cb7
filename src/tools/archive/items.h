#pragma once
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

/// How both archives treat lists and maps of anything.
namespace tools {

template <class T>
constexpr bool isPointer = requires(T value) {
    typename T::element_type;
    value = nullptr;
};
template <class T>
constexpr bool isArray = false;
template <class T>
constexpr bool isArray<std::vector<T>> = true;

/// A pointer that holds nothing gets something new.
template <class T>
void FillEmpty(T& value) {
    if constexpr (isPointer<T>)
        if (!value) value = T(new typename T::element_type);
}
template <class T>
bool IsEmpty(const T& value) {
    if constexpr (isPointer<T>) return !value;
    return false;
}

template <class Archive, class T, class Callback>
void SerializeList(Archive& archive, int32_t count, std::vector<T>& list, Callback callback) {
    if (!archive.IsLoading()) {
        for (T& element : list) callback(archive, element);
        return;
    }
    list.clear();
    for (int32_t i = 0; i < count; ++i) {
        T element{};
        FillEmpty(element);
        callback(archive, element);
        if (!IsEmpty(element)) list.push_back(std::move(element));
    }
}
template <class Archive, class Map, class Callback>
void SerializeMap(Archive& archive, int32_t count, Map& map, Callback callback) {
    if (!archive.IsLoading()) {
        for (auto& [key, value] : map) {
            auto name = key;  // the callback may write to it, as it does when it reads
            callback(archive, name, value);
        }
        return;
    }
    map.clear();
    for (int32_t i = 0; i < count; ++i) {
        typename Map::key_type key{};
        typename Map::mapped_type value{};
        callback(archive, key, value);
        if (!IsEmpty(key) && !IsEmpty(value)) map.insert_or_assign(std::move(key), std::move(value));
    }
}

/// Numbers that may lie at any address, into a list that isn't filled with zeros first.
template <class T>
void CopyNumbers(const uint8_t* from, size_t count, std::vector<T>& list) {
    T piece[2048 / sizeof(T)];
    list.reserve(count);
    for (size_t done = 0, some; done < count; done += some) {
        some = std::min(count - done, std::size(piece));
        std::memcpy(piece, from + done * sizeof(T), some * sizeof(T));
        list.insert(list.end(), piece, piece + some);
    }
}
}  // namespace tools
