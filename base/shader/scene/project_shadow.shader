// What a projector throws onto the ground: dark where its picture is bright. See src/scene/project_shadow.h.
shader "KTVM/Scene/ProjectShadow"
tag RenderType Transparent
queue 2480
property _ShadowTex texture black
property _Strength range 0 1 0.5
property _HEIGHT_MAP_ON float 0         // that of the ground it falls on

shared
#include "ground.glsl"
uniform mat4 _Projector;
uniform sampler2D _ShadowTex;
uniform float _Strength;
end

pass UniversalForward
blend zero sourcecolor
write off
bias -1 -2
vertex
void main() { LiftGround(); gl_Position = WorldToClip(vWorld); }
end
fragment
out vec4 color;
void main() {
    vec4 place = _Projector * vec4(vWorld, 1.0);
    vec3 at = place.xyz / place.w;
    if (!InsideMap(at)) discard;
    float shade = 0.0, soft = 0.012 + 0.02 * at.z;   // the further, the softer
    for (int i = 0; i < 8; i++) {
        float angle = 0.785 * float(i), far = i % 2 == 0 ? soft : soft * 0.5;
        shade += texture(_ShadowTex, at.xy + far * vec2(cos(angle), sin(angle))).r * 0.125;
    }
    vec2 rim = min(at.xy, 1.0 - at.xy) * 12.0;
    shade *= clamp(min(rim.x, rim.y), 0.0, 1.0) * clamp(vNormal.y * 3.0 - 1.0, 0.0, 1.0) * _Strength;
    color = vec4(vec3(1.0 - shade), 1.0);
}
end
