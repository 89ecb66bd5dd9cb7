#pragma once
#include "core/ui_page.h"
#include "engine/scene/transform.h"
#include "engine/ui/layout.h"
#include "engine/ui/text.h"

/// A sandbox without server and login: a default character that walks by stick and taps, and flies by keyboard.
/// `client --scene free_walk` starts it. Space begins and ends a flight, the stick flies level, Q and E go up and down,
/// P hides the buttons. It boots its own managers, then the scripts, whose function `initFreeWalk` of the player's
/// table ends the start. Threads: main thread.
class UIButton;
namespace ZQ::Entites {
class EntityMainPlayer;
}
namespace ZQ::FwGame {
class PlayerMotorView;
}

class FreeWalkSceneEntity final : public engine::Component {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    static constexpr const char* GAME_MANAGER = "GameManager";

    Ref<engine::Transform> startPos;  // where the character stands first; none: where its description says
    Ref<ZQ::Entites::EntityMainPlayer> p;
    bool flyStart = false;
    Ref<engine::Transform> playerBody, cameraViewTrans;
    Ref<ZQ::FwGame::PlayerMotorView> pv;
    Ref<engine::Text> heightText;
    float flyUpDownSpeed = 5;  // metres a second
    std::string wingPath = "character/501/prefabs/501_skeleton.prefab";
    engine::vec3 wingEuler{0}, wingPos{0};  // of the wing's second child, as the first flight found it
    Ref<engine::SceneObject> wingObj;

    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    engine::Routine Boot();
    void AddManagers();
    void MakePlayer();
    void ToggleFlight();
    void AttachWing();
    void TakeWingOff();
    void FlyUpAndDown(float seconds);
};

/// A stopwatch with four buttons.
class FreeWalkTimerCounter final : public ZQ::Core::UIPage {
public:
    engine::Ref<engine::Text> textTime;
    engine::Ref<UIButton> btnBegin, btnPause, btnRecover, btnReset;
    bool counting = false;
    float passTime = 0;  // seconds

    void BeginCounter() { SetStatus(true, true); }
    void PauseCounter() { SetStatus(false, true); }
    void RecoverCounter() { SetStatus(true, true); }
    void ResetCounter();
    void SetStatus(bool isCounting, bool isRunning);
    void RefreshTime();

    void WhenCreated() override;
    void EachFrame(float seconds) override;
};

/// The sandbox's buttons and what the camera reads.
class FreeWalkUI final : public ZQ::Core::UIPage {
public:
    bool showButton = true, showMainUI = false;
    engine::Ref<engine::GridLayoutGroup> functionArea;
    engine::Ref<UIButton> resetViewButton, hideUIButton;
    engine::Ref<engine::Text> cameraText;

    void onClickMainUI();
    std::string getCameraData() const;

    void WhenCreated() override;
    void EachFrame(float seconds) override;
};
