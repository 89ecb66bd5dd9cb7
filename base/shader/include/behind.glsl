// How far away is what lies behind this pixel of something transparent. Devices that can read it from the target that is drawn
// into, which must have depths. For others the camera copies them when it sees a shader that includes this file, which
// declares the keyword INVERSE_DEPTH; see depth.glsl, for shaders that look beside their own pixel.
#include "depth.glsl"
#ifdef ENG_FRAGMENT
#ifdef ENG_TARGET_DEPTH
/// To be called first: a shader that reads depths runs before they are tested, also where it is hidden.
void EndIfHidden() { if (gl_LastFragDepthARM < gl_FragCoord.z - 2e-7) discard; }
float DistanceBehind() { return LinearDepth(gl_LastFragDepthARM); }
#else
void EndIfHidden() {}
float DistanceBehind() { return _CameraDepthTexture_TexelSize.z > 1.5 ? CopiedDistance(ScreenUv()) : _ProjectionParams.z; }
#endif
/// Metres from this pixel to what lies behind it.
float RoomBehind() { return DistanceBehind() - LinearDepth(gl_FragCoord.z); }
#endif
