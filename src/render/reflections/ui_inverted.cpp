/*
 * Mirrors a panel's camera in a water plane and publishes the picture as a global texture. Each
 * late update sets the mirror up if that is still to do, follows the main camera and hands out the
 * texture. Sky materials, the remembered background, the list of shown mirrors and the camera
 * stack are shared, so a background can be set without naming a mirror, and the last mirror to go
 * clears what was remembered.
 */
#include "render/reflections/ui_inverted.h"

#include "engine/graphics/graphics.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/reflections/reflection_maths.h"

using engine::vec3;
using engine::vec4;
using engine::gpu::Format;

engine::mat4 UIInverted::CalculateReflectionMatrix(const engine::mat4&, const vec4& plane) {
    return reflection::ReflectionMatrix(plane);
}
engine::mat4 UIInverted::CalculateObliqueMatrix(const engine::mat4& projection, const vec4& clipPlane) {
    return reflection::ObliqueMatrix(projection, clipPlane);
}

void UIInverted::MakeSkies(engine::Camera*, engine::Camera*) {
    // All cameras show the scene's sky.
    engine::Material* sky = engine::RenderSettings::Current().skybox.Get();
    // Copies, so that textures put on them don't change the scene's own sky. A slot that is
    // already filled is kept.
    for (auto* made : {&skyMaterial, &skyMaterial2})
        if (!*made) *made = sky ? sky->Copy() : engine::Material::Make("Sky/Picture");
}
void UIInverted::ShowOnSkies(engine::Texture* tex, engine::Texture* sec, engine::Texture* thr) {
    for (auto* sky : {skyMaterial.Get(), skyMaterial2.Get()}) {
        if (!sky) continue;
        sky->SetTexture("_MainTex", tex);
        // Beside a main texture, a missing second or third leaves what the material has. Without a
        // main texture all three are cleared.
        if (sec || !tex) sky->SetTexture("_SecTex", sec);
        if (thr || !tex) sky->SetTexture("_ThrTex", thr);
    }
}

void UIInverted::Init() {
    inited = true;
    auto& graphics = engine::Graphics::Current();
    if (!reflectTexture) {
        // RGB565 takes two bytes a pixel instead of four, but not every device can draw into it.
        reflectTexture = engine::Texture::MakeTarget(
            {.width = graphics.Width(),
             .height = graphics.Height(),
             .format = graphics.Device().Renderable(Format::RGB565) ? Format::RGB565 : Format::RGBA8,
             .name = "UI Reflect Texture"});
    }
    if (reflectCamera) reflectCamera->target = reflectTexture;
    // Pushed once for each mirror that was set up, even without a camera, to match the one pop in
    // WhenDestroyed.
    reflectCameraStack.push_back(reflectCamera);
    MakeSkies(mainCamera.Get(), reflectCamera.Get());
}

void UIInverted::Place() {
    engine::Transform& eye = mainCamera->GetTransform();
    // WhenEnabled and SetBackGround reset the count to get past this check when the camera itself
    // hasn't moved.
    if (std::exchange(moves_, eye.MoveCount()) == eye.MoveCount()) return;
    // The second scale grows with the picture's shape: an aspect of 1.5 gives 0.5 * 0.5 + 1 =
    // 1.25.
    if (skyMaterial) skyMaterial->SetVector("_MainTex_ST", {0.9f, (mainCamera->Aspect() - 1) * 0.5f + 1, 0, 0});
    if (!reflectCamera) return;
    waterPos = waterPoint ? waterPoint->Position() : GetTransform().Position();
    vec3 up = GetTransform().Up(), turn = eye.Euler();
    engine::Transform& mirrored = reflectCamera->GetTransform();
    mirrored.SetEuler({-turn.x, turn.y, turn.z});
    // The offset lifts the plane along its normal. Water at height 1 with an offset of 0.1 gives d
    // = -1.1, and an eye at 3 goes to 3 - 2 * 1.9 = -0.8.
    reflectPlane = vec4(up, -glm::dot(waterPos, up) - clipPlaneOffset);
    oldPos = eye.Position();
    newPos = vec3(reflection::ReflectionMatrix(reflectPlane) * vec4(oldPos, 1));
    mirrored.SetPosition(newPos);
    // Read after the camera has been turned and moved, so that the plane is in the space of its
    // new view.
    cplane = reflection::CameraSpacePlane(reflectCamera->View(), waterPos, up, clipPlaneOffset);
    reflectCamera->SetEnabled(true);
}

void UIInverted::WhenEnabled() {
    // References to destroyed mirrors are dropped first. The newest mirror then stands last, where
    // SetBackGround looks for it.
    std::erase_if(shown_, [](auto& mirror) { return !mirror; });
    shown_.push_back(this);
    moves_ = ~0u;
}
void UIInverted::EachLateFrame(float) {
    if (!inited) Init();
    if (mainCamera) Place();
    static const engine::gpu::Name name{"_UIReflectTexture"};
    if (reflectTexture) engine::Graphics::Current().globals.SetTexture(name, reflectTexture->Gpu());
}

void UIInverted::SetBackGround(float witdth, float height, engine::Texture* tex, engine::Texture* sec,
                               engine::Texture* thr) {
    // Only the first background is remembered. It comes back when a mirror is destroyed while
    // others remain.
    if (!lastTexture) lastTexture = tex;
    if (!lastSec) lastSec = sec;
    if (!lastThr) lastThr = thr;
    // A background may be set before any mirror has run Init, so the skies are made here if need
    // be.
    MakeSkies(nullptr, nullptr);
    ShowOnSkies(tex, sec, thr);
    isSecondPanel = witdth < 1 || height < 1;
    UIInverted* mirror = shown_.empty() ? nullptr : shown_.back().Get();
    if (!mirror || !mirror->mainCamera) return;
    // Centred on the screen: 0.8 x 0.6 gives {0.1, 0.2, 0.8, 0.6}.
    mirror->mainCamera->viewport = {0.5f - witdth / 2, 0.5f - height / 2, witdth, height};
    // The new viewport can change the aspect, so Place has to work out the sky's scale again.
    mirror->moves_ = ~0u;
}

void UIInverted::WhenDestroyed() {
    if (skyMaterial && skyMaterial2 && skyMaterial->GetTexture("_MainTex") && skyMaterial2->GetTexture("_MainTex"))
        ShowOnSkies(nullptr, nullptr, nullptr);
    // Popped before the test below, so that the last mirror finds the stack empty. One that never
    // ran Init has pushed nothing and must not pop.
    if (inited && !reflectCameraStack.empty()) reflectCameraStack.pop_back();
    if (reflectCameraStack.empty())
        lastTexture = lastSec = lastThr = nullptr;
    else
        ShowOnSkies(lastTexture.Get(), lastSec.Get(), lastThr.Get());
    waterPoint = nullptr, mainCamera = reflectCamera = nullptr, effect = nullptr;
}

/// For scripts, which have no matrices: sixteen numbers, row by row.
using Rows = std::vector<float>;
static Rows RowsOf(const engine::mat4& matrix) {
    Rows rows;
    // The matrix is indexed by column first: number 6 is row 1, column 2, read from matrix[2][1].
    for (int i = 0; i < 16; ++i) rows.push_back(matrix[i % 4][i / 4]);
    return rows;
}
static Rows ReflectionRows(const Rows&, vec4 plane) {
    return RowsOf(reflection::ReflectionMatrix(plane));
}
static Rows ObliqueRows(const Rows& projection, vec4 clipPlane) {
    engine::mat4 matrix(1);
    // A list that is too short leaves the rest as in the identity matrix; numbers after the
    // sixteenth are ignored.
    for (int i = 0; i < 16 && size_t(i) < projection.size(); ++i) matrix[i % 4][i / 4] = projection[size_t(i)];
    return RowsOf(reflection::ObliqueMatrix(matrix, clipPlane));
}
DESCRIBE(UIInverted) {
    using Self = UIInverted;
    type.Base<engine::Component>();
    type.Summary("The mirror under figures on panels.");
    type.Fields<&Self::reflectionMask, &Self::clipPlaneOffset, &Self::waterPoint, &Self::mainCamera,
                &Self::reflectCamera, &Self::effect>();
    type.Statics<&Self::SetBackGround>();
    type.Static<&ReflectionRows>("CalculateReflectionMatrix");
    type.Static<&ObliqueRows>("CalculateObliqueMatrix");
}

GROWS(UIInverted::reflectCameraStack);
