// A ring that runs out from the middle and bends the picture.
shader "Hidden/ScreenWave"
property _WaveTex texture grey
property _WaveStr float 0
property _WaveTime range 0 1 0
property _BlurTex texture black

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
uniform sampler2D _WaveTex;
uniform float _WaveStr;
uniform float _WaveTime;
uniform sampler2D _BlurTex;
out vec4 color;
void main() {
    // In heights of the screen, so that the ring is round.
    vec2 wide = vec2(_ScreenParams.x / max(_ScreenParams.y, 1.0), 1.0), out_ = (vUv - 0.5) * wide;
    float end = 0.5 * length(wide) + 0.25;   // beyond the corners
    float far = length(out_), ring = exp(-pow((far - _WaveTime * end) * 10.0, 2.0));
    vec2 bend = (texture(_WaveTex, vUv).rg - 0.5 + out_ / max(far, 1e-4)) * ring * _WaveStr * 0.05 / wide;
    // Blurred along the way that the wave moves things.
    float spread = clamp(texture(_BlurTex, vUv).r, 0.0, 1.0);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 8; i++) sum += texture(_BlitTex, vUv - bend * (1.0 + spread * (float(i) / 3.5 - 1.0))).rgb;
    color = vec4(sum / 8.0, 1.0);
}
end
