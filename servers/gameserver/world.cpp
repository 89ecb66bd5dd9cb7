#include "world.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/base/text.h"

static constexpr float worldSize = 60;      // metres from the middle to each side
static constexpr float fastestPlayer = 14;  // metres a second, a mount included
static constexpr int32_t playerModel = 10001;

struct ItemType {
    int32_t type;
    const char* name;
    int32_t heals;
};
static constexpr ItemType itemTypes[] = {{1, "Honey cake", 30}, {2, "Healing herb", 60}, {3, "Silver coin", 0}};

static float Distance(const world::Position& a, const world::Position& b) {
    return std::hypot(a.x() - b.x(), a.z() - b.z());
}

static float YawTowards(const world::Position& from, const world::Position& to) {
    return float(std::atan2(to.x() - from.x(), to.z() - from.z()) * 180 / 3.14159265358979);
}

World::World(Send send, uint32_t seed) : send(std::move(send)), random(seed) {
    Add(world::PLAYER, "Mira", playerModel, 6, 4, 100);
    Add(world::PLAYER, "Oswin", playerModel, -7, 2, 100);
    const struct {
        const char* name;
        int32_t model, health;
    } creatures[] = {{"Meadow slime", 30001, 40}, {"Boar", 30002, 80}, {"Old boar", 30002, 160}};
    for (int i = 0; i < 7; ++i) {
        const auto& kind = creatures[i == 6 ? 2 : i % 2];
        const float angle = float(i) * 0.9f;
        Add(world::MONSTER, kind.name, kind.model, 22 * std::sin(angle), 22 * std::cos(angle), kind.health);
    }
    for (int i = 0; i < 5; ++i) Drop(1 + i % 3, Chance(-10, 10), Chance(-10, 10));
}

World::Being& World::Add(world::Kind kind, const std::string& name, int32_t model, float x, float z, int32_t health) {
    Being& being = beings[++lastId];
    being.now.set_id(lastId);
    being.now.set_kind(kind);
    being.now.set_name(name);
    being.now.set_model(model);
    being.now.set_health(health);
    being.now.set_max_health(health);
    being.home.set_x(x);
    being.home.set_z(z);
    being.home.set_yaw(Chance(0, 360));
    *being.now.mutable_position() = being.goal = being.home;
    being.rest = Chance(1, 5);
    being.movedAt = time;
    return being;
}

void World::Drop(int32_t type, float x, float z) {
    Tell(world::SPAWN, Add(world::ITEM, itemTypes[type - 1].name, type, x, z, 0).now);
}

void World::Tell(world::Code code, const google::protobuf::Message& message, Player except) {
    for (const auto& [player, id] : players)
        if (player != except) send(player, code, message);
}

void World::Refuse(Player player, world::Code code, const std::string& reason) {
    world::Refused refused;
    refused.set_code(code);
    refused.set_reason(reason);
    send(player, world::REFUSED, refused);
}

template <class T>
bool World::Read(Player player, world::Code code, const std::string& body, T& message) {
    if (message.ParseFromString(body)) return true;
    Refuse(player, code, "the message can't be read");
    return false;
}

bool World::Enter(Player player, const std::string& name) {
    const size_t length = engine::Decode(name).size();
    const bool printable = std::none_of(name.begin(), name.end(), [](char c) { return uint8_t(c) < ' '; });
    const bool taken = std::any_of(beings.begin(), beings.end(), [&](const auto& entry) {
        return entry.second.now.kind() == world::PLAYER && engine::EqualNoCase(entry.second.now.name(), name);
    });
    if (length < 1 || length > 16 || !printable || engine::Trim(name) != name) {
        Refuse(player, world::LOGIN, "a name has 1 to 16 characters");
        return false;
    }
    if (taken) {
        Refuse(player, world::LOGIN, "somebody else has this name");
        return false;
    }
    Being& being = Add(world::PLAYER, name, playerModel, Chance(-2, 2), Chance(-2, 2), 100);
    being.player = player;
    being.bag[1] = 2;
    Tell(world::SPAWN, being.now);
    players[player] = being.now.id();

    world::Welcome welcome;
    welcome.set_id(being.now.id());
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    welcome.set_time(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
    send(player, world::WELCOME, welcome);
    send(player, world::SPAWN, being.now);
    SendBag(being);
    for (const auto& [id, other] : beings) {
        if (id == being.now.id() || other.dead) continue;
        send(player, world::SPAWN, other.now);
        if (other.speed == 0) continue;
        world::Move move;
        move.set_id(id);
        *move.mutable_position() = other.goal;
        move.set_speed(other.speed);
        send(player, world::MOVE, move);
    }
    return true;
}

void World::Leave(Player player) {
    const auto found = players.find(player);
    if (found == players.end()) return;
    world::Despawn despawn;
    despawn.set_id(found->second);
    beings.erase(found->second);
    players.erase(found);
    Tell(world::DESPAWN, despawn);
}

void World::Hear(Player player, world::Code code, const std::string& body) {
    const auto found = players.find(player);
    if (found == players.end()) return;
    Being& being = beings.at(found->second);
    switch (code) {
        case world::MOVE:
            return OnMove(being, body);
        case world::SAY:
            return OnSay(being, body);
        case world::PICK_UP:
            return OnPickUp(being, body);
        case world::USE_ITEM:
            return OnUseItem(being, body);
        case world::ATTACK:
            return OnAttack(being, body);
        default:
            return Refuse(player, code, "nobody here understands this message");
    }
}

void World::OnMove(Being& being, const std::string& body) {
    world::Move move;
    if (!Read(being.player, world::MOVE, body, move)) return;
    const world::Position& to = move.position();
    const float distance = Distance(being.now.position(), to);
    // A second more than the clock says, as messages arrive in bunches; and who stood for long gets no further for it.
    const bool fits = std::isfinite(distance) && std::isfinite(to.y()) && std::isfinite(to.yaw()) &&
                      std::abs(to.x()) <= worldSize && std::abs(to.z()) <= worldSize && std::abs(to.y()) <= 100 &&
                      distance <= fastestPlayer * (std::min(time - being.movedAt, 1.5) + 1);
    move.set_id(being.now.id());
    if (!fits) {
        *move.mutable_position() = being.now.position();  // back to where the server knows it
        move.set_speed(0);
        return send(being.player, world::MOVE, move);
    }
    const float speed = distance / float(std::clamp(time - being.movedAt, 0.1, 1.0));
    being.movedAt = time;
    *being.now.mutable_position() = to;
    move.set_speed(std::min(speed, fastestPlayer));
    Tell(world::MOVE, move, being.player);
}

void World::OnSay(Being& being, const std::string& body) {
    world::Say say;
    if (!Read(being.player, world::SAY, body, say)) return;
    const size_t length = engine::Decode(say.text()).size();
    if (length < 1 || length > 200) return Refuse(being.player, world::SAY, "a text has 1 to 200 characters");
    if (time - being.saidAt < 0.5) return Refuse(being.player, world::SAY, "not so fast");
    being.saidAt = time;
    say.set_id(being.now.id());
    say.set_name(being.now.name());
    Tell(world::SAY, say);
}

World::Being* World::Near(const Being& from, uint64_t id, world::Kind kind, float distance) {
    const auto found = beings.find(id);
    if (found == beings.end() || found->second.dead || found->second.now.kind() != kind) return nullptr;
    return Distance(from.now.position(), found->second.now.position()) <= distance ? &found->second : nullptr;
}

void World::SendBag(const Being& being) {
    world::Bag bag;
    for (const auto& [type, count] : being.bag) {
        world::Item* item = bag.add_items();
        item->set_type(type);
        item->set_name(itemTypes[type - 1].name);
        item->set_count(count);
    }
    send(being.player, world::BAG, bag);
}

void World::OnPickUp(Being& being, const std::string& body) {
    world::PickUp pickUp;
    if (!Read(being.player, world::PICK_UP, body, pickUp)) return;
    const Being* item = Near(being, pickUp.id(), world::ITEM, 4);
    if (!item) return Refuse(being.player, world::PICK_UP, "there is no such thing near you");
    ++being.bag[item->now.model()];
    world::Despawn despawn;
    despawn.set_id(pickUp.id());
    beings.erase(pickUp.id());
    Tell(world::DESPAWN, despawn);
    SendBag(being);
}

void World::OnUseItem(Being& being, const std::string& body) {
    world::UseItem use;
    if (!Read(being.player, world::USE_ITEM, body, use)) return;
    const auto carried = being.bag.find(use.type());
    if (carried == being.bag.end()) return Refuse(being.player, world::USE_ITEM, "you don't have that");
    const int32_t heals = std::min(itemTypes[use.type() - 1].heals, being.now.max_health() - being.now.health());
    if (itemTypes[use.type() - 1].heals == 0) return Refuse(being.player, world::USE_ITEM, "that has no use here");
    if (--carried->second == 0) being.bag.erase(carried);
    being.now.set_health(being.now.health() + heals);
    world::Hit hit;
    hit.set_attacker(being.now.id());
    hit.set_target(being.now.id());
    hit.set_damage(-heals);
    hit.set_health(being.now.health());
    Tell(world::HIT, hit);
    SendBag(being);
}

void World::OnAttack(Being& being, const std::string& body) {
    world::Attack attack;
    if (!Read(being.player, world::ATTACK, body, attack)) return;
    Being* target = Near(being, attack.target(), world::MONSTER, 6);
    if (!target) return Refuse(being.player, world::ATTACK, "there is no such creature near you");
    if (time - being.struckAt < 0.3) return Refuse(being.player, world::ATTACK, "not so fast");
    being.struckAt = time;
    auto strike = [&](Being& from, Being& to, int32_t damage) {
        to.now.set_health(std::max(0, to.now.health() - damage));
        world::Hit hit;
        hit.set_attacker(from.now.id());
        hit.set_target(to.now.id());
        hit.set_damage(damage);
        hit.set_health(to.now.health());
        Tell(world::HIT, hit);
    };
    strike(being, *target, int32_t(Chance(10, 20)));
    if (target->now.health() > 0) {
        if (being.now.health() > 10) strike(*target, being, int32_t(Chance(1, 8)));  // nobody dies in a sample
        return;
    }
    target->dead = true;
    target->speed = 0;
    target->rest = 10;
    world::Despawn despawn;
    despawn.set_id(target->now.id());
    despawn.set_died(true);
    Tell(world::DESPAWN, despawn);
    Drop(1 + int32_t(Chance(0, 2.99f)), target->now.position().x(), target->now.position().z());
}

void World::Step(double seconds) {
    time += seconds;
    for (auto& [id, being] : beings) {
        if (being.player || being.now.kind() == world::ITEM) continue;
        if (being.speed > 0) {
            Walk(being, seconds);
        } else if ((being.rest -= seconds) <= 0) {
            if (being.dead) {
                being.dead = false;
                being.now.set_health(being.now.max_health());
                *being.now.mutable_position() = being.home;
                Tell(world::SPAWN, being.now);
                being.rest = Chance(1, 5);
            } else {
                Choose(being);
            }
        }
    }
}

void World::Choose(Being& being) {
    const bool isPlayer = being.now.kind() == world::PLAYER;
    being.goal.set_x(being.home.x() + Chance(-8, 8));
    being.goal.set_z(being.home.z() + Chance(-8, 8));
    being.goal.set_yaw(YawTowards(being.now.position(), being.goal));
    being.speed = isPlayer ? 4.f : 2.f;
    being.now.mutable_position()->set_yaw(being.goal.yaw());
    world::Move move;
    move.set_id(being.now.id());
    *move.mutable_position() = being.goal;
    move.set_speed(being.speed);
    Tell(world::MOVE, move);
    if (!isPlayer || Chance(0, 4) > 1) return;
    static constexpr const char* smallTalk[] = {"A fine day for a walk.", "The boars are restless today.",
                                                "Somebody lost a coin over there."};
    world::Say say;
    say.set_id(being.now.id());
    say.set_name(being.now.name());
    say.set_text(smallTalk[size_t(Chance(0, 2.99f))]);
    Tell(world::SAY, say);
}

void World::Walk(Being& being, double seconds) {
    world::Position& at = *being.now.mutable_position();
    const float left = Distance(at, being.goal), step = float(seconds) * being.speed;
    if (left <= step) {
        at = being.goal;
        being.speed = 0;
        being.rest = Chance(2, 6);
        return;
    }
    at.set_x(at.x() + (being.goal.x() - at.x()) * step / left);
    at.set_z(at.z() + (being.goal.z() - at.z()) * step / left);
}
