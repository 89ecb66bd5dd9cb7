// A face: make-up painted through two masks of three colours each, and the band that lights up under a finger.
shader "SRP/Charactor/Face"
queue 2460
#include "figure.part"
property _FacialMask0 texture black
property _FacialMask1 texture black
property _FacialMask0RColor color 1 1 1 0
property _FacialMask0GColor color 1 1 1 0
property _FacialMask0BColor color 1 1 1 0
property _FacialMask1RColor color 1 1 1 0
property _FacialMask1GColor color 1 1 1 0
property _FacialMask1BColor color 1 1 1 0
property _FacialTouchMask texture black
property _FacialTouchParams vector 0 0 0 0          // start and end of the band, strength
property _FacialTouchFlowParams vector 0 0 0 0
property _FacialTouchPos vector 0 0 0 0

shared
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
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void Paint(inout vec3 c, vec4 paint, float mask) { c *= mix(vec3(1.0), paint.rgb, mask * paint.a); }
void main() {
    color = FigureSurface();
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
    float band = texture(_FacialTouchMask, vUv).r;
    float in_ = step(_FacialTouchParams.x, band) * step(band, _FacialTouchParams.y);
    float ring = 0.6 + 0.4 * sin(length(vWorld - _FacialTouchPos.xyz) * 120.0 - _FacialTouchFlowParams.x * 6.2832);
    color.rgb += vec3(0.3, 0.7, 1.0) * in_ * _FacialTouchParams.z * ring;
#endif
}
end

#include "outline_pass.part"
#include "caster_passes.part"
