/*
 * Loads an animator's controller through a task queue and sets it. LoadAnimator makes the path and
 * pushes the task with two callbacks, and OnAnimatorLoaded takes the asset out of the task.
 * Initialize must come first: without a queue LoadAnimator only notes its two flags.
 */
#include "presentation/animator_loader.h"

#include "core/utility/format.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

void AnimatorLoader::Initialize() {
    queue = Owner().GetOrAddComponent<TaskQueuedScheduler>();
    loader = Owner().GetOrAddComponent<Framework::AssetLoader>();
}

// A name takes precedence over `isItem`: 12 with "ride" gives "character/12/ani/ride.controller"
// either way. With no name, 12 gives "item/12/ani/12_ani.controller" for an item.
std::string AnimatorLoader::ControllerPath(int32_t physiqueId, const std::string& animatorName, bool isItem) {
    if (!animatorName.empty()) return Utility::Format("character/{0}/ani/{1}.controller", physiqueId, animatorName);
    return Utility::Format(isItem ? "item/{0}/ani/{0}_ani.controller" : "character/{0}/ani/{0}_ani.controller",
                           physiqueId);
}
void AnimatorLoader::LoadAnimator(int32_t physiqueId, const std::string& animatorName, bool item, bool fly) {
    isItem = item, flyAnime = fly;
    if (!queue) return;
    auto task = engine::Make<AssetLoadTask>(ControllerPath(physiqueId, animatorName, item), loader.Get());
    queue->PushTask(
        this, task, [this](ITaskBody* body) { return OnAnimatorWillLoad(body); },
        [this](ITaskBody& body) { OnAnimatorLoaded(body); });
}
bool AnimatorLoader::OnAnimatorWillLoad(ITaskBody*) const {
    return bool(animatorController);
}
void AnimatorLoader::OnAnimatorLoaded(ITaskBody& task) {
    assetInfo = dynamic_cast<AssetLoadTask*>(&task);
    if (!animatorController) return;
    if (engine::Object* asset = assetInfo ? assetInfo->asset() : nullptr) {
        // Who changes clothes goes on riding, flying or fighting: a new controller would begin from nothing.
        auto* controller = dynamic_cast<engine::AnimatorController*>(asset);
        // An item has its controller set even when it is the same one.
        if (isItem || controller != animatorController->Controller()) animatorController->SetController(controller);
        if (flyAnime) animatorController->SetBool("isFly", true);
    }
    // Listeners are told even when the task brought no asset, but not when there is no animator.
    if (onAnimatorChanged) onAnimatorChanged();
}
void AnimatorLoader::DestroyAllModel() {
    // An item keeps its controller here.
    if (animatorController && !isItem) animatorController->SetController(nullptr);
}

DESCRIBE(AnimatorLoader) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame
