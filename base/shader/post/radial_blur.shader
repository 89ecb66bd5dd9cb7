shader "Hidden/RadialBlur"
property _Strength float 2
property _SampleDist float 0.25
property _ColorImpact float 1

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
uniform float _Strength;
uniform float _SampleDist;
uniform float _ColorImpact;
out vec4 color;
void main() {
    vec2 way = 0.5 - vUv;
    float far = length(way);
    vec4 here = texture(_BlitTex, vUv), sum = here;
    for (int i = 1; i <= 4; i++) {
        vec2 step_ = way * _SampleDist * 0.05 * float(i);
        sum += texture(_BlitTex, vUv + step_) + texture(_BlitTex, vUv - step_);
    }
    color = mix(here, sum / 9.0 * _ColorImpact, clamp(far * _Strength, 0.0, 1.0));
}
end
