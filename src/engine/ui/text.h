#pragma once
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/text/text_generator.h"

/// Texts of the interface and the fonts that they are written in.
/// Every change of a setting marks the mesh at once, through the overridable `SetVerticesDirty`. A derived class that
/// draws something else than the text overrides `DrawnText`.
/// Example:
///     auto* label = object->AddComponent<Text>();
///     label->SetFont(font), label->SetFontSize(24), label->SetText("等级 <color=red>7</color>");
namespace engine {

/// A font file as an asset. Its glyph texture is made anew when it grows; `GetMaterial` always shows the present one.
class Font : public Asset {
public:
    ~Font() override;
    /// None, with the reason in the log, when the bytes are no font.
    static Font* FromBytes(std::string bytes, const std::string& name);
    static Font* FromFile(const std::string& file);
    /// Has no characters: for one that is damaged.
    static Font* Blank();

    DynamicFont& Glyphs() const { return *font_; }
    int FontSize() const { return font_->defaultSize; }  // stands in for size 0
    /// Draws missing glyphs into the texture.
    void RequestCharacters(const std::string& text, int size, FontStyle style = FontStyle::Normal) {
        font_->Request(text, size, style);
    }
    /// Shader "Unlit/Text" with the glyph texture as its main texture.
    Material* GetMaterial();
    /// Up to date with all glyphs requested so far.
    Texture* GetTexture();

    /// "The glyph texture was rebuilt: texture corners handed out before are stale", for every font. Return the number
    /// to `RemoveRebuiltListener`.
    static int AddRebuiltListener(std::function<void(Font&)> listener);
    static void RemoveRebuiltListener(int id) { DynamicFont::RemoveRebuiltListener(id); }

private:
    std::shared_ptr<DynamicFont> font_;
    Ref<Material> material_;
    Ref<Texture> texture_;
    uint32_t shown_ = 0;
};

class Text : public Graphic, public ILayoutElement {
public:
    const std::string& GetText() const { return text_; }
    virtual void SetText(const std::string& text);
    static constexpr size_t mostBytes = 100000;
    /// What of a text is shown at most, with a warning where something is cut off.
    static std::string Shortened(const std::string& text, size_t most = mostBytes);
    /// Its own, else the default one.
    Font* GetFont() const { return font_ ? font_.Get() : defaultFont.Get(); }
    Font* OwnFont() const { return font_.Get(); }
    void SetFont(Font* font);
    /// For texts without a font of their own; set by the game at its start.
    static Ref<Font> defaultFont;

    int FontSize() const { return settings_.fontSize; }
    void SetFontSize(int size);
    FontStyle Style() const { return settings_.style; }
    void SetStyle(FontStyle style);
    float LineSpacing() const { return settings_.lineSpacing; }
    void SetLineSpacing(float spacing);
    TextAnchor Alignment() const { return settings_.anchor; }
    void SetAlignment(TextAnchor anchor);
    HorizontalOverflow GetHorizontalOverflow() const { return settings_.horizontal; }
    void SetHorizontalOverflow(HorizontalOverflow overflow);
    VerticalOverflow GetVerticalOverflow() const { return settings_.vertical; }
    void SetVerticalOverflow(VerticalOverflow overflow);
    bool SupportRichText() const { return settings_.markup; }
    void SetSupportRichText(bool support);
    bool BestFit() const { return settings_.bestFit; }
    void SetBestFit(bool fit);
    int MinSize() const { return settings_.minSize; }
    void SetMinSize(int size);
    int MaxSize() const { return settings_.maxSize; }
    void SetMaxSize(int size);

    /// In units of the canvas. The height is that at the present width.
    float PreferredWidth() const override;
    float PreferredHeight() const override;
    float MinWidth() const override { return 0; }
    float MinHeight() const override { return 0; }

    float PixelsPerUnit() const;
    /// As the mesh is laid out, in a rectangle of this size.
    TextSettings Settings(vec2 size) const;
    /// What the mesh was laid out with last; one quad a character.
    const TextGenerator& Generator() const { return generator_; }

    Material* GetMaterial() const override;
    Texture* MainTexture() const override;
    void WhenEnabled() override;

protected:
    void FillMesh(UiMesh& mesh) override;
    /// The text that the mesh shows.
    virtual const std::string& DrawnText() const { return text_; }

private:
    template <class T>
    void Change(T& field, const T& value);
    std::string text_;
    Ref<Font> font_;
    TextSettings settings_;
    TextGenerator generator_;
};
}  // namespace engine
