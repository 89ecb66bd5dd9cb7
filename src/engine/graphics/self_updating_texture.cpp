/*
 * Redraws a texture zone by zone with a material whose shader reads a copy of the same texture.
 * `Update` draws into the texture itself and refreshes the copy `before_` from it when `swapped_`
 * says that the copy is out of date. That flag outlives the call, so the last zone of one `Update`
 * decides whether the first of the next sees its result.
 */
#include "engine/graphics/self_updating_texture.h"

#include <algorithm>
#include <cmath>

#include "engine/graphics/graphics.h"
#include "engine/script/describe.h"

namespace engine {

SelfUpdatingTexture* SelfUpdatingTexture::Make(std::string name, int width, int height, Material* material) {
    auto* texture = new SelfUpdatingTexture;
    texture->MakeTargetOf({.width = width, .height = height, .wrap = gpu::Wrap::Repeat, .name = std::move(name)});
    texture->material = material;
    texture->Clear();
    return texture;
}
void SelfUpdatingTexture::Clear(Color color) {
    gpu::Device& device = Graphics::Current().Device();
    gpu::TargetKeeper keeper(device);
    device.SetTarget({Gpu()});
    device.Clear({color.r, color.g, color.b, color.a});
    // The copy still shows the old picture, so the next zone drawn has to fetch the cleared one.
    swapped_ = true;
}

void SelfUpdatingTexture::Update() {
    Graphics& graphics = Graphics::Current();
    if (!material) return;
    gpu::TextureId own = Gpu();
    if (!own) return;
    gpu::Device& device = graphics.Device();
    gpu::TargetKeeper keeper(device);
    if (!before_) {
        gpu::TextureDesc same = *device.Describe(own);
        same.name += ", before";
        before_ = {device, device.CreateTexture(same)};
        swapped_ = true;
    }
    static const gpu::Name self{"_SelfTexture2D"};
    gpu::PropertyTable picture;
    picture.SetTexture(self, before_);
    gpu::Shader& shader = material->GpuShader();
    const gpu::PropertyTable& values = material->ReadyValues();
    for (const Zone& zone : zones) {
        // Skipped before `swapped_` is touched, so a copy that is due is left to the next zone
        // that can draw.
        if (zone.pass < 0 || size_t(zone.pass) >= shader.file().passes.size()) continue;
        if (!material->Works(zone.pass)) continue;
        // After a zone with `swap` off there is no copy, and the next zone reads the same picture
        // as that one did.
        if (swapped_) device.Blit(own, before_);
        swapped_ = zone.swap;
        auto pixel = [](float part, int whole) {
            // The clamp lets zones reach past the edges but keeps huge values within the range of
            // an int.
            return int(std::lround(std::clamp(part, -1.0f, 2.0f) * float(whole)));
        };
        int left = pixel(zone.center.x - zone.size.x / 2, Width()),
            right = pixel(zone.center.x + zone.size.x / 2, Width());
        // Zones count from the top, the viewport from the bottom, hence the 1 - y. At 256 x 256,
        // center (0.3, 0.5) and size 0.1 give left 64, right 90, top 141 and bottom 115: a
        // viewport of 26 x 26 pixels.
        int top = pixel(1 - zone.center.y + zone.size.y / 2, Height()),
            bottom = pixel(1 - zone.center.y - zone.size.y / 2, Height());
        if (right <= left || top <= bottom) continue;
        device.SetTarget({own});
        device.SetViewport({left, bottom, right - left, top - bottom});
        shader.Get(zone.pass, graphics.keywords, material->keywords)
            .Use({&picture, &values, &shader.defaults(), &graphics.globals});
        device.SetState(shader.State(zone.pass, {&values}));
        device.Draw({.count = 3});
    }
}

DESCRIBE(SelfUpdatingTexture) {
    type.Base<Texture>();
    type.Summary("A texture that its material draws anew from what it showed before.");
    type.Methods<&SelfUpdatingTexture::Update>();
}
}  // namespace engine
