#pragma once
#include "engine/graphics/device/device.h"

/// A device that draws nothing and writes down what it was told, one readable line a command, in tests on order and as
/// a driver of no cost in benchmarks. Resources go by their names. Reads answer black pixels.
/// Only what would have reached a driver is written: state that was set already leaves no line.
///
///     gpu::RecordingDevice device;
///     device.SetTarget({atlas});                      // target atlas
///     device.Clear({0, 0, 0, 1});                     // clear color 0 0 0 1
///     device.Draw({.count = 3});                      // draw "Kalvo/Standard/Blit pass" vertices 3
///     EXPECT_EQ(device.Trace(), "...");
namespace engine::gpu {

class RecordingDevice final : public Device {
public:
    /// Without `record` it only counts.
    explicit RecordingDevice(bool record = true);
    ~RecordingDevice() override;

    const std::vector<std::string>& Lines() const { return lines_; }
    std::string Trace() const;
    void Clear() { lines_.clear(); }
    using Device::Clear;
    /// Uniforms, textures and buffer updates are left out unless they are wanted.
    bool values = false;
    /// Formats that this device says it can't draw into.
    std::vector<Format> missing;

    void Present(TextureId screen) override;

protected:
    void DoMark(std::string_view text) override;
    bool DoCreate(BufferId id, const BufferDesc& desc, const void* data) override;
    bool DoCreate(TextureId id, const TextureDesc& desc, const void* pixels) override;
    bool DoCreate(GeometryId id, const GeometryDesc& desc) override;
    bool DoCreate(ProgramId id, const ProgramSource& source, ProgramInfo& info, std::string& errors) override;
    void DoDestroy(BufferId id) override;
    void DoDestroy(TextureId id) override;
    void DoDestroy(GeometryId id) override;
    void DoDestroy(ProgramId id) override;
    void DoUpdate(BufferId id, size_t offset, const void* data, size_t size) override;
    std::vector<uint8_t> DoRead(BufferId id) override;
    void DoUpdate(TextureId id, const TextureRegion& region, const void* pixels) override;
    void DoMipmaps(TextureId id) override;
    void DoSampling(TextureId id, const TextureDesc& desc) override;
    bool DoRead(TextureId id, const TextureRegion& region, uint8_t* bytes, float* floats) override;
    bool DoRenderable(Format format) override;
    void DoTarget(const Target& target) override;
    void DoViewport(const Rect& rect) override;
    void DoScissor(const Rect* rect) override;
    void DoClear(const std::array<float, 4>* color, const float* depth, uint8_t stencil) override;
    void DoDiscard(TextureId id) override;
    void DoState(const RenderState& now, const RenderState* before) override;
    void DoFrontFace(bool inverted) override;
    void DoProgram(ProgramId id) override;
    void DoUniform(ProgramId id, const Uniform& uniform, const void* data, int32_t count) override;
    void DoTexture(int32_t unit, TextureId id) override;
    void DoStorageBuffer(int32_t slot, BufferId id) override;
    void DoTexelBuffer(int32_t slot, BufferId id) override;
    void DoImage(int32_t slot, TextureId id, int32_t level) override;
    void DoDraw(const DrawCall& call) override;
    void DoDrawIndirect(GeometryId geometry, BufferId arguments, size_t offset, Topology topology) override;
    void DoDispatch(uint32_t x, uint32_t y, uint32_t z) override;
    void DoBlit(TextureId from, TextureId to, const Rect& fromRect, const Rect& toRect, Filter filter) override;

private:
    template <class... T>
    void Write(std::string_view format, const T&... parts);
    std::string NameOfTexture(TextureId id) const;
    std::string NameOfProgram() const;

    bool recording_;
    std::vector<std::string> lines_;
};
}  // namespace engine::gpu
