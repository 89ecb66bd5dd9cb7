/*
 * Makes the actors that a cutscene shows and lets scripts move, turn, hide and animate them by id.
 * A making call picks a parent, either the running scene's root or a prepared one, puts a copy or
 * a new holder below it and files a `ModelInfo` under the id. The directing calls go through
 * `Find`, which knows `modelDict` alone, so a prepared actor can't be directed until
 * `CloneMainPlayer` or `LoadAvatar` has taken him over. Making needs `StartCutscene` first, or
 * `StartPreLoad` for prepared actors. The effect functions at the end take an object or search the
 * world and leave the actor tables alone.
 */
#include "camera/camera_tools.h"
#include "camera/cutscene_manager.h"
#include "core/game_const.h"
#include "core/utility/transform_ex.h"
#include "effects/view/effect_view.h"
#include "effects/view/scene_effect_view.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "entities/entity.h"
#include "presentation/animator_event_view.h"
#include "presentation/animator_view.h"
#include "presentation/audio_view.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"

/// The actors of cutscenes: made, found by their id, moved and shown.
namespace ZQ::Mgr {
using engine::vec3;
using FwGame::AnimatorView;
using FwGame::EffectView;
using FwGame::SkeletonView;
using Object = engine::SceneObject;

// --- what all of them get --------------------------------------------------------------------------------------------

/// The operations of clips, effects and sounds ask the animator's object for these.
static void AddViews(engine::Animator& animator, bool withSkeleton) {
    // The views go on the object that carries the animator, which may lie below the model that was
    // passed in.
    Object& object = animator.Owner();
    if (withSkeleton) object.GetOrAddComponent<SkeletonView>()->Init(&object.GetTransform(), false);
    object.GetOrAddComponent<FwGame::AnimatorEventView>();
    object.GetOrAddComponent<EffectView>();
}
// `shown` is what the id later moves and hides, `model` is where the animator is looked for, and
// `holder`, if there is one, carries the sound. Without an animator `anim` stays empty and no
// views are added, so users of `anim` test it first.
static CutsceneManager::ModelInfo Actor(Object& shown, Object& model, Object* holder, bool withSkeleton = true) {
    CutsceneManager::ModelInfo info{&shown, model.GetComponentBelow<engine::Animator>(true)};
    if (info.anim) AddViews(*info.anim, withSkeleton);
    if (holder) info.audio = holder->GetOrAddComponent<FwGame::AudioView>();
    return info;
}

// --- where they belong -----------------------------------------------------------------------------------------------

struct CutsceneManager::Request {
    std::string cutscene;
    bool isPreLoad;
    int id;
    vec3 pos, rot, scale;
    // A field that the table lacks takes the default given here. Actors without an "id" thus all
    // share id 0, and the last one filed replaces the others.
    explicit Request(const Table& proxy)
        : cutscene(ReadField(proxy, "cutsceneName", "")),
          isPreLoad(ReadField(proxy, "isPreLoad", false)),
          id(ReadField(proxy, "id", 0)),
          pos(FwGame::ReadVector(proxy, "pos", vec3(0), nullptr)),
          rot(FwGame::ReadVector(proxy, "rot", vec3(0), nullptr)),
          scale(FwGame::ReadVector(proxy, "scale", vec3(0), nullptr)) {}
};

// Null tells the caller to make nothing. A prepared root must have its entry and still exist, as
// the `Ref` can be empty while the entry remains.
Object* CutsceneManager::RootFor(const Request& request) const {
    if (!request.isPreLoad) return Stage();
    auto root = preCutsceneRoots.find(request.cutscene);
    if (root != preCutsceneRoots.end() && root->second) return root->second.Get();
    engine::Warn("no StartPreLoad came before actor {} of cutscene \"{}\"; it is left out", request.id,
                 request.cutscene);
    return nullptr;
}
Object* CutsceneManager::Stage() const {
    if (!cutsceneRoot) engine::Warn("actors come after StartCutscene; this one is left out");
    return cutsceneRoot.Get();
}
// Falls back to `modelDict` when nothing was prepared under that name, so there is a table to
// refer to in either case.
CutsceneManager::Actors& CutsceneManager::ActorsFor(const std::string& cutscene, bool isPreLoad) {
    auto prepared = preModelDict.find(cutscene);
    return isPreLoad && prepared != preModelDict.end() ? prepared->second : modelDict;
}
/// An actor who was prepared walks onto the stage as he is.
engine::Transform* CutsceneManager::TakePrepared(const Request& request) {
    // A request that prepares an actor has to make one, not take one over.
    if (request.isPreLoad) return nullptr;
    Actors& actors = ActorsFor(request.cutscene, true);
    // With no table prepared for the cutscene this searches `modelDict`, so an id that already
    // stands on the stage is handed back instead of made again.
    auto found = actors.find(request.id);
    if (found == actors.end() || !found->second.obj) return nullptr;
    ModelInfo info = found->second;
    // Moves him out from under the prepared root, which `EndPreLoad` destroys. `RootFor` has run
    // before and found the stage, so `cutsceneRoot` is set. The request's pos, rot and scale are
    // not applied.
    info.obj->SetParent(cutsceneRoot.Get());
    modelDict[request.id] = info;
    return &info.obj->GetTransform();
}

// --- making them -----------------------------------------------------------------------------------------------------

engine::Transform* CutsceneManager::CloneMainPlayer(const Table& proxy) {
    auto* player = FwGame::Player();
    Request request(proxy);
    Object* root = player ? RootFor(request) : nullptr;
    if (!root) return nullptr;
    if (Transform* prepared = TakePrepared(request)) return prepared;
    Transform* body = Utility::TransformEx::FindRecursive(&player->GetTransform(), Const::GameConst::MODEL_ROOT);
    if (!body) return nullptr;
    // Copies the part below `MODEL_ROOT` only, not the player object with all that belongs to it.
    Object* copy = engine::Instantiate(body->Owner(), root);
    Transform& place = copy->GetTransform();
    place.SetPosition(request.pos);
    place.SetEuler(request.rot);
    place.SetLocalScale(request.scale);
    copy->SetLayer(0, true);
    // There is no holder here, so this actor gets no `AudioView`.
    ActorsFor(request.cutscene, request.isPreLoad)[request.id] = Actor(*copy, *copy, nullptr);
    return &place;
}

static Object* NewHolder(int id, Object* root) {
    Object* holder = engine::World::Current().NewObject(std::to_string(id), root);
    holder->SetLayer(Const::LayerDefine::LAYER_CUTSCENE);
    return holder;
}

engine::Transform* CutsceneManager::LoadModel(int id, engine::Object* modelPrefab, const Numbers& pos,
                                              const Numbers& rot, const Numbers& scale) {
    auto* file = dynamic_cast<engine::Template*>(modelPrefab);
    // Takes a template or a plain scene object. Anything else, null included, ends the call before
    // `Stage` is asked, so no warning appears.
    Object* original = file ? file->Root() : dynamic_cast<Object*>(modelPrefab);
    Object* stage = original ? Stage() : nullptr;
    if (!stage) return nullptr;
    Object* holder = NewHolder(id, stage);
    Object* model = engine::Instantiate(*original, holder);
    Transform& place = model->GetTransform();
    place.SetPosition(Checked(pos));
    place.SetEuler(Checked(rot));
    place.SetLocalScale(Checked(scale));
    // The id moves the model itself; the holder above it stays where it is and carries the sound.
    modelDict[id] = Actor(*model, *model, holder);
    return &place;
}

engine::Transform* CutsceneManager::LoadAvatar(const Table& proxy) {
    Request request(proxy);
    Object* root = RootFor(request);
    if (!root) return nullptr;
    // An avatar is filed when his skeleton has loaded. If a prepared one is still loading, nothing
    // is found here and a second one is made.
    if (Transform* prepared = TakePrepared(request)) return prepared;
    Object* holder = NewHolder(request.id, root);
    Transform& place = holder->GetTransform();
    place.SetLocalPosition(request.pos);
    place.SetLocalEuler(request.rot);
    place.SetLocalScale(request.scale);
    auto* view = holder->AddComponent<FwGame::ModelView>();
    view->Initialize(request.id, &place, nullptr);
    // The holder may be gone, and with it the scene that it was made for.
    view->eventSkeletonLoaded.Add([this, keep = engine::Ptr<CutsceneManager>(this), actor = Ref<Object>(holder),
                                   cutscene = request.cutscene, isPreLoad = request.isPreLoad, id = request.id] {
        // Until this runs, `Find` doesn't know the id and directing calls do nothing. `keep` holds
        // the manager as long as the handler exists, while `actor` is a mere `Ref` that doesn't
        // hold the object.
        if (actor) ActorsFor(cutscene, isPreLoad)[id] = Actor(*actor, *actor, actor.Get());
    });
    // Comes after the handler was added, so that even a skeleton that is there at once gets
    // reported.
    view->ChangeModel(proxy);
    return &place;
}
engine::Ptr<Utility::CustomWaitUntil> CutsceneManager::LoadAvatarAsync(const Table& proxy) {
    Transform* actor = LoadAvatar(proxy);
    Ref<FwGame::ModelView> view = actor ? actor->Owner().GetComponent<FwGame::ModelView>() : nullptr;
    // A missing or destroyed view counts as finished; otherwise a script would wait forever for an
    // avatar that was never made or went away with its scene.
    return engine::Make<Utility::CustomWaitUntil>([view] { return !view || view->IsAllTaskFinished(); },
                                                  engine::Value(actor));
}

engine::Transform* CutsceneManager::CopyNpcModel(int id, Entites::Entity* npc) {
    Object* stage = npc && npc->modelView ? Stage() : nullptr;
    if (!stage) return nullptr;
    Object& model = npc->modelView->Owner();
    // The place is read from the model's parent if it has one, and the new holder takes over that
    // position, rotation and local scale.
    Transform& from = model.Parent() ? model.Parent()->GetTransform() : model.GetTransform();
    Object* holder = NewHolder(id, stage);
    Transform& place = holder->GetTransform();
    place.SetPosition(from.Position());
    place.SetRotation(from.Rotation());
    place.SetLocalScale(from.LocalScale());
    Object* copy = engine::Instantiate(model, holder);
    // The holder is named after the cutscene's id, the copy after the entity's: id 3 for entity
    // 1207 gives "3" with "1207" below it.
    copy->name = std::to_string(npc->id);
    // Here the id moves the holder, while the animator comes from the copy below. No
    // `SkeletonView` is added.
    modelDict[id] = Actor(*holder, *copy, holder, false);
    return &place;
}

// --- directing them --------------------------------------------------------------------------------------------------

void CutsceneManager::SetEntityVisible(Entites::Entity* entity, bool visible) {
    // Works on an entity of the world, not on an actor. The change isn't recorded and
    // `EndCutscene` doesn't undo it.
    if (entity) entity->Owner().SetActive(visible);
}
// An entry whose object is gone counts as missing. The pointer leads into the map and holds until
// that entry is erased.
CutsceneManager::ModelInfo* CutsceneManager::Find(int id) {
    auto found = modelDict.find(id);
    return found != modelDict.end() && found->second.obj ? &found->second : nullptr;
}

// Only turns the actor and starts the walk; the script then moves him with `MoveModelLoop`,
// beginning at the position returned here. The move flag stays set until `ModelPlayAnim` plays an
// idle.
CutsceneManager::Numbers CutsceneManager::MoveModelStart(int id, const Numbers& targetPos) {
    ModelInfo* actor = Find(id);
    if (!actor) return {};
    if (actor->anim) actor->anim->SetBool(AnimatorView::ANIM_MOVE, true);
    Transform& place = actor->obj->GetTransform();
    vec3 target = Checked(targetPos);
    // Aims at the actor's own height so that he doesn't tilt: from (0, 1, 0) a target of (3, 5, 4)
    // becomes (3, 1, 4).
    place.LookAt({target.x, place.Position().y, target.z});
    return place.Position();
}
void CutsceneManager::MoveModelLoop(int id, const Numbers& pos) {
    if (ModelInfo* actor = Find(id)) actor->obj->GetTransform().SetPosition(Checked(pos));
}
// Zero can mean a missing actor as well as one at the origin.
CutsceneManager::Numbers CutsceneManager::GetCurrentPos(int id) {
    ModelInfo* actor = Find(id);
    return actor ? actor->obj->GetTransform().Position() : vec3(0);
}
CutsceneManager::Numbers CutsceneManager::GetCurrentRot(int id) {
    ModelInfo* actor = Find(id);
    return actor ? actor->obj->GetTransform().Euler() : vec3(0);
}
void CutsceneManager::RotateModel(int id, const Numbers& rot) {
    if (ModelInfo* actor = Find(id)) actor->obj->GetTransform().SetEuler(Checked(rot));
}
void CutsceneManager::SetModelVisible(int id, bool visible) {
    if (ModelInfo* actor = Find(id)) actor->obj->SetActive(visible);
}
void CutsceneManager::ModelPlayAnim(int id, const std::string& anim) {
    ModelInfo* actor = Find(id);
    if (!actor || !actor->anim) return;
    bool runs = anim == "run_p" || anim == "run_b", fights = anim == "run_b" || anim == "idle_b";
    // "run_p" sets move only, "idle_b" combat only, "run_b" both. "idle_p" is named because it has
    // to clear both, though neither test matches it. Other clips leave the flags as they are.
    if (runs || fights || anim == "idle_p") {
        actor->anim->SetBool(AnimatorView::ANIM_MOVE, runs);
        actor->anim->SetBool(AnimatorView::ANIM_IN_COMBAT, fights);
    }
    actor->anim->Play(anim, 0);
}

// --- effects ---------------------------------------------------------------------------------------------------------

void CutsceneManager::PlayEffect(Object* owner, const std::string& key, const Table& proxy) {
    if (!owner) return;
    auto* effects = owner->GetOrAddComponent<EffectView>();
    Ref<SkeletonView> skeleton = owner->GetOrAddComponent<SkeletonView>();
    // Holds the skeleton by `Ref`, so a bone asked for after the skeleton is gone comes back as
    // null.
    auto bone = [skeleton](const std::string& name) { return skeleton ? skeleton->GetBone(name) : nullptr; };
    effects->InitEffect(&owner->GetTransform(), nullptr, bone, nullptr);
    effects->PlayEffect(key, proxy);
}
void CutsceneManager::StopEffect(Object* owner, const std::string& key) {
    if (!owner) return;
    // Searches without adding, so stopping an effect on an object without a view does nothing.
    if (auto* effects = owner->GetComponentBelow<EffectView>()) effects->StopEffect(key);
}
void CutsceneManager::PlaySceneEffectView(bool start, const Table& proxy) {
    // This is the object named "root" in the current world, not the cutscene's own root.
    Object* root = engine::World::Current().Find(ROOT_NAME);
    auto* light = root ? root->GetComponent<FwGame::SceneEffectView>() : nullptr;
    if (!light) return;
    if (start)
        light->PlayEffect(ReadField(proxy, "clip", ""), ReadField(proxy, "index", -1));
    else
        light->StopEffect();
}
}  // namespace ZQ::Mgr
