#pragma once
#include "engine/script/callback.h"

/// Where the scripts hand touch gestures to the world: they call an operation, and each function that was added to its
/// event is called, in the order of adding. Nothing is kept. Threads: main thread. Example:
///     FrameworkFacade::inputManager()->eventInGameNaviClick.Add(onClick);      // Remove it before its owner ends
namespace ZQ::Mgr {

class InputManager final : public engine::Counted {
public:
    using vec2 = engine::vec2;
    using vec3 = engine::vec3;
    engine::Event<vec2> eventInGameNaviClick;  // a point of the screen
    engine::Event<vec2> eventInGameNaviMove;   // the stick's way from its centre
    engine::Event<> eventInGameCameraDragStart;
    engine::Event<vec2> eventInGameCameraDrag;
    engine::Event<vec2> eventInGameFlyDirectionDrag;
    engine::Event<> eventInGameCameraDragEnd;
    engine::Event<vec2> eventInGameAvaterDrag;
    engine::Event<float> eventInGameCameraZoom;
    engine::Event<bool> eventInGameCameraLookAtSwitch;        // the scripts call it themselves
    engine::Event<vec3, float> eventInGameCameraSetPosition;  // angle, distance
    engine::Event<> eventInGameShake;

    void InGameNaviClick(vec2 pos) { eventInGameNaviClick(pos); }
    void InGameNaviMove(vec2 pan) { eventInGameNaviMove(pan); }
    void InGameFlyDirectionDrag(vec2 pan) { eventInGameFlyDirectionDrag(pan); }
    void InGameCameraDragStart() { eventInGameCameraDragStart(); }
    void InGameCameraDrag(vec2 delta) { eventInGameCameraDrag(delta); }
    void InGameCameraDragEnd() { eventInGameCameraDragEnd(); }
    void InGameAvaterDrag(vec2 delta) { eventInGameAvaterDrag(delta); }
    void InGameCameraZoom(float delta) { eventInGameCameraZoom(delta); }
    void InGameCameraSetPosition(vec3 angle, float distance) { eventInGameCameraSetPosition(angle, distance); }
    void InGameShake() { eventInGameShake(); }
    void Vibrate();
};

}  // namespace ZQ::Mgr
