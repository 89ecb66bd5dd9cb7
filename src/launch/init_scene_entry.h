#pragma once
#include <map>
#include <optional>
#include <string>

#include "core/ui_page.h"
#include "engine/script/callback.h"

/// The launch: from the moment the managers exist until the scripts are asked for the login scene.
///
///     the phone's SDK → stored patches → launcher screen → configuration, versions, scripts, bundles from the server
///     → main.lua → the scripts' own loading → device check → shaders → "CHANGE_SCENE" "login"
///
/// It sits on the object "GameManager" and runs once, whichever comes first: its own start or the SDK's answer. Later
/// the scripts update the running game with it (GameManager.CheckUpdateRes), with the same screen over the game. The
/// scripts report their loading with "SET_LOADING_PROGTESS" {curProgress, totalProgress}; a total below 0, or all of
/// it, ends the wait, which has no time limit. Threads: main thread. Errors: a server that can't be reached is a
/// question to the player; a script error in main.lua or `main` is logged, told on the screen, and ends the launch.
class InitUIView;
class UpdaterUIModel;
namespace Orvane::Manager {
class UpdaterHandler;
}
namespace ZQ::Mgr {
class AsyncRequestEnumerator;
class InitSceneUIManager;
}  // namespace ZQ::Mgr

namespace ZQ::SceneEntry {

class InitSceneEntry final : public Core::UIPage {
public:
    using Action = engine::Callback<void()>;
    static constexpr const char* TAG = "InitSceneEntry";

    InitSceneEntry();
    ~InitSceneEntry() override;

    engine::Ref<Mgr::InitSceneUIManager> initSceneUIManager;
    float startTime = 0;  // of the phase, in seconds since the start
    engine::Ref<InitUIView> initUI;
    engine::Ptr<Orvane::Manager::UpdaterHandler> updaterHandler;
    static inline engine::Ref<engine::SceneObject> msgObject;  // the question with two buttons
    bool hasRunStartAfterSDKInit = false, isFirstEnter = true, isLuaLoadFinish = false, isSupport = true;
    Action updateCallBack;                           // once, after the next update in the game
    static inline float showWaitMessageBoxTime = 0;  // when its right button was pressed last

    const Core::MessageTable& Handlers() const override;
    void WhenStarted() override;
    void WhenDestroyed() override;

    // --- the launch ---
    void StartAfterSDKInit();
    engine::Routine HotfixAndInit();
    engine::Routine Init();
    engine::Routine UpdateRoutine(engine::Ptr<UpdaterUIModel> model);
    engine::Routine PreResUpDateSuccessCor();
    engine::Routine SVCLoadRoutine();
    /// Whether the device is good enough, by the scripts' "cfg/cfg_call_iphone".
    void CheckDeviceSupport();
    engine::Routine SetLoadingProgress(int current, int total);
    void SetLoadingProgressValue(float current, float total, const std::string& text);
    /// The launcher's texts by key.
    std::map<std::string, std::string> GetUpdaterLanguages();
    void RuntimeManagerLoadABBanks();
    engine::Routine RuntimeManagerLoadABBanksRoutine();

    // --- updates in the game, and the launcher's questions: game_update.cpp ---
    void ShowLoading();
    engine::Routine HotUpdateRoutine(engine::Ptr<UpdaterUIModel> model);
    /// A second later.
    void HideUI();
    void HideLoading();
    static void ShowQuitMessageBox(const std::string& title, const std::string& text);
    static void ShowUpDllMessageBox(const std::string& title, const std::string& text);
    /// After the right button the box doesn't come again for two seconds: it counts as pressed.
    static void ShowMessageBox(const std::string& title, const std::string& text, const std::string& leftLabel,
                               Action left, const std::string& rightLabel, Action right);
    void EmptyScreenShootData();
    /// The numbers of a model's name: "10" and "3" of "iPhone10,3". None for an empty name.
    static std::optional<std::vector<std::string>> DealIphoneStr(const std::string& text);

private:
    void OnSetLoadingProgress(Core::IMessage& message);
    void OpenScreen();
    UpdaterUIModel* Model() const;
    void GiveHandlers(const engine::Ptr<UpdaterUIModel>& model);
    void ReadSubPackageState();
    bool StartScripts();
    void TellOrientation();
    /// The way of all updates, from the server's configuration to the last file; at the launch, or while people play.
    engine::Routine BringUpToDate(engine::Ptr<UpdaterUIModel> model, bool playing);
    /// Scripts first.
    engine::Routine Download(engine::Ptr<UpdaterUIModel> model, bool playing);
    engine::Ptr<Mgr::AsyncRequestEnumerator> AskAboutDownload(int32_t bytes);
};
}  // namespace ZQ::SceneEntry
