/*
 * Gives each distinct text one small number for the run of the program, and keeps sets of those
 * numbers as bits. A text is first looked up under the shared lock; a new one is added under the
 * exclusive lock. The number is the text's index in the table, so the way back is a plain index.
 */
#include "engine/graphics/device/names.h"

#include <deque>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace engine::gpu {
namespace {
struct NameTable {
    std::shared_mutex guard;
    // The keys of the map are views into these strings, so they must not move. The empty text
    // takes index 0, the number of "no name".
    std::deque<std::string> texts{""};  // stays in place while it grows
    std::unordered_map<std::string_view, uint32_t> numbers;
};
NameTable& AllNames() {
    static auto* table = new NameTable;  // static objects may still look names up at the program's end
    return *table;
}
}  // namespace

Name::Name(std::string_view text) {
    if (text.empty()) return;
    auto& table = AllNames();
    {
        std::shared_lock lock(table.guard);
        if (auto found = table.numbers.find(text); found != table.numbers.end()) {
            value_ = found->second;
            return;
        }
    }
    std::unique_lock lock(table.guard);
    // Another thread may have added the text between the two locks.
    auto found = table.numbers.find(text);
    if (found == table.numbers.end()) {
        auto& kept = table.texts.emplace_back(text);
        found = table.numbers.emplace(kept, uint32_t(table.texts.size() - 1)).first;
    }
    value_ = found->second;
}

Name Name::FromNumber(uint32_t number) {
    auto& table = AllNames();
    std::shared_lock lock(table.guard);
    Name name;
    if (number < table.texts.size()) name.value_ = number;
    return name;
}

const std::string& Name::text() const {
    auto& table = AllNames();
    std::shared_lock lock(table.guard);
    return table.texts[value_];
}

void KeywordSet::Set(Name keyword, bool on) {
    if (!keyword) return;
    size_t word = keyword.number() / 64;
    if (word >= bits_.size()) {
        // What lies past the last word is off already. Keyword 130 is bit 2 of word 2.
        if (!on) return;
        bits_.resize(word + 1);
    }
    uint64_t bit = uint64_t(1) << (keyword.number() % 64);
    if (on)
        bits_[word] |= bit;
    else
        bits_[word] &= ~bit;
}

std::vector<Name> KeywordSet::All() const {
    std::vector<Name> all;
    // Bit 0 would be "no name".
    for (uint32_t i = 1; i < bits_.size() * 64; i++) {
        if (bits_[i / 64] >> (i % 64) & 1) all.push_back(Name::FromNumber(i));
    }
    return all;
}
}  // namespace engine::gpu
