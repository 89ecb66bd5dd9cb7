// What a scene's LightView and ToonManager say of its light. FIGURE: for figures.
uniform vec4 _GlobalAmbientScale;
uniform vec4 _GlobalCharacterSkyColor;
uniform vec4 _GlobalCharacterEquatorColor;
uniform vec4 _GlobalCharacterGroundColor;
uniform vec4 _AmbientColor;
uniform float _AmbientIntensity;
uniform vec4 _CharacterLightSideAmbientColor;
uniform vec4 _CharacterDarkSideAmbientColor;
uniform vec4 _CharacterLightDir;
uniform vec4 _CharacterHeightFogColor;
uniform float _CharacterHeightFogThreshold;
uniform float _CharacterHeightFogFearther;
uniform float _CharacterHeightFogIntensity;
uniform vec4 _SceneLightSideAmbientColor;
uniform vec4 _SceneDarkSideAmbientColor;
uniform vec4 _SceneHightFogColor;
uniform float _SceneHeightFogThreshold;
uniform float _SceneHeightFogFearther;
uniform float _SceneHeightFogIntensity;
uniform vec4 _PlayerTrail[5];          // where the player was, the newest first

vec3 ScenesAmbient(vec3 around, vec3 normal) {
#ifdef LIGHT_VIEW
    around *= _GlobalAmbientScale.rgb;
#ifdef FIGURE
    around *= mix(_GlobalCharacterEquatorColor.rgb, normal.y > 0.0 ? _GlobalCharacterSkyColor.rgb : _GlobalCharacterGroundColor.rgb, abs(normal.y));
#endif
#endif
    return around;
}

/// Two tones of ambient light, fog by height, and on the ground a trace of light where the player went.
vec3 ToonLight(vec3 color, Surface s, vec3 world) {
#ifdef TOON_LIGHT
#ifdef FIGURE
    float side = smoothstep(-0.05, 0.05, dot(s.normal, _CharacterLightDir.xyz));
    vec3 tone = mix(_CharacterDarkSideAmbientColor.rgb, _CharacterLightSideAmbientColor.rgb, side);
    float low = _CharacterHeightFogIntensity * (1.0 - smoothstep(_CharacterHeightFogThreshold, _CharacterHeightFogThreshold + _CharacterHeightFogFearther + 1e-4, world.y));
    vec3 fog = _CharacterHeightFogColor.rgb;
#else
    float side = smoothstep(-0.05, 0.05, dot(s.normal, _MainLightPosition.xyz));
    vec3 tone = mix(_SceneDarkSideAmbientColor.rgb, _SceneLightSideAmbientColor.rgb, side);
    float low = _SceneHeightFogIntensity * (1.0 - smoothstep(_SceneHeightFogThreshold, _SceneHeightFogThreshold + _SceneHeightFogFearther + 1e-4, world.y));
    vec3 fog = _SceneHightFogColor.rgb;
#endif
    color += s.albedo * tone * _AmbientColor.rgb * _AmbientIntensity * 0.3;
    color = mix(color, fog, clamp(low, 0.0, 1.0));
#ifndef FIGURE   // through the mist
    float trace = 0.0;
    for (int i = 0; i < 5; i++) trace = max(trace, (1.0 - float(i) * 0.2) * clamp(1.0 - distance(world, _PlayerTrail[i].xyz) / 0.9, 0.0, 1.0));
    color += _AmbientColor.rgb * _AmbientIntensity * trace * trace;
#endif
#endif
    return color;
}
