// What particle systems and ribbons wear: covers what is behind it, only adds light, or something between the two; takes
// the scene's light as far as its system says. Its edge fades where it goes into something solid.
shader "SRP/Effect/Particle"
tag RenderType Transparent
queue 3000
keywords INVERSE_DEPTH
property _MainTex texture white
#include "stencil.part"
property _TintColor color 1 1 1 1
property _Color color 1 1 1 1
property _ShadeColor color 1 1 1 1      // of a mesh's dark side
property _Glow range 0 1 0              // of ribbons and meshes: 1 only adds light
property _Soft float 0.3                // metres in which it fades into what is behind it

shared
#include "effect.glsl"
#include "behind.glsl"
VARYING float vGlow;
VARYING vec3 vLight;
uniform vec4 _TintColor;
uniform vec4 _Color;
uniform vec4 _ShadeColor;
uniform float _Glow;
uniform float _Soft;
uniform vec4 _MainLightPosition;
uniform vec4 _MainLightColor;
uniform vec4 _GlossyEnvironmentColor;
end

pass UniversalForward
#include "stencil_state.part"
blend one oneminussourcealpha
write off
cull off
vertex
void main() {
    EffectVertex(aPosition);
    vGlow = _Glow, vLight = vec3(1.0);
    if (IsParticle()) {
        vGlow = ParticleGlow();
        bool solid = ParticleKind() > 4.5;
        // Small and soft things are lit from all around; meshes have a dark side.
        float towards = solid ? clamp(dot(vNormal, _MainLightPosition.xyz) * 0.6 + 0.5, 0.0, 1.0) : 0.7;
        vec3 light = _GlossyEnvironmentColor.rgb * 0.9 + _MainLightColor.rgb * towards * 0.55;
        vLight = mix(vec3(1.0), min(light, vec3(1.3)), ParticleLight());
        // No leaf fills the picture; what shines by itself may come closer.
        vec2 near = mix(vec2(0.4, 1.4), vec2(0.8, 2.6), ParticleLight());
        if (eng_OrthoParams.w < 0.5) vColor.a *= smoothstep(near.x, near.y, distance(vWorld, _WorldSpaceCameraPos));
        if (solid) vLight *= mix(_ShadeColor.rgb, vec3(1.0), clamp(dot(vNormal, normalize(vec3(0.4, 0.8, -0.3))) + 0.45, 0.0, 1.0));
    }
}
end
fragment
out vec4 color;
void main() {
    EndIfHidden();
    color = texture(_MainTex, vUv) * vColor * _TintColor * _Color;
    color.rgb *= vLight;
    if (_Soft > 0.0 && eng_OrthoParams.w < 0.5) color.a *= clamp(RoomBehind() / _Soft, 0.0, 1.0);
    color.a = clamp(color.a, 0.0, 1.0);
    color = vec4(color.rgb * color.a, color.a * (1.0 - vGlow));
}
end
