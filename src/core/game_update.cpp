/*
 * Runs the launcher's update from the loading screen to the reloaded resources, and holds its
 * message boxes and some helpers for scripts. ShowLoading starts HotUpdateRoutine, which waits for
 * each stage before the next: configuration, folders, package, the records of scripts and
 * resources, the checks, the download and the loading again. It ends either in a hotfix restart or
 * by storing buildVer and calling updateCallBack. msgObject and showWaitMessageBoxTime link one
 * question of ShowMessageBox to the next.
 */
#include "assets/async_request_manager.h"
#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/init_scene_entry.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "platform/device_info.h"
#include "platform/game_manager.h"
#include "platform/init_scene_ui_manager.h"
#include "ui/manager/message_box.h"
#include "update/hotfix_manager.h"
#include "update/init_ui_view.h"
#include "update/lua_updater.h"
#include "update/package_updater.h"
#include "update/resources_updater.h"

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
    OpenScreen();
    initSceneUIManager->ShowUI();
    StartRoutine(HotUpdateRoutine(initUI->updaterModel));
}

static std::string LauncherText(const char* key) {
    auto found = Const::GameConst::LANGUAGES.find(key);
    return found == Const::GameConst::LANGUAGES.end() ? key : found->second;
}

engine::Routine InitSceneEntry::HotUpdateRoutine(engine::Ptr<UpdaterUIModel> model) {
    auto report = [](int step) {
        if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, step);
    };
    // The reference stays valid because model is a parameter of the routine and lives in its frame
    // across the waits. Steps run from 0 to 6 of 6.
    auto show = [&model](int step, const char* text) { model->UpdateLoadingProgress(step, 6, text); };
    GameLog::Log("开始HotUpdateRoutine()");
    GiveHandlers(model);
    auto* scripts = Mgr::LuaUpdater::instance();
    auto* resources = Mgr::ResourcesUpdater::instance();
    auto configuration = StartRoutine(updaterHandler->Initialize(initSceneUIManager.Get()));
    co_await configuration;
    engine::Routine folders = Mgr::TargetResourcesUpdater::Instance()->Init();
    co_await folders;
    report(27);
    show(0, "正在检测资源信息");
    ReadSubPackageState();
    GameLog::Log("开始重新获取pkgPatchURL和pkgPatchLuaURL");
    // This stage takes pkgVer from the handler, so it stays behind the handler's Initialize.
    auto package = StartRoutine(Mgr::PackageUpdater::instance()->Initialize(updaterHandler->pkgVer));
    co_await package;
    GameLog::Log("重新获取pkgPatchURL和pkgPatchLuaURL结束");
    show(1, "正在检测资源信息.");
    GameLog::Log("----->luaUpdater.Initialize()");
    auto scriptRecords = StartRoutine(scripts->Initialize());
    co_await scriptRecords;
    report(28);
    show(2, "正在检测资源信息..");
    GameLog::Log("----->resUpdater.Initialize()");
    auto resourceRecords = StartRoutine(resources->Initialize());
    co_await resourceRecords;
    report(29);
    show(3, "正在检测资源信息...");
    GameLog::Log("----->luaUpdater.CheckLuaUpdate()");
    auto scriptCheck = StartRoutine(scripts->CheckLuaUpdate());
    co_await scriptCheck;
    report(30);
    show(4, "正在检测资源信息....");
    GameLog::Log("----->resUpdater.CheckResUpdate()");
    auto resourceCheck = StartRoutine(resources->CheckResUpdate());
    co_await resourceCheck;
    report(31);
    show(5, "正在检测资源信息.....");
    GameLog::Log(Format("PUtil.isOpenCheckAndroidUdid:{0}", PUtilState::isOpenCheckAndroidUdid));
    co_await engine::FrameEnd();

    // When this doesn't hold, the routine still goes on to the loading of resources below; just
    // the question and the download are left out.
    if (updaterHandler->enableUpdater() && !PUtilState::HasNewApk()) {
        GameLog::Log(
            Format("开始热更 luaUpdater.newVersionAvailable:{0}---resUpdater.newVersionAvailable:{1}"
                   "---resUpdater.updateTyp:{2}",
                   scripts->newVersionAvailable, resources->newVersionAvailable,
                   engine::TypeFor<Mgr::PatchUpdateType>().ValueName(int64_t(resources->updateType))));
        if (scripts->newVersionAvailable || resources->newVersionAvailable) {
            // The size serves the log and the question; whether to download was decided above.
            // Divided by 1048576, a size of 5242880 is shown as 5.
            const int32_t size = resources->CalculateSUbPackageDownLoadSize();
            engine::Log("更新下载大小--{}", size);
            if (engine::Phone::Current().reachability != 2) {
                auto question = initSceneUIManager->WaitMessageBox(
                    LauncherText("BEFRORE_DOWNING_TITLE"),
                    Format(LauncherText("BEFRORE_DOWNING_TIPS"), float(size) / 1048576), LauncherText("BTN_OK"));
                auto answer = FrameworkFacade::asyncManager()->StartRequest(question.Get());
                co_await answer;
            }
            // 32 wins when both have a new version; 33 is reported when just the resources have
            // one.
            report(scripts->newVersionAvailable ? 32 : 33);
            engine::Routine download = Download(model);
            co_await download;
        }
    }
    auto isDone = [resources] { return resources->IsDone(); };
    // Waited for without a download too, so the resources are not initialised again before their
    // updater is done.
    co_await engine::Until(isDone);
    report(34);
    show(6, "正在初始化资源......");
    engine::Log("重新初始化资源");
    if (auto* manager = AppFacade::resManager()) manager->InitResourcesManager();
    // In this case the routine ends with the restart: the sound banks aren't loaded, buildVer
    // isn't stored and updateCallBack isn't called.
    if (PUtilState::isDllUpdate) {
        co_await engine::Seconds(0.2f);
        StartRoutine(HotfixManager::HotfixRestart());
        co_return;
    }
    engine::Log("重新初始化音效");
    auto banks = StartRoutine(RuntimeManagerLoadABBanksRoutine());
    co_await banks;
    co_await engine::Seconds(0.2f);
    PrefsUtil::SetString("buildVer", PUtilState::buildVer);
    GameLog::Log(Format("lua、res升级完成，设置本地PlayerPrefs buildVer：{0}", PUtilState::buildVer));
    // Emptied before the call, so it runs once, and a new callback that the function sets from
    // inside is kept.
    if (auto told = std::exchange(updateCallBack, nullptr)) told();
    GameLog::Log("结束HotUpdateRoutine()");
}

void InitSceneEntry::HideUI() {
    // The method is called by its name, so renaming HideLoading means changing this string.
    CallLater(1, "HideLoading");
}
void InitSceneEntry::HideLoading() {
    if (initSceneUIManager) initSceneUIManager->HideUI();
}

// --- questions ------------------------------------------------------------------------------------------------------

void InitSceneEntry::ShowQuitMessageBox(const std::string& title, const std::string& text) {
    Mgr::InitSceneUIManager::ShowBox(title, text, "", nullptr, "确认", [] { engine::World::Current().Quit(); });
}
void InitSceneEntry::ShowUpDllMessageBox(const std::string& title, const std::string& text) {
    Mgr::InitSceneUIManager::ShowBox(title, text, "", nullptr, "确认", [] {
        // Cleared first, so the flag is down even when the restart throws; a standard exception is
        // logged and doesn't leave the button's action.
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
    // For two seconds after the right button was pressed, that answer is taken again without a
    // box: after a press at 10.0, a question at 11.5 runs right() at once, and one at 12.0 opens a
    // box. 0 stands for no press yet.
    if (showWaitMessageBoxTime != 0 && now() - showWaitMessageBoxTime < 2) return right();
    Panel::UIAction onLeft = [left](Core::UIView*) {
        Destroy(msgObject.Get());
        left();
    };
    Panel::UIAction onRight = [right, now](Core::UIView*) {
        // Noted before right() runs, so a question asked from inside it within two seconds gets
        // the same answer straight away.
        showWaitMessageBoxTime = now();
        right();
        Destroy(msgObject.Get());
    };
    auto info = MessageBoxInfo::GetMessageInfo(title, text, leftLabel, onLeft, rightLabel, onRight, nullptr);
    // A box that is still there takes the new texts and actions, so a second one doesn't appear on
    // top of it.
    if (auto* box = msgObject ? msgObject->GetComponent<Panel::MessageBox>() : nullptr)
        return box->SetMessageBoxInfo(info);
    msgObject = &Mgr::InitSceneUIManager::NewBox(info)->Owner();
}

// --- helpers of the scripts -----------------------------------------------------------------------------------------

void InitSceneEntry::EmptyScreenShootData() {
    for (const char* folder : {"/Common/ScreenShoot", "/Common/BigImgShare"}) {
        const std::string path = engine::TheFolders().data + folder;
        // A missing folder is no error, and one that can't be deleted doesn't keep the other from
        // being tried.
        if (engine::FolderExists(path) && !engine::Delete(path)) GameLog::LogError(path + " can't be deleted");
    }
}

std::optional<std::vector<std::string>> InitSceneEntry::DealIphoneStr(const std::string& text) {
    if (text.empty()) return std::nullopt;
    const std::string lower = engine::ToLower(text);
    const bool isPad = lower.find("iphone") == std::string::npos && lower.find("ipad") != std::string::npos;
    const std::u32string whole = engine::Decode(text);
    // Cuts the length of "ipad" or "iphone" from the front, counted in characters and not bytes:
    // "iPad6,3" leaves "6,3" and "iPhone10,2" leaves "10,2". The min keeps substr from throwing
    // when the text is shorter.
    const std::string rest = engine::Encode(whole.substr(std::min<size_t>(whole.size(), isPad ? 4 : 6)));
    GameLog::Log("DealIphoneStr -  temps :" + rest);
    // Full-width commas become plain ones first, so both kinds separate: "8，1" gives "8" and "1".
    return engine::Split(engine::Replace(rest, "，", ","), ',');
}

}  // namespace ZQ::SceneEntry
