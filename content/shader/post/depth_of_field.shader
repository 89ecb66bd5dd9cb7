// Blurs what is out of focus: passes 0 and 1 blur across and up, pass 2 mixes.
shader "Hidden/DepthOfField"
keywords INVERSE_DEPTH
property _BlurSize float 10
property _FocusDistance range 0 1 0.5
property _BlurTex texture white

shared
#include "full_screen.glsl"
#include "depth.glsl"
uniform float _BlurSize;
uniform float _FocusDistance;
uniform sampler2D _BlurTex;
#ifdef ENG_FRAGMENT
out vec4 color;
vec4 Blur(vec2 way) {
    vec4 sum = vec4(0.0);
    for (int i = -3; i <= 3; i++) sum += texture(_BlitTex, vUv + way * _BlitTex_TexelSize.xy * float(i) * _BlurSize / 10.0) * (4.0 - abs(float(i)));
    return sum / 16.0;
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
    float far = CopiedDistance(vUv) * _ProjectionParams.w;
    color = mix(texture(_BlitTex, vUv), texture(_BlurTex, vUv), clamp(abs(far - _FocusDistance) * 4.0, 0.0, 1.0));
}
end
