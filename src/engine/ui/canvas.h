#pragma once
#include <memory>

#include "engine/base/maths.h"
#include "engine/ui/interface_part.h"

/// Canvases carry the graphics of the interface and draw them as few meshes.
/// A canvas below another takes camera, mode and scale from the outermost one, and draws at its place in the hierarchy
/// unless `overrideSorting` gives it an order of its own. A disabled canvas neither shows nor hits its own graphics;
/// enabled canvases below it go on.
/// Later siblings lie on top. What has local scale zero is not drawn, not hit and not counted.
/// Example:
///     SceneObject* root = world.NewObject("UICanvas", nullptr, true);
///     Canvas* canvas = root->AddComponent<Canvas>();
///     root->AddComponent<CanvasScaler>()->referenceResolution = {1334, 750};
namespace engine {

class Camera;
namespace detail {
struct CanvasState;
}

enum class RenderMode {
    Overlay,  // straight onto the screen, above everything; its world positions are pixels
    Camera,   // fills the view of `worldCamera`
    World,    // a plane in the world
};

class Canvas : public InterfacePart {
public:
    Canvas();
    ~Canvas() override;

    /// Of the outermost canvas, as are camera and scale.
    RenderMode Mode() const { return Root()->mode_; }
    void SetMode(RenderMode mode);
    /// None when it was destroyed or never set: a canvas in mode Camera is then drawn straight onto the screen, one in
    /// mode World by the main camera.
    Camera* WorldCamera() const;
    void SetWorldCamera(Camera* camera);
    /// From a camera that is no child of the canvas.
    float planeDistance = 100;
    /// Pixels for one unit of the canvas. On a canvas with a scaler, the scaler sets it.
    float ScaleFactor() const { return Root()->scaleFactor_; }
    void SetScaleFactor(float factor);

    bool OverrideSorting() const { return overrideSorting_; }
    void SetOverrideSorting(bool on);
    /// Higher ones are drawn later and hit first. Kept, but without effect, while a nested canvas doesn't override.
    int SortingOrder() const { return sortingOrder_; }
    void SetSortingOrder(int order);

    bool IsRoot() const { return Root() == this; }
    Canvas* Root() const;

    void WhenCreated() override;
    void WhenEnded() override;

    detail::CanvasState& State() const { return *state_; }  // what is drawn of it; for the interface's own system

private:
    friend class UiSystem;
    RenderMode mode_ = RenderMode::Overlay;
    Ref<Camera> camera_;
    float scaleFactor_ = 1;
    bool overrideSorting_ = false;
    int sortingOrder_ = 0;
    std::unique_ptr<detail::CanvasState> state_;

    // The outermost one is looked for again when it was moved, or when canvases came or went.
    static inline uint32_t changes_ = 0;
    mutable Ref<Canvas> root_;
    mutable uint32_t rootChanges_ = 0, rootMoves_ = 0;
};

/// ConstantPixelSize: one unit is `scaleFactor` pixels. ScaleWithScreenSize: width (match 0) or height (match 1) of the
/// reference resolution always fills the screen.
enum class ScaleMode { ConstantPixelSize, ScaleWithScreenSize };

/// Sizes the outermost canvas. Changes are seen at once, at the latest in the next frame.
class CanvasScaler : public Component {
public:
    ScaleMode scaleMode = ScaleMode::ScaleWithScreenSize;
    vec2 referenceResolution{1334, 750};
    float matchWidthOrHeight = 0;
    float scaleFactor = 1;
    /// Pixels for one unit on a screen of this size.
    float Factor(vec2 screen) const;
    void WhenEnabled() override;
};

/// Switches the pointer's hits on a canvas; a canvas without one is hit.
class GraphicRaycaster : public InterfacePart {
public:
    GraphicRaycaster() : InterfacePart(Part::Raycaster) {}
};

/// Fades, blocks and switches off everything below it. Groups multiply.
class CanvasGroup : public InterfacePart {
public:
    CanvasGroup() : InterfacePart(Part::Group) {}
    float Alpha() const { return alpha_; }
    void SetAlpha(float alpha);
    /// Selectables below it react.
    bool Interactable() const { return interactable_; }
    void SetInteractable(bool interactable);
    /// The pointer hits graphics below it.
    bool BlocksRaycasts() const { return blocksRaycasts_; }
    void SetBlocksRaycasts(bool blocks);
    bool IgnoreParentGroups() const { return ignoreParentGroups_; }
    void SetIgnoreParentGroups(bool ignore);

private:
    float alpha_ = 1;
    bool interactable_ = true, blocksRaycasts_ = true, ignoreParentGroups_ = false;
};

/// Shows what lies below it only inside its rectangle. Cheap; for upright rectangles.
class RectMask : public InterfacePart {
public:
    RectMask() : InterfacePart(Part::RectMask) {}
};

/// Shows what lies below it only where the graphic on its own object has drawn something.
class Mask : public InterfacePart {
public:
    Mask() : InterfacePart(Part::Mask) {}
    bool ShowGraphic() const { return showGraphic_; }
    void SetShowGraphic(bool show);

private:
    bool showGraphic_ = true;
};
}  // namespace engine
