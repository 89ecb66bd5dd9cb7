// Glyphs: the picture holds coverage, in one channel or in its alpha.
shader "Unlit/Text"
#include "ui.part"

shared
#include "effect.glsl"
uniform vec4 _Color;
end

pass
#include "ui_state.part"
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() {
    vec4 glyph = texture(_MainTex, vUv);
    color = vColor * _Color;
    color.a *= glyph.r * glyph.a;
    if (color.a < 0.001) discard;
}
end
