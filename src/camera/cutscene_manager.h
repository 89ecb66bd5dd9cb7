#pragma once
#include <array>
#include <map>
#include <string>

#include "assets/load_task.h"
#include "core/utility/custom_wait_until.h"
#include "engine/content/asset_kinds.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"
#include "engine/scene/scene_object.h"
#include "entities/display_entity.h"

/// The stage for scenes that the scripts play in the running world: actors, the player's camera on loan, effects, a
/// flash, another sky, a picture of the screen. The scripts own the timeline; the manager owns what has to be as before
/// when they end.
///
///     local stage = ZQ.AppFacade.cutsceneManager
///     stage.cameraMode = 2                              -- borrow the camera; 1 leaves it alone
///     stage:StartCutscene("arrival")
///     stage:LoadAvatar({ cutsceneName = "arrival", id = 1, pos = { x = 0, y = 0, z = 5 }, ... })
///     stage:MoveCamera({ 0, 2, -4 }, { 10, 0, 0 }, 40)
///     stage:EndCutscene("arrival")                      -- at any moment
///
/// Actors that were prepared (`StartPreLoad`, "isPreLoad") wait far outside the world and are taken over by their id.
/// What isn't there does nothing: a missing actor, a failed load, an empty name. Threads: main thread.
namespace ZQ::Entites {
class Entity;
}  // namespace ZQ::Entites
namespace ZQ::FwGame {
class CameraEffectView;
class CameraView;
}  // namespace ZQ::FwGame
namespace engine {
class Animator;
}
namespace ZQ::Mgr {

class CutsceneManager final : public engine::Counted {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using Object = engine::SceneObject;
    using Transform = engine::Transform;
    using Table = engine::LuaTable;
    using Numbers = engine::Listed<engine::vec3>;
    enum CutsceneCameraMode : int { PLAYER = 1, PRESET = 2 };
    struct ModelInfo {
        Ref<Object> obj;
        Ref<engine::Animator> anim;
        Ref<engine::Component> audio;
    };
    using Actors = std::map<int, ModelInfo>;

    static constexpr const char* PATH_FORMAT_CAMERACLIP = "Adapter/Ani/CameraShake/{0}.anim";
    static constexpr const char* PATH_FORMAT_CINEMATICCLIP = "Adapter/Ani/Cinematic/{0}.anim";
    static constexpr const char* PATH_FORMAT_MODELMOVE_CLIP = "Adapter/Ani/ModelMove/{0}.anim";
    static constexpr const char* PATH_FORMAT_CHARACTERCLIP = "Character/{0}/ani/{0}{1}.fbx";
    static constexpr const char* PATH_FORMAT_CHARACTER_CLIP_NAME = "{0}{1}";
    static constexpr const char* ROOT_NAME = "root";
    static constexpr const char* maskPath = "GUI/prefabs/mask_panel.prefab";

    engine::Ref<engine::Material> skybox;  // that was there when the scene began
    Ref<Object> cutsceneRoot, maskObj;
    std::map<std::string, Ref<Object>> preCutsceneRoots;
    int cameraMode = PLAYER;
    Actors modelDict;
    std::map<std::string, Actors> preModelDict;
    Ref<Transform> cameraTrans;  // none while no camera is borrowed
    Ref<engine::Camera> cutsceneCamera;
    engine::vec3 originCameraPos{0};
    engine::quat originCameraRot = engine::identity;
    float originCameraFov = 0;
    int lastCullingMask = 0;

    void StartPreLoad(const std::string& cutsceneName);
    void EndPreLoad(const std::string& cutsceneName);
    void StartCutscene(const std::string& cutsceneName);
    void EndCutscene(const std::string& cutsceneName);

    // --- actors: cutscene_actors.cpp
    Transform* CloneMainPlayer(const Table& proxy);
    Transform* LoadModel(int id, engine::Object* modelPrefab, const Numbers& pos, const Numbers& rot,
                         const Numbers& scale);
    /// The holder at once; the actor answers to its id when its skeleton has loaded.
    Transform* LoadAvatar(const Table& proxy);
    engine::Ptr<Utility::CustomWaitUntil> LoadAvatarAsync(const Table& proxy);
    Transform* CopyNpcModel(int id, Entites::Entity* npc);
    void SetEntityVisible(Entites::Entity* entity, bool visible);
    Numbers MoveModelStart(int id, const Numbers& targetPos);
    void MoveModelLoop(int id, const Numbers& pos);
    Numbers GetCurrentPos(int id);
    Numbers GetCurrentRot(int id);
    void RotateModel(int id, const Numbers& rot);
    void ModelPlayAnim(int id, const std::string& anim);
    void SetModelVisible(int id, bool visible);

    // --- the borrowed camera; nothing happens while none is borrowed
    void SetCamera(const Numbers& pos, const Numbers& rot, float fov) { MoveCamera(pos, rot, fov); }
    void MoveCamera(const Numbers& pos, const Numbers& rot, float fov);
    void ShakeCamera(bool start, const std::string& anim);
    void CameraBlur(bool start, const std::string& anim);
    void StopCameraBlur();
    void CameraColorLutEffect(bool start, const std::string& anim, const std::string& imageName, float duration);

    // --- clips for the scripts, kept up to the next change of scene
    engine::ClipAsset* GetCinematicClip(const std::string& name);
    engine::ClipAsset* GetModelMoveClip(const std::string& name);
    engine::ClipAsset* GetCharacterClip(int skeleton, const std::string& name, const std::string& file);

    // --- effects, screen, sky
    void PlayEffect(Object* owner, const std::string& key, const Table& proxy);
    void StopEffect(Object* owner, const std::string& key);
    void PlaySceneEffectView(bool start, const Table& proxy);
    void ScreenFlash(int maskType, float time);  // 1: dark, else white
    void ChangeSkyBox(const std::string& path);
    /// "CUTSCENE_SHOWCAPTURE" brings the picture, or none.
    void CaptureScreen(bool start);

    // Asked for by scripts and entities; they need nothing but the answer.
    using AnyCamera = std::optional<engine::Camera*>;
    void HideMainPlayer(AnyCamera camera = {}) {}
    void HideOtherPlayers(AnyCamera camera = {}) {}
    void HideAllPlayers(AnyCamera camera = {}) {}
    void HideAllNPC(AnyCamera camera = {}) {}
    void RestoreMainPlayer(AnyCamera camera = {}) {}
    void RestoreOtherPlayers(AnyCamera camera = {}) {}
    void RestoreAllPlayers(AnyCamera camera = {}) {}
    void RestoreAllNPC(AnyCamera camera = {}) {}
    void HideLayer(int layer, AnyCamera camera = {}) {}
    void ShowLayer(int layer, AnyCamera camera = {}) {}

private:
    struct Request;  // what the scripts' table says of an actor
    static engine::vec3 Checked(const Numbers& numbers);
    void BorrowCamera();
    void ReturnCamera();
    static engine::ClipAsset* LoadClip(const std::string& path);
    static engine::ClipAsset* LoadNamedClip(const char* format, const std::string& name, const char* who);
    engine::Routine LoadMask(int maskType, float time);
    void ShowMask(int maskType, float time);
    Object* Stage() const;  // none, with a warning, while no scene runs
    Object* RootFor(const Request& request) const;
    Actors& ActorsFor(const std::string& cutscene, bool isPreLoad);
    Transform* TakePrepared(const Request& request);
    ModelInfo* Find(int id);

    engine::vec3 fromPlayer_{0};  // of the camera when it was borrowed
    engine::Ptr<Framework::BaseRequest> maskRequest_;
};
}  // namespace ZQ::Mgr
