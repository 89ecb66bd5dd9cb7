// A field of flowers that stand on a map's ground, wherever their mesh lies: waves run over it, and now and then a gust,
// as FlowerSeaHelper says (src/scene/wind.h). They make way for the player as grass does.
// The first texture coordinates are the place of each flower's foot in the mesh.
shader "KTVM/Scene/FlowerSea"
tag RenderType Opaque
queue 2410
instancing
#include "lights.part"

shared
#include "ground.glsl"
VARYING vec3 vColor;
uniform vec4 _WindParams;          // direction, force, speed
uniform vec4 _WaveParams;          // waves a metre
uniform vec4 _SpecalWindParams;    // the gust: where it begins and ends along the direction, its force
uniform sampler2D _WindTexture;
uniform vec4 _LocalWindCenter;
end

pass UniversalForward
cull off
vertex
void main() {
    vec3 foot = ToWorld(vec3(aUv0.x, 0.0, aUv0.y)), top = ToWorld(aPosition);
    float high = top.y - foot.y, bend = high * high * 4.0, along = dot(foot.xz, _WindParams.xy);
    float phase = 6.2832 * along * _WaveParams.x + _Time.y * _WindParams.w;
    float middle = 0.5 * (_SpecalWindParams.x + _SpecalWindParams.y), half_ = max(_SpecalWindParams.y - middle, 0.001);
    float gust = max(1.0 - abs(along - middle) / half_, 0.0);
    float sway = _WindParams.z * (0.6 + sin(phase) + 0.4 * sin(phase * 2.3 + foot.x)) + 0.35 * _SpecalWindParams.z * gust * (0.8 + 0.2 * sin(phase * 5.0 + foot.z));
    vec2 way = -_WindParams.xy * min(sway, 0.7);
    vec4 push = textureLod(_WindTexture, (foot.xz - _LocalWindCenter.xz) / 30.0, 0.0);
    if (push.r + push.g + push.b < 2.99) way += (push.rb * 2.0 - 1.0) * push.a * 0.7;   // white: nobody wrote there
    way *= bend;
    vWorld = top + vec3(way.x, GroundBelow(foot.xz, foot.y) - foot.y - dot(way, way) * 0.9, way.y);
    vNormal = vec3(0.0, 1.0, 0.0);
    // A flower is small: its points know all of its light.
    vec3 light = AmbientLight(vNormal) + MainLamp(vWorld).color * 0.85;
    vColor = ApplyFog(pow(aColor.rgb, vec3(2.2)) * light, vWorld);
    gl_Position = WorldToClip(vWorld);
}
end
fragment
out vec4 color;
void main() { color = vec4(vColor, 1.0); }
end
