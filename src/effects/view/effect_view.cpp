/*
 * Runs effects from request to end, with one EffectData record for each in a shared list.
 * PlayEffect adds the record and starts it at once, or leaves a delayed one to EachFrame. The
 * instance comes directly from LoadEffect or through the loading queue and OnInstanceLoaded; both
 * ways meet in SetUp, and CallBack then tells the caller. DestroyEffect marks a record as ended
 * and lets its instance go, but the record leaves the list only when the last Walk over it is
 * finished. InitEffect has to come first, as the frame timers need both roots and asynchronous
 * effects need the queue.
 */
#include "effects/view/effect_view.h"

#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/trail_renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"

namespace ZQ::FwGame {
using Const::LayerDefine;
using engine::LuaTable;
using engine::Make;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;
using Utility::GameLog;

// --- parts -----------------------------------------------------------------------------------------------------------

void EffectLoadTask::Run() {
    request = pool->InstantiateAsync(bundlePath_, pool->root(), false, -1);
}
// True means there is nothing left to wait for, which includes a failure. No object is stored
// then, and OnInstanceLoaded stops at that.
bool EffectLoadTask::Update() {
    if (!request || request->disposed()) return true;
    if (!request->isDone()) return false;
    if (request->isError()) {
        GameLog::LogError(request->error() +
                          Utility::PUtil::Format(" assetName={0} bundlePath={1}", _assetName, bundlePath_));
        return true;
    }
    modelObj_ = request->sceneObject();
    if (SceneObject* made = modelObj_.Get()) {
        made->GetTransform().SetLocalPosition(vec3(0));
        // OnInstanceLoaded wakes it after SetUp, so it isn't seen at the origin before it has its
        // place.
        made->SetActive(false);
    }
    return true;
}
// The flag is set before the base class cleans up, so repeated calls do nothing. OnInstanceLoaded
// reads the same flag to leave a given-up load alone.
void EffectLoadTask::Destroy() {
    if (!std::exchange(isDestroy, true)) TemplateLoadTask::Destroy();
}

void DelayCloseEffect::WhenCreated() {
    for (auto* renderer : Owner().GetComponentsBelow<engine::MeshRenderer>(true)) meshRenderers.push_back(renderer);
}
void DelayCloseEffect::ShowMeshes(bool shown) {
    // Whole objects are switched, not just the renderers, so whatever else sits on or below them
    // goes too. Renderers that are gone are skipped.
    for (auto& renderer : meshRenderers)
        if (renderer) renderer->Owner().SetActive(shown);
}
// An instance from the pool may have been closed in its last use; without this reset its meshes
// would stay hidden and its next end would skip the fade.
void DelayCloseEffect::WhenEnabled() {
    isSetDelay = false;
    ShowMeshes(true);
}
// The flag tells DestroyEffect that the fade has begun, so its next call really ends the effect.
void DelayCloseEffect::CloseMesh() {
    isSetDelay = true;
    ShowMeshes(false);
}

// --- playing ---------------------------------------------------------------------------------------------------------

void EffectView::InitEffect(Transform* root, Transform* position, GetBoneFunc bone, GetWeaponBoneFunc weaponBone) {
    modelRoot = root;
    getBone = std::move(bone), getWeaponBone = std::move(weaponBone);
    // Without a root there is no queue, and PlayEffectInternalAsync then loads nothing.
    modelLoader = root ? root->Owner().GetOrAddComponent<TaskQueuedScheduler>() : nullptr;
    if (!position && root) position = root->Find("positionRoot");
    if (!position) position = &GetWorld().NewObject("positionRoot", &Owner())->GetTransform();
    positionRoot = position;
}

// Null comes back from a dying view, for a delayed or asynchronous effect and after a failed load.
// Except for the dying view the record is in the list all the same, and can be stopped by key or
// id.
Transform* EffectView::PlayEffect(const std::string& key, const LuaTable& description, InstanceCall asyncCallBack) {
    if (Dying()) return nullptr;
    // Only an effect that has begun is reused; one still in its delay doesn't count. The result is
    // null if the running one is still loading.
    if (!key.empty() && ReadField(description, "isNoNeedNewCreate", false))
        for (auto& other : effects)
            if (other->isPlaying && !other->isScraped && other->key == key) return other->effectTrans.Get();

    auto effect = Make<EffectData>();
    effect->key = key;
    effect->luaTable = description;
    effect->delayTime = ReadField(description, "delay", 0.0f, this);
    effect->durationTime = ReadField(description, "duration", 0.0f, this);
    effect->effectId = ReadField(description, "instanceId", int64_t(0), this);
    effect->isAsync = ReadField(description, "isAsync", false, this);
    effect->asyncCallBack = std::move(asyncCallBack);
    // A missing duration reads as 0 and so means endless.
    effect->isLoop = effect->durationTime <= 0;
    effect->defaultSpeed = ReadField(description, "speed", 1.0f, this);
    effect->freezeWithAnimator = ReadField(description, "freezeWithAnimator", false, this);
    // An effect played during a freeze starts frozen; StopFrameFreeze gives it its default speed.
    effect->currentSpeed = effect->freezeWithAnimator && isInFrameFreeze ? 0 : effect->defaultSpeed;
    // Listed before it starts, so a callback can already find and stop it. The local pointer keeps
    // the record alive even if the list drops it meanwhile.
    effects.push_back(effect);
    // A negative delay also waits for EachFrame, which starts it at its next pass.
    if (effect->delayTime != 0) return nullptr;
    if (effect->isAsync) return PlayEffectInternalAsync(effect), nullptr;
    PlayEffectInternal(*effect);
    CallBack(*effect);
    return effect->effectTrans.Get();
}

/// Each of the two once, in this order.
void EffectView::CallBack(EffectData& effect) {
    // The slot is emptied before the call: the callback may stop this very effect, which clears
    // both slots, or lead back here. After a failed direct load it gets null; after a failed
    // queued load it isn't called.
    if (auto call = std::exchange(effect.asyncCallBack, nullptr)) call(effect.effectTrans.Get());
    if (auto call = std::exchange(effect.delayAsyncCallBack, nullptr)) call(effect.effectTrans.Get());
}

// The order matters: effectTrans is set before placing, trails are cleared after it, and the hooks
// find the instance already in place. The caller must have the record's table still unreleased.
void EffectView::SetUp(EffectData& effect, Transform& instance) {
    effect.mountType = EffectMountType(ReadField(effect.luaTable, "mountType", 0));
    bool onScreen = effect.mountType == EffectMountType::UICamera;
    instance.Owner().SetLayer(onScreen ? LayerDefine::LAYER_UI : LayerDefine::LAYER_DEFAULT, true);
    effect.effectTrans = &instance;
    UpdateEffectTransform(effect.luaTable, instance, effect.mountType);
    // Clearing waits until the instance is placed, or the jump from its former position would be
    // drawn as a streak.
    if (ReadField(effect.luaTable, "trail", false))
        for (auto* trail : instance.Owner().GetComponentsBelow<engine::TrailRenderer>()) trail->Clear();
    effect.delayCloseEffect = instance.Owner().GetComponent<DelayCloseEffect>();
    RunHooks(effect, instance);
}

void EffectView::PlayEffectInternal(EffectData& effect) {
    effect.isNewInstance = ReadField(effect.luaTable, "createNewInstance", false);
    // Set before loading, so EachFrame doesn't try a failed load again. Such a record runs out its
    // duration, or, if endless, stays until it is stopped.
    effect.isPlaying = true;
    Transform* instance = LoadEffect(effect.luaTable);
    if (!instance) return GameLog::LogWarning("effectTrans is null," + effect.key);
    if (effect.isNewInstance) {
        // The pooled instance serves only as the pattern: it is copied while still spawned and
        // goes straight back. DestroyEffect later destroys the copy instead of pooling it.
        SceneObject* spawned = &instance->Owner();
        instance = &engine::Instantiate(*spawned)->GetTransform();
        if (auto* pool = AppFacade::spawnPool()) pool->Despawn(spawned);
    }
    SetUp(effect, *instance);
}

struct NameAndPath {
    std::string name, path;
};
/// "fire_ball" and "effect/prefabs/skill/fire_ball.prefab"; empty, and complained of, when one of the two is missing.
static NameAndPath Resources(const LuaTable& description) {
    // The "Ex" key wins when it has text; otherwise the plain key is read.
    auto first = [&](const char* better, const char* plain) {
        std::string text = ReadField(description, better, "");
        return text.empty() ? ReadField(description, plain, "") : text;
    };
    NameAndPath found{first("effectEx", "effect"), first("pathEx", "path")};
    if (found.name.empty() || found.path.empty()) {
        GameLog::LogError("EffectView",
                          Utility::PUtil::Format("Effect resources data error! {{{0}, {1}}}", found.name, found.path));
        // Both parts come back empty even if only one was missing, so callers need to test just
        // the path.
        return {};
    }
    // A model's path is taken from the top: with isModel "model/cup" becomes "model/cup.prefab",
    // without it "effect/prefabs/model/cup.prefab".
    found.path = (ReadField(description, "isModel", false) ? "" : "effect/prefabs/") + found.path + ".prefab";
    return found;
}

// Null stands for bad resource data, a pool that isn't there yet, or a template that gave no copy.
// The caller has to hand a spawned instance back, as PlayEffectInternal and DestroyEffect do.
Transform* EffectView::LoadEffect(const LuaTable& description) {
    const NameAndPath found = Resources(description);
    if (found.path.empty()) return nullptr;
    if (!AppFacade::spawnPool()) {
        GameLog::LogError("EffectView", "no spawn pool yet: effects play after START_UP");
        return nullptr;
    }
    auto* copies = Mgr::ResourcesManager::CopiesOf(found.path, nullptr, [&](Framework::BaseRequest& request) {
        if (!request.res())
            GameLog::Log("load ab fail:" + found.path);
        else
            GameLog::LogError(Utility::PUtil::Format("LoadEffect failed {0} path:{1}!", found.name, found.path));
    });
    SceneObject* instance = copies ? copies->Spawn() : nullptr;
    return instance ? &instance->GetTransform() : nullptr;
}

void EffectView::PlayEffectInternalAsync(const Ptr<EffectData>& effect) {
    effect->isNewInstance = ReadField(effect->luaTable, "createNewInstance", false);
    // The duration runs from here, not from the instance's arrival: with a duration of 2 seconds
    // and a load of 0.5, the effect is seen for 1.5.
    effect->isPlaying = true;
    auto [name, path] = Resources(effect->luaTable);
    TaskQueuedScheduler* queue = modelLoader.Get();
    // The record stays in the list without an instance, until its time is over or it is stopped.
    if (path.empty() || !queue) return;
    effect->loadTask = Make<EffectLoadTask>(path, name, nullptr);
    auto wanted = [](ITaskBody* task) {
        auto* load = dynamic_cast<EffectLoadTask*>(task);
        return load && !load->isDestroy;
    };
    auto loaded = [](ITaskBody& task) {
        // It was given up while it loaded: what came in the meantime goes back, too.
        if (static_cast<EffectLoadTask&>(task).isDestroy) task.Destroy();
    };
    queue->PushTask(effect->loadTask, wanted, loaded);
    // Queued behind the load, so that its result can be used. The action holds the record itself,
    // which may have ended and left the list by then, but only a checked reference to the view.
    queue->PushAction([view = Ref<EffectView>(this), effect] {
        if (view) view->OnInstanceLoaded(*effect);
    });
}
void EffectView::OnInstanceLoaded(EffectData& effect) {
    // DestroyEffect takes loadTask away, so an effect stopped during its load ends here. A failed
    // load has no object.
    if (!effect.loadTask || effect.loadTask->isDestroy || !effect.loadTask->modelObj()) return;
    SceneObject* instance = effect.loadTask->modelObj();
    // The loaded original stays with loadTask, whose Destroy is called when the effect ends; only
    // the copy is placed and shown.
    if (effect.isNewInstance) instance = engine::Instantiate(*instance);
    SetUp(effect, instance->GetTransform());
    instance->SetActive(true);
    CallBack(effect);
}

// --- time ------------------------------------------------------------------------------------------------------------

/// While it lives ended records keep their places in the list.
struct EffectView::Walk {
    EffectView& view;
    explicit Walk(EffectView& view) : view(view) { ++view.walks_; }
    ~Walk() {
        // Walks nest, since a callback inside EachFrame may call StopEffect. Only the outermost
        // one clears the list; an inner one doing so would shift records under the outer index.
        if (--view.walks_ == 0) view.RemoveAllPredicate();
    }
};

void EffectView::EachFrame(float seconds) {
    // Without both roots all timers stand still: delays don't run out and effects don't end by
    // themselves.
    if (!modelRoot || !positionRoot) return;
    positionRoot->SetPosition(modelRoot->Position());
    Walk walk(*this);
    // By index, with the size read anew each time: callbacks may add effects, which can move the
    // vector's storage. Those added are visited in this same pass.
    for (size_t i = 0; i < effects.size(); ++i) {
        Ptr<EffectData> effect = effects[i];
        if (effect->isScraped) continue;
        // Speed acts only as a switch on the timers: at speed 2 a frame of 0.1 seconds still
        // counts as 0.1, and at 0 it counts as nothing.
        float passed = effect->currentSpeed == 0 ? 0 : seconds;
        if (effect->isPlaying) {
            DelayCloseEffect* closing = effect->delayCloseEffect.Get();
            // An endless effect has no time to count until a stop has begun its fade; durationTime
            // then holds delayCloseTime.
            if (effect->isLoop && !(closing && closing->delayInnoreLoop && closing->IsSetDelay())) continue;
            effect->durationTime -= passed;
            // This may be reached twice. With a duration of 2 and a delayCloseTime of 1, the
            // meshes go after 2 seconds and the effect ends after 3.
            if (effect->durationTime <= 0) DestroyEffect(effect, false);
        } else {
            effect->delayTime -= passed;
            // What the frame overshoots isn't taken off the duration: a delay of 0.05 in a frame
            // of 0.1 starts the effect now with its full time, counted from the next frame.
            if (effect->delayTime > 0) continue;
            if (effect->isAsync) {
                PlayEffectInternalAsync(effect);
            } else {
                PlayEffectInternal(*effect);
                CallBack(*effect);
            }
        }
    }
}

// Unless forced, an effect with a DelayCloseEffect ends in two steps: the first call hides the
// meshes and sets the remaining time, the second does the rest. A second stop during the fade
// therefore ends it at once.
void EffectView::DestroyEffect(const Ptr<EffectData>& effect, bool force) {
    if (effect->isScraped) return;
    DelayCloseEffect* closing = effect->delayCloseEffect.Get();
    if (!force && closing && !closing->IsSetDelay() && closing->delayCloseTime > 0) {
        effect->durationTime = closing->delayCloseTime;
        return closing->CloseMesh();
    }
    effect->isScraped = true;  // its own end may stop it once more
    if (Transform* instance = effect->effectTrans.Get()) {
        SceneObject& object = instance->Owner();
        if (effect->isNewInstance) {
            engine::Destroy(&object);
        } else if (!Dying() || !instance->IsChildOf(&GetTransform())) {  // else it goes with its owner
            // SetUp may have moved the whole instance to the UI layer; the pool gets it back on
            // the default one.
            if (object.Layer() != LayerDefine::LAYER_DEFAULT) object.SetLayer(LayerDefine::LAYER_DEFAULT, true);
            // An instance that came through a load task isn't despawned here but left to the
            // task's own Destroy below.
            if (engine::SpawnPool* pool = effect->loadTask ? nullptr : AppFacade::spawnPool())
                pool->Despawn(&object, &pool->Owner());
        }
        effect->effectTrans = nullptr;
    }
    // This also gives up a load still under way; with loadTask gone, OnInstanceLoaded returns
    // early.
    if (auto task = std::exchange(effect->loadTask, nullptr)) task->Destroy();
    // Called once for each effect, at its real end and not when the fade begins. The instance is
    // already let go, while key and id are still readable.
    if (onDestroyEffect) onDestroyEffect(effect->key, effect->effectId);
    effect->luaTable.Release();
    // The record can outlive its effect in the list or in a queued action, so what its table and
    // callbacks hold is released now. An effect stopped before its instance came doesn't call
    // back.
    effect->asyncCallBack = effect->delayAsyncCallBack = nullptr;
}

void EffectView::StopWhere(const std::function<bool(const EffectData&)>& wanted) {
    Walk walk(*this);
    // The count stays valid because the walk keeps the list from shrinking, even if a callback
    // stops other effects.
    for (size_t i = 0, count = effects.size(); i < count; ++i)  // not those that begin meanwhile
        if (Ptr<EffectData> effect = effects[i]; !effect->isScraped && wanted(*effect)) DestroyEffect(effect, false);
}
void EffectView::StopEffect(const std::string& key) {
    StopWhere([&](const EffectData& effect) { return effect.key == key; });
}
void EffectView::StopEffectById(int64_t id) {
    // Effects without an instanceId have id 0, so stopping id 0 ends all of them.
    StopWhere([&](const EffectData& effect) { return effect.effectId == id; });
}
void EffectView::DestroyAllEffect() {
    Walk walk(*this);
    // The pointer is copied because onDestroyEffect may add an effect, and a reference into the
    // vector could then dangle.
    for (size_t i = 0, count = effects.size(); i < count; ++i) DestroyEffect(Ptr<EffectData>(effects[i]), true);
}
// Ends are forced, without fades, as no later frame would count them down.
void EffectView::WhenDestroyed() {
    DestroyAllEffect();
}

/// The last living ones take the places of those that ended.
void EffectView::RemoveAllPredicate() {
    // Below front all are living, from back on all have ended. With x and y ended, a x b y c
    // becomes a c b y x and is cut to a c b. The order isn't kept, so the first match for a shared
    // key can change.
    size_t front = 0, back = effects.size();
    while (front < back) {
        if (!effects[front]->isScraped) {
            ++front;
        } else if (effects[--back]->isScraped) {
            continue;
        } else {
            std::swap(effects[front++], effects[back]);
        }
    }
    effects.resize(back);
}

// --- questions and switches ------------------------------------------------------------------------------------------

void EffectView::LeavePart(const Transform& part) {
    // Ended effects have no effectTrans any more and are passed over.
    for (auto& effect : effects)
        if (Transform* instance = effect->effectTrans.Get(); instance && instance->IsChildOf(&part)) {
            instance->SetParent(modelRoot.Get(), false);
            effect->lostBone = true;
        }
}
// Places the marked effects anew from their stored tables, asking for the bone again, so the
// lookups must already know the new part. Layers, trails and hooks are left as they are. The mark
// is cleared even when the instance has gone.
void EffectView::HangAgain() {
    for (auto& effect : effects)
        if (std::exchange(effect->lostBone, false) && effect->effectTrans)
            UpdateEffectTransform(effect->luaTable, *effect->effectTrans, effect->mountType);
}

/// Effects in the world, on the screen and at a bone's height are not the figure's own.
static bool IsOnFigure(EffectView::EffectMountType type) {
    using enum EffectView::EffectMountType;
    // World, Camera, UICamera and FollowBoneHeight fall to the default, as do numbers outside the
    // enum.
    switch (type) {
        case Local:
        case FollowBone:
        case FollowPosition:
        case FollowPositionAndRotation:
        case HangWeapon:
        case HangTarget:
        case HangWeapon_Top:
        case HangWeapon_Center:
        case HangWeapon_Bottom:
            return true;
        default:
            return false;
    }
}
void EffectView::SetShown(bool shown) {
    Walk walk(*this);
    for (size_t i = 0; i < effects.size(); ++i) {
        Ptr<EffectData> effect = effects[i];
        // Before SetUp a record still has the mount type Local, whatever its table says. Hiding it
        // only logs a warning, and nothing is remembered, so it shows when it comes.
        if (effect->isScraped || !IsOnFigure(effect->mountType)) continue;
        if (shown && effect->mountType == EffectMountType::Local) continue;  // stays hidden to its end
        if (Transform* instance = effect->effectTrans.Get())
            instance->Owner().SetActive(shown);
        else
            GameLog::LogWarning("EffectTrans Not Exits:" + effect->key);
    }
}
void EffectView::HideEffect() {
    SetShown(false);
}
void EffectView::ShowEffect() {
    SetShown(true);
}

// The first living record with this id decides: null can also mean that it is still delayed or
// loading.
Transform* EffectView::GetEffect(int64_t id) const {
    for (auto& effect : effects)
        if (!effect->isScraped && effect->effectId == id) return effect->effectTrans.Get();
    return nullptr;
}
Transform* EffectView::GetEffectByKey(const std::string& key) const {
    for (auto& effect : effects)
        if (!effect->isScraped && effect->key == key) return effect->effectTrans.Get();
    return nullptr;
}

void EffectView::SetEffectRenderLevel(int level) {
    constexpr int kSparing = 3;
    if (level == renderLevel) return;
    // The pool is cleared only on entering or leaving the sparing level: 2 to 3 and 3 to 1 do it,
    // 1 to 2 doesn't. The old level is needed for this, so it is replaced last.
    if (engine::SpawnPool* pool = AppFacade::spawnPool(); pool && (level == kSparing || renderLevel == kSparing))
        pool->ClearUnused();
    renderLevel = level;
}

bool EffectView::FrameFreeze(float duration) {
    if (!ActiveAndEnabled()) return true;
    // The newest freeze replaces the running one instead of adding to it: 0.5 seconds, followed
    // after 0.2 by a freeze of 0.1, ends at about 0.3.
    if (frameFreezeRoutine) frameFreezeRoutine->Stop();
    frameFreezeRoutine = StartRoutine(FreezeFor(duration));
    return true;
}
engine::Routine EffectView::FreezeFor(float seconds) {
    StartFrameFreeze();
    co_await engine::Seconds(seconds);
    StopFrameFreeze();
}
/// With its object the routine ends in the middle: nothing stays frozen for it.
void EffectView::WhenDisabled() {
    // A freeze begun directly by StartFrameFreeze has no routine and lasts through the disabling
    // until StopFrameFreeze is called.
    if (frameFreezeRoutine && !frameFreezeRoutine->Done()) StopFrameFreeze();
}
void EffectView::StartFrameFreeze() {
    // PlayEffect reads the flag, so effects that begin during the freeze are held as well.
    isInFrameFreeze = true;
    for (auto& effect : effects)
        if (effect->freezeWithAnimator) effect->currentSpeed = 0;
}
void EffectView::StopFrameFreeze() {
    if (auto run = std::exchange(frameFreezeRoutine, nullptr)) run->Stop();  // or it would end the next freeze
    for (auto& effect : effects)
        if (effect->freezeWithAnimator) effect->currentSpeed = effect->defaultSpeed;
    isInFrameFreeze = false;
}

float EffectView::GetShowEffectMaxDurationTime() const {
    constexpr float kMost = 5;
    float longest = 0;
    for (auto& effect : effects) {
        if (effect->isScraped) continue;
        // An effect still in its delay has its whole run ahead, so the answer is the maximum at
        // once.
        if (!effect->isPlaying) return kMost;
        // Endless effects don't count, as they have no end to wait for. Durations of 2 and 8 give
        // 5, a single one of 2 gives 2.
        if (!effect->isLoop) longest = std::max(longest, effect->durationTime);
    }
    return std::min(longest, kMost);
}
void EffectView::SetShowEffectParentToPositionRoot() {
    if (!positionRoot) return;
    // Holds its own reference to the root, because it may run much later from CallBack, when the
    // root could be gone.
    auto stay = [root = positionRoot](Transform* instance) {
        if (!instance || !root) return;
        instance->SetParent(root.Get());
        instance->SetLocalScale(vec3(1));
    };
    for (auto& effect : effects) {
        if (effect->isScraped) continue;
        if (!effect->effectTrans) {  // it follows when it comes, and those behind it stay where they are
            // CallBack runs it after the caller's own callback, so this parent and scale have the
            // last word.
            effect->delayAsyncCallBack = stay;
            return;
        }
        stay(effect->effectTrans.Get());
    }
}

DESCRIBE(DelayCloseEffect) {
    type.Name("DelayCloseEffect");
    type.Base<engine::Component>();
    // Just the two settings are described; the renderer list and the closing flag are filled in
    // while the effect runs.
    type.Fields<&DelayCloseEffect::delayCloseTime, &DelayCloseEffect::delayInnoreLoop>();
}
DESCRIBE(EffectView) {
    type.Base<Core::UIPage>();
    type.Summary("Plays the named effects of one owner.");
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::DelayCloseEffect::meshRenderers);
GROWS(ZQ::FwGame::EffectView::effects);
