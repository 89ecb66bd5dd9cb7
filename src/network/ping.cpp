/*
 * Measures the way to the server and keeps a latency value. A step first collects the answer to
 * the last request or counts it as missed, then starts another if there is an address. The request
 * runs on a detached thread that shares nothing with its owner but an atomic time.
 */
#include "network/ping.h"

#include <netdb.h>
#include <netinet/icmp6.h>
#include <netinet/in.h>
#include <netinet/ip_icmp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <thread>

namespace ZQ::Network {

void IcmpNetConnection::ResetPing(int64_t delay) {
    // Drops the request under way, so a late answer can't overwrite the given delay.
    ping.reset();
    rtt = delay;
}

void IcmpNetConnection::Step() {
    if (!IsDone()) TimeOut();
    Ping();
}

bool IcmpNetConnection::IsDone() {
    // False both without a request and with an unanswered one; TimeOut tells the two apart.
    if (!ping || !ping->IsDone()) return false;
    timeoutCount = 0;
    rtt = ping->Time();
    ping.reset();
    return true;
}

void IcmpNetConnection::TimeOut() {
    if (!ping) return;
    if (++timeoutCount >= MAX_RETRY_TIME) {
        timeoutCount = 0;
        // From 10 the fourth miss leads to 10 + 9989 / 8 = 1258, and four more to 1258 + 8741 / 8
        // = 2350. The division rounds down, so the climb ends at 9992.
        rtt += (MAX_NETWORK_DELAY - rtt) / 8;
    }
    // Given up even if it could still answer, as Ping starts nothing while a request is held.
    ping.reset();
}

void IcmpNetConnection::Ping() {
    if (!ping && ipAddr) ping = startPing_(*ipAddr);
}

static constexpr int pingPatience = 5000;  // ms

/// Sends one echo request and waits for the answer; false when there is none or programs may send none.
static bool AnswersEcho(const addrinfo& address, bool& allowed) {
    const bool isIp4 = address.ai_family == AF_INET;
    const int descriptor =
        socket(address.ai_family, SOCK_DGRAM | SOCK_CLOEXEC, isIp4 ? int(IPPROTO_ICMP) : int(IPPROTO_ICMPV6));
    // Tells a forbidden echo from an unanswered one: the caller falls back to a connect just for
    // the first.
    allowed = descriptor >= 0;
    if (!allowed) return false;
    uint8_t request[16] = {uint8_t(isIp4 ? ICMP_ECHO : ICMP6_ECHO_REQUEST)};  // the system fills in the rest
    pollfd wait{descriptor, POLLIN, 0};
    const bool answered = sendto(descriptor, request, sizeof request, 0, address.ai_addr, address.ai_addrlen) > 0 &&
                          poll(&wait, 1, pingPatience) == 1 && (wait.revents & POLLIN);
    close(descriptor);
    return answered;
}

/// A refused connect has made the same journey as an accepted one.
static bool AnswersConnect(const addrinfo& address) {
    const int descriptor = socket(address.ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (descriptor < 0) return false;
    int error = connect(descriptor, address.ai_addr, address.ai_addrlen) == 0 ? 0 : errno;
    if (error == EINPROGRESS) {
        pollfd wait{descriptor, POLLOUT, 0};
        socklen_t size = sizeof error;
        // If the wait runs out, error stays EINPROGRESS and the result is false. Otherwise the
        // socket reports how the connect ended.
        if (poll(&wait, 1, pingPatience) == 1) getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &error, &size);
    }
    close(descriptor);
    return error == 0 || error == ECONNREFUSED;
}

std::unique_ptr<IPing> StartPing(const std::string& host) {
    struct Echo : IPing {
        // -1 means no answer yet, as 0 ms is a valid time.
        std::shared_ptr<std::atomic<int64_t>> time = std::make_shared<std::atomic<int64_t>>(-1);
        bool IsDone() override { return *time >= 0; }
        int64_t Time() override { return *time; }
    };
    auto ping = std::make_unique<Echo>();
    // On its own, as looking up a name can take long; it only shares the time, so it may outlive the request.
    std::thread([host, time = ping->time] {
        addrinfo* address = nullptr;
        addrinfo hints{};
        hints.ai_socktype = SOCK_STREAM;
        if (getaddrinfo(host.c_str(), "7", &hints, &address) != 0) return;
        // The clock starts after the name lookup, which would otherwise count as latency. The
        // fallback restarts it to leave out the failed attempt.
        auto start = std::chrono::steady_clock::now();
        bool allowed = false;
        bool answered = AnswersEcho(*address, allowed);
        if (!allowed) {
            start = std::chrono::steady_clock::now();
            answered = AnswersConnect(*address);
        }
        freeaddrinfo(address);
        const auto passed = std::chrono::steady_clock::now() - start;
        // Without an answer the time stays -1, and the next step counts a miss.
        if (answered) *time = std::chrono::duration_cast<std::chrono::milliseconds>(passed).count();
    }).detach();
    return ping;
}

}  // namespace ZQ::Network
