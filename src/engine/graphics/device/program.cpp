/*
 * Turns shader files into programs, picks the variant a draw needs and feeds it values. Shaders
 * owns the shaders, the plain textures and the buffer of zeros; a Shader owns its programs and
 * compiles one when Get finds none that fits. Program::Use takes property tables in order of
 * precedence and leaves the uniforms named obj_ to SendAt and Set. A Program keeps a copy of what
 * it has sent, so that unchanged values don't go to the device again. A drawing shader that can't
 * be read or compiled shows magenta instead.
 */
#include "engine/graphics/device/program.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <set>

#include "engine/base/log.h"

namespace engine::gpu {
namespace {

const char* const kHeader = R"(#version 320 es
precision highp float;
precision highp int;
precision highp sampler2D;
precision highp sampler2DShadow;
precision highp sampler2DArray;
precision highp sampler2DArrayShadow;
precision highp samplerCube;
precision highp sampler3D;
precision highp image2D;
precision highp samplerBuffer;
)";

const char* const kMagentaVertex = R"(
layout(location = 0) in vec3 position;
uniform mat4 eng_ViewProjection;
uniform mat4 obj_ObjectToWorld;
void main() { gl_Position = eng_ViewProjection * obj_ObjectToWorld * vec4(position, 1.0); }
)";
// Makes one triangle larger than the screen without a vertex buffer: vertices 0, 1 and 2 land at
// (-1, -1), (3, -1) and (-1, 3).
const char* const kFullScreenVertex = R"(
void main() { gl_Position = vec4(vec2((gl_VertexID << 1) & 2, gl_VertexID & 2) * 2.0 - 1.0, 0.0, 1.0); }
)";
const char* const kMagentaFragment = R"(
out vec4 color;
void main() { color = vec4(1.0, 0.0, 1.0, 1.0); }
)";

ShaderFile MagentaFile() {
    ShaderFile file;
    file.name = "stand-in";
    file.files = {"stand-in"};
    file.instancing = false;
    ShaderPass pass;
    pass.tag = Name{"UniversalForward"};
    pass.vertex.text = kMagentaVertex;
    pass.fragment.text = kMagentaFragment;
    pass.cull = {0};
    file.passes.push_back(pass);
    return file;
}

// The earlier table wins, and null tables are skipped. The table comes back through `where`
// because an entry's values can only be read from the table that holds it; `where` stays untouched
// when nothing is found.
const PropertyTable::Entry* FirstWith(Tables tables, Name name, const PropertyTable*& where) {
    for (auto* table : tables) {
        if (!table) continue;
        if (auto* entry = table->Find(name)) {
            where = table;
            return entry;
        }
    }
    return nullptr;
}
}  // namespace

// --- Program ---------------------------------------------------------------------------------------------------------

Program::Program(Shaders& o, ProgramId p, bool magenta) : owner_(o), program_(p), fallback_(magenta) {
    auto* info = owner_.device.Describe(program_);
    // A program that wasn't created has no slots and no blocks, so the methods below find nothing
    // to send.
    if (!info) return;
    uint32_t size = 0, most = 0;
    for (auto& uniform : info->uniforms) {
        if (uniform.type == UniformType::Other) continue;
        Slot slot;
        slot.name = Name{uniform.name};
        slot.uniform = uniform;
        slot.ofObject = uniform.name.starts_with("obj_");
        slot.start = size;
        // Counted in words of 4 bytes: an array of 8 vec4 takes 32. The start is the slot's place
        // in sent_, where the slots lie one after another.
        slot.size = SizeOf(uniform.type) / 4 * uint32_t(uniform.count);
        size += slot.size;
        most = std::max(most, slot.size);
        slots_.push_back(std::move(slot));
    }
    sent_.resize(size);
    // Send builds one uniform at a time here, so the largest one sets the length.
    work_.resize(most);
    // Finds the uniforms of single objects once, so that SendAt reaches them by index instead of
    // by name. The type is checked as well, because SendAt copies the values without converting
    // them.
    for (auto [name, place] : {std::pair("obj_ObjectToWorld", &objectValues_.toWorld),
                               {"obj_LightmapST", &objectValues_.lightmapST},
                               {"obj_Probe", &objectValues_.probe},
                               {"obj_OcclusionProbe", &objectValues_.occlusion},
                               {"obj_LightIndices", &objectValues_.lightIndices},
                               {"obj_Record", &objectValues_.record},
                               {"obj_Pose", &objectValues_.pose}}) {
        for (size_t i = 0; i < slots_.size(); i++) {
            auto type = slots_[i].uniform.type;
            if (slots_[i].name == Name{name} && (type <= UniformType::IVec2 || type == UniformType::Mat4))
                *place = int32_t(i);
        }
    }
    for (auto& slot : slots_) {
        auto& text = slot.name.text();
        // The ending has 10 letters: _MainTex_TexelSize is tied to the slot _MainTex, and Fill
        // takes the size from the texture found there.
        if (!text.ends_with("_TexelSize")) continue;
        Name of{std::string_view(text).substr(0, text.size() - 10)};
        for (size_t i = 0; i < slots_.size(); i++) {
            if (slots_[i].name == of) slot.texelsOf = int32_t(i);
        }
    }
    for (auto& block : info->blocks) {
        if (block.storage) blocks_.emplace_back(block.name, block);
    }
    // Runs parallel to blocks_; Fill and Use go through both with the same index.
    blockBuffers_.resize(blocks_.size());
}

bool Program::Reads(Name name) const {
    for (auto& slot : slots_) {
        if (slot.name == name) return true;
    }
    return false;
}

/// Brings values into the uniform's shape and sends them unless the program has them already.
void Program::Send(Slot& slot, const float* values, uint32_t width, uint32_t count) {
    auto type = slot.uniform.type;
    uint32_t parts = SizeOf(type) / 4;
    // Values beyond the array's length are dropped, which also keeps the writes inside work_.
    count = std::min(count, uint32_t(slot.uniform.count));
    if (count == 0 || parts == 0) return;
    uint32_t* out = work_.data();
    for (uint32_t element = 0; element < count; element++) {
        const float* from = values + size_t(element) * width;
        for (uint32_t i = 0; i < parts; i++, out++) {
            // A 3 x 3 matrix takes the upper left part of a 4 x 4 one.
            uint32_t source = type == UniformType::Mat3 && width == 16 ? i / 3 * 4 + i % 3 : i;
            // Missing parts become 0: three floats sent to a vec4 leave w at 0. For a 3 x 3 matrix
            // out of a 4 x 4 one, part 3 reads float 4, the start of the second column.
            float value = source < width ? from[source] : 0;
            if (type >= UniformType::Int && type <= UniformType::UInt) {
                // Limited first, since converting a float that doesn't fit into an int is
                // undefined.
                int32_t whole = int32_t(std::clamp(value, -2147483000.f, 2147483000.f));
                std::memcpy(out, &whole, 4);
            } else {
                std::memcpy(out, &value, 4);
            }
        }
    }
    uint32_t size = count * parts;
    // Compares just the elements given; the rest of a longer array keeps what it had.
    if (slot.known && std::memcmp(&sent_[slot.start], work_.data(), size * 4) == 0) return;
    std::memcpy(&sent_[slot.start], work_.data(), size * 4);
    // The copy holds for the whole uniform only after a send of full length. An array of 8 that
    // has so far got 4 elements is sent again each time, even with equal values.
    slot.known = slot.known || count == uint32_t(slot.uniform.count);
    owner_.device.SetUniform(program_, slot.uniform, work_.data(), int32_t(count));
}

void Program::Fill(Tables tables) {
    auto& device = owner_.device;
    // Textures come first, in a loop of their own, because the texel sizes below read the texture
    // of another slot, which may stand later in the list.
    for (auto& slot : slots_) {
        if (slot.uniform.type != UniformType::Sampler && slot.uniform.type != UniformType::Image) continue;
        slot.texture = {};
        for (auto* table : tables) {
            if (!table) continue;
            auto texture = table->GetTexture(slot.name);
            // A table that names a texture the device doesn't know is passed over, and the next
            // table gets its turn.
            if (!device.Describe(texture)) continue;
            slot.texture = texture;
            break;
        }
    }
    static constexpr float kNothing[16] = {};
    for (auto& slot : slots_) {
        // Values of objects change between draws that share the same tables, so they are not
        // filled from here.
        if (slot.ofObject || slot.uniform.type == UniformType::Sampler || slot.uniform.type == UniformType::Image)
            continue;
        const PropertyTable* table = nullptr;
        auto* entry = FirstWith(tables, slot.name, table);
        // An entry of width 0 has no numbers to send and counts as absent here.
        if (entry && entry->width) {
            Send(slot, table->Values(*entry), entry->width, entry->count);
        } else if (slot.texelsOf >= 0) {
            auto* desc = device.Describe(slots_[size_t(slot.texelsOf)].texture);
            float width = desc ? float(desc->width) : 1, height = desc ? float(desc->height) : 1;
            // A texture of 256 x 128 gives 1/256, 1/128, 256, 128. Without a texture the size is
            // taken as 1 x 1, which avoids a division by 0.
            const float texels[] = {1 / width, 1 / height, width, height};
            Send(slot, texels, 4, 1);
        } else if (slot.name.text().ends_with("_ST")) {
            static constexpr float whole[] = {1, 1, 0, 0};
            Send(slot, whole, 4, 1);
        } else {
            // Only the first element of an array goes back to 0: its length comes with the values.
            Send(slot, kNothing, 16, 1);
        }
    }
    for (size_t i = 0; i < blocks_.size(); i++) {
        // Emptied first, so that a buffer from the last tables doesn't stay when the new ones have
        // none; Use then puts the buffer of zeros there.
        blockBuffers_[i] = {};
        for (auto* table : tables) {
            if (table && device.Describe(table->GetBuffer(blocks_[i].first))) {
                blockBuffers_[i] = table->GetBuffer(blocks_[i].first);
                break;
            }
        }
    }
}

void Program::Bind(Slot& slot) {
    auto& device = owner_.device;
    auto texture = slot.texture;
    auto* desc = device.Describe(texture);
    if (slot.uniform.type == UniformType::Image) return device.SetImage(slot.uniform.unit, texture);
    // What is drawn into can't be read at the same time, and a sampler takes its own kind only.
    auto& target = device.CurrentTarget();
    if (desc && desc->kind != slot.uniform.kind) {
        static const char* const kinds[] = {"a flat picture", "an array", "a cube", "a volume"};
        device.Complain(Print("\"{}\" is {}, but the shader wants {} at {}; white stands in", desc->name,
                              kinds[size_t(desc->kind)], kinds[size_t(slot.uniform.kind)], slot.name.text()));
    }
    // A shadow sampler also needs a depth format. Whatever fails one of these tests is replaced by
    // a plain white texture of the kind the shader declares.
    bool fits = desc && desc->kind == slot.uniform.kind && texture != target.color && texture != target.depth &&
                (!slot.uniform.compare || IsDepth(desc->format));
    if (!fits)
        texture = owner_.Plain(slot.uniform.kind, "white", slot.uniform.compare);
    else if (IsDepth(desc->format))
        device.SetCompare(texture, slot.uniform.compare);
    device.SetTexture(slot.uniform.unit, texture);
}

void Program::Use(Tables tables) {
    owner_.device.SetProgram(program_);
    std::array<uint64_t, 6> now{};
    // The stamps are kept in an array of fixed length, so a draw can have six tables at most.
    ENSURE(tables.size() <= now.size(), "{} property tables", tables.size());
    size_t i = 0;
    for (auto* table : tables) now[i++] = table ? table->stamp() : 0;
    // A null table counts as stamp 0. Fill, the costly part with its lookups by name, runs only
    // when the stamps differ from those of the last call or at the first call.
    if (!filled_ || now != stamps_) {
        stamps_ = now;
        filled_ = true;
        Fill(tables);
    }
    // Done even when the tables are unchanged: the units belong to the device, where another
    // program may have bound its own textures, and Bind has to test against the target of this
    // moment.
    for (auto& slot : slots_) {
        if (slot.uniform.type == UniformType::Sampler || slot.uniform.type == UniformType::Image) Bind(slot);
    }
    for (size_t b = 0; b < blocks_.size(); b++) {
        // An empty buffer is better than the last program's.
        auto& nothing = owner_.nothing_;
        // Created when it is first needed and shared by the programs of this owner, which destroys
        // it at its end.
        if (!blockBuffers_[b] && !nothing) {
            const uint8_t zeros[256] = {};
            nothing = owner_.device.CreateBuffer({BufferKind::Storage, sizeof zeros, false, "nothing"}, zeros);
        }
        owner_.device.SetStorageBuffer(blocks_[b].second.slot, blockBuffers_[b] ? blockBuffers_[b] : nothing);
    }
}

void Program::SendAt(int32_t place, const void* values) {
    // A negative place means that the program lacks the uniform. The values must already have the
    // uniform's shape and fill it completely, as slot.size words are read.
    if (place < 0) return;
    auto& slot = slots_[size_t(place)];
    if (slot.known && std::memcmp(&sent_[slot.start], values, slot.size * 4) == 0) return;
    std::memcpy(&sent_[slot.start], values, slot.size * 4);
    slot.known = true;
    owner_.device.SetUniform(program_, slot.uniform, values, slot.uniform.count);
}

bool Program::Set(Name name, const float* values, size_t count) {
    // The count is in floats. For an array of vec4, 12 floats are three elements of width 4; for a
    // single uniform the count is the width, and Send fills missing parts with 0. False tells that
    // the program has no such uniform or that its type takes no numbers.
    for (auto& slot : slots_) {
        if (slot.name != name) continue;
        uint32_t parts = SizeOf(slot.uniform.type) / 4;
        if (parts == 0) {
            return false;
        }
        uint32_t elements = std::max<uint32_t>(1, uint32_t(count) / parts);
        Send(slot, values, slot.uniform.count > 1 ? parts : uint32_t(count), slot.uniform.count > 1 ? elements : 1);
        return true;
    }
    return false;
}

// --- Shader ----------------------------------------------------------------------------------------------------------

Shader::Shader(Shaders& o, ShaderFile file, bool magenta) : owner_(o), source_(std::move(file)), fallback_(magenta) {
    using K = ShaderProperty::Kind;
    // The defaults from the file go into the shader's own table, where Number looks when no other
    // table has the property. A texture also gets its _ST value, which the file doesn't list as a
    // property.
    for (auto& p : source_.properties) {
        if (p.kind == K::Color)
            values_.SetColor(p.name, p.value);
        else if (p.kind == K::Vector)
            values_.SetVector(p.name, p.value);
        else if (p.kind != K::Texture)
            values_.SetFloat(p.name, p.value.x);
        else {
            values_.SetTexture(p.name, owner_.Plain(p.textureKind, p.texture));
            values_.SetVector(Name{p.name.text() + "_ST"}, {1, 1, 0, 0});
        }
    }
    for (auto& pass : source_.passes) {
        // Bit i stands for the pass's keyword i, the same numbering that Get and Compile use for a
        // variant. If _MAIN_LIGHT_SHADOWS is the second keyword, its mask is 2; a keyword that the
        // pass lacks gives 0.
        auto bits = [&](std::initializer_list<const char*> names) {
            uint64_t all = 0;
            for (size_t i = 0; i < pass.keywords.size(); i++)
                if (std::ranges::find(names, pass.keywords[i].text()) != names.end()) all |= uint64_t(1) << i;
            return all;
        };
        // One entry a pass, in the same order, so Get can use the pass index for both.
        light_.push_back(
            {.shadows = bits({"_MAIN_LIGHT_SHADOWS"}),
             .ofShadows = bits({"_MAIN_LIGHT_SHADOWS_CASCADE", "_SHADOWS_SOFT", "SHADOW_SPLITS", "MOVING_SHADOWS"}),
             .moving = bits({"MOVING_SHADOWS"}),
             .lights = bits({"_ADDITIONAL_LIGHTS"}),
             .vertexLights = bits({"_ADDITIONAL_LIGHTS_VERTEX"})});
    }
}

namespace {
/// The texts of a pass for instanced draws: what the objects' records hold is no uniform there. The vertex stage reads
/// it in front of its main() and hands it on to the pixels.
void ReadRecords(const ShaderFile& file, std::string& vertex, std::string& fragment) {
    // Pairs a uniform's name with the row of the record that holds it. The shader's own properties
    // follow from kRecordRows on, in the order of file.own, so whoever writes the records must
    // keep that order.
    std::vector<std::pair<std::string, uint32_t>> recorded{{"obj_LightmapST", 3}, {"obj_LightIndices", 4}};
    for (size_t i = 0; i < file.own.size(); i++) recorded.emplace_back(file.own[i].text(), kRecordRows + uint32_t(i));
    static constexpr std::pair<std::string_view, std::string_view> kinds[] = {
        {"uniform float ", ".x"}, {"uniform vec2 ", ".xy"}, {"uniform vec3 ", ".xyz"}, {"uniform vec4 ", ""}};
    std::set<uint32_t> rows;
    auto rewrite = [&](std::string& text) {
        std::string defines, code;
        for (auto& line : Split(text, '\n')) {
            // Finds a declaration only at the very start of a line. "uniform vec4 obj_LightmapST;"
            // is taken out and "#define obj_LightmapST eng_Own3" put in front of the code; for a
            // float the define ends in .x. Names without a row stay uniforms.
            for (auto& [kind, part] : kinds) {
                if (!line.starts_with(kind)) continue;
                auto name = line.substr(kind.size(), line.find(';') - kind.size());
                auto known = std::ranges::find(recorded, name, &std::pair<std::string, uint32_t>::first);
                if (known == recorded.end()) break;
                defines += Print("#define {} eng_Own{}{}\n", name, known->second, part);
                rows.insert(known->second);
                line.clear();
                break;
            }
            code += line + '\n';
        }
        text = defines + code;
    };
    // Both stages add to the same set of rows, so the outs and ins below match even if just one
    // stage reads a row.
    rewrite(vertex), rewrite(fragment);
    std::string outs, ins, reads;
    for (uint32_t row : rows) {
        outs += Print("flat out vec4 eng_Own{};\n", row), ins += Print("flat in vec4 eng_Own{};\n", row);
        reads += Print("    eng_Own{} = RecordRow({});\n", row, row);
    }
    fragment = ins + fragment;
    // The define renames the shader's main to eng_Main. The new main first copies the rows into
    // the flat outputs and then calls it, so the old code finds them filled.
    vertex =
        outs + "#define main eng_Main\n" + vertex + "#undef main\nvoid main() {\n" + reads + "    eng_Main();\n}\n";
}
}  // namespace

// Builds one variant. Bit i of `variant` switches on keyword i of the pass; the low four bits of
// `kind` are flags for the way of drawing, the upper four a number of lights or the mark for any
// number. `broken` is set when the shader's own code didn't compile, even if a magenta program is
// returned.
ProgramId Shader::Compile(const ShaderPass& pass, uint64_t variant, uint8_t kind, bool& broken) {
    // For colours and what makes them; places need all digits.
    const char* half = owner_.device.capabilities().halfPrecision ? "#define HALF mediump\n" : "#define HALF highp\n";
    // The title collects the same words as the header, so that a message names the exact variant.
    std::string header = kHeader + std::string(half),
                title = Print("{} {}", source_.name, pass.tag ? pass.tag.text() : "pass");
    auto define = [&](const std::string& word) {
        header += Print("#define {} 1\n", word);
        title += " " + word;
    };
    for (size_t i = 0; i < pass.keywords.size(); i++) {
        if (variant >> i & 1) define(pass.keywords[i].text());
    }
    if (kind & kInstanced) define("ENG_INSTANCED");
    if (kind & kSkinned) define("ENG_SKINNED");
    if (kind & kIndirect) define("ENG_INDIRECT");
    if (int lights = kind >> 4) {
        const bool any = lights == kAnyLights >> 4;
        header += any ? "#define ENG_LIGHTS 4\n#define ENG_ANY_LIGHTS 1\n" : Print("#define ENG_LIGHTS {}\n", lights);
        title += any ? " any lights" : Print(" {} lights", lights);
    }
    std::string errors;
    auto& device = owner_.device;
    // A compute pass has nothing to show in magenta: on a fault it returns no program, and its
    // dispatch does nothing.
    if (!pass.compute.empty()) {
        auto id = device.CreateProgram({title, "", "", header + pass.compute.text}, errors);
        if (!id && !warned_)
            warned_ = true, Warn("shader \"{}\" does nothing:\n{}", title, ExplainErrors(source_, errors));
        broken = !id;
        return id;
    }
    std::string vertex = pass.vertex.text, fragment = pass.fragment.text;
    if (kind & kInstanced) ReadRecords(source_, vertex, fragment);
    // A copy, because the extension for reading the target's depth goes to the pixel stage alone.
    std::string fragmentHeader = header;
    // The driver takes this line only in front of all code.
    if (device.capabilities().targetDepth && fragment.find("gl_LastFragDepthARM") != std::string::npos)
        fragmentHeader.insert(fragmentHeader.find('\n') + 1,
                              "#extension GL_ARM_shader_framebuffer_fetch_depth_stencil : require\n"
                              "#define ENG_TARGET_DEPTH 1\n");
    auto id = device.CreateProgram({title, header + vertex, fragmentHeader + fragment, ""}, errors);
    if (id) return id;
    broken = true;
    // The linker names no line: that of the pass.
    if (errors.starts_with("linking:")) errors = Print("{}:{}(0): {}", pass.file, pass.line, errors);
    // One message for a shader, since its other variants would mostly repeat the same fault.
    if (!warned_) Warn("shader \"{}\" is drawn in magenta:\n{}", title, ExplainErrors(source_, errors));
    warned_ = true;
    // Its own vertex stage puts the magenta where the picture would have been, if that one compiles.
    std::string ignored;
    title += " (magenta)";
    id = device.CreateProgram({title, header + vertex, std::string(kHeader) + kMagentaFragment, ""}, ignored);
    bool fullScreen = pass.vertex.text.find("FullScreen(") != std::string::npos &&
                      pass.vertex.text.find("aPosition;") == std::string::npos;
    if (!id)
        id = device.CreateProgram({title, std::string(kHeader) + (fullScreen ? kFullScreenVertex : kMagentaVertex),
                                   std::string(kHeader) + kMagentaFragment, ""},
                                  ignored);
    return id;
}

// Finds the program for a pass under the keywords that are on globally or in the material. The
// request is first reduced to what matters, then looked up in answers_, then matched with a more
// general program, and compiled last. The reference stays good while the shader lives, as nothing
// here removes a program.
Program& Shader::Get(int32_t index, const KeywordSet& global, const KeywordSet& material, uint8_t kind) {
    ENSURE(index >= 0 && size_t(index) < source_.passes.size(), "pass {} of shader \"{}\"", index, source_.name);
    auto& pass = source_.passes[size_t(index)];
    uint64_t variant = 0;
    for (size_t i = 0; i < pass.keywords.size(); i++) {
        if (global.Has(pass.keywords[i]) || material.Has(pass.keywords[i])) variant |= uint64_t(1) << i;
    }
    // What makes no difference makes no program of its own.
    const LightKeywords& light = light_[size_t(index)];
    // The order counts: the light number is dropped if no light keyword is on, and then the light
    // keywords if there is no number. With both present they stay; with one missing both go, so
    // such requests share a program.
    if (!(variant & light.shadows)) variant &= ~light.ofShadows;
    if (!(variant & (light.lights | light.vertexLights))) kind &= 15;
    if (!(kind >> 4)) variant &= ~(light.lights | light.vertexLights);
    Program*& answer = answers_[{index, variant, kind}];
    if (answer) return *answer;

    // A program for any number of lights, with moving shadows if there are shadows, can also serve
    // narrower requests. It is used if it exists already but never compiled for that purpose. A
    // request without lights tries both light keywords. The answer is remembered, so a general
    // program that comes later doesn't replace one given before.
    const uint64_t general = variant & light.shadows ? variant | light.moving : variant;
    const uint8_t any = (kind & 15) | kAnyLights;
    for (uint64_t lights : {light.lights, light.vertexLights})
        if (lights && (!(kind >> 4) || variant & lights))
            if (auto found = programs_.find({index, general | lights, any}); found != programs_.end())
                return *(answer = found->second.get());

    bool broken = fallback_;
    auto id = Compile(pass, variant, kind, broken);
    auto& program = programs_[{index, variant, kind}];
    program.reset(new Program(owner_, id, broken));
    return *(answer = program.get());
}

// Lists what was really compiled, with the keywords left after Get's reduction. Requests answered
// by a more general program don't appear.
std::vector<Shader::Variant> Shader::Compiled() const {
    std::vector<Variant> all;
    for (auto& [key, program] : programs_) {
        auto& [pass, variant, kind] = key;
        const auto& keywords = source_.passes[size_t(pass)].keywords;
        Variant& one = all.emplace_back(Variant{pass, kind, {}});
        for (size_t i = 0; i < keywords.size(); i++)
            if (variant >> i & 1) one.keywords.push_back(keywords[i]);
    }
    return all;
}

// A plain search in the vertex and fragment texts, so a comment or a longer word that contains the
// name counts too. The result is kept by name, as the search goes through the texts of each pass.
bool Shader::Names(std::string_view name) const {
    auto known = named_.find(name);
    if (known == named_.end()) {
        bool there = std::ranges::any_of(source_.passes, [&](const ShaderPass& pass) {
            return pass.vertex.text.find(name) != std::string::npos ||
                   pass.fragment.text.find(name) != std::string::npos;
        });
        known = named_.emplace(std::string(name), there).first;
    }
    return known->second;
}
// True when part of the state comes from a property, so that State can differ from one set of
// tables to the next. The line width isn't among these numbers; LineWidth looks it up by itself.
bool Shader::HasOpenState(int32_t index) const {
    auto& p = source_.passes[size_t(index)];
    for (auto* number : {&p.source, &p.target, &p.sourceAlpha, &p.targetAlpha, &p.op, &p.opAlpha, &p.depth, &p.write,
                         &p.cull, &p.mask, &p.slopeBias, &p.depthBias, &p.stencilCompare, &p.stencilReference,
                         &p.stencilRead, &p.stencilWrite, &p.stencilPass, &p.stencilFail, &p.stencilDepthFail}) {
        if (number->property) return true;
    }
    return false;
}

// A number written in the pass is used directly. One that names a property takes the first float
// from the first table with that name, or else the shader's default.
float Shader::Number(const StateNumber& n, Tables tables) const {
    if (!n.property) return n.number;
    const PropertyTable* table = nullptr;
    auto* entry = FirstWith(tables, n.property, table);
    return entry && entry->width ? *table->Values(*entry) : values_.GetFloat(n.property);
}
float Shader::LineWidth(int32_t index, Tables tables) const {
    return Number(source_.passes[size_t(index)].lines, tables);
}

RenderState Shader::State(int32_t index, Tables tables) const {
    auto& p = source_.passes[size_t(index)];
    auto real = [&](const StateNumber& n) { return Number(n, tables); };
    // Scripts set these numbers: what is out of range is brought into it.
    auto whole = [&](const StateNumber& n, int most) {
        // The inner limits come before the rounding, so that a huge value still fits into an int.
        // With 10 as the most, 10.6 is rounded to 11 and comes out as 10, and -3 comes out as 0.
        return uint8_t(std::clamp(int(std::lround(std::clamp(real(n), -1000.f, 1000.f))), 0, most));
    };
    RenderState s;
    s.source = Blend(whole(p.source, 10));
    s.target = Blend(whole(p.target, 10));
    s.sourceAlpha = Blend(whole(p.sourceAlpha, 10));
    s.targetAlpha = Blend(whole(p.targetAlpha, 10));
    s.op = BlendOp(whole(p.op, 4));
    s.opAlpha = BlendOp(whole(p.opAlpha, 4));
    s.depth = Compare(whole(p.depth, 8));
    s.depthWrite = whole(p.write, 1) != 0;
    s.cull = Cull(whole(p.cull, 2));
    s.colorMask = whole(p.mask, 15);
    // The two biases are floats, so they pass without rounding or limits.
    s.slopeBias = real(p.slopeBias);
    s.depthBias = real(p.depthBias);
    s.stencil = {Compare(whole(p.stencilCompare, 8)),
                 whole(p.stencilReference, 255),
                 whole(p.stencilRead, 255),
                 whole(p.stencilWrite, 255),
                 StencilOp(whole(p.stencilPass, 7)),
                 StencilOp(whole(p.stencilFail, 7)),
                 StencilOp(whole(p.stencilDepthFail, 7))};
    return s;
}

// --- Shaders ---------------------------------------------------------------------------------------------------------

Shaders::Shaders(Device& d, TextReader r, std::string folder)
    : device(d), reader_(std::move(r)), includeFolder_(std::move(folder)) {
    // Made here because its constructor needs the owner, and flagged so that its programs count as
    // broken.
    fallback_.reset(new Shader(*this, MagentaFile(), true));
}

Shaders::~Shaders() {
    // Goes through programs_ and not answers_, where several entries may point to the same
    // program. The device has to outlive this object.
    auto drop = [&](Shader& shader) {
        for (auto& [key, program] : shader.programs_) device.Destroy(program->id());
    };
    for (auto& shader : all_) drop(*shader);
    drop(*fallback_);
    for (auto& [key, texture] : plain_) device.Destroy(texture);
    device.Destroy(nothing_);
}

Shader* Shaders::Add(const std::string& text, const std::string& path) {
    return Add(text, path, reader_, includeFolder_);
}
Shader* Shaders::Add(const std::string& text, const std::string& path, const TextReader& files,
                     const std::string& includes) {
    auto reading = ReadShader(text, path, files, includes);
    // Faults alone don't condemn a shader: with a pass left it is used, and the faults are just
    // logged.
    bool usable = !reading.shader.passes.empty();
    if (!reading.faults.empty()) {
        Warn("shader \"{}\"{}:\n{}", reading.shader.name.empty() ? path : reading.shader.name,
             usable ? "" : " is drawn in magenta", Join(reading.faults, "\n"));
    }
    // Keeps the name, path and properties of the failed shader, so Find still returns it and its
    // defaults are there; only the passes are replaced.
    if (!usable) {
        auto file = MagentaFile();
        file.name = reading.shader.name;
        file.path = path;
        file.properties = std::move(reading.shader.properties);
        reading.shader = std::move(file);
    }
    all_.emplace_back(new Shader(*this, std::move(reading.shader), !usable));
    auto* shader = all_.back().get();
    // With a name that was added before, the newer shader is found from now on. The older one
    // stays in all_, so pointers to it remain good.
    if (!shader->name().empty()) byName_[shader->name()] = shader;
    return shader;
}

Shader* Shaders::AddFile(const std::string& path) {
    if (auto text = reader_(path)) return Add(*text, path);
    Warn("no shader file {}", path);
    return nullptr;
}

size_t Shaders::AddFolder(const std::string& folder) {
    std::vector<std::string> files;
    std::error_code error;
    // Walks with an error code instead of exceptions. An error ends the walk and is logged, but
    // the files found until then are still added.
    for (auto i = std::filesystem::recursive_directory_iterator(folder, error); !error && i != std::filesystem::end(i);
         i.increment(error)) {
        if (i->path().extension() == ".shader") files.push_back(i->path().generic_string());
    }
    if (error) Warn("shaders in {}: {}", folder, error.message());
    // The file system gives no fixed order, and with equal shader names the last one added is
    // found. Sorting makes that the same on each machine.
    std::sort(files.begin(), files.end());
    for (auto& file : files) AddFile(file);
    return files.size();
}

Shader* Shaders::Find(std::string_view name) const {
    auto found = byName_.find(name);
    return found == byName_.end() ? nullptr : found->second;
}

std::vector<std::string> Shaders::Names() const {
    std::vector<std::string> names;
    for (auto& [name, shader] : byName_) names.push_back(name);
    return names;
}

TextureId Shaders::Plain(TextureKind kind, std::string_view color, bool compare) {
    // One texture is kept for each combination of kind, colour and compare, and destroyed with the
    // owner.
    auto found = plain_.find(std::tuple(kind, std::string(color), compare));
    if (found != plain_.end()) return found->second;
    // The lowest byte is red: "normal" is 128, 128, 255, 255, a direction straight out of the
    // surface. An unknown name gives white.
    uint32_t pixel = color == "black"    ? 0xFF000000
                     : color == "grey"   ? 0xFF808080
                     : color == "normal" ? 0xFFFF8080
                                         : 0xFFFFFFFF;
    // Six pixels are enough for a cube with one pixel a face.
    const uint32_t pixels[6] = {pixel, pixel, pixel, pixel, pixel, pixel};
    TextureDesc desc{
        .kind = kind, .format = compare ? Format::D24 : Format::RGBA8, .compare = compare, .name = std::string(color)};
    auto texture = device.CreateTexture(desc, pixels);
    plain_.emplace(std::tuple(kind, std::string(color), compare), texture);
    return texture;
}
}  // namespace engine::gpu
