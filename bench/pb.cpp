#include "engine/script/pb/pb.h"

#include <google/protobuf/descriptor.pb.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <lua.hpp>

#include "pb.pb.h"

/// One message of 20 actors: the scripts' module against protoc's class. Prints the ratios of one run.
///
/// Both sides give something new each time: parsing fills a fresh message that is destroyed again, serialising makes a
/// fresh text (SerializeAsString, no buffer used again), decoding makes fresh tables, encoding a fresh Lua text. A
/// round of ours is long enough for the collector to do its whole share in it. The four take turns, and the best round
/// of each counts, so that other work on the machine meets all of them alike.
///
/// bench_pb [SECONDS]
namespace {
std::string WorldBytes() {
    bench::World world;
    world.set_map(12);
    world.set_time(1700000000123);
    for (int i = 0; i < 20; ++i) {
        auto& actor = *world.add_actors();
        actor.set_id(4500000000000000 + i);
        actor.set_name("player number " + std::to_string(i));
        actor.set_level(30 + i);
        actor.set_hp(12345 + i);
        actor.set_maxhp(20000);
        actor.set_alive(i % 3 != 0);
        actor.mutable_position()->set_x(1.5f * float(i));
        actor.mutable_position()->set_y(2);
        actor.mutable_position()->set_z(-3);
        actor.set_heading(90);
        for (int buff = 0; buff < 4; ++buff) actor.add_buffs(100 + buff * 50);
        actor.set_guild("the " + std::to_string(i % 4) + "th guild of the cold north");
        actor.set_model(1000 + unsigned(i));
        actor.set_weapon(20000);
        actor.set_team(-1);
        actor.set_speed(4.25);
    }
    return world.SerializeAsString();
}

/// Leaves the function that the script returns on the stack.
void MakeFunction(lua_State* L, const char* script) {
    if (!luaL_dostring(L, script)) return;
    std::fprintf(stderr, "%s\n", lua_tostring(L, -1));
    std::exit(1);
}

struct Contest {
    const char* name;
    int calls;  // a round
    double best = 1e9;

    void Round(auto&& work) {
        auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < calls; ++i) work();
        std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count() / calls);
    }
};
}  // namespace

int main(int count, char** words) {
    lua_State* L = luaL_newstate();
    luaL_openlibs(L);
    engine::OpenPb(L);
    lua_setglobal(L, "pb");
    google::protobuf::FileDescriptorSet set;
    bench::World::descriptor()->file()->CopyTo(set.add_file());
    const std::string schema = set.SerializeAsString(), bytes = WorldBytes();
    lua_pushlstring(L, schema.data(), schema.size());
    lua_setglobal(L, "schema");
    lua_pushlstring(L, bytes.data(), bytes.size());
    lua_setglobal(L, "bytes");
    MakeFunction(L,
                 "assert(pb.load(schema)) local pb, bytes = pb, bytes "
                 "return function() pb.decode('bench.World', bytes) end");
    MakeFunction(
        L,
        "local pb, world = pb, pb.decode('bench.World', bytes) assert(pb.encode('bench.World', world) == bytes) "
        "return function() world.time = world.time + 1 pb.encode('bench.World', world) end");
    bench::World world;
    world.ParseFromString(bytes);
    size_t sum = 0;

    Contest parse{"parse", 120}, decode{"pb.decode", 45}, serialise{"serialise", 450}, encode{"pb.encode", 100};
    auto stop = std::chrono::steady_clock::now() + std::chrono::duration<double>(count > 1 ? std::atof(words[1]) : 4);
    while (std::chrono::steady_clock::now() < stop) {
        parse.Round([&] {
            bench::World fresh;
            sum += fresh.ParseFromString(bytes);
        });
        decode.Round([&] { lua_pushvalue(L, 1), lua_call(L, 0, 0); });
        serialise.Round([&] {
            world.set_time(world.time() + 1);
            sum += world.SerializeAsString().size();
        });
        encode.Round([&] { lua_pushvalue(L, 2), lua_call(L, 0, 0); });
    }
    std::printf("%zu bytes\n", bytes.size());
    for (auto [ours, theirs, limit] : {std::tuple(&decode, &parse, 3.5), std::tuple(&encode, &serialise, 6.5)})
        std::printf("%s: %.2f us, %s %.2f us, ratio %.2f (at most %.1f)\n", ours->name, ours->best, theirs->name,
                    theirs->best, ours->best / theirs->best, limit);
    lua_close(L);
    return sum == 0;
}
