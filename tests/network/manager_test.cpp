/*
 * Runs the network manager inside a small game, with Lua handlers that talk to a local TCP server.
 * Messages gather in netDataList and reach the handlers while frames run, so the tests alternate
 * frames with short sleeps until enough has been heard. They cover an ordinary conversation,
 * handlers that close or reconnect with messages pending, and handlers that fail or destroy things
 * halfway through a thousand messages.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/script/convert.h"
#include "engine/script/describe.h"
#include "network/network_manager.h"
#include "network/test_client.h"
#include "support/game_test.h"

/// What a packet that is handed to scripts holds.
struct PacketBytes {
    static std::string At(void* address, int size) { return {static_cast<const char*>(address), size_t(size)}; }
};
DESCRIBE(PacketBytes) {
    type.Statics<&PacketBytes::At>();
}

/// The messages that have arrived and wait for a frame.
size_t Waiting(const ZQ::Network::NetworkCore& core);
// Its friend function is defined once the template is instantiated, and then reads the list
// through the member pointer it was given.
template <auto list>
struct ListOfMessages {
    friend size_t Waiting(const ZQ::Network::NetworkCore& core) { return core.SizeOf(list); }
};
// Access checks do not apply to the arguments of an explicit instantiation, so this may name a
// member that ordinary code could not.
template struct ListOfMessages<&ZQ::Network::NetworkCore::netDataList>;

TEST(NetworkManager, ScriptsConnectTalkAndHearOfTheEnd) {
    TestServer server([](int peer) {
        // Of the 16 bytes, 4 are the code and 5 the text, which leaves 7 for the header.
        const std::string hello = TestServer::Receive(peer, 16);  // plain: the header, a code and "hello"
        // Three frames in one send, which the client has to split: a body with a zero byte under
        // the script's key, a negative code without a body, and the echo.
        TestServer::Send(peer, ServerFrame(5, std::string("a\0b", 3), "0123456789abcdef", true, true) +
                                   ServerFrame(-6, "") + ServerFrame(7, hello));
        // Now 4 bytes of code and 3 of text fill one 16-byte AES block, and with the 7 of header
        // that makes 23.
        TestServer::Receive(peer, 23);
        TestServer::Reset(peer);
    });
    GameTest game;
    auto* manager = dynamic_cast<ZQ::Network::NetworkManager*>(game.Add("ZQ.Network.NetworkManager"));
    ASSERT_TRUE(manager);
    EXPECT_EQ(ZQ::FrameworkFacade::netManager(), manager);
    // The %z pattern turns zero bytes into the digit 0, so a body of a, zero, b is heard as a0b.
    game.StartScripts(R"(
        heard = {}
        zq = {
            onMessageOld = function(name, body) heard[#heard + 1] = name .. " " .. tostring(body) end,
            onMessageNew = function(name, address, size, code)
                heard[#heard + 1] = name .. " " .. code .. " " .. PacketBytes.At(address, size):gsub("%z", "0")
            end,
        }
        ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_CONNECTED", "NET_DISCONNECTED", "NET_SERVER_DATA" })
        net = ZQ.FrameworkFacade.netManager
        function connect(port)
            assert(net.usingTCP == false)
            net.usingTCP = true
            net:ConnectServer("127.0.0.1", port)
            net:SetAesPriviteKey("0123456789abcdef")
        end
        function refuse(f, ...)
            local good, problem = pcall(f, ...)
            return not good and problem or "no error"
        end
    )");
    game.Lua().CallFunction("connect", server.port);
    const auto heard = [&] { return game.Lua().lua()->Globals().Get<engine::LuaTable>("heard").List<std::string>(); };
    // Handlers run inside of frames, so waiting has to keep the game going; 5000 rounds bound it
    // if a message never comes.
    const auto until = [&](size_t count) {
        for (int i = 0; i < 5000 && heard().size() < count; ++i) {
            game.Frames(1, 0.001);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    until(1);
    EXPECT_TRUE(game.world.Busy());
    game.Lua().DoString("net:SendPackedDataReliable('..\\0\\0\\0\\1hello', false)");
    until(4);
    game.Lua().DoString("net:SendPackedDataReliable('..\\0\\0\\0\\1bye')");
    until(5);
    EXPECT_THAT(heard(), testing::ElementsAre("NET_CONNECTED 0", "NET_SERVER_DATA 5 a0b", "NET_SERVER_DATA -6 ",
                                              testing::StartsWith("NET_SERVER_DATA 7 "), "NET_DISCONNECTED 10054"));
    EXPECT_EQ(manager->GetNetworkDelay(), 9999u);

    EXPECT_THAT(game.Lua().DoString("return refuse(net.ConnectServer, net, 'x')")[0].Text(),
                testing::HasSubstr("invalid arguments to method: ZQ.Network.NetworkManager.ConnectServer"));
    EXPECT_THAT(game.Lua().DoString("return refuse(net.SendPackedDataReliable, net)")[0].Text(),
                testing::HasSubstr("invalid arguments to method: ZQ.Network.NetworkManager.SendPackedDataReliable"));
    game.Lua().DoString("net:ClosePeer()");
    EXPECT_FALSE(game.world.Busy());
}

TEST(NetworkManager, HandlersMaySendCloseAndConnect) {
    // Every visitor gets three messages at once; the scripts act inside of the handlers.
    std::atomic<int> hellos{0};
    TestServer server([&](int peer) {
        TestServer::Send(peer, ServerFrame(1, "") + ServerFrame(2, "") + ServerFrame(3, ""));
        // Every text these scripts say has five letters, so each packet is 16 bytes; a shorter
        // read means the client has gone.
        for (std::string text; (text = TestServer::Receive(peer, 16)).size() == 16;) {
            ++hellos;
            // This reset brings the scripts their one NET_DISCONNECTED; the connections they close
            // themselves bring none.
            if (text.ends_with("leave")) return TestServer::Reset(peer);
        }
    });
    GameTest game;
    game.Add("ZQ.Network.NetworkManager");
    // The first visit reconnects at message 1, so its 2 and 3 must vanish. The second closes and
    // connects twice at message 2, and just the last attempt may be heard. The third says leave
    // and reconnects on the disconnect. The fourth speaks, closes and then raises an error.
    game.StartScripts(R"(
        heard, visits = {}, 0
        net = ZQ.FrameworkFacade.netManager
        local function connect()
            net:ConnectServer("127.0.0.1", port, true)
            net:SetAesPriviteKey("0123456789abcdef")
        end
        local function say(text) net:SendPackedDataReliable("..\0\0\0\1" .. text, false) end
        zq = {
            onMessageOld = function(name)
                heard[#heard + 1] = name
                if name == "NET_DISCONNECTED" then return connect() end
                visits = visits + 1
                say("hello")
            end,
            onMessageNew = function(name, address, size, code)
                heard[#heard + 1] = tostring(code)
                if visits == 1 then connect()                                   -- two messages are still to come
                elseif visits == 2 and code == 2 then net:ClosePeer() connect() net:ClosePeer() connect()
                elseif visits == 3 and code == 3 then say("leave")
                elseif visits == 4 and code == 3 then say("later") net:ClosePeer() error("and then it fails") end
            end,
        }
        ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_CONNECTED", "NET_DISCONNECTED", "NET_SERVER_DATA" })
        function start(to) port = to connect() end
    )");
    game.Lua().CallFunction("start", server.port);
    const auto heard = [&] {
        std::string all;
        for (const std::string& one : game.Lua().lua()->Globals().Get<engine::LuaTable>("heard").List<std::string>())
            all += one + " ";
        return all;
    };
    // The full transcript has 91 characters, and the last packet may reach the server after the
    // scripts fall silent, so both are waited for.
    for (int i = 0; i < 5000 && (hellos < 6 || heard().size() < 91); ++i) {
        game.Frames(1, 0.001);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(heard(), "NET_CONNECTED 1 NET_CONNECTED 1 2 NET_CONNECTED 1 2 3 NET_DISCONNECTED NET_CONNECTED 1 2 3 ");
    EXPECT_EQ(hellos, 6);  // four of them, a goodbye, and what was said just before closing
    // The close has to hold although its handler failed right after it.
    EXPECT_FALSE(game.world.Busy());
}

TEST(NetworkManager, HandlersMayFailAThousandTimesAndTakeTheGroundAway) {
    TestServer server([](int peer) {
        std::string frames;
        for (uint32_t i = 0; i < 1000; ++i) frames += ServerFrame(i, "");
        TestServer::Send(peer, frames);
        TestServer::WaitForEnd(peer);
    });
    // What the handler of message 500 does, besides failing, and how many are heard in all.
    for (const auto& [last, heard] : {std::pair<std::string, int>{"", 1000},
                                      {"engine.SceneObject.DestroyNow(net)", 501},
                                      {"ZQ.AppFacade.instance = nil", 501}}) {
        GameTest game;
        auto* manager = dynamic_cast<ZQ::Network::NetworkManager*>(game.Add("ZQ.Network.NetworkManager"));
        // The count goes up before anything fails, so message 500 is itself included: 0 to 500
        // makes 501. A message out of order trips the assert and leaves the count short.
        game.StartScripts(R"(
            heard = 0
            net = ZQ.FrameworkFacade.netManager
            zq = {
                onMessageOld = function() end,
                onMessageNew = function(name, address, size, code)
                    assert(code == heard)
                    heard = heard + 1
                    if code == 500 then )" +
                          last + R"( end
                    error("handler " .. code)
                end,
            }
            ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_CONNECTED", "NET_SERVER_DATA" })
            function connect(port) net:ConnectServer("127.0.0.1", port, true) end
        )");
        game.Lua().CallFunction("connect", server.port);
        // No frame runs here, so all thousand messages are already waiting when the first handler
        // is called.
        for (int i = 0; i < 10000 && Waiting(*manager) < 1000; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        ASSERT_EQ(Waiting(*manager), 1000u);
        game.Logged();
        // Fetched before the frames, because the script may take the application away; counting
        // then no longer goes through game.Lua().
        auto scripts = game.Lua().lua();
        const auto count = [&] { return scripts->Globals().Get<int>("heard"); };
        for (int i = 0; i < 3000 && count() < heard; ++i) {
            game.Frames(1, 0.001);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        // The loop stops once the count is reached, so extra frames give surplus messages the
        // chance to show up.
        game.Frames(3, 0.001);
        EXPECT_EQ(count(), heard) << last;
        // Each handler ends in an error, and each error must be logged without stopping the
        // messages after it.
        EXPECT_GE(int(game.Logged(engine::LogLevel::Error).size()), heard) << last;
    }
}
