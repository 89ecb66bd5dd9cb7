/*
 * Starts the real game server as a process of its own and plays on it with clients over TCP, UDP
 * and KCP. GameServerProcess owns a folder with the world, the bags, the keys and the settings;
 * the server reports its port and its keys through files there, and Visitor needs both to get in.
 * A Visitor reads its packets in the order of arrival and never goes back, so the order of the
 * Next calls is part of each test. Most tests bring a small world of their own, in which
 * distances, prices and health are known. When the process is stopped, it must still have been
 * running, so a crash fails a test that saw nothing of it.
 */
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <filesystem>
#include <limits>
#include <random>
#include <set>
#include <sstream>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "network/test_client.h"
#include "world.pb.h"

// Handed to posix_spawn, so that the server gets this program's environment. POSIX leaves the
// declaration to the program that uses it.
extern char** environ;

namespace {

/// The real program, on a free port, with keys of its own.
class GameServerProcess {
public:
    /// With a world of its own, as world.json would have it, or with that one; and with bags that it has kept. The items
    /// are those of world.json.
    explicit GameServerProcess(const std::string& world = "", const std::string& bags = "{}") {
        // A folder left over from a process with the same number would bring its old bags and
        // keys.
        std::filesystem::remove_all(folder);
        // A setting that isn't the server's own. The server adds its keys to this file, and Start
        // checks that this one is still there.
        engine::WriteFile(folder + "/settings.json", "{\"other\": 1}");
        // A relative path: the tests have to run in the directory that holds servers.
        const std::string known = "servers/gameserver/world.json";
        engine::Json data =
            engine::Json::Parse(engine::ReadFile(known).value_or(""), known, engine::JsonRules::Written);
        if (!world.empty()) {
            // Taken out before data is replaced, since a test's world brings no items of its own.
            const engine::Json items = data["items"];
            data = engine::Json::Parse(world, "the test's world");
            data.Set("items", items);
        }
        engine::WriteFile(folder + "/world.json", data.Compact());
        engine::WriteFile(bagFile, bags);
        Start();
    }
    ~GameServerProcess() {
        // First the process, then its folder, or the server could still write into it.
        Stop();
        std::filesystem::remove_all(folder);
    }

    /// Once more, with all that it has kept.
    void Restart() {
        // Bags and keys lie in the folder and stay. The port may be another one afterwards, so
        // callers have to read it anew.
        Stop();
        Start();
    }
    /// How it ends by itself that can't begin: its exit code.
    int TryToStart() {
        Stop();
        Spawn();
        int status = 0;
        // Waits without a limit, so this is only for a server that is expected to give up. The
        // number is set to 0, so that nobody later signals or waits for a process that is gone.
        waitpid(std::exchange(process, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    /// It can't open more than so many at a time.
    void LimitFiles(rlim_t count) const {
        // Holds for the process that runs now; after a Restart it has to be set again.
        const rlimit limit{count, count};
        EXPECT_EQ(prlimit(process, RLIMIT_NOFILE, &limit, nullptr), 0);
    }
    /// Seconds of the processor that it has taken.
    double Work() const {
        std::istringstream stat(engine::ReadFile("/proc/" + std::to_string(process) + "/stat").value_or(""));
        std::string skipped;
        // Fields 14 and 15 are the time spent in the program and in the kernel, in clock ticks.
        // Splitting at blanks works because the program's name, field 2, has none.
        for (int i = 0; i < 13; ++i) stat >> skipped;
        double user = 0, system = 0;
        stat >> user >> system;
        return (user + system) / double(sysconf(_SC_CLK_TCK));
    }

    // The process number keeps test programs that run side by side apart. Within one program only
    // one server can exist at a time, as two would share this folder. It is declared before
    // bagFile, which is made from it.
    const std::string folder = std::filesystem::temp_directory_path() / ("gameserver_test" + std::to_string(getpid()));
    const std::string bagFile = folder + "/bags.json";
    uint16_t port = 0;
    std::string clientPrivateKey, serverPublicKey;

private:
    void Spawn() {
        // The server is expected beside the test program, wherever that was built.
        const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "gameserver";
        std::vector<std::string> words{program,
                                       "--port-file",
                                       folder + "/port",
                                       "--keys",
                                       folder + "/keys.json",
                                       "--client-settings",
                                       folder + "/settings.json",
                                       "--world",
                                       folder + "/world.json",
                                       "--bags",
                                       bagFile};
        // These point into words, which therefore may not change until the process is started. The
        // null marks the end, as posix_spawn gets no count.
        std::vector<char*> arguments;
        for (std::string& word : words) arguments.push_back(word.data());
        arguments.push_back(nullptr);
        // Without this Start would find the port of the run before and take it for the new one.
        std::filesystem::remove(folder + "/port");
        EXPECT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments.data(), environ), 0);
    }
    void Start() {
        Spawn();
        port = 0;
        // A file that is absent or still empty reads as 0, so the wait goes on, for at least 20
        // seconds in all.
        for (int i = 0; i < 20000 && port == 0; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            port = uint16_t(std::atoi(engine::ReadFile(folder + "/port").value_or("").c_str()));
        }
        const std::string settings = folder + "/settings.json";
        // The keys are read once the port is known, which relies on the server writing them before
        // its port.
        const auto json = engine::Json::Parse(engine::ReadFile(settings).value_or("{}"), settings);
        EXPECT_EQ(json["other"].Int(), 1);
        clientPrivateKey = json["network"]["clientPrivateKey"].Text();
        serverPublicKey = json["network"]["serverPublicKey"].Text();
    }
    void Stop() {
        if (process == 0) return;
        kill(process, SIGTERM);
        int status = 0;
        waitpid(std::exchange(process, 0), &status, 0);
        // Had the server crashed or ended before the signal, its status would say so here.
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM) << "the server ended by itself: " << status;
    }
    pid_t process = 0;
};

// A player's client that sends and awaits whole world messages. Only Next moves its place in the
// packets, while the list itself keeps everything, so a test can also search what was skipped.
class Visitor : public TestClient {
public:
    explicit Visitor(const GameServerProcess& server) { SetRsaKeys(server.clientPrivateKey, server.serverPublicKey); }

    void Tell(world::Code code, const google::protobuf::Message& message) {
        // The first two bytes go into the frame's header and stay 0; the code follows in the next
        // four, and then the message itself.
        uint8_t head[6] = {};
        WriteInt(head, 2, uint32_t(code));
        SendPackedDataReliable(std::string(reinterpret_cast<char*>(head), 6) + message.SerializeAsString());
    }
    static void WriteInt(uint8_t* buffer, size_t at, uint32_t value) { ZQ::Network::WriteInt(buffer, at, value); }

    /// The next message of this code that fits; whatever comes before it is skipped.
    template <class T>
    T Next(
        world::Code code, std::function<bool(const T&)> fits = [](const T&) { return true; }) {
        // If nothing fits in time, the test goes on with whatever was parsed last, or with an
        // empty message. That is why some callers look for an empty name or an id of 0.
        T message;
        EXPECT_TRUE(Until([&] {
            while (read < packets.size()) {
                // Moved on even if the packet doesn't fit: what one call skips, no later call will
                // find.
                const Packet& packet = packets[read++];
                if (packet.code == code && message.ParseFromString(packet.body) && fits(message)) return true;
            }
            return false;
        })) << "no message "
            << code;
        return message;
    }

    void Enter(uint16_t port, bool tcp, const std::string& name, const std::string& host = "127.0.0.1",
               const std::string& key = "") {
        ConnectServer(host, port, tcp);
        ASSERT_TRUE(UntilEvent("NET_CONNECTED 0"));
        // The order is fixed: there is no AES key yet, so the hello goes out under RSA. The answer
        // brings the session's key, and only then can the login be sent under it.
        Tell(world::HELLO, world::Hello());
        SetAesPriviteKey(Next<world::SessionKey>(world::SESSION_KEY).key());
        // A step of its own, because after a refusal another name can be tried over the same
        // connection.
        LogIn(name, key);
    }
    void LogIn(const std::string& name, const std::string& key) {
        world::Login login;
        login.set_name(name);
        login.set_key(key);
        Tell(world::LOGIN, login);
    }
    /// As a failing network does: the server keeps the player for a while.
    void CutLine() {
        world::Leave leave;
        leave.set_reset(true);
        Tell(world::LEAVE, leave);
        // Only the start is compared, since the number behind it depends on the transport.
        EXPECT_TRUE(Until([&] { return !events.empty() && events.back().starts_with("NET_DISCONNECTED"); }));
    }
    void Wait(int milliseconds) {
        // The condition never holds, so the whole time passes while packets still come in.
        Until([] { return false; }, milliseconds);
    }

private:
    // The first packet that Next has not looked at.
    size_t read = 0;
};

// The server's exact words, so a change there has to be made here, too.
const std::string taken = "this name is taken, and opens on its own player's device only. Another one is free";
/// Nothing but a town.
const std::string town = R"({"maps": {"town": {"from": [-900, -900], "to": [900, 900], "arrival": [0, 0, 0]}}})";

std::string ReasonFor(Visitor& visitor, world::Code code) {
    return visitor
        .Next<world::Refused>(world::REFUSED, [&](const world::Refused& refused) { return refused.code() == code; })
        .reason();
}

}  // namespace

TEST(GameServer, APlayerLivesInItsWorldOverEveryTransport) {
    const GameServerProcess server;
    for (const std::string way : {"TCP", "UDP", "KCP"}) {
        const bool tcp = way == "TCP";
        Visitor anna(server), bert(server);  // Bert keeps to TCP: a program has one UDP connection at a time
        // Set before Enter, which connects, and switched off again before anybody else does.
        anna.SetKcpEnable(way == "KCP");
        // UDP goes over IPv6 here, so that both kinds of address are used.
        anna.Enter(server.port, tcp, "Anna" + way, way == "UDP" ? "::1" : "127.0.0.1");
        anna.SetKcpEnable(false);
        // A player hears first of being let in, then of itself, of the others around and of its
        // bag. The calls below follow that order.
        const uint64_t id = anna.Next<world::Welcome>(world::WELCOME).id();
        EXPECT_EQ(anna.Next<world::Spawn>(world::SPAWN).name(), "Anna" + way);
        world::Spawn item = anna.Next<world::Spawn>(
            world::SPAWN, [](const world::Spawn& spawn) { return spawn.kind() == world::ITEM; });
        EXPECT_EQ(anna.Next<world::Bag>(world::BAG).items(0).name(), "Honey cake");

        // Upper and lower case make no difference to who owns a name.
        bert.Enter(server.port, true, "anna" + way);
        EXPECT_EQ(ReasonFor(bert, world::LOGIN), taken);
        bert.LogIn("Bert" + way, "");
        bert.Next<world::Welcome>(world::WELCOME);
        anna.Next<world::Spawn>(world::SPAWN,
                                [](const world::Spawn& spawn) { return spawn.name().starts_with("Bert"); });

        // Creatures walk by themselves. Each may be on a long way just now, of which she has heard already.
        const auto walks = [](const auto& packet) {
            world::Move move;
            return packet.code == world::MOVE && move.ParseFromString(packet.body) && move.speed() > 0;
        };
        // Searches all packets from the beginning, as the move may have been among those already
        // skipped.
        EXPECT_TRUE(anna.Until([&] { return std::ranges::any_of(anna.packets, walks); }, 60000));

        world::Say say;
        say.set_text("hello");
        anna.Tell(world::SAY, say);
        const auto heard = bert.Next<world::Say>(world::SAY, [&](const world::Say& said) { return said.id() == id; });
        EXPECT_EQ(heard.name() + ": " + heard.text(), "Anna" + way + ": hello");
        anna.Tell(world::SAY, say);
        EXPECT_EQ(ReasonFor(anna, world::SAY), "not so fast");
        // With a line break her words could pass for something that Bert said.
        say.set_text("hello\nBert  I am off");
        anna.Tell(world::SAY, say);
        EXPECT_EQ(ReasonFor(anna, world::SAY), "a text is one line of 1 to 200 characters");

        world::Move far;
        far.mutable_position()->set_x(50);
        anna.Tell(world::MOVE, far);
        // The server answers a move that it doesn't accept with the place where it has her.
        const auto back = anna.Next<world::Move>(world::MOVE, [&](const world::Move& move) { return move.id() == id; });
        EXPECT_LT(std::abs(back.position().x()), 5);  // nobody gets there in a moment

        world::PickUp pickUp;
        pickUp.set_id(item.id());
        // In steps that a runner can make, wherever it lies.
        const int steps = 1 + int(std::hypot(item.position().x(), item.position().z()) / 1.5f);
        for (int i = 0; i <= steps; ++i) {
            const float part = float(i) / float(steps);
            world::Move step;
            step.mutable_position()->set_x(item.position().x() * part);
            step.mutable_position()->set_z(item.position().z() * part);
            anna.Tell(world::MOVE, step);
            // The pauses matter as much as the steps, since the server measures distance against
            // time.
            anna.Until([] { return false; }, 150);
        }
        anna.Tell(world::PICK_UP, pickUp);
        anna.Next<world::Bag>(world::BAG);
        bert.Next<world::Despawn>(world::DESPAWN, [&](const world::Despawn& gone) { return gone.id() == item.id(); });
        // The same thing can't be picked up twice, not even by the one who has it.
        anna.Tell(world::PICK_UP, pickUp);
        EXPECT_EQ(ReasonFor(anna, world::PICK_UP), "there is no such thing near you");

        world::Heartbeat beat;
        beat.set_time(77);
        anna.Tell(world::HEARTBEAT, beat);
        EXPECT_EQ(anna.Next<world::Heartbeat>(world::HEARTBEAT).time(), 77);

        world::Leave leave;
        leave.set_reset(true);
        anna.Tell(world::LEAVE, leave);
        // TCP reports the reset with its own number, the two others with 2.
        EXPECT_TRUE(anna.UntilEvent(tcp ? "NET_DISCONNECTED 10054" : "NET_DISCONNECTED 2"));
        bert.Next<world::Despawn>(world::DESPAWN, [&](const world::Despawn& gone) { return gone.id() == id; });
    }
}

TEST(GameServer, ABlowMeetsWhomItReachesAndNobodyElse) {
    const GameServerProcess server(R"({
        "maps": {"town": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]}},
        "skills": {"1": {}, "8": {"shape": "ring", "size": 6}},
        "monsters": {"post": {"name": "Post", "model": 1, "health": 9000, "strolls": 0, "damage": [0, 0]},
                     "tide": {"name": "Tide", "model": 1, "health": 2000, "horde": true, "ring": 10, "drops": [1]}},
        "herds": [{"monster": "post", "map": "town", "at": [0, 2], "count": 3},
                  {"monster": "post", "map": "town", "at": [0, 40]},
                  {"monster": "tide", "map": "town", "at": [0, 0]}]})");
    Visitor anna(server), bert(server);
    anna.Enter(server.port, true, "Anna");
    std::vector<uint64_t> posts;
    uint64_t tide = 0;
    // The herds are expected in the order in which the world lists them, so that posts[3] is the
    // one 40 m away.
    while (posts.size() < 4 || tide == 0) {
        const auto spawn = anna.Next<world::Spawn>(world::SPAWN);
        if (spawn.name() == "Post") posts.push_back(spawn.id());
        if (spawn.name() == "Tide") tide = spawn.id();
        // Next gave up waiting and returned an empty message.
        if (spawn.name().empty()) FAIL() << "somebody is missing";
    }
    bert.Enter(server.port, true, "Bert");
    bert.Next<world::Welcome>(world::WELCOME);
    // The last number is how many of a horde the client says it has touched.
    const auto strike = [&](uint64_t target, int32_t skill, int32_t touched = 0) {
        world::Attack attack;
        attack.set_target(target), attack.set_skill(skill), attack.set_touched(touched);
        anna.Tell(world::ATTACK, attack);
    };
    const auto hit = [](Visitor& visitor) { return visitor.Next<world::Hit>(world::HIT); };

    strike(posts[1], 8);  // its blades turn round her: all three, the one she meant first
    // Bert only watches, so this also shows that others hear of each hit. Those whom she didn't
    // aim at are marked as beside.
    for (const uint64_t post : {posts[1], posts[0], posts[2]}) {
        const world::Hit one = hit(bert);
        EXPECT_EQ(one.target(), post);
        EXPECT_EQ(one.beside(), post != posts[1]);
    }
    strike(posts[0], 99);
    EXPECT_EQ(ReasonFor(anna, world::ATTACK), "there is no such skill");
    // This post stands at 40 m, out of reach for her, although she knows its id.
    strike(posts[3], 1);
    EXPECT_EQ(ReasonFor(anna, world::ATTACK), "there is no such creature near you");
    // Long enough that the next blow isn't refused for coming too soon.
    anna.Until([] { return false; }, 400);
    // The client claims a million touched; the server may not multiply its damage by that.
    strike(tide, 8, 1000000);
    const world::Hit many = bert.Next<world::Hit>(world::HIT, [&](const auto& one) { return one.target() == tide; });
    EXPECT_GT(many.damage(), 10);
    EXPECT_LT(many.damage(), 300);  // no more than fit into it

    // A thousand blows without a pause are refused, and yet what the others say still has to get
    // through in both directions.
    for (int i = 0; i < 1000; ++i) strike(posts[0], 1);
    EXPECT_EQ(ReasonFor(anna, world::ATTACK), "not so fast");
    world::Say say;
    say.set_text("I am still here");
    bert.Tell(world::SAY, say);
    anna.Next<world::Say>(world::SAY, [](const world::Say& said) { return said.name() == "Bert"; });
}

TEST(GameServer, AKeyAloneGivesBackWhatAPlayerOwnsAndHisName) {
    GameServerProcess server(R"({
        "maps": {"town": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]}},
        "things": [{"item": 4, "map": "town", "at": [0, 0]}]})");
    // Each call reads the next bag that the server sends, which it does after each change, so the
    // calls have to match the changes one by one.
    const auto bag = [](Visitor& visitor) {
        std::string text;
        const auto message = visitor.Next<world::Bag>(world::BAG);
        for (const world::Item& item : message.items()) text += item.name() + " " + std::to_string(item.count()) + "; ";
        return text;
    };
    Visitor anna(server), thief(server), again(server);
    anna.Enter(server.port, true, "Anna");
    // The key comes with the welcome. It is all that proves later that somebody is Anna.
    const std::string key = anna.Next<world::Welcome>(world::WELCOME).key();
    world::PickUp pickUp;
    pickUp.set_id(
        anna.Next<world::Spawn>(world::SPAWN, [](const auto& one) { return one.kind() == world::ITEM; }).id());
    EXPECT_EQ(bag(anna), "Honey cake 2; ");
    anna.Tell(world::PICK_UP, pickUp);
    EXPECT_EQ(bag(anna), "Honey cake 2; Silver coin 12; ");
    world::Buy herb;
    herb.set_type(2);
    // The herb takes all 12 coins, so the bag shows none and the second purchase must fail.
    anna.Tell(world::BUY, herb);
    EXPECT_TRUE(anna.Next<world::Paid>(world::PAID).paid());
    EXPECT_EQ(bag(anna), "Honey cake 2; Healing herb 1; ");
    anna.Tell(world::BUY, herb);
    EXPECT_EQ(ReasonFor(anna, world::BUY), "you don't have enough silver coins");
    // Asked for with money, the same herb leads to an order with a price and not to goods.
    herb.set_money(true);
    anna.Tell(world::BUY, herb);
    EXPECT_EQ(anna.Next<world::Order>(world::ORDER).price(), 12);
    // The server still has her in its world now, so the thief's first try meets a player and the
    // later ones only a bag.
    anna.CutLine();

    // Neither in that minute nor ever after does anybody else get her name, however he writes it.
    thief.Enter(server.port, true, "Anna");
    EXPECT_EQ(ReasonFor(thief, world::LOGIN), taken);
    server.Restart();
    // His connection ended with the old server; this clears it away before he connects to the new
    // one.
    thief.ClosePeer();
    thief.Enter(server.port, true, "anna", "127.0.0.1", "no key");
    EXPECT_EQ(ReasonFor(thief, world::LOGIN), taken);
    // A zero-width space, a soft hyphen, a variation selector and a wide space: each of these
    // names looks like Anna on the screen.
    for (const std::string name : {"An\u200bna", "\u00adAnna\ufe0f", "Anna\u3000"}) {
        thief.LogIn(name, "");
        EXPECT_EQ(ReasonFor(thief, world::LOGIN), taken) << name;
    }
    // Both characters are invisible, so no character counts and the name is too short.
    thief.LogIn("\u200b\u3164", "");
    EXPECT_EQ(ReasonFor(thief, world::LOGIN), "a name has 1 to 16 characters");
    thief.LogIn("Bert", key);  // a key opens one name
    // The key isn't for this name, so he starts with a newcomer's bag and gets none of hers.
    EXPECT_EQ(bag(thief), "Honey cake 2; ");
    again.Enter(server.port, true, "anna", "127.0.0.1", key);
    // The herb came through both the cut line and the restart.
    EXPECT_EQ(bag(again), "Honey cake 2; Healing herb 1; ");
}

TEST(GameServer, BagsThatCantBeReadOrWrittenArentLost) {
    GameServerProcess server(town);
    // From an empty file through wrong types to one that breaks off in the middle. Starting with
    // empty bags would overwrite what could still be rescued, so the server must end with 1 and
    // leave the file alone.
    for (const std::string damaged : {"", "null", "[]", R"({"a key": 5})", R"({"a key": {"name": "Anna")"}) {
        engine::WriteFile(server.bagFile, damaged);
        EXPECT_EQ(server.TryToStart(), 1) << damaged;
        EXPECT_EQ(engine::ReadFile(server.bagFile), damaged);
    }
    std::filesystem::remove(server.bagFile);
    std::filesystem::create_directory(server.bagFile);
    EXPECT_EQ(server.TryToStart(), 1) << "a file that can't be read";

    engine::Delete(server.bagFile);
    // Two things in the bag: one herb, and five of type 77, which the world's items don't include.
    engine::WriteFile(server.bagFile, R"({"a key": {"name": "Anna", "errands": 0, "things": [[2, 1], [77, 5]]}})");
    server.Restart();
    const std::string inTheWay = server.bagFile + ".unfinished";  // as if the disk were full
    // A directory where the server wants to create its new file makes each attempt to write fail.
    std::filesystem::create_directory(inTheWay);
    Visitor bert(server);
    bert.Enter(server.port, true, "Bert");
    bert.Next<world::Bag>(world::BAG);
    const auto kept = [&] { return engine::ReadFile(server.bagFile).value_or(""); };
    // Bert is playing already, though his bag could not be written: that failure may not stop the
    // game.
    EXPECT_EQ(kept().find("Bert"), std::string::npos);
    std::filesystem::remove(inTheWay);
    // Nothing new happens to the bag here, so the server has to try again by itself.
    EXPECT_TRUE(bert.Until([&] { return kept().find("Bert") != std::string::npos; }));
    EXPECT_NE(kept().find("[77, 5]"), std::string::npos) << "things that this world doesn't know are thrown away";
}

TEST(GameServer, WhoSendsTooMuchHarmsNobodyElse) {
    const GameServerProcess server(town);
    Visitor anna(server), bert(server);
    bert.Enter(server.port, true, "Bert");
    bert.Next<world::Bag>(world::BAG);
    anna.Enter(server.port, true, "Anna");
    const uint64_t id = anna.Next<world::Welcome>(world::WELCOME).id();
    anna.Next<world::Bag>(world::BAG);

    world::Say say;
    say.set_text("hello");
    // Protobuf keeps fields that it doesn't know and writes them out again. A server that passed
    // on the parsed message would send these 20000 bytes to everybody.
    say.GetReflection()->MutableUnknownFields(&say)->AddLengthDelimited(15, std::string(20000, 'x'));
    anna.Tell(world::SAY, say);
    bert.Next<world::Say>(world::SAY);
    EXPECT_LT(bert.packets.back().body.size(), 100u) << "he hears more than was said";
    // Added to the first 20000, this makes a message of more than 100000 bytes.
    say.GetReflection()->MutableUnknownFields(&say)->AddLengthDelimited(15, std::string(80000, 'x'));
    anna.Tell(world::SAY, say);
    EXPECT_EQ(ReasonFor(anna, world::SAY), "the message is too long");

    // The others hear of each change at most 20 times a second, and of the last one always.
    const size_t before = bert.packets.size();
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 1; i <= 500; ++i) {
        world::Move move;
        // Steps of 1 cm, 5 m in all, so none of them is refused as too fast.
        move.mutable_position()->set_x(float(i) * 0.01f);
        anna.Tell(world::MOVE, move);
        world::Ride ride;
        ride.set_mount(i);
        anna.Tell(world::RIDE, ride);
        world::Look look;
        (*look.mutable_look())["hair"] = i;
        anna.Tell(world::LOOK, look);
    }
    // Waiting for the very last look shows that what is held back is sent in the end.
    bert.Next<world::Look>(world::LOOK, [](const auto& one) { return one.look().at("hair") == 500; });
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - begin;
    // For each of the three kinds 20 a second, and two more for the edges of the interval. If one
    // second passed, fewer than 66 packets are allowed for the 1500 sent.
    EXPECT_LT(double(bert.packets.size() - before), 3 * (passed.count() * 20 + 2));
    float x = 0;
    int32_t mount = 0;
    // The last packet of each kind wins, so x and mount end up as what Bert would see now.
    for (const auto& packet : bert.packets) {
        if (world::Move move; packet.code == world::MOVE && move.ParseFromString(packet.body)) x = move.position().x();
        if (world::Ride ride; packet.code == world::RIDE && ride.ParseFromString(packet.body)) mount = ride.mount();
    }
    EXPECT_EQ(x, 5.0f);
    EXPECT_EQ(mount, 500);

    // Each leap is only 10 m from the one before. Judged one by one they could add up to any
    // distance, so the server has to count them against the time that passed.
    for (int i = 1; i <= 20; ++i) {  // 200 m in a moment
        world::Move leap;
        leap.mutable_position()->set_z(float(i) * 10);
        anna.Tell(world::MOVE, leap);
    }
    const auto back = anna.Next<world::Move>(world::MOVE, [&](const auto& move) { return move.id() == id; });
    EXPECT_LT(back.position().z(), 40);
}

TEST(GameServer, WhoSaysNothingKeepsNobodyOut) {
    GameServerProcess server(town);
    std::vector<int> silent;
    // Opens connections that never send anything. They don't block, so connect returns at once and
    // its result isn't looked at; the sockets stay open in silent.
    const auto knock = [&](int times) {
        const sockaddr_in address{
            .sin_family = AF_INET, .sin_port = htons(server.port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
        while (times-- > 0) {
            silent.push_back(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0));
            connect(silent.back(), reinterpret_cast<const sockaddr*>(&address), sizeof address);
        }
    };
    // Fewer files than the 200 connections that follow, so Anna gets in only if silent ones are
    // put out.
    server.LimitFiles(100);
    Visitor anna(server);
    for (int i = 0; i < 20; ++i) {
        knock(10);
        anna.Wait(20);  // the server lets them in
    }
    anna.Enter(server.port, true, "Anna");
    anna.Next<world::Welcome>(world::WELCOME);
    ENetHost* crowd = enet_host_create(nullptr, 100, 2, 0, 0);  // over UDP, too
    const ENetAddress address{htonl(INADDR_LOOPBACK), server.port};
    for (int i = 0; i < 100; ++i) enet_host_connect(crowd, &address, 2, 0);
    ENetEvent event;
    // ENet sends and receives only within this call, so without it no request would ever leave.
    for (int i = 0; i < 100; ++i) enet_host_service(crowd, &event, 10);
    Visitor bert(server);
    bert.Enter(server.port, false, "Bert");
    bert.Next<world::Welcome>(world::WELCOME);
    enet_host_destroy(crowd);

    server.Restart();
    // A waiting connection keeps the listening socket ready. A server that can't accept it and
    // just asks again would use the processor all the time.
    server.LimitFiles(15);  // room for a handful: the others wait at the door
    knock(15);
    anna.Wait(200);
    // Measured after a pause, so that the work of starting doesn't count.
    const double before = server.Work();
    anna.Wait(2000);
    EXPECT_LT(server.Work() - before, 0.7) << "it spins";
    for (const int socket : silent) close(socket);
}

TEST(GameServer, ErrandsStayWithTheBagAndCountForAllWhoHelped) {
    const GameServerProcess server(R"({
        "maps": {"town": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]},
                 "cave": {"from": [-90, -90], "to": [90, 90], "arrival": [60, 60, 0], "seeds": [[7, 61, 60], [8, 60, 61]]}},
        "portals": [{"name": "In", "map": "town", "at": [0, -3, 0], "to": "cave"}],
        "people": [{"name": "Mira", "map": "town", "model": 1, "way": [[1, 12]]},
                   {"name": "Tobin", "map": "town", "model": 1, "way": [[1, -1]], "faints": 30}],
        "skills": {"1": {}},
        "monsters": {"warden": {"name": "Warden", "model": 1, "health": 30, "strolls": 0, "damage": [0, 0], "drops": [1]}},
        "herds": [{"monster": "warden", "map": "town", "at": [0, 3]}],
        "things": [{"item": 4, "map": "cave", "at": [0, 1], "name": "Chest", "needs": 3, "locked": "not yet"}],
        "errands": [{"whom": "Mira"}, {"whom": "Tobin"}, {"whom": "Warden", "pays": [[2, 3]]}, {"whom": "Chest"}]})",
                                   R"({"old": [[3, 5]]})");
    std::map<std::string, uint64_t> ids;
    // Waits for as many spawns as there are names, in whatever order they come. Each name has to
    // stand for one creature only, or one of them would be counted twice.
    const auto meet = [&](Visitor& visitor, const std::set<std::string>& names) {
        for (size_t met = 0; met < names.size(); ++met) {
            const auto spawn =
                visitor.Next<world::Spawn>(world::SPAWN, [&](const auto& one) { return names.contains(one.name()); });
            ids[spawn.name()] = spawn.id();
        }
    };
    const auto done = [](Visitor& visitor) { return visitor.Next<world::Errands>(world::ERRANDS).done(); };
    const auto talk = [&](Visitor& visitor, const std::string& name) {
        world::Talk message;
        message.set_id(ids[name]);
        visitor.Tell(world::TALK, message);
    };
    const auto strike = [&](Visitor& visitor) {
        world::Attack attack;
        attack.set_target(ids["Warden"]), attack.set_skill(1);
        visitor.Tell(world::ATTACK, attack);
        // The pause keeps the next blow from being refused as too soon.
        visitor.Until([] { return false; }, 400);
    };
    const auto go = [&](Visitor& visitor) {
        world::Go message;
        message.set_portal(ids["In"]);
        visitor.Tell(world::GO, message);
        // The chest's id is known only after the journey, as the server tells of what is around on
        // arrival.
        meet(visitor, {"Chest"});
    };
    const auto open = [&](Visitor& visitor) {
        world::PickUp message;
        message.set_id(ids["Chest"]);
        visitor.Tell(world::PICK_UP, message);
    };

    Visitor anna(server), bert(server), carl(server), old(server), again(server);
    std::string key;
    for (Visitor* visitor : {&anna, &bert}) {
        visitor->Enter(server.port, true, visitor == &anna ? "Anna" : "Bert");
        // Read before meet, because Next would skip the welcome for good.
        if (visitor == &anna) key = anna.Next<world::Welcome>(world::WELCOME).key();
        meet(*visitor, {"Mira", "Tobin", "Warden", "In"});
        // The errands go in the order of the world's list, and the number says how many are done:
        // Mira makes it 1, Tobin 2, the Warden 3 and the Chest 4.
        EXPECT_EQ(done(*visitor), 0);
        talk(*visitor, "Mira");
        EXPECT_EQ(done(*visitor), 1);
    }
    world::Revive help;
    help.set_id(ids["Tobin"]);
    talk(anna, "Tobin");
    EXPECT_EQ(ReasonFor(anna, world::TALK), "there is nobody to speak with");  // he lies there
    anna.Tell(world::REVIVE, help);
    EXPECT_EQ(done(anna), 2);
    EXPECT_EQ(done(bert), 2);  // he came to help, too

    // One blow makes her a helper, though the Warden falls only after her line is cut.
    strike(anna);
    anna.CutLine();  // it counts for her all the same
    for (int i = 0; i < 3; ++i) strike(bert);
    EXPECT_EQ(done(bert), 3);
    again.Enter(server.port, true, "Anna", "127.0.0.1", key);
    // Her errand and its pay of three herbs were entered while she was away.
    EXPECT_EQ(done(again), 3);
    const auto bag = again.Next<world::Bag>(world::BAG);
    EXPECT_TRUE(
        std::ranges::any_of(bag.items(), [](const auto& item) { return item.type() == 2 && item.count() == 3; }));

    carl.Enter(server.port, true, "Carl");
    for (Visitor* visitor : {&again, &bert, &carl}) go(*visitor);
    open(carl);
    // Carl has done none of the errands before the chest, so he gets the text that the world gives
    // for a locked one.
    EXPECT_EQ(ReasonFor(carl, world::PICK_UP), "not yet");
    for (Visitor* visitor : {&again, &bert}) {
        // The count is told again on arrival in the cave, and this reads it before the chest
        // changes it.
        EXPECT_EQ(done(*visitor), 3);
        open(*visitor);
        // Each opens the chest for himself: it is empty for whoever has had it, not for the next
        // one.
        EXPECT_EQ(done(*visitor), 4);
        open(*visitor);
        EXPECT_EQ(ReasonFor(*visitor, world::PICK_UP), "it is empty");
    }
    old.Enter(server.port, true, "Old", "127.0.0.1", "old");
    // A bag that is a plain list has no number of errands in it, and then all four count as done.
    EXPECT_EQ(done(old), 4);  // his bag is older than the errands
}

TEST(GameServer, WhoPlaysInOneWindowGoesOnInAnother) {
    const GameServerProcess server;
    Visitor anna(server), thief(server), window(server);
    anna.Enter(server.port, true, "Anna");
    const auto welcome = anna.Next<world::Welcome>(world::WELCOME);
    const auto refusal = [](Visitor& visitor) { return visitor.Next<world::Refused>(world::REFUSED); };

    world::Login login;
    login.set_name("Anna");
    // Asks to take over the game that runs elsewhere.
    login.set_again(true);
    thief.Enter(server.port, true, "Anna", "127.0.0.1", "no key");
    // Whoever lacks the key isn't told that this is a running game he could take over.
    EXPECT_FALSE(refusal(thief).yours());
    thief.Tell(world::LOGIN, login);
    // Asking to take over doesn't replace the key, which is still empty in this login.
    EXPECT_FALSE(refusal(thief).yours());

    window.Enter(server.port, true, "Anna", "127.0.0.1", welcome.key());
    EXPECT_TRUE(refusal(window).yours());  // it is asked first
    login.set_key(welcome.key());
    window.Tell(world::LOGIN, login);
    // The same id: it is the same player going on, not a second one beside her.
    EXPECT_EQ(window.Next<world::Welcome>(world::WELCOME).id(), welcome.id());
    // The window that lost the game is told so by a refused login.
    EXPECT_EQ(refusal(anna).code(), world::LOGIN);
}

TEST(GameServer, FriendsArePaidTogetherAndHearOneAnotherEverywhere) {
    const GameServerProcess server(R"({
        "maps": {"town": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]},
                 "wood": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]}},
        "portals": [{"name": "There", "map": "town", "at": [0, -3, 0], "to": "wood"}],
        "looks": [{"model": 101, "hair": 1}, {"model": 101, "hair": 2}, {"model": 101, "hair": 3}],
        "monsters": {"post": {"name": "Post", "model": 1, "health": 60, "ring": 4, "strolls": 0, "damage": [0, 0], "drops": [4], "leaves": 2}},
        "herds": [{"monster": "post", "map": "town", "at": [0, 2]}]})");
    Visitor anna(server), bert(server), cara(server), dora(server), back(server);
    std::set<int32_t> hair;
    uint64_t post = 0, portal = 0;
    for (const auto& [name, visitor] : {std::pair("Anna", &anna), {"Bert", &bert}, {"Cara", &cara}}) {
        visitor->Enter(server.port, true, name);
        // The first spawn is the player itself. The world has three looks, so three newcomers use
        // them all up.
        hair.insert(visitor->Next<world::Spawn>(world::SPAWN).look().at("hair"));
        // The portal is read before the post, as the server names them in this order and Next
        // doesn't go back.
        portal = visitor->Next<world::Spawn>(world::SPAWN, [](const auto& one) { return one.name() == "There"; }).id();
        post = visitor->Next<world::Spawn>(world::SPAWN, [](const auto& one) { return one.name() == "Post"; }).id();
    }
    EXPECT_EQ(hair.size(), 3u);  // nobody looks like another newcomer
    EXPECT_TRUE(anna.Next<world::Travel>(world::TRAVEL).joins());

    world::Attack attack;
    attack.set_target(post);
    dora.Enter(server.port, true, "Dora");  // she helps, and her line is cut
    const std::string key = dora.Next<world::Welcome>(world::WELCOME).key();
    dora.Tell(world::ATTACK, attack);
    dora.Next<world::Hit>(world::HIT);
    dora.CutLine();
    // Goes through all packets each time, so the last hit decides; at 0 the post has fallen.
    for (int health = 60; health > 0;) {
        for (Visitor* visitor : {&anna, &bert}) visitor->Tell(world::ATTACK, attack);
        anna.Until([] { return false; }, 350);
        for (const auto& packet : anna.packets)
            if (world::Hit hit; packet.code == world::HIT && hit.ParseFromString(packet.body)) health = hit.health();
    }
    back.Enter(server.port, true, "Dora", "127.0.0.1", key);
    for (Visitor* visitor : {&anna, &bert, &back}) {
        const auto share = visitor->Next<world::Share>(world::SHARE);
        ASSERT_EQ(share.items_size(), 1);
        // All three are paid alike, even Dora, who struck once and then lost her line.
        EXPECT_EQ(share.items(0).name() + " " + std::to_string(share.items(0).count()), "Silver coin 24");
    }

    world::Go go;
    go.set_portal(portal);
    bert.Tell(world::GO, go);
    const auto travel =
        anna.Next<world::Travel>(world::TRAVEL, [](const auto& one) { return one.name() == "Bert" && !one.joins(); });
    EXPECT_EQ(travel.name() + " " + travel.map(), "Bert wood");
    world::Say say;
    say.set_text("hello");
    bert.Tell(world::SAY, say);
    // Bert is in the wood by now and Anna in the town, and she hears him all the same.
    EXPECT_EQ(anna.Next<world::Say>(world::SAY).name(), "Bert");
    // Waited for first, so that a share sent to Cara by mistake would have arrived before the
    // search.
    cara.Next<world::Say>(world::SAY);
    EXPECT_TRUE(std::ranges::none_of(cara.packets, [](const auto& one) { return one.code == world::SHARE; }));

    bert.Tell(world::LEAVE, world::Leave());
    // A journey to no map means that he has left the world.
    EXPECT_EQ(anna.Next<world::Travel>(world::TRAVEL).map(), "");
}

TEST(GameServer, MonstersStandBesideOneAnotherAndPortalsLeadBack) {
    const GameServerProcess server(R"({
        "maps": {"town": {"from": [-90, -90], "to": [90, 90], "arrival": [0, 0, 0]},
                 "wood": {"from": [-90, -90], "to": [90, 90], "arrival": [50, 50, 0]}},
        "portals": [{"name": "There", "map": "town", "at": [0, -3, 0], "to": "wood"},
                    {"name": "Back", "map": "wood", "at": [50, 47, 0], "to": "town", "arrival": [30, 20, 90]}],
        "monsters": {"slime": {"name": "Slime", "model": 1, "health": 90, "ring": 20, "damage": [0, 0]}},
        "herds": [{"monster": "slime", "map": "town", "at": [0, 9], "count": 4}]})");
    Visitor anna(server);
    anna.Enter(server.port, true, "Anna");
    const auto portal = [&](const std::string& name) {
        return anna.Next<world::Spawn>(world::SPAWN, [&](const auto& one) { return one.name() == name; }).id();
    };
    const auto go = [&](uint64_t id) {
        world::Go message;
        message.set_portal(id);
        anna.Tell(world::GO, message);
        return anna.Next<world::Map>(world::MAP).arrival();
    };
    // Looked up before the moves are read, since those calls would skip its spawn.
    const uint64_t there = portal("There");

    std::map<uint64_t, world::Position> places;
    while (places.size() < 4) {
        const auto move = anna.Next<world::Move>(world::MOVE);
        if (move.id() == 0) FAIL() << "not all of them attack";
        // A slime that moves again replaces its older place, and the loop ends once all four have
        // moved.
        places[move.id()] = move.position();
    }
    for (const auto& [one, at] : places)
        for (const auto& [other, near] : places)
            EXPECT_TRUE(one == other || std::hypot(at.x() - near.x(), at.z() - near.z()) > 1);

    world::UseItem cake;
    cake.set_type(1);
    anna.Tell(world::USE_ITEM, cake);
    // The slimes do no damage, so she has nothing to heal and the cake isn't used up for nothing.
    EXPECT_EQ(ReasonFor(anna, world::USE_ITEM), "you feel fine already");

    // This portal names no place, so the map's own arrival counts. The way back names one, and it
    // goes before the town's.
    EXPECT_EQ(go(there).x(), 50);
    const world::Position back = go(portal("Back"));
    EXPECT_EQ(back.x(), 30);
    EXPECT_EQ(back.yaw(), 90);
}

TEST(GameServer, OutlivesWhateverItIsSent) {
    const GameServerProcess server;
    std::mt19937 random(13);
    // Sends raw bytes past the client's code and waits until the server ends the connection. Its
    // own sending side is closed first, so that the server sees that nothing more will come.
    const auto knock = [&](const std::string& bytes) {
        const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
        const sockaddr_in address{
            .sin_family = AF_INET, .sin_port = htons(server.port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
        ASSERT_EQ(connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
        TestServer::Send(socket, bytes);
        shutdown(socket, SHUT_WR);
        TestServer::WaitForEnd(socket);
        close(socket);
    };
    // A length of 0 is less than a header, and the next one is longer than a frame may be.
    knock(std::string(8, '\0'));
    knock(FromHex("FF FF FF FF 00"));
    knock(FromHex("00 00 00 0D 00 00 07 00 00 00 01 08 01"));  // a hello that is not encrypted
    for (int i = 0; i < 50; ++i) {
        std::string noise(random() % 2000, '\0');
        for (char& c : noise) c = char(random());
        // With the length of an RSA frame the noise gets past the first check and, if there is
        // enough of it, as far as the decryption.
        if (noise.size() > 4) noise.replace(0, 4, FromHex("00 00 00 87"));
        knock(noise);
    }
    Visitor rude(server);
    rude.Enter(server.port, true, "Rude");
    rude.Next<world::Welcome>(world::WELCOME);
    for (int code = 7; code < 60; ++code) {
        uint8_t head[6] = {};
        // A real LEAVE would end the connection in the middle of the loop, so a code that doesn't
        // exist takes its place.
        ZQ::Network::WriteInt(head, 2, uint32_t(code == world::LEAVE ? 1 << 30 : code));
        rude.SendPackedDataReliable(std::string(reinterpret_cast<char*>(head), 6) + "\x0f\xff\xff noise");
    }
    EXPECT_EQ(ReasonFor(rude, world::ATTACK), "the message can't be read");
    world::Move nowhere;
    // Each comparison with NaN is false, so a check whether a step is too long would let it
    // through. The server has to notice it and send back a place to stand.
    nowhere.mutable_position()->set_x(std::numeric_limits<float>::quiet_NaN());
    rude.Tell(world::MOVE, nowhere);
    rude.Next<world::Move>(world::MOVE, [](const world::Move& move) { return move.speed() == 0; });
}
