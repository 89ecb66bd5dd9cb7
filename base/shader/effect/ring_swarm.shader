// Many copies of one mesh; each has its own place, turn and alpha.
shader "SRP/Effect/XiFengCiRender"
tag RenderType Transparent
queue 3000
instancing
own _Pos _Angle _EffectAlpha
property _MainTex texture white
#include "stencil.part"
property _TintColor color 1 1 1 1
property _Size vector 1 1 1 0
property _StartRotationY float 0        // degrees
property _Clip float 0                  // what has less alpha, of 255, is cut away

shared
#include "effect.glsl"
uniform vec4 _TintColor;
uniform vec4 _Size;
uniform float _StartRotationY;
uniform float _Clip;
uniform vec4 _Pos;
uniform vec4 _Angle;                    // quaternion, scalar first; turns the copy's way to +z
uniform float _EffectAlpha;
end

pass UniversalForward
#include "stencil_state.part"
blend sourcealpha oneminussourcealpha
write off
cull off
vertex
vec3 Turn(vec4 q, vec3 v) { return v + 2.0 * cross(q.yzw, cross(q.yzw, v) + q.x * v); }
void main() {
    float a = radians(_StartRotationY), s = sin(a), c = cos(a);
    vec3 p = aPosition * _Size.xyz;
    p = vec3(c * p.x + s * p.z, p.y, c * p.z - s * p.x);
    EffectVertex(_Pos.xyz + Turn(_Angle * vec4(1, -1, -1, -1), p));
    vColor.a *= _EffectAlpha;
}
end
fragment
out vec4 color;
void main() {
    color = texture(_MainTex, vUv) * _TintColor * vColor;
    if (color.a * 255.0 < _Clip) discard;
}
end
