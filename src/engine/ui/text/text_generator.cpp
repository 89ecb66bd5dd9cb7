/*
 * Lays out UTF-16 text with optional markup and writes four vertices for each UTF-16 unit, besides
 * the character and line positions that carets need. FindRuns cuts the text into runs of one look,
 * Break finds glyphs and rows, MeasureRows stacks the rows, and Write turns them into vertices.
 * Each pass reads what the one before left in the members, so their order is fixed. Measuring
 * stops before Write and needs no drawn glyphs. Layout counts in pixels; results are divided by
 * `pixelsPerUnit`.
 */
#include "engine/ui/text/text_generator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "engine/base/text.h"

namespace engine {
namespace {
constexpr float kNoLineLimit = std::numeric_limits<float>::infinity();
constexpr float kTextTolerance = 0.01f;  // pixels, for widths that went through a division and back
constexpr int kLongestTag = 256;

// Rounds to the nearest size: 14 at 1.25 pixels per unit is 17.5 and gives 18. Anything below one
// pixel, NaN too, gives 1.
int TextPixelSize(const TextSettings& settings, float size) {
    float pixels = size * settings.pixelsPerUnit;
    return pixels >= 1 ? int(std::min(pixels + 0.5f, 10000.0f)) : 1;
}

// Prohibitions win over permissions. Otherwise a line may break after a space or on either side of
// a wide character.
bool MayBreakLine(unsigned before, unsigned after) {
    if ((after & Glyph::NotFirst) || (before & Glyph::NotLast)) return false;
    return (before & Glyph::Space) || ((before | after) & Glyph::Wide);
}

// `value` changes only on success, so callers can put a default there first. A final '%' is
// dropped without scaling: "50%" reads as 50.
bool ReadTagNumber(std::u16string_view text, float& value) {
    char plain[24];
    if (!text.empty() && text.back() == '%') text.remove_suffix(1);
    if (text.empty() || text.size() > sizeof plain) return false;
    for (size_t i = 0; i < text.size(); ++i) plain[i] = text[i] < 128 ? char(text[i]) : '?';
    float number = 0;
    auto [end, error] = std::from_chars(plain, plain + text.size(), number, std::chars_format::fixed);
    // The negation refuses NaN, which from_chars can read, along with negative numbers; infinity
    // passes and is capped below.
    if (error != std::errc() || end != plain + text.size() || !(number >= 0)) return false;
    value = std::min(number, 10000.0f);
    return true;
}

bool ReadTagColor(std::u16string_view text, glm::u8vec4& color) {
    struct Named {
        std::string_view name;
        uint32_t value;
    };
    static constexpr Named names[] = {
        {"aqua", 0x00FFFFFF},    {"black", 0x000000FF},    {"blue", 0x0000FFFF},      {"brown", 0xA52A2AFF},
        {"cyan", 0x00FFFFFF},    {"darkblue", 0x0000A0FF}, {"fuchsia", 0xFF00FFFF},   {"gray", 0x808080FF},
        {"green", 0x008000FF},   {"grey", 0x808080FF},     {"lightblue", 0xADD8E6FF}, {"lime", 0x00FF00FF},
        {"magenta", 0xFF00FFFF}, {"maroon", 0x800000FF},   {"navy", 0x000080FF},      {"olive", 0x808000FF},
        {"orange", 0xFFA500FF},  {"purple", 0x800080FF},   {"red", 0xFF0000FF},       {"silver", 0xC0C0C0FF},
        {"teal", 0x008080FF},    {"white", 0xFFFFFFFF},    {"yellow", 0xFFFF00FF}};
    uint32_t value = 0;
    if (!text.empty() && text[0] == '#') {
        text.remove_prefix(1);
        // Short forms double each digit: "#f80" becomes ff8800, and the missing alpha is filled
        // with 255.
        bool brief = text.size() == 3 || text.size() == 4;
        if (!brief && text.size() != 6 && text.size() != 8) return false;
        for (char16_t c : text) {
            int digit = c < 128 ? HexDigit(char(c)) : -1;
            if (digit < 0) return false;
            value = value << 4 | uint32_t(digit);
            if (brief) value = value << 4 | uint32_t(digit);
        }
        if (text.size() == 3 || text.size() == 6) value = value << 8 | 255;
    } else {
        auto same = [&](const Named& named) {
            return std::equal(text.begin(), text.end(), named.name.begin(), named.name.end(),
                              [](char16_t a, char b) { return a == char16_t(b); });
        };
        auto found = std::find_if(std::begin(names), std::end(names), same);
        if (found == std::end(names)) return false;
        value = found->value;
    }
    color = glm::u8vec4(value >> 24, value >> 16 & 255, value >> 8 & 255, value & 255);
    return true;
}

/// A canvas that is scaled away has no pixels; its text is laid out all the same.
TextSettings SoundTextSettings(TextSettings settings) {
    if (!(settings.pixelsPerUnit > 0)) settings.pixelsPerUnit = 1;
    return settings;
}
}  // namespace

void TextGenerator::SetText(std::string_view utf8) {
    // Four bytes of UTF-8 become two units: U+1F600 gives 0xD83D and 0xDE00. The buffer is written
    // through a bare pointer, so it needs its full size first.
    text_.resize(utf8.size());  // never more units than bytes
    char16_t* out = text_.data();
    for (size_t i = 0; i < utf8.size();) {
        if (static_cast<unsigned char>(utf8[i]) < 0x80) {
            *out++ = char16_t(utf8[i++]);
            continue;
        }
        char32_t c = NextCodePoint(utf8, i);
        if (c >= 0x10000) {
            *out++ = char16_t(0xD800 + ((c - 0x10000) >> 10));
            c = 0xDC00 + ((c - 0x10000) & 0x3FF);
        }
        *out++ = char16_t(c);
    }
    text_.resize(size_t(out - text_.data()));
}

void TextGenerator::Generate(std::string_view utf8, const TextSettings& settings) {
    SetText(utf8);
    Lay(SoundTextSettings(settings));
}
void TextGenerator::Generate(std::u16string_view utf16, const TextSettings& settings) {
    text_.assign(utf16);
    Lay(SoundTextSettings(settings));
}

void TextGenerator::Lay(const TextSettings& settings) {
    uint32_t mine = ++serial_;
    fontSize_ = settings.fontSize > 0 || !settings.font ? settings.fontSize : settings.font->defaultSize;
    if (settings.bestFit && settings.font) {
        // Binary search for the largest size that fits. From 10 to 40 it tries 25, then 33 if that
        // fits or 17 if not. With the minimum above the maximum, the maximum counts.
        int low = std::max(1, std::min(settings.minSize, settings.maxSize)), high = std::max(low, settings.maxSize);
        while (low < high) {
            // Rounding up matters: with 10 and 11 left it tries 11. Trying 10 with success would
            // leave `low` unchanged, and the loop would never end.
            fontSize_ = (low + high + 1) / 2;
            if (Fits(settings))
                low = fontSize_;
            else
                high = fontSize_ - 1;
        }
        // The last size tried may have been too big, and the smallest is taken even when it
        // doesn't fit, so the runs and rows are built anew below.
        fontSize_ = low;
    }
    FindRuns(settings);
    Break(settings,
          settings.horizontal == HorizontalOverflow::Wrap ? settings.size.x * settings.pixelsPerUnit : kNoLineLimit);
    // Advances and break rules are valid for undrawn glyphs, so layout can come first; Write needs
    // boxes and corners and must wait. The glyph pointers survive the request, since glyphs change
    // in place.
    if (undrawn_) {
        // May raise the rebuilt notice, and a listener may use this very generator: then its result is the newer one.
        settings.font->Request(glyphs_);
        if (serial_ != mine) return;
    }
    Write(settings, MeasureRows(settings));
}

// False means that the characters stay plain text and `tag` is not to be used. A tag can't contain
// a line break, so hiding one never swallows a row.
bool TextGenerator::ReadTag(size_t begin, Tag& tag) const {
    size_t end = begin + 1;
    while (end < text_.size() && end - begin < kLongestTag && text_[end] != '>' && text_[end] != '<' &&
           text_[end] != '\n')
        ++end;
    if (end >= text_.size() || text_[end] != '>') return false;
    std::u16string_view inside(&text_[begin + 1], end - begin - 1);
    tag = {};
    tag.begin = int(begin);
    tag.end = int(end) + 1;
    tag.closing = !inside.empty() && inside[0] == '/';
    if (tag.closing) inside.remove_prefix(1);
    std::u16string_view value;
    size_t equals = inside.find(u'=');
    if (!inside.starts_with(u"quad ") && equals != inside.npos) {
        if (tag.closing) return false;
        value = inside.substr(equals + 1);
        inside = inside.substr(0, equals);
        if (value.size() > 1 && value.front() == '"' && value.back() == '"') value = value.substr(1, value.size() - 2);
    }
    // Bold and italic take no value, so "<b=1>" stays text. Size and color replace this with
    // whether their value could be read.
    bool plain = value.empty();
    if (inside == u"b")
        tag.type = Tag::Type::Bold;
    else if (inside == u"i")
        tag.type = Tag::Type::Italic;
    else if (inside == u"size")
        tag.type = Tag::Type::Size, plain = tag.closing || ReadTagNumber(value, tag.size);
    else if (inside == u"color")
        tag.type = Tag::Type::Color, plain = tag.closing || ReadTagColor(value, tag.color);
    else if (inside.starts_with(u"quad ") && !tag.closing) {
        // A quad has no closing tag, so it is matched at once. Size -1 stands for that of the
        // surrounding text; the width is a factor of the height.
        tag.type = Tag::Type::Quad;
        tag.matched = true;
        tag.size = -1;
        tag.width = 1;
        if (inside.back() == '/') inside.remove_suffix(1);
        for (size_t at = 5; at < inside.size();) {
            size_t stop = std::min(inside.find(u' ', at), inside.size());
            std::u16string_view word = inside.substr(at, stop - at);
            if (word.starts_with(u"size=")) ReadTagNumber(word.substr(5), tag.size);
            if (word.starts_with(u"width=")) ReadTagNumber(word.substr(6), tag.width);
            at = stop + 1;
        }
    } else {
        return false;
    }
    return plain;
}

/// Which tags belong together, from the first '<' on.
void TextGenerator::MatchTags(size_t at) {
    tags_.clear();
    open_.clear();
    // Open tags of each type, kept in step with `open_`. A count above 0 guarantees that the
    // search back meets a partner before the stack is empty.
    int opened[4] = {};
    for (Tag tag; at != text_.npos; at = text_.find(u'<', at)) {
        if (!ReadTag(at, tag)) {
            ++at;
            continue;
        }
        at = size_t(tag.end);
        if (tag.type != Tag::Type::Quad) {
            int& waiting = opened[int(tag.type)];
            if (!tag.closing) {
                ++waiting;
                open_.push_back(int(tags_.size()));
            } else if (waiting > 0) {
                // What was opened inside and is still open is wrongly nested and stays text.
                for (bool found = false; !found; open_.pop_back()) {
                    // In "<b><i></b></i>", "</b>" takes the i off unmatched and then matches the
                    // b. "</i>" finds nothing waiting, so both italic tags show as text.
                    Tag& last = tags_[size_t(open_.back())];
                    --opened[int(last.type)];
                    found = last.matched = last.type == tag.type;
                }
                tag.matched = true;
            }
        }
        tags_.push_back(tag);
    }
}

/// Cuts the text into stretches of one look.
void TextGenerator::FindRuns(const TextSettings& settings) {
    runs_.clear();
    int count = CharacterCount();
    // Runs come out in text order and cover each character once, tags included, and even empty
    // text gets one. Write steps through them without a bounds check, and MeasureRows reads one
    // for an empty row, so both depend on this.
    Run now{0, count, Kind::Text, settings.style, fontSize_, settings.color, nullptr, 0, 0};
    size_t at = settings.markup ? text_.find(u'<') : text_.npos;
    auto push = [&](Run run) {
        if (settings.font) run.set = &settings.font->Set(TextPixelSize(settings, float(run.size)), run.style);
        runs_.push_back(run);
    };
    if (at == text_.npos) return push(now);

    MatchTags(at);
    open_.clear();  // from here on: runs' looks to go back to
    int from = 0;
    auto until = [&](int end) {
        if (end <= from) return;
        now.begin = from;
        now.end = from = end;
        push(now);
    };
    for (size_t i = 0; i < tags_.size(); ++i) {
        Tag& tag = tags_[i];
        if (!tag.matched) continue;
        until(tag.begin);
        from = tag.end;
        Run hidden = now;
        hidden.begin = tag.begin;
        hidden.end = tag.end;
        hidden.kind = Kind::Hidden;
        if (tag.type == Tag::Type::Quad) {
            hidden.kind = Kind::Quad;
            hidden.height = std::round((tag.size < 0 ? float(now.size) : tag.size) * settings.pixelsPerUnit);
            hidden.width = std::round(hidden.height * tag.width);
        } else if (tag.closing) {
            // The opening tag keeps what it replaced.
            const Tag& opening = tags_[size_t(open_.back())];
            // Matched tags nest properly and unmatched ones were skipped, so the top of the stack
            // is this tag's partner.
            open_.pop_back();
            switch (tag.type) {
                case Tag::Type::Size:
                    now.size = int(opening.size);
                    break;
                case Tag::Type::Color:
                    now.color = opening.color;
                    break;
                default:
                    now.style = FontStyle(int(opening.size));
            }
        } else {
            open_.push_back(int(i));
            switch (tag.type) {
                case Tag::Type::Size: {
                    int size = std::max(1, int(tag.size));
                    // Old and new change places: inside 16, "<size=30>" leaves 16 in the tag and
                    // 30 in `now`, until the closing tag puts 16 back.
                    tag.size = float(now.size);
                    now.size = size;
                    break;
                }
                case Tag::Type::Color: {
                    glm::u8vec4 color = tag.color;
                    // Alpha is scaled by that of the settings, not of the surrounding tag, so
                    // nested colors don't fade twice: 128 under 128 gives 64.
                    color.a = uint8_t(color.a * settings.color.a / 255);
                    tag.color = now.color;
                    now.color = color;
                    break;
                }
                default:
                    tag.size = float(int(now.style));
                    now.style = FontStyle(int(now.style) | (tag.type == Tag::Type::Bold ? 1 : 2));
            }
        }
        push(hidden);
    }
    until(count);
}

/// Looks the glyphs up and finds the lines. `limit` in pixels.
void TextGenerator::Break(const TextSettings& settings, float limit) {
    size_t count = text_.size();
    rows_.clear();
    glyphs_.resize(count);
    characters_.resize(count + 1);
    characters_[count] = {};
    undrawn_ = false;
    limit += kTextTolerance;

    // `pen` is the end of the row so far, `inked` the end of its last character that isn't a
    // space. The AtBreak pair holds both for `breakAt`, the latest place to break; when that
    // equals `rowBegin`, there is none yet.
    int rowBegin = 0, breakAt = 0;
    float pen = 0, inked = 0, penAtBreak = 0, inkedAtBreak = 0;
    unsigned before = 0;
    auto endRow = [&](int end, float width) {
        rows_.push_back({rowBegin, end, width, 0, 0, 0});
        rowBegin = breakAt = end;
    };
    // Spaces never cause a break; they hang over the edge. Take a limit of 50, letters of 10 and a
    // space of 5: in "aaa bbb" the first b notes a break at 4 with pen 35 and inked 30. The second
    // would reach 55, so the row ends with width 30 and the next goes on from pen 10.
    auto put = [&](int i, float advance, unsigned breaks) {
        if (!(breaks & Glyph::Space)) {
            if (MayBreakLine(before, breaks) && pen > 0) {
                breakAt = i;
                penAtBreak = pen;
                inkedAtBreak = inked;
            }
            // Runs twice at most: if what moved to the new row is still too wide, the row breaks
            // right before this character. `pen > 0` lets a character wider than the line stand
            // alone instead of looping forever.
            while (pen + advance > limit && pen > 0) {
                if (breakAt <= rowBegin) {  // a word longer than the line
                    breakAt = i;
                    penAtBreak = pen;
                    inkedAtBreak = inked;
                }
                endRow(breakAt, inkedAtBreak);
                pen -= penAtBreak;
                inked -= penAtBreak;
            }
            inked = pen + advance;
        }
        pen += advance;
        before = breaks;
    };

    for (const Run& run : runs_) {
        // Tags, and all text when there is no font, get no glyphs and no width. A quad puts its
        // whole width on its first character.
        if (run.kind != Kind::Text || !run.set) {
            for (int i = run.begin; i < run.end; ++i) {
                glyphs_[size_t(i)] = nullptr;
                characters_[size_t(i)].advance = 0;
            }
            if (run.kind == Kind::Quad) {
                characters_[size_t(run.begin)].advance = run.width;
                put(run.begin, run.width, Glyph::Wide);
            }
            continue;
        }
        GlyphSet& set = *run.set;
        bool kerning = set.HasKerning();
        for (int i = run.begin; i < run.end; ++i) {
            char32_t c = text_[size_t(i)];
            if (c == '\n') {
                glyphs_[size_t(i)] = nullptr;
                characters_[size_t(i)].advance = 0;
                // The newline belongs to the row it ends. Trailing spaces count only up to the
                // limit: with pen 60, inked 45 and limit 50 the width is 50.
                endRow(i + 1, std::min(pen, std::max(inked, limit - kTextTolerance)));
                pen = inked = 0;
                before = 0;
                continue;
            }
            bool pair = false;
            if (c >= 0xD800 && c < 0xE000) {
                // Both halves must lie in the same run; a lone half is looked up as U+FFFD.
                pair = c < 0xDC00 && i + 1 < run.end && text_[size_t(i) + 1] >= 0xDC00 && text_[size_t(i) + 1] < 0xE000;
                c = pair ? 0x10000 + ((c - 0xD800) << 10) + (text_[size_t(i) + 1] - 0xDC00) : 0xFFFD;
            }
            Glyph& glyph = set.At(c);
            undrawn_ |= !glyph.drawn;
            glyphs_[size_t(i)] = &glyph;
            characters_[size_t(i)].advance = glyph.advance;
            // Only pairs within one run are kerned, as both need the same set. The shift goes into
            // the advance of the character before, which keeps the stored advances in step with
            // `pen`.
            if (kerning && i > run.begin) {
                float closer = set.Kerning(text_[size_t(i) - 1], c);
                if (closer != 0 && pen > 0) {
                    characters_[size_t(i) - 1].advance += closer;
                    pen += closer;
                }
            }
            put(i, glyph.advance, glyph.breaks);
            if (pair) {
                ++i;
                glyphs_[size_t(i)] = nullptr;
                characters_[size_t(i)].advance = 0;
            }
        }
    }
    // Ends the last row even when it is empty, so empty text and text ending in a newline keep a
    // place for the caret.
    endRow(int(count), std::min(pen, std::max(inked, limit - kTextTolerance)));
}

/// Answers the height of all rows in pixels.
float TextGenerator::MeasureRows(const TextSettings& settings) {
    float top = 0, height = 0;
    size_t run = 0;
    for (Row& row : rows_) {
        float below = 0;
        auto take = [&](const Run& part) {
            if (part.set && part.kind != Kind::Hidden) {
                row.ascent = std::max(row.ascent, part.set->ascent);
                // The parts above and below the shared baseline are maximized apart: 20 of 25 and
                // 12 of 18 give 20 + 6 = 26.
                below = std::max(below, part.set->lineHeight - part.set->ascent);
            }
            if (part.kind == Kind::Quad) row.ascent = std::max(row.ascent, part.height);
        };
        row.ascent = 0;
        while (run + 1 < runs_.size() && runs_[run].end <= row.begin) ++run;
        // The run at `run` counts even for an empty row, so the row behind a final newline has a
        // height.
        for (size_t i = run; i < runs_.size() && (i == run || runs_[i].begin < row.end); ++i) take(runs_[i]);
        if (row.ascent == 0 && runs_[run].set) {  // nothing but markup
            row.ascent = runs_[run].set->ascent;
            below = runs_[run].set->lineHeight - row.ascent;
        }
        row.height = row.ascent + below;
        row.top = top;
        // Spacing moves the next row but adds nothing below the last: two rows of 20 at 1.5 have
        // tops 0 and 30 and height 50.
        height = top + row.height;
        top += std::round(row.height * settings.lineSpacing);
    }
    return height;
}

glm::vec2 TextGenerator::Measure(const TextSettings& settings, float limit) {
    FindRuns(settings);
    Break(settings, limit);
    float height = MeasureRows(settings), width = 0;
    for (const Row& row : rows_) width = std::max(width, row.width);
    return {width, height};
}

bool TextGenerator::Fits(const TextSettings& settings) {
    glm::vec2 room = settings.size * settings.pixelsPerUnit + kTextTolerance;
    glm::vec2 needed = Measure(settings, settings.horizontal == HorizontalOverflow::Wrap ? room.x : kNoLineLimit);
    return needed.x <= room.x && needed.y <= room.y;
}

void TextGenerator::Write(const TextSettings& settings, float height) {
    size_t count = text_.size();
    // The buffer never shrinks, so old vertices may lie behind the first `count * 4`, which are
    // all written below.
    if (vertices_.size() < count * 4) vertices_.resize(std::max(count * 4, vertices_.size() * 2));
    glm::vec2 room = settings.size * settings.pixelsPerUnit;
    if (settings.vertical == VerticalOverflow::Truncate && height > room.y + kTextTolerance) {
        // The first row stays even when it is too tall. With rows of 20 in a room of 50 the third
        // would end at 60, so two remain and the anchor aligns a height of 40.
        size_t shown = 1;
        while (shown < rows_.size() && rows_[shown].top + rows_[shown].height <= room.y + kTextTolerance) ++shown;
        height = rows_[shown - 1].top + rows_[shown - 1].height;
        rows_.resize(shown);
    }

    // Whole pixels from the rectangle's upper left corner keep the glyphs crisp.
    float perPixel = 1 / settings.pixelsPerUnit;
    glm::vec2 corner(-settings.pivot.x * settings.size.x, (1 - settings.pivot.y) * settings.size.y);
    // The anchor counts three to a row from the upper left: 5 gives 1 sideways and 0.5 downwards.
    float sideways = float(int(settings.anchor) % 3) / 2, downwards = float(int(settings.anchor) / 3) / 2;
    float first = std::floor((room.y - height) * downwards);

    lines_.clear();
    float pen = 0, baseline = 0;
    UiVertex* out = vertices_.data();
    // Characters without a picture get four equal vertices, so a character's vertices always start
    // at four times its index.
    auto flat = [&](glm::u8vec4 color) {
        glm::vec3 position(corner.x + pen * perPixel, corner.y - baseline * perPixel, 0);
        for (int k = 0; k < 4; ++k) *out++ = {position, color, glm::vec2(0)};
    };
    // The box is relative to the pen with y up, while `baseline` is measured downwards from the
    // corner, hence the subtraction.
    auto quad = [&](float left, float right, float bottom, float top, glm::u8vec4 color, glm::vec2 uvMin,
                    glm::vec2 uvMax) {
        left = corner.x + (pen + left) * perPixel;
        right = corner.x + (pen + right) * perPixel;
        top = corner.y + (top - baseline) * perPixel;
        bottom = corner.y + (bottom - baseline) * perPixel;
        out[0] = {{left, top, 0}, color, {uvMin.x, uvMax.y}};
        out[1] = {{right, top, 0}, color, uvMax};
        out[2] = {{right, bottom, 0}, color, {uvMax.x, uvMin.y}};
        out[3] = {{left, bottom, 0}, color, uvMin};
        out += 4;
    };
    size_t run = 0;
    for (const Row& row : rows_) {
        lines_.push_back({row.begin, corner.y - (first + row.top) * perPixel, row.height * perPixel});
        pen = std::floor((room.x - row.width) * sideways);
        baseline = first + row.top + row.ascent;
        for (int i = row.begin; i < row.end;) {
            while (runs_[run].end <= i) ++run;
            const Run& part = runs_[run];
            for (int end = std::min(row.end, part.end); i < end; ++i) {
                TextCharacter& character = characters_[size_t(i)];
                const Glyph* glyph = glyphs_[size_t(i)];
                // Break left pixels here, and units overwrite them below. The advance must be read
                // first, and Write can't run twice on the same Break.
                float advance = character.advance;
                if (glyph && glyph->maxX > glyph->minX)
                    quad(glyph->minX, glyph->maxX, glyph->minY, glyph->maxY, part.color, glyph->uvMin, glyph->uvMax);
                else if (part.kind == Kind::Quad && i == part.begin)
                    quad(0, part.width, 0, part.height, part.color, glm::vec2(0), glm::vec2(1));
                else
                    flat(part.color);
                character = {corner.x + pen * perPixel, advance * perPixel};
                pen += advance;
            }
        }
    }
    // Behind the last row: what was cut off, and the place of a caret at the end.
    for (size_t i = rows_.empty() ? 0 : size_t(rows_.back().end); i <= count; ++i) {
        if (i < count) flat(settings.color);
        characters_[i] = {corner.x + pen * perPixel, 0};
    }
}

int TextGenerator::LineOf(int i) const {
    auto behind =
        std::upper_bound(lines_.begin(), lines_.end(), i, [](int at, const TextLine& line) { return at < line.start; });
    return std::max(0, int(behind - lines_.begin()) - 1);
}

int TextGenerator::CaretAt(glm::vec2 point) const {
    if (lines_.empty()) return 0;
    size_t line = 0;
    while (line + 1 < lines_.size() && point.y < lines_[line + 1].top) ++line;
    int end = CharacterCount();
    if (line + 1 < lines_.size()) {
        end = lines_[line + 1].start - 1;  // before the line break, or before the space that the line was broken at
        char16_t last = text_[size_t(end)];
        if (last != '\n' && last != ' ') ++end;
    }
    int best = lines_[line].start;
    for (int i = best; i < end; ++i) {
        const TextCharacter& character = characters_[size_t(i)];
        // The nearer side wins: with two characters of 10 from x = 0, a point at 12 is past 5 but
        // not 15 and gives 1.
        if (point.x > character.x + character.advance / 2) best = i + 1;
    }
    // The first half of a surrogate pair carries the whole width, so a point past its middle lands
    // between the halves; the caret moves on behind both.
    if (best < end && text_[size_t(best)] >= 0xDC00 && text_[size_t(best)] < 0xE000) ++best;
    return best;
}

glm::vec2 TextGenerator::Preferred(std::string_view utf8, TextSettings settings, bool wraps) {
    // Shared by all calls, which keeps its buffers. Measuring makes no request, so it raises no
    // rebuilt notice whose listener could come back here.
    static TextGenerator generator;
    settings = SoundTextSettings(settings);
    generator.SetText(utf8);
    generator.fontSize_ = settings.fontSize > 0 || !settings.font ? settings.fontSize : settings.font->defaultSize;
    float scale = settings.pixelsPerUnit;
    return generator.Measure(settings, wraps ? settings.size.x * scale : kNoLineLimit) / scale;
}
float TextGenerator::PreferredWidth(std::string_view utf8, const TextSettings& settings) {
    return Preferred(utf8, settings, false).x;
}
// With wrapping on, `settings.size.x` must already hold the final width, as the rows are broken at
// it.
float TextGenerator::PreferredHeight(std::string_view utf8, const TextSettings& settings) {
    return Preferred(utf8, settings, settings.horizontal == HorizontalOverflow::Wrap).y;
}
}  // namespace engine
