#pragma once
#include "assets/task_queue.h"
#include "core/ui_page.h"

/// Makes of a script's description the model that an entity shows: one template (monsters, people of the town, items)
/// or an avatar put together from parts, with what it carries, and its seat on a mount. It lies on the object
/// "ModelRoot" beside its task queue, skeleton view, shader view and animator loader. All loads go through that one
/// queue, one at a time, in the order in which they were asked for; a new model stays hidden until it is whole.
/// Example, in a script: entity.modelView:ChangeModel({ modelId = 30001, hasShadow = true })
class Xifengci_Lei;
namespace ZQ::Entites {
class DisplayEntity;
class Entity;
}  // namespace ZQ::Entites
namespace ZQ::FwGame {

class AvatarModelLoader;
class CommonShaderView;
class EquipModelLoader;
class FacialTouch;
class FacialView;
class LookAtView;
class SimpleModelLoader;
class SkeletonView;
struct SimpleModel;

class ModelView final : public Core::UIPage {
public:
    int64_t entityId = 0;
    bool isAvatarModel = false;
    engine::Ref<SkeletonView> skeletonView;
    engine::Ref<CommonShaderView> shaderView;
    int32_t physiqueId = 0;               // of the model that was asked for last, or the avatar's physique
    engine::Ref<Entites::Entity> entity;  // none for models that only show
    engine::Event<> eventSkeletonLoaded, eventSkeletonUnload, eventStartTask, eventFinishTask;
    engine::Ref<engine::Transform> modelRoot;
    engine::Ref<TaskQueuedScheduler> modelLoader;
    engine::Ptr<SimpleModelLoader> simpleModel;
    engine::Ptr<AvatarModelLoader> avatarModel;
    engine::Ptr<EquipModelLoader> equipsModel;
    engine::Ref<FacialView> facialView;

    ModelView();
    ~ModelView() override;
    void Initialize(int64_t entityId, engine::Transform* modelRoot, Entites::Entity* entity);
    /// For messages to it, its face and its materials.
    void SetEntityId(int64_t id);
    bool IsAllTaskFinished() const;

    // --- the model ---
    /// False when the table describes none.
    bool ChangeModel(const engine::LuaTable& proxy);
    void ChangeSimpleModel(const SimpleModel& model);
    void ChangeAvatarModel(const engine::LuaTable& avatarInfo, const std::string& animatorInfo, bool noAnim,
                           float modelScale, bool flyAnime);
    void ChangeEmptyModel(const engine::LuaTable& proxy);
    void DestroyAllModel();
    void DestroyModelView() { DestroyAllModel(); }
    void SetModelVisible(bool visible);
    void SetSimpleModelVisible(bool visible);
    void SetAvatarModelVisible(bool visible);
    void SetEquipModelVisible(bool visible);
    AvatarModelLoader* GetAvatarModelLoader() const { return avatarModel.Get(); }
    SimpleModelLoader* GetSimpleModelLoader() const { return simpleModel.Get(); }
    /// 0: head, body, arm, leg, foot in this order; 1 to 5: one of them. None for other numbers.
    std::optional<std::vector<engine::Ref<engine::SceneObject>>> GetPartObjs(int32_t type) const;
    void ShowMonsterDeadEffect();

    // --- on a mount ---
    void HangMount(const engine::LuaTable& mountProxy);
    void UnHangMount(const engine::LuaTable& mountProxy);
    /// 1: to the bone for running; else to the one for standing.
    void ChangeMountHang(Entites::Entity* mount, int32_t changekey);
    void HangMountOnUI(Entites::DisplayEntity* pEntity, Entites::DisplayEntity* mountEntity, engine::vec3 scale);

    // --- what it carries; `equipId` is the place in the scripts' list, from 0 ---
    void ChangeEquipsModel(const engine::LuaTable& equipsInfo);
    void ChangeEquipState(int32_t equipId, bool state);
    void SkillChangeEquipInfo(int32_t equipId, bool state);
    void SkillChangeEquipSpecialMountPoint(int32_t equipId, bool state);
    void SetEquipVisible(int32_t equipId, bool state);
    engine::Transform* GetWeaponBoneByEquipId(int32_t equipId, const std::string& weaponBoneName) const;
    engine::SceneObject* GetEquipWeaponObj(int32_t equipId) const;
    void PlayWeaponSkillAnim(const std::string& animName, float transition, float speed, int32_t equipId);
    void BreakWeaponSkillAnim();
    void StopWeaponSkillAnim();
    bool JudgeHaveWeaponAnimator() const;
    void SetWeaponAnimTrigger(const std::string& paramName, int32_t equipId);
    void SetWeaponAnimFloat(const std::string& paramName, float value, int32_t equipId);
    void SetWeaponAnimInt(const std::string& paramName, int32_t value, int32_t equipId);
    void SetWeaponAnimBool(const std::string& paramName, bool value, int32_t equipId);

    // --- face, eyes, badge ---
    FacialView* CreateFacialView();
    FacialView* GetFacialView() const { return facialView.Get(); }
    void BindFacialTouch(FacialTouch* facialTouch);
    LookAtView* CreateLookAtView() const { return GetLookAtView(); }
    LookAtView* GetLookAtView() const { return lookAtView_.Get(); }
    /// Gives the view the animator and the eyes, now and after each new model.
    void SetLookAtView(LookAtView* view);
    void SetEyeballRandomMoveActive(bool active);
    void ShowUnionIdentification();
    void DestryUnionModel();

    // --- looks ---
    void EnableShadow(bool enable) {}
    void ReceiveShadow(bool enable);
    void EnableKeyWord(const std::string& key, bool enable) {}
    void EnableXRay(bool enable);
    void SetInt(const std::string& key, int32_t value) {}
    void SetFloat(const std::string& key, float value) {}
    void SetVector(const std::string& key, engine::vec2 value) {}
    void SetVector(const std::string& key, engine::vec3 value) {}
    void SetVector(const std::string& key, engine::vec4 value) {}
    void SetColor(const std::string& key, engine::Color color) {}
    void ChangeModelColor(float r, float g, float b, float a);
    void ChangeModelColor();  // as the entity's script says
    void ResetModelColor();
    void RestModelColor();
    /// For avatars: 0 all parts, 1 body, 2 head, 3 arm, 4 leg, 5 foot.
    void AddOtherMat(const std::string& matResPath, int32_t avatarModelPartType);
    void RemoveOtherMat(const std::string& matResPath, int32_t avatarModelPartType);
    void RegisterXiFengCiLeiMesh(Xifengci_Lei* lei, bool isAvatarModel);

    // --- told by its loaders ---
    void EventSkeletonLoaded();
    void EventSkeletonUnload();

    const Core::MessageTable& Handlers() const override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    bool ForMe(Core::IMessage& message, engine::LuaTable& body) const;
    void OnModelChanged(Core::IMessage& message);
    void OnChangeEquipsModel(Core::IMessage& message);
    enum class Kind { None, Simple, SimpleUI, Item, ItemUI, Avatar };
    bool MakeRoom(Kind kind, int32_t id);
    void QueueStart(bool avatar);
    void BindLookAt();
    bool AvatarServes() const;
    void TakeMount(Entites::DisplayEntity& mount, engine::Transform& home);
    Kind kind_ = Kind::None;  // of the model that `physiqueId` names
    engine::Ref<LookAtView> lookAtView_;
    engine::Ref<ModelView> rider_;  // who hung his figure on this one's bones last
};
}  // namespace ZQ::FwGame
