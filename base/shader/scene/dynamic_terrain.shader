// The ground that follows the player (src/scene/dynamic_terrain.h): its mesh is lifted by the map's heights, the red of a
// linear picture with a point a metre.
shader "KTVM/Scene/DynamicTerrain"
tag RenderType Opaque
queue 2000
#include "lights.part"
property _MainTex texture white         // the whole map from above
property _Grain texture white           // over it, every few metres
property _Color color 1 1 1 1

shared
#include "lighting.glsl"
uniform HALF sampler2D _MainTex;
uniform HALF sampler2D _Grain;
uniform vec4 _MainTex_STs[2];          // how often the two lie in a metre, and where they begin
uniform vec4 _Color;
uniform sampler2D Terrain_HeightMap;
uniform sampler2D _Terrain_AmbientTex; // baked light, the whole map from above
uniform float _GlobalAmbientIntensity;
#ifdef ENG_VERTEX
/// Two columns further right, as HeightMapData::GetHeight reads it.
float HeightOf(ivec2 point) { return texelFetch(Terrain_HeightMap, clamp(point + ivec2(2, 0), ivec2(0), textureSize(Terrain_HeightMap, 0) - 1), 0).r; }
vec3 Lifted() {
    ivec2 point = ivec2(floor(ToWorld(aPosition).xz + 0.5));
    return ToWorld(vec3(aPosition.x, HeightOf(point), aPosition.z));
}
#endif
end

pass UniversalForward
vertex
out vec3 vWorld;
out vec4 vUv;                          // in the two pictures
out vec3 vSun;                         // what shadows take away
out vec3 vAround;
out vec4 vFog;
out vec4 vShadow;
void main() {
    vWorld = Lifted();
    gl_Position = WorldToClip(vWorld);
    vUv = vWorld.xzxz * vec4(_MainTex_STs[0].xy, _MainTex_STs[1].xy) + vec4(_MainTex_STs[0].zw, _MainTex_STs[1].zw);
    ivec2 point = ivec2(floor(vWorld.xz + 0.5)), x = ivec2(1, 0), z = ivec2(0, 1);
    float high = ToWorld(vec3(0.0, 1.0, 0.0)).y - ToWorld(vec3(0.0)).y;
    vec3 normal = normalize(vec3((HeightOf(point - x) - HeightOf(point + x)) * high, 2.0, (HeightOf(point - z) - HeightOf(point + z)) * high));
    MattLight(normal, vWorld, vSun, vAround);
    vAround += textureLod(_Terrain_AmbientTex, vUv.xy, 0.0).rgb * _GlobalAmbientIntensity;
    vFog = FogAt(vWorld);
    vShadow = ShadowStart(vWorld);
    vSun *= _Color.rgb * vFog.a;
    vAround *= _Color.rgb * vFog.a;
}
end
fragment
in vec3 vWorld;
in vec4 vUv;
in vec3 vSun;
in vec3 vAround;
in vec4 vFog;
in vec4 vShadow;
out vec4 color;
void main() {
    HALF vec3 c = texture(_MainTex, vUv.xy).rgb * texture(_Grain, vUv.zw).rgb;
    color = vec4(c * (vAround + vSun * MainShadow(vWorld, vShadow)) + vFog.rgb, 1.0);
}
end

pass ZPrepass
mask off
keywords none
vertex
void main() { gl_Position = WorldToClip(Lifted()); }
end
fragment
void main() {}
end
