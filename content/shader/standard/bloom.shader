// What shines: taken out of the picture, halved level by level, and added up again.
shader "Kalvo/Standard/Bloom"

shared
#include "full_screen.glsl"
uniform vec4 _Params;              // scatter, most, threshold, knee
uniform vec4 _Weights;             // of levels 1 to 4
#ifdef ENG_VERTEX
void main() { FullScreen(); }
#else
out vec4 color;
vec3 Around(float spread) {
    vec2 t = _BlitTex_TexelSize.xy * spread;
    return 0.25 * (texture(_BlitTex, vUv - t).rgb + texture(_BlitTex, vUv + t).rgb + texture(_BlitTex, vUv + vec2(t.x, -t.y)).rgb +
                   texture(_BlitTex, vUv + vec2(-t.x, t.y)).rgb);
}
#endif
end

pass Prefilter
depth off
write off
cull off
vertex
end
fragment
void main() {
    vec3 c = min(texture(_BlitTex, vUv).rgb, vec3(_Params.y));   // the middle of four texels
    float bright = max(c.r, max(c.g, c.b));
    float soft = clamp(bright - _Params.z + _Params.w, 0.0, 2.0 * _Params.w);
    soft = soft * soft / (4.0 * _Params.w + 1e-4);
    color = vec4(c * max(bright - _Params.z, soft) / max(bright, 1e-4), 1.0);
}
end

pass Down1
depth off
write off
cull off
vertex
end
fragment
void main() { color = vec4(Around(1.0) * _Weights.x, 1.0); }
end

pass Down2
depth off
write off
cull off
vertex
end
fragment
void main() { color = vec4(Around(1.0) * _Weights.y, 1.0); }
end

pass Down3
depth off
write off
cull off
vertex
end
fragment
void main() { color = vec4(Around(1.0) * _Weights.z, 1.0); }
end

pass Down4
depth off
write off
cull off
vertex
end
fragment
void main() { color = vec4(Around(1.0) * _Weights.w, 1.0); }
end

// Over the next finer level: half of each at a scatter of 1.
pass Up
depth off
write off
cull off
blend sourcealpha oneminussourcealpha
vertex
end
fragment
void main() { color = vec4(Around(0.5), clamp(_Params.x, 0.0, 1.0) * 0.5); }
end
