#pragma once
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Values by name, for what is asked thousands of times in a frame: about twice as fast as the library's map, and asked
/// with any kind of text without a copy. A value stays where it is until its name is erased.
/// Example:
///     TextMap<int> counts;
///     ++counts["ON_BAG_OPEN"];
///     if (int* count = counts.Find(name)) ...
namespace engine {

/// Reads eight letters at a time. Not for what a peer could choose in order to make names collide.
inline uint64_t HashText(std::string_view text) {
    auto mix = [](uint64_t value) {
        auto wide = static_cast<unsigned __int128>(value) * 0xD6E8FEB86659FD93u;
        return uint64_t(wide) ^ uint64_t(wide >> 64);
    };
    const char* at = text.data();
    size_t left = text.size();
    uint64_t hash = left * 0x9E3779B97F4A7C15u, word;
    for (; left > 8; at += 8, left -= 8) std::memcpy(&word, at, 8), hash = mix(hash ^ word);
    if (text.size() >= 8) {
        std::memcpy(&word, text.data() + text.size() - 8, 8);
    } else {
        word = 0;
        for (size_t i = 0; i < left; ++i) word = word << 8 | uint8_t(at[i]);
    }
    return mix(hash ^ word);
}

template <class T>
class TextMap {
public:
    T* Find(std::string_view name) const {
        uint64_t hash = HashText(name);
        if (places_.empty()) return nullptr;
        for (size_t i = hash & Mask();; i = (i + 1) & Mask()) {
            const Place& place = places_[i];
            if (!place.item) return nullptr;
            if (place.hash == hash && place.item->name == name) return &place.item->value;
        }
    }
    T& operator[](std::string_view name) {
        if (T* known = Find(name)) return *known;
        if ((count_ + 1) * 4 > places_.size() * 3) Grow();
        ++count_;
        return Put({HashText(name), std::make_unique<Item>(Item{std::string(name), T()})})->value;
    }
    void Erase(std::string_view name) {
        if (places_.empty()) return;
        uint64_t hash = HashText(name);
        size_t i = hash & Mask();
        while (places_[i].item && !(places_[i].hash == hash && places_[i].item->name == name)) i = (i + 1) & Mask();
        if (!places_[i].item) return;
        places_[i].item.reset();
        --count_;
        // Those behind it, up to the next gap, may have been pushed on by it.
        for (i = (i + 1) & Mask(); places_[i].item; i = (i + 1) & Mask()) Put(std::exchange(places_[i], {}));
    }
    size_t Size() const { return count_; }

private:
    struct Item {
        std::string name;
        T value;
    };
    struct Place {
        uint64_t hash = 0;
        std::unique_ptr<Item> item;
    };
    size_t Mask() const { return places_.size() - 1; }
    Item* Put(Place place) {
        size_t i = place.hash & Mask();
        while (places_[i].item) i = (i + 1) & Mask();
        places_[i] = std::move(place);
        return places_[i].item.get();
    }
    void Grow() {
        std::vector<Place> old = std::exchange(places_, std::vector<Place>(places_.empty() ? 16 : places_.size() * 2));
        for (Place& place : old)
            if (place.item) Put(std::move(place));
    }

    std::vector<Place> places_;  // a power of two, at most three quarters full
    size_t count_ = 0;
};
}  // namespace engine
