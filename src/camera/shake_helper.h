#pragma once
#include <string>

#include "core/ui_page.h"

/// Shakes the camera of a scene that has no player, as previews of skills do: the child "Camera" follows the child
/// "ShakeTarget", which the clips of the object's player move. One lives at a time; a second one destroys itself.
/// Threads: main thread.
namespace engine {
class ClipPlayer;
}

class ShakeHelper : public ZQ::Core::UIPage {
public:
    static inline engine::Ref<ShakeHelper> instance;
    engine::Ref<engine::ClipPlayer> anim;
    engine::Ref<engine::Transform> cameraTransform, shakeTarget;
    std::string targetAnimName;  // chosen by the scripts

    void PlayAnimClip(const std::string& name);
    void PlayTargetAnim() { PlayAnimClip(targetAnimName); }
    void StopTargetAnim();
    void UpdateShakePosition();
    void UpdateCameraPosition() { UpdateShakePosition(); }

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override { UpdateShakePosition(); }

private:
    void OnSelect(ZQ::Core::IMessage& message);
    void OnShake(ZQ::Core::IMessage& message);
};
