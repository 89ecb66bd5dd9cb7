/*
 * Draws the world as a plane mirrors it into a square target and hands that to shaders as a global
 * texture. While the component is enabled, a callback in the layout stage checks the cameras and
 * the plane, narrows the drawing to where the surface is seen, places the second camera, makes it
 * render and, where possible, runs a compute pass over the result. The target is made at the
 * start, and until then the callback does nothing.
 */
#include "render/reflections/planar_reflection.h"

#include <glm/common.hpp>

#include "engine/base/log.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/reflections/reflection_maths.h"

using engine::vec3;
using engine::vec4;

void PlanarReflection::WhenStarted() {
    auto& device = engine::Graphics::Current().Device();
    useCs = device.capabilities().compute && compute;
    engine::gpu::TextureDesc desc{.width = 1024,
                                  .height = 1024,
                                  .format = engine::gpu::Format::RGBA8,
                                  .filter = engine::gpu::Filter::Bilinear,  // smaller levels would be made each frame
                                  .name = "Reflection RT"};
    reflectRT = engine::Texture::MakeTarget(desc);
    if (reflectCamera) reflectCamera->SetEnabled(false);  // it draws only when it is asked to
}
void PlanarReflection::WhenEnabled() {
    // After the last change of the frame, before the first camera.
    stage_ = GetWorld().At(
        engine::Stage::Layout, [this] { Mirror(); }, 1000);
    // Forgets the last move count, so that the next Place works everything out again even if the
    // main camera stood still.
    moves_ = ~0u;
}
void PlanarReflection::WhenDisabled() {
    // The callback holds a bare `this`, so it must not stay registered after the component is
    // gone.
    GetWorld().RemoveAt(stage_);
}
void PlanarReflection::WhenDestroyed() {
    // The camera belongs to another object and may live on, so it must let go of the target before
    // that is destroyed.
    if (reflectCamera) reflectCamera->target = nullptr;
    if (reflectRT) engine::Destroy(reflectRT.Get());
    compute = nullptr;
}

void PlanarReflection::Place(engine::Camera& main) {
    engine::Transform &eye = main.GetTransform(), &mirrored = reflectCamera->GetTransform();
    // Stores the new count and compares the old one in a single step. While the main camera keeps
    // still, the matrices set earlier stay in use.
    if (std::exchange(moves_, eye.MoveCount()) == eye.MoveCount()) return;
    vec3 up = plane->Up(), turn = eye.Euler();
    mirrored.SetEuler({-turn.x, turn.y, turn.z});
    // A plane at height 2 facing up gives (0, 1, 0, -2.001), a mirror lying 0.001 above it. An eye
    // at height 5 then goes to 5 - 2 * 2.999 = -0.998.
    reflectPlane = vec4(up, -0.001f - glm::dot(plane->Position(), up));
    engine::mat4 mirror = reflection::ReflectionMatrix(reflectPlane);
    oldPos = eye.Position(), newPos = vec3(mirror * vec4(oldPos, 1));
    // Points are mirrored first and then seen by the main camera, so the picture lines up with the
    // main one on the screen.
    engine::mat4 view = main.View() * mirror;
    reflectCamera->SetView(view);
    // The clip plane must be in the space of the view just set, not in that of the main camera.
    reflectCamera->SetProjection(reflection::ObliqueMatrix(
        main.Projection(), reflection::CameraSpacePlane(view, plane->Position(), up, 0.001f)));
    mirrored.SetPosition(newPos);
}

/// Of a camera's picture, with room for the waves.
static engine::Rect SeenPart(engine::Camera& camera, const engine::Bounds& bounds) {
    constexpr float kWaves = 0.06f;
    // Begins inside out, so that the corners can only widen it.
    engine::vec2 from(1), to(0);
    engine::mat4 view = camera.Projection() * camera.View();
    for (int i = 0; i < 8; ++i) {
        // The bits of i choose the side on each axis: 5 takes the largest x, the smallest y and
        // the largest z.
        vec4 corner = view * vec4(i & 1 ? bounds.max.x : bounds.min.x, i & 2 ? bounds.max.y : bounds.min.y,
                                  i & 4 ? bounds.max.z : bounds.min.z, 1);
        // In a perspective view w is the distance ahead. A corner behind the near plane has no
        // usable place on the screen, so the whole picture is taken.
        if (corner.w < camera.nearPlane) return {0, 0, 1, 1};
        engine::vec2 place = engine::vec2(corner) / corner.w * 0.5f + 0.5f;
        from = glm::min(from, place - kWaves), to = glm::max(to, place + kWaves);
    }
    // The part is never empty: a surface beyond the right edge still gets the strip from 0.99 to
    // 1.
    from = glm::clamp(from, 0.0f, 0.99f), to = glm::clamp(to, from + 0.01f, engine::vec2(1));
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}

void PlanarReflection::Mirror() {
    engine::Camera* main = mainCamera ? mainCamera.Get() : engine::Camera::Main();
    if (!reflectRT || !main) return;
    if (!reflectCamera || !plane || reflectCamera == main) {
        if (!std::exchange(complained_, true))
            engine::Warn(
                "{}: nothing is mirrored: set \"reflectCamera\" to a camera of its own and \"plane\" to an object",
                Describe());
        return;
    }
    // A mirror that the last frame didn't show needs no picture, and any other only the part where it is seen.
    auto* surface = plane->Owner().GetComponent<engine::Renderer>();
    // The first picture is drawn whether the surface counts as visible or not, so the texture has
    // content when it first comes into view.
    if (surface && drawn_ && !surface->Visible()) return;
    reflectCamera->wanted = surface ? SeenPart(*main, surface->GetBounds()) : engine::Rect{0, 0, 1, 1};
    drawn_ = true;
    Place(*main);
    // A reflection reverses the winding of triangles; without this the back faces would be drawn.
    reflectCamera->invertCulling = true;
    reflectCamera->blur = 4;  // waves, and a picture that is finer than what is seen of it
    reflectCamera->target = reflectRT;
    reflectCamera->Render();
    if (!reflectCamera) return;  // a listener may have destroyed it
    reflectCamera->target = nullptr;
    reflectCamera->invertCulling = false;

    auto& graphics = engine::Graphics::Current();
    if (useCs && compute && compute->Works()) {
        if (!context_) context_ = std::make_unique<engine::RenderContext>(GetWorld());
        // The pass reads and writes the same texture, so no second target is needed.
        compute->SetTexture("Input", reflectRT.Get()), compute->SetTexture("Result", reflectRT.Get());
        engine::CommandBuffer buffer("reflection");
        // 1024 / 16 gives 64 groups each way. The division drops any remainder, so the target's
        // size should stay a multiple of 16.
        buffer.Dispatch(compute.Get(), 0, uint32_t(reflectRT->Width()) / 16, uint32_t(reflectRT->Height()) / 16, 1);
        context_->Execute(buffer);
    }
    static const engine::gpu::Name name{"_ReflectTexture"};
    graphics.globals.SetTexture(name, reflectRT->Gpu());
}

DESCRIBE(PlanarReflection) {
    using Self = PlanarReflection;
    type.Base<engine::Component>();
    type.Summary("Still water and polished floors mirror the world.");
    type.Fields<&Self::mainCamera, &Self::reflectCamera, &Self::plane, &Self::compute, &Self::num_threads,
                &Self::planeOffset>();
    type.States<&Self::reflectRT, &Self::useCs, &Self::reflectPlane, &Self::newPos, &Self::oldPos>();
}
