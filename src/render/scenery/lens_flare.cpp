/*
 * Builds a mesh of one quad for each flare element and leaves placing and sizing to the material's
 * shader, which reads them from extra vertex channels. WhenCreated finds or makes the renderer and
 * gives it the mesh, WhenEnabled lays out corners, picture cells and indices, and Paint fills in
 * colours, ray positions, rotations and sizes. EachLateFrame moves the object and paints again, so
 * edits to these values show at once, while the number of quads and their cells stay as they were
 * when it was last enabled.
 */
#include "render/scenery/lens_flare.h"

#include <algorithm>

#include "engine/graphics/camera.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::vec2;
using engine::vec3;
using engine::vec4;

void LensFlare::WhenCreated() {
    if (!m_MeshRenderer) m_MeshRenderer = Owner().GetComponent<engine::MeshRenderer>();
    if (!m_MeshRenderer) m_MeshRenderer = Owner().AddComponent<engine::MeshRenderer>();
    if (!m_Light) m_Light = Owner().GetComponent<engine::Light>();
    mesh_ = engine::Mesh::Make("LensFlare");
    m_MeshRenderer->SetMesh(mesh_.Get());
    m_MeshRenderer->castShadows = false;
    if (m_Mat) m_MeshRenderer->SetSharedMaterial(m_Mat.Get());
}
void LensFlare::WhenStarted() {
    // Looked for once more, as a light may have been added beside it after WhenCreated.
    if (!m_Light) m_Light = Owner().GetComponent<engine::Light>();
}
void LensFlare::WhenDestroyed() {
    if (mesh_) engine::Destroy(mesh_.Get());
}
void LensFlare::WhenDisabled() {
    // The renderer is a component of its own and is switched along with this one, here and in
    // WhenEnabled.
    if (m_MeshRenderer) m_MeshRenderer->SetEnabled(false);
}

void LensFlare::WhenEnabled() {
    if (!mesh_ || !m_MeshRenderer) return;
    m_MeshRenderer->SetEnabled(true);
    auto& data = mesh_->data;
    data = {};
    // At least one slice, since both the division below and the cell arithmetic need a number
    // above zero.
    int slices = std::max(SliceCount, 1);
    float side = 1.0f / float(slices);
    for (const FlareSettings& flare : Flares) {
        auto first = uint32_t(data.positions.size());
        // Cells count along a row, then row by row: with 2 slices, index 2 is column 0 of row 1
        // and begins at (0, 0.5).
        vec2 cell = vec2(flare.uvIndex % slices, flare.uvIndex / slices) * side;
        for (vec2 corner : {vec2(-1, -1), vec2(1, -1), vec2(1, 1), vec2(-1, 1)}) {
            data.positions.push_back({corner, 0});
            // The upper corners take the smaller v, so rows count from the top of the picture.
            data.uv0.push_back(cell + vec2(corner.x > 0 ? side : 0, corner.y > 0 ? 0 : side));
        }
        for (uint32_t corner : {0u, 1u, 2u, 2u, 3u, 0u}) data.indices.push_back(first + corner);
    }
    // Paint must write exactly as many vertices as were laid out here, whatever happens to Flares
    // later.
    shown_ = Flares.size();
    Paint();
}

/// What may change from frame to frame.
void LensFlare::Paint() {
    auto& data = mesh_->data;
    data.colours.clear(), data.uv1.clear(), data.uv2.clear();
    for (size_t i = 0; i < shown_; ++i) {
        // Stands in for elements removed since the mesh was laid out: their quads remain, but
        // fully transparent.
        static const FlareSettings gone{.Color = {0, 0, 0, 0}};
        const FlareSettings& flare = i < Flares.size() ? Flares[i] : gone;
        vec4 color(flare.Color.r, flare.Color.g, flare.Color.b, flare.Color.a);
        if (flare.MultiplyByLightColor && m_Light) {
            auto& light = m_Light->color;
            // Alpha is multiplied by the intensity as well, not the colour alone.
            color *= vec4(light.r, light.g, light.b, light.a) * m_Light->intensity;
        }
        for (int corner = 0; corner < 4; ++corner) {
            data.colours.push_back(color);
            // A rotation of -1 marks an element that turns by itself, so fixed angles are passed
            // without their sign.
            data.uv1.push_back({flare.RayPosition, flare.AutoRotate ? -1 : std::abs(flare.Rotation)});
            data.uv2.push_back(flare.Size);
        }
    }
    mesh_->name = "LensFlare (" + Owner().name + ")";
    mesh_->Changed();
    // The positions are mere unit corners, so the bounds come from the occlusion radius instead of
    // from the quads.
    mesh_->SetBounds({vec3(-OcclusionRadius), vec3(OcclusionRadius)});
}

void LensFlare::EachLateFrame(float) {
    if (!mesh_ || !m_MeshRenderer) return;
    engine::Camera* camera = engine::Camera::Main();
    if (m_Light && camera) {
        vec3 from = m_Light->GetTransform().Forward();
        // Ten units from the camera against the light's direction: with light falling along (0,
        // -1, 0), the object hangs 10 above the camera.
        GetTransform().SetPosition(camera->GetTransform().Position() - from * 10.0f);
    }
    Paint();
    if (!m_Mat) return;
    // Sent after the move above, so that the shader gets this frame's position.
    m_Mat->SetVector("_WorldPosRadius", vec4(GetTransform().Position(), OcclusionRadius));
    m_Mat->SetVector("_FadeData",
                     {NearFadeStartDistance, NearFadeEndDistance, FarFadeStartDistance, FarFadeEndDistance});
    m_Mat->SetFloat("_BeforeSky", m_Light && m_Light->type == engine::LightType::Directional ? 1 : 0);
}

DESCRIBE(LensFlare::FlareSettings) {
    using Self = LensFlare::FlareSettings;
    type.Fields<&Self::RayPosition, &Self::Color, &Self::MultiplyByLightColor, &Self::Size, &Self::Rotation,
                &Self::AutoRotate, &Self::uvIndex>();
}
DESCRIBE(LensFlare) {
    using Self = LensFlare;
    type.Base<engine::Component>();
    type.Summary("The flare of a light.");
    type.Fields<&Self::m_MeshRenderer, &Self::m_Light, &Self::m_Mat, &Self::OcclusionRadius,
                &Self::NearFadeStartDistance, &Self::NearFadeEndDistance, &Self::FarFadeStartDistance,
                &Self::FarFadeEndDistance, &Self::SliceCount, &Self::Flares>();
}

GROWS(LensFlare::Flares);
