#pragma once
#include <string>

#include "engine/scene/routine.h"

/// Reports of a player's first steps. What the scripts stored in the preference "save_event_tracking" is posted again
/// at every start: records "url=http://...|..." whose parts "key=value" are parted by "_"; "url", "flag" and "type" say
/// where it goes and under which mark "event_tracking_FLAG_TYPE" its arrival is kept, all others are sent.
/// Addresses of the report service: {"eventReports": {"13": "...", "15": "...", "others": "..."}} of the package's
/// settings, by platform. A part of the game manager. Threads: main thread.
namespace ZQ::Mgr {

class EventTracking {
public:
    virtual ~EventTracking() = default;  // so its routines know whose part it is, and end with that
    int32_t _platform = 0, _rolenum = 0, _serverid = 0, _channelId = 0;
    std::string _loginname;

    void SetUpLoadSomeInfo(int32_t platform, const std::string& loginname, int32_t rolenum, int32_t serverid,
                           int32_t channelId);
    /// The address for the platform that the package was made for.
    std::string GetIMIE2();
    engine::Routine ReUploadEventTravking();

    /// One report of the player who is known here, with up to three more tries; nothing for the flag 1.
    engine::Routine StartUpload(std::string url, int32_t flag, int32_t type, int32_t count);

    // Hooks of stages that aren't counted.
    void UpLoadPlayerInfo(int32_t flag, int32_t type) {}
    void UpLoadPlayerChatInfo(int32_t type, const std::string& serverName, const std::string& uid,
                              const std::string& roleId, const std::string& roleName, const std::string& content,
                              const std::string& toUid, const std::string& toName) {}
    engine::Routine StartChatUpload(int32_t type, std::string serverName, std::string uid, std::string roleId,
                                    std::string roleName, std::string content, std::string toUid, std::string toName);
};
}  // namespace ZQ::Mgr
