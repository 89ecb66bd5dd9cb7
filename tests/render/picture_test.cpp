#include <cstdlib>
#include <filesystem>

#include "render_test.h"
#include "support/town_square.h"

/// Pictures against the ones in tests/render/pictures. After a wanted change: NEW_PICTURES=1 ./test render, and look at
/// them before they are committed.
namespace engine {
namespace {

class Pictures : public RenderTest {
protected:
    void Expect(const char* name, const image::Picture& picture) {
        std::string file = Print("tests/render/pictures/{}.png", name);
        if (std::getenv("NEW_PICTURES")) {
            std::filesystem::create_directories("tests/render/pictures");
            picture.Save(file);
        }
        auto difference = image::CompareTo(image::Load(file), picture, 12, picture.width * picture.height / 200,
                                           Print("build/{}_differs.png", name));
        EXPECT_TRUE(difference.same) << name << ": " << difference.text;
    }
};

TEST_F(Pictures, TheTownSquare) {
    graphics.SetSize(480, 270);
    asset->MainLightShadowReslution = ShadowResolution::_2048;
    asset->shadowDistance = 40;
    auto* profile = new PostProcessingAsset;
    profile->bloomIntensity = 0.4f;
    asset->effectSetting = profile;
    TownScene scene(world);
    Expect("square", Shoot());
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// In a window, too. SDL's own driver without a screen stands in for one; SHOW_WINDOW=1 under a real or virtual screen
/// takes that.
TEST(PicturesInAWindow, AreTheSame) {
    if (!std::getenv("SHOW_WINDOW")) setenv("SDL_VIDEODRIVER", "offscreen", 1);
    auto shoot = [](std::unique_ptr<gpu::Device> device) {
        World world;
        auto& graphics = world.Get<Graphics>();
        graphics.Open(std::move(device), 320, 180);
        TownScene scene(world);
        world.Frame(0.02);
        graphics.Device().Present(graphics.Screen());
        return image::Picture{320, 180, graphics.ReadScreen()};
    };
    auto headless = shoot(gpu::CreateHeadlessDevice());
    auto window = gpu::CreateWindowDevice({.title = "pictures", .width = 320, .height = 180, .waitForScreen = false});
    ASSERT_TRUE(window);
    auto difference = image::CompareTo(headless, shoot(std::move(window)), 2, 0, "build/window_differs.png");
    EXPECT_TRUE(difference.same) << difference.text;
}
}  // namespace
}  // namespace engine
