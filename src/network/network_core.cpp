/*
 * Carries traffic between one server connection and a listener on the main thread. The network
 * thread updates the connection, whose OnData calls decode frames into records and queue them
 * under lock_; HandOver takes them out and delivers them. Sending skips the queues: a message is
 * built into m_EncryptBuffer and goes straight to the connection. The connection's events are
 * matched against the current connection, so a replaced transport can't add to the queues.
 */
#include "network/network_core.h"

#include <chrono>
#include <cstring>
#include <exception>
#include <iterator>

#include "engine/scene/walked_collections.h"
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
    // A std::thread that is destroyed while joinable ends the program, so Stop has to join it
    // first.
    Stop();
}

void NetworkCore::SetRsaKeys(std::string clientPrivateKey, std::string serverPublicKey) {
    rsaClientPrivateKey = std::move(clientPrivateKey);
    rsaServerPublicKey = std::move(serverPublicKey);
}

void NetworkCore::Start() {
    // A second Start does nothing. Assigning to a thread that is still joinable would end the
    // program.
    if (netPackThread.joinable()) return;
    netPackThreadStopped = false;
    netPackThread = std::thread(&NetworkCore::NetPackThreadFunc, this);
}

// May be called again: the second time there is no connection to close and no thread to join. The
// fields are cleared after the join, when the thread can't queue anything more.
void NetworkCore::Stop() {
    netPackThreadStopped = true;
    wasReplaced_ = true;
    // Closed first: an update that has much to read ends with its connection.
    if (const auto current = Connection()) current->Close();
    if (netPackThread.joinable()) netPackThread.join();
    // Declared before the guard and so destroyed after it: the connection's destructor never runs
    // under lock_.
    std::shared_ptr<INetworkConnection> last;
    std::lock_guard hold(lock_);
    last.swap(connection);
    aesPriviteKey.clear();
    netCmdList.clear();
    netDataList.clear();
}

void NetworkCore::NetPackThreadFunc() {
    while (!netPackThreadStopped) {
        if (const auto current = Connection()) {
            // An exception that left the thread function would end the program.
            try {
                current->OnUpdate();
            } catch (const std::exception& error) {
                LogFault("the connection to the server failed to update: {}", error.what());
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

// Returns a shared copy, so the connection outlives the caller's use of it even if another thread
// swaps it out meanwhile.
std::shared_ptr<INetworkConnection> NetworkCore::Connection() {
    std::lock_guard hold(lock_);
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
    // Comes after UseConnection, because OnConnected and OnDisconnected ignore a connection that
    // isn't the current one.
    fresh->ConnectServer(ip, port);
    pingConnection.ConnectServer(ip, port);
}

void NetworkCore::UseConnection(std::shared_ptr<INetworkConnection> fresh) {
    std::lock_guard hold(lock_);
    // The swap leaves the old connection in the parameter, which outlives the guard, so releasing
    // it happens without the lock.
    connection.swap(fresh);
    aesPriviteKey.clear();
    netCmdList.clear();
    netDataList.clear();
    // Stops a delivery that is running when a handler reconnects; HandOver then drops the packets
    // it still holds.
    wasReplaced_ = true;
}

void NetworkCore::ClosePeer() {
    std::shared_ptr<INetworkConnection> old;
    std::deque<CommandData> unheard;
    {
        std::lock_guard hold(lock_);
        old.swap(connection);
        unheard.swap(netCmdList);
        // A connection that the scripts haven't heard of never was. From any other the messages still reach the
        // scripts: the last may say why the server hung up.
        if (!unheard.empty() && unheard.front().cmd == NET_CONNECTED) netDataList.clear();
    }
    const bool connected = old && old->HasConnected();
    // The member is already empty here, so a disconnect event raised by Close finds no match and
    // isn't queued.
    if (connected) old->Close();
    // HandOver would have closed the probe on an unheard disconnect. That event was just taken
    // from the queue, so it is done here.
    if (connected || !unheard.empty()) pingConnection.Close();
}

bool NetworkCore::HasConnectedPeer() {
    const auto current = Connection();
    return current && current->HasConnected();
}

size_t NetworkCore::EncryptAndHandleLength(std::string_view message, bool encrpty) {
    std::string key;
    {
        // Copied under the lock, since OnDisconnected can clear the key from the network thread.
        std::lock_guard hold(lock_);
        key = aesPriviteKey;
    }
    // Only AES frames may enlarge the buffer.
    const FrameKeys keys{key, rsaServerPublicKey, rsaClientPrivateKey};
    return BuildFrame(m_EncryptBuffer, message, keys, encrpty, false, m_EncryptBuffer.Capacity());
}

void NetworkCore::SendPackedDataReliable(std::string_view message, bool isEncrpty) {
    const auto current = Connection();
    if (!current) return;
    const size_t length = EncryptAndHandleLength(message, isEncrpty);
    // Data() is asked for after the frame is built, as building may enlarge the buffer and move
    // it.
    current->SendDataReliable(m_EncryptBuffer.Data(), length);
}

void NetworkCore::SendPackedDataUnreliable(std::string_view message) {
    const auto current = Connection();
    if (!current) return;
    const size_t length = EncryptAndHandleLength(message, true);
    current->SendDataUnreliable(m_EncryptBuffer.Data(), length);
}

void NetworkCore::SetAesPriviteKey(std::string_view key) {
    std::lock_guard hold(lock_);
    aesPriviteKey = key;
}

void NetworkCore::SetKcpEnable(bool enable) {
    EnetProxy::SetKcpEnable(enable ? 1 : 0);
}

void NetworkCore::SetTimeout(uint32_t min, uint32_t max) {
    // Reaches just the connection that exists now; without one the values are not kept for later.
    if (const auto current = Connection()) current->SetTimeout(min, max);
}

void NetworkCore::OnConnected(INetworkConnection* conn) {
    std::lock_guard hold(lock_);
    if (conn == connection.get()) netCmdList.push_back({std::string(NET_CONNECTED), 0});
}

void NetworkCore::OnDisconnected(INetworkConnection* conn, int32_t error) {
    std::lock_guard hold(lock_);
    if (conn != connection.get()) return;
    netCmdList.push_back({std::string(NET_DISCONNECTED), error});
    aesPriviteKey.clear();
}

// The fixed 256 makes floods of tiny messages count too. A record without a body has 8 bytes and
// costs 264, so 3972 of them use up the 1 MB of one frame.
static size_t CostOf(const ByteBuffer& record) {
    return record.Size() + 256;
}

void NetworkCore::OnData(INetworkConnection* conn, const uint8_t* buffer, size_t length) {
    bool isCurrent = false;
    {
        // The key is copied and the lock released before decoding, so the main thread needn't wait
        // for the decoder. A key set in between applies from the next frame on.
        std::lock_guard hold(lock_);
        isCurrent = conn == connection.get();
        if (isCurrent) frameKey_ = aesPriviteKey;
    }
    if (!isCurrent) return LogLine("由于conn ！= connection,拒绝了收到的消息");
    try {
        const FrameKeys keys{frameKey_, rsaServerPublicKey, rsaClientPrivateKey};
        if (!DecodeFrame(buffer, length, keys, record_, scratch_)) return;
    } catch (const std::exception& error) {
        LogFault("a message from the server was dropped: {}", error.what());
        return;
    }
    std::lock_guard hold(lock_);
    // Checked again, as the main thread may have replaced the connection while the frame was being
    // decoded.
    if (conn != connection.get()) return;
    // The cost must be taken before the record is moved away.
    waitingCost_ += CostOf(record_);
    netDataList.push_back(std::move(record_));
    if (!spareRecords_.empty()) {
        // The record just moved out is replaced by a used one, whose capacity the next decode can
        // fill. spareBytes_ is the sum of the capacities in spareRecords_, hence the subtraction.
        record_ = std::move(spareRecords_.back());
        spareRecords_.pop_back();
        spareBytes_ -= record_.Capacity();
    }
}

void NetworkCore::HandOver(float unscaledDeltaTime) {
    // Every item leaves its queue before its handlers run: one that fails is not delivered again.
    for (;;) {
        CommandData event;
        {
            // The lock ends before the handler runs, as a handler may call ConnectServer or
            // ClosePeer, which take it themselves.
            std::lock_guard hold(lock_);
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
        std::lock_guard hold(lock_);
        // Packets that arrive during the delivery gather in netDataList for the next call. The
        // flag is reset at the same moment: a reconnect by an event handler above has already
        // emptied the queue.
        delivering_.swap(netDataList);
        wasReplaced_ = false;
    }
    size_t cost = 0;
    for (size_t i = 0; i < delivering_.size(); ++i) {
        // The cost is tested before a packet is added to it, so one that costs 2 MB alone still
        // gets through when it comes first. The rest goes back in front of newer packets, which
        // keeps the order.
        if (!HasListener() || cost >= mostAFrame) {
            std::lock_guard hold(lock_);
            netDataList.insert(netDataList.begin(), std::move_iterator(delivering_.begin() + ptrdiff_t(i)),
                               std::move_iterator(delivering_.end()));
            // Cuts off the moved-out records, so that just the delivered ones become spares below.
            delivering_.resize(i);
            break;
        }
        const ByteBuffer& packet = delivering_[i];
        cost += CostOf(packet);
        // A record has eight bytes before its body, with the code in the second four. A record of
        // 20 bytes thus has a body of 12.
        const size_t size = packet.Size() - 8;
        if (size > m_RecvBuffer.Size()) m_RecvBuffer.Resize(size);
        std::memcpy(m_RecvBuffer.Data(), packet.Data() + 8, size);
        const int32_t code = int32_t(ReadInt(packet.Data(), 4));
        try {
            SendServerData(m_RecvBuffer.Data(), int32_t(size), code);
        } catch (const std::exception& error) {
            LogFault("{} {}: {}", NET_SERVER_DATA, code, error.what());
        }
        if (wasReplaced_) break;  // the others belong to a connection that is gone
    }
    if (!delivering_.empty()) {
        std::lock_guard hold(lock_);
        for (ByteBuffer& packet : delivering_) {
            // Past 8 MB of spare capacity the remaining buffers are freed by the clear below.
            if (spareBytes_ + packet.Capacity() > mostSpareBytes) break;
            spareBytes_ += packet.Capacity();
            spareRecords_.push_back(std::move(packet));
        }
    }
    delivering_.clear();
    // Counted anew instead of subtracted, because UseConnection and ClosePeer can empty the queue
    // without touching waitingCost_. Once it falls below mostWaiting, WantsData is true again.
    if (waitingCost_ > 0) {
        std::lock_guard hold(lock_);
        cost = 0;
        for (const ByteBuffer& packet : netDataList) cost += CostOf(packet);
        waitingCost_ = cost;
    }
    StepProbe(unscaledDeltaTime);
}

void NetworkCore::StepProbe(float unscaledDeltaTime) {
    pingTime += unscaledDeltaTime;
    if (!(pingTime > probeInterval)) return;
    // Set to zero, not reduced by the interval: after a frame of 12 s the probe steps once, not
    // twice.
    pingTime = 0;
    pingConnection.Step();
}

}  // namespace ZQ::Network

template <>
constexpr bool engine::walked::isComponents<ZQ::Network::NetworkCore> = true;
namespace ZQ::Network {
/// Its thread fills them.
template <class M>
size_t CountOf(const void* owner, M NetworkCore::*list) {
    // Goes through SizeOf for its lock, so it must not be called with lock_ held.
    return static_cast<const NetworkCore*>(owner)->SizeOf(list);
}
}  // namespace ZQ::Network
GROWS(ZQ::Network::NetworkCore::netCmdList);
GROWS(ZQ::Network::NetworkCore::netDataList);
GROWS(ZQ::Network::NetworkCore::spareRecords_);
GROWS(ZQ::Network::NetworkCore::delivering_);
