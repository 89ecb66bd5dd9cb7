/// The reliable-UDP library that the client loads by name: ten entry points over ENet, with a KCP mode.
/// Threads: any; one lock guards everything, and names are looked up outside of it.
/// A peer handle is a number that is never used twice, so a late call with an old one does nothing.
/// The KCP mode holds for the connections made while it is on.
#include <enet/enet.h>

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "native/enet/line.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

struct EnetPeer {
    ENetPeer* peer;
    uint32_t mode;
    std::unique_ptr<Line> line = nullptr;   // once it is connected
};

struct EnetEvent {
    int32_t code;
    uintptr_t handle;
    ENetPacket* payload;
};

enum : int32_t { nothing = 0, connectEvent = 1, disconnectEvent = 2, payloadEvent = 3 };

static std::mutex enetLock;
static ENetHost* enetHost = nullptr;
static std::map<uintptr_t, EnetPeer> enetPeers;
static std::deque<EnetEvent> enetEvents;
static std::map<void*, ENetPacket*> enetLent;   // payloads that the client reads now, by their first byte
static uintptr_t lastEnetHandle = 0;
static bool kcpEnabled = false;

static EnetPeer* FindEnetPeer(void* handle) {
    const auto found = enetPeers.find(reinterpret_cast<uintptr_t>(handle));
    return found == enetPeers.end() ? nullptr : &found->second;
}

static void TakeEnetEvent(const ENetEvent& event) {
    const auto handle = reinterpret_cast<uintptr_t>(event.peer->data);
    const auto found = enetPeers.find(handle);
    if (found == enetPeers.end()) {
        if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
        return;
    }
    if (event.type == ENET_EVENT_TYPE_CONNECT) {
        found->second.line = std::make_unique<Line>(event.peer, found->second.mode);
        enetEvents.push_back({connectEvent, handle, nullptr});
    } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
        enetPeers.erase(found);
        enetEvents.push_back({disconnectEvent, handle, nullptr});
    } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
        found->second.line->Receive(event.channelID, event.packet, [&](ENetPacket* payload) {
            if (payload) enetEvents.push_back({payloadEvent, handle, payload});
        });
    }
}

ENTRY void initialize() {
    std::lock_guard hold(enetLock);
    static const int done = enet_initialize();
    (void)done;
}

ENTRY void* connect_server(const char* host, uint32_t port) {
    ENetAddress address{};
    if (!host || port == 0 || port > 65535 || enet_address_set_host(&address, host) != 0) return nullptr;
    address.port = uint16_t(port);
    std::lock_guard hold(enetLock);
    if (!enetHost) enetHost = enet_host_create(nullptr, 16, Line::channels, 0, 0);
    if (!enetHost) return nullptr;
    const uint32_t mode = kcpEnabled ? Line::KcpMode : Line::Plain;
    ENetPeer* peer = enet_host_connect(enetHost, &address, Line::channels, mode);
    if (!peer) return nullptr;
    const uintptr_t handle = ++lastEnetHandle;
    peer->data = reinterpret_cast<void*>(handle);
    enetPeers[handle] = {peer, mode};
    enet_host_flush(enetHost);
    return peer->data;
}

ENTRY int32_t tick(void** peer, void** payload, uint32_t* length) {
    std::lock_guard hold(enetLock);
    if (!enetHost) return nothing;
    ENetEvent event;
    while (enetEvents.empty() && enet_host_service(enetHost, &event, 0) > 0) TakeEnetEvent(event);
    if (enetEvents.empty()) {
        for (auto& [handle, known] : enetPeers)
            if (known.line) known.line->Update();
        enet_host_flush(enetHost);
        return nothing;
    }
    const EnetEvent next = enetEvents.front();
    enetEvents.pop_front();
    *peer = reinterpret_cast<void*>(next.handle);
    if (next.payload) {
        *payload = next.payload->data;
        enetLent[next.payload->data] = next.payload;
        *length = uint32_t(next.payload->dataLength);
    }
    return next.code;
}

static int32_t SendToEnetPeer(void* handle, const uint8_t* data, uint32_t length, bool reliable) {
    std::lock_guard hold(enetLock);
    EnetPeer* known = FindEnetPeer(handle);
    if (!known || !known->line || (!data && length) || !known->line->Send(data, length, reliable)) return -1;
    enet_host_flush(enetHost);
    return 0;
}

ENTRY int32_t send_data_reliable(void* peer, const uint8_t* data, uint32_t length) {
    return SendToEnetPeer(peer, data, length, true);
}

ENTRY int32_t send_data_unreliable(void* peer, const uint8_t* data, uint32_t length) {
    return SendToEnetPeer(peer, data, length, false);
}

ENTRY int32_t free_data(void* payload) {
    std::lock_guard hold(enetLock);
    const auto lent = enetLent.find(payload);
    if (lent == enetLent.end()) return -1;
    enet_packet_destroy(lent->second);
    enetLent.erase(lent);
    return 0;
}

ENTRY void close_peer(void* peer) {
    std::lock_guard hold(enetLock);
    EnetPeer* known = FindEnetPeer(peer);
    if (!known) return;
    enet_host_flush(enetHost);
    enet_peer_disconnect_now(known->peer, 0);
    const auto handle = reinterpret_cast<uintptr_t>(peer);
    enetPeers.erase(handle);
    std::erase_if(enetEvents, [handle](const EnetEvent& event) {
        if (event.handle == handle && event.payload) enet_packet_destroy(event.payload);
        return event.handle == handle;
    });
}

ENTRY void set_peer_time_out(void* peer, uint32_t limit, uint32_t minimum, uint32_t maximum) {
    std::lock_guard hold(enetLock);
    if (EnetPeer* known = FindEnetPeer(peer)) enet_peer_timeout(known->peer, limit, minimum, maximum);
}

ENTRY uint32_t get_network_delay(void* peer) {
    std::lock_guard hold(enetLock);
    const EnetPeer* known = FindEnetPeer(peer);
    return known && known->line ? known->line->RoundTrip() : 0;
}

ENTRY void set_kcp_enable(int32_t enable) {
    std::lock_guard hold(enetLock);
    kcpEnabled = enable != 0;
}
