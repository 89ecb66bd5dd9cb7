#pragma once
#include <enet/enet.h>

#include <memory>
#include <vector>

#include "native/enet/kcp.h"

/// How payloads travel over one ENet peer. Client and server both use it; the client chooses the mode with the data
/// value of its connect request.
///     Plain  every payload is an ENet packet on channel 0, reliable or not
///     KCP    reliable payloads are KCP messages, whose datagrams are unsequenced ENet packets on channel 1
/// ENet makes and watches the connection in both modes. Not safe for several threads.
class Line {
public:
    enum Mode : uint32_t { Plain = 0, KcpMode = 1 };
    static constexpr size_t channels = 2;

    Line(ENetPeer* peer, uint32_t mode) : peer(peer) {
        if (mode != KcpMode) return;
        // Unreliable packets are never held back to spare the network: KCP would only send them again.
        enet_peer_throttle_configure(peer, ENET_PEER_PACKET_THROTTLE_INTERVAL, ENET_PEER_PACKET_THROTTLE_SCALE, 0);
        kcp = std::make_unique<Kcp>(1, [peer](const uint8_t* datagram, size_t size) {
            ENetPacket* packet = enet_packet_create(datagram, size, ENET_PACKET_FLAG_UNSEQUENCED);
            if (packet && enet_peer_send(peer, 1, packet) < 0) enet_packet_destroy(packet);
        });
    }

    /// Queues a payload; flush the ENet host afterwards.
    bool Send(const uint8_t* data, size_t size, bool reliable) {
        if (kcp && reliable) {
            if (!kcp->Send(data, size)) return false;
            kcp->Update(enet_time_get());
            return true;
        }
        ENetPacket* packet = enet_packet_create(data, size, reliable ? ENET_PACKET_FLAG_RELIABLE : 0);
        if (packet && enet_peer_send(peer, 0, packet) == 0) return true;
        if (packet) enet_packet_destroy(packet);
        return false;
    }

    /// Takes over a received packet and passes every payload that is now whole to `deliver`, which takes it over.
    template <class F>
    void Receive(uint8_t channel, ENetPacket* packet, F deliver) {
        if (channel != 1 || !kcp) return deliver(packet);
        kcp->Input(packet->data, packet->dataLength, enet_time_get());
        enet_packet_destroy(packet);
        std::vector<uint8_t> message;
        while (kcp->Receive(message)) deliver(enet_packet_create(message.data(), message.size(), 0));
    }

    /// Every 10 ms or so.
    void Update() {
        if (kcp) kcp->Update(enet_time_get());
    }

    uint32_t RoundTrip() const { return kcp && kcp->RoundTrip() ? kcp->RoundTrip() : peer->roundTripTime; }

private:
    ENetPeer* const peer;
    std::unique_ptr<Kcp> kcp;
};
