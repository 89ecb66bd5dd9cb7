#include "engine/graphics/device/image.h"

#include <stb_image.h>
#include <stb_image_write.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

#include "engine/base/log.h"

namespace engine::image {

std::array<uint8_t, 4> Picture::At(int32_t x, int32_t y) const {
    if (x < 0 || y < 0 || x >= width || y >= height || pixels.empty()) return {};
    auto* p = &pixels[(size_t(y) * size_t(width) + size_t(x)) * 4];
    return {p[0], p[1], p[2], p[3]};
}

std::vector<uint8_t> Picture::Png() const {
    if (pixels.empty()) return {};
    size_t row = size_t(width) * 4;
    std::vector<uint8_t> turned(pixels.size()), out;
    for (int32_t y = 0; y < height; y++)
        std::memcpy(&turned[size_t(height - 1 - y) * row], &pixels[size_t(y) * row], row);
    auto write = [](void* to, void* data, int size) {
        auto* bytes = static_cast<const uint8_t*>(data);
        static_cast<std::vector<uint8_t>*>(to)->insert(static_cast<std::vector<uint8_t>*>(to)->end(), bytes,
                                                       bytes + size);
    };
    stbi_write_png_to_func(write, &out, width, height, 4, turned.data(), int(row));
    return out;
}

bool Picture::Save(const std::string& file) const {
    auto bytes = Png();
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    out.close();
    if (!bytes.empty() && out) return true;
    Error("picture {}: {}", file, bytes.empty() ? "it has no pixels" : std::strerror(errno));
    return false;
}

Picture Decode(std::span<const uint8_t> bytes, std::string& error) {
    Picture picture;
    int channels = 0;
    // 16,384 a side is what textures take; the header is read first, so that a false size costs no memory.
    if (bytes.size() > INT32_MAX ||
        !stbi_info_from_memory(bytes.data(), int(bytes.size()), &picture.width, &picture.height, &channels)) {
        error = "not a picture (PNG, JPEG, TGA and BMP are read)";
        return {};
    }
    if (picture.width > 16384 || picture.height > 16384) {
        error = Print("{} x {} pixels; 16384 a side is the most", picture.width, picture.height);
        return {};
    }
    auto* data = stbi_load_from_memory(bytes.data(), int(bytes.size()), &picture.width, &picture.height, &channels, 4);
    if (!data) {
        error = stbi_failure_reason();
        return {};
    }
    size_t row = size_t(picture.width) * 4;
    picture.pixels.resize(row * size_t(picture.height));
    for (int32_t y = 0; y < picture.height; y++) {
        std::memcpy(&picture.pixels[size_t(picture.height - 1 - y) * row], data + size_t(y) * row, row);
    }
    stbi_image_free(data);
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
                mark[0] = mark[1] = mark[2] = uint8_t(apart * 16 > 60 ? 60 : apart * 16);
                continue;
            }
            mark[0] = 255;
            mark[1] = uint8_t(std::max(0, 200 - apart * 4));
            mark[2] = 0;
            if (result.differing++ == 0) {
                first = Print("first at {},{}: wanted {} {} {} {}, there is {} {} {} {}", x, y, a[0], a[1], a[2], a[3],
                              b[0], b[1], b[2], b[3]);
            }
        }
    }
    result.same = result.differing <= allowed;
    if (result.same) return result;
    result.text = Print("{} pixels differ by up to {}; {}", result.differing, result.largest, first);
    if (!report.empty() && sheet.Save(report)) result.text += Print("; see {}", report);
    return result;
}
}  // namespace engine::image
