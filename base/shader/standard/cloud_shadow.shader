// Shadows of drifting clouds on everything that the depth texture knows.
shader "Kalvo/Standard/CloudShadow"
keywords INVERSE_DEPTH

shared
#include "full_screen.glsl"
#include "depth.glsl"
uniform mat4 _FrustumCornersRay;   // rows: bottom left, bottom right, top right, top left, at a distance of 1
uniform sampler2D _CloudTex;
uniform vec4 _CloudFactor;         // offset, tiling
uniform float _CloudShadowIntensity;
uniform vec4 _ShadowColor;
uniform sampler2D _CloudShadowTex;
#ifdef ENG_FRAGMENT
out vec4 color;
#endif
end

pass Mask
#include "full_screen.part"
fragment
void main() {
    float depth = CopiedDepth(vUv);
    mat4 rays = transpose(_FrustumCornersRay);
    vec3 ray = mix(mix(rays[0].xyz, rays[1].xyz, vUv.x), mix(rays[3].xyz, rays[2].xyz, vUv.x), vUv.y);
    vec3 world = _WorldSpaceCameraPos + ray * LinearDepth(depth);
    float cloud = texture(_CloudTex, world.xz * _CloudFactor.zw + _CloudFactor.xy).r;
    color = vec4(depth >= 0.9999 ? 0.0 : cloud * _CloudShadowIntensity);
}
end

pass Composite
#include "full_screen.part"
fragment
void main() {
    float cloud = clamp(texture(_CloudShadowTex, vUv).r, 0.0, 1.0);
    color = vec4(texture(_BlitTex, vUv).rgb * mix(vec3(1.0), _ShadowColor.rgb, cloud), 1.0);
}
end
