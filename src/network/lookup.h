#pragma once
#include <netdb.h>
#include <sys/socket.h>

#include <atomic>
#include <memory>
#include <string>
#include <thread>

namespace ZQ::Network {

/// Looks up a host beside its caller, who asks now and then whether it is done. An IP address is done at once.
/// Threads: one at a time asks. A lookup that was given up ends by itself.
/// Failures: `error` is a code for `gai_strerror`, and there is no address.
/// Example: Lookup lookup("game.example", 9000, SOCK_STREAM); ... if (lookup.IsDone() && lookup.Address()) ...
class Lookup {
public:
    Lookup(const std::string& host, uint32_t port, int socketType) {
        found->error = Find(host, port, socketType, AI_NUMERICHOST, found->address);
        found->done = found->error != EAI_NONAME;
        if (found->done) return;
        std::thread([found = found, host, port, socketType] {
            found->error = Find(host, port, socketType, 0, found->address);
            found->done = true;
        }).detach();
    }

    bool IsDone() const { return found->done; }
    int Error() const { return found->error; }
    /// The first address, for as long as the lookup lives. For datagrams the first of IPv4, if there is one: nothing
    /// tells that no server listens at the other.
    const addrinfo* Address() const {
        for (const addrinfo* each = found->address; each; each = each->ai_next)
            if (each->ai_socktype == SOCK_DGRAM && each->ai_family == AF_INET) return each;
        return found->address;
    }

private:
    struct Found {
        std::atomic<bool> done{false};
        int error = 0;
        addrinfo* address = nullptr;
        ~Found() {
            if (address) freeaddrinfo(address);
        }
    };

    static int Find(const std::string& host, uint32_t port, int socketType, int flags, addrinfo*& address) {
        addrinfo hints{};
        hints.ai_socktype = socketType;
        hints.ai_flags = flags | AI_NUMERICSERV;
        return getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &address);
    }

    const std::shared_ptr<Found> found = std::make_shared<Found>();
};

}  // namespace ZQ::Network
