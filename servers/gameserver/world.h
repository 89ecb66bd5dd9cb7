#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "engine/base/json.h"
#include "world.pb.h"

/// The game itself: maps with portals, people, monsters that fight back, and things on the ground, all from a file
/// (world.json). It knows players by numbers and says what they should hear, who are on the same map; how the words
/// travel is not its matter. Everything that a player asks for is checked, and refused with a reason when the rules
/// don't allow it.
class World {
public:
    using Player = uint64_t;
    using Send = std::function<void(Player, world::Code, const google::protobuf::Message&)>;

    /// Throws what is wrong with the file.
    World(engine::Json data, Send send, uint32_t seed = std::random_device{}());

    /// Bags are read from this file, and kept in it from now on: they outlive the server. Throws what is wrong with it.
    void KeepBags(const std::string& file);
    /// Players may be anywhere at once, as tests want it.
    void AllowLeaps() { leaps = true; }

    /// False, with a refusal, when the name can't be had. It belongs to who was the first to enter with it: the key of
    /// his welcome gives back name and bag, and him as he was if he was lost just now.
    bool Enter(Player player, const world::Login& login);
    void Leave(Player player);
    /// The line to a player is cut: he is out of sight, and for a minute he can come back as he was. What he has helped
    /// with counts for him meanwhile.
    void Lose(Player player);
    /// A message of a player who has entered.
    void Hear(Player player, world::Code code, const std::string& body);
    /// The payment service says how the payment for an order ended. Orders that nobody made, or twice, don't count.
    void Paid(const std::string& order, double amount, bool paid);
    /// Lets time pass: creatures walk and fight, the dead come back, what nobody picks up goes.
    void Step(double seconds);

private:
    struct Being {
        world::Spawn now;  // where it is at this moment, and how it is
        std::string map;
        const engine::Json* kind = nullptr;  // of a monster; a portal's, a person's and a chest's own entry
        world::Position home, goal;
        float speed = 0;  // on its way to the goal; 0 when it stands
        double rest = 0;  // seconds until the next walk, until it is back, or until a thing goes
        bool dead = false;
        uint64_t enemy = 0;
        Player player = 0;  // 0: the server moves it
        double saidAt = -10, wishedAt = -10, struckAt = -10, fellAt = -10, bittenAt = -10;
        double onWayUntil = 0;  // as long as a player's steps take at the highest speed
        // What a player has changed since the others were told of him, and what they know.
        std::set<world::Code> changed;
        double toldAt = -10;
        world::Position toldPlace;
        std::map<std::string, double> buffs;  // what works on it → seconds left
        double upright = 0;                   // seconds since a person who faints stands
        std::string key;                      // of a player's welcome
        std::set<std::string> struckBy;       // the keys of who has struck it since it was well
        int dealt = -1;                       // the place in "looks" of what a player wears who hasn't chosen anything
        double lostAt = 0;
        bool missed = false;               // he was lost for so long that the others were told
        std::vector<world::Share> shares;  // that he got meanwhile
    };

    /// False, with a refusal, when a player's message can't be read. Only fields that it has are left, as others may hear it.
    template <class T>
    bool Read(Player player, world::Code code, const std::string& body, T& message) {
        if (!message.ParseFromString(body)) {
            Refuse(player, code, "the message can't be read");
            return false;
        }
        message.DiscardUnknownFields();
        return true;
    }
    void Refuse(Player player, world::Code code, const std::string& reason, bool yours = false);
    void Tell(const std::string& map, world::Code code, const google::protobuf::Message& message, Player except = 0);
    void TellAll(world::Code code, const google::protobuf::Message& message, Player except = 0);
    /// To the others on the map: where a player is, what he rides or wears. At once, but at most 20 times a second; the
    /// last change always arrives.
    void TellChange(Being& being, world::Code what);
    void TellChanges(Being& being);
    /// To the others: a player joins the game, goes to where he is now, or leaves.
    void TellTravel(const Being& being, const std::string& map, bool joins = false);

    Being& Add(world::Kind kind, const std::string& map, const std::string& name, int32_t model, float x, float z,
               int32_t health);
    Being& Drop(int32_t type, const std::string& map, float x, float z, uint64_t from = 0);
    void Remove(uint64_t id, Player except = 0, uint64_t taker = 0);
    Being& AddPlayer(const std::string& name, const std::string& key);
    /// Another look than the others have; the same for a name as long as it is free.
    void DealLook(Being& newcomer) const;
    void TakeAway(Player player);
    /// Who comes to an empty map finds another one than those before.
    int32_t Seed(const Being& newcomer);
    /// At a place of its map, [x, z, yaw], beside the players who stand there.
    void SetDown(Being& being, const engine::Json& place);
    /// Tells a player the map and who is there.
    void Arrive(Being& being);
    /// Who plays, and who was lost just now.
    std::vector<Being*> Everybody();
    Being* Near(const Being& from, uint64_t id, world::Kind kind, float distance);
    Being* Find(uint64_t id);

    void OnMove(Being& being, const std::string& body);
    void OnGo(Being& being, const std::string& body);
    void OnRide(Being& being, const std::string& body);
    void OnLook(Being& being, const std::string& body);
    void OnSay(Being& being, const std::string& body);
    void OnWish(Being& being, const std::string& body);
    void OnRevive(Being& being, const std::string& body);

    // bags.cpp
    /// A bag for a name that nobody has yet; or that of the old key, if it has no name. Answers its key.
    std::string NewBag(const std::string& name, const std::string& oldKey);
    void SendBag(const Being& being);
    /// So many things more, or less, in the bag of a key.
    void Give(const std::string& key, int32_t type, int32_t count);
    /// What can't be written now is tried again.
    void SaveBags();
    int32_t Carries(const Being& being, int32_t type) const;
    /// Its entry in the file; null when there is none.
    const engine::Json& ItemKind(int32_t type) const;
    world::Item ItemOf(int32_t type, int32_t count) const;
    /// Throws when there is no item of this number, which stands in that entry of the file.
    void CheckItem(const engine::Json& entry, const engine::Json& number) const;
    void TellItems(Player player);
    /// What comes into the bag of who gets such an item: type and count.
    std::pair<int32_t, int32_t> Content(int32_t type) const;
    /// What a creature leaves, into the bag of everybody who has struck it and is still on the map.
    void Share(const Being& beaten);
    void OnPickUp(Being& being, const std::string& body);
    void OnUseItem(Being& being, const std::string& body);
    void OnBuy(Being& being, const std::string& body);

    // fights.cpp
    void OnAttack(Being& being, const std::string& body);
    void OnBitten(Being& being, const std::string& body);
    void TellSkills(Player player);
    const engine::Json& Skill(int32_t number) const;
    /// A number of its kind in the file.
    static float Trait(const Being& being, const char* name, float otherwise);
    static bool IsHorde(const Being& being);
    static float Away(const Being& from, const Being& to);
    /// The target first, then the others of its sort whom the skill meets.
    std::vector<Being*> Touched(const Being& by, Being& target, const engine::Json& skill);
    /// A monster strikes a player, and who stands in the way.
    void Bite(Being& by, Being& target, int32_t skill = 0);
    /// `beside`: with the same blow as the one before.
    void Strike(Being& from, Being& to, int32_t damage, int32_t skill = 0, bool beside = false);
    static constexpr float leash = 10;  // metres that who guards a ring follows beyond it

    // creatures.cpp
    void Live(Being& being, double seconds);
    /// Whoever comes into the ring of a monster that has one is its enemy. A horde leaves its steps to the clients.
    void Guard(Being& being, double seconds);
    void Fight(Being& being);
    /// Somebody else stands there, or is about to.
    bool IsTaken(const Being& being, const world::Position& place) const;
    /// So many metres from a point, on its own side if it is free there, else as near to that as it can be.
    world::Position PlaceBeside(const Being& being, const world::Position& middle, float away) const;
    void Stroll(Being& being);
    /// Beside the one where somebody is, on or back.
    const engine::Json& NextStop(const engine::Json& way, const world::Position& at);
    void SendTo(Being& being, const world::Position& goal, float speed);
    void Walk(Being& being, double seconds);
    void Die(Being& being);
    /// What a skill or an item of this number leaves behind: "buffs" in the file.
    void Affect(Being& being, const char* by, int32_t number);
    void FeelBuffs(Being& being, double seconds);
    void TellBuffs(const Being& being);

    // errands.cpp
    void OnTalk(Being& being, const std::string& body);
    void CheckErrands() const;
    void TellErrands(const Being& player);
    /// The first one: of a herd, or the one who bears that name.
    const Being* Named(const std::string& name) const;
    /// If that was the player's next errand, it is paid, and he hears the one after it.
    void Achieve(const Being& player, const std::string& whom);
    /// An achievement of everybody who has struck it and is still there.
    void Beaten(const Being& monster);
    /// A chest with an entry of its own stays there, and opens once for each player; refuses it to others.
    bool Opens(const Being& being, const Being& chest);
    /// The seed of a map that nobody is on. Of one with "seeds" the inhabitants move to its last room.
    int32_t Rebuild(const std::string& map);

    float Chance(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }
    int32_t Choose(const engine::Json& list) { return list[size_t(Chance(0, float(list.size()) - 0.01f))].Int(1); }

    /// What a player owns; it outlives him.
    struct Bag {
        std::string name;                   // none: from before they had names; its next login gives it one
        int32_t errands = 0;                // that are done
        std::map<int32_t, int32_t> things;  // item → count. Of items that the file has no more, too
    };

    struct Order {
        std::string buyer;  // his key
        int32_t type;
    };
    std::map<std::string, Order> orders;  // not paid yet
    engine::Json data;
    Send send;
    std::mt19937 random;
    std::map<uint64_t, Being> beings;
    std::map<Player, uint64_t> players;
    bool leaps = false;
    std::map<std::string, Being> lost;                 // by key
    std::map<std::string, Bag> bags;                   // by key
    std::map<std::string, std::string> owners;         // name, as others see it → key
    std::string bagFile;                               // none: they end with the server
    double savedAt = 0;                                // or tried to
    bool unsaved = false;                              // the last try failed
    std::set<std::string> opened;                      // keys of those who have had what is in the chest
    std::map<std::string, world::Position> lastRooms;  // map → the middle of what its inhabitants live in
    std::map<std::string, int32_t> seeds;              // map → how it is built this time
    std::minstd_rand seedSource;                       // of its own: the creatures' chances stay what they are
    size_t talked = 0;                                 // lines of small talk
    uint64_t lastId = (uint64_t(1) << 62) + 1000;      // as large as real servers': beyond what a number holds
    double time = 0;
};

/// Metres on the ground.
float Distance(const world::Position& a, const world::Position& b);
float YawTowards(const world::Position& from, const world::Position& to);
/// A text as others see it: without characters that show nothing, and with capitals as small letters. Names that are alike
/// then are the same.
std::string AsSeen(const std::string& text);
