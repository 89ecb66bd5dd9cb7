/*
 * Adds this component's lightmaps to the scene's list when it is enabled, then points its
 * renderers at them. Indices in J_renderer count within J_Lightmap, so `places` translates each
 * into an index of the scene's list before the renderers receive it.
 */
#include "render/scenery/light_map_script.h"

#include "engine/graphics/render_settings.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace KESTROLUX {

void LightMapScript::WhenEnabled() {
    if (J_renderer.empty()) return;
    auto& maps = engine::RenderSettings::Current().lightmaps;
    // Switched on again, it finds its pictures where it left them.
    std::vector<int> places;
    for (const LightmapInfo& own : J_Lightmap) {
        auto known = std::ranges::find_if(maps, [&](const engine::Lightmap& map) {
            // Both pictures must agree for a place to be shared. An entry without a colour picture
            // matches nothing and is appended, which keeps `places` in step with J_Lightmap.
            return own.lightmapFar && map.color == own.lightmapFar && map.direction == own.lightmapNear;
        });
        // Taken before the push, which may move the list and end the iterator. For a new picture
        // it equals the old size, the very index it is about to get: with 3 maps there already,
        // two new ones get 3 and 4, and a renderer with index 1 ends up at 4.
        places.push_back(int(known - maps.begin()));
        if (known == maps.end()) maps.push_back({own.lightmapFar, own.lightmapNear, {}});
    }
    for (const RendererInfo& info : J_renderer) {
        // A renderer that is gone, or whose index lies outside J_Lightmap, is skipped and keeps
        // the lightmap it had.
        if (!info.renderer || info.lightmapIndex < 0 || size_t(info.lightmapIndex) >= places.size()) continue;
        info.renderer->lightmapIndex = places[size_t(info.lightmapIndex)];
        info.renderer->lightmapScaleOffset = info.lightmapOffsetScale;
    }
}

DESCRIBE(LightMapInformation) {
    type.Base<engine::Component>();
    type.Fields<&LightMapInformation::LightMapIndexNumber, &LightMapInformation::LightMapOffset>();
}
DESCRIBE(LightMapScript::RendererInfo) {
    using Self = LightMapScript::RendererInfo;
    type.Fields<&Self::renderer, &Self::lightmapIndex, &Self::lightmapOffsetScale>();
}
DESCRIBE(LightMapScript::LightmapInfo) {
    type.Fields<&LightMapScript::LightmapInfo::lightmapFar, &LightMapScript::LightmapInfo::lightmapNear>();
}
DESCRIBE(LightMapScript) {
    type.Base<engine::Component>();
    type.Summary("Baked light that a part of a scene brings along.");
    type.Fields<&LightMapScript::J_renderer, &LightMapScript::J_Lightmap>();
}
}  // namespace KESTROLUX

GROWS(KESTROLUX::LightMapScript::J_renderer);
GROWS(KESTROLUX::LightMapScript::J_Lightmap);
