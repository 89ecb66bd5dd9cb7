// Smooth edges in one pass: finds where brightness jumps, follows the line to both of its ends, and takes from the pixel on the
// other side as much as lies beyond a straight edge. Green stands for brightness.
uniform vec4 _Params1;             // least jump, -, how many pairs of pixels it follows the line each way

/// The picture at the middle of a pixel.
vec3 WithoutSteps(vec2 uv) {
    vec2 t = _BlitTex_TexelSize.xy, back = uv - 0.5 * t, on = uv + 0.5 * t, way = vec2(0.0), across = vec2(0.0);
    float here = 0.0, mean = 0.0, most = 0.0;
    vec2 ends = vec2(0.0), lengths = vec2(0.0);    // back and on: by how much it changes there, 0 where it goes on
    // One loop for both steps: some devices go through the inside of a loop at least once, whatever its condition says.
    for (float i = 0.0; i <= _Params1.z; i++) {
        vec4 a = textureGather(_BlitTex, back, 1), b = textureGather(_BlitTex, on, 1);
        if (i == 0.0) {
            vec4 near = vec4(a.x, b.z, a.z, b.x);  // left, right, below, above
            here = a.y;
            vec2 high = max(near.xz, near.yw), low = min(near.xz, near.yw);
            float least = max(sqrt(max(max(high.x, high.y), here)) - _Params1.x, 0.0);
            if (least * least <= min(min(low.x, low.y), here)) break;
            vec2 apart = max(high - here, here - low);
            bool level = apart.y >= apart.x;
            vec2 sides = level ? near.zw : near.xy;
            way = level ? vec2(t.x, 0.0) : vec2(0.0, t.y), across = t - way;
            most = level ? apart.y : apart.x;
            bool first = abs(sides.x - here) >= most;
            if (first) across = -across;
            mean = here + (first ? sides.x : sides.y), most *= 0.5;
            vec2 line = uv + across * 0.5;
            back = line - way * 1.5, on = line + way * 1.5;
        } else {
            // Sums across the line: of the nearer pair on each side, then of the farther one.
            vec4 off = (way.y == 0.0 ? vec4(a.yx + a.zw, b.xy + b.wz) : vec4(a.xw + a.yz, b.wx + b.zy)) - mean;
            bvec4 ended = greaterThan(abs(off), vec4(most));
            if (ends.x == 0.0) lengths.x += ended.x ? 1.0 : 2.0, ends.x = ended.x ? off.x : ended.y ? off.y : 0.0;
            if (ends.y == 0.0) lengths.y += ended.z ? 1.0 : 2.0, ends.y = ended.z ? off.z : ended.w ? off.w : 0.0;
            if (ends.x * ends.y != 0.0) break;
            back -= way * 2.0, on += way * 2.0;
        }
    }
    // Only where the nearer end turns towards the other side.
    float end = lengths.x <= lengths.y ? ends.x : ends.y, nearest = min(lengths.x, lengths.y);
    float share = end * (here * 2.0 - mean) < 0.0 ? 0.5 - (nearest - 0.5) / (lengths.x + lengths.y - 1.0) : 0.0;
    return textureLod(_BlitTex, uv + across * share, 0.0).rgb;
}
