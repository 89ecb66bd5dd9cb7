#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"
#include "engine/script/value.h"

/// Two things of the older start of the game.
///
/// Members of described classes by their names, for callers that know only what an object is called: states of
/// animators call the methods of their figure so:
///     HotFix::InvokeComponent(monster, "EnterState", {"run"});
///
/// And a start without the launch (launch/init_scene_entry.h): a first scene runs these routines on a component of its
/// own. They bring one bundle with code up to date, load it as a patch of the spare methods, and begin the game:
///     bundle and "files.txt", which begins with the bundle's MD5: package  →  data/STAB/Glimora  →  from the server
/// The bundle's first asset is a patch as `patchmake` writes it; only one that fits the MD5 and is signed counts.
/// The scene has "InitLogo" with "TextTip", "MessageBox" and "CheatPanel". Settings, as "firstStart":
///     {"configAddress": "http://...", "whiteList": ["10.0.0.1"], "password": "1212343412"}
/// Threads: main thread. Errors: downloads are repeated until they succeed; all else is told in the log.
namespace ZQ::Utility {

class HotFix final : public engine::Counted {
public:
    static HotFix* Instance();
    HotFix();

    // --- members by name ---
    /// False when the object is gone or has no such method; else calls it, whatever it answers.
    static bool InvokeComponent(engine::Instance* object, const std::string& methodName,
                                const std::vector<engine::Value>& arguments = {});
    /// Calls a static method that takes a text and a position; false when there is no such class.
    static bool Invoke(const std::string& className, const std::string& methodName, const std::string& text,
                       engine::vec3 position);
    /// Adds a component of the class with this name.
    static engine::Component* LoadType(engine::SceneObject& object, const std::string& typeName);
    /// Empty for a value that is none.
    static std::string GetPropertyValue(const std::string& propertyName, engine::Instance* object);
    /// Texts are converted to what the member is.
    static bool SetFieldValue(const std::string& fieldName, const std::string& value, engine::Instance* object);
    /// The same, and false for what can't be set.
    static bool SetPropertyValue(const std::string& propertyName, const std::string& value, engine::Instance* object);

    static void WriteABToLocal(const std::string& path, const std::string& bytes);
    static std::optional<std::string> LoadStringFromFile(const std::string& path);

    // --- the older start: hot_fix_start.cpp ---
    using ErrorFunc = engine::Callback<std::string(std::string)>;  // from an error to the next address to try
    std::string mLocalABRootPath, mServerABRootPath, mStreamingAssetsPath, mLocalUpdateTempPath;
    std::string updateConfigUrl, updateConfigBase, abName = "/glimoraandroid", localfile, sourceUrl;
    static inline std::string assembly;  // the patch that was loaded; empty: none
    std::vector<std::string> whiteList;  // addresses that may open the menu of flags
    std::vector<std::string> flags{"", "_rc", "_zuvo", "_rc", "_rc_zuvo", "_rctest"};
    bool isUseQuillet = false, isCheckUpdate = true, isRemote = false, haveFile = false, isNeedWrite = false;
    bool isWhiteIp = false, isShowCheatFlagArea = false;
    static inline bool isPrefabHave = false, isShowPrefab = false;  // the question is open; it may open
    static inline float timeNum = 1;
    static inline std::string tmpFlag;
    int32_t cheatIndex = 0, maxWaitTime = 6;
    double cheatEndTime = 0;

    engine::Routine OnExtractResource(engine::Ref<engine::SceneObject> host);
    engine::Routine TrySwitchTmpFlagStage(engine::Ref<engine::SceneObject> host);
    /// Asks a player who waits for long.
    engine::Routine Timer();
    engine::Routine JudgeIsInside();
    engine::Routine IsUseQuillet();
    engine::Routine MergeDll();
    /// Until it has come; then `wwwDownLoad` holds it.
    engine::Routine DownloadFile(std::string address, ErrorFunc onError);
    bool CheckCanSwitchFlag() const { return isWhiteIp; }
    void OnClickCheatBtn(const std::string& character);
    void ShowCheatFlagArea();
    void ShowMessageBox(engine::Callback<void()> onLeft);

private:
    engine::Routine FindRemote(std::string stamp);
    engine::Routine LoadCode(engine::Ref<engine::SceneObject> host, std::string stamp);
    void PrepareLocalFolder();

    std::optional<std::string> wwwDownLoad;
    std::string testFlag_, buildJob_, localList_, remoteList_, cheatPassword;
    std::vector<engine::Ref<engine::SceneObject>> flagButtons_;
};
}  // namespace ZQ::Utility
