/*
 * Runs the launch as a chain of coroutines in which each stage starts the next and waits for it:
 * stored patches, the launcher screen, the updates, the scripts, then device check, shaders and
 * the login scene. BringUpToDate carries the updates, and its flag `playing` separates a launch
 * from an update in the running game. The view's model is handed to the updaters, so their
 * progress and questions land on one screen. The scripts end the long wait in the middle by a
 * message that sets isLuaLoadFinish. Stages that fail stop the chain early, with a message left on
 * the screen or in the log.
 */
#include "launch/init_scene_entry.h"

#include "assets/resource_manager.h"
#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/notice.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "engine/audio/bank.h"
#include "engine/base/files.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/input/screen.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "launch/start_up.h"
#include "platform/device_info.h"
#include "platform/game_manager.h"
#include "platform/init_scene_ui_manager.h"
#include "render/render_manager.h"
#include "ui/manager/ui_manager.h"
#include "update/force_success_request.h"
#include "update/hotfix_manager.h"
#include "update/init_ui_view.h"
#include "update/lua_updater.h"
#include "update/package_updater.h"
#include "update/resources_updater.h"
#include "update/server_list_updater.h"
#include "update/start_trial.h"

namespace ZQ::SceneEntry {
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;
using Utility::PUtilState;

static constexpr const char* forgingTip = "铁匠汉斯正在为您制定武器";
static constexpr const char* sailingTip = "扬帆起航...";
// The launch itself fills only the first half: BringUpToDate shows 0 to 7 of these and
// UpdateRoutine shows 8. After that the scripts report with totals of their own.
static constexpr int launchSteps = 16;  // of the bar

/// Which step of the launch was reached, for the phone's statistics.
static void Report(int step) {
    // Does nothing without a game manager. A launch counts 3 to 10 in BringUpToDate, then 13, 17,
    // 18 and 19; an update in the running game uses 27 to 33, so the two ranges don't mix.
    if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, step);
}

InitSceneEntry::InitSceneEntry() = default;
InitSceneEntry::~InitSceneEntry() = default;

void InitSceneEntry::WhenStarted() {
    // The game manager starts the SDK and passes its answer on; where there is none, the launch does it.
    auto& phone = engine::Phone::Current();
    if (!AppFacade::gameManager()) phone.CallIfThere("initSDK");
    // If the SDK isn't ready yet, nothing is started here, and the launch begins when
    // StartAfterSDKInit is called with the SDK's answer.
    if (phone.CallIfThere("getIsSDKInit").Bool()) StartAfterSDKInit();
}

void InitSceneEntry::StartAfterSDKInit() {
    // Both the component's own start and the SDK's answer can lead here, so the second call has to
    // fall through; otherwise two launches would run side by side on one screen.
    if (hasRunStartAfterSDKInit) return;
    // Of one that is made while the game runs, for an update, the launch is long over, and the scripts have loaded.
    if (Mgr::LuaResManager::initialized) return void(isLuaLoadFinish = true);
    engine::Log("StartAfterSDKInit---");
    hasRunStartAfterSDKInit = true;
    if (auto* game = AppFacade::gameManager()) game->OnGetHestoral();
    Const::GameConst::LANGUAGES = GetUpdaterLanguages();
    // Has to exist before HotfixAndInit starts, because GiveHandlers and BringUpToDate use it
    // without a check. One that was set earlier is kept.
    if (!updaterHandler) updaterHandler = engine::Make<Orvane::Manager::UpdaterHandler>();
    isFirstEnter = false;
    PUtilState::InitInfo();
    if (auto* game = AppFacade::gameManager()) game->LearnPlatform();
    GlobalGenerator::DecideErrorReports();
    StartRoutine(HotfixAndInit());
}

/// Those that every game has, and over them the game's own.
std::map<std::string, std::string> InitSceneEntry::GetUpdaterLanguages() {
    std::map<std::string, std::string> texts;
    // The order matters: the second file is read over the first, so a key found in both ends with
    // the game's text, and a key found only in the base keeps the base text. A file that is absent
    // is skipped.
    for (const char* name : {"Data/updaterLanguage.base", "Data/updaterLanguage"}) {
        auto* file = engine::Resources::Load<engine::TextAsset>(name);
        if (!file) continue;
        try {
            // Parsing comes before any key is copied, so a malformed file adds nothing and the
            // texts of the other one still count.
            engine::Json json = engine::Json::Parse(file->text, name, engine::JsonRules::Written);
            for (auto& [key, text] : json.Members()) texts[key] = text.Text();
        } catch (const engine::JsonError& error) {
            engine::Warn("{}", error.what());
        }
    }
    if (texts.empty()) engine::Warn("there are no launcher texts in the package: Data/updaterLanguage");
    return texts;
}

engine::Routine InitSceneEntry::HotfixAndInit() {
    // The patches are finished before Init begins, so nothing of the launcher screen or the
    // updaters runs ahead of them.
    engine::Routine patches = HotfixManager::PreFix();
    co_await patches;
    engine::Routine init = Init();
    co_await init;
}

void InitSceneEntry::OpenScreen() {
    // A hide that is still pending would otherwise close the screen that is being opened now.
    CancelCalls();  // of a HideUI a moment ago
    if (!initSceneUIManager) initSceneUIManager = Owner().AddComponent<Mgr::InitSceneUIManager>();
    // A second call keeps the view and its model as they are, so the stage and progress already
    // shown aren't set back.
    if (initUI) return;
    initUI = initSceneUIManager->OpenUI();
    auto model = engine::Make<UpdaterUIModel>();
    // The model gets its manager before it is given to the view, and the view has its model before
    // the first change of stage and ShowProgress.
    model->initSceneUIManager = initSceneUIManager;
    initUI->updaterModel = model;
    model->ChangeStage(UpdaterStage::UpdaterInitializing);  // a slow server keeps the player here for a while
    initUI->ShowProgress();
}

engine::Routine InitSceneEntry::Init() {
    GameLog::Log(TAG, "Init");
    startTime = float(GetWorld().clock.realTime);
    // Must come before PreResUpDateSuccessCor is started, which takes the model from initUI
    // without a check.
    OpenScreen();
    initSceneUIManager->ShowUI();
    auto launch = StartRoutine(PreResUpDateSuccessCor());
    co_await launch;
    co_await engine::NextFrame();
}

// --- everything up to date, then the scripts ------------------------------------------------------------------------

void InitSceneEntry::GiveHandlers(const engine::Ptr<UpdaterUIModel>& model) {
    auto* package = Mgr::PackageUpdater::instance();
    auto* scripts = Mgr::LuaUpdater::instance();
    auto* resources = Mgr::ResourcesUpdater::instance();
    // Handler, package, script and resource updaters all get the same model. This is repeated at
    // each pass of BringUpToDate, since the model is a parameter and may be another one than last
    // time.
    updaterHandler->updaterModel = model;
    package->updaterHandler = updaterHandler, package->updaterModel = model;
    scripts->updaterHandler = updaterHandler, scripts->updaterModel = model;
    resources->updaterHandler = updaterHandler, resources->updaterModel = model;
    if (auto* manager = AppFacade::resManager()) resources->managerHandler = manager->handler;
}

void InitSceneEntry::ReadSubPackageState() {
    // The present value is the default, so a device without a stored number keeps what it has. The
    // spelling is part of the stored key; with another one the saved number would no longer be
    // found.
    PUtilState::targetABDownloadIndex = PrefsUtil::GetInt("TargetPackcgeMaxIndex", PUtilState::targetABDownloadIndex);
    // With a count of 5, a stored index of 6 gives true, while 5 gives false: the index has to be
    // past the last package.
    PUtilState::isSmallABDownloadFinished = PUtilState::smallPkgCount < PUtilState::targetABDownloadIndex;
}

/// A full device is told of before half of something lies on it.
static engine::Routine WaitForRoom(engine::Ptr<UpdaterUIModel> model) {
    constexpr int64_t wanted = 4;  // megabytes, for scripts and records
    for (;;) {
        const std::string& folder = engine::TheFolders().data;
        const int64_t free = engine::FreeSpace(folder);
        // The shift binds before the comparison, so the limit is 4 << 20 = 4194304 bytes. A
        // negative answer means that the free space is unknown, and doesn't hold up the launch.
        if (free < 0 || free >= wanted << 20) co_return;
        model->ReportError(UpdaterErrorType::FileException, folder,
                           engine::Print("No space left on device: {} MB have to be free", wanted));
        // Shared with the callback, which may be kept longer than this turn of the loop. After the
        // answer the loop measures again, so an answer without freed space brings the question
        // back.
        auto answered = std::make_shared<bool>(false);
        ForceSuccessRequest::AskToReconnect(model, engine::HttpFault::File, [answered] { *answered = true; });
        auto isAnswered = [answered] { return *answered; };
        co_await engine::Until(isAnswered);
    }
}

engine::Routine InitSceneEntry::BringUpToDate(engine::Ptr<UpdaterUIModel> model, bool playing) {
    engine::Routine room = WaitForRoom(model);
    co_await room;
    GiveHandlers(model);
    const engine::Ptr<Orvane::Manager::UpdaterHandler> handler = updaterHandler;  // a script may set another meanwhile
    auto* scripts = Mgr::LuaUpdater::instance();
    auto* resources = Mgr::ResourcesUpdater::instance();
    // The configuration comes first because the later parts work from the handler, such as the
    // package updater, which gets handler->pkgVer.
    auto configuration = StartRoutine(handler->Initialize(initSceneUIManager.Get()));
    co_await configuration;
    engine::Routine folders = Mgr::TargetResourcesUpdater::Instance()->Init();
    co_await folders;
    // Unpacking the scripts belongs to the launch alone; in a running game they are already in
    // use. isPreLoad stays true until UpdateRoutine clears it after the whole update.
    if (!playing) {
        auto unpack = StartRoutine(scripts->PreUnZipLua());
        co_await unpack;
        PUtilState::isPreLoad = true;
    }

    int step = 0;
    // Reports and shows the present step, then counts on. A launch calls it eight times, for steps
    // 0 to 7, which report 3 to 10. In the running game it is called six times, for steps 0 to 5:
    // step 0 reports 27, step 1 reports nothing, and steps 2 to 5 report 28 to 31. There the text
    // also grows by one dot a step.
    auto show = [&] {
        if (!playing)
            Report(step + 3);
        else if (step != 1)
            Report(step == 0 ? 27 : step + 26);
        if (playing)
            model->UpdateLoadingProgress(step, 6,
                                         Const::LauncherText("正在检测资源信息") + std::string(size_t(step), '.'));
        else
            model->UpdateLoadingProgress(step, launchSteps, forgingTip);
        ++step;
    };
    if (!playing) show();
    ReadSubPackageState();
    // The order is the order of work: each Initialize before the checks that rely on it. The
    // functions only make their routine when the loop reaches them, so values such as
    // handler->pkgVer are read at that moment. They capture locals by reference, which is sound
    // because the loop awaits each one inside this coroutine.
    const struct {
        const char* told;
        std::function<engine::Routine()> begin;
        bool atLaunchOnly = false;
    } parts[] = {{"开始重新获取pkgPatchURL和pkgPatchLuaURL",
                  [&] { return Mgr::PackageUpdater::instance()->Initialize(handler->pkgVer); }},
                 {"----->luaUpdater.Initialize()", [&] { return scripts->Initialize(); }},
                 {"----->resUpdater.Initialize()", [&] { return resources->Initialize(); }},
                 {"", [] { return Mgr::ServerListUpdater::instance()->Initialize(); }, true},
                 {"----->luaUpdater.CheckLuaUpdate()", [&] { return scripts->CheckLuaUpdate(); }},
                 {"----->resUpdater.CheckResUpdate()", [&] { return resources->CheckResUpdate(); }}};
    for (auto& part : parts) {
        // Skipped before show(), so the part left out takes no step of the bar and no report
        // number.
        if (playing && part.atLaunchOnly) continue;
        show();
        if (playing) GameLog::Log(part.told);
        auto run = StartRoutine(part.begin());
        co_await run;
        // Only the first entry of the table has a closing line in the log, hence the comparison
        // with the start of the array.
        if (playing && &part == parts) GameLog::Log("重新获取pkgPatchURL和pkgPatchLuaURL结束");
    }
    show();
    GameLog::Log(Format("PUtil.isOpenCheckAndroidUdid:{0}", PUtilState::isOpenCheckAndroidUdid));
    co_await engine::FrameEnd();

    // When a new package is waiting, no scripts or bundles are downloaded for the old one.
    if (handler->enableUpdater() && !PUtilState::HasNewApk()) {
        GameLog::Log(
            Format("{0}luaUpdater.newVersionAvailable:{1}---resUpdater.newVersionAvailable:{2}"
                   "---resUpdater.updateTyp:{3}",
                   playing ? "开始热更 " : "9.", scripts->newVersionAvailable, resources->newVersionAvailable,
                   engine::TypeFor<Mgr::PatchUpdateType>().ValueName(int64_t(resources->updateType))));
        if (scripts->newVersionAvailable || resources->newVersionAvailable) {
            engine::Routine download = Download(model, playing);
            co_await download;
        } else if (!playing) {
            GameLog::Log("前置更新检查，没有需要更新的。");
        }
    }
    // Waited for even when nothing was downloaded, so callers can go on to the bundles as soon as
    // this routine returns.
    auto isDone = [resources] { return resources->IsDone(); };
    co_await engine::Until(isDone);
}

engine::Routine InitSceneEntry::Download(engine::Ptr<UpdaterUIModel> model, bool playing) {
    auto* scripts = Mgr::LuaUpdater::instance();
    auto* resources = Mgr::ResourcesUpdater::instance();
    const int32_t size = resources->CalculateSUbPackageDownLoadSize();
    engine::Log("更新下载大小--{}", size);
    // Set before any question or download, so the screen knows which of the two kinds are coming.
    model->luaUpdaterAvailable = scripts->newVersionAvailable;
    model->resUpdaterAvailable = resources->newVersionAvailable;
    // Only a running game asks, and only when the reachability is something other than 2; a launch
    // goes on without a question. The answer is awaited before the first byte is loaded.
    if (playing && engine::Phone::Current().reachability != 2) {
        auto question = AskAboutDownload(size);
        co_await question;
    }
    if (scripts->newVersionAvailable) {
        if (playing) Report(32);
        auto load = StartRoutine(scripts->LuaUpdateRoutine());
        co_await load;
    }
    if (resources->newVersionAvailable) {
        if (playing) Report(33);
        auto load = StartRoutine(resources->ResUpdateRoutine());
        co_await load;
    }
}

/// A launch that stands still is a riddle to who writes the game.
static engine::Routine TellAfterAWhile(std::function<bool()> isOver, std::string what) {
    // Started without being awaited, so it delays nobody. It looks once, after five seconds, and
    // only writes a warning; the wait it watches goes on.
    co_await engine::Seconds(5);
    if (!isOver()) engine::Warn("the launcher still waits: {}", what);
}

engine::Routine InitSceneEntry::UpdateRoutine(engine::Ptr<UpdaterUIModel> model) {
    PUtilState::curResFolder = "STAB";
    // Given here and not in GiveHandlers, because the server list is initialized only at a launch.
    Mgr::ServerListUpdater::instance()->updaterHandler = updaterHandler;
    engine::Routine update = BringUpToDate(model, false);
    co_await update;
    PUtilState::isPreLoad = false;
    // The comma drops the call's own result and gives the lambda an int, the same type as the
    // fallback 0.
    Utility::OrUnknown(0, [] { return Utility::DeviceInfo::InitAddObserverNetWork(), 0; });
    model->UpdateLoadingProgress(8, launchSteps, sailingTip);
    co_await engine::Seconds(0.1f);

    Mgr::StartTrial::Begin();
    // On a script error the routine ends here, before the wait below, which nothing would end.
    // PreResUpDateSuccessCor then sees that the scripts aren't initialized and closes the launch.
    if (!StartScripts()) co_return;
    Report(13);
    auto loaded = [this] { return isLuaLoadFinish; };
    StartRoutine(TellAfterAWhile(loaded,
                                 "main.lua has to send \"SET_LOADING_PROGTESS\" with curProgress = totalProgress when "
                                 "the scripts are loaded"));
    co_await engine::Until(loaded);
    // Stored only after the scripts have loaded, so a launch that breaks off earlier doesn't
    // record this version as installed.
    PrefsUtil::SetString("buildVer", PUtilState::buildVer);
    GameLog::Log(
        Format("lua、res升级完成，设置本地PlayerPrefs buildVer：{0} ,isFirstEnter:false", PUtilState::buildVer));
}

/// False when they have an error, which the player is told.
bool InitSceneEntry::StartScripts() {
    Mgr::LuaManager* lua = AppFacade::luaManager();
    auto* scripts = AppFacade::instance()->GetManager<Mgr::LuaResManager>();
    try {
        // A missing host is thrown as a script error, so it takes the same way as an error in
        // main.lua: log, notice, false.
        if (!lua || !lua->lua() || !scripts) throw engine::ScriptError("there is no script host");
        // A package that is still a folder of sources is run as it is.
        const std::string sources = engine::TheFolders().package + "/scripts/";
        // The folder of sources is added only when there is no main.lua among the installed
        // scripts, so unpacked or updated scripts take precedence over it.
        if (!engine::FileExists(Const::LuaConst::scriptFolder() + "main.lua") && engine::FolderExists(sources))
            lua->lua()->AddSearchPath(sources);
        scripts->SignLuaScriptAsInited(this);
        return true;
    } catch (const engine::ScriptError& error) {
        GameLog::LogException(error);
        Core::Notice::Show(std::string("The game can't start: ") + error.what() +
                           "; start it again, which mends damaged files, or mend the script");
        return false;
    }
}

// --- from the running scripts to the login --------------------------------------------------------------------------

engine::Routine InitSceneEntry::PreResUpDateSuccessCor() {
    const engine::Ptr<UpdaterUIModel> model = initUI->updaterModel;
    auto update = StartRoutine(UpdateRoutine(model));
    co_await update;
    // UpdateRoutine returns nothing, so its failure is read from this flag. The screen is hidden
    // to leave the notice from StartScripts in view.
    if (!Mgr::LuaResManager::initialized) {
        initSceneUIManager->HideUI();
        GameLog::LogError(TAG, "the scripts did not start; the launch ends here");
        co_return;
    }
    GameLog::Log(TAG, Format(" Update InitTime: {0}", float(GetWorld().clock.realTime) - startTime));
    // Starts the clock of the next phase; the line above has logged the duration of the update.
    startTime = float(GetWorld().clock.realTime);
    // The resource manager has to be set up before the sounds and shaders below, which are loaded
    // from its bundles.
    if (auto* resources = AppFacade::resManager()) resources->InitResourcesManager();
    if (auto* renderer = AppFacade::renderManager()) renderer->Init();
    auto banks = StartRoutine(RuntimeManagerLoadABBanksRoutine());
    co_await banks;
    GameLog::Log("设备支持判断");
    CheckDeviceSupport();
    Report(17);
    // CheckDeviceSupport has already put up its quit box, so the launch simply stops and the login
    // scene isn't asked for.
    if (!isSupport) {
        PrefsUtil::SetBool("isFirstEnter", false);
        isFirstEnter = false;
        co_return;
    }
    auto shaders = StartRoutine(SVCLoadRoutine());
    co_await shaders;
    // Its question stays until the newer one is installed.
    if (auto* game = AppFacade::gameManager(); game && engine::Device::CanInstall() && game->checkNewApk()) co_return;
    GameLog::Log("初始化屏幕方向");
    TellOrientation();
    EmptyScreenShootData();
    GameLog::Log("上传信息");
    Report(18);
    GameLog::Log("切换场景");
    // Counts as hidden when the view is gone as well as when it is inactive, so the warning comes
    // only while the launcher still covers the game.
    auto hidden = [this] { return !initUI || !initUI->Owner().ActiveSelf(); };
    StartRoutine(
        TellAfterAWhile(hidden,
                        "the game got \"CHANGE_SCENE\" with \"login\", and has to call "
                        "ZQ.AppFacade.gameManager.initSceneEntry:HideLoading() when there is something to see"));
    AppFacade::instance()->ChangeScene("login");
    GameLog::Log(TAG, Format("{0} seconds from the start to the login", float(GetWorld().clock.realTime)));
    if (auto* ui = AppFacade::uiManager()) ui->InitUIPool();
    Report(19);
    PrefsUtil::SetBool("isFirstEnter", false);
    isFirstEnter = false;
}

void InitSceneEntry::TellOrientation() {
    auto& graphics = GetWorld().Get<engine::Graphics>();
    // An upright or square screen sends no message. On a wide one, each orientation other than
    // LandscapeRight is told as left.
    if (graphics.Width() <= graphics.Height()) return;
    const bool right = engine::Screen::Current().Held() == engine::ScreenOrientation::LandscapeRight;
    using Const::GameConst;
    facade()->SendMessageCommand("ON_ORIENTATION_CHANGED",
                                 right ? GameConst::ORIENTATION_RIGHT : GameConst::ORIENTATION_LEFT);
}

engine::Routine InitSceneEntry::SVCLoadRoutine() {
    constexpr float begin = 0.8f;
    const engine::Ptr<UpdaterUIModel> model = initUI->updaterModel;
    model->UpdateSVCProgress(begin);
    // Lets a frame with the new progress be drawn before the loading below blocks the thread.
    co_await engine::FrameEnd();
    GameLog::Log("0.开始svc加载:" + Orvane::Manager::UpdaterHandler::TimeOfDay());
    std::vector<engine::Ref<engine::ShaderVariants>> all;
    if (auto* resources = AppFacade::resManager())
        for (auto* variants : resources->LoadSVC("shader/lib.bundle")) all.push_back(variants);
    const bool simulator = Utility::OrUnknown(false, &PUtilState::chickIsInSimulator);
    // One set is handled per frame, so the bar keeps moving. It runs from 0.8 to 1: with four sets
    // the first one ends at 0.8 + 0.2 * 1 / 4 = 0.85. Skipped sets count too, and an empty list
    // never reaches the division.
    for (size_t i = 0; i < all.size(); ++i) {
        // The references are checked again because frames pass between the turns, and a set may be
        // gone by then.
        if (all[i]) {
            GameLog::Log(Format("开始初始化SVC{0}", all[i]->name));
            const bool skip =
                (simulator && all[i]->name.find("_Instancing") != std::string::npos) ||
                (all[i]->level && all[i]->level != PrefsUtil::GetInt("performanceLevel", 2));  // 2: as at a first start
            if (!skip) all[i]->WarmUp();
        }
        co_await engine::NextFrame();
        model->UpdateSVCProgress(begin + (1 - begin) * float(i + 1) / float(all.size()));
    }
    GameLog::Log("SVC 初始化完成");
    model->UpdateSVCProgress(1);
    co_await engine::FrameEnd();
}

void InitSceneEntry::RuntimeManagerLoadABBanks() {
    StartRoutine(RuntimeManagerLoadABBanksRoutine());
}
/// The bank's sounds come with it.
engine::Routine InitSceneEntry::RuntimeManagerLoadABBanksRoutine() {
    // The bank file has to be in memory before LoadBanks is called, so the read is awaited first.
    auto read = Framework::ResourceManager::LoadAssetAsync("sounds/game.bank", &engine::TypeFor<engine::BankAsset>());
    co_await read;
    GetWorld().Get<engine::Audio>().LoadBanks();
}

void InitSceneEntry::CheckDeviceSupport() {
    GameLog::Log("SystemInfo.supportsInstancing :True");
    // Used when the script is missing, fails or leaves a field out, since each Get takes the
    // present value as its default.
    int memory = 3072, systemVersion = 6;
    try {
        Mgr::LuaManager* lua = AppFacade::luaManager();
        if (!lua) throw engine::ScriptError("there is no script host");
        auto results = lua->DoFile("cfg/cfg_call_iphone");
        // The limits are the entry under key 1 of the table that the script returns. A script
        // without a result counts as an empty table.
        engine::LuaTable limits = (results.empty() ? engine::LuaTable() : results[0].Table()).Get<engine::LuaTable>(1);
        memory = limits.Get("memory", memory);
        systemVersion = limits.Get("systemVersion", systemVersion);
    } catch (const engine::ScriptError& error) {
        GameLog::LogException(error);  // the limits above hold
    }
    int curMemory = int(Utility::DeviceInfo::GetTotalMemory() / 1048576);
    float curVer = Utility::OrUnknown(float(systemVersion), &Utility::DeviceInfo::GetSystemVersion);
    bool simulator = Utility::OrUnknown(false, &Utility::PUtilState::chickIsInSimulator);
    // The memory limit itself is refused: at 3072, a device with 3072 MB fails and one with 3073
    // passes. Below 1 MB the size counts as unknown and doesn't refuse. An unknown system version
    // was replaced by the limit, so it passes too, and a simulator passes whatever its numbers
    // are.
    isSupport = simulator || !((curMemory >= 1 && curMemory <= memory) || curVer < float(systemVersion));
    if (isSupport) return;
    GameLog::Log(engine::Print("curMemory :{}", curMemory));
    GameLog::Log(engine::Print("curVer :{}", curVer));
    GameLog::Log(TAG, "设备硬件校验不通过，退出游戏！");
    ShowQuitMessageBox(
        "提示", "我们致力于提供更高美术品质的游戏体验，因此对机型最低配置有一定要求，建议您使用更高配置机型尝试。");
}

// --- the scripts' own loading ---------------------------------------------------------------------------------------

const Core::MessageTable& InitSceneEntry::Handlers() const {
    static const Core::MessageTable table{{"SET_LOADING_PROGTESS", &InitSceneEntry::OnSetLoadingProgress}};
    return table;
}
void InitSceneEntry::OnSetLoadingProgress(Core::IMessage& message) {
    engine::LuaTable progress = message.body().Table();
    // Fields left out read as 0, and 0 of 0 ends the wait just as a full count does.
    StartRoutine(SetLoadingProgress(progress.Get("curProgress", 0), progress.Get("totalProgress", 0)));
}

UpdaterUIModel* InitSceneEntry::Model() const {
    return initUI ? initUI->updaterModel.Get() : nullptr;
}
void InitSceneEntry::SetLoadingProgressValue(float current, float total, const std::string& text) {
    if (auto* model = Model()) model->UpdateLoadingProgress(current, total, text);
}
engine::Routine InitSceneEntry::SetLoadingProgress(int current, int total) {
    // Totals of 0 or less leave the bar alone, which also keeps a division by zero away from it.
    if (current >= 0 && total > 0) SetLoadingProgressValue(float(current), float(total), sailingTip);
    co_await engine::FrameEnd();
    // Set after the end of the frame, so the full bar can be seen before UpdateRoutine goes on.
    // For example 3 of 10 keeps waiting, while 10 of 10 or a total of -1 ends it.
    if (total < 0 || current >= total) isLuaLoadFinish = true;
}

void InitSceneEntry::WhenDestroyed() {
    // At shutdown the destruction is expected and the world takes the screen down itself. At other
    // times it is logged as an error, and the view is closed before the manager that opened it is
    // destroyed.
    if (GetWorld().ShuttingDown()) return;
    engine::Error("InitSceneEntry was destroyed");
    if (!initSceneUIManager) return;
    initSceneUIManager->CloseUI();
    Destroy(initSceneUIManager.Get());
}

DESCRIBE(InitSceneEntry) {
    using E = InitSceneEntry;
    type.Base<Core::UIPage>();
    type.Summary("The launch, from the managers to the login scene, and the updates of the running game.");
    type.States<&E::initSceneUIManager, &E::startTime, &E::initUI, &E::updaterHandler, &E::hasRunStartAfterSDKInit,
                &E::isFirstEnter, &E::updateCallBack, &E::isLuaLoadFinish, &E::isSupport>();
    // The private steps, such as BringUpToDate, Download and StartScripts, are left out of these
    // lists. Renaming a listed member also changes the name under which it is described.
    type.Methods<&E::StartAfterSDKInit, &E::HotfixAndInit, &E::Init, &E::UpdateRoutine, &E::PreResUpDateSuccessCor,
                 &E::SVCLoadRoutine, &E::CheckDeviceSupport, &E::SetLoadingProgress, &E::SetLoadingProgressValue,
                 &E::GetUpdaterLanguages, &E::RuntimeManagerLoadABBanks, &E::RuntimeManagerLoadABBanksRoutine,
                 &E::ShowLoading, &E::HotUpdateRoutine, &E::HideUI, &E::HideLoading, &E::EmptyScreenShootData>();
    type.Statics<&E::msgObject, &E::showWaitMessageBoxTime, &E::ShowQuitMessageBox, &E::ShowUpDllMessageBox,
                 &E::ShowMessageBox, &E::DealIphoneStr>();
}
}  // namespace ZQ::SceneEntry
