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
}  // namespace
}  // namespace engine
