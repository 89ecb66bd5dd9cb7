// The surface shared by scene objects and figures: picture, tint, normal map, and metal / smoothness / occlusion.
// Vertex colours tint it; they are sRGB, as people pick them.
#include "lighting.glsl"
#include "toon.glsl"
#include "color.glsl"

// Far away, and on small things, the points work out the light and the fog, unless the normal counts at each pixel.
#if defined(COARSE_LIGHT) && !defined(_NormalTex_SET) && !defined(_PBRTex_SET) && !defined(_OcclusionTex_SET) && \
    !defined(REFLECTION_ON) && !defined(HIGH_LIGHT_ON) && !defined(LIGHT_VIEW) && !defined(TOON_LIGHT) && \
    !defined(BAKED_SUN) && !defined(SHADOWS_SHADOWMASK)
#define LIT_AT_POINTS
VARYING HALF vec3 vSun;
VARYING HALF vec3 vShine;
VARYING HALF vec4 vFog;
#ifndef FIGURE                          // a figure's triangles are so small that the points tell its shadows, too
VARYING vec4 vShadow;
#endif
uniform float _Cull;
#endif

VARYING vec2 vUv;
VARYING vec2 vLightmapUv;
VARYING vec3 vWorld;
VARYING vec3 vNormal;
VARYING vec4 vTangent;
VARYING HALF vec3 vAround;              // ambient light: what each side gets, and what the front gets more
VARYING HALF vec3 vFront;
VARYING HALF vec3 vVertexLight;
VARYING HALF vec4 vColor;

uniform HALF sampler2D _MainTex;
uniform vec4 _MainTex_ST;
uniform vec4 _Color;
uniform HALF sampler2D _NormalTex;
uniform HALF sampler2D _PBRTex;
uniform HALF sampler2D _OcclusionTex;
uniform float _Occlusion;
uniform HALF sampler2D _EmissionTex;
uniform vec4 _EmissionColor;
uniform float eng_Emission;
uniform vec4 _FlowSpeed;
uniform HALF sampler2D _BroadTex;
uniform vec4 _BroadParams;
uniform float _Roughness;
uniform float _Metal;
uniform float _Cutoff;
uniform vec4 _HighLightColor;
uniform float _LightIntensity;
uniform HALF sampler2D eng_Lightmap;
uniform HALF sampler2D eng_ShadowMask;
uniform vec4 _SubtractiveShadowColor;

#ifdef ENG_VERTEX
#ifdef STRANDS
vec3 StrandShine(vec3 normal, vec3 tangent, vec3 world);
#endif
void SurfaceVertex() {
    vWorld = ToWorld(aPosition);
    vNormal = NormalToWorld(aNormal);
    vTangent = vec4(DirectionToWorld(aTangent.xyz + vec3(1e-6, 0.0, 0.0)), aTangent.w);
    vUv = aUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw + fract(_FlowSpeed.xy * _Time.y);
    vColor = vec4(SrgbToLinear(aColor.rgb), aColor.a);
    vLightmapUv = aUv1.xy * obj_LightmapST.xy + obj_LightmapST.zw;
    gl_Position = WorldToClip(vWorld);
#ifdef LIT_AT_POINTS
    vec3 normal = _Cull < 0.5 && dot(vNormal, _WorldSpaceCameraPos - vWorld) < 0.0 ? -vNormal : vNormal, sun, around;
    MattLight(normal, vWorld, sun, around);
    vSun = sun, vAround = around;
    Surface gloss = Surface(vec3(0.0), normal, 0.0, 1.0 - _Roughness, 1.0);
    vShine = Reflect(gloss, OpenMainLamp(vWorld), normalize(_WorldSpaceCameraPos - vWorld));
#ifdef STRANDS
    vShine += StrandShine(normal, vTangent.xyz, vWorld);
#endif
    vFog = FogAt(vWorld);
    vFog.rgb += 0.04 * _GlossyEnvironmentColor.rgb * gloss.smoothness * vFog.a;
#ifdef FIGURE
    float lit = MainShadow(vWorld);
    vAround += vSun * lit, vShine *= lit;
#else
    vShadow = ShadowStart(vWorld);
#endif
#else
    vAround = AmbientEven(vNormal);
    vFront = AmbientOdd(vNormal);
    vVertexLight = VertexLight(vNormal, vWorld);
#endif
}
#else
/// Of the side that is seen.
vec3 FlatNormal() { return normalize(gl_FrontFacing ? vNormal : -vNormal); }

vec3 PixelNormal() {
#ifdef _NormalTex_SET
    vec3 flat_ = FlatNormal(), bump = texture(_NormalTex, vUv).xyz * 2.0 - 1.0;
    if (dot(vTangent.xyz, vTangent.xyz) < 0.25) return flat_;
    vec3 tangent = normalize(vTangent.xyz), across = cross(flat_, tangent) * (vTangent.w < 0.0 ? -1.0 : 1.0);
    return normalize(tangent * bump.x + across * bump.y + flat_ * max(bump.z, 0.01));
#else
    return FlatNormal();
#endif
}

/// 0 where the surface faces the camera, 1 at its outline.
float Rim() { return 1.0 - max(dot(normalize(_WorldSpaceCameraPos - vWorld), FlatNormal()), 0.0); }

#ifdef NEAR_FADE_ON
#include "near_fade.glsl"
uniform float _ZWrite;
#endif

HALF vec4 Albedo() {
#if defined(NEAR_FADE_ON) && !defined(COARSE_LIGHT)
    // As far as its colour is see-through, too, unless it's drawn over what lies behind it, as water is.
    if (Dissolved(vWorld, Rim(), max(_Color.a, 1.0 - _ZWrite))) discard;
#endif
    HALF vec4 color = texture(_MainTex, vUv) * _Color * vColor;
#ifdef ALPHA_TEST_ON
    if (color.a < _Cutoff) discard;
#endif
#ifdef _BroadTex_SET
    color.rgb *= 1.0 + (texture(_BroadTex, vWorld.xz * _BroadParams.x).rgb * 2.0 - 1.0) * _BroadParams.y;
#endif
    return color;
}

Surface SurfaceOf(vec4 albedo) {
#ifdef _PBRTex_SET
    HALF vec4 pbr = texture(_PBRTex, vUv);
#else
    const HALF vec4 pbr = vec4(1.0);
#endif
#ifdef _OcclusionTex_SET
    HALF float open = texture(_OcclusionTex, vUv).r;
#else
    HALF float open = pbr.r;
#endif
    return Surface(albedo.rgb, PixelNormal(), pbr.b * _Metal, 1.0 - pbr.g * _Roughness, 1.0 + (open - 1.0) * _Occlusion);
}

HALF vec4 LitSurface() {
    HALF vec4 albedo = Albedo();
#if defined(LIT_AT_POINTS) && defined(FIGURE)
    HALF vec3 color = albedo.rgb * vAround + vShine;
#elif defined(LIT_AT_POINTS)
    HALF float lit = MainShadow(vWorld, vShadow);
    HALF vec3 color = albedo.rgb * (vAround + vSun * lit) + vShine * lit;
#else
    Surface surface = SurfaceOf(albedo);
#ifdef _NormalTex_SET
    HALF vec3 around = AmbientLight(surface.normal);
#else
    HALF vec3 around = max(vAround + (gl_FrontFacing ? vFront : -vFront), vec3(0.0));
#endif
#if defined(LIGHTMAP_ON) && defined(SHADOWS_SHADOWMASK)
    bakedShadow = texture(eng_ShadowMask, vLightmapUv);
#endif
    around = ScenesAmbient(around, surface.normal);
    HALF vec3 color = Light(surface, around, vWorld) + surface.albedo * vVertexLight;
#endif
#ifdef LIGHTMAP_ON
    HALF vec3 baked = texture(eng_Lightmap, vLightmapUv).rgb;
#ifdef BAKED_SUN
    // The sun's light is in the lightmap: shadows of what moves take it out again, down to a colour.
    float facing = max(dot(surface.normal, _MainLightPosition.xyz), 0.0);
    baked = min(baked, max(baked - _MainLightColor.rgb * facing * (1.0 - MainShadow(vWorld)), _SubtractiveShadowColor.rgb));
#endif
    color += albedo.rgb * baked;
#endif
#ifdef TOON_LIGHT
    color = ToonLight(color, surface, vWorld);
#endif
#ifdef EMISSION_ON
    HALF vec3 glow = _EmissionColor.rgb * eng_Emission;
#ifdef _EmissionTex_SET
    glow *= texture(_EmissionTex, vUv).rgb;
#endif
    color += glow;
#endif
#ifdef HIGH_LIGHT_ON
    color += _HighLightColor.rgb * (0.3 + Rim());
#endif
    return vec4(color * _LightIntensity, albedo.a);
}

HALF vec3 FoggedSurface(HALF vec3 color) {
#ifdef LIT_AT_POINTS
    return color * vFog.a + vFog.rgb;
#else
    return ApplyFog(color, vWorld);
#endif
}
#endif
