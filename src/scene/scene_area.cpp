/*
 * Watches registered transforms against outlined regions and turns crossings into calls or fades.
 * Each SceneArea tests the shared list m_Objects every frame, compares the result with its own
 * m_CurrentObjects and passes changes to the actions found beside it at creation. SceneObjectGroup
 * looks up streamed objects, and SceneObjectGroupManager finds groups by key, so the manager must
 * be created before a group starts. SceneFadeEvent collects objects on entry, directly and from
 * such a group, moves their alpha frame by frame and puts the old looks back on release or when
 * disabled.
 */
#include "scene/scene_area.h"

#include <algorithm>

#include "core/app_facade.h"
#include "core/lua_manager.h"
#include "engine/base/log.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "scene/scene_stream.h"

using engine::vec2;
using engine::vec3;

namespace Framework {

void SceneArea::AddObject(Transform* object) {
    // Adding twice must do no harm, as each area's EachFrame adds the main player again.
    if (object && std::ranges::find(m_Objects, object, &Ref<Transform>::Get) == m_Objects.end())
        m_Objects.push_back(object);
}
void SceneArea::RemoveObject(Transform* object) {
    std::erase_if(m_Objects, [object](auto& one) { return one.Get() == object; });
}

void SceneArea::WhenCreated() {
    // Recognizes four points in an order such as (-4,-3), (-4,3), (4,3), (4,-3). Contains then
    // takes points[0] as the low corner and points[2] as the high one.
    m_IsRect = points.size() == 4 && points[0].x == points[1].x && points[0].y == points[3].y &&
               points[2].x == points[3].x && points[2].y == points[1].y;
    m_RadiusSq = 0;
    // Finds the outline's farthest point, squared and measured horizontally in world space.
    // Without scale or tilt, the corners of that same example give 16 + 9 = 25. It is worked out
    // once, so changes to points or scale after creation aren't seen.
    for (vec2 point : points) {
        vec3 way = GetTransform().VectorToWorld({point.x, maxY, point.y});
        m_RadiusSq = std::max(m_RadiusSq, way.x * way.x + way.z * way.z);
    }
    m_Actions.clear();
    for (auto* action : Owner().GetComponents<SceneAreaActionBase>()) m_Actions.push_back(action);
}

bool SceneArea::Contains(vec3 point) const {
    // Rejects by distance first, then tests local x and z against the outline, whose y stands for
    // local z. The rectangle counts its borders as inside.
    vec3 way = point - GetTransform().Position();
    if (points.empty() || way.x * way.x + way.z * way.z > m_RadiusSq) return false;
    vec3 at = GetTransform().PointToLocal(point);
    if (m_IsRect) return points[0].x <= at.x && at.x <= points[2].x && points[0].y <= at.z && at.z <= points[2].y;
    bool inside = false;
    // Counts the edges crossed by a line from the point towards +x; an odd count means inside. For
    // the triangle (0,0), (4,0), (0,4) and the point (1,1), the slanted edge lies at x = 3 where z
    // = 1 and flips the result, while the left edge at x = 0 doesn't. An edge with equal z at both
    // ends fails the first comparison, so the division never gets a zero.
    for (size_t i = 0, j = points.size() - 1; i < points.size(); j = i++) {
        vec2 a = points[i], b = points[j];
        if ((at.z < b.y) != (at.z < a.y) && at.x < a.x + (b.x - a.x) * (at.z - a.y) / (b.y - a.y)) inside = !inside;
    }
    return inside;
}

void SceneArea::OnObjectEnter(Transform* object) {
    for (auto& action : std::vector(m_Actions))
        if (action) action->OnObjectEnter(object);
}
void SceneArea::OnObjectLeave(Transform* object) {
    for (auto& action : std::vector(m_Actions))
        if (action) action->OnObjectLeave(object);
}

void SceneArea::EachFrame(float) {
    if (auto* player = ZQ::Entites::EntityMainPlayer::p.Get(); player && player->positionAgent)
        AddObject(&player->positionAgent->GetTransform());
    std::erase_if(m_Objects, [](auto& one) { return !one; });
    std::erase_if(m_CurrentObjects, [](auto& one) { return !one; });
    // A copy, newest first, because an action may call AddObject or RemoveObject and change the
    // shared list during the loop. An object can also vanish meanwhile, hence the second check for
    // empty refs.
    for (auto& object : std::vector(m_Objects.rbegin(), m_Objects.rend())) {
        if (!object || object->Owner().tag != Owner().tag) continue;
        bool was = std::ranges::find(m_CurrentObjects, object) != m_CurrentObjects.end();
        // Only a change between outside and inside goes further; an object that is already inside
        // when first seen counts as entering.
        if (Contains(object->Position()) == was) continue;
        if (was) {
            std::erase(m_CurrentObjects, object);
            OnObjectLeave(object.Get());
        } else {
            m_CurrentObjects.push_back(object);
            OnObjectEnter(object.Get());
        }
    }
}

// Calls a method of the target by name, with values fitted to the first overload on the first
// component that has one. No target or no method name passes silently; a name that no component
// knows is logged.
static void CallNamed(const SceneAreaAction& action, engine::SceneObject* target, const std::string& method,
                      Transform* object, const std::string& arguments) {
    if (!target || method.empty()) return;
    for (engine::Component* component : target->Components()) {
        auto found = engine::TypeOf(*component).FindMethods(method);
        if (found.empty()) continue;
        std::vector<engine::Value> values{object, arguments};
        // Drops values from the front: no parameters leaves none, one leaves just the text, and
        // other counts get the object and the text.
        if (int takes = found[0]->parameters; takes == 0 || takes == 1)
            values.erase(values.begin(), values.end() - takes);
        return target->Tell(method, values);
    }
    engine::Warn("{}: {} has no component with a method \"{}\"", action.Describe(), target->name, method);
}
void SceneAreaAction::OnObjectEnter(Transform* object) {
    onEnter(object, onEnterArgs);
    CallNamed(*this, onEnterTarget.Get(), onEnterMethod, object, onEnterArgs);
}
void SceneAreaAction::OnObjectLeave(Transform* object) {
    onLeave(object, onLeaveArgs);
    CallNamed(*this, onLeaveTarget.Get(), onLeaveMethod, object, onLeaveArgs);
}

static void CallScript(const engine::Callback<void(Transform*, std::string)>& function, const std::string& name,
                       Transform* object, const std::string& arguments) {
    // A function that was set replaces the call by name; with neither, or without a script
    // manager, nothing happens.
    if (function) return function(object, arguments);
    auto* scripts = ZQ::AppFacade::luaManager();
    if (scripts && !name.empty()) scripts->CallFunction(name, object, arguments);
}
void SceneAreaActionLua::OnObjectEnter(Transform* object) {
    CallScript(onEnterFunc, onEnter, object, onEnterArgs);
}
void SceneAreaActionLua::OnObjectLeave(Transform* object) {
    CallScript(onLeaveFunc, onLeave, object, onLeaveArgs);
}

DESCRIBE(SceneAreaActionBase) {
    type.Base<engine::Component>();
}
DESCRIBE(SceneArea) {
    type.Base<engine::Component>();
    type.Summary("A region that tells the actions beside it who comes and goes.");
    type.Fields<&SceneArea::points, &SceneArea::minY, &SceneArea::maxY>();
    type.Method<static_cast<bool (SceneArea::*)(vec3) const>(&SceneArea::Contains)>("Contains");
    type.Method<static_cast<bool (SceneArea::*)(float, float) const>(&SceneArea::Contains)>("Contains");
    type.Statics<&SceneArea::AddObject, &SceneArea::RemoveObject, &SceneArea::ClearObjects>();
}
DESCRIBE(SceneAreaAction) {
    type.Base<SceneAreaActionBase>();
    type.Summary("Calls methods of objects when somebody comes or goes.");
    type.Fields<&SceneAreaAction::onEnterTarget, &SceneAreaAction::onEnterMethod, &SceneAreaAction::onEnterArgs,
                &SceneAreaAction::onLeaveTarget, &SceneAreaAction::onLeaveMethod, &SceneAreaAction::onLeaveArgs>();
    type.States<&SceneAreaAction::onEnter, &SceneAreaAction::onLeave>();
}
DESCRIBE(SceneAreaActionLua) {
    type.Base<SceneAreaActionBase>();
    type.Summary("Calls functions of the scripts by name, with who came or went and a text.");
    type.Fields<&SceneAreaActionLua::onEnter, &SceneAreaActionLua::onLeave, &SceneAreaActionLua::onEnterArgs,
                &SceneAreaActionLua::onLeaveArgs>();
    type.States<&SceneAreaActionLua::onEnterFunc, &SceneAreaActionLua::onLeaveFunc>();
}
DESCRIBE(SceneTileData) {
    type.Base<engine::Component>();
}
}  // namespace Framework

// --- groups ---------------------------------------------------------------------------------------------------------

namespace DynamicScenes {

std::vector<Ref<engine::SceneObject>> SceneObjectGroup::GetObjects() const {
    std::vector<Ref<engine::SceneObject>> all;
    for (auto& object : sceneObjectList) all.push_back(object->LoadTemplate());
    return all;
}
void SceneObjectGroup::WhenStarted() {
    if (SceneObjectGroupManager::Instance)
        SceneObjectGroupManager::Instance->RegistGroup(this);
    else
        engine::Warn("no SceneObjectGroupManager for the group {}", groupKey);
}
// Looks up the listed members once Example::instance exists and hooks into their loading and
// release. While not a single member is found, the search repeats next frame; the first hit sets
// inited and makes this pass the last.
void SceneObjectGroup::EachFrame(float) {
    if (inited || !Example::instance) return;
    // The callbacks are handed to the streamed objects and may outlast the group, so they hold a
    // Ref and test it.
    Ref<SceneObjectGroup> self = this;
    for (auto& member : sceneObjectIDList) {
        Ptr<SceneObject> object = Example::instance->FindSceneObjectByInfo(member.id, member.postion);
        if (!object) {
            engine::Log("{} isn't there", member.id);
            continue;
        }
        object->RegisitOnLoaded([self](SceneObject* one) {
            if (self) self->onObjectLoaded(self.Get(), one);
        });
        object->RegisitOnReleased([self](SceneObject* one) {
            if (self) self->onReleaseObject(self.Get(), one);
        });
        sceneObjectList.push_back(object);
        inited = true;
    }
}

void SceneObjectGroupManager::RegistGroup(SceneObjectGroup* group) {
    // The first group keeps a key, and a second one is refused with errors that name both.
    // Registering the same group again does nothing, and a group that is gone frees its key, since
    // FindGroup skips empty refs.
    SceneObjectGroup* known = FindGroup(group->groupKey);
    if (!known) return groupMap.push_back(group);
    if (known == group) return;
    engine::Error("Group keys conflicted!Click error messages below to select conflicted group!");
    engine::Error("registered: {} as {}", known->Owner().Describe(), known->groupKey);
    engine::Error("refused: {} as {}", group->Owner().Describe(), group->groupKey);
}
SceneObjectGroup* SceneObjectGroupManager::FindGroup(const std::string& key) const {
    for (auto& group : groupMap)
        if (group && group->groupKey == key) return group.Get();
    return nullptr;
}
void SceneObjectGroupManager::WhenDestroyed() {
    if (Instance.Get() == this) Instance = nullptr;
}

DESCRIBE(SceneObjectGroup::SceneObjectParameter) {
    // Registered under DynamicScene, without the s that the C++ namespace has.
    type.Name("DynamicScene.SceneObjectGroup.SceneObjectParameter");
    type.Fields<&SceneObjectGroup::SceneObjectParameter::id, &SceneObjectGroup::SceneObjectParameter::postion>();
}
DESCRIBE(SceneObjectGroup) {
    type.Name("DynamicScene.SceneObjectGroup");
    type.Base<engine::Component>();
    type.Summary("Streamed objects that belong together.");
    type.Fields<&SceneObjectGroup::groupKey, &SceneObjectGroup::sceneObjectIDList>();
    type.States<&SceneObjectGroup::inited>();
    type.Methods<&SceneObjectGroup::GetObjects, &SceneObjectGroup::RegistOnObjectLoaded,
                 &SceneObjectGroup::UnregistOnObjectLoaded, &SceneObjectGroup::RegistOnReleaseObject,
                 &SceneObjectGroup::UnregistOnReleaseObject>();
}
DESCRIBE(SceneObjectGroupManager) {
    type.Name("DynamicScene.SceneObjectGroupManager");
    type.Base<engine::Component>();
    type.Methods<&SceneObjectGroupManager::FindGroup>();
    type.Statics<&SceneObjectGroupManager::Instance>();
}
}  // namespace DynamicScenes

// --- fading ---------------------------------------------------------------------------------------------------------

static const engine::gpu::Name fadeSource{"_SrcBlend"}, fadeTarget{"_DstBlend"}, fadeColor{"_Color"};

// Records how each material looked, then switches its blending and gives it the current alpha, so
// an object that joins late matches the others. The check for duplicates matters: a second pass
// would record the faded look as the original.
void SceneFadeEvent::Add(SceneObject* instance) {
    if (!instance || std::ranges::any_of(fadeObjects, [&](auto& one) { return one.fadeTarget.Get() == instance; }))
        return;
    FadeObject object{instance, {}};
    for (auto* renderer : instance->GetComponentsBelow<engine::Renderer>(true)) {
        for (auto& material : renderer->OwnMaterials()) {
            if (!material) continue;
            object.mats.push_back({material, material->GetFloat(fadeSource), material->GetFloat(fadeTarget),
                                   material->GetColor(fadeColor).a, material->RenderQueue()});
            material->SetFloat(fadeSource, float(srcBlendMode));
            material->SetFloat(fadeTarget, float(dstBlendMode));
            material->SetRenderQueue(RenderQueue);
        }
    }
    fadeObjects.push_back(std::move(object));
    SetAlpha(fadeObjects.back(), curAlpha);
}
void SceneFadeEvent::SetAlpha(FadeObject& object, float alpha) {
    if (!object.fadeTarget) return;
    // At zero alpha the object is switched off altogether, and back on as soon as alpha rises.
    object.fadeTarget->SetActive(alpha > 0);
    for (auto& look : object.mats) {
        if (!look.material) continue;
        engine::Color color = look.material->GetColor(fadeColor);
        color.a = alpha;
        look.material->SetColor(fadeColor, color);
    }
}
/// An instance that goes back to its pool gets its looks back: the next one shows it somewhere else.
void SceneFadeEvent::Release(SceneObject* instance) {
    auto found = std::ranges::find_if(fadeObjects, [&](auto& one) { return one.fadeTarget.Get() == instance; });
    if (found == fadeObjects.end()) return;
    // The record leaves the list, so a later Add takes the restored look afresh. Whether the
    // object is active isn't touched here.
    FadeObject object = std::move(*found);
    fadeObjects.erase(found);
    for (auto& look : object.mats) {
        if (!look.material) continue;
        look.material->SetFloat(fadeSource, look.source);
        look.material->SetFloat(fadeTarget, look.target);
        look.material->SetRenderQueue(look.queue);
        engine::Color color = look.material->GetColor(fadeColor);
        color.a = look.alpha;
        look.material->SetColor(fadeColor, color);
    }
}
void SceneFadeEvent::GiveBack() {
    // Release removes the entry it handles and pop_back those whose object is gone, so the loop
    // ends. A fully faded object was switched off, so it is switched on first.
    while (!fadeObjects.empty()) {
        SceneObject* instance = fadeObjects.back().fadeTarget.Get();
        if (instance)
            instance->SetActive(true), Release(instance);
        else
            fadeObjects.pop_back();
    }
    if (objectGroup) {
        objectGroup->UnregistOnObjectLoaded(loaded_);
        objectGroup->UnregistOnReleaseObject(released_);
    }
    objectGroup = nullptr;
}

void SceneFadeEvent::ResetFadeObjects() {
    // Runs on each entry: Add ignores what is already held, and a group not found yet is looked up
    // again the next time.
    for (auto& object : objects) Add(object.Get());
    if (!objectGroup && DynamicScenes::SceneObjectGroupManager::Instance) {
        objectGroup = DynamicScenes::SceneObjectGroupManager::Instance->FindGroup(referenceObjectGroupKey);
        if (objectGroup) {
            engine::Ref<SceneFadeEvent> self = this;
            loaded_ = [self](DynamicScenes::SceneObjectGroup*, DynamicScenes::SceneObject* one) {
                // Members loaded while nothing is faded are left alone; the next entry picks them
                // up through GetObjects.
                if (self && (self->sampling || self->timer > 0)) self->Add(one->LoadTemplate());
            };
            released_ = [self](DynamicScenes::SceneObjectGroup*, DynamicScenes::SceneObject* one) {
                if (self) self->Release(one->LoadTemplate());
            };
            objectGroup->RegistOnObjectLoaded(loaded_);
            objectGroup->RegistOnReleaseObject(released_);
        }
    }
    if (!objectGroup) return;
    for (auto& instance : objectGroup->GetObjects()) Add(instance.Get());
}
void SceneFadeEvent::Fade(bool forward) {
    // The timer isn't reset, so turning round halfway continues from the present alpha. Objects
    // aren't collected here; OnObjectEnter does that.
    playForward = forward;
    sampling = true;
}
void SceneFadeEvent::OnObjectEnter(engine::Transform*) {
    ResetFadeObjects();
    Fade(true);
}
void SceneFadeEvent::OnObjectLeave(engine::Transform*) {
    Fade(false);
}
void SceneFadeEvent::EachFrame(float seconds) {
    if (!sampling) return;
    float end = FadeCurve.LastTime();
    // With the default curve and speed, 0.25 seconds forward from 0 give timer 0.25 and alpha
    // 0.75. Clamping returns exactly 0 or end, so the comparison by == below does stop the fade.
    timer = std::clamp(timer + seconds * FadeSpeed * (playForward ? 1.0f : -1.0f), 0.0f, end);
    curAlpha = FadeCurve.Evaluate(timer);
    for (auto& object : fadeObjects) SetAlpha(object, curAlpha);
    if (timer == 0 || timer == end) sampling = false;
}

DESCRIBE(SceneFadeEvent) {
    type.Base<Framework::SceneAreaActionBase>();
    type.Summary("Fades a group of objects while a player is in the area beside it.");
    type.Fields<&SceneFadeEvent::FadeCurve, &SceneFadeEvent::FadeSpeed, &SceneFadeEvent::referenceObjectGroupKey,
                &SceneFadeEvent::srcBlendMode, &SceneFadeEvent::dstBlendMode, &SceneFadeEvent::RenderQueue,
                &SceneFadeEvent::objects>();
    type.States<&SceneFadeEvent::timer, &SceneFadeEvent::curAlpha, &SceneFadeEvent::sampling>();
    type.Methods<&SceneFadeEvent::Fade>();
}

GROWS(Framework::SceneArea::m_Objects);
GROWS(Framework::SceneArea::points);
GROWS(Framework::SceneArea::m_Actions);
GROWS(Framework::SceneArea::m_CurrentObjects);
GROWS(DynamicScenes::SceneObjectGroup::sceneObjectIDList);
GROWS(DynamicScenes::SceneObjectGroup::sceneObjectList);
GROWS(DynamicScenes::SceneObjectGroupManager::groupMap);
GROWS(SceneFadeEvent::objects);
GROWS(SceneFadeEvent::fadeObjects);
