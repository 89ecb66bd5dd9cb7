#pragma once
#include <cstdint>
#include <string>

/// The entry points of the native reliable-UDP library, which is loaded by its name, "enet", from the client's own
/// folder on the first call. Without the library every operation gives its neutral value, after one error line.
/// Threads: any.
namespace ZQ::Network {

class EnetProxy {
public:
    /// A connection in the library; 0 is none. Never used twice.
    using Peer = void*;

    static void Initialize();
    /// 0 for a failure, else a connect under way.
    static Peer ConnectServer(const std::string& host, uint32_t port);
    /// One event: 0 nothing more, 2 disconnected, 3 a payload (hand it back with `FreeData`), else connected.
    static int32_t Tick(Peer* peer, void** payload, uint32_t* length);
    static int32_t SendDataReliable(Peer peer, const uint8_t* data, uint32_t length);
    static int32_t SendDataUnreliable(Peer peer, const uint8_t* data, uint32_t length);
    static int32_t FreeData(void* payload);
    static void ClosePeer(Peer peer);
    static void SetEnetTimeout(Peer peer, uint32_t limit, uint32_t minimum, uint32_t maximum);
    static uint32_t GetNetworkDelay(Peer peer);
    static void SetKcpEnable(int32_t enable);

    /// The library as a table. Tests put another one in its place; `nullptr` brings the real one back.
    struct Library {
        void (*initialize)();
        void* (*connect_server)(const char* host, uint32_t port);
        int32_t (*tick)(void** peer, void** payload, uint32_t* length);
        int32_t (*send_data_reliable)(void* peer, const uint8_t* data, uint32_t length);
        int32_t (*send_data_unreliable)(void* peer, const uint8_t* data, uint32_t length);
        int32_t (*free_data)(void* payload);
        void (*close_peer)(void* peer);
        void (*set_peer_time_out)(void* peer, uint32_t limit, uint32_t minimum, uint32_t maximum);
        uint32_t (*get_network_delay)(void* peer);
        void (*set_kcp_enable)(int32_t enable);
    };
    static void Use(const Library* library);
};

}  // namespace ZQ::Network
