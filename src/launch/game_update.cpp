/*
 * Runs the update behind the launcher's screen and puts the launcher's questions. ShowLoading
 * opens the screen and starts HotUpdateRoutine, which waits for the download, sets up the
 * resources again and then either restarts for new code or loads the sound banks, stores the build
 * version and calls updateCallBack. Of the questions, ShowMessageBox keeps its box in msgObject
 * and fills it anew while it is there. The last functions are small helpers for the scripts.
 */
#include "assets/async_request_manager.h"
#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/scene/world.h"
#include "launch/init_scene_entry.h"
#include "platform/device_info.h"
#include "platform/game_manager.h"
#include "platform/init_scene_ui_manager.h"
#include "ui/manager/message_box.h"
#include "update/hotfix_manager.h"
#include "update/init_ui_view.h"
#include "update/start_trial.h"
#include "update/updater_handler.h"

/// Updates while people play, and the launcher's questions.
namespace ZQ::SceneEntry {
using Panel::MessageBoxInfo;
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;
using Utility::PUtilState;

// --- the update -----------------------------------------------------------------------------------------------------

void InitSceneEntry::ShowLoading() {
    GameLog::Log(TAG, "Init");
    startTime = float(GetWorld().clock.realTime);
    if (!updaterHandler) updaterHandler = engine::Make<Orvane::Manager::UpdaterHandler>();
    // Has to leave initSceneUIManager and initUI set, as both are used unchecked right after.
    OpenScreen();
    initSceneUIManager->ShowUI();
    StartRoutine(HotUpdateRoutine(initUI->updaterModel));
}

engine::Ptr<Mgr::AsyncRequestEnumerator> InitSceneEntry::AskAboutDownload(int32_t bytes) {
    auto question = initSceneUIManager->WaitMessageBox(
        Const::LauncherText("BEFRORE_DOWNING_TITLE"),
        Format(Const::LauncherText("BEFRORE_DOWNING_TIPS"), float(bytes) / 1048576), Const::LauncherText("BTN_OK"));
    return FrameworkFacade::asyncManager()->StartRequest(question.Get());
}

engine::Routine InitSceneEntry::HotUpdateRoutine(engine::Ptr<UpdaterUIModel> model) {
    GameLog::Log("开始HotUpdateRoutine()");
    engine::Routine update = BringUpToDate(model, true);
    co_await update;
    if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, 34);
    model->UpdateLoadingProgress(6, 6, "正在初始化资源......");
    engine::Log("重新初始化资源");
    if (auto* manager = AppFacade::resManager()) manager->InitResourcesManager();
    // New code ends the routine in a restart: the banks aren't loaded, buildVer isn't stored and
    // updateCallBack isn't called in this run.
    if (PUtilState::isDllUpdate) {
        co_await engine::Seconds(0.2f);
        StartRoutine(HotfixManager::HotfixRestart());
        co_return;
    }
    engine::Log("重新初始化音效");
    auto banks = StartRoutine(RuntimeManagerLoadABBanksRoutine());
    co_await banks;
    co_await engine::Seconds(0.2f);
    // Stored only once the update and the banks are through, so a run that breaks off earlier
    // leaves the old version in place.
    PrefsUtil::SetString("buildVer", PUtilState::buildVer);
    GameLog::Log(Format("lua、res升级完成，设置本地PlayerPrefs buildVer：{0}", PUtilState::buildVer));
    // Emptied before the call, so it runs once, and a callback that sets a new one doesn't lose
    // it.
    if (auto told = std::exchange(updateCallBack, nullptr)) told();
    GameLog::Log("结束HotUpdateRoutine()");
}

void InitSceneEntry::HideUI() {
    // HideLoading is called by its name, so renaming it means changing this string too.
    CallLater(1, "HideLoading");
}
void InitSceneEntry::HideLoading() {
    Mgr::StartTrial::End();
    if (initSceneUIManager) initSceneUIManager->HideUI();
}

// --- questions ------------------------------------------------------------------------------------------------------

void InitSceneEntry::ShowQuitMessageBox(const std::string& title, const std::string& text) {
    Mgr::InitSceneUIManager::ShowBox(title, text, "", nullptr, "确认", [] { engine::World::Current().Quit(); });
}
void InitSceneEntry::ShowUpDllMessageBox(const std::string& title, const std::string& text) {
    Mgr::InitSceneUIManager::ShowBox(title, text, "", nullptr, "确认", [] {
        // Lowered before the restart: if that throws, the error is only logged and the application
        // runs on with the flag already down.
        PUtilState::isDllUpdate = false;
        try {
            Utility::DeviceInfo::RestartApp();
        } catch (const std::exception& error) {
            GameLog::LogException(error);
        }
    });
}

void InitSceneEntry::ShowMessageBox(const std::string& title, const std::string& text, const std::string& leftLabel,
                                    Action left, const std::string& rightLabel, Action right) {
    auto now = [] { return float(engine::World::Current().clock.realTime); };
    // For two seconds after a right answer the question counts as answered the same way: pressed
    // at 10, a call at 11.5 runs right at once, one at 12 asks again. Zero means that it was never
    // pressed.
    if (showWaitMessageBoxTime != 0 && now() - showWaitMessageBoxTime < 2) return right();
    Panel::UIAction onLeft = [left](Core::UIView*) {
        Destroy(msgObject.Get());
        left();
    };
    Panel::UIAction onRight = [right, now](Core::UIView*) {
        // Taken before the action, so a question that the action itself raises through here gets
        // its right answer without a box.
        showWaitMessageBoxTime = now();
        right();
        Destroy(msgObject.Get());
    };
    auto info = MessageBoxInfo::GetMessageInfo(title, text, leftLabel, onLeft, rightLabel, onRight, nullptr);
    if (auto* box = msgObject ? msgObject->GetComponent<Panel::MessageBox>() : nullptr)
        return box->SetMessageBoxInfo(info);
    msgObject = &Mgr::InitSceneUIManager::NewBox(info)->Owner();
}

// --- helpers of the scripts -----------------------------------------------------------------------------------------

void InitSceneEntry::EmptyScreenShootData() {
    for (const char* folder : {"/Common/ScreenShoot", "/Common/BigImgShare"}) {
        const std::string path = engine::TheFolders().data + folder;
        // A folder that isn't there is no error, and a failure with the first doesn't keep the
        // second from being tried.
        if (engine::FolderExists(path) && !engine::Delete(path)) GameLog::LogError(path + " can't be deleted");
    }
}

std::optional<std::vector<std::string>> InitSceneEntry::DealIphoneStr(const std::string& text) {
    if (text.empty()) return std::nullopt;
    const std::string lower = engine::ToLower(text);
    // "iphone" wins when both words occur.
    const bool isPad = lower.find("iphone") == std::string::npos && lower.find("ipad") != std::string::npos;
    const std::u32string whole = engine::Decode(text);
    // Cuts off the device's word, counted in characters rather than bytes: "iPhone12,3" gives "12"
    // and "3", "iPad8,1" gives "8" and "1". Text with neither word loses six characters as well.
    // The minimum keeps substr from throwing on shorter text.
    const std::string rest = engine::Encode(whole.substr(std::min<size_t>(whole.size(), isPad ? 4 : 6)));
    GameLog::Log("DealIphoneStr -  temps :" + rest);
    return engine::Split(engine::Replace(rest, "，", ","), ',');
}

}  // namespace ZQ::SceneEntry
