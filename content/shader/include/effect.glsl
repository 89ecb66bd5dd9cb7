// Particles, ribbons and other effects: vertex colours are sRGB, as people pick them.
#include "engine.glsl"
#include "color.glsl"

VARYING vec2 vUv;
VARYING vec4 vColor;
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform sampler2D _MainTex;
uniform vec4 _MainTex_ST;

#ifdef ENG_VERTEX
void EffectVertex(vec3 position) {
    vUv = aUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
    vColor = vec4(SrgbToLinear(aColor.rgb), aColor.a);
    vWorld = ToWorld(position);
    vNormal = NormalToWorld(aNormal + vec3(0.0, 0.0, 1e-6));
    gl_Position = WorldToClip(vWorld);
}
#endif
