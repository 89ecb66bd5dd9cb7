/*
 * Moves creatures on by a step of time: Live walks a being towards its goal, lets a guard look for
 * an enemy, and then has it fight, rest, stroll or come back from the dead. SendTo announces a
 * move once, with goal and speed, and Walk carries the position there step by step until the speed
 * is 0. An `enemy` leads to Fight instead of strolling, and `rest` counts down pauses as well as
 * the time until the dead return. Buffs act on all this through the speed in SendTo and through
 * Strike.
 */
#include <algorithm>
#include <cmath>

#include "world.h"

static constexpr float bite = 2.2f;  // metres that one reaches
static constexpr float giveUp = 25;  // metres from home
static constexpr double betweenBites = 1.5;

void World::Live(Being& being, double seconds) {
    if (being.speed > 0) Walk(being, seconds);
    if (!being.dead && being.now.ring() > 0) Guard(being, seconds);
    if (!being.dead && IsHorde(being)) return;
    if (being.enemy) return Fight(being);
    if (being.now.kind() == world::PLAYER) {
        if (being.now.health() == 0) return;  // until somebody helps
        const double faints = (*being.kind)["faints"].Number();
        // The time upright grows only for those whose kind has a "faints" time, and starts over
        // after each faint.
        if (faints > 0 && (being.upright += seconds) > faints) {
            being.upright = 0;
            being.now.set_health(0);
            SendTo(being, being.now.position(), 0);  // he lies where he is
            return Strike(being, being, 0);
        }
    }
    // The rest runs down only while the being stands, because the second test is skipped during a
    // walk. For the dead it is the wait that Die has set.
    if (being.speed > 0 || (being.rest -= seconds) > 0) return;
    if (!being.dead) {
        const int32_t lost = being.now.max_health() - being.now.health();
        if (lost > 0 && being.now.kind() == world::MONSTER) Strike(being, being, -lost);  // it gave up, and is home
        return Stroll(being);
    }
    // The state is reset before the message, since SPAWN carries the being's position and health
    // as they are at that moment.
    being.dead = false;
    being.now.set_health(being.now.max_health());
    *being.now.mutable_position() = being.home;
    being.rest = Chance(1, 5);
    Tell(being.map, world::SPAWN, being.now);
}

// Looks for living players within the ring around the being's home, and of these takes the one
// nearest to the being itself. An enemy it already has is kept, even if another comes closer.
void World::Guard(Being& being, double seconds) {
    const float ring = being.now.ring();
    const Being* nearest = nullptr;
    for (const auto& [player, id] : players) {
        const Being& other = beings.at(id);
        if (other.map != being.map || other.now.health() == 0 || Distance(other.now.position(), being.home) > ring)
            continue;
        if (!nearest || Distance(other.now.position(), being.now.position()) <
                            Distance(nearest->now.position(), being.now.position()))
            nearest = &other;
    }
    if (!being.enemy && nearest) being.enemy = nearest->now.id();
    if (!IsHorde(being)) return;
    // While somebody is in the ring, a horde's wait is set back to 15 seconds. It recovers in one
    // go only when the ring has been empty that long.
    if (nearest) being.rest = 15;
    const int32_t lost = being.now.max_health() - being.now.health();
    if (!nearest && (being.rest -= seconds) <= 0 && lost > 0) Strike(being, being, -lost);  // more come out
}

/// After its enemy, until that is gone or home is far.
void World::Fight(Being& being) {
    Being* enemy = Find(being.enemy);
    // With a ring, the enemy's distance from home counts, up to the ring plus `leash`; without
    // one, it is the creature's own distance, up to 25. Past that it forgets the enemy and walks
    // home.
    const float ring = being.now.ring();
    if (!enemy || enemy->map != being.map || enemy->now.health() == 0 ||
        Distance(ring > 0 ? enemy->now.position() : being.now.position(), being.home) >
            (ring > 0 ? ring + leash : giveUp)) {
        being.enemy = 0;
        return SendTo(being, being.home, (*being.kind)["speed"].Float(2));
    }
    const world::Position &at = being.now.position(), &there = enemy->now.position();
    const float reach = bite + Trait(being, "girth", 0);
    const bool far = Distance(at, there) > reach;
    // It is already on its way to a place from which it can reach the enemy, so no new move is
    // announced in each step.
    if (far && being.speed > 0 && Distance(being.goal, there) <= reach) return;
    if (far || (being.speed == 0 && IsTaken(being, at))) {
        // Stops 0.7 short of its full reach, so the enemy can shift a little without being out of
        // reach. With no girth that is 1.5 from the enemy.
        const world::Position place = PlaceBeside(being, there, reach - 0.7f);
        // When near but crowded, it moves only if the new place is free; otherwise it bites from
        // where it stands.
        if (far || !IsTaken(being, place)) return SendTo(being, place, (*being.kind)["chase"].Float(4));
    }
    if (time - being.struckAt < betweenBites) return;
    being.struckAt = time;
    const engine::Json& skills = (*being.kind)["skills"];
    Bite(being, *enemy, skills.empty() ? 0 : Choose(skills));
}

// Whoever is walking takes up the place it is heading for, so two creatures don't pick the same
// one. Two of the default girth need 0.5 + 0.5 + 0.2 = 1.2 between them. The dead and hordes take
// no room.
bool World::IsTaken(const Being& being, const world::Position& place) const {
    return std::any_of(beings.begin(), beings.end(), [&](const auto& entry) {
        const Being& other = entry.second;
        const bool body = other.now.kind() == world::PLAYER || other.now.kind() == world::MONSTER;
        if (!body || &other == &being || other.dead || other.map != being.map || IsHorde(other)) return false;
        return Distance(other.speed > 0 ? other.goal : other.now.position(), place) <
               Trait(being, "girth", 0.5f) + Trait(other, "girth", 0.5f) + 0.2f;
    });
}

// Tries the side facing the being first, then 20 degrees to either side, then 40, up to the far
// side, and takes the first free place, turned towards the middle. If none is free, it is the
// facing side all the same. A yaw of 0 points along z, one of 90 along x.
world::Position World::PlaceBeside(const Being& being, const world::Position& middle, float away) const {
    const float yaw = YawTowards(middle, being.now.position());
    const auto place = [&](int turn) {
        const float angle = (yaw + float(turn)) * 3.14159265f / 180;
        world::Position at = middle;
        at.set_x(middle.x() + away * std::sin(angle));
        at.set_z(middle.z() + away * std::cos(angle));
        at.set_yaw(YawTowards(at, middle));
        return at;
    };
    for (int turn = 0; turn <= 180; turn += 20)
        for (const int side : {turn, -turn})
            if (!IsTaken(being, place(side))) return place(side);
    return place(0);
}

// Finds the stop nearest to `at` and returns a neighbour of it: from the first the second, from
// the last the one before, from between either of the two. The way needs at least two stops, which
// Stroll checks.
const engine::Json& World::NextStop(const engine::Json& way, const world::Position& at) {
    size_t here = 0;
    auto away = [&](size_t i) { return std::hypot(way[i][0].Float() - at.x(), way[i][1].Float() - at.z()); };
    for (size_t i = 1; i < way.size(); ++i)
        if (away(i) < away(here)) here = i;
    const bool on = here == 0 || (here + 1 < way.size() && Chance(0, 1) < 0.5f);
    return way[on ? here + 1 : here - 1];
}

void World::Stroll(Being& being) {
    const bool monster = being.now.kind() == world::MONSTER;
    world::Position goal = being.home;
    if (const engine::Json& way = (*being.kind)["way"]; way.size() > 1) {
        const engine::Json& stop = NextStop(way, being.now.position());
        goal.set_x(stop[0].Float());
        goal.set_z(stop[1].Float());
    } else {
        const float far = (*being.kind)["strolls"].Float(8);
        // Drawn around home and not around the present position, so that stroll after stroll can't
        // carry it further away.
        goal.set_x(goal.x() + Chance(-far, far));
        goal.set_z(goal.z() + Chance(-far, far));
    }
    if (Distance(being.now.position(), goal) > 0) {
        goal.set_yaw(YawTowards(being.now.position(), goal));
        SendTo(being, goal, monster ? (*being.kind)["speed"].Float(2) : 1.5f);
    } else {
        being.rest = Chance(2, 6);  // who doesn't stroll stands as he stands
    }
    if (monster || Chance(0, 4) > 1) return;
    static constexpr const char* smallTalk[] = {"A fine day for a walk.", "The wolves are restless today.",
                                                "Somebody lost a coin over there."};
    world::Say say;
    say.set_id(being.now.id());
    say.set_name(being.now.name());
    say.set_text(smallTalk[talked++ % std::size(smallTalk)]);  // never two the same at a time
    Tell(being.map, world::SAY, say);
}

// The speed is multiplied by the factor of each running buff: 4 with a factor of 0.5 becomes 2. A
// speed of 0 makes the being stop, as Walk is then no longer called.
void World::SendTo(Being& being, const world::Position& goal, float speed) {
    for (const auto& [name, left] : being.buffs) speed *= data["buffs"][name]["speed"].Float(1);
    being.goal = goal;
    being.speed = speed;
    world::Move move;
    move.set_id(being.now.id());
    *move.mutable_position() = goal;
    move.set_speed(speed);
    Tell(being.map, world::MOVE, move);
}

void World::Walk(Being& being, double seconds) {
    world::Position& at = *being.now.mutable_position();
    const float left = Distance(at, being.goal), step = float(seconds) * being.speed;
    // Arriving sets the position to the goal exactly, with its yaw. This also catches a distance
    // of 0, by which the lines below would divide.
    if (left <= step) {
        at = being.goal;
        being.speed = 0;
        being.rest = Chance(2, 6);
        return;
    }
    at.set_yaw(YawTowards(at, being.goal));
    at.set_x(at.x() + (being.goal.x() - at.x()) * step / left);
    at.set_z(at.z() + (being.goal.z() - at.z()) * step / left);
}

// Puts the being out of action until Live has counted down "returns", 20 seconds by default. With
// a ring, the loot goes straight into the bags of those who struck it; otherwise it is dropped on
// the ground.
void World::Die(Being& being) {
    being.dead = true;
    being.speed = 0;
    being.rest = Trait(being, "returns", 20);
    being.enemy = 0;
    world::Despawn despawn;
    despawn.set_id(being.now.id());
    despawn.set_died(true);
    // What it drops comes first: who shows it still knows where the creature stood.
    const world::Position& at = being.now.position();
    // The drops lie on a circle of 1.5 around the body, each turned 2.4 radians, about 137
    // degrees, from the last, so that a few of them don't cover each other.
    float angle = Chance(0, 6.28f);
    if (being.now.ring() > 0)
        Share(being);
    else
        for (float left = Trait(being, "leaves", 1); left > 0; --left, angle += 2.4f)
            Drop(Choose((*being.kind)["drops"]), being.map, at.x() + 1.5f * std::sin(angle),
                 at.z() + 1.5f * std::cos(angle), being.now.id());
    Tell(being.map, world::DESPAWN, despawn);
    Beaten(being);
}

// Starts the buffs whose member called `by` has this number: "item" and 5 start those with "item":
// 5. A buff that is already running gets its full time again, not the sum.
void World::Affect(Being& being, const char* by, int32_t number) {
    for (const auto& [name, buff] : data["buffs"].Members()) {
        if (!buff.Has(by) || buff[by].Int() != number) continue;
        being.buffs[name] = buff["seconds"].Number(5);
        TellBuffs(being);
        if (being.speed > 0 && !being.player) SendTo(being, being.goal, being.speed);  // slower at once
    }
}

void World::FeelBuffs(Being& being, double seconds) {
    bool changed = false;
    int32_t damage = 0;
    for (auto next = being.buffs.begin(); next != being.buffs.end();) {
        auto& [name, left] = *next;
        const int whole = int(std::ceil(left));
        left -= seconds;
        // Counts the whole seconds passed, whatever the length of a step: from 3.0 to 2.5 gives
        // none, from 2.5 to 2.0 gives one. A buff of 3 seconds with damage 2 thus does 6 in all,
        // and the floor of 0 keeps a long last step from adding more.
        damage += (whole - int(std::ceil(std::max(left, 0.0)))) * int32_t(data["buffs"][name]["damage"].Int());
        if (left > 0)
            ++next;
        else
            next = being.buffs.erase(next), changed = true;
    }
    if (changed) TellBuffs(being);
    // Negative damage heals, and is passed on only if some health is missing.
    const bool felt = damage > 0 || (damage < 0 && being.now.health() < being.now.max_health());
    if (felt) Strike(being, being, damage);
}

// Sends the full list, so an empty one says that the last buff has ended.
void World::TellBuffs(const Being& being) {
    world::Buffs buffs;
    buffs.set_id(being.now.id());
    for (const auto& [name, left] : being.buffs) {
        world::Buff* buff = buffs.add_buffs();
        buff->set_name(name);
        buff->set_seconds(float(left));
    }
    Tell(being.map, world::BUFFS, buffs);
}
