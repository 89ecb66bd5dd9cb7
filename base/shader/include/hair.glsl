// Hair: two colours mixed from root to tip, and two shines that run across it.
#include "figure.glsl"
uniform vec4 _MixedColor;
uniform vec4 _SpecularColor;
uniform vec4 _SpecularColor2;

#ifdef ENG_FRAGMENT
float Strand(vec3 along, vec3 halfway, float power) {
    float d = dot(along, halfway);
    return pow(sqrt(max(1.0 - d * d, 0.0)), power);
}
vec4 Look() {
    vec4 color = FigureSurface();
    color.rgb *= mix(vec3(1.0), _MixedColor.rgb, clamp(vUv.y, 0.0, 1.0));
    Lamp lamp = MainLamp(vWorld);
    vec3 normal = normalize(vNormal), halfway = normalize(lamp.direction + normalize(_WorldSpaceCameraPos - vWorld));
    vec3 along = normalize(cross(normal, vTangent.xyz + vec3(0.0, 1e-5, 0.0)));
    vec3 shine = _SpecularColor.rgb * Strand(normalize(along + normal * 0.1), halfway, 80.0) +
                 _SpecularColor2.rgb * Strand(normalize(along - normal * 0.1), halfway, 30.0);
    color.rgb += shine * lamp.color * max(dot(normal, lamp.direction), 0.0);
    return color;
}
#endif
