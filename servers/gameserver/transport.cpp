#include "transport.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <stdexcept>
#include <vector>

#include "network/frame.h"

static constexpr size_t longestClientFrame = 256 * 1024;
static constexpr size_t mostUnsent = 8 * 1024 * 1024;
static constexpr size_t longestUdpPayload = 65532;

Transport::Transport(uint16_t wanted, bool everywhere, int lostPercent, Handler& handler) : handler(handler) {
    enet_initialize();
    // A free TCP port may be taken for UDP: then another one.
    for (int attempt = 0; !host && attempt < 20; ++attempt) {
        port = wanted;
        CloseListeners();
        Listen(AF_INET, everywhere);
        Listen(AF_INET6, everywhere);
        OpenUdp(everywhere, lostPercent);
        if (wanted != 0) break;
    }
    if (!host) throw std::runtime_error("UDP port " + std::to_string(port) + " is taken");
    host->maximumPacketSize = longestClientFrame;
}

void Transport::OpenUdp(bool everywhere, int lostPercent) {
    // A relay for IPv4 takes the port's place, and ENet any other.
    const ENetAddress address{everywhere && !lostPercent ? ENET_HOST_ANY : htonl(INADDR_LOOPBACK),
                              lostPercent ? uint16_t(0) : port};
    host = enet_host_create(&address, 64, Line::channels, 0, 0);
    if (!host) return;
    const Relay::Address target = Relay::Loopback(host->address.port),
                         ip4 = Relay::Ip4(everywhere ? INADDR_ANY : INADDR_LOOPBACK, port),
                         ip6 = Relay::Ip6(everywhere ? in6addr_any : in6addr_loopback, port);
    try {
        if (lostPercent) relays[0] = std::make_unique<Relay>(ip4, target, lostPercent);
        if (listeners[1] >= 0) relays[1] = std::make_unique<Relay>(ip6, target, lostPercent);
    } catch (const std::exception&) {
        enet_host_destroy(host);
        host = nullptr;
    }
}

Transport::~Transport() {
    for (auto& [client, peer] : peers) {
        if (peer.enet)
            enet_peer_disconnect_now(peer.enet, 0);
        else
            close(peer.socket);
    }
    CloseListeners();
    enet_host_destroy(host);
}

void Transport::CloseListeners() {
    for (int& listener : listeners) {
        if (listener >= 0) close(listener);
        listener = -1;
    }
}

void Transport::Listen(int family, bool everywhere) {
    const bool isIp4 = family == AF_INET;
    const int listener = socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (listener < 0) return;  // a machine without IPv6
    sockaddr_in ip4{};
    ip4.sin_family = AF_INET;
    ip4.sin_addr.s_addr = everywhere ? INADDR_ANY : htonl(INADDR_LOOPBACK);
    ip4.sin_port = htons(port);
    sockaddr_in6 ip6{};
    ip6.sin6_family = AF_INET6;
    ip6.sin6_addr = everywhere ? in6addr_any : in6addr_loopback;
    ip6.sin6_port = htons(port);
    const int on = 1;
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    if (!isIp4) setsockopt(listener, IPPROTO_IPV6, IPV6_V6ONLY, &on, sizeof on);
    sockaddr* address = isIp4 ? reinterpret_cast<sockaddr*>(&ip4) : reinterpret_cast<sockaddr*>(&ip6);
    socklen_t size = isIp4 ? sizeof ip4 : sizeof ip6;
    if (bind(listener, address, size) != 0 || listen(listener, 16) != 0) {
        close(listener);
        if (isIp4) throw std::runtime_error("TCP port " + std::to_string(port) + " is taken");
        return;
    }
    getsockname(listener, address, &size);
    port = ntohs(isIp4 ? ip4.sin_port : ip6.sin6_port);
    listeners[isIp4 ? 0 : 1] = listener;
}

void Transport::Accept(int listener) {
    const int socket = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (socket < 0) {
        isFull = true;
        return;
    }
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const Client client = ++lastClient;
    peers[client].socket = socket;
    handler.OnConnected(client);
}

void Transport::Poll(int milliseconds) {
    std::vector<pollfd> waits;
    std::vector<Client> clients;
    // Negative ones are skipped. While there is no room, who waits at the door would end each wait at once.
    for (int listener : listeners) waits.push_back({isFull ? -1 : listener, POLLIN, 0});
    isFull = false;
    waits.push_back({int(host->socket), POLLIN, 0});
    for (const auto& [client, peer] : peers) {
        if (peer.enet) continue;
        waits.push_back({peer.socket, short(peer.unsent.empty() ? POLLIN : POLLIN | POLLOUT), 0});
        clients.push_back(client);
    }
    poll(waits.data(), waits.size(), milliseconds);
    for (int i = 0; i < 2; ++i)
        if (waits[i].revents) Accept(listeners[i]);
    for (size_t i = 0; i < clients.size(); ++i) {
        if (waits[i + 3].revents & POLLOUT) Flush(clients[i]);
        if (waits[i + 3].revents & ~POLLOUT) Read(clients[i]);
    }
    PollUdp();
}

void Transport::Read(Client client) {
    auto found = peers.find(client);
    if (found == peers.end()) return;
    char bytes[16384];
    const ssize_t count = recv(found->second.socket, bytes, sizeof bytes, 0);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) return;
    if (count <= 0) return Forget(client);
    if (found->second.leaving) return;
    found->second.received.append(bytes, size_t(count));

    // Handlers may drop the client, so it is looked up again for every frame.
    for (; (found = peers.find(client)) != peers.end() && !found->second.leaving;) {
        std::string& received = found->second.received;
        if (received.size() < 4) return;
        const size_t length = ZQ::Network::ReadInt(reinterpret_cast<const uint8_t*>(received.data()), 0);
        if (length < ZQ::Network::frameHeader || length > longestClientFrame) return Forget(client);
        if (received.size() < length) return;
        const std::string frame = received.substr(0, length);
        received.erase(0, length);
        handler.OnFrame(client, reinterpret_cast<const uint8_t*>(frame.data()), length);
    }
}

void Transport::Send(Client client, std::string_view frame) {
    const auto found = peers.find(client);
    if (found == peers.end() || found->second.leaving) return;
    Peer& peer = found->second;
    if (peer.enet) {
        // The first byte says how the frame follows: "0" as it is. The whole payload has a limit.
        const std::string payload = "0" + std::string(frame);
        if (payload.size() > longestUdpPayload ||
            !peer.line->Send(reinterpret_cast<const uint8_t*>(payload.data()), payload.size(), true))
            Drop(client);
        return;
    }
    peer.unsent += frame;
    Flush(client);
}

size_t Transport::Unsent(Client client) const {
    const auto found = peers.find(client);
    return found == peers.end() ? 0 : found->second.unsent.size();
}

void Transport::Flush(Client client) {
    const auto found = peers.find(client);
    if (found == peers.end()) return;
    Peer& peer = found->second;
    while (!peer.unsent.empty()) {
        const ssize_t count = send(peer.socket, peer.unsent.data(), peer.unsent.size(), MSG_NOSIGNAL);
        if (count < 0) break;  // a broken connection shows when it is read
        peer.unsent.erase(0, size_t(count));
    }
    if (peer.unsent.size() > mostUnsent)
        Drop(client, true);
    else if (peer.leaving && peer.unsent.empty())
        shutdown(peer.socket, SHUT_WR);  // its end of the stream follows
}

void Transport::Drop(Client client, bool reset) {
    const auto found = peers.find(client);
    if (found == peers.end()) return;
    Peer& peer = found->second;
    peer.leaving = true;
    if (peer.enet) {
        if (reset)
            enet_peer_disconnect(peer.enet, 0);
        else
            enet_peer_disconnect_later(peer.enet, 0);
    } else if (reset) {
        const linger hard{1, 0};
        setsockopt(peer.socket, SOL_SOCKET, SO_LINGER, &hard, sizeof hard);
        // Reading finds the end and forgets the client, outside of its own handler.
        peer.unsent.clear();
        shutdown(peer.socket, SHUT_RD);
    } else {
        Flush(client);
    }
}

void Transport::Forget(Client client) {
    const auto found = peers.find(client);
    if (found == peers.end()) return;
    if (!found->second.enet) close(found->second.socket);
    peers.erase(found);
    handler.OnGone(client);
}

void Transport::PollUdp() {
    ENetEvent event;
    while (enet_host_service(host, &event, 0) > 0) {
        const Client client = reinterpret_cast<uintptr_t>(event.peer->data);
        if (event.type == ENET_EVENT_TYPE_CONNECT) {
            event.peer->data = reinterpret_cast<void*>(++lastClient);
            Peer& peer = peers[lastClient];
            peer.enet = event.peer;
            peer.line = std::make_unique<Line>(event.peer, event.data);
            handler.OnConnected(lastClient);
        } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
            Forget(client);
        } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
            const auto found = peers.find(client);
            if (found == peers.end()) {
                enet_packet_destroy(event.packet);
                continue;
            }
            found->second.line->Receive(event.channelID, event.packet, [&](ENetPacket* payload) {
                if (!payload) return;
                if (!found->second.leaving && payload->dataLength >= ZQ::Network::frameHeader)
                    handler.OnFrame(client, payload->data, payload->dataLength);
                enet_packet_destroy(payload);
            });
        }
    }
    for (auto& [client, peer] : peers)
        if (peer.enet && !peer.leaving) peer.line->Update();
    enet_host_flush(host);
}
