#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/base/json.h"
#include "engine/content/clip_data.h"
#include "engine/content/manifest.h"
#include "engine/scene/asset.h"

/// Assets that are plain data for their users. Pictures, meshes, materials and templates have classes of their
/// own.
namespace engine {

/// A text, or any bytes: both are read as they lie in the file.
class TextAsset : public Asset {
public:
    std::string text;
};

/// Curves that an animator or a clip player writes to scene objects.
class ClipAsset : public Asset {
public:
    ClipData clip;
    float Length() const { return clip.length; }
    bool Loops() const { return clip.loop; }
};

/// Which bundles exist and what each needs.
class ManifestAsset : public Asset {
public:
    std::shared_ptr<const Manifest> manifest;
};

/// Shaders with the keywords that a scene will need, to be compiled before it appears:
///     {"variants": [{"shader": "Kalvo/Standard/SimplePBR", "keywords": ["_EMISSION"]}]}
class ShaderVariants : public Asset {
public:
    struct Variant {
        std::string shader;
        std::vector<std::string> keywords;
        int pass = -1;  // -1: all, with the global keywords of now, too
        int kind = 0;   // of `gpu::DrawKind`, with the lights
    };
    std::vector<Variant> variants;
    int level = 0;  // of quality, at which they are needed; 0: at all
    bool IsWarmedUp() const { return warm_; }
    /// Compiles what isn't compiled yet.
    void WarmUp();

private:
    bool warm_ = false;
};
}  // namespace engine
