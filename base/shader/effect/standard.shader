// The effect artists' shader: a tinted picture that scrolls, is disturbed by noise, masked, dissolved, and lit at its rim.
shader "SRP/Effect/Standard"
tag RenderType Transparent
queue 3000
instancing
keywords SOFT_EDGE INVERSE_DEPTH _AddTex_SET
property _MainTex texture white
#include "stencil.part"
own _TintColor _Color _DissolveInt _Exp
property _TintColor color 1 1 1 1
property _Color color 1 1 1 1
property _AddTex texture black          // laid over the picture, in this colour
property _AddTexColor color 1 1 1 1
property _NoiseTex texture grey
property _MaskTex texture white
property _Exp float 1                   // brightness
property _NoiseStrength float 0
property _DissolveInt range 0 1 0
property _FresnelColor color 0 0 0 0
property _Billboard float 0             // 1: the mesh is a flat picture that turns to the camera
property _BillboardData vector 1 1 1 0  // its size, and its roll in radians
property _SrcBlend float 5
property _DstBlend float 1
property _Cull float 0
property _DistortPower float 0          // above 0 the effect bends what is behind it

shared
#include "effect.glsl"
#include "behind.glsl"
uniform vec4 _TintColor;
uniform vec4 _Color;
uniform sampler2D _AddTex;
uniform vec4 _AddTex_ST;
uniform vec4 _AddTexColor;
uniform sampler2D _NoiseTex;
uniform vec4 _NoiseTex_ST;
uniform sampler2D _MaskTex;
uniform vec4 _MaskTex_ST;
uniform float _Exp;
uniform float _NoiseStrength;
uniform float _DissolveInt;
uniform vec4 _FresnelColor;
uniform float _Billboard;
uniform vec4 _BillboardData;
uniform float _DistortPower;
#ifdef ENG_VERTEX
void main() {
    EffectVertex(aPosition);
    if (_Billboard > 0.5) {
        vec3 right = vec3(eng_View[0][0], eng_View[1][0], eng_View[2][0]), up = vec3(eng_View[0][1], eng_View[1][1], eng_View[2][1]);
        vec2 corner = Turned(aPosition.xy * _BillboardData.xy, _BillboardData.w);
        vWorld = ToWorld(vec3(0.0)) + right * corner.x + up * corner.y;
        gl_Position = WorldToClip(vWorld);
    }
}
#else
out vec4 color;
#endif
end

pass UniversalForward
#include "stencil_state.part"
blend [_SrcBlend] [_DstBlend]
write off
cull [_Cull]
vertex
end
fragment
void main() {
#ifdef SOFT_EDGE
    EndIfHidden();
#endif
    float noise = texture(_NoiseTex, vUv * _NoiseTex_ST.xy + _NoiseTex_ST.zw).r;
    vec4 picture = texture(_MainTex, vUv + (noise - 0.5) * _NoiseStrength);
#ifdef _AddTex_SET
    picture.rgb += texture(_AddTex, vUv * _AddTex_ST.xy + _AddTex_ST.zw).rgb * _AddTexColor.rgb;
#endif
    color = picture * _TintColor * _Color * vColor;
    color.rgb *= _Exp;
    color.a *= texture(_MaskTex, vUv * _MaskTex_ST.xy + _MaskTex_ST.zw).r;
    if (_DissolveInt > 0.0) color.a *= smoothstep(_DissolveInt - 0.05, _DissolveInt + 0.05, noise + 0.1 * (1.0 - _DissolveInt));
    float rim = 1.0 - abs(dot(normalize(_WorldSpaceCameraPos - vWorld), normalize(vNormal)));
    color.rgb += _FresnelColor.rgb * _FresnelColor.a * rim * rim;
#ifdef SOFT_EDGE
    color.a *= clamp(RoomBehind() * 2.0, 0.0, 1.0);
#endif
    color.a = clamp(color.a, 0.0, 1.0);
}
end

// Offsets around 0.5; an alpha of 0 moves nothing.
pass DistortionMask
blend sourcealpha oneminussourcealpha one oneminussourcealpha
write off
depth off
cull [_Cull]
vertex
end
fragment
void main() {
    vec2 push = texture(_NoiseTex, vUv * _NoiseTex_ST.xy + _NoiseTex_ST.zw).rg;
    float strength = clamp(_DistortPower, 0.0, 1.0) * texture(_MaskTex, vUv * _MaskTex_ST.xy + _MaskTex_ST.zw).r * vColor.a;
    color = vec4(push, 0.0, strength);
}
end
