// The lit shader that objects get when nothing else is asked for.
shader "Kalvo/Standard/SimplePBR"
tag RenderType Opaque
queue 2000
instancing
#include "lights.part"
keywords LIGHTMAP_ON _MIXED_LIGHTING_SHADOWMASK SHADOWS_SHADOWMASK BAKED_SUN ALPHA_TEST_ON HIGH_LIGHT_ON
keywords NEAR_FADE_ON                  // dissolves close to the camera: trees that would hide the player
keywords COARSE_LIGHT                  // for small things; what is far away gets it by itself
#include "surface.part"
property eng_Lightmap texture black     // what has no place in a lightmap gets no baked light
property _MainColor color 1 1 1 1       // what hides the player fades through its alpha

shared
#include "lit_surface.glsl"
end

pass UniversalForward
#include "surface_state.part"
vertex
void main() { SurfaceVertex(); }
end
fragment
uniform vec4 _MainColor;
out vec4 color;
void main() {
    color = LitSurface() * _MainColor;
    color.rgb = FoggedSurface(color.rgb);
}
end

#include "caster_passes.part"
