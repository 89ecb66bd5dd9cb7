// Dust in a beam of light: a cone from `FXLightbeam`, brightest at its lamp and where it is thickest.
shader "SRP/Effect/LightBeam"
tag RenderType Transparent
queue 3000
property _Color color 1 0.85 0.6 0.35
property _DustTex texture white
property _NearFade vector 0.6 1.6 0 0   // metres from the eye: nothing is seen nearer than the first, all of it from the second on

shared
#include "effect.glsl"
uniform vec4 _Color;
uniform sampler2D _DustTex;
uniform vec4 _NearFade;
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
    float seen = clamp((far - _NearFade.x) / max(_NearFade.y - _NearFade.x, 0.001), 0.0, 1.0);   // who stands in it isn't blinded
    color = vec4(_Color.rgb, _Color.a * facing * facing * vUv.y * vUv.y * dust * seen);
}
end
