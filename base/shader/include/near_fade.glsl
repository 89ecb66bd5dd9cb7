// What dissolves close to the camera, and where it would hide whom the camera looks at.
#ifdef ENG_FRAGMENT
/// Gone up to four metres from the eye, but not what stands about the person whom the camera looks at. The edge is narrow:
/// wide ones would fill the picture with dots. Outlines go earlier: they lie farther off than the middle that they surround.
float NotNear(vec3 world, float rim) {
    float gone = eng_Focus.w == 0.0 ? 2.5 : min(0.6 * distance(eng_Focus.xyz, _WorldSpaceCameraPos), 4.0);
    return (distance(world, _WorldSpaceCameraPos) - gone - 1.2 * rim * rim) * 3.0;
}

/// Nothing is left where it would hide a person whom the camera looks at, or who fights with him.
float NotBefore(vec3 world) {
    vec3 way = eng_Focus.xyz - vec3(0.0, 0.3, 0.0) - _WorldSpaceCameraPos, here = world - _WorldSpaceCameraPos;
    float along = dot(here, way) / dot(way, way);    // 1 beside the person
    if (eng_Focus.w == 0.0 || along * length(way) > length(way) - 0.4) return 1.0;
    return length((here / max(along, 0.01) - way) * vec3(1.0, 0.7, 1.0)) * 4.0 - 6.4;
}

/// Whether this pixel is left out. `rim`: 0 where the surface faces the camera, 1 at its outline; `solid`: how much of it is
/// there far away, too.
bool Dissolved(vec3 world, float rim, float solid) {
    float grain = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    return min(min(NotNear(world, rim), NotBefore(world)), solid) <= grain;
}
#endif
