/*
 * Draws two kinds of bar whose amount setters hold the value within 0 to 1 and then lay the bar
 * out again. CSFillSprite builds its own textured quad, while CSSpriteRenderFill resizes a tiled
 * sprite and may shift it. Layout is skipped while the material, picture or sprite renderer it
 * needs is absent.
 */
#include "ui/world_text/fill_sprites.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

/// What is no number counts as empty.
static float HeldAmount(float amount) {
    // std::clamp would let NaN through; this comparison is false for it and yields 0.
    return amount > 0 ? std::min(amount, 1.0f) : 0;
}

void CSFillSprite::SetPicture(engine::Texture* picture) {
    if (mPicture == picture) return;
    mPicture = picture;
    if (mat) mat->SetTexture("_MainTex", picture);
    Fill();
}
void CSFillSprite::SetFillAmount(float amount) {
    if (HeldAmount(amount) == mFillCount) return;
    mFillCount = HeldAmount(amount);
    Fill();
}
void CSFillSprite::SetColor(engine::Color color) {
    if (mColor == color) return;
    mColor = color;
    Fill();
}
void CSFillSprite::Fill() {
    if (!mat || !mPicture) return;
    // A picture put straight into mPicture never went through SetPicture, so the material gets it
    // here, at the first fill that can draw.
    if (!mMeshDrawer) {
        mMeshDrawer = QuadMesh::RendererOf(Owner());
        mat->SetTexture("_MainTex", mPicture.Get());
        mMeshDrawer->SetSharedMaterial(mat.Get());
    }
    // Width and texture coordinate shrink by the same part, so the picture is cropped, not
    // squeezed: 200 pixels at 0.25 give a quad 50 wide that shows u from 0 to 0.25.
    const float height = float(mPicture->Height()), part = mFillCount, width = part * float(mPicture->Width());
    quads_.Begin(1, {0, 1, 2, 0, 2, 3});
    quads_.Set(0, {engine::vec2{0, 0}, {0, height}, {width, height}, {width, 0}},
               {engine::vec2{0, 0}, {0, 1}, {part, 1}, {part, 0}}, mColor);
    quads_.Show(*mMeshDrawer);
}

void CSSpriteRenderFill::WhenCreated() {
    if (!spriteRender) {
        spriteRender = Owner().GetComponent<engine::SpriteRenderer>();
        if (!spriteRender) return;
        spriteRender->SetTiled(true);
    }
    spriteRender->SetSize(originSize);
}
void CSSpriteRenderFill::SetFillAmount(float amount) {
    if (amount == mfillAmount) return;
    mfillAmount = HeldAmount(amount);
    Fill();
}
void CSSpriteRenderFill::SetSprite(engine::Sprite* sprite) {
    if (mSprite == sprite) return;
    mSprite = sprite;
    if (spriteRender) spriteRender->SetSprite(sprite);
}
void CSSpriteRenderFill::Fill() {
    if (!spriteRender || (anchor != 0 && anchor != 1)) return;
    spriteRender->SetSize({originSize.x * mfillAmount, originSize.y});
    // Shrinking around the middle would pull the left edge inwards by half the lost width, so the
    // sprite moves left by that half. Width 4 at 0.25 becomes 1 and moves 1.5: the left edge stays
    // at -2. Starting from originLocalPosition keeps repeated calls from adding up.
    if (anchor == 0)
        GetTransform().SetLocalPosition(originLocalPosition -
                                        engine::vec3(originSize.x * (1 - mfillAmount) * 0.5f, 0, 0));
}

DESCRIBE(CSFillSprite) {
    using Self = CSFillSprite;
    type.Base<engine::Component>();
    type.Summary("A bar in the world that is cut off from the right.");
    type.Fields<&Self::mat, &Self::mPicture, &Self::mFillCount, &Self::mColor>();
    type.Property<&Self::Picture, &Self::SetPicture>();
    type.Property<&Self::fillAmount, &Self::SetFillAmount>();
    type.Property<&Self::GetColor, &Self::SetColor>("Color");
}
DESCRIBE(CSSpriteRenderFill) {
    using Self = CSSpriteRenderFill;
    type.Base<engine::Component>();
    type.Summary("A bar in the world: sizes the tiled sprite on its object.");
    type.Fields<&Self::spriteRender, &Self::originLocalPosition, &Self::originSize, &Self::anchor>();
    type.States<&Self::mSprite>();
    type.Property<&Self::fillAmount, &Self::SetFillAmount>();
    type.Property<&Self::GetSprite, &Self::SetSprite>("sprite");
}
