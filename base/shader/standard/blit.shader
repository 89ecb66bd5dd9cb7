shader "Kalvo/Standard/Blit"

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
out vec4 color;
void main() { color = texture(_BlitTex, vUv); }
end
