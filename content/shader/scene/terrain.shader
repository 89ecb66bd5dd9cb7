// The ground of a map: a flat mesh that is lifted to the map's heights, wherever it lies.
shader "KTVM/Scene/Terrain"
tag RenderType Opaque
queue 2000
#include "lights.part"
property _MainTex texture white         // the whole map from above
property _Color color 1 1 1 1
property _Grain texture white           // over it, every few metres
property _GrainSize float 4
property _HEIGHT_MAP_ON float 0

shared
#include "lighting.glsl"
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform sampler2D _MainTex;
uniform vec4 _Color;
uniform sampler2D _Grain;
uniform float _GrainSize;
uniform float _HEIGHT_MAP_ON;
uniform sampler2D _heightMap;          // a point a metre: 16 bits of height in red and green, the normal's x and z in the rest
uniform vec4 _heightMinMax;            // lowest, highest
uniform float _useHeightMap;
#ifdef ENG_VERTEX
/// The first texture coordinate is the width of the cells around a point: it is held to the world's grid, so that the
/// ground stands still while the mesh follows the camera.
void LiftGround() {
    vWorld = ToWorld(aPosition);
    vNormal = NormalToWorld(aNormal);
    if (_HEIGHT_MAP_ON < 0.5 || _useHeightMap < 0.5) return;
    float cell = max(aUv0.x, 1.0);
    vWorld.xz = floor(vWorld.xz / cell + 0.5) * cell;
    vec4 point = texelFetch(_heightMap, clamp(ivec2(vWorld.xz), ivec2(0), textureSize(_heightMap, 0) - 1), 0);
    vWorld.y += mix(_heightMinMax.x, _heightMinMax.y, dot(point.rg, vec2(65280.0, 255.0)) / 65535.0);
    vec2 side = point.ba * 2.0 - 1.0;
    vNormal = vec3(side.x, sqrt(max(0.01, 1.0 - dot(side, side))), side.y);
}
#endif
end

pass UniversalForward
vertex
void main() { LiftGround(); gl_Position = WorldToClip(vWorld); }
end
fragment
out vec4 color;
void main() {
    vec2 size = vec2(max(textureSize(_heightMap, 0) - 1, ivec2(1)));
    vec3 c = texture(_MainTex, vWorld.xz / size).rgb * texture(_Grain, vWorld.xz / _GrainSize).rgb * _Color.rgb;
    vec3 normal = normalize(vNormal);
    color = vec4(ApplyFog(Light(Surface(c, normal, 0.0, 0.05, 1.0), AmbientLight(normal), vWorld), vWorld), 1.0);
}
end

pass ZPrepass
mask off
keywords none
vertex
void main() { LiftGround(); gl_Position = WorldToClip(vWorld); }
end
fragment
void main() {}
end
