#pragma once
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "engine/graphics/draw_item.h"
#include "engine/graphics/graphics.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_data.h"
#include "engine/ui/graphic.h"

/// The interface of a world: keeps canvases laid out and their meshes fresh, and says what there is to draw.
/// The frame's layout stage runs `UpdateNow`. Canvases with a camera are drawn by that camera, as items of the
/// renderer; those without one are drawn straight onto the screen after all cameras. A canvas that doesn't change costs
/// a comparison a frame and allocates nothing.
/// Example: world.Get<UiSystem>().UpdateNow();   // sizes and texts are right in this moment
namespace engine {

class LayoutController;
class ScrollView;
class World;

/// Triangles of one look. They are drawn in their order, later ones on top.
struct CanvasElement {
    gpu::GeometryId geometry;
    uint32_t first = 0, count = 0;  // indices
    Material* material = nullptr;
    const gpu::PropertyTable* values =
        nullptr;        // its own: "_MainTex" and the mask's stencil numbers; before the material's
    gpu::Rect scissor;  // pixels of the target; without a width: everywhere
    int order = 0;      // sorting order
    int layer = 0;
    mat4 world{1};
    Canvas* canvas = nullptr;  // the outermost one
};

class UiSystem : public ItemSource {
public:
    explicit UiSystem(World& world);
    ~UiSystem() override;
    static UiSystem& Current();

    /// "The canvases are updated at once": layouts, places and meshes.
    void UpdateNow();

    /// What the canvases of this camera show; without one, those drawn straight onto the screen. `pixels` is the size
    /// of the picture. Valid until the next call.
    std::span<const CanvasElement> Elements(Camera* camera, vec2 pixels);
    void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) override;

    /// All hits, front-most first, covered ones too.
    void RaycastAll(vec2 screenPoint, std::vector<UiHit>& hits);

    /// Pixels of the screen.
    vec2 ScreenSize() const;
    /// Of all graphics without one of their own: shader "UI/Default".
    Material* PlainMaterial();

    struct Counters {
        uint64_t meshes = 0;   // graphics whose mesh was made
        uint64_t joins = 0;    // canvases whose triangles were put together anew
        uint64_t patches = 0;  // changes that only overwrote their own triangles
        uint64_t trees = 0;    // canvases whose objects were looked through
        uint64_t layouts = 0;  // trees of layouts that were placed
    };
    Counters counters;

    // --- what the interface's components tell ---
    void Add(Canvas& canvas);
    void Remove(Canvas& canvas);
    void Add(LayoutController& layout);
    void Remove(LayoutController& layout);
    void Add(ScrollView& view) { scrollViews_.push_back(&view); }
    void Remove(ScrollView& view) { std::erase(scrollViews_, &view); }
    void MeshChanged(Graphic& graphic);
    void SizeRoot(Canvas& root);
    void Tint(Graphic& graphic, Color tint, float seconds);

private:
    friend struct detail::CanvasState;
    struct Group {  // canvases that are sorted as one
        Canvas* canvas;
        Camera* camera;
        int order;
    };
    struct Fade {
        Ref<Graphic> graphic;
        Color from, to;
        double begin;
        float seconds;
    };
    void RunFades();
    void RunLayouts();
    void FindGroups(std::vector<Group>& groups, Camera* camera, bool all);
    void DrawOverlays();
    void Collect(Canvas& canvas, const mat4& viewProjection, vec2 target, uint32_t layers, const Group& group);
    gpu::BufferId Indices(uint32_t quads);

    World& world_;
    std::vector<Canvas*> canvases_;
    std::vector<LayoutController*> layouts_;
    std::vector<ScrollView*> scrollViews_;
    std::vector<Ref<Graphic>> changed_, making_, resized_;
    bool toldOfCanvas_ = false;
    std::vector<CanvasElement> elements_;
    std::vector<Group> groups_, hitGroups_;
    std::vector<Ref<Component>> layoutRoots_;
    std::vector<Fade> fades_;
    Ref<Material> plain_;
    gpu::Owned<gpu::BufferId> indices_;
    uint32_t indexQuads_ = 0;
    gpu::PropertyTable overlayCamera_;
    bool updating_ = false;
};
}  // namespace engine
