/*
 * Runs one connection over the native library, which is polled from OnUpdate. Each poll yields at
 * most one event: connects and disconnects go to the handler at once, a payload goes through
 * TakePayload, which copies, unpacks and delivers it. When the pool has no array, the payload
 * stays in buff with isBufferFull set, and the next OnUpdate tries it again before it polls. All
 * objects share udpPollLock, because a poll can return events of another connection's peer.
 */
#include "network/udp_connection.h"

#include <cstring>
#include <exception>
#include <mutex>

#include "core/utility/utils.h"
#include "network/buffer_helper.h"
#include "network/detail/log.h"
#include "network/frame.h"

namespace ZQ::Network {

/// Held from the check that a connection is open to the end of its poll, so that one which has just been closed never
/// takes the events of its successor.
static std::mutex udpPollLock;

UdpNetConnection::UdpNetConnection(INetworkEventHandler* handler) : eventHandler(handler) {
    // A function-local static is initialized once, by the first object constructed, even when
    // threads race.
    static const bool initialized = (EnetProxy::Initialize(), true);
    (void)initialized;
}

UdpNetConnection::~UdpNetConnection() {
    Close();
    if (isBufferFull) EnetProxy::FreeData(buff);
}

void UdpNetConnection::ConnectServer(const std::string& ip, uint32_t port) {
    peer = EnetProxy::ConnectServer(ip, port);
    if (!HasConnected()) LogLine("UdpNetConnection ConnectServer failed {}:{}", ip, port);
}

void UdpNetConnection::Close() {
    std::lock_guard hold(udpPollLock);
    // The exchange lets only one of several callers close the peer, and the lock makes it wait for
    // a running Tick.
    if (const auto old = peer.exchange(nullptr)) EnetProxy::ClosePeer(old);
}

void UdpNetConnection::SetTimeout(uint32_t min, uint32_t max) {
    if (HasConnected()) EnetProxy::SetEnetTimeout(peer, 0, min, max);
}

void UdpNetConnection::SendDataReliable(const uint8_t* buffer, size_t length) {
    if (HasConnected() && EnetProxy::SendDataReliable(peer, buffer, uint32_t(length)) < 0)
        LogFault("a message of {} bytes could not be sent", length);
}

void UdpNetConnection::SendDataUnreliable(const uint8_t* buffer, size_t length) {
    EnetProxy::SendDataUnreliable(peer, buffer, uint32_t(length));
}

void UdpNetConnection::OnUpdate() {
    while (HasConnected() && eventHandler->WantsData()) {
        // A waiting payload bars the poll, which would overwrite buff and buffLen.
        if (!isBufferFull) {
            EnetProxy::Peer from = nullptr;
            int32_t event = 0;
            {
                std::lock_guard hold(udpPollLock);
                // Asked again under the lock, since Close may have run after the loop's check.
                if (HasConnected()) event = EnetProxy::Tick(&from, &buff, &buffLen);
            }
            if (event == 0) return;
            // The event belongs to another peer, or this one was closed meanwhile; a payload must
            // still be handed back to the library.
            if (from != peer) {
                if (event == 3) EnetProxy::FreeData(buff);
                continue;
            }
            if (event != 3) {
                if (event == 2)
                    eventHandler->OnDisconnected(this, 2);
                else
                    eventHandler->OnConnected(this);
                continue;
            }
        }
        if (!TakePayload()) return;
    }
}

bool UdpNetConnection::TakePayload() {
    isBufferFull = false;
    // Guards the sizes below: buffLen - 1 cannot wrap around, and buffLen + 4 is at most 65,536.
    if (buffLen == 0 || buffLen > longestPayload) {
        EnetProxy::FreeData(buff);
        return true;
    }
    const auto payload = BufferHelper::GetBuffer(buffLen + 4);
    if (!payload) {
        isBufferFull = true;
        return false;
    }
    std::memcpy(payload->data(), buff, buffLen);
    EnetProxy::FreeData(buff);
    if (IsZipPackage(payload->data())) {
        std::string frame;
        try {
            frame = Utility::Utils::Decompress({reinterpret_cast<const char*>(payload->data()) + 1, buffLen - 1},
                                               longestFrame);
        } catch (const std::exception& error) {
            LogFault("a payload from the server was dropped: {}", error.what());
        }
        // The unpacked frame has its own memory, so the array can go back before the handler runs.
        // In the other branch the handler reads from the array itself, which is therefore released
        // afterwards.
        BufferHelper::ReleaseBuffer(payload);
        if (!frame.empty()) eventHandler->OnData(this, reinterpret_cast<const uint8_t*>(frame.data()), frame.size());
    } else {
        eventHandler->OnData(this, payload->data() + 1, buffLen - 1);
        BufferHelper::ReleaseBuffer(payload);
    }
    return true;
}

}  // namespace ZQ::Network
