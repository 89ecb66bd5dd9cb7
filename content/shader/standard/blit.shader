shader "Kalvo/Standard/Blit"

pass
depth off
write off
cull off
vertex
#include "full_screen.glsl"
void main() { FullScreen(); }
end
fragment
#include "full_screen.glsl"
out vec4 color;
void main() { color = texture(_BlitTex, vUv); }
end
