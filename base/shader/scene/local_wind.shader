// The texture of pressed-down grass: pass 0 lets it rise again, pass 1 presses it where someone walks.
// Red, green and blue hold the direction around 0.5, alpha the strength.
shader "KTVM/Scene/LocalWind"
property _LocalWindDirection vector 0.5 0.5 0.5 0

shared
#include "full_screen.glsl"
uniform vec4 _LocalWindDirection;
uniform sampler2D _SelfTexture2D;      // the texture as it was
#ifdef ENG_FRAGMENT
out vec4 color;
#endif
end

pass Rise
#include "full_screen.part"
fragment
void main() {
    vec4 before = texelFetch(_SelfTexture2D, ivec2(gl_FragCoord.xy), 0);
    color = vec4(before.rgb, max(before.a - 0.02, 0.0));
}
end

pass Press
#include "full_screen.part"
fragment
void main() { color = _LocalWindDirection; }
end
