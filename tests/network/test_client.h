#pragma once
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "network/frame.h"
#include "network/network_core.h"
#include "network/test_keys.h"

/// The network manager without a game: it notes what would reach the scripts.
class TestClient : public ZQ::Network::NetworkCore {
public:
    struct Packet {
        int32_t code;
        std::string body;
        bool operator==(const Packet&) const = default;
    };
    std::vector<std::string> events;  // "NET_CONNECTED 0"
    std::vector<Packet> packets;
    std::vector<std::string> order;  // both, as they came
    std::function<void(const Packet&)> onPacket;
    std::function<void(const std::string&)> onEvent;

    explicit TestClient(ZQ::Network::IcmpNetConnection::Starter ping = [](auto&) { return nullptr; })
        : NetworkCore(std::move(ping)) {
        SetRsaKeys(std::string(testClientPrivateKey), std::string(testServerPublicKey));
        Start();
    }
    ~TestClient() override { Stop(); }

    /// Frames until the condition holds; false after some seconds.
    template <class F>
    bool Until(F condition, int milliseconds = 10000) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end) return false;
            HandOver(0.001f);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }
    bool UntilEvent(const std::string& event) {
        return Until([&] { return std::count(events.begin(), events.end(), event) > 0; });
    }

protected:
    void SendEvent(const std::string& name, int32_t body) override {
        events.push_back(name + " " + std::to_string(body));
        order.push_back(events.back());
        if (onEvent) onEvent(events.back());
    }
    void SendServerData(const uint8_t* address, int32_t size, int32_t code) override {
        packets.push_back({code, {reinterpret_cast<const char*>(address), size_t(size)}});
        order.push_back(std::to_string(code));
        const Packet packet = packets.back();
        if (onPacket) onPacket(packet);
    }
};

/// A server for one connection at a time, with its own thread; `serve` gets the socket and may do anything to it.
class TestServer {
public:
    explicit TestServer(std::function<void(int)> serve, bool isIp6 = false)
        : listener(socket(isIp6 ? AF_INET6 : AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in ip4{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        sockaddr_in6 ip6{.sin6_family = AF_INET6, .sin6_addr = IN6ADDR_LOOPBACK_INIT};
        if (isIp6)
            bind(listener, reinterpret_cast<sockaddr*>(&ip6), sizeof ip6);
        else
            bind(listener, reinterpret_cast<sockaddr*>(&ip4), sizeof ip4);
        listen(listener, 4);
        socklen_t size = sizeof ip6;
        getsockname(listener, reinterpret_cast<sockaddr*>(&ip6), &size);
        port = ntohs(ip6.sin6_port);  // at the same place in both
        thread = std::thread([this, serve] {
            for (int peer; (peer = accept(listener, nullptr, nullptr)) >= 0; close(peer)) serve(peer);
        });
    }
    ~TestServer() {
        shutdown(listener, SHUT_RDWR);
        thread.join();
        close(listener);
    }

    /// Closes with a reset instead of an orderly end.
    static void Reset(int peer) {
        linger at{1, 0};
        setsockopt(peer, SOL_SOCKET, SO_LINGER, &at, sizeof at);
    }
    static void Send(int peer, std::string_view bytes) {
        while (!bytes.empty()) {
            const ssize_t done = send(peer, bytes.data(), bytes.size(), MSG_NOSIGNAL);
            if (done <= 0) return;
            bytes.remove_prefix(size_t(done));
        }
    }
    static std::string Receive(int peer, size_t size) {
        std::string bytes(size, '\0');
        const ssize_t done = recv(peer, bytes.data(), size, MSG_WAITALL);
        bytes.resize(size_t(std::max<ssize_t>(0, done)));
        return bytes;
    }
    /// Until the client goes.
    static void WaitForEnd(int peer) {
        char bytes[4096];
        while (recv(peer, bytes, sizeof bytes, 0) > 0) {
        }
    }

    uint16_t port = 0;

private:
    int listener;
    std::thread thread;
};

/// A message from the server: code and body in a frame, with the keys that the server has.
inline std::string ServerFrame(uint32_t code, std::string_view body, std::string_view aes = {}, bool encrypt = false,
                               bool compress = false) {
    std::string message(6, '\0');
    for (int i = 0; i < 4; ++i) message[2 + i] = char(code >> (24 - 8 * i));
    ZQ::Network::ByteBuffer frame;
    // Without a key `BuildFrame` encrypts with RSA; a plain frame is made as if there were one.
    const std::string_view key = aes.empty() && !encrypt ? "0123456789abcdef" : aes;
    const size_t length =
        ZQ::Network::BuildFrame(frame, message + std::string(body), {key, testClientPublicKey, testServerPrivateKey},
                                encrypt, compress, SIZE_MAX);
    return {reinterpret_cast<const char*>(frame.Data()), length};
}

inline std::string FromHex(std::string_view hex) {
    std::string bytes, digits;
    for (char c : hex)
        if (c != ' ') digits += c;
    for (size_t i = 0; i + 1 < digits.size(); i += 2) bytes += char(std::stoi(digits.substr(i, 2), nullptr, 16));
    return bytes;
}
