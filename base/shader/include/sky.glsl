// A triangle at the far end of the view; vRay is the direction that each pixel looks in.
#include "engine.glsl"
VARYING vec2 vUv;
VARYING vec3 vRay;
#ifdef ENG_VERTEX
void SkyVertex() {
    vUv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
    vec4 near = eng_InverseViewProjection * vec4(vUv * 2.0 - 1.0, -1.0, 1.0), far = eng_InverseViewProjection * vec4(vUv * 2.0 - 1.0, 1.0, 1.0);
    vRay = far.xyz / far.w - near.xyz / near.w;
    gl_Position = vec4(vUv * 2.0 - 1.0, 1.0, 1.0);
}
#endif
