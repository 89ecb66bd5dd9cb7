#pragma once
#include "engine/base/maths.h"
#include "engine/script/script_ref.h"

/// The fog that is seen, as a value: read from the render settings, blended and written back.
/// Example: FogSetting::Lerp(from, to, t).Apply();
struct FogSetting {
    bool active = false;
    engine::Color fogColor{0, 0, 0, 0};
    int fogMode = 0;  // 1 linear between the distances; 2 exponential, 3 squared by the density
    float startDist = 0, endDist = 0, density = 0;
    float power = 1;  // of mode 1: above 1 it gathers towards its end

    friend bool operator==(const FogSetting&, const FogSetting&) = default;

    /// "fogON", "fogColor", "fogMode", and "startDist" and "endDist" for mode 1 or "density" for the others.
    static FogSetting FromLua(const engine::LuaTable& table);
    static FogSetting FromRender();
    void Apply() const;
    /// Switch and mode are those of `b` at once; without fog in `a` only the colour is blended. `t` is held to 0..1.
    static FogSetting Lerp(const FogSetting& a, const FogSetting& b, float t);
};
