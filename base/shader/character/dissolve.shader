// The material that takes a figure's place while it dissolves; cut-off and colour come with each renderer.
shader "SRP/Effect/Dissolve"
queue 2460
tag RenderType BloomDissolve
#include "lights.part"
instancing
#include "surface.part"
own _DissolveCutout _DissolveColor
property _DissolveTexture texture grey
property _DissolveLength range 0 1 0.1
property _DissolveCutout range 0 1 0
property _DissolveColor color 1 0.5 0.1 1

shared
#define FIGURE 1
#include "lit_surface.glsl"
uniform sampler2D _DissolveTexture;
uniform float _DissolveLength;
uniform float _DissolveCutout;
uniform vec4 _DissolveColor;
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void main() {
    // By its place, not by vUv alone: a figure of flat colours has whole stones on one spot of its texture.
    vec2 at = vUv + vec2(vWorld.x + 0.6 * vWorld.y, vWorld.z - 0.8 * vWorld.y) * 0.7;
    float grain = texture(_DissolveTexture, at).r, cut = _DissolveCutout * (1.0 + _DissolveLength) - _DissolveLength;
    if (grain < cut) discard;
    color = LitSurface();
    float edge = 1.0 - smoothstep(cut, cut + max(_DissolveLength, 0.001), grain);
    color.rgb = ApplyFog(mix(color.rgb, _DissolveColor.rgb * 2.0, _DissolveCutout > 0.0 ? edge : 0.0), vWorld);
}
end
