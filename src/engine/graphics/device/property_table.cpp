/*
 * Keeps shader values by name in flat arrays, numbers in data_ and texture or buffer ids in ids_,
 * with an entry for each name that says where its value lies. Lookups go through a hash index of
 * entry positions. The setters first compare with what is stored; only on a difference do they get
 * a place from Reserve, write to it and call Touch for a new stamp. Copying between tables uses
 * the same setters, and Remove rebuilds the table that way.
 */
#include "engine/graphics/device/property_table.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <cstring>

namespace engine::gpu {

float SrgbToLinear(float v) {
    // Negative values take the straight part too, so pow never gets a negative base. Example: 0.5
    // becomes about 0.214.
    return v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
}
float LinearToSrgb(float v) {
    return v <= 0.0031308f ? v * 12.92f : 1.055f * std::pow(v, 1 / 2.4f) - 0.055f;
}

void PropertyTable::Touch() {
    // One counter serves all tables, so tables that changed apart get different stamps. It hands
    // out 1 first, which leaves 0 to a table that was never changed.
    static std::atomic<uint64_t> last{0};
    version_ = ++last;
}

const PropertyTable::Entry* PropertyTable::Find(Name name) const {
    if (index_.empty()) return nullptr;
    size_t mask = index_.size() - 1;
    // Walks on from the hashed slot until the name or an empty slot turns up. The index is at most
    // half full, so an empty slot ends the loop. Index and Reserve must start from the same slot.
    for (size_t i = name.number() * 2654435761u & mask; index_[i]; i = (i + 1) & mask) {
        if (entries_[index_[i] - 1].name == name) return &entries_[index_[i] - 1];
    }
    return nullptr;
}

void PropertyTable::Index() {
    // The entry just added is counted: the fifth asks for 12 slots and gets 16, enough for 8
    // entries before the next rebuild.
    index_.assign(std::bit_ceil(std::max<size_t>(8, entries_.size() * 2 + 2)), 0);
    size_t mask = index_.size() - 1;
    for (uint32_t e = 0; e < entries_.size(); e++) {
        size_t i = entries_[e].name.number() * 2654435761u & mask;
        while (index_[i]) i = (i + 1) & mask;
        index_[i] = e + 1;
    }
}

PropertyTable::Entry& PropertyTable::Reserve(Name name, Kind kind, size_t room) {
    bool isId = kind == Kind::Texture || kind == Kind::Buffer;
    auto* entry = const_cast<Entry*>(Find(name));
    if (!entry) {
        entries_.push_back({name});
        if (entries_.size() * 2 > index_.size()) {
            Index();
        } else {
            size_t mask = index_.size() - 1, i = name.number() * 2654435761u & mask;
            while (index_[i]) i = (i + 1) & mask;
            index_[i] = uint32_t(entries_.size());
        }
        entry = &entries_.back();
    }
    bool wasId = entry->kind == Kind::Texture || entry->kind == Kind::Buffer;
    // Numbers and ids live in different arrays, so a change between them needs a new place. A
    // change among kinds of numbers keeps the old place if it has room.
    if (entry->kind == Kind::None || wasId != isId || entry->room < room) {
        // The old place stays unused. Doubling keeps all that is lost below what is used.
        if (entry->kind != Kind::None && wasId == isId) room = std::bit_ceil(room);
        entry->start = uint32_t(isId ? ids_.size() : data_.size());
        entry->room = uint32_t(room);
        if (isId)
            ids_.resize(ids_.size() + room);
        else
            data_.resize(data_.size() + room);
    }
    entry->kind = kind;
    return *entry;
}

void PropertyTable::Put(Name name, Kind kind, uint8_t width, const float* values, size_t count) {
    if (!name) return;
    size_t size = width * count;
    // Compares bits: 0 and -0 differ, a NaN with the same bits doesn't. Returning here leaves the
    // stamp as it was.
    if (auto* old = Find(name); old && old->kind == kind && old->width == width && old->count == count &&
                                (size == 0 || std::memcmp(&data_[old->start], values, size * 4) == 0)) {
        return;
    }
    // An empty array still gets one number, so that `start` is a valid position for Take and
    // Values.
    auto& entry = Reserve(name, kind, std::max<size_t>(size, 1));
    entry.width = width;
    entry.count = uint32_t(count);
    if (size) std::memcpy(&data_[entry.start], values, size * 4);
    Touch();
}

void PropertyTable::SetColor(Name name, const glm::vec4& value) {
    if (!name) return;
    if (auto* old = Find(name); old && old->kind == Kind::Color && std::memcmp(&data_[old->start], &value.x, 16) == 0)
        return;
    // Eight numbers: four as they were set, for the getters and the comparison above, then four in
    // linear form, which Values points to.
    auto& entry = Reserve(name, Kind::Color, 8);
    entry.width = 4;
    entry.count = 1;
    float* to = &data_[entry.start];
    std::memcpy(to, &value.x, 16);
    for (int i = 0; i < 3; i++) to[4 + i] = SrgbToLinear(value[i]);
    to[7] = value.w;
    Touch();
}

void PropertyTable::PutId(Name name, Kind kind, uint32_t id) {
    if (!name) return;
    if (auto* old = Find(name); old && old->kind == kind && ids_[old->start] == id) return;
    auto& entry = Reserve(name, kind, 1);
    // Width 0 tells Take that this entry has no numbers.
    entry.width = 0;
    entry.count = 1;
    ids_[entry.start] = id;
    Touch();
}

static bool HasNumbers(const PropertyTable::Entry* e) {
    using K = PropertyTable::Kind;
    return e && e->count && e->kind != K::Texture && e->kind != K::Buffer && e->kind != K::None;
}

float PropertyTable::GetFloat(Name name, float missing) const {
    auto* e = Find(name);
    return HasNumbers(e) ? data_[e->start] : missing;
}
glm::vec4 PropertyTable::GetVector(Name name, const glm::vec4& missing) const {
    auto* e = Find(name);
    if (!HasNumbers(e)) return missing;
    // A float 2 reads as (2, 0, 0, 0); a matrix gives its first four numbers.
    glm::vec4 out{};
    for (int i = 0; i < std::min<int>(4, e->width); i++) out[i] = data_[e->start + uint32_t(i)];
    return out;
}
glm::mat4 PropertyTable::GetMatrix(Name name) const {
    auto* e = Find(name);
    glm::mat4 out(1);
    if (HasNumbers(e) && e->width == 16) std::memcpy(&out[0].x, &data_[e->start], 64);
    return out;
}
TextureId PropertyTable::GetTexture(Name name) const {
    auto* e = Find(name);
    return e && e->kind == Kind::Texture ? TextureId{ids_[e->start]} : TextureId{};
}
BufferId PropertyTable::GetBuffer(Name name) const {
    auto* e = Find(name);
    return e && e->kind == Kind::Buffer ? BufferId{ids_[e->start]} : BufferId{};
}
std::vector<glm::vec4> PropertyTable::GetVectors(Name name) const {
    auto* e = Find(name);
    if (!HasNumbers(e) || e->width != 4) return {};
    std::vector<glm::vec4> out(e->count);
    std::memcpy(&out[0].x, &data_[e->start], out.size() * 16);
    return out;
}

void PropertyTable::Remove(Name name) {
    if (!Find(name)) return;
    PropertyTable rest;
    // From here index_ no longer fits entries_. Merge can still read this table because it walks
    // the entries and looks up no names in its source. The rebuild also drops unused places.
    std::erase_if(entries_, [&](const Entry& e) { return e.name == name; });
    rest.Merge(*this);
    *this = std::move(rest);
    // Needed when no entry is left: `rest` then still has stamp 0.
    Touch();
}

void PropertyTable::Clear() {
    if (entries_.empty()) return;
    entries_.clear();
    index_.clear();
    data_.clear();
    ids_.clear();
    Touch();
}

void PropertyTable::Merge(const PropertyTable& other) {
    if (&other == this) return;
    for (auto& e : other.entries_) Take(other, e);
}
void PropertyTable::Take(const PropertyTable& other, Name name) {
    if (auto* entry = &other == this ? nullptr : other.Find(name)) Take(other, *entry);
}
void PropertyTable::Take(const PropertyTable& other, const Entry& e) {
    auto* numbers = e.width ? &other.data_[e.start] : nullptr;
    if (e.kind == Kind::Color)
        SetColor(e.name, {numbers[0], numbers[1], numbers[2], numbers[3]});
    else if (e.kind == Kind::Texture || e.kind == Kind::Buffer)
        PutId(e.name, e.kind, other.ids_[e.start]);
    else if (e.kind != Kind::None)
        Put(e.name, e.kind, e.width, numbers, e.count);
}

std::vector<Name> PropertyTable::Names() const {
    std::vector<Name> names;
    for (auto& e : entries_) names.push_back(e.name);
    return names;
}
}  // namespace engine::gpu
