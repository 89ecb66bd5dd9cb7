/*
 * Writes pictures made so that each of the three filters suits one of them, and checks that the
 * pixels and the settings text come back unchanged. The same bytes, cut short or with a changed
 * header byte, must then be refused.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/content/picture_data.h"

namespace engine {
namespace {
bool PictureFrom(std::string_view text, PictureData& picture) {
    // The reader takes the bytes over, so the text is copied and can be cut or changed again
    // afterwards.
    Bytes bytes(text.size());
    std::copy(text.begin(), text.end(), bytes.data());
    return ReadPicture(std::move(bytes), picture);
}
}  // namespace

TEST(PictureData, EveryFilterGivesThePixelsBack) {
    constexpr uint32_t width = 37, height = 23;
    std::mt19937 random(1);
    std::vector<uint8_t> row(width * 4), column(height * 4);
    for (auto* list : {&row, &column})
        for (auto& value : *list) value = static_cast<uint8_t>(random());
    for (uint32_t filter = 0; filter < 3; ++filter) {
        // The sums wrap at 256 on purpose, so the step between neighbours stays 3 only in byte
        // arithmetic: 254 is followed by 1.
        std::vector<uint8_t> pixels;
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                for (uint32_t c = 0; c < 4; ++c)
                    // One colour; rows that climb by the line; columns that climb by the pixel.
                    pixels.push_back(filter == 0   ? 7
                                     : filter == 1 ? static_cast<uint8_t>(row[x * 4 + c] + y * 3)
                                                   : static_cast<uint8_t>(column[y * 4 + c] + x * 3));
        image::PictureFile file{width, height, false, Bytes(pixels.size())};
        std::copy(pixels.begin(), pixels.end(), file.pixels.data());
        auto text = WritePicture(file, "{}");
        // Byte 12 holds the filter the writer chose, which shows that each picture really tests a
        // different one.
        EXPECT_EQ(text[12], static_cast<char>(filter));
        PictureData picture;
        ASSERT_TRUE(PictureFrom(text, picture));
        EXPECT_TRUE(std::equal(pixels.begin(), pixels.end(), picture.Pixels().begin(), picture.Pixels().end()))
            << filter;
        EXPECT_EQ(picture.settings, "{}");
        for (size_t cut : {size_t(0), size_t(3), size_t(18), text.size() - 1})
            EXPECT_FALSE(PictureFrom(std::string_view(text).substr(0, cut), picture));
        // Done last in the round, since it spoils the text for good.
        text[4] = '\xff';
        EXPECT_FALSE(PictureFrom(text, picture));
    }
}
}  // namespace engine
