#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// Names of shader properties, pass tags and keywords as small numbers.
/// Threads: any. Numbers hold for the run of the program; 0 is "no name" and never belongs to one.
/// Example: static const gpu::Name color{"_Color"}; table.SetColor(color, {1, 0, 0, 1});
namespace engine::gpu {

class Name {
public:
    constexpr Name() = default;
    Name(std::string_view text);
    Name(const char* text) : Name(std::string_view(text)) {}
    Name(const std::string& text) : Name(std::string_view(text)) {}

    /// Back from a number that was stored; an unknown one gives no name.
    static Name FromNumber(uint32_t number);
    uint32_t number() const { return value_; }
    const std::string& text() const;
    explicit operator bool() const { return value_ != 0; }
    bool operator==(const Name&) const = default;

private:
    uint32_t value_ = 0;
};

/// A set of keywords, as switched on globally or by a material.
class KeywordSet {
public:
    void Set(Name keyword, bool on);
    bool Has(Name keyword) const {
        size_t word = keyword.number() / 64;
        return word < bits_.size() && (bits_[word] >> (keyword.number() % 64) & 1);
    }
    void Clear() { bits_.clear(); }
    std::vector<Name> All() const;
    bool operator==(const KeywordSet& other) const { return All() == other.All(); }

private:
    std::vector<uint64_t> bits_;
};
}  // namespace engine::gpu
