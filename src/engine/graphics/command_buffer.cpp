/*
 * Records drawing work as data that can be run later, and more than once. Each recording method
 * that has something to do appends one `Command` and fills only the fields its `Op` needs.
 * Matrices, vectors and clear values go into the shared `numbers_`, property tables and texture
 * descriptions into reused pools, and the command keeps positions in them. Those positions hold
 * until `Clear`, which rewinds everything together.
 */
#include "engine/graphics/command_buffer.h"

#include <algorithm>

#include "engine/base/text.h"

namespace engine {

// The pools only have their used counts reset: their entries stay allocated and are overwritten by
// the next recording. All of it goes at once, since commands hold positions in the other lists.
void CommandBuffer::Clear() {
    commands_.clear();
    numbers_.clear();
    usedTables_ = usedDescs_ = 0;
}
// The reference points into `commands_`, so it holds only until the next `Add`; each caller
// finishes its command first.
CommandBuffer::Command& CommandBuffer::Add(Op op, gpu::Name name) {
    Command& command = commands_.emplace_back();
    command.op = op;
    command.name = name;
    return command;
}
// Keeps a start and a count, not a pointer, because `numbers_` may move when it grows. Null
// `values` are fine with a count of 0, as the setters for empty spans pass them.
void CommandBuffer::Numbers(Command& command, const float* values, size_t count) {
    command.start = uint32_t(numbers_.size());
    command.count = uint32_t(count);
    numbers_.insert(numbers_.end(), values, values + count);
}
// Null or empty leaves `extra` at -1, which means no table. After a `Clear` the first table goes
// into `tables_[0]` again; a new one is made only once all kept ones are taken.
void CommandBuffer::Table(Command& command, const gpu::PropertyTable* values) {
    if (!values || values->empty()) return;
    if (usedTables_ == tables_.size()) tables_.push_back(std::make_unique<gpu::PropertyTable>());
    command.extra = int32_t(usedTables_);
    *tables_[usedTables_++] = *values;
}

void CommandBuffer::SetTarget(TargetId color, TargetId depth, TargetUse colorUse, TargetUse depthUse) {
    Command& c = Add(Op::Target);
    c.a = color, c.b = depth;
    c.colorUse = colorUse, c.depthUse = depthUse;
}
void CommandBuffer::ClearTarget(bool depth, bool color, vec4 value, float depthValue) {
    if (!depth && !color) return;
    Command& c = Add(Op::ClearTarget);
    c.depth = depth, c.color = color;
    // The depth is the fifth number, behind the colour's four, whichever of the two is cleared.
    const float numbers[] = {value.x, value.y, value.z, value.w, depthValue};
    Numbers(c, numbers, 5);
}
void CommandBuffer::SetViewport(const gpu::Rect& rect) {
    Add(Op::Viewport).rect = rect;
}
void CommandBuffer::SetScissor(const gpu::Rect& rect) {
    Add(Op::Scissor).rect = rect;
}
void CommandBuffer::DisableScissor() {
    Add(Op::ScissorOff);
}
void CommandBuffer::SetViewProjection(const mat4& view, const mat4& projection) {
    const mat4 both[] = {view, projection};
    Numbers(Add(Op::ViewProjection), &both[0][0].x, 32);
}
void CommandBuffer::GetTemporary(gpu::Name name, const gpu::TextureDesc& desc, gpu::Filter filter) {
    Command& c = Add(Op::GetTemporary, name);
    c.extra = int32_t(usedDescs_);
    if (usedDescs_ == descs_.size()) descs_.emplace_back();
    gpu::TextureDesc& kept = descs_[usedDescs_++];
    kept = desc;
    // The arguments win over the filter and name that came with `desc`.
    kept.filter = filter;
    kept.name = name.text();
}
void CommandBuffer::ReleaseTemporary(gpu::Name name) {
    Add(Op::ReleaseTemporary, name);
}
void CommandBuffer::SetCompareSampling(TargetId target) {
    Add(Op::Compare).a = target;
}

// `count` is in elements and `width` in floats per element: three matrices give a width of 16 and
// 48 stored numbers.
void CommandBuffer::Value(gpu::Name name, gpu::PropertyTable::Kind kind, uint32_t width, const float* values,
                          size_t count) {
    Command& c = Add(Op::Value, name);
    c.kind = kind;
    c.width = width;
    Numbers(c, values, count * width);
}
void CommandBuffer::SetGlobalColor(gpu::Name name, Color color) {
    Value(name, gpu::PropertyTable::Kind::Color, 4, &color.r, 1);
}
void CommandBuffer::SetGlobalTexture(gpu::Name name, TargetId texture) {
    Add(Op::Texture, name).a = texture;
}
void CommandBuffer::EnableKeyword(gpu::Name keyword, bool on) {
    // `color` serves as the on/off flag here, and `CommandText` reads it that way.
    Add(Op::Keyword, keyword).color = on;
}

void CommandBuffer::Blit(TargetId from, TargetId to, Material* material, int pass, TargetUse use) {
    Command& c = Add(Op::Blit);
    c.colorUse = use;
    c.a = from, c.b = to;
    c.material = material;
    c.color = material != nullptr;  // one that is gone by then draws nothing
    c.pass = pass;
}
void CommandBuffer::Copy(TargetId from, TargetId to, const gpu::Rect& fromRect, const gpu::Rect& toRect) {
    Command& c = Add(Op::Copy);
    c.a = from, c.b = to;
    c.rect = fromRect, c.other = toRect;
}
void CommandBuffer::DrawMesh(Mesh& mesh, const mat4& place, Material* material, int subMesh, int pass,
                             const gpu::PropertyTable* values) {
    Command& c = Add(Op::Mesh);
    c.mesh = &mesh, c.material = material;
    c.part = subMesh, c.pass = pass;
    Numbers(c, &place[0].x, 16);
    Table(c, values);
}
void CommandBuffer::DrawInstanced(Mesh& mesh, int subMesh, Material* material, int pass, std::span<const mat4> places,
                                  const gpu::PropertyTable* values) {
    // This also keeps `places[0]` below from reaching into an empty span.
    if (places.empty()) return;
    Command& c = Add(Op::Instanced);
    c.mesh = &mesh, c.material = material;
    c.part = subMesh, c.pass = pass;
    Numbers(c, &places[0][0].x, places.size() * 16);
    Table(c, values);
}
void CommandBuffer::DrawIndirect(Mesh& mesh, int subMesh, Material* material, int pass, gpu::BufferId arguments,
                                 size_t offset, const gpu::PropertyTable* values) {
    Command& c = Add(Op::Indirect);
    c.mesh = &mesh, c.material = material;
    c.part = subMesh, c.pass = pass;
    c.buffer = arguments;
    // For this op `start` is an offset in the argument buffer, not a position in `numbers_`.
    c.start = uint32_t(offset);
    Table(c, values);
}
void CommandBuffer::Dispatch(Material* material, int pass, uint32_t x, uint32_t y, uint32_t z) {
    Command& c = Add(Op::Dispatch);
    c.material = material;
    c.pass = pass;
    // The three sizes borrow these fields, so check `op` before taking them for a range of
    // `numbers_`.
    c.start = x, c.count = y, c.width = z;
}

std::string CommandText(const CommandBuffer& buffer, size_t command) {
    using Op = CommandBuffer::Op;
    const auto& c = buffer.commands_[command];
    switch (c.op) {
        case Op::ViewProjection:
            return "view and projection";
        case Op::GetTemporary: {
            const gpu::TextureDesc& desc = buffer.descs_[size_t(c.extra)];
            return Print("get {} {}x{} {}{}", c.name.text(), desc.width, desc.height, gpu::NameOf(desc.format),
                         desc.filter == gpu::Filter::Point ? "" : " bilinear");
        }
        case Op::ReleaseTemporary:
            return Print("release {}", c.name.text());
        case Op::Compare:
            return "compare depths";
        case Op::Value:
        case Op::Texture:
            return Print("set {}", c.name.text());
        case Op::Keyword:
            return Print("keyword {} {}", c.name.text(), c.color ? "on" : "off");
        default:
            return {};
    }
}
}  // namespace engine
