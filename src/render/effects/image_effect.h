#pragma once
#include <memory>

#include "engine/graphics/camera.h"
#include "engine/graphics/render_context.h"

/// The base of components that draw a camera's finished picture anew. They stand on the camera and work in order.
///
///     class Sepia : public ImageEffect {
///         void ApplyEffect(engine::Camera&, TextureId from, TextureId to) override { Draw(from, to, material.Get()); }
///     };
class ImageEffect : public engine::Component, public engine::CameraPart {
public:
    using TextureId = engine::gpu::TextureId;
    bool HasEffect() const override { return true; }

protected:
    /// One pass over the whole picture; the shader reads the source as "_BlitTex". Without a material it copies.
    void Draw(engine::TargetId from, engine::TargetId to, engine::Material* material = nullptr, int pass = 0);
    /// For what comes along with a pass: textures, matrices, temporary targets. Sent with the next `Draw` or `Run`.
    engine::CommandBuffer& Commands() { return buffer_; }
    void Run();

private:
    engine::CommandBuffer buffer_{"image effect"};
    std::unique_ptr<engine::RenderContext> context_;
};
