// What shines: taken out of the picture, halved level by level, and added up again.
shader "Kalvo/Standard/Bloom"

shared
#include "full_screen.glsl"
uniform vec4 _Params;              // scatter, most, threshold, knee
uniform vec4 _Weights;             // of levels 1 to 4
#ifdef ENG_FRAGMENT
out vec4 color;
#endif
end

pass Prefilter
#include "full_screen.part"
fragment
void main() {
    HALF vec3 c = min(texture(_BlitTex, vUv).rgb, vec3(_Params.y));   // the middle of four texels
    HALF float bright = max(c.r, max(c.g, c.b));
    HALF float soft = clamp(bright - _Params.z + _Params.w, 0.0, 2.0 * _Params.w);
    soft = soft * soft / (4.0 * _Params.w + 1e-4);
    color = vec4(c * max(bright - _Params.z, soft) / max(bright, 1e-4), 1.0);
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
