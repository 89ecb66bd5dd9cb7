// Three colours from the ground to the top, and the sun.
shader "Sky/Gradient"
queue 1000
property _SkyColor color 0.25 0.5 0.85 1
property _HorizonColor color 0.75 0.85 0.95 1
property _GroundColor color 0.35 0.33 0.3 1
property _SunSize range 0 0.2 0.04
property _Exposure float 1

pass
#include "sky.part"
fragment
#include "sky.glsl"
uniform vec4 _SkyColor;
uniform vec4 _HorizonColor;
uniform vec4 _GroundColor;
uniform float _SunSize;
uniform float _Exposure;
uniform vec4 _MainLightPosition;
uniform vec4 _MainLightColor;
out vec4 color;
void main() {
    vec3 ray = normalize(vRay);
    vec3 c = mix(_HorizonColor.rgb, ray.y > 0.0 ? _SkyColor.rgb : _GroundColor.rgb, ray.y > 0.0 ? pow(ray.y, 0.6) : min(-ray.y * 12.0, 1.0));
    if (_MainLightPosition.w == 0.0 && ray.y > 0.0) {
        float apart = length(ray - _MainLightPosition.xyz);
        c += _MainLightColor.rgb * (1.0 - smoothstep(_SunSize * 0.7, _SunSize, apart) + 0.15 * exp(-apart * 8.0));
    }
    color = vec4(c * _Exposure, 1.0);
}
end
