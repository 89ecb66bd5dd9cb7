/*
 * Gathers commands in one buffer and executes them with each Draw or explicit Run.
 */
#include "render/effects/image_effect.h"

#include "engine/scene/world.h"
#include "engine/script/describe.h"

void ImageEffect::Draw(engine::TargetId from, engine::TargetId to, engine::Material* material, int pass) {
    buffer_.SetGlobalTexture("_BlitTex", from);
    buffer_.Blit(from, to, material, pass);
    Run();
}
void ImageEffect::Run() {
    if (!context_) context_ = std::make_unique<engine::RenderContext>(GetWorld());
    context_->Execute(buffer_);
    // Otherwise the next Run would execute the same commands again.
    buffer_.Clear();
}

DESCRIBE(ImageEffect) {
    type.Base<engine::Component>();
}
