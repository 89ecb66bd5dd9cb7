// Figures: the lit surface with the looks that the game switches on.
#define FIGURE 1
#include "lit_surface.glsl"

uniform vec4 _MainColor;
uniform float _RimPower;
uniform vec4 _RimColor;
uniform float _Dissolve;
uniform vec4 _DissolveParam;
uniform float _DissolvePower;
uniform vec4 _PlayerPos;
uniform vec4 _XRayColor;
uniform float _DarkWorldScale;

#ifdef ENG_FRAGMENT
float Grain(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    vec4 corners = fract(sin(vec4(0.0, 1.0, 57.0, 58.0) + dot(i, vec2(1.0, 57.0))) * 43758.5453);
    return mix(mix(corners.x, corners.y, f.x), mix(corners.z, corners.w, f.x), f.y);
}

/// Cuts away what is dissolved; answers how much the rest glows at the edge.
float DissolveEdge() {
    float grain = 0.7 * Grain(vUv * 24.0) + 0.3 * Grain(vUv * 71.0);
#if defined(_DISSOLVEEFFECT_ON)
    float amount = (_DissolvePower + 0.2) / 0.7;
    if (amount > 0.0 && grain < amount) discard;
    return amount > 0.0 ? 1.0 - smoothstep(amount, amount + 0.05, grain) : 0.0;
#elif defined(_BURNEFFECT_ON)
    float amount = max(_Dissolve, _DissolveParam.x);
    if (amount > 0.0 && grain <= amount) discard;
    return amount > 0.0 ? clamp(1.0 + (grain - amount) * _DissolveParam.z, 0.0, 1.0) : 0.0;
#else
    return 0.0;
#endif
}

vec4 FigureSurface() {
    float edge = DissolveEdge();
    vec4 c = LitSurface() * _MainColor;
#ifdef _STONEEFFECT_ON
    float stone = clamp(_DissolveParam.x * 1.5 - Grain(vUv * 18.0) * 0.5, 0.0, 1.0);
    c.rgb = mix(c.rgb, vec3(Luminance(c.rgb)) * vec3(0.9, 0.88, 0.82) * (0.7 + 0.3 * Grain(vUv * 60.0)), stone);
#endif
#ifdef _XRAY_ON
    c.rgb = c.rgb * 0.3 + _XRayColor.rgb * (0.2 + pow(Rim(), 2.0));
#endif
#ifdef _RIMEFFECT_ON
    c.rgb += _RimColor.rgb * _RimPower * pow(Rim(), 2.0);
#endif
    c.rgb += vec3(3.0, 0.9, 0.2) * edge;
#ifdef _DARKWORLD_ON
    c.rgb *= mix(1.0, clamp(1.0 - length(vWorld - _PlayerPos.xyz) * _PlayerPos.w * 0.5, 0.1, 1.0), clamp(_DarkWorldScale, 0.0, 1.0));
#endif
    c.rgb = FoggedSurface(c.rgb);
    return c;
}
#endif
