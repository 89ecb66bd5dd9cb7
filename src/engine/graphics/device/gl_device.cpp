/*
 * Carries out the device interface with OpenGL ES 3.2 calls. Ids index lists of GL names, while
 * the base class's tables give the descriptions. Setting a target only notes it; the next draw or
 * clear finds or builds its frame buffer. Drawing marks a texture as having unresolved samples or
 * old smaller levels, and that is made good when something reads it. Copies of GL's bindings and
 * state spare repeated calls, so code that changes GL directly must update the copy or put things
 * back. The context must be current whenever GL is called.
 */
#include <GLES3/gl32.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <tuple>

#include "engine/base/log.h"
#include "engine/graphics/device/device.h"
#include "engine/graphics/device/gl_context.h"

#ifndef GL_R16_EXT
// Names from extensions, which the core header needn't define.
#define GL_R16_EXT 0x822A
#endif
#ifndef GL_TEXTURE_MAX_ANISOTROPY_EXT
#define GL_TEXTURE_MAX_ANISOTROPY_EXT 0x84FE
#define GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT 0x84FF
#endif

namespace engine::gpu {
namespace {

// What GL wants to know of a format: how the texture stores it, and the channels and component
// type of the pixels that are uploaded.
struct GlFormat {
    GLenum internal, format, type;
};
// Indexed by the value of Format, so a new format needs its row at the same place here. Row 0
// holds zeros and describes no storage.
constexpr GlFormat kGlFormats[] = {
    {0, 0, 0},
    {GL_R8, GL_RED, GL_UNSIGNED_BYTE},
    {GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
    {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},
    {GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV},
    {GL_R16_EXT, GL_RED, GL_UNSIGNED_SHORT},
    {GL_R16F, GL_RED, GL_HALF_FLOAT},
    {GL_RG16F, GL_RG, GL_HALF_FLOAT},
    {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT},
    {GL_R11F_G11F_B10F, GL_RGB, GL_UNSIGNED_INT_10F_11F_11F_REV},
    {GL_R32F, GL_RED, GL_FLOAT},
    {GL_RGBA32F, GL_RGBA, GL_FLOAT},
    {GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT},
    {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
    {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT},
    {GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8},
    {GL_DEPTH32F_STENCIL8, GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV},
};
const GlFormat& GlOf(Format format) {
    return kGlFormats[size_t(format)];
}

// These overloads turn the engine's enums into GL's by position in a table; the order of each
// table must follow its enum. This one and the one for topologies don't clamp, so the value must
// be within the table.
GLenum GlOf(TextureKind kind) {
    constexpr GLenum targets[] = {GL_TEXTURE_2D, GL_TEXTURE_2D_ARRAY, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_3D};
    return targets[size_t(kind)];
}
GLenum GlOf(Topology topology) {
    constexpr GLenum modes[] = {GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_LINES, GL_LINE_STRIP, GL_POINTS};
    return modes[size_t(topology)];
}
GLenum GlOf(Blend blend) {
    constexpr GLenum factors[] = {GL_ZERO,
                                  GL_ONE,
                                  GL_DST_COLOR,
                                  GL_SRC_COLOR,
                                  GL_ONE_MINUS_DST_COLOR,
                                  GL_SRC_ALPHA,
                                  GL_ONE_MINUS_SRC_COLOR,
                                  GL_DST_ALPHA,
                                  GL_ONE_MINUS_DST_ALPHA,
                                  GL_SRC_ALPHA_SATURATE,
                                  GL_ONE_MINUS_SRC_ALPHA};
    // Values past the table end at its last entry: 10 and anything above give
    // GL_ONE_MINUS_SRC_ALPHA.
    return factors[std::min<size_t>(size_t(blend), 10)];
}
GLenum GlOf(BlendOp op) {
    constexpr GLenum ops[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
    return ops[std::min<size_t>(size_t(op), 4)];
}
GLenum GlOf(Compare compare) {
    // GL_ALWAYS stands at both ends, so the values 0 and 8 both let everything pass, and so does
    // anything above 8 after the clamp.
    constexpr GLenum functions[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return functions[std::min<size_t>(size_t(compare), 8)];
}
GLenum GlOf(StencilOp op) {
    constexpr GLenum ops[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return ops[std::min<size_t>(size_t(op), 7)];
}

// One triangle that covers the whole viewport, made from the vertex number alone. Vertices 0, 1
// and 2 get uv (0,0), (2,0) and (0,2), hence positions (-1,-1), (3,-1) and (-1,3). What lies
// outside the viewport is cut off, and inside it uv runs from 0 to 1.
const char* const kCopyVertex = R"(#version 320 es
out vec2 uv;
void main() {
    uv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
    gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
})";
// Reads the part of the source whose corner is part.xy and whose size is part.zw, both as
// fractions of the texture. With encode set, linear colour becomes sRGB channel by channel: up to
// 0.0031308 the straight line applies, above it the power curve, so 0.5 comes out as about 0.735.
// The clamp keeps values above 1 and negative ones away from the curve. Alpha is left alone.
const char* const kCopyFragment = R"(#version 320 es
precision highp float;
uniform sampler2D source;
uniform vec4 part;
uniform bool encode;
in vec2 uv;
out vec4 color;
void main() {
    color = texture(source, part.xy + uv * part.zw);
    if (encode) {
        vec3 c = clamp(color.rgb, 0.0, 1.0);
        color.rgb = mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
    }
})";

// Compares whole names one at a time. A search in one long string would also accept a name that
// merely begins with the wanted one.
bool HasExtension(std::string_view name) {
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (GLint i = 0; i < count; i++)
        if (name == reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(i)))) return true;
    return false;
}

class GlDevice final : public Device {
public:
    // Expects the context to be current already, since it calls GL right away. It asks for the
    // driver's limits first, then sets up error reports, and last brings GL into the state that
    // the copies in this class claim.
    explicit GlDevice(std::unique_ptr<GlContext> where) : context_(std::move(where)) {
        abilities_.name = Print("{}, {}", reinterpret_cast<const char*>(glGetString(GL_RENDERER)),
                                reinterpret_cast<const char*>(glGetString(GL_VERSION)));
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &abilities_.maxTextureSize);
        glGetIntegerv(GL_MAX_SAMPLES, &abilities_.maxSamples);
        GLint blocks = 0;
        glGetIntegerv(GL_MAX_VERTEX_SHADER_STORAGE_BLOCKS, &blocks);
        // GL ES 3.2 lets a driver offer no storage blocks in vertex shaders, so this has to be
        // asked and can't be taken for granted.
        abilities_.vertexStorage = blocks > 0;
        glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &abilities_.maxTexels);
        // Mesa's processor renderers name themselves in GL_RENDERER. They are told apart here
        // because half precision and anisotropic filtering are left off for them.
        bool software = abilities_.name.find("llvmpipe") != std::string::npos ||
                        abilities_.name.find("softpipe") != std::string::npos;
        abilities_.halfPrecision = !software;
        abilities_.targetDepth = HasExtension("GL_ARM_shader_framebuffer_fetch_depth_stencil");
        if (!software && HasExtension("GL_EXT_texture_filter_anisotropic"))
            glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &abilities_.maxAnisotropy);

        glEnable(GL_DEBUG_OUTPUT);
        // Makes the callback run inside the call that failed and on the same thread. Without it a
        // message could arrive after trying_ has been reset and be counted as a real error.
        glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
        // First everything is silenced, then errors alone are let through; the order matters, as
        // the later call overrides the earlier.
        glDebugMessageControl(GL_DONT_CARE, GL_DONT_CARE, GL_DONT_CARE, 0, nullptr, GL_FALSE);
        glDebugMessageControl(GL_DONT_CARE, GL_DEBUG_TYPE_ERROR, GL_DONT_CARE, 0, nullptr, GL_TRUE);
        glDebugMessageCallback(&GlDevice::Complaint, this);

        // Rows of pixels are packed without gaps. With GL's default of 4, a one-byte format with a
        // width of 5 would be read as 8 bytes per row, and the picture would shear.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glFrontFace(GL_CW);
        // The value that a shader reads where a geometry brings no colours: white, so that
        // multiplying by it changes nothing. GL's own default would be black.
        glVertexAttrib4f(GLuint(Semantic::Color), 1, 1, 1, 1);
        // A vertex array without attributes, for draws that make their vertices from gl_VertexID.
        glGenVertexArrays(1, &emptyGeometry_);
        glBindVertexArray(emptyGeometry_);
        currentGeometry_ = emptyGeometry_;
        // With no old state to compare with, every setting is sent, so that shown_ and GL agree
        // from here on.
        DoState(shown_, nullptr);
    }

    ~GlDevice() override {
        // Another device's context may be current, and the deletions below would then hit that
        // one's objects.
        context_->MakeCurrent();
        DestroyAll();
        for (auto& [key, name] : frames_) glDeleteFramebuffers(1, &name);
        if (copyProgram_) glDeleteProgram(copyProgram_);
        glDeleteVertexArrays(1, &emptyGeometry_);
        // The callback holds a pointer to this object, so it is taken out before the object goes.
        glDebugMessageCallback(nullptr, nullptr);
    }

    void DoMark(std::string_view text) override {
        glDebugMessageInsert(GL_DEBUG_SOURCE_APPLICATION, GL_DEBUG_TYPE_MARKER, 0, GL_DEBUG_SEVERITY_NOTIFICATION,
                             GLsizei(text.size()), text.data());
    }
    void Flush() override { glFlush(); }
    void Finish() override { glFinish(); }
    void MakeCurrent() override { context_->MakeCurrent(); }
    void* Window() const override { return context_->Window(); }
    std::pair<int32_t, int32_t> WindowSize() const override { return context_->Size(); }

    // Shows a texture in the window. Without a window, without the texture, or while the window
    // has no area, there is nothing to copy or swap, and the work so far is only sent off.
    void Present(TextureId screen) override {
        auto* desc = textures_.Find(screen);
        auto [width, height] = context_->Size();
        if (context_->Window() && desc && width > 0 && height > 0) {
            // The window's own buffer stores what it is given, so the shader encodes.
            CopyByShader(screen, *desc, 0, {0, 0, desc->width, desc->height}, {0, 0, width, height}, true);
            context_->Swap();
        } else {
            glFlush();
        }
    }

protected:
    // A texture with several samples is two objects: the render buffer takes the draws, and the
    // plain texture is what shaders and reads see. The flags tell how far the second lags behind
    // the first.
    struct GlTexture {
        GLuint name = 0;
        GLuint samples = 0;  // render buffer that is drawn into when there are several samples
        GLenum target = 0;
        bool leveled = false;     // a colour texture with smaller levels
        bool unresolved = false;  // drawn into since `name` got its samples
        bool oldLevels = false;   // since its smaller levels were made
    };
    // Whether the geometry has indices and whether these take 4 bytes or 2, kept because a draw
    // must tell GL so each time.
    struct GlGeometry {
        GLuint name = 0;
        bool indexed = false, wide = false;
    };

    template <class T, class IdType>
    static T& At(std::vector<T>& list, IdType id) {
        // The list grows on demand, and new entries start at zero, which stands for no GL object.
        // Growing moves the entries, so a reference from here must not be held across a call with
        // an id that may be new to the same list.
        size_t index = IndexOf(id.value);
        if (list.size() <= index) list.resize(index + 1);
        return list[index];
    }

    // Receives the driver's messages. While trying_ is set a refusal is expected and dropped.
    // Every other error is counted, but only the first 20 are logged, so an error in each frame
    // can't flood the log.
    static void GL_APIENTRY Complaint(GLenum source, GLenum type, GLuint, GLenum, GLsizei length, const GLchar* text,
                                      const void* user) {
        // A shader's errors go back to the program's caller.
        if (type != GL_DEBUG_TYPE_ERROR || source == GL_DEBUG_SOURCE_SHADER_COMPILER) return;
        auto* device = static_cast<GlDevice*>(const_cast<void*>(user));
        if (device->trying_) return;
        device->counters.errors++;
        if (device->counters.errors <= 20)
            Error("graphics driver: {}", std::string_view(text, length < 0 ? std::strlen(text) : size_t(length)));
    }

    // Buffers ------------------------------------------------------------------------------------------------------

    // Uploads go through a binding point that no geometry remembers.
    static constexpr GLenum kUploadPoint = GL_COPY_WRITE_BUFFER;

    bool DoCreate(BufferId id, const BufferDesc& desc, const void* data) override {
        auto& name = At(glBuffers_, id);
        glGenBuffers(1, &name);
        glBindBuffer(kUploadPoint, name);
        // An error left from earlier would otherwise be taken for the answer to the allocation
        // below.
        ClearErrors();
        trying_ = true;
        glBufferData(kUploadPoint, GLsizeiptr(std::max<size_t>(desc.size, 4)), data,
                     desc.dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
        trying_ = false;
        // Only a lack of memory counts as a refusal. DoDestroy then returns the name and sees to
        // it that no view of the buffer is left.
        if (glGetError() != GL_OUT_OF_MEMORY) return true;
        DoDestroy(id);
        return false;
    }
    void DoDestroy(BufferId id) override {
        glDeleteBuffers(1, &At(glBuffers_, id));
        // The texture through which shaders read this buffer is of no use without it. Setting the
        // entry to zero makes DoTexelBuffer create a new one if the slot is used again.
        if (GLuint& view = At(texelViews_, id)) glDeleteTextures(1, &view), view = 0;
    }
    void DoUpdate(BufferId id, size_t offset, const void* data, size_t size) override {
        glBindBuffer(kUploadPoint, At(glBuffers_, id));
        // A full rewrite gets new memory, so that draws under way keep the old contents without a wait.
        auto& desc = *buffers_.Find(id);
        if (offset == 0 && size == desc.size)
            glBufferData(kUploadPoint, GLsizeiptr(size), data, GL_DYNAMIC_DRAW);
        else
            glBufferSubData(kUploadPoint, GLintptr(offset), GLsizeiptr(size), data);
    }
    std::vector<uint8_t> DoRead(BufferId id) override {
        std::vector<uint8_t> bytes(buffers_.Find(id)->size);
        // Mapping a range of length 0 is an error in GL, so an empty buffer is answered before
        // that.
        if (bytes.empty()) return bytes;
        glBindBuffer(GL_COPY_READ_BUFFER, At(glBuffers_, id));
        // If the driver can't map the buffer, the result keeps its full size and holds zeros.
        if (auto* memory = glMapBufferRange(GL_COPY_READ_BUFFER, 0, GLsizeiptr(bytes.size()), GL_MAP_READ_BIT)) {
            std::memcpy(bytes.data(), memory, bytes.size());
            glUnmapBuffer(GL_COPY_READ_BUFFER);
        }
        return bytes;
    }

    // Textures -----------------------------------------------------------------------------------------------------

    // The highest unit is kept for work on textures, so that the units of draws stay as they are; the two below it for
    // texel buffers.
    static constexpr int32_t kTexelUnits = 29;
    // Leaves unit 31 active, so whoever binds to another unit has to select it first, as DoTexture
    // and DoTexelBuffer do.
    void BindForWork(const GlTexture& texture) {
        glActiveTexture(GL_TEXTURE0 + 31);
        glBindTexture(texture.target, texture.name);
    }

    // Creates storage, sampling settings and, if given, the contents. The base's table must know
    // the id before this runs, because DoUpdate takes the size and format from there.
    bool DoCreate(TextureId id, const TextureDesc& desc, const void* pixels) override {
        auto& texture = At(glTextures_, id) = {};
        texture.target = GlOf(desc.kind);
        // Depth textures are left out, so their smaller levels are never remade after a draw.
        texture.leveled = desc.levels > 1 && !IsDepth(desc.format);
        glGenTextures(1, &texture.name);
        BindForWork(texture);
        ClearErrors();
        trying_ = true;
        auto& gl = GlOf(desc.format);
        // A cube counts as two-dimensional here: one call makes all six faces. Arrays and volumes
        // pass their layers as the third dimension.
        if (desc.kind == TextureKind::Flat || desc.kind == TextureKind::Cube) {
            glTexStorage2D(texture.target, desc.levels, gl.internal, desc.width, desc.height);
        } else {
            glTexStorage3D(texture.target, desc.levels, gl.internal, desc.width, desc.height, desc.layers);
        }
        // Draws go into this render buffer, and Resolve carries them over to the texture. It has
        // one level only, which is why Frame uses it for level 0 alone.
        if (desc.samples > 1) {
            glGenRenderbuffers(1, &texture.samples);
            glBindRenderbuffer(GL_RENDERBUFFER, texture.samples);
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, desc.samples, gl.internal, desc.width, desc.height);
        }
        trying_ = false;
        // Covers the texture and the render buffer together. If either is refused, both are
        // released and the entry is empty again.
        if (glGetError() != GL_NO_ERROR) {
            DoDestroy(id);
            return false;
        }
        DoSampling(id, desc);
        if (pixels) {
            auto* bytes = static_cast<const uint8_t*>(pixels);
            // The pixels hold whole layers one after the other. A cube has six, whatever its
            // description says of layers. For 64 x 64 pixels of 4 bytes each, the pointer moves on
            // by 16384 bytes per layer.
            int32_t count = desc.kind == TextureKind::Cube ? 6 : desc.layers;
            for (int32_t layer = 0; layer < count; layer++) {
                DoUpdate(id, {{0, 0, desc.width, desc.height}, layer, 0}, bytes);
                bytes += size_t(desc.width) * desc.height * PixelSize(desc.format);
            }
            // The pixels given are those of the largest level, so the others are made from it.
            if (desc.levels > 1) glGenerateMipmap(texture.target);
        }
        return true;
    }
    void DoDestroy(TextureId id) override {
        auto& texture = At(glTextures_, id);
        // Frame buffers that use the texture go with it. Ids and GL names can be used again, and a
        // leftover entry would then lead to a frame buffer with dead attachments.
        for (auto i = frames_.begin(); i != frames_.end();) {
            auto& [color, depth, level, layer] = i->first;
            if (color == id.value || depth == id.value) {
                // GL falls back to frame buffer 0 when the bound one is deleted; drawFrame_ has to
                // follow, or BindDrawFrame might skip a bind that is needed.
                if (drawFrame_ == i->second) drawFrame_ = 0, glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
                glDeleteFramebuffers(1, &i->second);
                i = frames_.erase(i);
            } else {
                ++i;
            }
        }
        glDeleteTextures(1, &texture.name);
        if (texture.samples) glDeleteRenderbuffers(1, &texture.samples);
        texture = {};
    }
    void DoUpdate(TextureId id, const TextureRegion& region, const void* pixels) override {
        auto& texture = At(glTextures_, id);
        auto& desc = *textures_.Find(id);
        auto& gl = GlOf(desc.format);
        auto& r = region.rect;
        BindForWork(texture);
        // The three cases differ in how the layer is named: a flat texture has none, a cube's face
        // is a target of its own counted from positive X, and arrays and volumes take it as a z
        // offset with a depth of 1.
        if (desc.kind == TextureKind::Flat) {
            glTexSubImage2D(GL_TEXTURE_2D, region.level, r.x, r.y, r.width, r.height, gl.format, gl.type, pixels);
        } else if (desc.kind == TextureKind::Cube) {
            glTexSubImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + GLenum(region.layer), region.level, r.x, r.y, r.width,
                            r.height, gl.format, gl.type, pixels);
        } else {
            glTexSubImage3D(texture.target, region.level, r.x, r.y, region.layer, r.width, r.height, 1, gl.format,
                            gl.type, pixels);
        }
    }
    void DoMipmaps(TextureId id) override {
        // The smaller levels are made from the texture itself, so the samples must have arrived
        // there first.
        Resolve(id);
        auto& texture = At(glTextures_, id);
        texture.oldLevels = false;
        BindForWork(texture);
        glGenerateMipmap(texture.target);
    }
    void DoSampling(TextureId id, const TextureDesc& desc) override {
        auto& texture = At(glTextures_, id);
        BindForWork(texture);
        // GL ES can't filter depth values linearly unless they are compared; a texture set up so
        // would count as incomplete and read as black. Plain depth is therefore read from the
        // nearest texel whatever filter is asked for.
        bool smooth = desc.filter != Filter::Point && (!IsDepth(desc.format) || desc.compare);
        GLint shrink = smooth ? GL_LINEAR : GL_NEAREST;
        // With smaller levels the filter has two parts: how to read within a level and whether to
        // mix two levels. Only Trilinear mixes, any other smooth filter takes the nearest level. A
        // texture with a single level must not name levels at all.
        if (desc.levels > 1) {
            shrink = !smooth                            ? GL_NEAREST_MIPMAP_NEAREST
                     : desc.filter == Filter::Trilinear ? GL_LINEAR_MIPMAP_LINEAR
                                                        : GL_LINEAR_MIPMAP_NEAREST;
        }
        glTexParameteri(texture.target, GL_TEXTURE_MIN_FILTER, shrink);
        glTexParameteri(texture.target, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
        // Left out where the extension wasn't found, as the parameter would be an error there. The
        // value 1 is sent explicitly, because a texture's sampling can change after it was set to
        // more. The limit is 8 even if the driver offers 16.
        if (abilities_.maxAnisotropy > 1)
            glTexParameterf(texture.target, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            smooth && desc.levels > 1 && desc.filter == Filter::Trilinear
                                ? std::min(abilities_.maxAnisotropy, 8.0f)
                                : 1.0f);
        constexpr GLint wraps[] = {GL_REPEAT, GL_CLAMP_TO_EDGE, GL_MIRRORED_REPEAT};
        for (auto side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) {
            glTexParameteri(texture.target, side, wraps[size_t(desc.wrap)]);
        }
        if (IsDepth(desc.format)) {
            // With comparison on, a shadow sampler yields 1 where the reference is at most the
            // stored depth, so 0.4 against 0.5 passes and 0.6 doesn't.
            glTexParameteri(texture.target, GL_TEXTURE_COMPARE_MODE,
                            desc.compare ? GL_COMPARE_REF_TO_TEXTURE : GL_NONE);
            glTexParameteri(texture.target, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
        }
    }
    // Reads into bytes if that pointer is set, else into floats, four channels per pixel in either
    // case. Samples and smaller levels are brought up to date first, so what was just drawn is
    // included.
    bool DoRead(TextureId id, const TextureRegion& region, uint8_t* bytes, float* floats) override {
        Settle(id);
        auto& r = region.rect;
        // The binding for reading isn't tracked, unlike the one for drawing. Code that reads has
        // to bind its frame buffer itself each time.
        glBindFramebuffer(GL_READ_FRAMEBUFFER, Frame({id, {}, region.level, region.layer}, false));
        // Some formats can't be attached as colour, depth among them; the caller then learns that
        // nothing was read.
        if (glCheckFramebufferStatus(GL_READ_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) return false;
        if (bytes)
            glReadPixels(r.x, r.y, r.width, r.height, GL_RGBA, GL_UNSIGNED_BYTE, bytes);
        else
            glReadPixels(r.x, r.y, r.width, r.height, GL_RGBA, GL_FLOAT, floats);
        return true;
    }

    // Targets ------------------------------------------------------------------------------------------------------

    /// A frame buffer for these textures; `samples` picks the buffers with several samples where there are some.
    GLuint Frame(const Target& target, bool samples) {
        auto& frame =
            frames_[{target.color.value, target.depth.value, target.level * 2 + (samples ? 1 : 0), target.layer}];
        if (frame) return frame;
        glGenFramebuffers(1, &frame);
        // Attaching is done through the reading point, which leaves the target of the current
        // draws bound until the draw buffers are set below.
        glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
        auto attach = [&](TextureId id, GLenum point, int32_t level, int32_t layer) {
            auto& texture = At(glTextures_, id);
            // A smaller level has no samples of its own, so it is drawn straight into the texture
            // even if samples were asked for.
            if (samples && texture.samples && level == 0)
                glFramebufferRenderbuffer(GL_READ_FRAMEBUFFER, point, GL_RENDERBUFFER, texture.samples);
            else if (texture.target == GL_TEXTURE_2D)
                glFramebufferTexture2D(GL_READ_FRAMEBUFFER, point, GL_TEXTURE_2D, texture.name, level);
            else if (texture.target == GL_TEXTURE_CUBE_MAP)
                glFramebufferTexture2D(GL_READ_FRAMEBUFFER, point, GL_TEXTURE_CUBE_MAP_POSITIVE_X + GLenum(layer),
                                       texture.name, level);
            else
                glFramebufferTextureLayer(GL_READ_FRAMEBUFFER, point, texture.name, level, layer);
        };
        if (target.color) attach(target.color, GL_COLOR_ATTACHMENT0, target.level, target.layer);
        if (target.depth) {
            // A format with stencil is attached at the combined point, so that both parts come
            // from the same texture.
            bool stencil = HasStencil(textures_.Find(target.depth)->format);
            // Next to a colour, the depth texture takes part with its level 0 and layer 0,
            // whichever level and layer of the colour are drawn. Alone, it follows the target's
            // layer, as for a single face of a depth cube.
            attach(target.depth, stencil ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT, 0,
                   target.color ? 0 : target.layer);
        }
        GLenum out = target.color ? GL_COLOR_ATTACHMENT0 : GL_NONE;
        // The list of draw buffers belongs to the frame buffer bound for drawing, so it has to be
        // bound there first. A target without colour names GL_NONE for both writing and reading.
        BindDrawFrame(frame);
        glDrawBuffers(1, &out);
        glReadBuffer(out);
        return frame;
    }
    void BindDrawFrame(GLuint frame) {
        if (drawFrame_ == frame) return;
        drawFrame_ = frame;
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame);
    }
    // Makes the noted target current and marks its textures as changed. It runs before each draw
    // and clear. False means that the target can't be drawn into, and the caller must leave its
    // draw out.
    bool UseTarget() {
        if (!checked_) boundFrame_ = Frame(bound_, true);
        BindDrawFrame(boundFrame_);
        // The check is made once for each DoTarget. A bad target is so reported once, not at each
        // of its draws, which are all dropped until another target comes.
        if (!checked_) {
            checked_ = true;
            complete_ = glCheckFramebufferStatus(GL_DRAW_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
            if (!complete_) {
                auto* color = textures_.Find(bound_.color);
                auto* depth = textures_.Find(bound_.depth);
                Complain(Print("\"{}\" and \"{}\" don't go together as a target; their samples must be the same",
                               color ? color->name : "", depth ? depth->name : ""));
            }
        }
        if (!complete_) return false;
        for (auto id : {bound_.color, bound_.depth}) {
            if (!id) continue;
            auto& texture = At(glTextures_, id);
            // Remaking the levels from the largest would overwrite what was just drawn into a
            // smaller one.
            if (id == bound_.color && bound_.level > 0) {
                texture.oldLevels = false;  // levels that a camera drew are kept
                continue;
            }
            // Set again at each draw, since a read in between may have settled the texture.
            texture.unresolved = texture.samples != 0;
            texture.oldLevels = texture.leveled;
            // Once set, this stays set. It spares a device that never drew into such textures the
            // walk over all units before each draw.
            unsettled_ |= texture.unresolved || texture.leveled;
        }
        return true;
    }
    /// Before a texture is read: its samples become pixels, and its smaller levels follow the largest.
    void Settle(TextureId id) {
        Resolve(id);
        if (At(glTextures_, id).oldLevels) DoMipmaps(id);
    }
    /// A draw can't read its own target.
    void SettleUnits(bool forDraw) {
        if (!unsettled_) return;
        for (auto id : unitTextures_) {
            if (id && !(forDraw && (id == bound_.color || id == bound_.depth))) Settle(id);
        }
    }
    // Copies the samples into the plain texture, averaging colours, and does nothing if no draw
    // came since the last time. It changes the bound frame buffers, so a draw must fetch its
    // target again afterwards.
    void Resolve(TextureId id) {
        auto& texture = At(glTextures_, id);
        if (!texture.unresolved) return;
        texture.unresolved = false;
        auto& desc = *textures_.Find(id);
        bool depth = IsDepth(desc.format);
        // Both frames hold this texture alone. They differ only in the samples bit of their key,
        // so one is the render buffer and the other the texture.
        Target target = depth ? Target{{}, id} : Target{id, {}};
        GLuint from = Frame(target, true), to = Frame(target, false);
        // GL wants equal rectangles when samples are resolved, and depth can be copied only with
        // GL_NEAREST.
        BlitFrames(from, to, {0, 0, desc.width, desc.height}, {0, 0, desc.width, desc.height}, Mask(desc.format),
                   GL_NEAREST);
    }
    static GLbitfield Mask(Format format) {
        return !IsDepth(format) ? GL_COLOR_BUFFER_BIT
                                : GL_DEPTH_BUFFER_BIT | (HasStencil(format) ? GL_STENCIL_BUFFER_BIT : 0u);
    }
    void BlitFrames(GLuint from, GLuint to, const Rect& a, const Rect& b, GLbitfield mask, GLenum filter) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
        BindDrawFrame(to);
        // The scissor would also cut the copy. scissorOn_ stays as it is, because the test is back
        // on when this returns.
        if (scissorOn_) glDisable(GL_SCISSOR_TEST);
        // GL takes corners, not sizes: x 10, y 20, width 100 and height 50 become (10, 20) and
        // (110, 70).
        glBlitFramebuffer(a.x, a.y, a.x + a.width, a.y + a.height, b.x, b.y, b.x + b.width, b.y + b.height, mask,
                          filter);
        if (scissorOn_) glEnable(GL_SCISSOR_TEST);
    }

    // Finds out by trying: a texture of 4 x 4 pixels is attached to a frame buffer of its own, and
    // the driver says whether that is complete. No id is involved, and both objects are deleted
    // again whatever the answer.
    bool DoRenderable(Format format) override {
        trying_ = true;
        ClearErrors();
        GLuint texture = 0, frame = 0;
        glGenTextures(1, &texture);
        BindForWork({.name = texture, .target = GL_TEXTURE_2D});
        glTexStorage2D(GL_TEXTURE_2D, 1, GlOf(format).internal, 4, 4);
        glGenFramebuffers(1, &frame);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
        GLenum point = HasStencil(format) ? GL_DEPTH_STENCIL_ATTACHMENT
                       : IsDepth(format)  ? GL_DEPTH_ATTACHMENT
                                          : GL_COLOR_ATTACHMENT0;
        glFramebufferTexture2D(GL_READ_FRAMEBUFFER, point, GL_TEXTURE_2D, texture, 0);
        // Both are needed: an error tells that the storage was refused, the status that the
        // storage exists but can't be drawn into.
        bool good =
            glGetError() == GL_NO_ERROR && glCheckFramebufferStatus(GL_READ_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
        glDeleteFramebuffers(1, &frame);
        glDeleteTextures(1, &texture);
        trying_ = false;
        return good;
    }
    // Touches no GL. A target that is set and replaced without a draw in between costs no bind,
    // and its textures aren't marked as changed.
    void DoTarget(const Target& target) override {
        bound_ = target;
        checked_ = false;
    }
    void DoViewport(const Rect& r) override {
        // Kept for CopyByShader, which sets a viewport of its own and has to bring this one back.
        area_ = r;
        glViewport(r.x, r.y, r.width, r.height);
    }
    void DoScissor(const Rect* r) override {
        // A null rectangle turns the test off. The flag lets copies know whether they have to lift
        // the test for a while.
        scissorOn_ = r;
        if (r) {
            glEnable(GL_SCISSOR_TEST);
            // Negative sizes are an error in GL and would leave the old rectangle in force. As 0
            // they cut off everything, which is what an empty overlap means.
            glScissor(r->x, r->y, std::max(0, r->width), std::max(0, r->height));
        } else {
            glDisable(GL_SCISSOR_TEST);
        }
    }
    // Clears what has a non-null pointer. A depth value may be given only if the target has a
    // depth texture, whose format is looked up here.
    void DoClear(const std::array<float, 4>* color, const float* depth, uint8_t stencil) override {
        if (!UseTarget()) return;
        if (color) {
            // The write masks hold for clears too: with a mask of 7 the alpha channel would keep
            // its old values. So a mask that isn't full is opened for the clear and then set again
            // from shown_.
            if (shown_.colorMask != 15) glColorMask(1, 1, 1, 1);
            glClearBufferfv(GL_COLOR, 0, color->data());
            if (shown_.colorMask != 15) SendColorMask(shown_);
        }
        if (depth) {
            if (!shown_.depthWrite) glDepthMask(GL_TRUE);
            if (HasStencil(textures_.Find(bound_.depth)->format)) {
                if (shown_.stencil.writeMask != 255) glStencilMask(255);
                // Depth and stencil go in one call, which lets the driver clear a combined buffer
                // as a whole instead of keeping one half of each pixel.
                glClearBufferfi(GL_DEPTH_STENCIL, 0, *depth, stencil);
                if (shown_.stencil.writeMask != 255) glStencilMask(shown_.stencil.writeMask);
            } else {
                glClearBufferfv(GL_DEPTH, 0, depth);
            }
            if (!shown_.depthWrite) glDepthMask(GL_FALSE);
        }
    }
    // Tells the driver that the contents are no longer wanted, which saves tiled hardware from
    // writing them to memory.
    void DoDiscard(TextureId id) override {
        auto& desc = *textures_.Find(id);
        bool depth = IsDepth(desc.format);
        // Another frame buffer would end the present one, and write out what isn't wanted.
        if (id == bound_.color || id == bound_.depth)
            UseTarget();
        else
            BindDrawFrame(Frame(depth ? Target{{}, id} : Target{id, {}}, true));
        // Stencil is named only if the format has it, hence the count of 2 or 1. For a colour
        // texture the second entry is never looked at.
        GLenum points[] = {GLenum(depth ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0), GL_STENCIL_ATTACHMENT};
        glInvalidateFramebuffer(GL_DRAW_FRAMEBUFFER, HasStencil(desc.format) ? 2 : 1, points);
        // The samples are gone, so there is nothing to resolve. This has to come after UseTarget,
        // which marks the texture as drawn into.
        At(glTextures_, id).unresolved = false;
    }

    // State --------------------------------------------------------------------------------------------------------

    static void Switch(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }
    static void SendColorMask(const RenderState& s) {
        glColorMask(s.colorMask & 1, (s.colorMask >> 1) & 1, (s.colorMask >> 2) & 1, (s.colorMask >> 3) & 1);
    }
    // Sends just the groups of settings that differ from `old`, or all of them if it is null.
    // Passing null is right whenever GL may not match what the caller last set.
    void DoState(const RenderState& s, const RenderState* old) override {
        // Takes pointers to members and is true as soon as one of them differs, so each group
        // below is sent as a whole.
        auto changed = [&](auto... members) { return !old || ((s.*members != old->*members) || ...); };
        using S = RenderState;
        if (changed(&S::source, &S::target, &S::sourceAlpha, &S::targetAlpha, &S::op, &S::opAlpha)) {
            // One times the source plus zero times the target is just the source. Blending is
            // switched off for that case and the factors aren't sent; when it goes on again, both
            // calls set them anew.
            bool on = s.source != Blend::One || s.target != Blend::Zero || s.sourceAlpha != Blend::One ||
                      s.targetAlpha != Blend::Zero || s.op != BlendOp::Add || s.opAlpha != BlendOp::Add;
            Switch(GL_BLEND, on);
            if (on) {
                glBlendFuncSeparate(GlOf(s.source), GlOf(s.target), GlOf(s.sourceAlpha), GlOf(s.targetAlpha));
                glBlendEquationSeparate(GlOf(s.op), GlOf(s.opAlpha));
            }
        }
        if (changed(&S::depth, &S::depthWrite)) {
            // GL writes no depth at all while the test is off. A state that writes without
            // comparing therefore needs the test on, with a function that lets everything pass.
            Switch(GL_DEPTH_TEST, s.depthWrite || (s.depth != Compare::Off && s.depth != Compare::Always));
            glDepthFunc(GlOf(s.depth));
            glDepthMask(s.depthWrite);
        }
        if (changed(&S::cull)) {
            Switch(GL_CULL_FACE, s.cull != Cull::Off);
            if (s.cull != Cull::Off) glCullFace(s.cull == Cull::Back ? GL_BACK : GL_FRONT);
        }
        if (changed(&S::colorMask)) SendColorMask(s);
        if (changed(&S::slopeBias, &S::depthBias)) {
            Switch(GL_POLYGON_OFFSET_FILL, s.slopeBias != 0 || s.depthBias != 0);
            glPolygonOffset(s.slopeBias, s.depthBias);
        }
        if (changed(&S::stencil)) {
            auto& t = s.stencil;
            // With a comparison that always passes, t.fail can't come into play, so it isn't
            // looked at. If the other two operations keep the value as well, the test has no
            // effect and can be off.
            bool idle = (t.compare == Compare::Always || t.compare == Compare::Off) && t.pass == StencilOp::Keep &&
                        t.depthFail == StencilOp::Keep;
            Switch(GL_STENCIL_TEST, !idle);
            glStencilFunc(GlOf(t.compare), t.reference, t.readMask);
            glStencilMask(t.writeMask);
            glStencilOp(GlOf(t.fail), GlOf(t.depthFail), GlOf(t.pass));
        }
        // Kept for the next clear and copy, which open or replace parts of the state and restore
        // them from here.
        shown_ = s;
    }
    void DoFrontFace(bool inverted) override { glFrontFace(inverted ? GL_CCW : GL_CW); }

    // Programs -----------------------------------------------------------------------------------------------------

    static GLuint Compile(GLenum kind, const char* what, const std::string& text, std::string& errors) {
        GLuint shader = glCreateShader(kind);
        const char* start = text.c_str();
        auto length = GLint(text.size());
        glShaderSource(shader, 1, &start, &length);
        glCompileShader(shader);
        GLint good = 0, size = 0;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
        if (good) return shader;
        glGetShaderiv(shader, GL_INFO_LOG_LENGTH, &size);
        // A driver may report a length of 0, and the string still needs room for one character.
        // The reported length includes the closing zero byte, which is trimmed below together with
        // trailing line breaks.
        std::string log(size_t(std::max(size, 1)), '\0');
        glGetShaderInfoLog(shader, size, nullptr, log.data());
        while (!log.empty() && (log.back() == '\0' || log.back() == '\n')) log.pop_back();
        errors += Print("{} shader:\n{}\n", what, log);
        glDeleteShader(shader);
        return 0;
    }

    // Returns a program, or 0 with the reasons in `errors`. A compute source takes precedence: if
    // there is one, the vertex and fragment texts aren't used.
    static GLuint Link(const ProgramSource& source, std::string& errors) {
        std::vector<GLuint> parts;
        if (!source.compute.empty()) {
            parts.push_back(Compile(GL_COMPUTE_SHADER, "compute", source.compute, errors));
        } else {
            parts.push_back(Compile(GL_VERTEX_SHADER, "vertex", source.vertex, errors));
            parts.push_back(Compile(GL_FRAGMENT_SHADER, "fragment", source.fragment, errors));
        }
        GLuint program = 0;
        // Checked after both were compiled, so a caller sees the mistakes of the vertex and the
        // fragment shader in one go.
        if (std::find(parts.begin(), parts.end(), 0u) == parts.end()) {
            program = glCreateProgram();
            for (auto part : parts) glAttachShader(program, part);
            glLinkProgram(program);
            GLint good = 0, size = 0;
            glGetProgramiv(program, GL_LINK_STATUS, &good);
            if (!good) {
                glGetProgramiv(program, GL_INFO_LOG_LENGTH, &size);
                std::string log(size_t(std::max(size, 1)), '\0');
                glGetProgramInfoLog(program, size, nullptr, log.data());
                while (!log.empty() && (log.back() == '\0' || log.back() == '\n')) log.pop_back();
                errors += Print("linking:\n{}\n", log);
                glDeleteProgram(program);
                program = 0;
            }
        }
        for (auto part : parts) {
            // A linked program keeps its shaders until it is deleted itself, so they can be given
            // up here. This also frees the one that compiled when its partner failed.
            if (part) glDeleteShader(part);
        }
        return program;
    }

    // Links the program and lists its uniforms and blocks in `info`. Texture units are handed out
    // here once and for all, so that later only textures change and not the samplers.
    bool DoCreate(ProgramId id, const ProgramSource& source, ProgramInfo& info, std::string& errors) override {
        GLuint program = Link(source, errors);
        if (!program) return false;
        At(glPrograms_, id) = program;
        // glUniform1iv below sets values of the program in use. Each way out from here on puts the
        // former one back.
        glUseProgram(program);
        char name[256];
        GLint count = 0;
        int32_t unit = 0;
        glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
        for (GLint i = 0; i < count; i++) {
            Uniform uniform;
            GLenum type = 0;
            GLsizei length = 0;
            glGetActiveUniform(program, GLuint(i), sizeof name, &length, &uniform.count, &type, name);
            uniform.location = glGetUniformLocation(program, name);
            if (uniform.location < 0) continue;  // lives in a block
            uniform.name.assign(name, size_t(length));
            // GL reports an array by its first element, so "lights[0]" is listed as "lights", the
            // name under which a caller knows it.
            if (uniform.name.ends_with("[0]")) uniform.name.resize(uniform.name.size() - 3);
            Classify(type, uniform);
            if (uniform.type == UniformType::Sampler) {
                uniform.unit = unit;
                std::vector<GLint> unitList;
                // Each element of an array gets a unit: a sampler array of 3 followed by a single
                // sampler takes units 0, 1, 2 and then 3. uniform.unit is the first of them.
                for (int32_t k = 0; k < uniform.count; k++) unitList.push_back(unit++);
                glUniform1iv(uniform.location, uniform.count, unitList.data());
            }
            // Texel buffers don't share in that count. They get fixed units, 30 for "eng_Poses"
            // and 29 for others, matching slots 1 and 0 of DoTexelBuffer.
            if (type == GL_SAMPLER_BUFFER)
                glUniform1i(uniform.location, kTexelUnits + (uniform.name == "eng_Poses" ? 1 : 0));
            // Units 0 to 28 are free for samplers. The 29th sampler brings the counter to 29,
            // which still fits; one more would reach into the texel buffers' units.
            if (unit > kTexelUnits) {  // the last ones are ours
                errors += Print("linking:\nmore than {} pictures; \"{}\" is one too many\n", kTexelUnits, uniform.name);
                glUseProgram(currentProgram_);
                DoDestroy(id);
                info = {};
                return false;
            }
            // GL ES fixes an image's unit in the shader's text and doesn't let it be set from
            // outside, so it is read back.
            if (uniform.type == UniformType::Image) glGetUniformiv(program, uniform.location, &uniform.unit);
            info.uniforms.push_back(std::move(uniform));
        }
        for (bool storage : {false, true}) {
            GLenum table = storage ? GL_SHADER_STORAGE_BLOCK : GL_UNIFORM_BLOCK;
            glGetProgramInterfaceiv(program, table, GL_ACTIVE_RESOURCES, &count);
            for (GLint i = 0; i < count; i++) {
                GLsizei length = 0;
                glGetProgramResourceName(program, table, GLuint(i), sizeof name, &length, name);
                // The answers come in the order of the questions: the binding first, then the size
                // in bytes.
                const GLenum asked[] = {GL_BUFFER_BINDING, GL_BUFFER_DATA_SIZE};
                GLint answers[2] = {};
                glGetProgramResourceiv(program, table, GLuint(i), 2, asked, 2, nullptr, answers);
                info.blocks.push_back({std::string(name, size_t(length)), answers[0], answers[1], storage});
            }
        }
        glUseProgram(currentProgram_);
        return true;
    }
    // Sorts GL's uniform types into the engine's. Samplers also note the kind of texture and
    // whether they compare depth. Types without a case become Other, for which DoUniform sends
    // nothing.
    static void Classify(GLenum type, Uniform& uniform) {
        auto sampler = [&](TextureKind kind, bool compare = false) {
            uniform.type = UniformType::Sampler;
            uniform.kind = kind;
            uniform.compare = compare;
        };
        switch (type) {
            case GL_FLOAT:
                uniform.type = UniformType::Float;
                break;
            case GL_FLOAT_VEC2:
                uniform.type = UniformType::Vec2;
                break;
            case GL_FLOAT_VEC3:
                uniform.type = UniformType::Vec3;
                break;
            case GL_FLOAT_VEC4:
                uniform.type = UniformType::Vec4;
                break;
            case GL_INT:
            // GL takes integers for bool uniforms, so they need no type of their own.
            case GL_BOOL:
                uniform.type = UniformType::Int;
                break;
            case GL_INT_VEC2:
                uniform.type = UniformType::IVec2;
                break;
            case GL_INT_VEC3:
                uniform.type = UniformType::IVec3;
                break;
            case GL_INT_VEC4:
                uniform.type = UniformType::IVec4;
                break;
            case GL_UNSIGNED_INT:
                uniform.type = UniformType::UInt;
                break;
            case GL_FLOAT_MAT3:
                uniform.type = UniformType::Mat3;
                break;
            case GL_FLOAT_MAT4:
                uniform.type = UniformType::Mat4;
                break;
            case GL_SAMPLER_2D:
                sampler(TextureKind::Flat);
                break;
            case GL_SAMPLER_2D_SHADOW:
                sampler(TextureKind::Flat, true);
                break;
            case GL_SAMPLER_2D_ARRAY:
                sampler(TextureKind::Array);
                break;
            case GL_SAMPLER_2D_ARRAY_SHADOW:
                sampler(TextureKind::Array, true);
                break;
            case GL_SAMPLER_CUBE:
                sampler(TextureKind::Cube);
                break;
            case GL_SAMPLER_3D:
                sampler(TextureKind::Volume);
                break;
            case GL_IMAGE_2D:
                uniform.type = UniformType::Image;
                break;
            default:
                uniform.type = UniformType::Other;
                break;
        }
    }
    void DoDestroy(ProgramId id) override {
        auto& program = At(glPrograms_, id);
        // GL keeps a program alive while it is in use, and its name may be given out again later.
        // currentProgram_ must not go on naming it.
        if (currentProgram_ == program) glUseProgram(0), currentProgram_ = 0;
        glDeleteProgram(program);
        program = 0;
    }
    void DoProgram(ProgramId id) override {
        currentProgram_ = id ? At(glPrograms_, id) : 0;
        glUseProgram(currentProgram_);
    }
    // Sets values directly in the given program, so it needn't be the one in use. `data` must hold
    // `count` values of the uniform's type, packed tightly: nine floats for each Mat3, sixteen for
    // each Mat4, column by column. Samplers and images are passed over, since their units were
    // settled when the program was made.
    void DoUniform(ProgramId id, const Uniform& u, const void* data, int32_t count) override {
        GLuint p = At(glPrograms_, id);
        auto* f = static_cast<const GLfloat*>(data);
        auto* i = static_cast<const GLint*>(data);
        switch (u.type) {
            case UniformType::Float:
                glProgramUniform1fv(p, u.location, count, f);
                break;
            case UniformType::Vec2:
                glProgramUniform2fv(p, u.location, count, f);
                break;
            case UniformType::Vec3:
                glProgramUniform3fv(p, u.location, count, f);
                break;
            case UniformType::Vec4:
                glProgramUniform4fv(p, u.location, count, f);
                break;
            case UniformType::Int:
                glProgramUniform1iv(p, u.location, count, i);
                break;
            case UniformType::IVec2:
                glProgramUniform2iv(p, u.location, count, i);
                break;
            case UniformType::IVec3:
                glProgramUniform3iv(p, u.location, count, i);
                break;
            case UniformType::IVec4:
                glProgramUniform4iv(p, u.location, count, i);
                break;
            case UniformType::UInt:
                glProgramUniform1uiv(p, u.location, count, static_cast<const GLuint*>(data));
                break;
            case UniformType::Mat3:
                glProgramUniformMatrix3fv(p, u.location, count, GL_FALSE, f);
                break;
            case UniformType::Mat4:
                glProgramUniformMatrix4fv(p, u.location, count, GL_FALSE, f);
                break;
            default:
                break;
        }
    }

    // Bindings -----------------------------------------------------------------------------------------------------

    void DoTexture(int32_t unit, TextureId id) override {
        // Noted for SettleUnits, which has to know what the next draw may read.
        unitTextures_[size_t(unit)] = id;
        glActiveTexture(GL_TEXTURE0 + GLenum(unit));
        if (!id) {
            // A unit has a separate binding for each kind of texture, and which of them was used
            // last isn't recorded, so all four are emptied.
            for (auto kind : {GL_TEXTURE_2D, GL_TEXTURE_2D_ARRAY, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_3D})
                glBindTexture(kind, 0);
            return;
        }
        auto& texture = At(glTextures_, id);
        glBindTexture(texture.target, texture.name);
    }
    void DoStorageBuffer(int32_t slot, BufferId id) override {
        // A buffer that was used for vertices or indices can be bound here as it is, because GL
        // buffers aren't tied to one purpose.
        glBindBufferBase(GL_SHADER_STORAGE_BUFFER, GLuint(slot), At(glBuffers_, id));
    }
    // Lets shaders fetch from a buffer as if it were a row of texels of four floats, 16 bytes
    // each. The view is made at the first use and then kept with the buffer. Slots 0 and 1 lie on
    // units 29 and 30.
    void DoTexelBuffer(int32_t slot, BufferId id) override {
        glActiveTexture(GL_TEXTURE0 + GLenum(kTexelUnits + slot));
        GLuint& view = At(texelViews_, id);
        bool fresh = !view;
        if (fresh) glGenTextures(1, &view);
        glBindTexture(GL_TEXTURE_BUFFER, view);
        if (fresh) glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, At(glBuffers_, id));
    }
    void DoImage(int32_t slot, TextureId id, int32_t level) override {
        if (!id) return glBindImageTexture(GLuint(slot), 0, 0, GL_FALSE, 0, GL_READ_ONLY, GL_RGBA8);
        // SettleUnits doesn't look at images, so samples that are still open are brought over when
        // the image is bound.
        Resolve(id);
        if (images_.size() <= size_t(slot)) images_.resize(size_t(slot) + 1);
        // Only writes to level 0 make the smaller levels old. If a program writes a smaller level
        // itself, an empty id stands here, and DoDispatch leaves the levels alone.
        images_[size_t(slot)] = level == 0 ? id : TextureId();
        // Bound with all its layers, so a shader can reach each face of a cube or slice of an
        // array through one image.
        glBindImageTexture(GLuint(slot), At(glTextures_, id).name, level, GL_TRUE, 0, GL_READ_WRITE,
                           GlOf(textures_.Find(id)->format).internal);
    }

    bool DoCreate(GeometryId id, const GeometryDesc& desc) override {
        auto& geometry = At(glGeometries_, id) = {0, bool(desc.indices), desc.wideIndices};
        glGenVertexArrays(1, &geometry.name);
        glBindVertexArray(geometry.name);
        // Bound without UseGeometry, so the copy is set by hand.
        currentGeometry_ = geometry.name;
        for (auto& a : desc.attributes) {
            auto& stream = desc.streams[a.stream];
            // The attribute call below stores whichever buffer is bound here, so each attribute
            // can come from a buffer of its own. The binding itself isn't part of the geometry.
            glBindBuffer(GL_ARRAY_BUFFER, At(glBuffers_, stream.buffer));
            // The semantic's value is the attribute's location, so a shader must declare its
            // inputs at these same numbers.
            auto place = GLuint(a.semantic);
            auto* offset = reinterpret_cast<const void*>(uintptr_t(a.offset));
            auto stride = GLsizei(stream.stride);
            struct Kind {
                GLenum type;
                bool normal, whole;
            };
            // Indexed by the value of a.scalar. Bytes and shorts appear twice: once as whole
            // numbers, where 255 stays 255, and once scaled, where 255 arrives as 1.0.
            constexpr Kind kinds[] = {{GL_FLOAT, false, false},         {GL_HALF_FLOAT, false, false},
                                      {GL_UNSIGNED_BYTE, false, true},  {GL_UNSIGNED_BYTE, true, false},
                                      {GL_UNSIGNED_SHORT, false, true}, {GL_UNSIGNED_SHORT, true, false},
                                      {GL_UNSIGNED_INT, false, true},   {GL_INT_2_10_10_10_REV, true, false}};
            auto& kind = kinds[size_t(a.scalar)];
            // Whole numbers need a call of their own; the other one would turn them into floats,
            // which an integer input in the shader can't take.
            if (kind.whole)
                glVertexAttribIPointer(place, a.count, kind.type, stride, offset);
            else
                glVertexAttribPointer(place, a.count, kind.type, kind.normal, stride, offset);
            // A divisor of 1 moves on once per instance, 0 once per vertex.
            glVertexAttribDivisor(place, stream.perInstance ? 1 : 0);
            glEnableVertexAttribArray(place);
        }
        // The vertex array remembers this binding, so it must be bound at this moment. It is also
        // why uploads keep to another binding point: there they can't swap the indices of a
        // geometry.
        if (desc.indices) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, At(glBuffers_, desc.indices));
        return true;
    }
    void DoDestroy(GeometryId id) override {
        auto& geometry = At(glGeometries_, id);
        // GL drops the binding of a deleted vertex array and may give out its name again. Moving
        // to the empty one first keeps currentGeometry_ true.
        if (currentGeometry_ == geometry.name) UseGeometry(emptyGeometry_);
        glDeleteVertexArrays(1, &geometry.name);
        geometry = {};
    }
    void UseGeometry(GLuint name) {
        if (currentGeometry_ == name) return;
        currentGeometry_ = name;
        glBindVertexArray(name);
    }

    // Draws --------------------------------------------------------------------------------------------------------

    /// Settling moves the frame-buffer binding.
    bool Ready() {
        SettleUnits(true);
        return UseTarget();
    }
    void DoDraw(const DrawCall& call) override {
        if (!Ready()) return;
        if (!call.geometry) {
            UseGeometry(emptyGeometry_);
            // Without a geometry there are no attributes, and the shader works from gl_VertexID,
            // which starts at call.first.
            glDrawArraysInstanced(GlOf(call.topology), GLint(call.first), GLsizei(call.count), GLsizei(call.instances));
            return;
        }
        auto& geometry = At(glGeometries_, call.geometry);
        UseGeometry(geometry.name);
        if (!geometry.indexed) {
            // Without indices the base vertex can only shift the start: first 6 and base 100 begin
            // at vertex 106.
            glDrawArraysInstanced(GlOf(call.topology), GLint(call.first) + call.baseVertex, GLsizei(call.count),
                                  GLsizei(call.instances));
            return;
        }
        // call.first counts indices, while GL wants bytes: starting at index 6 is an offset of 12
        // with 2-byte indices and of 24 with 4-byte ones.
        auto* offset = reinterpret_cast<const void*>(uintptr_t(call.first) * (geometry.wide ? 4 : 2));
        glDrawElementsInstancedBaseVertex(GlOf(call.topology), GLsizei(call.count),
                                          geometry.wide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT, offset,
                                          GLsizei(call.instances), call.baseVertex);
    }
    // Takes count, instances and start from a buffer that a compute program may have filled. The
    // offset is in bytes, and the geometry must have indices, as this call has no form without
    // them.
    void DoDrawIndirect(GeometryId id, BufferId arguments, size_t offset, Topology topology) override {
        if (!Ready()) return;
        auto& geometry = At(glGeometries_, id);
        UseGeometry(geometry.name);
        glBindBuffer(GL_DRAW_INDIRECT_BUFFER, At(glBuffers_, arguments));
        glDrawElementsIndirect(GlOf(topology), geometry.wide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT,
                               reinterpret_cast<const void*>(offset));
    }
    void DoDispatch(uint32_t x, uint32_t y, uint32_t z) override {
        SettleUnits(false);
        glDispatchCompute(x, y, z);
        // Makes the program's writes visible to whatever follows, be it vertices, indices, draw
        // arguments, textures or a read back. GL promises nothing of the kind for writes from
        // shaders on its own.
        glMemoryBarrier(GL_ALL_BARRIER_BITS);
        for (auto id : images_) {
            // The lookup comes first, because the list may hold empty ids and ids of textures that
            // are gone.
            if (textures_.Find(id) && At(glTextures_, id).leveled) At(glTextures_, id).oldLevels = unsettled_ = true;
        }
    }

    // Copies a rectangle of one texture's largest level into another, stretching it if the sizes
    // differ. There are three ways: a plain copy for depth, the shader for a colour destination
    // with samples, and a plain copy for other colours.
    void DoBlit(TextureId from, TextureId to, const Rect& a, const Rect& b, Filter filter) override {
        Resolve(from);
        auto& source = *textures_.Find(from);
        auto& destination = *textures_.Find(to);
        if (IsDepth(source.format)) {
            // GL copies depth only between equal formats, and it can't write into a buffer with
            // samples from one without.
            if (source.format != destination.format || At(glTextures_, to).samples) {
                Complain(
                    Print("no depth copy from \"{}\" ({}) to \"{}\" ({}): formats must be the same, without samples",
                          source.name, NameOf(source.format), destination.name, NameOf(destination.format)));
                return;
            }
            BlitFrames(Frame({{}, from}, false), Frame({{}, to}, false), a, b, Mask(source.format), GL_NEAREST);
        } else if (At(glTextures_, to).samples) {
            // A plain copy can't fill a colour buffer with samples either, but a draw can. It
            // leaves the destination's texture behind its samples, just as any other draw would.
            CopyByShader(from, source, Frame({to, {}}, true), a, b, false);
            At(glTextures_, to).unresolved = unsettled_ = true;
        } else {
            BlitFrames(Frame({from, {}}, false), Frame({to, {}}, false), a, b, GL_COLOR_BUFFER_BIT,
                       filter == Filter::Point ? GL_NEAREST : GL_LINEAR);
        }
        if (At(glTextures_, to).leveled) At(glTextures_, to).oldLevels = unsettled_ = true;
    }

    /// Draws a part of a texture into a frame buffer and leaves every binding as it was.
    void CopyByShader(TextureId from, const TextureDesc& desc, GLuint frame, const Rect& a, const Rect& b,
                      bool encode) {
        // Has to come before the destination is bound, since resolving binds other frame buffers.
        Resolve(from);
        // Made at the first copy that needs it. The shader text is part of the engine, so a
        // failure here stops with a message and isn't handed to the caller.
        if (!copyProgram_) {
            std::string errors;
            copyProgram_ = Link({"copy", kCopyVertex, kCopyFragment, ""}, errors);
            ENSURE(copyProgram_, "the copy shader: {}", errors);
        }
        BindDrawFrame(frame);
        if (scissorOn_) glDisable(GL_SCISSOR_TEST);
        // DoState overwrites shown_, so the state is copied before it. The plain state turns off
        // depth and culling, which could otherwise hide the triangle.
        RenderState before = shown_, plain;
        plain.depth = Compare::Off;
        plain.depthWrite = false;
        plain.cull = Cull::Off;
        DoState(plain, nullptr);
        glViewport(b.x, b.y, b.width, b.height);
        glUseProgram(copyProgram_);
        float width = float(desc.width), height = float(desc.height);
        // The part as fractions of the texture: x 64, y 0 and a size of 128 x 128 in a texture of
        // 256 x 256 give 0.25, 0, 0.5 and 0.5.
        glUniform4f(glGetUniformLocation(copyProgram_, "part"), float(a.x) / width, float(a.y) / height,
                    float(a.width) / width, float(a.height) / height);
        glUniform1i(glGetUniformLocation(copyProgram_, "encode"), encode);
        // Unit 31, where BindForWork puts the texture, so the units of the caller's draws keep
        // theirs.
        glUniform1i(glGetUniformLocation(copyProgram_, "source"), 31);
        BindForWork(At(glTextures_, from));
        UseGeometry(emptyGeometry_);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        // From here on, program, viewport and state return to the values kept in this class. The
        // frame buffer and the geometry stay changed; their copies know it, so the next draw binds
        // its own.
        glUseProgram(currentProgram_);
        glViewport(area_.x, area_.y, area_.width, area_.height);
        DoState(before, nullptr);
        if (scissorOn_) glEnable(GL_SCISSOR_TEST);
    }

    // Empties GL's error flags before a call whose outcome is to be judged. The limit of 16 keeps
    // the loop from running forever if the driver reports an error at each question.
    static void ClearErrors() {
        for (int i = 0; i < 16 && glGetError() != GL_NO_ERROR; i++) {
        }
    }

private:
    std::unique_ptr<GlContext> context_;  // first in, last out: everything below needs it
    // GL names by the index of the engine's id; 0 marks a slot with no object.
    std::vector<GLuint> glBuffers_, glPrograms_;
    std::vector<GLuint> texelViews_;  // of texel buffers, as textures
    std::vector<GlTexture> glTextures_;
    std::vector<GlGeometry> glGeometries_;
    // Frame buffers by colour id, depth id, level with the samples bit, and layer. They are made
    // when first needed and live until one of their textures is destroyed.
    std::map<std::tuple<uint32_t, uint32_t, int32_t, int32_t>, GLuint> frames_;
    std::array<TextureId, 32> unitTextures_{};
    std::vector<TextureId> images_;  // that a compute program may have written
    // The target as last asked for. GL may have another frame buffer bound until UseTarget runs.
    Target bound_;
    // The state that GL was last given through DoState.
    RenderState shown_;
    Rect area_;
    // drawFrame_ is what GL has bound for drawing at the moment, and boundFrame_ the frame buffer
    // that belongs to bound_. They part whenever something is resolved or copied.
    GLuint drawFrame_ = 0, boundFrame_ = 0, currentProgram_ = 0, currentGeometry_ = 0, emptyGeometry_ = 0,
           copyProgram_ = 0;
    // complete_ has a meaning only while checked_ is set, and a new target resets the latter.
    bool scissorOn_ = false, checked_ = false, complete_ = false;
    bool trying_ = false;     // a refusal is an answer, no error
    bool unsettled_ = false;  // some texture was drawn into that has samples or smaller levels
};

std::unique_ptr<Device> MakeGlDevice(std::unique_ptr<GlContext> context) {
    // The failure was logged where the context was made, so null is passed on without another
    // message.
    if (!context) return nullptr;
    return std::make_unique<GlDevice>(std::move(context));
}
}  // namespace

std::unique_ptr<Device> CreateHeadlessDevice() {
    return MakeGlDevice(GlContext::Headless());
}
std::unique_ptr<Device> CreateWindowDevice(const WindowOptions& options) {
    return MakeGlDevice(GlContext::InWindow(options));
}
}  // namespace engine::gpu
