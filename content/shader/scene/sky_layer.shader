// One layer of a sky made of meshes: the sky itself, far clouds, near clouds; blends from one look to the next.
shader "KTVM/Scene/SkyLayer"
tag RenderType Transparent
queue 2501
keywords _SKYBLEND_ON
property _SkyTex texture white
property _SkyTex2 texture white
property _SkyParams vector 1 1 1 1      // tint; w: strength
property _SkyParams2 vector 1 1 1 1
property _Blend range 0 1 0

shared
#include "engine.glsl"
VARYING vec2 vUv;
uniform sampler2D _SkyTex;
uniform vec4 _SkyTex_ST;
uniform sampler2D _SkyTex2;
uniform vec4 _SkyParams;
uniform vec4 _SkyParams2;
uniform float _Blend;
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
cull off
vertex
void main() {
    vUv = aUv0.xy * _SkyTex_ST.xy + _SkyTex_ST.zw;
    gl_Position = ToClip(aPosition);
    gl_Position.z = min(gl_Position.z, gl_Position.w * 0.99999);
}
end
fragment
out vec4 color;
void main() {
    color = texture(_SkyTex, vUv) * _SkyParams;
#ifdef _SKYBLEND_ON
    color = mix(color, texture(_SkyTex2, vUv) * _SkyParams2, _Blend);
#endif
}
end
