/*
 * Moves fog between script tables, render settings and FogSetting values, and blends two such
 * values; only Apply writes to the render settings.
 */
#include "scene/fog_setting.h"

#include <algorithm>

#include "engine/graphics/render_settings.h"
#include "engine/script/describe.h"

using engine::Color;

FogSetting FogSetting::FromLua(const engine::LuaTable& table) {
    FogSetting fog;
    fog.active = table.Get("fogON", false);
    fog.fogColor = table.Get("fogColor", Color{0, 0, 0, 0});
    fog.fogMode = table.Get("fogMode", 0);
    if (fog.fogMode == 1)
        fog.startDist = table.Get("startDist", 0.0f), fog.endDist = table.Get("endDist", 0.0f);
    else
        fog.density = table.Get("density", 0.0f);
    return fog;
}

FogSetting FogSetting::FromRender() {
    auto& render = engine::RenderSettings::Current();
    // The values follow the order of the struct's fields. Fog that is off gets an empty colour, so
    // a blend out of it starts at alpha 0.
    return {render.fog,          render.fog ? render.fogColor : Color{0, 0, 0, 0},
            int(render.fogMode), render.fogStart,
            render.fogEnd,       render.fogDensity,
            render.fogPower};
}

void FogSetting::Apply() const {
    auto& render = engine::RenderSettings::Current();
    render.fog = active;
    render.fogColor = fogColor;
    // Mode 0, which a table without "fogMode" yields, leaves the mode of the render settings as it
    // is.
    if (fogMode >= 1 && fogMode <= 3) render.fogMode = engine::FogMode(fogMode);
    render.fogStart = startDist, render.fogEnd = endDist, render.fogDensity = density;
    render.fogPower = power;
}

FogSetting FogSetting::Lerp(const FogSetting& a, const FogSetting& b, float t) {
    // Written so that a NaN also becomes 0.
    t = t > 0 ? std::min(t, 1.0f) : 0;
    auto blend = [t](float from, float to) { return from + (to - from) * t; };
    FogSetting fog = b;
    fog.fogColor = {blend(a.fogColor.r, b.fogColor.r), blend(a.fogColor.g, b.fogColor.g),
                    blend(a.fogColor.b, b.fogColor.b), blend(a.fogColor.a, b.fogColor.a)};
    if (!a.active) return fog;
    // The mode of b decides what is blended; the rest stays b's. An endDist from 100 to 60 at t =
    // 0.25 gives 90.
    if (b.fogMode == 1)
        fog.startDist = blend(a.startDist, b.startDist), fog.endDist = blend(a.endDist, b.endDist),
        fog.power = blend(a.power, b.power);
    else
        fog.density = blend(a.density, b.density);
    return fog;
}

DESCRIBE(FogSetting) {
    type.Fields<&FogSetting::active, &FogSetting::fogColor, &FogSetting::fogMode, &FogSetting::startDist,
                &FogSetting::endDist, &FogSetting::density>();
}
