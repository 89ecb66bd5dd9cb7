#include <algorithm>
#include <cmath>

#include "world.h"

static constexpr float reach = 2.2f;  // of a bite
static constexpr float giveUp = 25;   // metres from home
static constexpr double betweenBites = 1.5;

void World::Live(Being& being, double seconds) {
    if (being.speed > 0) Walk(being, seconds);
    if (being.enemy) return Fight(being);
    if (being.speed > 0 || (being.rest -= seconds) > 0) return;
    if (!being.dead) return Stroll(being);
    being.dead = false;
    being.now.set_health(being.now.max_health());
    *being.now.mutable_position() = being.home;
    being.rest = Chance(1, 5);
    Tell(being.map, world::SPAWN, being.now);
}

/// After its enemy, until that is gone or home is far.
void World::Fight(Being& being) {
    Being* enemy = Find(being.enemy);
    if (!enemy || enemy->map != being.map || Distance(being.now.position(), being.home) > giveUp) {
        being.enemy = 0;
        return SendTo(being, being.home, (*being.kind)["speed"].Float(2));
    }
    const world::Position &at = being.now.position(), &there = enemy->now.position();
    const float away = Distance(at, there);
    if (away > reach) {
        if (being.speed > 0 && Distance(being.goal, there) <= reach) return;
        world::Position beside = there;
        beside.set_x(there.x() - (there.x() - at.x()) / away * (reach - 0.7f));
        beside.set_z(there.z() - (there.z() - at.z()) / away * (reach - 0.7f));
        beside.set_yaw(YawTowards(at, there));
        return SendTo(being, beside, (*being.kind)["chase"].Float(4));
    }
    if (time - being.struckAt < betweenBites) return;
    being.struckAt = time;
    const engine::Json& damage = (*being.kind)["damage"];
    const int32_t wanted = int32_t(Chance(damage[0].Float(1), damage[1].Float(2) + 0.99f));
    Strike(being, *enemy, std::min(wanted, enemy->now.health() - 1));  // nobody dies in a sample
}

void World::Stroll(Being& being) {
    const bool monster = being.kind;
    world::Position goal = being.home;
    goal.set_x(goal.x() + Chance(-8, 8));
    goal.set_z(goal.z() + Chance(-8, 8));
    goal.set_yaw(YawTowards(being.now.position(), goal));
    SendTo(being, goal, monster ? (*being.kind)["speed"].Float(2) : 1.5f);
    if (monster || Chance(0, 4) > 1) return;
    static constexpr const char* smallTalk[] = {"A fine day for a walk.", "The wolves are restless today.",
                                                "Somebody lost a coin over there."};
    world::Say say;
    say.set_id(being.now.id());
    say.set_name(being.now.name());
    say.set_text(smallTalk[size_t(Chance(0, 2.99f))]);
    Tell(being.map, world::SAY, say);
}

void World::SendTo(Being& being, const world::Position& goal, float speed) {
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

void World::Die(Being& being) {
    being.dead = true;
    being.speed = 0, being.enemy = 0;
    being.rest = 20;
    world::Despawn despawn;
    despawn.set_id(being.now.id());
    despawn.set_died(true);
    // What it drops comes first: who shows it still knows where the creature stood.
    const float angle = Chance(0, 6.28f);
    Drop(Choose((*being.kind)["drops"]), being.map, being.now.position().x() + 1.5f * std::sin(angle),
         being.now.position().z() + 1.5f * std::cos(angle), being.now.id());
    Tell(being.map, world::DESPAWN, despawn);
}
