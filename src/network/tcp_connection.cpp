/*
 * Carries frames over one nonblocking TCP socket. ConnectServer starts a lookup, UseAddress turns
 * its answer into a connecting socket, and repeated OnUpdate calls notice when the connect is
 * done, send what waits and pass received bytes through cutter_ to the handler. Each call works on
 * its own reference to the socket, so a Close in between cannot take the descriptor away from it.
 * Losses found while sending or receiving go to OnSocketClose, which reports only for the socket
 * that is still current.
 */
#include "network/tcp_connection.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <vector>

#include "network/detail/log.h"
#include "network/socket_error.h"

namespace ZQ::Network {

struct TcpNetConnection::Socket {
    Socket(int descriptor, std::string address) : descriptor(descriptor), address(std::move(address)) {}
    ~Socket() { close(descriptor); }

    /// Whether the connect has succeeded; a failed one is logged when it is first seen.
    bool Connected() {
        // A finished connect needs no lock, since state never goes back to 0.
        if (state == 1) return true;
        std::lock_guard hold(lock);
        if (state != 0) return state == 1;
        // With a timeout of 0 poll only asks. The socket becomes writable when the connect ends,
        // well or badly, so SO_ERROR has to tell which. Reading SO_ERROR also clears it, hence the
        // result is kept in state.
        pollfd wait{descriptor, POLLOUT, 0};
        if (poll(&wait, 1, 0) <= 0) return false;
        int error = 0;
        socklen_t size = sizeof error;
        getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &error, &size);
        state = error ? 2 : 1;
        if (error) LogFault("{}: no server answers at {}", SocketErrorOf(error).name, address);
        return error == 0;
    }

    /// Sends what still waits, then these bytes; returns an errno value, 0 when all is sent or kept.
    int Send(const uint8_t* data, size_t length) {
        // Held for the whole call, so that messages from two threads cannot mix their bytes in the
        // stream.
        std::lock_guard hold(lock);
        while (sent < unsent.size()) {
            // MSG_NOSIGNAL turns a write to a broken connection into the error EPIPE; otherwise
            // SIGPIPE would by default end the process.
            const ssize_t done =
                send(descriptor, unsent.data() + sent, unsent.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
            if (done < 0 && errno == EINTR) continue;
            if (done < 0 && errno != EAGAIN) return errno;
            if (done < 0) break;
            sent += size_t(done);
        }
        if (sent == unsent.size()) {
            unsent.clear();
            sent = 0;
            // New bytes go straight to the socket only when nothing older waits, or they would
            // overtake it.
            while (length > 0) {
                const ssize_t done = send(descriptor, data, length, MSG_NOSIGNAL | MSG_DONTWAIT);
                if (done < 0 && errno == EINTR) continue;
                if (done < 0 && errno != EAGAIN) return errno;
                if (done < 0) break;
                data += done;
                length -= size_t(done);
            }
        }
        if (length == 0) return 0;
        // Only bytes still to be sent count: with 4,194,000 waiting, 304 more just fit and 305
        // give ENOBUFS. Part of the message may have left by then, so the caller has to end the
        // connection.
        if (unsent.size() - sent + length > longestUnsent) return ENOBUFS;
        // Drops the part that has left: of 1,000 bytes with 600 sent, 400 stay, and 50 new ones
        // make 450 with sent back at 0.
        unsent.erase(unsent.begin(), unsent.begin() + ptrdiff_t(sent));
        sent = 0;
        unsent.insert(unsent.end(), data, data + length);
        return 0;
    }

    const int descriptor;
    const std::string address;  // as the scripts gave it
    std::atomic<int> state{0};  // 0 connecting, 1 connected, 2 refused
    std::mutex lock;
    std::vector<uint8_t> unsent;
    size_t sent = 0;  // bytes of `unsent` that have left
};

TcpNetConnection::TcpNetConnection(INetworkEventHandler* handler) : eventHandler(handler) {}

TcpNetConnection::~TcpNetConnection() = default;

std::shared_ptr<TcpNetConnection::Socket> TcpNetConnection::CurrentSocket() {
    std::lock_guard hold(socketLock_);
    return socket;
}

// Close and UseAddress lock socketLock_ themselves and a std::mutex cannot be locked twice by one
// thread, so both calls stay outside the locked block. A bad port still ends the previous
// connection.
void TcpNetConnection::ConnectServer(const std::string& ip, uint32_t port) {
    Close();
    if (port == 0 || port > 65535) {
        LogFault("no connection to {}: {} is no port", ip, port);
        return;
    }
    auto fresh = std::make_unique<Lookup>(ip, port, SOCK_STREAM);
    {
        std::lock_guard hold(socketLock_);
        lookup_ = std::move(fresh);
        host_ = ip;
        hostPort_ = port;
    }
    UseAddress();
}

void TcpNetConnection::UseAddress() {
    std::lock_guard hold(socketLock_);
    if (!lookup_ || !lookup_->IsDone()) return;
    // Moved out under the lock, so one call alone uses the answer and later ones return above.
    const std::unique_ptr<Lookup> done = std::move(lookup_);
    const addrinfo* found = done->Address();
    if (!found) {
        LogFault("{}: {}", host_, gai_strerror(done->Error()));
        return;
    }
    const bool isIp4 = found->ai_family == AF_INET;
    char text[INET6_ADDRSTRLEN] = "", parsed[sizeof(in6_addr)];
    getnameinfo(found->ai_addr, found->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    const bool isIp = inet_pton(AF_INET, host_.c_str(), parsed) == 1 || inet_pton(AF_INET6, host_.c_str(), parsed) == 1;
    LogLine("ConnectServer ip:{} port:{} isIp:{}  mIsInIp4：{} ipAddress:{}", host_, hostPort_, isIp ? "True" : "False",
            isIp4 ? "True" : "False", text);

    const int descriptor = ::socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_TCP);
    if (descriptor < 0) {
        LogFault("{}", SocketErrorOf(errno).name);
        return;
    }
    // From here the Socket owns the descriptor, so the return after a failed connect closes it.
    auto fresh = std::make_shared<Socket>(descriptor, engine::Print("{}:{}", host_, hostPort_));
    const int on = 1;
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    // EINPROGRESS is the normal answer of a nonblocking connect; Connected() learns the result
    // later.
    if (connect(descriptor, found->ai_addr, found->ai_addrlen) != 0 && errno != EINPROGRESS) {
        LogFault("{}", SocketErrorOf(errno).name);
        return;
    }
    notifyConnected = true;
    socket = std::move(fresh);
}

bool TcpNetConnection::HasConnected() {
    const auto current = CurrentSocket();
    return current && current->Connected();
}

void TcpNetConnection::Close() {
    LogLine("socket Close!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
    std::lock_guard hold(socketLock_);
    // shutdown stops the traffic but keeps the descriptor number taken until ~Socket, so another
    // thread still using it cannot hit a newly opened file. What waits in unsent is dropped, and
    // the handler isn't told.
    if (socket) shutdown(socket->descriptor, SHUT_RDWR);
    socket = nullptr;
    lookup_ = nullptr;
}

void TcpNetConnection::OnSocketClose(const std::shared_ptr<Socket>& lost, int32_t error) {
    {
        std::lock_guard hold(socketLock_);
        if (socket != lost) return;
        shutdown(socket->descriptor, SHUT_RDWR);
        socket = nullptr;
    }
    // Called after the lock is released, so that the handler can call Close or HasConnected from
    // here without a deadlock.
    eventHandler->OnDisconnected(this, error);
}

void TcpNetConnection::SendDataReliable(const uint8_t* buffer, size_t length) {
    const auto current = CurrentSocket();
    if (!current || !current->Connected()) return;
    if (const int error = current->Send(buffer, length)) OnSocketClose(current, SocketErrorOf(error).code);
}

void TcpNetConnection::OnUpdate() {
    UseAddress();
    for (;;) {
        const auto current = CurrentSocket();
        if (!current || !current->Connected()) return;
        if (notifyConnected.exchange(false)) {
            eventHandler->OnConnected(this);
            return;
        }
        if (const int error = current->Send(nullptr, 0)) return OnSocketClose(current, SocketErrorOf(error).code);

        // Asked before reading: bytes not wanted yet stay in the kernel, whose full buffer makes
        // TCP slow the server down.
        if (!eventHandler->WantsData()) return;
        const auto room = cutter_.Room();
        const ssize_t received = recv(current->descriptor, room.data(), room.size(), MSG_DONTWAIT);
        if (received < 0) {
            if (errno == EINTR) continue;
            if (errno != EAGAIN) OnSocketClose(current, SocketErrorOf(errno).code);
            return;
        }
        if (received == 0) {
            if (!cutter_.HoldsPart()) return;
            LogFault("the server closed the connection in the middle of a frame");
            return OnSocketClose(current, SocketErrorOf(ECONNRESET).code);
        }
        cutter_.Commit(size_t(received));
        // If the handler itself closed the connection during the cut, OnSocketClose finds that
        // current is no longer the socket and reports nothing.
        if (!OnReceivedData(current)) return OnSocketClose(current, SocketErrorOf(EMSGSIZE).code);
    }
}

bool TcpNetConnection::OnReceivedData(const std::shared_ptr<Socket>& from) {
    return cutter_.Cut([&](const uint8_t* frame, size_t length) {
        eventHandler->OnData(this, frame, length);
        return CurrentSocket() == from;  // it may have been closed meanwhile
    });
}

}  // namespace ZQ::Network
