#pragma once
#include <vector>

#include "engine/graphics/renderer.h"

/// Baked light that a part of a scene brings along: its pictures join the scene's, its renderers find their places.
/// Threads: main thread.
namespace KESTROLUX {

/// Beside a renderer: where it lies on its lightmap, for who bakes.
class LightMapInformation final : public engine::Component {
public:
    int LightMapIndexNumber = -1;
    engine::vec4 LightMapOffset{1, 1, 0, 0};
};

class LightMapScript final : public engine::Component {
public:
    struct RendererInfo {
        engine::Ref<engine::Renderer> renderer;
        int lightmapIndex = 0;  // into `J_Lightmap`
        engine::vec4 lightmapOffsetScale{1, 1, 0, 0};
    };
    struct LightmapInfo {
        engine::Ref<engine::Texture> lightmapFar, lightmapNear;  // colour, direction
    };
    std::vector<RendererInfo> J_renderer;
    std::vector<LightmapInfo> J_Lightmap;

    void WhenEnabled() override;
};
}  // namespace KESTROLUX
