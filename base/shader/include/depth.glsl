// The depth copy of a camera; see CameraPostProcess. Its readers declare the keyword INVERSE_DEPTH: then 1 is near.
#include "engine.glsl"
uniform sampler2D _CameraDepthTexture;
uniform vec4 _CameraDepthTexture_TexelSize;

float CopiedDepth(vec2 uv) {
    float depth = textureLod(_CameraDepthTexture, uv, 0.0).r;
#ifdef INVERSE_DEPTH
    depth = 1.0 - depth;
#endif
    return depth;
}
/// Distance along the view.
float CopiedDistance(vec2 uv) { return LinearDepth(CopiedDepth(uv)); }
