// The last full-screen pass: edges, distortion, bloom, exposure, grading, grey.
shader "Kalvo/Standard/Uber"
keywords FXAA SMAA SMAA_QUICK BLOOM_ENABLE DISTORTION_ENABLE COLOR_GRAY COLOR_NEUTRAL _TONEMAP_ACES _TONEMAP_NEUTRAL
property _Params1 vector 0.15 0.01 4 8     // of edges.glsl

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
uniform HALF sampler2D _BloomTex;
uniform vec4 _Tint;                // colour, intensity
uniform sampler2D _DistortionMaskTex;
uniform float _DistortStrength;
uniform HALF sampler2D _InternalLut;
uniform vec4 _LutScaleOffset;      // 1 / width, 1 / height, slices - 1, exposure
out vec4 color;

#if defined(SMAA)
#include "smaa_blend.glsl"
#elif defined(FXAA) || defined(SMAA_QUICK)
#include "edges.glsl"
#endif
#ifdef BLOOM_ENABLE
#include "bloom.glsl"
#endif
#include "color.glsl"

vec3 Edges(vec2 uv) {
#if defined(SMAA)
    return Smoothed(clamp(ivec2(uv * vec2(textureSize(_BlitTex, 0))), ivec2(0), textureSize(_BlitTex, 0) - 1));
#elif defined(FXAA) || defined(SMAA_QUICK)
#ifdef DISTORTION_ENABLE
    uv = (floor(uv * _BlitTex_TexelSize.zw) + 0.5) * _BlitTex_TexelSize.xy;
#endif
    return WithoutSteps(uv);
#elif defined(DISTORTION_ENABLE)
    return texture(_BlitTex, uv).rgb;
#else
    return texelFetch(_BlitTex, ivec2(gl_FragCoord.xy), 0).rgb;   // both pictures have the same size
#endif
}

vec3 Grade(vec3 c) {
#ifdef COLOR_NEUTRAL
    return clamp(Tonemap(c), 0.0, 1.0);
#else
    float slices = _LutScaleOffset.z;
    if (slices < 1.0) return c;        // no strip was made
    c = log2(1.0 + 16.0 * clamp(c, 0.0, 8.0)) / log2(129.0) * slices;   // as lut_builder.shader takes it back
    float slice = min(floor(c.b), slices - 1.0);
    vec2 uv = (c.rg + 0.5) * _LutScaleOffset.xy;
    float step_ = _LutScaleOffset.y;   // a slice is as wide as it is high
    vec3 low = texture(_InternalLut, uv + vec2(slice * step_, 0.0)).rgb, high = texture(_InternalLut, uv + vec2((slice + 1.0) * step_, 0.0)).rgb;
    return mix(low, high, c.b - slice);
#endif
}

void main() {
    vec2 uv = vUv;
#ifdef DISTORTION_ENABLE
    vec4 mask = texture(_DistortionMaskTex, vUv);
    uv += (mask.rg - 0.5) * mask.a * _DistortStrength;
#endif
    HALF vec3 c = Edges(uv);
#ifdef BLOOM_ENABLE
    // What is finer than its finest level is the pixel itself.
    c += mix(Shining(c), texture(_BloomTex, uv).rgb, 0.5 * clamp(_Params.x, 0.0, 1.0)) * (_Tint.rgb * _Tint.w);
#endif
    c = Grade(c * _LutScaleOffset.w);
#ifdef COLOR_GRAY
    c = vec3(Luminance(c));
#endif
    color = vec4(c, 1.0);
}
end
