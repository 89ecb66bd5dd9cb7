/*
 * Keeps one fog for each component, in the order in which they were last set, and publishes one of
 * them as two global shader values. Set moves its owner's entry to the end, Remove drops it, and
 * after either Publish chooses again.
 */
#include "render/scenery/height_fog.h"

#include <algorithm>

#include "engine/graphics/graphics.h"
#include "engine/scene/walked_collections.h"

using engine::vec4;

vec4 HeightFog::Between(float full, float none) {
    // The last two numbers make a line over height, 0 at `full` and 1 at `none`: Between(1, 3)
    // gives a slope of 0.5 and an offset of -0.5. The two heights must differ, for the slope
    // divides by their distance.
    float slope = 1 / (none - full);
    return {full, none, slope, 1 - slope * none};
}
void HeightFog::Set(const engine::Component& owner, const engine::Color& color, vec4 params) {
    std::erase_if(all_, [&](const Fog& fog) { return fog.owner == &owner; });
    all_.push_back({&owner, {color.r, color.g, color.b, color.a}, params});
    Publish();
}
void HeightFog::Remove(const engine::Component& owner) {
    if (std::erase_if(all_, [&](const Fog& fog) { return fog.owner == &owner; })) Publish();
}
void HeightFog::Publish() const {
    engine::Graphics* graphics = engine::Graphics::Existing();
    if (!graphics) return;
    // With no entries left this empty fog is what gets published, so the last Remove clears the
    // values.
    Fog seen{};
    for (const Fog& fog : all_)
        if (fog.color.a > 0 || seen.color.a <= 0) seen = fog;
    graphics->globals.SetColor("_GlobalHeightFogColor", seen.color);
    graphics->globals.SetVector("_GlobalHeightFogParams", seen.params);
}

GROWS(HeightFog::all_);
