/*
 * Drives the client over real loopback TCP connections and checks which packets and events come
 * out of it. Each test starts a TestServer whose lambda plays the other end on a thread of its
 * own, then pumps a TestClient with Until, which is how packets, events and order get filled. A
 * server still in use is declared before its client, so that the client is destroyed first; the
 * other way round the server's destructor would join a thread that still sits in WaitForEnd.
 */
#include <gtest/gtest.h>
#include <netinet/tcp.h>

#include <atomic>
#include <random>

#include "network/test_client.h"

// Takes one connection through its life, over IPv4 and then IPv6: a first message under RSA, a key
// from the server, a message under AES, a reset. The sizes the server reads follow from the frame:
// 4 bytes of length, 1 of flags and 2 of message stay readable, and the rest is encrypted. With
// RSA that makes 7 + 128 = 135 bytes; with AES the remaining 4 bytes of the second message fill
// one block, 7 + 16 = 23.
TEST(Tcp, ConnectsTalksAndLearnsOfAReset) {
    for (const bool isIp6 : {false, true}) {
        std::string received;
        TestServer server(
            [&](int peer) {
                received = TestServer::Receive(peer, 135);
                TestServer::Send(peer, ServerFrame(2, "0123456789abcdef", {}, true));
                received += TestServer::Receive(peer, 23);
                TestServer::Send(peer, ServerFrame(4, "welcome", "0123456789abcdef", true, true));
                TestServer::Receive(peer, 7);
                // This sets a socket option and no more; the reset goes out when the accept loop
                // closes the peer after the lambda returns.
                TestServer::Reset(peer);
            },
            isIp6);
        TestClient client;
        client.ConnectServer(isIp6 ? "::1" : "127.0.0.1", server.port, true);
        EXPECT_FALSE(client.packets.size());
        ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
        EXPECT_EQ(client.GetNetworkDelay(), 10u);
        // The length is given because the text holds zero bytes: 2 + 4 + 6 = 12. Made from the
        // literal alone, the view would be empty.
        client.SendPackedDataReliable(
            std::string_view("\0\1"
                             "\0\0\0\1"
                             "sample",
                             12));
        ASSERT_TRUE(client.Until([&] { return client.packets.size() == 1; }));
        EXPECT_EQ(client.packets[0], (TestClient::Packet{2, "0123456789abcdef"}));
        // Must come before the next send, or that message would not be the 23 bytes the server
        // waits for.
        client.SetAesPriviteKey(client.packets[0].body);
        client.SendPackedDataReliable(
            std::string_view("\0\2"
                             "\0\0\0\3",
                             6));
        ASSERT_TRUE(client.Until([&] { return client.packets.size() == 2; }));
        EXPECT_EQ(client.packets[1], (TestClient::Packet{4, "welcome"}));
        // The second frame starts behind the 135 bytes of the first. Its length 0x17 is 23 and
        // counts its own four bytes, 01 is the flags byte of this encrypted frame, and 00 02 is
        // the readable start of the message.
        EXPECT_EQ(received.substr(135, 7), FromHex("00 00 00 17 01 00 02"));
        client.SendPackedDataReliable(std::string_view("\0\3", 2), false);
        ASSERT_TRUE(client.UntilEvent("NET_DISCONNECTED 10054"));
        EXPECT_EQ(client.GetNetworkDelay(), 9999u);
        EXPECT_FALSE(client.HasConnectedPeer());
    }
}

TEST(Tcp, FramesSurviveEveryCut) {
    // Frames of all sizes, written in pieces that have nothing to do with them.
    std::mt19937 random(5);
    std::string stream;
    std::vector<TestClient::Packet> expected;
    // A frame is 11 bytes longer than its body (4 length, 1 flags, 6 message head), so the last
    // body makes a frame of exactly 4194304 bytes.
    size_t big[] = {1500000, 2600000, 4194304 - 11};  // the last fills the receive buffer to the last byte
    for (int i = 0; i < 600; ++i) {
        // Messages 100, 300 and 500 take the three big sizes in turn.
        const size_t size = i % 200 == 100 ? big[i / 200] : random() % (i % 50 ? 400 : 60000);
        std::string body(size, '\0');
        for (size_t at = 0; at < size; at += 1 + size / 64) body[at] = char(random());
        expected.push_back({i, body});
        stream += ServerFrame(uint32_t(i), body);
    }
    // The server's thread goes on drawing from the same generator, so the stream has to be
    // finished by now and the test may not use `random` below.
    TestServer server([&](int peer) {
        std::string_view rest = stream;
        while (!rest.empty()) {
            const size_t piece =
                std::min<size_t>(rest.size(), random() % 3 ? 1 + random() % 50 : 1 + random() % 200000);
            TestServer::Send(peer, rest.substr(0, piece));
            rest.remove_prefix(piece);
        }
        TestServer::WaitForEnd(peer);
    });
    TestClient client;
    client.ConnectServer("localhost", server.port, true);
    if (!client.Until([&] { return client.events.size() == 1; }, 1000))
        client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.Until([&] { return client.packets.size() == expected.size(); }, 60000)) << client.packets.size();
    for (size_t i = 0; i < expected.size(); ++i) ASSERT_TRUE(client.packets[i] == expected[i]) << i;
    EXPECT_EQ(client.events.size(), 1u);
}

// Each case sends a good frame and then a bad tail. A length below 7 (4 + 1 + 2) or above 4194304
// ends the connection, since the start of the next frame can't be known any more. In the last case
// the lengths 11, 7, 9 and 12 fit their frames and just the contents are unusable, so these are
// skipped and the good frame behind them arrives.
TEST(Tcp, BadStreamsEndCleanly) {
    const std::string good = ServerFrame(1, "good");
    const struct {
        const char* what;
        std::string bytes;
        size_t packets;
        const char* event;  // none: the connection lives on
    } cases[] = {
        {"length 0", good + std::string(16, '\0'), 1, "NET_DISCONNECTED 10040"},
        {"length 3", good + FromHex("00 00 00 03 00 00 00"), 1, "NET_DISCONNECTED 10040"},
        {"length 6", good + FromHex("00 00 00 06 00 00 00"), 1, "NET_DISCONNECTED 10040"},
        {"4 GB", good + FromHex("FF FF FF FF 00 00 00"), 1, "NET_DISCONNECTED 10040"},
        {"2 GB", good + FromHex("7F FF FF FF 00 00 00"), 1, "NET_DISCONNECTED 10040"},
        {"one byte too long", good + FromHex("00 40 00 01 00 00 00"), 1, "NET_DISCONNECTED 10040"},
        {"closed in the middle of a frame", good + good.substr(0, 9), 1, "NET_DISCONNECTED 10054"},
        {"closed in the middle of a length", good + good.substr(0, 2), 1, "NET_DISCONNECTED 10054"},
        {"broken frames between good ones",
         good + FromHex("00 00 00 0B 08 00 00 00 00 00 01") + FromHex("00 00 00 07 00 00 00") +
             FromHex("00 00 00 09 01 00 00 01 02") + FromHex("00 00 00 0C 04 00 00 FF FF FF FF 0F") + good,
         2, nullptr},
    };
    for (const auto& [what, bytes, packets, event] : cases) {
        TestServer server([&, &bytes = bytes](int peer) { TestServer::Send(peer, bytes); });
        TestClient client;
        client.ConnectServer("127.0.0.1", server.port, true);
        ASSERT_TRUE(client.Until([&, count = packets] { return client.packets.size() >= count; })) << what;
        EXPECT_TRUE(!event || client.UntilEvent(event)) << what;
        // The condition never holds, so this runs the client for 50 ms, in which a surplus packet
        // or event would show.
        client.Until([] { return false; }, 50);
        EXPECT_EQ(client.packets.size(), packets) << what;
        // NET_CONNECTED is the first event in each case. The last case stays at one although the
        // server closes there too: an orderly close between two frames is not reported by itself.
        EXPECT_EQ(client.events.size(), event ? 2u : 1u) << what;
    }
}

// The frames of 15 and 11 bytes arrive in 26 pieces, so the client has to keep half a length or
// half a message from one look to the next. The second body is empty and must be delivered all the
// same.
TEST(Tcp, AServerThatSendsByteByByteIsUnderstood) {
    TestServer server([](int peer) {
        const int on = 1;
        setsockopt(peer, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        for (const char byte : ServerFrame(1, "slow") + ServerFrame(2, "")) {
            TestServer::Send(peer, {&byte, 1});
            std::this_thread::sleep_for(std::chrono::milliseconds(25));  // more than two looks of the client
        }
        TestServer::WaitForEnd(peer);
    });
    TestClient client;
    client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.Until([&] { return client.packets.size() == 2; }));
    EXPECT_EQ(client.order, (std::vector<std::string>{"NET_CONNECTED 0", "1", "2"}));
    EXPECT_EQ(client.packets[0].body, "slow");
}

TEST(Tcp, AnOrderlyCloseShowsWithTheNextSends) {
    TestServer server([](int) {});
    TestClient client;
    client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
    client.Until([] { return false; }, 60);
    EXPECT_EQ(client.events.size(), 1u);
    client.SetAesPriviteKey("0123456789abcdef");
    // A send right after the close can still succeed, because the system accepts the bytes before
    // the other side refuses them. Hence it repeats until the error shows.
    EXPECT_TRUE(client.Until([&] {
        client.SendPackedDataReliable("..heartbeat");
        return client.events.size() == 2;
    }));
    EXPECT_TRUE(client.events[1].starts_with("NET_DISCONNECTED 100")) << client.events[1];
}

// The server holds back until 60 messages are on their way, 60 * 60007 = 3600420 bytes against a
// small receive buffer, so the client has to cope with a socket that takes no more for a while.
TEST(Tcp, AServerThatReadsLateGetsEveryByteInOrder) {
    std::atomic<bool> mayRead{false}, done{false};
    std::string received;
    constexpr size_t total = 60 * 60007;
    TestServer server([&](int peer) {
        const int small = 65536;
        setsockopt(peer, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
        while (!mayRead) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        received = TestServer::Receive(peer, total);
        // Set after `received` is complete; the test looks at the string once this is true and so
        // needs no lock.
        done = true;
        TestServer::WaitForEnd(peer);
    });
    TestClient client;
    client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
    client.SetAesPriviteKey("0123456789abcdef");
    for (int i = 0; i < 60; ++i) client.SendPackedDataReliable(std::string(60002, char('0' + i)), false);
    mayRead = true;
    ASSERT_TRUE(client.Until([&] { return done.load(); }, 30000));
    ASSERT_EQ(received.size(), total);
    for (int i = 0; i < 60; ++i) {
        const std::string_view frame = std::string_view(received).substr(size_t(i) * 60007, 60007);
        ASSERT_EQ(frame.substr(0, 5), FromHex("0000EA6700"));
        ASSERT_EQ(frame.find_first_not_of(char('0' + i), 5), std::string_view::npos);
    }
    EXPECT_EQ(client.events.size(), 1u);
}

TEST(Tcp, AServerThatNeverReadsIsCutOff) {
    std::atomic<bool> end{false};
    TestServer server([&](int) {
        while (!end) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    TestClient client;
    client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
    client.SetAesPriviteKey("0123456789abcdef");
    const std::string message(100002, 'x');
    // At most 1000 messages, about 100 MB, are offered; the loop stops as soon as the client has
    // given up the connection.
    for (int i = 0; i < 1000 && client.HasConnectedPeer(); ++i) client.SendPackedDataReliable(message, false);
    EXPECT_TRUE(client.UntilEvent("NET_DISCONNECTED 10055"));
    // Lets the server's lambda return, for which the server's destructor waits.
    end = true;
}

TEST(Tcp, AFailedConnectRaisesNothing) {
    uint16_t freePort;
    {
        TestServer server([](int) {});
        // The server is gone at the end of this block, which leaves a port number that nobody
        // listens on.
        freePort = server.port;
    }
    TestClient client;
    client.ConnectServer("127.0.0.1", freePort, true);
    client.ConnectServer("no.such.host.invalid", 1, true);
    client.ConnectServer("127.0.0.1", 70000, true);
    client.ConnectServer("127.0.0.1", freePort, true);
    client.SendPackedDataReliable("..to nobody");
    client.Until([] { return false; }, 100);
    EXPECT_TRUE(client.events.empty());
}

TEST(Tcp, SendingReceivingAndReconnectingAtOnce) {
    // For the thread sanitizer above all: every frame is answered while the client closes, connects and stops.
    TestServer server([](int peer) {
        for (char bytes[512]; recv(peer, bytes, sizeof bytes, 0) > 0;)
            TestServer::Send(peer, ServerFrame(1, bytes, "0123456789abcdef", true, true));
    });
    for (int round = 0; round < 20; ++round) {
        TestClient client;
        // Each round leaves a living connection in three ways: the next ConnectServer replaces the
        // first, ClosePeer ends the second, and the client's destructor stops the third.
        for (int i = 0; i < 3; ++i) {
            client.ConnectServer("127.0.0.1", server.port, true);
            client.SetAesPriviteKey("0123456789abcdef");
            const size_t before = client.packets.size();
            ASSERT_TRUE(client.Until([&] {
                client.SendPackedDataReliable("..ping");
                return client.packets.size() > before + 3;
            }));
            if (i == 1) client.ClosePeer();
        }
    }
}

TEST(Tcp, OnlyTheLastOfManyConnectsIsHeardOf) {
    // Closed and begun again in the middle of the connect, by address and by name, and nothing comes of the earlier
    // ones.
    std::atomic<int> visitors{0};
    TestServer server([&](int peer) {
        ++visitors;
        // Sent at once to whoever connects, so an abandoned connection would betray itself by a
        // packet as well as by an event.
        TestServer::Send(peer, ServerFrame(1, ""));
        TestServer::WaitForEnd(peer);
    });
    TestClient client;
    for (int pause : {0, 12}) {  // ms; the network thread looks every 10
        client.order.clear();
        // Even steps are left for the next connect to replace, odd ones are closed, and the last
        // step, 19, is odd. The client is not pumped in here, so anything an abandoned connection
        // still had to report would come out in the wait below.
        for (int i = 0; i < 20; ++i) {
            client.ConnectServer(i % 3 ? "127.0.0.1" : "localhost", server.port, true);
            std::this_thread::sleep_for(std::chrono::milliseconds(pause));
            if (i % 2) client.ClosePeer();
        }
        client.Until([] { return false; }, 100);
        EXPECT_EQ(client.order, std::vector<std::string>()) << pause;  // the last one was closed, too
        client.ConnectServer("127.0.0.1", server.port, true);
        ASSERT_TRUE(client.Until([&] { return client.order.size() == 2; }));
        client.Until([] { return false; }, 50);
        EXPECT_EQ(client.order, (std::vector<std::string>{"NET_CONNECTED 0", "1"})) << pause;
    }
}
