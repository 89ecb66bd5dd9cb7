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
void main() { LiftGround(); gl_Position = WorldToClip(vWorld); }
end
fragment
out vec4 color;
void main() {
    vec2 size = vec2(max(textureSize(_heightMap, 0) - 1, ivec2(1)));
    HALF vec3 c = texture(_MainTex, vWorld.xz / size).rgb * texture(_Grain, vWorld.xz / _GrainSize).rgb * _Color.rgb;
    vec3 normal = normalize(vNormal);
    HALF vec3 lit = Light(Surface(c, normal, 0.0, 0.05, 1.0), AmbientLight(normal), vWorld);
#ifdef LIGHTMAP_ON
    lit += c * texture(eng_Lightmap, vWorld.xz / size).rgb;
#endif
    color = vec4(ApplyFog(lit, vWorld), 1.0);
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
