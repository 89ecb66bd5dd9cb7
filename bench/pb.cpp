#include "engine/script/pb/pb.h"

#include <benchmark/benchmark.h>
#include <google/protobuf/descriptor.pb.h>

#include <lua.hpp>

#include "pb.pb.h"

/// One message of 20 actors: protoc's class against the scripts' module. Targets: decoding takes at most 4.5 times as
/// long as parsing, encoding at most 8 times as long as serialising.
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

/// Runs `functionText`, which makes the function to measure from `pb` and the bytes.
void RunScript(benchmark::State& state, const char* functionText) {
    lua_State* L = luaL_newstate();
    luaL_openlibs(L);
    engine::OpenPb(L);
    lua_setglobal(L, "pb");
    google::protobuf::FileDescriptorSet set;
    bench::World::descriptor()->file()->CopyTo(set.add_file());
    std::string schema = set.SerializeAsString(), bytes = WorldBytes();
    lua_pushlstring(L, schema.data(), schema.size());
    lua_setglobal(L, "schema");
    lua_pushlstring(L, bytes.data(), bytes.size());
    lua_setglobal(L, "bytes");
    std::string text = std::string("assert(pb.load(schema)) local pb, bytes = pb, bytes ") + functionText;
    if (luaL_dostring(L, text.c_str())) state.SkipWithError(lua_tostring(L, -1));
    for (auto _ : state) {
        lua_pushvalue(L, -1);
        lua_call(L, 0, 0);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * bytes.size()));
    lua_close(L);
}

void Parse(benchmark::State& state) {
    std::string bytes = WorldBytes();
    for (auto _ : state) {
        bench::World world;
        benchmark::DoNotOptimize(world.ParseFromString(bytes));
    }
    state.SetBytesProcessed(int64_t(state.iterations() * bytes.size()));
}
BENCHMARK(Parse);

void Decode(benchmark::State& state) {
    RunScript(state, "return function() pb.decode('bench.World', bytes) end");
}
BENCHMARK(Decode);

void Serialise(benchmark::State& state) {
    bench::World world;
    world.ParseFromString(WorldBytes());
    for (auto _ : state) benchmark::DoNotOptimize(world.SerializeAsString());
}
BENCHMARK(Serialise);

void Encode(benchmark::State& state) {
    RunScript(state,
              "local world = pb.decode('bench.World', bytes) assert(pb.encode('bench.World', world) == bytes) "
              "return function() pb.encode('bench.World', world) end");
}
BENCHMARK(Encode);
}  // namespace

BENCHMARK_MAIN();
