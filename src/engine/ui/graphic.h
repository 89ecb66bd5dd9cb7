#pragma once
#include <string>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"
#include "engine/ui/interface_part.h"
#include "engine/ui/text/mesh.h"

/// Graphics are what a canvas shows: images, texts and what derives from them.
/// A change marks what has to be made anew; it is made once, before drawing. A derived class overrides:
///   FillMesh                     the triangles, in the rectangle's own space, from its pivot
///   SetVerticesDirty and others  told at once of every change; call the base
///   IsHitAt                      refuses hits at a point inside its rectangle
/// A graphic without any geometry can be hit all the same. Mesh effects on the same object change the mesh afterwards,
/// in the order of the components. Both may move other objects: that is seen in the same frame. Example:
///     class Diamond : public engine::Graphic {
///         void FillMesh(engine::UiMesh& mesh) override { ... }
///     };
namespace engine {

class Camera;
class Canvas;
namespace detail {
struct CanvasState;
}

/// Changes the mesh of the graphic on the same object.
class MeshEffect : public Component {
public:
    virtual void ModifyMesh(UiMesh& mesh) = 0;
    /// After a change of its settings.
    void SetDirty();
    void WhenEnabled() override { SetDirty(); }
    void WhenDisabled() override { SetDirty(); }
};

class Graphic : public InterfacePart {
public:
    Graphic() : InterfacePart(Part::Graphic) {}

    Color GetColor() const { return color_; }
    virtual void SetColor(Color color);
    float Alpha() const { return color_.a; }
    void SetAlpha(float alpha) { SetColor({color_.r, color_.g, color_.b, alpha}); }
    /// The one it was given, else the one that all of its kind share.
    virtual Material* GetMaterial() const;
    virtual void SetMaterial(Material* material);
    Material* GivenMaterial() const { return material_.Get(); }
    /// Laid over its colour without a new mesh, as controls show their states. Fades over real seconds.
    void SetTint(Color tint, float seconds = 0);
    Color Tint() const { return tint_; }
    /// None is white.
    virtual Texture* MainTexture() const { return nullptr; }
    /// The pointer hits it.
    bool raycastTarget = true;
    /// Masks above it cut it off.
    bool Maskable() const { return maskable_; }
    void SetMaskable(bool maskable);

    RectTransform& Rectangle() const { return RectangleOf(*this); }
    /// The nearest one above it; none outside the interface.
    Canvas* GetCanvas() const;
    /// Its rectangle, from its pivot, with the edges on whole pixels of the screen.
    Rect PixelAlignedRect() const;

    void SetAllDirty();
    virtual void SetVerticesDirty();
    virtual void SetMaterialDirty();
    virtual void SetLayoutDirty();

    /// `screenPoint` lies inside its rectangle; `camera` is the canvas's, none for one drawn straight onto the screen.
    virtual bool IsHitAt(vec2 screenPoint, Camera* camera) const { return true; }
    virtual void SetNativeSize() {}

    void WhenCreated() override;
    void WhenEnabled() override;

protected:
    /// The mesh arrives empty. The base fills the rectangle.
    virtual void FillMesh(UiMesh& mesh);
    /// From its first activation on; changes before it mark nothing.
    bool Awake() const { return awake_; }
    void AppendRectangle(UiMesh& mesh, const Rect& area, vec4 uv) const { AppendRectangle(mesh, area, uv, color_); }
    static void AppendRectangle(UiMesh& mesh, const Rect& area, vec4 uv, Color color);  // uv: left, bottom, right, top
    static glm::u8vec4 ToBytes(Color color);

private:
    friend class UiSystem;
    friend struct detail::CanvasState;
    void BuildMesh();

    Color color_, tint_;
    Ref<Material> material_;
    bool maskable_ = true, awake_ = false;

    // What its canvas keeps of it.
    bool listed_ = false;           // waits for a new mesh
    bool stale_ = true;             // mesh is older than the last change
    int node_ = -1;                 // in the canvas's list
    Canvas* canvas_ = nullptr;      // whose list that is; valid together with it
    std::vector<UiVertex> quads_;   // in its own space, four a quad
    std::vector<UiVertex> placed_;  // in the canvas's space, faded by the groups above
    vec4 bounds_{0};                // of `placed_`: left, bottom, right, top
};
}  // namespace engine
