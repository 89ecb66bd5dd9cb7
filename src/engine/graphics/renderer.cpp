/*
 * Holds what a scene object shows and turns it into draw items. A renderer keeps a list of
 * materials, the private copies it made of them, a table of shader values and a cached box in the
 * world. Enabling puts it on the world's `Rendering` list and disabling takes it off; a second
 * list holds it from construction to destruction, so that a private copy can find another owner
 * when its maker ends. Derived renderers supply the local box and build items through AddMesh or
 * AddItem; the items point back at the renderer's values instead of copying them.
 */
#include "engine/graphics/renderer.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

/// Every renderer there is, disabled ones too: a private material may be shown by several.
static std::vector<Renderer*>& EveryRenderer() {
    static std::vector<Renderer*> all;
    return all;
}

// The index is read before the push: with three renderers there, the new one gets 3 and then lies
// at 3.
Renderer::Renderer() : everyone_(EveryRenderer().size()) {
    EveryRenderer().push_back(this);
}
Renderer::~Renderer() {
    auto& all = EveryRenderer();
    // Takes constant time at the cost of the order: the last one moves into the gap and learns its
    // new index. Of A, B, C, ending B leaves A, C with C at 1. If this is the last one, it is
    // written onto its own place and then popped.
    all[everyone_] = all.back();
    all[everyone_]->everyone_ = everyone_;
    all.pop_back();
}

void Renderer::WhenEnabled() {
    GetWorld().Get<Rendering>().Add(*this);
}
void Renderer::WhenDisabled() {
    GetWorld().Get<Rendering>().Remove(*this);
}
void Renderer::WhenEnded() {
    EndCopies();
}
// Hands each copy to the first other living renderer that shows it, and destroys it if there is
// none. This renderer's own `materials_` neither count nor change, so one that lives on must be
// given other materials first, or it would still refer to a destroyed copy.
void Renderer::EndCopies() {
    for (auto& own : own_) {
        if (!own) continue;
        Renderer* heir = nullptr;
        for (Renderer* other : EveryRenderer())
            if (other != this && other->Alive() &&
                std::find(other->materials_.begin(), other->materials_.end(), own) != other->materials_.end()) {
                heir = other;
                break;
            }
        if (heir)
            heir->own_.push_back(own);
        else
            Destroy(own.Get());
    }
    own_.clear();
}

// --- materials -------------------------------------------------------------------------------------------------------

void Renderer::SetSharedMaterial(Material* material) {
    if (materials_.empty()) materials_.emplace_back();
    materials_[0] = material;
}
// The first call for a place puts a copy there; later calls find that copy in `own_` and return it
// as it is. Places are handled one by one: two that hold the same shared material end up with two
// copies. A copy that is later replaced in `materials_` stays in `own_` until EndCopies.
Material* Renderer::OwnMaterial(int index) {
    if (index < 0 || size_t(index) >= materials_.size()) return nullptr;
    Ref<Material>& place = materials_[size_t(index)];
    Material* material = place.Get();
    if (!material || std::find(own_.begin(), own_.end(), place) != own_.end()) return material;
    Material* copy = material->Copy();
    copy->name = material->name + " (Instance)";
    own_.push_back(copy);
    place = copy;
    return copy;
}
std::vector<Ref<Material>> Renderer::OwnMaterials() {
    for (size_t i = 0; i < materials_.size(); ++i) OwnMaterial(int(i));
    return materials_;
}
void Renderer::SetOwnMaterials(const std::vector<Ref<Material>>& materials) {
    materials_ = materials;
}

void PropertyBlock::SetTexture(const std::string& name, Texture* texture) {
    // Without a texture the entry goes, so that the material's own one counts again.
    if (texture)
        values.SetTexture(name, texture->Gpu());
    else
        values.Remove(name);
}
Color PropertyBlock::GetColor(const std::string& name) const {
    vec4 v = values.GetVector(name);
    return {v.x, v.y, v.z, v.w};
}
void Renderer::SetValues(const PropertyBlock* block) {
    if (block)
        values_ = block->values;
    else
        values_.Clear();
}

// --- bounds ----------------------------------------------------------------------------------------------------------

const Bounds& Renderer::GetBounds() {
    // The box is made anew if it was marked stale, the transform has moved or the mesh counter has
    // changed. That counter is shared by all meshes, so a change in one makes each renderer work
    // out its box again when next asked.
    uint32_t moves = GetTransform().MoveCount();
    if (!stale_ && moves == moves_ && sizes_ == Mesh::resized) return bounds_;
    stale_ = false;
    moves_ = moves, sizes_ = Mesh::resized;
    bool own = !ownBounds_.IsEmpty();
    bounds_ = own ? ownBounds_ : LocalBounds();
    // Bounds set by hand are in the renderer's own space, so they are moved even where the
    // computed ones already lie in the world.
    if (!bounds_.IsEmpty() && (own || !BoundsInWorld())) bounds_ = bounds_.Moved(GetTransform().ToWorld());
    vec3 size = bounds_.Size();
    // NaN in one direction makes the whole sum NaN, so one test covers all three. The flag is
    // shared with AddMesh: a renderer warns once in its life, for whichever comes first.
    if (std::isnan(size.x + size.y + size.z)) {
        if (!std::exchange(complained_, true)) Warn("{}: its place or size is no number; it isn't seen", Describe());
        bounds_ = Bounds::Empty();
    }
    return bounds_;
}

uint64_t Renderer::LooksMark() const {
    uint64_t mark = values_.stamp();
    for (const Ref<Material>& each : materials_) {
        const Material* material = each.Get();
        // Shift binds tighter than xor: stamp 3 and slot 5 give 3145728 ^ 5 = 3145733. Multiplying
        // after each step makes the order of the materials count.
        mark = (mark ^ (material ? material->values.stamp() << 20 ^ material->Slot() : 1)) * 0x9E3779B97F4A7C15u;
    }
    return mark;
}

// --- items -----------------------------------------------------------------------------------------------------------

DrawItem& Renderer::AddItem(std::vector<DrawItem>& items) {
    // The reference holds until the next item is added, which may move the vector's storage.
    DrawItem& item = items.emplace_back();
    item.layer = Owner().Layer();
    item.renderingLayers = renderingLayers;
    item.sortingLayer = sortingLayer, item.sortingOrder = sortingOrder;
    // This is a pointer into the renderer, which must outlive the item.
    if (!values_.empty()) item.values = &values_;
    item.renderer = this;
    return item;
}

void Renderer::AddMesh(Mesh& mesh, SkinPose* pose, std::vector<DrawItem>& items) {
    gpu::GeometryId geometry = mesh.Gpu();
    size_t parts = mesh.data.subMeshes.size(), count = std::max<size_t>(materials_.size(), 1);
    // Leaving at zero parts also keeps `parts - 1` below from wrapping round.
    if (!geometry || parts == 0) return;
    for (size_t i = 0; i < count; ++i) {
        // With 2 sub-meshes and 3 materials the pairs are 0-0, 1-1 and 1-2. With 3 sub-meshes and
        // 1 material, just sub-mesh 0 is drawn.
        size_t number = std::min(i, parts - 1);
        const SubMesh& part = mesh.data.subMeshes[number];
        if (part.indexCount == 0) continue;
        DrawItem& item = AddItem(items);
        item.geometry = geometry;
        item.first = part.firstIndex, item.count = part.indexCount;
        if (!mesh.data.levels.empty()) item.mesh = &mesh, item.part = int32_t(number);
        item.material = i < materials_.size() ? materials_[i].Get() : nullptr;
        item.pose = pose;
        if (!pose) item.world = GetTransform().ToWorld();
        if (!item.material && !complained_) {
            complained_ = true;
            Warn("{}: material {} of {} is missing; it is drawn in magenta. Set one in \"materials\"", Describe(),
                 i + 1, count);
        }
    }
}

// --- description -----------------------------------------------------------------------------------------------------

static Material* GetOwnMaterial(Renderer& renderer) {
    return renderer.OwnMaterial();
}
static void SetOwnMaterial(Renderer& renderer, Material* material) {
    renderer.SetSharedMaterial(material);
}
static Bounds GetRendererBounds(Renderer& renderer) {
    return renderer.GetBounds();
}
DESCRIBE(Bounds) {
    type.Fields<&Bounds::min, &Bounds::max>();
}
DESCRIBE(PropertyBlock) {
    type.Base<Counted>();
    type.Summary("Shader values for single renderers, on top of their material's.");
    type.Constructor<>();
    type.Methods<&PropertyBlock::SetFloat, &PropertyBlock::SetVector, &PropertyBlock::SetColor,
                 &PropertyBlock::SetTexture, &PropertyBlock::GetFloat, &PropertyBlock::GetVector,
                 &PropertyBlock::GetColor, &PropertyBlock::Clear>();
}
DESCRIBE(Renderer) {
    type.Base<Component>();
    type.Summary("Gives a scene object its looks.");
    type.SavedProperty<&Renderer::SharedMaterials, &Renderer::SetSharedMaterials>("materials");
    type.Property<&Renderer::SharedMaterial, &Renderer::SetSharedMaterial>("sharedMaterial");
    // Reading this or `ownMaterials` makes the copies, so a mere look at them changes the
    // renderer.
    type.Property<&GetOwnMaterial, &SetOwnMaterial>("ownMaterial");
    type.Property<&Renderer::OwnMaterials, &Renderer::SetOwnMaterials>("ownMaterials");
    type.Fields<&Renderer::sortingLayer, &Renderer::sortingOrder, &Renderer::renderingLayers, &Renderer::lightmapIndex,
                &Renderer::lightmapScaleOffset, &Renderer::castShadows, &Renderer::receiveShadows>();
    type.Property<&GetRendererBounds>("bounds");
    type.Property<&Renderer::Visible>("visible");
    type.States<&Renderer::becameVisible, &Renderer::becameInvisible>();
    type.Methods<&Renderer::SetValues, &Renderer::GetValues>();
}
}  // namespace engine

GROWS(engine::Renderer::materials_);
GROWS(engine::Renderer::own_);
