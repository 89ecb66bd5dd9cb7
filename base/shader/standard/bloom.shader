// What shines: taken out of the picture at a quarter of its size, halved level by level, and added up again.
shader "Kalvo/Standard/Bloom"

shared
#include "full_screen.glsl"
#include "bloom.glsl"
uniform vec4 _Weights;             // of levels 1 to 4
#ifdef ENG_FRAGMENT
out vec4 color;
#endif
end

pass Prefilter
#include "full_screen.part"
fragment
void main() {
    vec2 t = _BlitTex_TexelSize.xy;    // each place lies in the middle of four of the sixteen pixels that become one
    vec3 c = Shining(texture(_BlitTex, vUv - t).rgb) + Shining(texture(_BlitTex, vUv + t).rgb) +
             Shining(texture(_BlitTex, vUv + vec2(t.x, -t.y)).rgb) + Shining(texture(_BlitTex, vUv + vec2(-t.x, t.y)).rgb);
    color = vec4(0.25 * c, 1.0);
}
end

pass Down1
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 1.0) * _Weights.x, 1.0); }
end

pass Down2
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 1.0) * _Weights.y, 1.0); }
end

pass Down3
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 1.0) * _Weights.z, 1.0); }
end

pass Down4
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 1.0) * _Weights.w, 1.0); }
end

// Over the next finer level: half of each at a scatter of 1.
pass Up
blend sourcealpha oneminussourcealpha
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 0.5), clamp(_Params.x, 0.0, 1.0) * 0.5); }
end
