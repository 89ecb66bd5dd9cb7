#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <random>
#include <string>

#include "world.pb.h"

/// The game itself: a square with two inhabitants, a handful of creatures and some things on the ground. It knows
/// players by numbers and says what they should hear; how the words travel is not its matter.
/// Everything that a player asks for is checked, and refused with a reason when the rules don't allow it.
class World {
public:
    using Player = uint64_t;
    using Send = std::function<void(Player, world::Code, const google::protobuf::Message&)>;

    explicit World(Send send, uint32_t seed = std::random_device{}());

    /// False, with a refusal, when the name can't be had.
    bool Enter(Player player, const std::string& name);
    void Leave(Player player);
    /// A message of a player who has entered.
    void Hear(Player player, world::Code code, const std::string& body);
    /// Lets time pass: creatures walk, the dead come back.
    void Step(double seconds);

private:
    struct Being {
        world::Spawn now;  // where it is at this moment, and how it is
        world::Position home, goal;
        float speed = 0;  // on its way to the goal; 0 when it stands
        double rest = 0;  // seconds until the next walk, or until it is back
        bool dead = false;
        Player player = 0;               // 0: the server moves it
        std::map<int32_t, int32_t> bag;  // item type → count
        double movedAt = 0, saidAt = -10, struckAt = -10;
    };

    template <class T>
    bool Read(Player player, world::Code code, const std::string& body, T& message);
    void Refuse(Player player, world::Code code, const std::string& reason);
    void Tell(world::Code code, const google::protobuf::Message& message, Player except = 0);

    Being& Add(world::Kind kind, const std::string& name, int32_t model, float x, float z, int32_t health);
    void Drop(int32_t type, float x, float z);
    void Walk(Being& being, double seconds);
    void Choose(Being& being);
    void SendBag(const Being& being);
    Being* Near(const Being& from, uint64_t id, world::Kind kind, float distance);

    void OnMove(Being& being, const std::string& body);
    void OnSay(Being& being, const std::string& body);
    void OnPickUp(Being& being, const std::string& body);
    void OnUseItem(Being& being, const std::string& body);
    void OnAttack(Being& being, const std::string& body);

    float Chance(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }

    Send send;
    std::mt19937 random;
    std::map<uint64_t, Being> beings;
    std::map<Player, uint64_t> players;
    uint64_t lastId = 1000;
    double time = 0;
};
