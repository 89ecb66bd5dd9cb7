/*
 * Builds the view and projection of the shadow box from the object's position and rotation and
 * from its size, near and far.
 */
#include "render/pipeline/character_shadow_caster.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/script/describe.h"

engine::mat4 CharacterShadowCaster::GetViewMatrice() const {
    return engine::ViewMatrix(GetTransform().Position(), GetTransform().Rotation());
}
// The lower limits keep the box from collapsing, which would divide by zero: near 0.3 with far 0
// gives a far of 0.301.
engine::mat4 CharacterShadowCaster::GetProjMatrice() const {
    return engine::Orthographic(std::max(size, 0.001f), 1, near, std::max(far, near + 0.001f));
}

DESCRIBE(CharacterShadowCaster) {
    type.Base<engine::Component>();
    type.Summary("Gives the figures in its box a sharp shadow.");
    type.Fields<&CharacterShadowCaster::size, &CharacterShadowCaster::near, &CharacterShadowCaster::far>();
    type.Methods<&CharacterShadowCaster::MakeCurrent>();
}
