#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace engine {
using testing::ElementsAre;

namespace {
#define EXPECT_CLOSE(a, b) EXPECT_LT(glm::distance(vec3(a), vec3(b)), 0.002f) << (a).x << ", " << (a).y << ", " << (a).z

TEST(Cameras, PointsGoToTheScreenAndBack) {
    World world;
    world.Get<Graphics>().SetSize(800, 400);
    auto* camera = world.NewObject("Camera")->AddComponent<Camera>();
    camera->Place().SetPosition({1, 2, 3});
    camera->Place().SetEuler({10, 90, 0});   // looks along +x, a little down
    EXPECT_CLOSE(camera->WorldToScreen(camera->Place().Position() + camera->Place().Forward() * 5.0f), vec3(400, 200, 5));
    EXPECT_GT(camera->WorldToScreen({9, 5, 3}).y, 200) << "up is up";
    EXPECT_GT(camera->WorldToScreen({9, 2, 1}).x, 400) << "looking along +x, -z lies to the right";
    EXPECT_LT(camera->WorldToScreen({-9, 2, 3}).z, 0) << "behind";
    for (bool orthographic : {false, true})
        for (Rect part : {Rect{0, 0, 1, 1}, Rect{0.5f, 0.25f, 0.5f, 0.5f}}) {
            camera->orthographic = orthographic, camera->viewport = part;
            for (vec3 point : {vec3(8, 1, 2), vec3(30, -4, 9)}) {
                vec3 screen = camera->WorldToScreen(point);
                EXPECT_CLOSE(camera->ScreenToWorld(screen), point);
                Ray ray = camera->ScreenRay(vec2(screen));
                EXPECT_NEAR(glm::length(glm::cross(point - ray.origin, ray.direction)), 0, 0.01f) << "the ray goes through it";
            }
        }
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
        camera->Owner().tag = tag;
        return camera;
    };
    make("UI");
    auto* first = make("MainCamera");
    auto* second = make("MainCamera");
    EXPECT_EQ(Camera::Main(), first);
    first->SetEnabled(false);
    EXPECT_EQ(Camera::Main(), second);
    second->Owner().SetActive(false);
    EXPECT_EQ(Camera::Main(), nullptr);
}

TEST(Renderers, OwnMaterialsAreCopiesThatEndWithTheirLastUser) {
    World world;
    auto* shared = Material::Make("Kalvo/Standard/SimplePBR");
    shared->name = "wood";
    auto* one = world.NewObject("one")->AddComponent<MeshRenderer>();
    one->SetSharedMaterial(shared);
    Ref<Material> own = one->OwnMaterial();
    EXPECT_EQ(own->name, "wood (Instance)");
    EXPECT_EQ(one->OwnMaterial(), own) << "copied once";
    EXPECT_EQ(one->SharedMaterial(), own) << "it took the shared one's place";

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
    data.bindPoses = {mat4(1), Placement({0, -1, 0}, noTurn, vec3(1))};   // the hand rests at y 1
    data.boneWeights = {{{0}, {1}}, {{1}, {1}}, {{0, 1}, {0.5f, 0.5f}}};
    data.blendShapes = {{"wide", {{0, 0, 0}, {0, 0, 0}, {2, 0, 0}}, {}, {}}};
    auto* hero = world.NewObject("Hero");
    auto* hip = world.NewObject("Hip", hero);
    auto* hand = world.NewObject("Hand", hip);
    hand->Place().SetLocalPosition({0, 1, 0});
    auto* skin = world.NewObject("Skin", hero)->AddComponent<SkinnedMeshRenderer>();
    skin->SetMesh(Mesh::Make("body", data));
    skin->BindBones(*hero);
    hero->Place().SetPosition({10, 0, 0});
    hand->Place().SetLocalPosition({0, 5, 0});   // stretched by 4
    Mesh* baked = Mesh::Make("baked");
    skin->Bake(*baked);
    EXPECT_THAT(baked->data.positions, ElementsAre(vec3(0, 0, 0), vec3(0, 6, 0), vec3(1, 4, 0)));
    EXPECT_CLOSE(skin->GetBounds().max, vec3(11, 6, 0));
    skin->SetBlendShape(skin->FindBlendShape("wide"), 50);
    skin->Bake(*baked);
    EXPECT_CLOSE(baked->data.positions[2], vec3(2, 4, 0));
    // A bone that is gone leaves its part at rest.
    DestroyNow(hand);
    skin->Bake(*baked);
    EXPECT_CLOSE(baked->data.positions[1], vec3(0, 2, 0));
}

TEST(RenderSettingsOfScenes, AreReadFromTheActiveScene) {
    World world;
    auto& settings = world.Get<RenderSettings>();
    Json json = Json::Parse(R"({"fog": true, "fogEnd": 80, "ambientSky": [1, 1, 1], "ambientEquator": [0.5, 0.5, 0.5], "ambientGround": [0, 0, 0]})", "test");
    settings.Read(json, "test");
    EXPECT_TRUE(settings.fog);
    EXPECT_EQ(settings.fogEnd, 80);
    // The packed probe gives back the three colours for a normal that points up, to the side and down.
    auto packed = RenderSettings::Pack(settings.AmbientProbe());
    auto light = [&](vec3 n) {
        return glm::dot(packed[0], vec4(n, 1)) + glm::dot(packed[3], vec4(n.x * n.y, n.y * n.z, n.z * n.z, n.z * n.x)) + packed[6].x * (n.x * n.x - n.y * n.y);
    };
    EXPECT_NEAR(light({0, 1, 0}), 1, 1e-4f);
    EXPECT_NEAR(light({1, 0, 0}), 0.214f, 1e-3f);
    EXPECT_NEAR(light({0, 0, 1}), 0.214f, 1e-3f);
    EXPECT_NEAR(light({0, -1, 0}), 0, 1e-4f);
}
}  // namespace
}  // namespace engine
