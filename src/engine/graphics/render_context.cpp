#include "engine/graphics/render_context.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/packing.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"

namespace engine {

RenderContext::RenderContext(World& world) : world_(world), graphics_(world.Get<Graphics>()) {
    world.Get<RenderSettings>();
}
RenderContext::~RenderContext() {
    ReleaseTemporaries();
}

void RenderContext::Cull(const CullingParameters& parameters, CullingResults& results) {
    if (graphics_.Device().markCommands || graphics_.Device().costs) graphics_.Device().Mark("cull");
    mirrored_ = false;
    BeginItems();
    results.Fill(*this, parameters);
}
void RenderContext::Submit() {
    DropUnstored();
    graphics_.Device().Flush();
    if (graphics_.Device().markCommands) graphics_.Device().Mark("submit");
}

// --- what is drawn ---------------------------------------------------------------------------------------------------

uint32_t RenderContext::UseOf(Material* material) {
    uint32_t slot = material ? material->Slot() : 0, generation = material ? material->Generation() : 0;
    if (useOfSlot_.size() <= slot) useOfSlot_.resize(slot + 64);
    uint32_t& known = useOfSlot_[slot];
    if (!known) {
        uses_.emplace_back().slot = slot;
        known = uint32_t(uses_.size());
    }
    Use& use = uses_[known - 1];
    if (use.fresh == preparation_ && use.generation == generation) return known - 1;
    use.fresh = preparation_;
    use.call = 0;
    if (use.generation != generation) use.states.clear();
    use.generation = generation;
    use.material = material;
    gpu::Shader* shader = material ? &material->GpuShader() : graphics_.Shaders().Fallback();
    if (use.shader != shader) {
        use.states.clear();
        auto family = std::find(families_.begin(), families_.end(), shader);
        use.family = uint32_t(family - families_.begin());
        if (family == families_.end()) families_.push_back(shader);
    }
    use.shader = shader;
    static const gpu::PropertyTable none;
    use.values = material ? &material->ReadyValues() : &none;
    use.queue = material ? material->RenderQueue() : 2000;
    static const gpu::Name color{"_Color"};
    use.fading = use.values->GetVector(color, vec4(1)).a < 1;
    return known - 1;
}

/// For keys; the lower 27 bits are left for what comes after: of opaque items first how far they reach into the view,
/// in two steps for each doubling, the upper bits of a float. What holds others, as the ground does, so comes behind
/// them.
constexpr int kBelowQueue = 27, kBelowReach = 23;
static uint64_t ReachBits(float reach) {
    uint32_t step = (std::bit_cast<uint32_t>(1 + std::max(reach, 0.0f) * 0.25f) >> 22) - 254;
    return uint64_t(std::min(step, 15u)) << kBelowReach;
}
static uint64_t SortingBits(const DrawItem& item, int queue) {
    uint64_t layer = uint64_t(std::clamp(item.sortingLayer, -128, 127) + 128),
             order = uint64_t(std::clamp(item.sortingOrder, -32768, 32767) + 32768);
    return layer << 56 | order << 40 | uint64_t(queue) << kBelowQueue;
}

static bool IsMirrored(const mat4& m) {
    return glm::dot(glm::cross(vec3(m[0]), vec3(m[1])), vec3(m[2])) < 0;
}
static const mat4& FirstMatrix(const DrawItem& item) {
    const std::vector<mat4>* several = item.pose ? &item.pose->bones : item.instances;
    return several && !several->empty() ? several->front() : item.world;
}

void RenderContext::PrepareItems(ItemSet& set, vec3 position, vec3 forward) {
    for (size_t i = set.info.size(); i < set.items.size(); ++i) {
        const DrawItem& item = set.items[i];
        ItemInfo& info = set.info.emplace_back();
        if (!anyLast_ || item.material != lastMaterial_)
            lastUse_ = UseOf(item.material), lastMaterial_ = item.material, anyLast_ = true;
        info.use = lastUse_;
        int queue = std::clamp(item.queue >= 0 ? item.queue : uses_[lastUse_].queue, 0, 8191);
        info.order = SortingBits(item, queue);
        info.queue = item.count ? int16_t(queue) : int16_t(-1);
        info.layer = uint8_t(item.layer & 31);
        info.geometry = item.geometry.value;
        float reach = 0;
        if (Renderer* renderer = item.renderer) {
            const Bounds& bounds = renderer->GetBounds();
            vec3 center = bounds.IsEmpty() ? vec3(FirstMatrix(item)[3]) : bounds.Center();
            info.depth = item.distance >= 0 ? item.distance : glm::dot(center - position, forward);
            if (item.distance < 0 && !bounds.IsEmpty())
                reach = glm::dot((bounds.max - bounds.min) * 0.5f, glm::abs(forward));
            if (renderer->lightmapIndex >= 0) info.variant |= kLightmapped;
            if (!renderer->receiveShadows) info.variant |= kUnshadowed;
            constexpr float kFar = 6;  // metres; nearer than that, trees dissolve
            if (!item.values && !bounds.IsEmpty() && !uses_[lastUse_].fading &&
                glm::distance(glm::clamp(position, bounds.min, bounds.max), position) > kFar)
                info.variant |= kDistant;
        } else {
            info.depth = item.distance >= 0 ? item.distance : glm::dot(vec3(FirstMatrix(item)[3]) - position, forward);
        }
        if (!std::isfinite(info.depth)) info.depth = 0;
        info.order |= ReachBits(info.depth + reach);
        if (IsMirrored(FirstMatrix(item))) info.variant |= kMirrored;
    }
}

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
    for (gpu::Name tag : settings.tags) {
        if (!tag) break;
        for (size_t p = 0; p < passes.size(); ++p)
            if (passes[p].compute.empty() && (passes[p].tag ? passes[p].tag : untagged) == tag)
                use.passes.push_back(int32_t(p));
    }
    for (int32_t pass : use.passes) {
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
        for (uint32_t& place : places) sum += std::exchange(place, sum);
        for (size_t i = 0; i < count; ++i) to[places[from[i].key >> shift & 255]++] = from[i];
        std::swap(from, to);
    }
    if (from != keys_.data()) keys_.swap(otherKeys_);
}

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
    return !values || std::ranges::all_of(values->Entries(), [&](const gpu::PropertyTable::Entry& entry) {
        return entry.width && use.shader->file().OwnPlace(entry.name) >= 0;
    });
}

void RenderContext::AddRecord(Use& use, const DrawItem& item, const mat4& world, const Batch& batch, size_t instance) {
    const std::vector<vec4>& own = OwnValues(use);
    size_t at = records_.size();
    records_.resize(at + gpu::kRecordRows + own.size());
    vec4* rows = &records_[at];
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
        const float* from = item.values->Values(entry) + std::min<size_t>(instance, entry.count - 1) * entry.width;
        std::copy_n(from, std::min<int>(entry.width, 4), &value.x);
    }
}
/// Of all that the item shows.
void RenderContext::AddRecords(Use& use, const DrawItem& item, Batch& batch) {
    batch.instanced = true;
    batch.recorded = OnlyRecorded(use, item.values);
    batch.record = uint32_t(records_.size());
    if (item.instances)
        for (size_t i = 0; i < batch.count; ++i) AddRecord(use, item, batch.world[i], batch, batch.instance + i);
    else
        AddRecord(use, item, item.pose ? mat4(1) : *batch.world, batch);
}
uint32_t RenderContext::MostInstances(const Use& use) const {
    return uint32_t(graphics_.Device().capabilities().maxTexels) /
           uint32_t(gpu::kRecordRows + use.shader->file().own.size());
}

std::array<int32_t, 2> RenderContext::SendRecords(uint32_t first, uint32_t count, uint32_t rows) {
    size_t end = first + size_t(count) * rows;
    if (first < sentFrom_ || end > sentTo_) {
        gpu::Device& device = graphics_.Device();
        sentFrom_ = first;
        sentTo_ = std::min(records_.size(), first + size_t(device.capabilities().maxTexels));
        // One buffer for each power of two: a full rewrite doesn't wait for draws under way, and few stay cheap.
        size_t used = sentTo_ - first, room = std::bit_ceil(std::max<size_t>(used, 64)),
               which = size_t(std::countr_zero(room));
        if (recordBuffers_.size() <= which) recordBuffers_.resize(which + 1);
        auto& buffer = recordBuffers_[which];
        if (!buffer)
            buffer = {device, device.CreateBuffer({gpu::BufferKind::Texel, room * sizeof(vec4), true, "records"})};
        size_t all = records_.size();
        records_.resize(std::max(all, first + room));
        device.UpdateBuffer(buffer, 0, &records_[first], room * sizeof(vec4));
        records_.resize(all);
        device.SetTexelBuffer(0, buffer);
    }
    return {int32_t(first - sentFrom_), int32_t(rows)};
}

const gpu::RenderState& RenderContext::StateOf(Use& use, int32_t pass, const gpu::PropertyTable* values) {
    if (values && use.shader->HasOpenState(pass)) return scratchState_ = use.shader->State(pass, {values, use.values});
    for (PassState& known : use.states) {
        if (known.pass != pass) continue;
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
    for (int i = 0; i < 3; ++i) {
        gpu::TextureId id = *textures[i] ? textures[i]->Get()->Gpu() : gpu::TextureId();
        if (table.GetTexture(names[i]) != id) table.SetTexture(names[i], id);
    }
    return &table;
}

/// The global keywords as this kind of object sees them.
const gpu::KeywordSet& RenderContext::Keywords(uint32_t variant) {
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
    CollectKeys(set, settings, filter);
    counts.items = keys_.size();
    if (keys_.empty()) return;
    SortKeys();
    if (settings.sorting == Sorting::Transparent) SortEqualKeys(set);
    MakeBatches(set, results, settings);
    InstanceNeighbours(set);
    DrawBatches(set, settings);
}

/// Of all items that this draw shows, in `keys_`.
void RenderContext::CollectKeys(const ItemSet& set, const DrawingSettings& settings, const FilteringSettings& filter) {
    keys_.clear();
    usesOfCall_.clear();
    uint32_t mask = uint32_t(filter.layerMask);
    for (size_t i = 0; i < set.info.size(); ++i) {
        const ItemInfo& info = set.info[i];
        if (info.queue < std::max(filter.fromQueue, 0) || info.queue > filter.toQueue || !(mask >> info.layer & 1))
            continue;
        Use& use = uses_[info.use];
        if (use.call != call_) FindPasses(use, settings);
        if (use.passes.empty() ||
            !(filter.renderingLayers == ~0u || filter.renderingLayers & set.items[i].renderingLayers))
            continue;
        uint64_t key = info.order;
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
    for (Key& key : keys_) {
        const ItemInfo& info = set.info[key.item];
        const uint64_t rank = uses_[info.use].rank;
        if (settings.sorting == Sorting::None)
            key.key = rank << 40 | uint64_t(info.geometry) << 8 | VariantOf(info, settings);
        else
            key.key |= (rank & 4095) << 11 | (info.geometry & 255) << 3 |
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
        if (settings.objectData & (kLightData | kLightIndices) &&
            std::any_of(map.begin(), map.end(), [](int index) { return index >= 0; }))
            most = std::clamp(int(graphics.globals.GetVector(limit).x), 0, 4);
    }
    int On(const DrawItem& item, vec4& indices) const {
        if (!most) return 0;
        if (item.renderer && !item.renderer->GetBounds().IsEmpty())
            return results.LightsOn(item.renderer->GetBounds(), item.layer, most, indices);
        vec3 place(FirstMatrix(item)[3]);
        return results.LightsOn({place, place}, item.layer, most, indices);
    }
};

/// What the passes don't ask for keeps no two objects apart.
uint32_t RenderContext::VariantOf(const ItemInfo& info, const DrawingSettings& settings) const {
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
    sentFrom_ = sentTo_ = 0;
    for (size_t k = 0; k < keys_.size(); ++k) {
        const DrawItem& item = set.items[keys_[k].item];
        const ItemInfo& info = set.info[keys_[k].item];
        Use& use = uses_[info.use];
        Batch batch{.item = keys_[k].item, .world = &item.world, .variant = VariantOf(info, settings)};
        batch.lightCount = lights.On(item, batch.lights);
        if (item.pose) batch.pose = poses.Find(*item.pose);
        bool instancing = use.shader->file().instancing;
        if (item.instances && !instancing) {
            for (const mat4& place : *item.instances) batch.world = &place, batches_.push_back(batch);
            continue;
        }
        if (item.instances) {
            uint32_t most = MostInstances(use);
            for (size_t first = 0; first < item.instances->size(); first += most) {
                batch.world = item.instances->data() + first, batch.instance = uint32_t(first);
                batch.count = uint32_t(std::min<size_t>(most, item.instances->size() - first));
                AddRecords(use, item, batch);
                batches_.push_back(batch);
            }
            continue;
        }
        if (settings.instancing && instancing && use.passes.size() == 1 && !item.scissor.width && item.copies == 1 &&
            OnlyRecorded(use, item.values)) {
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
                other.lights = vec4(-1);
                return lights.On(next, other.lights) == batch.lightCount;
            };
            size_t most = std::min(keys_.size(), k + MostInstances(use));
            for (Batch other; k + 1 < most && joins(keys_[k + 1], other); ++k) {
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
                device.InvertCulling(mirrored_ != bool(batch.variant & kMirrored));
                program->SetAt(program->ofObject().probe, &probe[0].x);
                program->SetAt(program->ofObject().occlusion, &open.x);
            }
            if (item.scissor.width || clipped) {
                clipped = item.scissor.width > 0;
                if (clipped)
                    device.SetScissor(item.scissor);
                else
                    device.DisableScissor();
            }
            const auto& places = program->ofObject();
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
        if (!mark || mark != renderer->shadow_)
            renderer->shadow_ = mark, renderer->shadowSince_ = rendering.DrawnFrames();
        use(*renderer, bounds, rendering.DrawnFrames() - renderer->shadowSince_ > kStill);
    }
}

uint64_t RenderContext::StillCasters(CullingResults& results, int light, const ShadowSplit& split) {
    uint64_t all = 1;
    EachCaster(results, light, split, [&](Renderer& renderer, const Bounds&, bool still) {
        if (still) all = (all ^ renderer.shadow_) * 0x9E3779B97F4A7C15u, all ^= all >> 29;
    });
    return all;
}

vec4 RenderContext::DrawShadows(CullingResults& results, int index, const ShadowSplit& split, Casters which) {
    vec4 area(1, 1, -1, -1);
    if (index < 0 || size_t(index) >= results.lights.size()) return area;
    casters_.Clear();
    BeginItems();
    const VisibleLight& light = results.lights[size_t(index)];
    bool directional = light.type == LightType::Directional;
    EachCaster(results, index, split, [&](Renderer& renderer, const Bounds& bounds, bool still) {
        if (which != Casters::All && still != (which == Casters::Still)) return;
        // Most of a split lies beside the view: what throws its shadow there only isn't drawn.
        if (directional && which != Casters::Still && !results.frustum.Reached(bounds, light.Forward())) return;
        size_t first = casters_.items.size();
        AddItemsOf(renderer, results.parameters.position, casters_.items);
        ChooseLevels(std::span(casters_.items).subspan(first), renderer, split.texel);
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

void RenderContext::DrawSkybox(Camera&) {
    if (Material* material = world_.Get<RenderSettings>().skybox.Get()) DrawSky(*material);
}
void RenderContext::DrawSky(Material& material) {
    ++preparation_;
    Use& use = uses_[UseOf(&material)];
    if (use.shader->file().passes.empty()) return;
    gpu::Device& device = graphics_.Device();
    use.shader->Get(0, graphics_.keywords, material.keywords)
        .Use({use.values, &use.shader->defaults(), &graphics_.globals});
    device.SetState(StateOf(use, 0, nullptr));
    device.Draw({.count = 3});
}

// --- cameras ---------------------------------------------------------------------------------------------------------

void RenderContext::SetViewProjection(const mat4& view, const mat4& projection) {
    static const gpu::Name names[] = {"eng_View", "eng_Projection", "eng_ViewProjection"};
    graphics_.globals.SetMatrix(names[0], view);
    graphics_.globals.SetMatrix(names[1], projection);
    graphics_.globals.SetMatrix(names[2], projection * view);
}

std::array<vec4, 5> ShaderTimes(const Clock& clock) {
    // In double precision: after hours a float's sine jumps.
    double t = clock.time;
    float dt = clock.delta, smooth = clock.smoothDelta;
    auto wave = [&](double (*f)(double)) { return vec4(f(t / 8), f(t / 4), f(t / 2), f(t)); };
    return {vec4(t / 20, t, t * 2, t * 3), wave(std::sin), wave(std::cos),
            vec4(dt, dt > 0 ? 1 / dt : 0, smooth, smooth > 0 ? 1 / smooth : 0), vec4(t, std::sin(t), std::cos(t), 0)};
}
const std::array<gpu::Name, 5>& ShaderTimeNames() {
    static const std::array<gpu::Name, 5> names{"_Time", "_SinTime", "_CosTime", "eng_DeltaTime", "_TimeParameters"};
    return names;
}

/// The sky from all sides, drawn anew when its material or the sun changes. None without a sky that works.
gpu::TextureId RenderContext::SkyCube() {
    Material* material = world_.Get<RenderSettings>().skybox.Get();
    if (!material || !material->Works(0)) return {};
    static const gpu::Name inverse{"eng_InverseViewProjection"}, sunPlace{"_MainLightPosition"},
        sunColor{"_MainLightColor"};
    auto& globals = graphics_.globals;
    SkyState now{material->Slot(), material->Generation(), material->ReadyValues().stamp(), globals.GetVector(sunPlace),
                 globals.GetVector(sunColor)};
    if (skyCube_ && now == skyState_) return skyCube_;
    skyState_ = now;
    gpu::Device& device = graphics_.Device();
    constexpr int kSide = 64;
    if (!skyCube_)
        skyCube_ = {device, device.CreateTexture({.width = kSide,
                                                  .height = kSide,
                                                  .kind = gpu::TextureKind::Cube,
                                                  .format = gpu::Format::RGBA16F,
                                                  .levels = 0,
                                                  .filter = gpu::Filter::Trilinear,
                                                  .name = "sky around"})};
    if (!skyCube_) return {};
    gpu::TargetKeeper keeper(device);
    mat4 before = globals.GetMatrix(inverse);
    // Where a side's pixels lie to the right and above, and its middle.
    static constexpr vec3 sides[6][3] = {{{0, 0, -1}, {0, -1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, -1, 0}, {-1, 0, 0}},
                                         {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}},
                                         {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}}};
    for (int side = 0; side < 6; ++side) {
        auto& [right, up, ahead] = sides[side];
        // From the clip space's near end to its far one: once to ten times the direction.
        globals.SetMatrix(inverse, mat4(vec4(right, 0), vec4(up, 0), vec4(0, 0, 0, -0.45f), vec4(ahead, 0.55f)));
        device.SetTarget({skyCube_, {}, 0, side});
        DrawSky(*material);
    }
    globals.SetMatrix(inverse, before);
    device.MakeMipmaps(skyCube_);
    return skyCube_;
}

/// The light that comes from all around as a cube of a pixel a side, for who has no sky.
gpu::TextureId RenderContext::AmbientCube() {
    gpu::Device& device = graphics_.Device();
    auto probe = world_.Get<RenderSettings>().AmbientProbe();
    std::array<uint64_t, 6> sides{};
    for (int side = 0; side < 6; ++side) {
        float sign = side % 2 ? -1.0f : 1.0f;
        vec3 light = side < 2   ? probe[0] + probe[3] * sign - probe[6] + probe[8]
                     : side < 4 ? probe[0] + probe[1] * sign - probe[6] - probe[8]
                                : probe[0] + probe[2] * sign + probe[6] * 2.0f;
        sides[size_t(side)] = glm::packHalf4x16(vec4(glm::max(light, vec3(0)), 1));
    }
    if (!ambientCube_)
        ambientCube_ = {device,
                        device.CreateTexture(
                            {.kind = gpu::TextureKind::Cube, .format = gpu::Format::RGBA16F, .name = "ambient light"},
                            sides.data())};
    else if (sides != ambientSides_)
        for (int side = 0; side < 6; ++side) device.UpdateTexture(ambientCube_, {{}, side, 0}, &sides[size_t(side)]);
    ambientSides_ = sides;
    return ambientCube_;
}

/// The cube that shiny things mirror.
void RenderContext::SetReflection() {
    auto& settings = world_.Get<RenderSettings>();
    gpu::Device& device = graphics_.Device();
    Texture* texture = settings.reflection.Get();
    gpu::TextureId cube = texture ? texture->Gpu() : gpu::TextureId();
    const gpu::TextureDesc* desc = device.Describe(cube);
    if (!desc || desc->kind != gpu::TextureKind::Cube) {
        if (cube = SkyCube(); !cube) cube = AmbientCube();
        desc = device.Describe(cube);
    }
    static const gpu::Name reflection{"eng_Reflection"}, params{"eng_ReflectionParams"}, emission{"eng_Emission"};
    graphics_.globals.SetTexture(reflection, cube);
    graphics_.globals.SetVector(params, {settings.reflectionIntensity, desc ? float(desc->levels - 1) : 0, 0, 0});
    graphics_.globals.SetFloat(emission, settings.emissionIntensity);
}

void RenderContext::SetupCamera(Camera& camera) {
    if (graphics_.Device().markCommands) graphics_.Device().Mark("camera");
    camera_ = &camera;
    mirrored_ = camera.invertCulling;
    Rect pixels = camera.PixelRect();
    cameraRect_ = {int(pixels.x), int(pixels.y), int(pixels.width), int(pixels.height)};
    gpu::Device& device = graphics_.Device();
    if (device.CurrentTarget().color == Resolve(TargetId::Camera())) device.SetViewport(cameraRect_);
    SetReflection();
    auto times = ShaderTimes(world_.clock);
    for (size_t i = 0; i < times.size(); ++i) graphics_.globals.SetVector(ShaderTimeNames()[i], times[i]);
    mat4 view = camera.View(), projection = camera.Projection();
    SetViewProjection(view, projection);
    auto& globals = graphics_.globals;
    static const gpu::Name inverseProjection{"eng_InverseProjection"},
        inverseViewProjection{"eng_InverseViewProjection"}, position{"_WorldSpaceCameraPos"}, fogColor{"eng_FogColor"},
        fogParams{"eng_FogParams"};
    globals.SetMatrix(inverseProjection, glm::inverse(projection));
    globals.SetMatrix(inverseViewProjection, glm::inverse(projection * view));
    globals.SetVector(position, glm::inverse(view)[3]);
    auto& settings = world_.Get<RenderSettings>();
    const auto& own = settings.sceneFog;
    const Color& c = own ? own->color : settings.fogColor;
    globals.SetColor(fogColor, {c.r, c.g, c.b, 1});
    // One formula for all: the kind that isn't on leaves everything clear.
    float mode = own ? 1 : settings.fog ? float(settings.fogMode) : 0, squared = mode == 3 ? 1.0f : 0.0f;
    vec4 fog(0, 0, 0, squared);
    float begins = own ? own->start : settings.fogStart, ends = own ? own->end : settings.fogEnd;
    if (mode == 1) fog.x = begins, fog.y = 1 / std::max(ends - begins, 0.0001f);
    if (mode > 1) fog.z = settings.fogDensity * (squared > 0 ? 1.2011224f : 1.4426950f);  // 2 ^ x is e ^ (x log 2)
    globals.SetVector(fogParams, fog);
}

// --- command buffers -------------------------------------------------------------------------------------------------

template <class F>
static bool AnyShader(const CullingResults& results, int fromQueue, F&& fits) {
    const Material* last = nullptr;
    for (const DrawItem& item : results.set.items) {
        if (!item.material || item.material == last) continue;
        last = item.material;
        int queue = item.queue >= 0 ? item.queue : last->RenderQueue();
        const gpu::Shader& shader = last->GpuShader();
        if ((queue >= 0 ? queue : shader.file().queue) >= fromQueue && fits(shader)) return true;
    }
    return false;
}
bool RenderContext::Shows(const CullingResults& results, gpu::Name tag, int fromQueue) {
    return AnyShader(results, fromQueue, [&](const gpu::Shader& shader) {
        return std::ranges::find(shader.file().passes, tag, &gpu::ShaderPass::tag) != shader.file().passes.end();
    });
}
bool RenderContext::Reads(const CullingResults& results, std::string_view value, int fromQueue,
                          std::string_view unless) {
    return AnyShader(results, fromQueue, [&](const gpu::Shader& shader) {
        return shader.Names(value) && (unless.empty() || !shader.Names(unless));
    });
}
bool RenderContext::Shows(const CullingResults& results, gpu::TextureId texture) const {
    auto named = [&](const gpu::PropertyTable& table, auto&& counts) {
        return std::ranges::any_of(table.Entries(), [&](const gpu::PropertyTable::Entry& entry) {
            return table.GetTexture(entry.name) == texture && counts(entry.name.text());
        });
    };
    if (named(graphics_.globals, [&](std::string_view name) { return Reads(results, name); })) return true;
    auto always = [](std::string_view) { return true; };
    return std::ranges::any_of(results.set.items, [&](const DrawItem& item) {
        return (item.values && named(*item.values, always)) ||
               (item.material && named(item.material->ReadyValues(), always));
    });
}

gpu::TextureId RenderContext::Resolve(const TargetId& target) const {
    switch (target.kind) {
        case TargetId::Kind::None:
            return {};
        case TargetId::Kind::Texture:
            return target.texture;
        case TargetId::Kind::Camera: {
            Texture* texture = camera_ ? camera_->target.Get() : nullptr;
            return texture ? texture->Gpu() : graphics_.Screen();
        }
        case TargetId::Kind::Name:
            for (auto& [name, texture] : temporaries_)
                if (name == target.name) return texture;
            return graphics_.globals.GetTexture(target.name);
    }
    return {};
}

void RenderContext::ReleaseTemporary(gpu::Name name) {
    auto known = std::ranges::find(temporaries_, name, &std::pair<gpu::Name, gpu::TextureId>::first);
    if (known == temporaries_.end()) return;
    // The next one may get the same texture, and fill it.
    if (std::ranges::find(unstored_, known->second) != std::end(unstored_)) DropUnstored();
    graphics_.Targets().Release(known->second);
    graphics_.globals.SetTexture(name, {});
    std::erase(fresh_, known->second);
    temporaries_.erase(known);
}
void RenderContext::ReleaseTemporaries() {
    // The pool takes them back at the frame's end and names them.
    for (auto& [name, texture] : temporaries_) graphics_.globals.SetTexture(name, {});
    temporaries_.clear();
}

void RenderContext::DropUnstored() {
    for (gpu::TextureId& texture : unstored_) graphics_.Device().Discard(std::exchange(texture, {}));
}
/// What a temporary had from its last user needn't be fetched.
void RenderContext::Enter(const gpu::Target& target) {
    graphics_.Device().SetTarget(target);
    for (gpu::TextureId texture : {target.color, target.depth})
        if (texture && std::erase(fresh_, texture)) graphics_.Device().Discard(texture);
}
void RenderContext::BindTarget(const CommandBuffer::Command& c) {
    gpu::Device& device = graphics_.Device();
    gpu::Target target{Resolve(c.a), Resolve(c.b)};
    bool ofCamera = c.a.kind == TargetId::Kind::Camera;
    if (ofCamera && !target.depth && target.color == graphics_.Screen()) target.depth = graphics_.ScreenDepth();
    DropUnstored();
    if (!c.colorUse.load) std::erase(fresh_, target.color);
    if (!c.depthUse.load) std::erase(fresh_, target.depth);
    Enter(target);
    if (ofCamera) device.SetViewport(cameraRect_);
    if (!c.colorUse.load) device.Discard(target.color);
    if (!c.depthUse.load) device.Discard(target.depth);
    if (!c.colorUse.store) unstored_[0] = target.color;
    if (!c.depthUse.store) unstored_[1] = target.depth;
}
void RenderContext::Clear(const CommandBuffer::Command& c, const float* numbers) {
    gpu::Device& device = graphics_.Device();
    // Other cameras' parts of the screen stay.
    bool part = !device.Scissored() && device.Viewport() == cameraRect_ &&
                device.CurrentTarget().color == Resolve(TargetId::Camera());
    if (part) device.SetScissor(cameraRect_);
    if (c.color && c.depth)
        device.ClearAll({numbers[0], numbers[1], numbers[2], numbers[3]}, numbers[4]);
    else if (c.color)
        device.Clear({numbers[0], numbers[1], numbers[2], numbers[3]});
    else
        device.ClearDepth(numbers[4]);
    if (part) device.DisableScissor();
}

void RenderContext::BlitTo(const CommandBuffer::Command& c) {
    gpu::Device& device = graphics_.Device();
    gpu::TextureId from = Resolve(c.a), to = Resolve(c.b);
    Material* material = c.material.Get();
    if (!to || (c.color && !material)) return;
    bool ofCamera = c.b.kind == TargetId::Kind::Camera;
    // Without a shader that works, of which there was a warning, the picture goes on as it is.
    if (!material || !material->Works(c.pass)) {
        std::erase(fresh_, to);
        if (from) device.Blit(from, to, {}, ofCamera ? cameraRect_ : gpu::Rect());
        return;
    }
    gpu::Shader& shader = material->GpuShader();
    if (c.pass < 0 || size_t(c.pass) >= shader.file().passes.size()) return;
    DropUnstored();
    if (!c.colorUse.load && std::ranges::find(fresh_, to) == fresh_.end()) fresh_.push_back(to);
    Enter({to, {}});
    if (ofCamera) device.SetViewport(cameraRect_);
    const gpu::PropertyTable& values = material->ReadyValues();
    shader.Get(c.pass, graphics_.keywords, material->keywords).Use({&values, &shader.defaults(), &graphics_.globals});
    device.SetState(shader.State(c.pass, {&values}));
    device.Draw({.count = 3});
}

void RenderContext::DrawPasses(const CommandBuffer::Command& c, const CommandBuffer& buffer) {
    using Op = CommandBuffer::Op;
    Mesh* mesh = c.mesh.Get();
    gpu::GeometryId geometry = mesh && !mesh->data.subMeshes.empty() ? mesh->Gpu() : gpu::GeometryId();
    if (!geometry) return;
    const SubMesh& part = mesh->Part(c.part);
    Material* material = c.material.Get();
    gpu::Device& device = graphics_.Device();
    ++preparation_;
    Use& use = uses_[UseOf(material)];
    gpu::Shader& shader = *use.shader;
    const gpu::PropertyTable& values = *use.values;
    const gpu::PropertyTable* own = c.extra >= 0 ? buffer.tables_[size_t(c.extra)].get() : nullptr;
    bool several = c.op == Op::Instanced && shader.file().instancing;
    uint8_t kind = c.op == Op::Indirect ? gpu::kIndirect : several ? gpu::kInstanced : gpu::kPlain;
    const float* numbers = c.count ? &buffer.numbers_[c.start] : nullptr;
    uint32_t places = c.op == Op::Indirect ? 1 : c.count / 16;
    auto probe = RenderSettings::Pack(world_.Get<RenderSettings>().AmbientProbe());
    Batch batch{.count = places, .world = reinterpret_cast<const mat4*>(numbers)};
    if (several) {
        std::vector<mat4> all(batch.world, batch.world + places);
        records_.clear();
        sentFrom_ = sentTo_ = 0;
        AddRecords(use, {.values = own, .instances = &all}, batch);
    }
    auto turn = [&](uint32_t place) {
        device.InvertCulling(mirrored_ != (numbers && IsMirrored(reinterpret_cast<const mat4*>(numbers)[place])));
    };
    int passes = int(shader.file().passes.size());
    for (int pass = c.pass < 0 ? 0 : c.pass; pass < (c.pass < 0 ? passes : std::min(c.pass + 1, passes)); ++pass) {
        if (!shader.file().passes[size_t(pass)].compute.empty()) continue;
        auto& program = shader.Get(pass, graphics_.keywords, material ? material->keywords : graphics_.keywords, kind);
        program.Use({own, &values, &shader.defaults(), &graphics_.globals});
        program.SetAt(program.ofObject().probe, &probe[0].x);
        device.SetState(shader.State(pass, {own, &values}));
        gpu::DrawCall call{.geometry = geometry, .first = part.firstIndex, .count = part.indexCount};
        turn(0);
        if (c.op == Op::Indirect) {
            device.DrawIndirect(geometry, c.buffer, c.start);
        } else if (several) {
            auto rows = uint32_t(gpu::kRecordRows + shader.file().own.size());
            program.SetAt(program.ofObject().record, SendRecords(0, places, rows).data());
            call.instances = places;
            device.Draw(call);
        } else {
            for (uint32_t i = 0; i < places; ++i) {
                turn(i);
                program.SetAt(program.ofObject().toWorld, numbers + i * 16);
                device.Draw(call);
            }
        }
    }
    device.InvertCulling(false);
}

void RenderContext::Execute(const CommandBuffer& buffer) {
    using Op = CommandBuffer::Op;
    gpu::Device& device = graphics_.Device();
    auto& globals = graphics_.globals;
    if (!buffer.name.empty() && !buffer.Empty()) device.Mark(buffer.name);
    for (size_t i = 0; i < buffer.commands_.size(); ++i) {
        const auto& c = buffer.commands_[i];
        if (device.markCommands)
            if (std::string text = CommandText(buffer, i); !text.empty()) device.Mark(text);
        const float* numbers = c.count && c.start < buffer.numbers_.size() ? &buffer.numbers_[c.start] : nullptr;
        switch (c.op) {
            case Op::Target:
                BindTarget(c);
                break;
            case Op::ClearTarget:
                Clear(c, numbers);
                break;
            case Op::Viewport:
                device.SetViewport(c.rect);
                break;
            case Op::Scissor:
                device.SetScissor(c.rect);
                break;
            case Op::ScissorOff:
                device.DisableScissor();
                break;
            case Op::ViewProjection: {
                auto* both = reinterpret_cast<const mat4*>(numbers);
                SetViewProjection(both[0], both[1]);
                break;
            }
            case Op::GetTemporary:
                ReleaseTemporary(c.name);
                temporaries_.emplace_back(c.name, graphics_.Targets().Get(buffer.descs_[size_t(c.extra)]));
                globals.SetTexture(c.name, temporaries_.back().second);
                fresh_.push_back(temporaries_.back().second);
                break;
            case Op::ReleaseTemporary:
                ReleaseTemporary(c.name);
                break;
            case Op::Compare:
                device.SetCompare(Resolve(c.a), true);
                break;
            case Op::Value: {
                using K = gpu::PropertyTable::Kind;
                size_t count = c.count / std::max(c.width, 1u);
                if (c.kind == K::Float)
                    globals.SetFloat(c.name, numbers ? *numbers : 0);
                else if (c.kind == K::Color)
                    globals.SetColor(c.name, {numbers[0], numbers[1], numbers[2], numbers[3]});
                else if (c.kind == K::Vector)
                    globals.SetVectors(c.name, {reinterpret_cast<const vec4*>(numbers), count});
                else
                    globals.SetMatrices(c.name, {reinterpret_cast<const mat4*>(numbers), count});
                break;
            }
            case Op::Texture:
                globals.SetTexture(c.name, Resolve(c.a));
                break;
            case Op::Keyword:
                graphics_.keywords.Set(c.name, c.color);
                break;
            case Op::Blit:
                BlitTo(c);
                break;
            case Op::Copy: {
                gpu::Rect from = c.rect, to = c.other;
                if (c.a.kind == TargetId::Kind::Camera && from == gpu::Rect()) from = cameraRect_;
                if (c.b.kind == TargetId::Kind::Camera && to == gpu::Rect()) to = cameraRect_;
                std::erase(fresh_, Resolve(c.b));
                device.Blit(Resolve(c.a), Resolve(c.b), from, to);
                break;
            }
            case Op::Mesh:
            case Op::Instanced:
            case Op::Indirect:
                DrawPasses(c, buffer);
                break;
            case Op::Dispatch: {
                Material* material = c.material.Get();
                if (!material || c.pass < 0 || size_t(c.pass) >= material->GpuShader().file().passes.size()) break;
                gpu::Shader& shader = material->GpuShader();
                shader.Get(c.pass, graphics_.keywords, material->keywords)
                    .Use({&material->ReadyValues(), &shader.defaults(), &globals});
                device.Dispatch(c.start, c.count, c.width);
                break;
            }
        }
    }
    if (device.markCommands) device.Mark("commit");
}
}  // namespace engine
