// What every shader of the engine may use. Unused declarations cost nothing.

#ifdef ENG_VERTEX
#define VARYING out
layout(location = 0) in vec3 aPosition;
layout(location = 1) in vec3 aNormal;
layout(location = 2) in vec4 aTangent;
layout(location = 3) in vec4 aColor;
layout(location = 4) in vec4 aUv0;
layout(location = 5) in vec4 aUv1;
layout(location = 6) in vec4 aUv2;
layout(location = 7) in vec4 aUv3;
#else
#define VARYING in
#endif
#ifndef HALF
#define HALF highp                 // for colours: half precision where the device is faster with it
#endif
#ifndef ENG_LIGHTS
#define ENG_LIGHTS 0               // lights on the object beside the main one
#endif

// Set for each camera.
uniform mat4 eng_View;
uniform mat4 eng_Projection;
uniform mat4 eng_ViewProjection;
uniform mat4 eng_InverseProjection;
uniform mat4 eng_InverseViewProjection;
uniform vec3 _WorldSpaceCameraPos;
uniform vec4 eng_Focus;            // what the camera looks at, and 1; 0 for one without
uniform vec4 _ScreenParams;        // width, height, 1 + 1 / width, 1 + 1 / height
uniform vec4 _ScaledScreenParams;  // the same of the picture that is drawn into
uniform vec4 _ZBufferParams;       // 1 - far / near, far / near, x / far, y / far
uniform vec4 _ProjectionParams;    // 1, near, far, 1 / far
uniform vec4 eng_OrthoParams;      // half its width and height, 0, 1 for an orthographic camera
uniform vec4 _Time;                // t / 20, t, 2 t, 3 t
uniform samplerCube eng_Reflection; // what shiny things mirror
uniform vec4 eng_ReflectionParams; // how strongly, and its smallest level
uniform vec4 eng_FogColor;
uniform vec4 eng_FogParams;        // all 0: none; linear: start, 1 / length; exponential: density for powers of 2, 1 when squared
uniform float eng_FogPower;        // with FOG_POWER: above 1 the linear fog gathers towards its end
uniform vec4 _GlobalHeightFogColor;    // alpha: how thick
uniform vec4 _GlobalHeightFogParams;   // begins, ends, and the line between them
uniform float _DarkWorldShade;         // how much of the light is gone while a boss dies

// Set for each object.
uniform mat4 obj_ObjectToWorld;
uniform vec4 obj_LightmapST;
uniform vec4 obj_OcclusionProbe;   // how much of each channel's baked light reaches it

/// What fog does to a colour: rgb comes on top of what alpha leaves of it. On small triangles the vertices can work it out.
vec4 FogAt(vec3 world) {
    float distance = length(_WorldSpaceCameraPos - world);
    float thick = eng_FogParams.z * distance;
    float clear = clamp(min(1.0 - (distance - eng_FogParams.x) * eng_FogParams.y, exp2(eng_FogParams.w > 0.5 ? -thick * thick : -thick)), 0.0, 1.0);
#ifdef FOG_POWER
    clear = 1.0 - pow(1.0 - clear, eng_FogPower);
#endif
    float low = _GlobalHeightFogColor.a * (1.0 - clamp(world.y * _GlobalHeightFogParams.z + _GlobalHeightFogParams.w, 0.0, 1.0));
    return vec4(mix(eng_FogColor.rgb * (1.0 - clear), _GlobalHeightFogColor.rgb, low), clear * (1.0 - low)) * (1.0 - _DarkWorldShade);
}
vec3 ApplyFog(vec3 color, vec3 world) {
    vec4 fog = FogAt(world);
    return color * fog.a + fog.rgb;
}

/// Distance along the view from what a depth texture holds.
float LinearDepth(float depth) {
    if (eng_OrthoParams.w > 0.5) return mix(_ProjectionParams.y, _ProjectionParams.z, depth);
    return 1.0 / (_ZBufferParams.z * depth + _ZBufferParams.w);
}

float Luminance(vec3 color) { return dot(color, vec3(0.2126729, 0.7151522, 0.0721750)); }

#ifdef ENG_FRAGMENT
/// Where the pixel lies in copies of the picture.
vec2 ScreenUv() { return gl_FragCoord.xy / _ScaledScreenParams.xy; }
#endif

#ifdef ENG_VERTEX
#ifdef ENG_INSTANCED
// Each object of the draw has a record; what it holds beside these rows replaces the uniforms of the same names.
uniform samplerBuffer eng_Records;
uniform ivec2 obj_Record;          // the first one's first row, and the rows of each
vec4 RecordRow(int row) { return texelFetch(eng_Records, obj_Record.x + gl_InstanceID * obj_Record.y + row); }
mat4 ObjectToWorldMatrix() { return transpose(mat4(RecordRow(0), RecordRow(1), RecordRow(2), vec4(0.0, 0.0, 0.0, 1.0))); }
#else
mat4 ObjectToWorldMatrix() { return obj_ObjectToWorld; }
#endif

#ifdef ENG_SKINNED
layout(location = 8) in uvec4 aBoneIndices;
layout(location = 9) in vec4 aBoneWeights;
uniform samplerBuffer eng_Poses;   // of all figures: three rows a bone, from the mesh's rest pose to the world
#ifdef ENG_INSTANCED
int FirstBone() { return int(RecordRow(5).x); }
#else
uniform int obj_Pose;
int FirstBone() { return obj_Pose; }
#endif
mat4 SkinMatrix() {
    ivec4 at = FirstBone() + 3 * ivec4(aBoneIndices);
    vec4 rows[3];
    for (int i = 0; i < 3; i++)
        rows[i] = texelFetch(eng_Poses, at.x + i) * aBoneWeights.x + texelFetch(eng_Poses, at.y + i) * aBoneWeights.y +
                  texelFetch(eng_Poses, at.z + i) * aBoneWeights.z + texelFetch(eng_Poses, at.w + i) * aBoneWeights.w;
    return transpose(mat4(rows[0], rows[1], rows[2], vec4(0.0, 0.0, 0.0, 1.0)));
}
mat4 MeshToWorld() { return SkinMatrix(); }
#else
mat4 MeshToWorld() { return ObjectToWorldMatrix(); }
#endif

mat4 WorldToObjectMatrix() { return inverse(ObjectToWorldMatrix()); }

vec3 ToWorld(vec3 position) { return (MeshToWorld() * vec4(position, 1.0)).xyz; }
vec4 WorldToClip(vec3 world) { return eng_ViewProjection * vec4(world, 1.0); }
vec4 ToClip(vec3 position) { return WorldToClip(ToWorld(position)); }
vec3 DirectionToWorld(vec3 direction) { return normalize(mat3(MeshToWorld()) * direction); }
/// Right for uneven scales and mirrored objects too.
vec3 NormalToWorld(vec3 normal) {
    mat3 m = mat3(MeshToWorld());
    mat3 cofactor = mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1]));
    return normalize(cofactor * normal * sign(dot(m[0], cofactor[0])));
}
#endif
