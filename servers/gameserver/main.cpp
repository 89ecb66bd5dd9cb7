/// The game server of the sample game. It needs nothing but this program:
///
///     gameserver [--world FILE] [--port N] [--port-file FILE] [--keys FILE] [--client-settings FILE] [--everywhere]
///                [--lose N] [--flood MB] [--confuse N] [--payments FILE] [--clock FILE]
///                [--bags FILE] [--leaps]
///
/// The world is servers/gameserver/world.json unless another file is given.
/// Port 0, or none, takes a free one; TCP and UDP share the number, which is printed and written to the port file.
/// The keys last as long as the server unless they have a file; the client finds its own in the settings of its
/// package.
/// The payment service books payments in the file of `--payments`; on this machine the client's phone plays it.
/// What players own lasts as long as the server unless it has a file, `--bags`.
/// `--lose 10` plays a bad network: of a hundred datagrams ten get lost in each direction.
/// `--flood 100` plays a mad server: every 20 s each player gets 100 MB of messages, as fast as the client takes them.
/// `--confuse 20` plays a confused one: 20 times a second each player gets a message without any sense.
/// `--clock FILE` lets its time pass with that of played clients, see engine/base/shared_clock.h.
/// `--leaps` lets players be anywhere at once, for tests that don't want to walk.
/// docs/server-protocol.md tells how to write such a server in another language.
#include <algorithm>
#include <chrono>
#include <fstream>
#include <iostream>
#include <map>
#include <optional>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/shared_clock.h"
#include "engine/base/text.h"
#include "keys.h"
#include "network/frame.h"
#include "nonsense.h"
#include "transport.h"
#include "world.h"

/// Between the wire and the world: keys, codes and the first words with each client.
class GameServer : public Transport::Handler {
public:
    GameServer(uint16_t port, bool everywhere, int lostPercent, int flood, int confusion, GameKeys keys,
               engine::Json world)
        : confusion(confusion),
          flood(size_t(flood) << 20),
          keys(std::move(keys)),
          transport(port, everywhere, lostPercent, *this),
          game(std::move(world), [this](World::Player player, world::Code code,
                                        const google::protobuf::Message& message) { Send(player, code, message); }) {}

    uint16_t Port() const { return transport.Port(); }

    /// Payments that are booked there from now on.
    void ReadPayments(const std::string& file) {
        payments = file;
        paymentsRead = size_t(engine::FileSize(file));
    }

    void KeepBags(const std::string& file) { game.KeepBags(file); }
    void AllowLeaps() { game.AllowLeaps(); }

    void FollowClock(const std::string& file) { clock.emplace(file); }

    void Run() {
        double last = Now();
        for (;;) {
            transport.Poll(10);
            if (flood > 0) Flood();
            const double now = Now(), passed = now - last;
            if (passed < 0.05) continue;
            last = now;
            game.Step(passed);
            if (confusion > 0) Confuse(passed);
            TakePayments();
            for (auto next = sessions.begin(); next != sessions.end();) {
                auto& [client, session] = *next++;
                if ((session.silent += passed) > (session.plays ? patience : timeToLogIn)) CutOff(client);
            }
        }
    }

private:
    double Now() const {
        if (clock) return clock->Now();
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    std::optional<engine::SharedClock> clock;

    void TakePayments() {
        std::ifstream file(payments);
        file.seekg(std::streamoff(paymentsRead));
        for (std::string line; std::getline(file, line) && !file.eof();) {
            paymentsRead += line.size() + 1;
            try {
                const engine::Json booked = engine::Json::Parse(line, payments);
                game.Paid(booked["order"].Text(), booked["amount"].Number(), booked["paid"].Bool());
            } catch (const engine::JsonError& error) {
                engine::Warn("{}", error.what());
            }
        }
    }
    std::string payments;
    size_t paymentsRead = 0;

    /// Heartbeats, and buffs of beings that never were.
    void Flood() {
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - lastFlood;
        if (passed.count() > 20) {
            lastFlood = std::chrono::steady_clock::now();
            for (auto& [client, session] : sessions) session.flood = session.plays ? flood : 0;
        }
        for (auto& [client, session] : sessions)
            while (session.flood > 0 && transport.Unsent(client) < 1 << 20) {
                Send(client, world::HEARTBEAT, world::Heartbeat());
                session.flood -= std::min(session.flood, out.Size());
                world::Buffs buffs;
                buffs.set_id(++session.strangers);
                Send(client, world::BUFFS, buffs);
                session.flood -= std::min(session.flood, out.Size());
            }
    }

    void Confuse(double seconds) {
        for (nonsenseDue += seconds * confusion; nonsenseDue >= 1; --nonsenseDue)
            for (auto& [client, session] : sessions) {
                if (!session.plays) continue;
                const auto [code, body] = nonsense.Next(session.met);
                Send(client, code, body);
            }
    }
    const int confusion;  // messages a second
    double nonsenseDue = 0;
    Nonsense nonsense;

    // Seconds without a word after which a player is cut off; and after which a stranger is, whatever he says.
    static constexpr double patience = 30, timeToLogIn = 20;
    static constexpr int mostStrangers = 32;
    const size_t flood;  // bytes
    std::chrono::steady_clock::time_point lastFlood = std::chrono::steady_clock::now();

    struct Session {
        std::string aes;     // none until the client has said hello
        bool plays = false;  // a stranger until then
        double silent = 0;
        std::vector<uint64_t> met;                       // whose spawns it was sent
        size_t flood = 0;                                // still to come
        uint64_t strangers = 4'611'686'020'000'000'000;  // ids in the flood, one after another, which no being has
    };

    void OnConnected(Transport::Client client) override {
        sessions[client];
        engine::Log("client {} connected", client);
        // Strangers keep nobody out: of too many the first one goes.
        const auto isStranger = [](const auto& entry) { return !entry.second.plays; };
        if (std::ranges::count_if(sessions, isStranger) > mostStrangers)
            CutOff(std::ranges::find_if(sessions, isStranger)->first);
    }
    void CutOff(Transport::Client client) {
        game.Lose(client);
        transport.Drop(client, true);
        sessions.erase(client);
    }

    void OnGone(Transport::Client client) override {
        game.Lose(client);
        sessions.erase(client);
        engine::Log("client {} is gone", client);
    }

    void OnFrame(Transport::Client client, const uint8_t* frame, size_t length) override {
        Session& session = sessions[client];
        if (session.plays) session.silent = 0;
        const ZQ::Network::FrameKeys with{session.aes, keys.clientPublic, keys.serverPrivate};
        try {
            // Clients never compress, and nobody plays without encryption.
            if (ZQ::Network::GetMsgCompress(frame) || !ZQ::Network::GetMsgEncrpty(frame) ||
                !ZQ::Network::DecodeFrame(frame, length, with, record, scratch))
                throw std::runtime_error("an unknown sort of frame");
            const auto code = world::Code(ZQ::Network::ReadInt(record.Data(), 4));
            const size_t end = ZQ::Network::ReadInt(record.Data(), 0);
            Hear(client, session, code, {reinterpret_cast<const char*>(record.Data()) + 8, end - 8});
        } catch (const std::exception& error) {
            engine::Warn("client {} is dropped: {}", client, error.what());
            transport.Drop(client);
        }
    }

    void Hear(Transport::Client client, Session& session, world::Code code, const std::string& body) {
        if (session.aes.empty()) {
            if (code != world::HELLO) throw std::runtime_error("it didn't say hello");
            world::SessionKey key;
            key.set_key(engine::HexEncode(engine::RandomBytes(8)));
            // The last one with RSA. The client can only read AES once it has answered, so nothing else goes before
            // that.
            Send(client, world::SESSION_KEY, key);
            session.aes = key.key();
            return;
        }
        if (code == world::HEARTBEAT) {
            world::Heartbeat beat;
            if (beat.ParseFromString(body)) Send(client, world::HEARTBEAT, beat);
        } else if (code == world::LEAVE) {
            world::Leave leave;
            const bool cut = leave.ParseFromString(body) && leave.reset();
            if (!cut) game.Leave(client);
            transport.Drop(client, cut);
        } else if (session.plays) {
            game.Hear(client, code, body);
        } else {
            world::Login login;
            if (code != world::LOGIN || !login.ParseFromString(body)) throw std::runtime_error("it didn't log in");
            session.plays = game.Enter(client, login);
        }
    }

    void Send(Transport::Client client, world::Code code, const google::protobuf::Message& message) {
        if (code == world::SPAWN && confusion > 0)
            sessions[client].met.push_back(static_cast<const world::Spawn&>(message).id());
        Send(client, code, message.SerializeAsString());
    }
    void Send(Transport::Client client, world::Code code, const std::string& body) {
        const Session& session = sessions[client];
        uint8_t head[6] = {};  // two header bytes, which clients don't read, and the code
        ZQ::Network::WriteInt(head, 2, uint32_t(code));
        const std::string bytes = std::string(reinterpret_cast<char*>(head), sizeof head) + body;
        const bool compress = bytes.size() > 200;
        const size_t length =
            ZQ::Network::BuildFrame(out, bytes, {session.aes, keys.clientPublic, keys.serverPrivate}, true, compress);
        transport.Send(client, {reinterpret_cast<const char*>(out.Data()), length});
    }

    GameKeys keys;
    Transport transport;
    World game;
    std::map<Transport::Client, Session> sessions;
    ZQ::Network::ByteBuffer record, scratch, out;
};

int main(int count, char** arguments) {
    std::map<std::string, std::string> options{{"--port", "0"},
                                               {"--port-file", ""},
                                               {"--keys", ""},
                                               {"--client-settings", ""},
                                               {"--everywhere", ""},
                                               {"--lose", "0"},
                                               {"--world", "servers/gameserver/world.json"},
                                               {"--flood", "0"},
                                               {"--confuse", "0"},
                                               {"--payments", ""},
                                               {"--clock", ""},
                                               {"--bags", ""},
                                               {"--leaps", ""}};
    const auto isSwitch = [](const std::string& option) { return option == "--everywhere" || option == "--leaps"; };
    for (int i = 1; i < count; ++i) {
        const auto option = options.find(arguments[i]);
        if (option == options.end() || (!isSwitch(option->first) && i + 1 == count)) {
            std::cerr << "gameserver [--port N] [--port-file FILE] [--keys FILE] [--client-settings FILE] "
                         "[--everywhere] [--lose N] [--flood MB] [--confuse N] [--world FILE] [--payments FILE] "
                         "[--clock FILE] [--bags FILE] [--leaps]\n";
            return 2;
        }
        option->second = isSwitch(option->first) ? "yes" : arguments[++i];
    }
    int32_t port = 0, lostPercent = 0, flood = 0, confusion = 0;
    if (!engine::Parse(options["--port"], port) || port < 0 || port > 65535) {
        std::cerr << "gameserver: \"" << options["--port"] << "\" is no port\n";
        return 2;
    }
    if (!engine::Parse(options["--lose"], lostPercent) || lostPercent < 0 || lostPercent > 99) {
        std::cerr << "gameserver: \"" << options["--lose"] << "\" is no number from 0 to 99\n";
        return 2;
    }
    if (!engine::Parse(options["--flood"], flood) || flood < 0 || flood > 10000) {
        std::cerr << "gameserver: \"" << options["--flood"] << "\" is no number of megabytes\n";
        return 2;
    }
    if (!engine::Parse(options["--confuse"], confusion) || confusion < 0 || confusion > 10000) {
        std::cerr << "gameserver: \"" << options["--confuse"] << "\" is no number of messages\n";
        return 2;
    }
    try {
        const GameKeys keys = GameKeys::Load(options["--keys"]);
        if (!options["--client-settings"].empty()) keys.GiveToClient(options["--client-settings"]);
        const std::string& file = options["--world"];
        const auto text = engine::ReadFile(file);
        if (!text) throw std::runtime_error("there is no file " + file);
        GameServer server(uint16_t(port), !options["--everywhere"].empty(), lostPercent, flood, confusion, keys,
                          engine::Json::Parse(*text, file, engine::JsonRules::Written));
        if (!options["--clock"].empty()) server.FollowClock(options["--clock"]);
        if (!options["--bags"].empty()) server.KeepBags(options["--bags"]);
        if (!options["--leaps"].empty()) server.AllowLeaps();
        if (!options["--payments"].empty()) server.ReadPayments(options["--payments"]);
        std::cout << "port " << server.Port() << std::endl;
        if (!options["--port-file"].empty()) engine::WriteFile(options["--port-file"], std::to_string(server.Port()));
        server.Run();
    } catch (const std::exception& error) {
        std::cerr << "gameserver: " << error.what() << "\n";
        return 1;
    }
}
