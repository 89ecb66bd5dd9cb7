shader "UI/Default"
#include "ui.part"

shared
#include "effect.glsl"
uniform vec4 _Color;
end

pass
#include "ui_state.part"
vertex
void main() { EffectVertex(aPosition); }
end
fragment
out vec4 color;
void main() {
    color = texture(_MainTex, vUv) * vColor * _Color;
    if (color.a < 0.001) discard;      // so that a mask marks its picture, not its rectangle
}
end
