/// The reliable-UDP library that the client loads by name: ten entry points over ENet, with a KCP mode.
/// Threads: any; one lock guards everything.
/// A peer handle is a number that is never used twice, so a late call with an old one does nothing.
/// The KCP mode holds for the connections that are begun while it is on.
/// A host name is looked up beside the caller; one that isn't found ends in a disconnect, like a server that isn't
/// there.
#include <enet/enet.h>

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "native/enet/line.h"
#include "native/enet/relay.h"
#include "network/lookup.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

/// A peer has a host, and so a port, of its own: what the server still sends to an earlier connection, which it may
/// believe to be alive, would end a new one that is being made from the same port.
struct EnetPeer {
    uint32_t mode;
    std::unique_ptr<ZQ::Network::Lookup> lookup;  // until the address is known
    uint32_t timeout[3] = {};                     // limit, minimum, maximum; zeros are ENet's own
    std::unique_ptr<Relay> relay = nullptr;       // to a server with an IPv6 address
    std::unique_ptr<ENetHost, decltype(&enet_host_destroy)> host{nullptr, enet_host_destroy};
    ENetPeer* peer = nullptr;
    std::unique_ptr<Line> line = nullptr;  // once it is connected
};

struct EnetEvent {
    int32_t code;
    uintptr_t handle;
    ENetPacket* payload;
};

enum : int32_t { nothing = 0, connectEvent = 1, disconnectEvent = 2, payloadEvent = 3 };

static std::mutex enetLock;
static std::map<uintptr_t, EnetPeer> enetPeers;
static std::deque<EnetEvent> enetEvents;
static std::map<void*, ENetPacket*> enetLent;  // payloads that the client reads now, by their first byte
static uintptr_t lastEnetHandle = 0;
static bool kcpEnabled = false;

static EnetPeer* FindEnetPeer(void* handle) {
    const auto found = enetPeers.find(reinterpret_cast<uintptr_t>(handle));
    return found == enetPeers.end() ? nullptr : &found->second;
}

static void TakeEnetEvent(uintptr_t handle, EnetPeer& known, const ENetEvent& event) {
    if (event.type == ENET_EVENT_TYPE_CONNECT) {
        known.line = std::make_unique<Line>(event.peer, known.mode);
        enetEvents.push_back({connectEvent, handle, nullptr});
    } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
        known.line->Receive(event.channelID, event.packet, [&](ENetPacket* payload) {
            if (payload) enetEvents.push_back({payloadEvent, handle, payload});
        });
    }
}

ENTRY void initialize() {
    std::lock_guard hold(enetLock);
    static const int done = enet_initialize();
    (void)done;
}

/// Sends the connect request to the address that was found; false when there is none.
static bool BeginEnetPeer(EnetPeer& known) {
    const std::unique_ptr<ZQ::Network::Lookup> found = std::move(known.lookup);
    if (!found->Address()) return false;
    known.host.reset(enet_host_create(nullptr, 1, Line::channels, 0, 0));
    if (!known.host) return false;
    ENetAddress address{};
    if (found->Address()->ai_family == AF_INET) {
        const auto* ip4 = reinterpret_cast<const sockaddr_in*>(found->Address()->ai_addr);
        address = {ip4->sin_addr.s_addr, ntohs(ip4->sin_port)};
    } else {
        Relay::Address target;
        std::memcpy(&target.storage, found->Address()->ai_addr, target.size = found->Address()->ai_addrlen);
        try {
            known.relay = std::make_unique<Relay>(Relay::Loopback(0), target);
        } catch (const std::exception&) {
            return false;
        }
        address = {htonl(INADDR_LOOPBACK), known.relay->Port()};
    }
    known.peer = enet_host_connect(known.host.get(), &address, Line::channels, known.mode);
    if (!known.peer) return false;
    enet_peer_timeout(known.peer, known.timeout[0], known.timeout[1], known.timeout[2]);
    enet_host_flush(known.host.get());
    return true;
}

/// Lets the peers do what is due, and goes on with those whose names have been looked up meanwhile.
static void ServeEnetPeers() {
    for (auto next = enetPeers.begin(); next != enetPeers.end();) {
        const auto entry = next++;
        auto& [handle, known] = *entry;
        bool lives = !known.lookup || !known.lookup->IsDone() || BeginEnetPeer(known);
        ENetEvent event;
        while (lives && known.host && enetEvents.size() < 64 && enet_host_service(known.host.get(), &event, 0) > 0) {
            if (event.type == ENET_EVENT_TYPE_DISCONNECT)
                lives = false;
            else
                TakeEnetEvent(handle, known, event);
        }
        if (lives) {
            if (known.line) known.line->Update();
            if (known.host) enet_host_flush(known.host.get());
        } else {
            enetEvents.push_back({disconnectEvent, handle, nullptr});
            enetPeers.erase(entry);
        }
    }
}

ENTRY void* connect_server(const char* host, uint32_t port) {
    if (!host || port == 0 || port > 65535) return nullptr;
    std::lock_guard hold(enetLock);
    const uintptr_t handle = ++lastEnetHandle;
    EnetPeer fresh{kcpEnabled ? Line::KcpMode : Line::Plain,
                   std::make_unique<ZQ::Network::Lookup>(host, port, SOCK_DGRAM)};
    // A name that isn't found always ends in a disconnect, however fast the answer comes.
    if (fresh.lookup->IsDone() && fresh.lookup->Address() && !BeginEnetPeer(fresh)) return nullptr;
    enetPeers[handle] = std::move(fresh);
    return reinterpret_cast<void*>(handle);
}

ENTRY int32_t tick(void** peer, void** payload, uint32_t* length) {
    std::lock_guard hold(enetLock);
    if (enetEvents.empty()) ServeEnetPeers();
    if (enetEvents.empty()) return nothing;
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
    enet_host_flush(known->host.get());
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
    if (known->peer) {
        enet_host_flush(known->host.get());
        enet_peer_disconnect_now(known->peer, 0);
    }
    const auto handle = reinterpret_cast<uintptr_t>(peer);
    enetPeers.erase(handle);
    std::erase_if(enetEvents, [handle](const EnetEvent& event) {
        if (event.handle == handle && event.payload) enet_packet_destroy(event.payload);
        return event.handle == handle;
    });
}

ENTRY void set_peer_time_out(void* peer, uint32_t limit, uint32_t minimum, uint32_t maximum) {
    std::lock_guard hold(enetLock);
    EnetPeer* known = FindEnetPeer(peer);
    if (!known) return;
    known->timeout[0] = limit, known->timeout[1] = minimum, known->timeout[2] = maximum;
    if (known->peer) enet_peer_timeout(known->peer, limit, minimum, maximum);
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
