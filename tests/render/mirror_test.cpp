#include "render/effects/depth_of_field_simple.h"
#include "render/effects/screen_effect_darken.h"
#include "render/effects/ui_bloom.h"
#include "render/reflections/mirror_flip_camera.h"
#include "render/reflections/planar_reflection.h"
#include "render/reflections/reflection_maths.h"
#include "render/reflections/ui_inverted.h"
#include "render_test.h"

namespace engine {
namespace {

class Mirrors : public RenderTest {
protected:
    Camera* camera = AddCamera("camera");
    Mirrors() {
        camera->Owner().tag = "MainCamera";
        camera->GetTransform().SetPosition({0, 1, -6});
        camera->farPlane = 60;
    }
    MeshRenderer* Floor() {
        auto* water = Material::Make("KTVM/Scene/Water");
        water->SetFloat("_WaveStrength", 0), water->SetFloat("_Reflection", 1);
        water->SetColor("_Color", {0, 0, 0, 1});
        auto* floor = Add("floor", Square(), water, {0, 0, 0}, vec3(20), 4);
        floor->GetTransform().SetEuler({90, 0, 0});  // its front looks up
        return floor;
    }
    PlanarReflection* Mirror(SceneObject* plane) {
        auto* mirror = plane->AddComponent<PlanarReflection>();
        mirror->reflectCamera = AddCamera("mirror", CameraClear::SolidColor, 0, ~(1 << 4));
        mirror->plane = &plane->GetTransform();
        return mirror;
    }
};

TEST(ReflectionMaths, MirrorsPointsAndCutsAtThePlane) {
    // The plane y = 2: a point one metre above lies one metre below.
    mat4 mirror = reflection::ReflectionMatrix({0, 1, 0, -2});
    EXPECT_NEAR((mirror * vec4(5, 3, 7, 1)).y, 1, 1e-5);
    EXPECT_NEAR(glm::determinant(mirror), -1, 1e-5);
    // What lies on the clip plane comes to the near end of the view, and what is beyond it is seen.
    mat4 projection = Perspective(60, 1.5f, 0.3f, 100);
    vec4 plane = vec4(Normalized({0, 0.3f, -1}), -4);
    mat4 cut = reflection::ObliqueMatrix(projection, plane);
    auto depth = [&](vec3 point) {
        vec4 clip = cut * vec4(point, 1);
        return clip.z / clip.w;
    };
    vec3 on = vec3(plane) * 4.0f;
    EXPECT_NEAR(depth(on), -1, 1e-4);
    EXPECT_GT(depth(on * 2.0f), -1);
    EXPECT_LT(depth(on * 0.5f), -1);
}

TEST_F(Mirrors, AMirroredFigureStandsFootToFoot) {
    auto* floor = Floor();
    Add("figure", Box(), Paint({1, 0, 0, 1}), {0, 0.75f, 0}, {0.5f, 1.5f, 0.5f});
    auto* plane = world.NewObject("plane");  // its y is the normal
    auto* mirror = Mirror(plane);
    auto picture = Shoot("mirror_on");
    auto red = [&](int y) {
        auto p = picture.At(80, y);
        return p[0] > 60 && p[0] > p[1] + 40;
    };
    // One column of red, through the figure and its reflection, without a gap between them.
    int low = 0, high = 89;
    while (low < 89 && !red(low)) ++low;
    while (high > 0 && !red(high)) --high;
    int gaps = 0;
    for (int y = low; y < high; ++y) gaps += !red(y);
    EXPECT_LE(gaps, 1);
    vec3 foot = camera->WorldToScreen({0, 0, -0.25f}), head = camera->WorldToScreen({0, 1.5f, -0.25f});
    EXPECT_NEAR(float(high), head.y, 2);
    EXPECT_LT(float(low), foot.y - 0.6f * (head.y - foot.y)) << "there is no reflection below its feet";
    // Without the mirror only the figure is red.
    mirror->SetEnabled(false);
    graphics.globals.SetTexture("_ReflectTexture", {});
    picture = Shoot("mirror_off");
    EXPECT_FALSE(red(int(foot.y) - 4));
    DestroyNow(&floor->Owner());
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST_F(Mirrors, WithoutItsPartsThePictureIsPlain) {
    Floor();
    auto* mirror = Mirror(world.NewObject("plane"));
    mirror->reflectCamera = nullptr;
    Shoot(), Shoot();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_THAT(lines[0], testing::HasSubstr("nothing is mirrored"));
    // A camera that ends while it is drawn takes nothing along.
    auto* doomed = AddCamera("doomed");
    mirror->reflectCamera = doomed;
    doomed->beforeRender.Add([](Camera* drawn) { DestroyNow(&drawn->Owner()); });
    Shoot();
    EXPECT_FALSE(mirror->reflectCamera);
    Shoot();
}

TEST_F(Mirrors, OneThatSeesItselfMirrorsTheRest) {
    Floor();
    Add("figure", Box(), Paint({1, 0, 0, 1}), {0, 0.75f, 0}, {0.5f, 1.5f, 0.5f});
    auto* mirror = Mirror(world.NewObject("plane"));
    auto plain = Shoot();
    mirror->reflectCamera->cullingMask = ~0u;
    Shoot();
    EXPECT_TRUE(image::CompareTo(plain, Shoot(), 8, 20).same);
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST_F(Mirrors, FlippedPicturesKeepTheirFronts) {
    Add("left", Box(), Paint({1, 0, 0, 1}), {-1.5f, 1, 0});
    auto* flip = camera->Owner().AddComponent<MirrorFlipCamera>();
    EXPECT_GT(Shoot().At(58, 45)[0], 200);
    flip->flipHorizontal = true;
    auto turned = Shoot("flipped");
    EXPECT_GT(turned.At(102, 45)[0], 200);
    EXPECT_EQ(turned.At(58, 45)[0], 0);
    flip->flipVertical = true;
    EXPECT_GT(Shoot().At(102, 45)[0], 200) << "turned both ways it is turned by half a circle: fronts stay fronts";
}

TEST_F(Mirrors, PanelsHaveTheirOwn) {
    auto* mirror = world.NewObject("mirror")->AddComponent<UIInverted>();
    mirror->mainCamera = camera, mirror->reflectCamera = AddCamera("reflecting");
    mirror->waterPoint = &mirror->GetTransform();
    Shoot();
    EXPECT_TRUE(graphics.Device().Describe(graphics.globals.GetTexture("_UIReflectTexture")));
    EXPECT_NEAR(mirror->newPos.y, -1 + 2 * 0.05f, 1e-4);
    Texture *first = Texture::Make(4, 4), *second = Texture::Make(4, 4);
    UIInverted::SetBackGround(0.5f, 1, first, nullptr, nullptr);
    EXPECT_TRUE(UIInverted::isSecondPanel);
    EXPECT_EQ(camera->viewport.x, 0.25f);
    UIInverted::SetBackGround(1, 1, second, nullptr, nullptr);
    EXPECT_FALSE(UIInverted::isSecondPanel);
    EXPECT_EQ(UIInverted::skyMaterial->GetTexture("_MainTex"), second);
    // Of two, the one that goes leaves the first background behind; the last one takes it along.
    auto* other = world.NewObject("other")->AddComponent<UIInverted>();
    other->mainCamera = AddCamera("panel");
    Shoot();
    UIInverted::SetBackGround(0.5f, 1, second, nullptr, nullptr);
    EXPECT_EQ(std::pair(other->mainCamera->viewport.x, camera->viewport.x), std::pair(0.25f, 0.0f));
    DestroyNow(&other->Owner());
    EXPECT_EQ(UIInverted::skyMaterial->GetTexture("_MainTex"), first);
    UIInverted::SetBackGround(0.25f, 1, second, nullptr, nullptr);
    EXPECT_EQ(camera->viewport.x, 0.375f) << "the older one goes on";
    DestroyNow(&mirror->Owner());
    EXPECT_EQ(UIInverted::skyMaterial->GetTexture("_MainTex"), nullptr);
    EXPECT_FALSE(UIInverted::lastTexture);
}

TEST_F(Mirrors, TheFocusIsSharpAndHasNoHalo) {
    auto* near = Add("near", Box(), Paint({1, 0, 0, 1}), {0, 1, -3}, vec3(0.6f));
    // Fine stripes behind it.
    auto* stripes = Texture::Make(64, 1, true);
    for (int x = 0; x < 64; ++x) stripes->SetPixel(x, 0, x % 2 ? Color{0, 0, 0, 1} : Color{0, 1, 0, 1});
    stripes->SetFilter(gpu::Filter::Point);
    auto* wall = Paint({1, 1, 1, 1});
    wall->SetTexture("_MainTex", stripes);
    Add("wall", Square(), wall, {0, 1, 30}, {60, 40, 1});
    auto* focus = camera->Owner().AddComponent<DepthOfFieldSimple>();
    focus->target = &near->GetTransform(), focus->range = 0;
    auto contrast = [&](const image::Picture& picture) {
        int sum = 0;
        for (int x = 5; x < 50; ++x) sum += std::abs(picture.At(x, 45)[1] - picture.At(x + 1, 45)[1]);
        return sum;
    };
    int sharp = contrast(Shoot("focus_off"));
    focus->Mat = Material::Make("Hidden/DepthOfField");
    auto blurred = Shoot("focus_on");
    EXPECT_LT(contrast(blurred), sharp / 2);
    EXPECT_EQ(blurred.At(80, 45)[0], 255);
    int halo = 0;
    for (int x = 20; x < 140; ++x)
        if (auto p = blurred.At(x, 45); p[0] > 12 && p[1] > 12) ++halo;
    EXPECT_LE(halo, 2) << "pixels between the red thing and the wall that are both";
    // Still pictures are blurred once.
    focus->BeginSample(true);
    Shoot();
    EXPECT_TRUE(focus->sampled);
    EXPECT_EQ(contrast(Shoot()), sharp);
}

TEST_F(Mirrors, TintsAndGlowingFiguresOnPanels) {
    Add("white", Square(), Paint({1, 1, 1, 1}), {0, 1, 0}, vec3(3));
    auto* darken = camera->Owner().AddComponent<ScreenEffectDarken>();
    EXPECT_EQ(Shoot().At(80, 45)[2], 255) << "without a material it stays as it is";
    darken->material = Material::Make("Hidden/ScreenTint");
    darken->color = {1, 1, 0, 1};
    EXPECT_EQ(Shoot().At(80, 45)[2], 0);

    auto* model = AddCamera("model");
    model->GetTransform().SetPosition({0, 1, -6});
    auto* bloom = model->Owner().AddComponent<UIBloom>();
    bloom->threshold = 0.6f;
    Shoot(), Shoot();
    auto pixels = graphics.Device().ReadPixels(bloom->secRT->Gpu());
    auto at = [&](int x) { return pixels[size_t((45 * 160 + x) * 4)]; };
    EXPECT_GT(at(80), 250);
    EXPECT_GT(at(46), 2) << "it glows beyond its edge";
    EXPECT_FALSE(model->target);
}
}  // namespace
}  // namespace engine
