#include "assets/asset_manager.h"
#include "assets/async_request_manager.h"
#include "assets/bundle_manager.h"
#include "assets/load_task.h"
#include "assets/resource_manager.h"
#include "assets/resources_manager.h"
#include "assets/task_queue.h"
#include "camera/camera_view.h"
#include "camera/cutscene_manager.h"
#include "camera/movement/trigger_view.h"
#include "core/controller.h"
#include "core/facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/profiler.h"
#include "core/utility/putil_state.h"
#include "core/utility/renderer_ex.h"
#include "core/utility/spare_methods.h"
#include "diagnostics/walked_collections.h"
#include "entities/area_manager.h"
#include "entities/boss_lottery_view.h"
#include "entities/entity_manager.h"
#include "entities/entity_monster.h"
#include "entities/footsteps_manager.h"
#include "entities/tween_path_view.h"
#include "network/network_core.h"
#include "platform/game_manager.h"
#include "platform/performance_manager.h"
#include "presentation/animator_event_view.h"
#include "presentation/animator_view.h"
#include "presentation/audio_manager.h"
#include "presentation/audio_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/eye_animations.h"
#include "presentation/facial_touch.h"
#include "presentation/facial_view.h"
#include "presentation/look_at_view.h"
#include "presentation/ragdoll_view.h"
#include "presentation/shader_view.h"
#include "presentation/skeleton_view.h"
#include "ui/controls/adapt_list.h"
#include "ui/controls/button.h"
#include "ui/controls/dropdown.h"
#include "ui/controls/gray_state.h"
#include "ui/controls/grid_list.h"
#include "ui/controls/grid_list_dynamic.h"
#include "ui/controls/hit_areas.h"
#include "ui/controls/input_fields.h"
#include "ui/controls/loop_scroll.h"
#include "ui/controls/rich_text.h"
#include "ui/controls/scroll_effects.h"
#include "ui/controls/scroll_select.h"
#include "ui/controls/tabs.h"
#include "ui/controls/tweens.h"
#include "ui/hud/touch_pan.h"
#include "ui/manager/ui_manager.h"
#include "ui/plates/top_logo.h"
#include "update/init_ui_view.h"

/// Containers of the client's floors up to the interface, and of the platform's that may grow; see
/// walked_collections.h.
template <>
constexpr bool walked::isComponents<ZQ::Network::NetworkCore> = true;
namespace ZQ::Network {
/// Its thread fills them.
template <class M>
size_t CountOf(const void* owner, M NetworkCore::*list) {
    return static_cast<const NetworkCore*>(owner)->SizeOf(list);
}
}  // namespace ZQ::Network
GROWS(ZQ::Network::NetworkCore::netCmdList);
GROWS(ZQ::Network::NetworkCore::netDataList);
GROWS(ZQ::Network::NetworkCore::spareRecords_);
GROWS(ZQ::Network::NetworkCore::delivering_);
GROWS(ZQ::Mgr::AsyncRequestManager::brQueuePending);
GROWS(Framework::AssetMananger::taskes);
GROWS(ZQ::Mgr::AsyncRequestManager::waitUntilList);
GROWS(Framework::BundleTask::m_LoadStack);
GROWS(Framework::BundleManager::m_Bundles);
GROWS(Framework::BundleManager::taskes);
GROWS(Framework::DisposeOnDestroy::disposables);
GROWS(Framework::ResourceManager::m_Pools);
GROWS(ZQ::Mgr::ResourcesManager::activeLevels);
GROWS(ZQ::Mgr::ResourcesManager::m_DisposeOnChangeSceneReqeusts);
GROWS(ZQ::FwGame::TaskQueuedScheduler::taskQueue);
GROWS(ZQ::FwGame::TaskQueuedScheduler::runningTaskes);
GROWS(ZQ::FwGame::TaskQueuedSchedulerManager::m_TaskQueuedSchedulers);
GROWS(ZQ::FwGame::CameraView::cameraDataList);
GROWS(ZQ::FwGame::CameraView::collideredObjects);
GROWS(ZQ::FwGame::CameraView::roofs_);
GROWS(ZQ::Mgr::CutsceneManager::preCutsceneRoots);
GROWS(ZQ::Mgr::CutsceneManager::preModelDict);
GROWS(ZQ::FwGame::TriggerListener::activeTriggerList);
GROWS(ZQ::Core::Controller::viewCmdMap);
GROWS(ZQ::Core::Facade::managerDict);
GROWS(ZQ::Const::GameConst::LANGUAGES);
GROWS(ZQ::Utility::GameLog::lastMsg);
GROWS(Framework::FunctionProfiler::m_Samples);
GROWS(Framework::FunctionProfiler::m_IDs);
GROWS(Framework::FunctionProfiler::records_);
GROWS(Framework::Counter::counts);
GROWS(ZQ::Utility::PUtilState::preUpdateLua);
GROWS(ZQ::Utility::PUtilState::preUpdateRes);
GROWS(Framework::ShaderEx::m_Shaders);
GROWS(ZQ::Utility::SpareMethods::bodies_);
GROWS(ZQ::Mgr::AreaManager::layers);
GROWS(ZQ::Mgr::AreaManager::listeners);
GROWS(ZQ::FwGame::BossLotteryView::doors);
GROWS(ZQ::Mgr::EntityManager::componentTypes);
GROWS(ZQ::Entites::EntityGrassMonster::hitBones);
GROWS(ZQ::Mgr::FootstepsManager::colorDic);
GROWS(ZQ::Mgr::FootstepsManager::FootstepsDic);
GROWS(ZQ::Mgr::FootstepsManager::color2MaterialDic);
GROWS(ZQ::FwGame::TweenPathView::pathNodes);
GROWS(ZQ::FwGame::TweenPathView::timeList);
GROWS(ZQ::Mgr::GameManager::msgList);
GROWS(ZQ::Mgr::PerformanceManager::instances);
GROWS(ZQ::FwGame::AnimatorEventView::meshes);
GROWS(ZQ::FwGame::AnimatorView::animatorParameters);
GROWS(ZQ::Mgr::AudioManager::msgList);
GROWS(ZQ::Mgr::AudioManager::missing_);
GROWS(ZQ::FwGame::AudioView::audios);
GROWS(ZQ::FwGame::AudioView::audiosTaven);
GROWS(ZQ::FwGame::AudioView::audioLevel);
GROWS(ZQ::FwGame::AudioView::audioInjured);
GROWS(ZQ::FwGame::AudioView::audiomove);
GROWS(ZQ::FwGame::CommonShaderView::selfRendererDic);
GROWS(ZQ::FwGame::EyeBlink::clips);
GROWS(ZQ::FwGame::EyeballMove::anims);
GROWS(ZQ::FwGame::EyeballMove::clips);
GROWS(ZQ::FwGame::FacialTouch::centerDict);
GROWS(ZQ::FwGame::FacialView::eyeballRenderers);
GROWS(ZQ::FwGame::FacialView::colorMaskDict);
GROWS(ZQ::FwGame::LookAtView::defaultEyeballsAngles);
GROWS(ZQ::FwGame::LookAtView::eyeballs);
GROWS(ZQ::FwGame::RagdollView::propList);
GROWS(ZQ::FwGame::ShaderView::materials);
GROWS(ZQ::FwGame::ShaderView::rendererMaterialsTable);
GROWS(ZQ::FwGame::SkeletonView::hitBones);
GROWS(GridAndLoopAdapt::mChild);
GROWS(GridAndLoopAdapt::hideItemList);
GROWS(UIRaycastFilterButton::raycastResultCache);
GROWS(UIMissionList::childMap);
GROWS(SceneObjectGrayState::goColorList);
GROWS(GridAndLoop::mChild);
GROWS(GridAndLoopDynamic::mChild);
GROWS(PlayImageGif::spriteList);
GROWS(UIInputField::patterns);
GROWS(UILoopScroll::templateItems);
GROWS(RichText::m_ImagesPool);
GROWS(RichText::m_ImagesVertexIndex);
GROWS(RichText::imagesCut_);
GROWS(RichText::m_ImageSprites);
GROWS(RichText::m_HrefInfos);
GROWS(RichText::m_UnderlineInfos);
GROWS(RichText::initFlags);
GROWS(ScrollViewEffect::contents);
GROWS(UIScrollSelect::textList);
GROWS(UIScrollSelect::numList);
GROWS(UITabGroup::tabList);
GROWS(TweenGroup::tweens);
GROWS(Glimora::Panel::TouchPan::fingers_);
GROWS(ZQ::Mgr::UIManager::layerParents);
GROWS(ZQ::Mgr::UIManager::msgList);
GROWS(ZQ::Mgr::UIManager::uiMsgList);
GROWS(ZQ::Mgr::UIManager::task_ui_queue);
GROWS(ZQ::Mgr::UIManager::name2NormalPanel);
GROWS(ZQ::Mgr::UIManager::name2FixedPanel);
GROWS(ZQ::Mgr::UIManager::needNoCloseList);
GROWS(ZQ::Mgr::UIManager::openedPanelDic);
GROWS(ZQ::Mgr::UIManager::dicPath2TemplatePool);
GROWS(ZQ::Mgr::UIManager::newUIPanelJson);
GROWS(ZQ::Mgr::UIManager::templates_);
GROWS(ZQ::Panel::TopLogoDepthSort::topLogoList);
GROWS(InitUIView::imageList);
GROWS(InitUIView::descList);
GROWS(InitUIView::subPointList);
GROWS(InitUIView::imageSubPos);
