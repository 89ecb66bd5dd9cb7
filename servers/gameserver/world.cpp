#include "world.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/base/codec.h"
#include "engine/base/text.h"

static constexpr float fastestPlayer = 14;       // metres a second, a mount included
static constexpr size_t longestMessage = 24000;  // bytes; wishes are the longest
static constexpr const char* firstMap = "town";

/// Without line ends and the like, with which it would pass for several.
static bool IsOneLine(const std::string& text) {
    return std::none_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < ' '; });
}
/// The scripts alone know what it means.
static bool IsLook(const google::protobuf::Map<std::string, int32_t>& look) {
    return look.size() <= 32 &&
           std::all_of(look.begin(), look.end(), [](const auto& choice) { return choice.first.size() <= 32; });
}

float Distance(const world::Position& a, const world::Position& b) {
    return std::hypot(a.x() - b.x(), a.z() - b.z());
}
float YawTowards(const world::Position& from, const world::Position& to) {
    return float(std::atan2(to.x() - from.x(), to.z() - from.z()) * 180 / 3.14159265358979);
}

World::World(engine::Json given, Send send, uint32_t seed)
    : data(std::move(given)), send(std::move(send)), random(seed), seedSource(seed) {
    auto mapOf = [&](const engine::Json& entry, const char* key = "map") {
        std::string map = entry[key].Text();
        if (!data["maps"].Has(map))
            throw std::runtime_error(engine::Print("world.json:{}: there is no map \"{}\"", entry.line, map));
        return map;
    };
    if (!data["maps"].Has(firstMap))
        throw std::runtime_error("world.json: the map \"town\" is missing, where all begin");
    for (const engine::Json& portal : data["portals"]) {
        mapOf(portal, "to");
        const engine::Json& at = portal["at"];
        Being& being = Add(world::PORTAL, mapOf(portal), portal["name"].Text(), 0, at[0].Float(), at[1].Float(), 0);
        being.now.mutable_position()->set_yaw(at[2].Float());
        being.kind = &portal;
    }
    for (const engine::Json& person : data["people"]) {
        const engine::Json& at = person.Has("way") ? person["way"][0] : person["at"];
        Being& being = Add(world::PLAYER, mapOf(person), person["name"].Text(), person["model"].Int(), at[0].Float(),
                           at[1].Float(), 100);
        being.kind = &person;
        owners[AsSeen(being.now.name())] = engine::HexEncode(engine::RandomBytes(16));  // a key that nobody has
        being.upright = person["faints"].Number();  // who faints lies there from the beginning
    }
    auto scatter = [&](const engine::Json& entry, auto&& add) {
        for (int i = 0; i < entry["count"].Int(1); ++i) {
            const float angle = Chance(0, 6.28f), away = Chance(0, entry["radius"].Float());
            add(entry["at"][0].Float() + away * std::sin(angle), entry["at"][1].Float() + away * std::cos(angle));
        }
    };
    for (const engine::Json& herd : data["herds"]) {
        const engine::Json& kind = data["monsters"][herd["monster"].Text()];
        if (!kind.IsObject())
            throw std::runtime_error(
                engine::Print("world.json:{}: there is no monster \"{}\"", herd.line, herd["monster"].Text()));
        for (const engine::Json& drop : kind["drops"]) CheckItem(kind, drop);
        scatter(herd, [&](float x, float z) {
            Being& being = Add(world::MONSTER, mapOf(herd), kind["name"].Text(), kind["model"].Int(), x, z,
                               kind["health"].Int(50));
            being.kind = &kind;
            being.now.set_ring(kind["ring"].Float());
        });
    }
    for (const engine::Json& thing : data["things"]) {
        CheckItem(thing, thing["item"]);
        scatter(thing, [&](float x, float z) {
            Being& item = Drop(thing["item"].Int(), mapOf(thing), x, z);
            if (!thing.Has("name")) return;
            item.now.set_name(thing["name"].Text());
            item.kind = &thing;
        });
    }
    CheckErrands();
}

World::Being& World::Add(world::Kind kind, const std::string& map, const std::string& name, int32_t model, float x,
                         float z, int32_t health) {
    Being& being = beings[++lastId];
    being.now.set_id(lastId);
    being.now.set_kind(kind);
    being.now.set_name(name);
    being.now.set_model(model);
    being.now.set_health(health);
    being.now.set_max_health(health);
    being.map = map;
    being.home.set_x(x);
    being.home.set_z(z);
    being.home.set_yaw(Chance(0, 360));
    *being.now.mutable_position() = being.goal = being.home;
    being.rest = Chance(1, 5);
    return being;
}

World::Being& World::Drop(int32_t type, const std::string& map, float x, float z, uint64_t from) {
    Being& item = Add(world::ITEM, map, ItemKind(type)["name"].Text(), type, x, z, 0);
    item.rest = from ? 120 : 1e9;  // what creatures leave goes some time
    item.now.set_from(from);
    Tell(map, world::SPAWN, item.now);
    item.now.clear_from();  // who comes later sees it lie
    return item;
}

void World::Remove(uint64_t id, Player except, uint64_t taker) {
    const auto found = beings.find(id);
    if (found == beings.end()) return;
    world::Despawn despawn;
    despawn.set_id(id);
    despawn.set_taker(taker);
    Tell(found->second.map, world::DESPAWN, despawn, except);
    beings.erase(found);
}

void World::Tell(const std::string& map, world::Code code, const google::protobuf::Message& message, Player except) {
    for (const auto& [player, id] : players)
        if (player != except && beings.at(id).map == map) send(player, code, message);
}

void World::TellAll(world::Code code, const google::protobuf::Message& message, Player except) {
    for (const auto& [player, id] : players)
        if (player != except) send(player, code, message);
}

void World::TellTravel(const Being& being, const std::string& map, bool joins) {
    world::Travel travel;
    travel.set_id(being.now.id());
    travel.set_name(being.now.name());
    travel.set_map(map);
    travel.set_joins(joins);
    TellAll(world::TRAVEL, travel, being.player);
}

void World::Refuse(Player player, world::Code code, const std::string& reason, bool yours) {
    world::Refused refused;
    refused.set_code(code);
    refused.set_reason(reason);
    refused.set_yours(yours);
    send(player, world::REFUSED, refused);
}

bool World::Enter(Player player, const world::Login& login) {
    const std::string &name = login.name(), seen = AsSeen(name);
    if (seen.empty() || engine::Decode(name).size() > 16 || !IsOneLine(name) || engine::Trim(name) != name) {
        Refuse(player, world::LOGIN, "a name has 1 to 16 characters");
        return false;
    }
    const auto owner = owners.find(seen);
    const bool known = owner != owners.end();
    if (known && owner->second != login.key()) {
        Refuse(player, world::LOGIN,
               bags.contains(owner->second)
                   ? "this name is taken, and opens on its own player's device only. Another one is free"
                   : "somebody who lives here has this name. Another one is free");
        return false;
    }
    const std::string key = known ? owner->second : NewBag(name, login.key());
    const auto there = std::ranges::find_if(players, [&](const auto& one) { return beings.at(one.second).key == key; });
    if (there != players.end() && !login.again()) {
        Refuse(player, world::LOGIN, "you are playing already", true);
        return false;
    }
    if (there != players.end()) {
        // From another window, or the client knows earlier that the line is cut: then nobody hears this.
        Refuse(there->first, world::LOGIN, "you are playing in another place now", true);
        Lose(there->first);
    }
    const auto back = lost.find(key);
    const bool returns = back != lost.end();
    Being& being = returns ? beings[back->second.now.id()] = back->second : AddPlayer(name, key);
    being.player = player;
    players[player] = being.now.id();
    if (!login.look().empty() && IsLook(login.look())) {
        *being.now.mutable_look() = login.look();
        being.dealt = -1;
    }

    world::Welcome welcome;
    welcome.set_id(being.now.id());
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    welcome.set_time(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
    welcome.set_key(being.key);
    send(player, world::WELCOME, welcome);
    TellSkills(player);
    TellItems(player);
    Arrive(being);
    for (const world::Share& share : std::exchange(being.shares, {})) send(player, world::SHARE, share);
    SendBag(being);
    if (!returns || std::exchange(being.missed, false)) TellTravel(being, being.map, true);
    if (returns) lost.erase(back);  // last: his map was never empty
    return true;
}

World::Being& World::AddPlayer(const std::string& name, const std::string& key) {
    const engine::Json& arrival = data["maps"][firstMap]["arrival"];
    Being& being = Add(world::PLAYER, firstMap, name, 101, arrival[0].Float(), arrival[1].Float(), 100);
    DealLook(being);
    SetDown(being, arrival);
    being.key = key;
    return being;
}

void World::DealLook(Being& newcomer) const {
    const engine::Json& looks = data["looks"];
    if (looks.empty()) return;
    const auto worn = [&] {
        return std::ranges::any_of(players,
                                   [&](const auto& entry) { return beings.at(entry.second).dealt == newcomer.dealt; });
    };
    const int count = int(looks.size());
    int sum = 0;
    for (const unsigned char c : newcomer.now.name()) sum += c;
    newcomer.dealt = sum % count;
    for (int i = 1; i < count && worn(); ++i) newcomer.dealt = (sum + i) % count;
    for (const auto& [part, choice] : looks[size_t(newcomer.dealt)].Members())
        if (part == "model")
            newcomer.now.set_model(choice.Int());
        else
            (*newcomer.now.mutable_look())[part] = choice.Int();
}

int32_t World::Seed(const Being& newcomer) {
    const bool alone =
        std::none_of(players.begin(), players.end(),
                     [&](const auto& entry) {
                         return entry.second != newcomer.now.id() && beings.at(entry.second).map == newcomer.map;
                     }) &&
        std::none_of(lost.begin(), lost.end(),  // they may come back to it
                     [&](const auto& entry) { return entry.second.map == newcomer.map; });
    int32_t& seed = seeds[newcomer.map];
    if (alone || !seed) seed = Rebuild(newcomer.map);
    return seed;
}

void World::SetDown(Being& being, const engine::Json& place) {
    world::Position& at = *being.now.mutable_position();
    const auto taken = [&](const auto& entry) {
        const Being& other = beings.at(entry.second);
        return &other != &being && other.map == being.map && Distance(other.now.position(), at) < 0.8f;
    };
    at.set_y(0);
    at.set_yaw(place[2].Float());
    for (int i = 0; i == 0 || (i < 50 && std::any_of(players.begin(), players.end(), taken)); ++i) {
        const float away = 0.9f * std::sqrt(float(i)), angle = 2.4f * float(i);  // a spiral
        at.set_x(place[0].Float() + away * std::sin(angle));
        at.set_z(place[1].Float() + away * std::cos(angle));
    }
    being.onWayUntil = time;
}

void World::Arrive(Being& being) {
    being.changed.clear();  // all of it is told now
    being.toldPlace = being.now.position();
    world::Map map;
    map.set_name(being.map);
    *map.mutable_arrival() = being.now.position();
    map.set_seed(Seed(being));
    send(being.player, world::MAP, map);
    Tell(being.map, world::SPAWN, being.now);  // itself first
    for (const auto& [id, other] : beings) {
        if (other.dead || other.map != being.map) continue;
        if (id != being.now.id()) send(being.player, world::SPAWN, other.now);
        if (!other.buffs.empty()) TellBuffs(other);
        if (other.speed == 0) continue;
        world::Move move;
        move.set_id(id);
        *move.mutable_position() = other.goal;
        move.set_speed(other.speed);
        send(being.player, world::MOVE, move);
    }
    TellErrands(being);
}

void World::TakeAway(Player player) {
    Remove(players.at(player), player);
    players.erase(player);
}

void World::Leave(Player player) {
    const auto found = players.find(player);
    if (found == players.end()) return;
    TellTravel(beings.at(found->second), "");
    TakeAway(player);
}

void World::Lose(Player player) {
    const auto found = players.find(player);
    if (found == players.end()) return;
    const Being& being = beings.at(found->second);
    Being& kept = lost[being.key] = being;
    kept.player = 0;
    kept.lostAt = time;
    TakeAway(player);
}

void World::Hear(Player player, world::Code code, const std::string& body) {
    const auto found = players.find(player);
    if (found == players.end()) return;
    if (body.size() > longestMessage) return Refuse(player, code, "the message is too long");
    Being& being = beings.at(found->second);
    if (being.now.health() == 0 && code != world::MOVE && code != world::SAY && code != world::REVIVE)
        return Refuse(player, code, "who has fallen can't do that");
    switch (code) {
        case world::MOVE:
            return OnMove(being, body);
        case world::GO:
            return OnGo(being, body);
        case world::RIDE:
            return OnRide(being, body);
        case world::LOOK:
            return OnLook(being, body);
        case world::SAY:
            return OnSay(being, body);
        case world::WISH:
            return OnWish(being, body);
        case world::PICK_UP:
            return OnPickUp(being, body);
        case world::USE_ITEM:
            return OnUseItem(being, body);
        case world::BUY:
            return OnBuy(being, body);
        case world::ATTACK:
            return OnAttack(being, body);
        case world::BITTEN:
            return OnBitten(being, body);
        case world::REVIVE:
            return OnRevive(being, body);
        case world::TALK:
            return OnTalk(being, body);
        default:
            return Refuse(player, code, "nobody here understands this message");
    }
}

void World::OnMove(Being& being, const std::string& body) {
    world::Move move;
    if (!Read(being.player, world::MOVE, body, move)) return;
    const world::Position& to = move.position();
    const engine::Json& map = data["maps"][being.map];
    const float distance = Distance(being.now.position(), to);
    // His steps take their time. A second more in all than the clock says, as messages arrive in bunches; and who stood
    // for long gets no further for it.
    const double until = std::max(being.onWayUntil, time - 1.5) + distance / fastestPlayer;
    // Who was struck dead runs on until the blow is seen to land.
    const bool falls = being.now.health() == 0 && time - being.fellAt > 1.5;
    const bool fits = !falls && std::isfinite(distance) && std::isfinite(to.y()) && std::isfinite(to.yaw()) &&
                      to.x() >= map["from"][0].Float() && to.z() >= map["from"][1].Float() &&
                      to.x() <= map["to"][0].Float() && to.z() <= map["to"][1].Float() && std::abs(to.y()) <= 200 &&
                      (leaps || until <= time + 1);
    if (!fits) {
        move.set_id(being.now.id());
        *move.mutable_position() = being.now.position();  // back to where the server knows it
        move.set_speed(0);
        return send(being.player, world::MOVE, move);
    }
    being.onWayUntil = until;
    *being.now.mutable_position() = to;
    TellChange(being, world::MOVE);
}

void World::TellChange(Being& being, world::Code what) {
    being.changed.insert(what);
    if (time > being.toldAt) TellChanges(being);  // else with the next step
}
void World::TellChanges(Being& being) {
    const double passed = time - std::exchange(being.toldAt, time);
    for (const world::Code what : std::exchange(being.changed, {})) {
        if (what == world::MOVE) {
            const world::Position from = std::exchange(being.toldPlace, being.now.position());
            const float speed = Distance(from, being.toldPlace) / float(std::clamp(passed, 0.1, 1.0));
            world::Move move;
            move.set_id(being.now.id());
            *move.mutable_position() = being.toldPlace;
            move.set_speed(std::clamp(speed, 0.1f, fastestPlayer));  // who only turns may still be on the way elsewhere
            Tell(being.map, what, move, being.player);
        } else if (what == world::RIDE) {
            world::Ride ride;
            ride.set_id(being.now.id());
            ride.set_mount(being.now.mount());
            Tell(being.map, what, ride);
        } else {
            world::Look look;
            look.set_id(being.now.id());
            *look.mutable_look() = being.now.look();
            Tell(being.map, what, look, being.player);
        }
    }
}

void World::OnGo(Being& being, const std::string& body) {
    world::Go go;
    if (!Read(being.player, world::GO, body, go)) return;
    const Being* portal = Near(being, go.portal(), world::PORTAL, 6);
    if (!portal) return Refuse(being.player, world::GO, "there is no such portal near you");
    world::Despawn despawn;
    despawn.set_id(being.now.id());
    Tell(being.map, world::DESPAWN, despawn, being.player);
    const engine::Json& way = *portal->kind;
    being.map = way["to"].Text();
    SetDown(being, way.Has("arrival") ? way["arrival"] : data["maps"][being.map]["arrival"]);
    Arrive(being);
    TellTravel(being, being.map);
}

void World::OnRide(Being& being, const std::string& body) {
    world::Ride ride;
    if (!Read(being.player, world::RIDE, body, ride)) return;
    being.now.set_mount(ride.mount());
    TellChange(being, world::RIDE);
}

void World::OnLook(Being& being, const std::string& body) {
    world::Look look;
    if (!Read(being.player, world::LOOK, body, look)) return;
    if (!IsLook(look.look())) return Refuse(being.player, world::LOOK, "that are too many choices");
    *being.now.mutable_look() = look.look();
    being.dealt = -1;
    TellChange(being, world::LOOK);
}

void World::OnSay(Being& being, const std::string& body) {
    world::Say say;
    if (!Read(being.player, world::SAY, body, say)) return;
    if (AsSeen(say.text()).empty() || engine::Decode(say.text()).size() > 200 || !IsOneLine(say.text()))
        return Refuse(being.player, world::SAY, "a text is one line of 1 to 200 characters");
    if (time - being.saidAt < 0.5) return Refuse(being.player, world::SAY, "not so fast");
    being.saidAt = time;
    say.set_id(being.now.id());
    say.set_name(being.now.name());
    TellAll(world::SAY, say);
}

void World::OnWish(Being& being, const std::string& body) {
    world::Wish wish;
    if (!Read(being.player, world::WISH, body, wish)) return;
    if (wish.picture().size() > 20000) return Refuse(being.player, world::WISH, "the picture is too large");
    if (time - being.wishedAt < 3) return Refuse(being.player, world::WISH, "not so fast");
    being.wishedAt = time;
    wish.set_id(being.now.id());
    Tell(being.map, world::WISH, wish, being.player);
}

std::vector<World::Being*> World::Everybody() {
    std::vector<Being*> all;
    for (const auto& [player, id] : players) all.push_back(&beings.at(id));
    for (auto& [key, being] : lost) all.push_back(&being);
    return all;
}

World::Being* World::Near(const Being& from, uint64_t id, world::Kind kind, float distance) {
    Being* found = Find(id);
    if (!found || found->now.kind() != kind || found->map != from.map) return nullptr;
    return Distance(from.now.position(), found->now.position()) <= distance ? found : nullptr;
}
World::Being* World::Find(uint64_t id) {
    const auto found = beings.find(id);
    return found == beings.end() || found->second.dead ? nullptr : &found->second;
}

void World::OnRevive(Being& being, const std::string& body) {
    world::Revive revive;
    if (!Read(being.player, world::REVIVE, body, revive)) return;
    Being* fallen = Near(being, revive.id(), world::PLAYER, 4);
    if (!fallen || fallen->now.health() > 0) return Refuse(being.player, world::REVIVE, "nobody near you has fallen");
    if (fallen != &being) {
        if (being.now.health() == 0) return Refuse(being.player, world::REVIVE, "who has fallen can't do that");
        Strike(being, *fallen, -fallen->now.max_health() / 2);
        if (fallen->player) return;
        for (const Being* one : Everybody())  // friends come to help together, and one is quicker
            if (Near(*one, fallen->now.id(), world::PLAYER, 8)) Achieve(*one, fallen->now.name());
        return;
    }
    SetDown(being, data["maps"][being.map]["arrival"]);
    world::Move move;
    move.set_id(being.now.id());
    *move.mutable_position() = being.now.position();
    Tell(being.map, world::MOVE, move);
    Strike(being, being, -being.now.max_health());
}

void World::Step(double seconds) {
    time += seconds;
    for (auto& [key, being] : lost)
        if (time - being.lostAt > 5 && !std::exchange(being.missed, true)) TellTravel(being, "");
    std::erase_if(lost, [&](const auto& entry) { return time - entry.second.lostAt > 60; });
    if (unsaved && time - savedAt > 5) SaveBags();
    for (auto next = beings.begin(); next != beings.end();) {
        auto& [id, being] = *next++;
        if (!being.buffs.empty()) FeelBuffs(being, seconds);
        if (!being.changed.empty()) TellChanges(being);
        if (being.player || being.now.kind() == world::PORTAL) continue;
        if (being.now.kind() != world::ITEM)
            Live(being, seconds);
        else if ((being.rest -= seconds) <= 0)
            Remove(id);
    }
}
