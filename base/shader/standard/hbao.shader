// Ambient occlusion from the horizon: how high the surroundings rise above a pixel's own surface, in six directions.
shader "Kalvo/Standard/HBAO"
keywords INVERSE_DEPTH

pass Occlusion
#include "full_screen.part"
fragment
#include "full_screen.glsl"
#include "depth.glsl"
uniform vec4 _Radius;              // in pixels at a distance of 1; -1 / radius squared
uniform float _AngleBias;
uniform float _AOIntensity;
uniform float _MaxRadiusPixels;
uniform vec4 _ScreenToView;        // x: twice the tangent of the horizontal half angle
out vec4 color;

vec3 ViewPosition(vec2 uv) {
    vec2 wide = vec2(_ScreenToView.x, _ScreenToView.x * _ScreenParams.y / _ScreenParams.x);
    return vec3((uv - 0.5) * wide, 1.0) * CopiedDistance(uv);
}

void main() {
    float depth = CopiedDepth(vUv);
    if (depth >= 0.9999) { color = vec4(1.0); return; }
    vec3 here = ViewPosition(vUv);
    vec3 normal = normalize(cross(dFdx(here), dFdy(here)));
    if (normal.z > 0.0) normal = -normal;
    float reach = min(_Radius.x / here.z, _MaxRadiusPixels) / 4.0;
    if (reach < 1.0) { color = vec4(1.0); return; }
    float turn = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) * 1.0472;
    float hidden = 0.0;
    for (int i = 0; i < 6; i++) {
        float angle = turn + float(i) * 1.0472;
        vec2 way = vec2(cos(angle), sin(angle)) * reach / _ScreenParams.xy;
        for (int k = 1; k <= 4; k++) {
            vec3 to = ViewPosition(vUv + way * float(k)) - here;
            float square = dot(to, to);
            float rise = dot(normal, to) * inversesqrt(max(square, 1e-8));
            hidden += clamp(rise - _AngleBias, 0.0, 1.0) * clamp(1.0 + square * _Radius.y, 0.0, 1.0);
        }
    }
    color = vec4(clamp(1.0 - hidden * _AOIntensity / 12.0, 0.0, 1.0));
}
end

#include "occlusion_passes.part"
