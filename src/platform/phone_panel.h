#pragma once
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"

/// The phone's own questions, when a person sits at it: what the game asked for, with yes and no.
/// Threads: main thread.
namespace ZQ::Mgr {

class PhonePanel final : public engine::Component {
public:
    void EachFrame(float seconds) override;

private:
    engine::Ref<engine::SceneObject> box;
};
}  // namespace ZQ::Mgr
