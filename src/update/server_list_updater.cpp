#include "update/server_list_updater.h"

#include <algorithm>

#include "assets/async_request_manager.h"
#include "assets/web_request.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/settings.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/scene/convert_routine.h"
#include "engine/script/describe.h"
#include "platform/game_manager.h"
#include "update/one_in_world.h"

namespace ZQ::Mgr {
using Orvane::Manager::UpdaterHandler;
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;

static void Tell(const char* message) {
    AppFacade::instance()->SendMessageCommand(message);
}
static ServerListUpdater::Groups ReadGroups(const engine::Json& json) {
    ServerListUpdater::Groups groups;
    for (auto& [name, servers] : json.Members())
        for (auto& server : servers) groups[name].push_back(ReadRecord<ServerList>(server));
    return groups;
}

ServerListUpdater* ServerListUpdater::instance() {
    return OneInWorld<ServerListUpdater>();
}

engine::Routine ServerListUpdater::Initialize() {
    servDict.clear();
    const std::string file = Given(updaterHandler)->serverListFile(),
                      shipped = Given(updaterHandler)->serverListBuildInFile();
    if (PUtil::CheckFileExit(file)) co_return;
    Fetched<BuildInFileLoader> loader(shipped);
    co_await loader.arrival;
    if (loader)
        PUtil::SaveStringToFile(file, *loader->text());
    else
        GameLog::LogError(shipped + loader->error());
}

void ServerListUpdater::StartDownloadList() {
    FrameworkFacade::asyncManager()->StartRoutine(PUtil::isInSide ? DownloadInner() : DownloadOuter());
}

engine::Routine ServerListUpdater::DownloadInner() {
    const std::string file = engine::TheFolders().package + "/server_list_info.json";
    Fetched<BuildInFileLoader> loader(file);
    co_await loader.arrival;
    std::string problem = loader->error();
    if (loader) {
        try {
            servDict = ReadGroups(engine::Json::Parse(*loader->text(), file));
        } catch (const engine::JsonError& error) {
            problem = error.what();
        }
    }
    if (!problem.empty()) GameLog::LogError(file + "\n" + problem);
    Tell(problem.empty() ? "SERVER_LIST_LOADED" : "SERVER_LIST_DLOAD_ERR");
}

engine::Routine ServerListUpdater::FindOwnAddress() {
    getIPUrl = PUtil::getipUrl;
    GameLog::Log("getIPUrl-->>> " + getIPUrl);
    Fetched<WebRequest> request(getIPUrl, 5);
    co_await request.arrival;
    if (request) {
        PUtil::myIp = request->text().value_or("");
        co_return;
    }
    Tell("SERVER_LIST_DLOAD_ERR");
    GameLog::Log("DownloadServerList 获取ip地址失败 " + request->error());
    PUtil::myIp = Utility::ClientSettings::Get().all["fallbackAddress"].Text("8.8.8.8");
}

engine::Routine ServerListUpdater::DownloadOuter() {
    const std::string address = Given(updaterHandler)->serverListURL();
    GameLog::Log(Format("开始 DownloadServerList,updaterHandler.serverListURL:{0} PUtil.isInSide:{1}", address,
                        PUtil::isInSide));
    GameManager::ResetPlatformInfo();
    GameLog::Log("外网 DownloadServerList-->>>" + address);
    if (PUtil::myIp.empty()) {
        engine::Routine find = FindOwnAddress();
        co_await find;
    }
    Fetched<WebRequest> request(AddParam2ServerListUrl(address), 5);
    co_await request.arrival;
    if (!request) {
        Tell("SERVER_LIST_DLOAD_ERR");
        if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, 23);
        GameLog::Log("DownloadServerList 获取服务器列表失败 " + request->error());
        co_return;
    }
    const std::string text = request->text().value_or("");
    try {
        Tell(Take(text));
    } catch (const engine::JsonError& error) {
        GameLog::LogError(Format("{0}\n{1}\n{2}", Given(updaterHandler)->serverListURL(), text, error.what()));
    }
}

const char* ServerListUpdater::Take(const std::string& text) {
    servDict.clear();
    const std::string own = engine::TheFolders().data + "/temp_server_list_info.json",
                      shipped = engine::TheFolders().package + "/temp_server_list_info.json";
    const bool empty = text.find_first_not_of("[]") == std::string::npos;
    if (PUtil::CheckFileExit(own)) {
        servDict = ReadGroups(engine::Json::Parse(PUtil::LoadStringFromFile(own).value_or(""), own));
    } else if (PUtil::CheckFileExit(shipped)) {
        servDict = ReadGroups(engine::Json::Parse(PUtil::LoadStringFromFile(shipped).value_or(""), shipped));
    } else if (!empty) {
        const engine::Json document = engine::Json::Parse(text, Given(updaterHandler)->serverListURL());
        if (const std::string list = document["whiteip"].Text(); !list.empty()) isWhiteIp = IsListed(list, PUtil::myIp);
        if (const std::string notices = document["notices"].Text(); !notices.empty()) PUtil::noticeUrl = notices;
        servDict = ReadGroups(document["serverlist"]);
        if (servDict.empty()) return "SERVER_LIST_DLOAD_DISABLE";
        if (const std::string accounts = document["white_account"].Text(); !accounts.empty()) whiteAccounts = accounts;
    }
    if (servDict.empty()) return "SERVER_LIST_DLOAD_EMPTY";
    PUtil::SaveStringToFile(Given(updaterHandler)->serverListFile(), text);
    return "SERVER_LIST_LOADED";
}

bool ServerListUpdater::IsListed(const std::string& list, const std::string& ip) {
    auto belongs = [](char c) { return (c >= '0' && c <= '9') || c == '.'; };
    for (size_t at = list.find(ip); !ip.empty() && at != std::string::npos; at = list.find(ip, at + 1)) {
        const size_t behind = at + ip.size();
        if ((at == 0 || !belongs(list[at - 1])) && (behind == list.size() || !belongs(list[behind]))) return true;
    }
    return false;
}

std::string ServerListUpdater::AddParam2ServerListUrl(const std::string& address) {
    GameManager* game = AppFacade::gameManager();
    const int32_t platform = game ? game->getPlatFormID() : -1;
    GameLog::Log(Format("localSDKID{0}", platform));
    if (!updaterHandler) throw engine::ScriptError("the server list has no address before the launch");
    const std::string url = Given(updaterHandler)->serverListURL();
    if (!PUtil::tipVer.empty()) {
        GameLog::Log("all tipVer json" + PUtil::tipVer);
        std::string channels;
        try {
            channels = engine::Json::Parse(PUtil::tipVer, "tipVer")["specifiedChannel"].Text();
        } catch (const engine::JsonError& error) {
            GameLog::LogError(error.what());
        }
        if (!channels.empty()) GameLog::Log("specifiedChannel" + channels);
        for (const std::string& item : channels.empty() ? std::vector<std::string>() : engine::Split(channels, '|')) {
            const auto parts = engine::Split(item, '=');
            int32_t id = 0;
            if (parts.size() < 2 || !engine::Parse(parts[0], id)) {
                GameLog::LogWarning("specifiedChannel: \"" + item + "\" is not ID=SUFFIX");
                continue;
            }
            GameLog::Log(Format("specifiedSDKID{0}localSDKID{1}", id, platform));
            if (id != platform) continue;
            const std::string result = engine::Replace(url, ".json", parts[1] + ".json");
            GameLog::Log("Specified DownloadServerList = " + result);
            return result;
        }
    }
    const std::string openId = engine::Http::Escape(GameManager::openId), stamp = UpdaterHandler::Stamp();
    std::string result;
    if (Given(updaterHandler)->serverListSwitch() == 0)
        result = engine::Replace(url, ".json", Format("{0}.json", PUtil::channelId));
    else if (Given(updaterHandler)->serverListSwitch() == 2)
        result = Format("{0}?openid={1}&areaid={2}&platid={3}&v={4}", address, openId, game ? game->GetAreaId() : 0, 1,
                        stamp);
    else
        result = Format("{0}?openid={1}&pid={2}&v={3}", address, openId, PUtil::channelId, stamp);
    GameLog::Log("Total DownloadServerList = " + result);
    return result;
}

// --- switches -------------------------------------------------------------------------------------------------------

SwitchConfigUpdater* SwitchConfigUpdater::instance() {
    return OneInWorld<SwitchConfigUpdater>();
}
void SwitchConfigUpdater::StartDownload(const std::string&) {
    FrameworkFacade::asyncManager()->StartRoutine(DownloadSwitchConfig(PUtil::configUrl));
}
engine::Routine SwitchConfigUpdater::DownloadSwitchConfig(std::string address) {
    Fetched<WebRequest> request(address, 5);
    co_await request.arrival;
    if (!request) co_return;
    const std::string text = request->text().value_or("");
    try {
        AppFacade::instance()->SendMessageCommand("SWITCH_CONFIG_LOAD_SUCCESS", text);
    } catch (const std::exception& error) {
        GameLog::LogError(Format("{0}\n{1}\n{2}", address, text, error.what()));
    }
}

DESCRIBE(ServerList) {
    type.Fields<&ServerList::name, &ServerList::ip, &ServerList::port, &ServerList::sid, &ServerList::state,
                &ServerList::date, &ServerList::tsid, &ServerList::refer, &ServerList::beta>();
}
DESCRIBE(ServerListUpdater) {
    type.Base<engine::Counted>();
    type.Summary("The list of game servers that the login offers.");
    type.StaticProperty<&ServerListUpdater::instance>();
    type.Statics<&ServerListUpdater::servDict, &ServerListUpdater::whiteAccounts, &ServerListUpdater::isWhiteIp>();
    type.States<&ServerListUpdater::getIPUrl, &ServerListUpdater::updaterHandler>();
    type.Methods<&ServerListUpdater::Initialize, &ServerListUpdater::StartDownloadList,
                 &ServerListUpdater::AddParam2ServerListUrl>();
}
DESCRIBE(SwitchConfigUpdater) {
    type.Base<engine::Counted>();
    type.Summary("Fetches the remote switches for the scripts.");
    type.StaticProperty<&SwitchConfigUpdater::instance>();
    type.Methods<&SwitchConfigUpdater::StartDownload>();
}
}  // namespace ZQ::Mgr
