#include "platform/running_repair.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/base/json.h"
#include "launch/init_scene_entry.h"
#include "launch/start_up.h"
#include "platform/game_manager.h"
#include "update/patch_request.h"
#include "update/version_records.h"

namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::Utils;

void RunningRepair::SpareFuncB(const std::string& ps, int32_t pi) {
    if (ps != "openlog") return;
    GameLog::LogError(Format("openlog--{0}", pi));
    const bool on = pi != 0;
    GameLog::SetSendErrorReport(on);
    GameLog::InitLog(on, on, GlobalGenerator::ErrorReportAddress());
}

void RunningRepair::SpareFuncC(const engine::LuaTable& luaTable) {
    GameLog::Log("SpareFuncC----");
    const std::string updateInfo = luaTable.Get("updateInfo", "");
    if (updateInfo.empty()) return GameLog::LogError("SpareFuncC: updateInfo = null");
    const engine::Json info = engine::Json::Parse(updateInfo, "updateInfo");
    if (!info.Has("vid")) return GameLog::LogError("SpareFuncC: vid = null");
    if (!info["vid"].IsInteger()) throw engine::ScriptError("SpareFuncC: vid is no number");
    const auto version = info["vid"].Int();
    if (Utility::PVersion::serverLuaVer >= version) return GameLog::Log("SpareFuncC: 版本号没有高于当前版本号，不热更");
    std::vector<std::string> names;
    for (auto& name : info["resList"]) names.push_back(name.Text());
    if (names.empty()) return GameLog::LogError("SpareFuncC: 游戏内更新内容列表为空,不热更");
    GameLog::Log(Format("开始更新----,需要热更的lua数目={0}", names.size()));

    auto left = std::make_shared<size_t>(names.size());
    auto over = [left](const std::string& name, const std::string& fault) {
        GameLog::Log(fault.empty() ? "游戏内热更 --单文件下载完毕----" + name
                                   : "TargetResourcesUpdater DownLoadFail:\n" + name + "\n" + fault);
        AppFacade* facade = AppFacade::instance();
        if (!facade) return;
        facade->SendMessageCommand(fault.empty() ? "DOWNLOAD_TABLE_SUC" : "DOWNLOAD_TABLE_FAIL", name);
        if (--*left != 0) return;
        GameLog::Log("游戏内热更--全部文件下载完毕----");
        facade->SendMessageCommand("DOWNLOAD_TABLE_FINISH");
    };
    for (auto& name : names) {
        if (!IsSafeFileName(name)) {
            over(name, "it leads out of the scripts' folder");
            continue;
        }
        const std::string address = Format("{0}{1}/{2}?v={3}", PUtil::targetLuaInfoPath,
                                           PUtil::isUse32ByteCode() ? "luapatch" : "lua64patch", name, version);
        const std::string path = Format("{0}/{1}", Const::LuaConst::scriptFolder(), name);
        GameLog::Log("fileURL----" + address);
        GameLog::Log("patchFile----" + path);
        engine::HttpRequest request(address);
        request.saveTo = path;
        request.answerSeconds = request.stallSeconds = 10;
        request.done = [name, over](engine::HttpTransfer& transfer) {
            over(name, transfer.Fault() == engine::HttpFault::None ? "" : transfer.Error());
        };
        engine::Http::Send(std::move(request));
    }
}

void RunningRepair::FixClient(bool isFix) {
    Utils::DeletePath(engine::TheFolders().cache + "/patch/lua/");
    Utils::DeletePath(Const::LuaConst::scriptFolder());
    Utils::DeletePath(engine::TheFolders().data + "/lua_info.json");
    GameManager* game = AppFacade::gameManager();
    if (isFix && game && game->initSceneEntry) game->initSceneEntry->StartRoutine(game->initSceneEntry->Init());
}

void RunningRepair::RuntimeManagerLoadABBanks() {
    if (GameManager* game = AppFacade::gameManager(); game && game->initSceneEntry)
        game->initSceneEntry->RuntimeManagerLoadABBanks();
}
engine::Routine RunningRepair::RuntimeManagerLoadABBanksRoutine() {
    GameManager* game = AppFacade::gameManager();
    if (!game || !game->initSceneEntry) co_return;
    engine::Routine banks = game->initSceneEntry->RuntimeManagerLoadABBanksRoutine();
    co_await banks;
}
}  // namespace ZQ::Mgr
