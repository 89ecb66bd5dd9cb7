#include "network/network_core.h"

#include <chrono>
#include <cstdio>
#include <cstring>
#include <exception>
#include <iterator>

#include "network/detail/log.h"
#include "network/enet_proxy.h"
#include "network/frame.h"
#include "network/tcp_connection.h"
#include "network/udp_connection.h"

namespace ZQ::Network {

static constexpr size_t receiveBufferSize = 1024 * 1024;
static constexpr size_t sendBufferSize = 128 * 1024;
static constexpr size_t mostSpareBytes = 8 * 1024 * 1024;
static constexpr float probeInterval = 5.0f;  // s

NetworkCore::NetworkCore(IcmpNetConnection::Starter startPing)
    : m_RecvBuffer(receiveBufferSize), m_EncryptBuffer(sendBufferSize), pingConnection(std::move(startPing)) {}

NetworkCore::~NetworkCore() {
    Stop();
}

void NetworkCore::SetRsaKeys(std::string clientPrivateKey, std::string serverPublicKey) {
    rsaClientPrivateKey = std::move(clientPrivateKey);
    rsaServerPublicKey = std::move(serverPublicKey);
}

void NetworkCore::Start() {
    if (netPackThread.joinable()) return;
    netPackThreadStopped = false;
    netPackThread = std::thread(&NetworkCore::NetPackThreadFunc, this);
}

void NetworkCore::Stop() {
    netPackThreadStopped = true;
    wasReplaced = true;
    // Closed first: an update that has much to read ends with its connection.
    if (const auto current = Connection()) current->Close();
    if (netPackThread.joinable()) netPackThread.join();
    std::shared_ptr<INetworkConnection> last;
    std::lock_guard hold(lock);
    last.swap(connection);
    aesPriviteKey.clear();
    netCmdList.clear();
    netDataList.clear();
}

void NetworkCore::NetPackThreadFunc() {
    while (!netPackThreadStopped) {
        if (const auto current = Connection()) {
            try {
                current->OnUpdate();
            } catch (const std::exception& error) {
                LogFault("the connection to the server failed to update: {}", error.what());
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

std::shared_ptr<INetworkConnection> NetworkCore::Connection() {
    std::lock_guard hold(lock);
    return connection;
}

void NetworkCore::ConnectServer(const std::string& ip, uint32_t port, bool useTcp) {
    ClosePeer();
    std::shared_ptr<INetworkConnection> fresh;
    if (useTcp)
        fresh = std::make_shared<TcpNetConnection>(this);
    else
        fresh = std::make_shared<UdpNetConnection>(this);
    UseConnection(fresh);
    fresh->ConnectServer(ip, port);
    pingConnection.ConnectServer(ip, port);
}

void NetworkCore::UseConnection(std::shared_ptr<INetworkConnection> fresh) {
    std::lock_guard hold(lock);
    connection.swap(fresh);
    aesPriviteKey.clear();
    netCmdList.clear();
    netDataList.clear();
    wasReplaced = true;
}

void NetworkCore::ClosePeer() {
    std::shared_ptr<INetworkConnection> old;
    std::deque<CommandData> unheard;
    {
        std::lock_guard hold(lock);
        old.swap(connection);
        unheard.swap(netCmdList);
        // A connection that nobody has heard of never was. From any other the messages still reach the scripts: the
        // last may say why the server hung up.
        if (!unheard.empty() && unheard.front().cmd == NET_CONNECTED) netDataList.clear();
    }
    const bool connected = old && old->HasConnected();
    if (connected) old->Close();
    if (connected || !unheard.empty()) pingConnection.Close();
}

bool NetworkCore::HasConnectedPeer() {
    const auto current = Connection();
    return current && current->HasConnected();
}

size_t NetworkCore::EncryptAndHandleLength(std::string_view message, bool encrpty) {
    std::string key;
    {
        std::lock_guard hold(lock);
        key = aesPriviteKey;
    }
    // Only AES frames may enlarge the buffer.
    const FrameKeys keys{key, rsaServerPublicKey, rsaClientPrivateKey};
    return BuildFrame(m_EncryptBuffer, message, keys, encrpty, false, m_EncryptBuffer.Capacity());
}

void NetworkCore::SendPackedDataReliable(std::string_view message, bool isEncrpty) {
    const auto current = Connection();
    if (!current) return;
    try {
        const size_t length = EncryptAndHandleLength(message, isEncrpty);
        current->SendDataReliable(m_EncryptBuffer.Data(), length);
    } catch (const std::exception& error) {
        std::puts(error.what());
        throw;
    }
}

void NetworkCore::SendPackedDataUnreliable(std::string_view message) {
    const auto current = Connection();
    if (!current) return;
    const size_t length = EncryptAndHandleLength(message, true);
    current->SendDataUnreliable(m_EncryptBuffer.Data(), length);
}

void NetworkCore::SetAesPriviteKey(std::string_view key) {
    std::lock_guard hold(lock);
    aesPriviteKey = key;
}

void NetworkCore::SetKcpEnable(bool enable) {
    EnetProxy::SetKcpEnable(enable ? 1 : 0);
}

void NetworkCore::SetTimeout(uint32_t min, uint32_t max) {
    if (const auto current = Connection()) current->SetTimeout(min, max);
}

void NetworkCore::OnConnected(INetworkConnection* conn) {
    std::lock_guard hold(lock);
    if (conn == connection.get()) netCmdList.push_back({std::string(NET_CONNECTED), 0});
}

void NetworkCore::OnDisconnected(INetworkConnection* conn, int32_t error) {
    std::lock_guard hold(lock);
    if (conn != connection.get()) return;
    netCmdList.push_back({std::string(NET_DISCONNECTED), error});
    aesPriviteKey.clear();
}

static size_t CostOf(const ByteBuffer& record) {
    return record.Size() + 256;
}

void NetworkCore::OnData(INetworkConnection* conn, const uint8_t* buffer, size_t length) {
    bool isCurrent = false;
    {
        std::lock_guard hold(lock);
        isCurrent = conn == connection.get();
        if (isCurrent) frameKey = aesPriviteKey;
    }
    if (!isCurrent) return LogLine("由于conn ！= connection,拒绝了收到的消息");
    try {
        const FrameKeys keys{frameKey, rsaServerPublicKey, rsaClientPrivateKey};
        if (!DecodeFrame(buffer, length, keys, record, scratch)) return;
    } catch (const std::exception& error) {
        LogFault("a message from the server was dropped: {}", error.what());
        return;
    }
    std::lock_guard hold(lock);
    if (conn != connection.get()) return;
    waitingCost += CostOf(record);
    netDataList.push_back(std::move(record));
    if (!spareRecords.empty()) {
        record = std::move(spareRecords.back());
        spareRecords.pop_back();
        spareBytes -= record.Capacity();
    }
}

void NetworkCore::HandOver(float unscaledDeltaTime) {
    // Every item leaves its queue before its handlers run: one that fails is not delivered again.
    for (;;) {
        CommandData event;
        {
            std::lock_guard hold(lock);
            if (netCmdList.empty() || !HasListener()) break;
            event = std::move(netCmdList.front());
            netCmdList.pop_front();
        }
        if (event.cmd == NET_CONNECTED) {
            pingConnection.ResetPing(MIN_NETWORK_DELAY);
        } else {
            pingConnection.Close();
            pingConnection.ResetPing(MAX_NETWORK_DELAY);
        }
        try {
            SendEvent(event.cmd, event.obj);
        } catch (const std::exception& error) {
            LogFault("{}: {}", event.cmd, error.what());
        }
    }

    {
        std::lock_guard hold(lock);
        delivering.swap(netDataList);
        wasReplaced = false;
    }
    size_t cost = 0;
    for (size_t i = 0; i < delivering.size(); ++i) {
        if (!HasListener() || cost >= mostAFrame) {
            std::lock_guard hold(lock);
            netDataList.insert(netDataList.begin(), std::move_iterator(delivering.begin() + ptrdiff_t(i)),
                               std::move_iterator(delivering.end()));
            delivering.resize(i);
            break;
        }
        const ByteBuffer& packet = delivering[i];
        cost += CostOf(packet);
        const size_t size = packet.Size() - 8;
        if (size > m_RecvBuffer.Size()) m_RecvBuffer.Resize(size);
        std::memcpy(m_RecvBuffer.Data(), packet.Data() + 8, size);
        const int32_t code = int32_t(ReadInt(packet.Data(), 4));
        try {
            SendServerData(m_RecvBuffer.Data(), int32_t(size), code);
        } catch (const std::exception& error) {
            LogFault("{} {}: {}", NET_SERVER_DATA, code, error.what());
        }
        if (wasReplaced) break;  // the others are nobody's business any more
    }
    if (!delivering.empty()) {
        std::lock_guard hold(lock);
        for (ByteBuffer& packet : delivering) {
            if (spareBytes + packet.Capacity() > mostSpareBytes) break;
            spareBytes += packet.Capacity();
            spareRecords.push_back(std::move(packet));
        }
    }
    delivering.clear();
    if (waitingCost > 0) {
        std::lock_guard hold(lock);
        cost = 0;
        for (const ByteBuffer& packet : netDataList) cost += CostOf(packet);
        waitingCost = cost;
    }
    StepProbe(unscaledDeltaTime);
}

void NetworkCore::StepProbe(float unscaledDeltaTime) {
    pingTime += unscaledDeltaTime;
    if (!(pingTime > probeInterval)) return;
    pingTime = 0;
    pingConnection.Step();
}

}  // namespace ZQ::Network
