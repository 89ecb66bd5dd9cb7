shader "Hidden/BleedEdge"
property _Strength float 1

pass
#include "full_screen.part"
fragment
#include "full_screen.glsl"
uniform float _Strength;
out vec4 color;

// Soft clots of different sizes, so that the edge is no plain frame.
float Clots(vec2 at) {
    vec2 cell = floor(at), in_ = smoothstep(0.0, 1.0, fract(at));
    vec4 corner = fract(sin(vec4(dot(cell, vec2(12.99, 78.23)), dot(cell + vec2(1, 0), vec2(12.99, 78.23)),
                                 dot(cell + vec2(0, 1), vec2(12.99, 78.23)), dot(cell + 1.0, vec2(12.99, 78.23)))) * 437.58);
    return mix(mix(corner.x, corner.y, in_.x), mix(corner.z, corner.w, in_.x), in_.y);
}

void main() {
    vec4 here = texture(_BlitTex, vUv);
    vec2 out_ = abs(vUv - 0.5) * 2.0;
    float edge = length(pow(out_, vec2(3.0)));
    edge += 0.35 * (Clots(vUv * 9.0) + 0.5 * Clots(vUv * 23.0) - 0.75);
    float blood = smoothstep(0.65, 1.5, edge) * _Strength;
    color = vec4(mix(here.rgb, vec3(0.2, 0.006, 0.006) + here.rgb * vec3(0.25, 0.02, 0.02), blood), here.a);
}
end
