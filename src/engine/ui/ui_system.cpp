/*
 * Sizes, lays out, meshes and draws the canvases, and finds what lies under a point. In the layout
 * stage UpdateNow settles the layouts, makes the meshes of the graphics listed in changed_ and
 * lets the active root canvases join the result. Drawing goes through Elements, which sorts
 * canvases into groups and flattens their batches into one list; AddItems passes that list on for
 * a camera and DrawOverlays draws it onto the screen. RaycastAll walks the same kind of groups and
 * turns the result round. Components' own code runs in between and may change the lists, hence the
 * loops by index and the checks for null.
 */
#include "engine/ui/ui_system.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/ui/detail/canvas_state.h"
#include "engine/ui/event_system.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"

namespace engine {
using detail::CanvasNode;
using detail::CanvasState;

UiSystem::UiSystem(World& world) : world_(world) {
    world.Get<Rendering>().AddSource(*this);  // made before and ended after the interface
    world.At(
        Stage::Input,
        [this] {
            for (size_t i = 0; i < canvases_.size(); ++i)
                if (canvases_[i]->IsRoot()) SizeRoot(*canvases_[i]);
        },
        50);
    world.At(Stage::Pointer, [] {
        if (EventSystem* events = EventSystem::Current()) events->Process();
    });
    world.At(Stage::Layout, [this] {
        RunFades();
        UpdateNow();
    });
    world.At(Stage::Overlays, [this] { DrawOverlays(); });
}
UiSystem::~UiSystem() {
    if (Rendering* rendering = Rendering::Existing()) rendering->RemoveSource(*this);
    Destroy(plain_.Get());
}
UiSystem& UiSystem::Current() {
    return World::Current().Get<UiSystem>();
}

vec2 UiSystem::ScreenSize() const {
    Graphics& graphics = world_.Get<Graphics>();
    return {float(graphics.Width()), float(graphics.Height())};
}

Material* UiSystem::PlainMaterial() {
    if (!plain_) plain_ = Material::Make("UI/Default");
    return plain_.Get();
}

void UiSystem::Add(Canvas& canvas) {
    canvases_.push_back(&canvas);
}
void UiSystem::Remove(Canvas& canvas) {
    std::erase(canvases_, &canvas);
}
void UiSystem::Add(LayoutController& layout) {
    layouts_.push_back(&layout);
}
void UiSystem::Remove(LayoutController& layout) {
    for (auto& entry : layouts_)
        if (entry == &layout) entry = nullptr;  // the list may be under way
}
// The flag keeps a graphic in the list once, however often it changes. UpdateNow clears it when it
// takes the graphic off the list.
void UiSystem::MeshChanged(Graphic& graphic) {
    if (graphic.listed_) return;
    graphic.listed_ = true;
    changed_.push_back(&graphic);
}

// A new tint replaces a fade that is still running and starts from the tint shown at that moment,
// so nothing jumps: a fade from alpha 0 to 1 that is turned back half way starts at 0.5. If the
// wanted tint is the one shown, the running fade just ends there.
void UiSystem::Tint(Graphic& graphic, Color tint, float seconds) {
    std::erase_if(fades_, [&](const Fade& fade) { return fade.graphic == &graphic; });
    if (graphic.tint_ == tint) return;
    if (seconds > 0) return void(fades_.push_back({&graphic, graphic.tint_, tint, world_.clock.realTime, seconds}));
    graphic.tint_ = tint;
    MeshChanged(graphic);
}
void UiSystem::RunFades() {
    for (size_t i = 0; i < fades_.size();) {
        Fade& fade = fades_[i];
        Graphic* graphic = fade.graphic.Get();
        // Tint lists only fades with more than 0 seconds, so the division holds. For a fade of 0.1
        // seconds, 0.05 seconds after its begin gives t = 0.5.
        float t = std::clamp(float(world_.clock.realTime - fade.begin) / fade.seconds, 0.0f, 1.0f);
        if (graphic) {
            auto mix = [t](float a, float b) { return a + (b - a) * t; };
            graphic->tint_ = {mix(fade.from.r, fade.to.r), mix(fade.from.g, fade.to.g), mix(fade.from.b, fade.to.b),
                              mix(fade.from.a, fade.to.a)};
            MeshChanged(*graphic);
        }
        // Erasing moves the next fade to place i, so i advances only when nothing was erased. A
        // fade whose graphic is gone ends at once.
        if (!graphic || t >= 1)
            fades_.erase(fades_.begin() + long(i));
        else
            ++i;
    }
}

void UiSystem::SizeRoot(Canvas& root) {
    RectTransform* place = root.Owner().Rectangle();
    if (!place || !root.Owner().Active() || !root.IsRoot() || root.mode_ == RenderMode::World) return;
    vec2 screen = ScreenSize();
    if (auto* scaler = root.Owner().GetComponent<CanvasScaler>(); scaler && scaler->Enabled())
        root.scaleFactor_ = scaler->Factor(screen);
    // The canvas measures itself in its own units: a screen of 1920 x 1080 at a scale factor of 2
    // gives 960 x 540.
    vec2 size = screen / root.scaleFactor_;
    if (Camera* camera = root.mode_ == RenderMode::Camera ? root.camera_.Get() : nullptr) {
        // A camera below the canvas moves with it: then only the scale is driven.
        bool own = camera->GetTransform().IsChildOf(place);
        float distance = own ? 0 : root.planeDistance;
        // Half the height that the camera sees at the canvas's plane. pi / 360 turns degrees into
        // radians and halves the angle: 60 degrees at distance 100 gives tan(30 degrees) x 100 =
        // 57.7. With a canvas 540 units high the scale below becomes 115.5 / 540 = 0.214, which
        // fills the view exactly.
        float half =
            camera->orthographic
                ? camera->orthographicSize
                : std::tan(camera->fieldOfView * pi / 360) *
                      (own ? std::abs(camera->GetTransform().LocalPosition().z * place->WorldScale().z) : distance);
        float scale = 2 * half / size.y;
        if (place->Size() != size) place->SetSize(size);
        // A canvas scaled to zero keeps that scale; sizing it doesn't bring it back.
        if (place->LocalScale() != vec3(0) && place->LocalScale() != vec3(scale)) place->SetLocalScale(vec3(scale));
        if (!own) {
            Transform& from = camera->GetTransform();
            vec3 position = from.Position() + from.Forward() * distance;
            if (place->Position() != position) place->SetPosition(position);
            if (place->Rotation() != from.Rotation()) place->SetRotation(from.Rotation());
        }
        return;
    }
    // A canvas in Camera mode that has no camera comes here too and is placed like an overlay.
    if (place->Size() != size) place->SetSize(size);
    if (place->LocalScale() != vec3(0) && place->LocalScale() != vec3(root.scaleFactor_))
        place->SetLocalScale(vec3(root.scaleFactor_));
    // World units are screen pixels here, with the lower left corner at the origin. A pivot of
    // (0.5, 0.5) on 1920 x 1080 puts the canvas at (960, 540). Elements builds its overlay matrix
    // on the same rule.
    vec3 position(screen * place->Pivot(), 0);
    if (place->Position() != position) place->SetPosition(position);
}

// --- keeping it fresh -----------------------------------------------------------------------------------------------

/// One broken component spoils neither the frame nor its neighbours.
template <class F>
static void TryOn(Component& component, F&& call) {
    try {
        call();
    } catch (const std::exception& error) {
        LogException(error, component.Describe());
    }
}
static void ResizedGraphic(Graphic& graphic) {
    TryOn(graphic, [&] {
        graphic.SetLayoutDirty();
        graphic.SetVerticesDirty();
    });
}

// Brings layouts and meshes up to date at once. A call from within, such as from a mesh hook,
// returns without doing anything, because the outer call still works on the shared lists. The flag
// is taken back by a destructor, so an exception can't leave it set.
void UiSystem::UpdateNow() {
    if (updating_) return;
    struct Flag {
        bool& on;
        explicit Flag(bool& flag) : on(flag) { on = true; }
        ~Flag() { on = false; }
    } flag(updating_);
    CallScope scope;
    RunLayouts();
    for (size_t i = 0; i < scrollViews_.size(); ++i) scrollViews_[i]->ShowBars();
    // A mesh hook may move and change others: they follow in the same frame, as long as it comes to an end.
    for (int round = 0; round < 4; ++round) {
        // Refresh collects in making_ the graphics whose size is new. They are marked dirty before
        // the meshes are made, and the layouts run again because those marks may matter to them.
        making_.clear();
        for (size_t i = 0; i < canvases_.size(); ++i)
            if (canvases_[i]->Owner().Active() && canvases_[i]->IsRoot()) canvases_[i]->State().Refresh(making_);
        for (size_t i = 0; i < making_.size(); ++i)
            if (Graphic* graphic = making_[i].Get()) ResizedGraphic(*graphic);
        if (!making_.empty()) RunLayouts();
        if (changed_.empty()) break;
        // After the swap, changes made by hooks land in the empty changed_ and wait for the next
        // round. What is still listed after the fourth round stays there for the next call.
        making_.swap(changed_);
        changed_.clear();
        for (auto& entry : making_) {
            Graphic* graphic = entry.Get();
            if (!graphic) continue;
            // Cleared before the mesh is built, so that a graphic that changes during its own hook
            // can be listed again.
            graphic->listed_ = false;
            if (!graphic->ActiveAndEnabled()) continue;
            Canvas* canvas = graphic->GetCanvas();
            if (!canvas) {
                if (!std::exchange(toldOfCanvas_, true))
                    Warn("{} isn't drawn: no canvas lies above it; docs/things.md shows a text in the world",
                         graphic->Describe());
                continue;
            }
            // Tint lists a graphic without making it stale. Its mesh then stays as it is, and only
            // the canvas is told.
            if (graphic->stale_) {
                graphic->BuildMesh();
                ++counters.meshes;
            }
            canvas->State().MeshMade(*graphic);
        }
    }
    for (size_t i = 0; i < canvases_.size(); ++i)
        if (canvases_[i]->Owner().Active() && canvases_[i]->IsRoot()) canvases_[i]->State().Join(*this);
}

/// The outermost layout that this one's size matters to.
static SceneObject* LayoutRootOf(SceneObject& object) {
    // Climbs as long as the parent has a working LayoutGroup. For a row in a column in a plain
    // panel the answer is the column, since the panel doesn't arrange its children.
    SceneObject* root = &object;
    while (SceneObject* above = root->Parent()) {
        auto* group = above->GetComponent<LayoutGroup>();
        if (!group || !group->ActiveAndEnabled()) break;
        root = above;
    }
    return root;
}

// Asks children before their parent, because a group's wishes are made up from those of its
// children. Called once for each axis.
static void LayoutInput(SceneObject& object, int axis) {
    if (!object.Active() || !object.Rectangle()) return;
    // Below a rectangle without any layout there may be others, but their sizes don't matter above.
    bool lays = false;
    for (Component* component : object.Components())
        lays |= component->ActiveAndEnabled() && dynamic_cast<LayoutController*>(component);
    if (lays)
        for (size_t i = 0; i < object.Children().size(); ++i) LayoutInput(*object.Children()[i], axis);
    auto& components = object.Components();
    for (size_t i = 1; i < components.size(); ++i) {
        if (!components[i]->ActiveAndEnabled()) continue;
        if (auto* element = dynamic_cast<ILayoutElement*>(components[i]))
            TryOn(*components[i], [&] { axis == 0 ? element->InputHorizontal() : element->InputVertical(); });
    }
}
// The opposite order to LayoutInput: an object is placed before its children, so they share out a
// size that is already final for this pass.
static void PlaceLayouts(SceneObject& object, int axis) {
    if (!object.Active() || !object.Rectangle()) return;
    auto& components = object.Components();
    bool lays = false;
    // The first pass takes only the SizeFitters and the second only the other layouts.
    for (int fitters = 1; fitters >= 0; --fitters)  // an object's own size comes before its children's
        for (size_t i = 1; i < components.size(); ++i) {
            auto* layout = dynamic_cast<LayoutController*>(components[i]);
            if (!layout || !layout->ActiveAndEnabled() ||
                (dynamic_cast<SizeFitter*>(layout) != nullptr) != (fitters == 1))
                continue;
            lays = true;
            TryOn(*layout, [&] { axis == 0 ? layout->SetLayoutHorizontal() : layout->SetLayoutVertical(); });
        }
    if (lays)
        for (size_t i = 0; i < object.Children().size(); ++i) PlaceLayouts(*object.Children()[i], axis);
}

// Repeats until no layout is due, since one pass may change the shape or size of something that
// another layout watches. Eight rounds are the limit, so layouts that keep disturbing each other
// can't hang the frame.
void UiSystem::RunLayouts() {
    std::erase(layouts_, nullptr);
    for (int round = 0; round < 8; ++round) {
        layoutRoots_.clear();
        for (size_t i = 0; i < layouts_.size(); ++i) {
            LayoutController* layout = layouts_[i];
            if (!layout) continue;
            Transform& place = layout->GetTransform();
            // A layout is due when it is fresh, when its shape count has moved on, or when it has
            // moved and its size differs from the one last seen. A mere move is noted in
            // seenMoves_, so the size isn't compared again until the next one.
            bool due = layout->fresh_ || layout->seenShape_ != place.ShapeChanges();
            if (!due && layout->seenMoves_ != place.MoveCount()) {
                due = layout->Owner().Rectangle() && layout->Owner().Rectangle()->Size() != layout->seenSize_;
                layout->seenMoves_ = place.MoveCount();
            }
            if (!due) continue;
            // Several layouts below one root need only one pass over it, so each root is listed
            // once.
            Component* root = &LayoutRootOf(layout->Owner())->GetTransform();
            if (std::find(layoutRoots_.begin(), layoutRoots_.end(), root) == layoutRoots_.end())
                layoutRoots_.push_back(root);
        }
        if (layoutRoots_.empty()) return;
        for (size_t i = 0; i < layoutRoots_.size(); ++i) {
            Component* root = layoutRoots_[i].Get();
            if (!root) continue;
            ++counters.layouts;
            // The horizontal axis is finished before the vertical one is asked, because a height
            // can depend on the width, as with wrapped text.
            LayoutInput(root->Owner(), 0);
            PlaceLayouts(root->Owner(), 0);
            LayoutInput(root->Owner(), 1);
            PlaceLayouts(root->Owner(), 1);
        }
        // Notes the state after the pass for the layouts under the roots just handled. Without it,
        // the sizes that the pass itself set would look like new changes and start every further
        // round. Layouts under other roots keep their marks and are judged next round.
        for (LayoutController* layout : layouts_) {
            if (!layout) continue;
            // What the pass did itself is no reason for another one, unless the layout's own size is new.
            bool inPass = false;
            SceneObject* root = LayoutRootOf(layout->Owner());
            for (auto& entry : layoutRoots_) inPass |= entry == &root->GetTransform();
            if (!inPass) continue;
            layout->fresh_ = false;
            layout->seenShape_ = layout->GetTransform().ShapeChanges();
            layout->seenMoves_ = layout->GetTransform().MoveCount();
            if (layout->Owner().Rectangle()) layout->seenSize_ = layout->Owner().Rectangle()->Size();
        }
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

gpu::BufferId UiSystem::Indices(uint32_t quads) {
    // One buffer serves all canvases and is replaced only when it is too short.
    if (quads <= indexQuads_ && indices_) return indices_;
    gpu::Device& device = world_.Get<Graphics>().Device();
    // Half as much again is kept in reserve, so steady growth doesn't make a new buffer each time:
    // 3000 quads get room for 4500, and 100 get the least, 2048.
    indexQuads_ = std::max(2048u, quads + quads / 2);
    std::vector<uint32_t> indices;
    indices.reserve(size_t(indexQuads_) * 6);
    // Two triangles for each quad. The second quad owns vertices 4 to 7 and gets the indices 4, 5,
    // 6, 6, 7, 4.
    for (uint32_t v = 0; v < indexQuads_ * 4; v += 4)
        for (uint32_t corner : {0u, 1u, 2u, 2u, 3u, 0u}) indices.push_back(v + corner);
    indices_ = {device,
                device.CreateBuffer({.kind = gpu::BufferKind::Index, .size = indices.size() * 4, .name = "quads"},
                                    indices.data())};
    return indices_;
}

/// Who draws a canvas; none: it goes straight onto the screen.
static Camera* CameraOf(const Canvas& root) {
    if (root.Mode() == RenderMode::Overlay) return nullptr;
    Camera* camera = root.WorldCamera();
    // A world canvas without a camera falls back on the main one. In Camera mode the answer stays
    // null, and the canvas is drawn as an overlay.
    return camera || root.Mode() != RenderMode::World ? camera : Camera::Main();
}

// Lists the canvases that are sorted on their own: the roots, and nested ones that override
// sorting. Other nested canvases are reached through their parent. Drawing asks for one camera's
// groups or, with null, for the overlays; hits ask for all.
void UiSystem::FindGroups(std::vector<Group>& groups, Camera* camera, bool all) {
    groups.clear();
    for (size_t i = 0; i < canvases_.size(); ++i) {
        Canvas* canvas = canvases_[i];
        if (!canvas->Owner().Active()) continue;
        Canvas* root = canvas->Root();
        if (canvas != root && !canvas->OverrideSorting()) continue;
        Camera* served = CameraOf(*root);
        if ((!all && served != camera) || (root->Mode() == RenderMode::World && !served)) continue;
        Group group{canvas, served, canvas->SortingOrder()};
        // Back to front: cameras by depth, then the canvases without a camera, which lie over
        // everything. Within one camera the sorting order decides.
        auto before = [](const Group& a, const Group& b) {
            if (a.camera != b.camera) return a.camera && (!b.camera || a.camera->depth < b.camera->depth);
            return a.order < b.order;
        };
        // upper_bound puts a group behind its equals, so canvases of the same order keep their
        // order in canvases_.
        groups.insert(std::upper_bound(groups.begin(), groups.end(), group, before), group);
    }
}

/// Whole pixels that a rectangle of the canvas covers on the target.
static gpu::Rect Scissor(const mat4& toClip, const vec4& clip, vec2 target) {
    // The box around the four projected corners; a turned rectangle therefore gets a box larger
    // than itself.
    vec2 low(3.4e38f), high(-3.4e38f);
    for (int i = 0; i < 4; ++i) {
        vec4 p = toClip * vec4(i & 1 ? clip.z : clip.x, i & 2 ? clip.w : clip.y, 0, 1);
        // A corner at or behind the eye has no usable place on the screen, so the whole target is
        // allowed instead.
        if (p.w <= 0) return {0, 0, int(target.x), int(target.y)};
        vec2 pixel = (vec2(p) / p.w * 0.5f + 0.5f) * target;
        low = {std::min(low.x, pixel.x), std::min(low.y, pixel.y)};
        high = {std::max(high.x, pixel.x), std::max(high.y, pixel.y)};
    }
    // Both edges are rounded and the width is their difference, so neighbours that share an edge
    // neither overlap nor leave a gap: 10.4 to 20.6 becomes 10 to 21, 11 pixels wide. A box wholly
    // outside the target ends up with a width or height of 0.
    auto whole = [](float value, float most) { return value > 0 ? int(std::round(std::min(value, most))) : 0; };
    int x = whole(low.x, target.x), y = whole(low.y, target.y);
    return {x, y, whole(high.x, target.x) - x, whole(high.y, target.y) - y};
}

// Adds the canvas's batches to elements_ in drawing order and goes into a nested canvas at the
// step where it stands, so that what follows it is drawn over it. Nested canvases take over the
// group's sorting order.
void UiSystem::Collect(Canvas& canvas, const mat4& viewProjection, vec2 target, uint32_t layers, const Group& group) {
    static const gpu::Name mainTexture("_MainTex"), stencil("_Stencil"), readMask("_StencilReadMask"),
        writeMask("_StencilWriteMask"), compare("_StencilComp"), operation("_StencilOp"), colorMask("_ColorMask");
    CanvasState& state = canvas.State();
    if (!canvas.Owner().Active() || state.hiddenOutside) return;
    gpu::Device& device = world_.Get<Graphics>().Device();
    // A canvas on a layer that the camera leaves out draws nothing itself, but its steps are still
    // walked, since nested canvases may be on other layers.
    bool seen = layers >> canvas.Owner().Layer() & 1;
    if (seen) state.Upload(*this, device);
    const mat4& world = canvas.GetTransform().ToWorld();
    for (auto& step : state.steps) {
        if (step.nested) {
            Collect(*step.nested, viewProjection, target, layers, group);
            continue;
        }
        auto& batch = state.batches[size_t(step.batch)];
        Material* material = batch.material.Get();
        if (!seen || !batch.quads || !material) continue;
        CanvasElement element;
        if (batch.clipped) {
            element.scissor = Scissor(viewProjection * world, batch.clip, target);
            // An empty box has to be dropped here, because DrawOverlays takes a width of 0 to mean
            // that there is no scissor.
            if (element.scissor.width <= 0 || element.scissor.height <= 0) continue;
        }
        Texture* texture = batch.texture.Get();
        gpu::TextureId id = texture ? texture->Gpu() : gpu::TextureId();
        if (!id) {
            if (batch.values.Has(mainTexture)) batch.values.Remove(mainTexture);
        } else if (batch.shown != id || !batch.values.Has(mainTexture)) {
            batch.values.SetTexture(mainTexture, id);
        }
        batch.shown = id;
        // The four mask values packed into one number, so the stencil properties are touched only
        // when one of them has changed. Stencil 1 with opens 2 gives 1 + 2 x 256 = 513.
        uint32_t look = uint32_t(batch.stencil) | uint32_t(batch.opens) << 8 | uint32_t(batch.closes) << 16 |
                        uint32_t(batch.invisible) << 24;
        if (look != batch.look) {
            batch.look = look;
            uint8_t changes = batch.opens | batch.closes;
            if (!batch.stencil && !changes) {
                for (auto name : {stencil, readMask, writeMask, compare, operation, colorMask})
                    batch.values.Remove(name);
            } else {
                // All masks around must be there; a mask's own graphic writes its bit, and takes it away behind its
                // children.
                batch.values.SetInt(stencil, batch.stencil | batch.opens);
                // For a mask with bit 2 inside a mask with bit 1, the reference is 3, the read
                // mask 1 and the write mask 2: it draws where bit 1 is set and adds bit 2. When it
                // closes, the reference is only 1, so the same write mask sets bit 2 back to 0.
                batch.values.SetInt(readMask, batch.stencil);
                batch.values.SetInt(writeMask, changes);
                batch.values.SetInt(compare, int(batch.stencil ? gpu::Compare::Equal : gpu::Compare::Always));
                batch.values.SetInt(operation, int(changes ? gpu::StencilOp::Replace : gpu::StencilOp::Keep));
                // An invisible mask still writes its stencil bits, but no colour.
                if (batch.invisible)
                    batch.values.SetInt(colorMask, 0);
                else
                    batch.values.Remove(colorMask);
            }
        }
        element.geometry = state.geometry;
        // Counted in indices, six for each quad: a batch that begins at quad 10 begins at index
        // 60.
        element.first = batch.firstQuad * 6;
        element.count = batch.quads * 6;
        element.material = material;
        // Points into the canvas's own batch, so an element must be used before the batches are
        // made anew.
        element.values = &batch.values;
        element.order = group.order;
        element.layer = canvas.Owner().Layer();
        element.world = world;
        element.canvas = group.canvas->Root();
        elements_.push_back(element);
    }
}

// The result lies in elements_ and holds until the next call, which clears it.
std::span<const CanvasElement> UiSystem::Elements(Camera* camera, vec2 pixels) {
    elements_.clear();
    FindGroups(groups_, camera, false);
    if (groups_.empty()) return {};
    mat4 toClip(1);
    if (camera) {
        toClip = camera->Projection() * camera->View();
    } else {  // the world of such canvases is the screen, in pixels
        // Maps pixels to the range from -1 to 1: on a width of 1920, x = 960 becomes 960 x 2 /
        // 1920 - 1 = 0. The small factor for z keeps content up to 10000 units from the plane
        // within the range.
        toClip[0][0] = 2 / pixels.x, toClip[1][1] = 2 / pixels.y, toClip[2][2] = 0.0001f;
        toClip[3] = vec4(-1, -1, 0, 1);
        overlayCamera_.SetMatrix("eng_ViewProjection", toClip);
    }
    // One for all canvases: it must not be made anew between them, or those before would draw with none.
    size_t longest = 0;
    for (Canvas* canvas : canvases_) longest = std::max(longest, canvas->State().vertices.size() / 4);
    if (longest) Indices(uint32_t(longest));
    for (auto& group : groups_)
        Collect(*group.canvas, toClip, pixels, camera ? uint32_t(camera->cullingMask) : ~0u, group);
    return elements_;
}

void UiSystem::AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) {
    for (const CanvasElement& element : Elements(&camera, pixels)) {
        DrawItem item;
        item.geometry = element.geometry;
        item.first = element.first, item.count = element.count;
        item.material = element.material;
        item.values = element.values;
        item.layer = element.layer;
        item.sortingOrder = element.order;
        item.queue = 3000;  // one for all, so that texts and images keep their order
        // The view looks along negative z, hence the sign. All elements of one root get the same
        // distance, so sorting by distance can't pull a nested canvas away from its parent.
        item.distance = std::max(0.0f, -(camera.View() * vec4(element.canvas->GetTransform().Position(), 1)).z);
        item.world = element.world;
        item.scissor = element.scissor;
        items.push_back(item);
    }
}

void UiSystem::DrawOverlays() {
    auto elements = Elements(nullptr, ScreenSize());
    if (elements.empty()) return;
    Graphics& graphics = world_.Get<Graphics>();
    gpu::Device& device = graphics.Device();
    device.SetTarget({graphics.Screen(), graphics.ScreenDepth()});
    device.ClearDepth();  // for the stencil of masks
    static const gpu::Name toWorld("obj_ObjectToWorld");
    // Remembers whether the device still has a scissor set, so that an element without one isn't
    // cut by its predecessor's.
    bool scissored = false;
    for (const CanvasElement& element : elements) {
        gpu::Shader& shader = element.material->GpuShader();
        const gpu::PropertyTable& values = element.material->ReadyValues();
        if (element.scissor.width > 0)
            device.SetScissor(element.scissor), scissored = true;
        else if (scissored)
            device.DisableScissor(), scissored = false;
        gpu::Program& program = shader.Get(0, graphics.keywords, element.material->keywords);
        program.Use({element.values, &values, &shader.defaults(), &overlayCamera_, &graphics.globals});
        program.Set(toWorld, element.world);
        gpu::RenderState state = shader.State(0, {element.values, &values, &shader.defaults()});
        // Overlays cover each other by their order in the list alone, whatever depth their shader
        // asks for.
        state.depth = gpu::Compare::Always;
        device.SetState(state);
        device.Draw({.geometry = element.geometry, .first = element.first, .count = element.count});
    }
    // Leaves the device without a scissor, so later drawing isn't cut.
    if (scissored) device.DisableScissor();
}

// --- hits -----------------------------------------------------------------------------------------------------------

namespace {
// What stays the same during the search through one group. Nested canvases add to the same hits
// and take over the group's order.
struct HitSearch {
    vec2 screenPoint;
    Camera* camera;
    Ray ray;  // in the world
    std::vector<UiHit>& hits;
    int order;
};
}  // namespace

// Walks the nodes from back to front and adds those that the ray meets. A parent stands before its
// children, and its end is the place behind its last descendant, which lets a whole branch be
// skipped.
static void FindHits(Canvas& canvas, const HitSearch& search) {
    CanvasState& state = canvas.State();
    if (!canvas.Owner().Active() || state.hiddenOutside || state.nodes.empty() || state.nodes[0].hidden) return;
    // The direction goes in with w = 0, so it is turned and scaled but not shifted, and it isn't
    // normalised afterwards. That way one t names the same point in the world, in the canvas and
    // in a node's own space.
    mat4 toLocal = canvas.GetTransform().ToLocal();
    vec3 origin = vec3(toLocal * vec4(search.ray.origin, 1)), way = vec3(toLocal * vec4(search.ray.direction, 0));
    auto* raycaster = canvas.Owner().GetComponent<GraphicRaycaster>();
    bool hit = canvas.Enabled() && (!raycaster || raycaster->Enabled());
    for (int i = 0; i < int(state.nodes.size()); ++i) {
        CanvasNode& node = state.nodes[size_t(i)];
        if (node.hidden) {
            // The loop's own step then leads to node.end, the first node outside the branch.
            i = node.end - 1;
            continue;
        }
        if (node.nested) {
            if (!node.nested->OverrideSorting()) FindHits(*node.nested, search);
            continue;
        }
        // A mask is tested even if it can't be hit itself, because its area decides whether its
        // children can be.
        if (!node.graphic || !node.rectangle ||
            (!node.mask && (!hit || !node.graphic->raycastTarget || !node.self.hits)))
            continue;
        vec3 from = origin, along = way;
        // A flat node is only scaled and shifted, so no inverse is needed: with scale 2 and offset
        // 10, x = 30 on the canvas is (30 - 10) / 2 = 10 on the node. A z scale of 0 counts as 1
        // to keep the division possible.
        if (node.flat) {
            vec3 scale(node.toCanvas[0][0], node.toCanvas[1][1], node.toCanvas[2][2] != 0 ? node.toCanvas[2][2] : 1);
            from = (from - vec3(node.toCanvas[3])) / scale, along = along / scale;
        } else {
            if (glm::determinant(glm::mat3(node.toCanvas)) == 0) continue;
            mat4 back = glm::inverse(node.toCanvas);
            from = vec3(back * vec4(from, 1)), along = vec3(back * vec4(along, 0));
        }
        // A ray along the node's plane never meets it at a single point.
        if (std::abs(along.z) < 1e-12f) continue;
        float t = -from.z / along.z;
        vec2 point = vec2(from + along * t);
        Rect area = node.rectangle->Rectangle();
        // A negative t means that the plane lies behind the start of the ray.
        bool inside = t >= 0 && area.Contains(point);
        if (!inside) {
            if (node.mask) i = node.end - 1;  // nothing below it shows here
            continue;
        }
        if (!hit || !node.graphic->raycastTarget || !node.self.hits) continue;
        // The clip rectangle is in canvas space, so the point is taken from the untouched ray. Its
        // low edges belong to it and its high edges don't, so a point on the border of two
        // neighbours hits only one.
        if (node.self.clipped) {
            vec2 p = vec2(origin + way * t);
            if (p.x < node.self.clip.x || p.y < node.self.clip.y || p.x >= node.self.clip.z || p.y >= node.self.clip.w)
                continue;
        }
        // The graphic's own test comes last, after all the cheaper ones have passed.
        if (!node.graphic->IsHitAt(search.screenPoint, search.camera)) continue;
        UiHit found;
        found.object = node.object;
        found.canvas = &canvas;
        found.worldPosition = search.ray.origin + search.ray.direction * t;
        found.screenPosition = search.screenPoint;
        found.distance = search.camera ? t : 0;
        found.sortingOrder = search.order;
        found.depth = i;
        search.hits.push_back(found);
    }
}

// Finds everything under a screen point, the frontmost first. Canvases are refreshed beforehand,
// so changes made since the last update count; graphics whose size turned out new are only marked
// here, and their meshes wait for UpdateNow.
void UiSystem::RaycastAll(vec2 point, std::vector<UiHit>& hits) {
    hits.clear();
    CallScope scope;
    auto& resized = resized_;
    resized.clear();
    for (size_t i = 0; i < canvases_.size(); ++i)
        if (canvases_[i]->Owner().Active() && canvases_[i]->IsRoot()) canvases_[i]->State().Refresh(resized);
    for (size_t i = 0; i < resized.size(); ++i)
        if (Graphic* graphic = resized[i].Get()) ResizedGraphic(*graphic);
    FindGroups(hitGroups_, nullptr, true);
    for (size_t i = 0; i < hitGroups_.size(); ++i) {
        Group group = hitGroups_[i];  // a filter may search, too
        Camera* camera = group.camera;
        if (camera && (!camera->ActiveAndEnabled() || !camera->PixelRect().Contains(point))) continue;
        // Without a camera the world is the screen, so the ray starts at the pixel itself, 10000
        // in front of the plane z = 0, and runs straight through it.
        HitSearch search{point, camera, camera ? camera->ScreenRay(point) : Ray{{point, -10000}, {0, 0, 1}}, hits,
                         group.order};
        FindHits(*group.canvas, search);
    }
    // Groups and nodes were walked in drawing order, so the last hit found is the one on top.
    std::reverse(hits.begin(), hits.end());
}
}  // namespace engine

GROWS(engine::UiSystem::canvases_);
GROWS(engine::UiSystem::layouts_);
GROWS(engine::UiSystem::scrollViews_);
GROWS(engine::UiSystem::changed_);
GROWS(engine::UiSystem::making_);
GROWS(engine::UiSystem::resized_);
GROWS(engine::UiSystem::elements_);
GROWS(engine::UiSystem::groups_);
GROWS(engine::UiSystem::hitGroups_);
GROWS(engine::UiSystem::layoutRoots_);
GROWS(engine::UiSystem::fades_);
