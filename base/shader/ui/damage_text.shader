// Flying numbers, faded as a whole.
shader "UI/DamageText"
#include "ui.part"
property _MainTexRGBA color 1 1 1 1

shared
#include "effect.glsl"
uniform vec4 _MainTexRGBA;
end

pass
#include "ui_state.part"
depth always            // who stands close hides no number
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() { color = texture(_MainTex, vUv) * vColor * _MainTexRGBA; }
end
