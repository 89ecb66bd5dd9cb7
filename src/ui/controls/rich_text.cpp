/*
 * Turns a text with its own markup into the quads and child images that show it. A change of the
 * text goes through SetVerticesDirty to UpdateQuadImage, which has GetOutputText replace the
 * markup and note the vertex ranges of links and underlines, and then sets up a pooled image for
 * each picture. When the mesh is built, FillMesh moves those images to their placeholders,
 * measures the boxes of links and underlines, and appends the lines. Clicks are looked up in the
 * link boxes. Ranges count 4 vertices for each UTF-16 unit, so rewriting and text generator must
 * agree on the units.
 */
#include "ui/controls/rich_text.h"

#include <algorithm>
#include <cmath>

#include "engine/base/regex.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"

using engine::Image;
using engine::Print;
using engine::Ref;
using engine::Regex;
using engine::Sprite;
using engine::UiMesh;
using engine::UiVertex;
using engine::vec2;
using engine::vec3;

// Texts come from other players: so much of them is drawn, the rest is left out.
static constexpr int kMostFrames = 64, kMostImages = 256;

// A code point above 0xFFFF takes two units: "a" followed by U+1F600 gives 3. Counting bytes or
// code points instead would shift each vertex range behind such a character.
static int UnitsOf(std::string_view text) {  // UTF-16, as the text generator counts
    int units = 0;
    for (size_t i = 0; i < text.size();) units += engine::NextCodePoint(text, i) > 0xFFFF ? 2 : 1;
    return units;
}

/// Copies the text with every match replaced. `replace(match, units so far)` answers what stands in its place.
/// Matches end with `closing`: without one in the rest it isn't searched for each of thousands of tags that were only
/// opened.
template <class F>
static std::string Rewrite(const std::string& text, const Regex& regex, const char* closing, F&& replace) {
    Regex::Match match;
    std::string out;
    size_t at = 0;
    int units = 0;
    while (text.find(closing, at) != text.npos && regex.Find(text, match, at)) {
        std::string_view between = std::string_view(text).substr(at, match.begin - at);
        out += between;
        units += UnitsOf(between);
        std::string instead = replace(match, units);
        out += instead;
        // Counts the output and not the source, so the next match learns its place in the text as
        // it will stand after this pass.
        units += UnitsOf(instead);
        at = match.end;
    }
    return out.append(text, at);
}

// --- markup ---------------------------------------------------------------------------------------------------------

std::string RichText::GetOutputText(const std::string& text) {
    static const Regex spriteRegex(R"(<#([_/:\w]+)\^?([\d]*)\^?([\d*\.?\d+]*)>)");
    static const Regex hrefRegex(R"(<a=([^>\n\s]+)>(.*?)(?:</a>))");
    static const Regex underlineRegex(R"(<uline(?: color=(.+?))?>(.*?)(?:</uline>))");

    // Pictures go first: their quad tags stay in the text, so the ranges of links and underlines
    // taken afterwards must count them. The markup #emoji/10:3^30^1.5 becomes a quad named
    // emoji/10:3 of size 30 and width 1.5; #smile alone gets the font size and width 1.
    std::string out = Rewrite(text, spriteRegex, ">", [&](const Regex::Match& match, int) {
        std::string size = match.groups[2].empty() ? Print("{}", FontSize()) : std::string(match.groups[2]);
        return Print("<quad name={} size={} width={} />", match.groups[1], size,
                     match.groups[3].empty() ? "1" : match.groups[3]);
    });

    m_HrefInfos.clear();
    out = Rewrite(out, hrefRegex, "</a>", [&](const Regex::Match& match, int units) {
        HrefInfo link;
        // For "ab" and then a link around "cd", units is 2 and the link has the vertices 8 to 15.
        link.startIndex = units * 4;
        link.endIndex = (units + UnitsOf(match.groups[2])) * 4 - 1;
        link.name = match.groups[1];
        m_HrefInfos.push_back(std::move(link));
        return std::string(match.groups[2]);
    });

    m_UnderlineInfos.clear();
    std::vector<std::pair<int, int>> removed;  // markup, as first unit and number, in the text before this pass
    int gone = 0;
    out = Rewrite(out, underlineRegex, "</uline>", [&](const Regex::Match& match, int units) {
        UnderlineInfo line;
        int length = UnitsOf(match.groups[2]);
        line.startIndex = units * 4;
        line.endIndex = (units + length) * 4 - 1;
        if (!match.groups[1].empty()) line.color = HexToColor(std::string(match.groups[1]));
        m_UnderlineInfos.push_back(std::move(line));
        // Both groups are views into the same characters, so the distance between their starts is
        // the opening tag, with or without a color in it.
        int opening = UnitsOf(match.groups[0].substr(0, size_t(match.groups[2].data() - match.groups[0].data()))),
            closing = int(std::size("</uline>")) - 1;
        // units leaves out the markup removed so far and gone is its length, so their sum is the
        // place in the text that this pass reads.
        removed.emplace_back(units + gone, opening);
        removed.emplace_back(units + gone + opening + length, closing);
        gone += opening + closing;
        return std::string(match.groups[2]);
    });
    // The links were counted with the underlines' markup in the text.
    auto moved = [&](int unit) {
        // Markup before the unit is subtracted in full, markup behind it not at all, and a unit
        // within a tag falls on the tag's start. With a 7 unit tag at 0, "ab", and an 8 unit tag
        // at 9, a link at unit 17 moves to 17 - 15 = 2.
        int before = 0;
        for (auto [first, count] : removed) before += std::clamp(unit - first, 0, count);
        return unit - before;
    };
    for (auto& link : m_HrefInfos) {
        link.startIndex = moved(link.startIndex / 4) * 4;
        // The end is inclusive, so it is moved as the unit behind the last character and then
        // turned back into a last vertex.
        link.endIndex = moved((link.endIndex + 1) / 4) * 4 - 1;
    }
    return out;
}

// Takes a lower case name or hex pairs behind a first character, which isn't looked at. Without a
// result the underline keeps the color of the sample it is drawn from.
std::optional<glm::u8vec4> RichText::HexToColor(const std::string& text) {
    static const std::map<std::string, glm::u8vec4> names = {
        {"cyan", {0, 255, 255, 255}},    {"green", {0, 255, 0, 255}},    {"red", {255, 0, 0, 255}},
        {"black", {0, 0, 0, 255}},       {"yellow", {255, 235, 4, 255}}, {"blue", {0, 0, 255, 255}},
        {"magenta", {255, 0, 255, 255}}, {"gray", {128, 128, 128, 255}}, {"white", {255, 255, 255, 255}},
        {"clear", {0, 0, 0, 0}},         {"grey", {128, 128, 128, 255}}};
    if (auto named = names.find(text); named != names.end()) return named->second;
    glm::u8vec4 color(255);
    // Fewer pairs set fewer channels and the others stay 255: "#FF00" has length 5, so 2 pairs,
    // and gives 255, 0, 255, 255. Alpha is read at length 9 only.
    size_t length = text.size(), pairs = length < 3 ? 0 : length < 5 ? 1 : length < 7 ? 2 : length == 9 ? 4 : 3;
    if (pairs == 0) return {};
    for (size_t i = 0; i < pairs; ++i) {
        int high = engine::HexDigit(text[1 + 2 * i]), low = engine::HexDigit(text[2 + 2 * i]);
        if (high < 0 || low < 0) return {};
        color[int(i)] = uint8_t(high * 16 + low);
    }
    return color;
}

// --- pictures -------------------------------------------------------------------------------------------------------

std::vector<Image*> RichText::GetImagesPool() const {
    // Entries whose image is gone are left out, so a place in this list can differ from the
    // picture's number.
    std::vector<Image*> images;
    for (auto& image : m_ImagesPool)
        if (image) images.push_back(image.Get());
    return images;
}

Sprite* RichText::GetSprite(const std::string& name, const Atlas& atlas) {
    if (std::find(initFlags.begin(), initFlags.end(), atlas) == initFlags.end()) {
        // Noted before the call, so that a callback which changes the text and comes back here
        // doesn't announce the atlas twice. Markup without an atlas has an entry of its own and is
        // announced too.
        initFlags.push_back(atlas);
        customAddAtlas(atlas);
    }
    return customGetSprite(name, atlas);
}
std::vector<Ref<Sprite>> RichText::GetSpritesList(const std::string& name, int frames, const Atlas& atlas) {
    std::vector<Ref<Sprite>> sprites;
    int first;
    // The frames of an animation are numbered: "10" with 3 frames asks for "10", "11" and "12".
    // Another kind of name gives no sprites, and a frame that the scripts don't find is left out
    // of the row.
    if (!engine::Parse(name, first)) return sprites;
    for (int i = 0; i < std::min(frames, kMostFrames); ++i)
        if (Sprite* sprite = GetSprite(Print("{}", int64_t(first) + i), atlas)) sprites.push_back(sprite);
    return sprites;
}

Image* RichText::ImageAt(size_t number) {
    // Dropping images that are gone moves those behind them to lower numbers.
    std::erase_if(m_ImagesPool, [](auto& image) { return !image; });
    // An empty pool first takes over the images already below this object, before new ones are
    // made.
    if (m_ImagesPool.empty())
        for (Image* image : Owner().GetComponentsBelow<Image>()) m_ImagesPool.push_back(image);
    // One new image is enough, as UpdateQuadImage asks for 0, 1, 2 and so on. Should the pool
    // still be shorter, the last image is answered.
    if (m_ImagesPool.size() <= number) {
        engine::SceneObject* object = GetWorld().NewObject("Image", &Owner(), true);
        object->SetLayer(Owner().Layer());
        object->GetTransform().SetLocal(vec3(0), engine::identity, vec3(1));
        auto* image = object->AddComponent<Image>();
        // Pictures stay out of pointer hits; a click on a link is found from the link's boxes.
        image->raycastTarget = false;
        m_ImagesPool.push_back(image);
    }
    return m_ImagesPool[std::min(number, m_ImagesPool.size() - 1)].Get();
}

void RichText::SetVerticesDirty() {
    Text::SetVerticesDirty();
    // ImageAt hangs its images below the owner, so the markup is left alone without one or while
    // this text is dying.
    if (OwnerOrNone() && !Dying()) UpdateQuadImage();
}

void RichText::UpdateQuadImage() {
    static const Regex quadRegex(R"(<quad name=(.+?) size=(\d*\.?\d+%?) width=(\d*\.?\d+%?) />)");
    // Each run takes a number of its own. A callback that sets the text runs this method inside
    // itself and changes the number; the lists cleared below then belong to the newer text, and
    // the outer run must not write to them.
    int mine = ++rewrites_;
    // The local copy is needed because the match points into it, while a nested run replaces
    // m_OutputText.
    std::string text = m_OutputText = GetOutputText(GetText());
    m_ImagesVertexIndex.clear();
    m_ImageSprites.clear();
    imagesCut_.clear();
    Regex::Match match;
    size_t at = 0, number = 0;
    for (int units = 0; number < kMostImages && quadRegex.Find(text, match, at); ++number) {
        units += UnitsOf(std::string_view(text).substr(at, match.begin - at));
        // The first unit of the quad tag stands for the placeholder: with "ab" before it, units is
        // 2 and the last of its four vertices is 11. The rest of the tag is counted below, as it
        // stays in the text.
        m_ImagesVertexIndex.push_back(4 * units + 3);
        imagesCut_.push_back(false);
        units += UnitsOf(match.groups[0]);
        at = match.end;

        std::string name(match.groups[1]);
        Atlas atlas;
        // The name emoji/10:3 splits into the atlas emoji, the first sprite 10 and 3 frames. A
        // frame count that can't be read gives a still picture.
        auto parts = engine::Split(name, '/');
        if (parts.size() > 1) atlas = parts[0], name = parts[1];
        int frames = 1;
        parts = engine::Split(name, ':');
        if (parts.size() > 1) {
            name = parts[0];
            if (!engine::Parse(parts[1], frames)) frames = 1;
        }
        auto toNumber = [](std::string_view digits) {
            float value = 0;
            engine::Parse(digits.substr(0, digits.find('%')), value);
            return value;
        };
        float size = toNumber(match.groups[2]), width = toNumber(match.groups[3]);

        // Held as a Ref because the callbacks below may destroy the image, which is why it is
        // tested again before it is used.
        Ref<Image> image = ImageAt(number);
        Sprite* sprite = image->GetSprite();
        if (frames > 1) {
            auto sprites = GetSpritesList(name, frames, atlas);
            if (mine != rewrites_ || !Alive()) return;  // a callback changed the text: that call did everything
            sprite = sprites.empty() ? nullptr : sprites.front().Get();
            // Only rows with a sprite in them are stored, since EachFrame takes the index modulo
            // their size.
            if (!sprites.empty()) m_ImageSprites[int(number)] = {std::move(sprites), 0};
        } else if (!sprite || sprite->name != name) {
            // The scripts are asked only when the image doesn't show a sprite of this name yet.
            sprite = GetSprite(name, atlas);
            if (mine != rewrites_ || !Alive()) return;
        }
        if (!image) continue;
        image->SetSprite(sprite);
        // Width is a factor of the height: size 30 and width 1.5 give 45 by 30.
        image->Rectangle().SetSizeDelta({size * width, size});
        image->GetTransform().SetLocalScale(vec3(name.empty() ? 0 : 1));
    }
    for (; number < m_ImagesPool.size(); ++number)
        if (m_ImagesPool[number]) m_ImagesPool[number]->GetTransform().SetLocalScale(vec3(0));
}

void RichText::EachFrame(float seconds) {
    fTime += seconds;
    if (fTime < 0.1f) return;
    // Time beyond the 0.1 seconds is dropped, so even a long frame moves each animation by one
    // picture.
    fTime = 0;
    for (auto& [number, animation] : m_ImageSprites) {
        if (size_t(number) >= m_ImagesPool.size() || !m_ImagesPool[size_t(number)]) continue;
        animation.index = (animation.index + 1) % int(animation.frames.size());
        m_ImagesPool[size_t(number)]->SetSprite(animation.frames[size_t(animation.index)].Get());
    }
}

// --- mesh -----------------------------------------------------------------------------------------------------------

void RichText::PlaceImages(UiMesh& mesh) {
    if (m_ImagesVertexIndex.empty()) return;
    auto vertices = mesh.Vertices();
    size_t placed = 0;
    for (size_t v = 0; v + 3 < vertices.size() && placed < m_ImagesVertexIndex.size(); v += 4) {
        // A placeholder is known by texture coordinates that run over the whole range from 0 to 1.
        // They are matched by order: the first one found belongs to picture 0.
        if (vertices[v + 1].uv != vec2(1) || vertices[v + 3].uv != vec2(0)) continue;
        vec3 corner = vertices[v + 3].position;
        // With all four vertices in the lower left corner the placeholder draws nothing, and the
        // child image stands there instead.
        for (size_t k = 0; k < 4; ++k) vertices[v + k].position = corner;
        Image* image = placed < m_ImagesPool.size() ? m_ImagesPool[placed].Get() : nullptr;
        if (image) {
            vec2 size = image->Rectangle().SizeDelta();
            // An image 40 high is set 15 above the corner; with isUseFontSizeHeight and font size
            // 24 it is 12 for each height.
            float up = isUseFontSizeHeight ? float(FontSize()) * 0.5f : size.y * 0.375f;
            image->GetTransform().SetLocalPosition(
                {corner.x + size.x * 0.5f + offsetPosX, corner.y + up + offsetPosY, 0});
            if (imagesCut_[placed]) image->GetTransform().SetLocalScale(vec3(1));
        }
        imagesCut_[placed++] = false;
    }
    for (; placed < m_ImagesVertexIndex.size(); ++placed) {  // on lines that don't fit any more
        Image* image = placed < m_ImagesPool.size() ? m_ImagesPool[placed].Get() : nullptr;
        // An image at scale 0 is either cut already or has no name. Marking the nameless one as
        // cut would make it appear once its line fits again.
        if (!image || image->GetTransform().LocalScale().x == 0) continue;
        image->GetTransform().SetLocalScale(vec3(0));
        imagesCut_[placed] = true;
    }
    if (textOffsetPosY == 0) return;
    for (int v = 0; v < int(vertices.size()); ++v) {
        bool ofPicture = std::any_of(m_ImagesVertexIndex.begin(), m_ImagesVertexIndex.end(),
                                     [v](int last) { return v <= last && v > last - 3; });
        if (!ofPicture) vertices[size_t(v)].position.y += textOffsetPosY;
    }
}

/// One box for each line that the piece runs over. `breaks(box, corner)` tells where a new one begins.
template <class F>
void RichText::Measure(const UiMesh& mesh, Piece& piece, bool all, F&& breaks) const {
    piece.boxes.clear();
    auto vertices = mesh.Vertices();
    auto characters = Generator().Characters();
    auto text = Generator().Text();
    vec2 min(0), max(0);
    bool open = false;
    auto close = [&] {
        if (open) piece.boxes.push_back({min.x, min.y, max.x - min.x, max.y - min.y});
    };
    // Unit i owns the vertices 4i to 4i + 3. The walk ends early when the generated text or the
    // mesh holds less than the markup was counted for.
    for (int i = piece.startIndex / 4;
         i <= piece.endIndex / 4 && size_t(i) < text.size() && size_t(i) * 4 + 3 < vertices.size(); ++i) {
        char16_t c = text[size_t(i)];
        bool space = c <= ' ' || c == 0x3000 || c == 0xA0;
        // Links leave out spaces and characters without an advance, while underlines run on below
        // them.
        if (!all && (space || characters[size_t(i)].advance == 0)) continue;
        vec2 low(vertices[size_t(i) * 4 + 3].position), high(vertices[size_t(i) * 4 + 1].position);
        if (!open || breaks(min, low)) {
            close();
            min = low, max = low, open = true;
        }
        min = {std::min(min.x, low.x), std::min(min.y, low.y)};
        max = {std::max(max.x, high.x), std::max(max.y, high.y)};
    }
    close();
}

void RichText::AddUnderlineQuad(UiMesh& mesh, const UiVertex* sample, vec2 start, vec2 end,
                                const std::optional<glm::u8vec4>& color) const {
    // The sample is two underscores: their left edges give the step from one to the next, the
    // first one's edges its drawn width, and down brings the upper edge to the bottom of the box.
    float advance = sample[4].position.x - sample[0].position.x, width = sample[1].position.x - sample[0].position.x,
          down = start.y - sample[0].position.y;
    float wanted = advance > 0 ? (end.x - start.x) / advance : 1;
    int count = wanted >= 1 ? int(std::min(wanted, 10000.0f)) : 1;
    for (int i = 0; i < count; ++i) {
        // The last underscore is drawn out to the end of the box. With a step of 10 and a box 95
        // wide, count is 9 and the last one runs from 80 to 95. A box narrower than one step gets
        // a single quad of its own width.
        float left = start.x + advance * float(i), right = i + 1 == count ? end.x : left + width;
        UiVertex quad[4];
        for (int k = 0; k < 4; ++k) {
            quad[k] = sample[k];
            quad[k].position = {k == 0 || k == 3 ? left : right, sample[k].position.y + down, 0};
            if (color) quad[k].color = *color;
        }
        mesh.AppendQuad(quad);
    }
}

// PlaceImages must come before the measuring, as it shifts the text by textOffsetPosY and the
// boxes have to lie where the characters end up. Underlines are appended last, behind the
// characters, so the vertex ranges stay valid.
void RichText::FillMesh(UiMesh& mesh) {
    Text::FillMesh(mesh);
    PlaceImages(mesh);
    // A corner further left or lower than the open box begins a new one. A letter that reaches
    // below those before it does so too, which splits a line into several boxes; a click needs
    // just one of them to match.
    for (auto& link : m_HrefInfos)
        Measure(mesh, link, false, [](vec2 min, vec2 corner) { return corner.x < min.x || corner.y < min.y; });
    if (m_UnderlineInfos.empty() || !GetFont()) return;
    float half = float(FontSize()) * 0.5f;
    // Underlines want one box for a line, so a small drop counts as a letter's tail: at font size
    // 20 a new box begins when the corner lies 10 or more lower.
    for (auto& line : m_UnderlineInfos)
        Measure(mesh, line, true,
                [half](vec2 min, vec2 corner) { return corner.x < min.x || min.y - corner.y >= half; });
    static engine::TextGenerator sample;
    // The generator is shared by all texts, so it is filled anew with this text's settings each
    // time. Fewer than 8 vertices mean that not both underscores came out, and no line is drawn.
    sample.Generate("__", Settings(Rectangle().Size()));
    if (sample.Vertices().size() < 8) return;
    for (auto& line : m_UnderlineInfos)
        for (auto& box : line.boxes)
            AddUnderlineQuad(mesh, sample.Vertices().data(), {box.x, box.y}, {box.x + box.width, box.y + box.height},
                             line.color);
}

// --- clicks and end -------------------------------------------------------------------------------------------------

void RichText::OnPointerClick(engine::PointerEventData& data) {
    // The key also stays empty when the position can't be turned into a local point. Where boxes
    // of two links overlap, the one that comes first in the text wins.
    vec2 point;
    std::string key;
    if (engine::ScreenToLocal(Rectangle(), data.position, data.PressCamera(), point)) {
        for (auto& link : m_HrefInfos)
            if (std::any_of(link.boxes.begin(), link.boxes.end(),
                            [point](const engine::Rect& box) { return box.Contains(point); })) {
                key = link.name;
                break;
            }
    }
    onHrefClick(key);
}

void RichText::WhenDestroyed() {
    Text::WhenDestroyed();
    // The list is emptied before the calls, so a callback that comes back here finds nothing to
    // clear twice. The callbacks are let go after the last atlas, as they are needed until then.
    for (auto& atlas : std::exchange(initFlags, {})) customClearAtlas(atlas);
    customAddAtlas = nullptr, customGetSprite = nullptr, customClearAtlas = nullptr;
}

DESCRIBE(RichText) {
    type.Base<engine::Text>();
    type.Summary("A text with pictures, links and underlines in it.");
    type.States<&RichText::customAddAtlas, &RichText::customGetSprite, &RichText::customClearAtlas>();
    type.Fields<&RichText::offsetPosX, &RichText::offsetPosY, &RichText::textOffsetPosY,
                &RichText::isUseFontSizeHeight>();
    type.States<&RichText::onHrefClick>();
    type.Methods<&RichText::GetImagesPool, &RichText::OnPointerClick, &RichText::OnPointerDown,
                 &RichText::OnPointerUp>();
}

GROWS(RichText::m_ImagesPool);
GROWS(RichText::m_ImagesVertexIndex);
GROWS(RichText::imagesCut_);
GROWS(RichText::m_ImageSprites);
GROWS(RichText::m_HrefInfos);
GROWS(RichText::m_UnderlineInfos);
GROWS(RichText::initFlags);
