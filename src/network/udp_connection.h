#pragma once
#include <atomic>

#include "network/connection.h"
#include "network/enet_proxy.h"

namespace ZQ::Network {

/// Reliable UDP through the native library. One object serves one connect.
/// A payload from the server is a type byte and one frame: after "0" the frame as it is, after any other byte as a raw
/// DEFLATE stream. Payloads that are empty, longer than 65,532 bytes or broken are skipped. A disconnect reports 2.
class UdpNetConnection : public INetworkConnection {
public:
    static constexpr uint32_t longestPayload = 65532;

    explicit UdpNetConnection(INetworkEventHandler* handler);
    ~UdpNetConnection() override;

    void ConnectServer(const std::string& ip, uint32_t port) override;
    void SendDataReliable(const uint8_t* buffer, size_t length) override;
    void SendDataUnreliable(const uint8_t* buffer, size_t length) override;
    void OnUpdate() override;
    void Close() override;
    void SetTimeout(uint32_t min, uint32_t max) override;
    uint32_t GetNetworkDelay() override { return EnetProxy::GetNetworkDelay(peer); }
    bool HasConnected() override { return peer != nullptr; }

    static bool IsZipPackage(const uint8_t* payload) { return payload[0] != '0'; }

private:
    /// False when there is no room for the payload yet.
    bool TakePayload();

    std::atomic<EnetProxy::Peer> peer{nullptr};
    INetworkEventHandler* const eventHandler;

    // Network thread only: the last payload, which is the library's until it is handed back.
    void* buff = nullptr;
    uint32_t buffLen = 0;
    bool isBufferFull = false;  // it still waits for an array of the pool
};

}  // namespace ZQ::Network
