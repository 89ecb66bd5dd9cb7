/*
 * Switches a helper object off from its own component, and describes both components and the curve
 * field to the engine.
 */
#include "core/utility/scene_helpers.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

void DisableInPlayMode::WhenCreated() {
    Owner().SetActive(false);
}

DESCRIBE(DisableInPlayMode) {
    type.Base<engine::Component>();
}
DESCRIBE(AnimationData) {
    type.Base<engine::Component>();
    type.Fields<&AnimationData::curve>();
}

}  // namespace ZQ::Utility
