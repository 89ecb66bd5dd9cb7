#pragma once
#include <enet/enet.h>

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "native/enet/line.h"
#include "native/enet/relay.h"

/// Clients over TCP and reliable UDP, on one port number, IPv4 and IPv6. It knows lengths of frames and nothing else of
/// them. A client that sends what can't be a frame, or doesn't read what it gets, is dropped. One thread. Handlers may
/// send and drop, the client itself too.
class Transport {
public:
    using Client = uint64_t;

    struct Handler {
        virtual ~Handler() = default;
        virtual void OnConnected(Client client) = 0;
        virtual void OnFrame(Client client, const uint8_t* frame, size_t length) = 0;
        virtual void OnGone(Client client) = 0;
    };

    /// Port 0 takes a free one. Throws when the port is taken. Only this machine can connect unless `everywhere` is
    /// set. `lostPercent` of the datagrams get lost in each direction, as in a bad network.
    Transport(uint16_t wanted, bool everywhere, int lostPercent, Handler& handler);
    ~Transport();
    uint16_t Port() const { return port; }

    /// Waits up to that long for something to happen and reports all of it.
    void Poll(int milliseconds);
    void Send(Client client, std::string_view frame);
    /// Bytes that a TCP client hasn't taken yet.
    size_t Unsent(Client client) const;
    /// After what was sent; or hard, as if the network had failed.
    void Drop(Client client, bool reset = false);

private:
    struct Peer {
        int socket = -1;           // TCP
        ENetPeer* enet = nullptr;  // or UDP
        std::unique_ptr<Line> line;
        std::string received, unsent;
        bool leaving = false;
    };

    void Listen(int family, bool everywhere);
    void OpenUdp(bool everywhere, int lostPercent);
    void CloseListeners();
    void Accept(int listener);
    void Read(Client client);
    void Flush(Client client);
    void Forget(Client client);
    void PollUdp();

    Handler& handler;
    uint16_t port = 0;
    int listeners[2] = {-1, -1};
    bool isFull = false;  // the last client couldn't be let in
    ENetHost* host = nullptr;
    std::unique_ptr<Relay> relays[2];  // for clients over IPv6, and over IPv4 when datagrams get lost
    std::map<Client, Peer> peers;
    Client lastClient = 0;
};
