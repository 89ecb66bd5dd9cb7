// Particles on a panel that are cut off at a rectangle of the world.
shader "SRP/Effect/MaskedParticle"
tag RenderType Transparent
queue 3000
property _MainTex texture white
#include "stencil.part"
property _Color color 1 1 1 1
property _BlendDst float 1
property _MinX float -100000
property _MinY float -100000
property _MaxX float 100000
property _MaxY float 100000

shared
#include "effect.glsl"
uniform vec4 _Color;
uniform float _MinX;
uniform float _MinY;
uniform float _MaxX;
uniform float _MaxY;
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
void main() {
    if (vWorld.x < _MinX || vWorld.x > _MaxX || vWorld.y < _MinY || vWorld.y > _MaxY) discard;
    color = texture(_MainTex, vUv) * vColor * _Color;
}
end
