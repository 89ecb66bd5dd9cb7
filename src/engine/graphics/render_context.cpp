/*
 * Runs recorded command buffers on the device: Execute takes the commands in order and turns names
 * and the camera's target into textures at the moment they are used. Three lists tie the commands
 * together: temporaries_ pairs names with pooled textures, fresh_ holds textures whose old
 * contents nobody wants, and unstored_ holds the color and depth that may be dropped once their
 * target is left. Enter and DropUnstored turn the last two into discards, so their order around a
 * change of target matters. The camera, its rectangle and its culling flip come from SetupCamera.
 */
#include "engine/graphics/render_context.h"

#include <algorithm>
#include <glm/matrix.hpp>

#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace engine {

RenderContext::RenderContext(World& world) : world_(world), graphics_(world.Get<Graphics>()) {
    world.Get<RenderSettings>();
}
RenderContext::~RenderContext() {
    // The globals belong to the world's Graphics and may outlive this context, so they must not go
    // on naming its temporaries.
    ReleaseTemporaries();
}

void RenderContext::Cull(const CullingParameters& parameters, CullingResults& results) {
    if (graphics_.Device().markCommands || graphics_.Device().costs) graphics_.Device().Mark("cull");
    // Nothing is flipped until the next SetupCamera takes the flag from its camera.
    mirrored_ = false;
    BeginItems();
    results.Fill(*this, parameters);
}
void RenderContext::Submit() {
    // After the last target no other one is bound that would drop what it left unstored, so that
    // happens here, before the flush.
    DropUnstored();
    graphics_.Device().Flush();
    if (graphics_.Device().markCommands) graphics_.Device().Mark("submit");
}

// --- command buffers -------------------------------------------------------------------------------------------------

template <class F>
static bool AnyShader(const CullingResults& results, int fromQueue, F&& fits) {
    // Neighboring items often share a material, so remembering the last one saves most repeated
    // tests. One that comes back later is just tested again.
    const Material* last = nullptr;
    for (const DrawItem& item : results.set.items) {
        if (!item.material || item.material == last) continue;
        last = item.material;
        // A negative queue means unset: the item's counts first, then the material's, then the one
        // in the shader's file. An item with -1 and a material with 3000 are tested at 3000.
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
// A global keeps its texture whether or not anyone reads it, so it counts only if a shader among
// the results names it. In the values of an item or its material the texture counts at once,
// without asking the shader.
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
            // GetTemporary releases a name before taking it again, so a name is here at most once.
            // A temporary hides a global texture of the same name.
            for (auto& [name, texture] : temporaries_)
                if (name == target.name) return texture;
            return graphics_.globals.GetTexture(target.name);
    }
    return {};
}

void RenderContext::ReleaseTemporary(gpu::Name name) {
    auto known = std::ranges::find(temporaries_, name, &std::pair<gpu::Name, gpu::TextureId>::first);
    // Unknown names are let through, so GetTemporary can call this without asking first.
    if (known == temporaries_.end()) return;
    // The next one may get the same texture, and fill it.
    if (std::ranges::find(unstored_, known->second) != std::end(unstored_)) DropUnstored();
    graphics_.Targets().Release(known->second);
    graphics_.globals.SetTexture(name, {});
    // Left in the list, the texture would be discarded on entry even after the pool had given it
    // to someone who filled it. The entry in temporaries_ goes last, as known points into it.
    std::erase(fresh_, known->second);
    temporaries_.erase(known);
}
void RenderContext::ReleaseTemporaries() {
    // The pool takes them back at the frame's end and names them.
    for (auto& [name, texture] : temporaries_) graphics_.globals.SetTexture(name, {});
    temporaries_.clear();
}

void RenderContext::DropUnstored() {
    // The exchange empties the slots, so callers may call this at any time and nothing is dropped
    // twice.
    for (gpu::TextureId& texture : unstored_) graphics_.Device().Discard(std::exchange(texture, {}));
}
/// What a temporary had from its last user needn't be fetched.
void RenderContext::Enter(const gpu::Target& target) {
    graphics_.Device().SetTarget(target);
    // The erase tells whether the texture was still fresh, so it is discarded on the first entry
    // and keeps its contents on later ones. A temporary that is drawn to, left and entered again
    // still has its picture.
    for (gpu::TextureId texture : {target.color, target.depth})
        if (texture && std::erase(fresh_, texture)) graphics_.Device().Discard(texture);
}
void RenderContext::BindTarget(const CommandBuffer::Command& c) {
    gpu::Device& device = graphics_.Device();
    gpu::Target target{Resolve(c.a), Resolve(c.b)};
    bool ofCamera = c.a.kind == TargetId::Kind::Camera;
    if (ofCamera && !target.depth && target.color == graphics_.Screen()) target.depth = graphics_.ScreenDepth();
    // This comes while the old target is still bound. Below, textures that aren't loaded leave
    // fresh_ first, because they are discarded here anyway and Enter would do it a second time.
    DropUnstored();
    if (!c.colorUse.load) std::erase(fresh_, target.color);
    if (!c.depthUse.load) std::erase(fresh_, target.depth);
    Enter(target);
    if (ofCamera) device.SetViewport(cameraRect_);
    if (!c.colorUse.load) device.Discard(target.color);
    if (!c.depthUse.load) device.Discard(target.depth);
    // The drawing into this target is still to come, so the drop is only noted. It happens when
    // another target is bound, when the texture is released or at Submit.
    if (!c.colorUse.store) unstored_[0] = target.color;
    if (!c.depthUse.store) unstored_[1] = target.depth;
}
void RenderContext::Clear(const CommandBuffer::Command& c, const float* numbers) {
    gpu::Device& device = graphics_.Device();
    // Other cameras' parts of the screen stay.
    bool part = !device.Scissored() && device.Viewport() == cameraRect_ &&
                device.CurrentTarget().color == Resolve(TargetId::Camera());
    // A clear heeds the scissor but not the viewport. If the buffer has set a scissor of its own,
    // that one stays in force, and isn't switched off afterwards either.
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
    // With c.color set, a missing material means that nothing is drawn; without it the picture is
    // simply copied.
    if (!to || (c.color && !material)) return;
    bool ofCamera = c.b.kind == TargetId::Kind::Camera;
    // Without a shader that works, of which there was a warning, the picture goes on as it is.
    if (!material || !material->Works(c.pass)) {
        // The copy fills the texture. Were it still fresh, the next Enter would throw the picture
        // away.
        std::erase(fresh_, to);
        if (from) device.Blit(from, to, {}, ofCamera ? cameraRect_ : gpu::Rect());
        return;
    }
    // From here on the source isn't used: the shader gets its pictures through the property
    // tables.
    gpu::Shader& shader = material->GpuShader();
    if (c.pass < 0 || size_t(c.pass) >= shader.file().passes.size()) return;
    DropUnstored();
    // Enter does the discard for a target that needn't be loaded. The search keeps the texture
    // from being listed twice.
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
    // A shader that can't do instancing gets one draw for each matrix instead.
    bool several = c.op == Op::Instanced && shader.file().instancing;
    uint8_t kind = c.op == Op::Indirect ? gpu::kIndirect : several ? gpu::kInstanced : gpu::kPlain;
    const float* numbers = c.count ? &buffer.numbers_[c.start] : nullptr;
    // A matrix is 16 numbers, so 48 of them are 3 places.
    uint32_t places = c.op == Op::Indirect ? 1 : c.count / 16;
    auto probe = RenderSettings::Pack(world_.Get<RenderSettings>().AmbientProbe());
    Batch batch{.count = places, .world = reinterpret_cast<const mat4*>(numbers)};
    if (several) {
        std::vector<mat4> all(batch.world, batch.world + places);
        records_.clear();
        sentFrom_ = sentTo_ = 0;
        AddRecords(use, {.values = own, .instances = &all}, batch);
    }
    // A matrix with a negative determinant mirrors the mesh and turns the winding of its
    // triangles. A scale of (-1, 1, 1) flips culling, (-1, -1, 1) doesn't. The comparison works as
    // an exclusive or: a mirrored mesh under a mirrored camera is drawn with normal culling.
    auto turn = [&](uint32_t place) {
        device.InvertCulling(
            mirrored_ != (numbers && glm::determinant(glm::mat3(reinterpret_cast<const mat4*>(numbers)[place])) < 0));
    };
    int passes = int(shader.file().passes.size());
    // A negative pass means all of them, otherwise just that one. With 2 passes, asking for pass 5
    // ends at min(6, 2) = 2, so the loop doesn't start.
    for (int pass = c.pass < 0 ? 0 : c.pass; pass < (c.pass < 0 ? passes : std::min(c.pass + 1, passes)); ++pass) {
        if (!shader.file().passes[size_t(pass)].compute.empty()) continue;
        auto& program = shader.Get(pass, graphics_.keywords, material ? material->keywords : graphics_.keywords, kind);
        program.Use({own, &values, &shader.defaults(), &graphics_.globals});
        program.SetAt(program.ofObject().probe, &probe[0].x);
        device.SetState(shader.State(pass, {own, &values}));
        gpu::DrawCall call{.geometry = geometry, .first = part.firstIndex, .count = part.indexCount};
        // One draw has one culling state, so for instances the first matrix decides. The loop for
        // single draws turns anew at each place.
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
    // The device keeps this state, and the next draw may be a blit or a sky that knows nothing of
    // it.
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
        // Some commands use start and count for other things, as Dispatch does for its sizes, so
        // start needn't lie within the numbers.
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
                // Two matrices lie one behind the other, the view in the first 16 numbers and the
                // projection in the next.
                auto* both = reinterpret_cast<const mat4*>(numbers);
                SetViewProjection(both[0], both[1]);
                break;
            }
            case Op::GetTemporary:
                // The old texture of this name goes back before a new one is asked for. Otherwise
                // two entries would share the name, and Resolve would find the older.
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
                // Width is the numbers in one element: 32 numbers of width 16 are 2 matrices. The
                // lower bound avoids a division by zero where no width was given.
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
                // The name is resolved now, so the global keeps this texture even if the source's
                // name later gets another.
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
                // For the camera's target an empty rectangle means the camera's part, not the
                // whole screen.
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

GROWS(engine::RenderContext::temporaries_);
GROWS(engine::RenderContext::uses_);
GROWS(engine::RenderContext::usesOfCall_);
GROWS(engine::RenderContext::families_);
GROWS(engine::RenderContext::useOfSlot_);
GROWS(engine::RenderContext::keys_);
GROWS(engine::RenderContext::otherKeys_);
GROWS(engine::RenderContext::batches_);
GROWS(engine::RenderContext::records_);
GROWS(engine::RenderContext::recordBuffers_);
GROWS(engine::RenderContext::lightmapTables_);
GROWS(engine::RenderContext::fresh_);
