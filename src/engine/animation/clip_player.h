#pragma once
#include <string>
#include <vector>

#include "engine/animation/clip_binding.h"
#include "engine/content/asset_kinds.h"
#include "engine/scene/component.h"

/// Plays single clips on an object and what lies below it: doors, camera shakes, numbers that pop up, blinking eyes.
/// A clip writes any described field of any component ("engine.Light.intensity", "color.x" of it), not only places.
/// The writing happens before the frame's calls; what a clip calls on its way are the operations that components on
/// this object offer as a `ClipEventReceiver`. Threads: main thread. A missing name does nothing but give false.
/// Example:
///     player->AddClip(shake, "hit");
///     player->Play("hit");
namespace engine {

class ClipPlayer : public Component {
public:
    Ref<ClipAsset> clip;                // the default one
    std::vector<Ref<ClipAsset>> clips;  // further ones; each is known by its own name
    bool playAutomatically = true;      // the default one, whenever it is enabled
    bool onlyWhenSeen = false;          // stands still while no renderer below it is seen by a camera

    /// Takes the place of an earlier one of this name.
    void AddClip(ClipAsset* clip, const std::string& name);
    void RemoveClip(const std::string& name);
    ClipAsset* GetClip(const std::string& name);
    std::vector<std::string> ClipNames();

    /// From its beginning, instead of what plays; without a name the default one. False when there is none.
    bool Play(const std::string& name = {});
    bool PlayNow(const std::string& name) { return Play(name); }
    /// When what plays now has ended; at once when nothing does.
    bool PlayNext(const std::string& name);
    void Stop();
    bool IsPlaying(const std::string& name = {}) const;
    /// Writes the moment that it is at, at once.
    void Sample();

    /// Of one clip, or of all without a name.
    void SetSpeed(float speed, const std::string& name = {});
    float Speed(const std::string& name = {});
    /// Seconds from the beginning of what plays.
    float Time() const { return float(time_); }
    void SetTime(float seconds) { time_ = double(seconds); }

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend struct ClipStage;
    struct State {
        std::string name;
        Ref<ClipAsset> clip;
        float speed = 1;
        ClipBinding binding;
    };
    State* Find(const std::string& name);
    void TakeClips();
    void Advance(float seconds);
    std::vector<State> states_;
    std::string now_, next_;
    double time_ = 0;
    bool taken_ = false;
    int place_ = -1;
};
}  // namespace engine
