shader "Sky/Cube"
queue 1000
property _Tex cube grey
property _Tint color 1 1 1 1
property _Exposure float 1
property _Rotation range 0 360 0

pass
#include "sky.part"
fragment
#include "sky.glsl"
uniform samplerCube _Tex;
uniform vec4 _Tint;
uniform float _Exposure;
uniform float _Rotation;
out vec4 color;
void main() {
    float a = radians(_Rotation), s = sin(a), c = cos(a);
    color = vec4(texture(_Tex, vec3(c * vRay.x - s * vRay.z, vRay.y, s * vRay.x + c * vRay.z)).rgb * _Tint.rgb * _Exposure, 1.0);
}
end
