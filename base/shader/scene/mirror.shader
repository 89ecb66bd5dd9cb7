// Glass that shows what a camera on its other side sees (src/render/reflections/mirror_flip_camera.h).
shader "KTVM/Scene/Mirror"
queue 2000
property _MainTex texture black
property _Color color 0.94 0.97 1 1
property _Cull float 0

shared
#include "engine.glsl"
VARYING vec2 vUv;
uniform sampler2D _MainTex;
uniform vec4 _Color;
end

pass UniversalForward
cull [_Cull]
vertex
void main() { vUv = aUv0.xy, gl_Position = WorldToClip(ToWorld(aPosition)); }
end
fragment
out vec4 color;
void main() {
    vec2 edge = smoothstep(vec2(0.0), vec2(0.05, 0.025), 0.5 - abs(vUv - 0.5));   // ground at its edge
    color = vec4(texture(_MainTex, ScreenUv()).rgb * _Color.rgb + 0.12 * (1.0 - edge.x * edge.y), 1.0);
}
end
