// The last full-screen pass: edges, distortion, bloom, exposure, grading, grey.
shader "Kalvo/Standard/Uber"
keywords FXAA SMAA BLOOM_ENABLE DISTORTION_ENABLE COLOR_GRAY COLOR_NEUTRAL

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

#ifdef SMAA
#include "smaa_blend.glsl"
#endif

vec3 Edges(vec2 uv) {
#if defined(SMAA)
    return Smoothed(clamp(ivec2(uv * vec2(textureSize(_BlitTex, 0))), ivec2(0), textureSize(_BlitTex, 0) - 1));
#elif defined(FXAA)
    vec2 t = _BlitTex_TexelSize.xy;
    vec3 middle = texture(_BlitTex, uv).rgb;
    float m = Luminance(middle);
    float a = Luminance(texture(_BlitTex, uv + t * vec2(-0.5, 0.5)).rgb), b = Luminance(texture(_BlitTex, uv + t * 0.5).rgb);
    float c = Luminance(texture(_BlitTex, uv - t * 0.5).rgb), d = Luminance(texture(_BlitTex, uv + t * vec2(0.5, -0.5)).rgb);
    float low = min(m, min(min(a, b), min(c, d))), high = max(m, max(max(a, b), max(c, d)));
    if (high - low < max(0.03, high * 0.125)) return middle;
    // Along the edge: across the steepest change.
    vec2 way = vec2(c + d - a - b, b + d - a - c);
    way = clamp(way / (min(abs(way.x), abs(way.y)) + max((a + b + c + d) * 0.03, 0.008)), -8.0, 8.0) * t;
    vec3 near = 0.5 * (texture(_BlitTex, uv - way / 6.0).rgb + texture(_BlitTex, uv + way / 6.0).rgb);
    vec3 far = near * 0.5 + 0.25 * (texture(_BlitTex, uv - way * 0.5).rgb + texture(_BlitTex, uv + way * 0.5).rgb);
    float l = Luminance(far);
    return l < low || l > high ? near : far;
#elif defined(DISTORTION_ENABLE)
    return texture(_BlitTex, uv).rgb;
#else
    return texelFetch(_BlitTex, ivec2(gl_FragCoord.xy), 0).rgb;   // both pictures have the same size
#endif
}

vec3 Grade(vec3 c) {
#ifdef COLOR_NEUTRAL
    return clamp(c, 0.0, 1.0);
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
    c += texture(_BloomTex, uv).rgb * _Tint.rgb * _Tint.w;
#endif
    c = Grade(c * _LutScaleOffset.w);
#ifdef COLOR_GRAY
    c = vec3(Luminance(c));
#endif
    color = vec4(c, 1.0);
}
end
