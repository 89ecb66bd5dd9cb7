#pragma once
#include <memory>
#include <string>

#include "core/ui_page.h"

/// A text console into the running game, for developers: a terminal connects, and what it sends reaches the scripts as
/// the message "SOCKET_DATA", one piece a frame; they answer with `SendString`. "SOCKET_CONNECT" comes before the
/// first. The newest terminal replaces the one before it. It is greeted even while the game hangs.
///
/// Off unless the preference "debugSocket" is 1 when the game starts. Then it listens on the first free port from 8890
/// on, for this machine alone; the preference "debugSocketPeers" names others that may connect ("10.0.0.7,10.0.0.8").
/// Threads: main thread; the connections have one of their own.
/// Errors: a terminal that takes nothing for two seconds is closed, and the script gets an error.
/// Example:
///     nc 127.0.0.1 8890
namespace ZQ::Mgr {

class SocketManager final : public Core::UIPage {
public:
    static constexpr int SOCKET_PORT = 8890, BUFF_SIZE = 1024;

    SocketManager();
    ~SocketManager() override;
    /// Nothing without a terminal.
    void SendString(const std::string& str);
    int Port() const;  // 0 while it is off

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    class Console;
    std::unique_ptr<Console> console_;
};
}  // namespace ZQ::Mgr
