// Who hurts whom. A blow touches those whom players see it touch: the "skills" of the file say how far each one reaches.
#include <algorithm>
#include <cmath>

#include "world.h"

static constexpr float late = 1.5f;  // metres that somebody may have gone while his words were on the way
static constexpr float radians = 3.14159265f / 180;

float World::Trait(const Being& being, const char* name, float otherwise) {
    return being.kind ? (*being.kind)[name].Float(otherwise) : otherwise;
}
bool World::IsHorde(const Being& being) {
    return being.kind && (*being.kind)["horde"].Bool();
}
/// To its skin; a horde is everywhere in its ring.
float World::Away(const Being& from, const Being& to) {
    // A horde is measured from its home and less its ring, others from where they are now and less
    // their girth. At 5 m, a ring of 3 leaves 2; inside the ring it is 0.
    const bool horde = IsHorde(to);
    const float away = Distance(from.now.position(), horde ? to.home : to.now.position());
    return std::max(0.0f, away - (horde ? Trait(to, "ring", 0) : Trait(to, "girth", 0.5f)));
}

const engine::Json& World::Skill(int32_t number) const {
    return data["skills"][std::to_string(number)];
}
void World::TellSkills(Player player) {
    world::Skills skills;
    for (const auto& [number, rule] : data["skills"].Members()) {
        world::Skill& skill = *skills.add_skills();
        skill.set_number(std::atoi(number.c_str()));
        // OnAttack falls back on the same 6, so both have to change together or the client shows
        // another reach than the server allows.
        skill.set_reach(rule["reach"].Float(6));
        skill.set_shape(rule["shape"].Text());
        skill.set_size(rule["size"].Float());
        skill.set_width(rule["width"].Float());
    }
    send(player, world::SKILLS, skills);
}

// The target is in the result whether or not the shape would meet it, and it comes first. The
// others are judged by their place, less their girth, so that touching their edge is enough.
std::vector<World::Being*> World::Touched(const Being& by, Being& target, const engine::Json& skill) {
    std::vector<Being*> touched;
    const std::string shape = skill["shape"].Text();
    const float size = skill["size"].Float(), width = skill["width"].Float();
    const world::Position &from = by.now.position(), &at = target.now.position();
    const float yaw = YawTowards(from, at) * radians;
    for (auto& [id, other] : beings) {
        // The target decides the side: if it is a connected player, other living players are hit,
        // otherwise living monsters. Hordes are left out here, as OnAttack adds them by its own
        // rule.
        const bool foe = target.player ? other.player && other.now.health() > 0
                                       : other.now.kind() == world::MONSTER && !other.dead && !IsHorde(other);
        if (!foe || &other == &target || other.map != target.map) continue;
        const world::Position& there = other.now.position();
        const float x = there.x() - from.x(), z = there.z() - from.z(), girth = Trait(other, "girth", 0.5f);
        // The way to the other is split along and across the blow's direction: at yaw 0, somebody
        // 3 m off in x and 4 m in z is 4 ahead and 3 aside.
        const float ahead = x * std::sin(yaw) + z * std::cos(yaw);
        const float aside = std::abs(x * std::cos(yaw) - z * std::sin(yaw));
        // A blast and leaps are measured from the target, the rest from the attacker. The width of
        // a fan is its whole angle in degrees: 4 ahead and 3 aside is about 37 degrees, which a
        // fan of 90 meets (45 to each side) and one of 60 doesn't. The width of a line is in
        // metres, also halved for each side.
        const bool meets = shape == "blast" || shape == "leaps" ? Distance(at, there) - girth <= size
                           : shape == "ring"                    ? std::hypot(x, z) - girth <= size
                           : shape == "fan"
                               ? std::hypot(x, z) - girth <= size && std::atan2(aside, ahead) <= width / 2 * radians
                           : shape == "line" ? ahead > 0 && ahead - girth <= size && aside - girth <= width / 2
                                             : false;
        if (meets) touched.push_back(&other);
    }
    if (shape == "leaps") {  // from one to the next
        std::ranges::sort(touched, {}, [&](Being* one) { return Distance(at, one->now.position()); });
        // Only the nearest to the target stay: with a width of 3 and five in range, three are
        // left, and the target makes four.
        touched.resize(std::min(touched.size(), size_t(width)));
    }
    touched.insert(touched.begin(), &target);
    return touched;
}

/// So many of a horde at most, as they don't stand in one another.
static int32_t Room(const engine::Json& skill) {
    const std::string shape = skill["shape"].Text();
    const float size = skill["size"].Float() + 0.5f, width = skill["width"].Float();
    const float area = shape == "blast" || shape == "ring" ? 3.14f * size * size
                       : shape == "fan"                    ? size * size * width / 2 * radians
                       : shape == "line"                   ? size * (width + 1)
                                                           : 0;
    // Two to a square metre, and one more: a blast of size 2 counts as 2.5, which is 19.6 square
    // metres and room for 40. An unknown shape has room for 1.
    return shape == "leaps" ? 1 + int32_t(width) : 1 + int32_t(area * 2);
}

void World::OnAttack(Being& being, const std::string& body) {
    world::Attack attack;
    if (!Read(being.player, world::ATTACK, body, attack)) return;
    const engine::Json& skill = Skill(attack.skill());
    if (data.Has("skills") && !skill.IsObject()) return Refuse(being.player, world::ATTACK, "there is no such skill");
    // The allowance is added to the reach, so the default of 6 lets a target through up to 7.5 m
    // away.
    Being* target = Find(attack.target());
    if (!target || target->now.kind() != world::MONSTER || target->map != being.map ||
        Away(being, *target) > skill["reach"].Float(6) + late)
        return Refuse(being.player, world::ATTACK, "there is no such creature near you");
    if (time - being.struckAt < 0.3) return Refuse(being.player, world::ATTACK, "not so fast");
    being.struckAt = time;
    std::vector<Being*> touched = Touched(being, *target, skill);
    for (auto& [id, other] : beings)  // the client sees how many of a horde it meets besides
        if (attack.touched() > 0 && IsHorde(other) && &other != target && !other.dead && other.map == being.map &&
            Away(being, other) <= late)
            touched.push_back(&other);
    for (Being* one : touched) {
        one->enemy = being.now.id();
        // For a horde the damage is the number the client says it met, but no more than the skill
        // has room for: 500 reported with a blast of size 2 become 40.
        const int32_t damage = IsHorde(*one) ? std::clamp(attack.touched(), 0, Room(skill)) : int32_t(Chance(10, 20));
        // This has to come before Strike, which may kill and then needs to know who took part; a
        // blow without damage earns no share.
        if (damage > 0) one->struckBy.insert(being.key);
        Strike(being, *one, damage, attack.skill(), one != target);
        if (!one->dead) Affect(*one, "skill", attack.skill());
    }
}

void World::OnBitten(Being& being, const std::string& body) {
    world::Bitten bitten;
    if (!Read(being.player, world::BITTEN, body, bitten)) return;
    Being* horde = Find(bitten.horde());
    if (!horde || !IsHorde(*horde) || horde->map != being.map || Away(being, *horde) > leash)
        return Refuse(being.player, world::BITTEN, "there is no such horde near you");
    // Bites that come too soon are dropped without a refusal, and bittenAt stays as it was, so
    // they don't prolong the wait.
    if (time - being.bittenAt < 0.25) return;  // hundreds may bite: some miss
    being.bittenAt = time;
    Bite(*horde, being);
}

void World::Bite(Being& by, Being& target, int32_t skill) {
    const engine::Json& damage = (*by.kind)["damage"];
    // The fraction is cut off, so 0.99 is added for the upper number to come up too: with 5 as the
    // top, 5.99 still gives 5.
    for (Being* one : Touched(by, target, Skill(skill)))
        Strike(by, *one, int32_t(Chance(damage[0].Float(1), damage[1].Float(2) + 0.99f)), skill, one != &target);
}

void World::Strike(Being& from, Being& to, int32_t damage, int32_t skill, bool beside) {
    // Health stays between 0 and its maximum, while the hit below reports the damage uncut: 20
    // against 15 health leaves 0 and tells 20.
    to.now.set_health(std::clamp(to.now.health() - damage, 0, to.now.max_health()));
    world::Hit hit;
    hit.set_attacker(from.now.id());
    hit.set_target(to.now.id());
    hit.set_damage(damage);
    hit.set_health(to.now.health());
    hit.set_skill(skill);
    hit.set_beside(beside);
    Tell(to.map, world::HIT, hit);
    // Whoever is back at full health owes nothing to earlier attackers, so they lose their share
    // in the kill.
    if (to.now.health() == to.now.max_health()) to.struckBy.clear();
    if (to.now.health() > 0) return;
    to.speed = 0;
    to.fellAt = time;
    to.now.set_mount(0);
    if (!std::exchange(to.buffs, {}).empty()) TellBuffs(to);
    if (to.now.kind() != world::MONSTER) return;
    // struckBy is cleared only after this, as Beaten needs it to find who took part.
    Die(to);
    to.struckBy.clear();
}
