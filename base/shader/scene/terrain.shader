// The ground of a map: a flat mesh that is lifted to the map's heights, wherever it lies.
shader "KTVM/Scene/Terrain"
tag RenderType Opaque
queue 2000
#include "lights.part"
keywords LIGHTMAP_ON
property _MainTex texture white         // the whole map from above
property eng_Lightmap texture black     // baked light, the whole map from above, too
property _Color color 1 1 1 1
property _Grain texture white           // over it, every few metres
property _GrainSize float 4
property _HEIGHT_MAP_ON float 0
property _Border float 24               // how many of the map's outermost metres go on beyond it

shared
#include "ground.glsl"
uniform HALF sampler2D _MainTex;
uniform vec4 _Color;
uniform HALF sampler2D _Grain;
uniform float _GrainSize;
uniform HALF sampler2D eng_Lightmap;
end

pass UniversalForward
vertex
out vec4 vUv;                          // in the world, in the grain
out vec3 vSun;                         // what shadows take away
out vec3 vAround;
out vec4 vFog;
out vec4 vShadow;
void main() {
    LiftGround();
    gl_Position = WorldToClip(vWorld);
    vec2 size = vec2(max(textureSize(_heightMap, 0) - 1, ivec2(1)));
    vUv = vec4(vWorld.xz, vWorld.xz / _GrainSize);
    MattLight(normalize(vNormal), vWorld, vSun, vAround);
#ifdef LIGHTMAP_ON
    vAround += textureLod(eng_Lightmap, vWorld.xz / size, 0.0).rgb;
#endif
    vFog = FogAt(vWorld);
    vShadow = ShadowStart(vWorld);
    vSun *= _Color.rgb * vFog.a;
    vAround *= _Color.rgb * vFog.a;
}
end
fragment
in vec4 vUv;
in vec3 vSun;
in vec3 vAround;
in vec4 vFog;
in vec4 vShadow;
out vec4 color;
void main() {
    vec2 turned, size = vec2(max(textureSize(_heightMap, 0) - 1, ivec2(1)));
    HALF vec3 c = texture(_MainTex, OnMap(vUv.xy, turned) / size).rgb * texture(_Grain, vUv.zw).rgb;
    color = vec4(c * (vAround + vSun * MainShadow(vWorld, vShadow)) + vFog.rgb, 1.0);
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
