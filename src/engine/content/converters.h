#pragma once
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

/// How source files become assets: one converter an extension, registered where it is written.
/// Converters run on several threads at once; each gets a job of its own.
/// Example, in any source file:
///     const bool registered = AddConverter({".wav", "audio", [](ConvertJob& job) { job.Add({job.Name(), "audio",
///     job.bytes}); }});
///
/// Kinds that exist:
///     texture   .png .jpg   PictureData, and a "sprite" of the same name: the JSON object of NAME.png.json, or {}.
///                         Without that file, the folder's slices.json may give its border: {"NAME": [left, top, right,
///                         bottom]}
///     mesh, clip, model, material, texture   .glb .gltf   see gltf_converter.cpp
///     clip      .anim       JSON in the file, ClipData in the bundle
///     scene .lvl, template .prefab, material .mat, variants .svc, bank .bank, data .asset
///               JSON, checked and kept as it is; texts in it that are the path of an asset become references
///     controller .controller      JSON, see engine/animation/controller.h
///     text      .txt .json .xml .csv .lua .bytes .pb    as they are
///     font .ttf .otf .ttc, audio .ogg     as they are, when they are whole
///     shader    .shader     ShaderSources, with what it includes; .glsl and .part files are read by it alone
namespace engine {

/// A path as content writes it: "ui/icons/bag.png", or "ui/icons:bag" for one asset of a bundle.
struct SourceReference {
    std::string path, kind;  // an empty kind means any
    int line = 0;            // in the source file; 0 when there is none
};

struct ConvertedAsset {
    std::string name, kind, bytes;
    std::vector<SourceReference> references;
    bool spare = false;  // another name of one that is there: left out where the bundle has an asset of that name
};

class ConvertJob {
public:
    std::string path;   // from the content's root, with "/"
    std::string bytes;  // of the file; may be moved out

    std::string Name() const;  // of the file, without its extension
    void Add(ConvertedAsset asset) { assets.push_back(std::move(asset)); }
    /// Reads another file that this one needs, by its path from the content's root; false when it is missing.
    /// The asset is made again when that file changes, appears or goes.
    bool ReadOther(const std::string& path, std::string& content);
    /// An error means that the bundle isn't written; line 0 when no line is to blame.
    void Error(int line, std::string_view text);
    void Warning(int line, std::string_view text);

    std::vector<ConvertedAsset> assets;
    std::vector<std::string> others, errors, warnings;
    std::function<bool(const std::string& path, std::string& content)> readFile;
};

struct Converter {
    std::string extension;  // ".png"; lower-case
    std::string kind;       // of the first asset; empty for files that only others read
    std::function<void(ConvertJob&)> convert;
};

bool AddConverter(Converter converter);
/// The converter of a file, or none.
const Converter* ConverterOf(std::string_view path);

/// Scene objects and the tables of types are the main thread's, which waits while converters run:
/// a converter that needs them holds this, and so stands in for it.
std::recursive_mutex& MainThreadsPlace();

/// Checks that a text is JSON; on failure `error` and `line` say what is wrong where.
/// With `references`, texts in it that look like asset paths are added there.
bool CheckJson(std::string_view text, int& line, std::string& error,
               std::vector<SourceReference>* references = nullptr);

void ConvertGltf(ConvertJob& job);
void ConvertClip(ConvertJob& job);
void ConvertShader(ConvertJob& job);
}  // namespace engine
