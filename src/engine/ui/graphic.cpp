#include "engine/ui/graphic.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_system.h"

namespace engine {

void MeshEffect::SetDirty() {
    if (Graphic* graphic = OwnerOrNone() ? Owner().GetComponent<Graphic>() : nullptr) graphic->SetVerticesDirty();
}

Material* Graphic::GetMaterial() const {
    if (Material* given = material_.Get()) return given;
    return UiSystem::Current().PlainMaterial();
}
void Graphic::SetMaterial(Material* material) {
    if (material_ == material) return;
    material_ = material;
    if (awake_) SetMaterialDirty();
}
void Graphic::SetColor(Color color) {
    if (color_ == color) return;
    color_ = color;
    if (awake_) SetVerticesDirty();
}
void Graphic::SetTint(Color tint, float seconds) {
    if (!OwnerOrNone()) return void(tint_ = tint);
    GetWorld().Get<UiSystem>().Tint(*this, tint, ActiveAndEnabled() ? seconds : 0);
}
void Graphic::SetMaskable(bool maskable) {
    if (maskable_ == maskable) return;
    maskable_ = maskable;
    if (awake_) GetTransform().TreeChanged();
}

RectTransform& RectangleOf(const Component& component) {
    RectTransform* rectangle = component.OwnerOrNone() ? component.Owner().Rectangle() : nullptr;
    if (!rectangle) throw ScriptError(component.Describe() + " needs an object with a rectangle");
    return *rectangle;
}
Canvas* Graphic::GetCanvas() const {
    return OwnerOrNone() ? Owner().GetComponentAbove<Canvas>() : nullptr;
}

Rect Graphic::PixelAlignedRect() const {
    Rect rect = Rectangle().Rectangle();
    Canvas* canvas = GetCanvas();
    float factor = canvas ? canvas->ScaleFactor() : 1;
    if (!canvas || canvas->Mode() == RenderMode::World || factor <= 0) return rect;
    auto align = [factor](float value) { return std::round(value * factor) / factor; };
    return {align(rect.x), align(rect.y), align(rect.width), align(rect.height)};
}

void Graphic::SetAllDirty() {
    SetLayoutDirty();
    SetMaterialDirty();
    SetVerticesDirty();
}
void Graphic::SetVerticesDirty() {
    stale_ = true;
    if (OwnerOrNone() && ActiveAndEnabled()) GetWorld().Get<UiSystem>().MeshChanged(*this);
}
void Graphic::SetMaterialDirty() {
    Graphic::SetVerticesDirty();
}
void Graphic::SetLayoutDirty() {
    if (OwnerOrNone()) GetTransform().ShapeChanged();
}

void Graphic::WhenCreated() {
    awake_ = true;
}
void Graphic::WhenEnabled() {
    InterfacePart::WhenEnabled();
    SetAllDirty();
}

glm::u8vec4 Graphic::ToBytes(Color c) {
    auto byte = [](float v) { return v > 0 ? uint8_t(std::min(v, 1.0f) * 255 + 0.5f) : uint8_t(0); };
    return {byte(c.r), byte(c.g), byte(c.b), byte(c.a)};
}

void Graphic::AppendRectangle(UiMesh& mesh, const Rect& r, vec4 uv, Color tone) {
    glm::u8vec4 color = ToBytes(tone);
    mesh.AppendQuad({{{r.x, r.y + r.height, 0}, color, {uv.x, uv.w}},
                     {{r.x + r.width, r.y + r.height, 0}, color, {uv.z, uv.w}},
                     {{r.x + r.width, r.y, 0}, color, {uv.z, uv.y}},
                     {{r.x, r.y, 0}, color, {uv.x, uv.y}}});
}
void Graphic::FillMesh(UiMesh& mesh) {
    AppendRectangle(mesh, Rectangle().Rectangle(), {0, 0, 1, 1});
}

void Graphic::BuildMesh() {
    static UiMesh shared;
    static bool busy = false;
    UiMesh own;
    UiMesh& mesh = busy ? own : shared;  // a hook may ask for another mesh at once
    bool before = std::exchange(busy, true);
    mesh.Clear();
    stale_ = false;
    try {
        FillMesh(mesh);
        auto& components = Owner().Components();
        for (size_t i = 1; i < components.size(); ++i)
            if (auto* effect = dynamic_cast<MeshEffect*>(components[i]); effect && effect->ActiveAndEnabled())
                effect->ModifyMesh(mesh);
    } catch (const std::exception& error) {
        Warn("{}: its mesh failed: {}", Describe(), error.what());
    }
    busy = before;

    auto vertices = mesh.Vertices();
    auto indices = mesh.Indices();
    bool quads = vertices.size() % 4 == 0 && indices.size() == vertices.size() / 4 * 6;
    for (size_t i = 0; quads && i < indices.size(); i += 6) {
        uint32_t v = uint32_t(i / 6 * 4);
        quads = indices[i] == v && indices[i + 1] == v + 1 && indices[i + 2] == v + 2 && indices[i + 3] == v + 2 &&
                indices[i + 4] == v + 3 && indices[i + 5] == v;
    }
    quads_.clear();
    if (quads) {  // without those that cover nothing, such as spaces
        for (size_t i = 0; i < vertices.size(); i += 4) {
            const UiVertex* q = &vertices[i];
            if (q[0].position == q[2].position && q[1].position == q[3].position) continue;
            quads_.insert(quads_.end(), q, q + 4);
        }
    } else {  // a triangle is a quad whose last corners fall together
        for (size_t i = 0; i + 2 < indices.size(); i += 3) {
            const UiVertex &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
            if (a.position == b.position && b.position == c.position) continue;
            quads_.insert(quads_.end(), {a, b, c, c});
        }
    }
}
}  // namespace engine

GROWS(engine::Graphic::quads_);
GROWS(engine::Graphic::placed_);
