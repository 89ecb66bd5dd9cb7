// One triangle over the whole target; vUv runs from 0,0 at the bottom left to 1,1.
#include "engine.glsl"

VARYING vec2 vUv;
uniform sampler2D _BlitTex;
uniform vec4 _BlitTex_TexelSize;

#ifdef ENG_VERTEX
void FullScreen() {
    vUv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
    gl_Position = vec4(vUv * 2.0 - 1.0, 0.0, 1.0);
}
#else
/// The mean of four places around this one, each `spread` texels of _BlitTex to the side and up or down.
vec3 Around(sampler2D picture, float spread) {
    vec2 t = _BlitTex_TexelSize.xy * spread;
    return 0.25 * (texture(picture, vUv - t).rgb + texture(picture, vUv + t).rgb + texture(picture, vUv + vec2(t.x, -t.y)).rgb +
                   texture(picture, vUv + vec2(-t.x, t.y)).rgb);
}
#endif
