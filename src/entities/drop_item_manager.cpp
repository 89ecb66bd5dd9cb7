/*
 * Turns a script's item table into a world object with trigger, model and glow, and takes it apart
 * again when its course is over. CreateDropItem empties what a reused object still wore, fills its
 * view, calls Listen and only then StartDrop; after that the view's fixed steps drive the item.
 * The view reports back through the callbacks that Listen hooked in, which change the parts and
 * pass the gbId on to the script events. Both ways out, the view's `over` hook and
 * DestroyDropItem, meet in TakeBack, which recycles the parts and then the object.
 */
#include "entities/drop_item_manager.h"

#include <charconv>

#include "assets/resource_manager.h"
#include "camera/movement/trigger_view.h"
#include "core/event_property.h"
#include "core/game_log.h"
#include "engine/physics/collider.h"
#include "entities/entity_main_player.h"

namespace ZQ::Mgr {

using engine::LuaTable;
using engine::vec3;
using Entites::EntityMainPlayer;
using FwGame::TriggerView;
using Utility::GameLog;

static constexpr const char* DROP_ITEM_NAME = "DropItem";

/// 0 for what is no whole number.
static int64_t WholeNumber(const std::string& text) {
    int64_t number = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The check of the end turns down trailing characters: "12" gives 12, while "12a", an empty
    // text and a number too large for int64_t give 0.
    return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

void DropItemManager::WhenStarted() {
    if (EntityMainPlayer* player = EntityMainPlayer::p.Get()) positionRoot = player->Child("PlayerBody");
}

// --- parts ----------------------------------------------------------------------------------------------------------

engine::SceneObject* DropItemManager::SpawnModel(const std::string& assetName, const std::string& assetPath) {
    SceneObject* made = Framework::ResourceManager::Instantiate(assetPath, vec3(0), engine::identity);
    if (!made) return GameLog::LogError("Load dropItem failed! " + assetName), nullptr;
    // A recycled model may still carry the scale that CreateDropItem gave it for an earlier item.
    made->GetTransform().SetLocalScale(vec3(1));
    return made;
}

engine::SceneObject* DropItemManager::InitDropPart(const std::string& assetName, const std::string& assetPath,
                                                   SceneObject* parent, bool active) {
    SceneObject* part = SpawnModel(assetName, assetPath);
    if (!part) {
        GameLog::LogError("***注意，InitDropPart实例化掉落物失败，assetname：" + assetName + " assetPath:" + assetPath);
        return nullptr;
    }
    part->SetParent(parent);
    part->GetTransform().SetLocalEuler(vec3(0));
    part->GetTransform().SetLocalPosition(vec3(0));
    part->SetActive(active);
    return part;
}

// Takes the reference itself, so that the holder's field is emptied too and can't reach an object
// that has since become another item's.
static void DespawnModel(engine::Ref<engine::SceneObject>& part) {
    if (part) Framework::ResourceManager::Recycle(part.Get());
    part = nullptr;
}

/// Who listened to an item, scripts included, hears nothing of the next one that its object becomes, which doesn't wear
/// its parts either.
static void Empty(DropItemManager::DropItemView& view) {
    for (auto* event : {&view.OnAcquire, &view.OnStartFollow, &view.OnStayGround, &view.OnDisappear})
        event->RemoveAll();
    for (auto* part : {&view.groundFx, &view.followFx, &view.model}) DespawnModel(*part);
}

/// A character's model (route 1), whole or only a piece of its equipment, or an item's.
static std::pair<std::string, std::string> ModelAsset(const LuaTable& item) {
    // Route 1 with id "21002" and no equipType gives
    // "Character/21002/prefabs/21002_skeleton.prefab"; with equipType "a" and career "7" the
    // folder is "7" and the name "7_21002_a_ui". Route 2 with id "3001" gives
    // "Item/3001/prefabs/3001.prefab".
    std::string id = ReadField(item, "modelId", "21002"), equip = ReadField(item, "equipType", "");
    if (ReadField(item, "modelRoute", 1) != 1) return {id, "Item/" + id + "/prefabs/" + id + ".prefab"};
    std::string folder = id, name = id + "_skeleton";
    if (!equip.empty()) {
        folder = ReadField(item, "career", "");
        name = folder + "_" + id + "_" + equip + "_ui";
    }
    return {name, "Character/" + folder + "/prefabs/" + name + ".prefab"};
}

static std::string GlowAsset(int quality, bool extraAttribute) {
    static constexpr const char* colours[] = {"bai", "lv", "zi", "cheng", "hong"};
    // Quality 2 to 5 picks colours[1] to colours[4], so 3 gives "Eff_diaoluo_zi". Above 5 it is
    // "bai", which also keeps the index inside the array; at 1 or below extraAttribute decides
    // between "lan" and "bai".
    const char* colour = quality > 5 ? "bai" : quality > 1 ? colours[quality - 1] : extraAttribute ? "lan" : "bai";
    return std::string("Eff_diaoluo_") + colour;
}

// --- items ----------------------------------------------------------------------------------------------------------

engine::SceneObject* DropItemManager::CreateDropItem(const LuaTable& item) {
    EntityMainPlayer* player = EntityMainPlayer::p.Get();  // without one it starts at the origin and flies to no player
    vec3 start = ReadField(item, "startPosition", player ? player->GetClientPos() : vec3(0));
    SceneObject* object = SpawnModel(DROP_ITEM_NAME, "adapter/actors/DropItem.prefab");
    if (!object) return nullptr;
    // This is where a parabola sets out; StayGround and Fall put the object at or over endPosition
    // as soon as StartDrop runs.
    object->GetTransform().SetPosition(start);
    auto* view = object->GetOrAddComponent<DropItemView>();
    // Scripts may have recycled the item that it was before, and its parts: those may belong to others by now.
    for (auto* part : {&view->groundFx, &view->followFx, &view->model})
        if (*part && (*part)->Parent() != object) *part = nullptr;
    Empty(*view);
    vec3 end = ReadField(item, "endPosition", vec3(0));
    view->SetEndPosition(ReadField(item, "isFixedEnd", false), end.x, end.y, end.z);
    view->spawnAniName = ReadField(item, "spawnAni", "spawn");
    view->gbId = ReadField(item, "gbId", "0");
    view->target = player ? player->positionAgent.Get() : nullptr;
    view->hideModel = ReadField(item, "hideModel", false);
    SetUpTrigger(*view, view->gbId, ReadField(item, "radius", 0.2f), ReadField(item, "height", 0.5f),
                 ReadField(item, "triggerType", 22));

    auto [name, path] = ModelAsset(item);
    view->model = InitDropPart(name, path, object, !view->hideModel);
    if (view->model) {
        engine::Transform& place = view->model->GetTransform();
        place.SetLocalScale(ReadField(item, "scale", vec3(1)));
        place.SetLocalEuler(ReadField(item, "rotation", vec3(0)));
        place.SetLocalPosition(ReadField(item, "modelPosition", vec3(0)));
    }
    view->modelId = int(WholeNumber(ReadField(item, "modelId", "21002")));
    std::string glow = GlowAsset(ReadField(item, "quality", 1), ReadField(item, "extraAttribute", false));
    view->groundFx = InitDropPart(glow, "Effect/Scene/" + glow + ".prefab", object, false);
    // Has to come before StartDrop: with DropType::StayGround the view reports OnStayGround within
    // that call, and a later Listen would miss it, leaving the glow off and OnItemPickAvailable
    // unsent. Scripts can therefore get that event before CreateDropItem has returned the object.
    Listen(*view);
    view->StartDrop(ReadField(item, "showType", 0));
    return object;
}

TriggerView* DropItemManager::SetUpTrigger(DropItemView& view, const std::string& id, float radius, float height,
                                           int triggerType) {
    SceneObject* object = view.Owner().Find("Collider");
    if (!object) return nullptr;
    auto* trigger = object->GetOrAddComponent<TriggerView>();
    trigger->SetTrigger(WholeNumber(id), triggerType);
    if (auto* capsule = dynamic_cast<engine::CapsuleCollider*>(trigger->trigger())) {
        capsule->SetRadius(radius);
        capsule->SetHeight(height);
    }
    view.triggerFx = object;
    // A reused object may come back with this switched off, since OnStartFollowTarget does so at
    // the pick-up.
    object->SetActive(true);
    return trigger;
}

static DropItemManager::DropItemView* ViewOf(engine::SceneObject* item) {
    return item ? item->GetComponent<DropItemManager::DropItemView>() : nullptr;
}
void DropItemManager::SetDropModelState(SceneObject* item, bool hidden) {
    DropItemView* view = ViewOf(item);
    if (!view) return;
    // Stored as well as applied, because OnStayGround and OnStartFollowTarget read it when they
    // show their effects later.
    view->hideModel = hidden;
    if (view->model) view->model->SetActive(!hidden);
    if (view->groundFx) view->groundFx->SetActive(!hidden);
}
void DropItemManager::AddToplogo(SceneObject* item, engine::Component* plate) {
    if (DropItemView* view = ViewOf(item)) view->toplogo = plate;
}
void DropItemManager::PickUpDropItem(SceneObject* item) {
    if (DropItemView* view = ViewOf(item)) view->PickUp();
}
void DropItemManager::DestroyDropItem(SceneObject* item) {
    DropItemView* view = ViewOf(item);
    if (!view) return;
    // Cleared first, so that End has no second TakeBack to call for this item. OnItemDisappear is
    // called directly: listeners of the view's own OnDisappear aren't told, but OnDestroyTopLogo
    // still goes out.
    view->over = nullptr;
    OnItemDisappear(view);
    TakeBack(view);
}

void DropItemManager::RegisterDropTrigger(SceneObject* item, const std::string& id, float radius, float height,
                                          int showType) {
    if (!item) return;
    auto* view = item->GetOrAddComponent<DropItemView>();
    // The id goes to the trigger alone; the reports carry the view's gbId, which this call doesn't
    // set. At the end of its course the object goes through TakeBack like a created one.
    SetUpTrigger(*view, id, radius, height, 22);
    Listen(*view);
    view->StartDrop(showType);
}
void DropItemManager::RegisterNpcDropTrigger(SceneObject* item, const std::string& id, float radius, float height,
                                             int triggerType, int layer) {
    if (!item) return;
    auto* view = item->GetOrAddComponent<DropItemView>();
    if (TriggerView* trigger = SetUpTrigger(*view, id, radius, height, triggerType)) trigger->Owner().SetLayer(layer);
}

// --- what items report ----------------------------------------------------------------------------------------------

void DropItemManager::Listen(DropItemView& view) {
    // Made once and shared by all items, so that Remove below gets the same handler that Add was
    // given. Testing one is enough, as they are set together.
    if (!acquired_) {
        engine::Ref<DropItemManager> self = this;
        auto report = [self](void (DropItemManager::*call)(DropItemView*)) {
            return Report([self, call](DropItemView* item) {
                if (self) (self.Get()->*call)(item);
            });
        };
        acquired_ = report(&DropItemManager::OnAquireItem);
        follows_ = report(&DropItemManager::OnStartFollowTarget);
        lies_ = report(&DropItemManager::OnStayGround);
        disappeared_ = report(&DropItemManager::OnItemDisappear);
        over_ = report(&DropItemManager::TakeBack);
    }
    auto hear = [](const engine::Event<DropItemView*>& event, const Report& handler) {
        event.Remove(handler);  // its drop may have been registered before
        event.Add(handler);
    };
    hear(view.OnAcquire, acquired_), hear(view.OnStartFollow, follows_);
    hear(view.OnStayGround, lies_), hear(view.OnDisappear, disappeared_);
    // A single hook instead of a listener: TakeBack empties the view's events, so it must run
    // after the report in progress is through.
    view.over = over_;
}
void DropItemManager::TakeBack(DropItemView* view) {
    engine::Ref<SceneObject> object = &view->Owner();
    if (!object) return;
    // The parts go first, so that the object returns without them.
    Empty(*view);
    DespawnModel(object);
}

void DropItemManager::OnStayGround(DropItemView* view) {
    if (view->groundFx) view->groundFx->SetActive(!view->hideModel);
    OnItemPickAvailable(view->gbId);
}
// Runs within PickUp, so already while the item rises. Model and ground glow are recycled here,
// and only followFx, if there is one, is seen from then on.
void DropItemManager::OnStartFollowTarget(DropItemView* view) {
    DespawnModel(view->groundFx);
    DespawnModel(view->model);
    if (view->triggerFx) view->triggerFx->SetActive(false);
    if (view->followFx) view->followFx->SetActive(!view->hideModel);
    view->toplogo = nullptr;
    OnDestroyTopLogo(view->gbId);
}
// An item whose time on the ground runs out ends in OnItemDisappear instead and sends no
// OnDestroyModel.
void DropItemManager::OnAquireItem(DropItemView* view) {
    OnDestroyModel(view->gbId);
}
void DropItemManager::OnItemDisappear(DropItemView* view) {
    view->toplogo = nullptr;
    OnDestroyTopLogo(view->gbId);
}

DESCRIBE(DropItemManager) {
    using D = DropItemManager;
    type.Base<Core::UIPage>();
    type.Summary("Puts dropped items into the world and takes them out again.");
    Core::EventProperties<&D::OnDestroyTopLogo, &D::OnDestroyModel, &D::OnItemPickAvailable>(type);
    type.States<&D::positionRoot>();
    // CreateDropItem makes no followFx. Scripts can build one with InitDropPart and set it on the
    // view; without it the item is acquired right after floating.
    type.Methods<&D::CreateDropItem, &D::SetDropModelState, &D::AddToplogo, &D::PickUpDropItem, &D::DestroyDropItem,
                 &D::RegisterDropTrigger, &D::RegisterNpcDropTrigger, &D::InitDropPart, &D::SpawnModel>();
}
}  // namespace ZQ::Mgr
