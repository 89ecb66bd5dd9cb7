/*
 * Turns lists of draw items into few device calls. PrepareItems works out for each item its use
 * (what is known of its material), sort key, depth and variant flags. Draw then filters into keys,
 * sorts them, joins neighbours into batches while writing their records, and submits. Batches
 * point into the items, so the set must not change between MakeBatches and DrawBatches.
 * DrawShadows sends the casters of one split down the same path, after EachCaster has told the
 * still ones from the others.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"

/// What is drawn, in which order, and what becomes one draw: renderers and the casters of shadows.

namespace engine {

// Uses are found by the material's slot; no material counts as slot 0. useOfSlot_ keeps the index
// plus one, so that 0 can mean "none yet". The answer is an index, because uses_ may move in
// memory when it grows.
uint32_t RenderContext::UseOf(Material* material) {
    uint32_t slot = material ? material->Slot() : 0, generation = material ? material->Generation() : 0;
    if (useOfSlot_.size() <= slot) useOfSlot_.resize(slot + 64);
    uint32_t& known = useOfSlot_[slot];
    if (!known) {
        uses_.emplace_back().slot = slot;
        known = uint32_t(uses_.size());
    }
    Use& use = uses_[known - 1];
    // Within one preparation a material is read only once. A slot can pass on to another material,
    // which its generation shows; the states kept for the former one are then dropped.
    if (use.fresh == preparation_ && use.generation == generation) return known - 1;
    use.fresh = preparation_;
    // Makes CollectKeys look up the passes again, as the shader may have changed. Draw raises
    // call_ before it compares.
    use.call = 0;
    if (use.generation != generation) use.states.clear();
    use.generation = generation;
    use.material = material;
    gpu::Shader* shader = material ? &material->GpuShader() : graphics_.Shaders().Fallback();
    if (use.shader != shader) {
        use.states.clear();
        auto family = std::find(families_.begin(), families_.end(), shader);
        // For a shader not seen before, the search ends at families_.end(), which is just the
        // index the push_back below gives it.
        use.family = uint32_t(family - families_.begin());
        if (family == families_.end()) families_.push_back(shader);
    }
    use.shader = shader;
    static const gpu::PropertyTable none;
    use.values = material ? &material->ReadyValues() : &none;
    use.queue = material ? material->RenderQueue() : 2000;
    static const gpu::Name color{"_Color"}, dissolves{"NEAR_FADE_ON"};
    use.fading = use.values->GetVector(color, vec4(1)).a < 1;
    use.dissolves = material && material->keywords.Has(dissolves);
    return known - 1;
}

/// For keys; the lower 27 bits are left for what comes after: of opaque items first how far they reach into the view,
/// in two steps for each doubling, the upper bits of a float. What holds others, as the ground does, so comes behind
/// them.
constexpr int kBelowQueue = 27, kBelowReach = 23;
// The shift leaves the exponent and the top mantissa bit of 1 + reach / 4; for 1.0 that is 254, so
// reach 0 gives step 0. Reach 2 makes 1.5 and step 1, reach 4 makes 2.0 and step 2, reach 12 makes
// 4.0 and step 4. From 764 on everything shares step 15, the most that four bits hold.
static uint64_t ReachBits(float reach) {
    uint32_t step = (std::bit_cast<uint32_t>(1 + std::max(reach, 0.0f) * 0.25f) >> 22) - 254;
    return uint64_t(std::min(step, 15u)) << kBelowReach;
}
static uint64_t SortingBits(const DrawItem& item, int queue) {
    // From the top: 8 bits of layer, 16 of order, 13 of queue, 27 for the rest. The offsets make
    // negative numbers sort first: layer -1 becomes 127 and layer 0 becomes 128. The queue must
    // not exceed 8191, or it would run into the order; PrepareItems clamps it.
    uint64_t layer = uint64_t(std::clamp(item.sortingLayer, -128, 127) + 128),
             order = uint64_t(std::clamp(item.sortingOrder, -32768, 32767) + 32768);
    return layer << 56 | order << 40 | uint64_t(queue) << kBelowQueue;
}

// The sign of the determinant of the upper 3x3 part. A scale of (-1, 1, 1) gives -1 and is
// mirrored; two flipped axes cancel each other.
static bool IsMirrored(const mat4& m) {
    return glm::dot(glm::cross(vec3(m[0]), vec3(m[1])), vec3(m[2])) < 0;
}
// A posed or instanced item has its places in a list, and the first entry speaks for all. An empty
// list falls back to the item's own matrix.
static const mat4& FirstMatrix(const DrawItem& item) {
    const std::vector<mat4>* several = item.pose ? &item.pose->bones : item.instances;
    return several && !several->empty() ? several->front() : item.world;
}

void RenderContext::PrepareItems(ItemSet& set, vec3 position, vec3 forward, float toFocus) {
    // Only items that have no info yet are handled, so this can run again after each addition.
    // info[i] belongs to items[i].
    for (size_t i = set.info.size(); i < set.items.size(); ++i) {
        const DrawItem& item = set.items[i];
        ItemInfo& info = set.info.emplace_back();
        // Neighbours often share a material, which saves the lookup. anyLast_ is needed because a
        // null lastMaterial_ could also mean an item without material.
        if (!anyLast_ || item.material != lastMaterial_)
            lastUse_ = UseOf(item.material), lastMaterial_ = item.material, anyLast_ = true;
        info.use = lastUse_;
        int queue = std::clamp(item.queue >= 0 ? item.queue : uses_[lastUse_].queue, 0, 8191);
        info.order = SortingBits(item, queue);
        // An item with nothing to draw gets queue -1, which CollectKeys drops, since its filter
        // never starts below 0.
        info.queue = item.count ? int16_t(queue) : int16_t(-1);
        info.layer = uint8_t(item.layer & 31);
        info.geometry = item.geometry.value;
        float reach = 0;
        if (Renderer* renderer = item.renderer) {
            const Bounds& bounds = renderer->GetBounds();
            vec3 center = bounds.IsEmpty() ? vec3(FirstMatrix(item)[3]) : bounds.Center();
            info.depth = item.distance >= 0 ? item.distance : glm::dot(center - position, forward);
            // Half the box along the view direction, so depth + reach is its far end. A ground 100
            // deep centred 5 ahead reaches 55 and gets step 7; a crate 1 deep at 20 reaches 20.5
            // and gets step 5, so the crate is drawn first and hides part of the ground.
            if (item.distance < 0 && !bounds.IsEmpty())
                reach = glm::dot((bounds.max - bounds.min) * 0.5f, glm::abs(forward));
            if (renderer->lightmapIndex >= 0) info.variant |= kLightmapped;
            if (!renderer->receiveShadows) info.variant |= kUnshadowed;
            constexpr float kFar = 6;  // metres; nearer than that, trees dissolve
            const float far = uses_[lastUse_].dissolves ? std::max(kFar, toFocus) : kFar;
            // Clamping the eye into the box gives the nearest point of the box, and the distance
            // is 0 when the eye is inside. Items with values of their own or a see-through colour
            // never count as distant.
            if (!item.values && !bounds.IsEmpty() && !uses_[lastUse_].fading &&
                glm::distance(glm::clamp(position, bounds.min, bounds.max), position) > far)
                info.variant |= kDistant;
        } else {
            info.depth = item.distance >= 0 ? item.distance : glm::dot(vec3(FirstMatrix(item)[3]) - position, forward);
        }
        // An infinite or undefined depth would give meaningless bits in the keys.
        if (!std::isfinite(info.depth)) info.depth = 0;
        info.order |= ReachBits(info.depth + reach);
        if (IsMirrored(FirstMatrix(item))) info.variant |= kMirrored;
    }
}

// Sets flags that spare shadow work. It has to run after PrepareItems, which creates the info, and
// before Draw, which reads the flags for batches and keywords.
void RenderContext::NarrowShadows(CullingResults& results, float distance, std::span<const ShadowSplit> splits,
                                  std::span<const vec4> moving) const {
    const vec3 eye = results.parameters.position;
    for (size_t i = 0; i < results.set.info.size(); ++i) {
        Renderer* renderer = results.set.items[i].renderer;
        if (!renderer || renderer->GetBounds().IsEmpty()) continue;
        const Bounds& bounds = renderer->GetBounds();
        const vec3 center = bounds.Center(), half = (bounds.max - bounds.min) * 0.5f;
        uint8_t& variant = results.set.info[i].variant;
        if (glm::distance(glm::clamp(eye, bounds.min, bounds.max), eye) > distance) variant |= kUnshadowed;
        if (variant & kUnshadowed) continue;
        bool meets = false;
        for (size_t k = 0; k < std::min(splits.size(), moving.size()) && !meets; ++k) {
            const mat4& to = splits[k].viewProjection;
            // There is no division by w, so the matrix must be that of a parallel projection. The
            // absolute columns times the half size give the box's half width in the split: a
            // centre at 0.5 with reach 0.1 ends at 0.6 and misses an area that begins at 0.7.
            const vec2 at(to * vec4(center, 1));
            const vec2 reach =
                glm::abs(vec2(to[0])) * half.x + glm::abs(vec2(to[1])) * half.y + glm::abs(vec2(to[2])) * half.z;
            meets = splits[k].texel > 0 && at.x + reach.x > moving[k].x && at.y + reach.y > moving[k].y &&
                    at.x - reach.x < moving[k].z && at.y - reach.y < moving[k].w;
        }
        if (!meets) variant |= kStillShadows;
    }
}

void RenderContext::FindPasses(Use& use, const DrawingSettings& settings) {
    use.call = call_;
    use.passes.clear();
    use.shadowed = use.coarse = false;
    usesOfCall_.push_back(uint32_t(&use - uses_.data()));
    static const gpu::Name untagged{"SRPDefaultUnlit"}, shadows{"_MAIN_LIGHT_SHADOWS"}, coarse{"COARSE_LIGHT"};
    const auto& passes = use.shader->file().passes;
    // The passes follow the order of settings.tags, not that of the shader's file, and the first
    // empty tag ends the list. A pass without a tag counts as "SRPDefaultUnlit"; compute passes
    // are left out.
    for (gpu::Name tag : settings.tags) {
        if (!tag) break;
        for (size_t p = 0; p < passes.size(); ++p)
            if (passes[p].compute.empty() && (passes[p].tag ? passes[p].tag : untagged) == tag)
                use.passes.push_back(int32_t(p));
    }
    use.lines = 0;
    for (int32_t pass : use.passes) {
        const float width = use.shader->LineWidth(pass, {use.values});
        // Once one pass answers a negative width, the result stays -1 and the use isn't dropped as
        // too thin. Otherwise the widest pass counts.
        use.lines = width < 0 || use.lines < 0 ? -1 : std::max(width, use.lines);
        const auto& keywords = passes[size_t(pass)].keywords;
        use.shadowed |= std::ranges::find(keywords, shadows) != keywords.end();
        use.coarse |= std::ranges::find(keywords, coarse) != keywords.end();
    }
}

/// Transparent things at the same distance go by material; those of one, and all without a renderer, lie on each other
/// as they were added.
void RenderContext::SortEqualKeys(const ItemSet& set) {
    for (size_t from = 0, to; from < keys_.size(); from = to) {
        bool free = true;
        for (to = from; to < keys_.size() && keys_[to].key == keys_[from].key; ++to)
            free = free && set.items[keys_[to].item].renderer;
        // One item without a renderer keeps the whole group in the order of adding. With fewer
        // than three items, no two of one material can have another between them, so there is
        // nothing to gain.
        if (!free || to - from < 3) continue;
        std::sort(keys_.begin() + long(from), keys_.begin() + long(to), [&](const Key& a, const Key& b) {
            uint32_t rank = uses_[set.info[a.item].use].rank, other = uses_[set.info[b.item].use].rank;
            return rank != other ? rank < other : a.item < b.item;
        });
    }
}

/// By byte, from the last one on: keeps the order of equal keys, and takes twice the time for twice the keys.
void RenderContext::SortKeys() {
    size_t count = keys_.size();
    if (count < 2) return;
    uint64_t all = ~uint64_t(0), any = 0;
    // A bit that is 1 in all or 0 in any is the same in every key, so the exclusive or leaves just
    // the bits that differ. Bytes without such a bit are skipped below.
    for (const Key& key : keys_) all &= key.key, any |= key.key;
    uint64_t differing = all ^ any;
    otherKeys_.resize(count);
    Key* from = keys_.data();
    Key* to = otherKeys_.data();
    for (int shift = 0; shift < 64; shift += 8) {
        if (!(differing >> shift & 255)) continue;
        uint32_t places[256] = {};
        for (size_t i = 0; i < count; ++i) ++places[from[i].key >> shift & 255];
        uint32_t sum = 0;
        // Turns the counts into the places where each byte value begins: counts 2, 0, 3 become 0,
        // 2, 2. The loop after it takes the keys in order and counts the place up, which is what
        // keeps equal keys in order.
        for (uint32_t& place : places) sum += std::exchange(place, sum);
        for (size_t i = 0; i < count; ++i) to[places[from[i].key >> shift & 255]++] = from[i];
        std::swap(from, to);
    }
    // Each pass swaps source and target, so after an odd number of them the sorted keys lie in
    // otherKeys_.
    if (from != keys_.data()) keys_.swap(otherKeys_);
}

// The values of the shader's own names, four floats each, kept until the stamp of the material's
// values or the number of names changes. The material's table comes before the shader's defaults;
// a name in neither stays 0, and of wider entries only the first four floats are taken.
const std::vector<vec4>& RenderContext::OwnValues(Use& use) {
    const auto& names = use.shader->file().own;
    uint64_t stamp = use.values->stamp() + 1;
    if (use.ownOf == stamp && use.own.size() == names.size()) return use.own;
    use.ownOf = stamp;
    use.own.assign(names.size(), vec4(0));
    for (size_t i = 0; i < names.size(); ++i)
        for (const gpu::PropertyTable* table : {use.values, &use.shader->defaults()})
            if (auto* entry = table->Find(names[i]); entry && entry->width && entry->count) {
                std::copy_n(table->Values(*entry), std::min<int>(entry->width, 4), &use.own[i].x);
                break;
            }
    return use.own;
}
/// Whether an object with these values can share a draw.
bool RenderContext::OnlyRecorded(const Use& use, const gpu::PropertyTable* values) const {
    // A record has room only for the names in the shader's own list, as numbers. One entry without
    // a width or without a place there keeps the object out of shared draws; no values at all are
    // fine.
    return !values || std::ranges::all_of(values->Entries(), [&](const gpu::PropertyTable::Entry& entry) {
        return entry.width && use.shader->file().OwnPlace(entry.name) >= 0;
    });
}

void RenderContext::AddRecord(Use& use, const DrawItem& item, const mat4& world, const Batch& batch, size_t instance) {
    const std::vector<vec4>& own = OwnValues(use);
    size_t at = records_.size();
    records_.resize(at + gpu::kRecordRows + own.size());
    vec4* rows = &records_[at];
    // The first three rows of the world matrix, turned from columns to rows; the fourth is left
    // out. The order of the rows here must match what the shaders read.
    for (int i = 0; i < 3; ++i) rows[i] = {world[0][i], world[1][i], world[2][i], world[3][i]};
    rows[3] = item.renderer ? item.renderer->lightmapScaleOffset : vec4(1, 1, 0, 0);
    rows[4] = batch.lights;
    rows[5] = vec4(float(batch.pose.row), 0, 0, 0);
    std::copy(own.begin(), own.end(), rows + gpu::kRecordRows);
    if (!item.values || own.empty()) return;
    for (const auto& entry : item.values->Entries()) {
        int place = use.shader->file().OwnPlace(entry.name);
        if (place < 0 || !entry.width || !entry.count) continue;
        vec4& value = rows[gpu::kRecordRows + size_t(place)] = vec4(0);
        // An entry with one value for each instance gives each its own. If it has fewer, the last
        // repeats: with 3 values, instance 5 gets the one at index 2.
        const float* from = item.values->Values(entry) + std::min<size_t>(instance, entry.count - 1) * entry.width;
        std::copy_n(from, std::min<int>(entry.width, 4), &value.x);
    }
}
/// Of all that the item shows.
void RenderContext::AddRecords(Use& use, const DrawItem& item, Batch& batch) {
    batch.instanced = true;
    batch.recorded = OnlyRecorded(use, item.values);
    batch.record = uint32_t(records_.size());
    // batch.world points at the batch's first matrix, while batch.instance counts from the start
    // of the item, so the values still fit when an item was split into several batches.
    if (item.instances)
        for (size_t i = 0; i < batch.count; ++i) AddRecord(use, item, batch.world[i], batch, batch.instance + i);
    else
        AddRecord(use, item, item.pose ? mat4(1) : *batch.world, batch);
}
// All records of one draw must fit into one texel buffer: with 65536 texels and 8 rows for each
// record, that makes 8192 instances.
uint32_t RenderContext::MostInstances(const Use& use) const {
    return uint32_t(graphics_.Device().capabilities().maxTexels) /
           uint32_t(gpu::kRecordRows + use.shader->file().own.size());
}

std::array<int32_t, 2> RenderContext::SendRecords(uint32_t first, uint32_t count, uint32_t rows) {
    size_t end = first + size_t(count) * rows;
    // Sends only when the wanted records lie outside the stretch that is bound. A new stretch
    // begins at `first` and takes along as many later records as the device allows, so following
    // batches mostly need no upload.
    if (first < sentFrom_ || end > sentTo_) {
        gpu::Device& device = graphics_.Device();
        sentFrom_ = first;
        sentTo_ = std::min(records_.size(), first + size_t(device.capabilities().maxTexels));
        // One buffer for each power of two: a full rewrite doesn't wait for draws under way, and few stay cheap.
        size_t used = sentTo_ - first, room = std::bit_ceil(std::max<size_t>(used, 64)),
               which = size_t(std::countr_zero(room));
        // The index is the power itself: 100 rows are rounded up to 128, which is buffer 7. The
        // least is 64 rows, buffer 6.
        if (recordBuffers_.size() <= which) recordBuffers_.resize(which + 1);
        auto& buffer = recordBuffers_[which];
        if (!buffer)
            buffer = {device, device.CreateBuffer({gpu::BufferKind::Texel, room * sizeof(vec4), true, "records"})};
        size_t all = records_.size();
        // The upload always covers the whole buffer, so records_ is lengthened for a moment to
        // keep it from reading beyond the end, and then cut back to its real size.
        records_.resize(std::max(all, first + room));
        device.UpdateBuffer(buffer, 0, &records_[first], room * sizeof(vec4));
        records_.resize(all);
        device.SetTexelBuffer(0, buffer);
    }
    return {int32_t(first - sentFrom_), int32_t(rows)};
}

const gpu::RenderState& RenderContext::StateOf(Use& use, int32_t pass, const gpu::PropertyTable* values) {
    // A state that depends on the object's own values can't be kept with the use. It goes into
    // scratchState_, which the next such call overwrites, so the answer must be used at once.
    if (values && use.shader->HasOpenState(pass)) return scratchState_ = use.shader->State(pass, {values, use.values});
    for (PassState& known : use.states) {
        if (known.pass != pass) continue;
        // The state may be read from material values, so a new stamp means it has to be worked out
        // again.
        if (known.stamp != use.values->stamp())
            known.stamp = use.values->stamp(), known.state = use.shader->State(pass, {use.values});
        return known.state;
    }
    use.states.push_back({pass, use.values->stamp(), use.shader->State(pass, {use.values})});
    return use.states.back().state;
}

const gpu::PropertyTable* RenderContext::LightmapTable(int index) {
    auto& maps = world_.Get<RenderSettings>().lightmaps;
    if (index < 0 || size_t(index) >= maps.size()) return nullptr;
    if (lightmapTables_.size() < maps.size()) lightmapTables_.resize(maps.size());
    gpu::PropertyTable& table = lightmapTables_[size_t(index)];
    static const gpu::Name names[] = {"eng_Lightmap", "eng_LightmapDirection", "eng_ShadowMask"};
    const Ref<Texture>* textures[] = {&maps[size_t(index)].color, &maps[size_t(index)].direction,
                                      &maps[size_t(index)].shadowMask};
    // A texture is set only if its id differs, so an unchanged lightmap leaves its table
    // untouched. A missing texture is stored as an empty id.
    for (int i = 0; i < 3; ++i) {
        gpu::TextureId id = *textures[i] ? textures[i]->Get()->Gpu() : gpu::TextureId();
        if (table.GetTexture(names[i]) != id) table.SetTexture(names[i], id);
    }
    return &table;
}

/// The global keywords as this kind of object sees them.
const gpu::KeywordSet& RenderContext::Keywords(uint32_t variant) {
    // kMirrored is dropped, as it changes the culling but no keyword. Each other combination is
    // built at most once for a Draw, which clears variantsKnown_ because the global keywords may
    // have changed since.
    variant &= kLightmapped | kUnshadowed | kStillShadows | kDistant;
    if (!variant) return graphics_.keywords;
    gpu::KeywordSet& set = variants_[variant];
    if (!(variantsKnown_ >> variant & 1)) {
        variantsKnown_ |= 1u << variant;
        set = graphics_.keywords;
        if (variant & kLightmapped) set.Set("LIGHTMAP_ON", true);
        if (variant & kUnshadowed) set.Set("_MAIN_LIGHT_SHADOWS", false), set.Set("FIGURE_SHADOWS", false);
        if (variant & kStillShadows) set.Set("MOVING_SHADOWS", false);
        if (variant & kDistant) set.Set("COARSE_LIGHT", true);
    }
    return set;
}

void RenderContext::Draw(ItemSet& set, const CullingResults& results, const DrawingSettings& settings,
                         const FilteringSettings& filter) {
    ++call_;
    variantsKnown_ = 0;
    counts = {};
    CollectKeys(set, results, settings, filter);
    counts.items = keys_.size();
    if (keys_.empty()) return;
    SortKeys();
    if (settings.sorting == Sorting::Transparent) SortEqualKeys(set);
    MakeBatches(set, results, settings);
    InstanceNeighbours(set);
    DrawBatches(set, settings);
}

/// Of all items that this draw shows, in `keys_`.
void RenderContext::CollectKeys(const ItemSet& set, const CullingResults& results, const DrawingSettings& settings,
                                const FilteringSettings& filter) {
    keys_.clear();
    usesOfCall_.clear();
    uint32_t mask = uint32_t(filter.layerMask);
    for (size_t i = 0; i < set.info.size(); ++i) {
        const ItemInfo& info = set.info[i];
        if (info.queue < std::max(filter.fromQueue, 0) || info.queue > filter.toQueue || !(mask >> info.layer & 1))
            continue;
        // The passes are looked up at the first item of each use in this call. That also fills
        // usesOfCall_, from which the ranks are made below.
        Use& use = uses_[info.use];
        if (use.call != call_) FindPasses(use, settings);
        if (use.passes.empty() ||
            !(filter.renderingLayers == ~0u || filter.renderingLayers & set.items[i].renderingLayers))
            continue;
        constexpr float kSeen = 0.7f;  // pixels; thinner lines are dots that come and go
        // The width is measured against a pixel at the item's depth, so the same line can vanish
        // far away and show up close. Negative widths mark what isn't made of lines only.
        if (use.lines >= 0 && use.lines < kSeen * results.parameters.Pixel(info.depth)) continue;
        uint64_t key = info.order;
        // The reach bits give way to the depth, turned round. Depth 1 gives 0x407FFFF and depth 2
        // gives 0x3FFFFFF, so the farther one has the smaller key. Without the lowest four bits of
        // the float, the result fits the 27 bits below the queue.
        if (settings.sorting == Sorting::Transparent) {
            // Floats of one sign sort like integers; the farthest comes first.
            key = key >> kBelowQueue << kBelowQueue |
                  uint64_t(0x7FFFFFF - (std::bit_cast<uint32_t>(std::max(info.depth, 0.0f)) >> 4));
        }
        keys_.push_back({key, uint32_t(i)});
    }
    // Materials of one shader follow each other.
    std::sort(usesOfCall_.begin(), usesOfCall_.end(), [&](uint32_t a, uint32_t b) {
        return uses_[a].family != uses_[b].family ? uses_[a].family < uses_[b].family : a < b;
    });
    for (size_t i = 0; i < usesOfCall_.size(); ++i) uses_[usesOfCall_[i]].rank = uint32_t(i);
    if (settings.sorting == Sorting::Transparent) return;
    // Opaque keys get 12 bits of rank, 8 of a mesh hash and the shadow and distance flags below
    // the reach. Ranks beyond 4095 and equal hashes may mix, which costs only some batching, since
    // MakeBatches compares the real values. Sorting::None replaces the whole key, so neither queue
    // nor distance counts there.
    for (Key& key : keys_) {
        const ItemInfo& info = set.info[key.item];
        const uint64_t rank = uses_[info.use].rank;
        // Equal levels of a mesh follow each other, too: they become one draw.
        if (settings.sorting == Sorting::None)
            key.key = rank << 40 | uint64_t(info.geometry) << 8 | VariantOf(info, settings);
        else
            key.key |= (rank & 4095) << 11 | ((info.geometry + set.items[key.item].first / 3 * 37) & 255) << 3 |
                       (info.variant & (kUnshadowed | kStillShadows | uses_[info.use].coarse * kDistant)) / kUnshadowed;
    }
}

/// The lights beside the main one around each object, as far as a draw asks for them.
struct LightsOfItems {
    const CullingResults& results;
    int most = 0;
    LightsOfItems(const CullingResults& from, const DrawingSettings& settings, const Graphics& graphics)
        : results(from) {
        static const gpu::Name limit{"_AdditionalLightsCount"};
        const auto& map = results.lightIndexMap;
        // Stays 0, and so spares the search for each object, if the draw doesn't ask for lights or
        // no light has an index of 0 or more. The clamp to 4 matches the four places in a vec4.
        if (settings.objectData & (kLightData | kLightIndices) &&
            std::any_of(map.begin(), map.end(), [](int index) { return index >= 0; }))
            most = std::clamp(int(graphics.globals.GetVector(limit).x), 0, 4);
    }
    /// How many there are. What is far away shares draws whatever their number: it has a program for any.
    int On(const DrawItem& item, uint32_t variant, vec4& indices) const {
        // A distant item answers one fixed number, though Find has filled its indices all the
        // same. MakeBatches compares these numbers, so distant items with one light and with three
        // can share a draw.
        const int count = most ? Find(item, indices) : 0;
        return most && variant & kDistant ? gpu::kAnyLights >> 4 : count;
    }

private:
    int Find(const DrawItem& item, vec4& indices) const {
        // Without bounds, the item counts as a single point at its first matrix.
        if (item.renderer && !item.renderer->GetBounds().IsEmpty())
            return results.LightsOn(item.renderer->GetBounds(), item.layer, most, indices);
        vec3 place(FirstMatrix(item)[3]);
        return results.LightsOn({place, place}, item.layer, most, indices);
    }
};

/// What the passes don't ask for keeps no two objects apart.
uint32_t RenderContext::VariantOf(const ItemInfo& info, const DrawingSettings& settings) const {
    // Flags that no pass looks at are cleared here, so two objects that differ only in those can
    // be joined. Mirroring always stays, because one draw has one culling direction.
    uint32_t asked = kMirrored;
    if (settings.objectData & kLightmaps) asked |= kLightmapped;
    if (uses_[info.use].shadowed) asked |= kUnshadowed | kStillShadows;
    if (uses_[info.use].coarse) asked |= kDistant;
    return info.variant & asked;
}

/// Equal neighbours become one instanced draw.
void RenderContext::MakeBatches(const ItemSet& set, const CullingResults& results, const DrawingSettings& settings) {
    LightsOfItems lights(results, settings, graphics_);
    SkinPoses& poses = world_.Get<SkinPoses>();
    batches_.clear();
    records_.clear();
    // An empty stretch makes the first SendRecords of this draw upload, as the records of the last
    // one are gone.
    sentFrom_ = sentTo_ = 0;
    for (size_t k = 0; k < keys_.size(); ++k) {
        const DrawItem& item = set.items[keys_[k].item];
        const ItemInfo& info = set.info[keys_[k].item];
        Use& use = uses_[info.use];
        Batch batch{.item = keys_[k].item, .world = &item.world, .variant = VariantOf(info, settings)};
        batch.lightCount = lights.On(item, batch.variant, batch.lights);
        if (item.pose) batch.pose = poses.Find(*item.pose);
        bool instancing = use.shader->file().instancing;
        // A shader that can't instance gets one batch for each matrix. They share lights and pose
        // and differ only in the place.
        if (item.instances && !instancing) {
            for (const mat4& place : *item.instances) batch.world = &place, batches_.push_back(batch);
            continue;
        }
        if (item.instances) {
            uint32_t most = MostInstances(use);
            // A list longer than one buffer is cut: 10000 places at 8192 for each draw become
            // batches of 8192 and 1808.
            for (size_t first = 0; first < item.instances->size(); first += most) {
                batch.world = item.instances->data() + first, batch.instance = uint32_t(first);
                batch.count = uint32_t(std::min<size_t>(most, item.instances->size() - first));
                AddRecords(use, item, batch);
                batches_.push_back(batch);
            }
            continue;
        }
        // With several passes, a joined draw would run the first pass for all objects before the
        // second for any, so only single passes are joined. A scissor or several copies belong to
        // one item and exclude it as well.
        if (settings.instancing && instancing && use.passes.size() == 1 && !item.scissor.width && item.copies == 1 &&
            OnlyRecorded(use, item.values)) {
            // Besides giving the answer, this fills `other` with the place, lights and pose that
            // the record of the next item needs. Poses must lie on the same page, since only one
            // page is bound for a draw.
            auto joins = [&](const Key& key, Batch& other) {
                const DrawItem& next = set.items[key.item];
                const ItemInfo& nextInfo = set.info[key.item];
                if (next.geometry != item.geometry || next.first != item.first || next.count != item.count ||
                    nextInfo.use != info.use || VariantOf(nextInfo, settings) != batch.variant || next.instances ||
                    next.copies != 1 || next.scissor.width || next.topology != item.topology ||
                    !next.pose != !item.pose || !OnlyRecorded(use, next.values))
                    return false;
                if (batch.variant & kLightmapped && next.renderer->lightmapIndex != item.renderer->lightmapIndex)
                    return false;
                if (next.pose && (other.pose = poses.Find(*next.pose)).page != batch.pose.page) return false;
                other.world = &next.world;
                // `other` is used again for each neighbour, so the lights of the one before are
                // wiped first.
                other.lights = vec4(-1);
                return lights.On(next, batch.variant, other.lights) == batch.lightCount;
            };
            // Fixed before k moves on, so the batch can't outgrow one buffer: from k = 10 with
            // room for 100, the last item taken is 109.
            size_t most = std::min(keys_.size(), k + MostInstances(use));
            for (Batch other; k + 1 < most && joins(keys_[k + 1], other); ++k) {
                // The first item's record is written only once a second one joins. The others
                // follow directly behind it, and the draw relies on this unbroken row.
                if (!batch.instanced) AddRecords(use, item, batch);
                AddRecord(use, set.items[keys_[k + 1].item], item.pose ? mat4(1) : *other.world, other);
                ++batch.count;
            }
        }
        batches_.push_back(batch);
    }
}

/// A single one among instanced ones goes the same way: a record costs less than another program.
void RenderContext::InstanceNeighbours(const ItemSet& set) {
    auto shaderOf = [&](const Batch& batch) { return uses_[set.info[batch.item].use].shader; };
    for (size_t from = 0, to; from < batches_.size(); from = to) {
        const gpu::Shader* shader = shaderOf(batches_[from]);
        bool any = false;
        // Finds the run of batches with the same shader. If any of them is instanced, the rest get
        // records too, unless an item asks for copies. These records come after all others, so
        // their order in records_ differs from the order of drawing.
        for (to = from; to < batches_.size() && shaderOf(batches_[to]) == shader; ++to) any |= batches_[to].instanced;
        if (!any || !shader->file().instancing) continue;
        for (size_t i = from; i < to; ++i) {
            Batch& batch = batches_[i];
            const DrawItem& item = set.items[batch.item];
            if (!batch.instanced && item.copies == 1) AddRecords(uses_[set.info[batch.item].use], item, batch);
        }
    }
}

void RenderContext::DrawBatches(const ItemSet& set, const DrawingSettings& settings) {
    gpu::Device& device = graphics_.Device();
    static const auto darkness = std::array<vec4, 7>{};
    auto probe = settings.objectData & kLightProbes ? RenderSettings::Pack(world_.Get<RenderSettings>().AmbientProbe())
                                                    : darkness;
    // No light is baked around moving objects: nothing hides the lights from them.
    static const vec4 open(1);
    /// What the device is set up for; the next draw changes only what differs.
    struct Setup {
        // Values that no batch has, so the first one always sets everything up.
        uint32_t use = ~0u, variant = ~0u;
        int32_t pass = -1, lightmap = -1;
        uint8_t kind = 255;
        const gpu::PropertyTable* values = nullptr;
        bool operator==(const Setup&) const = default;
    } now;
    gpu::Program* program = nullptr;
    SkinPoses& poses = world_.Get<SkinPoses>();
    bool clipped = false;
    for (const Batch& batch : batches_) {
        const DrawItem& item = set.items[batch.item];
        uint32_t which = set.info[batch.item].use;
        Use& use = uses_[which];
        uint8_t kind = uint8_t((batch.instanced ? gpu::kInstanced : 0) | (item.pose ? gpu::kSkinned : 0) |
                               gpu::LightsOnObject(batch.lightCount));
        // Recorded values already lie in the record. Leaving them out here lets neighbours with
        // different values go without a new setup.
        const gpu::PropertyTable* values = batch.recorded ? nullptr : item.values;
        if (item.pose) poses.Bind(batch.pose.page);
        int lightmap = batch.variant & kLightmapped ? item.renderer->lightmapIndex : -1;
        for (int32_t pass : use.passes) {
            if (Setup next{which, batch.variant, pass, lightmap, kind, values}; next != now) {
                now = next;
                program = &use.shader->Get(pass, Keywords(batch.variant),
                                           use.material ? use.material->keywords : graphics_.keywords, kind);
                program->Use(
                    {values, LightmapTable(lightmap), use.values, &use.shader->defaults(), &graphics_.globals});
                device.SetState(StateOf(use, pass, values));
                // A mirrored object turns its triangles round, and so does a mirrored view; both
                // together cancel out.
                device.InvertCulling(mirrored_ != bool(batch.variant & kMirrored));
                program->SetAt(program->ofObject().probe, &probe[0].x);
                program->SetAt(program->ofObject().occlusion, &open.x);
            }
            // `clipped` remembers that a scissor is on, so it is switched off at the next item
            // without one, and after the loop if the last item had one.
            if (item.scissor.width || clipped) {
                clipped = item.scissor.width > 0;
                if (clipped)
                    device.SetScissor(item.scissor);
                else
                    device.DisableScissor();
            }
            const auto& places = program->ofObject();
            // An instanced draw finds place, lights and pose in its records and needs only their
            // start and length. A single one gets them as uniforms, with an identity matrix for a
            // posed item, whose bones already hold the places in the world.
            if (batch.instanced) {
                auto rows = uint32_t(gpu::kRecordRows + use.shader->file().own.size());
                program->SetAt(places.record, SendRecords(batch.record, batch.count, rows).data());
            } else {
                static const mat4 nowhere(1);
                auto pose = int32_t(batch.pose.row);
                program->SetAt(places.toWorld, &(item.pose ? nowhere : *batch.world)[0].x);
                program->SetAt(places.pose, &pose);
                program->SetAt(places.lightIndices, &batch.lights.x);
                if (lightmap >= 0) program->SetAt(places.lightmapST, &item.renderer->lightmapScaleOffset.x);
            }
            device.Draw({.geometry = item.geometry,
                         .first = item.first,
                         .count = item.count,
                         .instances = batch.count * item.copies,
                         .topology = item.topology});
            ++counts.draws;
        }
    }
    if (clipped) device.DisableScissor();
    // Leaves the device without inverted culling for whatever is drawn next.
    device.InvertCulling(false);
}

void RenderContext::DrawRenderers(CullingResults& results, const DrawingSettings& settings,
                                  const FilteringSettings& filter) {
    Draw(results.set, results, settings, filter);
}

/// Calls `use(renderer, bounds, still)` for what lies in the split.
template <class F>
void RenderContext::EachCaster(CullingResults& results, int index, const ShadowSplit& split, F&& use) {
    constexpr int64_t kStill = 20;  // drawn frames without a change
    if (index < 0 || size_t(index) >= results.lights.size()) return;
    uint32_t mask = uint32_t(results.parameters.cullingMask & results.lights[size_t(index)].cullingMask);
    Frustum frustum(split.viewProjection, false);
    auto& rendering = world_.Get<Rendering>();
    for (Renderer* renderer : rendering.Renderers()) {
        if (!renderer || !renderer->castShadows || !(mask >> renderer->Owner().Layer() & 1)) continue;
        const Bounds& bounds = renderer->GetBounds();
        if (bounds.IsEmpty() || !frustum.Intersects(bounds)) continue;
        uint64_t mark = renderer->ShadowMark();
        if (mark) mark = (mark ^ renderer->moves_) * 0x9E3779B97F4A7C15u ^ renderer->Slot();
        // While the mark stays equal, shadowSince_ stands: unchanged since frame 100, a renderer
        // is still from frame 121 on, as 21 > 20. A mark of 0 starts the count again at each call,
        // so such a renderer never becomes still.
        if (!mark || mark != renderer->shadow_)
            renderer->shadow_ = mark, renderer->shadowSince_ = rendering.DrawnFrames();
        use(*renderer, bounds, rendering.DrawnFrames() - renderer->shadowSince_ > kStill);
    }
}

uint64_t RenderContext::StillCasters(CullingResults& results, int light, const ShadowSplit& split) {
    uint64_t all = 1;
    EachCaster(results, light, split, [&](Renderer& renderer, const Bounds&, bool still) {
        // Mixes the marks that EachCaster has just stored, in the order of the renderers. A still
        // caster that comes, goes or changes gives another number, so it can tell whether a kept
        // picture of them still holds; without any it is 1.
        if (still) all = (all ^ renderer.shadow_) * 0x9E3779B97F4A7C15u, all ^= all >> 29;
    });
    return all;
}

vec4 RenderContext::DrawShadows(CullingResults& results, int index, const ShadowSplit& split, Casters which) {
    // Begins turned inside out, so the first caster sets it; if nothing is drawn, the minimum
    // stays above the maximum. The box is in the split's clip space, the same measure in which
    // NarrowShadows compares.
    vec4 area(1, 1, -1, -1);
    if (index < 0 || size_t(index) >= results.lights.size()) return area;
    casters_.Clear();
    BeginItems();
    const VisibleLight& light = results.lights[size_t(index)];
    bool directional = light.type == LightType::Directional;
    EachCaster(results, index, split, [&](Renderer& renderer, const Bounds& bounds, bool still) {
        // Casters::Still takes only still ones, and any choice besides All and Still takes only
        // the rest. The still ones are not tested against the view below, so where the camera
        // looks doesn't decide which are drawn.
        if (which != Casters::All && still != (which == Casters::Still)) return;
        // Most of a split lies beside the view: what throws its shadow there only isn't drawn.
        if (directional && which != Casters::Still && !results.frustum.Reached(bounds, light.Forward())) return;
        size_t first = casters_.items.size();
        AddItemsOf(renderer, results.parameters.position, casters_.items);
        ChooseLevels(std::span(casters_.items).subspan(first), renderer, split.texel);
        // With a forward of zero, depth and reach are 0 unless an item brings its own distance, so
        // casters of one queue sort by material and mesh, which makes larger batches.
        PrepareItems(casters_, vec3(0), vec3(0));
        Bounds seen = bounds.Moved(split.viewProjection);
        area = {std::min(area.x, seen.min.x), std::min(area.y, seen.min.y), std::max(area.z, seen.max.x),
                std::max(area.w, seen.max.y)};
    });
    DrawingSettings settings;
    settings.tags[0] = "ShadowCaster";
    static const CullingResults nothing;
    Draw(casters_, nothing, settings, {});
    return area;
}
}  // namespace engine
