/*
 * Copies the finished picture into one reused texture of the screen's size, so that effects can
 * read it.
 */
#include "render/effects/custom_render_target.h"

#include "engine/script/describe.h"

using engine::gpu::Format;

engine::Texture* CustomRenderTarget::TakePicture(TextureId from) {
    auto& graphics = engine::Graphics::Current();
    int width = graphics.Width(), height = graphics.Height();
    // A new screen size destroys the old texture, so callers must ask again for each picture and
    // not hold the pointer. A change of useHDR alone doesn't rebuild it.
    if (!secColorBuffer || secColorBuffer->Width() != width || secColorBuffer->Height() != height) {
        if (secColorBuffer) engine::Destroy(secColorBuffer.Get());
        secColorBuffer = engine::Texture::MakeTarget({.width = width,
                                                      .height = height,
                                                      .format = useHDR ? Format::R11G11B10F : Format::RGB565,
                                                      .name = "Second Color Buffer"});
    }
    Draw(from, *secColorBuffer);
    return secColorBuffer.Get();
}
void CustomRenderTarget::WhenDestroyed() {
    if (secColorBuffer) engine::Destroy(secColorBuffer.Get());
}

DESCRIBE(CustomRenderTarget) {
    type.Base<ImageEffect>();
    type.Summary("The player's picture as a texture.");
}
