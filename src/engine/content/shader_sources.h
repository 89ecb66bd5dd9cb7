#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// The bytes of a "shader" asset: the text of a .shader file and of everything it includes, by path from the content's
/// root, so that the client reads it without the content folder and its faults still name file and line.
/// Example: auto& first = sources.files[0].path;
///          ReadShader(*sources.Find(first), first, readerOverFind, shaderIncludeFolder);
namespace engine {

constexpr std::string_view shaderIncludeFolder = "shader/include/";

struct ShaderSources {
    struct File {
        std::string path, text;
    };
    std::vector<File> files;  // the shader first

    const std::string* Find(std::string_view path) const;
};

/// False when the bytes are damaged.
bool ReadShaderSources(std::span<const uint8_t> bytes, ShaderSources& sources);
std::string WriteShaderSources(const ShaderSources& sources);
}  // namespace engine
