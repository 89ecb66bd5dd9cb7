uniform vec4 _Params;              // scatter, most, threshold, knee

/// The part of a colour that shines.
vec3 Shining(HALF vec3 c) {
    c = min(c, vec3(_Params.y));
    HALF float bright = max(c.r, max(c.g, c.b));
    HALF float soft = clamp(bright - _Params.z + _Params.w, 0.0, 2.0 * _Params.w);
    soft = soft * soft / (4.0 * _Params.w + 1e-4);
    return c * (max(bright - _Params.z, soft) / max(bright, 1e-4));
}
