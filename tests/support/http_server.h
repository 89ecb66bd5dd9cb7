#pragma once
#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

/// A small web server on the loopback address: serves a folder, and misbehaves on request. Everything from the first
/// '?' on is ignored for finding a file, and repeated slashes count as one; the log has the address as it was sent.
/// Threads: every call from any thread. Handlers run on the server's threads, several at a time.
/// Example:
///     HttpServer server(folder.path);
///     server.Script("/res/a.bundle", {.cutAfter = 100, .times = 2});   // the third try succeeds
///     Http::Send(HttpRequest(server.Address() + "/res/a.bundle"));
///     EXPECT_EQ(server.Count("/res/a.bundle"), 3);
struct HttpSeen {
    std::string method, target;  // target as sent, with its query
    std::string path;            // as used for finding a file
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;
    std::string Header(std::string_view name) const;  // capitals don't matter
};

struct HttpAnswer {
    int status = 0;                   // 0: 200 when there is a body or a file, else 404
    std::optional<std::string> body;  // instead of the folder's file
    std::vector<std::pair<std::string, std::string>> headers;
    double delay = 0;         // seconds before the first byte
    int64_t stallAfter = -1;  // falls silent after this many bytes of the body, with the connection open
    int64_t cutAfter = -1;    // closes the connection after this many bytes of the body
    bool noLength = false;    // the end of the connection ends the body
    int times = -1;           // applies to so many requests, then the folder answers again; -1 for all
};

class HttpServer {
public:
    /// Port 0 takes a free one. An empty folder serves nothing but scripted answers.
    explicit HttpServer(std::string folder = {}, int port = 0);
    ~HttpServer();
    HttpServer(const HttpServer&) = delete;

    int Port() const { return port; }  // 0 when it couldn't be opened
    std::string Address() const;       // "http://127.0.0.1:12345"

    void Script(const std::string& path, HttpAnswer answer);
    /// An empty path takes all that have no script of their own.
    void Handle(const std::string& path, std::function<HttpAnswer(const HttpSeen&)> handler);
    int Count(const std::string& path) const;  // requests for this path so far
    std::vector<HttpSeen> Log() const;         // all requests, in the order they came
    int MostAtOnce() const { return most; }    // requests that were being answered at the same time

private:
    void Accept();
    void Serve(int connection);
    bool Answer(int connection, const HttpSeen& seen);
    bool Send(int connection, std::string_view data);
    bool Pause(int connection, double seconds);

    std::string folder;
    int listener = -1, port = 0;
    int stop[2] = {-1, -1};  // a pipe; its closed end wakes every wait
    mutable std::mutex lock;
    std::condition_variable idle;
    std::map<std::string, HttpAnswer> scripts;
    std::map<std::string, std::function<HttpAnswer(const HttpSeen&)>> handlers;
    std::map<std::string, int> counts;
    std::vector<HttpSeen> log;
    int connections = 0;
    std::atomic<int> busy = 0, most = 0;
    std::thread thread;
};
