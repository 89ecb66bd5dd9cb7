// Clear, tinted, brighter at its outline; bends what is behind it where the camera keeps a copy of that.
shader "Kalvo/Standard/Glass"
tag RenderType Transparent
queue 3000
keywords _NormalTex_SET _PBRTex_SET
#include "lights.part"
property _MainTex texture white
property _Color color 0.7 0.9 1 0.3
property _NormalTex texture normal
property _PBRTex texture white
property _Roughness range 0 1 0.1
property _Metal range 0 1 0
property _LightIntensity float 1
property _Refraction range 0 0.2 0       // part of the screen; needs CameraPostProcess.needColorCopy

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
uniform float _Refraction;
uniform sampler2D _CameraOpaqueTexture;
uniform vec4 _CameraOpaqueTexture_TexelSize;
out vec4 color;
void main() {
    color = LitSurface();
    float rim = pow(Rim(), 3.0);
    color.rgb = ApplyFog(color.rgb + _GlossyEnvironmentColor.rgb * rim, vWorld);
    color.a = mix(color.a, 1.0, rim * 0.8);
    if (_Refraction > 0.0 && _CameraOpaqueTexture_TexelSize.z > 1.0) {
        vec2 bend = (mat3(eng_View) * FlatNormal()).xy * _Refraction;
        color = vec4(mix(texture(_CameraOpaqueTexture, ScreenUv() - bend).rgb, color.rgb, color.a), 1.0);
    }
}
end
