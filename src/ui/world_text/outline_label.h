#pragma once
#include <unordered_map>

#include "engine/script/callback.h"
#include "engine/ui/text.h"
#include "ui/world_text/better_list.h"
#include "ui/world_text/quad_mesh.h"

/// Short texts in the world: a mesh of one quad a character, in pixels of the font, with an outline if wanted. The
/// object's scale makes metres of them.
///
///     local label = object:AddComponent(CSLabel)
///     label.font, label.fontSize, label.IsoutLine = font, 40, true
///     label.text = "<color=#ff8000>Treasure</color>"        -- drawn in the next frame; \n begins a new row
///
/// A text is either all inside one colour tag or has none. Threads: main thread.

class GlyphList : public engine::Counted, public CSBetterList<engine::Glyph> {};

class CSOutlineLabel : public engine::Component {
public:
    using Color = engine::Color;
    using vec2 = engine::vec2;
    template <class T>
    using Ref = engine::Ref<T>;

    std::string mRealText;  // what is drawn: `mText` without its tag
    Ref<engine::Font> font;
    bool mIsApplyFill = false;  // waits for the next frame
    int32_t anchor = 0;         // of each row: 1 its left edge at the origin, 2 its right edge, else its middle
    Ref<engine::Material> mCustomMaterial;
    int32_t rowSpace = 0, mfontSize = 0;
    float mSpaceX = 0;
    std::string mText;
    bool mIsoutLine = false, mIsoutLineGO = false;  // the second: it draws the outline of another label
    vec2 mOutlineDelta{0};
    Color mOutColor, mColor, mColorInText;
    std::vector<Ref<CSOutlineLabel>> mOutLineLabels;
    engine::Ptr<GlyphList> infoList;  // of all rows
    float preferredWidth = 0;         // of the widest row that it ever had
    bool mTextChange = false, mIsInit = false, mIsRegForRebuild = false;
    int32_t row = 0;
    std::vector<float> rowWidths;
    float rowHeight = 0;

    struct FontMatInfo {
        Ref<engine::Material> originMat, useMat;
    };
    static inline std::unordered_map<Ref<engine::Font>, FontMatInfo> fontOriginMat;
    static inline std::vector<vec2> excursion;  // of the copies that were drawn last
    static inline bool isReleaseOther = true;

    const std::string& Text() const { return mText; }
    void SetText(const std::string& text);
    int32_t FontSize() const { return mfontSize; }
    void SetFontSize(int32_t size);
    float SpaceX() const { return mSpaceX; }
    void SetSpaceX(float space);
    bool IsoutLine() const { return mIsoutLine; }
    void SetIsoutLine(bool on) { Change(mIsoutLine, on); }
    vec2 OutlineDelta() const { return mOutlineDelta; }
    void SetOutlineDelta(vec2 delta) { Change(mOutlineDelta, delta); }
    Color OutColor() const { return mOutColor; }
    void SetOutColor(Color color) { Change(mOutColor, color); }
    Color GetColor() const { return mColor; }
    void SetColor(Color color) { Change(mColor, color); }
    engine::RectTransform* rectFrame() const;

    /// Draws it at once.
    void ForceText(const std::string& text);
    /// The text inside its colour tag, whose colour is taken over; without a tag the text itself.
    std::string StripSymbols(const std::string& text);
    void Fill();
    /// For copies, which would draw into the original's mesh.
    void ClearShareMesh();
    /// Makes it draw what another label has measured.
    void SetData(const engine::Ptr<GlyphList>& glyphs, const std::vector<float>& widths, engine::Font* ofFont,
                 Color color, vec2 offset, const std::string& text, const std::string& realText, int32_t anchorX,
                 engine::Material* customMaterial);
    /// The outline as four objects below this one, behind it: for materials that tell them apart.
    void UpdateOutLine();
    void SetOutlineCustomMaterial(engine::Material* material);
    /// Ends the materials that labels share; they make new ones.
    static void Clear();

    void WhenCreated() override { mIsInit = true; }
    void WhenEnded() override;

protected:
    /// Takes `mText` over, whether or not it changed.
    void ApplyText();

private:
    template <class T>
    void Change(T& field, const T& value) {
        if (field != value) field = value, mIsApplyFill = true;
    }
    void RegisterForRebuild();
    void OnFontTextureChanged(engine::Font* rebuilt);
    void ShowMaterial();
    void CountRows();
    void Measure();
    void Build();
    CSOutlineLabel* OutlineChild(size_t place);

    Ref<engine::MeshRenderer> mMeshDrawer;
    QuadMesh quads_;
    std::vector<int32_t> rowLengths_;
    engine::Callback<void(engine::Font*)> rebuild_;
};

/// One that draws its changes by itself, once a frame.
class CSLabel : public CSOutlineLabel {
public:
    using OnTextureRebuildCallback = engine::Callback<void(engine::Font*)>;
    static inline std::vector<OnTextureRebuildCallback> fontRebuildCallBackList;
    static inline bool isCallBackInit = false;

    static void RegFontRebuild(const OnTextureRebuildCallback& callback);
    static void UnRegFontRebuild(const OnTextureRebuildCallback& callback);
    /// Texture corners of this font are stale: all registered labels hear of it.
    static void OnFontRebuildCallBack(engine::Font* font);

    void WhenCreated() override;
    void WhenStarted() override;
    void EachFrame(float) override {
        if (mIsApplyFill) Fill();
    }

private:
    static inline int telling_ = 0;
};
