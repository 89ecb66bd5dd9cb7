// Draws an object into a shadow map: pushed away from the light, slopes farther, and never in front of the near plane.
#include "engine.glsl"

uniform vec4 _ShadowBias;       // of all, and of slopes
uniform vec4 _LightDirection;

#ifdef ENG_VERTEX
vec4 ShadowClip() {
    float slope = 1.0 - clamp(dot(_LightDirection.xyz, NormalToWorld(aNormal)), 0.0, 1.0);
    // Along the light only: the corners of hard edges, which have several normals, stay together.
    vec3 world = ToWorld(aPosition) + _LightDirection.xyz * (_ShadowBias.x + slope * _ShadowBias.y);
    vec4 clip = WorldToClip(world);
    clip.z = max(clip.z, -clip.w);
    return clip;
}
#endif
