// Blends each frame with the ones before, found again through the camera's last view.
shader "Hidden/TAA"
keywords USE_DEPTH INVERSE_DEPTH

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
#include "depth.glsl"
uniform mat4 _CombinedVP;              // from this frame's clip space to the last one's
uniform sampler2D _PrevTexture;
out vec4 color;
void main() {
    vec2 before = vUv, now = vUv;
#ifdef USE_DEPTH
    vec4 clip = _CombinedVP * vec4(vec3(vUv, CopiedDepth(vUv)) * 2.0 - 1.0, 1.0);
    before = clip.xy / clip.w * 0.5 + 0.5;
    // The jitter moves the view by less than a quarter of a pixel. Taken out of both frames, what stands still stays sharp.
    vec2 jitter = eng_Projection[2].xy * 0.5;
    now -= jitter;
    before -= jitter;
    if (all(lessThan(abs(before - vUv), 0.25 * _BlitTex_TexelSize.xy))) before = vUv;
#endif
    vec4 here = texture(_BlitTex, now), low = here, high = here;
    for (int y = -1; y <= 1; y++) {
        for (int x = -1; x <= 1; x++) {
            vec4 near = texture(_BlitTex, vUv + vec2(float(x), float(y)) * _BlitTex_TexelSize.xy);
            low = min(low, near);
            high = max(high, near);
        }
    }
    bool inside = all(greaterThanEqual(before, vec2(0.0))) && all(lessThanEqual(before, vec2(1.0)));
    // What moves is taken from between the pixels each time: less of it is kept, before it blurs.
    float keep = mix(0.9, 0.6, clamp(length((before - vUv) * _BlitTex_TexelSize.zw) * 0.5, 0.0, 1.0));
    color = inside ? mix(here, clamp(texture(_PrevTexture, before), low, high), keep) : here;
}
end
