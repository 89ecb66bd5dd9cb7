#pragma once
#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

/// The plain records of the graphics device: formats, descriptions, fixed state, draw calls.
/// The numbers of `Blend`, `Compare`, `StencilOp` and `Cull` are the ones that materials and scripts store.
namespace engine::gpu {

/// Names a resource of one device. A destroyed resource's id reads as missing for ever; 0 is "none".
template <class Tag>
struct Id {
    uint32_t value = 0;
    explicit operator bool() const { return value != 0; }
    auto operator<=>(const Id&) const = default;
};
using BufferId = Id<struct BufferTag>;
using TextureId = Id<struct TextureTag>;
using GeometryId = Id<struct GeometryTag>;
using ProgramId = Id<struct ProgramTag>;

enum class Format : uint8_t {
    None,
    R8,
    RG8,
    RGBA8,
    SRGB8_A8,
    RGB565,
    RGB10_A2,
    R16,
    R16F,
    RG16F,
    RGBA16F,
    R11G11B10F,
    R32F,
    RGBA32F,
    D16,
    D24,
    D32F,
    D24S8,
    D32FS8,
};
const char* NameOf(Format format);
bool IsDepth(Format format);
bool HasStencil(Format format);
bool IsFloat(Format format);
/// Bytes of one pixel as `CreateTexture` and `UpdateTexture` take it (R11G11B10F is taken as four-byte packed pixels).
uint32_t PixelSize(Format format);

enum class TextureKind : uint8_t { Flat, Array, Cube, Volume };
enum class Filter : uint8_t { Point, Bilinear, Trilinear };
enum class Wrap : uint8_t { Repeat, Clamp, Mirror };

struct TextureDesc {
    int32_t width = 1;
    int32_t height = 1;
    int32_t layers = 1;  // of an array or a volume; a cube has six of its own
    TextureKind kind = TextureKind::Flat;
    Format format = Format::RGBA8;
    int32_t levels = 1;   // 0: the whole chain of mipmaps
    int32_t samples = 1;  // above 1: a target only; resolved when it is next read
    Filter filter = Filter::Bilinear;
    Wrap wrap = Wrap::Clamp;
    bool compare = false;  // depth formats: a shader reads the result of "reference <= depth"
    std::string name;      // for traces and messages
    bool operator==(const TextureDesc&) const = default;
};

/// Pixels from the bottom left corner.
struct Rect {
    int32_t x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Rect&) const = default;
};
struct TextureRegion {
    Rect rect;
    int32_t layer = 0;  // the face of a cube: +x, -x, +y, -y, +z, -z
    int32_t level = 0;
};

enum class BufferKind : uint8_t { Vertex, Index, Storage, Indirect, Texel };
struct BufferDesc {
    BufferKind kind = BufferKind::Vertex;
    size_t size = 0;
    bool dynamic = false;  // rewritten often
    std::string name;
};

/// Where vertex data arrive in every shader; `include/engine.glsl` declares the same numbers.
enum class Semantic : uint8_t {
    Position,
    Normal,
    Tangent,
    Color,
    Uv0,
    Uv1,
    Uv2,
    Uv3,
    BoneIndices,
    BoneWeights,
    Custom0,
    Custom1
};
/// Byte and Short are unsigned; a Direction has all four parts in four bytes: three of ten bits and one of two, -1
/// to 1.
enum class Scalar : uint8_t { Float, Half, Byte, ByteNormal, Short, ShortNormal, UInt, Direction };
struct Attribute {
    Semantic semantic = Semantic::Position;
    uint8_t count = 3;
    Scalar scalar = Scalar::Float;
    uint16_t offset = 0;
    uint8_t stream = 0;  // index into GeometryDesc::streams
};
struct Stream {
    BufferId buffer;
    uint32_t stride = 0;
    bool perInstance = false;
};
struct GeometryDesc {
    std::vector<Attribute> attributes;  // missing ones read as 0, 0, 0, 1; a missing colour as white
    std::vector<Stream> streams;
    BufferId indices;          // none: vertices are drawn in order
    bool wideIndices = false;  // 32 bits instead of 16
    std::string name;
};

enum class Topology : uint8_t { Triangles, TriangleStrip, Lines, LineStrip, Points };
struct DrawCall {
    GeometryId geometry;  // none: the shader makes its vertices from gl_VertexID
    uint32_t first = 0;
    uint32_t count = 0;
    int32_t baseVertex = 0;
    uint32_t instances = 1;
    Topology topology = Topology::Triangles;
};
/// One record of an indirect buffer for a geometry with indices.
struct IndirectDraw {
    uint32_t count = 0, instances = 0, first = 0;
    int32_t baseVertex = 0;
    uint32_t reserved = 0;
};

enum class Blend : uint8_t {
    Zero = 0,
    One = 1,
    TargetColor = 2,
    SourceColor = 3,
    OneMinusTargetColor = 4,
    SourceAlpha = 5,
    OneMinusSourceColor = 6,
    TargetAlpha = 7,
    OneMinusTargetAlpha = 8,
    SourceAlphaSaturate = 9,
    OneMinusSourceAlpha = 10,
};
enum class BlendOp : uint8_t { Add, Subtract, ReverseSubtract, Min, Max };
enum class Compare : uint8_t { Off, Never, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
enum class StencilOp : uint8_t {
    Keep,
    Zero,
    Replace,
    IncrementClamp,
    DecrementClamp,
    Invert,
    IncrementWrap,
    DecrementWrap
};
enum class Cull : uint8_t { Off, Front, Back };

struct StencilState {
    Compare compare = Compare::Always;
    uint8_t reference = 0;
    uint8_t readMask = 255;
    uint8_t writeMask = 255;
    StencilOp pass = StencilOp::Keep;
    StencilOp fail = StencilOp::Keep;
    StencilOp depthFail = StencilOp::Keep;
    bool operator==(const StencilState&) const = default;
};
/// Fixed state of a draw. Source One with target Zero is "no blending".
struct RenderState {
    Blend source = Blend::One, target = Blend::Zero;
    Blend sourceAlpha = Blend::One, targetAlpha = Blend::Zero;
    BlendOp op = BlendOp::Add, opAlpha = BlendOp::Add;
    Compare depth = Compare::LessEqual;  // Off and Always both pass; depth is still written when `depthWrite` is on
    bool depthWrite = true;
    Cull cull = Cull::Back;
    uint8_t colorMask = 15;  // red 1, green 2, blue 4, alpha 8
    float slopeBias = 0, depthBias = 0;
    StencilState stencil;
    void SetBlend(Blend from, Blend to) { source = sourceAlpha = from, target = targetAlpha = to; }
    bool operator==(const RenderState&) const = default;
};

enum class UniformType : uint8_t {
    Float,
    Vec2,
    Vec3,
    Vec4,
    Int,
    IVec2,
    IVec3,
    IVec4,
    UInt,
    Mat3,
    Mat4,
    Sampler,
    Image,
    Other
};
uint32_t SizeOf(UniformType type);  // bytes of one element; a sampler has none
struct Uniform {
    std::string name;  // of an array without "[0]"
    UniformType type = UniformType::Float;
    int32_t location = -1;
    int32_t count = 1;
    int32_t unit = -1;  // samplers and images: where they read, fixed at link time
    TextureKind kind = TextureKind::Flat;
    bool compare = false;  // a shadow sampler
};
struct Block {
    std::string name;
    int32_t slot = 0;
    int32_t size = 0;
    bool storage = false;
};
struct ProgramInfo {
    std::vector<Uniform> uniforms;
    std::vector<Block> blocks;
};
struct ProgramSource {
    std::string name;  // for traces and messages
    std::string vertex, fragment;
    std::string compute;  // alone
};

struct Target {
    TextureId color;
    TextureId depth;
    int32_t level = 0;  // of the colour texture
    int32_t layer = 0;
    bool operator==(const Target&) const = default;
};

struct Capabilities {
    std::string name;
    int32_t maxTextureSize = 2048;
    int32_t maxSamples = 1;
    /// Of trilinear textures; 1 where there is none, and on renderers without a graphics card, where it takes longer
    /// than all the rest of a frame.
    float maxAnisotropy = 1;
    int32_t maxTexels = 65536;  // of a texel buffer, four floats each
    /// Whether numbers of half precision, "HALF" in shaders, take less time; renderers without a graphics card convert
    /// each.
    bool halfPrecision = true;
    /// Whether a shader can ask for the depth that its pixel has so far in the target that is drawn into; see
    /// behind.glsl. Most phones' chips can: they hold it on the spot.
    bool targetDepth = false;
    bool compute = true, instancing = true, indirect = true, vertexStorage = true;
};

/// What was really sent to the driver since `ResetCounters`.
struct Counters {
    uint64_t draws = 0, instances = 0, triangles = 0, dispatches = 0, clears = 0, blits = 0;
    uint64_t programs = 0, states = 0, textures = 0, targets = 0, uniforms = 0;
    uint64_t uploaded = 0;  // bytes
    uint64_t errors = 0;    // complaints of the driver
};
}  // namespace engine::gpu
