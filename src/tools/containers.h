#pragma once
#include <algorithm>
#include <list>
#include <mutex>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

/// The tools' containers, for elements that refer to something: an absent one is `T{}`. Arrays hand out their buffer
/// and never shrink on their own; slots behind the used part may keep what they held. An index outside the buffer
/// throws std::out_of_range. One thread each, but for `CThreadFastList`. Example:
///     BetterList<SceneObject*> found;
///     found.Add(lamp);
///     found.Sort([](SceneObject* a, SceneObject* b) { return a->name < b->name; });
namespace Framework {

namespace detail {
/// What both arrays do with the first `size` slots of a buffer.
template <class T>
void CloseGap(std::vector<T>& buffer, int& size, int index, int count) {
    auto freed = std::move(buffer.begin() + index + count, buffer.begin() + size, buffer.begin() + index);
    std::fill(freed, buffer.begin() + size, T{});
    size -= count;
}
/// Equal elements keep their order; false when all were in order before.
template <class T, class Before>
bool Sort(std::vector<T>& buffer, int size, Before before) {
    if (std::is_sorted(buffer.begin(), buffer.begin() + size, before)) return false;
    std::stable_sort(buffer.begin(), buffer.begin() + size, before);
    return true;
}
}  // namespace detail

template <class T>
class BetterList {
public:
    std::vector<T> buffer;  // empty when there is none
    int size = 0;           // used slots

    T& operator[](int index) { return buffer.at(size_t(index)); }
    void PreAllocate(int nSize) {
        if (nSize > int(buffer.size())) buffer.resize(size_t(nSize));
    }
    void CleanPreWrite(int nSize) { size = 0, PreAllocate(nSize); }
    void Add(T item) { MakeRoom(), buffer[size_t(size++)] = std::move(item); }
    void Insert(int index, T item) {
        if (index >= size) return Add(std::move(item));
        if (index < 0) throw std::out_of_range("there is no place " + std::to_string(index));
        MakeRoom();
        std::move_backward(buffer.begin() + index, buffer.begin() + size, buffer.begin() + size + 1);
        buffer[size_t(index)] = std::move(item);
        ++size;
    }
    void RemoveAt(int index, int nCount = 1) {
        if (index >= 0 && index < size && nCount > 0)
            detail::CloseGap(buffer, size, index, std::min(nCount, size - index));
    }
    bool Remove(const T& item) {
        int index = Find(item);
        return index < size && (RemoveAt(index), true);
    }
    /// Its slot stays, without it.
    bool SetItemNull(const T& item) {
        int index = Find(item);
        return index < size && (buffer[size_t(index)] = T{}, true);
    }
    T Pop() { return size > 0 ? std::exchange(buffer[size_t(--size)], T{}) : T{}; }
    bool Contains(const T& item) const { return Find(item) < size; }

    void Clear() { size = 0; }
    void ClearAnSetNull() { std::fill(begin(), end(), T{}), size = 0; }
    void Release() { size = 0, buffer = {}; }
    void ClearNullItem() {
        auto rest = std::remove(begin(), end(), T{});
        std::fill(rest, end(), T{});
        size = int(rest - begin());
    }
    void Trim() { buffer.resize(size_t(size)), buffer.shrink_to_fit(); }
    std::vector<T>& ToArray() { return Trim(), buffer; }
    void Reverse() { std::reverse(begin(), end()); }
    /// By comparison(a, b) < 0 when a comes first; false when nothing moved.
    template <class Comparison>
    bool Sort(Comparison comparison) {
        return detail::Sort(buffer, size, [&](const T& a, const T& b) { return comparison(a, b) < 0; });
    }
    /// By compare(a, b, param) > 0 when b comes first.
    template <class Compare, class Parameter>
    bool Sort(Compare compare, const Parameter& param) {
        return detail::Sort(buffer, size, [&](const T& a, const T& b) { return compare(b, a, param) > 0; });
    }
    auto begin() { return buffer.begin(); }
    auto end() { return buffer.begin() + size; }

private:
    void MakeRoom() {
        if (size == int(buffer.size())) buffer.resize(std::max<size_t>(buffer.size() * 2, 32));
    }
    int Find(const T& item) const {
        return int(std::find(buffer.begin(), buffer.begin() + size, item) - buffer.begin());
    }
};

template <class T>
class CMyArray {
public:
    T& operator[](int i) { return m_pData.at(size_t(i)); }
    T& Get(int i) { return (*this)[i]; }
    void Set(int i, T value) { (*this)[i] = std::move(value); }
    T& front() { return (*this)[0]; }
    T& back() { return (*this)[m_nLeng - 1]; }
    int size() const { return m_nLeng; }
    int capacity() const { return int(m_pData.size()); }
    bool reserve(int nSize) {
        if (nSize > capacity()) m_pData.resize(size_t(nSize));
        return true;
    }
    void push_back(T value) { MakeRoom(), m_pData[size_t(m_nLeng++)] = std::move(value); }
    void push_front(T value) {
        MakeRoom();
        std::move_backward(m_pData.begin(), m_pData.begin() + m_nLeng, m_pData.begin() + m_nLeng + 1);
        m_pData[0] = std::move(value);
        ++m_nLeng;
    }
    /// Grows to hold it; what lies between is absent.
    void GrowSet(int i, T value) {
        if (i < 0) return;
        if (i >= m_nLeng) {
            reserve(i + 1);
            std::fill(m_pData.begin() + m_nLeng, m_pData.begin() + i, T{});
            m_nLeng = i + 1;
        }
        m_pData[size_t(i)] = std::move(value);
    }
    void Remove(int nIndex) {
        if (IsValid(nIndex)) detail::CloseGap(m_pData, m_nLeng, nIndex, 1);
    }
    void pop_front() { Remove(0); }
    void pop_back() { Remove(m_nLeng - 1); }
    bool IsValid(int nIndex) const { return nIndex >= 0 && nIndex < m_nLeng; }
    /// The first absent one from there on, or the length.
    int FindNextNull(int nIndex) const {
        if (nIndex >= m_nLeng) return m_nLeng;
        auto end = m_pData.begin() + m_nLeng;
        return int(std::find(m_pData.begin() + std::max(nIndex, 0), end, T{}) - m_pData.begin());
    }
    void FastClear() { m_nLeng = 0; }
    void ClearAnSetNull() { std::fill(m_pData.begin(), m_pData.begin() + m_nLeng, T{}), m_nLeng = 0; }
    void Clear() { m_pData = {}, m_nLeng = 0; }
    std::vector<T> ToArray() const { return {m_pData.begin(), m_pData.begin() + m_nLeng}; }
    /// As those of `BetterList`.
    template <class Comparison>
    bool Sort(Comparison comparison) {
        return detail::Sort(m_pData, m_nLeng, [&](const T& a, const T& b) { return comparison(a, b) < 0; });
    }
    template <class Compare, class Parameter>
    bool Sort(Compare compare, const Parameter& param) {
        return detail::Sort(m_pData, m_nLeng, [&](const T& a, const T& b) { return compare(b, a, param) > 0; });
    }

private:
    void MakeRoom() {
        if (m_nLeng == capacity()) m_pData.resize(m_pData.empty() ? 16 : m_pData.size() * 2);
    }
    std::vector<T> m_pData;
    int m_nLeng = 0;
};

/// A linked list whose operations do nothing where there is nothing to do.
template <class T>
class CFastList {
public:
    using iterator = typename std::list<T>::iterator;
    int size() const { return int(nodes_.size()); }
    T& front() { return nodes_.front(); }
    T& back() { return nodes_.back(); }
    void push_back(T value) { nodes_.push_back(std::move(value)); }
    /// Takes over a node made elsewhere, as a list of one.
    void push_back(std::list<T>&& node) { nodes_.splice(nodes_.end(), std::move(node)); }
    void pop_front() {
        if (!nodes_.empty()) nodes_.pop_front();
    }
    void pop_back() {
        if (!nodes_.empty()) nodes_.pop_back();
    }
    void clear() { nodes_.clear(); }
    void swap(CFastList& other) { nodes_.swap(other.nodes_); }
    iterator begin() { return nodes_.begin(); }
    iterator end() { return nodes_.end(); }
    /// `place` can't be moved on afterwards.
    void erase(iterator place) {
        if (place != end()) nodes_.erase(place);
    }

private:
    std::list<T> nodes_;
};

/// A queue that many threads fill and one empties in one step.
template <class T>
class CThreadFastList {
public:
    /// Dropped when `nMaxCount` (0: any number) are waiting.
    void push_back(T value, int nMaxCount = 0) {
        std::list<T> node;  // made before the lock is taken
        node.push_back(std::move(value));
        std::lock_guard lock(mutex);
        if (nMaxCount <= 0 || m_List.size() < nMaxCount) m_List.push_back(std::move(node));
    }
    void pop_list(CFastList<T>& list) {
        list.clear();
        std::lock_guard lock(mutex);
        m_List.swap(list);
    }

private:
    std::mutex mutex;
    CFastList<T> m_List;
};

/// One text that is put together piece by piece, shared by the tools: clear it before.
class CSStringBuilder {
public:
    template <class... Text>
    static std::string& Append(const Text&... texts) {
        return (strBuilder.append(texts), ...), strBuilder;
    }
    static void Clear() { strBuilder.clear(); }
    static const std::string& ToString() { return strBuilder; }

private:
    static inline std::string strBuilder;
};
}  // namespace Framework
