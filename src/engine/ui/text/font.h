#pragma once
#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// Dynamic fonts: glyphs are drawn into an atlas when a text asks for them.
/// The atlas lies in ordinary memory as 8-bit coverage; the texture beside it follows: a change of `version` means that
/// the pixels in `dirty` are new, and a change of width or height that all of them are. It grows up to `atlasLimit`;
/// then glyphs that no text asked for lately make room. Either way the texture corners handed out before are stale, and
/// the class-wide "rebuilt" notice goes out before the request returns. A text that keeps corners asks for its
/// characters again in the notice. Notices never nest: what a listener causes is told afterwards. Nothing is thrown out
/// while one runs, so they come to an end; what doesn't fit then stays blank. Main thread only.
/// Example: auto font = DynamicFont::FromFile("fonts/game.ttf");
///          font->Request("Level 7", 24);
///          const Glyph& l = font->Get('L', 24);
namespace engine {

namespace detail {
struct FontFace;
}

enum class FontStyle : uint8_t { Normal = 0, Bold = 1, Italic = 2, BoldAndItalic = 3 };

/// One character at one size, in pixels from the pen on the baseline, y up. A character that no font has is all zero.
struct Glyph {
    float advance = 0;
    float minX = 0, maxX = 0, minY = 0, maxY = 0;
    glm::vec2 uvMin{0}, uvMax{0};  // bottom left and top right in the atlas, from 0 to 1

    glm::vec2 BottomLeft() const { return uvMin; }
    glm::vec2 TopRight() const { return uvMax; }
    glm::vec2 TopLeft() const { return {uvMin.x, uvMax.y}; }
    glm::vec2 BottomRight() const { return {uvMax.x, uvMin.y}; }
    float Height() const { return maxY - minY; }

    /// Where lines may break around this character.
    enum Break : uint8_t { Space = 1, Wide = 2, NotFirst = 4, NotLast = 8 };
    uint8_t breaks = 0;
    bool drawn = false;  // box and corners are valid
    uint8_t face = 0;    // the main font, then the fallbacks
    uint32_t index = 0;  // in the face; 0 when no face has it
    char32_t character = 0;
    uint32_t asked = 0;  // the last request that wanted it
    uint16_t size = 0;
    FontStyle style = FontStyle::Normal;
};

/// The glyphs of one size and style. It lives as long as its font; so do the glyphs, whose values change in place.
class GlyphSet {
public:
    float ascent = 0, lineHeight = 0;  // pixels; the baseline lies `ascent` below a line's top
    /// Advance and breaks are always valid, box and corners only when `drawn`.
    Glyph& At(char32_t c) {
        size_t page = c >> 7;
        if (page < pages_.size() && pages_[page])
            if (Glyph* glyph = (*pages_[page])[c & 127]) return *glyph;
        return Add(c);
    }
    bool HasKerning() const { return kerning_; }
    /// How much closer (negative) the second of two ASCII characters moves to the first.
    float Kerning(char32_t first, char32_t second) const;

private:
    friend class DynamicFont;
    using Page = std::array<Glyph*, 128>;
    Glyph& Add(char32_t c);

    class DynamicFont* font_ = nullptr;
    uint16_t size_ = 0;
    FontStyle style_ = FontStyle::Normal;
    bool kerning_ = false;
    std::vector<std::unique_ptr<Page>> pages_;
    std::deque<Glyph> glyphs_;
};

struct FontAtlas {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  // rows from the bottom up
    uint32_t version = 0;
    int dirtyX = 0, dirtyY = 0, dirtyWidth = 0, dirtyHeight = 0;
};

class DynamicFont : public std::enable_shared_from_this<DynamicFont> {
public:
    /// Null when it is no outline font; the log says why.
    static std::shared_ptr<DynamicFont> FromFile(const std::string& path);
    static std::shared_ptr<DynamicFont> FromBytes(std::string bytes, std::string name);
    /// Has no characters at all: stands in for a font that can't be read.
    static std::shared_ptr<DynamicFont> Blank(std::string name);
    ~DynamicFont();

    std::string name;
    int defaultSize = 16;   // stands in for size 0
    int atlasLimit = 4096;  // longest side in pixels

    /// Fonts whose glyphs fill the gaps of this one, first come first served.
    void SetFallbacks(const std::vector<std::shared_ptr<DynamicFont>>& fonts);

    /// Draws what is missing. False when something found no room. Characters that no font has are no failure.
    bool Request(std::string_view text, int size = 0, FontStyle style = FontStyle::Normal);
    /// The same for glyphs of this font's sets.
    bool Request(std::span<Glyph* const> glyphs);
    /// The glyph as requested before; an empty one when it was not requested, found no room or doesn't exist.
    const Glyph& Get(char32_t c, int size = 0, FontStyle style = FontStyle::Normal);
    GlyphSet& Set(int size, FontStyle style);

    const FontAtlas& Atlas() const { return atlas_; }
    void Uploaded() { atlas_.dirtyWidth = atlas_.dirtyHeight = 0; }

    /// The notice "font texture rebuilt" of all fonts. Listeners may add and remove listeners; one that was removed
    /// isn't called any more, one that was added waits for the next notice.
    static int AddRebuiltListener(std::function<void(DynamicFont&)> listener);
    static void RemoveRebuiltListener(int id);

private:
    friend class GlyphSet;
    struct Shelf {
        int y, height, x;
    };
    DynamicFont();
    static std::shared_ptr<DynamicFont> Make(std::shared_ptr<detail::FontFace> face, std::string name);
    void Resolve(Glyph& glyph);
    bool Draw(Glyph& glyph, bool mayGrow);
    bool Place(int width, int height, int& x, int& y);
    bool Grow();
    void Empty(uint32_t keep);
    void MarkDirty(int x, int y, int width, int height);
    void TellRebuilt();

    std::vector<std::shared_ptr<detail::FontFace>> faces_;
    std::vector<std::unique_ptr<GlyphSet>> sets_;
    FontAtlas atlas_;
    std::vector<Shelf> shelves_;
    uint32_t requests_ = 0;
    bool rebuilt_ = false, toldFull_ = false;
};
}  // namespace engine
