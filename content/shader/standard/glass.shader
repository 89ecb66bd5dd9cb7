// Clear, tinted, brighter at its outline.
shader "Kalvo/Standard/Glass"
tag RenderType Transparent
queue 3000
keywords _MAIN_LIGHT_SHADOWS _SHADOWS_SOFT SHADOW_SPLITS FIGURE_SHADOWS _NormalTex_SET _PBRTex_SET _ADDITIONAL_LIGHTS
property _MainTex texture white
property _Color color 0.7 0.9 1 0.3
property _NormalTex texture normal
property _PBRTex texture white
property _Roughness range 0 1 0.1
property _Metal range 0 1 0
property _LightIntensity float 1

shared
#include "lit_surface.glsl"
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void main() {
    color = LitSurface();
    float rim = pow(Rim(), 3.0);
    color.rgb = ApplyFog(color.rgb + _GlossyEnvironmentColor.rgb * rim, vWorld);
    color.a = mix(color.a, 1.0, rim * 0.8);
}
end
