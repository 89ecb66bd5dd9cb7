#pragma once
#include "engine/graphics/sprite_renderer.h"
#include "ui/world_text/quad_mesh.h"

/// Bars in the world, from 0 to 1, without a canvas.
/// In files: {"type": "CSFillSprite", "mat": "ui/bar.mat", "mPicture": "ui/bar.png", "mFillCount": 0.5}

/// Cuts its picture off from the right; one pixel is one unit.
class CSFillSprite : public engine::Component {
public:
    engine::Ref<engine::Material> mat;  // shared: the picture that was set last shows on all that have it
    engine::Ref<engine::Texture> mPicture;
    float mFillCount = 0;
    engine::Color mColor;

    engine::Texture* Picture() const { return mPicture.Get(); }
    void SetPicture(engine::Texture* picture);
    float fillAmount() const { return mFillCount; }
    void SetFillAmount(float amount);
    engine::Color GetColor() const { return mColor; }
    void SetColor(engine::Color color);

    void WhenStarted() override { Fill(); }
    void WhenEnded() override { quads_.End(); }

private:
    void Fill();
    engine::Ref<engine::MeshRenderer> mMeshDrawer;
    QuadMesh quads_;
};

/// Sizes the tiled sprite on its object.
class CSSpriteRenderFill : public engine::Component {
public:
    engine::Ref<engine::SpriteRenderer> spriteRender;
    engine::vec3 originLocalPosition{0};  // of the full bar
    engine::vec2 originSize{1};
    int32_t anchor = 0;  // 0: the sprite's pivot is its middle, and the left edge stays; 1: its left edge is the pivot
    float mfillAmount = 1;
    engine::Ref<engine::Sprite> mSprite;

    float fillAmount() const { return mfillAmount; }
    void SetFillAmount(float amount);
    engine::Sprite* GetSprite() const { return mSprite.Get(); }
    void SetSprite(engine::Sprite* sprite);
    void WhenCreated() override;

private:
    void Fill();
};
