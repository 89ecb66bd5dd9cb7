/*
 * Turns pixels into the bytes of a picture asset and back. Writing tries the filters that suit the
 * pixel size, has zlib measure how small each result gets, and keeps the best one, still
 * uncompressed. Reading checks the header against the bytes that follow it, then adds the
 * differences up in place.
 */
#include "engine/content/picture_data.h"

#include <zlib.h>

#include "engine/base/text.h"

namespace engine {
namespace {
constexpr uint32_t pictureFormat = 1, wideFormat = 2, largestSide = 16384;
enum PictureFilter : uint32_t { PlainPixels, FromAbove, FromLeft, PictureFilters };

// Differences come from the untouched input and wrap at 256: 3 after 5 is stored as 254, and 254 +
// 5 gives 3 again.
std::string FilteredPixels(std::span<const uint8_t> pixels, size_t row, uint32_t filter) {
    std::string out(reinterpret_cast<const char*>(pixels.data()), pixels.size());
    size_t back = filter == FromAbove ? row : 4;
    if (filter == FromAbove)
        for (size_t i = row; i < out.size(); ++i) out[i] = static_cast<char>(pixels[i] - pixels[i - back]);
    // A row's first pixel has no left neighbour and stays plain, so rows can be undone
    // independently.
    if (filter == FromLeft)
        for (size_t i = 4; i < out.size(); ++i)
            if (i % row >= 4) out[i] = static_cast<char>(pixels[i] - pixels[i - back]);
    return out;
}
}  // namespace

bool ReadPicture(Bytes bytes, PictureData& picture) {
    ByteReader in(bytes.Span());
    auto format = in.Number<uint32_t>();
    picture.width = in.Number<uint32_t>(), picture.height = in.Number<uint32_t>();
    auto filter = in.Number<uint32_t>();
    picture.settings = in.Text();
    picture.wide = format == wideFormat;
    size_t each = picture.wide ? 2 : 4;
    // Wide pictures can't use FromLeft: its loop steps four bytes, and a row of two-byte pixels
    // may end in the middle of a step.
    if (in.Failed() || (format != pictureFormat && !picture.wide) || filter >= PictureFilters ||
        (picture.wide && filter == FromLeft) || picture.width > largestSide || picture.height > largestSide ||
        in.Left() != size_t(picture.width) * picture.height * each)
        return false;
    // Has to be worked out before the move takes `bytes` away.
    picture.begin = bytes.size() - in.Left();
    picture.memory = std::move(bytes);
    size_t row = size_t(picture.width) * each, size = row * picture.height;
    auto* pixels = picture.memory.data() + picture.begin;
    // From the top down, as a row needs the restored one above it.
    if (filter == FromAbove)
        for (size_t line = row; line < size; line += row) {
            uint8_t* __restrict below = pixels + line;
            const uint8_t* __restrict above = pixels + line - row;
            for (size_t i = 0; i < row; ++i) below[i] = static_cast<uint8_t>(below[i] + above[i]);
        }
    if (filter == FromLeft)
        for (size_t line = 0; line < size; line += row) {
            // The four channels at once: the mask keeps carries out of the neighbours.
            uint32_t left = 0;
            for (size_t i = 0; i < row; i += 4) {
                uint32_t value;
                std::memcpy(&value, pixels + line + i, 4);
                // For one channel, 0xf0 + 0x20: the low bits give 0x90, the top bits differ, so
                // 0x80 is flipped and 0x10 is left, the sum modulo 256.
                left = ((left & 0x7f7f7f7f) + (value & 0x7f7f7f7f)) ^ ((left ^ value) & 0x80808080);
                std::memcpy(pixels + line + i, &left, 4);
            }
        }
    return true;
}

std::string WritePicture(const image::PictureFile& picture, std::string_view settings) {
    size_t row = size_t(picture.width) * (picture.wide ? 2 : 4);
    std::string best;
    uint32_t bestFilter = PlainPixels;
    uLong bestSize = ~0ul;
    for (uint32_t filter = PlainPixels; filter < (picture.wide ? FromLeft : PictureFilters); ++filter) {
        auto tried = FilteredPixels(picture.pixels.Span(), row, filter);
        auto size = compressBound(tried.size());
        std::string packed(size, '\0');
        // The quickest level will do, since the packed bytes are thrown away and just their size
        // is compared.
        compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(tried.data()),
                  tried.size(), 1);
        if (size < bestSize) bestSize = size, best = std::move(tried), bestFilter = filter;
    }
    ByteWriter out;
    for (auto number :
         {picture.wide ? wideFormat : pictureFormat, uint32_t(picture.width), uint32_t(picture.height), bestFilter})
        out.Number(number);
    out.Text(settings);
    out.out += best;
    return std::move(out.out);
}

}  // namespace engine
