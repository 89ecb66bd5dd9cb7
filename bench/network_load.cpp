/// 100,000 messages of 100 bytes a second from a server, over one TCP connection, to a Lua handler that decodes each:
/// what that does to a game that runs at 60 frames a second. Start it in the project's folder. Prints the rate, how
/// long frames take and how late a message gets there at most; fails when the game can't keep up.
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>
#include <vector>

#include "core/app_facade.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/script_schema.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "network/frame.h"

using Clock = std::chrono::steady_clock;

// The Lua script below sets the same text as its key, so the two must change together.
static constexpr std::string_view key = "0123456789abcdef";
static constexpr int perSecond = 100000, seconds = 10, total = perSecond * seconds;

/// A "Spawn" of 100 bytes, encrypted as the game's are.
static std::string Frame() {
    const std::string name(77, 'n');
    // The length is given because the literal holds zero bytes and would otherwise end at the
    // first one. Its last byte, 10, is the number under which the script enters its handler in
    // zq.commands.
    std::string message("..\0\0\0\x0a", 6);
    message.append("\x08\xe9\x07\x10\x01\x1a\x4d")
        .append(name)
        .append("\x20\x03\x2a\x0a\x0d\0\0\x80\x3f\x1d\0\0\0\x40", 14)
        .append("\x30\x64", 2);
    // The head takes 6 bytes and the body 7 + 77 + 14 + 2 = 100, so a changed literal or name
    // stops the run here instead of skewing the load.
    if (message.size() != 106) std::abort();
    ZQ::Network::ByteBuffer frame;
    const size_t length = ZQ::Network::BuildFrame(frame, message, {key, {}, {}}, true);
    return {reinterpret_cast<const char*>(frame.Data()), length};
}

// Returns 0 when all messages were heard in less than 10.5 seconds, 1 when not, and 2 when the
// listener or the scripts' sources fail.
int main() {
    const auto folder = std::filesystem::temp_directory_path() / ("network_load" + std::to_string(getpid()));
    engine::TheFolders().data = folder;
    engine::LogToConsole(false);
    engine::MarkMainThread();

    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    // No port is set, so bind picks a free one; getsockname then writes it into address, from
    // which the connect call takes it.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) || listen(listener, 1)) return 2;
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    std::atomic<int> sent{0};
    std::thread server([&] {
        const int peer = accept(listener, nullptr, nullptr);
        char hello[64];
        // Waits for the client's first bytes, so the time spent connecting doesn't count towards
        // the pace.
        recv(peer, hello, sizeof hello, 0);
        const std::string frame = Frame();
        const auto start = Clock::now();
        for (std::string bytes; sent < total;) {  // a pace, not a burst
            // Counts from the start, not from the last round, so a late wake-up is made good: with
            // 1,000 sent and 12 ms gone, 1,200 are due and 200 go out. The cap makes the last
            // batch end exactly at total.
            const auto due =
                int(std::min<double>(total, std::chrono::duration<double>(Clock::now() - start).count() * perSecond));
            bytes.clear();
            for (int i = sent; i < due; ++i) bytes += frame;
            for (size_t at = 0; at < bytes.size();) {
                // send may take only a part, so the loop goes on from there. MSG_NOSIGNAL turns a
                // closed connection into an error return instead of a SIGPIPE that would end the
                // process.
                const ssize_t done = send(peer, bytes.data() + at, bytes.size() - at, MSG_NOSIGNAL);
                if (done <= 0) return void(close(peer));
                at += size_t(done);
            }
            sent = due;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        recv(peer, hello, 1, 0);  // until the client goes
        close(peer);
    });

    int heard = 0;
    double longest = 0, sum = 0, late = 0, took = 0;
    std::vector<double> frames;
    {
        engine::World world;
        auto& facade = *ZQ::AppFacade::instance();
        world.NewObject("GameManager")->KeepAcrossScenes();
        const std::string scripts = ZQ::Const::LuaConst::scriptFolder();
        const auto messages = engine::ReadFile("base/scripts/zq/messages.lua");
        std::string schema, error;
        if (!messages || !engine::CompileSchema("servers/gameserver/world.proto", schema, error)) {
            // Returning from here would destroy the server thread while it is still joinable,
            // which calls std::terminate; _Exit runs no destructors.
            std::fprintf(stderr, "start it in the project's folder %s\n", error.c_str());
            std::_Exit(2);
        }
        engine::WriteFile(scripts + "proto/world.lua", schema);
        engine::WriteFile(scripts + "main.lua", "zq = {} function main() end (function(...) " + *messages + R"( end)()
            local decode = require("pb.unsafe").decode
            assert(require("pb").load(require "proto.world"))
            heard, sum = 0, 0
            ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_SERVER_DATA" })
            zq.commands[10] = function(address, size)
                local spawn = decode("world.Spawn", address, size)
                heard, sum = heard + 1, sum + spawn.id + #spawn.name + spawn.position.z
            end
            function connect(port)
                local net = ZQ.FrameworkFacade.netManager
                zq.listen("NET_CONNECTED", function() net:SendPackedDataReliable("..\0\0\0\1", false) end)
                net:ConnectServer("127.0.0.1", port, true)
                net:SetAesPriviteKey("0123456789abcdef")
            end
        )");
        for (const char* manager : {"ZQ.Network.NetworkManager", "ZQ.Mgr.LuaResManager", "ZQ.Mgr.LuaManager"})
            facade.AddManager(engine::FindType(manager));
        facade.GetManager<ZQ::Mgr::LuaResManager>()->SignLuaScriptAsInited({});
        auto& lua = *ZQ::AppFacade::luaManager();
        lua.CallFunction("connect", ntohs(address.sin_port));

        auto next = Clock::now();
        const auto end = next + std::chrono::seconds(3 * seconds);
        auto began = next;
        while (heard < total && Clock::now() < end) {
            // Read ahead of the frame, so only messages sent before it can count as late: 101,000
            // sent and 100,000 heard after the frame make 1,000 / 100,000 s, or 10 ms.
            const int before = sent;
            const auto start = Clock::now();
            if (!before) began = start;
            world.Frame(1.0 / 60);
            const double frame = std::chrono::duration<double, std::milli>(Clock::now() - start).count();
            heard = lua.lua()->Globals().Get<int>("heard");
            if (heard) {
                frames.push_back(frame);
                sum += frame;
                longest = std::max(longest, frame);
                late = std::max(late,
                                double(before - heard) / perSecond * 1000);  // how much of the stream is still to come
            }
            // Counts on from the planned time, not from now, so a frame that ran over shortens the
            // sleeps after it.
            next += std::chrono::microseconds(16667);
            std::this_thread::sleep_until(next);
        }
        took = std::chrono::duration<double>(Clock::now() - began).count();
        // Each message adds its id, the length of its name and its z, 1001 + 77 + 2 = 1080, so one
        // that was decoded wrongly shows up here.
        if (lua.lua()->Globals().Get<double>("sum") != double(heard) * (1001 + 77 + 2)) std::abort();
        world.Shutdown();
    }
    // On Linux this makes an accept that still waits fail, so the join below returns even if no
    // client ever connected.
    shutdown(listener, SHUT_RDWR);
    server.join();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);

    std::sort(frames.begin(), frames.end());
    std::printf("%d of %d messages in %.2f s: %.0f a second\n", heard, total, took, heard / took);
    std::printf(
        "frame: %.2f ms on average, 99 of 100 below %.2f ms, longest %.2f ms; a message is at most %.0f ms late\n",
        sum / double(frames.size()), frames[frames.size() * 99 / 100], longest, late);
    return heard == total && took < seconds * 1.05 ? 0 : 1;
}
