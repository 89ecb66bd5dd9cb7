#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

/// Pictures in memory, read from and written to PNG, and compared in tests.
/// Rows run from the lowest to the highest one, as textures do; files are turned round on the way in and out.
/// Example: image::Picture screen{64, 64, device->ReadPixels(texture)}; screen.Save("screen.png");
namespace engine::image {

struct Picture {
    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint8_t> pixels;  // red, green, blue, alpha

    bool empty() const { return pixels.empty(); }
    /// From the bottom left corner; outside it is all 0.
    std::array<uint8_t, 4> At(int32_t x, int32_t y) const;
    /// False and one logged line when the file can't be written.
    bool Save(const std::string& file) const;
    std::vector<uint8_t> Png() const;
};

/// PNG and JPEG, see picture_file.h. Empty and `error` filled when the bytes are no picture.
Picture Decode(std::span<const uint8_t> bytes, std::string& error);
/// The same from a file, with the error logged.
Picture Load(const std::string& file);

struct Difference {
    bool same = false;
    int32_t differing = 0;  // pixels with a channel further apart than the tolerance
    int32_t largest = 0;    // of any channel
    std::string text;       // for a failed test
};
/// `allowed` pixels may differ by more than `tolerance`, for edges. On a failure writes `report` (when it is named):
/// the wanted picture, the one there is, and their difference in strong colours, side by side.
Difference CompareTo(const Picture& wanted, const Picture& there, int32_t tolerance = 2, int32_t allowed = 0,
                     const std::string& report = {});
}  // namespace engine::image
