#include "entities/input_manager.h"

#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

void InputManager::Vibrate() {
    engine::World::Current().Get<engine::Phone>().Vibrate();
}

/// Scripts may put a function in the place of all that listen to an event, or nil.
template <auto event>
static engine::Value ListenersOf(InputManager& input) {
    return (input.*event).Shared();
}
template <auto event>
static void ReplaceListeners(InputManager& input, const engine::Value& by) {
    engine::Ptr<engine::EventList> list = (input.*event).Shared();
    if (by.AnyInstance() == list.Get()) return;
    if (!by.IsNone() && !by.IsFunction())
        throw engine::ScriptError("takes a function or nil in place of all listeners");
    list->RemoveAll();
    if (by.IsFunction()) list->Add(by.Function());
}
static const engine::ValueKind& EventKind() {
    static const engine::ValueKind kind = [] {
        engine::ValueKind made = engine::KindOf<engine::Value>();
        made.name = [] { return "engine.Event"; };
        return made;
    }();
    return kind;
}

#define EVENT(name) \
    type.Property<&ListenersOf<&InputManager::name>, &ReplaceListeners<&InputManager::name>>(#name).kind = &EventKind()
#define METHOD(name) type.Method<&InputManager::name>(#name)
DESCRIBE(InputManager) {
    type.Base<engine::Counted>();
    type.Summary("Hands touch gestures from the scripts to the world.");
    type.Constructor<>();
    EVENT(eventInGameNaviClick), EVENT(eventInGameNaviMove), EVENT(eventInGameCameraDragStart),
        EVENT(eventInGameCameraDrag);
    EVENT(eventInGameFlyDirectionDrag), EVENT(eventInGameCameraDragEnd), EVENT(eventInGameAvaterDrag),
        EVENT(eventInGameCameraZoom);
    EVENT(eventInGameCameraLookAtSwitch), EVENT(eventInGameCameraSetPosition), EVENT(eventInGameShake);
    METHOD(InGameNaviClick), METHOD(InGameNaviMove), METHOD(InGameFlyDirectionDrag), METHOD(InGameCameraDragStart);
    METHOD(InGameCameraDrag), METHOD(InGameCameraDragEnd), METHOD(InGameAvaterDrag), METHOD(InGameCameraZoom);
    METHOD(InGameCameraSetPosition), METHOD(InGameShake), METHOD(Vibrate);
}
#undef EVENT
#undef METHOD

}  // namespace ZQ::Mgr
