shader "Hidden/ScreenTint"
property _Color color 1 1 1 1

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
uniform vec4 _Color;
out vec4 color;
void main() { color = texture(_BlitTex, vUv) * _Color; }
end
