/*
 * Lays out dungeons from lists of rooms, over a thousand seeds, and checks that the rooms are
 * placed and joined, that equal seeds give equal maps and that impossible requests still return.
 * The fixture collects rooms with their exits. A usual run sets the grid with Init, seeds the
 * random numbers, calls AddFixedRoom and reads the result from the shared GenDungeon.
 */
#include <gmock/gmock.h>

#include "engine/base/random.h"
#include "scene/dungeon_layout.h"
#include "support/game_test.h"

namespace ZQ::Mgr {

class Dungeons : public testing::Test {
protected:
    Dungeons() { engine::LogToConsole(false); }
    ~Dungeons() override { engine::LogToConsole(true); }
    /// The first has an exit to the north only, as it lies on the grid's edge.
    void Room(int width, int height) {
        auto* room = game.world.NewObject("Room")->AddComponent<RoomInfo>();
        room->width = width, room->height = height;
        // Exits lie in the middle, counted from 1, and on the lower side for even sizes: width 3
        // gives 2, widths 1 and 2 give 1.
        room->northX = (width + 1) / 2;
        if (!rooms.empty()) room->southX = (width + 1) / 2, room->westZ = room->eastZ = (height + 1) / 2;
        rooms.push_back(room);
    }
    GameTest game;
    GenDungeon& plan = GenDungeon::Instance();
    std::vector<engine::Ref<RoomInfo>> rooms;
};

TEST_F(Dungeons, EveryRoomCanBeReached) {
    for (auto [w, h] : {std::pair(2, 2), {1, 1}, {2, 1}, {1, 2}}) Room(w, h);
    plan.Init(15, 15);
    int complete = 0;
    for (uint64_t seed = 0; seed < 1000; ++seed) {
        engine::TheRandom().Seed(seed);
        plan.AddFixedRoom(rooms);
        ASSERT_EQ(plan.cellList.size(), rooms.size()) << seed;
        // AllJoined adds 0 or 1, so a failure at the end tells how many seeds fell short.
        complete += plan.AllJoined();
        for (auto& row : plan.tileNames)
            for (auto& name : row) ASSERT_TRUE(name.empty() || name.size() >= 4) << "a dead end: " << name;
    }
    EXPECT_EQ(complete, 1000);
    engine::TheRandom().Seed(7);
    plan.AddFixedRoom(rooms);
    std::string first = plan.LogMap();
    plan.AddFixedRoom(rooms);
    EXPECT_NE(plan.LogMap(), first) << "another one each time";
    engine::TheRandom().Seed(7);
    plan.AddFixedRoom(rooms);
    EXPECT_EQ(plan.LogMap(), first);
}

/// The sample game's: rooms that fill much of the grid, with exits off their middles.
TEST_F(Dungeons, LargeRoomsAreJoined) {
    Room(3, 3), Room(3, 3), Room(3, 2), Room(2, 2);
    // Room gave both sides (2 + 1) / 2 = 1; with the east exit at 2 they no longer face each
    // other.
    rooms[2]->westZ = 1, rooms[2]->eastZ = 2;
    rooms[3]->southX = 2;
    plan.Init(15, 15);
    int complete = 0;
    for (uint64_t seed = 0; seed < 1000; ++seed) {
        engine::TheRandom().Seed(seed);
        plan.AddFixedRoom(rooms);
        complete += plan.cellList.size() == 4 && plan.AllJoined();
    }
    EXPECT_EQ(complete, 1000);
}

TEST_F(Dungeons, WhatCantFitEndsAllTheSame) {
    plan.AddFixedRoom({});
    EXPECT_TRUE(plan.cellList.empty());
    Room(1, 1);
    plan.Init(0, 0);
    plan.AddFixedRoom(rooms);
    EXPECT_TRUE(plan.cellList.empty());
    plan.Init(7, 7);
    plan.AddFixedRoom(rooms);
    EXPECT_EQ(plan.cellList.size(), 1u);
    EXPECT_EQ(plan.cellColor[0][3], 0);
    // Nine rooms of 16 cells and the first of one make 145, against 49 in the grid, so some must
    // be left out.
    for (int i = 0; i < 9; ++i) Room(4, 4);
    plan.AddFixedRoom(rooms);
    EXPECT_LT(plan.cellList.size(), rooms.size());
}
}  // namespace ZQ::Mgr
