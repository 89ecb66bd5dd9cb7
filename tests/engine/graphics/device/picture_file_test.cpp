/*
 * Checks that ReadPictureFile turns PNG and JPEG bytes into the right pixels, and that bytes it
 * cannot read give an error and no pixels. The samples are kept as hex text, which FromHex makes
 * into bytes. One test compares decoded pixels with known values and sends a picture through
 * WritePng and back; the other feeds in foreign, shortened and altered bytes.
 */
#include "engine/graphics/device/picture_file.h"

#include <gmock/gmock.h>

#include "engine/graphics/device/image.h"

namespace engine::image {
namespace {

// Takes two digits for each byte, so an odd last digit is dropped: "4a4" gives the one byte 0x4a.
// A pair with no hex digit to read makes std::stoi throw.
std::vector<uint8_t> FromHex(std::string_view text) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i + 1 < text.size(); i += 2)
        bytes.push_back(uint8_t(std::stoi(std::string(text.substr(i, 2)), nullptr, 16)));
    return bytes;
}
const std::string kPng = "89504e470d0a1a0a0000000d49484452", kPngEnd = "0000000049454e44ae426082";
/// Grey, 3 x 2 pixels of 16 bits: 0, 1, 65535; 256, 257, 0x1234.
const std::string kHeights = kPng +
                             "00000003000000021000000000e88fe585000000164944415478da6360606060fcff9f8191819151c8"
                             "0400116c02493dfcfd2e" +
                             kPngEnd;
/// 16 pixels of one bit: the last one blue, the others a half-clear red.
const std::string kPalette = kPng +
                             "0000001000000001010300"
                             "0000edb7bc1c00000006504c5445ff00000000ff6ca1fd8e0000000174"
                             "524e5380ad5e5b460000000b4944415478da6360600400000400022cde48ad" +
                             kPngEnd;
/// Says 8000 x 8000 pixels, and has three bytes of them.
const std::string kHollow = kPng + "00001f4000001f40080600000006f1adf40000000b4944415478da4b4c4a0600024d0127" + kPngEnd;
const std::string kJpeg =
    "ffd8ffe000104a46494600010100000100010000ffdb0043001b12141714111b1716171e1c1b2028422b28252528513a3d3042605565645f"
    "555d5b6a7899816a7190735b5d85b586909ea3abadab6780bcc9baa6c799a8aba4ffdb0043011c1e1e2823284e2b2b4ea46e5d6ea4a4a4a4"
    "a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4a4ffc00011080008000803"
    "012200021101031101ffc4001500010100000000000000000000000000000001ffc40014100100000000000000000000000000000000ffc4"
    "0014010100000000000000000000000000000004ffc40014110100000000000000000000000000000000ffda000c03010002110311003f00"
    "80067bffd9";
}  // namespace

// The reads here share one picture, so each has to replace the pixels and size that the one before
// left.
TEST(PictureFiles, KeepWhatTheyHold) {
    PictureFile picture;
    std::string error;
    ASSERT_TRUE(ReadPictureFile(FromHex(kHeights), picture, error)) << error;
    EXPECT_TRUE(picture.wide);
    ASSERT_EQ(picture.pixels.size(), 12u);
    uint16_t heights[6];
    // Six samples of 2 bytes make the 12 bytes, compared in the machine's own byte order. 1 and
    // 256 are each other with their bytes swapped, so a wrong order would show.
    std::memcpy(heights, picture.pixels.data(), 12);
    EXPECT_THAT(heights, testing::ElementsAre(0, 1, 65535, 256, 257, 0x1234));

    ASSERT_TRUE(ReadPictureFile(FromHex(kPalette), picture, error)) << error;
    EXPECT_THAT(std::vector(picture.pixels.data(), picture.pixels.data() + 4), testing::ElementsAre(255, 0, 0, 128));
    // At four bytes a pixel the sixteenth starts at 15 * 4 = 60.
    EXPECT_THAT(std::vector(picture.pixels.data() + 60, picture.pixels.data() + 64),
                testing::ElementsAre(0, 0, 255, 255));

    ASSERT_TRUE(ReadPictureFile(FromHex(kJpeg), picture, error)) << error;
    EXPECT_EQ(picture.width, 8);
    const int wanted[] = {200, 100, 50, 255};
    for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(picture.pixels.data()[i], wanted[i], 12) << i;

    std::vector<uint8_t> pixels(40 * 30 * 4);
    // A row is 40 * 4 = 160 bytes, and i / 160 shifts the pattern by one with each row, so
    // misplaced rows would not match.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = uint8_t(i * 7 + i / 160);
    ASSERT_TRUE(ReadPictureFile(WritePng(40, 30, pixels), picture, error)) << error;
    EXPECT_TRUE(std::ranges::equal(picture.pixels.Span(), pixels));
}

TEST(PictureFiles, FaultsAreErrorsWhateverTheySay) {
    // A JPEG whose pixels need a table that is not there.
    std::string tableless = kJpeg;
    // The four digits after the marker are the segment's length, which counts its own two bytes
    // but not the marker's. So 0043 is 67 bytes, and 4 + 2 * 67 = 138 digits go.
    for (size_t at; (at = tableless.find("ffdb00")) != std::string::npos;)
        tableless.erase(at, 4 + 2 * size_t(std::stoi(tableless.substr(at + 4, 4), nullptr, 16)));
    const std::string netpbm = "P6 4000 4000 65535\n";
    const std::pair<std::vector<uint8_t>, const char*> cases[] = {
        {{}, "is no PNG or JPEG picture"},
        {{netpbm.begin(), netpbm.end()}, "is no PNG or JPEG picture"},
        {FromHex(kHollow), "is damaged (it is cut off)"},
        {FromHex(kPng + "00100000000000011000000000"), "is damaged (it is cut off)"},
        {FromHex(tableless), "is damaged (Quantization table 0x"},
        {FromHex(kJpeg.substr(0, kJpeg.size() - 24)), "is damaged (Premature end"},
    };
    for (auto& [bytes, wanted] : cases) {
        PictureFile picture;
        std::string error;
        EXPECT_FALSE(ReadPictureFile(bytes, picture, error)) << wanted;
        EXPECT_THAT(error, testing::StartsWith(wanted));
        EXPECT_EQ(picture.pixels.size(), 0u);
    }
    // Cut anywhere, or with any byte changed, it is a picture or an error.
    for (const std::string& whole : {kHeights, kPalette, kJpeg})
        for (size_t i = 0; i < whole.size() / 2; ++i) {
            auto changed = FromHex(whole), cut = changed;
            // XOR with 0x55 flips four bits, so the byte is sure to change; cut keeps the first i
            // bytes, from none up to all but one.
            changed[i] ^= 0x55, cut.resize(i);
            for (auto& bytes : {changed, cut}) {
                PictureFile picture;
                std::string error;
                bool good = ReadPictureFile(bytes, picture, error);
                // Pixels come with success and a message with failure, never both and never
                // neither.
                EXPECT_EQ(good, picture.pixels.size() > 0);
                EXPECT_EQ(good, error.empty());
            }
        }
}
}  // namespace engine::image
