/*
 * Turns a string into a mesh of glyph quads that stands in the world. Changes are stored and
 * marked first; Fill then does the work in a fixed order: split into rows, measure against the
 * font, pick the material, build the quads. A plain label needs someone to call Fill, while
 * CSLabel does so in the next frame after a change. The outline is either extra copies in the same
 * mesh or four child labels, which draw from the glyph list of their original and never measure.
 * CSLabel also holds the static list of callbacks through which labels learn that a font's texture
 * was made anew.
 */
#include "ui/world_text/outline_label.h"

#include "engine/base/regex.h"
#include "engine/base/text.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

// --- settings --------------------------------------------------------------------------------------------------------

std::string CSOutlineLabel::StripSymbols(const std::string& text) {
    // Group 1 is the colour with its '#', group 2 the text up to the last closing tag. Whatever
    // stands before or after the tag is dropped, as only group 2 is returned.
    static const engine::Regex matchString("<color=(#[0-9a-fA-F]{6})>([\\s\\S]*)</color>");
    engine::Regex::Match match;
    if (text.find("<color=#") == text.npos || !matchString.Find(text, match)) return text;
    auto part = [&](size_t digit) {
        std::string_view hex = match.groups[1];
        return float(engine::HexDigit(hex[digit]) * 16 + engine::HexDigit(hex[digit + 1])) / 255;
    };
    // The digits begin behind the '#', hence 1, 3 and 5: "#ff8000" gives 255/255, 128/255 and 0.
    // Without a tag the colour stays as it was.
    mColor = {part(1), part(3), part(5), 1};
    return std::string(match.groups[2]);
}

// An outline label skips the stripping: its drawn text comes through SetData, and a colour tag
// would overwrite the outline colour in mColor.
void CSOutlineLabel::ApplyText() {
    if (!mIsoutLineGO) {
        mRealText = StripSymbols(mText);
        if (font) font->RequestCharacters(mRealText, mfontSize);
    }
    mTextChange = mIsApplyFill = true;
}
void CSOutlineLabel::SetText(const std::string& text) {
    if (mText == text) return;
    mText = text;
    ApplyText();
    // An outline label draws at once instead of waiting for a frame update.
    if (mIsoutLineGO) Fill();
}
void CSOutlineLabel::ForceText(const std::string& text) {
    if (mText == text) return;
    mText = text;
    if (mIsoutLineGO) mRealText = StripSymbols(mText);
    ApplyText();
    Fill();
}
// Goes through ApplyText because the font keeps glyphs per size, so the characters must be
// requested again.
void CSOutlineLabel::SetFontSize(int32_t size) {
    if (mfontSize == size) return;
    mfontSize = size;
    ApplyText();
    if (mIsoutLineGO) Fill();
}
void CSOutlineLabel::SetSpaceX(float space) {
    if (mSpaceX == space) return;
    mSpaceX = space;
    // Row widths include the spacing, so this needs a new measurement. Changes of colour or
    // outline only ask for a redraw.
    mTextChange = mIsApplyFill = true;
}
engine::RectTransform* CSOutlineLabel::rectFrame() const {
    return Owner().Rectangle();
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void CSOutlineLabel::Fill() {
    if (!mIsInit) return;
    RegisterForRebuild();
    if (!font) return;
    // Cleared only after the check for a font, so a label without one stays marked and is tried
    // again in later frames.
    mIsApplyFill = false;
    if (!mMeshDrawer) mMeshDrawer = QuadMesh::RendererOf(Owner());
    mMeshDrawer->SetEnabled(!mRealText.empty());
    if (mRealText.empty()) return;
    // Comes first because Measure and Build both walk the text by rowLengths_.
    CountRows();
    // An outline label must not measure: its infoList is the one of its original, and Measure
    // would clear it for both.
    if (!mIsoutLineGO && mTextChange) Measure();
    ShowMaterial();
    if (infoList) Build();
    // Child objects from UpdateOutLine are switched off by a redraw, so UpdateOutLine has to be
    // called again afterwards to show them.
    for (auto& label : mOutLineLabels) {
        if (!label) continue;
        label->Owner().SetActive(false);
        label->SetText("");
    }
}

// Turns a written backslash and n into a real line break, then counts characters per row, not
// bytes. "ab\ncde" gives {2, 3} and row = 2; a break at the end gives a last row of length 0.
void CSOutlineLabel::CountRows() {
    mRealText = engine::Replace(mRealText, "\\n", "\n");
    rowLengths_.assign(1, 0);
    for (size_t at = 0; at < mRealText.size();) {
        if (engine::NextCodePoint(mRealText, at) == '\n')
            rowLengths_.push_back(0);
        else
            ++rowLengths_.back();
    }
    row = int32_t(rowLengths_.size());
}

void CSOutlineLabel::Measure() {
    // Glyphs may have gone since the text was set, or the font is another one now.
    font->RequestCharacters(mRealText, mfontSize);
    if (!infoList) infoList = engine::Make<GlyphList>();
    // The list is emptied and refilled, not replaced, so outline children that hold it see the new
    // glyphs. Their row widths are copies, though, and stay old until UpdateOutLine passes new
    // ones.
    infoList->Clear();
    rowHeight = 0;
    rowWidths.assign(rowLengths_.size(), 0);
    size_t at = 0;
    for (size_t r = 0; r < rowLengths_.size(); ++r) {
        for (int32_t i = 0; i < rowLengths_[r]; ++i) {
            const engine::Glyph& glyph = font->Glyphs().Get(engine::NextCodePoint(mRealText, at), mfontSize);
            infoList->Add(glyph);
            // Spacing goes between characters, not behind the last: advances 10 and 12 with
            // mSpaceX 2 make 24. Line breaks are not added to the list, so a glyph's place is the
            // number of visible characters before it.
            rowWidths[r] += glyph.advance + (i + 1 < rowLengths_[r] ? mSpaceX : 0);
            rowHeight = std::max(rowHeight, glyph.Height());
        }
        ++at;  // the line break
        preferredWidth = std::max(preferredWidth, rowWidths[r]);
    }
    mTextChange = false;
    rowHeight += float(rowSpace);
}

// Labels of one font share one copy of its material, kept in fontOriginMat; their colours differ
// through the vertices. The copy is made anew when the font has another material or Clear has
// emptied the map. A custom material takes precedence and gets the glyph texture too.
void CSOutlineLabel::ShowMaterial() {
    static const engine::gpu::Name mainTexture("_MainTex");
    engine::Texture* glyphs = font->GetTexture();
    engine::Material *origin = font->GetMaterial(), *material = mCustomMaterial.Get();
    if (!material) {
        FontMatInfo& info = fontOriginMat[font];
        if (!info.useMat || info.originMat != origin) {
            engine::Destroy(info.useMat.Get());
            info.originMat = origin;
            info.useMat = origin->Copy();
            info.useMat->SetShader("Unlit/Text");
        }
        material = info.useMat.Get();
    }
    if (material->GetTexture(mainTexture) != glyphs) material->SetTexture(mainTexture, glyphs);
    if (mMeshDrawer->SharedMaterial() != material) mMeshDrawer->SetSharedMaterial(material);
}

void CSOutlineLabel::Build() {
    const float dx = mOutlineDelta.x, dy = mOutlineDelta.y;
    // The text itself comes last, so that within a row its triangles follow those of the outline
    // copies. The vector is static and shared by all labels, which works because it is refilled
    // before each use.
    excursion = {{dx, dy}, {dx, -dy}, {-dx, dy}, {-dx, -dy}, {0, 0}};
    if (!mIsoutLine) excursion = {{0, 0}};
    int32_t all = 0;
    for (int32_t length : rowLengths_) all += length;
    // Three characters with an outline need 3 * 5 = 15 quads. The index order fits corners given
    // as top left, bottom left, bottom right, top right.
    quads_.Begin(size_t(all) * excursion.size(), {0, 1, 2, 0, 2, 3});

    int32_t before = 0;  // characters in the rows above
    size_t quad = 0;
    for (size_t r = 0; r < rowLengths_.size(); ++r) {
        const int32_t length = rowLengths_[r];
        // Widths and glyphs may come from another label through SetData and be fewer than this
        // text needs. Missing widths count as 0, and missing glyphs leave their quads empty.
        const float width = r < rowWidths.size() ? rowWidths[r] : 0;
        // A row 100 wide begins at 0 for anchor 1, at -100 for anchor 2 and at -50 otherwise.
        const float left = anchor == 1 ? 0 : anchor == 2 ? width : width * 0.5f;
        for (size_t copy = 0; copy < excursion.size(); ++copy, quad += size_t(length)) {
            const bool main = copy + 1 == excursion.size();
            // Rows run downwards from the origin: with rowHeight 20 the third one lies at -40.
            const float y = excursion[copy].y - rowHeight * float(r);
            float pen = excursion[copy].x - left;
            for (int32_t i = 0; i < length && before + i < infoList->Count(); ++i) {
                const engine::Glyph& g = (*infoList)[before + i];
                quads_.Set(quad + size_t(i),
                           {vec2{pen + g.minX, y + g.maxY},
                            {pen + g.minX, y + g.minY},
                            {pen + g.maxX, y + g.minY},
                            {pen + g.maxX, y + g.maxY}},
                           {g.TopLeft(), g.BottomLeft(), g.BottomRight(), g.TopRight()}, main ? mColor : mOutColor);
                pen += g.advance + (i + 1 < length ? mSpaceX : 0);
            }
        }
        before += length;
    }
    quads_.Show(*mMeshDrawer);
}

// Only takes the mesh off the renderer; the next Fill that has text to build puts this label's own
// mesh there.
void CSOutlineLabel::ClearShareMesh() {
    if (auto* renderer = Owner().GetComponent<engine::MeshRenderer>()) renderer->SetMesh(nullptr);
}
// Labels that used a shared copy need a Fill afterwards to get a new one.
void CSOutlineLabel::Clear() {
    for (auto& [font, info] : fontOriginMat) engine::DestroyNow(info.useMat.Get());
    fontOriginMat.clear();
}

// --- the outline as objects ------------------------------------------------------------------------------------------

void CSOutlineLabel::SetData(const engine::Ptr<GlyphList>& glyphs, const std::vector<float>& widths,
                             engine::Font* ofFont, Color color, vec2 offset, const std::string& text,
                             const std::string& realText, int32_t anchorX, engine::Material* customMaterial) {
    // The list is shared, not copied. mIsoutLineGO has to be set before this call, or the Fill at
    // the end would measure into the list of the other label.
    infoList = glyphs;
    rowWidths = widths;
    font = ofFont;
    anchor = anchorX;
    mCustomMaterial = customMaterial;
    mColor = color;
    mOutlineDelta = offset;
    mText = text;
    mRealText = realText;
    // The height is not handed over but worked out as in Measure, with this label's own rowSpace,
    // which must therefore be set beforehand.
    rowHeight = 0;
    if (infoList)
        for (const engine::Glyph& glyph : *infoList) rowHeight = std::max(rowHeight, glyph.Height());
    rowHeight += float(rowSpace);
    mTextChange = true;
    Fill();
}

// Makes the child on first use and later wakes the same one. The flag is set here so that it is in
// place before SetData fills.
CSOutlineLabel* CSOutlineLabel::OutlineChild(size_t place) {
    auto& child = mOutLineLabels[place];
    if (!child) {
        child = GetWorld().NewObject("outline", &Owner())->AddComponent<CSOutlineLabel>();
        child->Owner().SetLayer(Owner().Layer());
    }
    child->mIsoutLineGO = true;
    child->Owner().SetActive(true);
    return child.Get();
}
void CSOutlineLabel::UpdateOutLine() {
    if (!mIsoutLine) {
        for (auto& label : mOutLineLabels)
            if (label) engine::Destroy(&label->Owner());
        return mOutLineLabels.clear();
    }
    mOutLineLabels.resize(4);
    const vec2 half = mOutlineDelta * 0.5f;
    // The two bits of i choose the signs: 0 is (-, -), 1 is (+, -), 2 is (-, +), 3 is (+, +). With
    // an outline delta of (4, 2), child 3 sits at (2, 1).
    for (size_t i = 0; i < 4; ++i) {
        CSOutlineLabel* label = OutlineChild(i);
        label->mfontSize = font ? font->FontSize() : 0;
        label->mSpaceX = mSpaceX, label->rowSpace = rowSpace;
        label->GetTransform().SetLocal({i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, 1}, engine::identity,
                                       engine::vec3(1));
        label->SetData(infoList, rowWidths, font.Get(), mOutColor, vec2(0), mText, mRealText, anchor,
                       mCustomMaterial.Get());
    }
}
// Takes effect when a child is next filled; UpdateOutLine replaces it with this label's own custom
// material.
void CSOutlineLabel::SetOutlineCustomMaterial(engine::Material* material) {
    for (auto& label : mOutLineLabels)
        if (label) label->mCustomMaterial = material;
}

// --- when the font's texture is made anew ----------------------------------------------------------------------------

void CSOutlineLabel::RegisterForRebuild() {
    if (mIsRegForRebuild || mIsoutLineGO || !font) return;
    mIsRegForRebuild = true;
    // Kept as a member because unregistering finds the entry by comparing callbacks. It captures
    // this, so WhenEnded has to take it off the list.
    rebuild_ = [this](engine::Font* rebuilt) { OnFontTextureChanged(rebuilt); };
    CSLabel::RegFontRebuild(rebuild_);
}
void CSOutlineLabel::OnFontTextureChanged(engine::Font* rebuilt) {
    if (font != rebuilt) return;
    // The stored glyphs still have corners in the old texture; ApplyText sets mTextChange, which
    // makes Fill measure again.
    ApplyText();
    Fill();
}
void CSOutlineLabel::WhenEnded() {
    if (mIsRegForRebuild) CSLabel::UnRegFontRebuild(rebuild_);
    quads_.End();
}

void CSLabel::RegFontRebuild(const OnTextureRebuildCallback& callback) {
    fontRebuildCallBackList.push_back(callback);
}
// Removes the first equal entry, so a callback registered twice needs two calls.
void CSLabel::UnRegFontRebuild(const OnTextureRebuildCallback& callback) {
    auto found = std::find(fontRebuildCallBackList.begin(), fontRebuildCallBackList.end(), callback);
    if (found == fontRebuildCallBackList.end()) return;
    if (telling_)
        *found = nullptr;  // the places stay as they are until all have been told
    else
        fontRebuildCallBackList.erase(found);
}
void CSLabel::OnFontRebuildCallBack(engine::Font* font) {
    ++telling_;
    // The count is taken beforehand, so callbacks registered during the round wait for the next
    // one. Each is copied before the call, since a registration may move the vector's storage.
    for (size_t i = 0, count = fontRebuildCallBackList.size(); i < count; ++i) {
        auto callback = fontRebuildCallBackList[i];
        callback(font);
    }
    // Rounds can be nested; the emptied places go when the outermost one ends, so no running loop
    // loses its index.
    if (--telling_ == 0) std::erase_if(fontRebuildCallBackList, [](auto& callback) { return !callback; });
}

void CSLabel::WhenCreated() {
    CSOutlineLabel::WhenCreated();
    // One listener serves all labels, so it is added with the first of them.
    if (std::exchange(isCallBackInit, true)) return;
    engine::Font::AddRebuiltListener([](engine::Font& font) { OnFontRebuildCallBack(&font); });
}
void CSLabel::WhenStarted() {
    // Loaded fields do not pass through SetText, so the drawn text is still empty here.
    if (!mText.empty() && mRealText.empty()) ApplyText();  // as authored
}

// --- for scripts and files -------------------------------------------------------------------------------------------

DESCRIBE(GlyphList) {
    type.Base<engine::Counted>();
    type.Summary("What a label has measured, for another one that draws the same.");
}
DESCRIBE(CSOutlineLabel) {
    using Self = CSOutlineLabel;
    type.Base<engine::Component>();
    type.Summary("A short text in the world, drawn when it is told to.");
    type.Fields<&Self::font, &Self::anchor, &Self::mCustomMaterial, &Self::rowSpace, &Self::mfontSize, &Self::mSpaceX,
                &Self::mText, &Self::mIsoutLine, &Self::mOutlineDelta, &Self::mOutColor, &Self::mColor,
                &Self::mOutLineLabels>();
    type.States<&Self::mIsoutLineGO, &Self::mColorInText, &Self::preferredWidth, &Self::row, &Self::rowWidths,
                &Self::rowHeight>();
    type.Statics<&Self::isReleaseOther, &Self::excursion, &Self::Clear>();
    type.Property<&Self::rectFrame>("mRectFrame");
    type.Properties<&Self::rectFrame>();
    type.Property<&Self::GetTransform>("CaheTransform");
    type.State<&Self::mIsApplyFill>("IsApplyFill").readOnly = true;
    type.State<&Self::mIsoutLineGO>("IsoutLineGO");
    type.State<&Self::mCustomMaterial>("CustomMaterial");
    // These setters mark the label for drawing, which writing the bare members would not do.
    type.Property<&Self::Text, &Self::SetText>("text");
    type.Property<&Self::FontSize, &Self::SetFontSize>("fontSize");
    type.Property<&Self::SpaceX, &Self::SetSpaceX>();
    type.Property<&Self::IsoutLine, &Self::SetIsoutLine>();
    type.Property<&Self::OutlineDelta, &Self::SetOutlineDelta>();
    type.Property<&Self::OutColor, &Self::SetOutColor>();
    type.Property<&Self::GetColor, &Self::SetColor>("color");
    type.Methods<&Self::StripSymbols, &Self::ForceText, &Self::Fill, &Self::SetData, &Self::UpdateOutLine,
                 &Self::SetOutlineCustomMaterial, &Self::ClearShareMesh>();
}
DESCRIBE(CSLabel) {
    type.Base<CSOutlineLabel>();
    type.Summary("A short text in the world.");
    type.Statics<&CSLabel::RegFontRebuild, &CSLabel::UnRegFontRebuild, &CSLabel::OnFontRebuildCallBack>();
}

GROWS(CSOutlineLabel::mOutLineLabels);
GROWS(CSOutlineLabel::rowWidths);
GROWS(CSOutlineLabel::fontOriginMat);
GROWS(CSOutlineLabel::excursion);
GROWS(CSOutlineLabel::rowLengths_);
GROWS(CSLabel::fontRebuildCallBackList);
