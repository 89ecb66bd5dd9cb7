// Everything as one bright patch: the picture of what throws a projected shadow.
shader "KTVM/Scene/ShadowMask"
tag RenderType Opaque
queue 2000
instancing

shared
#include "engine.glsl"
end

pass UniversalForward
cull off
vertex
void main() { gl_Position = ToClip(aPosition); }
end
fragment
out vec4 color;
void main() { color = vec4(1.0); }
end
