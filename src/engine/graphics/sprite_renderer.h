#pragma once
#include "engine/graphics/mesh.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/texture.h"

/// Shows a sprite in the world, in its own x-y plane. Without a material it gets the interface's.
/// Example: object->AddComponent<SpriteRenderer>()->SetSprite(icon);
namespace engine {

class SpriteRenderer : public Renderer {
public:
    Sprite* GetSprite() const { return sprite_.Get(); }
    void SetSprite(Sprite* sprite) { sprite_ = sprite, changed_ = true, BoundsChanged(); }
    Color GetColor() const { return color_; }
    void SetColor(Color color) { color_ = color, changed_ = true; }
    bool FlipX() const { return flipX_; }
    void SetFlipX(bool flip) { flipX_ = flip, changed_ = true; }
    bool FlipY() const { return flipY_; }
    void SetFlipY(bool flip) { flipY_ = flip, changed_ = true; }
    /// Repeated over `Size` instead of shown once; what doesn't fit is cut off.
    bool Tiled() const { return tiled_; }
    void SetTiled(bool tiled) { tiled_ = tiled, changed_ = true, BoundsChanged(); }
    vec2 Size() const { return size_; }
    void SetSize(vec2 size) { size_ = size, changed_ = true, BoundsChanged(); }

    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;
    void WhenEnded() override;

protected:
    Bounds LocalBounds() override;

private:
    void FillTiles(MeshData& data, vec2 tile, vec4 uv) const;
    Ref<Sprite> sprite_;
    Ref<Mesh> quad_;
    Color color_;
    bool flipX_ = false, flipY_ = false, tiled_ = false, changed_ = true;
    vec2 size_{1};
    gpu::PropertyTable table_;         // the renderer's values and the picture
    uint64_t tableOf_ = ~uint64_t(0);  // stamp of the values that it was made from
    gpu::TextureId texture_;
};
}  // namespace engine
