/*
 * Tests shader files and the tables that feed them by drawing on a headless device and reading the
 * pixels back. Shader text goes into Add, which resolves includes through an in-memory file map,
 * so the files must be there first. Keywords pick a variant, and its values come from a list of
 * tables in which an earlier table beats a later one. Warnings from the log are gathered beside
 * the colours, so a test can compare both.
 */
#include <gtest/gtest.h>

#include <map>

#include "engine/base/log.h"
#include "engine/graphics/device/program.h"

namespace engine::gpu {

struct ShaderWarnings {
    std::string text;
    // The listener writes into this very object, so it must stay where it was made: a copy would
    // get no lines and would remove the same id a second time.
    int id = AddLogListener([this](const LogLine& line) {
        if (line.level != LogLevel::Info) text += line.text + "\n";
    });
    ~ShaderWarnings() { RemoveLogListener(id); }
};

class ShaderTest : public testing::Test {
protected:
    std::map<std::string, std::string> files;
    ShaderWarnings warnings;
    std::unique_ptr<Device> device = CreateHeadlessDevice();
    std::unique_ptr<Shaders> shaders;
    TextureId screen;

    void SetUp() override {
        ASSERT_TRUE(device);
        shaders = std::make_unique<Shaders>(
            *device,
            [this](const std::string& path) -> std::optional<std::string> {
                auto found = files.find(path);
                return found == files.end() ? std::nullopt : std::optional(found->second);
            },
            "include");
        screen = device->CreateTexture({.width = 4, .height = 4});
        device->SetTarget({screen});
    }
    void TearDown() override {
        EXPECT_EQ(device->counters.errors, 0u);
        shaders.reset();
    }
    /// Draws a full-screen pass and answers its colour.
    std::array<int, 4> Color(Shader* shader, Tables tables, const KeywordSet& keywords = {}, int32_t pass = 0) {
        // Cleared before the pass state is set, so channels that the colour mask shuts out read 0
        // afterwards.
        device->Clear({0, 0, 0, 0});
        shader->Get(pass, {}, keywords).Use(tables);
        device->SetState(shader->State(pass, tables));
        device->Draw({.count = 3});
        auto pixels = device->ReadPixels(screen);
        return {pixels[0], pixels[1], pixels[2], pixels[3]};
    }
};
using Four = std::array<int, 4>;

// The vertices need no buffer: ids 0, 1 and 2 give (-1,-1), (3,-1) and (-1,3), a triangle that
// reaches past the whole target. Keep "pass Main" on the tenth line, since the linker test looks
// for that number.
const char* const kPlainShader = R"(shader "Test/Plain"
tag RenderType Opaque
queue 2100
keywords RED BLUE
property _Color color 0 0 0 1
property _Value range 0 1 0.5
property _Cull float 0
property _Mask float 15

pass Main
cull [_Cull]
mask [_Mask]
depth off
write off
vertex
void main() { gl_Position = vec4(vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0, 0.0, 1.0); }
end
fragment
#include "paint.glsl"
out vec4 color;
void main() { color = Paint(); }
end
)";
// _Global is not among the shader's properties, so no default hides what the globals hold.
const char* const kPaint = R"(uniform vec4 _Color;
uniform float _Value;
uniform vec4 _Global;
vec4 Paint() {
    vec4 c = vec4(_Color.rgb, _Value);
#ifdef RED
    c.r = 1.0;
#endif
#ifdef BLUE
    c.b = _Global.x;
#endif
    return c;
}
)";

TEST_F(ShaderTest, ValuesComeFromTheFirstTableThatHasThem) {
    files["include/paint.glsl"] = kPaint;
    auto* shader = shaders->Add(kPlainShader, "test.shader");
    EXPECT_EQ(shader->file().queue, 2100);
    EXPECT_EQ(shader->file().Tag("RenderType").text(), "Opaque");
    EXPECT_EQ(shader->file().FindPass("Main"), 0);
    PropertyTable block, material, globals;
    auto draw = [&](const KeywordSet& keywords = {}) {
        return Color(shader, {&block, &material, &shader->defaults(), &globals}, keywords);
    };

    globals.SetFloat("_Value", 1);  // declared: the default hides the global
    // The default of 0.5 gives 0.5 * 255 = 127.5, stored as 128; had the global 1 won, it would be
    // 255.
    EXPECT_EQ(draw(), (Four{0, 0, 0, 128}));
    material.SetColor("_Color", {0.5f, 1, 0, 1});  // picked in sRGB, used linear
    // sRGB 0.5 is about 0.214 in linear light, and 0.214 * 255 rounds to 55. The ends 0 and 1 are
    // the same in both.
    EXPECT_EQ(draw(), (Four{55, 255, 0, 128}));
    block.SetFloat("_Value", 0);
    EXPECT_EQ(draw(), (Four{55, 255, 0, 0}));
    block.Clear();
    EXPECT_EQ(draw(), (Four{55, 255, 0, 128}));
    KeywordSet keywords;
    keywords.Set("BLUE", true);
    keywords.Set("UNHEARD_OF", true);  // not declared: no variant of its own
    globals.SetVector("_Global", {1, 0, 0, 0});
    EXPECT_EQ(draw(keywords), (Four{55, 255, 255, 128}));
    // One variant without keywords and one with BLUE.
    EXPECT_EQ(shader->compiled(), 2u);
    // Mask 1 lets red alone through, so the other channels keep the 0 of the clear.
    material.SetFloat("_Mask", 1);
    EXPECT_EQ(draw(keywords), (Four{55, 0, 0, 0}));
    material.SetFloat("_Cull", 99);  // scripts may set anything
    EXPECT_EQ(shader->State(0, {&material}).cull, Cull::Back);

    // Warm: nothing is sent when nothing changed.
    device->ResetCounters();
    draw(keywords);
    EXPECT_EQ(device->counters.uniforms, 0u);
    EXPECT_EQ(warnings.text, "");
}

TEST_F(ShaderTest, CompilerErrorsNameFileAndLineThroughIncludes) {
    files["include/paint.glsl"] = "#include \"deep.glsl\"\nvec4 Paint() { return missing; }\n";
    files["include/deep.glsl"] = "\n\nfloat Deep() { return nothing; }\n";
    auto* shader = shaders->Add(kPlainShader, "test.shader");
    EXPECT_EQ(Color(shader, {}), (Four{255, 0, 255, 255}));
    EXPECT_TRUE(shader->Get(0, {}, {}).IsStandIn());
    EXPECT_NE(warnings.text.find("include/deep.glsl:3: "), std::string::npos) << warnings.text;
    EXPECT_NE(warnings.text.find("include/paint.glsl:2: "), std::string::npos) << warnings.text;
    // Another broken variant says nothing more.
    auto before = warnings.text;
    KeywordSet red;
    red.Set("RED", true);
    EXPECT_EQ(Color(shader, {}, red), (Four{255, 0, 255, 255}));
    EXPECT_EQ(warnings.text, before);
}

TEST_F(ShaderTest, LinkerErrorsNameThePass) {
    // This compiles on its own, but the vertex stage writes no such value, so the fault comes up
    // only when both stages are joined.
    files["include/paint.glsl"] = "in vec3 unknown;\nvec4 Paint() { return vec4(unknown, 1.0); }\n";
    EXPECT_EQ(Color(shaders->Add(kPlainShader, "test.shader"), {}), (Four{255, 0, 255, 255}));
    EXPECT_NE(warnings.text.find("test.shader:10: linking"), std::string::npos) << warnings.text;
    EXPECT_NE(warnings.text.find("unknown"), std::string::npos) << "the linker's words";
    // The sum reads all 32 samplers, so none can be dropped as unused and their number is what
    // fails the link.
    std::string many, sum = "vec4 Paint() { vec4 c = vec4(0.0);\n";
    for (int i = 0; i < 32; i++) {
        many += "uniform sampler2D p" + std::to_string(i) + ";\n";
        sum += "c += texture(p" + std::to_string(i) + ", vec2(0.5));\n";
    }
    files["include/paint.glsl"] = many + sum + "return c; }\n";
    EXPECT_EQ(Color(shaders->Add(kPlainShader, "many.shader"), {}), (Four{255, 0, 255, 255}));
    EXPECT_NE(warnings.text.find("many.shader:10: linking"), std::string::npos) << warnings.text;
}

TEST_F(ShaderTest, FaultsOfTheFileAreNamed) {
    struct Case {
        const char *text, *fault;
    };
    const Case cases[] = {
        {"shader \"A\"\npass\nblend some one\nvertex\nend\nfragment\nend", "x.shader:3: \"blend\" takes zero, one"},
        {"shader \"A\"\npass\ncull [_Side]\n", "x.shader:3: no property \"_Side\""},
        {"shader \"A\"\npass\ndepht off\n", "x.shader:3: \"depht\" is not known in a pass (did you mean \"depth\"?)"},
        {"shader \"A\"\npass\nvertex\nvoid main() {}\n", "x.shader:3: this section has no \"end\""},
        {"shader \"A\"\nproperty _A float x\n", "x.shader:2: \"x\" is not a number"},
        {"shader \"A\"\npass\nvertex\n\n#include \"gone.glsl\"\nend\n", "x.shader:5: no file \"gone.glsl\""},
        {"shader \"A\"\npass\nvertex\n#include \"../secret\"\nend\n", "x.shader:4: no file \"../secret\""},
        {"pass\n", "x.shader: no line: shader"},
        {"", "x.shader: no usable pass"},
    };
    for (auto& c : cases) {
        warnings.text.clear();
        auto* shader = shaders->Add(c.text, "x.shader");
        EXPECT_NE(warnings.text.find(c.fault), std::string::npos) << c.text << "\ngave\n" << warnings.text;
        ASSERT_TRUE(shader);
        EXPECT_FALSE(shader->file().passes.empty());  // something can always be drawn
    }
    // Files that include each other end.
    files["a.part"] = "#include \"a.part\"\n";
    shaders->Add("shader \"B\"\n#include \"a.part\"\n", "b.shader");
    files["include/a.glsl"] = "#include \"a.glsl\"\nfloat one = 1.0;\n";
    warnings.text.clear();
    files["include/paint.glsl"] = std::string("#include \"a.glsl\"\n") + kPaint;
    EXPECT_EQ(Color(shaders->Add(kPlainShader, "test.shader"), {}), (Four{0, 0, 0, 0}));
    EXPECT_EQ(warnings.text, "");
}

TEST_F(ShaderTest, TexturesFallBackAndDescribeThemselves) {
    auto* shader = shaders->Add(R"(shader "T"
property _Main texture grey
pass
depth off
write off
cull off
vertex
void main() { gl_Position = vec4(vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0, 0.0, 1.0); }
end
fragment
uniform sampler2D _Main;
uniform vec4 _Main_TexelSize;
uniform sampler2D _Other;
out vec4 color;
void main() { color = vec4(texture(_Main, vec2(0.5)).r, _Main_TexelSize.z / 10.0, texture(_Other, vec2(0.5)).r, 1.0); }
end)",
                                "t.shader");
    PropertyTable material;
    // Grey reads as 128. The fallback is one texel wide, and 1 / 10 * 255 = 25.5 is stored as 26.
    // _Other is no property of the shader and gets white.
    EXPECT_EQ(Color(shader, {&material, &shader->defaults()}), (Four{128, 26, 255, 255}));
    const uint32_t black[4] = {};
    auto picture = device->CreateTexture({.width = 4, .height = 1}, black);
    material.SetTexture("_Main", picture);
    material.SetTexture("_Other", screen);  // the target itself is never read
    // The picture is 4 wide, so its size gives 4 / 10 * 255 = 102.
    EXPECT_EQ(Color(shader, {&material, &shader->defaults()}), (Four{0, 102, 255, 255}));
    // The material still holds the id of the destroyed texture; the draw must get by without a
    // warning or a device error.
    device->Destroy(picture);
    EXPECT_EQ(Color(shader, {&material, &shader->defaults()})[2], 255);
    EXPECT_EQ(warnings.text, "");
}

TEST(PropertyTable, KeepsShapesAndStamps) {
    PropertyTable a;
    std::vector<glm::vec4> list{{1, 2, 3, 4}, {5, 6, 7, 8}};
    a.SetVectors("_List", list);
    a.SetFloat("_One", 1);
    a.SetColor("_Tint", {0.5f, 0.5f, 0.5f, 1});
    // The stamp tells whether a table changed: setting an equal value keeps it, a copy shares it,
    // and a real change gives another.
    auto stamp = a.stamp();
    a.SetVectors("_List", list);
    a.SetFloat("_One", 1);
    EXPECT_EQ(a.stamp(), stamp);
    PropertyTable b = a;
    EXPECT_EQ(b.stamp(), stamp);
    list.push_back({});
    b.SetVectors("_List", list);
    EXPECT_NE(b.stamp(), stamp);
    EXPECT_EQ(a.GetVectors("_List").size(), 2u);
    EXPECT_EQ(a.GetVector("_Tint").x, 0.5f);  // as it was set
    b.SetTexture("_One", {7});                // a name may change its kind
    // The texture took the place of the float, so the caller's fallback 9 comes back.
    EXPECT_EQ(b.GetFloat("_One", 9), 9);
    b.Remove("_List");
    EXPECT_FALSE(b.Has("_List"));
    EXPECT_EQ(b.GetTexture("_One").value, 7u);
    for (int i = 0; i < 100; i++) a.SetFloat(Name{"_Number" + std::to_string(i)}, float(i));
    for (int i = 0; i < 100; i++) EXPECT_EQ(a.GetFloat(Name{"_Number" + std::to_string(i)}), float(i));
    a.SetFloat(Name{}, 3);
    EXPECT_FALSE(a.Has(Name{}));
}
}  // namespace engine::gpu
