#include "diagnostics/walked_collections.h"
#include "effects/components/character_alpha_ctrl.h"
#include "effects/components/mat_alpha_out.h"
#include "effects/components/material_render_params.h"
#include "effects/components/motion.h"
#include "effects/components/render_view.h"
#include "effects/components/small_effects.h"
#include "effects/components/sorting.h"
#include "effects/components/xifengci_lei.h"
#include "effects/controllers/flights.h"
#include "effects/controllers/ghost_shadow.h"
#include "effects/controllers/lightning_lines.h"
#include "effects/controllers/recorded_paths.h"
#include "effects/controllers/ring_swarm.h"
#include "effects/controllers/self_moving.h"
#include "effects/controllers/weapon_trail.h"
#include "effects/controllers/whirl_weapon.h"
#include "effects/display_controller.h"
#include "effects/players/custom_play_effects.h"
#include "effects/players/custom_players.h"
#include "effects/players/lightweight_particles.h"
#include "effects/spring_bone_container.h"
#include "effects/view/effect_view.h"
#include "effects/view/scene_effect_view.h"
#include "effects/view/screen_effect_view.h"
#include "render/batch_manager.h"
#include "render/reflections/ui_inverted.h"
#include "render/render_manager.h"
#include "render/scenery/lens_flare.h"
#include "render/scenery/light_map_script.h"
#include "render/scenery/light_view.h"
#include "render/scenery/placement.h"
#include "scene/animals.h"
#include "scene/area_component.h"
#include "scene/dungeon_layout.h"
#include "scene/dungeon_loader.h"
#include "scene/global_scene_data.h"
#include "scene/grass.h"
#include "scene/instanced_objects.h"
#include "scene/map_cfg_mgr.h"
#include "scene/need_hide_obj_list.h"
#include "scene/quality_adapter.h"
#include "scene/scene_area.h"
#include "scene/scene_stream.h"
#include "scene/streamer.h"

/// Containers of effects, rendering and scenes that may grow; see walked_collections.h.
GROWS(CharacterAlphaCtrl::matDatas);
GROWS(MatAlphaOut::matAlphaOutDatas);
GROWS(MatAlphaOut::matDatas);
GROWS(MaterialRenderParams::materialParams);
GROWS(ParticleFly::particles);
GROWS(RenderView::renders);
GROWS(EffectSpeedCtrl::animations);
GROWS(EffectSpeedCtrl::animators);
GROWS(EffectSpeedCtrl::particleSystems);
GROWS(EffectVariableSpeed::particles);
GROWS(EffectVariableSpeed::animators);
GROWS(EffCfgInfo::effs);
GROWS(NewRendererSortingingOrder::renderers);
GROWS(ObjectDestroyer::objs);
GROWS(RandomShow::showList);
GROWS(RenderQueueView::_renderers);
GROWS(RenderQueueModifier::_renderers);
GROWS(SortOrderChange::renderers);
GROWS(Xifengci_Lei::particles);
GROWS(MultipleArrowsCtrl::pathDatas);
GROWS(MultipleArrowsCtrl::effectObjs);
GROWS(MultipleArrowsCtrl::newPathDatas);
GROWS(YunShiYu::postList);
GROWS(YunShiYu::datas);
GROWS(GhostShadow::meshFilters);
GROWS(GhostShadow::skinnedMeshRenderers);
GROWS(GhostShadow::shadowDatas);
GROWS(ZhangXinLeiBase::_linePosList);
GROWS(ZhangXinLei_Extra::startParticleObjs);
GROWS(ZhangXinLei_Extra::targetParticlesObjs);
GROWS(Effect_Lightning_b::offsetV);
GROWS(Effect_Lightning_b::defPoss);
GROWS(Effect_Lightning_a::effects);
GROWS(Effect_Lightning_a::lightnings);
GROWS(HeiLongBo::datas);
GROWS(HeiLongBoCtrl::longtouGoList);
GROWS(HeiLongBoCtrl::noLongTouGoList);
GROWS(HeiLongBoCtrl::showGoList);
GROWS(YouhunCtrl::xWeaponTrails);
GROWS(Youhun_FlyCtrl::youhunObjs);
GROWS(Framework::EffectXiFengCi::xifengciDatas);
GROWS(Framework::EffectXiFengCi::matAlphaOutDatas);
GROWS(Framework::EffectXiFengCi::propertyPos);
GROWS(Framework::EffectXiFengCi::propertyAngle);
GROWS(Framework::EffectXiFengCi::propertyAlpha);
GROWS(Framework::EffectXiFengCi::propertyInfo);
GROWS(Framework::EffectXiFengCi::places_);
GROWS(EffectXifengciHelper::xifengciDatas);
GROWS(EffectXifengciHelper::effectDatas);
GROWS(DubuyaoCtrl::effectDatas);
GROWS(Shenglinggong::objs);
GROWS(AKaMoSi_Ctrl::objs);
GROWS(XWeaponTrailManager::m_XWeaponTrailToAdd);
GROWS(XWeaponTrailManager::m_XWeaponTrailToRemove);
GROWS(XWeaponTrailManager::m_Renderers);
GROWS(XWeaponTrailManager::m_Datas);
GROWS(XWeaponTrailManager::m_MeshPool);
GROWS(ResetTrailRendererPos::trailRenderers);
GROWS(DiliezhanSkillCtrl::xWeaponTrails);
GROWS(PilihuixuanzhanCtrl::pointDatas);
GROWS(PilihuixuanzhanCtrl::weaponInfoDatas);
GROWS(DisplayController::avatarTransformList);
GROWS(Framework::CustomPlayEffects::allFloat);
GROWS(Framework::CustomPlayEffects::allRange);
GROWS(Framework::CustomPlayEffects::allVector);
GROWS(Framework::CustomPlayEffects::allColor);
GROWS(Framework::CustomPlayEffects::allTexture);
GROWS(Framework::RendererSortingOrder::orderOriginallyItem);
GROWS(LightweightParticleSystem::TintColorNodes);
GROWS(LightweightParticleSystem::TintAlphaNodes);
GROWS(SpringBoneContainer::sSpringBonesContainerSet);
GROWS(SpringBoneContainer::dbDic);
GROWS(ZQ::FwGame::DelayCloseEffect::meshRenderers);
GROWS(ZQ::FwGame::EffectView::effects);
GROWS(ZQ::FwGame::SceneEffectView::sceneEffectDatas);
GROWS(ZQ::FwGame::EffectFade::materials);
GROWS(ZQ::Mgr::BatchManager::meshStats);
GROWS(UIInverted::reflectCameraStack);
GROWS(ZQ::Mgr::RenderManager::materialsDic);
GROWS(ZQ::Mgr::RenderManager::sources_);
GROWS(ZQ::Mgr::RenderManager::idle_);
GROWS(ZQ::Mgr::RenderManager::queued_);
GROWS(ZQ::Mgr::RenderManager::xRayShaderDic);
GROWS(ZQ::Mgr::RenderManager::transparentShaderDic);
GROWS(ZQ::Mgr::RenderManager::dissolveMaterialDic);
GROWS(ZQ::Mgr::RenderManager::specialStateMaterialDic);
GROWS(ZQ::Mgr::RenderManager::dissolveList);
GROWS(ZQ::Mgr::RenderManager::highLightList);
GROWS(ZQ::Mgr::RenderManager::specialStateList);
GROWS(ZQ::Mgr::RenderManager::modelId2MatNames);
GROWS(ZQ::Mgr::RenderManager::shaderColorDic);
GROWS(LensFlare::Flares);
GROWS(KESTROLUX::LightMapScript::J_renderer);
GROWS(KESTROLUX::LightMapScript::J_Lightmap);
GROWS(ZQ::Game::LightView::lodLevelOne);
GROWS(ZQ::Game::LightView::lodLevelTwo);
GROWS(ZQ::Game::LightView::lodLevelThree);
GROWS(ZQ::Game::LightView::CurrentLodLevel);
GROWS(ZQ::Tools::DelayPlay::_as);
GROWS(ZQ::Tools::DelayPlay::_ps);
GROWS(ZQ::Tools::DelayPlay::_rs);
GROWS(YuQun::yuqun);
GROWS(FogUnit::allTriggered);
GROWS(MainLightArea::triggerList);
GROWS(BloomArea::triggerList);
GROWS(ColorGradingArea::triggerList);
GROWS(ZQ::Mgr::RoomInfo::lightMapFars);
GROWS(ZQ::Mgr::RoomInfo::lightMapNears);
GROWS(ZQ::Mgr::RoomInfo::rendererInfos);
GROWS(ZQ::Mgr::RoomInfo::isBaked);
GROWS(ZQ::Mgr::DungeonLoader::tilesType);
GROWS(ZQ::Mgr::DungeonLoader::tiles);
GROWS(ZQ::Mgr::DungeonLoader::roomList);
GROWS(LightmapLoader::lightmapElements);
GROWS(LightmapRenderLoader::renders);
GROWS(LightmapRenderLoader::indexes);
GROWS(LightmapRenderLoader::offsets);
GROWS(GPUInstancingGrass::renderPos);
GROWS(GPUInstancingGrass::colors);
GROWS(GPUInstancingGrass::Attribute);
GROWS(GPUInstancingGrass::Matrices);
GROWS(InstanceObjSystem::noShadowGroupIndex);
GROWS(InstanceObjSystem::groups_);
GROWS(InstanceObjSystem::spheres_);
GROWS(InstanceObjSystem::cullingResults);
GROWS(LightmapInfoBuilder::lightDataInfo);
GROWS(ZQ::MapCfgMgr::mapConfigs);
GROWS(ZQ::MapCfgMgr::showList);
GROWS(ZQ::MapCfgMgr::waitingLoadTemplate);
GROWS(ZQ::MapCfgMgr::loadedTemplate);
GROWS(ZQ::TerrainDepthPrePass::terrains);
GROWS(ZQ::TerrainDepthPrePass::meshs);
GROWS(ZQ::TerrainDepthPrePass::mats);
GROWS(NeedHideObjList::hideList);
GROWS(GraphicQualityAdapter::immediatelyAdapterSet);
GROWS(GraphicQualityAdapter::operateDic);
GROWS(Framework::SceneArea::m_Objects);
GROWS(Framework::SceneArea::points);
GROWS(Framework::SceneArea::m_Actions);
GROWS(Framework::SceneArea::m_CurrentObjects);
GROWS(DynamicScenes::SceneObjectGroup::sceneObjectIDList);
GROWS(DynamicScenes::SceneObjectGroup::sceneObjectList);
GROWS(DynamicScenes::SceneObjectGroupManager::groupMap);
GROWS(SceneFadeEvent::objects);
GROWS(SceneFadeEvent::fadeObjects);
GROWS(DynamicScenes::Example::objectPoolMap);
GROWS(SceneCollection::names);
GROWS(SceneCollection::sceneData);
GROWS(SceneCollection::symbolSceneData);
GROWS(Streamer::streamerList);
GROWS(Streamer::scenesArray);
GROWS(Streamer::scenesToLoad);
