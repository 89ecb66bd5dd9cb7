/*
 * Turns laid-out text into pixels in memory, so that tests can compare what two layouts look like.
 * ChineseFont loads the font, a TextGenerator lays the text out with it, and TextPicture blends
 * the atlas texels under the resulting quads into a buffer that starts out black.
 */
#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "engine/ui/text/text_generator.h"

namespace engine {

// A missing font file is a failed expectation and not an abort, so the caller still gets the null
// pointer.
inline std::shared_ptr<DynamicFont> ChineseFont() {
    auto font = DynamicFont::FromFile("/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
    EXPECT_TRUE(font) << "install fonts-wqy-microhei";
    return font;
}

/// Draws glyph quads into a grey picture, pixel for pixel as a graphics card would with the nearest texel.
/// (0, 0) of the quads is the picture's centre.
struct TextPicture {
    int width, height;
    // Must stay behind width and height: members are initialized in the order of declaration, and
    // this one reads both.
    std::vector<uint8_t> rgb = std::vector<uint8_t>(size_t(width) * height * 3);

    uint8_t& At(int x, int y, int channel) { return rgb[(size_t(y) * width + x) * 3 + channel]; }
    void Draw(std::span<const UiVertex> quads, const FontAtlas& atlas) {
        for (size_t i = 0; i + 3 < quads.size(); i += 4) {
            // Corners 0 and 2 lie opposite each other and give the whole rectangle. The quads' y
            // axis points up and the picture's down: in a picture 60 high, y = 10 becomes row 20.
            const UiVertex &a = quads[i], &c = quads[i + 2];
            bool placeholder = quads[i + 1].uv == glm::vec2(1) && quads[i + 3].uv == glm::vec2(0);
            float left = a.position.x + width / 2.f, top = height / 2.f - a.position.y;
            float right = c.position.x + width / 2.f, bottom = height / 2.f - c.position.y;
            for (int y = std::max(0, int(std::floor(top))); y < std::min<float>(bottom, height); ++y)
                for (int x = std::max(0, int(std::floor(left))); x < std::min<float>(right, width); ++x) {
                    float u = (x + 0.5f - left) / (right - left), v = (y + 0.5f - top) / (bottom - top);
                    // The loops start at the rounded-down edge, so a pixel's centre can lie
                    // outside the quad: with left = 2.7, pixel 2 has its centre at 2.5 and u is
                    // negative.
                    if (u < 0 || u > 1 || v < 0 || v > 1) continue;
                    int texelX = int((a.uv.x + (c.uv.x - a.uv.x) * u) * atlas.width);
                    int texelY = int((a.uv.y + (c.uv.y - a.uv.y) * v) * atlas.height);
                    int cover = placeholder ? 90 : atlas.pixels[size_t(texelY) * atlas.width + texelX];
                    for (int channel = 0; channel < 3; ++channel) {
                        uint8_t& out = At(x, y, channel);
                        // Cover 0 keeps the old value and 255 replaces it with the vertex colour.
                        // A placeholder has no texels to read, so it gets an even 90 of 255.
                        out = uint8_t(out + (a.color[channel] - out) * cover / 255);
                    }
                }
        }
    }
};
}  // namespace engine
