#pragma once
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <map>
#include <memory>
#include <random>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

/// A UDP port whose datagrams go on to another address, and the answers back. ENet speaks IPv4 only; through a relay on
/// this machine it reaches IPv6, and is reached from there. It can also play a bad network: then so many datagrams in a
/// hundred get lost in each direction, and some are doubled or overtaken.
/// Every sender gets a port of its own towards the target, until it has been silent for a minute.
/// Threads: one of its own; the destructor passes on what has arrived and ends it. Throws when the port is taken.
/// Example: Relay relay(Relay::Loopback(0), serverAddress); enet_address_set_host_ip(..., "127.0.0.1"), relay.Port()
class Relay {
public:
    struct Address {
        sockaddr_storage storage{};
        socklen_t size = 0;
        const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&storage); }
        sockaddr* Get() { return reinterpret_cast<sockaddr*>(&storage); }
        bool operator<(const Address& other) const {
            return size != other.size ? size < other.size : std::memcmp(&storage, &other.storage, size) < 0;
        }
    };

    static Address Ip4(uint32_t ip, uint16_t port) {
        Address address;
        const sockaddr_in ip4{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(ip)}};
        std::memcpy(&address.storage, &ip4, address.size = sizeof ip4);
        return address;
    }
    static Address Ip6(const in6_addr& ip, uint16_t port) {
        Address address;
        const sockaddr_in6 ip6{.sin6_family = AF_INET6, .sin6_port = htons(port), .sin6_addr = ip};
        std::memcpy(&address.storage, &ip6, address.size = sizeof ip6);
        return address;
    }
    static Address Loopback(uint16_t port) { return Ip4(INADDR_LOOPBACK, port); }

    Relay(const Address& listen, const Address& target, int lostPercent = 0)
        : target(target), lostPercent(lostPercent) {
        front = Open(listen.storage.ss_family);
        const int on = 1;
        if (front >= 0 && listen.storage.ss_family == AF_INET6)
            setsockopt(front, IPPROTO_IPV6, IPV6_V6ONLY, &on, sizeof on);
        if (front < 0 || bind(front, listen.Get(), listen.size) != 0) {
            if (front >= 0) close(front);
            throw std::runtime_error("the UDP port can't be had");
        }
        wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        thread = std::thread([this] { Run(); });
    }
    ~Relay() {
        end = true;
        eventfd_write(wake, 1);
        thread.join();
        close(wake);
        close(front);
        for (const auto& [from, way] : ways) close(way.socket);
    }
    Relay(const Relay&) = delete;

    uint16_t Port() const {
        Address own;
        own.size = sizeof own.storage;
        getsockname(front, own.Get(), &own.size);
        return ntohs(reinterpret_cast<const sockaddr_in*>(&own.storage)->sin_port);  // at the same place in both
    }
    int Lost() const { return lost; }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr size_t mostWays = 64;

    struct Way {
        int socket;
        Clock::time_point used;
    };
    struct Late {
        Clock::time_point due;
        int socket;
        Address to;  // empty: where the socket is connected to
        std::string bytes;
    };

    static int Open(int family) { return socket(family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); }

    void Run() {
        for (bool last = false; !last;) {
            std::vector<pollfd> waits{{wake, POLLIN, 0}, {front, POLLIN, 0}};
            for (const auto& [from, way] : ways) waits.push_back({way.socket, POLLIN, 0});
            poll(waits.data(), waits.size(), late.empty() ? 10000 : 1);
            last = end;

            const auto now = Clock::now();
            for (Address from; Read(front, from);)
                if (const int socket = WayOf(from, now); socket >= 0) Pass(socket, {}, now);
            for (auto& [from, way] : ways)
                for (Address nobody; Read(way.socket, nobody); way.used = now) Pass(front, from, now);
            std::erase_if(late, [&](const Late& item) {
                return (last || item.due <= now) && (Send(item.socket, item.to, item.bytes), true);
            });
            std::erase_if(ways, [&](const auto& way) {
                return now - way.second.used > std::chrono::minutes(1) && (close(way.second.socket), true);
            });
        }
    }

    bool Read(int socket, Address& from) {
        for (;;) {
            from.size = sizeof from.storage;
            const ssize_t count = recvfrom(socket, buffer, sizeof buffer, 0, from.Get(), &from.size);
            if (count < 0 && errno == ECONNREFUSED)
                continue;  // an earlier datagram found no server; the error is gone now
            length = size_t(count < 0 ? 0 : count);
            return count >= 0;
        }
    }

    int WayOf(const Address& from, Clock::time_point now) {
        if (const auto known = ways.find(from); known != ways.end())
            return known->second.used = now, known->second.socket;
        if (ways.size() >= mostWays) return -1;
        const int socket = Open(target.storage.ss_family);
        if (socket < 0 || connect(socket, target.Get(), target.size) != 0) {
            if (socket >= 0) close(socket);
            return -1;
        }
        ways[from] = {socket, now};
        return socket;
    }

    void Pass(int socket, const Address& to, Clock::time_point now) {
        const std::string bytes(buffer, length);
        if (lostPercent == 0) return Send(socket, to, bytes);
        if (int(random() % 100) < lostPercent) return void(++lost);
        for (int copies = random() % 20 ? 1 : 2; copies > 0; --copies)
            late.push_back({now + std::chrono::milliseconds(random() % 4 ? 1 : random() % 15), socket, to, bytes});
    }

    static void Send(int socket, const Address& to, const std::string& bytes) {
        sendto(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL, to.size ? to.Get() : nullptr, to.size);
    }

    const Address target;
    const int lostPercent;
    int front = -1, wake = -1;
    std::atomic<bool> end{false};
    std::atomic<int> lost{0};

    // The thread's own.
    std::map<Address, Way> ways;
    std::vector<Late> late;
    std::mt19937 random{3};
    char buffer[65536];
    size_t length = 0;

    std::thread thread;  // last: it uses all the others
};
