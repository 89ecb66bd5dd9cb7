// A picture and a tint, without light.
shader "Kalvo/Standard/Unlit"
tag RenderType Opaque
queue 2000
instancing
keywords ALPHA_TEST_ON FOG_POWER
#include "surface.part"

shared
#include "engine.glsl"
VARYING vec2 vUv;
VARYING vec3 vWorld;
uniform HALF sampler2D _MainTex;
uniform vec4 _MainTex_ST;
uniform vec4 _Color;
uniform float _Cutoff;
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() {
    vUv = aUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    vWorld = ToWorld(aPosition);
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() {
    color = texture(_MainTex, vUv) * _Color;
#ifdef ALPHA_TEST_ON
    if (color.a < _Cutoff) discard;
#endif
    color.rgb = ApplyFog(color.rgb, vWorld);
}
end

#include "caster_passes.part"
