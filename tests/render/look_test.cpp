#include "effects/controllers/ring_swarm.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "render_test.h"
#include "scene/dynamic_terrain.h"
#include "scene/instanced_objects.h"
#include "scene/map_cfg_data.h"

/// Shaders that few scenes use, each drawn by the whole pipeline.
namespace engine {
namespace {

class Looks : public RenderTest {
protected:
    Camera* camera = AddCamera("camera");
    Looks() {
        graphics.SetSize(160, 90);
        AddSun();
        camera->GetTransform().SetPosition({0, 1, -5});
        camera->background = {0, 0, 0, 1};
        camera->farPlane = 60;
    }
    image::Picture Look(const char* name) { return Shoot(name); }
    static Texture* Plain(Color color, int size = 4) {
        auto* texture = Texture::Make(size, size);
        for (int i = 0; i < size * size; ++i) texture->SetPixel(i % size, i / size, color);
        return texture;
    }
    static void Near(const image::Picture& picture, int x, int y, std::array<int, 3> wanted, const char* what) {
        auto there = picture.At(x, y);
        for (size_t c = 0; c < 3; ++c)
            EXPECT_NEAR(there[c], wanted[c], 12) << what << ": channel " << c << " at " << x << ", " << y;
    }
    static constexpr Color kWhite{1, 1, 1, 1}, kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1};
};

/// Twins of the figures' shader: one shows through walls, the other fades as a whole.
TEST_F(Looks, FiguresBehindWallsAndFading) {
    Add("wall", Square(), Paint({0.5f, 0.5f, 0.5f, 1}), {-1, 1, -1}, vec3(1.5f));
    auto* figure = Add("figure", Box(), Paint(kRed, -1, "SRP/Charactor/PBR"), {0, 1, 1}, vec3(2));
    auto hidden = Look("figure");
    figure->SetSharedMaterial(Paint(kRed, -1, "SRP/Charactor/PBR_XRay"));
    auto seen = Look("figure_xray");
    figure->SetSharedMaterial(Paint(kRed, -1, "SRP/Charactor/PBR_Transparent"));
    auto faded = Look("figure_transparent");
    auto behind = hidden.At(70, 45), free = hidden.At(88, 45);
    EXPECT_EQ(behind[0], behind[2]) << "the wall is grey";
    EXPECT_GT(seen.At(70, 45)[2], behind[2] + 15) << "it shines through the wall";
    EXPECT_EQ(seen.At(88, 45), free) << "beside the wall it looks as ever";
    EXPECT_EQ(faded.At(70, 45), behind);
    int left = 0;  // every second point; smoothing spreads them
    for (int i = 0; i < 16; ++i) left += faded.At(86 + i % 4, 43 + i / 4)[0];
    EXPECT_NEAR(left / 16, free[0] / 2, 40);
}

TEST_F(Looks, EffectsAndText) {
    struct Case {
        const char *name, *shader;
        std::function<void(Material&)> set;
        std::array<int, 3> left, right;  // colours of the square's halves
    };
    const std::array<int, 3> black{0, 0, 0}, white{255, 255, 255}, red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255},
        faint{149, 149, 149};
    const Case cases[] = {
        {"masked", "SRP/Effect/MaskedParticle", [](Material& m) { m.SetFloat("_MaxX", 0); }, white, black},
        {"damage", "UI/DamageText",
         [](Material& m) {
             m.SetColor("_MainTexRGBA", {1, 1, 1, 0.3f});
         },
         faint, faint},
        {"text", "Unlit/Text", [](Material& m) { m.SetColor("_Color", kGreen); }, green, green},
        {"flow", "KTVM/Scene/Flow", [](Material& m) { m.SetColor("_Color", kGreen); }, green, green},
        {"resting", "KTVM/Scene/Flow", [](Material& m) { m.SetVector("_FlowParams", vec4(0)); }, black, black},
        {"layer", "KTVM/Scene/SkyLayer", [](Material& m) { m.SetTexture("_SkyTex", Plain(kRed)); }, red, red},
        {"next layer", "KTVM/Scene/SkyLayer",
         [](Material& m) {
             m.SetTexture("_SkyTex2", Plain(kGreen)), m.SetFloat("_Blend", 1), m.EnableKeyword("_SKYBLEND_ON");
         },
         green, green},
        {"particle", "SRP/Effect/SimpleParticle", [](Material& m) { m.SetColor("_Color", kRed); }, red, red},
        {"effect", "SRP/Effect/Standard", [](Material& m) { m.SetColor("_TintColor", kBlue); }, blue, blue},
        {"effect with an empty second picture", "SRP/Effect/Standard",
         [](Material& m) { m.SetTexture("_MainTex", Plain(kRed)), m.SetColor("_AddTexColor", kWhite); }, red, red},
        {"swarm as it comes", "SRP/Effect/XiFengCiRender",
         [](Material& m) {
             m.SetVector("_Angle", {1, 0, 0, 0}), m.SetFloat("_EffectAlpha", 1);
             m.SetFloat("_Clip", Framework::EffectXiFengCi().clip), m.SetColor("_TintColor", kGreen);
         },
         green, green},
    };
    auto* quad = Add("quad", Square(), nullptr, {0, 1, 0}, vec3(2));
    for (auto& one : cases) {
        auto* material = Material::Make(one.shader);
        one.set(*material);
        quad->SetSharedMaterial(material);
        auto picture = Look(one.name);
        Near(picture, 72, 45, one.left, one.name);
        Near(picture, 88, 45, one.right, one.name);
    }
    // A mesh lies as it is turned; only what is meant to be a card turns to the camera.
    auto* card = Material::Make("SRP/Effect/Standard");
    quad->SetSharedMaterial(card);
    quad->GetTransform().SetEuler({0, 90, 0});
    Near(Look("edge on"), 88, 45, black, "edge on");
    card->SetFloat("_Billboard", 1), card->SetVector("_BillboardData", {2, 2, 2, 0});
    Near(Look("card"), 88, 45, white, "card");
}

/// What dissolves close to the camera, and what is written on it.
TEST_F(Looks, SignsAndWaterNearTheCamera) {
    auto* sign = Material::Make("KTVM/Scene/Sign");
    sign->SetColor("_Color", kGreen);
    auto* quad = Add("quad", Square(), sign, {0, 1, 0}, vec3(2));
    Near(Look("sign"), 80, 45, {0, 255, 0}, "its front");
    quad->GetTransform().SetEuler({0, 180, 0});
    Near(Look("sign_back"), 80, 45, {0, 0, 0}, "its back");
    quad->GetTransform().SetEuler({0, 0, 0});
    camera->GetTransform().SetPosition({0, 1, -2});
    Near(Look("sign_near"), 80, 45, {0, 0, 0}, "too close");
    camera->GetTransform().SetPosition({0, 1, -5});
    auto* water = Paint({1, 1, 1, 0.5f}, 3000, "Kalvo/Standard/SimplePBR");
    water->EnableKeyword("NEAR_FADE_ON");
    quad->SetSharedMaterial(water);
    auto picture = Look("water");
    for (int x = 74; x < 86; ++x) EXPECT_EQ(picture.At(x, 45), picture.At(80, 45)) << "dots in it, at " << x;
    EXPECT_GT(picture.At(80, 45)[0], 20);
}

/// Figures that show only inside what was marked before them, as in a scroll's window.
TEST_F(Looks, FiguresFindTheStencilOfEarlierQueues) {
    auto* mask = Paint({0, 0, 1, 1}, 2000, "UI/Default");
    mask->SetFloat("_Stencil", 8), mask->SetFloat("_StencilOp", 2);
    Add("mask", Square(), mask, {-1, 1, 1}, vec3(2));
    auto* inside = Paint(kRed, 2460, "SRP/Charactor/PBR");
    inside->SetFloat("_Stencil", 8), inside->SetFloat("_StencilReadMask", 8), inside->SetFloat("_StencilComp", 3);
    Add("figure", Box(), inside, {0, 1, 0}, vec3(1));
    auto picture = Look("stencil");
    EXPECT_GT(picture.At(76, 45)[0], 20) << "before the mask";
    EXPECT_EQ(picture.At(84, 45)[0], 0) << "beside it";
}

/// What people paint on: two masks of three colours on a face, root to tip on hair.
TEST_F(Looks, FacesAndHairTakeTheirColours) {
    auto* quad = Add("quad", Square(), Material::Make("SRP/Charactor/Face"), {0, 1, 0}, vec3(2));
    Material& face = *quad->SharedMaterial();
    auto bare = Look("face");
    face.SetTexture("_FacialMask1", Plain(kGreen));
    face.SetColor("_FacialMask1GColor", kRed);
    EXPECT_EQ(Look("face_off").pixels, bare.pixels);
    face.EnableKeyword("_FACIAL_ON");
    auto painted = Look("face_painted").At(80, 45);
    EXPECT_EQ(painted[0], bare.At(80, 45)[0]);
    EXPECT_EQ(painted[1] + painted[2], 0);
    quad->SetSharedMaterial(Material::Make("SRP/Charactor/Hair"));
    quad->SharedMaterial()->SetColor("_MixedColor", kRed);
    auto hair = Look("hair");
    EXPECT_LT(hair.At(80, 58)[1] + 40, hair.At(80, 32)[1]) << "the tips are red";
}

TEST_F(Looks, SkiesOfPictures) {
    camera->clear = CameraClear::Skybox;
    Material* sky = Material::Make("Sky/Picture");
    world.Get<RenderSettings>().skybox = sky;
    sky->SetTexture("_MainTex", Plain(kRed));
    auto one = Look("sky_one");
    auto* half = Plain({0, 0, 1, 0});
    for (int y = 0; y < 4; ++y) half->SetPixel(0, y, kBlue), half->SetPixel(1, y, kBlue);
    sky->SetTexture("_SecTex", half);
    auto two = Look("sky_two");
    Near(one, 10, 45, {255, 0, 0}, "one picture");
    Near(two, 10, 45, {0, 0, 255}, "the second over the first");
    Near(two, 150, 45, {255, 0, 0}, "its clear half");
}

TEST_F(Looks, GroundIsLifted) {
    MeshData data;
    for (int i = 0; i < 81; ++i) {
        vec2 at(float(i % 9) / 8, float(i / 9) / 8);
        data.positions.push_back({(at.x - 0.5f) * 8, 0, (at.y - 0.5f) * 8});
        data.normals.push_back({0, 1, 0});
        data.uv0.push_back(at);
        if (at.x < 1 && at.y < 1)
            for (int corner : {0, 9, 10, 0, 10, 1}) data.indices.push_back(uint32_t(i + corner));
    }
    auto* ground = Material::Make("KTVM/Scene/Terrain");
    ground->SetTexture("_MainTex", Plain(kRed));
    Add("ground", Mesh::Make("ground", data), ground, {0, 0, 1});
    auto flat = Look("ground_flat");
    HeightGrid grid;
    grid.columns = grid.rows = 9, grid.heights.assign(81, 0);
    // And so on to the west of it, where the map's border is mirrored.
    for (size_t i = 0; i < 81; ++i) grid.heights[i] = i % 9 < 5 ? 0.6f : 0;
    auto& globals = graphics.globals;
    globals.SetTexture("_heightMap", ZQ::MakeHeightMap(grid)->Gpu());
    globals.SetVector("_heightMinMax", {0, 0.6f, 0, 0});
    globals.SetFloat("_useHeightMap", 1);
    ground->SetFloat("_HEIGHT_MAP_ON", 1);
    auto lifted = Look("ground_lifted");
    int last = 0, higher = 0;
    for (int y = 0; y < 90; ++y) {
        if (flat.At(70, y)[0] > 20) last = y;
        if (lifted.At(70, y)[0] > 20) higher = y;
    }
    EXPECT_GT(higher, last + 2) << "a ridge";
}

TEST_F(Looks, TheGroundThatFollowsHasItsMapsHeights) {
    camera->GetTransform().SetPosition({8, 2, -2});
    auto* data = new DynamicTerrain::TerrainData;
    auto* heights = new DynamicTerrain::HeightMapData;
    Texture* map = Texture::Make(16, 16, true);
    for (int i = 0; i < 256; ++i) map->SetPixel(i % 16, i / 16, {i % 16 < 10 ? 0 : 0.4f, 0, 0, 1});  // from x = 8 on
    heights->heightMap = map, data->heightMapData = heights;
    data->mat = Material::Make("KTVM/Scene/DynamicTerrain");
    data->mat->SetTexture("_MainTex", Plain(kGreen));
    auto* driver = new DynamicScenes::DynamicTerrainController;
    driver->Init(data);
    auto* player = world.NewObject("player");
    player->GetTransform().SetPosition({8, 0, 8});
    driver->Detector = &player->GetTransform();
    driver->Update();
    auto picture = Look("following");
    EXPECT_FLOAT_EQ(heights->GetHeight(8, 4), 0.4f * 4.1f);
    auto top = [&](int x) {
        int y = 89;
        while (y > 0 && picture.At(x, y)[1] < 20) --y;
        return y;
    };
    EXPECT_GT(top(100), top(60) + 2) << "a step to the east";
    driver->Dispose();
}

/// Each of the plants that are drawn as copies has the baked light of its place.
TEST_F(Looks, CopiesHaveTheirOwnBakedLight) {
    camera->Owner().tag = "MainCamera";
    auto& settings = world.Get<RenderSettings>();
    settings.ambientSky = settings.ambientEquator = settings.ambientGround = {0, 0, 0, 1};
    world.Find("Sun")->GetComponent<Light>()->intensity = 0;
    Texture* baked = Plain(kRed, 2);
    baked->SetPixel(1, 0, kGreen), baked->SetPixel(1, 1, kGreen);
    settings.lightmaps.push_back({baked, {}, {}});
    auto* system = world.NewObject("copies")->AddComponent<InstanceObjSystem>();
    system->info = new InstanceObjInfo;
    system->info->groups = {{Box(), Material::Make("KTVM/Scene/Plants"), {-1, 1, 0, 0, 1, 1, 1, 0, 0, 1}, 0}};
    system->info->Complete();
    system->info->objDatas[0].objLightmapUV = {{0, 0, 0.1f, 0.5f}, {0, 0, 0.9f, 0.5f}};
    Shoot();
    auto picture = Look("copies");
    EXPECT_GT(picture.At(66, 45)[0], picture.At(66, 45)[1] + 50);
    EXPECT_GT(picture.At(94, 45)[1], picture.At(94, 45)[0] + 50);
}

TEST_F(Looks, FlaresShowWhileTheirLightIsSeen) {
    camera->Owner().AddComponent<CameraPostProcess>();  // brings the depth picture
    MeshData data;
    AddFace(data, {0, 0, -1}, 0);
    data.colours.assign(4, vec4(1));
    data.uv1.assign(4, {1.5f, 0}), data.uv2.assign(4, vec2(0.4f));
    auto* flare = Paint(kWhite, -1, "SRP/Effect/LensFlare");
    flare->SetVector("_WorldPosRadius", {-2, 2, 5, 0.2f});
    Add("flare", Mesh::Make("flare", data), flare, {0, 1, 0}, vec3(3));
    auto seen = Look("flare");
    Add("wall", Square(), Paint({0.1f, 0.1f, 0.1f, 1}), {-1.5f, 1.5f, 2}, vec3(2));
    auto hidden = Look("flare_hidden");
    Near(seen, 88, 41, {255, 255, 255}, "on the far side of the screen's middle");
    Near(hidden, 88, 41, {0, 0, 0}, "something stands before the light");
}

/// A full-screen step whose shader is missing leaves the picture as it was, with one warning.
TEST_F(Looks, MissingShadersDontHideThePicture) {
    Add("quad", Square(), Paint(kGreen), {0, 1, 0}, vec3(2));
    Shoot();
    CoreUtils::blitMat()->SetShader("No/Such");
    Near(Look("no_blit"), 80, 45, {0, 255, 0}, "copied without the shader");
    Shoot();
    EXPECT_EQ(lines.size(), 1u);
}

TEST_F(Looks, SkinsBendAndChangeTheirShape) {
    MeshData data;
    AddFace(data, {0, 0, -1}, 0);
    data.boneWeights.assign(4, {{0}, {1, 0, 0, 0}});
    for (size_t i = 0; i < 4; ++i)
        if (data.positions[i].x > 0) data.boneWeights[i].bone[0] = 1;
    data.bindPoses.assign(2, mat4(1));
    data.blendShapes.push_back({"tall", std::vector<vec3>(4), {}, {}});
    for (size_t i = 0; i < 4; ++i)
        if (data.positions[i].y > 0) data.blendShapes[0].positions[i] = {0, 1, 0};
    auto* skin = world.NewObject("skin")->AddComponent<SkinnedMeshRenderer>();
    skin->SetMesh(Mesh::Make("skin", data));
    skin->SetSharedMaterial(Paint(kWhite));
    skin->GetTransform().SetPosition({0, 1, 0});
    for (int i = 0; i < 2; ++i) {
        skin->bones.push_back(&world.NewObject("bone")->GetTransform());
        skin->bones[size_t(i)]->SetPosition({i ? 1.0f : 0.0f, 1, 0});
    }
    auto bent = Look("skin");
    Near(bent, 96, 45, {255, 255, 255}, "the right half went with its bone");
    Near(bent, 80, 56, {0, 0, 0}, "not tall yet");
    skin->SetBlendShape(0, 100);
    auto tall = Look("skin_tall");
    Near(tall, 80, 56, {255, 255, 255}, "tall");
    Near(tall, 96, 56, {255, 255, 255}, "tall and bent");
}
}  // namespace
}  // namespace engine
