/*
 * Sends reports of a player's first steps: those stored in the preferences, one after the other,
 * and single ones about the player whom SetUpLoadSomeInfo has set. Both ways run as routines that
 * wait for the transfer, and both leave a mark through MarkSent once it ended without an error.
 * SetUpLoadSomeInfo has to come before StartUpload, which reads the player's data when it builds
 * its address.
 */
#include "platform/event_tracking.h"

#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/settings.h"
#include "engine/base/log.h"
#include "engine/http/http.h"
#include "engine/phone/device.h"

namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;
using Utility::PUtilState;

namespace {
// One stored record, taken apart. A flag or type of -1 means that the record didn't name it; whole
// turns false when one was named but is no number.
struct Report {
    std::string url;
    int32_t flag = -1, type = -1;
    std::vector<std::pair<std::string, std::string>> fields;
    bool whole = true;
};

// "url=U_flag=0_type=3_role=7" gives the url U, flag 0, type 3 and one field, role with 7. Since
// "_" and "=" part the text, neither can stand within a value. A part without exactly one "=" or
// with an empty side is skipped.
Report ReadReport(const std::string& record) {
    Report report;
    for (auto& part : engine::Split(record, '_')) {
        const auto pair = engine::Split(part, '=');
        if (pair.size() != 2 || pair[0].empty() || pair[1].empty()) continue;
        // The flag and the type are gathered into whole with "&=", so a good number can't cover up
        // an earlier bad one.
        if (pair[0] == "url")
            report.url = pair[1];
        else if (pair[0] == "flag" || pair[0] == "type")
            report.whole &= engine::Parse(pair[1], pair[0] == "flag" ? report.flag : report.type);
        else
            report.fields.emplace_back(pair[0], pair[1]);
    }
    return report;
}

void MarkSent(int32_t flag, int32_t type) {
    // Flag 0 and type 3 set "event_tracking_0_3" to 1.
    PrefsUtil::SetInt(Format("event_tracking_{0}_{1}", flag, type), 1);
}
}  // namespace

void EventTracking::SetUpLoadSomeInfo(int32_t platform, const std::string& loginname, int32_t rolenum, int32_t serverid,
                                      int32_t channelId) {
    _platform = platform, _loginname = loginname, _rolenum = rolenum, _serverid = serverid, _channelId = channelId;
}

std::string EventTracking::GetIMIE2() {
    const int32_t id = PUtilState::platformId;
    // The platforms 15 and 16 share one address; those without a group of their own fall to
    // "others".
    const char* group = id == 15 || id == 16 ? "15" : id == 13 ? "13" : "others";
    return Utility::ClientSettings::Get().all["eventReports"][group].Text();
}

engine::Routine EventTracking::ReUploadEventTravking() {
    for (auto& record : engine::Split(PrefsUtil::GetString("save_event_tracking"), '|')) {
        Report report = ReadReport(record);
        if (!report.whole) GameLog::LogError("a stored event report has no number for \"flag\" or \"type\"; left out");
        // Only a bad number is logged, above. A record that lacks its url, flag or type is passed
        // over silently.
        if (!report.whole || report.url.empty() || report.flag == -1 || report.type == -1) continue;
        engine::HttpRequest request(report.url, "POST");
        // Only the fields are moved away; flag and type are still needed for the mark after the
        // wait.
        request.form = std::move(report.fields);
        request.form.emplace_back("bag", engine::Device::ApplicationId());
        request.form.emplace_back("edition", engine::Device::ApplicationVersion());
        // The records wait for each other, so this also limits how long a dead server holds up the
        // next one.
        request.totalSeconds = 30;
        const auto transfer = engine::Http::Send(std::move(request));
        auto arrival = engine::Http::Arrival(transfer);
        co_await arrival;
        if (transfer->Error().empty())
            MarkSent(report.flag, report.type);
        else
            GameLog::Log(transfer->Error());
    }
}

engine::Routine EventTracking::StartUpload(std::string url, int32_t flag, int32_t type, int32_t count) {
    if (flag == 1) co_return;
    using engine::Http;
    // Built once, so every try sends the same data even if the player's fields change meanwhile.
    // The parts are joined on with "&", so url has to bring the beginning of its query. A
    // _platform of 0 is replaced by the package's channel. The texts are escaped; the numbers need
    // no escaping.
    const std::string address =
        Format("{0}&operId={1}&platformID={2}&buriedId={3}&signUp={4}&Version={5}&userId={6}&serverid={7}", url,
               _platform == 0 ? PUtilState::channelId : _platform, _channelId, type,
               Http::Escape(engine::Device::ApplicationId()), Http::Escape(engine::Device::ApplicationVersion()),
               Http::Escape(_loginname), _serverid);
    // count goes up with each try and a failure at 4 is the last. Started with 1, the tries run at
    // 1, 2, 3 and 4; started with 4, there is just one.
    for (bool again = true; again; ++count) {
        engine::HttpRequest request(address);
        request.totalSeconds = 30;
        const auto transfer = Http::Send(std::move(request));
        auto arrival = Http::Arrival(transfer);
        co_await arrival;
        if (transfer->Error().empty()) {
            MarkSent(flag, type);
            co_return;
        }
        // Names url and not address, which also holds the login name.
        GameLog::Log(Format("UpLoadPlayerInfo=>StartUpload()错误:{0},{1}", url, transfer->Error()));
        again = count <= 3;
    }
}

engine::Routine EventTracking::StartChatUpload(int32_t, std::string, std::string, std::string, std::string, std::string,
                                               std::string, std::string) {
    // Sends nothing. The co_await is what makes the function a routine at all, as its return type
    // demands.
    co_await engine::NextFrame();
}
}  // namespace ZQ::Mgr
