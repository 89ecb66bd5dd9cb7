/*
 * Scene scripts run here in whole frames, and their work is judged by what comes out: pixels, the
 * shader globals and keywords they publish, or the meshes and nodes they build. Most tests follow
 * one path: add a component, set its fields, switch it or run a frame so that it takes them up,
 * then compare. Several go on to disable or destroy the component, because what it published is
 * shared by the whole world and has to go back or pass to another owner.
 */
#include "engine/scene/template.h"
#include "render/batch_manager.h"
#include "render/scenery/camera_collider.h"
#include "render/scenery/fx_lightbeam.h"
#include "render/scenery/lens_flare.h"
#include "render/scenery/light_map_script.h"
#include "render/scenery/light_view.h"
#include "render/scenery/placement.h"
#include "render/scenery/toon_manager.h"
#include "render_test.h"
#include "scene/global_scene_data.h"
#include "scene/project_shadow.h"
#include "scene/scene_records.h"
#include "scene/water.h"

namespace engine {
namespace {
using testing::ElementsAre;

// The camera stands at (0, 1, -6) and looks along +z. Pictures are 160 by 90 with row 0 at the
// bottom, so rows below 45 show what lies lower than the eye's height of 1.
class Scenery : public RenderTest {
protected:
    Camera* camera = AddCamera("camera");
    Scenery() {
        camera->Owner().tag = "MainCamera";
        camera->GetTransform().SetPosition({0, 1, -6});
        camera->farPlane = 100;
    }
};

TEST_F(Scenery, AFlareGoesBehindWhateverStandsBeforeTheSky) {
    camera->Owner().AddComponent<CameraPostProcess>();  // it reads the depths
    // It shines towards -z and a little down, so its source stands ahead of the camera, just above
    // the horizon.
    Light* sun = AddSun({0, -0.05f, -1});
    auto* flare = sun->Owner().AddComponent<LensFlare>();
    flare->m_Mat = Material::Make("SRP/Effect/LensFlare");
    flare->m_MeshRenderer->SetSharedMaterial(flare->m_Mat.Get());
    flare->FarFadeStartDistance = 20;
    flare->Flares = {{.Size = vec2(0.4f)}, {.RayPosition = 1, .Size = vec2(0.1f), .uvIndex = 3}};
    // The flares were set after the component began; switching it off and on builds the mesh from
    // them.
    flare->SetEnabled(false), flare->SetEnabled(true);
    // Vertex 4 is the first after the four corners of the first flare, so this reads the second
    // one with its `uvIndex` of 3.
    EXPECT_THAT(flare->m_MeshRenderer->GetMesh()->data.uv0[4], testing::Eq(vec2(0.5f, 1)));
    // Adds up the red of every fourth pixel both ways, 40 by 23 or 920 samples. The background is
    // black, so what is counted comes from the flare.
    auto light = [&] {
        auto picture = Shoot("flare");
        int sum = 0;
        for (int x = 0; x < 160; x += 4)
            for (int y = 0; y < 90; y += 4) sum += picture.At(x, y)[0];
        return sum;
    };
    EXPECT_GT(light(), 1000);
    // A tower far behind the place where the flare's mesh is, and before the sky.
    auto* tower = Add("tower", Box(), Paint({0, 0, 0, 1}), {0, 5, 40}, {20, 30, 1});
    // The line to the sun climbs 0.05 for each unit forward. At the tower, 46 ahead, it is at a
    // height of 1 + 2.3 = 3.3, and the tower reaches from -10 to 20. It is black itself and adds
    // no light to the sum.
    EXPECT_LT(light(), 50);
    DestroyNow(&tower->Owner());
    // The flare must come back once the way is free, so being hidden once may not stick.
    EXPECT_GT(light(), 1000);
}

TEST_F(Scenery, AProjectedShadowFallsOnTheGroundBelowAFigure) {
    camera->GetTransform().SetPosition({0, 4, -6});
    camera->GetTransform().SetForward({0, -4, 6});
    constexpr int figures = 20;
    // With a height of 1 and its centre at -0.5 the floor's top lies at y = 0, where the measured
    // places are.
    MeshRenderer* floor = Add("floor", Box(), Paint({1, 1, 1, 1}), {0, -0.5f, 0}, {20, 1, 20});
    // The figure hovers from y = 1.1 to 1.9. The camera's line to the origin is only about 0.27
    // high where it passes the figure's front, so the ground below stays in view.
    MeshRenderer* figure = Add("figure", Box(), Paint({0, 0, 1, 1}), {0, 1.5f, 0}, vec3(0.8f), figures);
    // The lens sees only the figure's layer and the projector below skips just that layer. So the
    // figure throws the shadow but does not receive it, and the floor does the opposite.
    Camera* lens = AddCamera("lens", CameraClear::SolidColor, 0, 1 << figures);
    lens->GetTransform().SetPosition({0, 5, 0});
    // Turned to look straight down from a height of 5. Lens and projector sit on one object and
    // have the same half size of 2, so the picture falls where it was taken. A far plane of 8
    // reaches down to y = -3, past the floor.
    lens->GetTransform().SetEuler({90, 0, 0});
    lens->orthographic = true, lens->orthographicSize = 2;
    auto* projector = lens->Owner().AddComponent<Projector>();
    projector->orthographic = true, projector->orthographicSize = 2, projector->farPlane = 8;
    projector->ignoreLayers = 1 << figures;
    auto* shadow = world.NewObject("shadow")->AddComponent<ProjectShadow>();
    shadow->projectCamera = lens, shadow->projector = projector;
    shadow->projectShader = Shader::Find("KTVM/Scene/ProjectShadow");
    shadow->cameraReplaceShader = Shader::Find("KTVM/Scene/ShadowMask");
    // The first frame lets a change take effect, and the second is the one that is measured. The
    // floor is white, so red alone tells how light it is.
    auto light = [&](vec3 place) {
        Shoot();
        vec3 at = camera->WorldToScreen(place);
        return int(Shoot("projected").At(int(at.x), int(at.y))[0]);
    };
    // Inside the projector's half width of 2 but outside the figure's 0.4, so this is lit floor
    // and the measure for the rest.
    const int aside = light({1.6f, 0, 0});
    EXPECT_GT(aside, 200);
    // Half of the light is 0.5 to the power 1 / 2.2 on a screen, about 0.73. From a white of 255
    // that makes 186.
    EXPECT_NEAR(light({0, 0, 0}), aside * 0.73f, 12) << "half the light, as a screen shows it";
    figure->GetTransform().SetPosition({1.2f, 1.5f, 0});
    EXPECT_NEAR(light({0, 0, 0}), aside, 3) << "it follows who throws it";
    // The figure still hangs over (1.2, 0, 0), so only the strength can make that place light
    // again.
    shadow->shadowStrength = 0;
    EXPECT_NEAR(light({1.2f, 0, 0}), aside, 3);
    DestroyNow(&shadow->Owner());
    // The end of the script switches the lens off and takes its material from the projector. Both
    // components live on another object and stay, and the floor keeps its own material.
    EXPECT_FALSE(lens->Enabled());
    EXPECT_FALSE(projector->material);
    EXPECT_TRUE(floor->SharedMaterial());
}

TEST_F(Scenery, ToonValuesAndTheTrail) {
    auto* toon = world.NewObject("toon")->AddComponent<ToonManager>();
    auto& globals = graphics.globals;
    // Adding the component is enough to publish its defaults; no frame has run yet.
    EXPECT_EQ(globals.GetVector("_CharacterLightDir"), vec4(0, 0, -1, 0));
    EXPECT_EQ(ToonManager::Instance, toon);
    auto* player = world.NewObject("player");
    toon->playerPos = &player->GetTransform();
    player->GetTransform().SetPosition({3, 0, 0});
    world.Frame(0.1);
    // The first entry follows the player at once, while the older ones wait for their step.
    EXPECT_EQ(globals.GetVectors("_PlayerTrail")[0].x, 3);
    EXPECT_EQ(globals.GetVectors("_PlayerTrail")[1].x, 0) << "the first step comes after a second";
    // Two more seconds, enough for the whole trail to reach a player who stands still.
    for (int i = 0; i < 20; ++i) world.Frame(0.1);
    for (vec4 entry : globals.GetVectors("_PlayerTrail")) EXPECT_EQ(entry.x, 3);
    // It shows: fog near the ground.
    Add("floor", Square(), Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR"), {0, 1, 0}, vec3(4));
    // The square stands upright at the camera's height and spans y from -1 to 3, so the picture
    // shows both its low and its high part.
    AddSun({0, -0.3f, 1});
    toon->_SceneHightFogColor = {1, 0, 0, 1};
    toon->_SceneHeightFogThreshold = 0.5f, toon->_SceneHeightFogIntensity = 1;
    // The fog's fields were changed after the component began, so they have to be published by
    // hand.
    toon->InitGloabalVariables();
    auto picture = Shoot("toon");
    // White paint has equal red and green, so the gap between them is the fog: wide in the low row
    // 25, small in the high row 70.
    EXPECT_GT(picture.At(80, 25)[0], picture.At(80, 25)[1] + 100);
    EXPECT_LT(picture.At(80, 70)[0], picture.At(80, 70)[1] + 30);
}

TEST_F(Scenery, LightViewsPublishTheirFog) {
    auto* view = world.NewObject("light")->AddComponent<ZQ::Game::LightView>();
    // Equal bounds would mean a division by zero, so `Apply` moves the lower one down by 0.01. The
    // slope is then 1 / 0.01 = 100 and the offset -9.99 * 100 = -999, which gives 0 at a height of
    // 9.99 and 1 at 10.
    view->heightFogMax = view->heightFogMin = 10;
    view->Apply();
    EXPECT_NEAR(view->heightFogMin, 9.99f, 1e-4);
    EXPECT_NEAR(view->heightFogParam.z, 100, 0.1);
    EXPECT_NEAR(view->heightFogParam.w, -999, 1);
    world.Frame(0.02);
    // Changed fields wait for `update`; the next frame then publishes them.
    view->fogFactor = 7, view->ambientColorAdd = {0, 0, 0, 1}, view->update = true;
    world.Frame(0.02);
    EXPECT_EQ(graphics.globals.GetFloat("_FogFactor"), 7);
    view->UpdateLightView(false);
    EXPECT_EQ(graphics.globals.GetVector("_GlobalAmbientScale").x, 1) << "the colours it began with";

    // The fog over the ground is that of the last one to set it, and then the other's.
    auto thick = [&] {
        // A frame has to pass first, as the scripts publish their values in it. The alpha tells
        // the owners apart: 0.5 for the view, 0.75 for the scene and 0 for nobody.
        world.Frame(0.02);
        return graphics.globals.GetVector("_GlobalHeightFogColor").w;
    };
    view->heightFogColor = {1, 1, 1, 0.5f}, view->update = true;
    EXPECT_EQ(thick(), 0.5f);
    view->SetEnabled(false);
    EXPECT_EQ(thick(), 0);
    // Switching the view on publishes its fog again, without `update` being set.
    view->SetEnabled(true);
    EXPECT_EQ(thick(), 0.5f);
    auto* scene = world.NewObject("scene")->AddComponent<GlobalSceneData>();
    scene->useHeightFog = true;
    EXPECT_EQ(thick(), 0.5f) << "the scene's is too thin to be seen";
    // Now the scene's fog can be seen, and as the later one to be set it takes over from the
    // view's.
    scene->heightFogColor.a = 0.75f;
    EXPECT_EQ(thick(), 0.75f);
    // Setting the view again makes it the last one, though the scene's fog is still on and
    // thicker.
    view->update = true;
    EXPECT_EQ(thick(), 0.5f);
    view->SetEnabled(false);
    EXPECT_EQ(thick(), 0.75f);
    // The view is already off, so with the scene's fog gone too nothing is left to fall back on.
    scene->useHeightFog = false;
    EXPECT_EQ(thick(), 0);
    scene->useCharactorLight = true;
    // Called for its frame only, in which the scene would publish the light.
    thick();
    EXPECT_EQ(graphics.globals.GetVector("_CharacterAmbientSky").w, 0) << "nobody chose a light for figures";
}

/// Of two that light a scene the end of one leaves the other's light on.
template <class T>
static void EndOneOfTwo(World& world, const char* keyword, Color T::*color, const char* value) {
    auto& graphics = world.Get<Graphics>();
    auto* first = world.NewObject("first")->AddComponent<T>();
    // The pointer to a member lets one test serve both components. Green tells this one from the
    // second, which keeps its default colour.
    first->*color = {0, 1, 0, 1};
    auto* second = world.NewObject("second")->AddComponent<T>();
    // A frame for the second to put its own values over those of the first.
    world.Frame(0.02);
    DestroyNow(&second->Owner());
    EXPECT_TRUE(graphics.keywords.Has(keyword));
    EXPECT_EQ(graphics.globals.GetVector(value), vec4(0, 1, 0, 1));
    // Now the other order: the older one ends while a newer one is there. Only when the last has
    // gone may the keyword go off.
    world.NewObject("third")->AddComponent<T>();
    DestroyNow(&first->Owner());
    EXPECT_TRUE(graphics.keywords.Has(keyword));
    DestroyNow(world.Find("third"));
    EXPECT_FALSE(graphics.keywords.Has(keyword));
}
TEST_F(Scenery, TheEndOfOneLightLeavesTheOther) {
    using ZQ::Game::LightView;
    EndOneOfTwo(world, "LIGHT_VIEW", &LightView::ambientColorAdd, "_GlobalAmbientScale");
    // The run before has destroyed its three objects at once, so `Find("third")` can't meet an old
    // one here.
    EndOneOfTwo(world, "TOON_LIGHT", &ToonManager::_AmbientColor, "_AmbientColor");
}

TEST_F(Scenery, AScenesFogAndTheLightAroundItsFiguresAreSeen) {
    Add("wall", Square(), Paint({1, 1, 1, 1}), {0, 1, 4}, vec3(20));
    auto* scene = world.NewObject("scene")->AddComponent<GlobalSceneData>();
    using Rgb = std::array<int, 3>;
    // Column 40 of the wall. Row 20 is below the eye and gets the height fog; row 70 is above it
    // and can only get the fog of distance.
    auto at = [&](int y) {
        auto there = Shoot("scene").At(40, y);
        return Rgb{there[0], there[1], there[2]};
    };
    const Rgb white{255, 255, 255}, red{255, 0, 0}, green{0, 255, 0};
    // The wall is 10 away from the camera, well past the end at 5, so this fog covers it fully.
    scene->fogColor = {1, 0, 0, 1}, scene->fogStart = 1, scene->fogEnd = 5;
    // The heights count from `rootHeight`: the fog begins at y = 1 and is full at y = 0.5.
    scene->heightFogColor = {0, 1, 0, 1}, scene->rootHeight = 1, scene->heightStart = 0, scene->heightEnd = -0.5f;
    // Colours and ranges alone do nothing; the two switches decide.
    EXPECT_EQ(at(20), white);
    scene->useHeightFog = true;
    EXPECT_EQ(at(20), green);
    EXPECT_EQ(at(70), white);
    scene->useGlobalFog = true;
    EXPECT_EQ(at(70), red);
    // The newer scene has both switches off, and that counts too: it hides the fog of the older
    // one until it is destroyed.
    auto* next = world.NewObject("next")->AddComponent<GlobalSceneData>();
    EXPECT_EQ(at(70), white) << "of two scenes the later one's counts";
    DestroyNow(&next->Owner());
    EXPECT_EQ(at(70), red);
    // At a distance of 10 the way through the fog is (10 - 1) / (21 - 1) = 0.45, and its fourth
    // power is about 0.04. So the wall stays nearly white, where a power of 1 would have coloured
    // it by almost half.
    scene->fogEnd = 21, scene->fogPow = 4;
    EXPECT_GT(at(70)[1], 230) << "it gathers towards its end";
    scene->useGlobalFog = scene->useHeightFog = false;
    EXPECT_EQ(at(20), white);

    auto& settings = world.Get<RenderSettings>();
    // No sun is added in this test, so the light around decides the colours: red from the world's
    // settings, blue from the scene's for its figures.
    settings.ambientSky = settings.ambientEquator = settings.ambientGround = {1, 0, 0, 1};
    scene->sky = scene->middle = scene->ground = {0, 0, 1, 1};
    MeshRenderer* figure = Add("figure", Box(), Paint({1, 1, 1, 1}, -1, "SRP/Charactor/PBR"), {-3, 1, 0}, vec3(2));
    Add("stone", Box(), Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR"), {3, 1, 0}, vec3(2));
    // Reads the pixel at the thing's centre. White paint shows the colour of the light that falls
    // on it.
    auto blue = [&](MeshRenderer* thing) {
        vec3 place = camera->WorldToScreen(thing->GetTransform().Position());
        auto there = Shoot("figures").At(int(place.x), int(place.y));
        return there[2] > there[0];
    };
    EXPECT_FALSE(blue(figure));
    scene->useCharactorLight = true;
    EXPECT_TRUE(blue(figure));
    // The stone differs from the figure by its shader, and so it keeps the world's red light.
    EXPECT_FALSE(blue(world.Find("stone")->GetComponent<MeshRenderer>()));
    DestroyNow(&scene->Owner());
    EXPECT_FALSE(blue(figure)) << "it goes with its scene";
}

TEST_F(Scenery, ACopiedPictureComesBackThroughItsMaterial) {
    Add("wall", Square(), Paint({1, 1, 1, 1}), {0, 1, 4}, vec3(20));
    // The two cameras share the screen, columns 0 to 79 and 80 to 159, and see the same wall from
    // the same place. Columns 40 and 120 are the middles of the halves.
    camera->viewport = {0, 0, 0.5f, 1};
    Camera* other = AddCamera("other", CameraClear::SolidColor, 1);
    other->GetTransform().SetPosition({0, 1, -6});
    other->viewport = {0.5f, 0, 0.5f, 1};
    auto* copy = world.NewObject("copy", &camera->Owner())->AddComponent<CmdBufScreenShot>();
    copy->_Mat = Paint({1, 0, 0, 1}, -1, "Hidden/ScreenTint");
    auto picture = Shoot("copied");
    // Red over white leaves no green, so green tells whether the tint was applied.
    EXPECT_LT(picture.At(40, 45)[1], 10) << "tinted";
    EXPECT_GT(picture.At(120, 45)[1], 245) << "the other camera's isn't";
    copy->SetEnabled(false);
    EXPECT_GT(Shoot().At(40, 45)[1], 245);
}

TEST_F(Scenery, LightmapsJoinThoseThatAreThere) {
    auto& maps = world.Get<RenderSettings>().lightmaps;
    // Three maps are there already, so the part's own 0 and 1 have to become 3 and 4.
    maps.resize(3);
    auto* part = world.NewObject("part")->AddComponent<KESTROLUX::LightMapScript>();
    auto* a = Add("a", Box(), Paint({1, 1, 1, 1}), {});
    auto* b = Add("b", Box(), Paint({1, 1, 1, 1}), {});
    part->J_Lightmap = {{Texture::Make(1, 1), {}}, {Texture::Make(1, 1), {}}};
    part->J_renderer = {{a, 0, {0.5f, 0.5f, 0, 0}}, {b, 1, {}}};
    // The second round is the one that matters: adding the maps again would make 7 of them and
    // move the indices on to 5 and 6.
    for (int i = 0; i < 2; ++i) {
        part->SetEnabled(false), part->SetEnabled(true);
        EXPECT_EQ(maps.size(), 5u) << "switched on again it adds nothing";
        EXPECT_EQ(a->lightmapIndex, 3);
        EXPECT_EQ(b->lightmapIndex, 4);
    }
    EXPECT_EQ(a->lightmapScaleOffset.x, 0.5f);
}

TEST_F(Scenery, BeamsWaitersAndWhatLooksAtTheCamera) {
    auto* beam = world.NewObject("beam")->AddComponent<KESTROLUX::FXLightbeam>();
    beam->Settings = {.RadiusTop = 0.1f, .RadiusBottom = 1, .Length = 2, .Subdivisions = 8, .SubdivisionsHeight = 1};
    beam->GenerateBeam();
    const MeshData& cone = beam->Owner().GetComponent<MeshRenderer>()->GetMesh()->data;
    // Each side has 8 + 1 columns by 1 + 1 rows, 18 vertices, and there is an outer and an inner
    // side. The 8 faces of a side take 6 indices each, so both take 96. Vertex 18 is therefore the
    // first of the inner side, whose normals point the other way.
    EXPECT_EQ(cone.positions.size(), 36u);
    EXPECT_EQ(cone.indices.size(), 96u);
    EXPECT_GT(cone.normals[0].x, 0.5f);
    EXPECT_LT(cone.normals[18].x, -0.5f) << "the inner side";
    Ref<::FXLightbeamSettings> shared = new ::FXLightbeamSettings;
    shared->Length = 7;
    // Answers any name with the one asset. It refers to a local variable, so it is taken away
    // again before the asset is destroyed.
    world.findAsset = [&](const std::string&, const Type&) { return shared.Get(); };
    auto* lamp = Template::FromJson(
        world, Json::Parse(R"({"components": [{"type": "KESTROLUX.FXLightbeam", "Settings": "lamp.asset"}]})", ""), "");
    // The JSON names an asset where the component has a struct of its own, so the asset's values
    // have to arrive in it: 7 was set above, 5 is a default.
    auto* lit = Instantiate(*lamp->Root())->GetComponent<KESTROLUX::FXLightbeam>();
    EXPECT_EQ(lit->Settings.Length, 7);
    EXPECT_EQ(lit->Settings.RadiusBottom, 5);
    world.findAsset = nullptr;
    DestroyNow(shared.Get());

    auto* hidden = Add("late", Box(), Paint({1, 1, 1, 1}), {});
    auto* delay = hidden->Owner().AddComponent<ZQ::Tools::DelayPlay>();
    delay->delayTime = 0.5f;
    // Begins the wait anew, now with the delay of 0.5.
    delay->SetEnabled(false), delay->SetEnabled(true);
    EXPECT_FALSE(hidden->Enabled());
    // After 0.3 seconds it still waits; four more frames make 0.7, past the delay.
    for (int i = 0; i < 3; ++i) world.Frame(0.1);
    EXPECT_FALSE(hidden->Enabled());
    for (int i = 0; i < 4; ++i) world.Frame(0.1);
    EXPECT_TRUE(hidden->Enabled());

    auto* sign = world.NewObject("sign")->AddComponent<ZQ::Tools::FaceToCamera>();
    sign->faceType = ZQ::Tools::FaceToCamera::RenderMode::VerticalBillboard;
    sign->GetTransform().SetPosition({0, 7, 0});
    world.Frame(0.1);
    // The camera is 6 lower and 6 nearer along z. Facing it fully would tilt the sign and give a z
    // of about -0.71; turning about the upright axis alone gives -1.
    EXPECT_NEAR(sign->GetTransform().Forward().z, -1, 1e-4);
}

TEST_F(Scenery, StillMeshesJoinAndLookTheSame) {
    AddSun()->shadows =
        LightShadows::None;  // they are softer near by, and the joined mesh is nearer than most of its parts
    std::vector<Material*> materials;
    for (int i = 0; i < 3; ++i)
        materials.push_back(Paint({float(i == 0), float(i == 1), float(i == 2), 1}, -1, "Kalvo/Standard/SimplePBR"));
    // Ten columns by six rows, each stone with a mesh of its own that is a little larger than the
    // last, so no mesh is shared. The three materials take turns.
    for (int i = 0; i < 60; ++i) {
        MeshData data;
        for (vec3 normal : {vec3(0, 0, -1), vec3(0, 1, 0), vec3(1, 0, 0)})
            AddFace(data, normal, 0.3f + float(i) * 0.002f);
        Add("stone", Mesh::Make("stone", data), materials[size_t(i) % 3],
            {float(i % 10) * 0.7f - 3, float(i / 10) * 0.6f - 0.5f, 0}, vec3(0.5f));
    }
    // Two that must not be joined: one by its tag, though it has a material of the stones, and one
    // because it is transparent.
    auto* tagged = Add("alone", Box(), materials[0], {0, 3.6f, 0}, vec3(0.3f));
    tagged->Owner().tag = "NotBatch";
    Add("glass", Box(), Paint({1, 1, 1, 0.5f}, 3000), {-2, 3.6f, 0}, vec3(0.3f));
    auto before = Shoot();
    // Set back just before a frame, so that the draws of one frame are counted.
    graphics.Device().ResetCounters();
    Shoot();
    auto draws = graphics.Device().counters.draws;

    auto* batches = world.NewObject("batches")->AddComponent<ZQ::Mgr::BatchManager>();
    batches->batchScene = &world.ActiveScene();
    // The three calls build on each other: collect the renderers into a tree, sift them, then join
    // what is left.
    batches->CollectBatchObjs();
    // One child for each material of the stones; the glass would have been a fourth.
    EXPECT_EQ(batches->batchRoot->children.size(), 3u);
    batches->FilterMeshRenders();
    batches->CombineSceneObjects();
    auto after = Shoot("batched");
    EXPECT_TRUE(image::CompareTo(before, after, 2, 30).same) << image::CompareTo(before, after, 2, 30).text;
    graphics.Device().ResetCounters();
    Shoot();
    // Sixty stones with three materials leave few draws. A third leaves room for the two that
    // stand alone.
    EXPECT_LT(graphics.Device().counters.draws, draws / 3);
    // A renderer whose mesh was joined must not draw beside it, but this one was left out and has
    // to go on drawing.
    EXPECT_TRUE(tagged->Enabled());
    auto* root = world.Find("BatchRoot0[]");
    ASSERT_TRUE(root);
    // Below the material the tree splits by shadow, then by grid cell, then by lightmap. The
    // stones have no lightmap, hence the -1.
    EXPECT_EQ(root->Children()[0]->Children()[0]->name, "Shadow0[True]");
    EXPECT_EQ(root->Children()[0]->Children()[0]->Children()[0]->name, "Grid0[0_0]");
    EXPECT_EQ(root->Children()[0]->Children()[0]->Children()[0]->Children()[0]->name, "LightMap0[-1]");
}

TEST_F(Scenery, MeshesOfManyStayAsTheyAre) {
    auto* shared = Box();
    auto* twice = Box();
    for (int i = 0; i < 3; ++i) Add("many", shared, Paint({1, 1, 1, 1}), {});
    for (int i = 0; i < 2; ++i) Add("two", twice, Paint({1, 1, 1, 1}), {});
    auto* batches = world.NewObject("batches")->AddComponent<ZQ::Mgr::BatchManager>();
    batches->batchScene = &world.ActiveScene();
    // Three renderers use `shared` and reach the limit, so they are dropped; the two of `twice`
    // stay below it.
    batches->sharedMeshDuplicateLimit = 3;
    batches->CollectBatchObjs();
    batches->FilterMeshRenders();
    size_t left = 0;
    // Walks the levels material, shadow, grid and lightmap down to the leaves, which hold the
    // renderers. Nothing is joined here: the test counts what joining would be given.
    for (auto* material : batches->batchRoot->Children())
        for (auto* shadow : material->Children())
            for (auto* grid : shadow->Children())
                for (auto* map : grid->Children())
                    for (auto* leaf : map->Children())
                        left += dynamic_cast<ZQ::TreeNode::SceneObjectNode*>(leaf)->objList.size();
    EXPECT_EQ(left, 2u);
}
}  // namespace
}  // namespace engine
