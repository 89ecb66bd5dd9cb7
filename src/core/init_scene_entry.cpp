/*
 * Takes the game from the SDK's answer to the login scene through routines that wait for one
 * another: HotfixAndInit for Init, that for PreResUpDateSuccessCor, and that for UpdateRoutine.
 * The innermost one starts the scripts and then waits for isLuaLoadFinish, which
 * SetLoadingProgress sets when a message reports the end of loading. The routines return no
 * result, so the outer one reads LuaResManager::initialized and isSupport to decide whether to go
 * on. The device limits come from a script file, so that check must follow the start of the
 * scripts.
 */
#include "core/init_scene_entry.h"

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/notice.h"
#include "core/start_up.h"
#include "core/utility/putil_state.h"
#include "engine/base/archive.h"
#include "engine/base/files.h"
#include "engine/base/preferences.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/input/screen.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "update/download_record.h"

namespace ZQ::SceneEntry {
using engine::Value;
using Utility::GameLog;

// If the phone doesn't report the SDK as ready yet, nothing more happens here; the launch then
// begins with a later call of StartAfterSDKInit.
void InitSceneEntry::WhenStarted() {
    // The game manager starts the SDK and passes its answer on; where there is none, the launch does it.
    auto& phone = engine::Phone::Current();
    if (!AppFacade::instance()->GetManager("GameManager")) phone.CallIfThere("initSDK");
    if (phone.CallIfThere("getIsSDKInit").Bool()) StartAfterSDKInit();
}

// The flag belongs to this object and stops a second call; `initialized` is shared, so it also
// stops a second object once the scripts run.
void InitSceneEntry::StartAfterSDKInit() {
    // Of one that is made while the game runs, for an update, the launch is long over.
    if (hasRunStartAfterSDKInit || Mgr::LuaResManager::initialized) return;
    engine::Log("StartAfterSDKInit---");
    // Set before the managers are asked, so a call that comes back here from one of them ends at
    // the test above.
    hasRunStartAfterSDKInit = true;
    Core::Facade::AskManager("GameManager", "OnGetHestoral");
    Const::GameConst::LANGUAGES = GetUpdaterLanguages();
    isFirstEnter = false;
    Utility::PUtilState::InitInfo();
    Core::Facade::AskManager("GameManager", "InitPlatformInfo");
    GlobalGenerator::DecideErrorReports();
    StartRoutine(HotfixAndInit());
}

// Missing or faulty texts only cause a warning and don't stop the launch; after an error the map
// keeps what was copied before it.
std::map<std::string, std::string> InitSceneEntry::GetUpdaterLanguages() {
    std::map<std::string, std::string> texts;
    auto* file = engine::Resources::Load<engine::TextAsset>("Data/updaterLanguage");
    if (!file) return engine::Warn("there are no launcher texts in the package: Data/updaterLanguage"), texts;
    try {
        engine::Json json = engine::Json::Parse(file->text, "Data/updaterLanguage", engine::JsonRules::Written);
        for (auto& [key, text] : json.Members()) texts[key] = text.Text();
    } catch (const engine::JsonError& error) {
        engine::Warn("{}", error.what());
    }
    return texts;
}

engine::Routine InitSceneEntry::HotfixAndInit() {
    co_await Init();
}

engine::Routine InitSceneEntry::Init() {
    GameLog::Log(TAG, "Init");
    startTime = GetWorld().clock.realTime;
    // The start logo goes once the launcher has been drawn.
    co_await engine::FrameEnd();
    DestroyNow(GetWorld().Find("InitLogo"));
    auto launch = StartRoutine(PreResUpDateSuccessCor());
    co_await launch;
    co_await engine::NextFrame();
}

/// Scripts as the package has them, for a device that holds none yet.
static void UnpackShippedScripts() {
    std::string folder = Const::LuaConst::scriptFolder(), archive = engine::TheFolders().package + "/lua64.zip";
    // main.lua stands for the whole set: where it exists nothing is unpacked, so scripts already
    // on the device stay as they are. A missing archive is no error, since the package may hold
    // sources instead.
    if (engine::FileExists(folder + "main.lua") || !engine::FileExists(archive)) return;
    engine::ZipReader zip;
    if (!zip.OpenFile(archive) || !zip.ExtractAll(folder)) engine::Error("{}", zip.Error());
}

engine::Routine InitSceneEntry::UpdateRoutine() {
    UnpackShippedScripts();
    Mgr::LuaManager* lua = AppFacade::luaManager();
    auto* scripts = AppFacade::instance()->GetManager<Mgr::LuaResManager>();
    if (!lua || !lua->lua() || !scripts) throw engine::ScriptError("there is no script host");
    // A package that is still a folder of sources is run as it is.
    std::string sources = engine::TheFolders().package + "/scripts/";
    if (!engine::FileExists(Const::LuaConst::scriptFolder() + "main.lua") && engine::FolderExists(sources))
        lua->lua()->AddSearchPath(sources);
    std::string problem;
    try {
        scripts->SignLuaScriptAsInited(this);
    } catch (const engine::ScriptError& error) {
        GameLog::LogException(error);
        problem = error.what();
    }
    if (!problem.empty()) {
        Core::Notice::Show("The game can't start: " + problem + "; mend the script, or install the client again");
        // `initialized` is still false here, and by that PreResUpDateSuccessCor ends the launch.
        co_return;
    }
    // Waits for the flag, not for the counters: these begin at 0 of 0 and would look complete at
    // once.
    auto loaded = [this] { return isLuaLoadFinish; };
    co_await engine::Until(loaded);
    // Bundles that earlier runs have downloaded count from here on.
    engine::Routine records = Mgr::DownloadRecords::Instance().Init();
    co_await records;
    const std::string& buildVer = Utility::PUtilState::buildVer;
    // Stored only after loading and records are through; a launch that breaks off earlier keeps
    // the older value.
    engine::ThePreferences().Set("buildVer", buildVer);
    GameLog::Log(engine::Print("lua、res升级完成，设置本地PlayerPrefs buildVer：{} ,isFirstEnter:false", buildVer));
}

engine::Routine InitSceneEntry::PreResUpDateSuccessCor() {
    auto update = StartRoutine(UpdateRoutine());
    co_await update;
    if (!Mgr::LuaResManager::initialized) {
        GameLog::LogError(TAG, "the scripts did not start; the launch ends here");
        co_return;
    }
    GameLog::Log(TAG, engine::Print(" Update InitTime: {}", float(GetWorld().clock.realTime - startTime)));
    startTime = GetWorld().clock.realTime;
    Core::Facade::AskManager("ResourcesManager", "InitResourcesManager");
    Core::Facade::AskManager("RenderManager", "Init");
    GameLog::Log("设备支持判断");
    CheckDeviceSupport();
    if (!isSupport) {
        engine::ThePreferences().Set("isFirstEnter", 0);
        co_return;
    }
    GameLog::Log("初始化屏幕方向");
    auto& graphics = GetWorld().Get<engine::Graphics>();
    using Const::GameConst;
    // Only a view wider than high sends the message: 1920 x 1080 does, 1080 x 1920 doesn't.
    // Whatever is not LandscapeRight counts as left.
    bool right = engine::Screen::Current().Held() == engine::ScreenOrientation::LandscapeRight;
    if (graphics.Width() > graphics.Height())
        facade()->SendMessageCommand("ON_ORIENTATION_CHANGED",
                                     right ? GameConst::ORIENTATION_RIGHT : GameConst::ORIENTATION_LEFT);
    GameLog::Log("切换场景");
    AppFacade::instance()->ChangeScene("login");
    Core::Facade::AskManager("UIManager", "InitUIPool");
    engine::ThePreferences().Set("isFirstEnter", 0);
    isFirstEnter = false;
}

void InitSceneEntry::CheckDeviceSupport() {
    // These hold if the script file can't be run, and each one also if the file leaves out its
    // key.
    int memory = 3072, systemVersion = 6;
    try {
        Mgr::LuaManager* lua = AppFacade::luaManager();
        if (!lua) throw engine::ScriptError("there is no script host");
        auto results = lua->DoFile("cfg/cfg_call_iphone");
        engine::LuaTable limits = (results.empty() ? engine::LuaTable() : results[0].Table()).Get<engine::LuaTable>(1);
        memory = limits.Get("memory", memory);
        systemVersion = limits.Get("systemVersion", systemVersion);
    } catch (const engine::ScriptError& error) {
        GameLog::LogException(error);  // the limits above hold
    }
    // Bytes to megabytes (1024 * 1024), rounded down: 3221225472 gives 3072, one byte less gives
    // 3071.
    int curMemory = int(engine::CallStaticByName("ZQ.Utility.DeviceInfo", "GetTotalMemory").Int() / 1048576);
    float curVer = float(engine::CallStaticByName("ZQ.Utility.DeviceInfo", "GetSystemVersion").Number());
    bool simulator = Utility::PUtilState::chickIsInSimulator();
    // With the limits 3072 and 6, a device of 3072 MB is refused and one of 3073 passes; version
    // 5.1 is refused and 6.0 passes. A memory below 1 doesn't count against the device, and a
    // simulator passes whatever its values.
    isSupport = simulator || !((curMemory >= 1 && curMemory <= memory) || curVer < float(systemVersion));
    if (isSupport) return;
    GameLog::Log(engine::Print("curMemory :{}", curMemory));
    GameLog::Log(engine::Print("curVer :{}", curVer));
    GameLog::Log(TAG, "设备硬件校验不通过，退出游戏！");
    Core::Notice::Show(
        "我们致力于提供更高美术品质的游戏体验，因此对机型最低配置有一定要求，建议您使用更高配置机型尝试。");
}

std::optional<std::vector<std::string>> InitSceneEntry::DealIphoneStr(const std::string& text) {
    if (text.empty()) return std::nullopt;
    const std::string lower = engine::ToLower(text);
    const bool isPad = lower.find("iphone") == std::string::npos && lower.find("ipad") != std::string::npos;
    const std::u32string whole = engine::Decode(text);
    // Cut by characters, not bytes: "iPad8,1" loses 4 and leaves "8,1", "iPhone10,3" loses 6. The
    // minimum is needed because substr throws for a start beyond the end, as with a name of 3
    // characters.
    const std::string rest = engine::Encode(whole.substr(std::min<size_t>(whole.size(), isPad ? 4 : 6)));
    GameLog::Log("DealIphoneStr -  temps :" + rest);
    return engine::Split(engine::Replace(rest, "，", ","), ',');
}

void InitSceneEntry::OnMessage(Core::IMessage& message) {
    if (message.name() != "SET_LOADING_PROGTESS") return;
    engine::LuaTable progress = message.body().Table();
    StartRoutine(SetLoadingProgress(progress.Get("curProgress", 0), progress.Get("totalProgress", 0)));
}

// 3 of 10 is stored and the wait goes on; 10 of 10 is stored and ends it. 0 of -1 and 0 of 0 end
// it too but leave the counters alone, and a report without both fields reads as 0 of 0.
engine::Routine InitSceneEntry::SetLoadingProgress(int current, int total) {
    if (current >= 0 && total > 0) curProgress = current, totalProgress = total;
    co_await engine::FrameEnd();
    if (total < 0 || current >= total) isLuaLoadFinish = true;
}

void InitSceneEntry::WhenDestroyed() {
    UIPage::WhenDestroyed();
    // The object is expected to last as long as the world, so an earlier end is logged as an
    // error.
    if (!GetWorld().ShuttingDown()) engine::Error("InitSceneEntry was destroyed");
}

DESCRIBE(InitSceneEntry) {
    type.Base<Core::UIPage>();
    type.Summary("The launch, from the managers to the login scene.");
    type.Methods<&InitSceneEntry::StartAfterSDKInit>();
    type.Statics<&InitSceneEntry::DealIphoneStr>();
    type.States<&InitSceneEntry::isFirstEnter, &InitSceneEntry::isSupport, &InitSceneEntry::curProgress,
                &InitSceneEntry::totalProgress>();
}
}  // namespace ZQ::SceneEntry
