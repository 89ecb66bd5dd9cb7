/*
 * Answers HTTP requests with one thread that accepts connections and a detached thread for each
 * connection. Serve cuts requests out of the byte stream and hands them to Answer, which picks a
 * script, a handler or a file and sends the result, with faults if wanted. One lock guards the
 * scripts, handlers, counts, log and number of connections. Waits on a socket also watch the stop
 * pipe, which is how the destructor ends them.
 */
#include "support/http_server.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>

#include "engine/base/files.h"
#include "engine/base/text.h"

namespace {
// Cuts the query before decoding, so an encoded question mark stays part of the path. A decoded
// slash merges with its neighbour like a plain one, and a '%' without two hex digits is kept as it
// is. "/a%20b//c?x=1" gives "/a b/c".
std::string FilePath(std::string_view target) {
    target = target.substr(0, target.find('?'));
    std::string path;
    for (size_t i = 0; i < target.size(); ++i) {
        char c = target[i];
        int high, low;
        auto digit = [](char d) {
            // Setting bit 32 turns capitals into small letters, so 'F' and 'f' both give 15; other
            // characters give -1.
            return d >= '0' && d <= '9' ? d - '0' : (d | 32) >= 'a' && (d | 32) <= 'f' ? (d | 32) - 'a' + 10 : -1;
        };
        if (c == '%' && i + 2 < target.size() && (high = digit(target[i + 1])) >= 0 &&
            (low = digit(target[i + 2])) >= 0) {
            c = char(high * 16 + low);
            i += 2;
        }
        if (c != '/' || !path.ends_with('/')) path += c;
    }
    return path;
}

const char* Reason(int status) {
    switch (status) {
        case 200:
            return "OK";
        case 206:
            return "Partial Content";
        case 301:
            return "Moved Permanently";
        case 302:
            return "Found";
        case 403:
            return "Forbidden";
        case 404:
            return "Not Found";
        case 416:
            return "Range Not Satisfiable";
        case 500:
            return "Internal Server Error";
        case 503:
            return "Service Unavailable";
        default:
            return "Status";
    }
}
}  // namespace

std::string HttpSeen::Header(std::string_view name) const {
    for (auto& [key, value] : headers)
        if (engine::EqualNoCase(key, name)) return value;
    return {};
}

HttpServer::HttpServer(std::string folder, int wanted) : folder(std::move(folder)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(wanted));
    socklen_t size = sizeof address;
    int on = 1;
    listener = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ::setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    // With port 0 the system chooses one, and getsockname reads it back. If a step fails, `port`
    // stays 0 and no thread starts.
    if (::bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || ::listen(listener, 128) != 0 ||
        ::getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size) != 0 || ::pipe2(stop, O_CLOEXEC) != 0)
        return;
    port = ntohs(address.sin_port);
    thread = std::thread([this] { Accept(); });
}

HttpServer::~HttpServer() {
    // Closing the write end makes the read end report a hang-up to every poll at once. The
    // accepting thread is joined first, so that no connection can be added while the count runs
    // down to zero. The detached threads use this object, so it has to outlive them.
    if (stop[1] >= 0) ::close(stop[1]);
    if (thread.joinable()) thread.join();
    std::unique_lock guard(lock);
    idle.wait(guard, [&] { return connections == 0; });
    if (stop[0] >= 0) ::close(stop[0]);
    if (listener >= 0) ::close(listener);
}

std::string HttpServer::Address() const {
    return engine::Print("http://127.0.0.1:{}", port);
}

void HttpServer::Script(const std::string& path, HttpAnswer answer) {
    std::lock_guard guard(lock);
    // Script and Handle each remove the other's entry for the path, so the latest call decides.
    handlers.erase(path);
    scripts[path] = std::move(answer);
}

void HttpServer::Handle(const std::string& path, std::function<HttpAnswer(const HttpSeen&)> handler) {
    std::lock_guard guard(lock);
    scripts.erase(path);
    handlers[path] = std::move(handler);
}

int HttpServer::Count(const std::string& path) const {
    std::lock_guard guard(lock);
    auto found = counts.find(path);
    return found == counts.end() ? 0 : found->second;
}

std::vector<HttpSeen> HttpServer::Log() const {
    std::lock_guard guard(lock);
    return log;
}

void HttpServer::Accept() {
    for (;;) {
        pollfd waits[2] = {{listener, POLLIN, 0}, {stop[0], POLLIN, 0}};
        if (::poll(waits, 2, -1) < 0 && errno != EINTR) return;
        if (waits[1].revents) return;
        int connection = ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection < 0) continue;
        int on = 1;
        ::setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        {
            // Counted before the thread starts; otherwise the destructor could see zero while a
            // thread is about to use the server.
            std::lock_guard guard(lock);
            ++connections;
        }
        std::thread([this, connection] {
            Serve(connection);
            ::close(connection);
            // Notifying under the lock keeps the destructor, which needs it to leave its wait,
            // from destroying `idle` during the call.
            std::lock_guard guard(lock);
            --connections;
            idle.notify_all();
        }).detach();
    }
}

// Waits while the other side stays; false when it or the server went. Ends early when something arrives.
bool HttpServer::Pause(int connection, double seconds) {
    auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    for (;;) {
        double left = std::chrono::duration<double>(end - std::chrono::steady_clock::now()).count();
        if (left <= 0) return true;
        // A single poll lasts at most about 1000 seconds, which keeps the milliseconds within an
        // int; the loop does the rest. The added millisecond rounds up, so 0.4 ms left waits 1 ms
        // instead of spinning with a timeout of 0.
        pollfd waits[2] = {{connection, POLLRDHUP, 0}, {stop[0], POLLIN, 0}};
        ::poll(waits, 2, int(std::min(left, 1000.0) * 1000) + 1);
        if (waits[0].revents || waits[1].revents) return false;
    }
}

bool HttpServer::Send(int connection, std::string_view data) {
    while (!data.empty()) {
        pollfd waits[2] = {{connection, POLLOUT, 0}, {stop[0], POLLIN, 0}};
        if (::poll(waits, 2, -1) < 0 && errno == EINTR) continue;
        if (waits[1].revents) return false;
        // May take only part of the data; the loop sends the rest. Without MSG_NOSIGNAL, a client
        // that has gone would end the process with SIGPIPE.
        ssize_t count = ::send(connection, data.data(), data.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (count < 0 && (errno == EINTR || errno == EAGAIN)) continue;
        if (count <= 0) return false;
        data.remove_prefix(size_t(count));
    }
    return true;
}

// Keeps serving requests on one connection until Answer returns false, the input ends or the
// server stops. Bytes beyond the current request stay in `input` and begin the next one.
void HttpServer::Serve(int connection) {
    std::string input;
    auto more = [&] {
        pollfd waits[2] = {{connection, POLLIN, 0}, {stop[0], POLLIN, 0}};
        if (::poll(waits, 2, -1) < 0 && errno != EINTR) return false;
        if (waits[1].revents) return false;
        char piece[1 << 16];
        ssize_t count = ::recv(connection, piece, sizeof piece, 0);
        if (count <= 0) return false;
        input.append(piece, size_t(count));
        return true;
    };
    for (;;) {
        size_t end;
        while ((end = input.find("\r\n\r\n")) == std::string::npos)
            if (input.size() > 1 << 20 || !more()) return;
        HttpSeen seen;
        auto lines = engine::Split(std::string_view(input).substr(0, end), '\n');
        auto words = engine::Split(engine::Trim(lines[0]), ' ');
        if (words.size() != 3) return;
        seen.method = words[0];
        seen.target = words[1];
        seen.path = FilePath(words[1]);
        for (size_t i = 1; i < lines.size(); ++i)
            if (auto colon = lines[i].find(':'); colon != std::string::npos)
                seen.headers.emplace_back(lines[i].substr(0, colon), engine::Trim(lines[i]).substr(colon + 1));
        for (auto& header : seen.headers) header.second = engine::Trim(header.second);
        int64_t length = 0;
        engine::Parse(seen.Header("Content-Length"), length);
        input.erase(0, end + 4);
        // Part of the body may have arrived together with the headers, so only what is lacking is
        // read.
        while (int64_t(input.size()) < length)
            if (!more()) return;
        seen.body = input.substr(0, size_t(length));
        input.erase(0, size_t(length));
        int now = ++busy;
        // Raises `most` to `now` without a lock. A failed exchange reloads `old`, and the loop
        // ends once another thread has stored at least as much.
        for (int old = most; old < now && !most.compare_exchange_weak(old, now);) {
        }
        bool goesOn = Answer(connection, seen);
        --busy;
        if (!goesOn) return;
    }
}

bool HttpServer::Answer(int connection, const HttpSeen& seen) {
    HttpAnswer answer;
    std::function<HttpAnswer(const HttpSeen&)> handler;
    {
        std::lock_guard guard(lock);
        log.push_back(seen);
        ++counts[seen.path];
        // A script with uses left comes first, then the path's handler, then the one for the empty
        // path. With times = 2 the count goes 2, 1, 0, and the third request passes the script by.
        if (auto found = scripts.find(seen.path); found != scripts.end() && found->second.times != 0) {
            if (found->second.times > 0) --found->second.times;
            answer = found->second;
        } else if (auto other = handlers.find(seen.path); other != handlers.end()) {
            handler = other->second;
        } else if (auto all = handlers.find(""); all != handlers.end()) {
            handler = all->second;
        }
    }
    // Runs on a copy and outside the lock, so a handler may call Count or Log without a deadlock.
    if (handler) answer = handler(seen);
    if (answer.delay > 0 && !Pause(connection, answer.delay)) return false;

    if (!answer.body && !folder.empty() && answer.status < 300) {
        // Drops the leading slash; the min keeps substr from throwing when the path is empty.
        std::string name = seen.path.substr(std::min<size_t>(1, seen.path.size()));
        if (auto path = engine::SafeJoin(folder, name)) answer.body = engine::ReadFile(*path);
    }
    int status = answer.status ? answer.status : answer.body ? 200 : 404;
    std::string body = answer.body.value_or(status >= 400 ? engine::Print("{} {}", status, Reason(status)) : "");
    std::string head;
    // Ranges apply to plain 200 answers only. For a body of 10 bytes, "bytes=4-" and "bytes=4-20"
    // both give bytes 4 to 9, six in all, while "bytes=10-" starts past the end and gives 416.
    if (std::string range = seen.Header("Range"); status == 200 && !answer.noLength && range.starts_with("bytes=")) {
        auto ends = engine::Split(std::string_view(range).substr(6), '-');
        int64_t from = 0, to = int64_t(body.size()) - 1, wanted;
        engine::Parse(ends[0], from);
        if (ends.size() > 1 && engine::Parse(ends[1], wanted)) to = std::min(to, wanted);
        if (from > to) {
            status = 416;
            head = engine::Print("Content-Range: bytes */{}\r\n", body.size());
            body.clear();
        } else {
            status = 206;
            head = engine::Print("Content-Range: bytes {}-{}/{}\r\n", from, to, body.size());
            body = body.substr(size_t(from), size_t(to - from + 1));
        }
    }
    head = engine::Print("HTTP/1.1 {} {}\r\n", status, Reason(status)) + head;
    for (auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
    bool goesOn = !answer.noLength && answer.cutAfter < 0 && answer.stallAfter < 0;
    // Gives the full size even when the body will be cut or stalled, so that the client can tell
    // that bytes are lacking.
    if (!answer.noLength) head += engine::Print("Content-Length: {}\r\n", body.size());
    if (!goesOn) head += "Connection: close\r\n";
    if (!Send(connection, head + "\r\n")) return false;
    if (seen.method == "HEAD") return goesOn;
    // cutAfter wins when both are set.
    int64_t stopAt = answer.cutAfter >= 0 ? answer.cutAfter : answer.stallAfter;
    if (stopAt >= 0) body.resize(std::min(body.size(), size_t(stopAt)));
    if (!Send(connection, body)) return false;
    // Holds the connection open for up to an hour, or until the client leaves or the server stops.
    if (answer.stallAfter >= 0 && answer.cutAfter < 0) Pause(connection, 3600);
    return goesOn;
}
