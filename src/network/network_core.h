#pragma once
#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "network/byte_buffer.h"
#include "network/connection.h"
#include "network/ping.h"

namespace ZQ::Network {

/// A connection event on its way to the main thread: the message's name and its body.
struct CommandData {
    std::string cmd;
    int32_t obj;
};

/// What a server may do to us at most; ordinary traffic stays far below. A message costs its bytes and a bit.
constexpr size_t mostWaiting = 8 * 1024 * 1024, mostAFrame = 1024 * 1024;

/// The client's one connection to the game server, with all that needs no engine: the network thread, the queues and
/// the hand-over. `NetworkManager` puts it into the game.
/// Threads: a thread of its own reads and decodes; everything public belongs to the main thread, but for the three
/// events of a connection.
/// Failures: a frame that doesn't decode is logged and dropped; a failed connect raises no event.
class NetworkCore : public INetworkEventHandler {
public:
    static constexpr std::string_view NET_CONNECTED = "NET_CONNECTED";
    static constexpr std::string_view NET_DISCONNECTED = "NET_DISCONNECTED";
    static constexpr std::string_view NET_SERVER_DATA = "NET_SERVER_DATA";
    static constexpr uint32_t MAX_NETWORK_DELAY = 9999;
    static constexpr uint32_t MIN_NETWORK_DELAY = 10;

    explicit NetworkCore(IcmpNetConnection::Starter startPing = StartPing);
    ~NetworkCore() override;

    /// Base64 DER keys of 1024 bits: to decrypt what the server sends before there is an AES key, and to encrypt what
    /// it gets. Before the first connect.
    void SetRsaKeys(std::string clientPrivateKey, std::string serverPublicKey);

    void Start();
    /// Ends the thread and closes the connection.
    void Stop();

    void ConnectServer(const std::string& ip, uint32_t port) { ConnectServer(ip, port, usingTCP); }
    void ConnectServer(const std::string& ip, uint32_t port, bool useTcp);
    void ClosePeer();
    bool HasConnectedPeer();
    /// From the connect on, until the connection is closed.
    bool HasConnection() { return Connection() != nullptr; }

    /// The message's first two bytes become header bytes, the rest is the body. Throws what is wrong with it.
    void SendPackedDataReliable(std::string_view message, bool isEncrpty = true);
    void SendPackedDataUnreliable(std::string_view message);

    void SetAesPriviteKey(std::string_view key);
    void ResetAesPriviteKey() { SetAesPriviteKey({}); }
    void SetKcpEnable(bool enable);
    void SetTimeout(uint32_t min, uint32_t max);
    uint32_t GetNetworkDelay() const { return pingConnection.GetNetworkDelay(); }

    /// After every frame's updates: delivers the events, then the packets that were there when it began, as far as
    /// `mostAFrame` reaches, then lets the latency probe do its step.
    void HandOver(float unscaledDeltaTime);

    void OnConnected(INetworkConnection* conn) override;
    void OnDisconnected(INetworkConnection* conn, int32_t error) override;
    void OnData(INetworkConnection* conn, const uint8_t* buffer, size_t length) override;
    bool WantsData() override { return waitingCost_ < mostWaiting; }

    /// Of one of its lists, for the debug window.
    template <class List>
    size_t SizeOf(List NetworkCore::*list) const {
        std::lock_guard guard(lock_);
        return (this->*list).size();
    }

    bool usingTCP = false;

protected:
    /// Puts another transport in the current one's place. What the old one has reported and the scripts haven't heard
    /// is dropped.
    void UseConnection(std::shared_ptr<INetworkConnection> fresh);

    /// Whether a listener is there to deliver to; everything waits until there is.
    virtual bool HasListener() { return true; }
    /// The way on to the scripts. The address holds until the call returns.
    virtual void SendEvent(const std::string& name, int32_t body) = 0;
    virtual void SendServerData(const uint8_t* address, int32_t size, int32_t code) = 0;

private:
    void NetPackThreadFunc();
    std::shared_ptr<INetworkConnection> Connection();
    size_t EncryptAndHandleLength(std::string_view message, bool encrpty);
    void StepProbe(float unscaledDeltaTime);

    std::string rsaClientPrivateKey, rsaServerPublicKey;

    // Guards the next six. Held for moments only, never while a connection or a handler is called.
    mutable std::mutex lock_;
    std::shared_ptr<INetworkConnection> connection;
    std::string aesPriviteKey;
    std::deque<CommandData> netCmdList;
    std::vector<ByteBuffer> netDataList;    // records, as `DecodeFrame` makes them
    std::vector<ByteBuffer> spareRecords_;  // emptied ones, so that a message needs no allocation
    size_t spareBytes_ = 0;
    std::atomic<size_t> waitingCost_{0};  // of netDataList, and of what is being delivered

    // Network thread only.
    ByteBuffer record_, scratch_;
    std::string frameKey_;

    // Main thread only.
    std::vector<ByteBuffer> delivering_;
    bool wasReplaced_ = false;  // or ended for good: the connection, since the delivery began
    ByteBuffer m_RecvBuffer, m_EncryptBuffer;
    IcmpNetConnection pingConnection;
    float pingTime = 0;

    std::thread netPackThread;
    std::atomic<bool> netPackThreadStopped{false};
};

}  // namespace ZQ::Network
