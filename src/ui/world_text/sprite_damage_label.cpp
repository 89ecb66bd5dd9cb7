/*
 * Draws a short text out of sprites and moves, scales and fades it along the curves of a style.
 * StartPlay stores the flight and marks the label; EachFrame then builds the mesh once and moves
 * the object until its time is up, and the frame after that hands it back. The atlases find
 * sprites by name or by first character, through tables that are built at the first lookup.
 */
#include "ui/world_text/sprite_damage_label.h"

#include "engine/base/text.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

// --- pictures of characters ------------------------------------------------------------------------------------------

void CSSpriteAtlas::UpdateData() {
    // Null and unnamed sprites are passed over, and of several with one name the first is kept.
    known_ = true;
    spriteDic.clear();
    for (auto& sprite : spriteList)
        if (sprite && !sprite->name.empty()) spriteDic.emplace(sprite->name, sprite);
}
engine::Sprite* CSSpriteAtlas::GetSprite(const std::string& spriteName) {
    if (!known_) UpdateData();
    auto found = spriteDic.find(spriteName);
    return found == spriteDic.end() ? nullptr : found->second.Get();
}
engine::Texture* CSSpriteAtlas::MainTexture() {
    // The first sprite's texture stands for the whole list, so all sprites have to lie in the same
    // one.
    return spriteList.empty() || !spriteList[0] ? nullptr : spriteList[0]->texture.Get();
}

void CSSpriteAtlasChar::CutPicture() {
    // Does its work once, as a filled list ends it here. Decoding comes first so that cells are
    // counted by character, not by byte: a picture 100 wide with "0123" has cells of 25, and '2'
    // starts at 50.
    const std::u32string all = engine::Decode(characters);
    if (!spriteList.empty() || !picture || all.empty()) return;
    const float width = float(picture->Width()) / float(all.size());
    for (size_t i = 0; i < all.size(); ++i) {
        Sprite* sprite = Sprite::Whole(picture.Get());
        sprite->name = engine::Encode({&all[i], 1});
        sprite->area = {float(i) * width, 0, width, float(picture->Height())};
        sprite->pixelsPerUnit = pixelsPerUnit;
        spriteList.push_back(sprite);
    }
}
void CSSpriteAtlasChar::UpdateDataChar() {
    // Has to run before the loop, which reads the list that it fills.
    CutPicture();
    knownChars_ = true;
    spriteCharDic.clear();
    for (auto& sprite : spriteList) {
        size_t at = 0;
        if (sprite && !sprite->name.empty()) spriteCharDic.emplace(engine::NextCodePoint(sprite->name, at), sprite);
    }
}
engine::Sprite* CSSpriteAtlasChar::GetSpriteChar(char32_t character) {
    if (!knownChars_) UpdateDataChar();
    auto found = spriteCharDic.find(character);
    return found == spriteCharDic.end() ? nullptr : found->second.Get();
}
engine::Texture* CSSpriteAtlasChar::MainTexture() {
    // Fill asks for the texture before it looks up a character, so the picture may not have been
    // cut yet.
    CutPicture();
    return CSSpriteAtlas::MainTexture();
}

// --- the number ------------------------------------------------------------------------------------------------------

const CSDamageStyle* CSSpriteDamageLabel::StyleAt(int32_t type) const {
    return style && type >= 0 && size_t(type) < style->styles.size() ? &style->styles[size_t(type)] : nullptr;
}

void CSSpriteDamageLabel::StartPlay(int32_t type, const std::string& text, vec3 offset, float scaleRatio,
                                    float offsetTime, float xRate, float zRate) {
    // An unknown type leaves the label as it was, even in the middle of a flight.
    const CSDamageStyle* wanted = StyleAt(type);
    if (!wanted) return;
    // Fill reads mType and the movement reads curStyle_, so a later SetType changes the atlas but
    // not the curves of the running flight.
    mType = curStyle_ = type;
    selfOffset = offset;
    mText = text;
    m_fStartTime = GetWorld().clock.time;
    _scaleRatio = scaleRatio, _offsetTime = offsetTime;
    playing = isCanFill = true;
    // Clearing both lets a label that was handed back fly again.
    stop = handedBack_ = false;
    xDirectRate = xRate, zDirectRate = zRate;
    currentDurationTime = wanted->DurationTime;
    currentRate = 1;
}

void CSSpriteDamageLabel::Fill() {
    static const engine::gpu::Name mainTexture("_MainTex");
    const CSDamageStyle* now = StyleAt(mType);
    if (!mat || !now || !now->atlas) return;
    if (!mMeshDrawer) mMeshDrawer = QuadMesh::RendererOf(Owner());
    mMeshDrawer->SetEnabled(!mText.empty());
    if (mText.empty()) return;
    // The first drawing replaces the material with a copy, so that this label's texture and fading
    // do not reach others that use the same one.
    if (!std::exchange(_inited, true)) {
        mat = mat->Copy();
        mMeshDrawer->SetSharedMaterial(mat.Get());
    }
    CSSpriteAtlas& atlas = *now->atlas;
    if (engine::Texture* picture = atlas.MainTexture(); mat->GetTexture(mainTexture) != picture)
        mat->SetTexture(mainTexture, picture);

    auto widthOf = [](const engine::Sprite& sprite) { return sprite.area.width / sprite.pixelsPerUnit; };
    size_t count = 0;
    totalWidth = 0;
    // Characters without a sprite are counted too. They keep their quad, which stays empty, so
    // that i means the same character in the second loop.
    for (size_t at = 0; at < mText.size(); ++count) {
        const engine::Sprite* sprite = atlas.GetSpriteChar(engine::NextCodePoint(mText, at));
        if (sprite) totalWidth += widthOf(*sprite) + (count ? spaceX : 0);
    }
    // Three sprites of 0.25 with spaceX 0.05 are 0.85 wide in total, so anchor 0 starts at -0.425
    // and anchor 2 at -0.85.
    float pen = mAnchor == 0 ? -totalWidth * 0.5f : mAnchor == 2 ? -totalWidth : 0;
    // Corners are given here as top left, top right, bottom left, bottom right, hence another
    // order than in the outline labels.
    quads_.Begin(count, {0, 1, 2, 2, 1, 3});
    for (size_t at = 0, i = 0; at < mText.size(); ++i) {
        const engine::Sprite* sprite = atlas.GetSpriteChar(engine::NextCodePoint(mText, at));
        if (!sprite) continue;
        const float width = widthOf(*sprite), height = sprite->area.height / sprite->pixelsPerUnit;
        // A pivot.x of 0.5 leaves the sprite at the pen; a pivot.y of 0.5 puts half its height
        // below the origin.
        const float left = pen + width * (0.5f - sprite->pivot.x), bottom = -height * sprite->pivot.y;
        const engine::vec4 uv = sprite->Uv();
        quads_.Set(i,
                   {engine::vec2{left, bottom + height},
                    {left + width, bottom + height},
                    {left, bottom},
                    {left + width, bottom}},
                   {engine::vec2{uv.x, uv.w}, {uv.z, uv.w}, {uv.x, uv.y}, {uv.z, uv.y}}, mColor);
        pen += width + spaceX;
    }
    quads_.Show(*mMeshDrawer);
}

void CSSpriteDamageLabel::EachFrame(float) {
    // The mark is cleared even if Fill returns early for want of a material or atlas; it is not
    // tried again until something sets the mark.
    if (std::exchange(isCanFill, false)) Fill();
    if (stop) return HandBack();
    if (const CSDamageStyle* now = playing ? StyleAt(curStyle_) : nullptr) Move(*now);
}

void CSSpriteDamageLabel::Move(const CSDamageStyle& now) {
    static const engine::gpu::Name fade("_MainTexRGBA");
    // The subtraction is done in double before the cast, so long running times do not cost
    // precision.
    const float t = float(GetWorld().clock.time - m_fStartTime) * currentRate;
    // Waits for the label's own copy, or the fade would change the shared material.
    if (mat && _inited) mat->SetColor(fade, {1, 1, 1, now.AlphaCurve.Evaluate(t)});
    const vec3 way = {now.MoveCurveX.keys.empty() ? 0 : now.MoveCurveX.Evaluate(t) * xDirectRate,
                      now.MoveCurve.Evaluate(t),
                      now.MoveCurveZ.keys.empty() ? 0 : now.MoveCurveZ.Evaluate(t) * zDirectRate};
    engine::Transform& place = GetTransform();
    // Curves and style offsets are in hundredths, while selfOffset is already in whole units: a
    // curve value of 100 and an OffsetY of 20 raise the label by 1.2 above it.
    place.SetLocal((way + vec3(now.OffsetX, now.OffsetY, now.OffsetZ)) * 0.01f + selfOffset, place.LocalRotation(),
                   vec3(now.ScaleCurve.Evaluate(t) * _scaleRatio * now.InitScale));
    // _offsetTime brings the end forward without shifting the curves: with DurationTime 3 and an
    // offset of 1, the flight ends once t has passed 2.
    if (now.DurationTime < t + _offsetTime) stop = true;
}

void CSSpriteDamageLabel::HandBack() {
    playing = false;
    // stop stays set, so this is reached in each later frame; the flag keeps the object from being
    // recycled twice. StartPlay resets it.
    if (std::exchange(handedBack_, true)) return;  // it is still out of play
    mText.clear();
    engine::SceneObject* object = root ? root.Get() : &Owner();
    if (Recycle)
        Recycle(object);
    else
        engine::Destroy(object);
}

void CSSpriteDamageLabel::WhenEnded() {
    quads_.End();
    // Before the first drawing mat is still the material that was assigned, which is not this
    // label's to destroy.
    if (_inited) engine::Destroy(mat.Get());
}

// --- for scripts and files -------------------------------------------------------------------------------------------

DESCRIBE(CSSpriteAtlas) {
    type.Base<engine::Asset>();
    type.Summary("Sprites of one texture, by name.");
    type.Fields<&CSSpriteAtlas::spriteList>();
    type.Methods<&CSSpriteAtlas::UpdateData, &CSSpriteAtlas::GetSprite, &CSSpriteAtlas::UpdateDataChar>();
}
DESCRIBE(CSSpriteAtlasChar) {
    type.Base<CSSpriteAtlas>();
    type.Summary("Sprites of one texture, each for a character.");
    type.Fields<&CSSpriteAtlasChar::picture, &CSSpriteAtlasChar::characters, &CSSpriteAtlasChar::pixelsPerUnit>();
}
DESCRIBE(CSDamageStyle) {
    using Self = CSDamageStyle;
    type.Fields<&Self::atlas, &Self::AlphaCurve, &Self::ScaleCurve, &Self::MoveCurve, &Self::MoveCurveX,
                &Self::MoveCurveZ, &Self::OffsetX, &Self::OffsetY, &Self::OffsetZ, &Self::InitScale, &Self::GapTime,
                &Self::SpriteGap, &Self::AlignType, &Self::DurationTime>();
}
DESCRIBE(CSDamageStyleConfig) {
    type.Base<engine::Asset>();
    type.Summary("How damage numbers look and move; the label's type is the place in the list.");
    type.Fields<&CSDamageStyleConfig::styles>();
}
DESCRIBE(CSSpriteDamageLabel) {
    using Self = CSSpriteDamageLabel;
    using vec3 = engine::vec3;
    type.Base<engine::Component>();
    type.Summary("A number that flies up in the world.");
    type.Fields<&Self::mat, &Self::style, &Self::mType, &Self::root>();  // "type" is the component's own in files
    type.States<&Self::totalWidth, &Self::stop, &Self::currentDurationTime, &Self::currentRate, &Self::xDirectRate,
                &Self::zDirectRate>();
    type.Statics<&Self::isReleaseOther, &Self::Recycle>();
    type.SavedProperty<&Self::HeadText, &Self::SetHeadText>("headText");
    type.Property<&Self::Type, &Self::SetType>("type");
    type.SavedProperty<&Self::Text, &Self::SetText>("text");
    type.SavedProperty<&Self::GetColor, &Self::SetColor>("Color");
    type.SavedProperty<&Self::Anchor, &Self::SetAnchor>();
    type.SavedProperty<&Self::SpaceX, &Self::SetSpaceX>();
    type.Methods<&Self::Fill>();
    using Play = void (Self::*)(int32_t, const std::string&, vec3, float, float, float, float);
    using PlayFlat = void (Self::*)(int32_t, const std::string&, float, float, float, float, float, float, float);
    // The casts choose between the two overloads, which are registered under one name.
    type.Method<static_cast<Play>(&Self::StartPlay)>("StartPlay");
    type.Method<static_cast<PlayFlat>(&Self::StartPlay)>("StartPlay");
}
