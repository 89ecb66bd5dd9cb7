#include "diagnostics/remote_log.h"

#include <unistd.h>

#include "core/utility/settings.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"
#include "network/lookup.h"
#include "update/one_in_world.h"

struct RemoteLog::Target {
    Target(const std::string& address, int port) : lookup(address, uint32_t(port), SOCK_DGRAM) {}
    ~Target() {
        if (file >= 0) close(file);
    }
    /// Listeners are called one at a time.
    void Send(const engine::LogLine& line) {
        if (!lookup.IsDone() || !lookup.Address()) return;
        const addrinfo& to = *lookup.Address();
        if (file < 0) file = socket(to.ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        static const char* const levels[] = {"Log", "Warning", "Error", "Assert", "Exception"};
        std::string text = engine::Print("[{}] {}", levels[int(line.level)], line.text);
        if (!line.trace.empty()) text += "\n" + line.trace;
        text.resize(std::min<size_t>(text.size(), 60000));
        text += '\n';
        sendto(file, text.data(), text.size(), MSG_DONTWAIT | MSG_NOSIGNAL, to.ai_addr, to.ai_addrlen);
    }
    ZQ::Network::Lookup lookup;
    int file = -1;
};

RemoteLog* RemoteLog::instance() {
    return ZQ::Mgr::OneInWorld<RemoteLog>();
}
void RemoteLog::Start(const std::string& address, int port) {
    if (port < 1 || port > 65535) throw engine::ScriptError(engine::Print("{} is no port", port));
    Stop();
    target_ = std::make_shared<Target>(address, port);
    hook_ = engine::AddLogListener([target = target_](const engine::LogLine& line) { target->Send(line); });
}
void RemoteLog::Stop() {
    if (!target_) return;
    engine::RemoveLogListener(hook_);
    target_ = nullptr;
}

void RemoteLogTest::WhenCreated() {
    const std::string address = ZQ::Utility::ClientSettings::Get().all["remoteLog"]["address"].Text();
    if (address.empty())
        engine::Warn("RemoteLogTest: settings.json names no \"remoteLog\": {\"address\": ...}; the lines stay here");
    else
        RemoteLog::instance()->Start(address, port);
    last_ = GetWorld().clock.realTime;
}
void RemoteLogTest::EachFrame(float) {
    if (GetWorld().clock.realTime - last_ <= 1) return;
    last_ = GetWorld().clock.realTime;
    const int now = count_++;
    switch (now % 5) {
        case 0:
            return engine::Error("A Error Log {}", now);
        case 2:
            return engine::Warn("A Warning Log {}", now);
        case 3:
            return engine::Log("A Log {}", now);
        case 4:
            return engine::LogException(std::runtime_error("Test Log"));
    }
}

DESCRIBE(RemoteLog) {
    type.Summary("Sends the log's lines to a developer's machine.");
    type.StaticProperty<&RemoteLog::instance>();
    type.Methods<&RemoteLog::Start, &RemoteLog::Stop>();
}
DESCRIBE(RemoteLogTest) {
    type.Base<engine::Component>();
}
