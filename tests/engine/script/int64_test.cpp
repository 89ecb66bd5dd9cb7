#include "engine/script/int64.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <lua.hpp>
#include <memory>

namespace engine {
namespace {
std::unique_ptr<lua_State, void (*)(lua_State*)> StateForIds() {
    // The address sanitizer watches each block.
    auto allocate = [](void*, void* block, size_t, size_t size) -> void* {
        return size ? std::realloc(block, size) : (std::free(block), nullptr);
    };
    lua_State* L = lua_newstate(allocate, nullptr);
    luaL_openlibs(L);
    return {L, lua_close};
}

std::string RunWithIds(lua_State* L, const char* script) {
    if (luaL_dostring(L, script)) return lua_tostring(L, -1);
    return lua_isstring(L, -1) ? lua_tostring(L, -1) : "";
}
}  // namespace

TEST(Int64, EveryIdIsOneValueThatReadsBack) {
    auto state = StateForIds();
    lua_State* L = state.get();
    lua_newtable(L);
    lua_setglobal(L, "seen");
    constexpr int64_t limit = int64_t(1) << 53;
    const int64_t ids[] = {0,
                           1,
                           -1,
                           limit,
                           -limit,
                           limit + 1,
                           -limit - 1,
                           INT64_MAX,
                           INT64_MAX - 1,
                           INT64_MIN,
                           INT64_MIN + 1,
                           INT64_MIN + 2,
                           0x7FF0000000000000,
                           0x7FF0000000000001,
                           0x7FF8000000000000,
                           0x7FF8000000000001};
    for (int64_t id : ids) {
        bool boxed = id < -limit || id > limit;
        PushInt64(L, id);
        EXPECT_EQ(lua_type(L, 1), boxed ? boxedInt64Type : LUA_TNUMBER) << id;
        int64_t back = 7;
        EXPECT_TRUE(ReadInt64(L, 1, back));
        EXPECT_EQ(back, id);
        lua_setglobal(L, "id");
        std::string text = RunWithIds(L, "seen[id] = 'id ' .. id return tostring(id)");
        EXPECT_TRUE(!boxed || text == std::to_string(id)) << text;
        PushInt64(L, id);
        lua_setglobal(L, "again");
        EXPECT_EQ(RunWithIds(L, "return seen[again]"), "id " + text);
        lua_settop(L, 0);
    }
    EXPECT_EQ(RunWithIds(L, "local n = 0 for _ in pairs(seen) do n = n + 1 end return n"),
              std::to_string(std::size(ids)));
}

TEST(Int64, SignedAndUnsignedShareWhatBothHold) {
    auto state = StateForIds();
    lua_State* L = state.get();
    PushInt64(L, INT64_MAX);
    PushUInt64(L, INT64_MAX);
    EXPECT_TRUE(lua_rawequal(L, -1, -2));
    PushInt64(L, INT64_MIN);
    PushUInt64(L, uint64_t(INT64_MIN));  // the same bits
    EXPECT_FALSE(lua_rawequal(L, -1, -2));
    int64_t id;
    uint64_t wide;
    EXPECT_FALSE(ReadInt64(L, -1, id));
    EXPECT_TRUE(ReadUInt64(L, -1, wide));
    EXPECT_EQ(wide, uint64_t(1) << 63);
    EXPECT_FALSE(ReadUInt64(L, -2, wide));
    EXPECT_EQ(lua_gettop(L), 4);
    lua_setglobal(L, "most");
    lua_setglobal(L, "least");
    lua_setglobal(L, "middle");
    EXPECT_EQ(RunWithIds(L,
                         "assert(least < middle and middle < most and least <= least and not (most <= middle)) "
                         "return tostring(most)"),
              "9223372036854775808");
    EXPECT_EQ(RunWithIds(L,
                         "local list = {most, 5, least, -5, 1/0, middle, -1/0, 2^53} table.sort(list) "
                         "for i, v in ipairs(list) do list[i] = tostring(v) end return table.concat(list, ' ')"),
              "-inf -9223372036854775808 -5 5 9.007199254741e+15 9223372036854775807 9223372036854775808 inf");
    EXPECT_EQ(RunWithIds(L,
                         "for i = 1, 300 do assert(middle > 0 and not (middle <= i) and middle ~= i and middle ~= nil "
                         "and not (middle < 0/0) and not (middle >= 0/0)) end return 'compiled too'"),
              "compiled too");
    EXPECT_EQ(RunWithIds(L, "return middle < '5'"),
              "[string \"return middle < '5'\"]:1: a 64-bit id compares with numbers and other ids, not with a string");
    for (const char* sum : {"most + 1", "1 - most", "-most", "most % 10", "most / least"})
        EXPECT_EQ(RunWithIds(L, (std::string("return ") + sum).c_str()),
                  "[string \"return " + std::string(sum) +
                      "\"]:1: no arithmetic on the 64-bit id 9223372036854775808: a number would lose its last digits");
}

TEST(Int64, ReadsNumbersAndText) {
    auto state = StateForIds();
    lua_State* L = state.get();
    struct {
        const char* value;
        bool readable;
        int64_t id;
    } cases[] = {{"3.9", true, 3},
                 {"-3.9", true, -3},
                 {"-0.5", true, 0},
                 {"2^63", false},
                 {"-2^63", true, INT64_MIN},
                 {"0/0", false},
                 {"1/0", false},
                 {"'9223372036854775807'", true, INT64_MAX},
                 {"'-9223372036854775808'", true, INT64_MIN},
                 {"'9223372036854775808'", false},
                 {"'#-12'", true, -12},
                 {"'#0x1F'", true, 31},
                 {"'#-0x1f'", true, -31},
                 {"'0x1F'", false},
                 {"''", false},
                 {"'#'", false},
                 {"'-'", false},
                 {"'--1'", false},
                 {"'12 '", false},
                 {"'1.5'", false},
                 {"'18446744073709551616'", false},
                 {"nil", false},
                 {"true", false},
                 {"{}", false},
                 {"io.stdout", false},
                 {"newproxy(true)", false}};
    for (const auto& [value, readable, id] : cases) {
        ASSERT_EQ(luaL_dostring(L, (std::string("return ") + value).c_str()), 0) << value;
        int64_t read = 99;
        EXPECT_EQ(ReadInt64(L, 1, read), readable) << value;
        EXPECT_EQ(read, readable ? id : 99) << value;
        EXPECT_EQ(lua_gettop(L), 1);
        lua_settop(L, 0);
    }
    lua_pushliteral(L, "#0xFFFFFFFFFFFFFFFF");
    uint64_t wide;
    EXPECT_TRUE(ReadUInt64(L, 1, wide));
    EXPECT_EQ(wide, UINT64_MAX);
    lua_pushnumber(L, -1);
    EXPECT_FALSE(ReadUInt64(L, 2, wide));
}

TEST(Int64, BoxesThatNobodyHoldsAreCollected) {
    auto state = StateForIds();
    lua_State* L = state.get();
    PushInt64(L, INT64_MAX);
    for (int64_t i = 0; i < 300000; ++i) {
        PushInt64(L, (int64_t(1) << 60) + i * 977);
        lua_pop(L, 1);
    }
    EXPECT_LT(lua_gc(L, LUA_GCCOUNT, 0), 4000);
    PushInt64(L, INT64_MAX);
    EXPECT_TRUE(lua_rawequal(L, 1, 2));
}
}  // namespace engine
