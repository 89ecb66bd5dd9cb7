#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

/// A list that is filled anew again and again: only `Release` and `Trim` give memory back. Behind the last element the
/// store keeps earlier ones, which later adds overwrite. An empty element is T().
/// Threads: one at a time. Errors: std::out_of_range for an index outside the store.
/// Example: list.Clear(); for (char c : text) list.Add(GlyphOf(c));   // allocates nothing once it was that long
template <class T>
class CSBetterList {
public:
    using CompareFunc = std::function<int32_t(const T& left, const T& right)>;  // above 0: left sorts after right
    using CompareFunc_2 = std::function<bool(const T& item, const void* context)>;
    using Predicate = std::function<bool(const T& item)>;

    std::vector<T> buffer;  // the store
    int32_t size = 0;       // how much of it is the list

    int32_t Count() const { return size; }
    T& operator[](int32_t i) { return buffer.at(size_t(i)); }
    const T& operator[](int32_t i) const { return buffer.at(size_t(i)); }

    /// Walks while the place lies below the present size, so a list may be shortened meanwhile.
    struct End {};
    struct Walk {
        const CSBetterList* list;
        int32_t at = 0;
        const T& operator*() const { return list->buffer[size_t(at)]; }
        void operator++() { ++at; }
        bool operator!=(End) const { return at < list->size; }
    };
    Walk begin() const { return {this}; }
    End end() const { return {}; }

    // --- adding ---
    void Add(T item) {
        if (size_t(size) < buffer.size())
            buffer[size_t(size)] = std::move(item);
        else
            buffer.push_back(std::move(item));
        ++size;
    }
    /// Into a slot that is there already.
    void AddFixed(T item) {
        (*this)[size] = std::move(item);
        ++size;
    }
    /// Adds that many empty elements, if the store is shorter.
    void AddFixLength(int32_t count) {
        if (count > 0 && buffer.size() < size_t(count))
            for (int32_t i = 0; i < count; ++i) Add(T());
    }
    void AddRange(const CSBetterList& list) {
        for (int32_t i = 0, count = list.size; i < count; ++i) Add(list[i]);
    }
    void AddRange(const std::vector<T>& list) {
        for (const T& item : list) Add(item);
    }
    /// Outside the list: at its end.
    void Insert(int32_t index, T item) {
        if (!IsInList(index)) return Add(std::move(item));
        Add(T());
        std::move_backward(At(index), At(size - 1), At(size));
        buffer[size_t(index)] = std::move(item);
    }
    void Insert(int32_t index, const std::vector<T>& list) {
        for (size_t i = list.size(); i-- > 0;) Insert(index, list[i]);
    }

    // --- finding ---
    int32_t IndexOf(const T& item) const {
        for (int32_t i = 0; i < size; ++i)
            if (buffer[size_t(i)] == item) return i;
        return -1;
    }
    bool Contains(const T& item) const { return IndexOf(item) >= 0; }
    bool Contains(const T& item, int32_t& index) const { return (index = IndexOf(item)) >= 0; }
    T Find(const Predicate& matches) const {
        for (const T& item : *this)
            if (matches(item)) return item;
        return T();
    }
    T Find(const CompareFunc_2& match, const void* context) const {
        return Find([&](const T& item) { return match(item, context); });
    }
    void FindAll(const Predicate& matches, CSBetterList& out) const {
        out.Clear();
        for (const T& item : *this)
            if (matches(item)) out.Add(item);
    }
    void FindAll(const CompareFunc_2& match, const void* context, CSBetterList& out) const {
        FindAll([&](const T& item) { return match(item, context); }, out);
    }
    CSBetterList& GetRange(int32_t startIndex, int32_t count, CSBetterList& out) const {
        out.Clear();
        int64_t last = std::min<int64_t>(int64_t(startIndex) + count, size);
        for (int64_t i = std::max(startIndex, 0); i < last; ++i) out.Add(buffer[size_t(i)]);
        return out;
    }
    /// The first one behind the list, to be used again.
    T GetUselessData() const { return size_t(size) < buffer.size() ? buffer[size_t(size)] : T(); }
    T PoolItem() const { return T(); }

    // --- removing ---
    bool Remove(const T& item) {
        int32_t index = IndexOf(item);
        RemoveAt(index);
        return index >= 0;
    }
    /// It stays in the store, right behind the list.
    bool RemoveWithNotSetDefault(const T& item) {
        int32_t index = IndexOf(item);
        if (index < 0) return false;
        MoveToBack(index);
        --size;
        return true;
    }
    void RemoveAt(int32_t index) {
        if (!IsInList(index)) return;
        MoveToBack(index);
        Pop();
    }
    /// Cuts the list there.
    void RemoveRange(int32_t startIndex) { size = std::clamp(startIndex, 0, size); }
    T Pop() {
        if (size <= 0) return T();
        return std::exchange(buffer[size_t(--size)], T());
    }
    void Clear() { size = 0; }
    void Release() { size = 0, buffer = {}; }
    void Trim() { buffer.resize(size_t(size)), buffer.shrink_to_fit(); }

    // --- order ---
    void MoveToFront(int32_t index) {
        if (IsInList(index)) std::rotate(At(0), At(index), At(index + 1));
    }
    void MoveToBack(int32_t index) {
        if (IsInList(index)) std::rotate(At(index), At(index + 1), At(size));
    }
    void Reverse() { std::reverse(At(0), At(size)); }
    /// Equal ones keep their order. For short lists that are nearly sorted: each pass begins where the last one first
    /// had something to do.
    void Sort(const CompareFunc& compare) {
        const int32_t count = size;
        int32_t start = 0;
        for (bool changed = true; changed && start < count - 1;) {
            changed = false;
            for (int32_t i = start; i < count - 1; ++i) {
                T &left = buffer[size_t(i)], &right = buffer[size_t(i) + 1];
                if (compare(left, right) > 0)
                    std::swap(left, right), changed = true;
                else if (!changed)
                    start = std::max(i - 1, 0);
            }
        }
    }

private:
    bool IsInList(int32_t index) const { return index >= 0 && index < size; }
    auto At(int32_t index) { return buffer.begin() + index; }
};
