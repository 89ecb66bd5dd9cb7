#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/graphics/device/picture_file.h"

/// The bytes of a "texture" asset: the plain pixels of a picture, which unpack several times faster than its PNG file
/// decodes. Any thread.
/// Example: PictureData picture; if (ReadPicture(bundle->Read(asset, error), picture)) Upload(picture.Pixels());
///
/// The bytes, little-endian: format u32 (1; 2 for a grey picture of 16 bits), width u32, height u32, filter u32,
/// settings (u32 length and text), pixels. The filter stores each pixel's difference to the one above (1) or to its
/// left (2), which packs better.
namespace engine {

struct PictureData {
    uint32_t width = 0, height = 0;
    /// The JSON object in the file NAME.png.json beside the picture, or an empty text.
    std::string settings;
    bool wide = false;
    /// Red, green, blue, alpha of a byte each; when `wide`, one grey value of two. The top row first.
    std::span<const uint8_t> Pixels() const { return memory.Span().subspan(begin); }

    Bytes memory;
    size_t begin = 0;
};

/// Takes the asset's bytes over and undoes the filter in place; false when they are damaged.
bool ReadPicture(Bytes bytes, PictureData& picture);
std::string WritePicture(const image::PictureFile& picture, std::string_view settings = {});
}  // namespace engine
