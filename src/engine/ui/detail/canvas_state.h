#pragma once
#include <vector>

#include "engine/graphics/graphics.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"

/// What one canvas shows, as a flat list in hierarchy order, and the mesh made of it. Private to the interface.
/// Three layers, each renewed only when the one below it changed:
///   nodes     the objects with their place in the canvas, fading and clipping
///   batches   which graphics share a draw
///   vertices  their triangles, one behind the other
namespace engine {
class UiSystem;

namespace detail {

/// What holds for everything below a place in the tree.
struct Surroundings {
    float alpha = 1;
    bool hits = true;  // the pointer reaches it
    bool clipped = false;
    vec4 clip{0};         // left, bottom, right, top in the canvas's space
    uint8_t stencil = 0;  // masks around it, one bit each
    bool operator==(const Surroundings&) const = default;
};

struct CanvasNode {
    SceneObject* object;
    RectTransform* rectangle;  // none for plain objects
    Graphic* graphic;          // with an enabled component, as the next three
    CanvasGroup* group;
    RectMask* rectMask;
    Mask* mask;
    Canvas* nested;   // what lies below it belongs to that canvas
    int parent, end;  // index behind the last one below it
    uint32_t moves;
    mat4 toCanvas;
    vec2 size;
    bool flat;                 // moved and scaled only: its edges stay upright
    bool hidden;               // by a scale of zero, here or above
    int piece;                 // its triangles; -1 when it isn't drawn
    Surroundings self, below;  // what holds for itself, and for its children
};

struct CanvasState {
    explicit CanvasState(Canvas& canvas) : canvas(canvas) {}

    Canvas& canvas;
    std::vector<CanvasNode> nodes;
    Surroundings outside;  // of the canvas, from the one above it
    bool hiddenOutside = false, hiddenChanged = false;
    uint32_t seenTree = ~0u, seenMoves = ~0u;
    float seenScale = 0;
    bool lookChanged = true;  // a group or a mask
    bool planned = false, joined = false;

    /// Triangles that are drawn together.
    struct Batch {
        Ref<Material> material;
        Ref<Texture> texture;
        bool clipped;
        vec4 clip;
        uint8_t stencil;        // what must be there
        uint8_t opens, closes;  // bit that a mask's own graphic sets or takes away
        bool invisible;         // only the stencil
        uint32_t firstQuad, quads;
        gpu::PropertyTable values;
        gpu::TextureId shown;  // as in `values`
        uint32_t look = 0;     // the stencil numbers there
    };
    struct Piece {  // one graphic in a batch
        int node;
        int batch;
        uint32_t firstQuad, quads;
    };
    struct Step {  // drawing order: a batch or a canvas below
        int batch;
        Canvas* nested;
    };
    std::vector<Batch> batches;
    int batchCount = 0;         // those in use; the others keep their memory
    std::vector<Piece> pieces;  // in order of their batches
    std::vector<Piece> sorting;
    std::vector<Step> steps;
    std::vector<UiVertex> vertices;
    gpu::Owned<gpu::BufferId> buffer;
    gpu::BufferId indices;
    gpu::Owned<gpu::GeometryId> geometry;
    size_t bufferSize = 0;
    size_t dirtyFrom = 0, dirtyTo = 0;  // bytes that the device doesn't have yet

    std::vector<Canvas*> nested;  // right below it

    /// Brings the nodes of this canvas and those below it up to date; graphics that were resized are added to
    /// `resized`.
    void Refresh(std::vector<Ref<Graphic>>& resized);
    /// A graphic has a new mesh.
    void MeshMade(Graphic& graphic);
    /// Batches and vertices, also of the canvases below it.
    void Join(UiSystem& system);
    void Upload(UiSystem& system, gpu::Device& device);
    void Release();

private:
    void BuildNodes();
    void AddNode(SceneObject& object, int parent);
    void PlaceNodes(std::vector<Ref<Graphic>>& resized);
    void PlaceGraphic(CanvasNode& node);
    void Plan();
    void AddPiece(int node, Material* material, Texture* texture, uint8_t opens, uint8_t closes, bool invisible);
    int Cell(float value, int axis) const;
    int LastBelow(const vec4& bounds);  // the highest batch with something under these bounds; -1
    void NoteCover(const vec4& bounds, int batch);
    void ChangeLength(int piece, uint32_t quads);

    /// What covers which part of the canvas, while batches are planned.
    struct Cover {
        vec4 bounds;
        int batch, next;
    };
    static constexpr int cells = 16;  // across and down
    std::vector<Cover> covers_;
    int firstCover_[cells * cells + 1];  // the last one: for what covers many cells
    vec2 gridFrom_{0}, gridScale_{0};
    int splices_ = 0;  // since the last frame
    int barrier_ = 0;
    std::vector<uint32_t> starts_;
    uint64_t patches_ = 0;
};
}  // namespace detail
}  // namespace engine
