#pragma once
#include <array>

#include "assets/task_queue.h"
#include "core/ui_page.h"
#include "engine/animation/animator.h"
#include "presentation/material_loads.h"
#include "presentation/model_other_material.h"

/// What an entity carries: weapons in its hands or stowed away, wings, a companion. Each piece hangs on a bone that
/// depends on its state: drawn or stowed, on foot or riding, during some skills elsewhere.
/// The entity makes it, the model view initialises it and hands it the scripts' list; `equipId` is the place in that
/// list, 0 to 4. Pieces load through the model's queue. Errors: a missing bone is logged, and the piece stays where it
/// is.
namespace ZQ::Entites {
class Entity;
class MovableEntity;
}  // namespace ZQ::Entites
namespace ZQ::FwGame {

class CommonShaderView;
class ModelView;
class SkeletonView;

class EquipModelLoader final : public Core::Page_opt {
public:
    static constexpr const char *TAG = "EquipModelLoader", *HP_SPECIAL_MOUNTPOINT = "HP_special_mountpoint",
                                *SKILL_LAYER = "SkillLayer", *SKILL_BREAK_TRIGGER = "skill_break";
    static constexpr int32_t slots = 5;

    class EquipModelLoadTask final : public TemplateLoadTask {
    public:
        int32_t equipId = 0, modelId = 0, intensifyLv = 0, quality = 0, addCount = 0;
        bool isSpecial = false;
        // Where it hangs when drawn and when stowed: now, on foot, in skills, at the special place, riding.
        std::string hpActive, hpInactive, lastHpActive, lastHpInactive, skillHpActive, skillHpInactive, specialHpActive,
            specialHpInactive, mountHpActive, mountHpInactive;
        bool isWing = false, isDevilPet = false, isTempWeapon = false;
        engine::Ref<engine::Animator> weaponAnimator;
        int32_t scrollLayer = 0;
        bool isEquip = true;
        engine::Ptr<EquipModelLoadTask> second;  // the other one of a pair, as twin swords
        MaterialsBefore before;

        const std::string& assetName() const override;
        const std::string& bundlePath() const override;
        std::string ToString() const;
        void Destroy() override;

    private:
        mutable std::string assetNameText_, bundlePathText_;
    };
    using Task = engine::Ptr<EquipModelLoadTask>;

    EquipModelLoader(engine::SceneObject* obj, engine::Transform* tran, ModelView* mView);
    ~EquipModelLoader() override;

    int32_t sortingOrder = 201;
    engine::Ptr<ModelOtherMaterial> modelOtherMaterial;
    engine::Ref<TaskQueuedScheduler> queue;
    std::array<Task, slots> equipModels;
    std::array<bool, slots> equipStates{}, equipVisibles{true, true, true, true, true};
    bool isInitialized = false;
    engine::Ref<SkeletonView> skeletonView;
    engine::Ref<CommonShaderView> shaderView;
    engine::Event<> eventEquipLoaded, eventEquipUnload, eventEquipTaskFinished;
    engine::Ref<Entites::Entity> entity;
    engine::Ref<ModelView> modelView;
    engine::Ptr<engine::RoutineRun> flyStartRoutine;

    void Initialize();
    /// None empties every place.
    bool InitEquipsModel(const engine::LuaTable& equips, Entites::Entity* entityParam);
    /// Drawn or stowed.
    void ChangeEquipState(int32_t equipId, bool active);
    void SkillChangeEquipInfo(int32_t equipId, bool state);
    void SkillChangeEquipSpecialMountPoint(int32_t equipId, bool state);
    void SetEquipVisible(int32_t equipId, bool active);
    void SetModelVisible(bool visible);
    engine::SceneObject* GetEquipWeaponObj(int32_t equipId) const;
    engine::Transform* GetEquipBoneTransformByWeaponId(int32_t equipId, const std::string& equipBoneName) const;

    engine::Animator* GetWeaponAnimator(int32_t equipId) const;
    void PlayWeaponSkillAnim(const std::string& animName, int32_t equipId, float transition, float speed);
    void BreakWeaponSkillAnim();
    void StopWeaponSkillAnim();
    void SetWeaponAnimTrigger(const std::string& paramName, int32_t equipId);
    void SetWeaponAnimFloat(const std::string& paramName, float value, int32_t equipId);
    void SetWeaponAnimInt(const std::string& paramName, int32_t value, int32_t equipId);
    void SetWeaponAnimBool(const std::string& paramName, bool value, int32_t equipId);
    bool JudgeHaveWeaponAnimator() const;
    void SetSortingOrder(int32_t order) { sortingOrder = order; }

    void SetFlyStartAnim(Entites::MovableEntity* entity, engine::Transform* skeleton, engine::Transform* equip,
                         engine::Transform* equipBone, engine::vec3 delta, engine::vec3 euler);
    void SetFlyIdleAnim(Entites::MovableEntity* entity);

    void DestroyAllModel();
    void WhenDestroyed() override;

private:
    static bool Inside(int32_t equipId) { return equipId >= 0 && equipId < slots; }
    EquipModelLoadTask* Loaded(int32_t equipId) const;
    void QueueTask(const Task& task);
    bool OnEquipModelWillLoad(const Task& task);
    void OnEquipModelLoaded(const Task& task);
    void OnSecondLoaded(const Task& task);
    void Dress(EquipModelLoadTask& piece);
    void Unload(EquipModelLoadTask& task);
    void ChangeModelIntensify(const EquipModelLoadTask& task);
    void Intensify(EquipModelLoadTask& shown, const EquipModelLoadTask& levels, bool registerThem);
    void HangByState(EquipModelLoadTask& task, bool active);
    void ChangeEquipNode(EquipModelLoadTask& task, const std::string& holdPosition, bool isSpecial);
    void BindWingAnimatorToEntity(EquipModelLoadTask& task);
    engine::Routine TakeOff(engine::Ref<Entites::MovableEntity> who, engine::Ref<engine::Transform> skeleton,
                            engine::Ref<engine::Transform> equip, engine::Ref<engine::Transform> equipBone,
                            engine::vec3 delta, engine::vec3 euler);
};
}  // namespace ZQ::FwGame
