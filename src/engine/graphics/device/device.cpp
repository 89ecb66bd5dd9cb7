/*
 * Checks, remembers and counts what is asked of the graphics device, then passes it to the
 * driver's Do... methods. Resources live in tables of slots, and an id is looked up there before
 * it is used, so a dead one is dropped or replaced by an empty one. Setters compare with the state
 * they remember and skip what is already set. Draws and dispatches work on the target, program and
 * textures set before them, and clears on the target. Creation puts the description into its table
 * first, because the driver needs the id, and takes it out again when a buffer, texture or program
 * fails.
 */
#include "engine/graphics/device/device.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/base/log.h"

namespace engine::gpu {

namespace {
struct FormatFacts {
    const char* name;
    uint8_t size;
    bool depth, stencil, floating;
};
// Looked up by the number of the Format, so the rows must keep the order of that enum, and a new
// format needs its row at the matching place.
constexpr FormatFacts kFormatFacts[] = {
    {"None", 0, false, false, false},     {"R8", 1, false, false, false},       {"RG8", 2, false, false, false},
    {"RGBA8", 4, false, false, false},    {"SRGB8_A8", 4, false, false, false}, {"RGB565", 2, false, false, false},
    {"RGB10_A2", 4, false, false, false}, {"R16", 2, false, false, false},      {"R16F", 2, false, false, true},
    {"RG16F", 4, false, false, true},     {"RGBA16F", 8, false, false, true},   {"R11G11B10F", 4, false, false, true},
    {"R32F", 4, false, false, true},      {"RGBA32F", 16, false, false, true},  {"D16", 2, true, false, false},
    {"D24", 4, true, false, false},       {"D32F", 4, true, false, true},       {"D24S8", 4, true, true, false},
    {"D32FS8", 8, true, true, true},
};
}  // namespace

const char* NameOf(Format format) {
    return kFormatFacts[size_t(format)].name;
}
bool IsDepth(Format format) {
    return kFormatFacts[size_t(format)].depth;
}
bool HasStencil(Format format) {
    return kFormatFacts[size_t(format)].stencil;
}
bool IsFloat(Format format) {
    return kFormatFacts[size_t(format)].floating;
}
uint32_t PixelSize(Format format) {
    return kFormatFacts[size_t(format)].size;
}

// Bytes of one tightly packed element as the caller supplies it: a Mat3 is nine floats, 36 bytes,
// without padding after its columns. Types that carry no plain numbers, such as samplers, give 0.
uint32_t SizeOf(UniformType type) {
    switch (type) {
        case UniformType::Float:
        case UniformType::Int:
        case UniformType::UInt:
            return 4;
        case UniformType::Vec2:
        case UniformType::IVec2:
            return 8;
        case UniformType::Vec3:
        case UniformType::IVec3:
            return 12;
        case UniformType::Vec4:
        case UniformType::IVec4:
            return 16;
        case UniformType::Mat3:
            return 36;
        case UniformType::Mat4:
            return 64;
        default:
            return 0;
    }
}

// Takes the slot freed last, or a new one at the end. The id holds the index plus one in its low
// 20 bits and the slot's generation in the 12 above, so no live id is 0. The first resource of a
// table gets 0x100001; once it is removed, the next one in that slot gets 0x200001, and the old id
// no longer matches.
template <class IdType, class Desc>
IdType Device::Table<IdType, Desc>::Add(Desc desc) {
    uint32_t index;
    if (!free.empty()) {
        index = free.back();
        free.pop_back();
    } else {
        index = uint32_t(slots.size());
        // Index plus one has to fit into 20 bits, or it would spill into the generation.
        ENSURE(index < 0xFFFFF, "too many graphics resources of one kind");
        slots.emplace_back();
    }
    auto& slot = slots[index];
    slot.desc = std::move(desc);
    slot.alive = true;
    live++;
    return {(slot.generation << 20) | (index + 1)};
}

template <class IdType, class Desc>
bool Device::Table<IdType, Desc>::Remove(IdType id) {
    // A second removal of the same id ends here, so a slot can't get into the free list twice.
    if (!Find(id)) return false;
    auto& slot = slots[IndexOf(id.value)];
    slot.alive = false;
    slot.desc = {};
    live--;
    // A slot whose generations are used up is never handed out again: an old id must not come back to life.
    if (++slot.generation < 0xFFF) free.push_back(IndexOf(id.value));
    return true;
}

// The driver's part of the object has ended by the time this runs, so its DoDestroy can't be
// reached from here. A driver has to call DestroyAll in its own destructor.
Device::~Device() = default;

void Device::DestroyAll() {
    auto all = [&](auto& table, auto none) {
        for (size_t i = 0; i < table.slots.size(); i++) {
            if (!table.slots[i].alive) continue;
            // Builds the same id that Add gave out; the two formulas must stay alike.
            decltype(none) id{(table.slots[i].generation << 20) | uint32_t(i + 1)};
            DoDestroy(id);
            table.Remove(id);
        }
    };
    // Geometries go before the buffers that they refer to.
    all(programs_, ProgramId{});
    all(geometries_, GeometryId{});
    all(buffers_, BufferId{});
    all(textures_, TextureId{});
}

bool Device::Renderable(Format format) {
    // Holds -1 for a format not asked about yet, then 0 or 1. Only the first call resizes. As the
    // answer is kept, the driver is asked and a miss is logged once per format.
    renderable_.resize(size_t(Format::D32FS8) + 1, -1);
    auto& known = renderable_[size_t(format)];
    if (known < 0) {
        known = format != Format::None && DoRenderable(format);
        if (!known && format != Format::None)
            Error("Error!,Current Platform DO NOT support RenderTextureFormat: {} !", NameOf(format));
    }
    return known > 0;
}

// Rounds down to a power of two after clamping: 6 wished with a maximum of 8 gives 4, and 0 gives
// 1. The inner max keeps the range valid when the device reports no samples at all.
int32_t Device::ClampSamples(int32_t samples) const {
    samples = std::clamp(samples, 1, std::max(1, abilities_.maxSamples));
    return int32_t(std::bit_floor(uint32_t(samples)));
}

BufferId Device::CreateBuffer(BufferDesc desc, const void* data) {
    auto id = buffers_.Add(desc);
    if (!DoCreate(id, desc, data)) {
        Error("graphics: no memory for the buffer \"{}\" of {} bytes", desc.name, desc.size);
        // Removing the entry also raises the slot's generation, so the id that the driver saw
        // stays dead.
        buffers_.Remove(id);
        return {};
    }
    if (data) counters.uploaded += desc.size;
    return id;
}

void Device::UpdateBuffer(BufferId buffer, size_t offset, const void* data, size_t size) {
    auto* desc = buffers_.Find(buffer);
    if (!desc || size == 0) return;
    // The offset is tested first so that the subtraction can't wrap around, as offset + size
    // could. For a buffer of 100 bytes, 8 bytes at 96 fail because only 4 are left.
    ENSURE(offset <= desc->size && size <= desc->size - offset, "{} bytes at {} of buffer \"{}\" ({} bytes)", size,
           offset, desc->name, desc->size);
    counters.uploaded += size;
    DoUpdate(buffer, offset, data, size);
}

std::vector<uint8_t> Device::ReadBuffer(BufferId buffer) {
    return buffers_.Find(buffer) ? DoRead(buffer) : std::vector<uint8_t>{};
}

TextureId Device::CreateTexture(TextureDesc desc, const void* pixels) {
    int32_t most = abilities_.maxTextureSize;
    if (desc.width < 1 || desc.height < 1 || desc.layers < 1 || desc.width > most || desc.height > most ||
        desc.layers > 2048 || desc.format == Format::None ||
        (desc.kind == TextureKind::Cube && desc.width != desc.height)) {
        Complain(Print("no texture \"{}\" of {} x {} x {}, {}; the driver takes up to {} a side", desc.name, desc.width,
                       desc.height, desc.layers, NameOf(desc.format), most));
        return {};
    }
    int32_t largest = std::max(desc.width, desc.height);
    // The layers of a volume shrink from level to level like its sides, so they can make the chain
    // longer. Those of other kinds don't.
    if (desc.kind == TextureKind::Volume) largest = std::max(largest, desc.layers);
    // Levels down to a single pixel: a largest side of 256 gives 9, and 300 gives 9 too. A wish of
    // 0 or less takes them all, a longer one is cut.
    int32_t chain = std::bit_width(uint32_t(largest));
    desc.levels = desc.levels <= 0 ? chain : std::min(desc.levels, chain);
    desc.samples = ClampSamples(desc.samples);
    // Stored after levels and samples were settled, so Describe tells what was really asked of the
    // driver.
    auto id = textures_.Add(desc);
    if (!DoCreate(id, desc, pixels)) {
        Complain(Print("the driver has no room for the texture \"{}\" ({} x {} x {}, {})", desc.name, desc.width,
                       desc.height, desc.layers, NameOf(desc.format)));
        textures_.Remove(id);
        return {};
    }
    if (pixels) counters.uploaded += size_t(desc.width) * desc.height * PixelSize(desc.format);
    return id;
}

void Device::UpdateTexture(TextureId texture, const TextureRegion& region, const void* pixels) {
    auto* desc = textures_.Find(texture);
    if (!desc) return;
    TextureRegion part = region;
    // Each level halves the sides, but none drops below one pixel: 64 x 4 at level 4 is 4 x 1.
    int32_t width = std::max(1, desc->width >> part.level), height = std::max(1, desc->height >> part.level);
    if (part.rect == Rect{}) part.rect = {0, 0, width, height};
    // Unlike the reading methods, which cut a region to the texture, an update has to lie fully
    // inside its level. The caller's pixels are laid out for the whole rectangle.
    ENSURE(part.level >= 0 && part.level < desc->levels && part.rect.x >= 0 && part.rect.y >= 0 &&
               part.rect.width >= 0 && part.rect.height >= 0 && part.rect.x + part.rect.width <= width &&
               part.rect.y + part.rect.height <= height,
           "part {},{} {} x {} of texture \"{}\" ({} x {})", part.rect.x, part.rect.y, part.rect.width,
           part.rect.height, desc->name, width, height);
    if (part.rect.width == 0 || part.rect.height == 0) return;
    counters.uploaded += size_t(part.rect.width) * part.rect.height * PixelSize(desc->format);
    DoUpdate(texture, part, pixels);
}

void Device::MakeMipmaps(TextureId texture) {
    if (auto* desc = textures_.Find(texture); desc && desc->levels > 1) DoMipmaps(texture);
}

// Filter and wrap are kept in the description, which is both what the next call compares with and
// what the driver receives.
void Device::SetSampling(TextureId texture, Filter filter, Wrap wrap) {
    auto* desc = textures_.Find(texture);
    if (!desc || (desc->filter == filter && desc->wrap == wrap)) return;
    desc->filter = filter;
    desc->wrap = wrap;
    DoSampling(texture, *desc);
}

// Ignored for colour formats, which have no depths to compare.
void Device::SetCompare(TextureId texture, bool compare) {
    auto* desc = textures_.Find(texture);
    if (!desc || desc->compare == compare || !IsDepth(desc->format)) return;
    desc->compare = compare;
    DoSampling(texture, *desc);
}

// Resolves a default rectangle to the whole level and cuts any other to it, so reads never leave
// the texture. A region fully outside ends up with no width or height, which the readers answer
// with an empty vector.
static TextureRegion WholeWhenEmpty(const TextureDesc& desc, TextureRegion region) {
    int32_t width = std::max(1, desc.width >> region.level), height = std::max(1, desc.height >> region.level);
    if (region.rect == Rect{}) region.rect = {0, 0, width, height};
    auto& r = region.rect;
    // The far edges are taken before x and y are clamped, or the region would slide instead of
    // being cut. On a width of 64, x -8 with width 20 ends at 12 and becomes x 0 with width 12.
    int32_t right = std::clamp(r.x + r.width, 0, width), top = std::clamp(r.y + r.height, 0, height);
    r.x = std::clamp(r.x, 0, width);
    r.y = std::clamp(r.y, 0, height);
    r.width = std::max(0, right - r.x);
    r.height = std::max(0, top - r.y);
    return region;
}

std::vector<uint8_t> Device::ReadPixels(TextureId texture, const TextureRegion& region) {
    auto* desc = textures_.Find(texture);
    if (!desc || IsDepth(desc->format)) return {};
    auto part = WholeWhenEmpty(*desc, region);
    std::vector<uint8_t> bytes(size_t(part.rect.width) * part.rect.height * 4);
    if (bytes.empty()) return {};
    // DoRead fills whichever of its two pointers isn't null, bytes or floats.
    if (!IsFloat(desc->format)) return DoRead(texture, part, bytes.data(), nullptr) ? bytes : std::vector<uint8_t>{};
    std::vector<float> floats(bytes.size());
    if (!DoRead(texture, part, nullptr, floats.data())) return {};
    // Values outside 0 to 1 are cut off, and adding a half rounds to the nearest byte: 0.5 becomes
    // 128.
    for (size_t i = 0; i < bytes.size(); i++) bytes[i] = uint8_t(std::clamp(floats[i], 0.f, 1.f) * 255 + 0.5f);
    return bytes;
}

std::vector<float> Device::ReadFloats(TextureId texture, const TextureRegion& region) {
    auto* desc = textures_.Find(texture);
    // D32F and D32FS8 count as float formats too, so depth needs a test of its own.
    if (!desc || !IsFloat(desc->format) || IsDepth(desc->format)) return {};
    auto part = WholeWhenEmpty(*desc, region);
    std::vector<float> floats(size_t(part.rect.width) * part.rect.height * 4);
    if (floats.empty() || !DoRead(texture, part, nullptr, floats.data())) return {};
    return floats;
}

// An attribute that names a missing stream breaks an ENSURE, while a stream whose buffer is gone
// is logged and answered with an empty id. Both are checked before a slot is taken.
GeometryId Device::CreateGeometry(GeometryDesc desc) {
    for (auto& attribute : desc.attributes) {
        ENSURE(attribute.stream < desc.streams.size(), "geometry \"{}\" has no stream {}", desc.name, attribute.stream);
    }
    for (auto& stream : desc.streams) {
        if (buffers_.Find(stream.buffer)) continue;
        Error("graphics: the geometry \"{}\" has a stream without a buffer", desc.name);
        return {};
    }
    auto id = geometries_.Add(desc);
    DoCreate(id, desc);
    return id;
}

ProgramId Device::CreateProgram(ProgramSource source, std::string& errors) {
    // The entry starts with empty info, since the uniforms are known only after the driver has
    // built the program. A source with compute text marks it as a compute program, which Draw and
    // Dispatch tell apart.
    auto id = programs_.Add({{}, source.name, !source.compute.empty()});
    ProgramInfo info;
    if (!DoCreate(id, source, info, errors)) {
        programs_.Remove(id);
        return {};
    }
    programs_.Find(id)->info = std::move(info);
    return id;
}

const TextureDesc* Device::Describe(TextureId texture) const {
    return textures_.Find(texture);
}
const BufferDesc* Device::Describe(BufferId buffer) const {
    return buffers_.Find(buffer);
}
const GeometryDesc* Device::Describe(GeometryId geometry) const {
    return geometries_.Find(geometry);
}
const ProgramInfo* Device::Describe(ProgramId id) const {
    auto* entry = programs_.Find(id);
    return entry ? &entry->info : nullptr;
}

// Changes the name in the table, which later messages quote; the driver isn't told.
void Device::Rename(TextureId texture, std::string name) {
    if (auto* desc = textures_.Find(texture)) desc->name = std::move(name);
}

void Device::Destroy(BufferId buffer) {
    if (!buffers_.Find(buffer)) return;
    // The slots must not go on naming a buffer that has ended.
    for (BufferId& bound : texelBuffers_)
        if (bound == buffer) bound = {};
    DoDestroy(buffer);
    buffers_.Remove(buffer);
}
void Device::Destroy(TextureId texture) {
    if (!textures_.Find(texture)) return;
    // Unbinding goes through the setters while the texture is still alive, so the driver lets go
    // of it before it is destroyed. If it is only one half of the target, the whole target is
    // dropped.
    if (target_.color == texture || target_.depth == texture) SetTarget({});
    for (size_t i = 0; i < units_.size(); i++) {
        if (units_[i] == texture) SetTexture(int32_t(i), {});
    }
    DoDestroy(texture);
    textures_.Remove(texture);
}
void Device::Destroy(GeometryId geometry) {
    if (!geometries_.Find(geometry)) return;
    DoDestroy(geometry);
    geometries_.Remove(geometry);
}
void Device::Destroy(ProgramId id) {
    if (!programs_.Find(id)) return;
    // Draw, Dispatch and CountDraw use the table entry of program_ without a null test, so it must
    // never name a destroyed program.
    if (program_ == id) program_ = {};
    DoDestroy(id);
    programs_.Remove(id);
}

// Dead textures count as absent. Even when the target stays the same, the scissor is switched off
// and the viewport set back, so a caller can rely on both afterwards.
void Device::SetTarget(const Target& wanted) {
    Target next = wanted;
    auto* color = textures_.Find(next.color);
    auto* depth = textures_.Find(next.depth);
    if (!color) next.color = {};
    if (!depth) next.depth = {};
    if (next != target_) {
        if (costs) costs->LeaveTarget(), costs->EnterTarget(next);
        target_ = next;
        counters.targets++;
        DoTarget(next);
    }
    DisableScissor();
    if (auto* any = color ? color : depth) {
        // The level belongs to the colour texture; with depth alone the viewport takes the full
        // size. Without either texture it stays as it was.
        int32_t level = color ? next.level : 0;
        SetViewport({0, 0, std::max(1, any->width >> level), std::max(1, any->height >> level)});
    }
}

void Device::SetViewport(const Rect& rect) {
    if (rect == viewport_) return;
    viewport_ = rect;
    DoViewport(rect);
}

void Device::SetScissor(const Rect& rect) {
    // The flag is part of the test because the rectangle is still remembered after DisableScissor,
    // and setting it again must reach the driver.
    if (scissorOn_ && rect == scissor_) return;
    scissorOn_ = true;
    scissor_ = rect;
    DoScissor(&rect);
}

void Device::DisableScissor() {
    if (!scissorOn_) return;
    scissorOn_ = false;
    DoScissor(nullptr);
}

void Device::Clear(const std::array<float, 4>& color) {
    if (!target_.color) return;
    counters.clears++;
    // Within a scissor the rest of the picture survives, so costs hears only of clears that cover
    // the whole target.
    if (costs && !scissorOn_) costs->Clear(true, false);
    DoClear(&color, nullptr, 0);
}
void Device::ClearDepth(float depth, uint8_t stencil) {
    if (!target_.depth) return;
    counters.clears++;
    if (costs && !scissorOn_) costs->Clear(false, true);
    DoClear(nullptr, &depth, stencil);
}
void Device::ClearAll(const std::array<float, 4>& color, float depth, uint8_t stencil) {
    if (!target_.color && !target_.depth) return;
    counters.clears++;
    if (costs && !scissorOn_) costs->Clear(true, true);
    // A null pointer tells the driver to leave that half alone, so a target with only colour or
    // only depth works as well.
    DoClear(target_.color ? &color : nullptr, target_.depth ? &depth : nullptr, stencil);
}
void Device::Discard(TextureId texture) {
    if (!textures_.Find(texture)) return;
    if (costs) costs->Discard(texture);
    DoDiscard(texture);
}

void Device::SetState(const RenderState& wanted) {
    if (stateKnown_ && wanted == state_) return;
    counters.states++;
    // The driver gets the former state to compare with, or null the first time, when nothing is
    // known. It points at state_ itself, so state_ may be overwritten only after this call.
    DoState(wanted, stateKnown_ ? &state_ : nullptr);
    state_ = wanted;
    stateKnown_ = true;
}

void Device::InvertCulling(bool invert) {
    if (invert == inverted_) return;
    inverted_ = invert;
    DoFrontFace(invert);
}

void Device::SetProgram(ProgramId id) {
    if (!programs_.Find(id)) id = {};
    if (id == program_) return;
    program_ = id;
    counters.programs++;
    DoProgram(id);
}

void Device::SetUniform(ProgramId id, const Uniform& uniform, const void* data, int32_t count) {
    if (uniform.location < 0 || !programs_.Find(id)) return;
    counters.uniforms++;
    // Never more elements than the program declares: 10 for an array of 4 sends 4, and 0 sends 1.
    // The declared count has to be at least 1 for the clamp to be valid.
    DoUniform(id, uniform, data, std::clamp(count, 1, uniform.count));
}

void Device::SetTexture(int32_t unit, TextureId texture) {
    ENSURE(unit >= 0 && unit < int32_t(units_.size()), "texture unit {}", unit);
    // A dead texture empties the unit instead of leaving the earlier one bound.
    if (!textures_.Find(texture)) texture = {};
    if (units_[size_t(unit)] == texture) return;
    units_[size_t(unit)] = texture;
    counters.textures++;
    DoTexture(unit, texture);
}

// Not remembered, so each call with a live buffer reaches the driver; a dead one leaves the slot
// as it was.
void Device::SetStorageBuffer(int32_t slot, BufferId buffer) {
    if (buffers_.Find(buffer)) DoStorageBuffer(slot, buffer);
}
void Device::SetTexelBuffer(int32_t slot, BufferId buffer) {
    if (!buffers_.Find(buffer) || texelBuffers_[size_t(slot)] == buffer) return;
    texelBuffers_[size_t(slot)] = buffer;
    DoTexelBuffer(slot, buffer);
}
void Device::SetImage(int32_t slot, TextureId texture, int32_t level) {
    if (auto* desc = textures_.Find(texture)) {
        // A texture of another format is complained about and the slot is emptied, so the program
        // doesn't go on with the image bound before.
        constexpr Format kinds[] = {Format::RGBA8, Format::R32F, Format::RGBA16F, Format::RGBA32F};
        if (std::find(std::begin(kinds), std::end(kinds), desc->format) == std::end(kinds)) {
            Complain(Print("\"{}\" is {}, which compute programs can't write; make it RGBA8", desc->name,
                           NameOf(desc->format)));
            texture = {};
        }
    } else {
        texture = {};
    }
    DoImage(slot, texture, level);
}

// The whole text is the key, so the same fault with other numbers in it is logged anew. Beyond
// 1000 texts new ones are logged but not kept, which bounds the list and the search through it.
void Device::Complain(std::string text) {
    if (std::find(complaints_.begin(), complaints_.end(), text) != complaints_.end()) return;
    Error("graphics: {}", text);
    if (complaints_.size() < 1000) complaints_.push_back(std::move(text));
}

void Device::Mark(std::string_view text) {
    if (costs) costs->Mark(text);
    DoMark(text);
}
// Needs a live program in program_ once costs is there. Each sampler of that program reports the
// texture now bound to its unit, so costs learns what the draw reads.
void Device::CountDraw(uint64_t triangles) {
    counters.draws++;
    counters.triangles += triangles;
    if (!costs) return;
    costs->Draw(triangles);
    for (const Uniform& uniform : programs_.Find(program_)->info.uniforms)
        if (uniform.type == UniformType::Sampler && uniform.unit >= 0) costs->Sampled(units_[size_t(uniform.unit)]);
}

void Device::Draw(const DrawCall& wanted) {
    // A draw that could leave no trace ends here, before it is counted.
    if (!program_ || wanted.count == 0 || wanted.instances == 0 || (!target_.color && !target_.depth)) return;
    DrawCall call = wanted;
    if (call.geometry) {
        auto* shape = geometries_.Find(call.geometry);
        if (!shape) return;
        if (shape->indices) {
            // A driver may read whatever lies behind a buffer.
            auto* order = buffers_.Find(shape->indices);
            // Indices take 2 or 4 bytes, so 600 bytes hold 300 narrow ones. A geometry whose index
            // buffer was destroyed has 0 and draws nothing.
            size_t there = order ? order->size / (shape->wideIndices ? 4 : 2) : 0;
            // Testing first before subtracting keeps the unsigned difference from wrapping. With
            // 300 indices, 30 from 290 on are cut to 10, and a draw from 300 on is dropped.
            if (call.first > there || call.count > there - call.first) {
                Complain(Print("a draw of \"{}\" wants {} indices from {} on, of {}; the rest is left out", shape->name,
                               call.count, call.first, there));
                if (call.first >= there) return;
                call.count = uint32_t(there - call.first);
            }
        }
    }
    if (programs_.Find(program_)->compute)
        return Complain(Print("\"{}\" computes and can't draw", programs_.Find(program_)->name));
    counters.instances += call.instances;
    // Leftover indices make no triangle: 10 count as 3 for each instance. Lines and other
    // topologies add a draw but no triangles.
    CountDraw(call.topology == Topology::Triangles ? uint64_t(call.count / 3) * call.instances : 0);
    DoDraw(call);
}

void Device::DrawIndirect(GeometryId geometry, BufferId arguments, size_t offset, Topology topology) {
    auto* shape = geometries_.Find(geometry);
    auto* desc = buffers_.Find(arguments);
    if (!program_ || !shape || !desc || (!target_.color && !target_.depth)) return;
    // The arguments must start at a multiple of 4 and fit whole behind the offset, which is
    // compared with the size first so that the subtraction can't wrap.
    if (offset % 4 != 0 || offset > desc->size || desc->size - offset < sizeof(IndirectDraw) || !shape->indices) {
        return Complain(
            Print("no indirect draw of \"{}\" by the {} bytes of \"{}\" from {} on; it takes a geometry with indices "
                  "and {} bytes",
                  shape->name, desc->size, desc->name, offset, sizeof(IndirectDraw)));
    }
    if (programs_.Find(program_)->compute)
        return Complain(Print("\"{}\" computes and can't draw", programs_.Find(program_)->name));
    // The numbers lie in a buffer that isn't read back here, so the draw is counted without
    // triangles or instances.
    CountDraw(0);
    DoDrawIndirect(geometry, arguments, offset, topology);
}

void Device::Dispatch(uint32_t x, uint32_t y, uint32_t z) {
    // A zero in any direction means no work groups at all, so nothing is counted or sent.
    if (!program_ || x == 0 || y == 0 || z == 0) return;
    if (!programs_.Find(program_)->compute)
        return Complain(Print("\"{}\" draws and can't compute", programs_.Find(program_)->name));
    counters.dispatches++;
    DoDispatch(x, y, z);
}

void Device::Blit(TextureId from, TextureId to, const Rect& fromRect, const Rect& toRect, Filter filter) {
    auto* source = textures_.Find(from);
    auto* destination = textures_.Find(to);
    // Copying a texture onto itself, or between colour and depth, is left out silently.
    if (!source || !destination || from == to || IsDepth(source->format) != IsDepth(destination->format)) return;
    counters.blits++;
    if (costs) costs->Copied(from, to);
    DoBlit(from, to, fromRect == Rect{} ? Rect{0, 0, source->width, source->height} : fromRect,
           toRect == Rect{} ? Rect{0, 0, destination->width, destination->height} : toRect, filter);
}

}  // namespace engine::gpu
