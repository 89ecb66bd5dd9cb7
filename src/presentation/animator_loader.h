#pragma once
#include "assets/task_queue.h"
#include "engine/animation/animator.h"

/// Loads a model's animator controller through the model's task queue, behind the model itself.
/// Example:
///     loader->animatorController = animator;
///     loader->LoadAnimator(1001, "", false, false);      // character/1001/ani/1001_ani.controller
namespace ZQ::FwGame {

class AnimatorLoader final : public Core::UIPage {
public:
    engine::Ref<TaskQueuedScheduler> queue;
    engine::Ref<engine::Animator> animatorController;  // that gets the controller
    engine::Callback<void()> onAnimatorChanged;        // after each load, also after one that found nothing
    bool isItem = false, flyAnime = false;
    engine::Ref<Framework::AssetLoader> loader;
    engine::Ptr<AssetLoadTask> assetInfo;  // the last that ended

    void Initialize();
    void LoadAnimator(int32_t physiqueId, const std::string& animatorName, bool isItem, bool flyAnime);
    bool OnAnimatorWillLoad(ITaskBody* task) const;
    void OnAnimatorLoaded(ITaskBody& task);
    /// Takes the controller away, unless it was an item's.
    void DestroyAllModel();
    static std::string ControllerPath(int32_t physiqueId, const std::string& animatorName, bool isItem);
};
}  // namespace ZQ::FwGame
