/*
 * Renders small scenes through the pipeline and judges what comes out. One test reads exact
 * numbers from a float target; the others mostly compare two pictures, with and without the thing
 * in question, and ask for a least amount of difference. The fixture supplies camera, sun and
 * helpers. Within a test, scene, globals and keywords carry over from one picture to the next, so
 * the order of steps matters. Each test ends by checking that lines is empty.
 */
#include <cmath>
#include <filesystem>

#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "render/pipeline/character_shadow_caster.h"
#include "render_test.h"
#include "support/game_files.h"
#include "support/temporary_folder.h"

/// What the pipeline and shaders know of each other: values, keywords, and full-screen shaders by name.
/// KEEP_PICTURES=FOLDER keeps what they look like.
namespace engine {
namespace {

class Contract : public RenderTest {
protected:
    Camera* camera = AddCamera("camera");
    Light* sun = AddSun();
    Contract() {
        // The camera looks along +z and sees from 0.5 to 50 ahead. The matrices and depth values
        // expected in EveryValueReachesTheShaders are worked out from these numbers, so they have
        // to change together.
        camera->GetTransform().SetPosition({0, 1, -5});
        camera->nearPlane = 0.5f, camera->farPlane = 50;
    }
    // The name is used only for a kept file; comparisons work on the returned picture.
    image::Picture Look(const std::string& name) {
        auto picture = Shoot();
        if (auto* folder = std::getenv("KEEP_PICTURES")) picture.Save(Print("{}/{}.png", folder, name));
        return picture;
    }
    // One colour all over, so what a shader reads from it doesn't depend on texture coordinates.
    static Texture* Plain(Color color, int size = 4) {
        auto* texture = Texture::Make(size, size, true);
        for (int i = 0; i < size * size; ++i) texture->SetPixel(i % size, i / size, color);
        return texture;
    }
};

/// A shader writes each value into a texture of floats, from where it is read.
TEST_F(Contract, EveryValueReachesTheShaders) {
    // At half scale the camera draws 128 x 16 pixels for a target of 256 x 32. That tells
    // _ScreenParams from _ScaledScreenParams and makes each drawn pixel two wide in the result.
    asset->renderScale = 0.5f;
    asset->shadowDistance = 20;
    auto& settings = world.Get<RenderSettings>();
    // Anything but 1 shows whether the intensity is multiplied into _GlossyEnvironmentColor.
    settings.reflectionIntensity = 0.5f;
    // Asks for the copy behind _CameraOpaqueTexture. It is sampled at x = 0.05, left of the box,
    // where the red background shows.
    camera->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    camera->background = {1, 0, 0, 1};
    sun->shadowStrength = 0.8f, sun->intensity = 2;
    Add("box", Box(), Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR"), {0, 1, 0}, vec3(3));
    auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
    // Half of these, 30 and 20 degrees, are the angles whose cosines go into k below.
    lamp->type = LightType::Spot, lamp->spotAngle = 60, lamp->innerSpotAngle = 40, lamp->occlusionChannel = 2;
    lamp->color = {0, 1, 0, 1};
    lamp->GetTransform().SetPosition({1, 2, 3});
    auto* caster = world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
    // The caster stands at the origin, so a point 5 ahead is halfway between near and far and must
    // land at depth 0.5 in its map.
    caster->near = 0, caster->far = 10;

    // A row of the table: declared goes behind "uniform highp", code must be an expression of type
    // vec4, and wanted holds the four numbers it should give. Shorter values are therefore padded.
    // Where a number isn't fixed by the scene, a relation is checked instead, as with
    // eng_DeltaTime.z * eng_DeltaTime.w, which must be 1.
    struct Value {
        std::string declared, code;
        vec4 wanted;
    };
    constexpr int kWidth = 256;  // four pixels for each value
    // The clock's time in the frame that is read, reached below by setting 19.98 and stepping
    // 0.02.
    const float t = 20;
    // The second point lies 3 in front of the first; the view matrices and their inverses are
    // tried on it.
    const vec3 eye(0, 1, -5), ahead(0, 1, -2);
    vec3 glossy = settings.AmbientProbe()[0] * 0.5f;
    // The setting is an sRGB colour, but the shader is to receive it linear.
    vec4 shade = ColorUtils::SrgbToLinear(
        {settings.subtractiveShadowColor.r, settings.subtractiveShadowColor.g, settings.subtractiveShadowColor.b, 1});
    // Shaders get the direction towards the light, the reverse of where it shines. Its w is 0 for
    // a direction, while the lamp's position below has 1.
    vec3 towards = -sun->GetTransform().Forward();
    auto part = [](float x) { return std::sin(x); };
    // Scales the soft rim of the spot: cosine * k - cos(30) * k is 0 at the outer half angle and 1
    // at the inner one. With k about 13.57 and the offset about -11.76, cos(20) = 0.9397 gives
    // 12.76 - 11.76 = 1.
    float k = 1 / (std::cos(glm::radians(20.0f)) - std::cos(glm::radians(30.0f)));
    // _ZBufferParams follows from far / near = 50 / 0.5 = 100: first 1 - 100 and 100, then both
    // divided by 50, so -1.98 and 2. Matrices are tried on points with known answers: (0, 1, 45)
    // is 50 ahead of the camera, on the far plane, so clip z and w are both 50. eng_WorldToCamera
    // counts ahead as positive and eng_View as negative, hence 3 and -3 for the same point.
    const std::vector<Value> values{
        {"vec4 _Time", "_Time", {t / 20, t, 2 * t, 3 * t}},
        {"vec4 _SinTime", "_SinTime", {part(t / 8), part(t / 4), part(t / 2), part(t)}},
        {"vec4 _CosTime", "_CosTime", {std::cos(t / 8), std::cos(t / 4), std::cos(t / 2), std::cos(t)}},
        {"vec4 _TimeParameters", "_TimeParameters", {t, std::sin(t), std::cos(t), 0}},
        {"vec4 eng_DeltaTime", "vec4(eng_DeltaTime.xy, eng_DeltaTime.z * eng_DeltaTime.w, 0.0)", {0.02f, 50, 1, 0}},
        {"vec4 _GlossyEnvironmentColor", "_GlossyEnvironmentColor", vec4(glossy, 1)},
        {"vec4 _SubtractiveShadowColor", "_SubtractiveShadowColor", shade},
        {"vec4 _ScreenParams", "_ScreenParams", {kWidth, 32, 1 + 1.0f / kWidth, 1 + 1.0f / 32}},
        {"vec4 _ScaledScreenParams", "_ScaledScreenParams", {kWidth / 2, 16, 1 + 2.0f / kWidth, 1 + 1.0f / 16}},
        {"vec3 _WorldSpaceCameraPos", "vec4(_WorldSpaceCameraPos, 0.0)", vec4(eye, 0)},
        {"vec4 _ZBufferParams", "_ZBufferParams", {1 - 100, 100, -99 / 50.0f, 2}},
        {"vec4 _ProjectionParams", "_ProjectionParams", {1, 0.5f, 50, 0.02f}},
        {"vec4 eng_OrthoParams", "eng_OrthoParams.yzww", {5, 0, 0, 0}},
        {"mat4 eng_WorldToCamera", "eng_WorldToCamera * vec4(0.0, 1.0, -2.0, 1.0)", {0, 0, 3, 1}},
        {"mat4 eng_CameraToWorld", "eng_CameraToWorld * vec4(0.0, 0.0, 3.0, 1.0)", vec4(ahead, 1)},
        {"mat4 eng_View", "eng_View * vec4(0.0, 1.0, -2.0, 1.0)", {0, 0, -3, 1}},
        {"mat4 eng_Projection", "eng_Projection * vec4(0.0, 0.0, -50.0, 1.0)", {0, 0, 50, 50}},
        {"mat4 eng_ViewProjection", "eng_ViewProjection * vec4(0.0, 1.0, 45.0, 1.0)", {0, 0, 50, 50}},
        {"mat4 eng_InverseView", "eng_InverseView * vec4(0.0, 0.0, -3.0, 1.0)", vec4(ahead, 1)},
        {"mat4 eng_InverseProjection", "eng_InverseProjection * vec4(0.0, 0.0, 50.0, 50.0)", {0, 0, -50, 1}},
        {"mat4 eng_InverseViewProjection", "eng_InverseViewProjection * vec4(0.0, 0.0, 50.0, 50.0)", {0, 1, 45, 1}},
        {"vec4 _MainLightPosition", "_MainLightPosition", vec4(towards, 0)},
        {"vec4 _MainLightColor", "_MainLightColor", vec4(2, 2, 2, 2)},
        {"vec4 _LightDirection", "_LightDirection", vec4(towards, 0)},
        {"vec4 _MainLightShadowParams", "_MainLightShadowParams", {0.8f, 1, 0, 0}},
        {"vec4 _AdditionalLightsCount", "_AdditionalLightsCount", {4, 0, 0, 0}},
        {"vec4 _AdditionalLightsPosition[32]", "_AdditionalLightsPosition[0]", {1, 2, 3, 1}},
        {"vec4 _AdditionalLightsColor[32]", "vec4(_AdditionalLightsColor[0].rgb, 0.0)", {0, 1, 0, 0}},
        {"vec4 _AdditionalLightsAttenuation[32]",
         "_AdditionalLightsAttenuation[0]",
         {0.01f, 1 / 0.36f, k, -std::cos(glm::radians(30.0f)) * k}},
        {"vec4 _AdditionalLightsSpotDir[32]", "_AdditionalLightsSpotDir[0]", {0, 0, -1, 0}},
        {"vec4 _AdditionalLightsOcclusionProbes[32]", "_AdditionalLightsOcclusionProbes[0]", {2, 0, -1, -1}},
        {"vec4 _CascadeShadowSplitSpheres0", "vec4(_CascadeShadowSplitSpheres0.xy, 0.0, 0.0)", {0, 1, 0, 0}},
        {"vec4 _CascadeShadowSplitSphereRadii",
         "_CascadeShadowSplitSphereRadii / vec4(_CascadeShadowSplitSpheres0.w * _CascadeShadowSplitSpheres0.w, 1, 1, "
         "1)",
         {1, 0, 0, 0}},
        {"mat4 _MainLightWorldToShadow[5]",
         "_MainLightWorldToShadow[0] * vec4(_CascadeShadowSplitSpheres0.xyz, 1.0) * vec4(1, 1, 0, 1)",
         {0.5f, 0.5f, 0, 1}},
        {"vec4 _MainLightShadowmapSize", "_MainLightShadowmapSize", {1 / 1024.0f, 1 / 1024.0f, 1024, 1024}},
        {"vec4 _MainLightShadowOffset0", "_MainLightShadowOffset0 * 2048.0", {-1, -1, 0, 0}},
        {"vec4 _MainLightShadowOffset1", "_MainLightShadowOffset1 * 2048.0", {1, -1, 0, 0}},
        {"vec4 _MainLightShadowOffset2", "_MainLightShadowOffset2 * 2048.0", {-1, 1, 0, 0}},
        {"vec4 _MainLightShadowOffset3", "_MainLightShadowOffset3 * 2048.0", {1, 1, 0, 0}},
        {"vec4 _ShadowBias",
         "vec4(_ShadowBias.y / _ShadowBias.x, step(_ShadowBias.x, 0.0), 0.0, 0.0)",
         {0.6f, 1, 0, 0}},
        {"vec4 _CharacterShadowMapSize", "_CharacterShadowMapSize", {1 / 1024.0f, 1 / 1024.0f, 1024, 1024}},
        {"mat4 _WorldToCharacterLight", "_WorldToCharacterLight * vec4(0.0, 0.0, 5.0, 1.0)", {0.5f, 0.5f, 0.5f, 1}},
        // The box stands in the middle of both maps: the far side lies in its shadow, the near side doesn't.
        {"sampler2DShadow _MainLightShadowmapTexture",
         "vec4(texture(_MainLightShadowmapTexture, (_MainLightWorldToShadow[0] * vec4(0.0, 1.0, 0.0, 1.0)).xyz), "
         "texture(_MainLightShadowmapTexture, vec3(0.5, 0.5, 0.0)), 0.0, 0.0)",
         {0, 1, 0, 0}},
        {"sampler2DShadow _CharacterShadowMap",
         "vec4(texture(_CharacterShadowMap, vec3(0.5, 0.5, 0.9)), texture(_CharacterShadowMap, vec3(0.5, 0.5, 0.0)), "
         "0.0, 0.0)",
         {0, 1, 0, 0}},
        {"sampler2D _CameraOpaqueTexture", "texture(_CameraOpaqueTexture, vec2(0.05, 0.5))", {1, 0, 0, 1}},
        {"sampler2D _CameraDepthTexture", "vec4(texture(_CameraDepthTexture, vec2(0.05, 0.5)).r)", vec4(1)},
    };
    int count = int(values.size());
    // At four pixels a value, 64 values fit; a longer table needs a larger kWidth, which the
    // expected screen sizes then follow.
    ASSERT_LE(count * 4, kWidth);

    // The vertex stage leaves out every matrix and doubles the square's corners, so it covers the
    // whole screen wherever it stands. With depth test and culling off, neither the box nor the
    // side it faces can hide it.
    std::string text =
        "shader \"Test/Values\"\nqueue 3000\npass UniversalForward\ndepth off\nwrite off\ncull off\nvertex\n"
        "layout(location = 0) in vec3 aPosition;\n"
        "void main() { gl_Position = vec4(aPosition.xy * 2.0, 0.0, 1.0); }\nend\nfragment\n";
    for (auto& value : values) text += Print("uniform highp {};\n", value.declared);
    // A value owns two drawn pixels, which half scale widens to four in the target: value 3 is
    // drawn at x = 6 and 7 and arrives at 12 to 15. Pixels behind the last value keep -1.
    text += "out vec4 color;\nvoid main() {\n    int which = int(gl_FragCoord.x) / 2;\n    color = vec4(-1.0);\n";
    for (int i = 0; i < count; ++i) text += Print("    if (which == {}) color = {};\n", i, values[size_t(i)].code);
    // Has to happen before the material below asks for the shader by name.
    graphics.Shaders().Add(text + "}\nend\n", "values.shader");
    Add("values", Square(), Material::Make("Test/Values"), {0, 1, 5});
    // Floats, because the values go below 0 and up to 1024, which 8-bit colours can't hold.
    auto* target =
        Texture::MakeTarget({.width = kWidth, .height = 32, .format = gpu::Format::RGBA32F, .name = "values"});
    camera->target = target;
    world.Frame(0.02);
    // One step short of t, so that the next frame, the one that is read, runs at exactly t with a
    // delta of 0.02.
    world.clock.time = t - 0.02;
    world.Frame(0.02);
    // A single row from the middle of the 32, four floats to a pixel.
    auto floats = graphics.Device().ReadFloats(target->Gpu(), {{0, 16, kWidth, 1}});
    ASSERT_EQ(floats.size(), size_t(kWidth) * 4);
    for (int i = 0; i < count; ++i) {
        auto& wanted = values[size_t(i)].wanted;
        // Reads the second of the value's four pixels: for value 3 that is pixel 13, floats 52 to
        // 55. The tolerance grows with the number, from 0.002 for anything up to 1 to about 2 for
        // 1024.
        for (int c = 0; c < 4; ++c)
            EXPECT_NEAR(floats[size_t(i * 4 + 1) * 4 + size_t(c)], wanted[c],
                        0.002f * std::max(1.0f, std::abs(wanted[c])))
                << values[size_t(i)].declared << ", part " << c;
    }
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// A box in a shader's look, once with a keyword and once without.
TEST_F(Contract, EachKeywordShows) {
    graphics.Device().Forgo(&gpu::Capabilities::targetDepth);  // soft edges by the copy, at the end
    camera->Owner().AddComponent<CameraPostProcess>();
    auto& settings = world.Get<RenderSettings>();
    // The only lightmap, so index 0; the box uses it when its lightmapIndex says so.
    settings.lightmaps.push_back({Plain({0.5f, 0.2f, 0.1f, 1}), nullptr, Plain({0, 0, 0, 0})});
    // Cuts through the box just behind its middle, so that there are edges where two surfaces
    // meet.
    Add("wall", Square(), Paint({0.5f, 0.5f, 0.5f, 1}), {0, 1, 0.1f}, vec3(3));
    auto* box = Add("box", Box(), nullptr, {0, 1, 0}, vec3(2));
    box->GetTransform().SetEuler({0, 30, 0});
    auto& globals = graphics.globals;
    // Switches a keyword for all that is drawn, not for one material.
    auto on = [&](const char* keyword) { graphics.keywords.Set(keyword, true); };
    struct Case {
        const char *keyword, *shader;
        std::function<void(Material&)> set;  // in both pictures
        // True where the keyword is switched in graphics; otherwise the box's material gets it,
        // except for LIGHTMAP_ON.
        bool global = false;
    };
    auto nothing = [](Material&) {};
    // LIGHTMAP_ON must stay last: it leaves the box with lightmapIndex 0 and a SimplePBR material,
    // and the baked pictures after the loop build on both.
    const Case cases[] = {
        {"HIGH_LIGHT_ON", "Kalvo/Standard/SimplePBR", nothing},
        {"ALPHA_TEST_ON", "Kalvo/Standard/SimplePBR",
         [](Material& m) {
             m.SetColor("_Color", {1, 1, 1, 0.2f});
         }},
        {"ALPHA_TEST_ON", "Kalvo/Standard/Unlit",
         [](Material& m) {
             m.SetColor("_Color", {1, 1, 1, 0.2f});
         }},
        {"_RIMEFFECT_ON", "SRP/Charactor/PBR", nothing},
        {"_XRAY_ON", "SRP/Charactor/PBR", nothing},
        {"_STONEEFFECT_ON", "SRP/Charactor/PBR",
         [](Material& m) {
             m.SetColor("_Color", {1, 0, 0, 1}), m.SetVector("_DissolveParam", {1, 0, 0, 0});
         }},
        {"_BURNEFFECT_ON", "SRP/Charactor/PBR", [](Material& m) { m.SetFloat("_Dissolve", 0.5f); }},
        {"_DISSOLVEEFFECT_ON", "SRP/Charactor/PBR", [](Material& m) { m.SetFloat("_DissolvePower", 0.2f); }},
        {"_FACIAL_ON", "SRP/Charactor/Face",
         [](Material& m) {
             m.SetTexture("_FacialMask0", Plain({1, 0, 0, 1})), m.SetColor("_FacialMask0RColor", {1, 0, 0, 1});
         }},
        {"_FACIALTOUCHMASK_ON", "SRP/Charactor/Face",
         [](Material& m) {
             m.SetTexture("_FacialTouchMask", Plain({0.5f, 0, 0, 1})),
                 m.SetVector("_FacialTouchParams", {0.2f, 0.8f, 1, 0});
         }},
        {"_DARKWORLD_ON", "SRP/Charactor/PBR",
         [&](Material& m) {
             m.SetVector("_PlayerPos", {0, 1, -9, 0.2f}), globals.SetFloat("_DarkWorldScale", 1);
         },
         true},
        {"POINT_LIGHT_ON", "Kalvo/Standard/SimplePBR",
         [&](Material&) {
             globals.SetVector("_PointLightPos", {0, 1, -3, 0}), globals.SetVector("_PointLightColor", {1, 0.5f, 0, 1});
             globals.SetFloat("_PointLightAtten", 0.2f);
         },
         true},
        {"SOFT_EDGE", "SRP/Effect/Standard",
         [](Material& m) {
             m.SetColor("_TintColor", {0.4f, 0, 0, 1});
         },
         true},
        {"LIGHTMAP_ON", "Kalvo/Standard/SimplePBR", nothing},
    };
    for (auto& c : cases) {
        // A new material for each case, so its values and keywords don't pass on to the next.
        // Globals written by set do stay; what ends with the case is the keyword.
        auto* material = Material::Make(c.shader);
        c.set(*material);
        box->SetSharedMaterial(material);
        // Compared as std::string, since == on two char pointers would compare addresses. No
        // keyword is switched by hand in this case: the box goes from no lightmap, -1, to the
        // first, 0.
        if (std::string(c.keyword) == "LIGHTMAP_ON") box->lightmapIndex = -1;
        auto without = Look(Print("{}_off", c.keyword));
        if (c.global)
            on(c.keyword);
        else if (std::string(c.keyword) == "LIGHTMAP_ON")
            box->lightmapIndex = 0;
        else
            material->EnableKeyword(c.keyword);
        auto with = Look(c.keyword);
        // Left on, a global keyword would show in both pictures of the cases that follow.
        graphics.keywords.Set(c.keyword, false);
        // The shader is named as well because ALPHA_TEST_ON is tried on two of them.
        EXPECT_GT(image::CompareTo(without, with, 6).differing, 150) << c.keyword << " of " << c.shader;
    }
    // What is baked: the sun's shadows by mask, or its light, from which shadows take away.
    Add("shade", Box(), Paint({1, 1, 1, 1}), {-0.5f, 2.2f, -1.5f});
    sun->baking = LightBaking::Mixed;
    // The first of three pictures that are compared in pairs, so that neither mode can pass by
    // looking like the start or like the other mode.
    auto plain = Shoot();
    sun->mixedLighting = MixedLighting::ShadowMask;
    auto masked = Look("SHADOWS_SHADOWMASK");
    EXPECT_GT(image::CompareTo(plain, masked, 6).differing, 150);
    sun->mixedLighting = MixedLighting::Subtractive;
    auto baked = Look("BAKED_SUN");
    EXPECT_GT(image::CompareTo(plain, baked, 6).differing, 150);
    EXPECT_GT(image::CompareTo(masked, baked, 6).differing, 150);
    box->lightmapIndex = -1;

    // The same depths the other way round.
    on("SOFT_EDGE");
    auto* material = Material::Make("SRP/Effect/Standard");
    box->SetSharedMaterial(material);
    // The camera's own depth copy would otherwise take the place of the textures set by hand
    // below.
    camera->Owner().GetComponent<CameraPostProcess>()->needDepth = false;
    // The two reds add up to 255, so each is 1 minus the other: read the other way round, 26 / 255
    // becomes 229 / 255, about 0.9.
    auto* near = Plain({229 / 255.0f, 0, 0, 1});
    auto* far = Plain({26 / 255.0f, 0, 0, 1});
    globals.SetTexture("_CameraDepthTexture", near->Gpu());
    auto usual = Shoot();
    globals.SetTexture("_CameraDepthTexture", far->Gpu());
    // Shows first that the other depth changes the picture at all. Without this, the match under
    // INVERSE_DEPTH would prove nothing.
    EXPECT_GT(image::CompareTo(usual, Shoot(), 6).differing, 150);
    on("INVERSE_DEPTH");
    EXPECT_TRUE(image::CompareTo(usual, Shoot(), 3).same);
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// Full-screen shaders that parts of cameras draw with, each over the same picture.
TEST_F(Contract, FullScreenShadersShow) {
    camera->Owner().AddComponent<CameraPostProcess>();
    // The source for each draw below. The output goes to a second target of the same size, so the
    // source stays as it was and pixels can be compared one to one.
    auto* picture =
        Texture::MakeTarget({.width = 160, .height = 90, .format = gpu::Format::SRGB8_A8, .name = "picture"});
    auto* result = Texture::MakeTarget({.width = 160, .height = 90, .format = gpu::Format::SRGB8_A8, .name = "result"});
    camera->target = picture;
    Add("box", Box(), Paint({1, 0.9f, 0.8f, 1}), {0.4f, 1, 0}, vec3(1.6f))->GetTransform().SetEuler({0, 20, 30});
    Add("floor", Box(), Paint({0.2f, 0.4f, 0.3f, 1}), {0, -0.5f, 0}, {20, 1, 20});
    auto* white = Plain({1, 1, 1, 1});
    auto* black = Plain({0, 0, 0, 1});
    struct Case {
        const char* name;
        const char* shader;
        // Several effects are passes of one shader, so a case names both.
        int pass;
        std::function<void(Material&)> set;
    };
    const Case cases[] = {
        {"taa", "Hidden/TAA", 0, [&](Material& m) { m.SetTexture("_PrevTexture", black); }},
        {"taa depth", "Hidden/TAA", 0,
         [&](Material& m) {
             // Moves x by 0.2: glm stores columns, so [3][0] is the x of the translation. The
             // earlier frame is the same picture here, so this shift is what sets the two apart.
             mat4 moved(1);
             moved[3][0] = 0.2f;
             m.SetTexture("_PrevTexture", picture), m.EnableKeyword("USE_DEPTH"),
                 m.values.SetMatrix("_CombinedVP", moved);
         }},
        {"wave", "Hidden/ScreenWave", 0, [](Material& m) { m.SetFloat("_WaveStr", 2), m.SetFloat("_WaveTime", 0.3f); }},
        {"panel bloom cut", "Hidden/UIBloom", 0,
         [](Material& m) {
             m.SetFloat("_BloomThreshold", 0.5f), m.SetVector("_Curve", {0.4f, 0.2f, 2.5f, 0});
         }},
        {"panel bloom down", "Hidden/UIBloom", 1, [](Material&) {}},
        {"panel bloom up", "Hidden/UIBloom", 2, [&](Material& m) { m.SetTexture("_PrevBloomTex", picture); }},
        {"panel bloom", "Hidden/UIBloom", 3,
         [&](Material& m) { m.SetTexture("_BloomTexture", picture), m.SetFloat("_BloomIntensity", 2); }},
        {"blur across", "Hidden/DepthOfField", 0, [](Material& m) { m.SetFloat("_BlurSize", 20); }},
        {"blur up", "Hidden/DepthOfField", 1, [](Material& m) { m.SetFloat("_BlurSize", 20); }},
        {"focus", "Hidden/DepthOfField", 2, [&](Material& m) { m.SetTexture("_BlurTex", white); }},
        {"tint", "Hidden/ScreenTint", 0,
         [](Material& m) {
             m.SetColor("_Color", {1, 0.5f, 0.5f, 1});
         }},
        {"radial", "Hidden/RadialBlur", 0, [](Material& m) { m.SetFloat("_SampleDist", 3); }},
    };
    world.Frame(0.02);
    world.Frame(0.02);
    auto& device = graphics.Device();
    // Read once, after the frames are done, as the reference for all cases.
    image::Picture before{160, 90, device.ReadPixels(picture->Gpu())};
    // Buffers are run in the pipeline's own context, outside a frame. The cast holds only while
    // KalvoRenderPipeline is the pipeline in use.
    auto& context = *static_cast<KalvoRenderPipeline*>(rendering.Pipeline())->renderer->context;
    // Sends the picture through one pass and reads the result back. The source is also set as
    // _BlitTex in the same buffer, ahead of the blit, so the pass finds it under that name.
    auto draw = [&](Material* material, int pass) {
        CommandBuffer buffer;
        buffer.SetGlobalTexture("_BlitTex", TargetId(*picture));
        buffer.Blit(TargetId(*picture), TargetId(*result), material, pass);
        context.Execute(buffer);
        return image::Picture{160, 90, device.ReadPixels(result->Gpu())};
    };
    // A plain copy must give the picture back, or the differences found below could come from the
    // blit instead of the effects.
    EXPECT_TRUE(image::CompareTo(before, draw(Material::Make("Kalvo/Standard/Blit"), 0), 1).same);
    for (auto& c : cases) {
        auto* material = Material::Make(c.shader);
        c.set(*material);
        auto after = draw(material, c.pass);
        if (auto* folder = std::getenv("KEEP_PICTURES")) after.Save(Print("{}/screen {}.png", folder, c.name));
        EXPECT_GT(image::CompareTo(before, after, 6).differing, 60) << c.name;
    }
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// Materials that the client asks for by these paths, out of a package.
TEST_F(Contract, TheClientsOwnMaterialsAreThere) {
    TemporaryFolder folder;
    namespace fs = std::filesystem;
    CopyGameFiles(folder.path + "/content", {"shader/materials", "pictures/noise", "pictures/particles"});
    auto report = BuildPackage(folder.path + "/content", folder.path + "/package");
    // Stops at a failed build, since each lookup below would then fail for the same reason.
    ASSERT_THAT(report.errors, testing::IsEmpty());
    // The bundles are opened before the first findAsset, which is to find the materials in them.
    for (auto& file : fs::recursive_directory_iterator(folder.path + "/package/bundles"))
        if (file.path().extension() == ".bundle") Bundle::Open(file.path().string());
    // Mid grey lets both darker and brighter materials stand out. The reference is shot before the
    // quad is added.
    camera->background = {0.5f, 0.5f, 0.5f, 1};
    auto empty = Shoot();
    auto* quad = Add("quad", Square(), nullptr, {0, 1, 0}, vec3(2));
    // Each material is paired with the properties it must offer. With an empty list it still has
    // to be found, bear its name and work.
    for (auto& [name, properties] : std::vector<std::pair<const char*, std::vector<const char*>>>{
             {"DissolveMat",
              {"_DissolveTexture", "_DissolveLength", "_DissolveCutout", "_DissolveColor", "_MainTex", "_NormalTex",
               "_PBRTex"}},
             {"SpecialStateMat", {"_MainTex", "_Color"}},
             {"Def_Shadow", {}},
             {"Def_Shadow2", {}},
             {"SimpleGreen", {}}}) {
        // Asked for with capitals, though the folder copied above is written in small letters. The
        // cast relies on the type handed to findAsset.
        auto* found =
            static_cast<Material*>(world.findAsset(Print("Shader/Materials/{}.mat", name), TypeFor<Material>()));
        // Ends the test if nothing was found, as the next lines dereference the pointer.
        ASSERT_TRUE(found) << name;
        EXPECT_EQ(found->name, name);
        for (auto* property : properties) EXPECT_TRUE(found->HasProperty(property)) << name << ": " << property;
        EXPECT_TRUE(found->Works()) << name;
        if (std::string_view(name).starts_with("Def_Shadow")) continue;  // nothing to see but in shadow maps
        quad->SetSharedMaterial(found);
        // Each material has to show against the empty grey picture; the quad and camera stay the
        // same throughout.
        EXPECT_GT(image::CompareTo(empty, Look(name), 6).differing, 300) << name;
    }
    EXPECT_THAT(lines, testing::IsEmpty());
}
}  // namespace
}  // namespace engine
