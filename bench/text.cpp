/*
 * Fills a text with whole samples until it is long enough, cuts it to 2,000 characters, and times
 * two things on it: a bare loop over the glyphs, and the full layout from UTF-8. This is done for
 * a Latin and a Chinese sample with the same font and size. For each sample one printed line gives
 * both times, their ratio and the allocations of the timed layouts.
 */
#include <cstdio>
#include <string>
#include <vector>

#include "engine/ui/text/text_generator.h"
#include "measure.h"

/// Lays out 2,000 characters and compares that with a loop that only reads as many glyphs and writes their quads.
/// bench_text [FONT]
using namespace engine;

COUNT_ALLOCATIONS

int main(int count, char** words) {
    auto font = DynamicFont::FromFile(count > 1 ? words[1] : "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
    if (!font) return 1;
    const char* names[] = {"Latin", "Chinese"};
    const char* samples[] = {"The quick brown fox jumps over the lazy dog, then rests. ",
                             "天地玄黄，宇宙洪荒。日月盈昃，辰宿列张。寒来暑往，秋收冬藏。"};
    for (int sample = 0; sample < 2; ++sample) {
        std::string text;
        TextGenerator generator;
        TextSettings settings{
            .font = font.get(), .fontSize = 20, .vertical = VerticalOverflow::Overflow, .size = {600, 400}};
        while (generator.CharacterCount() < 2000) generator.Generate(text += samples[sample], settings);
        std::u16string units(generator.Text().substr(0, 2000));
        generator.Generate(units, settings);

        // Four corners a character, made beforehand so that the loop only writes.
        std::vector<UiVertex> quads(units.size() * 4);
        double plain = 1e6 * bench::Best(3000, [&] {
                           GlyphSet& set = font->Set(20, FontStyle::Normal);
                           UiVertex* out = quads.data();
                           float pen = 0;
                           for (char16_t c : units) {
                               const Glyph& glyph = set.At(c);
                               out[0] = {{pen + glyph.minX, glyph.maxY, 0}, settings.color, glyph.TopLeft()};
                               out[1] = {{pen + glyph.maxX, glyph.maxY, 0}, settings.color, glyph.TopRight()};
                               out[2] = {{pen + glyph.maxX, glyph.minY, 0}, settings.color, glyph.BottomRight()};
                               out[3] = {{pen + glyph.minX, glyph.minY, 0}, settings.color, glyph.BottomLeft()};
                               out += 4;
                               pen += glyph.advance;
                           }
                           asm volatile("" : : "r"(quads.data()) : "memory");
                       });
        std::string utf8;
        for (size_t i = 0, bytes = 0; i < 2000; ++i) {
            // A byte with the high bit set starts a character of three bytes here, as the Chinese
            // characters and marks of the sample all do; a sample with two- or four-byte
            // characters would be cut wrongly.
            size_t length = text[bytes] & 0x80 ? 3 : 1;
            utf8.append(text, bytes, length);
            bytes += length;
        }
        // Laid out once before the count is taken, so that first-time allocations stay out of it.
        // The number shown is for all the timed rounds together, not for each.
        generator.Generate(utf8, settings);
        size_t before = bench::allocations;
        double laidOut = 1e6 * bench::Best(3000, [&] { generator.Generate(utf8, settings); });
        std::printf(
            "%-8s %zu characters on %zu lines: %.1f us, plain loop %.1f us, ratio %.2f (at most 5), %zu allocations\n",
            names[sample], units.size(), generator.Lines().size(), laidOut, plain, laidOut / plain,
            bench::allocations - before);
    }
}
