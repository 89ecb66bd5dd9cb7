/*
 * A device without graphics hardware behind it: it turns the calls it gets into lines of text,
 * which Trace joins. Creating things succeeds, reading back gives zeros, and a program's uniforms
 * are taken from its shader text. Two switches decide what is written: recording_ turns the whole
 * trace on or off, and `values` adds the detailed lines for uploads, bindings and uniforms. Names
 * in the trace come from the descriptions stored under each id, so an id has to be registered
 * while its line is written.
 */
#include "engine/graphics/device/recording_device.h"

#include <algorithm>
#include <cstring>

#include "engine/base/text.h"

namespace engine::gpu {

template <class... T>
void RecordingDevice::Write(std::string_view format, const T&... parts) {
    // The arguments are put together before this test. That is why callers with names or
    // rectangles to format often test recording_ or `values` themselves first.
    if (recording_) lines_.push_back(Print(format, parts...));
}

static std::string RecordedRect(const Rect& r) {
    return Print("{},{} {}x{}", r.x, r.y, r.width, r.height);
}

RecordingDevice::RecordingDevice(bool record) : recording_(record) {
    abilities_.name = "recording";
    abilities_.maxTextureSize = 16384;
    abilities_.maxSamples = 4;
}
RecordingDevice::~RecordingDevice() {
    // Recording stops first, so that textures destroyed here add no "free texture" lines.
    // DestroyAll is called in this destructor because the base's destructor could no longer reach
    // the overrides of this class.
    recording_ = false;
    DestroyAll();
}

std::string RecordingDevice::Trace() const {
    return Join(lines_, "\n");
}

std::string RecordingDevice::NameOfTexture(TextureId id) const {
    auto* desc = textures_.Find(id);
    // An unnamed texture is called by its index plus one: index 2 gives "texture3". An id that
    // isn't found gives "none".
    return !desc ? "none" : desc->name.empty() ? Print("texture{}", IndexOf(id.value) + 1) : desc->name;
}
std::string RecordingDevice::NameOfProgram() const {
    auto* entry = programs_.Find(CurrentProgram());
    return entry ? entry->name : "none";
}

void RecordingDevice::DoMark(std::string_view text) {
    Write("-- {}", text);
}
void RecordingDevice::Present(TextureId screen) {
    Write("present {}", NameOfTexture(screen));
}

bool RecordingDevice::DoCreate(BufferId, const BufferDesc&, const void*) {
    return true;
}
bool RecordingDevice::DoCreate(TextureId id, const TextureDesc& d, const void*) {
    if (recording_)
        Write("new texture {} {}x{} {}{}", NameOfTexture(id), d.width, d.height, NameOf(d.format),
              d.samples > 1 ? Print(" samples {}", d.samples) : "");
    return true;
}
bool RecordingDevice::DoCreate(GeometryId, const GeometryDesc&) {
    return true;
}

/// No compiler here: the declarations are read as they stand, those of switched-off branches too.
bool RecordingDevice::DoCreate(ProgramId, const ProgramSource& source, ProgramInfo& info, std::string&) {
    static const std::pair<const char*, UniformType> types[] = {
        {"float", UniformType::Float}, {"vec2", UniformType::Vec2}, {"vec3", UniformType::Vec3},
        {"vec4", UniformType::Vec4},   {"int", UniformType::Int},   {"bool", UniformType::Int},
        {"mat3", UniformType::Mat3},   {"mat4", UniformType::Mat4}};
    int32_t location = 0, unit = 0;
    for (auto* text : {&source.vertex, &source.fragment, &source.compute}) {
        for (auto& whole : Split(*text, '\n')) {
            auto line = Trim(whole);
            if (!line.starts_with("uniform ")) continue;
            // Cuts out what stands between "uniform " and the semicolon. Example: "uniform highp
            // vec4 _Color[4];" leaves the words "vec4" and "_Color[4]" once the precision is
            // dropped, and ends as _Color, Vec4, count 4.
            auto words = Split(line.substr(8, line.find(';') - 8), ' ');
            std::erase(words, "");
            std::erase_if(words, [](const std::string& w) {
                return w == "highp" || w == "mediump" || w == "lowp" || w == "HALF";
            });
            if (words.size() < 2) continue;
            Uniform uniform{words[1]};
            if (auto bracket = uniform.name.find('['); bracket != std::string::npos) {
                auto size = uniform.name.substr(bracket + 1, uniform.name.find(']') - bracket - 1);
                // A size that isn't a plain number, such as a macro's name, can't be worked out
                // here, so 128 is assumed.
                if (!Parse(size, uniform.count)) uniform.count = 128;
                uniform.name.resize(bracket);
            }
            // A uniform declared in several stages is one uniform: the first declaration counts,
            // and later ones must use up neither a location nor a texture unit.
            if (std::any_of(info.uniforms.begin(), info.uniforms.end(),
                            [&](auto& known) { return known.name == uniform.name; }))
                continue;
            uniform.type = UniformType::Other;
            for (auto& [name, type] : types) {
                if (words[0] == name) uniform.type = type;
            }
            // Texel buffers are left out of the list before they take a location; they are bound
            // through DoTexelBuffer.
            if (words[0] == "samplerBuffer") continue;
            if (words[0].starts_with("sampler")) {
                uniform.type = UniformType::Sampler;
                uniform.compare = words[0].ends_with("Shadow");
                // Goes by the start of the word, so "sampler2DArrayShadow" is an Array, with
                // `compare` set from its ending.
                uniform.kind = words[0].starts_with("samplerCube")      ? TextureKind::Cube
                               : words[0].starts_with("sampler3D")      ? TextureKind::Volume
                               : words[0].starts_with("sampler2DArray") ? TextureKind::Array
                                                                        : TextureKind::Flat;
                // Units run from 0 to 30; samplers after the 31st share unit 30.
                uniform.unit = std::min(unit++, 30);
            }
            uniform.location = location++;
            info.uniforms.push_back(std::move(uniform));
        }
    }
    return true;
}
void RecordingDevice::DoDestroy(BufferId) {}
void RecordingDevice::DoDestroy(TextureId id) {
    if (recording_) Write("free texture {}", NameOfTexture(id));
}
void RecordingDevice::DoDestroy(GeometryId) {}
void RecordingDevice::DoDestroy(ProgramId) {}
void RecordingDevice::DoUpdate(BufferId id, size_t offset, const void*, size_t size) {
    // The name is read straight from what Find returns, so the id must be a live buffer even while
    // nothing is recorded.
    if (values) Write("update buffer {} {} bytes at {}", buffers_.Find(id)->name, size, offset);
}
std::vector<uint8_t> RecordingDevice::DoRead(BufferId id) {
    return std::vector<uint8_t>(buffers_.Find(id)->size);
}
void RecordingDevice::DoUpdate(TextureId id, const TextureRegion& region, const void*) {
    if (values) Write("update texture {} {}", NameOfTexture(id), RecordedRect(region.rect));
}
void RecordingDevice::DoMipmaps(TextureId id) {
    if (recording_) Write("mipmaps {}", NameOfTexture(id));
}
void RecordingDevice::DoSampling(TextureId id, const TextureDesc& desc) {
    if (values) Write("sampling {} compare {}", NameOfTexture(id), desc.compare);
}
bool RecordingDevice::DoRead(TextureId id, const TextureRegion& region, uint8_t* bytes, float* floats) {
    // Four channels for each pixel, whatever the texture's format: a 2x2 region fills 16 bytes, or
    // 16 floats, which are 64 bytes. The caller's memory must have that room.
    size_t count = size_t(region.rect.width) * size_t(region.rect.height) * 4;
    if (bytes) std::memset(bytes, 0, count);
    if (floats) std::memset(floats, 0, count * 4);
    return true;
}
bool RecordingDevice::DoRenderable(Format format) {
    // Formats listed in `missing` are reported as not renderable, so a caller's fallback can be
    // tried out.
    return std::find(missing.begin(), missing.end(), format) == missing.end();
}

void RecordingDevice::DoTarget(const Target& t) {
    if (!recording_) return;
    // A target with depth alone reads "target none depth ..."; level and layer are written only
    // when they aren't 0.
    auto line = Print("target {}", NameOfTexture(t.color));
    if (t.depth) line += Print(" depth {}", NameOfTexture(t.depth));
    if (t.level) line += Print(" level {}", t.level);
    if (t.layer) line += Print(" layer {}", t.layer);
    lines_.push_back(std::move(line));
}
void RecordingDevice::DoViewport(const Rect& rect) {
    if (recording_) Write("viewport {}", RecordedRect(rect));
}
void RecordingDevice::DoScissor(const Rect* rect) {
    if (recording_) Write("scissor {}", rect ? RecordedRect(*rect) : "off");
}
void RecordingDevice::DoClear(const std::array<float, 4>* color, const float* depth, uint8_t stencil) {
    if (!recording_) return;
    std::string line = "clear";
    if (color) line += Print(" color {} {} {} {}", (*color)[0], (*color)[1], (*color)[2], (*color)[3]);
    // The stencil value is written only together with depth; without a depth pointer it is left
    // out.
    if (depth) line += Print(" depth {} stencil {}", *depth, stencil);
    lines_.push_back(std::move(line));
}
void RecordingDevice::DoDiscard(TextureId id) {
    if (recording_) Write("discard {}", NameOfTexture(id));
}
void RecordingDevice::DoState(const RenderState& s, const RenderState*) {
    if (!recording_) return;
    // The previous state is ignored: the line gives the main fields whether they changed or not,
    // and adds mask and stencil only where they differ from the usual.
    auto line = Print("state blend {} {} depth {} write {} cull {}", s.source, s.target, s.depth, s.depthWrite, s.cull);
    if (s.colorMask != 15) line += Print(" mask {}", s.colorMask);
    if (s.stencil != StencilState{})
        line +=
            Print(" stencil compare {} reference {} pass {}", s.stencil.compare, s.stencil.reference, s.stencil.pass);
    lines_.push_back(std::move(line));
}
void RecordingDevice::DoFrontFace(bool inverted) {
    Write("invert culling {}", inverted);
}
void RecordingDevice::DoProgram(ProgramId) {}  // a draw names it
void RecordingDevice::DoUniform(ProgramId id, const Uniform& uniform, const void* data, int32_t count) {
    // Both switches are tested because the line goes straight to lines_, past the test in Write.
    if (!values || !recording_) return;
    auto line = Print("set {}", uniform.name);
    // At most 16 numbers are written, so an array of ten vec4 shows its first four elements.
    uint32_t parts = std::min<uint32_t>(SizeOf(uniform.type) / 4 * uint32_t(count), 16);
    for (uint32_t i = 0; i < parts; i++) {
        // Relies on the order of UniformType: the types from Int to UInt must be the whole-number
        // ones, as the data is read as int32_t or float accordingly.
        bool whole = uniform.type >= UniformType::Int && uniform.type <= UniformType::UInt;
        line += whole ? Print(" {}", static_cast<const int32_t*>(data)[i])
                      : Print(" {}", static_cast<const float*>(data)[i]);
    }
    lines_.push_back(std::move(line));
}
void RecordingDevice::DoTexture(int32_t unit, TextureId id) {
    if (values) Write("texture {} in {}", NameOfTexture(id), unit);
}
void RecordingDevice::DoStorageBuffer(int32_t slot, BufferId id) {
    if (values) Write("storage buffer {} in {}", buffers_.Find(id)->name, slot);
}
void RecordingDevice::DoTexelBuffer(int32_t slot, BufferId id) {
    if (values) Write("texel buffer {} in {}", buffers_.Find(id)->name, slot);
}
void RecordingDevice::DoImage(int32_t slot, TextureId id, int32_t) {
    if (values) Write("image {} in {}", NameOfTexture(id), slot);
}
void RecordingDevice::DoDraw(const DrawCall& c) {
    if (!recording_) return;
    auto* shape = geometries_.Find(c.geometry);
    auto line = Print("draw \"{}\"", NameOfProgram());
    // A draw may come without a geometry; it then counts as vertices. Example: six indices of a
    // geometry named "quad" give: draw "Unlit/Text" quad indices 6. The number of instances
    // follows only when it isn't 1.
    if (shape && !shape->name.empty()) line += Print(" {}", shape->name);
    line += Print(" {} {}", shape && shape->indices ? "indices" : "vertices", c.count);
    if (c.instances != 1) line += Print(" instances {}", c.instances);
    lines_.push_back(std::move(line));
}
void RecordingDevice::DoDrawIndirect(GeometryId geometry, BufferId arguments, size_t offset, Topology) {
    // Unlike DoDraw, this needs a live geometry and a live argument buffer, as both names are read
    // without a test.
    Write("draw \"{}\" {} indirect {} at {}", NameOfProgram(), geometries_.Find(geometry)->name,
          buffers_.Find(arguments)->name, offset);
}
void RecordingDevice::DoDispatch(uint32_t x, uint32_t y, uint32_t z) {
    Write("dispatch \"{}\" {} {} {}", NameOfProgram(), x, y, z);
}
void RecordingDevice::DoBlit(TextureId from, TextureId to, const Rect& a, const Rect& b, Filter) {
    if (!recording_) return;
    auto line = Print("blit {} to {}", NameOfTexture(from), NameOfTexture(to));
    auto part = [&](TextureId id, const Rect& r) {
        auto* desc = textures_.Find(id);
        // A rectangle is written only when it isn't the whole texture. Copying all of a 512x512
        // texture into the corner of a larger one adds just " 0,0 512x512" for the target. Both
        // ids must be live.
        return r == Rect{0, 0, desc->width, desc->height} ? "" : Print(" {}", RecordedRect(r));
    };
    line += part(from, a) + part(to, b);
    lines_.push_back(std::move(line));
}
}  // namespace engine::gpu
