/*
 * Checks that connecting by host name does not hold up the caller, over TCP and over ENet's UDP
 * alike. The test puts its own getaddrinfo in front of the real one, and a shared atomic flag
 * decides when the two made-up names get their answer. Each round connects while lookups hang,
 * then lets them finish and counts the visitors that reach the local servers.
 */
#include <dlfcn.h>
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <atomic>
#include <cstring>

#include "network/test_client.h"

using namespace std::chrono_literals;

static std::atomic<bool> nameServerAnswers{false};

/// A name server that takes its time: it knows "slow.test", once it is allowed to, and never finds "gone.test".
/// Everything else goes to the real one.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** result) {
    // RTLD_NEXT finds the definition after this one; a plain call by name would come back here
    // without end.
    static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const bool isSlow = name && std::strcmp(name, "slow.test") == 0,
               isGone = name && std::strcmp(name, "gone.test") == 0;
    // A numeric-only lookup asks no name server, so it goes straight to the real function.
    if ((isSlow || isGone) && !(hints->ai_flags & AI_NUMERICHOST)) {
        while (!nameServerAnswers) std::this_thread::sleep_for(1ms);
        if (isGone) return EAI_NONAME;
        name = "127.0.0.1";
    }
    return real(name, service, hints, result);
}

TEST(Lookup, NobodyWaitsForANameServer) {
    std::atomic<int> visitors{0};
    TestServer tcpServer([&](int peer) {
        ++visitors;
        TestServer::WaitForEnd(peer);
    });
    enet_initialize();
    ENetAddress address{htonl(INADDR_LOOPBACK), 0};
    ENetHost* udpServer = enet_host_create(&address, 4, 2, 0, 0);
    for (const bool tcp : {true, false}) {
        const uint16_t port = tcp ? tcpServer.port : udpServer->address.port;
        // Returning false lets a wait run its full time while ENet is still being served.
        const auto serve = [&] {
            ENetEvent event;
            while (enet_host_service(udpServer, &event, 0) > 0) visitors += event.type == ENET_EVENT_TYPE_CONNECT;
            return false;
        };
        visitors = 0;
        // The round before left this true, and the lookup has to hang again.
        nameServerAnswers = false;
        TestClient client;
        client.ConnectServer("slow.test", port, tcp);  // would never return if it waited
        client.ClosePeer();
        client.ConnectServer("slow.test", port, tcp);
        client.SendPackedDataReliable("..to nobody yet");
        client.Until(serve, 50);
        EXPECT_TRUE(client.events.empty());
        nameServerAnswers = true;
        EXPECT_TRUE(client.Until([&] { return serve() || client.events.size() == 1; }));
        EXPECT_EQ(client.events, std::vector<std::string>{"NET_CONNECTED 0"});
        client.Until(serve, 50);
        EXPECT_EQ(visitors, 1);  // the first connect was taken back in time

        // The flag is still true, so this lookup fails at once; UDP adds an event for it, TCP does
        // not.
        client.ConnectServer("gone.test", port, tcp);
        client.Until(serve, 100);
        EXPECT_EQ(client.events.size(), tcp ? 1u : 2u);  // as with a server that isn't there
        EXPECT_EQ(client.events.back(), tcp ? "NET_CONNECTED 0" : "NET_DISCONNECTED 2");
    }
    enet_host_destroy(udpServer);
}
