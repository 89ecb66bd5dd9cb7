#pragma once
#include <functional>
#include <string>
#include <vector>

#include "assets/task_queue.h"
#include "core/ui_page.h"
#include "engine/base/maths.h"

/// Plays the named effects of one owner: an entity, an actor of a cutscene, or the main player's screen.
/// Scripts describe an effect by a table; the view makes its instance (at once, or queued with the owner's other
/// loads), places it, counts its delay and its duration, and gives it back to its pool. docs/effects.md lists the
/// table's keys.
///
///     auto* view = owner->GetOrAddComponent<EffectView>();
///     view->InitEffect(&owner->GetTransform(), nullptr, [&](auto& name) { return FindBone(name); }, nullptr);
///     view->PlayEffect("burn", description, [](engine::Transform* instance) { ... });   // {effect=, path=, duration=}
///     view->StopEffect("burn");
///
/// Callbacks run inside the calls and frames that cause them, and may play and stop effects of the same view.
/// Threads: main thread.
class PilihuixuanzhanCtrl;
namespace ZQ::FwGame {

/// Loads an instance of an effect through its owner's queue, asleep until it is placed.
class EffectLoadTask final : public TemplateLoadTask {
public:
    using TemplateLoadTask::TemplateLoadTask;
    bool isDestroy = false;
    void Run() override;
    bool Update() override;
    void Destroy() override;
};

/// On the root of an effect's template: after its end the meshes go at once, and the rest fades for a while.
class DelayCloseEffect final : public engine::Component {
public:
    float delayCloseTime = 1;
    bool delayInnoreLoop = true;  // endless effects end after that time, too
    std::vector<Ref<engine::Component>> meshRenderers;

    bool IsSetDelay() const { return isSetDelay; }
    void CloseMesh();
    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override { isSetDelay = false; }

private:
    void ShowMeshes(bool shown);
    bool isSetDelay = false;
};

class EffectView final : public Core::UIPage {
public:
    enum class EffectMountType {
        Local,
        FollowBone,
        FollowPosition,
        FollowPositionAndRotation,
        World,
        Camera,
        FollowBoneHeight,
        UICamera,
        HangWeapon,
        HangTarget,
        HangWeapon_Top,
        HangWeapon_Center,
        HangWeapon_Bottom
    };
    using InstanceCall = std::function<void(engine::Transform*)>;
    using GetBoneFunc = std::function<engine::Transform*(const std::string&)>;
    using GetWeaponBoneFunc = std::function<engine::Transform*(int, const std::string&)>;

    /// One played effect, from `PlayEffect` to its end.
    struct EffectData : engine::Counted {
        int64_t effectId = 0;
        std::string key;
        engine::LuaTable luaTable;
        Ref<engine::Transform> effectTrans;  // none while it is delayed or loads
        bool isNewInstance = false;          // a private copy, destroyed at its end
        bool isPlaying = false;
        bool isScraped = false;  // has ended; leaves the list at the next cleanup
        bool lostBone = false;   // what it hung on went
        bool freezeWithAnimator = true;
        float delayTime = 0;
        bool isLoop = false;  // until it is stopped
        float durationTime = 0;
        float currentSpeed = 1, defaultSpeed = 1;  // 0 stops its timers; particles have a speed of their own
        EffectMountType mountType = EffectMountType::Local;
        Ptr<EffectLoadTask> loadTask;
        bool isAsync = false;
        InstanceCall asyncCallBack;
        Ref<DelayCloseEffect> delayCloseEffect;
        InstanceCall delayAsyncCallBack;
    };

    int renderLevel = 1;
    Ref<engine::Transform> modelRoot;
    Ref<engine::Transform> positionRoot;  // goes where the model root is, and doesn't turn with it
    std::vector<Ptr<EffectData>> effects;
    bool isInFrameFreeze = false;
    Ptr<engine::RoutineRun> frameFreezeRoutine;
    std::function<void(const std::string& key, int64_t id)> onDestroyEffect;
    GetBoneFunc getBone;
    GetWeaponBoneFunc getWeaponBone;
    Ref<TaskQueuedScheduler> modelLoader;

    /// Without a position root it takes the model root's child of that name, or makes one.
    void InitEffect(engine::Transform* modelRoot, engine::Transform* positionRoot, GetBoneFunc getBone,
                    GetWeaponBoneFunc getWeaponBone);
    /// The instance, if it is there already.
    engine::Transform* PlayEffect(const std::string& key, const engine::LuaTable& description,
                                  InstanceCall asyncCallBack = nullptr);
    void StopEffect(const std::string& key);
    void StopEffectById(int64_t id);
    void DestroyAllEffect();
    void HideEffect();
    void ShowEffect();
    engine::Transform* GetEffect(int64_t id) const;
    engine::Transform* GetEffectByKey(const std::string& key) const;
    void SetEffectRenderLevel(int level);

    bool FrameFreeze(float duration);
    void StartFrameFreeze();
    void StopFrameFreeze();

    /// How long a dying owner has to wait for its effects, 5 seconds at most.
    float GetShowEffectMaxDurationTime() const;
    /// They stay where they are when the owner's model goes.
    void SetShowEffectParentToPositionRoot();
    /// A part of the model goes back to its pool: what hangs on it waits at the model root for the next one.
    void LeavePart(const engine::Transform& part);
    void HangAgain();

    /// A new instance from the shared spawn pool.
    engine::Transform* LoadEffect(const engine::LuaTable& description);
    void UpdateParticlesFlyInfo(int64_t id, const engine::LuaTable& table);

    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

private:
    void PlayEffectInternal(EffectData& effect);
    void PlayEffectInternalAsync(const Ptr<EffectData>& effect);
    void OnInstanceLoaded(EffectData& effect);
    /// Layers, place, trails and hooks of a new instance.
    void SetUp(EffectData& effect, engine::Transform& instance);
    static void CallBack(EffectData& effect);
    void DestroyEffect(const Ptr<EffectData>& effect, bool force);
    void SetShown(bool shown);
    void StopWhere(const std::function<bool(const EffectData&)>& wanted);
    void RemoveAllPredicate();
    engine::Routine FreezeFor(float seconds);

    // effect_placement.cpp
    void UpdateEffectTransform(const engine::LuaTable& description, engine::Transform& instance,
                               EffectMountType mountType);
    void PlaceOnCharacter(const engine::LuaTable& description, engine::Transform& instance, EffectMountType mountType);
    void PlaceOnScreen(const engine::LuaTable& description, engine::Transform& instance);
    void PlaceOnWeapon(const engine::LuaTable& description, engine::Transform& instance, EffectMountType mountType);

    // effect_hooks.cpp: what the instance's own controllers want to know of the description
    void RunHooks(EffectData& effect, engine::Transform& instance);
    void UpdateZhangXinLeiEffect(const engine::LuaTable& description, engine::Transform& instance);
    void UpdatePiLiHuiXuanZhanEffect(EffectData& effect, engine::Transform& instance);
    engine::Routine LoadWeaponIE(Ptr<EffectData> effect, Ref<PilihuixuanzhanCtrl> whirl, int modelId,
                                 Ptr<Framework::BaseRequest> request);
    void SetMoveSelfEffect(const engine::LuaTable& description, engine::Transform& instance);
    void SetXifengciLei(engine::Transform& instance);
    void UpdateYouhunEffect(const engine::LuaTable& description, engine::Transform& instance);
    void UpdateBezierPathInfoEffect(const engine::LuaTable& description, engine::Transform& instance);
    void UpdateParticlesFlyInfo(const engine::LuaTable& table, engine::Transform* instance);

    struct Walk;
    int walks_ = 0;  // under way over the records, which keep their places meanwhile
};
}  // namespace ZQ::FwGame
