// Errands: what people ask of each player, one after the other. The next one is done once somebody of its name was spoken with,
// helped up or beaten, or a chest of that name was opened.
#include <algorithm>

#include "engine/base/text.h"
#include "world.h"

// Of several beings with one name the first in the order of beings is taken; nullptr means there
// is none.
const World::Being* World::Named(const std::string& name) const {
    const auto found = std::ranges::find_if(beings, [&](const auto& one) { return one.second.now.name() == name; });
    return found == beings.end() ? nullptr : &found->second;
}

// TellErrands dereferences what Named finds without a test, so this check has to pass first.
void World::CheckErrands() const {
    for (const engine::Json& errand : data["errands"]) {
        if (!Named(errand["whom"].Text()))
            throw std::runtime_error(
                engine::Print("world.json:{}: there is no \"{}\"", errand.line, errand["whom"].Text()));
        for (const engine::Json& thing : errand["pays"]) CheckItem(errand, thing[0]);
    }
}

void World::TellErrands(const Being& player) {
    world::Errands errands;
    // The count is also the index of the current errand: with 2 done, entries 0 and 1 are over and
    // entry 2 is next.
    errands.set_done(bags.at(player.key).errands);
    for (const engine::Json& entry : data["errands"]) {
        const Being& whom = *Named(entry["whom"].Text());
        world::Errand& errand = *errands.add_errands();
        errand.set_title(entry["title"].Text());
        errand.set_text(entry["text"].Text());
        errand.set_whom(whom.now.name());
        errand.set_map(whom.map);
        *errand.mutable_position() = whom.home;
        for (const engine::Json& thing : entry["pays"])
            *errand.add_pays() = ItemOf(int32_t(thing[0].Int()), int32_t(thing[1].Int()));
    }
    send(player.player, world::ERRANDS, errands);
}

void World::Achieve(const Being& player, const std::string& whom) {
    int32_t& done = bags.at(player.key).errands;
    const engine::Json& errands = data["errands"];
    // Only the current errand counts, so meeting a later one's person early earns nothing. A count
    // equal to the size of the list means that all are done, and there is no entry to look at.
    if (size_t(done) >= errands.size() || errands[size_t(done)]["whom"].Text() != whom) return;
    // The index is read and raised once, before the first Give: at a count of 2, entry 2 pays and
    // the bag then says 3.
    for (const engine::Json& thing : errands[size_t(done++)]["pays"])
        Give(player.key, int32_t(thing[0].Int()), int32_t(thing[1].Int()));
    // Saved before the connection is tested, as the bag of an absent player has changed too.
    SaveBags();
    if (!player.player) return;  // his line is cut: he hears of it when he is back
    SendBag(player);
    TellErrands(player);
}

void World::OnTalk(Being& being, const std::string& body) {
    world::Talk talk;
    if (!Read(being.player, world::TALK, body, talk)) return;
    const Being* person = Near(being, talk.id(), world::PLAYER, 16);  // who walks goes on here while he talks
    if (!person || person->player || person->now.health() == 0)
        return Refuse(being.player, world::TALK, "there is nobody to speak with");
    Achieve(being, person->now.name());
}

// This reads struckBy by player key, and whoever struck but is on another map by now gets nothing.
void World::Beaten(const Being& monster) {
    for (const Being* one : Everybody())
        if (one->map == monster.map && monster.struckBy.contains(one->key)) Achieve(*one, monster.now.name());
}

bool World::Opens(const Being& being, const Being& chest) {
    const engine::Json& thing = *chest.kind;
    const bool locked = bags.at(being.key).errands < thing["needs"].Int();
    // A locked chest never gets as far as the insert, so trying too early doesn't use up the
    // player's turn.
    if (!locked && opened.insert(being.key).second) return true;
    Refuse(being.player, world::PICK_UP, locked ? thing["locked"].Text() : "it is empty");
    return false;
}

int32_t World::Rebuild(const std::string& map) {
    const engine::Json& places = data["maps"][map]["seeds"];
    if (places.empty()) return int32_t(seedSource());  // from 1
    size_t next = seedSource() % places.size();
    // With three places and the last one current, 0 comes next; a single place comes again, as (0
    // + 1) % 1 is 0.
    if (places[next][0].Int() == seeds[map]) next = (next + 1) % places.size();
    const engine::Json& place = places[next];
    world::Position& room = lastRooms[map];
    // The shift must be taken before room is overwritten. From (100, 40) to (130, 20) it is (30,
    // -20), so a home at (105, 45) goes to (135, 25).
    const float x = place[1].Float() - room.x(), z = place[2].Float() - room.z();
    room.set_x(place[1].Float()), room.set_z(place[2].Float());
    opened.clear();
    std::erase_if(beings, [&](const auto& entry) {  // what creatures have left there
        return entry.second.map == map && entry.second.now.kind() == world::ITEM && !entry.second.kind;
    });
    for (auto& [id, being] : beings) {
        if (being.map != map || (being.now.kind() != world::MONSTER && being.now.kind() != world::ITEM)) continue;
        being.home.set_x(being.home.x() + x), being.home.set_z(being.home.z() + z);
        *being.now.mutable_position() = being.goal = being.home;
        being.now.set_health(being.now.max_health());
        being.dead = false, being.enemy = 0, being.speed = 0;
    }
    return int32_t(place[0].Int());
}
