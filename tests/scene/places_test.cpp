/*
 * Moves a player through circles, a polygon and boxes and checks what the scene makes of it: areas
 * call back, fog fades and volumes blend lights. Skies, cull distances and bloom are tested beside
 * them. GoTo places the player and game.Frames lets the effects follow, its second argument being
 * the length of a frame in seconds. Fog from areas, the scene and scripts meets in RenderSettings,
 * so the order in which they write decides what is seen.
 */
#include <gmock/gmock.h>

#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/physics/collider.h"
#include "render/pipeline/camera_post_process.h"
#include "scene/area_component.h"
#include "scene/image_effects.h"
#include "scene/volume_scene_data.h"
#include "support/game_test.h"

using namespace engine;

namespace {
struct Places : testing::Test {
    GameTest game;
    SceneObject* player = game.world.NewObject("Player");
    Places() {
        AreaComponent::target = &player->GetTransform();
        FogUnit::sceneFogInited = false;
        GoTo({100, 0, 100});
    }
    // The target is static and would outlive the player it points to.
    ~Places() override { AreaComponent::target = nullptr; }
    // The player's place is kept twice, in the transform that AreaComponent::target points at and
    // in a shader global. Both have to move together, or the effects would disagree on where the
    // player is.
    void GoTo(vec3 at) {
        player->GetTransform().SetPosition(at);
        game.world.Get<Graphics>().globals.SetVector("_MainPlayerPosition", vec4(at, 1));
    }
    template <class T>
    T* Area(vec3 at, float radius) {
        SceneObject* object = game.world.NewObject("Area");
        object->GetTransform().SetPosition(at);
        object->AddComponent<CircleArea>()->radius = radius;
        return object->AddComponent<T>();
    }
};
}  // namespace

TEST_F(Places, AreasLieOnTheGroundWithAHeightBand) {
    auto* area = Area<AreaComponent>({20, 3, 40}, 5);
    int entered = 0, left = 0;
    area->actionEnterArea = [&] { ++entered; };
    area->actionLeaveArea = [&] { ++left; };
    auto at = [&](vec3 place) {
        GoTo(place);
        game.Frames(1);
        return area->inRange;
    };
    // The circle lies flat: (24, 42) is 4.47 from its centre, and a y of 90 doesn't matter while
    // no height is set. (24, 44) is 5.66 away.
    EXPECT_TRUE(at({24, 90, 42}));
    EXPECT_FALSE(at({24, 0, 44}));
    area->height = 2;
    // Seen from the centre at y = 3, 0.5 is 2.5 away and outside the band, 1.5 is inside. Staying
    // outside calls nothing, hence two entries but one leaving.
    EXPECT_FALSE(at({20, 0.5f, 40}));
    EXPECT_TRUE(at({20, 1.5f, 40}));
    EXPECT_EQ(entered, 2);
    EXPECT_EQ(left, 1);
    Destroy(area->Owner().GetComponent<CircleArea>());
    auto* corner = area->Owner().AddComponent<PolygonArea>();
    // Points are relative to the object: (22, 42) becomes (2, 2), inside the triangle, and (18,
    // 42) becomes (-2, 2), outside.
    corner->points = {{0, 0}, {10, 0}, {0, 10}};
    // The shape was exchanged under a live component; switching it off and on makes it take up the
    // polygon.
    area->SetEnabled(false), area->SetEnabled(true);
    EXPECT_TRUE(at({22, 3, 42}));
    EXPECT_FALSE(at({18, 3, 42}));
}

TEST_F(Places, FogFadesInTwoSecondsAndComesBack) {
    auto& render = RenderSettings::Current();
    render.fog = true, render.fogMode = FogMode::Exponential, render.fogDensity = 0.01f;
    auto* fog = Area<FogUnit>({0, 0, 0}, 10);
    fog->setting = {true, {1, 0, 0, 1}, 2, 0, 0, 0.03f};
    game.Frames(1, 0.25);
    GoTo({0, 0, 0});
    // The frame that notices the entry doesn't count towards the fade, so five frames make one
    // second of the two: 0.01 has risen to 0.02.
    game.Frames(5, 0.25);
    EXPECT_NEAR(render.fogDensity, 0.02f, 1e-4f) << "half way after a second";
    game.Frames(4, 0.25);
    EXPECT_FLOAT_EQ(render.fogDensity, 0.03f);
    // Two that overlap: leaving one changes nothing.
    auto* other = Area<FogUnit>({4, 0, 0}, 10);
    other->setting = {true, {0, 1, 0, 1}, 2, 0, 0, 0.05f};
    game.Frames(10, 0.25);
    EXPECT_FLOAT_EQ(render.fogDensity, 0.05f);
    // This is 8 from the first centre and 12 from the second, so the player is still in the first
    // area.
    GoTo({-8, 0, 0});
    game.Frames(10, 0.25);
    EXPECT_FLOAT_EQ(render.fogDensity, 0.05f);
    fog->SetEnabled(false);
    // One frame has to be enough: switching off ends the fog without a fade.
    game.Frames(1, 0.25);
    EXPECT_FLOAT_EQ(render.fogDensity, 0.01f) << "switched off while the player is inside";
}

TEST_F(Places, TheFogThatWasSetLastIsSeen) {
    auto& render = RenderSettings::Current();
    render.fogEnd = 80;
    auto* scene = game.world.NewObject("Scene")->AddComponent<GlobalSceneData>();
    auto* area = Area<FogUnit>({0, 0, 0}, 10);
    area->fadeTime = 0, area->setting = {true, {1, 0, 0, 1}, 1, 0, 20};
    // Each step starts from what the one before left, so their order matters. The ends tell the
    // sources apart: 80 was there first, 40, 45 and 50 are the scene's, 20 the area's, 33 and 34 a
    // script's.
    struct {
        const char* what;
        std::function<void()> change;
        float end;
    } steps[] = {{"the scene's own", [&] { scene->useGlobalFog = true, scene->fogEnd = 40; }, 40},
                 {"a script's", [&] { render.fogEnd = 33; }, 33},
                 {"an area's",
                  [&] {
                      GoTo({0, 0, 0});
                  },
                  20},
                 {"the scene's own comes back",
                  [&] {
                      GoTo({100, 0, 0});
                  },
                  40},
                 {"an area's again",
                  [&] {
                      GoTo({0, 0, 0});
                  },
                  20},
                 {"which stays when the scene's changes", [&] { scene->fogEnd = 45; }, 20},
                 {"the scene's changes on the way out",
                  [&] {
                      GoTo({100, 0, 0}), scene->fogEnd = 50;
                  },
                  50},
                 {"the scene has none", [&] { scene->useGlobalFog = false; }, 80},
                 {"nor after an area",
                  [&] {
                      // The frames in between let the area's fog come on; without them the player
                      // would never be seen inside.
                      GoTo({0, 0, 0}), game.Frames(2), GoTo({100, 0, 0});
                  },
                  80},
                 {"a script's once more", [&] { scene->useGlobalFog = true, game.Frames(1), render.fogEnd = 34; }, 34},
                 {"which the scene's doesn't take along", [&] { scene->useGlobalFog = false; }, 34}};
    scene->fogPow = 3;
    for (auto& step : steps) {
        step.change();
        game.Frames(2);
        EXPECT_EQ(render.fogEnd, step.end) << step.what;
        // Only the scene's fog has a power of 3, so power and end must change hands together.
        EXPECT_EQ(render.fogPower, step.end == 40 || step.end == 50 ? 3 : 1) << step.what;
    }
}

TEST_F(Places, VolumesBlendLightAndFogAndGiveThemBack) {
    auto* scene = game.world.NewObject("Scene")->AddComponent<GlobalSceneData>();
    scene->fogEnd = 100;
    auto* light = game.world.NewObject("Sun")->AddComponent<Light>();
    light->intensity = 1;
    auto volume = [&](vec3 at, float intensity, float seconds) {
        SceneObject* object = game.world.NewObject("Volume");
        object->GetTransform().SetPosition(at);
        // The box reaches 2, 1 and 3 from its centre. The volume sets its scale back to 1 but has
        // to keep this size, as the player at z = 2.5 would be outside a unit box.
        object->GetTransform().SetLocalScale({4, 2, 6});
        object->AddComponent<BoxCollider>();
        auto* it = object->AddComponent<VolumeSceneData>();
        it->sceneLight = it->charactorLight = light;
        it->curVariableSceneData.sceneLightIntensity = it->curVariableSceneData.charactorLightIntensity = intensity;
        it->curVariableSceneData.fogEnd = intensity * 10;
        it->transitionTime = seconds;
        return it;
    };
    auto* first = volume({0, 0, 0}, 3, 1);
    volume({1, 0, 0}, 5, 1);
    game.Frames(2, 0.1);
    EXPECT_FLOAT_EQ(light->intensity, 1);
    EXPECT_EQ(first->GetTransform().LocalScale(), vec3(1));
    GoTo({1, 0.5f, 2.5f});
    game.Frames(12, 0.1);
    EXPECT_NEAR(light->intensity, 3, 1e-3f) << "the one that started first";
    EXPECT_NEAR(scene->fogEnd, 30, 1e-2f);
    Destroy(&first->Owner());
    game.Frames(12, 0.1);
    EXPECT_NEAR(light->intensity, 5, 1e-3f) << "a volume that is gone counts no more";
    // Both boxes end at y = 1, so the player is outside, and the light and fog from before the
    // volumes return.
    GoTo({1, 1.5f, 0});
    game.Frames(12, 0.1);
    EXPECT_NEAR(light->intensity, 1, 1e-3f);
    EXPECT_NEAR(scene->fogEnd, 100, 1e-2f);
}

TEST_F(Places, SkiesBlendOneAfterTheOther) {
    SceneObject* object = game.world.NewObject("Sky");
    auto* sky = object->AddComponent<SkyboxHelper>();
    auto* layer = game.world.NewObject("Air", object)->AddComponent<MeshRenderer>();
    layer->SetSharedMaterial(Material::Make("KTVM/Scene/SkyLayer"));
    sky->staticSkybox = layer;
    Texture* pictures[] = {Texture::Make(1, 1), Texture::Make(1, 1), Texture::Make(1, 1)};
    game.Frames(1);
    sky->BlendToSkybox({pictures[0]}, {}, {}, 0.5f);
    // This one waits its turn. At 0.4 s the first picture is still coming in as _SkyTex2; at 0.9 s
    // it has moved to _SkyTex and the second has taken its slot.
    sky->BlendToSkybox({pictures[1]}, {}, {}, 0.5f);
    game.Frames(4, 0.1);
    EXPECT_EQ(layer->OwnMaterial()->GetTexture("_SkyTex2"), pictures[0]);
    EXPECT_GT(layer->OwnMaterial()->GetFloat("_Blend"), 0.1f);
    game.Frames(5, 0.1);
    EXPECT_EQ(layer->OwnMaterial()->GetTexture("_SkyTex"), pictures[0]);
    EXPECT_EQ(layer->OwnMaterial()->GetTexture("_SkyTex2"), pictures[1]);
    sky->SetSkybox({pictures[2]}, {}, {});
    game.Frames(12, 0.1);
    EXPECT_EQ(layer->OwnMaterial()->GetTexture("_SkyTex"), pictures[2]);
    EXPECT_EQ(layer->OwnMaterial()->GetTexture("_SkyTex2"), nullptr);
}

TEST_F(Places, HighFlightLetsTheCameraSeeTheGroundFartherAway) {
    auto* camera = game.world.NewObject("Camera")->AddComponent<Camera>();
    // Layers 13 and 0; layer 5 isn't in the mask and its distance stays 0.
    camera->cullingMask = 1 << 13 | 1;
    camera->Owner().AddComponent<CameraLayerCull>();
    game.Frames(1);
    EXPECT_EQ(camera->layerDistances[0], 150);
    EXPECT_EQ(camera->layerDistances[13], 75);
    EXPECT_EQ(camera->layerDistances[5], 0);
    game.Facade().SendMessageCommand("FLY_ENTER_HIGH_LAYER");
    EXPECT_EQ(camera->layerDistances[13], 150);
    game.Facade().SendMessageCommand("FLY_LEAVE_HIGH_LAYER");
    EXPECT_EQ(camera->layerDistances[13], 75);
}

TEST_F(Places, ACamerasBloomGlidesToThatOfAPlaceAndBack) {
    SceneObject* eye = game.world.NewObject("Eye");
    eye->AddComponent<Camera>();
    auto* picture = eye->AddComponent<CameraPostProcess>();
    auto* bloom = eye->AddComponent<MobileBloom>();
    bloom->threshold = 0.5f, bloom->intensity = 2;
    // x is the threshold and y the intensity. Bloom is given the camera's own pair and returns it
    // blended with that of the place.
    const vec2 own(0.9f, 1);
    game.Frames(4, 0.1);
    EXPECT_GT(picture->Bloom(own).y, 1.2f);
    EXPECT_LT(picture->Bloom(own).y, 1.8f);
    game.Frames(50, 0.1);
    EXPECT_NEAR(picture->Bloom(own).x, 0.5f, 0.01f);
    EXPECT_NEAR(picture->Bloom(own).y, 2, 0.01f);
    bloom->SetEnabled(false);
    game.Frames(60, 0.1);
    // The comparison is exact, so the glide has to arrive at the camera's own values, not just
    // come near them.
    EXPECT_EQ(picture->Bloom(own), own);
}
