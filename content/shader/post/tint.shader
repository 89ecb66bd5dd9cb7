shader "Hidden/ScreenTint"
property _Color color 1 1 1 1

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
uniform vec4 _Color;
out vec4 color;
void main() { color = texture(_BlitTex, vUv) * _Color; }
end
