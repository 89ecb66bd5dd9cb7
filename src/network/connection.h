#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

/// The transport to the game server as the network manager sees it.
/// Threads: `OnUpdate` runs on the network thread, everything else on the main thread, at the same time.
namespace ZQ::Network {

class INetworkConnection {
public:
    virtual ~INetworkConnection() = default;

    /// Starts connecting; `ip` is an address or a host name. A failure is logged and raises no event.
    virtual void ConnectServer(const std::string& ip, uint32_t port) = 0;
    virtual void SendDataReliable(const uint8_t* buffer, size_t length) = 0;
    virtual void SendDataUnreliable(const uint8_t* buffer, size_t length) = 0;
    /// Reads what arrived, cuts it into frames and reports all that happened.
    virtual void OnUpdate() = 0;
    virtual void Close() = 0;
    virtual void SetTimeout(uint32_t min, uint32_t max) = 0;
    virtual uint32_t GetNetworkDelay() = 0;
    virtual bool HasConnected() = 0;
};

/// Where a connection reports. A failed send reports its disconnect on the sending thread.
class INetworkEventHandler {
public:
    virtual ~INetworkEventHandler() = default;

    virtual void OnConnected(INetworkConnection* conn) = 0;
    virtual void OnDisconnected(INetworkConnection* conn, int32_t error) = 0;
    /// One whole frame; the bytes are only there during the call.
    virtual void OnData(INetworkConnection* conn, const uint8_t* buffer, size_t length) = 0;
    /// False while so much waits to be heard that the connection must not read on: then the server has to wait, too.
    virtual bool WantsData() { return true; }
};

}  // namespace ZQ::Network
