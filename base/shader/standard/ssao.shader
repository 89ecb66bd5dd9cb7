// Ambient occlusion from points around each pixel: how many lie behind what the depth texture shows.
shader "Kalvo/Standard/SSAO"
keywords INVERSE_DEPTH

pass Occlusion
#include "full_screen.part"
fragment
#include "full_screen.glsl"
#include "depth.glsl"
uniform sampler2D _NoiseTex;
uniform mat4 _InverseProjectionMatrix;
uniform vec4 _SampleKernelArray[128];
uniform float _SampleKernelCount;
uniform float _SampleKeneralRadius;
uniform float Width;
uniform float Height;
out vec4 color;

vec3 ViewPosition(vec2 uv) {
    vec4 p = _InverseProjectionMatrix * vec4(vec3(uv, CopiedDepth(uv)) * 2.0 - 1.0, 1.0);
    return p.xyz / p.w;
}

void main() {
    vec3 here = ViewPosition(vUv);
    vec3 normal = normalize(cross(dFdx(here), dFdy(here)));
    if (normal.z < 0.0) normal = -normal;
    if (CopiedDepth(vUv) >= 0.9999) { color = vec4(1.0); return; }
    vec3 noise = vec3(texture(_NoiseTex, vUv * vec2(Width, Height) / 4.0).xy * 2.0 - 1.0, 0.0) + vec3(0.001, 0.002, 0.0);
    vec3 tangent = normalize(noise - normal * dot(noise, normal));
    mat3 around = mat3(tangent, cross(normal, tangent), normal);
    int count = int(clamp(_SampleKernelCount, 0.0, 128.0));
    float hidden = 0.0;
    for (int i = 0; i < count; i++) {
        vec3 point = here + around * _SampleKernelArray[i].xyz * _SampleKeneralRadius;
        vec4 clip = eng_Projection * vec4(point, 1.0);
        float seen = ViewPosition(clip.xy / clip.w * 0.5 + 0.5).z;
        float near = smoothstep(0.0, 1.0, _SampleKeneralRadius / max(abs(here.z - seen), 1e-4));
        hidden += seen >= point.z + 0.025 ? near : 0.0;
    }
    color = vec4(1.0 - hidden / max(float(count), 1.0));
}
end

#include "occlusion_passes.part"
