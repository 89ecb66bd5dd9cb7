#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/graphics/device/names.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"

/// A list of drawing commands that a `RenderContext` executes, once or many times, until it is cleared.
/// Temporary targets go by name: while one is there, shaders read it as the global texture of that name.
/// Materials and meshes that are gone by then are passed over. A cleared buffer keeps its memory.
/// Example:
///     CommandBuffer buffer("grass");
///     buffer.SetGlobalVector("_WindDirection", wind);
///     buffer.DrawInstanced(blade, 0, material, 0, places);
///     CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, &buffer);
namespace engine {

/// What commands draw into or read from.
class TargetId {
public:
    enum class Kind : uint8_t { None, Camera, Name, Texture };
    TargetId() = default;
    TargetId(gpu::Name temporary) : kind(temporary ? Kind::Name : Kind::None), name(temporary) {}
    TargetId(gpu::TextureId id) : kind(id ? Kind::Texture : Kind::None), texture(id) {}
    TargetId(Texture& target) : TargetId(target.Gpu()) {}
    /// The drawn camera's own: its target texture, or its part of the screen.
    static TargetId Camera() {
        TargetId id;
        id.kind = Kind::Camera;
        return id;
    }
    explicit operator bool() const { return kind != Kind::None; }
    bool operator==(const TargetId&) const = default;

    Kind kind = Kind::None;
    gpu::Name name;
    gpu::TextureId texture;
};

/// What is kept of a target's contents: what was there before it is bound, and what was drawn once the next one is.
/// Saying no saves a tiled device the way to memory; the contents are undefined then.
struct TargetUse {
    bool load = true, store = true;
};

class CommandBuffer {
public:
    explicit CommandBuffer(std::string name = {}) : name(std::move(name)) {}
    std::string name;
    void Clear();
    bool Empty() const { return commands_.empty(); }

    // --- targets ---
    void SetTarget(TargetId color, TargetId depth = {}, TargetUse colorUse = {}, TargetUse depthUse = {});
    /// On the camera's own target only its part of the screen is cleared.
    void ClearTarget(bool depth, bool color, vec4 linearColor = vec4(0), float depthValue = 1);
    void SetViewport(const gpu::Rect& rect);
    void SetScissor(const gpu::Rect& rect);
    void DisableScissor();
    void SetViewProjection(const mat4& view, const mat4& projection);
    void GetTemporary(gpu::Name name, const gpu::TextureDesc& desc, gpu::Filter filter = gpu::Filter::Point);
    void ReleaseTemporary(gpu::Name name);
    /// Shaders get the result of a depth comparison from this target, not depths.
    void SetCompareSampling(TargetId target);

    // --- global shader values ---
    void SetGlobalFloat(gpu::Name name, float value) { Value(name, gpu::PropertyTable::Kind::Float, 1, &value, 1); }
    void SetGlobalInt(gpu::Name name, int value) { SetGlobalFloat(name, float(value)); }
    void SetGlobalVector(gpu::Name name, const vec4& value) {
        Value(name, gpu::PropertyTable::Kind::Vector, 4, &value.x, 1);
    }
    void SetGlobalColor(gpu::Name name, Color c);
    void SetGlobalMatrix(gpu::Name name, const mat4& value) {
        Value(name, gpu::PropertyTable::Kind::Matrix, 16, &value[0].x, 1);
    }
    void SetGlobalVectors(gpu::Name name, std::span<const vec4> values) {
        Value(name, gpu::PropertyTable::Kind::Vector, 4, values.empty() ? nullptr : &values[0].x, values.size());
    }
    void SetGlobalMatrices(gpu::Name name, std::span<const mat4> values) {
        Value(name, gpu::PropertyTable::Kind::Matrix, 16, values.empty() ? nullptr : &values[0][0].x, values.size());
    }
    void SetGlobalTexture(gpu::Name name, TargetId texture);
    void EnableKeyword(gpu::Name keyword, bool on = true);
    void DisableKeyword(gpu::Name keyword) { EnableKeyword(keyword, false); }

    // --- pictures ---
    /// Draws a material's pass over the whole of `to`, on top of what is there; without a material it copies. Leaves
    /// "_BlitTex" as it is: who wants the source there sets it. What is equal to the destination can't be read.
    /// A destination that is covered as a whole needn't `load` what it held.
    void Blit(TargetId from, TargetId to, Material* material = nullptr, int pass = 0, TargetUse use = {});
    /// Copies a part, with scaling; an empty rectangle is the whole.
    void Copy(TargetId from, TargetId to, const gpu::Rect& fromRect = {}, const gpu::Rect& toRect = {});

    // --- meshes; pass -1: every pass ---
    void DrawMesh(Mesh& mesh, const mat4& place, Material* material, int subMesh = 0, int pass = -1,
                  const gpu::PropertyTable* values = nullptr);
    /// Arrays in `values` have one entry for each place, where the shader calls them `own`.
    void DrawInstanced(Mesh& mesh, int subMesh, Material* material, int pass, std::span<const mat4> places,
                       const gpu::PropertyTable* values = nullptr);
    /// The buffer holds `gpu::IndirectDraw` records; the shader places the instances.
    void DrawIndirect(Mesh& mesh, int subMesh, Material* material, int pass, gpu::BufferId arguments, size_t offset = 0,
                      const gpu::PropertyTable* values = nullptr);
    /// Runs a compute program's pass.
    void Dispatch(Material* material, int pass, uint32_t x, uint32_t y, uint32_t z);

private:
    friend class RenderContext;
    friend std::string CommandText(const CommandBuffer& buffer, size_t command);
    enum class Op : uint8_t {
        Target,
        ClearTarget,
        Viewport,
        Scissor,
        ScissorOff,
        ViewProjection,
        GetTemporary,
        ReleaseTemporary,
        Compare,
        Value,
        Texture,
        Keyword,
        Blit,
        Copy,
        Mesh,
        Instanced,
        Indirect,
        Dispatch,
    };
    struct Command {
        Op op;
        gpu::PropertyTable::Kind kind = gpu::PropertyTable::Kind::None;
        gpu::Filter filter = gpu::Filter::Point;
        bool depth = false, color = false;
        TargetUse colorUse, depthUse;
        gpu::Name name;
        TargetId a, b;
        gpu::BufferId buffer;
        Ref<Material> material;
        Ref<Mesh> mesh;
        int32_t pass = 0, part = 0;
        uint32_t start = 0, count = 0, width = 0;  // of its numbers; `start` of the indirect buffer
        int32_t extra = -1;                        // in `tables_` or `descs_`
        gpu::Rect rect, other;
    };
    Command& Add(Op op, gpu::Name name = {});
    void Value(gpu::Name name, gpu::PropertyTable::Kind kind, uint32_t width, const float* values, size_t count);
    void Numbers(Command& command, const float* values, size_t count);
    void Table(Command& command, const gpu::PropertyTable* values);

    std::vector<Command> commands_;
    std::vector<float> numbers_;
    std::vector<std::unique_ptr<gpu::PropertyTable>> tables_;  // kept over `Clear`
    std::vector<gpu::TextureDesc> descs_;
    size_t usedTables_ = 0, usedDescs_ = 0;
};

/// "set _Time", "keyword FXAA off"; empty for commands that the device writes down itself.
std::string CommandText(const CommandBuffer& buffer, size_t command);
}  // namespace engine
