shader "SRP/Effect/SimpleParticle"
tag RenderType Transparent
queue 3000
instancing
own _Color
property _MainTex texture white
#include "stencil.part"
property _Color color 1 1 1 1
property _BlendDst float 1              // 1 adds, 10 covers

shared
#include "effect.glsl"
uniform vec4 _Color;
end

pass UniversalForward
#include "stencil_state.part"
blend sourcealpha [_BlendDst]
write off
cull off
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() { color = texture(_MainTex, vUv) * vColor * _Color; }
end
