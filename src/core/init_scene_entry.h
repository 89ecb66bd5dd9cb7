#pragma once
#include <map>
#include <optional>
#include <string>

#include "core/ui_page.h"

/// The launch: from the moment the managers exist until the scripts are asked for the login scene.
///   the phone's SDK → launcher texts, client state → scripts → their loading → device check → "CHANGE_SCENE" "login"
/// It sits on the object "GameManager" and runs once, whoever asks first: its own start or the SDK's answer.
/// The scripts report their loading with "SET_LOADING_PROGTESS" {curProgress, totalProgress}; a total below 0, or all
/// of it, ends the wait, which has no time limit. Errors: a script error in main.lua or `main` is logged, told on the
/// screen, and ends the launch.
namespace ZQ::SceneEntry {

class InitSceneEntry final : public Core::UIPage {
public:
    static constexpr const char* TAG = "InitSceneEntry";

    std::vector<std::string> messages() override { return {"SET_LOADING_PROGTESS"}; }
    void OnMessage(Core::IMessage& message) override;
    void WhenStarted() override;
    void WhenDestroyed() override;

    void StartAfterSDKInit();
    /// The numbers of a model's name: "10" and "3" of "iPhone10,3". None for an empty name.
    static std::optional<std::vector<std::string>> DealIphoneStr(const std::string& text);
    engine::Routine HotfixAndInit();
    engine::Routine Init();
    engine::Routine UpdateRoutine();
    engine::Routine PreResUpDateSuccessCor();
    engine::Routine SetLoadingProgress(int current, int total);
    /// Whether the device is good enough, by the scripts' "cfg/cfg_call_iphone".
    void CheckDeviceSupport();
    /// The launcher's texts by key.
    std::map<std::string, std::string> GetUpdaterLanguages();

    bool hasRunStartAfterSDKInit = false, isFirstEnter = true, isLuaLoadFinish = false, isSupport = true;
    /// How far the scripts are with their loading, for who shows it.
    int curProgress = 0, totalProgress = 0;

private:
    double startTime = 0;
};
}  // namespace ZQ::SceneEntry
