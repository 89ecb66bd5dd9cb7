/*
 * Joins the game to the phone: it runs the launch, turns phone events into messages for the rest
 * of the game, and keeps clock, fog and network state up to date. WhenCreated brings things up in
 * an order that matters, with StartSDK in its middle; afterwards EachFrame does the polling, and
 * events and messages come in through the On methods. Platform and channel are kept here and
 * copied into PUtilState. Focus, pause and network changes start and stop the same download
 * through tarResUpdater.
 */
#include "platform/game_manager.h"

#include <cmath>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/spare_methods.h"
#include "diagnostics/output_log_file.h"
#include "engine/base/log.h"
#include "engine/content/bundle_file.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/phone.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "launch/init_scene_entry.h"
#include "launch/start_up.h"
#include "platform/device_info.h"
#include "platform/phone_panel.h"
#include "scene/scene_records.h"
#include "update/hotfix_manager.h"
#include "update/resources_updater.h"
#include "update/start_trial.h"

namespace ZQ::Mgr {
using engine::Value;
using Utility::DeviceInfo;
using Utility::Format;
using Utility::GameLog;
using Utility::OrUnknown;
using Utility::PrefsUtil;
using Utility::PUtilState;

// --- life -----------------------------------------------------------------------------------------------------------

void GameManager::WhenCreated() {
    PUtilState::InitInfo();
    // First of two rounds: it puts platform and channel into PUtilState before the configuration
    // routine below is started.
    LearnPlatform();
    // Through OrUnknown, so a phone that refuses costs an empty text and not the launch.
    mobileName = OrUnknown(std::string(), [this] { return getModeInfo(); });
    mobileIMEI = OrUnknown(std::string(), [this] { return getIMEIInfo(); });
    isCodeEncrypt = PrefsUtil::GetInt("isCodeEncrypt");
    timeOffsetBuffer.Init();
    // The async manager runs the routine if there is one, otherwise this component does.
    engine::Component* runner = AppFacade::asyncManager();
    (runner ? runner : this)->StartRoutine(PUtilState::InitCommonCfg());
    InitScreenScale();
    OutputLogFile::SetRecordLogFile(true);
    PUtilState::mobileIMEI = mobileIMEI;
    notchSize = OrUnknown(0, &DeviceInfo::GetNotchSize);
    IsRoundedrectangle = DeviceInfo::GetIsRoundedrectangle();
    GameLog::Log(Format("判断当前iPhone机型是否为圆角屏:    {0}", IsRoundedrectangle));
    resUpdater = ResourcesUpdater::instance();
    tarResUpdater = TargetResourcesUpdater::Instance();
    StartSDK();
    // LearnPlatform asks only while the id is -1, so without this line the second round would just
    // copy the old answers.
    platFormID = -1;  // the SDK may know better
    LearnPlatform();
    Owner().GetOrAddComponent<PhonePanel>();
    // Not waited for: the stored reports go out while the launch continues.
    StartRoutine(ReUploadEventTravking());
}

void GameManager::WhenDestroyed() {
    // When no manager is registered any more, this one still cleans up.
    if (GameManager* game = AppFacade::gameManager(); game && game != this) return;  // a further one, made by a script
    // Clearing the flag keeps a second call from closing the scripts again.
    if (LuaManager* lua = AppFacade::luaManager(); lua && LuaResManager::initialized) {
        lua->Close();
        LuaResManager::initialized = false;
    }
    // Unset when the object goes before WhenCreated has reached it.
    if (tarResUpdater) tarResUpdater->OnDestroy();
    OutputLogFile::SetRecordLogFile(false);
}

void GameManager::EachFrame(float seconds) {
    UpdateFPS();
    // Runs until tFogLerp has passed 1. With a fogLerpTime of 2 and frames of 0.5 seconds it takes
    // the values 0.25, 0.5, 0.75, 1 and 1.25, and then rests. A time of 0 or less jumps to 2, so
    // there is a single step and no division by zero. Each step starts from the fog that the last
    // one reached.
    if (tFogLerp <= 1) {
        tFogLerp = fogLerpTime > 0 ? tFogLerp + seconds / fogLerpTime : 2;
        nowFogSetting = FogSetting::Lerp(nowFogSetting, targetFogSetting, tFogLerp);
        nowFogSetting.Apply();
    }
    UpdateReachability();
    // The exchange reads and clears the flag together, so one report of damage leads to one call
    // of Fail.
    if (engine::BundleFile::metDamage.exchange(false)) StartTrial::Fail();  // the next start fetches it again
}

void GameManager::UpdateFPS() {
    // Real time, not game time. A frame of 0.016 seconds gives 62, as the fraction is cut off; a
    // delta of almost nothing gives 0 instead of a division by zero.
    float frame = GetWorld().clock.realDelta;
    gameFps = frame > 1e-6f ? int32_t(1 / frame) : 0;
}

void GameManager::UpdateReachability() {
    double now = GetWorld().clock.time;
    // Looks at the network at most every three seconds: after a check at 10 the next one comes
    // from 13 on.
    if (now < double(nextTime)) return;
    nextTime = float(now + 3);
    // The exchange has to stand first in the condition below. Behind the comparison it would be
    // skipped whenever the network differs, and the flag left over would send a second message at
    // the next check.
    int reachability = GetWorld().Get<engine::Phone>().reachability;
    // The phone's word counts by itself: the network may be back already.
    if (!std::exchange(networkChanged_, false) && reachability == networkReachability) return;
    // Stored before the message goes out, so whoever reads the field on hearing it finds the new
    // state.
    networkReachability = reachability;
    AppFacade::instance()->SendMessageCommand("REFRASH_INTERNET_STATE");
}

void GameManager::OnApplicationFocus(bool focus) {
    // The counterpart of the stop in OnApplicationPause. A download that has never begun isn't
    // started by coming back to the game.
    if (focus && tarResUpdater->downloadStage != DownloadStage::NotStart) tarResUpdater->StartSmallBundlesDownload();
    AppFacade::instance()->SendMessageCommand("APPLICATION_FOCUS", focus);
    // The player left the SDK's login and came back: it has closed meanwhile.
    if (focus && isClickZUVO && isFocus && platFormID == 3) OnZuvologin();
    // Holds the opposite of its name: true after the focus was lost. It has to be set last,
    // because the check above reads the value of the previous event to learn that the player was
    // away.
    isFocus = !focus;
}

void GameManager::OnApplicationPause(bool pause) {
    if (pause && tarResUpdater->downloadStage != DownloadStage::NotStart) {
        GameLog::Log("停止分包下载1111");
        tarResUpdater->StopSmallBundleDownload();
    }
    AppFacade::instance()->SendMessageCommand("TOGGLE_BACKBROUND", pause);
    AppFacade::instance()->SendMessageCommand("APPLICATION_PAUSE", pause);
}

void GameManager::OnApplicationQuit() {
    // Announced before the logout is called.
    AppFacade::instance()->SendMessageCommand("APPLICATION_QUIT");
    OnLogoutByPlatform();
}

void GameManager::AddObserverNetWorkChangeCallBack() {
    // Set before the early return, so the next check in UpdateReachability sends its message even
    // if the network looks the same as before.
    networkChanged_ = true;
    // After a change both fields are 0, so further calls return here until UpdateReachability has
    // stored another state. With a state of 2 and a lastStatus of 0, the first call stops the
    // download and the second does nothing.
    if (lastStatus == networkReachability) return;
    lastStatus = networkReachability = 0;
    GameLog::Log("停止分包下载222");
    tarResUpdater->StopSmallBundleDownload();
}

// --- messages -------------------------------------------------------------------------------------------------------

const Core::MessageTable& GameManager::Handlers() const {
    // Built at the first call and shared by all objects; the entries are member functions, some of
    // which take the message and some nothing.
    static const Core::MessageTable table{
        {"onGetServerTime", &GameManager::OnServerTime},
        {"resetServerTime", &GameManager::OnResetServerTime},
        {"CHANGE_SETTING_SHOW_COLLIDER", &GameManager::OnShowCollider},
        {"enableLogUpload", &GameManager::OnEnableLogUpload},
        {"OUTPUT_LOG_FILE", &GameManager::OnOutputLogFile},
    };
    return table;
}
void GameManager::OnServerTime(Core::IMessage& message) {
    // Element 1 is the first one, as Lua counts.
    engine::Value time = message.body().Table().Get<engine::Value>(1);
    // An infinite value or one that is no number would otherwise get into the offset and from
    // there into each GameTime.
    if (!time.IsNumber() || !std::isfinite(time.Number())) {
        engine::Warn("onGetServerTime has no time: send a table whose first element is the server's time in seconds");
        return;
    }
    timeOffsetBuffer.Input(time.Number());
    timeOffset = timeOffsetBuffer.Output();
}
void GameManager::OnResetServerTime() {
    GameLog::Log("Server Time Reset");
    // Empties the buffer only: timeOffset keeps its value, so GameTime runs on until the next
    // server time arrives.
    timeOffsetBuffer.Reset();
}
void GameManager::OnShowCollider() {
    ShowColliderInScene(gameSetting().Get("showCollider", false));
}
void GameManager::OnEnableLogUpload(Core::IMessage& message) {
    OutputLogFile::SetRecordLogFile(message.body().Bool());
    OutputLogFile::TempToCurrent();
}
void GameManager::OnOutputLogFile(Core::IMessage& message) {
    bool on = message.body().Bool();
    GameLog::LogError(Format("isOutput---{0}", on));
    OutputLogFile::SetRecordLogFile(on);
    GameLog::InitLog(on, on, GlobalGenerator::ErrorReportAddress());
}

// --- settings and clock ---------------------------------------------------------------------------------------------

static engine::LuaTable ScriptTable(engine::LuaTable& cache, const char* path) {
    // With a cached table the manager isn't even asked for. Without a manager the empty cache is
    // returned and the next call tries again, so early callers have to expect an empty table.
    LuaManager* lua = cache ? nullptr : AppFacade::luaManager();
    if (lua) cache = lua->GetLuaTable(path);
    return cache;
}
engine::LuaTable GameManager::gameConfig() {
    return ScriptTable(_mGameConfig, "zq.configs");
}
engine::LuaTable GameManager::gameSetting() {
    return ScriptTable(_mGameSetting, "zq.settings");
}

void GameManager::TimeOffsetBuffer::Input(double value) {
    // Keeps the distance between the clocks and not the time itself. A server time of 1000 at a
    // real time of 40 gives 960; with that offset, GameTime returns 1005 at a real time of 45.
    bufferValue = value - engine::Clock::Current().realTime;
    dirty = true;
}
// The real time runs on between two server messages, so the result advances without a new one.
double GameManager::GameTime() const {
    return timeOffset + GetWorld().clock.realTime;
}

int32_t GameManager::GetAreaId() const {
    // Any channel but the two named ones, also one that isn't known yet, falls to AREAID_YOUKE.
    return PUtilState::vrak_channelid == VRAK_JV   ? AREAID_JV
           : PUtilState::vrak_channelid == VRAK_KP ? AREAID_KP
                                                   : AREAID_YOUKE;
}
int32_t GameManager::GetLuaMemory() const {
    LuaManager* lua = AppFacade::luaManager();
    // 0 also stands for scripts that aren't there yet.
    return lua ? lua->LuaGC(3, 0) * 1024 : 0;
}

void GameManager::UpdateFogSetting(const engine::LuaTable& fogSetting) {
    // Starts the blend that EachFrame carries out. It sets out from the renderer's present fog and
    // not from the old target, so a call in the middle of a blend goes on from what is seen.
    tFogLerp = 0;
    nowFogSetting = FogSetting::FromRender();
    targetFogSetting = FogSetting::FromLua(fogSetting);
}

// --- launch ---------------------------------------------------------------------------------------------------------

void GameManager::InitPlatformInfo() {
    // The results are dropped and the fields read right after, so this relies on the two calls
    // setting the fields themselves. Their errors reach the caller, unlike in LearnPlatform.
    if (platFormID == -1) getPlatFormID(), getPlatChannelID();
    PUtilState::platformId = platFormID;
    PUtilState::channelId = platChannelID;
}
void GameManager::LearnPlatform() {
    if (platFormID == -1) {
        // A refusal leaves the old value in place. The two questions are guarded one by one, so a
        // failure of the first doesn't keep the second from being asked.
        platFormID = OrUnknown(platFormID, [this] { return getPlatFormID(); });
        platChannelID = OrUnknown(platChannelID, [this] { return getPlatChannelID(); });
    }
    // Copied even when nothing was asked, so PUtilState agrees with the fields after each call.
    PUtilState::platformId = platFormID;
    PUtilState::channelId = platChannelID;
}
void GameManager::ResetPlatformInfo() {
    GameManager* manager = AppFacade::gameManager();
    // Does nothing once a channel is known or while there is no manager.
    if (manager && PUtilState::channelId == -1) manager->InitPlatformInfo();
}

void GameManager::StartSDK() {
    try {
        initSDK();
    } catch (const std::exception& error) {
        GameLog::LogException(error);
        // Handed to CallLater and not called here, since WhenCreated still has to learn the
        // platform again and add the phone panel after StartSDK.
        CallLater(0, [this] { OnFunc_SDKInit(); });  // a phone that refuses won't call: the game starts without its SDK
    }
}
// May be called repeatedly: an entry that exists is kept. CheckUpdateRes depends on this to have
// one in any case.
void GameManager::StartAfterSDKInit() {
    if (!initSceneEntry) initSceneEntry = Owner().AddComponent<SceneEntry::InitSceneEntry>();
}

// With true the entry is only hidden and can be shown again; with false it is destroyed. Without
// an entry the call does nothing.
void GameManager::CloseLoading(bool ishide) {
    if (!initSceneEntry) return;
    GameLog::Log(Format("关闭热更界面CloseLoading-------------------{0}", ishide));
    if (ishide) return initSceneEntry->HideUI();
    Destroy(initSceneEntry.Get());
    // Cleared so that the next StartAfterSDKInit makes a new entry instead of keeping the
    // destroyed one.
    initSceneEntry = nullptr;
}

void GameManager::CheckUpdateRes(const std::string& dt, engine::Callback<void()> action) {
    GameLog::Log("检测更新------------------");
    // Comes first because the last two lines use the entry, which CloseLoading may have removed.
    StartAfterSDKInit();
    PUtilState::curResFolder = dt;
    PUtilState::setResourceVersionType(dt);
    // Saved before the loading begins.
    engine::ThePreferences().Save();
    // Set before ShowLoading, so it is in place however early the loading calls it. It replaces
    // the callback of an earlier check.
    initSceneEntry->updateCallBack = std::move(action);
    initSceneEntry->ShowLoading();
}

// True tells the caller not to go on. A new package comes first: if there is one, the hotfix isn't
// looked at. Otherwise the restart routine is started only when isDllUpdate is set, and true is
// returned while it still runs.
bool GameManager::MustUpdateFirst() {
    if (checkNewApk()) return true;
    if (!PUtilState::isDllUpdate) return false;
    StartRoutine(HotfixManager::HotfixRestart());
    return true;
}

// --- the rest -------------------------------------------------------------------------------------------------------

void GameManager::RegisterPlayerInfo(const std::string& playerInfo) {
    GameLog::playerInfo = playerInfo;
}
void GameManager::RegisterPlayerGBID(const std::string& playerID) {
    OutputLogFile::playerGBID = playerID;
    GameLog::Log(Format("Player [{0}] login.", playerID));
}
void GameManager::CallUploadFile(int32_t type) {
    // Without a recorded log the request is dropped silently.
    if (OutputLogFile::recordLogFile()) OutputLogFile::instance()->StartUploadFile(type);
}
void GameManager::PerformanceTest() {
    GameLog::Log("PerformanceTest");
}

// The functions behind the spare script methods. The first three do nothing and differ only in the
// arguments they accept; the two below pass theirs on to the manager's own members.
static void Spare(GameManager&) {}
static void SpareWithNumber(GameManager&, const std::string&, int32_t) {}
static void SpareWithTable(GameManager&, const engine::LuaTable&) {}
static void SwitchLog(GameManager& game, const std::string& ps, int32_t pi) {
    game.SpareFuncB(ps, pi);
}
static void FetchScripts(GameManager& game, const engine::LuaTable& table) {
    game.SpareFuncC(table);
}

DESCRIBE(GameManager) {
    type.Base<Core::UIPage>();
    type.Summary("Stands between the game and the phone: clock, fog, launch, SDKs.");
    // Belongs to the class and not to one object: WhenCreated of a further manager overwrites
    // isCodeEncrypt for all.
    type.Statics<&GameManager::errorReportUrl, &GameManager::isCodeEncrypt>();
    type.Constant("VRAK_JV", GameManager::VRAK_JV);
    type.Constant("VRAK_KP", GameManager::VRAK_KP);
    type.Constant("AREAID_JV", GameManager::AREAID_JV);
    type.Constant("AREAID_KP", GameManager::AREAID_KP);
    type.Constant("AREAID_YOUKE", GameManager::AREAID_YOUKE);
    type.States<&GameManager::networkReachability, &GameManager::nextTime, &GameManager::grapTime,
                &GameManager::_renderTexture, &GameManager::_tex, &GameManager::notchSize,
                &GameManager::IsRoundedrectangle, &GameManager::fogLerpTime, &GameManager::tFogLerp,
                &GameManager::resUpdater, &GameManager::tarResUpdater, &GameManager::lastStatus,
                &GameManager::initSceneEntry, &GameManager::gameFps, &GameManager::renderSettings,
                &GameManager::ligthList, &GameManager::SCENE_POSTFIX, &GameManager::isFocus,
                &GameManager::waitForSeconds, &GameManager::camera, &GameManager::screenScale, &GameManager::_platform,
                &GameManager::_loginname, &GameManager::_rolenum, &GameManager::_serverid, &GameManager::_channelId>();
    // Read through functions, so each access by a script to the two tables goes through the cache
    // in ScriptTable.
    type.Properties<&GameManager::gameConfig, &GameManager::gameSetting, &GameManager::colliderMaterial>();

    type.Methods<&GameManager::GameTime, &GameManager::CloseLoading, &GameManager::InitPlatformInfo,
                 &GameManager::UpLoadPlayerInfo, &GameManager::CheckUpdateRes,
                 &GameManager::AddObserverNetWorkChangeCallBack, &GameManager::UpdateFPS,
                 &GameManager::UpdateFogSetting, &GameManager::RegisterPlayerInfo, &GameManager::RegisterPlayerGBID,
                 &GameManager::UploadLog, &GameManager::CallUploadFile, &GameManager::PerformanceTest,
                 &GameManager::OnApplicationFocus>();
    type.Statics<&GameManager::ResetPlatformInfo>();
    type.Methods<&GameManager::checkNewApk, &GameManager::ShowDownloadMsg, &GameManager::ShowNetTypeMsg,
                 &GameManager::DownloadAndInstallApk, &GameManager::ApkDownloadProgressChanged,
                 &GameManager::ApkDownLoadCompleted, &GameManager::SetUpLoadSomeInfo, &GameManager::GetIMIE2,
                 &GameManager::ReUploadEventTravking, &GameManager::StartUpload, &GameManager::UpLoadPlayerChatInfo,
                 &GameManager::StartChatUpload, &GameManager::SetScreenScale, &GameManager::SetResolution,
                 &GameManager::BlitFrameBuffer, &GameManager::ReSetCamera, &GameManager::CaptureScreen,
                 &GameManager::CaptureScreenAndSaveToAlbum, &GameManager::SaveImageToAlbum,
                 &GameManager::SaveImageToAlbumFinishedCallback, &GameManager::VrakLoadHttpsPicture,
                 &GameManager::LoadHttpsPicture, &GameManager::SetLightMap, &GameManager::LoadLightMap,
                 &GameManager::UpdateLightmaps, &GameManager::SetActiveScene, &GameManager::ShowColliderInScene,
                 &GameManager::ShowMeshRender, &GameManager::FixClient, &GameManager::RuntimeManagerLoadABBanks,
                 &GameManager::RuntimeManagerLoadABBanksRoutine>();
    type.States<&GameManager::installApkUiView, &GameManager::installApkCor, &GameManager::lightmapData>();
    DESCRIBE_SPARE_GROUP(Method, "ZQ.Mgr.GameManager", "A", &Spare);
    // SpareFuncB does real work and is described by itself; the line after it fills the rest of
    // its group with the empty function. The same holds for SpareFuncC below.
    type.Method<&Utility::SpareMethod<"ZQ.Mgr.GameManager.SpareFuncB", &SwitchLog>::Call>("SpareFuncB");
    DESCRIBE_SPARE_REST(Method, "ZQ.Mgr.GameManager", "B", &SpareWithNumber);
    type.Method<&Utility::SpareMethod<"ZQ.Mgr.GameManager.SpareFuncC", &FetchScripts>::Call>("SpareFuncC");
    DESCRIBE_SPARE_REST(Method, "ZQ.Mgr.GameManager", "C", &SpareWithTable);
}

}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::GameManager::msgList);
