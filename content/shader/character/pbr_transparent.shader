// A figure that fades: its depth first, so that no inner part shines through.
shader "SRP/Charactor/PBR_Transparent"
queue 3000
#include "figure.part"

shared
#include "figure.glsl"
end

pass UniversalForward
mask off
keywords _BURNEFFECT_ON _DISSOLVEEFFECT_ON
vertex
void main() { SurfaceVertex(); }
end
fragment
void main() { DissolveEdge(); }
end

pass UniversalForward
blend sourcealpha oneminussourcealpha
write off
depth lessequal
cull [_Cull]
vertex
void main() { SurfaceVertex(); }
end
fragment
out vec4 color;
void main() { color = FigureSurface(); }
end

#include "caster_passes.part"
