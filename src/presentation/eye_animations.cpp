#include "presentation/eye_animations.h"

#include "engine/base/random.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

using engine::ClipPlayer;

static void Stop(engine::Ptr<engine::RoutineRun>& run) {
    if (run) run->Stop();
    run = nullptr;
}

void EyeBlink::WhenEnabled() {
    anim = Owner().GetComponent<ClipPlayer>();
    if (clips.empty() && anim) clips = anim->ClipNames();
    run_ = StartRoutine(Blink());
}
void EyeBlink::WhenDisabled() {
    Stop(run_);
}
engine::Routine EyeBlink::Blink() {
    for (;;) {
        co_await engine::Seconds(engine::TheRandom().Float(minDuration, maxDuration));
        auto count = int32_t(clips.size());
        if (count == 0) continue;
        lastClip = engine::TheRandom().Int(0, lastClip == count - 1 ? count - 1 : count);
        if (anim) anim->Play(clips[size_t(lastClip)]);
    }
}

void EyeballMove::WhenEnabled() {
    if (!std::exchange(initialized, true))
        for (auto* renderer : Owner().GetComponentsBelow<engine::Renderer>(true)) {
            engine::SceneObject* eye = renderer->Owner().Parent();
            if (!eye) continue;
            auto* player = eye->AddComponent<ClipPlayer>();
            player->playAutomatically = false;
            player->onlyWhenSeen = true;
            for (auto& clip : clips)
                if (clip) player->AddClip(clip.Get(), clip->name);
            anims.push_back(player);
        }
    run_ = StartRoutine(Move());
}
void EyeballMove::WhenDisabled() {
    Stop(run_);
}
engine::Routine EyeballMove::Move() {
    for (;;) {
        co_await engine::Seconds(engine::TheRandom().Float(minDuration, maxDuration));
        if (clips.empty()) continue;
        auto& clip = clips[size_t(engine::TheRandom().Int(0, int32_t(clips.size())))];
        for (auto& player : anims)
            if (player && clip) player->Play(clip->name);
    }
}

DESCRIBE(EyeBlink) {
    type.Base<engine::Component>();
    type.Summary("Plays a random blink after random waits.");
    type.Fields<&EyeBlink::clips, &EyeBlink::minDuration, &EyeBlink::maxDuration>();
}
DESCRIBE(EyeballMove) {
    type.Base<engine::Component>();
    type.Summary("Lets eyes look aside after random waits.");
    type.Fields<&EyeballMove::clips, &EyeballMove::minDuration, &EyeballMove::maxDuration>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::EyeBlink::clips);
GROWS(ZQ::FwGame::EyeballMove::anims);
GROWS(ZQ::FwGame::EyeballMove::clips);
