// Ground from a flat grid that a height map lifts; four pictures mixed by a splat map.
shader "KTVM/Scene/Terrain"
tag RenderType Opaque
queue 2000
#include "lights.part"
property _MainTex texture white
property _Color color 1 1 1 1
property _SplatTex texture black
property _Layer1 texture white
property _Layer2 texture white
property _Layer3 texture white
property _Tiling vector 8 8 8 8
property _HEIGHT_MAP_ON float 0

shared
#include "lighting.glsl"
VARYING vec2 vUv;
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform sampler2D _MainTex;
uniform vec4 _Color;
uniform sampler2D _SplatTex;
uniform sampler2D _Layer1;
uniform sampler2D _Layer2;
uniform sampler2D _Layer3;
uniform vec4 _Tiling;
uniform float _HEIGHT_MAP_ON;
uniform sampler2D _heightMap;
uniform vec4 _heightMinMax;            // lowest, highest
uniform float _useHeightMap;
#ifdef ENG_VERTEX
vec3 Lifted() {
    vec3 p = aPosition;
    if (_HEIGHT_MAP_ON > 0.5 && _useHeightMap > 0.5) p.y += mix(_heightMinMax.x, _heightMinMax.y, textureLod(_heightMap, aUv0.xy, 0.0).r);
    return p;
}
#endif
end

pass UniversalForward
vertex
void main() {
    vUv = aUv0.xy;
    vWorld = ToWorld(Lifted());
    vNormal = NormalToWorld(aNormal);
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() {
    vec3 splat = texture(_SplatTex, vUv).rgb;
    vec3 c = texture(_MainTex, vUv * _Tiling.x).rgb;
    c = mix(c, texture(_Layer1, vUv * _Tiling.y).rgb, splat.r);
    c = mix(c, texture(_Layer2, vUv * _Tiling.z).rgb, splat.g);
    c = mix(c, texture(_Layer3, vUv * _Tiling.w).rgb, splat.b);
    vec3 normal = normalize(vNormal);
    if (_HEIGHT_MAP_ON > 0.5 && _useHeightMap > 0.5) {
        vec3 across = cross(dFdx(vWorld), dFdy(vWorld));
        normal = normalize(across.y < 0.0 ? -across : across);
    }
    color = vec4(ApplyFog(Light(Surface(c * _Color.rgb, normal, 0.0, 0.05, 1.0), AmbientLight(normal), vWorld), vWorld), 1.0);
}
end

pass ZPrepass
mask off
keywords none
vertex
void main() { gl_Position = ToClip(Lifted()); }
end
fragment
void main() {}
end
