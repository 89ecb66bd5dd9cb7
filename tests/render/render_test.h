/*
 * Builds a world with a pipeline asset and fixed shadow settings, so that a test only adds objects
 * and then judges a frame. There are two ways to judge: `Shoot` reads the screen's pixels back,
 * and `Trace` reads the lines of a recording device, which `Record` must have opened first. Both
 * run one frame of 0.02 seconds, so looking also moves the world's time on. Log lines above the
 * info level gather in `lines` from the listener's start to the fixture's end.
 */
#pragma once
#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/light.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/sprite_renderer.h"
#include "engine/scene/world.h"
#include "render/pipeline/camera_post_process.h"
#include "render/pipeline/render_pipeline.h"
#include "render/pipeline/render_pipeline_asset.h"
#include "render/pipeline/scriptable_render.h"

/// A world with our pipeline on a real or a recording device.
namespace engine {

class RenderTest : public testing::Test {
protected:
    // Comes first, since the two references below are taken out of it, and so it is also destroyed
    // after the other members.
    World world;
    Graphics& graphics = world.Get<Graphics>();
    Rendering& rendering = world.Get<Rendering>();
    ForwardRendererPipeAsset* asset = new ForwardRendererPipeAsset;
    gpu::RecordingDevice* device = nullptr;  // after `Record`
    std::vector<std::string> lines;          // warnings and worse
    // Stands after `lines`, which it fills. It holds `this`, so the destructor has to take it off
    // again.
    int listener = AddLogListener([this](const LogLine& line) {
        if (line.level != LogLevel::Info) lines.push_back(line.text);
    });

    RenderTest() {
        asset->MainLightShadowReslution = ShadowResolution::_1024;
        asset->shadowDepthBias = 0.5f, asset->shadowNormalBias = 0.3f;
        asset->shadowDistance = 20;
        rendering.SetPipelineAsset(asset);
        graphics.SetSize(160, 90);
    }
    ~RenderTest() override {
        RemoveLogListener(listener);
        // The callback is static and would outlive the test that set it.
        KalvoRenderPipeline::OnCreateContexCallBack = {};
    }
    // Opens the graphics on a device that writes down what it is told. The graphics own it;
    // `device` is only a view, taken before the move empties `made`.
    void Record(int width = 640, int height = 360) {
        auto made = std::make_unique<gpu::RecordingDevice>();
        device = made.get();
        graphics.Open(std::move(made), width, height);
    }

    // A mask of -1 has every bit set, so by default no layer is left out.
    Camera* AddCamera(const char* name, CameraClear clear = CameraClear::SolidColor, float depth = 0, int mask = -1) {
        auto* camera = world.NewObject(name)->AddComponent<Camera>();
        camera->clear = clear, camera->depth = depth, camera->cullingMask = mask;
        camera->background = {0, 0, 0, 1};
        return camera;
    }
    Light* AddSun(vec3 forward = {0.4f, -1, 0.4f}) {
        auto* light = world.NewObject("Sun")->AddComponent<Light>();
        light->GetTransform().SetForward(forward);
        light->shadows = LightShadows::Soft;
        return light;
    }
    /// A box with edges of length 1, or a square that looks towards -z.
    static Mesh* Box() {
        // Each face brings four corners of its own, so normals stay flat at the edges: 24 vertices
        // and 36 indices.
        MeshData data;
        for (vec3 normal :
             {vec3(1, 0, 0), vec3(-1, 0, 0), vec3(0, 1, 0), vec3(0, -1, 0), vec3(0, 0, 1), vec3(0, 0, -1)})
            AddFace(data, normal, 0.5f);
        return Mesh::Make("box", data);
    }
    static Mesh* Square() {
        MeshData data;
        AddFace(data, {0, 0, -1}, 0);
        return Mesh::Make("square", data);
    }
    static void AddFace(MeshData& data, vec3 normal, float out) {
        // A face that looks along y needs another `up`, as the cross product of parallel vectors
        // is zero. For the normal (0, 0, -1), `up` is +y and `right` becomes +x.
        vec3 up = normal.y == 0 ? vec3(0, 1, 0) : vec3(0, 0, 1), right = glm::cross(up, -normal);
        // Taken before the corners are added, so that the indices below count from this face's
        // first vertex.
        uint32_t first = uint32_t(data.positions.size());
        for (vec2 at : {vec2(0, 0), vec2(0, 1), vec2(1, 1), vec2(1, 0)}) {
            data.positions.push_back(normal * out + right * (at.x - 0.5f) + up * (at.y - 0.5f));
            data.normals.push_back(normal);
            data.uv0.push_back(at);
        }
        // Two triangles that share the diagonal from corner 0 to corner 2.
        for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
    }
    static Material* Paint(Color color, int queue = -1, const char* shader = "Kalvo/Standard/Unlit") {
        auto* material = Material::Make(shader);
        material->SetColor("_Color", color);
        // Queues above 2500 blend over what is there and leave the depths alone; a trace shows it
        // as `blend 5 10` and `write false`.
        if (queue > 2500)
            material->SetFloat("_SrcBlend", 5), material->SetFloat("_DstBlend", 10), material->SetFloat("_ZWrite", 0);
        material->SetRenderQueue(queue);
        return material;
    }
    MeshRenderer* Add(const char* name, Mesh* mesh, Material* material, vec3 position, vec3 scale = vec3(1),
                      int layer = 0) {
        auto* renderer = world.NewObject(name)->AddComponent<MeshRenderer>();
        renderer->SetMesh(mesh);
        renderer->SetSharedMaterial(material);
        renderer->GetTransform().SetPosition(position);
        renderer->GetTransform().SetLocalScale(scale);
        renderer->Owner().SetLayer(layer);
        return renderer;
    }
    /// KEEP_PICTURES=FOLDER keeps those with a name, to be looked at.
    image::Picture Shoot(const std::string& name = {}) {
        // The frame runs before the pixels are read, so changes made just before the call can
        // show. A later picture of the same name replaces the saved one.
        world.Frame(0.02);
        image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
        if (auto* folder = std::getenv("KEEP_PICTURES"); folder && !name.empty())
            picture.Save(Print("{}/{}.png", folder, name));
        return picture;
    }
    /// The recorded frame; only lines that begin with one of these words.
    std::vector<std::string> Trace(std::initializer_list<const char*> words = {}) {
        // Drops what earlier frames left, so the result holds one frame only. With no words given,
        // every line is kept.
        device->Clear();
        world.Frame(0.02);
        std::vector<std::string> found;
        for (auto& line : device->Lines())
            if (!words.size() ||
                std::any_of(words.begin(), words.end(), [&](const char* word) { return line.starts_with(word); }))
                found.push_back(line);
        return found;
    }
};
}  // namespace engine
