#pragma once
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

/// A text of fixed capacity, in characters, that is filled anew each frame without any allocation. A character beyond
/// U+FFFF takes two places.
/// Threads: one at a time. Errors: std::out_of_range for what doesn't fit; the content then stays as it was.
/// Example: SpeedString label(5); label.Clear(); label.Append(seconds); label.Append("s"); text->Set(label.Text());
class SpeedString {
public:
    explicit SpeedString(int32_t capacity) : capacity(size_t(capacity < 0 ? 0 : capacity)) {
        content.reserve(this->capacity * 3);
    }

    void Clear() { content.clear(); }
    void Append(std::string_view text) {
        if (Places(content) + Places(text) > capacity) throw std::out_of_range("capacity");
        content += text;
    }
    void Append(const char* text) { Append(std::string_view(text)); }
    void Append(int32_t value) {
        char digits[11];
        int32_t count = 0;
        if (value < 0) digits[count++] = '-';
        count += ToCharArray(value < 0 ? 0u - uint32_t(value) : uint32_t(value), digits, count);
        Append(std::string_view(digits, size_t(count)));
    }
    /// Lives until the next change.
    std::string_view Text() const { return content; }
    int32_t Capacity() const { return int32_t(capacity); }

    /// The decimal digits from `bufferIndex` on; gives their number.
    static int32_t ToCharArray(uint32_t value, std::span<char> buffer, int32_t bufferIndex) {
        int32_t count = 1;
        for (uint32_t rest = value; rest >= 10; rest /= 10) ++count;
        if (bufferIndex < 0 || size_t(bufferIndex) + size_t(count) > buffer.size())
            throw std::out_of_range("bufferIndex");
        for (int32_t i = count; i-- > 0; value /= 10) buffer[size_t(bufferIndex + i)] = char('0' + value % 10);
        return count;
    }

private:
    static size_t Places(std::string_view text) {
        size_t count = 0;
        for (unsigned char byte : text) count += (byte & 0xC0) == 0x80 ? 0 : byte >= 0xF0 ? 2 : 1;
        return count;
    }
    size_t capacity;
    std::string content;
};
