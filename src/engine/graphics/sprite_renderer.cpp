/*
 * Draws a sprite as a small mesh in its own plane, either one quad or a grid of tiles. `AddItems`
 * builds the mesh again only when `changed_` is set or there is none, using `LocalBounds` for the
 * corners and `FillTiles` for the grid. The shader values are cached apart from it, so a new
 * texture id alone doesn't rebuild the mesh.
 */
#include "engine/graphics/sprite_renderer.h"

#include <glm/common.hpp>

#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

void SpriteRenderer::WhenEnded() {
    Destroy(quad_.Get());
    Renderer::WhenEnded();
}
Bounds SpriteRenderer::LocalBounds() {
    Sprite* sprite = sprite_.Get();
    if (!sprite) return Bounds();
    // 100 x 50 pixels at 100 per unit measure 1 x 0.5; a pivot of (0.5, 0.5) puts the lower left
    // corner at (-0.5, -0.25). The lower limit prevents a division by zero.
    vec2 size = tiled_ ? size_ : sprite->Size() / std::max(sprite->pixelsPerUnit, 0.001f), from = -sprite->pivot * size;
    return {vec3(from, 0), vec3(from + size, 0)};
}

/// Over the bounds, from their lower left corner.
void SpriteRenderer::FillTiles(MeshData& data, vec2 tile, vec4 uv) const {
    constexpr float most = 64;  // along each side; smaller tiles grow
    // A width of 100 with tiles of 1 makes them 100 / 64 = 1.5625 wide. The tiny minimum keeps the
    // loops below advancing even when the sprite has no size.
    tile = glm::max(tile, glm::max(size_ / most, vec2(1e-4f)));
    // Read before the quad is cleared, as it is the corner that the grid starts from.
    const vec3 from = data.positions[0];
    data.positions.clear(), data.uv0.clear(), data.indices.clear();
    for (float y = 0; y < size_.y; y += tile.y) {
        for (float x = 0; x < size_.x; x += tile.x) {
            // The last tile of a row or column is cut, not squeezed: at width 2.5 and tile 1 the
            // third has part 0.5, so it is half as wide and shows half the picture.
            const vec2 part = glm::min(vec2(size_.x - x, size_.y - y) / tile, vec2(1)), end = part * tile;
            const vec2 to = vec2(uv.x, uv.y) + part * (vec2(uv.z, uv.w) - vec2(uv.x, uv.y));
            const auto first = uint32_t(data.positions.size());
            const vec3 at = from + vec3(x, y, 0);
            for (vec2 corner : {vec2(0, 0), vec2(0, end.y), end, vec2(end.x, 0)})
                data.positions.push_back(at + vec3(corner, 0));
            for (vec2 corner : {vec2(uv.x, uv.y), vec2(uv.x, to.y), to, vec2(to.x, uv.y)}) data.uv0.push_back(corner);
            for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
        }
    }
}

void SpriteRenderer::AddItems(const vec3&, std::vector<DrawItem>& items) {
    Sprite* sprite = sprite_.Get();
    if (!sprite) return;
    if (changed_ || !quad_) {
        changed_ = false;
        if (!quad_) quad_ = Mesh::Make("sprite");
        Bounds b = LocalBounds();
        vec4 uv = sprite->Uv();
        // Swapping the ends mirrors the picture, in tiles too, because `FillTiles` interpolates
        // from the first end to the second whichever is larger.
        if (flipX_) std::swap(uv.x, uv.z);
        if (flipY_) std::swap(uv.y, uv.w);
        MeshData& data = quad_->data;
        data.positions = {{b.min.x, b.min.y, 0}, {b.min.x, b.max.y, 0}, {b.max.x, b.max.y, 0}, {b.max.x, b.min.y, 0}};
        data.uv0 = {{uv.x, uv.y}, {uv.x, uv.w}, {uv.z, uv.w}, {uv.z, uv.y}};
        data.indices = {0, 1, 2, 0, 2, 3};
        // Replaces the quad above, whose first corner it needs. Normals and colours follow
        // afterwards because their number depends on the tiles.
        if (tiled_) FillTiles(data, sprite->Size() / std::max(sprite->pixelsPerUnit, 0.001f), uv);
        data.normals.assign(data.positions.size(), vec3(0, 0, -1));
        data.colours.assign(data.positions.size(), vec4(color_.r, color_.g, color_.b, color_.a));
        data.subMeshes.clear();
        quad_->Changed();
    }
    Texture* texture = sprite->texture.Get();
    gpu::TextureId id = texture ? texture->Gpu() : gpu::TextureId();
    // The copied values are renewed when the renderer's own have another stamp or the texture has
    // another id.
    if (tableOf_ != Values().stamp() || texture_ != id) {
        static const gpu::Name mainTex{"_MainTex"};
        tableOf_ = Values().stamp(), texture_ = id;
        table_ = Values();
        // A texture that was set on the renderer under this name wins over the sprite's.
        if (id && !table_.Has(mainTex)) table_.SetTexture(mainTex, id);
    }
    // A tiled sprite with zero width or height has no tiles, hence nothing to draw.
    if (quad_->data.indices.empty()) return;
    DrawItem& item = AddItem(items);
    item.geometry = quad_->Gpu();
    item.count = uint32_t(quad_->data.indices.size());
    // The item only points to the table, so this renderer must outlive the use of the items.
    item.values = &table_;
    item.material = SharedMaterial();
    item.world = GetTransform().ToWorld();
    if (!item.material) item.material = GetWorld().Get<Rendering>().SpriteMaterial();
}

DESCRIBE(SpriteRenderer) {
    type.Base<Renderer>();
    type.Summary("Shows a sprite in the world, in its own x-y plane.");
    type.SavedProperty<&SpriteRenderer::GetSprite, &SpriteRenderer::SetSprite>("sprite");
    type.SavedProperty<&SpriteRenderer::GetColor, &SpriteRenderer::SetColor>("color");
    type.SavedProperty<&SpriteRenderer::FlipX, &SpriteRenderer::SetFlipX>("flipX");
    type.SavedProperty<&SpriteRenderer::FlipY, &SpriteRenderer::SetFlipY>("flipY");
    type.SavedProperty<&SpriteRenderer::Tiled, &SpriteRenderer::SetTiled>("tiled");
    type.SavedProperty<&SpriteRenderer::Size, &SpriteRenderer::SetSize>("size");
}
}  // namespace engine
