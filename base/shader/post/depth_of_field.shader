// Blurs what is out of focus: passes 0 and 1 blur across and up, pass 2 mixes.
shader "Hidden/DepthOfField"
keywords INVERSE_DEPTH
property _BlurSize float 10
property _FocusDistance range 0 1 0.5

shared
#include "full_screen.glsl"
#include "depth.glsl"
uniform float _BlurSize;
uniform float _FocusDistance;
uniform sampler2D _BlurTex;
#ifdef ENG_FRAGMENT
out vec4 color;
/// 0 where it is sharp, 1 where it is blurred most; as a lens does it, by the ratio of the distances.
float Unsharp(vec2 uv) {
    float far = CopiedDistance(uv) * _ProjectionParams.w;
    return smoothstep(0.15, 0.75, abs(far - _FocusDistance) / max(max(far, _FocusDistance), 1e-5));
}
/// What is sharp gives nothing to its surroundings, else it has a halo.
vec4 Blur(vec2 way) {
    vec4 sum = vec4(0.0);
    float all = 0.0;
    for (int i = -3; i <= 3; i++) {
        vec2 uv = vUv + way * _BlitTex_TexelSize.xy * float(i) * _BlurSize / 10.0;
        // The picture is coarser than the depths: a pixel at an edge has some of both sides.
        float sharp = min(Unsharp(uv + _BlitTex_TexelSize.xy), Unsharp(uv - _BlitTex_TexelSize.xy));
        float weight = (4.0 - abs(float(i))) * (min(sharp, Unsharp(uv)) + 0.001);
        sum += texture(_BlitTex, uv) * weight;
        all += weight;
    }
    return sum / all;
}
#endif
end

pass Across
#include "full_screen.part"
fragment
void main() { color = Blur(vec2(1.0, 0.0)); }
end

pass Upwards
#include "full_screen.part"
fragment
void main() { color = Blur(vec2(0.0, 1.0)); }
end

pass Mix
#include "full_screen.part"
fragment
void main() {
    color = mix(texture(_BlitTex, vUv), texture(_BlurTex, vUv), Unsharp(vUv));
}
end
