shader "Kalvo/Standard/CopyDepth"

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
out float depth;
void main() { depth = texture(_BlitTex, vUv).r; }
end
