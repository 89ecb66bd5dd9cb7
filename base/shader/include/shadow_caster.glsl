// Draws an object into a shadow map: pushed away from the light, and never in front of the near plane.
#include "engine.glsl"

uniform vec4 _ShadowBias;       // along the light, along the normal
uniform vec4 _LightDirection;

#ifdef ENG_VERTEX
vec4 ShadowClip() {
    vec3 world = ToWorld(aPosition), normal = NormalToWorld(aNormal);
    float slope = 1.0 - clamp(dot(_LightDirection.xyz, normal), 0.0, 1.0);
    world += _LightDirection.xyz * _ShadowBias.x + normal * (slope * _ShadowBias.y);
    vec4 clip = WorldToClip(world);
    clip.z = max(clip.z, -clip.w);
    return clip;
}
#endif
