#pragma once
#include <memory>
#include <string>

#include "engine/scene/component.h"

/// Sends every line of the log to a developer's machine, while the game runs, as one datagram each: `nc -kul 2010`
/// there shows them. Off until it is started; the address is the member "remoteLog" {"address"} of the build's
/// settings. Lines until the address is known, and what the network loses, are missing there. Threads: main thread;
/// lines come from any. Example: RemoteLog.instance:Start("192.168.0.7", 2010)
class RemoteLog : public engine::Counted {
public:
    static RemoteLog* instance();
    ~RemoteLog() override { Stop(); }
    void Start(const std::string& address, int port);
    void Stop();

private:
    struct Target;
    std::shared_ptr<Target> target_;
    int hook_ = 0;
};

/// Tries it out: an entry of another kind each second. Placed on objects by hand.
class RemoteLogTest final : public engine::Component {
public:
    static constexpr int port = 2010;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    double last_ = 0;
    int count_ = 0;
};
