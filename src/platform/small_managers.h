#pragma once
#include <string>

#include "core/ui_page.h"

/// Components that pass on what the phone tells. Threads: main thread.
namespace ZQ::Mgr {

/// The phone calls it by name; the text is the phone's and reaches the scripts as it is.
class AndroidReceiver final : public engine::Component {
public:
    void OnLocationChanged(const std::string& locationInfo);

    std::string lastLocation;  // "31.2304,121.4737"
    int64_t locatedAt = 0;     // milliseconds since 1970; 0: never
};

/// Asks the scripts to save unread chat messages whenever the player leaves the game or comes back.
class ChatManager final : public engine::Component {
public:
    /// Makes a missing folder when asked to, and answers false all the same: it was not there.
    static bool CheckDirectory(const std::string& path, bool autoCreat);
    void WhenPaused(bool paused) override;
};

/// A place for the SDK of a channel; this client has none.
class SDKManager final : public Core::UIPage {
public:
    void Login(int32_t type) {}
    void LoginOut(int32_t type) {}
};
}  // namespace ZQ::Mgr
