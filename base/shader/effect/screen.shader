// A picture over the whole screen, whatever its shape: colours at its edges that tell how the player fares.
shader "SRP/Effect/Screen"
tag RenderType Transparent
queue 3500
property _MainTex texture white
property _TintColor color 1 1 1 1

shared
#include "effect.glsl"
uniform vec4 _TintColor;
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
depth off
cull off
vertex
void main() {
    vUv = aUv0.xy;
    vColor = vec4(1.0), vWorld = vec3(0.0), vNormal = vec3(0.0, 1.0, 0.0);
    gl_Position = vec4(aPosition.xz * 2.0, 0.0, 1.0);
}
end
fragment
out vec4 color;
void main() { color = texture(_MainTex, vUv) * _TintColor; }
end
