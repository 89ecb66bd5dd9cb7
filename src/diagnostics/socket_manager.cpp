#include "diagnostics/socket_manager.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;

namespace {
constexpr std::string_view greeting = "Glimora debug socket\r\n>";
constexpr size_t mostWaiting = 200;  // pieces; more are left with the system until the scripts have taken some

/// Closed by the thread that lets go of it last.
struct Connection {
    explicit Connection(int file) : file(file) {}
    ~Connection() { close(file); }
    Connection(const Connection&) = delete;
    const int file;
};

/// Without the beginning of a character whose end is still to come.
size_t WholeCharacters(std::string_view text) {
    for (size_t back = 1; back <= 3 && back <= text.size(); ++back) {
        const auto c = uint8_t(text[text.size() - back]);
        if (c < 0x80) break;
        if (c < 0xC0) continue;
        const size_t length = c >= 0xF0 ? 4 : c >= 0xE0 ? 3 : 2;
        return length > back ? text.size() - back : text.size();
    }
    return text.size();
}
}  // namespace

class SocketManager::Console {
public:
    Console(std::unique_ptr<Connection> listener, int port, std::vector<std::string> peers)
        : port(port), listener_(std::move(listener)), peers_(std::move(peers)) {
        if (pipe2(wake_, O_CLOEXEC | O_NONBLOCK) != 0) throw std::runtime_error(std::strerror(errno));
        thread_ = std::thread([this] { Serve(); });
    }
    ~Console() {
        ending_ = true;
        Wake();
        thread_.join();
        close(wake_[0]), close(wake_[1]);
    }

    /// None when no port is free.
    static std::unique_ptr<Console> Open(std::vector<std::string> peers) {
        for (int port = SOCKET_PORT; port <= 65535; ++port) {
            auto listener =
                std::make_unique<Connection>(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
            const int yes = 1;
            setsockopt(listener->file, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
            sockaddr_in place{};
            place.sin_family = AF_INET;
            place.sin_port = htons(uint16_t(port));
            place.sin_addr.s_addr = htonl(peers.empty() ? INADDR_LOOPBACK : INADDR_ANY);
            if (listener->file < 0) return nullptr;
            if (bind(listener->file, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0 &&
                listen(listener->file, 10) == 0)
                return std::make_unique<Console>(std::move(listener), port, std::move(peers));
        }
        return nullptr;
    }

    std::shared_ptr<Connection> Client() {
        std::lock_guard guard(lock_);
        return client_;
    }
    /// What has come since the last time: that a terminal has connected, and one piece of text.
    std::pair<bool, std::optional<std::string>> Take() {
        std::lock_guard guard(lock_);
        std::pair<bool, std::optional<std::string>> taken{std::exchange(connected_, false), std::nullopt};
        if (waiting_.empty()) return taken;
        taken.second = std::move(waiting_.front());
        waiting_.pop_front();
        if (waiting_.size() == mostWaiting - 1) Wake();
        return taken;
    }
    const int port;

private:
    void Wake() { [[maybe_unused]] ssize_t written = write(wake_[1], "", 1); }

    void Serve() {
        while (!ending_) {
            pollfd files[] = {{wake_[0], POLLIN, 0}, {listener_->file, POLLIN, 0}, {-1, POLLIN, 0}};
            {
                std::lock_guard guard(lock_);
                if (client_ && waiting_.size() < mostWaiting) files[2].fd = client_->file;
            }
            if (poll(files, 3, -1) < 0 && errno != EINTR) return;
            char rest[64];
            while (files[0].revents && read(wake_[0], rest, sizeof rest) > 0) {
            }
            if (files[2].revents) Receive();
            if (files[1].revents) Accept();
        }
    }

    void Accept() {
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const int file =
            accept4(listener_->file, reinterpret_cast<sockaddr*>(&from), &size, SOCK_CLOEXEC | SOCK_NONBLOCK);
        if (file < 0) {
            // Without a free place for it, it would be reported again at once.
            if (errno != EAGAIN && errno != EINTR) std::this_thread::sleep_for(std::chrono::milliseconds(100));
            return;
        }
        auto accepted = std::make_shared<Connection>(file);
        char address[INET_ADDRSTRLEN] = {};
        inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
        const bool here = (ntohl(from.sin_addr.s_addr) >> 24) == 127;
        if (!here && std::find(peers_.begin(), peers_.end(), address) == peers_.end()) return;
        send(file, greeting.data(), greeting.size(), MSG_NOSIGNAL);
        std::lock_guard guard(lock_);
        if (client_) shutdown(client_->file, SHUT_RDWR);
        client_ = std::move(accepted);
        begun_.clear();
        connected_ = true;
    }

    void Receive() {
        auto from = Client();
        char bytes[BUFF_SIZE];
        const ssize_t size = recv(from->file, bytes, sizeof bytes, 0);
        if (size < 0 && (errno == EAGAIN || errno == EINTR)) return;
        std::lock_guard guard(lock_);
        if (size <= 0) return client_.reset();
        begun_.append(bytes, size_t(size));
        const size_t whole = WholeCharacters(begun_);
        if (whole == 0) return;
        std::string text = begun_.substr(0, whole);
        begun_.erase(0, whole);
        waiting_.push_back(engine::IsUtf8(text) ? text : engine::Encode(engine::Decode(text)));
    }

    const std::unique_ptr<Connection> listener_;
    const std::vector<std::string> peers_;
    int wake_[2];  // a pipe
    std::atomic<bool> ending_ = false;
    std::string begun_;  // a character that is not whole yet

    std::mutex lock_;  // of what follows
    std::shared_ptr<Connection> client_;
    std::deque<std::string> waiting_;
    bool connected_ = false;

    std::thread thread_;
};

SocketManager::SocketManager() = default;
SocketManager::~SocketManager() = default;

void SocketManager::WhenCreated() {
    if (!PrefsUtil::GetBool("debugSocket")) return;
    std::vector<std::string> peers;
    for (auto& peer : engine::Split(PrefsUtil::GetString("debugSocketPeers"), ','))
        if (!engine::Trim(peer).empty()) peers.emplace_back(engine::Trim(peer));
    console_ = Console::Open(std::move(peers));
    if (console_)
        GameLog::Log(Format(">>>>Debug Socket connected!!!<<<< : {0}", console_->port));
    else
        GameLog::LogError(Format("the debug socket stays off: {0}", std::strerror(errno)));
}

void SocketManager::WhenDestroyed() {
    console_.reset();
}

int SocketManager::Port() const {
    return console_ ? console_->port : 0;
}

void SocketManager::EachFrame(float) {
    if (!console_) return;
    auto [connected, text] = console_->Take();
    if (connected) facade()->SendMessageCommand("SOCKET_CONNECT");
    if (text) facade()->SendMessageCommand("SOCKET_DATA", *text);
}

void SocketManager::SendString(const std::string& str) {
    auto client = console_ ? console_->Client() : nullptr;
    if (!client) return;
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    std::string_view left = str;
    while (!left.empty()) {
        const ssize_t sent = send(client->file, left.data(), left.size(), MSG_NOSIGNAL);
        if (sent >= 0) {
            left.remove_prefix(size_t(sent));
            continue;
        }
        if (errno == EINTR) continue;
        pollfd file{client->file, POLLOUT, 0};
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(limit - std::chrono::steady_clock::now());
        if (errno == EAGAIN && wait.count() > 0 && poll(&file, 1, int(wait.count())) != 0) continue;
        const std::string reason = errno == EAGAIN ? "it takes nothing" : std::strerror(errno);
        shutdown(client->file, SHUT_RDWR);
        throw engine::ScriptError("the terminal is closed: " + reason);
    }
}

DESCRIBE(SocketManager) {
    type.Base<Core::UIPage>();
    type.Summary("A text console into the running game, for developers.");
    type.Constant("SOCKET_PORT", SocketManager::SOCKET_PORT);
    type.Constant("BUFF_SIZE", SocketManager::BUFF_SIZE);
    type.Methods<&SocketManager::SendString>();
}
}  // namespace ZQ::Mgr
