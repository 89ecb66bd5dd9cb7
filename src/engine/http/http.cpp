#include "engine/http/http.h"

#include <curl/curl.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/script/limits.h"
#include "engine/script/script_ref.h"

namespace engine {
namespace {
using Clock = std::chrono::steady_clock;

// Negative for a moment still to come, so -Since(when) is the number of seconds left until then.
double Since(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// Takes an unsigned char, as a negative one would index before the digits: 0x2F becomes "%2F".
void AppendEscaped(std::string& out, unsigned char c) {
    out += '%';
    out += "0123456789ABCDEF"[c >> 4];
    out += "0123456789ABCDEF"[c & 15];
}

/// Of an address that was escaped as a browser does.
std::string Unescaped(const std::string& path) {
    int length = 0;
    char* plain = curl_easy_unescape(nullptr, path.c_str(), int(path.size()), &length);
    std::string out = plain ? plain : "";
    curl_free(plain);
    return out;
}
// Escapes only spaces, control characters and bytes beyond ASCII. A '%' stays, so what was escaped
// already isn't escaped twice: "a b%20c" becomes "a%20b%20c".
std::string SendableAddress(std::string_view address) {
    std::string out;
    for (unsigned char c : address) {
        if (c <= 0x20 || c >= 0x7F)
            AppendEscaped(out, c);
        else
            out += char(c);
    }
    return out;
}

// The first header of that name in any case of letters; empty when there is none.
std::string FindHeader(const std::vector<std::pair<std::string, std::string>>& headers, std::string_view name) {
    for (auto& [key, value] : headers)
        if (EqualNoCase(key, name)) return value;
    return {};
}

// For servers that leave the reason out of the status line.
const char* UsualReason(int status) {
    switch (status) {
        case 400:
            return "Bad Request";
        case 401:
            return "Unauthorized";
        case 403:
            return "Forbidden";
        case 404:
            return "Not Found";
        case 405:
            return "Method Not Allowed";
        case 408:
            return "Request Timeout";
        case 413:
            return "Content Too Large";
        case 416:
            return "Range Not Satisfiable";
        case 429:
            return "Too Many Requests";
        case 500:
            return "Internal Server Error";
        case 502:
            return "Bad Gateway";
        case 503:
            return "Service Unavailable";
        case 504:
            return "Gateway Timeout";
        default:
            // Codes without a case get a general reason: 418 "Client Error", 507 "Server Error".
            // Below 400 there is none.
            return status < 400 ? "" : status < 500 ? "Client Error" : "Server Error";
    }
}
}  // namespace

// Owns the thread and the multi handle. A transfer sits in at most one of waiting_, works_,
// resting_ and ended_, and each of them shares its ownership, so it lives on when the sender lets
// go of it.
class HttpThread {
public:
    // One try of a transfer, made anew for each retry. libcurl keeps raw pointers to it and to its
    // buffers, so it is held by unique_ptr and doesn't move when works_ grows.
    struct Work {
        std::shared_ptr<HttpTransfer> transfer;
        CURL* easy = nullptr;
        curl_slist* headers = nullptr;
        curl_mime* mime = nullptr;
        // libcurl doesn't copy the POST fields, so the escaped form is kept here until the handle
        // is gone.
        std::string form;
        char message[CURL_ERROR_SIZE] = "";
        std::string statusLine;
        int status = 0;  // of the answer that is arriving; redirects have several
        int source = -1, target = -1;
        int64_t wanted = 0;  // bytes still to read from the source
        // Set when the headers of the final answer are in; from then on Rest applies the stall
        // limit instead of the answer limit.
        bool answered = false;
        std::string trouble;  // a reason of our own that ended the transfer
        HttpFault troubleKind = HttpFault::Network;
        // The total and answer limits count from start, the stall limit from last, which moves
        // with each piece of data.
        Clock::time_point start, last;
        Clock::time_point pausedTill;  // its receiver asked for a pause
        bool paused = false;

        // A download grows in "name.part" and gets its real name in Finish once it is checked, so
        // a broken one doesn't replace the old file. Appending writes straight into the file
        // itself.
        std::string TargetPath() const {
            auto& request = transfer->request;
            return request.append ? request.saveTo : request.saveTo + ".part";
        }

        ~Work() {
            // The easy handle goes first, as it still refers to the mime parts and the header
            // list.
            if (easy) curl_easy_cleanup(easy);
            if (mime) curl_mime_free(mime);
            curl_slist_free_all(headers);
            if (source >= 0) ::close(source);
            if (target >= 0) ::close(target);
        }
    };

    HttpThread() {
        // libcurl and the multi handle must be ready before the thread starts, for Run uses them
        // at once.
        curl_global_init(CURL_GLOBAL_ALL);
        multi_ = curl_multi_init();
        thread_ = std::thread([this] { Run(); });
    }

    void Send(std::shared_ptr<HttpTransfer> transfer) {
        // Worked out on the sender's thread; Begin turns it into the trouble of the transfer.
        transfer->refusal_ = Refusal(transfer->request);
        {
            std::lock_guard guard(lock_);
            ++open;
            if (!stopping_) {
                waiting_.push_back(std::move(transfer));
                // Null now means queued. After Stop nobody would take it from the queue, so then
                // it stays set and is ended below, outside the lock that End may take itself.
                transfer = nullptr;
            }
        }
        if (transfer)
            End(transfer, HttpFault::Aborted, "the program is ending");
        else
            curl_multi_wakeup(multi_);
    }

    // Calls the receivers on the caller's thread. The list is swapped out first, so a receiver may
    // send new requests without meeting a held lock; what ends meanwhile waits for the next call.
    void Collect() {
        std::vector<std::shared_ptr<HttpTransfer>> batch;
        {
            std::lock_guard guard(lock_);
            batch.swap(ended_);
        }
        for (auto& transfer : batch) {
            Tell(*transfer);
            // Counted down after the receiver has returned, so open at 0 means that no receiver is
            // still to be called.
            --open;
        }
    }

    // Blocks until Run has ended everything it holds. Transfers whose receivers wait for Collect
    // stay in ended_. A second call finds nothing to join.
    void Stop() {
        {
            std::lock_guard guard(lock_);
            stopping_ = true;
        }
        curl_multi_wakeup(multi_);
        if (thread_.joinable()) thread_.join();
    }

    // May be called from any thread. A wake that comes before the poll isn't lost; it makes the
    // next poll return at once.
    void Wake() { curl_multi_wakeup(multi_); }

    // How many transfers aren't finished with yet, and how many may run at once. Both are atomic,
    // as other threads read or set them without the lock.
    std::atomic<int> open = 0, parallel = 32;

private:
    // Each turn drops aborted transfers, starts waiting ones, lets libcurl work, reads a piece of
    // each local file, checks the limits, and then sleeps until the nearest deadline, network
    // activity or a wake. Receivers on this thread hold up all transfers while they run.
    void Run() {
        for (;;) {
            // Gathered under the lock but ended after it, since End may lock too and its receiver
            // may call Send.
            std::vector<std::shared_ptr<HttpTransfer>> dropped;
            {
                std::lock_guard guard(lock_);
                if (stopping_) break;
                std::erase_if(waiting_, [&](auto& transfer) {
                    if (transfer->aborted_) dropped.push_back(transfer);
                    return transfer->aborted_.load();
                });
            }
            for (auto& transfer : dropped) End(transfer, HttpFault::Aborted, "aborted");
            CallBackRetries();
            while (int(works_.size()) < parallel) {
                std::shared_ptr<HttpTransfer> next;
                {
                    std::lock_guard guard(lock_);
                    // The first one whose file isn't being written now, so a blocked transfer
                    // doesn't hold up those behind it.
                    auto free = std::ranges::find_if(waiting_, [&](auto& transfer) { return !IsTarget(*transfer); });
                    if (free == waiting_.end()) break;
                    next = std::move(*free);
                    waiting_.erase(free);
                }
                Begin(std::move(next));
            }

            int running = 0;
            curl_multi_perform(multi_, &running);
            int left = 0;
            while (CURLMsg* message = curl_multi_info_read(multi_, &left)) {
                if (message->msg != CURLMSG_DONE) continue;
                // Read before Finish, which removes the handle and with it the message.
                CURLcode code = message->data.result;
                auto work = std::find_if(works_.begin(), works_.end(),
                                         [&](auto& w) { return w->easy == message->easy_handle; });
                if (work != works_.end()) Finish(work - works_.begin(), code);
            }
            bool reading = false;
            // Backwards, as Finish erases the entry and shifts those after it, which have had
            // their turn. One piece per file and turn lets the network transfers go on in between.
            for (size_t i = works_.size(); i-- > 0;) {
                Work& work = *works_[i];
                GoOnWhenRested(work);
                if (work.source >= 0 && !work.paused) {
                    reading = true;
                    if (ReadPiece(work)) Finish(i, CURLE_OK);
                }
            }
            // Files are ready at any time, so there is no sleep while one is being read; otherwise
            // a minute at most.
            double wait = reading ? 0 : 60;
            for (size_t i = works_.size(); i-- > 0;) {
                double rest = Rest(*works_[i]);
                // Also catches trouble that came up while a paused transfer went on in
                // GoOnWhenRested.
                if (!works_[i]->trouble.empty())
                    Finish(i, CURLE_ABORTED_BY_CALLBACK);
                else
                    wait = std::min(wait, rest);
            }
            for (auto& [when, transfer] : resting_) wait = std::min(wait, -Since(when));
            {
                std::lock_guard guard(lock_);
                // A place and a transfer to fill it: go round at once. One that waits for its file
                // doesn't count, or the loop would spin until the other has ended.
                if (int(works_.size()) < parallel &&
                    std::ranges::any_of(waiting_, [&](auto& transfer) { return !IsTarget(*transfer); }))
                    wait = 0;
            }
            // The added millisecond rounds up: 0.0004 s would become 0 ms and keep the loop busy
            // until the deadline; now it is 1 ms.
            curl_multi_poll(multi_, nullptr, 0, int(std::max(0.0, wait) * 1000 + (wait > 0)), nullptr);
        }
        while (!works_.empty()) {
            works_.back()->trouble = "the program is ending";
            // Aborted isn't tried again, so Finish ends these for good and resting_ gets nothing
            // new.
            works_.back()->troubleKind = HttpFault::Aborted;
            Finish(works_.size() - 1, CURLE_ABORTED_BY_CALLBACK);
        }
        std::deque<std::shared_ptr<HttpTransfer>> rest;
        {
            // From here on nothing is added to waiting_, because Send looks at stopping_ under
            // this same lock.
            std::lock_guard guard(lock_);
            rest.swap(waiting_);
        }
        for (auto& [when, transfer] : std::exchange(resting_, {})) rest.push_back(transfer);
        for (auto& transfer : rest) End(transfer, HttpFault::Aborted, "the program is ending");
    }

    // Two requests for one file follow one another.
    bool IsTarget(const HttpTransfer& transfer) const {
        auto& saveTo = transfer.request.saveTo;
        return !saveTo.empty() &&
               std::ranges::any_of(works_, [&](auto& work) { return work->transfer->request.saveTo == saveTo; });
    }

    // Puts failed transfers whose pause is over back in front.
    void CallBackRetries() {
        // Going backwards and pushing to the front keeps the order: of A and B, B goes first and
        // then A before it. An aborted one comes back without waiting out its pause.
        for (size_t i = resting_.size(); i-- > 0;) {
            auto& [when, transfer] = resting_[i];
            if (Clock::now() < when && !transfer->aborted_) continue;
            std::lock_guard guard(lock_);
            waiting_.push_front(std::move(transfer));
            resting_.erase(resting_.begin() + ptrdiff_t(i));
        }
    }

    // Resets last, so the time of the pause doesn't count as a stall.
    void GoOnWhenRested(Work& work) {
        if (!work.paused || Clock::now() < work.pausedTill) return;
        work.paused = false;
        work.last = Clock::now();
        if (work.easy) curl_easy_pause(work.easy, CURLPAUSE_CONT);  // may hand over what it kept, and pause again
    }

    // Seconds until the next limit of this transfer; a passed one becomes its trouble.
    double Rest(Work& work) {
        auto& request = work.transfer->request;
        double rest = 60;
        // A limit of 0 or less is none. The first limit that has passed names the trouble; later
        // ones don't overwrite it.
        auto check = [&](double limit, Clock::time_point from, const char* what) {
            if (limit <= 0) return;
            double left = limit - Since(from);
            if (left <= 0 && work.trouble.empty()) {
                work.trouble = Print("timed out: {} s {}", limit, what);
                work.troubleKind = HttpFault::Network;
            }
            rest = std::min(rest, left);
        };
        // Comes before the limits, so an abort is reported as such even when a limit has passed
        // too.
        if (work.transfer->aborted_) {
            work.trouble = "aborted";
            work.troubleKind = HttpFault::Aborted;
        }
        check(request.totalSeconds, work.start, "for the whole request");
        // While its receiver rests, the transfer can't be late with data; only the total limit
        // still runs.
        if (work.paused) return std::min(rest, std::max(0.0, -Since(work.pausedTill)));
        if (!work.answered)
            check(request.answerSeconds, work.start, "without an answer");
        else
            check(request.stallSeconds, work.last, "without new data");
        return rest;
    }

    static std::string Refusal(const HttpRequest& request) {
        std::string refusal = request.saveTo.empty() ? "" : RefusalInGame(request.saveTo, true);
        if (!refusal.empty() || !request.address.starts_with("file://")) return refusal;
        refusal = RefusalInGame(request.address, false);
        return refusal.empty() ? RefusalInGame(Unescaped(request.address), false) : refusal;
    }

    // Whatever fails here still enters works_ and leaves through Finish, so errors, retries and
    // receivers take the same way as for a transfer that ran.
    void Begin(std::shared_ptr<HttpTransfer> transfer) {
        auto work = std::make_unique<Work>();
        work->transfer = std::move(transfer);
        ++work->transfer->tries_;
        work->start = work->last = Clock::now();
        auto& request = work->transfer->request;
        if (!work->transfer->refusal_.empty()) {
            work->trouble = work->transfer->refusal_;
        } else if (request.address.starts_with("file://")) {
            OpenSource(*work);
        } else if (!Prepare(*work)) {
            if (work->trouble.empty()) work->trouble = "the request can't be sent";
        } else if (CURLMcode code = curl_multi_add_handle(multi_, work->easy); code != CURLM_OK) {
            work->trouble = curl_multi_strerror(code);
        }
        works_.push_back(std::move(work));
        if (!works_.back()->trouble.empty()) Finish(works_.size() - 1, CURLE_ABORTED_BY_CALLBACK);
    }

    // Sets up the easy handle. False means it can't be sent; where trouble is left empty, Begin
    // puts in a general reason.
    bool Prepare(Work& work) {
        auto& request = work.transfer->request;
        CURL* easy = work.easy = curl_easy_init();
        if (!easy) return false;
        curl_easy_setopt(easy, CURLOPT_URL, SendableAddress(request.address).c_str());
        // Redirects are held to the same two protocols, so an answer from the net can't lead to a
        // local file.
        curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        // Without this libcurl would fold "/../" and "/./" in the path before sending.
        curl_easy_setopt(easy, CURLOPT_PATH_AS_IS, 1L);
        // libcurl's signals for timeouts don't go with a program of several threads.
        curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, request.redirects > 0 ? 1L : 0L);
        curl_easy_setopt(easy, CURLOPT_MAXREDIRS, long(request.redirects));
        // Zero wouldn't turn the limit off but bring back libcurl's default of 300 seconds.
        curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, 0x7FFFFFFFL);  // the limits are kept in Rest
        curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, work.message);
        curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, &HttpThread::TakeHeader);
        curl_easy_setopt(easy, CURLOPT_HEADERDATA, &work);
        curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, &HttpThread::TakeBody);
        curl_easy_setopt(easy, CURLOPT_WRITEDATA, &work);
        if (!request.useProxy) curl_easy_setopt(easy, CURLOPT_PROXY, "");
        // Both ends are included, and -1 leaves one open: 100 and -1 give "100-", -1 and 99 give
        // "0-99".
        if (request.rangeFrom >= 0 || request.rangeTo >= 0) {
            std::string range = request.rangeFrom >= 0 ? Print("{}-", request.rangeFrom) : "0-";
            if (request.rangeTo >= 0) range += Print("{}", request.rangeTo);
            curl_easy_setopt(easy, CURLOPT_RANGE, range.c_str());
        }

        bool hasType = false;
        work.headers = curl_slist_append(work.headers, "Expect:");  // no pause before long bodies
        for (auto& [name, value] : request.headers) {
            // A line break would begin another header, and a NUL would cut the text short. The
            // length 3 is given because the view would otherwise end before the NUL.
            if ((name + value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos) {
                work.trouble = "a header holds a line break";
                return false;
            }
            hasType = hasType || EqualNoCase(name, "Content-Type");
            // To libcurl "Name:" means to leave the header out; "Name;" sends it with no value.
            work.headers = curl_slist_append(work.headers, (value.empty() ? name + ";" : name + ": " + value).c_str());
        }

        // Parts go before form and body, which are not looked at when there are any.
        if (!request.parts.empty()) {
            work.mime = curl_mime_init(easy);
            for (auto& part : request.parts) {
                curl_mimepart* mine = curl_mime_addpart(work.mime);
                curl_mime_name(mine, part.name.c_str());
                if (part.file.empty()) {
                    curl_mime_data(mine, part.data.data(), part.data.size());
                } else if (curl_mime_filedata(mine, part.file.c_str()) != CURLE_OK) {
                    work.trouble = Print("can't read {}", part.file);
                    work.troubleKind = HttpFault::File;
                    return false;
                }
                // After curl_mime_filedata, which sets the file's own name as the one to send;
                // this replaces it.
                if (!part.fileName.empty()) curl_mime_filename(mine, part.fileName.c_str());
                if (!part.type.empty()) curl_mime_type(mine, part.type.c_str());
            }
            curl_easy_setopt(easy, CURLOPT_MIMEPOST, work.mime);
        } else if (!request.form.empty() || !request.body.empty() || request.method == "POST") {
            for (auto& [name, value] : request.form) {
                // The pairs a = "1 2" and b = "&" become "a=1%202&b=%26".
                if (!work.form.empty()) work.form += '&';
                work.form += Http::Escape(name) + "=" + Http::Escape(value);
            }
            const std::string& body = request.form.empty() ? request.body : work.form;
            // libcurl would call the body a urlencoded form by default, which is right for a form
            // but not for raw bytes.
            if (request.form.empty() && !hasType)
                work.headers = curl_slist_append(work.headers, "Content-Type: application/octet-stream");
            curl_easy_setopt(easy, CURLOPT_POST, 1L);
            // The size is given since a body may hold zero bytes. The bytes aren't copied; they
            // stay in the request or in work.form while the transfer runs.
            curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
            curl_easy_setopt(easy, CURLOPT_POSTFIELDS, body.data());
        }
        // Comes after the body, as CURLOPT_POST sets the method too. The custom word replaces only
        // the name, so a PUT with a body travels like a POST. A GET with a body goes out as POST.
        if (request.method == "HEAD")
            curl_easy_setopt(easy, CURLOPT_NOBODY, 1L);
        else if (request.method != "GET" && request.method != "POST")
            curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
        curl_easy_setopt(easy, CURLOPT_HTTPHEADER, work.headers);
        return true;
    }

    // libcurl calls this for each header line, with the empty line at the end of each answer.
    // Returning another count than it was given would end the transfer.
    static size_t TakeHeader(char* data, size_t size, size_t count, void* user) {
        Work& work = *static_cast<Work*>(user);
        HttpTransfer& transfer = *work.transfer;
        std::string_view line = Trim({data, size * count});
        if (line.starts_with("HTTP/")) {  // a new answer; those before it were redirects or go-aheads
            transfer.headers_.clear();
            work.statusLine = line;
            auto space = line.find(' ');
            // atoi skips the space and stops after the number: "HTTP/1.1 404 Not Found" gives 404.
            work.status = space == line.npos ? 0 : std::atoi(std::string(line.substr(space)).c_str());
        } else if (line.empty()) {
            // A redirect that will be followed isn't the answer yet, so the answer limit goes on;
            // a 304, or a 3xx without a Location, is one.
            bool redirect = work.status >= 300 && work.status < 400 && transfer.request.redirects > 0 &&
                            !FindHeader(transfer.headers_, "Location").empty();
            work.answered = work.status >= 200 && !redirect;
            work.last = Clock::now();
            int64_t length;
            if (work.answered && Parse(FindHeader(transfer.headers_, "Content-Length"), length) && length >= 0)
                transfer.length_ = length;
        } else if (auto colon = line.find(':'); colon != line.npos) {
            transfer.headers_.emplace_back(line.substr(0, colon), Trim(line.substr(colon + 1)));
        }
        return size * count;
    }

    static size_t TakeBody(char* data, size_t size, size_t count, void* user) {
        // Taking 0 bytes makes libcurl stop with a write error; Finish reports the trouble that
        // Take has set instead.
        return Take(*static_cast<Work*>(user), {data, size * count}) ? size * count : 0;
    }

    // Takes a piece from libcurl or from ReadPiece. Sizes are checked before anything is stored.
    // False means that the trouble is set and the transfer has to end.
    static bool Take(Work& work, std::string_view data) {
        HttpTransfer& transfer = *work.transfer;
        auto& request = transfer.request;
        work.last = Clock::now();
        // An error page has a size of its own, so the wanted one is held against good answers
        // only.
        if (work.status < 400 && request.wantedSize >= 0 &&
            transfer.received_ + int64_t(data.size()) > request.wantedSize) {
            work.trouble = Print("it has more than {} bytes", request.wantedSize);
            work.troubleKind = HttpFault::Content;
            return false;
        }
        // The body of an error answer goes to memory, so it can be read and doesn't land in the
        // file.
        const bool inMemory = request.saveTo.empty() || work.status >= 400;
        // Without a limit of its own, a body in memory may have 256 << 20 = 268435456 bytes, and a
        // file as many as it likes.
        const int64_t most = request.mostBytes > 0 ? request.mostBytes : inMemory ? 256 << 20 : INT64_MAX;
        if (work.status != 0 && transfer.received_ + int64_t(data.size()) > most) {  // files have no status
            work.trouble = Print("it has more than {} bytes", most);
            return false;
        }
        if (inMemory) {
            transfer.body_ += data;
        } else {
            if (work.target < 0 && !OpenTarget(work)) return false;
            // write may take less than it is given: of 1000 bytes perhaps 600, then 400. Each part
            // is counted here, so data is empty afterwards and the sum below adds 0; for a body in
            // memory that sum counts the whole piece.
            while (!data.empty()) {
                ssize_t written = ::write(work.target, data.data(), data.size());
                if (written < 0 && errno == EINTR) continue;
                if (written <= 0) return FileTrouble(work);
                data.remove_prefix(size_t(written));
                transfer.received_ += written;
            }
        }
        transfer.received_ += int64_t(data.size());
        // Called on the transfer thread after the piece is stored. An answer above 0 is a pause in
        // seconds, an hour at most. libcurl is told to stop receiving, while a file is skipped by
        // Run.
        if (double rest = request.progress ? request.progress(transfer) : 0; rest > 0) {
            work.paused = true;
            work.pausedTill = Clock::now() + std::chrono::duration_cast<Clock::duration>(
                                                 std::chrono::duration<double>(std::min(rest, 3600.0)));
            if (work.easy) curl_easy_pause(work.easy, CURLPAUSE_RECV);
        }
        return true;
    }

    // Reads errno, so it must come right after the call that failed. Returns false so that callers
    // can pass it on.
    static bool FileTrouble(Work& work) {
        work.trouble = Print("can't write {}: {}", work.transfer->request.saveTo, std::strerror(errno));
        work.troubleKind = HttpFault::File;
        return false;
    }

    static bool OpenTarget(Work& work) {
        auto& request = work.transfer->request;
        // Whether the data continues where the file ends. If bytes from 100 on were asked for and
        // the server answers 200 with the whole, appending would double the first 100, so the file
        // is emptied instead. A 206 or a local source keeps to the range.
        bool partly = request.rangeFrom <= 0 || work.status == 206 || work.source >= 0;
        int flags = O_WRONLY | O_CREAT | O_CLOEXEC | (request.append && partly ? O_APPEND : O_TRUNC);
        if (std::string folder = FolderOf(request.saveTo); !folder.empty()) MakeFolders(folder);
        work.target = ::open(work.TargetPath().c_str(), flags, 0644);
        return work.target >= 0 || FileTrouble(work);
    }

    void OpenSource(Work& work) {
        std::string path = work.transfer->request.address.substr(7);
        work.source = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
        // The plain path is tried first, so a file with a real '%' in its name is found; the
        // unescaped one is the second choice.
        if (work.source < 0 && path.find('%') != path.npos)
            work.source = ::open(Unescaped(path).c_str(), O_RDONLY | O_CLOEXEC);
        struct stat info;
        // A folder can be opened for reading but not read, so it is turned into an error here,
        // with errno set after close for the message.
        if (work.source >= 0 && ::fstat(work.source, &info) == 0 && S_ISDIR(info.st_mode)) {
            ::close(work.source);
            work.source = -1;
            errno = EISDIR;
        }
        if (work.source < 0)
            work.trouble = Print("can't read {}: {}", path, std::strerror(errno));
        else
            AskOfSource(work, info.st_size);
        work.answered = true;
    }

    // With size 1000, a range of 100 to 199 gives from 100 and length 100; 900 to 1999 is cut to
    // the 100 bytes there are.
    static void AskOfSource(Work& work, int64_t size) {
        auto& request = work.transfer->request;
        int64_t from = std::clamp<int64_t>(request.rangeFrom, 0, size);
        int64_t length =
            request.rangeTo >= 0 ? std::clamp<int64_t>(request.rangeTo + 1 - from, 0, size - from) : size - from;
        work.transfer->length_ = length;
        // HEAD wants 0 bytes, so the first read ends it. Without an end the file is read until
        // nothing comes, whatever length it had when it was opened.
        work.wanted = request.method == "HEAD" ? 0 : request.rangeTo >= 0 ? length : INT64_MAX;
        ::lseek(work.source, from, SEEK_SET);
    }

    static bool ReadPiece(Work& work) {  // true at the end
        static char piece[1 << 18];      // this thread's alone
        // Capped by wanted, so nothing after the range is read.
        ssize_t count = ::read(work.source, piece, size_t(std::min<int64_t>(sizeof piece, work.wanted)));
        if (count < 0 && errno == EINTR) return false;
        if (count < 0) work.trouble = Print("can't read {}: {}", work.transfer->request.address, std::strerror(errno));
        work.wanted -= count;
        return count <= 0 || !Take(work, {piece, size_t(count)});
    }

    // The one way out of works_: closes and checks the file, works out status and error, then ends
    // the transfer or lets it rest for another try. Must be called without lock_, which End may
    // take.
    void Finish(size_t index, CURLcode code) {
        auto work = std::move(works_[index]);
        works_.erase(works_.begin() + ptrdiff_t(index));
        if (work->easy) curl_multi_remove_handle(multi_, work->easy);
        HttpTransfer& transfer = *work->transfer;
        auto& request = transfer.request;
        auto& saveTo = request.saveTo;
        if (code == CURLE_OK && work->trouble.empty() && work->status < 400 && !saveTo.empty() && work->target < 0)
            OpenTarget(*work);  // an empty body makes an empty file
        if (work->target >= 0) {
            int closing = work->target;
            // Cleared first, so the destructor of Work doesn't close it a second time. close can
            // still report a failed write, so its answer counts.
            work->target = -1;
            if (::close(closing) != 0 && work->trouble.empty()) FileTrouble(*work);
            bool whole = code == CURLE_OK && work->trouble.empty() && work->status < 400 && IsAsWanted(*work);
            // A .part file either gets its real name or is deleted. FileTrouble comes before
            // unlink, as it needs the errno of rename. An appended file is kept as it is, even
            // after a failure.
            if (!request.append && !(whole && std::rename(work->TargetPath().c_str(), saveTo.c_str()) == 0)) {
                if (whole) FileTrouble(*work);
                ::unlink(work->TargetPath().c_str());
            }
        } else if (code == CURLE_OK && work->trouble.empty() && work->status < 400) {
            IsAsWanted(*work);
        }

        transfer.status_ = work->status;
        // The reason follows the second space: "Not Found" in "HTTP/1.1 404 Not Found". With
        // "HTTP/1.1 404" there is none and the usual one is added, to the status line too, since
        // that becomes the error text.
        auto reason = work->statusLine.find(' ', work->statusLine.find(' ') + 1);
        if (work->statusLine.find(' ') != std::string::npos && reason != std::string::npos)
            transfer.statusText_ = work->statusLine.substr(reason + 1);
        if (transfer.statusText_.empty() && work->status) {
            transfer.statusText_ = UsualReason(work->status);
            if (!transfer.statusText_.empty()) work->statusLine += " " + transfer.statusText_;
        }

        HttpFault fault = HttpFault::None;
        std::string error;
        // Trouble goes first: when we stop a transfer ourselves, libcurl's code tells only that it
        // was stopped.
        if (!work->trouble.empty()) {
            fault = work->troubleKind;
            error = work->trouble;
        } else if (code != CURLE_OK) {
            fault = HttpFault::Network;
            error = work->message[0] ? work->message : curl_easy_strerror(code);
        } else if (work->status >= 400) {
            // 511 asks for a login to the network, so it isn't counted as a server's fault, though
            // MayPass lets it be tried again.
            fault = work->status >= 500 && work->status != 511 ? HttpFault::Server : HttpFault::Status;
            error = work->statusLine;
        }
        // Keeps the transfer alive past work.reset(), as request refers into it. The reset closes
        // handles and files before the receiver is called.
        auto ended = work->transfer;
        int status = work->status;
        work.reset();
        // retries counts the tries after the first: with 2, the third failure is final.
        if (!MayPass(fault, status) || ended->tries_ > request.retries || ended->aborted_)
            return End(ended, fault, std::move(error));
        // Doubles with each try up to longestPause: a retryPause of 0.5 gives 0.5, 1, 2 and 4
        // seconds. The exponent is held to 30.
        double pause =
            std::min(request.longestPause, request.retryPause * double(int64_t(1) << std::min(30, ended->tries_ - 1)));
        // The next try counts from zero; otherwise old bytes would add to its size and body.
        ended->received_ = 0, ended->length_ = -1;
        ended->headers_.clear(), ended->body_.clear();
        resting_.emplace_back(
            Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(pause)), ended);
    }

    // What may be better next time: the net, damaged content, server errors, and 408, 429 and 511
    // of the others. A 404, a file error and an abort are final.
    static bool MayPass(HttpFault fault, int status) {
        return fault == HttpFault::Network || fault == HttpFault::Content || fault == HttpFault::Server ||
               (fault == HttpFault::Status && (status == 408 || status == 429 || status == 511));
    }

    // Size and digest of what came whole; what differs becomes the trouble.
    static bool IsAsWanted(Work& work) {
        HttpTransfer& transfer = *work.transfer;
        auto& request = transfer.request;
        // received_ counts the bytes of this try, while the MD5 is taken over the whole file,
        // which for an appended one includes what was there before.
        if (request.wantedSize >= 0 && transfer.received_ != request.wantedSize) {
            work.trouble = Print("it has {} bytes, not {}", transfer.received_.load(), request.wantedSize);
        } else if (!request.wantedMd5.empty()) {
            auto saved = request.saveTo.empty() ? std::nullopt : ReadFile(work.TargetPath());
            if (Md5Hex(saved ? *saved : transfer.body_) != request.wantedMd5) work.trouble = "its MD5 is another";
        }
        if (!work.trouble.empty()) work.troubleKind = HttpFault::Content;
        return work.trouble.empty();
    }

    // Writes fault and error before done_, whose release store lets a thread that sees it read
    // them without the lock. A receiver is called here only if it asked for the transfer thread.
    void End(const std::shared_ptr<HttpTransfer>& transfer, HttpFault fault, std::string error) {
        transfer->fault_ = fault;
        transfer->error_ = std::move(error);
        bool later = transfer->request.done && !transfer->request.doneOnTransferThread;
        if (later) {  // listed first: who sees it done finds its call in the next Collect
            std::lock_guard guard(lock_);
            ended_.push_back(transfer);
            transfer->done_.store(true, std::memory_order_release);
            return;
        }
        transfer->done_.store(true, std::memory_order_release);
        Tell(*transfer);
        --open;
    }

    static void Tell(HttpTransfer& transfer) {
        if (!transfer.request.done) return;
        // A std::exception from a receiver is logged, so it neither ends the transfer thread nor
        // keeps Collect from telling the others.
        try {
            transfer.request.done(transfer);
        } catch (const std::exception& e) {
            LogException(e, transfer.request.address + ": after the request");
        }
    }

    std::mutex lock_;  // guards the three below
    std::deque<std::shared_ptr<HttpTransfer>> waiting_;
    std::vector<std::shared_ptr<HttpTransfer>> ended_;
    bool stopping_ = false;

    CURLM* multi_ = nullptr;  // never closed: other threads may still wake it
    // The thread's own: what runs, and what will be tried again.
    std::vector<std::unique_ptr<Work>> works_;
    // When each may be tried again; they take up no place among the parallel ones.
    std::vector<std::pair<Clock::time_point, std::shared_ptr<HttpTransfer>>> resting_;
    std::thread thread_;
};

namespace {
// The object itself stays until the very end, as transfers may be held by statics; only its thread is ended. The guard
// is made after libcurl and OpenSSL have begun, so it goes before them.
HttpThread& TheHttpThread() {
    static HttpThread* thread = new HttpThread;
    // Its destructor waits for the thread at the end of the program. The pointer beside it needs
    // no destruction, so later calls still find the object.
    static struct Guard {
        ~Guard() { thread->Stop(); }
    } guard;
    return *thread;
}

// The accessors return references, so an unfinished transfer needs a text that outlives the call.
const std::string noHttpText;
}  // namespace

// 50 of 200 bytes give 0.25. An unknown length gives 0 until the end, and a finished transfer
// gives 1 even if it failed.
float HttpTransfer::Progress() const {
    if (IsDone()) return 1;
    int64_t whole = length_;
    return whole > 0 ? std::min(1.0f, float(double(received_) / double(whole))) : 0;
}

// Only sets the flag and wakes the thread, which ends the transfer soon after; its receiver is
// still called. One that finishes first keeps its own result. A second call does nothing.
void HttpTransfer::Abort() {
    if (aborted_.exchange(true) || IsDone()) return;
    TheHttpThread().Wake();
}

// The transfer thread writes these fields without a lock, so this and the accessors below show
// nothing before the transfer is done.
const std::string& HttpTransfer::Error() const {
    return IsDone() ? error_ : noHttpText;
}
const std::string& HttpTransfer::StatusText() const {
    return IsDone() ? statusText_ : noHttpText;
}
const std::string& HttpTransfer::Body() const {
    return IsDone() ? body_ : noHttpText;
}

const std::vector<std::pair<std::string, std::string>>& HttpTransfer::Headers() const {
    static const std::vector<std::pair<std::string, std::string>> none;
    return IsDone() ? headers_ : none;
}

std::string HttpTransfer::Header(std::string_view name) const {
    return FindHeader(Headers(), name);
}

std::shared_ptr<HttpTransfer> Http::Send(HttpRequest request) {
    auto transfer = std::make_shared<HttpTransfer>(std::move(request));
    TheHttpThread().Send(transfer);
    return transfer;
}

namespace {
// Lets a waiting step-by-step task follow a transfer. It asks without blocking; Step is true while
// the transfer still runs, and a failed one counts as arrived too.
class HttpArrival final : public Steppable {
public:
    explicit HttpArrival(std::shared_ptr<HttpTransfer> transfer) : transfer_(std::move(transfer)) {}
    bool Step() override { return !transfer_->IsDone(); }
    bool Over() override { return transfer_->IsDone(); }
    bool Done() const override { return transfer_->IsDone(); }

private:
    const std::shared_ptr<HttpTransfer> transfer_;
};
}  // namespace

Ptr<Steppable> Http::Arrival(std::shared_ptr<HttpTransfer> transfer) {
    return Make<HttpArrival>(std::move(transfer));
}

void Http::Collect() {
    TheHttpThread().Collect();
}
int Http::Open() {
    return TheHttpThread().open;
}
void Http::SetParallel(int count) {
    // With 0 nothing would start any more. A smaller count doesn't stop what runs; it only holds
    // back new ones. The wake lets a larger one take effect at once.
    TheHttpThread().parallel = std::max(1, count);
    TheHttpThread().Wake();
}

// Escapes all but letters, digits and "-._~", byte by byte, so "a b/c" becomes "a%20b%2Fc". It is
// for single names and values; a whole address would lose its slashes.
std::string Http::Escape(std::string_view text) {
    std::string out;
    for (unsigned char c : text) {
        bool plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
                     c == '.' || c == '_' || c == '~';
        if (plain)
            out += char(c);
        else
            AppendEscaped(out, c);
    }
    return out;
}
}  // namespace engine
