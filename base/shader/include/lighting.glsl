// The lights of a camera: the main one with its shadows, up to 32 others, and the ambient light around an object.
#include "engine.glsl"

uniform vec4 _MainLightPosition;   // w 0: the direction towards it
uniform vec4 _MainLightColor;
uniform vec4 eng_MainLightFade;    // of a lamp that stands in for the sun: by distance, by angle
uniform vec4 eng_MainLightSpotDir;
uniform vec4 _AdditionalLightsPosition[32];
uniform vec4 _AdditionalLightsColor[32];
uniform vec4 _AdditionalLightsAttenuation[32];
uniform vec4 _AdditionalLightsSpotDir[32];
uniform vec4 _AdditionalLightsOcclusionProbes[32];   // channel of the shadow mask; 1 for none
uniform vec4 _GlossyEnvironmentColor;
uniform float _GlobalReflectionScale;  // these two with LIGHT_VIEW
uniform float _GlobalSpecularScale;

uniform vec4 obj_Probe[7];         // ambient light around the object, as spherical harmonics
uniform vec4 _CharacterAmbientSky; // around figures in its stead, where the scene says so: alpha 1
uniform vec4 _CharacterAmbientMiddle;
uniform vec4 _CharacterAmbientGround;
uniform vec4 obj_LightIndices;     // the first ENG_LIGHTS of them

uniform vec4 _MainLightShadowParams;   // strength, soft
uniform sampler2DShadow _MainLightShadowmapTexture;
uniform vec4 _MainLightShadowmapTexture_TexelSize;
uniform sampler2DShadow eng_MovingShadowmap;   // the same of what moves
uniform vec4 eng_MovingShadows[4];     // where in it something is, by split: from, and to with a minus
uniform mat4 _MainLightWorldToShadow[5];
uniform vec4 eng_ShadowStep;           // from places in the first split to those in the second: scale, offset; where it begins
uniform vec2 eng_ShadowStepDepth;      // the same of their depths
uniform vec4 eng_ShadowFade;           // a point ahead of the camera, 5 / shadow distance
uniform float eng_ShadowEnd;           // 5 / shadow distance
uniform sampler2DShadow _CharacterShadowMap;
uniform vec4 _CharacterShadowMapSize;
uniform mat4 _WorldToCharacterLight;

uniform vec4 _PointLightPos;           // the light that a scene carries around
uniform vec4 _PointLightColor;
uniform float _PointLightAtten;        // 1 / range

HALF vec4 bakedShadow = vec4(1.0);          // what the shadow mask of a lightmap says, by channel

bool InsideMap(vec3 place) { return all(greaterThan(place, vec3(0.0))) && all(lessThan(place, vec3(1.0))); }

/// What `MainShadow` begins with: the place in the first split, and the distance. On small triangles the vertices can work
/// it out.
vec4 ShadowStart(vec3 world) {
    return vec4((_MainLightWorldToShadow[0] * vec4(world, 1.0)).xyz, distance(world, _WorldSpaceCameraPos));
}

/// In the split that covers the point. Both look along the light, so the second one's places follow from the first one's.
vec3 ShadowPlace(vec3 place) {
#if defined(SHADOW_SPLITS) && defined(_MAIN_LIGHT_SHADOWS_CASCADE)
    vec3 rim = vec3(12.0 * _MainLightShadowmapTexture_TexelSize.xy, 0.0);   // nothing is drawn at its end
    if (any(lessThan(place, rim)) || any(greaterThan(place, vec3(eng_ShadowStep.w, 1.0, 1.0) - rim))) {
        place = vec3(place.xy * eng_ShadowStep.x + eng_ShadowStep.yz, place.z * eng_ShadowStepDepth.x + eng_ShadowStepDepth.y);
        place.x = max(place.x, eng_ShadowStep.w);
    }
#endif
    return place;
}

/// As the mean of four smoothed lookups half a texel around the place, which reach over 3 x 3 texels, but with two gathers:
/// the middle one and the two corners on the diagonal that counts more. The other corners are taken from their neighbours.
float SoftShadow(sampler2DShadow map, vec3 place, vec4 texel) {
    vec2 at = place.xy * texel.zw - 1.0, first = floor(at);
    vec2 last = 0.5 * (at - first), begin = 0.5 - last;   // weights of the outer columns and rows; the middle ones have 0.5
    bool falling = (last.x < 0.25) != (last.y < 0.25);
    vec2 from = (first + 1.0) * texel.xy, to = from + texel.xy;
    vec4 low = textureGather(map, vec2(falling ? to.x : from.x, from.y), place.z);
    vec4 high = textureGather(map, vec2(falling ? from.x : to.x, to.y), place.z);
    if (falling) {   // mirrored, it is the rising one
        low = low.yxwz, high = high.yxwz;
        begin.x = last.x, last.x = 0.5 - last.x;
    }
    float right = 0.5 * last.x * begin.y, left = 0.5 * begin.x * last.y;   // half of a missing corner to each neighbour
    return dot(low, vec4(0.5 * begin.x + left, 0.25, 0.5 * begin.y + right, begin.x * begin.y)) +
           dot(high.xyz, vec3(0.5 * last.y + left, last.x * last.y, 0.5 * last.x + right));
}

/// 1 in the light, down to 1 - strength in the shadow.
HALF float MainShadow(vec3 world, vec4 start) {
    HALF float lit = 1.0;
#ifdef _MAIN_LIGHT_SHADOWS
    vec3 place = ShadowPlace(start.xyz);
    if (InsideMap(place)) {
#if defined(_SHADOWS_SOFT) && defined(ENG_FRAGMENT) && !defined(COARSE_LIGHT)   // far away a texel is a pixel or two
#define SHADOW_IN SoftShadow
#else
#define SHADOW_IN(map, place, texel) texture(map, place)
#endif
        vec4 texel = _MainLightShadowmapTexture_TexelSize;
        lit = SHADOW_IN(_MainLightShadowmapTexture, place, texel);
#ifdef MOVING_SHADOWS
        vec4 at = vec4(place.xy, -place.xy);
        if (all(greaterThan(at, eng_MovingShadows[0])) || all(greaterThan(at, eng_MovingShadows[1])))
            lit = min(lit, SHADOW_IN(eng_MovingShadowmap, place, texel * vec4(2.0, 2.0, 0.5, 0.5)));   // it is half as fine
#endif
        // Over the last fifth they end softly.
        lit = mix(lit, 1.0, clamp(start.w * eng_ShadowEnd - 4.0, 0.0, 1.0));
    }
#endif
#ifdef FIGURE_SHADOWS
    vec3 figure = (_WorldToCharacterLight * vec4(world, 1.0)).xyz - vec3(0.0, 0.0, 0.002);
    if (InsideMap(figure)) {
        vec3 t = vec3(_CharacterShadowMapSize.xy, 0.0) * 0.5;
        lit = min(lit, 0.25 * (texture(_CharacterShadowMap, figure + t) + texture(_CharacterShadowMap, figure - t) +
                               texture(_CharacterShadowMap, figure + t * vec3(1.0, -1.0, 0.0)) + texture(_CharacterShadowMap, figure + t * vec3(-1.0, 1.0, 0.0))));
    }
#endif
#ifdef _MIXED_LIGHTING_SHADOWMASK
    // Beyond the shadow distance only what was baked.
    float far = clamp(distance(world, eng_ShadowFade.xyz) * eng_ShadowFade.w - 4.0, 0.0, 1.0);
    lit = min(mix(lit, 1.0, far), bakedShadow.r);
#endif
    return mix(1.0, lit, _MainLightShadowParams.x);
}
HALF float MainShadow(vec3 world) { return MainShadow(world, ShadowStart(world)); }

/// Ambient light in two parts: what a surface and its back get alike, and what turns its sign between them. Smooth
/// enough to be worked out at the vertices.
vec3 AmbientEven(vec3 n) {
#ifdef FIGURE
    if (_CharacterAmbientSky.a > 0.0) return mix(_CharacterAmbientMiddle.rgb, 0.5 * (_CharacterAmbientSky.rgb + _CharacterAmbientGround.rgb), n.y * n.y);
#endif
    vec4 b = n.xyzz * n.yzzx;
    return vec3(obj_Probe[0].w, obj_Probe[1].w, obj_Probe[2].w) + vec3(dot(obj_Probe[3], b), dot(obj_Probe[4], b), dot(obj_Probe[5], b)) +
           obj_Probe[6].rgb * (n.x * n.x - n.y * n.y);
}
vec3 AmbientOdd(vec3 n) {
#ifdef FIGURE
    if (_CharacterAmbientSky.a > 0.0) return 0.5 * (_CharacterAmbientSky.rgb - _CharacterAmbientGround.rgb) * n.y;
#endif
    return vec3(dot(obj_Probe[0].xyz, n), dot(obj_Probe[1].xyz, n), dot(obj_Probe[2].xyz, n));
}
vec3 AmbientLight(vec3 normal) { return max(AmbientEven(normal) + AmbientOdd(normal), vec3(0.0)); }

struct Lamp {
    vec3 direction;   // towards it
    HALF vec3 color;  // with its fade
};

/// `fade`: 1 / range squared and the end of its edge, then the cone.
Lamp LampAt(vec4 place, vec3 color, vec4 fade, vec3 spotDir, vec3 world) {
    vec3 way = place.xyz - world * place.w;
    float square = max(dot(way, way), 0.0001), inverse_ = inversesqrt(square);
    way *= inverse_;
    float near = clamp((1.0 - square * fade.x) * fade.y, 0.0, 1.0) * inverse_ * inverse_;
    float spot = clamp(dot(spotDir, way) * fade.z + fade.w, 0.0, 1.0);
    return Lamp(way, color * near * spot * spot);
}

/// The main light without its shadows.
Lamp OpenMainLamp(vec3 world) {
#ifdef MAIN_LAMP
    return LampAt(_MainLightPosition, _MainLightColor.rgb, eng_MainLightFade, eng_MainLightSpotDir.xyz, world);
#else
    return Lamp(_MainLightPosition.xyz, _MainLightColor.rgb);   // a direction has the length 1
#endif
}
Lamp MainLamp(vec3 world) {
    Lamp lamp = OpenMainLamp(world);
    return Lamp(lamp.direction, lamp.color * MainShadow(world));
}

Lamp OtherLamp(int i, vec3 world) {
    int k = clamp(int(obj_LightIndices[i]), 0, 31);
    Lamp lamp = LampAt(_AdditionalLightsPosition[k], _AdditionalLightsColor[k].rgb, _AdditionalLightsAttenuation[k], _AdditionalLightsSpotDir[k].xyz, world);
#ifdef SHADOWS_SHADOWMASK
    vec2 mask = _AdditionalLightsOcclusionProbes[k].xy;
    lamp.color *= max(bakedShadow[int(mask.x)], mask.y);
#endif
    return lamp;
}

struct Surface {
    HALF vec3 albedo;
    vec3 normal;
    HALF float metal;
    HALF float smoothness;
    HALF float occlusion;
};

HALF vec3 Reflect(Surface s, Lamp lamp, vec3 view) {
    float facing = max(dot(s.normal, lamp.direction), 0.0);
    float power = exp2(s.smoothness * 10.0 + 1.0);
    HALF vec3 shine = mix(vec3(0.04), s.albedo, s.metal);
    float gloss = pow(max(dot(s.normal, normalize(lamp.direction + view)), 0.0), power) * (power + 8.0) / 25.0;
#ifdef LIGHT_VIEW
    gloss *= _GlobalSpecularScale;
#endif
    return (s.albedo * (1.0 - s.metal) + shine * gloss * s.smoothness) * lamp.color * facing;
}

/// What the other lights bring to a surface; only the main one is mirrored.
HALF vec3 OtherLight(vec3 normal, vec3 world) {
    HALF vec3 light = vec3(0.0);
    for (int i = 0; i < ENG_LIGHTS; i++) {
#ifdef ENG_ANY_LIGHTS
        if (obj_LightIndices[i] < 0.0) break;
#endif
        Lamp lamp = OtherLamp(i, world);
        light += lamp.color * max(dot(normal, lamp.direction), 0.0);
    }
    return light;
}

/// Of the light that the scene carries around.
HALF vec3 CarriedLight(vec3 normal, vec3 world) {
#ifdef POINT_LIGHT_ON
    vec3 way = _PointLightPos.xyz - world;
    float far = max(length(way), 0.01), near = max(1.0 - far * _PointLightAtten, 0.0);
    return _PointLightColor.rgb * near * near * max(dot(normal, way / far), 0.0);
#else
    return vec3(0.0);
#endif
}

/// `around`: the ambient light on it.
HALF vec3 Light(Surface s, HALF vec3 around, vec3 world) {
    vec3 view = normalize(_WorldSpaceCameraPos - world);
    around *= s.occlusion;
#ifdef _ADDITIONAL_LIGHTS
    around += OtherLight(s.normal, world) * (1.0 - s.metal);
#endif
    around += CarriedLight(s.normal, world) * (1.0 - s.metal);
    HALF vec3 shine = mix(vec3(0.04), s.albedo, s.metal);
#ifdef LIGHT_VIEW
    shine *= _GlobalReflectionScale;
#endif
#ifdef REFLECTION_ON
    // What it mirrors: the blurrier the rougher, and more at a flat angle.
    float flat_ = 1.0 - max(dot(s.normal, view), 0.0), square = flat_ * flat_;
    shine += max(vec3(s.smoothness) - shine, vec3(0.0)) * square * square * flat_;
    HALF vec3 color = s.albedo * around * (1.0 - s.metal);
    color += textureLod(eng_Reflection, reflect(-view, s.normal), (1.0 - s.smoothness) * eng_ReflectionParams.y).rgb * shine * eng_ReflectionParams.x * s.occlusion;
#else
    HALF vec3 color = s.albedo * around + shine * _GlossyEnvironmentColor.rgb * s.smoothness * s.occlusion;
#endif
#if defined(LIGHTMAP_ON) && defined(BAKED_SUN)
    return color;
#else
    return color + Reflect(s, MainLamp(world), view);
#endif
}

/// The other lights where they are worked out at the vertices.
HALF vec3 VertexLight(vec3 normal, vec3 world) {
#ifdef _ADDITIONAL_LIGHTS_VERTEX
    return OtherLight(normal, world);
#else
    return vec3(0.0);
#endif
}

/// For matt things of small triangles, whose vertices work out nearly all: what the main light brings where no shadow
/// falls, and what all others do.
void MattLight(vec3 normal, vec3 world, out vec3 sun, out vec3 around) {
    Lamp lamp = OpenMainLamp(world);
    sun = lamp.color * max(dot(normal, lamp.direction), 0.0);
    around = AmbientLight(normal) + CarriedLight(normal, world);
#if defined(_ADDITIONAL_LIGHTS) || defined(_ADDITIONAL_LIGHTS_VERTEX)
    around += OtherLight(normal, world);
#endif
}
