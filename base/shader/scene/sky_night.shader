// A clear night: from the horizon's haze to the dark above, stars that twinkle, and the moon where the main light is.
shader "Sky/Night"
queue 1000
property _SkyColor color 0.035 0.06 0.17 1
property _HorizonColor color 0.2 0.25 0.42 1
property _MoonSize range 0 0.2 0.045
property _Stars float 1
property _Exposure float 1
property _HazeTex texture black

pass
#include "sky.part"
fragment
#include "sky.glsl"
uniform vec4 _SkyColor;
uniform vec4 _HorizonColor;
uniform float _MoonSize;
uniform float _Stars;
uniform float _Exposure;
uniform sampler2D _HazeTex;
uniform vec4 _MainLightPosition;
out vec4 color;

vec3 Scatter(vec3 p) { return fract(sin(vec3(dot(p, vec3(127.1, 311.7, 74.7)), dot(p, vec3(269.5, 183.3, 246.1)), dot(p, vec3(113.5, 271.9, 124.6)))) * 43758.5453); }

void main() {
    vec3 ray = normalize(vRay);
    float up = max(ray.y, 0.0);
    vec3 c = mix(_HorizonColor.rgb, _SkyColor.rgb, pow(up, 0.45));
    // One star in some of the cells that the sphere of directions runs through.
    vec3 at = ray * 64.0, cell = floor(at), chance = Scatter(cell);
    float apart = distance(at, cell + 0.25 + 0.5 * chance);
    float star = step(0.86, chance.x) * smoothstep(0.11 + 0.07 * chance.y, 0.0, apart);
    star *= 0.75 + 0.25 * sin(_Time.y * (1.0 + 3.0 * chance.z) + 40.0 * chance.y);
    float clouds = smoothstep(0.45, 0.8, texture(_HazeTex, ray.xz / (up + 0.25) * 0.35 + _Time.x * 0.02).r) * smoothstep(0.0, 0.25, up);
    c += mix(vec3(0.75, 0.85, 1.0), vec3(1.0, 0.9, 0.7), chance.z) * star * _Stars * 1.6 * smoothstep(0.02, 0.3, up) * (1.0 - clouds);
    vec3 moon = _MainLightPosition.xyz;
    if (_MainLightPosition.w == 0.0 && dot(moon, moon) > 0.5) {
        float far = distance(ray, moon);
        float spots = 0.85 + 0.15 * smoothstep(0.3, 0.7, texture(_HazeTex, (ray - moon).xy * 4.0).r);
        c += vec3(1.0, 0.96, 0.86) * (2.2 * spots * (1.0 - smoothstep(_MoonSize * 0.93, _MoonSize, far)) + 0.22 * exp(-far * 7.0));
    }
    c = mix(c, _HorizonColor.rgb * 0.55, clouds * 0.55);
    color = vec4(c * _Exposure, 1.0);
}
end
