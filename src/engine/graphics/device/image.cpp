/*
 * Reads pictures from files, writes them as PNG and compares two of them, with four bytes to a
 * pixel in memory. Loading passes a file's bytes through decoding, and saving encodes before it
 * writes. Both directions reverse the row order, so a round trip keeps the picture upright. Load
 * and Save log their failures, while Decode hands the error text back to its caller.
 */
#include "engine/graphics/device/image.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

#include "engine/base/log.h"
#include "engine/graphics/device/picture_file.h"

namespace engine::image {

// Coordinates outside the picture give four zeros. Without the check on x, x = width would read
// the first pixel of the next row.
std::array<uint8_t, 4> Picture::At(int32_t x, int32_t y) const {
    if (x < 0 || y < 0 || x >= width || y >= height || pixels.empty()) return {};
    auto* p = &pixels[(size_t(y) * size_t(width) + size_t(x)) * 4];
    return {p[0], p[1], p[2], p[3]};
}

std::vector<uint8_t> Picture::Png() const {
    if (pixels.empty()) return {};
    size_t row = size_t(width) * 4;
    std::vector<uint8_t> turned(pixels.size());
    for (int32_t y = 0; y < height; y++)
        std::memcpy(&turned[size_t(height - 1 - y) * row], &pixels[size_t(y) * row], row);
    return WritePng(width, height, turned);
}

bool Picture::Save(const std::string& file) const {
    auto bytes = Png();
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    // Closing flushes what is still buffered, so a write that fails late shows in the stream state
    // tested below.
    out.close();
    if (!bytes.empty() && out) return true;
    Error("picture {}: {}", file, bytes.empty() ? "it has no pixels" : std::strerror(errno));
    return false;
}

Picture Decode(std::span<const uint8_t> bytes, std::string& error) {
    PictureFile file;
    if (!ReadPictureFile(bytes, file, error)) return {};
    Picture picture{file.width, file.height, std::vector<uint8_t>(size_t(file.width) * size_t(file.height) * 4)};
    size_t row = size_t(file.width) * 4;
    for (int32_t y = 0; y < file.height; y++) {
        uint8_t* to = &picture.pixels[size_t(file.height - 1 - y) * row];
        if (!file.wide) {
            std::memcpy(to, file.pixels.data() + size_t(y) * row, row);
            continue;
        }
        // Wide rows hold one two-byte sample per pixel, half the bytes of an output row, and + 1
        // selects the second byte of each. Output byte 9 belongs to pixel 2 and reads upper[4], as
        // bytes 8 and 10 do, which gives grey with alpha 255.
        const uint8_t* upper = file.pixels.data() + size_t(y) * row / 2 + 1;  // of two bytes each
        for (size_t i = 0; i < row; ++i) to[i] = i % 4 == 3 ? 255 : upper[i / 4 * 2];
    }
    return picture;
}

Picture Load(const std::string& file) {
    std::ifstream in(file, std::ios::binary);
    std::vector<uint8_t> bytes((std::istreambuf_iterator<char>(in)), {});
    std::string error = in.is_open() ? "" : std::strerror(errno);
    Picture picture;
    if (error.empty()) picture = Decode(bytes, error);
    if (picture.empty()) Error("picture {}: {}", file, error);
    return picture;
}

Difference CompareTo(const Picture& wanted, const Picture& there, int32_t tolerance, int32_t allowed,
                     const std::string& report) {
    Difference result;
    if (wanted.width != there.width || wanted.height != there.height || wanted.pixels.size() != there.pixels.size()) {
        result.text =
            Print("wanted {} x {} pixels, there are {} x {}", wanted.width, wanted.height, there.width, there.height);
        return result;
    }
    // Three panels side by side: wanted, there and the marks. The fill of 255 keeps the marks
    // opaque, since only their first three bytes are written.
    Picture sheet{wanted.width * 3, wanted.height, std::vector<uint8_t>(wanted.pixels.size() * 3, 255)};
    std::string first;
    for (int32_t y = 0; y < wanted.height; y++) {
        for (int32_t x = 0; x < wanted.width; x++) {
            auto a = wanted.At(x, y), b = there.At(x, y);
            int32_t apart = 0;
            for (size_t i = 0; i < 4; i++) apart = std::max(apart, std::abs(int32_t(a[i]) - int32_t(b[i])));
            result.largest = std::max(result.largest, apart);
            uint8_t* out = &sheet.pixels[(size_t(y) * size_t(sheet.width) + size_t(x)) * 4];
            std::copy(a.begin(), a.end(), out);
            std::copy(b.begin(), b.end(), out + size_t(wanted.width) * 4);
            uint8_t* mark = out + size_t(wanted.width) * 8;
            if (apart <= tolerance) {
                // Differences within the tolerance show as dark grey: 2 gives 32, while 4 would
                // give 64 and is capped at 60.
                mark[0] = mark[1] = mark[2] = uint8_t(apart * 16 > 60 ? 60 : apart * 16);
                continue;
            }
            mark[0] = 255;
            // Green fades as the difference grows: 10 leaves 160, and 50 or more leaves pure red.
            mark[1] = uint8_t(std::max(0, 200 - apart * 4));
            mark[2] = 0;
            if (result.differing++ == 0) {
                first = Print("first at {},{}: wanted {} {} {} {}, there is {} {} {} {}", x, y, a[0], a[1], a[2], a[3],
                              b[0], b[1], b[2], b[3]);
            }
        }
    }
    // Only pixels beyond the tolerance count here, though largest also covers those within it.
    result.same = result.differing <= allowed;
    if (result.same) return result;
    result.text = Print("{} pixels differ by up to {}; {}", result.differing, result.largest, first);
    if (!report.empty() && sheet.Save(report)) result.text += Print("; see {}", report);
    return result;
}
}  // namespace engine::image
