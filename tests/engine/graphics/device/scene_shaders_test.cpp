#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/maths.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/device/program.h"

namespace engine::gpu {
namespace {

/// A small scene drawn straight on the device: ground, two boxes, a sun with one shadow map, sky. What the shaders we ship
/// are for is judged by relations between pixels. KEEP_PICTURES=folder saves the pictures.
class SceneShaders : public testing::Test {
protected:
    static constexpr int kWidth = 320, kHeight = 180, kMap = 512;
    std::unique_ptr<Device> device = CreateHeadlessDevice();
    std::unique_ptr<Shaders> shaders;
    TextureId color, depth, map, screen;
    GeometryId box, plane;
    PropertyTable globals, material;
    KeywordSet keywords, none;
    mat4 lightView{1}, lightProjection{1};

    void SetUp() override {
        ASSERT_TRUE(device);
        shaders = std::make_unique<Shaders>(*device);
        ASSERT_GT(shaders->AddFolder("content/shader"), 0u);
        color = device->CreateTexture({.width = kWidth, .height = kHeight, .format = Format::R11G11B10F, .name = "color"});
        depth = device->CreateTexture({.width = kWidth, .height = kHeight, .format = Format::D24S8, .filter = Filter::Point, .name = "depth"});
        screen = device->CreateTexture({.width = kWidth, .height = kHeight, .format = Format::SRGB8_A8, .name = "screen"});
        map = device->CreateTexture({.width = kMap, .height = kMap, .format = Format::D16, .compare = true, .name = "map"});
        MakeShapes();

        mat4 camera = glm::inverse(glm::translate(mat4(1), vec3(0, 3.2f, -6)) * glm::mat4_cast(FromEuler({22, 0, 0})));
        SetCamera(FlipZ(camera), glm::perspective(glm::radians(55.f), float(kWidth) / kHeight, 0.3f, 60.f));
        vec3 towardsSun = glm::normalize(vec3(-0.6f, 0.9f, -0.5f));
        globals.SetVector("_MainLightPosition", vec4(towardsSun, 0));
        globals.SetVector("_LightDirection", vec4(towardsSun, 0));
        globals.SetVector("_MainLightColor", {1, 0.95f, 0.85f, 1});
        globals.SetVector("_MainLightShadowParams", {0.9f, 1, 0, 0});
        globals.SetVector("_GlossyEnvironmentColor", {0.3f, 0.35f, 0.4f, 1});
        lightView = FlipZ(glm::inverse(glm::translate(mat4(1), towardsSun * 12.f) * glm::mat4_cast(LookRotation(-towardsSun))));
        lightProjection = glm::ortho(-8.f, 8.f, -8.f, 8.f, 0.1f, 30.f);
        keywords.Set("_MAIN_LIGHT_SHADOWS", true);
        keywords.Set("_SHADOWS_SOFT", true);
    }
    void TearDown() override {
        if (!device) return;
        EXPECT_EQ(device->counters.errors, 0u);
        shaders.reset();
    }

    static mat4 FlipZ(const mat4& view) { return glm::scale(mat4(1), vec3(1, 1, -1)) * view; }
    void SetCamera(const mat4& view, const mat4& projection) {
        globals.SetMatrix("eng_View", view);
        globals.SetMatrix("eng_Projection", projection);
        globals.SetMatrix("eng_ViewProjection", projection * view);
        globals.SetMatrix("eng_InverseViewProjection", glm::inverse(projection * view));
        globals.SetMatrix("eng_InverseProjection", glm::inverse(projection));
        globals.SetVector("_WorldSpaceCameraPos", glm::inverse(view)[3]);
        float near = 0.3f, far = 60.f;
        globals.SetVector("_ZBufferParams", {1 - far / near, far / near, (1 - far / near) / far, 1 / near});
        globals.SetVector("_ProjectionParams", {1, near, far, 1 / far});
        globals.SetVector("_ScreenParams", {kWidth, kHeight, 1 + 1.f / kWidth, 1 + 1.f / kHeight});
    }

    void MakeShapes() {
        struct Vertex {
            vec3 position, normal;
            vec2 uv;
        };
        std::vector<Vertex> vertices;
        std::vector<uint16_t> indices;
        auto face = [&](vec3 normal, vec3 up, float half) {
            vec3 right = glm::cross(up, -normal);   // of someone who looks at the face
            uint16_t first = uint16_t(vertices.size());
            for (auto [x, y] : {std::pair{-1.f, -1.f}, {-1.f, 1.f}, {1.f, 1.f}, {1.f, -1.f}}) {
                vertices.push_back({(normal + right * x + up * y) * half, normal, vec2(x, y) * 0.5f + 0.5f});
            }
            for (int i : {0, 1, 2, 0, 2, 3}) indices.push_back(uint16_t(first + i));
        };
        for (auto normal : {vec3(1, 0, 0), vec3(-1, 0, 0), vec3(0, 0, 1), vec3(0, 0, -1)}) face(normal, {0, 1, 0}, 0.5f);
        face({0, 1, 0}, {0, 0, 1}, 0.5f);
        face({0, -1, 0}, {0, 0, 1}, 0.5f);
        auto vertexBuffer = device->CreateBuffer({BufferKind::Vertex, vertices.size() * sizeof(Vertex)}, vertices.data());
        auto indexBuffer = device->CreateBuffer({BufferKind::Index, indices.size() * 2}, indices.data());
        box = device->CreateGeometry({{{Semantic::Position, 3, Scalar::Float, 0}, {Semantic::Normal, 3, Scalar::Float, 12}, {Semantic::Uv0, 2, Scalar::Float, 24}},
                                      {{vertexBuffer, sizeof(Vertex)}}, indexBuffer});
    }

    void Draw(const char* shaderName, const char* tag, mat4 place, vec4 tint, const PropertyTable* extra = nullptr) {
        auto* shader = shaders->Find(shaderName);
        ASSERT_TRUE(shader) << shaderName;
        material.SetColor("_Color", tint);
        for (int32_t pass = 0; pass < int32_t(shader->file().passes.size()); pass++) {
            if (shader->file().passes[size_t(pass)].tag != Name{tag}) continue;
            Tables tables{extra, &material, &shader->defaults(), &globals};
            auto& program = shader->Get(pass, keywords, none);
            program.Use(tables);
            program.Set("obj_ObjectToWorld", place);
            const vec4 probe[7] = {{0, 0.1f, 0, 0.3f}, {0, 0.12f, 0, 0.33f}, {0, 0.15f, 0, 0.38f}};
            program.Set("obj_Probe", &probe[0].x, 28);
            device->SetState(shader->State(pass, tables));
            device->Draw({.geometry = box, .count = 36});
        }
    }
    static mat4 At(vec3 place, vec3 size, float yaw = 0) {
        return glm::translate(mat4(1), place) * glm::mat4_cast(FromEuler({0, yaw, 0})) * glm::scale(mat4(1), size);
    }
    void Boxes(const char* shader, const char* tag) {
        Draw(shader, tag, At({-1.2f, 1, 1}, {1.4f, 2, 1.4f}, 30), {0.9f, 0.3f, 0.2f, 1});
        Draw(shader, tag, At({1.8f, 0.5f, 0}, {1, 1, 1}, -15), {0.2f, 0.6f, 0.9f, 1});
        Draw(shader, tag, At({0, -0.5f, 0}, {20, 1, 20}), {0.75f, 0.75f, 0.7f, 1});
    }

    void DrawScene(const char* figure = "Kalvo/Standard/SimplePBR") {
        auto view = globals.GetMatrix("eng_View"), projection = globals.GetMatrix("eng_Projection");
        // Shadows.
        device->SetTarget({{}, map});
        device->ClearDepth();
        globals.SetMatrix("eng_ViewProjection", lightProjection * lightView);
        float texel = 2 / lightProjection[0][0] / kMap;
        globals.SetVector("_ShadowBias", {texel * -2.5f, texel * -2.5f, 0, 0});
        Boxes("Kalvo/Standard/SimplePBR", "ShadowCaster");
        mat4 toTexture = glm::translate(mat4(1), vec3(0.5f)) * glm::scale(mat4(1), vec3(0.5f)) * lightProjection * lightView;
        const std::vector<mat4> matrices{toTexture, mat4(0), mat4(0), mat4(0), mat4(0)};
        globals.SetMatrices("_MainLightWorldToShadow", matrices);
        globals.SetVector("_CascadeShadowSplitSpheres0", {0, 0, 0, 10});
        globals.SetVector("_CascadeShadowSplitSphereRadii", {100, 0, 0, 0});
        float half = 0.5f / kMap;
        globals.SetVector("_MainLightShadowOffset0", {-half, -half, 0, 0});
        globals.SetVector("_MainLightShadowOffset1", {half, -half, 0, 0});
        globals.SetVector("_MainLightShadowOffset2", {-half, half, 0, 0});
        globals.SetVector("_MainLightShadowOffset3", {half, half, 0, 0});
        globals.SetTexture("_MainLightShadowmapTexture", map);
        // The picture.
        globals.SetMatrix("eng_ViewProjection", projection * view);
        device->SetTarget({color, depth});
        device->ClearAll({0, 0, 0, 1});
        Boxes(figure, "UniversalForward");
        FullScreen("Sky/Gradient", 0);
    }

    void FullScreen(const char* name, int32_t pass, const PropertyTable* extra = nullptr, const KeywordSet& more = {}) {
        auto* shader = shaders->Find(name);
        ASSERT_TRUE(shader) << name;
        Tables tables{extra, &shader->defaults(), &globals};
        shader->Get(pass, more, none).Use(tables);
        device->SetState(shader->State(pass, tables));
        device->Draw({.count = 3});
    }
    void Blit(const char* name, int32_t pass, TextureId from, TextureId to, const PropertyTable* extra = nullptr, const KeywordSet& more = {}) {
        globals.SetTexture("_BlitTex", from);
        device->SetTarget({to});
        FullScreen(name, pass, extra, more);
    }
    image::Picture Show(const char* name, TextureId from = {}) {
        Blit("Kalvo/Standard/Blit", 0, from ? from : color, screen);
        image::Picture picture{kWidth, kHeight, device->ReadPixels(screen)};
        if (auto* folder = std::getenv("KEEP_PICTURES")) {
            std::filesystem::create_directories(folder);
            picture.Save(std::string(folder) + "/" + name + ".png");
        }
        return picture;
    }
    TextureId Temporary(int width, int height, Format format, Filter filter = Filter::Bilinear) {
        return device->CreateTexture({.width = width, .height = height, .format = format, .filter = filter});
    }
    static int Sum(const std::array<uint8_t, 4>& c) { return c[0] + c[1] + c[2]; }
    /// The pixel where a point of the world appears.
    std::array<uint8_t, 4> Pixel(const image::Picture& picture, vec3 world) {
        vec4 clip = globals.GetMatrix("eng_ViewProjection") * vec4(world, 1);
        return picture.At(int((clip.x / clip.w * 0.5f + 0.5f) * kWidth), int((clip.y / clip.w * 0.5f + 0.5f) * kHeight));
    }
};
}  // namespace

TEST_F(SceneShaders, SunShadowsAndSky) {
    DrawScene();
    auto picture = Show("scene");
    auto open = Pixel(picture, {-3, 0, -1});
    auto shaded = Pixel(picture, {0.1f, 0, 1.9f});         // behind the red box, seen from the sun
    EXPECT_GT(Sum(open), Sum(shaded) * 13 / 10);
    auto red = Pixel(picture, {-1.2f, 2, 1});
    EXPECT_GT(red[0], red[2] + 40);
    auto top = picture.At(kWidth / 2, kHeight - 2);
    EXPECT_GT(top[2], top[0]);
    keywords.Set("_MAIN_LIGHT_SHADOWS", false);
    DrawScene();
    EXPECT_GT(Sum(Pixel(Show("scene without shadows"), {0.1f, 0, 1.9f})), Sum(shaded) * 13 / 10);
}
}  // namespace engine::gpu
