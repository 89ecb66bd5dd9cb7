// A figure that also shows behind what hides it.
shader "SRP/Charactor/PBR_XRay"
queue 2454
#include "figure.part"

shared
#include "figure.glsl"
end

pass UniversalForward
blend sourcealpha one
depth greater
write off
keywords none
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void main() { color = vec4(_XRayColor.rgb * (0.2 + pow(Rim(), 2.0)), _XRayColor.a); }
end

#include "figure_passes.part"
