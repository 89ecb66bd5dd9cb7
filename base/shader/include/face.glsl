// A face: make-up painted through two masks of three colours each, and the band that lights up under a finger.
#include "figure.glsl"
uniform sampler2D _FacialMask0;
uniform sampler2D _FacialMask1;
uniform vec4 _FacialMask0RColor;
uniform vec4 _FacialMask0GColor;
uniform vec4 _FacialMask0BColor;
uniform vec4 _FacialMask1RColor;
uniform vec4 _FacialMask1GColor;
uniform vec4 _FacialMask1BColor;
uniform sampler2D _FacialTouchMask;
uniform vec4 _FacialTouchParams;
uniform vec4 _FacialTouchFlowParams;
uniform vec4 _FacialTouchPos;

#ifdef ENG_FRAGMENT
void Paint(inout vec3 c, vec4 paint, float mask) { c *= mix(vec3(1.0), paint.rgb, mask * paint.a); }
vec4 Look() {
    vec4 color = FigureSurface();
#ifdef _FACIAL_ON
    vec3 a = texture(_FacialMask0, vUv).rgb, b = texture(_FacialMask1, vUv).rgb;
    Paint(color.rgb, _FacialMask0RColor, a.r);
    Paint(color.rgb, _FacialMask0GColor, a.g);
    Paint(color.rgb, _FacialMask0BColor, a.b);
    Paint(color.rgb, _FacialMask1RColor, b.r);
    Paint(color.rgb, _FacialMask1GColor, b.g);
    Paint(color.rgb, _FacialMask1BColor, b.b);
#endif
#ifdef _FACIALTOUCHMASK_ON
    vec2 size = vec2(textureSize(_FacialTouchMask, 0));  // unfiltered: between two regions lie others' bands
    float band = texelFetch(_FacialTouchMask, ivec2(fract(vUv) * size), 0).r;
    float in_ = step(_FacialTouchParams.x, band) * step(band, _FacialTouchParams.y);
    float ring = 0.6 + 0.4 * sin(length(vWorld - _FacialTouchPos.xyz) * 120.0 - _FacialTouchFlowParams.x * 6.2832);
    color.rgb += vec3(0.3, 0.7, 1.0) * in_ * _FacialTouchParams.z * ring;
#endif
    return color;
}
#endif
