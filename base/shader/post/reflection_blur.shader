// A compute pass in place: softens a mirrored picture by blocks, so that no group reads what another one writes.
shader "Hidden/ReflectionBlur"

pass
compute
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform image2D Input;
layout(rgba8, binding = 1) writeonly uniform image2D Result;
shared vec4 block[16][16];
void main() {
    ivec2 p = ivec2(gl_GlobalInvocationID.xy), l = ivec2(gl_LocalInvocationID.xy);
    block[l.y][l.x] = imageLoad(Input, p);
    barrier();
    vec4 sum = vec4(0.0);
    for (int y = -1; y <= 1; y++) {
        for (int x = -1; x <= 1; x++) {
            ivec2 q = clamp(l + ivec2(x, y), ivec2(0), ivec2(15));
            sum += block[q.y][q.x];
        }
    }
    imageStore(Result, p, sum / 9.0);
}
end
