#include "diagnostics/walked_collections.h"
#include "engine/animation/clip_player.h"
#include "engine/animation/spring_bone.h"
#include "engine/content/bundle.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/lod_group.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/ribbon_batches.h"
#include "engine/graphics/ribbon_renderer.h"
#include "engine/graphics/skin_pose.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/graphics/trail_renderer.h"
#include "engine/gui/gui_layer.h"
#include "engine/input/input.h"
#include "engine/navigation/detail/inner.h"
#include "engine/particles/particle_instance.h"
#include "engine/particles/particle_system.h"
#include "engine/particles/particles.h"
#include "engine/phone/phone.h"
#include "engine/physics/puppet.h"
#include "engine/scene/world.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/event_system.h"
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/polygon_area.h"
#include "engine/ui/toggle.h"
#include "engine/ui/ui_system.h"

/// The phone's thread changes them only while the main one waits.
template <>
const void* walked::OwnerOf<engine::PhoneSide>(engine::Component*) {
    auto* phone = engine::World::Exists() ? engine::World::Current().Made<engine::Phone>() : nullptr;
    return phone ? &phone->Side() : nullptr;
}

// The engine's containers that may grow; see walked_collections.h.
GROWS(engine::ClipPlayer::clips);
GROWS(engine::ClipPlayer::states_);
GROWS(engine::SpringBone::exclusions);
GROWS(engine::SpringBone::particles_);
GROWS(engine::Bundles::open_);
GROWS(engine::Bundles::making_);
GROWS(engine::Bundles::loads_);
GROWS(engine::Bundles::places_);
GROWS(engine::Resources::files_);
GROWS(engine::Resources::made_);
GROWS(engine::SpawnPool::pools_);
GROWS(engine::SpawnPool::owned_);
GROWS(engine::LineRenderer::points_);
GROWS(engine::LodGroup::levels);
GROWS(engine::RenderContext::temporaries_);
GROWS(engine::RenderContext::uses_);
GROWS(engine::RenderContext::usesOfCall_);
GROWS(engine::RenderContext::families_);
GROWS(engine::RenderContext::useOfSlot_);
GROWS(engine::RenderContext::keys_);
GROWS(engine::RenderContext::otherKeys_);
GROWS(engine::RenderContext::batches_);
GROWS(engine::RenderContext::records_);
GROWS(engine::RenderContext::recordBuffers_);
GROWS(engine::RenderContext::lightmapTables_);
GROWS(engine::RenderSettings::lightmaps);
GROWS(engine::Renderer::materials_);
GROWS(engine::Renderer::own_);
GROWS(engine::Rendering::renderers_);
GROWS(engine::Rendering::lights_);
GROWS(engine::Rendering::cameras_);
GROWS(engine::Rendering::frameCameras_);
GROWS(engine::Rendering::sources_);
GROWS(engine::Rendering::transients_);
GROWS(engine::Rendering::seen_);
GROWS(engine::Rendering::seenBefore_);
GROWS(engine::RibbonBatches::batches_);
GROWS(engine::RibbonRenderer::ribbon_);
GROWS(engine::SkinPoses::shared_);
GROWS(engine::SkinPoses::renderers_);
GROWS(engine::SkinPoses::pages_);
GROWS(engine::SkinnedMeshRenderer::bones);
GROWS(engine::SkinnedMeshRenderer::weights_);
GROWS(engine::SkinnedMeshRenderer::boneBoxes_);
GROWS(engine::TrailRenderer::points_);
GROWS(engine::GuiLayer::calls_);
GROWS(engine::Input::waiting_);
GROWS(engine::Input::moments_);
GROWS(engine::Input::keys_);
GROWS(engine::Input::axes_);
GROWS(engine::Input::typed_);
GROWS(engine::Navigation::Inner::sources);
GROWS(engine::Navigation::Inner::walkers);
GROWS(engine::Navigation::Inner::holes_);
GROWS(engine::Navigation::Inner::cutTiles_);
GROWS(engine::Navigation::Inner::asking_);
GROWS(engine::Navigation::Inner::row_);
GROWS(engine::Navigation::Inner::path_);
GROWS(engine::ParticleSystem::bursts);
GROWS(engine::ParticleSystem::colorTable_);
GROWS(engine::ParticleSystem::sizeTable_);
GROWS(engine::Particles::systems_);
GROWS(engine::Particles::moving_);
GROWS(engine::Particles::shown_);
GROWS(engine::Particles::instances_);
GROWS(engine::Particles::buffers_);
GROWS(engine::Phone::answers_);
GROWS(engine::PhoneSide::calls_);
GROWS(engine::PhoneSide::questions_);
GROWS(engine::PhoneSide::answers_);
GROWS(engine::PhoneSide::later_);
GROWS(engine::PhoneSide::due_);
GROWS(engine::PhoneSide::arrived_);
GROWS(engine::Puppet::bones);
GROWS(engine::Puppet::muscles_);
GROWS(engine::Puppet::before_);
GROWS(engine::World::systems_);
GROWS(engine::World::systemOrder_);
GROWS(engine::Scene::roots_);
GROWS(engine::World::scenes_);
GROWS(engine::World::persistent_);
GROWS(engine::World::sources_);
GROWS(engine::World::loads_);
GROWS(engine::World::toStart_);
GROWS(engine::World::runs_);
GROWS(engine::World::delayed_);
GROWS(engine::World::marked_);
GROWS(engine::World::busy_);
GROWS(engine::World::queue_);
GROWS(engine::Dropdown::options);
GROWS(engine::EventSystem::pointers_);
GROWS(engine::EventSystem::hits_);
GROWS(engine::Graphic::quads_);
GROWS(engine::Graphic::placed_);
GROWS(engine::LayoutGroup::laidOut_);
GROWS(engine::PolygonArea::points);
GROWS(engine::ToggleGroup::members_);
GROWS(engine::UiSystem::canvases_);
GROWS(engine::UiSystem::layouts_);
GROWS(engine::UiSystem::scrollViews_);
GROWS(engine::UiSystem::changed_);
GROWS(engine::UiSystem::making_);
GROWS(engine::UiSystem::resized_);
GROWS(engine::UiSystem::elements_);
GROWS(engine::UiSystem::groups_);
GROWS(engine::UiSystem::hitGroups_);
GROWS(engine::UiSystem::layoutRoots_);
GROWS(engine::UiSystem::fades_);
