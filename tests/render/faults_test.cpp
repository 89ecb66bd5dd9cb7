#include <bit>

#include "render/passes/scene_passes.h"
#include "render/pipeline/character_shadow_caster.h"
#include "render/pipeline/command_buffer_event.h"
#include "render_test.h"

/// What goes wrong in one place stays there, and settings that make no sense do no harm.
namespace engine {
namespace {
using testing::ElementsAre;
using testing::IsEmpty;

class Faults : public RenderTest {
protected:
    PostProcessingAsset* plain = new PostProcessingAsset;  // every effect off
    Faults() {
        plain->bloomEnable = plain->distortionEnable = false;
        asset->effectSetting = plain;
    }
    ScriptableRender& Renderer() {
        world.Frame(0.02);
        return *static_cast<KalvoRenderPipeline*>(rendering.Pipeline())->renderer;
    }
    static std::array<int, 3> Color3(const image::Picture& picture, int x, int y) {
        auto c = picture.At(x, y);
        return {c[0], c[1], c[2]};
    }
    static int Sum(const image::Picture& picture, int x, int y) {
        auto c = picture.At(x, y);
        return c[0] + c[1] + c[2];
    }
};

/// Fails while some cameras are culled.
struct Trap : ItemSource {
    std::string names;
    void AddItems(Camera& camera, vec2, std::vector<DrawItem>&) override {
        if (names.find(camera.Owner().name) != std::string::npos) throw std::runtime_error("no such canvas");
    }
};

TEST_F(Faults, ACameraThatFailsLeavesThePictureOfTheOthers) {
    AddCamera("first")->background = {1, 0, 0, 1};
    auto* second = AddCamera("second", CameraClear::SolidColor, 1);
    AddCamera("third", CameraClear::Depth, 2);
    Add("box", Box(), Paint({0, 1, 0, 1}), {1.5f, 0, 3}, vec3(1), 3);
    second->background = {0, 0, 1, 1};
    Trap trap;
    trap.names = "second third";
    rendering.AddSource(trap);
    std::string told;
    rendering.cameraEnds.Add([&](Camera* camera) { told += camera->Owner().name + " "; });
    rendering.frameEnds.Add([&] { told += "end "; });
    auto picture = Shoot();
    EXPECT_THAT(Color3(picture, 20, 20), ElementsAre(255, 0, 0));
    EXPECT_THAT(Color3(picture, 118, 45), ElementsAre(0, 255, 0)) << "drawn by the first";
    EXPECT_EQ(told, "first second third end ");
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    EXPECT_THAT(lines, ElementsAre("second:engine.Camera: no such canvas", "third:engine.Camera: no such canvas"))
        << "each said once, not every frame";
    EXPECT_EQ(graphics.Targets().taken(), 0u);
    rendering.RemoveSource(trap);
}

TEST_F(Faults, CamerasAreInOrderHoweverFarApart) {
    Record();
    std::string order;
    for (float depth : {3e9f, 0.0f, -3e9f, 1e30f, -1.5f})
        AddCamera(Print("{} ", depth).c_str(), CameraClear::Depth, depth)->beforeRender.Add([&](Camera* camera) {
            order += camera->Owner().name;
        });
    world.Frame(0.02);
    EXPECT_EQ(order, Print("{} {} {} {} {} ", -3e9f, -1.5f, 0.0f, 3e9f, 1e30f));
}

/// A camera that clears nothing is hidden by what stands before it in the cameras below.
/// Half tones show whether a picture is converted twice on its way.
/// Any number of splits gives about the same picture.
/// Off after a camera without shadows; on again with the next one that has a light.
/// Baked when something about it changes, and nothing is drawn into it by accident afterwards.
/// Without its shader, or with one that doesn't compile, an effect is left out; the picture is there.
/// What is behind a transparent thing is looked up in its own place, however large the picture is.
TEST_F(Faults, DepthsAreReadInTheirPlaceAtEveryScale) {
    // Seen from above, the left half is shallow and the right one deep.
    auto* camera = AddCamera("camera", CameraClear::SolidColor, 0, ~(1 << 5));
    camera->Owner().AddComponent<CameraPostProcess>();
    auto* shallow = Add("shallow", Square(), Paint({0, 0, 0, 1}), {-5, -5, 0}, vec3(10));
    auto* deep = Add("deep", Square(), Paint({0, 0, 0, 1}), {10, -14, 0}, vec3(20));
    auto* veil = Add("veil", Square(), nullptr, {0, -4.9f, 0}, vec3(8));
    for (Component* one : std::initializer_list<Component*>{camera, shallow, deep, veil})
        one->Place().SetEuler({90, 0, 0});
    for (auto* shader : {"SRP/Effect/Standard", "KTVM/Scene/Water"}) {
        veil->SetSharedMaterial(Material::Make(shader));
        veil->SharedMaterial()->EnableKeyword("SOFT_EDGE");
        asset->renderSceneScale = 1;
        auto whole = Shoot();
        asset->renderSceneScale = 0.5f;
        auto half = Shoot();
        EXPECT_GT(Sum(whole, 120, 60), Sum(whole, 40, 60) + 30) << shader << ": thin where it is shallow";
        EXPECT_NEAR(Sum(half, 120, 60), Sum(whole, 120, 60), 12) << shader;
        EXPECT_NEAR(Sum(half, 40, 60), Sum(whole, 40, 60), 12) << shader;
    }
}

// --- passes ----------------------------------------------------------------------------------------------------------

/// The passes let go of their targets before the picture is shown, whichever list they are in.
/// With everything on, each pass has its part in the picture: it isn't the same without it.
/// Values that the pipeline sets for all shaders reach only those that don't declare them.
}  // namespace
}  // namespace engine
