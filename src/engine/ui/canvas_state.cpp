/*
 * Turns the objects below one canvas into batches of quads in a single vertex buffer, and repeats
 * only the stages that a change has outdated. Refresh rebuilds the nodes after a tree change and
 * places them after a move or a new look, Join plans the batches and gathers the vertices, and
 * Upload sends the changed bytes; they have to run in that order. Clearing `planned` asks for new
 * batches, clearing `joined` for a new copy of the vertices. Refresh and Join go on into nested
 * canvases, while Upload serves its own canvas alone.
 */
#include "engine/ui/detail/canvas_state.h"

#include <algorithm>
#include <cstring>

#include "engine/ui/ui_system.h"

namespace engine::detail {

// Bounds and clips are held as left, bottom, right, top. Cutting two that lie apart gives one
// turned inside out: (0, 0, 10, 10) with (20, 0, 30, 10) gives (20, 0, 10, 10).
static vec4 Cut(vec4 a, vec4 b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::min(a.z, b.z), std::min(a.w, b.w)};
}
static bool Meet(const vec4& a, const vec4& b) {
    // Strict comparisons, so rectangles that only touch at an edge don't meet, and neighbours side
    // by side don't force each other into later batches.
    return a.x < b.z && b.x < a.z && a.y < b.w && b.y < a.w;
}
static bool Within(const vec4& inner, const vec4& outer) {
    return inner.x >= outer.x && inner.y >= outer.y && inner.z <= outer.z && inner.w <= outer.w;
}
static vec4 BoundsOf(const mat4& place, const Rect& area) {
    vec4 bounds(3.4e38f, 3.4e38f, -3.4e38f, -3.4e38f);
    // The two low bits of `i` pick the corner: 0 is bottom left, 1 bottom right, 2 top left, 3 top
    // right. For a turned rectangle the result is the upright box around it.
    for (int i = 0; i < 4; ++i) {
        vec4 p = place * vec4(area.x + (i & 1 ? area.width : 0), area.y + (i & 2 ? area.height : 0), 0, 1);
        bounds = {std::min(bounds.x, p.x), std::min(bounds.y, p.y), std::max(bounds.z, p.x), std::max(bounds.w, p.y)};
    }
    return bounds;
}

// --- nodes ----------------------------------------------------------------------------------------------------------

void CanvasState::Refresh(std::vector<Ref<Graphic>>& resized) {
    Transform& place = canvas.GetTransform();
    float scale = canvas.ScaleFactor();
    if (seenTree != place.TreeChanges()) {
        seenTree = place.TreeChanges();
        // One off on purpose, so that the test below also places the nodes just built.
        seenMoves = place.MovesBelow() - 1;
        BuildNodes();
    }
    if (seenMoves != place.MovesBelow() || lookChanged || seenScale != scale) {
        // A new scale puts all graphics into `resized`, even those whose size in units stayed the
        // same.
        if (seenScale != scale)
            for (CanvasNode& node : nodes)
                if (node.graphic) resized.push_back(node.graphic);
        seenMoves = place.MovesBelow();
        seenScale = scale;
        lookChanged = false;
        PlaceNodes(resized);
    }
    // Comes after PlaceNodes, which hands clip, alpha and hiding to the nested states; the other
    // way round they would see them one Refresh late.
    for (Canvas* below : nested) below->State().Refresh(resized);
}

void CanvasState::BuildNodes() {
    nodes.clear();
    nested.clear();
    AddNode(canvas.Owner(), -1);
    planned = false;
}

// Adds an object and then its active children, depth first. Parents thus stand before their
// children, and a subtree is the range from a node's index up to its `end`. Example: A with
// children B and C gets the indices 0, 1 and 2, with A.end 3 and B.end 2. A nested canvas gets a
// node here but its children don't, as its own state holds them.
void CanvasState::AddNode(SceneObject& object, int parent) {
    int index = int(nodes.size());
    CanvasNode node{};
    node.object = &object;
    node.rectangle = object.Rectangle();
    node.parent = parent;
    node.piece = -1;
    // A count that is one off and a size of -1 mark the node as not placed yet; PlaceNodes tests
    // for both.
    node.moves = object.GetTransform().MoveCount() - 1;
    node.size = vec2(-1);
    for (Component* component : object.Components()) {
        auto* part = dynamic_cast<InterfacePart*>(component);
        if (!part) continue;
        // Stands before the check for enabled parts, because a disabled nested canvas still takes
        // over its subtree.
        if (part->PartKind() == InterfacePart::Part::Canvas) {
            if (part != &canvas && parent >= 0) node.nested = static_cast<Canvas*>(part);
            continue;
        }
        if (!part->ActiveAndEnabled()) continue;
        switch (part->PartKind()) {
            case InterfacePart::Part::Graphic:
                node.graphic = static_cast<Graphic*>(part);
                break;
            case InterfacePart::Part::Group:
                node.group = static_cast<CanvasGroup*>(part);
                break;
            case InterfacePart::Part::RectMask:
                node.rectMask = static_cast<RectMask*>(part);
                break;
            case InterfacePart::Part::Mask:
                node.mask = static_cast<Mask*>(part);
                break;
            default:
                break;
        }
    }
    if (!node.rectangle) node.graphic = nullptr;
    if (node.nested) {
        nested.push_back(node.nested);
        // The nested canvas's state takes up these parts with its own first node; kept here too,
        // they would count twice.
        node.graphic = nullptr, node.group = nullptr, node.rectMask = nullptr, node.mask = nullptr;
    }
    if (node.graphic) {
        // The way back that MeshMade uses to find the node when only the mesh is new.
        node.graphic->canvas_ = &canvas;
        node.graphic->node_ = index;
    }
    nodes.push_back(node);
    if (!node.nested)
        for (SceneObject* child : object.Children())
            if (child->Active()) AddNode(*child, index);
    // Known only after the recursion. It is written through the index, since `node` is a local
    // copy.
    nodes[size_t(index)].end = int(nodes.size());
}

void CanvasState::PlaceNodes(std::vector<Ref<Graphic>>& resized) {
    // Makes all nodes look moved, because `hidden` is only worked out for those and has to be
    // passed down from the first one.
    if (std::exchange(hiddenChanged, false))
        for (CanvasNode& node : nodes) node.moves = node.object->GetTransform().MoveCount() - 1;
    // One pass from front to back is enough, since a parent is finished before its children read
    // its `toCanvas`, `hidden` and `below`.
    for (size_t i = 0; i < nodes.size(); ++i) {
        CanvasNode& node = nodes[i];
        Transform& place = node.object->GetTransform();
        bool moved = false, first = node.size.x < 0;
        // A child is placed again only if its own count changed, so MoveCount has to rise for the
        // children when a parent moves.
        if (node.moves != place.MoveCount()) {
            node.moves = place.MoveCount();
            vec3 scale = place.LocalScale();
            // The canvas's own object stays at the identity. All vertices are therefore relative
            // to the canvas, and moving it as a whole leaves them as they are.
            mat4 now(1);
            bool hidden = hiddenOutside;
            if (node.parent >= 0) {
                const CanvasNode& parent = nodes[size_t(node.parent)];
                now = parent.toCanvas * Placement(place.LocalPosition(), place.LocalRotation(), scale);
                hidden = parent.hidden;
            }
            hidden |= scale.x == 0 || scale.y == 0;
            // Plan skips hidden nodes, so hiding or showing one changes the batches.
            if (hidden != node.hidden) planned = false;
            node.hidden = hidden;
            if (now != node.toCanvas || first) {
                moved = true;
                node.toCanvas = now;
                // True when the matrix only scales and shifts, without turning or skewing;
                // PlaceGraphic then takes a shorter way.
                node.flat = now[0][1] == 0 && now[0][2] == 0 && now[1][0] == 0 && now[1][2] == 0 && now[2][0] == 0 &&
                            now[2][1] == 0;
            }
            vec2 size = node.rectangle ? node.rectangle->Size() : vec2(0);
            if (size != node.size) {
                node.size = size;
                if (node.graphic) resized.push_back(node.graphic);
                moved = true;
            }
        }

        // `self` holds for the node's own graphic, `below` for its children. A group on the object
        // already acts on its own graphic, while a mask or clip starts with the children.
        Surroundings self = node.parent >= 0 ? nodes[size_t(node.parent)].below : outside;
        if (node.group) {
            // Starts again at full alpha but keeps clip and stencil: ignoring groups doesn't lead
            // out of a mask.
            if (node.group->IgnoreParentGroups()) self.alpha = 1, self.hits = true;
            self.alpha *= node.group->Alpha();
            self.hits = self.hits && node.group->BlocksRaycasts();
        }
        Surroundings below = self;
        if (node.rectMask && node.rectangle) {
            vec4 clip = BoundsOf(node.toCanvas, node.rectangle->Rectangle());
            below.clip = below.clipped ? Cut(below.clip, clip) : clip;
            below.clipped = true;
        }
        // Each nested mask sets one more low bit: 0, 1, 3, 7 and so on. Once bit 128 is set all
        // eight are in use, and a deeper mask cuts nothing further.
        if (node.mask && node.graphic && !(self.stencil & 128)) below.stencil = uint8_t(self.stencil << 1 | 1);
        // Done after `below` was taken, so a graphic that can't be masked escapes alone and its
        // children stay inside.
        if (node.graphic && !node.graphic->Maskable()) self.clipped = false, self.clip = vec4(0), self.stencil = 0;

        // Read before `node.self` is overwritten. Alpha goes into the vertices and needs only a
        // new placing, while clip and stencil are part of the batch and need a new plan.
        bool faded = self.alpha != node.self.alpha;
        if (self != node.self) {
            if (self.clipped != node.self.clipped || self.clip != node.self.clip || self.stencil != node.self.stencil)
                planned = false;
            node.self = self;
        }
        node.below = below;
        if (node.graphic && (moved || faded || first)) PlaceGraphic(node);
        if (node.nested) {
            CanvasState& state = node.nested->State();
            Surroundings there = self;
            bool hidden = node.hidden;
            if (node.nested->OverrideSorting()) there.stencil = 0;  // it is drawn when the mask isn't there
            if (there.clipped) {
                // Brings the clip into the nested canvas's own units. Example: with the nested
                // canvas at x = 100 and scale 2, a clip from 100 to 300 becomes 0 to 100. A hidden
                // node can have scale zero and then no inverse, hence the zero matrix.
                mat4 back = node.hidden ? mat4(0) : glm::inverse(node.toCanvas);
                there.clip =
                    BoundsOf(back, {self.clip.x, self.clip.y, self.clip.z - self.clip.x, self.clip.w - self.clip.y});
                // BoundsOf sorts the corners and would turn an inside-out clip into a real area;
                // this gives it size zero instead.
                if (self.clip.z <= self.clip.x || self.clip.w <= self.clip.y) there.clip = vec4(0);
            }
            if (state.hiddenOutside != hidden)
                state.hiddenOutside = hidden, state.hiddenChanged = state.lookChanged = true;
            if (state.outside != there) state.outside = there, state.lookChanged = true;
        }
    }
}

void CanvasState::MeshMade(Graphic& graphic) {
    // The graphic may still carry the index from an earlier build or another canvas, so the node
    // must point back at it before it is used.
    if (graphic.canvas_ == &canvas && graphic.node_ >= 0 && size_t(graphic.node_) < nodes.size() &&
        nodes[size_t(graphic.node_)].graphic == &graphic)
        PlaceGraphic(nodes[size_t(graphic.node_)]);
}

// Writes the graphic's quads to `placed_` in canvas units and with the tint and group alpha worked
// in. It then either patches the joined vertices where they lie or clears `planned`.
void CanvasState::PlaceGraphic(CanvasNode& node) {
    Graphic& graphic = *node.graphic;
    const mat4& m = node.toCanvas;
    size_t count = graphic.quads_.size();
    graphic.placed_.resize(count);
    Color tint = graphic.tint_;
    tint.a *= node.self.alpha;
    bool tinted = tint != Color();
    auto times = [](uint8_t byte, float factor) {
        // Adding a half rounds to the nearest: 255 times 0.5 gives 128. Factors that are negative
        // or NaN give 0 and bright ones stop at 255, since converting a float out of range is
        // undefined.
        return factor > 0 ? uint8_t(std::min(float(byte) * factor + 0.5f, 255.0f)) : uint8_t(0);
    };
    vec4 bounds(3.4e38f, 3.4e38f, -3.4e38f, -3.4e38f);
    const UiVertex* from = graphic.quads_.data();
    UiVertex* to = graphic.placed_.data();
    for (size_t i = 0; i < count; ++i) {
        vec3 p = from[i].position;
        vec3 q = node.flat ? vec3(p.x * m[0][0] + m[3][0], p.y * m[1][1] + m[3][1], p.z * m[2][2] + m[3][2])
                           : vec3(m * vec4(p, 1));
        to[i].position = q;
        to[i].uv = from[i].uv;
        to[i].color = from[i].color;
        if (tinted) {
            glm::u8vec4 c = from[i].color;
            to[i].color = {times(c.r, tint.r), times(c.g, tint.g), times(c.b, tint.b), times(c.a, tint.a)};
        }
        bounds = {std::min(bounds.x, q.x), std::min(bounds.y, q.y), std::max(bounds.z, q.x), std::max(bounds.w, q.y)};
    }
    // It keeps its place among the triangles as long as no other graphic could lie between them.
    if (planned && count == 0 && node.piece < 0) return;
    // `bounds_` stays as it was at the last plan, so a graphic may shrink and grow back within it
    // without a new one. Masks are left out because they have two pieces, one that opens and one
    // that closes, and `node.piece` knows only one.
    if (planned && count > 0 && node.piece >= 0 && !node.mask && Within(bounds, graphic.bounds_)) {
        const Piece& piece = pieces[size_t(node.piece)];
        const Batch& batch = batches[size_t(piece.batch)];
        if (batch.material == graphic.GetMaterial() && batch.texture == graphic.MainTexture()) {
            if (joined && piece.quads * 4 != count) ChangeLength(node.piece, uint32_t(count / 4));
            // ChangeLength may just have given up; Join then copies `placed_` along with all the
            // rest.
            if (!joined) return;
            std::memcpy(&vertices[size_t(piece.firstQuad) * 4], to, count * sizeof(UiVertex));
            size_t begin = size_t(piece.firstQuad) * 4 * sizeof(UiVertex), end = begin + count * sizeof(UiVertex);
            // The changed bytes are kept as one span, with a `dirtyTo` of 0 for none. Example:
            // changes at 0 to 96 and at 960 to 1056 send 0 to 1056.
            dirtyFrom = dirtyTo ? std::min(dirtyFrom, begin) : begin;
            dirtyTo = std::max(dirtyTo, end);
            ++patches_;
            return;
        }
    }
    // Taking in the whole rectangle leaves room: later meshes that stay inside it can be patched.
    if (node.rectangle) {
        vec4 area = BoundsOf(m, node.rectangle->Rectangle());
        bounds = {std::min(bounds.x, area.x), std::min(bounds.y, area.y), std::max(bounds.z, area.z),
                  std::max(bounds.w, area.w)};
    }
    graphic.bounds_ = bounds;
    planned = false;
}

/// Makes room for a piece among the vertices, or closes a gap.
void CanvasState::ChangeLength(int index, uint32_t quads) {
    if (++splices_ > 8) return void(joined = false);  // so many are cheaper in one go
    Piece& piece = pieces[size_t(index)];
    int change = int(quads) - int(piece.quads);
    size_t from = size_t(piece.firstQuad + piece.quads) * 4, rest = vertices.size() - from;
    // Grows before the move and shrinks after it, so that both ends of the move lie inside the
    // vector. The ranges can overlap, hence memmove.
    if (change > 0) vertices.resize(vertices.size() + size_t(change) * 4);
    std::memmove(vertices.data() + from + change * 4, vertices.data() + from, rest * sizeof(UiVertex));
    if (change < 0) vertices.resize(vertices.size() - size_t(-change) * 4);
    piece.quads = quads;
    batches[size_t(piece.batch)].quads += uint32_t(change);
    // Pieces lie in batch order, so all later ones shift by the same amount. A negative change
    // wraps around as unsigned, and adding it subtracts as intended.
    for (size_t i = size_t(index) + 1; i < pieces.size(); ++i) pieces[i].firstQuad += uint32_t(change);
    for (int i = piece.batch + 1; i < batchCount; ++i) batches[size_t(i)].firstQuad += uint32_t(change);
    dirtyFrom = dirtyTo ? std::min(dirtyFrom, size_t(piece.firstQuad) * 4 * sizeof(UiVertex))
                        : size_t(piece.firstQuad) * 4 * sizeof(UiVertex);
    // Everything behind the piece has moved, so the span reaches to the end.
    dirtyTo = vertices.size() * sizeof(UiVertex);
}

// --- batches --------------------------------------------------------------------------------------------------------

int CanvasState::Cell(float value, int axis) const {
    float cell = (value - gridFrom_[axis]) * gridScale_[axis];
    // What lies outside the canvas falls into the border cells, so graphics reaching beyond it are
    // still compared with each other.
    return cell > 0 ? int(std::min(cell, float(cells - 1))) : 0;
}
// Gives the highest batch with a piece that meets these bounds, or -1 for none. A cell's covers
// form a list that starts in `firstCover_` and goes on through `next`.
int CanvasState::LastBelow(const vec4& bounds) {
    auto cell = [&](float value, int axis) { return Cell(value, axis); };
    int last = -1;
    auto search = [&](int first) {
        for (int i = first; i >= 0; i = covers_[size_t(i)].next)
            if (covers_[size_t(i)].batch > last && Meet(covers_[size_t(i)].bounds, bounds))
                last = covers_[size_t(i)].batch;
    };
    // The extra slot behind the grid holds the covers too large for single cells, so each search
    // includes it.
    search(firstCover_[cells * cells]);
    int right = cell(bounds.z, 0), top = cell(bounds.w, 1);
    for (int y = cell(bounds.y, 1); y <= top; ++y)
        for (int x = cell(bounds.x, 0); x <= right; ++x) search(firstCover_[y * cells + x]);
    return last;
}
void CanvasState::NoteCover(const vec4& bounds, int batch) {
    auto cell = [&](float value, int axis) { return Cell(value, axis); };
    auto note = [&](int place) {
        covers_.push_back({bounds, batch, firstCover_[place]});
        firstCover_[place] = int(covers_.size()) - 1;
    };
    int left = cell(bounds.x, 0), right = cell(bounds.z, 0), bottom = cell(bounds.y, 1), top = cell(bounds.w, 1);
    // Example: a piece over 4 x 4 cells is noted in 16 cells, one over 5 x 4 once in the common
    // list. This bounds the entries that a large background adds.
    if ((right - left + 1) * (top - bottom + 1) > 16) return note(cells * cells);
    for (int y = bottom; y <= top; ++y)
        for (int x = left; x <= right; ++x) note(y * cells + x);
}

void CanvasState::AddPiece(int index, Material* material, Texture* texture, uint8_t opens, uint8_t closes,
                           bool invisible) {
    CanvasNode& node = nodes[size_t(index)];
    const Surroundings& around = node.self;
    const vec4& bounds = node.graphic->bounds_;
    int chosen = -1;
    // Pieces that open or close a mask get a batch of their own, as they change the stencil for
    // what follows.
    if (!opens && !closes) {
        // Into an earlier batch of the same look, as long as nothing behind that one lies under it.
        int lowest = std::max({barrier_, LastBelow(bounds), batchCount - 32});
        // The batch that lies directly under the piece is still allowed, because pieces inside a
        // batch keep their drawing order. `barrier_` keeps pieces from slipping in front of a mask
        // step or a nested canvas, and the 32 limits the search.
        for (int i = batchCount - 1; i >= lowest && chosen < 0; --i) {
            const Batch& batch = batches[size_t(i)];
            if (batch.material == material && batch.texture == texture && batch.clipped == around.clipped &&
                batch.stencil == around.stencil && (!around.clipped || batch.clip == around.clip))
                chosen = i;
        }
    }
    if (chosen < 0) {
        chosen = batchCount++;
        // `batches` isn't emptied between plans, so its entries are used again; `batchCount` tells
        // how many are valid.
        if (size_t(chosen) == batches.size()) batches.emplace_back();
        Batch& batch = batches[size_t(chosen)];
        batch.material = material, batch.texture = texture;
        batch.clipped = around.clipped, batch.clip = around.clip;
        batch.stencil = around.stencil, batch.opens = opens, batch.closes = closes, batch.invisible = invisible;
        batch.quads = 0;
        steps.push_back({chosen, nullptr});
        if (opens || closes) barrier_ = batchCount;
    }
    NoteCover(bounds, chosen);
    sorting.push_back({index, chosen, 0, 0});
}

// Walks the nodes in drawing order, gives each visible graphic a batch, and then sorts the pieces
// by batch. Steps record the order in which batches and nested canvases are drawn.
void CanvasState::Plan() {
    planned = true;
    joined = false;
    batchCount = barrier_ = 0;
    steps.clear();
    sorting.clear();
    covers_.clear();
    std::fill(std::begin(firstCover_), std::end(firstCover_), -1);
    if (RectTransform* rect = canvas.Owner().Rectangle()) {
        Rect area = rect->Rectangle();
        gridFrom_ = {area.x, area.y};
        // Cells per unit. Sides below one unit count as one, which avoids a division by zero.
        gridScale_ = float(cells) / vec2(std::max(area.width, 1.0f), std::max(area.height, 1.0f));
    }
    struct Open {
        int end, node;
        uint8_t bit;
    };
    Open open[8];
    int opened = 0;
    bool shown = canvas.Enabled();
    auto close = [&](int index) {
        // Closes the masks whose subtree ends here, innermost first, by adding their graphic once
        // more without showing it. Example: a mask at node 3 with end 7 opens before node 4 and
        // closes before node 7.
        while (opened && open[opened - 1].end <= index) {
            --opened;
            CanvasNode& node = nodes[size_t(open[opened].node)];
            AddPiece(open[opened].node, node.graphic->GetMaterial(), node.graphic->MainTexture(), 0, open[opened].bit,
                     true);
        }
    };
    for (int i = 0; i < int(nodes.size());) {
        close(i);
        CanvasNode& node = nodes[size_t(i)];
        node.piece = -1;
        if (node.hidden) {
            // Clears the indices of the whole subtree, or PlaceGraphic would follow them into
            // pieces that now belong to others.
            for (int below = i; below < node.end; ++below) nodes[size_t(below)].piece = -1;
            i = node.end;
            continue;
        }
        if (node.nested) {
            // Drawn between the batches before and after it, so no later piece may join one before
            // it.
            if (!node.nested->OverrideSorting()) steps.push_back({-1, node.nested}), barrier_ = batchCount;
        } else if (node.graphic && shown) {
            Graphic& graphic = *node.graphic;
            bool masks = node.below.stencil != node.self.stencil && node.mask;
            if (masks && opened < 8) {
                // The one bit that this mask adds: 3 below and 1 for itself leave 2. A mask gets
                // its piece even when it is empty or clipped away, which keeps opening and closing
                // steps in pairs.
                uint8_t bit = uint8_t(node.below.stencil & ~node.self.stencil);
                AddPiece(i, graphic.GetMaterial(), graphic.MainTexture(), bit, 0, !node.mask->ShowGraphic());
                open[opened++] = {node.end, i, bit};
            } else if (!graphic.placed_.empty() && (!node.self.clipped || Meet(node.self.clip, graphic.bounds_))) {
                AddPiece(i, graphic.GetMaterial(), graphic.MainTexture(), 0, 0, false);
            }
        }
        ++i;
    }
    close(int(nodes.size()));

    // Batch after batch, and inside each in drawing order.
    starts_.assign(size_t(batchCount) + 1, 0);
    // A counting sort that keeps the order inside a batch. Example: pieces in batches 0, 1, 0 give
    // the starts 0, 2, 3 and land at places 0, 2, 1.
    for (const Piece& piece : sorting) ++starts_[size_t(piece.batch) + 1];
    for (size_t i = 1; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    pieces.resize(sorting.size());
    for (const Piece& piece : sorting) {
        uint32_t place = starts_[size_t(piece.batch)]++;
        pieces[place] = piece;
        nodes[size_t(piece.node)].piece = int(place);
    }
}

void CanvasState::Join(UiSystem& system) {
    if (!planned) Plan();
    if (!joined) {
        joined = true;
        ++system.counters.joins;
        uint32_t quad = 0;
        for (int i = 0; i < batchCount; ++i) batches[size_t(i)].quads = 0;
        for (Piece& piece : pieces) {
            Batch& batch = batches[size_t(piece.batch)];
            // Four vertices make a quad. The second piece of a mask brings its own copy of the
            // same vertices.
            piece.quads = uint32_t(nodes[size_t(piece.node)].graphic->placed_.size() / 4);
            piece.firstQuad = quad;
            // A batch's pieces lie next to each other, so the first one with quads sets where the
            // batch starts.
            if (!batch.quads) batch.firstQuad = quad;
            batch.quads += piece.quads;
            quad += piece.quads;
        }
        vertices.resize(size_t(quad) * 4);
        for (const Piece& piece : pieces) {
            const auto& placed = nodes[size_t(piece.node)].graphic->placed_;
            if (!placed.empty())
                std::memcpy(vertices.data() + size_t(piece.firstQuad) * 4, placed.data(),
                            placed.size() * sizeof(UiVertex));
        }
        dirtyFrom = 0, dirtyTo = vertices.size() * sizeof(UiVertex);
    }
    // Gives ChangeLength its full allowance of splices again until the next Join.
    splices_ = 0;
    system.counters.patches += std::exchange(patches_, 0);
    for (Canvas* below : nested) below->State().Join(system);
}

void CanvasState::Upload(UiSystem& system, gpu::Device& device) {
    size_t bytes = vertices.size() * sizeof(UiVertex);
    if (!bytes) return;
    gpu::BufferId shared = system.Indices(uint32_t(vertices.size() / 4));
    if (bytes > bufferSize || !buffer) {
        Release();
        // Half as much again, so small growth keeps the buffer: 1000 bytes get 1500. Release has
        // dropped the geometry too, as it refers to the old buffer, and the empty new buffer needs
        // all bytes.
        bufferSize = bytes + bytes / 2;
        buffer = {device,
                  device.CreateBuffer(
                      {.kind = gpu::BufferKind::Vertex, .size = bufferSize, .dynamic = true, .name = "canvas"})};
        dirtyFrom = 0, dirtyTo = bytes;
    }
    // The index buffer is shared and may be replaced by the system, in which case the geometry
    // must be made again although the vertex buffer stayed.
    if (!geometry || indices != shared) {
        indices = shared;
        gpu::GeometryDesc desc;
        desc.attributes = {{gpu::Semantic::Position, 3, gpu::Scalar::Float, uint16_t(offsetof(UiVertex, position))},
                           {gpu::Semantic::Color, 4, gpu::Scalar::ByteNormal, uint16_t(offsetof(UiVertex, color))},
                           {gpu::Semantic::Uv0, 2, gpu::Scalar::Float, uint16_t(offsetof(UiVertex, uv))}};
        desc.streams = {{buffer, uint32_t(sizeof(UiVertex))}};
        desc.indices = indices;
        desc.wideIndices = true;
        desc.name = "canvas";
        geometry = {device, device.CreateGeometry(std::move(desc))};
    }
    if (dirtyTo > dirtyFrom) {
        device.UpdateBuffer(buffer, dirtyFrom, reinterpret_cast<const char*>(vertices.data()) + dirtyFrom,
                            std::min(dirtyTo, bytes) - dirtyFrom);
        dirtyFrom = dirtyTo = 0;
    }
}

// Frees only what lies on the device. The vertices stay, and with `bufferSize` at zero the next
// Upload makes a buffer and sends them all.
void CanvasState::Release() {
    geometry.Reset(), buffer.Reset();
    bufferSize = 0;
}
}  // namespace engine::detail
