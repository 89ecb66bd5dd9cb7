/*
 * Runs the sandbox from its managers to its flight, and the pages drawn over it. WhenStarted
 * begins the routine Boot, which adds the managers, waits a frame, readies resources, sounds and
 * scripts, makes the character and the interface, and after another frame calls the script's start
 * function. Until MakePlayer has set p, EachFrame does nothing. After that the space key switches
 * between walking and flight through ToggleFlight, which hangs the character on a wing or takes it
 * off. The stopwatch and the button page work by themselves and find their controls by path.
 */
#include "diagnostics/free_walk.h"

#include "assets/resources_manager.h"
#include "camera/camera_view.h"
#include "camera/movement/move_util.h"
#include "camera/movement/player_motor_view.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil_objects.h"
#include "engine/audio/audio.h"
#include "engine/audio/bank.h"
#include "engine/base/files.h"
#include "engine/content/asset_kinds.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/navigation/nav_agent.h"
#include "engine/physics/physics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "launch/init_scene_entry.h"
#include "platform/game_manager.h"
#include "presentation/animator_view.h"
#include "presentation/skeleton_view.h"
#include "ui/controls/button.h"
#include "ui/manager/ui_manager.h"

using engine::SceneObject;
using engine::Transform;
using engine::vec3;
using ZQ::AppFacade;
using ZQ::FwGame::AnimatorView;
using ZQ::Utility::Format;

// Null both when the path leads nowhere and when the object lacks the component, so callers check
// only once.
template <class T>
static T* PartOf(const SceneObject& parent, const char* path) {
    SceneObject* found = parent.Find(path);
    return found ? found->GetComponent<T>() : nullptr;
}
/// A sandbox goes on without what its scripts lack.
static void RunInScripts(const std::string& chunk) {
    // Only a ScriptError is caught and logged here; other exceptions pass through.
    try {
        if (auto* lua = AppFacade::luaManager()) lua->DoString(chunk);
    } catch (const engine::ScriptError& error) {
        ZQ::Mgr::LuaManager::LogFailure(error);
    }
}

// --- the start ------------------------------------------------------------------------------------------------------

void FreeWalkSceneEntity::WhenStarted() {
    StartRoutine(Boot());
}

void FreeWalkSceneEntity::AddManagers() {
    engine::World& world = GetWorld();
    if (!world.Find(GAME_MANAGER)) world.NewObject(GAME_MANAGER);
    AppFacade* facade = AppFacade::instance();
    // Looks the type up by its name; without an instance the facade gets a null one beside the
    // type.
    auto add = [&](const char* name, engine::Instance* instance = nullptr) {
        facade->AddManager(&ZQ::Core::Facade::OwnManagerType(name), instance);
    };
    auto addCounted = [&](const char* name) {
        // The Ptr owns the new object from its making until the facade has been handed it.
        engine::Ptr<engine::Counted> made(static_cast<engine::Counted*>(ZQ::Core::Facade::OwnManagerType(name).make()));
        add(name, made.Get());
    };
    addCounted("InputManager");
    for (const char* name :
         {"ResourcesManager", "AsyncRequestManager", "LuaManager", "UIManager", "SpawnPool", "GameManager",
          "BatchManager", "AreaManager", "EntityManager", "RenderManager", "PerformanceManager", "AndroidReceiver"})
        add(name);
    addCounted("CutsceneManager");
    // The game manager would begin the launch, with updates and login: it finds one that has run.
    if (auto* game = AppFacade::gameManager()) {
        auto* launch = game->Owner().AddComponent<ZQ::SceneEntry::InitSceneEntry>();
        // Switched off and marked as run before the game manager gets hold of it.
        launch->SetEnabled(false);
        launch->hasRunStartAfterSDKInit = true;
        game->initSceneEntry = launch;
    }
}

engine::Routine FreeWalkSceneEntity::Boot() {
    AddManagers();
    // The managers are asked for only in the frame after they were added.
    co_await engine::NextFrame();
    auto* resources = AppFacade::resManager();
    auto* lua = AppFacade::luaManager();
    // Later steps, MakePlayer among them, use these managers without asking again, so the start
    // ends here if one is missing.
    if (!resources || !lua || !lua->lua() || !AppFacade::uiManager()) {
        ZQ::Utility::GameLog::LogError("FreeWalk", "the sandbox wants a scene without a running game");
        co_return;
    }
    resources->handler = engine::Make<ZQ::Mgr::ResourcesManagerHandler>();
    resources->InitResourcesManager();
    // The bank is loaded before LoadBanks runs, and the local variable holds the result until the
    // routine ends.
    auto sounds = Framework::ResourceManager::LoadAsset("sounds/game.bank", &engine::TypeFor<engine::BankAsset>());
    GetWorld().Get<engine::Audio>().LoadBanks();
    auto* scripts = Owner().GetOrAddComponent<ZQ::Mgr::LuaResManager>();
    const std::string sources = engine::TheFolders().package + "/scripts/";
    // The package's own scripts join the search path only if the usual script folder has no
    // main.lua.
    if (!engine::FileExists(ZQ::Const::LuaConst::scriptFolder() + "main.lua")) lua->lua()->AddSearchPath(sources);
    scripts->SignLuaScriptAsInited(this);
    MakePlayer();
    SceneObject* interface = Framework::ResourceManager::Instantiate("adapter/templates/freewalkui.prefab");
    engine::Canvas* root = AppFacade::uiManager()->uiRootCanvas();
    if (interface && root) {
        ZQ::Utility::PUtilObjects::SetParent(root->Owner(), *interface);
        if (interface->Rectangle()) interface->Rectangle()->Stretch();
        heightText = PartOf<engine::Text>(*interface, "HeightArea/HeightText");
    }
    co_await engine::NextFrame();
    // Without a character, as when its prefab or description is missing, the scripts' start is
    // left out.
    if (p) p->CallLua("initFreeWalk");
}

// The description is a script chunk: it is run, and its first result is the table from which the
// entity is made. If there is no such table, p stays empty and the sandbox has no character to
// move.
void FreeWalkSceneEntity::MakePlayer() {
    auto request = AppFacade::resManager()->LoadAsset("adapter/templates/defaultavatar.txt");
    auto* description = request ? dynamic_cast<engine::TextAsset*>(request->res()) : nullptr;
    SceneObject* object = Framework::ResourceManager::Instantiate(Format("adapter/actors/{0}.prefab", "MainPlayer"));
    if (!description || !object) {
        ZQ::Utility::GameLog::LogError("FreeWalk", "the default character or its description is missing");
    } else {
        auto* player = object->GetOrAddComponent<ZQ::Entites::EntityMainPlayer>();
        player->moveSpeed = 5;
        auto results = AppFacade::luaManager()->DoString(description->text);
        engine::LuaTable table = results.empty() ? engine::LuaTable() : results[0].Table();
        if (startPos && table) {
            engine::LuaTable position = table.Get<engine::LuaTable>("position");
            // Script tables count from 1, so x, y and z go to places 1, 2 and 3. A description
            // without a position table is left as it is.
            for (int i = 0; position && i < 3; ++i) position.Set(int64_t(i + 1), startPos->Position()[i]);
        }
        if (table) {
            player->OnCreateEntity(table);
            player->AdsorbToNavMesh();
            // Set last, because EachFrame starts to work with the character as soon as p is there.
            p = player;
        }
    }
    // Reached on success and on a missing asset alike, and only after the description's text has
    // been run.
    if (request) request->Dispose();
}

// --- flight ---------------------------------------------------------------------------------------------------------

void FreeWalkSceneEntity::EachFrame(float seconds) {
    // ToggleFlight and FlyUpAndDown use p without a check of their own and rely on this one.
    if (!p || !p->positionAgent) return;
    engine::Graphics::Current().globals.SetFloat("_CharacterHeight", p->positionAgent->GetTransform().Position().y);
    // Comes before the test of flyStart, so a flight moves the character in the very frame in
    // which the key goes down.
    if (engine::Input::Current().KeyDown("space")) ToggleFlight();
    if (flyStart) return FlyUpAndDown(seconds);
    // On the ground the height display is emptied.
    if (heightText) heightText->SetText("");
}

void FreeWalkSceneEntity::FlyUpAndDown(float seconds) {
    // Cleared anew in each frame of the flight.
    p->isFreeFall = false;
    if (!playerBody) return;
    auto& input = engine::Input::Current();
    // Q wins if both keys are held. At the default speed of 5, a frame of 0.02 seconds moves the
    // body by 0.1.
    const float way = input.Key("q") ? 1.0f : input.Key("e") ? -1.0f : 0.0f;
    playerBody->SetPosition(playerBody->Position() + vec3(0, way * flyUpDownSpeed * seconds, 0));
    const vec3 at = playerBody->Position();
    engine::RaycastHit hit;
    float height = at.y;
    // The ray starts 1 above the body, so that ground level with it is still below the start. The
    // height counts from the body itself: at 12 over a hit at 4 it is 8. Without a hit the body's
    // own y is shown.
    if (ZQ::Utility::MoveUtil::CheckDownRayCast(p.Get(), at + vec3(0, 1, 0), hit, 100)) {
        height = at.y - hit.point.y;
        // Also turns negative heights into 0, when the ground found lies above the body.
        if (height < 0.01f) height = 0;
    }
    if (heightText) heightText->SetText(Format("当前高度: {0:F}", height));
}

void FreeWalkSceneEntity::ToggleFlight() {
    // Uses flyStart before it is flipped: false at takeoff switches the navigation agent off, true
    // at landing switches it on again. Moved below the next line, it would do the opposite.
    if (auto* agent = p->Owner().GetComponentBelow<engine::NavMeshAgent>(true)) agent->SetEnabled(flyStart);
    flyStart = !flyStart;
    pv = p->positionAgent->GetOrAddComponent<ZQ::FwGame::PlayerMotorView>();
    p->stick = p->forbidFreeFall = flyStart;
    // This is the transform that FlyUpAndDown lifts and lowers; it does nothing until this is set.
    playerBody = &pv->GetTransform();
    if (auto* view = p->Owner().GetComponentBelow<ZQ::FwGame::CameraView>()) cameraViewTrans = &view->GetTransform();
    p->ChangeFlyState(flyStart);
    p->flyForbidMove = false;
    // Takeoff ends here; what follows is the landing, where the wing comes off before the fall
    // begins.
    if (flyStart) return AttachWing();
    TakeWingOff();
    p->PlayJump(0, 9.81f);  // falls to the ground
}

// Gives the node a neutral local pose under its new parent: no offset, no rotation, scale 1. The
// parent may be null, as AttachWing passes on whatever the body had.
static void PutUnder(Transform& node, Transform* parent) {
    node.SetParent(parent, false);
    node.SetLocal(vec3(0), engine::identity, vec3(1));
}
void FreeWalkSceneEntity::TakeWingOff() {
    auto* body = p->Owner().GetComponentBelow<ZQ::FwGame::AvatarAnimatorView>();
    auto* skeleton = p->Owner().GetComponentBelow<ZQ::FwGame::SkeletonView>();
    // During flight the body hangs below the wing, so it must go back under the skeleton before
    // the wing is destroyed.
    if (body && skeleton) PutUnder(body->GetTransform(), &skeleton->GetTransform());
    p->wingAnim = nullptr;
    Destroy(wingObj.Get());
    wingObj = nullptr;
}

/// The character's own back comes to lie on the wing's, and the wing carries it from then on.
void FreeWalkSceneEntity::AttachWing() {
    wingObj = Framework::ResourceManager::Instantiate(wingPath);
    // Without a wing the flight still goes on, as ToggleFlight has already changed the character's
    // state.
    if (!wingObj) return;
    p->wingAnim = wingObj->GetComponentBelow<engine::Animator>();
    Transform* wingBack = ZQ::Utility::PUtilObjects::FindByName(wingObj->GetTransform(), "HP_back");
    auto* view = p->Owner().GetComponentBelow<ZQ::FwGame::AvatarAnimatorView>();
    if (!wingBack || !view) return;
    Transform &body = view->GetTransform(), &wing = wingObj->GetTransform();
    Transform* parent = body.Parent();
    // The wing takes the place where the body hung, so the parent has to be read before the body
    // moves.
    PutUnder(wing, parent);
    if (Transform* second = wing.Child(1)) {
        // An all-zero wingEuler means that no pose is stored yet. The first flight stores the
        // child's pose and later ones put it back. A child whose angles are all zero is therefore
        // read afresh each time.
        if (wingEuler == vec3(0)) {
            wingEuler = second->LocalEuler(), wingPos = second->LocalPosition();
        } else {
            second->SetLocalEuler(wingEuler);
            second->SetLocalPosition(wingPos);
        }
    }
    Transform* back = ZQ::Utility::PUtilObjects::FindByName(body, "HP_back");
    // Both heights are read now, because the steps below move the back.
    const float backHeight = back ? back->Position().y : 0, parentHeight = parent ? parent->Position().y : 0;
    body.SetParent(wingBack, true);
    if (back) {
        // PointToLocal tells how far the character's back lies from the wing's, in the wing back's
        // space; taking that off the body brings the two together. With the back at (0, 1.2, 0)
        // and the body at (0, 0.2, 0), the body goes to (0, -1, 0). The body must already hang
        // under wingBack, or the two values would belong to different spaces.
        body.SetLocalPosition(body.LocalPosition() - wingBack->PointToLocal(back->Position()));
        // Lifts the wing by the back's former height over the parent, plus 0.3: a back at 11.2
        // over a parent at 10 gives 1.5.
        wing.SetLocalPosition(wing.LocalPosition() + vec3(0, backHeight - parentHeight + 0.3f, 0));
    }
    if (p->wingAnim) p->wingAnim->SetTrigger(AnimatorView::FLY_START);
    if (engine::Animator* animator = p->animator.Get()) {
        animator->SetTrigger(AnimatorView::FLY_START_READY);
        animator->SetBool(AnimatorView::IS_FLY, true);
        animator->SetTrigger(AnimatorView::FLY_START);
    }
}

// --- the stopwatch --------------------------------------------------------------------------------------------------

void FreeWalkTimerCounter::WhenCreated() {
    textTime = PartOf<engine::Text>(Owner(), "Time");
    // Finds a button and binds it to one of this page's methods. A missing button gives null,
    // which SetStatus skips.
    auto button = [this](const char* path, void (FreeWalkTimerCounter::*action)()) {
        auto* found = PartOf<UIButton>(Owner(), path);
        if (found) found->actionClick = engine::While(this, [this, action] { (this->*action)(); });
        return found;
    };
    btnBegin = button("ButtonList/BeginButton", &FreeWalkTimerCounter::BeginCounter);
    btnPause = button("ButtonList/PauseButton", &FreeWalkTimerCounter::PauseCounter);
    btnRecover = button("ButtonList/RecoverButton", &FreeWalkTimerCounter::RecoverCounter);
    btnReset = button("ButtonList/ResetButton", &FreeWalkTimerCounter::ResetCounter);
    // Comes last, since it writes to the text and the buttons found above.
    ResetCounter();
}
void FreeWalkTimerCounter::ResetCounter() {
    passTime = 0;
    RefreshTime();
    SetStatus(false, false);
}
// Three states come from the two flags. Ready (false, false) lets only Begin be used; counting
// (true, true) lets Pause and Reset; paused (false, true) lets Recover and Reset. Of Pause and
// Recover exactly one is shown at a time.
void FreeWalkTimerCounter::SetStatus(bool isCounting, bool isRunning) {
    counting = isCounting;
    const bool paused = isRunning && !isCounting;
    auto set = [](const engine::Ref<UIButton>& button, bool shown, bool usable) {
        if (!button) return;
        button->Owner().SetActive(shown);
        button->SetState(usable);
    };
    set(btnBegin, true, !isCounting && !isRunning);
    set(btnPause, !paused, isCounting);
    set(btnRecover, paused, !isCounting);
    set(btnReset, true, isRunning);
}
void FreeWalkTimerCounter::RefreshTime() {
    // Fractions are cut off: 3725.9 becomes 3725 and reads 01:02:05. The hours aren't wrapped at
    // 24.
    const int s = int(passTime);
    if (textTime) textTime->SetText(Format("{0:D2}:{1:D2}:{2:D2}", s / 3600, s / 60 - s / 3600 * 60, s % 60));
}
void FreeWalkTimerCounter::EachFrame(float seconds) {
    // A pause leaves passTime alone, so Recover counts on from where it stopped.
    if (!counting) return;
    passTime += seconds;
    RefreshTime();
}

// --- the buttons ----------------------------------------------------------------------------------------------------

void FreeWalkUI::WhenCreated() {
    functionArea = PartOf<engine::GridLayoutGroup>(Owner(), "FunctionArea");
    resetViewButton = PartOf<UIButton>(Owner(), "FunctionArea/ResetViewButton");
    hideUIButton = PartOf<UIButton>(Owner(), "FunctionArea/HideUIButton");
    cameraText = PartOf<engine::Text>(Owner(), "cameraData/cameraText");
    if (resetViewButton)
        resetViewButton->actionClick = [] {
            RunInScripts("  luaMessage:send(MessageName.RESET_CAMERA, {immediate = true, defaultDis = false})");
        };
    if (hideUIButton) hideUIButton->actionClick = engine::While(this, [this] { onClickMainUI(); });
    RunInScripts("zq.ui:open(UIConst.UI_ID_HUD_HORIZ, UIConst.UI_OPEN_FIXED)");
}

void FreeWalkUI::onClickMainUI() {
    // Starts out false, so the first click opens the panels. Closing covers more than opening
    // does, such as the sidebar, the chat and the skills, which may have been opened elsewhere.
    showMainUI = !showMainUI;
    RunInScripts(showMainUI ? R"(zq.ui.hud_horiz:initHorizUI()
zq.ui:open(UIConst.UI_ID_NOTICE, UIConst.UI_OPEN_FIXED)
zq.ui:open(UIConst.UI_ID_HUD_ROLE_INFO, UIConst.UI_OPEN_FIXED)
zq.ui:open(UIConst.UI_ID_HUD_MAP, UIConst.UI_OPEN_FIXED))"
                            : R"(zq.ui:close(UIConst.UI_ID_SIDEBAR, true)
zq.ui:close(UIConst.UI_ID_NOTICE, true)
zq.ui:close(UIConst.UI_ID_HUD_ROLE_INFO, true)
zq.ui:close(UIConst.UI_ID_HUD_MAP, true)
zq.ui:close(UIConst.UI_ID_HUD_DEVICE_INFO, true)
zq.ui:close(UIConst.UI_ID_HORIZ_MENU, true)
zq.ui:close(UIConst.UI_ID_HORIZ_CHAT, true)
zq.ui:close(UIConst.UI_ID_HORIZ_SKILL, true)
zq.ui:close(UIConst.UI_ID_HORIZ_TARGET_INFO, true))");
}

std::string FreeWalkUI::getCameraData() const {
    // Asks the player's own static reference, so the page needs no link to the scene entity.
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    auto* view = player ? player->cameraView.Get() : nullptr;
    if (!view) return "CameraData:\n";
    const vec3 angles = view->GetTransform().Euler();
    // The distance reads 0 while the camera has nothing to look at.
    const float distance =
        view->lookAtTransform ? glm::length(view->lookAtTransform->Position() - view->GetTransform().Position()) : 0;
    return Format("CameraData:\nx: {0:f2}\ny: {1:f2}\nz: {2:f2}\ndist: {3:f2}\n", angles.x, angles.y, angles.z,
                  distance);
}

void FreeWalkUI::EachFrame(float) {
    if (cameraText) cameraText->SetText(getCameraData());
    if (!engine::Input::Current().KeyDown("p")) return;
    showButton = !showButton;
    // Only the button area and the camera text are switched, not the page's own object, so the
    // next P is still heard here.
    if (functionArea) functionArea->Owner().SetActive(showButton);
    if (cameraText) cameraText->Owner().SetActive(showButton);
}

DESCRIBE(FreeWalkSceneEntity) {
    type.Base<engine::Component>();
    type.Summary("Starts the sandbox: a character that walks and flies without a server.");
    type.Fields<&FreeWalkSceneEntity::startPos, &FreeWalkSceneEntity::flyUpDownSpeed, &FreeWalkSceneEntity::wingPath>();
    type.States<&FreeWalkSceneEntity::p, &FreeWalkSceneEntity::flyStart>();
}
DESCRIBE(FreeWalkTimerCounter) {
    using Self = FreeWalkTimerCounter;
    type.Base<ZQ::Core::UIPage>();
    // The same four actions that WhenCreated binds to the buttons.
    type.Methods<&Self::BeginCounter, &Self::PauseCounter, &Self::RecoverCounter, &Self::ResetCounter>();
}
DESCRIBE(FreeWalkUI) {
    type.Base<ZQ::Core::UIPage>();
}
