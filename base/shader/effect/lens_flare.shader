// Quads along the line from a light through the middle of the screen; see the mesh's channels below.
shader "SRP/Effect/LensFlare"
tag RenderType Transparent
queue 3000
keywords INVERSE_DEPTH
property _MainTex texture white
property _WorldPosRadius vector 0 0 0 1
property _FadeData vector 1 3 10 50     // near fade from, to; far fade from, to
property _BeforeSky float 0             // 1: whatever stands before the sky hides it

shared
#include "engine.glsl"
VARYING vec2 vUv;
VARYING vec4 vColor;
uniform sampler2D _MainTex;
uniform vec4 _WorldPosRadius;
uniform vec4 _FadeData;
uniform float _BeforeSky;
end

pass UniversalForward
blend one one
write off
depth off
cull off
vertex
// uv1: place on the line (0 the light, 1 the middle), turn or -1 to follow the line; uv2: size
#include "depth.glsl"
void main() {
    vec4 source = WorldToClip(_WorldPosRadius.xyz);
    vec2 at = source.xy / max(source.w, 1e-4);
    float far = length(_WorldPosRadius.xyz - _WorldSpaceCameraPos), seen = 0.0;
    for (int i = 0; i < 16; i++) {
        vec2 around = vec2(float(i & 3), float(i >> 2)) / 1.5 - 1.0;
        vec2 uv = at * 0.5 + 0.5 + around * _WorldPosRadius.w * 0.5 / max(source.w, 1e-4);
        bool inside = all(greaterThan(uv, vec2(0.0))) && all(lessThan(uv, vec2(1.0)));
        float nearest = _BeforeSky > 0.5 ? _ProjectionParams.z * 0.99 : source.w - _WorldPosRadius.w;
        if (inside && CopiedDistance(uv) > nearest) seen += 1.0 / 16.0;
    }
    float fade = smoothstep(_FadeData.x, _FadeData.y, far) * (1.0 - smoothstep(_FadeData.z, _FadeData.w, far));
    vec2 middle = at * (1.0 - aUv1.x);
    float turn = aUv1.y < 0.0 ? atan(at.y, at.x) : radians(aUv1.y);
    vec2 corner = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * (aPosition.xy * aUv2.xy);
    corner.x *= _ScreenParams.y / _ScreenParams.x;
    vUv = aUv0.xy;
    vColor = aColor * fade * seen;
    gl_Position = source.w > 0.0 ? vec4(middle + corner, 0.0, 1.0) : vec4(2.0, 2.0, 2.0, 1.0);
}
end
fragment
out vec4 color;
void main() { color = texture(_MainTex, vUv) * vColor; }
end
