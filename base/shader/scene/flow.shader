// A picture that flows over a surface, with rests in between.
shader "KTVM/Scene/Flow"
tag RenderType Transparent
queue 3000
property _MainTex texture white
property _Color color 1 1 1 1
property _FlowParams vector 0 0 1 1     // offset, scale; a scale of 0 rests

shared
#include "effect.glsl"
uniform vec4 _Color;
uniform vec4 _FlowParams;
end

pass UniversalForward
blend sourcealpha one
write off
cull off
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() {
    float on = step(1e-4, abs(_FlowParams.z) + abs(_FlowParams.w));
    color = texture(_MainTex, vUv * _FlowParams.zw + _FlowParams.xy) * vColor * _Color * on;
}
end
