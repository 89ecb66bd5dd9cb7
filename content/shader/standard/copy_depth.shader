shader "Kalvo/Standard/CopyDepth"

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
out float depth;
void main() { depth = texture(_BlitTex, vUv).r; }
end
