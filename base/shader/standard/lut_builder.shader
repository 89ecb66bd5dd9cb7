// Bakes all grading into a strip of 32 slices of 32 x 32 colours: red runs along x inside a slice, green along y, blue
// from slice to slice, each by a logarithm that reaches up to 8: what is brighter than white has its place in the tone
// curve. With every setting neutral each colour stays what it is.
shader "Kalvo/Standard/LutBuilder"
keywords _TONEMAP_ACES _TONEMAP_NEUTRAL

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
#include "color.glsl"

uniform vec4 _Lut_Params;          // 32, half a texel of the strip, 32 / 31
uniform vec4 _ColorBalance;
uniform vec4 _ColorFilter;
uniform vec4 _ChannelMixerRed;
uniform vec4 _ChannelMixerGreen;
uniform vec4 _ChannelMixerBlue;
uniform vec4 _HueSatCon;           // shift, saturation, contrast
uniform vec4 _Lift;
uniform vec4 _Gamma;
uniform vec4 _Gain;
uniform vec4 _Shadows;
uniform vec4 _Midtones;
uniform vec4 _Highlights;
uniform vec4 _ShaHiLimits;
uniform vec4 _SplitShadows;        // w: balance
uniform vec4 _SplitHighlights;
uniform sampler2D _CurveMaster;
uniform sampler2D _CurveRed;
uniform sampler2D _CurveGreen;
uniform sampler2D _CurveBlue;
uniform sampler2D _CurveHueVsHue;
uniform sampler2D _CurveHueVsSat;
uniform sampler2D _CurveSatVsSat;
uniform sampler2D _CurveLumVsSat;
out vec4 color;

// Texel i of 128 holds the curve at i / 128.
float Curve(sampler2D curve, float at) { return texture(curve, vec2(clamp(at, 0.0, 1.0) + 0.5 / 128.0, 0.5)).r; }

vec3 SoftLight(vec3 base, vec3 blend) {
    return mix(2.0 * base * blend + base * base * (1.0 - 2.0 * blend), sqrt(base) * (2.0 * blend - 1.0) + 2.0 * base * (1.0 - blend), step(0.5, blend));
}

void main() {
    vec2 uv = vUv - _Lut_Params.yz;
    vec3 c;
    c.r = fract(uv.x * _Lut_Params.x);
    c.b = uv.x - c.r / _Lut_Params.x;
    c.g = uv.y;
    c = (pow(vec3(129.0), clamp(c * _Lut_Params.w, 0.0, 1.0)) - 1.0) / 16.0;

    c = LmsToLinear(LinearToLms(c) * _ColorBalance.rgb);
    c = (c - 0.18) * _HueSatCon.z + 0.18;
    c = max(c * _ColorFilter.rgb, 0.0);

    if (any(notEqual(_SplitShadows.rgb, vec3(0.5))) || any(notEqual(_SplitHighlights.rgb, vec3(0.5)))) {
        vec3 gamma = pow(c, vec3(1.0 / 2.2));
        float side = clamp(Luminance(clamp(gamma, 0.0, 1.0)) + _SplitShadows.w, 0.0, 1.0);
        gamma = SoftLight(gamma, mix(vec3(0.5), _SplitShadows.rgb, 1.0 - side));
        gamma = SoftLight(gamma, mix(vec3(0.5), _SplitHighlights.rgb, side));
        c = pow(max(gamma, 0.0), vec3(2.2));
    }

    c = vec3(dot(c, _ChannelMixerRed.rgb), dot(c, _ChannelMixerGreen.rgb), dot(c, _ChannelMixerBlue.rgb));

    float luma = Luminance(c);
    float dark = 1.0 - smoothstep(_ShaHiLimits.x, _ShaHiLimits.y, luma), bright = smoothstep(_ShaHiLimits.z, _ShaHiLimits.w, luma);
    c *= _Shadows.rgb * dark + _Midtones.rgb * (1.0 - dark - bright) + _Highlights.rgb * bright;

    c = c * _Gain.rgb + _Lift.rgb;
    c = sign(c) * pow(abs(c), _Gamma.rgb);

    vec3 hsv = RgbToHsv(max(c, 0.0));
    float saturation = Curve(_CurveHueVsSat, hsv.x) * Curve(_CurveSatVsSat, hsv.y) * Curve(_CurveLumVsSat, Luminance(c)) * 8.0;
    hsv.x = fract(hsv.x + _HueSatCon.x + Curve(_CurveHueVsHue, hsv.x) - 0.5);
    c = HsvToRgb(hsv);
    luma = Luminance(c);
    c = luma + (c - luma) * saturation * _HueSatCon.y;

    vec3 over = max(c - 1.0, 0.0);      // curves end at white
    c = clamp(c, 0.0, 1.0);
    c = vec3(Curve(_CurveMaster, c.r), Curve(_CurveMaster, c.g), Curve(_CurveMaster, c.b));
    c = vec3(Curve(_CurveRed, c.r), Curve(_CurveGreen, c.g), Curve(_CurveBlue, c.b)) + over;
    color = vec4(clamp(Tonemap(c), 0.0, 1.0), 1.0);
}
end
