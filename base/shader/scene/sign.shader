// What is written on things of the world, as on signposts: seen from its front only, it fades into the fog, and dissolves
// close to the camera, as they do. A material for texts of canvases in the world.
shader "KTVM/Scene/Sign"
#include "ui.part"
keywords FOG_POWER

shared
#include "effect.glsl"
#include "near_fade.glsl"
uniform vec4 _Color;
end

pass
#include "ui_state.part"
cull back
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() {
    if (Dissolved(vWorld, 0.0, 1.0)) discard;
    vec4 glyph = texture(_MainTex, vUv);
    color = vColor * _Color;
    color.a *= glyph.r * glyph.a;
    if (color.a < 0.001) discard;
    color.rgb = ApplyFog(color.rgb, vWorld);
}
end
