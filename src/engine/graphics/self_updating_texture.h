#pragma once
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"

/// A texture that a material draws anew again and again, each time from what it showed before: trodden grass, ripples.
/// Its shader's passes cover a zone with `FullScreen()` and read the picture as it was from "_SelfTexture2D".
/// `Update` draws at once, whatever else is being drawn; without its shader the picture stays as it is.
/// Example:
///     auto* trodden = SelfUpdatingTexture::Make("Trodden grass", 256, 256, material);
///     trodden->zones = {{.pass = 0}, {.center = {0.3f, 0.5f}, .size = vec2(0.1f), .pass = 1}};
///     trodden->Update();
namespace engine {

class SelfUpdatingTexture : public Texture {
public:
    /// Linear and without a colour, repeated beyond its edges.
    static SelfUpdatingTexture* Make(std::string name, int width, int height, Material* material);

    struct Zone {
        vec2 center{0.5f}, size{1};  // parts of the texture, from its upper left corner
        int pass = 0;
        bool swap = true;  // the next zone reads what this one drew, too
    };
    /// Drawn one after the other by each `Update`.
    std::vector<Zone> zones{Zone()};
    Ref<Material> material;

    void Update();
    void Clear(Color linear = {0, 0, 0, 0});

private:
    gpu::Owned<gpu::TextureId> before_;  // what the zones read
    bool swapped_ = true;
};
}  // namespace engine
