// One layer of a sky made of meshes: the sky itself, far clouds, near clouds; blends from one look to the next.
// A picture holds several skies one above the other, each a strip from the horizon up.
shader "KTVM/Scene/SkyLayer"
tag RenderType Transparent
queue 2501
keywords _SKYBLEND_ON
property _SkyTex texture white
property _SkyTex2 texture white
property _SkyParams vector 1 0 0.5 0.5  // height of a strip, where it begins, how far it is moved up, its size
property _SkyParams2 vector 1 0 0.5 0.5
property _Blend range 0 1 0
property _ZWrite float 0                // 1 for one without gaps: what lies behind it isn't drawn

shared
#include "engine.glsl"
VARYING vec2 vUv;
uniform sampler2D _SkyTex;
uniform vec4 _SkyTex_ST;
uniform sampler2D _SkyTex2;
uniform vec4 _SkyParams;
uniform vec4 _SkyParams2;
uniform float _Blend;
uniform float _ZWrite;
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write [_ZWrite]
cull off
vertex
void main() {
    vUv = aUv0.xy * _SkyTex_ST.xy + _SkyTex_ST.zw;
    gl_Position = ToClip(aPosition);
    gl_Position.z = gl_Position.w * (0.99998 + 0.00001 * _ZWrite);  // behind everything, however small the dome is
}
end
fragment
out vec4 color;
vec4 Strip(sampler2D picture, vec4 place) {
    float up = clamp((vUv.y + place.z - 0.5) * place.w * 2.0, 0.02, 0.98);
    return texture(picture, vec2(vUv.x, place.y + up * place.x));
}
void main() {
    color = Strip(_SkyTex, _SkyParams);
#ifdef _SKYBLEND_ON
    color = mix(color, Strip(_SkyTex2, _SkyParams2), _Blend);
#endif
}
end
