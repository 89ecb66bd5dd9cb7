#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace ZQ::Network {

/// One echo request on its way.
class IPing {
public:
    virtual ~IPing() = default;
    virtual bool IsDone() = 0;
    /// Milliseconds; only once it is done.
    virtual int64_t Time() = 0;
};

/// Starts an echo request to an address or host name. The system's ICMP echo where a program may send one, else the
/// answer time of a TCP connect, accepted or refused. Runs on a thread of its own.
std::unique_ptr<IPing> StartPing(const std::string& host);

/// The latency probe: a request every few seconds, each with the time until the next step to answer.
/// Main thread only. Every fourth request in a row without an answer moves the latency an eighth of the way to 9999.
class IcmpNetConnection {
public:
    static constexpr int64_t MAX_NETWORK_DELAY = 9999;
    static constexpr int MAX_RETRY_TIME = 4;

    using Starter = std::function<std::unique_ptr<IPing>(const std::string& host)>;

    explicit IcmpNetConnection(Starter start = StartPing) : startPing_(std::move(start)) {}

    void ConnectServer(const std::string& ip, uint32_t) { ipAddr = ip; }
    void Close() { ipAddr.reset(); }
    void ResetPing(int64_t delay);
    uint32_t GetNetworkDelay() const { return static_cast<uint32_t>(rtt); }
    /// Takes the answer or counts its absence, then sends the next request.
    void Step();

private:
    bool IsDone();
    void TimeOut();
    void Ping();

    std::unique_ptr<IPing> ping;
    std::optional<std::string> ipAddr;
    int64_t rtt = 0;
    int timeoutCount = 0;
    Starter startPing_;
};

}  // namespace ZQ::Network
