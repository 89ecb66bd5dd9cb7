#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/base/bytes.h"

/// PNG and JPEG files, told apart by their first bytes; nothing else is read. Files come from servers and players: what
/// is damaged, cut off or too large for its own bytes gives an error, never more memory than the picture takes.
/// Threads: any.
/// Example: PictureFile picture; if (!ReadPictureFile(bytes, picture, error)) Warn("{}: {}", path, error);
namespace engine::image {

struct PictureFile {
    int32_t width = 0, height = 0;
    /// A grey PNG of 16 bits, as height maps are: two bytes a pixel in the machine's order. All others have four: red,
    /// green, blue, alpha.
    bool wide = false;
    Bytes pixels;  // the top row first
};

/// A side may have 16,384 pixels, the whole 67 million.
bool ReadPictureFile(std::span<const uint8_t> file, PictureFile& picture, std::string& error);

/// Of four bytes a pixel, the top row first.
std::vector<uint8_t> WritePng(int32_t width, int32_t height, std::span<const uint8_t> pixels);
}  // namespace engine::image
