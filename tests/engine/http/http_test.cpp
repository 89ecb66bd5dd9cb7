/*
 * Runs real transfers against a small local server, local files and a hand-made TLS listener, and
 * checks what each one reports. A test scripts the server's answers per path, sends a request and
 * polls until the transfer is done, then reads its status, fault, error, body or saved file.
 * Callbacks run either on the transfer's thread or inside Collect on the caller's, so the tests
 * share atomics with the former. The folder table and the limit on parallel transfers outlive a
 * single request, and the tests that change them set them again at their end.
 */
#include "engine/http/http.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <openssl/ssl.h>

#include <chrono>
#include <csignal>
#include <thread>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "support/http_server.h"
#include "support/temporary_folder.h"

namespace engine {
namespace {
using testing::HasSubstr;
using testing::StartsWith;

// Polls for at least ten seconds at most. A timeout is recorded as a failure but does not stop the
// test, so the transfer returned may still be running.
std::shared_ptr<HttpTransfer> Wait(std::shared_ptr<HttpTransfer> transfer) {
    for (int i = 0; i < 10000 && !transfer->IsDone(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(transfer->IsDone()) << transfer->request.address;
    return transfer;
}
std::shared_ptr<HttpTransfer> Get(const std::string& address) {
    return Wait(Http::Send(HttpRequest(address)));
}
}  // namespace

TEST(Http, FetchesFromServersAndFiles) {
    TemporaryFolder folder;
    std::string data(3000000, 'x');
    WriteFile(folder.path + "/res/big file.bin", data);
    WriteFile(folder.path + "/res/list.json", "{}");
    HttpServer server(folder.path);
    // The double slash and the second question mark must reach the server unchanged; the space
    // alone is escaped, as %20.
    auto big = Get(server.Address() + "/res//big file.bin?v=2?timestamp=-5");
    EXPECT_EQ(big->Error(), "");
    EXPECT_EQ(big->Status(), 200);
    EXPECT_EQ(big->Body(), data);
    EXPECT_EQ(big->Progress(), 1);
    EXPECT_EQ(server.Log()[0].target, "/res//big%20file.bin?v=2?timestamp=-5");
    for (std::string start : {"file://", "file:///", "file:////"}) {
        EXPECT_EQ(Get(start + folder.path.substr(start.size() > 7) + "/res/big file.bin")->Body(), data);
        EXPECT_EQ(Get(start + folder.path + "/res/big%20file.bin")->Body(), data);
    }
    HttpRequest head(server.Address() + "/res/big file.bin", "HEAD");
    EXPECT_EQ(Wait(Http::Send(head))->Header("content-length"), "3000000");
    HttpRequest range(server.Address() + "/res/list.json");
    range.rangeFrom = 1;
    EXPECT_EQ(Wait(Http::Send(range))->Body(), "}");
    range.address = head.address = "file://" + folder.path + "/res/list.json";  // files answer alike
    EXPECT_EQ(Wait(Http::Send(range))->Body(), "}");
    // With no start given, an end of 0 yields the first byte, so the end of a range is inclusive.
    range.rangeFrom = -1, range.rangeTo = 0;
    EXPECT_EQ(Wait(Http::Send(range))->Body(), "{");
    auto size = Wait(Http::Send(head));
    EXPECT_EQ(size->Length(), 2);
    EXPECT_EQ(size->Body(), "");
}

TEST(Http, InAGameFilesAreThoseOfItsFolders) {
    TemporaryFolder folder;
    // The table is shared by the whole process, so the old value is kept and put back at the end;
    // otherwise later tests would run under this folder's limits.
    const Folders before = std::exchange(TheFolders(), {folder.path + "/package", folder.path + "/data", ""});
    for (const char* name : {"package/a", "data/b c", "secret"}) WriteFile(folder.path + "/" + name, "x");
    for (const char* start : {"file://", "file:///"}) {
        for (const char* inside : {"/package/a", "/data/b c", "/data/b%20c"})
            EXPECT_EQ(Get(start + folder.path + inside)->Body(), "x") << inside;
        // %73 is "s" and %2E%2E is "..", so the last two name the same secret file as the first
        // two. They are refused only if the check looks at the path after decoding and resolving
        // it.
        for (const char* outside : {"/secret", "/data/../secret", "/%73ecret", "/data/%2E%2E/secret"}) {
            auto refused = Get(start + folder.path + outside);
            EXPECT_EQ(refused->Body(), "") << outside;
            EXPECT_THAT(refused->Error(), HasSubstr("data folder only"));
        }
    }
    HttpRequest request("file://" + folder.path + "/package/a");
    // Reading is allowed from both folders, but saving creates a file in the data folder alone.
    // The check looks at the disk, not at the transfer's fault.
    for (const char* target : {"/data/new", "/package/new", "/new"}) {
        request.saveTo = folder.path + target;
        Wait(Http::Send(request));
        EXPECT_EQ(FileExists(request.saveTo), target == std::string("/data/new")) << target;
    }
    TheFolders() = before;
}

TEST(Http, TellsTheKindsOfFailureApart) {
    TemporaryFolder folder;
    HttpServer server(folder.path);
    server.Script("/500", {.status = 500, .body = "broken"});
    server.Script("/cut", {.body = std::string(1000, 'x'), .cutAfter = 10});
    server.Script("/endless", {.status = 302, .headers = {{"Location", "/endless"}}});
    server.Script("/trap", {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}});
    // This server is a temporary that ends with the statement, which leaves a port number that
    // nobody should be listening on.
    int closed = HttpServer().Port();
    struct Case {
        std::string address, error;
        HttpFault fault;
        int status;
    };
    // An empty expected error matches any text, so those cases rest on the check that some error
    // is given. The status is that of the last answer received: 200 for the cut body, 302 for the
    // refused redirects, 0 where no answer came.
    for (auto& [address, error, fault, status] :
         {Case{server.Address() + "/none", "HTTP/1.1 404 Not Found", HttpFault::Status, 404},
          Case{server.Address() + "/500", "HTTP/1.1 500 Internal Server Error", HttpFault::Server, 500},
          Case{server.Address() + "/cut", "", HttpFault::Network, 200},
          Case{server.Address() + "/endless", "", HttpFault::Network, 302},
          Case{server.Address() + "/trap", "", HttpFault::Network, 302},
          Case{Print("http://127.0.0.1:{}/", closed), "", HttpFault::Network, 0},
          Case{"file:///none/here", "", HttpFault::Network, 0}, Case{"nonsense://x", "", HttpFault::Network, 0},
          Case{"", "", HttpFault::Network, 0}}) {
        auto transfer = Get(address);
        EXPECT_EQ(transfer->Fault(), fault) << address;
        EXPECT_EQ(transfer->Status(), status) << address;
        EXPECT_NE(transfer->Error(), "") << address;
        EXPECT_THAT(transfer->Error(), HasSubstr(error));
    }
    EXPECT_EQ(Get(server.Address() + "/500")->Body(), "broken");
    // One first request and ten followed redirects make 11.
    EXPECT_EQ(server.Count("/endless"), 11);
    HttpRequest flood(server.Address() + "/long");
    // Without a length in the answer the limit can't be judged from the headers; it has to be
    // applied to the bytes as they arrive.
    server.Script("/long", {.body = std::string(100000, 'x'), .noLength = true});
    flood.mostBytes = 1000;
    EXPECT_THAT(Wait(Http::Send(flood))->Error(), HasSubstr("more than 1000 bytes"));
    HttpRequest split(server.Address() + "/a");
    // The line break would turn one header into two, so the request must fail before anything is
    // sent, which the count of 0 shows.
    split.headers = {{"X-Name", "a\r\nX-Evil: 1"}};
    EXPECT_NE(Wait(Http::Send(split))->Error(), "");
    EXPECT_EQ(server.Count("/a"), 0);
}

TEST(Http, PostsBytesAndForms) {
    TemporaryFolder folder;
    // The length is passed because a string built from the bare literal would end at the zero
    // byte.
    WriteFile(folder.path + "/shot.png", std::string("p\0g", 3));
    HttpServer server;
    server.Handle("/post", [](const HttpSeen& seen) {
        return HttpAnswer{.body = seen.Header("Content-Type") + "|" + seen.body};
    });
    HttpRequest request(server.Address() + "/post", "POST");
    request.body = std::string("a\0b", 3);
    request.headers = {{"Content-Type", "text/x"}, {"X-Token", "t"}};
    // Seven characters of "text/x|" and three of body, the zero included, make the 10.
    EXPECT_EQ(Wait(Http::Send(request))->Body(), std::string("text/x|a\0b", 10));
    EXPECT_EQ(server.Log().back().Header("x-token"), "t");
    request = HttpRequest(server.Address() + "/post", "POST");
    request.form = {{"a b", "1&2"}, {"c", "ä"}};
    // The form sets its own content type. A space becomes %20 and not a plus, the & inside a value
    // becomes %26 so it can't split the pair, and ä is sent as its two UTF-8 bytes.
    EXPECT_EQ(Wait(Http::Send(request))->Body(), "application/x-www-form-urlencoded|a%20b=1%262&c=%C3%A4");
    request = HttpRequest(server.Address() + "/post", "POST");
    request.parts = {{.name = "id", .data = "7"},
                     {.name = "file", .file = folder.path + "/shot.png", .type = "image/png"}};
    std::string body = Wait(Http::Send(request))->Body();
    EXPECT_THAT(body, StartsWith("multipart/form-data; boundary="));
    EXPECT_THAT(body,
                HasSubstr("filename=\"shot.png\"\r\nContent-Type: image/png\r\n\r\n" + std::string("p\0g\r\n", 5)));
    request.parts = {{.name = "file", .file = folder.path + "/none.png"}};
    EXPECT_EQ(Wait(Http::Send(request))->Fault(), HttpFault::File);
}

TEST(Http, LimitsOfTimeAndAborts) {
    HttpServer server;
    server.Script("/slow", {.body = "x", .delay = 20});
    server.Script("/stall", {.body = std::string(1000, 'x'), .stallAfter = 100});
    server.Script("/late", {.body = "x", .delay = 0.3});
    auto start = std::chrono::steady_clock::now();
    // The copy is taken before any limit is set, so total and answer ask for the same path but are
    // each stopped by a different limit.
    HttpRequest total(server.Address() + "/slow"), answer = total, stall(server.Address() + "/stall"),
                                                   late(server.Address() + "/late");
    total.totalSeconds = answer.answerSeconds = stall.stallSeconds = late.stallSeconds = 0.2;
    auto a = Http::Send(total), b = Http::Send(answer), c = Http::Send(stall), d = Http::Send(late);
    for (auto& transfer : {a, b, c}) {
        EXPECT_EQ(Wait(transfer)->Fault(), HttpFault::Network);
        EXPECT_THAT(transfer->Error(), HasSubstr("timed out"));
    }
    EXPECT_EQ(Wait(d)->Error(), "");  // a pause before the answer is no stall
    auto e = Http::Send(HttpRequest(server.Address() + "/stall"));
    while (e->Received() < 100) std::this_thread::yield();
    // 100 of the 1000 announced bytes have come. The body stays empty until the transfer is done,
    // though bytes have been received.
    EXPECT_FLOAT_EQ(e->Progress(), 0.1f);
    EXPECT_EQ(e->Body(), "");
    e->Abort();
    EXPECT_EQ(Wait(e)->Fault(), HttpFault::Aborted);
    // The slow path would take 20 seconds, so this fails if a timeout or an abort waits for the
    // server's answer.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(Http, DownloadsResumeWithoutDamage) {
    TemporaryFolder folder, out;
    std::string data;
    // The counting text is 588890 bytes long and doesn't repeat, so a piece that is lost, doubled
    // or misplaced at the 200000 mark shows in the comparison.
    for (int i = 0; i < 100000; ++i) data += Print("{},", i);
    WriteFile(folder.path + "/a", data);
    HttpServer server(folder.path);
    // The cut holds for one answer; the next request gets the file served normally.
    server.Script("/a", {.cutAfter = 200000, .times = 1});
    HttpRequest request(server.Address() + "/a");
    request.saveTo = out.path + "/new/a";
    request.append = true;
    EXPECT_EQ(Wait(Http::Send(request))->Fault(), HttpFault::Network);
    // The resume below starts at exactly this size, so the test stops here if the partial file was
    // not kept.
    ASSERT_EQ(FileSize(request.saveTo), 200000);
    request.rangeFrom = 200000;
    EXPECT_EQ(Wait(Http::Send(request))->Status(), 206);
    EXPECT_EQ(ReadFile(request.saveTo), data);
    server.Script("/a", {.noLength = true});  // now it knows no ranges
    // A 200 carries the whole text although a range was asked for, so the file must be started
    // afresh; appending would leave the data in it twice.
    EXPECT_EQ(Wait(Http::Send(request))->Status(), 200);
    EXPECT_EQ(ReadFile(request.saveTo), data);
    server.Script("/a", {.status = 404});
    EXPECT_EQ(Wait(Http::Send(request))->Fault(), HttpFault::Status);
    // The body of an error answer must not end up in the file, even in append mode.
    EXPECT_EQ(ReadFile(request.saveTo), data);
    server.Script("/a", {.body = "x"});
    request.saveTo = "/proc/none/a";
    request.rangeFrom = -1;
    EXPECT_EQ(Wait(Http::Send(request))->Fault(), HttpFault::File);
}

// A server whose certificate nobody vouches for.
TEST(Http, RefusesUnknownCertificates) {
    std::signal(SIGPIPE, SIG_IGN);  // the client hangs up on this server
    EVP_PKEY* key = EVP_RSA_gen(2048);
    X509* certificate = X509_new();
    // Valid from an hour ago until an hour from now, so that the dates are no reason to refuse it.
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    auto* host = reinterpret_cast<const unsigned char*>("127.0.0.1");
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, host, -1, -1, 0);
    // Issuer and subject are the same name and the key signs its own certificate. The name matches
    // the host that is asked for, which leaves the missing trust as the reason for refusal.
    // Signing comes last because the signature covers the fields set before.
    X509_set_issuer_name(certificate, name);
    X509_sign(certificate, key, EVP_sha256());
    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    ASSERT_EQ(SSL_CTX_use_certificate(context, certificate), 1);
    ASSERT_EQ(SSL_CTX_use_PrivateKey(context, key), 1);
    // Port 0 lets the system choose a free one, which getsockname reads back once the listener is
    // bound.
    BIO* listener = BIO_new_accept("127.0.0.1:0");
    ASSERT_EQ(BIO_do_accept(listener), 1);  // the first call only binds
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(int(BIO_get_fd(listener, nullptr)), reinterpret_cast<sockaddr*>(&address), &size);
    std::atomic<bool> asked = false;
    std::thread server([&] {
        if (BIO_do_accept(listener) != 1) return;
        SSL* link = SSL_new(context);
        // The accepted connection hangs behind the listener in a chain; popping the listener off
        // yields it. The link then owns the stream for both directions, and SSL_free releases it.
        BIO* stream = BIO_pop(listener);
        SSL_set_bio(link, stream, stream);
        char request[10];
        if (SSL_accept(link) == 1 && SSL_read(link, request, sizeof request) > 0) asked = true;
        SSL_free(link);
    });
    auto transfer = Get(Print("https://127.0.0.1:{}/", ntohs(address.sin_port)));
    // The thread uses the context and the listener and writes asked, so it has to end before the
    // flag is checked and those are freed.
    server.join();
    EXPECT_EQ(transfer->Fault(), HttpFault::Network);
    EXPECT_THAT(transfer->Error(), HasSubstr("certificate"));
    EXPECT_FALSE(asked);
    BIO_free(listener);
    SSL_CTX_free(context);
    X509_free(certificate);
    EVP_PKEY_free(key);
}

TEST(Http, RunsManyAtOnceAndCallsBack) {
    HttpServer server;
    server.Script("/x", {.body = "x", .delay = 0.1});
    Http::SetParallel(26);
    int collected = 0;
    std::atomic<int> beside = 0;
    std::thread::id here = std::this_thread::get_id();
    for (int i = 0; i < 60; ++i) {
        HttpRequest request(server.Address() + "/x");
        // Odd requests call back on the transfer's thread, even ones in Collect on this thread, 30
        // of each. That is why beside is atomic and collected is a plain int.
        request.doneOnTransferThread = i % 2;
        request.done = [&, i](HttpTransfer& transfer) {
            EXPECT_EQ(transfer.Body(), "x");
            EXPECT_EQ(std::this_thread::get_id() == here, i % 2 == 0);
            if (i % 2)
                ++beside;
            else
                ++collected;
            // One throw falls on each of the two ways, after the counting, and must neither end
            // the program nor keep the other callbacks from running.
            if (i == 7 || i == 8) throw std::runtime_error("a faulty caller");
        };
        Http::Send(request);
    }
    // Nothing is handed to this thread until it calls Collect, however many transfers are done by
    // then.
    EXPECT_EQ(collected, 0);
    for (int i = 0; i < 10000 && Http::Open(); ++i) {
        Http::Collect();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(collected, 30);
    EXPECT_EQ(beside, 30);
    EXPECT_EQ(server.MostAtOnce(), 26);
    Http::SetParallel(32);
}
TEST(Http, TriesAgainUntilItIsAsWanted) {
    TemporaryFolder out;
    HttpServer server;
    WriteFile(out.path + "/a", "old");
    int tries = 0;
    server.Handle("/a", [&](const HttpSeen&) {
        EXPECT_EQ(ReadFile(out.path + "/a"), "old") << "the old one stays until the new one is whole";
        // In turn: a server error, a body cut short, 4 bytes, 15 bytes, the right 5 bytes with the
        // wrong hash, and the wanted text. Five retries after the first try just reach the sixth
        // answer.
        const HttpAnswer answers[] = {{.status = 503},   {.body = "hello", .cutAfter = 2},
                                      {.body = "hell"},  {.body = "hello, and more"},
                                      {.body = "hallo"}, {.body = "hello"}};
        return answers[tries++];
    });
    HttpRequest request(server.Address() + "/a");
    request.saveTo = out.path + "/a";
    request.wantedSize = 5;
    request.wantedMd5 = Md5Hex("hello");
    request.retries = 5;
    request.retryPause = 0.01;
    auto transfer = Wait(Http::Send(request));
    EXPECT_EQ(transfer->Error(), "");
    EXPECT_EQ(transfer->Tries(), 6);
    EXPECT_EQ(ReadFile(out.path + "/a"), "hello");
    // The failed tries must leave no partial files beside the target.
    EXPECT_EQ(ListFiles(out.path).size(), 1u);

    server.Script("/a", {.body = "x"});
    request.retries = 1;
    // Both tries bring one byte instead of five, so the fault is about content although each
    // answer was a complete 200.
    EXPECT_EQ(Wait(Http::Send(request))->Fault(), HttpFault::Content);
    server.Script("/a", {.status = 404});  // that won't change
    EXPECT_EQ(Wait(Http::Send(request))->Tries(), 1);
    EXPECT_EQ(ReadFile(out.path + "/a"), "hello");
}

TEST(Http, OneThatRestsHoldsUpNobody) {
    HttpServer server;
    server.Script("/big", {.body = std::string(400000, 'x')});
    server.Script("/small", {.body = "x"});
    HttpRequest slow(server.Address() + "/big");
    slow.stallSeconds = 0.1;  // a pause is no stall
    std::atomic<int> rests = 0;
    // The value returned is a pause in seconds: 0.4 at the first call and none afterwards. That is
    // four times the stall limit, so counting the pause as a stall would fail the transfer.
    slow.progress = [&](HttpTransfer&) { return rests++ == 0 ? 0.4 : 0; };
    auto start = std::chrono::steady_clock::now();
    auto big = Http::Send(slow);
    while (rests == 0) std::this_thread::yield();
    // Ten whole transfers have to fit into the pause, with the big one still open after them. If a
    // resting transfer blocked the others, it would be done by the check below.
    for (int i = 0; i < 10; ++i) EXPECT_EQ(Get(server.Address() + "/small")->Body(), "x");
    EXPECT_FALSE(big->IsDone());
    EXPECT_EQ(Wait(big)->Error(), "");
    EXPECT_EQ(big->Body().size(), 400000u);
    // The bound of 390 ms lies just under the 0.4 second pause, so it fails if the pause was
    // skipped.
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(390));
}
}  // namespace engine
