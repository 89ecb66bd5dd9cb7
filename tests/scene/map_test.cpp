/*
 * Puts MapCfgMgr through entering a scene, telling ground heights and showing small props round a
 * viewer. Enter writes the prefabs, hands the fixture's map data to GlobalGenerator and runs Init,
 * so a test changes `data` first and works with the returned manager afterwards. Heights come from
 * the grid, else from colliders, else from the caller. Props are followed through the children of
 * one object while frames pass.
 */
#include "assets/asset_world.h"
#include "core/app_facade.h"
#include "engine/graphics/graphics.h"
#include "engine/physics/collider.h"
#include "launch/start_up.h"
#include "scene/map_cfg_mgr.h"

using namespace engine;
using testing::HasSubstr;

namespace ZQ {

class Maps : public Framework::AssetWorld {
protected:
    Maps() {
        Core::Facade::SetInstance(nullptr);
        AppFacade::instance();
        world->NewObject("GameManager")->KeepAcrossScenes();
        data = new MapCfgData;
        // The height is x + z / 10 with x running fastest, so swapped axes would show: x = 10, z =
        // 20 gives 12, the reverse 21.
        for (int i = 0; i < 257 * 257; ++i) data->terrainHeight.push_back({0, float(i % 257) + float(i / 257) * 0.1f});
    }
    ~Maps() override { Core::Facade::SetInstance(nullptr); }

    MapCfgMgr& Enter(bool terrain = true) {
        if (terrain) Write("Art/NewSceneRes/common/mapTerrain.prefab", R"({"name": "mapTerrain"})");
        Write("props/stone.prefab", R"({"name": "stone"})");
        Build();
        props = world->NewObject("Props", world->NewObject("root"));
        GlobalGenerator::mapData = data;
        auto* map = world->NewObject("Map")->AddComponent<MapCfgMgr>();
        map->enterGameAction = [this] { ++entered; };
        map->Init();
        return *map;
    }
    int Active() const {
        return int(
            std::count_if(props->Children().begin(), props->Children().end(), [](auto* it) { return it->Active(); }));
    }
    MapCfgData* data;
    SceneObject* props = nullptr;
    int entered = 0;
};

TEST_F(Maps, HeightsLieBetweenTheGridsPoints) {
    MapCfgMgr& map = Enter();
    EXPECT_EQ(entered, 1);
    EXPECT_TRUE(map.isInit);
    // Between points the heights are interpolated and 0.01 is added: 10.5 + 2.025 + 0.01. The last
    // row and column reach up to 257 without interpolation, so z = 256.9 takes row 256, or 25.6.
    // NAN and 1e30 have no int value, so the range has to be checked before a conversion.
    struct Case {
        float x, y, z, height;
    } cases[] = {
        {10.5f, 0, 20.25f, 10.5f + 2.025f + 0.01f},
        {256, 0, 12.3f, 256 + 1.2f},  // on the last column: the point's own
        {100.2f, 0, 256.9f, 100 + 25.6f},
        {-0.001f, 7, 5, 7},  // beyond the map: the caller's
        {257, 7, 5, 7},
        {5, 7, -3, 7},
        {NAN, 7, 5, 7},
        {1e30f, 7, 5, 7},
    };
    for (auto& one : cases) EXPECT_NEAR(map.GetHeight(one.x, one.y, one.z), one.height, 1e-4f) << one.x << " " << one.z;
}

TEST_F(Maps, HolesInTheGroundTakeTheirNeighboursHeight) {
    // The point itself would be 30 + 4; the expected 33.01 is its neighbour at x = 29 plus the
    // usual 0.01.
    data->terrainHeight[30 + 40 * MapCfgData::side].height = NAN;
    EXPECT_NEAR(Enter().GetHeight(30, 0, 40), 29 + 4 + 0.01f, 1e-3f);
    EXPECT_THAT(lines, testing::Contains(HasSubstr("1 heights that are no numbers")));
}

TEST_F(Maps, WithoutAGridTheCollidersAreAskedThenTheCaller) {
    data->terrainHeight.clear();
    MapCfgMgr& map = Enter();
    auto* floor = world->NewObject("Floor");
    floor->SetLayer(10);
    // A box one unit high round y = 1 has its top at 1.5. It covers x from 4.5 to 5.5, so at x = 9
    // the caller's height comes back.
    floor->GetTransform().SetPosition({5, 1, 5});
    floor->AddComponent<BoxCollider>();
    EXPECT_NEAR(map.GetHeight(5, 0, 5), 1.5f, 1e-3f);
    EXPECT_EQ(map.GetHeight(9, 3, 5), 3);
    floor->SetLayer(12);
    EXPECT_EQ(map.GetHeight(5, 3, 5), 3) << "a roof is no ground";
}

TEST_F(Maps, WhatIsMissingLeavesAnEnteredSceneWithoutAMap) {
    GlobalGenerator::mapData = nullptr;
    // Enter copies `data` into GlobalGenerator::mapData, so this is the null that Init meets.
    data = nullptr;
    MapCfgMgr& map = Enter();
    EXPECT_EQ(entered, 1);
    EXPECT_FALSE(map.isInit);
    EXPECT_EQ(world->Get<Graphics>().globals.GetFloat("_useHeightMap"), 0);
    Core::Facade::instance()->SendMessageCommand("UPDATE_CAMERA_POS", 3);
}
TEST_F(Maps, WithoutAGroundTemplateNeither) {
    EXPECT_FALSE(Enter(false).isInit);
    EXPECT_EQ(entered, 1);
    EXPECT_THAT(lines, testing::Contains(HasSubstr("没找到地形预制体")));
}

TEST_F(Maps, SmallThingsComeNearestFirstOverSeveralFramesAndGo) {
    for (int i = 0; i < 20; ++i) {
        MapConfig config;
        // The list runs from the farthest stone, at x = 45.7, to the nearest, at 40, so the order
        // of appearance can't simply be that of the list.
        config.name = Print("stone {}", 19 - i);
        config.pos = {40 + float(19 - i) * 0.3f, 0, 40};
        config.objPath = "Props", config.templatePath = "props/stone.prefab";
        data->mapConfig.push_back(config);
    }
    data->mapConfig.push_back({"lost", {41, 0, 40}, identity, vec3(1), "Props", "props/lost.prefab"});
    MapCfgMgr& map = Enter();
    map.SetShowPos({37, 0, 40, 0});  // looks three metres ahead, to x = 40 at the first of them
    EXPECT_EQ(map.ShownCount(), 1u);
    std::vector<size_t> asked;
    // One is asked for at once, then up to eight a frame: 1, 9, 17, and the last four make 21, the
    // lost one included.
    for (int i = 0; i < 4; ++i) Frames(1), asked.push_back(map.ShownCount());
    EXPECT_THAT(asked, testing::ElementsAre(9, 17, 21, 21));
    for (int i = 0; i < 200 && Active() < 20; ++i) {
        Frames(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(Active(), 20) << "all but the one whose template is missing";
    EXPECT_EQ(props->Children()[0]->name, "stone 0") << "the nearest came first";
    size_t complaints = lines.size();
    EXPECT_GT(complaints, 0u);

    map.SetShowPos({38.9f, 0, 40, 0});
    EXPECT_EQ(Active(), 20) << "less than two metres are no move";
    // The stones at 40, 40.3, 40.6 and 40.9 are within reach, which ends at 41; the next, at 41.2,
    // is not.
    map.SetShowPos({28, 0, 40, 0});  // to the west: it looks at x = 25
    Frames(3);
    EXPECT_EQ(Active(), 4) << "those within 16 m of x = 25";
    map.SetShowPos({37, 0, 40, 0});
    Frames(5);
    EXPECT_EQ(Active(), 20);
    EXPECT_EQ(props->Children().size(), 20u) << "they were only hidden";
    EXPECT_EQ(lines.size(), complaints) << "what failed isn't tried again";
    DestroyNow(&map);
    Frames(1);
    EXPECT_TRUE(props->Children().empty());
}
}  // namespace ZQ
