/*
 * Ties the glyph atlas to assets and to the interface. A `Font` wraps a `DynamicFont` and copies
 * its atlas into a texture on demand; a `Text` holds settings, marks mesh and layout when one
 * changes and makes its quads in `FillMesh`. When an atlas is rebuilt, the list of fonts leads
 * from the glyphs back to their `Font`, and a listener marks the texts in it so that they fetch
 * new texture corners.
 */
#include "engine/ui/text.h"

#include <algorithm>

#include "engine/base/limit.h"
#include "engine/base/log.h"
#include "engine/content/asset_reader.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"

namespace engine {

// --- fonts ----------------------------------------------------------------------------------------------------------

static std::vector<Ref<Font>>& AllFonts() {
    // Blank fonts aren't entered: without a face they draw nothing into an atlas, so theirs is not
    // rebuilt. Entries can become empty, which is why `FontOf` tests each one.
    static std::vector<Ref<Font>> fonts;
    return fonts;
}
static Font* FontOf(const DynamicFont& glyphs) {
    for (auto& font : AllFonts())
        if (font && &font->Glyphs() == &glyphs) return font.Get();
    return nullptr;
}

Font* Font::FromBytes(std::string bytes, const std::string& name) {
    auto glyphs = DynamicFont::FromBytes(std::move(bytes), name);
    if (!glyphs) return nullptr;
    auto* font = new Font;
    font->name = name;
    font->font_ = std::move(glyphs);
    std::erase_if(AllFonts(), [](auto& entry) { return !entry; });
    AllFonts().push_back(font);
    return font;
}
Font* Font::FromFile(const std::string& file) {
    auto glyphs = DynamicFont::FromFile(file);
    if (!glyphs) return nullptr;
    auto* font = new Font;
    font->name = glyphs->name;
    font->path = file;
    font->font_ = std::move(glyphs);
    AllFonts().push_back(font);
    return font;
}
Font::~Font() = default;

ASSET_READER("font", Font) {
    Font* font = Font::FromBytes(std::string(read.bytes.Text()), read.name);
    if (!font) throw AssetFault("is no font");
    return font;
}
ASSET_STAND_IN("font", Font) {
    return Font::Blank();
}
Font* Font::Blank() {
    auto* font = new Font;
    font->font_ = DynamicFont::Blank("blank");
    return font;
}

// The number comes from `DynamicFont`, so the same one serves to remove the listener. Rebuilt
// glyphs that belong to no listed font are passed over.
int Font::AddRebuiltListener(std::function<void(Font&)> listener) {
    return DynamicFont::AddRebuiltListener([listener = std::move(listener)](DynamicFont& glyphs) {
        if (Font* font = FontOf(glyphs)) listener(*font);
    });
}

Texture* Font::GetTexture() {
    const FontAtlas& atlas = font_->Atlas();
    // The atlas has no size until the first glyph with a picture is placed.
    if (atlas.width < 1 || atlas.height < 1) return nullptr;
    gpu::Device& device = Graphics::Current().Device();
    Texture* texture = texture_.Get();
    bool fresh = !texture || texture->Width() != atlas.width || texture->Height() != atlas.height;
    if (fresh) {
        Destroy(texture);
        texture = Texture::MakeTarget(
            {.width = atlas.width, .height = atlas.height, .format = gpu::Format::R8, .name = name});
        texture_ = texture;
        // A material made earlier, perhaps while there was no texture at all, would otherwise go
        // on showing the old one.
        if (material_) material_->SetTexture("_MainTex", texture);
    }
    // A new texture needs all pixels, an old one just the rows that changed. With an atlas 256
    // wide, `dirtyY` 40 and `dirtyHeight` 20, that is 20 rows from byte 10240 on.
    if (fresh) {
        device.UpdateTexture(texture->Gpu(), {{0, 0, atlas.width, atlas.height}}, atlas.pixels.data());
    } else if (shown_ != atlas.version && atlas.dirtyWidth > 0 && atlas.dirtyHeight > 0) {
        // Whole rows, as they lie one behind the other.
        device.UpdateTexture(texture->Gpu(), {{0, atlas.dirtyY, atlas.width, atlas.dirtyHeight}},
                             atlas.pixels.data() + size_t(atlas.dirtyY) * size_t(atlas.width));
    }
    shown_ = atlas.version;
    font_->Uploaded();
    return texture;
}
Material* Font::GetMaterial() {
    if (!material_) {
        material_ = Material::Make("Unlit/Text");
        material_->name = name;
        material_->SetTexture("_MainTex", GetTexture());
    }
    return material_.Get();
}

// --- text -----------------------------------------------------------------------------------------------------------

Ref<Font> Text::defaultFont;

/// Texts follow when their font's texture corners have moved.
static void FollowFonts(World& world) {
    struct Listener {
        explicit Listener(World& world) : world(world) {
            id = Font::AddRebuiltListener([this](Font& font) {
                this->world.EachRoot([&](SceneObject& root) {
                    for (Text* text : root.GetComponentsBelow<Text>())
                        if (text->GetFont() == &font) text->Graphic::SetVerticesDirty();
                    return false;
                });
            });
        }
        // The callback holds `this`, so it must be gone before the listener is.
        ~Listener() { Font::RemoveRebuiltListener(id); }
        World& world;
        int id;
    };
    world.Get<Listener>();
}

// Equal values cost nothing. Before the component is awake a value is just stored, without marking
// anything.
template <class T>
void Text::Change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    if (!Awake()) return;
    SetVerticesDirty();
    SetLayoutDirty();
}
std::string Text::Shortened(const std::string& text, size_t most) {
    // The cut must not split a UTF-8 character, whose later bytes all have the form 10xxxxxx. "等级"
    // cut at 4 bytes would end inside the second character, so the length goes back to 3.
    size_t length = text.size();
    Limit(length, most, "the length of a text");
    if (length < text.size())
        while (length > 0 && (text[length] & 0xC0) == 0x80) --length;  // at the end of a character
    return text.substr(0, length);
}
void Text::SetText(const std::string& text) {
    Change(text_, Shortened(text));
}
// Doesn't go through `Change`, as another font also brings another material.
void Text::SetFont(Font* font) {
    if (font_ == font) return;
    font_ = font;
    if (!Awake()) return;
    SetMaterialDirty();
    SetVerticesDirty();
    SetLayoutDirty();
}
void Text::SetFontSize(int size) {
    // 0 is let through, as it stands for the font's default size.
    Change(settings_.fontSize, std::clamp(size, 0, 1000));
}
void Text::SetStyle(FontStyle style) {
    Change(settings_.style, style);
}
void Text::SetLineSpacing(float spacing) {
    Change(settings_.lineSpacing, spacing);
}
void Text::SetAlignment(TextAnchor anchor) {
    Change(settings_.anchor, anchor);
}
void Text::SetHorizontalOverflow(HorizontalOverflow overflow) {
    Change(settings_.horizontal, overflow);
}
void Text::SetVerticalOverflow(VerticalOverflow overflow) {
    Change(settings_.vertical, overflow);
}
void Text::SetSupportRichText(bool support) {
    Change(settings_.markup, support);
}
void Text::SetBestFit(bool fit) {
    Change(settings_.bestFit, fit);
}
void Text::SetMinSize(int size) {
    Change(settings_.minSize, std::clamp(size, 0, 1000));
}
void Text::SetMaxSize(int size) {
    Change(settings_.maxSize, std::clamp(size, 0, 1000));
}

void Text::WhenEnabled() {
    FollowFonts(GetWorld());
    Graphic::WhenEnabled();
}

float Text::PixelsPerUnit() const {
    Canvas* canvas = GetCanvas();
    return canvas ? canvas->ScaleFactor() : 1;
}
TextSettings Text::Settings(vec2 size) const {
    // The stored settings lack what belongs to others: font, colour, rectangle and canvas scale.
    // These are read afresh at each call, so no copy can fall behind.
    TextSettings settings = settings_;
    settings.font = GetFont() ? &GetFont()->Glyphs() : nullptr;
    settings.color = ToBytes(GetColor());
    settings.size = size;
    settings.pivot = Rectangle().Pivot();
    settings.pixelsPerUnit = PixelsPerUnit();
    return settings;
}
float Text::PreferredWidth() const {
    return GetFont() ? TextGenerator::PreferredWidth(DrawnText(), Settings(vec2(0))) : 0;
}
float Text::PreferredHeight() const {
    // Takes the width as it is now, so the width has to be settled before the height is asked for.
    return GetFont() ? TextGenerator::PreferredHeight(DrawnText(), Settings({PixelAlignedRect().width, 0})) : 0;
}

Material* Text::GetMaterial() const {
    // A material given to this text wins; otherwise all texts in a font share that font's one
    // material.
    if (Material* given = GivenMaterial()) return given;
    return GetFont() ? GetFont()->GetMaterial() : Graphic::GetMaterial();
}
Texture* Text::MainTexture() const {
    return GetFont() ? GetFont()->GetTexture() : nullptr;
}

void Text::FillMesh(UiMesh& mesh) {
    if (!GetFont()) return;
    // The result stays in `generator_`, so `Generator()` describes the last mesh and not a text
    // set since then.
    generator_.Generate(DrawnText(), Settings(Rectangle().Size()));
    mesh.AppendQuads(generator_.Vertices());
}
}  // namespace engine
