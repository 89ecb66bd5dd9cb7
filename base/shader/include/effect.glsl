// Particles, ribbons and other effects: vertex colours are sRGB, as people pick them.
#include "engine.glsl"
#include "color.glsl"

VARYING vec2 vUv;
VARYING HALF vec4 vColor;
VARYING vec3 vWorld;
VARYING vec3 vNormal;
uniform HALF sampler2D _MainTex;
uniform vec4 _MainTex_ST;

#ifdef ENG_VERTEX
// Of a particle, as src/engine/particles/particle_instance.h tells; all 0 but the last for things that are none.
layout(location = 10) in vec4 aParticle;        // place, size
layout(location = 11) in vec4 aParticleColor;   // linear
// aUv2: direction, angle; aUv3: as below, in parts of 65535

bool IsParticle() { return aUv3.x > 0.0; }
vec4 ParticleTags() { return floor(aUv3 * 65535.0 + 0.5); }   // kind and light, picture, glow, length
float ParticleKind() { return mod(ParticleTags().x, 8.0); }
float ParticleLight() { return floor(ParticleTags().x / 8.0) / 255.0; }
float ParticleGlow() { return ParticleTags().z / 255.0; }

vec2 Turned(vec2 v, float angle) {
    float s = sin(angle), c = cos(angle);
    return vec2(c * v.x - s * v.y, s * v.x + c * v.y);
}
/// Where a corner of its picture or its mesh lies in the world; turns the normal along.
vec3 ParticleCorner(vec3 corner, inout vec3 normal) {
    float kind = ParticleKind(), size = aParticle.w, length_ = ParticleTags().w / 256.0;
    vec3 place = aParticle.xyz, eye = normalize(_WorldSpaceCameraPos - place), way = aUv2.xyz, along = normalize(way);
    if (kind > 4.5) {                           // a mesh, its y along the flight
        vec3 side = normalize(abs(along.y) < 0.999 ? cross(along, vec3(0.0, 1.0, 0.0)) : vec3(1.0, 0.0, 0.0));
        mat3 turn = mat3(side, along, cross(side, along));
        vec3 p = corner, n = normal;
        p.xz = Turned(p.xz, aUv2.w), n.xz = Turned(n.xz, aUv2.w);
        normal = turn * n;
        return place + turn * (p * vec3(1.0, length_, 1.0)) * size;
    }
    normal = eye;
    if (kind > 3.5) {                           // in the x-z plane; longer ones along their way
        normal = vec3(0.0, 1.0, 0.0);
        vec2 flat_ = corner.xy * vec2(1.0, length_);
        if (length_ != 1.0) {
            vec2 ahead = normalize(way.xz + vec2(0.0, 1e-6));
            flat_ = vec2(ahead.y * flat_.x + ahead.x * flat_.y, ahead.y * flat_.y - ahead.x * flat_.x);
        } else {
            flat_ = Turned(flat_, aUv2.w);
        }
        return place + vec3(flat_.x, 0.0, flat_.y) * size;
    }
    if (kind > 2.5) {                           // stands on its lower edge
        vec3 side = normalize(cross(vec3(0.0, 1.0, 0.0), eye) + vec3(1e-6, 0.0, 0.0));
        return place + (side * corner.x + vec3(0.0, (corner.y + 0.5) * length_, 0.0)) * size;
    }
    if (kind > 1.5) {                           // along its flight
        vec3 side = normalize(cross(along, eye) + vec3(1e-6, 0.0, 0.0));
        return place + (side * corner.x + along * corner.y * length_) * size;
    }
    vec2 p = Turned(corner.xy * vec2(1.0, length_), aUv2.w);
    vec3 right = vec3(eng_View[0][0], eng_View[1][0], eng_View[2][0]), up = vec3(eng_View[0][1], eng_View[1][1], eng_View[2][1]);
    return place + (right * p.x + up * p.y) * size;
}
vec2 ParticleUv(vec2 uv) {
    float tag = ParticleTags().y, columns = mod(floor(tag / 256.0), 16.0) + 1.0, rows = floor(tag / 4096.0) + 1.0, frame = mod(tag, 256.0);
    vec2 cell = vec2(mod(frame, columns), rows - 1.0 - floor(frame / columns));   // the first one is the upper left
    return (uv + cell) / vec2(columns, rows);
}

void EffectVertex(vec3 position) {
    if (IsParticle()) {
        vec3 normal = aNormal;
        vWorld = ParticleCorner(position, normal);
        vNormal = normal;
        vUv = ParticleUv(aUv0.xy) * _MainTex_ST.xy + _MainTex_ST.zw;
        vColor = aParticleColor * vec4(SrgbToLinear(aColor.rgb), aColor.a);
    } else {
        vUv = aUv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
        vColor = vec4(SrgbToLinear(aColor.rgb), aColor.a);
        vWorld = ToWorld(position);
        vNormal = NormalToWorld(aNormal + vec3(0.0, 0.0, 1e-6));
    }
    gl_Position = WorldToClip(vWorld);
    if (IsParticle() && ParticleKind() > 3.5 && ParticleKind() < 4.5) {
        // What lies on the ground is seen on uneven ground, too: it is compared as if it were a little nearer.
        vec4 nearer = WorldToClip(mix(vWorld, _WorldSpaceCameraPos, 0.25 / max(distance(vWorld, _WorldSpaceCameraPos), 1.0)));
        gl_Position.z = nearer.z / nearer.w * gl_Position.w;
    }
}
#endif
