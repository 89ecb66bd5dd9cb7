// The glow of figures shown on panels.
shader "Hidden/UIBloom"

shared
#include "full_screen.glsl"
uniform float _BloomIntensity;
uniform float _BloomThreshold;
uniform vec4 _Curve;                   // threshold - knee, 2 knee, 0.25 / knee
uniform sampler2D _PrevBloomTex;
uniform sampler2D _BloomTexture;
#ifdef ENG_FRAGMENT
out vec4 color;
#endif
end

pass Prefilter
#include "full_screen.part"
fragment
void main() {
    vec3 c = Around(_BlitTex, 0.5);
    float bright = max(c.r, max(c.g, c.b)), soft = clamp(bright - _Curve.x, 0.0, _Curve.y);
    color = vec4(c * max(_Curve.z * soft * soft, bright - _BloomThreshold) / max(bright, 1e-4), 1.0);
}
end

pass Down
#include "full_screen.part"
fragment
void main() { color = vec4(Around(_BlitTex, 1.0), 1.0); }
end

pass Up
#include "full_screen.part"
fragment
void main() { color = vec4(texture(_BlitTex, vUv).rgb + Around(_PrevBloomTex, 1.0), 1.0); }
end

pass Composite
#include "full_screen.part"
fragment
void main() {
    vec4 picture = texture(_BlitTex, vUv);
    color = vec4(picture.rgb + texture(_BloomTexture, vUv).rgb * _BloomIntensity * 0.2, picture.a);
}
end
