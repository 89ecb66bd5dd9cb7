#pragma once
#include <memory>
#include <string_view>
#include <utility>

#include "engine/graphics/device/pass_costs.h"

/// The graphics device: buffers, textures, targets, programs and draws, executed when they are called.
///
/// Conventions: clip space and pictures as in OpenGL (depth -1 to 1, the first row is the lowest one), front faces run
/// clockwise, colours are linear and SRGB8_A8 converts on its own. There is no screen: cameras draw into a texture of
/// ours, which `Present` shows and `ReadPixels` reads.
/// Lifetimes: what was created lives until `Destroy` or the device's end. A destroyed id is harmless everywhere: a read
/// gives nothing, a draw with it is left out.
/// Threads: the thread that made the device (`MakeCurrent` moves it).
/// Failures: creation answers an empty id; each fault is logged once; the driver's own complaints go to the log and
/// `errors`.
/// State that is already set costs nothing; `counters` tells what reached the driver.
///
///     auto device = gpu::CreateHeadlessDevice();
///     auto screen = device->CreateTexture({.width = 64, .height = 64, .format = gpu::Format::SRGB8_A8});
///     device->SetTarget({screen});
///     device->Clear({1, 0, 0, 1});
///     device->SetProgram(program);
///     device->SetState({});
///     device->Draw({.count = 3});
namespace engine::gpu {

class Device {
public:
    virtual ~Device();
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    const Capabilities& capabilities() const { return abilities_; }
    /// Does without something that this device can: what others show, on this one. Before the first shader is compiled.
    void Forgo(bool Capabilities::*ability) { abilities_.*ability = false; }
    /// Whether a target may have this format; a miss is logged once.
    bool Renderable(Format format);
    /// The wished number of samples or the highest one below it that works.
    int32_t ClampSamples(int32_t samples) const;

    BufferId CreateBuffer(BufferDesc desc, const void* data = nullptr);
    void UpdateBuffer(BufferId buffer, size_t offset, const void* data, size_t size);
    std::vector<uint8_t> ReadBuffer(BufferId buffer);

    /// `pixels` fills level 0, layer after layer (of a cube: its six faces); the other levels are made from it. They
    /// are made anew, too, when a texture is read after its level 0 was drawn into.
    TextureId CreateTexture(TextureDesc desc, const void* pixels = nullptr);
    void UpdateTexture(TextureId texture, const TextureRegion& region, const void* pixels);
    void MakeMipmaps(TextureId texture);
    void SetSampling(TextureId texture, Filter filter, Wrap wrap);
    /// Depth textures: whether shaders get depths or the result of the comparison.
    void SetCompare(TextureId texture, bool compare);
    /// Four bytes a pixel as they are stored (SRGB8_A8 stays encoded), lowest row first; empty for depth formats.
    std::vector<uint8_t> ReadPixels(TextureId texture, const TextureRegion& region = {});
    /// Four floats a pixel, for float formats.
    std::vector<float> ReadFloats(TextureId texture, const TextureRegion& region = {});

    GeometryId CreateGeometry(GeometryDesc desc);
    /// On an error the result is empty and `errors` holds the compiler's words, with the line numbers of the source.
    ProgramId CreateProgram(ProgramSource source, std::string& errors);

    const TextureDesc* Describe(TextureId texture) const;  // null when it is gone; valid until the next creation
    const BufferDesc* Describe(BufferId buffer) const;
    const GeometryDesc* Describe(GeometryId geometry) const;
    const ProgramInfo* Describe(ProgramId program) const;
    void Rename(TextureId texture, std::string name);
    void Destroy(BufferId buffer);
    void Destroy(TextureId texture);
    void Destroy(GeometryId geometry);  // its buffers stay
    void Destroy(ProgramId program);
    size_t LiveTextures() const { return textures_.live; }

    /// Sets viewport and scissor back to the whole target.
    void SetTarget(const Target& target);
    const Target& CurrentTarget() const { return target_; }
    void SetViewport(const Rect& rect);
    const Rect& Viewport() const { return viewport_; }
    void SetScissor(const Rect& rect);
    void DisableScissor();
    bool Scissored() const { return scissorOn_; }
    /// Clears within the scissor, whatever the masks of the state say. Stencil goes with depth.
    void Clear(const std::array<float, 4>& color);
    void ClearDepth(float depth = 1, uint8_t stencil = 0);
    void ClearAll(const std::array<float, 4>& color, float depth = 1, uint8_t stencil = 0);
    /// Tells the driver that the contents are not needed any more.
    void Discard(TextureId texture);

    void SetState(const RenderState& state);
    /// Mirror cameras see front faces the other way round.
    void InvertCulling(bool invert);
    void SetProgram(ProgramId program);
    ProgramId CurrentProgram() const { return program_; }
    /// `count` elements of the type that the program declares; works for any live program, bound or not.
    void SetUniform(ProgramId program, const Uniform& uniform, const void* data, int32_t count = 1);
    /// An empty id leaves the unit without a texture.
    void SetTexture(int32_t unit, TextureId texture);
    void SetStorageBuffer(int32_t slot, BufferId buffer);
    /// Rows of four floats that vertex stages read by their number: slot 0 is their "eng_Records", slot 1 "eng_Poses".
    void SetTexelBuffer(int32_t slot, BufferId buffer);
    /// What a compute program reads and writes: RGBA8 and the float formats R32F, RGBA16F, RGBA32F. An empty id leaves
    /// the slot without a texture: reads give 0, and nothing is written.
    void SetImage(int32_t slot, TextureId texture, int32_t level = 0);

    void Draw(const DrawCall& call);
    void DrawIndirect(GeometryId geometry, BufferId arguments, size_t offset = 0,
                      Topology topology = Topology::Triangles);
    /// Runs the bound compute program; later commands see what it wrote.
    void Dispatch(uint32_t x, uint32_t y, uint32_t z);

    /// Copies with scaling, no shader and no blending. An empty rectangle is the whole texture. Colour or depth, as
    /// both have it.
    void Blit(TextureId from, TextureId to, const Rect& fromRect = {}, const Rect& toRect = {},
              Filter filter = Filter::Bilinear);

    /// A remark in traces and driver tools, and the name of what follows in `costs`.
    void Mark(std::string_view text);
    /// Also marks what no driver hears of: shader values, keywords, temporary targets, and where a buffer ends.
    bool markCommands = false;
    virtual void Flush() {}
    /// Waits until everything is drawn.
    virtual void Finish() {}
    /// Shows the texture in the window, scaled to it; without a window it only flushes.
    virtual void Present(TextureId screen) { Flush(); }
    virtual void MakeCurrent() {}
    /// SDL_Window*, or null without a window.
    virtual void* Window() const { return nullptr; }
    virtual std::pair<int32_t, int32_t> WindowSize() const { return {0, 0}; }

    /// Logs a fault of what is drawn: once, though it comes back each frame.
    void Complain(std::string text);

    Counters counters;
    void ResetCounters() { counters = {}; }
    std::unique_ptr<PassCosts> costs;  // counts while it is there

protected:
    Device() = default;

    template <class IdType, class Desc>
    struct Table {
        struct Slot {
            Desc desc;
            uint32_t generation = 1;
            bool alive = false;
        };
        std::vector<Slot> slots;
        std::vector<uint32_t> free;
        size_t live = 0;
        IdType Add(Desc desc);
        bool Remove(IdType id);
        const Desc* Find(IdType id) const {
            uint32_t index = IndexOf(id.value);
            if (!id || index >= slots.size() || !slots[index].alive || slots[index].generation != id.value >> 20)
                return nullptr;
            return &slots[index].desc;
        }
        Desc* Find(IdType id) { return const_cast<Desc*>(std::as_const(*this).Find(id)); }
    };
    static uint32_t IndexOf(uint32_t id) { return (id & 0xFFFFF) - 1; }

    virtual void DoMark(std::string_view text) {}
    // What a driver does; called only with living resources, and only when something changes.
    virtual bool DoCreate(BufferId id, const BufferDesc& desc, const void* data) = 0;
    virtual bool DoCreate(TextureId id, const TextureDesc& desc, const void* pixels) = 0;
    virtual bool DoCreate(GeometryId id, const GeometryDesc& desc) = 0;
    virtual bool DoCreate(ProgramId id, const ProgramSource& source, ProgramInfo& info, std::string& errors) = 0;
    virtual void DoDestroy(BufferId id) = 0;
    virtual void DoDestroy(TextureId id) = 0;
    virtual void DoDestroy(GeometryId id) = 0;
    virtual void DoDestroy(ProgramId id) = 0;
    virtual void DoUpdate(BufferId id, size_t offset, const void* data, size_t size) = 0;
    virtual std::vector<uint8_t> DoRead(BufferId id) = 0;
    virtual void DoUpdate(TextureId id, const TextureRegion& region, const void* pixels) = 0;
    virtual void DoMipmaps(TextureId id) = 0;
    virtual void DoSampling(TextureId id, const TextureDesc& desc) = 0;
    virtual bool DoRead(TextureId id, const TextureRegion& region, uint8_t* bytes, float* floats) = 0;
    virtual bool DoRenderable(Format format) = 0;
    virtual void DoTarget(const Target& target) = 0;
    virtual void DoViewport(const Rect& rect) = 0;
    virtual void DoScissor(const Rect* rect) = 0;
    virtual void DoClear(const std::array<float, 4>* color, const float* depth, uint8_t stencil) = 0;
    virtual void DoDiscard(TextureId id) = 0;
    virtual void DoState(const RenderState& now, const RenderState* before) = 0;
    virtual void DoFrontFace(bool inverted) = 0;
    virtual void DoProgram(ProgramId id) = 0;
    virtual void DoUniform(ProgramId id, const Uniform& uniform, const void* data, int32_t count) = 0;
    virtual void DoTexture(int32_t unit, TextureId id) = 0;
    virtual void DoStorageBuffer(int32_t slot, BufferId id) = 0;
    virtual void DoTexelBuffer(int32_t slot, BufferId id) = 0;
    virtual void DoImage(int32_t slot, TextureId id, int32_t level) = 0;
    virtual void DoDraw(const DrawCall& call) = 0;
    virtual void DoDrawIndirect(GeometryId geometry, BufferId arguments, size_t offset, Topology topology) = 0;
    virtual void DoDispatch(uint32_t x, uint32_t y, uint32_t z) = 0;
    virtual void DoBlit(TextureId from, TextureId to, const Rect& fromRect, const Rect& toRect, Filter filter) = 0;

    /// Every living resource, for the driver's end.
    void DestroyAll();

    struct ProgramEntry {
        ProgramInfo info;
        std::string name;
        bool compute = false;
    };
    Capabilities abilities_;
    Table<BufferId, BufferDesc> buffers_;
    Table<TextureId, TextureDesc> textures_;
    Table<GeometryId, GeometryDesc> geometries_;
    Table<ProgramId, ProgramEntry> programs_;

private:
    void CountDraw(uint64_t triangles);
    Target target_;
    Rect viewport_, scissor_;
    bool scissorOn_ = false, inverted_ = false, stateKnown_ = false;
    RenderState state_;
    ProgramId program_;
    std::array<TextureId, 32> units_{};
    std::array<BufferId, 2> texelBuffers_{};
    std::vector<int8_t> renderable_;
    std::vector<std::string> complaints_;

    template <class IdType>
    friend class Owned;
    std::shared_ptr<Device*> self_ = std::make_shared<Device*>(this);  // ends with the device: see `Owned`
};

/// Owns a resource and destroys it at its end. One whose device has gone reads as none, so who keeps it makes it anew
/// on the next device by the same test as at first.
/// Example:
///     gpu::Owned<gpu::TextureId> noise_;
///     if (!noise_) noise_ = {device, device.CreateTexture(desc, pixels)};
///     table.SetTexture("_Noise", noise_);
template <class IdType>
class Owned {
public:
    Owned() = default;
    Owned(Device& device, IdType id) : device_(device.self_), id_(id) {}
    Owned(Owned&& other) noexcept : device_(std::move(other.device_)), id_(std::exchange(other.id_, {})) {}
    Owned& operator=(Owned&& other) noexcept {
        std::swap(device_, other.device_), std::swap(id_, other.id_);
        return *this;
    }
    ~Owned() { Reset(); }
    void Reset() {
        if (auto device = device_.lock(); device && id_) (*device)->Destroy(id_);
        id_ = {};
    }
    operator IdType() const { return device_.expired() ? IdType() : id_; }
    explicit operator bool() const { return id_ && !device_.expired(); }
    /// Whether this device was asked for it: it may have refused.
    bool Tried() const { return !device_.expired(); }

private:
    std::weak_ptr<Device*> device_;
    IdType id_;
};

/// For drawing in the middle of another drawing: at its end target and viewport are as they were.
struct TargetKeeper {
    Device& device;
    Target target = device.CurrentTarget();
    Rect viewport = device.Viewport();
    explicit TargetKeeper(Device& device) : device(device) {}
    ~TargetKeeper() { device.SetTarget(target), device.SetViewport(viewport); }
    TargetKeeper(const TargetKeeper&) = delete;
};

/// OpenGL ES 3.2 without a screen. Null and one logged line when the machine has no driver for it.
std::unique_ptr<Device> CreateHeadlessDevice();

struct WindowOptions {
    std::string title;
    int32_t width = 1280, height = 720;
    bool resizable = true;
    bool visible = true;
    bool waitForScreen = true;  // present in step with the display
};
/// The same in an SDL window of its own, which closes with the device. Events are left to the reader of SDL's queue.
std::unique_ptr<Device> CreateWindowDevice(const WindowOptions& options);
}  // namespace engine::gpu
