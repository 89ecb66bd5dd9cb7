// Waves, the mirrored scene, and what lies below, deeper where it is deeper.
shader "KTVM/Scene/Water"
tag RenderType Transparent
queue 2900
keywords INVERSE_DEPTH FOG_POWER
property _Color color 0.1 0.35 0.4 0.8
property _NormalTex texture normal
property _WaveScale float 0.15
property _WaveStrength range 0 1 0.3
property _Reflection range 0 1 0.6
property _Depth float 3
property _WaterLightDir vector 0 -1 0 0  // the way its light shines

shared
#include "lighting.glsl"
#include "behind.glsl"
VARYING vec3 vWorld;
uniform vec4 _Color;
uniform sampler2D _NormalTex;
uniform float _WaveScale;
uniform float _WaveStrength;
uniform float _Reflection;
uniform float _Depth;
uniform vec4 _WaterLightDir;
uniform sampler2D _ReflectTexture;
uniform vec4 _ReflectTexture_TexelSize;
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
vertex
void main() { vWorld = ToWorld(aPosition); gl_Position = WorldToClip(vWorld); }
end
fragment
out vec4 color;
void main() {
    EndIfHidden();
    vec2 uv = vWorld.xz * _WaveScale;
    vec3 wave = texture(_NormalTex, uv + _Time.x * 0.6).xyz + texture(_NormalTex, uv * 1.7 - _Time.x * 0.5).xyz - 1.0;
    vec3 normal = normalize(vec3(wave.x * _WaveStrength, 1.0, wave.y * _WaveStrength));
    vec3 view = normalize(_WorldSpaceCameraPos - vWorld);
    vec2 screen = ScreenUv();
    float rim = 0.05 + 0.95 * pow(1.0 - max(dot(view, normal), 0.0), 4.0);
    vec3 c = _Color.rgb * (AmbientLight(normal) + _MainLightColor.rgb * 0.4);
    // What a mirroring camera sees lies where the main camera sees its reflection.
    vec3 mirrored = _ReflectTexture_TexelSize.z > 1.0 ? texture(_ReflectTexture, screen + normal.xz * 0.05).rgb : textureLod(eng_Reflection, reflect(-view, normal), 0.0).rgb * eng_ReflectionParams.x;
    c = mix(c, mirrored, clamp(rim * _Reflection * 2.0, 0.0, 1.0));
    c += _MainLightColor.rgb * pow(max(dot(normal, normalize(view - normalize(_WaterLightDir.xyz + vec3(0.0, -1e-4, 0.0)))), 0.0), 200.0);
    float alpha = _Color.a * clamp(RoomBehind() / max(_Depth, 0.01), 0.15, 1.0);
    color = vec4(ApplyFog(c, vWorld), mix(alpha, 1.0, rim));
}
end
