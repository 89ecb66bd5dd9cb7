/*
 * Drives the client's network core against small servers in this process and against connections
 * that are only played. A connection reports events and frames to the core, which keeps them until
 * HandOver passes them on to the test. Most tests look at that gap: what waits there, in which
 * order it comes out and what is ignored. Where timing would matter, SteppedClient reads only when
 * the test calls OnUpdate.
 */
#include <gtest/gtest.h>

#include "network/tcp_connection.h"
#include "network/test_client.h"

namespace ZQ::Network {

namespace {
/// A connection that reports what the test tells it to.
struct SilentConnection : INetworkConnection {
    void ConnectServer(const std::string&, uint32_t) override {}
    void SendDataReliable(const uint8_t*, size_t) override {}
    void SendDataUnreliable(const uint8_t*, size_t) override {}
    void OnUpdate() override {}
    void Close() override {}
    void SetTimeout(uint32_t, uint32_t) override {}
    uint32_t GetNetworkDelay() override { return 0; }
    bool HasConnected() override { return true; }
};

/// Has no thread: the test reads what the server sends, so that nothing depends on time.
struct SteppedClient : TestClient {
    std::shared_ptr<TcpNetConnection> connection = std::make_shared<TcpNetConnection>(this);
    size_t frames = 0;

    explicit SteppedClient(uint16_t port) {
        // Stopped first, so that the connection set next is read by nobody but the test.
        Stop();
        UseConnection(connection);
        connection->ConnectServer("127.0.0.1", port);
    }
    void OnData(INetworkConnection* from, const uint8_t* frame, size_t length) override {
        // Counts frames as they arrive, while packets grows with HandOver; the difference is what
        // waits.
        ++frames;
        NetworkCore::OnData(from, frame, length);
    }
};
}  // namespace

TEST(NetworkCore, EventsComeFirstAndFailingHandlersLoseNothing) {
    TestServer server([](int peer) {
        TestServer::Send(peer, ServerFrame(1, "a") + ServerFrame(2, "b") + ServerFrame(3, "c"));
        TestServer::WaitForEnd(peer);
    });
    SteppedClient client(server.port);
    while (client.frames < 3) client.connection->OnUpdate();  // all of it waits for one frame
    // The first handler throws and the second closes the connection, yet the third packet, which
    // had already arrived, must still be delivered.
    client.onPacket = [&](const TestClient::Packet& packet) {
        if (packet.code == 1) throw std::runtime_error("a handler that fails");
        if (packet.code == 2) client.ClosePeer();
    };
    client.HandOver(0);
    EXPECT_EQ(client.order, (std::vector<std::string>{"NET_CONNECTED 0", "1", "2", "3"}));
    client.HandOver(0);
    // Nothing comes twice, and closing by her own side adds no event.
    EXPECT_EQ(client.order.size(), 4u);
}

TEST(NetworkCore, HearsOnlyItsCurrentConnection) {
    TestClient client;
    SilentConnection old;
    const std::string frame = ServerFrame(1, "late");
    // This connection was never given to the client, so its three reports must leave no trace.
    client.OnConnected(&old);
    client.OnData(&old, reinterpret_cast<const uint8_t*>(frame.data()), frame.size());
    client.OnDisconnected(&old, 1);
    client.HandOver(0);
    EXPECT_TRUE(client.order.empty());
    client.SendPackedDataReliable("x");  // without a connection nothing is even looked at
}

TEST(NetworkCore, AFloodWaitsInTheServer) {
    std::string frames;
    // The codes run from 0 to 99 in each batch, so that a lost or swapped frame shows up later.
    for (int i = 0; i < 100; ++i) frames += ServerFrame(i, std::string(1000, 'x'));
    TestServer server([&](int peer) {
        for (int i = 0; i < 1000; ++i) TestServer::Send(peer, frames);
    });
    SteppedClient client(server.port);
    while (client.WantsData()) client.connection->OnUpdate();
    const size_t waiting = client.frames;
    EXPECT_LT(waiting, 12000u);  // of about 1 KB each: what may wait, and what the last read brought
    // With its store full the core must leave further bytes in the socket, so one more update
    // brings no frame.
    client.connection->OnUpdate();
    EXPECT_EQ(client.frames, waiting);

    client.HandOver(0);
    const size_t first = client.packets.size();
    EXPECT_GT(first, 500u);
    // One HandOver passes on a portion only, so a flood can't hold up the caller for long.
    EXPECT_LT(first, 1100u);
    while (client.packets.size() < 20 * first) client.connection->OnUpdate(), client.HandOver(0);
    // Packet 250 must have code 50, however often reading paused in between.
    for (size_t i = 0; i < client.packets.size(); ++i) ASSERT_EQ(client.packets[i].code, int(i % 100));
    client.connection->Close();
}

TEST(NetworkCore, ErrorsInAMessageReachItsSender) {
    TestServer server([](int peer) { TestServer::WaitForEnd(peer); });
    TestClient client;
    client.ConnectServer("127.0.0.1", server.port, true);
    // One byte is too short: a message begins with two that go into the frame's header.
    EXPECT_ANY_THROW(client.SendPackedDataReliable("x"));
    client.SetAesPriviteKey("not 16 bytes");
    EXPECT_ANY_THROW(client.SendPackedDataReliable("..message"));
    // The unusable key matters only where it is used, so the same message goes out unencrypted.
    EXPECT_NO_THROW(client.SendPackedDataReliable("..message", false));
    EXPECT_ANY_THROW(client.SendPackedDataReliable(std::string(200000, 'x'), false));
}

TEST(NetworkCore, TheLatencyProbe) {
    // A probe whose result is fixed when it starts; a negative time means that it is still
    // running.
    struct Answer : IPing {
        int64_t time;
        explicit Answer(int64_t time) : time(time) {}
        bool IsDone() override { return time >= 0; }
        int64_t Time() override { return time; }
    };
    int64_t answer = -1;
    int started = 0;
    TestServer server([](int peer) {
        TestServer::Receive(peer, 1);
        // The first byte that the client sends makes the server break the connection.
        TestServer::Reset(peer);
    });
    TestClient client([&](const std::string& host) {
        EXPECT_EQ(host, "127.0.0.1");
        ++started;
        return std::make_unique<Answer>(answer);
    });
    EXPECT_EQ(client.GetNetworkDelay(), 0u);
    client.HandOver(5.1f);
    EXPECT_EQ(started, 0);  // nobody to ask yet
    client.ConnectServer("127.0.0.1", server.port, true);
    ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
    client.HandOver(5.1f);
    std::vector<uint32_t> delays;
    for (int i = 0; i < 8; ++i) {
        // Each round lasts 5.1 seconds in two calls, so the core has to add up the time between
        // them. As no probe is ever done, the delay climbs: 10 for three rounds, 1258 for four,
        // then 2350.
        client.HandOver(4.9f);
        client.HandOver(0.2f);
        delays.push_back(client.GetNetworkDelay());
    }
    EXPECT_EQ(delays, (std::vector<uint32_t>{10, 10, 10, 1258, 1258, 1258, 1258, 2350}));
    answer = 42;
    client.HandOver(5.1f);
    // Probes begun with -1 never finish, so there is time here for a new one to begin and to be
    // read.
    client.HandOver(5.1f);
    EXPECT_EQ(client.GetNetworkDelay(), 42u);
    client.SetAesPriviteKey("0123456789abcdef");
    client.SendPackedDataReliable("..x");
    ASSERT_TRUE(client.UntilEvent("NET_DISCONNECTED 10054"));
    const int before = started;
    client.HandOver(5.1f);
    EXPECT_EQ(started, before);
    // Once disconnected no probe is started, and the delay is a fixed 9999.
    EXPECT_EQ(client.GetNetworkDelay(), 9999u);
}

TEST(NetworkCore, TheRealProbeMeasuresThisMachine) {
    const auto ping = StartPing("127.0.0.1");
    // Gives the probe at least three seconds, and goes on as soon as it is done.
    for (int i = 0; i < 3000 && !ping->IsDone(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    ASSERT_TRUE(ping->IsDone());
    EXPECT_LT(ping->Time(), 1000);
}

}  // namespace ZQ::Network
