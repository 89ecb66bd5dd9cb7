// The ground of a map is a flat mesh that is lifted to the map's heights, wherever it lies.
#include "lighting.glsl"
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform float _HEIGHT_MAP_ON;
uniform sampler2D _heightMap;          // a point a metre: 16 bits of height in red and green, the normal's x and z in the rest
uniform vec4 _heightMinMax;            // lowest, highest
uniform float _useHeightMap;
uniform float _Border;                 // how many of the map's outermost metres go on beyond it
/// Beyond the map its outermost metres go on, to and fro: hills stay hills, and a sea stays a sea. `side`: -1 where they are
/// turned round.
vec2 OnMap(vec2 at, out vec2 side) {
    vec2 size = vec2(textureSize(_heightMap, 0) - 1);
    float border = max(min(max(_Border, 24.0), min(size.x, size.y)), 1.0);
    vec2 past = max(-at, at - size), around = mod(past, 2.0 * border), within = border - abs(around - border);
    vec2 outside = step(0.0, past);
    side = 1.0 - 2.0 * outside * step(around, vec2(border));
    return mix(at, mix(size - within, within, step(at, vec2(0.0))), outside);
}
#ifdef ENG_VERTEX
/// The first texture coordinate is the width of the cells around a point: it is held to the world's grid, so that the
/// ground stands still while the mesh follows the camera.
void LiftGround() {
    vWorld = ToWorld(aPosition);
    vNormal = NormalToWorld(aNormal);
    if (_HEIGHT_MAP_ON < 0.5 || _useHeightMap < 0.5) return;
    float cell = max(aUv0.x, 1.0);
    vWorld.xz = floor(vWorld.xz / cell + 0.5) * cell;
    vec2 turned;
    vec4 point = texelFetch(_heightMap, ivec2(OnMap(vWorld.xz, turned)), 0);
    vWorld.y += mix(_heightMinMax.x, _heightMinMax.y, dot(point.rg, vec2(65280.0, 255.0)) / 65535.0);
    vec2 side = (point.ba * 2.0 - 1.0) * turned;
    vNormal = vec3(side.x, sqrt(max(0.01, 1.0 - dot(side, side))), side.y);
}
#endif
#ifdef ENG_VERTEX
float HeightAt(ivec2 point) {
    vec4 p = texelFetch(_heightMap, clamp(point, ivec2(0), textureSize(_heightMap, 0) - 1), 0);
    return mix(_heightMinMax.x, _heightMinMax.y, dot(p.rg, vec2(65280.0, 255.0)) / 65535.0);
}
/// For what grows there: on a map with heights, and otherwise `y`.
float GroundBelow(vec2 at, float y) {
    if (_useHeightMap < 0.5) return y;
    ivec2 corner = ivec2(floor(at));
    vec2 part = at - vec2(corner);
    return mix(mix(HeightAt(corner), HeightAt(corner + ivec2(1, 0)), part.x),
               mix(HeightAt(corner + ivec2(0, 1)), HeightAt(corner + ivec2(1)), part.x), part.y);
}
#endif
