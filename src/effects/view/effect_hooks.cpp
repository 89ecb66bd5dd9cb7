/*
 * Hands the values of an effect's description to the controllers found below its instance.
 * RunHooks calls the hooks in turn; most read a table of their own and leave the instance alone if
 * it is missing. Entities are turned into a bone or, failing that, into their agent, so that
 * controllers follow a transform. A weapon may have to be loaded first, which a routine finishes
 * later.
 */
#include "assets/resource_manager.h"
#include "effects/components/motion.h"
#include "effects/components/xifengci_lei.h"
#include "effects/controllers/flights.h"
#include "effects/controllers/lightning_lines.h"
#include "effects/controllers/recorded_paths.h"
#include "effects/controllers/self_moving.h"
#include "effects/controllers/whirl_weapon.h"
#include "effects/view/effect_view.h"
#include "engine/scene/template.h"
#include "entities/display_entity.h"
#include "entities/script_fields.h"
#include "launch/start_up.h"
#include "scene/map_cfg_mgr.h"

/// What an instance's own controllers want to know of the description, in a fixed order. On the queued path the
/// instance is still asleep here: those that look for active parts only find none.
namespace ZQ::FwGame {
using engine::LuaTable;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;
using Entites::DisplayEntity;

void EffectView::RunHooks(EffectData& effect, Transform& instance) {
    const LuaTable& description = effect.luaTable;
    UpdateZhangXinLeiEffect(description, instance);
    UpdatePiLiHuiXuanZhanEffect(effect, instance);
    SetMoveSelfEffect(description, instance);
    SetXifengciLei(instance);
    UpdateYouhunEffect(description, instance);
    UpdateBezierPathInfoEffect(description, instance);
    UpdateParticlesFlyInfo(description, &instance);
}

// --- lightning: both ends --------------------------------------------------------------------------------------------

static Transform* EndOf(const DisplayEntity* entity, SceneObject* other, const std::string& bone,
                        const std::string& fallback, int equipId) {
    // Without an entity the end is the other object, or null. With one, the names are tried in
    // order: the wanted bone, the fallback, the default bone, and last the entity's agent.
    if (!entity) return other ? &other->GetTransform() : nullptr;
    for (const std::string& name : {bone, fallback, EffectBoneNames::GetDefaultBoneName()}) {
        if (name.empty()) continue;
        // Weapon bones are looked up on the weapon with this equipId, the others on the entity
        // itself.
        bool onWeapon = EffectBoneNames::IsWeaponBone(name);
        if (Transform* found = onWeapon ? entity->GetWeaponBoneByEquipId(equipId, name) : entity->GetBone(name))
            return found;
    }
    return AgentOf(entity);
}
void EffectView::UpdateZhangXinLeiEffect(const LuaTable& description, Transform& instance) {
    auto info = ReadField<LuaTable>(description, "zhangxinleiInfo");
    if (!info) return;
    auto* start = ReadField<DisplayEntity*>(info, "start");
    auto* target = ReadField<DisplayEntity*>(info, "target");
    for (auto* line : instance.Owner().GetComponentsBelow<ZhangXinLeiBase>()) {
        line->start = EndOf(start, ReadField<SceneObject*>(info, "startNewSceneObject"), line->startBoneName,
                            line->defaultStartBoneName, line->equipId);
        line->target = EndOf(target, ReadField<SceneObject*>(info, "targetNewSceneObject"), line->targetBoneName,
                             line->defaultTargetBoneName, line->equipId);
    }
}

// --- whirls: the weapon ----------------------------------------------------------------------------------------------

void EffectView::UpdatePiLiHuiXuanZhanEffect(EffectData& effect, Transform& instance) {
    auto info = ReadField<LuaTable>(effect.luaTable, "pilihuixuanzhanInfo");
    if (!info) return;
    // The scale applies to the instance even if it has no whirl; without the field it goes back to
    // 1.
    instance.SetLocalScale(vec3(ReadField(info, "weaponScale", 1.0f)));
    auto* whirl = instance.Owner().GetComponentBelow<PilihuixuanzhanCtrl>();
    if (!whirl) return;
    whirl->isOff = ReadField(info, "isOff", false);
    int modelId = ReadField(info, "modelId", 0);
    std::string path = ReadField(info, "path", "");
    // Without a usable model the whirl is opened with no weapon.
    if (modelId <= 0 || path.empty()) {
        whirl->EnableResetInfo();
        whirl->Open(0, nullptr);
    } else if (modelId == whirl->modelId) {
        // The whirl already has this model, so nothing is loaded.
        whirl->EnableResetInfo();
        whirl->Open2();
    } else {
        auto request = ReadField(info, "isAsync", true) ? Framework::ResourceManager::LoadAssetAsync(path)
                                                        : Framework::ResourceManager::LoadAsset(path);
        // Normally the routine disposes of the request; if it could not be started, that has to
        // happen here.
        if (!StartRoutine(LoadWeaponIE(Ptr<EffectData>(&effect), whirl, modelId, request))) request->Dispose();
    }
}
// The parameters are taken by value, because the routine may go on after the caller has returned.
// A request that is already done is used without waiting.
engine::Routine EffectView::LoadWeaponIE(Ptr<EffectData> effect, Ref<PilihuixuanzhanCtrl> whirl, int modelId,
                                         Ptr<Framework::BaseRequest> request) {
    if (!request->isDone()) co_await request;
    SceneObject* original = request->sceneObject();
    // The effect may have ended meanwhile, and its instance may serve another one.
    if (original && whirl && !effect->isScraped) {
        SceneObject* weapon = engine::Instantiate(*original, &Owner());
        whirl->EnableResetInfo();
        whirl->Open(modelId, weapon);
    }
    // Reached on every path, also when loading gave no object or the effect has ended.
    request->Dispose();
}

// --- flights: targets ------------------------------------------------------------------------------------------------

static float GetMapHeightFunc(float x, float y, float z) {
    // Without a map of this kind the height asked for is given back, so a flight is at ground
    // level wherever it is.
    auto* map = dynamic_cast<MapCfgMgr*>(GlobalGenerator::mapCfgMgr.Get());
    return map ? map->GetHeight(x, y, z) : y;
}
void EffectView::SetMoveSelfEffect(const LuaTable& description, Transform& instance) {
    auto* target = ReadField<DisplayEntity*>(description, "EffectSelfMoveBaseTarget");
    // `true` includes the parts that are still asleep, so these controllers are found on the
    // queued path too.
    for (auto* moving : instance.Owner().GetComponentsBelow<EffectSelfMoveBase>(true)) {
        if (target) {
            Transform* bone = nullptr;
            if (moving->isOpenFindBone)
                for (const std::string& name :
                     {moving->targetBoneName, moving->defaultTargetBoneName, EffectBoneNames::GetDefaultBoneName()})
                    if (!bone && !name.empty()) bone = target->GetBone(name);
            moving->target = bone ? bone : AgentOf(target);
        }
        moving->getMapHeightFunc = &GetMapHeightFunc;
    }
}
void EffectView::SetXifengciLei(Transform& instance) {
    auto binders = instance.Owner().GetComponentsBelow<Xifengci_Lei>(true);
    if (binders.empty()) return;
    // Goes up from this object to the nearest entity and stops there, even if that one has no
    // model view and nothing is registered.
    for (SceneObject* above = &Owner(); above; above = above->Parent()) {
        auto* entity = above->GetComponent<DisplayEntity>();
        if (!entity) continue;
        if (entity->modelView)
            for (auto* binder : binders) entity->RegisterXiFengCiLeiMesh(binder);
        return;
    }
}
void EffectView::UpdateYouhunEffect(const LuaTable& description, Transform& instance) {
    auto info = ReadField<LuaTable>(description, "youhunInfo");
    if (!info) return;
    auto* target = ReadField<DisplayEntity*>(info, "target");
    for (auto* soul : instance.Owner().GetComponentsBelow<YouhunCtrl>(true)) {
        Transform* bone = target && !soul->startBoneName.empty() ? target->GetBone(soul->startBoneName) : nullptr;
        // Without a target in the table the controller keeps the one it has, but is opened all the
        // same.
        if (target) soul->target = bone ? bone : AgentOf(target);
        soul->isOpen = true;
    }
}
void EffectView::UpdateBezierPathInfoEffect(const LuaTable& description, Transform& instance) {
    auto info = ReadField<LuaTable>(description, "bezierPathInfo");
    if (!info) return;
    auto* target = ReadField<DisplayEntity*>(info, "target");
    auto place = ReadField<LuaTable>(info, "targetPos");
    for (auto* flight : instance.Owner().GetComponentsBelow<BezierPathCtrl>(true)) {
        // An entity goes before a fixed place. For a place the old target is cleared, so that the
        // flight does not keep following it; coordinates left out count as 0.
        if (target) {
            flight->target = AgentOf(target);
        } else if (place) {
            flight->target = nullptr;
            flight->targetPos = {ReadField(place, "x", 0.0f), ReadField(place, "y", 0.0f), ReadField(place, "z", 0.0f)};
        }
        // Comes last, so that the flight starts with its goal already set.
        flight->SetFly();
    }
}

// --- particles: a goal -----------------------------------------------------------------------------------------------

void EffectView::UpdateParticlesFlyInfo(int64_t id, const LuaTable& table) {
    UpdateParticlesFlyInfo(table, GetEffect(id));
}
void EffectView::UpdateParticlesFlyInfo(const LuaTable& table, Transform* instance) {
    if (!instance) return;
    auto flights = instance->Owner().GetComponentsBelow<ParticleFly>();
    if (flights.empty()) return;
    // A given transform comes first. With flyToSelf the named bone is tried next, then the model
    // root. Otherwise the goal is null and the particles have just flyPosition.
    Transform* goal = ReadField<Transform*>(table, "flyTarget");
    if (!goal && ReadField(table, "flyToSelf", false)) {
        std::string bone = ReadField(table, "flyBone", "");
        if (!bone.empty() && getBone) goal = getBone(bone);
        if (!goal) goal = modelRoot.Get();
    }
    for (auto* flight : flights) {
        // Every field is written, with zero for what the table leaves out, so that nothing remains
        // from an earlier description.
        flight->targetTransform = goal;
        flight->targetPosition = ReadField(table, "flyPosition", vec3(0));
        // The offset is turned into the local directions of each flight, so the same table gives
        // different values for flights that are rotated differently.
        flight->positionOffset = flight->GetTransform().DirectionToLocal(ReadField(table, "flyOffsetPos", vec3(0)));
        flight->speed = ReadField(table, "flySpeed", 0.0f);
        flight->delay = ReadField(table, "flyDelay", 0.0f);
    }
}
}  // namespace ZQ::FwGame
