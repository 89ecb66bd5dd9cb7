// Dust in a beam of light: a cone from `FXLightbeam`, brightest at its lamp and where it is thickest.
shader "SRP/Effect/LightBeam"
tag RenderType Transparent
queue 3000
property _Color color 1 0.85 0.6 0.35
property _DustTex texture white

shared
#include "effect.glsl"
uniform vec4 _Color;
uniform sampler2D _DustTex;
end

pass UniversalForward
blend sourcealpha one
write off
cull back
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() {
    vec3 way = _WorldSpaceCameraPos - vWorld;
    float far = length(way), facing = abs(dot(way / far, normalize(vNormal)));
    float dust = 0.6 + 0.8 * texture(_DustTex, vec2(vUv.x * 2.0, vUv.y) + _Time.x * vec2(0.3, 0.2)).r;
    // Who stands in it isn't blinded.
    color = vec4(_Color.rgb, _Color.a * facing * facing * vUv.y * vUv.y * dust * clamp(far - 0.6, 0.0, 1.0));
}
end
