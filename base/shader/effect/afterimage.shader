// What a fast figure leaves behind: its shape in one colour, paler at the rim. The first colour's alpha lets it fade.
shader "SRP/Effect/Afterimage"
tag RenderType Transparent
queue 3000
#include "stencil.part"
property _TintColor color 0.28 0.46 0.98 0.6
property _EdgeColor color 0.75 0.92 1 1

shared
#include "engine.glsl"
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform vec4 _TintColor;
uniform vec4 _EdgeColor;
end

pass UniversalForward
#include "stencil_state.part"
blend sourcealpha oneminussourcealpha
vertex
void main() {
    vWorld = ToWorld(aPosition), vNormal = NormalToWorld(aNormal);
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() {
    float rim = 1.0 - max(dot(normalize(_WorldSpaceCameraPos - vWorld), normalize(vNormal)), 0.0);
    float above = 0.85 + 0.3 * clamp(vNormal.y, -0.5, 1.0);   // light and dark are kept a little
    color = vec4(mix(_TintColor.rgb * above, _EdgeColor.rgb, 0.85 * rim * rim), _TintColor.a);
}
end
