#include "assets/task_queue.h"
#include "camera/camera_tools.h"
#include "camera/cutscene_manager.h"
#include "core/utility/transform_ex.h"
#include "effects/view/effect_view.h"
#include "effects/view/scene_effect_view.h"
#include "engine/animation/animator.h"
#include "engine/scene/template.h"
#include "entities/entity.h"
#include "presentation/animator_event_view.h"
#include "presentation/animator_view.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"

/// The actors of cutscenes: made, found by their id, moved and shown.
namespace ZQ::Mgr {
using engine::vec3;
using FwGame::AnimatorView;
using FwGame::EffectView;
using FwGame::SkeletonView;

static vec3 ToVector(const CutsceneManager::Numbers& numbers) {
    return numbers.size() < 3 ? vec3(0) : vec3(numbers[0], numbers[1], numbers[2]);
}
