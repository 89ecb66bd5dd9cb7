#pragma once
#include <span>
#include <vector>

#include "engine/graphics/draw_item.h"
#include "engine/graphics/material.h"
#include "engine/scene/component.h"
#include "engine/script/callback.h"

/// What gives a scene object its looks. Sub-mesh i is drawn with material i; further materials draw the last one again.
/// A missing material shows in magenta.
/// `SharedMaterial` is shared; `OwnMaterial` makes a private copy, named "X (Instance)", at its first call. Copies
/// end with the renderer, unless another renderer shows them, too.
/// Example:
///     renderer->Values().SetColor("_Color", {1, 0, 0, 1});       // for itself alone, on top of the material's
///     renderer->Values().Remove("_Color");
///     renderer->OwnMaterial()->EnableKeyword("_RIMEFFECT_ON");   // what values can't do: keywords, queue, state
/// Values that the shader calls `own` (tints, fades, dissolving) cost no draw: equal objects stay in one. Any other
/// value and each material of its own make the renderer a draw for itself.
namespace engine {

/// Shader values for single renderers, on top of their material's.
class PropertyBlock : public Counted {
public:
    void SetFloat(const std::string& name, float value) { values.SetFloat(name, value); }
    void SetVector(const std::string& name, vec4 value) { values.SetVector(name, value); }
    void SetColor(const std::string& name, Color value) { values.SetColor(name, {value.r, value.g, value.b, value.a}); }
    void SetMatrix(const std::string& name, const mat4& value) { values.SetMatrix(name, value); }
    void SetTexture(const std::string& name, Texture* texture);
    float GetFloat(const std::string& name) const { return values.GetFloat(name); }
    vec4 GetVector(const std::string& name) const { return values.GetVector(name); }
    Color GetColor(const std::string& name) const;
    void Clear() { values.Clear(); }
    bool Empty() const { return values.empty(); }
    gpu::PropertyTable values;
};

class Renderer : public Component {
public:
    Renderer();
    ~Renderer() override;

    // --- materials ---
    Material* SharedMaterial() const { return materials_.empty() ? nullptr : materials_[0].Get(); }
    void SetSharedMaterial(Material* material);
    const std::vector<Ref<Material>>& SharedMaterials() const { return materials_; }
    void SetSharedMaterials(const std::vector<Ref<Material>>& materials) { materials_ = materials; }
    Material* OwnMaterial(int index = 0);  // none when there is no material at this place
    std::vector<Ref<Material>> OwnMaterials();
    /// For renderers that are used again, once they show other materials.
    void EndCopies();
    /// Takes them as its own: they get no further copies, and stay their maker's to destroy.
    void SetOwnMaterials(const std::vector<Ref<Material>>& materials);

    /// Copies the values; none or an empty block takes them away.
    void SetValues(const PropertyBlock* block);
    void GetValues(PropertyBlock& block) const { block.values = values_; }
    bool HasValues() const { return !values_.empty(); }
    const gpu::PropertyTable& Values() const { return values_; }
    gpu::PropertyTable& Values() { return values_; }

    // --- settings ---
    int sortingLayer = 0, sortingOrder = 0;
    uint32_t renderingLayers = 1;  // a bit for each group that passes may pick out
    int lightmapIndex = -1;        // into the render settings' lightmaps
    vec4 lightmapScaleOffset{1, 1, 0, 0};
    bool castShadows = true, receiveShadows = true;

    // --- where it is and whether it is seen ---
    /// In the world.
    const Bounds& GetBounds();
    /// For a renderer whose own bounds don't fit what its shader does; in its own space. Empty bounds set it back.
    void SetLocalBounds(const Bounds& bounds) { ownBounds_ = bounds, stale_ = true; }
    /// Seen by a camera in the last drawn frame.
    bool Visible() const { return visible_; }
    /// After a frame's last camera.
    Event<> becameVisible, becameInvisible;

    /// Changes with what its shadow shows, its place aside; 0 when that may be at any time.
    virtual uint64_t ShadowMark() const { return 0; }

    /// Adds what there is to draw now; called for each camera, and for shadows, that its bounds reach.
    virtual void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) = 0;

    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenEnded() override;

protected:
    /// Of its materials and values, for `ShadowMark`.
    uint64_t LooksMark() const;
    /// In its own space; empty: never culled.
    virtual Bounds LocalBounds() = 0;
    /// Renderers whose points lie in the world answer their bounds there.
    virtual bool BoundsInWorld() const { return false; }
    /// Call it when `LocalBounds` has changed.
    void BoundsChanged() { stale_ = true; }
    bool HasOwnBounds() const { return !ownBounds_.IsEmpty(); }
    /// An item with all that every renderer fills in.
    DrawItem& AddItem(std::vector<DrawItem>& items);
    /// One item for each material over the sub-meshes.
    void AddMesh(class Mesh& mesh, SkinPose* pose, std::vector<DrawItem>& items);

private:
    friend class Rendering;
    friend class CullingResults;
    friend class RenderContext;
    // What each culling reads lies together.
    Bounds bounds_ = Bounds::Empty();
    uint32_t moves_ = 0, sizes_ = 0;  // the counters when `bounds_` was made
    bool stale_ = true, visible_ = false, complained_ = false;
    int64_t seen_ = -1;    // the last frame that a camera saw it in
    uint64_t shadow_ = 0;  // how its shadow looked when it was drawn last, and since which drawn frame
    int64_t shadowSince_ = 0;
    std::vector<Ref<Material>> materials_;
    gpu::PropertyTable values_;

    std::vector<Ref<Material>> own_;
    Bounds ownBounds_ = Bounds::Empty();
    int place_ = -1;       // in the rendering's list
    size_t everyone_ = 0;  // in the list of all renderers there are
};
}  // namespace engine
