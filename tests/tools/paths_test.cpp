/*
 * Checks the grid search, the curves, and the Lua files that the tools write from them. The search
 * is driven through Grid, which answers its questions about cost, walls and goal from a map of
 * strings. Tests on the Tools fixture point the global project at a temporary folder, export into
 * it and compare the text. Some results also run through the Lua interpreter, to show that they
 * parse. The scene tool is called with command lines and judged by exit code, message and files.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/base/files.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "support/temporary_folder.h"
#include "tools/curves/curves.h"
#include "tools/curves/draw_lines.h"
#include "tools/curves/move_paths.h"
#include "tools/grid_path.h"
#include "tools/map_editor.h"
#include "tools/scene_tool.h"

/// Ways over grids, curves, and the files that the tools write of them.
namespace {
using engine::vec2;
using engine::vec3;
using Framework::AStar, Framework::Direction8, Framework::Direction8Utility;
using glm::ivec2;
using testing::ElementsAre;
using testing::HasSubstr;

// A map for the search, with rows[y][x] as the cell and row 0 as y = 0. Set `goal` before
// searching, for both the estimate and the arrival test go by it.
struct Grid : Framework::AStarMethod {
    std::vector<std::string> rows;  // '#' is a wall; outside is one, too
    ivec2 goal{0};
    int turn = 0;
    explicit Grid(std::vector<std::string> map) : rows(std::move(map)) {}
    // 14 to 10 is close to the length of a diagonal, 10 * 1.414.
    int GetG(ivec2, Direction8 direction) override { return Direction8Utility::IsDiagonal(direction) ? 14 : 10; }
    // Counts straight steps only. A diagonal neighbour is rated 20 though the step costs 14, so
    // the way found needn't be the cheapest.
    int GetH(ivec2 point) override { return 10 * (std::abs(point.x - goal.x) + std::abs(point.y - goal.y)); }
    int GetGOnTurn() override { return turn; }
    bool CanMove(ivec2, ivec2 next) override {
        // The bounds are tested before the cell is read, and y before rows[0], so that no index
        // falls outside.
        return next.y >= 0 && next.y < int(rows.size()) && next.x >= 0 && next.x < int(rows[0].size()) &&
               rows[size_t(next.y)][size_t(next.x)] != '#';
    }
    bool IsArrive(ivec2 point) override { return point == goal; }
};

TEST(GridPath, FindsItsWay) {
    // The goal is walled off from above and from the right, so the way must go round by the left
    // edge or the bottom row.
    Grid grid({".....", ".###.", "...#.", "##.#.", "....."});
    std::vector<ivec2> path;
    grid.goal = {2, 2};
    EXPECT_TRUE(AStar::Search({4, 0}, path, &grid));
    EXPECT_EQ(path.front(), ivec2(4, 0));
    EXPECT_EQ(path.back(), ivec2(2, 2));
    for (size_t i = 1; i < path.size(); ++i) EXPECT_LE(std::abs(path[i].x - path[i - 1].x), 1);
    // Start and goal are the same: that counts as found, and the old path is emptied.
    EXPECT_TRUE(AStar::Search({2, 2}, path, &grid));
    EXPECT_TRUE(path.empty()) << "there already";

    // The middle column is closed from top to bottom. The search fails but still leaves the way to
    // the cell nearest the goal, here (1, 1).
    Grid closed({"..#..", "..#..", "..#.."});
    closed.goal = {4, 1};
    EXPECT_FALSE(AStar::Search({0, 1}, path, &closed));
    EXPECT_THAT(path, ElementsAre(ivec2(0, 1), ivec2(1, 1))) << "as near as it gets";
    closed.goal = {1, 2};
    // This goal can be reached. It is the limit of one cell that makes the search fail.
    EXPECT_FALSE(AStar::Search({0, 0}, path, &closed, 1)) << "more cells than it may look at";
    EXPECT_THROW(AStar::Search({0, 0}, path, nullptr), std::invalid_argument);
}
TEST(GridPath, FarCellsAreOthers) {
    struct Endless : Grid {
        Endless() : Grid({}) {}
        // No edges here: column 0 and row 10001 are open without end.
        bool CanMove(ivec2, ivec2 next) override { return next.x == 0 || next.y == 10001; }
    } grid;
    grid.goal = {3, 10001};
    std::vector<ivec2> path;
    EXPECT_TRUE(AStar::Search({0, 0}, path, &grid));
    // 10001 cells up column 0, from y = 0 to 10000, then a diagonal step to (1, 10001) and two
    // more to the right: 10001 + 3.
    EXPECT_EQ(path.size(), 10004u);
}
TEST(GridPath, Directions) {
    EXPECT_EQ(Direction8Utility::GetDirectionByOffset(1, 1), Direction8::RightUp);
    EXPECT_EQ(Direction8Utility::GetDirectionByOffset(-1, 0), Direction8::Left);
    EXPECT_EQ(Direction8Utility::GetDirectionByOffset(1, -1), Direction8::RightDown);
    // Here the angle counts from Right, so 90 is Up, and -720 is two whole turns back to Right.
    EXPECT_EQ(Direction8Utility::GetDirectionByAngle(90), Direction8::Up);
    EXPECT_EQ(Direction8Utility::GetDirectionByAngle(-720), Direction8::Right);
    // This angle starts elsewhere: Right is 90, not 0. The two functions don't undo each other.
    EXPECT_EQ(Direction8Utility::GetAngleByDirection(Direction8::Right), 90);
    EXPECT_EQ(Direction8Utility::GetOppositeDirection(Direction8::LeftUp), Direction8::RightDown);
    EXPECT_TRUE(Direction8Utility::IsDiagonal(Direction8::Max));
}

TEST(Curves, BezierAndSpline) {
    // At 0.5 the three points weigh 1/4, 1/2 and 1/4, which gives x = 0.5 + 0.5 = 1 and y = 2 / 2
    // = 1. Positions outside 0 to 1 are held at the ends.
    auto anchors = std::make_shared<std::vector<vec3>>(std::vector<vec3>{{0, 0, 0}, {1, 2, 0}, {2, 0, 0}});
    Framework::Bezier bezier(anchors);
    EXPECT_EQ(bezier.GetPoint(0.5f), vec3(1, 1, 0));
    EXPECT_EQ(bezier.GetPoint(-1), vec3(0));
    EXPECT_EQ(bezier.GetPoint(5), vec3(2, 0, 0));
    bezier.RemovePoint({1, 2, 0});
    EXPECT_EQ(anchors->size(), 2u) << "the maker's own list";
    // Two points are the least a line keeps, so taking one more away is refused.
    EXPECT_THROW(bezier.RemovePointAt(0), std::logic_error);
    EXPECT_THROW(bezier.UpdatePoint(2, {}), std::invalid_argument);
    // A line with a single point is accepted here and fails only once a point on it is asked for.
    bezier.CreateLine(std::make_shared<std::vector<vec3>>(1));
    EXPECT_THROW(bezier.GetPoint(0.5f), std::logic_error);

    auto samples = CatmulRom::PointList({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 1, 0}}, 2);
    // Four points times 2, and the start: nine samples, the last of them on the last point.
    ASSERT_EQ(samples.size(), 9u);
    EXPECT_EQ(samples[0], vec3(0));
    EXPECT_LT(glm::distance(samples[8], vec3(3, 1, 0)), 1e-5f);
    EXPECT_EQ(samples[1].y, 0);
    EXPECT_THROW(CatmulRom::PointList({vec3(0), vec3(1)}, 0), std::out_of_range);
}

class Tools : public testing::Test {
protected:
    // Declared before the world, so it is removed after the world is gone.
    TemporaryFolder folder;
    engine::World world;
    Tools() {
        // The project sits two folders down, so that files written beside it, as in scripts/Data,
        // still land in the temporary folder.
        tools::TheProject() = {.folder = folder.path + "/scripts/project"};
        engine::MakeFolders(folder.path + "/scripts/project/assets/Src/Lua/Config/data");
    }
    // The project is global. Left as it is, it would point later tests at a deleted folder.
    ~Tools() override { tools::TheProject() = {}; }
    std::string File(const std::string& path) {
        return engine::ReadFile(folder.path + "/scripts/" + path).value_or("no file");
    }
    template <class T>
    T* Make(const char* name, engine::SceneObject* parent = nullptr) {
        return world.NewObject(name, parent)->AddComponent<T>();
    }
};

TEST_F(Tools, RibbonFollowsItsNodes) {
    engine::SceneObject* object = world.NewObject("curve");
    object->AddComponent<engine::MeshRenderer>();
    auto* builder = object->AddComponent<CurveMeshBuilder>();
    // An index out of range is moved to the nearest valid one, so the second node ends up in front
    // of the first.
    builder->InsertNode(99, {1, 0}), builder->InsertNode(-3, {0, 0});
    ASSERT_TRUE(builder->BuildMesh());
    auto& data = builder->GetMesh()->data;
    // Six cross-sections of two points each, and five pieces between them with two triangles each:
    // 5 * 6 = 30 indices.
    EXPECT_EQ(data.positions.size(), 12u);
    EXPECT_EQ(data.indices.size(), 30u);
    // A Catmull-Rom curve in steps of 0.2, with each end node counted twice: x = (t + 3t² - 2t³) /
    // 2. At t = 0.2 that is (0.2 + 0.12 - 0.016) / 2 = 0.152.
    float x[] = {0, 0.152f, 0.376f, 0.624f, 0.848f, 1};
    for (size_t i = 0; i < 12; ++i) {
        EXPECT_NEAR(data.positions[i].x, x[i / 2], 1e-5f);
        // Even points lie on the upper edge, odd ones on the lower, 0.2 apart.
        EXPECT_NEAR(data.positions[i].y, i % 2 ? -0.1f : 0.1f, 1e-5f);
    }
    HeiLongBo first, second;
    builder->PositionIndex = 5;
    builder->ExportHeiLongBoPoint({&first, &second});
    ASSERT_EQ(second.datas.size(), 4u);
    EXPECT_LT(glm::distance(second.datas[1].paths.back(), vec3(0, 0, 1)), 1e-5f) << "a quarter turn";
    EXPECT_THROW(builder->ExportHeiLongBoPoint({&first}), std::out_of_range);
}

TEST_F(Tools, StagesAreWrittenForTheScripts) {
    // The stage's 2 seconds are shared out by length. The pieces are 5 and 6 long, so they take 2
    // * 5 / 11 = 0.909 and 2 * 6 / 11 = 1.091, and the second starts where the first ends.
    PathsByStage<vec3> space{{{{0, 0, 0}, {3, 0, 4}, {3, 0, 10}}}};
    // A file that can't be understood is written anew rather than stopping the export.
    engine::WriteFile(folder.path + "/scripts/Data/effect/do_move_boss_.._a_path.lua", "damaged");
    // The slashes turn into underscores, so this names one file in Data/effect and no other
    // folder.
    Curve3DMeshExporterLuaData::setExportPathFile("boss/../a");
    Curve3DMeshExporterLuaData::ExportDebugPathInfo(space, {2});
    EXPECT_EQ(File("Data/effect/do_move_boss_.._a_path.lua"),
              "--此文件由工具生成，请勿手动修改！\nlocal data =\n{\n"
              "\t[1]={{{startTime=0,durationTime=0,x=0,y=0,z=0},{startTime=0,durationTime=0.909,x=3,y=0,z=4},"
              "{startTime=0.909,durationTime=1.091,x=3,y=0,z=10}},},\n}\nreturn data\n");

    PathsByStage<vec2> stages(12, {{{0.0004f, 0}, {1.23456f, 0}}});
    CurveMeshExporterLuaData::ExportDebugPathInfo(stages, std::vector<float>(12, 1));
    // Replaces stage 1 and leaves the other eleven. Its points coincide, and a path without length
    // must get durations of 0 instead of a division by zero.
    CurveMeshExporterLuaData::ExportDebugPathInfo({{{{5, 5}, {5, 5}}}}, {1});
    CurveMeshExporterLuaData::ExportPath("\"wind\"", 0, 0.5f, {{{0, 0}}});
    std::string file = File("Data/effect/do_move_path_data.lua");
    // Five lines of frame, then twelve stages and "wind".
    EXPECT_EQ(std::count(file.begin(), file.end(), '\n'), 5 + 13);
    EXPECT_THAT(file,
                HasSubstr("\t[1]={{{startTime=0,durationTime=0,x=5,y=5},{startTime=0,durationTime=0,x=5,y=5}},},\n"));
    EXPECT_THAT(
        file,
        HasSubstr("\t[12]={{{startTime=0,durationTime=0,x=0,y=0},{startTime=0,durationTime=1,x=1.235,y=0}},},\n"));
    EXPECT_THAT(file, HasSubstr("\t[\"wind\"]={duration=0.5,pathInfos={{{startTime=0,durationTime=0,x=0,y=0}},}},\n"));
    engine::Interpreter lua;
    EXPECT_NO_THROW(lua.DoString(file, "data"));

    CurveMeshExporter::ExportPath(12, {{0, 0}, {3, 4}});
    CurveMeshExporter::ExportPath(1, {{0, 0}});
    // The same position again: the new entry takes the old one's place, ahead of position 1.
    // Length 10 comes from 6 and 8, and the flat y is written as z.
    CurveMeshExporter::ExportPath(12, {{0, 0}, {6, 8}});
    EXPECT_EQ(File("project/assets/Src/Lua/Config/data/cfg_HeiLongBo.lua"),
              "--此文件由工具生成，请勿手动修改！\nlocal cfg_HeiLongBo =\n{\n"
              "\t{position=12,length=10,paths={Vector3(0,0,0),Vector3(6,0,8)}},\n"
              "\t{position=1,length=0,paths={Vector3(0,0,0)}},\n}\nreturn cfg_HeiLongBo\n");
}

TEST_F(Tools, DrawLinesKeepTheirPoints) {
    auto* manager = Make<Framework::CurveDrawLineManager>("lines");
    auto* line = Make<Framework::BezierDrawLine>("line", &manager->Owner());
    auto* item = world.NewObject("item", &line->Owner());
    item->AddComponent<Framework::CurvePointMove>();
    item->SetActive(false);
    // The item is the pattern for the control points. The next frame makes as many as MaxCount
    // asks for, or takes the surplus away.
    line->controlItem = item, line->MaxCount = 3;
    world.Frame(0.1);
    ASSERT_EQ(line->controlList.size(), 3u);
    line->MaxCount = 2;
    world.Frame(0.1);
    ASSERT_EQ(line->controlList.size(), 2u);
    line->controlList[1]->SetPosition({3, 0, 4});
    // Several frames, since the line isn't drawn anew at once.
    for (int i = 0; i < 3; ++i) world.Frame(0.1);
    // Twenty steps and the start, so index 20 is the end point.
    ASSERT_EQ(line->points.size(), 21u) << "drawn anew after the move";
    EXPECT_EQ(line->points[20], vec3(3, 0, 4));
    manager->pathIndex = 2;
    // Exporting twice must leave one entry for the path, which the expected text shows by closing
    // the table right after it.
    manager->ExportLua(), manager->ExportLua();
    EXPECT_THAT(File("project/assets/Src/Lua/Config/data/cfg_CurveDrawLine.lua"),
                HasSubstr("{\n\t{pathId=2,paths={{length=5,path={Vector3(0,0,0),Vector3(3,0,4)}},}},\n}\n"));
}

TEST(Cells, HaveTypesOnTheServer) {
    int type = 9;
    EXPECT_TRUE(ServerTypeConverter::Convert2ServerType(1 | 24, type));
    EXPECT_EQ(type, 32);
    // A combination without a server type also sets the result to 0, so the 32 from before doesn't
    // stay.
    EXPECT_FALSE(ServerTypeConverter::Convert2ServerType(6, type));
    EXPECT_EQ(type, 0);
    EXPECT_EQ(ServerTypeConverter::GetServerCombineNames(6), "空\t阻挡\t");
}

TEST(SceneTool, ExportsAndDrawsAFile) {
    TemporaryFolder folder;
    std::string scene = folder.path + "/birds.prefab", said;
    // Only A should be exported: "Off" is inactive. The quotes in A's id check that the Lua text
    // escapes them.
    engine::WriteFile(
        scene, R"({"name": "Birds", "components": [{"type": "ZQ.PathEditor.CustomExportPath", "pathType": "Bat"}],
        "children": [{"name": "A", "components": [{"type": "TweenPath", "id": "say \"hi\"", "duration": 2.5,
                      "wayPoints": [[0, 1, 0], [4, 1.5, 4]]}]},
                     {"name": "Off", "active": false, "components": [{"type": "TweenPath"}]}]})");
    EXPECT_EQ(tools::RunSceneTool({"export", scene, "--project", folder.path + "/project"}, said), 0) << said;
    EXPECT_THAT(said, HasSubstr("wrote " + folder.path + "/data/animalsPath/animals_bat_path.lua"));
    auto text = engine::ReadFile(folder.path + "/data/animalsPath/animals_bat_path.lua");
    ASSERT_TRUE(text);
    EXPECT_THAT(
        *text,
        HasSubstr("don't modify it manually! --]]\n\nlocal data = {\n\t[1] = {[\"key\"] = 1, [\"autoPlay\"] = 1, "));
    EXPECT_THAT(*text, HasSubstr("[\"duration\"] = 2.5, "));
    EXPECT_THAT(*text, HasSubstr("[\"id\"] = \"say \\\"hi\\\"\", "));
    // The table closes straight after A's way points, so an entry for "Off" would break this
    // ending.
    EXPECT_THAT(*text, testing::EndsWith("[\"wayPoints\"] = {{0, 1, 0}, {4, 1.5, 4}, },},\n}\n\nreturn data"));
    engine::Interpreter lua;
    EXPECT_NO_THROW(lua.DoString(*text, "data"));
    // An unknown kind must not take the place of the birds.
    engine::WriteFile(
        scene, R"({"name": "Birds", "components": [{"type": "ZQ.PathEditor.CustomExportPath", "pathType": "Whale"}]})");
    EXPECT_EQ(tools::RunSceneTool({"export", scene, "--project", folder.path + "/project"}, said), 1);
    EXPECT_THAT(said, HasSubstr("Whale"));
    EXPECT_FALSE(engine::FileExists(folder.path + "/data/animalsPath/animals_bird_path.lua"));
    // No export kind is given this time, since drawing needs only the path itself.
    engine::WriteFile(
        scene,
        R"({"name": "Birds", "children": [{"name": "A", "components": [{"type": "TweenPath", "wayPoints": [[0, 1, 0], [4, 1, 4]]}]}]})");

    EXPECT_EQ(tools::RunSceneTool({"draw", scene, "A", "--out", folder.path + "/a.png", "--size", "64x64"}, said), 0)
        << said;
    EXPECT_TRUE(engine::FileExists(folder.path + "/a.png"));
    // Exit code 2 answers a call that makes no sense, like an object that isn't in the scene or an
    // unknown command. The scene that couldn't be exported gave 1.
    EXPECT_EQ(tools::RunSceneTool({"draw", scene, "B"}, said), 2);
    // Misspelled on purpose: the message has to offer the right word.
    EXPECT_EQ(tools::RunSceneTool({"exprot"}, said), 2);
    EXPECT_THAT(said, HasSubstr("export"));
    EXPECT_EQ(tools::RunSceneTool({"cells", "24"}, said), 0);
    EXPECT_THAT(said, HasSubstr("type 32"));
}
}  // namespace
