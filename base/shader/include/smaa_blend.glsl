// The last step of morphological anti-aliasing: a pixel borrows from a neighbour as much as lies beyond the edge between them.
uniform sampler2D _BlendTex;   // below and above the lower edge, left and right of the left one

vec3 Smoothed(ivec2 p) {
    ivec2 last = textureSize(_BlendTex, 0) - 1;
    // Over its own lower and left edge, and over those of the pixels above and to the right.
    vec4 own = texelFetch(_BlendTex, p, 0);
    float up = texelFetch(_BlendTex, ivec2(p.x, min(p.y + 1, last.y)), 0).g, right = texelFetch(_BlendTex, ivec2(min(p.x + 1, last.x), p.y), 0).a;
    float rows = max(own.r, up), columns = max(own.b, right);
    ivec2 from = rows >= columns ? ivec2(0, own.r >= up ? -1 : 1) : ivec2(own.b >= right ? -1 : 1, 0);
    return mix(texelFetch(_BlitTex, p, 0).rgb, texelFetch(_BlitTex, clamp(p + from, ivec2(0), last), 0).rgb, max(rows, columns));
}
