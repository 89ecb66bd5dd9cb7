#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/text/font.h"
#include "engine/ui/text/mesh.h"

/// Lays a text out: one quad for each UTF-16 unit, whether it draws something or not, so that unit i owns the vertices
/// 4i (top left), 4i+1 (top right), 4i+2 (bottom right) and 4i+3 (bottom left). White space, markup and the second half
/// of a surrogate pair own quads without an area.
///
/// Markup: <b>, <i>, <size=20>, <color=#RRGGBB>, <color=red> with their closing tags, and the placeholder
/// <quad name=face size=24 width=1.5 />, which reserves 1.5 x 24 by 24 on the baseline. Its quad belongs to the tag's
/// first character and has the texture corners (0, 0) and (1, 1), which no glyph ever has. A tag that is unknown,
/// unclosed or wrongly nested stays visible as text.
///
/// Latin text breaks between words, Chinese anywhere except before closing and after opening punctuation. Broken UTF-8
/// shows replacement marks.
///
/// All lengths are in the control's units, y up, from its pivot; glyphs are drawn at font size x pixelsPerUnit. Texture
/// corners hold until the font's texture is rebuilt: generate again then. Main thread only. A generator that is used
/// again allocates nothing.
/// Example: generator.Generate("Level <b>7</b>", {.font = font.get(), .fontSize = 20, .size = {200, 40}});
///          mesh.AppendQuads(generator.Vertices());
namespace engine {

enum class TextAnchor {
    UpperLeft,
    UpperCenter,
    UpperRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    LowerLeft,
    LowerCenter,
    LowerRight
};
enum class HorizontalOverflow { Wrap, Overflow };
enum class VerticalOverflow { Truncate, Overflow };  // Truncate leaves out whole lines, never the first

struct TextSettings {
    DynamicFont* font = nullptr;  // without one nothing is drawn
    int fontSize = 14;            // 0: the font's own
    FontStyle style = FontStyle::Normal;
    glm::u8vec4 color{255};  // its alpha also fades coloured markup
    float lineSpacing = 1;
    TextAnchor anchor = TextAnchor::UpperLeft;
    HorizontalOverflow horizontal = HorizontalOverflow::Wrap;
    VerticalOverflow vertical = VerticalOverflow::Truncate;
    bool markup = true;
    bool bestFit = false;  // the largest size from minSize to maxSize at which all of it fits
    int minSize = 10, maxSize = 40;
    glm::vec2 size{0};      // of the control's rectangle
    glm::vec2 pivot{0.5f};  // of the rectangle, from 0 to 1
    float pixelsPerUnit = 1;
};

struct TextCharacter {
    float x = 0;        // of the pen before it
    float advance = 0;  // 0 for what draws nothing
};
struct TextLine {
    int start = 0;  // its first character
    float top = 0, height = 0;
};

class TextGenerator {
public:
    void Generate(std::string_view text, const TextSettings& settings);
    void Generate(std::u16string_view text, const TextSettings& settings);

    /// UTF-16 units of the text, markup included.
    int CharacterCount() const { return int(text_.size()); }
    std::u16string_view Text() const { return text_; }
    std::span<const UiVertex> Vertices() const { return {vertices_.data(), text_.size() * 4}; }
    /// One more than there are characters: the last one is the place behind the text.
    std::span<const TextCharacter> Characters() const { return characters_; }
    /// At least one. Lines that were cut off are not among them.
    std::span<const TextLine> Lines() const { return lines_; }
    int FontSize() const { return fontSize_; }  // as best fit found it

    /// The line on which the caret stands before character `i`.
    int LineOf(int i) const;
    /// The character before which a caret at this point belongs, from 0 to CharacterCount().
    int CaretAt(glm::vec2 point) const;

    /// The size that the text takes with the rectangle's size ignored, or its height at the width of the rectangle.
    /// They leave the generated text as it is.
    static float PreferredWidth(std::string_view text, const TextSettings& settings);
    static float PreferredHeight(std::string_view text, const TextSettings& settings);

private:
    enum class Kind : uint8_t { Text, Hidden, Quad };
    struct Run {  // characters of one look
        int begin, end;
        Kind kind;
        FontStyle style;
        int size;
        glm::u8vec4 color;
        GlyphSet* set;
        float width, height;  // of a placeholder, in pixels
    };
    struct Tag {
        int begin, end;
        enum class Type : uint8_t { Bold, Italic, Size, Color, Quad } type;
        bool closing, matched;
        float size, width;
        glm::u8vec4 color;
    };
    struct Row {
        int begin, end;
        float width, ascent, height;  // pixels
        float top;                    // pixels below the first one's top
    };

    void Lay(const TextSettings& settings);
    void MatchTags(size_t at);
    void FindRuns(const TextSettings& settings);
    bool ReadTag(size_t begin, Tag& tag) const;
    void Break(const TextSettings& settings, float limit);
    float MeasureRows(const TextSettings& settings);
    bool Fits(const TextSettings& settings);
    void Write(const TextSettings& settings, float height);
    glm::vec2 Measure(const TextSettings& settings, float limit);
    void SetText(std::string_view utf8);
    static glm::vec2 Preferred(std::string_view text, TextSettings settings, bool wraps);

    std::u16string text_;
    std::vector<UiVertex> vertices_;  // grows only
    std::vector<TextCharacter> characters_;
    std::vector<TextLine> lines_;
    int fontSize_ = 0;

    std::vector<Tag> tags_;
    std::vector<int> open_;
    std::vector<Run> runs_;
    std::vector<Glyph*> glyphs_;
    std::vector<Row> rows_;
    bool undrawn_ = false;
    uint32_t serial_ = 0;  // tells whether a rebuild notice generated again meanwhile
};
}  // namespace engine
