/*
 * Runs scenery components in a small game world: wind, grass and water, quality levels, areas,
 * streamed objects, view tests, instanced copies, terrain, tiles and fish. A typical test makes a
 * component with Add, sets its fields, lets frames run and reads the outcome from shader globals,
 * materials or public fields. Some work is spread over frames, so several tests look at it half
 * done, hide its object and check that it goes on afterwards. Static state and some assets made
 * with new outlive the objects, so tests put them back or destroy them at the end.
 */
#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "core/utility/prefs_util.h"
#include "engine/graphics/debug_lines.h"
#include "engine/graphics/graphics.h"
#include "scene/animals.h"
#include "scene/grass.h"
#include "scene/instanced_objects.h"
#include "scene/quality_adapter.h"
#include "scene/scene_area.h"
#include "scene/scene_stream.h"
#include "scene/streamer.h"
#include "scene/view_tests.h"
#include "scene/water.h"
#include "scene/wind.h"
#include "support/game_test.h"

using engine::vec3;
using engine::vec4;
using testing::ElementsAre;

class Scenery : public testing::Test {
protected:
    template <class T>
    T* Add(const std::string& name = "object") {
        return game.world.NewObject(name)->AddComponent<T>();
    }
    engine::gpu::PropertyTable& Globals() { return engine::Graphics::Current().globals; }
    GameTest game;
};

TEST_F(Scenery, WindIsPublishedAndGrassRisesIn50Frames) {
    auto* wind = Add<GlobalWind>();
    wind->windDirection = 90, wind->windPower = 2;
    auto* trodden = Add<LocalWind>();
    Globals().SetVector("_MainPlayerPosition", {31, 0, -1, 0});
    game.Frames(2);
    // 90 degrees point along z, and the vector's length is the wind's power.
    EXPECT_NEAR(Globals().GetVector("_WindDirection").z, 2, 1e-4f);
    // The centre lies on multiples of 30, rounded down: 31 gives 30 and -1 gives -30, where
    // cutting off towards zero would give 0.
    EXPECT_EQ(trodden->center, vec3(30, 0, -30));
    Globals().SetVector("_MainPlayerPosition", {32, 0, -1, 0});
    game.Frames(1);
    // The player went one step along x. Directions are stored from 0 to 1, so (1, 0, 0) becomes
    // (1, 0.5, 0.5). w starts at 1 and loses a fiftieth a frame: about 0.5 after 25 frames, and it
    // stops at 0.
    EXPECT_EQ(trodden->windUpdateMaterial->GetVector("_LocalWindDirection"), vec4(1, 0.5f, 0.5f, 1));
    game.Frames(25);
    EXPECT_NEAR(trodden->windUpdateMaterial->GetVector("_LocalWindDirection").w, 0.5f, 0.01f);
    game.Frames(30);
    EXPECT_EQ(trodden->windUpdateMaterial->GetVector("_LocalWindDirection").w, 0);
}

TEST_F(Scenery, FlowRestsBetweenItsPhases) {
    auto* flow = Add<FlowTime>();
    EXPECT_EQ(flow->FlowAt(5), vec4(0, 0, 1, 1));
    // One second of flow and one of rest make a cycle of 2. At 2.5 the flow is half way, which
    // gives 0.5 and 0.25; 3.5 falls in the rest, where all four values are 0.
    flow->xSpeed = 1, flow->ySpeed = 0.5f, flow->SpaceTime = 1;
    EXPECT_EQ(flow->FlowAt(2.5), vec4(0.5f, 0.25f, 1, 1));
    EXPECT_EQ(flow->FlowAt(3.5), vec4(0, 0, 0, 0));
}

TEST_F(Scenery, GrassGrowsRoundThePlayerEveryThreeMetres) {
    auto* camera = Add<engine::Camera>("Camera");
    camera->Owner().tag = "MainCamera";
    auto* grass = Add<GPUInstancingGrass>("Grass");
    auto* data = new MGrassData;
    data->GrassMat = engine::Material::Make("KTVM/Scene/Grass_4");
    data->GrassMesh = engine::Mesh::Make("blade", DynamicTerrain::GridMesh(1, 1));
    data->grassList.resize(256 * 256);
    for (auto& cell : data->grassList) cell.id = 1;
    grass->grassData = data;
    grass->GetTransform().SetPosition({1, 0, 1});
    game.Frames(2);
    EXPECT_EQ(grass->BladeCount(), 0) << "not yet 3 m away";
    grass->GetTransform().SetPosition({100, 0, 100});
    game.Frames(2);
    // The grass covers 25 by 25 cells, 625 in all, of which two thirds are 416.
    EXPECT_NEAR(grass->BladeCount(), 625 * 2 / 3, 2) << "the plain mode leaves out a third";
    // This is 1.4 m on, less than the three that are needed, so pos keeps the place the grass last
    // grew round.
    grass->GetTransform().SetPosition({101, 0, 101});
    game.Frames(1);
    EXPECT_EQ(grass->pos.x, 100);
    grass->GetTransform().SetPosition({1, 0, -5});  // the corner of the map
    game.Frames(1);
    // Cells off the map give no blades, so the count falls far below 416.
    EXPECT_LT(grass->BladeCount(), 13 * 8);
    const int here = grass->BladeCount();
    grass->SetEnabled(false);
    EXPECT_EQ(grass->BladeCount(), 0);
    // Switching off dropped the blades, so the last place must not count any more; otherwise the
    // rule of three metres would leave the ground bare until the player walks.
    grass->SetEnabled(true);
    game.Frames(1);
    EXPECT_EQ(grass->BladeCount(), here) << "it is back round a player who stands still";
    camera->SetEnabled(false);
    grass->GetTransform().SetPosition({100, 0, 100});
    game.Frames(1);
    EXPECT_EQ(grass->BladeCount(), 0);
    engine::DestroyNow(data);
    grass->GameGrassMat = engine::Material::Make("KTVM/Scene/Grass_4");
    // Called directly, both have to cope with data that has been destroyed.
    grass->DrawGrass(), grass->DrawGrass2();
    EXPECT_EQ(grass->BladeCount(), 0) << "without a map nothing grows";
}

TEST_F(Scenery, WeakDevicesLeaveThingsOut) {
    auto* adapter = Add<GraphicQualityAdapter>();
    engine::SceneObject* things[3];
    for (auto& thing : things) thing = game.world.NewObject("thing");
    // An empty entry in a list has to be passed over.
    adapter->lowestHideGoList = {things[0], nullptr};
    adapter->lowHideGoList = {things[1]};
    adapter->middleHideGoList = {things[2]};
    auto shown = [&](int level) {
        adapter->SetQuality(level);
        game.Frames(5);
        return std::vector{things[0]->ActiveSelf(), things[1]->ActiveSelf(), things[2]->ActiveSelf()};
    };
    // Higher levels hide more: 3 the middle list, 4 the low one as well, 5 all three, and 1 none.
    EXPECT_THAT(shown(3), ElementsAre(true, true, false));
    EXPECT_THAT(shown(4), ElementsAre(true, false, false));
    EXPECT_THAT(shown(5), ElementsAre(false, false, false));
    EXPECT_THAT(shown(1), ElementsAre(true, true, true));
    adapter->onlySetOnce = true;
    adapter->SetQuality(5);
    game.Frames(1);
    // Hiding the adapter interrupts work that goes on over several frames; once it is shown again
    // the rest has to be carried out.
    for (bool visible : {false, true}) adapter->Owner().SetActive(visible), game.Frames(5);  // hidden in the middle
    for (auto* thing : things) EXPECT_FALSE(thing->ActiveSelf());
    // The thing is now in two lists. The low one would leave it visible at level 3, the middle one
    // hides it there, and the middle one wins.
    adapter->middleHideGoList.push_back(things[1]);
    // Empties the log, so that the count below covers what the next call reports.
    game.Logged();
    EXPECT_THAT(shown(3), ElementsAre(true, false, false)) << "the first list counts";
    EXPECT_EQ(game.Logged(engine::LogLevel::Error).size(), 1u);
}

TEST_F(Scenery, AreasTellWhoComesAndGoes) {
    auto* area = game.world.NewObject("Area")->AddComponent<Framework::SceneArea>();
    engine::SceneObject* guest = game.world.NewObject("Guest");
    // The guests are kept in a static list, which is why the test ends with ClearObjects.
    Framework::SceneArea::AddObject(&guest->GetTransform());
    std::string heard;
    auto* action = area->Owner().AddComponent<Framework::SceneAreaAction>();
    action->onEnterArgs = "in", action->onLeaveArgs = "out";
    auto hear = [&](engine::Transform*, std::string text) { heard += text + " "; };
    action->onEnter.Add(hear), action->onLeave.Add(hear);
    // The same rectangle is given in both directions round, as neither may matter. WhenCreated is
    // called again because the points changed after the area was made.
    for (auto points : {std::vector<engine::vec2>{{0, 0}, {0, 2}, {3, 2}, {3, 0}}, {{0, 0}, {3, 0}, {3, 2}, {0, 2}}}) {
        area->points = points;
        area->WhenCreated();
        EXPECT_TRUE(area->Contains({1, 50, 1}));
        EXPECT_FALSE(area->Contains({1, 0, 2.1f}));
        EXPECT_FALSE(area->Contains({-1, 0, 1}));
    }
    auto* gate = game.world.NewObject("Gate")->AddComponent<GraphicQualityAdapter>();
    // Besides the callbacks, entering calls this method, given as text, on the gate's object, and
    // that hides the bar.
    action->onEnterTarget = &gate->Owner(), action->onEnterMethod = "SetLowQuality";
    gate->lowHideGoList = {game.world.NewObject("Bar")};
    guest->GetTransform().SetPosition({1, 0, 1});
    game.Frames(3);
    EXPECT_FALSE(gate->lowHideGoList[0]->ActiveSelf()) << "a file may name whom it calls";
    // The guest walks out with a tag that doesn't match, so the area passes it over and still
    // counts it as inside. Once the tag is empty again, the next frame reports the leaving.
    guest->tag = "other";
    guest->GetTransform().SetPosition({9, 0, 1});
    game.Frames(1);
    EXPECT_EQ(heard, "in ");
    guest->tag = "";
    game.Frames(1);
    EXPECT_EQ(heard, "in out ");
    Framework::SceneArea::ClearObjects();
}

TEST_F(Scenery, StreamedObjectsBorrowInstancesFromTheirPool) {
    using namespace DynamicScenes;
    auto* map = new SceneObjectsMap;
    map->BlockMap.resize(1);
    for (int i = 0; i < 6; ++i)  // one in each second block along x, and one without a pool
        map->BlockMap[0].infoList.push_back({i == 5 ? 9 : 1, i, {40.0f * float(i), 0, 8}, {40.0f * float(i), 0, 8}});
    auto* loader = new SceneLoadHungry;
    auto* detector = new SceneDectectorPos;
    engine::SceneObject* object = game.world.NewObject("Host");
    // The host stays inactive while its fields are filled, so that it starts with data, loader,
    // detector and pools in place.
    object->SetActive(false);
    auto* host = object->AddComponent<Example>();
    host->data = map, host->m_Controller = loader, host->detector = detector;
    std::vector<engine::Ref<engine::SceneObject>> pool;
    // Two instances serve five objects that lie 40 m apart, so the host has to take them back as
    // the player moves on.
    for (int i = 0; i < 2; ++i) pool.push_back(game.world.NewObject("Bush")), pool.back()->SetActive(false);
    host->objectPoolMap = {{1, pool}};
    game.Logged();
    object->SetActive(true);
    engine::SceneObject* player = game.world.NewObject("Player");
    game.Facade().SendMessageCommand("MAIN_PLAYER_CREATE", &player->GetTransform());
    auto near = [&](float x) {
        player->GetTransform().SetPosition({x, 0, 8});
        game.Frames(3);
        std::vector<int> shown;
        // A streamed object is seen as an active instance of the pool standing at its place.
        for (auto& bush : pool)
            if (bush->ActiveSelf()) shown.push_back(int(bush->GetTransform().Position().x));
        std::sort(shown.begin(), shown.end());
        return shown;
    };
    EXPECT_THAT(near(2), ElementsAre(0));
    EXPECT_THAT(near(41), ElementsAre(40));
    EXPECT_THAT(near(161), ElementsAre(160)) << "after a jump, too";
    EXPECT_THAT(near(500), testing::IsEmpty());
    EXPECT_EQ(game.Logged(engine::LogLevel::Warning).size(), 1u) << "the group without a pool";
    game.Facade().SendMessageCommand("MAIN_PLAYER_DESTROY");
    game.Frames(2);
    // The host goes first, as it still refers to the assets destroyed below.
    engine::DestroyNow(object);
    for (engine::Asset* asset : std::initializer_list<engine::Asset*>{map, loader, detector}) engine::DestroyNow(asset);
}

TEST_F(Scenery, WhatStreamsGoesOnAfterItWasHidden) {
    using namespace DynamicScenes;
    // Six objects lie within a few metres of the player, with an instance for each. With m_Asyn
    // the first three frames place fewer than six, and hiding the host at that moment must not
    // lose the others.
    for (bool asyn : {true, false}) {
        auto* map = new SceneObjectsMap;
        map->BlockMap.resize(1);
        std::vector<engine::Ref<engine::SceneObject>> pool;
        for (int i = 0; i < 6; ++i) {
            map->BlockMap[0].infoList.push_back({1, i, {float(i), 0, 8}, {float(i), 0, 8}});
            pool.push_back(game.world.NewObject("Bush")), pool.back()->SetActive(false);
        }
        auto* loader = new SceneLoadHungry;
        loader->m_Asyn = asyn;
        int finished = 0;
        loader->RegistRefreshFinishedCallback([&] { ++finished; });  // before the first frame
        auto* detector = new SceneDectectorPos;
        engine::SceneObject* object = game.world.NewObject("Host");
        object->SetActive(false);
        auto* host = object->AddComponent<Example>();
        host->data = map, host->m_Controller = loader, host->detector = detector, host->objectPoolMap = {{1, pool}};
        object->SetActive(true);
        engine::SceneObject* player = game.world.NewObject("Player");
        player->GetTransform().SetPosition({2, 0, 8});
        game.Facade().SendMessageCommand("MAIN_PLAYER_CREATE", &player->GetTransform());
        auto shown = [&] { return std::ranges::count_if(pool, [](auto& bush) { return bush->ActiveSelf(); }); };
        game.Frames(3);
        if (asyn) {
            EXPECT_LT(shown(), 6);
        }
        object->SetActive(false);
        game.Frames(2);
        object->SetActive(true);
        game.Frames(8);
        EXPECT_EQ(shown(), 6);
        EXPECT_GT(finished, 0);
        engine::DestroyNow(object);
        for (engine::Asset* asset : std::initializer_list<engine::Asset*>{map, loader, detector})
            engine::DestroyNow(asset);
    }
}

TEST_F(Scenery, TheHeaviestComesFirst) {
    // Popping an empty queue throws, so Count has to be asked first. Equal values are kept side by
    // side: both threes come out.
    DynamicScenes::PriorityQueue<int> queue;
    EXPECT_THROW(queue.Pop(), std::exception);
    for (int i : {3, 1, 5, 3}) queue.Push(i);
    std::vector<int> order;
    while (queue.Count()) order.push_back(queue.Pop());
    EXPECT_THAT(order, ElementsAre(5, 3, 3, 1));
}

TEST_F(Scenery, BoxesInView) {
    auto* camera = Add<engine::Camera>();
    using DynamicScenes::BoundsEx;
    EXPECT_TRUE(BoundsEx::IsBoundsInCamera({{-1, -1, 4}, {1, 1, 6}}, *camera));
    // No corner of this box is in view, yet the box crosses it, so a search for visible corners
    // would miss it.
    EXPECT_TRUE(BoundsEx::IsBoundsInCamera({{-900, -900, 4}, {900, 900, 6}}, *camera));
    EXPECT_FALSE(BoundsEx::IsBoundsInCamera({{-1, -1, -6}, {1, 1, -4}}, *camera));
    engine::Bounds aside{{7, -1, 4}, {8, 1, 6}};
    EXPECT_FALSE(BoundsEx::IsBoundsInCamera(aside, *camera));
    // The second of the four margins widens the view on the side of this box, which was just
    // outside.
    EXPECT_TRUE(BoundsEx::IsBoundsInCameraEx(aside, *camera, 0, 2, 0, 0));
}

TEST_F(Scenery, BoxesAndViewsAsLines) {
    using namespace DynamicScenes;
    auto* camera = Add<engine::Camera>();
    auto& lines = game.world.Get<engine::DebugLines>();
    BoundsEx::DrawBounds({{-1, -1, 4}, {1, 1, 6}}, ColorConst::objcolor);
    DebugLinesEx::DrawViewFrustum(*camera, ColorConst::hitcolor);
    // Twelve edges for the box and twelve for the view.
    EXPECT_EQ(lines.Count(), 24);
    game.Frames(1);
    EXPECT_EQ(lines.Count(), 0) << "they stay for a frame";
}

TEST_F(Scenery, AuthorsTurnWhatStandsThereIntoCopies) {
    auto* system = Add<InstanceObjSystem>("Copies");
    system->info = new InstanceObjInfo;
    engine::SceneObject* garden = game.world.NewObject("Garden");
    auto* cross = engine::Mesh::Make("cross", DynamicTerrain::GridMesh(2, 2));
    auto* stone = engine::Mesh::Make("stone", DynamicTerrain::GridMesh(1, 1));
    auto* paint = engine::Material::Make("Kalvo/Standard/Unlit");
    // Mesh and material together make a group. The crosses stand at x = 0 and 20 and form the
    // first group with two copies; the stone at 10 forms the second.
    for (int i = 0; i < 3; ++i) {
        auto* copy = game.world.NewObject("thing", garden)->AddComponent<engine::MeshRenderer>();
        copy->SetMesh(i == 1 ? stone : cross), copy->SetSharedMaterial(paint);
        copy->GetTransform().SetPosition({10.0f * float(i), 0, 0});
        copy->GetTransform().SetLocalScale(vec3(2));
    }
    game.Logged();
    // Without a root the call logs an error and saves nothing.
    system->SaveAllInstancObjs();
    EXPECT_EQ(game.Logged(engine::LogLevel::Error), std::vector<std::string>{"参数都是空的搞锤子啊"});
    system->root = &garden->GetTransform();
    system->SaveAllInstancObjs();
    auto& groups = system->info->objDatas;
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].objCount, 2);
    // Column 3 of a glm matrix holds the position, here that of the second cross.
    EXPECT_EQ(groups[0].objMatrix[1][3].x, 20);
    // The bounds are a sphere. The 2 by 2 grid has its middle at 1, so with scale 2 the centre is
    // 20 + 2 = 22, and half its diagonal, the root of 2, is doubled as well.
    EXPECT_NEAR(groups[0].objWorldBounds[1].x, 22, 1e-4f);
    EXPECT_NEAR(groups[0].objWorldBounds[1].w, std::sqrt(2.0f) * 2, 1e-3f);
    EXPECT_NEAR(groups[0].objWind[1], std::sin(2.0f), 1e-5f);
    // Exchanges the two groups, so that the crosses are now the second.
    system->exChange = {1, 0};
    system->ExChangeItem();
    EXPECT_EQ(groups[0].objMesh, stone);
    // Saving now adds to the groups instead of replacing them. The garden is the same, and its two
    // crosses are counted once more: 2 + 2 = 4.
    system->addition = true;
    system->SaveAllInstancObjs();
    EXPECT_EQ(groups[1].objCount, 4) << "the same mesh and material join what is there";
    for (engine::Asset* asset : std::initializer_list<engine::Asset*>{system->info.Get(), cross, stone, paint})
        engine::Destroy(asset);
}

TEST_F(Scenery, ABlockOfGroundAsAMesh) {
    DynamicTerrain::TerrainMesh block(nullptr, {4, 2});
    engine::SceneObject* object = game.world.NewObject("Block");
    block.InitMesh({32, 16}, *object);
    EXPECT_EQ(object->GetTransform().Position(), vec3(32, 0, 16));
    // 4 by 2 cells have 5 by 3 points. A point's index is x * 3 + z, so 4 is x = 1, z = 1. Its
    // texture coordinate counts from the block's own corner, 1 / 256, although the block stands at
    // x = 32.
    EXPECT_EQ(block.mesh->data.positions.size(), 15u);
    EXPECT_EQ(block.mesh->data.positions[4], vec3(1, 0, 1)) << "x runs slowest";
    EXPECT_EQ(block.mesh->data.uv0[4], engine::vec2(1 / 256.0f));
    block.RefreshMesh({0, 8});
    EXPECT_EQ(object->GetTransform().Position(), vec3(0, 0, 8));
    engine::Destroy(block.mesh.Get());
}

TEST_F(Scenery, TilesKnowHowFarTheyAre) {
    SceneData tile;
    tile.maxX = tile.maxZ = 60;
    tile.TopLeft = {0, 0, 60}, tile.TopRight = {60, 0, 60}, tile.BottomRight = {60, 0, 0};
    // Distances are measured on the ground, so y = 9 plays no part, and the edge belongs to the
    // tile. Beside an edge the way is straight, 100 - 60 = 40; past a corner it is the root of 40
    // * 40 + 40 * 40.
    EXPECT_EQ(tile.GetDistance({60, 9, 30}), 0);
    EXPECT_EQ(tile.GetDistance({30, 0, 100}), 40);
    EXPECT_NEAR(tile.GetDistance({100, 0, 100}), 56.57f, 0.01f);
    // The id is made of x * 4096 and z: 3 * 4096 + 5 = 12293. Ids are distinct while z stays below
    // 4096; a z of 4096 beside x = 1 gives the same as z = 0.
    EXPECT_EQ(StreamerUtility::GetPosID(3, 0, 5), 12293);
    EXPECT_EQ(StreamerUtility::GetPosID(1, 0, 4096), 4096);
    EXPECT_FALSE(Streamer::IsAllDone());
    EXPECT_EQ(Streamer::Progress(), 0);
}

TEST_F(Scenery, FishWanderAndFlee) {
    // The script describes kind 1 and returns nil for others, so the school of kind 2 has to stay
    // empty.
    game.StartScripts(R"(zq = { ClientAnimalsManager = { getFishConfig = function(kind)
        return kind == 1 and { fishNum = 5, scale = 1, range = 2, randWeight = 5, maxSpeed = 1, maxTurnSpeed = 3,
            maxAcceleration = 2, escapeDis = 4, escapeWeight = 60 } or nil end } })");
    auto* school = Add<YuQun>();
    school->fishPre = game.world.NewObject("fish");
    auto* unknown = Add<YuQun>();
    unknown->fishType = 2, unknown->fishPre = school->fishPre;
    game.Frames(3);
    // The fish are added over several frames; hiding the school in between must not end that.
    EXPECT_LT(school->yuqun.size(), 5u);
    for (bool shown : {false, true}) school->Owner().SetActive(shown), game.Frames(2);
    game.Frames(56);
    ASSERT_EQ(school->yuqun.size(), 5u);
    EXPECT_TRUE(unknown->yuqun.empty());
    for (auto& fish : school->yuqun) {
        // maxSpeed is 1, with a little room for rounding; the lower bound shows that no fish
        // stands still.
        EXPECT_LT(glm::length(fish->rb->Velocity()), 1.01f);
        EXPECT_GT(glm::length(fish->rb->Velocity()), 0.02f);
    }
    school->enemy = game.world.NewObject("boat");
    // The boat lies half a metre beside the first fish, well inside the escapeDis of 4, so the
    // fish has to get away from it.
    vec3 boat = school->yuqun[0]->GetTransform().Position() - vec3(0.5f, 0, 0);
    school->enemy->GetTransform().SetPosition(boat);
    game.Frames(60);
    EXPECT_GT(glm::distance(school->yuqun[0]->GetTransform().Position(), boat), 1.5f);
}

TEST_F(Scenery, BoatsLieStillWhenNothingWaves) {
    auto* boat = Add<WaveBoat>();
    boat->GetTransform().SetPosition({3, 1, 0});
    game.Frames(7);
    EXPECT_NE(boat->GetTransform().Position().y, 1);
    // Without waves the boat returns exactly to where it was put, so that place must be kept apart
    // from the one the waves move it to.
    WaveBoat::CanWave = false;
    game.Frames(1);
    EXPECT_EQ(boat->GetTransform().Position(), vec3(3, 1, 0));
    // The switch is static and would stay off for the tests that follow.
    WaveBoat::CanWave = true;
}
