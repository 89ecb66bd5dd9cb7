// Hair: two colours mixed from root to tip, and two shines that run across it.
#define STRANDS 1
#include "figure.glsl"
uniform vec4 _MixedColor;
uniform vec4 _SpecularColor;
uniform vec4 _SpecularColor2;

float Strand(vec3 along, vec3 halfway, float power) {
    float d = dot(along, halfway);
    return pow(sqrt(max(1.0 - d * d, 0.0)), power);
}
/// What the main light brings where no shadow falls.
vec3 StrandShine(vec3 normal, vec3 tangent, vec3 world) {
    Lamp lamp = OpenMainLamp(world);
    vec3 halfway = normalize(lamp.direction + normalize(_WorldSpaceCameraPos - world));
    vec3 along = normalize(cross(normal, tangent + vec3(0.0, 1e-5, 0.0)));
    vec3 shine = _SpecularColor.rgb * Strand(normalize(along + normal * 0.1), halfway, 80.0) +
                 _SpecularColor2.rgb * Strand(normalize(along - normal * 0.1), halfway, 30.0);
    return shine * lamp.color * max(dot(normal, lamp.direction), 0.0);
}

#ifdef ENG_FRAGMENT
vec4 Look() {
    vec4 color = FigureSurface();
    color.rgb *= mix(vec3(1.0), _MixedColor.rgb, clamp(vUv.y, 0.0, 1.0));
#ifndef LIT_AT_POINTS
    color.rgb += StrandShine(normalize(vNormal), vTangent.xyz, vWorld) * MainShadow(vWorld);
#endif
    return color;
}
#endif
