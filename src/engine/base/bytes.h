#pragma once
#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

/// Raw bytes, and the little-endian reader and writer of the binary asset formats.
/// The reader checks every length against what is left before it takes memory; after the first fault it
/// answers zeros and empty pieces, and `Failed` stays true: read everything, then ask once.
/// Example: ByteReader in(bytes); auto width = in.Number<uint32_t>(); in.Array(points); if (in.Failed()) ...
namespace engine {

static_assert(std::endian::native == std::endian::little, "the binary formats are read as they lie in memory");

/// Owned bytes that are not zeroed first. Moves, never copies.
class Bytes {
public:
    Bytes() = default;
    explicit Bytes(size_t size) : memory_(size ? new uint8_t[size] : nullptr), length_(size) {}
    Bytes(Bytes&& other) noexcept : memory_(std::move(other.memory_)), length_(std::exchange(other.length_, 0)) {}
    Bytes& operator=(Bytes&& other) noexcept {
        memory_ = std::move(other.memory_);
        length_ = std::exchange(other.length_, 0);
        return *this;
    }
    uint8_t* data() { return memory_.get(); }
    const uint8_t* data() const { return memory_.get(); }
    size_t size() const { return length_; }
    std::span<uint8_t> Span() { return {memory_.get(), length_}; }
    std::span<const uint8_t> Span() const { return {memory_.get(), length_}; }
    std::string_view Text() const { return {reinterpret_cast<const char*>(memory_.get()), length_}; }

private:
    std::unique_ptr<uint8_t[]> memory_;
    size_t length_ = 0;
};

inline std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : rest_(bytes) {}

    template <class T>
    T Number() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (auto piece = Raw(sizeof(T)); !piece.empty()) std::memcpy(&value, piece.data(), sizeof(T));
        return value;
    }
    /// A 32-bit length and the characters; the view lives as long as the bytes.
    std::string_view Text() {
        auto piece = Raw(Number<uint32_t>());
        return {reinterpret_cast<const char*>(piece.data()), piece.size()};
    }
    /// A 32-bit count and the elements as they lie in memory.
    template <class T>
    void Array(std::vector<T>& out) {
        static_assert(std::is_trivially_copyable_v<T>);
        auto piece = Raw(uint64_t(Number<uint32_t>()) * sizeof(T));
        out.resize(piece.size() / sizeof(T));
        if (!piece.empty()) std::memcpy(out.data(), piece.data(), piece.size());
    }
    /// A 32-bit count of elements of at least `smallest` bytes each, so that a caller may reserve them.
    uint32_t Count(size_t smallest) {
        auto count = Number<uint32_t>();
        if (uint64_t(count) * smallest > rest_.size()) return Fail(), 0;
        return count;
    }
    std::span<const uint8_t> Raw(uint64_t size) {
        if (failed_ || size > rest_.size()) return Fail(), std::span<const uint8_t>();
        auto piece = rest_.first(size);
        rest_ = rest_.subspan(size);
        return piece;
    }
    void Fail() { failed_ = true, rest_ = {}; }
    bool Failed() const { return failed_; }
    size_t Left() const { return rest_.size(); }

private:
    std::span<const uint8_t> rest_;
    bool failed_ = false;
};

class ByteWriter {
public:
    template <class T>
    void Number(T value) {
        static_assert(std::is_trivially_copyable_v<T>);
        Raw({reinterpret_cast<const uint8_t*>(&value), sizeof(T)});
    }
    void Text(std::string_view text) {
        Number(static_cast<uint32_t>(text.size()));
        Raw(BytesOf(text));
    }
    template <class T>
    void Array(const std::vector<T>& values) {
        static_assert(std::is_trivially_copyable_v<T>);
        Number(static_cast<uint32_t>(values.size()));
        Raw({reinterpret_cast<const uint8_t*>(values.data()), values.size() * sizeof(T)});
    }
    void Raw(std::span<const uint8_t> bytes) { out.append(reinterpret_cast<const char*>(bytes.data()), bytes.size()); }

    std::string out;
};
}  // namespace engine
