// Figures by the hundred: the places of their vertices stand in a picture, frame after frame, see crowd/vertex_clip.h.
shader "SRP/Charactor/Horde"
tag RenderType Opaque
queue 2460
instancing
#include "lights.part"
keywords ALPHA_TEST_ON HIGH_LIGHT_ON
#include "surface.part"
own _Frame
property _Frames texture black
property _FramesMin vector 0 0 0 0
property _FramesSize vector 1 1 1 0
property _Frame vector 0 0 0 1          // of the first pose, of the second, between them; vertices
property _Wades float 0                 // metres by which they sink into the water at height 0

shared
#define FIGURE 1
#include "engine.glsl"
uniform sampler2D _Frames;
uniform vec4 _FramesMin;
uniform vec4 _FramesSize;
uniform vec4 _Frame;
uniform float _Wades;

#ifdef ENG_VERTEX
vec3 PlaceIn(float frame) {
    int width = textureSize(_Frames, 0).x, texel = (int(frame) * int(_Frame.w) + int(aUv1.x)) * 2;
    vec4 a = texelFetch(_Frames, ivec2(texel % width, texel / width), 0);
    vec4 b = texelFetch(_Frames, ivec2((texel + 1) % width, (texel + 1) / width), 0);
    return _FramesMin.xyz + _FramesSize.xyz * (vec3(a.x, a.z, b.x) * 65280.0 + vec3(a.y, a.w, b.y) * 255.0) / 65535.0;
}
vec3 Posed() {
    float deep = clamp(-5.0 * ObjectToWorldMatrix()[3].y, 0.0, 1.0);    // its ground is 20 cm below the water
    return mix(PlaceIn(_Frame.x), PlaceIn(_Frame.y), _Frame.z) - vec3(0.0, deep * _Wades, 0.0);
}
#define aPosition Posed()
#endif
#include "lit_surface.glsl"
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void main() {
    color = LitSurface();
    color.rgb = ApplyFog(color.rgb, vWorld);
}
end

#include "caster_passes.part"
