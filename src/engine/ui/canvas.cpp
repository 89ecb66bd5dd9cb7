/*
 * Stores the settings of canvases, scalers, groups and masks, and passes a change on by one of
 * three routes. Mode, camera and scale have the UiSystem size the canvas again. Settings that
 * alter which steps are drawn, or whom a group switches off, report a changed tree on the
 * transform. The rest only set `lookChanged` in the state of the canvas found above, which
 * CanvasState::Refresh reads and clears.
 */
#include "engine/ui/canvas.h"

#include <algorithm>
#include <cmath>

#include "engine/graphics/camera.h"
#include "engine/scene/world.h"
#include "engine/ui/detail/canvas_state.h"
#include "engine/ui/ui_system.h"

namespace engine {

Canvas::Canvas() : InterfacePart(Part::Canvas), state_(std::make_unique<detail::CanvasState>(*this)) {
    ++changes_;
}
Canvas::~Canvas() = default;

// A canvas without an owner is its own root. Otherwise the walk goes on to the top of the
// hierarchy instead of stopping at the first hit, so the last canvas found is the outermost.
Canvas* Canvas::Root() const {
    if (!OwnerOrNone()) return const_cast<Canvas*>(this);
    uint32_t moves = GetTransform().MoveCount();
    if (rootChanges_ == changes_ && rootMoves_ == moves)
        if (Canvas* known = root_.Get()) return known;
    const Canvas* root = this;
    for (SceneObject* above = Owner().Parent(); above; above = above->Parent())
        if (Canvas* canvas = above->GetComponent<Canvas>()) root = canvas;
    root_ = const_cast<Canvas*>(root);
    rootChanges_ = changes_, rootMoves_ = moves;
    return const_cast<Canvas*>(root);
}

void Canvas::SetMode(RenderMode mode) {
    if (mode_ == mode) return;
    mode_ = mode;
    if (OwnerOrNone() && Owner().Active()) GetWorld().Get<UiSystem>().SizeRoot(*this);
}
Camera* Canvas::WorldCamera() const {
    return Root()->camera_.Get();
}
void Canvas::SetWorldCamera(Camera* camera) {
    if (camera_ == camera) return;
    camera_ = camera;
    if (OwnerOrNone() && Owner().Active()) GetWorld().Get<UiSystem>().SizeRoot(*this);
}
void Canvas::SetScaleFactor(float factor) {
    // Written as a negated comparison so that NaN is turned away along with zero and negative
    // factors.
    if (!(factor > 0) || factor == scaleFactor_) return;
    scaleFactor_ = factor;
    if (OwnerOrNone() && Owner().Active()) GetWorld().Get<UiSystem>().SizeRoot(*this);
}
void Canvas::SetOverrideSorting(bool on) {
    if (overrideSorting_ == on) return;
    overrideSorting_ = on;
    // Plan gives a nested canvas a step of its own only while it doesn't override, so the nodes
    // and the plan must be made again.
    if (OwnerOrNone()) GetTransform().TreeChanged();
}
void Canvas::SetSortingOrder(int order) {
    sortingOrder_ = order;
}

void Canvas::WhenCreated() {
    UiSystem& system = GetWorld().Get<UiSystem>();
    system.Add(*this);
    if (IsRoot()) system.SizeRoot(*this);
    GetTransform().TreeChanged();
}
void Canvas::WhenEnded() {
    // Outdates the root kept by every canvas, since this one may be among them.
    ++changes_;
    if (UiSystem* system = GetWorld().Made<UiSystem>()) system->Remove(*this);
    state_->Release();
}

float CanvasScaler::Factor(vec2 screen) const {
    if (scaleMode == ScaleMode::ConstantPixelSize || referenceResolution.x <= 0 || referenceResolution.y <= 0)
        return scaleFactor > 0.001f ? scaleFactor : 0.001f;
    // Between the two, the factor's logarithm moves evenly.
    float width = std::log2(screen.x / referenceResolution.x), height = std::log2(screen.y / referenceResolution.y);
    // Example: on a 2668 x 750 screen with reference 1334 x 750, width is 1 and height 0. Match 0
    // gives 2, match 1 gives 1, and match 0.5 gives about 1.41.
    return std::exp2(Lerp(width, height, matchWidthOrHeight));
}
void CanvasScaler::WhenEnabled() {
    if (Canvas* canvas = Owner().GetComponent<Canvas>()) GetWorld().Get<UiSystem>().SizeRoot(*canvas);
}

static void LookChanged(const Component& part) {
    // Parts that are off need no report, as AddNode leaves them out of the nodes.
    if (!part.OwnerOrNone() || !part.ActiveAndEnabled()) return;
    if (Canvas* canvas = part.Owner().GetComponentAbove<Canvas>()) canvas->State().lookChanged = true;
}
void CanvasGroup::SetAlpha(float alpha) {
    alpha = alpha > 0 ? std::min(alpha, 1.0f) : 0;
    if (alpha != alpha_) alpha_ = alpha, LookChanged(*this);
}
void CanvasGroup::SetInteractable(bool interactable) {
    if (interactable_ == interactable) return;
    interactable_ = interactable;
    if (OwnerOrNone()) GetTransform().TreeChanged();  // selectables below look again
}
void CanvasGroup::SetBlocksRaycasts(bool blocks) {
    if (blocks != blocksRaycasts_) blocksRaycasts_ = blocks, LookChanged(*this);
}
void CanvasGroup::SetIgnoreParentGroups(bool ignore) {
    if (ignore != ignoreParentGroups_) ignoreParentGroups_ = ignore, LookChanged(*this);
}
void Mask::SetShowGraphic(bool show) {
    // The batch records whether the mask shows, so only a new plan takes this over; `lookChanged`
    // alone would keep the old one.
    if (show != showGraphic_ && OwnerOrNone()) GetTransform().TreeChanged();
    showGraphic_ = show;
}
}  // namespace engine
