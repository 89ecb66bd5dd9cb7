/*
 * Checks cameras, renderers and render settings in worlds without a window, each test with a World
 * of its own. Points are projected and brought back, materials are followed until their last user
 * ends, and a skin is baked on the CPU side so that its vertices can be compared by number.
 * Scripts and a scene from text then reach the same objects, and C++ looks at what they left
 * behind. Where messages matter, a log listener collects them and is removed before the test ends.
 */
#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace engine {
using testing::ElementsAre;

namespace {
// Close means less than 0.002 apart as a distance, not per axis. The values are printed only on
// failure, and then the first argument is evaluated again.
#define EXPECT_CLOSE(a, b) EXPECT_LT(glm::distance(vec3(a), vec3(b)), 0.002f) << (a).x << ", " << (a).y << ", " << (a).z

TEST(Cameras, PointsGoToTheScreenAndBack) {
    World world;
    world.Get<Graphics>().SetSize(800, 400);
    auto* camera = world.NewObject("Camera")->AddComponent<Camera>();
    camera->GetTransform().SetPosition({1, 2, 3});
    camera->GetTransform().SetEuler({10, 90, 0});  // looks along +x, a little down
    // A point straight ahead lands in the middle of 800 by 400, and z is its distance along the
    // view, here 5.
    EXPECT_CLOSE(camera->WorldToScreen(camera->GetTransform().Position() + camera->GetTransform().Forward() * 5.0f),
                 vec3(400, 200, 5));
    // The point is three units above the camera, and screen y grows upwards from the bottom.
    EXPECT_GT(camera->WorldToScreen({9, 5, 3}).y, 200) << "up is up";
    EXPECT_GT(camera->WorldToScreen({9, 2, 1}).x, 400) << "looking along +x, -z lies to the right";
    EXPECT_LT(camera->WorldToScreen({-9, 2, 3}).z, 0) << "behind";
    // Both projections with the whole screen and with a part of it, so that the offset and scale
    // of the viewport have to be undone as well on the way back.
    for (bool orthographic : {false, true})
        for (Rect part : {Rect{0, 0, 1, 1}, Rect{0.5f, 0.25f, 0.5f, 0.5f}}) {
            camera->orthographic = orthographic, camera->viewport = part;
            for (vec3 point : {vec3(8, 1, 2), vec3(30, -4, 9)}) {
                vec3 screen = camera->WorldToScreen(point);
                EXPECT_CLOSE(camera->ScreenToWorld(screen), point);
                Ray ray = camera->ScreenRay(vec2(screen));
                // For a direction of length 1, the length of this cross product is the distance of
                // the point from the ray's line.
                EXPECT_NEAR(glm::length(glm::cross(point - ray.origin, ray.direction)), 0, 0.01f)
                    << "the ray goes through it";
            }
        }
    // A projection set by hand replaces the computed one until it is reset.
    camera->SetProjection(mat4(1));
    EXPECT_EQ(camera->Projection(), mat4(1));
    camera->ResetProjection();
    EXPECT_NE(camera->Projection(), mat4(1));
}

TEST(Cameras, TheMainOneIsTheFirstEnabledWithTheTag) {
    World world;
    EXPECT_EQ(Camera::Main(), nullptr);
    auto make = [&](const char* tag) {
        auto* camera = world.NewObject(tag)->AddComponent<Camera>();
        // The tag is set after the component was added, so Main has to look at the tag as it is
        // when asked.
        camera->Owner().tag = tag;
        return camera;
    };
    // Made first but with another tag, so it must be passed over.
    make("UI");
    auto* first = make("MainCamera");
    auto* second = make("MainCamera");
    EXPECT_EQ(Camera::Main(), first);
    first->SetEnabled(false);
    EXPECT_EQ(Camera::Main(), second);
    // A camera on an inactive object counts as little as a disabled one.
    second->Owner().SetActive(false);
    EXPECT_EQ(Camera::Main(), nullptr);
}

TEST(Renderers, OwnMaterialsAreCopiesThatEndWithTheirLastUser) {
    World world;
    auto* shared = Material::Make("Kalvo/Standard/SimplePBR");
    shared->name = "wood";
    auto* one = world.NewObject("one")->AddComponent<MeshRenderer>();
    one->SetSharedMaterial(shared);
    // A Ref only watches: it does not keep the material alive, and it turns false when the
    // material ends.
    Ref<Material> own = one->OwnMaterial();
    EXPECT_EQ(own->name, "wood (Instance)");
    EXPECT_EQ(one->OwnMaterial(), own) << "copied once";
    EXPECT_EQ(one->SharedMaterial(), own) << "it took the shared one's place";

    // The copied object shows the same own material, which now has two users. It ends with the
    // second of them, while the shared one outlives both because it never belonged to a renderer.
    auto* copy = Instantiate(one->Owner())->GetComponent<MeshRenderer>();
    DestroyNow(&one->Owner());
    EXPECT_TRUE(own) << "the copy still shows it";
    DestroyNow(&copy->Owner());
    EXPECT_FALSE(own);
    EXPECT_TRUE(shared->Alive());
}

TEST(Renderers, SkinsFollowTheirBonesAndBakeTheirPose) {
    World world;
    MeshData data;
    data.positions = {{0, 0, 0}, {0, 2, 0}, {1, 2, 0}};
    data.normals.assign(3, {0, 0, -1});
    data.indices = {0, 1, 2};
    data.boneNames = {"Hip", "Hand"};
    data.bindPoses = {mat4(1), Placement({0, -1, 0}, identity, vec3(1))};  // the hand rests at y 1
    // Bones, then weights, for each vertex: the first hangs on the hip, the second on the hand,
    // the third on both by half.
    data.boneWeights = {{{0}, {1}}, {{1}, {1}}, {{0, 1}, {0.5f, 0.5f}}};
    data.blendShapes = {{"wide", {{0, 0, 0}, {0, 0, 0}, {2, 0, 0}}, {}, {}}};
    auto* hero = world.NewObject("Hero");
    auto* hip = world.NewObject("Hip", hero);
    auto* hand = world.NewObject("Hand", hip);
    hand->GetTransform().SetLocalPosition({0, 1, 0});
    auto* skin = world.NewObject("Skin", hero)->AddComponent<SkinnedMeshRenderer>();
    skin->SetMesh(Mesh::Make("body", data));
    skin->BindBones(*hero);
    // Moving the whole figure must show in the bounds, which are in the world, but not in the
    // baked mesh, which is relative to the figure.
    hero->GetTransform().SetPosition({10, 0, 0});
    hand->GetTransform().SetLocalPosition({0, 5, 0});  // stretched by 4
    Mesh* baked = Mesh::Make("baked");
    skin->Bake(*baked);
    // The second vertex is at y 2, one above the resting hand, so it follows the hand from 1 to 5
    // and ends at 6. The third is halfway between the hip's 2 and the hand's 6, at 4.
    EXPECT_THAT(baked->data.positions, ElementsAre(vec3(0, 0, 0), vec3(0, 6, 0), vec3(1, 4, 0)));
    EXPECT_CLOSE(skin->GetBounds().max, vec3(11, 6, 0));
    // The shape moves the third vertex by 2 at full weight, so 50 moves it by 1, from x 1 to 2.
    skin->SetBlendShape(skin->FindBlendShape("wide"), 50);
    skin->Bake(*baked);
    EXPECT_CLOSE(baked->data.positions[2], vec3(2, 4, 0));
    // Too few bones: the others stay at rest, and it is said once.
    std::vector<std::string> lines;
    int listener = AddLogListener([&](const LogLine& line) { lines.push_back(line.text); });
    // Kept aside to be put back below, since the last check needs both bones bound again.
    auto all = skin->bones;
    skin->bones.resize(1);
    skin->Bake(*baked);
    EXPECT_THAT(lines, ElementsAre()) << "parts of figures get theirs a moment after they were made";
    // Moves the frame counter past the grace period without running a frame. Two bakes follow, but
    // only one line may be logged.
    world.clock.frame += 3;
    for (int i = 0; i < 2; ++i) skin->Bake(*baked);
    EXPECT_THAT(lines, ElementsAre("Hero/Skin:engine.SkinnedMeshRenderer: 1 bones for the 2 of mesh \"body\"; the "
                                   "others stand still. Bind them with BindBones"));
    RemoveLogListener(listener);
    skin->bones = all;
    // A bone that is gone leaves its part at rest.
    DestroyNow(hand);
    skin->Bake(*baked);
    // Without its hand the vertex is back at the place the mesh gives it, no longer at y 6.
    EXPECT_CLOSE(baked->data.positions[1], vec3(0, 2, 0));
}

TEST(Renderers, ScriptsReachThem) {
    World world;
    Interpreter lua;
    // The script is not handed the world, yet what it makes has to turn up there. Its own asserts
    // check the script's side, and the lines after it check the same objects from C++.
    lua.DoString(R"lua(
        local box = engine.SceneObject.New("Box", nil)
        local renderer = box:AddComponent(engine.MeshRenderer)
        renderer.sharedMaterial = engine.Material.Make("Kalvo/Standard/Unlit")
        renderer.sortingOrder = 20003
        renderer.ownMaterial:SetFloat("_Cutoff", 0.25)
        assert(renderer.ownMaterial.name == "Kalvo/Standard/Unlit (Instance)")
        local block = engine.PropertyBlock()
        block:SetColor("_Color", {r = 1, g = 0, b = 0, a = 1})
        renderer:SetValues(block)
        local camera = engine.SceneObject.New("Camera", nil):AddComponent(engine.Camera)
        camera.object.tag = "MainCamera"
        camera.clear = engine.CameraClear.Depth
        assert(engine.Camera.main == camera)
        assert(math.abs(camera:WorldToScreen({x = 0, y = 0, z = 5}).z - 5) < 0.001)
        engine.RenderSettings.fog = true
        engine.RenderSettings.fogColor = {r = 0.5, g = 0.25, b = 0, a = 1}
        assert(engine.RenderSettings.fogColor.g == 0.25)
    )lua",
                 "test");
    auto* renderer = world.FindComponent<MeshRenderer>();
    ASSERT_TRUE(renderer);
    EXPECT_EQ(renderer->sortingOrder, 20003);
    // The own material has taken the shared one's place, so the value set through ownMaterial is
    // found here.
    EXPECT_EQ(renderer->SharedMaterial()->GetFloat("_Cutoff"), 0.25f);
    EXPECT_TRUE(renderer->HasValues());
    EXPECT_TRUE(world.Get<RenderSettings>().fog);
}

/// A component of the scene that sets its own fog, as a scene's settings component does.
struct Mist : Component {
    // Runs while the scene's objects are being made and overwrites the 80 from the scene's
    // settings.
    void WhenCreated() override { RenderSettings::Current().fogEnd = 33; }
};
DESCRIBE(Mist) {
    type.Base<Component>();
}

TEST(RenderSettingsOfScenes, HoldBeforeItsObjectsAndFindTheSunAfterThem) {
    // Serves the same scene from memory whatever name is asked for.
    struct Source : SceneSource {
        Ptr<SceneRead> Read(const std::string& name) override {
            return SceneFromText(
                R"({"name": "a", "settings": {"fog": true, "fogEnd": 80, "sun": "Light/Sun"}, "objects": [
                {"name": "Light", "children": [{"name": "Sun", "components": [{"type": "engine.Light"}]}]},
                {"name": "Mist", "components": [{"type": "engine.Mist"}]}]})",
                "a.scene");
        }
        bool Has(const std::string&) override { return true; }
    };
    World world;
    auto& settings = world.Get<RenderSettings>();
    std::vector<std::string> lines;
    int listener = AddLogListener([&](const LogLine& line) { lines.push_back(line.text); });
    world.AddSceneSource(std::make_shared<Source>());
    world.LoadScene("a");
    // Gives the load a few frames to finish before anything is checked.
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    RemoveLogListener(listener);
    EXPECT_TRUE(settings.fog);
    // 33 and not 80 proves that the scene's settings were applied before its objects woke. The sun
    // is the opposite case: its path names an object of the same scene, so it can only be found
    // once that exists.
    EXPECT_EQ(settings.fogEnd, 33);
    ASSERT_TRUE(settings.sun);
    EXPECT_EQ(settings.sun->Owner().name, "Sun");
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST(RenderSettingsOfScenes, AreReadFromTheActiveScene) {
    World world;
    auto& settings = world.Get<RenderSettings>();
    Json json = Json::Parse(
        R"({"fog": true, "fogEnd": 80, "ambientSky": [1, 1, 1], "ambientEquator": [0.5, 0.5, 0.5], "ambientGround": [0, 0, 0]})",
        "test");
    settings.Read(json, "test");
    EXPECT_TRUE(settings.fog);
    EXPECT_EQ(settings.fogEnd, 80);
    // The packed probe gives back the three colours for a normal that points up, to the side and down.
    auto packed = RenderSettings::Pack(settings.AmbientProbe());
    // Evaluates the packed probe for one colour channel, as the three colours are grey: constant
    // and linear terms from the first vector, quadratic ones from the fourth, and the x² - y² term
    // from the last.
    auto light = [&](vec3 n) {
        return glm::dot(packed[0], vec4(n, 1)) + glm::dot(packed[3], vec4(n.x * n.y, n.y * n.z, n.z * n.z, n.z * n.x)) +
               packed[6].x * (n.x * n.x - n.y * n.y);
    };
    EXPECT_NEAR(light({0, 1, 0}), 1, 1e-4f);
    // The equator's 0.5 is an sRGB value and the probe holds linear light: ((0.5 + 0.055) /
    // 1.055)^2.4 is about 0.214.
    EXPECT_NEAR(light({1, 0, 0}), 0.214f, 1e-3f);
    EXPECT_NEAR(light({0, 0, 1}), 0.214f, 1e-3f);
    EXPECT_NEAR(light({0, -1, 0}), 0, 1e-4f);
}
}  // namespace
}  // namespace engine
