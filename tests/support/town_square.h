#pragma once
#include <filesystem>
#include <fstream>

#include "engine/base/json.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/light.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

/// The sample town's square in a world: models, sun, sky and a camera, for tests and benchmarks of the pictures.
/// The models are packed once and kept in the build folder.
/// Example: World world; TownSquare town(world); world.Frame(0); town.Save("square.png");
namespace engine {

struct TownSquare {
    World& world;
    SceneObject* root;
    Camera* camera = nullptr;
    Light* sun = nullptr;
    Material* sky = nullptr;

    explicit TownSquare(World& w, bool withSquare = true) : world(w), root(w.NewObject("Town")) {
        OpenModels();
        if (withSquare) {
            std::ifstream file("content/generate/square_layout.json");
            std::string text((std::istreambuf_iterator<char>(file)), {});
            const Json layout = Json::Parse(text, "square_layout.json");
            for (const Json& place : layout["placements"]) {
                const Json& at = place["position"];
                Put("models/" + place["model"].Text(), {at[0].Float(), at[1].Float(), at[2].Float()}, place["yaw"].Float(), place["scale"].Float(1));
            }
        }
        sun = world.NewObject("Sun", root)->AddComponent<Light>();
        sun->Place().SetForward({0.55f, -0.7f, 0.45f});
        sun->color = {1, 0.95f, 0.84f, 1};
        sun->intensity = 1.1f;
        sun->shadows = LightShadows::Soft;
        sun->shadowStrength = 0.85f;
        auto& settings = world.Get<RenderSettings>();
        settings.sun = sun;
        settings.ambientIntensity = 0.75f;
        settings.skybox = sky = Material::Make("Sky/Gradient");
        camera = world.NewObject("Camera", root)->AddComponent<Camera>();
        camera->Owner().tag = "MainCamera";
        camera->farPlane = 400;
        camera->Place().SetPosition({3, 6.5f, -17});
        camera->Place().LookAt({0, 2, 2});
    }

    SceneObject* Put(const std::string& model, vec3 position, float yaw = 0, float scale = 1) {
        auto* found = static_cast<Template*>(world.findAsset(model, TypeFor<Template>()));
        if (!found) return nullptr;
        return Instantiate(*found->Root(), position, FromEuler({0, yaw, 0}), root)->Place().SetLocalScale(vec3(scale)), nullptr;
    }

    static void OpenModels() {
        namespace fs = std::filesystem;
        fs::path content = "build/town_square/content", package = "build/town_square/package";
        fs::create_directories(content);
        fs::copy("content/models", content / "models", fs::copy_options::recursive | fs::copy_options::update_existing);
        BuildPackage(content.string(), package.string(), {.jobs = 2});
        for (auto& file : fs::recursive_directory_iterator(package / "bundles"))
            if (file.is_regular_file() && file.path().filename() != "bundles" && file.path().extension() == ".bundle") Bundle::Open(file.path().string());
    }
};
}  // namespace engine
