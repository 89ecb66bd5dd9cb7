#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/scene/routine.h"
#include "update/updater_handler.h"

/// The list of game servers that the login offers, fetched when the scripts ask for it. Messages tell them the end:
/// "SERVER_LIST_LOADED", "SERVER_LIST_DLOAD_ERR", "SERVER_LIST_DLOAD_EMPTY" (none is listed),
/// "SERVER_LIST_DLOAD_DISABLE" (there are none at all). Threads: main thread.
/// Example (scripts): ZQ.Mgr.ServerListUpdater.instance:StartDownloadList()
namespace ZQ::Mgr {

struct ServerList {
    std::string name, ip;
    int32_t port = 0, sid = 0, state = 0, date = 0, tsid = 0, refer = 0;
    std::string beta;
};

class ServerListUpdater final : public engine::Counted {
public:
    using Groups = std::map<std::string, std::vector<ServerList>>;
    static ServerListUpdater* instance();

    static inline Groups servDict;
    static inline std::string whiteAccounts;
    static inline bool isWhiteIp = false;
    std::string getIPUrl;
    engine::Ptr<IUpdaterHandler> updaterHandler;

    engine::Routine Initialize();
    void StartDownloadList();
    std::string AddParam2ServerListUrl(const std::string& address);

    /// Whether a white list names the address as a whole.
    static bool IsListed(const std::string& list, const std::string& ip);

private:
    engine::Routine DownloadInner();
    engine::Routine DownloadOuter();
    engine::Routine FindOwnAddress();
    /// What the scripts are told.
    const char* Take(const std::string& text);
};

/// The remote switches, a text that only the scripts understand: "SWITCH_CONFIG_LOAD_SUCCESS" brings it.
class SwitchConfigUpdater final : public engine::Counted {
public:
    static SwitchConfigUpdater* instance();
    /// Fetches the address of the server's configuration, whatever is given.
    void StartDownload(const std::string& address);

private:
    engine::Routine DownloadSwitchConfig(std::string address);
};
}  // namespace ZQ::Mgr
