#include "render_test.h"

/// Shaders of effects on finished pictures and textures that components drive, driven here as those do.
namespace engine {
namespace {
using gpu::Format;

/// Draws a camera's finished picture anew.
struct ImageEffect : Component, CameraPart {
    std::function<void(CommandBuffer&, TargetId from, TargetId to)> draw;
    std::function<void(Camera&)> before;
    void BeforeRender(Camera& camera) override {
        if (before) before(camera);
    }
    bool HasEffect() const override { return true; }
    void ApplyEffect(Camera&, gpu::TextureId from, gpu::TextureId to) override {
        CommandBuffer buffer("effect");
        draw(buffer, from, to);
        RenderContext(GetWorld()).Execute(buffer);
    }
};

class ImageEffects : public RenderTest {
protected:
    Camera* camera = AddCamera("camera");
    ImageEffects() {
        AddSun();
        camera->farPlane = 60;
        camera->background = {0.1f, 0.2f, 0.4f, 1};
        camera->Owner().AddComponent<CameraPostProcess>();
    }
    /// Blits with a material as image effects do: the source is "_BlitTex".
    static void Pass(CommandBuffer& buffer, TargetId from, TargetId to, Material* material = nullptr, int pass = 0) {
        buffer.SetGlobalTexture("_BlitTex", from);
        buffer.Blit(from, to, material, pass);
    }
    Texture* Target(const char* name, Format format, int width = 0, int height = 0) {
        return Texture::MakeTarget({.width = width ? width : graphics.Width(),
                                    .height = height ? height : graphics.Height(),
                                    .format = format,
                                    .name = name});
    }
};

TEST_F(ImageEffects, RunOneAfterAnotherAndFailAlone) {
    Add("grey", Square(), Paint({0.5f, 0.5f, 0.5f, 1}), {0, 0, 3}, vec3(2));
    auto* tint = Material::Make("Hidden/ScreenTint");
    std::string order;
    auto add = [&](const char* name, Color color) {
        auto* effect = camera->Owner().AddComponent<ImageEffect>();
        effect->draw = [&order, tint, name, color](CommandBuffer& buffer, TargetId from, TargetId to) {
            order += name;
            if (color.a == 0) throw std::runtime_error("no glass");
            tint->SetColor("_Color", color);
            Pass(buffer, from, to, tint);
        };
        return effect;
    };
    auto* first = add("1", {1, 0, 1, 1});
    add("2", {1, 1, 1, 0});
    add("3", {1, 1, 0, 1});
    auto both = Shoot().At(80, 45);
    EXPECT_EQ(order, "123");
    EXPECT_NEAR(both[0], 128, 4);
    EXPECT_EQ(both[1] + both[2], 0);
    first->SetEnabled(false);
    EXPECT_NEAR(Shoot().At(80, 45)[1], 128, 4);
    EXPECT_THAT(lines, testing::Each(testing::HasSubstr("no glass")));
}

// --- edges over time -------------------------------------------------------------------------------------------------

/// The camera's view is moved by parts of a pixel from frame to frame, and each picture blended with the ones before.
class OverTime : public ImageEffects {
protected:
    ImageEffect* effect = nullptr;
    Material* material = Material::Make("Hidden/TAA");
    Texture* history = nullptr;
    mat4 last{1};
    int step = 0;
    bool fresh = true;

    static float Halton(int i, int base) {
        float part = 1, sum = 0;
        for (; i; i /= base) part /= float(base), sum += part * float(i % base);
        return sum;
    }
    void Start() {
        material->EnableKeyword("USE_DEPTH");
        history = Target("history", Format::RGBA8);
        effect = camera->Owner().AddComponent<ImageEffect>();
        effect->before = [this](Camera& c) {
            c.ResetProjection();
            mat4 projection = c.Projection();
            step = (step + 1) % 8;
            projection[2][0] += (Halton(step + 1, 2) - 0.5f) / float(graphics.Width());
            projection[2][1] += (Halton(step + 1, 3) - 0.5f) / float(graphics.Height());
            c.SetProjection(projection);
        };
        effect->draw = [this](CommandBuffer& buffer, TargetId from, TargetId to) {
            mat4 now = camera->Projection() * camera->View();
            buffer.SetGlobalMatrix("_CombinedVP", last * glm::inverse(now));
            last = now;
            buffer.SetGlobalTexture("_PrevTexture", fresh ? from : TargetId(*history));
            fresh = false;
            Pass(buffer, from, to, material);
            buffer.Blit(to, *history);
        };
    }
};

TEST_F(OverTime, EdgesGetSmoothAndStayWhereTheyAre) {
    for (int i = 0; i < 12; ++i) {
        auto* bar =
            Add("bar", Box(), Paint({0.95f, 0.95f, 0.9f, 1}), {float(i) * 0.6f - 3.3f, 0, 6}, {0.08f, 5, 0.08f});
        bar->GetTransform().SetEuler({0, 0, float(i) * 3 - 14});
    }
    Add("box", Box(), Paint({0.9f, 0.3f, 0.1f, 1}), {0.4f, 0.2f, 4})->GetTransform().SetEuler({20, 30, 10});
    auto rough = Shoot("taa_off");
    Start();
    for (int i = 0; i < 40; ++i) Shoot();
    auto smooth = Shoot("taa_on"), next = Shoot("taa_next");
    EXPECT_GT(image::CompareTo(rough, smooth, 16).differing, 300);
    EXPECT_LT(image::CompareTo(smooth, next, 24).largest, 40) << "it doesn't tremble";
}
TEST_F(OverTime, NothingIsLeftBehindWhatMoves) {
    auto* box = Add("box", Box(), Paint({1, 0.3f, 0.1f, 1}), {-2, 0, 5}, vec3(1));
    Start();
    for (int i = 0; i < 30; ++i) {
        box->GetTransform().SetPosition({float(i) * 0.14f - 2, 0, 5});
        Shoot();
    }
    auto moving = Shoot("taa_moving_box");
    auto trail = moving.At(100, 45);
    EXPECT_GT(moving.At(112, 45)[0], 200) << "the box";
    EXPECT_LT(trail[0], 40) << "just behind it";
    for (int i = 0; i < 30; ++i)
        Add("bar", Box(), Paint({0.9f, 0.9f, 0.8f, 1}), {float(i) * 0.6f - 6, 0, 8}, {0.3f, 5, 0.1f});
    for (int i = 0; i < 20; ++i) {
        camera->GetTransform().SetEuler({0, float(i) * 0.7f, 0});
        Shoot();
    }
    auto turned = Shoot("taa_turning");
    effect->SetEnabled(false);
    camera->ResetProjection();
    EXPECT_LT(image::CompareTo(Shoot("taa_still"), turned, 80).differing, 1400)
        << "bars stay apart while all of it moves";
}

// --- a wave over the screen ------------------------------------------------------------------------------------------

TEST_F(ImageEffects, AWaveRunsOverTheScreen) {
    for (int i = 0; i < 11; ++i)
        for (int k = 0; k < 7; ++k)
            Add("tile", Square(), Paint((i + k) % 2 ? Color{0.9f, 0.9f, 0.8f, 1} : Color{0.2f, 0.4f, 0.3f, 1}),
                {float(i - 5), float(k - 3), 5});
    auto plain = Shoot("wave_off");
    auto* effect = camera->Owner().AddComponent<ImageEffect>();
    auto* material = Material::Make("Hidden/ScreenWave");
    effect->draw = [&](CommandBuffer& buffer, TargetId from, TargetId to) { Pass(buffer, from, to, material); };
    EXPECT_TRUE(image::CompareTo(plain, Shoot("wave_strength_0"), 2).same);
    material->SetFloat("_WaveStr", 1);
    /// Width and height of what is bent.
    auto bent = [&](float time) {
        material->SetFloat("_WaveTime", time);
        auto picture = Shoot(Print("wave_{}", time));
        int left = 160, right = 0, low = 90, high = 0;
        for (int y = 0; y < 90; ++y)
            for (int x = 0; x < 160; ++x)
                if (std::abs(picture.At(x, y)[0] - plain.At(x, y)[0]) > 16)
                    left = std::min(left, x), right = std::max(right, x), low = std::min(low, y),
                    high = std::max(high, y);
        return std::pair(std::max(right - left, 0), std::max(high - low, 0));
    };
    EXPECT_LT(bent(0).first, 36) << "it begins in the middle";
    auto [width, height] = bent(0.25f);
    EXPECT_NEAR(width, height, 14) << "a round ring";
    EXPECT_GT(bent(0.75f).first, 150) << "at the sides";
    EXPECT_EQ(bent(1).first, 0) << "gone before it ends";

    // Blurred where the picture for that is white: on the right.
    graphics.SetSize(640, 360);
    auto* white = Texture::Make(2, 1);
    white->SetPixel(0, 0, {0, 0, 0, 1}), white->SetPixel(1, 0, {1, 1, 1, 1});
    material->SetTexture("_BlurTex", white);
    material->SetFloat("_WaveTime", 0.35f);
    auto blurred = Shoot("wave_blurred");
    int between[2] = {};  // neither the one tile's red nor the other's
    for (int y = 0; y < 360; ++y)
        for (int x = 0; x < 640; ++x) between[x / 320] += blurred.At(x, y)[0] > 70 && blurred.At(x, y)[0] < 210;
    EXPECT_GT(between[1], between[0] * 2);
}

// --- the glow of figures on panels -----------------------------------------------------------------------------------

TEST_F(ImageEffects, FiguresOnPanelsGlow) {
    graphics.SetSize(640, 360);
    Add("dim", Box(), Paint({0.5f, 0.5f, 0.5f, 1}), {-1.5f, 0, 5});
    Add("lamp", Box(), Paint({1.8f, 1.4f, 0.9f, 1}), {1.2f, 0.2f, 5}, vec3(0.7f));
    auto plain = Shoot("glow_off");
    auto* effect = camera->Owner().AddComponent<ImageEffect>();
    auto* material = Material::Make("Hidden/UIBloom");
    float threshold = 1.5f;
    Texture *down[5], *up[5];
    for (int k = 0; k < 5; ++k) {
        int w = graphics.Width() >> (k + 1), h = graphics.Height() >> (k + 1);
        down[k] = Target("down", Format::R11G11B10F, w, h), up[k] = Target("up", Format::R11G11B10F, w, h);
    }
    material->SetFloat("_BloomIntensity", 2);
    effect->draw = [&](CommandBuffer& buffer, TargetId from, TargetId to) {
        material->SetFloat("_BloomThreshold", threshold);
        material->SetVector("_Curve", {threshold - 0.5f, 1, 0.5f, 0});
        Pass(buffer, from, *down[0], material, 0);
        for (int k = 0; k < 4; ++k) Pass(buffer, *down[k], *down[k + 1], material, 1);
        for (int k = 3; k >= 0; --k) {
            buffer.SetGlobalTexture("_PrevBloomTex", k == 3 ? *down[4] : *up[k + 1]);
            Pass(buffer, *down[k], *up[k], material, 2);
        }
        buffer.SetGlobalTexture("_BloomTexture", *up[0]);
        Pass(buffer, from, to, material, 3);
    };
    auto glowing = Shoot("glow_on");
    auto brighter = [&](const image::Picture& picture, int x, int y) {
        return picture.At(x, y)[0] - plain.At(x, y)[0];
    };
    EXPECT_GT(brighter(glowing, 440, 190), 60) << "beside the lamp";
    EXPECT_GT(brighter(glowing, 460, 190), 10);
    EXPECT_LT(brighter(glowing, 440, 190), 200) << "a glow, not a patch";
    EXPECT_EQ(brighter(glowing, 220, 180), 0) << "what isn't bright enough";
    EXPECT_LT(brighter(glowing, 20, 20), 2) << "far away";
    threshold = 0.1f;
    EXPECT_GT(brighter(Shoot("glow_low_threshold"), 220, 180), 5);
}

// --- grass that someone walks through --------------------------------------------------------------------------------

TEST_F(ImageEffects, GrassLiesDownBehindAWalker) {
    graphics.SetSize(640, 360);
    camera->GetTransform().SetPosition({15, 2.6f, 8.5f});
    camera->GetTransform().SetEuler({28, 0, 0});
    Add("ground", Box(), Paint({0.25f, 0.2f, 0.1f, 1}), {15, -0.5f, 15}, {30, 1, 30});
    MeshData data;
    AddFace(data, {0, 0, -1}, 0);
    for (vec3& p : data.positions) p.y += 0.5f;
    auto* blade = Mesh::Make("blade", data);
    auto* grass = Material::Make("KTVM/Scene/Grass_4");
    std::vector<mat4> places;
    std::vector<vec4> colours, looks;
    for (int i = 0; i < 40; ++i)
        for (int k = 0; k < 14; ++k) {
            vec3 at(9 + float(i) * 0.3f + float(k % 3) * 0.1f, 0, 10 + float(k) * 0.5f);
            places.push_back(Placement(at, quat(1, 0, 0, 0), vec3(1)));
            colours.push_back({0.1f, 0.2f + 0.1f * float((i + k) % 3), 0.05f, 0.9f});
            looks.push_back({0, 0, 0.1f, 0});
        }
    auto shoot = [&](const std::string& name) {
        world.clock.time = 1;  // it sways
        PropertyBlock values;
        values.values.SetVectors("_Color", colours), values.values.SetVectors("_Attribute", looks);
        rendering.DrawInstanced(*blade, 0, grass, places, &values);
        return Shoot(name);
    };
    auto standing = shoot("grass_off");

    Texture *wind = Target("wind", Format::RGBA8, 256, 256), *other = Target("wind", Format::RGBA8, 256, 256);
    auto* update = Material::Make("KTVM/Scene/LocalWind");
    MeshData corners;
    corners.positions.resize(3), corners.indices = {0, 1, 2};
    auto* triangle = Mesh::Make("triangle", corners);
    CommandBuffer buffer("wind");
    RenderContext context(world);
    buffer.SetTarget(*wind);
    buffer.ClearTarget(false, true);
    context.Execute(buffer);
    // One step: all of it rises, the place of the walker is pressed down in the direction of the walk.
    auto walk = [&](vec3 place, vec3 way, float strength) {
        buffer.Clear();
        buffer.SetGlobalTexture("_SelfTexture2D", *wind);
        buffer.Blit(*wind, *other, update, 0);
        std::swap(wind, other);
        update->SetVector("_LocalWindDirection", vec4(way * 0.5f + 0.5f, strength));
        int size = 256 / 30 + 1;
        buffer.SetTarget(*wind);
        buffer.SetViewport({int(place.x / 30 * 256) - size / 2, int(place.z / 30 * 256) - size / 2, size, size});
        buffer.DrawMesh(*triangle, mat4(1), update, 0, 1);
        buffer.SetGlobalTexture("_WindTexture", *wind);
        buffer.SetGlobalVector("_LocalWindCenter", vec4(0));
        context.Execute(buffer);
    };
    for (int i = 0; i <= 30; ++i) walk({11 + float(i) * 0.25f, 0, 13}, {1, 0, 0}, 1);
    auto changed = [&](const image::Picture& picture, int from, int to) {
        int count = 0;
        for (int y = 0; y < 360; ++y)
            for (int x = from; x < to; ++x) count += std::abs(picture.At(x, y)[1] - standing.At(x, y)[1]) > 24;
        return count;
    };
    auto walked = shoot("grass_walk");
    for (int i = 0; i < 30; ++i) walk({18.5f, 0, 13}, {1, 0, 0}, std::max(1 - 0.02f * float(i), 0.0f));
    auto rising = shoot("grass_rising");
    for (int i = 0; i < 60; ++i) walk({18.5f, 0, 13}, {1, 0, 0}, std::max(0.4f - 0.02f * float(i), 0.0f));
    auto after = shoot("grass_after");
    EXPECT_GT(changed(walked, 0, 320), 5000);
    EXPECT_GT(changed(walked, 560, 600), 400) << "right under the walker, too";
    EXPECT_LT(changed(rising, 0, 320), changed(walked, 0, 320) / 2) << "what was trodden on first rises first";
    EXPECT_GT(changed(rising, 560, 600), 400);
    EXPECT_EQ(changed(after, 0, 640), 0);
}
}  // namespace
}  // namespace engine
