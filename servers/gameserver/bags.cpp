// What players own. A bag belongs to a name and is opened by a key; it outlives its player, and the server if it has a file.
// The "items" of the world's file say what there is.
#include <algorithm>
#include <cerrno>
#include <cstring>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "world.h"

static constexpr int32_t honeyCake = 1, silverCoin = 3;  // what newcomers get, and what things are paid with

// Brings names that look alike to one form, which serves as the key in `owners`. Runs of blanks
// become one space, invisible characters vanish, the ends are trimmed and the case is lowered:
// "Ann", a no-break space, a plain space and "Lee" become "ann lee".
std::string AsSeen(const std::string& name) {
    using Range = std::pair<char32_t, char32_t>;
    static constexpr Range blanks[] = {{' ', ' '},       {0xa0, 0xa0},     {0x1680, 0x1680}, {0x2000, 0x200a},
                                       {0x202f, 0x202f}, {0x205f, 0x205f}, {0x2800, 0x2800}, {0x3000, 0x3000}};
    static constexpr Range unseen[] = {{0x7f, 0x9f},     {0xad, 0xad},     {0x34f, 0x34f},     {0x61c, 0x61c},
                                       {0x115f, 0x1160}, {0x17b4, 0x17b5}, {0x180b, 0x180f},   {0x200b, 0x200f},
                                       {0x2028, 0x202e}, {0x2060, 0x206f}, {0x3164, 0x3164},   {0xfe00, 0xfe0f},
                                       {0xfeff, 0xfeff}, {0xffa0, 0xffa0}, {0x1d173, 0x1d17a}, {0xe0000, 0xe0fff}};
    const auto isOneOf = [](const auto& ranges, char32_t c) {
        return std::ranges::any_of(ranges, [&](const Range& range) { return c >= range.first && c <= range.second; });
    };
    std::u32string seen;
    for (const char32_t c : engine::Decode(name)) {
        const bool blank = isOneOf(blanks, c);
        // An invisible character adds nothing to `seen`, so it can't split a run of blanks: space,
        // U+200B, space still leaves a single space.
        if (!isOneOf(unseen, c) && !(blank && seen.ends_with(U' '))) seen += blank ? U' ' : c;
    }
    return engine::ToLower(engine::Trim(engine::Encode(seen)));
}

// Types are numbers here but member names in the file, hence the conversion. Callers test the
// result with IsObject to learn whether there is such a kind.
const engine::Json& World::ItemKind(int32_t type) const {
    return data["items"][std::to_string(type)];
}
world::Item World::ItemOf(int32_t type, int32_t count) const {
    world::Item item;
    item.set_type(type);
    item.set_name(ItemKind(type)["name"].Text());
    item.set_count(count);
    return item;
}
// Describes the kinds there are and not what the player has, so the counts are 0. The price is
// added here, as ItemOf leaves it out.
void World::TellItems(Player player) {
    world::Items items;
    for (const auto& [number, kind] : data["items"].Members()) {
        world::Item& item = *items.add_items();
        item = ItemOf(std::atoi(number.c_str()), 0);
        item.set_price(kind["price"].Int());
    }
    send(player, world::ITEMS, items);
}
// Makes a wrong item number in the world's file stop with the line of the entry that names it.
void World::CheckItem(const engine::Json& entry, const engine::Json& number) const {
    if (!ItemKind(int32_t(number.Int())).IsObject())
        throw std::runtime_error(
            engine::Print("world.json:{}: there is no item {} in \"items\"", entry.line, number.Int()));
}
// What taking one item puts into the bag. A kind that "holds" 12 turns into 12 silver coins, given
// as {3, 12}; a kind that holds nothing is itself, once.
std::pair<int32_t, int32_t> World::Content(int32_t type) const {
    const auto holds = int32_t(ItemKind(type)["holds"].Int());
    return holds > 0 ? std::pair(silverCoin, holds) : std::pair(type, 1);
}

// Sends the whole bag and not the difference. Things whose kind is missing from the world's file
// are left out of the message but stay in the bag. The being's key must have a bag, or at()
// throws.
void World::SendBag(const Being& being) {
    world::Bag bag;
    for (const auto& [type, count] : bags.at(being.key).things)
        if (ItemKind(type).IsObject()) *bag.add_items() = ItemOf(type, count);
    send(being.player, world::BAG, bag);
}

// Returns the key that opens the bag from now on. If the old key opens a bag without a name, that
// bag gets the name and keeps its key and things; otherwise a new key of 32 hex digits is drawn,
// and only then are there two honey cakes. The name's entry in `owners` then points to this bag,
// even if it pointed to another.
std::string World::NewBag(const std::string& name, const std::string& oldKey) {
    const auto old = bags.find(oldKey);
    const bool nameless = old != bags.end() && old->second.name.empty();
    const std::string key = nameless ? oldKey : engine::HexEncode(engine::RandomBytes(16));
    owners[AsSeen(name)] = key;
    bags[key].name = name;
    if (!nameless && ItemKind(honeyCake).IsObject()) bags[key].things[honeyCake] = 2;
    SaveBags();
    return key;
}

// Loads the bags and remembers the file for SaveBags. Only a missing file counts as a fresh start;
// one that can't be read or understood throws, because going on with no bags would let the next
// save overwrite it.
void World::KeepBags(const std::string& file) {
    bagFile = file;
    const auto text = engine::ReadFile(file);
    if (!text && errno == ENOENT) return;  // the first start
    if (!text) throw std::runtime_error(file + ": " + std::strerror(errno));
    const engine::Json kept = engine::Json::Parse(*text, file);
    const auto damaged = [&](const engine::Json& entry) {
        return std::runtime_error(
            engine::Print("{}:{}: these are no bags: mend the file, or take it away", file, entry.line));
    };
    if (!kept.IsObject()) throw damaged(kept);
    for (const auto& [key, entry] : kept.Members()) {
        // An entry is either a bare list of things or an object with a list under "things". In
        // both a thing is a pair of type and count, so [3, 12] means 12 silver coins.
        if (!entry.IsArray() && !entry["things"].IsArray()) throw damaged(entry);
        Bag& bag = bags[key];
        bag.name = entry["name"].Text();
        // Older than errands: all are done.
        bag.errands = int32_t(entry["errands"].Int(int64_t(data["errands"].size())));
        for (const engine::Json& thing : entry.IsArray() ? entry : entry["things"])
            bag.things[int32_t(thing[0].Int())] = int32_t(thing[1].Int());
        // Bags without a name can be opened by their key alone, so they get no entry among the
        // owners.
        if (!bag.name.empty()) owners[AsSeen(bag.name)] = key;
    }
}

// Adds things, or takes them with a negative count, and saves at once. A count that falls to 0 or
// below removes the entry, so what is left is positive. It doesn't refuse to take more than there
// is: callers that take check Carries first.
void World::Give(const std::string& key, int32_t type, int32_t count) {
    auto& things = bags.at(key).things;
    if ((things[type] += count) <= 0) things.erase(type);
    SaveBags();
}
void World::SaveBags() {
    if (bagFile.empty()) return;
    engine::Json kept = engine::Json::Object();
    for (const auto& [key, bag] : bags) {
        engine::Json things = engine::Json::Array();
        for (const auto& [thing, number] : bag.things) things.Add(engine::Json::Array{thing, number});
        engine::Json& entry = kept.Set(key, engine::Json::Object());
        entry.Set("name", bag.name);
        entry.Set("errands", bag.errands);
        entry.Set("things", std::move(things));
    }
    // Set whether or not the write below succeeds.
    savedAt = time;
    // `unsaved` keeps the outcome of the last write, so a lasting failure is warned of once, when
    // it begins, and the recovery is logged once. The next successful write holds all bags,
    // including what came in between.
    const bool failed = !engine::WriteFile(bagFile, kept.Pretty(), false);
    if (failed && !unsaved)
        engine::Warn("{}: {}; what players get from now on ends with the server, unless it can be written later",
                     bagFile, std::strerror(errno));
    if (!failed && unsaved) engine::Log("{} is written again, nothing is lost", bagFile);
    unsaved = failed;
}
int32_t World::Carries(const Being& being, int32_t type) const {
    const auto& things = bags.at(being.key).things;
    const auto found = things.find(type);
    return found == things.end() ? 0 : found->second;
}

// Puts a thing within 4 of the being into its bag. One with a kind stays in the world: only the
// taker is told that it is gone. One without a kind is removed for everybody.
void World::OnPickUp(Being& being, const std::string& body) {
    world::PickUp pickUp;
    if (!Read(being.player, world::PICK_UP, body, pickUp)) return;
    const Being* item = Near(being, pickUp.id(), world::ITEM, 4);
    if (!item) return Refuse(being.player, world::PICK_UP, "there is no such thing near you");
    if (item->kind && !Opens(being, *item)) return;
    const auto [type, count] = Content(item->now.model());
    Give(being.key, type, count);
    if (item->kind) {
        world::Despawn despawn;  // the others still see it
        despawn.set_id(pickUp.id());
        despawn.set_taker(being.now.id());
        send(being.player, world::DESPAWN, despawn);
        Achieve(being, item->now.name());
    } else {
        Remove(pickUp.id(), 0, being.now.id());
    }
    SendBag(being);
}

// Gives a part to each being on the same map that struck the beaten one. Each gets draws of its
// own, so more helpers don't make the parts smaller.
void World::Share(const Being& beaten) {
    for (Being* one : Everybody()) {
        if (one->map != beaten.map || !beaten.struckBy.contains(one->key)) continue;
        std::map<int32_t, int32_t> things;
        // A fraction counts as one more draw: with "leaves" at 2.5 the loop runs at 2.5, 1.5 and
        // 0.5, three times in all.
        for (float left = Trait(beaten, "leaves", 1); left > 0; --left) {
            const auto [type, count] = Content(Choose((*beaten.kind)["drops"]));
            // Equal types are added up, so purses of 5 and 7 coins show as one line of 12.
            things[type] += count;
        }
        world::Share share;
        share.set_from(beaten.now.id());
        for (const auto& [type, count] : things) {
            Give(one->key, type, count);
            *share.add_items() = ItemOf(type, count);
        }
        if (!one->player) {
            one->shares.push_back(share);  // he hears of it when he is back
            continue;
        }
        send(one->player, world::SHARE, share);
        SendBag(*one);
    }
}

void World::OnUseItem(Being& being, const std::string& body) {
    world::UseItem use;
    if (!Read(being.player, world::USE_ITEM, body, use)) return;
    if (Carries(being, use.type()) == 0) return Refuse(being.player, world::USE_ITEM, "you don't have that");
    const auto able = int32_t(ItemKind(use.type())["heals"].Int());
    // Heals no more than is missing: an item worth 30 at 80 of 100 health gives 20. This is 0 both
    // for a useless item and for full health, so `able` is checked first to give the right reason.
    const int32_t heals = std::min(able, being.now.max_health() - being.now.health());
    if (able == 0) return Refuse(being.player, world::USE_ITEM, "that has no use here");
    if (heals == 0) return Refuse(being.player, world::USE_ITEM, "you feel fine already");
    Give(being.key, use.type(), -1);
    // A negative strike heals.
    Strike(being, being, -heals);
    Affect(being, "item", use.type());
    SendBag(being);
}

// Silver is settled at once: the coins go, the item comes, and the bag is sent. With `money` set,
// only an order is made, and the item is given when Paid is called with the order's id.
void World::OnBuy(Being& being, const std::string& body) {
    world::Buy buy;
    if (!Read(being.player, world::BUY, body, buy)) return;
    const engine::Json& kind = ItemKind(buy.type());
    const auto price = int32_t(kind["price"].Int());
    if (price == 0) return Refuse(being.player, world::BUY, "that isn't for sale");
    if (!buy.money()) {
        if (Carries(being, silverCoin) < price)
            return Refuse(being.player, world::BUY, "you don't have enough silver coins");
        Give(being.key, silverCoin, -price);
        Give(being.key, buy.type(), 1);
        world::Paid message;
        message.set_name(kind["name"].Text());
        message.set_paid(true);
        send(being.player, world::PAID, message);
        return SendBag(being);
    }
    world::Order order;
    order.set_id(engine::HexEncode(engine::RandomBytes(12)));
    order.set_type(buy.type());
    order.set_name(kind["name"].Text());
    order.set_price(price);
    // The buyer's earlier order is dropped, so its id finds nothing if Paid comes for it later.
    std::erase_if(orders, [&](auto& entry) { return entry.second.buyer == being.key; });  // one at a time
    orders[order.id()] = {being.key, buy.type()};
    send(being.player, world::ORDER, order);
}
void World::Paid(const std::string& id, double amount, bool paid) {
    const auto order = orders.find(id);
    if (order == orders.end()) return;
    // Copied out, as erasing the order ends its entry. It is erased before anything is given, so a
    // second report of the same id gives nothing.
    const auto [buyer, type] = order->second;
    orders.erase(order);
    world::Paid message;
    message.set_id(id);
    message.set_name(ItemKind(type)["name"].Text());
    // The amount must be exactly the price in the world's file at this moment; otherwise the buyer
    // is told that it isn't paid and gets nothing.
    message.set_paid(paid && amount == ItemKind(type)["price"].Number());
    if (message.paid()) Give(buyer, type, 1);  // who is away finds it in his bag when he is back
    for (const auto& [player, being] : players) {
        if (beings.at(being).key != buyer) continue;
        send(player, world::PAID, message);
        SendBag(beings.at(being));
    }
}
