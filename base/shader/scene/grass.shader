// Blades by the thousand: from a buffer of points (an indirect draw), or instances with values of their own.
shader "KTVM/Scene/Grass_4"
tag RenderType Opaque
queue 2400
instancing
own _Color _Attribute                   // tint and size; offset in the picture, width, how far it bends
#include "lights.part"
property _MainTex texture white         // a blade's colours from its foot up, looked up at its points

shared
#include "lighting.glsl"
VARYING vec3 vColor;
uniform HALF sampler2D _MainTex;
uniform sampler2D _LightMap;
uniform float _GlobalLightMaptIntensity;
uniform sampler2D _WindTexture;
uniform vec4 _LocalWindCenter;
uniform vec4 _WindDirection;
end

pass UniversalForward
cull off
vertex
struct Blade {
    vec4 pos;                          // w: size
    vec4 color;
    vec4 look;                    // offset in the picture; width; how far it bends
};
#ifdef ENG_INDIRECT
layout(std430, binding = 0) readonly buffer _GrassPointBuffer { Blade blades[]; };
#else
uniform vec4 _Color;
uniform vec4 _Attribute;
#endif
void main() {
#ifdef ENG_INDIRECT
    Blade blade = blades[gl_InstanceID];
    vec3 root = blade.pos.xyz;
#else
    vec3 root = ToWorld(vec3(0.0));
    Blade blade = Blade(vec4(root, _Color.w), vec4(_Color.rgb, 1.0), _Attribute);
#endif
    float size = blade.pos.w > 0.0 ? blade.pos.w : 1.0, width = blade.look.z > 0.0 ? blade.look.z : 1.0;
    vec3 at = aPosition * vec3(size * width, size, size * width);
    float bend = aUv0.y * aUv0.y;
    vec2 sway = vec2(sin(_Time.y * 1.7 + root.x * 0.7 + root.z), cos(_Time.y * 1.3 + root.z * 0.9)) * 0.06;
    vec4 push = textureLod(_WindTexture, (root.xz - _LocalWindCenter.xz) / 30.0, 0.0);
    if (push.r + push.g + push.b < 2.99) sway += (push.rb * 2.0 - 1.0) * push.a * 0.8;   // white: nobody wrote there
    float lower = 1.0 - sqrt(max(1.0 - dot(sway, sway), 0.1));   // a blade stays as long as it is
    vec3 world = root + at + vec3(sway.x, -lower, sway.y) * bend * size + _WindDirection.xyz * bend * 0.05;
    gl_Position = WorldToClip(world);
    // A blade is small: its vertices know all of its light.
    vec3 light = AmbientLight(vec3(0.0, 1.0, 0.0)) + MainLamp(world).color * 0.8 + vec3(_GlobalLightMaptIntensity * 0.2);
    vColor = ApplyFog(textureLod(_MainTex, aUv0.xy + blade.look.xy, 0.0).rgb * blade.color.rgb * light, world);
#ifdef ENG_INDIRECT
    if (blade.color.a <= 0.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);   // the rest of the buffer is empty
#endif
}
end
fragment
out vec4 color;
void main() {
    color = vec4(vColor, 1.0);
}
end
