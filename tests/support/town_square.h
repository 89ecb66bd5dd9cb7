/*
 * Builds a lit town in a caller's world, so that tests can render the same scene again and again.
 * TownSquare opens the packed models, places those that a JSON layout lists under one root, and
 * adds sun, sky and camera. Put and Pose then add figures and set them into a moment of a clip.
 * TownScene uses both and lays an interface over the town, which a second camera draws from layer
 * 5. The layout and build paths are relative, so the working directory matters.
 */
#pragma once
#include <filesystem>
#include <fstream>

#include "engine/animation/pose.h"
#include "engine/base/json.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/light.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/ui_system.h"
#include "game_files.h"
#include "render/pipeline/camera_post_process.h"

/// The sample town's square in a world: models, sun, sky and a camera, for tests and benchmarks of the pictures.
/// The models are packed once and kept in the build folder.
/// Example: World world; TownSquare town(world); world.Frame(0); town.Save("square.png");
namespace engine {

// It holds only a reference and pointers into the world: the objects stay there when it goes, and
// the world must outlive it.
struct TownSquare {
    World& world;
    SceneObject* root;
    Camera* camera = nullptr;
    Light* sun = nullptr;
    Material* sky = nullptr;

    // Without the square the models are still opened, and sun, sky and camera are still made, so a
    // test can Put just what it needs.
    explicit TownSquare(World& w, bool withSquare = true) : world(w), root(w.NewObject("Town")) {
        // This comes first because Put looks models up by name, and one that isn't found is left
        // out without a word.
        OpenModels();
        if (withSquare) {
            std::ifstream file("content/generate/square_layout.json");
            std::string text((std::istreambuf_iterator<char>(file)), {});
            const Json layout = Json::Parse(text, "square_layout.json");
            for (const Json& place : layout["placements"]) {
                const Json& at = place["position"];
                Put("models/" + place["model"].Text(), {at[0].Float(), at[1].Float(), at[2].Float()},
                    place["yaw"].Float(), place["scale"].Float(1));
            }
        }
        sun = world.NewObject("Sun", root)->AddComponent<Light>();
        sun->GetTransform().SetForward({0.55f, -0.7f, 0.45f});
        sun->color = {1, 0.95f, 0.84f, 1};
        sun->intensity = 1.1f;
        sun->shadows = LightShadows::Soft;
        sun->shadowStrength = 0.85f;
        auto& settings = world.Get<RenderSettings>();
        settings.sun = sun;
        settings.ambientIntensity = 0.75f;
        // The settings and `sky` share one material, so a test can change the sky through the
        // field.
        settings.skybox = sky = Material::Make("Sky/Gradient");
        camera = world.NewObject("Camera", root)->AddComponent<Camera>();
        camera->Owner().tag = "MainCamera";
        camera->farPlane = 400;
        camera->GetTransform().SetPosition({3, 6.5f, -17});
        camera->GetTransform().LookAt({0, 2, 2});
    }

    // Returns null and adds nothing when no template has that name. The yaw turns the model about
    // the y axis, and the scale is the same on all three axes.
    SceneObject* Put(const std::string& model, vec3 position, float yaw = 0, float scale = 1) {
        auto* found = static_cast<Template*>(world.findAsset(model, TypeFor<Template>()));
        if (!found) return nullptr;
        SceneObject* made = Instantiate(*found->Root(), position, FromEuler({0, yaw, 0}), root);
        made->GetTransform().SetLocalScale(vec3(scale));
        return made;
    }

    /// Puts a figure into a moment of one of its clips: Pose(*hero, "models/people/1_101.glb:run", 0.2f)
    void Pose(SceneObject& figure, const std::string& clip, float time) {
        // An unknown clip leaves the figure as it stands.
        auto* asset = static_cast<ClipAsset*>(world.findAsset(clip, TypeFor<ClipAsset>()));
        if (asset) ShowMoment(figure, asset->clip, time);
    }

    static void OpenModels() {
        namespace fs = std::filesystem;
        fs::path content = "build/town_square/content", package = "build/town_square/package";
        CopyGameFiles(content, {"models", "pictures/noise"});
        BuildPackage(content.string(), package.string(), {.jobs = 2});
        // The folder is walked in no set order. Anything but a regular file ending in .bundle is
        // passed over.
        for (auto& file : fs::recursive_directory_iterator(package / "bundles"))
            if (file.is_regular_file() && file.path().filename() != "bundles" && file.path().extension() == ".bundle")
                Bundle::Open(file.path().string());
    }
};

/// The square with everything in it: sun with soft shadows, sky, glass, a figure in a pose, and an interface over all.
struct TownScene {
    TownSquare town;
    SceneObject* hero;
    explicit TownScene(World& world) : town(world) {
        hero = town.Put("models/people/1_101.glb", {1.2f, 0, -9.5f}, 200);
        town.Pose(*hero, "models/people/1_101.glb:run", 0.2f);
        town.Put("models/town/glass_pane.glb", {-1.2f, 0, -9.8f}, 10);
        town.camera->GetTransform().SetPosition({1, 2.6f, -14});
        town.camera->GetTransform().LookAt({0, 1.6f, -4});
        // The two masks are opposites: this camera leaves out layer 5 and the interface's camera
        // draws nothing else, so no object is drawn by both.
        town.camera->cullingMask = ~(1 << 5);
        auto* plain = new PostProcessingAsset;
        plain->bloomEnable = plain->distortionEnable = false;
        auto* ui = world.NewObject("UI")->AddComponent<Camera>();
        // Clearing depth alone keeps the town's colours beneath the interface.
        ui->clear = CameraClear::Depth, ui->depth = 1, ui->cullingMask = 1 << 5;
        ui->Owner().AddComponent<CameraPostProcess>()->profile = plain;  // no second bloom over the picture
        ui->orthographic = true, ui->orthographicSize = 1;
        SceneObject* root = world.NewObject("UICanvas", nullptr, true);
        auto* canvas = root->AddComponent<Canvas>();
        canvas->SetMode(RenderMode::Camera);
        canvas->SetWorldCamera(ui);
        root->AddComponent<CanvasScaler>()->referenceResolution = {480, 270};
        ui->Owner().SetParent(root);
        ui->GetTransform().SetPosition({0, 0, -5});
        // Places a coloured rectangle by its distance from the canvas's top left corner. Anchors
        // and pivot sit in that corner, where y grows upwards, hence the minus: the plate at {12,
        // 12, 130, 40} reaches from 12 to 52 below the top.
        auto add = [&](const char* name, Rect place, Color color) {
            SceneObject* object = world.NewObject(name, root, true);
            RectTransform& rect = *object->Rectangle();
            rect.SetAnchorMin({0, 1}), rect.SetAnchorMax({0, 1}), rect.SetPivot({0, 1});
            rect.SetAnchoredPosition({place.x, -place.y});
            rect.SetSizeDelta({place.width, place.height});
            object->AddComponent<Image>()->SetColor(color);
        };
        add("Plate", {12, 12, 130, 40}, {0.1f, 0.15f, 0.3f, 0.7f});
        add("Health", {18, 18, 90, 10}, {0.85f, 0.2f, 0.15f, 1});
        add("Spirit", {18, 34, 60, 10}, {0.2f, 0.5f, 0.9f, 1});
        // This has to follow the last `add`, since it hands the layer down to the children that
        // exist by now.
        root->SetLayer(5, true);
    }
};
}  // namespace engine
