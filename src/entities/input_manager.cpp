#include "entities/input_manager.h"

#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

void InputManager::Vibrate() { engine::World::Current().Get<engine::Phone>().Vibrate(); }

#define EVENT(name) type.State<&InputManager::name>(#name)
#define METHOD(name) type.Method<&InputManager::name>(#name)
DESCRIBE(InputManager) {
    type.Base<engine::Counted>();
    type.Summary("Hands touch gestures from the scripts to the world.");
    type.Constructor<>();
    EVENT(eventInGameNaviClick), EVENT(eventInGameNaviMove), EVENT(eventInGameCameraDragStart), EVENT(eventInGameCameraDrag);
    EVENT(eventInGameFlyDirectionDrag), EVENT(eventInGameCameraDragEnd), EVENT(eventInGameAvaterDrag), EVENT(eventInGameCameraZoom);
    EVENT(eventInGameCameraLookAtSwitch), EVENT(eventInGameCameraSetPosition), EVENT(eventInGameShake);
    METHOD(InGameNaviClick), METHOD(InGameNaviMove), METHOD(InGameFlyDirectionDrag), METHOD(InGameCameraDragStart);
    METHOD(InGameCameraDrag), METHOD(InGameCameraDragEnd), METHOD(InGameAvaterDrag), METHOD(InGameCameraZoom);
    METHOD(InGameCameraSetPosition), METHOD(InGameShake), METHOD(Vibrate);
}
#undef EVENT
#undef METHOD

}  // namespace ZQ::Mgr
