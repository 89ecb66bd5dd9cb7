/*
 * Brings one bundle with code up to date, loads it and begins the game. `OnExtractResource` leads:
 * it merges a bundle laid beside the old one, fills the local folder, lets `FindRemote` compare
 * the lists, and lets `LoadCode` fetch, check, store and load. The steps pass their results on in
 * members such as `localList_`, `isRemote` and `wwwDownLoad`, so their order is fixed and two
 * downloads must not overlap. The menu of flags sets `GameConst::tmpFlag`, which counts only if
 * chosen before `OnExtractResource` reads it. `Timer` runs beside all this and asks a player who
 * waits for long.
 */
#include <algorithm>

#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/putil_files.h"
#include "core/utility/settings.h"
#include "core/utility/utils.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/http/http.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/limits.h"
#include "engine/ui/text.h"
#include "ui/controls/button.h"
#include "update/hot_fix.h"
#include "update/hotfix_manager.h"
#include "update/one_in_world.h"
#include "update/updater_handler.h"

/// The older start of the game, see hot_fix.h.
namespace ZQ::Utility {
using Const::GameConst;
using engine::Ref;
using engine::SceneObject;

static std::string VersionType() {
    return HotfixManager::getResourceVersionType();
}
HotFix* HotFix::Instance() {
    return Mgr::OneInWorld<HotFix>();
}
HotFix::HotFix() {
    const engine::Json& own = ClientSettings::Get().all["firstStart"];
    for (auto& address : own["whiteList"]) whiteList.push_back(address.Text());
    cheatPassword = own["password"].Text();
    updateConfigUrl = own["configAddress"].Text();
    mStreamingAssetsPath = engine::TheFolders().package;
    // Settled when the object is made. `FindRemote` asks for the version type again for its
    // addresses, but this folder stays.
    const std::string folder = engine::TheFolders().data + "/" + VersionType();
    mLocalABRootPath = folder + "/Glimora";
    mLocalUpdateTempPath = folder + "/update_temp.json";
    engine::Log("HotFix Path!!!{}", mLocalABRootPath);
    engine::Log("HotFix StreamingPath!!!{}", mStreamingAssetsPath);
}

/// A part of the first scene; none where the scene has none.
static SceneObject* Part(const std::string& path) {
    SceneObject* logo = engine::World::Current().Find("InitLogo");
    return logo ? logo->Find(path) : nullptr;
}
static void Show(const std::string& path, bool show) {
    // A missing part is passed over, so a scene can do without a panel.
    if (SceneObject* part = Part(path)) part->SetActive(show);
}
static void SetText(SceneObject* object, const std::string& text) {
    // Takes null, so what `Part` or `Find` gives can be passed on unchecked.
    if (auto* label = object ? object->GetComponent<engine::Text>() : nullptr) label->SetText(text);
}
static void OnClick(SceneObject* object, engine::Callback<void()> click) {
    // The new action replaces the old one, so opening the same dialog again doesn't pile up
    // handlers.
    if (object) object->GetOrAddComponent<UIButton>()->actionClick = std::move(click);
}

// --- the bundle with code -------------------------------------------------------------------------------------------

/// The bundle's MD5: what a list begins with.
static std::string DigestOf(const std::string& list) {
    // "ab12|340" gives "ab12". Without a separator the whole text is taken, and an empty list
    // gives an empty digest.
    return std::string(engine::Trim(list.substr(0, list.find_first_of("|\r\n"))));
}
// A text that can't be parsed is logged and gives an empty value, so the callers go on as if
// nothing were set.
static engine::Json ReadJson(const std::string& text, const std::string& name) {
    try {
        return engine::Json::Parse(text, name);
    } catch (const engine::JsonError& error) {
        GameLog::LogError(error.what());
        return {};
    }
}

engine::Routine HotFix::OnExtractResource(Ref<SceneObject> host) {
    GameLog::Log("HotFix ----");
    engine::Log("HotFix OnExtractResource-----------------------------");
    engine::Routine service = IsUseQuillet();
    co_await service;
    if (isUseQuillet) {
        // Comes before the local folder is filled and its list read, so that `localList_`
        // describes the merged bundle.
        engine::Routine merge = MergeDll();
        co_await merge;
    }
    updateConfigBase = engine::ReadFile(mStreamingAssetsPath + "/update.txt").value_or("");
    GameLog::Log(updateConfigUrl);
    // One stamp for the whole start: configuration, list and bundle are asked for with the same
    // "?v=".
    const std::string stamp = Orvane::Manager::UpdaterHandler::Stamp();
    PrepareLocalFolder();
    co_await engine::FrameEnd();
    const engine::Json version =
        ReadJson(engine::ReadFile(mStreamingAssetsPath + "/version.json").value_or("{}"), "version.json");
    // A flag chosen in the menu wins over the one in the package, even the empty one: choosing ""
    // overrides "_rc".
    testFlag_ = GameConst::tmpFlag.value_or(version["flag"].Text());
    buildJob_ = version["buildJob"].Text();
    // Read after `PrepareLocalFolder`, which on a first start has just copied this list from the
    // package.
    localList_ = engine::ReadFile(mLocalABRootPath + "/files.txt").value_or("");

    // From here until the end of this routine `Timer` may open its dialog.
    isShowPrefab = true;
    isRemote = false;
    remoteList_.clear();
    // Without this step `isRemote` stays false, and `LoadCode` takes the local bundle or the one
    // in the package.
    if (isCheckUpdate && !isUseQuillet) {
        engine::Routine find = FindRemote(stamp);
        co_await find;
    }
    engine::Routine load = LoadCode(host, stamp);
    co_await load;
    Show("TextTip", false);
    isShowPrefab = false;
}

/// Scripts may have set both places.
static bool Copy(const std::string& from, const std::string& to) {
    // A refusal is a text, so both must be empty before anything is copied.
    return engine::RefusalInGame(from, false).empty() && engine::RefusalInGame(to, true).empty() &&
           engine::CopyFile(from, to);
}
void HotFix::PrepareLocalFolder() {
    if (!engine::MakeFolders(mLocalABRootPath)) GameLog::LogError("创建文件夹失败:" + mLocalABRootPath);
    // Only what is missing is copied; files from an earlier update stay. `abName` begins with a
    // slash, as "/files.txt" does, so the folder is joined without one.
    for (const std::string& name : {abName, std::string("/files.txt")})
        if (!engine::FileExists(mLocalABRootPath + name)) Copy(mStreamingAssetsPath + name, mLocalABRootPath + name);
}

engine::Routine HotFix::FindRemote(std::string stamp) {
    GameLog::Log("不使用quillet,检查dll更新");
    std::string list;
    // A file with settings in the local folder names the server itself and replaces the
    // configuration that is otherwise downloaded.
    if (auto own = engine::ReadFile(mLocalUpdateTempPath)) {
        updateConfigUrl = mLocalUpdateTempPath;
        GameLog::Log("local configuration: " + updateConfigUrl);
        mServerABRootPath = ReadJson(*own, updateConfigUrl)["androidMainUrl"].Text();
        list = mServerABRootPath + "/files.txt?v=" + stamp;
        GameLog::Log("5.dll md5远程文件地址listUrl:" + list);
        auto request = engine::Http::Send(engine::HttpRequest(list));
        auto arrival = engine::Http::Arrival(request);
        co_await arrival;
        // This way has a single try. When it fails, the check for updates is switched off and the
        // start goes on with what is there, instead of repeating.
        isCheckUpdate = request->Error().empty();
        if (isCheckUpdate) remoteList_ = request->Body();
    } else {
        // A function, because the version type can change between two tries. With a build job, the
        // flag "_rc" and the type "STAB", the address continues after the base with
        // "update_android_rc/stab.json"; without a build job the flag is left out:
        // "update/stab.json".
        auto configuration = [this, stamp] {
            return engine::ToLower(updateConfigBase + "update" + (buildJob_.empty() ? "" : "_android" + testFlag_) +
                                   "/" + VersionType() + ".json?v=" + stamp);
        };
        updateConfigUrl = configuration();
        GameLog::Log("configuration: " + updateConfigUrl);
        // Gives `DownloadFile` its next address. A 404 sets the preferred version type to "STAB"
        // before the address is built again; after other errors it is simply built anew.
        auto other = [this, configuration](const std::string& error) {
            if (error.find("404 Not Found") != error.npos) {
                GameLog::Log("修改默认VersionType 当前地址不存在" + updateConfigUrl);
                engine::ThePreferences().Set("VersionType", "STAB");
            }
            return updateConfigUrl = configuration();
        };
        engine::Routine load = DownloadFile(updateConfigUrl, other);
        co_await load;
        // `DownloadFile` ends only when `wwwDownLoad` is filled, so it can be read without a
        // check.
        GameLog::Log(*wwwDownLoad);
        const engine::Json config = ReadJson(*wwwDownLoad, updateConfigUrl);
        // The main address must bring its own slash at the end: "main/", "STAB" and "1.2" give
        // "main/STAB/1.2/androiddll/".
        mServerABRootPath =
            config["androidMainUrl"].Text() + VersionType() + "/" + config["appVersion"].Text() + "/androiddll/";
        list = mServerABRootPath + "/files.txt?v=" + stamp;
        GameLog::Log("3.dll md5远程文件地址listUrl:" + list);
        engine::Routine loadList = DownloadFile(list, nullptr);
        co_await loadList;
        remoteList_ = *wwwDownLoad;
    }
    // Only the digests at the start of the lists are compared; other differences don't count. A
    // missing local list has an empty digest, so it differs from whatever digest the server gives.
    isRemote = isCheckUpdate && DigestOf(remoteList_) != DigestOf(localList_);
    GameLog::Log("4.remoteMd5:" + DigestOf(remoteList_) + " localMd5:" + DigestOf(localList_));
}

engine::Routine HotFix::LoadCode(Ref<SceneObject> host, std::string stamp) {
    localfile = mLocalABRootPath + abName;
    haveFile = engine::FileExists(localfile);
    GameLog::Log(isRemote ? "hotfix,远程更新dll" : "hotfix:不更新dll");
    // A newer bundle on the server comes first, then the local file, then the one in the package.
    // Local files go through `DownloadFile` too, so the steps below are the same for all three.
    sourceUrl = isRemote   ? mServerABRootPath + abName + "?v=" + stamp
                : haveFile ? "file:///" + localfile
                           : "file:///" + mStreamingAssetsPath + abName;
    // Without a newer bundle, and with the local file there, it is only read and not written
    // again.
    isNeedWrite = isRemote || !haveFile;
    GameLog::Log("sourceUrl:" + sourceUrl + " isRemote:" + (isRemote ? "True" : "False") + " haveFile" +
                 (haveFile ? "True" : "False"));
    engine::Routine load = DownloadFile(sourceUrl, nullptr);
    co_await load;
    const std::string& list = isRemote ? remoteList_ : localList_;
    // The bytes are checked against the list that belongs to their source, and before they are
    // written, so a damaged download can't replace the local bundle.
    if (engine::Md5Hex(*wwwDownLoad) != DigestOf(list)) {
        GameLog::LogError(sourceUrl + " is not what its list says, and isn't used");
        co_return;
    }
    if (isNeedWrite) WriteABToLocal(localfile, *wwwDownLoad);
    // The list is saved after the bundle. If the start is cut off between the two, the old list
    // still differs from the server's, and the next check fetches the bundle again.
    if (isRemote) {
        PUtilFiles::SaveStringToFile(mLocalABRootPath + "/files.txt", remoteList_);
        GameLog::Log("remotefileConfig.text:" + remoteList_);
    }
    GameLog::Log("hotfix执行完毕,加载dll");
    // Opened from the local file whatever the source was, which is why the writing has to come
    // first.
    engine::Bundle* bundle = engine::Bundle::Open(localfile);
    if (!bundle) co_return;  // told already
    // An asset of another kind gives null here and an empty text below.
    auto* code = dynamic_cast<engine::TextAsset*>(bundle->Load(bundle->MainAsset(), engine::TypeFor<engine::Asset>()));
    // Copied out first, so that nothing below depends on the asset once the bundle is unloaded.
    const std::string text = code ? code->text : "";
    bundle->Unload(true);
    try {
        // Throws for a patch it doesn't accept. `assembly` is then left as it was, and the
        // component that begins the game isn't added.
        HotfixManager::Load(text, localfile);
        assembly = text;
    } catch (const std::exception& error) {
        GameLog::LogError(std::string(error.what()) + "; the game doesn't begin with it");
        co_return;
    }
    // The object may have gone during the waits, so the reference is tested only now.
    if (host) LoadType(*host, "ZQ.GlobalGenerator");
}

engine::Routine HotFix::DownloadFile(std::string address, ErrorFunc onError) {
    // Emptied first, so the result of an earlier download can't pass for this one. The loop has no
    // limit and ends only with a success.
    for (wwwDownLoad.reset();;) {
        Show("TextTip", true);
        auto request = engine::Http::Send(engine::HttpRequest(address));
        auto arrival = engine::Http::Arrival(request);
        co_await arrival;
        if (request->Error().empty()) {
            wwwDownLoad = request->Body();
            co_return;
        }
        // Without `onError` the same address is tried again. `address` is the routine's own copy,
        // so it can be replaced here.
        if (onError) address = onError(request->Error());
        // Keeps an address that fails at once from being asked without pause.
        co_await engine::Seconds(0.5f);
    }
}

engine::Routine HotFix::IsUseQuillet() {
    isUseQuillet = engine::FileExists(mStreamingAssetsPath + "/quillet.txt");
    co_return;
}

/// What the publisher's service has laid beside the bundle takes its place.
engine::Routine HotFix::MergeDll() {
    const std::string bundle = mLocalABRootPath + "/newglimoraandroid", list = mLocalABRootPath + "/newfiles.txt";
    const bool hasBundle = engine::FileExists(bundle), hasList = engine::FileExists(list);
    auto word = [](bool value) { return value ? "True" : "False"; };
    GameLog::Log("尝试合并dll,newDll=" + bundle + ",newFile=" + list + ",dll是否存在=" + word(hasBundle) +
                 "，txt是否存在=" + word(hasList));
    // A bundle without its list, or a list without its bundle, isn't merged: the list carries the
    // digest that `LoadCode` checks the bundle against.
    if (!hasBundle || !hasList) {
        GameLog::Log("没有新的dll,不做dll合并");
        co_return;
    }
    // Both stay until both are copied: a merge that was cut off is done again.
    if (!Copy(bundle, mLocalABRootPath + abName) || !Copy(list, mLocalABRootPath + "/files.txt")) {
        GameLog::LogError("the new bundle can't take its place in " + mLocalABRootPath);
        co_return;
    }
    // Both copies are in place by now. If only one file gets deleted, the other alone doesn't
    // start another merge.
    Utils::DeletePath(list), Utils::DeletePath(bundle);
    GameLog::Log("the new bundle has taken its place");
}

// --- the menu of flags ----------------------------------------------------------------------------------------------

engine::Routine HotFix::JudgeIsInside() {
    const std::string file = mStreamingAssetsPath + "/sdkInfo.json";
    const std::string address = ReadJson(engine::ReadFile(file).value_or("{}"), file)["getipUrl"].Text();
    // Without an address, or when the request fails, `isWhiteIp` keeps its value, which is false
    // at first.
    if (address.empty()) co_return;
    auto request = engine::Http::Send(engine::HttpRequest(address));
    auto arrival = engine::Http::Arrival(request);
    co_await arrival;
    if (!request->Error().empty()) {
        GameLog::Log("获取ip失败:" + address + "  " + request->Error());
        co_return;
    }
    GameLog::Log("self ip is " + request->Body());
    // The whole answer is compared as text, so an entry matches only if the service sends the bare
    // address.
    isWhiteIp = std::ranges::find(whiteList, request->Body()) != whiteList.end();
}

engine::Routine HotFix::TrySwitchTmpFlagStage(Ref<SceneObject> host) {
    engine::Routine judge = JudgeIsInside();
    co_await judge;
    if (!isWhiteIp || !host) co_return;
    Show("CheatPanel", true);
    cheatIndex = 0;
    // The order matters: the buttons stand for the characters "1" to "4", up, down, left and
    // right.
    const char* const buttons[] = {"UpBtn", "DownBtn", "LeftBtn", "RightBtn"};
    for (int i = 0; i < 4; ++i)
        OnClick(Part(std::string("CheatPanel/ButtonArea/") + buttons[i]),
                [this, keep = engine::Ptr(this), i] { OnClickCheatBtn(std::to_string(i + 1)); });
    const engine::Clock& clock = engine::World::Current().clock;
    // Two seconds to begin, and each right press adds five. Once the flags are shown the clock no
    // longer counts: the loop then waits until a choice has emptied `flagButtons_`.
    cheatEndTime = clock.time + 2;
    while (isShowCheatFlagArea ? !flagButtons_.empty() : clock.time < cheatEndTime) co_await engine::FixedStep();
    Show("CheatPanel", false);
    co_await engine::NextFrame();
}

void HotFix::OnClickCheatBtn(const std::string& character) {
    // With no password set, the buttons do nothing.
    if (isShowCheatFlagArea || cheatPassword.empty()) return;
    // A wrong press starts over and doesn't count as a first one: for "12", the presses 1, 1, 2
    // fail, as the second 1 resets the index and the 2 is then compared with "1".
    if (character != cheatPassword.substr(size_t(cheatIndex), 1)) {
        cheatIndex = 0;
        return;
    }
    cheatEndTime += 5;
    // Once the last character is right the index goes back to 0, so it stays within the password.
    if (size_t(++cheatIndex) < cheatPassword.size()) return;
    cheatIndex = 0;
    ShowCheatFlagArea();
}

void HotFix::ShowCheatFlagArea() {
    SceneObject* original = Part("CheatPanel/FlagArea/tmpBtn");
    // Shown at most once for this object. Without a button to copy, nothing opens, and the waiting
    // routine ends by the clock.
    if (isShowCheatFlagArea || !original) return;
    isShowCheatFlagArea = true;
    Show("CheatPanel/FlagArea", true);
    for (const std::string& flag : flags) {
        SceneObject* button = engine::Instantiate(*original, original->Parent());
        button->GetTransform().SetLocalScale(engine::vec3(1));
        // The template may be inactive, so the copy is switched on by itself.
        button->SetActive(true);
        SetText(button->Find("Text"), flag);
        OnClick(button, [this, keep = engine::Ptr(this), flag] {
            GameConst::tmpFlag = flag;
            // Emptying the list is what ends the wait in `TrySwitchTmpFlagStage`; the buttons
            // taken out of it are destroyed together, so one choice closes the menu.
            for (auto& each : std::exchange(flagButtons_, {})) engine::Destroy(each.Get());
        });
        flagButtons_.emplace_back(button);
    }
}

// --- a player who waits for long ------------------------------------------------------------------------------------

engine::Routine HotFix::Timer() {
    for (;;) {
        co_await engine::Seconds(1);
        timeNum += 1;
        // `timeNum` begins at 1, so with a `maxWaitTime` of 6 the dialog opens after five seconds.
        // If it isn't allowed at that moment, the next chance comes at 12. The lower bound of 1
        // keeps a zero from being the divisor.
        if (int(timeNum) % std::max(1, maxWaitTime) != 0 || !isShowPrefab || isPrefabHave) continue;
        // The left button only closes the dialog and restarts the count; the download goes on
        // repeating by itself.
        ShowMessageBox([] {
            Show("MessageBox", false);
            isPrefabHave = false;
            timeNum = 1;
        });
    }
}

void HotFix::ShowMessageBox(engine::Callback<void()> onLeft) {
    // Keeps `Timer` from opening the dialog again while the question is still unanswered.
    isPrefabHave = true;
    Show("MessageBox", true);
    SetText(Part("MessageBox/Panel/ContentLabel"), Const::LauncherText("<color=red> 网络超时，是否重新连接？</color>"));
    SetText(Part("MessageBox/Panel/Grid/LButton/LLabel"), Const::LauncherText("重新连接"));
    SetText(Part("MessageBox/Panel/Grid/RButton/RLabel"), Const::LauncherText(" 退出游戏"));
    OnClick(Part("MessageBox/Panel/Grid/RButton"), [] { engine::World::Current().Quit(); });
    OnClick(Part("MessageBox/Panel/Grid/LButton"), std::move(onLeft));
}
}  // namespace ZQ::Utility
