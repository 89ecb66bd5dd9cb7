#pragma once
#include <array>
#include <initializer_list>
#include <map>
#include <memory>
#include <span>
#include <tuple>

#include "engine/graphics/device/device.h"
#include "engine/graphics/device/shader_file.h"

/// Compiled shaders: variants made when they are first asked for and kept, and values that flow into them by name.
///
/// Values come from tables in order, the first that has a name wins: a renderer's own block, its material, the shader's
/// defaults, the globals. So a declared property never sees a global. Uniforms whose names start with "obj_" belong to
/// the drawn object and are set with `Program::Set`. "NAME_TexelSize" (1/w, 1/h, w, h) and "NAME_ST" (1, 1, 0, 0) of a
/// texture fill themselves when they aren't set. A shader that doesn't compile draws in magenta and gives one warning
/// with file and line. Lifetimes: `Shaders` owns all; it must go before its device. Pointers to shaders and programs
/// hold as long as it does. Threads: the device's.
///
///     gpu::Shaders shaders(*device);
///     shaders.AddFolder("base/shader");
///     auto* shader = shaders.Find("Unlit/Text");
///     auto& program = shader->Get(0, globalKeywords, materialKeywords);
///     program.Use({&material, &shader->defaults(), &globals});
///     device->SetState(shader->State(0, {&material, &shader->defaults()}));
///     device->Draw({.geometry = quad, .count = 6});
namespace engine::gpu {

class Shaders;
using Tables = std::initializer_list<const PropertyTable*>;  // null entries are passed over

class Program {
public:
    ProgramId id() const { return program_; }
    bool IsStandIn() const { return fallback_; }
    /// Makes it the current program and sends what changed since it was used last.
    void Use(Tables tables);
    /// For "obj_" values; false when the program doesn't read this one.
    bool Set(Name name, const float* values, size_t count);
    bool Set(Name name, const glm::mat4& value) { return Set(name, &value[0].x, 16); }
    bool Set(Name name, const glm::vec4& value) { return Set(name, &value.x, 4); }
    bool Reads(Name name) const;

    /// For who draws thousands of objects: places of the values that each of them sets; -1 where the program reads
    /// none.
    struct ObjectValues {
        int32_t toWorld = -1, lightmapST = -1, probe = -1, occlusion = -1, lightIndices = -1;
        int32_t record = -1, pose = -1;  // whole numbers
    };
    const ObjectValues& ofObject() const { return objectValues_; }
    /// As many numbers as the value has; nothing for -1.
    void SetAt(int32_t place, const float* values) { SendAt(place, values); }
    void SetAt(int32_t place, const int32_t* values) { SendAt(place, values); }

private:
    friend class Shader;
    struct Slot {
        Name name;
        Uniform uniform;
        uint32_t start = 0, size = 0;  // last value sent, in `sent`
        bool known = false;            // `sent` holds it
        bool ofObject = false;
        int32_t texelsOf = -1;  // slot of the texture that this describes
        TextureId texture;
    };
    Program(Shaders& owner, ProgramId program, bool fallback);
    void Fill(Tables tables);
    void Send(Slot& slot, const float* values, uint32_t width, uint32_t count);
    void SendAt(int32_t place, const void* values);
    void Bind(Slot& slot);

    Shaders& owner_;
    ProgramId program_;
    bool fallback_;
    std::vector<Slot> slots_;
    ObjectValues objectValues_;
    std::vector<std::pair<Name, Block>> blocks_;
    std::vector<BufferId> blockBuffers_;
    std::vector<uint32_t> sent_, work_;
    std::array<uint64_t, 6> stamps_{};
    bool filled_ = false;
};

/// How the vertex stage gets its objects; shaders see ENG_INSTANCED, ENG_SKINNED and ENG_INDIRECT. An indirect draw
/// brings no matrices: its shader places the instances from buffers of its own.
enum DrawKind : uint8_t { kPlain = 0, kInstanced = 1, kSkinned = 2, kIndirect = 4 };
/// An object's record in an instanced draw, rows of four floats in the texel buffer "eng_Records": its matrix row by
/// row, obj_LightmapST, obj_LightIndices, the first row of its pose in "eng_Poses", then what its shader calls `own`.
/// "obj_Record" holds the first record's first row and the number of rows of each.
inline constexpr uint32_t kRecordRows = 6;
/// Beside the kind: how many lights but the main one shine on the object, 0 to 4; shaders that light see ENG_LIGHTS.
constexpr uint8_t LightsOnObject(int32_t count) {
    return uint8_t(count << 4);
}
/// In place of a count: a general program, which looks how many there are. Shaders see ENG_ANY_LIGHTS, too.
inline constexpr uint8_t kAnyLights = 5 << 4;

class Shader {
public:
    const ShaderFile& file() const { return source_; }
    const std::string& name() const { return source_.name; }
    const PropertyTable& defaults() const { return values_; }
    /// Pass by index; keywords that the pass doesn't know make no difference. Rather than compile one while somebody
    /// plays, it answers a general program that is there and draws the same: for any number of lights, and with moving
    /// shadows.
    Program& Get(int32_t pass, const KeywordSet& global, const KeywordSet& material, uint8_t kind = kPlain);
    /// The pass's fixed state, its open numbers read from the tables.
    RenderState State(int32_t pass, Tables tables) const;
    /// How wide the lines are that a pass draws, in metres; below 0 when it draws more than lines.
    float LineWidth(int32_t pass, Tables tables) const;
    /// Whether `State` depends on the tables.
    bool HasOpenState(int32_t pass) const;
    /// Whether the text of a pass has this name.
    bool Names(std::string_view name) const;
    size_t compiled() const { return programs_.size(); }
    /// Enough to `Get` a compiled program again.
    struct Variant {
        int32_t pass = 0;
        uint8_t kind = kPlain;
        std::vector<Name> keywords;
    };
    std::vector<Variant> Compiled() const;
    bool IsStandIn() const { return fallback_; }

private:
    friend class Shaders;
    using Key = std::tuple<int32_t, uint64_t, uint8_t>;  // pass, its keywords, kind
    /// A pass's keywords that have to do with light, as bits.
    struct LightKeywords {
        uint64_t shadows = 0, ofShadows = 0, moving = 0, lights = 0, vertexLights = 0;
    };
    Shader(Shaders& owner, ShaderFile file, bool fallback);
    float Number(const StateNumber& number, Tables tables) const;
    ProgramId Compile(const ShaderPass& pass, uint64_t variant, uint8_t kind, bool& broken);

    Shaders& owner_;
    ShaderFile source_;
    PropertyTable values_;
    bool fallback_ = false, warned_ = false;
    mutable std::map<std::string, bool, std::less<>> named_;  // what was asked for
    std::vector<LightKeywords> light_;                        // of each pass
    std::map<Key, std::unique_ptr<Program>> programs_;
    std::map<Key, Program*> answers_;  // what `Get` has found for each: its own program, or a general one
};

class Shaders {
public:
    explicit Shaders(Device& device, TextReader reader = ReadFromDisk(),
                     std::string includeFolder = "base/shader/include");
    ~Shaders();

    /// Reads one shader; its faults are logged. A later one of the same name takes the earlier one's place.
    Shader* Add(const std::string& text, const std::string& path);
    /// The same with other places for what it includes.
    Shader* Add(const std::string& text, const std::string& path, const TextReader& files, const std::string& includes);
    Shader* AddFile(const std::string& path);
    /// Every .shader file below the folder, in order of name.
    size_t AddFolder(const std::string& folder);
    Shader* Find(std::string_view name) const;
    /// The magenta shader, for materials whose own is missing.
    Shader* Fallback() const { return fallback_.get(); }
    std::vector<std::string> Names() const;

    /// "white", "black", "grey", "normal" in the kind that a sampler wants.
    TextureId Plain(TextureKind kind, std::string_view color = "white", bool compare = false);
    Device& device;

private:
    friend class Shader;
    friend class Program;
    TextReader reader_;
    std::string includeFolder_;
    std::vector<std::unique_ptr<Shader>> all_;
    std::map<std::string, Shader*, std::less<>> byName_;
    std::unique_ptr<Shader> fallback_;
    std::map<std::tuple<TextureKind, std::string, bool>, TextureId, std::less<>> plain_;
    BufferId nothing_;
};
}  // namespace engine::gpu
