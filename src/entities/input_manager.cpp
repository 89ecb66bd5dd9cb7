/*
 * Makes the gesture hub known to the scripts and carries out the one operation that goes to the
 * device and not to an event: a vibration by the current world's phone service.
 */
#include "entities/input_manager.h"

#include "core/event_property.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"

namespace ZQ::Mgr {

void InputManager::Vibrate() {
    engine::World::Current().Get<engine::Phone>().Vibrate();
}

DESCRIBE(InputManager) {
    using I = InputManager;
    type.Base<engine::Counted>();
    type.Summary("Hands touch gestures from the scripts to the world.");
    type.Constructor<>();
    Core::EventProperties<&I::eventInGameNaviClick, &I::eventInGameNaviMove, &I::eventInGameCameraDragStart,
                          &I::eventInGameCameraDrag, &I::eventInGameFlyDirectionDrag, &I::eventInGameCameraDragEnd,
                          &I::eventInGameAvaterDrag, &I::eventInGameCameraZoom, &I::eventInGameCameraLookAtSwitch,
                          &I::eventInGameCameraSetPosition, &I::eventInGameShake>(type);
    // `eventInGameCameraLookAtSwitch` has no operation here that forwards to it, so it stands
    // among the events only; the other ten have one each.
    type.Methods<&I::InGameNaviClick, &I::InGameNaviMove, &I::InGameFlyDirectionDrag, &I::InGameCameraDragStart,
                 &I::InGameCameraDrag, &I::InGameCameraDragEnd, &I::InGameAvaterDrag, &I::InGameCameraZoom,
                 &I::InGameCameraSetPosition, &I::InGameShake, &I::Vibrate>();
}

}  // namespace ZQ::Mgr
