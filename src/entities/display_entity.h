#pragma once
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "core/profiler.h"
#include "core/ui_page.h"
#include "engine/script/callback.h"
#include "entities/script_fields.h"
#include "entities/views.h"

/// The base of everything that stands in the world: a component on the entity's object, bound to the script table that
/// owns its state, and the one door to its views.
///
/// The scripts make entities through the manager (entity_manager.h), or call `Init` on one that only shows a model. Its
/// object's first child is the position agent, which is placed and moved; the model hangs below it.
/// Operations whose view is missing do nothing and answer false, 0, -1 for sounds, or none.
/// What a script function throws reaches the caller. After its end no script function is called any more.
/// Threads: main thread.
/// Example:
///     entity->CallLua("onSkillHit", text);                            // proxy:onSkillHit(text), if the table has it
///     bool may = entity->CallLua<bool>("canStickMove");
///     float speed = entity->GetField("moveSpeedB", 5.0f);
namespace engine {
/// A vector that scripts get as the list {x, y, z}; they may hand over either form.
template <class V>
struct Listed : V {
    using V::V;
    Listed() : V(0) {}
    Listed(const V& value) : V(value) {}
};
template <class V>
struct Convert<Listed<V>> {
    static const char* Name() { return "list of numbers"; }
    static void Push(lua_State* L, const Listed<V>& value) {
        lua_createtable(L, V::length(), 0);
        for (int i = 0; i < V::length(); ++i) lua_pushnumber(L, value[i]), lua_rawseti(L, -2, i + 1);
    }
    static Listed<V> Read(lua_State* L, int index) { return Convert<V>::Read(L, index); }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
};
}  // namespace engine

namespace ZQ::Entites {

using engine::LuaTable;
using engine::Ref;
using engine::SceneObject;
using engine::vec2;
using engine::vec3;
using engine::vec4;
using Array3 = engine::Listed<vec3>;
using Array4 = engine::Listed<vec4>;  // x, y, z and the yaw in degrees

class DisplayEntity : public Core::UIPage {
public:
    static constexpr const char* CHARACTER_CREATE_SKILL_UPDATE = "CHARACTER_CREATE_SKILL_UPDATE";

    Ref<SceneObject> positionAgent, positionRoot;
    Ref<FwGame::AnimatorView> animatorView;
    LuaTable proxy;
    int64_t id = 0;
    engine::Callback<void(std::string)> onPlaySteps;  // the foot, after its sound
    engine::Callback<void()> onModelLoaded, onSkeletonLoaded;
    bool isShowCameraEffect = true;  // the scripts' own

    Ref<engine::Animator> animator;
    Ref<FwGame::ModelView> modelView;
    Ref<FwGame::SkeletonView> skeletonView;
    Ref<FwGame::CommonShaderView> shaderView;
    Ref<FwGame::AnimatorEventView> animatorEventView;
    Ref<FwGame::EffectView> effectView;
    Ref<FwGame::AudioView> audioView;
    Ref<FwGame::LRPaintRangeView> lRPaintRangeView;
    bool isUIModel = false;

    // --- the script table ---
    /// Calls the table's function of that name, looked up now, with the table before the arguments.
    template <class R = void, class... A>
    R CallLua(std::string_view function, const A&... arguments) const {
        Framework::ProfilerEx::Scope sample("CallLua", function);
        if (!proxy) return NoProxy(), R();
        return proxy.CallIfThere<R>(function, arguments...);
    }
    /// A field that can't be meant is reported with the entity's name, and counts as missing.
    template <class T>
    T GetField(std::string_view key, const T& fallback = T()) const {
        return ReadField(proxy, key, fallback, this);
    }
    std::string GetField(std::string_view key, const char* fallback) const {
        return ReadField<std::string>(proxy, key, fallback, this);
    }
    void onLoadedEffect(const std::string& key, int64_t instanceId);
    void onDestroyEffect(const std::string& key, int64_t instanceId);

    // --- life ---
    virtual bool isMainPlayer() const { return false; }
    /// Sets up one that the server doesn't know: a model in a panel or a cutscene.
    void Init(std::optional<bool> isUI);
    virtual void InitPositionAgent();
    virtual void OnDestroyEntity();
    /// However it ended, its table is let go: a call of its own that still runs finds none, as after OnDestroyEntity.
    void WhenEnded() override { proxy = {}; }
    SceneObject* model() const { return positionAgent.Get(); }
    /// The child of this object that is called so, or none.
    SceneObject* Child(std::string_view path) const;

    // --- model and equipment ---
    virtual void OnModelChangeLoaded();
    void OnSkeletonLoaded();
    virtual void OnSkeletonUnload();
    /// A part of its model goes back to its pool, and will be somebody else's: what hangs on it stays with the entity.
    virtual void LosePart(const engine::Transform& part);
    virtual void DestroyModelView();
    void ChangeModel(const LuaTable& description);
    int GetModelID() const;
    void ChangeEquips(const LuaTable& weaponsInfo);
    void SkillChangeEquipInfo(int equipId, bool state);
    void SkillChangeEquipSpecialMountPoint(int equipId, bool state);
    FwGame::EquipModelLoader* equipModelLoader() const;
    SceneObject* GetEquipWeaponObj(int equipId) const;
    void PlayWeaponSkillAnim(const std::string& animName, float transition, float speed, int equipId);
    bool JudgeHaveWeaponAnimator() const;
    void BreakWeaponSkillAnim();
    void StopWeaponSkillAnim();
    void SetWeaponAnimTrigger(const std::string& paramName, int equipId);
    void SetWeaponAnimBool(const std::string& paramName, bool value, int equipId);
    void SetWeaponAnimFloat(const std::string& paramName, float value, int equipId);
    void SetWeaponAnimInt(const std::string& paramName, int value, int equipId);
    void ChangeEquipState(int equipId, bool state);
    void SetEquipVisible(int equipId, bool state);
    /// With its effects.
    void SetModelVisible(bool visible);
    engine::Transform* GetWeaponBoneByEquipId(int equipId, const std::string& weaponBoneName) const;
    std::optional<std::vector<Ref<SceneObject>>> GetPartObjs(int type) const;
    void EnableShadow(bool enable);
    void ReceiveShadow(bool enable);
    void EnableXRay(bool enable);
    void EnableKeyWord(const std::string& key, bool enable);
    void AddOtherMat(const std::string& matResPath, int avatarModelPartType);
    void RemoveOtherMat(const std::string& matResPath, int avatarModelPartType);
    void ChangeModelColor(float r, float g, float b, float a);
    void ChangeModelColor();
    void ResetModelColor();
    void RestModelColor();
    /// For a skill effect's component that follows the model's mesh.
    void RegisterXiFengCiLeiMesh(Xifengci_Lei* binder);
    void SetRendererTypeMask(float typeMaskBloom, float typeMaskNoBloom) {}
    std::tuple<float, float> GetRendererTypeMask() const { return {0.0f, 0.0f}; }

    // --- animation ---
    void refreshAnimatorView(FwGame::AnimatorView* view);
    void PlaySkillAnim(const std::string& skillAnim, float transitionDuration, float speed, bool isTigger);
    void PlayAction(const std::string& actionName);
    virtual void StopSkillAnim();
    virtual void BreakSkillAnim();
    void SetFlyLayerWeight(float weight);
    void SetMountLayerWeight(float weight);
    void ChangeAnimSpeed(float speed);
    bool HasAnimTrigger(const std::string& name) const;
    void SetAnimatorTrigger(const std::string& paramName, bool value);
    void SetAnimatorTrigger(int paramName, bool value);
    void SetAnimatorBool(const std::string& paramName, bool value);
    void SetAnimatorBool(int paramName, bool value);
    void SetAnimatorFloat(const std::string& paramName, float value);
    void SetAnimatorFloat(int paramName, float value);
    void SetAnimatorInt(const std::string& paramName, int value);
    void SetAnimatorInt(int paramName, int value);
    void StartFrameFreeze();
    void FrameFreeze(float duration);

    // --- effects ---
    virtual void CreateEffectView();
    void refreshEffectView();
    void DestroyEffectView();
    void SetEffectRenderLevel(int renderLevel);
    void PlayEffect(const std::string& key, const LuaTable& effect);
    void StopEffect(const std::string& key);
    void StopEffectById(int64_t id);
    void HideEffect();
    void ShowEffect();
    engine::Transform* GetEffect(int64_t instanceId) const;
    engine::Transform* GetEffectByKey(const std::string& key) const;
    void UpdateParticlesFlyInfo(int64_t instanceId, const LuaTable& effect);
    void DestroyAllEffect();
    void DrawCircleSolid(engine::Transform* t, vec3 center, float radius, engine::Color color);

    // --- sound; the answers are instance ids ---
    virtual void CreateAudioView();
    int PlayAudio(const std::string& audio, const LuaTable& audioParams, bool loop);
    int PlayAudioBind(const std::string& audio, const LuaTable& audioParams, bool loop);
    int PlayAudioAt(const std::string& audio, vec3 position, const LuaTable& audioParams, bool loop, int cd,
                    int triggerId, int soundtype);
    void StopPlayerMoving(const std::string& audio);
    void PlayerWalkAudio(const std::string& audio, bool loop, float cd, const LuaTable& audioParams);
    void StopMusic();
    void StoppingInjured();
    void PlayingInjured(const std::string& audio);
    void PlayLevel(const std::string& audio);
    void StopAudioById(int id);
    void PlaySpecifiedAudio(const std::string& audio);
    /// By the ground that it stands on.
    void PlayFootsteps(const std::string& foot);

    // --- bones and places ---
    virtual engine::Transform* GetBone(const std::string& boneName) const;
    virtual engine::Transform* GetNearestHitPosition(vec3 pos) const;
    vec3 GetNearestHitByPos(Array3 pos) const;
    vec3 GetClientPos() const;
    std::tuple<float, float, float> GetClientPosXYZ() const;
    vec3 GetClientForward() const;
    Array4 GetCurrentPosition() const;
    std::tuple<float, float, float, float> GetCurrentPositionXYZ() const;
    Array3 GetBoneOffset(const std::string& bone) const;  // from the agent
    Array3 GetBonePos(const std::string& bone) const;
    Array3 GetLocalToWorldOffset(float x, float y, float z) const;
    /// Of the bone that damage numbers rise from, or that hits meet, over the agent; 0 until the model has it.
    float GetHitHeight(bool isDamageNumber) const;

    // --- what fighting and moving entities give a meaning ---
    virtual void SkillSyncPosition(Array4 pos);
    virtual void SkillSyncPosition2(float posx, float posy, float posz, float posw);
    virtual void EnterSkillState() {}
    virtual void StopMove() {}
    virtual void ResetSpeed() {}
    virtual void OnSkillEnd();
    void OnBreakSkill();
    bool ClientAnimMove() const { return clientAnimMove; }
    void SetClientAnimMove(bool on) { clientAnimMove = on; }
    virtual void StartSkillAnimMove(bool moveSkill) {}
    virtual void StopSkillAnimMove() {}

    /// A copy of its model hangs on the other's bone, and it is hidden meanwhile.
    virtual void StartBitten(DisplayEntity* other, const std::string& boneName);
    /// Where the copy was; zero without one.
    virtual Array3 StopBitten();

    void OnEnterShowPoseState();
    void OnEnterShowSpecialState();

protected:
    /// A model root below the agent, with its views.
    void CreateModelView(int64_t id, class Entity* server);
    void CreateShaderView();
    void UseAnimatorView(FwGame::AnimatorView& view);
    /// The layer of this object, for what is made later.
    void TakeLayer(SceneObject& object) const;
    void NoProxy() const;

private:
    void BindEffectView(SceneObject* modelRoot);
    bool init = false, clientAnimMove = false;
    Ref<SceneObject> bodyCopy;
};
/// The place of the figure itself, which moves within its entity. None without an entity, or before it has a figure.
engine::Transform* AgentOf(const DisplayEntity* entity);
}  // namespace ZQ::Entites
