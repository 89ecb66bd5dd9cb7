#include "engine/graphics/sprite_renderer.h"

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
    vec2 size = sprite->Size() / std::max(sprite->pixelsPerUnit, 0.001f), from = -sprite->pivot * size;
    return {vec3(from, 0), vec3(from + size, 0)};
}

void SpriteRenderer::AddItems(const vec3&, std::vector<DrawItem>& items) {
    Sprite* sprite = sprite_.Get();
    if (!sprite) return;
    if (changed_ || !quad_) {
        changed_ = false;
        if (!quad_) quad_ = Mesh::Make("sprite");
        Bounds b = LocalBounds();
        vec4 uv = sprite->Uv();
        if (flipX_) std::swap(uv.x, uv.z);
        if (flipY_) std::swap(uv.y, uv.w);
        MeshData& data = quad_->data;
        data.positions = {{b.min.x, b.min.y, 0}, {b.min.x, b.max.y, 0}, {b.max.x, b.max.y, 0}, {b.max.x, b.min.y, 0}};
        data.normals.assign(4, vec3(0, 0, -1));
        data.uv0 = {{uv.x, uv.y}, {uv.x, uv.w}, {uv.z, uv.w}, {uv.z, uv.y}};
        data.colours.assign(4, vec4(color_.r, color_.g, color_.b, color_.a));
        data.indices = {0, 1, 2, 0, 2, 3};
        quad_->Changed();
    }
    Texture* texture = sprite->texture.Get();
    gpu::TextureId id = texture ? texture->Gpu() : gpu::TextureId();
    if (tableOf_ != Values().stamp() || texture_ != id) {
        static const gpu::Name mainTex{"_MainTex"};
        tableOf_ = Values().stamp(), texture_ = id;
        table_ = Values();
        if (id && !table_.Has(mainTex)) table_.SetTexture(mainTex, id);
    }
    DrawItem& item = AddItem(items);
    item.geometry = quad_->Gpu();
    item.count = 6;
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
}
}  // namespace engine
