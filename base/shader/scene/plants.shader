// Small plants that an InstanceObjSystem draws by the thousand: the wind runs through them, and each has the baked light
// of its place.
shader "KTVM/Scene/Plants"
tag RenderType Opaque
queue 2100
instancing
#include "lights.part"
keywords ALPHA_TEST_ON COARSE_LIGHT
#include "surface.part"
own _LightmapUV _WindOffset
property _Lightmap texture black
property _LightmapUV vector 1 1 0 0
property _WindOffset float 0             // where in the wave a copy stands, -1 to 1

shared
#include "lit_surface.glsl"
uniform sampler2D _Lightmap;
uniform vec4 _LightmapUV;
uniform float _WindOffset;
uniform vec4 _WindDirection;
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() {
    SurfaceVertex();
    vAround += textureLod(_Lightmap, aUv1.xy * _LightmapUV.xy + _LightmapUV.zw, 0.0).rgb;
    float high = max(vWorld.y - ToWorld(vec3(0.0)).y, 0.0), wave = _Time.y * 1.6 - _WindOffset * 9.0;
    vWorld.xz += (vec2(sin(wave), 0.6 * cos(wave * 0.7)) * 0.3 + _WindDirection.xz * 0.05) * high * high;
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() {
    color = LitSurface();
    color.rgb = FoggedSurface(color.rgb);
}
end
