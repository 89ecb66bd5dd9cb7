// Morphological anti-aliasing: finds edges, follows each to its ends, and works out how much of a pixel lies on the other
// side. The covered area is calculated, so no tables are read.
shader "Hidden/Custom/SMAA"
keywords USE_DIAG_SEARCH USE_CORNER_DETECTION

shared
#include "full_screen.glsl"
uniform vec4 _Metrics;                 // 1 / width, 1 / height, width, height
uniform vec4 _Params1;                 // threshold, depth threshold, search steps, diagonal steps
uniform vec4 _Params2;                 // corner rounding, local contrast
#ifdef ENG_FRAGMENT
out vec4 color;
ivec2 At(int x, int y) { return clamp(ivec2(gl_FragCoord.xy) + ivec2(x, y), ivec2(0), ivec2(_Metrics.zw) - 1); }
#endif
end

// Red: an edge to the left neighbour; green: to the one below.
pass Edges
keywords none
#include "full_screen.part"
fragment
float Luma(int x, int y) { return sqrt(Luminance(texelFetch(_BlitTex, At(x, y), 0).rgb)); }
void main() {
    float here = Luma(0, 0);
    vec2 near = abs(here - vec2(Luma(-1, 0), Luma(0, -1)));
    vec2 edges = step(_Params1.x, near);
    if (edges.x + edges.y == 0.0) discard;
    // A much stronger edge beside it hides a weak one.
    vec2 beyond = abs(here - vec2(Luma(1, 0), Luma(0, 1)));
    float strongest = max(max(near.x, near.y), max(beyond.x, beyond.y));
    edges *= step(strongest, _Params2.y * near);
    color = vec4(edges, 0.0, 0.0);
}
end

// Red and green: share taken from below and above the lower edge; blue and alpha: from the left and right of the left one.
pass Weights
#include "full_screen.part"
fragment
vec2 EdgeAt(ivec2 p) { return texelFetch(_BlitTex, clamp(p, ivec2(0), ivec2(_Metrics.zw) - 1), 0).rg; }

/// Follows an edge one way. Answers its length and which side its end turns to: -1, 0 or 1. `across` leads over the edge.
vec2 Follow(ivec2 p, ivec2 way, ivec2 across) {
    int most = int(_Params1.z) * 2;
    vec2 along = vec2(-across), crossing = vec2(-across.yx);   // which of a pixel's edges those are
    ivec2 corner = max(way, ivec2(0));
    for (int i = 0; i <= most; i++) {
        // The crossing edge between this pixel and the next one, on both sides of the line.
        float up = dot(EdgeAt(p + corner), crossing), down = dot(EdgeAt(p + corner + across), crossing);
        p += way;
        if (up + down > 0.5 || dot(EdgeAt(p), along) < 0.5) return vec2(float(i) + 0.5, up - down);
    }
    return vec2(float(most) + 0.5, 0.0);
}

/// The area between the edge and the line that the eye expects, below and above the edge, in this pixel.
vec2 Area(vec2 left, vec2 right) {
    float whole = left.x + right.x;
    // The line runs from half a pixel off the edge at a turned end to the edge at the middle (or at the other end).
    float a = left.y * 0.5, b = right.y * 0.5;
    float at = left.x / whole, height;
    if (a * b < 0.0) height = mix(a, b, at);
    else if (a != 0.0 && b != 0.0) height = at < 0.5 ? a * (1.0 - 2.0 * at) : b * (2.0 * at - 1.0);
    else height = a != 0.0 ? a * max(1.0 - 2.0 * at, 0.0) : b * max(2.0 * at - 1.0, 0.0);
#ifdef USE_CORNER_DETECTION
    // Short steps on both ends are corners of a shape, which stay sharp.
    if (left.x < 1.0 && right.x < 1.0) height *= _Params2.x / 100.0;
#endif
    return vec2(max(height, 0.0), max(-height, 0.0));
}

#ifdef USE_DIAG_SEARCH
/// Goes from a lower edge along a staircase whose steps are one pixel; answers how many follow.
int Stairs(ivec2 p, ivec2 way) {
    int most = int(_Params1.w);
    for (int i = 0; i < most; i++) {
        ivec2 riser = p + ivec2(max(way.x, 0), min(way.y, 0));
        p += way;
        if (EdgeAt(riser).x < 0.5 || EdgeAt(p).y < 0.5) return i;
    }
    return most;
}
#endif

void main() {
    ivec2 p = ivec2(gl_FragCoord.xy);
    vec2 edges = EdgeAt(p);
    if (edges.x + edges.y == 0.0) discard;
    color = vec4(0.0);
    // As a loop, for chips that work out both sides of a condition: where there is no edge, hardly anything is done.
    for (int flat_ = edges.x > 0.5 ? 0 : 1, last = edges.y > 0.5 ? 1 : 0; flat_ <= last; flat_++) {
        ivec2 way = ivec2(flat_, 1 - flat_), across = -way.yx;
        vec2 ends[2];
        for (int side = 0; side < 2; side++) ends[side] = Follow(p, way * (2 * side - 1), across);
        vec2 area = Area(ends[0], ends[1]);
        if (flat_ == 1) color.rg = area;
        else color.ba = area;
    }
#ifdef USE_DIAG_SEARCH
    // A slope of 45 degrees runs through the middle of each step: an eighth of the pixels on both sides lies beyond it.
    for (int slope = edges.y > 0.5 ? -1 : 2; slope < 2; slope += 2) {
        int steps = 0;
        for (int side = -1; side < 2; side += 2) steps += Stairs(p, ivec2(side, side * slope));
        if (steps > 1) color.rg = max(color.rg, vec2(0.125));
    }
#endif
}
end

pass Blend
keywords none
#include "full_screen.part"
fragment
#include "smaa_blend.glsl"
void main() { color = vec4(Smoothed(ivec2(gl_FragCoord.xy)), 1.0); }
end
