#pragma once
#include <functional>
#include <optional>

#include "engine/graphics/device/property_table.h"

/// The readable source of a shader: what it is called, what a material can set, and its passes.
///
///     shader "Unlit/Tinted"
///     tag RenderType Transparent
///     queue 3000                              // 2000 when left out
///     keywords SOFT_EDGE ALPHA_TEST_ON        // each makes variants with #define SOFT_EDGE 1
///     instancing                              // may be drawn with ENG_INSTANCED
///     property _MainTex texture white         // white, black, grey, normal; texture, cube, array, volume
///     property _Color color 1 1 1 1           // sRGB; also: vector, float, int
///     property _Cutoff range 0 1 0.5          // least, most, default
///     property _SrcBlend float 5
///     own _Color _Cutoff                      // may differ between the objects of one draw
///
///     shared                                  // goes before both stages of every pass that follows
///     #include "engine.glsl"
///     end
///
///     pass UniversalForward                   // its tag; none is fine
///     blend [_SrcBlend] one                   // a name, a number, or a material's property in brackets
///     depth lessequal
///     write off
///     cull [_Cull]
///     mask rgb
///     bias 1 1                                // slope, constant
///     lines [_OutlineWidth]                   // it only draws lines, so many metres wide: left out where none is seen
///     stencil compare [_StencilComp]          // compare, reference, read, write, pass, fail, depthfail
///     keywords SOFT_EDGE                      // only these matter here; all of the shader's when left out
///     vertex
///     void main() { gl_Position = ToClip(aPosition); }
///     end
///     fragment
///     out vec4 color;
///     void main() { color = vec4(1.0); }
///     end
///
/// `#include "name"` between these lines puts in the lines of another file: properties or passes that shaders share.
/// What is `own` is declared in the code as ever, alone on its line: `uniform vec4 _Color;`. Renderers that set nothing
/// else of their own stay together in one draw, where each object's record holds its values; arrays in the values of an
/// instanced draw have one element for each instance.
/// `//` starts a remark. Code is GLSL ES 3.20 without the #version line; `#include "name"` looks beside the file, then
/// in the include folder, and takes each file once a stage. A pass with one `compute` section is a compute program.
namespace engine::gpu {

/// Answers a file's text, or nothing. Paths are as the shader's own path is written.
using TextReader = std::function<std::optional<std::string>(const std::string& path)>;
TextReader ReadFromDisk();

struct ShaderProperty {
    enum class Kind : uint8_t { Float, Range, Int, Color, Vector, Texture };
    Name name;
    Kind kind = Kind::Float;
    TextureKind textureKind = TextureKind::Flat;
    float least = 0, most = 0;  // of a range
    glm::vec4 value{};          // default
    std::string texture;        // default: "white", "black", "grey" or "normal"
};

/// A number of the fixed state, or the float property that holds it.
struct StateNumber {
    float number = 0;
    Name property;
};

struct ShaderCode {
    std::string text;  // with #line directives that name the file by its index
    bool empty() const { return text.empty(); }
};

struct ShaderPass {
    Name tag;
    uint32_t file = 0, line = 0;  // where it starts
    StateNumber source{1}, target{0}, sourceAlpha{1}, targetAlpha{0}, op, opAlpha;
    StateNumber depth{4}, write{1}, cull{2}, mask{15}, slopeBias, depthBias;
    StateNumber lines{-1};  // below 0: it draws more than lines
    StateNumber stencilCompare{8}, stencilReference, stencilRead{255}, stencilWrite{255};
    StateNumber stencilPass, stencilFail, stencilDepthFail;
    std::vector<Name> keywords;
    ShaderCode vertex, fragment, compute;
};

/// They travel from the vertices to the pixels, where there is room for few.
inline constexpr size_t kMostOwn = 8;

struct ShaderFile {
    std::string name;
    std::string path;
    std::vector<ShaderProperty> properties;
    std::vector<std::pair<Name, Name>> tags;
    int32_t queue = 2000;
    std::vector<Name> keywords;
    std::vector<Name> own;
    bool instancing = false;
    std::vector<ShaderPass> passes;  // in index order
    std::vector<std::string> files;  // this file and what it includes

    const ShaderProperty* Property(Name name) const;
    Name Tag(Name name) const;
    /// Its place among what is `own`; -1 for all others.
    int32_t OwnPlace(Name name) const;
    /// The first pass with this tag; -1 when there is none.
    int32_t FindPass(Name tag) const;
};

/// Every fault found, one line each with file and line; the shader has what could be read. No passes: unusable.
struct ShaderReading {
    ShaderFile shader;
    std::vector<std::string> faults;
};
ShaderReading ReadShader(const std::string& text, const std::string& path, const TextReader& reader,
                         const std::string& includeFolder);

/// Puts the file's name and line in front of what a compiler said: "3:12(5): error" -> "fog.glsl:12: error".
std::string ExplainErrors(const ShaderFile& shader, const std::string& compilerText);
}  // namespace engine::gpu
