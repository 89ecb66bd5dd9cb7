#pragma once
#include <limits>
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/texture.h"
#include "platform/channel_dispatch.h"
#include "platform/event_tracking.h"
#include "platform/package_install.h"
#include "platform/running_repair.h"
#include "platform/scene_services.h"
#include "platform/screen_capture.h"
#include "scene/fog_setting.h"
#include "update/resources_updater.h"
#include "update/target_resources_updater.h"

/// The manager between the running game and the phone: start-up settings, server time, fog changes, reachability,
/// focus, pause and quit, and with its bases everything that the phone and its SDKs do. It sits on the object
/// "GameManager" for the whole run. Threads: main thread. Example:
///     double now = AppFacade::gameManager()->GameTime();      // the server's seconds, once the scripts know them
namespace ZQ::SceneEntry {
class InitSceneEntry;
}
namespace ZQ::Mgr {

class GameManager final : public Core::UIPage,
                          public ChannelDispatch,
                          public PackageInstall,
                          public RunningRepair,
                          public EventTracking,
                          public ScreenCapture,
                          public SceneServices {
public:
    /// The server's clock as an offset to ours; the last time that came in counts.
    struct TimeOffsetBuffer {
        double bufferValue = 0;
        double buffer[8] = {};
        int bufferTop = 0;
        double bufferAvg = 0, bufferVariance = 0;
        int bufferCount = 0;
        bool dirty = false;

        void Init() { *this = {}; }
        void Reset() { *this = {.bufferValue = bufferValue}; }
        void Input(double value);
        double Output() const { return bufferValue; }
    };

    static inline std::string errorReportUrl;
    static inline int32_t isCodeEncrypt = 0;
    static constexpr int VRAK_JV = 1, VRAK_KP = 2;                              // login channels of the publisher's SDK
    static constexpr int AREAID_JV = 990, AREAID_KP = 991, AREAID_YOUKE = 992;  // and the areas they belong to

    // --- state that the scripts read and write ---
    int32_t networkReachability = 0, lastStatus = 0;  // 0 none, 1 the carrier's network, 2 a local one
    float nextTime = 0, grapTime = 0;
    engine::Ref<engine::Texture> _tex;
    int32_t notchSize = 0, IsRoundedrectangle = 0;
    float fogLerpTime = 20;
    float tFogLerp = std::numeric_limits<float>::max();  // a blend runs up to 1
    engine::Ptr<ResourcesUpdater> resUpdater;            // the world's, unless a script sets another
    engine::Ptr<TargetResourcesUpdater> tarResUpdater;
    engine::Ref<SceneEntry::InitSceneEntry> initSceneEntry;
    int32_t gameFps = 0;
    engine::Value renderSettings;
    std::string SCENE_POSTFIX = ".prefab";
    bool isFocus = false;  // the focus was lost
    engine::Value waitForSeconds = 0.5;

    // --- settings and clock ---
    /// The scripts' tables "zq.configs" and "zq.settings"; none until they are there.
    engine::LuaTable gameConfig();
    engine::LuaTable gameSetting();
    double GameTime() const;
    int32_t GetAreaId() const;
    /// Bytes that the scripts use.
    int32_t GetLuaMemory() const;

    // --- launch ---
    void InitPlatformInfo();
    /// The same for the launch, which goes on when the phone refuses.
    void LearnPlatform();
    static void ResetPlatformInfo();
    void StartSDK();
    /// Makes sure that there is a launch component.
    void StartAfterSDKInit();
    void CloseLoading(bool ishide);
    /// Brings the running game up to date with a folder of the server; `action` is called when all is there.
    void CheckUpdateRes(const std::string& dt, engine::Callback<void()> action);
    /// Whether a newer package or a restart comes before the login.
    bool MustUpdateFirst();
    void AddObserverNetWorkChangeCallBack();

    // --- the rest ---
    void UpdateFPS();
    void UpdateFogSetting(const engine::LuaTable& fogSetting);
    void RegisterPlayerInfo(const std::string& playerInfo);
    void RegisterPlayerGBID(const std::string& playerID);
    int32_t UploadLog(const std::string& playerName) { return 1; }
    void CallUploadFile(int32_t type);
    void PerformanceTest();
    void OnApplicationFocus(bool focus);
    void OnApplicationPause(bool pause);
    void OnApplicationQuit();

    std::vector<std::string> messages() override { return msgList; }
    const Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenFocused(bool focused) override { OnApplicationFocus(focused); }
    void WhenPaused(bool paused) override { OnApplicationPause(paused); }
    void WhenQuitting() override { OnApplicationQuit(); }
    void WhenDestroyed() override;

private:
    void OnServerTime(Core::IMessage& message);
    void OnResetServerTime();
    void OnShowCollider();
    void OnEnableLogUpload(Core::IMessage& message);
    void OnOutputLogFile(Core::IMessage& message);
    void UpdateReachability();

    bool networkChanged_ = false;  // the phone has said so, since the last look

    std::vector<std::string> msgList{"onGetServerTime",  "resetServerTime", "CHANGE_SETTING_SHOW_COLLIDER",
                                     "enableLogUpload",  "OUTPUT_LOG_FILE", "NET_CONNECTED",
                                     "NET_DISCONNECTED", "enablePublish",   "logToUser",
                                     "logToDingTalk"};
    TimeOffsetBuffer timeOffsetBuffer;
    double timeOffset = 0;
    engine::LuaTable _mGameConfig, _mGameSetting;
    FogSetting targetFogSetting, nowFogSetting;
};

}  // namespace ZQ::Mgr
