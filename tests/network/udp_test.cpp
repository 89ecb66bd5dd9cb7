/*
 * Tests the UDP side at three depths. The Udp tests run a TestClient against a real ENet server,
 * some through a Relay, with and without KCP. PayloadsOfEverySort replaces the ENet library by a
 * table of functions that plays back a list of events, and so reaches UdpNetConnection with input
 * a real server would hardly send. The Kcp tests join two Kcp objects by plain containers and
 * count the time themselves, which makes losses and delays repeatable.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <random>

#include "core/utility/utils.h"
#include "native/enet/line.h"
#include "native/enet/relay.h"
#include "network/buffer_helper.h"
#include "network/test_client.h"
#include "network/udp_connection.h"

namespace ZQ::Network {

namespace {

/// An ENet server that answers every payload with "0" and the frame that `answer` makes of it.
class UdpServer {
public:
    // The address keeps port 0, so the system picks a free one, which is read back from the host.
    // Once the thread runs, the host belongs to it until the destructor has joined it, as ENet
    // does no locking; tests learn of its state through the atomics.
    explicit UdpServer(std::function<std::string(std::string)> answer) {
        enet_initialize();
        ENetAddress address{};
        enet_address_set_host_ip(&address, "127.0.0.1");
        host = enet_host_create(&address, 64, Line::channels, 0, 0);
        port = host->address.port;
        thread = std::thread([this, answer] {
            ENetEvent event;
            std::unique_ptr<Line> line;
            // Each pass takes the waiting events, updates the line and then flushes, so that
            // answers and whatever the update queued leave at once and not with the next service
            // call.
            for (; !end; enet_host_flush(host)) {
                while (enet_host_service(host, &event, 1) > 0) {
                    if (event.type == ENET_EVENT_TYPE_CONNECT) {
                        // The number the client sent along with its connect request: 1 with KCP, 0
                        // without. The Line gets the same number, so both ends speak the same
                        // mode.
                        mode = event.data;
                        clientPort = event.peer->address.port;
                        line = std::make_unique<Line>(event.peer, event.data);
                    } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
                        line = nullptr;
                        gone = true;
                    } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
                        line->Receive(event.channelID, event.packet, [&](ENetPacket* packet) {
                            const std::string payload =
                                answer({reinterpret_cast<char*>(packet->data), packet->dataLength});
                            // `answer` has received a copy of the bytes, so the packet can go
                            // before the reply is sent.
                            enet_packet_destroy(packet);
                            if (!payload.empty())
                                line->Send(reinterpret_cast<const uint8_t*>(payload.data()), payload.size(), true);
                            else
                                enet_peer_disconnect(event.peer, 0);
                        });
                    }
                }
                if (line) line->Update();
            }
        });
    }
    ~UdpServer() {
        end = true;
        thread.join();
        enet_host_destroy(host);
    }

    uint16_t port = 0;
    // 99 is neither of the two modes, so a check of the mode can't pass before a client has
    // connected.
    std::atomic<uint32_t> mode{99}, clientPort{0};
    std::atomic<bool> gone{false};

private:
    ENetHost* host;
    std::atomic<bool> end{false};
    std::thread thread;
};

/// Answers with the number in the message, in a frame that needs many datagrams now and then.
std::string Echo(const std::string& frame) {
    // The number sits behind 4 bytes of length, 1 of flags and 2 of message, at offset 7, and
    // needs 4 bytes: 11 in all. Anything shorter gives an empty answer, on which the server
    // disconnects.
    if (frame.size() < 11) return {};
    const uint32_t number = ReadInt(reinterpret_cast<const uint8_t*>(frame.data()), 7);
    const std::string answer = ServerFrame(number, std::string(number % 50 == 7 ? 30000 : 20, 'r'));
    // The first character tells the client how to read the rest: "0" for a plain frame, "1" for a
    // compressed one. Odd and even numbers make sure that both kinds occur.
    return number % 2 ? "0" + answer : "1" + ZQ::Utility::Utils::Compress(answer);
}

std::string Numbered(uint32_t number) {
    // Two zero bytes and then the number, which puts it at offset 7 of an unencrypted frame, where
    // Echo looks for it.
    uint8_t bytes[6] = {};
    WriteInt(bytes, 2, number);
    return {reinterpret_cast<char*>(bytes), 6};
}

}  // namespace

TEST(Udp, BothModesDeliverEverythingInOrderOverABadNetwork) {
    for (const bool kcp : {false, true}) {
        UdpServer server(Echo);
        Relay relay(Relay::Loopback(0), Relay::Loopback(server.port), 10);
        TestClient client;
        client.SetKcpEnable(kcp);
        client.ConnectServer("127.0.0.1", relay.Port());
        // Switched off again while the connection is still being made: the mode must be the one
        // that held when ConnectServer was called. The check of server.mode below would show a
        // later reading.
        client.SetKcpEnable(false);
        ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
        client.SetAesPriviteKey("0123456789abcdef");
        for (uint32_t i = 0; i < 300; ++i)
            client.SendPackedDataReliable(Numbered(i) + std::string(i * 37 % 3000, 'm'), false);
        ASSERT_TRUE(client.Until([&] { return client.packets.size() == 300; }, 60000))
            << kcp << " " << client.packets.size();
        for (uint32_t i = 0; i < 300; ++i) {
            ASSERT_EQ(client.packets[i].code, int(i));
            ASSERT_EQ(client.packets[i].body, std::string(i % 50 == 7 ? 30000 : 20, 'r'));
        }
        // Shows that there really were losses to make good.
        EXPECT_GT(relay.Lost(), 10);
        EXPECT_EQ(server.mode, kcp ? 1u : 0u);
        // The frame has 4 + 1 + 2 = 7 bytes, too few for a number.
        client.SendPackedDataReliable("..", false);  // the server's sign to hang up
        EXPECT_TRUE(client.UntilEvent("NET_DISCONNECTED 2"));
    }
}

TEST(Udp, ClosingTellsTheServer) {
    UdpServer server(Echo);
    TestClient client;
    client.ConnectServer("localhost", server.port);
    ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
    client.ClosePeer();
    EXPECT_TRUE(client.Until([&] { return server.gone.load(); }));
    EXPECT_FALSE(client.HasConnectedPeer());

    // What a server still sends to a lost connection must not meet the next one.
    const uint32_t before = server.clientPort;
    client.ConnectServer("127.0.0.1", server.port);
    // Waits for the count, since the first NET_CONNECTED is still in the list and UntilEvent would
    // return at once. Two events also mean that ClosePeer raised none.
    ASSERT_TRUE(client.Until([&] { return client.events.size() == 2; }));
    EXPECT_NE(server.clientPort, before);
    // The port is out of range, yet the connection that was open before is gone afterwards.
    client.ConnectServer("127.0.0.1", 70000);
    EXPECT_FALSE(client.HasConnectedPeer());
}

TEST(Udp, OnlyTheLastOfManyConnectsIsHeardOf) {
    UdpServer server(Echo);
    TestClient client;
    for (int pause : {0, 12}) {
        client.order.clear();
        for (int i = 0; i < 20; ++i) {
            client.ConnectServer(i % 3 ? "127.0.0.1" : "localhost", server.port);
            std::this_thread::sleep_for(std::chrono::milliseconds(pause));
            if (i % 2) client.ClosePeer();
        }
        client.Until([] { return false; }, 100);
        EXPECT_EQ(client.order, std::vector<std::string>()) << pause;
        client.ConnectServer("127.0.0.1", server.port);
        ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
        client.Until([] { return false; }, 50);
        EXPECT_EQ(client.order.size(), 1u) << pause;
    }
}

TEST(Udp, ReachesServersOverIp6) {
    for (const bool kcp : {false, true}) {
        UdpServer server(Echo);
        // The server listens on IPv4 alone; the relay takes the client's IPv6 datagrams and passes
        // them on.
        Relay gate(Relay::Ip6(in6addr_loopback, 0), Relay::Loopback(server.port));
        TestClient client;
        client.SetKcpEnable(kcp);
        client.ConnectServer("::1", gate.Port());
        client.SetKcpEnable(false);
        ASSERT_TRUE(client.UntilEvent("NET_CONNECTED 0"));
        client.SetAesPriviteKey("0123456789abcdef");
        for (uint32_t i = 0; i < 60; ++i) client.SendPackedDataReliable(Numbered(i), false);
        ASSERT_TRUE(client.Until([&] { return client.packets.size() == 60; })) << kcp << " " << client.packets.size();
        EXPECT_EQ(client.packets[7].body.size(), 30000u);
        client.ClosePeer();
        EXPECT_TRUE(client.Until([&] { return server.gone.load(); }));  // the goodbye still gets through
    }
}

TEST(Udp, PayloadsOfEverySort) {
    // A library that says what the test wants.
    struct Event {
        int32_t code;
        uintptr_t peer;
        std::string payload;
    };
    // Static, because the lambdas below become plain function pointers and can't capture.
    static std::deque<Event> events;
    static int freed;
    EnetProxy::Library fake{};
    fake.initialize = [] {};
    fake.connect_server = [](const char*, uint32_t) { return reinterpret_cast<void*>(7); };
    // Plays one event per call: 0 for nothing, 1 connected, 2 disconnected, 3 data. Just the last
    // one sets a payload, in an array of its own that has to come back through free_data.
    fake.tick = [](void** peer, void** payload, uint32_t* length) {
        if (events.empty()) return 0;
        const Event event = events.front();
        events.pop_front();
        *peer = reinterpret_cast<void*>(event.peer);
        if (event.code != 3) return event.code;
        auto* storage = new uint8_t[event.payload.size() + 1];
        std::memcpy(storage, event.payload.data(), event.payload.size());
        *payload = storage;
        *length = uint32_t(event.payload.size());
        return 3;
    };
    fake.free_data = [](void* payload) {
        delete[] static_cast<uint8_t*>(payload);
        return ++freed;
    };
    fake.close_peer = [](void*) {};
    EnetProxy::Use(&fake);

    struct Handler : INetworkEventHandler {
        std::vector<std::string> seen;
        void OnConnected(INetworkConnection*) override { seen.push_back("connected"); }
        void OnDisconnected(INetworkConnection*, int32_t error) override {
            seen.push_back("gone " + std::to_string(error));
        }
        void OnData(INetworkConnection*, const uint8_t* bytes, size_t length) override {
            seen.emplace_back(reinterpret_cast<const char*>(bytes), length);
        }
    } handler;
    {
        UdpNetConnection connection(&handler);
        events = {{1, 7, ""}};
        connection.OnUpdate();
        EXPECT_EQ(events.size(), 1u);  // not connected: nothing is polled
        connection.ConnectServer("x", 1);
        // With the "0" in front this makes 65532 bytes, the most that is accepted here; the entry
        // with one more byte is dropped.
        const std::string longest(65531, 'l');
        // Peer 7 is the handle that connect_server returned, so events of peer 8 are passed over.
        // Of the payloads for peer 7, the overlong, the empty, the broken and the one that unpacks
        // to more than longestFrame are dropped without ending the connection. A lone "0" is valid
        // and delivers no bytes, and a zero byte in front is read as compressed, like "1".
        events = {{1, 7, ""},
                  {1, 8, ""},
                  {2, 8, ""},
                  {3, 8, "0other"},
                  {3, 7, "0" + longest},
                  {3, 7, "0" + longest + "l"},
                  {3, 7, ""},
                  {3, 7, FromHex("31 63 60 60 E0 67 00 01 E6 57 5C 4C F9 D9 00")},
                  {3, 7, '\0' + ZQ::Utility::Utils::Compress("frame")},
                  {3, 7, "1broken"},
                  {3, 7, "1" + ZQ::Utility::Utils::Compress(std::string(longestFrame + 1, 'x'))},
                  {3, 7, "0"},
                  {2, 7, ""}};
        const int payloads =
            int(std::count_if(events.begin(), events.end(), [](const Event& event) { return event.code == 3; }));
        freed = 0;
        connection.OnUpdate();
        const std::vector<std::string> expected{
            "connected", longest, FromHex("00 00 00 0F 00 00 00 00 00 03 EA 0A 02 6F 6B"), "frame", "", "gone 2"};
        EXPECT_TRUE(handler.seen == expected) << handler.seen.size();
        // Dropped payloads have to be freed as well, those of the other peer included.
        EXPECT_EQ(freed, payloads);

        // While the pool has no array the payload waits, and nothing else is polled.
        std::vector<BufferHelper::Buffer> taken;
        while (auto buffer = BufferHelper::GetBuffer(1)) taken.push_back(buffer);
        // The first payload is taken from the library and kept, the second stays in the list,
        // hence a size of 1. After the buffers are back, one update delivers both in their order.
        events = {{3, 7, "0waits"}, {3, 7, "0next"}};
        handler.seen.clear();
        connection.OnUpdate();
        connection.OnUpdate();
        EXPECT_TRUE(handler.seen.empty());
        EXPECT_EQ(events.size(), 1u);
        for (const auto& buffer : taken) BufferHelper::ReleaseBuffer(buffer);
        connection.OnUpdate();
        EXPECT_EQ(handler.seen, (std::vector<std::string>{"waits", "next"}));
    }
    // Comes after the block, so that the connection still meets the fake when it is destroyed, and
    // before `fake` itself goes out of scope.
    EnetProxy::Use(nullptr);
}

/// Milliseconds from sending a message to having it, for one each 5 ms over a line that takes 30 ms. Time is counted,
/// not waited for.
static std::vector<uint32_t> Delays(const std::function<bool(uint32_t datagram)>& getsLost) {
    // Entries with the same time keep their order of insertion, so datagrams don't overtake each
    // other.
    std::multimap<uint32_t, std::pair<Kcp*, std::vector<uint8_t>>> line;  // by the time of arrival
    uint32_t now = 1000, datagrams = 0;
    Kcp* ends[2];
    auto onto = [&](int other) {
        return [&, other](const uint8_t* data, size_t size) {
            // Counts both directions, lost ones included, so the number may name data or an
            // acknowledgement. ends[other] is read when a datagram is sent, because the array is
            // filled after both objects exist.
            if (!getsLost(datagrams++)) line.insert({now + 30, {ends[other], {data, data + size}}});
        };
    };
    Kcp sender(1, onto(1)), receiver(1, onto(0));
    ends[0] = &sender, ends[1] = &receiver;
    std::vector<uint32_t> sent, delays;
    std::vector<uint8_t> message;
    for (; delays.size() < 300 && now < 60000; ++now) {
        for (; !line.empty() && line.begin()->first <= now; line.erase(line.begin())) {
            auto& [end, datagram] = line.begin()->second;
            end->Input(datagram.data(), datagram.size(), now);
        }
        while (receiver.Receive(message)) delays.push_back(now - sent[delays.size()]);
        if (now % 5 == 0 && sent.size() < 300) {
            sender.Send(reinterpret_cast<const uint8_t*>("moved"), 5);
            sent.push_back(now);
        }
        // Follows the send above, so a message waits less than 10 ms for the next update: one sent
        // at 1005 leaves at 1010.
        if (now % 10 == 0) sender.Update(now), receiver.Update(now);
    }
    return delays;
}

TEST(Kcp, WaitsOneRoundTripForWhatGotLost) {
    constexpr uint32_t way = 30, step = 10;
    auto longest = [](const std::vector<uint32_t>& delays) { return *std::max_element(delays.begin(), delays.end()); };
    // Up to 10 ms until the update and 30 ms on the way: 40.
    EXPECT_LE(longest(Delays([](uint32_t) { return false; })), way + step);
    for (uint32_t lost = 0; lost < 250; ++lost) {
        const auto delays = Delays([&](uint32_t datagram) { return datagram == lost; });
        // A message that never arrived would leave no delay behind, and the longest of the rest
        // could still look good.
        ASSERT_EQ(delays.size(), 300u) << lost;
        // What follows the gap has to arrive, the news of it go back and the repeat come over:
        // three ways of 30 ms, each with up to one step of waiting, 120 ms in all.
        EXPECT_LE(longest(delays), 3 * way + 3 * step) << lost;
    }
}

// Passes if 2000 rounds of damaged input end without a crash or a hang; what arrives is not
// compared.
TEST(Kcp, DamagedDatagramsDoNoHarm) {
    std::vector<std::string> wire;
    Kcp sender(1,
               [&](const uint8_t* data, size_t size) { wire.emplace_back(reinterpret_cast<const char*>(data), size); });
    Kcp receiver(1, [](const uint8_t*, size_t) {});
    std::mt19937 random(9);
    std::vector<uint8_t> message(5000, 1);
    for (uint32_t now = 0; now < 20000; now += 10) {
        sender.Send(message.data(), random() % 5000);
        sender.Update(now);
        for (std::string& datagram : wire) {
            // Flips up to two bits in each datagram.
            for (int i = random() % 3; i > 0; --i) datagram[random() % datagram.size()] ^= char(1 << random() % 8);
            // Half of the datagrams may also lose their tail, but at least one byte remains. The
            // copy is exactly as long as what is left, so a memory checker notices a read past the
            // end.
            const std::vector<uint8_t> exact(datagram.begin(),
                                             datagram.end() - ptrdiff_t(random() % 2 * (random() % datagram.size())));
            receiver.Input(exact.data(), exact.size(), now);
            // The sender gets its own damaged data back, since the receiver's output goes nowhere.
            sender.Input(exact.data(), exact.size(), now);
        }
        wire.clear();
        while (receiver.Receive(message)) {
        }
        receiver.Update(now);
        // Receive leaves the vector at the size of what came, while the next Send may read up to
        // 4999 bytes from it.
        message.resize(5000);
    }
}

}  // namespace ZQ::Network
