#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/routine.h"

/// Requests to web servers, and to files by "file://" addresses, that run beside the game on one thread of their own.
/// Threads: any thread may send, ask and abort.
/// Errors: every request ends, sooner or later, as done; `Error` is then empty or says what went wrong.
/// Example:
///     HttpRequest request("http://127.0.0.1:8080/res/list.json?v=2");
///     request.stallSeconds = 30;
///     auto transfer = Http::Send(request);
///     ... each frame:  if (transfer->IsDone()) Use(transfer->Error().empty() ? transfer->Body() : "");
///     ... in a routine: auto arrival = Http::Arrival(transfer); co_await arrival;
namespace engine {

class HttpTransfer;

struct HttpPart {  // of a multipart form
    std::string name;
    std::string data;
    std::string file;      // sends this file's content in place of `data`
    std::string fileName;  // what the server is told; the name of `file` when empty
    std::string type;      // "image/png"
};

struct HttpRequest {
    HttpRequest() = default;
    explicit HttpRequest(std::string address, std::string method = "GET")
        : address(std::move(address)), method(std::move(method)) {}

    /// Sent as it stands: doubled slashes and question marks stay, only bytes that no address may hold are escaped.
    /// "file://" takes a plain path after it, with any number of slashes. In a game it leads into the folders of the game
    /// only, as does `saveTo`: scripts have set many an address.
    std::string address;
    std::string method = "GET";
    std::vector<std::pair<std::string, std::string>> headers;

    /// At most one of the three is sent.
    std::string body;
    std::vector<std::pair<std::string, std::string>> form;  // as application/x-www-form-urlencoded
    std::vector<HttpPart> parts;                            // as multipart/form-data

    /// Bytes wanted, both ends included; -1 leaves an end open.
    int64_t rangeFrom = -1, rangeTo = -1;

    /// The answer's body goes into this file instead of memory: written beside it, and put in its place when it is
    /// whole and as wanted, so that what is there stays until then. With `append` the body follows what is there, and
    /// what arrived stays when the transfer fails later; when a range was asked for and the server sends the whole
    /// instead, the file begins anew.
    std::string saveTo;
    bool append = false;

    /// What the body must be: its bytes, and its MD5 in 32 lower-case digits. More bytes end the transfer at once.
    int64_t wantedSize = -1;
    std::string wantedMd5;
    /// Of any body: a server could send for ever. 0: 256 MB in memory, any number in a file.
    int64_t mostBytes = 0;

    /// Further tries after a failure that may pass: no whole answer, not what was wanted, a server in trouble. The
    /// pause before the first is `retryPause` seconds; each is twice as long as the last one, up to `longestPause`.
    int retries = 0;
    double retryPause = 0.5, longestPause = 8;

    /// Limits in seconds of real time, 0 for none: for everything; until the answer's headers are there; between two
    /// pieces of its body. Waiting for a free place doesn't count.
    double totalSeconds = 0, answerSeconds = 0, stallSeconds = 0;
    int redirects = 10;
    bool useProxy = true;  // the system's, from its environment variables

    /// Hears of each piece of the body, on the transfer thread, where it must be quick. The answer is a pause in
    /// seconds for this transfer alone; nothing is read from the server meanwhile.
    std::function<double(HttpTransfer&)> progress;

    /// Called once when all is over, aborted or not: inside `Http::Collect`, or at once on the transfer thread, where
    /// it must be quick.
    std::function<void(HttpTransfer&)> done;
    bool doneOnTransferThread = false;
};

enum class HttpFault {
    None,
    Network,  // no whole answer: address, connection, certificate, time-out
    Status,   // the server answered with a status from 400 on
    Server,   // with one from 500 on: the trouble is its own. 511 isn't one: the network wants a login first
    File,     // `saveTo` couldn't be written
    Content,  // it came whole, and isn't what was wanted
    Aborted
};

/// One sent request. It goes on without its `Ptr`s.
class HttpTransfer {
public:
    explicit HttpTransfer(HttpRequest request) : request(std::move(request)) {}
    const HttpRequest request;

    bool IsDone() const { return done_.load(std::memory_order_acquire); }
    /// 0 to 1 of the answer's body; 0 while its length is unknown, 1 when done.
    float Progress() const;
    int64_t Received() const { return received_; }  // bytes of the body so far
    int64_t Length() const { return length_; }      // of the whole body; -1 when unknown
    int Tries() const { return tries_; }            // begun so far
    /// The transfer is done soon after, unless it was already.
    void Abort();

    /// All below are empty before the transfer is done.
    HttpFault Fault() const { return IsDone() ? fault_ : HttpFault::None; }
    /// For a status the server's own line, "HTTP/1.1 404 Not Found".
    const std::string& Error() const;
    int Status() const { return IsDone() ? status_ : 0; }  // 0 without an answer, and for files
    const std::string& StatusText() const;                 // "Not Found"
    const std::vector<std::pair<std::string, std::string>>& Headers() const;
    std::string Header(std::string_view name) const;  // capitals don't matter; empty when absent
    const std::string& Body() const;                  // also of an answer that is an error

private:
    friend class HttpThread;
    std::atomic<bool> done_ = false, aborted_ = false;
    std::atomic<int64_t> received_ = 0, length_ = -1;
    std::atomic<int> tries_ = 0;
    HttpFault fault_ = HttpFault::None;
    int status_ = 0;
    std::string error_, statusText_, body_, refusal_;
    std::vector<std::pair<std::string, std::string>> headers_;
};

class Http {
public:
    static std::shared_ptr<HttpTransfer> Send(HttpRequest request);
    /// What a routine waits for: over as soon as the transfer is done.
    static Ptr<Steppable> Arrival(std::shared_ptr<HttpTransfer> transfer);
    /// Runs the `done` calls of what ended since the last time, in that order. The main thread calls it once a frame.
    static void Collect();
    /// Transfers that are not done, or whose `done` call is still to come.
    static int Open();
    /// How many run at the same time (32); the others wait in order.
    static void SetParallel(int count);

    /// For parts of an address: "a b/ä" becomes "a%20b%2F%C3%A4".
    static std::string Escape(std::string_view text);
};
}  // namespace engine
