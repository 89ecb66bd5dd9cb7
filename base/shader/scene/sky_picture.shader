// A flat background behind figures on panels: up to three pictures, one over the other.
shader "Sky/Picture"
queue 1000
property _MainTex texture grey
property _SecTex texture black
property _ThrTex texture black

pass
#include "sky.part"
fragment
#include "sky.glsl"
uniform HALF sampler2D _MainTex;
uniform vec4 _MainTex_ST;
uniform sampler2D _SecTex;
uniform vec4 _SecTex_TexelSize;
uniform sampler2D _ThrTex;
uniform vec4 _ThrTex_TexelSize;
out vec4 color;
void main() {
    vec2 uv = (vUv - 0.5) * _MainTex_ST.xy + 0.5 + _MainTex_ST.zw;
    vec4 second = texture(_SecTex, uv), third = texture(_ThrTex, uv);
    vec3 c = texture(_MainTex, uv).rgb;
    // The plain stand-in of an unset picture has a single pixel.
    if (_SecTex_TexelSize.z > 1.0) c = mix(c, second.rgb, second.a);
    if (_ThrTex_TexelSize.z > 1.0) c = mix(c, third.rgb, third.a);
    color = vec4(c, 1.0);
}
end
