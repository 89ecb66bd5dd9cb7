#pragma once
#include <array>
#include <map>

#include "assets/task_queue.h"
#include "core/ui_page.h"
#include "engine/animation/spring_bone.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "presentation/material_loads.h"
#include "presentation/model_other_material.h"

/// Puts an avatar together: one skeleton for each physique, five skinned parts and a shadow, each bound to that
/// skeleton by the names of its bones; then what decorates it: effects of its equipment, a badge, eyes, colours,
/// further materials, and swinging hair and cloth. The model view owns it. All pieces load through the model's queue,
/// one after another; parts that stay are not loaded again. A bone that the skeleton lacks stays empty in the mesh. The
/// code lies in avatar_model_loader.cpp (assembly) and avatar_extras.cpp (the rest).
class SpringBoneEx;
class Xifengci_Lei;
namespace ZQ::Entites {
class Entity;
}
namespace ZQ::FwGame {

class AnimatorLoader;
class CommonShaderView;
class FacialTouch;
class FacialView;
class LookAtView;
class ModelView;
class SkeletonView;

enum class AvatarModelPartType : int32_t { all, body, head, arm, leg, foot };

class AvatarBoneInfoHelper {
public:
    /// The names of the mesh's bones, in its order.
    static std::vector<std::string> GetBoneTree(engine::SkinnedMeshRenderer* meshRenderer,
                                                const std::string& assetName);
};

class AvatarModelLoader final : public Core::Page_opt {
public:
    static constexpr const char *TAG = "AvatarModelLoader", *physiqueKey = "physique", *shadowKey = "shadow",
                                *bodyKey = "body", *headKey = "head", *armKey = "arm", *legKey = "leg",
                                *footKey = "foot", *faceKey = "face", *hairKey = "hair", *eyeballKey = "eyeball",
                                *effectKey = "HP_Effect_{0}_{1}", *HP_team_info = "HP_team_info",
                                *matReplace = " (Instance)", *FACIAL_HAIR_COLOR_KEY = "_Color",
                                *FACIAL_HAIR_COLOR2_KEY = "_MixedColor",
                                *FACIAL_HAIR_SPECULAR_COLOR_KEY = "_SpecularColor",
                                *FACIAL_HAIR_SPECULAR_COLOR2_KEY = "_SpecularColor2";
    static constexpr std::array<const char*, 6> partKeys{"body", "head", "arm", "leg", "foot", "shadow"};

    struct HairColor {
        engine::Color color{0, 0, 0, 0}, color2{0, 0, 0, 0}, specColor{0, 0, 0, 0}, specColor2{0, 0, 0, 0};
    };

    class AvatarModelLoadTask final : public TemplateLoadTask {
    public:
        std::string key;
        int32_t physiqueId = 0, modelId = 0, qualityLevel = 0, intensifyLv = 0, quality = 0;
        std::string effect;
        int32_t addCount = 0;
        std::string pos = "0";
        std::vector<engine::Ref<engine::SceneObject>> childs;
        bool isSpecial = false, isInlimitPlayerNum = false, isSceneHaveHigh = false, enableShadow = true, isUI = false;
        int32_t scrollLayer = 0;

        /// The same piece as a new task, for a copy of its object.
        engine::Ptr<AvatarModelLoadTask> ForCopy(engine::SceneObject& copy) const;
        const std::string& assetName() const override;
        const std::string& bundlePath() const override;
        std::string ToString() const;
        void Destroy() override;
        void Forget() { modelObj_ = nullptr; }

    private:
        mutable std::string assetNameText_, bundlePathText_;
    };
    using Task = engine::Ptr<AvatarModelLoadTask>;

    AvatarModelLoader(engine::SceneObject* obj, engine::Transform* tran, ModelView* mView);
    ~AvatarModelLoader() override;

    int32_t qualityLevel = 0;
    float physiqueScale = 1;
    std::map<std::string, engine::Ptr<ModelOtherMaterial>> otherMats;
    std::map<std::string, std::vector<engine::Ref<Xifengci_Lei>>> xifengci_Leis;
    engine::Ref<TaskQueuedScheduler> queue;
    Task physiqueModel;
    std::array<Task, partKeys.size()> partModels;  // in the order of `partKeys`
    std::map<std::string, Task> partModelsNew;     // effects, by the names of their templates
    std::array<std::string, partKeys.size()> partModelsLevel;
    engine::Ptr<TemplateLoadTask> eyeballModel;
    bool isInLoading = false, isCustomVisible = true;
    engine::Ref<SkeletonView> skeletonView;
    engine::Ref<CommonShaderView> shaderView;
    engine::Ref<FacialView> facialView;
    engine::Ref<FacialTouch> facialTouch;
    engine::Ref<LookAtView> lookAtView;
    engine::Ref<AnimatorLoader> animatorLoader;
    bool eyeballMoveActive = false;
    Task UnionModelTask;
    engine::Event<> eventSkeletonLoaded, eventSkeletonUnload;
    engine::Ref<ModelView> modelView;
    engine::Ref<Entites::Entity> entity;

    // --- assembly ---
    void Initialize();
    bool OnModelChanged(const engine::LuaTable& table, const std::string& animatorInfo, bool noAnim, bool flyAnime);
    void SetLoadingState(bool loading);
    void SetModelVisible(bool visible);
    bool isVisible() const { return !isInLoading && isCustomVisible; }
    void SetModelVisibleInternal(bool visible);
    bool IsAllTaskFinished() const;
    engine::SceneObject* GetModelObj(const std::string& key) const;
    engine::SceneObject* GetBodyModelObj() const { return GetModelObj(bodyKey); }
    engine::SceneObject* GetHeadModelObj() const { return GetModelObj(headKey); }
    engine::SceneObject* GetArmModelObj() const { return GetModelObj(armKey); }
    engine::SceneObject* GetLegModelObj() const { return GetModelObj(legKey); }
    engine::SceneObject* GetFootModelObj() const { return GetModelObj(footKey); }
    void DestroyAllModel();
    std::vector<engine::Ref<engine::Material>> GetLimitShadowShader();
    /// "hand" for "arm", "trunk" for "body"; others as they are.
    static std::string getResModelKey(const std::string& key);

    // --- decorations ---
    void ShowUnionIdentification();
    void DestryUnionModel();
    void BindFacialView(FacialView* view);
    void BindFacialTouch(FacialTouch* touch);
    void BindLookAtView(LookAtView* view);
    void SetEyeballRandomMove(bool active);
    void SetHairColor(const HairColor& hairColor);
    void SaveModelColor();
    void ChangeModelColor(float r, float g, float b, float a);
    void ChangeModelColor() { CallForRenderers("changeModelColor"); }
    void ResetModelColor();
    void RestModelColor() { CallForRenderers("resetModelColor"); }
    void AddOtherMat(const std::string& matResPath, int32_t avatarModelPartType);
    void RemoveOtherMat(const std::string& matResPath, int32_t avatarModelPartType);
    void RegisterXiFengCiLeiMesh(Xifengci_Lei* lei);

    void WhenDestroyed() override;

private:
    static int PlaceOf(std::string_view key);  // among the parts; -1 for none
    static std::string GetAvatarModelPartName(int32_t type);
    static std::vector<engine::Renderer*> GetAvatarRenderer(engine::SceneObject& object);

    bool OnPhysiqueWillLoad(const AvatarModelLoadTask& task);
    void OnPhysiqueLoaded(const Task& task);
    bool OnPartModelWillLoad(const AvatarModelLoadTask& task);
    void OnPartModelLoaded(const Task& task);
    void RemovePart(AvatarModelLoadTask& part);
    void Unregister(engine::SceneObject& object, bool all);
    Task DressPart(const Task& loaded, engine::SkinnedMeshRenderer& source);
    void AddChildMeshes(AvatarModelLoadTask& part, engine::SceneObject& copy);
    void BindByName(engine::SkinnedMeshRenderer& target, engine::SkinnedMeshRenderer& source, bool shadow);

    void ChangeModelIntensify(const AvatarModelLoadTask& task);
    void Intensify(engine::SceneObject& object, const AvatarModelLoadTask& task);
    void QueueEffects(const engine::LuaTable& table, const AvatarModelLoadTask& part, bool reduced);
    bool OnBeforeEffectLoad(const Task& task);
    void OnEndEffectLoaded(const Task& task);
    void cleartEffectModel(const std::string& key);  // all for an empty one
    void QueueBadge(const engine::LuaTable& table, bool reduced);
    void OnEndUnionLoaded(const Task& task);
    void QueueEyeball(int32_t physique, int32_t eyeball);
    bool OnEyeballModelWillLoad(const TemplateLoadTask& task);
    void OnEyeballModelLoaded(const engine::Ptr<TemplateLoadTask>& task);
    void DropEyeball();
    void BindFace(const std::string& key, engine::SceneObject& part);
    void QueueHairColor(const engine::LuaTable& colors);
    std::vector<engine::Ref<engine::Material>> getOtherMaterials(const std::string& key) const;
    void DestroyOtherMats();
    void InitSpringBoneContainer(engine::SceneObject& skeleton);
    void SetSpringBones(const std::string& key, engine::SceneObject& source);
    std::vector<engine::Ref<SpringBoneEx>> CreateSpringBonesEx(const std::vector<engine::SpringBone*>& bones);
    void RefreshXiFengCiLeiMesh(const std::string& key, engine::SkinnedMeshRenderer* renderer);
    void CallForRenderers(const char* function);
    template <class F>
    void EachAvatarRenderer(F&& visit);

    std::vector<engine::Ref<engine::Material>> limitShadowShader;
    MaterialsBefore eyeballBefore_;  // how it came out of the pool
};
}  // namespace ZQ::FwGame
