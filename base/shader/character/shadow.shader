// Nothing to see: it throws the shadow of a figure whose pieces throw none themselves.
shader "SRP/Charactor/Shadow"
queue 2460
instancing
own _DissolveCutout
property _DissolveCutout range 0 1 0     // how much of the figure is gone; its shadow pales with it

shared
#include "shadow_caster.glsl"
uniform float _DissolveCutout;
end

pass ShadowCaster
cull off
mask off
vertex
void main() { gl_Position = ShadowClip(); }
end
fragment
void main() {
    if (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) < _DissolveCutout) discard;
}
end
