#include "platform/small_managers.h"

#include "core/app_facade.h"
#include "core/utility/putil_files.h"
#include "engine/scene/clock.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

void AndroidReceiver::OnLocationChanged(const std::string& locationInfo) {
    lastLocation = locationInfo;
    locatedAt = engine::WallClock();
    AppFacade::instance()->SendMessageCommand("ON_LOCATION_CHANGED", locationInfo);
}
bool ChatManager::CheckDirectory(const std::string& path, bool autoCreat) {
    return Utility::PUtilFiles::CheckDirectory(path, autoCreat);
}
void ChatManager::WhenPaused(bool) {
    AppFacade::instance()->SendMessageCommand("SAVE_UNREADMSG");
}

DESCRIBE(AndroidReceiver) {
    type.Base<engine::Component>();
    type.Summary("Where the phone's location arrives.");
    type.Methods<&AndroidReceiver::OnLocationChanged>();
}
DESCRIBE(ChatManager) {
    type.Base<engine::Component>();
    type.Summary("Lets the scripts save unread chat messages in time.");
    type.Statics<&ChatManager::CheckDirectory>();
}
DESCRIBE(SDKManager) {
    type.Base<Core::UIPage>();
    type.Methods<&SDKManager::Login, &SDKManager::LoginOut>();
}
}  // namespace ZQ::Mgr
