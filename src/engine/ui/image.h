#pragma once
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"

/// Pictures of the interface: sprites and whole textures.
/// Example:
///     auto* bar = object->AddComponent<Image>();
///     bar->SetSprite(sprite);
///     bar->SetType(ImageType::Filled), bar->SetFillMethod(FillMethod::Horizontal), bar->SetFillAmount(0.4f);
namespace engine {

enum class ImageType {
    Simple,  // stretched over the rectangle
    Sliced,  // the sprite's border keeps its size
    Tiled,   // repeated; with a border, only the middle and the edges are
    Filled   // a part of it, as for cooldowns and bars
};
enum class FillMethod { Horizontal, Vertical, Radial90, Radial180, Radial360 };
/// Horizontal: 0 left, 1 right. Vertical: 0 bottom, 1 top. Radial90: the corner, from bottom left clockwise.
/// Radial180: the edge 0 bottom, 1 left, 2 top, 3 right. Radial360: begins at 0 bottom, 1 right, 2 top, 3 left.

class Image : public Graphic, public ILayoutElement {
public:
    /// None shows a plain rectangle.
    Sprite* GetSprite() const { return sprite_.Get(); }
    virtual void SetSprite(Sprite* sprite);
    /// Shown in place of the sprite as long as there is one; `GetSprite` keeps answering the own one.
    void SetOverrideSprite(Sprite* sprite);
    Sprite* ShownSprite() const { return override_ ? override_.Get() : sprite_.Get(); }
    ImageType Type() const { return type_; }
    void SetType(ImageType type);
    bool PreserveAspect() const { return preserveAspect_; }
    void SetPreserveAspect(bool preserve);
    bool FillCenter() const { return fillCenter_; }
    void SetFillCenter(bool fill);

    FillMethod Method() const { return fillMethod_; }
    void SetFillMethod(FillMethod method);
    float FillAmount() const { return fillAmount_; }
    void SetFillAmount(float amount);  // held to 0..1; what is no number counts as 0
    bool FillClockwise() const { return fillClockwise_; }
    void SetFillClockwise(bool clockwise);
    int FillOrigin() const { return fillOrigin_; }
    void SetFillOrigin(int origin);

    Texture* MainTexture() const override;
    void SetNativeSize() override;  // of the sprite's pixels
    float PreferredWidth() const override { return ShownSprite() ? ShownSprite()->area.width : 0; }
    float PreferredHeight() const override { return ShownSprite() ? ShownSprite()->area.height : 0; }

protected:
    void FillMesh(UiMesh& mesh) override;

private:
    void FillSliced(UiMesh& mesh, const Sprite& sprite, Rect area);
    void FillTiled(UiMesh& mesh, const Sprite& sprite, Rect area);
    void FillPart(UiMesh& mesh, vec4 uv, Rect area);
    template <class T>
    void Change(T& field, const T& value);

    Ref<Sprite> sprite_, override_;
    ImageType type_ = ImageType::Simple;
    FillMethod fillMethod_ = FillMethod::Radial360;
    float fillAmount_ = 1;
    int fillOrigin_ = 0;
    bool preserveAspect_ = false, fillCenter_ = true, fillClockwise_ = true;
};

class RawImage : public Graphic {
public:
    Texture* GetTexture() const { return texture_.Get(); }
    void SetTexture(Texture* texture);
    /// The piece of the texture that is shown, from 0 to 1; beyond, its wrap mode decides.
    Rect UvRect() const { return uvRect_; }
    void SetUvRect(Rect rect);
    Texture* MainTexture() const override { return texture_.Get(); }
    void SetNativeSize() override;

protected:
    void FillMesh(UiMesh& mesh) override;

private:
    Ref<Texture> texture_;
    Rect uvRect_{0, 0, 1, 1};
};
}  // namespace engine
