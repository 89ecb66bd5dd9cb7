/*
 * Draws small scenes with a headless device and compares pixels, whole pictures, draw counts and
 * log lines with what they must be. The fixture owns the world, a camera and a 32 by 32 target
 * with its depth; shaders are written on the spot, so that a colour tells which value reached
 * them. Scene objects go through culling and are then drawn, command buffers are executed
 * directly, and both start from a cleared target with the camera set up. Log lines above Info
 * gather in a list that tests compare with what should be said, and the fixture's end checks the
 * device's error count.
 */
#include <gmock/gmock.h>

#include <glm/gtc/matrix_transform.hpp>

#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/self_updating_texture.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/graphics/sprite_renderer.h"
#include "engine/graphics/trail_renderer.h"
#include "engine/scene/world.h"

namespace engine {
namespace {
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Rgba = std::array<int, 4>;
// These are the bytes as read back from the target. `nothing` is also what the target is cleared
// to, so a pixel that equals it was not drawn on.
constexpr Rgba nothing{0, 0, 0, 0}, red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255},
    white{255, 255, 255, 255};

/// Draws with the driver onto a small target that stores what shaders answer. The camera sees x and y from -1 to 1.
class Pictures : public testing::Test {
protected:
    static constexpr int size = 32;
    // Members are made from top to bottom and destroyed the other way round. The references below
    // need the world, and the context, which is built on the world, has to go before it.
    World world;
    Graphics& graphics = world.Get<Graphics>();
    Rendering& rendering = world.Get<Rendering>();
    RenderSettings& settings = world.Get<RenderSettings>();
    std::vector<std::string> lines;
    // `lines` is destroyed before the world. The destructor therefore takes the listener away
    // first, or a warning logged while the world comes down would be added to a list that is gone.
    int listener = AddLogListener([this](const LogLine& line) {
        if (line.level != LogLevel::Info) lines.push_back(line.text);
    });
    Camera* camera;
    std::unique_ptr<RenderContext> context;
    CullingResults results;
    gpu::Device* device;
    gpu::TextureId target, depth;
    bool instancing = true;

    Pictures() {
        // Open comes first, since `device` points to what it puts in place. The screen is square
        // like the target, so a half height of 1 gives the view the same range in x and in y.
        graphics.Open(gpu::CreateHeadlessDevice(), size, size);
        device = &graphics.Device();
        camera = world.NewObject("camera")->AddComponent<Camera>();
        camera->GetTransform().SetPosition({0, 0, -5});
        camera->orthographic = true, camera->orthographicSize = 1;
        context = std::make_unique<RenderContext>(world);
        target = device->CreateTexture({.width = size, .height = size, .name = "target"});
        depth = device->CreateTexture({.width = size, .height = size, .format = gpu::Format::D24S8, .name = "depth"});
    }
    ~Pictures() override {
        // This holds for every test of the fixture: a call that the device counts as an error
        // fails the test even if the pixels came out right.
        EXPECT_EQ(device->counters.errors, 0u);
        RemoveLogListener(listener);
    }

    /// A material whose pixels are this GLSL expression. `more`: declarations, with `keep` for what vertices hand on.
    Material* Paint(const std::string& color, const std::string& more = "", const std::string& vertex = "",
                    const std::string& state = "cull off\n") {
        // The number keeps names apart, and it shows up in the errors of a shader. `vertex` comes
        // after the usual statements, so it may overwrite `keep` or gl_Position. `more` stands in
        // the shared part that both stages compile; what suits only one of them has to ask for
        // ENG_VERTEX. A given `state` replaces the default, so culling is no longer off unless it
        // says so.
        std::string name = "paint " + std::to_string(++paints);
        graphics.Shaders().Add(
            "shader \"" + name +
                "\"\ninstancing\nproperty _MainTex texture white\nown colors\nkeywords LIGHTMAP_ON\nshared\n#include "
                "\"lighting.glsl\"\n" +
                "VARYING vec2 uv;\nVARYING vec4 keep;\n" + more + "\nend\npass Main\n" + state +
                "vertex\nvoid main() {\nuv = aUv0.xy;\nkeep = aColor;\ngl_Position = ToClip(aPosition);\n" + vertex +
                "\n}\nend\nfragment\nout vec4 color;\nvoid main() { color = " + color + "; }\nend\n",
            name);
        return Material::Make(name);
    }
    int paints = 0;

    /// A square of this width in the x-y plane, whose front looks at the camera.
    static Mesh* Square(float width = 1) {
        MeshData data;
        float h = width / 2;
        // Seen from the camera at z = -5, the corners run clockwise from the lower left, and uv0
        // follows them. Tests that cull backs depend on this order. The diagonal goes from lower
        // left to upper right, so the triangle 0, 1, 2 is the upper left half.
        data.positions = {{-h, -h, 0}, {-h, h, 0}, {h, h, 0}, {h, -h, 0}};
        data.uv0 = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
        data.indices = {0, 1, 2, 0, 2, 3};
        return Mesh::Make("square", data);
    }
    MeshRenderer* Add(Mesh* mesh, Material* material, vec3 place = vec3(0)) {
        auto* renderer = world.NewObject("object")->AddComponent<MeshRenderer>();
        renderer->SetMesh(mesh);
        renderer->SetSharedMaterial(material);
        renderer->GetTransform().SetPosition(place);
        return renderer;
    }
    void Bind() {
        // The target has to be set before the clearing, which works on what is bound. Without it,
        // a test that draws twice would find the first picture under the second.
        device->SetTarget({target, depth});
        device->ClearAll({0, 0, 0, 0});
        context->SetupCamera(*camera);
    }
    void Draw(const char* tag = "Main", uint32_t renderingLayers = ~0u) {
        // Culling is done anew in each call, so a test may move, switch or destroy objects in
        // between. The tag has to be one that the material's pass carries: paints have Main, while
        // the materials that sprites and lines bring along are drawn here with SRPDefaultUnlit.
        context->Cull(CullingParameters::Of(*camera), results);
        Bind();
        DrawingSettings drawing;
        drawing.tags[0] = tag;
        drawing.sorting = Sorting::Opaque;
        drawing.objectData = kLitObjects;
        drawing.instancing = instancing;
        context->DrawRenderers(results, drawing, {.renderingLayers = renderingLayers});
    }
    void Run(const CommandBuffer& buffer) {
        Bind();
        context->Execute(buffer);
    }
    Rgba At(float x, float y, gpu::TextureId of = {}) {
        auto pixels = device->ReadPixels(of ? of : target);
        // Maps -1 to 1 onto 0 to 32 and cuts off the fraction: -0.25 gives 12, 0 gives 16 and 0.9
        // gives 30. A value of 1 would give 32, one past the row, so callers stay below it. Rows
        // count upwards from y = -1, and a pixel takes four bytes.
        auto place = [](float v) { return size_t((v + 1) / 2 * size); };
        const uint8_t* p = &pixels[(place(y) * size + place(x)) * 4];
        return {p[0], p[1], p[2], p[3]};
    }
    std::vector<uint8_t> Picture() { return device->ReadPixels(target); }
    static mat4 Move(float x, float y, vec3 scale = vec3(1)) {
        return glm::scale(glm::translate(mat4(1), vec3(x, y, 0)), scale);
    }
};

// --- renderers -------------------------------------------------------------------------------------------------------

TEST_F(Pictures, SkinsBendAsTheirBakedMeshesDo) {
    MeshData data;
    for (int i = 0; i <= 4; ++i) {  // a strip upwards, its upper half hangs on the second bone
        // The rows lie at -0.8, -0.5, -0.2, 0.1 and 0.4, and the second bone's share grows by a
        // quarter from one to the next. The middle row gets {0.5, 0.5}, so it moves half as far as
        // that bone does.
        float y = -0.8f + float(i) * 0.3f, w = std::clamp(float(i) / 4, 0.0f, 1.0f);
        for (float x : {-0.2f, 0.2f}) {
            data.positions.push_back({x, y, 0});
            data.boneWeights.push_back({{0, 1}, {1 - w, w}});
        }
    }
    // Two triangles join a row to the one above, clockwise like those of Square: i = 0 gives 0, 2,
    // 1 and 1, 2, 3. The last step, i = 6, reaches vertex 9, the last of ten.
    for (uint32_t i = 0; i < 8; i += 2)
        for (uint32_t corner : {0u, 2u, 1u, 1u, 2u, 3u}) data.indices.push_back(i + corner);
    data.boneNames = {"low", "high"};
    data.bindPoses = {mat4(1), mat4(1)};
    BlendShape wide{"wide", {}, {}, {}};
    for (vec3 place : data.positions) wide.positions.push_back({place.x * 2, 0, 0});
    data.blendShapes = {wide};
    auto* root = world.NewObject("root");
    // The two objects carry the names in `boneNames` and are there before the mesh is set. Nothing
    // in this test fills `bones` by hand.
    world.NewObject("low", root);
    auto* high = world.NewObject("high", root);
    auto* skin = world.NewObject("skin", root)->AddComponent<SkinnedMeshRenderer>();
    skin->SetMesh(Mesh::Make("strip", data));
    skin->SetSharedMaterial(Paint("vec4(1)"));
    auto* baked = Mesh::Make("baked");
    auto* still = Add(baked, skin->SharedMaterial());
    // Draws the skin, bakes its present shape into the mesh of the still object, draws that one
    // alone and expects the same bytes. Just one of the two is switched on at a time, or they
    // would cover each other. The picture is handed back so that the next step can show that the
    // shape has changed.
    auto expectSame = [&](const char* what) {
        skin->SetEnabled(true), still->SetEnabled(false);
        Draw();
        auto bent = Picture();
        skin->Bake(*baked);
        skin->SetEnabled(false), still->SetEnabled(true);
        Draw();
        // Two empty pictures would be equal as well. A white pixel counts four times, so 300
        // stands for 75 pixels; the strip at rest covers about 6 by 19.
        EXPECT_GT(std::count(bent.begin(), bent.end(), 255), 300) << what;
        EXPECT_EQ(bent, Picture()) << what;
        return bent;
    };
    auto rest = expectSame("at rest");
    high->GetTransform().SetPosition({0.5f, 0, 0});
    auto bent = expectSame("bent");
    EXPECT_NE(rest, bent);
    skin->SetBlendShape(0, 100);
    EXPECT_NE(bent, expectSame("wider"));
    // Whose bounds are given follows its bones all the same.
    skin->SetLocalBounds({vec3(-9), vec3(9)});
    high->GetTransform().SetPosition({-0.5f, 0, 0});
    EXPECT_NE(bent, expectSame("the other way"));
    // A mirrored figure shows its outside, too.
    skin->SetSharedMaterial(Paint("vec4(1)", "", "", "cull back\n"));
    // The still mesh has a paint without culling and would whiten the pixel by itself. A scale of
    // -1 in x turns the triangles the other way round, so the side that is culled has to change
    // with it.
    still->SetEnabled(false), skin->SetEnabled(true);
    for (float side : {1.0f, -1.0f}) {
        root->GetTransform().SetLocalScale({side, 1, 1});
        Draw();
        EXPECT_EQ(At(0, -0.7f), white) << side;
    }
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, SpritesLinesAndTrailsLieWhereTheyBelong) {
    auto* texture = Texture::Make(2, 1);
    texture->SetPixel(0, 0, {1, 0, 0, 1}), texture->SetPixel(1, 0, {0, 0, 1, 1});
    // At(-0.25, 0) reads a pixel whose middle is at -0.21875, not at the middle of the red texel.
    // A smoothing filter would mix some blue into it.
    texture->SetFilter(gpu::Filter::Point);
    auto* sprite = world.NewObject("sprite")->AddComponent<SpriteRenderer>();
    auto* picture = Sprite::Whole(texture);
    // Two pixels by one at 2 pixels per unit make 1 by 0.5 units, from -0.5 to 0.5 and from -0.25
    // to 0.25. So 0.2 is still inside in y, and 0.7 is outside in x.
    picture->pixelsPerUnit = 2;
    sprite->SetSprite(picture);
    Draw("SRPDefaultUnlit");
    EXPECT_EQ(At(-0.25f, 0), red);
    EXPECT_EQ(At(0.25f, 0.2f), blue);
    EXPECT_EQ(At(0.7f, 0), nothing);
    sprite->SetFlipX(true);
    sprite->SetColor({1, 1, 1, 0.5f});
    Draw("SRPDefaultUnlit");
    // After the flip the blue texel lies on the left. Its 255 at an alpha of 0.5, laid over the
    // empty target, gives 127.5, which is stored as 128.
    EXPECT_EQ(At(-0.25f, 0)[2], 128) << "half of the blue";
    sprite->SetEnabled(false);

    auto* line = world.NewObject("line")->AddComponent<LineRenderer>();
    line->SetPoints({{-1, 0.5f, 0}, {1, 0.5f, 0}});
    // A width of 0.3 around y = 0.5 reaches from 0.35 to 0.65, so the pixel at 0.2 stays empty.
    line->startWidth = line->endWidth = 0.3f;
    line->startColor = line->endColor = {0, 1, 0, 1};
    Draw("SRPDefaultUnlit");
    EXPECT_EQ(At(0, 0.5f), green);
    EXPECT_EQ(At(0, 0.2f), nothing);
    line->SetEnabled(false);

    auto* trail = world.NewObject("trail")->AddComponent<TrailRenderer>();
    trail->startWidth = trail->endWidth = 0.3f;
    trail->startColor = trail->endColor = {1, 0, 0, 1};
    trail->SetSharedMaterial(Paint("keep"));
    // No frame of the world runs here, so the test calls the trail's late step itself after each
    // move. That leaves it the places -1, 0 and 1 to join; the pixel at x = 0 lies on their way.
    for (float x : {-1.0f, 0.0f, 1.0f}) {
        trail->GetTransform().SetPosition({x, -0.5f, 0});
        trail->EachLateFrame(0);
    }
    Draw();
    EXPECT_EQ(At(0, -0.5f), red);
    trail->Clear();
    Draw();
    EXPECT_EQ(At(0, -0.5f), nothing);
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, ShadersGetTheDataOfTheirObject) {
    auto flat = [](Color color) {
        auto* texture = Texture::Make(1, 1, true);
        texture->SetPixel(0, 0, color);
        return texture;
    };
    // The three pictures of a lightmap have three different pure colours, so a shader that is
    // handed the wrong one shows it at once.
    settings.lightmaps.push_back({flat({1, 0, 0, 1}), flat({0, 1, 0, 1}), flat({0, 0, 1, 1})});
    // The first vector counts in every direction, the second with the direction's y. Green is 0.5
    // + 0.5 = 1 from above and 0.5 - 0.5 = 0 from below, while red and blue stay at 0.5, which is
    // 128.
    settings.SetAmbientProbe({vec3(0.5f), vec3(0, 0.5f, 0)});  // 0.5, and more green above than below
    settings.reflectionIntensity = 0.25f;
    // A quarter of a second gives _Time.y = 0.25 and _Time.z, twice the time, 0.5. The sine of
    // 0.25 is 0.247, which is 63 of 255.
    world.clock.time = 0.25;
    auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
    lamp->type = LightType::Point;
    graphics.globals.SetVector("_AdditionalLightsCount", vec4(4));
    struct Case {
        const char* what;
        const char* color;
        Rgba wanted;
    };
    const Case cases[] = {
        {"lightmap", "texture(eng_Lightmap, vec2(0.5))", red},
        {"its directions", "texture(eng_LightmapDirection, vec2(0.5))", green},
        {"shadow mask", "texture(eng_ShadowMask, vec2(0.5))", blue},
        {"its place on the lightmap", "obj_LightmapST", {51, 102, 153, 204}},
        {"probe, from above", "vec4(AmbientLight(vec3(0, 1, 0)), 1)", {128, 255, 128, 255}},
        {"probe, from below", "vec4(AmbientLight(vec3(0, -1, 0)), 1)", {128, 0, 128, 255}},
        {"baked light reaches it", "obj_OcclusionProbe", white},
        {"lights", "vec4(obj_LightIndices.x == 0.0, obj_LightIndices.y < 0.0, 0, 1)", {255, 255, 0, 255}},
        {"ambient light as a mirror sees it", "texture(eng_Reflection, vec3(0, 1, 0))", {128, 255, 128, 255}},
        {"strength of mirrors", "vec4(eng_ReflectionParams.x)", {64, 64, 64, 64}},
        {"the time", "vec4(_Time.y, _Time.z, _SinTime.w, 1)", {64, 128, 63, 255}},
        {"from the world to the object", "vec4((WorldToObjectMatrix() * vec4(0.5, 0, 0, 1)).xyz, 1)", {0, 0, 0, 255}},
    };
    // This text is compiled for both stages. WorldToObjectMatrix is defined just where ENG_VERTEX
    // isn't set, so that the case can call it at the pixels.
    const char* more =
        "uniform vec4 _SinTime;\nuniform sampler2D eng_Lightmap, eng_LightmapDirection, eng_ShadowMask;\n#ifndef "
        "ENG_VERTEX\nmat4 "
        "WorldToObjectMatrix() { return inverse(obj_ObjectToWorld); }\n#endif\n";
    for (auto& c : cases) {
        auto* renderer = Add(Square(), Paint(c.color, more), {0.5f, 0, 0});
        renderer->lightmapIndex = 0;
        // The four numbers times 255 are 51, 102, 153 and 204, so two that are swapped would be
        // noticed.
        renderer->lightmapScaleOffset = {0.2f, 0.4f, 0.6f, 0.8f};
        Draw();
        auto there = At(0.5f, 0);
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(there[i], c.wanted[i], 1) << c.what << ", channel " << i;
        // The squares of all cases lie at the same place and depth. One that stayed would compete
        // with the next for the pixel that is read.
        DestroyNow(&renderer->Owner());
    }
    // A cube of the scene's own takes the ambient light's place.
    settings.reflection = Texture::CubeFromPixels(
        1, {255, 0, 0, 255, 0, 0, 0, 255, 0, 0, 255, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255}, true);
    Add(Square(), Paint("texture(eng_Reflection, vec3(0, 1, 0))"));
    Draw();
    // The faces of a cube go +x, -x, +y and so on. Of the six pixels above, the third is blue, and
    // that is the one seen straight up; red would mean the first face.
    EXPECT_EQ(At(0, 0), blue);
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, MergedDrawsShowWhatSingleOnesDo) {
    // The colour is made from the object's own place, so -0.84 gives 0.08 and 0.84 gives 0.92. An
    // instance that got another one's matrix would have the wrong colour or lie elsewhere.
    auto* material = Paint("vec4(keep.rgb, 1)", "", "keep = vec4(ObjectToWorldMatrix()[3].xy * 0.5 + 0.5, 1.0, 1.0);");
    auto* mesh = Square(0.2f);
    // Seven by seven places, 0.28 apart from -0.84 to 0.84. The squares are 0.2 wide, so they
    // don't touch, and the order of drawing can't change the picture.
    for (int i = 0; i < 49; ++i) Add(mesh, material, {float(i % 7) * 0.28f - 0.84f, float(i / 7) * 0.28f - 0.84f, 0});
    Draw();
    EXPECT_EQ(context->counts.draws, 1u);
    auto merged = Picture();
    instancing = false;
    Draw();
    EXPECT_EQ(context->counts.draws, 49u);
    EXPECT_EQ(merged, Picture());
    // Blue and alpha are 255 in each pixel that was drawn, while red and green stay below. More
    // than 500 such bytes are at least 250 pixels, so the two pictures aren't equal for being
    // empty.
    EXPECT_GT(std::count(merged.begin(), merged.end(), 255), 500);
}

TEST_F(Pictures, EqualObjectsKeepTheirOwnValuesInOneDraw) {
    // Read at the vertices and at the pixels; who has none shows the material's.
    auto* material = Paint("vec4(keep.r, colors.g, 0, 1)", "uniform vec4 colors;", "keep = colors;");
    // Red comes from the vertices by way of `keep`, green is read at the pixel. The middle object
    // has no values of its own and takes both from here, which makes it yellow.
    material->SetVector("colors", vec4(1));
    auto* mesh = Square(0.3f);
    MeshRenderer* all[] = {Add(mesh, material, {-0.6f, 0, 0}), Add(mesh, material), Add(mesh, material, {0.6f, 0, 0})};
    all[0]->Values().SetVector("colors", {1, 0, 0, 0});
    all[2]->Values().SetVector("colors", {0, 1, 0, 0});
    for (bool together : {true, false}) {
        instancing = together;
        Draw();
        EXPECT_EQ(context->counts.draws, together ? 1u : 3u);
        EXPECT_EQ(At(-0.6f, 0), red);
        EXPECT_EQ(At(0, 0), (Rgba{255, 255, 0, 255}));
        EXPECT_EQ(At(0.6f, 0), green);
    }
}

TEST_F(Pictures, ThingsOfOneFrameBringTheirOwnValues) {
    auto* material = Paint("keep", "uniform vec4 colors;", "keep = colors;");
    std::vector<mat4> places;
    PropertyBlock block;
    std::vector<vec4> colors;
    // The whole-number division puts ten things on each of 20 places, from -0.95 to 0.95. Things 0
    // to 99 fill the left ten in red, the others the right ten in blue, so a shifted list of
    // values would show at the ends.
    for (int i = 0; i < 200; ++i) {
        places.push_back(Move(-0.95f + float(i / 10) * 0.1f, 0.5f));
        colors.push_back(i < 100 ? vec4(1, 0, 0, 1) : vec4(0, 0, 1, 1));
    }
    block.values.SetVectors("colors", colors);
    auto* mesh = Square(0.1f);
    // Neither call draws at once. Draw clears the target later and the things still appear, so
    // they are kept until the renderers are drawn.
    rendering.DrawInstanced(*mesh, 0, material, places, &block);
    rendering.DrawNow(*mesh, Paint("vec4(0, 1, 0, 1)"), Move(0, -0.5f));
    Draw();
    EXPECT_EQ(At(-0.94f, 0.5f), red);
    EXPECT_EQ(At(0.95f, 0.5f), blue);
    EXPECT_EQ(At(0, -0.5f), green);
    // The mesh may shrink before it is drawn.
    mesh->data.indices.resize(3), mesh->data.subMeshes.clear();
    // Three indices are left of six, and the ranges made for six were dropped with them. The mesh
    // has to be told after such a change of its data; the next Draw must then pass without a
    // warning.
    mesh->Changed();
    Draw();
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, TheSkyLiesBehindEverything) {
    // The vertex numbers 0, 1 and 2 give the corners (-1, -1), (3, -1) and (-1, 3), a triangle
    // that covers the whole view. With z and w both 1 it lies at the far end of the depth range,
    // so anything drawn before hides it.
    settings.skybox = Paint("vec4(0, 0, 1, 1)", "",
                            "gl_Position = vec4(vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0, 1.0, 1.0);",
                            "cull off\nwrite off\n");
    Add(Square(), Paint("vec4(1, 0, 0, 1)"), {0, 0, 990});
    Draw();
    // The sky comes after the objects and without a new clearing. It relies on the depth they left
    // to fill just what is still free.
    context->DrawSkybox(*camera);
    EXPECT_EQ(At(0, 0), red) << "far away, and still before it";
    EXPECT_EQ(At(0.9f, 0.9f), blue);
}

TEST_F(Pictures, PassesPickOutRenderingLayers) {
    auto* mesh = Square();
    Add(mesh, Paint("vec4(1, 0, 0, 1)"), {-0.5f, 0, 0});
    // The mask 6 has the bits 2 and 4. This object's 4 is among them; the other one keeps its
    // default layer, which isn't. The last Draw lets all bits through and brings it back.
    Add(mesh, Paint("vec4(0, 1, 0, 1)"), {0.5f, 0, 0})->renderingLayers = 4;
    Draw("Main", 6);
    EXPECT_EQ(At(-0.5f, 0), nothing);
    EXPECT_EQ(At(0.5f, 0), green);
    Draw();
    EXPECT_EQ(At(-0.5f, 0), red);
}

TEST_F(Pictures, MeshesJoin) {
    auto* joined = Mesh::Make("joined");
    auto* plain = Square(0.5f);
    auto* colored = Square(0.5f);
    // Just one of the two meshes has colours. The joined one needs an entry for each vertex, so
    // those of the plain mesh have to be filled up with white or the red would slip to the wrong
    // corners.
    colored->data.colours.assign(4, {1, 0, 0, 1});
    joined->Append(*plain, Move(-0.5f, 0));
    // A scale of -1 in x would turn the triangles round, and the paint culls backs. Append has to
    // swap their corners, or this square would vanish.
    joined->Append(*colored, Move(0.5f, 0, {-1, 1, 1}));
    joined->Changed();
    Add(joined, Paint("keep", "", "", "cull back\n"));
    Draw();
    EXPECT_EQ(At(-0.5f, 0), white);
    EXPECT_EQ(At(0.5f, 0), red) << "a mirrored one keeps its front";
    EXPECT_EQ(At(0, 0), nothing);
}

TEST(WorldsOneAfterTheOther, ShareMeshesAndPictures) {
    Mesh* mesh = nullptr;
    Texture* picture = nullptr;
    for (int run = 0; run < 2; ++run) {
        World world;
        auto& device = world.Get<Graphics>().Device();
        // Another number for everything than in the world before.
        for (int i = 0; i < run * 3; ++i) device.CreateTexture({.name = "other"}), device.CreateBuffer({.size = 4});
        // Mesh and picture are made in the first world and used again in the second, whose device
        // knows nothing of them. The second time, three more textures and buffers exist
        // beforehand, so a number remembered from the first device would mean something else.
        if (!mesh) {
            mesh = Mesh::Make("triangle", {.positions = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}}, .indices = {0, 1, 2}});
            picture = Texture::Make(2, 2);
            picture->SetPixel(0, 0, {1, 0, 0, 1});
        }
        EXPECT_TRUE(device.Describe(mesh->Gpu()));
        EXPECT_EQ(device.ReadPixels(picture->Gpu())[0], 255);
    }
}

// --- command buffers -------------------------------------------------------------------------------------------------

TEST_F(Pictures, BuffersDrawMeshesOnceOftenAndIndirectly) {
    auto* mesh = Square(0.1f);
    CommandBuffer buffer("meshes");
    // 200 places in a row; the value of each shows in its colour.
    std::vector<mat4> places;
    std::vector<vec4> colors;
    // Ten instances share each of 20 places. The first hundred are red and end at x = -0.05, the
    // rest are blue, so the pixels at both ends show whether first and last got their own value.
    for (int i = 0; i < 200; ++i) {
        places.push_back(Move(-0.95f + float(i / 10) * 0.1f, 0.5f));
        colors.push_back(i < 100 ? vec4(1, 0, 0, 1) : vec4(0, 0, 1, 1));
    }
    gpu::PropertyTable values;
    values.SetVectors("colors", colors);
    buffer.DrawInstanced(*mesh, 0, Paint("keep", "uniform vec4 colors;", "keep = colors;"), 0, places, &values);
    // A mirrored one shows its front, too.
    auto* front = Paint("vec4(0, 1, 0, 1)", "", "", "cull back\n");
    buffer.DrawMesh(*mesh, Move(-0.5f, 0, {2, 2, 1}), front);
    // The factor -2 mirrors the square, which turns its corners round. As the paint culls backs,
    // it stays visible only if the culled side is chosen for each matrix.
    buffer.DrawMesh(*mesh, Move(0.5f, 0, {-2, 2, 1}), front);
    // The number of instances and their places come from buffers.
    const gpu::IndirectDraw arguments{.count = 6, .instances = 2};
    // Six indices make one square, and two instances are asked for although three points are
    // listed. The third, at (0, -0.5), has to stay empty; it would show if the number came from
    // the list.
    const vec4 points[] = {{-0.5f, -0.5f, 0, 0}, {0.5f, -0.5f, 0, 0}, {0, -0.5f, 0, 0}};
    auto order = device->CreateBuffer({gpu::BufferKind::Indirect, sizeof arguments, false, "arguments"}, &arguments);
    auto list = device->CreateBuffer({gpu::BufferKind::Storage, sizeof points, false, "points"}, points);
    // The list is declared for the vertices alone, where gl_InstanceID picks the point. The square
    // itself lies around the origin, so its corner plus the point is its place.
    auto* scattered = Paint(
        "vec4(1)", "#ifdef ENG_VERTEX\nlayout(std430, binding = 3) readonly buffer points { vec4 point[]; };\n#endif",
        "gl_Position = WorldToClip(aPosition + point[gl_InstanceID].xyz);");
    scattered->values.SetBuffer("points", list);
    buffer.DrawIndirect(*mesh, 0, scattered, 0, order);
    auto expectAll = [&] {
        EXPECT_EQ(At(-0.94f, 0.5f), red);
        EXPECT_EQ(At(-0.3f, 0.5f), red);
        EXPECT_EQ(At(0.3f, 0.5f), blue);
        EXPECT_EQ(At(0.95f, 0.5f), blue) << "the last one";
        EXPECT_EQ(At(-0.5f, 0), green);
        EXPECT_EQ(At(0.5f, 0), green);
        EXPECT_EQ(At(-0.5f, -0.5f), white);
        EXPECT_EQ(At(0.5f, -0.5f), white);
        EXPECT_EQ(At(0, -0.5f), nothing) << "only two";
    };
    Run(buffer);
    expectAll();
    // Executing a buffer doesn't use it up, and the first run must leave nothing behind that
    // changes the second.
    Run(buffer);
    expectAll();
    camera->invertCulling = true;
    // The mirrored projection turns all triangles round, and invertCulling makes up for it. Left
    // and right change places, so the pixel at 0.5 now shows the square that lies at -0.5. Run
    // sets the camera up again, which brings the change into effect.
    camera->SetProjection(glm::scale(mat4(1), vec3(-1, 1, 1)) * camera->Projection());
    Run(buffer);
    EXPECT_EQ(At(0.5f, 0), green) << "a mirror camera sees fronts";
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, BuffersKeepToTargetsViewportsAndValues) {
    // The square of width 2 is stretched to twice the view, so it fills whatever viewport and
    // scissor leave open.
    auto* fill =
        Paint("tint * float(uv.x >= 0.0)", "uniform vec4 tint;", "gl_Position = vec4(aPosition.xy * 2.0, 0.0, 1.0);");
    auto* mesh = Square(2);
    CommandBuffer buffer;
    gpu::TextureDesc small{.width = size, .height = size};
    // A temporary goes by its name, also as a global texture.
    buffer.GetTemporary("scratch", small);
    buffer.SetTarget(gpu::Name("scratch"));
    buffer.ClearTarget(false, true, {0, 0, 1, 1});
    buffer.SetGlobalVector("tint", {1, 0, 0, 1});
    // The clearing to blue came before and reached the whole texture. The viewport leaves the left
    // half and the scissor the lower half, so red gets just the lower left quarter.
    buffer.SetViewport({0, 0, size / 2, size});
    buffer.SetScissor({0, 0, size, size / 2});
    buffer.DrawMesh(*mesh, mat4(1), fill);
    buffer.DisableScissor();
    // Another target brings back the full viewport. With the left half still in force, the pixel
    // at (0.5, -0.5) would be empty instead of blue. The scissor is lifted by its own command.
    buffer.SetTarget(target, depth);
    auto* show = Paint("texture(scratch, uv)", "uniform sampler2D scratch;");
    buffer.DrawMesh(*mesh, mat4(1), show);
    buffer.ReleaseTemporary("scratch");
    Run(buffer);
    EXPECT_EQ(At(-0.5f, -0.5f), red);
    EXPECT_EQ(At(-0.5f, 0.5f), blue) << "outside the scissor";
    EXPECT_EQ(At(0.5f, -0.5f), blue) << "outside the viewport";
    EXPECT_FALSE(graphics.globals.GetTexture("scratch")) << "a released one is no texture any more";

    // View and projection, arrays, numbers and keywords hold for what follows.
    buffer.Clear();
    // The projection adds 0.5 to x, so a square around the origin shows from 0.25 to 0.75. The
    // pixel at -0.5 lies within the camera's view and would be hit if the move went the other way.
    buffer.SetViewProjection(mat4(1), Move(0.5f, 0));
    const vec4 list[] = {{0, 0, 0, 0}, {0, 1, 0, 1}};
    const mat4 matrices[] = {mat4(0), mat4(1)};
    buffer.SetGlobalVectors("list", list);
    buffer.SetGlobalMatrices("matrices", matrices);
    buffer.SetGlobalInt("which", 1);
    buffer.SetGlobalFloat("half_", 0.5f);
    buffer.SetGlobalColor("picked", {0, 0, 0.5f, 1});
    buffer.EnableKeyword("LIGHTMAP_ON");
    // Entry 1 of both lists gives (0, 1, 0, 1), and the factor 0.5 makes it (0, 0.5, 0, 0.5). The
    // keyword adds the other half of alpha; without it, alpha would be 128 instead of 255. Blue is
    // 0.5 in sRGB, which is 0.214 in linear light and so 55.
    buffer.DrawMesh(
        *Square(0.5f), mat4(1),
        Paint("matrices[which] * list[which] * half_ + vec4(0, 0, picked.b, EXTRA)",
              "uniform vec4 list[2]; uniform mat4 matrices[2]; uniform int which; uniform float half_; uniform vec4 "
              "picked;\n#ifdef LIGHTMAP_ON\n#define EXTRA 0.5\n#else\n#define EXTRA 0.0\n#endif"));
    buffer.DisableKeyword("LIGHTMAP_ON");
    Run(buffer);
    EXPECT_EQ(At(0.5f, 0), (Rgba{0, 128, 55, 255})) << "a colour is picked in sRGB and used linear";
    EXPECT_EQ(At(-0.5f, 0), nothing);
    EXPECT_FALSE(graphics.keywords.Has("LIGHTMAP_ON"));
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, BlitsLayThemselvesOverWhatIsThere) {
    auto half = device->CreateTexture({.width = size, .height = size, .name = "half"});
    device->SetTarget({half});
    device->Clear({0, 1, 0, 0.5f});
    // Makes a material with one pass that covers the target with _BlitTex. It takes its number
    // from the same counter as Paint, and `state` brings the blending, if there is any.
    auto pass = [&](const char* state) {
        std::string name = "blit " + std::to_string(++paints);
        graphics.Shaders().Add("shader \"" + name + "\"\npass\ndepth off\nwrite off\ncull off\n" + state +
                                   "vertex\n#include \"full_screen.glsl\"\nvoid main() { FullScreen(); }\nend\n"
                                   "fragment\n#include \"full_screen.glsl\"\nout vec4 color;\nvoid main() { color = "
                                   "texture(_BlitTex, vUv); }\nend\n",
                               name);
        return Material::Make(name);
    };
    CommandBuffer buffer;
    buffer.SetGlobalTexture("_BlitTex", half);
    buffer.SetTarget(target);
    buffer.ClearTarget(false, true, {1, 0, 0, 1});
    // A small viewport is set on purpose: Blit has to cover the whole target all the same, so the
    // pixel that is read lies far outside these 4 by 4.
    buffer.SetViewport({0, 0, 4, 4});
    buffer.Blit(half, target, pass("blend sourcealpha oneminussourcealpha\n"));
    Run(buffer);
    // Green with an alpha of 0.5 over red leaves half of each, about 128. The stored alpha is
    // itself rounded, hence the tolerance of 1.
    auto there = At(0.9f, 0.9f);
    EXPECT_NEAR(there[0], 128, 1) << "the whole target, and the old picture shines through";
    EXPECT_NEAR(there[1], 128, 1);
    // Onto itself: it isn't read.
    buffer.Clear();
    buffer.SetGlobalTexture("_BlitTex", target);
    // A texture that is drawn to must not be read in the same draw. The shader gets plain white in
    // its place, and that is what the target shows.
    buffer.Blit(target, target, pass(""));
    Run(buffer);
    EXPECT_EQ(At(0, 0), white);
    // Without a material: a copy, of a part if one is named, and of depths.
    auto otherDepth = device->CreateTexture(
        {.width = size, .height = size, .format = gpu::Format::D24S8, .filter = gpu::Filter::Point});
    buffer.Clear();
    // The first rectangle is the part that is taken, the second where it goes: 8 by 8 pixels are
    // stretched over the left half. Nothing is blended, so the alpha of 128 arrives as it is.
    buffer.Copy(half, target, {0, 0, 8, 8}, {0, 0, size / 2, size});
    buffer.SetTarget({}, otherDepth);
    buffer.ClearTarget(true, false, {}, 0.25f);
    buffer.Copy(otherDepth, depth);
    Run(buffer);
    EXPECT_EQ(At(-0.5f, 0), (Rgba{0, 255, 0, 128}));
    EXPECT_EQ(At(0.5f, 0), nothing);
    // Draw isn't used here, since it clears the depth that was just copied. At 0.5 the square lies
    // behind the copied 0.25 and must not show; with a cleared depth it would be white.
    device->SetTarget({target, depth});
    Add(Square(2), Paint("vec4(1)", "", "gl_Position.z = 0.0;"));  // depth 0.5
    context->Cull(CullingParameters::Of(*camera), results);
    DrawingSettings drawing;
    drawing.tags[0] = "Main";
    context->DrawRenderers(results, drawing, {});
    EXPECT_EQ(At(0.5f, 0), nothing) << "hidden by the copied depth";
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, ACamerasOwnTargetIsItsPartOfTheScreen) {
    device->SetTarget({graphics.Screen()});
    device->Clear({0, 0, 1, 1});
    camera->viewport = {0.5f, 0, 0.5f, 1};
    // Run isn't used, as it would bind the fixture's own target first. Set up like this, the
    // camera draws on the screen, and TargetId::Camera stands for its right half there.
    context->SetupCamera(*camera);
    CommandBuffer buffer;
    buffer.SetTarget(TargetId::Camera());
    buffer.ClearTarget(true, true, {0, 1, 0, 1});
    // The square lies in the middle of the camera's view. That view fills the right half, so its
    // middle is x = 0.5 on the screen.
    buffer.DrawMesh(*Square(0.5f), mat4(1), Paint("vec4(1, 0, 0, 1)"));
    context->Execute(buffer);
    EXPECT_EQ(At(-0.5f, 0, graphics.Screen()), blue) << "another camera's part";
    EXPECT_EQ(At(0.5f, 0.9f, graphics.Screen()), green);
    EXPECT_EQ(At(0.5f, 0, graphics.Screen()), red);
}

TEST_F(Pictures, ComputeProgramsWorkOnTexturesByName) {
    graphics.Shaders().Add(R"(shader "turn"
pass
compute
layout(local_size_x = 8, local_size_y = 8) in;
layout(rgba8, binding = 0) readonly uniform image2D Input;
layout(rgba8, binding = 1) writeonly uniform image2D Result;
void main() { ivec2 p = ivec2(gl_GlobalInvocationID.xy); imageStore(Result, p, imageLoad(Input, p).gbra); }
end)",
                           "turn");
    auto* turn = Material::Make("turn");
    // Level 3 is read below, so the texture has to have its smaller levels; at 32 pixels, that one
    // is 4 by 4.
    auto picture = device->CreateTexture({.width = size, .height = size, .levels = 0, .name = "picture"});
    device->SetTarget({picture});
    device->Clear({1, 0, 0, 1});
    CommandBuffer buffer;
    buffer.SetGlobalTexture("Input", picture);
    buffer.SetGlobalTexture("Result", picture);
    // Four groups of 8 in each direction cover the 32 pixels. Input and Result are the same
    // picture, which works because each step reads just the pixel that it then writes. The order
    // gbra turns (1, 0, 0, 1) into (0, 0, 1, 1).
    buffer.Dispatch(turn, 0, size / 8, size / 8, 1);
    Run(buffer);
    EXPECT_EQ(At(0, 0, picture), blue);
    EXPECT_EQ(device->ReadPixels(picture, {{}, 0, 3})[2], 255) << "smaller levels follow";
    // A missing texture doesn't fall back on another one.
    buffer.Clear();
    // No texture has this name. If the earlier Result were still used, the picture would be turned
    // once more, and blue would become green.
    buffer.SetGlobalTexture("Result", gpu::Name("gone"));
    buffer.Dispatch(turn, 0, size / 8, size / 8, 1);
    Run(buffer);
    EXPECT_EQ(At(0, 0, picture), blue);
    EXPECT_THAT(lines, IsEmpty());
    // A pass that draws computes nothing, and the other way round; each is said once.
    buffer.Clear();
    buffer.Dispatch(Paint("vec4(1)"), 0, 1, 1, 1);
    buffer.Blit(picture, target, turn);
    // Two runs with two mistakes each would give four lines if the complaints weren't remembered.
    Run(buffer), Run(buffer);
    EXPECT_THAT(lines, ElementsAre(HasSubstr("draws and can't compute"), HasSubstr("computes and can't draw")));
}

TEST_F(Pictures, TexturesGoOnFromWhatTheyShowed) {
    auto* trodden = SelfUpdatingTexture::Make("trodden", size, size, Material::Make("KTVM/Scene/LocalWind"));
    trodden->material->SetVector("_LocalWindDirection", {1, 0.5f, 0, 1});
    gpu::TextureId id = trodden->Gpu();
    EXPECT_EQ(At(0, 0, id), nothing);
    // An object stands in the upper left quarter, then is gone.
    trodden->zones = {{.pass = 0}, {.center = vec2(0.25f), .size = vec2(0.25f), .pass = 1}};
    Bind();
    trodden->Update();
    // Zones are measured from 0 to 1, with y from the top. A centre of 0.25 and a size of 0.25
    // reach from 0.125 to 0.375, which is -0.75 to -0.25 here, so -0.9 is outside. The colour is
    // the wind's direction: 1, 0.5, 0, 1.
    EXPECT_EQ(At(-0.5f, 0.5f, id), (Rgba{255, 128, 0, 255}));
    EXPECT_EQ(At(-0.5f, -0.5f, id), nothing);
    EXPECT_EQ(At(-0.9f, 0.5f, id), nothing) << "beside him";
    // Update draws into textures of its own and has to put back the target that Bind had set, or
    // whatever is drawn next would land in the wrong place.
    EXPECT_EQ(device->CurrentTarget(), (gpu::Target{target, depth}));
    trodden->zones.pop_back();
    // With the second zone gone, just pass 0 runs. It takes a fixed 5.1 of 255 each time, which
    // leaves 204 after ten. A fiftieth of what is left would end at 208, beyond the tolerance.
    for (int i = 0; i < 10; ++i) trodden->Update();
    EXPECT_NEAR(At(-0.5f, 0.5f, id)[3], 204, 2) << "ten times a fiftieth of it";
    EXPECT_EQ(trodden->Gpu(), id) << "whoever reads it need not ask again";
    // A zone reads what the last one drew, unless that one kept it back.
    auto* count = Paint("vec4(texelFetch(_SelfTexture2D, ivec2(0), 0).r + 0.2)", "uniform sampler2D _SelfTexture2D;",
                        "gl_Position = vec4(vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0, 0.0, 1.0);");
    // Each zone writes the red it reads plus 0.2. With the swap, the second one reads 0.2 and
    // writes 0.4, which is 102. Without it, both read 0, and the result is 0.2, which is 51.
    for (bool swap : {true, false}) {
        auto* texture = SelfUpdatingTexture::Make("count", 4, 4, count);
        texture->zones = {{.swap = swap}, {}};
        texture->Update();
        EXPECT_EQ(device->ReadPixels(texture->Gpu())[0], swap ? 102 : 51);
    }
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pictures, ACameraDrawnOutOfTurnLeavesViewAndTargetAlone) {
    world.Frame(0.02);  // the pipeline sets everything up
    Bind();
    auto& globals = graphics.globals;
    // No camera would come up with these numbers, so they show whether Render put back what was
    // there before or worked it out again.
    globals.SetVector("_ScreenParams", {1, 2, 3, 4});
    mat4 before = globals.GetMatrix("eng_ViewProjection");
    auto* other = world.NewObject("other")->AddComponent<Camera>();
    // Away from the first camera, this one has another view matrix. At the same place, an
    // overwritten one could go unnoticed.
    other->GetTransform().SetPosition({9, 9, 9});
    other->afterRender.Add([&](Camera*) { globals.SetFloat("_Told", 1); });
    other->Render();
    EXPECT_EQ(globals.GetMatrix("eng_ViewProjection"), before);
    EXPECT_EQ(globals.GetVector("_ScreenParams"), vec4(1, 2, 3, 4));
    EXPECT_EQ(globals.GetFloat("_Told"), 1) << "what its parts publish stays";
    EXPECT_EQ(device->CurrentTarget(), (gpu::Target{target, depth}));
    EXPECT_EQ(device->Viewport(), (gpu::Rect{0, 0, size, size}));
}

// --- what can't be ---------------------------------------------------------------------------------------------------

TEST_F(Pictures, BrokenThingsShowAStandInAndAreSaidOnce) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    // Spoils a copy of a sound square, so each case differs from a working mesh in just one
    // respect, and hands it on under a name that the messages can be searched for.
    auto mesh = [&](auto&& spoil) {
        MeshData data = Square()->data;
        spoil(data);
        return Mesh::Make("spoilt", data);
    };
    auto* paint = Paint("vec4(0, 1, 0, 1)");
    struct Case {
        const char* what;
        std::function<void()> make;
        std::vector<const char*> said;
        Rgba seen;
    };
    // The cases run in this order, and one message depends on it: `paint` is number 1, so the
    // shader that doesn't compile is "paint 2". A case placed before it that calls Paint would
    // shift the number.
    const Case cases[] = {
        {"an index beyond the vertices",
         [&] { Add(mesh([](MeshData& d) { d.indices = {0, 1, 2, 0, 2, 99}; }), paint); },
         {"spoilt", "1 triangles have corners beyond the 4 vertices"},
         green},
        {"a vertex without a place",
         [&] { Add(mesh([](MeshData& d) { d.positions[3].x = nan; }), paint); },
         {"1 of 4 vertices have no numbers for a place"},
         green},
        {"half a list",
         [&] { Add(mesh([](MeshData& d) { d.uv0.resize(1); }), paint); },
         {"1 texture coordinates for 4 vertices"},
         green},
        {"a bone beyond the last",
         [&] {
             // All four vertices name bone 60000 where there is just one, hence the 4 in the
             // message. The mesh still has to show at its place.
             auto* skin = world.NewObject("skin")->AddComponent<SkinnedMeshRenderer>();
             skin->SetMesh(mesh([](MeshData& d) {
                 d.bindPoses = {mat4(1)}, d.boneNames = {"skin"};
                 d.boneWeights.assign(4, {{60000}, {1}});
             }));
             skin->SetSharedMaterial(paint);
             skin->bones = {&skin->GetTransform()};
         },
         {"4 weights are for bones beyond the first 1"},
         green},
        {"an object without a place",
         [&] {
             Add(Square(), paint, {nan, 0, 0});
         },
         {"its place or size is no number"},
         nothing},
        {"a shader that doesn't compile",
         [&] { Add(Square(), Paint("\n\nnonsense")); },
         {"is drawn in magenta", "paint 2:", "nonsense"},
         {255, 0, 255, 255}},
        {"a shader that isn't there",
         [&] { Add(Square(), Material::Make("Test/Gone")); },
         {"there is no shader \"Test/Gone\""},
         {255, 0, 255, 255}},
        {"a picture that isn't there",
         [&] {
             // The material is read from text whose second line names the picture, so the message
             // has to point to wall.mat:2. The property's default, white, is what the shader then
             // gets.
             std::string shader = Paint("texture(_MainTex, uv)", "uniform sampler2D _MainTex;")->ShaderName();
             Json json =
                 Json::Parse("{\"shader\": \"" + shader + "\",\n\"values\": {\"_MainTex\": \"gone.png\"}}", "wall.mat");
             Add(Square(), Material::FromJson(json, "wall.mat"));
         },
         {"wall.mat:2: there is no picture \"gone.png\""},
         white},
        {"a huge picture",
         [&] {
             auto* material = Paint("texture(_MainTex, uv)", "uniform sampler2D _MainTex;");
             material->SetTexture("_MainTex", Texture::Make(1 << 20, 1 << 20));
             Add(Square(), material);
         },
         {"no picture has 1048576 x 1048576 pixels"},
         white},
    };
    for (auto& c : cases) {
        lines.clear();
        c.make();
        for (int i = 0; i < 3; ++i) {
            // Passes are looked for by their tags; the stand-in has the usual one.
            Draw(c.seen[0] && c.seen[2] && !c.seen[1] && std::string(c.what) == "a shader that isn't there"
                     ? "UniversalForward"
                     : "Main");
            // The point lies in the upper left triangle, 0, 1, 2. The two cases that spoil a
            // corner of the other triangle leave this one whole, so it must still be drawn.
            EXPECT_EQ(At(-0.2f, 0.2f), c.seen) << c.what;
        }
        // Three draws have met the same trouble by now, and it must have been said a single time.
        // More lines would mean a message per draw.
        EXPECT_EQ(lines.size(), 1u) << c.what << testing::PrintToString(lines);
        for (auto* part : c.said) EXPECT_THAT(lines, testing::Contains(HasSubstr(part))) << c.what;
        // The loop goes over a copy, because destroying an object changes the list of renderers.
        // Entries may be empty, so they are checked. What is left would cover the next case.
        for (auto* renderer : std::vector(rendering.Renderers()))
            if (renderer) DestroyNow(&renderer->Owner());
    }

    // Lights without sound numbers light nothing, and shadows stay.
    lines.clear();
    for (float range : {0.0f, -5.0f, nan, 4.0f}) {
        auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
        lamp->type = LightType::Point, lamp->range = range;
    }
    world.NewObject("dark star")->AddComponent<Light>()->intensity = nan;
    Draw(), Draw();
    // Just the lamp with a range of 4 is left. The ranges 0, -5 and NaN and the star without a
    // sound intensity make the four lines, said once although two pictures were drawn. The size is
    // asserted first, since the next line reads entry 0.
    ASSERT_EQ(results.lights.size(), 1u);
    EXPECT_EQ(results.lights[0].range, 4);
    EXPECT_EQ(lines.size(), 4u) << testing::PrintToString(lines);

    // Targets that no driver makes are left out.
    lines.clear();
    CommandBuffer buffer;
    // The commands up to the release all rest on this texture. Without it they have to pass
    // quietly: the two runs together give the one line about its size, and the device counts no
    // error.
    buffer.GetTemporary("vast", {.width = 1 << 20, .height = 4});
    buffer.SetTarget(gpu::Name("vast"));
    buffer.ClearTarget(true, true);
    buffer.DrawMesh(*Square(), mat4(1), paint);
    buffer.ReleaseTemporary("vast");
    Run(buffer), Run(buffer);
    EXPECT_THAT(lines, ElementsAre(HasSubstr("no texture \"vast\" of 1048576 x 4")));
}
}  // namespace
}  // namespace engine
