#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "network/connection.h"
#include "network/frame_cutter.h"
#include "network/lookup.h"

namespace ZQ::Network {

/// TCP over IPv4 or IPv6, whichever the host's first address is; a name is looked up beside the caller. One object
/// serves one connect. What the socket doesn't take at once is kept and sent on before anything else; a peer that stops
/// reading is cut off when `longestUnsent` bytes wait. An orderly close by the server raises no event until a send
/// fails, unless it cuts a frame. A frame length that no frame can have ends the connection.
class TcpNetConnection : public INetworkConnection {
public:
    static constexpr size_t longestUnsent = 4 * 1024 * 1024;

    explicit TcpNetConnection(INetworkEventHandler* handler);
    ~TcpNetConnection() override;

    void ConnectServer(const std::string& ip, uint32_t port) override;
    void SendDataReliable(const uint8_t* buffer, size_t length) override;
    void SendDataUnreliable(const uint8_t* buffer, size_t length) override { SendDataReliable(buffer, length); }
    void OnUpdate() override;
    void Close() override;
    void SetTimeout(uint32_t, uint32_t) override {}
    uint32_t GetNetworkDelay() override { return 9999; }
    bool HasConnected() override;

private:
    struct Socket;

    std::shared_ptr<Socket> CurrentSocket();
    /// Begins to connect once the address is known; whichever thread comes first does it.
    void UseAddress();
    /// Forgets the socket and reports the disconnect, once, whichever thread comes first.
    void OnSocketClose(const std::shared_ptr<Socket>& lost, int32_t error);
    /// Hands on every whole frame; false when the stream holds something that is no frame.
    bool OnReceivedData(const std::shared_ptr<Socket>& from);

    INetworkEventHandler* const eventHandler;
    std::mutex socketLock_;           // guards the next four
    std::unique_ptr<Lookup> lookup_;  // until the address is known
    std::string host_;
    uint32_t hostPort_ = 0;
    std::shared_ptr<Socket> socket;  // the descriptor closes when neither thread uses it any more
    std::atomic<bool> notifyConnected{false};

    FrameCutter cutter_;  // network thread only
};

}  // namespace ZQ::Network
