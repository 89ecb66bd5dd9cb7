// Nothing to see: it throws the shadow of a figure whose pieces throw none themselves.
shader "SRP/Charactor/Shadow"
queue 2460
instancing

shared
#include "shadow_caster.glsl"
end

pass ShadowCaster
cull off
mask off
vertex
void main() { gl_Position = ShadowClip(); }
end
fragment
void main() {}
end
