/*
 * Bundles a shader with the files it includes, and writes and reads that bundle as bytes. The
 * converter scans a growing list: included files are appended and later searched for includes of
 * their own.
 */
#include "engine/content/shader_sources.h"

#include "engine/base/bytes.h"
#include "engine/base/text.h"
#include "engine/content/converters.h"

namespace engine {

const std::string* ShaderSources::Find(std::string_view path) const {
    for (auto& file : files)
        if (file.path == path) return &file.text;
    return nullptr;
}

bool ReadShaderSources(std::span<const uint8_t> bytes, ShaderSources& sources) {
    ByteReader in(bytes);
    // An entry takes at least 8 bytes, the lengths of its two texts.
    sources.files.resize(in.Count(8));
    for (auto& file : sources.files) file.path = in.Text(), file.text = in.Text();
    // An empty list counts as damage, because the first file is the shader itself.
    return !in.Failed() && in.Left() == 0 && !sources.files.empty();
}

std::string WriteShaderSources(const ShaderSources& sources) {
    ByteWriter out;
    out.Number(static_cast<uint32_t>(sources.files.size()));
    for (auto& file : sources.files) out.Text(file.path), out.Text(file.text);
    return std::move(out.out);
}

void ConvertShader(ConvertJob& job) {
    ShaderSources sources{{{job.path, job.bytes}}};
    // Files already in the list aren't added again, so includes that form a circle come to an end.
    for (size_t at = 0; at < sources.files.size(); ++at) {
        auto [path, text] = sources.files[at];  // a copy: the list grows
        int number = 0;
        for (auto& whole : Split(text, '\n')) {
            ++number;
            auto line = Trim(whole);
            // In `#include "a.hlsl"` the quotes are at 9 and 16, which leaves 6 characters. With
            // fewer than two quotes the name is empty and reported as not found.
            auto from = line.find('"'), to = line.rfind('"');
            if (!line.starts_with("#include")) continue;
            std::string name(from < to ? line.substr(from + 1, to - from - 1) : "");
            bool found = false;
            // The including file's own folder goes first; a path without a slash gives the root.
            for (auto& folder : {path.substr(0, path.rfind('/') + 1), std::string(shaderIncludeFolder)}) {
                std::string content;
                if (found || name.empty()) break;
                found = sources.Find(folder + name) != nullptr;
                if (!found && (found = job.ReadOther(folder + name, content)))
                    sources.files.push_back({folder + name, std::move(content)});
            }
            if (!found)
                job.errors.push_back(
                    Print("{}:{}: no file \"{}\" beside this one or in {}", path, number, name, shaderIncludeFolder));
        }
    }
    job.Add({job.Name(), "shader", WriteShaderSources(sources), {}});
}
}  // namespace engine
