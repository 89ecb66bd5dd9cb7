/*
 * Draws the sky and fills the shader globals that depend on the camera. SetupCamera leads: it
 * keeps the camera, its culling flip and its pixel rectangle for the commands that run later, then
 * writes reflection, times, matrices, focus and fog. The reflection is the settings' own cube,
 * else one drawn from the sky, else one made from the ambient probe. The sky takes its view from
 * the global matrices, so a camera has to be set up before its sky is drawn.
 */
#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/gtc/packing.hpp>
#include <glm/matrix.hpp>

#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/world.h"

/// What shaders know of a camera and what is around it: its view, the time, the sky, reflections and fog.

namespace engine {

void RenderContext::DrawSkybox(Camera&) {
    if (Material* material = world_.Get<RenderSettings>().skybox.Get()) DrawSky(*material);
}
void RenderContext::DrawSky(Material& material) {
    ++preparation_;
    Use& use = uses_[UseOf(&material)];
    // Pass 0 is fetched below, so a shader without passes has to leave here.
    if (use.shader->file().passes.empty()) return;
    gpu::Device& device = graphics_.Device();
    use.shader->Get(0, graphics_.keywords, material.keywords)
        .Use({use.values, &use.shader->defaults(), &graphics_.globals});
    device.SetState(StateOf(use, 0, nullptr));
    device.Draw({.count = 3});
}

void RenderContext::SetViewProjection(const mat4& view, const mat4& projection) {
    static const gpu::Name names[] = {"eng_View", "eng_Projection", "eng_ViewProjection"};
    graphics_.globals.SetMatrix(names[0], view);
    graphics_.globals.SetMatrix(names[1], projection);
    graphics_.globals.SetMatrix(names[2], projection * view);
}

// SetupCamera pairs these with ShaderTimeNames by index, so both orders have to match. At a time
// of 8 the first vector is (0.4, 8, 16, 24) and the sines are those of 1, 2, 4 and 8. A step of
// 0.02 gives a rate of 50, a step of 0 gives 0 instead of a division by zero.
std::array<vec4, 5> ShaderTimes(const Clock& clock) {
    // In double precision: after hours a float's sine jumps.
    double t = clock.time;
    float dt = clock.delta, smooth = clock.smoothDelta;
    auto wave = [&](double (*f)(double)) { return vec4(f(t / 8), f(t / 4), f(t / 2), f(t)); };
    return {vec4(t / 20, t, t * 2, t * 3), wave(std::sin), wave(std::cos),
            vec4(dt, dt > 0 ? 1 / dt : 0, smooth, smooth > 0 ? 1 / smooth : 0), vec4(t, std::sin(t), std::cos(t), 0)};
}
const std::array<gpu::Name, 5>& ShaderTimeNames() {
    static const std::array<gpu::Name, 5> names{"_Time", "_SinTime", "_CosTime", "eng_DeltaTime", "_TimeParameters"};
    return names;
}

/// The sky from all sides, drawn anew when its material or the sun changes. None without a sky that works.
gpu::TextureId RenderContext::SkyCube() {
    Material* material = world_.Get<RenderSettings>().skybox.Get();
    if (!material || !material->Works(0)) return {};
    static const gpu::Name inverse{"eng_InverseViewProjection"}, sunPlace{"_MainLightPosition"},
        sunColor{"_MainLightColor"};
    auto& globals = graphics_.globals;
    SkyState now{material->Slot(), material->Generation(), material->ReadyValues().stamp(), globals.GetVector(sunPlace),
                 globals.GetVector(sunColor)};
    // If creating the cube fails below, skyCube_ stays empty and the next call tries again,
    // although the state is already noted.
    if (skyCube_ && now == skyState_) return skyCube_;
    skyState_ = now;
    gpu::Device& device = graphics_.Device();
    constexpr int kSide = 64;
    if (!skyCube_)
        skyCube_ = {device, device.CreateTexture({.width = kSide,
                                                  .height = kSide,
                                                  .kind = gpu::TextureKind::Cube,
                                                  .format = gpu::Format::RGBA16F,
                                                  .levels = 0,
                                                  .filter = gpu::Filter::Trilinear,
                                                  .name = "sky around"})};
    if (!skyCube_) return {};
    gpu::TargetKeeper keeper(device);
    // The sides are drawn through this global, so the camera's matrix is set aside and put back
    // after the last one.
    mat4 before = globals.GetMatrix(inverse);
    // Where a side's pixels lie to the right and above, and its middle.
    static constexpr vec3 sides[6][3] = {{{0, 0, -1}, {0, -1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, -1, 0}, {-1, 0, 0}},
                                         {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}},
                                         {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}}};
    // A clip position (x, y, z, 1) becomes x * right + y * up + ahead, with w = 0.55 - 0.45 * z.
    // At z = -1 w is 1, at z = 1 it is 0.1, and dividing by it keeps the direction. On side 0, x =
    // 0.5 and y = 0 give (1, 0, -0.5).
    for (int side = 0; side < 6; ++side) {
        auto& [right, up, ahead] = sides[side];
        // From the clip space's near end to its far one: once to ten times the direction.
        globals.SetMatrix(inverse, mat4(vec4(right, 0), vec4(up, 0), vec4(0, 0, 0, -0.45f), vec4(ahead, 0.55f)));
        device.SetTarget({skyCube_, {}, 0, side});
        DrawSky(*material);
    }
    globals.SetMatrix(inverse, before);
    device.MakeMipmaps(skyCube_);
    return skyCube_;
}

/// The light that comes from all around as a cube of a pixel a side, for who has no sky.
gpu::TextureId RenderContext::AmbientCube() {
    gpu::Device& device = graphics_.Device();
    auto probe = world_.Get<RenderSettings>().AmbientProbe();
    std::array<uint64_t, 6> sides{};
    for (int side = 0; side < 6; ++side) {
        float sign = side % 2 ? -1.0f : 1.0f;
        // Spherical harmonics along an axis: terms 4, 5 and 7 are products of two axes and vanish.
        // Term 6 goes with 3zz - 1, which is -1 on x and y and 2 on z, and term 8 with xx - yy.
        // Side 3, down, is probe[0] - probe[1] - probe[6] - probe[8].
        vec3 light = side < 2   ? probe[0] + probe[3] * sign - probe[6] + probe[8]
                     : side < 4 ? probe[0] + probe[1] * sign - probe[6] - probe[8]
                                : probe[0] + probe[2] * sign + probe[6] * 2.0f;
        // The sum can fall below zero, which is no light. Four half floats make 8 bytes, so a side
        // is one RGBA16F texel and can be compared as an integer.
        sides[size_t(side)] = glm::packHalf4x16(vec4(glm::max(light, vec3(0)), 1));
    }
    if (!ambientCube_)
        ambientCube_ = {device,
                        device.CreateTexture(
                            {.kind = gpu::TextureKind::Cube, .format = gpu::Format::RGBA16F, .name = "ambient light"},
                            sides.data())};
    else if (sides != ambientSides_)
        for (int side = 0; side < 6; ++side) device.UpdateTexture(ambientCube_, {{}, side, 0}, &sides[size_t(side)]);
    ambientSides_ = sides;
    return ambientCube_;
}

/// The cube that shiny things mirror.
void RenderContext::SetReflection() {
    auto& settings = world_.Get<RenderSettings>();
    gpu::Device& device = graphics_.Device();
    Texture* texture = settings.reflection.Get();
    gpu::TextureId cube = texture ? texture->Gpu() : gpu::TextureId();
    const gpu::TextureDesc* desc = device.Describe(cube);
    if (!desc || desc->kind != gpu::TextureKind::Cube) {
        if (cube = SkyCube(); !cube) cube = AmbientCube();
        desc = device.Describe(cube);
    }
    static const gpu::Name reflection{"eng_Reflection"}, params{"eng_ReflectionParams"}, emission{"eng_Emission"};
    graphics_.globals.SetTexture(reflection, cube);
    // The second number is the last mipmap level: 7 levels give 6.
    graphics_.globals.SetVector(params, {settings.reflectionIntensity, desc ? float(desc->levels - 1) : 0, 0, 0});
    graphics_.globals.SetFloat(emission, settings.emissionIntensity);
}

void RenderContext::SetupCamera(Camera& camera) {
    if (graphics_.Device().markCommands) graphics_.Device().Mark("camera");
    camera_ = &camera;
    mirrored_ = camera.invertCulling;
    Rect pixels = camera.PixelRect();
    cameraRect_ = {int(pixels.x), int(pixels.y), int(pixels.width), int(pixels.height)};
    gpu::Device& device = graphics_.Device();
    // Resolve reads camera_, which is why that is set first. If another target is bound its
    // viewport stays, and BindTarget sets the camera's rectangle once its target comes.
    if (device.CurrentTarget().color == Resolve(TargetId::Camera())) device.SetViewport(cameraRect_);
    SetReflection();
    auto times = ShaderTimes(world_.clock);
    for (size_t i = 0; i < times.size(); ++i) graphics_.globals.SetVector(ShaderTimeNames()[i], times[i]);
    mat4 view = camera.View(), projection = camera.Projection();
    SetViewProjection(view, projection);
    auto& globals = graphics_.globals;
    static const gpu::Name inverseProjection{"eng_InverseProjection"},
        inverseViewProjection{"eng_InverseViewProjection"}, position{"_WorldSpaceCameraPos"}, fogColor{"eng_FogColor"},
        fogParams{"eng_FogParams"}, fogPower{"eng_FogPower"}, gathers{"FOG_POWER"}, focus{"eng_Focus"};
    globals.SetMatrix(inverseProjection, glm::inverse(projection));
    globals.SetMatrix(inverseViewProjection, glm::inverse(projection * view));
    // The last column of the view's inverse is the camera's place in the world.
    globals.SetVector(position, glm::inverse(view)[3]);
    globals.SetVector(focus, camera.focus ? vec4(camera.focus->Position(), 1) : vec4(0));
    auto& settings = world_.Get<RenderSettings>();
    const Color& c = settings.fogColor;
    globals.SetColor(fogColor, {c.r, c.g, c.b, 1});
    // One formula for all: the kind that isn't on leaves everything clear.
    float mode = settings.fog ? float(settings.fogMode) : 0, squared = mode == 3 ? 1.0f : 0.0f;
    vec4 fog(0, 0, 0, squared);
    // From 10 to 60, y is 1 / 50 = 0.02. An end at or before the start would divide by zero or
    // turn the sign; the lower bound makes y about 10000 instead.
    if (mode == 1) fog.x = settings.fogStart, fog.y = 1 / std::max(settings.fogEnd - settings.fogStart, 0.0001f);
    // 1.4426950 is 1 / ln 2. Where the product is to be squared its root, 1.2011224, is used, so
    // that squaring gives the same factor.
    if (mode > 1) fog.z = settings.fogDensity * (squared > 0 ? 1.2011224f : 1.4426950f);  // 2 ^ x is e ^ (x log 2)
    globals.SetVector(fogParams, fog);
    globals.SetFloat(fogPower, settings.fogPower);
    graphics_.keywords.Set(gathers, mode == 1 && settings.fogPower != 1);
}
}  // namespace engine
