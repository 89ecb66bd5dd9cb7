/*
 * Draws glyph outlines with FreeType and packs the pictures into one atlas per font. Glyphs are
 * kept in sets by size and style; `Resolve` gives each its face and advance without drawing, and
 * `Request` draws those still missing. `Place` seeks room on shelves, `Grow` enlarges the atlas,
 * and `Empty` clears it for the present request once it can't grow. Whatever makes corners stale
 * sets `rebuilt_`, and `TellRebuilt` informs the listeners after the glyphs are settled.
 */
#include "engine/ui/text/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

#include "engine/base/log.h"
#include "engine/base/text.h"

namespace engine {
namespace detail {

struct FontFace {
    std::string bytes;  // the face reads from them as long as it lives
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    // Pixel size last set in the face. Fonts that share the face as a fallback may have asked for
    // another, so `Draw` compares first.
    int size = 0;
    std::vector<int16_t> kerning;  // font units, 95 x 95 printable ASCII characters; empty when there is none

    // The face goes before its library, which would otherwise free it first. `bytes` outlives
    // both, as members are destroyed after this body.
    ~FontFace() {
        if (face) FT_Done_Face(face);
        if (library) FT_Done_FreeType(library);
    }
    // Pixels per font unit: with 2048 units to the em, an advance of 1024 is 12 pixels at size 24.
    float Scale(int pixels) const { return float(pixels) / float(std::max<int>(face->units_per_EM, 1)); }
};
}  // namespace detail

namespace {
constexpr int kLargestGlyph = 500;  // pixels; beyond it a glyph is drawn at this size
constexpr int kFirstAtlas = 256;

struct RebuiltListeners {
    struct Entry {
        int id;
        std::function<void(DynamicFont&)> call;
    };
    // Shared, so that a round of calls can work on a copy of the list and still see that an entry
    // was removed.
    std::vector<std::shared_ptr<Entry>> entries;
    std::vector<std::weak_ptr<DynamicFont>> waiting;
    int lastId = 0;
    bool telling = false;
};
RebuiltListeners& RebuiltFonts() {
    static RebuiltListeners listeners;
    return listeners;
}

uint8_t LineBreaksOf(char32_t c) {
    // A no-break space is not among these, so it doesn't count as a space here.
    if (c == ' ' || c == '\t' || c == 0x3000) return Glyph::Space;
    constexpr std::u32string_view notFirst =
        U"!%),.:;?]}·’”…—、。〉》」』】〕〗々〟〞！％），．：；？］｝～ーぁぃぅぇぉっゃゅょァィゥェォッャュョ";
    constexpr std::u32string_view notLast = U"([{$‘“〈《「『【〔〖〝（［｛￥";
    uint8_t breaks = 0;
    // Hangul, CJK signs and ideographs, full-width forms, emoji and the later ideograph planes.
    // The flags add up: "「" is both `Wide` and `NotLast`.
    if ((c >= 0x1100 && c < 0x1200) || (c >= 0x2E80 && c < 0xA000) || (c >= 0xAC00 && c < 0xD800) ||
        (c >= 0xF900 && c < 0xFB00) || (c >= 0xFE30 && c < 0xFE50) || (c >= 0xFF00 && c < 0xFFF0) ||
        (c >= 0x1F000 && c < 0x40000))
        breaks |= Glyph::Wide;
    if (notFirst.find(c) != notFirst.npos) breaks |= Glyph::NotFirst;
    if (notLast.find(c) != notLast.npos) breaks |= Glyph::NotLast;
    return breaks;
}

std::shared_ptr<detail::FontFace> OpenFontFace(const char* path, std::string bytes, const std::string& name) {
    auto face = std::make_shared<detail::FontFace>();
    face->bytes = std::move(bytes);
    FT_Error error = FT_Init_FreeType(&face->library);
    if (!error)
        error = path ? FT_New_Face(face->library, path, 0, &face->face)
                     : FT_New_Memory_Face(face->library, reinterpret_cast<const FT_Byte*>(face->bytes.data()),
                                          FT_Long(face->bytes.size()), 0, &face->face);
    // On either failure the destructor of `FontFace` closes what was already opened.
    if (error) {
        Error("{}: is missing or no font (FreeType error {}); texts in it stay blank", name, int(error));
        return nullptr;
    }
    // Advances are scaled from font units and `Draw` loads no embedded bitmaps, so outlines are a
    // must.
    if (!FT_IS_SCALABLE(face->face)) {
        Error("{}: has fixed-size pictures only; use a TrueType or OpenType font with outlines", name);
        return nullptr;
    }
    // Kept in font units, so one table serves all sizes. The pair "AV" lies at 33 * 95 + 54 =
    // 3189; a pair that FreeType fails on stays 0.
    if (FT_HAS_KERNING(face->face)) {
        FT_UInt index[95];
        for (int i = 0; i < 95; ++i) index[i] = FT_Get_Char_Index(face->face, FT_ULong(' ' + i));
        face->kerning.resize(95 * 95);
        for (int i = 0; i < 95 * 95; ++i) {
            FT_Vector by{};
            if (!FT_Get_Kerning(face->face, index[i / 95], index[i % 95], FT_KERNING_UNSCALED, &by))
                face->kerning[i] = int16_t(std::clamp<FT_Pos>(by.x, INT16_MIN, INT16_MAX));
        }
    }
    return face;
}
}  // namespace

float GlyphSet::Kerning(char32_t first, char32_t second) const {
    // Unsigned, so a character below the space wraps round to a huge number and the one test
    // against 95 catches both ends.
    unsigned a = first - ' ', b = second - ' ';
    if (!kerning_ || a >= 95 || b >= 95) return 0;
    const auto& face = *font_->faces_[0];
    return std::round(face.kerning[a * 95 + b] * face.Scale(size_));
}

Glyph& GlyphSet::Add(char32_t c) {
    // Also bounds the page table: the largest code point gives 8704 pages of 128 places.
    if (c > 0x10FFFF) c = 0xFFFD;
    // U+7B49, for example, lies in page 246 at place 73.
    size_t page = c >> 7;
    if (page >= pages_.size()) pages_.resize(page + 1);
    if (!pages_[page]) pages_[page] = std::make_unique<Page>();
    Glyph*& place = (*pages_[page])[c & 127];
    if (!place) {
        Glyph glyph;
        glyph.character = c;
        glyph.size = size_;
        glyph.style = style_;
        glyph.breaks = LineBreaksOf(c);
        font_->Resolve(glyph);
        glyphs_.push_back(glyph);
        // The page keeps this address and requests pass it on, so `glyphs_` must not move its
        // elements when it grows.
        place = &glyphs_.back();
    }
    return *place;
}

DynamicFont::DynamicFont() = default;
DynamicFont::~DynamicFont() = default;

std::shared_ptr<DynamicFont> DynamicFont::Make(std::shared_ptr<detail::FontFace> face, std::string name) {
    if (!face) return nullptr;
    std::shared_ptr<DynamicFont> font(new DynamicFont);
    font->name = std::move(name);
    font->faces_.push_back(std::move(face));
    return font;
}
std::shared_ptr<DynamicFont> DynamicFont::Blank(std::string name) {
    std::shared_ptr<DynamicFont> font(new DynamicFont);
    font->name = std::move(name);
    return font;
}
std::shared_ptr<DynamicFont> DynamicFont::FromFile(const std::string& path) {
    return Make(OpenFontFace(path.c_str(), {}, path), path);
}
std::shared_ptr<DynamicFont> DynamicFont::FromBytes(std::string bytes, std::string name) {
    return Make(OpenFontFace(nullptr, std::move(bytes), name), name);
}

void DynamicFont::SetFallbacks(const std::vector<std::shared_ptr<DynamicFont>>& fonts) {
    // The metrics of a set come from the first face, so a font without one takes no fallbacks.
    if (faces_.empty()) return;
    // The font's own face stays first and former fallbacks go. Of each new one just its first face
    // is taken, and at most 255 in all, because a glyph stores its face in one byte.
    faces_.resize(1);
    for (const auto& font : fonts)
        if (font && font.get() != this && !font->faces_.empty() && faces_.size() < 255)
            faces_.push_back(font->faces_[0]);
    for (auto& set : sets_)
        for (Glyph& glyph : set->glyphs_) {
            auto before = std::pair(glyph.index, glyph.face);
            Resolve(glyph);
            if (before == std::pair(glyph.index, glyph.face)) continue;
            // A character that no face had counts as drawn once it was requested, so texts with
            // such a gap are told too when a fallback fills it.
            rebuilt_ = rebuilt_ || glyph.drawn;
            glyph.drawn = false;
        }
    TellRebuilt();
}

/// Finds the face that has the character, and its advance. Draws nothing.
void DynamicFont::Resolve(Glyph& glyph) {
    char32_t c = glyph.character;
    glyph.index = 0;
    glyph.advance = 0;
    if (c < ' ' && c != '\t') return;
    // The first face that has the character wins; index 0 means not found.
    auto find = [&](char32_t wanted) {
        for (size_t i = 0; i < faces_.size() && !glyph.index; ++i) {
            glyph.index = FT_Get_Char_Index(faces_[i]->face, wanted);
            glyph.face = uint8_t(i);
        }
    };
    find(c == '\t' || c == 0xA0 ? U' ' : c);
    if (!glyph.index && c == 0xFFFD) find('?');  // broken text shows that it is broken in every font
    if (!glyph.index) return;
    const auto& face = *faces_[glyph.face];
    FT_Fixed units = 0;
    FT_Get_Advance(face.face, glyph.index, FT_LOAD_NO_SCALE, &units);
    float advance = float(units) * face.Scale(glyph.size);
    // The same widening that `Draw` gives the outline: 2 pixels at size 48.
    if (int(glyph.style) & 1) advance += float(glyph.size) / 24;
    // Rounded after the multiplication: a space of 6.2 pixels makes a tab of 25, not 24.
    glyph.advance = std::round(c == '\t' ? advance * 4 : advance);
}

GlyphSet& DynamicFont::Set(int size, FontStyle style) {
    if (size <= 0) size = defaultSize;
    // Done before the search, so sizes 600 and 500 share one set.
    size = std::clamp(size, 1, kLargestGlyph);
    for (auto& set : sets_)
        if (set->size_ == size && set->style_ == style) return *set;
    auto set = std::make_unique<GlyphSet>();
    set->font_ = this;
    set->size_ = uint16_t(size);
    set->style_ = style;
    set->ascent = set->lineHeight = float(size);
    if (!faces_.empty()) {
        const auto& face = *faces_[0];
        float scale = face.Scale(size);
        set->kerning_ = !face.kerning.empty();
        set->ascent = std::round(face.face->ascender * scale);
        // The descender is negative. Ascender 1900, descender -500 and height 2300 give 2400
        // units, which is 23 pixels at size 20 with 2048 units to the em.
        set->lineHeight =
            std::round(std::max<float>(face.face->height, face.face->ascender - face.face->descender) * scale);
    }
    // Sets are held by pointer, so references handed out before stay valid when this list grows.
    sets_.push_back(std::move(set));
    return *sets_.back();
}

const Glyph& DynamicFont::Get(char32_t c, int size, FontStyle style) {
    static const Glyph none;
    const Glyph& glyph = Set(size, style).At(c);
    // Nothing is drawn here: without a request before, the shared empty glyph comes back.
    return glyph.drawn ? glyph : none;
}

bool DynamicFont::Request(std::string_view text, int size, FontStyle style) {
    GlyphSet& set = Set(size, style);
    std::vector<Glyph*> glyphs;
    glyphs.reserve(text.size());
    // `NextCodePoint` moves `i` on.
    for (size_t i = 0; i < text.size();) glyphs.push_back(&set.At(NextCodePoint(text, i)));
    return Request(glyphs);
}

bool DynamicFont::Request(std::span<Glyph* const> glyphs) {
    bool missing = false;
    for (Glyph* glyph : glyphs) missing = missing || (glyph && !glyph->drawn);
    if (!missing) return true;

    // All glyphs of the request get its number before anything is drawn, those already in the
    // atlas too, so that `Empty` can tell which to keep.
    uint32_t request = ++requests_;
    for (Glyph* glyph : glyphs)
        if (glyph) glyph->asked = request;
    // The atlas is emptied at most once a request, and not while listeners are being told, as that
    // would make corners stale that they have just fetched.
    bool all = true, mayEmpty = !RebuiltFonts().telling;
    for (Glyph* glyph : glyphs) {
        if (!glyph || glyph->drawn || Draw(*glyph, true)) continue;
        if (mayEmpty) {
            mayEmpty = false;
            Empty(request);
            // No growing here: that has already failed for this glyph.
            if (Draw(*glyph, false)) continue;
        }
        all = false;
    }
    if (!all && !toldFull_) {
        toldFull_ = true;
        Warn(
            "{}: its texture of {} x {} pixels is full; some characters stay blank. Use fewer sizes or raise the limit",
            name, atlas_.width, atlas_.height);
    }
    // Comes last, so that listeners find the final corners, and also when some glyphs had no room.
    TellRebuilt();
    return all;
}

/// False when there is no room.
bool DynamicFont::Draw(Glyph& glyph, bool mayGrow) {
    glyph.minX = glyph.maxX = glyph.minY = glyph.maxY = 0;
    glyph.uvMin = glyph.uvMax = glm::vec2(0);
    // Without a picture to draw, the glyph still counts as drawn, or each request would try it
    // again. The same holds for the FreeType failures below.
    if (!glyph.index || (glyph.breaks & Glyph::Space)) return glyph.drawn = true;
    detail::FontFace& source = *faces_[glyph.face];
    FT_Face face = source.face;
    if (source.size != glyph.size) {
        FT_Set_Pixel_Sizes(face, 0, glyph.size);
        source.size = glyph.size;
    }
    // Light hinting fits shapes to the pixel grid in height only, so their widths still suit the
    // unhinted advances of `Resolve`.
    if (FT_Load_Glyph(face, glyph.index, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP)) return glyph.drawn = true;
    FT_GlyphSlot slot = face->glyph;
    if (slot->format == FT_GLYPH_FORMAT_OUTLINE) {
        // In 1/64 pixel: size 48 gives 128, which is 2 pixels.
        if (int(glyph.style) & 1) FT_Outline_Embolden(&slot->outline, FT_Pos(glyph.size * 64 / 24));
        if (int(glyph.style) & 2) {
            // In 16.16 fixed point: x gains about 0.21 of the height, a slant of some 12 degrees.
            FT_Matrix slant{0x10000, 0x0366A, 0, 0x10000};
            FT_Outline_Transform(&slot->outline, &slant);
        }
    }
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return glyph.drawn = true;
    const FT_Bitmap& bitmap = slot->bitmap;
    int width = int(bitmap.width), height = int(bitmap.rows), x = 0, y = 0;
    if (width == 0 || height == 0 || bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return glyph.drawn = true;
    // Each growth doubles a side or makes the first atlas, so this ends with a place or at the
    // limit.
    while (!Place(width, height, x, y))
        if (!mayGrow || !Grow()) return false;
    // FreeType's rows run from the top down, the atlas from the bottom up. A picture 10 high at y
    // 1 has its first row in atlas row 10 and its last in row 1.
    for (int row = 0; row < height; ++row)
        std::memcpy(&atlas_.pixels[size_t(y + height - 1 - row) * atlas_.width + x],
                    bitmap.buffer + ptrdiff_t(row) * bitmap.pitch, width);
    MarkDirty(x, y, width, height);
    glyph.minX = float(slot->bitmap_left);
    glyph.maxX = float(slot->bitmap_left + width);
    // Measured from the baseline: a top of 12 and a height of 15 reach down to -3.
    glyph.minY = float(slot->bitmap_top - height);
    glyph.maxY = float(slot->bitmap_top);
    glyph.uvMin = glm::vec2(x, y) / glm::vec2(atlas_.width, atlas_.height);
    glyph.uvMax = glm::vec2(x + width, y + height) / glm::vec2(atlas_.width, atlas_.height);
    return glyph.drawn = true;
}

/// One pixel stays free around each glyph, so that neighbours don't bleed and no corner is exactly 0 or 1.
bool DynamicFont::Place(int width, int height, int& x, int& y) {
    Shelf* best = nullptr;
    int top = 1;
    for (Shelf& shelf : shelves_) {
        // Shelves are stacked upwards, so after the loop this is the first free row above the last
        // one.
        top = shelf.y + shelf.height + 1;
        if (shelf.height >= height && shelf.x + width + 1 <= atlas_.width && (!best || shelf.height < best->height))
            best = &shelf;
    }
    // For a height of 10, a shelf above 17 is wasteful. It is still used when no new shelf fits.
    bool wasteful = best && best->height > height * 3 / 2 + 2;
    if ((!best || wasteful) && top + height + 1 <= atlas_.height && 1 + width + 1 <= atlas_.width) {
        // A little higher than asked for, so that letters of one size share a shelf.
        int rounded = std::min((height + 3) / 4 * 4, atlas_.height - top - 1);
        // A height of 13 gets a shelf of 16. The cap leaves a free row at the edge and can't fall
        // below `height`, as the test above made sure of that room.
        shelves_.push_back({top, rounded, 1});
        // Adding a shelf may have moved the others, so a pointer from the search can't be used any
        // more.
        best = &shelves_.back();
    }
    if (!best) return false;
    x = best->x;
    y = best->y;
    best->x += width + 1;
    return true;
}

bool DynamicFont::Grow() {
    int width = atlas_.width, height = atlas_.height;
    // The width doubles first: 256 x 256, 512 x 256, 512 x 512, as far as the limit allows.
    if (width == 0)
        width = height = std::min(kFirstAtlas, atlasLimit);
    else if (width <= height && width * 2 <= atlasLimit)
        width *= 2;
    else if (height * 2 <= atlasLimit)
        height *= 2;
    else
        return false;
    std::vector<uint8_t> pixels(size_t(width) * height);
    // Copied row by row, as the row length may change. Pixel positions stay, so the shelves remain
    // valid and gain the new width.
    for (int row = 0; row < atlas_.height; ++row)
        std::memcpy(&pixels[size_t(row) * width], &atlas_.pixels[size_t(row) * atlas_.width], atlas_.width);
    // Corners are fractions of the atlas: when the width doubles, 0.5 becomes 0.25.
    glm::vec2 scale = glm::vec2(atlas_.width, atlas_.height) / glm::vec2(width, height);
    for (auto& set : sets_)
        for (Glyph& glyph : set->glyphs_) {
            glyph.uvMin *= scale;
            glyph.uvMax *= scale;
        }
    // The first atlas makes nothing stale, as no corners into it were handed out.
    rebuilt_ = rebuilt_ || atlas_.width > 0;
    atlas_.pixels = std::move(pixels);
    atlas_.width = width;
    atlas_.height = height;
    MarkDirty(0, 0, width, height);
    return true;
}

/// Makes room: only the glyphs of the request `keep` stay.
void DynamicFont::Empty(uint32_t keep) {
    std::fill(atlas_.pixels.begin(), atlas_.pixels.end(), uint8_t(0));
    shelves_.clear();
    MarkDirty(0, 0, atlas_.width, atlas_.height);
    // Kept glyphs are placed anew as well, so their old corners are stale too.
    rebuilt_ = true;
    std::vector<Glyph*> kept;
    for (auto& set : sets_)
        for (Glyph& glyph : set->glyphs_) {
            if (glyph.drawn && glyph.asked == keep) kept.push_back(&glyph);
            glyph.drawn = false;
        }
    for (Glyph* glyph : kept) Draw(*glyph, false);
}

void DynamicFont::MarkDirty(int x, int y, int width, int height) {
    ++atlas_.version;
    // A width of 0 means that no change is waiting.
    if (atlas_.dirtyWidth == 0) {
        atlas_.dirtyX = x;
        atlas_.dirtyY = y;
        atlas_.dirtyWidth = width;
        atlas_.dirtyHeight = height;
        return;
    }
    // The area grows to span both: x 1 to 11 and x 50 to 60 become x 1, width 59.
    int right = std::max(atlas_.dirtyX + atlas_.dirtyWidth, x + width);
    int top = std::max(atlas_.dirtyY + atlas_.dirtyHeight, y + height);
    atlas_.dirtyX = std::min(atlas_.dirtyX, x);
    atlas_.dirtyY = std::min(atlas_.dirtyY, y);
    atlas_.dirtyWidth = right - atlas_.dirtyX;
    atlas_.dirtyHeight = top - atlas_.dirtyY;
}

void DynamicFont::TellRebuilt() {
    if (!rebuilt_) return;
    // Reset before the calls, as a listener may request glyphs and cause another rebuild, which
    // must be noticed.
    rebuilt_ = false;
    RebuiltListeners& all = RebuiltFonts();
    all.waiting.push_back(weak_from_this());
    // A call from within a listener just joins the queue; the loop of the outer call gets to it.
    if (all.telling) return;
    // Ends the round even if an exception leaves it; otherwise `telling` would stay set and nobody
    // would be told again.
    struct Telling {
        RebuiltListeners& all;
        ~Telling() {
            all.telling = false;
            all.waiting.clear();
        }
    } guard{all};
    all.telling = true;
    // By index, as listeners can lengthen the queue meanwhile.
    for (size_t i = 0; i < all.waiting.size(); ++i) {
        auto font = all.waiting[i].lock();
        if (!font) continue;
        // A copy, so that listeners may add and remove entries during the round.
        auto now = all.entries;
        for (const auto& entry : now) {
            if (!entry->call) continue;
            try {
                // A listener that removes itself empties `entry->call`; the copy keeps the running
                // function alive.
                auto call = entry->call;
                call(*font);
            } catch (const std::exception& e) {
                Error("a listener for rebuilt font textures failed: {}", e.what());
            }
        }
    }
}

int DynamicFont::AddRebuiltListener(std::function<void(DynamicFont&)> listener) {
    RebuiltListeners& all = RebuiltFonts();
    all.entries.push_back(
        std::make_shared<RebuiltListeners::Entry>(RebuiltListeners::Entry{++all.lastId, std::move(listener)}));
    return all.lastId;
}
void DynamicFont::RemoveRebuiltListener(int id) {
    auto& entries = RebuiltFonts().entries;
    for (size_t i = 0; i < entries.size(); ++i)
        if (entries[i]->id == id) {
            // A round under way may still hold this entry in its copy of the list, and skips it
            // once the call is empty.
            entries[i]->call = nullptr;
            entries.erase(entries.begin() + ptrdiff_t(i));
            return;
        }
}
}  // namespace engine
