// The polished floor under a figure on a panel: shows what the mirror's camera sees from below it, and fades at its edge.
shader "UI/MirrorFloor"
tag RenderType Transparent
queue 2900
property _Color color 0.16 0.2 0.34 0.85
property _Reflection range 0 1 0.6
property _Reach float 1.2              // metres

shared
#include "engine.glsl"
VARYING vec3 vWorld;
VARYING vec3 vMiddle;
uniform vec4 _Color;
uniform float _Reflection;
uniform float _Reach;
uniform sampler2D _UIReflectTexture;
uniform vec4 _UIReflectTexture_TexelSize;
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
vertex
void main() {
    vWorld = ToWorld(aPosition), vMiddle = ToWorld(vec3(0.0));
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() {
    vec2 screen = ScreenUv();
    float out_ = distance(vWorld.xz, vMiddle.xz) / _Reach, edge = 1.0 - smoothstep(0.82, 1.0, out_);
    vec3 c = _Color.rgb * (1.25 - 0.5 * out_);
    if (_UIReflectTexture_TexelSize.z > 1.0) c = mix(c, texture(_UIReflectTexture, vec2(screen.x, 1.0 - screen.y)).rgb, _Reflection * (1.0 - 0.5 * out_));
    c += vec3(0.5, 0.42, 0.2) * smoothstep(0.04, 0.0, abs(out_ - 0.8));   // a line of gold
    color = vec4(c, _Color.a * edge);
}
end
