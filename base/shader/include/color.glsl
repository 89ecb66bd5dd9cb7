// Colour spaces and tone curves, on linear colours.

vec3 SrgbToLinear(vec3 c) { return mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), step(0.04045, c)); }
vec3 LinearToSrgb(vec3 c) { return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c)); }

// Rec. 709 to the cone responses of CAT02, and back.
const mat3 kLinearToLms = mat3(0.390405, 0.0708416, 0.0231082, 0.549941, 0.963172, 0.128021, 0.00892632, 0.00135775, 0.936245);
vec3 LinearToLms(vec3 c) { return kLinearToLms * c; }
vec3 LmsToLinear(vec3 c) { return inverse(kLinearToLms) * c; }

vec3 RgbToHsv(vec3 c) {
    vec4 p = mix(vec4(c.bg, -1.0, 2.0 / 3.0), vec4(c.gb, 0.0, -1.0 / 3.0), step(c.b, c.g));
    vec4 q = mix(vec4(p.xyw, c.r), vec4(c.r, p.yzx), step(p.x, c.r));
    float d = q.x - min(q.w, q.y);
    return vec3(abs(q.z + (q.w - q.y) / (6.0 * d + 1e-5)), d / (q.x + 1e-5), q.x);
}
vec3 HsvToRgb(vec3 c) {
    vec3 p = abs(fract(c.xxx + vec3(1.0, 2.0 / 3.0, 1.0 / 3.0)) * 6.0 - 3.0);
    return c.z * mix(vec3(1.0), clamp(p - 1.0, 0.0, 1.0), c.y);
}

/// The rational fit of the ACES film curve.
vec3 TonemapFilmic(vec3 c) { return c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14); }
float Shoulder(float x) { return x <= 0.7 ? x : 0.7 + 0.3 * (x - 0.7) / (x - 0.4); }
/// As it is up to 0.7, then a soft shoulder. What is a little brighter keeps its hue; the brighter it is, the more each
/// channel goes its own way: fire turns yellow and then white, as hot things do, and never pink.
vec3 TonemapNeutral(vec3 c) {
    float peak = max(c.r, max(c.g, c.b)), over = peak - 0.7;
    if (over <= 0.0) return c;
    return mix(c * (Shoulder(peak) / peak), vec3(Shoulder(c.r), Shoulder(c.g), Shoulder(c.b)), over / (over + 0.4));
}
/// The curve that the keywords choose.
vec3 Tonemap(vec3 c) {
#if defined(_TONEMAP_ACES)
    return TonemapFilmic(c);
#elif defined(_TONEMAP_NEUTRAL)
    return TonemapNeutral(c);
#else
    return c;
#endif
}
